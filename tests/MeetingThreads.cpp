// The meeting's events come while everybody asks about it, moves through it, and it ends and begins again.
#include <atomic>
#include <thread>

#include "tests/support/MeetingTest.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"

namespace {

using namespace quol_apps;
using tests::Meeting;
using tests::MeetingPlace;

using MeetingThreads = tests::MeetingPageTest;

TEST_F(MeetingThreads, AskWhileTheMeetingChangesAndEnds) {
  const int ada = Meeting::AddPerson("Ada");
  std::atomic<bool> done = false;
  auto repeat = [&](auto body) {
    return std::jthread([&done, body] {
      while (!done) body();
    });
  };
  {
    platform::MainThread client;
    auto asks = [=] {
      ModuleLock::Hold door;
      IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
      meeting.GetParticipantList(1, {});
      meeting.GetMyUserId();
      meeting.ToggleParticipantsAudio({Meeting::UserId(ada)}, true);
    };
    std::jthread asking[] = {repeat(asks), repeat(asks)};
    std::jthread moving = repeat([] {
      for (MeetingPlace place : {MeetingPlace::GreenRoom, MeetingPlace::NewRoom, MeetingPlace::Main}) Meeting::MoveMe(place);
    });
    for (int i = 0; i < 50; ++i) {
      ModuleLock::Hold door;
      IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
      meeting.UnloadMeetingBridgeModule();
      EXPECT_EQ(meeting.GetConfStatus(), 0u);
      EXPECT_TRUE(meeting.LoadMeetingBridgeModule());
    }
    done = true;
  }
  EXPECT_EQ(Meeting::BridgeUsers(), 1);
}

}  // namespace
