// The client opens an app through its service helper: the app's context decides what happens, the client where it shows.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/webservice/VexaContext.h"

using namespace quol_apps;
using namespace tests;

namespace {

using OpensForTheClient = HostTest;
using Sink = IVexaServiceUISink;

TEST_F(OpensForTheClient, FollowTheContext) {
  const char* install = R"({"install_url": "https://install.example.com/"})";
  const struct {
    int32_t purpose;
    const char* context;  // more than the marketplace says of every app
    // The callbacks below each add a word. For kOpenToRefresh with an install URL, ready is false,
    // so the Ex callback notes "install again", and PrepareOpenInWebview then adds "prepare".
    std::string asked;    // of the client, in order
    // Being asked to prepare a web view does not mean that the app opens: with an install URL the
    // client is asked, but the home page is not loaded.
    bool opens;
  } kCases[] = {
      {kOpenById, "{}", "ready prepare", true},
      {kOpenById, install, "install prepare", false},
      {kOpenById, R"({"launch_mode": "detail"})", "launcher", false},
      {kOpenToRefresh, "{}", "ready again prepare", true},
      {kOpenToRefresh, install, "install again prepare", false},
      {kOpenByDeepLink, "{}", "prepare", true},
      {kOpenByDeepLink, install, "detail", false},
      {kOpenByPage, "{}", "prepare", true},
      {22, "{}", "", false},
  };
  std::string asked;
  const auto note = [&](const std::string& word) { asked += (asked.empty() ? "" : " ") + word; };
  const auto offer = [&](bool ready, const char* again) { note((ready ? "ready" : "install") + std::string(again)); };
  // The handlers capture this variable by reference, so each round's new web view is the one that
  // they hand out.
  platform::WebView* view = nullptr;
  host.ui->On(&Sink::OnAppContextForWebview, [&](const Text&, bool ready, const VexaContext&) { offer(ready, ""); });
  host.ui->On(&Sink::OnAppContextForWebviewEx, [&](const Text&, bool ready, const VexaContext&) { offer(ready, " again"); });
  host.ui->On(&Sink::OnOpenAppContextReady, [&](const Text&, const VexaContext&, const Text&) { note("detail"); });
  // The comma expression notes the word and then returns true to the caller.
  host.ui->On(&Sink::ShowLauncher, [&] { return note("launcher"), true; });
  // This adds no word, so the expected texts say nothing about whether the launch mode was asked
  // for.
  host.ui->On(&Sink::GetAppLaunchMode, [](const Text&, int32_t& mode) { mode = -1; });
  host.ui->On(&Sink::PrepareOpenInWebview, [&](const Text&, const VexaContext&, Text& webviewId, Text&) {
    note("prepare");
    webviewId = view->GetWebviewId();
  });
  for (const auto& [purpose, context, expected, opens] : kCases) {
    SCOPED_TRACE(std::to_string(purpose) + context);
    asked.clear();
    // A new web view for each row keeps a page loaded in an earlier row from passing for this
    // row's result.
    view = platform::WebView::Create();
    host.marketplace.Add({"app-1", "One", "https://app-1.example.com/index.html", {"app-1.example.com"}, Parse(context)});
    Text requestId;
    // The call returns 1 and gives a request id in every row, even for purpose 22, which asks
    // nothing and opens nothing. What came of it can be seen only after Run.
    EXPECT_EQ(host.service().OpenApp(OpenAppParam("app-1", purpose, 0), requestId), 1);
    EXPECT_FALSE(requestId.IsEmpty());
    host.Run();
    EXPECT_EQ(asked, expected);
    // The comparison works both ways: a row that should not open fails if the home page is loaded
    // after all.
    EXPECT_EQ(Page(view).url() == "https://app-1.example.com/index.html", opens);
  }
}

// What the client hears of apps that no web view waits for.
struct CommonSink final : IVexaCommonUISink {
  // The request id is all that links this answer to the open that asked for it, so the home URL is
  // stored under it.
  void OnGetAppContextDone(const Text& requestId, VExaRunningEnv, const VexaContext& context) override {
    homes[requestId] = context.homeUrl;
  }
  void OnJsSdkCallDone(const Text&, const Text&) override {}
  void OnPostJsEventToApp(const Text&, const Text&, const Text&, const Text&) override {}
  void OnUrlVerified(const Text&, const Text&, const Text&, const Text&, bool) override {}
  Text GetWebviewVersionInUse(const Text&, VExaRunningEnv) override { return {}; }
  void OnMarketplaceFlagText(const Text&) override {}
  void OnMarketplaceFlag() override {}
  void ForwardToLegacySink(const std::any&) override {}
  Text GetThemeMode(VExaRunningEnv) override { return {}; }
  void OnGetVexaLauncherContext(const Text&, const VexaContext&) override {}
  void OnProductTokenExpired(int32_t) override {}
  void OnChatAppStatusChange(const ChatAppStatus&) override {}
  void OnRefreshApp(const Text&, const Text&) override {}
  void OpenFileSelector(const Text&, const Text&) override {}

