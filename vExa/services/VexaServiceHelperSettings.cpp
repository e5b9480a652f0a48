// The user's settings, as the main client keeps them.
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

bool VexaServiceHelper::GetKeepAppsOpen(Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  bool keep = false;
  IPtAppDelegate* mainClient = IsRunningEnvReady() ? MainClient() : nullptr;
  return mainClient && mainClient->GetVexaBoolSetting("keep_app_open", keep) && keep;
}

bool VexaServiceHelper::SetKeepAppsOpen(bool keep, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  IPtAppDelegate* mainClient = IsRunningEnvReady() ? MainClient() : nullptr;
  return mainClient && mainClient->SetVexaBoolSetting(keep, "keep_app_open");
}

bool VexaServiceHelper::GetAutoOpenAppsFeature(Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  return IsRunningEnvReady() && Cache()->GetUserRecord(kMainClientEnv)->Has(VexaUserRecord::kAutoOpenApps);
}

bool VexaServiceHelper::SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  if (!AutoOpenStore::GetInstance().SetInOlderList(app, opens)) return false;
  TriggerJsEventOnAutoOpenStateChange(app, opens);
  return true;
}

bool VexaServiceHelper::GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  std::vector<Text> list;
  if (!AutoOpenStore::GetInstance().GetOlderList(list)) return false;
  for (const Text& appId : std::vector<Text>(list)) {
    if (!IsLabAppAt24(appId)) continue;
    std::erase(list, appId);
    AutoOpenStore::GetInstance().SetInOlderList(appId, false);
  }
  appIds = std::move(list);
  return true;
}

bool VexaServiceHelper::SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  if (!MainClient()) return false;
  const AutoOpenStore::Outcome outcome = AutoOpenStore::GetInstance().SetOpenType(app, openType);
  if (outcome == AutoOpenStore::Outcome::Refused || VexaInterfaceImpl::HasUserLeft()) return false;
  const bool isSet = outcome == AutoOpenStore::Outcome::Stored;
  if (isSet) TriggerJsEventOnAutoOpenStateChange(app, openType == kAutoOpenAlways);
  Sink().Call(&IVexaServiceUISink::OnAutoOpenAppInfoChanged, app, openType, Text(), isSet);
  return isSet;
}

Answered VexaServiceHelper::SetAutoOpenState(ApiCall& call, int32_t openType) {
  std::vector<AutoOpenAppInfo> records;
  GetAutoOpenRecords(records);
  const bool leavesOlderList = openType == kAutoOpenOff && AutoOpenStore::GetInstance().IsOnInOlderList(call.appId);
  if (!leavesOlderList && !MaySetAutoOpen(records, call.appId, openType)) return call.Fail(JsError::AutoOpenRefused);
  Text requestId;
  return SetAutoOpenAppInfo(call.appId, openType, requestId) ? call.Ok() : call.Fail(JsError::AutoOpenFailed);
}

bool VexaServiceHelper::GetAutoOpenRecords(std::vector<AutoOpenAppInfo>& records) {
  ModuleLock::Hold hold;
  std::vector<AutoOpenAppInfo> stored;
  if (!AutoOpenStore::GetInstance().GetRecords(stored)) return false;
  const auto isLabApp = [this](const AutoOpenAppInfo& app) { return IsLabAppAt24(app.appId); };
  if (std::erase_if(stored, isLabApp))
    AutoOpenStore::GetInstance().ChangeRecords(
        [&](std::vector<AutoOpenAppInfo>& all) { return std::erase_if(all, isLabApp) > 0; });
  records = std::move(stored);
  return true;
}

bool VexaServiceHelper::GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  std::vector<AutoOpenAppInfo> records;
  if (!GetAutoOpenRecords(records)) return false;
  apps = ConvertAutoOpenAppInfos(records);
  return true;
}

}  // namespace quol_apps
