// The numbered messages between the main client's process and the meeting's. Each is a number and a text, sent in order and
// never answered at this level: an answer is a message of its own that carries the request's id.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct VexaHead;
class VexaServiceHelper;

enum class ProcessMessage : int32_t {
  DeepLink = 0,                      // to the meeting
  AppEventCode = 2,                  // to the meeting
  SetUserData = 3,                   // to the main client
  SetUserDataResult = 4,             // to the meeting
  GetUserData = 5,                   // to the main client
  GetUserDataResult = 6,             // to the meeting
  PostMessageToConnectApp = 7,       // both ways
  ConnectAppInPt = 8,                // to the main client
  ConnectState = 9,                  // to the meeting
  ClearConnectProp = 11,             // both ways
  ContinueLaunchAppInMeeting = 12,   // to the main client
  SetSyncedAppIdList = 17,           // to the main client
  GetSyncedAppIdList = 18,           // to the main client
  SyncedAppIdList = 19,              // to the meeting
  RefreshWuxResult = 20,             // to the meeting
  OpenUrlInSystemBrowser = 21,       // to the client itself
  JsCallToConf = 22,                 // to the meeting
  JsCallResultToPt = 23,             // to the main client
  CheckVB = 24,                      // both ways
  SetVB = 25,                        // both ways
  HandleVB = 26,                     // both ways
  LeaveOrJoinMeeting = 27,           // to the meeting
  CheckLeaveOrJoinMeetingInfo = 28,  // both ways
  ClearJoinMeetingInfo = 29,         // to the main client
  TriggerJsEvent = 30,               // both ways
  ConfigTransInfo = 31,              // both ways
  JoinMeetingAndOpenApp = 32,        // to the main client
  OpenTransferredApp = 33,           // to the meeting
  TransferredAppContext = 34,        // to the main client
  PolicyUpdated = 35,                // to the meeting
  VideoSettingsChanged = 36,         // to the main client
  AudioSettingsChanged = 37,         // to the main client
  RedPacket = 38,                    // to the meeting
  AIGenerateVBResult = 39,           // to the meeting
  JoinMeetingLink = 40,              // to the client itself
  GetEmails = 41,                    // both ways
  GetDateFormat = 42,                // both ways
  StaticResourceUpdated = 43,        // from the client itself to the meeting
  InternalHoverApps = 44,            // to the meeting
  VBTelemetry = 45,                  // to the main client
  GetStaticResource = 46,            // to the main client
  LabClientsUpdated = 47,            // from the client itself to the meeting
  ForwardUIRequest = 48,             // to the client itself
  GetMetadataConfToPt = 49,          // to the main client
};

// False when it was not sent: there is no other process, or no way to it.
bool SendToConf(ProcessMessage message, const Text& text);
bool SendToConf(ProcessMessage message, const Json::Value& json);
bool SendToPt(ProcessMessage message, const Text& text);
bool SendToPt(ProcessMessage message, const Json::Value& json);

// The same for a page's call that waits for the answer. Should none come, because the other process is gone or has lost the
// message, the call is answered 10001 after half a minute. The user's own time doesn't count: a consent is asked in between,
// and a SetVB, about which the meeting asks its user, waits for the answer or the meeting's end.
bool AskConf(const Text& requestId, ProcessMessage message, const Json::Value& json);
bool AskPt(const Text& requestId, ProcessMessage message, const Json::Value& json);
bool AskPt(const Text& requestId, ProcessMessage message, const Text& text);
// The other process has answered; whoever reads the answer sees to the call. False when the call doesn't wait any more.
bool OnAnswerOfOtherProcess(const Text& requestId);
// For a call that asks several questions, one after the other: false as well when it waits for the answer to another.
bool OnAnswerOfOtherProcess(const Text& requestId, ProcessMessage question);
// The other process is gone: answers all that wait for it.
void OnOtherProcessGone();
void ForgetAwaitedAnswers();  // the user signed off here: nobody waits any more
void FailAwaitedAnswers();    // the user signed off in the main client: the meeting's pages still wait, and hear a failure

// Handles what the other process has sent to `receiver`, the helper that serves `env`. The thread that brings it is the user
// interface's, so a long message is left to the worker loop, and what comes after it stays behind it.
void HandleInTurn(const VexaServiceHelper* receiver, VExaRunningEnv env, const Text& text, std::function<void()> handle);

// Reads a message. False, with a line in the log, when it is no JSON object.
bool ParseMessage(const Text& text, const char* reader, Json::Value& json);
inline bool ReadNonEmpty(const Json::Value& json, const char* key, Text& out) {
  return Read(json, key, out) && !out.IsEmpty();
}

// A question about the user's settings, or the answer to one.
struct UserDataMessage {
  Text reqId;
  Text type;  // one of UserData
  Text settingValue;
  // Whose settings they are. The main client says so, and the meeting repeats it with a change, which may arrive after a
  // sign-off; empty when it isn't known.
  Text userId;
};
Text ComposeVexaUserDataJson(const UserDataMessage& message);
// Leaves out what is missing or of another type.
void ParseVexaUserDataJson(const Text& text, UserDataMessage& message);

namespace UserData {
inline constexpr const char* kSetClearCacheTime = "setClearCacheTime";
inline constexpr const char* kSetKeepAppsOpen = "setKeepAppsOpen";
inline constexpr const char* kSetAutoOpenedInMeeting = "setAutoOpenedInMeeting";
inline constexpr const char* kSetAutoOpenAppInfo = "setAutoOpenAppInfo";
inline constexpr const char* kUpdateWebAutoOpenAppsInfo = "updateWebAutoOpenAppsInfo";
inline constexpr const char* kGetClearCacheTime = "getClearCacheTime";
inline constexpr const char* kGetKeepAppsOpen = "getKeepAppsOpen";
inline constexpr const char* kGetManageUrl = "getManageUrl";
inline constexpr const char* kGetAutoOpenedInMeeting = "getAutoOpenedInMeeting";
inline constexpr const char* kGetAutoOpenAppsInfo = "getAutoOpenAppsInfo";
inline constexpr const char* kGetAutoOpenAppsFeature = "getAutoOpenAppsFeature";
inline constexpr const char* kGetInstallList = "getInstallList";
inline constexpr const char* kGetHead = "getHead";
inline constexpr const char* kSignedOff = "signedOff";  // unasked: what came before this was a former user's
inline constexpr const char* kNotServed = "notServed";  // to any question, while the main client serves no apps
}  // namespace UserData

// An app's head; the icon's URL is given apart, because a head may know the file only.
Text ComposeVexaHeadJson(const VexaHead& head, const Text& iconUrl);
bool ParseVexaHeadJson(const Text& json, VexaHead& head);

// What an app says to its counterpart in the other process. A payload that is no JSON object is left out.
Text ComposeConnectAppMessage(const Text& appId, const Text& payloadJson);
bool ParseReceivedMessageFromConnectApp(const Text& text, Text& appId, Json::Value& payload);

// Ids, each followed by ";".
std::vector<Text> SplitStringList(const Text& text);
Text JoinStringList(const std::vector<Text>& list);

}  // namespace quol_apps
