// The app instance: what one web view shows, an app or the launcher, and how it got there.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/KorString.h"
#include "platform/WebView.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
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
class AppCommonInst {
 public:
  AppCommonInst(ITolvaWebView* webview, Text webviewId, IVexaSink* sink);
  AppCommonInst(const AppCommonInst&) = delete;

  const Text& AppId() const { return mOpenParam.appId; }
  VExaRunningEnv RunningEnv() const { return mOpenParam.runningEnv; }
  void SetRunningEnv(VExaRunningEnv env) { mOpenParam.runningEnv = env; }
  const Text& WebviewId() const { return mWebviewId; }
  HostPtr<ITolvaWebView> Webview() const { return mWebview; }
  AppSinkPtr Sink() const { return mSink; }
  void SetSink(IVexaSink* sink) { mSink = sink; }
  const OpenAppParam& OpenParam() const { return mOpenParam; }
  const OpenLauncherParam& LauncherParam() const { return mLauncherParam; }
  VexaContext& Context() { return mContext; }
  // How the current app came into this web view; later opens of the same app leave it as it was.
  const OpenPurposeInfo& FirstOpen() const { return mFirstOpen; }
  const Text& RequestingWebviewId() const { return mRequestingWebviewId; }
  void SetRequestingWebviewId(Text webviewId) { mRequestingWebviewId = std::move(webviewId); }
  bool IsLauncherApp() const;
  // The instance as the target of an event, with the URL that its page has now.
  VexaAppInstanceInfo Target() const;

  // True: the open was taken, and its result comes to the sink unless another app is opened here first. With a refresh type
  // it finishes that refresh.
  bool OpenApp(OpenAppParam param, std::optional<int32_t> refreshType = {});
  // Asks for the context of the app that is shown, with other parameters than it was opened with.
  bool RequestContext(const OpenAppParam& param, std::optional<int32_t> refreshType);
  bool OpenAppByContext(const OpenAppParam& param, const VexaContext& context);
  bool OpenLauncher(const OpenLauncherParam& param);
  void NotifyLauncherOpenResult(int32_t success, int32_t localLoadFailed);

  // Pages.
  bool LoadAppPage(Text targetRemoteUrl);  // false when the web view does not load the app's local package
  void ReloadPage();
  // Asks for fresh launcher headers for a navigation to `url`. True: the page loads once they arrive. False: they are here
  // already, or there are none to be had.
  bool GetVexaLauncherHeaderForUrlNavigate(const Text& url);
  void ComposeHttpRequestHeaderMap(std::map<Text, Text>& headers) const;
  // The iframe rule: with the allow-list flag only hosts in the list may load, without it all others.
  void ComposeNavigationDomainList(std::vector<Text>& domains, bool& isAllowList) const;
  std::vector<Text> GetAllowedDomainsForApp() const;
  bool IsSameHostAsApp(const Text& url) const;
  bool IsWindowOpenAllowed() const;
  void ApplyAllowWindowOpen();
  bool IsLabApp18() const;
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
    std::optional<int32_t> refreshType;  // an app's context: the RefreshType when it finishes a refresh
    std::optional<Text> launcherUrl;     // the launcher's context: the URL that waits for headers; none: its local package
  };

  void TakeOpenParam(OpenAppParam param);
  void TakeContext(const VexaContext& context);
  void TakeLauncherContext(VExaRunningEnv env, const VexaContext& context);
  // Once another app opens, answers that the former one waits for are of no use.
  bool Supersede(bool isOtherApp, const std::function<bool()>& open);
  bool StartOpen(std::optional<int32_t> refreshType);
  template <class Send>
  bool SendOpen(std::optional<int32_t> refreshType, Send&& send);
  bool OpenHybridApp();
  // Opens the launcher from its local package; its context comes to OnGetVexaLauncherContext.
  bool OpenLocalLauncher(OpenLauncherParam param);
  bool OpenLauncherRemote(OpenLauncherParam param);
  bool SendUserActionToLauncher(const Text& targetAppId);
  void OnGetVexaResourceLauncherContext(const VexaContext& context);
  Text AwaitLauncherContext(std::optional<Text> url);
  void ForgetLauncherContext(const Text& requestId);
  void TellServiceHelper(VExaRunningEnv env, const VexaContext& context, int32_t formerMode);
  bool RefreshLauncher(int32_t type);
  TolvaLocalLoadParam ComposeLocalLoadParam() const;
  TolvaNavigateParam ComposeRemoteUrlNavigateParam(Text url) const;

  HostPtr<ITolvaWebView> mWebview;
  const Text mWebviewId;
  IVexaSink* mSink;
  OpenAppParam mOpenParam;
  OpenLauncherParam mLauncherParam;
  VexaContext mContext;
  std::map<Text, Awaited> mAwaited;  // by request id
  OpenPurposeInfo mFirstOpen;
  Text mRequestingWebviewId;  // the page that asked for the install or authorisation shown here
  int32_t mLabIndex = -1;
};

}  // namespace quol_apps
