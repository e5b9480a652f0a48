// Small records that go into marketplace requests or come out of their replies.
#pragma once

#include <cstdint>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct VexaStartAuthParam {
  Text appId;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text currentUrl;
  Text state;
  Text codeChallenge;
  Text codeChallengeMethod;
  Text jsCallId;  // the page's own text
  Text webviewId;
};

struct VexaUpgradeResult {
  int32_t resultType = 0;  // 1 error, 2 success, 3 warning
  Text content;
  Text link;
  Text linkText;
  Text type;
};

struct VexaUpgradePrompt {
  Text dialogContent;
  Text confirmButtonText;
  Text inputBoxPlaceholder;
  uint32_t inputBoxLengthLimit = 200;
};

struct VexaInstallStateInfo {
  int32_t invitationToast = 0;  // 1 basic, 2 basic not supported, 3 installed, 4 disabled by the operator
  int32_t installState = 0;     // 1 installed, 2 not installed, 3 disabled
};

// An app that takes live media streams.
struct VexaLvsxAppInfo {
  Text id;
  Text displayName;
  uint32_t featureBits = 0;
};

// The page for whose call the marketplace is asked.
struct JsReqBaseInfo {
  Text appId;
  Text curUrl;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text jsCallId;  // the page's own text
};

struct JsOpenUrlInfo {
  Text appId;
  Text curUrl;
  Text url;  // to be opened
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text jsCallId;            // the page's own text
  int32_t sessionFlag = 0;  // 1 for a URL session's window
};

// What a page's picture generation is asked for.
struct GenerateAIImageParam {
  Text query;
  Text orientation;
  Text size;
  Text color;
  Text locale;
  Text requestId;  // of the JS call that is answered when the generation has been accepted
};

}  // namespace quol_apps
