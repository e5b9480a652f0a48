// What a web view does with its page. A browser engine and the recording page of the tests both stand behind this.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/KorString.h"
#include "platform/WebView.h"

namespace platform {

// What a page tells its web view. Called on the main thread.
class PageHost {
 public:
  virtual void OnMessage(const Text& message) = 0;  // the page posted it to the native side
  // A link, a form, or a server that sends the latest load on: the page waits for GoOn or Stay.
  virtual void OnNavigate(const Text& url, bool isRedirect = false) = 0;
  virtual void OnReload() = 0;                 // the same, for the address that it has
  virtual void OnRename(const Text& url) = 0;  // the document that is there has another address; only its site's own count
  virtual bool OnIframe(const Text& url) = 0;  // may it load?
  virtual TolvaWindowOpenResult OnWindowOpen(const TolvaWindowOpenRequest& request) = 0;
  // The latest load's document has taken the former one's place, and stands at `url`. Comes before anything that the new one
  // says.
  virtual void OnCommit(const Text& url) = 0;
  // A load is about to fail, and the engine shows its page for errors in place of the former document.
  virtual void OnDocumentGone() = 0;
  // A load has ended; `url` as the page was given it. With an error no document has come, and the former one is still
  // there, unless OnDocumentGone has come before.
  virtual void OnFinish(const Text& url, int32_t errorCode, int32_t httpStatus) = 0;
  virtual void OnClose() = 0;  // the user closed the window

 protected:
  ~PageHost() = default;
};

struct PageLoad {
  Text url;
  Text localFolder;  // where a package of local resources lies; empty for a page of the web
  std::map<Text, Text> headers;
  std::vector<Text> iframeDomains;
  bool isAllowList = true;
  Text documentScript;  // runs before the document's own scripts
};

struct PageCookie {
  Text name;
  Text value;
  Text domain;
  Text path;
  bool httpOnly = false;
  bool strictSameSite = false;
};

// Made, loaded, shown and deleted on the main thread.
class Page {
 public:
  virtual ~Page() = default;
  virtual void Load(const PageLoad& load) = 0;  // what others want here
  // What becomes of a navigation that the page told of: it goes on as `load` says, or comes to nothing.
  virtual void GoOn(const PageLoad& load) { Load(load); }
  virtual void Stay(const Text& url) {}
  virtual void Run(const Text& script) = 0;  // on any thread; scripts run in the order of the calls
  virtual void Receive(const WebViewBridgeMessage& message) {}
  virtual void SetCookie(const PageCookie& cookie) {}
  virtual void DeleteCookie(const PageCookie& cookie) {}
  virtual void BringToFront(int32_t width, int32_t height) {}  // 0 keeps the size
};

using PageMaker = std::function<std::unique_ptr<Page>(PageHost& host, const TolvaWebViewCreateParam& param)>;

// A page without an engine: it keeps what it was given. Any thread may look.
class RecordingPage : public Page {
 public:
  explicit RecordingPage(PageHost& host) : mHost(host) {}
  // Loads take their time: the former document stays until EndLoad, and for good when that says an error.
  void HoldLoads() { mHoldsLoads = true; }
  void EndLoad(int32_t errorCode = 0);  // on the main thread, or while that one rests
  void Load(const PageLoad& load) override;
  void Run(const Text& script) override;
  void Receive(const WebViewBridgeMessage& message) override;
  void SetCookie(const PageCookie& cookie) override;
  void DeleteCookie(const PageCookie& cookie) override;

  std::vector<Text> TakeScripts();  // those that ran since the last time
  std::vector<PageLoad> Loads() const;
  std::vector<WebViewBridgeMessage> Received() const;
  std::vector<PageCookie> Cookies() const;

 private:
  PageHost& mHost;
  std::atomic<bool> mHoldsLoads = false;
  mutable std::mutex mMutex;
  std::vector<Text> mScripts;
  std::vector<PageLoad> mLoads;
  std::vector<WebViewBridgeMessage> mReceived;
  std::vector<PageCookie> mCookies;
};

}  // namespace platform
