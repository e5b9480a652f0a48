// Opening an app of the marketplace: which requests it takes, what they carry, and what the page is loaded with.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using tests::Page;

class AppOpens : public tests::HostTest {
 protected:
  // The record is in place before the first opening of each test. Its contextText is expected in
  // the token request and in the context request, and must not be found in the log.
  AppOpens() {
    VexaUserRecord user;
    user.launcherAppId = "launcher";
    user.contextText = "signed context";
    platform::MainClient::SetUserRecord(0, user);
  }
};

// The launcher's token serves more than one app: the first opening sends 3510 and 3502, the second
// adds a single 3502.
TEST_F(AppOpens, FetchTheLauncherTokenOnceThenEachContext) {
  const Page page = host.OpenApp("app-1");
  EXPECT_EQ(host.marketplace.SentTypes(), (std::vector<uint32_t>{3510, 3502}));

  const auto token = host.marketplace.Sent<KX_webservice::MarketplaceVexaLauncherToken>().at(0);
  EXPECT_EQ(token->mAppId, "launcher");
  EXPECT_EQ(token->mLauncherContext, "signed context");
  EXPECT_TRUE(token->mIsSignedInUser);
  const auto context = host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().at(0);
  EXPECT_EQ(context->mAppId, "app-1");
  EXPECT_EQ(context->mContext, "signed context");
  EXPECT_FALSE(context->mToken.IsEmpty());
  EXPECT_FALSE(context->mIdSet.IsEmpty());
  EXPECT_EQ(context->mFeatureOption, "1788394700772");
  EXPECT_EQ(context->mWebviewVersion, "1.0");
  EXPECT_FALSE(context->mIsMeetingEnv);

  const std::vector<platform::PageLoad> loads = page.recorded().Loads();
  ASSERT_EQ(loads.size(), 1u);
  EXPECT_EQ(loads[0].url, "https://app-1.example.com/index.html");
  // The context from the reply reaches the page as a request header; the URL stays as the
  // marketplace gave it.
  EXPECT_EQ(loads[0].headers.at("x-quol-app-context"), "context of app-1");

  host.OpenApp("app-2");
  EXPECT_EQ(host.marketplace.SentTypes(), (std::vector<uint32_t>{3510, 3502, 3502}));
}

// Whoever reads the log learns which app was opened when, and nothing that opens a door.
TEST_F(AppOpens, LeaveNoSecretInTheLog) {
  platform::Logs::SetMinLevel(1);
  platform::WebServer::Lock()->accessKey = "access-key-1";
  Json::Value names;
  names["js_api_lists"].append("openUrl");
  Page page = host.OpenApp("app-1");
  page.Call("config", names);
  Json::Value url;
  url["url"] = "https://other.example.com/?code=code-1";
  EXPECT_EQ(page.Call("openUrl", url).count(), 1u);
  // An opening that fails takes another road through the code, so its lines are to be searched as
  // well.
  host.OpenApp("no-such-app");

  std::vector<std::string> lines = platform::Logs::Lines();
  // With an empty log the search below would pass without having looked at anything.
  ASSERT_GT(lines.size(), 10u);
  for (const std::string& line : platform::Logs::MemoryLines()) lines.push_back(line);
  for (const std::string& line : lines)
    for (const char* secret : {"https://", "e30.", "signed context", "context of", "access-key-1", "code-1", "@example.com"})
      EXPECT_EQ(line.find(secret), std::string::npos) << line;
}

