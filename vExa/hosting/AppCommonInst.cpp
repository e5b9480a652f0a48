#include "vExa/hosting/AppCommonInst.h"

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
bool IsHybridOnly(int32_t labIndex) { return labIndex == 34 || labIndex == 35; }

constexpr int32_t kLocalAppOpened = 106;  // telemetry

}  // namespace

AppCommonInst::AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink)
    : mWebview(webview), mWebviewId(std::move(webviewId)), mSink(sink) {}

bool AppCommonInst::IsLauncherApp() const {
  return IsLauncherAppOfEnv(QuolAppDataCache::GetInstance(), AppId(), RunningEnv());
}

VexaAppInstanceInfo AppCommonInst::Target() const {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return {AppId(), url, RunningEnv(), mWebviewId, 1};
}

void AppCommonInst::TakeOpenParam(OpenAppParam param) {
  const bool sameApp = param.appId == AppId();
  if (!sameApp) mLabIndex = -1;
  if (mFirstOpen.openPurpose != kOpenSidecar && (AppId().IsEmpty() || !sameApp)) {
    mFirstOpen.openPurpose = param.openPurpose;
    mFirstOpen.appLocation = param.appLocation;
    if (const Text* filter = param.FindExtra(OpenExtra::FileFilter)) mFirstOpen.fileFilter = *filter;
  }
  mOpenParam = std::move(param);
}

void AppCommonInst::TakeContext(const VexaContext& context) {
  if (!mContext.appId.IsEmpty() && mContext.appId != context.appId) Facade().EndPage(mWebviewId, Text(mContext.appId));
  mContext = context;
}

bool AppCommonInst::Supersede(bool isOtherApp, const std::function<bool()>& open) {
  std::map<Text, Awaited> former;
  if (isOtherApp) former.swap(mAwaited);
  if (open()) return true;
  mAwaited.merge(former);
  return false;
}

// Enters the request before it is sent: its answer may come first.
template <class Send>
bool AppCommonInst::SendOpen(std::optional<int32_t> refreshType, Send&& send) {
  const Text requestId = Kor::KorGUID().ToText();
  Facade().RecordReqId(RequestType::AppOpen, requestId, mWebviewId);
  mAwaited[requestId].refreshType = refreshType;
  if (send(requestId)) return true;
  Facade().GetWebviewIdByReqId(RequestType::AppOpen, requestId, true);
  mAwaited.erase(requestId);
  return false;
}

bool AppCommonInst::RequestContext(const OpenAppParam& param, std::optional<int32_t> refreshType) {
  return SendOpen(refreshType, [open = param](const Text& requestId) {
    return VexaInterfaceImpl::GetInstance()->UpdateLobbyContext(open, requestId);
  });
}

bool AppCommonInst::OpenApp(OpenAppParam param, std::optional<int32_t> refreshType) {
  Log(kLogInfo, "OpenApp") << ", appId:" << param.appId << ", runningEnv:" << param.runningEnv
                           << ", isAllowWhiteList:" << param.isAllowWhiteList;
  if (param.appId.IsEmpty()) return false;  // the page that is shown would lose its guards
  const bool isOtherApp = param.appId != AppId();
  TakeOpenParam(std::move(param));
  return Supersede(isOtherApp, [&] { return StartOpen(refreshType); });
}

bool AppCommonInst::StartOpen(std::optional<int32_t> refreshType) {
  if (mOpenParam.openPurpose == kOpenForCollaboration || mOpenParam.openPurpose == kOpenForPush) {
    VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(RunningEnv());
    if (!helper) return false;
    const uint32_t kind = mOpenParam.openPurpose == kOpenForCollaboration ? 1 : 3;
    return SendOpen(refreshType, [&, open = mOpenParam](Text requestId) {
      return helper->LaunchAppInMeeting(open, kind, requestId) != 0;
    });
  }
  if (!mWebview) return false;

  const int32_t labIndex = Facade().GetAppLabIndexByAppId(AppId(), RunningEnv());
  if (labIndex >= 0) {
    mLabIndex = labIndex;
    if (!mOpenParam.forceRemote && OpenHybridApp()) return true;
  }
  if (IsHybridOnly(mLabIndex)) return false;

  if (HasLocalLoadMismatch(mWebview)) {
    Log(kLogInfo, "OpenApp") << ":Local load config mismatch, notify upper layer to re-create tolvawebview";
    OpenAppResult result;
    result.appId = AppId();
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    VexaInterfaceImpl::GetInstance()->PostTask(
        [webviewId = mWebviewId, result] { Facade().NotifyOpenAppResult(webviewId, result); });
    return true;
  }

  mOpenParam.forceRemote = true;
  SetTolvaWebViewAppStage(mWebview, kStageOpening);
  return RequestContext(mOpenParam, refreshType);
}

