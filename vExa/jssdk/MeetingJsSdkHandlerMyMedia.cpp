// My own audio, video and cameras.
#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

// The settings live in the meeting's process; the main client's pages reach them through it.
Answered ServeSettings(ApiCall& call, Answered (VexaServiceHelperConf::*operation)(ApiCall&)) {
  // `operation` picks one of the four get and set methods for pages in the meeting. For the main
  // client it isn't used: the common handler takes the whole call.
  if (call.runningEnv == kMainClientEnv) return call.sdk.CommonHandler().HandleAVSettingsByEnv(call);
  // Any environment that is neither the main client nor the meeting gets no services, and so fails
  // below.
  VexaServiceHelperConf* services = call.runningEnv == kMeetingEnv ? call.MeetingServices() : nullptr;
  return services ? (services->*operation)(call) : call.Fail(JsError::Failed);
}

// Once the user has agreed. The meeting's process has kept what a page of the main client wants to set.
Answered ApplySettings(ApiCall& call, Answered (VexaServiceHelperConf::*apply)(ApiCall&)) {
  if (call.runningEnv != kMainClientEnv) {
    VexaServiceHelperConf* services = call.MeetingServices();
    return services ? (services->*apply)(call) : call.Fail(JsError::Failed);
  }
  VexaServiceHelperPt* services = call.MainClientServices();
  // The consent item travels as a plain number, together with the function's name and the page's
  // text, so that the receiver can tell which settings were agreed to.
  const uint32_t action = static_cast<uint32_t>(call.consent.consentItem);
  int32_t code = JsError::Failed;
  const bool isSent =
      services && services->OnAudioVideoSettingsConsentResult(call.requestId, call.appId, call.appDisplayName, call.funcName,
                                                              call.hostText, action, code);
  if (!isSent) return call.Fail(JsError::Failed);
  // When a result is to follow, the call stays open for it; otherwise having sent the consent is
  // enough for Ok.
  return call.consent.resultFollows ? call.Later() : call.Ok();
}

Answered AnswerBool(ApiCall& call, const char* name, bool value) {
  Json::Value answer;
  answer[name] = value;
  return call.Ok(answer);
}

// Handed to AskConsent by the calls that have only this flag to set: video on or off, mute or
// unmute, and broadcasting.
void HostPerforms(JsCallConsentRequest& request) { request.hostPerforms = true; }

}  // namespace

// False when there is no meeting or its status can't be read. Both outputs are then left as the
// caller set them, so they mean nothing unless this returns true.
bool GetMyVideoState(bool& isOn, bool& hasCamera) {
  IConfAppDelegate* meeting = Meeting();
  uint32_t on = 0, camera = 0;
  if (!meeting || !meeting->GetMyVideoStatus(on, camera)) return false;
  isOn = on != 0;
  hasCamera = camera != 0;
  return true;
}

bool GetMyAudioState(bool& isMuted, bool& isConnected) {
  IConfAppDelegate* meeting = Meeting();
  uint32_t muted = 0, connected = 0;
  if (!meeting || !meeting->GetMyAudioStatus(muted, connected)) return false;
  isConnected = connected != 0;
  isMuted = muted || !isConnected;
  return true;
}

// Without a meeting this is false, so "not disabled" doesn't mean that a meeting is there.
bool IsVirtualForegroundApiDisabled() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->IsVirtualForegroundApiDisabled();
}

Answered MeetingJsSdkHandler::j2cGetVideoSettings(ApiCall& call) {
  return ServeSettings(call, &VexaServiceHelperConf::GetVideoSettings);
}

Answered MeetingJsSdkHandler::j2cSetVideoSettings(ApiCall& call) {
  return ServeSettings(call, &VexaServiceHelperConf::SetVideoSettings);
}

// The second half of j2cSetVideoSettings, run after consent. The audio pair is built the same way,
// with its own apply method.
Answered MeetingJsSdkHandler::FinishVideoSettings(ApiCall& call) {
  return ApplySettings(call, &VexaServiceHelperConf::ApplyVideoSettings);
}

Answered MeetingJsSdkHandler::j2cGetAudioSettings(ApiCall& call) {
  return ServeSettings(call, &VexaServiceHelperConf::GetAudioSettings);
}

