#include "vExa/services/VexaPtAppDelegate.h"

#include "platform/Convert.h"
#include "platform/MessageQueue.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"

namespace quol_apps {
namespace {

constexpr const char* kSettingsSection = "QuolApps";
constexpr const char* kClearCacheTime = "vexa_clear_cache";
constexpr uint64_t kStaticResourceFeature = 0x8000000;

// Looked up for every call: the main client may go and come back.
HostPtr<IKXPTAppAPI> PtApi() {
  HostPtr<KorMQService> service = KorMQ_GetService();
  HostPtr<Kor::IKorMessageQueueClient> module = service.Call(&KorMQService::GetModule, "com.quolus.module.PTApp");
  return static_cast<IKXPTAppAPI*>(module.Call(&Kor::IKorMessageQueueClient::QueryInterface, "quolus.class.IKXPTAppAPI"));
}

HostPtr<Kor::PropDataApi> Settings() { return Kor::GetQuolAppPropDataApi(); }

// Empty while nobody is signed in.
Text SettingKey(const Text& name) {
  const Text userKey = PtApi().Call(&IKXPTAppAPI::GetSettingsKey);
  return userKey.IsEmpty() ? userKey : userKey + name;
}

}  // namespace

bool VexaPtAppDelegate::SendTelemetryEvent(const TelemetryEvent& event) {
  const TelemetryRecord record{event.eventSource, event.number3, event.number2, event.eventLocation, event.eventName, {}};
  HostPtr<iQuoltelemetryBizAPI> api =
      FindHostInterface<iQuoltelemetryBizAPI>("com.quolus.module.telemetry.biz", "quolus.class.iQuoltelemetryBizAPI");
  HostPtr<iQuoltelemetryChannel> channel = api.Call(&iQuoltelemetryBizAPI::GetChannel, 1);
  return channel.Call(&iQuoltelemetryChannel::Submit, record);
}

bool VexaPtAppDelegate::LogVirtualBackgroundTelemetry(const VBTelemetryEvent& event) {
  return PtApi().Call(&IKXPTAppAPI::LogVirtualBackgroundTelemetry, event);
}

int32_t VexaPtAppDelegate::GetPtAppStatusCode() {
  const auto api = PtApi();
  return api ? api.Call(&IKXPTAppAPI::GetStatusCode) : 102;
}

// --- The user

Text VexaPtAppDelegate::GetCurrentUserId() { return PtApi().Call(&IKXPTAppAPI::GetUserId); }
Text VexaPtAppDelegate::GetCurrentUserJid() { return PtApi().Call(&IKXPTAppAPI::GetUserJid); }
Text VexaPtAppDelegate::GetCurrentUserText() { return PtApi().Call(&IKXPTAppAPI::GetUserText); }
Text VexaPtAppDelegate::GetCurrentUserName() { return PtApi().Call(&IKXPTAppAPI::GetUserName); }
Text VexaPtAppDelegate::GetCurrentUserAvatarPath() { return PtApi().Call(&IKXPTAppAPI::GetUserAvatarPath); }
Text VexaPtAppDelegate::GetMyEmail() { return PtApi().Call(&IKXPTAppAPI::GetUserEmail); }
bool VexaPtAppDelegate::IsLoggedIn() { return PtApi().Call(&IKXPTAppAPI::IsLoggedIn); }
std::vector<int64_t> VexaPtAppDelegate::GetCurrentUserHeaderList() { return PtApi().Call(&IKXPTAppAPI::GetAppOptions); }
bool VexaPtAppDelegate::IsNotificationSuppressed() { return PtApi().Call(&IKXPTAppAPI::IsNotificationSuppressed); }

VexaUserRecordPtr VexaPtAppDelegate::GetUserRecord(VExaRunningEnv env) {
  VexaUserRecordPtr record = PtApi().Call(&IKXPTAppAPI::GetUserRecord, static_cast<int32_t>(env));
  return record ? record : EmptyUserRecord();
}

// --- Meetings

bool VexaPtAppDelegate::IsInMeeting() { return PtApi().Call(&IKXPTAppAPI::IsInMeeting, 1, 0); }

int32_t VexaPtAppDelegate::GetMeetingState() {
  const int32_t state = PtApi().Call(&IKXPTAppAPI::GetMeetingState);
  return state == PtMeetingState::kOnTheWay || state == PtMeetingState::kInMeeting ? state : PtMeetingState::kNoMeeting;
}

bool VexaPtAppDelegate::IsCurrentMeeting(const Text& urlOrNumber) {
  return PtApi().Call(&IKXPTAppAPI::IsCurrentMeeting, urlOrNumber);
}

bool VexaPtAppDelegate::JoinMeeting(const Text& joinUrl) {
  const auto api = PtApi();
  if (!joinUrl.IsEmpty()) return api.Call(&IKXPTAppAPI::Join, joinUrl);
  return api && !api.Call(&IKXPTAppAPI::Start);
}

bool VexaPtAppDelegate::JoinMeetingByLink(const Text& url) { return PtApi().Call(&IKXPTAppAPI::JoinByLink, url); }

void VexaPtAppDelegate::GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& params) {
  PtApi().Call(&IKXPTAppAPI::GetPendingMeetingParams, kind, params);
}

