// Work that the rest of the module hands to the worker loop, and what belongs to it.
#include "platform/FileName.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr uint32_t kMainMeeting = 1;
constexpr uint32_t kLabAppNeverReportedOn = 24;

}  // namespace

void VexaInterfaceImpl::PumpMsg_OnLeavedGreenRoomForLvsx() {
  PostTask([this] {
    VexaServiceHelperConf* meeting = GetMeetingHelper();
    if (meeting && mConfAppDelegate && mConfAppDelegate->GetConfInstType() == kMainMeeting)
      meeting->OnLeavedGreenRoomForLvsx();
  });
}

void VexaInterfaceImpl::PumpMsg_OnJoinLeaveGreenRoomOrNewBoForLvsx() {
  PostTask([] {
    if (VexaServiceHelperConf* meeting = GetMeetingHelper()) meeting->Streams().RunDeferredLvsxResults();
  });
}

void VexaInterfaceImpl::PumpMsg_OnCameraSelectChangeInConf() {
  PostTask([] {
    VexaServiceHelperConf* meeting = GetMeetingHelper();
    if (meeting && IsApiListedByAnyRunningApp("onVideoSettingsChange"))
      TriggerJsEventByEnv("onVideoSettingsChange", meeting->ComposeCameraListJson(), kMeetingEnv);
  });
}

void VexaInterfaceImpl::PumpMsg_OnCameraSelectChangeInPt() {
  PostTask([] {
    if (VexaServiceHelperConf* meeting = GetMeetingHelper())
      SendToPt(ProcessMessage::VideoSettingsChanged, meeting->ComposeCameraListJson());
  });
}

void VexaInterfaceImpl::PumpMsg_HandlePendingSpotlightReq() {
  PostTask([this] {
    if (mParts.jsSdkHandler) mParts.jsSdkHandler->MeetingHandler().HandlePendingSpotlightReq();
  });
}

void VexaInterfaceImpl::PumpMsgJoinMeetingAndOpenApp(const VexaJoinNewMeetingInfo& info) {
  PostTask([=, this] {
    const bool joins = mParts.jsSdkHandler && RequestJoinMeetingFromPt(info.joinURL, info.appId);
    if (info.runningEnv != kMainClientEnv || !mPendingCalls.Find(info.reqId)) return;
    int32_t code = JsError::BadJoinUrl;
    if (joins) code = info.jsError == JsError::NewHostIgnored ? JsError::NewHostIgnored : JsError::Ok;
    DeliverJsSdkCallResult(info.reqId, code);
  });
}

void VexaInterfaceImpl::PumpMsg_NavigateLauncherUrl(const Text& webviewId, const Text& url) {
  PostTask([=] {
    const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
    if (!instance) return;
    Log(kLogInfo, "OnAsyncNavigateLauncherUrl") << ", url:" << LengthForLog(url);
    if (!url.IsEmpty()) instance->LoadLauncherUrl(url);
  });
}

void VexaInterfaceImpl::PumpMsg_InstallApp(const VexaAuthInfo& info) {
  PostTask([=] { VexaInterfaceImplV2::GetInstance().OnRequestInstallApp(info); });
}

void VexaInterfaceImpl::PumpMsg_RefreshAppAfterAuthDone(const Text& appId, const Text& webviewId, const Text& url) {
  PostTask([=] {
    const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
    const AppOpen* open = instance ? instance->FindOpenOf(appId) : nullptr;
    if (!open) return;  // another app has the web view by now
    OpenAppParam param = open->param;
    const bool hasHome = instance->Context().appId == appId && !instance->Context().homeUrl.IsEmpty();
    param.openPurpose = hasHome ? kOpenToRefresh : kOpenAfterAuthorization;
    if (!hasHome) {
      param.targetURL = url;  // a page named it: it is no address for the access key of the client's own apps
      param.extras.erase(static_cast<int32_t>(OpenExtra::IsInternalApp));
    }
    instance->RequestContext(param, hasHome ? std::optional<int32_t>(kRefreshContext) : std::nullopt);
  });
}

void VexaInterfaceImpl::PumpMsg_DelThumbnailPath(const Text& path) {
  PostTask([=] {
    if (Kor::CFileName(path).IsExists()) RemoveFile(path);
  });
}

void VexaInterfaceImpl::PumpMsg_NotifyOnGetVexaHead(const std::set<Text>& requestIds, const VexaHead& head) {
  PostTask([=, this] { NotifyOnGetVexaHead(requestIds, head); });
}

void VexaInterfaceImpl::NotifyOnGetVexaHead(const std::set<Text>& requestIds, const VexaHead& head) {
  if (!mDataCache) return;
  std::vector<VExaRunningEnv> envs;
  for (const auto& [env, helper] : mDataCache->mServiceHelpers) envs.push_back(env);
  for (const VExaRunningEnv env : envs) {
    for (const Text& requestId : requestIds) {
      auto helper = mDataCache->mServiceHelpers.find(env);  // it may have gone while the host was told
      if (helper != mDataCache->mServiceHelpers.end() && helper->second) helper->second->OnGetVexaHead(requestId, head);
    }
  }
}

bool VexaInterfaceImpl::SendJsOpenUrlRequest(const Text& requestId, const J2CAPIInfo& call, const JsOpenUrlInfo& info,
                                             const Text& webRequestId) {
  if (!mWebServiceFacade) return false;
  AddPendingWebRequest(webRequestId, requestId, call);
  if (mWebServiceFacade->GetAccessor()->JsOpenUrlRequest(info, webRequestId)) return true;
  mPendingWebRequests.erase(webRequestId);
  return false;
}

bool VexaInterfaceImpl::RequestLaunchCollaborateOrPushApp(const Text& appId, int kind, int collaborateKind,
                                                          const Text& action, const Text& requestId) {
  const auto launch = [=, this](const Text& token, uint32_t) {
    LaunchCollaborateOrPushApp(token, requestId, appId, kind, collaborateKind, action);
  };
  if (GetMyMeetingUserToken(kMeetingEnv, TokenPurposeOfLaunch(kind), launch)) return true;
  LaunchCollaborateOrPushApp({}, {}, appId, kind, collaborateKind, action);  // tells the client why
  return false;
}

Text VexaInterfaceImpl::OnJsCallMeetingToken(const Text& requestId, const Text& token) {
  J2CAPIInfo call;
  if (!mParts.jsSdkHandler || !mDataCache || !GetPendingJsCall(requestId, call)) return {};
  if (call.funcName == "qxGetVexaRequestInfo")
    return mDataCache->ComposeLauncherInfoJson(call.runningEnv, token, call.webviewId);
  if (call.funcName != "qxGetUserInfoMeetingToken") return {};
  Json::Value result;
  result["token"] = ToJson(token);
  return VexaUtil::JsonToString(result);
}

Text GetLabAppIdByIndex(QuolAppDataCache* dataCache, VExaRunningEnv env, uint32_t index, uint32_t& enabled) {
  enabled = 0;
  VexaLabAppInfo app;
  if (!dataCache || !dataCache->GetLabAppByIndex(static_cast<int32_t>(index), IsMeetingEnv(env), app)) return {};
  if (index != kLabAppNeverReportedOn) enabled = app.enable;
  return app.appId;
}

}  // namespace quol_apps
