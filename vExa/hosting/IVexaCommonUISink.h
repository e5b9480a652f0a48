// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include <any>
#include <cstdint>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct ChatAppStatus;
struct VexaContext;

// Through it the core reaches pages and the host. The facade is the core's sink; what it cannot route goes to the sink that
// the host registered.
class IVexaCommonUISink {
 public:
  virtual ~IVexaCommonUISink() = default;
  virtual void OnJsSdkCallDone(const Text& requestId, const Text& reply) = 0;
  virtual void OnPostJsEventToApp(const Text& appId, const Text& webviewId, const Text& curUrl,
                                  const Text& eventMessage) = 0;
  virtual void OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) = 0;
  virtual void OnUrlVerified(const Text& requestId, const Text& appId, const Text& urlFromClient, const Text& urlFromServer,
                             bool verified) = 0;
  virtual Text GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env) = 0;
  virtual void OnMarketplaceFlagText(const Text& text) = 0;
  virtual void OnMarketplaceFlag() = 0;
  virtual void ForwardToLegacySink(const std::any& arguments) = 0;
  virtual Text GetThemeMode(VExaRunningEnv env) = 0;
  virtual void OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) = 0;
  virtual void OnProductTokenExpired(int32_t type) = 0;
  virtual void OnChatAppStatusChange(const ChatAppStatus& status) = 0;
  virtual void OnRefreshApp(const Text& appId, const Text& webviewId) = 0;
  virtual void OpenFileSelector(const Text& jsCallId, const Text& webviewId) = 0;
};

}  // namespace quol_apps
