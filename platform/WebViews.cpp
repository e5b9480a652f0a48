#include "platform/WebViews.h"

#include <sys/stat.h>

#include <algorithm>
#include <unordered_map>

#include "platform/AppBridge.h"
#include "platform/Control.h"
#include "platform/Guid.h"
#include "platform/LocalPageUrl.h"

namespace platform {
namespace {

struct Framework {
  std::mutex mutex;
  WebViewSettings settings;
  std::vector<std::pair<int32_t, const void*>> options;
  std::unordered_map<Text, WebView*> open;
  std::vector<std::unique_ptr<WebView>> all;  // closed ones stay: a call on another thread may still reach them
};

Framework& TheFramework() {
  static Framework* framework = new Framework;  // outlives whatever still calls at exit
  return *framework;
}

const OnReset g_reset([] {
  Framework& framework = TheFramework();
  std::lock_guard guard(framework.mutex);
  framework.settings = {};
  framework.options.clear();
  framework.open.clear();
});

}  // namespace

WebViewSettings GetWebViewSettings() {
  std::lock_guard guard(TheFramework().mutex);
  return TheFramework().settings;
}

void SetWebViewSettings(WebViewSettings settings) {
  std::lock_guard guard(TheFramework().mutex);
  TheFramework().settings = std::move(settings);
}

std::vector<std::pair<int32_t, const void*>> PrivServiceOptions() {
  std::lock_guard guard(TheFramework().mutex);
  return TheFramework().options;
}

WebView* WebView::Create(const TolvaWebViewCreateParam& param) {
  std::unique_ptr<WebView> made(new WebView(Kor::KorGUID().ToText(), param));
  WebView* const view = made.get();
  {
    Framework& framework = TheFramework();
    std::lock_guard guard(framework.mutex);
    framework.open[view->mId] = view;
    framework.all.push_back(std::move(made));
  }
  Post([view] { view->MakePage(); });
  return view;
}

WebView* WebView::Find(const Text& webviewId) {
  Framework& framework = TheFramework();
  std::lock_guard guard(framework.mutex);
  const auto found = framework.open.find(webviewId);
  return found == framework.open.end() ? nullptr : found->second;
}

template <class Event>
void WebView::Tell(const Event& event, const bool* handled) {
  std::vector<ITolvaWebViewInstSink*> sinks;
  {
    std::lock_guard guard(mMutex);
    sinks = mSinks;
  }
  for (ITolvaWebViewInstSink* sink : sinks) {
    {
      std::lock_guard guard(mMutex);
      if (std::find(mSinks.begin(), mSinks.end(), sink) == mSinks.end()) continue;  // an earlier one took it away
    }
    event(sink);
    if (handled && *handled) return;
  }
}

void WebView::MakePage() {
  if (mClosed) return;
  const PageMaker make = GetWebViewSettings().makePage;
  std::unique_ptr<Page> made = make ? make(*this, mParam) : std::make_unique<RecordingPage>(*this);
  const bool success = made != nullptr;
  {
    std::lock_guard guard(mMutex);
    // The last one to let go of it may be on another thread.
    mPage = std::shared_ptr<Page>(made.release(), [](Page* page) { Post([page] { delete page; }); });
  }
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnTolvaWebViewInstCreated(this, success); });
  if (success && !mParam.url.IsEmpty()) Start({.url = mParam.url});
}

std::shared_ptr<Page> WebView::GetPage() const {
  std::lock_guard guard(mMutex);
  return mPage;
}

void WebView::Close() {
  Post([this] { End(); });
}

void WebView::End() {
  if (mClosed.exchange(true)) return;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnTolvaWebViewInstDestroyed(this); });
  {
    Framework& framework = TheFramework();
    std::lock_guard guard(framework.mutex);
    framework.open.erase(mId);
  }
  std::shared_ptr<Page> page;  // goes when the lock is free
  std::lock_guard guard(mMutex);
  page.swap(mPage);
  mSinks.clear();
  mPending.reset();
}

