// What the meeting's bridge reports reaches the pages, the client's window and the other participants.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingObject;
using platform::MeetingPlace;
using testing::ElementsAre;
using Events = QX_MEETING_BRIDGE::IVexasEventSink;
using RoomEvents = qx::new_bo::IBOControlSink;
using ShareEvents = QX_MEETING_BRIDGE::IQXBMultiShareEventSink;

struct BridgeEvents : tests::MeetingPageTest {
  void Listen(const std::string& events) { page.Call("config", tests::Parse("{\"js_api_lists\": [" + events + "]}")); }
  // The latest of these events since the last time, or null.
  Json::Value Heard(const char* event) {
    const std::vector<Json::Value> all = page.Events(event);
    size_t& before = heard[event];
    Json::Value latest = all.size() > before ? all.back() : Json::Value();
    before = all.size();
    latest.removeMember("timestamp");
    return latest;
  }

  std::map<std::string, size_t> heard;
  const int ada = Meeting::AddPerson("Ada");
};

// A report names the rooms that were announced for it, and no others.
TEST_F(BridgeEvents, NameTheBreakoutRoomsThatChanged) {
  Listen("\"onMeetingConfigChanged\"");
  const auto announce = [](uint16_t created, uint16_t deleted) {
    std::vector<NewBreakoutRoom> in(created ? 1 : 0), out(deleted ? 1 : 0);
    if (created) in[0].id = created;
    if (deleted) out[0].id = deleted;
    Meeting::RaiseRooms([=](RoomEvents& sink) { sink.OnBreakoutRoomListChanging(in, out); });
  };
  const auto rooms = [this](void (RoomEvents::*report)(bool), bool done) {
    Meeting::RaiseRooms([=](RoomEvents& sink) { (sink.*report)(done); });
    const Json::Value change = Heard("onMeetingConfigChanged");
    std::string ids;
    for (const Json::Value& id : change["breakoutRoomUUIDs"]) ids += id.asString() + " ";
    return ids;
  };
  announce(7, 0), announce(8, 0);
  EXPECT_EQ(rooms(&RoomEvents::OnBreakoutRoomsCreated, true), "7 8 ");
  announce(9, 0);
  EXPECT_EQ(rooms(&RoomEvents::OnBreakoutRoomsAdded, false), "");
  announce(10, 7);
  EXPECT_EQ(rooms(&RoomEvents::OnBreakoutRoomsAdded, true), "10 ");
  EXPECT_EQ(rooms(&RoomEvents::OnBreakoutRoomsDeleted, true), "7 ");

  const auto status = [this](uint32_t before, uint32_t now) {
    Meeting::RaiseRooms([=](RoomEvents& sink) { sink.OnBreakoutRoomsStatusChanged(before, now); });
    return Heard("onMeetingConfigChanged")["change"].asString();
  };
  EXPECT_EQ(status(2, 2), "");
  EXPECT_EQ(status(1, 2), "breakoutRoomOpened");
  EXPECT_EQ(status(2, 3), "breakoutRoomClosed");
}

