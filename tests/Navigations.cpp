// Where an app's page may go, and what it is told when it may not.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"

namespace {

constexpr uint32_t kCheckDomain = KX_webservice::MarketplaceVexaCheckDomain::kType;

struct Navigations : tests::HostTest {
  tests::Page page = host.OpenApp("app-1");
  // The page's refusals, as its console got them.
  std::vector<Text> Refusals() const {
    std::vector<Text> refusals;
    for (const Text& script : page.Scripts())
      if (script.Str().starts_with("console.error(\"quol 403")) refusals.push_back(script);
    return refusals;
  }
  bool Opens(const Text& url) {
    page.view().OnNavigate(url);
    host.Run();
    return page.url() == url;
  }
};

// The web view writes every one of these in its own way.
TEST_F(Navigations, KnowsAnAppsHomeHoweverItIsWritten) {
  for (const char* home : {"https://bare.example", "https://Bare.example:443/", "https://bare.example/my app?a='b'",
                           "https://bare.example/x/../#/start"}) {
    host.marketplace.Add({.id = "bare", .name = "bare", .homeUrl = home, .domains = {"bare.example"}});
    tests::Page bare = host.OpenApp("bare");
    ASSERT_EQ(bare.recorded().Loads().size(), 1u) << home;
    EXPECT_EQ(bare.recorded().Loads()[0].headers.count("x-quol-app-context"), 1u) << home;
    EXPECT_EQ(bare.Call("config", tests::Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "") << home;
  }
}

TEST_F(Navigations, AsksTheMarketplaceAboutForeignHostsOnly) {
  page.view().OnNavigate("https://APP-1.example.com/other.html");
  EXPECT_EQ(page.url(), "https://app-1.example.com/other.html");
  EXPECT_TRUE(host.marketplace.Sent<quol_apps::MyMarketplaceVexaCheckDomain>().empty());
  host.marketplace.Add({.id = "app-1",
                        .name = "app-1",
                        .homeUrl = "https://app-1.example.com/index.html",
                        .domains = {"app-1.example.com", "partner.example"}});
  EXPECT_TRUE(Opens("https://partner.example/a"));
  EXPECT_FALSE(Opens("https://evil.example/b"));
  EXPECT_EQ(page.url(), "https://partner.example/a");
  EXPECT_EQ(Refusals().size(), 1u);
  for (const char* url : {"https://partner.example.evil.example/", "https://partner.example@evil.example/",
                          "https://evil.example/?//partner.example"})
    EXPECT_FALSE(Opens(url)) << url;
}

// The verdict comes before the web view knows by which id the navigation waits, and no task can bring it later.
TEST_F(Navigations, TakeAVerdictThatComesAtOnce) {
  host.marketplace.On(kCheckDomain, [](const quol_apps::MarketplaceRequest&) {
    return platform::WebReply{.body = R"({"result": true, "redirect_url": "https://partner.example/"})"};
  });
  platform::SetAvailable(platform::Service::TaskManager, false);
  platform::AnswerWhen(platform::Answers::Inside);
  EXPECT_TRUE(Opens("https://partner.example/"));
  host.marketplace.On(kCheckDomain, 500);
  EXPECT_FALSE(Opens("https://evil.example/"));
}

// That may go anywhere, but the load of an app that takes its place may not.
TEST_F(Navigations, AreNotFreeForAnAppThatComesAfterTheClientsPage) {
  page = host.OpenPage();
  page.recorded().HoldLoads();
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  page.view().OnNavigate("https://evil.example/", /*isRedirect=*/true);
  host.Run();
  EXPECT_EQ(page.recorded().Loads().back().url, "https://app-1.example.com/index.html");

  page = host.OpenPage();
  host.marketplace.On(3502, 500);
  host.apps().OpenApp(page.id(), {"app-1", 0, 0}, nullptr);
  host.Run();
  EXPECT_TRUE(Opens("https://client.example/help")) << "none has come";
}

// The client has taken the app away, and goes on with the web view.
TEST_F(Navigations, WaitNoLongerThanTheirAppStays) {
  host.marketplace.Hold(kCheckDomain);
  page.view().OnNavigate("https://partner.example/");
  host.Run();
  ASSERT_EQ(page.view().GetCurrentUrl(), "https://partner.example/");
  host.apps().ClearAppCommonInst(page.id());
  host.marketplace.LetGo(kCheckDomain);
  host.Run();
  EXPECT_EQ(page.view().GetCurrentUrl(), "https://app-1.example.com/index.html");
}

// A URL is the page's own text; in the console's script it is a string and nothing else.
TEST_F(Navigations, TellsThePageOfARefusalWithoutRunningItsText) {
  // No more than the site: the address may be another one's secret, to which that has sent the page on.
  const std::pair<const char*, const char*> cases[] = {
      {"javascript:alert(1)", "javascript://"},
      {"app:back?code=secret", "app://"},
      {"file:///etc/passwd", "file://"},
      {"http://app-1.example.com/", "http://app-1.example.com"},
      {"https://evil.example/back?code=secret", "https://evil.example"},
      {"https://evil.example/\");alert('x');(\"</script>", "https://evil.example"},
  };
  for (const auto& [url, told] : cases) {
    const size_t before = Refusals().size();
    EXPECT_FALSE(Opens(url)) << url;
    ASSERT_EQ(Refusals().size(), before + 1) << url;
    const std::string script = Refusals().back().Str();
    const std::string opening = "console.error(\"quol 403 Forbidden, domain or scheme is not allowed:\\n\", ";
    ASSERT_TRUE(script.starts_with(opening)) << script;
    EXPECT_EQ(tests::Parse(script.substr(opening.size(), script.size() - opening.size() - 2)).asString(), told);
  }
}

// Instead of an app that may not open, the marketplace shows a page of its own, and that page only.
TEST_F(Navigations, EndAtAnErrorPage) {
  host.marketplace.On(3502, tests::Parse(R"({"launch_mode": "error_page", "error_page": "https://market.example/Error",
                                            "home_url": "https://app-1.example.com/index.html"})"));
  host.apps().RefreshApp(page.id(), 1, {});
  host.Run();
  EXPECT_EQ(page.url(), "https://market.example/Error");
  EXPECT_FALSE(Opens("https://market.example/"));
  EXPECT_FALSE(Opens("https://app-1.example.com/index.html"));
  EXPECT_TRUE(Opens("https://market.example/error"));
}

// The picture in an app's page: what it may embed depends on its allowed domains, never on the page.
TEST_F(Navigations, ShowsIframesByTheAppsDomains) {
  const struct {
    const char* url;
    bool shown;
  } cases[] = {{"about:blank", true},
               {"https://app-1.example.com/frame", true},
               {"https://evil.example/frame", false},
               {"http://app-1.example.com/frame", false},
               {"https://localhost/frame", false},
               {"data:text/html,x", false}};
  for (const auto& test : cases) EXPECT_EQ(page.view().OnIframe(test.url), test.shown) << test.url;
  EXPECT_EQ(Refusals().size(), 2u) << "the host-less and the local ones are refused silently";

  host.marketplace.Add({.id = "letters", .homeUrl = "https://B\u00fccher.example/", .domains = {"*.b\u00fccher.example"}});
  const tests::Page letters = host.OpenApp("letters");
  EXPECT_EQ(letters.url(), "https://xn--bcher-kva.example/");
  EXPECT_TRUE(letters.view().OnIframe("https://a.xn--bcher-kva.example/"));
}

// An app that the marketplace does not check embeds whom it likes, but for the service's own pages.
TEST_F(Navigations, KeepsTheServiceOutOfUncheckedApps) {
  host.marketplace.Add({.id = "app-1",
                        .name = "app-1",
                        .homeUrl = "https://app-1.example.com/index.html",
                        .context = tests::Parse(R"({"features": {"feature_option": 1}})")});
  host.apps().RefreshApp(page.id(), 1, {});
  host.Run();
  const std::string service = quol_apps::VexaUtil::GetServiceDomain().Str();
  const struct {
    std::string url;
    bool shown;
  } cases[] = {{"https://other.example/frame", true},         {"https://" + service + "/frame", false},
               {"https://sub." + service + "/frame", false},  {"https://sub." + service + "./frame", false},
               {"https://" + service + ":8443/frame", false}, {"http://" + service + "/frame", false}};
  for (const auto& test : cases) EXPECT_EQ(page.view().OnIframe(test.url), test.shown) << test.url;
}

// The script of a new document names the app's domains; one with a quote would be a script of its own.
TEST_F(Navigations, GivesEachDocumentItsDomainsAndNothingElse) {
  host.marketplace.Add({.id = "app-1",
                        .name = "app-1",
                        .homeUrl = "https://app-1.example.com/index.html",
                        .domains = {"good.example", "*.wild.example", "x'];alert(1);['", Text("a.com\0b", 7)}});
  host.apps().RefreshApp(page.id(), 1, {});
  host.Run();
  const std::string script = page.recorded().Loads().back().documentScript.Str();
  EXPECT_NE(script.find("['app-1.example.com','good.example','*.wild.example']"), std::string::npos) << script;
  EXPECT_EQ(script.find("alert"), std::string::npos);
  EXPECT_NE(script.find("serviceWorker"), std::string::npos);
  EXPECT_NE(script.find("securitypolicyviolation"), std::string::npos);

  // While no launcher is known, no app may pass for it and get every domain.
  platform::MainClient::SetUserRecord(0, {});
  EXPECT_TRUE(Opens("https://app-1.example.com/other.html"));
  EXPECT_EQ(page.recorded().Loads().back().documentScript.Str().find("['*']"), std::string::npos);
}

TEST_F(Navigations, LeavesMeetingLinksToTheClient) {
  const Text link = "https://join.example.com/j/1";
  platform::MainClient::Lock()->joinLinks = {link};
  EXPECT_FALSE(Opens(link));
  EXPECT_EQ(platform::MainClient::Lock()->joined, std::vector<Text>{link});
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
}

// Only an app that may open windows gets one; any other page is told, and may do something about it.
TEST_F(Navigations, OpensWindowsForAppsThatMay) {
  Json::Value config;
  config["js_api_lists"].append("qxOnOpenLink");
  EXPECT_EQ(page.Call("config", config).error(), "");
  EXPECT_FALSE(page.view().OnWindowOpen({.url = "https://a.example/"}).handled);
  EXPECT_EQ(page.Events("qxOnOpenLink").size(), 1u);

  host.marketplace.Add({.id = "app-1",
                        .name = "app-1",
                        .homeUrl = "https://app-1.example.com/index.html",
                        .context = tests::Parse(R"({"features": {"feature_option": 128}})")});
  host.apps().RefreshApp(page.id(), 1, {});
  host.Run();
  const TolvaWindowOpenResult window = page.view().OnWindowOpen({.url = "https://a.example/"});
  EXPECT_TRUE(window.handled);
  EXPECT_EQ(window.action, 4);
  EXPECT_EQ(page.view().OnWindowOpen({.url = "https://a.example/", .newTab = true}).action, 3);
  ASSERT_EQ(page.Events("qxOnOpenLink").size(), 2u);
  EXPECT_EQ(page.Events("qxOnOpenLink")[1]["type"], "newTab");

  host.marketplace.On(kCheckDomain, tests::Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  ASSERT_TRUE(Opens("https://partner.example/"));
  EXPECT_FALSE(page.view().OnWindowOpen({.url = "https://a.example/"}).handled) << "the partner's page may not";

  EXPECT_TRUE(page.view().IsWindowOpenAllowed());
  host.apps().OpenApp(page.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  EXPECT_FALSE(page.view().IsWindowOpenAllowed()) << "the right does not pass to the next app";
}

}  // namespace
