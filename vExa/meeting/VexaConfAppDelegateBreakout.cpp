// Breakout rooms of both kinds: who sees them, who is in them, and how people get in and out.
//
// The classic rooms belong to the breakout controller, which knows its people by UUID. Those of the new kind, which every
// webinar has too, belong to their own manager, which knows people by their user id in the main meeting.
#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// The pattern comes from the meeting: it is text, never a format.
Text NumberedName(const Text& pattern, uint32_t number) {
  // Only the first "%d" is replaced: "Room %d" with 3 gives "Room 3". A pattern without it comes
  // back unchanged, and other percent signs stay as plain characters.
  std::string name = pattern.Str();
  if (const size_t at = name.find("%d"); at != std::string::npos) name.replace(at, 2, std::to_string(number));
  return name;
}

bool Holds(const ClassicBreakoutRoom& room, const Text& participantUUID) {
  return std::ranges::find(room.users, participantUUID, &ClassicBreakoutUser::participantUUID) != room.users.end();
}

// An update carries the room's full list of people, not a difference. Adding and removing somebody
// therefore start from this copy and change one entry; the people's states aren't part of it.
ClassicBreakoutRoomUpdate AsUpdate(const ClassicBreakoutRoom& room) {
  ClassicBreakoutRoomUpdate update{room.name, {}};
  for (const ClassicBreakoutUser& user : room.users) update.participantUUIDs.push_back(user.participantUUID);
  return update;
}

// With those of its people whom `users` knows.
ClassicBreakoutRoom AsClassic(const NewBreakoutRoom& room, HostPtr<IConfUserList> users) {
  // The id becomes text, 17 to "17", which FindNewRoom can turn back into a number. The number and
  // the pattern make the name only while the room has its default one.
  ClassicBreakoutRoom classic{
      Kor::UIntToString(room.id), room.hasDefaultName ? NumberedName(room.namePattern, room.number) : room.name, {}};
  // Without `users` the room comes out with no people at all, which GetBreakoutRoomsJson uses when
  // they may not be shown. Members are known by user id here and need the list to get their UUID.
  for (const NewBreakoutUser& member : users ? room.users : std::vector<NewBreakoutUser>())
    if (const ConfUser user = users.Call(&IConfUserList::ById, member.userId))
      classic.users.push_back({user.participantUUID, member.state});
  return classic;
}

}  // namespace

// --- The kind, the state, the rights

bool VexaConfAppDelegate::IsInBreakoutRoom() {
  const uint32_t kind = Info().kind;
  return kind == MeetingInfo::kClassicBreakoutRoom || kind == MeetingInfo::kNewBreakoutRoom;
}

bool VexaConfAppDelegate::IsNewBreakoutRoomEnabled() {
  HostPtr item = GetCurrentMeetingItem();
  // With no current meeting item the new kind is assumed, so callers then take the branch for the
  // new rooms.
  if (!item) return true;
  const MeetingItemInfo info = item.Call(&IMeetingItem::ReadItem);
  return info.isWebinar || info.newBreakoutRooms;
}

bool VexaConfAppDelegate::IsBOJsApiEnabled() {
  const MeetingItemInfo item = CurrentItem();
  // Webinars are excluded first, although IsNewBreakoutRoomEnabled is true for them: a webinar
  // with newBreakoutRooms set still gives false.
  return !item.isWebinar && (item.breakoutJsApi || item.newBreakoutRooms);
}

bool VexaConfAppDelegate::IsBreakoutRoomsNotOpen() {
  const uint32_t state = GetBreakoutService().Call(&IBreakoutService::ServiceState);
  // Any state but these two counts as open. This decides how people are moved in classic rooms: by
  // editing the room's list while the rooms aren't open, by commands to the controller once they
  // are.
  return state == IBreakoutService::kNotStarted || state == IBreakoutService::kStopped;
}

bool VexaConfAppDelegate::IsMyselfHostOrHasPrivilege() { return Identity().hasBreakoutPrivilege || IsMyselfHost(); }

