// The service helper of one context of the client: its main window, a meeting, its phone or its contact centre. The client
// drives the context's apps through it, and the module asks it for the context's services.
//
// The client calls the operations by position, so their order is fixed and every reserved place stays. The defaults are what
// a context answers that does not know the operation.
//
// `Text& requestId` gets the id under which the answer comes: a new one, whatever it held, before anything is sent. Empty
// afterwards, it says that the answer is already there, or that none will come. LaunchAppInMeeting and the user's settings
// keep an id that they are given, for callers that wait under one already.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/meeting/HostRecords.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/services/ServiceRecords.h"

// Gives the client one table of operations for the apps of a context and lets each context fill in
// just the part that it supports. Calls go both ways: the client asks or orders, and it also
// reports what happened in the meeting, so that the service can act on it or pass it to web pages
// as events. Work that ends later is tied together by a request id, and its result reaches the
// client through the sink given to SetVexaUISink. Calls that the sink has to answer later return
// through the same table. RemoveVexaUISink and SignOff end that traffic.
struct IKorConfUIAPI;

namespace quol_apps {

// Names are enough for these types, because the operations use them by pointer, by reference or as
// elements of a vector passed by reference. CollaborateEntry and MeetingLabAppInfo are returned by
// value from bodies written here, so their definitions must come in with the includes.
class IAppMessageHandler;
class ILvsxService;
class IVexaServiceUISink;
struct BreakoutRoomChangeRecord;
struct DeepLinkInfo;
struct EmojiInfo;
struct J2CAPIInfo;
struct JsCallConsentRequest;
struct JsCallUIResult;
struct LvsxAANAppInfo;
struct OpenAppParam;
struct OpenLauncherParam;
struct QHAccessInfo;
struct VexaContext;
struct VexaHead;
struct VexaLabAppInfo;
struct VexaLvsxAppInfo;
struct VexaNavAppItem;
struct VexaShareInfo;
struct VexaStartAuthParam;
struct VexaTransferredAppInfo;

// Who waits for the apps of a contact-centre queue. The next request, SignOff or the service's release takes it back.
class IWPXAppsListCallback {
 public:
  virtual ~IWPXAppsListCallback() = default;
  // Pure, unlike the operations of the service, so each waiter has to implement it. There is no
  // request id here; `reference` and `queue`, the words that GetWPXAppsListInfoInQueue takes, tell
  // what is answered.
  virtual void OnGetWPXAppsList(const Text& reference, const Text& queue, const std::vector<VexaNavAppItem>& apps) = 0;
};

// The values above zero are single bits, so 1 | 4 = 5 can stand for a meeting and a contact centre
// together. The main client is 0 and has no bit: a test with & cannot find it, so compare it with
// ==.
enum VexaServiceType : uint32_t {
  kMainClientService = 0,
  kMeetingService = 1,
  kPhoneService = 2,
  kContactCenterService = 4,
};

// No operation is pure, so the compiler does not report one that a context forgot; the default
// answers in its place. Write `override` on each operation of a derived class: with a parameter
// list that differs slightly, it would otherwise get a new place and leave this one at its
// default.
class IVexaService {
 public:
  virtual ~IVexaService() = default;  // places 0 and 1

