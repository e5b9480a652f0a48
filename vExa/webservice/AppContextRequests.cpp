// The contexts with which apps open, and the tokens of apps and launchers.
#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/GetAppContextParam.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

// Why a request was not sent, as the requests that wait for its token hear it.
enum ClientError : int32_t {
  kNoClientError = 0,
  kNoMeetingToken = -3,
  kNoRoomSystemToken = -4,
  kNoLobbyToken = -5,
  kNotSent = -6,
};
constexpr int32_t kNoHttpCode = -1;

// Which token the host is told to have expired.
enum ProductTokenType : int32_t { kOtherToken = 0, kRoomSystemToken = 1 };

// The word for "modal" in the unfurling extras of an open.
Text ModalWordOf(const Text& unfurlingExt) {
  Json::Value extras;
  bool modal;
  if (unfurlingExt.IsEmpty() || !VexaUtil::ParseJsonData(unfurlingExt, extras, true) || !Read(extras, "modal", modal))
    return {};
  return modal ? "Enforce" : "Disable";
}

// An app of a room system does not open here. Its reply goes to the main client as it is.
void OnGetTransferredAppContextDone(const KX_webservice::MarketplaceVexaGetAppContext& request) {
  Log(kLogInfo, "OnGetTransferredAppContextDone")
      << ", appId:" << request.mAppId << ", isTransferToQhMeeting:" << request.mIsInRoomMeeting
      << ", openPurpose:" << request.mOpenPurpose << ", respData:" << kMasked;
  Json::Value base;
  base["appId"] = ToJson(request.mAppId);
  base["marketplaceErrorCode"] = request.mWebErrorCode;
  base["isDisabled"] = request.mAppStatusError != 0;
  base["openPurpose"] = static_cast<int32_t>(request.mOpenPurpose);
  base["type"] = ToJson(request.mType);
  base["invitationUUID"] = ToJson(request.mInvitationUUID);
  base["reqResult"] = request.mSuccess != 0;
  base["trackingId"] = ToJson(request.mTrackingId);
  base["httpRetCode"] = request.mHttpRetCode;
  base["curlError"] = request.mClientErrorCode;
  base["runningEnv"] = static_cast<int32_t>(request.mIsInRoomMeeting ? kMeetingEnv : kMainClientEnv);
  Json::Value reply;
  reply["responseBody"] = ToJson(request.mResponseBody);
  reply["baseInfo"] = base;
  const Text text = VexaUtil::JsonToString(reply);

  if (request.mRunningEnv == kMeetingEnv) {
    Json::Value message;
    message["respData"] = ToJson(text);
    message["purpose"] = static_cast<int32_t>(request.mOpenPurpose);
    message["appId"] = ToJson(request.mAppId);
    SendToPt(ProcessMessage::TransferredAppContext, message);
  } else if (IPtAppDelegate* mainClient = MainClient()) {
    if (int32_t(request.mOpenPurpose) == kOpenToRefreshToken)
      mainClient->OnTransferredAppContextForApp(request.mAppId, text);
    else
      mainClient->OnTransferredAppContext(text);
  }
}

// The install page is told who sends the user there.
void AddSnsNumber(Text& installUrl, VExaRunningEnv env) {
  int32_t sns = kUnknownUserState;
  if (env == kMeetingEnv) {
    if (IConfAppDelegate* meeting = Meeting()) sns = meeting->GetMyUserStateCode();
  } else if (IPtAppDelegate* mainClient = MainClient()) {
    sns = mainClient->GetPtAppStatusCode();
  }
  installUrl += (installUrl.Str().find('?') == std::string::npos ? "?sns=" : "&sns=") + std::to_string(sns);
}

}  // namespace

