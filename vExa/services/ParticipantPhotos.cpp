#include "vExa/services/ParticipantPhotos.h"

#include <algorithm>
#include <cstddef>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaPipeMgr.h"

namespace quol_apps {

// What the participants' clients send each other.
struct VexaPhotoMsg {
  enum Type : int32_t { kRequest = 1, kNoImage = 2, kImage = 3 };

  int32_t type = 0;
  Text appId;
  Text appUid;  // the request id of the page that asked
  Text displayName;
  bool allow = false;
  bool videoOff = false;
  Text url;
  uint32_t alg = 0;  // with generateKey: how the upload is encrypted
  uint32_t generateKey = 0;
  uint32_t width = 0;
  uint32_t height = 0;
};

enum class VexaPhotoRequestState {
  kAsksUser,
  kAllowed,
  kRefused,
  kWaitsForFrame,
  kSaving,
  kSaved,
  kBadFrame,
  kUploading,
  kDone,
};

// One photo on its way. Its file goes with it, however it ends.
struct VexaPhotoRequest {
  VexaPhotoRequest() = default;
  VexaPhotoRequest(const VexaPhotoRequest&) = delete;
  ~VexaPhotoRequest() {
    if (!path.IsEmpty()) RemoveFile(path);
  }

  VexaPhotoRequestState state = VexaPhotoRequestState::kAsksUser;
  uint32_t userId = 0;  // who wants it; for a download, who is on it
  bool isForMyPage = false;
  PageRef page;  // which of mine
  Text appId;
  Text requestId;
  Text path;
  uint32_t width = 0;
  uint32_t height = 0;
  bool videoOff = false;
  Text url;  // of a download, with its two keys
  uint32_t alg = 0;
  uint32_t generateKey = 0;
};

namespace {

using enum VexaPhotoRequestState;

constexpr uint64_t kPassInterval = 50;  // ms
constexpr size_t kMostDownloads = 20;
constexpr std::ptrdiff_t kMostWaitingOfOneSender = 50;  // a client announces as many as it likes
constexpr uint32_t kEverybody = 0;                      // as the receiver of a message
constexpr uint32_t kMe = 0;                             // as the one on a photo

Text ComposePhotoRequestJson(const VexaPhotoMsg& message) {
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

VexaPhotoMsg ParseVexaPhotoMsg(const Text& text) {
  VexaPhotoMsg message;
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, true)) {
    Log(kLogFailure, "ParseVexaPhotoMsg") << "fail to parse json data";
    return message;
  }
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

bool Send(const VexaPhotoMsg& message, uint32_t receiverId) {
  return Meeting() && Meeting()->TakeParticipantPhoto(ComposePhotoRequestJson(message), receiverId);
}

// Tells who asked for the photo why there is no image.
void SendPhotoReply(const VexaPhotoRequest& photo, bool allowed) {
  Send({.type = VexaPhotoMsg::kNoImage, .appUid = photo.requestId, .allow = allowed, .videoOff = photo.videoOff},
       photo.userId);
}

}  // namespace

void ParticipantPhotos::Close() {
  mIsClosed = true;
  EndPhotoTask();
  for (Queue* queue : {&mMyPhotoQueue, &mParticipantPhotoQueue, &mPendingPhotoDownloads}) queue->clear();
  mPhotoDownloadsInFlight.Forget();
  mPhotoRequestIds.clear();
  if (mTakeMyPhotoPipeState) StopCamera();
}

// --- Who wants a photo of whom

void ParticipantPhotos::TakeMyPhoto(const J2CAPIInfo& call) {
  const Photo photo = std::make_shared<VexaPhotoRequest>();
  photo->userId = GetMyId();
  photo->isForMyPage = true;
  photo->page = call.Page();
  photo->appId = call.appId;
  photo->requestId = GetPhotoRequestId(call);
  AskForConsent(photo, call.appDisplayName);
}

bool ParticipantPhotos::TakeParticipantPhotos(const J2CAPIInfo& call, const Text& appName,
                                              const std::vector<uint32_t>& userIds) {
  const VexaPhotoMsg request{
      .type = VexaPhotoMsg::kRequest, .appId = call.appId, .appUid = GetPhotoRequestId(call), .displayName = appName};
  if (userIds.empty()) {
    TakeMyPhoto(call);
    return Send(request, kEverybody);
  }
  for (const uint32_t userId : userIds) {
    if (!Meeting() || Meeting()->IsUserUnavailable(userId)) continue;
    if (Meeting() && Meeting()->IsMyself(userId))
      TakeMyPhoto(call);
    else
      Send(request, userId);
  }
  return true;
}

// A page has one for all its photos.
Text ParticipantPhotos::GetPhotoRequestId(const J2CAPIInfo& call) {
  for (const auto& [id, page] : mPhotoRequestIds)
    if (page.appId == call.appId && page.webviewId == call.webviewId) return id;
  const Text id = Kor::KorGUID().ToText();
  mPhotoRequestIds[id] = {call.appId, call.curUrl, call.runningEnv, call.webviewId};
  return id;
}

bool ParticipantPhotos::FindPhotoRequestOwner(const Text& requestId, VexaAppInstanceInfo& page) const {
  const auto known = mPhotoRequestIds.find(requestId);
  if (known == mPhotoRequestIds.end()) return false;
  page = known->second;
  return true;
}

void ParticipantPhotos::ForgetPage(const Text& appId, const Text& webviewId) {
  std::erase_if(mPhotoRequestIds,
                [&](const auto& page) { return page.second.appId == appId && page.second.webviewId == webviewId; });
}

void ParticipantPhotos::AskForConsent(const Photo& photo, const Text& appName) {
  (photo->isForMyPage ? mMyPhotoQueue : mParticipantPhotoQueue).push_back(photo);
  mSink().Call(&IVexaServiceUISink::RequestPhotoConsent, photo->userId, photo->appId, appName);
  StartPhotoTask();
}

// One answer is for one photo: the oldest that still asks. It names the id of the question, which in another room by now
// is no longer mine.
void ParticipantPhotos::OnConsent(uint32_t userId, const Text& appId, bool allowed) {
  for (const Queue* queue : {&mMyPhotoQueue, &mParticipantPhotoQueue})
    for (const Photo& photo : *queue) {
      if (photo->state != kAsksUser || photo->userId != userId || photo->appId != appId) continue;
      photo->state = allowed ? kAllowed : kRefused;
      return;
    }
}

void ParticipantPhotos::OnMessage(uint32_t senderId, const Text& json) {
  if (!Meeting() || Meeting()->IsInWaitingRoom()) return;
  const VexaPhotoMsg message = ParseVexaPhotoMsg(json);
  if (message.type == VexaPhotoMsg::kRequest) return OnRequest(senderId, message);
  if (!mPhotoRequestIds.contains(message.appUid)) return;  // nothing is fetched that no page asked for

  const Photo photo = std::make_shared<VexaPhotoRequest>();
  photo->userId = senderId;
  photo->requestId = message.appUid;
  photo->videoOff = message.videoOff;
  if (message.type == VexaPhotoMsg::kNoImage) return SendOnPhotoEvent(*photo, senderId, !message.allow);
  if (message.type != VexaPhotoMsg::kImage) return;
  if (std::ranges::count(mPendingPhotoDownloads, senderId, &VexaPhotoRequest::userId) >= kMostWaitingOfOneSender) {
    Log(kLogFailure, "HandleVexaPhotoCmd") << ", too many photos of one sender wait, sender:" << kMasked;
    return;
  }
  photo->url = message.url;
  photo->alg = message.alg;
  photo->generateKey = message.generateKey;
  photo->width = message.width;
  photo->height = message.height;
  mPendingPhotoDownloads.push_back(photo);
  StartPhotoTask();
}

// Only who runs the meeting may ask, and for each app one photo at a time.
void ParticipantPhotos::OnRequest(uint32_t senderId, const VexaPhotoMsg& request) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || (meeting->IsWebinar() && meeting->IsWebinarAttendee())) return;
  if (!meeting->IsUserHost(senderId) && !meeting->IsUserCoHost(senderId) && !meeting->HasUserCoHostPrivilege(senderId))
    return;
  const bool isAsked = std::ranges::any_of(mParticipantPhotoQueue, [&](const Photo& photo) {
    return photo->state != kDone && photo->userId == senderId && photo->appId == request.appId;
  });
  if (isAsked) return;
  const Photo photo = std::make_shared<VexaPhotoRequest>();
  photo->userId = senderId;
  photo->appId = request.appId;
  photo->requestId = request.appUid;
  AskForConsent(photo, request.displayName);
}