bool AppCommonInst::OpenHybridApp() {
  TolvaHybridOpenParam hybrid;
  hybrid.index = mLabIndex;
  hybrid.isMeeting = IsMeetingEnv(RunningEnv());
  static constexpr std::pair<OpenExtra, const char*> kNames[] = {{OpenExtra::HashRoute, "hash_route"},
                                                                 {OpenExtra::UrlHomePath, "url_home_path"},
                                                                 {OpenExtra::HistoryRoute, "history_route"},
                                                                 {OpenExtra::RegionId, "region_id"}};
  for (const auto& [key, name] : kNames)
    if (const Text* extra = mOpenParam.FindExtra(key)) hybrid.extras[name] = *extra;

  const OpenAppParam open = mOpenParam;
  if (!mWebview.Call(&ITolvaWebView::OpenHybridApp, hybrid)) return false;
  Log(kLogInfo, "OpenHybridApp") << ":, opened by tolvawebview. index:" << hybrid.index;
  if (QuolAppLauncher::IsChatEnv(open.runningEnv)) VexaInterfaceImpl::GetInstance()->SaveChatContextOfOpenParam(open);
  return true;
}

bool AppCommonInst::OpenAppByContext(const OpenAppParam& param, const VexaContext& context) {
  if (!mWebview) return false;
  Log(kLogInfo, "OpenAppByContext") << ", appId:" << param.appId << ",webviewId:" << mWebviewId;
  if (param.appId != AppId()) mAwaited.clear();
  TakeOpenParam(param);
  TakeContext(context);
  const bool loadsPage = param.needLoadPage;
  const bool hasPage = context.HasPage();
  ApplyAllowWindowOpen();
  if (!loadsPage) return true;
  if (hasPage) LoadAppPage({});
  SetTolvaWebViewAppStage(mWebview, hasPage ? kStagePage : kStageNoPage);
  return true;
}

// --- answers to opens

namespace {

// Opens that go on in the service helper when the app is not installed or its mode changed.
bool IsContextRefresh(int32_t purpose) { return purpose == kOpenToRefresh || purpose == kOpenAgain; }

}  // namespace

