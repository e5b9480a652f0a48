// Web views and the apps in them: one app in many, many apps in one, and what is left when a web view ends.
#include <semaphore>
#include <thread>

#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using quol_apps::IVexaSink;
using quol_apps::OpenAppParam;
using quol_apps::OpenAppResult;

// Runs apps in web views against a test marketplace and a recording sink, and checks which page
// loads, who gets answers and events, and what the sink is told. Queued work goes on in
// host.Run(), so effects are mostly checked after it. Hold and LetGo keep the marketplace's
// replies back, and HoldLoads with EndLoad or FailLoad do the same for page loads, so that another
// open, a reload or a close can come in between. The order of these steps is what most tests are
// about.
constexpr uint32_t kAppContext = KX_webservice::MarketplaceVexaGetAppContext::kType;

struct AppWebViews : tests::HostTest {
  // Gathers the results in the order in which the sink was told of them and drops the web view
  // ids, so tests with several pages must not expect to tell them apart here.
  std::vector<OpenAppResult> Results() const {
    std::vector<OpenAppResult> results;
    for (const auto& [webviewId, result] : host.sink->Calls(&IVexaSink::OnAppOpen)) results.push_back(result);
    return results;
  }
  // Makes the page list what it wants to use, and fails the test if the answer carries an error.
  // Events that a page has not listed here do not reach it.
  void Configure(tests::Page& page, std::vector<std::string> names) {
    Json::Value config;
    for (const std::string& name : names) config["js_api_lists"].append(name);
    EXPECT_EQ(page.Call("config", config).error(), "");
  }
  // Names no web view, so the lists that the pages gave in "config" decide who hears it.
  void Trigger(const Text& event) { host.registry().TriggerJsEvent("", event, "{}", 0); }
};

TEST_F(AppWebViews, RefuseWhatCannotOpen) {
  const Text webviewId = platform::WebView::Create()->GetWebviewId();
  OpenAppParam param("app-1", 0, 0);
  EXPECT_FALSE(host.apps().OpenApp("no such web view", param, host.sink.get()));
  // This is valid JSON but an array. The payload has to be an object, as the accepted one below
  // is.
  param.openAppPayloadJson = "[1]";
  EXPECT_FALSE(host.apps().OpenApp(webviewId, param, host.sink.get()));
  EXPECT_FALSE(host.apps().OpenApp(webviewId, OpenAppParam("", 0, 0), host.sink.get()));
  // Refused opens must leave nothing behind for the web view.
  EXPECT_FALSE(host.apps().HasAppCommonInst(webviewId));
  param.openAppPayloadJson = "{\"a\":1}";
  EXPECT_TRUE(host.apps().OpenApp(webviewId, param, host.sink.get()));
  // The payload can be read as soon as the open is accepted, before host.Run() has loaded
  // anything.
  EXPECT_EQ(host.apps().GetOpenAppPayloadJson(webviewId), "{\"a\":1}");
}

// The web view is the same, but neither events nor answers meant for the first app may reach the second one's page.
TEST_F(AppWebViews, KeepTheirAppsApart) {
  tests::Page page = host.OpenApp("app-1");
  Configure(page, {"onMyMediaChange", "getRunningContext"});
  // "getAppContext" is not in the list above, so its call has to wait for this check. The event
  // triggered below does not reach the page either while the check is held.
  host.marketplace.Hold(KX_webservice::MarketplaceVexaJsSdkCheck::kType);
  tests::Reply late = page.Call("getAppContext");
  EXPECT_FALSE(late.arrived());
  Trigger("onMyMediaChange");
  EXPECT_TRUE(page.Events("onMyMediaChange").empty());
  // Now a call, an event and a second "config" are all under way for app-1 when app-2 takes the
  // web view.
  host.marketplace.Hold(KX_webservice::MarketplaceVexaJsSdkConfig::kType);
  tests::Reply config = page.Call("config", tests::Parse(R"({"js_api_lists": ["onMyMediaChange"]})"));

  EXPECT_TRUE(host.apps().OpenApp(page.id(), OpenAppParam("app-2", 0, 0), nullptr));
  host.Run();
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  // Opening with a null sink keeps the one that the web view already has, so both opens are told
  // to it.
  EXPECT_EQ(Results().size(), 2u) << "the sink stays";
  host.marketplace.LetGo(KX_webservice::MarketplaceVexaJsSdkCheck::kType);
  host.marketplace.LetGo(KX_webservice::MarketplaceVexaJsSdkConfig::kType);
  host.Run();
  EXPECT_FALSE(config.arrived());
  // The list was made by app-1's page. If it outlived the change, app-2's page would get this
  // event without having asked for it.
  Trigger("onMyMediaChange");
  EXPECT_FALSE(late.arrived());
  EXPECT_TRUE(page.Events("onMyMediaChange").empty());
}

