// The main client, as its modules see it: the user, the state, the way into meetings and to the meeting process.
// Module "com.quolus.module.PTApp", interface "quolus.class.IKXPTAppAPI".
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "platform/KorString.h"
#include "platform/Locked.h"
#include "platform/MeetingStates.h"
#include "platform/ProcessChannel.h"
#include "platform/Telemetry.h"
#include "platform/UserRecord.h"

struct PtContact {
  bool flag = false;  // its e-mail address may be shown
  Text email;
  int32_t accountStatus = 0;
};

class IKXPTAppAPI {
 public:
  virtual ~IKXPTAppAPI() = default;

  // The signed-in user.
  virtual bool IsLoggedIn() = 0;
  virtual Text GetUserId() = 0;
  virtual Text GetUserJid() = 0;
  virtual Text GetUserName() = 0;
  virtual Text GetUserText() = 0;  // the domain of the jid
  virtual Text GetUserAvatarPath() = 0;
  virtual Text GetUserEmail() = 0;
  virtual Text GetSettingsKey() = 0;  // in front of every setting's name; empty when nobody is signed in
  virtual std::vector<int64_t> GetAppOptions() = 0;
  virtual quol_apps::VexaUserRecordPtr GetUserRecord(int32_t runningEnv) = 0;

  // The user's account: a store of texts from before the settings store, and contacts.
  virtual bool HasAccountData() = 0;
  virtual bool ReadAccountText(const Text& name, Text& out) = 0;
  virtual bool WriteAccountText(const Text& name, const Text& value) = 0;
  virtual bool GetContactByJid(const Text& jid, PtContact& out) = 0;
  virtual bool RefreshContacts(const std::vector<Text>& jids) = 0;
  virtual bool AccountTest() = 0;
  virtual int32_t GetAccountState() = 0;
  virtual bool GetAccountFlag(const Text& argument) = 0;

  // The client.
  virtual int32_t GetState() = 0;  // a VexaEnableState
  virtual int32_t GetStatusCode() = 0;
  virtual int32_t GetOption() = 0;
  virtual bool IsNotificationSuppressed() = 0;
  virtual Text GetText(int32_t number) = 0;
  virtual Text GetApiDomain() = 0;
  virtual bool GetLobbyDomain(Text& out) = 0;
  virtual bool GetLobbyToken(Text& out) = 0;
  virtual Text ResolveUrl(const Text& url) = 0;  // the address to use for one of an app
  virtual bool OpenUrl(const Text& url, int32_t kind) = 0;
  virtual void RunUiRequest() = 0;
  virtual void RunUiRequest(const Text& argument) = 0;
  virtual bool LogVirtualBackgroundTelemetry(const quol_apps::VBTelemetryEvent& event) = 0;

  // Meetings.
  virtual bool IsInMeeting(int32_t, int32_t) = 0;
  virtual int32_t GetMeetingState() = 0;  // a PtMeetingState
  virtual bool IsCurrentMeeting(const Text& urlOrNumber) = 0;
  virtual bool Join(const Text& url) = 0;
  virtual bool Start() = 0;  // false when it was started
  virtual bool JoinByLink(const Text& url) = 0;
  virtual void GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& addTo) = 0;
  virtual void ClearPendingMeetingParams(int32_t kind) = 0;
  virtual bool SendMessageToConf(int32_t type, const Text& text) = 0;  // to the meeting process, in order
};

namespace platform {

// What the in-process main client answers, and what it was asked to do.
struct MainClientState {
  bool loggedIn = true;
  Text userId = "user-1";
  Text userJid = "user-1@chat.example.com";
  Text userName = "User One";
  Text userText = "chat.example.com";
  Text userAvatarPath;
  Text userEmail = "user.one@example.com";
  Text settingsKey = "user-1";
  std::vector<int64_t> appOptions;
  std::map<int32_t, quol_apps::VexaUserRecordPtr> userRecords;  // by running environment; SetUserRecord makes one

  bool hasAccountData = true;
  std::map<Text, Text> accountTexts;
  std::map<Text, PtContact> contacts;
  bool refreshesContacts = false;
  bool accountTest = false;
  int32_t accountState = 0;
  std::set<Text> accountFlags;

  int32_t state = 0;
  int32_t statusCode = kUnknownUserState;
  int32_t option = 0;
  bool notificationSuppressed = false;
  Text clientText;
  Text apiDomain = "api.example.com";
  Text lobbyDomain, lobbyToken;       // empty: the question is answered with false
  std::map<Text, Text> resolvedUrls;  // an address that isn't here resolves to itself

  int32_t meetingState = PtMeetingState::kNoMeeting;
  Text currentMeeting;  // its join URL or number
  bool joinsMeetings = true;
  std::set<Text> joinLinks;  // the addresses that are links into a meeting
  std::map<int32_t, std::map<Text, Text>> pendingMeetingParams;

  std::vector<std::pair<Text, int32_t>> openedUrls;
  std::vector<Text> uiRequests;
  std::vector<Text> joined;  // empty for a started meeting
  std::vector<quol_apps::VBTelemetryEvent> vbTelemetry;
  std::vector<Text> refreshedContacts;
  std::vector<std::pair<int32_t, Text>> messagesToConf;
  std::shared_ptr<ProcessChannel> toConf;  // without one the messages are only kept above
};

// The main client of the in-process host. It is in the message queue from the start; a meeting process takes it away.
class MainClient {
 public:
  static Locked<MainClientState>::Access Lock();  // MainClient::Lock()->userId = "user-2";
  static void SetUserRecord(int32_t runningEnv, const quol_apps::VexaUserRecord& record);
  static void SetAvailable(bool available);
};

}  // namespace platform
