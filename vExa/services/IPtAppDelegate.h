// The module's one door to the main client: its user, its state, its settings, and the way to the meeting process. A
// delegate exists in both processes; where the main client cannot be reached it answers the neutral value.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/KorString.h"
#include "platform/MeetingStates.h"
#include "platform/Telemetry.h"
#include "platform/UserRecord.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct TelemetryEvent {
  int32_t eventSource = 0;
  int32_t number2 = 0;
  int32_t number3 = 0;
  int32_t eventLocation = 0;
  int32_t eventName = 0;
};

// An app, or the meeting, is in a new state that the client may have to show.
struct AppStatusNotice {
  Text appId;
  int32_t eventCode = 0;    // the marketplace's
  int32_t clientState = 0;  // GetPtAppState
  bool meetingEnded = false;
};

class IPtAppDelegate {
 public:
  virtual ~IPtAppDelegate() = default;

  virtual bool SendTelemetryEvent(const TelemetryEvent& event) = 0;
  virtual bool LogVirtualBackgroundTelemetry(const VBTelemetryEvent& event) = 0;
  virtual int32_t GetPtAppStatusCode() = 0;  // the marketplace's "sns"

  virtual Text GetCurrentUserId() = 0;
  virtual Text GetCurrentUserJid() = 0;
  virtual Text GetCurrentUserText() = 0;  // the domain of the user's jid
  virtual Text GetCurrentUserName() = 0;
  virtual Text GetCurrentUserAvatarPath() = 0;
  virtual bool IsNotificationSuppressed() = 0;  // do not disturb

  virtual bool IsInMeeting() = 0;
  virtual int32_t GetMeetingState() = 0;  // a PtMeetingState
  // JSON text {"dateFormat", "dateFormatMMdd", "shortDateFormat", "is24TimeFormat", "isLogEnabled"}; may stay untouched.
  virtual void GetDateFormat(Text& settings) = 0;
  virtual bool IsCurrentMeeting(const Text& urlOrNumber) = 0;
  virtual bool JoinMeeting(const Text& joinUrl) = 0;    // an empty URL starts a new meeting
  virtual bool JoinMeetingByLink(const Text& url) = 0;  // false: no such link
  virtual bool OpenUrlInSystemBrowser(const Text& url) = 0;
  virtual void GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& params) = 0;  // adds to the map
  virtual void ClearPendingMeetingParams(int32_t kind) = 0;

  virtual bool GetLobbyDomain(Text& domain) = 0;
  virtual bool GetLobbyToken(Text& token) = 0;
  virtual int32_t GetPtAppState() = 0;  // a VexaEnableState
  virtual bool SendMessageToConf(int32_t type, const Text& text) = 0;
  virtual VexaUserRecordPtr GetUserRecord(VExaRunningEnv env) = 0;

  // Settings of the signed-in user. False without one: then nothing was read or written.
  virtual bool SetClearCacheTime(const Text& seconds) = 0;
  virtual int64_t GetClearCacheTime() = 0;
  virtual bool SetVexaBoolSetting(bool value, const Text& name) = 0;
  virtual bool SetVexaStringSetting(const Text& name, const Text& value) = 0;
  virtual bool GetVexaBoolSetting(const Text& name, bool& value) = 0;
  virtual bool GetVexaStringSetting(const Text& name, Text& value) = 0;

  virtual Text GetMyEmail() = 0;
  virtual bool IsContactFlagSet(const Text& jid) = 0;
  virtual int32_t JoinSpot(const Text& spotId, const Text& webData) = 0;
  virtual int32_t JoinHuddleByChannel(const Text& channelId, const Text& webData) = 0;
  virtual int32_t SetHuddleActiveAlertGroup(const Text& channelId, bool active) = 0;
  virtual int32_t IsShowHuddleButton(const Text& channelId) = 0;
  virtual Text GetCurrentMeetingInfo(int32_t& number) = 0;
  virtual bool IsHuddleNotifyWhenActive(const Text& channelId) = 0;

  // The context of an app that another client handed over.
  virtual void OnTransferredAppContext(const Text& response) = 0;
  virtual void OnTransferredAppContextForApp(const Text& appId, const Text& response) = 0;
  virtual void NotifyAppStatusToHost(const AppStatusNotice& notice) = 0;

  virtual bool IsLoggedIn() = 0;
  virtual Text GetEmailByJID(const Text& jid, bool& needRefresh) = 0;
  virtual bool RefreshContactCards(const std::vector<Text>& jids) = 0;
  virtual Text ResolvePtUrl(const Text& url) = 0;
  virtual uint32_t IsStaticResourceFeatureOn(uint64_t flags) = 0;
  virtual Text GetPtClientText() = 0;      // the web domain
  virtual bool IsPtAccountStateTwo() = 0;  // apps may be shared
  virtual Text GetQuolApiDomain() = 0;
  virtual void RunPtUiRequest() = 0;
  virtual void RunPtUiRequestWithArg(const Text& argument) = 0;
  virtual std::vector<int64_t> GetCurrentUserHeaderList() = 0;
  virtual int32_t GetPtAppOption() = 0;
};

}  // namespace quol_apps
