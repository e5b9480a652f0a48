// What the core hands back: replies, events, contexts and verdicts, each for the web view that waits for it.
#include "platform/HostContext.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaWebviewDelegate.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceGlobalSink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr size_t kMaxScriptMessage = 20 * 1024 * 1024;

bool IsTooLarge(const Text& message, const char* method, const char* name) {
  if (message.GetLength() <= kMaxScriptMessage) return false;
  Log(kLogFailure, method) << name << " is too large.";
  return true;
}

// The page that a web view shows as a reply or an event sets out. It may give way during any call to the host on that road.
class Addressee {
 public:
  explicit Addressee(Text webviewId) : mWebviewId(std::move(webviewId)), mAppId(ShownAppId()) {}

  bool HasLeft() const {
    if (const auto instance = Instance()) instance->NoticeNextPage();
    if (ShownAppId() == mAppId) return false;
    Log(kLogInfo, "HasLeft") << ", message dropped, appId:" << mAppId << ", webviewId:" << mWebviewId;
    return true;
  }

  // The bridge's messages queue up behind a load, so none is posted once another app's page has been handed over.
  void PostOnBridge(HostPtr<ITolvaWebView> webview, const Text& appId, const Text& message) const {
    if (HasLeft()) return;
    if (const auto instance = Instance(); instance && !instance->Stays(mAppId)) {
      Log(kLogInfo, "PostOnBridge") << ", dropped, another app is coming, webviewId:" << mWebviewId;
      return;
    }
    Json::Value payload;
    payload["appId"] = ToJson(appId);
    payload["ret2JsMessage"] = ToJson(message);
    webview.Call(&ITolvaWebView::PostBridgeMessage, WebViewBridgeMessage("apps-on-post-jssdk-msg", std::move(payload)));
  }

 private:
  std::shared_ptr<AppCommonInst> Instance() const { return VexaInterfaceImplV2::GetInstance().GetAppCommonInst(mWebviewId); }
  Text ShownAppId() const {
    const auto instance = Instance();
    return instance ? instance->ShownPage()->AppId() : Text();
  }

  const Text mWebviewId;
  const Text mAppId;
};

}  // namespace

bool VexaInterfaceImplV2::PostJsonMsgToWebview(const Text& webviewId, const Text& message) {
  const Addressee page(webviewId);
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  Text script = ScriptForSdk(message);
  if (page.HasLeft()) return true;  // nobody else is to deliver it either
  if (!webview) {
    Log(kLogInfo, "PostJsonMsgToWebview") << "webviewGuid" << webviewId << ", cannot get webview";
    return false;
  }
  if (message.IsEmpty()) {
    Log(kLogFailure, "PostJsonMsgToWebview") << "fail to parse json data";
    return false;
  }
  webview.Call(&ITolvaWebView::ExecuteScript, std::move(script));
  return true;
}

void VexaInterfaceImplV2::OnJsSdkCallDone(const Text& requestId, const Text& reply) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnJsSdkCallDone") << ", ret2JsMessage:" << LengthForLog(reply) << ", reqId:" << requestId;
  const Text bridgeWebviewId = GetWebviewIdByReqId(RequestType::BridgeJsCall, requestId, true);
  const Text webviewId = GetWebviewIdByReqId(RequestType::JsCall, requestId, true);
  const auto bridgeAppId = mBridgeCallAppIds.extract(requestId);
  if (IsTooLarge(reply, "OnJsSdkCallDone", "ret2JsMessage")) return;

  if (!bridgeWebviewId.IsEmpty()) {
    const Addressee page(bridgeWebviewId);
    if (!bridgeAppId.empty()) page.PostOnBridge(GetTolvaWebViewById(bridgeWebviewId), bridgeAppId.mapped(), reply);
  } else if (!webviewId.IsEmpty()) {
    const bool posted = PostJsonMsgToWebview(webviewId, reply);
    Log(kLogInfo, "OnJsSdkCallDone") << ", webviewId:" << webviewId << ", ret:" << posted;
  } else {
    Log(kLogInfo, "OnJsSdkCallDone") << ", handled by mLegacyCommonUISink";
    HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnJsSdkCallDone, requestId, reply);
  }
}

