// Joining and leaving for an app, and results for the main client's pages.
#include "platform/Convert.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

bool Leave() { return Meeting() && Meeting()->LeaveConference(); }

// The chain fixes the order: find the user, make them host, and only then leave. The first step
// that fails stops the rest, so the user does not leave a meeting that could not be handed over.
bool LeaveToNewHost(const Text& participantUUID) {
  uint32_t userId = 0;
  return Meeting() && Meeting()->GetUserIdByParticipantUUID(participantUUID, userId) && Meeting()->MakeHost(userId) &&
         Leave();
}

// The host says who takes over, unless there is nobody.
bool LeaveAsHost(HostPtr<IVexaServiceUISink> sink) {
  if (!Meeting()) return false;
  // Alone in the meeting, the host leaves at once. Otherwise true means only that the prompt was
  // requested; the user is still in the meeting.
  if (Meeting()->GetUserCount() == 1) return Leave();
  if (!sink) return false;
  sink.Call(&IVexaServiceUISink::ShowHostLeavePrompt);
  return true;
}

}  // namespace

// The main client joins the other meeting, and opens the app there, when this one is over. So it is told first.
Answered VexaServiceHelperConf::JoinMeeting(ApiCall& call, const JoinLeaveMeetingInfo& info) {
  const bool asHost = info.consentKind == JoinLeaveMeetingInfo::JoinLeavingAsHost;
  const bool toNewHost = info.consentKind == JoinLeaveMeetingInfo::JoinLeavingToNewHost;
  if (!Meeting() || (asHost && !Sink())) return call.Fail(JsError::Failed);
  // A consent kind that is none of the three for joining is answered with Ok, and nothing is sent
  // or left.
  if (!asHost && !toNewHost && info.consentKind != JoinLeaveMeetingInfo::Join) return call.Ok();

  // A new host named with a plain Join is not used. The join goes ahead all the same, and the page
  // gets NewHostIgnored in place of Ok.
  const int32_t success = asHost || toNewHost || info.newHost.IsEmpty() ? JsError::Ok : JsError::NewHostIgnored;
  Json::Value json;
  json["appId"] = ToJson(call.appId);
  json["joinURL"] = ToJson(info.joinURL);
  json["reqId"] = ToJson(call.requestId);
  json["runningEnv"] = static_cast<int32_t>(call.runningEnv);
  json["jsError"] = success;
  if (!SendToPt(ProcessMessage::JoinMeetingAndOpenApp, json)) return call.Fail(JsError::JoinMeetingFailed);
  // One of three ways of leaving runs, by consent kind. For the host, success already means that
  // the prompt was asked for, so the page is answered before the user has left.
  if (asHost ? LeaveAsHost(Sink()) : toNewHost ? LeaveToNewHost(info.newHost) : Leave()) return call.Answer(success);
  ClearJoinMeetingAndOpenAppInfo();  // else the user lands there whenever this meeting ends
  return call.Fail(JsError::JoinMeetingFailed);
}

Answered VexaServiceHelperConf::LeaveMeeting(ApiCall& call, const JoinLeaveMeetingInfo& info) {
  if (!Meeting()) return call.Fail(JsError::Failed);
  switch (info.consentKind) {
    case JoinLeaveMeetingInfo::LeaveAsHost:
      if (!Sink()) return call.Fail(JsError::Failed);
      return call.Answer(LeaveAsHost(Sink()) ? JsError::Ok : JsError::LeaveMeetingFailed);
    case JoinLeaveMeetingInfo::LeaveToNewHost:
      return call.Answer(LeaveToNewHost(info.newHost) ? JsError::Ok : JsError::LeaveMeetingFailed);
    case JoinLeaveMeetingInfo::Leave:
      if (!Leave()) return call.Fail(JsError::LeaveMeetingFailed);
      // By now the user has left, so NewHostIgnored does not mean that leaving failed.
      return info.newHost.IsEmpty() ? call.Ok() : call.Fail(JsError::NewHostIgnored);
  }
  // Reached for consent kinds that the switch does not name; the meeting is not touched.
  return call.Ok();
}

bool VexaServiceHelperConf::SendJsCallResultToPt(const Text& requestId, const J2CAPIInfo& call,
                                                 const JsSdkApiResult& result) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["funcName"] = ToJson(call.funcName);
  json["payload"] = ToJson(call.params);
  json["appId"] = ToJson(call.appId);
  // The app id stands in for a missing display name.
  json["appName"] = ToJson(call.appDisplayName.IsEmpty() ? call.appId : call.appDisplayName);
  // The error code travels as text here, whereas JoinMeeting sends its jsError as a number.
  json["errorType"] = ToJson(Kor::Int64ToString(result.errCode));
  json["errorMsg"] = ToJson(result.extraErrMsg);
  json["result"] = ToJson(result.result);
  return SendToPt(ProcessMessage::JsCallResultToPt, json);
}

void VexaServiceHelperConf::SendRequestResultToPt(const Text& requestId, int32_t result) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["result"] = result;
  SendToPt(ProcessMessage::SetVB, json);
}

}  // namespace quol_apps
