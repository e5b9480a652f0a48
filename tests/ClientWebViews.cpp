#include <gtest/gtest.h>

#include "platform/Control.h"
#include "platform/WebViews.h"

namespace {

using platform::WaitUntilIdle;
using platform::WebView;

// Decides as it is told, and keeps what it heard.
struct Sink : ITolvaWebViewInstSink {
  int32_t allow = kNavigateAllow;
  std::vector<std::string> heard;

  void OnTolvaWebViewInstDestroyed(ITolvaWebView*) override { heard.push_back("destroyed"); }
  void OnNavigateStart(ITolvaWebView*, const Text& url, int32_t& allowState, Text& requestId, bool& handled) override {
    heard.push_back("start " + url.Str());
    allowState = allow;
    requestId = "check-" + url;
    handled = true;
  }
  void OnGetRequestHeaderMap(ITolvaWebView*, const Text&, std::map<Text, Text>& headers, bool& handled) override {
    headers["x-app"] = "1";
  }
  void OnGetDocumentCreatedRunScript(ITolvaWebView*, Text& script, bool& handled) override { script = "first();"; }
  void OnNavigateFinish(ITolvaWebView*, const Text& url, int32_t errorCode, int32_t) override {
    heard.push_back((errorCode == 0 ? "finish " : "fail ") + url.Str());
  }
  void OnRecvWebMessage(ITolvaWebView*, const Text& message, bool&) override { heard.push_back(message.Str()); }
};

class ClientWebViews : public testing::Test {
 protected:
  ClientWebViews() {
    view->AddWebViewInstSink(&sink);
    WaitUntilIdle();
  }
  platform::RecordingPage& Recorded() {
    WaitUntilIdle();
    return dynamic_cast<platform::RecordingPage&>(*view->GetPage());
  }
  std::vector<platform::PageLoad> Loads() { return Recorded().Loads(); }

