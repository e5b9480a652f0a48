// The meeting's events come while everybody asks about it, moves through it, and it ends and begins again.
#include <atomic>
#include <semaphore>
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
      ModuleLock::Hold hold;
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
      ModuleLock::Hold hold;
      IConfAppDelegate& meeting = *VexaInterfaceImpl::GetConfAppDelegate();
      meeting.UnloadMeetingBridgeModule();
      EXPECT_EQ(meeting.GetConfStatus(), 0u);
      EXPECT_TRUE(meeting.LoadMeetingBridgeModule());
    }
    done = true;
  }
  EXPECT_EQ(Meeting::BridgeUsers(), 1);
}

// The meeting ends and the next one begins in the midst of its events and of pages' calls.
TEST_F(MeetingThreads, AreServedByOneHelperAfterTheOther) {
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onMeetingConfigChanged", "onParticipantChange"]})"));
  std::vector<tests::Reply> replies;
  {
    platform::MainThread client;
    std::atomic<bool> done = false;
    std::jthread events([&] {
      while (!done) {
        std::binary_semaphore delivered{0};
        Meeting::RaiseUI([](IKorConfUIAPI& sink) {
          for (uint32_t command : {1, 50, 54, 143}) sink.OnUserEvent(command, Meeting::UserId(1));
        });
        Meeting::RaiseRooms([](qx::new_bo::IBOControlSink& sink) { sink.OnBreakoutRoomsConfigured(true); });
        Meeting::MoveMe(MeetingPlace::GreenRoom);
        Meeting::MoveMe(MeetingPlace::Main);
        platform::Post([&] { delivered.release(); });
        delivered.acquire();
      }
    });
    for (int i = 0; i < 30; ++i) {
      replies.push_back(page.Call("getMeetingContext"));
      host.module().ReleaseConfService();
      EXPECT_NE(host.module().GetConfService(true)->InitVexaService(), 0u);
    }
    done = true;
  }
  for (const tests::Reply& reply : replies) EXPECT_EQ(reply.count(), 1u);
  EXPECT_EQ(Meeting::BridgeUsers(), 1);
}

}  // namespace
