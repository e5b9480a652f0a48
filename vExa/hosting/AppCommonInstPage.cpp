// How the app instance loads pages, and when one takes the place of another.
#include <algorithm>
#include <utility>

#include "platform/LocalPageUrl.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

bool IsBlank(const Text& url) { return url.IsEmpty() || url == "about:blank"; }

// The meeting waits until a page that was opened for a connection is ready, which one that has left will never be.
void FailAwaitedConnection(const VexaContext& leaving) {
  if (leaving.openPurpose != kOpenByConnect) return;
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(kMainClientEnv);
  if (helper && helper->GetConnectedAppState(leaving.appId) == VexaConnectStatus::kPending)
    helper->ResetConnectedAppStatus(leaving.appId);
}

}  // namespace

// --- who is shown

AppCommonInst::PagePtr AppCommonInst::PageOfNavigation(const Text& url) const {
  const auto coming = std::ranges::find(mComing, url, &Coming::url);
  return coming == mComing.end() ? mShown : coming->page;
}

bool AppCommonInst::Stays(const Text& appId) const {
  const auto isOtherApp = [&](const Coming& coming) { return coming.isHandedOver && coming.page->AppId() != appId; };
  return mShown->AppId() == appId && std::ranges::none_of(mComing, isOtherApp) &&
         std::ranges::all_of(mHybridOpens, [&](const auto& entry) { return entry.second.param.appId == appId; });
}

bool AppCommonInst::ShowsForeignPage() const {
  if (!mShown->IsNobodys()) return false;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return mShown->IsNobodys() && !IsBlank(url);
}

void AppCommonInst::OnLoadBegins(const Text& url) {
  const auto coming = std::ranges::find(mComing, url, &Coming::url);
  if (coming == mComing.end()) return;
  const PagePtr page = coming->page;
  mComing.erase(mComing.begin(), coming + 1);  // those before it have had their turn
  if (page == mShown) return;
  Show(page);
  // An app that the web view has opened itself would go on deciding what the page may call and where it may go.
  mWebview.Call(&ITolvaWebView::CloseHybridApp);
}

void AppCommonInst::OnNavigationDropped(const Text& url) {
  if (const auto coming = std::ranges::find(mComing, url, &Coming::url); coming != mComing.end()) mComing.erase(coming);
}

void AppCommonInst::OnNavigationMoved(const Text& url, const Text& newUrl) {
  if (const auto coming = std::ranges::find(mComing, url, &Coming::url); coming != mComing.end()) coming->url = newUrl;
}

void AppCommonInst::Show(PagePtr page) {
  const PagePtr former = std::exchange(mShown, page);
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  // Nobody's page ends too: it may have held apps of its own. An off-screen web view was made for its first page.
  const bool isFirstOffScreen = former->IsNobodys() && facade.IsRenderingWebView(mWebviewId);
  if (former->AppId() != page->AppId() && !isFirstOffScreen) {
    facade.EndPage(mWebviewId, former->AppId());
    FailAwaitedConnection(former->Context());
  }
  ApplyAllowWindowOpen(ShownPage()->IsWindowOpenAllowed());
}

void AppCommonInst::ApplyAllowWindowOpen(bool isAllowed) {
  if (std::exchange(mAllowsWindows, isAllowed) != isAllowed) mWebview.Call(&ITolvaWebView::SetAllowWindowOpen, isAllowed);
}

// The app's own page takes the new context at once. Any other stays who it is until the host loads the app's home page.
void AppCommonInst::TakeWithoutLoading(const PagePtr& page) {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  const bool isItsOwn = mShown->IsNobodys() ? IsBlank(url) || page->IsSameHostAsApp(url) : Stays(page->AppId());
  std::erase_if(mComing, [](const Coming& coming) { return !coming.isHandedOver; });
  if (!isItsOwn) return mComing.push_back({page->Context().homeUrl, page, false});
  // An app's local and remote pages have different rights, and only a load makes one of the other.
  const bool isOtherForm = Context().HasPage() && Context().IsLocalResource() != page->Context().IsLocalResource();
  mShown = isOtherForm ? std::make_shared<AppPage>(page->Open(), Context()) : page;
  ApplyAllowWindowOpen(ShownPage()->IsWindowOpenAllowed());
}

