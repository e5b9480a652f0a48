// Apps that draw into the meeting's picture: over my camera, or a scene with everybody in it. The meeting draws the first,
// the client's user interface the second, and answers later.
#include <algorithm>
#include <limits>

#include "platform/Rect64.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/RenderingRecords.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr uint32_t kPerson = 1;  // a cutout: the scene shows people without their surroundings

QuolAppDataCache* Cache() { return QuolAppDataCache::GetInstance(); }
VexaInterfaceImplV2& Facade() { return VexaInterfaceImplV2::GetInstance(); }

// Fractions are cut off, and what is too large for the picture is as large as can be.
void ReadNumber(const Json::Value& json, const char* key, int32_t& number) {
  using Limits = std::numeric_limits<int32_t>;
  if (double value = 0; Read(json, key, value))
    number = static_cast<int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

template <class Record>
void ReadPlace(const Json::Value& json, Record& record) {
  ReadNumber(json, "x", record.x);
  ReadNumber(json, "y", record.y);
  ReadNumber(json, "width", record.width);
  ReadNumber(json, "height", record.height);
  ReadNumber(json, "zIndex", record.zIndex);
}

// `cutout` stays as it is when the page names none. False for a word that is none.
template <class Number>
bool ReadCutout(const CallArgs& args, const char* key, Number& cutout) {
  static constexpr const char* kCutouts[] = {"person", "rectangle", "circle", "square", "verticalRectangle", "standard"};
  Text word;
  if (!args.Read(key, word)) return true;
  word.Trim();
  for (size_t i = 0; i < std::size(kCutouts); ++i)
    if (word.CompareNoCase(kCutouts[i]) == 0) return cutout = static_cast<Number>(i + 1), true;
  return false;
}

// Whom the page draws; me, unless it names somebody.
bool ReadDrawn(const ApiCall& call, NamedParticipant& drawn) {
  Text id;
  if (!call.args.IsObject() || !call.Meeting()) return false;
  if (call.args.ReadNonEmpty("participantUUID", id) || call.args.ReadNonEmpty("participantId", id))
    return ReadParticipant(call.args, drawn);
  drawn.userId = call.Meeting()->GetMyUserId();
  return true;
}

bool AreLayersOn(const ApiCall& call) { return call.Meeting() && call.Meeting()->IsLayersApiV1Enabled(); }

// The app's context, or why there is none to draw into.
int32_t FindContext(const ApiCall& call, RenderedAppRecord& context, int32_t without = JsError::NoRenderingContext) {
  if (!AreLayersOn(call)) return JsError::LayersUnavailable;
  context = Cache()->GetRenderingContext(call.appId);
  return context.mode == RenderingMode::None ? without : int32_t{JsError::Ok};
}

int Answer(ApiCall& call, bool isFinal, int32_t code) {
  if (!isFinal) return call.Later();
  return code ? call.Fail(code) : call.Ok();
}

int AnswerFromMeeting(ApiCall& call, bool done) { return done ? call.Ok() : call.Fail(JsError::Failed); }

}  // namespace

RenderingMode ParseRenderingContextMode(const Text& view) {
  if (view == "immersive") return RenderingMode::Immersive;
  if (view == "camera") return RenderingMode::Camera;
  return RenderingMode::None;
}

// --- The context

// There is one scene and one picture over the camera, and a scene of cut-out people needs the camera for itself.
int MeetingJsSdkHandler::j2cRunRenderingContext(ApiCall& call) {
  constexpr int32_t kFastest = 60;
  Text view, resolution;
  bool hiRes = false;
  int32_t frameRate = 0;
  uint32_t cutout = kPerson;
  if (!AreLayersOn(call)) return call.Fail(JsError::LayersUnavailable);
  call.args.Read("view", view);
  call.args.Read("hiRes", hiRes);
  call.args.Read("resolution", resolution);
  if (!call.args.Read("frameRate", frameRate) || frameRate < 1 || frameRate > kFastest) frameRate = 0;
  const RenderingMode mode = ParseRenderingContextMode(view);
  const bool isCamera = mode == RenderingMode::Camera;
  if (mode == RenderingMode::None || !ReadCutout(call.args, "defaultCutout", cutout))
    return call.Fail(JsError::BadArguments);

  if (Cache()->GetRenderingContext(call.appId).mode != RenderingMode::None)
    return call.Fail(JsError::RenderingContextExists);
  if (isCamera) {
    if (!call.Meeting()->IsMyVideoSending()) return call.Fail(JsError::VideoNotSending);
    if (const int32_t code = CheckToggleMyVideo(ConsentItem::StopMyVideo)) return call.Fail(code);
  }
  const Text scene = Cache()->GetImmersiveAppId(), overCamera = Cache()->GetCameraModeAppId();
  const uint32_t sceneCutout = scene.IsEmpty() ? 0 : Cache()->GetRenderingContext(scene).cutout;
  if (!isCamera || sceneCutout == kPerson) {
    const bool hostsOwn =
        scene.IsEmpty() && call.Meeting()->IsImmersiveViewOn() && call.Meeting()->GetImmersiveViewCutout() != cutout;
    if (!scene.IsEmpty() || hostsOwn) return call.Fail(JsError::RenderingContextExists);
  }
  int32_t code = JsError::Failed;
  if (!overCamera.IsEmpty() && (isCamera || cutout == kPerson)) {
    J2CAPIInfo other = call;
    other.appId = overCamera;
    other.webviewId = Cache()->GetRenderingContext(overCamera).webviewId;
    Facade().OnJ2cClearRenderingContext({}, other, "camera", other.webviewId, call.runningEnv, code);
    Cache()->RemoveRenderedAppRecord(overCamera);
  }
  const bool isFinal = Facade().OnJ2cRunRenderingContextForControllerMode(
      call.requestId, call, view, static_cast<int32_t>(cutout), call.webviewId, call.runningEnv, hiRes,
      resolution == "1080p", frameRate, code);
  return Answer(call, isFinal, code);
}

