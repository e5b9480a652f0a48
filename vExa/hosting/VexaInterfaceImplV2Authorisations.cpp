// How a page's request for an installation or an authorisation goes on, and its way back to the page that asked.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

// An app that has yet to be installed has no page: the web view is only about to show it.
bool ShowsOrOpens(const std::shared_ptr<AppCommonInst>& instance, const Text& appId) {
  return instance && instance->FindOpenOf(appId);
}

}  // namespace

bool VexaInterfaceImplV2::OnRequestInstallApp(const VexaAuthInfo& info) {
  Log(kLogInfo, "OnRequestInstallApp") << " appId:" << info.appId << ", lauchMode:" << info.launchMode
                                       << ", installUrl IsEmpty:" << info.installUrl.IsEmpty();
  if (info.launchMode != kLaunchModeInClientInstall || info.installUrl.IsEmpty()) return false;
  const AppSinkPtr sink = GetAppSink(info.webviewId);
  if (!sink) {
    Log(kLogInfo, "OnRequestInstallApp") << " appSink is nullptr";
    return false;
  }
  if (!ShowsOrOpens(GetAppCommonInst(info.webviewId), info.appId)) {
    Log(kLogInfo, "OnRequestInstallApp") << " another app has the web view";
    return false;
  }
  bool handled = false;
  Text newWebviewId;
  sink.Call(&IVexaSink::OnRequestInstallApp, info.webviewId, InstallRequest{info.appId, info.installUrl}, handled,
            newWebviewId);
  auto opened = GetAppCommonInst(newWebviewId);
  if (handled && opened) opened->SetRequester({info.appId, info.webviewId, kAnyStay, info.curUrl});
  return handled;
}

Text VexaInterfaceImplV2::ComposeAuthResultJson(const AuthResultInfo& info) {
  if (info.clientId.IsEmpty()) return {};
  Json::Value json;
  json["result"] = info.result;
  const std::pair<const char*, const Text&> members[] = {
      {"reason", info.reason}, {"code", info.code}, {"state", info.state}, {"redirectUri", info.redirectUri}};
  for (const auto& [name, text] : members)
    if (!text.IsEmpty()) json[name] = ToJson(text);
  return VexaUtil::JsonToString(json);
}

void VexaInterfaceImplV2::OnGetVexaAuthInfo(const Text& requestId, VExaRunningEnv env, const VexaAuthInfo& info,
                                            bool success) {
  VexaInterfaceImpl* core = Core();
  Text callRequestId;
  J2CAPIInfo call;  // stays empty when the host has asked, and no page
  core->TakePendingWebRequest(requestId, callRequestId, call);
  Log(kLogInfo, "OnGetVexaAuthInfo") << ", reqId:" << requestId << ", webviewId:" << call.webviewId
                                     << ", appId:" << info.appId << ", launchMode:" << info.launchMode
                                     << ", bSuccess:" << success;
  if (core->IsGone(call.Page())) {
    Log(kLogInfo, "OnGetVexaAuthInfo") << " the page that asked is gone";
    return;
  }
  const AuthResultInfo result{true, info.appId, {}, info.code, info.state, info.redirectUrl, {}, info.webviewId};
  const bool hasCode = info.launchMode == kLaunchModeCode;
  if (hasCode && GetTolvaWebViewById(call.webviewId))
    return core->TriggerJsEventToPage(call.Page(), "onAuthorized", ComposeAuthResultJson(result));
  if (OnRequestInstallApp(info)) {
    Log(kLogInfo, "OnGetVexaAuthInfo") << ", webviewId:" << info.webviewId;
    return;
  }
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(info.webviewId);
  if (webview && webview.Call(&ITolvaWebView::GetWebViewType) != kWebViewRendering) {
    Json::Value payload;
    payload["appId"] = ToJson(info.appId);
    payload["launchMode"] = info.launchMode;
    payload["installUrl"] = ToJson(info.installUrl);
    payload["authLauncherAppId"] = ToJson(GetLauncherAppId(env));
    webview.Call(&ITolvaWebView::PostBridgeMessage, WebViewBridgeMessage("apps-on-app-request-auth", std::move(payload)));
  }
  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
  if (!helper) return;
  if (hasCode)
    helper->TriggerJsEventOnAuthorized(result);
  else
    HostPtr(helper->GetVexaUISink()).Call(&IVexaServiceUISink::OnVexaAuthInfo, requestId, success, info);
}

bool VexaInterfaceImplV2::HandleVexaAuthorizeResult(const J2CAPIInfo& call, const AuthResultInfo& info, VExaRunningEnv env) {
  Log(kLogInfo, "HandleVexaAuthorizeResult")
      << " appId:" << info.clientId << ", authWebviewId:" << info.authWebviewId << ", result:" << info.result;
  // The page that called may have been another app's, before the installer.
  const auto instance = Core()->IsGone(call.Page()) ? nullptr : GetAppCommonInst(call.webviewId);
  const PageRef asker = instance ? instance->ShownPage()->Open().requester : PageRef();
  const AppSinkPtr sink = GetAppSink(asker.webviewId);
  if (!sink) return false;
  if (!ShowsOrOpens(GetAppCommonInst(asker.webviewId), info.clientId)) {
    Log(kLogInfo, "HandleVexaAuthorizeResult") << " another app has the web view that asked";
    return false;
  }
  bool handled = false;
  sink.Call(&IVexaSink::OnAuthorizeResult, asker.webviewId, AuthorizeNotice{info.result, info.clientId, call.webviewId},
            handled);
  if (!handled) {
    Log(kLogInfo, "HandleVexaAuthorizeResult") << " not handled";
    return false;
  }
  VexaInterfaceImpl* core = Core();
  core->UpdateRunningAppInfo(call.appId, call.webviewId, env, {});
  core->TriggerJsEventToPage({info.clientId, asker.webviewId, kAnyStay, asker.url}, "onAuthorized",
                             ComposeAuthResultJson(info));
  if (info.result) core->PumpMsg_RefreshAppAfterAuthDone(info.clientId, asker.webviewId, info.targetUrl);
  Log(kLogInfo, "HandleVexaAuthorizeResult")
      << " handled by VexaInterfaceImplV2::HandleVexaAuthorizeResult, appId:" << info.clientId << ", result:" << info.result;
  return true;
}

}  // namespace quol_apps
