#pragma once

#include <unordered_map>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/LivePages.h"

namespace quol_apps {

// A browser window of the client that an app's page opened.
struct UrlSessionEntry {
  PageRef opener;       // hears how the session ended; the window is the user's, and stays when that page goes
  Text runningContext;  // JSON text for the session's page
};

// The instance sink of every URL-session window. Such a page sees neither the facade nor the app APIs, only three calls.
class InClientBrowserHelper : public ITolvaWebViewInstSink {
 public:
  // Lives as long as the process: the windows may outlive every other part of the module.
  static InClientBrowserHelper& GetInstance();

  // The sessions, by the window's web-view id. Whoever opens a window adds it here.
  std::unordered_map<Text, UrlSessionEntry>& Sessions() { return mSessions; }

  void OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) override;
  void OnNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                       bool& handled) override;
  void OnIframeNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                             bool& handled) override;
  void OnNavigateFinish(ITolvaWebView* webview, const Text& url, int32_t errorCode, int32_t httpStatus) override;
  void OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) override;
  void OnGetDocumentCreatedRunScript(ITolvaWebView* webview, Text& script, bool& handled) override;

 private:
  InClientBrowserHelper() = default;
  ~InClientBrowserHelper() = default;
  void EndSession(const Text& webviewId, const Json::Value& how);

  std::unordered_map<Text, UrlSessionEntry> mSessions;
};

}  // namespace quol_apps
