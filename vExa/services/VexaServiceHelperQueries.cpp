// Apps that are open in both processes, small questions and services of the host, and generated pictures.
#include <unistd.h>

#include "platform/FileName.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr const char* kAppContextSection = "QuolSDKChat";
constexpr const char* kLifetimeNames[] = {"LIFETIME_MEETING", "LIFETIME_APP", "LIFETIME_FOREVER", "LIFETIME_NONE",
                                          "LIFETIME_INVALID"};
constexpr uint32_t kInvalidLifetime = 4;
constexpr int32_t kNotifiedLabApp = 20;

VexaInterfaceImpl* Core() { return VexaInterfaceImpl::GetInstance(); }
QuolAppDataCache* Cache() { return QuolAppDataCache::GetInstance(); }

}  // namespace

// --- Apps that are open in both processes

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

bool VexaServiceHelper::GetConnectedAppIds(std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  if (!IsRunningEnvReady()) return false;
  appIds.clear();
  for (const auto& [key, connection] : Cache()->mConnectStatus)
    if (key.runningEnv == mRunningEnv && connection.state != 0) appIds.push_back(key.appId);
  return true;
}

void VexaServiceHelper::ResetConnectedAppStatus(const Text& appId) {
  ModuleLock::Hold hold;
  UpdateConnectedAppStatus(appId, {}, {}, {}, 0);
}

void VexaServiceHelper::SendConfigTransInfo(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  const VexaRunningAppInfo record = Core()->GetRunningAppInfo(appId, webviewId, mRunningEnv);
  Json::Value json;
  Json::Value& methods = json["methods"] = Json::arrayValue;
  // The other process has no verdicts of ours: it gets the names that a page may really use.
  for (const auto& [name, entry] : record.apiList)
    if (entry.kind == VexaJsApiEntry::kUsable) methods.append(ToJson(name));
  json["currentUrl"] = ToJson(record.currentUrl);
  json["appId"] = ToJson(appId);
  json["webviewId"] = ToJson(webviewId);
  if (mServiceType == kMeetingService) SendToPt(ProcessMessage::ConfigTransInfo, json);
  else SendToConf(ProcessMessage::ConfigTransInfo, json);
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
  for (const Text& name : methods) record.apiList[name].name = name;

  if (const std::shared_ptr<AppCommonInst> app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId))
    app->SetRunningEnv(mRunningEnv);
  const Text appId = record.appId;
  Core()->UpdateRunningAppInfo(appId, webviewId, mRunningEnv, record);
  TriggerJsEventOnRunningContextChange(appId);
}

void VexaServiceHelper::HandleIpcTriggerJsEvent(const Text& text) {
  Json::Value json;
  Text name, data;
  VexaUtil::ParseJsonData(text, json, true);
  if (!Read(json, "eventName", name) || !Read(json, "eventData", data)) {
    Log(kLogFailure, "HandleIpcTriggerJsEvent") << ", fail to parse json data";
    return;
  }
  Core()->PumpMsg_OnTriggerJsEventBroadcast({}, name, data, 0);  // not back again
}

int32_t VexaServiceHelper::HandleEndSyncDataApi(const Text& requestId, const J2CAPIInfo& call, JsSdkApiResult& result) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "HandleEndSyncDataApi") << ", appId: " << call.appId << ", env: " << mRunningEnv << ", reqId: " << requestId;
  int32_t code = JsError::InstancesNotConnected;
  if (!Sink()) {
    code = JsError::Failed;
  } else if (!IsMeetingEnded()) {
    code = JsError::OnlyAfterMeeting;
  } else if (IsAppConnected(call.appId)) {
    code = 0;
    Sink().Call(&IVexaServiceUISink::OnEndSyncData, requestId, call, call.webviewId);
  }
  result = {code, {}, {}};
  return 1;
}

void VexaServiceHelper::RemoveRunningAppRecord(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  const Text app = appId, webview = webviewId;
  if (IsAppConnected(app)) ClearVexaConnectProp(app);
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->ForgetConsents(mRunningEnv, app);
  Core()->RemoveRunningAppInfo(app, webview, mRunningEnv);
  Cache()->RemoveCachedVexaToken(app, mRunningEnv);
}

// --- What the marketplace said of an app

uint32_t VexaServiceHelper::GetAppWebinarValue(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).webinar;
}

uint32_t VexaServiceHelper::HasAppFeatureOption8(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).featureOption & 8;
}

bool VexaServiceHelper::HasAppFeatureOption16(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).featureOption & 16;
}

