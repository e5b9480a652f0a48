// The contexts with which apps open, and the tokens of apps and launchers.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/launcher/QuolAppDataCache.h"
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
      << ", appId:" << request.appId_ << ", isTransferToQhMeeting:" << request.isInRoomMeeting_
      << ", openPurpose:" << request.openPurpose_ << ", respData:" << kMasked;
  Json::Value base;
  base["appId"] = ToJson(request.appId_);
  base["marketplaceErrorCode"] = request.webErrorCode_;
  base["isDisabled"] = request.appStatusError_ != 0;
  base["openPurpose"] = static_cast<int32_t>(request.openPurpose_);
  base["type"] = ToJson(request.type_);
  base["invitationUUID"] = ToJson(request.invitationUUID_);
  base["reqResult"] = request.success_ != 0;
  base["trackingId"] = ToJson(request.trackingId_);
  base["httpRetCode"] = request.httpRetCode_;
  base["curlError"] = request.clientErrorCode_;
  base["runningEnv"] = static_cast<int32_t>(request.isInRoomMeeting_ ? kMeetingEnv : kMainClientEnv);
  Json::Value reply;
  reply["responseBody"] = ToJson(request.responseBody_);
  reply["baseInfo"] = base;
  const Text text = VexaUtil::JsonToString(reply);

  if (request.runningEnv_ == kMeetingEnv) {
    Json::Value message;
    message["respData"] = ToJson(text);
    message["purpose"] = static_cast<int32_t>(request.openPurpose_);
    message["appId"] = ToJson(request.appId_);
    SendToPt(ProcessMessage::TransferredAppContext, message);
  } else if (IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate()) {
    if (int32_t(request.openPurpose_) == kOpenToRefreshToken)
      mainClient->OnTransferredAppContextForApp(request.appId_, text);
    else
      mainClient->OnTransferredAppContext(text);
  }
}

// The install page is told who sends the user there.
void AddSnsNumber(Text& installUrl, VExaRunningEnv env) {
  int32_t sns = kUnknownUserState;
  if (env == kMeetingEnv) {
    if (IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate()) sns = meeting->GetMyUserStateCode();
  } else if (IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate()) {
    sns = mainClient->GetPtAppStatusCode();
  }
  installUrl += (installUrl.Str().find('?') == std::string::npos ? "?sns=" : "&sns=") + std::to_string(sns);
}

}  // namespace

