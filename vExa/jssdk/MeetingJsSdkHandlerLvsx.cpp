// An app's control over the stream of the meeting's media that it gets.
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// `act` gets the meeting's services and returns the result's code.
template <class Act>
Answered InMeeting(ApiCall& call, int32_t elsewhere, Act&& act) {
  // The main client has a code of its own; any other place outside the meeting gets the code that
  // the caller chose as `elsewhere`.
  if (call.runningEnv == kMainClientEnv) return call.Fail(JsError::OnlyInMeeting);
  if (call.runningEnv != kMeetingEnv) return call.Fail(elsewhere);
  VexaServiceHelperConf* services = call.MeetingServices();
  // `act` runs only when both the services and the meeting are there, which is why j2cStartLVSX
  // can use call.Meeting() without a check.
  const int32_t code = services && call.Meeting() ? act(*services) : int32_t{JsError::Failed};
  return call.Answer(code);
}

}  // namespace

Answered MeetingJsSdkHandler::j2cStartLVSX(ApiCall& call) {
  return InMeeting(call, JsError::LvsxStartFailed, [&](VexaServiceHelperConf& services) -> int32_t {
    // The feature is tested before the block, so an app that fails both gets LvsxDisabled. Both
    // are logged, but only the block is also shown to the user interface.
    if (!call.Meeting()->IsLvsxFeatureEnabled()) {
      services.Streams().WriteLvsxDiagLog(kDiagFeatureOff, call.appId,
                                          "feature disabled on web setting or unsupported meeting");
      return JsError::LvsxDisabled;
    }
    if (services.Streams().IsLvsxAppBlocked(call.appId)) {
      services.Streams().WriteLvsxDiagLog(kDiagBlocked, call.appId, "app is blocked for this meeting");
      services.Streams().NotifyLvsxAppStatusToUI(call.appId, kLvsxRefused);
      return JsError::BlockedOnWeb;
    }
    return services.StartLvsx(call.appId) ? JsError::Ok : JsError::LvsxStartFailed;
  });
}

Answered MeetingJsSdkHandler::j2cStopLVSX(ApiCall& call) {
  return InMeeting(call, JsError::Failed, [&](VexaServiceHelperConf& services) -> int32_t {
    return services.StopLvsx(call.appId) ? JsError::Ok : JsError::Failed;
  });
}

Answered MeetingJsSdkHandler::j2cPauseLVSX(ApiCall& call) {
  return InMeeting(call, JsError::Failed, [&](VexaServiceHelperConf& services) {
    // Starts as Failed, so that the call fails unless PauseLvsx writes another code. Resuming
    // works the same way.
    int32_t code = JsError::Failed;
    services.PauseLvsx(call.appId, code);
    return code;
  });
}

Answered MeetingJsSdkHandler::j2cResumeLVSX(ApiCall& call) {
  return InMeeting(call, JsError::Failed, [&](VexaServiceHelperConf& services) {
    int32_t code = JsError::Failed;
    services.ResumeLvsx(call.appId, code);
    return code;
  });
}

Answered MeetingJsSdkHandler::j2cGetLVSXStatus(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  // Without a meeting the answer is a success that has no lvsxStatus, so a page must be ready for
  // the field to be absent. This call doesn't go through InMeeting and doesn't test the
  // environment.
  if (!call.Meeting()) return call.Ok();
  Json::Value answer;
  answer["lvsxStatus"] = services->Streams().GetLvsxStatus(call.appId);
  return call.Ok(answer);
}

}  // namespace quol_apps
