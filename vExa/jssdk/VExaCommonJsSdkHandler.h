// The page APIs that work in every running environment. A file is named by its ending here: "Urls.cpp" is
// VExaCommonJsSdkHandlerUrls.cpp.
#pragma once

#include <map>

#include "vExa/core/TempFile.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/ApiRecords.h"

namespace quol_apps {

struct AuthResultInfo;

class VExaCommonJsSdkHandler {
 public:
  // Config.cpp
  Body j2cConfig, j2cGetSupportedJsApis, j2cGetRunningContext;
  // Urls.cpp
  Body j2cOpenUrl, j2cShowNotification;
  // Apps.cpp
  Body j2cGetMyOpenedAppList, j2cOpenApp, j2cPostMessage, j2cEndSyncData, j2cQxAppBridgePub, j2cQxAppBridgeSub;
  // Authorization.cpp
  Body j2cSetAuthResult, j2cSetAuthCancel, j2cAuthorize, j2cPromptAuthorize;
  // Context.cpp
  Body j2cGetAppContext, j2cGetQuolRoomContext;
  // Window.cpp
  Body j2cAppPopout, j2cBringAppToFront, j2cSendAppToBackground, j2cCloseApp, j2cQxGoToLauncher;
  // Actions.cpp
  Body j2cShowAppInvitationDialog, j2cQxOpenUrl, j2cQxOpenSettings, j2cQxShowActionMenu, j2cLeaveMeeting, j2cJoinMeeting;
  // Info.cpp
  Body j2cQxGetLanguage, j2cQxGetChatInfo, j2cQxGetUserInfo, j2cQxGetClientInfo, j2cQxGetPAAPLogServiceInfo,
      j2cGetHoverContext, j2cQxGetQuolApiDomain;
  // Resources.cpp
  Body j2cQxGetStaticResourceConfiguration, j2cQxGetOpenAppParam, j2cQxTextToImage, j2cQxShowConsentDialog;
  // Chat.cpp
  Body j2cSendMessageToChat, j2cQxCloseWebview, j2cQxGetUserEmails, j2cQxSetCookie, j2cQxDeleteCookie,
      j2cQxGetVexaRequestInfo;
  // Files.cpp
  Body j2cQxNotifyStaticResourceUpdate, j2cQxDownloadFile, j2cPromptUpgradeRequest, j2cQxSelectFile, j2cMakePhoneCall;
  // State.cpp
  Body j2cSetAutoOpenState, j2cGetAutoOpenState, j2cOpenUrlSession, j2cQxGetMarketplaceConfiguration, j2cQxGetAuthToken;

  // The second half of "joinMeeting" and "leaveMeeting": asks the user, in the words that fit the situation. The new host's
  // name is empty when none was named.
  Answered j2cJoinMeeting(ApiCall& call, const Text& newHostName, JoinLeaveMeetingInfo info);
  Answered j2cLeaveMeeting(ApiCall& call, const Text& newHostName, JoinLeaveMeetingInfo info);
  bool TakeMeetingSwitch(const Text& requestId, JoinLeaveMeetingInfo& info);

  // Hands the result of an authorisation to the app that asked for it, and opens that app.
  void HandleVexaAuthorizeResult(const ApiCall& call, const AuthResultInfo& result);
  Answered HandleAppWindowAction(ApiCall& call, const AppWindowActionInfo& action);
  // Main client: hands an audio or video settings call to the meeting process.
  Answered HandleAVSettingsByEnv(ApiCall& call);

  // "openUrlSession": what opens when the domain check, known by its web request id, allows it.
  void AddUrlSession(const Text& webRequestId, const UrlSessionInfo& session);
  bool TakeUrlSession(const Text& webRequestId, UrlSessionInfo& session);

