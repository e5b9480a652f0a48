// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

// Answers for web views that the web-view framework doesn't know; the host may register one.
class IVexaWebviewDelegate {
 public:
  virtual ~IVexaWebviewDelegate() = default;
  virtual Text GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env) = 0;
  virtual Text GetThemeMode(VExaRunningEnv env) = 0;
  virtual void OpenFileSelector(const Text& jsCallId, const Text& webviewId) = 0;
};

}  // namespace quol_apps