int MeetingJsSdkHandler::j2cCloseRenderingContext(ApiCall& call) {
  RenderedAppRecord context;
  if (const int32_t code = FindContext(call, context)) return call.Fail(code);
  int32_t code = JsError::Failed;
  const Text view = Cache()->GetRenderedAppView(call.appId);
  const bool isFinal =
      Facade().OnJ2cClearRenderingContext(call.requestId, call, view, call.webviewId, call.runningEnv, code);
  Cache()->RemoveRenderedAppRecord(call.appId);
  if (VexaServiceHelperConf* services = call.MeetingServices()) services->TriggerJsEventOnRunningContextChange(call.appId);
  return Answer(call, isFinal, code);
}

// --- Images

bool ReadShownImage(const ApiCall& call, VexaImageParas& image) {
  constexpr uint32_t kLongest = 2;
  VexaServiceHelperConf* services = call.MeetingServices();
  const Json::Value* data = FindMember(call.args.Json(), "imageData");
  if (!services || !data || !data->isObject() || !VexaUtil::ParseJ2CImageParas(*data, image)) return false;
  Text word;
  if (call.args.ReadNonEmpty("persistence", word)) image.lifetime = services->GetPersistenceLifetime(word);
  return image.lifetime <= kLongest;
}

int MeetingJsSdkHandler::j2cDrawImage(ApiCall& call) {
  VexaImageParas image;
  RenderedAppRecord context;
  int32_t x = 0, y = 0, zIndex = 1;
  if (!AreLayersOn(call)) return call.Fail(JsError::LayersUnavailable);
  if (!ReadShownImage(call, image)) return call.Fail(JsError::BadArguments);
  if (const int32_t code = FindContext(call, context, JsError::Failed)) return call.Fail(code);
  ReadNumber(call.args.Json(), "x", x);
  ReadNumber(call.args.Json(), "y", y);
  ReadNumber(call.args.Json(), "zIndex", zIndex);
  const Rect64 place{x, y, int64_t{x} + image.width, int64_t{y} + image.height};
  Text imageId;
  int32_t code = JsError::Failed;
  const Text view = Cache()->GetRenderedAppView(call.appId);
  const bool isFinal = Facade().OnJ2cDrawImage(call.requestId, call, place, zIndex, image, view, imageId, code);
  if (!isFinal || code) return Answer(call, isFinal, code);
  Json::Value answer;
  answer["imageId"] = ToJson(imageId);
  return call.Ok(answer);
}

int MeetingJsSdkHandler::j2cClearImage(ApiCall& call) {
  RenderedAppRecord context;
  Text imageId;
  if (const int32_t code = FindContext(call, context, JsError::Failed)) return call.Fail(code);
  call.args.Read("imageId", imageId);
  int32_t code = JsError::Failed;
  const bool isFinal =
      Facade().OnJ2cClearImage(call.requestId, call, imageId, Cache()->GetRenderedAppView(call.appId), code);
  return Answer(call, isFinal, code);
}

int MeetingJsSdkHandler::FinishClearImage(ApiCall& call) {
  call.Sink().Call(&IVexaServiceUISink::OnVexaStateChanged, kStateForeground);
  return call.Ok();
}

// --- People

