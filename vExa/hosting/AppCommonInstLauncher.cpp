// The launcher in an app instance: where its page is, and how it opens and loads again.
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

void AppCommonInst::TakeLauncherContext(VExaRunningEnv env, const VexaContext& context) {
  if (context.appId != AppId()) {
    // How the former app was opened, its route among it, is not for the launcher.
    mOpenParam = OpenAppParam(context.appId, kOpenByHost, env);
    mLabIndex = -1;
  }
  mOpenParam.runningEnv = env;
  TakeContext(context);
}

// Enters the request before it is sent: its answer may come first.
Text AppCommonInst::AwaitLauncherContext(std::optional<Text> url) {
  const Text requestId = Kor::KorGUID().ToText();
  VexaInterfaceImplV2::GetInstance().RecordReqId(RequestType::LauncherOpen, requestId, mWebviewId);
  mAwaited[requestId].launcherUrl = std::move(url);
  return requestId;
}

void AppCommonInst::ForgetLauncherContext(const Text& requestId) {
  VexaInterfaceImplV2::GetInstance().GetWebviewIdByReqId(RequestType::LauncherOpen, requestId, true);
  mAwaited.erase(requestId);
}

bool AppCommonInst::OpenLocalLauncher(OpenLauncherParam param) {
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  const Text requestId = AwaitLauncherContext({});
  if (!core->CheckLauncherSupportStaticResource(param, requestId)) return ForgetLauncherContext(requestId), false;
  // Its answer brings the local context; until then the launcher's general one counts.
  VexaContext context;
  if (mAwaited.contains(requestId) &&
      core->GetLauncherContextForEnv(param.runningEnv, context, Text(), false) != LauncherContextAnswer::None)
    TakeLauncherContext(param.runningEnv, context);
  return true;
}

bool AppCommonInst::GetVexaLauncherHeaderForUrlNavigate(const Text& url) {
  if (!mWebview) return false;
  const Text requestId = AwaitLauncherContext(url);
  VexaContext context;
  const LauncherContextAnswer answer =
      VexaInterfaceImpl::GetInstance()->GetLauncherContextForEnv(RunningEnv(), context, requestId, true);
  const bool follows = answer == LauncherContextAnswer::Follows;
  Log(kLogInfo, "GetVexaLauncherHeaderForUrlNavigate") << ":, launcherReqId:" << (follows ? requestId : Text());
  if (follows) return true;
  ForgetLauncherContext(requestId);
  if (answer == LauncherContextAnswer::AtHand) mContext.headers = context.headers;
  return false;
}

bool AppCommonInst::OpenLauncher(const OpenLauncherParam& param) {
  Log(kLogInfo, "OpenLauncher") << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  mLauncherParam = param;
  return Supersede(!IsLauncherApp(), [&] {
    if (!OpenLocalLauncher(param)) return OpenLauncherRemote(param);
    Log(kLogInfo, "OpenLauncher") << ", open launcher with local resource";
    return true;
  });
}

namespace {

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
      return cache->GetDiscoverUrl(env);
    case kLauncherMeetingSource:
      return cache->IsMeetingLauncherSource(env) ? cache->GetUserRecord(env)->launcherSourceUrl : Text();
    case kLauncherOauth:
      return param.inClientOauthUrl;
    case kLauncherChannel:
      return param.channelId.IsEmpty() ? Text() : cache->GetChannelUrl(env, param.channelId);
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
  if (mWebview)
    Sink().Call(&IVexaSink::OnLauncherOpen, mWebviewId, OpenLauncherResult{success, localLoadFailed, mLauncherParam});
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
  const auto awaited = mAwaited.extract(requestId);
  if (awaited.empty()) return;  // an app has been opened here since
  const std::optional<Text> url = awaited.mapped().launcherUrl;
  if (!url) return OnGetVexaResourceLauncherContext(context);
  mContext.headers = context.headers;
  LoadAppPage(*url);
  NotifyLauncherOpenResult(1, 0);
}

void AppCommonInst::OnGetVexaResourceLauncherContext(const VexaContext& context) {
  Log(kLogInfo, "OnGetVexaResourceLauncherContext")
      << ", Start, runningEnv:" << mLauncherParam.runningEnv << ", purpose:" << mLauncherParam.purpose;
  if (!context.IsLocalResource()) {
    if (!OpenLauncherRemote(mLauncherParam)) NotifyLauncherOpenResult(0, 0);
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

}  // namespace quol_apps
