// Breakout rooms of both kinds.
#include <algorithm>
#include <limits>

#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Answers a page's calls about breakout rooms: listing, creating, editing, opening and closing
// them, moving people and broadcasting. A handler takes the meeting from the call, tests rights
// and state, reads the arguments, has the meeting act and turns the result into an answer.
// CheckManagePrivilege tests the right to manage, and CheckEditable adds that the rooms aren't
// open. Both refuse a null meeting, so the pointer may be used after them. Creating or adding
// rooms of the new kind is answered later under the request id, for classic ones at once.
int32_t CheckManagePrivilege(IConfAppDelegate* meeting) {
  if (!meeting || !meeting->IsBOJsApiEnabled()) return JsError::BreakoutApisDisabled;
  return meeting->CanManageBreakoutRooms() ? JsError::Ok : JsError::NotPermitted;
}

// Rooms that are open can't be edited.
int32_t CheckEditable(IConfAppDelegate* meeting) {
  if (const int32_t code = CheckManagePrivilege(meeting)) return code;
  return meeting->IsBreakoutRoomsNotOpen() ? JsError::Ok : JsError::BreakoutRoomsNotEditable;
}

struct NewRooms {
  Text assignment;
  uint32_t count = 0;  // 0: as many as there are names
  std::vector<Text> names;
};

// False means bad arguments. "assign" must be there and not empty, while "numberOfRooms" may be
// missing, which leaves the count at 0. Without names the count must then be given, so a call with
// neither is refused.
bool ReadNewRooms(const CallArgs& args, IConfAppDelegate& meeting, NewRooms& rooms) {
  if (!args.ReadNonEmpty("assign", rooms.assignment)) return false;
  args.Read("numberOfRooms", rooms.count);
  const Json::Value* names = FindMember(args.Json(), "names");
  if (!names || !names->isArray() || names->empty()) return rooms.count != 0;
  // A maximum of 0 means that the meeting sets no limit on the names.
  if (const uint32_t most = meeting.GetMaxBreakoutRoomCount(); most && names->size() > most) {
    Log(kLogInfo, "ParseCreateBoData") << "names exceed max bo count. size:" << names->size() << " ";
    return false;
  }
  // The sizes must agree, so a list that could be read only in part is refused as a whole.
  return ReadValue(*names, rooms.names) && rooms.names.size() == names->size();
}

// ReadOptions and DescribeOptions both walk this table, so a switch added here is read from the
// page and reported back without further code. The members are numbers: true is stored as 1 and
// false as 0.
constexpr struct {
  const char* key;
  uint32_t BreakoutRoomConfig::*option;
} kSwitches[] = {{"allowParticipantsChooseRoom", &BreakoutRoomConfig::allowChoose},
                 {"allowParticipantsReturnToMainSession", &BreakoutRoomConfig::allowReturn},
                 {"automaticallyMoveParticipantsIntoRooms", &BreakoutRoomConfig::moveIntoRooms},
                 {"automaticallyMoveParticipantsIntoMainRoom", &BreakoutRoomConfig::moveBackIntoMain}};

// An option that can't be keeps the meeting's value.
void ReadOptions(const CallArgs& args, BreakoutRoomConfig& config) {
  constexpr uint32_t kCountDowns[] = {0, 10, 15, 30, 60, 120};
  // The largest number of minutes whose seconds still fit in 32 bits: 4294967295 / 60 gives
  // 71582788, which makes 4294967280 seconds. One minute more would wrap round to a short time.
  constexpr uint32_t kMostMinutes = std::numeric_limits<uint32_t>::max() / 60;
  for (const auto& [key, option] : kSwitches)
    if (bool on = false; args.Read(key, on)) config.*option = on;
  if (uint32_t minutes = 0; args.Read("closeAfter", minutes) && minutes <= kMostMinutes) {
    // 0 minutes turns closing off and leaves the stored time as it was. 30 minutes turns it on and
    // stores 1800 seconds.
    config.closes = minutes != 0;
    if (minutes) config.closeAfter = minutes * 60;
  }
  // Just the listed values are taken. 45, for example, is passed over without an error, and the
  // meeting's count-down stays.
  if (uint32_t seconds = 0; args.Read("countDown", seconds) && std::ranges::count(kCountDowns, seconds))
    config.countDown = seconds;
}

