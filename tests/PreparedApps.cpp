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
