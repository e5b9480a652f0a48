#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/LivePages.h"

namespace quol_apps {

class AppPage;
struct UrlSessionInfo;

// The instance sink of every URL-session window. Such a page sees neither the facade nor the app APIs, only three calls.
class InClientBrowserHelper : public ITolvaWebViewInstSink {
 public:
  // Lives as long as the process: the windows may outlive every other part of the module.
  static InClientBrowserHelper& GetInstance();

  // Shows the session in the opener's window: the one that it has, or a new one. False for an address that is no web page's,
  // and without a window.
  bool OpenInClientBrowser(const PageRef& opener, const UrlSessionInfo& info);
  void OnSignOff();  // the windows stay, and tell nobody any more
  bool IsSessionWindow(const Text& webviewId) const { return mSessions.contains(webviewId); }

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

  // Its window speaks for it in the registered domain where it began, whose server may send the user on to "www", and at the
  // addresses of the app that has opened it, where a sign-in may end. The user may go to any other site: that one knows
  // nothing of the session, and cannot end it.
  struct UrlSessionEntry {
    std::optional<PageRef> opener;  // hears once how it ended; the window is the user's, and stays when that page goes
    std::shared_ptr<const AppPage> openerPage;
    Text openerUrl;             // where it stood: an app in a frame of the client's page has no other address of its own
    Text url;                   // where the marketplace let it begin
    Text runningContext;        // JSON text for its page
    bool isLongUnread = false;  // a long message waits to be read
    bool IsAt(const Text& shownUrl) const;
  };
  UrlSessionEntry* FindSession(const Text& webviewId);
  void EndSession(const Text& webviewId, const Json::Value& how);
  void HandleMessage(const Text& webviewId, const Text& shownUrl, const Text& message);

  // By the window's web-view id, until that is gone: the page of a session that has ended may go on calling.
  std::unordered_map<Text, UrlSessionEntry> mSessions;
};

}  // namespace quol_apps