// Pages read the switches as numbers, and "closeAfter" in seconds although they give it in minutes.
Json::Value DescribeOptions(const BreakoutRoomConfig& config) {
  Json::Value options;
  for (const auto& [key, option] : kSwitches) options[key] = config.*option;
  options["countDown"] = config.countDown;
  // Left out, not given as 0, when the rooms don't close after a time.
  if (config.closes) options["closeAfter"] = config.closeAfter;
  return options;
}

// Serves the list call and also the creation of classic rooms, which answers with the rooms as
// they are afterwards.
int AnswerRoomList(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->IsBOJsApiEnabled()) return call.Fail(JsError::BreakoutApisDisabled);
  // Either right will do here: who may list the rooms needn't be able to manage them.
  if (!meeting->CanManageBreakoutRooms() && !meeting->CanListBreakoutRooms()) return call.Fail(JsError::NotPermitted);
  const uint32_t count = meeting->GetBreakoutRoomCount();
  // Having no rooms is an error of its own, not an empty list.
  if (!count) return call.Fail(JsError::NoBreakoutRoom);
  Text rooms;
  return meeting->GetBreakoutRoomsJson(count, rooms) ? call.Ok(rooms) : call.Fail(JsError::Failed);
}

}  // namespace

// --- The rooms. The new kind's are there when the meeting says so, and it answers the call.

int MeetingJsSdkHandler::j2cGetBreakoutRoomList(ApiCall& call) { return AnswerRoomList(call); }

int MeetingJsSdkHandler::j2cCreateBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  NewRooms rooms;
  // Tested before the privilege, which would answer a missing meeting with BreakoutApisDisabled
  // instead of Failed.
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckManagePrivilege(meeting)) return call.Fail(code);
  if (!ReadNewRooms(call.args, *meeting, rooms)) return call.Fail(JsError::BadArguments);
  const bool isNewKind = meeting->IsNewBreakoutRoomEnabled();
  const int32_t code = isNewKind ? meeting->CreateBreakoutRooms(call.requestId, rooms.count, rooms.assignment, rooms.names)
                                 : meeting->CreateClassicBreakoutRooms(rooms.count, rooms.assignment, rooms.names);
  // A code other than 0 ends the call at once for both kinds. The new kind's later answer is
  // awaited just when the meeting has accepted the request.
  if (code) return call.Fail(code);
  return isNewKind ? call.Later() : AnswerRoomList(call);
}

int MeetingJsSdkHandler::j2cAddBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text name, roomId;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckManagePrivilege(meeting)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name)) return call.Fail(JsError::BadArguments);
  const bool isNewKind = meeting->IsNewBreakoutRoomEnabled();
  // The new kind gets the request id to answer with, so roomId stays empty for it. The classic
  // kind hands the new room's id back through roomId, and the page gets it as "uuid".
  const int32_t code =
      isNewKind ? meeting->AddBreakoutRoom(call.requestId, name) : meeting->AddClassicBreakoutRoom(name, roomId);
  if (code) return call.Fail(code);
  if (isNewKind) return call.Later();
  Json::Value answer;
  answer["uuid"] = ToJson(roomId);
  return call.Ok(answer);
}

int MeetingJsSdkHandler::j2cDeleteBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId;
  // Refuses a null meeting too, so the pointer needs no test of its own below.
  if (const int32_t code = CheckEditable(meeting)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("uuid", roomId)) return call.Fail(JsError::BadArguments);
  return call.Answer(meeting->DeleteBreakoutRoom(roomId));
}

int MeetingJsSdkHandler::j2cRenameBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId, name;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckEditable(meeting)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name) || !call.args.ReadNonEmpty("uuid", roomId))
    return call.Fail(JsError::BadArguments);
  return call.Answer(meeting->RenameBreakoutRoom(roomId, name));
}

int MeetingJsSdkHandler::j2cOpenBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  // Just the right to manage is tested here. Whether the rooms can be opened now is left to the
  // meeting, whose code becomes the answer.
  if (const int32_t code = CheckManagePrivilege(meeting)) return call.Fail(code);
  return call.Answer(meeting->OpenBreakoutRooms());
}

int MeetingJsSdkHandler::j2cCloseBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (const int32_t code = CheckManagePrivilege(meeting)) return call.Fail(code);
  return call.Answer(meeting->CloseBreakoutRooms());
}