// Somebody who has the log and no source learns what to mend.
TEST_F(AppOpens, TellTheLogWhyTheyFail) {
  // Makes a reply with a launcher token that lasts the given time. 3600 seconds are enough; 60
  // fall below the three minutes that the log line speaks of.
  const auto token = [](int64_t seconds) { return R"({"launcher_app_token": ")" + host::MakeAppToken(seconds) + "\"}"; };
  struct {
    const char* launcher;
    uint32_t type;
    platform::WebReply reply;
    const char* why;
  } cases[] = {
      {"", 3510, {}, "the user record has no launcherAppId"},
      {"launcher", 3510, {.body = token(60)}, "ends within three minutes"},
      {"launcher", 3502, {.status = 404}, "requestType:3502, appId:app-1, http:404"},
      {"launcher", 3502, {.body = R"({"install_url": "https://example.com"})"}, "has to install the app first"},
      {"launcher", 3502, {.body = "{}"}, "no home_url"},
  };
  for (const auto& c : cases) {
    platform::MainClient::SetUserRecord(0, {.launcherAppId = c.launcher});
    // The good token is set first, the case's own answer after it. For type 3510 the second
    // replaces the first. For 3502 both stand, so the opening gets past the token and fails at the
    // context.
    host.marketplace.On(3510, [&](const auto&) { return platform::WebReply{.body = token(3600)}; });
    host.marketplace.On(c.type, [&](const auto&) { return c.reply; });
    // Without this, a reason logged by an earlier case could satisfy the check of a later one.
    platform::Logs::Clear();
    host.apps().OpenApp(platform::WebView::Create()->GetWebviewId(), {"app-1", kOpenByHost, 0}, host.sink.get());
    host.Run();
    EXPECT_TRUE(host.Logged(c.why)) << c.why;
  }
}

// What a reply says of the app decides what the client does with it.
TEST_F(AppOpens, FollowTheContext) {
  // launch needs a home_url and a context, basic the home_url alone. install counts as a success
  // but loads no page, even with a home_url beside it. Its URL gets sns=102 after a "?", or after
  // "&" if it has a query already. A mode in another letter case and a body that is no object both
  // give -1.
  struct {
    const char* reply;
    bool success;
    const char* installUrl;
    int32_t launchMode;
    const char* page;
  } cases[] = {
      {R"({"launch_mode": "launch", "home_url": "https://a.example.com/", "context": "c"})", true, "", 0,
       "https://a.example.com/"},
      {R"({"launch_mode": "launch", "home_url": "https://a.example.com/"})", false, "", 0, ""},
      {R"({"launch_mode": "basic", "home_url": "https://a.example.com/"})", true, "", 1, "https://a.example.com/"},
      {R"({"launch_mode": "basic"})", false, "", 1, ""},
      {R"({"launch_mode": "install", "install_url": "https://i.example.com/", "home_url": "https://a.example.com/"})", true,
       "https://i.example.com/?sns=102", 2, ""},
      {R"({"launch_mode": "install", "install_url": "https://i.example.com/?a=1"})", true,
       "https://i.example.com/?a=1&sns=102", 2, ""},
      {R"({"launch_mode": "Launch", "home_url": 7})", false, "", -1, ""},
      {"[]", false, "", -1, ""},
  };
  for (const auto& c : cases) {
    host.marketplace.On(3502, [&](const MarketplaceRequest&) { return platform::WebReply{.body = c.reply}; });
    const Page page = host.OpenApp("app-1");
    const auto results = host.sink->Calls(&IVexaSink::OnAppOpen);
    ASSERT_FALSE(results.empty()) << c.reply;
    // The results add up over the cases, so the last one belongs to this case.
    const OpenAppResult& result = std::get<1>(results.back());
    EXPECT_EQ(result.bSuccess, c.success) << c.reply;
    EXPECT_EQ(result.installUrl, c.installUrl) << c.reply;
    EXPECT_EQ(result.launchMode, c.launchMode) << c.reply;
    EXPECT_EQ(page.url(), c.page) << c.reply;
  }
}

// The domain that the client holds goes before the one in the record, which is used when the first
// is empty. The token has no such substitute: without one OpenApp returns false, though the domain
// has been set even then.
TEST_F(AppOpens, OfALobbyAlwaysStartWithItsDomainAndItsToken) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  user.lobbyDomain = "known.example.com";
  platform::MainClient::SetUserRecord(kLobbyEnv, user);
  const struct {
    const char *domain, *token, *domainInUse;
    bool opens;
  } cases[] = {{"lobby.example.com", "first", "lobby.example.com", true},
               {"", "second", "known.example.com", true},
               {"", "", "known.example.com", false}};
  for (const auto& c : cases) {
    platform::MainClient::Lock()->lobbyDomain = c.domain;
    platform::MainClient::Lock()->lobbyToken = c.token;
    const Page page(platform::WebView::Create());
    host.Run();
    EXPECT_EQ(host.apps().OpenApp(page.id(), {"app-1", kOpenLobby, kLobbyEnv}, host.sink.get()), c.opens) << c.token;
    EXPECT_EQ(platform::WebServer::Lock()->domains[false], (std::pair<Text, int32_t>(c.domainInUse, 1)));
    EXPECT_EQ(page.url(), c.opens ? "https://app-1.example.com/index.html" : "") << c.token;
  }
  const auto tokens = host.marketplace.Sent<KX_webservice::MarketplaceVexaLauncherToken>();
  // Three openings but two token requests. The second case asks again with its own lobby token and
  // does not reuse what the first one got; the third has none to send.
  ASSERT_EQ(tokens.size(), 2u);
  EXPECT_EQ(tokens[0]->mLobbyToken, "first");
  EXPECT_EQ(tokens[1]->mLobbyToken, "second");
  EXPECT_EQ(tokens[1]->mTokenKinds, 8);
}

TEST_F(AppOpens, TellTheClientWhyAnAppIsDisabled) {
  constexpr int32_t kQuietly = 23;
  host.OpenApp("app-1");  // its name is known from now on
  // Codes 4034, 4039 and 4046 are passed on as they are, while 4035 and 4040 become 0. Without
  // isDisabled the client is told nothing, and in the last case it is told nothing although the
  // app is disabled. The host's result carries the marketplace's code each time.
  const struct {
    int32_t code;
    bool isDisabled;
    int32_t purpose;
    std::vector<int32_t> told;
  } cases[] = {{4034, true, kOpenByHost, {4034}}, {4039, true, kOpenByHost, {4039}}, {4046, true, kOpenByHost, {4046}},
               {4035, true, kOpenByHost, {0}},    {4040, true, kOpenByHost, {0}},    {4038, false, kOpenByHost, {}},
               {4038, true, kQuietly, {}}};
  // The calls add up over the cases, so the inner loop goes on from this index and collects just
  // the new ones.
  size_t seen = 0;
  for (const auto& c : cases) {
    host.marketplace.On(3502, [c](const MarketplaceRequest&) {
      return platform::WebReply{.status = 403, .webErrorCode = c.code, .appStatusError = c.isDisabled};
    });
    EXPECT_EQ(host.OpenApp({"app-1", c.purpose, 0}).url(), "");
    const OpenAppResult result = std::get<1>(host.sink->Calls(&IVexaSink::OnAppOpen).back());
    EXPECT_EQ(result.errorCode, c.code);
    EXPECT_EQ(result.isDisabled, c.isDisabled) << c.code;
    std::vector<int32_t> told;
    for (const auto calls = host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent); seen < calls.size(); ++seen) {
      const auto& [appId, name, code] = calls[seen];
      EXPECT_EQ(appId + " " + name, "app-1 app-1");
      told.push_back(code);
    }
    EXPECT_EQ(told, c.told) << c.code;
  }
}

TEST_F(AppOpens, TellTheClientWhichProductTokenHasExpired) {
  // Each code comes as the answer to the token request, so none of the openings gets a page. Three
  // codes bring just two calls, the first with 0 and the second with 1.
  for (const int32_t code : {40103, 40105, 40104}) {
    host.marketplace.On(
        3510, [code](const MarketplaceRequest&) { return platform::WebReply{.status = 401, .webErrorCode = code}; });
    const Page page = host.OpenApp("app-1");
    EXPECT_EQ(page.url(), "") << code;
    page.view().Close();  // every open web view would hear of the next
    host.Run();
  }
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnProductTokenExpired), (std::vector<std::tuple<int32_t>>{{0}, {1}}));
}

}  // namespace
