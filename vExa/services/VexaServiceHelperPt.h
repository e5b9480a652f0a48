// The service helper of the main client's process: of its main window, its phone and its contact centre.
#pragma once

#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

// And what those of the main client add to it.
struct PtServiceDataOfUser {
  // The answer to a head request comes back under our id, so the lookup runs from ours to the
  // meeting's. Look up with find: operator[] on an unknown id would add an entry with an empty
  // meeting id.
  std::map<Text, Text> mPendingHeadRequests;  // our request id -> the meeting's
  std::vector<VexaNavAppItem> mGlobalNavApps;
};

// The per-user data is a private base, so outside code can't reach it through the helper, and it
// can be reset in one assignment of a fresh PtServiceDataOfUser. It is built after
// VexaServiceHelper and destroyed before it, so the base's constructor and destructor must not
// depend on it.
class VexaServiceHelperPt : public VexaServiceHelper, private PtServiceDataOfUser {
 public:
  explicit VexaServiceHelperPt(uint32_t serviceType);
  ~VexaServiceHelperPt() override;

  // Work that needs the overrides below has to happen before destruction: once this class's
  // destructor has run, virtual calls from the base destructor no longer reach them.
  void Retire() override;

  // --- IVexaService
  void JoinMeetingAndOpenApp() override;
  void DeliverPendingMtgParams() override;
  void ClearMeetingEnvAppStates() override;
  int64_t GetClearCacheTime(Text& requestId) override;
  int64_t SetClearCacheTime(Text& requestId) override;
  bool SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) override;
  // openType is a number, while SetAutoOpenedInMeeting takes a bool. A bool passed here compiles
  // without complaint, true arriving as open type 1.
  bool SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) override;
  bool GetGlobalNavAppsFeature() override;
  int32_t OpenDrumelonAppNotification(const Text& appId, const Text& invitationId, Text& requestId) override;
  bool IsLabAppAt2Enabled() override;
  bool GetLabAppInfo(const Text& appId, VexaLabAppInfo& app) override;
  void TriggerJsEventOnKvtuKWE(const Text& eventData) override;
  void OnJsSdkCallReturnFromUI(const Text& requestId, int32_t errorType, const Text& text,
                               const JsCallUIResult& result) override;
  void OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t errorType,
                                      const JsCallConsentRequest& request) override;
  uint32_t InitVexaService() override;
  void SignOff() override;
  void NotifyRefreshWUXResult(uint32_t result) override;
  void NotifyRefreshingWUX() override;
  void OnMeetingStatusChanged(uint32_t status) override;
  void OnDeepLinkVexas(const DeepLinkInfo& link) override;
  void OnVexaNotifyMarketplaceSettings(const Text& json) override;
  void ForwardRedPacketToConf(const Text& json) override;
  void OnAIGenerateVBResult(const Text& json) override;
  void HandleVexaStaticResourceUpdated(const Text& unused, const std::vector<Text>& appIds) override;
  void HandleVexaLabClientsUpdated(const Text& json) override;
  void OnAppInvitationSent(const Text& appId, const Text& invitationUUID, uint32_t invitedUserCount) override;
  void GetVexaStaticResource(const Text& appId, uint32_t kind) override;
  // Entry point for what the meeting sends: type selects the handler, as in FindHandler, and text
  // is the body that handler has to parse.
  void OnConfMessageReceived(int32_t type, const Text& text) override;
  void OpenTransferredAppForQH(const VexaTransferredAppInfo& app) override;
  bool GetEmojiInfo(const Text& text, EmojiInfo& emoji, uint32_t skinTone) override;
  void UpdateWebAutoOpenAppsInfo(const std::vector<WebAutoOpenInfo>& apps) override;
  int32_t GetPtAppOption() override;
  // The list can come in several pages. Until a call has lastPage true, an app that is absent from
  // the pages so far can't be taken as not installed.
  void OnGetInstallAppsListInfo(const std::vector<VexaHead>& apps, const Text& pageBody, bool lastPage) override;
  void OnUpdateGlobalNavAppsList(const std::vector<VexaNavAppItem>& apps, const Text& lastBody) override;
  void ResetConnectedAppStatus(const Text& appId) override;
  // appId is taken by value, so it stays usable even if the caller passed the id held in a
  // connection record that is erased while the app ends.
  void EndApp(Text appId, VExaRunningEnv env) override;
  void OnGetVexaHead(const Text& requestId, const VexaHead& head) override;
  bool OnGetAppContextDone(const Text& requestId, VExaRunningEnv runningEnv, const VexaContext& context,
                           const Text& meetingToken, int32_t code) override;
  uint32_t HandleConnectJsApi(const Text& appId, const Text& webviewId, const Text& url) override;
  bool IsMeetingEnded() override;
  Text GetCurrentUserId() override;
  void OnPolicyUpdated(const std::set<int32_t>& policyIds) override;
  bool CanShowNotification() override;
  bool IsConfService() override;
  bool PostMessageToConnectApp(const Text& appId, const Text& payloadJson) override;

  // --- Calls of the main client's pages that only the meeting can serve. False: nothing was sent, the caller answers.
  // Otherwise the meeting does, or OnOtherProcessGone.
  virtual bool OnAudioVideoSettingsConsentResult(const Text& requestId, const Text& appId, const Text& appName,
                                                 const Text& funcName, const Text& extraData, uint32_t action,
                                                 int32_t& code);
  virtual bool SendMessageToConf(const Text& requestId, const J2CAPIInfo& call);
  // What the meeting is asked about a virtual background.
  enum VBAction : int32_t {
    // These numbers go to another process, so both sides must agree on them: add new ones at the
    // end and don't renumber. Counting starts at 1, so a zeroed action matches none of them.
    kRemoveVB = 1,
    kSetBlur = 2,
    kSetVB = 3,
    kListVB = 4,
    kGetCurrentVB = 5,
    kGetVBData = 6,
    kAddVB = 7,
    kDeleteVB = 8,
    kCheckDeleteVB = 9,
  };
  // The action is a plain int32_t, so the compiler doesn't check it against VBAction: 0 or 10
  // would compile though neither is listed.
  virtual bool SendIpcToConfToCheckVB(const Text& requestId, int32_t action);
  virtual bool SendIpcToCheckLeaveMeetingInfo(const Text& requestId, const Text& guid, const Text& funcName);
  virtual bool SendIpcToCheckJoinMeetingInfo(const Text& requestId, const Text& guid, const Text& joinURL,
                                             const Text& funcName);
  virtual bool SendIpcToConfToSetVB(const Text& requestId, int32_t action, const JsCallConsentRequest& request);
  virtual bool SendIpcToConfToHandleVB(Text requestId, Text jsonData, int32_t action, const Text& webviewId);

  static bool SendConnectStateToConf(const Text& appId, const Text& targetWebviewId, bool connected);

  // The meeting hears last that the user has gone, and which connections have ended with that.
  static std::vector<VexaConnectStatus> TakeConnections();
  // Call TakeConnections first, while the connections are still recorded, and pass its list here
  // once the rest of the sign-off is done. Both are static, so neither relies on the helper's
  // per-user fields, which may be reset by then.
  static void TellConfOfSignOff(const std::vector<VexaConnectStatus>& connections);

 private:
  // Zero is a real cause here, so a value left at zero reads as asked by the meeting.
  enum StaticResourceCause : uint32_t { kAskedByMeeting = 0, kPushedByMarketplace = 1 };

  struct MessageHandler;
  // Returns a pointer, so a caller must allow for null when a type has no handler. MessageHandler
  // is nested so that it may name the private handlers below.
  static const MessageHandler* FindHandler(int32_t type);

  void TellConfOfAutoOpen(const Text& requestId, const Text& appId, int32_t openType, bool isSet);
  // opens and isSet are neighbouring bools: swapping them compiles and changes the meaning of the
  // message.
  void TellConfOfOlderAutoOpen(const Text& requestId, const Text& appId, bool opens, bool isSet);
  static void TellConfOfEnd(const VexaConnectStatus& connection);
  void SendAppEventCodeToConf(const Text& appId, const Text& appName, int32_t eventCode);
  void ReportAppEvent(const Text& appId, const Text& appName, int32_t code);
  void ForgetApp(const Text& appId);
  bool StoreClearCacheTimeNow(int64_t& seconds);
  void TellConfOfRefusal(const Text& requestId, const J2CAPIInfo& call, const JsCallConsentRequest& request, int32_t code);
  // Static, so it works from its arguments alone. The four texts share one type, and the compiler
  // won't notice a wrong order. The caller owns the returned value and can add fields before
  // sending.
  static Json::Value ComposeJsCall(const Text& requestId, const Text& appId, const Text& appName, const Text& funcName);
  void TellConfOfUser();
  void SendUserData(ProcessMessage message, const Text& requestId, const char* type, const Text& value);

  // What the meeting sends, one handler a message.
  void TellConfOfNoService(const UserDataMessage& question);
  // The handlers return nothing, so a handler that fails or refuses can't tell its caller; an
  // answer the meeting waits for has to be sent as a message.
  void HandleSetUserData(const Text& text);
  void HandleGetUserData(const Text& text);
  // The answer comes later, in OnGetVexaHead. If the meeting asks under "m1" and we ask under
  // "p7", mPendingHeadRequests holds p7 -> m1, and the head that arrives for p7 is returned as the
  // answer to m1.
  void HandleGetHead(const UserDataMessage& request);
  void HandleMessageToConnectApp(const Text& text);
  void HandleConnectAppFromConf(const Text& text);
  void HandleVexaClearConnectProp(const Text& text);
  void HandleContinueLaunchAppInMeeting(const Text& text);
  void HandleSetSyncedAppIdList(const Text& text);
  void HandleGetSyncedAppIdList(const Text& text);
  void HandleVexaJsonMessageFromConf(const Text& text);
  // Takes JSON that is already parsed, unlike the handlers around it, so the caller must have
  // parsed and checked the text first.
  void AskSettingsConsent(const Text& requestId, const Json::Value& json, ConsentItem item);
  // Despite the likeness in name, this and the two below run opposite to the public SendIpc calls:
  // those send to the meeting, these receive from it.
  void HandleSendIpcToCheckVB(const Text& text);
  void HandleSendIpcToSetVB(const Text& text);
  void HandleSendIpcToHandleVB(const Text& text);
  void HandleSendIpcToCheckLeaveOrJoinMeetingInfo(const Text& text);
  void HandleClearJoinMeetingInfo(const Text& text);
  void HandleJoinMeetingAndOpenApp(const Text& text);
  void HandleOnGetTransferredAppContextFromConf(const Text& text);
  void HandleVideoSettingsChanged(const Text& text);
  void HandleAudioSettingsChanged(const Text& text);
  void HandleGetEmails(const Text& text);
  void HandleGetDateFormat(const Text& text);
  void HandleVBTelemetry(const Text& text);
  void HandleGetStaticResource(const Text& text);
  void HandleGetVexaMetadataFromConf(const Text& text);
};

}  // namespace quol_apps