  // Place 2, behind the two of the destructor. The bare numbers below mark every tenth place: the
  // eight operations from here to OpenAppById fill 2 to 9, so RefreshWux stands at 10. Count again
  // after an edit.
  virtual void JoinMeetingAndOpenApp() {}
  virtual bool ClearJoinMeetingAndOpenAppInfo() { return false; }
  virtual void ReloadEnvData() {}
  virtual void DeliverPendingMtgParams() {}
  virtual bool UpdateOpenedAppMeetingAttr(const Text& appId) { return false; }
  // `toast` serves an answer that is there at once; a later one comes with the sink's
  // OnGetToastInfo under the id. The default returns false and touches neither text, so hand both
  // in empty.
  virtual bool GetToastInfo(const Text& appId, Text& toast, Text& requestId) { return false; }
  // A context that does not override this passes for the main client, so the service of a meeting,
  // a phone or a contact centre has to name its own environment.
  virtual VExaRunningEnv GetVExaRunningEnv() { return kMainClientEnv; }
  virtual int32_t OpenAppById(const Text& appId, const Text& invitationId, Text& requestId, const Text& auxText) {
    return 0;
  }
  // 10
  virtual bool RefreshWux(const Text& appId, VexaContext& context, Text& requestId, bool refresh) { return false; }
  // A head that is not there yet comes with the sink's OnGetVexaHeadDone. Read `head` only if the
  // call returned true and left the id empty.
  virtual bool GetVexaHead(const Text& appId, VexaHead& head, Text& requestId) { return false; }
  // There is no output but the id, so the information itself can only arrive later, with the
  // sink's OnVexaAuthInfo.
  virtual bool GetVexaAuthInfo(const VexaStartAuthParam& param, Text& requestId) { return false; }
  // Has no request id, so a list that comes later through OnInstallAppsListUpdated cannot be
  // matched to one call. Treat that list as news for everyone who shows the apps.
  virtual bool GetInstallAppsListInfo(std::vector<VexaHead>& known) { return false; }
  virtual bool FetchGlobalNavAppsList() { return false; }
  virtual bool CanSendAppInvitation(const Text& appId) { return false; }
  // Returns nothing; the sink's OnIconDownloaded names the app and the path. The app id is the
  // only link between the two.
  virtual void DownloadVexaIcon(const VexaHead& head) {}
  virtual void ClearMeetingEnvAppStates() {}
  virtual void ContinueLaunchAppInMeeting() {}
  virtual bool IsAppConnected(const Text& appId) { return false; }
  // 20
  virtual bool GetConnectedAppIds(std::vector<Text>& appIds) { return false; }
  // The number counts only if the id is empty afterwards. Otherwise the value comes as text with
  // OnUserSettingResult and the kind kSettingClearCacheTime. A 0 may also be just the default.
  virtual int64_t GetClearCacheTime(Text& requestId) { return 0; }
  // Takes no time, unlike the delegate's operation of the same name, so the implementation has to
  // choose the value.
  virtual int64_t SetClearCacheTime(Text& requestId) { return 0; }
  virtual bool GetManageUrl(Text& url, Text& requestId) { return false; }
  // False has two readings: with an empty id it is the answer, with an id it only means that the
  // setting is still to come, as kind kSettingKeepAppsOpen.
  virtual bool GetKeepAppsOpen(Text& requestId) { return false; }
  virtual bool SetKeepAppsOpen(bool keep, Text& requestId) { return false; }
  // The result, OnSetAutoOpenedInMeetingResult, repeats `opens` and the app id, so the caller need
  // not remember them while it waits.
  virtual bool SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) { return false; }
  virtual bool GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) { return false; }
  virtual bool SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) { return false; }
  virtual bool GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) { return false; }
  // 30
  virtual bool GetAutoOpenAppsFeature(Text& requestId) { return false; }
  virtual bool GetGlobalNavAppsFeature() { return false; }
  virtual void SendConfigTransInfo(const Text& appId, const Text& webviewId) {}
  // The number in a reserved name is its place and serves as a check: GetGlobalNavAppsFeature is
  // 31, SendConfigTransInfo 32, this one 33. The result type and the answer true belong to the
  // place, as a caller reads them.
  virtual bool ReservedTrue33() { return true; }
  virtual bool ReservedTrue34() { return true; }
  // The default is 1, not 0 as for most numbers here, so an override must not take 0 for the
  // neutral answer.
  virtual uint32_t GetCollapseToolTipPromptState() { return 1; }
  // Takes no value, so the caller can report that the prompt was dealt with but cannot choose or
  // restore a state.
  virtual void SetCollapseToolTipPromptState() {}
  virtual uint32_t GetCollaborateToolTipPromptState() { return 1; }
  virtual void SetCollaborateToolTipPromptState() {}
  virtual bool ReservedTrue39() { return true; }
  // 40
  virtual void Reserved40() {}
  virtual uint32_t GetPersistentVirtualForeground() { return 0; }
  virtual void Reserved42() {}
  virtual void Reserved43() {}
  virtual uint32_t QueryMeetingFlag(uint32_t value) { return 0; }
  virtual int32_t InviteCollaboration(const Text& appId, bool end, bool confirmed) { return 0; }
  virtual bool CanCollaborate(const Text& appId) { return false; }
  virtual bool IsPushAppEnabledInWebinar(const Text& appId) { return false; }
  virtual uint32_t GetAppWebinarValue(const Text& appId) { return 0; }
  // Returns a number where HasAppFeatureOption16 returns a bool. Test it against zero: a result of
  // 8 compared with true gives false, because true becomes 1.
  virtual uint32_t HasAppFeatureOption8(const Text& appId) { return 0; }
  // 50
  virtual bool HasAppFeatureOption16(const Text& appId) { return false; }
  // As a given id is kept, a variable left over from an earlier call would put this answer under
  // the old id. Clear it first unless someone already waits under it.
  virtual int32_t LaunchAppInMeeting(const OpenAppParam& param, uint32_t kind, Text& requestId) { return 0; }
  virtual bool GetShareInfoMeetingAttr(VexaShareInfoAttr& attr) { return false; }
  virtual bool UpdateShareInfoMeetingAttr(const Text& appId, uint32_t kind) { return false; }
  virtual bool IsCollaborateSupported() { return false; }
  virtual bool GetCollaborativeAppsListInfo(std::vector<VexaHead>& known) { return false; }
  virtual Text GetLaunchTrackingId(const Text& appId) { return {}; }
  virtual Text GetShareLink(const Text& appId) { return {}; }
  virtual bool IsGuestAccessAvailable() { return false; }
  virtual bool IsMeetingLauncherSource() { return false; }
  // 60
  virtual Text GetMeetingLauncherUrl() { return {}; }
  virtual Text GetUrlForChannel(const Text& channelId) { return {}; }
  virtual Text GetEnvUserRecordText() { return {}; }
  virtual Text GetDiscoverUrl() { return {}; }
  // The default leaves the list as it was, and there is no result to show it. Start with an empty
  // list, or old entries look like an answer.
  virtual void GetSyncedAppIdList(std::vector<Text>& appIds) {}
  virtual void SetSyncedAppIdList(const std::vector<Text>& appIds) {}
  virtual uint32_t HasCollaborateFeatureOption2(const Text& appId) { return 0; }
  virtual bool GetMarketplacePageUrl(const Text& clientId, std::map<Text, Text>& urls) { return false; }
  virtual int32_t OpenDrumelonAppNotification(const Text& appId, const Text& invitationId, Text& requestId) { return 0; }
  virtual bool IsMeetingGuest(VExaRunningEnv runningEnv) { return false; }
  // 70
  virtual bool IsGuestModeTestingEnabled() { return false; }
  virtual void ClearMeetingEnvTokens() {}
  virtual int32_t OpenAppForPurpose12(const Text& appId, Text& requestId) { return 0; }
  virtual int32_t GetParticipantAccountIdByUUID(const Text& participantUUID, Text& accountId) { return JsError::Failed; }
  // On failure `userId` may still hold what the caller put there, as it does with the default.
  // Check the code before using it.
  virtual int32_t GetParticipantUserIdByUUID(const Text& participantUUID, uint32_t& userId) { return JsError::Failed; }
  // The state itself comes with the sink's OnAppInstallState, which carries both the app id and
  // the request id.
  virtual bool CheckAppInstallState(const Text& appId, Text& requestId) { return false; }
  virtual bool GetCollaborationData(uint32_t kind, VexaCollaborationData& data) { return false; }
  virtual bool IsLabAppAt2Enabled() { return false; }
  virtual int32_t GetCachedAppFlag(const Text& appId) { return 0; }
  virtual bool GetLabAppInfo(const Text& appId, VexaLabAppInfo& app) { return false; }
  // 80
  virtual uint32_t Reserved80() { return 0; }
  // `seconds` are whole seconds, while the indicator records count milliseconds: 90000 there is 90
  // here. `overtime` is needed because an unsigned number cannot go below zero to show that a
  // timer is past its end.
  virtual bool GetTimerSecs(const Text& appId, uint64_t& seconds, Text& text, bool& overtime) { return false; }
  virtual bool GetDynamicIndicatorList(std::map<Text, DynamicIndicatorInfo>& indicators) { return false; }
  // True is not the last word: the sink's OnRemoveDynamicIndicatorResult has a `failed` of its
  // own, under a number and not a request id.
  virtual bool RemoveAndSendDynamicIndicator(const Text& appId) { return false; }
  virtual bool CanRemoveDynamicIndicator(const Text& appId) { return false; }
  // Has the arguments and the result of the sink's HandleMeetingUIRequest. A 0 does not tell a
  // request that was answered with 0 from a context that cannot forward it.
  virtual uint32_t ForwardToMeetingUI(uint32_t request, const Text& arguments) { return 0; }
  virtual bool ShareVirtualBackground(const Text& path, const Text& appId, uint32_t target,
                                      const std::vector<uint32_t>& userIds) {
    return false;
  }
  virtual bool GetEnvRecordText20(Text& appId) { return false; }
  virtual void OnChatMessage(const Text& message) {}
  // The operations named TriggerJsEvent report to web pages and return nothing, so the client does
  // not learn whether a page listened. TriggerJsEventOnUserAction and TriggerJsEventOnMessage are
  // the two that return a number.
  virtual void TriggerJsEventShareApp(const VexaAppInstanceInfo& instance, bool started) {}
  // 90
  virtual void TriggerJsEventOnAppPopout(const VexaAppInstanceInfo& instance, const VexaPopoutInfo& popout) {}
  virtual void TriggerJsEventOnExpandApp(const VexaAppInstanceInfo& instance, bool expanded) {}
  virtual void TriggerJsEventOpenCloseApp(const Text& appId, const Text& webviewId, bool opened) {}
  virtual void TriggerJsEventOnUserActionToLauncher(const VexaUserActionInfo& action) {}
  virtual int32_t TriggerJsEventOnUserAction(const VexaUserActionInfo& action, const VexaAppInstanceInfo& instance) {
    return 0;
  }
  virtual void TriggerJsEventOnLeaveBoMeeting() {}
  virtual void TriggerJsEventOnMeetingConfigChanged(const BreakoutRoomChangeRecord& change) {}
  virtual void TriggerJsEventOnMyVideoChange() {}
  virtual void TriggerJsEventOnMyAudioChange() {}
  virtual void TriggerJsEventOnCollaborateChange(const Text& appId, uint32_t action) {}
  // 100
  virtual void TriggerJsEventOnRunningContextChange(const Text& appId) {}
  virtual void TriggerJsEventOnThemeModeChange() {}
  virtual void TriggerJsEventOnMeetingViewChange(int32_t viewCode) {}
  virtual void Reserved103() {}
  virtual void TriggerJsEventOnGalleryPageChange(uint32_t newPage, uint32_t totalPages) {}
  virtual void TriggerJsEventOnGalleryOrder() {}
  virtual void TriggerJsEventOnEmojiReaction(uint32_t userId, const Text& emoji, uint32_t skinTone) {}
  virtual void NotifyLauncherAppRefreshOnMyUserContextChange(const Text& appId, const Text& webviewId) {}
  // Answers the sink's ShowShareMyEmailRequest. Without a request id, the requester and the app
  // together identify the question, so pass back the pair that was asked about.
  virtual void HandleJ2cShareMyEmailRequestResult(uint32_t requesterId, const Text& appId, int32_t result) {}
  virtual void TriggerJsEventOnKvtuKWE(const Text& eventData) {}
  // 110
  virtual void TriggerJsEventOnUserInfoUpdated() {}
  virtual void TriggerJsEventOnDocTimerClicked() {}
  // Answers the sink's RequestPhotoConsent. `userId` and `appId` must be the ones it was given, as
  // nothing else links the answer to the request.
  virtual void SetPhotoRequestAllowed(uint32_t userId, const Text& appId, bool allowed) {}
  virtual void HandleVexaPhotoCmd(uint32_t senderId, const Text& json) {}
  virtual bool OnTakeMyPhotoData(const VexaCameraFrame* frame) { return false; }
  // Writes a message to `json` and its addressee to `receiverId`, for the caller to pass on. Use
  // them only after true; the default leaves both untouched.
  virtual bool ComposeNextPhotoRequest(bool withImage, const Text& url, const Text& text, uint32_t alg, uint32_t generateKey,
                                       Text& json, uint32_t& receiverId) {
    return false;
  }
  virtual uint32_t RunDownloadCallback(const Text& downloadId, uint32_t result) { return 0; }
  virtual bool HandleVexaMeetingRequest(bool success, const Text& uploadId, uint32_t number, const Text& downloadUrl,
                                        uint32_t alg, uint32_t generateKey) {
    return false;
  }
  virtual void AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {}
  // Takes the pointer that was added. Delete the sink only after this has returned, by the rules
  // that IVexaServiceUISink.h gives for every sink of the client.
  virtual void RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {}
  // 120
  virtual void SetVexaUISink(IVexaServiceUISink* sink) {}
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void RemoveVexaUISink() {}
  // Check for an empty text before using the result as a request id, because an empty id means
  // that nobody is to wait for an answer.
  virtual Text GenerateUuid() { return {}; }
  virtual void OnJsSdkCallReturnFromUI(const Text& requestId, int32_t errorType, const Text& text,
                                       const JsCallUIResult& result) {}
  // Hands back the kind of record that ShowJsCallConsent received, not a result as the operation
  // above does: a consent decides whether the call may go on, it does not finish it.
  virtual void OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t errorType,
                                              const JsCallConsentRequest& request) {}
  virtual uint32_t Reserved125() { return 0; }
  virtual bool SendAppInvitationToAll(const VexaShareInfo& info, const Text& notice, uint32_t target) { return false; }
  // `failed` is an output beside the result, so some of the users in `userIds` can fail without
  // the whole call failing. Look at both.
  virtual bool SendAppInvitationToIndividuals(uint32_t target, const VexaShareInfo& info, const Text& notice,
                                              const std::vector<uint32_t>& userIds, std::vector<uint32_t>& failed) {
    return false;
  }
  virtual int32_t RemoveVirtualForeground() { return JsError::Failed; }
  virtual bool IsLabAppAt24(const Text& appId) { return false; }
  // 130
  virtual void GetCurrentAppIdAndFlag(Text& appId, int32_t& flag) { appId = Text(), flag = 0; }
  virtual uint32_t GetBulletChecked() { return 0; }
  virtual bool SetBulletChecked(bool checked) { return false; }
  virtual void Reserved133() {}
  // Without a request id this cannot answer later: false means that no head is at hand now.
  // GetVexaHead is the one that can wait for it.
  virtual bool GetCachedVexaHead(const Text& appId, VexaHead& head) { return false; }
  // IVexaModuleAPI::SignOff calls it. Takes the sink and the queue's callback back, as RemoveVexaUISink does.
  virtual void SignOff() {}
  virtual void NotifyRefreshWUXResult(uint32_t result) {}
  virtual void NotifyRefreshingWUX() {}
  virtual void OnMeetingStatusChanged(uint32_t status) {}
  virtual void TriggerJsEventOnMeeting(uint32_t status) {}
  // 140
  virtual void OnDeepLinkVexas(const DeepLinkInfo& link) {}
  virtual void OnVexaNotifyMarketplaceSettings(const Text& json) {}
  virtual void ForwardRedPacketToConf(const Text& json) {}
  virtual void OnAIGenerateVBResult(const Text& json) {}
  // The first parameter stays although it carries nothing, because the client passes its arguments
  // by position as well; without it `appIds` would be read from the wrong one.
  virtual void HandleVexaStaticResourceUpdated(const Text& unused, const std::vector<Text>& appIds) {}
  virtual void HandleVexaLabClientsUpdated(const Text& json) {}
  // `type` and `text` have the form that IPtAppDelegate::SendMessageToConf sends. Decide by `type`
  // before reading the text.
  virtual void HandleMessageFromPt(int32_t type, const Text& text) {}
  virtual void OnAppInvitationSent(const Text& appId, const Text& invitationUUID, uint32_t invitedUserCount) {}
  virtual void TriggerJsEventToLauncherApp(const Text& text, const Text& eventName, const Text& eventData,
                                           VExaRunningEnv env) {}
  // RemoveRenderedAppState and GetRenderedAppView name only the app, not the web view, so through
  // this interface an app has one rendered state at a time.
  virtual void SetRenderedAppState(const Text& appId, const Text& view, const Text& webviewId, uint32_t cutout) {}
  // 150
  virtual void RemoveRenderedAppState(const Text& appId) {}
  virtual Text GetRenderedAppView(const Text& appId) { return {}; }
  // Returns neither the resource nor an id, so a caller cannot use the resource right after the
  // call.
  virtual void GetVexaStaticResource(const Text& appId, uint32_t kind) {}
  // Both ids are texts, so swapped arguments still compile. The user who left comes first, the one
  // who arrived second.
  virtual void TriggerJsEventOnPtStatusChange(uint32_t status, const Text& signedOutUserId, const Text& signedInUserId) {}
  virtual void TriggerJsEventOnActiveSpeakerChange(const std::vector<ActiveSpeakerInfo>& speakers) {}
  virtual void TriggerJsEventOnReaction(uint32_t userId, uint32_t reactionType, const Text& unicode) {}
  virtual void TriggerJsEventOnFeedbackReaction(uint32_t userId, uint32_t feedback, bool isAttendee) {}
  virtual void TriggerJsEventOnCloudRecording(uint32_t code) {}
  virtual void OnParticipantChange(const std::vector<ParticipantChangeInfo>& changes) {}
  virtual void TriggerJsEventOnMyUserContextChange(const Text& role, bool roleChanged) {}
  // 160
  virtual void UpdateMainMeetingUUID() {}
  virtual void SetBoReady() {}
  virtual void TriggerJsEventOnRenderedAppOpened(const Text& appId, const Text& webviewId, bool byInvitation) {}
  virtual void TriggerJsEventOnHighlightedUserChange(uint32_t userId) {}
  virtual void AutoOpenForLvsxApp() {}
  virtual void OnConfMessageReceived(int32_t type, const Text& text) {}
  virtual void SetQHAccessInfo(const QHAccessInfo& info) {}
  virtual void OpenTransferredAppForQH(const VexaTransferredAppInfo& app) {}
  virtual bool CanUseAppFeatureOption4(const Text& appId) { return false; }
  virtual bool SetPersistentVirtualForeground(bool persistent) { return false; }
  // 170
  virtual bool DeleteVirtualForegroundCustomFile(const Text& name) { return false; }
  // This and GetLifetimeName translate in opposite directions between a word and its number. A new
  // lifetime must be known to both, or it will not survive the way there and back.
  virtual uint32_t GetPersistenceLifetime(const Text& word) { return 0; }
  virtual Text GetLifetimeName(uint32_t lifetime) { return {}; }
  virtual void GetEmojiCategoryList(Text& json) {}
  virtual bool IsKnownEmoji(const Text& text) { return false; }
  // There is no success flag: an unsupported kind and a record without content look the same, both
  // a value-initialised MeetingLabAppInfo.
  virtual MeetingLabAppInfo GetMeetingLabAppInfo(uint32_t kind) { return {}; }
  virtual uint32_t IsUserFeatureFlagSet(uint32_t kind) { return 0; }
  // One callback waits at a time. If a second caller asks before the first has its list, the first
  // is not called any more, even if it asked about another queue.
  virtual uint32_t GetWPXAppsListInfoInQueue(const Text& reference, const Text& queue, IWPXAppsListCallback* callback) {
    return 0;
  }
  // `key` links three steps: this request, the sink's OnVirtualBackgroundDownloaded, and
  // GetDownloadedVirtualBackgroundPath, which gives the file later. Use the same key throughout.
  virtual bool DownloadVirtualBackground(const Text& key, const SharedVBOffer& offer) { return false; }
  virtual Text GetDownloadedVirtualBackgroundPath(const Text& key) { return {}; }
  // 180
  virtual bool DownloadSharedVirtualBackground(const Text& appId) { return false; }
  virtual bool GetSharedVirtualBackgroundFiles(std::map<Text, Text>& files) { return false; }
  // The default is true, unlike the other questions around it, so a context that wants to exclude
  // apps has to override it.
  virtual bool IsVirtualBackgroundSharingApp(const Text& appId) { return true; }
  virtual bool GetEmojiInfo(const Text& text, EmojiInfo& emoji, uint32_t skinTone) { return false; }
  virtual bool GetOpenLauncherParam(const Text& webviewId, OpenLauncherParam& param) { return false; }
  // Opens the app where the service runs. In an environment without a service, such as a chat, the client opens it through
  // IVexaCommon; here it would only get the app's context, through the sink of SetServiceGlobalSink.
  virtual int32_t OpenApp(const OpenAppParam& param, Text& requestId) { return 0; }
  virtual bool GetRunningAppNumberForWebview(const Text& webviewId, int64_t& number) { return false; }
  virtual bool GetLauncherContextForEnv(VExaRunningEnv runningEnv, VexaContext& context) { return false; }
  // A handler is registered for one action, but UnRegisterAppMessageHandler takes only the handler
  // and so cannot name an action. To give up one of several, unregister it and register the rest
  // again.
  virtual bool RegisterAppMessageHandler(int32_t actionId, IAppMessageHandler* handler) { return false; }
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual bool UnRegisterAppMessageHandler(IAppMessageHandler* handler) { return false; }
  // 190
  virtual void SendAppBridgeEvent(int32_t eventId, const Text& payload) {}
  // An entry without content may also mean that there is no record. The map of GetMeetingRecordMap
  // shows the difference by a missing key. Both return copies, which do not follow later changes.
  virtual CollaborateEntry GetMeetingRecordByKind(uint32_t userId) { return {}; }
  virtual std::map<uint32_t, CollaborateEntry> GetMeetingRecordMap() { return {}; }
  virtual uint32_t QueryMeetingIntValue(uint32_t userId) { return 0; }
  virtual void TriggerJsEventOnUpgradeRequest(const Text& appId, const Text& text, bool cancelled) {}
  // Null is the regular answer of a context without such a service, so test the pointer before
  // using it.
  virtual ILvsxService* GetLvsxService() { return nullptr; }
  virtual bool GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) { return false; }
  // A stream is addressed by its owner and the app id together, as in the sink's
  // OnLvsxAppStatusChanged. The app id alone does not say whose stream is meant.
  virtual uint32_t UpdateLvsxAppState(uint32_t owner, const Text& appId, uint32_t action) { return 0; }
  virtual void GetLvsxAppList(std::vector<Text>& appIds) {}
  virtual uint32_t GetLvsxMode() { return 0; }
  // 200
  virtual void SetLvsxMode(uint32_t mode) {}
  // Answers the sink's OnLvsxPermissionRequest. One `allow` holds for the whole list and one
  // owner, so allowing one app and refusing another takes two calls.
  virtual void RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t owner, bool allow) {}
  virtual bool RequestLvsxAppsInfo(const std::vector<Text>& appIds) { return false; }
  virtual uint32_t GetMyCollaborationRole() { return 0; }
  virtual uint32_t GetLvsxAppAccessState() { return 0; }
  virtual bool IsLvsxFeatureEnabled() { return false; }
  // Works on the caller's list in place, so pass a list that may be changed, such as a copy from
  // GetLvsxAANListInfo.
  virtual void UpdateLvsxAANInfoForOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) {}
  virtual uint32_t GetAANState() { return 0; }
  virtual uint32_t SetAANState(uint32_t value) { return 0; }
  virtual Text GetLvsxUserText() { return {}; }
  // 210
  virtual void TriggerJsEventOnMeetingChatSessionInfo(const VexaChatSessionInfo& info) {}
  virtual bool QueryLvsxFlag() { return false; }
  virtual void UpdateWebAutoOpenAppsInfo(const std::vector<WebAutoOpenInfo>& apps) {}
  virtual int32_t GetPtAppOption() { return 0; }
  virtual void TriggerJsEventToMarketPlaceWebview(const Text& webviewId, int32_t action, const Text& appId) {}
  // `apps` can be one page of a longer list. With three pages `lastPage` is false, false, true; do
  // not take an app for missing before the last one.
  virtual void OnGetInstallAppsListInfo(const std::vector<VexaHead>& apps, const Text& pageBody, bool lastPage) {}
  virtual void OnUpdateGlobalNavAppsList(const std::vector<VexaNavAppItem>& apps, const Text& lastBody) {}
  virtual void QueueAutoOpenStateCall(const J2CAPIInfo& call, const Text& requestId) {}
  virtual void ResetConnectedAppStatus(const Text& appId) {}
  // The only reserved place that answers with an error code, so a call to it reads as refused, not
  // as done.
  virtual int32_t Reserved219() { return JsError::Failed; }
  // 220
  virtual IVexaServiceUISink* GetVexaUISink() { return nullptr; }
  virtual int32_t TriggerJsEventOnMessage(const J2CAPIInfo& call) { return 0; }
  virtual int32_t HandleEndSyncDataApi(const Text& requestId, const J2CAPIInfo& call, JsSdkApiResult& result) { return 0; }
  virtual Text GetAppInvitationSentNotice() { return {}; }
  virtual void TriggerJsEventOnAutoOpenStateChange(const Text& appId, bool opens) {}
  virtual void OnRefreshWUX(uint32_t result) {}
  virtual void OnRefreshingWUX() {}
  // The answering side of GetVexaHead. Pass `requestId` on unchanged, or the caller who waits
  // under it will not recognise the head.
  virtual void OnGetVexaHead(const Text& requestId, const VexaHead& head) {}
  // True: the app has a web view to open in.
  virtual bool OnGetAppContextDone(const Text& requestId, VExaRunningEnv runningEnv, const VexaContext& context,
                                   const Text& meetingToken, int32_t code) {
    return false;
  }
  virtual void OnGetCollaborativeAppsListInfo(const std::vector<VexaHead>& apps) {}
  // 230
  virtual uint32_t HandleConnectJsApi(const Text& appId, const Text& webviewId, const Text& url) { return 0; }
  virtual bool IsMyselfHost() { return false; }
  virtual bool IsMeetingEnded() { return false; }
  virtual Text GetCurrentUserId() { return {}; }
  virtual Text GetAuthStatus(const Text& appId) { return {}; }
  virtual void GetMeetingViewStates(std::set<int32_t>& states) {}
  // One update can hold ids of several kinds, so ask IsAudioSettingsPolicy and
  // IsVideoSettingsPolicy about each id rather than judging the set by its first.
  virtual void OnPolicyUpdated(const std::set<int32_t>& policyIds) {}
  virtual void RemovePolicyObserver() {}
  virtual bool IsAudioSettingsPolicy(int32_t policyId) { return false; }
  virtual bool IsVideoSettingsPolicy(int32_t policyId) { return false; }
  // 240
  virtual void OnGetVexaLvsxInfo(bool success, const Text& requestId, const std::vector<VexaLvsxAppInfo>& apps) {}
  virtual bool StartLvsx(const Text& appId) { return false; }
  virtual bool StopLvsx(const Text& appId) { return false; }
  // Reports through `code`, unlike StartLvsx and StopLvsx, which return a bool. The default does
  // not write it, so set a failure code before the call.
  virtual void PauseLvsx(const Text& appId, int32_t& code) {}
  virtual void ResumeLvsx(const Text& appId, int32_t& code) {}
  virtual bool IsRunningEnvReady() { return false; }
  // True by default, so a context that has nothing to say about notices does not hold them back.
  virtual bool CanShowNotification() { return true; }
  virtual void ClearVexaConnectProp(const Text& appId) {}
  virtual bool IsConfService() { return false; }
  virtual void ResetMeetingEnvData() {}
  // 250
  virtual void HandleMeetingAttr(const Text& appId, const Text& attr, const Text& collaborateUUID, bool success,
                                 int32_t code, uint32_t kind) {}
  virtual bool PostMessageToConnectApp(const Text& appId, const Text& payloadJson) { return false; }
  // Takes the web view as well as the app, because the same app can run in more than one; the
  // records of its other web views are not meant.
  virtual void RemoveRunningAppRecord(const Text& appId, const Text& webviewId) {}
  virtual uint32_t Reserved253() { return 0; }
  virtual uint32_t Reserved254() { return 0; }
  // Place 255 and the last one. Its position says nothing about when it is called. Add new
  // operations below it, where they move no place that a client already uses.
  virtual uint32_t InitVexaService() { return 0; }
};

}  // namespace quol_apps
