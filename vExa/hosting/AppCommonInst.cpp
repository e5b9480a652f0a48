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
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  // Where no launcher is known every app would pass for it, and the launcher may go anywhere.
  return !cache->GetLauncherAppId(RunningEnv()).IsEmpty() && IsLauncherAppOfEnv(cache, AppId(), RunningEnv());
}

VexaAppInstanceInfo AppCommonInst::Target() const {
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  return {AppId(), url, RunningEnv(), mWebviewId, 1};
}

void AppCommonInst::TakeOpenParam(OpenAppParam param) {
  const bool sameApp = param.appId == AppId();
  if (!sameApp) {
    mLabIndex = -1;
    mPendingOpens.clear();
    mPendingLauncherOpens.clear();
  }
  if (mFirstOpen.openPurpose != kOpenSidecar && (AppId().IsEmpty() || !sameApp)) {
    mFirstOpen.openPurpose = param.openPurpose;
    mFirstOpen.appLocation = param.appLocation;
    if (const Text* filter = param.FindExtra(OpenExtra::FileFilter)) mFirstOpen.fileFilter = *filter;
  }
  mOpenParam = std::move(param);
}

void AppCommonInst::TakeContext(const VexaContext& context) {
  if (!mContext.appId.IsEmpty() && mContext.appId != context.appId) {
    // Another app's page comes: what the former one has listed and asked for is not for its eyes.
    VexaInterfaceImpl::GetInstance()->RemoveRunningAppsByWebviewId(mWebviewId);
    Facade().ForgetJsCalls(mWebviewId);
  }
  mContext = context;
}

// Enters the request before it is sent: its answer may come first.
template <class Send>
bool AppCommonInst::SendOpen(std::optional<int32_t> refreshType, Send&& send) {
  const Text requestId = Kor::KorGUID().ToText();
  Facade().RecordReqId(RequestType::AppOpen, requestId, mWebviewId);
  mPendingOpens[requestId] = refreshType;
  if (send(requestId)) return true;
  Facade().GetWebviewIdByReqId(RequestType::AppOpen, requestId, true);
  mPendingOpens.erase(requestId);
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
  TakeOpenParam(std::move(param));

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

// --- the launcher

void AppCommonInst::TakeLauncherContext(VExaRunningEnv env, const VexaContext& context) {
  if (context.appId != AppId()) {
    // How the former app was opened, its route among it, is not for the launcher.
    mOpenParam = OpenAppParam(context.appId, kOpenByHost, env);
    mLabIndex = -1;
    mPendingOpens.clear();
  }
  mOpenParam.runningEnv = env;
  TakeContext(context);
}

bool AppCommonInst::OpenLocalLauncher(OpenLauncherParam param) {
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  const Text requestId = Kor::KorGUID().ToText();
  Facade().RecordReqId(RequestType::LauncherOpen, requestId, mWebviewId);
  mPendingLauncherOpens[requestId] = {};
  if (!core->CheckLauncherSupportStaticResource(param, requestId)) {
    Facade().GetWebviewIdByReqId(RequestType::LauncherOpen, requestId, true);
    mPendingLauncherOpens.erase(requestId);
    return false;
  }
  // Its answer brings the local context; until then the launcher's general one counts.
  VexaContext context;
  if (mPendingLauncherOpens.contains(requestId) &&
      core->GetLauncherContextForEnv(param.runningEnv, context, Text(), false) != LauncherContextAnswer::None)
    TakeLauncherContext(param.runningEnv, context);
  return true;
}

bool AppCommonInst::OpenLauncher(const OpenLauncherParam& param) {
  Log(kLogInfo, "OpenLauncher") << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  mLauncherParam = param;
  if (!OpenLocalLauncher(param)) return OpenLauncherRemote(param);
  Log(kLogInfo, "OpenLauncher") << ", open launcher with local resource";
  return true;
}

namespace {

Text DiscoverUrl(VExaRunningEnv env) {
  if (!QuolAppDataCache::GetInstance()->IsLauncherContextAvailable(env)) return {};
  const VexaUserRecordPtr record = QuolAppDataCache::GetInstance()->GetUserRecord(env);
  if (!record->discoverUrl.IsEmpty() || record->marketplaceUrl.IsEmpty()) return record->discoverUrl;
  const bool hasQuery = record->marketplaceUrl.Str().find('?') != std::string::npos;
  return record->marketplaceUrl + (hasQuery ? "&type=discover" : "?type=discover");
}

Text ChannelUrl(VExaRunningEnv env, const Text& channelId) {
  if (channelId.IsEmpty()) return {};
  Text url = QuolAppDataCache::GetInstance()->GetUserRecord(env)->channelUrlTemplate;
  url.Replace("{channelId}", channelId.c_str());
  return url;
}

// Where the launcher's page is; `context` is the launcher's own.
Text LauncherTargetUrl(const OpenLauncherParam& param, const VexaContext& context) {
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  const VExaRunningEnv env = param.runningEnv;
  switch (param.purpose) {
    case kLauncherAppPage: {
      // Only the address is the app's: the page stays the launcher's, and speaks for it.
      VexaContext page;
      if (!param.appId.IsEmpty())
        VexaInterfaceImpl::GetInstance()->PrepareLauncherContext(env, param.appId, page, Text(), false);
      return page.homeUrl;
    }
    case kLauncherDiscover:
      return DiscoverUrl(env);
    case kLauncherMeetingSource:
      return cache->IsMeetingLauncherSource(env) ? cache->GetUserRecord(env)->launcherSourceUrl : Text();
    case kLauncherOauth:
      return param.inClientOauthUrl;
    case kLauncherChannel:
      return ChannelUrl(env, param.channelId);
    case kLauncherMeetingChat:
      return cache->GetUserRecord(env)->launcherPurpose7Url;
    default:
      return context.homeUrl;
  }
}

}  // namespace

bool AppCommonInst::OpenLauncherRemote(OpenLauncherParam param) {
  VexaContext context;
  if (VexaInterfaceImpl::GetInstance()->GetLauncherContextForEnv(param.runningEnv, context, Text(), false) ==
      LauncherContextAnswer::None) {
    Log(kLogInfo, "OpenLauncherRemote") << ", cannot get launcher context";
    return false;
  }
  mLauncherParam = param;
  const Text targetUrl = LauncherTargetUrl(param, context);
  if (targetUrl.IsEmpty()) {
    Log(kLogFailure, "OpenLauncherRemote") << ":, targetUrl is empty";
    return false;
  }
  // Only now: a page that stays must not speak for the launcher.
  context.homeUrl = targetUrl;
  TakeLauncherContext(param.runningEnv, context);
  if (!mWebview || !param.isNeedNavigate) return true;

  if (param.purpose == kLauncherAppPage && SendUserActionToLauncher(param.appId)) {
    Log(kLogInfo, "OpenLauncherRemote") << ":, switch page via Js event.";
    return true;
  }
  if (!GetVexaLauncherHeaderForUrlNavigate(targetUrl)) {
    LoadAppPage({});
    NotifyLauncherOpenResult(1, 0);
  }
  return true;
}

void AppCommonInst::NotifyLauncherOpenResult(int32_t success, int32_t localLoadFailed) {
  if (mWebview) Sink().Call(&IVexaSink::OnLauncherOpen, mWebviewId,
                                 OpenLauncherResult{success, localLoadFailed, mLauncherParam});
}

// Tells a launcher page that is there already what to show, instead of loading another.
bool AppCommonInst::SendUserActionToLauncher(const Text& targetAppId) {
  VexaUserActionInfo action;
  if (mLauncherParam.purpose == kLauncherAppPage && !targetAppId.IsEmpty())
    action = {targetAppId, kGoToAppDetail};
  else if (mLauncherParam.purpose == kLauncherDiscover)
    action = {Text(), kBackToDiscover};
  else
    return false;
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(RunningEnv());
  if (!helper) return false;

  const VexaAppInstanceInfo launcher = Target();
  if (!mContext.IsLocalResource()) return helper->TriggerJsEventOnUserAction(action, launcher) != 0;

  const Text data = helper->ComposeUserActionJson(action.appId, FindUserActionCode(action.action));
  if (TriggerJsEventToApp(launcher, "onUserAction", data)) return true;
  QuolAppDataCache::GetInstance()->SavePendingJsEvent(launcher.appId, launcher.runningEnv, "onUserAction", data);
  return false;
}

void AppCommonInst::OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) {
  Log(kLogInfo, "OnGetVexaLauncherContext") << ", reqId:" << requestId;
  const auto open = mPendingLauncherOpens.extract(requestId);
  if (open.empty()) return;  // an app has been opened here since
  const std::optional<Text> url = open.mapped();
  if (!url) return OnGetVexaResourceLauncherContext(context);
  mContext.headers = context.headers;
  LoadAppPage(*url);
  NotifyLauncherOpenResult(1, 0);
}