// From a chat to a channel: the same app in the same web view, and the client clears what was kept for the chat.
TEST_F(AppWebViews, MoveWithTheirAppToAnotherEnvironment) {
  for (const auto env : {quol_apps::kChatEnv, quol_apps::kChannelEnv})
    platform::MainClient::SetUserRecord(env, {.launcherAppId = "launcher"});
  tests::Page page = host.OpenApp("app-1", quol_apps::kChatEnv);
  Configure(page, {"onMyMediaChange", "onMessage"});
  EXPECT_TRUE(host.apps().OpenApp(page.id(), OpenAppParam("app-1", 0, quol_apps::kChannelEnv), nullptr));
  host.Run();
  Configure(page, {"onMyMediaChange"});
  // Comes after the app has been configured in the channel, so it must remove what belongs to the
  // chat and leave the newer list alone.
  host.core().ClearAppStateForEnv("app-1", page.id(), quol_apps::kChatEnv);
  for (const char* event : {"onMyMediaChange", "onMessage"}) Trigger(event);
  // None would mean that the clearing took too much, and two that the list from the chat was still
  // in use beside the new one.
  EXPECT_EQ(page.Events("onMyMediaChange").size(), 1u);
  EXPECT_TRUE(page.Events("onMessage").empty()) << "the page there lists it no more";
}

// The client decides by what it asks there. Afterwards it asks about the page that is shown.
TEST_F(AppWebViews, AnswerForTheOpenWhoseResultIsTold) {
  OpenAppParam param("app-1", 0, 0);
  param.openAppPayloadJson = R"({"n": 1})";
  // Asks the two questions whose answers depend on which open is meant: the payload, and whether
  // the app is one of the client's own.
  const auto asked = [&](const Text& id) {
    return std::pair(host.apps().GetOpenAppPayloadJson(id), host.apps().IsInternalAppInst(id));
  };
  std::vector<std::pair<Text, bool>> answers;
  for (const bool isInstalled : {true, false}) {  // then it needs another web view
    tests::Page page = host.OpenApp("launcher");
    page.view().SetLocalLoad(isInstalled, false);
    // Set after the launcher has opened, so that this answer meets app-1 and not the launcher.
    if (!isInstalled)
      host.marketplace.On(kAppContext, tests::Parse(R"({"launch_mode": "install", "install_url": "https://m.example/"})"));
    host.sink->On(&IVexaSink::OnAppOpen, [&](const Text& id, const OpenAppResult&) { answers.push_back(asked(id)); });
    EXPECT_TRUE(host.apps().OpenApp(page.id(), param, nullptr));
    host.Run();
    // While the result is told, the answers are those of app-1. Taking the list out leaves it
    // empty for the next round, and comparing it with one pair also shows that the sink was told
    // once.
    EXPECT_EQ(std::exchange(answers, {}), std::vector({std::pair(param.openAppPayloadJson, false)})) << isInstalled;
    // Once the sink has returned, the same questions are about the launcher again, which is still
    // the page shown.
    EXPECT_EQ(asked(page.id()), std::pair(Text(), true)) << isInstalled;
    // The next round opens the launcher first, and the handler above would record that open too.
    host.sink->On(&IVexaSink::OnAppOpen, [](const Text&, const OpenAppResult&) {});
  }
}

// Two threads tell it of two opens, and the one that began first ends first.
TEST_F(AppWebViews, AnswerEachThreadForTheOpenThatItTellsOf) {
  tests::Page page = host.OpenApp("launcher");
  // The first handler waits until the second is running, and the second waits until the first call
  // has returned. The two calls thus overlap without being nested, so remembering just the latest
  // open would give the first thread the answer "2".
  std::binary_semaphore isSecondTold{0}, isFirstDone{0};
  const auto tell = [&](const char* payload) {
    // The second thread takes this lock while the first still waits inside its handler. The sink
    // therefore has to be called with the lock released, or neither would go on.
    const quol_apps::ModuleLock::Hold hold;
    quol_apps::AppOpen open{.param = {"app-1", 0, 0}};
    open.param.openAppPayloadJson = payload;
    quol_apps::VexaInterfaceImplV2::GetInstance().GetAppCommonInst(page.id())->TellSink(
        std::make_shared<quol_apps::AppPage>(open), &IVexaSink::OnAppOpen, OpenAppResult());
  };
  std::thread second;
  host.sink->On(&IVexaSink::OnAppOpen, [&](const Text& id, const OpenAppResult&) {
    const bool isFirst = !second.joinable();
    if (isFirst) {
      second = std::thread(tell, "2");
      isSecondTold.acquire();
    } else {
      isSecondTold.release();
      isFirstDone.acquire();
    }
    EXPECT_EQ(host.apps().GetOpenAppPayloadJson(id), isFirst ? "1" : "2");
  });
  tell("1");
  // The second handler asks its question after this, when the first open is no longer being told,
  // and must still get "2".
  isFirstDone.release();
  second.join();
  EXPECT_TRUE(host.apps().IsInternalAppInst(page.id())) << "the launcher is shown";
}

// The client asks its user in a dialog, and the shown page goes on behind it.
TEST_F(AppWebViews, AnswerForThePageThatNeedsHeadersWhileAnotherOpenIsTold) {
  platform::WebServer::Lock()->accessKey = "key";
  tests::Page page = host.OpenApp("app-1");
  // The header depends on the answer to a question asked during the call. It has to be about
  // app-1, whose page is being loaded, although the launcher's open is being told at that moment.
  host.sink->On(&IVexaSink::GetExtraRequestHeader, [&](const Text& id, std::map<Text, Text>& headers) {
    if (host.apps().IsInternalAppInst(id)) headers["x-secret"] = "for the client's own apps";
  });
  host.sink->On(&IVexaSink::OnAppOpen, [&](const Text&, const OpenAppResult&) {
    // The loop keeps work going inside the sink's call until the page has moved, so the load and
    // its request for headers fall within the telling of the other open.
    page.view().OnNavigate("https://app-1.example.com/next");
    while (page.view().GetUrl() != "https://app-1.example.com/next") platform::RunOne(std::chrono::milliseconds(1));
  });
  // With this launch mode the launcher does not load in this web view, and the last load is the
  // one that app-1's page made.
  host.marketplace.On(kAppContext, tests::Parse(R"({"launch_mode": "install", "install_url": "https://m.example/"})"));
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"launcher", 0, 0}, nullptr));
  host.Run();
  EXPECT_FALSE(page.recorded().Loads().back().headers.contains("x-secret"));
}

TEST_F(AppWebViews, RestoreTheirPageThoughAnOpenFailsMeanwhile) {
  tests::Page page = host.OpenApp("app-1");
  host.marketplace.Hold(kAppContext);
  // The restored page needs a context, whose reply is held, so the restore is still unfinished
  // when the other open comes.
  page.view().Restore();
  host.Run();
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"unknown", 0, 0}, nullptr));
  host.Run();
  host.marketplace.LetGo(kAppContext);
  host.Run();
  // One load from the opening and one from the restore. The open that failed must neither cancel
  // the restore nor add a load.
  EXPECT_EQ(page.recorded().Loads().size(), 2u);

  // What was reloaded while it was still to come has given way.
  host.marketplace.Hold(kAppContext);
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
  host.Run();
  page.PressReload();
  host.Run();
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"unknown", 0, 0}, nullptr));
  host.Run();
  host.marketplace.LetGo(kAppContext);
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
}

