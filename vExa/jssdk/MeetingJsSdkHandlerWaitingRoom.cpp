// Who waits to be admitted, and the roles of a webinar.
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

// --- The waiting room

Answered MeetingJsSdkHandler::j2cGetWaitingRoomState(ApiCall& call) {
  if (!call.Meeting() || !call.MeetingServices()) return call.Fail(JsError::Failed);
  // A code other than 0 says why there is no waiting room here, and goes to the page unchanged.
  if (const int32_t code = call.Meeting()->CheckWaitingRoomSupported()) return call.Fail(code);
  const Text state = VexaServiceHelperConf::ComposeWaitingRoomStateJson();
  return state.IsEmpty() ? call.Fail(JsError::Failed) : call.Ok(state);
}

// Checks and asks, but switches nothing. That is left to FinishWaitingRoomState, once the user has
// answered.
Answered MeetingJsSdkHandler::j2cSetWaitingRoomState(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  bool on = false;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = meeting->CheckWaitingRoomSupported()) return call.Fail(code);
  if (meeting->IsWaitingRoomLocked()) return call.Fail(JsError::WaitingRoomLocked);
  if (!call.args.Read("waitingRoom", on)) return call.Fail(JsError::BadArguments);
  // Asking for the state it already has is refused, so the user isn't asked to consent to no
  // change.
  if (meeting->IsWaitingRoomEnabled() == on) return call.Fail(JsError::WaitingRoomUnchanged);
  // On and off are separate consent items, so the answer itself tells later what was agreed to.
  return AskConsent(call, on ? ConsentItem::WaitingRoomOn : ConsentItem::WaitingRoomOff);
}

Answered MeetingJsSdkHandler::FinishWaitingRoomState(ApiCall& call) {
  const ConsentItem item = call.consent.consentItem;
  if (item != ConsentItem::WaitingRoomOn && item != ConsentItem::WaitingRoomOff) return call.Ok();  // no consent to this
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  // The direction comes from the item that was consented to, not from the page's arguments.
  const int32_t code = call.Meeting()->SetWaitingRoomState(item == ConsentItem::WaitingRoomOn);
  return call.Answer(code);
}

Answered MeetingJsSdkHandler::j2cGetWaitingRoomParticipants(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  std::vector<WaitingRoomParticipant> participants;
  if (!meeting) return call.Fail(JsError::Failed);
  // The names of those who wait are for the host and co-hosts, so this stands before they are
  // fetched.
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!meeting->IsWaitingRoomSupported()) return call.Fail(JsError::NoWaitingRoom);
  if (!meeting->GetWaitingRoomParticipants(participants)) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["participants"] = Json::arrayValue;
  for (const WaitingRoomParticipant& participant : participants) {
    // Somebody without a UUID or a name is left out, so the list can be shorter than the
    // meeting's.
    if (participant.participantUUID.IsEmpty() || participant.screenName.IsEmpty()) continue;
    Json::Value& entry = answer["participants"].append(Json::objectValue);
    entry["participantUUID"] = ToJson(participant.participantUUID);
    entry["screenName"] = ToJson(participant.screenName);
  }
  return call.Ok(answer);
}

// Both directions share this: put is true for sending somebody to the waiting room and false for
// admitting. It checks the move and asks, and FinishWaitingRoomMove carries it out.
static Answered AskToMove(ApiCall& call, bool put) {
  Text uuid, screenName;
  uint32_t userId = 0;
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!call.args.ReadNonEmpty("participantUUID", uuid)) return call.Fail(JsError::BadArguments);
  // Checked before asking, so the user isn't bothered about a move that can't be made. It also
  // gives the screen name for the question.
  if (const int32_t code = call.Meeting()->CheckWaitingRoomParticipantAction(uuid, put, userId, screenName))
    return call.Fail(code);
  return AskConsent(call, put ? ConsentItem::PutInWaitingRoom : ConsentItem::AdmitFromWaitingRoom,
                    [&](JsCallConsentRequest& request) { request.screenName = screenName; });
}

Answered MeetingJsSdkHandler::j2cPutParticipantToWaitingRoom(ApiCall& call) { return AskToMove(call, true); }
Answered MeetingJsSdkHandler::j2cAdmitParticipantFromWaitingRoom(ApiCall& call) { return AskToMove(call, false); }

Answered MeetingJsSdkHandler::FinishWaitingRoomMove(ApiCall& call) {
  // Both functions end here, and the name of the call tells them apart. It must stay the same as
  // the name that pages call.
  const bool put = call.funcName == "putParticipantToWaitingRoom";
  // The item must fit the direction: consent to admit somebody doesn't count for putting them in
  // the waiting room.
  if (call.consent.consentItem != (put ? ConsentItem::PutInWaitingRoom : ConsentItem::AdmitFromWaitingRoom))
    return call.Ok();  // no consent to this
  Text uuid;
  // The UUID is read again from the call's own arguments, as AskToMove keeps nothing of it.
  if (!call.Meeting() || !call.args.ReadNonEmpty("participantUUID", uuid)) return call.Fail(JsError::Failed);
  const int32_t code = call.Meeting()->AdmitOrPutParticipantToWaitingRoom(uuid, put);
  return call.Answer(code);
}

