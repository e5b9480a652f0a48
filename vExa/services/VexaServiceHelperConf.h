// The service helper of a meeting.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/Time.h"
#include "vExa/core/HostRequests.h"
#include "vExa/core/RunLoopTimer.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/ContentApps.h"
#include "vExa/services/DeferredReports.h"
#include "vExa/services/MediaStreamApps.h"
#include "vExa/services/ParticipantPhotos.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/SharedBackgrounds.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

class Answered;
class ApiCall;
struct CollaborateRequest;
struct JoinLeaveMeetingInfo;
struct MeetingAttrToServerStruct;

// The user's settings, as the main client has told them.
struct SettingsFromPt {
  std::vector<Text> mAutoOpenInMeeting;  // before the list has come, what changed meanwhile
  bool mAutoOpenInMeetingReceived = false;
  std::optional<std::vector<AutoOpenAppInfo>> mAutoOpenInfos;  // none before they have come
  bool mSyncedAppIdListReceived = false;                       // into the data cache
  std::set<Text> mLvsxAutoOpenRequests;  // our questions for the apps that open when the meeting begins
  Text mSettingsUserId;                  // whose they are
};

// What this service keeps for one meeting, and not for the next one in its place.
struct ServiceDataOfMeeting {
  struct EmailPrompt {
    uint32_t requesterId;
    Text appId;
    Kor::Time shown;
  };

  Text mLastGalleryOrder;                      // as pages were told it
  Text mToldBreakoutRoom;                      // the UUID of the room that I am in, as pages know it
  std::unordered_map<Text, Text> mToastInfos;  // by app id
  std::set<Text> mToastRequestsInFlight;       // app ids
  std::vector<EmailPrompt> mEmailPrompts;      // participants' questions for my address that I have yet to answer
};

class VexaServiceHelperConf : public VexaServiceHelper, private SettingsFromPt, private ServiceDataOfMeeting {
 public:
  VexaServiceHelperConf();
  ~VexaServiceHelperConf() override;

