// The client's user interface behind a service helper. The client implements it and hands it in with SetVexaUISink; the
// module only calls it, always unlocked, and may find none. Its operations are called on any thread, and on several at once.
//
// Taking it back (RemoveVexaUISink, another SetVexaUISink, SignOff, the service's release), and so for every sink, handler
// and delegate of the client:
// - Once the removal has returned, no call to the sink begins. One that was given in several places is taken back in each.
// - The removal waits for the calls that other threads are making to it, so the client may then delete it.
// - It does not wait for a call on its own thread: a sink may remove itself.
// - It waits two seconds at most, because a call may be waiting for the thread that removes. A client whose sink hops to
//   that thread keeps the sink until the hop is over.
//
// A `requestId` is the call that waits. What the sink answers later it answers through the helper:
// OnJsSdkCallConsentResultFromUI for a consent, OnJsSdkCallReturnFromUI for everything else, in a later turn of its loop.
#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/Rect64.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

struct ActionMenuInfo;
struct AppWindowActionInfo;
struct AuthResultInfo;
struct CollaborateEntry;
struct InvitationDialogInfo;
struct J2CAPIInfo;
struct J2COpenAppParam;
struct JsCallConsentRequest;
struct LvsxAppRecord;
struct OpenAppParam;
struct OpenPurposeInfo;
struct ParticipantDrawRecord;
struct PendingSpotlightRequest;
struct ShareScreenPromptOptions;
struct VerifyJsConfigInfo;
struct VexaAppActionRequest;
struct VexaAuthInfo;
struct VexaChatMessage;
struct VexaContext;
struct VexaHead;
struct VexaInstallStateInfo;
struct VexaLvsxAppInfo;
struct VexaNavAppItem;
struct VexaNotificationInfo;
struct VexaUpgradePrompt;
struct VexaUpgradeResult;

// What changed in the meeting or the client by an app's doing (NotifyVirtualBackgroundChange).
enum VexaState : uint32_t {
  kStateBackgroundRemoved = 0,
  kStateBlurSet = 1,
  kStateMirrorVideo = 2,
  kStateCamera = 3,
  kStateForeground = 4,
  kStateHDVideo = 5,
  kStateParticipantNames = 6,
  kStateAudioSettings = 7,
  kStateVideoFilter = 8,
  kStateEmojiReaction = 9,
  kStateOriginalRatio = 10,
  kStateBackgroundAdded = 11,
  kStateBackgroundDeleted = 12,
  kStateHideNonVideo = 14,
  kStateRenderingContext = 15,
};

// Which of the user's settings an answer of the main client tells (OnUserSettingResult).
enum UserSettingKind : uint32_t { kSettingClearCacheTime = 0, kSettingKeepAppsOpen = 1, kSettingAutoOpenFeature = 2 };

class IVexaServiceUISink {
 public:
  virtual ~IVexaServiceUISink() = default;

  // The user's consent, and what the user interface carries out itself.
  virtual void ShowJsCallConsent(const Text& requestId, const JsCallConsentRequest& request) = 0;
  virtual void RunJsCallInUI(const Text& requestId, uint32_t runningEnv, const JsCallConsentRequest& request) = 0;
  virtual void PerformAppAction(const Text& requestId, const VexaAppActionRequest& action) = 0;
  virtual void NotifyVirtualBackgroundChange(uint32_t state) = 0;  // any VexaState, not only the background's

