// Apps whose context is fetched before there is a web view for them.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IVexaServiceGlobalSink.h"

namespace {

using namespace quol_apps;

struct GlobalSink : IVexaServiceGlobalSink {
  void OnPreOpenAppResult(const Text& requestId, const OpenAppResult& result, Text& webviewId, IVexaSink*& sink) override {
    results.emplace_back(requestId, result);
    webviewId = openIn;
    sink = appSink;
  }
  std::vector<std::pair<Text, OpenAppResult>> results;
  Text openIn;
  IVexaSink* appSink = nullptr;
};

struct PreparedApps : tests::HostTest {
  // The client is to load `param` by itself.
  void PrepareIn(const tests::Page& page, OpenAppParam param) {
    sink.openIn = page.id();
    sink.appSink = host.sink.get();
    param.needLoadPage = false;
    EXPECT_TRUE(host.apps().PreOpenApp(param, &sink, requestId));
    host.Run();
  }
  // In a web view that shows another app.
  tests::Page Prepare(const OpenAppParam& param, const OpenAppParam& shown = {"app-1", 0, 0}) {
    tests::Page page = host.OpenApp(shown);
    PrepareIn(page, param);
    return page;
  }
  GlobalSink sink;
  Text requestId;
};

TEST_F(PreparedApps, OpenWhereTheClientWantsThem) {
  platform::WebView* view = platform::WebView::Create();
  sink.openIn = view->GetWebviewId();
  sink.appSink = host.sink.get();
  for (const Text app : {"app-1", "launcher"}) {
    platform::WebServer::Lock()->accessKey = "key";
    EXPECT_TRUE(host.apps().PreOpenApp({app, 0, 0}, &sink, requestId));
    host.Run();
    ASSERT_FALSE(sink.results.empty()) << app;
    EXPECT_EQ(sink.results.back().first, requestId);
    EXPECT_EQ(sink.results.back().second.bSuccess, 1);
    EXPECT_EQ(sink.results.back().second.extraText, "https://" + app + ".example.com/index.html");
    EXPECT_EQ(view->GetUrl(), "https://" + app + ".example.com/index.html");
  }
  EXPECT_EQ(sink.results.size(), 2u);
}

// The client loads the page by itself, with what the app's context said.
TEST_F(PreparedApps, AreThemselvesAtAnyRouteOfTheirHomePage) {
  for (const Text route : {"", "#/inside", "?from=client"}) {
    tests::Page page = Prepare({"app-2", 0, 0});
    ASSERT_EQ(page.url(), "https://app-1.example.com/index.html");
    const OpenAppResult& result = sink.results.back().second;
    page.view().Navigate({.url = result.extraText + route, .headers = result.extraMap});
    EXPECT_EQ(page.url(), "https://app-2.example.com/index.html" + route);
    EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of app-2");
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
  }
}

// The client has loaded the page before, and the server has sent it on to "www".
TEST_F(PreparedApps, MayBeThereAlready) {
  host.marketplace.Add({.id = "shop", .homeUrl = "https://shop.example/", .domains = {"shop.example", "www.shop.example"}});
  for (const char* url : {"https://shop.example/", "https://www.shop.example/"}) {
    tests::Page page(platform::WebView::Create({.url = url}));
    host.Run();
    PrepareIn(page, {"shop", 0, 0});
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "") << url;
  }
}

TEST_F(PreparedApps, TakeTheirContextToWhereTheirServerLeads) {
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      tests::Parse(R"({"result": true, "redirect_url": "https://www.example.com/"})"));
  host.marketplace.Add({.id = "app-2", .homeUrl = "https://app-2.example.com/", .domains = {"*.example.com"}});
  const tests::Page page = Prepare({"app-2", 0, 0});
  page.recorded().HoldLoads();
  page.view().Navigate({.url = sink.results.back().second.extraText, .headers = sink.results.back().second.extraMap});
  host.Run();
  page.view().OnNavigate("https://www.example.com/", /*isRedirect=*/true);
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().url, "https://www.example.com/");
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-context"], "context of app-2");
}

