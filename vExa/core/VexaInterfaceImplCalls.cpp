// The calls that wait: their verification, their handlers, and their replies.
#include "vExa/core/ConstantTables.h"
#include "vExa/core/JsSdkHandlerRegister.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/IVexaJSHandler.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"

namespace quol_apps {

void VexaInterfaceImpl::PostCall(std::function<void()> call) {
  mPostedCalls.push_back(std::move(call));
  if (mPostedCalls.size() == 1) PostTask([this] { RunNextCall(); });
}

void VexaInterfaceImpl::RunNextCall() {
  const uint64_t user = UserSerial();
  const std::function<void()> call = std::move(mPostedCalls.front());
  call();
  if (user != UserSerial()) return;  // the sign-off has dropped the others
  mPostedCalls.pop_front();
  if (!mPostedCalls.empty()) PostTask([this] { RunNextCall(); });
}

void VexaInterfaceImpl::PumpMsg_OnCallJsAPiHandler(const J2CAPIInfo& call, const Text& requestId) {
  PostCall([this, requestId, call] { HandleCallJsApiHandler(requestId, call); });
}

void VexaInterfaceImpl::HandleCallJsApiHandler(const Text& requestId, const JsApiCallInfo& call) {
  std::set<IVexaJSHandler*> handlers;
  if (!mRegister || !mRegister->FindJSApiHandlers(call.moduleName, call.funcName, handlers)) {
    Log(kLogFailure, "HandleCallJsApiHandler", MemoryLabel{"2D5xEY7QJ1Q"})
        << "moduleName: " << call.moduleName << ",funcName: " << call.funcName;
    Log(kLogInfo, "Refused") << ", there is no such API: " << call.funcName;
    FinishJsCall(requestId, {JsError::Failed, {}, {}}, {});
    return;
  }
  for (IVexaJSHandler* handler : handlers) {
    // The one before may have taken it out, and deleted it.
    if (!mRegister->IsRegistered(call.moduleName, call.funcName, handler)) continue;
    if (handler == mParts.jsSdkHandler.get()) {
      handler->OnCallJsSdkApi(requestId, call);
    } else {
      HostPtr<IVexaJSHandler>(handler).Call(&IVexaJSHandler::OnCallJsSdkApi, requestId, call);
    }
  }
}

void VexaInterfaceImpl::PumpMsg_OnSetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) {
  PostTask([this, requestId, result] { OnSetJsSdkCallResult(requestId, result); });
}

// A late or repeated result finds no call.
void VexaInterfaceImpl::OnSetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) {
  if (const PendingCall call = mPendingCalls.Find(requestId)) FinishJsCall(requestId, result, call->funcName);
}

// The one end of a waiting call. The entry goes first: while the host runs the reply, nothing may answer the call again.
void VexaInterfaceImpl::FinishJsCall(const Text& requestId, const JsSdkApiResult& result, const Text& apiName) {
  const PendingCall call = mPendingCalls.Take(requestId);
  if (!call) return;
  const bool isAbroad = HasMovedAbroad(call->appId, call->webviewId, call->curUrl);
  if (!mUISink) return;
  const JsSdkApiResult failed(JsError::Failed, {}, {});
  const JsSdkApiResult& told = isAbroad ? failed : result;  // which may be long
  mUISink->OnJsSdkCallDone(
      requestId, VexaUtil::ComposeJsApiRespJson(call->jsCallId, told.errCode, told.result, told.extraErrMsg, apiName));
}

void VexaInterfaceImpl::PumpMsg_OnJsCallDone(const Text& requestId, const Text& reply) {
  PostTask([this, requestId, reply] {
    if (mUISink) mUISink->OnJsSdkCallDone(requestId, reply);
  });
}

void VexaInterfaceImpl::OnVerifyJsCall(const Text& requestId, bool success, const JsApiControl& verdict,
                                       const Text& extraErrMsg, int32_t errorCode) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnVerifyJsCall", MemoryLabel{"2D5xEY7QJ1P"})
      << ",reqId: " << requestId << ",success: " << success << ", type:" << errorCode << ", msg:" << extraErrMsg;
  PendingCall call = mPendingEvents.Find(requestId);
  if (!call) call = SetPendingJsCallState(requestId, verdict.popup);
  if (!call) {
    Log(kLogInfo, "OnVerifyJsCall") << ", cannot find reqId";
    return;
  }
  if (success) KeepVerdict(*call, verdict);  // a failed check has none: its "popup" would end the prompts
  HandleOnVerifyJsCall(requestId, success, extraErrMsg, errorCode);
}

