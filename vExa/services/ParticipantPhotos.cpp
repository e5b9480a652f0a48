#include "vExa/services/ParticipantPhotos.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/TempFile.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaPipeMgr.h"
#include "vExa/services/VexaServiceHelperConf.h"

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
  kAllowed,  // waits for the camera
  kRefused,
  kWaitsForFrame,
  kSaving,
  kSaved,
  kBadFrame,
  kReady,         // waits for its upload
  kBeginsUpload,  // the meeting has yet to name it
  kUploading,
  kDone,
};

// One photo of me on its way, until its page or the participant who wants it is gone. Its file goes with it.
struct VexaPhotoRequest {
  VexaPhotoRequestState state = VexaPhotoRequestState::kAsksUser;
  uint32_t userId = 0;  // who wants it
  uint64_t meetingSerial = Cache()->MeetingSerial();
  bool isForMyPage = false;
  PageRef page;  // which of mine
  Text appId;
  Text requestId;
  Kor::Time deadline;  // of the question, of the frame, or of the upload
  TempFilePtr file;
  uint32_t width = 0;
  uint32_t height = 0;
  bool videoOff = false;
  Text uploadId;
};

namespace {

using enum VexaPhotoRequestState;

constexpr uint64_t kPassInterval = 50;  // ms
constexpr Kor::TimeDelta kPromptLife = Kor::TimeDelta::FromSeconds(300);
constexpr Kor::TimeDelta kLongestWaitForFrame = Kor::TimeDelta::FromSeconds(10);
constexpr Kor::TimeDelta kLongestUpload = Kor::TimeDelta::FromMilliseconds(kAnswerIsLostAfterMs);
constexpr Kor::TimeDelta kLongestHoldUp = Kor::TimeDelta::FromSeconds(60);
constexpr std::ptrdiff_t kMostQuestions = 10;        // of one page, or of one participant
constexpr std::ptrdiff_t kMostWaitingPictures = 50;  // of one sender: a client announces as many as it likes
constexpr uint32_t kEverybody = 0;                   // as the receiver of a message
constexpr uint32_t kMe = 0;                          // as the one on a photo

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

bool IsMyVideoOn() {
  bool isOn = false, hasCamera = false;
  return GetMyVideoState(isOn, hasCamera) && isOn && hasCamera;
}

bool Send(const VexaPhotoMsg& message, uint32_t receiverId) {
  return Meeting() && Meeting()->TakeParticipantPhoto(ComposePhotoRequestJson(message), receiverId);
}

// The page was closed, or this is the next meeting, where somebody else has the participant's number.
bool IsAskerGone(const VexaPhotoRequest& photo) {
  if (photo.isForMyPage) return Core()->IsGone(photo.page);
  return photo.meetingSerial != Cache()->MeetingSerial();
}

// Its asker is gone, or is a participant who has left. This asks the meeting, so no list of ours may be walked meanwhile.
bool IsUnwanted(const VexaPhotoRequest& photo) {
  if (IsAskerGone(photo)) return true;
  uint32_t userId = 0;
  return !photo.isForMyPage && (!Meeting() || !Meeting()->ResolveUserId(photo.userId, userId));
}

// A prompt that is closed without an answer is not reported, so the question may be put again after a while.
bool IsOverlooked(const VexaPhotoRequest& photo) {
  return photo.state == kAsksUser && Kor::Time::MM_Now() >= photo.deadline;
}

bool IsBeingUploaded(const std::shared_ptr<VexaPhotoRequest>& photo) {
  return photo->state == kBeginsUpload || photo->state == kUploading;
}

bool HasUnnamedUpload(const std::shared_ptr<VexaPhotoRequest>& photo) {
  return IsBeingUploaded(photo) && photo->uploadId.IsEmpty();
}

// The next upload does not wait for one whose end may be lost.
bool HoldsUpTheNext(const VexaPhotoRequest& photo) {
  const bool isOverdue = photo.deadline - Kor::Time::MM_Now() <= kLongestUpload - kLongestHoldUp;
  return photo.state == kBeginsUpload || !isOverdue;
}

// The photo whose upload has ended. Null for any other file, and where the photo may be meant for somebody else.
std::shared_ptr<VexaPhotoRequest> FindUpload(const std::vector<std::shared_ptr<VexaPhotoRequest>>& photos,
                                             const Text& uploadId, bool isOfLatest) {
  std::vector<std::shared_ptr<VexaPhotoRequest>> uploads;
  std::ranges::copy_if(photos, std::back_inserter(uploads), IsBeingUploaded);
  if (uploadId.IsEmpty() && uploads.size() > 1 && isOfLatest)
    return *std::ranges::max_element(uploads, {}, &VexaPhotoRequest::deadline);
  if (uploadId.IsEmpty()) return uploads.size() == 1 ? uploads[0] : nullptr;
  auto found = std::ranges::find(uploads, uploadId, &VexaPhotoRequest::uploadId);
  if (found == uploads.end()) found = std::ranges::find_if(uploads, HasUnnamedUpload);
  return found == uploads.end() ? nullptr : *found;
}

bool HaveOneAsker(const VexaPhotoRequest& one, const VexaPhotoRequest& other) {
  if (one.isForMyPage || other.isForMyPage) return one.page == other.page;
  return one.userId == other.userId;
}

Text ParticipantUUIDOf(uint32_t userId) { return Meeting() ? Meeting()->GetParticipantUUIDOrMine(userId) : Text(); }

// Without a file there is no image: its user opted out, or had the video off. The file is read on the worker loop, because a
// large one takes time.
void SendOnPhotoEvent(const PageRef& page, const Text& participantUUID, bool optedOut, bool videoOff,
                      const TempFilePtr& file = {}, uint32_t width = 0, uint32_t height = 0) {
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  data["videoOff"] = videoOff;
  data["optedOut"] = optedOut;
  data["imageData"] = Json::nullValue;  // also for a file that cannot be read
  Core()->PostTask([=]() mutable {
    if (Text picture; file && VexaUtil::Base64EncodeByFile(file->path, picture)) {
      Json::Value& image = data["imageData"];
      image["data"] = ToJson(picture);
      image["height"] = height;
      image["width"] = width;
    }
    Core()->TriggerJsEventToPage(page, "onPhoto", VexaUtil::JsonToString(data));
  });
}

}  // namespace

