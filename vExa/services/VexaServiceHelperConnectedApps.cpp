// An app of the meeting and its counterpart in the main client.
#include "platform/MeetingStates.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

// The app's running records are tried first, the first with both ids deciding the environment.
// Failing that, the hosted instance of the web view answers, but only while it shows this same
// app. With neither, the caller's own environment comes back unchanged.
VExaRunningEnv VexaServiceHelper::EnvOfPage(const Text& appId, const Text& webviewId, VExaRunningEnv own) {
  for (const auto& [key, record] : Core()->GetRunningApps().Records())
    if (key.appId == appId && key.webviewId == webviewId) return key.runningEnv;
  const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  return instance && instance->AppId() == appId ? instance->RunningEnv() : own;
}

void VexaServiceHelper::UpdateConnectedAppStatus(const Text& appId, const Text& srcId, const Text& targetId,
                                                 const Text& curUrl, int32_t state) {
  Cache()->UpdateConnectedAppStatus(mRunningEnv, appId, srcId, targetId, curUrl, state);
}

bool VexaServiceHelper::GetConnectedAppStatus(const Text& appId, VexaConnectStatus& status) {
  return Cache()->GetConnectedAppStatus(mRunningEnv, appId, status);
}

int32_t VexaServiceHelper::GetConnectedAppState(const Text& appId) {
  return Cache()->GetConnectedAppState(mRunningEnv, appId);
}

bool VexaServiceHelper::IsAppConnected(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->IsAppConnected(mRunningEnv, appId);
}

// A false result means that the environment isn't ready, and appIds is then left as it was. True
// with an empty list means that there is no connection.
bool VexaServiceHelper::GetConnectedAppIds(std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  if (!IsRunningEnvReady()) return false;
  appIds.clear();
  // The map holds entries of several environments, so other ones are skipped. A pending connection
  // is listed too, because only kNotConnected is left out.
  for (const auto& [key, connection] : Cache()->mConnectStatus)
    if (key.runningEnv == mRunningEnv && connection.state != VexaConnectStatus::kNotConnected) appIds.push_back(key.appId);
  return true;
}

// Clears source, target and URL together with the state. The main client's helper overrides this
// to tell the meeting as well, so callers there reach more than the cache.
void VexaServiceHelper::ResetConnectedAppStatus(const Text& appId) {
  ModuleLock::Hold hold;
  UpdateConnectedAppStatus(appId, {}, {}, {}, VexaConnectStatus::kNotConnected);
}

void VexaServiceHelper::SendConfigTransInfo(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  const VexaRunningAppInfo record = Core()->GetRunningAppInfo(appId, webviewId, mRunningEnv);
  Json::Value json;
  // Set to an array before the loop, so that an app with no usable method sends an empty list and
  // not a null.
  Json::Value& methods = json["methods"] = Json::arrayValue;
  // The other process has no verdicts of ours: it gets the names that a page may really use.
  for (const auto& [name, entry] : record.apiList)
    if (entry.kind == VexaJsApiEntry::kUsable) methods.append(ToJson(name));
  json["currentUrl"] = ToJson(record.currentUrl);
  json["appId"] = ToJson(appId);
  json["webviewId"] = ToJson(webviewId);
  // The service that runs here decides the direction: the meeting writes to the main client, and
  // otherwise the message goes to the meeting.
  if (mVexaServiceEnv == kMeetingService)
    SendToPt(ProcessMessage::ConfigTransInfo, json);
  else
    SendToConf(ProcessMessage::ConfigTransInfo, json);
}

void VexaServiceHelper::HandleConfigTransInfo(const Text& text) {
  Json::Value json;
  if (!ParseMessage(text, "HandleConfigTransInfo", json)) return;
  VexaRunningAppInfo record;
  Text webviewId;
  Read(json, "appId", record.appId);
  Read(json, "currentUrl", record.currentUrl);
  Read(json, "webviewId", webviewId);
  std::vector<Text> methods;
  Read(json, "methods", methods);
  // Just the name is filled in, and the entry's other fields keep their defaults. A name that
  // comes twice ends up as one entry.
  for (const Text& name : methods) record.apiList[name].name = name;

  // The record below is stored even if there is no instance for the web view yet. If the instance
  // shows another app, the whole message is dropped before anything is changed.
  if (const std::shared_ptr<AppCommonInst> app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId)) {
    if (app->AppId() != record.appId) {
      Log(kLogInfo, "HandleConfigTransInfo") << ", another app has the web view, appId:" << record.appId;
      return;
    }
    // Instance and record both have to carry the new environment before the event is triggered,
    // because the event looks up each page's environment through EnvOfPage, which reads these two.
    app->SetRunningEnv(mRunningEnv);
  }
  const Text appId = record.appId;
  Core()->UpdateRunningAppInfo(appId, webviewId, mRunningEnv, record);
  TriggerJsEventOnRunningContextChange(appId);
}

