// Apps that draw into the meeting's picture: over my camera, or a scene with everybody in it. The meeting draws the first,
// the client's user interface the second, and answers later.
#include <algorithm>
#include <limits>
#include <ranges>

#include "platform/Rect64.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/RenderingRecords.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Canvas::RefuseAsMissing chooses between this reason and kNoContext by whether the layers are on;
// the others say that the app draws into the wrong kind of context or that its arguments don't
// parse.
constexpr const char* kLayersAreOff = " Layers APIs are unavailable.";
constexpr const char* kNoContext = " render type is None.";
constexpr const char* kIsImmersive = " render type is Immersive.";
constexpr const char* kNotOverCamera = " currently not in camera rendering context.";
constexpr const char* kBadParticipant = " Draw Participant parse failed.";

// Calls that may be answered later go through this one instance, which returns whether its result
// is final. Drawing and clearing the screen, and clearing the web view, go straight to the
// meeting's delegate and are answered at once.
VexaInterfaceImplV2& Facade() { return VexaInterfaceImplV2::GetInstance(); }

// A template because the records for people, web views and screens share no base here; a record
// only has to have these five fields. Images read their own x, y and zIndex, since their size
// comes from the image data.
template <class Record>
void ReadPlace(const Json::Value& json, Record& record) {
  ReadPixels(json, "x", record.x);
  ReadPixels(json, "y", record.y);
  ReadPixels(json, "width", record.width);
  ReadPixels(json, "height", record.height);
  ReadPixels(json, "zIndex", record.zIndex);
}

// `cutout` stays as it is when the page names none. False for a word that is none.
template <class Number>
bool ReadCutout(const CallArgs& args, const char* key, Number& cutout) {
  Text word;
  if (!args.Read(key, word)) return true;
  word.Trim();
  // iota leaves out its end, so kEnd is one past kStandard for that word to be searched too.
  constexpr uint32_t kFirst = CutoutCode::kPerson, kEnd = CutoutCode::kStandard + 1;
  const size_t place = VexaUtil::IndexOfWord(word, std::views::iota(kFirst, kEnd), CutoutWord);
  // IndexOfWord gives a position within the range, and the length of the range when nothing
  // matches. Position 0 is kPerson, and kEnd - kFirst is one past the last word, so it must be
  // caught before it is turned into a code.
  if (place == kEnd - kFirst) return false;
  cutout = static_cast<Number>(kFirst + place);
  return true;
}

// Whom the page draws; me, unless it names somebody. However it names me, I am drawn by my id in the room that I am in.
bool ReadDrawn(const CallArgs& args, IConfAppDelegate& meeting, NamedParticipant& drawn) {
  Text id;
  if (!args.IsObject()) return false;
  // participantId is looked at only when participantUUID is missing or empty. A name that can't be
  // resolved fails the call instead of falling back to me, so a mistyped id never draws the wrong
  // person.
  const bool isNamed = args.ReadNonEmpty("participantUUID", id) || args.ReadNonEmpty("participantId", id);
  if (isNamed && !ReadParticipant(args, drawn)) return false;
  if (!isNamed || meeting.IsMyself(drawn.userId)) drawn.userId = meeting.GetMyUserId();
  return true;
}

// None while no app has the scene.
uint32_t GetSceneCutout(const Text& sceneAppId) {
  return sceneAppId.IsEmpty() ? CutoutCode::kNone : Cache()->GetRenderingContext(sceneAppId).cutout;
}

// Fills both the record for the facade and `drawn`. The callers need `drawn` even after a failure,
// because its byOldId decides on the warning that goes with the refusal.
bool ParseJ2CDrawParticipant(const CallArgs& args, IConfAppDelegate& meeting, NamedParticipant& drawn,
                             ParticipantDrawRecord& record) {
  // The scene's cutout has to be set before ReadCutout, which leaves the value alone when the page
  // names none. A person drawn without a word of their own is thus cut out like the scene, or gets
  // kNone when no app has one.
  record.cutout = static_cast<int32_t>(GetSceneCutout(Cache()->GetImmersiveAppId()));
  if (!ReadDrawn(args, meeting, drawn) || !ReadCutout(args, "cutout", record.cutout)) return false;
  record.participant = std::to_string(drawn.userId);
  ReadPlace(args.Json(), record);
  args.Read("cameraModeMirroring", record.cameraModeMirroring);
  return true;
}

