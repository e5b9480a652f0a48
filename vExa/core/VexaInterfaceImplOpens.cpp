// Opens: an app's way to the launcher, and back with its context.
#include <iterator>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/AppDownloads.h"
#include "vExa/webservice/VexaApiParser.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

constexpr int32_t kTrackedLabApp = 21;

// How telemetry names the place where the tracked lab app was opened; 0 for a place that does not count.
int32_t TelemetryPlaceOf(int32_t appLocation) {
  switch (appLocation) {
    case 6:
      return 85;
    case 7:
      return 86;
    case 8:
      return 87;
    case 9:
      return 58;
    case 10:
      return 59;
    case 11:
      return 60;
    case 13:
      return 88;
    case 14:
      return 71;
    default:
      return 0;
  }
}

bool HasToBeInstalled(const VexaContext& context) {
  return context.errorCode == 0 && !context.installUrl.IsEmpty() &&
         (context.launchMode == kLaunchModeInstall || context.launchMode == kLaunchModeInClientInstall ||
          context.launchMode == kLaunchModeSessionInstall);
}

HostPtr<IVexaServiceUISink> ServiceSinkOf(QuolAppDataCache* dataCache, VExaRunningEnv env) {
  return dataCache ? dataCache->GetServiceUISink(env) : nullptr;
}

}  // namespace

bool VexaInterfaceImpl::UpdateLobbyContext(const OpenAppParam& param, const Text& requestId) {
  ModuleLock::Hold hold;
  if (mClosed || param.appId.IsEmpty()) return false;
  VexaLabAppInfo labApp;
  if (mDataCache && mDataCache->FindLabApp(param.appId, labApp, param.runningEnv) && !labApp.enable) return false;
  if (param.openPurpose == kOpenLobby) PrepareLobby(param.appId);
  if (param.openPurpose == kOpenAndKeep) mKeptAppId = param.appId;
  if (!OpenApp(param, requestId)) return false;
  TrackLabAppOpen(param);
  return true;
}

// The lobby has a domain of its own, and always starts with fresh tokens.
void VexaInterfaceImpl::PrepareLobby(const Text& appId) {
  if (!mDataCache) return;
  Text domain;
  if (mPtAppDelegate) mPtAppDelegate->GetLobbyDomain(domain);
  if (domain.IsEmpty()) domain = mDataCache->GetUserRecord(kLobbyEnv)->lobbyDomain;
  Log(kLogInfo, "UpdateLobbyContext") << ", lobbyDomain:" << domain;
  if (mParts.webServiceDelegate)
    mParts.webServiceDelegate->GetSideService(0).Call(&KX_webservice::ISideService::SetDomain, domain, 1);
  mDataCache->RemoveCachedVexaToken(appId, kLobbyEnv);
  mDataCache->RemoveCachedVexaToken(mDataCache->GetLauncherAppId(kLobbyEnv), kLobbyEnv);
}

void VexaInterfaceImpl::TrackLabAppOpen(const OpenAppParam& param) {
  const int32_t place = TelemetryPlaceOf(param.appLocation);
  VexaLabAppInfo tracked;
  if (place == 0 || !GetAppInLabByIndex(kTrackedLabApp, tracked, param.runningEnv) || tracked.appId != param.appId) return;
  // The numbers are telemetry's own: the event's source comes first, its location and its name last.
  if (!IsMeetingEnv(param.runningEnv)) {
    if (mPtAppDelegate) mPtAppDelegate->SendTelemetryEvent({136, place, 21, 224, 491});
  } else if (mConfAppDelegate) {
    mConfAppDelegate->SendTelemetryEvent({94, place, 1, 214, 402, {}, {}});
  }
}

