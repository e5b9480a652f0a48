// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

// The host's handler for one or more desktop-link actions. It must live until its removal has returned.
class IAppMessageHandler {
 public:
  virtual ~IAppMessageHandler() = default;
  virtual int32_t HandleAppMessage(int32_t actionId, const Text& params, const Text& callId, const Text& webviewId) = 0;
};

}  // namespace quol_apps
