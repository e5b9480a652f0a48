// How the app instance loads pages, and when one takes the place of another.
#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/LocalPageUrl.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/OpenData.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {
namespace {

uint64_t g_arrivals = 0;

constexpr const char* kSignedContext = "x-quol-app-context";

// The former document can write any address of its own site for itself.
bool MayBeFormer(std::shared_ptr<const AppPage> shown, const Text& startedFrom, const Text& url) {
  return VexaUtil::SameOrigin(url, startedFrom) && shown->IsOwnAddress(url);
}

}  // namespace

// --- who is shown

uint64_t AppCommonInst::LatestArrival() { return g_arrivals; }

AppCommonInst::PagePtr AppCommonInst::SpeakingPage(uint64_t arrival, Text& url) {
  url = mWebview.Call(&ITolvaWebView::GetUrl);
  PagePtr speaker = mShown;
  const OpeningPtr loading = FindLoading();
  const OpeningPtr next = loading ? loading : FindUntold(url);
  const bool isNext = next && IsNextAt(*next, url);
  if (mArrival > arrival) return std::make_shared<AppPage>();
  if (isNext && IsListed(next)) {
    Locate(*next, url);
    speaker = next->page;
    Show(next);
  }
  return speaker;
}

// While the next page loads, the client passes on nothing of the former document. Should it do so, the address tells.
bool AppCommonInst::IsNextAt(const Opening& next, const Text& url) const {
  if (next.page->IsSameHostAsApp(url) || AppPage::IsSameDocument(url, next.redirectedTo)) return true;
  const PagePtr shown = mShown;
  const bool isNextUnknown = next.url.IsEmpty();
  return !shown->IsOwnAddress(url) && !(isNextUnknown && VexaUtil::SameOrigin(url, next.startedFrom));
}

void AppCommonInst::NoticeNextPage() {
  NoticeRefusedLoads();
  const OpeningPtr next = FindLoading();
  if (!next && !mShowsEngineError) return;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  if (!IsBlank(url)) mShowsEngineError = false;  // its user has gone back
  if (!next) return;
  if (!MayBeFormer(mShown, next->startedFrom, url) && HasArrived(*next, url) && IsListed(next)) Show(next);
}

bool AppCommonInst::HasArrived(Opening& loading, const Text& url) {
  const Text& nextUrl = loading.LatestUrl();
  if (IsBlank(url) || nextUrl.IsEmpty()) return false;
  return AppPage::IsSameDocument(url, nextUrl) || (url != loading.startedFrom && VexaUtil::SameOrigin(url, nextUrl));
}

std::vector<std::shared_ptr<const AppPage>> AppCommonInst::Pages() const {
  std::vector<std::shared_ptr<const AppPage>> pages = {mShown};
  for (const OpeningPtr& opening : mOpenings)
    if (IsWithWebView(*opening)) pages.push_back(opening->page);
  return pages;
}

std::shared_ptr<const AppPage> AppCommonInst::OpenedPage() {
  for (const auto& [thread, told] : std::views::reverse(mTold))
    if (thread == std::this_thread::get_id()) return told;
  if (!mTold.empty()) return mTold.back().second;
  NoticeRefusedLoads();
  const auto page = Pages().back();
  if (page != mShown || !HasNoPage() || mOpenings.empty()) return page;
  const PagePtr opened = mOpenings.back()->page;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return IsBlank(url) ? opened : page;
}

bool AppCommonInst::IsEmpty() {
  NoticeRefusedLoads();
  const bool hasPage = !Pages().back()->IsNobodys() || HasPrepared();
  return !hasPage && IsBlank(mWebview.Call(&ITolvaWebView::GetUrl));
}