bool QuolAppWebService::GetOpenAppContext(const GetAppContextParam& param, const Text& guid) {
  const VExaRunningEnv env = param.runningEnv;
  Log(kLogInfo, "GetOpenAppContext", MemoryLabel{"2CD4VGYchRW"})
      << ", start: appId=" << param.appId << ", launcherContext=" << kMasked;

  const bool isRefresh = int32_t(param.openPurpose) == kOpenToRefreshToken;
  int32_t error = kNoMeetingToken;
  if (param.meetingToken.IsEmpty() && IsMeetingEnv(env)) {
    Log(kLogFailure, "GetOpenAppContext", MemoryLabel{"2D5xEY7hu9a"}) << "meeting token is empty, appId:" << param.appId;
    VexaServiceHelper::OnGetMeetingTokenFail(param.appId, env, isRefresh ? kTokenForRefresh : kTokenForOpen);
  } else {
    auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetAppContext>(param.appId, env, kTokenOfLauncher);
    request->mContext = param.context;
    request->mHostAppText = param.hostAppText;
    request->mIdSet = mAccessor->GetIdSet();
    request->mType = param.type;
    request->mMeetingNumber = param.meetingNumber;
    request->mTargetURL = param.targetURL;
    request->mOpenPurpose = param.openPurpose;
    request->mInvitationUUID = param.invitationUUID;
    request->mMeetingToken = param.meetingToken;
    request->mTokenRequestId = param.tokenRequestId;
    request->mLaunchTrackingId = param.launchTrackingId;
    request->mThemeMode = param.themeMode;
    request->mSessionId = param.chatContext.session_id;
    request->mMessageId = param.chatContext.message_id;
    request->mThreadId = param.chatContext.thread_id;
    request->mOpenSrc = param.chatContext.of;
    request->mActionId = param.chatContext.action_id;
    request->mTriggerId = param.chatContext.trigger_id;
    request->mChatText7 = param.chatContext.passThroughText7;
    request->mChatText8 = param.chatContext.passThroughText8;
    request->mIsTransferredApp = param.isTransferredApp;
    if (param.isTransferredApp) {
      request->mRoomUserId = param.qhAccessInfo.userId;
      request->mRoomHeaders = param.qhAccessInfo.headers;
      request->mIsInRoomMeeting = param.qhAccessInfo.isInMeeting;
    }
    request->mPassThroughText1 = param.passThroughText1;
    request->mSmsSessionInfo = param.chatContext.phone_sms_extension;
    request->mLaunchSourceWord = param.launchSourceWord;
    request->mRefText = param.passThroughText2;
    request->mPassThroughText3 = param.passThroughText3;
    request->mOpenData = param.openData;
    request->mUnfurlingExt = param.unfurlingExt;
    request->mRoutingUrl = param.routingUrl;
    request->mModalWord = ModalWordOf(param.unfurlingExt);
    if (!request->mModalWord.IsEmpty())
      Log(kLogInfo, "GetOpenAppContext") << ", appId:" << param.appId << ", json_modal:" << request->mModalWord;
    if (mAccessor->SendMarketplaceRequest(std::move(request), guid)) return true;
    error = kNotSent;
  }
  Log(kLogFailure, "GetOpenAppContext", MemoryLabel{"2D5xEY7hu9b"}) << "appId:" << param.appId;
  // Others of the app's pages may wait for a token, which is another request's.
  if (isRefresh) mAccessor->FailPendingRequests(param.appId, {}, kNoHttpCode, error, env);
  return false;
}

