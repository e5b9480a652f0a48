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

TEST_F(AppContexts, OfAnAppThatIsNotInstalledReachTheMarketplacesPage) {
  Page page = host.OpenPage({.appId = "shop"});
  host.ui->On(&IVexaServiceUISink::GetMarketplaceWebviewId, [&] { return page.id(); });
  VexaContext context;
  context.appId = "app-1";
  context.installUrl = "https://install.example.com/";
  context.openPurpose = kOpenToInstall;
  context.launchMode = kLaunchModeInClientInstall;
  core->OnGetAppContextDone("request", 0, context, 0, {});  // before the page listens
  page.Call("config", tests::Parse(R"({"js_api_lists":["qxOnAppInstallRequired"]})"));
  core->OnGetAppContextDone("request", 0, context, 0, {});
  const std::vector<Json::Value> events = page.Events("qxOnAppInstallRequired");
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[1]["appId"], "app-1");
  EXPECT_EQ(events[1]["authUrl"], "https://install.example.com/");
  EXPECT_EQ(events[1]["mode"], "in_client_install");
}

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
  EXPECT_FALSE(host.core().UpdateLobbyContext({"", 0, 0}, "request"));
  EXPECT_FALSE(host.core().UpdateLobbyContext({"app-2", 0, 0}, "request"));
  EXPECT_TRUE(host.core().UpdateLobbyContext({"app-1", 0, 0}, "request"));
}

}  // namespace
