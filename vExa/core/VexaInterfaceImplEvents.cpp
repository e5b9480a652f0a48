// Events for pages: who hears of them, and whether they may.
#include <optional>
#include <utility>

#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/ConstantTables.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaSink.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr const char* kAppBridgeEvent = "qxOnAppBridgeEvent";  // frequent, so it is not logged
constexpr const char* kMeetingChatSessionInfo = "qxOnMeetingChatSessionInfo";
constexpr size_t kMostAwaitedEvents = 100;  // of one web view: what the user did while its page was loading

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

// The app whose page the web view shows, or will show once it has loaded: the launcher when it has been asked for. Empty for
// one of the client's own web views.
Text AppComingTo(const Text& webviewId) {
  const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  if (!instance) return {};
  const Text launcherId = Cache()->GetLauncherAppId(instance->RunningEnv());
  return !launcherId.IsEmpty() && instance->FindOpenOf(launcherId) ? launcherId : instance->AppId();
}

}  // namespace

// One event for any number of pages: its message is written once, when the first of them is to have it.
class VexaInterfaceImpl::JsEvent {
 public:
  // Whether it was posted to the worker loop, where its turn has come. Any other event is posted once it is allowed.
  enum class Turn { kNow, kLater };

  JsEvent(const Text& name, const Text& data, Turn turn = Turn::kLater) : name(name), turn(turn), mData(data) {}
  const Text& ComposeJsEventMessageJson();  // empty when the data is no JSON

  const Text name;
  const Turn turn;

 private:
  const Text mData;
  const int64_t mSeconds = Kor::Time::Now().ToMicroseconds() / 1000000;
  std::optional<Text> mMessage;
};

