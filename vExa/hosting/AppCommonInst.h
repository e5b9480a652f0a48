// The app instance: what one web view shows, an app or the launcher, and how it got there.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
#include "vExa/hosting/AppPage.h"
#include "vExa/hosting/AppSinkPtr.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/webservice/VexaContext.h"

namespace quol_apps {

enum class RequestType : uint32_t;

// Why a refresh was asked for; it decides what happens once the app context has arrived.
enum RefreshType : int32_t {
  kRefreshReload = 0,   // load the current page again
  kRefreshHome = 1,     // load the app's home page
  kRefreshContext = 2,  // take the context only
};

// The facade owns the instances, one per web view. An instance may be closed during any call to the host, so whoever works
// with one holds a shared pointer; a closed instance has no web view and no sink, and its operations do nothing.
//
// Three things are known of a web view: whose document is there (mShown), what was opened here and has no document yet
// (mOpenings), and which of these loads just now (mLoad). The rest follows from addresses:
// - A load is that of the latest opening whose page is at its address. Any other is a redirect of the load that is under
//   way, or else the shown page's own.
// - The page that loads is the shown one once the web view stands where it has led.
// - An app that the web view opens by itself (a hybrid app) has no address before it loads: the first one is its home.
class AppCommonInst {
 public:
  AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink);
  AppCommonInst(const AppCommonInst&) = delete;

  using PagePtr = std::shared_ptr<AppPage>;

  // Who the page in the web view is; never null. Every right, header and guard follows from this alone.
  std::shared_ptr<const AppPage> ShownPage() const { return mShown; }
  // The page that is just telling something, at `url`. Nobody's when it has given way meanwhile.
  PagePtr SpeakingPage(Text& url);
  // The next page's document may be there long before it says anything or all of it has come.
  void NoticeNextPage();
  // The shown page, and those that the web view was told to show.
  std::vector<std::shared_ptr<const AppPage>> Pages() const;
  // What the client asks about: the page that it is just being told of; else the latest one that the web view was told to
  // show, and before the first one its open.
  std::shared_ptr<const AppPage> OpenedPage() const;
  // Nothing is shown, and nothing is there to be loaded. An open may still wait for its context.
  bool IsEmpty() const;
  // An app's page is shown or may come yet.
  bool HasApp() const;
  // The app's page is shown, and no other app's has been handed to the web view.
  bool Stays(const Text& appId) const;
  // And it is there for this user: no page for errors instead, the engine's or the marketplace's, and none that was closed.
  bool Shows(const Text& appId) const;
  const VexaContext& Context() const { return mShown->Context(); }
  bool IsLauncherApp() const { return ShownPage()->IsLauncherApp(); }

  // What the web view is there for: the app that it shows, and before its first page the one that is opened. No rights.
  Text AppId() const { return Occupant()->AppId(); }
  VExaRunningEnv RunningEnv() const { return Occupant()->RunningEnv(); }
  const OpenAppParam& OpenParam() const { return Occupant()->Open().param; }
  const OpenLauncherParam& LauncherParam() const { return Occupant()->Open().launcherParam; }
  const OpenPurposeInfo& FirstOpen() const { return Occupant()->Open().firstOpen; }
  void SetRunningEnv(VExaRunningEnv env);
  // How the app was opened, if it is the one that is shown or the latest one that was asked for: an app that has yet to be
  // installed has no page. Null for any other.
  const AppOpen* FindOpenOf(const Text& appId) const;

  const Text& WebviewId() const { return mWebviewId; }
  HostPtr<ITolvaWebView> Webview() const { return mWebview; }
  AppSinkPtr Sink() const { return mSink; }
  void SetSink(IVexaSink* sink) { mSink = sink; }
  // The page that asked for the install or authorisation which was opened here.
  void SetRequester(const PageRef& page) { (mOpenings.empty() ? mShown : mOpenings.back()->page)->SetRequester(page); }
  // The instance as the target of an event, with the URL that its page has now.
  VexaAppInstanceInfo Target() const;

