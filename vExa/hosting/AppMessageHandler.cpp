/*
 * Receives desktop-link actions from the app bridge and carries them out through the client, the
 * web service or handlers that the host has registered. The bridge holds one long-lived door
 * object, which passes each record to the handler that last registered. There the record's JSON is
 * parsed and the page behind it is looked up. The action's name becomes an id, which is searched
 * for first in a fixed table and then among the host's handlers. The integer that comes back goes
 * to the bridge, while details are sent separately as app bridge events.
 */
#include "vExa/hosting/AppMessageHandler.h"

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/hosting/IAppMessageHandler.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// What the app bridge knows: it may deliver an action while the core is being taken down.
class ActionDoor : public TolvaWebView::IActionHandler {
 public:
  // The hold is taken before the target is read and lasts until the action has been served.
  // Without a target the bridge gets 0.
  int32_t OnActionReceived(const AppBridgeActionRecord& action, const Text& callId) override {
    ModuleLock::Hold hold;
    return target ? target->OnActionReceived(action, callId) : 0;
  }

  AppMessageHandler* target = nullptr;
};

// Created once and never deleted, so the pointer that the bridge holds outlives every handler and
// the teardown of statics.
ActionDoor& Door() {
  static ActionDoor* door = new ActionDoor;
  return *door;
}

// The page that caused an action; empty when it was none.
struct Sender {
  Text webviewId;
  // Stays at this value when no page or record tells another environment.
  VExaRunningEnv env = kMainClientEnv;
};

// The bridge's word comes first: pages choose their ids of calls, and a call may be answered before its action arrives.
Sender FindSender(VexaInterfaceImpl& core, const Text& webviewId, const Text& jsCallId) {
  if (webviewId.IsEmpty()) {
    const J2CAPIInfo call = core.FindPendingCallOfPage(jsCallId);
    return {call.webviewId, call.runningEnv};
  }
  if (const auto app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId)) return {webviewId, app->RunningEnv()};
  for (const auto& [key, record] : core.GetRunningApps().Records())  // a web view of the client's own
    if (key.webviewId == webviewId) return {webviewId, key.runningEnv};
  return {webviewId};
}

// Lives only as long as one call of OnActionReceived, since it refers to the JSON parsed there.
struct Action {
  VexaInterfaceImpl& core;
  const Json::Value& params;
  Text callId;  // what the answering events carry
  Sender sender;

  // Drops the result of the read, so a missing key looks like an empty value. Functions that must
  // tell them apart call Read themselves.
  Text Param(const char* key) const {
    Text text;
    Read(params, key, text);
    return text;
  }
  // Takes the answer by value and adds to that copy. An empty {} will do, as a null JSON value
  // turns into an object at the first key.
  void Answer(DesktopLinkEvent event, Json::Value answer, int32_t code) const {
    answer["jsCallId"] = ToJson(callId);
    answer["returnCode"] = code;
    core.SendAppBridgeEvent(event, VexaUtil::JsonToString(answer));
  }
};

int32_t SendMessageToOtherApp(const Action& action) {
  action.core.SendAppBridgeEvent(kEvReceiveMessageFromOtherApp, VexaUtil::JsonToString(action.params));
  return 1;
}

int32_t JoinSpot(const Action& action) {
  IPtAppDelegate* client = MainClient();
  return client ? client->JoinSpot(action.Param("spotId"), action.Param("webData")) : 0;
}

int32_t JoinHuddle(const Action& action) {
  IPtAppDelegate* client = MainClient();
  return client ? client->JoinHuddleByChannel(action.Param("channelId"), action.Param("webData")) : 0;
}

// 1 says only that the sink was asked, not that a file was chosen.
int32_t OpenFileSelector(const Action& action) {
  IVexaCommonUISink* sink = action.core.GetUISink();
  if (!sink) return 0;
  sink->OpenFileSelector(action.callId, action.sender.webviewId);
  return 1;
}

