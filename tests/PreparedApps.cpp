// Apps whose context is fetched before there is a web view for them.
#include "tests/support/HostTest.h"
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
    tests::Page page = host.OpenApp("app-1");
    sink.openIn = page.id();
    sink.appSink = host.sink.get();
    OpenAppParam param("app-2", 0, 0);
    param.needLoadPage = false;
    EXPECT_TRUE(host.apps().PreOpenApp(param, &sink, requestId));
    host.Run();
    ASSERT_EQ(page.url(), "https://app-1.example.com/index.html");
    const OpenAppResult& result = sink.results.back().second;
    page.view().Navigate({.url = result.extraText + route, .headers = result.extraMap});
    EXPECT_EQ(page.url(), "https://app-2.example.com/index.html" + route);
    EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of app-2");
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
  }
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
