// What an app draws into the meeting's picture.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

struct ParticipantDrawRecord {
  Text participant;  // user id in decimal
  int32_t x = 0;
  int32_t y = 0;
  int32_t width = 0;
  int32_t height = 0;
  int32_t zIndex = 1;
  bool cameraModeMirroring = false;
  int32_t cutout = 0;
};

struct WebViewDrawRecord {
  Text webviewId;
  int32_t x = 0;
  int32_t y = 0;
  int32_t width = 0;
  int32_t height = 0;
  int32_t zIndex = 1;
};

}  // namespace quol_apps
