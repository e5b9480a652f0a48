// A browser window of the client that an app's page opened: its page has three calls, and the app hears how it ended.
#include "tests/support/BusyWorker.h"
#include "tests/support/PageTest.h"

namespace {

using tests::Page;
using tests::Parse;

class UrlSessions : public tests::PageTest {
 protected:
  UrlSessions() {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["openUrlSession", "onUrlSessionClosed"]})")).error(), "");
    platform::SetWebViewSettings({.makePage = [this](platform::PageHost& view, const TolvaWebViewCreateParam&) {
      newest = dynamic_cast<platform::WebView*>(&view);
      return std::make_unique<RedirectedPage>(view);
    }});
  }
  // The server of "moved.example.com" sends the visitors of its home page on.
  // The page of "asks.example" asks for the session's context as soon as it is there.
  struct RedirectedPage : platform::RecordingPage {
    explicit RedirectedPage(platform::PageHost& view) : RecordingPage(view), view(view) {}
    void Load(const platform::PageLoad& load) override {
      if (load.url == "https://moved.example.com/")
        return platform::Post([this] { view.OnNavigate("https://new-home.example.com/", /*isRedirect=*/true); });
      RecordingPage::Load(load);
      if (load.url == "https://asks.example/")
        view.OnMessage(R"({"jsCallId": "asks", "apiName": "getUrlSessionRunningContext"})");
    }
    platform::PageHost& view;
  };

  std::string Try(const std::string& url, int context = 1) {
    Json::Value verdict, arguments;
    verdict["result"] = true;
    verdict["redirect_url"] = arguments["url"] = url;
    arguments["app_running_context"]["a"] = context;
    host.marketplace.On(3506, verdict);
    return page.Call("openUrlSession", arguments).error();
  }
  Page Open(const std::string& url = "https://a.example.com/", int context = 1) {
    EXPECT_EQ(Try(url, context), "");
    return Page(newest);
  }
  std::vector<Json::Value> Ends() {
    std::vector<Json::Value> ends = page.Events("onUrlSessionClosed");
    for (Json::Value& end : ends) end.removeMember("timestamp");
    return ends;
  }

  Page page = host.OpenApp("app-1");
  platform::WebView* newest = nullptr;
};

TEST_F(UrlSessions, ThePageKnowsWhatItIsFor) {
  Page window = Open();
  EXPECT_EQ(window.recorded().Loads().back().documentScript, "window._qx_url_session = true;");
  EXPECT_EQ(window.Call("config").result(), Parse(R"({"unsupportedApis": [], "clientVersion": "7.2.1.88430"})"));
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})"));
  EXPECT_FALSE(window.Call("getRunningContext").arrived()) << "no API of the apps";
  window.Post(R"({"jsCallId": "cut", "apiName": "config", "data": {)");
  EXPECT_FALSE(window.Answer("cut").arrived());
  window.Post(R"({"apiName": "config"})");
  EXPECT_TRUE(window.view().OnIframe("https://b.example.com/"));
  window.view().OnNavigate("https://b.example.com/");
  host.Run();
  EXPECT_EQ(window.url(), "https://b.example.com/");
}

// Any site can be shown there, and the thread that brings its messages is the user interface's.
TEST_F(UrlSessions, TheirLongMessagesAreReadByTheWorkerLoop) {
  const Page window = Open();
  platform::RecordingPage& engine = window.recorded();
  engine.TakeScripts();
  {
    const tests::BusyWorker busy(host);
    window.view().OnMessage(R"({"jsCallId": "long", "apiName": "config", "data": ")" + std::string(100'000, 'x') + "\"}");
    EXPECT_TRUE(engine.TakeScripts().empty());
  }
  host.Run();
  EXPECT_EQ(engine.TakeScripts().size(), 1u);
}

// All apps wait while it reads.
TEST_F(UrlSessions, NeverOccupyTheWorkerLoop) {
  const Page window = Open();
  platform::RecordingPage& engine = window.recorded();
  engine.TakeScripts();
  const auto send = [&](size_t size) {
    window.view().OnMessage(R"({"jsCallId": "1", "apiName": "config", "data": ")" + std::string(size, 'x') + "\"}");
  };
  {
    const tests::BusyWorker busy(host);
    for (int i = 0; i < 9; ++i) send(100'000);
  }
  host.Run();
  EXPECT_EQ(engine.TakeScripts().size(), 1u);
  send(1'000'000);
  host.Run();
  EXPECT_EQ(engine.TakeScripts().size(), 0u);
}

// The user has gone on to another site by the time.
TEST_F(UrlSessions, AnswerALongMessageToNobodyElse) {
  const Page window = Open();
  platform::RecordingPage& engine = window.recorded();
  {
    const tests::BusyWorker busy(host);
    window.view().OnMessage(R"({"jsCallId": "1", "apiName": "getUrlSessionRunningContext", "data": ")" +
                            std::string(100'000, 'x') + "\"}");
    window.view().OnNavigate("https://b.example.com/");
    while (window.view().GetUrl() != "https://b.example.com/") platform::RunOne(std::chrono::milliseconds(1));
    engine.TakeScripts();
  }
  host.Run();
  EXPECT_TRUE(engine.TakeScripts().empty());
}

// The window stays, and the user may leave the session's site for any other.
TEST_F(UrlSessions, EachIsKnownToItsOwnSiteOnly) {
  const struct {
    const char *opened, *leftFor;
  } cases[] = {{"https://a.example.com/1", "https://evil.example/"}, {"https://a.example.com/", "http://a.example.com/"}};
  int context = 0;
  for (const auto& c : cases) {
    Page window = Open(c.opened, ++context);
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result()["a"], context) << c.opened;
    window.view().OnNavigate(c.leftFor);
    host.Run();
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Json::Value()) << c.leftFor;
    window.Call("notifyUrlSessionFinished");
    EXPECT_TRUE(Ends().empty() && !window.view().IsClosed()) << c.leftFor;
  }
}