  // The running apps and their web views.
  virtual void GetAppInstanceList(std::vector<VexaAppInstanceInfo>& instances) = 0;  // appended
  virtual void GetOpenedAppInstanceList(std::vector<VexaAppInstanceInfo>& instances) = 0;
  virtual Text GetAppInstanceUrl(const Text& appId, const Text& webviewId) = 0;
  virtual void GetWebviewOpenPurpose(const Text& webviewId, OpenPurposeInfo& purpose) = 0;
  virtual Text GetWebviewUserAgent(const Text& webviewId) = 0;
  virtual void GetAppLaunchMode(const Text& appId, int32_t& mode) = 0;  // -1: none
  virtual void GetUnsupportedJsApis(std::set<Text>& names) = 0;
  virtual int32_t QueryConfiguredApp(const VerifyJsConfigInfo& request, const Text& webviewId) = 0;
  virtual void OnConfiguredApp(const VexaAppInstanceInfo& instance) = 0;
  virtual bool CanOpenAgain(const OpenAppParam& param, const Text& webviewId) = 0;
  virtual void CloseWebview(const Text& webviewId, const J2CAPIInfo& call, uint32_t kind) = 0;
  virtual void HideWebview(const Text& webviewId, const J2CAPIInfo& call) = 0;
  virtual void ExpandApp(const Text& requestId, const J2CAPIInfo& call, bool expand) = 0;
  virtual JsSdkApiResult DoAppWindowAction(const Text& requestId, const Text& webviewId, const J2CAPIInfo& call,
                                           const AppWindowActionInfo& action) = 0;

  // Opening apps.
  virtual void DoOpenAppAction(const Text& requestId, const J2COpenAppParam& param) = 0;
  // Names the web view in which an app whose context has arrived shall open; leaves it empty to refuse.
  virtual void PrepareOpenInWebview(const Text& requestId, const VexaContext& context, Text& webviewId, Text& text) = 0;
  virtual void OnOpenAppContextReady(const Text& appId, const VexaContext& context, const Text& requestId) = 0;
  virtual void OnAppContextForWebview(const Text& requestId, bool ready, const VexaContext& context) = 0;
  virtual void OnAppContextForWebviewEx(const Text& requestId, bool ready, const VexaContext& context) = 0;
  // `afterJoin`: the app waited for this meeting to start.
  virtual void OpenAppInCurrentMeeting(const Text& appId, bool afterJoin) = 0;
  virtual void AutoOpenApps(const std::set<Text>& appIds) = 0;

  // The launcher and the marketplace.
  virtual bool ShowLauncher() = 0;
  virtual void RefreshLauncherApp(const Text& appId) = 0;
  virtual bool IsMarketplaceWebviewMode() = 0;
  virtual bool ShowMarketplaceWebview(uint32_t show) = 0;
  virtual Text GetMarketplaceWebviewId() = 0;
  virtual void DiscoverApps() = 0;
  virtual void RefreshAppList() = 0;

  // Dialogs, menus and notices.
  virtual void ShowAppInvitationDialog(const Text& requestId, const J2CAPIInfo& call, const InvitationDialogInfo& info) = 0;
  virtual void OpenSettings(const Text& requestId, bool audioTab) = 0;  // answered later
  virtual void ShowActionMenu(const Text& requestId, const ActionMenuInfo& menu) = 0;
  virtual void ShowNotification(const VexaNotificationInfo& notification) = 0;
  virtual void PromptAuthorize(const Text& requestId, const J2CAPIInfo& call, const Text& webviewId) = 0;
  virtual void ShowUpgradeRequestPrompt(const J2CAPIInfo& call, const VexaUpgradePrompt& prompt) = 0;
  virtual void SendMessageToChat(const VexaChatMessage& message) = 0;  // answered later

  // Answers and notices of the marketplace.
  virtual void OnVexaAuthInfo(const Text& requestId, bool success, const VexaAuthInfo& info) = 0;
  // Also after an installation. In an environment without a service, such as a chat, the client then opens the app.
  virtual void OnVexaAuthorizeResult(const Text& requestId, const Text& appId, const AuthResultInfo& result) = 0;
  virtual void OnUpgradeRequestResult(const Text& appId, const VexaUpgradeResult& result) = 0;
  virtual void OnMarketplaceAppEvent(const Text& appId, const Text& appName, int32_t code) = 0;
  virtual void OnAppInstallState(const VexaInstallStateInfo& state, const Text& appId, const Text& requestId) = 0;
  virtual void OnGetMeetingTokenFail(const Text& appId, uint32_t openPurpose) = 0;
  virtual void OnIconDownloaded(const Text& appId, const Text& path) = 0;
  virtual void OnGetToastInfo(const Text& requestId, const Text& message) = 0;
  virtual void OnGetVexaHeadDone(const Text& requestId, const VexaHead& head) = 0;
  virtual void OnInstallAppsListUpdated(const std::vector<VexaHead>& apps) = 0;
  virtual void OnGlobalNavAppsListUpdated(const std::vector<VexaNavAppItem>& apps) = 0;
  virtual void OnCollaborativeAppsListInfo(const std::vector<VexaHead>& apps) = 0;

