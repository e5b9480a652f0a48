// What the client tells its service helper, as the pages hear it.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/RunningApps.h"

using namespace quol_apps;
using namespace tests;

namespace {

// Event tests build on this fixture. A page hears what it listed in its config call, so a test
// that expects an event must open its page through OpenListener or configure the page itself.
struct ClientEvents : HostTest {
  // An app's page that listens to everything here.
  Page OpenListener(const char* appId) {
    Page page = host.OpenPage({.appId = appId});
    // Two of these are heard under another name than the one listed: onShareApp is read back as
    // shareApp, and onSendAppInvitation as sendAppInvitation. A test that reads Events with the
    // listed name would find nothing for them.
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": [
        "onShareApp", "onAppPopout", "onExpandApp", "onOpenCloseApp", "onUserAction", "onRunningContextChange",
        "onAutoOpenStateChange", "onUpgradeRequest", "onSendAppInvitation", "onMeeting", "onMessage"]})"))
                  .error(),
              "");
    return page;
  }
};

// One table drives the service: a row names the event, does the act and gives the data that
// app-1's page must hear. The page of app-2 listens to the same events and must hear none of those
// that are said.
TEST_F(ClientEvents, ReachTheAppThatTheyAreAbout) {
  Page page = OpenListener("app-1"), other = OpenListener("app-2");
  const VexaAppInstanceInfo app = {"app-1", page.url(), 0, page.id()};
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
              [&](std::vector<VexaAppInstanceInfo>& instances) { instances.push_back(app); });
  IVexaService& service = host.service();
  // A null pointer in data and the text "null" differ. The pointer means that no event may come;
  // the text, as in the last row, means that one event comes and its data is a JSON null.
  const struct {
    const char* name;
    std::function<void()> act;
    const char* data;  // null: nothing is said
  } kEvents[] = {
      {"shareApp", [&] { service.TriggerJsEventShareApp(app, true); }, R"("start")"},
      {"shareApp", [&] { service.TriggerJsEventShareApp(app, false); }, R"("stop")"},
      {"onAppPopout",
       [&] {
         // The values are undocked, height and width. 600 high and 800 wide is wider than high,
         // hence landscape.
         service.TriggerJsEventOnAppPopout(app, {true, 600, 800});
       },
       R"({"action": "undock", "height": 600, "width": 800, "orientation": "landscape"})"},
      {"onAppPopout",
       [&] {
         // Equal sides count as portrait: 7 by 7 is not wider than high.
         service.TriggerJsEventOnAppPopout(app, {false, 7, 7});
       },
       R"({"action": "dock", "height": 7, "width": 7, "orientation": "portrait"})"},
      {"onAppPopout",
       [&] {
         // With a height of 0 there is no shape to judge, so the orientation is left out
         // altogether rather than given a default.
         service.TriggerJsEventOnAppPopout(app, {false, 0, 7});
       },
       R"({"action": "dock", "height": 0, "width": 7})"},
      {"onExpandApp", [&] { service.TriggerJsEventOnExpandApp(app, false); }, R"({"action": "collapse"})"},
      {"onUserAction",
       [&] {
         // Two apps are involved: app-7 is what the action is about and travels in the data, while
         // the instance of app-1 decides which page hears it.
         service.TriggerJsEventOnUserAction({"app-7", kBackToDiscover}, app);
       },
       R"({"appId": "app-7", "action": "backToDiscover"})"},
      {"onUserAction",
       [&] {
         // Action 3 has no event to go with it. The call still returns 0, so the result does not
         // tell a caller whether a page heard anything.
         EXPECT_EQ(service.TriggerJsEventOnUserAction({"app-7", 3}, app), 0);
       },
       nullptr},
      {"onRunningContextChange", [&] { service.TriggerJsEventOnRunningContextChange("app-1"); },
       R"({"runningContext": "inMainClient"})"},
      {"onRunningContextChange", [&] { service.TriggerJsEventOnRunningContextChange("app-9"); }, nullptr},
      {"onAutoOpenStateChange", [&] { service.TriggerJsEventOnAutoOpenStateChange("app-1", true); },
       R"({"autoOpen": true})"},
      {"onUpgradeRequest", [&] { service.TriggerJsEventOnUpgradeRequest("app-1", "please", true); },
       R"({"status": "cancelled"})"},
      {"sendAppInvitation", [&] { service.OnAppInvitationSent("app-1", "uuid", 2); },
       R"({"invitationUUID": "uuid", "invitedUserCount": 2})"},
      {"sendAppInvitation", [&] { service.OnAppInvitationSent("app-1", "", 0); }, "null"},
  };
  for (const auto& [name, act, data] : kEvents) {
    // Several rows share a name and the page keeps its earlier events, so only the growth is
    // compared. The second shareApp row finds one event before its act and two after it.
    const size_t before = page.Events(name).size();
    act();
    const std::vector<Json::Value> events = page.Events(name);
    // This must stop the test on a mismatch, because the code below takes the last event and there
    // may be none.
    ASSERT_EQ(events.size() - before, data ? 1u : 0u) << name;
    if (!data) continue;
    Json::Value heard = events.back();
    // The timestamp depends on when the test runs, so it is dropped before comparing. Data can
    // also be a plain string such as "start", which has no members to remove.
    if (heard.isObject()) heard.removeMember("timestamp");
    // Row data may be a bare string or null, so it is parsed as the member of an object and then
    // taken out again.
    EXPECT_EQ(heard, Json::Value(Parse(std::string("{\"data\":") + data + "}")["data"])) << name;
    EXPECT_TRUE(other.Events(name).empty()) << name;
  }
}

