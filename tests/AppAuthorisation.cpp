// An app that has to be installed first: the client opens a page for that, and its result goes to the page that asked.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"

namespace {

using namespace quol_apps;

constexpr uint32_t kCheck = KX_webservice::MarketplaceVexaJsSdkCheck::kType;

// Walks the whole round trip: app-1 is to be opened, the marketplace answers that it must be
// installed, the client names the installer's web view, and the installer's setAuthResult comes
// back as onAuthorized at app-1's page. The second half gives the same web view to another app and
// expects the same call to lead nowhere.
TEST(AppAuthorisation, ReturnsToThePageThatAskedAndOpensTheApp) {
  tests::Host host;
  tests::Page asker = host.OpenApp("app-1");
  Json::Value config;
  config["js_api_lists"].append("onAuthorized");
  EXPECT_EQ(asker.Call("config", config).error(), "");
  tests::Page installer = host.OpenApp("app-2");
  // This replaces the one name in the list, so the two pages get different rights: the asker hears
  // onAuthorized, the installer calls setAuthResult.
  config["js_api_lists"][0] = "setAuthResult";
  EXPECT_EQ(installer.Call("config", config).error(), "");

  // The client answers through the two out parameters: handled says that it shows the installer,
  // newWebviewId says in which web view.
  host.sink->On(&IVexaSink::OnRequestInstallApp,
                [&](const Text& webviewId, const InstallRequest& request, bool& handled, Text& newWebviewId) {
                  EXPECT_EQ(webviewId, asker.id());
                  EXPECT_TRUE(request.installUrl.Str().starts_with("https://market.example/install"));
                  handled = true;
                  newWebviewId = installer.id();
                });
  // The client takes up a successful result and leaves any other: notice.result goes straight into
  // handled.
  host.sink->On(&IVexaSink::OnAuthorizeResult,
                [&](const Text& webviewId, const AuthorizeNotice& notice, bool& handled) { handled = notice.result; });
  const Json::Value context =
      tests::Parse(R"({"launch_mode": "in_client_install", "install_url": "https://market.example/install"})");
  // The refresh and the opening below both meet this answer, so the difference between them comes
  // from the caller and not from the marketplace.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType, context);
  host.apps().RefreshApp(asker.id(), 2, {});
  host.Run();
  EXPECT_TRUE(host.sink->Calls(&IVexaSink::OnRequestInstallApp).empty()) << "a refresh only looks";
  EXPECT_TRUE(host.apps().OpenApp(asker.id(), {"app-1", 0, 0}, nullptr));
  host.Run();
  ASSERT_EQ(host.sink->Calls(&IVexaSink::OnRequestInstallApp).size(), 1u);

  // Counted just before the result arrives, because the steps above have already sent requests of
  // this type.
  const size_t opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size();
  const Json::Value result = tests::Parse(R"({"clientId": "app-1", "code": "c", "state": "s"})");
  EXPECT_EQ(installer.Call("setAuthResult", result).error(), "");
  ASSERT_EQ(asker.Events("onAuthorized").size(), 1u);
  EXPECT_EQ(asker.Events("onAuthorized")[0]["code"], "c");
  EXPECT_EQ(host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size(), opens + 1) << "it opens with its new rights";

  // Another app in the installer's window has no word in it.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType,
                      tests::Parse(R"({"launch_mode": "basic", "home_url": "https://launcher.example.com/index.html"})"));
  // The recorded calls add up, so the last check compares with this count and not with zero.
  const size_t results = host.sink->Calls(&IVexaSink::OnAuthorizeResult).size();
  EXPECT_TRUE(host.apps().OpenApp(installer.id(), {"launcher", 0, 0}, nullptr));
  host.Run();
  // The new page lists setAuthResult as well, so the call below does not fail merely for want of
  // that name.
  EXPECT_EQ(installer.Call("config", config).error(), "");
  installer.Call("setAuthResult", result).arrived();
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnAuthorizeResult).size(), results);
}

// The marketplace would let the event go to the site that the page has led to since.
TEST(AppAuthorisation, StaysAtTheSiteThatAsked) {
  constexpr uint32_t kAuthorize = KX_webservice::MarketplaceVexaStartAuth::kType;
  tests::Host host;
  // The domain check says yes whatever address is asked about, so in the second round it is not
  // the marketplace that keeps the event back.
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      tests::Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  host.marketplace.On(kAuthorize,
                      tests::Parse(R"({"launch_mode": "in_client_install", "install_url": "https://market.example/"})"));
  host.sink->On(&IVexaSink::OnAuthorizeResult, [](const Text&, const AuthorizeNotice&, bool& handled) { handled = true; });
  // Round one leaves the asker where it was and expects the event; round two moves it to
  // partner.example while the reply is held, and expects none. Without round one, a result that
  // gets lost on any road would pass for a correct one.
  for (const bool isAbroad : {false, true}) {
    // New pages for each round, so the events counted at its end start from zero.
    tests::Page asker = host.OpenApp("app-1"), installer = host.OpenApp("app-2");
    // Has to be set again each time: the lambda refers to this round's installer, which is gone
    // when the round ends.
    host.sink->On(&IVexaSink::OnRequestInstallApp, [&](const Text&, const InstallRequest&, bool& handled, Text& opened) {
      handled = true;
      opened = installer.id();
    });
    ASSERT_EQ(asker.Call("config", tests::Parse(R"({"js_api_lists": ["authorize", "onAuthorized"]})")).error(), "");
    // This installer lists the cancelling call. The asker hears of a cancelled installation
    // through onAuthorized too, so one event is expected in round one.
    ASSERT_EQ(installer.Call("config", tests::Parse(R"({"js_api_lists": ["setAuthCancel"]})")).error(), "");
    // The order matters: the answer is held before the call is made, and let go after the page has
    // moved. Otherwise it could arrive while the asker is still at its first address.
    host.marketplace.Hold(kAuthorize);
    EXPECT_EQ(asker.Call("authorize", tests::Parse(R"({"codeChallenge": "x"})")).error(), "");
    if (isAbroad) asker.view().OnNavigate("https://partner.example/");
    host.Run();
    host.marketplace.LetGo(kAuthorize);
    host.Run();
    EXPECT_EQ(installer.Call("setAuthCancel", tests::Parse(R"({"clientId": "app-1"})")).error(), "");
    EXPECT_EQ(asker.Events("onAuthorized").size(), isAbroad ? 0u : 1u);
  }
}

// The client shows the installer in a window of another app, and loads it by itself. That app has no word in it, though its
// last call is still on its way.
TEST(AppAuthorisation, ComesFromAnInstallerThatTheClientLoads) {
  // Three things overlap here: app-2's setAuthResult waits for its check, the same window is given
  // to the launcher, and app-1 asks for its installer. The held call belongs to the app that was
  // there before, so letting it go must authorise nobody. The call that the launcher's page makes
  // afterwards brings the one result.
  tests::Host host;
  platform::WebServer::Lock()->accessKey = "key";
  tests::Page asker = host.OpenApp("app-1"), window = host.OpenApp("app-2");
  const Json::Value config = tests::Parse(R"({"js_api_lists": ["setAuthResult"]})");
  const Json::Value result = tests::Parse(R"({"clientId": "app-1", "code": "c"})");
  EXPECT_EQ(window.Call("config", config).error(), "");
  host.marketplace.Hold(kCheck);
  window.Call("setAuthResult", result);
  host.Run();
  // With isNeedNavigate false the window changes its app without being sent to the page; the
  // Navigate call further down stands for the client's own loading.
  host.sink->On(&IVexaSink::OnRequestInstallApp, [&](const Text&, const InstallRequest&, bool& handled, Text& newWebviewId) {
    handled = host.apps().OpenAppLauncher(window.id(), {.isNeedNavigate = false}, nullptr);
    newWebviewId = window.id();
  });
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType,
                      tests::Parse(R"({"launch_mode": "in_client_install", "install_url": "https://market.example/"})"));
  EXPECT_TRUE(host.apps().OpenApp(asker.id(), {"app-1", 0, 0}, nullptr));
  host.Run();
  window.view().Navigate({.url = "https://launcher.example.com/index.html"});
  host.Run();
  // Configured before LetGo, so the old call meets a page that lists the same name. That name
  // alone must not be enough to let it through.
  EXPECT_EQ(window.Call("config", config).error(), "");
  host.marketplace.LetGo(kCheck);
  host.Run();
  EXPECT_TRUE(host.sink->Calls(&IVexaSink::OnAuthorizeResult).empty());
  window.Call("setAuthResult", result).arrived();
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnAuthorizeResult).size(), 1u);
}

// The app's first page does not list the event.
TEST(AppAuthorisation, ReachesThePageThatListens) {
  // No installation is requested in this test, so no web view has been named as the installer's.
  // The page has to be found by clientId among the instances that the client reports.
  tests::Host host;
  tests::Page deaf = host.OpenApp("app-1"), page = host.OpenApp("app-1"), installer = host.OpenApp("app-2");
  // Each page lists a single name. The deaf one lists config, so its own config call succeeds and
  // still leaves it without the event.
  for (auto& [who, name] : {std::pair{&deaf, "config"}, {&page, "onAuthorized"}, {&installer, "setAuthResult"}}) {
    Json::Value config;
    config["js_api_lists"].append(name);
    EXPECT_EQ(who->Call("config", config).error(), "");
  }
  // The deaf page stands first, so simply taking the first instance of app-1 would miss the one
  // that listens.
  const std::vector<VexaAppInstanceInfo> pages = {{"app-1", deaf.url(), 0, deaf.id(), 1},
                                                  {"app-1", page.url(), 0, page.id(), 1}};
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [=](std::vector<VexaAppInstanceInfo>& list) { list = pages; });
  EXPECT_EQ(installer.Call("setAuthResult", tests::Parse(R"({"clientId": "app-1", "code": "c"})")).error(), "");
  EXPECT_EQ(page.Events("onAuthorized").size(), 1u);
}

// A reply that was cut off authorises nobody, whatever its first half says.
TEST(AppAuthorisation, NeedsAWholeReply) {
  tests::Host host;
  tests::Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["authorize", "onAuthorized"]})")).error(), "");
  const Text whole = R"({"launch_mode": "code", "code": "c", "state": "s"})";
  // The shorter body lacks just the closing brace, while launch_mode, code and state are all in
  // it. It goes first because the events add up on one page: 0 after the cut reply, 1 after the
  // whole one. In the other order the count could not be 0 for the cut one.
  for (const size_t length : {whole.GetLength() - 1, whole.GetLength()}) {
    host.marketplace.On(KX_webservice::MarketplaceVexaStartAuth::kType,
                        [&](const MarketplaceRequest&) { return platform::WebReply{.body = Text(whole.c_str(), length)}; });
    EXPECT_EQ(page.Call("authorize", tests::Parse(R"({"codeChallenge": "x", "state": "s"})")).error(), "");
    EXPECT_EQ(page.Events("onAuthorized").size(), length == whole.GetLength() ? 1u : 0u);
  }
}

