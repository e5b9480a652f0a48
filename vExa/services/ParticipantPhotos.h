// Photos of participants, for apps: of me, and of others, whose clients take them. Nobody is photographed unasked.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "vExa/core/HostRequests.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

class IVexaServiceUISink;

class ParticipantPhotos {
 public:
  explicit ParticipantPhotos(std::function<HostPtr<IVexaServiceUISink>()> sink) : sink_(std::move(sink)) {}
  ~ParticipantPhotos();
  ParticipantPhotos(const ParticipantPhotos&) = delete;

  // For a page, which hears of each photo with "onPhoto".
  void TakeMine(const J2CAPIInfo& call);
  // Nobody named: everybody, and me. False when nobody could be asked.
  bool TakeOthers(const J2CAPIInfo& call, const std::vector<uint32_t>& userIds);

  void OnConsent(uint32_t userId, const Text& appId, bool allowed);
  void OnMessage(uint32_t senderId, const Text& json);  // from another participant's client
  bool OnFrame(const VexaCameraFrame* frame);
  // The photo has been uploaded: what the host sends to its receiver. False when there is nothing to send.
  bool OnUploaded(bool success, const Text& url, uint32_t alg, uint32_t generateKey, Text& json, uint32_t& receiverId);
  void ForgetPage(const Text& appId, const Text& webviewId);
  bool OnDownloaded(const Text& downloadId, bool success) { return downloads_.Finish(downloadId, success); }

 private:
  enum State { kAsksUser, kAllowed, kRefused, kShoots, kSaves, kShot, kUploads, kSpoilt };
  struct Photo {
    uint32_t userId = 0;  // who wants it; for an answer, who is on it
    Text appId;
    Text requestId;  // of the page's client
    Text path;
    Text url;
    uint32_t alg = 0;
    uint32_t generateKey = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    bool videoOff = false;
    State state = kAsksUser;
  };
  using Queue = std::deque<Photo>;

  Text RequestIdOf(const J2CAPIInfo& call);
  void AskForConsent(Queue& queue, const Photo& photo, const Text& appName);
  void Wake();
  void Run();
  void Advance(Queue& queue);
  void Shoot(Queue& queue);
  bool CloseCamera();
  // To the page that asked, or to the participant's client whose page did.
  void TellWithoutPhoto(const Photo& photo, bool isMine, bool allowed);
  void TellPage(const Photo& photo, uint32_t userId, bool optedOut);
  void Download(Photo photo);
  static void Drop(Queue& queue);  // the first one, with its file

  std::function<HostPtr<IVexaServiceUISink>()> sink_;
  std::map<Text, VexaAppInstanceInfo> pages_;  // by request id
  Queue mine_, others_;                        // only the first of each is worked on
  Queue* camera_ = nullptr;                    // whose first photo it takes
  Queue answers_;                              // uploaded by others, not yet downloaded
  HostRequests<Text, bool> downloads_;
  const std::shared_ptr<bool> alive_ = std::make_shared<bool>();
  std::weak_ptr<bool> task_;  // that is on its way; a sign-off may drop it
};

}  // namespace quol_apps
