#include "vExa/services/ParticipantPhotos.h"

#include <algorithm>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr size_t kMostDownloads = 20;
constexpr uint32_t kCameraPipe = 27, kStartCommand = 117, kStopCommand = 118;

// What the participants' clients send each other.
enum MessageType : int32_t { kRequest = 1, kNoPhoto = 2, kPhoto = 3 };
struct Message {
  Text appId;
  int32_t type = 0;
  bool allow = false;
  bool videoOff = false;
  uint32_t alg = 0;
  uint32_t generateKey = 0;
  uint32_t height = 0;
  uint32_t width = 0;
  Text displayName;
  Text appUid;
  Text url;
};

Text Write(const Message& message) {
  Json::Value json;
  json["appId"] = ToJson(message.appId);
  json["type"] = message.type;
  json["allow"] = message.allow;
  json["videoOff"] = message.videoOff;
  json["alg"] = message.alg;
  json["generateKey"] = message.generateKey;
  json["height"] = message.height;
  json["width"] = message.width;
  if (!message.displayName.IsEmpty()) json["displayName"] = ToJson(message.displayName);
  if (!message.appUid.IsEmpty()) json["appUid"] = ToJson(message.appUid);
  if (!message.url.IsEmpty()) json["url"] = ToJson(message.url);
  return VexaUtil::JsonToString(json);
}

Message ReadMessage(const Text& text) {
  Message message;
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, true)) Log(kLogFailure, "ParseVexaPhotoMsg") << "fail to parse json data";
  Read(json, "appId", message.appId);
  Read(json, "type", message.type);
  Read(json, "allow", message.allow);
  Read(json, "videoOff", message.videoOff);
  Read(json, "alg", message.alg);
  Read(json, "generateKey", message.generateKey);
  Read(json, "height", message.height);
  Read(json, "width", message.width);
  Read(json, "displayName", message.displayName);
  Read(json, "appUid", message.appUid);
  Read(json, "url", message.url);
  return message;
}

IConfAppDelegate* Meeting() { return VexaInterfaceImpl::GetConfAppDelegate(); }
uint32_t GetMyId() { return Meeting() ? Meeting()->GetMyUserId() : 0; }
Text NewPhotoPath() { return VexaUtil::GetAppIconFolder() + Kor::KorGUID().ToText(); }

bool IsMyVideoOn() {
  bool isOn = false, hasCamera = false;
  return GetMyVideoState(isOn, hasCamera) && isOn && hasCamera;
}

// Gets the camera's frames on a thread of the meeting's. The meeting may hold it for as long as the process lives.
class FrameSink final : public tqv_media_pipe_it {
 public:
  uint32_t OnData(uint32_t pipeType, uint32_t, void* data, uint32_t length) override {
    struct Payload {
      uint64_t reserved;
      const VexaCameraFrame* frame;
    };
    if (pipeType != kCameraPipe || !data || length != sizeof(Payload)) return 0;
    ModuleLock::Hold hold;
    if (VexaServiceHelperConf* services = VexaInterfaceImpl::GetMeetingHelper())
      services->OnTakeMyPhotoData(static_cast<const Payload*>(data)->frame);
    return 0;
  }
};

FrameSink* GetFrameSink() {
  static FrameSink* const sink = new FrameSink;
  return sink;
}