VexaInterfaceImpl::CheckScope VexaInterfaceImpl::VerdictScopeOf(const J2CAPIInfo& call) const {
  return call.isAppConnectedAfterMeeting ? ScopeOf(call.appId, call.runningEnv, call.webviewId)
                                         : CheckScope{call.runningEnv, call.webviewId, false};
}

// Where the check of the next call will look. Of "shareApp" and "sendAppInvitation" it is the event's.
void VexaInterfaceImpl::KeepVerdict(const J2CAPIInfo& call, const JsApiControl& verdict) {
  const CheckScope scope = VerdictScopeOf(call);
  UpdateJsCallVerifyCache(call.appId, scope.webviewId, scope.env, ConfiguredNameOf(VerdictNameOf(call)), verdict);
}

bool VexaInterfaceImpl::IsAllowedMeanwhile(const Text& requestId) {
  PendingCall call = mPendingEvents.Find(requestId);
  if (!call) call = mPendingCalls.Find(requestId);
  if (!call) return true;  // it waits no longer
  const CheckScope scope = VerdictScopeOf(*call);
  JsApiControl* verdict =
      mRunningApps.FindCallVerdict({call->appId, scope.env, scope.webviewId}, ConfiguredNameOf(VerdictNameOf(*call)));
  if (!verdict || !verdict->IsFree(Kor::Time::Now())) return false;
  SetPendingJsCallState(requestId, verdict->popup);
  return true;
}

void VexaInterfaceImpl::HandleOnVerifyJsCall(const Text& requestId, bool success, const Text& extraErrMsg,
                                             int32_t errorCode) {
  ModuleLock::Hold hold;
  if (const PendingCall event = mPendingEvents.Take(requestId)) {  // nobody answers it, so it waits no longer
    Log(kLogInfo, "HandleOnVerifyJsCall") << ", Js Api Call end, reqId:" << requestId << ", success:" << success;
    if (success) PostJsEvent(*event);
    if (!success) Log(kLogInfo, "Refused") << ", an event, by the marketplace: " << event->eventName;
    return;
  }
  const PendingCall call = mPendingCalls.Find(requestId);
  if (!call) {
    Log(kLogInfo, "HandleOnVerifyJsCall") << ", cannot find reqId:" << requestId;
  } else if (success) {
    HandleCallJsApiHandler(requestId, *call);
  } else {
    mPendingCalls.Take(requestId);
    PumpMsg_OnJsCallDone(requestId, VexaUtil::ComposeJsApiRespJson(call->jsCallId, errorCode, {}, extraErrMsg, {}));
  }
}

void VexaInterfaceImpl::UpdateJsCallVerifyCache(const Text& appId, const Text& webviewId, VExaRunningEnv env,
                                                const Text& name, const JsApiControl& verdict) {
  mRunningApps.KeepCallVerdict({appId, env, webviewId}, name, verdict);
}

bool VexaInterfaceImpl::GetPendingJsCall(const Text& requestId, J2CAPIInfo& call) const {
  const PendingCall waiting = mPendingCalls.Find(requestId);
  if (waiting) call = *waiting;
  return waiting != nullptr;
}

J2CAPIInfo VexaInterfaceImpl::FindPendingCallOfPage(const Text& jsCallId) const {
  PendingCall newest;
  for (const auto& [requestId, call] : mPendingCalls.All())
    if (call->jsCallId == jsCallId && (!newest || newest->callTime < call->callTime)) newest = call;
  return newest ? *newest : J2CAPIInfo();
}

WaitingCalls::Call VexaInterfaceImpl::SetPendingJsCallState(const Text& requestId, uint32_t popup) {
  PendingCall waiting = mPendingCalls.Find(requestId);
  if (!waiting || waiting->popup == popup) return waiting;
  auto changed = std::make_shared<J2CAPIInfo>(*mPendingCalls.Take(requestId));
  changed->popup = popup;
  mPendingCalls.Add(requestId, changed);
  return changed;
}

void VexaInterfaceImpl::AddPendingWebRequest(const Text& webRequestId, const Text& requestId, const J2CAPIInfo& call) {
  mPendingWebRequests.insert_or_assign(webRequestId, PendingWebRequest{requestId, call, ++mWebRequestCount});
}

bool VexaInterfaceImpl::TakePendingWebRequest(const Text& webRequestId, Text& requestId, J2CAPIInfo& call) {
  auto waiting = mPendingWebRequests.extract(webRequestId);
  if (waiting.empty()) return false;
  requestId = std::move(waiting.mapped().jsReqId);
  call = std::move(waiting.mapped().call);
  return true;
}

}  // namespace quol_apps
