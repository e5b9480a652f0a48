// A page in a browser engine, WebKitGTK.
#pragma once

#include <webkit2/webkit2.h>

#include <optional>

#include "platform/Guid.h"
#include "platform/Page.h"

namespace host {

class BrowserPage final : public platform::Page {
 public:
  // Hosts that have a folder in `sites` are served from there, all others by the network.
  BrowserPage(platform::PageHost& host, const TolvaWebViewCreateParam& param, Text sites);
  ~BrowserPage() override;

  WebKitWebView* View() const { return mView; }
  GtkWidget* Widget() const { return GTK_WIDGET(mView); }
  bool IsLoaded() const { return mLoaded; }
  void Reload();  // as from the page's menu

  void Load(const platform::PageLoad& load) override;
  void Run(const Text& script) override;
  void SetCookie(const platform::PageCookie& cookie) override;
  void DeleteCookie(const platform::PageCookie& cookie) override;
  void BringToFront(int32_t width, int32_t height) override;

 private:
  static void OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page);
  static void OnEcho(WebKitUserContentManager*, WebKitJavascriptResult*, BrowserPage* page);
  static gboolean OnDecide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, BrowserPage* page);
  static void OnLoadChanged(WebKitWebView*, WebKitLoadEvent event, BrowserPage* page);
  static gboolean OnLoadFailed(WebKitWebView*, WebKitLoadEvent event, const char* url, GError* error, BrowserPage* page);
  static GtkWidget* OnCreate(WebKitWebView*, WebKitNavigationAction* action, BrowserPage* page);
  static void OnClose(WebKitWebView*, BrowserPage* page);

  void AddScript(const Text& source, WebKitUserContentInjectedFrames frames);
  std::optional<Text> TextFromMainFrame(WebKitJavascriptResult* message) const;
  bool IsFromFormerSite(const char* what) const;
  bool MayStart(WebKitNavigationAction* action);
  bool MayShow(WebKitResponsePolicyDecision* response);
  bool IsExpected(const Text& url) const;
  WebKitCookieManager* Cookies() const;

  platform::PageHost& mHost;
  const Text mSites;
  const Text mKey = Kor::KorGUID().ToText();  // known to the main frame alone
  WebKitUserContentManager* mContent;
  WebKitWebView* mView;
  Text mExpected;  // the address that this page was told to load
  Text mLocalFolder;
  bool mShowsFormerSite = false;  // the document is still the one from before a load of another site
  bool mLoaded = false;
  bool mFailed = false;  // the engine tells of a failed load, and then that it has finished
};

}  // namespace host
