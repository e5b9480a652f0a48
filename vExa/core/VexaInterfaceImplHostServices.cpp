// Small services for the host: stores, deep links, the meeting's token, desktop links, picked files, lab apps.
#include "platform/AppBridge.h"
#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppMessageHandler.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

constexpr int32_t kDeepLinkVersion = 2;

// False, with a line in the log, when a parameter is missing.
bool ReadDeepLink(const std::map<Text, Text>& params, DeepLinkInfo& link) {
  const struct {
    const char* key;
    const char* what;
    Text& field;
  } fields[] = {{"userId", "user id", link.userId},
                {"clientId", "client id", link.clientId},
                {"action", "action", link.action},
                {"target", "target", link.target}};
  for (const auto& [key, what, field] : fields) {
    auto found = params.find(key);
    if (found == params.end()) {
      Log(kLogFailure, "ExtractVexaMtgParam") << " Can not find " << what;
      return false;
    }
    field = found->second;
  }
  if (link.clientId.IsEmpty()) {
    Log(kLogFailure, "ExtractVexaMtgParam") << " client id is empty";
    return false;
  }
  auto version = params.find("deeplinkVersion");
  if (version == params.end() || version->second.IsEmpty()) return true;
  Log(kLogInfo, "ExtractVexaMtgParam") << ",deeplink version: " << version->second;
  int32_t number = 0;
  if (!Kor::StringToInt(version->second, number) || number != kDeepLinkVersion) return false;
  link.deeplink = kDeepLinkVersion;
  return true;
}

}  // namespace

bool VexaInterfaceImpl::SetDataCacheText(const Text& appId, VExaRunningEnv env, const Text& text) {
  ModuleLock::Hold hold;
  if (!mDataCache || !mDataCache->IsRunningEnvReady(env)) return false;
  mDataCache->mHostAppTexts.Set(appId, env, text);
  return true;
}

void VexaInterfaceImpl::GetRunningAppSize(const Text& appId, const Text& webviewId, VExaRunningEnv env, uint64_t& size) {
  ModuleLock::Hold hold;
  if (!mDataCache || !mDataCache->IsRunningEnvReady(env)) return;
  const VexaRunningAppInfo* app = mRunningApps.Find({appId, env, webviewId});
  size = app ? uint64_t(uint32_t(app->height)) << 32 | uint32_t(app->width) : 0;
}

int VexaInterfaceImpl::ExtractVexaMtgParam(const std::map<Text, Text>& params, int kind) {
  ModuleLock::Hold hold;
  DeepLinkInfo link;
  link.type = static_cast<uint32_t>(kind);
  if (!ReadDeepLink(params, link)) return 1;

  const bool isForThisUser = !link.userId.IsEmpty() && GetCurrentUserIdFromPt().CompareNoCase(link.userId) == 0;
  if (link.deeplink == kDeepLinkVersion || isForThisUser) {
    Json::Value event;
    event["action"] = ToJson(link.action);
    event["clientId"] = ToJson(link.clientId);
    event["target"] = ToJson(link.target);
    SendAppBridgeEvent(kEvDeeplink, VexaUtil::JsonToString(event));
  }

  if (link.target != "modal") {
    if (!mDataCache) return 1;
    auto* mainClient = dynamic_cast<VexaServiceHelperPt*>(mDataCache->GetServiceHelperByEnv(kMainClientEnv));
    if (!mainClient) return 0;
    mainClient->OnDeepLinkVexas(link);
  } else if (isForThisUser) {
    Json::Value event;
    event["action"] = ToJson(link.action);
    TriggerJsEventByAppId(link.clientId, "qxOnDeeplink", VexaUtil::JsonToString(event));
    NotifyChatAppStatusChange(link.clientId, link.action);
  }
  return 1;
}

void VexaInterfaceImpl::OnGetMyMeetingUserToken(const Text& token, int result, uint32_t requestNumber) {
  ModuleLock::Hold hold;
  if (mClosed) return;
  Log(kLogInfo, "OnGetMyMeetingUserToken")
      << ", token is empty:" << token.IsEmpty() << ", result:" << result << ", reqId:" << requestNumber;
  OnMeetingToken(token, requestNumber);
  if (VexaServiceHelperConf* meeting = GetMeetingHelper())
    meeting->OnMeetingUserToken(requestNumber, result ? token : Text());
}

bool VexaInterfaceImpl::RegisterAppMessageHandler(int actionId, IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  return mParts.appMessageHandler && mParts.appMessageHandler->RegisterHandler(actionId, handler);
}

void VexaInterfaceImpl::UnRegisterAppMessageHandler(IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  if (mParts.appMessageHandler) mParts.appMessageHandler->UnregisterHandler(handler);
}

void VexaInterfaceImpl::SendAppBridgeEvent(int eventId, const Text& payload) {
  ModuleLock::Hold hold;
  if (!mParts.appMessageHandler) return;
  HostPtr<IAppBridge> bridge = Kor::GetAppBridge();
  bridge.Call(&IAppBridge::SendAppBridgeMessage,
              AppBridgeMessage{kDesktopLinkMessage, payload, DesktopLinkEventName(eventId)});
}

void VexaInterfaceImpl::OnFileSelected(const Text& callId, const std::vector<SelectedFileInfo>& files) {
  ModuleLock::Hold hold;
  if (callId.IsEmpty()) return;
  Log(kLogInfo, "OnFileSelected") << ", jsCallId:" << callId << ", files num:" << files.size();
  Json::Value event;
  event["jsCallId"] = ToJson(callId);
  Json::Value& selected = event["selectedFiles"] = Json::Value(Json::arrayValue);
  // Pages choose their call ids, so an id that leads to another file is passed over. A key ends at a zero byte.
  const Text prefix = Text(callId.c_str()) + "-";
  uint64_t number = 0;
  for (const SelectedFileInfo& picked : files) {
    Text fileId;
    do {
      fileId = prefix + Kor::UInt64ToString(++number);
    } while (mSelectedFiles.contains(fileId) && mSelectedFiles[fileId].filePath != picked.filePath);
    mSelectedFiles[fileId] = picked;
    Json::Value& file = selected.append(Json::Value());
    file["fileID"] = ToJson(fileId);
    file["fileName"] = ToJson(picked.fileName);
    file["size"] = Json::UInt64(picked.size);
  }
  SendAppBridgeEvent(kEvOnFileSelected, VexaUtil::JsonToString(event));
}

void VexaInterfaceImpl::GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) {
  ModuleLock::Hold hold;
  files.clear();
  for (const Text& fileId : fileIds)
    if (auto file = mSelectedFiles.find(fileId); file != mSelectedFiles.end()) files.insert(*file);
}

void VexaInterfaceImpl::RemoveSelectedFiles(const std::set<Text>& fileIds) {
  for (const Text& fileId : fileIds) mSelectedFiles.erase(fileId);
}

bool VexaInterfaceImpl::GetAppInLabByIndex(uint32_t index, VexaLabAppInfo& app, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  const bool found = mDataCache && mDataCache->GetLabAppByIndex(static_cast<int32_t>(index), IsMeetingEnv(env), app);
  Log(kLogInfo, "GetAppInLabByIndex") << "appIdx:" << index << ", ret:" << found << ", appId:" << app.appId
                                      << ", enabled:" << app.enable;
  return found;
}

}  // namespace quol_apps
