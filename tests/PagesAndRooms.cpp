// Pages manage breakout rooms of both kinds in the same way.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingPlace;

struct PagesAndRooms : tests::MeetingPageTest, testing::WithParamInterface<bool> {
  PagesAndRooms() {
    Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = GetParam(); });
  }
  Json::Value Rooms() { return page.Call("getBreakoutRoomList").result(); }
  std::string Id(int room) { return Rooms()["rooms"][room]["breakoutRoomId"].asString(); }
  std::string Assign(const std::string& person, int room) {
    return Try("assignParticipantToBreakoutRoom", R"({"uuid": ")" + Id(room) + R"(", )" + person + "}");
  }

  const int ada = Meeting::AddPerson("Ada");
};
INSTANTIATE_TEST_SUITE_P(BothKinds, PagesAndRooms, testing::Bool(),
                         [](const auto& kind) { return kind.param ? "New" : "Classic"; });

TEST_P(PagesAndRooms, FromTheFirstToTheLast) {
  TryAll({
      {"getBreakoutRoomList", "{}", "10065"},
      {"createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 0})", "10002"},
      {"createBreakoutRooms", R"({"assign": "manually", "names": ["One", 2]})", "10002"},
      {"createBreakoutRooms", R"({"assign": "somehow", "numberOfRooms": 2})", "10096"},
      {"createBreakoutRooms", R"({"assign": "manually", "names": ["Left", "Right"]})", ""},
      {"addBreakoutRoom", R"({"name": "Third"})", ""},
      {"renameBreakoutRoom", R"({"name": "x"})", "10002"},
      {"changeBreakoutRoom", R"({"action": "leave"})", "10092"},
  });
  EXPECT_EQ(Try("renameBreakoutRoom", R"({"name": "Middle", "uuid": ")" + Id(1) + R"("})"), "");
  EXPECT_EQ(Try("deleteBreakoutRoom", R"({"uuid": ")" + Id(2) + R"("})"), "");
  ASSERT_EQ(Rooms()["rooms"].size(), 2u);
  EXPECT_EQ(Rooms()["rooms"][1]["name"], "Middle");

  EXPECT_EQ(Assign(R"("participantUUID": "nobody")", 0), "10002");
  EXPECT_EQ(Assign(R"("participantUUID": "{participant-2}")", 0), "");
  EXPECT_EQ(Rooms()["rooms"][0]["participants"][0]["displayName"], "Ada");
  EXPECT_EQ(Assign(R"("participantId": ")" + std::to_string(Meeting::UserId(ada)) + R"(")", 1), "");
  EXPECT_EQ(Rooms()["rooms"][1]["participants"].size(), 1u);

  TryAll({{"openBreakoutRooms", "{}", ""}, {"configureBreakoutRooms", "{}", "10091"}, {"openBreakoutRooms", "{}", "10121"}});
  EXPECT_EQ(Rooms()["state"], "open");
  TryAll(
      {{"changeBreakoutRoom", R"({"action": "join"})", "10002"}, {"changeBreakoutRoom", R"({"action": "jump"})", "10002"}});
  EXPECT_EQ(Try("closeBreakoutRooms"), "");
}

TEST_P(PagesAndRooms, TakeMeInAndOut) {
  const MeetingPlace room = GetParam() ? MeetingPlace::NewRoom : MeetingPlace::ClassicRoom;
  TryAll({{"createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 2})", ""}, {"openBreakoutRooms", "{}", ""}});
  const std::string second = Id(1);
  const auto change = [&](const std::string& action, const std::string& uuid = "") {
    const std::string error = Try("changeBreakoutRoom", R"({"action": ")" + action + R"(", "uuid": ")" + uuid + R"("})");
    return std::pair(error, Meeting::Lock()->place);
  };
  EXPECT_THAT(change("join", "unknown"), testing::Pair("10104", MeetingPlace::Main));
  EXPECT_THAT(change("joinAssigned"), testing::Pair("10104", MeetingPlace::Main));
  EXPECT_THAT(change("join", second), testing::Pair("", room));
  EXPECT_THAT(change("leave"), testing::Pair("", MeetingPlace::Main));
  Meeting::Lock()->myAssignedRoom = second;
  EXPECT_THAT(change("joinAssigned"), testing::Pair("", room));
}