void VexaWebApiAccessor::OnGetOpenAppContext(KX_webservice::MarketplaceVexaGetAppContext& request) {
  Log(kLogInfo, "OnGetOpenAppContext") << ReplyForLog{request} << ", openPurpose:" << request.mOpenPurpose;
  if (request.mIsTransferredApp) {
    Log(kLogInfo, "OnGetOpenAppContext") << ", isTransferToQhMeeting:" << request.mIsInRoomMeeting;
    return OnGetTransferredAppContextDone(request);
  }

  const VExaRunningEnv env = request.mRunningEnv;
  const int32_t purpose = request.mOpenPurpose;
  VexaAppListItem item;
  item.appId = request.mAppId;
  VexaContext context = NewContext(request);
  context.openPurpose = purpose;
  context.type = request.mType;
  context.invitationUUID = request.mInvitationUUID;
  context.hostAppText = request.mHostAppText;
  context.openData = request.mOpenData;
  context.passThroughText2 = request.mRefText;
  context.marketplaceErrorMsg = request.mWebErrorMsg;
  const uint64_t user = VexaInterfaceImpl::UserSerial();
  const bool parsed = request.mSuccess && ParseAppContext(request, item, context);
  if (user != VexaInterfaceImpl::UserSerial()) {
    Log(kLogInfo, "OnGetOpenAppContext") << ", the user has signed off, appId:" << request.mAppId;
    return;
  }
  if (!parsed && purpose == kOpenLobby) {
    context.trackingId = request.mTrackingId;
    context.httpRetCode = request.mHttpRetCode;
  }
  Log(kLogInfo, "OnGetOpenAppContext", MemoryLabel{"2D5xEY7hu9c"})
      << "appId:" << request.mAppId << ", guid:" << request.mVexaGuid << ",reqId:" << request.mRequestId
      << ",trakingId:" << request.mTrackingId << ", purpose:" << purpose << ",result:" << parsed
      << ",errorCode:" << context.errorCode << ", retCode:" << request.mHttpRetCode
      << ",homeUrl:" << context.homeUrl.IsEmpty() << ",installUrl:" << context.installUrl.IsEmpty()
      << ",launchMode:" << context.launchMode;

  VexaInterfaceImpl* core = Core();
  const Text& openKey = request.mTokenRequestId.IsEmpty() ? request.mVexaGuid : request.mTokenRequestId;
  const bool disabled = !request.mSuccess && request.mAppStatusError;
  const bool isReported = disabled && purpose != kOpenQuietly && !CheckConfOpenAppResultCode(openKey, context);
  if (purpose == kOpenToRefreshToken) {
    if (request.BringsFormerToken()) {
      RenewForPendingRequests(request.mAppId, env);
    } else if (request.mSuccess) {
      ResendPendingRequests(request.mAppId, env);
    } else {
      Log(kLogFailure, "OnGetOpenAppContext", MemoryLabel{"2D5xEY7hu9d"})
          << "httpRetCode:" << request.mHttpRetCode << ", appId:" << request.mAppId;
      FailPendingRequests(request.mAppId, request.mTrackingId, request.mHttpRetCode, request.mClientErrorCode, env);
    }
  } else {
    if (purpose == kOpenAfterInstall && !context.installUrl.IsEmpty()) {
      // The launcher's page for the app leads the user to the install.
      VexaContext launcher = Cache()->ComposeLauncherContextWithToken(env, request.mAppId, request.mMeetingToken);
      context.homeUrl = launcher.homeUrl;
      context.headers = std::move(launcher.headers);
      context.isAppPage = 0;
    }
    core->OnGetAppContextDone(openKey, env, context, disabled, request.mMeetingToken);
  }

  if (isReported) QuolAppWebService::GetInstance()->ReportAppStatusError(request.mAppId, env, request.mWebErrorCode);
  core->ResetTokenRefreshRetry(request.mAppId, parsed, env);
}

VexaContext VexaWebApiAccessor::NewContext(const MarketplaceRequest& request) {
  VexaContext context;
  context.appId = request.mAppId;
  // The web service says -1 where the marketplace said nothing; with a reply that is no error.
  context.errorCode = request.mSuccess ? std::max(request.mWebErrorCode, 0) : request.mWebErrorCode;
  context.isDisabled = request.mAppStatusError;
  return context;
}