LauncherContextAnswer VexaInterfaceImpl::GetLauncherContextForEnv(VExaRunningEnv env, VexaContext& context,
                                                                  const Text& requestId, bool refresh) {
  ModuleLock::Hold hold;
  if (mClosed || !mWebServiceFacade || !mDataCache->IsLauncherContextAvailable(env)) return LauncherContextAnswer::None;
  context = mDataCache->GetEnvLauncherContext(env);
  if (!refresh) return LauncherContextAnswer::AtHand;
  if (RefreshWux(env, mDataCache->GetLauncherAppId(env), requestId, kTokenForLauncherContext))
    return LauncherContextAnswer::Follows;
  return RequestLauncherContext(env, requestId, context) ? LauncherContextAnswer::Follows : LauncherContextAnswer::AtHand;
}

void VexaInterfaceImpl::PumpMsgOnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  PostTask([=, this] { OnGetAppContextDone(requestId, env, context, 0, {}); });
}

void VexaInterfaceImpl::PumpMsgOnGetLauncherContextDone(const Text& requestId, const VexaContext& context) {
  PostTask([=, this] {
    if (mUISink) mUISink->OnGetVexaLauncherContext(requestId, context);
  });
}

void VexaInterfaceImpl::OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context,
                                            int32_t disabled, const Text& meetingToken) {
  ModuleLock::Hold hold;
  if (mClosed) return;
  Log(kLogInfo, "OnGetAppContextDone") << ", tempReqId:" << requestId << ", appId:" << context.appId << " env:" << env
                                       << ", purpose:" << context.openPurpose
                                       << " home url:" << LengthForLog(context.homeUrl)
                                       << ", installUrl:" << LengthForLog(context.installUrl)
                                       << " appResourcePath:" << LengthForLog(context.appResourcePath)
                                       << " HtmlUrl:" << LengthForLog(context.HtmlUrl);
  const bool isSidecar = context.openPurpose == kOpenSidecar;
  if (isSidecar && mDataCache && mDataCache->GetRunningContextName(env, context.appId, {}) != "inCollaborate") {
    if (VexaServiceHelper* helper = mDataCache->GetServiceHelperByEnv(env)) helper->TakePendingOpen(requestId);
    VexaInterfaceImplV2::GetInstance().EndOpen(requestId);
    return DeliverJsSdkCallResult(context.passThroughText2, JsError::AppNotCollaborating);
  }
  VexaServiceHelper* helper = mDataCache ? mDataCache->GetServiceHelperByEnv(env) : nullptr;
  if (context.openPurpose == kOpenToInstall && HasToBeInstalled(context)) {
    if (helper) helper->TakePendingOpen(requestId);
    VexaInterfaceImplV2::GetInstance().EndOpen(requestId);
    TellInstallRequired(env, context);
    return;
  }

  const bool hasWebview = helper && helper->OnGetAppContextDone(requestId, env, context, meetingToken, disabled);
  const bool isGivenUp = VexaInterfaceImplV2::GetInstance().IsGivenUp(requestId);
  if (mDataCache) mDataCache->SetLatestOpen(env, context, hasWebview, isGivenUp);
  if (isSidecar)
    DeliverJsSdkCallResult(context.passThroughText2, hasWebview && context.HasPage() ? JsError::Ok : JsError::Failed);
  if (ChecksLaunchMode(context)) OpenAgainInOtherMode(env, context);
  if (mUISink) mUISink->OnGetAppContextDone(requestId, env, context);
}

// The marketplace's page offers the installation.
void VexaInterfaceImpl::TellInstallRequired(VExaRunningEnv env, const VexaContext& context) {
  const Text webviewId = ServiceSinkOf(mDataCache, env).Call(&IVexaServiceUISink::GetMarketplaceWebviewId);
  if (webviewId.IsEmpty()) return;
  Json::Value event;
  event["appId"] = ToJson(context.appId);
  event["authUrl"] = ToJson(context.installUrl);
  event["mode"] = VexaApiParser::LaunchModeWord(context.launchMode);
  TriggerJsEventOnceConfigured(webviewId, "qxOnAppInstallRequired", VexaUtil::JsonToString(event));
}

