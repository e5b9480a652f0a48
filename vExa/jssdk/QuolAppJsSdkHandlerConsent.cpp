// The user's consent to a page's call, and the calls that the host carries out.
#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsApiTable.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr ptrdiff_t kMostPromptsOfAnApp = 100;  // that the user has not answered yet

}  // namespace

JsCallConsentRequest::JsCallConsentRequest(const JsApiCallInfo& call, ConsentItem item, ConsentDecision remembered)
    : appId(call.appId),
      appName(call.appDisplayName),
      webviewId(call.webviewId),
      consentItem(item),
      rememberedDecision(remembered) {}

HostPtr<IVexaServiceUISink> QuolAppJsSdkHandler::GetVexaServiceUISink(VExaRunningEnv env) const {
  Log(kLogInfo, "GetVexaServiceUISink") << ", runningEnv:" << env;
  const auto sink = Cache()->GetServiceUISink(env);
  if (!sink) Log(kLogInfo, "GetVexaServiceUISink") << ", cannot find vexa UI sink ";
  return sink;
}

ConsentDecision QuolAppJsSdkHandler::FindRememberedConsent(VExaRunningEnv env, const Text& appId, ConsentItem item) const {
  auto found = mRememberedConsents.find({env, appId, item});
  return found == mRememberedConsents.end() ? ConsentDecision::None : found->second;
}

void QuolAppJsSdkHandler::ForgetConsents(VExaRunningEnv env, const Text& appId) {
  std::erase_if(mRememberedConsents, [&](const auto& entry) {
    return std::get<VExaRunningEnv>(entry.first) == env && std::get<Text>(entry.first) == appId;
  });
}

void QuolAppJsSdkHandler::ForgetMeetingConsents() {
  std::erase_if(mRememberedConsents, [](const auto& entry) { return IsMeetingEnv(std::get<VExaRunningEnv>(entry.first)); });
}

Answered QuolAppJsSdkHandler::BeginJsCallConsent(ApiCall& call, JsCallConsentRequest& request) {
  if (!Core()->FindPendingJsCall(call.requestId)) {
    Log(kLogInfo, "BeginJsCallConsent") << ", its user has signed off, appId:" << call.appId;
    ForgetCall(call.requestId, JsError::Failed);
    return call.Later();
  }
  if (request.rememberedDecision != ConsentDecision::None || !request.needsConsent)
    return ContinueJsCallAfterConsent(call, request, JsError::Ok);

  if (call.IsPageGone()) return call.Fail(JsError::Failed);
  if (std::ranges::count(mUndecided, call.appId, [](const auto& prompt) { return prompt.second.appId; }) >=
      kMostPromptsOfAnApp) {
    Log(kLogInfo, "BeginJsCallConsent") << ", too many open prompts, appId:" << call.appId << ", funcName:" << call.funcName;
    return call.Fail(JsError::TooManyWaitingCalls);
  }

  // First, because the host may have the answer before the prompt's call returns.
  mInExtendedProcessing.insert(call.requestId);
  mUndecided[call.requestId] = call.Page();
  // What he agrees to is for this meeting alone.
  const bool isForMeeting = HasTrait(call.funcName, JsApiTrait::kEndsMeeting) && MainClient() && MainClient()->IsInMeeting();
  if (isForMeeting || request.consentItem == ConsentItem::LaunchInCurrentMeeting) mCallsInMeeting.insert(call.requestId);
  SendExtendedProcessingEvent(call, "extended_processing_begin");
  if (call.IsPageGone()) return call.Later();  // it went just now, and its end answers the call
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::ShowJsCallConsent, call.requestId, request);
  return call.Later();
}

Answered QuolAppJsSdkHandler::ContinueJsCallAfterConsent(ApiCall& call, const JsCallConsentRequest& request, int32_t error) {
  if (error != JsError::Ok) return call.Fail(error);
  if (request.rememberedDecision == ConsentDecision::Declined) return call.Fail(JsError::DeniedByUser);

  if (request.hostPerforms) {
    if (call.funcName == "openUrl") {
      const bool opened = VexaInterfaceImplV2::GetInstance().OpenUrlInSystemBrowser(request.url, call.runningEnv);
      return opened ? call.Ok() : call.Fail(JsError::OpenUrlFailed);
    }
    HostPtr<IVexaServiceUISink> sink = call.Sink();
    if (!sink) return call.Fail(JsError::Failed);
    sink.Call(&IVexaServiceUISink::RunJsCallInUI, call.requestId, call.runningEnv, request);
    return call.Later();
  }
  const JsApi* api = FindJsApi(call.funcName);
  if (!api || !api->afterwards) {
    Log(kLogFailure, "ContinueJsCallAfterConsent") << ", nothing follows the consent, funcName:" << call.funcName;
    return call.Fail(JsError::Failed);
  }
  call.consent = request;
  return api->afterwards(call);
}

