// Opening an app of the marketplace: which requests it takes, what they carry, and what the page is loaded with.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using tests::Page;

class AppOpens : public tests::HostTest {
 protected:
  AppOpens() {
    VexaUserRecord user;
    user.launcherAppId = "launcher";
    user.contextText = "signed context";
    platform::MainClient::SetUserRecord(0, user);
  }
};

TEST_F(AppOpens, FetchTheLauncherTokenOnceThenEachContext) {
  const Page page = host.OpenApp("app-1");
  EXPECT_EQ(host.marketplace.SentTypes(), (std::vector<uint32_t>{3510, 3502}));

  const auto token = host.marketplace.Sent<KX_webservice::MarketplaceVexaLauncherToken>().at(0);
  EXPECT_EQ(token->appId_, "launcher");
  EXPECT_EQ(token->launcherContext_, "signed context");
  EXPECT_TRUE(token->isSignedInUser_);
  const auto context = host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().at(0);
  EXPECT_EQ(context->appId_, "app-1");
  EXPECT_EQ(context->context_, "signed context");
  EXPECT_FALSE(context->token_.IsEmpty());
  EXPECT_FALSE(context->idSet_.IsEmpty());
  EXPECT_EQ(context->featureOption_, "1788394700772");
  EXPECT_EQ(context->webviewVersion_, "1.0");
  EXPECT_FALSE(context->isMeetingEnv_);

  const std::vector<platform::PageLoad> loads = page.recorded().Loads();
  ASSERT_EQ(loads.size(), 1u);
  EXPECT_EQ(loads[0].url, "https://app-1.example.com/index.html");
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
  host.OpenApp("no-such-app");

  std::vector<std::string> lines = platform::Logs::Lines();
  ASSERT_GT(lines.size(), 10u);
  for (const std::string& line : platform::Logs::MemoryLines()) lines.push_back(line);
  for (const std::string& line : lines)
    for (const char* secret : {"https://", "e30.", "signed context", "context of", "access-key-1", "code-1", "@example.com"})
      EXPECT_EQ(line.find(secret), std::string::npos) << line;
}

// What a reply says of the app decides what the client does with it.
TEST_F(AppOpens, FollowTheContext) {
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
    const OpenAppResult& result = std::get<1>(results.back());
    EXPECT_EQ(result.bSuccess, c.success) << c.reply;
    EXPECT_EQ(result.installUrl, c.installUrl) << c.reply;
    EXPECT_EQ(result.launchMode, c.launchMode) << c.reply;
    EXPECT_EQ(page.url(), c.page) << c.reply;
  }
}

}  // namespace
