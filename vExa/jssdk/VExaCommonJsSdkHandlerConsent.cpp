// The common APIs once the user has agreed, or the host has carried them out.
#include <algorithm>
#include <iterator>

#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

using Handler = VExaCommonJsSdkHandler;

int RemoveBackground(Handler&, ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->RemoveVirtualBackground()) return call.Fail(JsError::BackgroundNotChanged);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBackgroundRemoved);
  return call.Ok();
}

int SetBlur(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = meeting->SetBlurBackground()) return call.Fail(code);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBlurSet);
  return call.Ok();
}

int SwitchMeeting(Handler& handler, ApiCall& call) {
  JoinLeaveMeetingInfo info;
  VexaServiceHelperConf* meeting = call.runningEnv == kMeetingEnv ? call.MeetingServices() : nullptr;
  if (!handler.TakeMeetingSwitch(call.requestId, info) || !meeting) return call.Fail(JsError::Failed);
  return call.funcName == "joinMeeting" ? meeting->JoinMeeting(call, info) : meeting->LeaveMeeting(call, info);
}

int ReadBackground(Handler&, ApiCall& call) {
  Text id;
  if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->HasVirtualBackgroundItem(id)) return call.Fail(JsError::BadArguments);
  Text thumbnail, image, json;
  if (!meeting->GetVirtualBackgroundItemInfo(id, thumbnail, image)) return call.Fail(JsError::Failed);
  const int32_t code = ComposeVirtualBackgroundDataJson(thumbnail, image, json);
  return code ? call.Fail(code) : call.Ok(json);
}

int DeleteBackground(Handler& handler, ApiCall& call) {
  Text id;
  if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
  return call.Answer(handler.DeleteVirtualBackground(id));
}

int SetAutoOpenState(Handler&, ApiCall& call) {
  bool opens = false;
  if (!call.args.Read("autoOpen", opens)) return call.Fail(JsError::BadArguments);
  VexaServiceHelper* services = call.Services();
  return services ? services->SetAutoOpenState(call, opens ? kAutoOpenAlways : kAutoOpenOff) : call.Fail(JsError::Failed);
}

constexpr struct {
  const char* api;
  int (*finish)(Handler&, ApiCall&);
} kContinuations[] = {
    {"removeVirtualBackground", RemoveBackground},
    {"getVirtualBackgroundData", ReadBackground},
    {"deleteVirtualBackground", DeleteBackground},
    {"joinMeeting", SwitchMeeting},
    {"leaveMeeting", SwitchMeeting},
    {"setAutoOpenState", SetAutoOpenState},
};

}  // namespace

int VExaCommonJsSdkHandler::ContinueJsCallAfterConsent(ApiCall& call, ConsentItem item) {
  if (call.result.errCode != JsError::Ok) return call.Done();
  // The host has set the picture; a blur is ours to set.
  if (call.funcName == "setVirtualBackground") return item == ConsentItem::BlurBackground ? SetBlur(call) : call.Done();
  if (call.funcName == "addVirtualBackground") return ContinueAddVirtualBackground(call);
  auto found = std::find_if(std::begin(kContinuations), std::end(kContinuations),
                            [&](const auto& continuation) { return call.funcName == continuation.api; });
  return found == std::end(kContinuations) ? call.Done() : found->finish(*this, call);
}

}  // namespace quol_apps
