// What an app sees of the other apps, and says to them.
#include "platform/WebView.h"
#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {
namespace {

int AskAppBridge(ApiCall& call, bool publish) {
  HostPtr<ITolvaWebViewServiceEx> service = Kor::GetTolvaWebViewServiceEx();
  if (!service) return call.Fail(JsError::Failed);
  const AppBridgePubSubInfo info{call.appId, call.jsCallId, {}, {}, call.params, Kor::Time::Now(), call.webviewId};
  return service.Call(&ITolvaWebViewServiceEx::HandleJsApiCall, publish, info, call.result);
}

}  // namespace

int VExaCommonJsSdkHandler::j2cGetMyOpenedAppList(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cOpenApp(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cPostMessage(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cEndSyncData(ApiCall&) { return UNBUILT(1); }

int VExaCommonJsSdkHandler::j2cQxAppBridgePub(ApiCall& call) { return AskAppBridge(call, true); }
int VExaCommonJsSdkHandler::j2cQxAppBridgeSub(ApiCall& call) { return AskAppBridge(call, false); }

}  // namespace quol_apps
