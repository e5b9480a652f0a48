// Pictures behind my video and in front of it.
#include "platform/FileName.h"
#include "platform/HostContext.h"
#include "platform/Rect64.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

using Pt = VexaServiceHelperPt;

// The main client's pages are served by the meeting's process, which first says whether the change is possible.
Answered ForwardToMeeting(ApiCall& call, const std::function<bool(Pt& services)>& forward) {
  Pt* services = call.MainClientServices();
  // The call stays open only if the forward went out. Without services, or when sending fails, it
  // ends here at once, because no answer could follow.
  return services && forward(*services) ? call.Later() : call.Fail(JsError::Failed);
}

// Serves a background call in whichever process it arrived. In the main client `forward` is sent
// and `serve` never runs; elsewhere `serve` runs only after the check has returned 0. Both are
// used before this returns and are not kept, so they may refer to the caller's locals.
template <class Serve>
Answered InMeeting(ApiCall& call, const std::function<bool(Pt& services)>& forward, Serve&& serve) {
  if (call.runningEnv == kMainClientEnv) return ForwardToMeeting(call, forward);
  // The argument is true for removeVirtualBackground alone. Calls that merely list or read
  // backgrounds go through this check too, and fail with its code.
  const int32_t code = CheckCanSetVirtualBackground(call.funcName == "removeVirtualBackground");
  if (!code) return serve();
  Log(kLogFailure, "CheckCanSetVirtualBackground") << ", api:" << call.funcName << ", errType = " << code;
  return call.Fail(code);
}

// Sends the request id and the action, but none of the page's arguments. The call is captured by
// reference, so the function has to run before the body returns.
std::function<bool(Pt&)> Check(const ApiCall& call, Pt::VBAction action) {
  return [&call, action](Pt& services) { return services.SendIpcToConfToCheckVB(call.requestId, action); };
}
// Unlike Check, this also sends the web view's id and, where the action needs it, data. The data
// is copied into the function; the call is still held by reference.
std::function<bool(Pt&)> Handle(const ApiCall& call, Pt::VBAction action, const Text& data = {}) {
  return [&call, action, data](Pt& services) {
    return services.SendIpcToConfToHandleVB(call.requestId, data, action, call.webviewId);
  };
}

// The name of the background that the page names.
bool FindBackground(const ApiCall& call, Text& name) {
  Text id;
  // The order matters: the id is filled first, and the meeting is asked for the name only when
  // there is one. A missing id, no meeting and an id without data all give false, which the
  // callers turn into BadArguments.
  return call.args.ReadNonEmpty("backgroundId", id) && call.Meeting() &&
         call.Meeting()->GetVirtualBackgroundItemData(id, name);
}

}  // namespace

// --- Backgrounds

Answered MeetingJsSdkHandler::j2cSetVirtualBackground(ApiCall& call) {
  bool blur = false;
  if (!call.args.IsObject()) return RefuseCall(call, __func__, JsError::BadArguments, " Image parse failed.");
  call.args.Read("blur", blur);
  // The action follows `blur`: true asks about kSetBlur, false about kSetVB. This comes before the
  // local check, which is meant for the meeting's process.
  if (call.runningEnv == kMainClientEnv) return ForwardToMeeting(call, Check(call, blur ? Pt::kSetBlur : Pt::kSetVB));
  if (const int32_t code = CheckCanSetVirtualBackground(false)) {
    Log(kLogFailure, "j2cSetVirtualBackground") << " SetVirtualBackground, isBlur =" << blur << ", errType = " << code;
    return call.Fail(code);
  }
  // Nothing has changed up to here. The common handler takes over with the consent, and its result
  // becomes this body's.
  return call.sdk.CommonHandler().ShowConsentForSetVB(call);
}

Answered MeetingJsSdkHandler::j2cRemoveVirtualBackground(ApiCall& call) {
  return InMeeting(call, Check(call, Pt::kRemoveVB),
                   [&] { return call.sdk.CommonHandler().j2cRemoveVirtualBackground(call); });
}

Answered MeetingJsSdkHandler::j2cAddVirtualBackground(ApiCall& call) {
  return InMeeting(call, Check(call, Pt::kAddVB),
                   [&] { return call.sdk.CommonHandler().HandleAddVBBeforeShowConsent(call); });
}

Answered MeetingJsSdkHandler::j2cDeleteVirtualBackground(ApiCall& call) {
  // The page's raw arguments go along, because the background's id is in them and the lookup below
  // does not run in the main client.
  return InMeeting(call, Handle(call, Pt::kCheckDeleteVB, call.params), [&] {
    Text name;
    if (!FindBackground(call, name)) return call.Fail(JsError::BadArguments);
    return call.sdk.CommonHandler().j2cDeleteVirtualBackground(call, name);
  });
}