void VexaInterfaceImplV2::OnPostJsEventToApp(const Text& appId, const Text& webviewId, const Text& curUrl,
                                             const Text& eventMessage) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnPostJsEventToApp") << ", appId:" << appId << ", webviewId:" << webviewId
                                      << ", jsEventMsg:" << LengthForLog(eventMessage);
  if (IsTooLarge(eventMessage, "OnPostJsEventToApp", "jsEventMsg")) return;
  const Addressee page(webviewId);
  // A page of the client's own web views hears events on its bridge as well.
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  if (webview && webview.Call(&ITolvaWebView::GetWebViewType) != kWebViewRendering)
    page.PostOnBridge(webview, appId, eventMessage);
  if (page.HasLeft()) return;
  if (PostJsonMsgToWebview(webviewId, eventMessage)) {
    Log(kLogInfo, "OnPostJsEventToApp") << ", handled by common";
    return;
  }
  HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnPostJsEventToApp, appId, webviewId, curUrl, eventMessage);
}

// --- contexts

OpenAppResult VexaInterfaceImplV2::FillOpenAppResult(const VexaContext& context) {
  OpenAppResult result;
  result.appId = context.appId;
  result.appName = context.displayName;
  result.errorCode = context.errorCode;
  result.trackingId = context.trackingId;
  result.httpRetCode = context.httpRetCode;
  result.marketplaceErrorMsg = context.marketplaceErrorMsg;
  result.installUrl = context.installUrl;
  result.invitationUUID = context.invitationUUID;
  result.isBetaApp = context.isBetaApp;
  result.isDraftApp = context.isDraft;
  result.isDisabled = context.isDisabled;
  result.launchMode = context.launchMode;
  result.launchTrackingId = context.launchTrackingId;
  result.approvalState = context.approvalState;
  result.openPurpose = context.openPurpose;

  const bool needsInstall = !context.installUrl.IsEmpty();
  const bool isError = context.errorCode != 0;
  const bool isLocal = context.IsLocalResource() || !context.HtmlUrl.IsEmpty();
  result.canOpenApp = !isError && context.launchMode != kLaunchModeDetail && context.launchMode != kLaunchModeBrowserDetail;
  result.bSuccess = context.HasSomethingToShow() || needsInstall || isLocal;
  result.isLocalLoad = isLocal;
  switch (context.openPurpose) {
    case kOpenById:
    case kOpenToRefresh:
    case kOpenAgain:
      result.installState = !needsInstall;
      break;
    case kOpenByDeepLink:
      if (isError || needsInstall) result.installState = 0;
      break;
  }
  return result;
}

void VexaInterfaceImplV2::OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnGetAppContextDone") << ", reqId:" << requestId << ", runningEnv:" << env << ", appId:" << context.appId
                                       << ", name:" << context.displayName << ", purpose:" << context.openPurpose;
  const Text webviewId = GetWebviewIdByReqId(RequestType::AppOpen, requestId, true);
  if (webviewId.IsEmpty()) return OnPreOpenContextDone(requestId, env, context);
  Log(kLogInfo, "OnGetAppContextDone") << ", webviewId:" << webviewId;
  if (IsRenderingWebView(webviewId) && !context.HasPage()) {
    EndRenderingContextOfRenderingWebView(webviewId);
    return;
  }
  if (auto instance = GetAppCommonInst(webviewId)) instance->OnGetAppContextDone(requestId, env, context);
}