void ParticipantPhotos::Close() {
  mIsClosed = true;
  EndPhotoTask();
  mPhotosOfMe.clear();
  mOfferedUploads.clear();
  mPendingPhotoDownloads.clear();
  mPhotoRequestIds.clear();
  mPhotoDownloadsInFlight.Close();
  if (mTakeMyPhotoPipeState) StopCamera();
}

// --- Who wants a photo of whom

int32_t ParticipantPhotos::TakeMyPhoto(const J2CAPIInfo& call) {
  const Photo photo = std::make_shared<VexaPhotoRequest>();
  photo->userId = Meeting() ? Meeting()->GetMyUserId() : 0;
  photo->isForMyPage = true;
  photo->page = call.Page();
  photo->appId = call.appId;
  photo->requestId = GetPhotoRequestId(call);
  return AskForConsent(photo, call.appDisplayName);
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
    if (Meeting()->IsMyself(userId))
      TakeMyPhoto(call);
    else
      Send(request, userId);
  }
  return true;
}

// A page has one for all its photos.
Text ParticipantPhotos::GetPhotoRequestId(const J2CAPIInfo& call) {
  std::erase_if(mPhotoRequestIds, [](const auto& entry) { return Core()->IsGone(entry.second); });
  for (const auto& [id, page] : mPhotoRequestIds)
    if (page == call.Page()) return id;
  const Text id = Kor::KorGUID().ToText();
  mPhotoRequestIds[id] = call.Page();
  return id;
}

