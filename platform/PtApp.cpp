#include "platform/PtApp.h"

#include "platform/Control.h"
#include "platform/Log.h"
#include "platform/MessageQueue.h"

namespace {

using platform::MainClient;

constexpr int kLogInfo = 2;

platform::Locked<platform::MainClientState>& TheState() {
  platform::Enter("PTApp");
  static auto* state = new platform::Locked<platform::MainClientState>;
  return *state;
}

bool ReadNonEmpty(const Text& value, Text& out) {
  if (value.IsEmpty()) return false;
  out = value;
  return true;
}

class Api final : public IKXPTAppAPI {
 public:
  bool IsLoggedIn() override { return MainClient::Lock()->loggedIn; }
  Text GetUserId() override { return MainClient::Lock()->userId; }
  Text GetUserJid() override { return MainClient::Lock()->userJid; }
  Text GetUserName() override { return MainClient::Lock()->userName; }
  Text GetUserText() override { return MainClient::Lock()->userText; }
  Text GetUserAvatarPath() override { return MainClient::Lock()->userAvatarPath; }
  Text GetUserEmail() override { return MainClient::Lock()->userEmail; }
  Text GetSettingsKey() override { return MainClient::Lock()->settingsKey; }
  std::vector<int64_t> GetAppOptions() override { return MainClient::Lock()->appOptions; }
  quol_apps::VexaUserRecordPtr GetUserRecord(int32_t runningEnv) override {
    const auto state = MainClient::Lock();
    const auto found = state->userRecords.find(runningEnv);
    return found == state->userRecords.end() ? quol_apps::EmptyUserRecord() : found->second;
  }

  bool HasAccountData() override { return MainClient::Lock()->hasAccountData; }
  bool ReadAccountText(const Text& name, Text& out) override {
    const auto state = MainClient::Lock();
    const auto found = state->accountTexts.find(name);
    if (!state->hasAccountData || found == state->accountTexts.end()) return false;
    out = found->second;
    return true;
  }
  bool WriteAccountText(const Text& name, const Text& value) override {
    const auto state = MainClient::Lock();
    if (!state->hasAccountData) return false;
    state->accountTexts[name] = value;
    return true;
  }
  bool GetContactByJid(const Text& jid, PtContact& out) override {
    const auto state = MainClient::Lock();
    const auto found = state->contacts.find(jid);
    if (found == state->contacts.end()) return false;
    out = found->second;
    return true;
  }
  bool RefreshContacts(const std::vector<Text>& jids) override {
    const auto state = MainClient::Lock();
    state->refreshedContacts.insert(state->refreshedContacts.end(), jids.begin(), jids.end());
    return state->refreshesContacts;
  }
  bool AccountTest() override { return MainClient::Lock()->accountTest; }
  int32_t GetAccountState() override { return MainClient::Lock()->accountState; }
  bool GetAccountFlag(const Text& argument) override { return MainClient::Lock()->accountFlags.contains(argument); }

  int32_t GetState() override { return MainClient::Lock()->state; }
  int32_t GetStatusCode() override { return MainClient::Lock()->statusCode; }
  int32_t GetOption() override { return MainClient::Lock()->option; }
  bool IsNotificationSuppressed() override { return MainClient::Lock()->notificationSuppressed; }
  Text GetText(int32_t) override { return MainClient::Lock()->clientText; }
  Text GetApiDomain() override { return MainClient::Lock()->apiDomain; }
  bool GetLobbyDomain(Text& out) override { return ReadNonEmpty(MainClient::Lock()->lobbyDomain, out); }
  bool GetLobbyToken(Text& out) override { return ReadNonEmpty(MainClient::Lock()->lobbyToken, out); }
  Text ResolveUrl(const Text& url) override {
    const auto state = MainClient::Lock();
    const auto found = state->resolvedUrls.find(url);
    return found == state->resolvedUrls.end() ? url : found->second;
  }
  bool OpenUrl(const Text& url, int32_t kind) override {
    MainClient::Lock()->openedUrls.emplace_back(url, kind);
    logging::LogMessage(__FILE__, __LINE__, kLogInfo).stream() << "no browser opens the address";
    return true;
  }
  void RunUiRequest() override { MainClient::Lock()->uiRequests.emplace_back(); }
  void RunUiRequest(const Text& argument) override { MainClient::Lock()->uiRequests.push_back(argument); }
  bool LogVirtualBackgroundTelemetry(const quol_apps::VBTelemetryEvent& event) override {
    MainClient::Lock()->vbTelemetry.push_back(event);
    return true;
  }

  bool IsInMeeting(int32_t, int32_t) override { return MainClient::Lock()->meetingState == PtMeetingState::kInMeeting; }
  int32_t GetMeetingState() override { return MainClient::Lock()->meetingState; }
  bool IsCurrentMeeting(const Text& urlOrNumber) override {
    return !urlOrNumber.IsEmpty() && MainClient::Lock()->currentMeeting == urlOrNumber;
  }
  bool Join(const Text& url) override {
    const auto state = MainClient::Lock();
    state->joined.push_back(url);
    return state->joinsMeetings;
  }
  bool Start() override { return !Join({}); }
  bool JoinByLink(const Text& url) override {
    const bool isLink = MainClient::Lock()->joinLinks.count(url) > 0;
    return isLink && Join(url);
  }
  void GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& addTo) override {
    const auto state = MainClient::Lock();
    const auto& params = state->pendingMeetingParams[kind];
    addTo.insert(params.begin(), params.end());
  }
  void ClearPendingMeetingParams(int32_t kind) override { MainClient::Lock()->pendingMeetingParams.erase(kind); }
  bool SendMessageToConf(int32_t type, const Text& text) override {
    const auto state = MainClient::Lock();
    state->messagesToConf.emplace_back(type, text);
    return !state->toConf || state->toConf->Send(type, text);  // under the lock: it queues, and the order stays
  }
};

Api g_api;
platform::HostModule<IKXPTAppAPI> g_module("com.quolus.module.PTApp", "quolus.class.IKXPTAppAPI", &g_api);
const bool g_added = (g_module.SetAvailable(true), true);
const platform::OnReset g_reset([] {
  platform::MainClientState old;  // its channel ends after the lock
  std::swap(old, *MainClient::Lock());
  g_module.SetAvailable(true);
});

}  // namespace

quol_apps::VexaUserRecordPtr quol_apps::EmptyUserRecord() {
  static const auto* empty = new VexaUserRecordPtr(std::make_shared<VexaUserRecord>());
  return *empty;
}

namespace platform {

Locked<MainClientState>::Access MainClient::Lock() { return TheState().Lock(); }
void MainClient::SetUserRecord(int32_t runningEnv, const quol_apps::VexaUserRecord& record) {
  Lock()->userRecords[runningEnv] = std::make_shared<const quol_apps::VexaUserRecord>(record);
}
void MainClient::SetAvailable(bool available) { g_module.SetAvailable(available); }

}  // namespace platform