Answered MeetingJsSdkHandler::j2cGetVirtualBackgroundData(ApiCall& call) {
  return InMeeting(call, Check(call, Pt::kGetVBData), [&] {
    // The name itself is not used. The lookup only makes sure that the id leads to a background
    // before the common handler gets the call.
    Text name;
    if (!FindBackground(call, name)) return call.Fail(JsError::BadArguments);
    return call.sdk.CommonHandler().j2cGetVirtualBackgroundData(call);
  });
}

Answered MeetingJsSdkHandler::j2cGetVirtualBackgrounds(ApiCall& call) {
  return InMeeting(call, Handle(call, Pt::kListVB), [&] {
    VexaServiceHelperConf* services = call.MeetingServices();
    return services ? call.Ok(services->ComposeVirtualBackgroundListJson()) : call.Fail(JsError::Failed);
  });
}

Answered MeetingJsSdkHandler::j2cGetCurrentVirtualBackground(ApiCall& call) {
  return InMeeting(call, Handle(call, Pt::kGetCurrentVB), [&] {
    Text json;
    return call.sdk.CommonHandler().ComposeCurrentVirtualBackgroundJson(json) ? call.Ok(json) : call.Fail(JsError::Failed);
  });
}

Answered MeetingJsSdkHandler::j2cQxLogVirtualBackgroundTelemetry(ApiCall& call) {
  VBTelemetryEvent event;
  // Parsed before any service is asked for, so an unreadable record ends as BadArguments in either
  // process.
  if (!VexaUtil::ParseJ2CQxLogVirtualBackgroundTelemetry(call.params, event)) return call.Fail(JsError::BadArguments);
  VexaServiceHelper* services = call.Services();
  if (!services) return call.Fail(JsError::Failed);
  // A meeting in another process would only hand the record back to the main client.
  const bool isForMeeting = IsDelegateStateReady(services->GetVExaRunningEnv()) && VexaInterfaceImpl::GetMeetingHelper();
  // Just one way is tried: if the meeting is chosen and does not take the record, the call fails
  // without turning to the main client.
  const bool isLogged = isForMeeting ? call.Meeting() && call.Meeting()->SendTelemetryEvent(event)
                                     : call.MainClient() && call.MainClient()->LogVirtualBackgroundTelemetry(event);
  return isLogged ? call.Ok() : call.Fail(JsError::Failed);
}

// --- Between participants

Answered MeetingJsSdkHandler::j2cShareVirtualBackground(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text id, thumbnail, image;
  if (!meeting) return call.Fail(JsError::Failed);
  // Comes before the arguments are read, so in a webinar the page gets NotInThisMeeting even if it
  // named no background.
  if (meeting->IsWebinar()) return call.Fail(JsError::NotInThisMeeting);
  if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
  if (!meeting->HasVirtualBackgroundItem(id) || !meeting->GetVirtualBackgroundItemInfo(id, thumbnail, image))
    return call.Fail(JsError::NoSuchBackground);
  if (!meeting->GetSelectedVirtualBackgroundType(id)) return call.Fail(JsError::BackgroundIsNoImage);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::ShowShareVirtualBackground, call, thumbnail, image);  // the user chooses who gets it
  // Tells the page that the dialog was requested, not that anybody has received the picture.
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cGetSharedBackground(ApiCall& call) {
  // Without a meeting this test is passed over, and the missing services decide below.
  if (call.Meeting() && call.Meeting()->IsWebinar()) return call.Fail(JsError::NotInThisMeeting);
  VexaServiceHelperConf* services = call.MeetingServices();
  return services ? services->Backgrounds().GiveToPage(call) : call.Fail(JsError::Failed);
}

// --- The foreground

namespace {

constexpr int32_t kInFrontOfAll = INT32_MAX;
constexpr const char* kNoServices = " Failed to get VexaServiceHelper.";
constexpr const char* kOldFileStays = " Failed deletion of a previous persistent virtual foreground";

// An app that draws into the whole picture has no use for a foreground.
bool DrawsItself(const char* method, VexaServiceHelperConf& services, const Text& appId) {
  // Any view at all rules the foreground out, and its name goes to the log; an empty one lets the
  // caller go on.
  const Text view = services.GetRenderedAppView(appId);
  if (!view.IsEmpty()) Log(kLogFailure, method) << " Incorrect Layers render type = " << view;
  return !view.IsEmpty();
}

// Makes the folder in which the host keeps a saved foreground.
bool PrepareVirtualForegroundResource() {
  const Kor::CFileName folder(Kor::GetQuolVideoForegroundCustomPath());
  // A folder that is there already counts as success, so this may run before each saved
  // foreground.
  if (!folder.IsExists() && !MakeDirectory(folder)) {
    Log(kLogFailure, "PrepareVirtualForegroundResource") << " filePath is empty";
    return false;
  }
  Log(kLogInfo, "PrepareVirtualForegroundResource") << " Directory has been created for Virtual Foreground.'";
  return true;
}

}  // namespace

