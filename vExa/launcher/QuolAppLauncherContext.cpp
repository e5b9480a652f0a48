// The context of the launcher's own pages, and the requests that are made for the meeting once its user's token is there.
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/launcher/QuolAppLauncher.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

VexaWebApiAccessor& Accessor() { return *QuolAppWebService::GetInstance()->GetAccessor(); }

// The launcher's context with the headers of its page.
VexaContext ComposeLauncherContext(VExaRunningEnv env, const Text& meetingToken) {
  VexaContext context = Cache()->GetEnvLauncherContext(env);
  const VexaUserRecordPtr user = Cache()->GetUserRecord(env);
  context.headers = Cache()->GetLauncherHeaders(user->contextText, user->deviceNonce, env);
  if (env == kMeetingEnv && !meetingToken.IsEmpty()) context.headers["x-quol-app-meeting-token"] = meetingToken;
  return context;
}

GetMeetingTokenPurpose TokenPurposeOfAttr(uint32_t kind) {
  if (kind == 0) return kTokenForJsCall;  // of which the host hears nothing
  if (kind <= kAttrEndCollaborate) return kTokenForCollaborateAttr;
  return kind == kAttrPushed ? kTokenForPushAttr : kTokenForClosedAttr;
}

}  // namespace

bool QuolAppLauncher::RequestLauncherContext(VExaRunningEnv env, const Text& requestId, VexaContext& context) {
  context = Cache()->GetEnvLauncherContext(env);
  const auto deliver = [this, requestId](const Text& token, uint32_t) {
    DeliverLauncherContext(token, requestId, kMeetingEnv);
  };
  if (env == kMeetingEnv && GetMyMeetingUserToken(env, kTokenForLauncherContext, deliver)) return true;
  context = ComposeLauncherContext(env, {});
  return false;
}

void QuolAppLauncher::DeliverLauncherContext(const Text& token, const Text& requestId, VExaRunningEnv env) {
  Core()->PumpMsgOnGetLauncherContextDone(requestId, ComposeLauncherContext(env, token));
}

LauncherContextAnswer QuolAppLauncher::PrepareLauncherContext(VExaRunningEnv env, const Text& appId, VexaContext& context,
                                                              const Text& requestId, bool refresh) {
  const VexaUserRecordPtr user = Cache()->GetUserRecord(env);
  if (!Cache()->IsLauncherContextAvailable(env) || appId.IsEmpty() || user->launcherUrlTemplate.IsEmpty() ||
      user->contextText.IsEmpty())
    return LauncherContextAnswer::None;
  context = Cache()->GetEnvLauncherContextForApp(appId, env);
  if (!refresh) return LauncherContextAnswer::AtHand;
  return RefreshWux(env, appId, requestId, kTokenForAppDetail) || AttachLauncherToken(env, requestId, appId, context)
             ? LauncherContextAnswer::Follows
             : LauncherContextAnswer::AtHand;
}

bool QuolAppLauncher::AttachLauncherToken(VExaRunningEnv env, const Text& requestId, const Text& appId,
                                          VexaContext& context) {
  context = Cache()->GetEnvLauncherContextForApp(appId, env);
  const auto deliver = [this, appId, requestId](const Text& token, uint32_t) {
    DeliverAppDetailContext(token, appId, requestId, kMeetingEnv);
  };
  if (env == kMeetingEnv && GetMyMeetingUserToken(env, kTokenForAppDetail, deliver)) return true;
  context = Cache()->ComposeLauncherContextWithToken(env, appId, {});
  return false;
}

void QuolAppLauncher::DeliverAppDetailContext(const Text& token, const Text& appId, const Text& requestId,
                                              VExaRunningEnv env) {
  VexaContext context = Cache()->ComposeLauncherContextWithToken(env, appId, token);
  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
  if (appId.IsEmpty() || !helper) return;
  if (helper->TakePendingOpen(requestId)) context.openPurpose = kOpenByDeepLink;
  Log(kLogInfo, "OnGetVexaDetailUrl") << ", appId: " << appId << " reqId: " << requestId << "homeUrl: " << kMasked;
  HostPtr<IVexaServiceUISink>(helper->GetVexaUISink())
      .Call(&IVexaServiceUISink::OnOpenAppContextReady, appId, context, requestId);
}

