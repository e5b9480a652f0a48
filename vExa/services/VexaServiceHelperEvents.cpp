// Events for pages.
#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
void VexaServiceHelper::TriggerJsEvent(const Text& eventName, const Text& eventData) {
  TriggerJsEventByEnv(eventName, eventData, mRunningEnv);
}

void VexaServiceHelper::HandleIpcTriggerJsEvent(const Text& text) {
  Json::Value json;
  Text name, data;
  VexaUtil::ParseJsonData(text, json, true);
  // Both members are required. If one is missing, the message is logged and dropped, and no page
  // hears of it.
  if (!Read(json, "eventName", name) || !Read(json, "eventData", data)) {
    Log(kLogFailure, "HandleIpcTriggerJsEvent") << ", fail to parse json data";
    return;
  }
  Core()->PumpMsg_OnTriggerJsEventBroadcast({}, name, data, 0);  // not back again
}

// --- What an instance shows

void VexaServiceHelper::TriggerJsEventShareApp(const VexaAppInstanceInfo& instance, bool started) {
  ModuleLock::Hold hold;
  // The event data is JSON text, so the inner quotes are part of it: the page gets a JSON string
  // and not a bare word.
  TriggerJsEventToApp(instance, "shareApp", started ? "\"start\"" : "\"stop\"");
}

void VexaServiceHelper::TriggerJsEventOnAppPopout(const VexaAppInstanceInfo& instance, const VexaPopoutInfo& popout) {
  ModuleLock::Hold hold;
  Json::Value data;
  data["action"] = popout.undocked ? "undock" : "dock";
  data["height"] = popout.height;
  data["width"] = popout.width;
  // Left out unless both sizes are above zero. 800 by 600 is landscape; a square such as 400 by
  // 400 counts as portrait, since the width has to be the greater one.
  if (popout.height > 0 && popout.width > 0) data["orientation"] = popout.width > popout.height ? "landscape" : "portrait";
  TriggerJsEventToApp(instance, "onAppPopout", VexaUtil::JsonToString(data));
}

void VexaServiceHelper::TriggerJsEventOnExpandApp(const VexaAppInstanceInfo& instance, bool expanded) {
  ModuleLock::Hold hold;
  TriggerJsEventToApp(instance, "onExpandApp", ComposeMember("action", expanded ? "expand" : "collapse"));
}

// Does two things in turn: it announces the opening or closing, then brings the records in line
// with it. The second part runs even for apps that aren't announced.
void VexaServiceHelper::TriggerJsEventOpenCloseApp(const Text& appId, const Text& webviewId, bool opened) {
  ModuleLock::Hold hold;
  // The removal at the end may take away what the two references point to, so the copies are used
  // throughout.
  const Text app = appId, webview = webviewId;
  Log(kLogInfo, "TriggerJsEventOpenCloseApp") << ",appId:" << app << ",webviewId:" << webview << ",isOpen:" << opened;
  // Asked once, so that the event and the bookkeeping below go by the same answer.
  const bool isConnected = IsAppConnected(app);
  if (!app.IsEmpty() && !IsLabAppAt24(app) && !IsLauncherApp(app)) {
    const bool isLab = IsLabSourceApp(app);
    Json::Value data;
    data["action"] = opened ? "open" : "close";
    data["appId"] = ToJson(app);
    data["isConnected"] = isConnected;
    data["source"] = isLab ? "lab" : "launcher";
    VexaAppListItem item;
    // Name and icon are added only on opening and only from the cached list. Without a cached item
    // the event goes out at once and lacks them.
    if (opened && QuolAppWebService::GetInstance()->GetCachedAppListItem(app, item)) {
      if (!item.displayName.IsEmpty()) data["appName"] = ToJson(item.displayName);
      if (!item.icon.IsEmpty()) data["iconUrl"] = ToJson(item.icon);
    }
    // An app from the lab is announced in the lab's environment, others in this helper's own.
    TriggerJsEventByEnv("onOpenCloseApp", VexaUtil::JsonToString(data), isLab ? kLabEnv : mRunningEnv);
  }

  // The client keeps the main client's instance of a connection after the user has closed its page.
  VexaConnectStatus connection;
  // For the target page of a connection just the closed flag changes, and opening it again clears
  // the flag. Another page loses its record on closing, which may also end the connection or the
  // app's consents.
  if (isConnected && !IsConfService() && GetConnectedAppStatus(app, connection) && connection.targetId == webview)
    Cache()->mConnectStatus.At(app, mRunningEnv).closed = !opened;
  else if (!opened)
    RemoveRunningAppRecord(app, webview);
}

