#include "vExa/hosting/AppCommonInst.h"

#include <algorithm>
#include <utility>

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

VexaInterfaceImplV2& Facade() { return VexaInterfaceImplV2::GetInstance(); }

// Lab apps that only the web view itself can open.
constexpr int32_t kHybridOnlyLabApps[] = {34, 35};
bool IsHybridOnly(int32_t labIndex) { return std::ranges::count(kHybridOnlyLabApps, labIndex) > 0; }

constexpr int32_t kLocalAppOpened = 106;  // telemetry

void UpdateOpenPurposeInfo(OpenPurposeInfo& info, const OpenAppParam& param) {
  if (info.openPurpose == kOpenSidecar) return;  // a sidecar's web view stays one
  info.openPurpose = param.openPurpose;
  info.appLocation = param.appLocation;
  if (const Text* filter = param.FindExtra(OpenExtra::FileFilter)) info.fileFilter = *filter;
}

}  // namespace

AppCommonInst::AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink)
    : mWebview(webview), mWebviewId(std::move(webviewId)), mSink(sink) {}

void AppCommonInst::SetRunningEnv(VExaRunningEnv env) {
  const Text appId = AppId();
  if (mOpen.param.appId == appId) mOpen.param.runningEnv = env;
  for (const Coming& coming : mComing)
    if (coming.page->AppId() == appId) coming.page->SetRunningEnv(env);
  mShown->SetRunningEnv(env);
}

const AppOpen* AppCommonInst::FindOpenOf(const Text& appId) const {
  if (appId == AppId()) return &Occupant();
  return appId == mOpen.param.appId ? &mOpen : nullptr;
}

VexaAppInstanceInfo AppCommonInst::Target() const {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return {AppId(), url, RunningEnv(), mWebviewId, 1};
}

// False: the latest open has become the page that is shown, or has failed.
bool AppCommonInst::IsOpening() const {
  const auto isLatest = [&](const AppOpen& open) { return open.param.appId == mOpen.param.appId; };
  return std::ranges::any_of(mAwaited, [&](const auto& entry) { return isLatest(entry.second.open); }) ||
         std::ranges::any_of(mHybridOpens, [&](const auto& entry) { return isLatest(entry.second); }) ||
         std::ranges::any_of(mComing, [&](const Coming& coming) { return isLatest(coming.page->Open()); });
}

AppOpen AppCommonInst::ComposeOpen(OpenAppParam param) const {
  const AppOpen& former = IsOpening() && param.appId != mShown->AppId() ? mOpen : Occupant();
  AppOpen open = param.appId == former.param.appId ? former : AppOpen{.firstOpen = former.firstOpen};
  if (open.param.appId.IsEmpty()) UpdateOpenPurposeInfo(open.firstOpen, param);
  open.param = std::move(param);
  return open;
}

bool AppCommonInst::Supersede(const AppOpen& open, const std::function<bool()>& start) {
  AppOpen formerOpen = std::exchange(mOpen, open);
  std::map<Text, Awaited> former;
  if (open.param.appId != formerOpen.param.appId) former.swap(mAwaited);
  if (start()) return true;
  if (mOpen.param.appId != open.param.appId) return false;  // yet another one has come meanwhile
  mOpen = std::move(formerOpen);
  mAwaited.merge(former);
  return false;
}

// Enters the request before it is sent: its answer may come first.
template <class Send>
bool AppCommonInst::SendOpen(const AppOpen& open, std::optional<int32_t> refreshType, Send&& send) {
  const Text requestId = Kor::KorGUID().ToText();
  Facade().RecordReqId(RequestType::AppOpen, requestId, mWebviewId);
  mAwaited[requestId] = {.open = open, .refreshType = refreshType};
  if (send(requestId)) return true;
  Facade().GetWebviewIdByReqId(RequestType::AppOpen, requestId, true);
  mAwaited.erase(requestId);
  return false;
}

bool AppCommonInst::RequestContext(const OpenAppParam& param, std::optional<int32_t> refreshType) {
  const AppOpen* known = FindOpenOf(param.appId);
  if (!known) return false;
  const AppOpen open = *known;
  if (!IsOpening()) mOpen = open;
  return SendOpen(open, refreshType, [param](const Text& requestId) {
    return VexaInterfaceImpl::GetInstance()->UpdateLobbyContext(param, requestId);
  });
}