bool QuolAppLauncher::RequestLauncherToken(const Text& token, VExaRunningEnv env, const Text& lobbyToken) {
  const VExaRunningEnv userEnv = IsMeetingEnv(env) ? kMeetingEnv : env;
  const bool isSignedInUser = Cache()->IsAttendeeMeetingTokenAllowed(userEnv) || !Cache()->IsMeetingGuestUser(userEnv);
  return QuolAppWebService::GetInstance()->GetMarketplaceLauncherToken(
      token, isSignedInUser, Cache()->GetUserRecord(env)->contextText, env, Cache()->GetAuthFeatureOption(userEnv),
      lobbyToken, {});
}

void QuolAppLauncher::LaunchCollaborateOrPushApp(const Text& token, const Text& requestId, const Text& appId, int type,
                                                 int flag, const Text& action) {
  Log(kLogInfo, "LaunchCollaborateOrPushApp")
      << ", appId=" << appId << ", type:" << type << ", action IsEmpty:" << action.IsEmpty();
  const int32_t openPurpose = type == kAttrPushed ? kOpenForPush : kOpenForCollaboration;
  const auto fail = [&] {
    if (!requestId.IsEmpty()) DeliverFailedOpen(requestId, appId, openPurpose, kMeetingEnv);
  };
  if (token.IsEmpty()) {
    Log(kLogFailure, "LaunchCollaborateOrPushApp") << ", meeting token failed";
    VexaServiceHelper::OnGetMeetingTokenFail(appId, kMeetingEnv, TokenPurposeOfLaunch(type));
    return fail();
  }
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaLaunchCollaborateOrPushApp>(
      appId, kMeetingEnv, kTokenOfLauncher | kTokenOfMeetingUser);
  request->mMeetingToken = token;
  request->mTokenRequestId = requestId;
  request->mLaunchType = type;
  IConfAppDelegate* meeting = Meeting();
  if (meeting && flag == 0 && IsConfInBreakoutRoom()) request->mMainMeetingUUID = meeting->GetMainMeetingUUID();
  request->mAction = action;
  request->mIdSet = Accessor().GetIdSet();
  request->mOpenData = ComposeOpenData({appId, openPurpose, kMeetingEnv, {}, action});
  if (!Accessor().SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText())) fail();
}

void QuolAppLauncher::SendMeetingAttrToServer(const Text& token, const MeetingAttrToServerStruct& attr) {
  if (token.IsEmpty())
    return VexaServiceHelper::OnGetMeetingTokenFail(attr.appId, kMeetingEnv, TokenPurposeOfAttr(attr.kind));
  const int32_t tokens = kTokenOfMeetingUser | (attr.kind == kAttrCollaborate || attr.kind == kAttrPushed ? kTokenOfApp : 0);
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaMeetingAttr>(attr.appId, kMeetingEnv, tokens);
  request->mMeetingToken = token;
  request->mAttrKind = attr.kind;
  request->mText2 = attr.uuid;
  request->mText3 = attr.entry;
  request->mText4 = attr.mainMeetingUUID;
  request->mText5 = attr.messageText;
  if (Accessor().SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText())) return;
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->HandleMeetingAttr(attr.appId, attr.entry, attr.uuid, false, -1, attr.kind);
}

void QuolAppLauncher::CheckAppInstallState(const Text& token, const Text& requestId, const Text& appId, VExaRunningEnv env) {
  // Whoever asked was told that an answer comes.
  if (!Accessor().CheckAppInstallState(token, requestId, appId, env, requestId))
    VexaWebApiAccessor::TellInstallState(env, {}, appId, requestId);
}

void QuolAppLauncher::OnJsCallMeetingTokenDone(const Text& token, const Text& requestId) {
  const Text answer = Core()->OnJsCallMeetingToken(requestId, token);
  if (!answer.IsEmpty()) DeliverJsSdkCallResult(requestId, JsError::Ok, answer);
}

bool QuolAppLauncher::GetInstallAppsMetadata(VExaRunningEnv env) {
  if (!Cache()->GetUserRecord(env)->Has(VexaUserRecord::kInstalledAppsMetadata) ||
      QuolAppWebService::GetInstance()->GetSessionIDText().IsEmpty())
    return false;
  Log(kLogInfo, "GetInstallAppsMetadata") << ", runningEnv=" << env;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetInstalledAppsMetadata>({}, env, kTokenNone);
  return Accessor().SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText());
}

}  // namespace quol_apps