// A page need not wait for one room before it asks for the next.
TEST_P(PagesAndRooms, AreAddedSideBySide) {
  std::vector<tests::Reply> added;
  for (const char* args : {R"({"name": "Twin"})", R"({"name": "Other"})", R"({"name": "Twin"})"})
    added.push_back(page.Call("addBreakoutRoom", tests::Parse(args)));
  for (int room = 0; room < 3; ++room) {
    EXPECT_EQ(added[room].error(), "") << room;
    EXPECT_EQ(added[room].result()["uuid"], Id(room)) << room;
  }
}

TEST_P(PagesAndRooms, AreThoseOfTheLatestCall) {
  const tests::Reply former =
      page.Call("createBreakoutRooms", tests::Parse(R"({"assign": "manually", "numberOfRooms": 3})"));
  const tests::Reply latest =
      page.Call("createBreakoutRooms", tests::Parse(R"({"assign": "manually", "names": ["Left", "Right"]})"));
  EXPECT_EQ(former.count(), 1u);
  EXPECT_EQ(latest.result()["rooms"][1]["name"], "Right");
  EXPECT_EQ(latest.result(), Rooms());
}

// Minutes go in, seconds come out. What can't be is left alone.
TEST_P(PagesAndRooms, TakeOptions) {
  EXPECT_EQ(Try("configureBreakoutRooms"), "10065");
  EXPECT_EQ(Try("createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})"), "");
  const auto set = [this](const char* options) {
    return page.Call("configureBreakoutRooms", tests::Parse(options)).result();
  };
  EXPECT_EQ(set(R"({"closeAfter": 5, "countDown": 30, "allowParticipantsChooseRoom": true})")["closeAfter"], 300);
  const Json::Value kept = set(R"({"closeAfter": -1, "countDown": 20, "allowParticipantsChooseRoom": 0})");
  EXPECT_EQ(kept["closeAfter"], 300);
  EXPECT_EQ(kept["countDown"], 30);
  EXPECT_EQ(kept["allowParticipantsChooseRoom"], 1);
  EXPECT_FALSE(set(R"({"closeAfter": 0})").isMember("closeAfter"));
}

TEST_P(PagesAndRooms, BelongToWhoeverMayManageThem) {
  Meeting::Lock()->canManage = false;
  EXPECT_EQ(Try("createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})"), "10047");
  for (const char* api : {"addBreakoutRoom", "deleteBreakoutRoom", "renameBreakoutRoom", "openBreakoutRooms",
                          "closeBreakoutRooms", "configureBreakoutRooms", "assignParticipantToBreakoutRoom"})
    EXPECT_EQ(Try(api), "10047") << api;
}

// The window broadcasts, once the user has agreed.
TEST_P(PagesAndRooms, CarryMyVoiceWhileTheyAreOpen) {
  const char *const kApi = "broadcastVoiceToBreakoutRooms", *const kStart = R"({"action": "start"})";
  Meeting::ChangePerson(1, [](ConfUser& me) { me.audio.muted = 1; });
  TryAll({
      {"createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})", ""},
      {kApi, kStart, "10092"},
      {"openBreakoutRooms", "{}", ""},
      {kApi, "{}", "10193"},
  });
  Meeting::ChangePerson(1, [](ConfUser& me) { me.audio.muted = 0; });
  EXPECT_EQ(Try(kApi, R"({"action": "pause"})"), "10002");

  const tests::Reply started = page.Call(kApi, tests::Parse(kStart));
  Decide(0);
  EXPECT_FALSE(started.arrived());
  const auto [requestId, env, request] = host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI).at(0);
  EXPECT_EQ(request.consentItem, ConsentItem::BroadcastVoice);
  host.service().OnJsSdkCallReturnFromUI(requestId, 10191, {}, {});
  EXPECT_EQ(started.error(), "10191");

  Meeting::Lock()->canBroadcast = false;
  EXPECT_EQ(Try(kApi, kStart), "10201");
}

