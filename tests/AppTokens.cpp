// How long the tokens of apps are used, and who shares one.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

// Pins down when the cache hands out a stored app token and when a token stored for one
// environment also serves another. The fixture holds the module lock for the whole test and makes
// "launcher" the launcher app of environments 0, 5 and 11. Tests store a token and ask for it
// through Has, which keeps nothing but the yes or no.
struct AppTokens : tests::HostTest {
  AppTokens() { SetLauncher("launcher"); }
  void SetLauncher(const Text& appId) {
    // The members are built before the constructor body runs, so the lock is already held when it
    // is released here for the time of the change.
    const quol_apps::ModuleLock::Release away;
    quol_apps::VexaUserRecord user;
    user.launcherAppId = appId;
    for (const int env : {0, 5, 11}) platform::MainClient::SetUserRecord(env, user);
  }
  bool Has(const Text& appId, quol_apps::VExaRunningEnv env) {
    Text token;
    return cache->GetCachedVexaToken(appId, env, token);
  }
  static Kor::Time In(int64_t microseconds) { return Kor::Time::Now() + Kor::TimeDelta::FromMicroseconds(microseconds); }

  const quol_apps::ModuleLock::Hold hold;
  quol_apps::QuolAppDataCache* cache = quol_apps::QuolAppDataCache::GetInstance();
};

// A request takes its time, and so does the clock of the marketplace.
TEST_F(AppTokens, AreUsedWhileMoreThanThreeMinutesRemain) {
  // Zero leaves that time unset. With both set the earlier one decides, so 900000000 and 1 fail,
  // and with neither the token is not used.
  struct {
    const char* token;
    int64_t own, fromReply;
    bool isGood;
  } cases[] = {{"t", 180000001, 0, true},  {"t", 180000000, 0, false}, {"t", 0, 180000001, true}, {"t", 0, 180000000, false},
               {"t", 900000000, 1, false}, {"t", 0, 0, false},         {"", 900000000, 0, false}};
  for (const auto& c : cases) {
    quol_apps::VexaAppTokenInfo info{.token = c.token};
    if (c.own) info.expireTime = In(c.own);
    if (c.fromReply) info.expiry = In(c.fromReply);
    // Otherwise the token of the case before could answer for this one.
    cache->RemoveCachedVexaToken("app", 0);
    cache->SetCachedVexaToken("app", info, 0);
    EXPECT_EQ(Has("app", 0), c.isGood) << c.own << "/" << c.fromReply;
  }
  // 200 seconds less the 20 that pass leave exactly 180, which is no longer enough.
  cache->SetCachedVexaToken("app", {.token = "t", .expiry = In(200000000)}, 0);
  platform::Clock::Move(Kor::TimeDelta::FromSeconds(20));
  EXPECT_FALSE(Has("app", 0));
}

TEST_F(AppTokens, OfTheLauncherServeTheEnvironmentsWithoutOneOfTheirOwn) {
  const quol_apps::VexaAppTokenInfo info{.token = "t", .expiry = In(900000000)};
  cache->SetCachedVexaToken("launcher", info, 5);
  EXPECT_TRUE(Has("launcher", 0));
  // The launcher's token from 5 serves 0 but not 11.
  EXPECT_FALSE(Has("launcher", 11));
  cache->SetCachedVexaToken("app", info, 5);
  EXPECT_FALSE(Has("app", 0));

  SetLauncher("");  // the user's record has not come yet
  cache->SetCachedVexaToken("early", info, 5);
  SetLauncher("launcher");
  EXPECT_TRUE(Has("early", 5));
}

}  // namespace