// A link and the user's reload are still to be served when its context comes.
TEST_F(AppWebViews, ShowTheNextAppThoughTheFormerMovesAndIsReloaded) {
  tests::Page page = host.OpenApp("app-1");
  host.marketplace.Hold(kAppContext);
  EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
  host.Run();
  // Both concern app-1's page while app-2 waits for its context. Neither may take the place of the
  // open that is under way.
  page.view().OnNavigate("https://app-1.example.com/next");
  page.PressReload();
  host.marketplace.LetGo(kAppContext);
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
}

// The answers come in the order in which the marketplace has them ready, not in that of the opens.
TEST_F(AppWebViews, ShowTheAppThatWasOpenedLast) {
  host.marketplace.Hold(kAppContext);
  tests::Page page = host.OpenApp("app-1");
  EXPECT_TRUE(host.apps().OpenApp(page.id(), OpenAppParam("app-2", 0, 0), nullptr));
  // Refused at once, so it asks the marketplace for nothing and does not replace app-2 as the
  // latest open. That is why two requests are waiting below and not three.
  EXPECT_FALSE(host.apps().OpenApp(page.id(), OpenAppParam("app-3", quol_apps::kOpenForCollaboration, 1), nullptr));
  host.Run();
  const auto waiting = host.marketplace.Waiting(kAppContext);
  ASSERT_EQ(waiting.size(), 2u);
  // The second request is app-2's. It is answered first, and app-1's reply, let go afterwards,
  // comes too late to change the page.
  waiting[1].Reply({.body = R"({"launch_mode": "basic", "home_url": "https://app-2.example.com/index.html"})"});
  host.marketplace.LetGo(kAppContext);
  host.Run();
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  // The open that was overtaken is not told to the sink at all, not even as a failure.
  ASSERT_EQ(Results().size(), 1u);
  EXPECT_EQ(Results()[0].appId, "app-2");
}

TEST_F(AppWebViews, ShowTheSameAppFiveTimes) {
  std::vector<tests::Page> pages;
  for (int i = 0; i < 5; ++i) pages.push_back(host.OpenApp("app-1"));
  for (tests::Page& page : pages) Configure(page, {"onMyMediaChange", "getRunningContext"});
  // Five pages of one app share its id, so an answer has to find its way back by the web view. A
  // count above 1 would mean that a page got its neighbour's answer.
  for (tests::Page& page : pages) EXPECT_EQ(page.Call("getRunningContext").count(), 1u);
  pages[2].view().Close();
  Trigger("onMyMediaChange");
  // The closed page at index 2 hears nothing, and its end must not take the list away from the
  // other four.
  for (size_t i = 0; i < pages.size(); ++i) EXPECT_EQ(pages[i].Events("onMyMediaChange").size(), i == 2 ? 0u : 1u);
}

// What arrives for a closed web view ends there: no page loads, and its sink may be gone.
TEST_F(AppWebViews, EndWithWhateverIsUnderWay) {
  host.marketplace.Hold(kAppContext);
  tests::Page opening = host.OpenApp("app-1");
  // The web view closes while the context is still awaited. The reply that is let go afterwards
  // must neither tell the sink nor bring the web view's entry back.
  opening.view().Close();
  host.Run();
  host.marketplace.LetGo(kAppContext);
  host.Run();
  EXPECT_TRUE(Results().empty());
  EXPECT_FALSE(host.apps().HasAppCommonInst(opening.id()));

  tests::Page calling = host.OpenApp("app-1");
  Configure(calling, {"getRunningContext"});
  // Posted with no Run before the close, so the call may still be under way when its web view
  // ends.
  calling.Post("{\"jsCallId\":\"1\",\"apiName\":\"getRunningContext\",\"data\":{}}");
  calling.view().Close();
  host.Run();
  EXPECT_FALSE(host.apps().HasAppCommonInst(calling.id()));
}

TEST_F(AppWebViews, RefreshAsTheyAreAskedTo) {
  tests::Page page = host.OpenApp("app-1");
  page.view().OnNavigate("https://app-1.example.com/inside.html");
  host.Run();
  // The loads add up over the cases. Opening and moving inside make 2, then type 0 loads the
  // current address for 3, type 1 goes back to the home page for 4, and type 2 loads nothing and
  // leaves 4.
  const struct {
    int32_t type;
    const char* url;
    size_t loads;
  } cases[] = {{0, "https://app-1.example.com/inside.html", 3},
               {1, "https://app-1.example.com/index.html", 4},
               {2, "https://app-1.example.com/index.html", 4}};
  for (const auto& test : cases) {
    EXPECT_TRUE(host.apps().RefreshApp(page.id(), test.type, "{}"));
    host.Run();
    EXPECT_EQ(page.url(), test.url) << test.type;
    EXPECT_EQ(page.recorded().Loads().size(), test.loads) << test.type;
  }
  EXPECT_FALSE(host.apps().RefreshApp("no such web view", 1, {}));
}

// What the user and the client do with a web view: its page is told, or loads anew with a fresh context.
TEST_F(AppWebViews, FollowTheClient) {
  enum { kReload = 4001, kPrint = 4002 };
  tests::Page page = host.OpenApp("app-1");
  Configure(page, {"onAppVisibilityChange"});
  page.view().SetVisible(false);
  ASSERT_EQ(page.Events("onAppVisibilityChange").size(), 1u);
  EXPECT_EQ(page.Events("onAppVisibilityChange")[0]["visible"], false);

  // A recycled web view has no living page until it is restored, so the change of visibility below
  // adds no event to the one already counted.
  page.view().Recycle();
  host.Run();
  page.view().SetVisible(true);
  EXPECT_EQ(page.Events("onAppVisibilityChange").size(), 1u) << "a recycled page hears nothing";
  page.view().Restore();
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 2u);
  // Printing goes through the same channel as the reload but must not load the page. The total of
  // 3 comes from the opening, the restore and the reload.
  page.view().SendEvent(kPrint);
  page.view().SendEvent(kReload);
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 3u);
  // As many requests as loads: a context is not used for a second load.
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().size(), 3u);
}

