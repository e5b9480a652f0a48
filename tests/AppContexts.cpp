// An app's context has arrived: most open a page, some lead elsewhere.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"

using namespace quol_apps;
using tests::Page;
using tests::Reply;

namespace {

class AppContexts : public tests::HostTest {
 protected:
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
};

// Hands finished contexts straight to the core, as if the marketplace had just answered, and
// expects them as events at the page that the client names as the marketplace's.
TEST_F(AppContexts, OfAnAppThatIsNotInstalledReachTheMarketplacesPage) {
  VexaContext context;
  context.appId = "app-1";
  context.installUrl = "https://install.example.com/";
  context.openPurpose = kOpenToInstall;
  context.launchMode = kLaunchModeInClientInstall;
  const Json::Value names = tests::Parse(R"({"js_api_lists":["qxOnAppInstallRequired"]})");
  for (const bool isLocal : {true, false}) {
    Page page = isLocal ? host.OpenPage({.appId = "shop"}) : Page(platform::WebView::Create());
    host.Run();
    // Refers to this round's page, so it is set anew in each round and once more for the last
    // part.
    host.ui->On(&IVexaServiceUISink::GetMarketplaceWebviewId, [&] { return page.id(); });
    if (!isLocal) host.apps().OpenApp(page.id(), {"launcher", 0, 0}, nullptr);
    // This event has to wait until config lists its name. Together with the one sent after config
    // that makes two, and events[1] is the one that did not wait.
    core->OnGetAppContextDone("request", 0, context, 0, {});  // before the page listens, or is there
    host.Run();
    page.Call("config", names);
    core->OnGetAppContextDone("request", 0, context, 0, {});
    const std::vector<Json::Value> events = page.Events("qxOnAppInstallRequired");
    ASSERT_EQ(events.size(), 2u) << isLocal;
    EXPECT_EQ(events[1]["appId"], "app-1");
    EXPECT_EQ(events[1]["authUrl"], "https://install.example.com/");
    EXPECT_EQ(events[1]["mode"], "in_client_install");
  }

  // What waited for one page is not for the next app's.
  Page page = host.OpenApp("launcher");
  host.ui->On(&IVexaServiceUISink::GetMarketplaceWebviewId, [&] { return page.id(); });
  core->OnGetAppContextDone("request", 0, context, 0, {});
  // The same web view opens app-2 before the launcher's page has listed anything, so the event
  // kept for the launcher has to be dropped and not handed on.
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  page.Call("config", names);
  EXPECT_TRUE(page.Events("qxOnAppInstallRequired").empty());
}

// The handler keeps the call's id and gives no answer, so the call stays open. The id travels in
// passThroughText2, and through it the finished context ends that very call, here with an error.
TEST_F(AppContexts, OfASidecarAnswerTheCallThatOpenedIt) {
  Text requestId;
  host.RegisterApi("m", "open", [&](const Text& id, const JsApiCallInfo&) { requestId = id; });
  const Reply reply = host.OpenPage().Call("open", {}, "m");
  host.Run();
  VexaContext context;
  context.appId = "app-1";
  context.openPurpose = kOpenSidecar;
  context.passThroughText2 = requestId;
  core->OnGetAppContextDone("request", 0, context, 0, {});  // no collaboration is running
  EXPECT_EQ(reply.error(), "10085");
}

TEST_F(AppContexts, ComeForAppsThatMayOpen) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  user.labApps[21] = {.appId = "app-1", .enable = true};
  user.labApps[22] = {.appId = "app-2", .enable = false};
  platform::MainClient::SetUserRecord(0, user);
  // An empty id and an app with enable false are refused. That app-1 goes through shows that the
  // record itself is in order.
  EXPECT_FALSE(host.core().UpdateLobbyContext({"", 0, 0}, "request"));
  EXPECT_FALSE(host.core().UpdateLobbyContext({"app-2", 0, 0}, "request"));
  EXPECT_TRUE(host.core().UpdateLobbyContext({"app-1", 0, 0}, "request"));
}

}  // namespace
