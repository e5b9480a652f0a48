#include "platform/WebViews.h"

#include <sys/stat.h>

#include <algorithm>
#include <unordered_map>

#include "platform/AppBridge.h"
#include "platform/Control.h"
#include "platform/Guid.h"
#include "platform/LocalPageUrl.h"
#include "platform/UrlTools.h"

namespace platform {
namespace {

// An engine completes what it was given: the host in lower case without the scheme's own port, a path, spaces escaped.
Text AsAnEngineWrites(const Text& url) {
  UrlParser parser;
  if (!parser.SetUrl(url) || parser.Parts().host.IsEmpty()) return url;
  UrlStructure parts = parser.Parts();
  if (parts.path.IsEmpty()) parts.path = "/";
  parts.path.Replace(" ", "%20");
  return parts.Compose();
}

struct Framework {
  std::mutex mutex;
  WebViewSettings settings;
  std::vector<std::pair<int32_t, const void*>> options;
  std::unordered_map<Text, WebView*> open;
  std::vector<std::unique_ptr<WebView>> all;
};

Framework& TheFramework() {
  Enter("WebViews");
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

namespace {

// A web view as the module has it, from its making to the report of its end.
class HeldByModule final : public ITolvaWebView {
 public:
  explicit HeldByModule(WebView& view) : mView(view) {}

  Text GetWebviewId() override { return View().GetWebviewId(); }
  Text GetUrl() override { return View().GetUrl(); }
  Text GetCurrentUrl() override { return View().GetCurrentUrl(); }
  int32_t GetWebViewType() override { return View().GetWebViewType(); }
  void Navigate(const TolvaNavigateParam& param) override { View().Navigate(param); }
  int32_t LoadLocalApp(const TolvaLocalLoadParam& param) override { return View().LoadLocalApp(param); }
  void Reload() override { View().Reload(); }
  void ContinuePendingNavigation(const Text& requestId, const Text& url, bool allow) override {
    View().ContinuePendingNavigation(requestId, url, allow);
  }
  void ExecuteScript(const Text& script) override { View().ExecuteScript(script); }
  void PostBridgeMessage(const WebViewBridgeMessage& message) override { View().PostBridgeMessage(message); }
  void SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                 bool strictSameSite) override {
    View().SetCookie(name, value, domain, path, httpOnly, strictSameSite);
  }
  void DeleteCookie(const Text& name, const Text& domain, const Text& path) override {
    View().DeleteCookie(name, domain, path);
  }
  void AddWebViewInstSink(ITolvaWebViewInstSink* sink) override { View().AddWebViewInstSink(sink); }
  void RemoveWebViewInstSink(ITolvaWebViewInstSink* sink) override { View().RemoveWebViewInstSink(sink); }
  void* QueryInterface(const char* name) override { return View().QueryInterface(name); }
  void SetAllowWindowOpen(int32_t allow) override { View().SetAllowWindowOpen(allow); }
  void SetAppStage(int32_t stage) override { View().SetAppStage(stage); }
  void BringToFront(int32_t width, int32_t height) override { View().BringToFront(width, height); }
  void SendCommand(int32_t command, const Text& argument) override { View().SendCommand(command, argument); }
  bool OpenHybridApp(const TolvaHybridOpenParam& param) override { return View().OpenHybridApp(param); }
  void GetHybridAppInfo(TolvaHybridAppInfo& info) override { View().GetHybridAppInfo(info); }
  bool HandleHybridAppJsCall(const Text& apiOrEventName) override { return View().HandleHybridAppJsCall(apiOrEventName); }
  void CloseHybridApp() override { View().CloseHybridApp(); }

 private:
  WebView& View() {
    Enter("WebView");
    return mView;
  }

  WebView& mView;
};

}  // namespace

WebView::WebView(Text id, const TolvaWebViewCreateParam& param)
    : mId(std::move(id)), mParam(param), mForModule(std::make_unique<HeldByModule>(*this)) {}

ITolvaWebView* WebView::ForModule() const {
  std::lock_guard guard(mMutex);
  return mForModule.get();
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
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnTolvaWebViewInstCreated(ForModule(), success); });
  if (success && !mParam.url.IsEmpty()) Start({.load = {.url = mParam.url}, .replacesPage = true});
}

