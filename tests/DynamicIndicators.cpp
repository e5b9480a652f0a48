// The label or the timer that an app shows to the whole meeting.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

struct DynamicIndicators : tests::MeetingPageTest {
  DynamicIndicators() {
    Change([](platform::MeetingRoom& room) {
      VexaUserRecord user = *room.userRecord;
      user.flags |= VexaUserRecord::kDynamicIndicators;
      room.userRecord = std::make_shared<VexaUserRecord>(user);
    });
    page.Call("config", Parse(R"({"js_api_lists": ["onSetDynamicIndicator", "onExtendDynamicIndicator",
                                  "onDynamicIndicatorStyleChange", "onRemoveDynamicIndicator"]})"));
  }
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
  EXPECT_EQ(page.Events("onSetDynamicIndicator").size(), 7u);
  EXPECT_EQ(page.Events("onExtendDynamicIndicator").size(), 5u);
  EXPECT_EQ(page.Events("onDynamicIndicatorStyleChange").size(), 2u);
  EXPECT_EQ(page.Events("onRemoveDynamicIndicator").size(), 1u);
}

TEST_F(DynamicIndicators, SayWhyNot) {
  TryAll({
      {"getDynamicIndicator", "{}", "10146"},
      {"removeDynamicIndicator", "{}", "10145"},
      {"extendDynamicIndicator", R"({"extendDuration": 1})", "10146"},
      {"extendDynamicIndicator", R"({"extendDuration": 0})", "10002"},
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
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try("removeDynamicIndicator"), "10001");
}

// The meeting shows five at most. Those that are there can still be changed.
TEST_F(DynamicIndicators, AreFive) {
  for (const char* app : {"a", "b", "c", "d", "app-1"}) Show(app, 1);
  EXPECT_EQ(Try("setDynamicIndicator", R"({"text": "mine"})"), "");
  Change([](platform::MeetingRoom& room) { room.indicators.extract("app-1").key() = "e"; });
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
  EXPECT_EQ(Try("removeDynamicIndicator"), "10147");
  EXPECT_FALSE(host.service().RemoveAndSendDynamicIndicator("app-1"));
  Change([](platform::MeetingRoom& room) { room.status.hasHostPrivilege = true; });
  EXPECT_EQ(Try("removeDynamicIndicator"), "");
  EXPECT_EQ(Try("getDynamicIndicator"), "10146");
}

}  // namespace
