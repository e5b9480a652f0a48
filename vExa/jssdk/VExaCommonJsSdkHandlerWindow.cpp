// What a page does to its own window.
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr int32_t kNotInThisContext = 10247;  // the host's; only the detail tells the page what it means

// At the app's details. Without an app the launcher offers more apps, and gets the page's arguments as they are.
bool GoToLauncher(HostPtr<IVexaServiceUISink> sink, VExaRunningEnv env, const Text& appId, const Text& arguments) {
  // The launcher has to be on show before an event goes to it. When the host refuses, nothing is
  // sent and the page's call fails.
  if (!sink.Call(&IVexaServiceUISink::ShowLauncher)) return false;
  VexaServiceHelper* services = Cache()->GetServiceHelperByEnv(env);
  // The launcher is already showing by now, so false here means only that the event could not be
  // sent.
  if (!services) return false;
  if (appId.IsEmpty()) {
    services->TriggerJsEventToLauncherApp({}, "qxOnDiscoverMoreApps", arguments, env);
    return true;
  }
  Json::Value action;
  action["appId"] = ToJson(appId);
  action["action"] = "goToAppDetail";
  services->TriggerJsEventToLauncherApp({}, "onUserAction", VexaUtil::JsonToString(action), env);
  return true;
}

// The same in a main client that shows its apps in the marketplace's web view.
bool GoToMarketplace(HostPtr<IVexaServiceUISink> sink, const Text& appId) {
  if (!sink.Call(&IVexaServiceUISink::ShowMarketplaceWebview, true)) return false;
  const Text webviewId = sink.Call(&IVexaServiceUISink::GetMarketplaceWebviewId);
  VexaServiceHelper* services = Cache()->GetServiceHelperByEnv(kMainClientEnv);
  // The sink is tested again after two calls to the host. If it is gone, the id just read cannot
  // be relied on, so the page gets a failure and no event is sent.
  if (!services || !sink) return false;
  services->TriggerJsEventToMarketPlaceWebview(webviewId, appId.IsEmpty() ? kBackToDiscover : kGoToAppDetail, appId);
  return true;
}

}  // namespace

// Asks the app's own sink first and the service's sink second, and `handled` decides between them.
// Only three actions are offered to the app's sink. Undock, for example, matches none of them, so
// `handled` stays false and the action goes on to DoAppWindowAction. The answer is left in
// `call.result`, which is why the method ends with Done and not with Ok or Fail.
Answered VExaCommonJsSdkHandler::HandleAppWindowAction(ApiCall& call, const AppWindowActionInfo& action) {
  bool handled = false;
  if (AppSinkPtr sink = VexaInterfaceImplV2::GetInstance().GetAppSink(call.webviewId)) {
    int32_t code = JsError::Failed;
    if (action.action == AppWindowActionInfo::BringToFront)
      code = sink.Call(&IVexaSink::OnJ2cSendAppToForeground, call.webviewId, handled);
    if (action.action == AppWindowActionInfo::SendToBackground)
      code = sink.Call(&IVexaSink::OnJ2cSendAppToBackground, call.webviewId, handled);
    if (action.action == AppWindowActionInfo::Close) code = sink.Call(&IVexaSink::OnJ2cCloseApp, call.webviewId, handled);
    call.result = {code, {}, {}};
  }
  if (!handled) {
    // Drops the code that the app's sink may have given, as it counts only together with
    // `handled`. This failure stands when there is no service sink either.
    call.result = {JsError::Failed, {}, {}};
    if (HostPtr<IVexaServiceUISink> sink = call.Sink())
      call.result = sink.Call(&IVexaServiceUISink::DoAppWindowAction, call.requestId, call.webviewId, call, action);
  }
  if (call.result.errCode == kNotInThisContext && action.action != AppWindowActionInfo::None)
    call.result.extraErrMsg.Format("App is within a context where %s cannot be executed.", call.funcName.c_str());
  return call.Done();
}

Answered VExaCommonJsSdkHandler::j2cAppPopout(ApiCall& call) {
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  AppWindowActionInfo action;
  // A missing word is no error: the action keeps its initial value and the call goes on. A word
  // other than these two is refused before the host is asked for anything.
  if (Text word; call.args.Read("action", word)) {
    if (word != "dock" && word != "undock") return call.Fail(JsError::BadArguments);
    action.action = word == "dock" ? AppWindowActionInfo::Dock : AppWindowActionInfo::Undock;
  }
  call.args.Read("width", action.width);
  call.args.Read("height", action.height);
  return HandleAppWindowAction(call, action);
}

Answered VExaCommonJsSdkHandler::j2cBringAppToFront(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::BringToFront});
}

Answered VExaCommonJsSdkHandler::j2cSendAppToBackground(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::SendToBackground});
}

Answered VExaCommonJsSdkHandler::j2cCloseApp(ApiCall& call) {
  return HandleAppWindowAction(call, {AppWindowActionInfo::Close});
}

Answered VExaCommonJsSdkHandler::j2cQxGoToLauncher(ApiCall& call) {
  // The meeting environment keeps its own host; a call from any other, such as the waiting room,
  // asks for the main client's.
  const VExaRunningEnv env = call.runningEnv == kMeetingEnv ? kMeetingEnv : kMainClientEnv;
  const HostPtr<IVexaServiceUISink> sink = call.sdk.GetVexaServiceUISink(env);
  if (!sink) return call.Fail(JsError::Failed);
  Text appId;
  call.args.Read("appId", appId);
  // The environment is tested first, so in a meeting the host is not asked for its web view mode.
  const bool hasMarketplace = env == kMainClientEnv && sink.Call(&IVexaServiceUISink::IsMarketplaceWebviewMode);
  const bool shown = hasMarketplace ? GoToMarketplace(sink, appId) : GoToLauncher(sink, env, appId, call.params);
  return shown ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
