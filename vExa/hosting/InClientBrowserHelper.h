#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/LivePages.h"

namespace quol_apps {

struct UrlSessionInfo;

// The instance sink of every URL-session window. Such a page sees neither the facade nor the app APIs, only three calls.
class InClientBrowserHelper : public ITolvaWebViewInstSink {
 public:
  // Lives as long as the process: the windows may outlive every other part of the module.
  static InClientBrowserHelper& GetInstance();

  // Shows the session in the opener's window: the one that it has, or a new one. False for an address that is no web page's,
  // and without a window.
  bool Open(const PageRef& opener, const UrlSessionInfo& info);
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

  // Whether a session's address still moves.
  enum class Stage {
    Asked,    // its window has yet to begin with it, and the page before goes on
    Loading,  // it follows the redirects
    Settled,  // it stays: its page is there, or the window has gone elsewhere instead
  };
  // The user may go from the session's page to any other site. That one knows nothing of the session, and cannot end it.
  struct Session {
    std::optional<PageRef> opener;  // hears once how it ended; the window is the user's, and stays when that page goes
    Text runningContext;            // JSON text for its page
    Text url;                       // where its page is
    // Its page can speak for it at all of these: where the marketplace let it begin, which is the first site, and the
    // opener's own, where a sign-in may end; and where it was redirected to, as to sign in.
    std::vector<Text> sites;
    std::vector<Text> redirects;
    Text startedFrom;  // what the window showed when it began to load that
    Text otherSite;    // that the user went to before: its own move could pass for a redirect
    Stage stage = Stage::Loading;
    bool isLongUnread = false;  // a long message waits to be read
    bool IsAt(const Text& shownUrl) const;
  };
  Session* FindSession(const Text& webviewId);
  void EndSession(const Text& webviewId, const Json::Value& how);
  void HandleMessage(const Text& webviewId, const Text& shownUrl, const Text& message);

  // By the window's web-view id, until that is gone: the page of a session that has ended may go on calling.
  std::unordered_map<Text, Session> mSessions;
};

}  // namespace quol_apps
