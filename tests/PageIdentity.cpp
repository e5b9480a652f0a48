// A page is the app that it was loaded as, whatever is being opened in its web view.
#include <functional>
#include <random>
#include <thread>

#include "platform/PtApp.h"
#include "tests/support/BusyWorker.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/launcher/OpenData.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;

// Drives one web view through opens, links, redirects, reloads and failures, and checks which app
// the page counts as at each moment. Identity shows in the answers to calls, the events heard, the
// iframes allowed and, above all, the headers of each recorded load, since an app's context must
// not reach another site. Tests steer the timing: Hold and LetGo delay the marketplace's replies,
// HoldLoads and EndLoad delay the load itself, and host.Run() lets queued work proceed. An open
// therefore has separate stages, from asked for to prepared, loading, document there and finished,
// and the tests step in between them.
constexpr uint32_t kAppContext = KX_webservice::MarketplaceVexaGetAppContext::kType;
constexpr VExaRunningEnv kOtherEnv = 2;

struct PageIdentity : tests::HostTest {
  PageIdentity() {
    platform::WebServer::Lock()->accessKey = "access-key";
    // The record is copied out while the temporary lock lives, and the lock is gone by the end of
    // the statement. SetUserRecord below then works from the copy, and both environments get the
    // same user and launcher home.
    VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
    user.launcherHomeUrl = "https://launcher.example.com/";
    for (const VExaRunningEnv env : {kMainClientEnv, kOtherEnv}) platform::MainClient::SetUserRecord(env, user);
  }
  // Gives an open more rights than a plain one: another environment, all iframes and a payload. If
  // any of these show up on the page before this app has loaded, the page has taken over the next
  // app's identity too early.
  static OpenAppParam Generous(const Text& appId) {
    OpenAppParam param(appId, kOpenByHost, kOtherEnv);
    param.isAllowWhiteList = true;
    param.openAppPayloadJson = R"({"for": "the next app"})";
    return param;
  }
  // Hold has to come before OpenApp so that the request for the context is caught, and LetGo comes
  // last so that later opens get their answers again. OpenApp returns true although the open then
  // fails with status 500: the result only says that the open was accepted.
  void FailToOpen(const Page& page, const OpenAppParam& param) {
    host.marketplace.Hold(kAppContext);
    EXPECT_TRUE(host.apps().OpenApp(page.id(), param, nullptr));
    host.Run();
    for (const platform::WebRequest& request : host.marketplace.Waiting(kAppContext)) request.Reply({.status = 500});
    host.marketplace.LetGo(kAppContext);
    host.Run();
  }
  // As the host does that has asked for the context beforehand, and loads the page by itself.
  static void Prepare(const Page& page, OpenAppParam param, const VexaContext& context) {
    param.needLoadPage = false;
    ModuleLock::Hold hold;
    VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), param, context, nullptr);
  }
  static VexaContext ContextOf(const Text& appId) {
    return {.appId = appId,
            .homeUrl = "https://" + appId + ".example.com/index.html",
            .headers = {{"x-quol-app-context", "context of " + appId}}};
  }
  // Compares whole maps, so a missing header fails as much as a foreign one. Loads of other sites
  // are skipped, and a page that never loaded app-1 passes, so tests that care about another
  // address check it themselves.
  static void ExpectOnlyItsOwnHeaders(const Page& page) {
    const std::map<Text, Text> own = {{"x-quol-app-context", "context of app-1"}};
    for (const platform::PageLoad& load : page.recorded().Loads()) {
      if (!load.url.Str().starts_with("https://app-1.")) continue;
      EXPECT_EQ(load.headers, own) << load.url;
    }
  }
};

TEST_F(PageIdentity, OutlastsAnOpenThatDoesNotLoad) {
  OpenAppParam launcher = Generous("launcher");
  launcher.runningEnv = kMainClientEnv;
  // Each of these opens is accepted but ends without a load: the context fails, the launcher is
  // told not to navigate, or it waits for a key. The checks in the loop below are the same for all
  // of them, as the page must still be app-1 in every respect.
  const std::pair<const char*, std::function<void(const Page&)>> opens[] = {
      {"another app fails", [&](const Page& page) { FailToOpen(page, Generous("app-2")); }},
      {"the same app fails", [&](const Page& page) { FailToOpen(page, Generous("app-1")); }},
      {"the launcher fails", [&](const Page& page) { FailToOpen(page, launcher); }},
      {"the launcher is only prepared",
       [&](const Page& page) { EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.isNeedNavigate = false}, nullptr)); }},
      {"the launcher waits for the access key", [&](const Page& page) {
         // The key is cleared and the refresh does nothing, so this open stays pending. Nothing
         // sets the key again, and the case stands last in the table, where no other one has to
         // run without it.
         platform::WebServer::Lock()->accessKey = Text();
         platform::WebServer::Lock()->refreshAccessKey = [](bool) {};
         EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
       }}};
  for (const auto& [what, open] : opens) {
    SCOPED_TRACE(what);
    Page page = host.OpenApp("app-1");
    ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext", "qxOnOpenLink"]})")).error(), "");
    open(page);
    // The opens with Generous("app-2") and Generous("app-1") name kOtherEnv. An answer other than
    // "inMainClient" would mean that the page already runs under the environment of an app that
    // never loaded.
    EXPECT_EQ(page.Call("getRunningContext").result(), "inMainClient");
    page.view().OnWindowOpen({.url = "https://link.example/", .newTab = true});
    EXPECT_EQ(page.Events("qxOnOpenLink").size(), 1u);
    EXPECT_FALSE(page.view().OnIframe("https://evil.example/"));
    EXPECT_FALSE(host.apps().IsInternalAppInst(page.id()));
    EXPECT_EQ(host.apps().GetOpenAppPayloadJson(page.id()), "");

    page.view().OnNavigate("https://app-1.example.com/x?refreshtoken=true");
    EXPECT_EQ(page.url(), "https://app-1.example.com/x?refreshtoken=true");
    const auto loads = page.recorded().Loads();
    EXPECT_EQ(loads.back().documentScript, loads.front().documentScript) << "the hosts of its sockets";
    ExpectOnlyItsOwnHeaders(page);
  }
}

TEST_F(PageIdentity, IsWhatAReloadBringsAfterAFailedOpen) {
  Page page = host.OpenApp("app-1");
  FailToOpen(page, {"app-2", 0, 0});
  page.view().Restore();
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  // One load was the first open and the other the restore. The failed open between them must not
  // have sent the web view anywhere.
  EXPECT_EQ(page.recorded().Loads().size(), 2u);

  // A client that refreshes wants what it has opened.
  FailToOpen(page, {"app-2", 0, 0});
  // RefreshApp differs from Restore here: it goes to app-2, the app last asked for, even though
  // that open failed. The open of app-1 that follows puts the page back for the last part of the
  // test.
  EXPECT_TRUE(host.apps().RefreshApp(page.id(), kRefreshHome, {}));
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  ASSERT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));

  // An open that is still under way wins, and its app starts at home.
  host.marketplace.Hold(kAppContext);
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  page.view().Restore();
  host.Run();
  host.marketplace.LetGo(kAppContext);
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  ExpectOnlyItsOwnHeaders(page);
}