// A participant's pages of one app share one question and its answer.
int32_t ParticipantPhotos::AskForConsent(const Photo& photo, const Text& appName) {
  if (!mSink()) return JsError::Failed;  // nobody can be asked
  std::vector<Photo> open;               // what the same page or participant has asked
  for (const Photo& other : std::vector(mPhotosOfMe)) {
    if (other->state != kAsksUser) continue;
    const bool isTheirs = HaveOneAsker(*other, *photo);
    if (IsUnwanted(*other) || (isTheirs && IsOverlooked(*other) && other->requestId == photo->requestId))
      std::erase(mPhotosOfMe, other);
    else if (isTheirs && !IsOverlooked(*other))
      open.push_back(other);
  }
  if (std::ssize(open) >= kMostQuestions) {
    Log(kLogFailure, "AskForConsent") << ", too many questions are open, appId:" << photo->appId;
    return JsError::TooManyWaitingCalls;
  }
  mPhotosOfMe.push_back(photo);
  const auto asked = std::ranges::find(open, photo->appId, &VexaPhotoRequest::appId);
  const bool isAsked = !photo->isForMyPage && asked != open.end();
  photo->deadline = isAsked ? (*asked)->deadline : Kor::Time::MM_Now() + kPromptLife;
  if (!isAsked) mSink().Call(&IVexaServiceUISink::RequestPhotoConsent, photo->userId, photo->appId, appName);
  return JsError::Ok;
}

// One answer is for one photo of my page's, the oldest that still asks, and for all of a participant's. It names the id of
// the question, which in another room by now is no longer mine.
void ParticipantPhotos::OnConsent(uint32_t userId, const Text& appId, bool allowed) {
  for (const Photo& photo : mPhotosOfMe) {
    if (photo->state != kAsksUser || photo->userId != userId || photo->appId != appId) continue;
    if (IsAskerGone(*photo)) continue;
    photo->state = allowed ? kAllowed : kRefused;
    if (photo->isForMyPage) break;
  }
  StartPhotoTask();
}

void ParticipantPhotos::OnMessage(uint32_t senderId, const Text& json) {
  if (!Meeting() || Meeting()->IsInWaitingRoom()) return;
  const VexaPhotoMsg message = ParseVexaPhotoMsg(json);
  if (message.type == VexaPhotoMsg::kRequest) return OnRequest(senderId, message);
  const auto asked = mPhotoRequestIds.find(message.appUid);
  if (asked == mPhotoRequestIds.end()) return;  // nothing is fetched that no page asked for
  const PageRef page = asked->second;
  const Text sender = ParticipantUUIDOf(senderId);  // now: we may part before the picture is there
  if (message.type == VexaPhotoMsg::kNoImage) return SendOnPhotoEvent(page, sender, !message.allow, message.videoOff);
  if (message.type != VexaPhotoMsg::kImage) return;
  if (message.videoOff) return SendOnPhotoEvent(page, sender, false, true);
  const auto isSenders = [=](const Picture& picture) { return picture.source.senderId == senderId; };
  if (std::ranges::count_if(mPendingPhotoDownloads, isSenders) >= kMostWaitingPictures) {
    Log(kLogFailure, "HandleVexaPhotoCmd") << ", too many photos of one sender wait, sender:" << kMasked;
    return;
  }
  mPendingPhotoDownloads.push_back(
      {{senderId, message.url, message.alg, message.generateKey}, sender, page, message.width, message.height});
  StartPhotoTask();
}

// Only who runs the meeting may ask, and for each page one photo at a time.
void ParticipantPhotos::OnRequest(uint32_t senderId, const VexaPhotoMsg& request) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || (meeting->IsWebinar() && meeting->IsWebinarAttendee())) return;
  if (!meeting->IsUserHost(senderId) && !meeting->IsUserCoHost(senderId) && !meeting->HasUserCoHostPrivilege(senderId))
    return;
  const bool isUnderWay = std::ranges::any_of(mPhotosOfMe, [&](const Photo& photo) {
    return photo->state != kDone && !IsOverlooked(*photo) && !photo->isForMyPage && photo->userId == senderId &&
           photo->appId == request.appId && photo->requestId == request.appUid && !IsAskerGone(*photo);
  });
  if (isUnderWay) return;
  const Photo photo = std::make_shared<VexaPhotoRequest>();
  photo->userId = senderId;
  photo->appId = request.appId;
  photo->requestId = request.appUid;
  AskForConsent(photo, NameForPrompt(request.appId, request.displayName));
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
  for (const Photo& photo : std::vector(mPhotosOfMe)) Advance(photo);
  std::erase_if(mPhotosOfMe, [](const Photo& photo) { return photo->state == kDone; });
  DownloadPictures();
  EndPhotoTask();
}