// --- The worker

void ParticipantPhotos::StartPhotoTask() {
  if (mIsClosed || (mPhotoTask && mPhotoTask->IsRunning())) return;
  auto task = PostNamedTask("Photo", kPassInterval, kForever, kPassInterval, [this] { RunPhotoTask(); });
  // The lock was away: another thread may have started one too, or closed.
  if (const auto other = std::exchange(mPhotoTask, std::move(task))) other->Stop(0);
  EndPhotoTask();
}

void ParticipantPhotos::RunPhotoTask() {
  // The camera does not start for a page that is gone, and its question, which may never be answered, holds up no other.
  const size_t abandoned = std::erase_if(mMyPhotoQueue, [this](const Photo& photo) {
    if (photo->state != kAsksUser && photo->state != kAllowed) return false;
    return !mPhotoRequestIds.contains(photo->requestId) || VexaInterfaceImpl::GetInstance()->IsGone(photo->page);
  });
  if (abandoned) Log(kLogInfo, "RunPhotoTask") << ", photos of pages that are gone:" << abandoned;
  Advance(mMyPhotoQueue);
  Advance(mParticipantPhotoQueue);
  while (!mPendingPhotoDownloads.empty() && mPhotoDownloadsInFlight.size() < kMostDownloads) {
    const Photo photo = mPendingPhotoDownloads.front();
    mPendingPhotoDownloads.pop_front();
    Download(photo);
  }
  EndPhotoTask();
}

