// What pages ask through their APIs: may this call go on, which APIs are there, may this URL be opened.
#include "platform/WebView.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/InClientBrowserHelper.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

// Checked without their arguments, which are pictures or whole documents.
bool IsCheckedWithoutData(const Text& apiName) {
  // Exact names only. A name listed here leaves the request's params empty, so CallChecks::Ask
  // sees two such calls in a row as alike: a second setVirtualBackground with another picture can
  // share the question of the first while that one is unanswered.
  static const std::set<Text> kNames = {
      "qxAppBridgePub", "setVirtualBackground",           "setVirtualForeground",    "drawImage",
      "setVideoFilter", "addVirtualBackground",           "showAppInvitationDialog", "setMailActiveEditorData",
      "callbackToMail", "insertContentToMailActiveEditor"};
  return kNames.contains(apiName);
}

// The marketplace has looked at the request, and does not like it.
bool IsClientError(int32_t status) { return status >= 400 && status < 500; }

// The page chooses the name, which comes last, so that it cannot stand for anything else.
Text CheckKey(const Text& appId, VExaRunningEnv env, const Text& pageUrl, const Text& apiName) {
  // Pages of one host and port share a queue, whatever their paths. When no host and port can be
  // had, the whole URL takes their place, and only pages with the very same URL wait for each
  // other.
  Text site;
  if (!VexaUtil::GetHttpsHostAndPort(pageUrl, site)) site = pageUrl;
  // StandBehindChecks, VerifyJsCall and OnVerifyJsCall must all arrive at the same text for the
  // same call. With a different key, CallChecks::OnAnswer finds no queue and drops the verdict.
  return appId + "|" + Text(std::to_string(env)) + "|" + site + "|" + apiName;
}

// The page chooses the name, and the limiter keeps its keys when the page is long gone.
Text LimiterKey(const Text& appId, const Text& apiName) {
  // Bounds the size of a kept key. A name of 200 characters is counted under its first 128,
  // together with others that begin the same way.
  constexpr size_t kLongestCountedName = 128;
  return appId + "__" + Text(apiName.Left(kLongestCountedName));
}

// The JS call that waits for a marketplace reply.
struct WaitingCall {
  // The id of the page's call, which the answer must carry. The guid of the web request is a
  // different id and only leads here.
  Text requestId;
  J2CAPIInfo call;
};
// Leads from the guid of a web request to the JS call behind it. Nullopt means that no call is
// known under the guid; the callers then stop without answering anyone.
std::optional<WaitingCall> TakeWaitingCall(const Text& guid, const char* handler) {
  Log(kLogInfo, handler) << ", Js Api Call response done, reqId: " << guid;
  WaitingCall waiting;
  if (!Core()->TakePendingWebRequest(guid, waiting.requestId, waiting.call)) return std::nullopt;
  return waiting;
}

// Used only once the marketplace has agreed. The call's pending state is set first, because that
// may hand back a newer copy of the call, and the verdict has to be kept for that copy. If none
// comes back, the copy taken earlier serves.
void KeepVerdict(WaitingCall& waiting, const JsApiControl& verdict) {
  VexaInterfaceImpl* core = Core();
  if (const auto call = core->SetPendingJsCallState(waiting.requestId, verdict.popup)) waiting.call = *call;
  core->KeepVerdict(waiting.call, verdict);
}

}  // namespace

// For replies that need no more than passing a finished result on. If no call waits under the
// guid, the result is dropped.
void VexaWebApiAccessor::FinishJsCall(const char* handler, const Text& guid, const JsSdkApiResult& result) {
  if (std::optional<WaitingCall> waiting = TakeWaitingCall(guid, handler))
    DeliverJsSdkCallResult(waiting->requestId, result);
}

// True means that the call is queued and goes on later, from CallChecks::GoOn, so the caller must
// not run it now. False means that nothing of the same key is waiting. The arguments must be those
// VerifyJsCall would get, or the call overtakes the ones it should follow.
bool VexaWebApiAccessor::StandBehindChecks(const Text& appId, VExaRunningEnv env, const Text& currentUrl,
                                           const Text& apiName, const Text& requestId) {
  CallChecks& checks = QuolAppWebService::GetInstance()->mCallChecks;
  return checks.StandBehind(CheckKey(appId, env, currentUrl, apiName), requestId);
}

