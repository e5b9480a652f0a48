// The label or the timer that an app shows to the whole meeting.
#include <gmock/gmock.h>

#include <chrono>

#include "platform/Time.h"
#include "platform/meeting/MeetingObjects.h"
#include "tests/support/PageTest.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

struct DynamicIndicators : tests::MeetingPageTest {
  DynamicIndicators() {
    ChangeAccount([](VexaUserRecord& user) { user.flags |= VexaUserRecord::kDynamicIndicators; });
    Listen(page);
  }
  static void ChangeAccount(const std::function<void(VexaUserRecord&)>& change) {
    Change([&](platform::MeetingRoom& room) {
      VexaUserRecord user = *room.userRecord;
      change(user);
      room.userRecord = std::make_shared<VexaUserRecord>(user);
    });
  }
  static void Listen(tests::Page& listener) {
    listener.Call("config", Parse(R"({"js_api_lists": ["onSetDynamicIndicator", "onExtendDynamicIndicator",
                                      "onDynamicIndicatorStyleChange", "onRemoveDynamicIndicator"]})"));
  }
  static tqv::timer_update_data_t Kept() { return Meeting::Lock()->Here().indicators["app-1"]; }
  Json::Value Shown() { return page.Call("getDynamicIndicator").result(); }
  // Another participant's indicator, or mine, of an app that isn't running.
  static void Show(const Text& appId, int person) {
    Change([=](platform::MeetingRoom& room) {
      room.indicators[appId] = {appId, Meeting::NodeId(person), 2, 1, "0", "60000", "{}"};
    });
  }
};

TEST_F(DynamicIndicators, TimersGoOnFromWhereTheyStand) {
  const struct {
    const char *api, *args;
    int waits, shows;  // seconds
  } kSteps[] = {
      {"setDynamicIndicator",
       R"({"timer": {"action": "start", "direction": "down", "start": 100000, "countNegativeAfterAlarm": true}})", 30, 70},
      {"setDynamicIndicatorStyle", R"({"textStyle": "bold"})", 10, 60},
      {"extendDynamicIndicator", R"({"extendDuration": 20000})", 0, 80},
      {"setDynamicIndicator", R"({"timer": {"action": "pause", "countNegativeAfterAlarm": true}})", 50, 80},
      {"extendDynamicIndicator", R"({"extendDuration": 5000})", 5, 85},
      {"setDynamicIndicator", R"({"timer": {"action": "resume", "countNegativeAfterAlarm": true}})", 95, -10},
      {"setDynamicIndicator", R"({"timer": {"action": "pause"}})", 10, -10},
      {"setDynamicIndicatorStyle", "{}", 10, -10},
      {"extendDynamicIndicator", R"({"extendDuration": 4000})", 10, -6},
      {"setDynamicIndicator", R"({"timer": {"action": "resume"}})", 4, -10},
      {"setDynamicIndicator", R"({"timer": {"action": "resume"}})", 0, -10},
      {"setDynamicIndicator", R"({"timer": {"action": "pause"}})", 0, -10},
      {"extendDynamicIndicator", R"({"extendDuration": 10000})", 0, 0},
      {"setDynamicIndicator", R"({"timer": {"action": "resume"}})", 0, 0},
      {"setDynamicIndicatorStyle", R"({"textColor": "red"})", 0, 0},
      {"extendDynamicIndicator", R"({"extendDuration": 30000})", 0, 30},
      {"setDynamicIndicator", R"({"timer": {"action": "end"}})", 10, 0},
  };
  int step = 0;
  for (const auto& [api, args, waits, shows] : kSteps) {
    SCOPED_TRACE(std::to_string(++step) + " " + api);
    EXPECT_EQ(Try(api, args), "");
    host.Advance(waits * 1000);
    EXPECT_EQ(Shown()["timer"]["current"].asInt(), shows * 1000);
  }
  EXPECT_EQ(Try("setDynamicIndicator", R"({"timer": {"action": "resume"}})"), "10001");
  EXPECT_EQ(Try("removeDynamicIndicator"), "");
  EXPECT_EQ(page.Events("onSetDynamicIndicator").size(), 8u);
  std::vector<int> added;
  for (const Json::Value& event : page.Events("onExtendDynamicIndicator")) added.push_back(event["extendDuration"].asInt());
  EXPECT_THAT(added, testing::ElementsAre(20000, 5000, 4000, 10000, 30000));
  EXPECT_EQ(page.Events("onDynamicIndicatorStyleChange").size(), 3u);
  EXPECT_EQ(page.Events("onRemoveDynamicIndicator").size(), 1u);
}