int MeetingJsSdkHandler::j2cConfigureBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  BreakoutRoomConfig config;
  if (const int32_t code = CheckEditable(meeting)) return call.Fail(code);
  // The config starts from the meeting's present values, so options that the page leaves out keep
  // them when the whole config is set again.
  if (!meeting->GetBreakoutRoomCount() || !meeting->GetBreakoutRoomConfig(config)) return call.Fail(JsError::NoBreakoutRoom);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  ReadOptions(call.args, config);
  // Until this call just the local copy has changed. The page gets one general error, whatever
  // code the meeting returned.
  if (meeting->SetBreakoutRoomConfig(config)) return call.Fail(JsError::ConfigureBreakoutRoomFailed);
  return call.Ok(DescribeOptions(config));
}

// --- People

// Without a room the participant leaves the breakout rooms.
int MeetingJsSdkHandler::j2cAssignParticipantToBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId, uuid, oldId;
  if (const int32_t code = CheckManagePrivilege(meeting)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  // May be missing: the empty room id is handed on and means that the participant leaves.
  call.args.Read("uuid", roomId);
  if (call.args.ReadNonEmpty("participantUUID", uuid)) {
    if (!meeting->IsParticipantUUIDInMeeting(uuid)) return call.Fail(JsError::BadArguments);
    return call.Answer(meeting->AssignParticipantToBreakoutRoom(roomId, uuid));
  }
  // The older way to name a participant, by number and under two keys. "participant" is tried just
  // when "participantId" can't be read.
  if (!call.args.Read("participantId", oldId)) call.args.Read("participant", oldId);
  if (oldId.IsEmpty()) return call.Fail(JsError::BadArguments);
  uint32_t userId = 0;
  // The number is turned into a UUID, so that both ways end in the same call to the meeting. Text
  // that is no number, or a number that no participant has, gives BadArguments.
  const bool isKnown = Kor::StringToUInt(oldId, userId) && meeting->FindParticipantUUID(userId, uuid);
  const int32_t code = isKnown ? meeting->AssignParticipantToBreakoutRoom(roomId, uuid) : int32_t{JsError::BadArguments};
  return WarnOfOldId(call, true, call.Answer(code));
}

int MeetingJsSdkHandler::j2cChangeBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text action, roomId;
  // Here users move themselves, so the right to manage isn't asked for.
  if (!meeting || !meeting->IsBOJsApiEnabled()) return call.Fail(JsError::BreakoutApisDisabled);
  if (meeting->IsBreakoutRoomsNotOpen()) return call.Fail(JsError::BreakoutRoomsNotOpen);
  call.args.Read("action", action);
  const bool joins = action == "join", leaves = action == "leave";
  // A room id is needed for "join" alone. Unknown words must be refused here, because the choice
  // below treats whatever is neither "join" nor "leave" as "joinAssigned".
  if ((!joins && !leaves && action != "joinAssigned") || (joins && !call.args.ReadNonEmpty("uuid", roomId)))
    return call.Fail(JsError::BadArguments);
  const bool isDone = joins    ? meeting->JoinBreakoutRoom(roomId)
                      : leaves ? meeting->LeaveBreakoutRoom()
                               : meeting->JoinAssignedBreakoutRoom();
  return isDone ? call.Ok() : call.Fail(JsError::ChangeBreakoutRoomFailed);
}

int MeetingJsSdkHandler::j2cBroadcastVoiceToBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->CanBroadcastVoiceToBreakoutRooms()) return call.Fail(JsError::BroadcastDisabled);
  if (meeting->IsBreakoutRoomsNotOpen()) return call.Fail(JsError::BreakoutRoomsNotOpen);
  // A user who is in a room can't broadcast to the rooms.
  if (meeting->IsInBreakoutRoom()) return call.Fail(JsError::NotInBreakoutRooms);
  // The values start as muted and not connected, so a broadcast needs both to be reported
  // otherwise.
  bool isMuted = true, isConnected = false;
  if (!GetMyAudioState(isMuted, isConnected)) return call.Fail(JsError::Failed);
  if (isMuted || !isConnected) return call.Fail(JsError::MutedForBroadcast);
  Text action;
  call.args.Read("action", action);
  if (action != "start" && action != "stop") return call.Fail(JsError::BadArguments);
  return AskConsent(call, action == "start" ? ConsentItem::BroadcastVoice : ConsentItem::StopBroadcastingVoice,
                    [](JsCallConsentRequest& request) { request.hostPerforms = true; });
}

}  // namespace quol_apps