  // The user's settings, as the main client answers them to the meeting, or as they change.
  virtual void OnUserSettingResult(const Text& requestId, const Text& value, uint32_t kind) = 0;
  virtual void OnManageUrlResult(const Text& url, const Text& requestId) = 0;
  virtual void OnAutoOpenedInMeetingListResult(const std::vector<Text>& appIds, const Text& requestId) = 0;
  virtual void OnSetAutoOpenedInMeetingResult(bool success, bool opens, const Text& requestId, const Text& appId) = 0;
  virtual void OnAutoOpenAppsInfoResult(const std::vector<AutoOpenAppEntry>& apps, const Text& requestId) = 0;
  virtual void OnAutoOpenAppInfoChanged(const Text& appId, int32_t openType, const Text& requestId, bool success) = 0;
  virtual void OnAutoOpenAppsUpdated(const std::vector<AutoOpenAppEntry>& apps) = 0;
  virtual void OnSyncedAppIdListReceived(const std::vector<Text>& appIds) = 0;

  // An app of the meeting and its counterpart in the main client.
  virtual void OnConnectAppOpened(const Text& appId) = 0;
  virtual void OnConnectAppCleared(const Text& appId) = 0;
  virtual void OnEndSyncData(const Text& requestId, const J2CAPIInfo& call, const Text& webviewId) = 0;

  // Collaboration and sharing.
  virtual bool IsAppInCollaborateMode(const Text& appId, const Text& webviewId) = 0;
  virtual void GetCollaborateButtonState(const Text& webviewId, const J2CAPIInfo& call, uint32_t& state) = 0;
  virtual void SetCollaborateButtonState(const Text& webviewId, const J2CAPIInfo& call, uint32_t state, int32_t& code) = 0;
  virtual void CloseCollaborateRequest(const Text& webviewId, const Text& appId, uint32_t reserved) = 0;
  virtual void OnCollaborateRequestTimeout(const Text& appId) = 0;
  virtual void OnCollaborationDataUpdated(const Text& appId, uint32_t kind) = 0;
  virtual void OnCollaborationSignal1() = 0;
  virtual void OnCollaborationSignal2() = 0;
  virtual void OnCollaborationSignal3() = 0;
  virtual void OnShareAppInfoChanged(const Text& appId, uint32_t action, uint32_t userId, uint32_t lastNumber) = 0;
  virtual void OnMeetingAttrRefused(const Text& appId, int32_t code, uint32_t kind, uint32_t number) = 0;
  virtual Text GetInvitationNoticeText() = 0;  // may be empty
  virtual void PromptShareScreen(int32_t& code, const ShareScreenPromptOptions& options) = 0;
  virtual void StopShareScreen(const Text& requestId) = 0;  // answered later, as the next four
  virtual void ShowMeetingInvitationDialog(const Text& requestId) = 0;
  virtual void StartSystemBrowserCollaboration(const Text& requestId, const Text& webviewId, const J2CAPIInfo& call,
                                               const Text& fileUrl) = 0;
  virtual void StartFileScreenShare(const Text& webviewId, const J2CAPIInfo& call, const Text& fileUrl,
                                    const Text& requestId) = 0;
  virtual void StartFileCollaboration(const Text& webviewId, const J2CAPIInfo& call, const Text& fileUrl,
                                      const Text& fileName, const Text& appName, const Text& requestId) = 0;
  virtual void OnThirdPartyDocPropertyChanged(uint32_t sharerId, uint32_t value, const CollaborateEntry& document) = 0;
  virtual void OnThirdPartyDocCollaborationGrantResult(uint32_t sharerId, uint32_t value, bool collaborate,
                                                       const Text& reason) = 0;
  virtual void OnThirdPartyDocCredentialsRequested(uint32_t sharerId, const Text& documentUrl) = 0;