void AppCommonInst::OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  const int32_t purpose = context.openPurpose;
  Log(kLogInfo, "OnGetAppContextDone") << ":, runningEnv:" << env << ", appId:" << context.appId << ", purpose:" << purpose
                                       << ", homeUrl:" << LengthForLog(context.homeUrl)
                                       << ", installUrl:" << LengthForLog(context.installUrl)
                                       << ", path:" << LengthForLog(context.appResourcePath)
                                       << ", htmlUrl:" << LengthForLog(context.HtmlUrl);
  const auto awaited = mAwaited.extract(requestId);
  if (awaited.empty()) return;  // another app has been opened here since
  const std::optional<int32_t> refreshType = awaited.mapped().refreshType;

  mOpenParam.runningEnv = env;
  const int32_t formerMode = mContext.launchMode;
  const bool opens = context.HasPage() || context.launchMode == kLaunchModeErrorPage;
  if (!mContext.HasPage() || opens) TakeContext(context);
  ApplyAllowWindowOpen();
  if (IsContextRefresh(purpose) || purpose == kOpenById) TellServiceHelper(env, context, formerMode);
  if (!mWebview) {
    Log(kLogFailure, "OnGetAppContextDone") << ":, mTolvaWebview is nullptr";
    return;
  }

  if (opens) {
    if (!refreshType) {
      LoadAppPage({});
    } else if (*refreshType == kRefreshHome) {
      LoadAppPage({});
      return;
    } else if (*refreshType == kRefreshReload) {
      return ReloadPage();
    } else {
      Log(kLogInfo, "OnGetAppContextDone") << ":, refresh app req is handled by common, type:" << *refreshType;
    }
  }
  const bool needsInstall = !context.installUrl.IsEmpty() && context.launchMode == kLaunchModeInClientInstall;
  if (needsInstall && purpose != kOpenByDeepLink && purpose != kOpenById && !IsContextRefresh(purpose))
    VexaInterfaceImpl::GetInstance()->PumpMsg_InstallApp(
        {AppId(), context.launchMode, context.installUrl, {}, {}, {}, mWebviewId});

  const OpenAppResult result = VexaInterfaceImplV2::ComposeOpenAppResult(context);
  const bool hasHomeUrl = !context.homeUrl.IsEmpty();
  SetTolvaWebViewAppStage(mWebview, result.bSuccess && hasHomeUrl ? kStagePage : kStageNoPage);
  if (mLabIndex >= 0)
    VexaUtil::TrackingLocalAppEvents({kLocalAppOpened, mLabIndex, hasHomeUrl, context.errorCode, mWebviewId});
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
    if (isRefresh && mWebview) {
      VexaAppInstanceInfo target = Target();
      target.appId = context.appId;
      helper->TriggerJsEventOnMyUserContextStatus(target);
    }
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
  if (opened.success) {
    if (mContext.appId != opened.appId || mContext.launchMode == kLaunchModeErrorPage) {
      VexaContext context;  // it needs no headers, least of all those of the app before, and no error page's rights
      context.appId = opened.appId;
      TakeContext(context);
    }
    VexaInterfaceImpl::GetInstance()->UpdateLocalAppVexaInfo(opened.appId, RunningEnv());
    result.bSuccess = 1;
    result.isBetaApp = 1;
    result.isLocalLoad = opened.loadKind == 1;
  } else {
    result.isLocalLoad = 1;
    result.localLoadFailed = 1;
    result.errorCode = opened.errorCode;
    if (!IsHybridOnly(opened.index) && !HasLocalLoadMismatch(mWebview)) {
      OpenAppParam param = mOpenParam;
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
  if (IsLauncherApp()) return RefreshLauncher(type);

  const VExaRunningEnv env = RunningEnv();
  if (mLabIndex >= 0) {
    VexaLabAppInfo lab;
    if (Facade().GetAppInLabByIndex(mLabIndex, lab, env) && !lab.appId.IsEmpty()) mOpenParam.appId = lab.appId;
  }
  OpenAppParam param = mOpenParam;
  param.openParamJson = openParamJson;
  if (param.openPurpose != kOpenSidecar) {
    param.openPurpose = reload ? kOpenToReload : type == kRefreshContext ? kOpenToRefresh : kOpenByHost;
    if (IsMeetingEnv(env)) {
      const int32_t openPurpose = mOpenParam.openPurpose;
      HostPtr<IVexaServiceUISink> host = Facade().GetRenderingContextHandler(env);
      if (host.Call(&IVexaServiceUISink::CanOpenAgain, mOpenParam, mWebviewId)) param.openPurpose = kOpenForCollaboration;
      if (openPurpose == kOpenForPush && QuolAppDataCache::GetInstance()->IsWebinarAttendee())
        param.openPurpose = kOpenForPush;
    }
  }
  return OpenApp(std::move(param), type);
}

void AppCommonInst::RemoveRunningAppRecord() {
  if (IsLauncherApp()) mContext.headers.clear();
  // Its page may be another app's than the one that was opened last: an open can fail.
  VexaInterfaceImpl::GetInstance()->RemoveRunningAppsByWebviewId(mWebviewId);
}

void AppCommonInst::Close() {
  RemoveRunningAppRecord();
  if (RunningEnv() != 0) return;
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(0);
  const Text appId = AppId();
  if (helper && helper->IsAppConnected(appId)) helper->ResetConnectedAppStatus(appId);
}

void AppCommonInst::Detach() {
  mWebview = nullptr;
  mSink = nullptr;
}

}  // namespace quol_apps