int32_t VexaServiceHelper::HandleEndSyncDataApi(const Text& requestId, const J2CAPIInfo& call, JsSdkApiResult& result) {
  // IsAppConnected takes the lock again on the same thread, so this code counts on a lock that can
  // be held more than once.
  ModuleLock::Hold hold;
  Log(kLogInfo, "HandleEndSyncDataApi") << ", appId: " << call.appId << ", env: " << mRunningEnv << ", reqId: " << requestId;
  // Stands for the case that none of the branches below covers: the meeting is over, but the app
  // has no connection.
  int32_t code = JsError::InstancesNotConnected;
  if (!Sink()) {
    code = JsError::Failed;
  } else if (!IsMeetingEnded()) {
    code = JsError::OnlyAfterMeeting;
  } else if (IsAppConnected(call.appId)) {
    // The code is settled before the sink is called, so it says that the request was handed over,
    // not how the sync went.
    code = Sink() ? JsError::Ok : JsError::Failed;
    Sink().Call(&IVexaServiceUISink::OnEndSyncData, requestId, call, call.webviewId);
  }
  result = {code, {}, {}};
  // The same for each outcome; the caller finds the verdict in result.
  return 1;
}

void VexaServiceHelper::RemoveRunningAppRecord(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  // The parameters are references and may belong to the record or instance that is taken away
  // below. The copies last to the end.
  const Text app = appId, webview = webviewId;
  // Has to come before the removal, since EnvOfPage reads the very record that the next line
  // removes.
  const VExaRunningEnv env = EnvOfPage(app, webview, mRunningEnv);
  Core()->RemoveRunningAppInfo(app, webview, env);
  const VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  if (const auto instance = facade.GetAppCommonInst(webview)) instance->OnReportedClosed(app);
  EndConnectionOf(webview, app);
  // Consents and token belong to the app, not to one page, so they stay while another page of it
  // is open in that environment.
  if (!facade.HasOtherPage(app, env, webview)) EndApp(app, env);
}

// A connection is between a page in the main client, its target, and one or more in the meeting, its sources. It ends with
// the target or the last source. The other side hears so, and may connect again, perhaps to another page of the app.
void VexaServiceHelper::EndConnectionOf(Text webviewId, Text appId) {
  // Both environments are tried whatever the page's own is, because each may have an entry for the
  // app, with its own sources and target.
  for (const VExaRunningEnv env : {kMainClientEnv, kMeetingEnv}) {
    VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
    if (!helper || !Cache()->mConnectStatus.Find(appId, env)) continue;
    std::set<Text> gone = {webviewId};
    // Once the meeting is over, only those of its pages are left that have come here.
    if (helper->IsMeetingEnded()) {
      // The loop runs on a copy, and the entry is looked for again after it, so nothing here
      // relies on the entry outlasting the web-view lookups.
      const std::map<PageRef, bool> sources = Cache()->mConnectStatus.Get(appId, env).sources;
      for (const auto& [page, isTold] : sources)
        if (!GetTolvaWebViewById(page.webviewId)) gone.insert(page.webviewId);
      if (!Cache()->mConnectStatus.Find(appId, env)) continue;
    }
    VexaConnectStatus& connection = Cache()->mConnectStatus.At(appId, env);
    // With sources A and B, closing A gives lost = 1 and leaves B, so the connection goes on
    // unless A was the target too. Closing B as well empties the list, and the connection ends
    // below.
    const size_t lost = std::erase_if(connection.sources, [&](const auto& source) {
      return gone.contains(source.first.webviewId) || Core()->IsGone(source.first);
    });
    const bool isTarget = connection.targetId == webviewId;
    if (lost == 0 && !isTarget) continue;  // it is a connection of other pages
    if (!connection.sources.empty()) {
      // The first page left takes over as the main source, because the meeting's side addresses
      // its messages to sourceId.
      if (connection.sourceId == webviewId) connection.sourceId = connection.sources.begin()->first.webviewId;
      if (!isTarget) continue;  // the meeting's other pages go on with it
    }
    env == kMeetingEnv ? helper->ClearVexaConnectProp(appId) : helper->ResetConnectedAppStatus(appId);
  }
}

