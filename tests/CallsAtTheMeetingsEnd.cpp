// The meeting's service is released while its pages wait for the user, the window or the meeting.
#include "tests/support/PageTest.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace {

using namespace quol_apps;

struct CallsAtTheMeetingsEnd : tests::MeetingPageTest {
  struct SilentMeeting : VexaConfAppDelegate {
    bool GetUserInfoMeetingToken(const Text&) override { return true; }
    // Runs onLeave while the caller is still on the stack, so a test can release the service in
    // the middle of the call. An empty std::function throws std::bad_function_call, so onLeave
    // must be set before a leave gets this far.
    bool LeaveConference() override {
      onLeave();
      return true;
    }
    std::function<void()> onLeave;
  } meeting;

  CallsAtTheMeetingsEnd() { host.module().SetConfAppDelegate(&meeting); }
  // The delegate is a member of this fixture and dies before the base class does, so the module
  // has to drop its pointer here.
  ~CallsAtTheMeetingsEnd() override { host.module().SetConfAppDelegate(nullptr); }
};

TEST_F(CallsAtTheMeetingsEnd, FailOnceWhomeverTheyWaitFor) {
  std::vector<tests::Reply> replies = {page.Call("setScreenName", tests::Parse(R"({"screenName": "Eve"})")),
                                       page.Call("leaveMeeting", tests::Parse(R"({"newHost": ""})")),
                                       page.Call("stopShareScreen"), page.Call("qxGetUserInfoMeetingToken")};
  // A reply that had already come would prove nothing about the release below.
  for (const tests::Reply& reply : replies) ASSERT_FALSE(reply.arrived());
  const auto [requestId, request] = Prompts().front();
  const tests::Reply dialog = page.Call("showMeetingInvitationDialog");  // perhaps begun, perhaps not
  host.module().ReleaseConfService();
  host.Run();

  // The next meeting's window has no say in them.
  host.module().GetConfService(true)->OnJsSdkCallConsentResultFromUI(requestId, 0, request);
  // One reply each: the late consent must not add a second to the failure that the release
  // brought.
  for (const tests::Reply& reply : replies) {
    EXPECT_EQ(reply.count(), 1u);
    EXPECT_EQ(reply.error(), "10001");
  }
  EXPECT_EQ(dialog.count(), 1u);
  EXPECT_NE(dialog.error(), "");
}

// A page may outlive its meeting.
TEST_F(CallsAtTheMeetingsEnd, AreNotAllowedForTheNextMeeting) {
  const auto rename = [this] { page.Call("setScreenName", tests::Parse(R"({"screenName": "Eve"})")); };
  rename();
  Decide(0, /*remember=*/true);
  rename();
  EXPECT_EQ(Prompts().size(), 1u);
  host.module().ReleaseConfService();
  host.Run();
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  rename();
  // The count runs over both meetings: one prompt from the first, where the remembered consent
  // spared the second rename, and one from the new service.
  EXPECT_EQ(Prompts().size(), 2u);
}

TEST_F(CallsAtTheMeetingsEnd, ButTheOneThatEndsItSucceeds) {
  // Ends the meeting inside the leave itself and drains the queued tasks, so the reply has to
  // outlast the service.
  meeting.onLeave = [this] {
    host.module().ReleaseConfService();
    while (platform::RunOne()) {
    }
  };
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = false; });
  EXPECT_EQ(Try("leaveMeeting", R"({"newHost": ""})"), "");
}

}  // namespace
