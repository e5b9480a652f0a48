// In a meeting, an app opens with a token that only the meeting can give, in its own time.
#include <thread>

#include "platform/meeting/Meeting.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

using platform::Meeting;
using AppContextRequest = KX_webservice::MarketplaceVexaGetAppContext;

struct MeetingToken : testing::Test {
  MeetingToken() {
    Meeting::Start();
    quol_apps::VexaUserRecord user;
    user.contextText = "signed-context";
    user.launcherAppId = "launcher";
    user.launcherHomeUrl = "https://launcher.example.com/";
    Meeting::Lock()->Here().userRecord = std::make_shared<const quol_apps::VexaUserRecord>(user);
  }
  size_t Asked() { return Meeting::Lock()->tokenRequests.size(); }
  // Answers the request with this number, counted from 1, as the meeting does.
  void Give(const Text& token, uint32_t number) {
    host.apps().OnGetMyMeetingUserToken(token, !token.IsEmpty(), number);
    host.Run();
  }
  int Results() { return static_cast<int>(host.sink->Calls(&quol_apps::IVexaSink::OnAppOpen).size()); }

  tests::Host host{{.process = Kor::kMeetingProcess}};
};

TEST_F(MeetingToken, GoesWithTheRequestForTheAppsContext) {
  const tests::Page page = host.OpenApp("app-1", 1);
  EXPECT_EQ(Asked(), 1u);
  EXPECT_TRUE(host.marketplace.SentTypes().empty());
  Give("token-1", 1);
  Give("token-2", 2);  // the launcher wants one for a token of its own
  ASSERT_EQ(host.marketplace.Sent<AppContextRequest>().size(), 1u);
  EXPECT_EQ(host.marketplace.Sent<AppContextRequest>()[0]->mMeetingToken, "token-1");
  EXPECT_FALSE(host.marketplace.Sent<AppContextRequest>()[0]->mTokenRequestId.IsEmpty());
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  Give("token-3", 1);
  EXPECT_EQ(host.marketplace.Sent<AppContextRequest>().size(), 1u) << "a second answer changes nothing";
  EXPECT_FALSE(host.Logged("token-1") || host.Logged("token-2"));
}

TEST_F(MeetingToken, ThatNeverComesEndsTheOpenOnce) {
  host.OpenApp("app-1", 1);
  host.Advance(119000);
  EXPECT_EQ(Results(), 0);
  host.Advance(1000);
  EXPECT_EQ(Results(), 1);
  Give("too late", 1);
  EXPECT_EQ(Results(), 1);
  EXPECT_TRUE(host.marketplace.Sent<AppContextRequest>().empty());
}

// A call of the app's first page waits for a new token of the app, which is asked for with one of the meeting's own.
TEST_F(MeetingToken, ThatNeverComesForOneOpenIsNoMatterForTheAppsOtherPage) {
  tests::Page page = host.OpenAppInMeeting("app-1");
  const Json::Value names = tests::Parse(R"({"js_api_lists": ["getSupportedJsApis"]})");
  EXPECT_EQ(page.Call("config", names).error(), "");
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis::kType, tests::Parse(R"({"apis": []})"));
  {
    quol_apps::ModuleLock::Hold hold;
    quol_apps::QuolAppDataCache::GetInstance()->RemoveCachedVexaToken("app-1", 1);
  }
  const tests::Reply reply = page.Call("getSupportedJsApis");
  host.Run();
  ASSERT_EQ(Asked(), 1u);
  host.OpenApp("app-1", 1);
  ASSERT_EQ(Asked(), 2u);
  const std::vector<uint32_t> numbers = Meeting::Lock()->tokenRequests;
  Give({}, numbers[1]);
  EXPECT_FALSE(reply.arrived());
  Give("token", numbers[0]);
  EXPECT_EQ(reply.error(), "");
}

// Both ask the marketplace for a token of the same launcher.
TEST_F(MeetingToken, OfTheLastMeetingIsNothingToTheNextOne) {
  constexpr uint32_t kLauncherToken = KX_webservice::MarketplaceVexaLauncherToken::kType;
  const auto open = [&] { return host.OpenAppInMeeting("app-1"); };
  host.marketplace.Hold(kLauncherToken);
  open();
  host.module().ReleaseConfService();
  host.Run();
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  const tests::Page page = open();
  const std::vector<platform::WebRequest> waiting = host.marketplace.Waiting(kLauncherToken);
  ASSERT_EQ(waiting.size(), 2u);
  waiting[0].Reply({.status = 401});
  host.Run();
  host.marketplace.LetGo(kLauncherToken);
  host.Run();
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
}

// The room, or my role, has changed since the app's token was asked for. Who waits for it gets one of now.
TEST_F(MeetingToken, OfTheRoomBeforeIsAskedForAnew) {
  constexpr uint32_t kContext = AppContextRequest::kType;
  for (const quol_apps::VExaRunningEnv env : {quol_apps::kMeetingEnv, quol_apps::kMeetingDirectChatEnv}) {
    tests::Page page = host.OpenAppInMeeting("app-1", env);
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["getSupportedJsApis"]})")).error(), "");
    host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis::kType, tests::Parse(R"({"apis": []})"));
    host.service().ClearMeetingEnvTokens();
    host.marketplace.Hold(kContext);
    const tests::Reply reply = page.Call("getSupportedJsApis");
    tests::AnswerTokenRequests(host);
    ASSERT_EQ(host.marketplace.Waiting(kContext).size(), 1u);
    host.service().ClearMeetingEnvTokens();
    host.marketplace.LetGo(kContext);
    host.Run();
    EXPECT_FALSE(reply.arrived());
    tests::AnswerTokenRequests(host);
    EXPECT_EQ(reply.error(), "");
  }
}

TEST_F(MeetingToken, ThatIsRefusedLeavesTheInstallStateOpen) {
  Text requestId;
  EXPECT_TRUE(host.service().CheckAppInstallState("app-1", requestId));
  Give({}, 1);
  const auto states = host.ui->Calls(&quol_apps::IVexaServiceUISink::OnAppInstallState);
  ASSERT_EQ(states.size(), 1u);
  EXPECT_EQ(std::get<0>(states[0]).installState, 0);
  EXPECT_EQ(std::get<2>(states[0]), requestId);
}

// The meeting answers from a thread of its own, as soon as it can.
TEST_F(MeetingToken, EndsEachOpenOnceWhenItComesFromOtherThreads) {
  constexpr int kOpens = 100;
  std::jthread meeting([this](std::stop_token stop) {
    for (uint32_t answered = 0; !stop.stop_requested();)
      if (answered < Asked()) host.apps().OnGetMyMeetingUserToken("token", 1, ++answered);
  });
  for (int i = 0; i < kOpens; ++i) host.OpenApp("app-1", 1);
  for (int i = 0; i < 6000 && Results() < kOpens; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    host.Run();
  }
  EXPECT_EQ(Results(), kOpens);
}

}  // namespace