// A count-down of a minute, as the meeting's window asks for it.
TEST_F(DynamicIndicators, TimersStopAtZeroAndDistrustOtherClocks) {
  const struct {
    int64_t age;  // milliseconds
    const char* data;
    uint64_t seconds;
    bool overtime;
  } kCases[] = {{-1, "{}", 60, false},
                {61000, "{}", 0, false},
                {60999, R"({"cn": true})", 0, false},
                {61000, R"({"cn": true})", 1, true},
                {1000, "no JSON", 59, false}};
  for (const auto& row : kCases) {
    const Text sent = std::to_string(Kor::Time::Now().ToMicroseconds() / 1000 - row.age);
    Change([&](platform::MeetingRoom& room) {
      room.indicators["a"] = {"a", Meeting::NodeId(1), 2, 1, sent, "60000", row.data};
    });
    uint64_t seconds = 99;
    Text label;
    bool overtime = false;
    EXPECT_TRUE(host.service().GetTimerSecs("a", seconds, label, overtime));
    EXPECT_EQ(std::pair(seconds, overtime), std::pair(row.seconds, row.overtime)) << row.age << row.data;
  }
}

// The other clients read the meeting's record, and pages what the events say.
TEST_F(DynamicIndicators, ReachTheMeetingAndThePagesWhole) {
  const auto byMe = [](const char* json) {
    Json::Value data = Parse(json);
    data["participantUUID"] = Meeting::ParticipantUUID(1).Str();
    data["screenName"] = "Me";
    data["timestamp"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000000);
    return testing::ElementsAre(data);
  };
  Meeting::ChangePerson(1, [](auto& user) { user.screenName = "Me"; });
  Try("setDynamicIndicator",
      R"({"textColor": "red", "borderColor": "green", "backgroundColor": "blue", "textStyle": "italic",
      "timer": {"action": "start", "direction": "up", "start": 5999, "withSound": true, "songChoice": 10,
                "showNotification": true, "docBlockId": "block"}})");
  EXPECT_EQ(Parse(Kept().data.Str()), Parse(R"({"tc": "red", "bc": "green", "bgc": "blue", "ts": 2, "s": true, "sc": 10,
      "cn": false, "sn": true, "docid": "block", "oa": 0, "isUp": false})"));
  EXPECT_THAT(page.Events("onSetDynamicIndicator"), byMe(R"({"textColor": "red", "borderColor": "green",
      "backgroundColor": "blue", "textStyle": "italic", "timer": {"action": "start", "direction": "up", "start": 5999,
      "current": 5000, "withSound": true, "songChoice": 10, "countNegativeAfterAlarm": false, "showNotification": true,
      "docBlockId": "block"}})"));
  host.Advance(10000);
  EXPECT_EQ(Shown()["timer"]["current"], 15000);

  Try("setDynamicIndicatorStyle", R"({"textColor": "black"})");
  EXPECT_THAT(page.Events("onDynamicIndicatorStyleChange"), byMe(R"({"textColor": "black", "textStyle": ""})"));
  Try("removeDynamicIndicator");
  EXPECT_THAT(page.Events("onRemoveDynamicIndicator"), byMe("{}"));
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnDynamicIndicatorUpdated).size(), 3u);
}

