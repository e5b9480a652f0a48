// Calls that begin in one of the client's processes and are carried out in the other.
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {

Answered SwitchMeetingFromMainClient(ApiCall& call, const JoinLeaveMeetingInfo& info) {
  if (call.runningEnv == kMainClientEnv && info.consentKind == JoinLeaveMeetingInfo::JoinFromMainClient) {
    if (!RequestJoinMeetingFromPt(info.joinURL, call.appId)) return call.Fail(JsError::BadJoinUrl);
    return info.newHost.IsEmpty() ? call.Ok() : call.Fail(JsError::NewHostIgnored);
  }

  IPtAppDelegate* client = call.MainClient();
  if (!client || client->GetPtAppState() == VexaEnableState::kClosedToMeeting) return call.Fail(JsError::Failed);
  Json::Value message;
  message["funcName"] = ToJson(call.funcName);
  message["reqId"] = ToJson(call.requestId);
  message["appId"] = ToJson(call.appId);
  message["appName"] = ToJson(call.appDisplayName.IsEmpty() ? call.appId : call.appDisplayName);  // needed there
  message["payload"] = ToJson(call.params);
  message["joinURL"] = ToJson(info.joinURL);
  message["leaveMeetingType"] = info.consentKind;
  message["guid"] = ToJson(info.newHost);
  return AskConf(call.requestId, ProcessMessage::LeaveOrJoinMeeting, message) ? call.Later() : call.Fail(JsError::Failed);
}

bool RequestJoinMeetingFromPt(const Text& joinUrl, const Text& appId) {
  IPtAppDelegate* client = MainClient();
  if (!client || client->GetMeetingState() != PtMeetingState::kNoMeeting) return false;
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  return sdk && sdk->PreMeetingHandler().JoinMeetingFor(appId, joinUrl);
}

void SendJsCallUIResultToPt(const Text& requestId, const Text& jsonData, int32_t action, int32_t error) {
  Json::Value message;
  message["reqId"] = ToJson(requestId);
  message["action"] = action;
  message["jsonData"] = ToJson(jsonData);
  message["error"] = error;
  SendToPt(ProcessMessage::HandleVB, message);
}

Answered ComposeGetEmailsRequestJson(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);

  Json::Value message;
  message["jids"] = Json::arrayValue;
  for (const MeetingInviteeInfo& invitee : meeting->GetMeetingInviteesList()) {
    Json::Value& entry = message["jids"].append(Json::objectValue);
    entry["jid"] = ToJson(invitee.confUserId);
    entry["encryptedEmail"] = ToJson(invitee.encryptedEmail);
    entry["isScheduledUser"] = invitee.isScheduledUser != 0;
  }
  message["APIName"] = ToJson(call.funcName);
  message["reqId"] = ToJson(call.requestId);
  return AskPt(call.requestId, ProcessMessage::GetEmails, message) ? call.Later() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