void ParticipantPhotos::EndPhotoTask() {
  const bool hasWork =
      !mIsClosed && (!mPendingPhotoDownloads.empty() ||
                     std::ranges::any_of(mPhotosOfMe, [](const Photo& photo) { return photo->state != kAsksUser; }));
  if (hasWork || !mPhotoTask) return;
  std::exchange(mPhotoTask, nullptr)->Stop(0);
  Log(kLogInfo, "EndPhotoTask");
}

// --- Photos of me

// One step. A photo waits for the camera and for its upload, which serve one at a time, and for no other's question.
void ParticipantPhotos::Advance(const Photo& photo) {
  if (mIsClosed) return;
  switch (photo->state) {
    case kAllowed:
      if (mTakeMyPhotoPipeState) return;
      if (IsUnwanted(*photo))
        photo->state = kDone;
      else if (IsMyVideoOn())
        StartCamera(photo);
      else
        HandOver(*photo);
      return;
    case kWaitsForFrame: {
      const bool isUnwanted = IsUnwanted(*photo);
      const bool isDark = !IsMyVideoOn() || Kor::Time::MM_Now() >= photo->deadline;
      if ((!isUnwanted && !isDark) || photo->state != kWaitsForFrame || mIsClosed) return;
      photo->state = kBadFrame;  // a frame that comes after all passes by
      photo->videoOff = true;
      StopCamera();
      if (isUnwanted)
        photo->state = kDone;
      else
        HandOver(*photo);
      return;
    }
    case kSaved:
    case kBadFrame:
      if (!StopCamera() || !photo->file) photo->videoOff = true;
      photo->state = kReady;
      HandOver(*photo);
      return;
    case kRefused:
    case kReady:
      return HandOver(*photo);
    case kUploading:
      if (Kor::Time::MM_Now() >= photo->deadline) photo->state = kDone;
      return;
    case kAsksUser:
    case kSaving:
    case kBeginsUpload:
    case kDone:
      return;
  }
}

void ParticipantPhotos::StartCamera(const Photo& photo) {
  if (mIsClosed) return;
  // First, because the frame may be quicker than the return.
  mTakeMyPhotoPipeState = photo;
  photo->state = kWaitsForFrame;
  photo->deadline = Kor::Time::MM_Now() + kLongestWaitForFrame;
  if (VexaPipeMgr::StartTakeMyPhoto([this] { return !mIsClosed; })) return;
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
  const TempFilePtr file = NewTempPhoto();
  if (!file || !frame || !Yuv420ToBitmap(*frame, bitmap) || !mSink()) {
    photo->state = kBadFrame;
    return false;
  }
  Text path = file->path;
  mSink().Call(&IVexaServiceUISink::SavePhotoBitmap, bitmap, path);
  photo->file = path == file->path ? file : std::make_shared<TempFile>(path);  // the client may prefer another place
  photo->width = bitmap.width;
  photo->height = bitmap.height;
  photo->state = kSaved;
  return true;
}

// To the page that asked, or to the participant's client whose page did: the image, or why there is none.
void ParticipantPhotos::HandOver(VexaPhotoRequest& photo) {
  const bool isAllowed = photo.state != kRefused;
  if (!IsMyVideoOn()) photo.videoOff = true;  // also for an image that is there: it stays with me then
  if (mIsClosed) return;
  if (photo.videoOff) photo.file = nullptr;
  if (IsAskerGone(photo)) {
    photo.state = kDone;
    return;
  }
  if (!photo.isForMyPage && photo.file) return Upload(photo);
  photo.state = kDone;
  if (photo.isForMyPage)
    return SendOnPhotoEvent(photo.page, ParticipantUUIDOf(kMe), !isAllowed, photo.videoOff, photo.file, photo.width,
                            photo.height);
  Send({.type = VexaPhotoMsg::kNoImage, .appUid = photo.requestId, .allow = isAllowed, .videoOff = photo.videoOff},
       photo.userId);
}