bool AppCommonInst::OpenApp(OpenAppParam param, std::optional<int32_t> refreshType) {
  Log(kLogInfo, "OpenApp") << ", appId:" << param.appId << ", runningEnv:" << param.runningEnv
                           << ", isAllowWhiteList:" << param.isAllowWhiteList;
  if (param.appId.IsEmpty()) return false;
  const AppOpen open = ComposeOpen(std::move(param));
  return Supersede(open, [&] { return StartOpen(open, refreshType); });
}

bool AppCommonInst::StartOpen(AppOpen open, std::optional<int32_t> refreshType) {
  OpenAppParam& param = open.param;
  if (param.openPurpose == kOpenForCollaboration || param.openPurpose == kOpenForPush) {
    VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(param.runningEnv);
    if (!helper) return false;
    const uint32_t kind = param.openPurpose == kOpenForCollaboration ? kAttrCollaborate : kAttrPushed;
    return SendOpen(open, refreshType,
                    [&](Text requestId) { return helper->LaunchAppInMeeting(param, kind, requestId) != 0; });
  }
  if (!mWebview) return false;

  const int32_t labIndex = Facade().GetAppLabIndexByAppId(param.appId, param.runningEnv);
  if (labIndex >= 0) {
    open.labIndex = labIndex;
    if (!param.forceRemote && OpenHybridApp(open)) return true;
  }
  if (IsHybridOnly(open.labIndex)) return false;

  if (HasLocalLoadMismatch(mWebview)) {
    Log(kLogInfo, "OpenApp") << "Local load config mismatch, notify upper layer to re-create tolvawebview";
    OpenAppResult result;
    result.appId = param.appId;
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    VexaInterfaceImpl::GetInstance()->PostTask(
        [webviewId = mWebviewId, result] { Facade().NotifyOpenAppResult(webviewId, result); });
    return true;
  }

  param.forceRemote = true;
  if (mOpen.param.appId == param.appId) mOpen = open;
  SetTolvaWebViewAppStage(mWebview, kStageOpening);
  return SendOpen(open, refreshType, [&](const Text& requestId) {
    return VexaInterfaceImpl::GetInstance()->UpdateLobbyContext(param, requestId);
  });
}

bool AppCommonInst::OpenHybridApp(const AppOpen& open) {
  TolvaHybridOpenParam hybrid;
  hybrid.index = open.labIndex;
  hybrid.isMeeting = IsMeetingEnv(open.param.runningEnv);
  static constexpr std::pair<OpenExtra, const char*> kNames[] = {{OpenExtra::HashRoute, "hash_route"},
                                                                 {OpenExtra::UrlHomePath, "url_home_path"},
                                                                 {OpenExtra::HistoryRoute, "history_route"},
                                                                 {OpenExtra::RegionId, "region_id"}};
  for (const auto& [key, name] : kNames)
    if (const Text* extra = open.param.FindExtra(key)) hybrid.extras[name] = *extra;

  mHybridOpens[hybrid.index] = open;
  if (!mWebview.Call(&ITolvaWebView::OpenHybridApp, hybrid)) {
    mHybridOpens.erase(hybrid.index);
    return false;
  }
  Log(kLogInfo, "OpenHybridApp") << ", opened by tolvawebview. index:" << hybrid.index;
  if (IsChatEnv(open.param.runningEnv)) VexaInterfaceImpl::GetInstance()->SaveChatContextOfOpenParam(open.param);
  return true;
}

bool AppCommonInst::OpenAppByContext(const OpenAppParam& param, const VexaContext& context) {
  if (!mWebview) return false;
  Log(kLogInfo, "OpenAppByContext") << ", appId:" << param.appId << ",webviewId:" << mWebviewId;
  const auto page = std::make_shared<AppPage>(ComposeOpen(param), context);
  mLaunchMode = context.launchMode;
  return Supersede(AppOpen(page->Open()), [&] {
    if (!param.needLoadPage) {
      TakeWithoutLoading(page);
      return true;
    }
    const bool hasPage = page->Context().HasPage();
    if (hasPage) LoadAppPage(page);
    SetTolvaWebViewAppStage(mWebview, hasPage ? kStagePage : kStageNoPage);
    return true;
  });
}

// --- answers to opens