// Both chroma planes have half the width and half the height; the last column and row of an odd size share the one before.
bool ConvertFrame(const VexaCameraFrame& frame, VexaPhotoBitmap& bitmap) {
  const size_t width = frame.width, height = frame.height, half = width / 2;
  if (!frame.pixels || half == 0 || height < 2) {
    Log(kLogFailure, "Yuv420ToBitmap") << "Yuv420 is NULL";
    return false;
  }
  auto clamp = [](double value) { return static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)); };
  const uint8_t* const reds = frame.pixels + width * height;
  const uint8_t* const blues = frame.pixels + width * height * 5 / 4;
  bitmap.width = frame.width;
  bitmap.height = frame.height;
  bitmap.pixels.reserve(width * height * 4);
  for (size_t row = 0; row < height; ++row)
    for (size_t column = 0; column < width; ++column) {
      const size_t chroma = std::min(row / 2, height / 2 - 1) * half + std::min(column / 2, half - 1);
      const double luma = frame.pixels[row * width + column], blue = blues[chroma] - 128.0, red = reds[chroma] - 128.0;
      bitmap.pixels.insert(bitmap.pixels.end(), {clamp(luma + 1.779 * blue), clamp(luma - 0.3455 * blue - 0.7169 * red),
                                                 clamp(luma + 1.4075 * red), 255});
    }
  return true;
}

}  // namespace

ParticipantPhotos::~ParticipantPhotos() {
  if (camera_) CloseCamera();
  for (Queue* queue : {&mine_, &others_})
    while (!queue->empty()) Drop(*queue);
}

// --- Who wants a photo of whom

void ParticipantPhotos::TakeMine(const J2CAPIInfo& call) {
  Photo photo;
  photo.userId = GetMyId();
  photo.appId = call.appId;
  photo.requestId = RequestIdOf(call);
  AskForConsent(mine_, photo, call.appDisplayName);
}

bool ParticipantPhotos::TakeOthers(const J2CAPIInfo& call, const std::vector<uint32_t>& userIds) {
  Message message;
  message.appId = call.appId;
  message.type = kRequest;
  message.displayName = call.appDisplayName;
  message.appUid = RequestIdOf(call);
  const Text text = Write(message);
  if (userIds.empty()) {
    TakeMine(call);
    return Meeting() && Meeting()->TakeParticipantPhoto(text, 0);
  }
  for (const uint32_t userId : userIds) {
    if (!Meeting() || Meeting()->IsUserUnavailable(userId)) continue;
    if (userId == GetMyId())
      TakeMine(call);
    else
      Meeting()->TakeParticipantPhoto(text, userId);
  }
  return true;
}

// A page has one for all its photos.
Text ParticipantPhotos::RequestIdOf(const J2CAPIInfo& call) {
  for (const auto& [id, page] : pages_)
    if (page.appId == call.appId && page.webviewId == call.webviewId) return id;
  const Text id = Kor::KorGUID().ToText();
  pages_[id] = {call.appId, call.curUrl, call.runningEnv, call.webviewId};
  return id;
}

void ParticipantPhotos::ForgetPage(const Text& appId, const Text& webviewId) {
  std::erase_if(pages_, [&](const auto& page) { return page.second.appId == appId && page.second.webviewId == webviewId; });
}

void ParticipantPhotos::AskForConsent(Queue& queue, const Photo& photo, const Text& appName) {
  queue.push_back(photo);
  sink_().Call(&IVexaServiceUISink::RequestPhotoConsent, photo.userId, photo.appId, appName);
}

void ParticipantPhotos::OnConsent(uint32_t userId, const Text& appId, bool allowed) {
  Queue& queue = userId == GetMyId() ? mine_ : others_;
  const auto asked = std::ranges::find_if(
      queue, [&](const Photo& photo) { return photo.state == kAsksUser && photo.userId == userId && photo.appId == appId; });
  if (asked == queue.end()) return;
  asked->state = allowed ? kAllowed : kRefused;
  Wake();
}