void WebView::Start(PageLoad load) {
  if (mClosed) return;
  {
    std::lock_guard guard(mMutex);
    mCurrentUrl = load.url;
    mPending.reset();
  }
  int32_t state = kNavigateAllow;
  Text requestId;
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnNavigateStart(this, load.url, state, requestId, handled); }, &handled);
  if (state == kNavigateAllow) return Commit(std::move(load));
  std::lock_guard guard(mMutex);
  if (state == kNavigatePending) {
    mPending = {std::move(requestId), std::move(load)};
  } else {
    mCurrentUrl = mUrl;
  }
}

void WebView::Commit(PageLoad load) {
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnGetRequestHeaderMap(this, load.url, load.headers, handled); }, &handled);
  handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnGetDocumentCreatedRunScript(this, load.documentScript, handled); },
       &handled);
  std::shared_ptr<Page> page;
  {
    std::lock_guard guard(mMutex);
    mUrl = mCurrentUrl = load.url;
    mLoad = load;
    mPending.reset();
    page = mPage;
  }
  UnsubscribeWebView(GetWebviewId());
  if (page && !mClosed) page->Load(load);
}

Text WebView::GetUrl() {
  std::lock_guard guard(mMutex);
  return mUrl;
}

Text WebView::GetCurrentUrl() {
  std::lock_guard guard(mMutex);
  return mCurrentUrl;
}

void WebView::Navigate(const TolvaNavigateParam& param) {
  Post([this, param] {
    Start({.url = param.url,
           .headers = param.headers,
           .iframeDomains = param.iframeDomains,
           .isAllowList = param.isAllowList});
  });
}

int32_t WebView::LoadLocalApp(const TolvaLocalLoadParam& param) {
  if (mClosed) return 0;
  // The client opened this package itself, so nobody is asked whether it may load.
  Post([this, param] {
    if (mClosed) return;
    Commit({.url = LocalPageUrl(param),
            .localFolder = param.resourcePath,
            .iframeDomains = param.iframeDomains,
            .isAllowList = param.isAllowList});
  });
  return 1;
}

void WebView::Reload() {
  Post([this] {
    PageLoad load;
    {
      std::lock_guard guard(mMutex);
      load = mLoad;
    }
    if (load.url.IsEmpty() || mClosed) return;
    load.documentScript = {};
    Commit(std::move(load));
  });
}

void WebView::ContinuePendingNavigation(const Text& requestId, const Text& url, bool allow) {
  Post([this, requestId, url, allow] {
    PageLoad load;
    {
      std::lock_guard guard(mMutex);
      if (!mPending || mPending->requestId != requestId) return;  // another navigation has taken its place
      load = std::move(mPending->load);
      mPending.reset();
      if (!allow) mCurrentUrl = mUrl;
    }
    if (!allow) return;
    if (!url.IsEmpty()) load.url = url;
    Commit(std::move(load));
  });
}

void WebView::ExecuteScript(const Text& script) {
  if (mClosed) return;
  if (std::shared_ptr<Page> page = GetPage()) return page->Run(script);
  Post([this, script] {
    if (std::shared_ptr<Page> page = GetPage()) page->Run(script);
  });
}

void WebView::PostBridgeMessage(const WebViewBridgeMessage& message) {
  Post([this, message] {
    if (std::shared_ptr<Page> page = GetPage()) page->Receive(message);
  });
}

void WebView::SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                        bool strictSameSite) {
  Post([this, cookie = PageCookie{name, value, domain, path, httpOnly, strictSameSite}] {
    if (std::shared_ptr<Page> page = GetPage()) page->SetCookie(cookie);
  });
}

void WebView::DeleteCookie(const Text& name, const Text& domain, const Text& path) {
  Post([this, cookie = PageCookie{.name = name, .domain = domain, .path = path}] {
    if (std::shared_ptr<Page> page = GetPage()) page->DeleteCookie(cookie);
  });
}

void WebView::BringToFront(int32_t width, int32_t height) {
  Post([this, width, height] {
    if (std::shared_ptr<Page> page = GetPage()) page->BringToFront(width, height);
  });
}

void WebView::SendCommand(int32_t command, const Text& argument) {
  std::lock_guard guard(mMutex);
  mCommands.emplace_back(command, argument);
}

std::vector<std::pair<int32_t, Text>> WebView::Commands() const {
  std::lock_guard guard(mMutex);
  return mCommands;
}

void WebView::AddWebViewInstSink(ITolvaWebViewInstSink* sink) {
  std::lock_guard guard(mMutex);
  if (sink && !mClosed && std::find(mSinks.begin(), mSinks.end(), sink) == mSinks.end()) mSinks.push_back(sink);
}

