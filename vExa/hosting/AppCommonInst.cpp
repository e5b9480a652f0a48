/*
 * Carries one web view through the opening, refreshing and closing of apps. Each open joins the
 * list of openings, oldest first, and then asks for a context under a request id, goes to the web
 * view as a hybrid app, or arrives with its context at hand. The answer finds its opening again by
 * request id, or by lab index for a hybrid app, gives it a new page, and then loads it, takes only
 * the context or reports the outcome to the sink. The shown page, the current load and the
 * openings are separate state, and an opening that has left the list is no longer answered.
 */
#include "vExa/hosting/AppCommonInst.h"

#include <algorithm>
#include <utility>

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

VexaInterfaceImplV2& Facade() { return VexaInterfaceImplV2::GetInstance(); }

// Lab apps that only the web view itself can open.
constexpr int32_t kHybridOnlyLabApps[] = {34, 35};
bool IsHybridOnly(int32_t labIndex) { return std::ranges::count(kHybridOnlyLabApps, labIndex) > 0; }

constexpr int32_t kLocalAppOpened = 106;  // telemetry

// The app itself may open again for the next user, without the former one's conversation and invitation.
void DropWhatWasOneUsers(OpenAppParam& param) {
  if (!param.openData || !param.openData->IsOver()) return;
  for (Text* text : {&param.auxText1, &param.auxText2, &param.openParamJson, &param.invitationId, &param.openAppPayloadJson,
                     &param.routingUrl, &param.unfurlingExt})
    *text = {};
  using enum OpenExtra;
  // Extras that are not listed, such as HashRoute or RegionId, stay and go along with the next
  // open.
  for (const OpenExtra extra :
       {MeetingNumber, OpenSrc, SessionId, MessageId, ThreadId, ActionId, TriggerId, ChatText7, ChatText8, CcQueueId,
        SmsSessionInfo, HoverLink, MeetingUserNodeId, IsE2EChat, ChatCustomPayload})
    param.extras.erase(static_cast<int32_t>(extra));
}

void UpdateOpenPurposeInfo(OpenPurposeInfo& info, const OpenAppParam& param) {
  if (info.openPurpose == kOpenSidecar) return;  // a sidecar's web view stays one
  info.openPurpose = param.openPurpose;
  info.appLocation = param.appLocation;
  // An open without a filter leaves the earlier one in place.
  if (const Text* filter = param.FindExtra(OpenExtra::FileFilter)) info.fileFilter = *filter;
}

}  // namespace

AppCommonInst::AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink)
    : mWebview(webview), mWebviewId(std::move(webviewId)), mSink(sink) {}

const AppOpen* AppCommonInst::FindOpenOf(const Text& appId) const {
  if (appId == AppId()) return &Occupant()->Open();
  // Of the openings only the latest is considered; an app that is on its way behind it counts as
  // unknown. The pointer leads into a page, so callers copy the open before they change the list.
  const bool isLatest = !mOpenings.empty() && mOpenings.back()->page->AppId() == appId;
  return isLatest ? &mOpenings.back()->page->Open() : nullptr;
}

VexaAppInstanceInfo AppCommonInst::Target() const {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return {AppId(), url, RunningEnv(), mWebviewId, 1};
}

// --- the opens that are on their way

AppCommonInst::OpeningPtr AppCommonInst::FindAsked(const Text& requestId) const {
  // EndAsked clears the ids of openings that it leaves in the list, so a late answer to one of
  // those finds nothing here.
  return FindLatest([&](const OpeningPtr& opening) { return opening->IsAsked() && opening->requestId == requestId; });
}

AppOpen AppCommonInst::ComposeOpen(OpenAppParam param) const {
  const AppPage& former = *Occupant();
  // Opening the same app again keeps what was known of it, such as its lab index. Another app
  // starts anew and inherits only firstOpen.
  AppOpen open = param.appId == former.AppId() ? former.Open() : AppOpen{.firstOpen = former.Open().firstOpen};
  // The app id is still empty only for an open that starts anew, so this has to come before param
  // is moved in. Reopening app A over A leaves firstOpen alone; opening B over A updates it.
  if (open.param.appId.IsEmpty()) UpdateOpenPurposeInfo(open.firstOpen, param);
  open.param = std::move(param);
  return open;
}

