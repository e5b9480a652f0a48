#include "vExa/hosting/WebViews.h"

#include "vExa/core/Log.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps {
namespace {

HostPtr<ITolvaWebViewNativeInstMac> NativeInstance(HostPtr<ITolvaWebView> webview) {
  return static_cast<ITolvaWebViewNativeInstMac*>(webview.Call(&ITolvaWebView::QueryInterface, kTolvaWebViewNativeInst));
}

}  // namespace

HostPtr<ITolvaWebView> GetTolvaWebViewById(const Text& webviewId) {
  return HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::GetTolvaWebViewById, webviewId);
}

void SetTolvaWebViewAppStage(HostPtr<ITolvaWebView> webview, WebViewStage stage) {
  webview.Call(&ITolvaWebView::SetAppStage, stage);
}

bool IsTolvaWebViewLocalLoadConfigured(HostPtr<ITolvaWebView> webview) {
  return NativeInstance(webview).Call(&ITolvaWebViewNativeInstMac::IsLocalLoadConfigured) != 0;
}

bool IsTolvaWebViewLocalLoadEnabled(HostPtr<ITolvaWebView> webview) {
  return NativeInstance(webview).Call(&ITolvaWebViewNativeInstMac::IsLocalLoadEnabled) != 0;
}

bool HasLocalLoadMismatch(HostPtr<ITolvaWebView> webview) {
  return IsTolvaWebViewLocalLoadConfigured(webview) && !IsTolvaWebViewLocalLoadEnabled(webview);
}

bool RespJsResultToWebview(HostPtr<ITolvaWebView> webview, const Text& message) {
  // Parsed and written anew: whatever an app or the marketplace put into the message reaches the script as JSON only.
  Json::Value script(Json::objectValue);
  if (!VexaUtil::ParseJsonData(message, script["data"], true)) {
    Log(kLogFailure, "RespJsResultToWebview") << "fail to parse json data";
    return false;
  }
  webview.Call(&ITolvaWebView::ExecuteScript, "window.quolSdk.native2js(" + VexaUtil::JsonToString(script) + ")");
  return true;
}

}  // namespace quol_apps