// A page that waits for its rooms is answered when they cannot be made, when nothing comes, and when the meeting ends first.
TEST_F(BridgeEvents, EndTheWaitForBreakoutRooms) {
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
  meeting.UnloadMeetingBridgeModule();
  Meeting::SetAvailable(MeetingObject::BreakoutEvents, false);  // the meeting itself reports nothing
  meeting.LoadMeetingBridgeModule();

  const auto report = [&](BreakoutRoomsReport what) {
    ModuleLock::Hold hold;
    uint32_t handled = 0;
    meeting.OnBreakoutRoomsCreated(what, handled);
    return handled != 0;
  };
  const tests::Reply created =
      page.Call("createBreakoutRooms", tests::Parse(R"({"assign": "manually", "numberOfRooms": 2})"));
  EXPECT_FALSE(created.arrived());
  EXPECT_TRUE(report(BreakoutRoomsReport::NotAdded));  // another request's
  EXPECT_FALSE(created.arrived());
  EXPECT_TRUE(report(BreakoutRoomsReport::NotCreated));
  EXPECT_EQ(created.error(), "10097");

  // A report may get lost. Each call has its own time.
  const tests::Reply unreported =
      page.Call("createBreakoutRooms", tests::Parse(R"({"assign": "manually", "numberOfRooms": 2})"));
  host.Advance(20000);
  const tests::Reply lost = page.Call("addBreakoutRoom", tests::Parse(R"({"name": "Lost"})"));
  host.Advance(20000);
  EXPECT_EQ(unreported.error(), "10097");
  EXPECT_FALSE(lost.arrived());
  host.Advance(20000);
  EXPECT_EQ(lost.error(), "10097");
  EXPECT_FALSE(report(BreakoutRoomsReport::Renamed));

  // Many rooms take long. Their reports show that the meeting is at it.
  const tests::Reply slow = page.Call("createBreakoutRooms", tests::Parse(R"({"assign": "manually", "names": ["A", "B"]})"));
  host.Run();
  for (auto what : {BreakoutRoomsReport::Created, BreakoutRoomsReport::Renamed, BreakoutRoomsReport::Renamed}) {
    host.Advance(20000);
    EXPECT_TRUE(report(what));
  }
  EXPECT_EQ(slow.error(), "");

  const tests::Reply added = page.Call("addBreakoutRoom", tests::Parse(R"({"name": "Third"})"));
  EXPECT_FALSE(added.arrived());
  meeting.UnloadMeetingBridgeModule();
  EXPECT_EQ(added.error(), "10097");
  EXPECT_FALSE(report(BreakoutRoomsReport::Renamed));  // news for everybody again
}

TEST_F(BridgeEvents, TellMyRoleWhileIAmInTheMeeting) {
  Listen("\"onMyUserContextChange\"");
  const auto role = [this](uint32_t command, int person) {
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(command, Meeting::UserId(person)); });
    return Heard("onMyUserContextChange")["role"].asString();
  };
  EXPECT_EQ(role(50, 1), "host");
  EXPECT_EQ(role(54, 1), "");  // a host is no co-host
  EXPECT_EQ(role(50, ada), "");
  Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = false, me.isCoHost = true; });
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(role(50, 1), "cohost");
  EXPECT_EQ(role(54, 1), "coHost");
  Change([](platform::MeetingRoom& room) { room.info.confStatus = 14; });
  EXPECT_EQ(role(50, 1), "");
}

// Somebody was put back into the waiting room only when the meeting says so of them.
TEST_F(BridgeEvents, TellWhoWaits) {
  Listen("\"onWaitingRoomParticipantJoin\", \"onWaitingRoomParticipantLeave\"");
  Meeting::MovePerson(ada, MeetingPlace::WaitingRoom);
  EXPECT_EQ(Heard("onWaitingRoomParticipantJoin")["participant"]["action"], "joinMeeting");
  const std::vector<ConfUserListChange> back{
      {Meeting::UserId(ada), ConfUserListChange::kPutBack, Meeting::ParticipantUUID(ada)}};
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserListChange(2, back); });
  EXPECT_TRUE(Heard("onWaitingRoomParticipantJoin").isNull());
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.stateWord = ConfUser::kPutBack; });
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserListChange(2, back); });
  EXPECT_EQ(Heard("onWaitingRoomParticipantJoin")["participant"]["action"], "putFromMainMeeting");
}