void VexaServiceHelper::EndApp(Text appId, VExaRunningEnv env) {
  // The span points at the parameter env itself, so it must not be kept beyond this call. For a
  // meeting environment it is replaced by the whole group.
  std::span<const VExaRunningEnv> place(&env, 1);
  if (IsMeetingEnv(env)) place = kMeetingEnvs;
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  for (const VExaRunningEnv here : place) {
    if (dispatcher) dispatcher->ForgetConsents(here, appId);
    Cache()->RemoveCachedVexaToken(appId, here);
  }
  if (IsEnvIn(mRunningEnv, place) && IsAppConnected(appId)) ClearVexaConnectProp(appId);
}

// --- What they tell each other

void VexaServiceHelper::TriggerJsEventOnMeeting(uint32_t status) {
  ModuleLock::Hold hold;
  // The meeting's own service sends nothing here; its pages hear of the end from the main client's
  // side.
  if (IsConfService()) return;
  Json::Value data;
  if (status == PtMeetingState::kNoMeeting) data["action"] = "ended";
  const Text json = VexaUtil::JsonToString(data);
  // Copied out first, so that the loop that sends events doesn't walk the shared map while pages
  // react.
  std::vector<VexaConnectStatus> connections;
  for (const auto& [key, connection] : Cache()->mConnectStatus)
    if (key.runningEnv == mRunningEnv) connections.push_back(connection);
  // The news is for the pages that came from the meeting, which have to hand their data over now.
  for (const VexaConnectStatus& connection : connections)
    for (const auto& [page, isTold] : connection.sources)
      TriggerJsEventToApp({page.appId, connection.currentUrl, kMeetingEnv, page.webviewId, 1}, "onMeeting", json);
}

int32_t VexaServiceHelper::TriggerJsEventOnMessage(const J2CAPIInfo& call) {
  ModuleLock::Hold hold;
  VexaConnectStatus connection;
  if (!GetConnectedAppStatus(call.appId, connection)) return 0;
  if (!call.isAppConnectedAfterMeeting || mVexaServiceEnv != kMainClientService)
    return PostMessageToConnectApp(Text(call.appId), Text(call.params));

  // After the meeting all of them run here, and the meeting's may have moved to the main client's environment.
  const Text appId = call.appId;
  // With sources A and B and target T, a call from A goes to T alone, and a call from T goes to A
  // and B. A caller in the meeting's environment counts as a source even if it isn't in the list.
  std::set<Text> others;  // by their web views
  for (const auto& [page, isTold] : connection.sources) others.insert(page.webviewId);
  if (call.runningEnv == kMeetingEnv || others.contains(call.webviewId)) others = {connection.targetId};
  std::erase_if(others, [](const Text& webviewId) { return !GetTolvaWebViewById(webviewId); });
  Json::Value data, payload;
  // A payload that is null or doesn't parse is left out, and the event is sent without it.
  if (VexaUtil::ParseJsonData(call.params, payload, false) && !payload.isNull()) data["payload"] = payload;
  const Text json = VexaUtil::JsonToString(data);
  for (const Text& webviewId : others)
    TriggerJsEventToApp({appId, connection.currentUrl, EnvOfPage(appId, webviewId, kMeetingEnv), webviewId, 1}, "onMessage",
                        json);
  // Tells whether a web view was left to address, not whether its page listened.
  return !others.empty();
}

void VexaServiceHelper::TriggerJsEventOnMessageToInstance(const Text& appId, const Json::Value& payload, Text& webviewId) {
  Text data;
  {
    const ModuleLock::Release away;  // it may be long
    data = ComposeMember("payload", payload);
  }
  VexaConnectStatus connection;
  // Read after the braces have ended the release of the lock, so it is the connection as it stands
  // after the composing and not before.
  GetConnectedAppStatus(appId, connection);
  // Each process prefers its own end of the connection: the source in the meeting, the target in
  // the main client. The caller gets back the web view that the call reports.
  webviewId = TriggerJsEventToListener(Sink().Get(), appId, "onMessage", data,
                                       IsConfService() ? connection.sourceId : connection.targetId);
}

}  // namespace quol_apps