// The host adds to what a page is loaded with, and changes nothing of the app's own.
TEST_F(AppWebViews, TakeHeadersAndScriptsOfTheHost) {
  host.sink->On(&IVexaSink::GetExtraRequestHeader, [](const Text&, std::map<Text, Text>& headers) {
    // The host also tries to replace the header that carries the app's context. The value from the
    // marketplace wins, and the host's other header is added.
    headers = {{"x-host", "1"}, {"x-quol-app-context", "another"}};
  });
  host.sink->On(&IVexaSink::GetDocumentCreatedScript, [](const Text&, Text& script) { script = "ofHost()"; });
  const auto load = host.OpenApp("app-1").recorded().Loads().at(0);
  EXPECT_EQ(load.headers, (std::map<Text, Text>{{"x-host", "1"}, {"x-quol-app-context", "context of app-1"}}));
  // The host's script has no semicolon of its own. One is put after it, so that it cannot run
  // together with script that follows.
  EXPECT_NE(load.documentScript.Str().find("ofHost();"), std::string::npos);
}

// The client's own page goes on until an app's page is there.
TEST_F(AppWebViews, LeaveTheClientsPageAloneWhenAnOpenFails) {
  for (const int32_t purpose : {0, int32_t{quol_apps::kOpenSidecar}}) {
    tests::Page page = host.OpenPage();
    Configure(page, {"onMyMediaChange", "getRunningContext"});
    // This open is refused at once, while the one below is accepted and fails later at the
    // marketplace. Neither may disturb what the page has configured.
    EXPECT_FALSE(host.apps().OpenApp(page.id(), {"app-2", quol_apps::kOpenForCollaboration, 1}, nullptr));
    // Stays in force for the rest of the test, so the open in the silent page further down fails
    // as well.
    host.marketplace.On(kAppContext, 500);
    EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", purpose, 0}, nullptr));
    EXPECT_EQ(page.Call("getRunningContext").error(), "") << purpose;
    Trigger("onMyMediaChange");
    EXPECT_EQ(page.Events("onMyMediaChange").size(), 1u) << purpose;
  }

  // This page has made no call before the open, so nothing it said could have marked it as the
  // client's. It must be known as such all the same.
  tests::Page silent = host.OpenPage();
  EXPECT_TRUE(host.apps().OpenApp(silent.id(), {"app-2", 0, 0}, nullptr));
  host.Run();
  EXPECT_EQ(silent.Call("getRunningContext").error(), "") << "its first word";
  silent.view().OnNavigate("client-app://help/");
  host.Run();
  EXPECT_EQ(silent.url(), "client-app://help/") << "no app's rule holds for it";
  EXPECT_EQ(silent.recorded().Loads().back().documentScript, "") << "nor an app's guards";
  EXPECT_TRUE(silent.view().OnIframe("https://frame.example/"));
  const std::map<Text, Text> headers = {{"x-client", "own"}};
  silent.view().Navigate({.url = "https://client.example/", .headers = headers});
  host.Run();
  // The headers arrive exactly as the client gave them, with no app context added.
  EXPECT_EQ(silent.recorded().Loads().back().headers, headers);
  const size_t loads = silent.recorded().Loads().size();
  silent.view().Restore();
  host.Run();
  // One more load and not two: the engine restores the page, and no load on behalf of an app comes
  // on top.
  EXPECT_EQ(silent.recorded().Loads().size(), loads + 1) << "it is the engine's to restore";
}