// The client's own apps get the user's access key with their page, and it is a page that names the address here.
TEST(AppAuthorisation, GivesNoAccessKeyToAnAddressOfAnotherHost) {
  tests::Host host;
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  // The record gives this app an address and marks it internal. A targetUrl on the same host, such
  // as /x, leads to no context request; one on another host does, as for an app of the
  // marketplace.
  user.labApps[7] = {.appId = "own", .homeUrl = "https://own.example.com/", .enable = true};
  user.labApps[7].options = VexaLabAppInfo::kInternal;
  user.labApps[2] = {.appId = "launcher", .homeUrl = "https://launcher.example.com/", .enable = true};
  // Both environments start with the same record, so that the last part can change the lab's
  // alone.
  for (const VExaRunningEnv env : {kMainClientEnv, kLabEnv}) platform::MainClient::SetUserRecord(env, user);
  tests::Page page = host.OpenApp("app-1", kLabEnv);
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["setAuthResult"]})")).error(), "");
  for (const auto& [url, asksMarketplace] :
       {std::pair("https://own.example.com/x", false), {"https://evil.example/", true}}) {
    // Counted anew for each address, so the comparison tells what this call has sent, whatever the
    // one before it did.
    const size_t opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size();
    Json::Value result = tests::Parse(R"({"clientId": "own", "code": "c"})");
    result["targetUrl"] = url;
    EXPECT_EQ(page.Call("setAuthResult", result).error(), "");
    host.Run();
    EXPECT_EQ(host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size() > opens, asksMarketplace) << url;
  }

  // The lab's own record may name another.
  user.labApps[7].homeUrl = "https://own.lab.example/";
  // Adding the flag with |= keeps kInternal, so this is still one of the client's own apps. The
  // lab's address is then used although the main client's record goes on naming own.example.com.
  user.labApps[7].options |= VexaLabAppInfo::kHasOwnUrl;
  platform::MainClient::SetUserRecord(kLabEnv, user);
  platform::WebServer::Lock()->accessKey = "key";
  EXPECT_EQ(host.OpenApp("own", kLabEnv).url(), "https://own.lab.example/");
}

}  // namespace