TEST_F(ClientEvents, TellEachPageOfAnAppWhereItRuns) {
  platform::MainClient::SetUserRecord(kChatEnv, {.launcherAppId = "launcher"});
  std::vector<VexaAppInstanceInfo> shown;
  // Opens a page of app-1 in the given environment, configures it with the given names and adds it
  // to the list that the client will report. The order of the calls is therefore the order of the
  // instances.
  const auto open = [&](VExaRunningEnv env, const char* names) {
    Page page = host.OpenApp("app-1", env);
    EXPECT_EQ(page.Call("config", Parse(names)).error(), "");
    shown.push_back({"app-1", page.url(), env, page.id(), 1});
    return page;
  };
  const char* const listens = R"({"js_api_lists": ["onRunningContextChange"]})";
  // This page does not listen to the event and stands first in the list. An event sent to the
  // first instance alone would reach neither of the other two.
  open(kMainClientEnv, R"({"js_api_lists": ["onMessage"]})");
  const Page tab = open(kMainClientEnv, listens), chat = open(kChatEnv, listens);
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& list) { list = shown; });
  // The call names the app and no page. The service has to find the instances itself and give each
  // listening page the context of its own environment.
  host.service().TriggerJsEventOnRunningContextChange("app-1");
  for (const auto& [page, where] : {std::pair(&tab, "inMainClient"), {&chat, "inChat"}}) {
    ASSERT_EQ(page->Events("onRunningContextChange").size(), 1u) << where;
    EXPECT_EQ(page->Events("onRunningContextChange")[0]["runningContext"], where);
  }
}

// The launcher's page and others show which apps are open. A closed app's page configures itself anew.
TEST_F(ClientEvents, TellOthersThatAnAppOpensAndCloses) {
  Page page = OpenListener("app-1"), other = OpenListener("app-2");
  // No meeting page is connected in this test, which is why the close is reported below with
  // isConnected false.
  host.service().TriggerJsEventOpenCloseApp("app-1", page.id(), true);
  host.service().TriggerJsEventOpenCloseApp("app-1", page.id(), false);
  const auto events = other.Events("onOpenCloseApp");
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0]["action"], "open");
  EXPECT_EQ(events[1]["action"], "close");
  EXPECT_EQ(events[1]["appId"], "app-1");
  EXPECT_EQ(events[1]["source"], "launcher");
  EXPECT_EQ(events[1]["isConnected"], false);
  // The page listed this event in OpenListener, but the close took its configuration away, so
  // nothing may arrive.
  host.service().TriggerJsEventOnAutoOpenStateChange("app-1", true);
  EXPECT_TRUE(page.Events("onAutoOpenStateChange").empty());
}

