#include "vExa/jssdk/QuolAppJsSdkHandler.h"

#include <utility>

#include "vExa/core/EndRecord.h"
#include "vExa/core/IVexaJSRegister.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsApiTable.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

QuolAppJsSdkHandler::QuolAppJsSdkHandler()
    : mMeetingHandler(std::make_unique<MeetingJsSdkHandler>()),
      mPreMeetingHandler(std::make_unique<PreMeetingJsSdkHandler>()),
      mCommonHandler(std::make_unique<VExaCommonJsSdkHandler>()) {}

QuolAppJsSdkHandler::~QuolAppJsSdkHandler() {
  if (IVexaJSRegister* registry = Core()->GetJSRegister()) registry->UnRegisterJSApiHandler(this);
}

void QuolAppJsSdkHandler::RegisterJsAPI() {
  IVexaJSRegister* registry = Core()->GetJSRegister();
  if (!registry) return;
  for (const JsApi& api : AllJsApis()) registry->RegisterJSApiHandler({}, api.name, this);
}

bool QuolAppJsSdkHandler::IsMeetingApi(const Text& name) const {
  const JsApi* api = FindJsApi(name);
  return api && api->family == JsApiFamily::kMeeting;
}

void QuolAppJsSdkHandler::OnCallJsSdkApi(const Text& requestId, const JsApiCallInfo& info) {
  const JsApi* api = FindJsApi(info.funcName);
  if (!api) return DeliverJsSdkCallResult(requestId, JsError::NoSuchApi);

  ApiCall call(*this, requestId, info);
  if (call.params.GetLength() >= VexaUtil::kLongText) call.args.Json();  // now, so that no body calls out by reading them
  if (Has(api->traits, JsApiTrait::kNeedsPage) && call.IsPageGone()) return call.Finish(call.Fail(JsError::Failed));
  // A page that is no app may ask from everywhere.
  const bool outOfPlace = api->family == JsApiFamily::kMeeting && !IsMeetingEnv(call.runningEnv) && !call.appId.IsEmpty();
  if (IsMeetingEnv(call.runningEnv)) mCallsInMeeting.insert(requestId);
  const Answered answered = outOfPlace ? call.Fail(JsError::OnlyInMeeting) : api->body(call);
  if (!answered.IsNow())
    Log(kLogInfo, "OnCallJsSdkApi") << ",moduleName: " << call.moduleName << ",funcName: " << call.funcName << " ";
  call.Finish(answered);
}

// Behind the calls that were accepted before: those are carried out, or begin to wait, first.
void QuolAppJsSdkHandler::EndCallsInMeeting() {
  Core()->PostCall([] {
    QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
    if (!sdk) return;
    for (const Text& requestId : std::exchange(sdk->mCallsInMeeting, {})) {
      const WaitingCalls::Call call = Core()->FindPendingJsCall(requestId);
      if (!call) continue;
      // The call that is ending the meeting just now has its own answer.
      if (HasTrait(call->funcName, JsApiTrait::kEndsMeeting) && !sdk->mUndecided.contains(requestId)) continue;
      Log(kLogInfo, "EndCallsInMeeting") << ", appId:" << call->appId << ", funcName:" << call->funcName;
      const bool launches = call->funcName == "launchAppInMeeting";
      DeliverJsSdkCallResult(requestId, launches ? JsError::LaunchInMeetingFailed : JsError::Failed);
    }
    sdk->ForgetMeetingConsents();  // also for a page that stays
  });
}

void QuolAppJsSdkHandler::OnSignOff() {
  const ConsentsOfUser ended = EndRecord<ConsentsOfUser>(*this);
  for (const auto& [requestId, page] : ended.mUndecided)
    mCommonHandler->FinishSetVirtualBackground(requestId, JsError::Failed);
  mMeetingHandler->OnSignOff();
  mPreMeetingHandler->OnSignOff();
  mCommonHandler->OnSignOff();
}

QuolAppJsSdkHandler* GetQuolAppJsSdkHandler() { return Core()->GetJsSdkHandler(); }

MeetingJsSdkHandler* GetMeetingJsSdkHandler() {
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  return sdk ? &sdk->MeetingHandler() : nullptr;
}

}  // namespace quol_apps