// What the calling app draws into. Read once, so that a call is checked and carried out for the same context.
struct Canvas {
  // Takes the calling app's state from the cache by its appId. Without a meeting areLayersOn is
  // false, so a handler that has checked areLayersOn or IsThere may use `meeting` without a null
  // check.
  Canvas(ApiCall& call, const char* method) : call(call), method(method), meeting(call.Meeting()) {
    Log(kLogInfo, method) << " reqId:" << call.requestId;
    areLayersOn = meeting && meeting->IsLayersApiV1Enabled();
    view = Cache()->GetRenderedAppView(call.appId);
    // The mode is derived from the view just read, so the two always agree within one call.
    mode = ParseRenderingContextMode(view);
    holder = Cache()->GetRenderingContext(call.appId).webviewId;
  }
  bool IsCamera() const { return mode == RenderingMode::Camera; }
  // Layers that are off count as no context, even if the cache still has a view for the app.
  bool IsThere() const { return areLayersOn && mode != RenderingMode::None; }

  // The default for `from` is evaluated where Refuse is called, so a handler that refuses directly
  // passes on its own place in the code without naming it.
  Answered Refuse(int32_t code, const char* reason, std::source_location from = std::source_location::current()) const {
    return RefuseCall(call, method, code, reason, from);
  }
  // Says why there is nothing to draw into.
  Answered RefuseAsMissing(int32_t withoutContext = JsError::NoRenderingContext) const {
    // Layers that are off win over a missing context and have a fixed code. `withoutContext`
    // applies only when the layers are on; the image calls pass Failed there, the others keep
    // NoRenderingContext.
    return areLayersOn ? Refuse(withoutContext, kNoContext) : Refuse(JsError::LayersUnavailable, kLayersAreOff);
  }

  ApiCall& call;
  const char* const method;         // for the log
  IConfAppDelegate* const meeting;  // there when the layers are on
  bool areLayersOn;
  Text view;
  RenderingMode mode;
  Text holder;  // the web view of the page that began it; every page of the app may draw into it, and end it
};

// What the page asks for, with the values that hold when it says nothing. The cutout starts as
// kPerson, so an immersive scene that names no defaultCutout also claims the camera.
struct WantedContext {
  Text view;
  uint32_t cutout = CutoutCode::kPerson;
  bool hiRes = false;
  bool is1080p = false;
  int32_t frameRate = 0;  // 0: the web view's own
};

bool ReadWantedContext(const CallArgs& args, WantedContext& wanted) {
  constexpr int32_t kFastest = 60;
  Text resolution;
  args.Read("view", wanted.view);
  args.Read("hiRes", wanted.hiRes);
  wanted.is1080p = args.Read("resolution", resolution) && resolution == "1080p";
  // A rate out of range is ignored, not refused: 60 is kept, while 0 or 61 leaves frameRate at 0.
  if (int32_t rate = 0; args.Read("frameRate", rate) && rate >= 1 && rate <= kFastest) wanted.frameRate = rate;
  // Only two things fail the parse: arguments that are no object, and an unknown word for the
  // cutout. An unknown view passes here and is refused later by its mode.
  return args.IsObject() && ReadCutout(args, "defaultCutout", wanted.cutout);
}

// There is one scene, an app's or the client's own, and an app's scene of cut-out people needs the camera for itself.
int32_t CheckRoomFor(IConfAppDelegate& meeting, RenderingMode mode, uint32_t cutout) {
  if (mode == RenderingMode::Camera) {
    if (!meeting.IsMyVideoSending()) return JsError::VideoNotSending;
    if (const int32_t code = MeetingJsSdkHandler::CheckToggleMyVideo(ConsentItem::StopMyVideo)) return code;
  }
  const Text scene = Cache()->GetImmersiveAppId();
  // A camera context is kept out only by an app's scene with the kPerson cutout. An immersive one
  // is kept out by any app's scene, or by the client's own immersive view with another cutout:
  // with the client's at kStandard, a wish for kPerson is refused and one for kStandard goes
  // through.
  const bool isTaken = mode == RenderingMode::Camera
                           ? GetSceneCutout(scene) == CutoutCode::kPerson
                           : !scene.IsEmpty() || (meeting.IsImmersiveViewOn() && meeting.GetImmersiveViewCutout() != cutout);
  if (!isTaken) return JsError::Ok;
  Log(kLogFailure, "j2cRunRenderingContext") << " renderType already set to immersive by appId " << scene;
  return JsError::RenderingContextExists;
}

