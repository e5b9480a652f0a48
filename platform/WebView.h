// The client's web-view framework: web views with their pages, what they report, and the services around them.
//
// Every operation may be called on any thread. Events come on the main thread, one at a time, and never inside the call that
// caused them. A destroyed web view stays as an empty shell: a pointer to it remains valid and does nothing.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/KorString.h"
#include "platform/Time.h"

class ITolvaWebView;
class IWebViewEventHub;

// What OnNavigateStart decides.
enum TolvaNavigateState : int32_t {
  kNavigateRefuse = 0,
  kNavigateAllow = 1,
  kNavigatePending = 2,  // the verdict follows through ContinuePendingNavigation, under the request id given out
};

enum TolvaWebViewType : int32_t {
  kWebViewApp = 1,
  kWebViewRendering = 8,  // off screen, for the meeting's camera picture; gets no bridge messages
};

struct TolvaNavigateParam {
  Text url;
  std::vector<Text> iframeDomains;
  bool isAllowList = true;  // else iframeDomains names the hosts that may not load
  std::map<Text, Text> headers;
};

struct TolvaLocalLoadParam {
  bool isLocal = true;
  bool isResource = false;
  Text resourcePath;
  Text baseUrl;
  Text startPath;
  Text resourceText;
  Text pageUrl;
  std::vector<Text> iframeDomains;
  bool isAllowList = true;
};

struct TolvaHybridOpenParam {
  int32_t index = -1;
  bool isMeeting = false;
  std::map<Text, Text> extras;
};

struct TolvaHybridOpenResult {
  enum : int32_t { kFromLocalResources = 1 };  // a loadKind

  int32_t index = -1;
  Text appId;
  bool success = false;
  int32_t loadKind = 0;
  int32_t errorCode = 0;
};

struct TolvaHybridAppInfo {
  enum : int32_t { kNoHybridApp = 0, kFromLocalResources = 1 };

  int32_t index = -1;
  Text appId;
  int32_t state = kNoHybridApp;  // any other than these two: loaded from elsewhere
};

struct TolvaWindowOpenRequest {
  Text url;
  bool newTab = false;
};

struct TolvaWindowOpenResult {
  int32_t action = 0;  // 3: left to the page, 4: a window opens for the domains below
  std::vector<Text> domains;
  bool handled = false;
};

struct TolvaViewSize {
  float width = 0;
  float height = 0;
};

struct WebViewBridgeMessage {
  using Callback = std::function<void(const Json::Value&)>;
  WebViewBridgeMessage(Text name, Json::Value payload, Callback callback = nullptr)
      : name(std::move(name)), payload(std::move(payload)), callback(std::move(callback)) {}

  int32_t kind = 1;
  Text name;
  Json::Value payload;
  Callback callback;
  int32_t timeout = 30000;  // ms
};

