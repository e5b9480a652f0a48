// Events for pages: who hears of them, and whether they may.
#include <utility>

#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/ConstantTables.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaSink.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr const char* kAppBridgeEvent = "qxOnAppBridgeEvent";  // frequent, so it is not logged
constexpr const char* kMeetingChatSessionInfo = "qxOnMeetingChatSessionInfo";

// Sends the event to the client's other process, which hands it to its own apps and no further.
void RelayEvent(QuolAppDataCache* dataCache, const Text& eventName, const Text& eventData) {
  const bool isMainClient = Kor::GetProcessType() == Kor::kMainClientProcess;
  VexaServiceHelper* helper =
      dataCache ? dataCache->GetServiceHelperByEnv(isMainClient ? kMainClientEnv : kMeetingEnv) : nullptr;
  if (!helper) return;
  Json::Value event;
  event["eventName"] = ToJson(eventName);
  event["eventData"] = ToJson(eventData);
  if (helper->GetVExaRunningEnv() == kMainClientEnv) {
    SendToConf(ProcessMessage::TriggerJsEvent, event);
  } else if (Kor::GetProcessType() != Kor::kNoRelayProcess) {
    SendToPt(ProcessMessage::TriggerJsEvent, event);
  }
}

// Is the launcher's page the one that shows in this web view?
bool ShowsLauncher(QuolAppDataCache* dataCache, const Text& webviewId, VExaRunningEnv env, const Text& eventName) {
  if (eventName == kMeetingChatSessionInfo) {
    const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
    return instance && instance->LauncherParam().purpose == kLauncherMeetingChat;
  }
  if (env > kMeetingEnv) return true;
  std::vector<VexaAppInstanceInfo> instances;
  dataCache->GetServiceUISink(env).Call(&IVexaServiceUISink::GetAppInstanceList, instances);
  VexaServiceHelper* helper = dataCache->GetServiceHelperByEnv(env);
  for (const VexaAppInstanceInfo& instance : instances)
    if (instance.webviewId == webviewId) return helper && helper->IsLauncherApp(instance.appId);
  return false;
}

}  // namespace

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEvent(const Text&, const Text& eventName, const Text& eventData,
                                                 VExaRunningEnv env) {
  PostTask([=, this] { HandleTriggerJsEvent(eventName, eventData, env); });
}

