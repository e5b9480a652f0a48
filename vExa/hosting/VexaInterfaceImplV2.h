// The app-host facade: one app instance per web view, and the tables that lead every answer back to the web view that asked.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/KorString.h"
#include "platform/Rect64.h"
#include "platform/VideoTransfer.h"
#include "platform/WebView.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/SinkSlot.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/RenderingRecords.h"
#include "vExa/jssdk/CallRecords.h"

namespace quol_apps {

class IVexaServiceGlobalSink;
class IVexaServiceUISink;
class IVexaWebviewDelegate;
struct VexaImageParas;

// An app that reacts to links of certain domains.
struct HoverLinkAppInfo {
  Text id;
  Text name;
  Text view_post;
  std::vector<Text> internal_hover_patterns;  // regular expressions
  std::vector<Text> hover_domain_list;
};

enum class HoverAppState : int32_t { NotRequested = 0, Requested = 1, Received = 2, Failed = 3 };

// Who waits for an answer, by its request id.
enum class RequestType : uint32_t {
  JsCall = 1,
  UrlCheck = 2,
  AppOpen = 3,
  LauncherOpen = 4,
  BridgeJsCall = 6,  // answered with a bridge message instead of a script
};

// Who waits for an answer to the user's requests, and what is asked for once for each user.
struct FacadeDataOfUser {
  std::map<RequestType, std::unordered_map<Text, Text>> mRequests;  // request id -> web view
  std::unordered_map<Text, Text> mBridgeCallAppIds;                 // request id -> app id
  std::map<IVexaServiceGlobalSink*, std::set<Text>> mGlobalSinks;   // -> its request ids
  std::map<Text, OpenAppParam> mPreOpenParams;                      // by request id
  HoverAppState mHoverAppState = HoverAppState::NotRequested;
  std::vector<HoverLinkAppInfo> mHoverApps;
  bool mLauncherTokenDone = false;
};

class VexaInterfaceImplV2 : public IVexaCommon,
                            public ITolvaWebViewInstSink,
                            public IVexaCommonUISink,
                            private FacadeDataOfUser {
 public:
  // Lives as long as the process: the host may call into it from any thread until the very end.
  static VexaInterfaceImplV2& GetInstance();

  // --- IVexaCommon
  void Init() override;
  bool OpenApp(const Text& webviewId, const OpenAppParam& param, IVexaSink* sink) override;
  bool OpenAppLauncher(const Text& webviewId, const OpenLauncherParam& param, IVexaSink* sink) override;
  bool RefreshApp(const Text& webviewId, int32_t type, const Text& openParamJson) override;
  void UpdateAppSink(const Text& webviewId, IVexaSink* sink) override;
  Text GetLauncherAppId(VExaRunningEnv env) override;
  bool GetAppInLabByIndex(int32_t labIndex, VexaLabAppInfo& app, VExaRunningEnv env) override;
  bool GetAppInLabByAppId(const Text& appId, VexaLabAppInfo& app, VExaRunningEnv env) override;
  bool CanLoadAppInLabFromLocal(int32_t labIndex, VExaRunningEnv env) override;
  bool CanLoadAppFromLocal(const Text& appId, VExaRunningEnv env) override;
  bool PreOpenApp(const OpenAppParam& param, IVexaServiceGlobalSink* sink, Text& requestId) override;
  void RemoveVexaGlobalSink(IVexaServiceGlobalSink* sink) override;
  bool HandleNonAppWebMessage(const Text& webviewId, const Text& message, VExaRunningEnv env) override;
  bool JsSdkCall(const JsSdkCallParam& call, Text& requestId) override;
  bool ExtractVexaMtgParam(const std::map<Text, Text>& params, int32_t linkKind) override;
  void OnGetMyMeetingUserToken(const Text& token, int32_t result, uint32_t tokenRequestNumber) override;
  void OnFileSelected(const Text& jsCallId, const std::vector<SelectedFileInfo>& files) override;
  void GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) override;
  bool IsInternalAppInst(const Text& webviewId) override;
  bool IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv env, const Text& url) override;
  bool CheckUrlByAllowedDomains(const Text& appId, const Text& url) override;
  bool GetHoverLinkAppInfo(const Text& hoverUrl, Text& appId) override;
  void GetLocalResourceAppIds(std::vector<Text>& appIds) override;
  void GetLabAppInstances(std::vector<LabAppInstance>& instances, int32_t labIndex) override;
  Text GetOpenAppPayloadJson(const Text& webviewId) override;
  bool HasAppCommonInst(const Text& webviewId) override;
  void RemoveRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) override;
  void ClearAppCommonInst(const Text& webviewId) override;

  // --- ITolvaWebViewInstSink
  void OnTolvaWebViewInstCreated(ITolvaWebView* webview, bool success) override;
  void OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) override;
  void OnNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                       bool& handled) override;
  void OnIframeNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                             bool& handled) override;
  void OnNavigateFinish(ITolvaWebView* webview, const Text& url, int32_t errorCode, int32_t httpStatus) override;
  void OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) override;
  void OnGetRequestHeaderMap(ITolvaWebView* webview, const Text& url, std::map<Text, Text>& headers, bool& handled) override;
  void OnGetDocumentCreatedRunScript(ITolvaWebView* webview, Text& script, bool& handled) override;
  void OnWindowOpenRequested(ITolvaWebView* webview, const TolvaWindowOpenRequest& request,
                             TolvaWindowOpenResult& result) override;
  void OnWebviewRecycled(ITolvaWebView* webview) override;
  void OnWebViewRestoreStart(ITolvaWebView* webview, bool& handled) override;
  void OnWebViewEvent(ITolvaWebView* webview, int32_t eventId, const void* argument, bool& handled) override;
  void OnOpenHybridApp(ITolvaWebView* webview, const TolvaHybridOpenResult& opened) override;
  void OnOsrPaint(ITolvaWebView* webview, const void* pixels, const TolvaViewSize& size, bool& handled) override;
  void OnWebViewVisibilityChange(ITolvaWebView* webview, bool visible) override;

  // --- IVexaCommonUISink
  void OnJsSdkCallDone(const Text& requestId, const Text& reply) override;
  void OnPostJsEventToApp(const Text& appId, const Text& webviewId, const Text& curUrl, const Text& eventMessage) override;
  void OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) override;
  void OnUrlVerified(const Text& requestId, const Text& appId, const Text& urlFromClient, const Text& urlFromServer,
                     bool verified) override;
  Text GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env) override;
  void OnMarketplaceFlagText(const Text& text) override;
  void OnMarketplaceFlag() override;
  void ForwardToLegacySink(const std::any& arguments) override;
  Text GetThemeMode(VExaRunningEnv env) override;
  void OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) override;
  void OnProductTokenExpired(int32_t type) override;
  void OnChatAppStatusChange(const ChatAppStatus& status) override;
  void OnRefreshApp(const Text& appId, const Text& webviewId) override;
  void OpenFileSelector(const Text& jsCallId, const Text& webviewId) override;

  // --- What the host registers, and where this session ends. Null takes a sink or delegate away.
  void SetLegacyCommonUISink(IVexaCommonUISink* sink) { mLegacyCommonUISink = sink; }
  void SetVexaWebviewDelegate(IVexaWebviewDelegate* delegate) { mVexaWebviewDelegate = delegate; }
  // Forgets who waits for an answer, the hover apps and the launcher token.
  void OnSignOff();

  // --- Web views and their app instances
  std::shared_ptr<AppCommonInst> GetAppCommonInst(const Text& webviewId) const;
  std::vector<std::shared_ptr<AppCommonInst>> GetAppCommonInsts() const;
  AppSinkPtr GetAppSink(const Text& webviewId) const;
  // Whether the app's page in the web view has its app's rights while it stands at `url`. In one of the client's own web
  // views, which the module does not load, it always has.
  bool IsAtOwnAddress(const Text& appId, const Text& webviewId, const Text& url) const;
  // A page of the client's own, whose calls are not checked.
  bool ShowsClientsOwnPage(const Text& webviewId) const;
  // The client's own page may lead to another site, which hears nothing that was for it.
  bool HasClientsPageLeft(const Text& webviewId, const Text& url) const;
  // Whether the app has a page in that environment in any other web view, the client's own included.
  bool HasOtherPage(const Text& appId, VExaRunningEnv env, const Text& webviewId) const;
  bool GetOpenAppParam(const Text& webviewId, OpenAppParam& param) const;
  bool GetOpenLauncherParam(const Text& webviewId, OpenLauncherParam& param) const;
  bool GetAppOpenPurpose(const Text& webviewId, OpenPurposeInfo& info) const;
  bool IsAppOfPurpose24(const Text& webviewId) const;
  void ListAppInstancesOfPurpose24(std::vector<VexaAppInstanceInfo>& instances) const;
  void OpenAppByContext(const Text& webviewId, const OpenAppParam& param, const VexaContext& context, IVexaSink* sink);
  void NotifyOpenAppResult(const Text& webviewId, const OpenAppParam& param, const OpenAppResult& result);
  static OpenAppResult FillOpenAppResult(const VexaContext& context);
  // Wraps the JSON object in `message` and hands it to the page's SDK.
  bool PostJsonMsgToWebview(const Text& webviewId, const Text& message);

  // --- Who waits for which answer. Enter the request before it is sent.
  void RecordReqId(RequestType type, const Text& requestId, const Text& webviewId);
  Text GetWebviewIdByReqId(RequestType type, const Text& requestId, bool erase);
  // The page has left the web view: what was kept for it ends with it, and with an app's last page what was kept for the
  // app.
  void EndPage(const Text& webviewId, const AppPage& page);
  void EndAppWithoutPage(const Text& appId, VExaRunningEnv env);
  // The page goes on in another environment, with what it has configured.
  void MovePage(const Text& webviewId, const Text& appId, VExaRunningEnv from, VExaRunningEnv to);
  // No page comes of the open that waits for this answer.
  void EndOpen(const Text& requestId);
  // Replies to the calls that its page has made so far do not reach the web view any more.
  void ForgetJsCalls(const Text& webviewId);
  // No answer will come.
  void ForgetJsCall(const Text& requestId);
  // An open that the facade will finish: its app context needs no other care.
  bool IsOwnRequest(const Text& requestId) const;
  // The web view that has asked is closed, or opens another app by now.
  bool IsGivenUp(const Text& requestId);

  // --- Lab apps, hover links, the system browser
  int32_t GetAppLabIndexByAppId(const Text& appId, VExaRunningEnv env) const;  // -1: none
  bool FindInternalHoverAppInfo(const Text& hoverUrl, HoverLinkAppInfo& app) const;
  HoverAppState GetHoverAppState() const { return mHoverAppState; }
  void SetHoverApps(std::vector<HoverLinkAppInfo> apps);  // received
  void ForgetHoverApps();
  void SetHoverAppsFailed() { mHoverAppState = HoverAppState::Failed; }
  void SendInternalHoverApps();
  bool IsOldLayersCefWebview(const Text& webviewId) const;
  // False for anything but http and https.
  bool OpenUrlInSystemBrowser(const Text& url, VExaRunningEnv env);

  // --- Installs and authorisations
  bool OnRequestInstallApp(const VexaAuthInfo& info);
  void OnGetVexaAuthInfo(const Text& requestId, VExaRunningEnv env, const VexaAuthInfo& info, bool success);
  // True when the sink of the app that asked has taken the result.
  bool HandleVexaAuthorizeResult(const J2CAPIInfo& call, const AuthResultInfo& info, VExaRunningEnv env);
  static Text ComposeAuthResultJson(const AuthResultInfo& info);

  // --- Rendering contexts: an app drawn into the meeting's picture. "camera" is served here, from an off-screen web view;
  // every other view word by the host. The six page operations return true when `code` is final, false when the host
  // answers the call later.
  Text GetRenderingWebviewId(const Text& appWebviewId) const;
  Text GetLayersCefWebviewId(const Text& webviewId) const;  // the off-screen web view that the id is, or is linked with
  bool IsRenderingWebView(const Text& webviewId) const;
  void ClearRenderingContext(Text appWebviewId);
  // Or of the web view that it was made for. False: it has none.
  bool EndRenderingContextOfRenderingWebView(const Text& webviewId);
  void ClearAllRenderingContexts();
  HostPtr<IVexaServiceUISink> GetRenderingContextHandler(VExaRunningEnv env) const;
  bool OnJ2cRunRenderingContextForControllerMode(const Text& requestId, const J2CAPIInfo& call, const Text& view,
                                                 int32_t cutout, const Text& parentWebviewId, VExaRunningEnv env, bool hiRes,
                                                 bool is1080p, int32_t frameRate, int32_t& code);
  bool OnJ2cClearRenderingContext(const Text& requestId, const J2CAPIInfo& call, const Text& view, const Text& webviewId,
                                  VExaRunningEnv env, int32_t& code);
  bool OnJ2cDrawImage(const Text& requestId, const J2CAPIInfo& call, const Rect64& rect, int32_t zIndex,
                      const VexaImageParas& image, const Text& view, Text& imageId, int32_t& code);
  bool OnJ2cClearImage(const Text& requestId, const J2CAPIInfo& call, const Text& imageId, const Text& view, int32_t& code);
  bool OnJ2cDrawParticipant(const Text& requestId, const J2CAPIInfo& call, const ParticipantDrawRecord& participant,
                            const Text& view, int32_t& code);
  bool OnJ2cClearParticipant(const Text& requestId, const J2CAPIInfo& call, const ParticipantDrawRecord& participant,
                             const Text& view, int32_t& code);
  bool OnJ2cDrawWebView(const Text& requestId, const J2CAPIInfo& call, const WebViewDrawRecord& webview, int32_t& code);

 private:
  VexaInterfaceImplV2() = default;
  ~VexaInterfaceImplV2() override = default;

  void OnInitTask();
  void RequestHoverApps(VExaRunningEnv env);
  template <class Open>
  bool OpenInNewInst(HostPtr<ITolvaWebView> webview, const Text& webviewId, IVexaSink* sink, Open&& open);
  void RemoveAppCommonInst(const Text& webviewId);
  void NoteClientsPage(const Text& webviewId, const Text& url);         // it has just spoken there
  bool IsClientsOwn(const AppPage& page, const Text& webviewId) const;  // it has the web view, and no app's rules hold
  bool CallFromPage(const JsSdkCallParam& call, RequestType type, const Text& requestId);
  void OnPreOpenContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context);
  void ForgetPreOpen(const Text& requestId);
  IVexaServiceGlobalSink* FindGlobalSinkByReqId(const Text& requestId) const;
  int32_t DecideNavigation(AppCommonInst& instance, const AppCommonInst::Navigation& navigation, const Text& url,
                           Text& requestId);
  bool ReplaceLauncherNavigation(AppCommonInst& instance, const AppPage& page, const Text& url);
  bool MayShowIframe(AppCommonInst& instance, const AppPage& page, const Text& pageUrl, const Text& url);
  TolvaChildWebViewResult CreateRenderingWebview(const Text& parentWebviewId, bool is1080p, int32_t frameRate);

  SinkSlot<IVexaCommonUISink> mLegacyCommonUISink;
  SinkSlot<IVexaWebviewDelegate> mVexaWebviewDelegate;
  SinkSet<IVexaServiceGlobalSink> mGivenGlobalSinks;  // until RemoveVexaGlobalSink, whether or not they wait for an answer
  std::unordered_map<Text, std::shared_ptr<AppCommonInst>> mAppInsts;  // by web view
  // By web view, the sinks whose instance is about to be made. Only the open that added an entry takes it out.
  std::multimap<Text, IVexaSink*> mComingSinks;
  std::map<Text, Text> mRenderingContexts;  // app web view -> off-screen one
  std::map<Text, Text> mClientsPages;       // web view that shows the client's own -> where it spoke last; empty: not yet
  std::set<Text> mFormerAppWebviews;        // an app was closed there, and its page may have stayed
  std::shared_ptr<VideoTransferSender> mVideoSender;
};

}  // namespace quol_apps