TEST_F(PreparedApps, AreNotWhatFailedToLoadBefore) {
  tests::Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  page.PressReload();
  host.Run();
  page.FailLoad();
  OpenAppParam param("app-1", 0, 0);
  param.openAppPayloadJson = R"({"n": 1})";
  PrepareIn(page, param);
  page.view().Navigate({.url = sink.results.back().second.extraText, .headers = sink.results.back().second.extraMap});
  host.Run();
  page.recorded().EndLoad();
  EXPECT_EQ(host.apps().GetOpenAppPayloadJson(page.id()), R"({"n": 1})");
}

// The marketplace did not allow the app before.
TEST_F(PreparedApps, OpenInPlaceOfTheMarketplacesErrorPage) {
  constexpr uint32_t kContext = KX_webservice::MarketplaceVexaGetAppContext::kType;
  host.marketplace.On(kContext,
                      tests::Parse(R"({"launch_mode": "error_page", "error_page": "https://market.example/sorry"})"));
  tests::Page page = host.OpenApp("app-1");
  ASSERT_EQ(page.url(), "https://market.example/sorry");
  host.marketplace.On(
      kContext, tests::Parse(R"({"launch_mode": "launch", "home_url": "https://app-1.example.com/", "context": "c"})"));
  PrepareIn(page, {"app-1", 0, 0});
  page.view().Navigate({.url = sink.results.back().second.extraText, .headers = sink.results.back().second.extraMap});
  host.Run();
  EXPECT_EQ(page.url(), "https://app-1.example.com/");
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-context"], "c");
}

// The client's own page has failed to load again, and comes no more.
TEST_F(PreparedApps, DoNotHearWhatIsForTheClientsPage) {
  tests::Page page(platform::WebView::Create({.url = "https://client.example/"}));
  host.Run();
  EXPECT_TRUE(host.apps().HandleNonAppWebMessage(
      page.id(), R"({"jsCallId": "1", "apiName": "config", "data": {"js_api_lists": ["onMessage"]}})", 0));
  page.recorded().HoldLoads();
  page.view().OnReload();
  host.Run();
  page.FailLoad();
  PrepareIn(page, {"app-1", 0, 0});
  page.view().Navigate({.url = sink.results.back().second.extraText, .headers = sink.results.back().second.extraMap});
  host.Run();
  page.recorded().EndLoad();
  ASSERT_EQ(page.url(), "https://app-1.example.com/index.html");
  host.registry().TriggerJsEvent("", "onMessage", R"({"payload": "for the client"})", kMainClientEnv);
  EXPECT_TRUE(page.Events("onMessage").empty());
}

// The client's own apps all load with the same key. The shown one had an older key, and loads itself again.
TEST_F(PreparedApps, LeaveTheShownOneItsHeaders) {
  const auto internal = [](const Text& appId) {
    OpenAppParam param(appId, 0, 0, {}, {}, {}, "https://" + appId + ".example.com/index.html");
    param.SetExtra(OpenExtra::IsInternalApp, "true");
    param.SetExtra(OpenExtra::IsCheckWuxState, "false");
    return param;
  };
  platform::WebServer::Lock()->accessKey = "key";
  const tests::Page page = Prepare(internal("app-2"), internal("app-1"));
  ASSERT_EQ(sink.results.back().second.extraMap["wux"], "key");
  platform::WebServer::Lock()->accessKey = "next key";
  EXPECT_TRUE(host.apps().RefreshApp(page.id(), kRefreshContext, {}));
  host.Run();
  page.view().OnReload();
  EXPECT_EQ(page.recorded().Loads().back().headers["wux"], "next key");
}

TEST_F(PreparedApps, AreForgottenWithTheirSink) {
  host.marketplace.Hold(KX_webservice::MarketplaceVexaGetAppContext::kType);
  EXPECT_TRUE(host.apps().PreOpenApp({"app-1", 0, 0}, &sink, requestId));
  host.Run();
  host.apps().RemoveVexaGlobalSink(&sink);
  host.marketplace.LetGo(KX_webservice::MarketplaceVexaGetAppContext::kType);
  host.Run();
  EXPECT_TRUE(sink.results.empty());
}

}  // namespace
