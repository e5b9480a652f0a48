// The launcher's pages: which one opens, and the headers without which none may load.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;

struct LauncherOpens : tests::HostTest {
  LauncherOpens() {
    record.launcherAppId = "launcher";
    record.launcherHomeUrl = "https://market.example.com/launcher";
    record.launcherUrlTemplate = "https://market.example.com/apps/{clientId}";
    record.channelUrlTemplate = "https://market.example.com/channel/{channelId}";
    record.marketplaceUrl = "https://market.example.com/?x=1";
    record.contextText = "context";
    platform::MainClient::SetUserRecord(0, record);
    // The client fetches an access key when it is asked to.
    platform::WebServer::Lock()->refreshAccessKey = [this](bool) {
      ++refreshes;
      platform::WebServer::Lock()->accessKey = "key";
      host.service().OnRefreshWUX(0);
    };
  }

  tests::Page Open(const OpenLauncherParam& param) {
    platform::WebView* view = platform::WebView::Create();
    host.Run();
    opened = host.apps().OpenAppLauncher(view->GetWebviewId(), param, host.sink.get());
    host.Run();
    return tests::Page(view);
  }

  VexaUserRecord record;
  bool opened = false;
  int refreshes = 0;
};

TEST_F(LauncherOpens, OpensWithItsHeadersAndRefreshesOnce) {
  tests::Page page = Open({});
  EXPECT_TRUE(opened);
  ASSERT_EQ(page.recorded().Loads().size(), 1u);
  EXPECT_EQ(page.url(), record.launcherHomeUrl);
  EXPECT_EQ(page.recorded().Loads()[0].headers.at("x-quol-app-context"), "context");
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnLauncherOpen).size(), 1u);

  // The page's own way to ask for a new token.
  page.view().OnNavigate("https://market.example.com/launcher?a=1&RefreshToken=TRUE");
  host.Run();
  ASSERT_EQ(page.recorded().Loads().size(), 2u);
  EXPECT_EQ(page.url(), "https://market.example.com/launcher?a=1");

  EXPECT_TRUE(host.apps().RefreshApp(page.id(), 1, {}));
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 3u);
  EXPECT_EQ(page.url(), record.launcherHomeUrl);
  EXPECT_EQ(refreshes, 1);
}

// The client stood open, or slept, for longer than its key lasts.
TEST_F(LauncherOpens, HasAFreshKeyInPlaceOfOneThatHasEnded) {
  const tests::Page page = Open({});
  platform::WebServer::Lock()->accessKeyExpiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(3600);
  host.Advance(8 * 3600 * 1000);
  platform::WebServer::Lock()->refreshAccessKey = [this](bool) {
    platform::WebServer::Lock()->accessKey = "fresh";
    host.service().OnRefreshWUX(0);
  };
  page.view().OnNavigate("https://market.example.com/launcher?refreshtoken=true");
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-auth"], "fresh");
}

// The user does not wait for the fresh headers that a link needs, and follows others meanwhile.
TEST_F(LauncherOpens, GoesWhereTheUserWentLast) {
  const tests::Page page = Open({});
  host.marketplace.On(3508, tests::Parse(R"({"result": true, "redirect_url": "https://partner.example.com/"})"));
  for (const Text last : {"https://market.example.com/2?refreshtoken=true", "https://partner.example.com/"}) {
    platform::WebServer::Lock()->accessKey = Text();
    platform::WebServer::Lock()->refreshAccessKey = [](bool) {};
    for (const Text& url : {Text("https://market.example.com/1?refreshtoken=true"), last}) {
      page.view().OnNavigate(url);
      host.Run();
    }
    platform::WebServer::Lock()->accessKey = "key";
    host.service().OnRefreshWUX(0);
    EXPECT_EQ(page.url(), last.Str().substr(0, last.Str().find('?')));
  }
}

// The user presses the client's button, and then the page's own reload, before the key is there.
TEST_F(LauncherOpens, HasItsHeadersWhenItIsReloadedTwice) {
  const tests::Page page = Open({});
  platform::WebServer::Lock()->accessKey = Text();
  platform::WebServer::Lock()->refreshAccessKey = [](bool) {};
  page.PressReload();
  host.Run();
  page.view().OnReload();
  host.Run();
  platform::WebServer::Lock()->accessKey = "fresh";
  host.service().OnRefreshWUX(0);
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-auth"], "fresh");
}

TEST_F(LauncherOpens, TakesNothingFromTheAppBefore) {
  OpenAppParam param("app-1", 0, 0);
  param.SetExtra(OpenExtra::HashRoute, "#/inside");
  param.openAppPayloadJson = "{\"a\":1}";
  tests::Page page = host.OpenApp(param);
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html#/inside");
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  EXPECT_EQ(page.url(), record.launcherHomeUrl);
  EXPECT_EQ(host.apps().GetOpenAppPayloadJson(page.id()), "");
}

TEST_F(LauncherOpens, ComesBackFromRecyclingWithItsHeaders) {
  tests::Page page = Open({});
  page.view().Recycle();
  page.view().Restore();
  ASSERT_EQ(page.recorded().Loads().size(), 2u);
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-auth"), "key");
  EXPECT_TRUE(host.apps().RefreshApp(page.id(), kRefreshContext, {}));
  page.view().OnReload();  // of which no navigation tells
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-auth"), "key");

  // It has come in place of a lab app, and said nothing yet.
  record.labApps[7] = {.appId = "lab", .index = 7, .enable = true, .enableWebView = true};
  record.appRecords["lab"].clientId = "lab";
  platform::MainClient::SetUserRecord(0, record);
  platform::SetWebViewSettings({.hybridApps = {{7, {.appId = "lab", .url = "https://lab.example/"}}}});
  page = host.OpenApp("lab");
  page.recorded().HoldLoads();
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  page.view().OnCommit();
  page.view().Recycle();
  page.view().Restore();
  host.Run();
  ASSERT_EQ(page.recorded().Loads().size(), 3u);
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-auth"), "key");
}

// Nobody has headers for a client that is offline: the page loads without them, once.
TEST_F(LauncherOpens, LoadsOnceWhenThereAreNoHeaders) {
  tests::Page page = Open({});
  platform::MainClient::Lock()->state = 3;
  EXPECT_TRUE(host.apps().RefreshApp(page.id(), 1, {}));
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 2u);
}

// A launcher that is there already turns to the app by itself, when it has asked to hear of that.
TEST_F(LauncherOpens, ShowsAnAppWithoutLoadingAgain) {
  tests::Page page = Open({});
  Json::Value config;
  config["js_api_lists"].append("onUserAction");
  EXPECT_EQ(page.Call("config", config).error(), "");
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.purpose = kLauncherAppPage, .appId = "app-1"}, nullptr));
  host.Run();
  ASSERT_EQ(page.Events("onUserAction").size(), 1u);
  EXPECT_EQ(page.Events("onUserAction")[0]["appId"], "app-1");
  EXPECT_EQ(page.Events("onUserAction")[0]["action"], "goToAppDetail");
  EXPECT_EQ(page.recorded().Loads().size(), 1u);

  // The page of an installation does not know what to do, nor does another site.
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType, tests::Parse(R"({"result": true})"));
  const std::function<void()> leads[] = {
      [&] {
        const OpenLauncherParam install{.purpose = kLauncherOauth, .inClientOauthUrl = "https://market.example.com/install"};
        EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), install, nullptr));
      },
      [&] { page.view().OnNavigate("https://partner.example/"); }};
  for (const auto& lead : leads) {
    lead();
    host.Run();
    EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.purpose = kLauncherAppPage, .appId = "app-1"}, nullptr));
    host.Run();
    EXPECT_EQ(page.url(), "https://market.example.com/apps/app-1");
  }
}