bool VexaConfAppDelegate::CanViewBreakoutRoomParticipants() {
  const ConfUser me = GetCurrentUsers().Call(&IConfUserList::Me);
  if (!me) return false;
  // The test for empty keeps somebody without an account id from matching an owner whose id is
  // empty too, as two empty texts would be equal.
  if (!me.accountUserId.IsEmpty() && me.accountUserId == GetConfMgrAPI().Call(&IKorConfMgrAPI::OwnerAccountId)) return true;
  const bool othersMay = (CurrentDetails().breakoutSwitches & MeetingDetailsInfo::kViewParticipants) != 0;
  // Everybody but the owner needs the meeting's switch and one of the two privileges; neither is
  // enough alone.
  return othersMay && (me.hasBreakoutPrivilege || me.hasCoHostPrivilege);
}

bool VexaConfAppDelegate::CanListBreakoutRooms() {
  if (!IsNewBreakoutRoomEnabled()) return GetBreakoutController().Call(&IBreakoutController::CanListRooms);
  const NewBreakoutRights rights = GetNewBreakoutRooms().Call(&INewBreakoutRooms::Rights);
  // Webinar attendees have a right of their own in the new kind, separate from the one for
  // everybody else.
  return IsWebinarAttendee() ? rights.attendeesList : rights.list;
}

bool VexaConfAppDelegate::CanManageBreakoutRooms() {
  if (!IsNewBreakoutRoomEnabled()) return GetBreakoutController().Call(&IBreakoutController::CanManageRooms);
  return GetNewBreakoutData().Call(&INewBreakoutData::CanManageNewRooms);
}

bool VexaConfAppDelegate::CanBroadcastVoiceToBreakoutRooms() {
  return Next(GetBreakoutService(), &IBreakoutService::Operator).Call(&IBreakoutOperator::CanBroadcastVoice);
}

// Nobody assigns themselves. Hosts assign everybody, the others only whom no host's right protects.
bool VexaConfAppDelegate::CanAssignClassicBreakoutUser(const Text& participantUUID) {
  HostPtr users = GetBreakoutUsers();
  const ConfUser me = users.Call(&IConfUserList::Me);
  const ConfUser user = FindUserInList(users, {.participantUUID = participantUUID});
  // Somebody who isn't in the list is refused just like oneself, so
  // AssignParticipantToBreakoutRoom reports NotPermitted for an unknown UUID. Despite the name,
  // that method asks this for both kinds of rooms.
  if (!me || !user || me.userId == user.userId) return false;
  return IsMyselfHostOrHasPrivilege() || (!user.isHost && !user.hasCoHostPrivilege);
}

uint32_t VexaConfAppDelegate::GetBreakoutParticipantState(const Text& participantUUID) {
  // Zero stands for being in no room, and TakeOutOfBreakoutRooms reads it that way.
  if (participantUUID.IsEmpty()) return 0;
  return GetBreakoutController().Call(&IBreakoutController::InRoomValue, participantUUID);
}

bool VexaConfAppDelegate::IsDynamicIndicatorEnabled() { return App().indicators; }
bool VexaConfAppDelegate::CanSetDynamicIndicator() { return App().maySetIndicators; }

// --- The rooms

// Room ids of the new kind have 16 bits. A larger number is no room, never another one.
NewBreakoutRoom VexaConfAppDelegate::FindNewRoom(HostPtr<INewBreakoutRooms> rooms, const Text& id) {
  uint32_t number = 0;
  // The comparison is done in 32 bits, so "65537" isn't cut down to room 1. Text that isn't a
  // number finds nothing.
  if (Kor::StringToUInt(id, number))
    for (const NewBreakoutRoom& room : rooms.Call(&INewBreakoutRooms::NewRooms))
      if (room.id == number) return room;
  // Callers recognise this empty room by its id of 0.
  return {};
}

uint32_t VexaConfAppDelegate::GetMaxBreakoutRoomCount() {
  return Next(GetBreakoutService(), &IBreakoutService::Editor).Call(&IBreakoutEditor::MaxRoomCount);
}

