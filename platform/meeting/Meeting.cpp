/*
 * Keeps a made-up conference in memory and lets other code find it through message queue modules
 * and the lookups at the end. One locked MeetingState holds a room for each place, and Start fills
 * it before people are added, moved or removed. Those changes are made under the state's lock; the
 * matching events are raised after it is given back, through Answer, to sinks held by a place's
 * bridge or by TheSinks. Start must come first, because it replaces the whole state and makes "me"
 * person 1.
 */
#include "platform/meeting/Meeting.h"

#include <dlfcn.h>

#include <atomic>
#include <utility>

#include "platform/MeetingStates.h"
#include "platform/MessageQueue.h"
#include "platform/meeting/MeetingObjects.h"

namespace platform {
namespace meeting {

// The three holders below are allocated once and never deleted, so code that still runs while the
// process exits doesn't meet a destroyed lock or list.
Locked<MeetingState>& State() {
  Enter("Meeting");
  static auto* state = new Locked<MeetingState>;
  return *state;
}

BridgeSinks& TheSinks() {
  static auto* sinks = new BridgeSinks;
  return *sinks;
}

Locked<Bridges>& TheBridges() {
  static auto* bridges = new Locked<Bridges>;
  return *bridges;
}

bool IsMissing(MeetingObject object) { return State().Lock()->missing.count(object) != 0; }

bool IsRefused(uint32_t id) {
  auto state = State().Lock();
  return state->refuses || state->refusedIds.count(id);
}

// The classic breakout room has no type of its own and counts as the main meeting, as does the
// waiting room. Only the green room and the new rooms run beside it.
uint32_t InstTypeOf(MeetingPlace place) {
  return place == MeetingPlace::GreenRoom ? kConfInstGreenRoom
         : place == MeetingPlace::NewRoom ? kConfInstNewBreakoutRoom
                                          : kConfInstMain;
}

// User ids count up from 100 << 10. A person's own differ in the low ten bits, by room.
int PersonOfUser(uint32_t userId) {
  // UserId backwards: 103424 to 104447 shifted right by ten give 101, so person 1. Anything
  // outside 1 to 99999 answers 0, which also turns away ids of the other ranges: a node id from
  // 0x40000000 up gives at least 1048476.
  const int person = static_cast<int>(userId >> 10) - 100;
  return person > 0 && person < 100000 ? person : 0;
}

namespace {

// A module of the meeting process that serves one interface.
class HostModule final : public Kor::IKorMessageQueueClient {
 public:
  HostModule(const char* name, const char* interface, MeetingObject object, void* target)
      : mName(name), mInterface(interface), mObject(object), mTarget(target) {}

  void AsyncMessageReceived(const char*, Kor::KorMQ_Msg*) override {}
  int SyncMessageReceived(const char*, Kor::KorMQ_Msg*) override { return 0; }
  const char* GetModuleName() override { return mName; }
  // The pointer travels as void*, so the caller must cast it back to exactly the interface type
  // that went in. A null or different name gets nullptr, and Given is handed the object's kind
  // along with the pointer.
  void* QueryInterface(const char* name) override {
    return name && Text(mInterface) == name ? Given(mObject, mTarget) : nullptr;
  }