AppCommonInst::OpeningPtr AppCommonInst::Add(PagePtr page, std::optional<int32_t> refreshType) {
  // New openings go to the end. OlderThan and each use of back() as the latest rely on that order.
  return mOpenings.emplace_back(std::make_shared<Opening>(Opening{std::move(page), refreshType}));
}

std::vector<AppCommonInst::OpeningPtr> AppCommonInst::OlderThan(const OpeningPtr& opening) const {
  const auto own = std::ranges::find(mOpenings, opening);
  // An opening that has already left the list has none older than it, so it calls off nobody. The
  // result is a copy, which lets callers end openings while they walk through it.
  return own == mOpenings.end() ? std::vector<OpeningPtr>() : std::vector(mOpenings.begin(), own);
}

bool AppCommonInst::Begin(AppOpen open, std::optional<int32_t> refreshType,
                          const std::function<bool(const OpeningPtr&)>& start) {
  // It is listed before it starts, because the start may bring an answer or even end it. If the
  // start fails, it is taken out again and the older openings go on undisturbed.
  const OpeningPtr opening = Add(std::make_shared<AppPage>(std::move(open)), refreshType);
  if (!start(opening)) {
    std::erase(mOpenings, opening);
    return false;
  }
  // It calls off the apps that were asked for before it. What the shown one has asked for comes unless another takes its
  // place.
  for (const OpeningPtr& other : OlderThan(opening)) {
    const Text& appId = other->page->AppId();
    // Say A is shown, A and B have been asked for, and now C is opened: B is ended, A stays. A
    // refresh calls off nobody.
    if (!refreshType && other->IsAsked() && appId != opening->page->AppId() && appId != mShown->AppId()) End(other);
  }
  return true;
}

void AppCommonInst::EndOlder(const OpeningPtr& opening) {
  // When an opening of A gets this far, an older plain open of A that still awaits its answer
  // stays, while an older refresh of A ends. An older B stays only if the client loads it.
  for (const OpeningPtr& other : OlderThan(opening)) {
    const bool isSameApp = other->page->AppId() == opening->page->AppId();
    const bool isAwaited =
        isSameApp && other->IsAsked() && !other->refreshType;                   // the client is told of each open of an app
    const bool isPrepared = !isSameApp && other->loadedBy == LoadedBy::Client;  // and may load that at any time
    if (!isAwaited && !isPrepared) End(other);
  }
}

void AppCommonInst::End(const OpeningPtr& opening) {
  // An opening that is no longer listed has been ended before, so the facade hears of each only
  // once. The argument must not be a reference into mOpenings, since it is still used after the
  // erase.
  if (!std::erase(mOpenings, opening)) return;
  Facade().EndAppWithoutPage(opening->page->AppId(), opening->page->RunningEnv());
  if (opening->page->Open().isHybrid) CloseHybridApp();
}

void AppCommonInst::EndAsked(const Text& requestId) {
  // The openings stay in the list; without id and url they just cannot be matched to an answer any
  // more. An empty requestId, as ForgetUser passes it, stands for all of them.
  for (const OpeningPtr& opening : mOpenings)
    if (opening->IsAsked() && (requestId.IsEmpty() || opening->requestId == requestId))
      opening->requestId = opening->url = {};
}

void AppCommonInst::ForgetUser() {
  EndAsked();
  for (const PagePtr& page : AllPages()) page->SetHeaders({});
}

std::vector<AppCommonInst::PagePtr> AppCommonInst::AllPages() const {
  // The same page may appear twice, since a hybrid app's load and its opening share one page
  // object.
  std::vector<PagePtr> pages = {mShown};
  if (mLoad.page) pages.push_back(mLoad.page);
  for (const OpeningPtr& opening : mOpenings) pages.push_back(opening->page);
  return pages;
}