// Over the camera there is nobody but me.
int MeetingJsSdkHandler::j2cDrawParticipant(ApiCall& call) {
  RenderedAppRecord context;
  NamedParticipant drawn;
  ParticipantDrawRecord record;
  if (const int32_t code = FindContext(call, context)) return call.Fail(code);
  if (const Text scene = Cache()->GetImmersiveAppId(); !scene.IsEmpty())
    record.cutout = static_cast<int32_t>(Cache()->GetRenderingContext(scene).cutout);
  const bool isRead = ReadDrawn(call, drawn) && ReadCutout(call.args, "cutout", record.cutout) &&
                      (context.mode != RenderingMode::Camera || drawn.userId == call.Meeting()->GetMyUserId());
  if (!isRead) return WarnOfOldId(call, drawn.byOldId, call.Fail(JsError::BadArguments));
  record.participant = std::to_string(drawn.userId);
  ReadPlace(call.args.Json(), record);
  call.args.Read("cameraModeMirroring", record.cameraModeMirroring);
  int32_t code = JsError::Failed;
  const bool isFinal =
      Facade().OnJ2cDrawParticipant(call.requestId, call, record, Cache()->GetRenderedAppView(call.appId), code);
  return WarnOfOldId(call, drawn.byOldId, Answer(call, isFinal, code));
}

int MeetingJsSdkHandler::j2cClearParticipant(ApiCall& call) {
  RenderedAppRecord context;
  NamedParticipant drawn;
  ParticipantDrawRecord record;
  if (const int32_t code = FindContext(call, context)) return call.Fail(code);
  if (!ReadDrawn(call, drawn)) return WarnOfOldId(call, drawn.byOldId, call.Fail(JsError::BadArguments));
  record.participant = std::to_string(drawn.userId);
  int32_t code = JsError::Failed;
  const bool isFinal =
      Facade().OnJ2cClearParticipant(call.requestId, call, record, Cache()->GetRenderedAppView(call.appId), code);
  return WarnOfOldId(call, drawn.byOldId, Answer(call, isFinal, code));
}

int MeetingJsSdkHandler::FinishDrawParticipant(ApiCall& call) {
  NamedParticipant drawn;
  ReadDrawn(call, drawn);
  return WarnOfOldId(call, drawn.byOldId, call.Ok());
}

// --- Over the camera only: the app's own page, and my shared screen

int MeetingJsSdkHandler::j2cDrawWebView(ApiCall& call) {
  RenderedAppRecord context;
  WebViewDrawRecord record;
  if (const int32_t code = FindContext(call, context)) return call.Fail(code);
  if (context.mode != RenderingMode::Camera) return call.Fail(JsError::Failed);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  if (call.args.Read("webviewId", record.webviewId)) ReadPlace(call.args.Json(), record);
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cDrawWebView(call.requestId, call, record, code);
  return Answer(call, isFinal, code);
}

int MeetingJsSdkHandler::j2cClearWebView(ApiCall& call) {
  RenderedAppRecord context;
  if (const int32_t code = FindContext(call, context)) return call.Fail(code);
  if (context.mode != RenderingMode::Camera) return call.Fail(JsError::Failed);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  return AnswerFromMeeting(call, call.Meeting()->ClearWebViewRendering());
}

int MeetingJsSdkHandler::j2cDrawScreen(ApiCall& call) {
  ScreenDrawRecord screen;
  Text scaling;
  if (!AreLayersOn(call)) return call.Fail(JsError::LayersUnavailable);
  if (!call.Meeting()->IsShareWithApp()) return call.Fail(JsError::Failed);
  if (Cache()->GetRenderingContext(call.appId).mode != RenderingMode::Camera)
    return call.Fail(JsError::ScreenshareOnlyInCameraMode);
  ReadPlace(call.args.Json(), screen);
  ReadNumber(call.args.Json(), "radius", screen.radius);
  screen.fill = call.args.Read("scaling", scaling) && scaling.CompareNoCase("fill") == 0;
  if (!call.args.IsObject() || screen.width < 0 || screen.height < 0) return call.Fail(JsError::BadArguments);
  return AnswerFromMeeting(call, call.Meeting()->DrawScreen(call.Meeting()->GetMyUserId(), screen));
}

int MeetingJsSdkHandler::j2cClearScreen(ApiCall& call) {
  if (!AreLayersOn(call)) return call.Fail(JsError::LayersUnavailable);
  if (Cache()->GetRenderingContext(call.appId).mode != RenderingMode::Camera)
    return call.Fail(JsError::ScreenshareOnlyInCameraMode);
  return AnswerFromMeeting(call, call.Meeting()->ClearScreen(call.Meeting()->GetMyUserId()));
}

}  // namespace quol_apps