// The window hears what changed for its user: an app that somebody shows takes the place of another's.
TEST_F(BridgeEvents, TellWhichAppIsShown) {
  using Told = std::tuple<Text, uint32_t, uint32_t, uint32_t>;  // app, what happened, whose, number
  const uint32_t me = Meeting::UserId(1), other = Meeting::UserId(ada);
  const struct {
    const char* name;
    VexaShareInfoAttr before, now;
    std::vector<Told> told;
    bool attendee = false;
  } kCases[] = {
      {"nothing", {}, {}, {}},
      {"a collaboration ends", {1, "a", other, 0, 0, 9}, {}, {{"a", 2, other, 9}}},
      {"a show ends", {3, "a", other, 0, 0, 9}, {}, {{"a", 4, other, 0}}},
      {"a show begins", {}, {3, "a", other, 0, 0, 9}, {{"a", 3, other, 9}}},
      {"another app", {3, "a", other}, {3, "b", me}, {{"a", 4, me, 0}, {"b", 3, me, 0}}},
      {"another app than mine", {3, "a", me}, {3, "b", other}, {{"b", 3, other, 0}}},
      {"the same app by somebody else", {3, "a", me}, {3, "a", other}, {{"a", 4, other, 0}, {"a", 3, other, 0}}},
      {"it was closed for attendees only", {5, "a", other, me}, {3, "a", other}, {}},
      {"the same, for an attendee", {5, "a", other, me}, {3, "a", other}, {{"a", 3, other, 0}}, true},
      {"it is closed for attendees only", {3, "a", other}, {5, "a", other, me}, {}},
      {"the same, for an attendee", {3, "a", other}, {5, "a", other, me}, {{"a", 5, me, 0}}, true},
  };
  for (const auto& change : kCases) {
    SCOPED_TRACE(change.name);
    Change([&](platform::MeetingRoom& room) { room.info.imWebinarAttendee = change.attendee; });
    const size_t before = host.ui->Calls(&IVexaServiceUISink::OnShareAppInfoChanged).size();
    const Text old = FormatShareInfoAttrEntry(change.before), now = FormatShareInfoAttrEntry(change.now);
    Meeting::RaiseApp([=](Events& sink) { sink.OnShareInfoAttrChange(old, now); });
    host.Run();
    const auto all = host.ui->Calls(&IVexaServiceUISink::OnShareAppInfoChanged);
    EXPECT_EQ(std::vector<Told>(all.begin() + static_cast<std::ptrdiff_t>(before), all.end()), change.told);
  }
}

// Shares of the room that I am in count. A room that I have left is heard no more, also when the whole meeting ended there.
TEST_F(BridgeEvents, ComeFromTheRoomThatIAmIn) {
  Listen("\"onShareScreen\"");
  const auto hearsGreenRoom = [this] {
    Meeting::RaiseShare([=](ShareEvents& sink) { sink.OnSoundShareStopped(0); }, MeetingPlace::GreenRoom);
    Meeting::RaiseShare([=](ShareEvents& sink) { sink.OnShareStarted(Meeting::UserId(1, MeetingPlace::GreenRoom)); },
                        MeetingPlace::GreenRoom);
    return !Heard("onShareScreen").isNull();
  };
  EXPECT_FALSE(hearsGreenRoom());
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_TRUE(hearsGreenRoom());
  Meeting::MoveMe(MeetingPlace::Main);
  host.Run();
  EXPECT_FALSE(hearsGreenRoom());

  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_TRUE(hearsGreenRoom());
  IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
  meeting.UnloadMeetingBridgeModule();
  meeting.LoadMeetingBridgeModule();
  EXPECT_FALSE(hearsGreenRoom());
}

