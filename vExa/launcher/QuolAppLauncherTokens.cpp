// The meeting user's token and the access key: who waits for them, and what each of them gets.
#include "vExa/core/EndRecord.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/launcher/QuolAppLauncher.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr uint32_t kTimedOut = 0xFFFFFFFF;
constexpr uint64_t kWuxRefreshMs = 30000;
constexpr uint64_t kTokenWaitMs = 120000, kSharedTokenWaitMs = 30000;

// For these purposes one request serves all who wait.
bool IsShared(GetMeetingTokenPurpose purpose) {
  return purpose == kTokenForLauncherContext || purpose == kTokenForAppDetail;
}

}  // namespace

bool QuolAppLauncher::GetMyMeetingUserToken(VExaRunningEnv env, GetMeetingTokenPurpose purpose,
                                            MeetingTokenCallback answer) {
  IConfAppDelegate* meeting = Meeting();
  if (!IsMeetingEnv(env) || !meeting) return false;
  for (auto& [number, request] : mPendingMeetingTokenInfos) {
    if (!IsShared(purpose) || request.purpose != purpose) continue;
    request.waiters.push_back(std::move(answer));
    return true;
  }

  // The lock is away during the call, so the meeting may answer before its number is known here.
  ++mTokenRequestsUnderWay;
  const uint64_t end = mTokenRequestsEnded;
  uint32_t number = 0;
  const bool isStarted = meeting->GetMyMeetingUserToken(number) && end == mTokenRequestsEnded;
  Log(kLogInfo, "GetMyMeetingUserToken") << ", reqId:" << number << ", result:" << isStarted;
  const auto early = isStarted ? mEarlyTokens.extract(number) : decltype(mEarlyTokens)::node_type();
  if (--mTokenRequestsUnderWay == 0) mEarlyTokens.clear();
  if (!isStarted) return false;

  UpdateGetMeetingTokenInfo(number, purpose, std::move(answer), early ? &early.mapped() : nullptr);
  return true;
}

void QuolAppLauncher::UpdateGetMeetingTokenInfo(uint32_t number, GetMeetingTokenPurpose purpose, MeetingTokenCallback answer,
                                                const Text* earlyToken) {
  AnswerTokenRequest(number, {});  // a number that is given out anew leaves its former waiters without a token
  const uint64_t ticket = ++mLastTicket;
  mPendingMeetingTokenInfos[number] = {purpose, {std::move(answer)}, {}, ticket};
  if (earlyToken) {
    Core()->PostTask([this, number, token = *earlyToken] { OnMeetingToken(token, number); });
    return;
  }
  TimeOut timeOut(
      IsShared(purpose) ? kSharedTokenWaitMs : kTokenWaitMs,
      [this, number, ticket] { ClearOutdatedGetMeetingToken(number, ticket); }, "MeetingTokenTimeoutOnce");
  const auto found = mPendingMeetingTokenInfos.find(number);
  if (found != mPendingMeetingTokenInfos.end() && found->second.ticket == ticket) found->second.timeOut = std::move(timeOut);
}

void QuolAppLauncher::ClearOutdatedGetMeetingToken(uint32_t number, uint64_t ticket) {
  const auto found = mPendingMeetingTokenInfos.find(number);
  if (found == mPendingMeetingTokenInfos.end() || found->second.ticket != ticket) return;
  Log(kLogInfo, "ClearOutdatedGetMeetingToken") << ", purpose:" << found->second.purpose;
  AnswerTokenRequest(number, {});
}

void QuolAppLauncher::OnMeetingToken(const Text& token, uint32_t requestNumber) {
  if (mPendingMeetingTokenInfos.contains(requestNumber))
    AnswerTokenRequest(requestNumber, token);
  else if (mTokenRequestsUnderWay > 0)
    mEarlyTokens[requestNumber] = token;
}

void QuolAppLauncher::AnswerTokenRequest(uint32_t requestNumber, const Text& token) {
  const auto request = mPendingMeetingTokenInfos.extract(requestNumber);
  if (!request) return;
  for (const MeetingTokenCallback& answer : request.mapped().waiters) answer(token, requestNumber);
}

void QuolAppLauncher::EndMeetingTokenRequests() {
  ++mTokenRequestsEnded;
  mEarlyTokens.clear();
  for (const auto& [number, request] : std::exchange(mPendingMeetingTokenInfos, {}))
    for (const MeetingTokenCallback& answer : request.waiters) answer({}, number);
}

bool QuolAppLauncher::RefreshWux(VExaRunningEnv env, const Text& appId, const Text& requestId,
                                 GetMeetingTokenPurpose purpose) {
  if (Cache()->IsMeetingGuestUser(env)) return false;
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!webService || webService->GetWuxState(IWebServiceDelegate::kWuxKind) == IWebServiceDelegate::kWuxIsValid)
    return false;

  const auto answer = [this, env, appId, requestId, purpose](uint32_t result) {
    VexaContext context;
    if (purpose == kTokenForLauncherContext) {
      if (result != 0 || !RequestLauncherContext(env, requestId, context)) DeliverLauncherContext({}, requestId, env);
    } else if (result != 0 || !AttachLauncherToken(env, requestId, appId, context)) {
      DeliverAppDetailContext({}, appId, requestId, env);
    }
  };
  const uint64_t ticket = ++mLastTicket;
  mPendingWuxRefreshes[ticket].answer = answer;
  TimeOut timeOut(
      kWuxRefreshMs,
      [this, ticket] {
        if (const auto waiter = mPendingWuxRefreshes.extract(ticket)) waiter.mapped().answer(kTimedOut);
      },
      "RefreshWuxTimeoutOnce");
  if (const auto found = mPendingWuxRefreshes.find(ticket); found != mPendingWuxRefreshes.end())
    found->second.timeOut = std::move(timeOut);
  AskForFreshWux(env);
  return true;
}