// --- A webinar's attendees

namespace {

// No list, or an empty one, is every attendee. A list that names nobody isn't, nor one that stands in place of the object.
bool ParseJ2CWebinarAPIParas(const ApiCall& call, std::set<Text>& participantUUIDs) {
  // No parameters is a valid way to say everybody, but not when data came that couldn't be read.
  if (call.params.IsEmpty()) return !call.hasUnreadableData;
  std::vector<Text> uuids;
  if (!call.args.Read("participantUUIDs", uuids)) {
    Log(kLogFailure, "ParseJ2CWebinarAPIParas") << " No participantUUIDs array";
    return false;
  }
  // Being a set, it holds a participant once even if the page names them twice.
  participantUUIDs.insert(uuids.begin(), uuids.end());
  // Tells an empty list from one that yielded no names. [] is true and means everybody. A list
  // with entries but no UUID read from it is false, or a faulty list would reach everybody.
  return !uuids.empty() || FindMember(call.args.Json(), "participantUUIDs")->empty();
}

void LogCall(const char* method, const ApiCall& call) {
  Log(kLogInfo, method) << ", reqId: " << call.requestId << ", API call id = " << call.jsCallId
                        << ", name = " << call.funcName;
}

// Shared by allowing and disallowing. An empty set goes on to the meeting for all attendees, and
// the code that comes back is the page's answer.
Answered LetSpeak(ApiCall& call, bool allow) {
  LogCall("HandleAttendeesToSpeak", call);
  std::set<Text> attendees;
  if (!ParseJ2CWebinarAPIParas(call, attendees)) return call.Fail(JsError::BadArguments);
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  const int32_t code = call.Meeting()->HandleAttendeesToSpeak(allow, attendees);
  return call.Answer(code);
}

// The meeting may be null here, and that is tested first. Callers use their pointer without a test
// of their own once this has returned Ok.
int32_t CheckWebinarHostPrivilege(IConfAppDelegate* meeting) {
  if (!meeting) return JsError::Failed;
  if (!meeting->IsWebinar()) return JsError::OnlyInWebinar;
  return meeting->HasHostPrivilege() ? JsError::Ok : JsError::OnlyHostOrCoHost;
}

}  // namespace

Answered MeetingJsSdkHandler::j2cAllowAttendeesToSpeak(ApiCall& call) { return LetSpeak(call, true); }
Answered MeetingJsSdkHandler::j2cDisallowAttendeesToSpeak(ApiCall& call) { return LetSpeak(call, false); }

Answered MeetingJsSdkHandler::j2cRemoveWebinarAttendees(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  LogCall("j2cRemoveWebinarAttendees", call);
  std::set<Text> attendees;
  // Arguments come first here: a bad list is reported even outside a webinar.
  if (!ParseJ2CWebinarAPIParas(call, attendees)) return call.Fail(JsError::BadArguments);
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->IsWebinar()) return RefuseCall(call, __func__, JsError::OnlyInWebinar, " Not in a webinar event");
  // An empty set stands for all attendees, so the role has to be settled before anybody is
  // expelled.
  if (!MeetingRole::IsHostOrCoHost(meeting->GetUserRole(IConfAppDelegate::kMyRole))) return call.Fail(JsError::OnlyHost);
  const int32_t code = meeting->ExpelWebinarAttendees(attendees);
  return call.Answer(code);
}

Answered MeetingJsSdkHandler::j2cQxPromoteToPanelist(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text uuid;
  uint32_t nodeId = 0;
  if (const int32_t code = CheckWebinarHostPrivilege(meeting)) return call.Fail(code);
  if (!call.args.Read("participantUUID", uuid)) return call.Fail(JsError::BadArguments);
  // Looked up among the attendees, since somebody who is to become a panelist is still one of
  // them. The id found here is what the promotion takes.
  if (!meeting->GetWebinarAttendeeId(uuid, nodeId)) return call.Fail(JsError::BadUser);
  return meeting->PromoteToPanelist(nodeId) ? call.Ok() : call.Fail(JsError::PromoteFailed);
}

Answered MeetingJsSdkHandler::j2cQxChangeToAttendee(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text uuid;
  uint32_t userId = 0;
  if (const int32_t code = CheckWebinarHostPrivilege(meeting)) return call.Fail(code);
  if (!call.args.Read("participantUUID", uuid)) return call.Fail(JsError::BadArguments);
  // The other way round from j2cQxPromoteToPanelist: the person is looked up among the visible
  // users, not the attendees.
  if (!meeting->GetVisibleUserIdByParticipantUUID(uuid, userId)) return call.Fail(JsError::BadUser);
  return meeting->ChangeToAttendee(userId) ? call.Ok() : call.Fail(JsError::DemoteFailed);
}

}  // namespace quol_apps