bool QuolAppWebService::GetOpenAppContext(const GetAppContextParam& param, const Text& guid) {
  const VExaRunningEnv env = param.runningEnv;
  Log(kLogInfo, "GetOpenAppContext", MemoryLabel{"2CD4VGYchRW"})
      << ", start: appId=" << param.appId << ", launcherContext=" << kMasked;

  int32_t error = kNoMeetingToken;
  if (param.meetingToken.IsEmpty() && IsMeetingEnv(env)) {
    Log(kLogFailure, "GetOpenAppContext", MemoryLabel{"2D5xEY7hu9a"}) << "meeting token is empty, appId:" << param.appId;
    const bool isRefresh = int32_t(param.openPurpose) == kOpenToRefreshToken;
    VexaServiceHelper::OnGetMeetingTokenFail(param.appId, env, isRefresh ? kTokenForRefresh : kTokenForOpen);
  } else {
    auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetAppContext>(param.appId, env, kTokenOfLauncher);
    request->context_ = param.context;
    request->hostAppText_ = param.hostAppText;
    request->idSet_ = accessor_->GetIdSet();
    request->type_ = param.type;
    request->meetingNumber_ = param.meetingNumber;
    request->targetURL_ = param.targetURL;
    request->openPurpose_ = param.openPurpose;
    request->invitationUUID_ = param.invitationUUID;
    request->meetingToken_ = param.meetingToken;
    request->tokenRequestId_ = param.tokenRequestId;
    request->launchTrackingId_ = param.launchTrackingId;
    request->themeMode_ = param.themeMode;
    request->sessionId_ = param.chatContext.session_id;
    request->messageId_ = param.chatContext.message_id;
    request->threadId_ = param.chatContext.thread_id;
    request->openSrc_ = param.chatContext.of;
    request->actionId_ = param.chatContext.action_id;
    request->triggerId_ = param.chatContext.trigger_id;
    request->chatText7_ = param.chatContext.passThroughText7;
    request->chatText8_ = param.chatContext.passThroughText8;
    request->isTransferredApp_ = param.isTransferredApp;
    if (param.isTransferredApp) {
      request->roomUserId_ = param.qhAccessInfo.userId;
      request->roomHeaders_ = param.qhAccessInfo.headers;
      request->isInRoomMeeting_ = param.qhAccessInfo.isInMeeting;
    }
    request->passThroughText1_ = param.passThroughText1;
    request->smsSessionInfo_ = param.chatContext.phone_sms_extension;
    request->launchSourceWord_ = param.launchSourceWord;
    request->refText_ = param.passThroughText2;
    request->passThroughText3_ = param.passThroughText3;
    request->unfurlingExt_ = param.unfurlingExt;
    request->routingUrl_ = param.routingUrl;
    request->modalWord_ = ModalWordOf(param.unfurlingExt);
    if (!request->modalWord_.IsEmpty())
      Log(kLogInfo, "GetOpenAppContext") << ", appId:" << param.appId << ", json_modal:" << request->modalWord_;
    if (accessor_->SendMarketplaceRequest(std::move(request), guid)) return true;
    error = kNotSent;
  }
  Log(kLogFailure, "GetOpenAppContext", MemoryLabel{"2D5xEY7hu9b"}) << "appId:" << param.appId;
  accessor_->FailPendingRequests(param.appId, {}, kNoHttpCode, error, env);
  return false;
}

void VexaWebApiAccessor::OnGetOpenAppContext(KX_webservice::MarketplaceVexaGetAppContext& request) {
  Log(kLogInfo, "OnGetOpenAppContext") << ReplyForLog{request} << ", openPurpose:" << request.openPurpose_;
  if (request.isTransferredApp_) {
    Log(kLogInfo, "OnGetOpenAppContext") << ", isTransferToQhMeeting:" << request.isInRoomMeeting_;
    return OnGetTransferredAppContextDone(request);
  }

  const VExaRunningEnv env = request.runningEnv_;
  const int32_t purpose = request.openPurpose_;
  VexaAppListItem item;
  item.appId = request.appId_;
  VexaContext context = NewContext(request);
  context.openPurpose = purpose;
  context.type = request.type_;
  context.invitationUUID = request.invitationUUID_;
  context.hostAppText = request.hostAppText_;
  context.passThroughText2 = request.refText_;
  context.marketplaceErrorMsg = request.webErrorMsg_;
  const bool parsed = request.success_ && ParseAppContext(env, request.responseBody_, request.appId_, item, context);
  if (!parsed && purpose == kOpenLobby) {
    context.trackingId = request.trackingId_;
    context.httpRetCode = request.httpRetCode_;
  }
  Log(kLogInfo, "OnGetOpenAppContext", MemoryLabel{"2D5xEY7hu9c"})
      << "appId:" << request.appId_ << ", guid:" << request.vexaGuid_ << ",reqId:" << request.requestId_
      << ",trakingId:" << request.trackingId_ << ", purpose:" << purpose << ",result:" << parsed
      << ",errorCode:" << context.errorCode << ", retCode:" << request.httpRetCode_
      << ",homeUrl:" << context.homeUrl.IsEmpty() << ",installUrl:" << context.installUrl.IsEmpty()
      << ",launchMode:" << context.launchMode;

  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  const Text& openKey = request.tokenRequestId_.IsEmpty() ? request.vexaGuid_ : request.tokenRequestId_;
  const bool disabled = !request.success_ && request.appStatusError_;
  if (purpose == kOpenToRefreshToken) {
    if (request.success_) {
      ResendPendingRequests(request.appId_, env);
    } else {
      Log(kLogFailure, "OnGetOpenAppContext", MemoryLabel{"2D5xEY7hu9d"})
          << "httpRetCode:" << request.httpRetCode_ << ", appId:" << request.appId_;
      FailPendingRequests(request.appId_, request.trackingId_, request.httpRetCode_, request.clientErrorCode_, env);
    }
  } else {
    if (purpose == kOpenAfterInstall && !context.installUrl.IsEmpty()) {
      // The launcher's page for the app leads the user to the install.
      VexaContext launcher =
          QuolAppDataCache::GetInstance()->ComposeLauncherContextWithToken(env, request.appId_, request.meetingToken_);
      context.homeUrl = launcher.homeUrl;
      context.headers = std::move(launcher.headers);
      context.isAppPage = 0;
    }
    core->OnGetAppContextDone(openKey, env, context, disabled, request.meetingToken_);
  }

  if (disabled && purpose != kOpenQuietly && !CheckConfOpenAppResultCode(openKey, context))
    QuolAppWebService::GetInstance()->ReportAppStatusError(request.appId_, env, request.webErrorCode_);
  core->ResetTokenRefreshRetry(request.appId_, parsed, env);
}