// What a web view tells those who registered with it. The out values keep what an earlier sink left there.
class ITolvaWebViewInstSink {
 public:
  virtual void OnTolvaWebViewInstCreated(ITolvaWebView* webview, bool success) {}
  virtual void OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) {}
  virtual void OnNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                               bool& handled) {}
  virtual void OnIframeNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                                     bool& handled) {}
  virtual void OnNavigateFinish(ITolvaWebView* webview, const Text& url, int32_t errorCode, int32_t httpStatus) {}
  virtual void OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) {}
  virtual void OnGetRequestHeaderMap(ITolvaWebView* webview, const Text& url, std::map<Text, Text>& headers, bool& handled) {
  }
  virtual void Reserved8() {}
  virtual void Reserved9() {}
  virtual void OnGetDocumentCreatedRunScript(ITolvaWebView* webview, Text& script, bool& handled) {}
  virtual void Reserved11() {}
  virtual void Reserved12() {}
  virtual void Reserved13() {}
  virtual void OnWindowOpenRequested(ITolvaWebView* webview, const TolvaWindowOpenRequest& request,
                                     TolvaWindowOpenResult& result) {}
  virtual void OnWebviewRecycled(ITolvaWebView* webview) {}
  virtual void OnWebViewRestoreStart(ITolvaWebView* webview, bool& handled) {}
  virtual void OnWebViewEvent(ITolvaWebView* webview, int32_t eventId, const void* argument, bool& handled) {}
  virtual void Reserved18() {}
  virtual void OnOpenHybridApp(ITolvaWebView* webview, const TolvaHybridOpenResult& result) {}
  // The pixels are 32-bit BGRA and live for this call only.
  virtual void OnOsrPaint(ITolvaWebView* webview, const void* pixels, const TolvaViewSize& size, bool& handled) {}
  virtual void OnWebViewVisibilityChange(ITolvaWebView* webview, bool visible) {}
  virtual void Reserved22() {}
  virtual void Reserved23() {}
  virtual void Reserved24() {}
  virtual void Reserved25() {}
  virtual void Reserved26() {}
  virtual void Reserved27() {}
  virtual void Reserved28() {}

 protected:
  ~ITolvaWebViewInstSink() = default;  // the framework never deletes a sink
};

// Found by ITolvaWebView::QueryInterface under this name.
inline constexpr const char* kTolvaWebViewNativeInst = "ITolvaWebViewNativeInstMac";

class ITolvaWebViewNativeInstMac {
 public:
  virtual ~ITolvaWebViewNativeInstMac() = default;
  virtual uint8_t IsLocalLoadConfigured() = 0;
  virtual uint8_t IsLocalLoadEnabled() = 0;
};

class ITolvaWebView {
 public:
  virtual ~ITolvaWebView() = default;
  virtual Text GetWebviewId() = 0;
  virtual Text GetUrl() = 0;         // of the page that is shown
  virtual Text GetCurrentUrl() = 0;  // of a navigation under way, else of the page
  virtual int32_t GetWebViewType() = 0;

  virtual void Navigate(const TolvaNavigateParam& param) = 0;
  virtual int32_t LoadLocalApp(const TolvaLocalLoadParam& param) = 0;  // non-zero: it loads
  virtual void Reload() = 0;
  virtual void ContinuePendingNavigation(const Text& requestId, const Text& url, bool allow) = 0;
  virtual void ExecuteScript(const Text& script) = 0;  // in the page's main frame
  virtual void PostBridgeMessage(const WebViewBridgeMessage& message) = 0;
  virtual void SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                         bool strictSameSite) = 0;
  virtual void DeleteCookie(const Text& name, const Text& domain, const Text& path) = 0;

  virtual void AddWebViewInstSink(ITolvaWebViewInstSink* sink) = 0;  // once, however often it is added
  virtual void RemoveWebViewInstSink(ITolvaWebViewInstSink* sink) = 0;
  virtual void* QueryInterface(const char* name) = 0;

  virtual void SetAllowWindowOpen(int32_t allow) = 0;
  virtual void SetAppStage(int32_t stage) = 0;
  virtual void BringToFront(int32_t width, int32_t height) = 0;  // 0 keeps the size
  virtual void SendCommand(int32_t command, const Text& argument) = 0;

  virtual bool OpenHybridApp(const TolvaHybridOpenParam& param) = 0;  // true: the outcome comes through OnOpenHybridApp
  virtual void GetHybridAppInfo(TolvaHybridAppInfo& info) = 0;
  virtual bool HandleHybridAppJsCall(const Text& apiOrEventName) = 0;  // true: the hybrid app has it configured
  virtual void CloseHybridApp() = 0;
};

struct TolvaWebViewCreateParam {
  Text url;
  Text scriptBridgeName;  // the page posts to window.webkit.messageHandlers[this name]
  int32_t options = 0;
  int32_t width = 0;  // 0: the framework's own size
  int32_t height = 0;
  int32_t type = kWebViewApp;
};