// The reload's context comes before that of the open, while the former app's address is still shown.
TEST_F(PageIdentity, KeepsTheNextAppsContextFromTheAddressThatIsReloaded) {
  Page page = host.OpenApp("app-1");
  host.marketplace.Hold(kAppContext);
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  page.view().Restore();
  host.Run();
  const auto waiting = host.marketplace.Waiting(kAppContext);
  // The open and the restore have each asked for a context. The first request fails and the second
  // is answered by LetGo, and still the page must end at app-2 with no foreign header on any load
  // of app-1.
  ASSERT_EQ(waiting.size(), 2u);
  waiting.front().Reply({.status = 500});
  host.marketplace.LetGo(kAppContext);
  EXPECT_EQ(page.url(), "https://app-2.example.com/index.html");
  ExpectOnlyItsOwnHeaders(page);
}

// The next app's page has been handed to the web view, which has yet to load it.
TEST_F(PageIdentity, ChangesWithTheLoadAndNotBefore) {
  const VexaContext next{
      .appId = "app-2", .homeUrl = "https://app-2.example.com/", .headers = {{"x-quol-app-context", "context of app-2"}}};
  // The page's own link comes either just before the open or just after it. In the second case the
  // link points into the next app's site, and it has to be dropped: the page ends at next.homeUrl
  // and not at the address the former page chose.
  for (const bool leavesFirst : {true, false}) {
    Page page = host.OpenApp("app-1");
    if (leavesFirst) page.view().OnNavigate("https://app-1.example.com/collect");
    {
      ModuleLock::Hold hold;
      VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), Generous("app-2"), next, nullptr);
    }
    // The open has been handed over, but the page shown is still app-1, so the wide iframe right
    // of Generous("app-2") does not count yet. The same question is answered with true further
    // down, once app-2 has been loaded.
    EXPECT_FALSE(page.view().OnIframe("https://evil.example/"));
    if (!leavesFirst) page.view().OnNavigate("https://app-2.example.com/delete-everything");
    EXPECT_EQ(page.url(), next.homeUrl);
    EXPECT_EQ(page.recorded().Loads().back().headers, next.headers);
    EXPECT_TRUE(page.view().OnIframe("https://evil.example/"));
    ExpectOnlyItsOwnHeaders(page);
  }
}

TEST_F(PageIdentity, LastsUntilTheNextPageIsThereAndForGoodWhenNoneComes) {
  Page page = host.OpenApp("app-1");
  const Json::Value names = Parse(R"({"js_api_lists": ["getRunningContext", "onMessage"]})");
  ASSERT_EQ(page.Call("config", names).error(), "");
  page.recorded().HoldLoads();
  // The first round ends with a failed load and app-1 stays, the second with a load that succeeds.
  // The iframe is allowed only after the second. Each round sends app-1 one message while the load
  // is held, which makes the two events expected at the end, and the third message must find
  // nobody.
  for (const int32_t errorCode : {-1009, 0}) {
    host.apps().OpenApp(page.id(), Generous("app-2"), nullptr);
    host.Run();
    // A client may pass on what the former document says all the same.
    bool handled = false;
    // The message is handed to the facade as a client would do it, while app-2 is loading. The
    // answer has to name app-1's environment, since the document that speaks is still app-1's.
    VexaInterfaceImplV2::GetInstance().OnRecvWebMessage(page.view().ForModule(),
                                                        R"({"jsCallId": "late", "apiName": "getRunningContext"})", handled);
    host.registry().TriggerJsEvent("app-1", "onMessage", "{}", kMainClientEnv);
    EXPECT_EQ(page.Answer("late").result(), "inMainClient");
    page.recorded().EndLoad(errorCode);
    EXPECT_EQ(page.view().OnIframe("https://evil.example/"), errorCode == 0);
  }
  host.registry().TriggerJsEvent("app-1", "onMessage", "{}", kMainClientEnv);
  EXPECT_EQ(page.Events("onMessage").size(), 2u) << "the next app hears nothing of the former";
}

// That has said nothing yet, and its pictures are still to come. The app may have had the user sign in elsewhere first.
TEST_F(PageIdentity, IsTheNextAppsOnceItsDocumentIsThere) {
  const Text signIn = "https://accounts.example/";
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": ")" + signIn.Str() + R"("})"));
  for (const bool signsIn : {false, true}) {
    Page page = host.OpenApp("app-1");
    ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
    page.recorded().HoldLoads();
    host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
    host.Run();
    const Text home = page.recorded().Loads().back().url;
    // Without a sign-in the list is empty and the loop does nothing. With one, redirects lead the
    // load to the other site and back home, and the load must still count as app-2's own when its
    // document comes.
    for (const Text& url : signsIn ? std::vector{signIn, home} : std::vector<Text>()) {
      page.view().OnNavigate(url, /*isRedirect=*/true);
      host.Run();
    }
    // OnCommit says that the document is there, while the load itself is still held. From here on
    // events for app-1 must not reach the page, even though EndLoad has not been called.
    page.view().OnCommit();
    ASSERT_EQ(page.url(), home);
    host.registry().TriggerJsEvent("app-1", "onMessage", "{}", kMainClientEnv);
    EXPECT_TRUE(page.Events("onMessage").empty()) << signsIn;
  }
}

// The launcher is at home in the whole domain of the service, and so are apps that are opened in its place.
TEST_F(PageIdentity, IsNotTheLaunchersInTheServicesDomain) {
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  // Both homes now lie under quolus.example, so the address alone cannot tell the launcher's page
  // from the inner app's. The page has to change identity with the commit, or the inner app would
  // hear the launcher's messages.
  user.launcherHomeUrl = "https://launcher.quolus.example/";
  platform::MainClient::SetUserRecord(kMainClientEnv, user);
  host.marketplace.Add({.id = "inner", .name = "inner", .homeUrl = "https://inner.quolus.example/"});
  Page page(platform::WebView::Create());
  host.Run();
  ASSERT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"inner", 0, 0}, nullptr);
  host.Run();
  page.view().OnCommit();
  ASSERT_EQ(page.url(), "https://inner.quolus.example/");
  host.registry().TriggerJsEvent("launcher", "onMessage", "{}", kMainClientEnv);
  EXPECT_TRUE(page.Events("onMessage").empty());

  // While the launcher comes back, the client passes on what the former document says.
  ASSERT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  bool handled = false;
  // The launcher's load is held, so the document that speaks is the inner app's. Handling its
  // message must not make the launcher the shown page before its own document has come.
  facade.OnRecvWebMessage(page.view().ForModule(), R"({"jsCallId": "late", "apiName": "getRunningContext"})", handled);
  EXPECT_EQ(facade.GetAppCommonInst(page.id())->ShownPage()->AppId(), "inner");
}

// All of it may not have come yet when a later one begins to load.
TEST_F(PageIdentity, StaysThatOfADocumentThatIsThereWhenALaterOpenFails) {
  Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  // App-2 becomes the page with this commit, though its load never finishes. When the later open
  // of app-1 fails, the page falls back to app-2 and not to the app that was there at the start,
  // which shows in the app id of the config request.
  page.view().OnCommit();
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  page.recorded().EndLoad(-1);
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkConfig>().back()->mAppId, "app-2");
}

// Two apps may have one home, and the first may still be loading.
TEST_F(PageIdentity, IsThatOfTheLatestOpenWhereverItsHomeIs) {
  // With the same home for both apps, comparing addresses would find no difference between the two
  // opens. Only the context header shows whose load it is, and the second must carry its own
  // though the first is still under way.
  for (const char* appId : {"notes", "notes-beta"})
    host.marketplace.Add({.id = appId, .name = appId, .homeUrl = "https://notes.example.com/"});
  Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  for (const char* appId : {"notes", "notes-beta"}) {
    host.apps().OpenApp(page.id(), {appId, 0, 0}, nullptr);
    host.Run();
    EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), Text("context of ") + appId);
  }
}

