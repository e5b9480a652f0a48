// What an app does with its own place in the meeting's window, and with its instance in the main client.
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

Answered MeetingJsSdkHandler::j2cExpandApp(ApiCall& call) {
  Text action;
  call.args.Read("action", action);
  bool expand = false;
  if (!IsEither(action, "expand", "collapse", expand)) return call.Fail(JsError::BadArguments);
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::ExpandApp, call.requestId, call, expand);
  return call.Ok();
}

bool MeetingJsSdkHandler::ConnectWithAppInPT(const J2CAPIInfo& call) {
  // Entered before it is sent: the main client may be quicker than the return. Its answer looks under the meeting's own
  // environment, wherever in the meeting the page is.
  QuolAppDataCache* cache = Cache();
  const VexaConnectStatus before = cache->mConnectStatus.Get(call.appId, kMeetingEnv);
  // The app's other page may speak to the main client's already, and goes on.
  const bool isConnected = before.state == VexaConnectStatus::kConnected;
  cache->UpdateConnectedAppStatus(kMeetingEnv, call.appId, call.webviewId, {}, call.curUrl,
                                  isConnected ? VexaConnectStatus::kConnected : VexaConnectStatus::kPending);
  cache->mConnectStatus.At(call.appId, kMeetingEnv).sources[call.Page()] = false;

  Json::Value message;
  message["appId"] = ToJson(call.appId);
  message["srcWebviewId"] = ToJson(call.webviewId);
  if (const VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    message["userId"] = ToJson(meeting->MainClientsUser());
  Log(kLogInfo, "JSAPI:connect") << "ConnectWithAppInPT, Key:CUSTOM_IPC_TYPE_VEXA_CONNECT_APP_IN_PT appId:" << call.appId
                                 << ", srcWebviewId:" << call.webviewId;
  if (!SendToPt(ProcessMessage::ConnectAppInPt, message)) {
    cache->mConnectStatus.Set(call.appId, kMeetingEnv, before);
    return false;
  }
  Log(kLogInfo, "JSAPI:connect") << "ConnectWithAppInPT, this app will be opened, appId = " << call.appId;
  return true;
}

Answered MeetingJsSdkHandler::j2cConnect(ApiCall& call) {
  return ConnectWithAppInPT(call) ? call.Ok() : call.Fail(JsError::NotConnectedInMainClient);
}

Answered MeetingJsSdkHandler::j2cQxHideWebview(ApiCall& call) {
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::HideWebview, call.webviewId, call);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cQxDiscoverApps(ApiCall& call) {
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::DiscoverApps);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cQxPromptLogin(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (meeting->IsLoggedIn()) return call.Fail(JsError::SignedInAlready);
  return meeting->PromptLogin() ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