class ITolvaWebViewService {
 public:
  virtual ~ITolvaWebViewService() = default;
  virtual ITolvaWebView* GetTolvaWebViewById(const Text& webviewId) = 0;
  virtual IWebViewEventHub* GetWebViewEventHub() = 0;
  virtual bool IsUrlAllowedByService(const Text& url) = 0;
  virtual Text CreateTolvaWebView(const TolvaWebViewCreateParam& param) = 0;  // the new id, empty when it failed
  virtual void CloseTolvaWebView(const Text& webviewId) = 0;
  virtual Text PostBridgeMessageToWebView(const Text& webviewId, const WebViewBridgeMessage& message) = 0;
};

struct SaveFileDialogRequest {
  Text title;
  Text fileName;
  std::vector<Text> filters;
  uint32_t options = 0;
};

struct TolvaWebviewFileInfo {
  Text path;
  Text fileName;
  int64_t size = 0;
};

struct TolvaWebviewPath {
  Text path;
};

enum TolvaWebViewError : int32_t { kWebViewErrorNone = 0, kWebViewErrorCancelled = 1 };
enum HybridErrorCode : int32_t { kHybridErrorNone = 0, kHybridErrorCancelled = 1 };

namespace quol_apps {

// A page's publish or subscribe call on the app bridge.
struct AppBridgePubSubInfo {
  Text appId;
  Text jsCallId;
  Text text1;
  Text text2;
  Text params;
  Kor::Time callTime;
  Text webviewId;
};

}  // namespace quol_apps

class ITolvaWebViewServiceEx {
 public:
  using SelectFileCallback = std::function<void(const Text&, TolvaWebViewError, const std::vector<TolvaWebviewFileInfo>&)>;
  using SaveFileCallback = std::function<void(HybridErrorCode, const std::vector<TolvaWebviewPath>&)>;

  virtual ~ITolvaWebViewServiceEx() = default;
  virtual Text GetTolvaWebViewVersion(const Text& webviewId) = 0;
  virtual Text GetTolvaThemeMode() = 0;
  virtual Text GetUserAgent(const Text& webviewId) = 0;
  // `publish` is 1 or 0 for subscribe. Non-zero: `result` holds the answer; 0: it comes later.
  virtual int32_t HandleJsApiCall(int32_t publish, const quol_apps::AppBridgePubSubInfo& call,
                                  quol_apps::JsSdkApiResult& result) = 0;
  virtual void OpenSystemDlgSelectFile(const Text& webviewId, const SelectFileCallback& callback) = 0;
  virtual int32_t OpenSystemDlgSaveFile(const Text& webviewId, const SaveFileDialogRequest& request,
                                        const SaveFileCallback& callback) = 0;  // 1: the dialog opened
};

// An off-screen web view that renders an app for its parent's page.
struct TolvaChildWebViewParam {
  int32_t kind = 2;
  int32_t type = kWebViewRendering;
  Text parentWebviewId;
  int32_t frameRate = 0;  // 0: the framework's own
  bool is1080p = false;
};

struct TolvaChildWebViewResult {
  Text webviewId;         // empty: it could not be made
  int32_t errorCode = 0;  // 30: this client has no off-screen web views
};

class ITolvaWebViewPrivService {
 public:
  virtual ~ITolvaWebViewPrivService() = default;
  virtual void CreateChildTolvaWebView(const TolvaChildWebViewParam& param, TolvaChildWebViewResult& result,
                                       int32_t frameRate) = 0;
  virtual void CloseChildTolvaWebView(ITolvaWebView* webview, int32_t, int32_t) = 0;
  virtual void SetPrivServiceOption(int32_t kind, void* value) = 0;
};

namespace Kor {

// Each may be null: the client runs without it.
ITolvaWebViewService* GetTolvaWebViewService();
ITolvaWebViewServiceEx* GetTolvaWebViewServiceEx();
ITolvaWebViewPrivService* GetTolvaWebViewPrivService();

}  // namespace Kor
