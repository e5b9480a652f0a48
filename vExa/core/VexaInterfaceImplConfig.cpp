// What follows from a page's "config", once the marketplace has judged it.
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/VexaJsConfig.h"

namespace quol_apps {
namespace {

constexpr int32_t kMostReopens = 3;  // in a row, for a status on which client and marketplace disagree
constexpr const char* kNotOnThisDevice = "low-end device do not support this api";

VexaJsApiList ApiListOf(const VerifyJsConfigInfo& request, const VexaJsConfigResult& reply,
                        const std::set<Text>& notOnThisDevice) {
  VexaJsApiList list;
  for (const Text& name : request.apiList) {
    auto refused = reply.notSupportApis.find(name);
    auto unchecked = reply.skipSdkApiCheckApis.find(name);
    VexaJsApiEntry& entry = list[name];
    if (refused != reply.notSupportApis.end()) {
      entry = refused->second;
    } else if (unchecked != reply.skipSdkApiCheckApis.end()) {
      entry = unchecked->second;
    }
    entry.name = name;
  }
  for (const Text& name : notOnThisDevice) list[name] = {VexaJsApiEntry::kNotSupported, name, 1, kNotOnThisDevice, 0};
  return list;
}

}  // namespace

void VexaInterfaceImpl::PumpMsg_OnVerifyVexaJsConfig(const Text& webRequestId, const VerifyJsConfigInfo& request,
                                                     const VexaJsConfigResult& reply) {
  PostTask([=, this] { OnVerifyJsConfig(webRequestId, request, reply, {}, JsError::ConfigDenied); });
}

void VexaInterfaceImpl::OnVerifyJsConfig(const Text& webRequestId, VerifyJsConfigInfo request,
                                         const VexaJsConfigResult& reply, const Text& message, int32_t failureCode) {
  ModuleLock::Hold hold;
  if (mClosed) return;
  // The host is asked first: no call out may lie between the test for the page and its record.
  std::set<Text> notOnThisDevice;
  if (mParts.jsSdkHandler && reply.result && !request.appId.IsEmpty())
    mParts.jsSdkHandler->GetVexaServiceUISink(request.appRunningEnv)
        .Call(&IVexaServiceUISink::GetUnsupportedJsApis, notOnThisDevice);
  if (mClosed) return;
  const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(request.webviewId);
  if (instance && instance->ShownPage()->AppId() == request.appId)  // the page may have moved meanwhile
    request.appRunningEnv = instance->ShownPage()->RunningEnv();
  const auto waiting = mPendingWebRequests.find(webRequestId);
  if (waiting != mPendingWebRequests.end() && IsGone(waiting->second.call.Page())) {
    const Text requestId = waiting->second.jsReqId;
    mPendingWebRequests.erase(waiting);
    return DeliverJsSdkCallResult(requestId, JsError::Failed);
  }
  if (waiting == mPendingWebRequests.end() || !waiting->second.isOvertaken) {
    if (waiting != mPendingWebRequests.end()) OvertakeFormerConfigs(waiting->second);
    StoreJsConfig(request, reply, notOnThisDevice);
  }

  JsSdkApiResult result(JsError::Failed, {}, {});
  if (mParts.jsSdkHandler) result = reply.result ? AcceptJsConfig(request, reply) : JsSdkApiResult(failureCode, {}, message);

  Text requestId;
  J2CAPIInfo call;
  if (TakePendingWebRequest(webRequestId, requestId, call)) DeliverJsSdkCallResult(requestId, result);
  if (result.errCode == JsError::Ok) SendAwaitedEvents(request.appId, request.webviewId);
}

// The page's last word counts, whichever answer comes last.
void VexaInterfaceImpl::OvertakeFormerConfigs(const PendingWebRequest& answered) {
  for (auto& [webRequestId, other] : mPendingWebRequests)
    if (other.number < answered.number && other.call.funcName == "config" && other.call.Page() == answered.call.Page())
      other.isOvertaken = true;
}

// From now on the record governs every call and event of the page. A refused page has none.
void VexaInterfaceImpl::StoreJsConfig(const VerifyJsConfigInfo& request, const VexaJsConfigResult& reply,
                                      const std::set<Text>& notOnThisDevice) {
  VexaRunningAppInfo app;
  if (reply.result && !request.appId.IsEmpty()) {
    app.appId = request.appId;
    app.currentUrl = request.curUrl;
    app.parsedUrl.ParseUrl(request.curUrl);
    app.width = std::max(request.width, 0);
    app.height = std::max(request.height, 0);
    app.featureOptions = static_cast<uint64_t>(reply.featureOption);
    app.apiList = ApiListOf(request, reply, notOnThisDevice);
  }
  UpdateRunningAppInfo(request.appId, request.webviewId, request.appRunningEnv, app);
  if (app.appId.IsEmpty()) return;
  const Text place = VerdictPlaceOf(request.appId, request.webviewId, request.curUrl);
  const auto keep = [&](const Text& name, const JsApiControl& verdict) {
    UpdateJsCallVerifyCache(request.appId, request.webviewId, request.appRunningEnv, name + place, verdict);
  };
  keep("config", reply.defaultControl);
  for (const auto& [name, verdict] : reply.apiControls) keep(name, verdict);
}

JsSdkApiResult VexaInterfaceImpl::AcceptJsConfig(const VerifyJsConfigInfo& request, const VexaJsConfigResult& reply) {
  TellOfConfiguredPage(request);
  JsSdkApiResult result(JsError::Ok, {}, {});
  if (mDataCache)
    result.result =
        mDataCache->ComposeRunRenderingContextJson(request.appRunningEnv, request.appId, request.webviewId, reply);
  OnAppConfiguredItself(request.appId, request.appRunningEnv, reply.status);
  return result;
}

// The app's page in the meeting may wait for this one, and the meeting's window shows what it can do.
void VexaInterfaceImpl::TellOfConfiguredPage(const VerifyJsConfigInfo& request) {
  VexaServiceHelper* helper = mDataCache ? mDataCache->GetServiceHelperByEnv(request.appRunningEnv) : nullptr;
  if (helper) helper->HandleConnectJsApi(request.appId, request.webviewId, request.curUrl);
  if (request.appRunningEnv != kMeetingEnv) return;
  HostPtr<IVexaServiceUISink> sink = mParts.jsSdkHandler->GetVexaServiceUISink(kMeetingEnv);
  if (sink.Call(&IVexaServiceUISink::QueryConfiguredApp, request, request.webviewId))
    sink.Call(&IVexaServiceUISink::OnConfiguredApp,
              VexaAppInstanceInfo{request.appId, {}, kMainClientEnv, request.webviewId, 1});
}

// The launcher hears what has waited for it. Any other app of the meeting opens again when the marketplace has changed its
// mind about it.
void VexaInterfaceImpl::OnAppConfiguredItself(const Text& appId, VExaRunningEnv env, const Text& status) {
  if (env != kMeetingEnv) {
    if (IsLauncherAppOfEnv(mDataCache, appId, env)) FlushPendingLauncherJsEvents({appId, env});
    return;
  }
  VexaServiceHelper* helper = mDataCache ? mDataCache->GetServiceHelperByEnv(env) : nullptr;
  const Text known = helper ? helper->GetAuthStatus(appId) : Text();
  if (!known.IsEmpty() && IsLauncherAppOfEnv(mDataCache, appId, env)) {
    Log(kLogInfo, "OnVerifyJsConfig") << " mode:" << known << "  authStatus:" << status;
    if (!OnLauncherAppVerifyJsConfigDone()) FlushPendingLauncherJsEvents({appId, env});
  } else if (mDataCache) {
    OpenAgainForStatus(appId, !known.IsEmpty() && known != status);
  }
}

// The launcher was refreshed because the user's context changed, and can be told so now.
bool VexaInterfaceImpl::OnLauncherAppVerifyJsConfigDone() {
  VexaServiceHelperConf* meeting = GetMeetingHelper();
  if (!meeting) return false;
  const bool isPending = meeting->TakeLauncherRefreshPending();
  Log(kLogInfo, "OnLauncherAppVerifyJsConfigDone") << " mIsPendingRefreshLauncherApp:" << isPending;
  if (!isPending) {
    mDataCache->mAuthFeatureOptionCount = 0;
    return false;
  }
  std::vector<VexaAppInstanceInfo> instances;
  HostPtr<IVexaServiceUISink>(meeting->GetVexaUISink()).Call(&IVexaServiceUISink::GetAppInstanceList, instances);
  meeting = GetMeetingHelper();
  for (const VexaAppInstanceInfo& instance : instances) {
    if (!meeting || instance.webviewId.IsEmpty() || !meeting->IsLauncherApp(instance.appId)) continue;
    meeting->NotifyLauncherAppRefreshOnMyUserContextChange(instance.appId, instance.webviewId, true);
    return true;
  }
  return false;
}

void VexaInterfaceImpl::OpenAgainForStatus(const Text& appId, bool disagrees) {
  const int32_t reopened = mDataCache->GetJsConfigVerifyRetryCount(appId);
  const bool opensAgain = disagrees && reopened < kMostReopens;
  mDataCache->SetJsConfigVerifyRetryCount(appId, opensAgain ? reopened + 1 : 0);
  if (opensAgain) ReopenApp(appId, kMeetingEnv);
}

}  // namespace quol_apps