bool VexaWebApiAccessor::ParseAppContext(const MarketplaceRequest& request, VexaAppListItem& item, VexaContext& context) {
  const VExaRunningEnv env = request.mRunningEnv;
  const Text& appId = request.mAppId;
  QuolAppDataCache* cache = Cache();
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  const bool opensPage = context.openPurpose != kOpenToRefreshToken;
  VexaAppTokenInfo token;
  VexaAppFeatureInfo features;
  AppContextExtras extras;
  // It may bring a token alone, and the app keeps the rest.
  const bool isRenewal = !opensPage || IsContextRefresh(context.openPurpose);
  if (isRenewal) {
    features = cache->mAppFeatures.Get(appId, env);
    extras.shareLink = cache->mShareLinks.Get(appId, env);
  }
  if (!VexaApiParser::ParseAppContext(request.mResponseBody, item, context, token, features, extras)) {
    cache->RemoveCachedVexaToken(appId, env);
    return false;
  }

  // The client is asked first, as it was to decode the token. By the time it has answered the user may be another one, who
  // gets nothing of this.
  if (!context.installUrl.IsEmpty()) {
    AddSnsNumber(context.installUrl, env);
    Log(kLogInfo, "ParseAppContext") << ", installUrl" << LengthForLog(context.installUrl);
  } else if (IPtAppDelegate* mainClient = MainClient();
             mainClient && IsMainClientChatEnv(env) && !context.homeUrl.IsEmpty()) {
    item.homeUrl = context.homeUrl = mainClient->ResolvePtUrl(context.homeUrl);
    if (Text host; VexaUtil::GetHttpsHostAndPort(context.homeUrl, host)) item.allowedDomains.push_back(host);
  }
  if (request.mUserSerial != VexaInterfaceImpl::UserSerial()) return false;

  if (opensPage) {
    if (!context.openData) context.openData = std::make_shared<OpenData>();
    if (extras.jsConfig.fromAppContext) context.openData->config = extras.jsConfig;
    context.openData->rights = PageRights{item.allowedDomains, item.isInternalApp != 0};
  }
  cache->mAppFeatures.Set(appId, env, features);
  cache->SetShareLink(env, appId, extras.shareLink);
  if (context.openPurpose == kOpenForCollaboration) cache->mOpenPurposeCid = extras.cid;
  if (IsMeetingEnv(env)) item.launchMode = context.launchMode;

  const bool hasPage = context.installUrl.IsEmpty() && !context.homeUrl.IsEmpty();
  if (hasPage) {
    web->UpdateCachedAppHead(item, env, opensPage);
    VexaServiceHelper* helper = cache->GetServiceHelperByEnv(env);
    if (helper && !appId.IsEmpty() && !context.launchTrackingId.IsEmpty())
      cache->mLaunchTrackingIds.Set(appId, helper->GetVExaRunningEnv(), context.launchTrackingId);
  }
  const bool isTokenOnly = context.installUrl.IsEmpty() && !opensPage;
  if ((hasPage || isTokenOnly) && !request.BringsFormerToken()) cache->SetCachedVexaToken(appId, token, env);
  if (!isRenewal || extras.hasFeatures) web->UpdateCollaborativeApp(appId, features.startCollaborateV2, env);
  return true;
}