 private:
  const char* mName;
  const char* mInterface;
  MeetingObject mObject;
  void* mTarget;
};

constexpr int kBridgeModule = 2;  // its place among the modules

// Built at the first call and kept for good, since the service is handed bare pointers to these
// modules. The index isn't checked and must be 0 to 2; kBridgeModule has to match the last entry's
// place.
HostModule* Modules(int index) {
  static HostModule* const modules = new HostModule[3]{
      {"com.quolus.module.ConfApp", "quolus.class.IKorConfMgrAPI", MeetingObject::Manager, Manager()},
      {"com.quolus.module.QxConfUniversalUi", "quolus.class.IQxConfUniversalUi", MeetingObject::UniversalUi, UniversalUi()},
      {"com.quolus.module.qxmeeting.bridge", "QXMeetingBridgeExportInterface_Class_ID", MeetingObject::BridgeExport,
       BridgeExport()}};
  return &modules[index];
}

// Adding goes by pointer, removing by name. Without a message queue service nothing happens.
void SetModule(int index, bool present) {
  KorMQService* service = KorMQ_GetService();
  if (!service) return;
  if (present)
    service->AddModule(Modules(index));
  else
    service->RemoveModule(Modules(index)->GetModuleName());
}

std::atomic<int> g_bridgeUsers = 0;
// File name only, without a folder. While it is empty, the loader falls back to the default name.
Locked<Text> g_bridgeLibrary;

// End goes first, as it takes the modules away and drops the bridges before the state is replaced.
// It locks the state itself, so the lock is taken anew for the next step. The shared sinks go
// under the delivery lock, like the bridges in End.
const OnReset g_reset([] {
  Meeting::End();
  *State().Lock() = MeetingState();
  {
    std::lock_guard hold(DeliveryLock());
    TheSinks() = {};
  }
  *g_bridgeLibrary.Lock() = {};
});

// Makes a person's record for one room. Only the ids change with the place; participantUUID stays
// the same everywhere and is what ties the records of one person together. PutPerson sets the
// breakout flag again where it applies.
ConfUser AsKnownIn(MeetingPlace place, int person, ConfUser user) {
  user.userId = Meeting::UserId(person, place);
  user.nodeId = Meeting::NodeId(person, place);
  user.inNewBreakoutRoom = false;
  return user;
}

// Takes out older entries from both lists first, so that a person is never listed twice or as
// present and gone at once. AddPerson's numbering counts both lists and relies on this. Somebody
// who enters again moves to the end.
void Enter(MeetingRoom& room, const ConfUser& user) {
  std::erase_if(room.users, [&](const ConfUser& other) { return other.userId == user.userId; });
  std::erase_if(room.left, [&](const ConfUser& other) { return other.userId == user.userId; });
  room.users.push_back(user);
}

// Does nothing if the person isn't in the room, so callers may go through all rooms without asking
// first. The entry is copied to the left list before the erase makes the iterator invalid.
void Leave(MeetingRoom& room, const Text& participantUUID) {
  auto found = std::ranges::find(room.users, participantUUID, &ConfUser::participantUUID);
  if (found == room.users.end()) return;
  room.left.push_back(*found);
  room.users.erase(found);
}

bool IsBeside(MeetingPlace room) { return room == MeetingPlace::GreenRoom || room == MeetingPlace::NewRoom; }

const char* RoleOf(const ConfUser& user) { return user.isHost ? "host" : user.isCoHost ? "coHost" : "attendee"; }

// The list is built at once and copied into the event, so a later change to the person doesn't
// alter what is told.
void TellChange(const ConfUser& user, bool joined) {
  const std::vector<ConfParticipantChange> changes{
      {user.userId, user.participantUUID, user.screenName, joined ? 1u : 0u, RoleOf(user)}};
  Meeting::RaiseApp([=](QX_MEETING_BRIDGE::IVexasEventSink& sink) { sink.OnParticipantChange(changes); });
}

void TellWaitingRoom(const ConfUser& user, uint32_t action) {
  const std::vector<ConfUserListChange> changes{{user.userId, action, user.participantUUID}};
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserListChange(IKorConfUIAPI::kWaitingRoomList, changes); });
}

// What the bridge's object of a place was given hears of it, as long as there is one.
template <class Sink>
void RaiseAt(MeetingPlace place, Sinks<Sink> BridgeInst::*sinks, std::function<void(Sink&)> event) {
  // The bridge is looked up when the event is delivered, not when it is raised, so one that has
  // gone by then hears nothing. The shared pointer keeps the bridge alive during the call.
  Answer([=] {
    if (const std::shared_ptr<BridgeInst> bridge = BridgeOf(place)) ((*bridge).*sinks).Call(event);
  });
}

// The waiting room is left out because it has no room of its own: who waits there is an entry of
// the main room with inWaitingRoom set.
constexpr MeetingPlace kRooms[] = {MeetingPlace::Main, MeetingPlace::GreenRoom, MeetingPlace::ClassicRoom,
                                   MeetingPlace::NewRoom, MeetingPlace::EveryRoom};

// An ordinary meeting of somebody who is signed in, with every feature on.
void Furnish(MeetingState& state) {
  // Both tables are indexed by the number of the place and must keep the order of MeetingPlace.
  // Index 1, for example, gives "green" and kGreenRoom, and so "uuid-of-green" and
  // "token-of-green".
  static constexpr const char* kNames[] = {"main", "green", "classic", "new", "every"};
  static constexpr uint32_t kKinds[] = {0, MeetingInfo::kGreenRoom, MeetingInfo::kClassicBreakoutRoom,
                                        MeetingInfo::kNewBreakoutRoom, 0};
  for (MeetingPlace place : kRooms) {
    const int index = static_cast<int>(place);
    const Text name = kNames[index];
    const bool isBreakout = place == MeetingPlace::ClassicRoom || place == MeetingPlace::NewRoom;
    MeetingRoom& room = state[place];
    // Person 1 is me in every room, with a different user id in each.
    room.myUserId = Meeting::UserId(1, place);
    room.userRecord = quol_apps::EmptyUserRecord();

    MeetingItemInfo& item = room.item;
    item.isBreakoutRoom = isBreakout;
    if (isBreakout) item.breakoutRoomId = "{room-" + name + "}";
    item.showsJoinUrl = item.hasWaitingRoom = item.webinarReactions = item.meetingReactions = item.feedback = item.chat =
        true;
    item.canToggleMyVideo = item.computerSound = item.virtualBackground = item.imageBackground = item.videoBackground = true;
    item.addBackground = item.deleteBackground = item.videoFilter = item.breakoutJsApi = item.meetingQuery = true;

    room.details.joinUrl = "https://meet.example.com/j/" + name;
    room.details.apiSwitches = MeetingDetailsInfo::kLayersApis;
    room.details.chatChannelIds[0] = "channel-" + name;
    room.details.chatChannelIds[1] = "second-channel-" + name;
    room.details.apiDomain = "api.example.com";
    room.inst.canControlSummary = room.inst.canControlQuestion = true;
    room.status.isHost = room.status.hasHostPrivilege = true;

    MeetingInfo& info = room.info;
    info.number = 1234567890;
    info.topic = "Topic of " + name;
    info.uuid = "uuid-of-main";  // the whole meeting's; mainUUID is the room's own
    info.mainUUID = "uuid-of-" + name;
    info.loginAccountId = Meeting::AccountId(1);
    info.userMeetingToken = "token-of-" + name;
    info.kind = kKinds[index];
    info.confStatus = ConfStatus::kInMeeting;
    info.joinUrlAvailable = info.hasAuthFlag = info.stateFlag = info.emailQueryEnabled = true;
    info.hostPresence = info.hostAcceptsApproval = 1;
    room.identity.isOriginalHost = room.identity.hasAuthFlag = true;
    room.identity.stateCode = 0;

    room.chat = {"session-of-" + name, 1, 1};
    room.waitingRoom = {true, false, false};
    room.recording.canControlCloud = true;
    room.render = {1280, 720, 1, false, 0};
    room.cameras = {{"camera-1", "Camera One"}, {"camera-2", "Camera Two"}};
    room.media.cameraId = "camera-1";
    room.media.microphones = {{"mic-1", "Microphone One", {}, 1, 0}, {"mic-2", "Microphone Two", {}, 0, 0}};
    room.media.speakers = {{"speaker-1", "Speaker One", {}, 1, 0}, {"speaker-2", "Speaker Two", {}, 0, 0}};
    room.media.volumes[1] = 128.0f;

    MeetingAppInfo& app = room.app;
    app.userMeetingToken = app.envReady = app.videoFilters = app.indicators = app.maySetIndicators = app.collaboration =
        true;
    app.mayStartCollaboration = app.mayEndCollaboration = app.lvsx = true;
    app.state = 0;
    app.lvsxAccessState = 1;
  }
  state.ownerAccountId = Meeting::AccountId(1);
  state.startTime = Kor::Time::Now().ToMicroseconds();
  state.emojis = {"\U0001F44D", "\U0001F389"};
  state.emojiConfiguration = R"({"skinTone":1})";
}

}  // namespace
}  // namespace meeting