void VexaPtAppDelegate::ClearPendingMeetingParams(int32_t kind) {
  PtApi().Call(&IKXPTAppAPI::ClearPendingMeetingParams, kind);
}

bool VexaPtAppDelegate::SendMessageToConf(int32_t type, const Text& text) {
  return PtApi().Call(&IKXPTAppAPI::SendMessageToConf, type, text);
}

// --- The client

int32_t VexaPtAppDelegate::GetPtAppState() {
  const auto api = PtApi();
  return api ? api.Call(&IKXPTAppAPI::GetState) : VexaEnableState::kNoMainClient;
}

int32_t VexaPtAppDelegate::GetPtAppOption() { return PtApi().Call(&IKXPTAppAPI::GetOption); }
Text VexaPtAppDelegate::GetPtClientText() { return PtApi().Call(&IKXPTAppAPI::GetText, 0); }
Text VexaPtAppDelegate::GetQuolApiDomain() { return PtApi().Call(&IKXPTAppAPI::GetApiDomain); }
Text VexaPtAppDelegate::ResolvePtUrl(const Text& url) { return PtApi().Call(&IKXPTAppAPI::ResolveUrl, url); }
bool VexaPtAppDelegate::GetLobbyDomain(Text& domain) { return PtApi().Call(&IKXPTAppAPI::GetLobbyDomain, domain); }
bool VexaPtAppDelegate::GetLobbyToken(Text& token) { return PtApi().Call(&IKXPTAppAPI::GetLobbyToken, token); }
bool VexaPtAppDelegate::OpenUrlInSystemBrowser(const Text& url) { return PtApi().Call(&IKXPTAppAPI::OpenUrl, url, 5); }

bool VexaPtAppDelegate::IsPtAccountStateTwo() {
  const auto api = PtApi();
  return api.Call(&IKXPTAppAPI::AccountTest) && api.Call(&IKXPTAppAPI::GetAccountState) == 2;
}

void VexaPtAppDelegate::RunPtUiRequest() {
  PtApi().Call(static_cast<void (IKXPTAppAPI::*)()>(&IKXPTAppAPI::RunUiRequest));
}

void VexaPtAppDelegate::RunPtUiRequestWithArg(const Text& argument) {
  PtApi().Call(static_cast<void (IKXPTAppAPI::*)(const Text&)>(&IKXPTAppAPI::RunUiRequest), argument);
}

uint32_t VexaPtAppDelegate::IsStaticResourceFeatureOn(uint64_t flags) { return flags & kStaticResourceFeature; }

// --- Contacts

bool VexaPtAppDelegate::IsContactFlagSet(const Text& jid) {
  PtContact contact;
  return PtApi().Call(&IKXPTAppAPI::GetContactByJid, jid, contact) && contact.flag;
}

Text VexaPtAppDelegate::GetEmailByJID(const Text& jid, bool& needRefresh) {
  PtContact contact;
  const bool isShown = PtApi().Call(&IKXPTAppAPI::GetContactByJid, jid, contact) && contact.flag;
  needRefresh = isShown && contact.accountStatus != 2;
  Log(kLogInfo, "GetEmailByJID") << ", isNeedRefreshVcard: " << needRefresh << ", accountStatus: " << contact.accountStatus;
  return isShown ? contact.email : Text();
}