// A refresh that is under way serves everybody who waits.
void QuolAppLauncher::AskForFreshWux(VExaRunningEnv env) {
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!webService || Kor::Time::MM_Now() < mWuxRefreshDeadline) return;
  mWuxRefreshDeadline = Kor::Time::MM_Now() + Kor::TimeDelta::FromMilliseconds(kWuxRefreshMs);
  Log(kLogWarning, "AskForFreshWux") << ", no valid access key, so the client is asked for one, runningEnv:" << env;
  webService->GetSideService(IsMeetingEnv(env)).Call(&KX_webservice::ISideService::RefreshAccessKey);
}

bool QuolAppLauncher::GetValidWUX(const Text& requestId, bool& valid, Kor::Time& expiry, Text& key) {
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!webService) return false;
  // The call waits before the key is looked at: the refresh may end meanwhile, and has answered it then.
  mWuxWaitingJsCalls[requestId];
  const int32_t state = webService->GetWuxState(IWebServiceDelegate::kWuxKind);
  valid = state == IWebServiceDelegate::kWuxIsValid && mWUXReady && mWuxWaitingJsCalls.erase(requestId) > 0;
  Log(kLogInfo, "GetValidWUX") << " mWUXReady: " << mWUXReady << "wuxState: " << state << "reqId: " << requestId
                               << "bValid: " << valid;
  if (valid) {
    key = webService->GetWuxWithExpiry(expiry).c_str();
  } else {
    J2CAPIInfo call;
    Core()->GetPendingJsCall(requestId, call);
    AskForFreshWux(call.runningEnv);
    TimeOut timeOut(kAnswerIsLostAfterMs, [this, requestId] {
      if (const auto waiting = mWuxWaitingJsCalls.extract(requestId)) DeliverJsSdkCallResult(requestId, JsError::Failed);
    });
    if (const auto waiting = mWuxWaitingJsCalls.find(requestId); waiting != mWuxWaitingJsCalls.end())
      waiting->second = std::move(timeOut);
  }
  return true;
}

void QuolAppLauncher::OnRefreshingWUX() {
  Log(kLogInfo, "OnRefreshingWUX") << ", WUX is refreshing";
  mWUXReady = false;
  mWuxRefreshDeadline = Kor::Time::MM_Now() + Kor::TimeDelta::FromMilliseconds(kWuxRefreshMs);
}

void QuolAppLauncher::OnRefreshWUX(uint32_t result) {
  Log(kLogInfo, "OnRefreshWUX") << ", WUX refresh done, result" << result;
  mWuxRefreshDeadline = {};
  if (result == 0) {
    mWUXReady = true;
    const Text key = QuolAppWebService::GetInstance()->GetSessionIDText();
    for (auto& [requestId, open] : std::exchange(mPendingWuxOpens, {})) {
      if (const auto header = open.context.headers.find("wux"); header != open.context.headers.end()) header->second = key;
      Core()->PumpMsgOnGetAppContextDone(requestId, open.env, open.context);
    }
    AnswerWuxCalls();
  }
  for (const auto& [ticket, waiter] : std::exchange(mPendingWuxRefreshes, {})) waiter.answer(result);
}

Json::Value QuolAppLauncher::ComposeWuxAnswer(const JsApiCallInfo& call, const Text& key, Kor::Time expiry) {
  Json::Value answer(Json::objectValue);
  if (call.funcName == "qxGetMarketplaceConfiguration") {
    QuolAppDataCache* cache = Cache();
    Json::Value& headers = answer["headers"] = Json::Value(Json::objectValue);
    for (const auto& [name, value] : cache->GetLauncherHeaders({}, {}, call.runningEnv))
      headers[name == "x-quol-app-auth" ? "X-Auth-Wux" : name.Str()] = ToJson(value);
    answer["domain"] = ToJson(cache->GetAppDomain(call.appId, call.runningEnv));
  } else {
    answer["token"] = ToJson(key);
    answer["expires"] = ToJson(VexaUtil::FormatDateTime(expiry));
  }
  return answer;
}

void QuolAppLauncher::AnswerWuxCalls() {
  const std::map<Text, TimeOut> waiting = std::exchange(mWuxWaitingJsCalls, {});
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  if (waiting.empty() || !webService) return;
  Kor::Time expiry;
  const Text key = webService->GetWuxWithExpiry(expiry).c_str();
  for (const auto& [requestId, timeOut] : waiting) {
    J2CAPIInfo call;
    if (Core()->GetPendingJsCall(requestId, call))
      DeliverJsSdkCallResult(requestId, JsError::Ok, VexaUtil::JsonToString(ComposeWuxAnswer(call, key, expiry)));
  }
}

void QuolAppLauncher::SignOff() {
  Log(kLogInfo, "SignOff");
  ++mTokenRequestsEnded;
  EndRecord<LauncherDataOfUser>(*this);
}

}  // namespace quol_apps