  // --- Its life and the meeting's state
  void Start() override;
  void Retire() override;
  void SignOff() override;
  void SetVexaUISink(IVexaServiceUISink* sink) override;
  uint32_t InitVexaService() override;
  void ReloadEnvData() override;
  void ResetMeetingEnvData() override;
  bool IsConfService() override;
  bool ClearJoinMeetingAndOpenAppInfo() override;
  uint32_t QueryMeetingFlag(uint32_t value) override;
  bool IsPushAppEnabledInWebinar(const Text& appId) override;
  bool IsMeetingLauncherSource() override;
  Text GetMeetingLauncherUrl() override;
  void ClearMeetingEnvTokens() override;
  int32_t GetParticipantAccountIdByUUID(const Text& participantUUID, Text& accountId) override;
  int32_t GetParticipantUserIdByUUID(const Text& participantUUID, uint32_t& userId) override;
  uint32_t ForwardToMeetingUI(uint32_t request, const Text& arguments) override;
  bool GetEnvRecordText20(Text& appId) override;
  void OnChatMessage(const Text& message) override;
  void AddMeetingBridgeEventSink(IKorConfUIAPI* sink) override;
  void RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) override;
  void OnJsSdkCallReturnFromUI(const Text& requestId, int32_t errorType, const Text& text,
                               const JsCallUIResult& result) override;
  void OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t errorType,
                                      const JsCallConsentRequest& request) override;
  void SetRenderedAppState(const Text& appId, const Text& view, const Text& webviewId, uint32_t cutout) override;
  void RemoveRenderedAppState(const Text& appId) override;
  Text GetRenderedAppView(const Text& appId) override;
  void GetVexaStaticResource(const Text& appId, uint32_t kind) override;
  void UpdateMainMeetingUUID() override;
  void SetBoReady() override;
  void GetEmojiCategoryList(Text& json) override;
  bool IsKnownEmoji(const Text& text) override;
  MeetingLabAppInfo GetMeetingLabAppInfo(uint32_t kind) override;
  void OnGetVexaHead(const Text& requestId, const VexaHead& head) override;
  bool IsMyselfHost() override;
  Text GetCurrentUserId() override;
  const Text& MainClientsUser() const { return mSettingsUserId; }  // empty when it isn't known
  Text GetAuthStatus(const Text& appId) override;
  void ClearVexaConnectProp(const Text& appId) override;
  bool PostMessageToConnectApp(const Text& appId, const Text& payloadJson) override;
  void RemoveRunningAppRecord(const Text& appId, const Text& webviewId) override;
  void EndApp(Text appId, VExaRunningEnv env) override;

  // --- IVexaService: settings, which the main client keeps, and the meeting's own
  bool GetToastInfo(const Text& appId, Text& toast, Text& requestId) override;
  bool GetInstallAppsListInfo(std::vector<VexaHead>& known) override;
  void ContinueLaunchAppInMeeting() override;
  int64_t GetClearCacheTime(Text& requestId) override;
  int64_t SetClearCacheTime(Text& requestId) override;
  bool GetManageUrl(Text& url, Text& requestId) override;
  bool GetKeepAppsOpen(Text& requestId) override;
  bool SetKeepAppsOpen(bool keep, Text& requestId) override;
  bool SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) override;
  bool GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) override;
  bool SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) override;
  bool GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) override;
  bool GetAutoOpenRecords(std::vector<AutoOpenAppInfo>& records) override;
  bool GetAutoOpenAppsFeature(Text& requestId) override;
  uint32_t GetCollapseToolTipPromptState() override;
  void SetCollapseToolTipPromptState() override;
  uint32_t GetCollaborateToolTipPromptState() override;
  void SetCollaborateToolTipPromptState() override;
  void GetSyncedAppIdList(std::vector<Text>& appIds) override;
  void SetSyncedAppIdList(const std::vector<Text>& appIds) override;
  uint32_t GetBulletChecked() override;
  bool SetBulletChecked(bool checked) override;
  void QueueAutoOpenStateCall(const J2CAPIInfo& call, const Text& requestId) override;
  Answered SetAutoOpenState(ApiCall& call, int32_t type) override;  // a body: it answers once the main client has decided

  // --- IVexaService: messages of the main client
  void HandleMessageFromPt(int32_t type, const Text& text) override;

  // --- IVexaService: events for pages
  void TriggerJsEventOnLeaveBoMeeting() override;
  void TriggerJsEventOnMeetingConfigChanged(const BreakoutRoomChangeRecord& change) override;
  void TriggerJsEventOnMyVideoChange() override;
  void TriggerJsEventOnMyAudioChange() override;
  void TriggerJsEventOnCollaborateChange(const Text& appId, uint32_t action) override;
  void TriggerJsEventOnMeetingViewChange(int32_t viewCode) override;
  void TriggerJsEventOnGalleryPageChange(uint32_t newPage, uint32_t totalPages) override;
  void TriggerJsEventOnGalleryOrder() override;
  void TriggerJsEventOnEmojiReaction(uint32_t userId, const Text& emoji, uint32_t skinTone) override;
  void NotifyLauncherAppRefreshOnMyUserContextChange(const Text& appId, const Text& webviewId) override;
  void TriggerJsEventOnDocTimerClicked() override;
  void TriggerJsEventOnPtStatusChange(uint32_t status, const Text& signedOutUserId, const Text& signedInUserId) override;
  void TriggerJsEventOnActiveSpeakerChange(const std::vector<ActiveSpeakerInfo>& speakers) override;
  void TriggerJsEventOnReaction(uint32_t userId, uint32_t reactionType, const Text& unicode) override;
  void TriggerJsEventOnFeedbackReaction(uint32_t userId, uint32_t feedback, bool isAttendee) override;
  void TriggerJsEventOnCloudRecording(uint32_t code) override;
  void OnParticipantChange(const std::vector<ParticipantChangeInfo>& changes) override;
  void TriggerJsEventOnMyUserContextChange(const Text& role, bool roleChanged) override;
  void TriggerJsEventOnRenderedAppOpened(const Text& appId, const Text& webviewId, bool byInvitation) override;
  void TriggerJsEventOnHighlightedUserChange(uint32_t userId) override;
  void OnPolicyUpdated(const std::set<int32_t>& policyIds) override;

  // --- IVexaService: collaboration, shared apps and invitations
  bool UpdateOpenedAppMeetingAttr(const Text& appId) override;
  bool CanSendAppInvitation(const Text& appId) override;
  int32_t InviteCollaboration(const Text& appId, bool end, bool confirmed) override;
  bool CanCollaborate(const Text& appId) override;
  int32_t LaunchAppInMeeting(const OpenAppParam& param, uint32_t kind, Text& requestId) override;
  bool GetShareInfoMeetingAttr(VexaShareInfoAttr& attr) override;
  bool UpdateShareInfoMeetingAttr(const Text& appId, uint32_t kind) override;
  bool IsCollaborateSupported() override;
  bool GetCollaborativeAppsListInfo(std::vector<VexaHead>& known) override;
  bool GetCollaborationData(uint32_t kind, VexaCollaborationData& data) override;
  void HandleJ2cShareMyEmailRequestResult(uint32_t requesterId, const Text& appId, int32_t result) override;
  bool SendAppInvitationToAll(const VexaShareInfo& info, const Text& notice, uint32_t target) override;
  bool SendAppInvitationToIndividuals(uint32_t target, const VexaShareInfo& info, const Text& notice,
                                      const std::vector<uint32_t>& userIds, std::vector<uint32_t>& failed) override;
  Text GetAppInvitationSentNotice() override;
  void OnGetCollaborativeAppsListInfo(const std::vector<VexaHead>& apps) override;
  void HandleMeetingAttr(const Text& appId, const Text& attr, const Text& collaborateUUID, bool success, int32_t code,
                         uint32_t kind) override;

  // --- IVexaService: dynamic indicators
  bool GetTimerSecs(const Text& appId, uint64_t& seconds, Text& text, bool& overtime) override;
  bool GetDynamicIndicatorList(std::map<Text, DynamicIndicatorInfo>& indicators) override;
  bool RemoveAndSendDynamicIndicator(const Text& appId) override;
  bool CanRemoveDynamicIndicator(const Text& appId) override;

  // --- IVexaService: photos
  void SetPhotoRequestAllowed(uint32_t userId, const Text& appId, bool allowed) override;
  void HandleVexaPhotoCmd(uint32_t senderId, const Text& json) override;
  bool OnTakeMyPhotoData(const VexaCameraFrame* frame) override;
  bool ComposeNextPhotoRequest(bool withImage, const Text& url, const Text& text, uint32_t alg, uint32_t generateKey,
                               Text& json, uint32_t& receiverId) override;

  // --- IVexaService: backgrounds and foregrounds
  uint32_t GetPersistentVirtualForeground() override;
  bool ShareVirtualBackground(const Text& path, const Text& appId, uint32_t target,
                              const std::vector<uint32_t>& userIds) override;
  uint32_t RunDownloadCallback(const Text& downloadId, uint32_t result) override;
  bool HandleVexaMeetingRequest(bool success, const Text& uploadId, uint32_t number, const Text& downloadUrl, uint32_t alg,
                                uint32_t generateKey) override;
  int32_t RemoveVirtualForeground() override;
  bool DownloadVirtualBackground(const Text& key, const SharedVBOffer& offer) override;
  Text GetDownloadedVirtualBackgroundPath(const Text& key) override;
  bool DownloadSharedVirtualBackground(const Text& appId) override;
  bool GetSharedVirtualBackgroundFiles(std::map<Text, Text>& files) override;
  bool IsVirtualBackgroundSharingApp(const Text& appId) override;

  // --- IVexaService: live media streams to apps
  void AutoOpenForLvsxApp() override;
  CollaborateEntry GetMeetingRecordByKind(uint32_t userId) override;
  std::map<uint32_t, CollaborateEntry> GetMeetingRecordMap() override;
  uint32_t QueryMeetingIntValue(uint32_t userId) override;
  ILvsxService* GetLvsxService() override;
  bool GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) override;
  uint32_t UpdateLvsxAppState(uint32_t owner, const Text& appId, uint32_t action) override;
  void GetLvsxAppList(std::vector<Text>& appIds) override;
  uint32_t GetLvsxMode() override;
  void SetLvsxMode(uint32_t mode) override;
  void RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t owner, bool allow) override;
  bool RequestLvsxAppsInfo(const std::vector<Text>& appIds) override;
  uint32_t GetMyCollaborationRole() override;
  uint32_t GetLvsxAppAccessState() override;
  bool IsLvsxFeatureEnabled() override;
  void UpdateLvsxAANInfoForOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) override;
  uint32_t GetAANState() override;
  uint32_t SetAANState(uint32_t value) override;
  Text GetLvsxUserText() override;
  bool QueryLvsxFlag() override;
  void OnGetVexaLvsxInfo(bool success, const Text& requestId, const std::vector<VexaLvsxAppInfo>& apps) override;
  bool StartLvsx(const Text& appId) override;
  bool StopLvsx(const Text& appId) override;
  void PauseLvsx(const Text& appId, int32_t& code) override;
  void ResumeLvsx(const Text& appId, int32_t& code) override;

  // --- Calls that run in the meeting. Each is a body.
  Answered GetVideoSettings(ApiCall& call);
  Answered GetAudioSettings(ApiCall& call);
  Answered SetVideoSettings(ApiCall& call);  // asks for the user's consent; a call of the main client is asked about there
  Answered SetAudioSettings(ApiCall& call);
  Answered ApplyVideoSettings(ApiCall& call);  // after the consent
  Answered ApplyAudioSettings(ApiCall& call);
  void DropSettingsRequest(const Text& requestId);  // the consent was refused
  Answered JoinMeeting(ApiCall& call, const JoinLeaveMeetingInfo& info);
  Answered LeaveMeeting(ApiCall& call, const JoinLeaveMeetingInfo& info);

  // --- My audio, video and cameras. Pages know a camera by an id of ours, which lasts while the camera does.
  Text ComposeVideoSettingsJson(const std::vector<int32_t>& policyIds);
  Text ComposeAudioSettingsJson(const std::vector<int32_t>& policyIds);
  Text ComposeCameraListJson();
  Text ComposeMyMediaJson();
  bool SetMyVideoSize(uint32_t width, uint32_t height);  // false when it is the same as before
  void UpdateCameraMap(const std::vector<CameraDeviceRecord>& cameras);
  const std::map<Text, CameraDeviceRecord>& GetCameraMap() const { return mCameraDeviceMap; }
  bool FindCameraDeviceId(const Text& appCameraId, Text& deviceId) const;
  int32_t FindLiveCamera(const Text& deviceId, CameraDeviceRecord& camera) const;

  // --- Events of the meeting
  void OnWaitingRoomParticipantJoin(const Text& participantUUID, const Text& screenName, bool putFromMainMeeting);
  void OnWaitingRoomParticipantLeave(const Text& participantUUID, const Text& screenName);
  static Text ComposeWaitingRoomStateJson();
  enum VexaShareStatus : uint32_t {
    kShareStarted = 1,
    kShareStopped = 2,
    kOwnShareStarted = 3,
    kOwnShareStopped = 4,
    kOwnSoundStarted = 5,  // sound: the computer's, shared without a screen or with one
    kOwnSoundStopped = 6,
    kSoundStarted = 7,
    kSoundStopped = 8,
    kShareSoundChanged = 9,
    kShareResized = 10,
    kLocalShareStarted = 11,
    kLocalShareStopped = 12,
  };
  void OnShareStatusChange(uint32_t status, uint32_t userId);
  void OnRoomLeft(uint32_t confInstType);
  void OnMeetingQueryStatusChange(uint32_t status, bool isSummary);
  void OnQuerySummarySwitchChange(bool isSummary, bool enabled);
  void OnHostCohostChange();
  void OnParticipantDetails(const Text& email);
  static bool GetMeetingInviteesNodeIds(const Text& confUserId, const Text& encryptedEmail, std::vector<uint32_t>& nodeIds);
  // `fromConfigCheck`: the launcher's page has just been configured.
  void NotifyLauncherAppRefreshOnMyUserContextChange(const Text& appId, const Text& webviewId, bool fromConfigCheck);
  bool TakeLauncherRefreshPending() { return std::exchange(mLauncherRefreshPending, false); }
  void AutoOpenAppsInMeeting();

  // --- Between participants: the instances of one app talk through the meeting
  enum PeerCommand : uint32_t { kAppData = 1, kEmailRequest = 2, kEmailResult = 3, kSharedBackground = 4 };
  static constexpr uint32_t kToEverybody = 0;  // in place of a receiver's id
  bool SendVexaCmdMessage(uint32_t receiverId, const Text& appId, uint32_t type, const Text& payload);
  void OnVexaCmdDataReceived(uint32_t senderId, const std::map<Text, Text>& command);
  // The participants' e-mail addresses, for a page: each participant is asked, and the answers are that page's alone.
  static constexpr size_t kLongestReasonForAsking = 280;
  bool AskForEmails(const PageRef& page, const Text& question);
  void OnParticipantSharedEmail(const Text& requestId, uint32_t userId, const Text& email);  // empty: there is none
  static Text ComposeParticipantEmailResult(uint32_t userId, uint32_t code, const Text& email);
  void ForwardMessageToConnectApp(const Text& appId, const Text& payload);
  void OnMeetingUserToken(uint32_t tokenRequestNumber, const Text& token);  // empty: there is none

  // --- Collaboration, shared apps and invitations
  static VexaCollaborationData ParseCollaborationData(const MeetingCollaborationRecord& record);
  bool GetAnyCollaborationData(uint32_t& kind, VexaCollaborationData& data);
  bool IsAppInCollaborationList(const Text& appId);
  void SendCollaborateChangeEvent(const Text& appId, uint32_t action, const Text& collaborateUUID);
  void OnCollaborationSpecificStateChange();
  // An upload into the meeting's chat. HandleVexaMeetingRequest hears of its end.
  static bool SendFileToMeetingChat(const Text& path, uint32_t target, Text& uploadId);
  bool CanUpdateShareInfoAttr(const Text& appId, uint32_t kind);
  bool SendMeetingAttrToServer(const MeetingAttrToServerStruct& attr);
  // The payload goes to the other page of an app that is rendered into the meeting.
  bool DeliverMessageToConnectedApp(const Text& appId, const Json::Value& payload, const Text& senderWebviewId);
  void OnToastInfo(const Text& appId, const Text& message);  // empty: the marketplace has none
  void ForgetToastInfo(const Text& appId);

  // --- Dynamic indicators
  // The meeting answers a request under its own number.
  bool SendIndicatorRequest(const Text& requestId,
                            const std::function<bool(IConfAppDelegate& meeting, uint32_t& number)>& send);
  void CompletePendingMeetingRequest(uint32_t number, bool failed, int32_t errorCode);
  bool SendDynamicIndicatorRequest(const Text& appId, const Text& requestId);  // removes the app's indicator
  bool RemoveDynamicIndicatorOfApp(const Text& appId, int32_t& code);          // may I?
  bool CanUpdateTimerSetting(const Text& appId, int32_t& code);
  bool FindDynamicIndicator(Text appId, DynamicIndicatorInfo& indicator);
  Text ComposeDynamicIndicatorStr(const DynamicIndicatorInfo& info, int32_t previousAction, uint64_t value,
                                  uint64_t extendTime, bool overtime);
  Text ComposeDynamicIndicatorJson(const Text& appId);
  void OnVexasTimerUpdateIndication(const tqv::timer_update_data_t& previous, const tqv::timer_update_data_t& current,
                                    uint32_t confInstType);
  void RunDeferredTimerUpdates();  // I am in another conference instance now
  void AddIndicatorPage(const PageRef& page);

  ParticipantPhotos& Photos() { return mPhotos; }

  // --- Backgrounds
  SharedBackgrounds& Backgrounds() { return mBackgrounds; }
  static Text ComposeVirtualBackgroundListJson();
  static Text ComposeVirtualBackgroundChangeJson(const VirtualBackgroundItem& item, bool added);

  // --- Apps that get the meeting's media or content
  MediaStreamApps& Streams() { return mStreams; }
  void OnLeavedGreenRoomForLvsx() { mStreams.OnLeavedGreenRoomForLvsx(); }
  void OnHostChangeForLvsx() { mStreams.OnHostChangeForLvsx(); }
  void OnLvsxHostSettingChanged(uint32_t setting) { mStreams.OnLvsxHostSettingChanged(setting); }
  void OnLvsxAppStatusChange(const LvsxAppStatusInfo& info) { mStreams.OnLvsxAppStatusChange(info); }
  void OnLVSXAppInstanceOwnerIndexUpdated(const LvsxAppStatusInfo& info) {
    mStreams.OnLVSXAppInstanceOwnerIndexUpdated(info);
  }
  void OnLVSXAppInstanceEnded(const LvsxAppStatusInfo& info) { mStreams.OnLVSXAppInstanceEnded(info); }
  void OnLVSXAppDataDeleted(uint32_t id, bool isAppInstId) { mStreams.OnLVSXAppDataDeleted(id, isAppInstId); }
  void OnCreateLVSXSessionFailed(int64_t errorCode, const Text& appId) {
    mStreams.OnCreateLVSXSessionFailed(errorCode, appId);
  }
  void OnLVSXAppPermissionRequestReceived(const KorLVSXRequestInfo& request, uint32_t confInstType) {
    mStreams.OnLVSXAppPermissionRequestReceived(request, confInstType);
  }
  void OnLVSXAppPermissionResultReceived(const KorLVSXRequestInfo& request, uint32_t confInstType) {
    mStreams.OnLVSXAppPermissionResultReceived(request, confInstType);
  }
  ContentApps& AppsWithContent() { return mContentApps; }

  // --- The main client's requests
  bool SendJsCallResultToPt(const Text& requestId, const J2CAPIInfo& call, const JsSdkApiResult& result);
  void SendRequestResultToPt(const Text& requestId, int32_t result);

  uint32_t GetMyUserId();
  bool IsWebinarAttendee();
  bool CanGetGalleryOrder();
  // {"participantUUIDs"} of a gallery order.
  Text ComposeVideoOrderListJson(const std::vector<uint32_t>& userIds);

 private:
  struct MessageHandler;
  static const MessageHandler* FindHandler(int32_t type);

  // What a page asked to set, until the user has decided.
  struct VideoSettingsRequest {
    std::optional<bool> hideNonVideoParticipants;
    std::optional<bool> hdVideo;
    std::optional<bool> displayParticipantNames;
    std::optional<bool> mirrorMyVideo;
    std::optional<bool> originalRatio;
    std::optional<CameraDeviceRecord> camera;
  };
  struct AudioSettingsRequest {
    std::optional<Text> audioProfile;
    std::optional<bool> originalSound;
    std::optional<int32_t> backgroundNoiseSuppression;
    std::optional<Text> speakerDeviceId;
    std::optional<Text> microphoneDeviceId;
    std::optional<double> outputVolume;
    std::optional<bool> highFidelityMusic;
    std::optional<bool> echoCancellation;
    std::optional<bool> stereo;
  };

  // What the main client sends, one handler a message.
  void ParseDeepLinkJsonData(const Text& text);
  void OnVexaNotifyMarketplaceSettingsFromPt(const Text& text);
  void HandleSetUserDataResult(const Text& text);
  void HandleGetUserDataResult(const Text& text);
  void HandleMessageToConnectApp(const Text& text);
  void OnNotifyAppConnectEventFromPt(const Text& text);
  void HandleVexaClearConnectProp(const Text& text);
  void HandleSyncedAppIdList(const Text& text);
  void HandleRefreshWuxResult(const Text& text);
  void ParseMessageReceivedFromPt(const Text& text);
  void OnSendIpcToCheckVB(const Text& text);
  void OnSendIpcToSetVB(const Text& text);
  void OnSendIpcToHandleVB(const Text& text);
  void OnSendIpcToLeaveOrJoinMeeting(const Text& text);
  void OnSendIpcToCheckLeaveOrJoinMeetingInfo(const Text& text);
  void OnSendIpcToOpenTransferredApp(const Text& text);
  void HandlePolicyFromPt(const Text& text);
  void OnRedPacketFromPt(const Text& text);
  void HandleAIGenerateVBResult(const Text& text);
  void HandleOnGetEmails(const Text& text);
  void HandleOnGetDateFormat(const Text& text);
  void HandleStaticResourceUpdated(const Text& text);
  void HandleGetVexaMetadataFromPT(const Text& text);
  void HandleLabClientsUpdated(const Text& text);

  // Answers of the main client to questions about the user's settings.
  void HandleOnSetAutoOpenedInMeeting(const UserDataMessage& answer);
  void HandleOnSetAutoOpenAppInfo(const UserDataMessage& answer);
  void HandleOnGetAutoOpenAppsInfo(const UserDataMessage& answer);
  void HandleOnGetInstalledAppList(const UserDataMessage& answer);
  void HandleOnGetHead(const UserDataMessage& answer);
  bool AskUserData(ProcessMessage message, const char* type, const Text& value, Text& requestId);
  UserDataMessage ReadUserData(const Text& text);
  uint32_t GetPromptState(const char* key, bool& state);
  void SetPromptState(const char* key, bool& state);
  // True when the main client waits for this call about a virtual background; it is answered then.
  bool FinishVBRequestFromPt(const Text& requestId, int32_t errorType);

  // What other participants send, one handler a command.
  void HandleP2PAppDataReceived(uint32_t senderId, const Text& appId, const Text& payload);
  void HandleGetEmailRequestReceived(uint32_t requesterId, const Text& appId, const Text& payload);
  void HandleGetEmailRequestResultReceived(uint32_t senderId, const Text& appId, const Text& payload);
  void HandleGetShareVirtualBackgroundRequestReceived(uint32_t senderId, const Text& appId, const Text& payload);

  // The calls of InviteCollaboration and HandleMeetingAttr, one for each of their cases.
  bool MustPageConfirm(const Text& appId);
  bool StartCollaboration(const Text& appId, const CollaborateRequest& wishes);
  bool EndCollaboration(const Text& appId);
  void HandleCollaborationAttr(const Text& appId, const Text& attr, const Text& collaborateUUID, bool success, int32_t code);
  void HandleShareInfoAttr(const Text& appId, const Text& attr, const Text& invitationUUID, uint32_t kind);

  using ChatFileShareCompletion = std::function<void(const VexaShareInfo& invitation)>;
  bool SendInvitation(const VexaShareInfo& invitation, const Text& notice, uint32_t target, uint32_t userId);
  bool UploadInvitationPicture(const VexaShareInfo& invitation, uint32_t target, ChatFileShareCompletion send);

  Answered AskSettingsConsent(ApiCall& call, JsCallConsentRequest& request);
  bool ApplyAudioProfile(const Text& profile);
  Json::Value ComposeCameras();
  void TriggerJsEventOnShareScreen(const Text& participantUUID, const char* action, bool withSound);
  void TriggerJsEventOnShareComputerAudio(const Text& participantUUID, bool start);

  void ForgetUser();
  void ForgetTokens();

  bool mIsSyncedAppIdListNewer = false;              // it was set here after the last question for it
  void ContinueAutoOpenCall(const Text& requestId);  // it has waited for the list
  std::map<Text, int32_t> mVBRequestsFromPt;         // the main client's request id -> what it asked for
  bool mCollapseToolTipPromptState = false;
  bool mCollaborateToolTipPromptState = false;

  std::map<Text, CameraDeviceRecord> mCameraDeviceMap;         // by the id that pages know
  std::map<Text, VideoSettingsRequest> mPendingVideoSettings;  // by request id
  std::map<Text, AudioSettingsRequest> mPendingAudioSettings;
  uint32_t mMyVideoWidth = 0;
  uint32_t mMyVideoHeight = 0;

  struct ShareSoundState {
    uint32_t userId = 0;
    bool withSound = false;
    bool audioSender = false;
  };
  ShareSoundState RecordShareSoundState(const Text& participantUUID, uint32_t userId);
  std::map<Text, ShareSoundState> mShareSoundStates;  // by participant UUID
  std::map<PageRef, bool> mMyActiveSpeakerStates;     // what each page was told last: do I speak?
  bool mLauncherRefreshPending = false;

  HostRequests<uint32_t, int32_t> mPendingMeetingRequests;  // about indicators; answered with a code
  DeferredReports<tqv::timer_update_data_t> mDeferredTimerUpdates;
  SharedBackgrounds mBackgrounds{*this};
  ParticipantPhotos mPhotos{[this] { return Sink(); }};

  void TriggerJsEventOnIndicatorChange(const DynamicIndicatorInfo& indicator);
  void TriggerJsEventToIndicatorWebViews(const Text& appId, const char* event, const Text& data);
  std::set<PageRef> mIndicatorWebViews;  // pages of the documents' app

  struct EmailQuestion {
    PageRef page;
    std::set<Text> answered;  // participant UUIDs: one answer of each counts
  };
  std::vector<EmailQuestion> mEmailQuestions;          // one for each page that has asked
  std::map<Text, std::vector<PageRef>> mEmailLookups;  // who gets the address, by web request id
  void TellParticipantEmail(const std::vector<PageRef>& pages, uint32_t userId, uint32_t code, const Text& email);
  HostRequests<uint32_t, Text> mEmailShareRequests{kAnswerIsLostAfterMs, {}};  // answered with the meeting token
  HostRequests<Text, UploadedFile> mPendingChatFileShares{kAnswerIsLostAfterMs, {}};

  void OpenAppsOfMeetingOrUser(IConfAppDelegate& meeting);
  void OpenLvsxApp(const Text& appId);
  void OpenLvsxApps(const std::vector<AutoOpenAppEntry>& apps);  // those that open by themselves
  MediaStreamApps mStreams{*this};
  ContentApps mContentApps{[this] { return Sink(); }};
};

// The user's client account and the meeting's are not the same.
bool IsUnauthenticatedUser();
// A user id of one conference instance in another. False without a meeting.
bool GetConfInstUserAttr(uint32_t confInstType, uint32_t kind, uint32_t userId, uint32_t& converted);

// What a prompt for another participant calls the app. Their own word for it counts only while its name is not known here.
Text NameForPrompt(const Text& appId, const Text& theirName);

// The entries of meeting attributes, which every participant's client reads.
Text FormatMeetingAttrEntry(const Text& appId, uint32_t flags);
Text FormatShareInfoAttrEntry(const VexaShareInfoAttr& attr);

}  // namespace quol_apps
