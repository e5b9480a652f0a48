#include "vExa/webservice/WebRequestCollector.h"

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

enum TokenState { kTokenUntried = 0, kTokenRenewed = 2 };
constexpr int32_t kTooManyRequests = 429, kFirstHttpError = 400, kLastHttpError = 599;

// The web service answers every request within minutes, refusals included. What it has lost is answered after this time, so
// that nothing waits for good.
constexpr Kor::TimeDelta kReplyIsLostAfter = Kor::TimeDelta::FromSeconds(15 * 60);

// The app whose token a request takes along.
Text TokenAppIdOf(const MarketplaceRequest& request) {
  if (!(request.mTokenKinds & kTokenOfLauncher)) return request.mAppId;
  return Cache()->GetLauncherAppId(request.mRunningEnv);
}

bool NeedsAppToken(const MarketplaceRequest& request) { return request.mTokenKinds & (kTokenOfApp | kTokenOfLauncher); }

// The lists of all the user's apps.
bool NeedsNoApp(uint32_t requestType) {
  return requestType == KX_webservice::MarketplaceVexaGetInstallAppsListInfo::kType ||
         requestType == KX_webservice::MarketplaceVexaGetInstalledAppsMetadata::kType ||
         requestType == KX_webservice::MarketplaceVexaGetGlobalNavAppsListInfo::kType;
}

// Apps that were opened out of the launcher's authorisation page have ids that begin with the launcher's.
void AdjustAppIdIfFromAuthLaunch(MarketplaceRequest& request) {
  const Text launcher = Cache()->GetLauncherAppId(request.mRunningEnv);
  if (launcher.IsEmpty() || request.mAppId == launcher || !request.mAppId.Str().starts_with(launcher.Str())) return;
  Log(kLogInfo, "AdjustAppIdIfFromAuthLaunch") << "request:" << request.mVexaGuid << ", from app:" << request.mAppId;
  request.mFromAppId = std::exchange(request.mAppId, launcher);
}

void ForgetReply(MarketplaceRequest& request) {
  request.mTokenState = kTokenRenewed;
  request.mTokenRefreshDone = 1;
  request.mStatusCode = -1;
  request.mCancelled = false;
  request.mSuccess = request.mHostNotice = request.mAppStatusError = request.mWebviewNotice = 0;
  request.mResponseBody = request.mWebErrorMsg = Text();
  request.mWebErrorCode = -1;
}

}  // namespace

std::ostream& operator<<(std::ostream& out, ReplyForLog reply) {
  const KX_webservice::VexaMarketplaceBaseRequest& request = reply.request;
  return out << ", appId:" << request.mAppId.Str() << ", guid:" << request.mVexaGuid.Str()
             << ", reqId:" << request.GetRequestID().Str() << ", data:" << kMasked << ", success:" << request.mSuccess
             << ", RetCode:" << request.mHttpRetCode;
}

Text ComposeWebErrorText(const Text& message, const KX_webservice::VexaMarketplaceBaseRequest& request) {
  Text text;
  if (!message.IsEmpty())
    text.Format("[error from web: '%s']", message.c_str());
  else if (request.mWebErrorCode > 0)
    text.Format("[error from web: code:%d, msg:'%s']", request.mWebErrorCode, request.mWebErrorMsg.c_str());
  else if (request.mHttpRetCode >= kFirstHttpError && request.mHttpRetCode <= kLastHttpError)
    text.Format("[error from web: http_ret_code:%d]", request.mHttpRetCode);
  else if (request.mClientErrorCode == 0 && request.mStatusCode == 0)
    text = "[error from web: null]";
  else
    text.Format("[error from client: code:%d,%d]", request.mClientErrorCode, request.mStatusCode);
  return text;
}

int32_t JsErrorCode(const KX_webservice::VexaMarketplaceBaseRequest& request, int32_t code) {
  return request.mStatusCode == kTooManyRequests ? JsError::ServerRateLimit : code;
}

MarketplaceRequest::MarketplaceRequest(uint32_t requestType)
    : VexaMarketplaceBaseRequest(requestType),
      mUserSerial(ModuleLock::AtDoor(VexaInterfaceImpl::UserSerial())),
      mMeetingTokenSerial(ModuleLock::AtDoor(Cache()->MeetingTokenSerial())) {}

bool MarketplaceRequest::BringsFormerToken() const {
  return IsMeetingEnv(mRunningEnv) && mMeetingTokenSerial != Cache()->MeetingTokenSerial();
}

void MarketplaceRequest::OnResponse() {
  if (mCancelled) return;  // the web service deletes it
  ModuleLock::Hold hold;
  if (!mSuccess)
    Log(kLogWarning, "Refused") << ", by the marketplace, requestType:" << mRequestType << ", appId:" << mAppId
                                << ", http:" << mHttpRetCode << ", errorCode:" << mWebErrorCode;
  QuolAppWebService::GetInstance()->GetAccessor()->HandleReply(std::unique_ptr<MarketplaceRequest>(this));
}

