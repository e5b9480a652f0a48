// The end of a page: nothing that was kept for it reaches the next app in its web view.
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace quol_apps {

void VexaInterfaceImplV2::EndPage(const Text& webviewId, const Text& appId) {
  VexaInterfaceImpl::GetInstance()->RemoveRunningAppsByWebviewId(webviewId);
  ForgetJsCalls(webviewId);
}

}  // namespace quol_apps