uint32_t VexaConfAppDelegate::GetBreakoutRoomCapacity() {
  return Next(GetBreakoutService(), &IBreakoutService::Editor).Call(&IBreakoutEditor::RoomCapacity);
}

uint32_t VexaConfAppDelegate::GetBreakoutRoomCount() {
  // The number of rooms comes from the full list of the kind in use, without the limit that
  // GetBreakoutRoomsJson puts on classic rooms.
  return static_cast<uint32_t>(IsNewBreakoutRoomEnabled()
                                   ? GetNewBreakoutRooms().Call(&INewBreakoutRooms::NewRooms).size()
                                   : GetBreakoutController().Call(&IBreakoutController::Rooms).size());
}

Text VexaConfAppDelegate::GetDefaultBreakoutRoomName() {
  HostPtr rooms = GetBreakoutController();
  return rooms ? NumberedName(kDefaultRoomName, rooms.Call(&IBreakoutController::NextNumber)) : Text();
}

bool VexaConfAppDelegate::GetBreakoutRoomUserList(const Text& roomId, std::vector<Text>& participantUUIDs) {
  if (IsNewBreakoutRoomEnabled()) {
    // For the new kind the output is emptied even if the room isn't found; for a classic room it
    // is replaced only on success.
    participantUUIDs.clear();
    HostPtr users = GetUserList();
    const NewBreakoutRoom room = FindNewRoom(GetNewBreakoutRooms(), roomId);
    // A missing user list is a failure, not an empty room, since no member could be translated to
    // a UUID without it.
    if (!room.id || !users) return false;
    // Members the meeting's user list doesn't know are left out, so the result can be shorter than
    // the room's own list.
    for (const NewBreakoutUser& member : room.users)
      if (const ConfUser user = users.Call(&IConfUserList::ById, member.userId))
        participantUUIDs.push_back(user.participantUUID);
    return true;
  }
  const ClassicBreakoutRoom room = GetBreakoutController().Call(&IBreakoutController::RoomById, roomId);
  if (!room) return false;
  participantUUIDs = AsUpdate(room).participantUUIDs;
  return true;
}

bool VexaConfAppDelegate::FindClassicBreakoutRoomOfUser(const Text& participantUUID, Text& roomId) {
  // Cleared first, so that a caller who finds false never holds an earlier room's id. The first
  // room that holds the person wins.
  roomId = {};
  for (const ClassicBreakoutRoom& room : GetBreakoutController().Call(&IBreakoutController::Rooms)) {
    if (!Holds(room, participantUUID)) continue;
    roomId = room.id;
    return true;
  }
  return false;
}

