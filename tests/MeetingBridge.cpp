// The bridge's library comes whole, in part or not at all, and a second meeting follows the first.
#include "tests/support/MeetingTest.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace {

using namespace quol_apps;
using tests::Meeting;
using tests::MeetingObject;

// Loads and unloads the meeting's bridge module, with parts missing or the meeting already over,
// and checks that nothing stays behind. BridgeUsers counts who still holds the bridge, and
// Listener records the commands that reach a client's sink. A sink hears only between its adding
// and its removal or the unloading of the module.
struct Listener : IKorConfUIAPI {
  void OnConfEvent(uint32_t command, uint64_t) override { heard.push_back(command); }
  std::vector<uint32_t> heard;
};

struct MeetingBridge : tests::MeetingTest {
  // Each test starts without a bridge and loads its own, since loading a second time returns
  // false.
  MeetingBridge() { meeting.UnloadMeetingBridgeModule(); }

  // Waits for the event to be delivered before it reads, and empties the list, so each call
  // returns only its own commands.
  std::vector<uint32_t> HeardAfter(uint32_t command) {
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnConfEvent(command, 0); });
    platform::WaitUntilIdle();
    return std::exchange(listener.heard, {});
  }
  Listener listener;
};

struct Fault {
  const char* name;
  std::function<void()> make;
  const char* log;
};

TEST_F(MeetingBridge, EndsWhatItStartedWhenAPartIsMissing) {
  const Fault faults[] = {
      {"no library", [] { platform::SetAvailable(platform::Service::MeetingBridge, false); },
       "meeting bridge module load fail."},
      {"no end", [] { Meeting::SetBridgeLibrary("libqxmeetingbridge-WITHOUT_TERM.so"); },
       "meeting bridge init or term api get fail."},
      {"no module", [] { Meeting::SetAvailable(MeetingObject::BridgeExport, false); }, "meeting bridge get interface fail."},
      {"no meeting", [] { Meeting::SetAvailable(MeetingObject::BridgeInst, false); }, "meeting bridge get instance fail."},
      {"an export less", [] { Meeting::SetBridgeLibrary("libqxmeetingbridge-WITHOUT_MEETING_BY_TYPE.so"); },
       "meeting bridge get instance fail."}};
  for (const Fault& fault : faults) {
    SCOPED_TRACE(fault.name);
    // Undoes the previous fault. The new one is made after Start, so that it is the only thing
    // wrong with a fresh meeting.
    platform::Reset();
    Meeting::Start();
    fault.make();
    EXPECT_FALSE(meeting.LoadMeetingBridgeModule());
    EXPECT_THAT(platform::Logs::Lines(), testing::Contains(testing::HasSubstr(fault.log)));
    // Whatever was started before the missing part was noticed has been given back.
    EXPECT_EQ(Meeting::BridgeUsers(), 0);
    EXPECT_EQ(meeting.GetConfStatus(), 0u);

    platform::Reset();
    Meeting::Start();
    EXPECT_TRUE(meeting.LoadMeetingBridgeModule());  // a later try finds it whole
    EXPECT_EQ(meeting.GetConfStatus(), 15u);
    meeting.UnloadMeetingBridgeModule();
  }
}

TEST_F(MeetingBridge, ServesOneMeetingAfterTheOther) {
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(meeting.LoadMeetingBridgeModule());
    // The refused second load must not count as another user, or one unload would not bring the
    // count back to 0.
    EXPECT_FALSE(meeting.LoadMeetingBridgeModule());
    EXPECT_EQ(Meeting::BridgeUsers(), 1);
    meeting.AddMeetingBridgeEventSink(&listener);
    // Adding the same sink twice still delivers each event once.
    meeting.AddMeetingBridgeEventSink(&listener);
    EXPECT_THAT(HeardAfter(500), testing::ElementsAre(500));

    if (i == 1) Meeting::End();  // before the module lets go of it
    EXPECT_TRUE(meeting.UnloadMeetingBridgeModule());
    EXPECT_EQ(Meeting::BridgeUsers(), 0);
    EXPECT_EQ(meeting.GetMeetingTopic(), "");
  }
}

TEST_F(MeetingBridge, AClientsSinkHearsUntilItIsTakenBack) {
  meeting.AddMeetingBridgeEventSink(&listener);  // before there is a bridge: nothing to hear
  EXPECT_TRUE(HeardAfter(1).empty());
  meeting.LoadMeetingBridgeModule();
  meeting.RemoveMeetingBridgeEventSink(&listener);
  meeting.AddMeetingBridgeEventSink(&listener);
  EXPECT_THAT(HeardAfter(500), testing::ElementsAre(500));
  meeting.RemoveMeetingBridgeEventSink(&listener);
  EXPECT_TRUE(HeardAfter(500).empty());
  // Left in place on purpose: unloading alone must silence it.
  meeting.AddMeetingBridgeEventSink(&listener);
  meeting.UnloadMeetingBridgeModule();
  EXPECT_TRUE(HeardAfter(500).empty());
}

TEST_F(MeetingBridge, AClientsSinkIsTakenBackAfterTheMeetingToo) {
  for (const bool byUnloading : {false, true}) {
    meeting.LoadMeetingBridgeModule();
    meeting.AddMeetingBridgeEventSink(&listener);
    Meeting::End();
    // The cast gives both branches the type void, which the conditional operator needs.
    byUnloading ? void(meeting.UnloadMeetingBridgeModule()) : meeting.RemoveMeetingBridgeEventSink(&listener);
    Meeting::Start();
    EXPECT_TRUE(HeardAfter(500).empty()) << byUnloading;
    // After the first round the module is still loaded, and the next load would be refused.
    meeting.UnloadMeetingBridgeModule();
  }
}

}  // namespace
