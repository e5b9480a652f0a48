// What a page does to its own window.
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr int32_t kNotInThisContext = 10247;  // the host's; only the detail tells the page what it means

}  // namespace

int VExaCommonJsSdkHandler::HandleAppWindowAction(ApiCall& call, const AppWindowActionInfo& action) {
  bool handled = false;
  if (AppSinkPtr sink = VexaInterfaceImplV2::GetInstance().GetAppSink(call.webviewId)) {
    int32_t code = JsError::Failed;
    if (action.action == AppWindowActionInfo::BringToFront)
      code = sink.Call(&IVexaSink::OnJ2cSendAppToForeground, call.webviewId, handled);
    if (action.action == AppWindowActionInfo::SendToBackground)
      code = sink.Call(&IVexaSink::OnJ2cSendAppToBackground, call.webviewId, handled);
    if (action.action == AppWindowActionInfo::Close)
      code = sink.Call(&IVexaSink::OnJ2cCloseApp, call.webviewId, handled);
    call.Fail(code);
  }
  if (!handled) {
    call.Fail(JsError::Failed);
    if (HostPtr<IVexaServiceUISink> sink = call.Sink())
      call.result = sink.Call(&IVexaServiceUISink::DoAppWindowAction, call.requestId, call.webviewId, call, action);
  }
  if (call.result.errCode == kNotInThisContext && action.action != AppWindowActionInfo::None)
    call.result.extraErrMsg.Format("App is within a context where %s cannot be executed.", call.funcName.c_str());
  return 1;
}

int VExaCommonJsSdkHandler::j2cAppPopout(ApiCall& call) {
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  AppWindowActionInfo action;
  if (Text word; call.args.Read("action", word)) {
    if (word != "dock" && word != "undock") return call.Fail(JsError::BadArguments);
    action.action = word == "dock" ? AppWindowActionInfo::Dock : AppWindowActionInfo::Undock;
  }
  call.args.Read("width", action.width);
  call.args.Read("height", action.height);
  return HandleAppWindowAction(call, action);
}

int VExaCommonJsSdkHandler::j2cBringAppToFront(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::BringToFront});
}

int VExaCommonJsSdkHandler::j2cSendAppToBackground(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::SendToBackground});
}

int VExaCommonJsSdkHandler::j2cCloseApp(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::Close});
}

int VExaCommonJsSdkHandler::j2cQxGoToLauncher(ApiCall& call) {
  const VExaRunningEnv env = call.runningEnv == kMeetingEnv ? kMeetingEnv : kMainClientEnv;
  VexaServiceHelper* services = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env);
  HostPtr<IVexaServiceUISink> sink = call.sdk.GetVexaServiceUISink(env);
  if (!services || !sink) return call.Fail(JsError::Failed);
  Text appId;
  call.args.Read("appId", appId);

  if (env == kMeetingEnv || !sink.Call(&IVexaServiceUISink::IsMarketplaceWebviewMode)) {
    if (!sink.Call(&IVexaServiceUISink::ShowLauncher)) return call.Fail(JsError::Failed);
    services = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env);
    if (!services) return call.Fail(JsError::Failed);
    const Text action = appId.IsEmpty() ? call.params : services->ComposeUserActionJson(appId, "goToAppDetail");
    services->TriggerJsEventToLauncherApp({}, appId.IsEmpty() ? "qxOnDiscoverMoreApps" : "onUserAction", action, env);
    return call.Ok();
  }

  if (!sink.Call(&IVexaServiceUISink::ShowMarketplaceWebview, 1)) return call.Fail(JsError::Failed);
  const Text marketplace = sink.Call(&IVexaServiceUISink::GetMarketplaceWebviewId);
  services = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env);
  if (!services) return call.Fail(JsError::Failed);
  services->TriggerJsEventToMarketPlaceWebview(marketplace, appId.IsEmpty() ? kBackToDiscover : kGoToAppDetail, appId);
  return call.Ok();
}

}  // namespace quol_apps
