/*
 * Takes in the marketplace's replies and keeps the state that its requests share. HandleReply lets
 * CheckRequest decide whether a reply goes on, hands it to the request's own Handle and then, for
 * calls of pages, reports an app that cannot be used. Beside that stand the set of known API ids,
 * the rate limit for JS calls and the choice between the launcher's token and an app's.
 */
#include "vExa/webservice/VexaWebApiAccessor.h"

#include <algorithm>
#include <array>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/JsApiIds.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

// Replies of pages' calls, which tell the client when the app itself cannot be used.
bool ReportsAppStatus(uint32_t requestType) {
  using namespace KX_webservice;
  // A new kind of page call has to be added here, or HandleReply will not report its app status
  // errors.
  constexpr std::array kTypes{MarketplaceVexaJsSdkConfig::kType,       MarketplaceVexaJsSdkCheck::kType,
                              MarketplaceVexaJsSdkOpenExternal::kType, MarketplaceVexaJsSdkGetSupportedApis::kType,
                              MarketplaceVexaCheckDomain::kType,       MarketplaceVexaJsSdkComposeCard::kType};
  return std::ranges::count(kTypes, requestType) > 0;
}

}  // namespace

Text EncodeIdSet() {
  std::vector<uint64_t> words;
  for (const auto& [id, name] : BuildJsApiIdTable()) {
    // Id 1 is bit 0 of the first word and id 64 bit 0 of the second, so the ids 1, 2 and 64 give
    // "3,1". A word without ids is written as 0, which keeps the later words in place.
    const size_t word = (id - 1) / kJsApiIdsPerWord;
    if (words.size() <= word) words.resize(word + 1);
    words[word] |= uint64_t{1} << (id - 1) % kJsApiIdsPerWord;
  }
  std::string text;
  for (uint64_t word : words) text += (text.empty() ? "" : ",") + std::to_string(word);
  return text;
}

VexaWebApiAccessor::VexaWebApiAccessor() = default;
VexaWebApiAccessor::~VexaWebApiAccessor() = default;

void VexaWebApiAccessor::HandleReply(std::unique_ptr<MarketplaceRequest> request) {
  // Comes ahead of CheckRequest, so that the side service hears of the answer even when the
  // request ends there.
  if (request->mRequestType == KX_webservice::MarketplaceVexaLauncherToken::kType) {
    Log(kLogInfo, "OnGetMarketplaceLauncherToken") << ", done";
    if (IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate())
      delegate->GetSideService(request->mIsMeetingEnv)
          .Call(&KX_webservice::ISideService::OnLauncherTokenAnswered, request->mRunningEnv);
  }

  if (!CheckRequest(request)) return;
  request->Handle(*this);
  // An error from a request of another user serial is not reported for the present one.
  if (!request->mSuccess && request->mAppStatusError && ReportsAppStatus(request->mRequestType) &&
      request->mUserSerial == VexaInterfaceImpl::UserSerial())
    QuolAppWebService::GetInstance()->ReportAppStatusError(request->mAppId, request->mRunningEnv, request->mWebErrorCode);
}

bool VexaWebApiAccessor::IsLauncherApp(const Text& appId, VExaRunningEnv env) {
  const Text launcher = Cache()->GetLauncherAppId(env);
  // Every text starts with the empty one, so without the IsEmpty test each app would pass for the
  // launcher while the launcher's id is unknown.
  return appId == launcher || (!launcher.IsEmpty() && appId.Str().starts_with(launcher.Str()));
}

int32_t VexaWebApiAccessor::TokenKindOf(const Text& appId, VExaRunningEnv env) {
  return IsLauncherApp(appId, env) ? kTokenOfLauncher : kTokenOfApp;
}

Text VexaWebApiAccessor::GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env) {
  return GetWebviewVersionFromUISink(Core()->GetUISink(), webviewId, env);
}

void VexaWebApiAccessor::InitCheckJsApiRateLimiter() {
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  if (web->mIconFolder.IsEmpty()) web->mIconFolder = VexaUtil::GetAppIconFolder();
  mIdSet = EncodeIdSet();
  // The id set is built anew at each call, but the strategy and its delegate are added just once.
  if (std::exchange(mIsRateLimitSet, true)) return;
  constexpr int kChecksPerWindow = 20, kWindowMs = 1000, kReportEveryMs = 1000, kWatchedKeys = 500;
  mJsCallRateLimit.AddStrategy({kJsCallRateLimit, kChecksPerWindow, kWindowMs, kReportEveryMs},
                               std::make_shared<RateLimitFramework::DataCollector>(kWatchedKeys));
  mJsCallRateLimit.AddDelegates({"apm_delegate"});
  Log(kLogInfo, "InitCheckJsApiRateLimiter") << "jssdk check rate limiter initialized: 20 per 1000ms";
}

void VexaWebApiAccessor::SignOff() {
  ForgetRequests();
  mPendingDomainChecks.clear();
  mLauncherTokenRequests.clear();
  mNavFetchingEnvs.clear();
}

void VexaWebApiAccessor::ClearPendingRequests(bool meetingOnly) {
  DropPendingRequests(/*ofMeeting=*/true);
  if (!meetingOnly) DropPendingRequests(/*ofMeeting=*/false);
  // With meetingOnly just the meeting's entries go, otherwise all of them.
  std::erase_if(mLauncherTokenRequests, [&](const auto& entry) { return !meetingOnly || entry.first.isMeetingEnv; });
}

}  // namespace quol_apps