bool AppCommonInst::HasApp() const {
  const auto mayCome = [](const OpeningPtr& opening) { return IsWithWebView(*opening) || !opening->url.IsEmpty(); };
  return !mShown->IsNobodys() || std::ranges::any_of(mOpenings, mayCome);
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

void AppCommonInst::Show(const OpeningPtr& opening) {
  const PagePtr page = opening->page;
  EndOlder(opening);
  std::erase(mOpenings, opening);
  const PagePtr former = std::exchange(mShown, page);
  mShowsEngineError = false;
  mArrival = ++g_arrivals;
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
  const auto isHybridOnItsWay = [](const OpeningPtr& next) {
    return next->page->Open().isHybrid && next->stage != Stage::Asked && next->stage != Stage::Over;
  };
  if (!mShown->Open().isHybrid && std::ranges::none_of(mOpenings, isHybridOnItsWay))
    mWebview.Call(&ITolvaWebView::CloseHybridApp);
}

void AppCommonInst::ApplyAllowWindowOpen(bool isAllowed) {
  if (std::exchange(mAllowsWindows, isAllowed) != isAllowed) mWebview.Call(&ITolvaWebView::SetAllowWindowOpen, isAllowed);
}

// The app's own page takes the new context at once. Any other stays who it is until the host loads the app's home page.
void AppCommonInst::TakeWithoutLoading(const OpeningPtr& opening) {
  const PagePtr page = opening->page;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  if (!IsListed(opening)) return;
  const bool isRefresh = opening->refreshType.has_value();
  // The host may load it already. Otherwise the client's own page may still be there, behind the engine's page for errors.
  const Text nextUrl = IsBlank(url) ? mWebview.Call(&ITolvaWebView::GetCurrentUrl) : url;
  const bool isEmpty = IsBlank(url) && !VexaInterfaceImplV2::GetInstance().ShowsClientsOwnPage(mWebviewId);
  const bool isFirst = mShown->IsNobodys() && Pages().size() == 1 && (isEmpty || page->IsSameHostAsApp(nextUrl));
  const bool isItsOwn = isFirst || (isRefresh && mShown->AppId() == page->AppId()) || Stays(page->AppId());
  bool isLeftToHost = !isItsOwn;
  if (isItsOwn && !isRefresh) {  // for a refresh the host loads nothing
    EndOlder(opening);
    // The host may first load another app that it has prepared, and then this one once more.
    isLeftToHost = HasPrepared() || (IsOtherForm(*page) && !page->Context().homeUrl.IsEmpty());
  }
  if (isLeftToHost) {
    std::erase_if(mOpenings, [&](const OpeningPtr& other) {  // the host loads the app as it was prepared last
      return other->stage == Stage::LeftToHost && other->page->AppId() == page->AppId();
    });
    opening->stage = Stage::LeftToHost;
    opening->url = page->Context().homeUrl;
    opening->startedFrom = url;
    opening->headers = page->Context().headers;
  } else {
    std::erase(mOpenings, opening);
    opening->stage = Stage::Over;
  }
  const bool isClosed = isRefresh && mShown->IsReportedClosed();  // an open shows the app again
  if (isItsOwn) TakeContext(page);
  if (isClosed) mShown->SetReportedClosed();
  if (isItsOwn && !isRefresh) mShowsEngineError = false;  // what failed comes no more: the host loads the page anew
}

// An app's local and remote pages have different rights, and so have those at its different hosts, and the marketplace's
// error page: only a load makes one of the other.
bool AppCommonInst::IsOtherForm(const AppPage& page) const {
  if (mShown->IsNobodys()) return false;
  const VexaContext &shown = Context(), &next = page.Context();
  return shown.IsErrorPage() != next.IsErrorPage() ||
         (shown.HasPage() && (shown.IsLocalResource() != next.IsLocalResource() || !page.IsOwnAddress(shown.homeUrl)));
}

void AppCommonInst::TakeContext(const PagePtr& page) {
  const PagePtr former = mShown;
  mShown = IsOtherForm(*page) ? std::make_shared<AppPage>(page->Open(), Context()) : page;
  mShown->SetLocalUrl(former->LocalUrl());
  if (!former->IsNobodys())
    VexaInterfaceImplV2::GetInstance().MovePage(mWebviewId, page->AppId(), former->RunningEnv(), page->RunningEnv());
  ApplyAllowWindowOpen(ShownPage()->IsWindowOpenAllowed());
}

// --- navigations

AppCommonInst::OpeningPtr AppCommonInst::FindLoading() const {
  return FindOpening([](const OpeningPtr& opening) { return opening->stage == Stage::Loading; });
}

bool AppCommonInst::Loads(const Opening& opening, const Text& url) {
  if (opening.url.IsEmpty() || url.IsEmpty()) return false;
  // The host may add a query to what it loads by itself.
  return AppPage::IsSameDocument(url, opening.url, opening.stage == Stage::LeftToHost) || opening.redirectedTo == url;
}

// A refresh may load the address that is loading already. What has had time to begin waits behind another sink of the
// client, and gives way to what was handed over since.
AppCommonInst::OpeningPtr AppCommonInst::FindLoad(const Text& url) const {
  const auto isNew = [&](const OpeningPtr& opening) {
    return opening->stage == Stage::HandedOver && !opening->isDue && Loads(*opening, url);
  };
  if (OpeningPtr load = FindOpening(isNew)) return load;
  for (const Stage stage : {Stage::HandedOver, Stage::LeftToHost, Stage::Loading, Stage::PassedOver, Stage::Over}) {
    const auto isIt = [&](const OpeningPtr& opening) {
      return opening->stage == stage && Loads(*opening, url) && (stage != Stage::Over || MayLoadAgain(*opening));
    };
    if (OpeningPtr load = FindOpening(isIt)) return load;
  }
  return nullptr;
}

void AppCommonInst::Locate(Opening& opening, const Text& url) {
  if (!opening.url.IsEmpty() || IsBlank(url)) return;
  opening.url = url;
  opening.page->SetLocalUrl(url);
}

AppCommonInst::Navigation AppCommonInst::NavigationTo(const Text& url) {
  OpeningPtr load = FindLoad(url);
  if (load && load->stage == Stage::Loading) {  // its document may be there already, and lead back home
    const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
    const bool mayBeFormer = shownUrl == load->startedFrom || MayBeFormer(mShown, load->startedFrom, shownUrl);
    if (!mayBeFormer && HasArrived(*load, shownUrl) && IsListed(load)) {
      Show(load);
      load = FindLoad(url);
    }
  }
  if (load) return {load->page, load->redirectedTo.IsEmpty() ? Text() : load->url, load};
  if (const OpeningPtr loading = FindLoading()) {
    const bool hasArrived = HasArrived(*loading, mWebview.Call(&ITolvaWebView::GetUrl));
    if (!hasArrived) return {loading->page, loading->url, loading};
    if (IsListed(loading)) Show(loading);  // it moves on already
  }
  return {mShown};
}

void AppCommonInst::OnNavigationRefused(const Text& url) {
  if (const OpeningPtr load = FindLoad(url)) End(load);
}

void AppCommonInst::OnNavigationMoved(const Text& url, const Text& newUrl) {
  if (const OpeningPtr load = FindLoad(url)) load->redirectedTo = newUrl;
}

// Another sink of the client may have answered all that tells of a load. The shown page's own documents come and end, too.
AppCommonInst::OpeningPtr AppCommonInst::FindUntold(const Text& url) const {
  const OpeningPtr load = mShown->IsSameHostAsApp(url) ? nullptr : FindLoad(url);
  return load && load->startedFrom != url ? load : nullptr;
}

// Another sink of the client may let a load go on to an address of its own. It still has the headers that were handed over;
// and so has the shown page when it is loaded again.
AppCommonInst::OpeningPtr AppCommonInst::FindLedElsewhere(const Text& url, const std::map<Text, Text>& headers) const {
  const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
  const auto has = [&](const std::map<Text, Text>& some) { return std::ranges::includes(headers, some); };
  const OpeningPtr known = FindLoad(url);
  const auto mayBegin = [](Stage stage) { return stage == Stage::HandedOver || stage == Stage::LeftToHost; };
  if (known && mayBegin(known->stage)) return nullptr;
  // Several apps of the user's own load with one key, and the shown page had an older one.
  const bool isShownOnes = has(Context().headers) || !headers.contains(kSignedContext);
  if (AppPage::IsSameDocument(url, shownUrl) && isShownOnes) return nullptr;
  return FindOpening([&](const OpeningPtr& opening) {
    return (mayBegin(opening->stage) || opening->stage == Stage::PassedOver) && !opening->headers.empty() &&
           has(opening->headers);
  });
}

AppCommonInst::PagePtr AppCommonInst::OnLoadBegins(const Text& url, const std::map<Text, Text>& headers) {
  const OpeningPtr led = FindLedElsewhere(url, headers);
  if (led) {
    led->redirectedTo = url;
    led->isLedByOthers = true;
  }
  const Navigation navigation = led ? Navigation{led->page, led->url, led} : NavigationTo(url);
  const OpeningPtr& load = navigation.load;
  if (!load) {
    mShowsEngineError = false;  // what comes now is not the app that failed
    // The shown page goes on, and nowhere else that still waited for headers. When it loads itself again, it needs them.
    if (!AppPage::IsSameDocument(url, mWebview.Call(&ITolvaWebView::GetUrl)))
      std::erase_if(mOpenings, [&](const auto& other) { return other->stage == Stage::Asked && other->page == mShown; });
    return navigation.page;
  }
  if (load->stage == Stage::Loading) {
    NoticeFront(*load, url, headers);
  } else {
    // Without the headers that it was handed over with, it begins by a link, or from the engine's page for errors, which the
    // user may leave for the page before. In a web view that has had no page yet there is nobody else to lead it.
    const bool hasItsHeaders = !load->headers.empty() && std::ranges::includes(headers, load->headers);
    const bool isAlone = mShown->IsNobodys() && !FindLoading() && IsBlank(mWebview.Call(&ITolvaWebView::GetUrl));
    if (!hasItsHeaders && !isAlone) load->isLedByOthers = true;
  }
  if (Loads(*load, url)) {
    load->LatestUrl() = url;  // the host may have added a query, or a redirect have led back here
    OnTakenUp(load);
  } else {
    load->redirectedTo = url;
    Locate(*load, url);
  }
  return navigation.page;
}

void AppCommonInst::NoticeFront(Opening& load, const Text& url, const std::map<Text, Text>& headers) {
  const PagePtr page = load.page;
  if (page->IsLauncherApp()) return;  // its server sends the user to any app's site, where the app's maker wants him
  const Text from = load.LatestUrl();
  // What comes with another app's context was handed over before this load, and begins late: no server has led there.
  const auto given = headers.find(kSignedContext);
  const bool isAnothers = given != headers.end() && !std::ranges::count(page->Context().headers, *given);
  // Where the app stood at the same site before, this may be a link: its new document can have taken up the old one's
  // address. Where nobody's page is shown, the client may have closed the app and kept its tab.
  const bool mayBeAppsTab = mShown->IsNobodys() || mShown->AppId() == page->AppId();
  const bool mayBeLink = mayBeAppsTab && VexaUtil::SameOrigin(load.startedFrom, from);
  if (isAnothers || mayBeLink) load.isLedByOthers = true;
  const bool isLedByItsServer = !load.isLedByOthers && page->IsOwnAddress(from) && !page->IsOwnAddress(url);
  if (Text host; isLedByItsServer && VexaUtil::GetHttpsHostAndPort(url, host)) mFronts.emplace(page->AppId(), host);
}

void AppCommonInst::OnTakenUp(OpeningPtr load) {
  if (load->stage != Stage::Loading) {
    NoticeNextPage();  // the one before stays should this load fail
    load->startedFrom = mWebview.Call(&ITolvaWebView::GetUrl);
  }
  if (!IsListed(load)) return;
  if (load->stage == Stage::LeftToHost) {
    // The web view loads in order. If something that was handed over before this has yet to begin, then what loads now is an
    // earlier preparation of the same app: a copy stands for it, because the host will load the later one too.
    const auto next = BeforeHandedOver();
    const bool isEarlierOne = next < std::ranges::find(mOpenings, load);
    if (isEarlierOne) load = *mOpenings.insert(next, std::make_shared<Opening>(*load));
  }
  load->stage = Stage::Loading;
  EndOlder(load);
}

// The engine may ask for its script before it has told of the load, and a local package takes no request.
AppCommonInst::PagePtr AppCommonInst::BeginNextDocument() {
  const Text url = mWebview.Call(&ITolvaWebView::GetCurrentUrl);
  const OpeningPtr loading = FindLoading();
  const bool isTold = loading && !loading->page->Context().IsLocalResource() && Loads(*loading, url);
  if (!isTold && !IsBlank(url)) return OnLoadBegins(url);
  return loading ? loading->page : mShown;
}

void AppCommonInst::OnLoadEnds(const Text& url, bool hasFailed) {
  const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
  const bool showsEngineError = hasFailed && IsBlank(shownUrl);
  // Events wait until the page is there again. What the client's own has configured ends with that.
  if (showsEngineError && !mShown->IsNobodys())
    VexaInterfaceImpl::GetInstance()->GetRunningApps().RemoveByWebviewId(mWebviewId);
  OpeningPtr load = FindLoading();
  const bool isOfLoad = load && (load->url.IsEmpty() || Loads(*load, url));
  if (!isOfLoad) {  // or nothing has told that it began
    if (hasFailed || IsBlank(shownUrl)) return;
    const bool hadNoPage = HasNoPage();
    mShowsEngineError = false;
    if (shownUrl != url) return;
    load = hadNoPage ? FindLoad(url) : FindUntold(url);
    if (!load) return;
  }
  if (hasFailed) {
    mShowsEngineError = showsEngineError;
    return End(load);
  }
  Locate(*load, url);
  Show(load);
}

// --- loading

bool AppCommonInst::HandOver(const OpeningPtr& opening, const Text& url) {
  // This asks the host, which may open another app meanwhile or load this one: so it comes before we look at the list.
  const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
  if (opening->stage == Stage::Loading) return false;
  const auto own = std::ranges::find(mOpenings, opening);
  const auto isWithWebView = [](const OpeningPtr& later) { return IsWithWebView(*later); };
  if (own == mOpenings.end() || opening->isOvertaken || std::any_of(own + 1, mOpenings.end(), isWithWebView)) {
    Log(kLogInfo, "LoadAppPage") << ", dropped, a later open has the web view, appId:" << opening->page->AppId();
    End(opening);
    return false;
  }
  opening->stage = Stage::HandedOver;
  opening->isDue = false;
  opening->url = url;
  opening->startedFrom = shownUrl;
  if (url == shownUrl) opening->isLedByOthers = true;  // the shown page may have named the address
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
    ExpectLoad(opening);
    return true;
  }
  if (page->Context().IsErrorPage()) targetRemoteUrl = page->Context().errorPage;
  // The client is asked for headers here, and may open another app meanwhile.
  const TolvaNavigateParam remote = ComposeRemoteUrlNavigateParam(page, std::move(targetRemoteUrl));
  if (!HandOver(opening, remote.url)) return false;
  opening->headers = remote.headers;
  mWebview.Call(&ITolvaWebView::Navigate, remote);
  ExpectLoad(opening);
  return true;
}