void ParticipantPhotos::OnMessage(uint32_t senderId, const Text& json) {
  if (!Meeting() || Meeting()->IsInWaitingRoom()) return;
  const Message message = ReadMessage(json);
  Photo photo;
  photo.userId = senderId;
  photo.appId = message.appId;
  photo.requestId = message.appUid;
  photo.videoOff = message.videoOff;
  if (message.type == kRequest) {
    const bool mayAsk =
        Meeting()->IsUserHost(senderId) || Meeting()->IsUserCoHost(senderId) || Meeting()->HasUserCoHostPrivilege(senderId);
    const bool isAttendee = Meeting()->IsWebinar() && Meeting()->IsWebinarAttendee();
    const bool isAsked = std::ranges::any_of(
        others_, [&](const Photo& other) { return other.userId == senderId && other.appId == message.appId; });
    if (mayAsk && !isAttendee && !isAsked) AskForConsent(others_, photo, message.displayName);
  }
  if (message.type == kNoPhoto) TellPage(photo, senderId, !message.allow);
  if (message.type != kPhoto || !pages_.contains(message.appUid)) return;
  photo.url = message.url;
  photo.alg = message.alg;
  photo.generateKey = message.generateKey;
  photo.width = message.width;
  photo.height = message.height;
  answers_.push_back(photo);
  Wake();
}

// --- Photos of me, one after the other

void ParticipantPhotos::Wake() {
  if (!task_.expired()) return;
  auto task = std::make_shared<bool>();
  task_ = task;
  VexaInterfaceImpl::GetInstance()->PostTask([this, task, alive = std::weak_ptr(alive_)] {
    if (alive.lock()) Run();
  });
}

void ParticipantPhotos::Run() {
  task_.reset();
  for (Queue* queue : {&mine_, &others_, &mine_}) Advance(*queue);  // the second may leave the camera to the first
  while (!answers_.empty() && downloads_.size() < kMostDownloads) {
    const Photo photo = answers_.front();
    answers_.pop_front();
    Download(photo);
  }
}

void ParticipantPhotos::Advance(Queue& queue) {
  constexpr uint32_t kToOneParticipant = 3;
  const bool isMine = &queue == &mine_;
  while (!queue.empty()) {
    const Photo photo = queue.front();
    const bool isTaken = photo.state == kShot || photo.state == kSpoilt;
    if (isTaken && camera_ == &queue && !CloseCamera()) queue.front().state = kSpoilt;
    if (queue.empty()) return;
    switch (queue.front().state) {
      case kAsksUser:
      case kShoots:
      case kSaves:
      case kUploads: return;
      case kAllowed:
        if (camera_) return;
        if (IsMyVideoOn()) {
          Shoot(queue);
          continue;
        }
        TellWithoutPhoto(photo, isMine, true);
        break;
      case kRefused: TellWithoutPhoto(photo, isMine, false); break;
      case kShot: {
        if (isMine) {
          TellPage(photo, 0, false);
          break;
        }
        queue.front().state = kUploads;
        Text uploadId;
        if (Meeting() && Meeting()->UploadMeetingFile(photo.path, photo.userId, kToOneParticipant, uploadId)) continue;
        break;
      }
      case kSpoilt: break;
    }
    Drop(queue);
  }
}

void ParticipantPhotos::Drop(Queue& queue) {
  if (queue.empty()) return;
  const Text path = queue.front().path;
  queue.pop_front();
  if (!path.IsEmpty()) RemoveFile(path);
}

void ParticipantPhotos::Shoot(Queue& queue) {
  queue.front().state = kShoots;
  camera_ = &queue;
  const uint32_t myId = GetMyId();
  const HostPtr<IMediaPipe> pipe = Meeting() ? Meeting()->GetMediaPipe() : nullptr;
  const bool isOpen = pipe && pipe.Call(&IMediaPipe::RegisterSink, kCameraPipe, GetFrameSink()) == 0 &&
                      pipe.Call(&IMediaPipe::ControlPipe, kCameraPipe, 0u, 0u, 0u) == 0;
  if (isOpen && pipe.Call(&IMediaPipe::SendCommand, kStartCommand, &myId, 4u) == 0) return;
  if (!queue.empty()) queue.front().state = kSpoilt;
  if (!isOpen) camera_ = nullptr;
}