// What the meeting tells of a room before I am there waits for me, the latest hundred. What it still tells of one that I
// have left is no news in the next.
TEST_F(BridgeEvents, WaitForTheirRoomOnly) {
  platform::AnswerWhen(platform::Answers::Later);
  Listen("\"onRemoveDynamicIndicator\"");
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  const auto tellOfGreenRoom = [this] {
    tqv::timer_update_data_t indicator;
    indicator.id = "app-1";
    indicator.action = 5;
    const KorLVSXRequestInfo stream{1, Meeting::NodeId(ada), 1, "app-1", 1};  // the host allows hers
    Meeting::RaiseApp([=](Events& sink) {
      sink.OnTimerUpdateIndication({}, indicator, kConfInstGreenRoom);
      sink.OnLvsxAppPermissionResult(stream, kConfInstGreenRoom);
    });
  };
  const auto heard = [this] {
    host.Run();
    return std::vector{page.Events("onRemoveDynamicIndicator").size(),
                       host.ui->Calls(&IVexaServiceUISink::OnLvsxAppStatusChanged).size()};
  };
  for (int i = 0; i < 150; ++i) tellOfGreenRoom();
  EXPECT_THAT(heard(), ElementsAre(0, 0));
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_THAT(heard(), ElementsAre(100, 100));
  Meeting::MoveMe(MeetingPlace::Main);
  tellOfGreenRoom();
  host.Run();
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_THAT(heard(), ElementsAre(100, 100));
}

// What changed in the main meeting meanwhile is news when I am back there.
TEST_F(BridgeEvents, WaitForMyReturnToTheMainMeeting) {
  Listen("\"onRemoveDynamicIndicator\"");
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  for (const MeetingPlace room : {MeetingPlace::GreenRoom, MeetingPlace::NewRoom}) {
    Meeting::MoveMe(room);
    host.Run();
    Meeting::RaiseApp([](Events& sink) { sink.OnTimerUpdateIndication({}, {.id = "app-1", .action = 5}, kConfInstMain); });
    EXPECT_TRUE(Heard("onRemoveDynamicIndicator").isNull());
    Meeting::MoveMe(MeetingPlace::Main);
    host.Run();
    EXPECT_FALSE(Heard("onRemoveDynamicIndicator").isNull());
  }
}

// Whatever the meeting lacks at that moment, and when nobody serves it any more.
TEST_F(BridgeEvents, NeedNobodyToBeThere) {
  const auto raiseAll = [this] {
    const uint32_t adaId = Meeting::UserId(ada), myNode = Meeting::NodeId(1);
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) {
      for (uint32_t command : {1, 17, 49, 50, 54, 127, 143}) sink.OnUserEvent(command, Meeting::UserId(1));
      for (uint32_t command : {0, 8, 22, 46, 96, 170, 278, 282, 286}) sink.OnConfEvent(command, 1);
      sink.OnUserListChange(2, {{adaId, 1, "a"}, {adaId, 3, "a"}});
      sink.OnVirtualBackgroundChange({1, "picture"});
      sink.OnVirtualBackgroundAdded("background");
      sink.OnVirtualBackgroundDeleted({});
      sink.OnP2PDataReceived(adaId, 8, {{"", "{}"}});
    });
    Meeting::RaiseQA([=](IQuolQAUI& sink) { sink.OnAttendeeRaiseHand(myNode); });
    Meeting::RaiseLanguages();
    Meeting::RaiseRooms([=](RoomEvents& sink) {
      sink.OnBreakoutRoomsCreated(true);
      sink.OnBreakoutRoomInfoChanged({}, {0});
      sink.OnBreakoutRoomUsersChanged({{{{adaId, 2, 1, true}}, {}, {}}});
      sink.OnBreakoutRoomsReady();
    });
    Meeting::RaiseApp([=](Events& sink) {
      const LvsxAppStatusInfo stream{.appInstId = 1, .ownerIndex = myNode, .state = 1, .appId = "app-1"};
      sink.OnShareInfoAttrChange("3 a 1 0 0;", "3 b 2 0 0;");
      sink.OnMyVideoSizeChange(adaId, 2);
      sink.OnCollaborationSignal1();
      sink.OnCollaborationDataChange({"a", adaId, adaId, {}}, {}, 0);
      sink.OnSetDynamicIndicatorResult(1, true, 0);
      sink.OnLvsxAppStatusChange(stream);
      sink.OnLvsxAppOwnerIndexUpdated(stream);
      sink.OnLvsxAppPermissionRequest({1, myNode, 1, "app-1", 0}, 1);
      sink.OnLvsxHostSetting(1);
      sink.OnCreateLvsxSessionFailed(13310, "app-1");
      sink.OnContentAppListChanged(true);
      sink.OnLvsxAppInstanceEnded(stream);
      sink.OnDocPropertyChanged(1, 0, {1, "a", "b", "c"});
      sink.HandleOnParticipantChangeForDoc(adaId);
    });
    Meeting::RaiseShare([](ShareEvents& sink) { sink.OnMyShareStarted(1), sink.OnMySoundShareStarted(); },
                        MeetingPlace::Main);
    for (uint32_t status : {3, 17, 19, 20, 21}) Meeting::RaiseFlow(status, kConfInstGreenRoom);
    host.Run();
  };
  for (int object = 0; object < static_cast<int>(MeetingObject::Count); ++object) {
    Meeting::SetAvailable(static_cast<MeetingObject>(object), false);
    raiseAll();
    Meeting::SetAvailable(static_cast<MeetingObject>(object), true);
  }
  host.service().SetVexaUISink(nullptr);
  raiseAll();
  host.module().SetConfAppDelegate(nullptr);
  raiseAll();
  host.module().ReleaseConfService();
  raiseAll();
}

