// The end of a page: nothing that was kept for it reaches the next app in its web view.
#include <algorithm>
#include <vector>

#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace quol_apps {

// What is kept under a PageRef is not removed here: whoever keeps it asks, before using it, whether that page is gone.
void VexaInterfaceImplV2::EndPage(const Text& webviewId, const Text& appId) {
  Log(kLogInfo, "EndPage") << ", webviewId:" << webviewId << ", appId:" << appId;
  VexaInterfaceImpl::GetInstance()->RemoveRunningAppsByWebviewId(webviewId);
  ForgetJsCalls(webviewId);
  std::vector<Text> bridgeCalls;
  for (const auto& [requestId, asker] : mRequests[RequestType::BridgeJsCall])
    if (asker == webviewId) bridgeCalls.push_back(requestId);
  for (const Text& requestId : bridgeCalls) ForgetJsCall(requestId);

  // The camera's context needs both of its pages. Last, because it calls out.
  if (const Text renderingWebviewId = GetLayersCefWebviewId(webviewId); !renderingWebviewId.IsEmpty())
    EndRenderingContextOfRenderingWebView(renderingWebviewId);
}

// A page in one of the client's own web views is known by what it has configured.
bool VexaInterfaceImplV2::HasOtherPage(const Text& appId, VExaRunningEnv env, const Text& webviewId) const {
  const auto shows = [&](const auto& entry) {
    const auto page = entry.second->ShownPage();
    return entry.first != webviewId && page->AppId() == appId && page->RunningEnv() == env;
  };
  const auto isItsRecord = [&](const auto& entry) {
    const VexaRunningAppKey& key = entry.first;
    return key.webviewId != webviewId && key.appId == appId && key.runningEnv == env;
  };
  return std::ranges::any_of(mAppInsts, shows) ||
         std::ranges::any_of(VexaInterfaceImpl::GetInstance()->GetRunningApps().Records(), isItsRecord);
}

}  // namespace quol_apps
