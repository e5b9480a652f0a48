// The client's own apps: a web view opens them by their number, without the marketplace where it can.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;

struct LabApps : tests::HostTest {
  LabApps() {
    VexaUserRecord record = *platform::MainClient::Lock()->userRecords.at(0);
    const auto add = [&](int32_t index, const char* appId) {
      VexaLabAppInfo lab;
      lab.appId = appId;
      lab.index = index;
      lab.enable = lab.enableWebView = true;
      record.labApps[index] = lab;
    };
    add(7, "app-1");
    add(34, "mail");
    record.appRecords["app-1"].clientId = "app-1";
    platform::MainClient::SetUserRecord(0, record);
  }
  void LetWebViewsOpen(int32_t index, const platform::HybridApp& app) {
    platform::WebViewSettings settings = platform::GetWebViewSettings();
    settings.hybridApps[index] = app;
    platform::SetWebViewSettings(settings);
  }
  OpenAppResult LastResult() {
    const auto results = host.sink->Calls(&IVexaSink::OnAppOpen);
    return results.empty() ? OpenAppResult() : std::get<1>(results.back());
  }
};

TEST_F(LabApps, OpenInTheWebViewItself) {
  LetWebViewsOpen(7, {.appId = "app-1", .url = "https://local.example/app", .configuredNames = {"getRunningContext"}});
  tests::Page page = host.OpenApp("app-1");
  EXPECT_TRUE(host.marketplace.SentTypes().empty());
  EXPECT_EQ(page.url(), "https://local.example/app");
  EXPECT_EQ(LastResult().bSuccess, 1);
  EXPECT_EQ(LastResult().isLocalLoad, 1);
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
  EXPECT_EQ(page.Call("getAppContext").error(), "10297") << "not configured";
  page.view().OnNavigate("https://local.example/other");
  EXPECT_EQ(page.url(), "https://local.example/app") << "an app from local resources stays where it is";
  const size_t loads = page.recorded().Loads().size();
  page.view().OnNavigate("https://local.example/app");
  EXPECT_EQ(page.recorded().Loads().size(), loads + 1) << "but may load again";
}

// The page before may not have come whole.
TEST_F(LabApps, KeepTheirRightsWhenTheyFollowFast) {
  LetWebViewsOpen(7, {.appId = "app-1", .url = "https://local.example/app", .configuredNames = {"getRunningContext"}});
  tests::Page page(platform::WebView::Create());
  host.Run();
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  page.view().OnCommit();
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  page.recorded().EndLoad();
  TolvaHybridAppInfo opened;
  page.view().GetHybridAppInfo(opened);
  EXPECT_EQ(opened.appId, "app-1") << "the web view knows what it may call";
}

// Were that page still taken for the one before it, it might do all that the client's own may.
TEST_F(LabApps, LeaveAPageThatIsThereToItsAppWhenTheyFail) {
  LetWebViewsOpen(34, {.appId = "mail", .url = "client-app://mail/"});
  tests::Page page = host.OpenPage();
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  page.view().OnCommit();
  host.apps().OpenApp(page.id(), {"mail", 0, 0}, nullptr);
  host.Run();
  page.recorded().EndLoad(-1);
  ASSERT_EQ(page.url(), "https://app-2.example.com/index.html");
  EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "getRunningContext"})", 0));
}

// The web view would go on deciding by the app that it could not load, or that another has taken the place of.
// Another page opens the app, which the marketplace does not allow any more.
TEST_F(LabApps, GoOnWhenTheyMayNotOpenAgain) {
  LetWebViewsOpen(7, {.appId = "app-1", .url = "https://local.example/app", .loadKind = 2, .configuredNames = {"*"}});
  tests::Page page = host.OpenApp("app-1");
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = page.id(); });
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType,
                      tests::Parse(R"({"launch_mode": "error_page", "error_page": "https://market.example/sorry"})"));
  Text requestId;
  EXPECT_EQ(host.service().OpenApp(OpenAppParam("app-1", kOpenByPage, 0), requestId), 1);
  host.Run();
  page.view().OnNavigate("https://local.example/next");
  host.Run();
  EXPECT_EQ(page.url(), "https://local.example/next");
}