// What another thread may do while the meeting is being asked.
struct InterruptedMeeting : VexaConfAppDelegate {
  bool IsNewBreakoutRoomEnabled() override {
    if (meanwhile) std::exchange(meanwhile, nullptr)();
    return VexaConfAppDelegate::IsNewBreakoutRoomEnabled();
  }
  std::function<void()> meanwhile;
};

TEST_P(PagesAndRooms, SurviveAMeetingThatGoesDuringTheCall) {
  InterruptedMeeting meeting;
  Meeting::Lock()->refuses = true;
  for (const char* api :
       {"createBreakoutRooms", "addBreakoutRoom", "deleteBreakoutRoom", "renameBreakoutRoom", "openBreakoutRooms",
        "closeBreakoutRooms", "configureBreakoutRooms", "assignParticipantToBreakoutRoom"}) {
    meeting.meanwhile = [this] { host.module().SetConfAppDelegate(nullptr); };
    host.module().SetConfAppDelegate(&meeting);
    EXPECT_NE(Try(api, R"({"assign": "manually", "numberOfRooms": 1, "name": "x", "uuid": "1", "participantId": "1"})"), "");
  }
  TryAll({{"addBreakoutRoom", "{}", "10001"}, {"openBreakoutRooms", "{}", "10066"}});
}

using PagesAndNewRooms = tests::MeetingPageTest;

TEST_F(PagesAndNewRooms, GiveACallNoRoomsThatWereMadeForTheOneBefore) {
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  Meeting::Lock()->newRooms = {{1, "First", false, {}, 0, 0, {}}};
  InterruptedMeeting meeting;
  ModuleLock::Hold hold;
  const auto waits = [&](BreakoutRoomsReport report) {
    uint32_t handled = 0;
    meeting.OnBreakoutRoomsCreated(report, handled);
    return handled != 0;
  };
  meeting.CreateBreakoutRooms("earlier", 1, "manually", {});
  meeting.meanwhile = [&] { meeting.CreateBreakoutRooms("later", 1, "manually", {}); };
  EXPECT_TRUE(waits(BreakoutRoomsReport::Created));
  EXPECT_TRUE(waits(BreakoutRoomsReport::Created));
  EXPECT_FALSE(waits(BreakoutRoomsReport::Created));
}

TEST_F(PagesAndNewRooms, GetOverAReportThatIsLost) {
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
  meeting.UnloadMeetingBridgeModule();
  Meeting::SetAvailable(platform::MeetingObject::BreakoutEvents, false);  // the meeting itself reports nothing
  meeting.LoadMeetingBridgeModule();
  const auto reported = [&](const char* api, const char* args, BreakoutRoomsReport report) {
    const tests::Reply reply = page.Call(api, tests::Parse(args));
    host.Run();
    ModuleLock::Hold hold;
    uint32_t handled = 0;
    meeting.OnBreakoutRoomsCreated(report, handled);
    return reply;
  };
  page.Call("addBreakoutRoom", tests::Parse(R"({"name": "Lost"})"));
  EXPECT_EQ(reported("addBreakoutRoom", R"({"name": "Next"})", BreakoutRoomsReport::Added).result()["uuid"], "2");

  const char* const kOne = R"({"assign": "manually", "numberOfRooms": 1})";
  page.Call("createBreakoutRooms", tests::Parse(kOne));
  reported("createBreakoutRooms", kOne, BreakoutRoomsReport::Created);  // taken for the lost one
  EXPECT_EQ(reported("createBreakoutRooms", kOne, BreakoutRoomsReport::Created).error(), "");
}

}  // namespace
