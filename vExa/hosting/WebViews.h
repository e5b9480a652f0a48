// Short ways to the client's web views. Each does nothing when the framework or the web view is missing.
#pragma once

#include <cstdint>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// The pointer is good until the framework reports the web view's end: no call begins after that, and the report waits for
// those that are under way.
HostPtr<ITolvaWebView> GetTolvaWebViewById(const Text& webviewId);
// Of a web view that is just telling something, whether or not the module has used it before.
Text IdOfReportingWebView(ITolvaWebView* webview);

inline bool IsBlank(const Text& url) { return url.IsEmpty() || url == "about:blank"; }

// What was allowed for one site is not told to another one that the web view has come to since, unless that is the app's
// own.
bool HasMovedAbroad(const Text& appId, const Text& webviewId, const Text& allowedUrl);

// How far an open has come, for the client's own measurements.
enum WebViewStage : int32_t {
  kStageInstance = 1,
  kStageOpening = 11,
  kStageNoPage = 12,
  kStagePage = 13,
};
void SetTolvaWebViewAppStage(HostPtr<ITolvaWebView> webview, WebViewStage stage);

// A web view that is configured for local loading without having it enabled cannot show the app: it has to be made again.
bool IsTolvaWebViewLocalLoadConfigured(HostPtr<ITolvaWebView> webview);
bool IsTolvaWebViewLocalLoadEnabled(HostPtr<ITolvaWebView> webview);
bool HasLocalLoadMismatch(HostPtr<ITolvaWebView> webview);

// The script that hands a reply or an event to the page's SDK. Others go on while a long one is written.
Text ScriptForSdk(const Text& message);
// Runs it. False when there is no message.
bool RespJsResultToWebview(HostPtr<ITolvaWebView> webview, const Text& message);

}  // namespace quol_apps
