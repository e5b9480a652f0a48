// Who waits to be admitted, and the roles of a webinar.
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

// --- The waiting room

int MeetingJsSdkHandler::j2cGetWaitingRoomState(ApiCall& call) {
  if (!call.Meeting() || !call.MeetingServices()) return call.Fail(JsError::Failed);
  if (const int32_t code = call.Meeting()->CheckWaitingRoomSupported()) return call.Fail(code);
  return call.Ok(VexaServiceHelperConf::ComposeWaitingRoomStateJson());
}

int MeetingJsSdkHandler::j2cSetWaitingRoomState(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  bool on = false;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = meeting->CheckWaitingRoomSupported()) return call.Fail(code);
  if (meeting->IsWaitingRoomLocked()) return call.Fail(JsError::WaitingRoomLocked);
  if (!call.args.Read("waitingRoom", on)) return call.Fail(JsError::BadArguments);
  if (meeting->IsWaitingRoomEnabled() == on) return call.Fail(JsError::WaitingRoomUnchanged);
  return AskConsent(call, on ? ConsentItem::WaitingRoomOn : ConsentItem::WaitingRoomOff);
}

int MeetingJsSdkHandler::FinishWaitingRoomState(ApiCall& call) {
  bool on = false;
  if (!call.Meeting() || !call.args.Read("waitingRoom", on)) return call.Fail(JsError::Failed);
  const int32_t code = call.Meeting()->SetWaitingRoomState(on);
  return code ? call.Fail(code) : call.Ok();
}

int MeetingJsSdkHandler::j2cGetWaitingRoomParticipants(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  std::vector<WaitingRoomParticipant> participants;
  if (!meeting) return call.Fail(JsError::Failed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!meeting->IsWaitingRoomSupported()) return call.Fail(JsError::NoWaitingRoom);
  if (!meeting->GetWaitingRoomParticipants(participants)) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["participants"] = Json::arrayValue;
  for (const WaitingRoomParticipant& participant : participants) {
    if (participant.participantUUID.IsEmpty() || participant.screenName.IsEmpty()) continue;
    Json::Value& entry = answer["participants"].append(Json::objectValue);
    entry["participantUUID"] = ToJson(participant.participantUUID);
    entry["screenName"] = ToJson(participant.screenName);
  }
  return call.Ok(answer);
}

static int AskToMove(ApiCall& call, bool put) {
  Text uuid, screenName;
  uint32_t userId = 0;
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!call.args.ReadNonEmpty("participantUUID", uuid)) return call.Fail(JsError::BadArguments);
  if (const int32_t code = call.Meeting()->CheckWaitingRoomParticipantAction(uuid, put, userId, screenName))
    return call.Fail(code);
  return AskConsent(call, put ? ConsentItem::PutInWaitingRoom : ConsentItem::AdmitFromWaitingRoom,
                    [&](JsCallConsentRequest& request) { request.screenName = screenName; });
}

int MeetingJsSdkHandler::j2cPutParticipantToWaitingRoom(ApiCall& call) { return AskToMove(call, true); }
int MeetingJsSdkHandler::j2cAdmitParticipantFromWaitingRoom(ApiCall& call) { return AskToMove(call, false); }

int MeetingJsSdkHandler::FinishWaitingRoomMove(ApiCall& call) {
  Text uuid;
  if (!call.Meeting() || !call.args.ReadNonEmpty("participantUUID", uuid)) return call.Fail(JsError::Failed);
  const bool put = call.funcName == "putParticipantToWaitingRoom";
  const int32_t code = call.Meeting()->AdmitOrPutParticipantToWaitingRoom(uuid, put);
  return code ? call.Fail(code) : call.Ok();
}

// --- A webinar's attendees

namespace {

// No list, or an empty one, is every attendee. A list that names nobody isn't.
bool ReadAttendees(const ApiCall& call, std::set<Text>& participantUUIDs) {
  if (call.params.IsEmpty()) return true;
  std::vector<Text> uuids;
  if (!call.args.Read("participantUUIDs", uuids)) return false;
  participantUUIDs.insert(uuids.begin(), uuids.end());
  return !uuids.empty() || FindMember(call.args.Json(), "participantUUIDs")->empty();
}

int LetSpeak(ApiCall& call, bool allow) {
  std::set<Text> attendees;
  if (!ReadAttendees(call, attendees)) return call.Fail(JsError::BadArguments);
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  const int32_t code = call.Meeting()->HandleAttendeesToSpeak(allow, attendees);
  return code ? call.Fail(code) : call.Ok();
}

int32_t CheckRoleChange(const ApiCall& call, Text& participantUUID) {
  if (!call.Meeting()) return JsError::Failed;
  if (!call.Meeting()->IsWebinar()) return JsError::OnlyInWebinar;
  if (!call.Meeting()->HasHostPrivilege()) return JsError::OnlyHostOrCoHost;
  return call.args.Read("participantUUID", participantUUID) ? JsError::Ok : JsError::BadArguments;
}

}  // namespace

int MeetingJsSdkHandler::j2cAllowAttendeesToSpeak(ApiCall& call) { return LetSpeak(call, true); }
int MeetingJsSdkHandler::j2cDisallowAttendeesToSpeak(ApiCall& call) { return LetSpeak(call, false); }

int MeetingJsSdkHandler::j2cRemoveWebinarAttendees(ApiCall& call) {
  enum Role : uint32_t { kHost = 1, kCoHost = 2 };
  std::set<Text> attendees;
  if (!ReadAttendees(call, attendees)) return call.Fail(JsError::BadArguments);
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!call.Meeting()->IsWebinar()) return call.Fail(JsError::OnlyInWebinar);
  const uint32_t role = call.Meeting()->GetUserRole(0);
  if (role != kHost && role != kCoHost) return call.Fail(JsError::OnlyHost);
  const int32_t code = call.Meeting()->ExpelWebinarAttendees(attendees);
  return code ? call.Fail(code) : call.Ok();
}

int MeetingJsSdkHandler::j2cQxPromoteToPanelist(ApiCall& call) {
  Text uuid;
  uint32_t nodeId = 0;
  if (const int32_t code = CheckRoleChange(call, uuid)) return call.Fail(code);
  if (!call.Meeting()->GetWebinarAttendeeId(uuid, nodeId)) return call.Fail(JsError::BadUser);
  return call.Meeting()->PromoteToPanelist(nodeId) ? call.Ok() : call.Fail(JsError::PromoteFailed);
}

int MeetingJsSdkHandler::j2cQxChangeToAttendee(ApiCall& call) {
  Text uuid;
  uint32_t userId = 0;
  if (const int32_t code = CheckRoleChange(call, uuid)) return call.Fail(code);
  if (!call.Meeting()->GetVisibleUserIdByParticipantUUID(uuid, userId)) return call.Fail(JsError::BadUser);
  return call.Meeting()->ChangeToAttendee(userId) ? call.Ok() : call.Fail(JsError::DemoteFailed);
}

}  // namespace quol_apps
