// What an app sees of the other apps, and says to them.
#include <gmock/gmock.h>

#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;

using PageAndOtherApps = tests::PageTest;

TEST_F(PageAndOtherApps, HandsAnOpenToTheClient) {
  // Actions are trimmed and compared without regard to case. The environment decides the code:
  // open is 1 in environment 0 but 5 in environment 14. The purpose is 13 unless
  // isVexaQuickLaunchEnabled is given as false, which makes it 16, and a missing source is 0.
  const struct {
    VExaRunningEnv env;
    const char* arguments;
    int32_t action, source, purpose;
  } cases[] = {
      {0, R"({"action": " OPEN ", "appId": "app-2", "source": "Dock"})", 1, 1, 13},
      {0, R"({"action": "open", "appId": "app-2", "isVexaQuickLaunchEnabled": false})", 1, 0, 16},
      {0, R"({"action": "closeAll"})", 3, 0, 13},
      {14, R"({"action": "open", "appId": "app-2"})", 5, 0, 13},
      {14, R"({"action": "close", "appId": "app-2"})", 6, 0, 13},
  };
  for (const auto& c : cases) {
    Page page = OpenPage({.env = c.env});
    tests::Reply reply = page.Call("openApp", Parse(c.arguments));
    EXPECT_FALSE(reply.arrived()) << c.arguments;
    const auto [requestId, app] = host.ui->Calls(&IVexaServiceUISink::DoOpenAppAction).back();
    EXPECT_EQ(app.action, c.action) << c.arguments;
    EXPECT_EQ(app.source, c.source) << c.arguments;
    EXPECT_EQ(app.openPurpose, c.purpose) << c.arguments;
    EXPECT_EQ(app.webviewId, page.id());
    host.service().OnJsSdkCallReturnFromUI(requestId, 0, {}, {});
    EXPECT_EQ(reply.error(), "");
  }
  Page page = OpenPage();
  // A missing action, an unknown one, and an open without an app are refused; closeAll above needs
  // no app.
  for (const char* arguments :
       {R"({"appId": "app-2"})", R"({"action": "start", "appId": "app-2"})", R"({"action": "open"})"})
    EXPECT_EQ(page.Call("openApp", Parse(arguments)).error(), "10002") << arguments;
}

// One from the marketplace is installed on the way.
TEST_F(PageAndOtherApps, OpensAnAppThatIsAdded) {
  Page page = OpenPage();
  // The purpose depends on where the wish came from: 25 goes with the marketplace, 13 with the
  // dock. Both go on to the user interface as well, hence the two open actions at the end.
  for (const auto& [source, purpose] : {std::pair("marketPlace", 25u), std::pair("dock", 13u)}) {
    Json::Value arguments = Parse(R"({"action": "add", "appId": "app-2"})");
    arguments["source"] = source;
    page.Call("openApp", arguments);
    host.Run();
    const auto opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>();
    ASSERT_FALSE(opens.empty());
    EXPECT_EQ(opens.back()->mOpenPurpose, purpose);
  }
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::DoOpenAppAction).size(), 2u);
}

TEST_F(PageAndOtherApps, ListsThemWithoutTheLauncher) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  platform::MainClient::SetUserRecord(0, user);
  host.OpenApp("app-2");
  Page page = OpenPage();
  // The launcher and the entry with an empty id must drop out of the answer. app-2 has both an
  // open page and an entry here but is listed once.
  for (const char* appId : {"launcher", "", "app-2"}) instances.push_back({appId, "https://a.example.com", 0, "view", 1});
  instances.push_back({"app-3", "https://a.example.com", 0, "view", 2});  // only in meetings
  const Json::Value list = page.Call("getMyOpenedAppList").result()["openedAppList"];
  ASSERT_EQ(list.size(), 2u);
  EXPECT_EQ(list[0]["appId"], "app-1");
  EXPECT_EQ(list[1]["appId"], "app-2");
  EXPECT_EQ(list[1]["status"], 1);
  EXPECT_EQ(list[1]["isConnectedApp"], false);
}

