// Pages use the meeting's assistant: its summary, and questions about the meeting.
#include "tests/support/PageTest.h"

namespace {

using platform::Meeting;
using tests::Parse;

using MeetingAssistant = tests::MeetingPageTest;

// Switches the meeting's summary and queries on and off through the page API, and sets who may
// ask. Each TryAll row holds a call, its JSON and the error code expected, empty for success. Rows
// run in order and build on each other: the second "start" fails because the first one worked.
TEST_F(MeetingAssistant, StartsAndStops) {
  TryAll({{"qxSetMeetingSummaryStatus", R"({"status": "Start"})", "10002"},
          {"qxSetMeetingSummaryStatus", R"({"status": "stop"})", "10271"},
          {"qxSetMeetingSummaryStatus", R"({"status": "start"})", ""},
          {"qxSetMeetingSummaryStatus", R"({"status": "start"})", "10270"},
          {"qxSetMeetingQueryStatus", R"({"status": "stop"})", "10273"},
          {"qxSetMeetingQueryStatus", R"({"status": "start"})", ""},
          {"qxSetMeetingQueryStatus", R"({"status": "start"})", "10272"},
          {"qxSetMeetingQueryStatus", R"({"status": "stop"})", ""}});
  Change([](platform::MeetingRoom& room) { room.status.summaryState |= 8; });  // a flag beside the state
  EXPECT_EQ(page.Call("qxGetMeetingSummaryStatus").result()["status"], "started");
  EXPECT_EQ(page.Call("qxGetMeetingQueryStatus").result()["status"], "stopped");

  Meeting::Lock()->refuses = true;
  TryAll({{"qxSetMeetingSummaryStatus", R"({"status": "stop"})", "10001"}});
  // Without a delegate the summary call fails with 10001 before its missing status matters, while
  // the query call still answers 10002.
  host.module().SetConfAppDelegate(nullptr);
  TryAll({{"qxSetMeetingSummaryStatus", "{}", "10001"}, {"qxSetMeetingQueryStatus", "{}", "10002"}});
}

TEST_F(MeetingAssistant, KnowsWhoMayAsk) {
  page.Call("config", Parse(R"({"js_api_lists": ["qxOnMeetingQueryPrivilegeSettingChange"]})"));
  Change([](platform::MeetingRoom& room) {
    // Entries without an id or a description are left out, so 2 and 1 remain in this order. An
    // empty notice is no reason to drop one.
    room.queryPrivileges = {{2, "Hosts", "note"}, {0, "No id", ""}, {3, "", "no description"}, {1, "All", ""}};
    room.status.queryRight = 1;
  });
  // 257 cut to a byte would be 1, which is a valid id, so the range has to be checked before any
  // narrowing.
  TryAll({{"qxSetMeetingQueryPrivilegeSetting", R"({"setting": 257})", "10002"},
          {"qxSetMeetingQueryPrivilegeSetting", R"({"setting": "1"})", "10002"},
          {"qxSetMeetingQueryPrivilegeSetting", R"({"setting": 2})", ""}});
  EXPECT_EQ(page.Call("qxGetMeetingQueryPrivilegeSetting").result(), Parse(R"({"currentSetting": 2, "locked": false,
      "settings": [{"id": 2, "description": "Hosts", "notice": "note"}, {"id": 1, "description": "All", "notice": ""}]})"));
  const std::vector<Json::Value> changes = page.Events("qxOnMeetingQueryPrivilegeSettingChange");
  // Only the setting that was accepted raises an event, not the two refused ones.
  ASSERT_EQ(changes.size(), 1u);
  EXPECT_EQ(changes[0]["id"], 2);
  EXPECT_EQ(changes[0]["description"], "Hosts");
  EXPECT_EQ(page.Call("qxMyMeetingQueryPrivileges").result(),
            Parse(R"({"canStartQuery": true, "canSetPrivilege": false, "bAdmitted": true})"));
  Change([](platform::MeetingRoom& room) { room.item.meetingQuery = false; });
  EXPECT_EQ(Try("qxMyMeetingQueryPrivileges"), "10001");
}

}  // namespace