void WebView::RemoveWebViewInstSink(ITolvaWebViewInstSink* sink) {
  std::lock_guard guard(mMutex);
  std::erase(mSinks, sink);
}

void* WebView::QueryInterface(const char* name) {
  return Text(name) == kTolvaWebViewNativeInst ? static_cast<ITolvaWebViewNativeInstMac*>(this) : nullptr;
}

bool WebView::OpenHybridApp(const TolvaHybridOpenParam& param) {
  const WebViewSettings settings = GetWebViewSettings();
  const auto found = settings.hybridApps.find(param.index);
  if (found == settings.hybridApps.end() || mClosed) return false;
  Post([this, index = param.index, app = found->second] {
    if (mClosed) return;
    const bool success = app.errorCode == 0;
    if (success) SetHybridApp(index, app);
    const TolvaHybridOpenResult result{index, app.appId, success, app.loadKind, app.errorCode};
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnOpenHybridApp(this, result); });
    if (success && !app.url.IsEmpty()) Commit({.url = app.url});
  });
  return true;
}

void WebView::SetHybridApp(int32_t index, const HybridApp& app) {
  std::lock_guard guard(mMutex);
  mHybrid = {index, app.appId, app.loadKind == 1 ? 1 : 2};
  mHybridNames = app.configuredNames;
}

void WebView::GetHybridAppInfo(TolvaHybridAppInfo& info) {
  std::lock_guard guard(mMutex);
  info = mHybrid;
}

bool WebView::HandleHybridAppJsCall(const Text& apiOrEventName) {
  std::lock_guard guard(mMutex);
  return mHybridNames.count(apiOrEventName) > 0 || mHybridNames.count("*") > 0;
}

void WebView::CloseHybridApp() {
  std::lock_guard guard(mMutex);
  mHybrid = {};
  mHybridNames.clear();
}

void WebView::SetLocalLoad(bool configured, bool enabled) {
  mLocalLoadConfigured = configured;
  mLocalLoadEnabled = enabled;
}

void WebView::SetVisible(bool visible) {
  Post([this, visible] { Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewVisibilityChange(this, visible); }); });
}

void WebView::Recycle() {
  Post([this] { Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebviewRecycled(this); }); });
}

void WebView::Restore() {
  Post([this] {
    bool handled = false;
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewRestoreStart(this, handled); }, &handled);
    if (!handled) Reload();
  });
}

void WebView::SendEvent(int32_t eventId) {
  Post([this, eventId] {
    bool handled = false;
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewEvent(this, eventId, nullptr, handled); }, &handled);
  });
}

void WebView::Paint(const void* pixels, TolvaViewSize size) {
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnOsrPaint(this, pixels, size, handled); }, &handled);
}

void WebView::OnMessage(const Text& message) {
  if (mClosed) return;
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnRecvWebMessage(this, message, handled); }, &handled);
}

void WebView::OnNavigate(const Text& url) {
  Post([this, url, from = GetUrl()] {
    PageLoad load{.url = url};
    {
      std::lock_guard guard(mMutex);
      if (mUrl != from) return;  // the page that wanted to go there has been replaced
      load.iframeDomains = mLoad.iframeDomains;
      load.isAllowList = mLoad.isAllowList;
    }
    Start(std::move(load));
  });
}

bool WebView::OnIframe(const Text& url) {
  if (mClosed) return false;
  int32_t state = kNavigateAllow;
  Text requestId;
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnIframeNavigateStart(this, url, state, requestId, handled); }, &handled);
  return state == kNavigateAllow;
}

TolvaWindowOpenResult WebView::OnWindowOpen(const TolvaWindowOpenRequest& request) {
  TolvaWindowOpenResult result;
  if (!mClosed) {
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWindowOpenRequested(this, request, result); }, &result.handled);
  }
  return result;
}

void WebView::OnFinish(const Text& url, int32_t errorCode, int32_t httpStatus) {
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnNavigateFinish(this, url, errorCode, httpStatus); });
}