// Each page of the app runs somewhere else, and hears where that is.
void VexaServiceHelper::TriggerJsEventOnRunningContextChange(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  for (const VexaAppInstanceInfo& page : ListAppInstances(Sink().Get())) {
    if (page.appId != app) continue;
    // Looked up for each page, because two pages of one app may run in different environments and
    // then hear different contexts.
    const VExaRunningEnv env = EnvOfPage(app, page.webviewId, mRunningEnv);
    const Text context = Cache()->GetRunningContextName(env, app, page.webviewId);
    TriggerJsEventToApp(page, "onRunningContextChange", ComposeMember("runningContext", ToJson(context)));
  }
}

void VexaServiceHelper::TriggerJsEventOnThemeModeChange() {
  ModuleLock::Hold hold;
  const Text mode = GetThemeModeFromUISink(Core()->GetUISink(), mRunningEnv);
  // An empty mode means that there is nothing to report, so the pages keep the theme they have.
  if (!mode.IsEmpty()) TriggerJsEvent("onThemeModeChange", ComposeMember("themeMode", ToJson(mode)));
}

void VexaServiceHelper::TriggerJsEventOnAutoOpenStateChange(const Text& appId, bool opens) {
  ModuleLock::Hold hold;
  Core()->TriggerJsEventByAppId(appId, "onAutoOpenStateChange", ComposeMember("autoOpen", opens));
}

// --- What the user did

Text VexaServiceHelper::ComposeUserActionJson(const Text& appId, const char* action) {
  Json::Value data;
  data["appId"] = ToJson(appId);
  data["action"] = action;
  // The tracking id is optional: the member is left out altogether when there is none, not sent
  // empty.
  const Text trackingId = GetLaunchTrackingId(appId);
  if (!trackingId.IsEmpty()) data["launch_tracking_id"] = ToJson(trackingId);
  return VexaUtil::JsonToString(data);
}

void VexaServiceHelper::TriggerJsEventOnUserActionToLauncher(const VexaUserActionInfo& action) {
  ModuleLock::Hold hold;
  // An action without a word for it is passed over, so the launcher is never sent an unnamed one.
  if (const char* word = FindUserActionCode(action.action))
    TriggerJsEventToLauncherApp({}, "onUserAction", ComposeUserActionJson(action.appId, word), mRunningEnv);
}

int32_t VexaServiceHelper::TriggerJsEventOnUserAction(const VexaUserActionInfo& action,
                                                      const VexaAppInstanceInfo& instance) {
  ModuleLock::Hold hold;
  const char* word = FindUserActionCode(action.action);
  // Zero may mean that the action has no word, in which case nothing was sent, or it is the result
  // of sending.
  return word ? TriggerJsEventToApp(instance, "onUserAction", ComposeUserActionJson(action.appId, word)) : 0;
}

void VexaServiceHelper::TriggerJsEventToLauncherApp(const Text& text, const Text& eventName, const Text& eventData,
                                                    VExaRunningEnv env) {
  ModuleLock::Hold hold;
  Core()->PumpMsg_OnTriggerJsEventToLauncherApp(text, eventName, eventData, env);
}

void VexaServiceHelper::TriggerJsEventToMarketPlaceWebview(const Text& webviewId, int32_t action, const Text& appId) {
  ModuleLock::Hold hold;
  const Text webview = webviewId;
  const bool isDetail = action == kGoToAppDetail;
  // A web view is needed for each action, an app id only for going to an app's detail page. The
  // log names the web view when both are empty.
  if (webview.IsEmpty() || (isDetail && appId.IsEmpty())) {
    Log(kLogInfo, "TriggerJsEventToMarketPlaceWebview")
        << (webview.IsEmpty() ? ", webviewId is empty: " : ",appId is empty: ") << ", webviewId: " << webview
        << ", appId: " << appId;
    return;
  }
  Json::Value data;
  if (isDetail) data["appId"] = ToJson(appId);
  if (isDetail || action == kBackToDiscover) data["action"] = FindUserActionCode(action);
  Core()->TriggerJsEventOnceConfigured(webview, "onUserAction", VexaUtil::JsonToString(data));
}

void VexaServiceHelper::TriggerJsEventOnUpgradeRequest(const Text& appId, const Text& text, bool cancelled) {
  ModuleLock::Hold hold;
  // Copied because the event goes out before the request is built, and the references need not
  // outlast it.
  const Text app = appId, reason = text;
  Core()->TriggerJsEventByAppId(app, "onUpgradeRequest", ComposeMember("status", cancelled ? "cancelled" : "requested"));
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  // The page has heard of the cancellation by now, and a cancelled request is not sent to the
  // marketplace.
  if (cancelled || !accessor) return;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaUpgradeRequest>(app, mRunningEnv, kTokenOfApp);
  // The text must be set before the request is moved away in the next statement, after which the
  // pointer is no longer ours.
  request->mText = reason;
  accessor->SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText());
}

