// What travels with a request to open an app or the launcher, and the results that come back.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct OpenData;

// Why an app opens. Other values pass through this folder untouched.
enum OpenPurpose : int32_t {
  kOpenByHost = 0,
  kOpenByDeepLink = 2,
  kOpenLobby = 3,
  kOpenByConnect = 4,
  kOpenById = 5,
  kOpenAfterInstall = 6,
  kOpenToRefreshToken = 7,
  kOpenForCollaboration = 8,
  kOpenAfterAuthorization = 9,
  kOpenForPush = 10,
  kOpenByInvitation = 11,
  kOpenToRefresh = 12,
  kOpenByPage = 13,
  kOpenAgain = 14,
  kOpenAndKeep = 15,             // a sign-off does not end it
  kOpenWithoutQuickLaunch = 16,  // by a page
  kOpenToReload = 20,
  kOpenAutomatically = 21,
  kOpenQuietly = 23,  // an app that cannot be used is not reported
  kOpenSidecar = 24,  // beside a collaboration
  kOpenToInstall = 25,
};

// The app's context is renewed, and its page may stay.
constexpr bool IsContextRefresh(int32_t purpose) { return purpose == kOpenToRefresh || purpose == kOpenAgain; }

// The keys of an open request's extra parameters. Flags are the texts "true" and "false".
enum class OpenExtra : int32_t {
  MeetingNumber = 0,
  OpenSrc = 1,
  SessionId = 2,
  MessageId = 3,
  ThreadId = 4,
  ActionId = 5,
  TriggerId = 6,
  ChatText7 = 7,
  ChatText8 = 8,
  IsInternalApp = 9,
  AllowedDomainList = 10,
  FeatureOptions = 11,
  CcQueueId = 12,
  SmsSessionInfo = 13,
  IsCheckWuxState = 14,
  HashRoute = 15,
  HoverLink = 16,
  UrlHomePath = 17,
  HistoryRoute = 18,
  MeetingUserNodeId = 19,
  IsE2EChat = 20,
  ChatCustomPayload = 21,
  FileFilter = 22,
  RegionId = 23,
};

struct OpenAppParam {
  OpenAppParam() = default;
  OpenAppParam(Text appId, int32_t openPurpose, VExaRunningEnv runningEnv, Text invitationId = {}, Text openParamJson = {},
               Text type = {}, Text targetURL = {}, Text auxText4 = {}, Text auxText5 = {})
      : appId(std::move(appId)),
        openParamJson(std::move(openParamJson)),
        type(std::move(type)),
        targetURL(std::move(targetURL)),
        invitationId(std::move(invitationId)),
        openPurpose(openPurpose),
        runningEnv(runningEnv),
        auxText4(std::move(auxText4)),
        auxText5(std::move(auxText5)) {}

  // The extra parameter, or null when the request has none of that key.
  const Text* FindExtra(OpenExtra key) const {
    auto found = extras.find(static_cast<int32_t>(key));
    return found == extras.end() ? nullptr : &found->second;
  }
  Text Extra(OpenExtra key) const {
    const Text* extra = FindExtra(key);
    return extra ? *extra : Text();
  }
  void SetExtra(OpenExtra key, Text value) { extras[static_cast<int32_t>(key)] = std::move(value); }

  Text appId;
  Text auxText1;       // the client id that "qxGetChatInfo" gives to the page
  Text openParamJson;  // the host's text for the page, which reads it with "qxGetOpenAppParam"
  Text type;
  Text targetURL;
  Text invitationId;
  Text auxText2;  // contact-centre text
  int32_t openPurpose = kOpenByHost;
  VExaRunningEnv runningEnv = kMainClientEnv;
  std::map<int32_t, Text> extras;  // keyed by OpenExtra
  bool auxFlag = false;            // the app was transferred from a room system
  bool isAllowWhiteList = false;   // the page may load every domain
  int32_t appLocation = 0;         // where in the host's user interface the app shows
  // False: the web view is not told to load the page. It shows the app already, or the host loads it by itself.
  bool needLoadPage = true;
  Text auxText3;  // launch-source word
  // Goes to the marketplace as it is, and comes back in the app's context. An open of the sidecar carries the request id of
  // the page's call here: the open's result answers that call.
  Text auxText4;
  bool forceRemote = false;  // do not load from local resources
  Text auxText5;             // goes to the marketplace as it is
  Text unfurlingExt;
  Text routingUrl;
  Text openAppPayloadJson;
  std::shared_ptr<OpenData> openData;  // the module's own: what the page that this open refreshes was opened with
};

// Why the launcher opens; any other purpose shows its home page.
enum LauncherPurpose : int32_t {
  kLauncherAppPage = 1,
  kLauncherDiscover = 2,
  kLauncherHome = 3,
  kLauncherMeetingSource = 4,
  kLauncherOauth = 5,
  kLauncherChannel = 6,
  kLauncherMeetingChat = 7,
};

struct OpenLauncherParam {
  VExaRunningEnv runningEnv = kMainClientEnv;
  int32_t purpose = 0;
  bool isNeedNavigate = true;
  bool forceRemote = false;
  Text appId;
  Text inClientOauthUrl;
  Text channelId;
};

// The numbers cross to the host as they are; it takes a flag as set when it equals 1.
struct OpenAppResult {
  Text appId;
  int32_t bSuccess = 0;
  int32_t errorCode = 0;  // the marketplace's code for the app context
  Text appName;
  Text trackingId;
  int32_t httpRetCode = -1;
  int32_t isLocalLoad = 0;
  int32_t localLoadFailed = 0;  // this web view cannot load the app's local resources
  int32_t canOpenApp = 1;
  Text installUrl;
  int32_t isDraftApp = 0;
  int32_t isDisabled = 0;
  int32_t isBetaApp = 0;
  int32_t openPurpose = 0;
  Text invitationUUID;
  Text launchTrackingId;
  int32_t launchMode = -1;
  int32_t installState = 1;
  int32_t approvalState = 0;
  int32_t extraFlag = 0;
  Text extraText;
  std::map<Text, Text> extraMap;
  Text marketplaceErrorMsg;
};

struct OpenLauncherResult {
  int32_t bSuccess = 0;
  int32_t localLoadFailed = 0;
  OpenLauncherParam launcherParam;
};

// How the app that a web view shows came there.
struct OpenPurposeInfo {
  int32_t openPurpose = 0;
  int32_t appLocation = 0;
  Text fileFilter;  // extra parameter FileFilter
};

}  // namespace quol_apps
