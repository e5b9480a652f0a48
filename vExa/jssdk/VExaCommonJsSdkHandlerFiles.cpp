// Files that a page sends for or picks, and what the client asks of others for it.
#include "platform/AppBridge.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace quol_apps {
namespace {

constexpr int32_t kDialogOpened = 1;

// The user has chosen where the file goes, or closed the dialog.
void DownloadTo(const Text& requestId, const Text& serverFileId, HybridErrorCode error,
                const std::vector<TolvaWebviewPath>& paths) {
  ModuleLock::Hold hold;
  if (!Core()->FindPendingJsCall(requestId)) return;  // the page's user has signed off
  if (error != kHybridErrorNone || paths.empty() || paths[0].path.IsEmpty()) {
    Log(kLogFailure, "j2cQxDownloadFile") << ", OpenSystemDlgSaveFile callback error: " << error
                                          << ", paths count:" << paths.size();
    return DeliverJsSdkCallResult(requestId, JsError::Failed);
  }
  IWebServiceDelegate* web = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!web || !web->DownloadFile(serverFileId, paths[0].path, requestId)) DeliverJsSdkCallResult(requestId, JsError::Failed);
}

}  // namespace

Answered VExaCommonJsSdkHandler::j2cQxNotifyStaticResourceUpdate(ApiCall& call) {
  VexaServiceHelper* services = call.Services();
  if (!services) return call.Fail(JsError::Failed);
  services->GetVexaStaticResource(call.appId, 0);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cQxDownloadFile(ApiCall& call) {
  Text serverFileId;
  SaveFileDialogRequest dialog;
  if (!call.args.ReadNonEmpty("serverFileId", serverFileId)) return call.Fail(JsError::BadArguments);
  if (Text name; call.args.Read("fileName", name))  // a suggestion that chooses no folder
    dialog.fileName = name.Str().substr(name.Str().rfind('/') + 1);
  if (dialog.fileName == "." || dialog.fileName == "..") dialog.fileName = {};
  HostPtr<ITolvaWebViewServiceEx> service = Kor::GetTolvaWebViewServiceEx();
  if (!service || !GetTolvaWebViewById(call.webviewId)) return call.Fail(JsError::Failed);

  const auto download = [requestId = call.requestId, serverFileId](HybridErrorCode error, const auto& paths) {
    DownloadTo(requestId, serverFileId, error, paths);
  };
  const int32_t result = service.Call(&ITolvaWebViewServiceEx::OpenSystemDlgSaveFile, call.webviewId, dialog, download);
  Log(kLogInfo, "j2cQxDownloadFile") << " OpenSystemDlgSaveFile called, result: " << result;
  if (result == kDialogOpened) return call.Later();
  Log(kLogFailure, "j2cQxDownloadFile") << " OpenSystemDlgSaveFile failed, result: " << result;
  return call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cPromptUpgradeRequest(ApiCall& call) {
  // Unlike the other questions to the marketplace, one that was not sent is a general failure to the page.
  const Answered asked = AskMarketplace(call, [&](VexaWebApiAccessor& accessor, const Text& webRequestId) {
    auto request =
        VexaWebApiAccessor::NewRequest<MyMarketplaceVexaUpgradeRequestMeta>(call.appId, call.runningEnv, kTokenOfApp);
    request->mRefText = call.jsCallId;
    return accessor.SendMarketplaceRequest(std::move(request), webRequestId);
  });
  return asked.IsNow() ? call.Fail(JsError::Failed) : asked;
}

Answered VExaCommonJsSdkHandler::j2cQxSelectFile(ApiCall& call) {
  QuolAppDataCache* cache = Cache();
  if (cache->GetRunningContextName(call.runningEnv, call.appId, call.webviewId) != "inFax")
    return call.Fail(JsError::OnlyInFax);
  Core()->SendAppBridgeEvent(kEvSelectFilePicker, call.params);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cMakePhoneCall(ApiCall& call) {
  if (!IsMeetingEnv(call.runningEnv)) return call.Fail(JsError::OnlyInMeeting);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  Json::Value action;
  action["action"] = "DLAct_InviteByPhone";
  action["params"] = call.args.Json();
  action["jsCallId"] = ToJson(call.requestId);
  const AppBridgeActionRecord request{AppBridgeActionRecord::ToPhone, {}, VexaUtil::JsonToString(action)};
  const HostPtr<IAppBridge> bridge = Kor::GetAppBridge();
  const bool sent = bridge.Call(&IAppBridge::SendAppBridgeRequest, request, call.requestId, call.result) != 0;
  return sent && call.result.errCode == JsError::Ok ? call.Later() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
