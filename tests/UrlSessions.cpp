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
  // The server of "moved.example.com" sends the visitors of its home page on, and so does that of "down.example.com", which
  // does not answer at first.
  // The page of "asks.example.com" asks for the session's context as soon as it is there.
  struct RedirectedPage : platform::RecordingPage {
    explicit RedirectedPage(platform::PageHost& view) : RecordingPage(view), view(view) {}
    void Load(const platform::PageLoad& load) override {
      const bool isDown = load.url == "https://down.example.com/";
      if (isDown && std::exchange(isAway, false)) return platform::Post([&v = view, load] { v.OnFinish(load.url, -1, 0); });
      if (load.url == "https://asks.example.com/") {
        RecordingPage::Load(load);
        return view.OnMessage(R"({"jsCallId": "asks", "apiName": "getUrlSessionRunningContext"})");
      }
      if (load.url != "https://moved.example.com/" && !isDown) return RecordingPage::Load(load);
      platform::Post([this] { view.OnNavigate("https://new-home.example.com/", /*isRedirect=*/true); });
    }
    platform::PageHost& view;
    bool isAway = true;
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
  } cases[] = {{"https://moved.example.com/", "https://a.example.com/"},
               {"https://a.example.com/1", "https://evil.example.com/"},
               {"http://a.example.com/", "https://a.example.com/"}};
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

// Whatever the window shows of a former session, or still waits for.
TEST_F(UrlSessions, FollowTheirSiteWhenItMoves) {
  int context = 0;
  for (const char* former : {"https://down.example.com/", "https://moved.example.com/2020"}) {
    Open(former, ++context);
    Page window = Open("https://moved.example.com/", ++context);
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result()["a"], context) << former;
  }
  Page window(newest);
  window.recorded().HoldLoads();
  Open("https://a.example.com/");
  Open("https://moved.example.com/", ++context);
  window.recorded().EndLoad();
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result()["a"], context);
}

// Only a redirect to the very site that the user went to before could be that site's own move.
TEST_F(UrlSessions, FollowTheirSiteAlsoFromAnother) {
  const struct {
    const char* leftFor;
    Json::Value context;
  } cases[] = {{"https://a.example.com/", 1}, {"https://moved.example.com/2020", 1}, {"https://new-home.example.com/", {}}};
  for (const auto& c : cases) {
    Page window = Open("https://b.example.com/", 0);
    window.view().OnNavigate(c.leftFor);
    host.Run();
    Open("https://moved.example.com/", 1);
    EXPECT_EQ(window.url(), "https://new-home.example.com/");
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result()["a"], c.context) << c.leftFor;
  }
}

// The user follows a link just before the next session's page begins to load.
TEST_F(UrlSessions, BeginWithTheirOwnPage) {
  const Page window = Open();
  host.marketplace.On(3506, [&](const auto&) {
    window.view().OnNavigate("https://asks.example.com/");
    return platform::WebReply{.body = R"({"result": true, "redirect_url": "https://b.example.com/"})"};
  });
  EXPECT_EQ(page.Call("openUrlSession", Parse(R"({"url": "b", "app_running_context": {"a": 2}})")).error(), "");
  EXPECT_EQ(window.Answer("asks").result(), Json::Value());
}

// The session's site sends him to another one to sign in, which sends him back, or on to the app that has opened the window.
TEST_F(UrlSessions, GoOnOnceTheUserHasSignedIn) {
  for (const char* backAt : {"https://moved.example.com/done", "https://app-1.example.com/callback"}) {
    Page window = Open("https://moved.example.com/");
    ASSERT_EQ(window.url(), "https://new-home.example.com/");
    window.view().OnNavigate(backAt);
    host.Run();
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})")) << backAt;
    window.Call("notifyUrlSessionFinished");
  }
  EXPECT_EQ(Ends().size(), 2u);
}

// The network was away for a moment.
TEST_F(UrlSessions, GoOnFromThePageForErrors) {
  Page window = Open("https://down.example.com/");
  window.view().OnNavigate("https://down.example.com/");
  EXPECT_EQ(window.url(), "https://new-home.example.com/");
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 1})"));
}

// He clicks "sign in" once more. The page before tells only now that it has ended.
TEST_F(UrlSessions, GoOnWhenTheUserIsImpatient) {
  const Page former = Open("https://new-home.example.com/1");
  former.recorded().HoldLoads();
  Page window = Open("https://new-home.example.com/2", 2);
  window.view().OnFinish("https://new-home.example.com/1", 0, 200);
  window.view().OnNavigate("https://b.example.com/", /*isRedirect=*/true);
  host.Run();
  window.recorded().EndLoad();
  EXPECT_EQ(window.url(), "https://b.example.com/");
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 2})"));
}

// Just before the next session begins, the site that the window shows goes to that session's address, and on to a second
// one.
TEST_F(UrlSessions, MakeNoSiteKnownThatTheFormerPageNames) {
  Page window = Open();
  window.view().OnNavigate("https://evil.example.com/");
  host.Run();
  window.recorded().HoldLoads();
  host.marketplace.On(3506, [&](const auto&) {
    window.view().OnNavigate("https://b.example.com/");
    window.view().OnNavigate("https://evil-too.example.com/");
    return platform::WebReply{.body = R"({"result": true, "redirect_url": "https://b.example.com/"})"};
  });
  EXPECT_EQ(page.Call("openUrlSession", Parse(R"({"url": "b", "app_running_context": {"a": 2}})")).error(), "");
  window.recorded().EndLoad();
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Parse(R"({"a": 2})"));
  window.view().OnNavigate("https://evil-too.example.com/");
  host.Run();
  window.recorded().EndLoad();
  EXPECT_EQ(window.url(), "https://evil-too.example.com/");
  EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Json::Value());
}

// A link that the user follows while pictures are still missing is no redirect.
TEST_F(UrlSessions, StayWithTheSiteThatCameFirst) {
  for (const char* ownAddress : {"https://b.example.com/", "https://b.example.com/welcome"}) {
    Page window = Open("https://a.example.com/");
    window.recorded().HoldLoads();
    Open("https://b.example.com/");
    window.view().OnCommit();
    window.view().OnRename(ownAddress);
    window.view().OnNavigate("https://evil.example.com/");
    host.Run();
    window.recorded().EndLoad();
    ASSERT_EQ(window.url(), "https://evil.example.com/");
    EXPECT_EQ(window.Call("getUrlSessionRunningContext").result(), Json::Value()) << ownAddress;
    window.view().Close();
    host.Run();
  }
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