// Ok means only that the question was taken, not that the call is allowed; the word on it comes
// later through CallChecks. Failed means that nothing was queued and no answer will follow.
int32_t VexaWebApiAccessor::VerifyJsCall(const Text& appId, VExaRunningEnv env, const Text& currentUrl, const Text& apiName,
                                         const Text& data, const Text& jsCallId, const Text& requestId) {
  if (appId.IsEmpty() || apiName.IsEmpty() || currentUrl.IsEmpty()) return JsError::Failed;

  Log(kLogInfo, "VerifyJsCall") << ", appId:" << appId << ", runningEnv:" << env << ", apiName:" << apiName;
  const Text limited = LimiterKey(appId, apiName);
  if (!mJsCallRateLimit.Check(limited, kJsCallRateLimit))
    Log(kLogWarning, "VerifyJsCall") << ", jssdk check exceeds rate limit (observe-only, request still sent), key:"
                                     << limited;

  // Built before it is known whether it will be sent. If the call before it asks the same, Ask
  // lets this request go unsent and shares the earlier question.
  auto request = NewRequest<MyMarketplaceVexaJsSdkCheck>(appId, env, TokenKindOf(appId, env));
  request->mCurrentUrl = currentUrl;
  request->mApiName = apiName;
  if (!IsCheckedWithoutData(apiName)) request->mParams = data;
  request->mIdSet = mIdSet;
  request->mRefText = jsCallId;
  // Copied before the request is moved from: the order in which arguments are evaluated is not
  // fixed, so reading mParams within the call to Ask could meet a null pointer.
  const Text params = request->mParams;
  CallChecks& checks = QuolAppWebService::GetInstance()->mCallChecks;
  // May send at once or leave the request waiting behind others. If sending fails, CallChecks
  // answers with RequestNotSent itself, which is why Ok is right here in either case.
  checks.Ask(CheckKey(appId, env, currentUrl, apiName), requestId, params, std::move(request));
  return JsError::Ok;
}

void VexaWebApiAccessor::OnVerifyJsCall(KX_webservice::MarketplaceVexaJsSdkCheck& request) {
  Log(kLogInfo, "OnVerifyJsCall") << ReplyForLog{request} << ", apiName:" << request.mApiName;
  // Starts as a refusal. A failed request, a body that can't be parsed or a missing "result"
  // leaves it so, and only an explicit true allows the call.
  CallVerdict verdict;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseVerifyJsCallResult", request.mResponseBody, root) &&
      Read(root, "result", verdict.isAllowed)) {
    if (verdict.isAllowed) {
      Read(root, "popup", verdict.control.popup);
      Read(root, "showAan", verdict.control.showAan);
      VexaApiParser::ParseRatelimit(root, verdict.control);
    } else {
      Read(root, "message", verdict.message);
    }
  }
  if (!verdict.isAllowed) verdict.message = ComposeWebErrorText(verdict.message, request);
  verdict.code = JsErrorCode(request, JsError::NotVerified);
  // A status of 503, or 0, on a failed request counts as an outage, and CallChecks then gives this
  // verdict to the calls of the key whose requests are still unsent. A 403 is a judgement on this
  // call alone, unless its code is ServerRateLimit.
  verdict.isOutage = !request.mSuccess && (verdict.code == JsError::ServerRateLimit || !IsClientError(request.mStatusCode));
  // Made again from what the request carried, so the fields that VerifyJsCall put into it must
  // come back unchanged.
  const Text key = CheckKey(AskedAppId(request), request.mRunningEnv, request.mCurrentUrl, request.mApiName);
  QuolAppWebService::GetInstance()->mCallChecks.OnAnswer(key, request.mVexaGuid, verdict);
}

