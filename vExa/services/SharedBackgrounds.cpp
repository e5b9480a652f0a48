#include "vExa/services/SharedBackgrounds.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "platform/FileName.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// An offer's app and link are whatever its sender says.
constexpr size_t kMostOffers = 50;

bool IsSame(const SharedVBOffer& a, const SharedVBOffer& b) {
  const auto all = [](const SharedVBOffer& offer) {
    return std::tie(offer.senderId, offer.downloadUrl, offer.alg, offer.generateKey);
  };
  return all(a) == all(b);
}

// Empty when the picture cannot be read, or is larger than what a page can be given.
Text ComposeSharedBackgroundJson(const Text& path, const Text& senderName) {
  Text picture;
  if (!VexaUtil::Base64EncodeByFile(path, picture)) return {};
  Json::Value json;
  json["imageData"] = ToJson(picture);
  json["senderName"] = ToJson(senderName);
  return VexaUtil::JsonToString(json);
}

// On the worker loop, because a large picture takes time, and in a task for each call, so that only one answer is on its
// way.
void AnswerCalls(const std::vector<Text>& requestIds, const TempFilePtr& picture, const Text& senderName) {
  VexaInterfaceImpl* core = Core();
  core->PostTask([=] {
    const auto answer = std::make_shared<const Text>(ComposeSharedBackgroundJson(picture->path, senderName));
    for (const Text& requestId : requestIds)
      core->PostTask([=] { DeliverJsSdkCallResult(requestId, answer->IsEmpty() ? JsError::Failed : JsError::Ok, *answer); });
  });
}

}  // namespace

bool SharedBackgrounds::Download::IsThere() const { return state == kArrived && Kor::CFileName(Path()).IsExists(); }

HostPtr<IVexaServiceUISink> SharedBackgrounds::Sink() const { return mServices.GetVexaUISink(); }

void SharedBackgrounds::Close() {
  mSharedVBOffers.clear();
  mDownloadedVBFiles.clear();
  mSharedVBDownloads.Close();
}

// --- Offers

bool SharedBackgrounds::Share(const Text& path, const Text& appId, uint32_t target, std::vector<uint32_t> receivers) {
  enum Target : uint32_t { kEverybody = 0, kSome = 3 };
  if (target == kEverybody) receivers = {VexaServiceHelperConf::kToEverybody};
  if ((target != kEverybody && target != kSome) || receivers.empty() || appId.IsEmpty()) return false;
  if (!Meeting() || (!path.IsEmpty() && !Kor::CFileName(path).IsExists())) return false;
  mVBSharingApps.insert(appId);
  if (path.IsEmpty()) return true;  // nothing to upload
  const auto offerToReceivers = [this, appId, receivers](const UploadedFile& uploaded) {
    if (uploaded.url.IsEmpty()) return;
    Json::Value offer;
    offer["downloadUrl"] = ToJson(uploaded.url);
    offer["alg"] = uploaded.alg;
    offer["generateKey"] = uploaded.generateKey;
    const Text payload = VexaUtil::JsonToString(offer);
    for (const uint32_t receiver : receivers)
      mServices.SendVexaCmdMessage(receiver, appId, VexaServiceHelperConf::kSharedBackground, payload);
  };
  return mPendingVBShares.Start(
      [&](Text& uploadId) { return VexaServiceHelperConf::SendFileToMeetingChat(path, target, uploadId); },
      offerToReceivers);
}

// A share outlasts a failure: the same upload may still succeed.
bool SharedBackgrounds::OnUploaded(const Text& uploadId, bool success, const UploadedFile& uploaded) {
  return success ? mPendingVBShares.Finish(uploadId, uploaded) : mPendingVBShares.IsWaiting(uploadId);
}

void SharedBackgrounds::OnOffer(const Text& appId, const SharedVBOffer& offer, const Text& senderName) {
  mSharedVBOffers[appId] = {.source = offer, .senderName = senderName, .arrival = ++mArrivals};
  if (mSharedVBOffers.size() > kMostOffers) DropOneOffer();
  DownloadDueOffers();
}

// Who has offered most makes room, with the oldest of theirs.
void SharedBackgrounds::DropOneOffer() {
  std::map<uint32_t, size_t> offersOf;
  for (const auto& [appId, offer] : mSharedVBOffers) ++offersOf[offer.source.senderId];
  const auto dropped = std::ranges::max_element(mSharedVBOffers, {}, [&](const auto& entry) {
    return std::pair(offersOf[entry.second.source.senderId], mArrivals - entry.second.arrival);
  });
  Log(kLogFailure, "DropOneOffer") << ", too many offers, appId:" << dropped->first << ", sender:" << kMasked;
  mSharedVBOffers.erase(dropped);
}

// In the order in which they came. What a page or the client asks for does not wait here.
void SharedBackgrounds::DownloadDueOffers() {
  for (;;) {
    auto next = mSharedVBOffers.end();
    for (auto offer = mSharedVBOffers.begin(); offer != mSharedVBOffers.end(); ++offer)
      if (offer->second.isDue && mSharedVBDownloads.HasPlaceFor(offer->second.source.senderId) &&
          (next == mSharedVBOffers.end() || offer->second.arrival < next->second.arrival))
        next = offer;
    if (next == mSharedVBOffers.end()) return;
    next->second.isDue = false;
    const Text appId = next->first;
    if (const auto download = next->second.download; download && download->IsThere())
      Tell(DownloadVBPurpose::kOffer, appId, *download, true);  // somebody could not wait for its turn
    else
      DownloadSharedVBInternal(appId, {DownloadVBPurpose::kOffer, {}});
  }
}

