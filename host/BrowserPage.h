// A page in a browser engine, WebKitGTK.
#pragma once

#include <webkit2/webkit2.h>

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "host/PageRequests.h"
#include "platform/Guid.h"
#include "platform/Locked.h"
#include "platform/Page.h"

namespace host {

// What the page itself begins goes on in its engine view, once the web view has allowed it. Every other load gets a fresh
// one: then the former document has ended, and can neither stop the load nor speak for the next page.
class BrowserPage final : public platform::Page {
 public:
  // Hosts that have a folder in `sites` are served from there, all others by the network. `say` tells the user what happens.
  BrowserPage(platform::PageHost& host, const TolvaWebViewCreateParam& param, Text sites,
              std::function<void(const Text&)> say);
  ~BrowserPage() override;

  WebKitWebView* View() const { return mView; }
  GtkWidget* Widget() const { return mPlace; }  // stays, whichever view is in it
  GtkWidget* Title() const { return mTitle; }
  bool IsLoaded() const {
    return mLoaded && mLoading.IsEmpty() && !mRequest && !mNext && !webkit_web_view_is_loading(mView);
  }
  void Reload() { webkit_web_view_reload(mView); }  // as from the page's menu

  void Load(const platform::PageLoad& load) override;
  void GoOn(const platform::PageLoad& load) override;
  void Stay(const Text& url) override;
  void Run(const Text& script) override;
  void SetCookie(const platform::PageCookie& cookie) override;
  void DeleteCookie(const platform::PageCookie& cookie) override;
  void BringToFront(int32_t width, int32_t height) override;

 private:
  static void OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page);
  static void OnEcho(WebKitUserContentManager*, WebKitJavascriptResult*, BrowserPage* page);
  static gboolean OnDecide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, BrowserPage* page);
  static void OnLoadChanged(WebKitWebView*, WebKitLoadEvent event, BrowserPage* page);
  static void OnUrlChanged(WebKitWebView* view, GParamSpec*, BrowserPage* page);
  static void OnTitleChanged(WebKitWebView* view, GParamSpec*, BrowserPage* page);
  static gboolean OnLoadFailed(WebKitWebView*, WebKitLoadEvent, const char* url, GError* error, BrowserPage* page);
  static GtkWidget* OnCreate(WebKitWebView*, WebKitNavigationAction* action, BrowserPage* page);
  static gboolean OnPrint(WebKitWebView* view, WebKitPrintOperation*, BrowserPage* page);
  static void OnClose(WebKitWebView*, BrowserPage* page);
  static void OnDownload(WebKitWebContext*, WebKitDownload* download, BrowserPage* page);
  static void OnProcessEnded(WebKitWebView*, WebKitWebProcessTerminationReason reason, BrowserPage* page);

  void Begin();
  void End();
  void SetScripts(const Text& documentScript);
  void AddScript(const Text& source, WebKitUserContentInjectedFrames frames);
  std::optional<std::string> ReadFromFolder(const platform::PageLoad& load) const;
  void Show(const Text& url, const std::string& text);
  void OnRequest(std::unique_ptr<PageRequest> request, const Text& url, bool isRedirect);
  void Answer(PageRequest& request, const std::map<Text, Text>& headers);
  std::optional<Text> TextFromMainFrame(WebKitJavascriptResult* message) const;
  bool MayStart(WebKitNavigationAction* action);
  bool MayShow(WebKitResponsePolicyDecision* response);
  void SayNoFile(const Text& url);
  void SayUntilNextPage(const Text& news);  // what this page wanted in vain
  WebKitCookieManager* Cookies() const;

  platform::PageHost& mHost;
  const Text mBridge;
  const Text mSites;
  const std::function<void(const Text&)> mSay;
  const Text mKey = Kor::KorGUID().ToText();  // known to the main frame alone
  GtkWidget* mPlace;
  GtkWidget* mTitle;
  WebKitUserContentManager* mContent = nullptr;
  WebKitWebView* mView = nullptr;
  platform::Locked<std::shared_ptr<void>> mViewForScripts;  // the same, for all threads
  // The addresses of the load whose document is yet to come, and of the one whose document still loads, as the web view
  // wrote them. A page may leave before all of it is there.
  Text mLoading, mArrived;
  // The load that was told to begin, until its request is sent: the address as the engine writes it, and the headers.
  std::optional<std::pair<Text, std::map<Text, Text>>> mStarted;
  std::set<Text> mGivenHeaders;                       // a redirect would take them along
  std::unique_ptr<PageRequest> mRequest;              // the page's own, which waits for the web view
  std::optional<std::pair<Text, std::string>> mNext;  // a page that comes with the client: its address and its text
  bool mHasDocument = false;
  bool mLoaded = false;
  bool mHasNews = false;
  Text mWhyItEnds;  // unless somebody wanted it to
};

}  // namespace host