const Text& VexaInterfaceImpl::JsEvent::ComposeJsEventMessageJson() {
  if (mMessage) return *mMessage;
  const ModuleLock::Release away(mData.GetLength() >= VexaUtil::kLongText);
  Json::Value root;
  Json::Value& data = root["data"];
  if (!mData.IsEmpty() && !VexaUtil::ParseJsonData(mData, data, false)) {
    Log(kLogFailure, "ComposeJsEventMessageJson") << "fail to parse json data";
    return mMessage.emplace();
  }
  if (data.isObject() && !data.isMember("timestamp")) data["timestamp"] = Json::Int64(mSeconds);
  root["type"] = kEvent;
  root["name"] = ToJson(name);
  return mMessage.emplace(VexaUtil::JsonToString(root));
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEvent(const Text&, const Text& eventName, const Text& eventData,
                                                 VExaRunningEnv env) {
  PostTask([=, this] { HandleTriggerJsEvent(eventName, eventData, env); });
}

void VexaInterfaceImpl::HandleTriggerJsEvent(const Text& eventName, const Text& eventData, VExaRunningEnv env) {
  Log(kLogInfo, "HandleTriggerJsEvent") << ", eventName:" << eventName << ", runningEnv:" << env;
  std::vector<VexaAppInstanceInfo> targets;
  GetJsEventTargets(eventName, env, targets);
  if (targets.empty()) Log(kLogInfo, "HandleTriggerJsEvent") << ", no page has it in its config, eventName:" << eventName;
  const bool isBasic = IsBasicJsApi(eventName);
  JsEvent event(eventName, eventData, JsEvent::Turn::kNow);
  for (const VexaAppInstanceInfo& target : targets)
    if (isBasic || !VexaInterfaceImplV2::GetInstance().IsAppOfPurpose24(target.webviewId)) SendJsEvent(target, event);
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEventByWebviewId(const Text& webviewId, const Text&, const Text& eventName,
                                                            const Text& eventData) {
  PostTask([=, this] {
    JsEvent event(eventName, eventData, JsEvent::Turn::kNow);
    SendJsEventIn(webviewId, event);
  });
}

void VexaInterfaceImpl::PumpMsg_OnTriggerJsEventBroadcast(const Text&, const Text& eventName, const Text& eventData,
                                                          int relay) {
  PostTask([=, this] {
    if (relay) RelayEvent(mDataCache, eventName, eventData);
    JsEvent event(eventName, eventData, JsEvent::Turn::kNow);
    for (const VexaAppInstanceInfo& target : mRunningApps.Select(eventName, [](const auto&) { return true; }))
      SendJsEvent(target, event);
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
    JsEvent event(eventName, eventData, JsEvent::Turn::kNow);
    SendJsEvent(app, event);
    return;
  }
  mDataCache->SavePendingJsEvent(mDataCache->GetLauncherAppId(env), env, eventName, eventData);
}

int VexaInterfaceImpl::TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData) {
  JsEvent event(eventName, eventData);
  return SendJsEventIn(webviewId, event);
}

// Answers 1 when a page there listens, whether or not it may have the event.
int VexaInterfaceImpl::SendJsEventIn(const Text& webviewId, JsEvent& event) {
  const auto targets = mRunningApps.Select(event.name, [&](const auto& key) { return key.webviewId == webviewId; });
  if (!targets.empty()) SendJsEvent(targets.front(), event);
  return !targets.empty();
}

void VexaInterfaceImpl::TriggerJsEventToPage(const PageRef& page, const Text& eventName, const Text& eventData) {
  const auto targets = mRunningApps.Select(
      eventName, [&](const auto& key) { return key.webviewId == page.webviewId && key.appId == page.appId; });
  const bool isAbroad = !page.url.IsEmpty() && HasMovedAbroad(page.appId, page.webviewId, page.url);
  if (!targets.empty() && !isAbroad && !IsGone(page)) {
    TriggerJsEventToAnApp(targets.front(), eventName, eventData);
    return;
  }
  Log(kLogInfo, "TriggerJsEventToPage") << ", gone, elsewhere or not listening, appId:" << page.appId
                                        << ", eventName:" << eventName;
}

void VexaInterfaceImpl::TriggerJsEventByAppId(const Text& appId, const Text& eventName, const Text& eventData) {
  JsEvent event(eventName, eventData);
  for (const VexaAppInstanceInfo& target :
       mRunningApps.Select(eventName, [&](const auto& key) { return key.appId == appId; }))
    SendJsEvent(target, event);
}

void VexaInterfaceImpl::GetJsEventTargets(const Text& eventName, VExaRunningEnv env,
                                          std::vector<VexaAppInstanceInfo>& targets) const {
  const bool meetingSide = IsMeetingEnv(env);
  targets.clear();
  std::set<Text> locals;  // web views of pages that the client itself has configured: these hear of both sides
  for (const auto& [key, record] : mRunningApps.Records()) {
    if (!IsNameInApiList(eventName, record.apiList)) continue;
    if (record.appId.IsEmpty()) locals.insert(key.webviewId);
    if (record.appId.IsEmpty() || IsMeetingEnv(key.runningEnv) == meetingSide)
      targets.push_back(RunningApps::TargetOf(key, record));
  }
  if (meetingSide) return;
  // Outside meetings each environment has a launcher of its own. The test may ask the host, so it runs on the copy.
  std::erase_if(targets, [&](const VexaAppInstanceInfo& target) {
    return !locals.contains(target.webviewId) && target.runningEnv != env &&
           IsLauncherAppOfEnv(mDataCache, target.appId, target.runningEnv);
  });
}

void VexaInterfaceImpl::GetMeetingAppTargets(std::vector<VexaAppInstanceInfo>& targets) const {
  for (const auto& [key, record] : mRunningApps.Records())
    if (key.runningEnv == kMeetingEnv) targets.push_back(RunningApps::TargetOf(key, record));
}

int VexaInterfaceImpl::TriggerJsEventToAnApp(const VexaAppInstanceInfo& target, const Text& eventName,
                                             const Text& eventData) {
  JsEvent event(eventName, eventData);
  return SendJsEvent(target, event);
}

int VexaInterfaceImpl::SendJsEvent(const VexaAppInstanceInfo& target, JsEvent& event) {
  Log(kLogInfo, "TriggerJsEventToAnApp") << ", eventName:" << event.name << ", appId:" << target.appId
                                         << ", runningEnv:" << target.runningEnv << ", webviewId:" << target.webviewId;
  if (event.name.IsEmpty() || target.webviewId.IsEmpty() || target.currentUrl.IsEmpty()) {
    Log(kLogFailure, "TriggerJsEventToAnApp", MemoryLabel{"2D5xEY7hu9R"}) << "parameter is empty";
    return 0;
  }

  // The checks may look at the app's instance in the main client; the event goes to the target all the same.
  const CheckScope scope = ScopeOf(target.appId, target.runningEnv, target.webviewId);
  auto record = std::make_shared<J2CAPIInfo>();
  record->appId = target.appId;
  record->webviewId = target.webviewId;
  record->runningEnv = target.runningEnv;
  record->eventName = event.name;
  record->isAppConnectedAfterMeeting = scope.connected;
  record->pageSerial = mLivePages.SerialOf(target.appId, target.webviewId);
  // An app's page may stand elsewhere by now than where it has configured itself. An app in a frame of the client's own page
  // stands where that one does not.
  const VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  const Text url = GetTolvaWebViewById(target.webviewId).Call(&ITolvaWebView::GetUrl);
  if (facade.HasClientsPageLeft(target.webviewId, url.IsEmpty() ? target.currentUrl : url)) return 0;
  record->curUrl = url.IsEmpty() || facade.ShowsClientsOwnPage(target.webviewId) ? target.currentUrl : url;

  const JsApiControl::Answer answer = JudgeJsEvent(*record, scope);
  if (answer == JsApiControl::Answer::Refused) return 0;
  record->eventData = event.ComposeJsEventMessageJson();
  if (answer == JsApiControl::Answer::AskAgain) return SendJsEventOnceAllowed(record, scope);
  if (event.turn == JsEvent::Turn::kNow) {
    PostJsEvent(*record);
  } else {
    PostTask([this, record] { PostJsEvent(*record); });
  }
  return 1;
}

JsApiControl::Answer VexaInterfaceImpl::JudgeJsEvent(J2CAPIInfo& event, const CheckScope& scope) {
  using enum JsApiControl::Answer;
  const auto decide = [&](JsApiControl::Answer answer, const char* why) {
    Log(kLogInfo, "TriggerJsEventToAnApp") << why << event.appId << ", Name:" << event.eventName;
    return answer;
  };
  if (event.appId.IsEmpty()) return decide(Allowed, "Js event to a page that is no app, appId: ");

  Text token;
  if (!mBoReady && mDataCache && IsConfInBreakoutRoom() && !mDataCache->GetCachedVexaToken(event.appId, scope.env, token)) {
    Log(kLogFailure, "TriggerJsEventToAnApp")
        << "trigger js event : appId: " << event.appId << event.eventName << kMasked << ", tuned running env:" << scope.env
        << ", original running env:" << event.runningEnv << "BO is not ready";
    return Refused;
  }
  const Text& name = ConfiguredNameOf(event.eventName);
  if (CheckApiPermission(event.appId, scope.webviewId, scope.env, name) != JsError::Ok) {
    Log(kLogInfo, "TriggerJsEventToAnApp", MemoryLabel{"2D5xEY7hu9S"})
        << "Js event unsupport, appId: " << event.appId << ", Name:" << name;
    return Refused;
  }
  const JsApiControl::Answer known = CheckJsCallVerifyCache(event.appId, scope.webviewId, scope.env, VerdictNameOf(event));
  if (known == Allowed) return decide(Allowed, "Js event execute local, appId: ");
  if (known == Refused) return decide(Refused, "Js event execute Throttle, appId: ");

  const HybridAnswer hybrid = HandleHybridAppJsSdkCall(event);
  if (hybrid == HybridAnswer::Allowed) return decide(Allowed, "event allowed, appId:");
  if (hybrid == HybridAnswer::Refused) return decide(Refused, "not configured in Metadata, appid:");
  // A name that the page can't use needs no check either.
  int32_t kind = 0;
  if (!IsJsCallVerifyNeeded(event, true, kind) && kind == VexaJsApiEntry::kUsable)
    return decide(Allowed, "No need verify, appId:");
  // A local app is never checked over the web.
  if (mDataCache && mDataCache->IsLocalResourceApp(event.appId, event.webviewId) && IsAtOwnAddress(event))
    return decide(Refused, "not configured in Metadata, appid:");
  return AskAgain;
}

// Answers 1 for an event that could not even be asked about, too.
int VexaInterfaceImpl::SendJsEventOnceAllowed(PendingCall event, const CheckScope& scope) {
  const Text& name = ConfiguredNameOf(event->eventName);
  if (!mPendingEvents.HasRoomFor(*event)) {
    Log(kLogInfo, "TriggerJsEventToAnApp")
        << "too many wait for the marketplace, dropped, appId: " << event->appId << ", Name:" << name;
    return 0;
  }
  const Text requestId = Kor::KorGUID().ToText();
  mPendingEvents.Add(requestId, event);
  const int32_t code = VerifyWithMarketplace(*event, scope, name, requestId);
  if (code != JsError::Ok) mPendingEvents.Take(requestId);
  Log(kLogInfo, "TriggerJsEventToAnApp") << (code == JsError::Ok ? "Js event verify begin, appId: " : "given up, appId: ")
                                         << event->appId << ", Name:" << name << ", reqId: " << requestId
                                         << ", code:" << code;
  return 1;
}

void VexaInterfaceImpl::PostJsEvent(const J2CAPIInfo& event) {
  if (HasMovedAbroad(event.appId, event.webviewId, event.curUrl) || IsGone(event.Page())) {
    Log(kLogInfo, "ComposeJsEventMessageJson") << "its page is gone, eventName: " << event.eventName;
    return;
  }
  if (event.eventName != kAppBridgeEvent) Log(kLogInfo, "ComposeJsEventMessageJson") << "eventName: " << event.eventName;
  if (mUISink) mUISink->OnPostJsEventToApp(event.appId, event.webviewId, event.curUrl, event.eventData);
}

// --- Events for a page that is still on its way

void VexaInterfaceImpl::TriggerJsEventOnceConfigured(const Text& webviewId, const Text& eventName, const Text& eventData) {
  // The client may lead its own page to another site, where it configures itself anew.
  const Text url = GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::GetUrl);
  const bool hasLeft = VexaInterfaceImplV2::GetInstance().HasClientsPageLeft(webviewId, url);
  if (!hasLeft && TriggerJsEventByWebviewId(webviewId, eventName, eventData)) return;
  Log(kLogInfo, "TriggerJsEventOnceConfigured") << ",marketplace webviewId is not ready.";
  AddPendingWebviewEvent(webviewId, eventName, eventData);
}

void VexaInterfaceImpl::AddPendingWebviewEvent(const Text& webviewId, const Text& eventName, const Text& eventData) {
  const Text appId = AppComingTo(webviewId);
  AwaitedPage& page = mPendingWebviewEvents[webviewId];
  page.appId = appId;
  page.events.push_back({eventName, eventData});
  if (page.events.size() > kMostAwaitedEvents) page.events.pop_front();
}

void VexaInterfaceImpl::SendAwaitedEvents(const Text& appId, const Text& webviewId) {
  const auto page = mPendingWebviewEvents.extract(webviewId);
  if (!page || (!page.mapped().appId.IsEmpty() && page.mapped().appId != appId)) return;
  for (const auto& [name, data] : page.mapped().events) TriggerJsEventByWebviewId(webviewId, name, data);
}

// A page gives way to another one, which may be the very one that is awaited.
void VexaInterfaceImpl::DropAwaitedEvents(const Text& webviewId) {
  const auto page = mPendingWebviewEvents.find(webviewId);
  if (page != mPendingWebviewEvents.end() && (page->second.appId.IsEmpty() || page->second.appId != AppComingTo(webviewId)))
    mPendingWebviewEvents.erase(page);
}

void VexaInterfaceImpl::NotifyChatAppStatusChange(const Text& appId, const Text& action) {
  if (mUISink) mUISink->OnChatAppStatusChange({appId, action == "refreshChatModal" ? 1 : 0});
}

Text GetCurrentUserIdFromPt() {
  IPtAppDelegate* mainClient = MainClient();
  return mainClient ? mainClient->GetCurrentUserId() : Text();
}

}  // namespace quol_apps