bool ParticipantPhotos::CloseCamera() {
  camera_ = nullptr;
  const uint32_t myId = GetMyId();
  const HostPtr<IMediaPipe> pipe = Meeting() ? Meeting()->GetMediaPipe() : nullptr;
  if (!pipe) return false;
  const bool isStopped = pipe.Call(&IMediaPipe::SendCommand, kStopCommand, &myId, 4u) == 0;
  return pipe.Call(&IMediaPipe::ControlPipe, kCameraPipe, 1u, 0u, 0u) == 0 && isStopped;
}

bool ParticipantPhotos::OnFrame(const VexaCameraFrame* frame) {
  if (!camera_ || camera_->empty() || camera_->front().state != kShoots) return false;
  const HostPtr<IVexaServiceUISink> sink = sink_();
  VexaPhotoBitmap bitmap;
  Photo& photo = camera_->front();
  const bool isUsable = frame && sink && ConvertFrame(*frame, bitmap);
  photo.state = isUsable ? kSaves : kSpoilt;
  if (isUsable) {
    Text path = NewPhotoPath();
    sink.Call(&IVexaServiceUISink::SavePhotoBitmap, bitmap, path);
    if (!camera_ || camera_->empty() || camera_->front().state != kSaves) return false;
    Photo& saved = camera_->front();
    saved.path = path;
    saved.width = bitmap.width;
    saved.height = bitmap.height;
    saved.state = kShot;
  }
  Wake();
  return isUsable;
}

bool ParticipantPhotos::OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json,
                                   uint32_t& receiverId) {
  if (others_.empty() || others_.front().state != kUploads) return false;
  const Photo photo = others_.front();
  Drop(others_);
  Wake();
  if (!success) return false;
  json = Write(
      {photo.appId, kPhoto, true, photo.videoOff, alg, generateKey, photo.height, photo.width, {}, photo.requestId, url});
  receiverId = photo.userId;
  return true;
}

// --- Answers

void ParticipantPhotos::TellWithoutPhoto(const Photo& photo, bool isMine, bool allowed) {
  Photo answer = photo;
  answer.videoOff = !IsMyVideoOn();
  if (isMine) return TellPage(answer, 0, !allowed);
  Message message;
  message.type = kNoPhoto;
  message.allow = allowed;
  message.videoOff = answer.videoOff;
  message.appUid = photo.requestId;
  if (Meeting()) Meeting()->TakeParticipantPhoto(Write(message), photo.userId);
}

void ParticipantPhotos::TellPage(const Photo& photo, uint32_t userId, bool optedOut) {
  const auto known = pages_.find(photo.requestId);
  if (known == pages_.end()) return;
  const VexaAppInstanceInfo page = known->second;
  if (!IsApiListedByRunningApp(page.appId, "onPhoto")) return;
  Json::Value data;
  data["participantUUID"] = ToJson(Meeting() ? Meeting()->GetParticipantUUIDOrMine(userId) : Text());
  data["videoOff"] = photo.videoOff;
  data["optedOut"] = optedOut;
  Json::Value& image = data["imageData"];
  if (Text picture; !optedOut && !photo.videoOff && VexaUtil::Base64EncodeByFile(photo.path, picture)) {
    image["data"] = ToJson(picture);
    image["height"] = photo.height;
    image["width"] = photo.width;
  }
  TriggerJsEventToApp(page, "onPhoto", VexaUtil::JsonToString(data));
}

void ParticipantPhotos::Download(Photo photo) {
  photo.path = NewPhotoPath();
  downloads_.Start(
      [&](Text& downloadId) {
        return Meeting() && Meeting()->RequestVirtualBackgroundDownload(photo.url, photo.path, photo.alg, photo.generateKey,
                                                                        photo.userId, GetMyId(), downloadId);
      },
      [this, photo](bool success) {
        if (success) TellPage(photo, photo.userId, false);
        RemoveFile(photo.path);
        if (!answers_.empty()) Wake();
      });
}

}  // namespace quol_apps
