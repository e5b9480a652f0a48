// How an app gets the user's authorisation, and how its outcome reaches the app.
#include "platform/Guid.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// Tells the page that ran the authorisation, and all running instances of the app that it was for. True when one took it.
bool TellPages(const ApiCall& call, const AuthResultInfo& result) {
  HostPtr<ITolvaWebView> page = GetTolvaWebViewById(call.webviewId);
  if (!page || page.Call(&ITolvaWebView::GetWebViewType) == kWebViewRendering) return false;
  Json::Value done;
  done["result"] = result.result;
  done["appId"] = ToJson(result.clientId);
  page.Call(&ITolvaWebView::PostBridgeMessage, WebViewBridgeMessage("apps-on-app-auth-done", done));

  VexaInterfaceImpl* core = Core();
  const auto instances = core->GetRunningApps().Select("onAuthorized", [&](const VexaRunningAppKey& key) {
    return key.appId == result.clientId && key.runningEnv == call.runningEnv;
  });
  const Text data = VexaInterfaceImplV2::ComposeAuthResultJson(result);
  bool taken = false;
  for (const VexaAppInstanceInfo& instance : instances)
    taken |= core->TriggerJsEventToAnApp(instance, "onAuthorized", data) != 0;
  return taken;
}

bool IsMarketplacePage(const ApiCall& call) {
  const Text marketplace = call.Sink().Call(&IVexaServiceUISink::GetMarketplaceWebviewId);
  return !marketplace.IsEmpty() && marketplace == call.webviewId;
}

void Open(const ApiCall& call, const AuthResultInfo& result, OpenPurpose purpose) {
  OpenAppParam param(result.clientId, purpose, call.runningEnv);
  if (purpose == kOpenAfterAuthorization) param.targetURL = result.targetUrl;
  Core()->OpenApp(param, Kor::KorGUID().ToText());
}

}  // namespace

void VExaCommonJsSdkHandler::HandleVexaAuthorizeResult(const ApiCall& call, const AuthResultInfo& result) {
  if (VexaInterfaceImplV2::GetInstance().HandleVexaAuthorizeResult(call, result, call.runningEnv)) return;

  bool taken = TellPages(call, result);
  const bool isMarketplace = IsMarketplacePage(call);
  if (HostPtr<IVexaServiceUISink> sink = call.Sink()) {
    sink.Call(&IVexaServiceUISink::OnVexaAuthorizeResult, call.requestId, result.clientId, result);
    Log(kLogInfo, "HandleVexaAuthorizeResult")
        << " auth result clear js config, appId:" << call.appId << ", webviewId:" << call.webviewId
        << ", runningEnv:" << call.runningEnv << ", isMarketplaceWebview:" << isMarketplace;
    // The page has done its work; an authorised one has to configure itself anew. What limits its calls stays.
    if (!isMarketplace) Core()->UpdateRunningAppInfo(call.appId, call.webviewId, call.runningEnv, {});
  }
  if (VexaServiceHelper* services = call.Services()) {
    // Who heard of it above does not hear of it twice: a code can be used once.
    taken = taken || services->TriggerJsEventOnAuthorized(result);
    services = call.Services();
    if (result.result && services && services->CheckMtgFromCollaborateOrPushApp(result.clientId, {})) return;
  }
  if (result.targetUrl.IsEmpty()) return;
  if (taken) return Open(call, result, kOpenAgain);

  QuolAppDataCache* cache = Cache();
  if (!cache->IsRunningEnvReady(call.runningEnv)) return;
  if (isMarketplace && cache->GetEnvLauncherContext(call.runningEnv).homeUrl.IsEmpty()) {
    VexaServiceHelper* services = call.Services();
    if (!services || !services->GetGlobalNavAppsFeature()) {
      Log(kLogInfo, "OpenVExaAfterAuthorization") << "launcherContext.homeUrl is empty";
      return;
    }
  }
  Open(call, result, kOpenAfterAuthorization);
}

Answered VExaCommonJsSdkHandler::j2cSetAuthResult(ApiCall& call) {
  AuthResultInfo result;
  if (!call.args.Read("clientId", result.clientId)) return call.Fail(JsError::BadArguments);
  call.args.Read("code", result.code);
  call.args.Read("state", result.state);
  call.args.Read("redirectUri", result.redirectUri);
  call.args.Read("targetUrl", result.targetUrl);
  result.authWebviewId = call.webviewId;
  HandleVexaAuthorizeResult(call, result);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cSetAuthCancel(ApiCall& call) {
  AuthResultInfo result;
  result.result = false;
  if (!call.args.Read("clientId", result.clientId)) return call.Fail(JsError::BadArguments);
  call.args.Read("reason", result.reason);
  result.authWebviewId = call.webviewId;
  HandleVexaAuthorizeResult(call, result);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cAuthorize(ApiCall& call) {
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  VexaStartAuthParam param{call.appId, call.runningEnv, call.curUrl, {}, {}, {}, call.jsCallId, call.webviewId};
  call.args.Read("state", param.state);
  call.args.Read("codeChallenge", param.codeChallenge);
  call.args.Read("codeChallengeMethod", param.codeChallengeMethod);

  const Answered asked = AskMarketplace(call, [&](VexaWebApiAccessor&, const Text& webRequestId) {
    return QuolAppWebService::GetInstance()->GetVexaAuthInfo(param, webRequestId);
  });
  const bool isSent = !asked.IsNow();
  return isSent ? call.Ok() : call.Fail(JsError::Failed);  // the outcome comes as an event
}

Answered VExaCommonJsSdkHandler::j2cPromptAuthorize(ApiCall& call) {
  call.Sink().Call(&IVexaServiceUISink::PromptAuthorize, call.requestId, call, call.webviewId);
  return call.Ok();
}

}  // namespace quol_apps