// The app that draws over the camera, if any, makes way for the caller. No call waits for the outcome.
void EndCameraContext(const ApiCall& call) {
  // A copy, so that the other app's id and web view can be put in without changing the caller's
  // own call, which still has to be carried out and answered.
  J2CAPIInfo holder = call;
  holder.appId = Cache()->GetCameraModeAppId();
  if (holder.appId.IsEmpty()) return;
  Log(kLogFailure, "j2cRunRenderingContext") << " renderType already set to camera by appId " << holder.appId;
  // Read before the record is removed below, as the facade needs the web view that began the
  // context.
  holder.webviewId = Cache()->GetRenderingContext(holder.appId).webviewId;
  int32_t unused = 0;
  // The empty request id and the unread code keep this clean-up apart from the caller's request,
  // whose own id goes to the facade with the new context.
  Facade().OnJ2cClearRenderingContext({}, holder, "camera", holder.webviewId, call.runningEnv, unused);
  Cache()->RemoveRenderedAppRecord(holder.appId);
}

// `code` counts only when the facade says that its result is final. Otherwise it is dropped, and
// the call stays open for a later answer.
Answered Answer(ApiCall& call, bool isFinal, int32_t code) {
  if (!isFinal) return call.Later();
  return call.Answer(code);
}

Answered AnswerFromMeeting(ApiCall& call, bool done) { return done ? call.Ok() : call.Fail(JsError::Failed); }

}  // namespace

// Turns the page's word, or the view kept in the cache, into a mode. Any other text, the empty one
// included, gives None, which callers take as a wrong word or as an app without a context.
RenderingMode ParseRenderingContextMode(const Text& view) {
  if (view == "immersive") return RenderingMode::Immersive;
  if (view == "camera") return RenderingMode::Camera;
  return RenderingMode::None;
}

// --- The context

Answered MeetingJsSdkHandler::j2cRunRenderingContext(ApiCall& call) {
  const Canvas canvas(call, __func__);
  WantedContext wanted;
  // Has to come first: CheckRoomFor gets *canvas.meeting, which is sure to be there only when the
  // layers are on.
  if (!canvas.areLayersOn) return canvas.RefuseAsMissing();
  if (!ReadWantedContext(call.args, wanted))
    return canvas.Refuse(JsError::BadArguments, " RunRenderingContext parse failed.");
  // An app has one context at a time. It must close its own before it begins another, even one of
  // the same kind.
  if (canvas.mode != RenderingMode::None) {
    Log(kLogFailure, "j2cRunRenderingContext") << " renderType already set: " << canvas.view;
    return call.Fail(JsError::RenderingContextExists);
  }
  const RenderingMode mode = ParseRenderingContextMode(wanted.view);
  if (mode == RenderingMode::None) return canvas.Refuse(JsError::BadArguments, " Incorrect Layers render type = *****");
  // Every check is done before EndCameraContext below, so a call refused here doesn't cost another
  // app its drawing.
  if (const int32_t code = CheckRoomFor(*canvas.meeting, mode, wanted.cutout)) return call.Fail(code);

  // An immersive scene of kPerson cutouts ends the camera context as well, since both need the
  // camera. A scene with another cutout leaves the app over the camera alone.
  if (mode == RenderingMode::Camera || wanted.cutout == CutoutCode::kPerson) EndCameraContext(call);
  // Starts as Failed, so a final result that comes without a code is reported as a failure and not
  // as a success.
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cRunRenderingContextForControllerMode(
      call.requestId, call, wanted.view, static_cast<int32_t>(wanted.cutout), call.webviewId, call.runningEnv, wanted.hiRes,
      wanted.is1080p, wanted.frameRate, code);
  return Answer(call, isFinal, code);
}

// The app may begin a new one at once, also while the window is still taking the old one down.
Answered MeetingJsSdkHandler::j2cCloseRenderingContext(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing();
  int32_t code = JsError::Failed;
  const bool isFinal =
      Facade().OnJ2cClearRenderingContext(call.requestId, call, canvas.view, canvas.holder, call.runningEnv, code);
  // Done whatever the facade returned, also when the answer is still to come. View and holder were
  // copied into the canvas beforehand, so the facade got them intact, and the event below goes out
  // with the record already gone.
  Cache()->RemoveRenderedAppRecord(call.appId);
  if (VexaServiceHelperConf* services = call.MeetingServices()) services->TriggerJsEventOnRunningContextChange(call.appId);
  return Answer(call, isFinal, code);
}

// --- Images