VexaContext VexaWebApiAccessor::NewContext(const MarketplaceRequest& request) {
  VexaContext context;
  context.appId = request.appId_;
  // The web service says -1 where the marketplace said nothing; with a reply that is no error.
  context.errorCode = request.success_ ? std::max(request.webErrorCode_, 0) : request.webErrorCode_;
  context.isDisabled = request.appStatusError_;
  return context;
}

bool VexaWebApiAccessor::ParseAppContext(VExaRunningEnv env, const Text& body, const Text& appId, VexaAppListItem& item,
                                         VexaContext& context) {
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  VexaAppTokenInfo token;
  VexaAppFeatureInfo features;
  AppContextExtras extras;
  if (!VexaApiParser::ParseAppContext(body, item, context, token, features, extras)) {
    cache->RemoveCachedVexaToken(appId, env);
    return false;
  }
  if (extras.jsConfig.fromAppContext && !appId.IsEmpty())
    cache->mRunningAppJsConfigs.insert_or_assign({appId, env, {}}, extras.jsConfig);
  cache->mAppFeatures.Set(appId, env, features);
  cache->SetShareLink(env, appId, extras.shareLink);
  if (context.openPurpose == kOpenForCollaboration) cache->mOpenPurposeCid = extras.cid;
  if (IsMeetingEnv(env)) item.launchMode = context.launchMode;

  if (!context.installUrl.IsEmpty()) {
    AddSnsNumber(context.installUrl, env);
    Log(kLogInfo, "ParseAppContext") << ", installUrl" << LengthForLog(context.installUrl);
  } else if (!context.homeUrl.IsEmpty()) {
    if (IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate(); mainClient && IsMainClientChatEnv(env))
      item.homeUrl = context.homeUrl = mainClient->ResolvePtUrl(context.homeUrl);
    web->UpdateCachedAppHead(item, env, context.openPurpose != kOpenToRefreshToken);
    cache->SetCachedVexaToken(appId, token, env);
    VexaServiceHelper* helper = cache->GetServiceHelperByEnv(env);
    if (helper && !appId.IsEmpty() && !context.launchTrackingId.IsEmpty())
      cache->mLaunchTrackingIds.Set(appId, helper->GetVExaRunningEnv(), context.launchTrackingId);
    if (env == kMainClientEnv) cache->mMainClientAppContexts[context.appId] = context;
  } else if (context.openPurpose == kOpenToRefreshToken) {
    cache->SetCachedVexaToken(appId, token, env);  // all that was asked for
  }
  web->UpdateCollaborativeApp(appId, features.startCollaborateV2, env);
  return true;
}