bool AppCommonInst::Ask(const OpeningPtr& opening, RequestType type, const std::function<bool(const Text&)>& send) {
  const Text requestId = Kor::KorGUID().ToText();
  // The id is set and recorded before the request goes out, so that an answer during the send can
  // be matched. If the send fails, the opening loses the id again.
  opening->requestId = requestId;
  Facade().RecordReqId(type, requestId, mWebviewId);
  if (send(requestId)) return true;
  Facade().GetWebviewIdByReqId(type, requestId, true);
  opening->requestId = {};
  return false;
}

// --- apps

bool AppCommonInst::RequestContext(const OpenAppParam& param, std::optional<int32_t> refreshType) {
  const AppOpen* known = FindOpenOf(param.appId);
  if (!known) return false;
  AppOpen open = *known;
  OpenAppParam asked = param;
  // The opening keeps the open as it was known, while the request carries the new parameters. Both
  // have to lose what belonged to the former user.
  for (OpenAppParam* each : {&open.param, &asked}) DropWhatWasOneUsers(*each);
  const OpeningPtr opening = Add(std::make_shared<AppPage>(std::move(open)), refreshType);
  if (Ask(opening, RequestType::AppOpen,
          [&](const Text& requestId) { return Core()->UpdateLobbyContext(asked, requestId); }))
    return true;
  // Taken out without End, which would tell the facade that the app is over. Only the request for
  // its context has failed.
  std::erase(mOpenings, opening);
  return false;
}

bool AppCommonInst::OpenApp(OpenAppParam param, std::optional<int32_t> refreshType) {
  Log(kLogInfo, "OpenApp") << ", appId:" << param.appId << ", runningEnv:" << param.runningEnv
                           << ", isAllowWhiteList:" << param.isAllowWhiteList;
  if (param.appId.IsEmpty()) return false;
  return Begin(ComposeOpen(std::move(param)), refreshType, [&](const OpeningPtr& opening) { return StartOpen(opening); });
}

bool AppCommonInst::StartOpen(const OpeningPtr& opening) {
  AppOpen open = opening->page->Open();
  OpenAppParam& param = open.param;
  // These opens go through the service helper and need no web view, so they come before the test
  // for one. Without a helper for the environment the open fails.
  if (param.openPurpose == kOpenForCollaboration || param.openPurpose == kOpenForPush) {
    VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(param.runningEnv);
    const uint32_t kind = param.openPurpose == kOpenForCollaboration ? kAttrCollaborate : kAttrPushed;
    return helper && Ask(opening, RequestType::AppOpen,
                         [&](Text requestId) { return helper->LaunchAppInMeeting(param, kind, requestId) != 0; });
  }
  if (!mWebview) return false;

  // The open may have been copied from an earlier, hybrid one of the same app. It turns hybrid
  // again only if OpenHybridApp succeeds.
  open.isHybrid = false;
  const int32_t labIndex = Facade().GetAppLabIndexByAppId(param.appId, param.runningEnv);
  // A negative index means that the lab does not list the app now; an index known from an earlier
  // open then stays and still counts in the test for hybrid-only apps.
  if (labIndex >= 0) {
    open.labIndex = labIndex;
    if (!param.forceRemote && OpenHybridApp(opening, open)) return true;
  }
  if (IsHybridOnly(open.labIndex)) return false;

  if (HasLocalLoadMismatch(mWebview)) {
    Log(kLogInfo, "OpenApp") << "Local load config mismatch, notify upper layer to re-create tolvawebview";
    OpenAppResult result;
    result.appId = param.appId;
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    // Posted with copies, so that the notice runs after this call has unwound and does not touch
    // this object.
    Core()->PostTask([webviewId = mWebviewId, param, result] { Facade().NotifyOpenAppResult(webviewId, param, result); });
    // The opening ends but the start counts as successful. Begin then finds it gone from the list
    // and calls off nobody.
    End(opening);
    return true;
  }

  // param is part of open, so the new page remembers that this went the remote way.
  param.forceRemote = true;
  opening->page = std::make_shared<AppPage>(open);
  SetTolvaWebViewAppStage(mWebview, kStageOpening);
  return Ask(opening, RequestType::AppOpen,
             [&](const Text& requestId) { return Core()->UpdateLobbyContext(param, requestId); });
}