// No launcher is known here.
TEST_F(PageAndOtherApps, ListsAConnectedOneWhileItsPageIsOpen) {
  platform::MainClient::SetUserRecord(0, {});
  Page page = OpenPage(), connected = OpenPage({.appId = "app-2"});
  host.Run();
  {
    // The cache is changed directly here, so the test itself holds the module's lock. The block
    // ends the hold before the service and the page are called.
    ModuleLock::Hold hold;
    QuolAppDataCache::GetInstance()->UpdateConnectedAppStatus(0, "app-2", "in meeting", connected.id(), connected.url(), 1);
  }
  // Closed comes first and open second: the connected app leaves the list while its page is closed
  // and returns with it, so closing does not erase the connection itself.
  for (const bool isOpen : {false, true}) {
    host.service().TriggerJsEventOpenCloseApp("app-2", connected.id(), isOpen);
    EXPECT_EQ(page.Call("getMyOpenedAppList").result()["openedAppList"].size(), isOpen ? 2u : 1u);
  }
}

TEST_F(PageAndOtherApps, ListsTheLabAppsThatAreOn) {
  Page page = OpenPage();
  EXPECT_EQ(page.Call("qxGetLabAppList").result(), Parse(R"({"labAppList": []})"));
  VexaUserRecord user;
  // The result follows the numeric keys, 2 before 9, not the order written here. Options 1 and 3
  // are listed and 2 is not, though that app is enabled; the app under 4 sets no enable and counts
  // as off.
  user.labApps = {{9, {.appId = "last", .options = 3, .enable = true}},
                  {2, {.appId = "first", .options = 1, .enable = true}},
                  {3, {.appId = "unlisted", .options = 2, .enable = true}},
                  {4, {.appId = "off", .options = 1}}};
  platform::MainClient::SetUserRecord(0, user);
  EXPECT_EQ(page.Call("qxGetLabAppList").result(), Parse(R"({"labAppList": [{"appId": "first"}, {"appId": "last"}]})"));
}

TEST_F(PageAndOtherApps, LeadsToTheLauncherOrTheMarketplace) {
  host.marketplace.Add({.id = "app-3",
                        .name = "Third",
                        .homeUrl = "https://app-3.example.com/",
                        .domains = {"app-3.example.com"},
                        .context = Parse(R"({"launch_tracking_id": "of-an-earlier-open"})")});
  // Opening app-3 first lets its context with the tracking id reach the client. The message
  // expected below has no such member, so the id of an earlier open must not be passed on.
  host.OpenApp("app-3");
  Page page = OpenPage(), launcher = host.OpenApp("launcher"), marketplace = host.OpenApp("app-2");
  instances.push_back({"launcher", launcher.url(), 0, launcher.id(), 1});
  for (Page* listener : {&launcher, &marketplace})
    listener->Call("config", Parse(R"({"js_api_lists": ["onUserAction", "qxOnDiscoverMoreApps"]})")).arrived();
  // The timestamp varies and is removed before the comparison. If nothing was heard, a null value
  // comes back, which fails the comparison instead of reading the end of an empty vector.
  const auto goTo = [&](const char* arguments, const Page& listener, const char* event) {
    EXPECT_EQ(page.Call("qxGoToLauncher", Parse(arguments)).error(), "") << arguments;
    const std::vector<Json::Value> heard = listener.Events(event);
    Json::Value last = heard.empty() ? Json::Value() : heard.back();
    last.removeMember("timestamp");
    return last;
  };
  const Json::Value details = Parse(R"({"appId": "app-3", "action": "goToAppDetail"})");

  EXPECT_EQ(page.Call("qxGoToLauncher").error(), "10001") << "the client does not show it";
  host.ui->On(&IVexaServiceUISink::ShowLauncher, [] { return true; });
  EXPECT_EQ(goTo(R"({"appId": "app-3"})", launcher, "onUserAction"), details);
  EXPECT_EQ(goTo(R"({"topic": "games"})", launcher, "qxOnDiscoverMoreApps"), Parse(R"({"topic": "games"})"));

  // In this mode ShowLauncher no longer helps, though it still returns true: the call fails until
  // the marketplace window can be shown, and the events then go to the page whose id the user
  // interface names.
  host.ui->On(&IVexaServiceUISink::IsMarketplaceWebviewMode, [] { return true; });
  EXPECT_EQ(page.Call("qxGoToLauncher").error(), "10001");
  host.ui->On(&IVexaServiceUISink::ShowMarketplaceWebview, [](uint32_t show) { return show == 1; });
  host.ui->On(&IVexaServiceUISink::GetMarketplaceWebviewId, [id = marketplace.id()] { return id; });
  EXPECT_EQ(goTo(R"({"appId": "app-3"})", marketplace, "onUserAction"), details);
  EXPECT_EQ(goTo("{}", marketplace, "onUserAction"), Parse(R"({"action": "backToDiscover"})"));
}