// --- loading

bool AppCommonInst::LoadAppPage(const PagePtr& page, Text targetRemoteUrl) {
  Log(kLogInfo, "LoadAppPage") << ", targetRemoteUrl:" << LengthForLog(targetRemoteUrl);
  if (!mWebview) return false;
  // One that was left to the host under the same URL would be taken for this one.
  std::erase_if(mComing,
                [&](const Coming& coming) { return !coming.isHandedOver && coming.page->AppId() == page->AppId(); });
  const VexaContext& context = page->Context();
  if (context.IsLocalResource()) {
    const TolvaLocalLoadParam local = ComposeLocalLoadParam(*page);
    mComing.push_back({LocalPageUrl(local), page});
    if (mWebview.Call(&ITolvaWebView::LoadLocalApp, local)) return true;
    OnNavigationDropped(LocalPageUrl(local));
    return false;
  }
  if (context.launchMode == kLaunchModeErrorPage) targetRemoteUrl = context.errorPage;
  const TolvaNavigateParam remote = ComposeRemoteUrlNavigateParam(*page, std::move(targetRemoteUrl));
  mComing.push_back({remote.url, page});
  mWebview.Call(&ITolvaWebView::Navigate, remote);
  return true;
}

// The URL that is shown may be another app's, which is not to be loaded with this one's context.
void AppCommonInst::ReloadPage(const PagePtr& page) {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  const bool isLocal = page->Context().IsLocalResource();
  if (!Stays(page->AppId()) || isLocal != Context().IsLocalResource()) {
    LoadAppPage(page);
  } else if (isLocal) {
    Show(page);
    mWebview.Call(&ITolvaWebView::Reload);
  } else {
    LoadAppPage(page, url);
  }
}

TolvaLocalLoadParam AppCommonInst::ComposeLocalLoadParam(const AppPage& page) const {
  const QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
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

TolvaNavigateParam AppCommonInst::ComposeRemoteUrlNavigateParam(const AppPage& page, Text url) const {
  if (url == "about:blank") Log(kLogInfo, "ComposeRemoteUrlNavigateParam") << " current url is about:blank";
  if (IsBlank(url)) url = page.Context().homeUrl;
  if (url == page.Context().homeUrl) url += page.Open().param.Extra(OpenExtra::HashRoute);

  TolvaNavigateParam param;
  param.url = std::move(url);
  page.ComposeNavigationDomainList(mWebviewId, param.iframeDomains, param.isAllowList);
  ComposeHttpRequestHeaderMap(page, param.headers);
  return param;
}

void AppCommonInst::ComposeHttpRequestHeaderMap(const AppPage& page, std::map<Text, Text>& headers) const {
  Log(kLogInfo, "ComposeHttpRequestHeaderMap") << ", headers size:" << page.Context().headers.size();
  headers = page.Context().headers;
  if (page.IsNobodys()) return;
  std::map<Text, Text> extra;
  Sink().Call(&IVexaSink::GetExtraRequestHeader, mWebviewId, extra);
  headers.merge(extra);  // one of the app's own keeps its value
}

// --- what a page is told

void AppCommonInst::TriggerOpenLinkEvent(const Text& url, const Text& type) {
  if (url.IsEmpty() || !mWebview) return;
  Json::Value data;
  data["url"] = ToJson(url);
  if (!type.IsEmpty()) data["type"] = ToJson(type);
  VexaInterfaceImpl::GetInstance()->TriggerJsEventToAnApp(Target(), "qxOnOpenLink", VexaUtil::JsonToString(data));
}

void AppCommonInst::Log403ErrorToDevToolsConsole(const Text& url) {
  Log(kLogInfo, "Log403ErrorToDevToolsConsole") << "url: " << kMasked;
  mWebview.Call(&ITolvaWebView::ExecuteScript,
                "console.error(\"quol 403 Forbidden, domain or scheme is not allowed:\\n\", " +
                    VexaUtil::JsonToString(ToJson(url)) + ");");
}

}  // namespace quol_apps