TEST_F(DynamicIndicators, ThatAreGoneAlreadyAreNoNews) {
  Meeting::RaiseApp([](auto& sink) {
    sink.OnTimerUpdateIndication({}, {"app-1", Meeting::NodeId(1), 2, 1, "0", "60000", "{}"}, kConfInstMain);
  });
  EXPECT_THAT(page.Events("onSetDynamicIndicator"), testing::IsEmpty());
}

// Participants may show as many as their clients let them.
TEST_F(DynamicIndicators, CostTheSameHoweverManyThereAre) {
  struct CountingMeeting : VexaConfAppDelegate {
    bool ConvertUserIdForConfInst(uint32_t type, uint32_t kind, uint32_t userId, uint32_t& converted) override {
      ++lookUps;
      return VexaConfAppDelegate::ConvertUserIdForConfInst(type, kind, userId, converted);
    }
    int lookUps = 0;
  } meeting;
  host.module().SetConfAppDelegate(&meeting);
  const auto change = [&] {
    meeting.lookUps = 0;
    EXPECT_EQ(Try("setDynamicIndicator", R"({"timer": {"action": "start", "direction": "up"}})"), "");
    return meeting.lookUps;
  };
  Show("app-1", 1);
  const int alone = change();
  for (int i = 0; i < 100; ++i) Show("other-" + std::to_string(i), 1);
  EXPECT_EQ(change(), alone);
  EXPECT_EQ(page.Events("onSetDynamicIndicator").size(), 2u);
  host.module().SetConfAppDelegate(nullptr);
}

TEST_F(DynamicIndicators, NeedTheirSwitchesAndARole) {
  const auto expect = [&](const char* change, const char* get, const char* remove) {
    Show("app-1", 1);
    TryAll({{"setDynamicIndicator", R"({"text": "mine"})", change},
            {"setDynamicIndicatorStyle", "{}", change},
            {"getDynamicIndicator", "{}", get},
            {"removeDynamicIndicator", "{}", remove}});
  };
  Change([](platform::MeetingRoom& room) { room.app.indicators = false; });
  expect("10188", "10188", "");
  Change(
      [](platform::MeetingRoom& room) { room.app.indicators = room.item.isWebinar = room.info.imWebinarAttendee = true; });
  expect("10188", "", "10188");
  // A host may ask, and hears what the meeting says.
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.app.maySetIndicators = false; });
  expect("10251", "", "10253");
  Change([](platform::MeetingRoom& room) { room.indicators.clear(); });
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "10252");
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  expect("10188", "10188", "10188");
  Change([](platform::MeetingRoom& room) { room.app.maySetIndicators = true; });
  expect("", "", "");
  ChangeAccount([](VexaUserRecord& user) { user.flags &= ~VexaUserRecord::kDynamicIndicators; });
  expect("10188", "10188", "10188");
}

TEST_F(DynamicIndicators, OfADocumentBelongToTheDocumentsApp) {
  ChangeAccount([](VexaUserRecord& user) { user.labApps[48] = {.appId = "documents", .index = 48, .enable = true}; });
  tests::Page document = OpenPage({.appId = "app-2", .env = 1, .type = 9});
  Listen(document);
  EXPECT_EQ(document.Call("setDynamicIndicator", Parse(R"({"text": "theirs"})")).error(), "");
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "");
  EXPECT_THAT(Meeting::Lock()->Here().indicators, testing::ElementsAre(testing::Key("app-1"), testing::Key("documents")));
  const std::vector<Json::Value> heard = document.Events("onSetDynamicIndicator");
  ASSERT_EQ(heard.size(), 1u);
  EXPECT_EQ(heard[0]["text"], "theirs");
}