// The connection is that of the main window's page, not of the same app in a chat.
TEST_F(PageAndOtherApps, TalksToItsHalfInTheMeeting) {
  constexpr int32_t kConnect = 8, kMessage = 7;
  platform::MainClient::Lock()->meetingState = 2;
  Page page = host.OpenApp("app-1"), inChat = OpenPage({.env = 11});
  instances.insert(instances.begin(), {"app-1", page.url(), 0, page.id(), 1});
  page.Call("config", Parse(R"({"js_api_lists": ["postMessage", "endSyncData"]})"));
  const Json::Value message = Parse(R"({"a": 1})");
  EXPECT_EQ(page.Call("postMessage", message).error(), "10038");

  // This message from the meeting makes the connection. Both pages belong to app-1, so the app id
  // alone cannot decide who may send: the chat page still gets 10038.
  host.service().OnConfMessageReceived(kConnect, R"({"appId": "app-1", "srcWebviewId": "there"})");
  EXPECT_EQ(inChat.Call("postMessage", message).error(), "10038");
  EXPECT_EQ(page.Call("postMessage", message).error(), "");
  EXPECT_THAT(platform::MainClient::Lock()->messagesToConf, testing::Contains(testing::Key(kMessage)));

  EXPECT_EQ(page.Call("endSyncData").error(), "10053") << "the meeting goes on";
  platform::MainClient::Lock()->meetingState = 0;
  // The call is refused while the meeting state is 2 and accepted at 0. Only the accepted one
  // reaches the user interface.
  EXPECT_EQ(page.Call("endSyncData").error(), "");
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnEndSyncData).size(), 1u);
}

TEST_F(PageAndOtherApps, MeetOnTheAppBridge) {
  Page speaker = OpenPage(), listener = OpenPage({.appId = "app-2"});
  const Json::Value action = Parse(R"({"action": "DLAct_SendMessageToOtherApp", "params": {"a": 1}})");
  EXPECT_EQ(listener.Call("qxAppBridgeSub").error(), "");
  EXPECT_EQ(speaker.Call("qxAppBridgePub", action).error(), "");
  ASSERT_EQ(listener.recorded().Received().size(), 1u);
  EXPECT_TRUE(speaker.recorded().Received().empty());
  platform::SetAvailable(platform::Service::WebViewsEx, false);
  EXPECT_EQ(speaker.Call("qxAppBridgePub", action).error(), "10001");
}

using PageAndOtherPages = tests::MeetingPageTest;

// The app's page and the one that draws into the meeting's picture.
TEST_F(PageAndOtherPages, TalkInAMeeting) {
  Page drawing = OpenPage({.env = 1});
  drawing.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})"));
  {
    ModuleLock::Hold hold;
    // The entry pairs the app's page with the drawing one. No connect message is needed here,
    // unlike in the main window's test above: postMessage succeeds at once and reaches the drawing
    // page.
    QuolAppDataCache::GetInstance()->mRenderedApps["app-1"] = {page.id(), drawing.id(), RenderingMode::Immersive, 0};
  }
  EXPECT_EQ(page.Call("postMessage", Parse(R"({"a": 1})")).error(), "");
  ASSERT_EQ(drawing.Events("onMessage").size(), 1u);
  // The payload is JSON kept as text inside the event, so it is parsed a second time.
  EXPECT_EQ(Parse(drawing.Events("onMessage")[0]["payload"].asString()), Parse(R"({"a": 1})"));
}

}  // namespace