// After the meeting, an app's page of the meeting and the one in the main client go on together in this process. The one may
// have moved to the main client's window, and the other may be in a chat.
TEST_F(ClientEvents, KeepAConnectedAppTogetherAfterTheMeeting) {
  platform::MainClient::SetUserRecord(kChatEnv, {.launcherAppId = "launcher"});
  const auto receive = [&](int32_t type, const std::string& text) { host.service().OnConfMessageReceived(type, text); };
  // Both pairs are built before the first round, so the two pages that stand for the meeting's
  // side exist from the start. The rounds differ in where the app's own page runs: the main
  // client, then a chat.
  for (const auto& [env, fromMeeting] : {std::pair(kMainClientEnv, host.OpenPage({.appId = "app-1", .env = kMeetingEnv})),
                                         {kChatEnv, host.OpenApp("app-1")}}) {
    Page mine = host.OpenApp("app-1", env), there = fromMeeting, other = OpenListener("app-1");
    for (Page* page : {&mine, &there})
      EXPECT_EQ(page->Call("config", Parse(R"({"js_api_lists": ["postMessage", "onMessage", "onMeeting", "onExpandApp"]})"))
                    .error(),
                "");
    const VexaAppInstanceInfo shown = {"app-1", mine.url(), env, mine.id()};
    // The instance is captured by value, since it belongs to one round while the host keeps the
    // callback beyond it.
    host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
                [=](std::vector<VexaAppInstanceInfo>& instances) { instances.push_back(shown); });
    // A clear that comes twice, or for nothing, must not cut the app off.
    for (int repeated = 0; repeated < 3; ++repeated) {
      // Message 11 clears the app. The expand event sent after each clear must still reach the
      // page, which makes three events in all.
      receive(11, R"({"appId": "app-1"})");
      host.service().TriggerJsEventOnExpandApp(shown, true);
    }
    EXPECT_EQ(mine.Events("onExpandApp").size(), 3u);
    platform::MainClient::Lock()->meetingState = 2;
    // Message 8 names the app and the web view of its page in the meeting, and from then on the
    // app counts as connected.
    receive(8, R"({"appId": "app-1", "srcWebviewId": ")" + there.id().Str() + "\"}");
    EXPECT_TRUE(host.service().IsAppConnected("app-1"));
    EXPECT_EQ(mine.Call("postMessage", Parse(R"({"b": 1})")).error(), "") << "to the meeting";
    // The state changes before the service is told, so whatever looks it up while handling the
    // news finds the meeting over.
    platform::MainClient::Lock()->meetingState = 0;
    host.service().OnMeetingStatusChanged(0);
    const auto endings = there.Events("onMeeting");
    ASSERT_EQ(endings.size(), 1u);
    EXPECT_EQ(endings[0]["action"], "ended");
    for (const auto& [speaker, listener] : {std::pair(&mine, &there), {&there, &mine}}) {
      EXPECT_EQ(speaker->Call("postMessage", Parse(R"({"b": 2})")).error(), "");
      // Exactly one message, with b as 2, also shows that the earlier b of 1 went to the meeting
      // and not straight to this page.
      ASSERT_EQ(listener->Events("onMessage").size(), 1u);
      EXPECT_EQ(listener->Events("onMessage")[0]["payload"]["b"], 2);
    }
    const VexaAppInstanceInfo second = {"app-1", other.url(), 0, other.id()};
    host.service().TriggerJsEventOnAppPopout(second, {});
    EXPECT_EQ(other.Events("onAppPopout").size(), 1u) << "the connected page has not configured it";
    EXPECT_TRUE(host.service().IsAppConnected("app-1"));
    // This ends the connection, so the next round starts with app-1 unconnected.
    host.service().ClearMeetingEnvAppStates();
    EXPECT_FALSE(host.service().IsAppConnected("app-1"));
  }
  EXPECT_FALSE(host.Logged("GetConfMgrAPI")) << "there is no meeting to ask, and that is no failure";
}

// Which of the meeting's pages have come along, only the end of the meeting shows.
TEST_F(ClientEvents, KeepAnAppTogetherWithEveryPageThatConnectedInTheMeeting) {
  const auto configure = [](Page page) {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["postMessage", "onMessage", "onMeeting"]})")).error(), "");
    return page;
  };
  const Page mine = configure(host.OpenApp("app-1"));
  Page alone = configure(host.OpenApp("app-2"));
  Page there[] = {configure(host.OpenApp("app-1")), configure(host.OpenApp("app-1"))};
  // Only the two pages in the main client are listed. The service learns of the pages in there
  // from the connection messages alone.
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& instances) {
    instances.push_back({"app-1", mine.url(), kMainClientEnv, mine.id()});
    instances.push_back({"app-2", alone.url(), kMainClientEnv, alone.id()});
  });
  platform::MainClient::Lock()->meetingState = 2;
  // This id belongs to no page here, so app-2 is left with nobody to talk to once the meeting
  // ends, and its postMessage then gives 10038.
  host.service().OnConfMessageReceived(8, R"({"appId": "app-2", "srcWebviewId": "which ends with the meeting"})");
  // The id that leads nowhere stands between two good ones. It must neither push out the page
  // before it nor keep the one after it from joining.
  for (const Text& id : {there[1].id(), Text("which closed there"), there[0].id()})
    host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "srcWebviewId": ")" + id + "\"}");
  platform::MainClient::Lock()->meetingState = 0;
  host.service().OnMeetingStatusChanged(0);
  EXPECT_EQ(Page(mine).Call("postMessage", Parse(R"({"a": 1})")).error(), "");
  EXPECT_EQ(alone.Call("postMessage", Parse(R"({"a": 1})")).error(), "10038");
  for (const Page& page : there) {
    EXPECT_EQ(page.Events("onMeeting").size(), 1u);
    EXPECT_EQ(page.Events("onMessage").size(), 1u);
  }
  there[0].view().Close();
  EXPECT_EQ(there[1].Call("postMessage", Parse(R"({"a": 2})")).error(), "");
  // One event, the a of 2 from the page that is left: a sender does not hear its own message, so
  // the a of 1 is not counted here.
  EXPECT_EQ(mine.Events("onMessage").size(), 1u);
  there[1].view().Close();
  // Lets the second close take effect before the app is asked whether it still has a partner.
  host.Run();
  EXPECT_EQ(Page(mine).Call("postMessage", Parse(R"({"a": 3})")).error(), "10038") << "nobody is left";
  EXPECT_FALSE(host.service().IsAppConnected("app-1"));
}

}  // namespace
