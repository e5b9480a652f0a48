#include "vExa/hosting/InClientBrowserHelper.h"

#include "vExa/core/Unbuilt.h"

namespace quol_apps {

InClientBrowserHelper& InClientBrowserHelper::GetInstance() {
  static InClientBrowserHelper* helper = new InClientBrowserHelper;
  return *helper;
}

void InClientBrowserHelper::OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) { UNBUILT(void()); }

void InClientBrowserHelper::OnNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                                            bool& handled) {
  UNBUILT(void());
}

void InClientBrowserHelper::OnIframeNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState,
                                                  Text& requestId, bool& handled) {
  UNBUILT(void());
}

void InClientBrowserHelper::OnNavigateFinish(ITolvaWebView* webview, const Text& url, int32_t errorCode,
                                             int32_t httpStatus) {
  UNBUILT(void());
}

void InClientBrowserHelper::OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) { UNBUILT(void()); }

void InClientBrowserHelper::OnGetDocumentCreatedRunScript(ITolvaWebView* webview, Text& script, bool& handled) {
  UNBUILT(void());
}

}  // namespace quol_apps