TEST_F(LabApps, LeaveTheClientsOwnPageWholeWhenTheyFail) {
  LetWebViewsOpen(34, {.appId = "mail", .url = "client-app://mail/"});
  for (const std::vector<const char*>& apps : {std::vector{"mail"}, {"mail", "app-2"}}) {
    tests::Page page(platform::WebView::Create({.url = "https://client.example/"}));
    page.recorded().HoldLoads();
    for (const char* appId : apps) {
      host.apps().OpenApp(page.id(), {appId, 0, 0}, nullptr);
      host.Run();
    }
    page.recorded().EndLoad(-1);
    host.Run();
    host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "getRunningContext"})", 0);
    EXPECT_EQ(page.Answer("1").error(), "") << apps.back();
  }
}

// The context of an app is a secret that opens its account; the web view's next app has none of it, nor its rights.
TEST_F(LabApps, ShareNothingWithTheAppBeforeOrAfter) {
  LetWebViewsOpen(7, {.appId = "app-1", .url = "https://local.example/app", .configuredNames = {"getRunningContext"}});
  tests::Page page = host.OpenApp("app-2");
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of app-2");
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
  host.Run();
  EXPECT_EQ(page.url(), "https://local.example/app");
  EXPECT_EQ(page.recorded().Loads().back().headers.size(), 0u);
  page.view().OnNavigate("https://app-2.example.com/other.html");
  host.Run();
  EXPECT_EQ(page.url(), "https://local.example/app");

  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
  host.Run();
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  Json::Value config;
  config["js_api_lists"].append("getAppContext");
  EXPECT_EQ(page.Call("config", config).error(), "");
}

// The web view knows the latest app that it was to open, and not whose page is there.
TEST_F(LabApps, HaveTheirOwnNamesAtTheirOwnAddressOnly) {
  const platform::HybridApp app{.appId = "app-1", .url = "client-app://app-1/", .loadKind = 2, .configuredNames = {"*"}};
  LetWebViewsOpen(7, app);
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      tests::Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkCheck::kType, tests::Parse(R"({"result": false})"));
  constexpr const char* kRefused = "10009";

  tests::Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
  page.view().OnNavigate("https://partner.example/");
  ASSERT_EQ(page.url(), "https://partner.example/");
  EXPECT_EQ(page.Call("getRunningContext").error(), kRefused);
  // The page stays when its app is closed, and the client may still pass on what it says.
  const auto checks = [&] { return host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkCheck>().size(); };
  const size_t before = checks();
  host.apps().ClearAppCommonInst(page.id());
  Text requestId;
  const Text message = R"({"jsCallId": "7", "apiName": "getRunningContext"})";
  EXPECT_TRUE(host.apps().JsSdkCall({"app-1", page.url(), message, {}, page.id(), 0}, requestId));
  host.Run();
  EXPECT_EQ(checks(), before + 1);

  tests::Page other = host.OpenApp("app-2");
  other.recorded().HoldLoads();
  EXPECT_TRUE(host.apps().OpenApp(other.id(), {"app-1", 0, 0}, nullptr));
  host.Run();
  other.recorded().EndLoad(-1009);
  EXPECT_EQ(other.Call("getRunningContext").error(), kRefused);
  other.view().OnNavigate("https://partner.example/");
  other.recorded().EndLoad();
  EXPECT_EQ(other.url(), "https://partner.example/") << "its links are its own, too";

  // The user opens it in the web view. Until it is there, the site before it has none of its rights.
  other.view().SetHybridApp(7, app);
  VexaInterfaceImplV2::GetInstance().OnOpenHybridApp(other.view().ForModule(), {7, "app-1", true, 2});
  other.view().OnNavigate("https://partner.example/next");
  host.Run();
  other.recorded().EndLoad();
  EXPECT_EQ(other.Call("getRunningContext").error(), kRefused);
  other.view().OpenHybridApp({.index = 7});
  host.Run();
  other.recorded().EndLoad();
  EXPECT_EQ(other.Call("getRunningContext").error(), "");
}

