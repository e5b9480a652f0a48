// Records that the core and its neighbours hand each other.
#pragma once

#include <cstdint>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

// A page's message, and where it came from.
struct JsSdkCallParam {
  Text appId;  // empty for a page that is no app
  Text curUrl;
  Text js2cppMessage;
  Text reserved;
  Text webviewId;
  VExaRunningEnv runningEnv = kMainClientEnv;
};

// A navigation that has to be allowed.
struct VerifyUrlInfo {
  Text appId;
  Text currentUrl;
  Text redirectUrl;
  Text webviewId;
  VExaRunningEnv runningEnv = kMainClientEnv;
};
enum VerifyUrlState : uint32_t { kUrlAllowed = 0, kUrlPending = 1, kUrlRefused = 2 };

// A card that a page sends into a chat with "composeCard".
struct JsComposeCardInfo {
  Text message;
  Text signature;
  Text timestamp;
  Text type;
  Text previewCard;
  Text appId;
  Text curUrl;
  Text webviewId;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text jsCallId;  // the page's own text
};

// A file that the user picked for a page.
struct SelectedFileInfo {
  Text filePath;
  Text fileName;
  uint64_t size = 0;
};

// A deep link of the main client into an app.
struct DeepLinkInfo {
  enum Type : uint32_t { kToApp = 1, kToLauncher = 2 };  // the app itself opens, or its page in the launcher

  Text clientId;  // the app it is meant for
  Text action;
  Text target;  // "modal" for the running instances of the app
  Text userId;
  uint32_t type = 0;      // a Type
  uint32_t deeplink = 0;  // the link's version, 2 or 0
};

// A meeting to join, after which an app opens there.
struct VexaJoinNewMeetingInfo {
  Text appId;
  Text joinURL;
  Text reqId;                                  // the page's call that waits for it
  VExaRunningEnv runningEnv = kMainClientEnv;  // with this one the call waits in this process
  int32_t jsError = 0;
};

}  // namespace quol_apps
