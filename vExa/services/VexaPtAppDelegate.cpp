/*
 * Answers the module's questions about the main client by asking the host's objects at the moment
 * of the call. Account, meeting and contact requests go to IKXPTAppAPI, SendTelemetryEvent goes to
 * a channel of the telemetry module, and named settings go to the host's property store under a
 * key made for the signed-in user. No pointer is kept between calls, so the methods must reckon
 * with a client that is not there. The bool and string getters read the property store first, then
 * the account, and carry an old value across through the matching setter.
 */
#include "vExa/services/VexaPtAppDelegate.h"

#include "platform/Convert.h"
#include "platform/MessageQueue.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"

namespace quol_apps {
namespace {

// The four property store calls for named settings share this section; a reader and a writer with
// different sections would not find each other's values.
constexpr const char* kSettingsSection = "QuolApps";
// An entry in the account's texts, used without the user key that SettingKey puts before other
// names.
constexpr const char* kClearCacheTime = "vexa_clear_cache";
// Bit 27, which still fits the uint32_t that IsStaticResourceFeatureOn returns.
constexpr uint64_t kStaticResourceFeature = 0x8000000;
constexpr int32_t kSubmitChannel = 1;    // of the telemetry
constexpr int32_t kInSystemBrowser = 5;  // of the ways to open a URL
constexpr int32_t kNeedsNoRefresh = 2;   // a contact's account status

// Looked up for every call: the main client may go and come back.
HostPtr<IKXPTAppAPI> FindPtAppAPI(bool isExpected = false) {
  // The way leads from the queue service to the client's module and from there to the interface,
  // which comes back as a plain void pointer and needs the cast below.
  HostPtr<KorMQService> service = KorMQ_GetService();
  HostPtr<Kor::IKorMessageQueueClient> module = service.Call(&KorMQService::GetModule, "com.quolus.module.PTApp");
  void* api = module.Call(&Kor::IKorMessageQueueClient::QueryInterface, "quolus.class.IKXPTAppAPI");
  // Logged only when the service itself was found. The text then tells which step failed: the
  // module lookup, or the interface query on a module that was there.
  if (isExpected && service && !api)
    Log(kLogFailure, "GetPtAppAPI") << (module ? ", failed to get ptapp API." : ", failed to query ptapp module.");
  return static_cast<IKXPTAppAPI*>(api);
}

// The same, and logs what is missing. The client's state and the user's record are asked for too often for that.
HostPtr<IKXPTAppAPI> GetPtAppAPI() { return FindPtAppAPI(true); }

HostPtr<Kor::PropDataApi> GetPropDataApi() { return Kor::GetQuolAppPropDataApi(); }

Text GetSettingsUserKey() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetSettingsKey); }

// Empty while nobody is signed in, and when the user who is meant leaves just now.
Text SettingKey(const Text& name) {
  // The serial is read before the key and again after it. If it was 4 and is now 5, the key may
  // belong to either user, so the result is empty and the callers give up instead of touching
  // another user's setting.
  const uint64_t user = VexaInterfaceImpl::UserSerial();
  const Text userKey = GetSettingsUserKey();
  // The key is the two texts joined with nothing between: user key "u1_" and name "theme" give
  // "u1_theme".
  return userKey.IsEmpty() || user != VexaInterfaceImpl::UserSerial() ? Text() : userKey + name;
}

}  // namespace

bool VexaPtAppDelegate::SendTelemetryEvent(const TelemetryEvent& event) {
  // Filled by position, with number3 ahead of number2 and the last member left empty. A change to
  // the order of TelemetryRecord's members has to be followed here.
  const TelemetryRecord record{event.eventSource, event.number3, event.number2, event.eventLocation, event.eventName, {}};
  // Lives until the function returns, so the lookup, GetChannel and Submit all run within it, and
  // both host pointers are destroyed before it ends.
  ModuleLock::Release away;  // the interface is the host's to look up
  HostPtr<iQuoltelemetryBizAPI> api =
      FindHostInterface<iQuoltelemetryBizAPI>("com.quolus.module.telemetry.biz", "quolus.class.iQuoltelemetryBizAPI");
  HostPtr<iQuoltelemetryChannel> channel = api.Call(&iQuoltelemetryBizAPI::GetChannel, kSubmitChannel);
  return channel.Call(&iQuoltelemetryChannel::Submit, record);
}