void VexaInterfaceImplV2::OnPreOpenContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context) {
  const int32_t purpose = context.openPurpose;
  if (purpose == kOpenByDeepLink && (context.errorCode != 0 || !context.installUrl.IsEmpty()))
    return ForgetPreOpen(requestId);
  const HostPtr<IVexaServiceGlobalSink> sink = FindGlobalSinkByReqId(requestId);
  if (!sink) {
    if (purpose == kOpenById || purpose == kOpenToRefresh || purpose == kOpenAgain) return;
    Log(kLogInfo, "OnGetAppContextDone") << ", handled by common UI sink";
    return HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnGetAppContextDone, requestId, env, context);
  }
  OpenAppParam param(context.appId, purpose, env, context.invitationUUID);
  if (auto kept = mPreOpenParams.extract(requestId)) param = std::move(kept.mapped());
  ForgetPreOpen(requestId);

  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
  OpenAppResult result = FillOpenAppResult(context);
  if (helper && !result.canOpenApp) helper->ShowAppDetail(context, env);
  result.extraText = context.homeUrl;
  result.extraMap = context.headers;

  Text webviewId;
  IVexaSink* appSink = nullptr;
  sink.Call(&IVexaServiceGlobalSink::OnPreOpenAppResult, requestId, result, webviewId, appSink);
  if (!webviewId.IsEmpty() && appSink) OpenAppByContext(webviewId, param, context, appSink);
}

void VexaInterfaceImplV2::OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) {
  ModuleLock::Hold hold;
  const Text webviewId = GetWebviewIdByReqId(RequestType::LauncherOpen, requestId, true);
  Log(kLogInfo, "OnGetVexaLauncherContext") << ", reqId:" << requestId << ", webviewId:" << webviewId;
  if (webviewId.IsEmpty())
    HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnGetVexaLauncherContext, requestId, context);
  else if (auto instance = GetAppCommonInst(webviewId))
    instance->OnGetVexaLauncherContext(requestId, context);

  if (!FindGlobalSinkByReqId(requestId)) return;
  Log(kLogInfo, "OnGetVexaLauncherContext") << ",pre open launcher, reqId:" << requestId;
  const auto param = mPreOpenParams.find(requestId);
  OnGetAppContextDone(requestId, param == mPreOpenParams.end() ? kMainClientEnv : param->second.runningEnv, context);
}

void VexaInterfaceImplV2::OnUrlVerified(const Text& requestId, const Text& appId, const Text& urlFromClient,
                                        const Text& urlFromServer, bool verified) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnUrlVerified") << ", reqId:" << requestId << ", appId:" << appId << ", verified:" << verified
                                 << ", urlFromClient:" << LengthForLog(urlFromClient)
                                 << ", urlFromServer:" << LengthForLog(urlFromServer);
  const Text webviewId = GetWebviewIdByReqId(RequestType::UrlCheck, requestId, true);
  if (webviewId.IsEmpty())
    return HostPtr(mLegacyCommonUISink)
        .Call(&IVexaCommonUISink::OnUrlVerified, requestId, appId, urlFromClient, urlFromServer, verified);
  // The navigation of a page that has given way would load as the next app, and with its headers.
  const auto instance = GetAppCommonInst(webviewId);
  const bool isCurrent = instance && instance->NavigationTo(urlFromClient).page->AppId() == appId;
  if (!isCurrent) {
    Log(kLogInfo, "OnUrlVerified") << ", refused, another app has come";
  } else if (!verified) {
    instance->OnNavigationRefused(urlFromClient);
    instance->Log403ErrorToDevToolsConsole(urlFromClient);
  }
  GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::ContinuePendingNavigation, requestId, urlFromServer,
                                      verified && isCurrent);
}

// --- questions about web views

Text VexaInterfaceImplV2::GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  if (!IsOldLayersCefWebview(webviewId)) {
    const Text version =
        HostPtr(Kor::GetTolvaWebViewServiceEx()).Call(&ITolvaWebViewServiceEx::GetTolvaWebViewVersion, webviewId);
    if (!version.IsEmpty()) return version;
  }
  if (!mVexaWebviewDelegate)
    return HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::GetWebviewVersionInUse, webviewId, env);
  Log(kLogInfo, "GetWebviewVersionInUse") << ", handled by mVexaWebviewDelegate";
  return HostPtr(mVexaWebviewDelegate).Call(&IVexaWebviewDelegate::GetWebviewVersionInUse, webviewId, env);
}

