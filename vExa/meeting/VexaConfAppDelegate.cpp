// How the delegate reaches the meeting, and which of its rooms answers.
#include "vExa/meeting/VexaConfAppDelegate.h"

#include "platform/HostContext.h"
#include "platform/MessageQueue.h"
#include "vExa/core/Log.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace quol_apps {

// Finds the host's objects that the delegate's answers come from, and the user that a key means.
// Two routes start here: the conference manager leads to the current instance, the rooms beside it
// and the classic breakout controller, while the meeting bridge leads to the active meeting and
// the global business helper. Next carries a missing object on as none, so the chains need no
// checks between their links. The green room and new breakout room states pick the instance that
// answers for video, audio and the meeting item. The user lookups go from list to list, because a
// person's id can differ between instances while the participant UUID links them.
HostPtr<IKorConfMgrAPI> VexaConfAppDelegate::GetConfMgrAPI() {
  // The guard lives until the function returns, so it has to stand before the first call into the
  // host to span them all.
  ModuleLock::Release away;
  KorMQService* service = KorMQ_GetService();
  if (!service) return nullptr;
  Kor::IKorMessageQueueClient* module = service->GetModule("com.quolus.module.ConfApp");
  // QueryInterface gives an untyped pointer, so the interface name here and the type in the cast
  // below have to change together.
  void* manager = module ? module->QueryInterface("quolus.class.IKorConfMgrAPI") : nullptr;
  // The main client has none. A page that has come from the meeting makes it ask all the same.
  if (!manager && Kor::GetProcessType() != Kor::kMainClientProcess)
    Log(kLogFailure, "GetConfMgrAPI") << "failed to get " << (module ? "IKorConfMgrAPI" : "IKorMessageQueueClient");
  return static_cast<IKorConfMgrAPI*>(manager);
}

// The result is the pinning object of the meeting's window, not the window interface that the
// lookup finds.
HostPtr<IPinning> VexaConfAppDelegate::GetConfUniversalUi() {
  ModuleLock::Release away;
  HostPtr ui =
      FindHostInterface<IQxConfUniversalUi>("com.quolus.module.QxConfUniversalUi", "quolus.class.IQxConfUniversalUi");
  return Next(ui, &IQxConfUniversalUi::Pinning);
}

HostPtr<IMeeting> VexaConfAppDelegate::GetActiveMeeting() { return VexaMeetingBridgeMgr::GetInstance().GetActiveMeeting(); }

HostPtr<IMeeting> VexaConfAppDelegate::GetMeetingByConfInstType(uint32_t instType) {
  return VexaMeetingBridgeMgr::GetInstance().GetMeetingByConfInstType(instType);
}

HostPtr<IBusinessHelper> VexaConfAppDelegate::GetGlobalBusinessHelper() {
  return VexaMeetingBridgeMgr::GetInstance().GetGlobalBusinessHelper();
}

HostPtr<IConfInst> VexaConfAppDelegate::GetCurrentConfInst() { return Next(GetConfMgrAPI(), &IKorConfMgrAPI::CurrentInst); }

HostPtr<IConfInst> VexaConfAppDelegate::GetGreenRoomConfInst() {
  return Next(Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances), &ISecondaryInstances::GreenRoom);
}

HostPtr<IConfInst> VexaConfAppDelegate::GetNewBOConfInst() {
  HostPtr rooms = Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances);
  return Next(Next(rooms, &ISecondaryInstances::NewBreakoutEntry), &INewBreakoutEntry::RoomInst);
}

// `first` matters only while both room states hold: with GreenRoom the green room answers, with
// NewBreakoutRoom the breakout room does. In one room alone, that room answers either way. If the
// room's instance is missing the result is none; the current instance does not step in.
HostPtr<IConfInst> VexaConfAppDelegate::GetSelectedConfInst(FirstAsked first) {
  if (first == FirstAsked::GreenRoom && IsInGreenRoom()) return GetGreenRoomConfInst();
  if (IsInNewBreakoutRoom()) return GetNewBOConfInst();
  return IsInGreenRoom() ? GetGreenRoomConfInst() : GetCurrentConfInst();
}

HostPtr<IMeetingItem> VexaConfAppDelegate::GetSelectedMeetingItem() {
  return Next(GetSelectedConfInst(FirstAsked::NewBreakoutRoom), &IConfInst::Item);
}