// What a body has put aside for the time after the consent.
void QuolAppJsSdkHandler::ForgetCall(const Text& requestId, int32_t code) {
  mUndecided.erase(requestId);
  mCallsInMeeting.erase(requestId);
  mMeetingHandler->ForgetCall(requestId, code);
  mCommonHandler->ForgetCall(requestId, code);
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper()) meeting->DropSettingsRequest(requestId);
}

void QuolAppJsSdkHandler::OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t error,
                                                         const JsCallConsentRequest& request) {
  Log(kLogInfo, "OnJsSdkCallConsentResultFromUI")
      << " ,JsCallErrorType = " << error << " , action = " << static_cast<uint32_t>(request.consentItem)
      << ", bRememberConsentState = " << request.rememberDecision << " ";
  const WaitingCalls::Call waiting = Core()->FindPendingJsCall(requestId);
  if (!mUndecided.erase(requestId) || !waiting) return;

  const bool always = HasTrait(waiting->funcName, JsApiTrait::kIsAskedOnce);
  const ConsentKey key{waiting->runningEnv, waiting->appId, request.consentItem};
  if (error == JsError::Ok && (request.rememberDecision || always)) mRememberedConsents[key] = ConsentDecision::Allowed;
  if (error == JsError::DeniedByUser && request.rememberDecision) mRememberedConsents[key] = ConsentDecision::Declined;

  GoOn(requestId, [=, this, picture = mCommonHandler->TakePicture(requestId)](ApiCall& call) {
    mCommonHandler->KeepPicture(requestId, picture);
    return ContinueJsCallAfterConsent(call, request, error);
  });
}

// What the user or the other process has allowed may be much work, and the thread that tells us is the user interface's.
void QuolAppJsSdkHandler::GoOn(const Text& requestId, std::function<Answered(ApiCall&)> body) {
  Core()->PostTask([=, this] {
    const WaitingCalls::Call waiting = Core()->FindPendingJsCall(requestId);
    if (!waiting) return;
    ApiCall call(*this, requestId, *waiting);
    call.Finish(body(call));
  });
}

void QuolAppJsSdkHandler::OnJsSdkCallReturnFromUI(Text requestId, int32_t error, Text text, JsCallUIResult result) {
  Log(kLogInfo, "OnJsSdkCallReturnFromUI") << " ,JsCallErrorType = " << error << " , action = " << result.action << " ";
  if (error == JsError::Ok && IsUndecided(requestId)) {
    Log(kLogFailure, "OnJsSdkCallReturnFromUI") << ", the user has not agreed yet, reqId:" << requestId;
    return;
  }
  // Now, because a sign-off ends the call but not the client's work.
  mCommonHandler->FinishSetVirtualBackground(requestId, error);
  GoOn(requestId, [=](ApiCall& call) {
    call.consent.consentItem = static_cast<ConsentItem>(result.action);
    call.hostText = text;
    const JsApi* api = FindJsApi(call.funcName);
    const bool goesOn = error == JsError::Ok && api && api->afterwards;
    const Answered answered = goesOn ? api->afterwards(call) : call.Answer(error);
    call.result.extraErrMsg = text;
    return answered;
  });
}

void QuolAppJsSdkHandler::OnCallAnswered(const Text& requestId, int32_t code) {
  ForgetCall(requestId, code);
  if (mInExtendedProcessing.erase(requestId))
    if (const WaitingCalls::Call call = Core()->FindPendingJsCall(requestId))
      SendExtendedProcessingEvent(*call, "extended_processing_end");
}

void QuolAppJsSdkHandler::OnCallDropped(const Text& requestId) {
  ForgetCall(requestId, JsError::Failed);
  mInExtendedProcessing.erase(requestId);
}

// A page ends in the middle of other work, so what may call out is left to the worker loop.
void QuolAppJsSdkHandler::EndPromptsOfGonePages() {
  VexaInterfaceImpl* core = Core();
  std::erase_if(mUndecided, [&](const auto& prompt) {
    const auto& [requestId, page] = prompt;
    if (!core->IsGone(page)) return false;
    Log(kLogInfo, "EndPromptsOfGonePages") << ", appId:" << page.appId << ", reqId:" << requestId;
    mInExtendedProcessing.erase(requestId);
    core->PostTask([requestId = requestId] { DeliverJsSdkCallResult(requestId, JsError::Failed); });
    return true;
  });
}

void QuolAppJsSdkHandler::SendExtendedProcessingEvent(const J2CAPIInfo& call, const char* action) {
  Text data;
  if (!call.jsCallId.IsEmpty()) {
    Json::Value json;
    json["jsCallId"] = ToJson(call.jsCallId);
    json["action"] = action;
    data = VexaUtil::JsonToString(json);
  }
  Core()->TriggerJsEventToPage(call.Page(), "onExtendedProcessing", data);
}

}  // namespace quol_apps