Answered MeetingJsSdkHandler::j2cSetAudioSettings(ApiCall& call) {
  return ServeSettings(call, &VexaServiceHelperConf::SetAudioSettings);
}

Answered MeetingJsSdkHandler::FinishAudioSettings(ApiCall& call) {
  return ApplySettings(call, &VexaServiceHelperConf::ApplyAudioSettings);
}

Answered MeetingJsSdkHandler::j2cGetVideoState(ApiCall& call) {
  bool isOn = false, hasCamera = false;
  return GetMyVideoState(isOn, hasCamera) ? AnswerBool(call, "video", isOn) : call.Fail(JsError::Failed);
}

Answered MeetingJsSdkHandler::j2cGetAudioState(ApiCall& call) {
  bool isMuted = true, isConnected = false;
  // The page is told the opposite of muted: true means that audio is connected and unmuted, and
  // false covers both being muted and having no audio.
  return GetMyAudioState(isMuted, isConnected) ? AnswerBool(call, "audio", !isMuted) : call.Fail(JsError::Failed);
}

// Changes nothing; it says whether the toggle would make sense, with Ok as zero so that callers
// can test the code directly. The layers use it too, with StopMyVideo, to make sure that the
// camera's picture is on.
int32_t MeetingJsSdkHandler::CheckToggleMyVideo(ConsentItem startOrStop) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !meeting->CanToggleMyVideo()) return JsError::ToggleVideoFailed;
  bool isOn = false, hasCamera = false;
  if (!GetMyVideoState(isOn, hasCamera)) return JsError::Failed;
  if (!hasCamera) return JsError::NoCamera;
  // Asking for the state that already holds is an error with a code of its own: start while on
  // gives VideoIsOnAlready, stop while off gives VideoIsOffAlready.
  if (startOrStop == ConsentItem::StartMyVideo && isOn) return JsError::VideoIsOnAlready;
  if (startOrStop == ConsentItem::StopMyVideo && !isOn) return JsError::VideoIsOffAlready;
  return JsError::Ok;
}

Answered MeetingJsSdkHandler::j2cSetVideoState(ApiCall& call) {
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  bool start = false;
  // A missing `video` is refused, so that it can't pass for a wish to stop.
  if (!call.args.Read("video", start)) return call.Fail(JsError::BadArguments);
  const ConsentItem item = start ? ConsentItem::StartMyVideo : ConsentItem::StopMyVideo;
  // Checked before asking, so the user isn't bothered with a question about something that can't
  // be done.
  if (const int32_t code = CheckToggleMyVideo(item)) return call.Fail(code);
  return AskConsent(call, item, HostPerforms);
}

Answered MeetingJsSdkHandler::j2cSetAudioState(ApiCall& call) {
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  bool unmute = false;
  if (!call.args.Read("audio", unmute)) return call.Fail(JsError::BadArguments);
  bool isMuted = true, isConnected = false;
  if (!GetMyAudioState(isMuted, isConnected)) return call.Fail(JsError::Failed);
  // Must come before the two checks below. Audio that isn't connected counts as muted, so a wish
  // to mute would otherwise be answered with MutedAlready.
  if (!isConnected) return call.Fail(JsError::NoAudioConnected);
  if (unmute && !isMuted) return call.Fail(JsError::UnmutedAlready);
  if (!unmute && isMuted) return call.Fail(JsError::MutedAlready);
  return AskConsent(call, unmute ? ConsentItem::UnmuteMyAudio : ConsentItem::MuteMyAudio, HostPerforms);
}

Answered MeetingJsSdkHandler::j2cSetVideoMirrorEffect(ApiCall& call) {
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting || !meeting->IsMyVideoOn()) return call.Fail(JsError::Failed);
  PendingCameraRequest request;
  call.args.Read("mirrorMyVideo", request.mirror);
  // The page's wish waits here under the request id until FinishMirrorMyVideo takes it out. It is
  // stored before the user is asked, so it is there whenever the answer comes.
  mCameraRequests.emplace(call.requestId, request);
  return AskConsent(call, ConsentItem::MirrorMyVideo);
}