  // The meeting's window.
  virtual uint32_t HandleMeetingUIRequest(uint32_t request, const Text& arguments) = 0;
  virtual void OnForwardedVexasEvent(uint32_t event, const Text& arguments) = 0;
  virtual void ShowHostLeavePrompt() = 0;
  virtual void ControlCloudRecording(const J2CAPIInfo& call, uint32_t action) = 0;  // 0 start, 1 stop, 2 pause, 3 resume
  virtual void GetMeetingViewStates(std::set<int32_t>& states) = 0;
  virtual bool IsImmersiveSceneShown() = 0;
  virtual bool IsInGalleryView() = 0;
  virtual void GetGalleryCurrentPage(const Text& requestId, const J2CAPIInfo& call, uint32_t& page) = 0;
  virtual void GetGalleryTotalPages(const Text& requestId, const J2CAPIInfo& call, uint32_t& pages) = 0;
  virtual void SetGalleryPage(const Text& requestId, const J2CAPIInfo& call, uint32_t page) = 0;
  virtual void GetGalleryOrder(std::vector<uint32_t>& userIds) = 0;
  virtual bool IsGalleryOrderAvailable() = 0;
  virtual Text GetParticipantDetailsWebviewId() = 0;
  virtual void GetSpotlightedUsers(std::vector<uint32_t>& userIds) = 0;
  virtual void SpotlightParticipant(const PendingSpotlightRequest& request, const Text& appId, uint32_t userId) = 0;
  virtual void RemoveSpotlights(const Text& requestId, const J2CAPIInfo& call, const std::vector<uint32_t>& userIds) = 0;
  virtual bool HasPinnedParticipants() = 0;
  virtual bool CanPinMultipleParticipants() = 0;
  virtual void PinParticipants(const Text& requestId, const J2CAPIInfo& call, const std::vector<uint32_t>& userIds,
                               bool secondaryDisplay, const Text& webviewId) = 0;
  virtual void UnpinParticipants(const Text& requestId, const J2CAPIInfo& call, const std::vector<uint32_t>& userIds,
                                 bool secondaryDisplay, const Text& webviewId) = 0;

  // My audio, video and picture.
  virtual void SetHideNonVideoParticipants(const Text& requestId, const J2CAPIInfo& call, bool hide) = 0;
  virtual void SetDisplayParticipantNames(const Text& requestId, const J2CAPIInfo& call, bool display) = 0;
  virtual bool IsDisplayParticipantNames() = 0;
  virtual void OnSetHDVideo(const Text& requestId, const J2CAPIInfo& call) = 0;
  virtual bool IsAudioIsolationPackageReady() = 0;
  virtual void OnAudioSettingsApplied() = 0;
  virtual void SetVideoFilter(const Text& requestId, const J2CAPIInfo& call, uint32_t applyMode,
                              const VexaImageParas& image) = 0;  // answered later
  virtual void SetVirtualForeground(const Text& requestId, const J2CAPIInfo& call, const Rect64& place, int32_t zIndex,
                                    const VexaImageParas& image, const Text& webviewId) = 0;  // answered later
  virtual void OnVirtualForegroundRemoved(const Text& requestId, const J2CAPIInfo& call, const Text& webviewId) = 0;
  virtual void ShowShareVirtualBackground(const J2CAPIInfo& call, const Text& thumbnailPath, const Text& imagePath) = 0;
  virtual void OnVirtualBackgroundDownloaded(const Text& key, const Text& path) = 0;
  virtual void OnSharedBackgroundDownloaded(uint32_t senderId, const Text& appId, const Text& path) = 0;
  virtual void OnSharedBackgroundReceived(uint32_t senderId, const Text& appId, const Text& path) = 0;