// Never the green room's: who is there sends through the main meeting.
HostPtr<IConfAppComponent> VexaConfAppDelegate::GetSelectedAppComponent() {
  // While both room states hold, this picks the breakout room, since the green room is not asked
  // about at all.
  return Next(IsInNewBreakoutRoom() ? GetNewBOConfInst() : GetCurrentConfInst(), &IConfInst::App);
}

HostPtr<IConfVideo> VexaConfAppDelegate::GetSelectedVideoObject() {
  return Next(GetSelectedConfInst(FirstAsked::GreenRoom), &IConfInst::Video);
}

HostPtr<IConfAudio> VexaConfAppDelegate::GetSelectedAudioObject() {
  return Next(GetSelectedConfInst(FirstAsked::GreenRoom), &IConfInst::Audio);
}

HostPtr<IRendering> VexaConfAppDelegate::GetRenderingObject() {
  return Next(GetSelectedVideoObject(), &IConfVideo::Rendering);
}

HostPtr<IMeetingItem> VexaConfAppDelegate::GetCurrentMeetingItem() { return Next(GetCurrentConfInst(), &IConfInst::Item); }

HostPtr<IConfUserList> VexaConfAppDelegate::GetCurrentUsers() { return Next(GetCurrentConfInst(), &IConfInst::Users); }

HostPtr<IConfLocalStatus> VexaConfAppDelegate::GetMyConfStatus() { return Next(GetCurrentConfInst(), &IConfInst::Status); }

HostPtr<IMeetingInfo> VexaConfAppDelegate::GetMeetingInfo() { return Next(GetActiveMeeting(), &IMeeting::Info); }

HostPtr<IMeetingApp> VexaConfAppDelegate::GetMeetingApp() { return Next(GetActiveMeeting(), &IMeeting::AppService); }

HostPtr<IConfUserList> VexaConfAppDelegate::GetBreakoutUsers() {
  return Next(GetBreakoutController(), &IBreakoutController::AllUsers);
}

// Reads the current instance even while a side room is selected; if a link of the chain is
// missing, the record comes back with neutral values.
MeetingDetailsInfo VexaConfAppDelegate::CurrentDetails() {
  return Next(GetCurrentMeetingItem(), &IMeetingItem::Details).Call(&IMeetingDetails::ReadDetails);
}

MeetingIdentity VexaConfAppDelegate::Identity() {
  return Next(GetActiveMeeting(), &IMeeting::Identity).Call(&IMeetingIdentity::ReadIdentity);
}

MeetingShareInfo VexaConfAppDelegate::Share() {
  return Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::ReadShare);
}

bool VexaConfAppDelegate::ImWebinarAttendee() { return GetCurrentConfInst().Call(&IConfInst::ReadInst).imWebinarAttendee; }

ConfUser VexaConfAppDelegate::GetMyUserInSelectedConfInst() {
  // Without a current instance there is no answer, even if a side room could give one.
  if (!GetCurrentConfInst()) return {};
  return Next(GetSelectedConfInst(FirstAsked::GreenRoom), &IConfInst::Users).Call(&IConfUserList::Me);
}

ConfUser VexaConfAppDelegate::GetCurrentUserById(uint32_t userId) {
  return GetCurrentUsers().Call(&IConfUserList::ById, userId);
}

// Looks in the selected instance first, then in the classic breakout rooms, then in the current
// instance. Outside a side room the selected instance is the current one, so a miss there searches
// its list twice.
ConfUser VexaConfAppDelegate::PickConfInstByUser(const UserKey& key) {
  if (key.participantUUID.IsEmpty() && !key.userId && !key.nodeId) return {};
  const bool inRoom = IsInGreenRoom() || IsInNewBreakoutRoom();
  HostPtr inst = GetSelectedConfInst(FirstAsked::GreenRoom);
  // In a side room whose instance is missing, the search ends here, so that a user of another list
  // is not taken for one of this room. Outside a room it goes on to the other lists.
  if (!inst && inRoom) return {};
  const ConfUser user = FindUserInList(Next(inst, &IConfInst::Users), key);
  return user ? user : FindUserInOtherLists(key);
}

// A part of the key that finds nobody gives way to the next. With an unknown UUID and userId 7 the
// answer is whoever has id 7; the parts are not checked against one another.
ConfUser VexaConfAppDelegate::FindUserInList(HostPtr<IConfUserList> users, const UserKey& key) {
  ConfUser user;
  if (!key.participantUUID.IsEmpty()) user = users.Call(&IConfUserList::ByUUID, key.participantUUID);
  if (!user && key.userId) user = users.Call(&IConfUserList::ById, key.userId);
  if (!user && key.nodeId) user = users.Call(&IConfUserList::ByNodeId, key.nodeId);
  return user;
}