void ParticipantPhotos::EndPhotoTask() {
  const bool hasWork =
      !mIsClosed && !(mMyPhotoQueue.empty() && mParticipantPhotoQueue.empty() && mPendingPhotoDownloads.empty());
  if (hasWork || !mPhotoTask) return;
  std::exchange(mPhotoTask, nullptr)->Stop(0);
  Log(kLogInfo, "EndPhotoTask");
}

// --- Photos of me, one after the other

void ParticipantPhotos::Advance(Queue& queue) {
  if (queue.empty()) return;
  const Photo photo = queue.front();
  switch (photo->state) {
    case kAllowed:
      if (mTakeMyPhotoPipeState) break;
      photo->videoOff = !IsMyVideoOn();
      if (photo->videoOff)
        HandOver(*photo);
      else
        StartCamera(photo);
      break;
    case kWaitsForFrame:
      if (IsMyVideoOn() || photo->state != kWaitsForFrame || mIsClosed) break;
      photo->state = kBadFrame;  // a frame that comes after all passes by
      photo->videoOff = true;
      StopCamera();
      if (!mIsClosed) HandOver(*photo);
      break;
    case kRefused:
      HandOver(*photo);
      break;
    case kSaved:
    case kBadFrame:
      if (StopCamera() && photo->state == kSaved && !mIsClosed)
        HandOver(*photo);
      else
        photo->state = kDone;
      break;
    default:
      break;  // it waits for the user or the host
  }
  if (photo->state == kDone) std::erase(queue, photo);
}

void ParticipantPhotos::StartCamera(const Photo& photo) {
  // First, because the frame may be quicker than the return.
  mTakeMyPhotoPipeState = photo;
  photo->state = kWaitsForFrame;
  if (!mIsClosed && VexaPipeMgr::StartTakeMyPhoto([this] { return !mIsClosed; })) return;
  mTakeMyPhotoPipeState = nullptr;
  photo->state = kDone;
}