Answered MeetingJsSdkHandler::j2cSetVirtualForeground(ApiCall& call) {
  Log(kLogInfo, "j2cSetVirtualForeground") << " reqId:" << call.requestId << ", appName:" << call.appDisplayName;
  if (IsVirtualForegroundApiDisabled()) return call.Fail(JsError::ForegroundApisUnavailable);
  VexaServiceHelperConf* services = call.MeetingServices();
  VexaImageParas image;
  if (!services) return RefuseCall(call, __func__, JsError::Failed, kNoServices);
  if (!ParseJ2CDrawImageParas(call, image))
    return RefuseCall(call, __func__, JsError::BadArguments, " setVirtualForeground parse failed.");
  if (services->GetAuthStatus(call.appId) != "authorized") {
    // Has to stand after the parsing, which fills `image`, and before isSaved is derived from it.
    // If a page asks for kSaved and the status is not "authorized", the lifetime becomes kForApp,
    // isSaved is false, and neither the folder nor the preference is touched.
    image.lifetime = VexaImageParas::kForApp;
    Log(kLogInfo, "j2cSetVirtualForeground")
        << " virtual foreground persistence overridden to 'app' since the user is a guest.";
  }
  if (DrawsItself(__func__, *services, call.appId)) return call.Fail(JsError::Failed);
  // A missing meeting counts as Failed; otherwise the meeting's own code reaches the page, and 0
  // lets the call go on.
  if (const int32_t code = call.Meeting() ? call.Meeting()->CheckMyVideoOn() : int32_t{JsError::Failed})
    return RefuseCall(call, __func__, code, " CanSupportVirtualForegroundFunction");
  // Either form of the picture is enough; the call is refused only when both are empty.
  if (image.bitmap.IsEmpty() && image.imageData.IsEmpty())
    return RefuseCall(call, __func__, JsError::NoBackgroundPath, " no image information provided");
  const bool isSaved = image.lifetime == VexaImageParas::kSaved;
  if (isSaved && !PrepareVirtualForegroundResource())
    return RefuseCall(call, __func__, JsError::NoBackgroundPath,
                      " SetVirtualForeground, unable to prepare foreground resource using filepath =  '*****'");
  // Tried before anything is registered or stored: without a sink nobody could show the picture,
  // and a saved preference would stand for nothing.
  if (!call.Sink()) return call.Fail(JsError::Failed);

  // Registered before the sink gets the request, so that a result arriving early already finds it,
  // together with whether the picture is to be saved.
  call.sdk.CommonHandler().AwaitForeground(call.requestId, isSaved);
  if (isSaved && !services->SetPersistentVirtualForeground(true))
    return RefuseCall(call, __func__, JsError::Failed,
                      " SetVirtualForegroundSaveUserPreference set user preference failed.");
  const HostPtr<IVexaServiceUISink> sink = call.Sink();  // it may have gone while the setting was stored
  if (!sink) return call.Fail(JsError::Failed);
  // The rectangle starts at the origin and takes the picture's own size: 640 by 360 gives {0, 0,
  // 640, 360}.
  sink.Call(&IVexaServiceUISink::SetVirtualForeground, call.requestId, call, Rect64{0, 0, image.width, image.height},
            kInFrontOfAll, image, call.webviewId);
  return call.Later();
}

Answered MeetingJsSdkHandler::j2cRemoveVirtualForeground(ApiCall& call) {
  Log(kLogInfo, "j2cRemoveVirtualForeground") << " reqId:" << call.requestId;
  if (IsVirtualForegroundApiDisabled()) return call.Fail(JsError::ForegroundApisUnavailable);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return RefuseCall(call, __func__, JsError::Failed, kNoServices);
  if (DrawsItself(__func__, *services, call.appId)) return call.Fail(JsError::Failed);
  // What is saved goes before what is showing. If the file cannot be deleted, the preference and
  // the live picture stay as they are; if the preference then cannot be stored, the file is gone
  // but the live picture has not been touched.
  if (!services->DeleteVirtualForegroundCustomFile({}))
    return RefuseCall(call, __func__, JsError::ImageNotChanged, kOldFileStays);
  if (!services->SetPersistentVirtualForeground(false))
    return RefuseCall(call, __func__, JsError::Failed, " setVirtualForeground set user preference.");
  if (!call.Meeting()) Log(kLogFailure, "RemoveVirtualForeground") << " Could not find conf mgr";
  // Settled before the sink is told, and alone decides the page's answer; without a meeting it is
  // false.
  const bool isRemoved = call.Meeting() && call.Meeting()->RemoveVirtualForeground();
  call.Sink().Call(&IVexaServiceUISink::OnVirtualForegroundRemoved, call.requestId, call, call.webviewId);
  return isRemoved ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