TEST_F(LauncherOpens, OpensThePageThatItsPurposeNames) {
  const struct {
    OpenLauncherParam param;
    const char* url;  // null: it cannot open
  } cases[] = {
      {{.purpose = kLauncherAppPage, .appId = "app-1"}, "https://market.example.com/apps/app-1"},
      {{.purpose = kLauncherAppPage}, nullptr},
      {{.purpose = kLauncherDiscover}, "https://market.example.com/?x=1&type=discover"},
      {{.purpose = kLauncherOauth, .inClientOauthUrl = "https://market.example.com/oauth"},
       "https://market.example.com/oauth"},
      {{.purpose = kLauncherChannel, .channelId = "c1"}, "https://market.example.com/channel/c1"},
      {{.purpose = kLauncherChannel}, nullptr},
      {{.purpose = kLauncherMeetingSource}, nullptr},
  };
  for (const auto& test : cases) {
    tests::Page page = Open(test.param);
    EXPECT_EQ(opened, test.url != nullptr) << test.param.purpose;
    EXPECT_EQ(page.url(), test.url) << test.param.purpose;
  }
}

// The maker of an app may have its installation begin at a site of his own.
TEST_F(LauncherOpens, LeavesTheUsersKeyToTheServiceWhenItShowsAnInstallation) {
  const std::pair<Text, bool> cases[] = {{"https://marketplace." + VexaUtil::GetServiceDomain() + "/install", true},
                                         {record.launcherHomeUrl + "?install=app-1", true},
                                         {"https://maker.example/install", false}};
  for (const auto& [url, hasKey] : cases) {
    const tests::Page page = Open({.purpose = kLauncherOauth, .inClientOauthUrl = url});
    ASSERT_EQ(page.url(), url);
    EXPECT_EQ(page.recorded().Loads().back().headers.contains("x-quol-app-auth"), hasKey) << url;
  }
}

// The client loads the page by itself, and has begun to. The launcher's server sends it on.
TEST_F(LauncherOpens, IsKnownWhenTheClientLoadsIt) {
  tests::Page page(platform::WebView::Create());
  host.Run();
  page.recorded().HoldLoads();
  page.view().Navigate({.url = record.launcherHomeUrl});
  host.Run();
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.isNeedNavigate = false}, nullptr));
  host.Run();
  page.view().OnNavigate("https://market.example.com/welcome", true);
  host.Run();
  page.recorded().EndLoad();
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": []})")).error(), "");
}

TEST_F(LauncherOpens, FindsItsWayHomeFromAnotherHost) {
  record.marketplaceUrl = "https://discover.example.com/";
  platform::MainClient::SetUserRecord(0, record);
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType, tests::Parse(R"({"result": false})"));
  tests::Page page = Open({.purpose = kLauncherDiscover});
  page.view().OnNavigate(record.launcherHomeUrl);
  host.Run();
  EXPECT_EQ(page.url(), record.launcherHomeUrl);
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-auth"], "key");
}

}  // namespace