struct SharedDocument : BridgeEvents {
  SharedDocument() {
    for (const char* name : {"Ben", "Cyd", "Dee"}) Meeting::AddPerson(name);
    auto meeting = Meeting::Lock();
    meeting->Here().shareSources[source] = Meeting::UserId(1);
    meeting->Here().documents[source] = document;
    meeting->encryptedEmails.erase(Meeting::ConfUserId(4));  // Cyd is a guest, and so is Dee
    meeting->encryptedEmails.erase(Meeting::ConfUserId(5));
  }
  static void Invite(const std::function<void(FileCollaborationInfo&)>& change) {
    ModuleLock::Hold hold;
    change(QuolAppDataCache::GetInstance()->mFileCollaborationInfo);
  }
  // What the other participants were sent since the last time.
  std::vector<Text> Sent(std::function<void(Events&)> event) {
    Meeting::RaiseApp(std::move(event));
    host.Run();
    return std::exchange(Meeting::Lock()->Here().calls, {});
  }
  static Text Line(const std::string& what, int person) { return what + " " + std::to_string(Meeting::NodeId(person)); }

  const uint32_t source = Meeting::ShareSourceId(1);
  const std::string own = std::to_string(source);
  const CollaborateEntry document{1, "doc", "two", "three"};
};

TEST_F(SharedDocument, LetsInWhoWasInvited) {
  Invite([](FileCollaborationInfo& file) {
    file.granted = {{"ada@example.com", ""}};
    file.denied = {{"ben@example.com", "no"}};
    file.invitees = {{Meeting::EncryptedEmail(2), "ada@example.com", Meeting::ConfUserId(2), 0},
                     {Meeting::EncryptedEmail(3), "ben@example.com", Meeting::ConfUserId(3), 0},
                     {"", "", Meeting::ConfUserId(4), 0}};
  });
  const auto changed = [this](Events& sink) { sink.OnDocPropertyChanged(source, 0, document); };
  EXPECT_THAT(Sent(changed), ElementsAre(Line("SendDocumentGrant " + own + " doc 1 ", 2),
                                         Line("SendDocumentGrant " + own + " doc 0 no", 3)));
  const auto comes = [](int person) {
    return [=](Events& sink) { sink.HandleOnParticipantChangeForDoc(Meeting::UserId(person)); };
  };
  EXPECT_THAT(Sent(comes(2)), ElementsAre(Line("SendDocumentGrant " + own + " doc 1 ", 2)));
  EXPECT_THAT(Sent(comes(3)), ElementsAre(Line("SendDocumentGrant " + own + " doc 0 no", 3)));
  EXPECT_THAT(Sent(comes(4)), ElementsAre());  // a guest has no address to ask for, and stands for no other guest
}