  // Virtual backgrounds: what follows once the meeting allows a change (Backgrounds.cpp). The first five ask the user.
  Answered ShowConsentForSetVB(ApiCall& call);
  Answered HandleAddVBBeforeShowConsent(ApiCall& call);
  Answered j2cRemoveVirtualBackground(ApiCall& call);
  Answered j2cDeleteVirtualBackground(ApiCall& call, const Text& itemName);
  Answered j2cGetVirtualBackgroundData(ApiCall& call);
  Answered ContinueAddVirtualBackground(ApiCall& call);
  bool AddVirtualBackground(const Text& path, const Text& name, uint32_t appLocation);
  int32_t DeleteVirtualBackground(const Text& backgroundId);
  // The call has ended with `code`, or the client or the meeting is done with its picture: that goes.
  void FinishSetVirtualBackground(const Text& requestId, int32_t code);
  // While a task is on its way to go on with the call, it has the picture: both go when the user signs off.
  TempFilePtr TakePicture(const Text& requestId);
  void KeepPicture(const Text& requestId, const TempFilePtr& picture);
  void OnMeetingEnded() {
    mSetVBTempFiles.clear();
    mPictureForPackage = nullptr;
  }
  // "setVirtualForeground": what the user had saved stays until the client shows the new one.
  void AwaitForeground(const Text& requestId, bool isSaved) { mForegrounds[requestId] = isSaved; }
  // Main client: forwards the read, addition or deletion that the user allowed (a VexaServiceHelperPt::VBAction) to the
  // meeting process.
  Answered HandleVBInPt(ApiCall& call, int32_t action);
  bool ComposeCurrentVirtualBackgroundJson(Text& json);

  // What runs afterwards, once the user has agreed or the host has carried the call out. Each stands with its API's body.
  Body FinishSetBackground, FinishRemoveBackground, FinishReadBackground, FinishDeleteBackground, FinishAddBackground,
      FinishJoinMeeting, FinishLeaveMeeting, FinishAutoOpenState;

  // The call has ended with `code`: whatever was put aside for it goes.
  void ForgetCall(const Text& requestId, int32_t code);
  void OnSignOff();

 private:
  Answered HandleAppBridgePubSub(ApiCall& call, bool publish);
  Answered AskMeetingSwitch(ApiCall& call, ConsentItem item, const Text& newHostName, const JoinLeaveMeetingInfo& info);
  void FinishSetVirtualForeground(bool isSaved, int32_t code);
  // Where the call's picture lies; null without a data folder. Who writes it keeps it: the meeting may end meanwhile.
  TempFilePtr NewBackgroundFile(const Text& requestId);

  std::map<Text, TempFilePtr> mSetVBTempFiles;               // request id -> picture; with the meeting at the latest
  TempFilePtr mPictureForPackage;                            // the host sets it once it has fetched what that needs
  std::map<Text, bool> mForegrounds;                         // request id -> shall it stay beyond the meeting?
  std::map<Text, UrlSessionInfo> mUrlSessions;               // web request id -> window
  std::map<Text, JoinLeaveMeetingInfo> mMeetingSwitchInfos;  // request id -> where to
};

// Arguments that the meeting process reads again for calls of the main client.
bool ParseJ2CVirtualBackgroundId(const Text& params, Text& backgroundId);
// 0 when the background may be changed now. An administrator may forbid going without one.
int32_t CheckCanSetVirtualBackground(bool removing = false);
// A video has a thumbnail only. Answers a code: an image that cannot be read, or is too large for a reply, is a failure.
int32_t ComposeVirtualBackgroundDataJson(const Text& thumbnailPath, const Text& imagePath, Text& json);

// Where a sent chat message stands. An empty id is left out.
Text ComposeSentMessageJson(const Text& channelId, const Text& messageId);
// The button texts that an invitation may have. Any other text becomes the first of them.
Text NormalizeAcceptButtonText(const Text& text);
Text NormalizeDeclineButtonText(const Text& text);
// The answer to "qxGetClientInfo" from the host's date and time settings, given as JSON.
JsSdkApiResult ComposeClientInfoJson(const Text& settings, const Text& webDomain, const Text& webviewId, VExaRunningEnv env);
// Sends the events that waited for an environment's launcher app.
void FlushPendingLauncherJsEvents(const VexaAppEnvKey& launcher);
// "https://host", empty for any other URL.
Text GetHttpsOrigin(const Text& url);
bool IsLoggedInForEnv(VExaRunningEnv env);

}  // namespace quol_apps
