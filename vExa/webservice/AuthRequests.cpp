// What a page asks about itself: its authorisation, its context, an upgrade of the user's account.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

HostPtr<IVexaServiceUISink> SinkOf(VExaRunningEnv env) { return Cache()->GetServiceUISink(env); }

}  // namespace

bool QuolAppWebService::GetVexaAuthInfo(const VexaStartAuthParam& param, const Text& guid) {
  Log(kLogInfo, "GetVexaAuthInfo") << ", appId: " << param.appId << ", currentUrl: " << kMasked;
  Log(kLogInfo, "VexaStartAuth", MemoryLabel{"2D5xEY7hu9X"}) << "appId:" << param.appId << ", env:" << param.runningEnv;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaStartAuth>(
      param.appId, param.runningEnv, VexaWebApiAccessor::TokenKindOf(param.appId, param.runningEnv));
  request->mCurrentUrl = param.currentUrl;
  request->mIdSet = mAccessor->GetIdSet();
  request->mState = param.state;
  request->mCodeChallenge = param.codeChallenge;
  request->mCodeChallengeMethod = param.codeChallengeMethod;
  request->mRefText = param.jsCallId;
  request->mWebviewId = param.webviewId;
  return mAccessor->SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnVexaStartAuthDone(KX_webservice::MarketplaceVexaStartAuth& request) {
  Log(kLogInfo, "OnVexaStartAuthDone") << ReplyForLog{request};
  VexaAuthInfo info;
  info.appId = request.mAppId;
  info.webviewId = request.mWebviewId;
  info.curUrl = request.mCurrentUrl;
  Json::Value root;
  const bool success = request.mSuccess && ParseReply("ParseGetVexaAuthInfo", request.mResponseBody, root);
  if (Text word; Read(root, "launch_mode", word)) info.launchMode = VexaApiParser::LaunchModeFromString(word);
  Read(root, "install_url", info.installUrl);
  Read(root, "code", info.code);
  Read(root, "state", info.state);
  Read(root, "redirect_url", info.redirectUrl);
  if (!success || info.installUrl.IsEmpty())
    Log(kLogFailure, "OnVexaStartAuthDone", MemoryLabel{"2D5xEY7hu9Y"})
        << "bSuccess:" << success << ", installUrl.IsEmpty:" << info.installUrl.IsEmpty();
  VexaInterfaceImplV2::GetInstance().OnGetVexaAuthInfo(request.mVexaGuid, request.mRunningEnv, info, success);
}

void VexaWebApiAccessor::OnGetVexaContextCheckInfo(KX_webservice::MarketplaceVexaStartContextCheck& request) {
  Log(kLogInfo, "OnGetVexaContextCheckInfo") << ReplyForLog{request};
  // The page gets the body as it is. One that is no JSON could not be handed over, so it counts as none.
  Json::Value ignored;
  const Text& body = request.mResponseBody;
  if (request.mSuccess && (body.IsEmpty() || VexaUtil::ParseJsonData(body, ignored, false)))
    return FinishJsCall("OnGetVexaContextCheckInfo", request.mVexaGuid, {JsError::Ok, body, {}});
  const Text error = ComposeWebErrorText({}, request);
  Log(kLogFailure, "OnGetVexaContextCheckInfo", MemoryLabel{"2D5xEY7hu9Z"}) << "extraErrMsg:" << error;
  FinishJsCall("OnGetVexaContextCheckInfo", request.mVexaGuid, {JsErrorCode(request, JsError::AppContextFailed), {}, error});
}

void VexaWebApiAccessor::OnUpgradeRequestMeta(KX_webservice::MarketplaceVexaUpgradeRequestMeta& request) {
  Log(kLogInfo, "OnUpgradeRequestMeta") << ReplyForLog{request};
  VexaUpgradePrompt prompt;
  Json::Value root;
  const bool answered = request.mSuccess && ParseReply("ParseUpgradeRequestMeta", request.mResponseBody, root) &&
                        Read(root, "dialog_content", prompt.dialogContent) &&
                        Read(root, "confirm_button_text", prompt.confirmButtonText) &&
                        Read(root, "input_box_placeholder", prompt.inputBoxPlaceholder) &&
                        Read(root, "input_box_length_limit", prompt.inputBoxLengthLimit);
  if (prompt.inputBoxLengthLimit == 0) prompt.inputBoxLengthLimit = VexaUpgradePrompt().inputBoxLengthLimit;

  Text requestId;
  J2CAPIInfo call;
  if (!Core()->TakePendingWebRequest(request.mVexaGuid, requestId, call)) return;
  if (Core()->IsGone(call.Page())) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  if (!answered) return DeliverJsSdkCallResult(requestId, JsError::ServiceHubExecuteFailed);
  HostPtr<IVexaServiceUISink> sink = SinkOf(request.mRunningEnv);
  if (!sink) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  sink.Call(&IVexaServiceUISink::ShowUpgradeRequestPrompt, call, prompt);
  DeliverJsSdkCallResult(requestId, JsError::Ok);
}

void VexaWebApiAccessor::OnUpgradeRequest(KX_webservice::MarketplaceVexaUpgradeRequest& request) {
  Log(kLogInfo, "OnUpgradeRequest") << ReplyForLog{request};
  enum { kOther = 0, kError = 1 };
  static constexpr const char* kTypes[] = {"other", "error", "success", "warning"};
  VexaUpgradeResult result;
  result.resultType = kError;
  Json::Value root;
  if (Text word; request.mSuccess && ParseReply("ParseUpgradeRequest", request.mResponseBody, root) &&
                 Read(root, "result_type", word)) {
    const size_t type = VexaUtil::IndexOfWord(word, kTypes);
    result.resultType = type < std::size(kTypes) ? static_cast<int32_t>(type) : kOther;
    Read(root, "type", result.type);
    Read(root, "content", result.content);
    Read(root, "link", result.link);
    Read(root, "link_text", result.linkText);
  }
  SinkOf(request.mRunningEnv).Call(&IVexaServiceUISink::OnUpgradeRequestResult, request.mAppId, result);
}

}  // namespace quol_apps