WebRequestCollector::~WebRequestCollector() = default;

bool WebRequestCollector::SendMarketplaceRequest(std::unique_ptr<MarketplaceRequest> request, const Text& guid) {
  if (!request) return false;
  QuolAppDataCache* cache = Cache();
  request->mIsMeetingEnv = IsMeetingEnv(request->mRunningEnv);
  request->mVexaGuid = guid.IsEmpty() ? Kor::KorGUID().ToText() : guid;
  request->mFeatureOption = cache->GetFeatureOptionMask(request->mRunningEnv);
  request->mOsName = cache->GetOsName();
  request->mProductName = cache->GetProductName();
  request->mDeviceType = cache->GetDeviceType();
  AdjustAppIdIfFromAuthLaunch(*request);

  const uint32_t type = request->mRequestType;
  const Text appId = TokenAppIdOf(*request);
  if (appId.IsEmpty() && !NeedsNoApp(type)) {
    Log(kLogFailure, "SendMarketplaceRequest") << ", parameter error requestType:" << type;
    if (request->mTokenKinds & kTokenOfLauncher)
      Log(kLogFailure, "Refused") << ", the user record has no launcherAppId, runningEnv:" << request->mRunningEnv;
    return false;
  }
  if (NeedsAppToken(*request) && !cache->GetCachedVexaToken(appId, request->mRunningEnv, request->mToken)) {
    Log(kLogInfo, "SendMarketplaceRequest")
        << ", token is invalid, appId:" << appId << ", requestType:" << type << ", runningEnv:" << request->mRunningEnv;
    const bool parked = DoRefreshVexaToken(request);
    if (!parked) Log(kLogFailure, "SendMarketplaceRequest") << ", DoRefreshVexaToken failed";
    return parked;
  }
  const bool sent = ProcessMarketplaceRequest(request);
  if (!sent) Log(kLogFailure, "SendMarketplaceRequest") << ", process request failed!";
  return sent;
}

bool WebRequestCollector::ProcessMarketplaceRequest(std::unique_ptr<MarketplaceRequest>& request) {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!delegate) return false;
  HostPtr<KX_webservice::ISideService> service = delegate->GetSideService(request->mIsMeetingEnv);
  if (!service) return false;
  if (request->mUserSerial != VexaInterfaceImpl::UserSerial()) {
    Log(kLogInfo, "ProcessMarketplaceRequest") << ", its user has signed off, type:" << request->mRequestType;
    return false;
  }

  // Once the web service has the request, the reply may come at any moment, and its handler deletes the request.
  const Text guid = request->mVexaGuid;
  const uint32_t type = request->mRequestType;
  inFlightIds[guid] = {Kor::Time::MM_Now(), request->Clone()};
  MarketplaceRequest* emitted = request.release();
  if (!service.Call(&KX_webservice::ISideService::Emit, emitted)) {
    request.reset(emitted);
    inFlightIds.erase(guid);
    Log(kLogFailure, "ProcessMarketplaceRequest") << " Failed to emit request, reqID:" << guid << ", type:" << type;
    return false;
  }
  Log(kLogInfo, "ProcessMarketplaceRequest") << "Emit request:" << guid << ", type:" << type;
  return true;
}

// Takes the request over when it answers true.
bool WebRequestCollector::DoRefreshVexaToken(std::unique_ptr<MarketplaceRequest>& request) {
  // A request that brings a token may not wait for that token.
  const Text appId = NeedsAppToken(*request) ? TokenAppIdOf(*request) : Text();
  if (appId.IsEmpty() || request->mUserSerial != VexaInterfaceImpl::UserSerial()) return false;
  const VexaAppEnvKey key(appId, request->mRunningEnv);
  if (auto waiting = pendingRequests.find(key); waiting != pendingRequests.end()) {
    Log(kLogInfo, "DoRefreshVexaToken") << ", pending req, appId:" << appId;
    waiting->second.push_back(std::move(request));
    return true;
  }

  // Others may join from now on. This request isn't among them yet: if the renewal fails at once, its sender hears it here.
  pendingRequests[key];
  if (!Core()->RefreshAppToken(key, request->mRunningEnv)) {
    Log(kLogFailure, "DoRefreshVexaToken") << ", refresh token from server failed, appId:" << appId;
    for (auto& joined : TakePendingRequests(key)) DeliverAsFailed(std::move(joined));
    return false;
  }
  Log(kLogInfo, "DoRefreshVexaToken") << ", refresh token from server, appId:" << appId;
  if (auto waiting = pendingRequests.find(key); waiting != pendingRequests.end())
    waiting->second.insert(waiting->second.begin(), std::move(request));
  else
    SendParkedRequest(std::move(request));  // the renewal has ended already
  return true;
}