bool VexaPtAppDelegate::LogVirtualBackgroundTelemetry(const VBTelemetryEvent& event) {
  return FindPtAppAPI().Call(&IKXPTAppAPI::LogVirtualBackgroundTelemetry, event);
}

int32_t VexaPtAppDelegate::GetPtAppStatusCode() {
  const auto api = GetPtAppAPI();
  // A missing API has an answer of its own here; otherwise the client's code is passed on
  // unchanged.
  return api ? api.Call(&IKXPTAppAPI::GetStatusCode) : kUnknownUserState;
}

// --- The user

Text VexaPtAppDelegate::GetCurrentUserId() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserId); }
Text VexaPtAppDelegate::GetCurrentUserJid() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserJid); }
Text VexaPtAppDelegate::GetCurrentUserText() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserText); }
Text VexaPtAppDelegate::GetCurrentUserName() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserName); }
Text VexaPtAppDelegate::GetCurrentUserAvatarPath() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserAvatarPath); }
Text VexaPtAppDelegate::GetMyEmail() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetUserEmail); }
bool VexaPtAppDelegate::IsLoggedIn() { return GetPtAppAPI().Call(&IKXPTAppAPI::IsLoggedIn); }
// The list is what the client returns from GetAppOptions.
std::vector<int64_t> VexaPtAppDelegate::GetCurrentUserHeaderList() {
  return GetPtAppAPI().Call(&IKXPTAppAPI::GetAppOptions);
}
bool VexaPtAppDelegate::IsNotificationSuppressed() { return FindPtAppAPI().Call(&IKXPTAppAPI::IsNotificationSuppressed); }

VexaUserRecordPtr VexaPtAppDelegate::GetUserRecord(VExaRunningEnv env) {
  VexaUserRecordPtr record = FindPtAppAPI().Call(&IKXPTAppAPI::GetUserRecord, static_cast<int32_t>(env));
  // A null answer becomes the empty record, so callers can read its fields without a check.
  return record ? record : EmptyUserRecord();
}

// --- Meetings

bool VexaPtAppDelegate::IsInMeeting() { return GetPtAppAPI().Call(&IKXPTAppAPI::IsInMeeting, 1, 0); }

int32_t VexaPtAppDelegate::GetMeetingState() {
  const int32_t state = FindPtAppAPI().Call(&IKXPTAppAPI::GetMeetingState);
  // Narrows the client's states to three: whatever is neither on the way nor in a meeting counts
  // as no meeting. IsDelegateStateReady compares the result with kInMeeting.
  return state == PtMeetingState::kOnTheWay || state == PtMeetingState::kInMeeting ? state : PtMeetingState::kNoMeeting;
}

bool VexaPtAppDelegate::IsCurrentMeeting(const Text& urlOrNumber) {
  return FindPtAppAPI().Call(&IKXPTAppAPI::IsCurrentMeeting, urlOrNumber);
}

// Serves two requests: a URL joins that meeting, while an empty text starts one.
bool VexaPtAppDelegate::JoinMeeting(const Text& joinUrl) {
  const auto api = FindPtAppAPI();
  if (!joinUrl.IsEmpty()) return api.Call(&IKXPTAppAPI::Join, joinUrl);
  // Start reports success as zero, so its answer is turned round: 0 gives true, 3 gives false. The
  // test of api must stay in front, or a missing client could be taken for a started meeting.
  return api && !api.Call(&IKXPTAppAPI::Start);
}

bool VexaPtAppDelegate::JoinMeetingByLink(const Text& url) { return FindPtAppAPI().Call(&IKXPTAppAPI::JoinByLink, url); }

// The map is handed on as it comes and not cleared first, so entries that the caller left in it
// may remain.
void VexaPtAppDelegate::GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& params) {
  FindPtAppAPI().Call(&IKXPTAppAPI::GetPendingMeetingParams, kind, params);
}

void VexaPtAppDelegate::ClearPendingMeetingParams(int32_t kind) {
  FindPtAppAPI().Call(&IKXPTAppAPI::ClearPendingMeetingParams, kind);
}

bool VexaPtAppDelegate::SendMessageToConf(int32_t type, const Text& text) {
  return FindPtAppAPI().Call(&IKXPTAppAPI::SendMessageToConf, type, text);
}

// --- The client

