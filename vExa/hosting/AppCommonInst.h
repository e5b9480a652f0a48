// The app instance: what one web view shows, an app or the launcher, and how it got there.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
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

// Why a refresh was asked for; it decides what happens once the app context has arrived.
enum RefreshType : int32_t {
  kRefreshReload = 0,   // load the current page again
  kRefreshHome = 1,     // load the app's home page
  kRefreshContext = 2,  // take the context only
};

// The facade owns the instances, one per web view. An instance may be closed during any call to the host, so whoever works
// with one holds a shared pointer; a closed instance has no web view and no sink, and its operations do nothing.
//
// An app comes in three steps: it is opened (mOpen); its context makes it a page, which is handed to the web view (mComing);
// the web view begins to load that page (mShown). Until the last step the former page stays who it was.
class AppCommonInst {
 public:
  AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink);
  AppCommonInst(const AppCommonInst&) = delete;

  using PagePtr = std::shared_ptr<AppPage>;

  // Who the page in the web view is; never null. Every right, header and guard follows from this alone.
  std::shared_ptr<const AppPage> ShownPage() const { return mShown; }
  // Whose navigation this is: that of the page that was handed to the web view with this URL, else the shown page's.
  PagePtr PageOfNavigation(const Text& url) const;
  // The app's page is shown, and no other app's has been handed to the web view.
  bool Stays(const Text& appId) const;
  // The web view shows something that no app was loaded as.
  bool ShowsForeignPage() const;
  const VexaContext& Context() const { return mShown->Context(); }
  bool IsLauncherApp() const { return ShownPage()->IsLauncherApp(); }

  // What the web view is there for: the app that it shows, and before its first page the one that is opened. No rights.
  Text AppId() const { return OpenParam().appId; }
  VExaRunningEnv RunningEnv() const { return OpenParam().runningEnv; }
  const OpenAppParam& OpenParam() const { return Occupant().param; }
  const OpenLauncherParam& LauncherParam() const { return Occupant().launcherParam; }
  const OpenPurposeInfo& FirstOpen() const { return Occupant().firstOpen; }
  void SetRunningEnv(VExaRunningEnv env);
  // How the app was opened, if it is the one that is shown or the latest one that was asked for: an app that has yet to be
  // installed has no page. Null for any other.
  const AppOpen* FindOpenOf(const Text& appId) const;

  const Text& WebviewId() const { return mWebviewId; }
  HostPtr<ITolvaWebView> Webview() const { return mWebview; }
  AppSinkPtr Sink() const { return mSink; }
  void SetSink(IVexaSink* sink) { mSink = sink; }
  const Text& RequestingWebviewId() const { return mRequestingWebviewId; }
  void SetRequestingWebviewId(Text webviewId) { mRequestingWebviewId = std::move(webviewId); }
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

  // Pages.
  // The web view begins to load `url`: the one moment at which it comes to show another app.
  void OnLoadBegins(const Text& url);
  // The navigation to `url` will not load, or will load `newUrl`.
  void OnNavigationDropped(const Text& url);
  void OnNavigationMoved(const Text& url, const Text& newUrl);
  // Asks for fresh headers for a navigation of the launcher's `page` to `url`. True: it loads once they arrive. False: they
  // are here already, or there are none to be had.
  bool GetVexaLauncherHeaderForUrlNavigate(const PagePtr& page, const Text& url);
  void LoadLauncherUrl(const Text& url);  // unless the launcher has given way meanwhile
  void ForgetLauncherHeaders();
  void ComposeHttpRequestHeaderMap(const AppPage& page, std::map<Text, Text>& headers) const;
  void TriggerOpenLinkEvent(const Text& url, const Text& type);
  void Log403ErrorToDevToolsConsole(const Text& url);

  bool RefreshApp(int32_t type, const Text& openParamJson = {}, bool reload = false);

  // What the facade hands on once it has found the instance.
  void OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context);
  void OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context);
  void OnOpenHybridApp(const TolvaHybridOpenResult& opened);

  void RemoveRunningAppRecord();
  // The app has left the web view.
  void Close();
  // The web view is gone, or the facade has let go of the instance.
  void Detach();

 private:
  // What an answer is for.
  struct Awaited {
    AppOpen open;
    std::optional<int32_t> refreshType;  // an app's context: the RefreshType when it finishes a refresh
    PagePtr launcherPage;                // the launcher's context: the page that waits for headers; null: its local package
    Text launcherUrl;
    bool isOfShownPage = false;
  };
  // A page that the web view will show once it loads `url`.
  struct Coming {
    Text url;
    PagePtr page;
    bool isHandedOver = true;  // false: loading it is left to the host
  };

  const AppOpen& Occupant() const { return mShown->IsNobodys() ? mOpen : mShown->Open(); }
  bool IsOpening() const;
  AppOpen ComposeOpen(OpenAppParam param) const;
  // Once another app opens, answers that the former one waits for are of no use. An open that is not taken changes nothing.
  bool Supersede(const AppOpen& open, const std::function<bool()>& start);
  bool StartOpen(AppOpen open, std::optional<int32_t> refreshType);
  template <class Send>
  bool SendOpen(const AppOpen& open, std::optional<int32_t> refreshType, Send&& send);
  bool OpenHybridApp(const AppOpen& open);
  void TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode);

  // Opens the launcher from its local package; its context comes to OnGetVexaLauncherContext.
  bool OpenLocalLauncher(const AppOpen& open);
  bool OpenLauncherRemote(const AppOpen& open);
  bool SendUserActionToLauncher(const PagePtr& page);
  void OnGetVexaResourceLauncherContext(const AppOpen& open, const VexaContext& context);
  Text AwaitLauncherContext(Awaited awaited);
  void ForgetLauncherContext(const Text& requestId);
  void NotifyLauncherOpenResult(const AppOpen& open, int32_t success, int32_t localLoadFailed);
  bool RefreshLauncher(AppOpen open, int32_t type);

  bool LoadAppPage(const PagePtr& page, Text targetRemoteUrl = {});  // false: the web view does not load the local package
  void ReloadPage(const PagePtr& page);
  void TakeWithoutLoading(const PagePtr& page);
  void Show(PagePtr page);
  void ApplyAllowWindowOpen(bool isAllowed);
  TolvaLocalLoadParam ComposeLocalLoadParam(const AppPage& page) const;
  TolvaNavigateParam ComposeRemoteUrlNavigateParam(const AppPage& page, Text url) const;

  HostPtr<ITolvaWebView> mWebview;
  const Text mWebviewId;
  SinkSlot<IVexaSink> mSink;
  AppOpen mOpen;                            // the latest one
  std::map<Text, Awaited> mAwaited;         // by request id
  std::map<int32_t, AppOpen> mHybridOpens;  // that the web view has not reported on yet, by lab index
  std::vector<Coming> mComing;              // in the order in which the web view loads them
  PagePtr mShown = std::make_shared<AppPage>();
  int32_t mLaunchMode = kLaunchModeUnknown;  // of the latest context that counted
  bool mAllowsWindows = false;               // what the web view has been told
  Text mRequestingWebviewId;                 // the page that asked for the install or authorisation shown here
};

}  // namespace quol_apps