// False when the app or the URL is empty, or when the request could not be sent. Otherwise the
// outcome arrives in OnVerifyVexaJsConfig under the same guid.
bool VexaWebApiAccessor::VerifyVexaJsConfig(const VerifyJsConfigInfo& info, const Text& guid) {
  if (info.appId.IsEmpty() || info.curUrl.IsEmpty()) return false;
  Log(kLogInfo, "VerifyVexaJsConfig", MemoryLabel{"2D5xEY7hu9U"})
      << "appId:" << info.appId << ", env:" << info.appRunningEnv;
  auto request =
      NewRequest<MyMarketplaceVexaJsSdkConfig>(info.appId, info.appRunningEnv, TokenKindOf(info.appId, info.appRunningEnv));
  request->mWebviewVersion = GetWebviewVersionInUse(info.webviewId, info.appRunningEnv);
  request->mCurrentUrl = info.curUrl;
  request->mApiList = info.apiList;
  request->mIdSet = mIdSet;
  request->mWidth = info.width;
  request->mHeight = info.height;
  request->mWebviewId = info.webviewId;
  request->mSdkVersion = info.sdkVersion;
  request->mRefText = info.jsCallId;
  return SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnVerifyVexaJsConfig(KX_webservice::MarketplaceVexaJsSdkConfig& request) {
  Log(kLogInfo, "OnVerifyVexaJsConfig") << ReplyForLog{request};
  VexaJsConfigResult result;
  if (request.mSuccess) VexaApiParser::ParseVerifyJsSdkConfigResult(request.mResponseBody, result);
  Text error;
  // The error text stays empty when the configuration is accepted. The two log lines tell a
  // refusal by the marketplace from a request that failed, where the tracking and request ids help
  // to find it.
  if (!result.result) {
    error = ComposeWebErrorText(result.errorMsg, request);
    if (request.mSuccess)
      Log(kLogFailure, "OnVerifyVexaJsConfig", MemoryLabel{"2D5xEY7hu9V"})
          << "web return error. errorMsg: " << result.errorMsg;
    else
      Log(kLogFailure, "OnVerifyVexaJsConfig", MemoryLabel{"2D5xEY7hu9W"})
          << " errorMsg: " << result.errorMsg << ",trackingId:" << request.mTrackingId << ",reqId:" << request.mRequestId;
  }

  // The request is the only carrier of the question. A field added to VerifyJsConfigInfo has to be
  // copied into the request in VerifyVexaJsConfig and back here, or it reaches the core with its
  // default.
  VerifyJsConfigInfo info;
  info.appId = AskedAppId(request);
  info.curUrl = request.mCurrentUrl;
  info.apiList = request.mApiList;
  info.width = request.mWidth;
  info.height = request.mHeight;
  info.webviewId = request.mWebviewId;
  info.appRunningEnv = request.mRunningEnv;
  info.sdkVersion = request.mSdkVersion;
  info.jsCallId = request.mRefText;
  Core()->OnVerifyJsConfig(request.mVexaGuid, info, result, error, JsErrorCode(request, JsError::ConfigDenied));
}

bool VexaWebApiAccessor::JsOpenUrlRequest(const JsOpenUrlInfo& info, const Text& guid) {
  auto request =
      NewRequest<MyMarketplaceVexaJsSdkOpenExternal>(info.appId, info.runningEnv, TokenKindOf(info.appId, info.runningEnv));
  request->mCurrentUrl = info.curUrl;
  request->mUrl = info.url;
  request->mIdSet = mIdSet;
  request->mSessionFlag = info.sessionFlag;
  request->mRefText = info.jsCallId;
  return SendMarketplaceRequest(std::move(request), guid);
}

// Reads the reply first, then looks up the waiting call, and ends in one of two ways:
// openUrlSession opens the in-client browser directly, any other call goes through AskConsent.
// What opens is the address from the reply, not the one the page asked for.
void VexaWebApiAccessor::OnJsOpenUrlRequest(KX_webservice::MarketplaceVexaJsSdkOpenExternal& request) {
  Log(kLogInfo, "OnJsOpenUrlRequest") << ReplyForLog{request};
  JsApiControl verdict;
  Text redirectUrl, message;
  bool allowed = false;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseJsOpenUrlResult", request.mResponseBody, root) && Read(root, "result", allowed)) {
    if (!allowed) Read(root, "message", message);
    // Permission without an address is no permission: "result" true with an empty or missing
    // "redirect_url" ends as a refusal, with no message from the marketplace.
    allowed = allowed && Read(root, "redirect_url", redirectUrl) && !redirectUrl.IsEmpty();
    if (allowed) {
      Read(root, "popup", verdict.popup);
      VexaApiParser::ParseRatelimit(root, verdict);
    }
  }
  const JsSdkApiResult refused(JsErrorCode(request, JsError::OpenUrlFailed), {}, ComposeWebErrorText(message, request));

  std::optional<WaitingCall> waiting = TakeWaitingCall(request.mVexaGuid, "OnJsRequestOpenUrlDone");
  if (!waiting) return;
  // Has to come before ApiCall is made, since it may replace waiting->call.
  if (allowed) KeepVerdict(*waiting, verdict);
  QuolAppJsSdkHandler* sdk = Core()->GetJsSdkHandler();
  if (!sdk) return DeliverJsSdkCallResult(waiting->requestId, JsError::Failed);

  ApiCall call(*sdk, waiting->requestId, waiting->call);
  if (call.funcName == "openUrlSession") {
    UrlSessionInfo session;
    // Looked at before the refusal, so a missing session or a closed page gives Failed even when
    // the marketplace has refused.
    if (!sdk->CommonHandler().TakeUrlSession(request.mVexaGuid, session) || call.IsPageGone())
      return DeliverJsSdkCallResult(waiting->requestId, JsError::Failed);
    if (!allowed) return DeliverJsSdkCallResult(waiting->requestId, refused);
    session.url = redirectUrl;
    const bool isOpen = InClientBrowserHelper::GetInstance().OpenInClientBrowser(call.Page(), session);
    return DeliverJsSdkCallResult(call.requestId, isOpen ? JsError::Ok : JsError::Failed);
  }

  if (!allowed) return DeliverJsSdkCallResult(waiting->requestId, refused);
  // In the lobby the popup flag is ignored and no consent is needed. The lambda borrows
  // redirectUrl and verdict, so it may run only before this method returns.
  call.Finish(AskConsent(call, ConsentItem::OpenUrl, [&](JsCallConsentRequest& consent) {
    consent.url = redirectUrl;
    consent.needsConsent = call.runningEnv != kLobbyEnv && verdict.popup;
    consent.hostPerforms = true;
  }));
}