int32_t VexaPtAppDelegate::GetPtAppState() {
  const auto api = FindPtAppAPI();
  // The absence of the client is a regular state to report, hence the lookup that does not log.
  return api ? api.Call(&IKXPTAppAPI::GetState) : VexaEnableState::kNoMainClient;
}

int32_t VexaPtAppDelegate::GetPtAppOption() { return FindPtAppAPI().Call(&IKXPTAppAPI::GetOption); }
Text VexaPtAppDelegate::GetPtClientText() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetText, 0); }
Text VexaPtAppDelegate::GetQuolApiDomain() { return GetPtAppAPI().Call(&IKXPTAppAPI::GetApiDomain); }
Text VexaPtAppDelegate::ResolvePtUrl(const Text& url) { return GetPtAppAPI().Call(&IKXPTAppAPI::ResolveUrl, url); }
bool VexaPtAppDelegate::GetLobbyDomain(Text& domain) { return GetPtAppAPI().Call(&IKXPTAppAPI::GetLobbyDomain, domain); }
bool VexaPtAppDelegate::GetLobbyToken(Text& token) { return GetPtAppAPI().Call(&IKXPTAppAPI::GetLobbyToken, token); }
bool VexaPtAppDelegate::OpenUrlInSystemBrowser(const Text& url) {
  return GetPtAppAPI().Call(&IKXPTAppAPI::OpenUrl, url, kInSystemBrowser);
}

bool VexaPtAppDelegate::IsPtAccountStateTwo() {
  // One pointer serves both questions, so they go to the same API object. The state is only asked
  // for once AccountTest has said yes.
  const auto api = GetPtAppAPI();
  return api.Call(&IKXPTAppAPI::AccountTest) && api.Call(&IKXPTAppAPI::GetAccountState) == 2;
}

void VexaPtAppDelegate::RunPtUiRequest() {
  // RunUiRequest is overloaded; the cast picks the form without an argument, which the compiler
  // could not choose from the name alone.
  GetPtAppAPI().Call(static_cast<void (IKXPTAppAPI::*)()>(&IKXPTAppAPI::RunUiRequest));
}

void VexaPtAppDelegate::RunPtUiRequestWithArg(const Text& argument) {
  GetPtAppAPI().Call(static_cast<void (IKXPTAppAPI::*)(const Text&)>(&IKXPTAppAPI::RunUiRequest), argument);
}

// Returns the masked bit and not 1: flags of 0x8000001 give 0x8000000. Compare the result with
// zero.
uint32_t VexaPtAppDelegate::IsStaticResourceFeatureOn(uint64_t flags) { return flags & kStaticResourceFeature; }

// --- Contacts

bool VexaPtAppDelegate::IsContactFlagSet(const Text& jid) {
  PtContact contact;
  return GetPtAppAPI().Call(&IKXPTAppAPI::GetContactByJid, jid, contact) && contact.flag;
}

// The email is given only for a contact that is found and has its flag set. With status 1 such a
// contact yields its email and needRefresh true, with status 2 the email and false. Any other
// contact yields an empty text and false.
Text VexaPtAppDelegate::GetEmailByJID(const Text& jid, bool& needRefresh) {
  PtContact contact;
  const bool isShown = GetPtAppAPI().Call(&IKXPTAppAPI::GetContactByJid, jid, contact) && contact.flag;
  needRefresh = isShown && contact.accountStatus != kNeedsNoRefresh;
  Log(kLogInfo, "GetEmailByJID") << ", isNeedRefreshVcard: " << needRefresh << ", accountStatus: " << contact.accountStatus;
  return isShown ? contact.email : Text();
}

bool VexaPtAppDelegate::RefreshContactCards(const std::vector<Text>& jids) {
  return GetPtAppAPI().Call(&IKXPTAppAPI::RefreshContacts, jids);
}

bool VexaPtAppDelegate::IsHuddleNotifyWhenActive(const Text& channelId) {
  return GetPtAppAPI().Call(&IKXPTAppAPI::GetAccountFlag, channelId);
}

// --- Settings. Older clients kept them in the user's account; they move over when they are first asked for, and the old
// entry goes only once the new one is written.

bool VexaPtAppDelegate::SetClearCacheTime(const Text& seconds) {
  // This value stays in the account and is not moved to the property store as the named settings
  // are.
  return GetPtAppAPI().Call(&IKXPTAppAPI::WriteAccountText, kClearCacheTime, seconds);
}