int32_t RemoveSelectedFiles(const Action& action) {
  std::vector<Text> fileIds;
  Read(action.params, "fileIDs", fileIds);
  action.core.RemoveSelectedFiles({fileIds.begin(), fileIds.end()});
  return 1;
}

// With the head at hand, the event goes out and 1 is returned. If it comes later, 1 is returned
// and nothing is sent from here. Any other answer still sends the event, with whatever the head
// holds, and returns 0. The event carries no call id, only the app's id.
int32_t GetAppInfo(const Action& action) {
  QuolAppWebService* web = action.core.GetWebService();
  if (!web) return 0;
  const Text appId = action.Param("appId");
  VexaHead head;
  const auto answer = web->GetVexaHead(appId, kMainClientEnv, head, Kor::KorGUID().ToText());
  if (answer == QuolAppWebService::kHeadComesLater) return 1;  // the service helper sends the event then
  Json::Value info;
  info["appId"] = ToJson(appId);
  info["displayname"] = ToJson(head.displayName);
  info["icon"] = ToJson(head.iconDownloadPath);
  action.core.SendAppBridgeEvent(kEvOnGetAppInfo, VexaUtil::JsonToString(info));
  return answer == QuolAppWebService::kHeadAtHand;
}

int32_t DownloadAppIcon(const Action& action) {
  QuolAppWebService* web = action.core.GetWebService();
  if (!web) return 0;
  web->DownloadVexaIcon(action.Param("appId"));
  return 1;
}

// The answering event is sent on failure too, with returnCode 0, so the caller is not left
// waiting.
int32_t SetHuddleActiveAlertGroup(const Action& action) {
  IPtAppDelegate* client = MainClient();
  Text channelId;
  bool notify = false;
  const bool isRead = Read(action.params, "channelId", channelId) && Read(action.params, "notifyWhenActive", notify);
  const int32_t code = client && isRead ? client->SetHuddleActiveAlertGroup(channelId, notify) : 0;
  action.Answer(kEvSetHuddleActiveAlertGroup, {}, code);
  return code;
}

int32_t GetChannelsHuddleInfo(const Action& action) {
  IPtAppDelegate* client = MainClient();
  std::vector<Text> channelIds;
  if (!client || !Read(action.params, "channelIds", channelIds)) {
    action.Answer(kEvGetChannelsHuddleInfo, {}, 0);
    return 0;
  }
  Json::Value answer;
  // An object keyed by channel id, not a list: ids "a" and "b" give {"a": {...}, "b": {...}}. A
  // repeated id just writes its entry again, and an empty list leaves this null with returnCode 1.
  Json::Value& channels = answer["channelIds"];
  for (const Text& id : channelIds) {
    Json::Value& channel = channels[id.Str()];
    channel["notifyWhenActive"] = client->IsHuddleNotifyWhenActive(id);
    channel["showHuddleButton"] = client->IsShowHuddleButton(id) == 1;
  }
  action.Answer(kEvGetChannelsHuddleInfo, answer, 1);
  return 1;
}

// The actions that the module serves itself; the host's handlers serve the others.
constexpr struct {
  DesktopLinkAction id;
  int32_t (*serve)(const Action& action);
} kServed[] = {
    {kActSendMessageToOtherApp, SendMessageToOtherApp},
    {kActJoinSpot, JoinSpot},
    {kActOpenFileSelector, OpenFileSelector},
    {kActRemoveSelectedFiles, RemoveSelectedFiles},
    {kActJoinHuddleByChannel, JoinHuddle},
    {kActGetAppInfo, GetAppInfo},
    {kActDownloadAppIcon, DownloadAppIcon},
    {kActSetHuddleActiveAlertGroup, SetHuddleActiveAlertGroup},
    {kActGetChannelsHuddleInfo, GetChannelsHuddleInfo},
};