// No app has ever been there. The client's page comes afterwards, or is on its way already.
TEST_F(AppWebViews, ShowAPageOfTheClientsOwnWhereAnOpenHasFailed) {
  for (const bool isOnItsWay : {false, true}) {
    tests::Page page(platform::WebView::Create());
    // Keeps the client's load unfinished, so in the second round the open fails while that page is
    // still on its way.
    page.recorded().HoldLoads();
    const auto navigate = [&] {
      page.view().Navigate({.url = "https://client.example/"});
      host.Run();
    };
    if (isOnItsWay) navigate();
    host.marketplace.On(kAppContext, 500);
    EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
    host.Run();
    if (!isOnItsWay) navigate();
    page.recorded().EndLoad();
    EXPECT_EQ(page.url(), "https://client.example/");
    // True means that the message was taken as one from the client's own page. The tests below
    // expect false wherever an app's page is or has been.
    EXPECT_TRUE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "getRunningContext"})", 0));
    EXPECT_EQ(page.Answer("1").error(), "");
  }
}

// The engine's page for errors offers it, where nothing was shown before and in place of the client's own page.
TEST_F(AppWebViews, ShowTheAppWhenTheUserLoadsAgainWhatHasFailed) {
  for (const char* before : {"", "https://client.example/"}) {
    tests::Page page(platform::WebView::Create({.url = before}));
    host.Run();
    page.recorded().HoldLoads();
    host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
    host.Run();
    // The first two loads of app-2 fail and the third succeeds. After each failure another open is
    // refused and the user asks for app-2's address again, so the app that failed to load has to
    // be remembered past both.
    for (const int32_t errorCode : {-1, -1, 0}) {
      page.recorded().EndLoad(errorCode);
      if (errorCode == 0) break;
      host.apps().OpenApp(page.id(), {"unknown", 0, 0}, nullptr);  // the marketplace refuses it
      host.Run();
      page.view().OnNavigate("https://app-2.example.com/index.html");
      host.Run();
    }
    host.Run();
    // The header shows that the address was loaded as app-2's page and not as an ordinary one that
    // happens to have the same address.
    EXPECT_EQ(page.recorded().Loads().back().headers.count("x-quol-app-context"), 1u) << before;
    EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
    EXPECT_EQ(page.Call("getRunningContext").error(), "") << before;
  }
}

