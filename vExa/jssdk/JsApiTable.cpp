#include "vExa/jssdk/JsApiTable.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "vExa/core/Log.h"
#include "vExa/jssdk/BOAdapter.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {
namespace {

using Common = VExaCommonJsSdkHandler;
using PreMeeting = PreMeetingJsSdkHandler;
using Meeting = MeetingJsSdkHandler;
using enum JsApiFamily;
using enum JsApiTrait;

template <Answered (Common::*body)(ApiCall&)>
Answered Run(ApiCall& call) {
  return (call.sdk.CommonHandler().*body)(call);
}
template <Answered (PreMeeting::*body)(ApiCall&)>
Answered Run(ApiCall& call) {
  return (call.sdk.PreMeetingHandler().*body)(call);
}
template <Answered (Meeting::*body)(ApiCall&)>
Answered Run(ApiCall& call) {
  return (call.sdk.MeetingHandler().*body)(call);
}
template <Answered (BOAdapter::*body)(ApiCall&)>
Answered Run(ApiCall& call) {
  return (call.sdk.MeetingHandler().BreakoutRooms().*body)(call);
}

// The user's yes, or what the host returned, is the answer.
Answered AnswerWithHostText(ApiCall& call) { return call.Ok(call.hostText); }

// Bodies that act on the meeting stand with the meeting's, whichever family their API is of.
constexpr JsApi kApis[] = {
    {"config", kCommon, Run<&Common::j2cConfig>, kNeedsPage | kAsksMarketplace},
    {"getSupportedJsApis", kCommon, Run<&Common::j2cGetSupportedJsApis>, kAsksMarketplace},
    {"getRunningContext", kCommon, Run<&Common::j2cGetRunningContext>},
    {"openUrl", kCommon, Run<&Common::j2cOpenUrl>, kAsksMarketplace},
    {"openUrlInSysBrowser", kCommon, Run<&Common::j2cOpenUrl>},
    {"showNotification", kCommon, Run<&Common::j2cShowNotification>},
    {"getMyOpenedAppList", kCommon, Run<&Common::j2cGetMyOpenedAppList>},
    {"openApp", kCommon, Run<&Common::j2cOpenApp>},
    {"postMessage", kCommon, Run<&Common::j2cPostMessage>},
    {"endSyncData", kCommon, Run<&Common::j2cEndSyncData>},
    {"setAuthResult", kCommon, Run<&Common::j2cSetAuthResult>},
    {"setAuthCancel", kCommon, Run<&Common::j2cSetAuthCancel>},
    {"authorize", kCommon, Run<&Common::j2cAuthorize>, kNeedsPage},
    {"promptAuthorize", kCommon, Run<&Common::j2cPromptAuthorize>, kNeedsPage},
    {"getAppContext", kCommon, Run<&Common::j2cGetAppContext>},
    {"getQuolRoomContext", kCommon, Run<&Common::j2cGetQuolRoomContext>},
    {"qxAppBridgePub", kCommon, Run<&Common::j2cQxAppBridgePub>, kCarriesPictures},
    {"qxAppBridgeSub", kCommon, Run<&Common::j2cQxAppBridgeSub>, kNeedsPage},
    {"setVideoSettings", kCommon, Run<&Meeting::j2cSetVideoSettings>, kPlain, Run<&Meeting::FinishVideoSettings>},
    {"getVideoSettings", kCommon, Run<&Meeting::j2cGetVideoSettings>, kPlain, AnswerWithHostText},
    {"setAudioSettings", kCommon, Run<&Meeting::j2cSetAudioSettings>, kPlain, Run<&Meeting::FinishAudioSettings>},
    {"getAudioSettings", kCommon, Run<&Meeting::j2cGetAudioSettings>, kPlain, AnswerWithHostText},
    {"setVirtualBackground", kCommon, Run<&Meeting::j2cSetVirtualBackground>, kCarriesPictures | kMayTakeLong,
     Run<&Common::FinishSetBackground>},
    {"removeVirtualBackground", kCommon, Run<&Meeting::j2cRemoveVirtualBackground>, kPlain,
     Run<&Common::FinishRemoveBackground>},
    {"getVirtualBackgrounds", kCommon, Run<&Meeting::j2cGetVirtualBackgrounds>},
    {"getVirtualBackgroundData", kCommon, Run<&Meeting::j2cGetVirtualBackgroundData>, kIsAskedOnce,
     Run<&Common::FinishReadBackground>},
    {"getCurrentVirtualBackground", kCommon, Run<&Meeting::j2cGetCurrentVirtualBackground>},
    {"deleteVirtualBackground", kCommon, Run<&Meeting::j2cDeleteVirtualBackground>, kPlain,
     Run<&Common::FinishDeleteBackground>},
    {"addVirtualBackground", kCommon, Run<&Meeting::j2cAddVirtualBackground>, kCarriesPictures | kIsAskedOnce,
     Run<&Common::FinishAddBackground>},
    {"appPopout", kCommon, Run<&Common::j2cAppPopout>, kNeedsPage},
    {"bringAppToFront", kCommon, Run<&Common::j2cBringAppToFront>, kNeedsPage},
    {"sendAppToBackground", kCommon, Run<&Common::j2cSendAppToBackground>, kNeedsPage},
    {"closeApp", kCommon, Run<&Common::j2cCloseApp>, kNeedsPage},
    {"showAppInvitationDialog", kCommon, Run<&Common::j2cShowAppInvitationDialog>, kNeedsPage},
    {"qxOpenUrl", kCommon, Run<&Common::j2cQxOpenUrl>},
    {"qxOpenSettings", kCommon, Run<&Common::j2cQxOpenSettings>},
    {"leaveMeeting", kCommon, Run<&Common::j2cLeaveMeeting>, kEndsMeeting, Run<&Common::FinishLeaveMeeting>},
    {"joinMeeting", kCommon, Run<&Common::j2cJoinMeeting>, kEndsMeeting, Run<&Common::FinishJoinMeeting>},
    {"qxShowActionMenu", kCommon, Run<&Common::j2cQxShowActionMenu>, kNeedsPage},
    {"qxGetAuthToken", kCommon, Run<&Common::j2cQxGetAuthToken>},
    {"qxGoToLauncher", kCommon, Run<&Common::j2cQxGoToLauncher>},
    {"qxGetLanguage", kCommon, Run<&Common::j2cQxGetLanguage>},
    {"qxTextToImage", kCommon, Run<&Common::j2cQxTextToImage>, kNeedsPage},
    {"qxGetChatInfo", kCommon, Run<&Common::j2cQxGetChatInfo>},
    {"qxGetUserInfo", kCommon, Run<&Common::j2cQxGetUserInfo>},
    {"qxGetClientInfo", kCommon, Run<&Common::j2cQxGetClientInfo>},
    {"qxGetStaticResourceConfiguration", kCommon, Run<&Common::j2cQxGetStaticResourceConfiguration>},
    {"qxGetOpenAppParam", kCommon, Run<&Common::j2cQxGetOpenAppParam>},
    {"qxGetPAAPLogServiceInfo", kCommon, Run<&Common::j2cQxGetPAAPLogServiceInfo>},
    {"getHoverContext", kCommon, Run<&Common::j2cGetHoverContext>},
    {"qxGetQuolApiDomain", kCommon, Run<&Common::j2cQxGetQuolApiDomain>},
    {"qxShowConsentDialog", kCommon, Run<&Common::j2cQxShowConsentDialog>, kNeedsPage, AnswerWithHostText},
    {"qxLogVirtualBackgroundTelemetry", kCommon, Run<&Meeting::j2cQxLogVirtualBackgroundTelemetry>},
    {"sendMessageToChat", kCommon, Run<&Common::j2cSendMessageToChat>},
    {"qxCloseWebview", kCommon, Run<&Common::j2cQxCloseWebview>, kNeedsPage},
    {"qxGetUserEmails", kCommon, Run<&Common::j2cQxGetUserEmails>},
    {"qxSetCookie", kCommon, Run<&Common::j2cQxSetCookie>, kNeedsPage},
    {"qxDeleteCookie", kCommon, Run<&Common::j2cQxDeleteCookie>, kNeedsPage},
    {"qxGetVexaRequestInfo", kCommon, Run<&Common::j2cQxGetVexaRequestInfo>},
    {"qxNotifyStaticResourceUpdate", kCommon, Run<&Common::j2cQxNotifyStaticResourceUpdate>},
    {"qxDownloadFile", kCommon, Run<&Common::j2cQxDownloadFile>, kNeedsPage},
    {"promptUpgradeRequest", kCommon, Run<&Common::j2cPromptUpgradeRequest>, kNeedsPage},
    {"qxSelectFile", kCommon, Run<&Common::j2cQxSelectFile>, kNeedsPage},
    {"makePhoneCall", kCommon, Run<&Common::j2cMakePhoneCall>},
    {"startLVSX", kCommon, Run<&Meeting::j2cStartLVSX>, kNeedsPage},
    {"stopLVSX", kCommon, Run<&Meeting::j2cStopLVSX>},
    {"pauseLVSX", kCommon, Run<&Meeting::j2cPauseLVSX>},
    {"resumeLVSX", kCommon, Run<&Meeting::j2cResumeLVSX>, kNeedsPage},
    {"setAutoOpenState", kCommon, Run<&Common::j2cSetAutoOpenState>, kPlain, Run<&Common::FinishAutoOpenState>},
    {"getAutoOpenState", kCommon, Run<&Common::j2cGetAutoOpenState>},
    {"openUrlSession", kCommon, Run<&Common::j2cOpenUrlSession>, kNeedsPage},
    {"qxGetMarketplaceConfiguration", kCommon, Run<&Common::j2cQxGetMarketplaceConfiguration>},
    {"launchAppInMeeting", kPreMeeting, Run<&PreMeeting::j2cLaunchAppInMeeting>, kPlain,
     Run<&PreMeeting::FinishLaunchAppInMeeting>},
    {"qxGetLabAppList", kPreMeeting, Run<&PreMeeting::j2cQxGetLabAppList>},
    {"addTab", kPreMeeting, Run<&PreMeeting::j2cAddTab>, kNeedsPage},
    {"getMeetingContext", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"setVirtualForeground", kMeeting, Run<&Meeting::j2cSetVirtualForeground>, kNeedsPage | kCarriesPictures},
    {"removeVirtualForeground", kMeeting, Run<&Meeting::j2cRemoveVirtualForeground>, kPlain,
     Run<&Meeting::FinishClearImage>},
    {"setVideoMirrorEffect", kMeeting, Run<&Meeting::j2cSetVideoMirrorEffect>, kPlain, Run<&Meeting::FinishMirrorMyVideo>},
    {"getMeetingParticipants", kMeeting, Run<&Meeting::j2cGetMeetingParticipants>},
    {"cloudRecording", kMeeting, Run<&Meeting::j2cCloudRecording>},
    {"shareApp", kMeeting, Run<&Meeting::j2cShareApp>, kNeedsPage, Run<&Meeting::FinishShareApp>},
    {"listCameras", kMeeting, Run<&Meeting::j2cListCameras>, kPlain, Run<&Meeting::FinishListCameras>},
    {"setCamera", kMeeting, Run<&Meeting::j2cSetCamera>, kPlain, Run<&Meeting::FinishSetCamera>},
    {"expandApp", kMeeting, Run<&Meeting::j2cExpandApp>, kNeedsPage},
    {"getUserContext", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"getRecordingContext", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"getMeetingJoinUrl", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"getMeetingUUID", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"connect", kMeeting, Run<&Meeting::j2cConnect>, kNeedsPage},
    {"getVideoState", kMeeting, Run<&Meeting::j2cGetVideoState>},
    {"setVideoState", kMeeting, Run<&Meeting::j2cSetVideoState>},
    {"getAudioState", kMeeting, Run<&Meeting::j2cGetAudioState>},
    {"setAudioState", kMeeting, Run<&Meeting::j2cSetAudioState>},
    {"setScreenName", kMeeting, Run<&Meeting::j2cSetScreenName>, kPlain, Run<&Meeting::FinishScreenName>},
    {"setParticipantScreenName", kMeeting, Run<&Meeting::j2cSetParticipantScreenName>, kPlain,
     Run<&Meeting::FinishScreenName>},
    {"startCollaborate", kMeeting, Run<&Meeting::j2cStartCollaborate>, kNeedsPage},
    {"endCollaborate", kMeeting, Run<&Meeting::j2cEndCollaborate>},
    {"joinCollaborate", kMeeting, Run<&Meeting::j2cJoinCollaborate>, kNeedsPage},
    {"leaveCollaborate", kMeeting, Run<&Meeting::j2cLeaveCollaborate>},
    {"toggleParticipantMediaAudio", kMeeting, Run<&Meeting::j2cToggleParticipantMediaAudio>, kPlain,
     Run<&Meeting::FinishParticipantMediaAudio>},
    {"sendAppInvitationToMeetingOwner", kMeeting, Run<&Meeting::j2cSendAppInvitationToMeetingOwner>},
    {"sendAppInvitation", kMeeting, Run<&Meeting::j2cSendAppInvitation>},
    {"sendAppInvitationToAllParticipants", kMeeting, Run<&Meeting::j2cSendAppInvitationToAllParticipants>, kPlain,
     Run<&Meeting::FinishInviteEverybody>},
    {"allowParticipantToRecord", kMeeting, Run<&Meeting::j2cAllowParticipantToRecord>, kPlain,
     Run<&Meeting::FinishAllowParticipantToRecord>},
    {"shareVirtualBackground", kMeeting, Run<&Meeting::j2cShareVirtualBackground>, kNeedsPage},
    {"getSharedBackground", kMeeting, Run<&Meeting::j2cGetSharedBackground>},
    {"getMeetingChatContext", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"qxStartFileScreenShare", kMeeting, Run<&Meeting::j2cQxStartFileScreenShare>, kNeedsPage},
    {"qxHideWebview", kMeeting, Run<&Meeting::j2cQxHideWebview>, kNeedsPage},
    {"qxGetMeetingInviteesDetails", kMeeting, Run<&Meeting::j2cQxGetMeetingInviteesDetails>},
    {"qxStartFileCollaboration", kMeeting, Run<&Meeting::j2cQxStartFileCollaboration>, kNeedsPage},
    {"qxAddParticipantToCollaboration", kMeeting, Run<&Meeting::j2cQxAddParticipantToCollaboration>},
    {"createBreakoutRooms", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"configureBreakoutRooms", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"openBreakoutRooms", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"closeBreakoutRooms", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"getBreakoutRoomList", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"addBreakoutRoom", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"deleteBreakoutRoom", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"renameBreakoutRoom", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"assignParticipantToBreakoutRoom", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"changeBreakoutRoom", kMeeting, Run<&BOAdapter::HandleJsApi>},
    {"drawImage", kMeeting, Run<&Meeting::j2cDrawImage>, kNeedsPage | kCarriesPictures, AnswerWithHostText},
    {"clearImage", kMeeting, Run<&Meeting::j2cClearImage>, kPlain, Run<&Meeting::FinishClearImage>},
    {"drawParticipant", kMeeting, Run<&Meeting::j2cDrawParticipant>, kNeedsPage, Run<&Meeting::FinishDrawParticipant>},
    {"clearParticipant", kMeeting, Run<&Meeting::j2cClearParticipant>, kPlain, Run<&Meeting::FinishDrawParticipant>},
    {"drawWebView", kMeeting, Run<&Meeting::j2cDrawWebView>, kNeedsPage},
    {"clearWebView", kMeeting, Run<&Meeting::j2cClearWebView>},
    {"runRenderingContext", kMeeting, Run<&Meeting::j2cRunRenderingContext>, kNeedsPage},
    {"closeRenderingContext", kMeeting, Run<&Meeting::j2cCloseRenderingContext>},
    {"setMeetingView", kMeeting, Run<&Meeting::j2cSetMeetingView>},
    {"getMeetingView", kMeeting, Run<&Meeting::j2cGetMeetingView>},
    {"setIncomingParticipantAudioState", kMeeting, Run<&Meeting::j2cSetIncomingParticipantAudioState>, kPlain,
     Run<&Meeting::FinishIncomingParticipantAudioState>},
    {"getIncomingParticipantAudioState", kMeeting, Run<&Meeting::j2cGetIncomingParticipantAudioState>},
    {"addParticipantPins", kMeeting, Run<&Meeting::j2cAddParticipantPins>},
    {"removeParticipantPins", kMeeting, Run<&Meeting::j2cRemoveParticipantPins>},
    {"shareComputerAudio", kMeeting, Run<&Meeting::j2cShareComputerAudio>},
    {"addParticipantSpotlight", kMeeting, Run<&Meeting::j2cAddParticipantSpotlight>, kPlain,
     Run<&Meeting::FinishAddParticipantSpotlight>},
    {"removeParticipantSpotlights", kMeeting, Run<&Meeting::j2cRemoveParticipantSpotlights>},
    {"getParticipantSpotlights", kMeeting, Run<&Meeting::j2cGetParticipantSpotlights>},
    {"setFeedbackReaction", kMeeting, Run<&Meeting::j2cSetFeedbackReaction>},
    {"setEmojiReaction", kMeeting, Run<&Meeting::j2cSetEmojiReaction>},
    {"removeFeedbackReaction", kMeeting, Run<&Meeting::j2cRemoveFeedbackReaction>},
    {"removeAllFeedbackReactions", kMeeting, Run<&Meeting::j2cRemoveAllFeedbackReactions>},
    {"removeWebinarAttendees", kMeeting, Run<&Meeting::j2cRemoveWebinarAttendees>},
    {"allowAttendeesToSpeak", kMeeting, Run<&Meeting::j2cAllowAttendeesToSpeak>},
    {"disallowAttendeesToSpeak", kMeeting, Run<&Meeting::j2cDisallowAttendeesToSpeak>},
    {"takeMyPhoto", kMeeting, Run<&Meeting::j2cTakeMyPhoto>, kNeedsPage},
    {"takeParticipantPhoto", kMeeting, Run<&Meeting::j2cTakeParticipantPhoto>, kNeedsPage},
    {"qxDiscoverApps", kMeeting, Run<&Meeting::j2cQxDiscoverApps>},
    {"getEmojiConfiguration", kMeeting, Run<&Meeting::j2cGetEmojiConfiguration>},
    {"promptShareScreen", kMeeting, Run<&Meeting::j2cPromptShareScreen>, kNeedsPage},
    {"getGalleryPage", kMeeting, Run<&Meeting::j2cGetGalleryPage>},
    {"setGalleryPage", kMeeting, Run<&Meeting::j2cSetGalleryPage>},
    {"showMeetingInvitationDialog", kMeeting, Run<&Meeting::j2cShowMeetingInvitationDialog>, kNeedsPage},
    {"setDynamicIndicator", kMeeting, Run<&Meeting::j2cSetDynamicIndicator>, kNeedsPage},
    {"extendDynamicIndicator", kMeeting, Run<&Meeting::j2cExtendDynamicIndicator>},
    {"getDynamicIndicator", kMeeting, Run<&Meeting::j2cGetDynamicIndicator>},
    {"removeDynamicIndicator", kMeeting, Run<&Meeting::j2cRemoveDynamicIndicator>},
    {"setDynamicIndicatorStyle", kMeeting, Run<&Meeting::j2cSetDynamicIndicatorStyle>},
    {"setVideoFilter", kMeeting, Run<&Meeting::j2cSetVideoFilter>, kNeedsPage | kCarriesPictures},
    {"deleteVideoFilter", kMeeting, Run<&Meeting::j2cDeleteVideoFilter>, kPlain, Run<&Meeting::FinishDeleteVideoFilter>},
    {"stopShareScreen", kMeeting, Run<&Meeting::j2cStopShareScreen>},
    {"broadcastVoiceToBreakoutRooms", kMeeting, Run<&Meeting::j2cBroadcastVoiceToBreakoutRooms>},
    {"getGalleryOrderList", kMeeting, Run<&Meeting::j2cGetGalleryOrderList>},
    {"toggleParticipantMediaVideo", kMeeting, Run<&Meeting::j2cToggleParticipantMediaVideo>, kPlain,
     Run<&Meeting::FinishParticipantMediaVideo>},
    {"sendMessage", kMeeting, Run<&Meeting::j2cSendMessage>},
    {"getWaitingRoomState", kMeeting, Run<&Meeting::j2cGetWaitingRoomState>},
    {"setWaitingRoomState", kMeeting, Run<&Meeting::j2cSetWaitingRoomState>, kPlain, Run<&Meeting::FinishWaitingRoomState>},
    {"putParticipantToWaitingRoom", kMeeting, Run<&Meeting::j2cPutParticipantToWaitingRoom>, kPlain,
     Run<&Meeting::FinishWaitingRoomMove>},
    {"admitParticipantFromWaitingRoom", kMeeting, Run<&Meeting::j2cAdmitParticipantFromWaitingRoom>, kPlain,
     Run<&Meeting::FinishWaitingRoomMove>},
    {"getWaitingRoomParticipants", kMeeting, Run<&Meeting::j2cGetWaitingRoomParticipants>},
    {"getMeetingParticipantsEmail", kMeeting, Run<&Meeting::j2cGetMeetingParticipantsEmail>, kNeedsPage,
     Run<&Meeting::FinishParticipantsEmail>},
    {"drawScreen", kMeeting, Run<&Meeting::j2cDrawScreen>, kNeedsPage},
    {"clearScreen", kMeeting, Run<&Meeting::j2cClearScreen>},
    {"getMeetingLanguages", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"qxSetMeetingSummaryStatus", kMeeting, Run<&Meeting::j2cQxSetMeetingSummaryStatus>},
    {"qxGetMeetingSummaryStatus", kMeeting, Run<&Meeting::j2cQxGetMeetingSummaryStatus>},
    {"qxSetMeetingQueryStatus", kMeeting, Run<&Meeting::j2cQxSetMeetingQueryStatus>},
    {"qxGetMeetingQueryStatus", kMeeting, Run<&Meeting::j2cQxGetMeetingQueryStatus>},
    {"qxSetMeetingQueryPrivilegeSetting", kMeeting, Run<&Meeting::j2cQxSetMeetingQueryPrivilegeSetting>},
    {"qxGetMeetingQueryPrivilegeSetting", kMeeting, Run<&Meeting::j2cQxGetMeetingQueryPrivilegeSetting>},
    {"qxGetUserInfoMeetingToken", kMeeting, Run<&Meeting::j2cQxGetUserInfoMeetingToken>},
    {"qxGetMyMeetingSpeakingLanguage", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"qxMyMeetingQueryPrivileges", kMeeting, Run<&Meeting::j2cQxMyMeetingQueryPrivileges>},
    {"startCollaborateSidecar", kMeeting, Run<&Meeting::j2cStartCollaborateSidecar>, kNeedsPage},
    {"endCollaborateSidecar", kMeeting, Run<&Meeting::j2cEndCollaborateSidecar>},
    {"qxHasGuestUserInMeeting", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"qxConfirmCollaborate", kMeeting, Run<&Meeting::j2cQxConfirmCollaborate>, kNeedsPage},
    {"qxSystemBrowserCollaboration", kMeeting, Run<&Meeting::j2cQxSystemBrowserCollaboration>, kNeedsPage},
    {"qxGetCollaborateButtonState", kMeeting, Run<&Meeting::j2cQxGetCollaborateButtonState>},
    {"qxSetCollaborateButtonState", kMeeting, Run<&Meeting::j2cQxSetCollaborateButtonState>, kNeedsPage},
    {"qxGetMeetingUUID", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"getCollaborateContext", kMeeting, Run<&Meeting::j2cGetCollaborateContext>},
    {"qxPromoteToPanelist", kMeeting, Run<&Meeting::j2cQxPromoteToPanelist>},
    {"qxChangeToAttendee", kMeeting, Run<&Meeting::j2cQxChangeToAttendee>},
    {"removeParticipant", kMeeting, Run<&Meeting::j2cRemoveParticipant>},
    {"sendKeypadControls", kMeeting, Run<&Meeting::j2cSendKeypadControls>},
    {"getLVSXStatus", kMeeting, Run<&Meeting::j2cGetLVSXStatus>},
    {"qxGetMeetingContext", kMeeting, Run<&Meeting::j2cReadMeeting>},
    {"qxGetMeetingParticipants", kMeeting, Run<&Meeting::j2cGetMeetingParticipants>},
    {"qxPromptLogin", kMeeting, Run<&Meeting::j2cQxPromptLogin>, kNeedsPage},
    {"qxGetCanControlAuthorized", kMeeting, Run<&Meeting::j2cReadMeeting>},
};

// What the log calls the reader of an API's arguments. An API without a row goes by its own name.
struct ArgumentParser {
  std::string_view api;
  const char* name;
  const char* complaint = "fail to parse json data";
};

constexpr ArgumentParser kArgumentParsers[] = {
    {"config", "ParseJ2cConfigParas"},
    {"openUrl", "ParseJ2COpenUrlInSysBrowserParas"},
    {"openUrlSession", "ParseJ2COpenUrlInSysBrowserParas"},
    {"showNotification", "ParseJ2CShowNotification"},
    {"openApp", "ParseJ2COpenAppParas"},
    {"setAuthResult", "ParseJ2CSetAuthResult"},
    {"setAuthCancel", "ParseJ2CSetAuthCancel"},
    {"authorize", "ParseJ2CStartAuthorize"},
    {"setVirtualBackground", "ParseJ2CSetVirtualBackgroundParas"},
    {"getVirtualBackgroundData", "ParseJ2CVirtualBackgroundId"},
    {"deleteVirtualBackground", "ParseJ2CVirtualBackgroundId"},
    {"addVirtualBackground", "ParseJ2CAddVirtualBackground"},
    {"appPopout", "ParseJ2CAppPopout"},
    {"qxOpenSettings", "ParseJ2CQxOpenSettings"},
    {"leaveMeeting", "ParseJ2CLeaveMeeting"},
    {"joinMeeting", "ParseJ2CJoinMeeting"},
    {"qxShowActionMenu", "ParseJ2CQxShowActionMenuParas", "fail to parse json data:"},
    {"qxGoToLauncher", "ParseJ2CQxGoToLauncher"},
    {"qxShowConsentDialog", "ParseJ2CQxShowConsentDialog"},
    {"sendMessageToChat", "j2cSendMessageToChat"},
    {"qxGetUserEmails", "ParseJ2CQxGetUserEmails"},
    {"qxSetCookie", "ParseJ2CQxSetCookie"},
    {"qxDeleteCookie", "ParseJ2CQxDeleteCookie"},
    {"qxDownloadFile", "ParseJ2CQxDownloadFile"},
    {"makePhoneCall", "j2cMakePhoneCall"},
    {"setAutoOpenState", "ParseJ2CSetAutoOpenState"},
    {"launchAppInMeeting", "ParseJ2CStartMeetingParas"},
    {"addTab", "ParseJ2CAddTabParas"},
    {"setVideoMirrorEffect", "ParseJ2CSetVideoMirrorEffect"},
    {"shareApp", "ParseJ2CShareAppParas"},
    {"setCamera", "ParseJ2CSetCamera"},
    {"expandApp", "ParseJ2CExpandAppParas"},
    {"setVideoState", "ParseJ2CSetMyVideoState"},
    {"setAudioState", "ParseJ2CSetMyAudioState"},
    {"setScreenName", "ParseJ2CSetScreenName"},
    {"setParticipantScreenName", "ParseJ2CSetParticipantScreenName"},
    {"startCollaborate", "ParseJ2CStartCollaborateParams"},
    {"toggleParticipantMediaAudio", "ParseJ2CToggleParticipantMediaAudioParas"},
    {"sendAppInvitation", "ParseJ2CSendAppInvitationParas"},
    {"allowParticipantToRecord", "ParseJ2CAllowParticipantToRecord"},
    {"createBreakoutRooms", "ParseCreateBoData"},
    {"drawImage", "ParseJ2CDrawImageParas"},
    {"drawParticipant", "ParseJ2CDrawParticipant"},
    {"clearParticipant", "ParseJ2CClearParticipant"},
    {"setMeetingView", "ParseJ2CSetMeetingView"},
    {"setIncomingParticipantAudioState", "ParseJ2CSetIncomingParticipantAudioParas"},
    {"getIncomingParticipantAudioState", "ParseCommonUserIdListParas"},
    {"shareComputerAudio", "ParseJ2CShareAudioParas"},
    {"removeWebinarAttendees", "ParseJ2CWebinarAPIParas"},
    {"allowAttendeesToSpeak", "ParseJ2CWebinarAPIParas"},
    {"disallowAttendeesToSpeak", "ParseJ2CWebinarAPIParas"},
    {"takeParticipantPhoto", "ParseJ2CTakeParticipantPhoto"},
    {"promptShareScreen", "ParseJ2CPromptShareScreen", "fail to parse json data:"},
    {"setDynamicIndicator", "ParseJ2CSetDynamicIndicator", " Failed to parse json data"},
    {"extendDynamicIndicator", "ParseJ2CExtendDynamicIndicator", " Failed to parse json data"},
    {"setDynamicIndicatorStyle", "ParseJ2CSetDynamicIndicatorStyle", " Failed to parse json data"},
    {"setVideoFilter", "ParseJ2CSetVideoFilter"},
    {"toggleParticipantMediaVideo", "CheckJ2CToggleParticipantMediaVideoPermissionAndParas"},
    {"qxSetMeetingQueryPrivilegeSetting", "ParseJ2CQxSetMeetingQueryPrivilegeSetting"},
};

constexpr bool IsApi(std::string_view name) { return std::ranges::count(kApis, name, &JsApi::name) == 1; }
static_assert(std::ranges::all_of(kArgumentParsers, IsApi, &ArgumentParser::api));

}  // namespace

std::span<const JsApi> AllJsApis() { return kApis; }

const JsApi* FindJsApi(const Text& name) {
  static const auto byName = [] {
    std::unordered_map<std::string_view, const JsApi*> map;
    for (const JsApi& api : kApis) map.emplace(api.name, &api);
    return map;
  }();
  auto found = byName.find(name.Str());
  return found == byName.end() ? nullptr : found->second;
}

bool HasTrait(const Text& api, JsApiTrait trait) {
  const JsApi* row = FindJsApi(api);
  return row && Has(row->traits, trait);
}

void LogUnreadableArguments(const Text& api) {
  const auto* row = std::ranges::find(kArgumentParsers, std::string_view(api.Str()), &ArgumentParser::api);
  const ArgumentParser parser = row != std::end(kArgumentParsers) ? *row : ArgumentParser{.name = api.c_str()};
  Log(kLogFailure, parser.name) << parser.complaint;
}

}  // namespace quol_apps