using namespace meeting;

// Somebody in the waiting room gets the main room, as there is no room for that place.
MeetingRoom& MeetingState::Here() { return (*this)[place == MeetingPlace::WaitingRoom ? MeetingPlace::Main : place]; }

// The fresh state also drops the missing objects and the channel to the main client, so
// SetAvailable and ConnectToMainClient belong after this call. The lock is released before
// AddPerson, which takes it itself. With all lists empty the first person gets number 0 + 0 + 0 +
// 1 = 1, which is what makes "Me" me. The modules come last, so that nobody finds a half-furnished
// meeting through them.
void Meeting::Start() {
  {
    auto state = State().Lock();
    *state = MeetingState();
    Furnish(*state);
  }
  for (MeetingPlace place : {MeetingPlace::Main, MeetingPlace::GreenRoom, MeetingPlace::NewRoom})
    (*TheBridges().Lock())[place] = std::make_shared<BridgeInst>();
  AddPerson("Me");
  ChangePerson(1, [](ConfUser& me) { me.isHost = true; });
  SetModule(0, true);
  SetModule(1, true);
}

// Withdraws the modules first, so that the meeting can't be found there any more, then the
// bridges, then the people and the meeting's details. The rest of the state, such as the left
// lists, stays until Start or a reset replaces it.
void Meeting::End() {
  SetModule(0, false);
  SetModule(1, false);
  {
    std::lock_guard hold(DeliveryLock());  // no event is on its way to a sink that goes now
    TheBridges().Lock()->clear();
  }
  auto state = State().Lock();
  for (MeetingRoom& room : state->rooms) {
    room.users.clear();
    room.info = {};
    room.identity = {};
  }
}

