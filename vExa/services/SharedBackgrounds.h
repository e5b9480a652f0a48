// Pictures that participants give each other as backgrounds, and those that the client itself wants. All end with the
// meeting.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "vExa/core/HostRequests.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/services/MeetingDownloads.h"

namespace quol_apps {

class Answered;
class ApiCall;
class IVexaServiceUISink;
class VexaServiceHelperConf;

// A file of mine for others, which the meeting was to take.
struct UploadedFile {
  Text url;  // empty when it failed
  uint32_t alg = 0;
  uint32_t generateKey = 0;
};

class SharedBackgrounds {
 public:
  explicit SharedBackgrounds(VexaServiceHelperConf& services) : mServices(services) {}
  SharedBackgrounds(const SharedBackgrounds&) = delete;

  // The meeting is over: the calls that wait hear so, and the pictures go.
  void Close();

  // One of mine goes to everybody, or to some.
  bool Share(const Text& path, const Text& appId, uint32_t target, std::vector<uint32_t> receivers);
  bool IsShared(const Text& appId) const { return mVBSharingApps.contains(appId); }
  bool OnUploaded(const Text& uploadId, bool success, const UploadedFile& uploaded);  // false for what was none
  void ForgetUploads() { mPendingVBShares.Forget(); }                                 // their receivers are gone

  // A participant offers a picture to an app. The latest one counts.
  void OnOffer(const Text& appId, const SharedVBOffer& offer, const Text& senderName);
  Answered GiveToPage(ApiCall& call);     // the body of "getSharedBackground"
  bool GiveToClient(const Text& appId);   // which hears of it with OnSharedBackgroundDownloaded
  std::map<Text, Text> GetPaths() const;  // by app id; empty for a picture that is not there yet

  // The client wants a picture, under a key of its own, and hears of it with OnVirtualBackgroundDownloaded.
  bool Fetch(const Text& key, const SharedVBOffer& source);
  Text GetFetchedPath(const Text& key) const;

  bool OnDownloaded(const Text& downloadId, bool success) { return mSharedVBDownloads.Finish(downloadId, success); }

 private:
  enum class DownloadVBPurpose { kOffer, kClient, kCall };  // an offer tells the page and the client by itself
  struct Waiter {
    DownloadVBPurpose purpose;
    Text requestId;  // of a call
  };
  struct Download {
    SharedVBOffer source;
    Text senderName;
    TempFilePtr file = NewTempPicture();  // null without a data folder
    enum { kUnderWay, kArrived, kFailed } state = kUnderWay;
    std::vector<Waiter> waiters;

    Text Path() const { return file ? file->path : Text(); }
    bool IsThere() const;
  };
  struct Offer {
    SharedVBOffer source;
    Text senderName;                     // as it was then: the sender may leave before a page asks for the picture
    uint64_t arrival = 0;                // a later offer has a higher number
    bool isDue = true;                   // it waits for its turn to be downloaded
    std::shared_ptr<Download> download;  // null before the first
  };

  HostPtr<IVexaServiceUISink> Sink() const;
  void DropOneOffer();
  void DownloadDueOffers();
  bool DownloadSharedVBInternal(const Text& appId, const Waiter& waiter);
  void Finish(const Text& appId, Download& download, bool isThere);
  void Tell(DownloadVBPurpose purpose, const Text& appId, const Download& download, bool isLatest);

  VexaServiceHelperConf& mServices;
  std::set<Text> mVBSharingApps;
  HostRequests<Text, UploadedFile> mPendingVBShares{kAnswerIsLostAfterMs, {}};  // until they are uploaded
  std::map<Text, Offer> mSharedVBOffers;                                        // by app id
  std::map<Text, std::shared_ptr<Download>> mDownloadedVBFiles;                 // by the client's keys
  uint64_t mArrivals = 0;
  MeetingDownloads mSharedVBDownloads;
};

}  // namespace quol_apps
