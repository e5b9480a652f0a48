// What the module does once a minute.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/webservice/QuolAppWebService.h"

using namespace quol_apps;

namespace {

constexpr int64_t kMinute = 60000;

class HeartBeat : public tests::HostTest {
 protected:
  // How many contexts were asked for to renew the app's token.
  size_t Refreshes() const {
    size_t count = 0;
    for (const auto& sent : host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>())
      count += sent->mOpenPurpose == 7;
    return count;
  }
};

TEST_F(HeartBeat, DropsCallsThatWaitTooLongWhenTheyAreMany) {
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  tests::Page page = host.OpenPage();
  Text newest;
  for (const char* api : {"hold", "setVirtualBackground"})
    host.RegisterApi("m", api, [&](const Text& requestId, const JsApiCallInfo&) { newest = requestId; });
  const auto wait = [&](const char* api) {
    page.Call(api, Json::objectValue, "m");
    host.Run();
    return newest;
  };
  const auto waits = [&](const Text& requestId) {
    J2CAPIInfo call;
    return core->GetPendingJsCall(requestId, call);
  };
  const Text old = wait("hold"), picture = wait("setVirtualBackground");
  for (int i = 0; i < 498; ++i) wait("hold");
  host.Advance(5 * kMinute - 1);
  EXPECT_TRUE(waits(old));  // five hundred are tolerated
  const Text recent = wait("hold");
  host.Advance(2);
  EXPECT_FALSE(waits(old));
  EXPECT_TRUE(waits(picture));
  EXPECT_TRUE(waits(recent));
}

TEST_F(HeartBeat, RenewsTheTokensOfInstalledAppsInTime) {
  tests::Page page = host.OpenApp("app-1");  // its token lasts an hour
  host.marketplace.On(3516, tests::Parse(R"({"items":[{"id":"app-1","displayName":"App"}]})"));
  tests::WithLock([] { QuolAppWebService::GetInstance()->GetAccessor()->GetInstallAppsListInfo(0, {}); });
  host.Advance(56 * kMinute);
  EXPECT_EQ(Refreshes(), 0u);
  host.Advance(2 * kMinute);
  EXPECT_EQ(Refreshes(), 1u);

  // The answer fails: the next beats try again, four times in all.
  host.marketplace.On(3502, 500);
  host.Advance(57 * kMinute);
  host.Advance(20 * kMinute);
  EXPECT_EQ(Refreshes(), 5u);
}

}  // namespace
