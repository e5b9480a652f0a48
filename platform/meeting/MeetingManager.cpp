// The objects of the meeting that belong to no single room: its manager, the breakout rooms, the bridge.
#include "platform/meeting/MeetingObjects.h"

namespace platform::meeting {
namespace {

using RoomSink = qx::new_bo::IBOControlSink;

class Desk final : public IKorConfMgrAPI,
                   public ISecondaryInstances,
                   public INewBreakoutEntry,
                   public INewBreakoutData,
                   public INewBreakoutRooms,
                   public IBreakoutController,
                   public IReactions,
                   public IContentAccess,
                   public IQxConfUniversalUi,
                   public IPinning,
                   public IBusinessHelper,
                   public ICameraStatus,
                   public IBreakoutService,
                   public IBreakoutEditor,
                   public IBreakoutOperator,
                   public IRoomJoiner,
                   public IRoomLeaver,
                   public IAssignedRoomJoiner,
                   public IBridgeExport,
                   public IAppEventSource,
                   public IBOControlSource {
 public:
  // IKorConfMgrAPI
  IConfInst* CurrentInst() override {
    return Given(MeetingObject::CurrentInst,
                 InstOf(IsIn(MeetingPlace::ClassicRoom) ? MeetingPlace::ClassicRoom : MeetingPlace::Main));
  }
  ISecondaryInstances* SecondaryInstances() override {
    return Given<ISecondaryInstances>(MeetingObject::SecondaryInstances, this);
  }
  IBreakoutController* BreakoutController() override {
    return Given<IBreakoutController>(MeetingObject::BreakoutController, this);
  }
  IConfUserList* MainUsers() override { return Given(MeetingObject::MainUsers, UsersOf(MeetingPlace::Main)); }
  IReactions* Reactions() override { return Given<IReactions>(MeetingObject::Reactions, this); }
  IContentAccess* ContentAccess() override { return Given<IContentAccess>(MeetingObject::ContentAccess, this); }
  ConfUser MainUserByUUID(const Text& participantUUID) override {
    return UsersOf(MeetingPlace::Main)->ByUUID(participantUUID);
  }
  Text OwnerAccountId() override { return State().Lock()->ownerAccountId; }
  int64_t StartTime() override { return State().Lock()->startTime; }
  Text ManagerText() override { return {}; }
  uint32_t ImmersiveCutout() override { return State().Lock()->immersiveCutout; }
  bool PromptLogin(uint32_t) override { return Keep("PromptLogin"); }
  bool SendIpcToPt(int32_t type, const Text& json) override {
    if (IsRefused()) return false;
    std::shared_ptr<ProcessChannel> channel;
    {
      auto state = State().Lock();
      state->messagesToPt.emplace_back(type, json);
      channel = state->toPt;
    }
    return !channel || channel->Send(type, json);
  }
  bool SendPhotoMessage(const Text& json, uint32_t receiverId) override {
    if (IsRefused(receiverId)) return false;
    State().Lock()->peerMessages.push_back({receiverId, 0, {{"", json}}});
    return true;
  }
  bool NotifyImageDownloaded() override { return Keep("NotifyImageDownloaded"); }
  bool NotifyImageReady() override { return Keep("NotifyImageReady"); }

  // ISecondaryInstances, INewBreakoutEntry
  IConfInst* GreenRoom() override {
    return IsIn(MeetingPlace::GreenRoom) ? Given(MeetingObject::GreenRoom, InstOf(MeetingPlace::GreenRoom)) : nullptr;
  }
  INewBreakoutEntry* NewBreakoutEntry() override { return Given<INewBreakoutEntry>(MeetingObject::NewBreakoutEntry, this); }
  uint32_t SecondaryState() override { return State().Lock()->secondaryState; }
  IConfInst* RoomInst() override {
    return IsIn(MeetingPlace::NewRoom) ? Given(MeetingObject::NewBreakoutInst, InstOf(MeetingPlace::NewRoom)) : nullptr;
  }
  uint32_t RoomId() override { return State().Lock()->myNewRoomId; }
  INewBreakoutData* RoomData() override { return Given<INewBreakoutData>(MeetingObject::NewBreakoutData, this); }
  IConfUserList* EntryUsers() override { return UsersOf(MeetingPlace::Main); }

  // INewBreakoutData, INewBreakoutRooms
  INewBreakoutRooms* RoomManager() override { return Given<INewBreakoutRooms>(MeetingObject::NewBreakoutRooms, this); }
  bool RenameNewRoom(uint16_t id, const Text& name) override {
    NewBreakoutRoom renamed;
    const bool done = ChangeNewRoom(id, [&](NewBreakoutRoom& room) {
      room.name = name;
      room.hasDefaultName = false;
      renamed = room;
    });
    if (done) Meeting::RaiseRooms([renamed](RoomSink& sink) { sink.OnBreakoutRoomInfoChanged(renamed, {0}); });
    return done;
  }
  bool CanManageNewRooms() override { return State().Lock()->canManage; }
  std::vector<NewBreakoutRoom> NewRooms() override { return State().Lock()->newRooms; }
  uint32_t NewRoomsState() override { return RoomsState(); }
  NewBreakoutRights Rights() override {
    const bool can = State().Lock()->canList;
    return {can, can};
  }
  bool MoveToRoom(uint32_t userId, uint16_t roomId) override {
    const uint32_t state = AreOpen() ? BreakoutUserState::kIn : BreakoutUserState::kEntering;
    if (!MoveToMain(userId)) return false;
    const NewBreakoutUser user{userId, state, roomId, true};
    if (!ChangeNewRoom(roomId, [&](NewBreakoutRoom& room) { room.users.push_back(user); })) return false;
    Meeting::RaiseRooms([=](RoomSink& sink) { sink.OnBreakoutRoomUsersChanged({{{user}, {}, {}}}); });
    return true;
  }
  bool MoveToMain(uint32_t userId) override {
    if (IsRefused(userId) || !UsersOf(MeetingPlace::Main)->ById(userId)) return false;
    auto state = State().Lock();
    for (NewBreakoutRoom& room : state->newRooms)
      std::erase_if(room.users, [=](const NewBreakoutUser& user) { return user.userId == userId; });
    return true;
  }
  bool CreateRooms(const NewBreakoutCreation& creation) override {
    if (IsRefused()) return false;
    Answer([=] {
      std::vector<NewBreakoutRoom> created;
      {
        auto state = State().Lock();
        state->newRooms.clear();
        for (uint32_t number = 1; number <= creation.count; ++number)
          state->newRooms.push_back({state->nextNewRoomId++, {}, true, creation.namePattern, number, 0, {}});
        created = state->newRooms;
      }
      TheSinks().rooms.Call([&](RoomSink& sink) { sink.OnBreakoutRoomListChanging(created, {}); });
      TheSinks().rooms.Call([&](RoomSink& sink) { sink.OnBreakoutRoomsCreated(true); });
    });
    return true;
  }

  // IBreakoutController
  std::vector<ClassicBreakoutRoom> Rooms() override { return State().Lock()->classicRooms; }
  ClassicBreakoutRoom RoomById(const Text& id) override {
    auto state = State().Lock();
    auto found = std::ranges::find(state->classicRooms, id, &ClassicBreakoutRoom::id);
    return found == state->classicRooms.end() ? ClassicBreakoutRoom() : *found;
  }
  IConfUserList* AllUsers() override { return Given(MeetingObject::AllUsers, UsersOf(MeetingPlace::EveryRoom)); }
  uint32_t InRoomValue(const Text& participantUUID) override {
    for (const ClassicBreakoutRoom& room : Rooms())
      for (const ClassicBreakoutUser& user : room.users)
        if (user.participantUUID == participantUUID) return user.state;
    return 0;
  }
  uint32_t NextNumber() override { return State().Lock()->nextRoomNumber; }
  uint32_t MaxRooms() override { return State().Lock()->maxRooms; }
  uint32_t RoomsState() override { return AreOpen() ? BreakoutRoomsState::kOpen : BreakoutRoomsState::kNotOpen; }
  bool AreRoomsReady() override { return State().Lock()->roomsReady; }
  bool UsesFlow() override { return State().Lock()->usesFlow; }
  bool CanListRooms() override { return State().Lock()->canList; }
  bool CanManageRooms() override { return State().Lock()->canManage; }

  bool MakeUserHost(uint32_t userId) override {
    return CurrentInst() && CurrentInst()->SendCommand(ConfCommand::MakeHost, userId);
  }
  bool AddRoom(const ClassicBreakoutRoomUpdate& room) override {
    auto state = State().Lock();
    if (state->refuses) return false;
    const std::string number = std::to_string(state->nextRoomNumber++);
    state->classicRooms.push_back({"{room-" + number + "}", room.name, Assigned(room.participantUUIDs)});
    return true;
  }
  bool UpdateRoom(const Text& id, const ClassicBreakoutRoomUpdate& update) override {
    return ChangeClassicRoom(id, [&](ClassicBreakoutRoom& room) {
      room.name = update.name;
      room.users = Assigned(update.participantUUIDs);
    });
  }
  void ClearRooms() override { State().Lock()->classicRooms.clear(); }
  void ClearPendingChanges() override { Keep("ClearPendingChanges"); }
  bool ReadOptions(ClassicBreakoutOptions& options) override {
    if (IsRefused()) return false;
    options = State().Lock()->classicOptions;
    return true;
  }
  bool WriteOptions(const ClassicBreakoutOptions& options) override {
    if (IsRefused()) return false;
    State().Lock()->classicOptions = options;
    return true;
  }
  bool StartRooms() override { return Open(true); }
  bool StartRoomsByFlow() override { return Open(true); }
  Text MyAssignedRoom() override { return State().Lock()->myAssignedRoom; }
  bool JoinRoom(const Text& id) override { return JoinRoomById(id); }
  bool MoveBack(const Text& participantUUID) override { return TakeOut(participantUUID); }
  bool MoveBackByFlow(const Text& participantUUID) override { return TakeOut(participantUUID); }
  bool MoveByFlow(const Text& participantUUID, const Text& roomId) override { return AssignToRoom(participantUUID, roomId); }
  bool AssignByFlow(const std::vector<Text>& participantUUIDs, const Text& roomId) override {
    return std::ranges::all_of(participantUUIDs, [&](const Text& uuid) { return AssignToRoom(uuid, roomId); });
  }
  bool AssignToRoom(const Text& participantUUID, const Text& roomId) override {
    if (IsRefused()) return false;
    TakeOut(participantUUID);
    const uint32_t state = AreOpen() ? BreakoutUserState::kIn : BreakoutUserState::kEntering;
    return ChangeClassicRoom(roomId, [&](ClassicBreakoutRoom& room) { room.users.push_back({participantUUID, state}); });
  }
  void NotifyAction(uint32_t action, const Text& text1, const Text& text2, uint32_t value) override {
    State().Lock()->roomActions.push_back({action, text1, text2, value});
  }

  // IReactions, IContentAccess, IQxConfUniversalUi, IPinning
  bool AcceptsEmoji(const Text& emoji) override { return State().Lock()->emojis.count(emoji) != 0; }
  Text EmojiConfiguration() override { return State().Lock()->emojiConfiguration; }
  bool IsSummaryAvailable() override { return State().Lock()->contentSummary; }
  uint32_t ContentState() override { return State().Lock()->contentState; }
  uint32_t SetContentState(uint32_t value) override {
    if (IsRefused()) return 0;
    State().Lock()->contentState = value;
    return 1;
  }
  IPinning* Pinning() override { return Given<IPinning>(MeetingObject::Pinning, this); }
  void NotifyCollaborationState() override { Keep("NotifyCollaborationState"); }
  bool IsPinningUnavailable(uint32_t) override { return State().Lock()->pinningUnavailable; }
  bool IsMultiPinningUnavailable(uint32_t) override { return State().Lock()->multiPinningUnavailable; }

  // IBusinessHelper and its parts
  uint8_t InNewBreakoutRoom() override { return IsIn(MeetingPlace::NewRoom) && State().Lock()->breakoutSwitch; }
  uint32_t BusinessState() override { return State().Lock()->businessState; }
  ICameraStatus* Cameras() override { return Given<ICameraStatus>(MeetingObject::CameraStatus, this); }
  uint32_t CameraState() override { return State().Lock()->cameraState; }
  IBreakoutService* Breakout() override { return Given<IBreakoutService>(MeetingObject::BreakoutService, this); }
  uint32_t ServiceState() override { return State().Lock()->breakoutState; }
  IBreakoutEditor* Editor() override { return Given<IBreakoutEditor>(MeetingObject::BreakoutEditor, this); }
  IBreakoutOperator* Operator() override { return Given<IBreakoutOperator>(MeetingObject::BreakoutOperator, this); }
  IRoomJoiner* Joiner() override { return Given<IRoomJoiner>(MeetingObject::RoomJoiner, this); }
  IAssignedRoomJoiner* AssignedJoiner() override {
    return Given<IAssignedRoomJoiner>(MeetingObject::AssignedRoomJoiner, this);
  }

  uint32_t MaxRoomCount() override { return State().Lock()->maxRooms; }
  uint32_t RoomCapacity() override { return kRoomCapacity; }
  bool AddNewRoom(const Text& name) override {
    if (IsRefused()) return false;
    Answer([=] {
      NewBreakoutRoom room;
      {
        auto state = State().Lock();
        room = {state->nextNewRoomId++, name, false, {}, 0, 0, {}};
        state->newRooms.push_back(room);
      }
      TheSinks().rooms.Call([&](RoomSink& sink) { sink.OnBreakoutRoomListChanging({room}, {}); });
      TheSinks().rooms.Call([&](RoomSink& sink) { sink.OnBreakoutRoomsAdded(true); });
    });
    return true;
  }
  bool AddClassicRoom(const Text& name, Text& roomId) override {
    if (!AddRoom({name, {}})) return false;
    roomId = State().Lock()->classicRooms.back().id;
    return true;
  }
  bool DeleteRoom(const Text& id) override {
    if (IsRefused()) return false;
    std::vector<NewBreakoutRoom> deleted;
    {
      auto state = State().Lock();
      if (std::erase_if(state->classicRooms, [&](const ClassicBreakoutRoom& room) { return room.id == id; })) return true;
      auto found = std::ranges::find(state->newRooms, id, [](const NewBreakoutRoom& room) { return IdText(room); });
      if (found == state->newRooms.end()) return false;
      deleted.push_back(*found);
      state->newRooms.erase(found);
    }
    Meeting::RaiseRooms([=](RoomSink& sink) { sink.OnBreakoutRoomListChanging({}, deleted); });
    Meeting::RaiseRooms([](RoomSink& sink) { sink.OnBreakoutRoomsDeleted(true); });
    return true;
  }
  bool RenameRoom(const Text& id, const Text& name) override {
    for (const NewBreakoutRoom& room : NewRooms())
      if (IdText(room) == id) return RenameNewRoom(room.id, name);
    return false;
  }
  bool ReadNewOptions(NewBreakoutOptions& options) override {
    if (IsRefused()) return false;
    options = State().Lock()->newOptions;
    return true;
  }
  bool WriteNewOptions(const NewBreakoutOptions& options) override {
    if (!Keep("WriteNewOptions")) return false;
    State().Lock()->newOptions = options;
    Meeting::RaiseRooms([](RoomSink& sink) { sink.OnBreakoutRoomsConfigured(true); });
    return true;
  }
  bool ReadClassicOptions(ClassicBreakoutOptions& options) override { return ReadOptions(options); }
  bool OpenRooms() override { return Open(true); }
  bool CloseRooms() override { return Open(false); }
  bool CanBroadcastVoice() override { return State().Lock()->canBroadcast; }

  bool JoinRoomById(const Text& id) override {
    if (IsRefused() || !AreOpen()) return false;
    for (const NewBreakoutRoom& room : NewRooms()) {
      if (IdText(room) != id) continue;
      State().Lock()->myNewRoomId = room.id;
      Meeting::MoveMe(MeetingPlace::NewRoom);
      return true;
    }
    if (!RoomById(id)) return false;
    Meeting::MoveMe(MeetingPlace::ClassicRoom);
    return true;
  }
  IRoomLeaver* Leaver() override { return Given<IRoomLeaver>(MeetingObject::RoomLeaver, this); }
  bool LeaveRoom() override {
    if (IsRefused() || !(IsIn(MeetingPlace::ClassicRoom) || IsIn(MeetingPlace::NewRoom))) return false;
    Meeting::MoveMe(MeetingPlace::Main);
    return true;
  }
  bool JoinAssignedRoom() override { return JoinRoomById(MyAssignedRoom()); }
  bool LeaveAssignedRoom() override { return LeaveRoom(); }

  // IBridgeExport, IAppEventSource, IBOControlSource
  IBridgeInst* CurrentBridge() override { return Given(MeetingObject::BridgeInst, BridgeOf(MeetingPlace::Main).get()); }
  // Still there when the room has been left, so that sinks can be taken back.
  IBridgeInst* BridgeByType(uint32_t instType) override {
    for (MeetingPlace place : {MeetingPlace::Main, MeetingPlace::GreenRoom, MeetingPlace::NewRoom})
      if (InstTypeOf(place) == instType) return Given(MeetingObject::BridgeInst, BridgeOf(place).get());
    return nullptr;
  }
  IAppEventSource* AppEvents() override { return Given<IAppEventSource>(MeetingObject::AppEvents, this); }
  IBOControlSource* BreakoutEvents() override { return Given<IBOControlSource>(MeetingObject::BreakoutEvents, this); }
  void AddConfFlowSink(QX_MEETING_BRIDGE::IQXBConfFlowEventSink* sink) override { TheSinks().flow.Add(sink); }
  void RemoveConfFlowSink(QX_MEETING_BRIDGE::IQXBConfFlowEventSink* sink) override { TheSinks().flow.Remove(sink); }
  void AddAppSink(QX_MEETING_BRIDGE::IVexasEventSink* sink, bool) override { TheSinks().app.Add(sink); }
  void RemoveAppSink(QX_MEETING_BRIDGE::IVexasEventSink* sink) override { TheSinks().app.Remove(sink); }
  void AddBOControlSink(RoomSink* sink, bool) override { TheSinks().rooms.Add(sink); }
  void RemoveBOControlSink(RoomSink* sink) override { TheSinks().rooms.Remove(sink); }

 private:
  static constexpr uint32_t kRoomCapacity = 200;

  static bool IsIn(MeetingPlace place) { return State().Lock()->place == place; }
  static bool AreOpen() {
    const uint32_t state = State().Lock()->breakoutState;
    return state != kNotStarted && state != kStopped;
  }
  static Text IdText(const NewBreakoutRoom& room) { return std::to_string(room.id); }

  static bool Keep(const Text& call) {
    if (IsRefused()) return false;
    State().Lock()->Here().calls.push_back(call);
    return true;
  }

  static std::vector<ClassicBreakoutUser> Assigned(const std::vector<Text>& participantUUIDs) {
    std::vector<ClassicBreakoutUser> users;
    for (const Text& uuid : participantUUIDs) users.push_back({uuid, BreakoutUserState::kEntering});
    return users;
  }

  static bool ChangeNewRoom(uint16_t id, const std::function<void(NewBreakoutRoom&)>& change) {
    auto state = State().Lock();
    auto found = std::ranges::find(state->newRooms, id, &NewBreakoutRoom::id);
    if (state->refuses || found == state->newRooms.end()) return false;
    change(*found);
    return true;
  }
  static bool ChangeClassicRoom(const Text& id, const std::function<void(ClassicBreakoutRoom&)>& change) {
    auto state = State().Lock();
    auto found = std::ranges::find(state->classicRooms, id, &ClassicBreakoutRoom::id);
    if (state->refuses || found == state->classicRooms.end()) return false;
    change(*found);
    return true;
  }
  static bool TakeOut(const Text& participantUUID) {
    auto state = State().Lock();
    size_t taken = 0;
    for (ClassicBreakoutRoom& room : state->classicRooms)
      taken += std::erase_if(room.users,
                             [&](const ClassicBreakoutUser& user) { return user.participantUUID == participantUUID; });
    return !state->refuses && taken != 0;
  }

  static bool Open(bool open) {
    if (IsRefused()) return false;
    State().Lock()->breakoutState = open ? uint32_t{BreakoutRoomsState::kOpen} : uint32_t{kStopped};
    const uint32_t before = open ? BreakoutRoomsState::kNotOpen : BreakoutRoomsState::kOpen;
    const uint32_t now = open ? BreakoutRoomsState::kOpen : BreakoutRoomsState::kClosed;
    Meeting::RaiseRooms([=](RoomSink& sink) { sink.OnBreakoutRoomsStatusChanged(before, now); });
    return true;
  }
};

Desk& TheDesk() {
  static Desk* desk = new Desk;
  return *desk;
}

}  // namespace

IKorConfMgrAPI* Manager() { return &TheDesk(); }
IQxConfUniversalUi* UniversalUi() { return &TheDesk(); }
IBusinessHelper* BusinessHelper() { return &TheDesk(); }
IBridgeExport* BridgeExport() { return &TheDesk(); }

}  // namespace platform::meeting