void AppCommonInst::OnGetVexaResourceLauncherContext(const VexaContext& context) {
  Log(kLogInfo, "OnGetVexaResourceLauncherContext")
      << ", Start, runningEnv:" << mLauncherParam.runningEnv << ", purpose:" << mLauncherParam.purpose;
  if (!context.IsLocalResource()) {
    OpenLauncherRemote(mLauncherParam);
    return;
  }
  TakeLauncherContext(mLauncherParam.runningEnv, context);
  if (!mLauncherParam.isNeedNavigate) return;
  if (SendUserActionToLauncher(mLauncherParam.appId)) {
    Log(kLogInfo, "OnGetVexaResourceLauncherContext") << ", switch page via Js event.";
    return;
  }
  // The host knows a local launcher by the second value.
  NotifyLauncherOpenResult(LoadAppPage({}), 1);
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
  const auto open = mPendingOpens.extract(requestId);
  if (open.empty()) return;  // another app has been opened here since
  const std::optional<int32_t> refreshType = open.mapped();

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
    if (mContext.appId != opened.appId) {
      VexaContext context;  // it needs no headers, least of all those of the app before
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

bool AppCommonInst::RefreshLauncher(int32_t type) {
  if (IsTolvaWebViewLocalLoadConfigured(mWebview)) {
    const bool isNeedNavigate = std::exchange(mLauncherParam.isNeedNavigate, true);
    if (OpenLocalLauncher(mLauncherParam)) {
      Log(kLogInfo, "RefreshApp") << ", open launcher with local resource";
      return true;
    }
    mLauncherParam.isNeedNavigate = isNeedNavigate;
  }
  mContext.headers.clear();
  if (type == kRefreshHome) {
    if (!mContext.homeUrl.IsEmpty() && !GetVexaLauncherHeaderForUrlNavigate(mContext.homeUrl)) LoadAppPage({});
  } else if (type == kRefreshReload) {
    if (!GetVexaLauncherHeaderForUrlNavigate(mWebview.Call(&ITolvaWebView::GetUrl))) ReloadPage();
  }
  return true;
}

void AppCommonInst::RemoveRunningAppRecord() {
  if (IsLauncherApp()) mContext.headers.clear();
  VexaInterfaceImpl::GetInstance()->UpdateRunningAppInfo(AppId(), mWebviewId, RunningEnv(), {});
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