// The web view has said that it opens one, and the page before it goes on until then.
TEST_F(LabApps, AreAtHomeWhereTheyLoadThoughTheFormerPageHurries) {
  const platform::HybridApp app{.appId = "app-1", .url = "https://lab.example/", .loadKind = 2, .configuredNames = {"*"}};
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      tests::Parse(R"({"result": true, "redirect_url": "https://lab.example/"})"));
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkCheck::kType, tests::Parse(R"({"result": false})"));
  tests::Page page = host.OpenApp("app-2");
  page.view().SetHybridApp(7, app);
  VexaInterfaceImplV2::GetInstance().OnOpenHybridApp(page.view().ForModule(), {7, "app-1", true, 2});
  page.view().OnNavigate("https://app-2.example.com/hurry");
  EXPECT_EQ(VexaInterfaceImplV2::GetInstance().GetAppCommonInst(page.id())->ShownPage()->AppId(), "app-2");
  page.view().Navigate({.url = app.url});
  host.Run();
  ASSERT_EQ(page.url(), app.url);
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
}

// Their servers may send the user on, too. No context lists their hosts.
TEST_F(LabApps, HaveTheirRightsInTheWholeDomainWhereTheyLoad) {
  LetWebViewsOpen(7, {.appId = "app-1", .url = "https://lab.example/", .loadKind = 2, .configuredNames = {"*"}});
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkCheck::kType, tests::Parse(R"({"result": false})"));
  for (const auto& [url, error] : {std::pair("https://www.lab.example/", ""), {"https://lab.evil.example/", "10009"}}) {
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        tests::Parse(R"({"result": true, "redirect_url": ")" + std::string(url) + R"("})"));
    tests::Page page = host.OpenApp("app-1");
    page.view().OnNavigate(url);
    host.Run();
    ASSERT_EQ(page.url(), url);
    EXPECT_EQ(page.Call("getRunningContext").error(), error) << url;
  }
}

// What the web view cannot open comes from the marketplace, but for the apps that only exist in the client.
TEST_F(LabApps, ComeFromTheMarketplaceWhenTheWebViewFails) {
  LetWebViewsOpen(7, {.appId = "app-1", .errorCode = 5});
  EXPECT_EQ(host.OpenApp("app-1").url(), "https://app-1.example.com/index.html");
  EXPECT_EQ(LastResult().bSuccess, 1);

  tests::Page page = host.OpenApp("mail");
  EXPECT_FALSE(host.apps().HasAppCommonInst(page.id()));
  LetWebViewsOpen(34, {.appId = "mail", .errorCode = 5});
  page = host.OpenApp("mail");
  EXPECT_EQ(LastResult().localLoadFailed, 1);
  EXPECT_EQ(LastResult().errorCode, 5);
  // Another app in the same web view has nothing to do with that.
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
  host.Run();
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
}

// The client has to make the web view again, and opens the app there.
TEST_F(LabApps, TellTheClientThatAWebViewCannotLoadLocally) {
  platform::WebView* view = platform::WebView::Create();
  view->SetLocalLoad(true, false);
  EXPECT_TRUE(host.apps().OpenApp(view->GetWebviewId(), {"app-2", 0, 0}, host.sink.get()));
  host.Run();
  EXPECT_EQ(LastResult().bSuccess, 0);
  EXPECT_EQ(LastResult().localLoadFailed, 1);
}

TEST_F(LabApps, AreFoundByIdAndIndex) {
  tests::Page page = host.OpenApp("app-1");
  VexaLabAppInfo lab;
  EXPECT_TRUE(host.apps().GetAppInLabByAppId("app-1", lab, 0));
  EXPECT_EQ(lab.index, 7);
  EXPECT_FALSE(host.apps().GetAppInLabByAppId("app-2", lab, 0));
  EXPECT_TRUE(host.apps().CanLoadAppFromLocal("app-1", 0));
  EXPECT_FALSE(host.apps().CanLoadAppFromLocal("mail", 0)) << "nothing is known of its package";
  std::vector<LabAppInstance> instances;
  host.apps().GetLabAppInstances(instances, 34);
  EXPECT_TRUE(instances.empty());
  host.apps().GetLabAppInstances(instances, 7);
  ASSERT_EQ(instances.size(), 1u);
  EXPECT_EQ(instances[0].webviewId, page.id());
}

}  // namespace