bool VexaServiceHelper::CanUseAppFeatureOption4(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  if (mServiceType == kMeetingService) {
    IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
    if (!meeting || meeting->GetMeetingStateCode() != 0 || !meeting->IsLoggedIn() || meeting->IsWebinar() ||
        meeting->IsInBreakoutRoom())
      return false;
  }
  return Cache()->mAppFeatures.Get(app, mRunningEnv).featureOption & 4;
}

uint32_t VexaServiceHelper::HasCollaborateFeatureOption2(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  VexaCollaborationData data;
  if (GetCollaborationData(0, data) && data.appId == app) return data.feature & 2;
  return Cache()->HasCollaborateFeatureOption2(app, mRunningEnv);
}

Text VexaServiceHelper::GetLaunchTrackingId(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->GetLaunchTrackingId(appId, mRunningEnv);
}

Text VexaServiceHelper::GetShareLink(const Text& appId) {
  ModuleLock::Hold hold;
  return appId.IsEmpty() ? Text() : Cache()->mShareLinks.Get(appId, mRunningEnv);
}

int32_t VexaServiceHelper::GetCachedAppFlag(const Text& appId) {
  ModuleLock::Hold hold;
  VexaAppListItem item;  // an unknown app is taken to support touch
  QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, item);
  return item.supportTouchDevice;
}

bool VexaServiceHelper::GetRunningAppNumberForWebview(const Text& webviewId, int64_t& number) {
  ModuleLock::Hold hold;
  const std::shared_ptr<AppCommonInst> app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  if (!app) return false;
  uint64_t size = 0;
  Core()->GetRunningAppSize(app->AppId(), webviewId, app->RunningEnv(), size);
  number = static_cast<int64_t>(size);
  return size != 0;
}

// --- The user, and the client's own apps

bool VexaServiceHelper::IsGuestAccessAvailable() {
  ModuleLock::Hold hold;
  return Cache()->IsGuestLauncherEnabled(mRunningEnv);
}

bool VexaServiceHelper::IsMeetingGuest(VExaRunningEnv runningEnv) {
  ModuleLock::Hold hold;
  return Cache()->IsMeetingGuestUser(runningEnv);
}

Text VexaServiceHelper::GetEnvUserRecordText() {
  ModuleLock::Hold hold;
  return Cache()->GetUserRecord(mRunningEnv)->userText;
}

bool VexaServiceHelper::GetEnvRecordText20(Text& appId) {
  ModuleLock::Hold hold;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(mRunningEnv);
  const auto app = record->labApps.find(kNotifiedLabApp);
  if (app == record->labApps.end() || !app->second.enable) return false;
  appId = app->second.appId;
  return true;
}

bool VexaServiceHelper::IsLabAppAt24(const Text& appId) {
  ModuleLock::Hold hold;
  uint32_t enabled = 0;
  return !appId.IsEmpty() && GetLabAppIdByIndex(Cache(), mRunningEnv, 24, enabled) == appId;
}

uint32_t VexaServiceHelper::IsUserFeatureFlagSet(uint32_t kind) {
  ModuleLock::Hold hold;
  if (mRunningEnv == 1 && kind != 12) {
    IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
    if (meeting && meeting->IsWebinar()) return 0;
  }
  const VexaUserRecordPtr record = Cache()->GetUserRecord(mRunningEnv);
  switch (kind) {
    case 6: case 9: return record->Has(VexaUserRecord::kCloudFiles1);
    case 7: case 10: return record->Has(VexaUserRecord::kCloudFiles2);
    case 8: case 11: return record->Has(VexaUserRecord::kCloudFiles3);
    case 12: case 13: case 14: return record->Has(VexaUserRecord::kCloudFiles4);
  }
  return 0;
}

// --- Services of the host

bool VexaServiceHelper::IsGuestModeTestingEnabled() {
  ModuleLock::Hold hold;
  bool isOn = false;
  HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  return context.Call(&Kor::AppContext::ReadBool, "enableGuestModeTesting", kAppContextSection, isOn) && isOn;
}

bool VexaServiceHelper::SetPersistentVirtualForeground(bool persistent) {
  ModuleLock::Hold hold;
  HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  return context.Call(&Kor::AppContext::WriteInt, "persistent_virtual_foreground", kAppContextSection, persistent);
}

bool VexaServiceHelper::DeleteVirtualForegroundCustomFile(const Text& name) {
  ModuleLock::Hold hold;
  const Kor::CFileName file(Kor::GetQuolVideoForegroundCustomFilePath(name));
  if (!file.IsExists()) return true;
  return kor_safe_path(file.c_str()) && unlink(file.c_str()) == 0;
}