// Rooms of both kinds are described alike. `roomCount` is a limit for the classic ones.
bool VexaConfAppDelegate::GetBreakoutRoomsJson(uint32_t roomCount, Text& json) {
  const bool isNewKind = IsNewBreakoutRoomEnabled();
  // Only the source for the kind in use is fetched, and the method fails when that one is missing.
  // Rooms of both kinds then end up in one vector, so the code that writes them needs no second
  // version.
  HostPtr newRooms = isNewKind ? GetNewBreakoutRooms() : nullptr;
  HostPtr controller = isNewKind ? nullptr : GetBreakoutController();
  if (!newRooms && !controller) return false;

  const bool showsPeople = CanViewBreakoutRoomParticipants();
  std::vector<ClassicBreakoutRoom> rooms = controller.Call(&IBreakoutController::Rooms);
  // The size is tested because resize would also lengthen the vector: 3 rooms with a limit of 50
  // would gain 47 empty ones.
  if (rooms.size() > roomCount) rooms.resize(roomCount);
  // The user list is fetched only if people may be shown; without it AsClassic leaves them out of
  // the new rooms.
  HostPtr users = isNewKind && showsPeople ? GetUserList() : nullptr;
  for (const NewBreakoutRoom& room : newRooms.Call(&INewBreakoutRooms::NewRooms)) rooms.push_back(AsClassic(room, users));
  // Having no rooms is a success that leaves `json` untouched, so a caller must not take true as
  // proof that it was filled.
  if (rooms.empty()) return true;

  Json::Value result;
  std::set<Text> assigned;
  for (const ClassicBreakoutRoom& room : rooms) {
    Json::Value& entry = result["rooms"].append(Json::objectValue);
    entry["name"] = ToJson(room.name);
    entry["breakoutRoomId"] = ToJson(room.id);
    // Set before anybody is added, so an empty room or one with hidden people still has an array
    // and not a missing key.
    entry["participants"] = Json::arrayValue;
    for (const ClassicBreakoutUser& member : showsPeople ? room.users : std::vector<ClassicBreakoutUser>()) {
      Json::Value person = DescribeBreakoutParticipant(member.participantUUID);
      // Somebody who can't be described is skipped and isn't noted as assigned either.
      if (person.isNull()) continue;
      // Every state other than kIn is given as "assigned".
      person["participantStatus"] = member.state == BreakoutUserState::kIn ? "joined" : "assigned";
      entry["participants"].append(person);
      assigned.insert(member.participantUUID);
    }
  }
  result["unassigned"] = Json::arrayValue;
  // Those without a room are listed only for somebody who may both see people and manage rooms.
  // For others the array is there but empty.
  if (showsPeople && CanManageBreakoutRooms()) {
    HostPtr everybody = isNewKind ? GetNewBreakoutUsers() : GetBreakoutUsers();
    for (const ConfUser& user : everybody.Call(&IConfUserList::All)) {
      // The rooms' people were collected above: with A and B in rooms and A, B and C in the list,
      // only C is unassigned.
      if (assigned.contains(user.participantUUID)) continue;
      if (const Json::Value person = DescribeBreakoutParticipant(user.participantUUID); !person.isNull())
        result["unassigned"].append(person);
    }
  }
  const uint32_t state =
      isNewKind ? newRooms.Call(&INewBreakoutRooms::NewRoomsState) : controller.Call(&IBreakoutController::RoomsState);
  // There are just two words for the state, so whatever isn't kOpen is "closed".
  result["state"] = state == BreakoutRoomsState::kOpen ? "open" : "closed";
  json = VexaUtil::JsonToString(result);
  return true;
}

// Null for somebody whom the meeting doesn't know.
Json::Value VexaConfAppDelegate::DescribeBreakoutParticipant(const Text& participantUUID) {
  MeetingUserInfo user;
  // The caller can tell the null value from a description by isNull(), and has to do so before
  // adding keys to it.
  if (!GetUserInfoByParticipantUUID(participantUUID, user)) return {};
  Json::Value person;
  person["participantId"] = user.userId;
  person["displayName"] = ToJson(user.screenName);
  person["participantUUID"] = ToJson(participantUUID);
  return person;
}

HostPtr<IConfUserList> VexaConfAppDelegate::GetNewBreakoutUsers() {
  // People of the new kind are reached through the entry among the secondary instances, not
  // through GetUserList. The result may be null if a step of the chain gives nothing.
  HostPtr secondary = Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances);
  return Next(Next(secondary, &ISecondaryInstances::NewBreakoutEntry), &INewBreakoutEntry::EntryUsers);
}

// --- Who is in a classic room

bool VexaConfAppDelegate::UpdateClassicBreakoutRoom(const Text& roomId, const Text& name,
                                                    const std::vector<Text>& participantUUIDs) {
  // The name and the people are sent together, so a caller who wants to change just one of them
  // must pass the other as it is now.
  const ClassicBreakoutRoomUpdate update{name, participantUUIDs};
  return GetBreakoutController().Call(&IBreakoutController::UpdateRoom, roomId, update);
}

bool VexaConfAppDelegate::AddUserToClassicBreakoutRoom(const Text& roomId, const Text& participantUUID) {
  const ClassicBreakoutRoom room = GetBreakoutController().Call(&IBreakoutController::RoomById, roomId);
  // Somebody already in the room gives false, not a silent success, and nothing is sent. This
  // keeps a UUID from being listed twice.
  if (!room || Holds(room, participantUUID)) return false;
  ClassicBreakoutRoomUpdate update = AsUpdate(room);
  update.participantUUIDs.push_back(participantUUID);
  return GetBreakoutController().Call(&IBreakoutController::UpdateRoom, roomId, update);
}

