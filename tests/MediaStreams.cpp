// Apps that stream the meeting's media, as the meeting's window sees them.
#include "tests/support/MeetingTest.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/meeting/ILvsxUISink.h"
#include "vExa/meeting/LvsxServiceHelper.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace {

using namespace quol_apps;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingPlace;

// Starts, stops and times out media streams through LvsxServiceHelper and checks both what it
// lists and what it tells its sink. The fixture is that sink: once a test passes it to
// SetLvsxUISink, callbacks land in told and ready. Reports are pushed into the test room, and
// SyncLvsxAppInstances brings them into the helper's records. Time passes only through
// host.Advance, in milliseconds.
struct MediaStreams : tests::MeetingPageTest, ILvsxUISink {
  using Told = std::tuple<uint32_t, Text, uint32_t>;
  void OnLvsxAppStatus(uint32_t owner, const Text& appId, uint32_t status) override {
    told.push_back({owner, appId, status});
  }
  void OnLvsxSinkReady() override { ++ready; }

  // The instance id is 100 plus the number of reports so far, so the first gets 100, the second
  // 101, and no two in a room collide.
  static void Report(int person, const Text& appId, uint32_t state, uint32_t reason = 0, uint32_t flags = 0) {
    LvsxAppStatusInfo report;
    report.appInstId = 100 + static_cast<uint32_t>((*Meeting::Lock())[MeetingPlace::Main].lvsxReports.size());
    report.ownerIndex = Meeting::NodeId(person);
    report.appId = appId;
    report.state = state;
    report.reason = reason;
    report.flags = flags;
    Change([&](platform::MeetingRoom& room) { room.lvsxReports.push_back(report); });
  }
  // Keeps the helper's order, because one test checks who comes first.
  std::vector<std::pair<Text, uint32_t>> Listed() {
    std::vector<LvsxAANAppInfo> apps;
    std::vector<std::pair<Text, uint32_t>> listed;
    EXPECT_TRUE(streams.GetLvsxAANListInfo(apps));
    for (const LvsxAANAppInfo& app : apps) listed.emplace_back(app.appId, app.status);
    return listed;
  }

  const int ada = Meeting::AddPerson("Ada");
  const uint32_t mine = Meeting::NodeId(1);
  // Tests empty this with std::exchange, so that the next check sees only newer calls.
  std::vector<Told> told;
  int ready = 0;
  LvsxServiceHelper streams;
};

TEST_F(MediaStreams, TakeOverWhatStreamsAlready) {
  Change([](platform::MeetingRoom& room) {
    room.lvsxApps = {{"mine", 1, 1, 0}, {"off", 0, 0, 0}};
    room.status = {};
  });
  Report(ada, "others", 1);
  Report(ada, "paused", 2);
  Report(ada, "late", 3, 1);  // a start of hers that timed out is no business of mine
  Report(1, "late", 3, 1);
  Report(1, "mine", 1);
  Report(1, "auto", 1, 0, 1);
  streams.Records().SyncLvsxAppInstances();
  // A second pass over the same reports must not list anything twice.
  streams.Records().SyncLvsxAppInstances();
  using Entry = std::pair<Text, uint32_t>;
  // State 1 becomes 5 for my stream, 4 for hers and 16 with flag 1. "mine" is in both the room's
  // apps and the reports but is listed once, and "off" not at all.
  EXPECT_THAT(Listed(), testing::UnorderedElementsAre(Entry{"mine", 5}, Entry{"auto", 16}, Entry{"late", 3},
                                                      Entry{"others", 4}, Entry{"paused", 13}));
  for (size_t i = 0; i < 3; ++i) EXPECT_NE(Listed()[i].first, "others");  // mine come first
  std::vector<Text> active;
  streams.GetLvsxAppList(active);
  EXPECT_THAT(active, ElementsAre("mine"));
}

// A start has two minutes. Asking again meanwhile doesn't give it more.
TEST_F(MediaStreams, AStartTimesOut) {
  streams.SetLvsxUISink(nullptr);
  streams.SetLvsxUISink(this);
  EXPECT_EQ(ready, 1);
  EXPECT_EQ(streams.UpdateLvsxAppState(mine, "app", 6), 1u);
  host.Advance(60000);
  EXPECT_EQ(streams.UpdateLvsxAppState(mine, "app", 6), 1u);
  EXPECT_THAT(std::exchange(told, {}), ElementsAre(Told{mine, "app", 2}, Told{mine, "app", 2}));
  // 119 seconds after the first request, one short of its end. Had the second request restarted
  // the clock, the timeout below would come a minute later.
  host.Advance(59000);
  EXPECT_TRUE(told.empty());
  streams.RemoveLvsxUISink();
  host.Advance(1000);  // nobody to tell: it comes again
  streams.SetLvsxUISink(this);
  EXPECT_TRUE(told.empty());
  // The timeout that found no sink is told within two more minutes, and then only once.
  host.Advance(120000);
  EXPECT_THAT(std::exchange(told, {}), ElementsAre(Told{mine, "app", 3}));
  host.Advance(240000);
  EXPECT_TRUE(told.empty());
}

// The meeting reports on another thread, and may be quicker than the return of the call that starts a stream.
TEST_F(MediaStreams, AStartKeepsAReportThatOvertookIt) {
  struct QuickMeeting : VexaConfAppDelegate {
    // Reports before it returns, so the running state is recorded while UpdateLvsxAppState is
    // still waiting for its answer.
    bool UpdateLvsxAppStatus(const Text&, uint32_t, uint32_t) override { return report(), true; }
    std::function<void()> report;
  } meeting;
  meeting.report = [this] {
    Report(1, "app", kReportRuns);
    streams.Records().SyncLvsxAppInstances();
  };
  streams.SetLvsxUISink(this);
  host.module().SetConfAppDelegate(&meeting);
  for (const char* before : {"unknown", "running already"}) {
    EXPECT_EQ(streams.UpdateLvsxAppState(mine, "app", kActionStart), 1u);
    // Had the start overwritten the report, it would time out here and "app" would no longer be
    // running.
    host.Advance(120000);
    EXPECT_THAT(Listed(), ElementsAre(std::pair<Text, uint32_t>("app", kLvsxRunning))) << before;
  }
  EXPECT_TRUE(told.empty());
  // The delegate is a local of this test, so the module must let go of it first.
  host.module().SetConfAppDelegate(nullptr);
}

TEST_F(MediaStreams, OnlyTheHostAndTheOwnerDecide) {
  streams.SetLvsxUISink(this);
  EXPECT_EQ(streams.UpdateLvsxAppState(Meeting::NodeId(ada), "app", 6), 1u);
  EXPECT_THAT(told, ElementsAre(Told{Meeting::NodeId(ada), "app", 11}));  // her client will tell how it goes
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(streams.UpdateLvsxAppState(Meeting::NodeId(ada), "app", 3), 0u);
  EXPECT_EQ(streams.UpdateLvsxAppState(Meeting::UserId(1), "app", 6), 0u);  // a user id is no owner
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(streams.UpdateLvsxAppState(mine, "app", 6), 0u);
  // None of the refused requests told the sink anything.
  EXPECT_EQ(told.size(), 1u);
}

}  // namespace