// Such a page may do everything, so an app's page that stays after its end is none, wherever it goes.
TEST_F(AppWebViews, AreNotTheClientsOwnOnceAnAppWasThere) {
  tests::Page page = host.OpenApp("app-1");
  // Ends the app but leaves its page in the web view. With the entry gone, there is still to be a
  // record that an app was there.
  host.apps().ClearAppCommonInst(page.id());
  page.view().OnNavigate("https://elsewhere.example/");
  host.Run();
  EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));

  // It has failed to load, and the user loads it again from the engine's page for errors.
  tests::Page failed(platform::WebView::Create());
  host.Run();
  failed.recorded().HoldLoads();
  host.apps().OpenApp(failed.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  failed.recorded().EndLoad(-1);
  // The app ends between the failure and the user's new try, so the load that follows belongs to
  // no open app and yet must not pass for the client's page.
  host.apps().ClearAppCommonInst(failed.id());
  failed.view().OnNavigate("https://app-1.example.com/index.html");
  host.Run();
  failed.recorded().EndLoad();
  // Without the app's page really being there, the refusal below would prove nothing.
  ASSERT_EQ(failed.url(), "https://app-1.example.com/index.html");
  EXPECT_FALSE(host.apps().HandleNonAppWebMessage(failed.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
}

// The server was away for a moment, and the engine showed its page for errors in place of what was there.
TEST_F(AppWebViews, OpenTheAppOnceItsUserLoadsItAgain) {
  const std::function<tests::Page()> formers[] = {[&] { return host.OpenApp("app-1"); },
                                                  [&] { return host.OpenApp("launcher"); }, [&] { return host.OpenPage(); }};
  const std::function<void(const tests::Page&)> ways[] = {
      [](const tests::Page& page) { page.view().OnNavigate("https://app-2.example.com/index.html"); },
      [](const tests::Page& page) { page.PressReload(); }};
  // Goes through the six pairs of a former page and a way to load again. The quotient picks the
  // former and the remainder the way: 3 gives formers[1], the launcher, and ways[1], the reload.
  for (size_t i = 0; i < std::size(formers) * std::size(ways); ++i) {
    tests::Page page = formers[i / std::size(ways)]();
    page.recorded().HoldLoads();
    host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
    host.Run();
    page.FailLoad();
    ways[i % std::size(ways)](page);
    host.Run();
    page.recorded().EndLoad();
    EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-context"], "context of app-2");
    EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": []})")).error(), "");
    // The page's "config" has to be sent for app-2. After a failed load the former app could still
    // be the one on record, and the list would then be checked against the wrong app.
    EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkConfig>().back()->mAppId, "app-2");
  }
}

// The user goes back to it, or its own load has failed. What waits for it goes on waiting.
TEST_F(AppWebViews, KeepTheAppBehindAPageForErrors) {
  // The load that fails is a reload of the page, a new open of the same app, or an open of another
  // one. In all three app-1's page has to survive behind the error page.
  for (const Text next : {"", "app-1", "app-2"}) {
    tests::Page page = host.OpenApp("app-1");
    Configure(page, {"onMessage"});
    const auto core = quol_apps::VexaInterfaceImpl::GetInstance;
    // Taken before the failure, so that the check at the end can tell whether this very page lived
    // on or was replaced by a new one for the same app.
    const quol_apps::PageRef shown = tests::WithLock([&] { return core()->PageOf("app-1", page.id()); });
    page.recorded().HoldLoads();
    next.IsEmpty() ? page.view().OnReload() : void(host.apps().OpenApp(page.id(), {next, 0, 0}, nullptr));
    host.Run();
    page.FailLoad();
    // Sent while the error page is showing. There is no page to take it, so it is kept until
    // app-1's page has called "config" again.
    tests::WithLock([&] { core()->TriggerJsEventOnceConfigured(page.id(), "onMessage", "{}"); });
    page.view().OnNavigate("https://app-1.example.com/inbox");
    host.Run();
    // The page is committed and changes its own address before its load has ended. Neither step
    // may make it lose its app.
    page.view().OnCommit();
    page.view().OnRename("https://app-1.example.com/inbox/today");
    page.recorded().EndLoad();
    EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-context"], "context of app-1") << next;
    EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
    Configure(page, {"onMessage"});
    EXPECT_EQ(page.Events("onMessage").size(), 1u) << "it has waited";
    EXPECT_FALSE(tests::WithLock([&] { return core()->IsGone(shown); })) << next;
    page.PressReload();
    host.Run();
    // Reload leads to the app's home page, not to the address that the page gave itself, and for
    // app-2 not to the app whose load failed.
    EXPECT_EQ(page.recorded().Loads().back().url, "https://app-1.example.com/index.html") << next;
  }
}

// The client leads back to its own page, and the user presses reload before that is there.
TEST_F(AppWebViews, AreTheClientsAgainWhenItLeadsBackAfterAPageForErrors) {
  tests::Page page = host.OpenPage({.url = "https://client.example/"});
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  page.FailLoad();
  // The client's navigation replaces the failed open of app-1. The reload pressed before it has
  // finished must repeat this load and not bring the app back.
  page.view().Navigate({.url = "https://client.example/"});
  host.Run();
  page.PressReload();
  host.Run();
  page.recorded().EndLoad();
  EXPECT_EQ(page.url(), "https://client.example/");
}