  Sink sink;
  WebView* view = (platform::Reset(), WebView::Create());
};

// A page loads with what the sink adds, and nothing happens inside the call that asked for it.
TEST_F(ClientWebViews, LoadsAnAllowedPageLater) {
  view->Navigate({.url = "https://a.example/", .headers = {{"x-own", "2"}}});
  EXPECT_TRUE(sink.heard.empty());
  ASSERT_EQ(Loads().size(), 1u);
  EXPECT_EQ(Loads()[0].headers, (std::map<Text, Text>{{"x-app", "1"}, {"x-own", "2"}}));
  EXPECT_EQ(Loads()[0].documentScript, "first();");
  EXPECT_EQ(sink.heard, (std::vector<std::string>{"start https://a.example/", "finish https://a.example/"}));
  EXPECT_EQ(view->GetUrl(), "https://a.example/");
}

// Whoever opens a web view loads a page at once, and a client may answer within the call.
TEST_F(ClientWebViews, LoadsWhatIsAskedForBeforeThePageIsMade) {
  platform::AnswerWhen(platform::Answers::Inside);
  platform::Post([&] {
    view = WebView::Create({.url = "https://first.example/"});
    view->Navigate({.url = "https://a.example/"});
  });
  EXPECT_EQ(Loads().size(), 2u);
  EXPECT_EQ(view->GetUrl(), "https://a.example/");
}

TEST_F(ClientWebViews, KeepsThePageWhenANavigationIsRefused) {
  view->Navigate({.url = "https://a.example/"});
  WaitUntilIdle();
  sink.allow = kNavigateRefuse;
  view->OnNavigate("https://b.example/");
  EXPECT_EQ(Loads().size(), 1u);
  EXPECT_EQ(view->GetCurrentUrl(), "https://a.example/");
}

TEST_F(ClientWebViews, WritesAddressesAsAnEngineDoes) {
  for (const auto& [given, written] : {std::pair{"https://A.example:443", "https://a.example/"},
                                       {"https://a.example?x=1", "https://a.example/?x=1"},
                                       {"https://a.example:8443/my app#Top", "https://a.example:8443/my%20app#Top"}}) {
    view->Navigate({.url = given});
    EXPECT_EQ(Loads().back().url, written);
  }
}

// An engine keeps the former document until the next one is there, and for good when none comes.
TEST_F(ClientWebViews, HearsNothingOfADocumentThatIsBeingReplaced) {
  view->Navigate({.url = "https://a.example/"});
  Recorded().HoldLoads();
  for (const int32_t errorCode : {-1009, 0}) {
    view->Navigate({.url = "https://b.example/"});
    EXPECT_EQ(Loads().back().url, "https://b.example/");
    EXPECT_EQ(view->GetUrl(), "https://a.example/");
    EXPECT_EQ(view->GetCurrentUrl(), "https://b.example/");
    sink.heard.clear();
    view->OnMessage("of the former one");
    view->OnNavigate("https://c.example/");
    EXPECT_FALSE(view->OnIframe("https://c.example/"));
    WaitUntilIdle();
    EXPECT_TRUE(sink.heard.empty());
    Recorded().EndLoad(errorCode);
    view->OnMessage("again");
    EXPECT_EQ(sink.heard,
              (std::vector<std::string>{errorCode == 0 ? "finish https://b.example/" : "fail https://b.example/", "again"}));
    EXPECT_EQ(view->GetUrl(), errorCode == 0 ? "https://b.example/" : "https://a.example/");
  }
}

// The page that moves itself is the same one before and after.
TEST_F(ClientWebViews, HearsAPageThatMovesItself) {
  view->Navigate({.url = "https://a.example/"});
  Recorded().HoldLoads();
  view->OnNavigate("https://a.example/next");
  WaitUntilIdle();
  sink.heard.clear();
  view->OnMessage("farewell");
  EXPECT_EQ(sink.heard, std::vector<std::string>{"farewell"});
}

// The server sends a load on, or the user comes back to the page, when the next load has begun already.
TEST_F(ClientWebViews, GoesOnWithTheLatestLoadOnly) {
  view->Navigate({.url = "https://a.example/"});
  Recorded().HoldLoads();
  view->Navigate({.url = "https://b.example/"});
  WaitUntilIdle();
  view->Navigate({.url = "https://c.example/"});
  view->OnNavigate("https://b.example/sent-on", true);
  view->Restore();
  EXPECT_EQ(Loads().back().url, "https://c.example/");
  Recorded().EndLoad();
  EXPECT_EQ(view->GetUrl(), "https://c.example/");
}

// A verdict counts for its own navigation only: one that comes too late must not replace a newer page.
TEST_F(ClientWebViews, WaitsForTheVerdictOfAPendingNavigation) {
  sink.allow = kNavigatePending;
  view->Navigate({.url = "https://a.example/"});
  view->Navigate({.url = "https://b.example/"});
  EXPECT_TRUE(Loads().empty());
  EXPECT_EQ(view->GetCurrentUrl(), "https://b.example/");
  view->ContinuePendingNavigation("check-https://a.example/", {}, true);
  EXPECT_TRUE(Loads().empty());
  view->ContinuePendingNavigation("check-https://b.example/", "https://b.example/from-server", true);
  ASSERT_EQ(Loads().size(), 1u);
  EXPECT_EQ(Loads()[0].url, "https://b.example/from-server");
}

// What the page has under way goes on to the address that it was for, and to no other.
TEST_F(ClientWebViews, LoadsWhatAPageIsLedToInPlaceOfItsOwnNavigation) {
  struct MovingPage : platform::RecordingPage {
    using RecordingPage::RecordingPage;
    void GoOn(const platform::PageLoad& load) override { wentOn.push_back(load.url.Str()); }
    std::vector<std::string> wentOn;
  };
  platform::SetWebViewSettings({.makePage = [](platform::PageHost& host, const TolvaWebViewCreateParam&) {
    return std::make_unique<MovingPage>(host);
  }});
  view = WebView::Create();
  view->AddWebViewInstSink(&sink);
  auto& page = dynamic_cast<MovingPage&>(Recorded());
  sink.allow = kNavigatePending;
  for (const char* allowed : {"", "https://a.example/", "https://warning.example/"}) {
    view->OnNavigate("https://a.example/");
    WaitUntilIdle();
    view->ContinuePendingNavigation("check-https://a.example/", allowed, true);
    WaitUntilIdle();
  }
  EXPECT_EQ(page.wentOn, (std::vector<std::string>{"https://a.example/", "https://a.example/"}));
  ASSERT_EQ(Loads().size(), 1u);
  EXPECT_EQ(Loads()[0].url, "https://warning.example/");
}

TEST_F(ClientWebViews, StaysCallableAfterItsEnd) {
  view->Close();
  view->Close();
  WaitUntilIdle();
  EXPECT_EQ(sink.heard, std::vector<std::string>{"destroyed"});
  EXPECT_EQ(WebView::Find(view->GetWebviewId()), nullptr);
  view->Navigate({.url = "https://a.example/"});
  view->ExecuteScript("late()");
  view->OnMessage("{}");
  WaitUntilIdle();
  EXPECT_EQ(sink.heard.size(), 1u);
}

}  // namespace