// Here the person comes first and the room second, the reverse of AddUserToClassicBreakoutRoom.
// Both are Text, so the compiler won't notice a swap.
bool VexaConfAppDelegate::RemoveUserFromClassicBreakoutRoom(const Text& participantUUID, const Text& roomId) {
  const ClassicBreakoutRoom room = GetBreakoutController().Call(&IBreakoutController::RoomById, roomId);
  // Without this test an update that changes nothing would be sent and could be reported as a
  // removal.
  if (!room || !Holds(room, participantUUID)) return false;
  ClassicBreakoutRoomUpdate update = AsUpdate(room);
  std::erase(update.participantUUIDs, participantUUID);
  return GetBreakoutController().Call(&IBreakoutController::UpdateRoom, room.id, update);
}

// --- Assigning, joining, leaving

int32_t VexaConfAppDelegate::AssignParticipantToBreakoutRoom(const Text& roomId, const Text& participantUUID) {
  // The classic controller is needed for the new kind as well, because the notification below goes
  // through it.
  HostPtr controller = GetBreakoutController();
  if (!controller) return JsError::Failed;
  if (!CanAssignClassicBreakoutUser(participantUUID)) return JsError::NotPermitted;
  // An empty room id is a request to take the person out. It comes after the check of rights,
  // which therefore covers this case too.
  if (roomId.IsEmpty()) return TakeOutOfBreakoutRooms(participantUUID);

  const int32_t code =
      IsNewBreakoutRoomEnabled() ? MoveToNewRoom(roomId, participantUUID) : MoveToClassicRoom(roomId, participantUUID);
  // Sent only once the move has succeeded. Where MoveToClassicRoom reports the person as taken out
  // of a former room, that notification comes before this one.
  if (code == JsError::Ok)
    controller.Call(&IBreakoutController::NotifyAction, kParticipantAssigned, roomId, participantUUID, 0);
  return code;
}

int32_t VexaConfAppDelegate::TakeOutOfBreakoutRooms(const Text& participantUUID) {
  HostPtr controller = GetBreakoutController();
  bool done = false;
  if (IsNewBreakoutRoomEnabled()) {
    // The new rooms need the user id, so the UUID must lead to a known user first; if it doesn't,
    // the result is AssignToBreakoutRoomFailed.
    const ConfUser user = FindUserForWaitingRoom(participantUUID);
    done = user && GetNewBreakoutRooms().Call(&INewBreakoutRooms::MoveToMain, user.userId);
  } else if (IsBreakoutRoomsNotOpen()) {
    // The former room is kept in a variable because the notification needs its id, and it can't be
    // looked up by person once the removal is done.
    Text former;
    if (!FindClassicBreakoutRoomOfUser(participantUUID, former)) return JsError::NotInBreakoutRoom;
    done = RemoveUserFromClassicBreakoutRoom(participantUUID, former);
    if (done) controller.Call(&IBreakoutController::NotifyAction, kParticipantTakenOut, former, participantUUID, 0);
  } else {
    if (GetBreakoutParticipantState(participantUUID) == 0) return JsError::NotInBreakoutRoom;
    // Both methods take the same argument, so only the method to call is chosen here, by whether
    // the controller uses its flow.
    done = controller.Call(controller.Call(&IBreakoutController::UsesFlow) ? &IBreakoutController::MoveBackByFlow
                                                                           : &IBreakoutController::MoveBack,
                           participantUUID);
  }
  return done ? JsError::Ok : JsError::AssignToBreakoutRoomFailed;
}