// The state stays locked as long as the returned access lives, so keep it short.
Locked<MeetingState>::Access Meeting::Lock() { return State().Lock(); }

void Meeting::SetAvailable(MeetingObject object, bool available) {
  if (available)
    State().Lock()->missing.erase(object);
  else
    State().Lock()->missing.insert(object);
}

void Meeting::SetBridgeLibrary(const Text& fileName) { *g_bridgeLibrary.Lock() = fileName; }

// The channel must not be null. Its messages go to the app sinks directly from the receiver, not
// through Answer like the raised events.
void Meeting::ConnectToMainClient(std::shared_ptr<ProcessChannel> channel) {
  State().Lock()->toPt = channel;
  channel->SetReceiver([](int32_t type, const Text& text) {
    TheSinks().app.Call([&](QX_MEETING_BRIDGE::IVexasEventSink& sink) { sink.OnMessageFromPt(type, text); });
  });
}

int Meeting::AddPerson(const Text& name, MeetingPlace place) {
  int person;
  {
    auto state = State().Lock();
    MeetingRoom& everyone = (*state)[MeetingPlace::EveryRoom];
    // People and attendees share one row of numbers, and those who left still count, so no number
    // is given twice. With me and one person who left, the lists hold 1 + 1, and the next is 3.
    person =
        static_cast<int>(everyone.users.size() + everyone.left.size() + (*state)[MeetingPlace::Main].attendees.size()) + 1;
    ConfUser user;
    user.participantUUID = ParticipantUUID(person);
    user.screenName = name;
    user.accountUserId = AccountId(person);
    user.jid = user.accountUserId + "@chat.example.com";
    user.avatarPath = "/avatars/" + user.accountUserId;
    user.avatarUrl = "https://img.example.com/" + user.accountUserId;
    user.email = user.accountUserId + "@example.com";
    user.audio.type = 0;
    // The record in EveryRoom has to exist before MovePerson, because PutPerson copies from it and
    // gives up without it.
    Enter(everyone, AsKnownIn(MeetingPlace::EveryRoom, person, user));
    state->encryptedEmails[ConfUserId(person)] = EncryptedEmail(person);
  }
  MovePerson(person, place);
  return person;
}