// The page is made first, even for a client that answers at once.
void WebView::OnceMade(std::function<void()> work) {
  GetPage() ? AnswerOnMainThread(std::move(work)) : Post(std::move(work));
}

std::shared_ptr<Page> WebView::GetPage() const {
  std::lock_guard guard(mMutex);
  return mPage;
}

void WebView::Close() {
  AnswerOnMainThread([this] { End(); });
}

void WebView::End() {
  if (mClosed.exchange(true)) return;
  {
    Framework& framework = TheFramework();
    std::lock_guard guard(framework.mutex);
    framework.open.erase(mId);
  }
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnTolvaWebViewInstDestroyed(ForModule()); });
  // These go when the lock is free.
  std::shared_ptr<Page> page;
  std::unique_ptr<ITolvaWebView> forModule;
  std::optional<Navigation> pending;
  {
    std::lock_guard guard(mMutex);
    page.swap(mPage);
    forModule.swap(mForModule);
    pending.swap(mPending);
    mSinks.clear();
  }
  if (page && pending && pending->isByPage) page->Stay(pending->load.url);
}

// --- navigation

// One at a time: a newer one takes the place of the one that still waits for its verdict.
void WebView::Start(Navigation navigation) {
  navigation.load.url = AsAnEngineWrites(navigation.load.url);
  const Text url = navigation.load.url;
  std::optional<Navigation> before = std::move(navigation);
  uint64_t number;
  {
    std::lock_guard guard(mMutex);
    before->number = number = ++mNavigations;
    before.swap(mPending);
  }
  if (before) GiveUp(*before);

  int32_t state = mClosed ? kNavigateRefuse : kNavigateAllow;
  Text requestId;
  bool handled = false;
  if (!mClosed)
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnNavigateStart(ForModule(), url, state, requestId, handled); }, &handled);
  std::optional<Navigation> decided;
  {
    std::lock_guard guard(mMutex);
    if (!mPending || mPending->number != number) return;
    if (state == kNavigatePending) {
      mPending->requestId = std::move(requestId);
      return;
    }
    decided.swap(mPending);
  }
  if (state == kNavigateAllow)
    Load(std::move(*decided));
  else
    GiveUp(*decided);
}

void WebView::Load(Navigation navigation) {
  PageLoad& load = navigation.load;
  std::optional<Navigation> before;  // a link that still waits for its verdict
  uint64_t number;
  {
    std::lock_guard guard(mMutex);
    navigation.number = number = ++mNavigations;
    mLoading = navigation;
    before.swap(mPending);
  }
  if (before) GiveUp(*before);
  bool handled = false;
  if (load.localFolder.IsEmpty())  // a local package takes no request
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnGetRequestHeaderMap(ForModule(), load.url, load.headers, handled); },
         &handled);
  handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnGetDocumentCreatedRunScript(ForModule(), load.documentScript, handled); },
       &handled);
  std::shared_ptr<Page> page;
  {
    std::lock_guard guard(mMutex);
    page = mPage;
    if (mLoading && mLoading->number == number) {
      mLoading = navigation;
    } else {
      number = 0;  // another one has begun meanwhile
    }
  }
  if (mClosed || !page) return;
  if (number == 0) return GiveUp(navigation);
  if (navigation.isByPage)
    page->GoOn(load);
  else
    page->Load(load);
}

void WebView::GiveUp(const Navigation& navigation) {
  if (!navigation.isByPage) return;
  if (std::shared_ptr<Page> page = GetPage()) page->Stay(navigation.load.url);
}

// The module takes whoever speaks for the next page from the moment at which that is being loaded.
bool WebView::IsBeingReplaced() const {
  std::lock_guard guard(mMutex);
  return mClosed || (mLoading && mLoading->replacesPage);
}

Text WebView::GetUrl() {
  std::lock_guard guard(mMutex);
  return mShown.url;
}

Text WebView::GetCurrentUrl() {
  std::lock_guard guard(mMutex);
  return mPending ? mPending->load.url : mLoading ? mLoading->load.url : mShown.url;
}