// A page goes where the marketplace lets it go. What opens its app's account, or the user's, stays at home.
TEST_F(PageIdentity, LeavesItsHeadersAtItsOwnAddress) {
  // Has the marketplace allow exactly this address, goes there and returns the header names, each
  // followed by a space, such as "x-quol-app-context ". An empty result means that the load
  // carried no headers. The values are not looked at here, only which names travelled.
  const auto headersAt = [&](Page& page, const Text& url, bool isRedirect) {
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": ")" + url.Str() + R"("})"));
    page.view().OnNavigate(url, isRedirect);
    const platform::PageLoad load = page.recorded().Loads().back();
    EXPECT_EQ(load.url, url);
    std::string names;
    for (const auto& [name, value] : load.headers) names += name.Str() + " ";
    return names;
  };
  for (const char* appId : {"app-1", "launcher"}) {
    SCOPED_TRACE(appId);
    const Text home = Text("https://") + appId + ".example.com/";
    if (appId == Text("app-1"))
      host.marketplace.Add({.id = appId,
                            .name = appId,
                            .homeUrl = home,
                            .domains = {"app-1.example.com", "www.example.com", "sign-in.example"}});
    Page page = host.OpenApp(appId);
    const std::string own = headersAt(page, home + "inside", false);
    EXPECT_NE(own.find("x-quol-app-context"), std::string::npos);
    EXPECT_EQ(headersAt(page, "https://partner.example/", false), "");
    EXPECT_EQ(headersAt(page, home + "back", false), own);
    EXPECT_EQ(headersAt(page, "https://partner.example/", false), "");
    page.recorded().HoldLoads();
    // The app's own page has named this address, and the load is still held when a redirect leads
    // to the partner. It must get no headers: a redirect shows the server's choice only when the
    // load was not started by the page.
    page.view().OnNavigate(home + "?refreshtoken=true");
    host.Run();
    EXPECT_EQ(headersAt(page, "https://partner.example/back", true), "")
        << "the partner chose where the app's server sends it";
    page.recorded().EndLoad();
    // The maker has listed where the app's server leads, and only hosts of his own domain have the signed context. The
    // launcher's server leads to the sites of all apps.
    const std::string atFront = Text(appId) == "launcher" ? "" : "x-quol-app-context ";
    for (const int32_t type : {kRefreshHome, kRefreshReload}) {
      host.apps().RefreshApp(page.id(), type, {});
      host.Run();
      EXPECT_EQ(headersAt(page, "https://www.example.com/", true), atFront);
      EXPECT_EQ(headersAt(page, "https://sign-in.example/", true), "");
      EXPECT_EQ(headersAt(page, "https://www.example.com/welcome", true), atFront);
      page.recorded().EndLoad();
      EXPECT_EQ(headersAt(page, "https://other-app.example.com/", false), "") << "of one domain, but not listed";
      page.recorded().EndLoad();
    }

    // The user follows a link before all pictures are there. The page may have written itself another address, or the one
    // that the former document had.
    for (const Text route : {"index.html", "inbox", "inbox"}) {
      // After the commit a link counts as the page's own, even though the load has not ended and
      // the shown address may differ from the loaded one. In the last round the former document
      // already had "inbox", so the rename gives an address that has been seen before.
      host.apps().RefreshApp(page.id(), kRefreshHome, {});
      host.Run();
      page.view().OnCommit();
      page.view().OnRename(home + route);
      EXPECT_EQ(headersAt(page, "https://partner.example/", false), "") << route;
    }
  }
}

// The launcher's pages are at home in the whole domain of the service, and nowhere beside it.
TEST_F(PageIdentity, KeepsTheLaunchersHeadersInTheServicesDomain) {
  const Page page = host.OpenApp("launcher");
  const std::string domain = VexaUtil::GetServiceDomain().Str();
  // The wrong sites are near misses. One ends in the domain without a dot before it, one has the
  // domain at its start, and one is the right host with another port. A plain test for the
  // beginning or the end of the host would let some of them have the launcher's context.
  for (const auto& [site, isAtHome] : {std::pair(domain, true),
                                       {"inner." + domain, true},
                                       {"evil" + domain, false},
                                       {domain + ".evil.example", false},
                                       {domain + ":8443", false}}) {
    const Text url = "https://" + site + "/";
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": ")" + url.Str() + R"("})"));
    page.view().OnNavigate(url);
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, url);
    EXPECT_EQ(page.recorded().Loads().back().headers.contains("x-quol-app-context"), isAtHome) << url;
  }
}

// No part of an IP address is registered by anybody. Another maker's app may live in the same domain, and the client lets
// this one go everywhere.
TEST_F(PageIdentity, LeavesItsHeadersToItsMakersHosts) {
  const struct {
    // The two addresses share "0.1.1", which would look like a common domain if IP addresses were
    // cut at the dots as names are. In the second case the hosts share hosting.example, but only
    // the app's own one is listed.
    const char *home, *listed, *next;
  } cases[] = {{"https://10.0.1.1/", "*", "https://203.0.1.1/"},
               {"https://app.hosting.example/", "app.hosting.example", "https://evil.hosting.example/"}};
  for (const auto& c : cases) {
    host.marketplace.Add({.id = c.home, .name = "app", .homeUrl = c.home, .domains = {c.listed}});
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": ")" + std::string(c.next) + R"("})"));
    const Page page = host.OpenApp(Generous(c.home));
    // The first load must have had headers, or finding none at the next address would prove
    // nothing.
    ASSERT_FALSE(page.recorded().Loads().back().headers.empty());
    page.view().OnNavigate(c.next);
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, c.next);
    EXPECT_TRUE(page.recorded().Loads().back().headers.empty()) << c.next;
  }
}

// The module has yet to load what the partner's first link wanted, with a fresh key.
TEST_F(PageIdentity, LeavesTheLaunchersContextAtHomeThoughAPartnerHurries) {
  Page page = host.OpenApp("launcher");
  const auto go = [&](const Text& url, bool isRedirect) {
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": ")" + url.Str() + R"("})"));
    page.view().OnNavigate(url, isRedirect);
    // Moves the queue on for at most 50 turns and does not wait for everything to finish. The
    // later links therefore arrive while earlier work is still pending behind the busy worker.
    for (int i = 0; i < 50; ++i) platform::RunOne(std::chrono::milliseconds(1));
  };
  go("https://partner.example/", false);
  page.recorded().HoldLoads();
  const auto engine = std::static_pointer_cast<platform::RecordingPage>(page.view().GetPage());
  const tests::BusyWorker busy(host);
  // The first link asks for a fresh key and has to wait for it, and the second follows without
  // asking. The redirect to the partner then comes in the middle of both, and neither the waiting
  // load nor the second one may lend it the launcher's context.
  for (const char* link : {"?to=back&refreshtoken=true", "?to=back"})
    go(Text("https://launcher.example.com/") + link, false);
  go("https://partner.example/back", true);
  EXPECT_EQ(engine->Loads().back().url, "https://partner.example/back");
  EXPECT_FALSE(engine->Loads().back().headers.contains("x-quol-app-context"));
}