namespace {

class WebViewService final : public ITolvaWebViewService, public ITolvaWebViewServiceEx, public ITolvaWebViewPrivService {
 public:
  ITolvaWebView* GetTolvaWebViewById(const Text& webviewId) override { return WebView::Find(webviewId); }
  IWebViewEventHub* GetWebViewEventHub() override { return GetEventHub(); }

  bool IsUrlAllowedByService(const Text& url) override {
    const auto allows = GetWebViewSettings().allowsUrl;
    return allows && allows(url);
  }

  Text CreateTolvaWebView(const TolvaWebViewCreateParam& param) override { return WebView::Create(param)->GetWebviewId(); }

  void CloseTolvaWebView(const Text& webviewId) override {
    if (WebView* view = WebView::Find(webviewId)) view->Close();
  }

  Text PostBridgeMessageToWebView(const Text& webviewId, const WebViewBridgeMessage& message) override {
    if (WebView* view = WebView::Find(webviewId)) view->PostBridgeMessage(message);
    return {};
  }

  Text GetTolvaWebViewVersion(const Text& webviewId) override {
    return WebView::Find(webviewId) || webviewId.IsEmpty() ? GetWebViewSettings().version : Text();
  }
  Text GetTolvaThemeMode() override { return GetWebViewSettings().themeMode; }
  Text GetUserAgent(const Text& webviewId) override {
    return WebView::Find(webviewId) ? GetWebViewSettings().userAgent : Text();
  }

  int32_t HandleJsApiCall(int32_t publish, const quol_apps::AppBridgePubSubInfo& call,
                          quol_apps::JsSdkApiResult& result) override {
    if (publish) {
      SendAction({kDesktopLinkMessage, call.webviewId, call.params}, call.jsCallId);
    } else {
      SubscribeWebView(call.webviewId);
    }
    result = {0, {}, {}};
    return 1;
  }

  void OpenSystemDlgSelectFile(const Text& webviewId, const SelectFileCallback& callback) override {
    Post([callback] {
      std::vector<TolvaWebviewFileInfo> files;
      for (const Text& path : Choose({})) {
        struct stat status {};
        const std::string& name = path.Str();
        if (stat(path.c_str(), &status) != 0) continue;
        files.push_back({path, Text(name.substr(name.rfind('/') + 1)), status.st_size});
      }
      callback({}, files.empty() ? kWebViewErrorCancelled : kWebViewErrorNone, files);
    });
  }

  int32_t OpenSystemDlgSaveFile(const Text& webviewId, const SaveFileDialogRequest& request,
                                const SaveFileCallback& callback) override {
    if (!WebView::Find(webviewId)) return 0;
    Post([callback, name = request.fileName] {
      std::vector<TolvaWebviewPath> paths;
      for (const Text& path : Choose(name)) paths.push_back({path});
      callback(paths.empty() ? kHybridErrorCancelled : kHybridErrorNone, paths);
    });
    return 1;
  }

  void CreateChildTolvaWebView(const TolvaChildWebViewParam& param, TolvaChildWebViewResult& result,
                               int32_t frameRate) override {
    result = {{}, GetWebViewSettings().childError};
    if (result.errorCode == 0) result.webviewId = WebView::Create({.type = param.type})->GetWebviewId();
  }
  void CloseChildTolvaWebView(ITolvaWebView* webview, int32_t, int32_t) override {
    if (webview) CloseTolvaWebView(webview->GetWebviewId());
  }
  void SetPrivServiceOption(int32_t kind, void* value) override {
    std::lock_guard guard(TheFramework().mutex);
    TheFramework().options.emplace_back(kind, value);
  }

 private:
  static std::vector<Text> Choose(const Text& suggestedName) {
    const auto choose = GetWebViewSettings().chooseFiles;
    return choose ? choose(suggestedName) : std::vector<Text>();
  }
};

WebViewService* TheService(Service service) {
  static WebViewService* const instance = new WebViewService;
  return IsAvailable(service) ? instance : nullptr;
}

}  // namespace
}  // namespace platform

ITolvaWebViewService* Kor::GetTolvaWebViewService() { return platform::TheService(platform::Service::WebViews); }
ITolvaWebViewServiceEx* Kor::GetTolvaWebViewServiceEx() { return platform::TheService(platform::Service::WebViewsEx); }
ITolvaWebViewPrivService* Kor::GetTolvaWebViewPrivService() { return platform::TheService(platform::Service::WebViewsPriv); }