TEST_F(SharedDocument, AsksForAnAddressAndKeepsIt) {
  Invite([](FileCollaborationInfo& file) {
    file.invitees = {{Meeting::EncryptedEmail(2), "", "", 0}, {"somebody", "dee@example.com", "", 0}};
  });
  const auto changed = [this](Events& sink) { sink.OnDocPropertyChanged(source, 0, document); };
  EXPECT_THAT(Sent(changed), ElementsAre(Line("RequestDocumentCredentials " + own, 2)));
  const auto answer = [this](int person, const Text& email) {
    Sent([=](Events& sink) { sink.OnDocCredentialsResponded(Meeting::UserId(person), "doc", email); });
  };
  answer(3, "ben@example.com");  // not invited
  answer(2, "Dee@example.com");  // another's
  answer(2, "ada@example.com");
  answer(2, "cyd@example.com");  // not asked any more
  Invite([](FileCollaborationInfo& file) { EXPECT_EQ(file.invitees[0].email, "ada@example.com"); });
  EXPECT_THAT(Sent(changed), ElementsAre());
}

// Anybody can name an address. What the app has listed for it is sent once its page has let the guest in.
TEST_F(SharedDocument, SendsAGuestWhatIsListedOnceThePageAgrees) {
  Listen(R"("qxOnParticipantDetails")");
  host.ui->On(&IVexaServiceUISink::GetParticipantDetailsWebviewId, [this] { return page.id(); });
  Invite([](FileCollaborationInfo& file) {
    file.granted = {{"ada@example.com", "for-ada"}};
    file.invitees = {{Meeting::EncryptedEmail(2), "", "", 0}};
  });
  const auto changed = [this](Events& sink) { sink.OnDocPropertyChanged(source, 0, document); };
  Sent([](Events& sink) { sink.OnDocCredentialsResponded(Meeting::UserId(2), "doc", "ada@example.com"); });
  EXPECT_THAT(Sent(changed), ElementsAre());
  EXPECT_THAT(Sent([](Events& sink) { sink.HandleOnParticipantChangeForDoc(Meeting::UserId(2)); }), ElementsAre());
  EXPECT_EQ(Heard("qxOnParticipantDetails")["participant"]["email"], "ada@example.com");
  EXPECT_EQ(
      Try("qxAddParticipantToCollaboration", R"({"email": "ada@example.com", "collaborate": true, "shareUrl": "for-ada"})"),
      "");
  const Text sent = Line("SendDocumentGrant " + own + " for-ada 1 ", 2);
  EXPECT_THAT(Sent(changed), ElementsAre(sent, sent));
  EXPECT_THAT(Sent([](Events& sink) { sink.HandleOnParticipantChangeForDoc(Meeting::UserId(2)); }), ElementsAre(sent));
}

// The next document has a link for Ada, whose address Ben has named when it was nobody's yet.
TEST_F(SharedDocument, ForgetsAnAddressThatNoPageHasAccepted) {
  Invite([](FileCollaborationInfo& file) { file.invitees = {{Meeting::EncryptedEmail(3), "", "", 0}}; });
  Sent([](Events& sink) { sink.OnDocCredentialsResponded(Meeting::UserId(3), "doc", "ada@example.com"); });
  page.Call("qxStartFileCollaboration", tests::Parse(R"({"fileUrl": "https://docs.example.com/2", "fileName": "2",
      "collaborateList": [{"email": "ada@example.com", "shareUrl": "for-ada"}]})"));
  host.Run();
  EXPECT_THAT(Sent([this](Events& sink) { sink.OnDocPropertyChanged(source, 0, document); }),
              ElementsAre(Line("RequestDocumentCredentials " + own, 3)));
}

}  // namespace
