// Another sink of the client, a parental control perhaps, decides first where a web view goes. The module hears nothing of
// that.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;

constexpr uint32_t kCheckDomain = KX_webservice::MarketplaceVexaCheckDomain::kType;

struct RefusedPages : ITolvaWebViewInstSink, tests::HostTest {
  RefusedPages() { platform::WebServer::Lock()->accessKey = "key"; }
  void OnNavigateStart(ITolvaWebView*, const Text& url, int32_t& state, Text& requestId, bool& handled) override {
    handled = !refused.empty() && url.Str().find(refused) != std::string::npos;
    if (handled) state = answer, requestId = "parent";
  }
  Page Open(const Text& appId) {
    platform::WebView* view = platform::WebView::Create();
    view->AddWebViewInstSink(this);
    host.Run();
    host.apps().OpenApp(view->GetWebviewId(), {appId, 0, 0}, host.sink.get());
    host.Run();
    return Page(view);
  }
  void OpenNext(Page& page, const Text& appId) {
    OpenAppParam param(appId, 0, 0);
    param.openAppPayloadJson = "{}";
    EXPECT_TRUE(host.apps().OpenApp(page.id(), param, nullptr));
    host.Run();
  }

  std::string refused = "app-2";
  int32_t answer = kNavigateRefuse;
};

TEST_F(RefusedPages, LeaveTheShownOneWhole) {
  Page page = Open("app-1");
  OpenNext(page, "app-2");
  host.marketplace.On(kCheckDomain, Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  page.view().OnNavigate("https://partner.example/");
  EXPECT_EQ(page.url(), "https://partner.example/");
  host.apps().RefreshApp(page.id(), kRefreshReload, {});
  EXPECT_EQ(page.url(), "https://partner.example/");
}

// The shown page's links lead to the same host.
TEST_F(RefusedPages, GiveTheirAppsContextToNoOtherPage) {
  for (const Text n : {"1", "2"})
    host.marketplace.Add({.id = "m-" + n, .homeUrl = "https://m.example/?app=" + n, .domains = {"m.example"}});
  refused = "app=2";
  Page page = Open("m-1");
  OpenNext(page, "m-2");
  page.view().OnNavigate("https://m.example/?page=3");
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of m-1");
}

// Two apps share a document. The rest of the first one's page comes while the user is asked about the second.
TEST_F(RefusedPages, AreNotThereWhenTheShownOneHasLoaded) {
  for (const Text n : {"1", "2"})
    host.marketplace.Add({.id = "m-" + n, .homeUrl = "https://m.example/#/" + n, .domains = {"m.example"}});
  refused = "#/2";
  answer = kNavigatePending;
  Page page(platform::WebView::Create());
  page.view().AddWebViewInstSink(this);
  page.recorded().HoldLoads();
  OpenNext(page, "m-1");
  page.view().OnCommit();
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
  OpenNext(page, "m-2");
  page.recorded().EndLoad();
  page.view().ContinuePendingNavigation("parent", {}, /*allow=*/false);
  host.Run();
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkConfig>().back()->mAppId, "m-1");
}

TEST_F(RefusedPages, GiveWayToTheClientsOwn) {
  Page page = Open("app-2");
  page.view().Navigate({.url = "https://client.example/blocked"});
  EXPECT_EQ(page.url(), "https://client.example/blocked");
}

// The client's own page is shown meanwhile, which may call everything, and whose headers are the client's to give.
TEST_F(RefusedPages, MayBeLedElsewhere) {
  answer = kNavigatePending;
  const auto open = [&](const Text& appId, const Text& ledTo) {
    Page page(platform::WebView::Create());
    page.view().AddWebViewInstSink(this);
    page.view().Navigate({.url = "https://client.example/"});
    host.Run();
    refused = appId.Str();
    OpenNext(page, appId);
    page.view().ContinuePendingNavigation("parent", ledTo, /*allow=*/true);
    EXPECT_EQ(page.url(), ledTo);
    const Text message = R"({"jsCallId": "1", "apiName": "getRunningContext"})";
    EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), message, 0)) << ledTo;
    return page.recorded().Loads().back().headers;
  };
  using Headers = std::map<Text, Text>;
  EXPECT_EQ(open("app-2", "https://parent.example/blocked"), Headers());
  EXPECT_EQ(open("launcher", "https://parent.example/blocked"), Headers());
  EXPECT_EQ(open("app-2", "https://app-2.example.com/index.html?checked=1").at("x-quol-app-context"), "context of app-2");
}

// The client's own apps all load with the same headers.
TEST_F(RefusedPages, AreNotTheShownOneThatLoadsAgain) {
  const auto open = [&](Page& page, const Text& appId) {
    OpenAppParam param(appId, 0, 0, {}, {}, {}, "https://" + appId + ".example.com/");
    param.SetExtra(OpenExtra::IsInternalApp, "true");
    param.SetExtra(OpenExtra::IsCheckWuxState, "false");
    EXPECT_TRUE(host.apps().OpenApp(page.id(), param, nullptr));
    host.Run();
  };
  Page page = Open("app-1");
  open(page, "mail");
  refused = "calendar";
  open(page, "calendar");
  page.view().OnReload();
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().headers.at("wux"), "key");
}

TEST_F(RefusedPages, GiveWayToTheNextOneOfTheirHome) {
  for (const char* id : {"notes", "notes-beta"}) host.marketplace.Add({.id = id, .homeUrl = "https://notes.example.com/"});
  refused = "notes";
  answer = kNavigatePending;
  Page page = Open("notes");
  refused = {};  // the user has agreed for good
  OpenNext(page, "notes-beta");
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of notes-beta");
}

TEST_F(RefusedPages, OfTheLauncherComeOnceTheyAreAllowed) {
  refused = "launcher";
  answer = kNavigatePending;
  const Page page = Open("launcher");
  refused = {};
  page.PressReload();  // the user reloads meanwhile
  host.Run();
  page.view().ContinuePendingNavigation("parent", {}, /*allow=*/true);
  EXPECT_EQ(page.url(), "https://launcher.example.com/index.html");
  page.PressReload();
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 2u) << "and may be loaded again";
}

}  // namespace