// It leads to the app's home, and on before that is there: this is none of the app's own load.
TEST_F(PageIdentity, LeavesItsContextAtHomeThoughAForeignPageLeadsThere) {
  for (const bool fails : {false, true}) {
    SCOPED_TRACE(fails);
    Page page(platform::WebView::Create({.url = "https://partner.example/"}));
    host.Run();
    page.recorded().HoldLoads();
    EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
    host.Run();
    // The address is read back from the recorded load, so the foreign page's link below goes to
    // exactly the address that the app's own open used. Only who started the load is different.
    const Text home = page.recorded().Loads().back().url;
    const auto go = [&](const Text& url, bool isRedirect) {
      host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                          Parse(R"({"result": true, "redirect_url": ")" + url.Str() + R"("})"));
      page.view().OnNavigate(url, isRedirect);
      host.Run();
    };
    // Either the app's load fails and the partner's page stays, or the app's server leads on
    // through two sites and the document there has come but is not complete. In both cases the
    // link to home comes from a foreign page, so the redirect after it must not be treated as the
    // app server's choice.
    if (fails) {
      page.recorded().EndLoad(-1009);  // the partner's page stays
    } else {
      for (const char* url : {"https://front.example/", "https://sign-in.example/"}) go(url, true);
      page.view().OnCommit();  // not all of it is there
    }
    go(home, false);
    go("https://evil.example/", false);
    ASSERT_EQ(page.recorded().Loads().back().url, "https://evil.example/");
    EXPECT_FALSE(page.recorded().Loads().back().headers.contains("x-quol-app-context"));
  }
}

// The partner's page reloads itself for ever, by way of the app's home. Meanwhile the user opens the app in its place.
TEST_F(PageIdentity, LeavesItsContextAtHomeThoughTheFormerPageHurries) {
  // Tries one to four turns of the queue between the page's reloads. Each count lets the open get
  // a different distance before the next reload cuts in, so the context has several moments at
  // which it could slip onto the partner's load.
  for (int turns = 1; turns < 5; ++turns) {
    const Page page(platform::WebView::Create({.url = "https://partner.example/"}));
    host.Run();
    const auto engine = std::static_pointer_cast<platform::RecordingPage>(page.view().GetPage());
    engine->HoldLoads();
    EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
    for (int i = 0; i < 60; ++i) {
      page.view().OnNavigate("https://app-1.example.com/index.html");
      page.view().OnReload();
      for (int turn = 0; turn < turns; ++turn) platform::RunOne(std::chrono::milliseconds(0));
    }
    host.Run();
    for (const platform::PageLoad& load : engine->Loads())
      EXPECT_FALSE(load.url.Str().starts_with("https://partner.") && load.headers.contains("x-quol-app-context"));
  }
}

// Its page has named the address that is loaded, or the web view may show it already.
TEST_F(PageIdentity, LeavesItsContextAtHomeWhereItsServerMayNotHaveLed) {
  const Text home = "https://app-1.example.com/";
  // Each case has lead bring the web view to an address of the app in a way that does not prove
  // that the app's server chose what comes next. The shared part below then goes elsewhere, as a
  // redirect or as a link, and expects no context there.
  struct Case {
    const char* name;
    bool isRedirect;
    std::function<void(Page&)> lead;
  };
  const Case cases[] = {
      {"the client kept the tab of the app that was closed", false,
       [&](Page& page) {
         page.view().OnRename(home + "inbox");
         // Forgets the app while the web view and its address stay. The new document then renames
         // itself to the same "inbox" that was shown before, so an address that matches an earlier
         // one is no proof of whose load it is.
         host.apps().ClearAppCommonInst(page.id());
         EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
         host.Run();
         page.view().OnCommit();
         page.view().OnRename(home + "inbox");
       }},
      {"a reload that failed is tried again", true,
       [&](Page& page) {
         // The page itself picks this address, and the reload of it fails. Trying it again goes to
         // an address the page named, so where its server then leads is the page's choice and must
         // not bring the context along.
         page.view().OnRename(home + "sign-in?then=elsewhere");
         host.apps().RefreshApp(page.id(), kRefreshReload, {});
         host.Run();
         page.FailLoad();
         page.view().OnNavigate(home + "sign-in?then=elsewhere");
       }},
      {"a partner's page is reloaded, whose server leads back", true,
       [&](Page& page) {
         page.view().OnNavigate("https://partner.example/");
         host.Run();
         page.recorded().EndLoad();
         host.apps().RefreshApp(page.id(), kRefreshReload, {});
         host.Run();
         page.view().OnNavigate(home + "sign-in?then=elsewhere", true);
       }},
      {"the user goes back while it is tried again", false,
       [&](Page& page) {
         // App-2's load fails and its address is tried again. The following navigation is a link
         // and no redirect, so it gets no context although app-2's home is still being loaded.
         host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
         host.Run();
         page.FailLoad();
         page.view().OnNavigate("https://app-2.example.com/index.html");
       }},
  };
  for (const auto& [name, isRedirect, lead] : cases) {
    SCOPED_TRACE(name);
    Page page = host.OpenApp("app-1");
    page.recorded().HoldLoads();
    lead(page);
    host.Run();
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": "https://elsewhere.example/"})"));
    page.view().OnNavigate("https://elsewhere.example/", isRedirect);
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, "https://elsewhere.example/");
    EXPECT_FALSE(page.recorded().Loads().back().headers.contains("x-quol-app-context"));
  }
}

// The app's server sends the first user to his company's own site. The next one opens the app in the same tab.
TEST_F(PageIdentity, LeavesTheNextUsersContextAtHome) {
  const Text company = "https://company.example/";
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": ")" + company.Str() + R"("})"));
  const VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  // The user signs off either while the app still loads or after the redirect to the company's
  // site has ended. What was learned about that redirect belongs to the first user's open and must
  // not count for the second.
  for (const bool isOffBefore : {false, true}) {
    SCOPED_TRACE(isOffBefore);
    const Page page(platform::WebView::Create());
    host.Run();
    page.recorded().HoldLoads();
    const auto open = [&] {
      EXPECT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr));
      host.Run();
    };
    const auto signOff = [&] {
      host.module().SignOff();
      host.Run();
    };
    open();
    if (isOffBefore) signOff();
    page.view().OnNavigate(company, /*isRedirect=*/true);
    host.Run();
    page.recorded().EndLoad();
    if (!isOffBefore) signOff();
    // Signs the user in again before the second open. The test then goes to the same company
    // address by a link and not by a redirect, so nothing in this open has shown that the app's
    // server leads there.
    platform::MainClient::SetUserRecord(0, user);
    open();
    page.recorded().EndLoad();
    page.view().OnNavigate(company);
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, company);
    EXPECT_FALSE(page.recorded().Loads().back().headers.contains("x-quol-app-context"));
  }
}

