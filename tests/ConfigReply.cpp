// What a page is told once its configuration was accepted.
#include "platform/PtApp.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

using quol_apps::VexaJsConfigResult;

// Composes the context that a page is given and compares it with the JSON expected for one way of
// opening the app. ReplyTo opens a page with the given parameters and asks the data cache
// directly, so location, purpose and environment decide the outcome, together with the
// configuration passed in. The last test runs in the meeting process and goes through the page's
// own config call, because there the methods an app is refused shape the answer.
struct ConfigReply : tests::HostTest {
  ConfigReply() {
    quol_apps::VexaUserRecord user;
    user.launcherAppId = "launcher";
    platform::MainClient::SetUserRecord(0, user);
  }
  Json::Value ReplyTo(const quol_apps::OpenAppParam& param, const VexaJsConfigResult& config = {}) {
    const tests::Page page = host.OpenApp(param);
    // Taken once the page is open and, being declared after it, released before the page is
    // destroyed.
    quol_apps::ModuleLock::Hold hold;
    return tests::Parse(quol_apps::QuolAppDataCache::GetInstance()
                            ->ComposeRunRenderingContextJson(param.runningEnv, param.appId, page.id(), config)
                            .Str());
  }
};

TEST_F(ConfigReply, TellsWhereTheAppWasOpened) {
  struct {
    // The purpose decides openBy, the location the rest. Purpose 21 at location 2, for example,
    // gives "uiToggleAuto" from "Client Setting".
    int32_t location, purpose;
    const char* expected;
  } cases[] = {
      {0, 0, R"({"openBy": "user"})"},
      {1, 2, R"({"openBy": "deeplink", "origin": "App Launcher"})"},
      {2, 21,
       R"({"openBy": "uiToggleAuto", "origin": "Client Setting", "section": "Virtual Backgrounds", "action": "open"})"},
      {12, 4, R"({"openBy": "apiAuto", "origin": "Screen Share", "section": "Box", "action": "File Picker"})"},
      {8, 0, R"({"openBy": "user", "origin": "Team Chat", "section": "Microsoft SharePoint"})"},
      {15, 0, R"({"openBy": "user", "origin": "Team Chat", "section": "Tab", "query": "route", "action": "open"})"},
      {17, 0, R"({"openBy": "user", "origin": "Team Chat", "section": "New tab", "query": "", "action": "add"})"},
  };
  VexaJsConfigResult config;
  // Set for every case, but only location 15 passes it on as its query. Location 17 gives an empty
  // query, and the others have none.
  config.routingUrl = "route";
  for (const auto& c : cases) {
    quol_apps::OpenAppParam param("app-1", c.purpose, 0);
    param.appLocation = c.location;
    EXPECT_EQ(ReplyTo(param, config)["launchContext"], tests::Parse(c.expected)) << c.location;
  }
}

// A link that was unfurled in a chat says more than the place where it was clicked.
TEST_F(ConfigReply, PrefersTheChatThatTheLinkCameFrom) {
  VexaJsConfigResult config;
  config.launchOrigin = "Team Chat";
  config.unfurlingUrl = "https://example.com/doc";
  quol_apps::OpenAppParam param("app-1", 0, 0);
  // By itself this location would give "Client Setting", as in the test above. The link's chat and
  // address replace it, while openBy still follows from purpose 0.
  param.appLocation = 2;
  EXPECT_EQ(
      ReplyTo(param, config)["launchContext"],
      tests::Parse(R"({"openBy": "user", "origin": "Team Chat", "query": "https://example.com/doc", "action": "open"})"));
}

TEST_F(ConfigReply, TellsAFileStoreWhatThePageCanTake) {
  struct {
    int32_t location;
    const char *wanted, *filter;
  } cases[] = {
      {19, R"([".pdf", ".xyz", 3, ".odt"])",
       R"({"mimeTypes": ["application/pdf", "application/vnd.oasis.opendocument.text"]})"},
      {19, "no json", R"({"mimeTypes": null})"},
      {22, R"([".pdf", 3])", R"({"extensions": [".pdf", 3]})"},
  };
  for (const auto& c : cases) {
    quol_apps::OpenAppParam param("app-1", 0, 0);
    param.appLocation = c.location;
    param.SetExtra(quol_apps::OpenExtra::FileFilter, c.wanted);
    const Json::Value launch = ReplyTo(param)["launchContext"];
    EXPECT_EQ(launch["origin"], "Fax");
    // The query is a string that itself holds JSON. Parsing both sides keeps spacing out of the
    // comparison.
    EXPECT_EQ(tests::Parse(launch["query"].asString()), tests::Parse(c.filter)) << c.wanted;
  }
}

TEST_F(ConfigReply, NamesTheEnvironment) {
  struct {
    quol_apps::VExaRunningEnv env;
    int32_t location;
    // With environment 0 the location can change the word: 18 gives "inFax" and 16 "inKWE", where
    // 0 gives "inMainClient".
    const char* word;
  } cases[] = {{0, 0, "inMainClient"},     {0, 18, "inFax"},  {0, 16, "inKWE"},         {2, 0, "inPhone"},
               {33, 0, "inPhone"},         {12, 0, "inChat"}, {36, 0, "inMeetingChat"}, {13, 0, "inDigitalSignage"},
               {30, 0, "inContactCenter"}, {45, 0, "inFax"},  {39, 0, "inMeeting"},     {7, 0, "inMainClient"}};
  for (const auto& c : cases) {
    quol_apps::OpenAppParam param("app-1", 0, c.env);
    param.appLocation = c.location;
    const Json::Value reply = ReplyTo(param);
    EXPECT_EQ(reply["runningContext"], c.word) << c.env << "/" << c.location;
    EXPECT_FALSE(reply.isMember("media"));
  }
}

struct ConfigReplyInMeeting : testing::Test {
  tests::Host host{{.process = Kor::kMeetingProcess}};
};

TEST_F(ConfigReplyInMeeting, TellsOnlyWhatTheAppMayAskFor) {
  const Json::Value list = tests::Parse(R"({"js_api_lists": ["getAudioState", "getVideoState", "runRenderingContext"]})");
  // Each round refuses one of the three methods while the page asks for all of them, so what is
  // missing can only come from that refusal.
  for (const Json::Value& refused : list["js_api_lists"]) {
    Json::Value config;
    config["not_support"][0]["method"] = refused;
    host.marketplace.Add({.id = "app-3", .name = "3", .homeUrl = "https://three.example.com/", .config = config});
    const Json::Value media = host.OpenAppInMeeting("app-3").Call("config", list).result()["media"];
    EXPECT_EQ(media.isMember("audio"), refused != "getAudioState") << refused;
    // Video loses just its state, whereas audio and renderTarget disappear as a whole.
    EXPECT_EQ(media["video"].isMember("state"), refused != "getVideoState") << refused;
    EXPECT_EQ(media.isMember("renderTarget"), refused != "runRenderingContext") << refused;
  }
}

}  // namespace