  // Photos and e-mail addresses. The answers are SetPhotoRequestAllowed and HandleJ2cShareMyEmailRequestResult.
  virtual void RequestPhotoConsent(uint32_t userId, const Text& appId, const Text& appName) = 0;
  virtual void SavePhotoBitmap(const VexaPhotoBitmap& bitmap, Text& path) = 0;  // writes the file; may choose another path
  virtual void ShowShareMyEmailRequest(const ShareMyEmailRequestInfo& request) = 0;

  // Drawing outside the camera picture; every one is answered later. `view` is the page's word, for example "immersive".
  virtual void RunRenderingContext(const Text& requestId, const J2CAPIInfo& call, const Text& view, int32_t cutout,
                                   const Text& parentWebviewId) = 0;
  virtual void CloseRenderingContext(const Text& requestId, const J2CAPIInfo& call, const Text& view,
                                     const Text& webviewId) = 0;
  virtual void DrawImage(const Text& requestId, const J2CAPIInfo& call, const Rect64& place, int32_t zIndex,
                         const VexaImageParas& image, const Text& view, const Text& webviewId) = 0;
  virtual void ClearImage(const Text& requestId, const J2CAPIInfo& call, const Text& imageId, const Text& view,
                          const Text& webviewId) = 0;
  virtual void DrawParticipant(const Text& requestId, const J2CAPIInfo& call, const ParticipantDrawRecord& participant,
                               const Text& view, const Text& webviewId) = 0;
  virtual void ClearParticipant(const Text& requestId, const J2CAPIInfo& call, const ParticipantDrawRecord& participant,
                                const Text& view, const Text& webviewId) = 0;
  virtual void DrawWebView(const Text& requestId, const J2CAPIInfo& call, const Text& webviewId, const Text& view) = 0;
  virtual bool PrepareCameraImage(const Rect64& place, const VexaImageParas& image, CameraImageDescriptor& descriptor) = 0;

  // Dynamic indicators.
  virtual void OnDynamicIndicatorUpdated(const DynamicIndicatorInfo& indicator, uint32_t confInstType) = 0;
  virtual void OnSetDynamicIndicatorResult(uint32_t number, bool failed, uint32_t extra) = 0;
  virtual void OnRemoveDynamicIndicatorResult(uint32_t number, bool failed, uint32_t extra) = 0;
  virtual void OnUpdateDynamicIndicatorResult(uint32_t number, bool failed, uint32_t extra) = 0;

  // Live media streams to apps. `status` is an LVSX status code, `owner` the owner index of the stream.
  virtual void OnLvsxAppsInfo(const std::vector<VexaLvsxAppInfo>& apps) = 0;
  virtual void OnAppHeadArrived(uint32_t status, const Text& appName) = 0;  // a notice, once the app's name is known
  virtual void OnLvsxAppStatusChanged(uint32_t owner, const Text& appId, uint32_t status) = 0;
  virtual void OnLvsxAppOwnerChanged(uint32_t owner, const Text& appId, uint32_t status) = 0;
  virtual void OnLvsxAppRemoved(const LvsxAppRecord& record, uint32_t owner) = 0;
  virtual void OnLvsxAppDataDeleted(const Text& appId, uint32_t owner) = 0;
  virtual void OnLvsxPermissionRequest(const Text& appId, uint32_t owner, uint32_t appFeatureOptions) = 0;
  virtual void OnLvsxHostModeChanged(uint32_t mode) = 0;
  virtual void OnLvsxStartFailed(uint32_t reason) = 0;
  virtual void OnLvsxAANListUpdated() = 0;
  virtual void OnLvsxAANStateChanged() = 0;
  virtual void OnLvsxAANOwnerNameChanged(const LvsxAppRecord& record, uint32_t owner, const Text& name) = 0;
  virtual void OnLvsxAANStatusChanged(const LvsxAppRecord& record, uint32_t owner, uint32_t status) = 0;
  virtual void OnLvsxAANIconPathChanged(const Text& appId, const Text& path) = 0;
  virtual void OnLvsxAANExtraTextChanged(const Text& appId, const Text& text) = 0;
};

}  // namespace quol_apps
