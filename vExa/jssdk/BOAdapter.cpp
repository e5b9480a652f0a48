/*
 * Serves the breakout room APIs: HandleJsApi finds the body by name, and the body checks what the
 * user may do, then the arguments, and passes the request to the meeting. The checks return a page
 * error code, with 0 for going on, so a body can hand any other value straight to Fail. For rooms
 * of the new kind, creating and adding are answered later by the meeting under the call's
 * requestId; the classic kind is answered at once. A passed rights check also proves that there is
 * a meeting, and bodies without a null test of their own depend on that.
 */
#include "vExa/jssdk/BOAdapter.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {
namespace {

struct NewRooms {
  Text assignment;
  uint32_t count = 0;  // 0: as many as there are names
  std::vector<Text> names;
};

// Needs "assign" and either a count or names. With "numberOfRooms" 3 and no names, count is 3;
// with two names and no number, count stays 0 and the names decide; with neither, the call is
// refused.
bool ParseCreateBoData(const CallArgs& args, IConfAppDelegate& meeting, NewRooms& rooms) {
  if (!args.ReadNonEmpty("assign", rooms.assignment)) return false;
  args.Read("numberOfRooms", rooms.count);
  const Json::Value* names = FindMember(args.Json(), "names");
  // Names that are no array, or an empty one, count as not given, so the number alone must do.
  if (!names || !names->isArray() || names->empty()) return rooms.count != 0;
  // A maximum of 0 means that the meeting sets no limit here.
  if (const uint32_t most = meeting.GetMaxBreakoutRoomCount(); most && names->size() > most) {
    Log(kLogInfo, "ParseCreateBoData") << "names exceed max bo count. size:" << names->size() << " ";
    return false;
  }
  // The sizes are compared so that a list is refused as a whole when fewer names were read than
  // the page gave.
  return ReadValue(*names, rooms.names) && rooms.names.size() == names->size();
}

// Used both for reading and for describing the options, so a switch added here is accepted and
// reported under the same key.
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
  constexpr uint32_t kMinute = 60;  // s
  // The largest number of minutes whose seconds still fit: 71582788 gives 4294967280. One more
  // would wrap around to 44 seconds.
  constexpr uint32_t kMostMinutes = std::numeric_limits<uint32_t>::max() / kMinute;
  for (const auto& [key, option] : kSwitches)
    if (bool on = false; args.Read(key, on)) config.*option = on;
  // 30 turns closing on with 1800 seconds. 0 turns it off and leaves the stored time as it was.
  if (uint32_t minutes = 0; args.Read("closeAfter", minutes) && minutes <= kMostMinutes) {
    config.closes = minutes != 0;
    if (minutes) config.closeAfter = minutes * kMinute;
  }
  // Only the listed values are taken: 30 is set, while 45 is passed over without an error.
  if (uint32_t seconds = 0; args.Read("countDown", seconds) && std::ranges::count(kCountDowns, seconds))
    config.countDown = seconds;
}

// Pages read the switches as numbers, and "closeAfter" in seconds although they give it in minutes.
Json::Value DescribeOptions(const BreakoutRoomConfig& config) {
  Json::Value options;
  for (const auto& [key, option] : kSwitches) options[key] = config.*option;
  options["countDown"] = config.countDown;
  // Left out when the rooms don't close by themselves, as the stored time then has no effect on
  // them.
  if (config.closes) options["closeAfter"] = config.closeAfter;
  return options;
}

}  // namespace

Answered BOAdapter::HandleJsApi(ApiCall& call) {
  static constexpr struct {
    const char* api;
    Body BOAdapter::*body;
  } kBodies[] = {
      {"createBreakoutRooms", &BOAdapter::CreateRooms},
      {"addBreakoutRoom", &BOAdapter::AddRoom},
      {"deleteBreakoutRoom", &BOAdapter::DeleteRoom},
      {"renameBreakoutRoom", &BOAdapter::RenameRoom},
      {"openBreakoutRooms", &BOAdapter::OpenRooms},
      {"closeBreakoutRooms", &BOAdapter::CloseRooms},
      {"assignParticipantToBreakoutRoom", &BOAdapter::AssignParticipant},
      {"changeBreakoutRoom", &BOAdapter::ChangeRoom},
      {"configureBreakoutRooms", &BOAdapter::ConfigureRooms},
      {"getBreakoutRoomList", &BOAdapter::ListRooms},
  };
  // A name that is not in the table falls through to Failed.
  for (const auto& [api, body] : kBodies)
    if (call.funcName == api) return (this->*body)(call);
  return call.Fail(JsError::Failed);
}