namespace {

// Opens that go on in the service helper when the app is not installed or its mode changed.
bool IsContextRefresh(int32_t purpose) { return purpose == kOpenToRefresh || purpose == kOpenAgain; }

}  // namespace

void AppCommonInst::OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  const int32_t purpose = context.openPurpose;
  Log(kLogInfo, "OnGetAppContextDone") << ", runningEnv:" << env << ", appId:" << context.appId << ", purpose:" << purpose
                                       << ", homeUrl:" << LengthForLog(context.homeUrl)
                                       << ", installUrl:" << LengthForLog(context.installUrl)
                                       << ", path:" << LengthForLog(context.appResourcePath)
                                       << ", htmlUrl:" << LengthForLog(context.HtmlUrl);
  const auto awaited = mAwaited.extract(requestId);
  if (awaited.empty()) return;  // another app has been opened here since
  const std::optional<int32_t> refreshType = awaited.mapped().refreshType;

  AppOpen open = awaited.mapped().open;
  open.param.runningEnv = env;
  const auto page = std::make_shared<AppPage>(open, context);

  const int32_t formerMode = mLaunchMode;
  const bool opens = context.HasPage() || context.launchMode == kLaunchModeErrorPage;
  if (!Context().HasPage() || opens) mLaunchMode = context.launchMode;
  const bool loads = !refreshType || refreshType == kRefreshHome || refreshType == kRefreshReload;
  if (opens && !loads && (mShown->IsNobodys() || mShown->AppId() == page->AppId())) TakeWithoutLoading(page);
  if (IsContextRefresh(purpose) || purpose == kOpenById) TellServiceHelper(env, context, formerMode);
  if (!mWebview) {
    Log(kLogFailure, "OnGetAppContextDone") << ", mTolvaWebview is nullptr";
    return;
  }
  if (opens && loads && mOpen.param.appId != open.param.appId) {
    Log(kLogInfo, "OnGetAppContextDone") << ", another app has been opened since";
    return;
  }

  if (opens) {
    if (!refreshType) {
      LoadAppPage(page);
    } else if (*refreshType == kRefreshHome) {
      LoadAppPage(page);
      return;
    } else if (*refreshType == kRefreshReload) {
      return ReloadPage(page);
    } else {
      Log(kLogInfo, "OnGetAppContextDone") << ", refresh app req is handled by common, type:" << *refreshType;
    }
  }
  const bool needsInstall = !context.installUrl.IsEmpty() && context.launchMode == kLaunchModeInClientInstall;
  if (needsInstall && purpose != kOpenByDeepLink && purpose != kOpenById && !IsContextRefresh(purpose))
    VexaInterfaceImpl::GetInstance()->PumpMsg_InstallApp(
        {open.param.appId, context.launchMode, context.installUrl, {}, {}, {}, mWebviewId});

  const OpenAppResult result = VexaInterfaceImplV2::FillOpenAppResult(context);
  const bool hasHomeUrl = !context.homeUrl.IsEmpty();
  SetTolvaWebViewAppStage(mWebview, result.bSuccess && hasHomeUrl ? kStagePage : kStageNoPage);
  if (open.labIndex >= 0)
    VexaUtil::TrackingLocalAppEvents({kLocalAppOpened, open.labIndex, hasHomeUrl, context.errorCode, mWebviewId});
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env);
  if (result.bSuccess && result.isLocalLoad && helper) helper->GetVexaStaticResource(result.appId, 0);
  Sink().Call(&IVexaSink::OnAppOpen, mWebviewId, result);
}

void AppCommonInst::TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode) {
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  VexaServiceHelper* helper = cache->GetServiceHelperByEnv(env);
  if (!helper || helper->GetVExaRunningEnv() != env) return;
  const bool isRefresh = IsContextRefresh(context.openPurpose);
  if (context.installUrl.IsEmpty()) {
    if (isRefresh && mWebview && mShown->AppId() == context.appId) helper->TriggerJsEventOnMyUserContextStatus(Target());
    return;
  }
  if (!context.invitationUUID.IsEmpty() && !context.appId.IsEmpty())
    helper->KeepInvitation(context.appId, context.invitationUUID);
  if (isRefresh && formerMode != kLaunchModeUnknown && formerMode != context.launchMode) cache->ClearMeetingEnvState(true);
}