bool VexaPtAppDelegate::RefreshContactCards(const std::vector<Text>& jids) {
  return PtApi().Call(&IKXPTAppAPI::RefreshContacts, jids);
}

bool VexaPtAppDelegate::IsHuddleNotifyWhenActive(const Text& channelId) {
  return PtApi().Call(&IKXPTAppAPI::GetAccountFlag, channelId);
}

// --- Settings. Older clients kept them in the user's account; they move over when they are first asked for, and the old entry
// goes only once the new one is written.

bool VexaPtAppDelegate::SetClearCacheTime(const Text& seconds) {
  return PtApi().Call(&IKXPTAppAPI::WriteAccountText, kClearCacheTime, seconds);
}

int64_t VexaPtAppDelegate::GetClearCacheTime() {
  Text text;
  int64_t seconds = 0;
  if (PtApi().Call(&IKXPTAppAPI::ReadAccountText, kClearCacheTime, text)) Kor::StringToInt64(text, seconds);
  return seconds;
}

bool VexaPtAppDelegate::SetVexaBoolSetting(bool value, const Text& name) {
  const Text key = SettingKey(name);
  return !key.IsEmpty() && Settings().Call(&Kor::PropDataApi::WriteBool, key, value, kSettingsSection, 1, Text());
}

bool VexaPtAppDelegate::SetVexaStringSetting(const Text& name, const Text& value) {
  const Text key = SettingKey(name);
  return !key.IsEmpty() && Settings().Call(&Kor::PropDataApi::WriteText, key, value, kSettingsSection, 1, Text());
}

bool VexaPtAppDelegate::GetVexaBoolSetting(const Text& name, bool& value) {
  value = false;
  const auto settings = Settings();
  const Text key = SettingKey(name);
  if (!settings || key.IsEmpty()) return false;
  if (settings.Call(&Kor::PropDataApi::ReadBool, key, value, kSettingsSection, 1, 0)) return true;

  const auto api = PtApi();
  if (!api.Call(&IKXPTAppAPI::HasAccountData)) return false;
  Text old;
  const bool isOld = api.Call(&IKXPTAppAPI::ReadAccountText, name, old);
  if (isOld) Kor::StringToBool(old, value);
  if (SetVexaBoolSetting(value, name) && isOld) api.Call(&IKXPTAppAPI::WriteAccountText, name, Text());
  return true;
}

bool VexaPtAppDelegate::GetVexaStringSetting(const Text& name, Text& value) {
  const auto settings = Settings();
  const Text key = SettingKey(name);
  if (!settings || key.IsEmpty()) return false;
  if (settings.Call(&Kor::PropDataApi::ReadText, key, value, kSettingsSection, 0, 0)) return true;

  const auto api = PtApi();
  if (!api.Call(&IKXPTAppAPI::HasAccountData)) return false;
  if (api.Call(&IKXPTAppAPI::ReadAccountText, name, value) && SetVexaStringSetting(name, value))
    api.Call(&IKXPTAppAPI::WriteAccountText, name, Text());
  return true;
}

// --- What only a client's own delegate knows

void VexaPtAppDelegate::GetDateFormat(Text&) {}
Text VexaPtAppDelegate::GetCurrentMeetingInfo(int32_t& number) { return number = 0, Text(); }
int32_t VexaPtAppDelegate::JoinSpot(const Text&, const Text&) { return 0; }
int32_t VexaPtAppDelegate::JoinHuddleByChannel(const Text&, const Text&) { return 0; }
int32_t VexaPtAppDelegate::SetHuddleActiveAlertGroup(const Text&, bool) { return 0; }
int32_t VexaPtAppDelegate::IsShowHuddleButton(const Text&) { return 0; }
void VexaPtAppDelegate::OnTransferredAppContext(const Text&) {}
void VexaPtAppDelegate::OnTransferredAppContextForApp(const Text&, const Text&) {}
void VexaPtAppDelegate::NotifyAppStatusToHost(const AppStatusNotice&) {}

}  // namespace quol_apps