// The marketplace shows a page of its own, on any host, where an app may not open.
TEST_F(PageIdentity, LeavesTheUsersKeyToNoErrorPage) {
  constexpr uint32_t kCheck = KX_webservice::MarketplaceVexaJsSdkCheck::kType;
  Page page = host.OpenApp("app-1");
  host.marketplace.Hold(kCheck);
  // The call is made while the page is still app-1, and its check is held. By the time the check
  // passes, the page is the error page, so the key must not be given out.
  const tests::Reply late = page.Call("qxGetAuthToken");
  // From here on every request for a context is answered with the error page, the launcher's
  // included. The launcher opened below ends at the same address, and its load must be without the
  // user's key.
  host.marketplace.On(kAppContext, Parse(R"({"launch_mode": "error_page", "error_page": "https://errors.example/"})"));
  host.apps().RefreshApp(page.id(), kRefreshHome, {});
  ASSERT_EQ(page.url(), "https://errors.example/");
  host.marketplace.LetGo(kCheck);
  host.Run();
  EXPECT_TRUE(late.result().isNull()) << late.result();
  const Page launcher = host.OpenApp("launcher");
  ASSERT_EQ(launcher.url(), "https://errors.example/");
  EXPECT_EQ(launcher.recorded().Loads().back().headers.count("x-quol-app-auth"), 0u);
}

TEST_F(PageIdentity, LeavesTheContextOfOneEnvironmentsLauncherToThat) {
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  for (const VExaRunningEnv env : {kMainClientEnv, kOtherEnv}) {
    const Text name = env == kOtherEnv ? "other" : "main";
    user.launcherHomeUrl = "https://" + name + ".example.com/";
    // Each environment gets a launcher with a home and a context text of its own. A mix-up between
    // the two then shows as a wrong text and not merely as a missing header.
    user.contextText = "context of " + name;
    platform::MainClient::SetUserRecord(env, user);
  }
  Page page = host.OpenPage();
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  page.recorded().HoldLoads();
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.runningEnv = kOtherEnv}, nullptr));
  host.Run();
  // The other environment's launcher fails to load, so the main one stays on the page. Its next
  // link has to carry "context of main", although the last open was for kOtherEnv.
  page.recorded().EndLoad(-1009);
  page.view().OnNavigate("https://main.example.com/next");
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "context of main");
}

// The marketplace's word comes when a link has led the web view elsewhere.
TEST_F(PageIdentity, LeavesTheAnswersAndEventsOfItsOwnAddressThere) {
  constexpr uint32_t kCheck = KX_webservice::MarketplaceVexaJsSdkCheck::kType;
  Page page = host.OpenApp("app-1");
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  // Both the key and the event now wait for the check. The page leaves before LetGo, so the
  // marketplace's yes, which was about the app's address, comes too late for either.
  host.marketplace.Hold(kCheck);
  const tests::Reply key = page.Call("qxGetAuthToken");
  host.registry().TriggerJsEvent("", "onMessage", R"({"payload": "for the app"})", kMainClientEnv);
  host.Run();
  page.view().OnNavigate("https://partner.example/");
  host.Run();
  ASSERT_EQ(page.url(), "https://partner.example/");
  host.marketplace.LetGo(kCheck);
  host.Run();
  EXPECT_TRUE(key.result().isNull()) << key.result();
  EXPECT_TRUE(page.Events("onMessage").empty());
}

// Nobody checks the client's own page, but it can lead elsewhere, too.
TEST_F(PageIdentity, LeavesWhatIsForTheClientsPageThere) {
  Page page = host.OpenPage();
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  platform::WebServer::Lock()->accessKey = Text();
  // With the refresh doing nothing, the call for the key stays open until OnRefreshWUX below. The
  // page has moved on by then, so the fresh key must not reach it, nor may the event that its
  // former document had listed.
  platform::WebServer::Lock()->refreshAccessKey = [](bool) {};
  EXPECT_TRUE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "qxGetAuthToken"})", 0));
  host.Run();
  page.view().OnNavigate("https://evil.example/");
  host.Run();
  ASSERT_EQ(page.url(), "https://evil.example/");
  platform::WebServer::Lock()->accessKey = "fresh";
  host.service().OnRefreshWUX(0);
  EXPECT_TRUE(page.Answer("1").result().isNull());
  host.registry().TriggerJsEvent("", "onMessage", R"({"payload": "for the client"})", kMainClientEnv);
  EXPECT_TRUE(page.Events("onMessage").empty());
}

TEST_F(PageIdentity, FollowsTheClientsPageToItsNextSite) {
  Page page = host.OpenPage({.url = "https://sign-in.client.example/"});
  const auto config = Parse(R"({"js_api_lists": ["onMessage"]})");
  ASSERT_EQ(page.Call("config", config).error(), "");
  page.view().Navigate({.url = "https://client.example/"});
  host.Run();
  // The event is asked for after the move to the next site and before that site has sent its
  // config. It has to wait for the new document's config, and it must arrive once only.
  tests::WithLock([&] { VexaInterfaceImpl::GetInstance()->TriggerJsEventOnceConfigured(page.id(), "onMessage", "{}"); });
  ASSERT_EQ(page.Call("config", config).error(), "");
  EXPECT_EQ(page.Events("onMessage").size(), 1u);
}

// The marketplace would let the event go to the site that the page has led to since.
TEST_F(PageIdentity, LeavesWhatItHasAskedForAtItsOwnAddress) {
  constexpr uint32_t kAuthorize = KX_webservice::MarketplaceVexaStartAuth::kType;
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  host.marketplace.On(kAuthorize, Parse(R"({"launch_mode": "code", "code": "secret"})"));
  for (const bool isAbroad : {false, true}) {
    Page page = host.OpenApp("app-1");
    ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["authorize", "onAuthorized"]})")).error(), "");
    host.marketplace.Hold(kAuthorize);
    // The call itself succeeds at once and the code follows later as an onAuthorized event.
    // Holding the request leaves time for the page to move, and an event sent after the move would
    // give the code to the partner.
    EXPECT_EQ(page.Call("authorize", Parse(R"({"codeChallenge": "x"})")).error(), "");
    if (isAbroad) page.view().OnNavigate("https://partner.example/");
    host.Run();
    host.marketplace.LetGo(kAuthorize);
    EXPECT_EQ(page.Events("onAuthorized").size(), isAbroad ? 0u : 1u);
  }
}

// It came with the app's context, and lets the app's own page do what the marketplace would ask about elsewhere.
TEST_F(PageIdentity, LeavesThePreparedConfigurationAtItsOwnAddress) {
  using Config = KX_webservice::MarketplaceVexaJsSdkConfig;
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  for (const bool isAbroad : {false, true}) {
    VexaContext context{.appId = "app-1", .homeUrl = "https://app-1.example.com/"};
    context.openData = std::make_shared<OpenData>();
    // The context already contains a successful configuration, so at home the page's config is
    // answered without asking the marketplace. At the partner's address it must not be used, which
    // shows as exactly one new request.
    context.openData->config = VexaJsConfigResult{.result = true};
    Page page(platform::WebView::Create());
    host.Run();
    {
      ModuleLock::Hold hold;
      VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {"app-1", 0, 0}, context, nullptr);
    }
    host.Run();
    if (isAbroad) page.view().OnNavigate("https://partner.example/");
    host.Run();
    // Counts the requests sent so far, since both rounds share one marketplace and only the
    // difference belongs to the call below.
    const size_t asked = host.marketplace.Sent<Config>().size();
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
    EXPECT_EQ(host.marketplace.Sent<Config>().size() - asked, isAbroad ? 1u : 0u) << page.url();
  }
}

