#include "vExa/hosting/InClientBrowserHelper.h"

#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {
namespace {

void LogNavigation(const char* method, ITolvaWebView* webview) {
  Log(kLogInfo, method) << "webviewId:" << webview->GetWebviewId() << ", url: " << kMasked;
}

void AllowNavigation(const char* method, ITolvaWebView* webview, int32_t& allowState, bool& handled) {
  if (!webview) return;
  LogNavigation(method, webview);
  allowState = kNavigateAllow;
  handled = true;
}

Json::Value ComposeConfig() {
  Json::Value config;
  config["unsupportedApis"] = Json::arrayValue;
  config["clientVersion"] = ToJson(QuolAppDataCache::GetClientVersion());
  return config;
}

Json::Value ComposeEndByPage(const Json::Value& call) {
  bool result = false;
  Text message;
  if (const Json::Value* data = FindMember(call, "data")) {
    Read(*data, "result", result);
    Read(*data, "message", message);
  }
  Json::Value how;
  how["endBy"] = "api";
  how["result"] = result;
  how["message"] = ToJson(message);
  return how;
}

}  // namespace

InClientBrowserHelper& InClientBrowserHelper::GetInstance() {
  static InClientBrowserHelper* helper = new InClientBrowserHelper;
  return *helper;
}

// Whoever opened the window hears once how it ended.
void InClientBrowserHelper::EndSession(const Text& webviewId, const Json::Value& how) {
  if (const auto session = mSessions.extract(webviewId))
    VexaInterfaceImpl::GetInstance()->TriggerJsEventToPage(session.mapped().opener, "onUrlSessionClosed",
                                                           VexaUtil::JsonToString(how));
}

void InClientBrowserHelper::OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) {
  ModuleLock::Hold door;
  if (!webview) return;
  Json::Value how;
  how["endBy"] = "user";
  EndSession(HostPtr(webview).Call(&ITolvaWebView::GetWebviewId), how);
}

// The marketplace has allowed the window's first address; from there the user may go anywhere.
void InClientBrowserHelper::OnNavigateStart(ITolvaWebView* webview, const Text&, int32_t& allowState, Text&, bool& handled) {
  AllowNavigation("OnNavigateStart", webview, allowState, handled);
}

void InClientBrowserHelper::OnIframeNavigateStart(ITolvaWebView* webview, const Text&, int32_t& allowState, Text&,
                                                  bool& handled) {
  AllowNavigation("OnIframeNavigateStart", webview, allowState, handled);
}

void InClientBrowserHelper::OnNavigateFinish(ITolvaWebView* webview, const Text&, int32_t, int32_t) {
  if (webview) LogNavigation("OnNavigateFinish", webview);
}

void InClientBrowserHelper::OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) {
  ModuleLock::Hold door;
  if (!webview) return;
  handled = true;
  Json::Value call;
  Text jsCallId, api;
  if (VexaUtil::ParseJsonData(message, call, true)) {
    Read(call, "jsCallId", jsCallId);
    Read(call, "apiName", api);
  } else {
    Log(kLogFailure, "JsSdkMessageToNativeFuncInfo") << "fail to parse json data";
  }
  if (jsCallId.IsEmpty() || api.IsEmpty()) {
    Log(kLogInfo, "OnRecvWebMessage") << "js msg format invalid.";
    return;
  }

  const HostPtr<ITolvaWebView> window = webview;
  const Text webviewId = window.Call(&ITolvaWebView::GetWebviewId);
  const auto reply = [&](const Text& result) {
    RespJsResultToWebview(window, VexaUtil::ComposeJsApiRespJson(jsCallId, JsError::Ok, result, {}, {}));
  };
  if (api == "config") {
    reply(VexaUtil::JsonToString(ComposeConfig()));
  } else if (api == "getUrlSessionRunningContext") {
    const auto session = mSessions.find(webviewId);
    reply(session == mSessions.end() ? Text("null") : session->second.runningContext);
  } else if (api == "notifyUrlSessionFinished") {
    // Without this sink first: the window closes by the page's wish, not by the user's.
    window.Call(&ITolvaWebView::RemoveWebViewInstSink, this);
    HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::CloseTolvaWebView, webviewId);
    EndSession(webviewId, ComposeEndByPage(call));
  }
}

void InClientBrowserHelper::OnGetDocumentCreatedRunScript(ITolvaWebView*, Text& script, bool& handled) {
  script = "window._qx_url_session = true;";
  handled = true;
}

}  // namespace quol_apps
