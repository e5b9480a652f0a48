// What an app sees of the other apps, and says to them.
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
  const struct { VExaRunningEnv env; const char* arguments; int32_t action, source, purpose; } cases[] = {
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
  for (const char* arguments : {R"({"appId": "app-2"})", R"({"action": "start", "appId": "app-2"})", R"({"action": "open"})"})
    EXPECT_EQ(page.Call("openApp", Parse(arguments)).error(), "10002") << arguments;
}

// One from the marketplace is installed on the way.
TEST_F(PageAndOtherApps, OpensAnAppThatIsAdded) {
  Page page = OpenPage();
  for (const auto& [source, purpose] : {std::pair("marketPlace", 25u), std::pair("dock", 13u)}) {
    Json::Value arguments = Parse(R"({"action": "add", "appId": "app-2"})");
    arguments["source"] = source;
    page.Call("openApp", arguments);
    host.Run();
    const auto opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>();
    ASSERT_FALSE(opens.empty());
    EXPECT_EQ(opens.back()->openPurpose_, purpose);
  }
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::DoOpenAppAction).size(), 2u);
}

TEST_F(PageAndOtherApps, ListsThemWithoutTheLauncher) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  platform::MainClient::SetUserRecord(0, user);
  host.OpenApp("app-2");
  Page page = OpenPage();
  for (const char* appId : {"launcher", "", "app-2"}) instances.push_back({appId, "https://a.example.com", 0, "view", 1});
  instances.push_back({"app-3", "https://a.example.com", 0, "view", 2});  // only in meetings
  const Json::Value list = page.Call("getMyOpenedAppList").result()["openedAppList"];
  ASSERT_EQ(list.size(), 2u);
  EXPECT_EQ(list[0]["appId"], "app-1");
  EXPECT_EQ(list[1]["appId"], "app-2");
  EXPECT_EQ(list[1]["status"], 1);
  EXPECT_EQ(list[1]["isConnectedApp"], false);
}

TEST_F(PageAndOtherApps, HasNobodyToTalkToAlone) {
  Page page = OpenPage();
  EXPECT_EQ(page.Call("postMessage", Parse(R"({"a": 1})")).error(), "10038");
}

using PageAndOtherPages = tests::MeetingPageTest;

// The app's page and the one that draws into the meeting's picture.
TEST_F(PageAndOtherPages, TalkInAMeeting) {
  Page drawing = OpenPage({.env = 1});
  drawing.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})"));
  {
    ModuleLock::Hold door;
    QuolAppDataCache::GetInstance()->mRenderedApps["app-1"] = {page.id(), drawing.id(), RenderingMode::Immersive, 0};
  }
  EXPECT_EQ(page.Call("postMessage", Parse(R"({"a": 1})")).error(), "");
  ASSERT_EQ(drawing.Events("onMessage").size(), 1u);
  EXPECT_EQ(Parse(drawing.Events("onMessage")[0]["payload"].asString()), Parse(R"({"a": 1})"));
}

}  // namespace
