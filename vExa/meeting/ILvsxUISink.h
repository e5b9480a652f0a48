// What the meeting's window hears of the apps that stream the meeting's media.
// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

struct ILvsxUISink {
  virtual void OnLvsxAppStatus(uint32_t ownerIndex, const Text& appId, uint32_t status) = 0;
  virtual void OnLvsxSinkReady() = 0;

 protected:
  ~ILvsxUISink() = default;
};

}  // namespace quol_apps
