#include "vExa/jssdk/JsApiTable.h"

#include <algorithm>
#include <string_view>
#include <type_traits>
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
using enum JsApiNeed;

template <class Handler, int (Handler::*body)(ApiCall&)>
int Run(ApiCall& call) {
  if constexpr (std::is_same_v<Handler, Common>) return (call.sdk.CommonHandler().*body)(call);
  if constexpr (std::is_same_v<Handler, PreMeeting>) return (call.sdk.PreMeetingHandler().*body)(call);
  if constexpr (std::is_same_v<Handler, Meeting>) return (call.sdk.MeetingHandler().*body)(call);
  if constexpr (std::is_same_v<Handler, BOAdapter>) return (call.sdk.MeetingHandler().BreakoutRooms().*body)(call);
}

// Bodies that act on the meeting stand with the meeting's, whichever family their API is of.
constexpr JsApi kApis[] = {
    {"config", kCommon, Run<Common, &Common::j2cConfig>, kNeedsPage},
    {"getSupportedJsApis", kCommon, Run<Common, &Common::j2cGetSupportedJsApis>},
    {"getRunningContext", kCommon, Run<Common, &Common::j2cGetRunningContext>},
    {"openUrl", kCommon, Run<Common, &Common::j2cOpenUrl>},
    {"openUrlInSysBrowser", kCommon, Run<Common, &Common::j2cOpenUrl>},
    {"showNotification", kCommon, Run<Common, &Common::j2cShowNotification>},
    {"getMyOpenedAppList", kCommon, Run<Common, &Common::j2cGetMyOpenedAppList>},
    {"openApp", kCommon, Run<Common, &Common::j2cOpenApp>},
    {"postMessage", kCommon, Run<Common, &Common::j2cPostMessage>},
    {"endSyncData", kCommon, Run<Common, &Common::j2cEndSyncData>},
    {"setAuthResult", kCommon, Run<Common, &Common::j2cSetAuthResult>},
    {"setAuthCancel", kCommon, Run<Common, &Common::j2cSetAuthCancel>},
    {"authorize", kCommon, Run<Common, &Common::j2cAuthorize>, kNeedsPage},
    {"promptAuthorize", kCommon, Run<Common, &Common::j2cPromptAuthorize>, kNeedsPage},
    {"getAppContext", kCommon, Run<Common, &Common::j2cGetAppContext>},
    {"getQuolRoomContext", kCommon, Run<Common, &Common::j2cGetQuolRoomContext>},
    {"qxAppBridgePub", kCommon, Run<Common, &Common::j2cQxAppBridgePub>},
    {"qxAppBridgeSub", kCommon, Run<Common, &Common::j2cQxAppBridgeSub>, kNeedsPage},
    {"setVideoSettings", kCommon, Run<Meeting, &Meeting::j2cSetVideoSettings>},
    {"getVideoSettings", kCommon, Run<Meeting, &Meeting::j2cGetVideoSettings>},
    {"setAudioSettings", kCommon, Run<Meeting, &Meeting::j2cSetAudioSettings>},
    {"getAudioSettings", kCommon, Run<Meeting, &Meeting::j2cGetAudioSettings>},
    {"setVirtualBackground", kCommon, Run<Meeting, &Meeting::j2cSetVirtualBackground>},
    {"removeVirtualBackground", kCommon, Run<Meeting, &Meeting::j2cRemoveVirtualBackground>},
    {"getVirtualBackgrounds", kCommon, Run<Meeting, &Meeting::j2cGetVirtualBackgrounds>},
    {"getVirtualBackgroundData", kCommon, Run<Meeting, &Meeting::j2cGetVirtualBackgroundData>},
    {"getCurrentVirtualBackground", kCommon, Run<Meeting, &Meeting::j2cGetCurrentVirtualBackground>},
    {"deleteVirtualBackground", kCommon, Run<Meeting, &Meeting::j2cDeleteVirtualBackground>},
    {"addVirtualBackground", kCommon, Run<Meeting, &Meeting::j2cAddVirtualBackground>},
    {"appPopout", kCommon, Run<Common, &Common::j2cAppPopout>, kNeedsPage},
    {"bringAppToFront", kCommon, Run<Common, &Common::j2cBringAppToFront>, kNeedsPage},
    {"sendAppToBackground", kCommon, Run<Common, &Common::j2cSendAppToBackground>, kNeedsPage},
    {"closeApp", kCommon, Run<Common, &Common::j2cCloseApp>, kNeedsPage},
    {"showAppInvitationDialog", kCommon, Run<Common, &Common::j2cShowAppInvitationDialog>, kNeedsPage},
    {"qxOpenUrl", kCommon, Run<Common, &Common::j2cQxOpenUrl>},
    {"qxOpenSettings", kCommon, Run<Common, &Common::j2cQxOpenSettings>},
    {"leaveMeeting", kCommon, Run<Common, &Common::j2cLeaveMeeting>},
    {"joinMeeting", kCommon, Run<Common, &Common::j2cJoinMeeting>},
    {"qxShowActionMenu", kCommon, Run<Common, &Common::j2cQxShowActionMenu>, kNeedsPage},
    {"qxGetAuthToken", kCommon, Run<Common, &Common::j2cQxGetAuthToken>},
    {"qxGoToLauncher", kCommon, Run<Common, &Common::j2cQxGoToLauncher>},
    {"qxGetLanguage", kCommon, Run<Common, &Common::j2cQxGetLanguage>},
    {"qxTextToImage", kCommon, Run<Common, &Common::j2cQxTextToImage>, kNeedsPage},
    {"qxGetChatInfo", kCommon, Run<Common, &Common::j2cQxGetChatInfo>},
    {"qxGetUserInfo", kCommon, Run<Common, &Common::j2cQxGetUserInfo>},
    {"qxGetClientInfo", kCommon, Run<Common, &Common::j2cQxGetClientInfo>},
    {"qxGetStaticResourceConfiguration", kCommon, Run<Common, &Common::j2cQxGetStaticResourceConfiguration>},
    {"qxGetOpenAppParam", kCommon, Run<Common, &Common::j2cQxGetOpenAppParam>},
    {"qxGetPAAPLogServiceInfo", kCommon, Run<Common, &Common::j2cQxGetPAAPLogServiceInfo>},
    {"getHoverContext", kCommon, Run<Common, &Common::j2cGetHoverContext>},
    {"qxGetQuolApiDomain", kCommon, Run<Common, &Common::j2cQxGetQuolApiDomain>},
    {"qxShowConsentDialog", kCommon, Run<Common, &Common::j2cQxShowConsentDialog>, kNeedsPage},
    {"qxLogVirtualBackgroundTelemetry", kCommon, Run<Meeting, &Meeting::j2cQxLogVirtualBackgroundTelemetry>},
    {"sendMessageToChat", kCommon, Run<Common, &Common::j2cSendMessageToChat>},
    {"qxCloseWebview", kCommon, Run<Common, &Common::j2cQxCloseWebview>, kNeedsPage},
    {"qxGetUserEmails", kCommon, Run<Common, &Common::j2cQxGetUserEmails>},
    {"qxSetCookie", kCommon, Run<Common, &Common::j2cQxSetCookie>, kNeedsPage},
    {"qxDeleteCookie", kCommon, Run<Common, &Common::j2cQxDeleteCookie>, kNeedsPage},
    {"qxGetVexaRequestInfo", kCommon, Run<Common, &Common::j2cQxGetVexaRequestInfo>},
    {"qxNotifyStaticResourceUpdate", kCommon, Run<Common, &Common::j2cQxNotifyStaticResourceUpdate>},
    {"qxDownloadFile", kCommon, Run<Common, &Common::j2cQxDownloadFile>, kNeedsPage},
    {"promptUpgradeRequest", kCommon, Run<Common, &Common::j2cPromptUpgradeRequest>, kNeedsPage},
    {"qxSelectFile", kCommon, Run<Common, &Common::j2cQxSelectFile>, kNeedsPage},
    {"makePhoneCall", kCommon, Run<Common, &Common::j2cMakePhoneCall>},
    {"startLVSX", kCommon, Run<Meeting, &Meeting::j2cStartLVSX>, kNeedsPage},
    {"stopLVSX", kCommon, Run<Meeting, &Meeting::j2cStopLVSX>},
    {"pauseLVSX", kCommon, Run<Meeting, &Meeting::j2cPauseLVSX>},
    {"resumeLVSX", kCommon, Run<Meeting, &Meeting::j2cResumeLVSX>, kNeedsPage},
    {"setAutoOpenState", kCommon, Run<Common, &Common::j2cSetAutoOpenState>},
    {"getAutoOpenState", kCommon, Run<Common, &Common::j2cGetAutoOpenState>},
    {"openUrlSession", kCommon, Run<Common, &Common::j2cOpenUrlSession>, kNeedsPage},
    {"qxGetMarketplaceConfiguration", kCommon, Run<Common, &Common::j2cQxGetMarketplaceConfiguration>},
    {"launchAppInMeeting", kPreMeeting, Run<PreMeeting, &PreMeeting::j2cLaunchAppInMeeting>},
    {"qxGetLabAppList", kPreMeeting, Run<PreMeeting, &PreMeeting::j2cQxGetLabAppList>},
    {"addTab", kPreMeeting, Run<PreMeeting, &PreMeeting::j2cAddTab>, kNeedsPage},
    {"getMeetingContext", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"setVirtualForeground", kMeeting, Run<Meeting, &Meeting::j2cSetVirtualForeground>, kNeedsPage},
    {"removeVirtualForeground", kMeeting, Run<Meeting, &Meeting::j2cRemoveVirtualForeground>},
    {"setVideoMirrorEffect", kMeeting, Run<Meeting, &Meeting::j2cSetVideoMirrorEffect>},
    {"getMeetingParticipants", kMeeting, Run<Meeting, &Meeting::j2cGetMeetingParticipants>},
    {"cloudRecording", kMeeting, Run<Meeting, &Meeting::j2cCloudRecording>},
    {"shareApp", kMeeting, Run<Meeting, &Meeting::j2cShareApp>, kNeedsPage},
    {"listCameras", kMeeting, Run<Meeting, &Meeting::j2cListCameras>},
    {"setCamera", kMeeting, Run<Meeting, &Meeting::j2cSetCamera>},
    {"expandApp", kMeeting, Run<Meeting, &Meeting::j2cExpandApp>, kNeedsPage},
    {"getUserContext", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"getRecordingContext", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"getMeetingJoinUrl", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"getMeetingUUID", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"connect", kMeeting, Run<Meeting, &Meeting::j2cConnect>, kNeedsPage},
    {"getVideoState", kMeeting, Run<Meeting, &Meeting::j2cGetVideoState>},
    {"setVideoState", kMeeting, Run<Meeting, &Meeting::j2cSetVideoState>},
    {"getAudioState", kMeeting, Run<Meeting, &Meeting::j2cGetAudioState>},
    {"setAudioState", kMeeting, Run<Meeting, &Meeting::j2cSetAudioState>},
    {"setScreenName", kMeeting, Run<Meeting, &Meeting::j2cSetScreenName>},
    {"setParticipantScreenName", kMeeting, Run<Meeting, &Meeting::j2cSetParticipantScreenName>},
    {"startCollaborate", kMeeting, Run<Meeting, &Meeting::j2cStartCollaborate>, kNeedsPage},
    {"endCollaborate", kMeeting, Run<Meeting, &Meeting::j2cEndCollaborate>},
    {"joinCollaborate", kMeeting, Run<Meeting, &Meeting::j2cJoinCollaborate>, kNeedsPage},
    {"leaveCollaborate", kMeeting, Run<Meeting, &Meeting::j2cLeaveCollaborate>},
    {"toggleParticipantMediaAudio", kMeeting, Run<Meeting, &Meeting::j2cToggleParticipantMediaAudio>},
    {"sendAppInvitationToMeetingOwner", kMeeting, Run<Meeting, &Meeting::j2cSendAppInvitationToMeetingOwner>},
    {"sendAppInvitation", kMeeting, Run<Meeting, &Meeting::j2cSendAppInvitation>},
    {"sendAppInvitationToAllParticipants", kMeeting, Run<Meeting, &Meeting::j2cSendAppInvitationToAllParticipants>},
    {"allowParticipantToRecord", kMeeting, Run<Meeting, &Meeting::j2cAllowParticipantToRecord>},
    {"shareVirtualBackground", kMeeting, Run<Meeting, &Meeting::j2cShareVirtualBackground>, kNeedsPage},
    {"getSharedBackground", kMeeting, Run<Meeting, &Meeting::j2cGetSharedBackground>},
    {"getMeetingChatContext", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"qxStartFileScreenShare", kMeeting, Run<Meeting, &Meeting::j2cQxStartFileScreenShare>, kNeedsPage},
    {"qxHideWebview", kMeeting, Run<Meeting, &Meeting::j2cQxHideWebview>, kNeedsPage},
    {"qxGetMeetingInviteesDetails", kMeeting, Run<Meeting, &Meeting::j2cQxGetMeetingInviteesDetails>},
    {"qxStartFileCollaboration", kMeeting, Run<Meeting, &Meeting::j2cQxStartFileCollaboration>, kNeedsPage},
    {"qxAddParticipantToCollaboration", kMeeting, Run<Meeting, &Meeting::j2cQxAddParticipantToCollaboration>},
    {"createBreakoutRooms", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"configureBreakoutRooms", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"openBreakoutRooms", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"closeBreakoutRooms", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"getBreakoutRoomList", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"addBreakoutRoom", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"deleteBreakoutRoom", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"renameBreakoutRoom", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"assignParticipantToBreakoutRoom", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"changeBreakoutRoom", kMeeting, Run<BOAdapter, &BOAdapter::HandleJsApi>},
    {"drawImage", kMeeting, Run<Meeting, &Meeting::j2cDrawImage>, kNeedsPage},
    {"clearImage", kMeeting, Run<Meeting, &Meeting::j2cClearImage>},
    {"drawParticipant", kMeeting, Run<Meeting, &Meeting::j2cDrawParticipant>, kNeedsPage},
    {"clearParticipant", kMeeting, Run<Meeting, &Meeting::j2cClearParticipant>},
    {"drawWebView", kMeeting, Run<Meeting, &Meeting::j2cDrawWebView>, kNeedsPage},
    {"clearWebView", kMeeting, Run<Meeting, &Meeting::j2cClearWebView>},
    {"runRenderingContext", kMeeting, Run<Meeting, &Meeting::j2cRunRenderingContext>, kNeedsPage},
    {"closeRenderingContext", kMeeting, Run<Meeting, &Meeting::j2cCloseRenderingContext>},
    {"setMeetingView", kMeeting, Run<Meeting, &Meeting::j2cSetMeetingView>},
    {"getMeetingView", kMeeting, Run<Meeting, &Meeting::j2cGetMeetingView>},
    {"setIncomingParticipantAudioState", kMeeting, Run<Meeting, &Meeting::j2cSetIncomingParticipantAudioState>},
    {"getIncomingParticipantAudioState", kMeeting, Run<Meeting, &Meeting::j2cGetIncomingParticipantAudioState>},
    {"addParticipantPins", kMeeting, Run<Meeting, &Meeting::j2cAddParticipantPins>},
    {"removeParticipantPins", kMeeting, Run<Meeting, &Meeting::j2cRemoveParticipantPins>},
    {"shareComputerAudio", kMeeting, Run<Meeting, &Meeting::j2cShareComputerAudio>},
    {"addParticipantSpotlight", kMeeting, Run<Meeting, &Meeting::j2cAddParticipantSpotlight>},
    {"removeParticipantSpotlights", kMeeting, Run<Meeting, &Meeting::j2cRemoveParticipantSpotlights>},
    {"getParticipantSpotlights", kMeeting, Run<Meeting, &Meeting::j2cGetParticipantSpotlights>},
    {"setFeedbackReaction", kMeeting, Run<Meeting, &Meeting::j2cSetFeedbackReaction>},
    {"setEmojiReaction", kMeeting, Run<Meeting, &Meeting::j2cSetEmojiReaction>},
    {"removeFeedbackReaction", kMeeting, Run<Meeting, &Meeting::j2cRemoveFeedbackReaction>},
    {"removeAllFeedbackReactions", kMeeting, Run<Meeting, &Meeting::j2cRemoveAllFeedbackReactions>},
    {"removeWebinarAttendees", kMeeting, Run<Meeting, &Meeting::j2cRemoveWebinarAttendees>},
    {"allowAttendeesToSpeak", kMeeting, Run<Meeting, &Meeting::j2cAllowAttendeesToSpeak>},
    {"disallowAttendeesToSpeak", kMeeting, Run<Meeting, &Meeting::j2cDisallowAttendeesToSpeak>},
    {"takeMyPhoto", kMeeting, Run<Meeting, &Meeting::j2cTakeMyPhoto>, kNeedsPage},
    {"takeParticipantPhoto", kMeeting, Run<Meeting, &Meeting::j2cTakeParticipantPhoto>, kNeedsPage},
    {"qxDiscoverApps", kMeeting, Run<Meeting, &Meeting::j2cQxDiscoverApps>},
    {"getEmojiConfiguration", kMeeting, Run<Meeting, &Meeting::j2cGetEmojiConfiguration>},
    {"promptShareScreen", kMeeting, Run<Meeting, &Meeting::j2cPromptShareScreen>, kNeedsPage},
    {"getGalleryPage", kMeeting, Run<Meeting, &Meeting::j2cGetGalleryPage>},
    {"setGalleryPage", kMeeting, Run<Meeting, &Meeting::j2cSetGalleryPage>},
    {"showMeetingInvitationDialog", kMeeting, Run<Meeting, &Meeting::j2cShowMeetingInvitationDialog>, kNeedsPage},
    {"setDynamicIndicator", kMeeting, Run<Meeting, &Meeting::j2cSetDynamicIndicator>, kNeedsPage},
    {"extendDynamicIndicator", kMeeting, Run<Meeting, &Meeting::j2cExtendDynamicIndicator>},
    {"getDynamicIndicator", kMeeting, Run<Meeting, &Meeting::j2cGetDynamicIndicator>},
    {"removeDynamicIndicator", kMeeting, Run<Meeting, &Meeting::j2cRemoveDynamicIndicator>},
    {"setDynamicIndicatorStyle", kMeeting, Run<Meeting, &Meeting::j2cSetDynamicIndicatorStyle>},
    {"setVideoFilter", kMeeting, Run<Meeting, &Meeting::j2cSetVideoFilter>, kNeedsPage},
    {"deleteVideoFilter", kMeeting, Run<Meeting, &Meeting::j2cDeleteVideoFilter>},
    {"stopShareScreen", kMeeting, Run<Meeting, &Meeting::j2cStopShareScreen>},
    {"broadcastVoiceToBreakoutRooms", kMeeting, Run<Meeting, &Meeting::j2cBroadcastVoiceToBreakoutRooms>},
    {"getGalleryOrderList", kMeeting, Run<Meeting, &Meeting::j2cGetGalleryOrderList>},
    {"toggleParticipantMediaVideo", kMeeting, Run<Meeting, &Meeting::j2cToggleParticipantMediaVideo>},
    {"sendMessage", kMeeting, Run<Meeting, &Meeting::j2cSendMessage>},
    {"getWaitingRoomState", kMeeting, Run<Meeting, &Meeting::j2cGetWaitingRoomState>},
    {"setWaitingRoomState", kMeeting, Run<Meeting, &Meeting::j2cSetWaitingRoomState>},
    {"putParticipantToWaitingRoom", kMeeting, Run<Meeting, &Meeting::j2cPutParticipantToWaitingRoom>},
    {"admitParticipantFromWaitingRoom", kMeeting, Run<Meeting, &Meeting::j2cAdmitParticipantFromWaitingRoom>},
    {"getWaitingRoomParticipants", kMeeting, Run<Meeting, &Meeting::j2cGetWaitingRoomParticipants>},
    {"getMeetingParticipantsEmail", kMeeting, Run<Meeting, &Meeting::j2cGetMeetingParticipantsEmail>, kNeedsPage},
    {"drawScreen", kMeeting, Run<Meeting, &Meeting::j2cDrawScreen>, kNeedsPage},
    {"clearScreen", kMeeting, Run<Meeting, &Meeting::j2cClearScreen>},
    {"getMeetingLanguages", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"qxSetMeetingSummaryStatus", kMeeting, Run<Meeting, &Meeting::j2cQxSetMeetingSummaryStatus>},
    {"qxGetMeetingSummaryStatus", kMeeting, Run<Meeting, &Meeting::j2cQxGetMeetingSummaryStatus>},
    {"qxSetMeetingQueryStatus", kMeeting, Run<Meeting, &Meeting::j2cQxSetMeetingQueryStatus>},
    {"qxGetMeetingQueryStatus", kMeeting, Run<Meeting, &Meeting::j2cQxGetMeetingQueryStatus>},
    {"qxSetMeetingQueryPrivilegeSetting", kMeeting, Run<Meeting, &Meeting::j2cQxSetMeetingQueryPrivilegeSetting>},
    {"qxGetMeetingQueryPrivilegeSetting", kMeeting, Run<Meeting, &Meeting::j2cQxGetMeetingQueryPrivilegeSetting>},
    {"qxGetUserInfoMeetingToken", kMeeting, Run<Meeting, &Meeting::j2cQxGetUserInfoMeetingToken>},
    {"qxGetMyMeetingSpeakingLanguage", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"qxMyMeetingQueryPrivileges", kMeeting, Run<Meeting, &Meeting::j2cQxMyMeetingQueryPrivileges>},
    {"startCollaborateSidecar", kMeeting, Run<Meeting, &Meeting::j2cStartCollaborateSidecar>, kNeedsPage},
    {"endCollaborateSidecar", kMeeting, Run<Meeting, &Meeting::j2cEndCollaborateSidecar>},
    {"qxHasGuestUserInMeeting", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"qxConfirmCollaborate", kMeeting, Run<Meeting, &Meeting::j2cQxConfirmCollaborate>, kNeedsPage},
    {"qxSystemBrowserCollaboration", kMeeting, Run<Meeting, &Meeting::j2cQxSystemBrowserCollaboration>, kNeedsPage},
    {"qxGetCollaborateButtonState", kMeeting, Run<Meeting, &Meeting::j2cQxGetCollaborateButtonState>},
    {"qxSetCollaborateButtonState", kMeeting, Run<Meeting, &Meeting::j2cQxSetCollaborateButtonState>, kNeedsPage},
    {"qxGetMeetingUUID", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"getCollaborateContext", kMeeting, Run<Meeting, &Meeting::j2cGetCollaborateContext>},
    {"qxPromoteToPanelist", kMeeting, Run<Meeting, &Meeting::j2cQxPromoteToPanelist>},
    {"qxChangeToAttendee", kMeeting, Run<Meeting, &Meeting::j2cQxChangeToAttendee>},
    {"removeParticipant", kMeeting, Run<Meeting, &Meeting::j2cRemoveParticipant>},
    {"sendKeypadControls", kMeeting, Run<Meeting, &Meeting::j2cSendKeypadControls>},
    {"getLVSXStatus", kMeeting, Run<Meeting, &Meeting::j2cGetLVSXStatus>},
    {"qxGetMeetingContext", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
    {"qxGetMeetingParticipants", kMeeting, Run<Meeting, &Meeting::j2cGetMeetingParticipants>},
    {"qxPromptLogin", kMeeting, Run<Meeting, &Meeting::j2cQxPromptLogin>, kNeedsPage},
    {"qxGetCanControlAuthorized", kMeeting, Run<Meeting, &Meeting::j2cReadMeeting>},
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

void LogUnreadableArguments(const Text& api) {
  const auto* row = std::ranges::find(kArgumentParsers, std::string_view(api.Str()), &ArgumentParser::api);
  const ArgumentParser parser = row != std::end(kArgumentParsers) ? *row : ArgumentParser{.name = api.c_str()};
  Log(kLogFailure, parser.name) << parser.complaint;
}

}  // namespace quol_apps