// --- The user and their conversations

void VexaServiceHelper::TriggerJsEventOnUserInfoUpdated() {
  ModuleLock::Hold hold;
  VexaLabAppInfo app;
  if (!Core()->GetAppInLabByIndex(kUserProfileLabApp, app, mRunningEnv)) return;
  // Composing reads the avatar file and encodes it, so it is done only for an app that lists this
  // event.
  if (IsApiListedByRunningApp(app.appId, "qxOnUserInfoUpdated"))
    Core()->TriggerJsEventByAppId(app.appId, "qxOnUserInfoUpdated", ComposeUserInfoJson());
}

// The user is described by the main client or by the meeting, depending on the process. Without a
// delegate the text members are still there but empty; the three flags about guests and hosts come
// from the meeting alone.
Text VexaServiceHelper::ComposeUserInfoJson() {
  Json::Value json;
  Text name, jid, userId, avatarPath;
  if (!IsConfService()) {
    if (IPtAppDelegate* mainClient = MainClient()) {
      avatarPath = mainClient->GetCurrentUserAvatarPath();
      name = mainClient->GetCurrentUserName();
      jid = mainClient->GetCurrentUserJid();
      userId = mainClient->GetCurrentUserId();
    }
  } else if (IConfAppDelegate* meeting = Meeting()) {
    avatarPath = meeting->GetMyAvatarPath();
    name = meeting->GetMyScreenName();
    jid = meeting->GetMyJid();
    userId = meeting->GetMyAccountUserId();
    json["isExternal"] = meeting->IsExternalUser();
    json["originalHost"] = meeting->IsOriginalHost();
    json["isOriginalHostCurrentHost"] = meeting->IsOriginalHostCurrentHost();
  }
  json["userName"] = ToJson(name);
  json["jid"] = ToJson(jid);
  json["userId"] = ToJson(userId);
  // Taking the reference creates the member, so avatar is there as null when the picture can't be
  // read. Only a picture that was encoded gives it imageData.
  Json::Value& avatar = json["avatar"];
  if (Text image; VexaUtil::Base64EncodeByFile(avatarPath, image)) avatar["imageData"]["data"] = ToJson(image);
  return VexaUtil::JsonToString(json);
}

void VexaServiceHelper::NotifyMyUserContextChangeToAppInstances(const Text& appId) {
  std::vector<VexaAppInstanceInfo> instances;
  GetRunningAppInstances(Sink().Get(), instances);
  // An app may have several instances, and each of them is told separately.
  for (const VexaAppInstanceInfo& instance : instances)
    if (instance.appId == appId) TriggerJsEventOnMyUserContextStatus(instance);
}

void VexaServiceHelper::TriggerJsEventOnMyUserContextStatus(const VexaAppInstanceInfo& instance) {
  const Text status = GetAuthStatus(instance.appId);
  if (status.IsEmpty()) return;
  // Comes before the event, so that what the page asks for in answer is served after the clearing.
  // Without a status neither happens.
  Cache()->ClearMeetingEnvState(false);
  TriggerJsEventToApp(instance, "onMyUserContextChange", ComposeMember("status", ToJson(status)));
}

// The result tells whether the app has an instance with flag 1 here, not whether a page took the
// event. If the first instance doesn't listen and the second does, the second gets it and the loop
// stops there.
bool VexaServiceHelper::TriggerJsEventOnAuthorized(const AuthResultInfo& result) {
  const Text data = VexaInterfaceImplV2::ComposeAuthResultJson(result);
  // Only a mask is logged, because the event data carries the result of the user's authorization.
  Log(kLogInfo, "TriggerJsEventOnAuthorized") << ", evtData" << kMasked;
  bool isOpen = false;
  for (const VexaAppInstanceInfo& instance : ListAppInstances(Sink().Get())) {
    if (instance.appId != result.clientId || instance.flag != 1) continue;
    isOpen = true;
    if (TriggerJsEventToApp(instance, "onAuthorized", data)) break;  // the first that listens
  }
  return isOpen;
}

void VexaServiceHelper::TriggerJsEventOnMeetingChatSessionInfo(const VexaChatSessionInfo& info) {
  ModuleLock::Hold hold;
  Json::Value data;
  data["sessionId"] = ToJson(info.sessionId);
  data["threadId"] = ToJson(info.threadId);
  data["messageId"] = ToJson(info.messageId);
  // Sent to the launcher app of this environment alone; other pages are not told of the chat's
  // ids.
  TriggerJsEventToLauncherApp({}, "qxOnMeetingChatSessionInfo", VexaUtil::JsonToString(data), mRunningEnv);
}

}  // namespace quol_apps
