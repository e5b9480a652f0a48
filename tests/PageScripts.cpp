// The scripts that the module puts into pages, and the domains that they hold a page to.
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"

using namespace quol_apps;

namespace {

using PageScripts = tests::HostTest;

TEST_F(PageScripts, NameTheAllowedHostsAndNothingElse) {
  // A bare host gets its quotes, and lists with or without brackets are read alike. An entry that
  // is more than a quoted host is dropped, so 'a.com' survives beside an expression while the
  // expression does not.
  const std::pair<const char*, const char*> cases[] = {
      {"", "[];"},
      {"'a.com','*.b.com'", "['a.com','*.b.com'];"},
      {"['a.com']", "['a.com'];"},
      {"a.com:8443", "['a.com:8443'];"},
      {"'x']; alert(1); ['y'", "[];"},
      {"'a.com','b'+alert(1)+'c','\\'", "['a.com'];"},
  };
  for (const auto& [domains, list] : cases) {
    const Text script = host.core().GetWebSocketAllowListScript(domains, "app-1", "view", 0);
    // The expected text runs to the closing bracket and semicolon, so a further entry in the list
    // would fail the search.
    EXPECT_NE(script.Str().find(std::string("var allowed_domain_list = ") + list), std::string::npos) << script;
    EXPECT_NE(script.Str().find("bSkipDomainVerification = false;"), std::string::npos);
    EXPECT_EQ(script.Str().find('@'), std::string::npos);
  }
}

TEST_F(PageScripts, LeaveTheServiceWorkersOfSomeApps) {
  // This app differs from app-1 by the feature_option in its context, which changes both answers
  // below.
  host.marketplace.Add({.id = "keeps",
                        .name = "Keeps",
                        .homeUrl = "https://keeps.example.com/",
                        .domains = {"keeps.example.com"},
                        .context = tests::Parse(R"({"features":{"feature_option":65}})")});
  host.OpenApp("keeps");
  Text script;
  // Success with an empty script means that there is nothing to run, so a caller has to look at
  // the script as well as the result.
  EXPECT_TRUE(host.core().GetUnregisterServiceWorkersScript("keeps", script));
  EXPECT_TRUE(script.IsEmpty());
  // The same variable is used again. It was just seen to be empty, so the text found next comes
  // from this call.
  EXPECT_TRUE(host.core().GetUnregisterServiceWorkersScript("app-1", script));
  EXPECT_FALSE(script.IsEmpty());
  EXPECT_FALSE(host.core().IsDomainVerificationNeeded("keeps", "view", 0));
  EXPECT_TRUE(host.core().IsDomainVerificationNeeded("app-1", "view", 0));
}

TEST_F(PageScripts, DomainsMatchByTheirWildcard) {
  const std::vector<Text> domains = {"*.Example.com", "b.com"};
  const std::pair<const char*, bool> cases[] = {{"https://a.example.com/x", true},
                                                {"https://x.y.EXAMPLE.com", true},
                                                {"https://example.com/", false},
                                                {"https://badexample.com/", false},
                                                {"http://a.example.com/", false},
                                                {"https://B.com/", true},
                                                {"https://b.com:444/", false},
                                                {"https://b.com.evil.org/", false},
                                                {"https://b.com@evil.org/", false},
                                                {"b.com", false},
                                                {"", false}};
  for (const auto& [url, expected] : cases) EXPECT_EQ(host.core().IsUrlInDomainList(domains, url), expected) << url;
  // An empty list allows no address, rather than each one.
  EXPECT_FALSE(host.core().IsUrlInDomainList({}, "https://b.com/"));
  // The length keeps the zero inside the text. A comparison that stopped at it would see *.com,
  // which b.com matches.
  EXPECT_FALSE(host.core().IsUrlInDomainList({Text("*.com\0.a.org", 12)}, "https://b.com/"));
}

}  // namespace
