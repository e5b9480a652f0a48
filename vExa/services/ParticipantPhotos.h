// Photos of participants, for apps: of me, and of others, whose clients take them. Nobody is photographed unasked.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "vExa/core/HostRequests.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/CallRecords.h"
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

  // For a page, which hears of each photo with "onPhoto".
  void TakeMyPhoto(const J2CAPIInfo& call);
  // Nobody named: everybody, and me. False when the others could not be asked.
  bool TakeParticipantPhotos(const J2CAPIInfo& call, const Text& appName, const std::vector<uint32_t>& userIds);
  void ForgetPage(const Text& appId, const Text& webviewId);

  void OnConsent(uint32_t userId, const Text& appId, bool allowed);
  void OnMessage(uint32_t senderId, const Text& json);  // from another participant's client
  bool OnFrame(const VexaCameraFrame* frame);
  // The photo has been uploaded: what the host sends to its receiver. False when there is nothing to send.
  bool OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json, uint32_t& receiverId);
  bool OnDownloaded(const Text& downloadId, bool success) { return mPhotoDownloadsInFlight.Finish(downloadId, success); }

 private:
  // Shared, so that whoever works on a photo still has it after a call to the host.
  using Photo = std::shared_ptr<VexaPhotoRequest>;
  using Queue = std::deque<Photo>;

  Text GetPhotoRequestId(const J2CAPIInfo& call);
  bool FindPhotoRequestOwner(const Text& requestId, VexaAppInstanceInfo& page) const;
  void AskForConsent(const Photo& photo, const Text& appName);
  void OnRequest(uint32_t senderId, const VexaPhotoMsg& request);

  // The worker: it runs while photos wait, and takes the first of each queue one step on.
  void StartPhotoTask();
  void RunPhotoTask();
  void EndPhotoTask();
  void Advance(Queue& queue);
  void StartCamera(const Photo& photo);
  bool StopCamera();
  void HandOver(VexaPhotoRequest& photo);
  void Download(const Photo& photo);

  // The image is on it unless its user opted out or had the video off. User 0 is me.
  void SendOnPhotoEvent(const VexaPhotoRequest& photo, uint32_t userId, bool optedOut);

  std::function<HostPtr<IVexaServiceUISink>()> mSink;
  std::map<Text, VexaAppInstanceInfo> mPhotoRequestIds;  // by request id
  Queue mMyPhotoQueue, mParticipantPhotoQueue;           // photos of me
  Photo mTakeMyPhotoPipeState;                           // the camera's pipe serves one at a time
  Queue mPendingPhotoDownloads;                          // photos of others, uploaded by their clients
  HostRequests<Text, bool> mPhotoDownloadsInFlight;
  std::shared_ptr<QuolTask> mPhotoTask;
  bool mIsClosed = false;
};

}  // namespace quol_apps