// The web view reports what came of it, under the index.
bool AppCommonInst::OpenHybridApp(const OpeningPtr& opening, AppOpen open) {
  TolvaHybridOpenParam hybrid;
  hybrid.index = open.labIndex;
  hybrid.isMeeting = IsMeetingEnv(open.param.runningEnv);
  static constexpr std::pair<OpenExtra, const char*> kNames[] = {{OpenExtra::HashRoute, "hash_route"},
                                                                 {OpenExtra::UrlHomePath, "url_home_path"},
                                                                 {OpenExtra::HistoryRoute, "history_route"},
                                                                 {OpenExtra::RegionId, "region_id"}};
  for (const auto& [key, name] : kNames)
    if (const Text* extra = open.param.FindExtra(key)) hybrid.extras[name] = *extra;

  const PagePtr asked = opening->page;
  open.isHybrid = true;
  // The page turns hybrid before the web view is called, because its report looks for an opening
  // marked so. If the web view refuses, the former page is put back and StartOpen can go on to the
  // remote way.
  opening->page = std::make_shared<AppPage>(open);
  if (!mWebview.Call(&ITolvaWebView::OpenHybridApp, hybrid)) {
    opening->page = asked;
    return false;
  }
  Log(kLogInfo, "OpenHybridApp") << ", opened by tolvawebview. index:" << hybrid.index;
  return true;
}

bool AppCommonInst::OpenAppByContext(const OpenAppParam& param, const VexaContext& context) {
  if (!mWebview) return false;
  Log(kLogInfo, "OpenAppByContext") << ", appId:" << param.appId << ",webviewId:" << mWebviewId;
  AppOpen open = ComposeOpen(param);
  if (!param.needLoadPage && mShown->AppId() == param.appId && mShown->RunningEnv() == param.runningEnv)
    open.param.openData = Context().openData;  // its page stays
  mLaunchMode = context.launchMode;
  // The context is already there, so nothing is asked for and the start always succeeds. With
  // nothing to show, the opening is ended here but the call still answers true.
  return Begin(std::move(open), {}, [&](const OpeningPtr& opening) {
    opening->page = std::make_shared<AppPage>(opening->page->Open(), context);
    if (!param.needLoadPage) {
      TakeWithoutLoading(opening);
      return true;
    }
    const bool hasPage = context.HasSomethingToShow();
    if (hasPage)
      LoadAppPage(opening);
    else
      End(opening);
    SetTolvaWebViewAppStage(mWebview, hasPage ? kStagePage : kStageNoPage);
    return true;
  });
}

// --- answers to opens

