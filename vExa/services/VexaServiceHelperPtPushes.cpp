// What the main client's host pushes: news of the marketplace, deep links, apps that were handed over.
#include <algorithm>

#include "platform/Convert.h"
#include "platform/HostContext.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/MarketplaceCodes.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr size_t kMaxInvitationId = 100;

bool IsMarketplacePush(const Text& name) {
  static const std::set<Text> kNames = {"/quolapps/disable",
                                        "/quolapps/enable",
                                        "/quolapps/install",
                                        "/quolapps/preapproval",
                                        "/quolapps/disable_preapproval",
                                        "/quolapps/cancel_preapproval",
                                        "/quolapps/metadata_refresh",
                                        "/quolapps/open_app_detail_in_launcher"};
  return kNames.contains(name);
}

bool IsAnyWord(const Text& text, std::initializer_list<const char*> words) {
  return VexaUtil::IndexOfWord(text, words) < words.size();
}

// Enough of an app's id to tell the client's own apps apart.
Text ShortAppId(const Text& appId) {
  constexpr size_t kShownLength = 3;
  return appId.GetLength() <= kShownLength ? Text() : Text(appId.Str().substr(0, kShownLength)) + "|";
}

}  // namespace

// --- The marketplace

void VexaServiceHelperPt::OnVexaNotifyMarketplaceSettings(const Text& text) {
  ModuleLock::Hold hold;
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, true)) {
    Log(kLogFailure, "OnVexaNotifyMarketplaceSettings") << "Failed to ParseVexaNotifyMarketplaceSettings data";
    return;
  }
  Text pushName, appId, appName;
  int32_t code = 0;
  const Json::Value* event = FindMember(json, "event");
  if (!Read(json, "name", pushName) || !IsMarketplacePush(pushName) || !event || !event->isObject()) return;
  Read(*event, "clientId", appId);
  Read(*event, "name", appName);
  Read(*event, "code", code);
  Read(*event, "targetPath", Cache()->mMarketplaceTargetPath);
  if (appId.IsEmpty()) return;

  switch (EffectOfCode(code)) {
    case PushEffect::None:
      return;
    case PushEffect::StaticResource:
      return GetVexaStaticResource(appId, kPushedByMarketplace);
    case PushEffect::Detail:
      if (Sink()) GoToAppDetail(appId, Env());
      return;
    case PushEffect::HostNotice:
    case PushEffect::Change:
      return ReportAppEvent(appId, appName, code);
    case PushEffect::Removal:
      ForgetApp(appId);
      break;
    case PushEffect::Notice:
      break;
  }
  ReportAppEvent(appId, appName, code);

  const Text data = ComposeClientEventJson(appId, code);
  if (Sink().Call(&IVexaServiceUISink::IsMarketplaceWebviewMode)) {
    const Text webviewId = Sink().Call(&IVexaServiceUISink::GetMarketplaceWebviewId);
    if (mVexaServiceEnv == kMainClientService) Core()->TriggerJsEventByWebviewId(webviewId, "qxOnMyAppChanged", data);
    Core()->TriggerJsEventByWebviewId(webviewId, "onMyAppListChanged", data);
  }
  // Only a launcher belongs to one environment alone. The main client's other apps hear it twice, and read their list again.
  TriggerJsEvent("onMyAppListChanged", data);
  TriggerJsEventByEnv("onMyAppListChanged", data, kChannelEnv);
}

void VexaServiceHelperPt::ReportAppEvent(const Text& appId, const Text& appName, int32_t code) {
  if (mVexaServiceEnv == kMainClientService) SendAppEventCodeToConf(appId, appName, code);
  Sink().Call(&IVexaServiceUISink::OnMarketplaceAppEvent, appId, appName, code);
  if (MainClient()) MainClient()->NotifyAppStatusToHost({appId, code, MainClient()->GetPtAppState(), false});
}

// The user no longer has the app.
void VexaServiceHelperPt::ForgetApp(const Text& appId) {
  QuolAppWebService::GetInstance()->RemoveCachedAppHead(appId);
  std::vector<Text>& synced = Cache()->mSyncedAppIdList;
  if (const auto found = std::find(synced.begin(), synced.end(), appId); found != synced.end()) synced.erase(found);
  Cache()->mInstalledAppMetadata.erase(appId);
  Text requestId;
  SetAutoOpenAppInfo(appId, kAutoOpenOff, requestId);
  Core()->ResetTokenRefreshRetry(appId, true, Env());
}

void VexaServiceHelperPt::UpdateWebAutoOpenAppsInfo(const std::vector<WebAutoOpenInfo>& apps) {
  ModuleLock::Hold hold;
  const std::vector<WebAutoOpenInfo> webApps = apps;
  std::vector<AutoOpenAppInfo> records;
  const bool isStored = AutoOpenStore::GetInstance().ChangeRecords([&](std::vector<AutoOpenAppInfo>& stored) {
    const std::vector<AutoOpenAppInfo> before = stored;
    MergeWebAutoOpenApps(stored, webApps);
    return stored != before;
  });
  if (!isStored) Log(kLogInfo, "UpdateWebAutoOpenAppsInfo") << ", nothing new was stored";
  if (!GetAutoOpenRecords(records)) return;
  Sink().Call(&IVexaServiceUISink::OnAutoOpenAppsUpdated, ConvertAutoOpenAppInfos(records));
  SendUserData(ProcessMessage::SetUserDataResult, {}, UserData::kUpdateWebAutoOpenAppsInfo,
               ComposeAutoOpenAppsJson(records));
}

