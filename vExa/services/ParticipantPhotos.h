// Photos of participants, for apps: of me, and of others, whose clients take them. Nobody is photographed unasked.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "vExa/core/LivePages.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/services/MeetingDownloads.h"
#include "vExa/services/ServiceRecords.h"

class QuolTask;

namespace quol_apps {

class IVexaServiceUISink;
struct VexaPhotoMsg;
struct VexaPhotoRequest;

class ParticipantPhotos {
 public:
  explicit ParticipantPhotos(std::function<HostPtr<IVexaServiceUISink>()> sink) : mSink(std::move(sink)) {}
  ParticipantPhotos(const ParticipantPhotos&) = delete;

  // The meeting is over: the camera is let go, and all photos with their files. Nothing runs afterwards.
  void Close();

  // For a page, which hears of each photo with "onPhoto". Answers a code: the user cannot be asked, or has too many
  // questions of that page open.
  int32_t TakeMyPhoto(const J2CAPIInfo& call);
  // Nobody named: everybody, and me. False when the others could not be asked.
  bool TakeParticipantPhotos(const J2CAPIInfo& call, const Text& appName, const std::vector<uint32_t>& userIds);

  void OnConsent(uint32_t userId, const Text& appId, bool allowed);
  void OnMessage(uint32_t senderId, const Text& json);  // from another participant's client
  bool OnFrame(const VexaCameraFrame* frame);
  // An upload has ended that may be a photo's. If it is, OnUploaded comes, which names the URL alone.
  void OnUploadOffered(const Text& uploadId, const Text& url);
  // The photo has been uploaded: what the host sends to its receiver. False when there is nothing to send.
  bool OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json, uint32_t& receiverId);
  bool OnDownloaded(const Text& downloadId, bool success) { return mPhotoDownloadsInFlight.Finish(downloadId, success); }

 private:
  // A photo of me. Shared, so that whoever works on it still has it after a call to the host.
  using Photo = std::shared_ptr<VexaPhotoRequest>;
  // Of a photo, or of any other file: the meeting names all.
  struct UploadEnd {
    Text uploadId;  // empty when it was not named
    bool success = false;
    Text url;
    uint32_t alg = 0;
    uint32_t generateKey = 0;
  };
  // One of somebody else, which their client has uploaded.
  struct Picture {
    SharedVBOffer source;
    Text participantUUID;
    PageRef page;  // that asked
    uint32_t width = 0;
    uint32_t height = 0;
  };

  Text GetPhotoRequestId(const J2CAPIInfo& call);
  int32_t AskForConsent(const Photo& photo, const Text& appName);
  void OnRequest(uint32_t senderId, const VexaPhotoMsg& request);

  // The worker: it runs while there is something to do but to wait for the user.
  void StartPhotoTask();
  void RunPhotoTask();
  void EndPhotoTask();
  void Advance(const Photo& photo);
  void StartCamera(const Photo& photo);
  bool StopCamera();
  void HandOver(VexaPhotoRequest& photo);
  void Upload(VexaPhotoRequest& photo);
  static Text FinishUpload(VexaPhotoRequest& photo, const UploadEnd& end);
  void DownloadPictures();

  std::function<HostPtr<IVexaServiceUISink>()> mSink;
  std::map<Text, PageRef> mPhotoRequestIds;     // whose photos they are
  std::vector<Photo> mPhotosOfMe;               // in the order in which they were asked for
  Photo mTakeMyPhotoPipeState;                  // the camera's pipe serves one at a time
  std::map<Text, Text> mOfferedUploads;         // ids, by the URL; empty for those that have failed
  bool mClientNamesUploads = false;             // it has offered a photo's; others report to OnUploaded alone
  std::vector<UploadEnd> mEarlyEnds;            // one may be the photo's, whose upload has no id yet
  std::vector<Picture> mPendingPhotoDownloads;  // they wait for a place among those in flight
  MeetingDownloads mPhotoDownloadsInFlight;
  std::shared_ptr<QuolTask> mPhotoTask;
  bool mIsClosed = false;
};

}  // namespace quol_apps
