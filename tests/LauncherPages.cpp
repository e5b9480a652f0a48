// The launcher's pages open with headers that tell the marketplace who is asking, and with which client.
#include "platform/PtApp.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

using platform::Meeting;
using quol_apps::ModuleLock;
using quol_apps::QuolAppDataCache;
using quol_apps::VexaUserRecord;

VexaUserRecord UserWithLauncher() {
  VexaUserRecord user;
  user.contextText = "signed-context";
  user.deviceNonce = "nonce";
  user.launcherAppId = "launcher";
  user.launcherHomeUrl = "https://launcher.example.com/home";
  return user;
}

tests::Page OpenLauncher(tests::Host& host, quol_apps::VExaRunningEnv env) {
  platform::WebView* view = platform::WebView::Create();
  host.Run();
  host.apps().OpenAppLauncher(view->GetWebviewId(), {.runningEnv = env}, host.sink.get());
  host.Run();
  return tests::Page(view);
}

using LauncherPages = tests::HostTest;

TEST_F(LauncherPages, SayWhoIsAskingAndWithWhichClient) {
  VexaUserRecord user = UserWithLauncher();
  user.flags = VexaUserRecord::kAppOptionHeader;
  platform::MainClient::SetUserRecord(0, user);
  platform::MainClient::Lock()->appOptions = {3, 70};
  platform::WebServer::Lock()->accessKey = "key-1";
  const auto loads = OpenLauncher(host, 0).recorded().Loads();
  ASSERT_EQ(loads.size(), 1u);
  EXPECT_EQ(loads[0].url, "https://launcher.example.com/home");
  std::map<Text, Text> headers = loads[0].headers;
  EXPECT_FALSE(headers["qx-quol-app-action-cap"].IsEmpty());
  headers.erase("qx-quol-app-action-cap");
  const std::map<Text, Text> expected = {{"x-quol-app-context", "signed-context"},
                                         {"x-quol-app-auth", "key-1"},
                                         {"x-quol-app-device-nonce", "nonce"},
                                         {"x-quol-app-feature-option", "1788394700772"},
                                         {"x-app-option", "3,70"},
                                         {"QX-WEBVIEW", "1.0"},
                                         {"QX-CAP", "cap"},
                                         {"QX-PROP", "prop"},
                                         {"QX-CID", "client-id"},
                                         {"QX-DID", "device-id"},
                                         {"QX-CV", "7.2.1.88430"},
                                         {"QX-PRODUCT", "desktop"},
                                         {"QX-OS", "mac"}};
  EXPECT_EQ(headers, expected);
  EXPECT_FALSE(host.Logged("key-1") || host.Logged("signed-context"));
}

TEST_F(LauncherPages, TellTheFeaturesOfTheirEnvironment) {
  struct {
    quol_apps::VExaRunningEnv env;
    uint64_t flags;
    const char* mask;
  } cases[] = {{0, 0, "1788394700772"},
               {0, VexaUserRecord::kAutoOpenApps | VexaUserRecord::kFeatureOption36, "1857248395236"},
               {1, 0, "1238638886884"},
               {2, 0, "1247228821476"},
               {30, 0, "1242933854180"}};
  for (const auto& c : cases) {
    VexaUserRecord user;
    user.flags = c.flags;
    platform::MainClient::SetUserRecord(c.env, user);
    ModuleLock::Hold hold;
    EXPECT_EQ(QuolAppDataCache::GetInstance()->GetFeatureOptionMask(c.env), c.mask) << c.env;
  }
}

struct MeetingLauncher : testing::Test {
  MeetingLauncher() {
    Meeting::Start();
    SetUser(UserWithLauncher());
  }
  static void SetUser(const VexaUserRecord& user) {
    Meeting::Lock()->Here().userRecord = std::make_shared<const VexaUserRecord>(user);
  }
  static Text TokenOf(const tests::Page& page) {
    const auto loads = page.recorded().Loads();
    if (loads.size() != 1) return "no page";
    const auto token = loads[0].headers.find("x-quol-app-meeting-token");
    return token == loads[0].headers.end() ? Text("no token") : token->second;
  }
  tests::Host host{{.process = Kor::kMeetingProcess}};
};

TEST_F(MeetingLauncher, PagesShareOneRequestForTheMeetingsToken) {
  platform::WebServer::Lock()->accessKey = "key-1";
  const tests::Page first = OpenLauncher(host, 1), second = OpenLauncher(host, 1);
  EXPECT_EQ(Meeting::Lock()->tokenRequests.size(), 1u);
  EXPECT_EQ(TokenOf(first), "no page");
  host.apps().OnGetMyMeetingUserToken("token-1", 1, 1);
  host.Run();
  EXPECT_EQ(TokenOf(first), "token-1");
  EXPECT_EQ(TokenOf(second), "token-1");
}

// A launcher that waits for its token gives way to an app that was opened meanwhile.
TEST_F(MeetingLauncher, PagesDoNotReplaceAnApp) {
  platform::WebServer::Lock()->accessKey = "key-1";
  const tests::Page page = OpenLauncher(host, 1);
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  host.apps().OnGetMyMeetingUserToken("token-1", 1, 1);
  host.Run();
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  EXPECT_TRUE(host.sink->Calls(&quol_apps::IVexaSink::OnLauncherOpen).empty());
}

TEST_F(MeetingLauncher, PagesOpenWithoutATokenThatNeverComes) {
  platform::WebServer::Lock()->accessKey = "key-1";
  const tests::Page first = OpenLauncher(host, 1);
  host.Advance(20000);
  const tests::Page second = OpenLauncher(host, 1);
  host.Advance(10000);
  EXPECT_EQ(TokenOf(first), "no token");
  EXPECT_EQ(TokenOf(second), "no token") << "whoever joined does not wait for ever";
  const tests::Page third = OpenLauncher(host, 1);
  EXPECT_EQ(Meeting::Lock()->tokenRequests.size(), 2u) << "and the next one asks anew";
}

// A launcher that had to be refreshed too often asks for new tokens: once.
TEST_F(MeetingLauncher, AsksForNewTokensAfterTooManyRefreshes) {
  VexaUserRecord user = UserWithLauncher();
  user.flags = VexaUserRecord::kUserMeetingToken;
  SetUser(user);
  ModuleLock::Hold hold;
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  struct {
    uint32_t refreshes;
    const char *first, *second;
  } cases[] = {{2, "", ""}, {3, "2", ""}, {9, "2", ""}};
  for (const auto& c : cases) {
    cache->mAuthFeatureOptionCount = c.refreshes;
    EXPECT_EQ(cache->GetAuthFeatureOption(1), c.first) << c.refreshes;
    EXPECT_EQ(cache->GetAuthFeatureOption(1), c.second) << c.refreshes;
    EXPECT_EQ(cache->GetAuthFeatureOption(0), "");
  }
}

}  // namespace