Text VexaInterfaceImplV2::GetThemeMode(VExaRunningEnv env) {
  ModuleLock::Hold hold;
  const Text mode = HostPtr(Kor::GetTolvaWebViewServiceEx()).Call(&ITolvaWebViewServiceEx::GetTolvaThemeMode);
  if (!mode.IsEmpty()) return mode;
  if (!mVexaWebviewDelegate) return HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::GetThemeMode, env);
  Log(kLogInfo, "GetThemeMode") << ", handled by mVexaWebviewDelegate";
  return HostPtr(mVexaWebviewDelegate).Call(&IVexaWebviewDelegate::GetThemeMode, env);
}

void VexaInterfaceImplV2::OpenFileSelector(const Text& jsCallId, const Text& webviewId) {
  ModuleLock::Hold hold;
  const HostPtr<ITolvaWebViewServiceEx> service = Kor::GetTolvaWebViewServiceEx();
  if (service && GetTolvaWebViewById(webviewId)) {
    const auto onChosen = [jsCallId](const Text&, TolvaWebViewError, const std::vector<TolvaWebviewFileInfo>& chosen) {
      std::vector<SelectedFileInfo> files;
      for (const TolvaWebviewFileInfo& file : chosen)
        files.push_back({file.path, file.fileName, static_cast<uint64_t>(file.size)});
      GetInstance().OnFileSelected(jsCallId, files);
    };
    return service.Call(&ITolvaWebViewServiceEx::OpenSystemDlgSelectFile, webviewId, onChosen);
  }
  if (!mVexaWebviewDelegate)
    return HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OpenFileSelector, jsCallId, webviewId);
  Log(kLogInfo, "OpenFileSelector") << ", handled by mVexaWebviewDelegate, jsCallId:" << jsCallId
                                    << ", webviewId:" << webviewId;
  HostPtr(mVexaWebviewDelegate).Call(&IVexaWebviewDelegate::OpenFileSelector, jsCallId, webviewId);
}

// --- notices

void VexaInterfaceImplV2::OnMarketplaceFlagText(const Text& text) {
  ModuleLock::Hold hold;
  if (IPtAppDelegate* mainClient = MainClient()) mainClient->RunPtUiRequestWithArg(text);
}

void VexaInterfaceImplV2::OnMarketplaceFlag() {
  ModuleLock::Hold hold;
  if (Kor::GetProcessType() != Kor::kMainClientProcess)
    SendToPt(ProcessMessage::ForwardUIRequest, Text());
  else if (IPtAppDelegate* mainClient = MainClient())
    mainClient->RunPtUiRequest();
}

void VexaInterfaceImplV2::ForwardToLegacySink(const std::any& arguments) {
  ModuleLock::Hold hold;
  HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::ForwardToLegacySink, arguments);
}

void VexaInterfaceImplV2::OnProductTokenExpired(int32_t type) {
  ModuleLock::Hold hold;
  for (const auto& instance : GetAppCommonInsts()) instance->Sink().Call(&IVexaSink::OnProductTokenExpired, type);
  HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnProductTokenExpired, type);
}

void VexaInterfaceImplV2::OnChatAppStatusChange(const ChatAppStatus& status) {
  ModuleLock::Hold hold;
  for (const auto& instance : GetAppCommonInsts())
    if (instance->AppId() == status.appId) instance->Sink().Call(&IVexaSink::OnChatAppStatusChange, status);
  HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnChatAppStatusChange, status);
}

void VexaInterfaceImplV2::OnRefreshApp(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnRefreshApp") << ", appId:" << appId << ", webviewId:" << webviewId;
  if (auto instance = GetAppCommonInst(webviewId)) {
    instance->RefreshApp(kRefreshHome);
    Log(kLogInfo, "OnRefreshApp") << ", handled by App common inst";
    return;
  }
  HostPtr(mLegacyCommonUISink).Call(&IVexaCommonUISink::OnRefreshApp, appId, webviewId);
}

}  // namespace quol_apps
