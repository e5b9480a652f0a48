// The core's housekeeping, once a minute on the client's main runner.
#include <set>

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsApiTraits.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr size_t kToleratedPendingCalls = 500;  // of one app
constexpr int64_t kCallLifeMs = 60000;
constexpr int64_t kBackgroundCallLifeMs = 300000;  // the user is choosing a picture
constexpr int32_t kMostRefreshRetries = 2;

}  // namespace

void VexaInterfaceImpl::HeartBeat() {
  if (mClosed) return;
  mRunningApps.DropEndedVerdicts(Kor::Time::Now());
  DropStaleCalls();
  mWebServiceFacade->GetAccessor()->FailLostRequests();
  AutoRefreshAppToken();
  Log(kLogInfo, "operator()") << ", HeartBeatTask";
}

// Answers get lost, and an app may have a thousand waiting calls only.
void VexaInterfaceImpl::DropStaleCalls() {
  const Kor::Time now = Kor::Time::MM_Now();
  const std::vector<Text> dropped = mPendingCalls.TakeIf([&](const J2CAPIInfo& call) {
    const int64_t life = HasTrait(call.funcName, JsApiTrait::kMayTakeLong) ? kBackgroundCallLifeMs : kCallLifeMs;
    return mPendingCalls.CountOfApp(call) > kToleratedPendingCalls && (now - call.callTime).InMilliseconds() > life;
  });
  if (dropped.empty()) return;
  const size_t left = mPendingCalls.All().size();
  Log(kLogInfo, "operator()") << ", begin cleanup pending JS calls, size=" << left + dropped.size();
  for (const Text& requestId : dropped) {
    VexaInterfaceImplV2::GetInstance().ForgetJsCall(requestId);
    if (mParts.jsSdkHandler) mParts.jsSdkHandler->OnCallDropped(requestId);
  }
  Log(kLogInfo, "operator()") << ", end cleanup pending JS calls, size=" << left;
}

// Only the main client's tokens: the meeting asks for its own when it needs them.
void VexaInterfaceImpl::AutoRefreshAppToken() {
  if (!mDataCache) return;
  std::set<Text> installed;
  if (mWebServiceFacade)
    for (const VexaHead& head : mWebServiceFacade->GetInstalledAppHeads()) installed.insert(head.appId);

  std::vector<VexaAppEnvKey> due;
  for (const auto& [key, token] : mDataCache->mAppTokens) {
    if (key.runningEnv != kMainClientEnv) continue;
    auto retry = mPendingTokenRetries.find(key);
    const bool needsRefresh = retry == mPendingTokenRetries.end()
                                  ? !token.expiry.IsZero() && !IsAppTokenValid(token)
                                  : retry->second.retries <= kMostRefreshRetries && !retry->second.underWay;
    if (needsRefresh) due.push_back(key);
  }

  for (const VexaAppEnvKey& key : due) {
    const bool isLauncher = IsLauncherAppOfEnv(mDataCache, key.appId, kMainClientEnv);
    if (!isLauncher && !installed.contains(key.appId)) continue;
    // The answer may be faster than the call, so the attempt is entered first.
    auto [retry, isNew] = mPendingTokenRetries.try_emplace(key);
    const TokenRetry before = retry->second;
    retry->second = {isNew ? 0 : before.retries + 1, true};
    if (!RefreshAppToken(key, kMainClientEnv)) {
      if (isNew) {
        mPendingTokenRetries.erase(key);
      } else if (retry = mPendingTokenRetries.find(key); retry != mPendingTokenRetries.end()) {
        retry->second = before;
      }
    }
    Log(kLogInfo, "AutoRefreshAppToken") << "appId: " << key.appId
                                         << ", tokenType: " << (isLauncher ? kTokenOfLauncher : kTokenOfApp)
                                         << ", appRunningEnv: " << key.runningEnv;
  }
}

// An app's new token comes with its context. That is asked for with the launcher's token, which therefore has a request of
// its own, whoever needs it.
bool VexaInterfaceImpl::RefreshAppToken(const VexaAppEnvKey& key, VExaRunningEnv env) {
  if (!IsLauncherAppOfEnv(mDataCache, key.appId, env))
    return OpenApp(OpenAppParam(key.appId, kOpenToRefreshToken, env), Kor::KorGUID().ToText());

  Text lobbyToken;
  if (env == kLobbyEnv && mPtAppDelegate) mPtAppDelegate->GetLobbyToken(lobbyToken);
  if (!IsMeetingEnv(env)) return RequestLauncherToken({}, env, lobbyToken);
  const auto request = [this, env](const Text& token, uint32_t) { RequestLauncherToken(token, env, {}); };
  if (GetMyMeetingUserToken(env, kTokenForLauncherToken, request)) return true;
  RequestLauncherToken({}, kMeetingEnv, {});
  return false;
}

void VexaInterfaceImpl::ResetTokenRefreshRetry(const Text& appId, bool erase, VExaRunningEnv env) {
  auto retry = mPendingTokenRetries.find({appId, env});
  if (retry == mPendingTokenRetries.end()) return;
  if (erase) {
    mPendingTokenRetries.erase(retry);
  } else {
    retry->second.underWay = false;
  }
}

}  // namespace quol_apps