void AppCommonInst::OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  const int32_t purpose = context.openPurpose;
  Log(kLogInfo, "OnGetAppContextDone") << ", runningEnv:" << env << ", appId:" << context.appId << ", purpose:" << purpose
                                       << ", homeUrl:" << LengthForLog(context.homeUrl)
                                       << ", installUrl:" << LengthForLog(context.installUrl)
                                       << ", path:" << LengthForLog(context.appResourcePath)
                                       << ", htmlUrl:" << LengthForLog(context.HtmlUrl);
  const OpeningPtr opening = FindAsked(requestId);
  if (!opening) return;  // another app has been opened here since
  // The answer uses up the id, so a second one with the same id finds no opening.
  opening->requestId = {};

  AppOpen open = opening->page->Open();
  open.param.runningEnv = env;
  // The page that it refreshes may have been on its way itself.
  const auto latest = Pages().back();
  // A refresh without open data of its own takes over that of the latest page, if it is of the
  // same app. This has to happen before the new page is built from the open.
  if (opening->refreshType && !open.param.openData && latest->AppId() == context.appId)
    open.param.openData = latest->Context().openData;
  opening->page = std::make_shared<AppPage>(open, context);

  // Kept because the next lines may overwrite the mode, and TellServiceHelper compares the two.
  const int32_t formerMode = mLaunchMode;
  const bool hasSomethingToShow = context.HasSomethingToShow();
  if (hasSomethingToShow || !mShown->Context().HasPage()) mLaunchMode = context.launchMode;

  const std::optional<int32_t> refreshType = opening->refreshType;
  // A plain open has no refresh type and loads; so do home and reload. Other types only take the
  // new context and leave the page where it is.
  const bool loads = !refreshType || refreshType == kRefreshHome || refreshType == kRefreshReload;
  if (hasSomethingToShow && !loads) TakeWithoutLoading(opening);
  if (IsContextRefresh(purpose) || purpose == kOpenById) TellServiceHelper(env, context, formerMode);
  // Up to here nothing needs the web view: a context without loading has been taken and the helper
  // told. Without a web view the outcome is not reported.
  if (!mWebview) {
    Log(kLogFailure, "OnGetAppContextDone") << ", mTolvaWebview is nullptr";
    return;
  }
  if (hasSomethingToShow && loads) {
    if (refreshType == kRefreshReload)
      ReloadPage(opening);
    else
      LoadAppPage(opening);
    // A refresh that loads is not reported as an open; one that only takes the context is.
    if (refreshType) return;
  } else if (hasSomethingToShow) {
    Log(kLogInfo, "OnGetAppContextDone") << ", refresh app req is handled by common, type:" << refreshType.value_or(-1);
  }
  // Plain opens get here whether or not they have a page. A home refresh does only when there is
  // nothing to show, since one that loads has returned above.
  ReportOpen(open, context);
}

void AppCommonInst::ReportOpen(const AppOpen& open, const VexaContext& context) {
  const int32_t purpose = context.openPurpose;
  const bool needsInstall = !context.installUrl.IsEmpty() && context.launchMode == kLaunchModeInClientInstall;
  if (needsInstall && purpose != kOpenByDeepLink && purpose != kOpenById && !IsContextRefresh(purpose))
    Core()->PumpMsg_InstallApp({open.param.appId, context.launchMode, context.installUrl, {}, {}, {}, mWebviewId});

  const OpenAppResult result = VexaInterfaceImplV2::FillOpenAppResult(context);
  const bool hasHomeUrl = !context.homeUrl.IsEmpty();
  // Success alone is not enough for the page stage; there must be a home URL as well.
  SetTolvaWebViewAppStage(mWebview, result.bSuccess && hasHomeUrl ? kStagePage : kStageNoPage);
  if (open.labIndex >= 0)
    VexaUtil::TrackingLocalAppEvents({kLocalAppOpened, open.labIndex, hasHomeUrl, context.errorCode, mWebviewId});
  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(open.param.runningEnv);
  if (result.bSuccess && result.isLocalLoad && helper) helper->GetVexaStaticResource(result.appId, 0);
  // The sink gets a page made from the values passed in, so the report does not depend on what
  // loading has done to the opening.
  TellSink(std::make_shared<AppPage>(open, context), &IVexaSink::OnAppOpen, result);
}

void AppCommonInst::TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode) {
  QuolAppDataCache* cache = Cache();
  VexaServiceHelper* helper = cache->GetServiceHelperByEnv(env);
  // The helper has to be of the very environment that answered; the lookup alone is not relied on
  // for that.
  if (!helper || helper->GetVExaRunningEnv() != env) return;
  const bool isRefresh = IsContextRefresh(context.openPurpose);
  if (context.installUrl.IsEmpty()) {
    if (isRefresh && mWebview && mShown->AppId() == context.appId) helper->TriggerJsEventOnMyUserContextStatus(Target());
    return;
  }
  if (!context.invitationUUID.IsEmpty() && !context.appId.IsEmpty())
    helper->KeepInvitation(context.appId, context.invitationUUID);
  // The first context has no former mode to compare with. Only a refresh that goes from one known
  // mode to another clears the state.
  if (isRefresh && formerMode != kLaunchModeUnknown && formerMode != context.launchMode) cache->ClearMeetingEnvState(true);
}