// The client has renewed the app's context while its server was away.
TEST_F(AppWebViews, TakeTheLatestContextWhenWhatFailedLoadsAgain) {
  tests::Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  page.PressReload();
  host.Run();
  page.FailLoad();
  // Uses the id of an app that the marketplace already has, so requests from here on get the new
  // context.
  host.marketplace.Add({.id = "app-1",
                        .name = "One",
                        .homeUrl = "https://app-1.example.com/index.html",
                        .context = tests::Parse(R"({"context": "new"})")});
  // No page of the app is showing at this moment. The new context still has to reach the load that
  // is tried again later, in place of the one fetched for the failed load.
  EXPECT_TRUE(host.apps().RefreshApp(page.id(), quol_apps::kRefreshContext, {}));
  host.Run();
  page.view().OnNavigate("https://app-1.example.com/index.html");
  host.Run();
  page.recorded().EndLoad();
  EXPECT_EQ(page.recorded().Loads().back().headers["x-quol-app-context"], "new");
}

// An app's page may have said nothing yet, but given itself another address, when the next load fails: its own or another's.
TEST_F(AppWebViews, AreNotTheClientsOwnWhenASilentAppsPageStays) {
  for (const bool isReload : {true, false}) {
    for (const Text path : {"index.html", "inbox"}) {
      tests::Page page = host.OpenPage();
      page.recorded().HoldLoads();
      host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
      host.Run();
      // From the commit on, the page shown is app-2's, although its load has not ended and it has
      // made no call. Waiting for either before marking the web view would leave it counted as the
      // client's.
      page.view().OnCommit();
      page.view().OnRename("https://app-2.example.com/" + path);
      isReload ? page.view().OnReload() : void(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
      host.Run();
      // Ends the second load, so app-2's page stays, which the address below confirms before the
      // message is tried.
      page.recorded().EndLoad(-1);
      ASSERT_EQ(page.url(), "https://app-2.example.com/" + path);
      EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
    }
  }
}

// The client may call for a page that it serves itself; the answer goes back on the page's bridge.
TEST_F(AppWebViews, AnswerTheClientsOwnCallsOnTheBridge) {
  tests::Page page = host.OpenPage();
  const Text message = R"({"jsCallId": "7", "apiName": "getRunningContext"})";
  // It may show the app in a frame.
  quol_apps::JsSdkCallParam call{"app-1", "https://app-1.example.com/", message, {}, page.id(), 0};
  Text requestId;
  EXPECT_TRUE(host.apps().JsSdkCall(call, requestId));
  host.Run();
  const auto received = page.recorded().Received();
  ASSERT_EQ(received.size(), 1u);
  EXPECT_EQ(received[0].name, "apps-on-post-jssdk-msg");
  EXPECT_EQ(received[0].payload["appId"], "app-1");
  // The answer is JSON text inside the JSON payload, so it has to be parsed a second time.
  const Json::Value answer = tests::Parse(received[0].payload["ret2JsMessage"].asString())["data"];
  EXPECT_EQ(answer["jsCallId"], "7");
  // A null value here means that the answer has no error code at all.
  EXPECT_EQ(answer["errorCode"], Json::Value());

  Text slow;
  // Keeps the request's id and does not answer, so the test can choose the moment of the answer.
  host.RegisterApi("m", "slow", [&](const Text& id, const quol_apps::JsApiCallInfo&) { slow = id; });
  call.js2cppMessage = R"({"jsCallId": "8", "apiName": "slow", "moduleName": "m"})";
  EXPECT_TRUE(host.apps().JsSdkCall(call, requestId));
  host.Run();
  // The page that asked is gone before the answer is given. What the last message holds must not
  // include the result, since another page would now read it.
  page.view().OnNavigate("https://evil.example/");
  host.Run();
  host.Answer(slow, 0, R"({"secret": 1})");
  EXPECT_EQ(page.recorded().Received().back().payload.toStyledString().find("secret"), std::string::npos);

  call.appId = Text();
  EXPECT_FALSE(host.apps().JsSdkCall(call, requestId));
}

// The user opens the app from its list while its page in a chat waits for the answer to "config".
TEST_F(AppWebViews, HearOnceWhenTheirAppHasMoved) {
  const quol_apps::VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  platform::MainClient::SetUserRecord(quol_apps::kChatEnv, user);
  tests::Page page = host.OpenApp("app-1", quol_apps::kChatEnv);
  // Sends the open from the list into the web view that already shows the app for the chat, so the
  // app moves there instead of getting a page of its own.
  host.ui->On(&quol_apps::IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const quol_apps::VexaContext&, Text& webviewId, Text&) { webviewId = page.id(); });
  const Json::Value config = tests::Parse(R"({"js_api_lists": ["onThemeModeChange"]})");
  host.marketplace.Hold(KX_webservice::MarketplaceVexaJsSdkConfig::kType);
  page.Call("config", config);
  host.Run();
  Text requestId;
  EXPECT_EQ(host.service().OpenApp(quol_apps::OpenAppParam("app-1", quol_apps::kOpenByPage, 0), requestId), 1);
  host.Run();
  // The reply to the first "config" comes after the move. It belongs to the chat's page and must
  // not add a second listener beside the one made by the next call.
  host.marketplace.LetGo(KX_webservice::MarketplaceVexaJsSdkConfig::kType);
  EXPECT_EQ(page.Call("config", config).error(), "");
  host.service().TriggerJsEventOnThemeModeChange();
  EXPECT_EQ(page.Events("onThemeModeChange").size(), 1u);
}