Answered MeetingJsSdkHandler::FinishMirrorMyVideo(ApiCall& call) {
  // extract takes the entry out of the map however this method ends, so no wish is left behind.
  // The result is empty when nothing was stored, hence the test of `request` before mapped() is
  // used.
  auto request = mCameraRequests.extract(call.requestId);
  IConfAppDelegate* meeting = call.Meeting();
  if (!request || !meeting || !meeting->SetMirrorMyVideo(request.mapped().mirror)) return call.Fail(JsError::Failed);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateMirrorVideo);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cListCameras(ApiCall& call) { return AskConsent(call, ConsentItem::ListCameras); }

Answered MeetingJsSdkHandler::FinishListCameras(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  std::vector<CameraDeviceRecord> cameras;
  if (!meeting || !meeting->GetCameraDeviceList(cameras)) return call.Fail(JsError::Failed);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  // The map is brought up to date from the fresh list before it is read below. The page gets the
  // map's ids, and j2cSetCamera turns such an id back into a device id through the same services.
  services->UpdateCameraMap(cameras);

  Json::Value answer;
  // Set to an array up front, so that a list without cameras reaches the page as an empty array
  // and not as null.
  answer["cameras"] = Json::arrayValue;
  for (const auto& [id, camera] : services->GetCameraMap()) {
    Json::Value& entry = answer["cameras"].append(Json::objectValue);
    entry["id"] = ToJson(id);
    entry["name"] = ToJson(camera.deviceName);
  }
  return call.Ok(answer);
}

Answered MeetingJsSdkHandler::j2cSetCamera(ApiCall& call) {
  // Logs the length of the arguments, not their text.
  Log(kLogInfo, "j2cSetCamera") << LengthForLog(call.params);
  Text id;
  if (!call.args.ReadNonEmpty("id", id)) return call.Fail(JsError::BadArguments);
  PendingCameraRequest request;
  call.args.Read("save", request.save);
  Log(kLogInfo, "SetCamera") << "camId:" << id << ",savesetting:" << request.save;

  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  CameraDeviceRecord camera;
  // The two calls report in opposite ways: FindCameraDeviceId returns true when it finds the id,
  // while FindLiveCamera returns a code that is zero on success. Either failure becomes
  // NoSuchCamera.
  if (!services->FindCameraDeviceId(id, request.deviceId) || services->FindLiveCamera(request.deviceId, camera))
    return call.Fail(JsError::NoSuchCamera);
  mCameraRequests.emplace(call.requestId, request);
  return AskConsent(call, ConsentItem::SetCamera,
                    [&](JsCallConsentRequest& consent) { consent.cameraName = camera.deviceName; });
}

// The camera may have been unplugged while the user thought about it.
Answered MeetingJsSdkHandler::FinishSetCamera(ApiCall& call) {
  auto request = mCameraRequests.extract(call.requestId);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!request || !services) return call.Fail(JsError::Failed);
  CameraDeviceRecord camera;
  // Looks the stored device up afresh, so the selection below uses its current record. Here the
  // code goes to the page as it is, not as NoSuchCamera.
  if (const int32_t code = services->FindLiveCamera(request.mapped().deviceId, camera)) return call.Fail(code);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  meeting->SelectCamera(camera.deviceId, camera.deviceName, request.mapped().save);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateCamera);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cShareComputerAudio(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting || !meeting->IsScreenShareAllowed(true)) return call.Fail(JsError::ComputerAudioDisabled);
  Text action, mode;
  call.args.Read("action", action);
  action.Trim();
  bool start = false;
  // Sets `start` to true for "start" and false for "stop"; a missing or different word is refused.
  if (!IsEither(action, "start", "stop", start)) return call.Fail(JsError::BadArguments);

  const bool isShared = meeting->IsSharingComputerAudio();
  if (!start) {
    if (!isShared) return call.Fail(JsError::ComputerAudioNotShared);
    return AskConsent(call, ConsentItem::StopSharingComputerAudio, [](JsCallConsentRequest& request) {
      // Stopping takes nothing from the user, so it goes through the same request but without a
      // question.
      request.needsConsent = false;
      request.hostPerforms = true;
    });
  }
  if (isShared) return call.Fail(JsError::ComputerAudioSharedAlready);
  call.args.Read("mode", mode);
  // Only "mono", in upper or lower case, means mono. Any other word, or none, means not mono and
  // is not refused.
  const bool mono = mode.CompareNoCase("mono") == 0;
  if (meeting->IsUserSharing(meeting->GetMyUserId())) {
    // The screen is shared with its sound: only the channels can change.
    bool isMono = false;
    // The channels are set only when they differ from what is wanted. If they already match, that
    // counts as done; if the current state can't be read, the call fails. The user isn't asked
    // here.
    const bool done = meeting->GetShareAudioMono(isMono) && (isMono == mono || meeting->SetShareAudioMono(mono));
    return done ? call.Ok() : call.Fail(JsError::Failed);
  }
  return AskConsent(call, ConsentItem::ShareComputerAudio, [&](JsCallConsentRequest& request) {
    request.hostPerforms = true;
    request.shareMono = mono;
  });
}