void VexaInterfaceImpl::HandleTriggerJsEvent(const Text& eventName, const Text& eventData, VExaRunningEnv env) {
  Log(kLogInfo, "HandleTriggerJsEvent") << ", eventName:" << eventName << ", runningEnv:" << env;
  std::vector<VexaAppInstanceInfo> targets;
  GetJsEventTargets(eventName, env, targets);
  const bool isBasic = IsBasicJsApi(eventName);
  for (const VexaAppInstanceInfo& target : targets) {
    if (isBasic || !VexaInterfaceImplV2::GetInstance().IsAppOfPurpose24(target.webviewId))
      TriggerJsEventToAnApp(target, eventName, eventData);
  }
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEventByWebviewId(const Text& webviewId, const Text&, const Text& eventName,
                                                            const Text& eventData) {
  PostTask([=, this] { TriggerJsEventByWebviewId(webviewId, eventName, eventData); });
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEventBroadcast(const Text&, const Text& eventName, const Text& eventData,
                                                          int relay) {
  PostTask([=, this] {
    if (relay) RelayEvent(mDataCache, eventName, eventData);
    for (const VexaAppInstanceInfo& target : mRunningApps.Select(eventName, [](const auto&) { return true; }))
      TriggerJsEventToAnApp(target, eventName, eventData);
  });
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEventToLauncherApp(const Text&, const Text& eventName, const Text& eventData,
                                                              VExaRunningEnv env) {
  PostTask([=, this] { TriggerJsEventToLauncherApp(eventName, eventData, env); });
}

void VexaInterfaceImpl::TriggerJsEventToLauncherApp(const Text& eventName, const Text& eventData, VExaRunningEnv env) {
  if (!mDataCache) return;
  std::vector<VexaAppInstanceInfo> apps;
  for (const auto& [key, record] : mRunningApps.Records())
    if (key.runningEnv == env) apps.push_back(RunningApps::TargetOf(key, record));
  for (const VexaAppInstanceInfo& app : apps) {
    if (!IsLauncherAppOfEnv(mDataCache, app.appId, env) || !ShowsLauncher(mDataCache, app.webviewId, env, eventName))
      continue;
    TriggerJsEventToAnApp(app, eventName, eventData);
    return;
  }
  mDataCache->SavePendingJsEvent(mDataCache->GetLauncherAppId(env), env, eventName, eventData);
}

int VexaInterfaceImpl::TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData) {
  const auto targets = mRunningApps.Select(eventName, [&](const auto& key) { return key.webviewId == webviewId; });
  if (targets.empty()) return 0;
  TriggerJsEventToAnApp(targets.front(), eventName, eventData);
  return 1;
}

void VexaInterfaceImpl::TriggerJsEventToPage(const PageRef& page, const Text& eventName, const Text& eventData) {
  const auto targets = mRunningApps.Select(
      eventName, [&](const auto& key) { return key.webviewId == page.webviewId && key.appId == page.appId; });
  if (targets.empty() || IsGone(page)) {
    Log(kLogInfo, "TriggerJsEventToPage") << ", gone or not listening, appId:" << page.appId << ", eventName:" << eventName;
    return;
  }
  TriggerJsEventToAnApp(targets.front(), eventName, eventData);
}

void VexaInterfaceImpl::TriggerJsEventByAppId(const Text& appId, const Text& eventName, const Text& eventData) {
  for (const VexaAppInstanceInfo& target :
       mRunningApps.Select(eventName, [&](const auto& key) { return key.appId == appId; }))
    TriggerJsEventToAnApp(target, eventName, eventData);
}

void VexaInterfaceImpl::GetJsEventTargets(const Text& eventName, VExaRunningEnv env,
                                          std::vector<VexaAppInstanceInfo>& targets) const {
  const bool meetingSide = IsMeetingEnv(env);
  targets = mRunningApps.Select(eventName, [&](const VexaRunningAppKey& key) {
    return key.appId.IsEmpty() || IsMeetingEnv(key.runningEnv) == meetingSide;  // an empty id is a page that is no app
  });
  if (meetingSide) return;
  // Outside meetings each environment has a launcher of its own. The test may ask the host, so it runs on the copy.
  std::erase_if(targets, [&](const VexaAppInstanceInfo& target) {
    return !target.appId.IsEmpty() && target.runningEnv != env &&
           IsLauncherAppOfEnv(mDataCache, target.appId, target.runningEnv);
  });
}

void VexaInterfaceImpl::GetMeetingAppTargets(std::vector<VexaAppInstanceInfo>& targets) const {
  for (const auto& [key, record] : mRunningApps.Records())
    if (key.runningEnv == kMeetingEnv) targets.push_back(RunningApps::TargetOf(key, record));
}

int VexaInterfaceImpl::TriggerJsEventToAnApp(const VexaAppInstanceInfo& target, const Text& eventName,
                                             const Text& eventData) {
  Log(kLogInfo, "TriggerJsEventToAnApp") << ", eventName:" << eventName << ", appId:" << target.appId
                                         << ", runningEnv:" << target.runningEnv << ", webviewId:" << target.webviewId;
  if (eventName.IsEmpty() || target.webviewId.IsEmpty() || target.currentUrl.IsEmpty()) {
    Log(kLogFailure, "TriggerJsEventToAnApp", MemoryLabel{"2D5xEY7hu9R"}) << "parameter is empty";
    return 0;
  }

  // The checks may look at the app's instance in the main client; the event goes to the target all the same.
  const CheckScope scope = ScopeOf(target.appId, target.runningEnv, target.webviewId);
  auto record = std::make_shared<J2CAPIInfo>();
  J2CAPIInfo& event = *record;
  event.appId = target.appId;
  event.curUrl = target.currentUrl;
  event.webviewId = target.webviewId;
  event.runningEnv = target.runningEnv;
  event.eventName = eventName;
  event.eventData = eventData;
  event.isAppConnectedAfterMeeting = scope.connected;
  if (target.appId.IsEmpty()) {
    ComposeJsEventMessageJson(event);
    return 1;
  }
  const auto send = [&](const char* why) {
    Log(kLogInfo, "TriggerJsEventToAnApp") << why << target.appId << ", Name:" << eventName;
    ComposeJsEventMessageJson(event);
    return 1;
  };

  Text token;
  if (!mBoReady && mDataCache && IsConfInBreakoutRoom() && !mDataCache->GetCachedVexaToken(target.appId, scope.env, token)) {
    Log(kLogFailure, "TriggerJsEventToAnApp")
        << "trigger js event : appId: " << target.appId << eventName << kMasked << ", tuned running env:" << scope.env
        << ", original running env:" << target.runningEnv << "BO is not ready";
    return 0;
  }
  const Text& name = ConfiguredNameOf(eventName);
  if (CheckApiPermission(target.appId, scope.webviewId, scope.env, name) != JsError::Ok) {
    Log(kLogInfo, "TriggerJsEventToAnApp", MemoryLabel{"2D5xEY7hu9S"})
        << "Js event unsupport, appId: " << target.appId << ", Name:" << name;
    return 0;
  }
  event.pageSerial = mLivePages.SerialOf(target.appId, target.webviewId);
  switch (CheckJsCallVerifyCache(target.appId, scope.webviewId, scope.env, name)) {
    case kRunNow:
      return send("Js event execute local, appId: ");
    case kThrottled:
      Log(kLogInfo, "TriggerJsEventToAnApp") << "Js event execute Throttle, appId: " << target.appId << ", Name:" << name;
      return 0;
    case kVerify:
      break;
  }

  Text hybridAppId = target.appId;
  const HybridAnswer hybrid = HandleHybridAppJsSdkCall(target.webviewId, eventName, hybridAppId);
  if (hybrid == HybridAnswer::Allowed) return send("event allowed, appId:");
  int32_t kind = 0;
  if (hybrid == HybridAnswer::NotHybrid && !IsJsCallVerifyNeeded(event, true, kind) && kind == VexaJsApiEntry::kUsable)
    return send("No need verify, appId:");
  // A local app is never checked over the web.
  if (hybrid == HybridAnswer::Refused || (mDataCache && mDataCache->IsLocalResourceApp(target.appId, target.webviewId))) {
    Log(kLogInfo, "TriggerJsEventToAnApp") << "not configured in Metadata, appid:" << target.appId << ", Name:" << eventName;
    return 0;
  }

  const Text requestId = Kor::KorGUID().ToText();
  mPendingCalls.emplace(requestId, record);
  if (const int32_t code = VerifyWithMarketplace(event, scope, name, requestId); code != JsError::Ok) {
    Log(kLogInfo, "TriggerJsEventToAnApp") << "given up, appId: " << target.appId << ", Name:" << name << ", code:" << code;
    mPendingCalls.erase(requestId);
    return 1;
  }
  Log(kLogInfo, "TriggerJsEventToAnApp") << "Js event verify begin, appId: " << target.appId << ", Name:" << name
                                         << ", reqId: " << requestId;
  return 1;
}

void VexaInterfaceImpl::ComposeJsEventMessageJson(const J2CAPIInfo& event) {
  if (IsGone(event.Page())) {
    Log(kLogInfo, "ComposeJsEventMessageJson") << "its page is gone, eventName: " << event.eventName;
    return;
  }
  if (event.eventName != kAppBridgeEvent) Log(kLogInfo, "ComposeJsEventMessageJson") << "eventName: " << event.eventName;
  Text message;
  Json::Value root;
  Json::Value& data = root["data"];
  if (!event.eventName.IsEmpty()) {
    if (event.eventData.IsEmpty() || VexaUtil::ParseJsonData(event.eventData, data, false)) {
      if (data.isObject() && !data.isMember("timestamp") && event.callTime != 0)
        data["timestamp"] = Json::Int64(event.callTime / 1000000);
      root["type"] = kEvent;
      root["name"] = ToJson(event.eventName);
      message = VexaUtil::JsonToString(root);
    } else {
      Log(kLogFailure, "ComposeJsEventMessageJson") << "fail to parse json data";
    }
  }
  if (mUISink) mUISink->OnPostJsEventToApp(event.appId, event.webviewId, event.curUrl, message);
}

void VexaInterfaceImpl::NotifyChatAppStatusChange(const Text& appId, const Text& action) {
  if (mUISink) mUISink->OnChatAppStatusChange({appId, action == "refreshChatModal" ? 1 : 0});
}

Text GetCurrentUserIdFromPt() {
  IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate();
  return mainClient ? mainClient->GetCurrentUserId() : Text();
}

}  // namespace quol_apps