void WebView::Navigate(const TolvaNavigateParam& param) {
  OnceMade([this, param] {
    Start({.load = {.url = param.url,
                    .headers = param.headers,
                    .iframeDomains = param.iframeDomains,
                    .isAllowList = param.isAllowList},
           .replacesPage = true});
  });
}

int32_t WebView::LoadLocalApp(const TolvaLocalLoadParam& param) {
  if (mClosed) return 0;
  OnceMade([this, param] {
    if (mClosed) return;
    Start({.load = {.url = LocalPageUrl(param),
                    .localFolder = param.resourcePath,
                    .iframeDomains = param.iframeDomains,
                    .isAllowList = param.isAllowList},
           .replacesPage = true});
  });
  return 1;
}

void WebView::Reload() {
  OnceMade([this] { LoadAgain(false); });
}

void WebView::LoadAgain(bool isByPage) {
  Navigation navigation{.isByPage = isByPage};
  {
    std::lock_guard guard(mMutex);
    navigation.load = mShown;
  }
  if (navigation.load.url.IsEmpty() || mClosed) return GiveUp(navigation);
  navigation.load.documentScript = {};
  Load(std::move(navigation));
}

void WebView::ContinuePendingNavigation(const Text& requestId, const Text& url, bool allow) {
  OnceMade([this, requestId, url, allow] {
    std::optional<Navigation> decided;
    {
      std::lock_guard guard(mMutex);
      if (!mPending || mPending->requestId != requestId) return;  // another navigation has taken its place
      decided.swap(mPending);
    }
    if (!allow) return GiveUp(*decided);
    if (const Text allowed = AsAnEngineWrites(url); !url.IsEmpty() && allowed != decided->load.url) {
      GiveUp(*decided);  // the page is led elsewhere than it wanted
      decided->load.url = allowed;
      decided->isByPage = false;
    }
    Load(std::move(*decided));
  });
}

// --- the page

void WebView::ExecuteScript(const Text& script) {
  if (mClosed) return;
  if (std::shared_ptr<Page> page = GetPage()) return page->Run(script);
  Post([this, script] {
    if (std::shared_ptr<Page> page = GetPage()) page->Run(script);
  });
}

void WebView::PostBridgeMessage(const WebViewBridgeMessage& message) {
  OnceMade([this, message] {
    if (std::shared_ptr<Page> page = GetPage()) page->Receive(message);
  });
}

void WebView::SetCookie(const Text& name, const Text& value, const Text& domain, const Text& path, bool httpOnly,
                        bool strictSameSite) {
  OnceMade([this, cookie = PageCookie{name, value, domain, path, httpOnly, strictSameSite}] {
    if (std::shared_ptr<Page> page = GetPage()) page->SetCookie(cookie);
  });
}

void WebView::DeleteCookie(const Text& name, const Text& domain, const Text& path) {
  OnceMade([this, cookie = PageCookie{.name = name, .domain = domain, .path = path}] {
    if (std::shared_ptr<Page> page = GetPage()) page->DeleteCookie(cookie);
  });
}

void WebView::BringToFront(int32_t width, int32_t height) {
  OnceMade([this, width, height] {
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
  OnceMade([this, index = param.index, app = found->second] {
    if (mClosed) return;
    const bool success = app.errorCode == 0;
    if (success) SetHybridApp(index, app);
    const TolvaHybridOpenResult result{index, app.appId, success, app.loadKind, app.errorCode};
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnOpenHybridApp(ForModule(), result); });
    if (success && !app.url.IsEmpty()) Load({.load = {.url = AsAnEngineWrites(app.url)}, .replacesPage = true});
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
  Post([this, visible] {
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewVisibilityChange(ForModule(), visible); });
  });
}

void WebView::Recycle() {
  Post([this] { Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebviewRecycled(ForModule()); }); });
}

void WebView::Restore() {
  Post([this] {
    bool handled = false;
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewRestoreStart(ForModule(), handled); }, &handled);
    if (!handled && !IsBeingReplaced()) LoadAgain(false);
  });
}