Answered SharedBackgrounds::GiveToPage(ApiCall& call) {
  const auto offer = mSharedVBOffers.find(call.appId);
  if (offer == mSharedVBOffers.end()) return call.Fail(JsError::NoSharedBackground);
  if (const auto download = offer->second.download; download && download->IsThere()) {
    const Text answer = ComposeSharedBackgroundJson(download->Path(), download->senderName);
    return answer.IsEmpty() ? call.Fail(JsError::Failed) : call.Ok(answer);
  }
  const bool isStarted = DownloadSharedVBInternal(call.appId, {DownloadVBPurpose::kCall, call.requestId});
  return isStarted ? call.Later() : call.Fail(JsError::SharedBackgroundDownloadFailed);
}

bool SharedBackgrounds::GiveToClient(const Text& appId) {
  const auto offer = mSharedVBOffers.find(appId);
  if (offer == mSharedVBOffers.end()) return false;
  const auto download = offer->second.download;
  if (!download || !download->IsThere()) return DownloadSharedVBInternal(appId, {DownloadVBPurpose::kClient, {}});
  Sink().Call(&IVexaServiceUISink::OnSharedBackgroundDownloaded, download->source.senderId, appId, download->Path());
  return true;
}

std::map<Text, Text> SharedBackgrounds::GetPaths() const {
  std::map<Text, Text> paths;
  for (const auto& [appId, offer] : mSharedVBOffers)
    paths[appId] = offer.download && offer.download->IsThere() ? offer.download->Path() : Text();
  return paths;
}

// One download serves everybody who waits for the same offer.
bool SharedBackgrounds::DownloadSharedVBInternal(const Text& appId, const Waiter& waiter) {
  Offer& offer = mSharedVBOffers.at(appId);
  if (offer.download && offer.download->state == Download::kUnderWay) {
    offer.download->waiters.push_back(waiter);
    return true;
  }
  const auto download = offer.download = std::make_shared<Download>(offer.source, offer.senderName);
  download->waiters = {waiter};
  const auto finish = [this, app = appId, download](bool isThere) {
    Finish(app, *download, isThere);
    DownloadDueOffers();
  };
  if (mSharedVBDownloads.Start(download->source, download->file, finish)) return true;
  // The first hears of the refusal from our answer. Others may have joined while the meeting was asked.
  download->waiters.erase(download->waiters.begin());
  Finish(appId, *download, false);
  return false;
}

// When a newer offer has come meanwhile, the picture still answers the pages that waited for it, and is there for nobody
// else.
void SharedBackgrounds::Finish(const Text& appId, Download& download, bool isThere) {
  download.state = isThere ? Download::kArrived : Download::kFailed;
  const std::vector<Waiter> waiters = std::exchange(download.waiters, {});
  std::vector<Text> calls;
  for (const Waiter& waiter : waiters) {
    if (waiter.purpose != DownloadVBPurpose::kCall) continue;
    if (isThere)
      calls.push_back(waiter.requestId);
    else
      DeliverJsSdkCallResult(waiter.requestId, JsError::SharedBackgroundDownloadFailed);
  }
  if (!calls.empty()) AnswerCalls(calls, download.file, download.senderName);
  const auto offer = mSharedVBOffers.find(appId);
  const bool isLatest = offer != mSharedVBOffers.end() && offer->second.download.get() == &download;
  for (const Waiter& waiter : waiters)
    if (waiter.purpose == DownloadVBPurpose::kClient || (waiter.purpose == DownloadVBPurpose::kOffer && isLatest))
      Tell(waiter.purpose, appId, download, isLatest);
}

void SharedBackgrounds::Tell(DownloadVBPurpose purpose, const Text& appId, const Download& download, bool isLatest) {
  const uint32_t senderId = download.source.senderId;
  const bool hasArrived = download.state == Download::kArrived;
  const Text path = hasArrived && !isLatest ? Text() : download.Path();  // an older one's file goes with those who read it
  if (purpose == DownloadVBPurpose::kClient)
    Sink().Call(&IVexaServiceUISink::OnSharedBackgroundDownloaded, senderId, appId, path);
  // The event has no data: the page asks for the picture.
  if (hasArrived && isLatest) TriggerJsEventToListener(Sink().Get(), appId, "onSharedBackground", "{}");
  if (purpose == DownloadVBPurpose::kOffer)
    Sink().Call(&IVexaServiceUISink::OnSharedBackgroundReceived, senderId, appId, path);
}

// --- What the client wants

// Another picture under the same key takes the place of the one before.
bool SharedBackgrounds::Fetch(const Text& key, const SharedVBOffer& source) {
  if (key.IsEmpty()) return false;
  const auto tell = [this, key](const Download& download) {
    Sink().Call(&IVexaServiceUISink::OnVirtualBackgroundDownloaded, key, download.Path());
  };
  if (const auto known = mDownloadedVBFiles[key]; known && IsSame(known->source, source)) {
    if (known->state == Download::kUnderWay) return true;
    if (known->IsThere()) {
      tell(*known);
      return true;
    }
  }
  const auto download = mDownloadedVBFiles[key] = std::make_shared<Download>(source);
  const auto finish = [this, key, download, tell](bool isThere) {
    download->state = isThere ? Download::kArrived : Download::kFailed;
    if (const auto wanted = mDownloadedVBFiles.find(key); wanted != mDownloadedVBFiles.end() && wanted->second == download)
      tell(*download);
    DownloadDueOffers();
  };
  if (mSharedVBDownloads.Start(source, download->file, finish)) return true;
  download->state = Download::kFailed;
  return false;
}

Text SharedBackgrounds::GetFetchedPath(const Text& key) const {
  const auto wanted = mDownloadedVBFiles.find(key);
  return wanted != mDownloadedVBFiles.end() && wanted->second->IsThere() ? wanted->second->Path() : Text();
}

}  // namespace quol_apps