void AppCommonInst::OnOpenHybridApp(const TolvaHybridOpenResult& opened) {
  if (!mWebview) return;
  OpenAppResult result;
  result.appId = opened.appId;
  // The web view's report carries no request id, so the latest hybrid opening with the same lab
  // index is taken. There may be none, and then an open is composed from the report.
  const OpeningPtr opening = FindLatest([&](const OpeningPtr& opening) {
    const AppOpen& open = opening->page->Open();
    return open.isHybrid && open.labIndex == opened.index;
  });
  if (opened.success) {
    AppOpen open = opening ? opening->page->Open() : ComposeOpen({opened.appId, kOpenByHost, RunningEnv()});
    open.isHybrid = true;
    // It needs no headers, least of all those of the app before, and no error page's rights.
    const bool keepsContext = mShown->AppId() == opened.appId && !Context().IsErrorPage();
    VexaContext context = keepsContext ? Context() : VexaContext();
    context.appId = opened.appId;
    context.openData = VexaInterfaceImpl::ComposeOpenData(open.param);
    mLaunchMode = context.launchMode;
    const PagePtr page = std::make_shared<AppPage>(std::move(open), std::move(context));
    if (opening) opening->page = page;
    NoticeNextPage();
    mLoad = {page, {}, mWebview.Call(&ITolvaWebView::GetUrl)};
    Core()->UpdateLocalAppVexaInfo(opened.appId, page->RunningEnv());
    result.bSuccess = 1;
    result.isBetaApp = 1;
    result.isLocalLoad = opened.loadKind == TolvaHybridOpenResult::kFromLocalResources;
  } else {
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    result.errorCode = opened.errorCode;
    // Determined before End, which takes the opening out of the list. The local pointer keeps it
    // alive for the retry below.
    const bool isLatest = opening && mOpenings.back() == opening;
    if (opening) End(opening);
    // Only the latest opening is tried again, so that it does not displace a newer one. An app
    // with index 34 is not retried; others go through OpenApp with forceRemote, which skips the
    // hybrid way. If that starts, its own answer brings the report, hence the return.
    if (isLatest && !IsHybridOnly(opened.index) && !HasLocalLoadMismatch(mWebview)) {
      OpenAppParam param = opening->page->Open().param;
      param.forceRemote = true;
      if (OpenApp(std::move(param))) return;
    }
    if (IsTolvaWebViewLocalLoadEnabled(mWebview))
      VexaUtil::TrackingLocalAppEvents({kLocalAppOpened, opened.index, 0, opened.errorCode, mWebviewId});
  }
  const AppOpen unknown{.param = {opened.appId, kOpenByHost, RunningEnv()}};
  TellSink(opening ? opening->page : std::make_shared<AppPage>(unknown), &IVexaSink::OnAppOpen, result);
}

// --- refresh and close

// The app on its way, or in an empty web view the one that was opened last; else the one that is there. A retry is also of
// an open that has failed.
AppCommonInst::PagePtr AppCommonInst::PageToReload(bool isRetry) const {
  const bool isEmpty = IsBlank(mWebview.Call(&ITolvaWebView::GetCurrentUrl));
  const OpeningPtr next = FindLatest([&](const OpeningPtr& opening) {
    const bool hasFailed = opening->url.IsEmpty() && opening->loadedBy == LoadedBy::Module;
    const bool mayCome = opening->IsAsked() || opening->IsWithWebView() || (isEmpty && !opening->url.IsEmpty());
    // The latest opening that may still show something wins, except one that only refreshes the
    // context. One without a url that this module loaded counts as failed and is considered only
    // for a retry.
    return (mayCome || (isRetry && hasFailed)) && opening->refreshType != kRefreshContext;
  });
  if (next) return next->page;
  // With no such opening, the current load comes first, then the occupant of an empty web view,
  // else the shown page.
  return mLoad.page ? mLoad.page : isEmpty ? Occupant() : mShown;
}