bool VexaWebApiAccessor::JsGetSupportedApisRequest(const JsReqBaseInfo& info, const Text& guid) {
  const int32_t tokenKind = TokenKindOf(info.appId, info.runningEnv);
  auto request = NewRequest<MyMarketplaceVexaJsSdkGetSupportedApis>(info.appId, info.runningEnv, tokenKind);
  request->mCurrentUrl = info.curUrl;
  request->mIdSet = mIdSet;
  request->mRefText = info.jsCallId;
  return SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnJsGetSupportedApisRequest(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis& request) {
  Log(kLogInfo, "OnJsGetSupportedApisRequest") << ReplyForLog{request};
  JsApiControl verdict;
  std::vector<Text> names;
  Json::Value root;
  // Entries without a readable "method" are skipped; they don't spoil the rest of the list.
  const bool answered = request.mSuccess && ParseReply("ParseJsSupportedApis", request.mResponseBody, root) &&
                        ForEachObject(root, "apis", [&](const Json::Value& api) {
                          if (Text name; Read(api, "method", name)) names.push_back(name);
                        });
  if (answered) VexaApiParser::ParseRatelimit(root, verdict);

  std::optional<WaitingCall> waiting = TakeWaitingCall(request.mVexaGuid, "OnJsRequestGetSupportedApisDone");
  if (!waiting) return;
  if (answered) {
    // Only the rate limit was read from this reply, so the popup flag kept here is the default
    // one.
    KeepVerdict(*waiting, verdict);
    return DeliverJsSdkCallResult(waiting->requestId, JsError::Ok, ComposeSupportedApisJson(names));
  }
  DeliverJsSdkCallResult(waiting->requestId,
                         {JsErrorCode(request, JsError::SupportedApisFailed), {}, ComposeWebErrorText({}, request)});
}

bool VexaWebApiAccessor::JsComposeCardRequest(const JsComposeCardInfo& info, const Text& guid) {
  // Always the app's own token kind, whatever the environment; the other requests here choose
  // theirs with TokenKindOf.
  auto request = NewRequest<MyMarketplaceVexaJsSdkComposeCard>(info.appId, info.runningEnv, kTokenOfApp);
  request->mCurrentUrl = info.curUrl;
  request->mMessage = info.message;
  request->mSignature = info.signature;
  request->mTimestamp = info.timestamp;
  request->mType = info.type;
  request->mPreviewCard = info.previewCard;
  request->mIdSet = mIdSet;
  request->mRefText = info.jsCallId;
  return SendMarketplaceRequest(std::move(request), guid);
}

// A failure is answered here, with the raw body passed along. A success is not: the call runs on
// through its handler under the same request id, and the answer is left to that.
void VexaWebApiAccessor::OnJsComposeCardRequest(KX_webservice::MarketplaceVexaJsSdkComposeCard& request) {
  Log(kLogInfo, "OnJsComposeCardRequest") << ReplyForLog{request};
  std::optional<WaitingCall> waiting = TakeWaitingCall(request.mVexaGuid, "OnJsRequestComposeCardDone");
  if (!waiting) return;
  if (!request.mSuccess)
    return DeliverJsSdkCallResult(waiting->requestId, {JsErrorCode(request, JsError::ComposeCardFailed),
                                                       request.mResponseBody, ComposeWebErrorText({}, request)});
  // The reply is what the API's own handlers work on.
  waiting->call.params = request.mResponseBody;
  Core()->PumpMsg_OnCallJsAPiHandler(waiting->call, waiting->requestId);
}

}  // namespace quol_apps