  // True: the open was taken, and its result comes to the sink unless another app is opened here first. With a refresh type
  // it finishes that refresh.
  bool OpenApp(OpenAppParam param, std::optional<int32_t> refreshType = {});
  // Asks for the context of an app that was opened here, with other parameters than it was opened with.
  bool RequestContext(const OpenAppParam& param, std::optional<int32_t> refreshType);
  bool OpenAppByContext(const OpenAppParam& param, const VexaContext& context);
  bool OpenLauncher(const OpenLauncherParam& param);
  void NotifyLauncherOpenResult(int32_t success, int32_t localLoadFailed);

  // Answers to the opens here. One of another app that was opened since is of no use any more.
  void OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context);
  void OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context);
  void OnOpenHybridApp(const TolvaHybridOpenResult& opened);
  // Meanwhile the client's questions are about that page, on this thread and on any that is told of none.
  template <class... Parameters, class... Arguments>
  void TellSink(std::shared_ptr<const AppPage> page, void (IVexaSink::*method)(const Text&, Parameters...),
                Arguments&&... arguments) const {
    const auto told = mTold.emplace(mTold.end(), std::this_thread::get_id(), std::move(page));
    Sink().Call(method, mWebviewId, std::forward<Arguments>(arguments)...);
    mTold.erase(told);
  }
  bool Awaits(const Text& requestId) const { return FindAsked(requestId) != nullptr; }
  // No answer will come, to this request or, without one, to any.
  void EndAsked(const Text& requestId = {});
  void ForgetUser();  // the pages may stay for the next one

  // What the web view reports of a navigation.
  struct Navigation {
    PagePtr page;         // whose it is
    Text from;            // the address that leads there
    bool isNext = false;  // in place of the shown page; else that page's own
  };
  Navigation NavigationTo(const Text& url);  // may find that the page that loads has come, and makes it the shown one
  void OnNavigationRefused(const Text& url);
  PagePtr OnLoadBegins(const Text& url, bool hasHeaders = false);  // whose it is
  PagePtr BeginNextDocument();                                     // and the document
  void OnLoadEnds(const Text& url, bool hasFailed);

  // The launcher's pages load with fresh headers. True: this navigation is dropped, and one to `newUrl` takes its place.
  bool ReplaceLauncherNavigation(const Text& url, const Text& newUrl);
  void LoadLauncherUrl(const Text& url);  // unless the launcher has given way meanwhile
  void ForgetLauncherHeaders() { SetLauncherHeaders({}); }
  // The headers of the app and the user stay at the app's own address.
  std::map<Text, Text> ComposeHttpRequestHeaderMap(const PagePtr& page, const Text& url) const;
  void TriggerOpenLinkEvent(const Text& url, const Text& type);
  void Log403ErrorToDevToolsConsole(const Text& url);

  // The client asks for what it has opened last, though nothing may have come of that.
  bool RefreshApp(int32_t type, const Text& openParamJson = {});
  // The user reloads what he sees, or the web view restores it. The client's own page is the engine's to load.
  bool ReloadApp(int32_t type);

  // The app stays in its web view, and its page is loaded again when that is restored: what waits for it goes on waiting.
  void OnRecycled();
  void OnReportedClosed(const Text& appId);  // by the client, which may keep the web view
  // The app has left the web view.
  void Close();
  // The web view is gone, or the facade has let go of the instance.
  void Detach();

 private:
  enum class LoadedBy {
    Module,  // which tells the web view to
    Client,  // by itself, perhaps with a query of its own: a prepared app, or one that has failed and is loaded again
  };
  // It waits for its context, or the launcher's for headers; then its page is somebody's to load. One that is neither has
  // failed, and may be tried again.
  struct Opening {
    PagePtr page;                        // without a context until that has come
    std::optional<int32_t> refreshType;  // the RefreshType when it finishes a refresh
    Text requestId;                      // of the answer that it waits for
    Text url;                            // where its page is, once that is known
    LoadedBy loadedBy = LoadedBy::Module;
    bool IsAsked() const { return !requestId.IsEmpty(); }
    bool IsWithWebView() const { return !IsAsked() && !url.IsEmpty() && loadedBy == LoadedBy::Module; }
  };
  using OpeningPtr = std::shared_ptr<Opening>;

  // Whatever calls out may find its opening gone afterwards: a later one ends it.
  bool IsListed(const OpeningPtr& opening) const { return std::ranges::count(mOpenings, opening) > 0; }
  std::vector<PagePtr> AllPages() const;  // the shown one, the one that loads, and each opening's
  template <class Condition>
  OpeningPtr FindLatest(Condition&& isIt) const {  // or null
    const auto found = std::find_if(mOpenings.rbegin(), mOpenings.rend(), isIt);
    return found == mOpenings.rend() ? nullptr : *found;
  }
  OpeningPtr FindAsked(const Text& requestId) const;
  OpeningPtr FindAt(const Text& url) const;
  OpeningPtr FindOf(const PagePtr& page) const;
  bool HasArrived(const Text& url) const;  // the page that loads, the web view's address says
  // The shown page, and before the first one what was opened last.
  const PagePtr& Occupant() const { return mShown->IsNobodys() && !mOpenings.empty() ? mOpenings.back()->page : mShown; }
  AppOpen ComposeOpen(OpenAppParam param) const;
  OpeningPtr Add(PagePtr page, std::optional<int32_t> refreshType = {});
  // Enters the open while `start` begins it, because its answer may come first. One that is not taken changes nothing.
  bool Begin(AppOpen open, std::optional<int32_t> refreshType, const std::function<bool(const OpeningPtr&)>& start);
  bool Ask(const OpeningPtr& opening, RequestType type, const std::function<bool(const Text& requestId)>& send);
  std::vector<OpeningPtr> OlderThan(const OpeningPtr& opening) const;
  void EndOlder(const OpeningPtr& opening);  // those that are useless once this one has its page
  void End(const OpeningPtr& opening);       // no page came of it

  // Apps.
  bool StartOpen(const OpeningPtr& opening);
  bool OpenHybridApp(const OpeningPtr& opening, AppOpen open);
  void TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode);
  void ReportOpen(const AppOpen& open, const VexaContext& context);
  PagePtr PageToReload(bool isRetry) const;
  bool Refresh(AppOpen open, int32_t type, const Text& openParamJson);

  // The launcher.
  bool AskForLocalLauncher(const OpeningPtr& opening);
  bool OpenLauncherRemote(const OpeningPtr& opening);
  bool SendUserActionToLauncher(const OpeningPtr& opening);
  void OnGetVexaResourceLauncherContext(const OpeningPtr& opening, const VexaContext& context);
  // Asks for the headers with which the launcher's page may load `url`. True: they follow, and it loads then. False: they
  // are here, or there are none to be had.
  bool GetVexaLauncherHeaderForUrlNavigate(const OpeningPtr& opening, const Text& url);
  void SetLauncherHeaders(const std::map<Text, Text>& headers, std::optional<VExaRunningEnv> env = {});
  void NotifyLauncherOpenResult(const AppOpen& open, int32_t success, int32_t localLoadFailed);
  bool RefreshLauncher(AppOpen open, int32_t type);

  // Pages.
  bool HandOver(const OpeningPtr& opening, const Text& url);  // to the web view; false: a later open has taken its place
  bool LoadAppPage(const OpeningPtr& opening, Text targetRemoteUrl = {});  // false: the web view does not load it
  void ReloadPage(const OpeningPtr& opening);
  void TakeWithoutLoading(const OpeningPtr& opening);  // the client shows the app already, or loads it by itself
  void RenewShownPage(const PagePtr& newer);           // with what a newer open of its app has brought
  void Show(const PagePtr& page);
  void EndLoad();  // no page came of it
  void CloseHybridApp();
  void ApplyAllowWindowOpen(bool isAllowed);
  TolvaLocalLoadParam ComposeLocalLoadParam(const AppPage& page) const;
  TolvaNavigateParam ComposeRemoteUrlNavigateParam(const PagePtr& page, Text url) const;

  HostPtr<ITolvaWebView> mWebview;
  const Text mWebviewId;
  SinkSlot<IVexaSink> mSink;
  PagePtr mShown = std::make_shared<AppPage>();
  std::vector<OpeningPtr> mOpenings;  // in the order in which they were asked for
  struct {
    PagePtr page;  // null: nothing loads in place of the shown page
    Text url;      // where the load has got to
    Text from;     // what the web view showed when it began
  } mLoad;
  // Of whom the client is being told, and on which thread.
  mutable std::list<std::pair<std::thread::id, std::shared_ptr<const AppPage>>> mTold;
  int32_t mLaunchMode = kLaunchModeUnknown;  // of the latest context that counted
  bool mAllowsWindows = false;               // what the web view has been told
};

}  // namespace quol_apps