bool QuolAppWebService::GetMarketplaceLauncherToken(const Text& meetingToken, uint32_t isSignedInUser,
                                                    const Text& launcherContext, VExaRunningEnv env,
                                                    const Text& authFeatureOption, const Text& lobbyToken,
                                                    const Text& roomSystemToken) {
  QuolAppDataCache* cache = Cache();
  const Text appId = cache->GetLauncherAppId(env);
  constexpr const char* kName = "GetMarketplaceLauncherToken";
  Log(kLogInfo, kName) << "appId=" << appId;
  const auto fail = [&](int32_t error) {
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9j"}) << " fail, appId=" << appId;
    mAccessor->FailPendingRequests(appId, {}, kNoHttpCode, error, env);
    return false;
  };

  if (meetingToken.IsEmpty() && IsMeetingEnv(env)) {
    VexaServiceHelper::OnGetMeetingTokenFail(appId, env, kTokenForLauncherToken);
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9f"}) << "meetings token is empty";
    return fail(kNoMeetingToken);
  }
  if (env == kRoomSystemEnv && roomSystemToken.IsEmpty()) {
    OnProductTokenExpired(kRoomSystemToken);
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9g"}) << "QH access token is empty, appId:" << appId;
    return fail(kNoRoomSystemToken);
  }
  const VexaAppEnvKey key(appId, env);
  if (mAccessor->mLauncherTokenRequests.contains(key)) {
    Log(kLogInfo, kName, MemoryLabel{"2D5xEY7hu9h"}) << "req existed";
    return true;
  }
  if (env == kLobbyEnv && lobbyToken.IsEmpty()) {
    IPtAppDelegate* mainClient = MainClient();
    if (mainClient && mainClient->IsLoggedIn()) return fail(kNoClientError);
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9i"}) << "lobby token error";
    return fail(kNoLobbyToken);
  }

  const int32_t kinds = (IsMeetingEnv(env) ? kTokenOfMeetingUser : 0) | (lobbyToken.IsEmpty() ? 0 : kTokenOfLobby) |
                        (roomSystemToken.IsEmpty() ? 0 : kTokenOfRoomSystem);
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaLauncherToken>(appId, env, kinds);
  request->mLauncherContext = launcherContext;
  request->mMeetingToken = meetingToken;
  request->mIsSignedInUser = isSignedInUser;
  request->mAuthFeatureOption = authFeatureOption;
  request->mLobbyToken = lobbyToken;
  request->mRoomSystemToken = roomSystemToken;
  IConfAppDelegate* meeting = Meeting();
  if (IsMeetingEnv(env) && meeting && cache->IsUserMeetingTokenEnabled(env) &&
      (!cache->IsWebinarAttendee() || cache->IsAttendeeMeetingTokenAllowed(env)))
    request->mUserMeetingToken = meeting->GetUserMeetingToken();

  const Text guid = Kor::KorGUID().ToText();
  if (!mAccessor->mLauncherTokenRequests.emplace(key, guid).second) return true;  // somebody else was quicker
  if (mAccessor->SendMarketplaceRequest(std::move(request), guid)) return true;
  // The next user's may have taken its place.
  std::erase_if(mAccessor->mLauncherTokenRequests, [&](const auto& waiting) { return waiting.second == guid; });
  return fail(kNotSent);
}

void VexaWebApiAccessor::OnGetMarketplaceLauncherToken(KX_webservice::MarketplaceVexaLauncherToken& request) {
  Log(kLogInfo, "OnGetMarketplaceLauncherToken") << ReplyForLog{request};
  const VExaRunningEnv env = request.mRunningEnv;
  // It may be the answer that the last meeting waited for.
  const auto waiting = mLauncherTokenRequests.find({request.mAppId, env});
  if (waiting == mLauncherTokenRequests.end() || waiting->second != request.mVexaGuid) {
    Log(kLogInfo, "OnGetMarketplaceLauncherToken")
        << "appId=" << request.mAppId << ", guid:" << request.mVexaGuid << "LauncherToken can not find";
    return;
  }
  mLauncherTokenRequests.erase(waiting);
  VexaAppTokenInfo token;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseMarketPlaceLauncherToken", request.mResponseBody, root)) {
    if (Text text; Read(root, "launcher_app_token", text)) VexaUtil::DecodeAppToken(text, token);
    if (int32_t seconds; Read(root, "expire_time", seconds))
      token.expiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(seconds);
  }
  if (request.mUserSerial != VexaInterfaceImpl::UserSerial()) return;  // the client has decoded the token

  constexpr int32_t kOtherTokenExpired = 40103, kRoomSystemTokenExpired = 40104;
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  if (request.mWebErrorCode == kRoomSystemTokenExpired) web->OnProductTokenExpired(kRoomSystemToken);
  if (request.mWebErrorCode == kOtherTokenExpired) web->OnProductTokenExpired(kOtherToken);

  if (request.BringsFormerToken()) return RenewForPendingRequests(request.mAppId, env);
  const bool renewed = IsAppTokenValid(token);
  if (renewed) {
    Cache()->SetCachedVexaToken(request.mAppId, token, env);
    ResendPendingRequests(request.mAppId, env);
  } else {
    Log(kLogFailure, "OnGetMarketplaceLauncherToken") << ", req failed";
    if (request.mSuccess)
      Log(kLogFailure, "Refused") << ", the launcher's token is missing, unreadable or ends within three minutes";
    FailPendingRequests(request.mAppId, request.mTrackingId, request.mHttpRetCode, request.mClientErrorCode, env);
  }
  Core()->ResetTokenRefreshRetry(request.mAppId, renewed, env);
}

}  // namespace quol_apps