// --- Rights

bool BOAdapter::IsBOJsApiEnabled() const { return Meeting() && Meeting()->IsBOJsApiEnabled(); }
bool BOAdapter::CanManageBreakoutRooms() const { return Meeting() && Meeting()->CanManageBreakoutRooms(); }
bool BOAdapter::CanListBreakoutRooms() const { return Meeting() && Meeting()->CanListBreakoutRooms(); }
bool BOAdapter::CanEditBreakoutRooms() const { return Meeting() && Meeting()->IsBreakoutRoomsNotOpen(); }

// Without a meeting this gives BreakoutApisDisabled, as the first test is false then. Bodies that
// should answer Failed instead test the meeting before they come here.
int32_t BOAdapter::CheckManagePrivilege() const {
  if (!IsBOJsApiEnabled()) return JsError::BreakoutApisDisabled;
  return CanManageBreakoutRooms() ? JsError::Ok : JsError::NotPermitted;
}

// The rights come first, so a user without them learns nothing about whether the rooms are open.
int32_t BOAdapter::CheckEditPrivilege() const {
  if (const int32_t code = CheckManagePrivilege()) return code;
  return CanEditBreakoutRooms() ? JsError::Ok : JsError::BreakoutRoomsNotEditable;
}

// --- The rooms. The new kind's are there when the meeting says so, and it answers the call.

int32_t BOAdapter::GetBreakoutRoomList(Text& json) const {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return JsError::Failed;
  if (!IsBOJsApiEnabled()) return JsError::BreakoutApisDisabled;
  // Either right is enough: a user who may only list the rooms gets them too.
  if (!CanManageBreakoutRooms() && !CanListBreakoutRooms()) return JsError::NotPermitted;
  const uint32_t count = meeting->GetBreakoutRoomCount();
  if (!count) return JsError::NoBreakoutRoom;
  return meeting->GetBreakoutRoomsJson(count, json) ? JsError::Ok : JsError::Failed;
}

Answered BOAdapter::ListRooms(ApiCall& call) {
  Text rooms;
  const int32_t code = GetBreakoutRoomList(rooms);
  return code ? call.Fail(code) : call.Ok(rooms);
}

Answered BOAdapter::CreateRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  NewRooms rooms;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckManagePrivilege()) return call.Fail(code);
  if (!ParseCreateBoData(call.args, *meeting, rooms)) return call.Fail(JsError::BadArguments);
  // Asked once, so that the way the rooms are made and the way the call is answered can't differ.
  const bool isNewKind = meeting->IsNewBreakoutRoomEnabled();
  const int32_t code = isNewKind ? meeting->CreateBreakoutRooms(call.requestId, rooms.count, rooms.assignment, rooms.names)
                                 : meeting->CreateClassicBreakoutRooms(rooms.count, rooms.assignment, rooms.names);
  if (code) return call.Fail(code);
  // The classic rooms exist by now, so the page gets the current list. If that can't be read, the
  // call fails with the list's own code although the rooms were made.
  return isNewKind ? call.Later() : ListRooms(call);
}

Answered BOAdapter::AddRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text name, roomId;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckManagePrivilege()) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name)) return call.Fail(JsError::BadArguments);
  const bool isNewKind = meeting->IsNewBreakoutRoomEnabled();
  // Only the classic call fills roomId; for the new kind it stays empty and is not used.
  const int32_t code =
      isNewKind ? meeting->AddBreakoutRoom(call.requestId, name) : meeting->AddClassicBreakoutRoom(name, roomId);
  if (code) return call.Fail(code);
  if (isNewKind) return call.Later();
  Json::Value answer;
  answer["uuid"] = ToJson(roomId);
  return call.Ok(answer);
}

