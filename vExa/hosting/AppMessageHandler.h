#pragma once

#include <cstdint>
#include <map>

#include "platform/AppBridge.h"
#include "platform/KorString.h"
#include "vExa/core/SinkSlot.h"

namespace quol_apps {

class VexaInterfaceImpl;

// Serves the desktop-link actions that other components of the client address to the module. The core owns the one handler.
class AppMessageHandler {
 public:
  explicit AppMessageHandler(VexaInterfaceImpl* core);
  ~AppMessageHandler();  // withdraws from the app bridge
  AppMessageHandler(const AppMessageHandler&) = delete;

  // Has the app bridge deliver its desktop-link actions here.
  void Register();

  // The host's own handlers: one for each action id, the first one stays. One handler may serve several ids.
  bool RegisterHandler(int32_t actionId, IAppMessageHandler* handler);
  void UnregisterHandler(IAppMessageHandler* handler);

  // 0: refused or failed.
  int32_t OnActionReceived(const AppBridgeActionRecord& action, const Text& callId);

 private:
  VexaInterfaceImpl* const mCore;
  std::map<int32_t, SinkSlot<IAppMessageHandler>> mHandlers;
};

}  // namespace quol_apps