void ParticipantPhotos::Upload(VexaPhotoRequest& photo) {
  // Where an end has no name, it can be told from another's only if there is no other.
  const auto canBeMistaken = mClientNamesUploads ? HasUnnamedUpload : IsBeingUploaded;
  const auto hasToGoFirst = [=](const Photo& other) { return canBeMistaken(other) && HoldsUpTheNext(*other); };
  if (std::ranges::any_of(mPhotosOfMe, hasToGoFirst)) return;
  photo.state = kBeginsUpload;
  photo.deadline = Kor::Time::MM_Now() + kLongestUpload;
  Text uploadId;
  const bool isStarted =
      Meeting() && Meeting()->UploadMeetingFile(photo.file->path, photo.userId, kChatParticipants, uploadId);
  photo.uploadId = uploadId;
  if (photo.state == kBeginsUpload) photo.state = isStarted ? kUploading : kDone;
  for (const UploadEnd& end : std::exchange(mEarlyEnds, {})) {
    const bool isItsEnd = uploadId.IsEmpty() || uploadId == end.uploadId;
    if (photo.state != kUploading || !isItsEnd) continue;
    const Text message = FinishUpload(photo, end);  // which the host has not been given
    if (!message.IsEmpty()) Meeting()->TakeParticipantPhoto(message, photo.userId);
  }
}

// What its receiver is told. Empty when the photo could not be uploaded, or the receiver is gone.
Text ParticipantPhotos::FinishUpload(VexaPhotoRequest& photo, const UploadEnd& end) {
  photo.state = kDone;
  if (!end.success || IsAskerGone(photo)) return {};
  return ComposePhotoRequestJson({.type = VexaPhotoMsg::kImage,
                                  .appId = photo.appId,
                                  .appUid = photo.requestId,
                                  .allow = true,
                                  .url = end.url,
                                  .alg = end.alg,
                                  .generateKey = end.generateKey,
                                  .width = photo.width,
                                  .height = photo.height});
}

void ParticipantPhotos::OnUploadOffered(const Text& uploadId, const Text& url) {
  if (std::ranges::none_of(mPhotosOfMe, IsBeingUploaded)) mOfferedUploads.clear();
  mOfferedUploads[url] = uploadId;
  const auto isItsUpload = [&](const Photo& photo) { return !uploadId.IsEmpty() && photo->uploadId == uploadId; };
  mClientNamesUploads = mClientNamesUploads || std::ranges::any_of(mPhotosOfMe, isItsUpload);
}

bool ParticipantPhotos::OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json,
                                   uint32_t& receiverId) {
  const auto offered = mOfferedUploads.extract(success ? url : Text());
  const UploadEnd end{offered ? offered.mapped() : Text(), success, url, alg, generateKey};
  // Where no end has a name, a picture is taken for the latest one's: the others are lost or late, and show me too.
  const Photo photo = FindUpload(mPhotosOfMe, end.uploadId, success && !mClientNamesUploads);
  if (!photo) return false;
  if (photo->state == kBeginsUpload && !end.uploadId.IsEmpty()) {
    mEarlyEnds.push_back(end);
    return false;
  }
  const Text message = FinishUpload(*photo, end);
  if (message.IsEmpty()) return false;
  json = message;
  receiverId = photo->userId;
  return true;
}

// --- Photos of others

void ParticipantPhotos::DownloadPictures() {
  const auto isDue = [this](const Picture& picture) {
    return Core()->IsGone(picture.page) || mPhotoDownloadsInFlight.HasPlaceFor(picture.source.senderId);
  };
  for (auto next = std::ranges::find_if(mPendingPhotoDownloads, isDue); next != mPendingPhotoDownloads.end();
       next = std::ranges::find_if(mPendingPhotoDownloads, isDue)) {
    const Picture picture = *next;
    mPendingPhotoDownloads.erase(next);
    if (Core()->IsGone(picture.page)) continue;
    const TempFilePtr file = NewTempPhoto();
    mPhotoDownloadsInFlight.Start(picture.source, file, [picture, file](bool isThere) {
      if (isThere)
        SendOnPhotoEvent(picture.page, picture.participantUUID, false, false, file, picture.width, picture.height);
    });
  }
}

}  // namespace quol_apps
