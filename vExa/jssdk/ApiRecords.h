// What the page APIs pass on to the rest of the module and to the host.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

// "config": how a page declares itself.
struct VerifyJsConfigInfo {
  Text appId;
  Text curUrl;
  std::set<Text> apiList;
  int32_t width = -1;  // of the drawing area; -1: not given
  int32_t height = -1;
  Text webviewId;
  VExaRunningEnv appRunningEnv = kMainClientEnv;
  Text sdkVersion;
  Text jsCallId;
};

// "openUrlSession": the window that opens once the domain check allows it.
struct UrlSessionInfo {
  Text webviewId;  // of the calling page
  Text url;
  uint32_t width = 0;
  uint32_t height = 0;
  bool hasSize = false;
  Json::Value appRunningContext;
};

// "joinMeeting" and "leaveMeeting".
struct JoinLeaveMeetingInfo {
  // Which question the user gets.
  enum Kind : uint32_t {
    Leave = 1,
    LeaveToNewHost = 2,
    LeaveAsHost = 3,
    JoinFromMainClient = 4,  // no meeting is left for it
    Join = 5,
    JoinLeavingToNewHost = 6,
    JoinLeavingAsHost = 7,
  };

  Text newHost;  // participant UUID
  bool isHost = false;
  Text joinURL;
  uint32_t consentKind = 0;
};

// "appPopout", "bringAppToFront", "sendAppToBackground" and "closeApp".
struct AppWindowActionInfo {
  enum Action : int32_t { None = 0, Undock = 1, Dock = 2, BringToFront = 3, SendToBackground = 4, Close = 5 };

  int32_t action = None;
  int32_t width = -1;  // -1: not given
  int32_t height = -1;
};

// "showNotification".
struct VexaNotificationInfo {
  Text appId;
  Text title;
  Text message;
  Text webviewId;
};

// "openApp".
struct J2COpenAppParam {
  enum Action : int32_t { Open = 1, Close = 2, CloseAll = 3, Add = 4, OpenLabApp = 5, CloseLabApp = 6, Details = 7 };
  enum Source : int32_t { None = 0, Dock = 1, Marketplace = 2 };

  Text appId;
  int32_t action = Open;
  int32_t openPurpose = 0;
  int32_t source = None;
  Text appName;
  bool isSupportTransferQH = false;
  Text webviewId;
};

// "qxShowActionMenu".
struct ActionMenuInfo {
  enum Item : int32_t { CopyShareLink = 1, AutoOpen = 2, AppDetails = 3, ManageApp = 4, CloseApp = 5, Share = 6 };

  int32_t x = 0;
  int32_t y = 0;
  Text appId;
  Text appName;
  std::vector<int32_t> items;  // each an Item
  Text shareLink;
  Text manageLink;
  Text webviewId;
};

// "sendMessageToChat".
struct VexaChatMessage {
  Text message;
  Text requestId;  // the host answers the call under it
  Text webviewId;
};

// What a page asked for when it started a collaboration.
struct CollaborateRequest {
  bool shareScreen = true;
  Text messageText;
};

// The word that a page uses for where it draws.
enum class RenderingMode : uint32_t;
RenderingMode ParseRenderingContextMode(const Text& view);

}  // namespace quol_apps