int32_t VexaConfAppDelegate::MoveToNewRoom(const Text& roomId, const Text& participantUUID) {
  HostPtr rooms = GetNewBreakoutRooms();
  if (!rooms) return JsError::AssignToBreakoutRoomFailed;
  const NewBreakoutRoom room = FindNewRoom(rooms, roomId);
  // Only an unknown room gets BadBreakoutRoomId; an unknown person, a full room and a failed move
  // share AssignToBreakoutRoomFailed.
  if (!room.id) return JsError::BadBreakoutRoomId;
  const ConfUser user = FindUserForWaitingRoom(participantUUID);
  // A limit of 0 means none. With a limit of 10, a room is full at 10 people and still takes one
  // at 9.
  const bool isFull = room.limit && room.users.size() >= room.limit;
  const bool done = user && !isFull && rooms.Call(&INewBreakoutRooms::MoveToRoom, user.userId, room.id);
  return done ? JsError::Ok : JsError::AssignToBreakoutRoomFailed;
}

int32_t VexaConfAppDelegate::MoveToClassicRoom(const Text& roomId, const Text& participantUUID) {
  HostPtr controller = GetBreakoutController();
  // The target is checked before anything changes, so a wrong id can't cost the person their
  // present room.
  if (!controller.Call(&IBreakoutController::RoomById, roomId)) return JsError::BadBreakoutRoomId;
  Text former;
  // This must be read before the move, since afterwards the search could find the new room.
  const bool hasFormer = FindClassicBreakoutRoomOfUser(participantUUID, former);
  const bool areOpen = !IsBreakoutRoomsNotOpen();
  if (areOpen && controller.Call(&IBreakoutController::UsesFlow)) {  // it tells the former room by itself
    // A person with a room is moved and one without is assigned, which are separate calls. This
    // branch returns early so that the notification at the end isn't sent as well.
    const bool done = hasFormer
                          ? controller.Call(&IBreakoutController::MoveByFlow, participantUUID, roomId)
                          : controller.Call(&IBreakoutController::AssignByFlow, std::vector<Text>{participantUUID}, roomId);
    return done ? JsError::Ok : JsError::AssignToBreakoutRoomFailed;
  }
  bool done = false;
  if (areOpen) {
    done = controller.Call(&IBreakoutController::AssignToRoom, participantUUID, roomId);
  } else if (!hasFormer || RemoveUserFromClassicBreakoutRoom(participantUUID, former)) {
    done = AddUserToClassicBreakoutRoom(roomId, participantUUID);
    // If adding fails, the person is put back: from room 1 to room 2 without success ends in room
    // 1 again, at the end of its list. The method still reports the failure.
    if (!done && hasFormer) AddUserToClassicBreakoutRoom(former, participantUUID);
  }
  if (!done) return JsError::AssignToBreakoutRoomFailed;
  if (hasFormer) controller.Call(&IBreakoutController::NotifyAction, kParticipantTakenOut, former, participantUUID, 0);
  return JsError::Ok;
}

bool VexaConfAppDelegate::JoinBreakoutRoom(const Text& roomId) {
  return Next(GetBreakoutService(), &IBreakoutService::Joiner).Call(&IRoomJoiner::JoinRoomById, roomId);
}

bool VexaConfAppDelegate::LeaveBreakoutRoom() {
  HostPtr service = GetBreakoutService();
  // When there is a leaver, its answer is final; the assigned joiner is used only if there is
  // none, not as a second try after a failure.
  if (HostPtr leaver = Next(Next(service, &IBreakoutService::Joiner), &IRoomJoiner::Leaver))
    return leaver.Call(&IRoomLeaver::LeaveRoom);
  return Next(service, &IBreakoutService::AssignedJoiner).Call(&IAssignedRoomJoiner::LeaveAssignedRoom);
}

bool VexaConfAppDelegate::JoinAssignedBreakoutRoom() {
  // For the new kind the joiner is called without a room id. A classic room has to be looked up
  // first and then joined by id.
  if (IsNewBreakoutRoomEnabled())
    return Next(GetBreakoutService(), &IBreakoutService::AssignedJoiner).Call(&IAssignedRoomJoiner::JoinAssignedRoom);
  HostPtr controller = GetBreakoutController();
  const Text roomId = controller.Call(&IBreakoutController::MyAssignedRoom);
  // An empty id means that no room is assigned, so nothing is joined and the result is false.
  return !roomId.IsEmpty() && controller.Call(&IBreakoutController::JoinRoom, roomId);
}

}  // namespace quol_apps
