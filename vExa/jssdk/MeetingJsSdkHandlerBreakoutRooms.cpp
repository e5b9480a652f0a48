// Breakout rooms of both kinds.
#include <algorithm>
#include <iterator>
#include <limits>

#include "platform/Convert.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Rooms that are open can't be edited.
enum Needs { kManage, kManageClosedRooms };

int32_t Check(IConfAppDelegate* meeting, Needs needs) {
  if (!meeting) return JsError::Failed;
  if (!meeting->IsBOJsApiEnabled()) return JsError::BreakoutApisDisabled;
  if (!meeting->CanManageBreakoutRooms()) return JsError::NotPermitted;
  return needs == kManage || meeting->IsBreakoutRoomsNotOpen() ? JsError::Ok : JsError::BreakoutRoomsNotEditable;
}

int Answer(ApiCall& call, int32_t code) { return code ? call.Fail(code) : call.Ok(); }

struct NewRooms {
  Text assignment;
  uint32_t count = 0;  // 0: as many as there are names
  std::vector<Text> names;
};

bool ReadNewRooms(const ApiCall& call, NewRooms& rooms) {
  if (!call.args.ReadNonEmpty("assign", rooms.assignment)) return false;
  call.args.Read("numberOfRooms", rooms.count);
  const Json::Value* names = FindMember(call.args.Json(), "names");
  if (!names || !ReadValue(*names, rooms.names) || names->empty()) return rooms.count != 0;
  const uint32_t most = call.Meeting()->GetMaxBreakoutRoomCount();
  return rooms.names.size() == names->size() && (!most || rooms.names.size() <= most);
}

int AnswerRoomList(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->IsBOJsApiEnabled()) return call.Fail(JsError::BreakoutApisDisabled);
  if (!meeting->CanManageBreakoutRooms() && !meeting->CanListBreakoutRooms()) return call.Fail(JsError::NotPermitted);
  const uint32_t count = meeting->GetBreakoutRoomCount();
  if (!count) return call.Fail(JsError::NoBreakoutRoom);
  Text rooms;
  return meeting->GetBreakoutRoomsJson(count, rooms) ? call.Ok(rooms) : call.Fail(JsError::Failed);
}

}  // namespace

// --- The rooms. The new kind's are there when the meeting says so, and it answers the call.

int MeetingJsSdkHandler::j2cGetBreakoutRoomList(ApiCall& call) { return AnswerRoomList(call); }

int MeetingJsSdkHandler::j2cCreateBreakoutRooms(ApiCall& call) {
  NewRooms rooms;
  if (const int32_t code = Check(call.Meeting(), kManage)) return call.Fail(code);
  if (!ReadNewRooms(call, rooms)) return call.Fail(JsError::BadArguments);
  const bool isNewKind = call.Meeting()->IsNewBreakoutRoomEnabled();
  const int32_t code = isNewKind
                           ? call.Meeting()->CreateBreakoutRooms(call.requestId, rooms.count, rooms.assignment, rooms.names)
                           : call.Meeting()->CreateClassicBreakoutRooms(rooms.count, rooms.assignment, rooms.names);
  if (code) return call.Fail(code);
  return isNewKind ? call.Later() : AnswerRoomList(call);
}

int MeetingJsSdkHandler::j2cAddBreakoutRoom(ApiCall& call) {
  Text name, roomId;
  if (const int32_t code = Check(call.Meeting(), kManage)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name)) return call.Fail(JsError::BadArguments);
  const bool isNewKind = call.Meeting()->IsNewBreakoutRoomEnabled();
  const int32_t code = isNewKind ? call.Meeting()->AddBreakoutRoom(call.requestId, name)
                                 : call.Meeting()->AddClassicBreakoutRoom(name, roomId);
  if (code) return call.Fail(code);
  if (isNewKind) return call.Later();
  Json::Value answer;
  answer["uuid"] = ToJson(roomId);
  return call.Ok(answer);
}

int MeetingJsSdkHandler::j2cDeleteBreakoutRoom(ApiCall& call) {
  Text roomId;
  if (const int32_t code = Check(call.Meeting(), kManageClosedRooms)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("uuid", roomId)) return call.Fail(JsError::BadArguments);
  return Answer(call, call.Meeting()->DeleteBreakoutRoom(roomId));
}

int MeetingJsSdkHandler::j2cRenameBreakoutRoom(ApiCall& call) {
  Text roomId, name;
  if (const int32_t code = Check(call.Meeting(), kManageClosedRooms)) return call.Fail(code);
  if (!call.args.ReadNonEmpty("name", name) || !call.args.ReadNonEmpty("uuid", roomId))
    return call.Fail(JsError::BadArguments);
  return Answer(call, call.Meeting()->RenameBreakoutRoom(roomId, name));
}