Answered MeetingJsSdkHandler::j2cBroadcastVoiceToBreakoutRooms(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->CanBroadcastVoiceToBreakoutRooms()) return call.Fail(JsError::BroadcastDisabled);
  if (meeting->IsBreakoutRoomsNotOpen()) return call.Fail(JsError::BreakoutRoomsNotOpen);
  if (meeting->IsInBreakoutRoom()) return call.Fail(JsError::NotInBreakoutRooms);
  bool isMuted = true, isConnected = false;
  if (!GetMyAudioState(isMuted, isConnected)) return call.Fail(JsError::Failed);
  // Broadcasting needs a microphone that is heard, so being muted is refused and not quietly
  // changed.
  if (isMuted || !isConnected) return call.Fail(JsError::MutedForBroadcast);
  Text action;
  call.args.Read("action", action);
  if (action != "start" && action != "stop") return call.Fail(JsError::BadArguments);
  const ConsentItem item = action == "start" ? ConsentItem::BroadcastVoice : ConsentItem::StopBroadcastingVoice;
  return AskConsent(call, item, HostPerforms);
}

// --- A picture over my video

static int32_t CheckVideoFilter(const ApiCall& call) {
  return call.Meeting() ? call.Meeting()->CheckVideoFilterSupported() : int32_t{JsError::Failed};
}

Answered MeetingJsSdkHandler::j2cSetVideoFilter(ApiCall& call) {
  enum ApplyMode : uint32_t { kNotSaid = 0, kAllMeetings = 1, kThisMeeting = 2 };
  if (const int32_t code = CheckVideoFilter(call)) return call.Fail(code);
  if (call.params.IsEmpty())
    return RefuseCall(call, "ParseJ2CSetVideoFilter", JsError::BadArguments, " No json data to parse:");
  VexaImageParas image;
  const Json::Value* data = FindMember(call.args.Json(), "imageData");
  if (!data || !data->isObject() || !VexaUtil::ParseJ2CImageParas(*data, image)) return call.Fail(JsError::BadArguments);
  bool forAll = false;
  const bool isSaid = call.args.Read("applyToAllFutureMeetings", forAll);
  // Keeps "not said" apart from an explicit no: a missing flag gives 0, true gives 1 and false
  // gives 2.
  const uint32_t mode = !isSaid ? kNotSaid : forAll ? kAllMeetings : kThisMeeting;
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  // The sink has to answer this request later. Without this check a missing sink would leave the
  // page waiting for an answer that nobody gives.
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::SetVideoFilter, call.requestId, call, mode, image);
  return call.Later();
}

Answered MeetingJsSdkHandler::j2cDeleteVideoFilter(ApiCall& call) {
  if (const int32_t code = CheckVideoFilter(call)) return call.Fail(code);
  if (!call.Meeting()->HasVideoFilter()) return call.Fail(JsError::NoVideoFilter);
  // The sink is tested before the user is asked, because FinishDeleteVideoFilter can't succeed
  // without one.
  return call.Sink() ? AskConsent(call, ConsentItem::DeleteVideoFilter) : call.Fail(JsError::Failed);
}

Answered MeetingJsSdkHandler::FinishDeleteVideoFilter(ApiCall& call) {
  // Looked up and checked again, as the meeting may have ended while the user was deciding.
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->DeleteVideoFilter()) return call.Fail(JsError::VideoFilterNotChanged);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateVideoFilter);
  return call.Ok();
}

}  // namespace quol_apps
