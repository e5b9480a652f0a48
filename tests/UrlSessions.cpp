// A browser window of the client that an app's page opened: its page has three calls, and the app hears how it ended.
#include "tests/support/PageTest.h"

namespace {

using tests::Page;
using tests::Parse;

class UrlSessions : public tests::PageTest {
 protected:
  UrlSessions() {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["openUrlSession", "onUrlSessionClosed"]})")).error(), "");
    host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "https://a.example.com/"})"));
    platform::SetWebViewSettings({.makePage = [this](platform::PageHost& view, const TolvaWebViewCreateParam&) {
      newest = dynamic_cast<platform::WebView*>(&view);
      return std::make_unique<platform::RecordingPage>(view);
    }});
  }
  Page Open() {
    const Json::Value arguments = Parse(R"({"url": "https://a.example.com/", "app_running_context": {"a": 1}})");
    EXPECT_EQ(page.Call("openUrlSession", arguments).error(), "");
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
