// May a page go there? What the client decides by itself, and what the marketplace is asked once.
#include "tests/support/HostTest.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;

class UrlChecks : public tests::HostTest {
 protected:
  uint32_t Verify(const Text& redirectUrl, const Text& appId = "app-1") {
    uint32_t state = 99;
    host.core().VerifyUrl({appId, "https://here.example.com/page", redirectUrl, "webview", 0}, state,
                          Text(std::to_string(++id)));
    return state;
  }
  size_t Asked() { return host.Run(), host.marketplace.Sent<KX_webservice::MarketplaceVexaCheckDomain>().size(); }

  int id = 0;
};

TEST_F(UrlChecks, DecideWhatNeedsNoMarketplace) {
  struct {
    const char* url;
    uint32_t state;
  } cases[] = {
      {"https://here.example.com/other", kUrlAllowed},
      {"HTTPS://HERE.example.com/", kUrlAllowed},
      {"http://here.example.com/page", kUrlRefused},
      {"blob:https://here.example.com/1", kUrlRefused},
      {"javascript:alert(1)", kUrlRefused},
      {"", kUrlRefused},
      {"https://here.example.com:444/", kUrlPending},
      {"https://here.example.com.evil.com/", kUrlPending},
      {"https://evil.com/here.example.com", kUrlPending},
      {"https://here.example.com@evil.com/", kUrlPending},
  };
  for (const auto& c : cases) EXPECT_EQ(Verify(c.url), c.state) << c.url;
}

// The marketplace's word on a host holds for so many pages, and its limit for so many questions.
TEST_F(UrlChecks, KeepTheMarketplacesWord) {
  const auto answer = [&](const char* window, int count, bool throttle) {
    const int64_t soon = Kor::Time::Now().ToMicroseconds() / 1000 + 60000;
    Json::Value body;
    body["result"] = true;
    body["redirect_url"] = "https://there.example.com/";
    body[window]["valid_for"] = Json::Int64(soon);
    body[window]["valid_count"] = count;
    body[window]["on_valid_count_exceeded"] = throttle ? 1 : 0;
    host.marketplace.On(3508, body);
  };
  answer("cache_control", 2, true);
  EXPECT_EQ(Verify("https://there.example.com/1"), kUrlPending);
  EXPECT_EQ(Verify("https://there.example.com/1"), kUrlPending);
  EXPECT_EQ(Asked(), 1u) << "two checks of one URL share a request";
  EXPECT_EQ(Verify("https://there.example.com/2"), kUrlAllowed);
  EXPECT_EQ(Verify("https://there.example.com/3"), kUrlAllowed);
  EXPECT_EQ(Verify("https://there.example.com/4"), kUrlRefused);
  host.Advance(61000);
  answer("ratelimit", 1, false);
  EXPECT_EQ(Verify("https://there.example.com/5"), kUrlPending);
  EXPECT_EQ(Asked(), 2u);
  EXPECT_EQ(Verify("https://there.example.com/6"), kUrlPending);
  EXPECT_EQ(Verify("https://there.example.com/7"), kUrlRefused);
  EXPECT_EQ(Asked(), 3u);
  host.core().SignOff();
  EXPECT_EQ(Verify("https://there.example.com/8"), kUrlPending) << "the next user's pages are checked anew";
}

// A page that keeps moving while the marketplace is slow fills no list, and leaves the others their answers.
TEST_F(UrlChecks, HaveALimitForEachWebView) {
  host.marketplace.Hold(3508);
  for (int i = 0; i < 300; ++i) Verify("https://there.example.com/" + Text(std::to_string(i)));
  EXPECT_EQ(Verify("https://there.example.com/once-more"), kUrlRefused);
  EXPECT_LE(Asked(), 100u);
  uint32_t state = kUrlRefused;
  host.core().VerifyUrl({"app-1", {}, "https://there.example.com/", "another", 0}, state, "another");
  EXPECT_EQ(state, kUrlPending);
  host.marketplace.LetGo(3508);
  host.Run();
  EXPECT_EQ(Verify("https://there.example.com/once-more"), kUrlPending);
}

}  // namespace
