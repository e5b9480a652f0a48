// Who the user is to an app may change in a meeting: the launcher is refreshed, and other apps open again.
#include <gmock/gmock.h>

#include <algorithm>

#include "tests/support/PageTest.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Page;
using tests::Parse;

struct UserContextInMeeting : tests::PageTest {
  UserContextInMeeting() : PageTest({.process = Kor::kMeetingProcess}) {
    host.service().InitVexaService();
    tests::AnswerTokensAtOnce(host);
  }
  static void Configure(Page& page) {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMyUserContextChange"]})")).error(), "");
  }
  Page Shown(const Text& appId, const Page& page) {
    instances.push_back({appId, page.url(), kMeetingEnv, page.id(), 1});
    return page;
  }
  size_t OpenedAgain() {
    host.Run();
    return std::ranges::count_if(host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>(),
                                 [](const auto& request) { return request->mOpenPurpose == kOpenAgain; });
  }
};

TEST_F(UserContextInMeeting, TheLauncherIsRefreshedAsSoonAsItListens) {
  VexaUserRecord user = *Meeting::Lock()->Here().userRecord;
  user.contextText = "context";
  Meeting::Lock()->Here().userRecord = std::make_shared<VexaUserRecord>(user);
  platform::WebServer::Lock()->accessKey = "key";
  const Page view(platform::WebView::Create());
  host.Run();
  ASSERT_TRUE(host.apps().OpenAppLauncher(view.id(), {.runningEnv = kMeetingEnv}, host.sink.get()));
  Page launcher = Shown("launcher", view);
  const auto expectRefreshes = [&](size_t count, const char* when) {
    EXPECT_EQ(launcher.Events("onMyUserContextChange").size(), count) << when;
    EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::RefreshLauncherApp),
                testing::AllOf(testing::SizeIs(count), testing::Each(testing::FieldsAre("launcher"))))
        << when;
  };

  host.service().NotifyLauncherAppRefreshOnMyUserContextChange("launcher", launcher.id());
  expectRefreshes(0, "before it listens");
  Configure(launcher);
  expectRefreshes(1, "once it listens");
  Configure(launcher);
  expectRefreshes(1, "and only once");
  host.service().NotifyLauncherAppRefreshOnMyUserContextChange("app-1", launcher.id());
  expectRefreshes(1, "for another app");
  host.service().NotifyLauncherAppRefreshOnMyUserContextChange("launcher", launcher.id());
  expectRefreshes(2, "while it listens");
  EXPECT_EQ(launcher.Events("onMyUserContextChange").at(0)["status"], "authorized");
}

// The app's context keeps saying "authorized".
TEST_F(UserContextInMeeting, AnAppOfAnotherStatusOpensAgainThreeTimesInARow) {
  Page page = Shown("app-1", host.OpenApp("app-1", kMeetingEnv));
  const std::pair<const char*, size_t> steps[] = {{"authorized", 0},    {"authenticated", 1}, {"authorized", 1},
                                                  {"authenticated", 2}, {"authenticated", 3}, {"authenticated", 4},
                                                  {"authenticated", 4}, {"authenticated", 5}};
  for (const auto& [status, opens] : steps) {
    Json::Value verdict = Parse(R"({"result": true})");
    verdict["status"] = status;
    host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkConfig::kType, verdict);
    Configure(page);
    EXPECT_EQ(OpenedAgain(), opens) << status;
  }
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnAppContextForWebviewEx).size(), 5u);
}

// The marketplace's mode is 0, "launch".
TEST_F(UserContextInMeeting, AnAppThatIsShownInAnotherModeOpensAgain) {
  const struct {
    int32_t shownMode, purpose;
    size_t opens;
  } cases[] = {{-1, kOpenByHost, 0}, {0, kOpenByHost, 0},    {1, kOpenByHost, 1},   {1, kOpenByDeepLink, 1},
               {1, kOpenById, 0},    {1, kOpenToRefresh, 0}, {1, kOpenByConnect, 0}};
  for (const auto& c : cases) {
    host.ui->On(&IVexaServiceUISink::GetAppLaunchMode, [shown = c.shownMode](const Text&, int32_t& mode) { mode = shown; });
    const size_t before = OpenedAgain();
    EXPECT_EQ(host.OpenApp({"app-1", c.purpose, kMeetingEnv}).url(), "https://app-1.example.com/index.html");
    EXPECT_EQ(OpenedAgain() - before, c.opens) << c.shownMode << ", " << c.purpose;
  }
}

}  // namespace
