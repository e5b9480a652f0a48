// What the launcher asks an app's context with.
#pragma once

#include <cstdint>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/launcher/OpenData.h"

namespace quol_apps {

struct GetAppContextParam {
  Text appId;
  Text context;  // the launcher's context of the environment
  Text hostAppText;
  Text type;
  Text meetingNumber;
  Text targetURL;
  uint32_t openPurpose = 0;
  Text invitationUUID;
  Text meetingToken;    // without it nothing is sent from a meeting
  Text tokenRequestId;  // the id of an open that waited for the meeting token
  Text launchTrackingId;
  uint32_t envAttribute = 0;  // 1 for a guest of the meeting; not sent
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text themeMode;
  VexaChatContext chatContext;
  OpenDataPtr openData;  // for the page; null when none opens
  QHAccessInfo qhAccessInfo;
  uint32_t isInternalApp = 0;
  uint32_t isCheckWuxState = 1;
  uint32_t isTransferredApp = 0;  // opened for a room system
  Text passThroughText1;
  Text launchSourceWord;
  Text passThroughText2;
  Text passThroughText3;
  Text unfurlingExt;
  Text routingUrl;
};

}  // namespace quol_apps