// The event needs the ids of the main meeting, so the record is taken from the main room's left
// list after the person has left. It is found there too if the person had gone to a classic
// breakout room before. For an unknown number the record stays empty and nothing is told.
void Meeting::RemovePerson(int person) {
  ConfUser user;
  {
    auto state = State().Lock();
    for (MeetingPlace place : kRooms) Leave((*state)[place], ParticipantUUID(person));
    for (const ConfUser& left : (*state)[MeetingPlace::Main].left)
      if (left.participantUUID == ParticipantUUID(person)) user = left;
  }
  if (user) TellChange(user, false);
}

// Does the move itself: changes the rooms and my place under one lock, then raises the events from
// copies. Somebody who isn't in EveryRoom, such as an attendee or a removed person, is left alone.
static void PutPerson(int person, MeetingPlace place) {
  const Text uuid = Meeting::ParticipantUUID(person);
  const bool isMe = person == 1;
  MeetingPlace before = MeetingPlace::EveryRoom;
  ConfUser user;
  bool wasWaiting = false;
  {
    auto state = State().Lock();
    MeetingRoom& everyone = (*state)[MeetingPlace::EveryRoom];
    auto known = std::ranges::find(everyone.users, uuid, &ConfUser::participantUUID);
    if (known == everyone.users.end()) return;

    // Beside the green room and a breakout room of the new kind, the main meeting goes on with everybody.
    ConfUser inMain = AsKnownIn(MeetingPlace::Main, person, *known);
    // Must be read before Enter replaces the main room's entry, or the leaving of the waiting room
    // would go untold.
    for (const ConfUser& old : (*state)[MeetingPlace::Main].users)
      if (old.participantUUID == uuid) wasWaiting = old.inWaitingRoom;
    inMain.inWaitingRoom = place == MeetingPlace::WaitingRoom;
    inMain.inNewBreakoutRoom = place == MeetingPlace::NewRoom;
    for (MeetingPlace other : {MeetingPlace::GreenRoom, MeetingPlace::ClassicRoom, MeetingPlace::NewRoom}) {
      if (other != place) Leave((*state)[other], uuid);
    }
    // A classic breakout room takes the person out of the main meeting; in any other place the
    // main room keeps an entry, with flags that say where the person is.
    if (place == MeetingPlace::ClassicRoom)
      Leave((*state)[MeetingPlace::Main], uuid);
    else
      Enter((*state)[MeetingPlace::Main], inMain);
    if (place != MeetingPlace::Main && place != MeetingPlace::WaitingRoom)
      Enter((*state)[place], AsKnownIn(place, person, *known));
    if (isMe) before = std::exchange(state->place, place);
    user = inMain;
  }

  TellChange(user, true);
  if (place == MeetingPlace::WaitingRoom)
    TellWaitingRoom(user, ConfUserListChange::kJoined);
  else if (wasWaiting)
    TellWaitingRoom(user, ConfUserListChange::kLeft);

  using Flow = QX_MEETING_BRIDGE::IQXBConfFlowEventSink;
  // Flow events are about me alone, and only when the place really changed. From the green room to
  // a new breakout room they are kLeft and kSwitched with type 4, then kJoined and kSwitched with
  // type 5. Main, waiting and classic rooms raise none.
  if (!isMe || before == place) return;
  if (IsBeside(before))
    for (uint32_t status : {Flow::kLeft, Flow::kSwitched}) Meeting::RaiseFlow(status, InstTypeOf(before));
  if (IsBeside(place))
    for (uint32_t status : {Flow::kJoined, Flow::kSwitched}) Meeting::RaiseFlow(status, InstTypeOf(place));
}