int MeetingJsSdkHandler::j2cOpenBreakoutRooms(ApiCall& call) {
  if (const int32_t code = Check(call.Meeting(), kManage)) return call.Fail(code);
  return Answer(call, call.Meeting()->OpenBreakoutRooms());
}

int MeetingJsSdkHandler::j2cCloseBreakoutRooms(ApiCall& call) {
  if (const int32_t code = Check(call.Meeting(), kManage)) return call.Fail(code);
  return Answer(call, call.Meeting()->CloseBreakoutRooms());
}

int MeetingJsSdkHandler::j2cConfigureBreakoutRooms(ApiCall& call) {
  static constexpr struct {
    const char* key;
    uint32_t BreakoutRoomConfig::*option;
  } kOptions[] = {{"allowParticipantsChooseRoom", &BreakoutRoomConfig::allowChoose},
                  {"allowParticipantsReturnToMainSession", &BreakoutRoomConfig::allowReturn},
                  {"automaticallyMoveParticipantsIntoRooms", &BreakoutRoomConfig::moveIntoRooms},
                  {"automaticallyMoveParticipantsIntoMainRoom", &BreakoutRoomConfig::moveBackIntoMain}};
  static constexpr uint32_t kCountDowns[] = {0, 10, 15, 30, 60, 120};
  BreakoutRoomConfig config;
  if (const int32_t code = Check(call.Meeting(), kManageClosedRooms)) return call.Fail(code);
  if (!call.Meeting()->GetBreakoutRoomCount() || !call.Meeting()->GetBreakoutRoomConfig(config))
    return call.Fail(JsError::NoBreakoutRoom);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);

  for (const auto& [key, option] : kOptions)
    if (bool on = false; call.args.Read(key, on)) config.*option = on;
  if (uint32_t minutes = 0; call.args.Read("closeAfter", minutes) && minutes <= std::numeric_limits<uint32_t>::max() / 60) {
    config.closes = minutes != 0;
    if (minutes) config.closeAfter = minutes * 60;
  }
  if (uint32_t seconds = 0; call.args.Read("countDown", seconds) && std::ranges::count(kCountDowns, seconds))
    config.countDown = seconds;
  if (call.Meeting()->SetBreakoutRoomConfig(config)) return call.Fail(JsError::ConfigureBreakoutRoomFailed);

  Json::Value answer;
  for (const auto& [key, option] : kOptions) answer[key] = config.*option;
  answer["countDown"] = config.countDown;
  if (config.closes) answer["closeAfter"] = config.closeAfter;
  return call.Ok(answer);
}

// --- People

// Without a room the participant leaves the breakout rooms.
int MeetingJsSdkHandler::j2cAssignParticipantToBreakoutRoom(ApiCall& call) {
  Text roomId, uuid, oldId;
  if (const int32_t code = Check(call.Meeting(), kManage)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  call.args.Read("uuid", roomId);
  if (call.args.ReadNonEmpty("participantUUID", uuid)) {
    if (!call.Meeting()->IsParticipantUUIDInMeeting(uuid)) return call.Fail(JsError::BadArguments);
    return Answer(call, call.Meeting()->AssignParticipantToBreakoutRoom(roomId, uuid));
  }
  if (!call.args.Read("participantId", oldId)) call.args.Read("participant", oldId);
  if (oldId.IsEmpty()) return call.Fail(JsError::BadArguments);
  uint32_t userId = 0;
  const bool isKnown = Kor::StringToUInt(oldId, userId) && call.Meeting()->FindParticipantUUID(userId, uuid);
  const int32_t code =
      isKnown ? call.Meeting()->AssignParticipantToBreakoutRoom(roomId, uuid) : int32_t{JsError::BadArguments};
  return WarnOfOldId(call, true, Answer(call, code));
}

int MeetingJsSdkHandler::j2cChangeBreakoutRoom(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text action, roomId;
  if (!meeting || !meeting->IsBOJsApiEnabled()) return call.Fail(JsError::BreakoutApisDisabled);
  if (meeting->IsBreakoutRoomsNotOpen()) return call.Fail(JsError::BreakoutRoomsNotOpen);
  call.args.Read("action", action);
  const bool joins = action == "join", leaves = action == "leave";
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
  if (meeting->IsInBreakoutRoom()) return call.Fail(JsError::NotInBreakoutRooms);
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