bool ParseJ2CDrawImageParas(const ApiCall& call, VexaImageParas& image) {
  const auto log = [](LogLevel level) { return Log(level, "ParseJ2CDrawImageParas"); };
  if (call.params.IsEmpty()) {
    log(kLogFailure) << " No json data to parse:";
    return false;
  }
  // Neither a missing nor an empty persistence is an error; the image then keeps the lifetime that
  // its record starts with. Only a word that is there has to be a known one.
  if (Text word; !call.args.Read("persistence", word)) {
    log(kLogInfo) << " json does not contain 'persistence' object";
  } else if (word.IsEmpty()) {
    log(kLogInfo) << " json 'persistence' object is empty";
  } else {
    VexaServiceHelperConf* services = call.MeetingServices();
    if (!services) return false;
    image.lifetime = services->GetPersistenceLifetime(word);
    // The level is tested first so that the lifetime's name is looked up only if the line gets
    // logged.
    if (logging::GetMinLogLevel() <= kLogInfo) log(kLogInfo) << " lifetime:" << services->GetLifetimeName(image.lifetime);
    if (image.lifetime > VexaImageParas::kSaved) return false;  // a word that is none
  }
  const Json::Value* data = FindMember(call.args.Json(), "imageData");
  if (!data) log(kLogFailure) << " json does not contain 'imageData' object";
  return data && VexaUtil::ParseJ2CImageParas(*data, image);
}

// Checks in three steps: layers, arguments, context. A page without a context but with broken
// arguments therefore hears about the arguments first.
Answered MeetingJsSdkHandler::j2cDrawImage(ApiCall& call) {
  const Canvas canvas(call, __func__);
  VexaImageParas image;
  if (!canvas.areLayersOn) return canvas.RefuseAsMissing();
  if (!ParseJ2CDrawImageParas(call, image)) return canvas.Refuse(JsError::BadArguments, " DrawImage parse failed.");
  if (!canvas.IsThere()) return canvas.RefuseAsMissing(JsError::Failed);
  int32_t x = 0, y = 0, zIndex = 1;
  ReadPixels(call.args.Json(), "x", x);
  ReadPixels(call.args.Json(), "y", y);
  ReadPixels(call.args.Json(), "zIndex", zIndex);
  // The right and bottom edges are added up in 64 bits. With x at 2147483647 and a width of 100,
  // the right edge is 2147483747, which a 32-bit sum could not hold.
  const Rect64 place{x, y, int64_t{x} + image.width, int64_t{y} + image.height};
  Text imageId;
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cDrawImage(call.requestId, call, place, zIndex, image, canvas.view, imageId, code);
  // Only a final success has an image id to give. A failure goes out with its code, and a result
  // still to come leaves the call open.
  if (!isFinal || code) return Answer(call, isFinal, code);
  Json::Value answer;
  answer["imageId"] = ToJson(imageId);
  return call.Ok(answer);
}

// An imageId that the page leaves out is not refused here: the facade gets the empty text and
// settles the code.
Answered MeetingJsSdkHandler::j2cClearImage(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing(JsError::Failed);
  Text imageId;
  call.args.Read("imageId", imageId);
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cClearImage(call.requestId, call, imageId, canvas.view, code);
  return Answer(call, isFinal, code);
}

// Checks and clears nothing itself; it tells the user interface that the foreground has changed,
// and then answers.
Answered MeetingJsSdkHandler::FinishClearImage(ApiCall& call) {
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateForeground);
  return call.Ok();
}

// --- People. The old kind of id earns its warning with bad arguments and with the window's answer, not with the camera's.

// Over the camera there is nobody but me.
Answered MeetingJsSdkHandler::j2cDrawParticipant(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing();
  NamedParticipant drawn;
  ParticipantDrawRecord record;
  // Takes `drawn` by reference, so byOldId is looked at when a refusal happens, after the parse
  // has filled it in.
  const auto refuse = [&](const char* why) {
    return WarnOfOldId(call, drawn.byOldId, canvas.Refuse(JsError::BadArguments, why));
  };
  if (!ParseJ2CDrawParticipant(call.args, *canvas.meeting, drawn, record)) return refuse(kBadParticipant);
  // Compares ids after ReadDrawn has replaced every way of naming me by my id in this room, so
  // naming myself explicitly is allowed over the camera.
  if (canvas.IsCamera() && drawn.userId != canvas.meeting->GetMyUserId())
    return refuse(" Drawing other participants in Camera Mode is not supported.");
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cDrawParticipant(call.requestId, call, record, canvas.view, code);
  return Answer(call, isFinal, code);
}