bool QuolAppWebService::GetMarketplaceLauncherToken(const Text& meetingToken, uint32_t isSignedInUser,
                                                    const Text& launcherContext, VExaRunningEnv env,
                                                    const Text& authFeatureOption, const Text& lobbyToken,
                                                    const Text& roomSystemToken) {
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  const Text appId = cache->GetLauncherAppId(env);
  constexpr const char* kName = "GetMarketplaceLauncherToken";
  Log(kLogInfo, kName) << "appId=" << appId;
  const auto fail = [&](int32_t error) {
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9j"}) << " fail, appId=" << appId;
    accessor_->FailPendingRequests(appId, {}, kNoHttpCode, error, env);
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
  if (accessor_->launcherTokenRequests_.contains(key)) {
    Log(kLogInfo, kName, MemoryLabel{"2D5xEY7hu9h"}) << "req existed";
    return true;
  }
  if (env == kLobbyEnv && lobbyToken.IsEmpty()) {
    IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate();
    if (mainClient && mainClient->IsLoggedIn()) return fail(kNoClientError);
    Log(kLogFailure, kName, MemoryLabel{"2D5xEY7hu9i"}) << "lobby token error";
    return fail(kNoLobbyToken);
  }

  const int32_t kinds = (IsMeetingEnv(env) ? kTokenOfMeetingUser : 0) | (lobbyToken.IsEmpty() ? 0 : kTokenOfLobby) |
                        (roomSystemToken.IsEmpty() ? 0 : kTokenOfRoomSystem);
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaLauncherToken>(appId, env, kinds);
  request->launcherContext_ = launcherContext;
  request->meetingToken_ = meetingToken;
  request->isSignedInUser_ = isSignedInUser;
  request->authFeatureOption_ = authFeatureOption;
  request->lobbyToken_ = lobbyToken;
  request->roomSystemToken_ = roomSystemToken;
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  if (IsMeetingEnv(env) && meeting && cache->IsUserMeetingTokenEnabled(env) &&
      (!cache->IsWebinarAttendee() || cache->IsAttendeeMeetingTokenAllowed(env)))
    request->userMeetingToken_ = meeting->GetUserMeetingToken();

  if (!accessor_->launcherTokenRequests_.insert(key).second) return true;  // somebody else was quicker
  if (accessor_->SendMarketplaceRequest(std::move(request), {})) return true;
  accessor_->launcherTokenRequests_.erase(key);
  return fail(kNotSent);
}

void VexaWebApiAccessor::OnGetMarketplaceLauncherToken(KX_webservice::MarketplaceVexaLauncherToken& request) {
  Log(kLogInfo, "OnGetMarketplaceLauncherToken") << ReplyForLog{request};
  const VExaRunningEnv env = request.runningEnv_;
  if (!launcherTokenRequests_.erase({request.appId_, env})) {
    Log(kLogInfo, "OnGetMarketplaceLauncherToken")
        << "appId=" << request.appId_ << ", guid:" << request.vexaGuid_ << "LauncherToken can not find";
    return;
  }
  VexaAppTokenInfo token;
  Json::Value root;
  if (request.success_ && ParseReply("ParseMarketPlaceLauncherToken", request.responseBody_, root)) {
    if (Text text; Read(root, "launcher_app_token", text)) VexaUtil::DecodeAppToken(text, token);
    if (int32_t seconds; Read(root, "expire_time", seconds))
      token.expiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(seconds);
  }

  constexpr int32_t kOtherTokenExpired = 40103, kRoomSystemTokenExpired = 40104;
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  if (request.webErrorCode_ == kRoomSystemTokenExpired) web->OnProductTokenExpired(kRoomSystemToken);
  if (request.webErrorCode_ == kOtherTokenExpired) web->OnProductTokenExpired(kOtherToken);

  const bool renewed = IsAppTokenValid(token);
  if (renewed) {
    QuolAppDataCache::GetInstance()->SetCachedVexaToken(request.appId_, token, env);
    ResendPendingRequests(request.appId_, env);
  } else {
    Log(kLogFailure, "OnGetMarketplaceLauncherToken") << ", req failed";
    FailPendingRequests(request.appId_, request.trackingId_, request.httpRetCode_, request.clientErrorCode_, env);
  }
  VexaInterfaceImpl::GetInstance()->ResetTokenRefreshRetry(request.appId_, renewed, env);
}

}  // namespace quol_apps