// The edit check refuses this while the rooms are open, and its 0 makes `meeting` usable below.
Answered BOAdapter::DeleteRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId;
  if (const int32_t code = CheckEditPrivilege()) return call.Fail(code);
  if (!call.args.ReadNonEmpty("uuid", roomId)) return call.Fail(JsError::BadArguments);
  return call.Answer(meeting->DeleteBreakoutRoom(roomId));
}

Answered BOAdapter::RenameRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId, name;
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckEditPrivilege()) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name) || !call.args.ReadNonEmpty("uuid", roomId))
    return call.Fail(JsError::BadArguments);
  return call.Answer(meeting->RenameBreakoutRoom(roomId, name));
}

Answered BOAdapter::OpenRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (const int32_t code = CheckManagePrivilege()) return call.Fail(code);
  return call.Answer(meeting->OpenBreakoutRooms());
}

// Asks for the manage right alone, since the edit check would refuse just when the rooms are open.
Answered BOAdapter::CloseRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (const int32_t code = CheckManagePrivilege()) return call.Fail(code);
  return call.Answer(meeting->CloseBreakoutRooms());
}

Answered BOAdapter::ConfigureRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  BreakoutRoomConfig config;
  if (const int32_t code = CheckEditPrivilege()) return call.Fail(code);
  // Starts from the meeting's present options, because ReadOptions changes only what the page gave
  // and the whole set is written back.
  if (!meeting->GetBreakoutRoomCount() || !meeting->GetBreakoutRoomConfig(config)) return call.Fail(JsError::NoBreakoutRoom);
  // An empty object passes and changes nothing, so a page can use it to read the options.
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  ReadOptions(call.args, config);
  // Anything but 0 is a failure here, and the page gets one common code for it.
  if (meeting->SetBreakoutRoomConfig(config)) return call.Fail(JsError::ConfigureBreakoutRoomFailed);
  return call.Ok(DescribeOptions(config));
}

// --- People

// Without a room the participant leaves the breakout rooms.
Answered BOAdapter::AssignParticipant(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text roomId, uuid, oldId;
  if (const int32_t code = CheckManagePrivilege()) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  // May find nothing: roomId then stays empty and is passed on like that.
  call.args.Read("uuid", roomId);
  if (call.args.ReadNonEmpty("participantUUID", uuid)) {
    if (!meeting->IsParticipantUUIDInMeeting(uuid)) return call.Fail(JsError::BadArguments);
    return call.Answer(meeting->AssignParticipantToBreakoutRoom(roomId, uuid));
  }
  // "participantId" goes before "participant", which is read only when the first is missing.
  if (!call.args.Read("participantId", oldId)) call.args.Read("participant", oldId);
  if (oldId.IsEmpty()) return call.Fail(JsError::BadArguments);
  uint32_t userId = 0;
  // Text that is no number, or a number that the meeting doesn't know, ends as BadArguments.
  const bool isKnown = Kor::StringToUInt(oldId, userId) && meeting->FindParticipantUUID(userId, uuid);
  const int32_t code = isKnown ? meeting->AssignParticipantToBreakoutRoom(roomId, uuid) : int32_t{JsError::BadArguments};
  // The answer is set first, and failures pass through the warning as well.
  return WarnOfOldId(call, /*byOldId=*/true, call.Answer(code));
}

// Asks for no manage right: the request names no participant.
Answered BOAdapter::ChangeRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text action, roomId;
  if (!IsBOJsApiEnabled()) return call.Fail(JsError::BreakoutApisDisabled);
  // The test above has shown that there is a meeting, so false here can only mean that the rooms
  // are open.
  if (CanEditBreakoutRooms()) return call.Fail(JsError::BreakoutRoomsNotOpen);
  call.args.Read("action", action);
  const bool joins = action == "join", leaves = action == "leave";
  // Only "join" needs a room. A missing action stays empty, matches none of the three words and is
  // refused.
  if ((!joins && !leaves && action != "joinAssigned") || (joins && !call.args.ReadNonEmpty("uuid", roomId)))
    return call.Fail(JsError::BadArguments);
  const bool isDone = joins    ? meeting->JoinBreakoutRoom(roomId)
                      : leaves ? meeting->LeaveBreakoutRoom()
                               : meeting->JoinAssignedBreakoutRoom();
  return isDone ? call.Ok() : call.Fail(JsError::ChangeBreakoutRoomFailed);
}

}  // namespace quol_apps
