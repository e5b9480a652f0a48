// The breakout rooms of the new kind tell what happened to them.
#include <utility>

#include "platform/Convert.h"
#include "vExa/meeting/MeetingBridgeAccess.h"
#include "vExa/meeting/MeetingBridgeSinks.h"

namespace quol_apps {
namespace {

using Change = BreakoutRoomChangeRecord;

// Reports on rooms and reports on users both end here, each as one record handed to the meeting's
// helper.
void Tell(const Change& change) { CallHelper(&Helper::TriggerJsEventOnMeetingConfigChanged, change); }

// The ids are taken by value and moved into the record, so a caller gives its list away with
// std::move or passes a temporary.
void TellRooms(uint32_t type, uint32_t subType, std::vector<Text> roomIds) {
  Change change;
  change.changeType = type;
  change.subType = subType;
  change.roomIds = std::move(roomIds);
  Tell(change);
}

// A page may wait for these rooms; true when it does.
bool TellWaitingPage(BreakoutRoomsReport report) {
  // Starts at 0, so without a meeting, or when the delegate leaves it alone, the answer is that no
  // page waited.
  uint32_t handled = 0;
  if (IConfAppDelegate* meeting = Meeting()) meeting->OnBreakoutRoomsCreated(report, handled);
  return handled != 0;
}

// Makes one record per person, with the room's number as text and the person's UUID. Nothing is
// told when there is no meeting or neither lookup finds the person.
void EmitBreakoutRoomUserChange(uint32_t type, const NewBreakoutUser& member) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return;
  HostPtr users = meeting->GetUserList();
  ConfUser user = users.Call(&IConfUserList::ById, member.userId);
  // The UUID is read from the user object, so a second lookup is tried before the event is given
  // up.
  if (!user) user = users.Call(&IConfUserList::ByIdOrLeft, member.userId);
  if (!user) return;
  Change change;
  change.changeType = type;
  change.roomId = Kor::UIntToString(member.roomId);
  change.participantUUIDs = {user.participantUUID};
  Tell(change);
}

// Appends and does not replace: two announcements before a result add up to one longer list.
void AddIds(const std::vector<NewBreakoutRoom>& rooms, std::vector<Text>& ids) {
  for (const NewBreakoutRoom& room : rooms) ids.push_back(Kor::UIntToString(room.id));
}

}  // namespace

// Ids still waiting for a result belong to the old meeting; kept, they would be named by the first
// result of the next one.
void VexaMeetingBridgeBOEventSinkHandle::Clear() {
  ModuleLock::Hold hold;
  mCreatedIds.clear();
  mDeletedIds.clear();
}

// Collects and tells nothing yet. If rooms 5 and 6 are announced as created and
// OnBreakoutRoomsAdded(true) follows, one record names both.
void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomListChanging(const std::vector<NewBreakoutRoom>& created,
                                                                    const std::vector<NewBreakoutRoom>& deleted) {
  ModuleLock::Hold hold;
  AddIds(created, mCreatedIds);
  AddIds(deleted, mDeletedIds);
}

// Announced rooms that never came are forgotten as well, or the next event would name them.
void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsCreated(bool done) {
  ModuleLock::Hold hold;
  std::vector<Text> ids = std::exchange(mCreatedIds, {});
  if (done) {
    // A new set of rooms also ends any deletion still pending. After a failed creation the pending
    // deletions stay.
    mDeletedIds.clear();
    TellRooms(Change::kCreated, Change::kNone, std::move(ids));
  }
  // Unlike the record above, which goes out on success alone, a waiting page hears of failure too,
  // or it would go on waiting.
  TellWaitingPage(done ? BreakoutRoomsReport::Created : BreakoutRoomsReport::NotCreated);
}

// Draws on the same list as OnBreakoutRoomsCreated, so whichever result comes first takes the ids
// and the other finds none.
void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsAdded(bool done) {
  ModuleLock::Hold hold;
  std::vector<Text> ids = std::exchange(mCreatedIds, {});
  if (done) TellRooms(Change::kUpdated, Change::kAdded, std::move(ids));
  TellWaitingPage(done ? BreakoutRoomsReport::Added : BreakoutRoomsReport::NotAdded);
}

// The list is emptied on failure as well. No waiting page is told of deletions.
void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsDeleted(bool done) {
  ModuleLock::Hold hold;
  std::vector<Text> ids = std::exchange(mDeletedIds, {});
  if (done) TellRooms(Change::kUpdated, Change::kDeleted, std::move(ids));
}

void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsConfigured(bool done) {
  ModuleLock::Hold hold;
  if (done) TellRooms(Change::kConfigured, Change::kNone, {});
}

// A new name that a waiting page asked for is part of its answer, not news.
void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomInfoChanged(const NewBreakoutRoom& room,
                                                                   const std::vector<uint32_t>& changes) {
  constexpr uint32_t kName = 0;
  ModuleLock::Hold hold;
  // The list may hold several kinds of change: {2, 0} goes on because 0 is in it, {2} ends here.
  if (!GetConfServiceHelper() || std::ranges::find(changes, kName) == changes.end()) return;
  // The page is asked first, since its answer decides whether the record goes out at all.
  if (!TellWaitingPage(BreakoutRoomsReport::Renamed))
    TellRooms(Change::kUpdated, Change::kRenamed, {Kor::UIntToString(room.id)});
}

void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomUsersChanged(const std::vector<qx::new_bo::UserChanges>& changes) {
  using State = BreakoutUserState;
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper()) return;
  for (const qx::new_bo::UserChanges& change : changes) {
    for (const NewBreakoutUser& user : change.gone)
      if (user.state != State::kOut) EmitBreakoutRoomUserChange(Change::kLeft, user);
    for (const NewBreakoutUser& user : change.came) {
      // Someone who comes in state kEntering is told as joined at once, someone who comes in state
      // kOut as assigned.
      const bool joins = user.state == State::kEntering || user.state == State::kIn;
      EmitBreakoutRoomUserChange(joins ? Change::kJoined : Change::kAssigned, user);
    }
    for (const NewBreakoutUser& user : change.changed) {
      // Without the flag a changed person is passed over. With it, kIn tells of joining and kOut
      // or kLeaving of leaving; kEntering tells nothing here.
      if (user.flag && user.state == State::kIn) EmitBreakoutRoomUserChange(Change::kJoined, user);
      if (user.flag && (user.state == State::kOut || user.state == State::kLeaving))
        EmitBreakoutRoomUserChange(Change::kLeft, user);
    }
  }
}

void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsReady() { CallHelper(&Helper::SetBoReady); }

void VexaMeetingBridgeBOEventSinkHandle::OnBreakoutRoomsStatusChanged(uint32_t oldStatus, uint32_t newStatus) {
  ModuleLock::Hold hold;
  // A repeated status would otherwise announce the same opening or closing again. Of the real
  // changes, those to a status other than open or closed tell nothing.
  if (oldStatus == newStatus) return;
  if (newStatus == BreakoutRoomsState::kOpen) TellRooms(Change::kOpened, Change::kNone, {});
  if (newStatus == BreakoutRoomsState::kClosed) TellRooms(Change::kClosed, Change::kNone, {});
}

}  // namespace quol_apps