void WebView::SendEvent(int32_t eventId) {
  Post([this, eventId] {
    bool handled = false;
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWebViewEvent(ForModule(), eventId, nullptr, handled); }, &handled);
  });
}

void WebView::Paint(const void* pixels, TolvaViewSize size) {
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnOsrPaint(ForModule(), pixels, size, handled); }, &handled);
}

void WebView::OnMessage(const Text& message) {
  if (IsBeingReplaced()) return;
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnRecvWebMessage(ForModule(), message, handled); }, &handled);
}

void WebView::OnNavigate(const Text& url, bool isRedirect) {
  const auto latestLoad = [this] {
    std::lock_guard guard(mMutex);
    return mLoading ? mLoading->number : 0;
  };
  Post([this, url, isRedirect, from = GetUrl(), latestLoad, redirected = latestLoad()] {
    Navigation navigation{.load = {.url = url}, .isByPage = true};
    {
      std::lock_guard guard(mMutex);
      const PageLoad& origin = isRedirect && mLoading ? mLoading->load : mShown;
      navigation.replacesPage = isRedirect && mLoading && mLoading->replacesPage;
      navigation.load.iframeDomains = origin.iframeDomains;
      navigation.load.isAllowList = origin.isAllowList;
    }
    const bool isLate = isRedirect ? latestLoad() != redirected : IsBeingReplaced() || GetUrl() != from;
    if (isLate) return GiveUp(navigation);
    Start(std::move(navigation));
  });
}

void WebView::OnReload() {
  Post([this] { IsBeingReplaced() ? GiveUp({.load = {.url = GetUrl()}, .isByPage = true}) : LoadAgain(true); });
}

void WebView::OnRename(const Text& url) {
  UrlParser parser, shown;
  std::lock_guard guard(mMutex);
  const bool isOfSite = parser.SetUrl(url) && shown.SetUrl(mShown.url) && parser.GetScheme() == shown.GetScheme() &&
                        parser.GetHostAndPort() == shown.GetHostAndPort();
  if (isOfSite) mShown.url = url;
}

bool WebView::OnIframe(const Text& url) {
  if (IsBeingReplaced()) return false;
  int32_t state = kNavigateAllow;
  Text requestId;
  bool handled = false;
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnIframeNavigateStart(ForModule(), url, state, requestId, handled); },
       &handled);
  return state == kNavigateAllow;
}

TolvaWindowOpenResult WebView::OnWindowOpen(const TolvaWindowOpenRequest& request) {
  TolvaWindowOpenResult result;
  if (!IsBeingReplaced())
    Tell([&](ITolvaWebViewInstSink* sink) { sink->OnWindowOpenRequested(ForModule(), request, result); }, &result.handled);
  return result;
}

void WebView::OnCommit(const Text& url) {
  {
    std::lock_guard guard(mMutex);
    if (!mLoading) return;
    mShown = std::move(mLoading->load);
    if (!url.IsEmpty()) mShown.url = url;
    mLoading.reset();
  }
  UnsubscribeWebView(mId);
}

void WebView::OnDocumentGone() {
  std::lock_guard guard(mMutex);
  mShown = {};
}

void WebView::OnFinish(const Text& url, int32_t errorCode, int32_t httpStatus) {
  bool isOfLoad;
  {
    std::lock_guard guard(mMutex);
    isOfLoad = mLoading && mLoading->load.url == url;
    if (isOfLoad && errorCode != 0) mLoading.reset();
  }
  if (isOfLoad && errorCode == 0) OnCommit();
  Tell([&](ITolvaWebViewInstSink* sink) { sink->OnNavigateFinish(ForModule(), url, errorCode, httpStatus); });
}

namespace {

class WebViewService final : public ITolvaWebViewService, public ITolvaWebViewServiceEx, public ITolvaWebViewPrivService {
 public:
  ITolvaWebView* GetTolvaWebViewById(const Text& webviewId) override {
    const WebView* view = WebView::Find(webviewId);
    return view ? view->ForModule() : nullptr;
  }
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
    AnswerOnMainThread([callback] {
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
    AnswerOnMainThread([callback, name = request.fileName] {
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