// A stored "3600" gives 3600. Without an entry the result is 0, which a caller cannot tell from a
// stored "0".
int64_t VexaPtAppDelegate::GetClearCacheTime() {
  Text text;
  int64_t seconds = 0;
  if (GetPtAppAPI().Call(&IKXPTAppAPI::ReadAccountText, kClearCacheTime, text)) Kor::StringToInt64(text, seconds);
  return seconds;
}

bool VexaPtAppDelegate::SetVexaBoolSetting(bool value, const Text& name) {
  const Text key = SettingKey(name);
  // An empty key stops the write, so nothing is stored under a name that belongs to no user.
  return !key.IsEmpty() && GetPropDataApi().Call(&Kor::PropDataApi::WriteBool, key, value, kSettingsSection, 1, Text());
}

bool VexaPtAppDelegate::SetVexaStringSetting(const Text& name, const Text& value) {
  const Text key = SettingKey(name);
  return !key.IsEmpty() && GetPropDataApi().Call(&Kor::PropDataApi::WriteText, key, value, kSettingsSection, 1, Text());
}

bool VexaPtAppDelegate::GetVexaBoolSetting(const Text& name, bool& value) {
  // Set before the early returns, so that they leave a defined value behind.
  value = false;
  const auto settings = GetPropDataApi();
  const Text key = SettingKey(name);
  if (!settings || key.IsEmpty()) return false;
  if (settings.Call(&Kor::PropDataApi::ReadBool, key, value, kSettingsSection, 1, 0)) return true;

  const auto api = GetPtAppAPI();
  // Without account data it is unknown whether an old value exists. Nothing is written then, and a
  // later call can still move it.
  if (!api.Call(&IKXPTAppAPI::HasAccountData)) return false;
  Text old;
  const bool isOld = api.Call(&IKXPTAppAPI::ReadAccountText, name, old);
  if (isOld) Kor::StringToBool(old, value);
  // The write also happens without an old entry and stores the default, so that later reads can
  // end at the property store. With an old "true", value turns true and is written, and only then
  // is the account's text emptied. If the write fails, the old entry stays for the next attempt.
  if (SetVexaBoolSetting(value, name) && isOld) api.Call(&IKXPTAppAPI::WriteAccountText, name, Text());
  return true;
}

// Unlike the bool getter it does not reset value on entry, so after false the caller must not take
// value for an answer.
bool VexaPtAppDelegate::GetVexaStringSetting(const Text& name, Text& value) {
  const auto settings = GetPropDataApi();
  const Text key = SettingKey(name);
  if (!settings || key.IsEmpty()) return false;
  if (settings.Call(&Kor::PropDataApi::ReadText, key, value, kSettingsSection, 0, 0)) return true;

  const auto api = GetPtAppAPI();
  if (!api.Call(&IKXPTAppAPI::HasAccountData)) return false;
  // Without an old entry nothing is stored, so the next call asks the account again. The account's
  // text is emptied only after the setter has succeeded.
  if (api.Call(&IKXPTAppAPI::ReadAccountText, name, value) && SetVexaStringSetting(name, value))
    api.Call(&IKXPTAppAPI::WriteAccountText, name, Text());
  return true;
}

// --- What only a client's own delegate knows

void VexaPtAppDelegate::GetDateFormat(Text&) {}
// Sets number as well, so that a caller who passed an uninitialised variable reads 0.
Text VexaPtAppDelegate::GetCurrentMeetingInfo(int32_t& number) {
  number = 0;
  return Text();
}
// This and the next three ignore their arguments and answer 0, without a lookup of the client.
int32_t VexaPtAppDelegate::JoinSpot(const Text&, const Text&) { return 0; }
int32_t VexaPtAppDelegate::JoinHuddleByChannel(const Text&, const Text&) { return 0; }
int32_t VexaPtAppDelegate::SetHuddleActiveAlertGroup(const Text&, bool) { return 0; }
int32_t VexaPtAppDelegate::IsShowHuddleButton(const Text&) { return 0; }
void VexaPtAppDelegate::OnTransferredAppContext(const Text&) {}
void VexaPtAppDelegate::OnTransferredAppContextForApp(const Text&, const Text&) {}
void VexaPtAppDelegate::NotifyAppStatusToHost(const AppStatusNotice&) {}

}  // namespace quol_apps
