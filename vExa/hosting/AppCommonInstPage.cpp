// How the app instance loads pages, and when one takes the place of another.
#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/LocalPageUrl.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/OpenData.h"

namespace quol_apps {

// --- who is shown

AppCommonInst::PagePtr AppCommonInst::SpeakingPage(Text& url) {
  const Text appId = mShown->AppId();
  url = mWebview.Call(&ITolvaWebView::GetUrl);
  if (mShown->AppId() != appId) return std::make_shared<AppPage>();
  // While the next page loads, the client passes on nothing of the former document. Should it do so, the address tells.
  if (HasArrived(url)) Show(mLoad.page);
  return mShown;
}

void AppCommonInst::NoticeNextPage() {
  if (!mLoad.page) return;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  if (url != mLoad.from && HasArrived(url)) Show(mLoad.page);
}

bool AppCommonInst::HasArrived(const Text& url) const { return mLoad.page && VexaUtil::SameOrigin(url, mLoad.url); }

std::vector<std::shared_ptr<const AppPage>> AppCommonInst::Pages() const {
  std::vector<std::shared_ptr<const AppPage>> pages = {mShown};
  for (const OpeningPtr& opening : mOpenings)
    if (opening->IsWithWebView() && opening->page != mLoad.page) pages.push_back(opening->page);
  if (mLoad.page) pages.push_back(mLoad.page);
  return pages;
}

std::shared_ptr<const AppPage> AppCommonInst::OpenedPage() const {
  const auto isMine = [](const auto& told) { return told.first == std::this_thread::get_id(); };
  if (const auto mine = std::find_if(mTold.rbegin(), mTold.rend(), isMine); mine != mTold.rend()) return mine->second;
  if (!mTold.empty()) return mTold.back().second;
  const auto page = Pages().back();
  return page->IsNobodys() && IsBlank(mWebview.Call(&ITolvaWebView::GetUrl)) ? Occupant() : page;
}

bool AppCommonInst::IsEmpty() const {
  return mShown->IsNobodys() && !mLoad.page && IsBlank(mWebview.Call(&ITolvaWebView::GetUrl));
}

bool AppCommonInst::HasApp() const {
  return !mShown->IsNobodys() || mLoad.page || FindLatest([](const OpeningPtr& opening) { return !opening->url.IsEmpty(); });
}

bool AppCommonInst::Stays(const Text& appId) const {
  return std::ranges::all_of(Pages(), [&](const auto& page) { return page->AppId() == appId; });
}

bool AppCommonInst::Shows(const Text& appId) const {
  const bool isOver = mShown->IsReportedClosed() || (Context().openData && Context().openData->IsOver());
  return Stays(appId) && !isOver && !Context().IsErrorPage() && !IsBlank(mWebview.Call(&ITolvaWebView::GetUrl));
}

void AppCommonInst::SetRunningEnv(VExaRunningEnv env) {
  const Text appId = AppId();
  for (const OpeningPtr& opening : mOpenings)
    if (opening->page->AppId() == appId) opening->page->SetRunningEnv(env);
  const VExaRunningEnv former = mShown->RunningEnv();
  mShown->SetRunningEnv(env);
  VexaInterfaceImplV2::GetInstance().MovePage(mWebviewId, appId, former, env);
}

// Its document is there. What was to come before it comes no more.
void AppCommonInst::Show(const PagePtr& next) {
  const PagePtr page = next;
  mLoad = {};
  if (const OpeningPtr opening = FindOf(page)) {
    EndOlder(opening);
    std::erase(mOpenings, opening);
  }
  const PagePtr former = std::exchange(mShown, page);
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  // Nobody's page ends too: it may have held apps of its own. An off-screen web view was made for its first page.
  const bool isFirstOffScreen = former->IsNobodys() && facade.IsRenderingWebView(mWebviewId);
  const bool isSame = former->AppId() == page->AppId() && former->RunningEnv() == page->RunningEnv();
  if (!isSame && !isFirstOffScreen) facade.EndPage(mWebviewId, *former);
  CloseHybridApp();
  ApplyAllowWindowOpen(ShownPage()->IsWindowOpenAllowed());
}

// An app that the web view has opened itself would go on deciding what the page may call and where it may go. One that is
// shown or comes next has to stay.
void AppCommonInst::CloseHybridApp() {
  if (std::ranges::none_of(AllPages(), [](const PagePtr& page) { return page->Open().isHybrid; }))
    mWebview.Call(&ITolvaWebView::CloseHybridApp);
}

void AppCommonInst::ApplyAllowWindowOpen(bool isAllowed) {
  if (std::exchange(mAllowsWindows, isAllowed) != isAllowed) mWebview.Call(&ITolvaWebView::SetAllowWindowOpen, isAllowed);
}

// The app's page goes on with the new context at once. What the client is to load stays an opening like any other.
void AppCommonInst::TakeWithoutLoading(const OpeningPtr& opening) {
  const PagePtr page = opening->page;
  const Text loadingUrl = mWebview.Call(&ITolvaWebView::GetCurrentUrl);
  if (!IsListed(opening)) return;
  if (opening->refreshType) {
    std::erase(mOpenings, opening);
    for (const PagePtr& other : AllPages())  // what is on its way, too
      if (other->AppId() == page->AppId()) other->SetHeaders(page->Context().headers);
    if (mShown->AppId() == page->AppId()) RenewShownPage(page);
    return;
  }
  EndOlder(opening);
  opening->url = page->Context().homeUrl;
  opening->loadedBy = LoadedBy::Client;
  if (Stays(page->AppId())) {
    RenewShownPage(page);
    mShown->SetReportedClosed(false);
  } else if (mShown->IsNobodys() && Pages().size() == 1 &&
             (page->IsSameHostAsApp(loadingUrl) || page->IsOwnAddress(loadingUrl))) {
    mLoad = {page, loadingUrl, {}};  // the client has begun already
    NoticeNextPage();
  }
}

void AppCommonInst::RenewShownPage(const PagePtr& newer) {
  const VExaRunningEnv formerEnv = mShown->RunningEnv();
  mShown->Renew(*newer);
  VexaInterfaceImplV2::GetInstance().MovePage(mWebviewId, newer->AppId(), formerEnv, newer->RunningEnv());
  ApplyAllowWindowOpen(ShownPage()->IsWindowOpenAllowed());
}

// --- navigations

AppCommonInst::OpeningPtr AppCommonInst::FindAt(const Text& url) const {
  return FindLatest([&](const OpeningPtr& opening) {
    return !opening->IsAsked() && !opening->url.IsEmpty() &&
           AppPage::IsSameDocument(url, opening->url, opening->loadedBy == LoadedBy::Client);
  });
}

AppCommonInst::OpeningPtr AppCommonInst::FindOf(const PagePtr& page) const {
  return FindLatest([&](const OpeningPtr& opening) { return opening->page == page && !opening->IsAsked(); });
}

AppCommonInst::Navigation AppCommonInst::NavigationTo(const Text& url) {
  NoticeNextPage();
  const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
  if (const OpeningPtr opening = FindAt(url)) return {opening->page, shownUrl, true};
  // Until an app that the web view loads by itself has begun to, the page before it goes on at its site.
  const bool isOfFormer =
      mLoad.url.IsEmpty() && !mShown->IsNobodys() && !mShown->Open().isHybrid && VexaUtil::SameOrigin(url, shownUrl);
  if (mLoad.page && !isOfFormer) return {mLoad.page, mLoad.url, true};
  return {mShown, shownUrl};
}

void AppCommonInst::OnNavigationRefused(const Text& url) {
  if (const OpeningPtr opening = FindAt(url)) End(opening);
}

AppCommonInst::PagePtr AppCommonInst::OnLoadBegins(const Text& url, bool hasHeaders) {
  auto [page, from, isNext] = NavigationTo(url);
  const bool isElsewhere = !AppPage::IsSameDocument(url, from);
  // An app takes the place of the client's own page, and another sink of the client has led it elsewhere: its load still
  // has the headers that it was handed over with.
  if (!isNext && isElsewhere && hasHeaders && mShown->IsNobodys()) {
    const OpeningPtr led = FindLatest([](const OpeningPtr& opening) { return opening->IsWithWebView(); });
    isNext = led != nullptr;
    if (led) page = led->page;
  }
  if (!isNext) {
    // The shown page goes on, and nowhere else that still waited for headers. When it loads itself again, it needs them.
    if (isElsewhere) std::erase_if(mOpenings, [&](const auto& other) { return other->IsAsked() && other->page == mShown; });
    return page;
  }
  if (mLoad.page != page) {
    EndLoad();
    mLoad = {page, {}, from};
  }
  // Where the web view loads an app by itself, that one is at home.
  if (page->Open().isHybrid && page->LocalUrl().IsEmpty()) page->SetLocalUrl(url);
  mLoad.url = url;
  return page;
}

// A local package takes no request, so that its script is the first that is heard of it.
AppCommonInst::PagePtr AppCommonInst::BeginNextDocument() {
  const Text url = mWebview.Call(&ITolvaWebView::GetCurrentUrl);
  if (!IsBlank(url)) return OnLoadBegins(url);
  return mLoad.page ? mLoad.page : mShown;
}

void AppCommonInst::OnLoadEnds(const Text& url, bool hasFailed) {
  NoticeNextPage();  // a document that is there has not failed, whatever is missing of it
  const bool isEmpty = IsBlank(mWebview.Call(&ITolvaWebView::GetUrl));
  // Events wait until the page is there again. What the client's own has configured ends with that.
  if (hasFailed && isEmpty && !mShown->IsNobodys()) Core()->GetRunningApps().RemoveByWebviewId(mWebviewId);
  if (!mLoad.page || !AppPage::IsSameDocument(url, mLoad.url)) return;
  if (!hasFailed) return Show(PagePtr(mLoad.page));
  if (const OpeningPtr failed = FindOf(mLoad.page)) {
    const bool mayLoadAgain = (isEmpty || mShown->IsNobodys()) && !failed->page->Open().isHybrid;
    mayLoadAgain ? void(failed->loadedBy = LoadedBy::Client) : End(failed);
  }
  EndLoad();
  CloseHybridApp();
}

void AppCommonInst::EndLoad() {
  if (const PagePtr page = std::exchange(mLoad, {}).page)
    VexaInterfaceImplV2::GetInstance().EndAppWithoutPage(page->AppId(), page->RunningEnv());
}

// --- loading

bool AppCommonInst::HandOver(const OpeningPtr& opening, const Text& url) {
  if (!IsListed(opening)) {
    Log(kLogInfo, "LoadAppPage") << ", dropped, a later open has the web view, appId:" << opening->page->AppId();
    return false;
  }
  opening->url = url;
  opening->loadedBy = LoadedBy::Module;
  EndOlder(opening);
  return true;
}

bool AppCommonInst::LoadAppPage(const OpeningPtr& opening, Text targetRemoteUrl) {
  Log(kLogInfo, "LoadAppPage") << ", targetRemoteUrl:" << LengthForLog(targetRemoteUrl);
  if (!mWebview) return false;
  const PagePtr page = opening->page;
  if (page->Context().IsLocalResource()) {
    const TolvaLocalLoadParam local = ComposeLocalLoadParam(*page);
    page->SetLocalUrl(LocalPageUrl(local));
    if (!HandOver(opening, page->LocalUrl())) return false;
    if (!mWebview.Call(&ITolvaWebView::LoadLocalApp, local)) {
      End(opening);
      return false;
    }
    return true;
  }
  if (page->Context().IsErrorPage()) targetRemoteUrl = page->Context().errorPage;
  // The client is asked for headers here, and may open another app meanwhile.
  const TolvaNavigateParam remote = ComposeRemoteUrlNavigateParam(page, std::move(targetRemoteUrl));
  if (!HandOver(opening, remote.url)) return false;
  mWebview.Call(&ITolvaWebView::Navigate, remote);
  return true;
}

// The URL that is shown may be another app's, which is not to be loaded with this one's context.
void AppCommonInst::ReloadPage(const OpeningPtr& opening) {
  const PagePtr page = opening->page;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  const bool isLocal = page->Context().IsLocalResource();
  if (!Stays(page->AppId()) || Context().IsErrorPage() || isLocal != Context().IsLocalResource()) {
    LoadAppPage(opening);
  } else if (!isLocal) {
    LoadAppPage(opening, url);
  } else if (HandOver(opening, url)) {
    page->SetLocalUrl(mShown->LocalUrl());
    mWebview.Call(&ITolvaWebView::Reload);
  }
}

TolvaLocalLoadParam AppCommonInst::ComposeLocalLoadParam(const AppPage& page) const {
  const QuolAppDataCache* cache = Cache();
  const VexaContext& context = page.Context();
  const OpenAppParam& open = page.Open().param;
  TolvaLocalLoadParam param;
  param.isResource = context.localFlag != 0;
  param.resourcePath = context.appResourcePath;
  param.baseUrl = cache->GetLocalBaseUrl(page.AppId(), page.RunningEnv());
  if (const Text* history = open.FindExtra(OpenExtra::HistoryRoute)) param.startPath = *history + "/";
  param.startPath += cache->GetLocalIndexFileName(page.AppId(), page.RunningEnv());
  param.startPath += open.Extra(OpenExtra::HashRoute);
  param.resourceText = context.resourceText;
  param.pageUrl = context.HtmlUrl;
  page.ComposeNavigationDomainList(mWebviewId, param.iframeDomains, param.isAllowList);
  return param;
}

TolvaNavigateParam AppCommonInst::ComposeRemoteUrlNavigateParam(const PagePtr& page, Text url) const {
  if (url == "about:blank") Log(kLogInfo, "ComposeRemoteUrlNavigateParam") << " current url is about:blank";
  if (IsBlank(url)) url = page->Context().homeUrl;
  if (url == page->Context().homeUrl) url += page->Open().param.Extra(OpenExtra::HashRoute);

  TolvaNavigateParam param;
  param.url = std::move(url);
  page->ComposeNavigationDomainList(mWebviewId, param.iframeDomains, param.isAllowList);
  param.headers = ComposeHttpRequestHeaderMap(page, param.url);
  return param;
}

std::map<Text, Text> AppCommonInst::ComposeHttpRequestHeaderMap(const PagePtr& page, const Text& url) const {
  std::map<Text, Text> headers = page->Context().headers;
  Log(kLogInfo, "ComposeHttpRequestHeaderMap") << ", headers size:" << headers.size();
  if (page->IsNobodys()) return headers;
  if (!page->IsOwnAddress(url)) return {};
  std::map<Text, Text> extra;
  TellSink(page, &IVexaSink::GetExtraRequestHeader, extra);
  headers.merge(extra);  // one of the app's own keeps its value
  return headers;
}

// --- what a page is told

void AppCommonInst::TriggerOpenLinkEvent(const Text& url, const Text& type) {
  if (url.IsEmpty() || !mWebview) return;
  Json::Value data;
  data["url"] = ToJson(url);
  if (!type.IsEmpty()) data["type"] = ToJson(type);
  Core()->TriggerJsEventToAnApp(Target(), "qxOnOpenLink", VexaUtil::JsonToString(data));
}

void AppCommonInst::Log403ErrorToDevToolsConsole(const Text& url) {
  Log(kLogInfo, "Log403ErrorToDevToolsConsole") << "url: " << kMasked;
  Log(kLogInfo, "Refused") << ", the app may not show a page of that domain, appId:" << AppId();
  // No more of the address: it may come from another site, which has sent the page on with a sign-in's code.
  mWebview.Call(&ITolvaWebView::ExecuteScript,
                "console.error(\"quol 403 Forbidden, domain or scheme is not allowed:\\n\", " +
                    VexaUtil::JsonToString(ToJson(VexaUtil::OriginOf(url))) + ");");
}

}  // namespace quol_apps
