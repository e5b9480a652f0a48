// The main client through the API that it offers to its modules.
#pragma once

#include "vExa/services/IPtAppDelegate.h"

namespace quol_apps {

// Adds no fields of its own, so an instance carries no state of the client and need not be
// replaced when the client goes and comes back. A delegate that knows more can derive from it and
// override the defaults.
class VexaPtAppDelegate : public IPtAppDelegate {
 public:
  bool SendTelemetryEvent(const TelemetryEvent& event) override;
  bool LogVirtualBackgroundTelemetry(const VBTelemetryEvent& event) override;
  int32_t GetPtAppStatusCode() override;
  Text GetCurrentUserId() override;
  Text GetCurrentUserJid() override;
  Text GetCurrentUserText() override;
  Text GetCurrentUserName() override;
  Text GetCurrentUserAvatarPath() override;
  bool IsNotificationSuppressed() override;
  bool IsInMeeting() override;
  // One of kNoMeeting, kOnTheWay and kInMeeting.
  int32_t GetMeetingState() override;
  void GetDateFormat(Text& settings) override;
  bool IsCurrentMeeting(const Text& urlOrNumber) override;
  // An empty joinUrl starts a new meeting, so check for an empty text first where only joining is
  // meant.
  bool JoinMeeting(const Text& joinUrl) override;
  bool JoinMeetingByLink(const Text& url) override;
  bool OpenUrlInSystemBrowser(const Text& url) override;
  void GetPendingMeetingParams(int32_t kind, std::map<Text, Text>& params) override;
  void ClearPendingMeetingParams(int32_t kind) override;
  bool GetLobbyDomain(Text& domain) override;
  bool GetLobbyToken(Text& token) override;
  int32_t GetPtAppState() override;
  bool SendMessageToConf(int32_t type, const Text& text) override;
  // Gives the empty record where the client has none.
  VexaUserRecordPtr GetUserRecord(VExaRunningEnv env) override;
  bool SetClearCacheTime(const Text& seconds) override;
  int64_t GetClearCacheTime() override;
  // The value comes first here, while SetVexaStringSetting takes the name first. Both answer false
  // when nobody is signed in.
  bool SetVexaBoolSetting(bool value, const Text& name) override;
  bool SetVexaStringSetting(const Text& name, const Text& value) override;
  // True with value false can also mean that the setting was never stored. False means that there
  // was no signed-in user, property store or account data to ask.
  bool GetVexaBoolSetting(const Text& name, bool& value) override;
  // True does not prove that an entry exists: it is also the answer when the account has been
  // asked and had none.
  bool GetVexaStringSetting(const Text& name, Text& value) override;
  Text GetMyEmail() override;
  bool IsContactFlagSet(const Text& jid) override;
  int32_t JoinSpot(const Text& spotId, const Text& webData) override;
  int32_t JoinHuddleByChannel(const Text& channelId, const Text& webData) override;
  int32_t SetHuddleActiveAlertGroup(const Text& channelId, bool active) override;
  int32_t IsShowHuddleButton(const Text& channelId) override;
  // Gives an empty text and number 0 unless a derived delegate overrides it.
  Text GetCurrentMeetingInfo(int32_t& number) override;
  bool IsHuddleNotifyWhenActive(const Text& channelId) override;
  void OnTransferredAppContext(const Text& response) override;
  void OnTransferredAppContextForApp(const Text& appId, const Text& response) override;
  void NotifyAppStatusToHost(const AppStatusNotice& notice) override;
  bool IsLoggedIn() override;
  // needRefresh is overwritten on each call and is true only together with a contact whose flag is
  // set.
  Text GetEmailByJID(const Text& jid, bool& needRefresh) override;
  bool RefreshContactCards(const std::vector<Text>& jids) override;
  Text ResolvePtUrl(const Text& url) override;
  // Non-zero means on; it is not a count or a plain 1.
  uint32_t IsStaticResourceFeatureOn(uint64_t flags) override;
  Text GetPtClientText() override;
  bool IsPtAccountStateTwo() override;
  Text GetQuolApiDomain() override;
  void RunPtUiRequest() override;
  void RunPtUiRequestWithArg(const Text& argument) override;
  std::vector<int64_t> GetCurrentUserHeaderList() override;
  int32_t GetPtAppOption() override;
};

}  // namespace quol_apps