void VexaServiceHelperPt::HandleVexaStaticResourceUpdated(const Text&, const std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  const std::vector<Text> updated = appIds;
  Text known;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(kMainClientEnv);
  for (const auto& [appId, app] : record->appRecords) known += ShortAppId(appId);
  Log(kLogInfo, "HandleVexaStaticResourceUpdated", MemoryLabel{"2CD4VGYchRQ"}) << " appids:" << known;
  for (const Text& appId : updated) Core()->TriggerJsEventByAppId(appId, "qxOnAppUpdated", {});
}

void VexaServiceHelperPt::HandleVexaLabClientsUpdated(const Text&) {
  ModuleLock::Hold hold;
  Text known;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(kMainClientEnv);
  for (const auto& [index, app] : record->labApps)
    if (const Text id = ShortAppId(app.appId); !id.IsEmpty()) known += Kor::Int64ToString(index) + ":" + id;
  Log(kLogInfo, "HandleVexaLabClientsUpdated", MemoryLabel{"2CvpPgLu0Wm"}) << " appids:" << known;
}

void VexaServiceHelperPt::OnAIGenerateVBResult(const Text& json) {
  ModuleLock::Hold hold;
  const Text text = json;
  AIGenerateVBResult result;
  if (!ParseAIGenerateVB(text, result)) return;
  if (Kor::IsMultiProcessArchitect()) SendToConf(ProcessMessage::AIGenerateVBResult, text);
  TriggerJsEventOnTextToImage(result);
}

// --- Apps that open from outside

void VexaServiceHelperPt::OnDeepLinkVexas(const DeepLinkInfo& deepLink) {
  ModuleLock::Hold hold;
  const DeepLinkInfo link = deepLink;
  IPtAppDelegate* mainClient = MainClient();
  if (!mainClient || (link.target != "modal" && !IsRunningEnvReady())) return;
  int32_t number = 0;
  if (IsAnyWord(link.target, {"", "meeting", "modal"}) && mainClient->IsInMeeting() &&
      mainClient->GetCurrentMeetingInfo(number).IsEmpty()) {
    Json::Value json;
    json["clientId"] = ToJson(link.clientId);
    json["action"] = ToJson(link.action);
    json["userId"] = ToJson(link.userId);
    json["target"] = ToJson(link.target);
    json["type"] = link.type;
    json["deeplink"] = link.deeplink;
    const Text invitationId = TakeInvitation(link.clientId);
    if (!invitationId.IsEmpty()) json["invitationId"] = ToJson(invitationId);
    SendToConf(ProcessMessage::DeepLink, json);
    return;
  }
  const bool checksTarget = Cache()->GetUserRecord(Env())->Has(VexaUserRecord::kCheckDeepLinkTarget);
  const bool isMeant = !checksTarget || IsAnyWord(link.target, {"", "panel", "modal", "meeting"});
  Log(kLogInfo, "OnDeepLinkVexas") << "target: " << link.target << "appId: " << link.clientId
                                   << "isEnableJudgeTarget: " << checksTarget;
  if (isMeant) CheckUserId(link);
}

int32_t VexaServiceHelperPt::OpenDrumelonAppNotification(const Text& appId, const Text& invitationId, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId, invitation = invitationId;
  Log(kLogInfo, "OpenDrumelonAppNotification") << ", appId: " << app << "invitationId: " << kMasked;
  if (invitation.GetLength() > kMaxInvitationId || !IsRunningEnvReady()) return 0;
  const OpenAppParam param(app, kOpenByInvitation, Env(), invitation);
  int32_t opened = 0;
  OpenWithInvitation(app, invitation, [&] {
    opened = OpenApp(param, requestId);
    return opened != 0;
  });
  return opened;
}

void VexaServiceHelperPt::OpenTransferredAppForQH(const VexaTransferredAppInfo& transferred) {
  ModuleLock::Hold hold;
  const VexaTransferredAppInfo app = transferred;
  Log(kLogInfo, "OpenTransferredAppForQH")
      << ", appId:" << app.appId << ", qxcEnv:" << app.qxcEnv << ", openPurpose:" << app.openPurpose;
  if (app.qxcEnv == kMainClientEnv) return VexaServiceHelper::OpenTransferredAppForQH(app);
  if (app.qxcEnv != kMeetingEnv) return;
  IPtAppDelegate* mainClient = MainClient();
  const char* refusal = !mainClient                   ? " Could not find pt app delegate"
                        : !mainClient->IsInMeeting()  ? " client is not in meeting"
                        : !app.accessInfo.isInMeeting ? " QH is not in meeting"
                                                      : nullptr;
  if (refusal) {
    Log(kLogFailure, "OpenTransferredAppForQH") << refusal;
    return;
  }
  Json::Value json;
  json["appId"] = ToJson(app.appId);
  json["qxcEnv"] = static_cast<int32_t>(app.qxcEnv);
  json["openPurpose"] = app.openPurpose;
  json["targetUrl"] = ToJson(app.targetUrl);
  Json::Value& access = json["accessInfo"];
  access["isInMeeting"] = static_cast<int32_t>(app.accessInfo.isInMeeting);
  access["userId"] = ToJson(app.accessInfo.userId);
  access["meetingToken"] = ToJson(app.accessInfo.meetingToken);
  Json::Value& headers = access["requestHeaders"] = Json::arrayValue;
  for (const auto& [key, value] : app.accessInfo.headers) {
    Json::Value& header = headers.append(Json::objectValue);
    header["key"] = ToJson(key);
    header["value"] = ToJson(value);
  }
  SendToConf(ProcessMessage::OpenTransferredApp, json);
}

}  // namespace quol_apps
