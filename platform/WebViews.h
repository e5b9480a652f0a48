// The client's side of its web views: opening and closing them, and what the user, the page and the engine do in them.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "platform/Page.h"
#include "platform/WebView.h"

namespace platform {

// An app that a web view opens by its number, without asking anybody.
struct HybridApp {
  Text appId;
  Text url;
  int32_t loadKind = 1;            // 1: from local resources
  int32_t errorCode = 0;           // else it fails to open
  std::set<Text> configuredNames;  // of APIs and events; "*" for all
};

// How web views behave from now on.
struct WebViewSettings {
  PageMaker makePage;  // none: recording pages
  Text version = "1.0";
  Text themeMode = "light";
  Text userAgent = "Mozilla/5.0";
  std::function<bool(const Text& url)> allowsUrl;                           // IsUrlAllowedByService; none: no URL
  std::function<std::vector<Text>(const Text& suggestedName)> chooseFiles;  // the user at a file dialog; none cancels
  int32_t childError = 0;                                                   // of off-screen web views
  std::map<int32_t, HybridApp> hybridApps;
};
WebViewSettings GetWebViewSettings();
void SetWebViewSettings(WebViewSettings settings);
std::vector<std::pair<int32_t, const void*>> PrivServiceOptions();  // as they were set

// The client's side of a web view, which stays for whoever looks at it. What the module holds is deleted when the web view
// ends.
class WebView final : public ITolvaWebView, public ITolvaWebViewNativeInstMac, public PageHost {
 public:
  static WebView* Create(const TolvaWebViewCreateParam& param = {});  // never null, and never deleted
  static WebView* Find(const Text& webviewId);                        // null when it is unknown or was closed

  // What the client and the user do. Events come later, on the main thread.
  void Close();
  void SetVisible(bool visible);
  void Recycle();  // its page is given up to save memory, until it is shown again
  void Restore();
  void SendEvent(int32_t eventId);
  void Paint(const void* pixels, TolvaViewSize size);  // at once, on this thread
  void SetLocalLoad(bool configured, bool enabled);
  void SetHybridApp(int32_t index, const HybridApp& app);  // as if it had been opened

  ITolvaWebView* ForModule() const;  // null after the end
  bool IsClosed() const { return mClosed; }
  std::shared_ptr<Page> GetPage() const;  // null before it is made and after the end
  int32_t AppStage() const { return mStage; }
  bool IsWindowOpenAllowed() const { return mAllowWindowOpen; }
  std::vector<std::pair<int32_t, Text>> Commands() const;

  Text GetWebviewId() override { return mId; }
  Text GetUrl() override;
  Text GetCurrentUrl() override;
  int32_t GetWebViewType() override { return mParam.type; }
  void Navigate(const TolvaNavigateParam& param) override;
  int32_t LoadLocalApp(const TolvaLocalLoadParam& param) override;
  void Reload() override;
  void ContinuePendingNavigation(const Text& requestId, const Text& url, bool allow) override;
  void ExecuteScript(const Text& script) override;
  void PostBridgeMessage(const WebViewBridgeMessage& message) override;
  void SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                 bool strictSameSite) override;
  void DeleteCookie(const Text& name, const Text& domain, const Text& path) override;
  void AddWebViewInstSink(ITolvaWebViewInstSink* sink) override;
  void RemoveWebViewInstSink(ITolvaWebViewInstSink* sink) override;
  void* QueryInterface(const char* name) override;
  void SetAllowWindowOpen(int32_t allow) override { mAllowWindowOpen = allow != 0; }
  void SetAppStage(int32_t stage) override { mStage = stage; }
  void BringToFront(int32_t width, int32_t height) override;
  void SendCommand(int32_t command, const Text& argument) override;
  bool OpenHybridApp(const TolvaHybridOpenParam& param) override;
  void GetHybridAppInfo(TolvaHybridAppInfo& info) override;
  bool HandleHybridAppJsCall(const Text& apiOrEventName) override;
  void CloseHybridApp() override;

  uint8_t IsLocalLoadConfigured() override { return mLocalLoadConfigured; }
  uint8_t IsLocalLoadEnabled() override { return mLocalLoadEnabled; }

  void OnMessage(const Text& message) override;
  void OnNavigate(const Text& url, bool isRedirect = false) override;
  void OnReload() override;
  void OnRename(const Text& url) override;
  bool OnIframe(const Text& url) override;
  TolvaWindowOpenResult OnWindowOpen(const TolvaWindowOpenRequest& request) override;
  void OnDocumentGone() override;
  void OnCommit(const Text& url = {}) override;  // empty: where the load led
  void OnFinish(const Text& url, int32_t errorCode, int32_t httpStatus) override;
  void OnClose() override { Close(); }

 private:
  struct Navigation {
    PageLoad load;
    bool isByPage = false;      // the page has begun it, and hears what becomes of it
    bool replacesPage = false;  // others want something else here: the document that is still there has no say any more
    uint64_t number = 0;
    Text requestId;  // of the verdict that it waits for
  };

  WebView(Text id, const TolvaWebViewCreateParam& param);
  void MakePage();
  void OnceMade(std::function<void()> work);
  void Start(Navigation navigation);  // asks whether it may load
  void Load(Navigation navigation);
  void LoadAgain(bool isByPage);  // what is there
  void GiveUp(const Navigation& navigation);
  bool IsBeingReplaced() const;
  void End();
  // Calls each sink until one has set `handled`; without such a flag, all of them.
  template <class Event>
  void Tell(const Event& event, const bool* handled = nullptr);

  const Text mId;
  const TolvaWebViewCreateParam mParam;
  std::atomic<bool> mClosed = false;
  std::atomic<bool> mAllowWindowOpen = false;
  std::atomic<bool> mLocalLoadConfigured = false;
  std::atomic<bool> mLocalLoadEnabled = false;
  std::atomic<int32_t> mStage = 0;

  mutable std::mutex mMutex;  // of what follows; never held during a call to a sink or a page
  std::shared_ptr<Page> mPage;
  std::vector<ITolvaWebViewInstSink*> mSinks;
  std::unique_ptr<ITolvaWebView> mForModule;
  uint64_t mNavigations = 0;
  std::optional<Navigation> mPending;  // until it may load
  std::optional<Navigation> mLoading;  // until its document is there, or does not come
  PageLoad mShown;                     // of the document that is there
  TolvaHybridAppInfo mHybrid;
  std::set<Text> mHybridNames;
  std::vector<std::pair<int32_t, Text>> mCommands;
};

}  // namespace platform
