/*
 * Stands in for the client's user interface, so that tests can see what the module asks of it and
 * decide what it answers. Two sinks, one for the service helper and one for opening apps,
 * implement the module's interfaces almost wholly through OP lines. A test reaches them through
 * the base types: On installs a function that answers a method, and Calls returns the arguments of
 * the calls made so far. Host creates both sinks and hands the module bare pointers to them, so
 * they have to live until the module has been terminated.
 */
#include "tests/support/HostInterfaces.h"

#include "platform/meeting/HostRecords.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/RenderingRecords.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/VexaContext.h"
#include "vExa/webservice/VexaHead.h"

namespace tests {
namespace {

using namespace quol_apps;

// Each line implements one method of IVexaServiceUISink, which Interface names for this struct.
// The digit in OP counts the parameters, without the return type and the name: ShowLauncher takes
// none and is an OP0, while DrawImage takes seven and is an OP7 that runs over two lines. When the
// interface changes, the line here has to follow in types, order and digit. A pure virtual method
// left without a body would make the struct abstract, and MakeServiceUISink would no longer
// compile.
struct UISink final : ServiceUISink {
  using Interface = IVexaServiceUISink;
  // PageTest builds its prompts on this method. Prompts() reads the recorded calls as tuples in
  // parameter order, the request id first and the request second. Decide() takes the latest tuple,
  // sets rememberDecision in its own copy and returns id, error and request through
  // OnJsSdkCallConsentResultFromUI. Changing the parameters therefore changes the Prompt type in
  // the fixture too.
  OP2(void, ShowJsCallConsent, const Text&, const JsCallConsentRequest&)
  OP3(void, RunJsCallInUI, const Text&, uint32_t, const JsCallConsentRequest&)
  void PerformAppAction(const Text&, const VexaAppActionRequest&) override {}
  // PerformAppAction, just above, is written out with an empty body: a call to it does nothing and
  // leaves nothing for a test to read. Among the lines below, those with a non-const reference ask
  // the user interface for something, and the answer goes into that argument. GetAppInstanceList
  // is the model: PageTest installs a function that assigns its own instances to the list, so a
  // page opened by the fixture is in the next answer the module gets.
  OP1(void, OnVexaStateChanged, uint32_t)
  OP1(void, GetAppInstanceList, std::vector<VexaAppInstanceInfo>&)
  OP1(void, GetOpenedAppInstanceList, std::vector<VexaAppInstanceInfo>&)
  OP2(Text, GetAppInstanceUrl, const Text&, const Text&)
  OP2(void, GetWebviewOpenPurpose, const Text&, OpenPurposeInfo&)
  OP1(Text, GetWebviewUserAgent, const Text&)
  OP2(void, GetAppLaunchMode, const Text&, int32_t&)
  OP1(void, GetUnsupportedJsApis, std::set<Text>&)
  OP2(int32_t, QueryConfiguredApp, const VerifyJsConfigInfo&, const Text&)
  OP1(void, OnConfiguredApp, const VexaAppInstanceInfo&)
  OP2(bool, CanOpenAgain, const OpenAppParam&, const Text&)
  OP3(void, CloseWebview, const Text&, const J2CAPIInfo&, uint32_t)
  OP2(void, HideWebview, const Text&, const J2CAPIInfo&)
  OP3(void, ExpandApp, const Text&, const J2CAPIInfo&, bool)
  OP4(JsSdkApiResult, DoAppWindowAction, const Text&, const Text&, const J2CAPIInfo&, const AppWindowActionInfo&)
  OP2(void, DoOpenAppAction, const Text&, const J2COpenAppParam&)
  OP4(void, PrepareOpenInWebview, const Text&, const VexaContext&, Text&, Text&)
  OP3(void, OnOpenAppContextReady, const Text&, const VexaContext&, const Text&)
  OP3(void, OnAppContextForWebview, const Text&, bool, const VexaContext&)
  OP3(void, OnAppContextForWebviewEx, const Text&, bool, const VexaContext&)
  OP2(void, OpenAppInCurrentMeeting, const Text&, bool)
  OP1(void, AutoOpenApps, const std::set<Text>&)
  OP0(bool, ShowLauncher)
  OP1(void, RefreshLauncherApp, const Text&)
  OP0(bool, IsMarketplaceWebviewMode)
  OP1(bool, ShowMarketplaceWebview, uint32_t)
  OP0(Text, GetMarketplaceWebviewId)
  OP0(void, DiscoverApps)
  OP0(void, RefreshAppList)
  OP3(void, ShowAppInvitationDialog, const Text&, const J2CAPIInfo&, const InvitationDialogInfo&)
  OP2(void, OpenSettings, const Text&, bool)
  OP2(void, ShowActionMenu, const Text&, const ActionMenuInfo&)
  OP1(void, ShowNotification, const VexaNotificationInfo&)
  OP3(void, PromptAuthorize, const Text&, const J2CAPIInfo&, const Text&)
  OP2(void, ShowUpgradeRequestPrompt, const J2CAPIInfo&, const VexaUpgradePrompt&)
  OP1(void, SendMessageToChat, const VexaChatMessage&)
  OP3(void, OnVexaAuthInfo, const Text&, bool, const VexaAuthInfo&)
  OP3(void, OnVexaAuthorizeResult, const Text&, const Text&, const AuthResultInfo&)
  OP2(void, OnUpgradeRequestResult, const Text&, const VexaUpgradeResult&)
  OP3(void, OnMarketplaceAppEvent, const Text&, const Text&, int32_t)
  OP3(void, OnAppInstallState, const VexaInstallStateInfo&, const Text&, const Text&)
  OP2(void, OnGetMeetingTokenFail, const Text&, uint32_t)
  OP2(void, OnIconDownloaded, const Text&, const Text&)
  OP2(void, OnGetToastInfo, const Text&, const Text&)
  OP2(void, OnGetVexaHeadDone, const Text&, const VexaHead&)
  OP1(void, OnInstallAppsListUpdated, const std::vector<VexaHead>&)
  OP1(void, OnGlobalNavAppsListUpdated, const std::vector<VexaNavAppItem>&)
  OP1(void, OnCollaborativeAppsListInfo, const std::vector<VexaHead>&)
  OP3(void, OnUserSettingResult, const Text&, const Text&, uint32_t)
  OP2(void, OnManageUrlResult, const Text&, const Text&)
  OP2(void, OnAutoOpenedInMeetingListResult, const std::vector<Text>&, const Text&)
  OP4(void, OnSetAutoOpenedInMeetingResult, bool, bool, const Text&, const Text&)
  OP2(void, OnAutoOpenAppsInfoResult, const std::vector<AutoOpenAppEntry>&, const Text&)
  OP4(void, OnAutoOpenAppInfoChanged, const Text&, int32_t, const Text&, bool)
  OP1(void, OnAutoOpenAppsUpdated, const std::vector<AutoOpenAppEntry>&)
  OP1(void, OnSyncedAppIdListReceived, const std::vector<Text>&)
  OP1(void, OnConnectAppOpened, const Text&)
  OP1(void, OnConnectAppCleared, const Text&)
  OP3(void, OnEndSyncData, const Text&, const J2CAPIInfo&, const Text&)
  OP2(bool, IsAppInCollaborateMode, const Text&, const Text&)
  OP3(void, GetCollaborateButtonState, const Text&, const J2CAPIInfo&, uint32_t&)
  OP4(void, SetCollaborateButtonState, const Text&, const J2CAPIInfo&, uint32_t, int32_t&)
  OP3(void, CloseCollaborateRequest, const Text&, const Text&, uint32_t)
  OP1(void, OnCollaborateRequestTimeout, const Text&)
  OP2(void, OnCollaborationDataUpdated, const Text&, uint32_t)
  OP0(void, OnCollaborationSignal1)
  OP0(void, OnCollaborationSignal2)
  OP0(void, OnCollaborationSignal3)
  OP4(void, OnShareAppInfoChanged, const Text&, uint32_t, uint32_t, uint32_t)
  OP4(void, OnMeetingAttrRefused, const Text&, int32_t, uint32_t, uint32_t)
  OP0(Text, GetInvitationNoticeText)
  void PromptShareScreen(int32_t&, const ShareScreenPromptOptions&) override {}
  // PromptShareScreen, just above, has an empty body as well, so its int32_t& keeps the value that
  // the caller put there, and a test cannot answer through it. In the lines below, take care with
  // neighbours of the same type: StartFileCollaboration ends in four texts, and a function that
  // mixes up two of them still compiles.
  OP1(void, StopShareScreen, const Text&)
  OP1(void, ShowMeetingInvitationDialog, const Text&)
  OP4(void, StartSystemBrowserCollaboration, const Text&, const Text&, const J2CAPIInfo&, const Text&)
  OP4(void, StartFileScreenShare, const Text&, const J2CAPIInfo&, const Text&, const Text&)
  OP6(void, StartFileCollaboration, const Text&, const J2CAPIInfo&, const Text&, const Text&, const Text&, const Text&)
  OP3(void, OnThirdPartyDocPropertyChanged, uint32_t, uint32_t, const CollaborateEntry&)
  OP4(void, OnThirdPartyDocCollaborationGrantResult, uint32_t, uint32_t, bool, const Text&)
  OP2(void, OnThirdPartyDocCredentialsRequested, uint32_t, const Text&)
  OP2(uint32_t, HandleMeetingUIRequest, uint32_t, const Text&)
  OP2(void, OnForwardedVexasEvent, uint32_t, const Text&)
  OP0(void, ShowHostLeavePrompt)
  OP2(void, ControlCloudRecording, const J2CAPIInfo&, uint32_t)
  OP1(void, GetMeetingViewStates, std::set<int32_t>&)
  OP0(bool, IsImmersiveSceneShown)
  OP0(bool, IsInGalleryView)
  OP3(void, GetGalleryCurrentPage, const Text&, const J2CAPIInfo&, uint32_t&)
  OP3(void, GetGalleryTotalPages, const Text&, const J2CAPIInfo&, uint32_t&)
  OP3(void, SetGalleryPage, const Text&, const J2CAPIInfo&, uint32_t)
  OP1(void, GetGalleryOrder, std::vector<uint32_t>&)
  OP0(bool, IsGalleryOrderAvailable)
  OP0(Text, GetParticipantDetailsWebviewId)
  OP1(void, GetSpotlightedUsers, std::vector<uint32_t>&)
  void SpotlightParticipant(const PendingSpotlightRequest&, const Text&, uint32_t) override {}
  // SpotlightParticipant, just above, is the third method with an empty body, so spotlighting
  // through it cannot be observed here, while RemoveSpotlights goes through an OP line like the
  // rest. Further down, some methods answer in two ways at once: PrepareCameraImage returns a bool
  // and also has a CameraImageDescriptor& to fill, so a function installed for it has to take care
  // of both.
  OP3(void, RemoveSpotlights, const Text&, const J2CAPIInfo&, const std::vector<uint32_t>&)
  OP0(bool, HasPinnedParticipants)
  OP0(bool, CanPinMultipleParticipants)
  OP5(void, PinParticipants, const Text&, const J2CAPIInfo&, const std::vector<uint32_t>&, bool, const Text&)
  OP5(void, UnpinParticipants, const Text&, const J2CAPIInfo&, const std::vector<uint32_t>&, bool, const Text&)
  OP3(void, SetHideNonVideoParticipants, const Text&, const J2CAPIInfo&, bool)
  OP3(void, SetDisplayParticipantNames, const Text&, const J2CAPIInfo&, bool)
  OP0(bool, IsDisplayParticipantNames)
  OP2(void, OnSetHDVideo, const Text&, const J2CAPIInfo&)
  OP0(bool, IsAudioIsolationPackageReady)
  OP0(void, OnAudioSettingsApplied)
  OP4(void, SetVideoFilter, const Text&, const J2CAPIInfo&, uint32_t, const VexaImageParas&)
  OP6(void, SetVirtualForeground, const Text&, const J2CAPIInfo&, const Rect64&, int32_t, const VexaImageParas&, const Text&)
  OP3(void, OnVirtualForegroundRemoved, const Text&, const J2CAPIInfo&, const Text&)
  OP3(void, ShowShareVirtualBackground, const J2CAPIInfo&, const Text&, const Text&)
  OP2(void, OnVirtualBackgroundDownloaded, const Text&, const Text&)
  OP3(void, OnSharedBackgroundDownloaded, uint32_t, const Text&, const Text&)
  OP3(void, OnSharedBackgroundReceived, uint32_t, const Text&, const Text&)
  OP3(void, RequestPhotoConsent, uint32_t, const Text&, const Text&)
  OP2(void, SavePhotoBitmap, const VexaPhotoBitmap&, Text&)
  OP1(void, ShowShareMyEmailRequest, const ShareMyEmailRequestInfo&)
  OP5(void, RunRenderingContext, const Text&, const J2CAPIInfo&, const Text&, int32_t, const Text&)
  OP4(void, CloseRenderingContext, const Text&, const J2CAPIInfo&, const Text&, const Text&)
  OP7(void, DrawImage, const Text&, const J2CAPIInfo&, const Rect64&, int32_t, const VexaImageParas&, const Text&,
      const Text&)
  OP5(void, ClearImage, const Text&, const J2CAPIInfo&, const Text&, const Text&, const Text&)
  OP5(void, DrawParticipant, const Text&, const J2CAPIInfo&, const ParticipantDrawRecord&, const Text&, const Text&)
  OP5(void, ClearParticipant, const Text&, const J2CAPIInfo&, const ParticipantDrawRecord&, const Text&, const Text&)
  OP4(void, DrawWebView, const Text&, const J2CAPIInfo&, const Text&, const Text&)
  OP3(bool, PrepareCameraImage, const Rect64&, const VexaImageParas&, CameraImageDescriptor&)
  OP2(void, OnDynamicIndicatorUpdated, const DynamicIndicatorInfo&, uint32_t)
  OP3(void, OnSetDynamicIndicatorResult, uint32_t, bool, uint32_t)
  OP3(void, OnRemoveDynamicIndicatorResult, uint32_t, bool, uint32_t)
  OP3(void, OnUpdateDynamicIndicatorResult, uint32_t, bool, uint32_t)
  OP1(void, OnLvsxAppsInfo, const std::vector<VexaLvsxAppInfo>&)
  OP2(void, OnLvsxStatusNotice, uint32_t, const Text&)
  OP3(void, OnLvsxAppStatusChanged, uint32_t, const Text&, uint32_t)
  OP3(void, OnLvsxAppOwnerChanged, uint32_t, const Text&, uint32_t)
  OP2(void, OnLvsxAppRemoved, const LvsxAppRecord&, uint32_t)
  OP2(void, OnLvsxAppDataDeleted, const Text&, uint32_t)
  OP3(void, OnLvsxPermissionRequest, const Text&, uint32_t, uint32_t)
  OP1(void, OnLvsxHostModeChanged, uint32_t)
  OP1(void, OnLvsxStartFailed, uint32_t)
  OP0(void, OnLvsxAANListUpdated)
  OP0(void, OnLvsxAANStateChanged)
  OP3(void, OnLvsxAANOwnerNameChanged, const LvsxAppRecord&, uint32_t, const Text&)
  OP3(void, OnLvsxAANStatusChanged, const LvsxAppRecord&, uint32_t, uint32_t)
  OP2(void, OnLvsxAANIconPathChanged, const Text&, const Text&)
  OP2(void, OnLvsxAANExtraTextChanged, const Text&, const Text&)
};

// The sink that Host::OpenApp passes along with the web view's id, so results of opening an app
// arrive here and not in UISink. Interface names IVexaSink this time, which is why the same OP
// lines serve another interface. Headers exists for the preprocessor: it splits macro arguments at
// each comma outside parentheses, and angle brackets do not protect the one in std::map<Text,
// Text>. The alias already includes the reference, so GetExtraRequestHeader can fill the caller's
// map.
struct Sink final : AppSink {
  using Interface = IVexaSink;
  using Headers = std::map<Text, Text>&;
  // The bool& comes in addition to the int32_t that is returned, so a function installed for one
  // of these three J2c methods has two results to give. OnRequestInstallApp returns nothing and
  // has two arguments to fill instead, a bool& and a Text&.
  OP2(int32_t, OnJ2cSendAppToBackground, const Text&, bool&)
  OP2(int32_t, OnJ2cSendAppToForeground, const Text&, bool&)
  OP2(int32_t, OnJ2cCloseApp, const Text&, bool&)
  OP4(void, OnRequestInstallApp, const Text&, const InstallRequest&, bool&, Text&)
  OP3(void, OnAuthorizeResult, const Text&, const AuthorizeNotice&, bool&)
  OP2(void, OnAppOpen, const Text&, const OpenAppResult&)
  OP2(void, OnLauncherOpen, const Text&, const OpenLauncherResult&)
  OP2(void, GetExtraRequestHeader, const Text&, Headers)
  OP1(void, OnProductTokenExpired, int32_t)
  OP1(void, OnChatAppStatusChange, const ChatAppStatus&)
  OP2(void, GetDocumentCreatedScript, const Text&, Text&)
};

}  // namespace

// UISink is local to this file, so callers hold it through its base. The shared pointer remembers
// the concrete type from make_shared and destroys a whole UISink whatever the base's destructor
// is. Every call makes a new sink, so hosts share neither recorded calls nor installed functions.
std::shared_ptr<ServiceUISink> MakeServiceUISink() { return std::make_shared<UISink>(); }
// Host keeps the result for its whole life, because OpenApp passes on only sink.get(), which does
// not keep the object alive.
std::shared_ptr<AppSink> MakeAppSink() { return std::make_shared<Sink>(); }

}  // namespace tests
