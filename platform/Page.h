// What a web view does with its page. A browser engine and the recording page of the tests both stand behind this.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "platform/KorString.h"
#include "platform/WebView.h"

namespace platform {

// What a page tells its web view. Called on the main thread.
class PageHost {
 public:
  virtual void OnMessage(const Text& message) = 0;  // the page posted it to the native side
  virtual void OnNavigate(const Text& url) = 0;     // a link, a form or a redirect: the page waits for Load
  virtual bool OnIframe(const Text& url) = 0;       // may it load?
  virtual TolvaWindowOpenResult OnWindowOpen(const TolvaWindowOpenRequest& request) = 0;
  virtual void OnFinish(const Text& url, int32_t errorCode, int32_t httpStatus) = 0;
  virtual void OnClose() = 0;  // the user closed the window

 protected:
  ~PageHost() = default;
};

struct PageLoad {
  Text url;
  std::map<Text, Text> headers;
  Text documentScript;  // runs before the document's own scripts
};

class Page {
 public:
  virtual ~Page() = default;
  virtual void Load(const PageLoad& load) = 0;   // on the main thread
  virtual void Run(const Text& script) = 0;      // on any thread; scripts run in the order of the calls
  virtual void SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                         bool strictSameSite) {}
  virtual void DeleteCookie(const Text& name, const Text& domain, const Text& path) {}
  virtual void BringToFront(int32_t width, int32_t height) {}  // 0 keeps the size
};

using PageMaker = std::function<std::unique_ptr<Page>(PageHost& host, const TolvaWebViewCreateParam& param)>;

}  // namespace platform