Answered MeetingJsSdkHandler::j2cClearParticipant(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing();
  NamedParticipant drawn;
  if (!ReadDrawn(call.args, *canvas.meeting, drawn))
    return WarnOfOldId(call, drawn.byOldId, canvas.Refuse(JsError::BadArguments, kBadParticipant));
  // Only the person is filled in, by the same number as text that drawing uses. Place and cutout
  // keep their defaults, as a person is cleared by id.
  const ParticipantDrawRecord record{.participant = std::to_string(drawn.userId)};
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cClearParticipant(call.requestId, call, record, canvas.view, code);
  return Answer(call, isFinal, code);
}

Answered MeetingJsSdkHandler::FinishDrawParticipant(ApiCall& call) {
  NamedParticipant drawn;
  // Reads the arguments a second time just to learn whether the old kind of id was used. The
  // result is not checked, because the answer is Ok either way.
  ReadParticipant(call.args, drawn);
  return WarnOfOldId(call, drawn.byOldId, call.Ok());
}

// --- Over the camera only: the app's own page, and my shared screen

Answered MeetingJsSdkHandler::j2cDrawWebView(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing();
  if (!canvas.IsCamera()) return canvas.Refuse(JsError::Failed, kIsImmersive);
  if (!call.args.IsObject()) return canvas.Refuse(JsError::BadArguments, " Draw webview parse failed.");
  WebViewDrawRecord record;
  // The place is read only together with a webviewId. Without one the record goes to the facade
  // with its defaults.
  if (call.args.Read("webviewId", record.webviewId)) ReadPlace(call.args.Json(), record);
  J2CAPIInfo fromHolder = call;
  // The context belongs to the page that began it. Another page of the app may make this call, so
  // the facade is given the holder's web view in place of the caller's.
  fromHolder.webviewId = canvas.holder;
  int32_t code = JsError::Failed;
  const bool isFinal = Facade().OnJ2cDrawWebView(call.requestId, fromHolder, record, code);
  return Answer(call, isFinal, code);
}

Answered MeetingJsSdkHandler::j2cClearWebView(ApiCall& call) {
  const Canvas canvas(call, __func__);
  if (!canvas.IsThere()) return canvas.RefuseAsMissing();
  if (!canvas.IsCamera()) return canvas.Refuse(JsError::Failed, kIsImmersive);
  if (!call.args.IsObject()) return canvas.Refuse(JsError::BadArguments, "clear webview parse failed.");
  // IsThere has been checked above, so the meeting is there. The delegate is told neither app nor
  // page, since one app at a time draws over the camera.
  return AnswerFromMeeting(call, canvas.meeting->ClearWebViewRendering());
}

Answered MeetingJsSdkHandler::j2cDrawScreen(ApiCall& call) {
  const Canvas canvas(call, __func__);
  // Tests only the layers and not IsThere, so an app with no context at all gets
  // ScreenshareOnlyInCameraMode, the same as one with an immersive scene.
  if (!canvas.areLayersOn) return canvas.RefuseAsMissing();
  if (!canvas.meeting->IsShareWithApp()) return canvas.Refuse(JsError::Failed, " The screen is not shared with the app.");
  if (!canvas.IsCamera()) return canvas.Refuse(JsError::ScreenshareOnlyInCameraMode, kNotOverCamera);
  ScreenDrawRecord screen;
  Text scaling;
  ReadPlace(call.args.Json(), screen);
  ReadPixels(call.args.Json(), "radius", screen.radius);
  // Only "fill", in upper or lower case, turns filling on. Any other word, or none, leaves it off
  // and is not an error.
  screen.fill = call.args.Read("scaling", scaling) && scaling.CompareNoCase("fill") == 0;
  // A negative size is refused, while zero passes. x and y may be negative, which puts the screen
  // partly outside the picture.
  if (!call.args.IsObject() || screen.width < 0 || screen.height < 0)
    return canvas.Refuse(JsError::BadArguments, " Draw Screen parse failed.");
  return AnswerFromMeeting(call, canvas.meeting->DrawScreen(canvas.meeting->GetMyUserId(), screen));
}

Answered MeetingJsSdkHandler::j2cClearScreen(ApiCall& call) {
  const Canvas canvas(call, __func__);
  // Unlike drawing, this doesn't ask whether the screen is still shared with the app, so a drawn
  // screen can be cleared after the sharing has ended.
  if (!canvas.areLayersOn) return canvas.RefuseAsMissing();
  if (!canvas.IsCamera()) return canvas.Refuse(JsError::ScreenshareOnlyInCameraMode, kNotOverCamera);
  return AnswerFromMeeting(call, canvas.meeting->ClearScreen(canvas.meeting->GetMyUserId()));
}

}  // namespace quol_apps