// Another sink of the client may refuse the page, and nobody tells of that.
void AppCommonInst::ExpectLoad(const OpeningPtr& opening) {
  PostNamedTask("LoadIsDueOnce", 0, kOnce, 0, [webviewId = mWebviewId, opening] {
    opening->isDue = true;
    if (const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId)) instance->NoticeRefusedLoads();
  });
}

void AppCommonInst::NoticeRefusedLoads() {
  std::vector<OpeningPtr> due;
  std::ranges::copy_if(mOpenings, std::back_inserter(due), [](const OpeningPtr& opening) {
    return opening->stage == Stage::HandedOver && opening->isDue && !opening->url.IsEmpty();
  });
  if (due.empty()) return;
  const Text url = mWebview.Call(&ITolvaWebView::GetCurrentUrl);
  // One navigation waits at a time, the latest. A page that is there may have come of an earlier open of the same app.
  bool isTaken = url == mWebview.Call(&ITolvaWebView::GetUrl);
  for (const OpeningPtr& opening : std::views::reverse(due)) {
    if (opening->stage != Stage::HandedOver) continue;
    if (isTaken || !Loads(*opening, url)) opening->stage = Stage::PassedOver;
    isTaken |= opening->stage == Stage::HandedOver;
  }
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
  if (!page->IsOwnAddress(url)) {
    Text host;
    const bool isAtFront = VexaUtil::GetHttpsHostAndPort(url, host) && mFronts.contains({page->AppId(), host});
    std::erase_if(headers, [&](const auto& header) { return !isAtFront || header.first != kSignedContext; });
    return headers;
  }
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
  VexaInterfaceImpl::GetInstance()->TriggerJsEventToAnApp(Target(), "qxOnOpenLink", VexaUtil::JsonToString(data));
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