// The web view has been told to load all of them before it begins, or while the first one loads.
TEST_F(PageIdentity, IsThatOfTheLatestOfOpensThatFollowFast) {
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  user.labApps[7] = {.appId = "lab", .index = 7, .enable = true, .enableWebView = true};
  user.appRecords["lab"].clientId = "lab";
  platform::MainClient::SetUserRecord(kMainClientEnv, user);
  platform::SetWebViewSettings({.hybridApps = {{7, {.appId = "lab", .url = "client-app://lab/"}}}});
  // There are three ways to open here. "lab" goes through OpenApp to a hybrid app's address,
  // "app-2" brings a home and one header, and "packaged" replaces the whole context with a local
  // path and so has no header.
  const auto open = [&](const Page& page, const Text& appId) {
    if (appId == "lab") return void(host.apps().OpenApp(page.id(), {appId, 0, 0}, nullptr));
    VexaContext context{.appId = appId, .homeUrl = "https://" + appId + ".example.com/index.html"};
    context.headers["x-quol-app-context"] = "context of " + appId;
    if (appId == "packaged") context = {.appId = appId, .appResourcePath = "packages/packaged"};
    ModuleLock::Hold hold;
    VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {appId, 0, 0}, context, nullptr);
  };
  using Apps = std::vector<Text>;
  for (const Apps& apps : {Apps{"lab", "app-2"}, {"lab", "packaged"}, {"app-2", "lab", "app-2"}, {"app-2", "packaged"}}) {
    // Without host.Run() between the opens all of them are queued before the first begins. With
    // it, each one interrupts a load that is under way. The last open wins in both cases, and a
    // header is expected only when that is app-2.
    for (const bool hasBegun : {false, true}) {
      SCOPED_TRACE(apps.front() + " " + apps.back() + (hasBegun ? " while it loads" : ""));
      Page page = host.OpenApp("app-1");
      page.recorded().HoldLoads();
      for (const Text& appId : apps) {
        open(page, appId);
        if (hasBegun) host.Run();
      }
      host.Run();
      page.recorded().EndLoad();
      EXPECT_EQ(VexaInterfaceImplV2::GetInstance().GetAppCommonInst(page.id())->ShownPage()->AppId(), apps.back());
      EXPECT_EQ(page.recorded().Loads().back().headers.size(), apps.back() == "app-2" ? 1u : 0u);
    }
  }
}

// The launcher's server wants a fresh key for the page that it sends the user to, while an app is still shown.
TEST_F(PageIdentity, LeavesTheLaunchersKeyToTheLauncher) {
  Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  ASSERT_TRUE(host.apps().OpenAppLauncher(page.id(), {}, nullptr));
  host.Run();
  page.view().OnNavigate("https://launcher.example.com/x?refreshtoken=true", true);
  host.Run();
  // The refreshtoken part is gone from the address that is loaded. This load is the launcher's,
  // started while app-1 is still shown, so its fresh key must not stay behind for app-1's next
  // link after the launcher fails.
  EXPECT_EQ(page.recorded().Loads().back().url, "https://launcher.example.com/x");
  page.recorded().EndLoad(-1009);
  page.view().OnNavigate("https://app-1.example.com/next");
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().url, "https://app-1.example.com/next");
  ExpectOnlyItsOwnHeaders(page);
}

// The host loads it by itself. So may the page that is still shown, and then go on elsewhere.
TEST_F(PageIdentity, LeavesThePreparedAppsContextToThatApp) {
  const VexaContext next = ContextOf("app-2");
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  for (const bool isByHost : {true, false}) {
    Page page = host.OpenApp("app-1");
    Prepare(page, {"app-2", 0, 0}, next);
    if (!isByHost) page.recorded().HoldLoads();
    // The host adds a query to the home address and the page uses it as it stands. Both loads get
    // the prepared app's headers, and the link to the partner that follows must get none, whoever
    // began the load.
    isByHost ? page.view().Navigate({.url = next.homeUrl + "?from=host"}) : page.view().OnNavigate(next.homeUrl);
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().headers, next.headers);
    page.view().OnNavigate("https://partner.example/");
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, "https://partner.example/");
    EXPECT_TRUE(page.recorded().Loads().back().headers.empty()) << isByHost;
  }
}

// Another app loads here already, and more comes before the host's own load begins.
TEST_F(PageIdentity, LeavesOtherAppsContextsOutOfAPreparedOne) {
  const VexaContext prepared = ContextOf("app-3");
  for (const bool isRestored : {false, true}) {
    SCOPED_TRACE(isRestored ? "the web view is restored" : "one more app is prepared");
    Page page = host.OpenApp("app-1");
    page.recorded().HoldLoads();
    ASSERT_TRUE(host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr));
    host.Run();
    Prepare(page, {"app-3", 0, 0}, prepared);
    // Both variants add something between the preparation of app-3 and the start of its load: a
    // restore before the host's Navigate, or another prepared app after it. The load of app-3's
    // home has to keep the headers it was prepared with.
    if (isRestored) {
      page.view().Restore();
      host.Run();
    }
    page.view().Navigate({.url = prepared.homeUrl});
    if (!isRestored) Prepare(page, {"app-2", 0, 0}, ContextOf("app-2"));
    host.Run();
    EXPECT_EQ(page.recorded().Loads().back().url, prepared.homeUrl);
    EXPECT_EQ(page.recorded().Loads().back().headers, prepared.headers);
  }
}

// A load that another thread has asked for waits for the main thread, where the client opens the next app at once.
TEST_F(PageIdentity, KeepsItsContextFromALoadThatBeginsLate) {
  host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                      Parse(R"({"result": true, "redirect_url": ")" + ContextOf("app-2").homeUrl.Str() + R"("})"));
  platform::AnswerWhen(platform::Answers::Inside);
  for (const bool bringsOne : {true, false}) {
    Page page(platform::WebView::Create());
    page.recorded().HoldLoads();
    const auto open = [&](VexaContext context) {
      // In the second round app-2 brings no headers at all. The late load must then stay without
      // app-1's, so an empty set may not be filled from whichever app was opened last.
      if (!bringsOne && context.appId == "app-2") context.headers.clear();
      ModuleLock::Hold hold;
      VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {context.appId, 0, 0}, context, nullptr);
    };
    platform::Post([&] {
      // The join makes sure that the other thread has asked for app-2's load before app-1 is
      // opened. This all runs in one posted task on the main thread, so app-2's load cannot begin
      // there until the task is done.
      std::thread(open, ContextOf("app-2")).join();
      open(ContextOf("app-1"));
    });
    host.Run();
    ASSERT_EQ(page.recorded().Loads().back().url, ContextOf("app-2").homeUrl);
    EXPECT_NE(page.recorded().Loads().back().headers, ContextOf("app-1").headers) << bringsOne;
  }
}

// The user reloads while an app loads in place of the client's own page, and the client has prepared another one there.
TEST_F(PageIdentity, IsTheClientsOwnWhateverIsAskedWhileAnAppLoads) {
  Page page = host.OpenPage();
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  Prepare(page, {"app-1", 0, 0}, ContextOf("app-1"));
  page.view().Restore();
  host.Run();
  page.recorded().EndLoad(-1009);
  // True means that the message was handled as one from a page that is no app. Neither the failed
  // load of app-2 nor the prepared app-1 may have turned the client's page into an app.
  EXPECT_TRUE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "getRunningContext"})", 0));
}