// Only my own way out of the green room or a new breakout room takes two steps. The move is then
// posted, so the state may still show the old place when this returns.
void Meeting::MovePerson(int person, MeetingPlace place) {
  using Flow = QX_MEETING_BRIDGE::IQXBConfFlowEventSink;
  const MeetingPlace from = State().Lock()->place;
  if (person != 1 || from == place || !IsBeside(from)) return PutPerson(person, place);
  // The rooms beside the meeting are told while I am still there.
  RaiseFlow(Flow::kLeaving, InstTypeOf(from));
  Post([=] { PutPerson(person, place); });
}

// Runs `change` on the person's entry in every room, EveryRoom included, so that the change
// survives later moves, which copy from there. It is called several times with the state locked,
// should leave the ids alone as they differ by room, and raises no event.
void Meeting::ChangePerson(int person, const std::function<void(ConfUser&)>& change) {
  auto state = State().Lock();
  for (MeetingRoom& room : state->rooms)
    for (ConfUser& user : room.users)
      if (user.participantUUID == ParticipantUUID(person)) change(user);
}

// Attendees are kept in a list of the main room only, not among the users, so MovePerson and
// ChangePerson don't reach them.
int Meeting::AddAttendee(const Text& name) {
  auto state = State().Lock();
  MeetingRoom& main = (*state)[MeetingPlace::Main];
  const MeetingRoom& everyone = (*state)[MeetingPlace::EveryRoom];
  const int person = static_cast<int>(everyone.users.size() + everyone.left.size() + main.attendees.size()) + 1;
  main.attendees.push_back(
      {NodeId(person), "identity-" + AccountId(person), ParticipantUUID(person), name, 0, false, false});
  return person;
}

// Person 2 gets 102 << 10 = 104448 plus the place's number and 1. PersonOfUser reads the person
// back from the upper bits.
uint32_t Meeting::UserId(int person, MeetingPlace place) {
  return (100u + static_cast<uint32_t>(person)) << 10 | (static_cast<uint32_t>(place) + 1);
}
// Eight ids for each person, one for each place, so a place's number must stay below 8. Person 2
// starts at 0x40000010.
uint32_t Meeting::NodeId(int person, MeetingPlace place) {
  return 0x40000000u + static_cast<uint32_t>(person) * 8 + static_cast<uint32_t>(place);
}
uint32_t Meeting::ShareSourceId(int person) { return 0x20000000u + static_cast<uint32_t>(person); }
Text Meeting::ParticipantUUID(int person) { return "{participant-" + std::to_string(person) + "}"; }
Text Meeting::AccountId(int person) { return "account-" + std::to_string(person); }
Text Meeting::EncryptedEmail(int person) { return "encrypted-" + std::to_string(person); }
Text Meeting::ConfUserId(int person) { return "ConfUser-" + std::to_string(person); }