uint32_t VexaServiceHelper::GetPersistenceLifetime(const Text& word) {
  if (word.CompareNoCase("meeting") == 0) return 0;
  if (word.CompareNoCase("app") == 0) return 1;
  return word.CompareNoCase("save") == 0 ? 2 : kInvalidLifetime;
}

Text VexaServiceHelper::GetLifetimeName(uint32_t lifetime) {
  return lifetime < std::size(kLifetimeNames) ? kLifetimeNames[lifetime] : Text();
}

Text VexaServiceHelper::GenerateUuid() {
  ModuleLock::Hold hold;
  const Kor::KorGUID guid;
  Text encoded;
  if (IsRunningEnvReady())
    VexaUtil::Base64Encode(reinterpret_cast<const char*>(guid.Bytes().data()), guid.Bytes().size(), encoded);
  return encoded;
}

bool VexaServiceHelper::RegisterAppMessageHandler(int32_t actionId, IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  return Core()->RegisterAppMessageHandler(actionId, handler);
}

bool VexaServiceHelper::UnRegisterAppMessageHandler(IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  Core()->UnRegisterAppMessageHandler(handler);
  return true;
}

void VexaServiceHelper::SendAppBridgeEvent(int32_t eventId, const Text& payload) {
  ModuleLock::Hold hold;
  Core()->SendAppBridgeEvent(eventId, payload);
}

void VexaServiceHelper::GetMeetingViewStates(std::set<int32_t>& states) {
  ModuleLock::Hold hold;
  Sink().Call(&IVexaServiceUISink::GetMeetingViewStates, states);
}

// --- Pictures that were generated from a page's words

bool VexaServiceHelper::ParseAIGenerateVB(const Text& text, AIGenerateVBResult& result) {
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, false)) {
    Log(kLogFailure, "ParseAIGenerateVB") << "fail to parse json data";
    return false;
  }
  const Json::Value* event = FindMember(json, "event");
  if (!event || !event->isObject()) return false;
  if (const Json::Value* error = FindMember(*event, "error"); error && error->isObject()) {
    Read(*error, "code", result.errorCode);
    Read(*error, "message", result.errorMessage);
    Log(kLogFailure, "ParseAIGenerateVB") << "error code: " << result.errorCode << "error message: " << result.errorMessage;
  }
  Read(*event, "uniqueId", result.uniqueId);
  Read(*event, "query", result.query);
  Read(*event, "total_results", result.totalResults);
  const Json::Value* images = FindMember(*event, "images");
  if (!images || !images->isArray()) return true;
  for (const Json::Value& entry : *images) {
    if (!entry.isObject()) continue;
    AIGenerateVBResult::Image image;
    Read(entry, "id", image.id);
    if (const Json::Value* links = FindMember(entry, "src")) {
      Read(*links, "original", image.original);
      Read(*links, "small", image.small);
      Read(*links, "big", image.big);
    }
    result.images.push_back(std::move(image));
  }
  return true;
}

void VexaServiceHelper::TriggerJsEventOnTextToImage(const AIGenerateVBResult& result) {
  GenerateImageRequestInfo generation;
  if (!Cache()->GetGenerateImageRequest(result.uniqueId, generation)) return;
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  if (result.errorCode != 0 || !result.errorMessage.IsEmpty()) {
    const Text data = webService->ComposeQxOnTextToImage(result.errorMessage, result.errorCode, result.uniqueId);
    Cache()->RemoveGenerateImageRequest(result.uniqueId);
    for (const Text& webviewId : generation.webviewIds)
      Core()->TriggerJsEventByWebviewId(webviewId, "qxOnTextToImage", data);
    return;
  }
  IWebServiceDelegate* downloads = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!downloads) return;

  // All ids are known before the first download can end.
  std::vector<Text> ids;
  for (size_t i = 0; i < result.images.size(); ++i) ids.push_back(Kor::KorGUID().ToText());
  generation.pendingDownloads.insert(ids.begin(), ids.end());
  Cache()->AddGenerateImageRequest(result.uniqueId, generation);
  for (size_t i = 0; i < ids.size(); ++i) {
    const Text path = VexaUtil::GetTempBmpPath(Kor::KorGUID().ToText());
    if (downloads->DownloadFileWithParams(result.images[i].big, path, ids[i], kGeneratedImageDownload)) continue;
    if (!Cache()->GetGenerateImageRequest(result.uniqueId, generation)) return;
    generation.pendingDownloads.erase(ids[i]);
    Cache()->AddGenerateImageRequest(result.uniqueId, generation);
  }
  // None of them is on its way: the page is told at once.
  if (Cache()->GetGenerateImageRequest(result.uniqueId, generation) && generation.pendingDownloads.empty())
    webService->FinishTextToImage(result.uniqueId);
}

}  // namespace quol_apps