// The client has begun to load an app there before it has its context, and in vain.
TEST_F(PageIdentity, StaysTheClientsOwnWhenThePreparedAppFails) {
  Page page = host.OpenPage();
  page.recorded().HoldLoads();
  // The host starts this load before it passes on the context, so the preparation meets a load
  // that is already under way. When that load fails, the client's page is still shown and its
  // messages must still be handled as such.
  page.view().Navigate({.url = ContextOf("app-1").homeUrl});
  host.Run();
  Prepare(page, {"app-1", 0, 0}, ContextOf("app-1"));
  page.recorded().EndLoad(-1009);
  EXPECT_TRUE(host.apps().HandleNonAppWebMessage(page.id(), R"({"jsCallId": "1", "apiName": "getRunningContext"})", 0));
}

// It goes to the next app's home by itself, and has turned back when that app is opened.
TEST_F(PageIdentity, KeepsTheNextAppsContextFromAPageThatLoadsItselfAnew) {
  Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  page.view().OnNavigate(ContextOf("app-2").homeUrl);
  page.view().OnReload();
  {
    ModuleLock::Hold hold;
    VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {"app-2", 0, 0}, ContextOf("app-2"), nullptr);
  }
  host.Run();
  const auto loads = page.recorded().Loads();
  // The loads are the first open, the page's trip to app-2's home, its reload back at app-1, and
  // the open of app-2. The third was still queued when app-2's context came, and it must not pick
  // that context up.
  ASSERT_EQ(loads.size(), 4u);
  EXPECT_EQ(loads[2].url, ContextOf("app-1").homeUrl);
  EXPECT_NE(loads[2].headers, ContextOf("app-2").headers);
}

// The user has authorised the app that is shown, while another one comes in its place.
TEST_F(PageIdentity, TakesItsNewContextAtOnceAndStandsInNobodysWay) {
  // Tells the core that the user has authorised app-1 on this page, which makes it fetch a new
  // context. In the tests below another app is loading or prepared at that moment.
  const auto onAuthorised = [](const Page& page) {
    ModuleLock::Hold hold;
    VexaInterfaceImpl::GetInstance()->PumpMsg_RefreshAppAfterAuthDone("app-1", page.id(), {});
  };
  const auto contextOf = [](const Text& appId, const Text& header) {
    return VexaContext{.appId = appId,
                       .homeUrl = "https://" + appId + ".example.com/index.html",
                       .headers = {{"x-quol-app-context", header}}};
  };
  {
    Page page = host.OpenApp("app-1");
    // Gives app-1 the older context "before". After the authorisation its next link has to carry
    // "context of app-1", and the new context must not be lost because app-2 was loading when it
    // came.
    Prepare(page, {"app-1", 0, 0}, contextOf("app-1", "before"));
    page.recorded().HoldLoads();
    host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
    host.Run();
    onAuthorised(page);
    host.Run();
    page.recorded().EndLoad(-1009);
    page.view().OnNavigate("https://app-1.example.com/next");
    ExpectOnlyItsOwnHeaders(page);
  }
  Page page = host.OpenApp("app-1");
  page.recorded().HoldLoads();
  // Keeps the context asked for after the authorisation waiting until app-2 has taken the page and
  // been reloaded. When it comes at last, it must not bring app-1 back.
  host.marketplace.Hold(kAppContext);
  const VexaContext prepared = contextOf("app-2", "context of app-2");
  Prepare(page, {"app-2", 0, 0}, prepared);
  onAuthorised(page);
  host.Run();
  page.view().Navigate({.url = prepared.homeUrl});
  host.Run();
  host.apps().RefreshApp(page.id(), kRefreshReload, {});
  host.marketplace.LetGo(kAppContext);
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().url, prepared.homeUrl);
}

// Its token is renewed before it is there, in place of another app's page, its own or none.
TEST_F(PageIdentity, TakesTheContextThatComesWhileItLoads) {
  for (const char* former : {"app-2", "app-1", ""}) {
    Page page = *former ? host.OpenApp(former) : Page(platform::WebView::Create());
    page.recorded().HoldLoads();
    host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
    host.Run();
    host.marketplace.Hold(kAppContext);
    host.apps().RefreshApp(page.id(), kRefreshContext, {});
    host.Run();
    // Answers every waiting request with a context that no other reply contains. If the load under
    // way kept its old context for later links, the header would not read "renewed".
    for (const platform::WebRequest& request : host.marketplace.Waiting(kAppContext))
      request.Reply({.body = R"({"home_url": "https://app-1.example.com/index.html", "context": "renewed",
                                 "launch_mode": "launch", "auth_status": "authorized", "app_token": "token"})"});
    host.marketplace.LetGo(kAppContext);
    host.Run();
    page.recorded().EndLoad();
    page.view().OnNavigate("https://app-1.example.com/next");
    host.Run();
    EXPECT_EQ(page.recorded().Loads().back().headers.at("x-quol-app-context"), "renewed") << former;
  }
}

TEST_F(PageIdentity, IsThatOfTheOpenThatLoadedAndNotOfOneThatWasOnlyPrepared) {
  Page page = host.OpenApp("app-1");
  // This preparation has wide rights and no headers, and nothing loads it. The normal open of the
  // same app that follows has one header and no right to foreign iframes, so the result shows
  // which of the two the page was made from.
  Prepare(page, Generous("app-2"), {.appId = "app-2", .homeUrl = "https://app-2.example.com/index.html"});
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  ASSERT_EQ(page.url(), "https://app-2.example.com/index.html");
  EXPECT_EQ(page.recorded().Loads().back().headers.size(), 1u);
  EXPECT_FALSE(page.view().OnIframe("https://evil.example/"));
}

TEST_F(PageIdentity, StaysRemoteUntilTheAppsPackageIsLoaded) {
  Page page = host.OpenApp("app-1");
  VexaContext local{.appId = "app-1"};
  local.appResourcePath = "packages/app-1";
  // Only the preparation names the local package, and the page goes on at its remote address. The
  // script it is given has to stay the one of its first load until the package itself is loaded.
  Prepare(page, {"app-1", 0, 0}, local);
  page.view().OnNavigate("https://app-1.example.com/next");
  ASSERT_EQ(page.url(), "https://app-1.example.com/next");
  const auto loads = page.recorded().Loads();
  EXPECT_EQ(loads.back().documentScript, loads.front().documentScript) << "a local page is told that it is one";
  ExpectOnlyItsOwnHeaders(page);
}

// The same app is open as one of the client's own, and as one of the marketplace.
TEST_F(PageIdentity, BringsItsOwnRightsHoweverTheAppIsOpenedNext) {
  OpenAppParam param("app-1", kOpenByHost, kOtherEnv, {}, {}, {}, "https://own.example.com/");
  // These extras belong to one open and not to the app id. The pages opened before and after it
  // have the same id and must have neither the internal rights nor the extra domain. The domain is
  // written in capitals and still has to match.
  param.SetExtra(OpenExtra::IsInternalApp, "true");
  param.SetExtra(OpenExtra::AllowedDomainList, "OWN.example.com");
  const Page first = host.OpenApp("app-1"), own = host.OpenApp(param), next = host.OpenApp("app-1");
  EXPECT_TRUE(host.apps().IsInternalAppInst(own.id()));
  EXPECT_TRUE(own.view().OnIframe("https://own.example.com/"));
  EXPECT_FALSE(own.view().OnIframe("https://app-1.example.com/"));
  for (const Page& page : {first, next}) {
    EXPECT_FALSE(host.apps().IsInternalAppInst(page.id()));
    EXPECT_FALSE(page.view().OnIframe("https://own.example.com/"));
    EXPECT_TRUE(page.view().OnIframe("https://app-1.example.com/"));
  }
}