bool ParticipantPhotos::StopCamera() {
  const bool isStopped = VexaPipeMgr::StopTakeMyPhoto();
  // Last: when the meeting ends meanwhile, only Close can still reach the pipe, and has to know that it is open.
  mTakeMyPhotoPipeState = nullptr;
  return isStopped;
}

bool ParticipantPhotos::OnFrame(const VexaCameraFrame* frame) {
  const Photo photo = mTakeMyPhotoPipeState;
  if (!photo || photo->state != kWaitsForFrame) return false;
  photo->state = kSaving;  // further frames pass by, and the worker waits for the file
  VexaPhotoBitmap bitmap;
  if (!frame || !Yuv420ToBitmap(*frame, bitmap) || !mSink()) {
    photo->state = kBadFrame;
    return false;
  }
  Text path = NewPhotoPath();
  mSink().Call(&IVexaServiceUISink::SavePhotoBitmap, bitmap, path);
  photo->path = path;
  photo->width = bitmap.width;
  photo->height = bitmap.height;
  photo->state = kSaved;
  return true;
}

// To the page that asked, or to the participant's client whose page did: the image, or why there is none.
void ParticipantPhotos::HandOver(VexaPhotoRequest& photo) {
  if (photo.state == kSaved && !photo.isForMyPage) {
    photo.state = kUploading;
    Text uploadId;
    if (!Meeting() || !Meeting()->UploadMeetingFile(photo.path, photo.userId, kChatParticipants, uploadId))
      photo.state = kDone;
    return;
  }
  const bool allowed = photo.state != kRefused;
  if (!IsMyVideoOn()) photo.videoOff = true;  // also for an image that is there: it stays with me then
  photo.state = kDone;
  if (photo.isForMyPage) return SendOnPhotoEvent(photo, kMe, !allowed);
  SendPhotoReply(photo, allowed);
}

bool ParticipantPhotos::OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json,
                                   uint32_t& receiverId) {
  if (mParticipantPhotoQueue.empty() || mParticipantPhotoQueue.front()->state != kUploading) return false;
  VexaPhotoRequest& photo = *mParticipantPhotoQueue.front();
  photo.state = kDone;
  if (!success) return false;
  json = ComposePhotoRequestJson({.type = VexaPhotoMsg::kImage,
                                  .appId = photo.appId,
                                  .appUid = photo.requestId,
                                  .allow = true,
                                  .url = url,
                                  .alg = alg,
                                  .generateKey = generateKey,
                                  .width = photo.width,
                                  .height = photo.height});
  receiverId = photo.userId;
  return true;
}

// --- What reaches the page

void ParticipantPhotos::Download(const Photo& photo) {
  photo->path = NewPhotoPath();
  const uint32_t myId = GetMyId();
  mPhotoDownloadsInFlight.Start(
      [&](Text& downloadId) {
        return Meeting() && Meeting()->RequestVirtualBackgroundDownload(photo->url, photo->path, photo->alg,
                                                                        photo->generateKey, photo->userId, myId, downloadId);
      },
      [this, photo](bool success) {
        if (success) SendOnPhotoEvent(*photo, photo->userId, false);
      });
}

void ParticipantPhotos::SendOnPhotoEvent(const VexaPhotoRequest& photo, uint32_t userId, bool optedOut) {
  VexaAppInstanceInfo page;
  if (!FindPhotoRequestOwner(photo.requestId, page) || !IsApiListedByRunningApp(page.appId, "onPhoto")) return;
  Json::Value data;
  data["participantUUID"] = ToJson(Meeting() ? Meeting()->GetParticipantUUIDOrMine(userId) : Text());
  data["videoOff"] = photo.videoOff;
  data["optedOut"] = optedOut;
  Json::Value& image = data["imageData"];  // stays null, too, for a file that cannot be read
  if (Text picture; !optedOut && !photo.videoOff && VexaUtil::Base64EncodeByFile(photo.path, picture)) {
    image["data"] = ToJson(picture);
    image["height"] = photo.height;
    image["width"] = photo.width;
  }
  TriggerJsEventToApp(page, "onPhoto", VexaUtil::JsonToString(data));
}

}  // namespace quol_apps