// The marketplace does not check this one, and would refuse.
TEST_F(AppWebViews, FreeAnAppInTheClientsPageFromChecksAtItsOwnAddressOnly) {
  platform::WebServer::Lock()->accessKey = "secret-key";
  quol_apps::VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  // The key in the map and the index in the entry are the same number, 7.
  user.labApps[7] = {.appId = "lab-app", .homeUrl = "https://lab.example.com/", .index = 7, .enable = true};
  user.labApps[7].options = quol_apps::VexaLabAppInfo::kNeedsNoCheck;
  platform::MainClient::SetUserRecord(quol_apps::kChatEnv, user);
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkCheck::kType, tests::Parse(R"({"result": false})"));
  tests::Page page(platform::WebView::Create({.url = "https://client.example/"}));
  host.Run();
  // The same app id is used with both addresses. From the foreign one the marketplace is asked and
  // refuses, while under the app's own home address the option spares the check. The path "/x"
  // shows that the address need not be equal to the home address.
  for (const auto& [url, mayCall] : {std::pair("https://evil.example/", false), {"https://lab.example.com/x", true}}) {
    Text requestId;
    const Text message = R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})";
    host.apps().JsSdkCall({"lab-app", url, message, {}, page.id(), quol_apps::kChatEnv}, requestId);
    host.Run();
    // A refused call is answered too, so a message is expected in both rounds, and the newest one
    // is examined.
    ASSERT_FALSE(page.recorded().Received().empty());
    const std::string answer = page.recorded().Received().back().payload.toStyledString();
    EXPECT_EQ(answer.find("secret-key") != std::string::npos, mayCall) << url;
  }
}

// The host hears of its apps through the sinks it opened them with, as long as it has not taken them back.
TEST_F(AppWebViews, TellTheirSinksWhatConcernsThem) {
  tests::Page first = host.OpenApp("app-1"), second = host.OpenApp("app-2"), third = host.OpenApp("app-1");
  // Here null takes the sink away, unlike in OpenApp, where it keeps the one already set.
  host.apps().UpdateAppSink(third.id(), nullptr);
  quol_apps::IVexaCommonUISink& facade = quol_apps::VexaInterfaceImplV2::GetInstance();
  facade.OnProductTokenExpired(3);
  facade.OnChatAppStatusChange({"app-1", 1});
  // The expired token concerns first and second, which still have a sink. The status concerns
  // app-1, whose pages are first and third, and third has none left, so one call remains.
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnProductTokenExpired).size(), 2u);
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnChatAppStatusChange).size(), 1u);
}

// The whole road in the bundle, as the client loads it.
TEST(AppWebViewsOfTheBundle, ServeAnAppFromItsOpeningToItsEvents) {
  // Makes its own host with the bundle switched on, which is why this test does not use the
  // fixture with its ready-made host.
  tests::Host host({.bundle = true});
  tests::Page page = host.OpenApp("app-1");
  ASSERT_EQ(page.recorded().Loads().size(), 1u);
  EXPECT_EQ(page.recorded().Loads()[0].url, "https://app-1.example.com/index.html");
  EXPECT_EQ(page.recorded().Loads()[0].headers.at("x-quol-app-context"), "context of app-1");

  Json::Value config;
  config["js_api_lists"].append("getRunningContext");
  config["js_api_lists"].append("onMyMediaChange");
  EXPECT_EQ(page.Call("config", config).error(), "");
  EXPECT_EQ(page.Call("getRunningContext").result(), "inMainClient");

  host.registry().TriggerJsEvent("", "onMyMediaChange", "{\"media\":1}", 0);
  // The page has not listed this event, so it must not arrive, although it is triggered in the
  // same way as the one before.
  host.registry().TriggerJsEvent("", "onActiveSpeakerChange", "{}", 0);
  ASSERT_EQ(page.Events("onMyMediaChange").size(), 1u);
  EXPECT_EQ(page.Events("onMyMediaChange")[0]["media"], 1);
  EXPECT_TRUE(page.Events("onActiveSpeakerChange").empty());
}

}  // namespace
