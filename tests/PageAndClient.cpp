// What a page tells the client about itself, and asks the client to do.
#include "platform/PtApp.h"
#include "platform/WebServer.h"
#include "tests/support/PageTest.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;
using tests::Reply;

using PageAndClient = tests::PageTest;

TEST_F(PageAndClient, AConfigurationTakesWhatIsOfItsType) {
  Page page = host.OpenApp("app-1");
  const struct { const char *arguments, *error; std::set<Text> names; int32_t width, height; } cases[] = {
      {R"({"js_api_lists": []})", "", {}, -1, -1},
      {R"({"js_api_lists": ["a", 1, "b", "a"], "size": {"width": "100", "height": 200}})", "", {"a", "b"}, -1, 200},
      {R"({"js_api_lists": "a", "size": {"width": 100}})", "10002", {}, 0, 0},
      {R"({"sdkVersion": "1"})", "10002", {}, 0, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(page.Call("config", Parse(c.arguments)).error(), c.error) << c.arguments;
    if (*c.error) continue;
    const auto sent = host.marketplace.Sent<MyMarketplaceVexaJsSdkConfig>().back();
    EXPECT_EQ(sent->apiList_, c.names);
    EXPECT_EQ(sent->width_, c.width);
    EXPECT_EQ(sent->height_, c.height);
  }
}

// The marketplace may answer with the app's context what the page is going to ask.
TEST_F(PageAndClient, AConfigurationThatCameWithTheAppIsUsedOnce) {
  host.marketplace.Add({.id = "app-3",
                        .name = "Third",
                        .homeUrl = "https://app-3.example.com/",
                        .domains = {"app-3.example.com"},
                        .context = Parse(R"({"config": {}})")});
  Page page = host.OpenApp("app-3");
  for (size_t asked : {0, 1}) {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
    EXPECT_EQ(host.marketplace.Sent<MyMarketplaceVexaJsSdkConfig>().size(), asked);
  }
}

// The app that asked for it is told, its window opens again, and the page that asked has done its work.
TEST_F(PageAndClient, AnAuthorisationReachesTheAppThatItWasFor) {
  Page app = host.OpenApp("app-2");
  app.Call("config", Parse(R"({"js_api_lists": ["onAuthorized"]})"));
  instances.push_back({"app-2", app.url(), 0, app.id(), 1});
  Page authorising = OpenPage();
  const auto opens = [&] { return host.marketplace.Sent<MyMarketplaceVexaGetAppContext>(); };
  const size_t before = opens().size();

  EXPECT_EQ(authorising.Call("setAuthCancel", Parse(R"({"clientId": "app-2", "reason": "no"})")).error(), "");
  EXPECT_EQ(authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "code": "c"})")).error(), "");
  EXPECT_EQ(opens().size(), before);  // without a target nothing opens
  authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "targetUrl": "https://app-2.example.com/x"})"));
  const std::vector<Json::Value> told = app.Events("onAuthorized");
  ASSERT_EQ(told.size(), 3u);
  EXPECT_EQ(told[0]["result"], false);
  EXPECT_EQ(told[0]["reason"], "no");
  EXPECT_EQ(told[1]["result"], true);
  EXPECT_EQ(told[1]["code"], "c");
  ASSERT_EQ(opens().size(), before + 1);
  EXPECT_EQ(opens().back()->openPurpose_, 14u);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnVexaAuthorizeResult).size(), 3u);
}

// It configures itself anew after an authorisation, and has used up no less.
TEST_F(PageAndClient, AnAuthorisingPageKeepsItsLimits) {
  Page page = host.OpenApp("app-1");
  const auto configure = [&] { page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext", "setAuthCancel"]})")); };
  const auto ask = [&] { return page.Call("getRunningContext").error(); };
  Json::Value verdict = Parse(R"({"result": true, "ratelimit": {"valid_count": 1}})");
  verdict["ratelimit"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(3505, verdict);
  configure();
  for (const char* error : {"", "", "", "10033"}) EXPECT_EQ(ask(), error);
  EXPECT_EQ(page.Call("setAuthCancel", Parse(R"({"clientId": "app-2"})")).error(), "");
  configure();
  EXPECT_EQ(ask(), "10033");
}

TEST_F(PageAndClient, AnAuthorisedAppThatIsClosedOpensAtItsTarget) {
  Page authorising = OpenPage();
  authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "targetUrl": "https://app-2.example.com/x"})"));
  host.Run();
  const auto opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>();
  ASSERT_FALSE(opens.empty());
  EXPECT_EQ(opens.back()->openPurpose_, 9u);
  EXPECT_EQ(opens.back()->targetURL_, "https://app-2.example.com/x");
}

TEST_F(PageAndClient, TellsThePageAboutTheClient) {
  platform::MainClient::Lock()->clientText = "https://web.example.com";
  const Json::Value info = OpenPage().Call("qxGetClientInfo").result();
  EXPECT_EQ(info["webDomain"], "https://web.example.com");
  EXPECT_EQ(info["product"], "desktop");
  EXPECT_TRUE(info.isMember("timeZone"));
  EXPECT_FALSE(info.isMember("context"));  // the page is no launcher
}

// The window's own sink comes first, then the client's user interface; a refusal says which action it was.
TEST_F(PageAndClient, AWindowActionIsDoneByWhoeverHandlesIt) {
  Page page = host.OpenApp("app-1");
  page.Call("config", Parse(R"({"js_api_lists": ["closeApp", "sendAppToBackground", "appPopout"]})"));
  host.ui->On(&IVexaServiceUISink::DoAppWindowAction,
              [](const auto&...) { return JsSdkApiResult(10247, {}, {}); });
  host.sink->On(&IVexaSink::OnJ2cCloseApp, [](const Text&, bool& handled) { return handled = true, 0; });

  EXPECT_EQ(page.Call("closeApp").error(), "");
  EXPECT_EQ(page.Call("sendAppToBackground").message(),
            "App is within a context where sendAppToBackground cannot be executed.");
  EXPECT_EQ(page.Call("appPopout", Parse(R"({"action": "Dock"})")).error(), "10002");
  EXPECT_EQ(page.Call("appPopout", Parse(R"({"action": "dock", "width": 400, "height": 300.5})")).error(), "10247");
  const auto actions = host.ui->Calls(&IVexaServiceUISink::DoAppWindowAction);
  ASSERT_EQ(actions.size(), 2u);
  const AppWindowActionInfo& dock = std::get<AppWindowActionInfo>(actions[1]);
  EXPECT_EQ(dock.action, AppWindowActionInfo::Dock);
  EXPECT_EQ(dock.width, 400);
  EXPECT_EQ(dock.height, -1);
}

// The marketplace knows which addresses an app may open, and which ones the user is asked about.
TEST_F(PageAndClient, AUrlOpensOnceItIsAllowed) {
  Page page = OpenPage();
  const auto opened = [] { return platform::MainClient::Lock()->openedUrls.size(); };
  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "https://a.example.com/"})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "");
  EXPECT_EQ(opened(), 1u);

  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "https://a.example.com/", "popup": true})"));
  Reply asked = page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})"));
  Decide(10017);
  EXPECT_EQ(asked.error(), "10017");

  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "file:///etc/passwd"})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "10015");
  host.marketplace.On(3506, Parse(R"({"result": false})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://b.example.com/"})")).error(), "10015");
  EXPECT_EQ(opened(), 1u);
}

}  // namespace