void AppCommonInst::OnOpenHybridApp(const TolvaHybridOpenResult& opened) {
  if (!mWebview) return;
  OpenAppResult result;
  result.appId = opened.appId;
  const auto asked = mHybridOpens.extract(opened.index);
  const AppOpen open = asked.empty() ? ComposeOpen({opened.appId, kOpenByHost, RunningEnv()}) : asked.mapped();
  if (opened.success) {
    // It needs no headers, least of all those of the app before, and no error page's rights.
    const bool keepsContext = mShown->AppId() == opened.appId && Context().launchMode != kLaunchModeErrorPage;
    VexaContext context = keepsContext ? Context() : VexaContext();
    context.appId = opened.appId;
    mLaunchMode = context.launchMode;
    Show(std::make_shared<AppPage>(open, std::move(context)));
    VexaInterfaceImpl::GetInstance()->UpdateLocalAppVexaInfo(opened.appId, open.param.runningEnv);
    result.bSuccess = 1;
    result.isBetaApp = 1;
    result.isLocalLoad = opened.loadKind == TolvaHybridOpenResult::kFromLocalResources;
  } else {
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    result.errorCode = opened.errorCode;
    if (!IsHybridOnly(opened.index) && !HasLocalLoadMismatch(mWebview) && mOpen.param.appId == open.param.appId) {
      OpenAppParam param = open.param;
      param.forceRemote = true;
      if (OpenApp(std::move(param))) return;
    }
    if (IsTolvaWebViewLocalLoadEnabled(mWebview))
      VexaUtil::TrackingLocalAppEvents({kLocalAppOpened, opened.index, 0, opened.errorCode, mWebviewId});
  }
  Sink().Call(&IVexaSink::OnAppOpen, mWebviewId, result);
}

// --- refresh and close

bool AppCommonInst::RefreshApp(int32_t type, const Text& openParamJson, bool reload) {
  Log(kLogInfo, "RefreshApp") << ", type:" << type;
  if (!mWebview) return false;
  // An open that is under way is not called off; one that has failed is forgotten.
  AppOpen open = IsOpening() ? mOpen : Occupant();
  const VExaRunningEnv env = open.param.runningEnv;
  if (IsLauncherAppOfEnv(QuolAppDataCache::GetInstance(), open.param.appId, env)) return RefreshLauncher(open, type);

  if (open.labIndex >= 0) {
    VexaLabAppInfo lab;
    if (Facade().GetAppInLabByIndex(open.labIndex, lab, env) && !lab.appId.IsEmpty()) open.param.appId = lab.appId;
  }
  OpenAppParam param = open.param;
  param.openParamJson = openParamJson;
  if (param.openPurpose != kOpenSidecar) {
    param.openPurpose = reload ? kOpenToReload : type == kRefreshContext ? kOpenToRefresh : kOpenByHost;
    if (IsMeetingEnv(env)) {
      HostPtr<IVexaServiceUISink> host = Facade().GetRenderingContextHandler(env);
      if (host.Call(&IVexaServiceUISink::CanOpenAgain, open.param, mWebviewId)) param.openPurpose = kOpenForCollaboration;
      if (open.param.openPurpose == kOpenForPush && QuolAppDataCache::GetInstance()->IsWebinarAttendee())
        param.openPurpose = kOpenForPush;
    }
  }
  return OpenApp(std::move(param), type);
}

// The app stays in its web view, and its page is loaded again when that is restored: what waits for it goes on waiting.
void AppCommonInst::RemoveRunningAppRecord() {
  ForgetLauncherHeaders();
  VexaInterfaceImpl::GetInstance()->GetRunningApps().RemoveByWebviewId(mWebviewId);
}

void AppCommonInst::Close() {
  const Text appId = AppId();
  const VExaRunningEnv env = RunningEnv();
  // First of all: a page that goes on calling starts nothing any more.
  mOpen = AppOpen(Occupant());
  mShown = std::make_shared<AppPage>();
  mAwaited.clear();
  mComing.clear();
  Facade().EndPage(mWebviewId, appId);
  ApplyAllowWindowOpen(false);
  if (env != kMainClientEnv) return;
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env);
  if (helper && helper->IsAppConnected(appId)) helper->ResetConnectedAppStatus(appId);
}

void AppCommonInst::Detach() {
  mWebview = nullptr;
  mSink = nullptr;
}

}  // namespace quol_apps