WebRequestCollector::Requests WebRequestCollector::TakePendingRequests(const VexaAppEnvKey& key) {
  if (VexaInterfaceImpl::HasUserLeft()) return {};  // the next user's wait for a renewal of their own
  auto waiting = pendingRequests.extract(key);
  return waiting ? std::move(waiting.mapped()) : Requests();
}

void WebRequestCollector::ResendPendingRequests(const Text& appId, VExaRunningEnv env) {
  for (auto& request : TakePendingRequests({appId, env})) SendParkedRequest(std::move(request));
}

void WebRequestCollector::SendParkedRequest(std::unique_ptr<MarketplaceRequest> request) {
  ForgetReply(*request);
  if (!Cache()->GetCachedVexaToken(TokenAppIdOf(*request), request->mRunningEnv, request->mToken) ||
      !ProcessMarketplaceRequest(request))
    DeliverAsFailed(std::move(request));
}

void WebRequestCollector::FailPendingRequests(const Text& appId, const Text& trackingId, int32_t httpRetCode,
                                              int32_t clientErrorCode, VExaRunningEnv env) {
  for (auto& request : TakePendingRequests({appId, env})) {
    request->mTrackingId = trackingId;
    request->mHttpRetCode = httpRetCode;
    request->mClientErrorCode = clientErrorCode;
    DeliverAsFailed(std::move(request));
  }
}

void WebRequestCollector::RenewForPendingRequests(const Text& appId, VExaRunningEnv env) {
  const VexaAppEnvKey key(appId, env);
  if (!pendingRequests.contains(key)) return;
  Log(kLogInfo, "RenewForPendingRequests") << ", the token was asked for before the meeting's were cleared, appId:" << appId;
  if (!Core()->RefreshAppToken(key, env)) FailPendingRequests(appId, {}, -1, 0, env);
}

void WebRequestCollector::DropPendingRequests(bool ofMeeting) {
  auto dropped = std::make_shared<Requests>();
  for (auto entry = pendingRequests.begin(); entry != pendingRequests.end();) {
    if (entry->first.isMeetingEnv != ofMeeting) {
      ++entry;
      continue;
    }
    std::move(entry->second.begin(), entry->second.end(), std::back_inserter(*dropped));
    entry = pendingRequests.erase(entry);
  }
  if (dropped->empty()) return;
  Core()->PostTask([this, dropped] {
    for (auto& request : *dropped) DeliverAsFailed(std::move(request));
  });
}

void WebRequestCollector::ForgetRequests() {
  pendingRequests.clear();
  inFlightIds.clear();
}

void WebRequestCollector::DeliverAsFailed(std::unique_ptr<MarketplaceRequest> request) {
  ForgetReply(*request);
  inFlightIds[request->mVexaGuid] = {Kor::Time::MM_Now(), nullptr};
  HandleReply(std::move(request));
}

bool WebRequestCollector::CheckRequest(std::unique_ptr<MarketplaceRequest>& request) {
  const Text guid = request->mVexaGuid;
  if (!inFlightIds.erase(guid)) {
    Log(kLogInfo, "CheckRequest") << ", reqId:" << guid;
    return false;
  }
  if (IVexaCommonUISink* sink = Core()->GetUISink()) {
    if (request->mHostNotice) sink->OnMarketplaceFlag();
    if (request->mWebviewNotice) sink->OnMarketplaceFlagText(request->mWebviewVersion);
  }
  if (request->mUserSerial != VexaInterfaceImpl::UserSerial()) {
    Log(kLogInfo, "CheckRequest") << ", its user has signed off, reqId:" << guid;
    return false;
  }

  if (request->mTokenRefreshDone == 0 && request->mTokenState != kTokenRenewed) {
    request->mTokenRefreshDone = 1;
    if (DoRefreshVexaToken(request)) {
      Log(kLogInfo, "CheckRequest") << ", DoRefreshVexaToken";
      return false;
    }
  }
  return true;
}

void WebRequestCollector::FailLostRequests() {
  const Kor::Time now = Kor::Time::MM_Now();
  std::vector<Text> lost;
  for (const auto& [guid, request] : inFlightIds)
    if (now - request.sentAt >= kReplyIsLostAfter) lost.push_back(guid);
  for (const Text& guid : lost) {
    auto request = inFlightIds.extract(guid);
    if (!request) continue;
    Log(kLogFailure, "FailLostRequests") << ", reqId:" << guid;
    DeliverAsFailed(std::move(request.mapped().copy));
  }
}

}  // namespace quol_apps