bool VexaInterfaceImpl::ChecksLaunchMode(const VexaContext& context) {
  switch (context.openPurpose) {
    case kOpenAgain:
    case kOpenById:
    case kOpenToRefresh:
      return false;
    case kOpenByConnect:
      Log(kLogInfo, "JSAPI:connect") << ", OpenApp_By_Connect and update connect state! appId = " << context.appId;
      return false;
    case kOpenByDeepLink:
      if (context.errorCode == 0 && context.installUrl.IsEmpty()) return true;
      Log(kLogInfo, "OnGetAppContextDone") << ", OpenApp_By_DeepLink, appId:" << context.appId;
      return false;
    default:
      return true;
  }
}

// The meeting shows the app in a mode that the marketplace no longer gives it.
void VexaInterfaceImpl::OpenAgainInOtherMode(VExaRunningEnv env, const VexaContext& context) {
  if (env != kMeetingEnv || context.appId.IsEmpty()) return;
  int32_t mode = kLaunchModeUnknown;
  ServiceSinkOf(mDataCache, env).Call(&IVexaServiceUISink::GetAppLaunchMode, context.appId, mode);
  if (mode != kLaunchModeUnknown && mode != context.launchMode) ReopenApp(context.appId, env);
}

void VexaInterfaceImpl::ReopenApp(const Text& appId, VExaRunningEnv env) {
  OpenApp(OpenAppParam(appId, kOpenAgain, env), Kor::KorGUID().ToText());
}

void VexaInterfaceImpl::OnVexaResourceDownloaded(const VexaResourceDownloadInfo& info, bool success) {
  ModuleLock::Hold hold;
  if (mClosed || !mDataCache) return;
  for (const VexaResourceDownloadWaiter& waiter : info.waiters) {
    const auto status = mDataCache->CheckLocalVexaResource(info.appId, waiter.runningEnv);
    const bool isUsable =
        success && (status == QuolAppDataCache::kPackageIsLatest || status == QuolAppDataCache::kPackageIsOlder);
    Log(kLogInfo, "OnVexaResourceDownloaded")
        << ", reqId:" << waiter.requestId << ", appId:" << info.appId << ", env:" << waiter.runningEnv
        << ", waits:" << waiter.isWaiting << ", status:" << status;
    if (!waiter.isWaiting) {
      if (isUsable) TriggerJsEventByAppId(info.appId, "qxOnAppUpdated", {});
    } else if (IsLauncherAppOfEnv(mDataCache, info.appId, waiter.runningEnv)) {
      DeliverLocalLauncherContext(waiter.requestId, info.appId, info.hashRoute, info.resourceText, isUsable,
                                  waiter.runningEnv);
    } else {
      HandleResourceAppContext(waiter.requestId, info.appId, info.hashRoute, info.resourceText, isUsable, waiter.runningEnv);
    }
  }
}

int CheckConfOpenAppResultCode(const Text& openKey, const VexaContext& reply) {
  VexaServiceHelperConf* helper = VexaInterfaceImpl::GetMeetingHelper();
  return helper && helper->CheckOpenAppResultCode(openKey, reply);
}

Text GetWebviewVersionFromUISink(IVexaCommonUISink* sink, const Text& webviewId, VExaRunningEnv env) {
  return sink ? sink->GetWebviewVersionInUse(webviewId, env) : Text();
}

Text GetThemeModeFromUISink(IVexaCommonUISink* sink, VExaRunningEnv env) { return sink ? sink->GetThemeMode(env) : Text(); }

Text GetMeetingLauncherUrl(QuolAppDataCache* dataCache, VExaRunningEnv env) {
  return dataCache && dataCache->IsMeetingLauncherSource(env) ? dataCache->GetUserRecord(env)->launcherSourceUrl : Text();
}

}  // namespace quol_apps