bool AppCommonInst::RefreshApp(int32_t type, const Text& openParamJson) {
  return Refresh(PageToReload(true)->Open(), type, openParamJson);
}

bool AppCommonInst::ReloadApp(int32_t type) {
  const PagePtr page = PageToReload(false);
  // A page that belongs to no app cannot be reloaded. Here failed openings are passed over, unlike
  // in RefreshApp.
  return !page->IsNobodys() && Refresh(page->Open(), type, {});
}

bool AppCommonInst::Refresh(AppOpen open, int32_t type, const Text& openParamJson) {
  Log(kLogInfo, "RefreshApp") << ", type:" << type;
  if (!mWebview) return false;
  DropWhatWasOneUsers(open.param);
  const VExaRunningEnv env = open.param.runningEnv;
  if (IsLauncherAppOfEnv(Cache(), open.param.appId, env)) return RefreshLauncher(open, type);

  if (open.labIndex >= 0) {
    VexaLabAppInfo lab;
    // The lab may list another app id under this index by now; the refresh then goes to that one.
    if (Facade().GetAppInLabByIndex(open.labIndex, lab, env) && !lab.appId.IsEmpty()) open.param.appId = lab.appId;
  }
  // From here only the copy gets a new purpose, so the tests below still see the one with which
  // the app was opened.
  OpenAppParam param = open.param;
  param.openParamJson = openParamJson;
  if (param.openPurpose != kOpenSidecar) {
    param.openPurpose = type == kRefreshContext ? kOpenToRefresh : kOpenByHost;
    if (IsMeetingEnv(env)) {
      HostPtr<IVexaServiceUISink> host = Facade().GetRenderingContextHandler(env);
      if (host.Call(&IVexaServiceUISink::CanOpenAgain, open.param, mWebviewId)) param.openPurpose = kOpenForCollaboration;
      // Comes after the test for collaboration and wins when both hold: a webinar attendee's
      // pushed app is refreshed as pushed.
      if (open.param.openPurpose == kOpenForPush && Cache()->IsWebinarAttendee()) param.openPurpose = kOpenForPush;
    }
  }
  // The type goes along, so Begin calls off no other app, and the answer can tell whether to load
  // or only to take the context.
  return OpenApp(std::move(param), type);
}

void AppCommonInst::OnRecycled() {
  ForgetLauncherHeaders();
  Core()->GetRunningApps().RemoveByWebviewId(mWebviewId);
}

void AppCommonInst::OnReportedClosed(const Text& appId) {
  // A report about an app that is no longer the shown one changes nothing.
  if (mShown->AppId() == appId) mShown->SetReportedClosed(true);
}

void AppCommonInst::Close() {
  // First of all: a page that goes on calling starts nothing any more.
  const std::vector<OpeningPtr> openings = std::exchange(mOpenings, {});
  mLoad = {};
  const PagePtr page = std::exchange(mShown, std::make_shared<AppPage>());
  Facade().EndPage(mWebviewId, *page);
  // The list is already empty, so End would do nothing here; the facade is told directly for each
  // opening.
  for (const OpeningPtr& opening : openings) Facade().EndAppWithoutPage(opening->page->AppId(), opening->page->RunningEnv());
  ApplyAllowWindowOpen(false);
}

void AppCommonInst::Detach() {
  // From now on remote opens, refreshes and hybrid reports return early. Opens that go through the
  // service helper do not depend on the web view.
  mWebview = nullptr;
  mSink = nullptr;
}

}  // namespace quol_apps