  std::map<Text, Text> homes;  // by request id
};

TEST_F(OpensForTheClient, LeaveAChatToIt) {
  platform::MainClient::SetUserRecord(kChatEnv, {.launcherAppId = "launcher"});
  CommonSink sink;
  // The core keeps using this pointer to a local object, so it has to be reset before the test
  // returns.
  host.core().SetServiceGlobalSink(&sink);
  Text requestId;
  EXPECT_EQ(host.service().OpenApp({"app-1", kOpenByHost, kChatEnv}, requestId), 1);
  host.Run();
  EXPECT_TRUE(host.ui->Calls(&Sink::PrepareOpenInWebview).empty());
  // If no context had come for this id, the lookup would add an empty text and the comparison
  // would fail.
  EXPECT_EQ(sink.homes[requestId], "https://app-1.example.com/index.html");
  host.core().SetServiceGlobalSink(nullptr);
}

// There a page for errors may stand by now: the marketplace's, or the engine's. The client goes on hearing of its tab.
TEST_F(OpensForTheClient, GoToTheTabThatTheAppHas) {
  constexpr uint32_t kContext = KX_webservice::MarketplaceVexaGetAppContext::kType;
  // The first open therefore ends at an error page, and the tab belongs to the app without showing
  // it.
  host.marketplace.On(kContext, Parse(R"({"launch_mode": "error_page", "error_page": "https://market.example/sorry"})"));
  Page page = host.OpenApp("app-1");
  // The client names the same tab each time, so the number of loads tells whether an open loaded
  // the page again or left it alone.
  host.ui->On(&Sink::PrepareOpenInWebview,
              [id = page.id()](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = id; });
  const auto openAgain = [&] {
    Text requestId;
    EXPECT_EQ(host.service().OpenApp(OpenAppParam("app-1", kOpenByPage, 0), requestId), 1);
    host.Run();
  };
  openAgain();
  // The first open made one load and this one the second: an error page does not count as the app
  // being there.
  EXPECT_EQ(page.recorded().Loads().size(), 2u);
  EXPECT_EQ(page.url(), "https://market.example/sorry");

  host.marketplace.On(kContext,
                      Parse(R"({"launch_mode": "launch", "home_url": "https://app-1.example.com/", "context": "c"})"));
  // This open is the third load, since the context now leads to the home page. The next one finds
  // that page in place and adds none.
  openAgain();
  EXPECT_EQ(page.url(), "https://app-1.example.com/");
  openAgain();
  EXPECT_EQ(page.recorded().Loads().size(), 3u) << "it is there";

  // Loads now wait until the test ends them, which lets it make the reload fail and leave the
  // engine's own error page in the tab.
  page.recorded().HoldLoads();
  page.PressReload();
  host.Run();
  page.FailLoad();
  openAgain();
  page.recorded().EndLoad();
  EXPECT_EQ(page.url(), "https://app-1.example.com/");

  // The checks below count from here, so they do not depend on how many loads the failed reload
  // took.
  const size_t loads = page.recorded().Loads().size();
  // The event with false reports the app as closed while the web view stays. The next open must
  // load the page again instead of taking it as still there.
  host.service().TriggerJsEventOpenCloseApp("app-1", page.id(), false);
  openAgain();
  EXPECT_EQ(page.recorded().Loads().size(), loads + 1) << "the user has closed it, though its web view is still there";
  page.recorded().EndLoad();
  host.service().TriggerJsEventOpenCloseApp("app-1", page.id(), false);
  // The refresh comes while the app is closed. Together with the open after it, it may add only
  // one load, which makes two since the count was taken.
  host.apps().RefreshApp(page.id(), kRefreshContext, {});
  host.Run();
  openAgain();
  EXPECT_EQ(page.recorded().Loads().size(), loads + 2) << "its context is new, but nobody sees it";
  page.recorded().EndLoad();
  // The app is closed and then reported open again. That alone does not bring back the page's
  // state, so the next open loads it a third time.
  for (const bool isOpen : {false, true}) host.service().TriggerJsEventOpenCloseApp("app-1", page.id(), isOpen);
  openAgain();
  EXPECT_EQ(page.recorded().Loads().size(), loads + 3) << "what it had configured ended with the close";
  page.recorded().EndLoad();

  // An open made directly on the web view must report its result even though the app is already
  // there, so exactly one more OnAppOpen is expected.
  const size_t told = host.sink->Calls(&IVexaSink::OnAppOpen).size();
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
  host.Run();
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnAppOpen).size(), told + 1);
}

TEST_F(OpensForTheClient, LeaveAPageThatStaysAsItWasOpened) {
  // The payload, the permission and the route are given to this first open only. The second one
  // carries none of them and must not wipe them out.
  OpenAppParam param("app-1", 0, 0);
  param.openAppPayloadJson = R"({"a": 1})";
  param.isAllowWhiteList = true;
  param.SetExtra(OpenExtra::HashRoute, "#/document/7");
  Page page = host.OpenApp(param);
  host.ui->On(&Sink::PrepareOpenInWebview,
              [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = page.id(); });
  Text requestId;
  EXPECT_EQ(host.service().OpenApp(OpenAppParam("app-1", kOpenByPage, 0), requestId), 1);
  host.Run();
  EXPECT_EQ(host.apps().GetOpenAppPayloadJson(page.id()), R"({"a": 1})");
  // The frame is let in only because isAllowWhiteList from the first open still holds.
  EXPECT_TRUE(page.view().OnIframe("https://partner.example/"));
  // The reload shows that the route was kept as well: the home page's address is built again with
  // "#/document/7" at its end.
  page.PressReload();
  host.Run();
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html#/document/7");
}

}  // namespace