// Asks the classic rooms before the current instance, the reverse of FindUserHereOrInRooms. The
// order decides when an id occurs in both lists.
ConfUser VexaConfAppDelegate::FindUserInOtherLists(const UserKey& key) {
  const ConfUser user = FindUserInList(GetBreakoutUsers(), key);
  return user ? user : FindUserInList(GetCurrentUsers(), key);
}

// The people of the current instance, then those of the classic breakout rooms.
ConfUser VexaConfAppDelegate::FindUserHereOrInRooms(const UserKey& key) {
  if (!GetCurrentConfInst()) return {};
  const ConfUser user = FindUserInList(GetCurrentUsers(), key);
  return user ? user : FindUserInList(GetBreakoutUsers(), key);
}

ConfUser VexaConfAppDelegate::FindUserInNewBO(uint32_t userId) {
  return userId && IsInNewBreakoutRoom() ? FindUserInSideRoom(GetNewBOConfInst(), userId) : ConfUser();
}

// In the room beside the main meeting that I am in, if any.
ConfUser VexaConfAppDelegate::FindUserBesideMain(uint32_t userId) {
  // An id of 0 falls through to FindUserInNewBO, which answers nobody. A miss in the green room
  // does not lead on to the breakout room.
  return userId && IsInGreenRoom() ? FindUserInSideRoom(GetGreenRoomConfInst(), userId) : FindUserInNewBO(userId);
}

// Such a room lists its people by ids of its own. Their rights are those in the main meeting.
ConfUser VexaConfAppDelegate::FindUserInMainList(uint32_t userId) {
  const ConfUser user = GetCurrentUserById(userId);
  // Suppose someone has id 5 in the side room and 12 in the main meeting. If the main list has no
  // 5, the room turns 5 into a UUID, and that UUID finds the entry with id 12. If the room does
  // not know the id either, the UUID is empty and nobody is found.
  return user ? user : FindUserInList(GetCurrentUsers(), {.participantUUID = FindUserBesideMain(userId).participantUUID});
}

// A user of a room beside the main meeting, by the id there or by the one in the main meeting.
ConfUser VexaConfAppDelegate::FindUserInSideRoom(HostPtr<IConfInst> room, uint32_t userId) {
  HostPtr users = Next(room, &IConfInst::Users);
  const ConfUser user = users.Call(&IConfUserList::ById, userId);
  // The way back from FindUserInMainList: a main meeting id becomes a UUID there, which is then
  // looked up among the room's own people.
  return user ? user : FindUserInList(users, {.participantUUID = GetCurrentUserById(userId).participantUUID});
}

ConfUser VexaConfAppDelegate::FindUserForWaitingRoom(const Text& participantUUID) {
  const ConfUser user = FindUserInList(GetCurrentUsers(), {.participantUUID = participantUUID});
  if (user || participantUUID.IsEmpty() || !IsInBreakoutRoom()) return user;
  return GetConfMgrAPI().Call(&IKorConfMgrAPI::MainUserByUUID, participantUUID);
}

HostPtr<IBreakoutController> VexaConfAppDelegate::GetBreakoutController() {
  return Next(GetConfMgrAPI(), &IKorConfMgrAPI::BreakoutController);
}

HostPtr<INewBreakoutData> VexaConfAppDelegate::GetNewBreakoutData() {
  // This check closes GetNewBreakoutRooms as well, which starts from here. GetNewBOConfInst goes
  // through the same entry without it.
  if (!IsNewBreakoutRoomEnabled()) return nullptr;
  HostPtr rooms = Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances);
  return Next(Next(rooms, &ISecondaryInstances::NewBreakoutEntry), &INewBreakoutEntry::RoomData);
}

HostPtr<INewBreakoutRooms> VexaConfAppDelegate::GetNewBreakoutRooms() {
  return Next(GetNewBreakoutData(), &INewBreakoutData::RoomManager);
}

HostPtr<IBreakoutService> VexaConfAppDelegate::GetBreakoutService() {
  return Next(GetGlobalBusinessHelper(), &IBusinessHelper::Breakout);
}

}  // namespace quol_apps