// An app is named by its id, or by its place among the user's lab apps: then its id is filled in.
bool ReadAppToOpen(VexaInterfaceImpl& core, VExaRunningEnv env, Json::Value& params) {
  int32_t index = -1;
  // An index wins over an id: when both are given, the appId in the parameters is overwritten
  // below.
  if (!Read(params, "appIdIndex", index)) {
    Text appId;
    return Read(params, "appId", appId) && !appId.IsEmpty();
  }
  // Starts at 0, so an app counts as enabled only if the lookup says so.
  uint32_t enabled = 0;
  const Text appId = GetLabAppIdByIndex(core.GetDataCache(), env, static_cast<uint32_t>(index), enabled);
  params["appId"] = ToJson(appId);
  return enabled && !appId.IsEmpty();
}

}  // namespace

AppMessageHandler::AppMessageHandler(VexaInterfaceImpl* core) : mCore(core) {}

AppMessageHandler::~AppMessageHandler() {
  // A handler that never registered, or whose place another has taken, must not cut off the
  // current one.
  if (Door().target != this) return;
  // Cleared before the bridge is told, so an action that still arrives in between finds no target.
  Door().target = nullptr;
  HostPtr(Kor::GetAppBridge()).Call(&IAppBridge::RegisterActionHandler, kDesktopLinkMessage, nullptr);
}

void AppMessageHandler::Register() {
  // Set first, so that the first action delivered already finds its handler.
  Door().target = this;
  HostPtr(Kor::GetAppBridge()).Call(&IAppBridge::RegisterActionHandler, kDesktopLinkMessage, &Door());
}

bool AppMessageHandler::RegisterHandler(int32_t actionId, IAppMessageHandler* handler) {
  if (mHandlers.try_emplace(actionId, handler).second) return true;
  Log(kLogFailure, "RegisterAppMessageHandler") << " functionName already exist! functionName:" << actionId;
  return false;
}

void AppMessageHandler::UnregisterHandler(IAppMessageHandler* handler) {
  // One handler may stand under several ids, so the whole map is searched by pointer.
  std::erase_if(mHandlers, [&](const auto& entry) { return entry.second.Get() == handler; });
  SinkSlot<IAppMessageHandler>::AwaitRemoved();
}

int32_t AppMessageHandler::OnActionReceived(const AppBridgeActionRecord& record, const Text& callId) {
  const auto refuse = [](const char* why) {
    Log(kLogFailure, "OnActionReceived") << why;
    return 0;
  };
  Json::Value json;
  Text name;
  if (record.kind != kDesktopLinkMessage) return refuse("wrong service type");
  if (!VexaUtil::ParseJsonData(record.json, json, true)) return refuse(" fail to parse json data");
  if (!Read(json, "action", name)) return refuse("invalid params");
  const int32_t id = DesktopLinkActionId(name);
  if (!id) return 0;

  // A missing "params" becomes a null member here, so the reference is valid either way.
  Json::Value& params = json["params"];
  Action action{*mCore, params, callId, FindSender(*mCore, record.webviewId, callId)};
  // Replaces the bridge's call id for the answers only. The sender has been looked up by then,
  // with the id that the bridge gave.
  Read(json, "jsCallId", action.callId);
  // Fills in the app's id in place, so the host's handler, which gets these parameters as text
  // below, sees it even if the page sent only an index.
  if (id == kActOpenOtherApp && params.isObject() && !ReadAppToOpen(*mCore, action.sender.env, params)) return 0;
  // The table comes first: a host's handler registered for one of these ids is not reached from
  // here.
  for (const auto& served : kServed)
    if (served.id == id) return served.serve(action);

  const auto handler = mHandlers.find(id);
  if (handler == mHandlers.end()) return 0;
  return HostPtr(handler->second)
      .Call(&IAppMessageHandler::HandleAppMessage, id, VexaUtil::JsonToString(params), action.callId,
            action.sender.webviewId);
}

}  // namespace quol_apps
