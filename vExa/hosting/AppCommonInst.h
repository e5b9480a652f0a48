// The app instance: what one web view shows, an app or the launcher, and how it got there.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <thread>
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
// An app comes in steps, the stages of its Opening. Until its own document is there, the former page stays who it was, and
// for good when none comes.
class AppCommonInst {
 private:
  struct Opening;
  using OpeningPtr = std::shared_ptr<Opening>;

 public:
  AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink);
  AppCommonInst(const AppCommonInst&) = delete;

  using PagePtr = std::shared_ptr<AppPage>;

  // Who the page in the web view is; never null. Every right, header and guard follows from this alone.
  std::shared_ptr<const AppPage> ShownPage() const { return mShown; }
  // The page that is just telling something, at `url`: the first word of the next page makes it the shown one. Nobody's when
  // the page that spoke has been replaced since `arrival`, the LatestArrival before the web view was asked anything.
  PagePtr SpeakingPage(uint64_t arrival, Text& url);
  // The next page's document may be there long before it says anything or all of it has come.
  void NoticeNextPage();
  static uint64_t LatestArrival();  // counts the pages that were shown, in all web views
  // The shown page, and those that the web view was told to show.
  std::vector<std::shared_ptr<const AppPage>> Pages() const;
  // What the client asks about: the page that it is just being told of; else the latest one that the web view was told to
  // show, and before the first one its open.
  std::shared_ptr<const AppPage> OpenedPage();
  // Nothing is shown, and nothing is there to be loaded. An open may still wait for its context.
  bool IsEmpty();
  // An app's page is shown or may come yet: it loads, the host is to load it, or the user loads again what has failed.
  bool HasApp() const;
  // The app's page is shown, and no other app's has been handed to the web view.
  bool Stays(const Text& appId) const;
  // And it is there for this user: no page for errors instead, the engine's or the marketplace's, and none that was closed.
  bool Shows(const Text& appId) const;
  const VexaContext& Context() const { return mShown->Context(); }
  bool IsLauncherApp() const { return ShownPage()->IsLauncherApp(); }

  // What the web view is there for: the app that it shows, and before its first page the one that is opened. No rights.
  Text AppId() const { return Occupant().AppId(); }
  VExaRunningEnv RunningEnv() const { return Occupant().RunningEnv(); }
  const OpenAppParam& OpenParam() const { return Occupant().Open().param; }
  const OpenLauncherParam& LauncherParam() const { return Occupant().Open().launcherParam; }
  const OpenPurposeInfo& FirstOpen() const { return Occupant().Open().firstOpen; }
  void SetRunningEnv(VExaRunningEnv env);
  // How the app was opened, if it is the one that is shown or the latest one that was asked for: an app that has yet to be
  // installed has no page. Null for any other.
  const AppOpen* FindOpenOf(const Text& appId) const;

  const Text& WebviewId() const { return mWebviewId; }
  HostPtr<ITolvaWebView> Webview() const { return mWebview; }
  AppSinkPtr Sink() const { return mSink; }
  void SetSink(IVexaSink* sink) { mSink = sink; }
  // The page that asked for the install or authorisation which was opened here.
  void SetRequester(const PageRef& page);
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
  // Meanwhile the client's questions are about that page.
  template <class... Parameters, class... Arguments>
  void TellSink(std::shared_ptr<const AppPage> page, void (IVexaSink::*method)(const Text&, Parameters...),
                Arguments&&... arguments) const {
    const auto told = mTold.emplace_back(std::this_thread::get_id(), std::move(page));
    Sink().Call(method, mWebviewId, std::forward<Arguments>(arguments)...);
    std::erase(mTold, told);
  }
  bool Awaits(const Text& requestId) const { return FindAsked(requestId) != nullptr; }
  // No answer will come, to this request or, without one, to any.
  void EndAsked(const Text& requestId = {});
  void ForgetUser();  // the pages may stay for the next one

  // What the web view reports of a navigation. One that was asked for here is known by its address. Any other is the shown
  // page's own, or, while the next page loads, a redirect of that load: the former document goes nowhere any more.
  struct Navigation {
    PagePtr page;
    Text redirectedFrom;  // empty when it is none
    OpeningPtr load;      // null for the shown page's own
  };
  Navigation NavigationTo(const Text& url);  // may find that the page that loads has come, and makes it the shown one
  void OnNavigationRefused(const Text& url);
  void OnNavigationMoved(const Text& url, const Text& newUrl);
  PagePtr OnLoadBegins(const Text& url, const std::map<Text, Text>& headers = {});  // whose it is
  PagePtr BeginNextDocument();  // whose it is; begins its load when nothing has told of that yet
  void OnLoadEnds(const Text& url, bool hasFailed);

  // The launcher's pages load with fresh headers. True: this navigation is dropped, and one to `newUrl` takes its place.
  bool ReplaceLauncherNavigation(const Text& url, const Text& newUrl);
  void LoadLauncherUrl(const Text& url);  // unless the launcher has given way meanwhile
  void ForgetLauncherHeaders() { SetLauncherHeaders({}); }
  // The headers of the app and the user stay at the app's own address. Only the signed context also goes to its fronts.
  std::map<Text, Text> ComposeHttpRequestHeaderMap(const PagePtr& page, const Text& url) const;
  void TriggerOpenLinkEvent(const Text& url, const Text& type);
  void Log403ErrorToDevToolsConsole(const Text& url);

  bool RefreshApp(int32_t type, const Text& openParamJson = {});
  // What the user reloads, or the web view restores. The client's own page is the engine's to load.
  bool ReloadApp(int32_t type);

  // The app stays in its web view, and its page is loaded again when that is restored: what waits for it goes on waiting.
  void OnRecycled();
  void OnReportedClosed(const Text& appId);  // by the client, which may keep the web view
  // The app has left the web view.
  void Close();
  // The web view is gone, or the facade has let go of the instance.
  void Detach();

 private:
  // How far an open has come.
  enum class Stage {
    Asked,       // for its context, or a page of the launcher for fresh headers
    LeftToHost,  // its page is known, and loading it is left to somebody else
    HandedOver,  // the web view was told to load it
    PassedOver,  // but goes nowhere: another sink of the client may have refused it. A slow web view may still come to it
    Loading,     // it does, and the former document is still there
    Over,        // no page came of it. Only the latest open stays on the list like that, and what MayLoadAgain
  };
  struct Opening {
    PagePtr page;  // without a context until that has come
    Stage stage = Stage::Asked;
    Text requestId;                      // of the answer that it waits for
    std::optional<int32_t> refreshType;  // the RefreshType when it finishes a refresh
    Text url;                            // where its page is, once that is known
    std::map<Text, Text> headers;        // that go with it
    Text redirectedTo;
    Text startedFrom;            // what the web view showed when it was told of this, and then when it began to load it
    bool isLedByOthers = false;  // what looks like its server's redirect may be another's doing: it makes no front
    bool isOvertaken = false;    // a later one has reached the web view
    bool isDue = false;          // the web view has had time to begin it
    Text& LatestUrl() { return redirectedTo.IsEmpty() ? url : redirectedTo; }
  };

  // Whatever calls out may find its opening gone afterwards: an older one ends when a later one has its page.
  bool IsListed(const OpeningPtr& opening) const { return std::ranges::count(mOpenings, opening) > 0; }
  std::vector<PagePtr> AllPages() const;  // the shown one, and each opening's
  template <class Condition>
  OpeningPtr FindOpening(Condition&& isIt) const {  // the first one, or null
    const auto found = std::ranges::find_if(mOpenings, isIt);
    return found == mOpenings.end() ? nullptr : *found;
  }
  OpeningPtr FindAsked(const Text& requestId) const;
  static bool Loads(const Opening& opening, const Text& url);
  OpeningPtr FindLoad(const Text& url) const;
  OpeningPtr FindUntold(const Text& url) const;
  OpeningPtr FindLedElsewhere(const Text& url, const std::map<Text, Text>& headers) const;
  OpeningPtr FindLoading() const;
  // Where no page is shown, the engine's page for errors offers to load again what has failed.
  bool MayLoadAgain(const Opening& failed) const { return HasNoPage() && !failed.url.IsEmpty(); }
  bool HasNoPage() const { return mShown->IsNobodys() || mShowsEngineError; }
  // Its document is there, `url` says, though not all of it may be. The page can have changed its address since.
  static bool HasArrived(Opening& loading, const Text& url);
  // Who speaks at `url` is the next page, not the shown one.
  bool IsNextAt(const Opening& next, const Text& url) const;
  // The load moves on to `url`. Where the app's own server has led there, that host is a front of the app.
  void NoticeFront(Opening& load, const Text& url, const std::map<Text, Text>& headers);
  void OnTakenUp(OpeningPtr load);  // by the web view, which loads it now
  // The web view tells where the page is that it has opened by itself. Its first word counts.
  static void Locate(Opening& opening, const Text& url);
  // The shown page, and before the first one what was opened last.
  const AppPage& Occupant() const { return HasNoPage() && !mOpenings.empty() ? *mOpenings.back()->page : *mShown; }
  bool IsOpening() const;  // the latest open is still on its way
  // Where a refresh of the shown page stands: the host is still to load what it has prepared in place of that page.
  auto BeforePrepared() const { return std::ranges::find(mOpenings, Stage::LeftToHost, &Opening::stage); }
  bool HasPrepared() const { return BeforePrepared() != mOpenings.end(); }
  // Where a load stands that begins now: those that were handed over here are still to begin.
  auto BeforeHandedOver() const { return std::ranges::find(mOpenings, Stage::HandedOver, &Opening::stage); }
  AppOpen ComposeOpen(OpenAppParam param) const;
  // Enters the open while `start` begins it, because its answer may come first. One that is not taken changes nothing.
  bool Begin(AppOpen open, std::optional<int32_t> refreshType, const std::function<bool(const OpeningPtr&)>& start);
  bool Ask(const OpeningPtr& opening, RequestType type, const std::function<bool(const Text& requestId)>& send);
  void EndOlder(const OpeningPtr& opening);  // those that this one has made useless
  void End(const OpeningPtr& opening);       // no page came of it

  bool StartOpen(const OpeningPtr& opening);
  bool OpenHybridApp(const OpeningPtr& opening, AppOpen open);
  void TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode);
  void ReportOpen(const AppOpen& open, const VexaContext& context);

  bool AskForLocalLauncher(const OpeningPtr& opening);
  bool OpenLauncherRemote(const OpeningPtr& opening);
  bool SendUserActionToLauncher(const OpeningPtr& opening);
  void OnGetVexaResourceLauncherContext(const OpeningPtr& opening, const VexaContext& context);
  // Asks for the headers with which the launcher's page may load `url`. True: they follow, and it loads then. False: they
  // are here, or there are none to be had.
  bool AskForLauncherHeaders(const OpeningPtr& opening, const Text& url);
  void SetLauncherHeaders(const std::map<Text, Text>& headers, std::optional<VExaRunningEnv> env = {});
  OpeningPtr NavigateShownPage();
  void NotifyLauncherOpenResult(const AppOpen& open, int32_t success, int32_t localLoadFailed);
  bool RefreshLauncher(AppOpen open, int32_t type);

  bool HandOver(const OpeningPtr& opening, const Text& url);               // false: a later open has taken its place
  bool LoadAppPage(const OpeningPtr& opening, Text targetRemoteUrl = {});  // false: the web view does not load it
  void ExpectLoad(const OpeningPtr& opening);
  void NoticeRefusedLoads();
  void ReloadPage(const OpeningPtr& opening);
  enum class Use { Load, Take, Nothing };  // of the page that the marketplace's answer brings
  Use UseOf(const Opening& opening) const;
  void RenewLoadsOf(const Opening& refresh);
  void TakeWithoutLoading(const OpeningPtr& opening);
  bool IsOtherForm(const AppPage& page) const;  // than the shown page
  void TakeContext(const PagePtr& page);
  void Show(const OpeningPtr& opening);
  void CloseHybridApp();
  void ApplyAllowWindowOpen(bool isAllowed);
  static bool IsWithWebView(const Opening& opening) {
    return opening.stage == Stage::HandedOver || opening.stage == Stage::Loading;
  }
  TolvaLocalLoadParam ComposeLocalLoadParam(const AppPage& page) const;
  TolvaNavigateParam ComposeRemoteUrlNavigateParam(const PagePtr& page, Text url) const;

  HostPtr<ITolvaWebView> mWebview;
  const Text mWebviewId;
  SinkSlot<IVexaSink> mSink;
  // In the order in which they were asked for, what is for the shown page first; and once the web view has been told, in the
  // order in which it loads them. So a load that begins ends those before it.
  std::vector<OpeningPtr> mOpenings;
  PagePtr mShown = std::make_shared<AppPage>();
  // The engine shows its own page for errors in place of the shown document. The user may go back to that.
  bool mShowsEngineError = false;
  mutable std::vector<std::pair<std::thread::id, std::shared_ptr<const AppPage>>> mTold;  // of whom the client is being told
  uint64_t mArrival = 0;                                                                  // of the shown page's document
  std::set<std::pair<Text, Text>> mFronts;   // apps, and the hosts to which their own servers have sent them on
  int32_t mLaunchMode = kLaunchModeUnknown;  // of the latest context that counted
  bool mAllowsWindows = false;               // what the web view has been told
};

}  // namespace quol_apps