TEST_F(DynamicIndicators, SayWhyNot) {
  TryAll({
      {"getDynamicIndicator", "{}", "10146"},
      {"removeDynamicIndicator", "{}", "10145"},
      {"extendDynamicIndicator", R"({"extendDuration": 1})", "10146"},
      {"extendDynamicIndicator", R"({"extendDuration": 0})", "10002"},
      {"extendDynamicIndicator", R"({"extendDuration": 18446744073709551615})", "10002"},
      {"setDynamicIndicatorStyle", "{}", "10146"},
      {"setDynamicIndicator", "{}", "10002"},
      {"setDynamicIndicator", R"({"text": "\n", "timer": 5})", "10002"},
      {"setDynamicIndicator", R"({"timer": {"action": "start"}})", "10002"},
      {"setDynamicIndicator", R"({"timer": {"action": "pause"}})", "10144"},
      {"setDynamicIndicator", R"({"text": "123456789012345678901"})", "10149"},
      {"setDynamicIndicator", R"({"text": "1234567890\r\n1234567890"})", ""},
      {"setDynamicIndicator", R"({"timer": {"action": "pause"}})", "10144"},
      {"extendDynamicIndicator", R"({"extendDuration": 1})", "10254"},
  });
  EXPECT_EQ(Shown()["text"], "12345678901234567890");
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Try("setDynamicIndicator", "{\"text\": \"" + std::string(240'000, '\n') + "\"}"), "10002");
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4)) << "others wait meanwhile";
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try("removeDynamicIndicator"), "10001");
}

TEST_F(DynamicIndicators, ThatTheMeetingDoesNotAnswerFailInTheEnd) {
  auto& sinks = platform::meeting::TheSinks().app;
  sinks.Call([&](auto& sink) { sinks.Remove(&sink); });
  const tests::Reply lost = page.Call("setDynamicIndicator", Parse(R"({"text": "Hello"})"));
  ASSERT_FALSE(lost.arrived());
  host.Advance(15 * 60 * 1000);
  EXPECT_EQ(lost.error(), "10001");
  Change([](platform::MeetingRoom& room) { room.indicators.clear(); });
  const tests::Reply waiting = page.Call("setDynamicIndicator", Parse(R"({"text": "Hello"})"));
  ASSERT_FALSE(waiting.arrived());
  host.module().ReleaseConfService();
  EXPECT_EQ(waiting.error(), "10001");
}

// The meeting shows five at most. Those that are there can still be changed.
TEST_F(DynamicIndicators, AreFive) {
  for (const char* app : {"a", "b", "c", "d", "app-1"}) Show(app, 1);
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "");
  Change([](platform::MeetingRoom& room) { room.indicators.erase("app-1"); });
  Show("e", 1);
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "10290");
}

TEST_F(DynamicIndicators, OfOthersAreTheHosts) {
  const int ada = Meeting::AddPerson("Ada");
  Show("app-1", ada);
  EXPECT_EQ(Try("setDynamicIndicator", R"({"timer": {"action": "pause"}})"), "10144");
  EXPECT_EQ(Try("extendDynamicIndicator", R"({"extendDuration": 1})"), "10222");
  EXPECT_EQ(Try("setDynamicIndicatorStyle"), "10222");
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "10144");
  Change([](platform::MeetingRoom& room) { room.info.kind = MeetingInfo::kKindThree; });  // shows none, but keeps them
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "10144");
  Change([](platform::MeetingRoom& room) { room.info.kind = 0; });
  EXPECT_EQ(Try("removeDynamicIndicator"), "10147");
  EXPECT_FALSE(host.service().RemoveAndSendDynamicIndicator("app-1"));
  Change([](platform::MeetingRoom& room) { room.status.hasHostPrivilege = true; });
  EXPECT_EQ(Try("removeDynamicIndicator"), "");
  EXPECT_EQ(Try("getDynamicIndicator"), "10146");
  Show("app-1", ada);
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "");
  EXPECT_EQ(Shown()["text"], "mine");
  Show("app-1", ada);
  EXPECT_TRUE(host.service().RemoveAndSendDynamicIndicator("app-1"));
  EXPECT_EQ(Try("getDynamicIndicator"), "10146");
}

}  // namespace
