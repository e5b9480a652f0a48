// The user's access key: apps of the client's own open with it, and pages may ask for it.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"

namespace {

using quol_apps::OpenExtra;

struct AccessKey : tests::HostTest {
  AccessKey() {
    platform::WebServer::Lock()->refreshAccessKey = [this](bool) {
      ++refreshes;
      host.service().OnRefreshingWUX();
    };
  }
  tests::Page OpenInternalApp(const char* appId, bool needsKey = true) {
    quol_apps::OpenAppParam param(appId, 0, 0, {}, {}, {}, "https://inner.example.com/");
    param.SetExtra(OpenExtra::IsInternalApp, "true");
    param.SetExtra(OpenExtra::IsCheckWuxState, needsKey ? "true" : "false");
    param.SetExtra(OpenExtra::AllowedDomainList, "cdn.example.org");
    return host.OpenApp(param);
  }
  void GiveKey(const Text& key) {
    platform::WebServer::Lock()->accessKey = key;
    host.service().OnRefreshWUX(0);
    host.Run();
  }
  static Text KeyOf(const tests::Page& page) {
    const auto loads = page.recorded().Loads();
    return loads.size() == 1 && loads[0].headers.contains("wux") ? loads[0].headers.at("wux") : Text("none");
  }
  int refreshes = 0;
};

TEST_F(AccessKey, ComesToEveryAppThatWaitedForIt) {
  const tests::Page first = OpenInternalApp("inner-1"), second = OpenInternalApp("inner-2");
  const tests::Page hasty = OpenInternalApp("inner-3", false);
  EXPECT_TRUE(first.recorded().Loads().empty());
  EXPECT_EQ(KeyOf(hasty), "");
  EXPECT_EQ(refreshes, 1) << "one refresh serves all";

  host.service().OnRefreshWUX(7);  // it failed: they go on waiting, and the next app asks again
  host.Run();
  EXPECT_TRUE(first.recorded().Loads().empty());
  OpenInternalApp("inner-4");
  EXPECT_EQ(refreshes, 2);
  GiveKey("key-1");
  EXPECT_EQ(KeyOf(first), "key-1");
  EXPECT_EQ(KeyOf(second), "key-1");
  GiveKey("key-2");
  EXPECT_EQ(KeyOf(first), "key-1") << "it opened once";
  EXPECT_FALSE(host.Logged("key-1"));
}

// The token comes with the marketplace's context, which is about another page of the app.
TEST_F(AccessKey, AppsKeepWhatTheClientAllowedThemBeyondTheirFirstToken) {
  host.marketplace.Add({.id = "inner-1", .homeUrl = "https://listed.example.com/"});
  tests::Page page = OpenInternalApp("inner-1", false);
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["openUrl"]})")).error(), "");
  ASSERT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().size(), 1u);
  EXPECT_TRUE(host.apps().IsInternalAppInst(page.id()));
  EXPECT_TRUE(host.apps().CheckUrlByAllowedDomains("inner-1", "https://cdn.example.org/"));
  EXPECT_FALSE(host.apps().IsInternalAppInst(host.OpenApp("inner-1").id()));
}

// A refresh fails or is lost, and nobody asks for another one.
TEST_F(AccessKey, ThatNeverComesIsWaitedForSomeMinutes) {
  OpenInternalApp("inner-1");
  const tests::Reply reply = host.OpenPage().Call("qxGetAuthToken");
  const auto failures = [&] { return host.sink->Calls(&quol_apps::IVexaSink::OnAppOpen).size(); };
  const size_t before = failures();
  host.service().OnRefreshWUX(7);
  host.Advance(14 * 60000);
  EXPECT_FALSE(reply.arrived());
  EXPECT_EQ(failures(), before);
  host.Advance(2 * 60000);
  EXPECT_EQ(reply.error(), "10001");
  EXPECT_EQ(failures(), before + 1);
}

// The former user's app must not open with the next user's key.
TEST_F(AccessKey, IsNotGivenToAppsOfAUserWhoSignedOff) {
  const tests::Page page = OpenInternalApp("inner-1");
  host.module().SignOff();
  GiveKey("key-of-another-user");
  EXPECT_TRUE(page.recorded().Loads().empty());
}

TEST_F(AccessKey, AnswersTheCallsThatAskedForIt) {
  platform::WebServer::Lock()->accessKeyExpiry = Kor::Time::FromTimeTInMS(1800000000000);
  int answered = 0;
  for (const char* api : {"getKey", "qxGetMarketplaceConfiguration"})
    host.RegisterApi("m", api, [&](const Text& requestId, const quol_apps::JsApiCallInfo&) {
      quol_apps::ModuleLock::Hold hold;
      bool valid = false;
      Kor::Time expiry;
      Text key;
      EXPECT_TRUE(quol_apps::VexaInterfaceImpl::GetInstance()->GetValidWUX(requestId, valid, expiry, key));
      answered += valid;
    });
  tests::Page page = host.OpenPage();
  const tests::Reply key = page.Call("getKey", {}, "m"), headers = page.Call("qxGetMarketplaceConfiguration", {}, "m");
  EXPECT_FALSE(key.arrived());
  GiveKey("key-1");
  EXPECT_EQ(key.result(), tests::Parse(R"({"token": "key-1", "expires": "2027-01-15T08:00:00Z"})"));
  EXPECT_EQ(headers.result()["headers"]["X-Auth-Wux"], "key-1");
  EXPECT_FALSE(headers.result()["headers"].isMember("x-quol-app-auth"));
  EXPECT_EQ(answered, 0);
  page.Call("getKey", {}, "m").arrived();
  EXPECT_EQ(answered, 1) << "with a key there is nothing to wait for";
}

// The main client renews the key for both processes, and says how that went.
TEST(AccessKeyInMeeting, ComesWhenTheMainClientSaysSo) {
  constexpr int32_t kRefreshResult = 20;
  tests::Host host({.process = Kor::kMeetingProcess});
  const tests::Reply reply = host.OpenPage({.env = 1}).Call("qxGetAuthToken");
  EXPECT_FALSE(reply.arrived());
  platform::WebServer::Lock()->accessKey = "key-1";
  for (const char* noSuccess : {R"({"result": "7"})", R"({"result": "no number"})", R"({"result": 0})"}) {
    host.service().HandleMessageFromPt(kRefreshResult, noSuccess);
    EXPECT_FALSE(reply.arrived()) << noSuccess;
  }
  host.service().HandleMessageFromPt(kRefreshResult, R"({"result": "0"})");
  EXPECT_EQ(reply.result()["token"], "key-1");
}

}  // namespace