// Many servers send the visitors of their home page on to "www", or to https.
TEST_F(UrlSessions, FollowTheirSiteToAnotherOfItsHosts) {
  Page window = Open("https://moved.example.com/");
  ASSERT_EQ(window.url(), "https://new-home.example.com/");
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})"));
  window.Call("notifyUrlSessionFinished");
  EXPECT_EQ(Ends().size(), 1u);

  window = Open("http://a.example.com/");
  window.view().OnNavigate("https://a.example.com/", /*isRedirect=*/true);
  host.Run();
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})"));
}

// The user follows a link just before the next session's page begins to load.
TEST_F(UrlSessions, BeginWithTheirOwnPage) {
  const Page window = Open();
  host.marketplace.On(3506, [&](const auto&) {
    window.view().OnNavigate("https://asks.example/");
    return platform::WebReply{.body = R"({"result": true, "redirect_url": "https://b.example.com/"})"};
  });
  EXPECT_EQ(page.Call("openUrlSession", Parse(R"({"url": "b", "app_running_context": {"a": 2}})")).error(), "");
  EXPECT_EQ(window.Answer("asks").result(), Json::Value());
}

// The session's site sends him to another one to sign in, which sends him back, or on to the app that has opened the window.
TEST_F(UrlSessions, GoOnOnceTheUserHasSignedIn) {
  host.marketplace.Add({.id = "shop",
                        .name = "Shop",
                        .homeUrl = "https://app.shop.example/",
                        .domains = {"app.shop.example", "auth.shop.example"}});
  page = host.OpenApp("shop");
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["openUrlSession", "onUrlSessionClosed"]})")).error(), "");
  for (const char* backAt : {"https://moved.example.com/done", "https://auth.shop.example/callback"}) {
    Page window = Open("https://moved.example.com/");
    for (const char* url : {"https://login.example/", backAt}) {
      window.view().OnNavigate(url);
      host.Run();
    }
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})")) << backAt;
    window.Call("notifyUrlSessionFinished");
  }
  EXPECT_EQ(Ends().size(), 2u);
}

TEST_F(UrlSessions, ShowWebPagesOnly) {
  for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "about:blank"}) EXPECT_EQ(Try(url), "10001") << url;
  EXPECT_FALSE(newest);
}

// Such a page may do everything. This one goes on until its window has closed.
TEST_F(UrlSessions, TheirPageIsNeverTheClientsOwn) {
  const Page window = Open();
  window.view().OnMessage(R"({"jsCallId": "1", "apiName": "notifyUrlSessionFinished"})");
  ASSERT_FALSE(window.view().IsClosed());
  EXPECT_FALSE(host.apps().HandleNonAppWebMessage(window.id(), R"({"jsCallId": "2", "apiName": "qxGetAuthToken"})", 0));
}

// What they say may be the key to an account.
TEST_F(UrlSessions, TellOnlyTheSiteAndTheUserWhoAsked) {
  const auto config = Parse(R"({"js_api_lists": ["openUrlSession", "onUrlSessionClosed"]})");
  host.marketplace.On(3508, Parse(R"({"result": true})"));
  const std::function<void()> steps[] = {
      [&] { page.view().OnNavigate("https://partner.example.com/"); },
      [&] { host.module().SignOff(); },
  };
  for (const auto& step : steps) {
    Page window = Open();
    step();
    host.Run();
    EXPECT_EQ(page.Call("config", config).error(), "");
    window.Call("notifyUrlSessionFinished");
    EXPECT_EQ(Ends().size(), 0u) << page.url();
    EXPECT_TRUE(window.view().IsClosed());
    host.apps().OpenApp(page.id(), {"app-1", 0, 0}, host.sink.get());
    EXPECT_EQ(page.Call("config", config).error(), "");
  }
}

TEST_F(UrlSessions, TheAppHearsOnceHowItEnded) {
  const struct {
    const char *arguments, *end;
  } cases[] = {
      {R"({"result": true, "message": "done"})", R"({"endBy": "api", "result": true, "message": "done"})"},
      {R"({"result": 1, "message": 2})", R"({"endBy": "api", "result": false, "message": ""})"},
      {"null", R"({"endBy": "api", "result": false, "message": ""})"},
      {nullptr, R"({"endBy": "user"})"},
  };
  size_t ends = 0;
  for (const auto& c : cases) {
    Page window = Open();
    if (c.arguments)
      window.Call("notifyUrlSessionFinished", Parse(c.arguments));
    else
      window.view().Close();
    ASSERT_EQ(Ends().size(), ++ends);
    EXPECT_EQ(Ends().back(), Parse(c.end));
    EXPECT_TRUE(window.view().IsClosed());
  }
}

}  // namespace