void Meeting::RaiseUI(std::function<void(IKorConfUIAPI&)> event) {
  RaiseAt(MeetingPlace::Main, &BridgeInst::ui, std::move(event));
}
void Meeting::RaiseQA(std::function<void(IQuolQAUI&)> event) {
  RaiseAt(MeetingPlace::Main, &BridgeInst::qa, std::move(event));
}
// The sink type is spelled out because it can't be deduced from a lambda.
void Meeting::RaiseLanguages() {
  RaiseAt<IKorInterpretationSink>(MeetingPlace::Main, &BridgeInst::interpretation,
                                  [](IKorInterpretationSink& sink) { sink.OnMeetingLanguagesChange(); });
}
// These sinks, like those for the app and the flow, belong to no bridge: End leaves them, and only
// a reset clears them.
void Meeting::RaiseRooms(std::function<void(qx::new_bo::IBOControlSink&)> event) {
  Answer([event = std::move(event)] { TheSinks().rooms.Call(event); });
}
void Meeting::RaiseApp(std::function<void(QX_MEETING_BRIDGE::IVexasEventSink&)> event) {
  Answer([event = std::move(event)] { TheSinks().app.Call(event); });
}
void Meeting::RaiseShare(std::function<void(QX_MEETING_BRIDGE::IQXBMultiShareEventSink&)> event, MeetingPlace from) {
  RaiseAt(from, &BridgeInst::share, std::move(event));
}
void Meeting::RaiseFlow(uint32_t status, uint32_t instType) {
  Answer([=] {
    TheSinks().flow.Call(
        [=](QX_MEETING_BRIDGE::IQXBConfFlowEventSink& sink) { sink.OnConfFlowStatusChanged(status, instType); });
  });
}

// The bridge's module comes and goes with these two calls, while the other two modules follow
// Start and End. Both arguments are ignored.
int Meeting::InitBridge(int, int) {
  SetModule(kBridgeModule, true);
  ++g_bridgeUsers;
  return 0;
}
int Meeting::TermBridge(int, int) {
  SetModule(kBridgeModule, false);
  --g_bridgeUsers;
  return 0;
}
int Meeting::BridgeUsers() { return g_bridgeUsers; }

// In a classic breakout room this is that room's meeting, while the lookup by type below answers
// kConfInstMain with the main one.
IMeeting* Meeting::GetActiveMeeting() {
  auto state = State().Lock();
  const MeetingPlace place = state->place == MeetingPlace::WaitingRoom ? MeetingPlace::Main : state->place;
  return state->missing.count(MeetingObject::ActiveMeeting) ? nullptr : MeetingOf(place);
}

IMeeting* Meeting::GetMeetingByConfInstType(uint32_t type) {
  auto state = State().Lock();
  if (state->missing.count(MeetingObject::MeetingByType)) return nullptr;
  for (MeetingPlace place : {MeetingPlace::Main, MeetingPlace::GreenRoom, MeetingPlace::NewRoom})
    if (InstTypeOf(place) == type && (place == MeetingPlace::Main || state->place == place)) return MeetingOf(place);
  return nullptr;
}

IBusinessHelper* Meeting::GetGlobalBusinessHelper() { return Given(MeetingObject::BusinessHelper, BusinessHelper()); }

}  // namespace platform

namespace Kor {

// The library lies beside this one.
void* LoadQXMeetingBridgeModule() {
  if (!platform::IsAvailable(platform::Service::MeetingBridge)) return nullptr;
  const Text name = platform::meeting::g_bridgeLibrary.Copy();
  Dl_info self;
  // Finds the file that holds this very function, so the folder doesn't depend on the working
  // directory.
  if (!dladdr(reinterpret_cast<void*>(&LoadQXMeetingBridgeModule), &self)) return nullptr;
  const std::string path = self.dli_fname;
  // Keeps the slash: "/opt/app/lib.so" gives "/opt/app/". Without a slash rfind gives npos, npos +
  // 1 is 0, and the folder is empty, so dlopen searches its usual paths.
  const std::string folder = path.substr(0, path.rfind('/') + 1);
  // RTLD_NOW resolves all functions at once, so an unresolved one shows here as a null result and
  // not at a later call. RTLD_LOCAL keeps the library's symbols from serving others loaded after
  // it.
  return dlopen((folder + (name.IsEmpty() ? "libqxmeetingbridge.so" : name.c_str())).c_str(), RTLD_NOW | RTLD_LOCAL);
}

void UnLoadQXMeetingBridgeModule() {}  // a loaded library stays, as other modules use it too

}  // namespace Kor