TEST_F(PageIdentity, IsNobodysBeforeTheFirstAppHasLoaded) {
  Page page = host.OpenApp("app-1");
  // Removes the app while its document stays in the web view. With the launcher's context held
  // there is no app yet whose rights could apply: the call waits, the iframe is refused and the
  // payload is empty.
  host.apps().ClearAppCommonInst(page.id());
  host.marketplace.Hold(kAppContext);
  ASSERT_TRUE(host.apps().OpenApp(page.id(), Generous("launcher"), nullptr));
  EXPECT_FALSE(page.Call("qxGetAuthToken").arrived());
  EXPECT_FALSE(page.view().OnIframe("https://evil.example/"));
  EXPECT_FALSE(host.apps().IsInternalAppInst(page.id()));
  EXPECT_EQ(host.apps().GetOpenAppPayloadJson(page.id()), "");
}

TEST_F(PageIdentity, BringsNobodysPageNeitherTheHostsHeadersNorItsScript) {
  host.sink->On(&IVexaSink::GetExtraRequestHeader, [](const Text&, std::map<Text, Text>& extra) { extra["x-host"] = "1"; });
  host.sink->On(&IVexaSink::GetDocumentCreatedScript, [](const Text&, Text& script) { script = "ofHost()"; });
  Page page(platform::WebView::Create({.url = "https://foreign.example/"}));
  host.Run();
  host.marketplace.Hold(kAppContext);
  // The sink would add a header and a script to every load it is asked about. The open is still
  // waiting for its context when the foreign page follows a link, so that load belongs to no app
  // and must carry neither.
  ASSERT_TRUE(host.apps().OpenApp(page.id(), {"app-1", 0, 0}, host.sink.get()));
  page.view().OnNavigate("https://foreign.example/next");
  ASSERT_EQ(page.url(), "https://foreign.example/next");
  const platform::PageLoad load = page.recorded().Loads().back();
  EXPECT_TRUE(load.headers.empty());
  EXPECT_EQ(load.documentScript.Str().find("ofHost"), std::string::npos);
}

// A user, a client, a page and a network do what they like in one web view, each before the others have done.
TEST_F(PageIdentity, LeavesEveryContextAtHomeWhateverHappens) {
  using Step = std::function<void(const Page&)>;
  const auto open = [&](const Text& appId) -> Step {
    return [&, appId](const Page& page) { host.apps().OpenApp(page.id(), {appId, 0, 0}, nullptr); };
  };
  const auto go = [&](const Page& page, const Text& url, bool isRedirect = false) {
    host.marketplace.On(KX_webservice::MarketplaceVexaCheckDomain::kType,
                        Parse(R"({"result": true, "redirect_url": ")" + url.Str() + R"("})"));
    page.view().OnNavigate(url, isRedirect);
  };
  const auto prepare = [&](const Page& page) {
    const VexaContext context = ContextOf("app-2");
    Prepare(page, {"app-2", 0, 0}, context);
    page.view().Navigate({.url = context.homeUrl, .headers = context.headers});
  };
  // "loaded" stands in the table twice, so with 16 entries it is drawn in about one step of eight,
  // twice as often as any other. Loads that end often let more walks get past their first open.
  const std::pair<const char*, Step> steps[] = {
      {"open 1", open("app-1")},
      {"open 2", open("app-2")},
      {"open launcher", [&](const Page& page) { host.apps().OpenAppLauncher(page.id(), {}, nullptr); }},
      {"prepare 2", prepare},
      {"refresh", [&](const Page& page) { host.apps().RefreshApp(page.id(), kRefreshContext, {}); }},
      {"reload", [](const Page& page) { page.PressReload(); }},
      {"restore", [](const Page& page) { page.view().Restore(); }},
      {"page reloads", [](const Page& page) { page.view().OnReload(); }},
      {"link to 1", [&](const Page& page) { go(page, "https://app-1.example.com/index.html"); }},
      {"link away", [&](const Page& page) { go(page, "https://partner.example/"); }},
      {"redirect away", [&](const Page& page) { go(page, "https://partner.example/front", true); }},
      {"document", [](const Page& page) { page.view().OnCommit(); }},
      {"loaded", [](const Page& page) { page.recorded().EndLoad(); }},
      {"loaded", [](const Page& page) { page.recorded().EndLoad(); }},
      {"stays", [](const Page& page) { page.recorded().EndLoad(-1009); }},
      {"fails", [](const Page& page) { page.FailLoad(); }}};
  const std::map<std::string, Text> contexts = {
      {"https://app-1", "context of app-1"}, {"https://app-2", "context of app-2"}, {"https://launcher", ""}};
  for (unsigned walk = 0; walk < 200; ++walk) {
    // The seed depends on the walk alone, so a failure comes back on every run. Zero would give
    // the same sequence as one, hence the + 1.
    std::minstd_rand chance(walk + 1);
    const Page page = host.OpenApp("app-1");
    page.recorded().HoldLoads();
    std::string way;
    for (int i = 0; i < 7; ++i) {
      const auto& [name, step] = steps[chance() / 16 % std::size(steps)];
      way += std::string(name) + ", ";
      step(page);
      // About two steps in three are followed by host.Run(). The others leave their work queued,
      // so the next step cuts in before it is done. The names gathered in way tell which order led
      // to a failure.
      if (chance() / 16 % 3) host.Run();
    }
    host.Run();
    for (const platform::PageLoad& load : page.recorded().Loads()) {
      const std::string site = load.url.Str().substr(0, load.url.Str().find('.'));
      if (load.headers.empty()) continue;
      ASSERT_TRUE(contexts.contains(site)) << load.url << " after " << way;
      EXPECT_EQ(load.headers.at("x-quol-app-context"), contexts.at(site)) << load.url << " after " << way;
    }
    page.view().Close();
    host.Run();
  }
}

TEST_F(PageIdentity, LeavesNoListOfEventsWhenItEndsDuringItsConfig) {
  Page page = host.OpenApp("app-1");
  // The client removes the app from inside a call that the config makes. The config then goes on
  // for an app that is gone, and it must not register the names it was given. The count of one
  // proves that the removal did happen at this point.
  host.ui->On(&IVexaServiceUISink::GetUnsupportedJsApis,
              [&](std::set<Text>&) { host.apps().ClearAppCommonInst(page.id()); });
  page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})"));
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::GetUnsupportedJsApis).size(), 1u);
  EXPECT_FALSE(host.registry().IsApiConfiguredByRunningApp({}, "onMessage", 0));
}

TEST_F(PageIdentity, ComesWithoutASinkThatWasTakenBackDuringItsLoad) {
  Page page = host.OpenApp("app-1");
  // The sink is taken back from inside its own callback, while the open that brought it is still
  // at work. The open must not set it again afterwards, so GetAppSink finds none.
  host.sink->On(&IVexaSink::GetExtraRequestHeader,
                [&](const Text& webviewId, std::map<Text, Text>&) { host.apps().UpdateAppSink(webviewId, nullptr); });
  ModuleLock::Hold hold;
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  const VexaContext next{.appId = "app-2", .homeUrl = "https://app-2.example.com/"};
  facade.OpenAppByContext(page.id(), {"app-2", 0, 0}, next, host.sink.get());
  EXPECT_FALSE(facade.GetAppSink(page.id()));
}

}  // namespace
