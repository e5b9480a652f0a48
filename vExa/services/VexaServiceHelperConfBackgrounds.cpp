// Pictures behind me and in front of me, and backgrounds that participants give each other.
#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/FileName.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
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
constexpr size_t kMostOfferDownloads = 20;

IConfAppDelegate* Meeting() { return VexaInterfaceImpl::GetConfAppDelegate(); }

bool IsOnDisk(const Text& path) { return !path.IsEmpty() && Kor::CFileName(path).IsExists(); }

Text NewPicturePath() { return VexaUtil::GetTempBmpPath(Kor::KorGUID().ToText()); }

}  // namespace

// --- The foreground

uint32_t VexaServiceHelperConf::GetPersistentVirtualForeground() {
  ModuleLock::Hold hold;
  int32_t value = 0;
  const HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  context.Call(&Kor::AppContext::ReadInt, "persistent_virtual_foreground", "QuolSDKChat", value);
  return static_cast<uint32_t>(value);
}

int32_t VexaServiceHelperConf::RemoveVirtualForeground() {
  ModuleLock::Hold hold;
  const int32_t code = !Meeting()                             ? JsError::Failed
                       : Meeting()->RemoveVirtualForeground() ? JsError::Ok
                                                              : JsError::ImageNotChanged;
  if (code) Log(kLogFailure, "RemoveVirtualForeground") << ", errType = " << code;
  return code;
}

// --- A background goes to other participants

bool VexaServiceHelperConf::ShareVirtualBackground(const Text& file, const Text& app, uint32_t target,
                                                   const std::vector<uint32_t>& receivers) {
  enum Target : uint32_t { kEverybody = 0, kSome = 3 };
  ModuleLock::Hold hold;
  const Text path = file, appId = app;
  const std::vector<uint32_t> userIds = target == kEverybody ? std::vector<uint32_t>{kToEverybody} : receivers;
  if ((target != kEverybody && target != kSome) || userIds.empty() || appId.IsEmpty() || !Meeting()) return false;
  if (!path.IsEmpty() && !Kor::CFileName(path).IsExists()) return false;
  mVBSharingApps.insert(appId);
  if (path.IsEmpty()) return true;  // nothing to upload
  const auto offerToReceivers = [this, appId, userIds](const UploadedFile& uploaded) {
    if (uploaded.url.IsEmpty()) return;
    Json::Value offer;
    offer["downloadUrl"] = ToJson(uploaded.url);
    offer["alg"] = uploaded.alg;
    offer["generateKey"] = uploaded.generateKey;
    const Text payload = VexaUtil::JsonToString(offer);
    for (const uint32_t userId : userIds) SendVexaCmdMessage(userId, appId, kSharedBackground, payload);
  };
  return mPendingVBShares.Start([&](Text& uploadId) { return SendFileToMeetingChat(path, target, uploadId); },
                                offerToReceivers);
}

bool VexaServiceHelperConf::IsVirtualBackgroundSharingApp(const Text& appId) {
  ModuleLock::Hold hold;
  return mVBSharingApps.contains(appId);
}

bool VexaServiceHelperConf::HandleVexaMeetingRequest(bool success, const Text& id, uint32_t, const Text& downloadUrl,
                                                     uint32_t alg, uint32_t generateKey) {
  ModuleLock::Hold hold;
  const Text uploadId = id;
  const UploadedFile uploaded{success ? downloadUrl : Text(), alg, generateKey};
  // A share outlasts a failure: the same upload may still succeed.
  if (success ? mPendingVBShares.Finish(uploadId, uploaded) : mPendingVBShares.IsWaiting(uploadId)) return true;
  mPendingChatFileShares.Finish(uploadId, uploaded);
  return false;
}

// --- Backgrounds come from other participants

void VexaServiceHelperConf::OnSharedVBOffer(const Text& app, const SharedVBOffer& offer) {
  const Text appId = app;
  Text old = std::exchange(mSharedVBOffers[appId], {offer, {}, ++mSharedVBArrivals, true}).path;
  if (mSharedVBOffers.size() > kMostOffers) {
    const auto oldest = std::ranges::min_element(mSharedVBOffers, {}, [](const auto& one) { return one.second.arrival; });
    Log(kLogFailure, "OnSharedVBOffer") << ", too many offers, the oldest goes, sender:" << kMasked;
    old = mSharedVBOffers.extract(oldest).mapped().path;
  }
  if (!old.IsEmpty()) RemoveFile(old);
  DownloadDueOffers();
}

// In the order in which they came. What a page or the client asks for does not wait here.
void VexaServiceHelperConf::DownloadDueOffers() {
  const auto turn = [](const auto& one) { return std::pair(!one.second.isDue, one.second.arrival); };
  for (;;) {
    size_t running = 0;
    for (const auto& [url, waiters] : mSharedVBDownloads)
      running += std::ranges::count(waiters, kVBOffered, &SharedVBWaiter::purpose);
    const auto next = std::ranges::min_element(mSharedVBOffers, {}, turn);
    if (running >= kMostOfferDownloads || next == mSharedVBOffers.end() || !next->second.isDue) return;
    next->second.isDue = false;
    DownloadSharedVBInternal(next->first, kVBOffered, {});
  }
}

bool VexaServiceHelperConf::FindSharedBackground(const Text& appId, SharedBackground& background) const {
  const auto found = mSharedVBOffers.find(appId);
  if (found == mSharedVBOffers.end()) return false;
  background = found->second;
  return true;
}

// One download serves everybody who waits for the same picture.
bool VexaServiceHelperConf::DownloadSharedVBInternal(const Text& app, DownloadVBPurpose purpose, const Text& requestId) {
  const SharedVBWaiter waiter{app, purpose, requestId};
  SharedBackground background;
  if (!FindSharedBackground(waiter.appId, background)) return false;
  const SharedVBOffer offer = background.offer;
  if (IsOnDisk(background.path)) {
    if (purpose == kVBOffered)  // it came while the offer waited for its turn
      AnswerSharedVBWaiter(waiter, offer.senderId, background.path, true);
    else
      Sink().Call(&IVexaServiceUISink::OnSharedBackgroundDownloaded, offer.senderId, waiter.appId, background.path);
    return true;
  }
  std::vector<SharedVBWaiter>& waiters = mSharedVBDownloads[offer.downloadUrl];
  waiters.push_back(waiter);
  if (waiters.size() > 1) return true;
  const Text path = NewPicturePath();
  if (StartVBDownload(offer, path, [this, offer, path](bool success) { FinishSharedVBDownload(offer, path, success); }))
    return true;

  // The first hears of the refusal from our answer. Others may have joined while the meeting was asked.
  if (const auto refused = mSharedVBDownloads.extract(offer.downloadUrl))
    for (const SharedVBWaiter& other : refused.mapped() | std::views::drop(1))
      AnswerSharedVBWaiter(other, offer.senderId, path, false);
  return false;
}

// The picture is kept with its offer. When a newer offer has come meanwhile, it serves only those who waited for it.
void VexaServiceHelperConf::FinishSharedVBDownload(const SharedVBOffer& offer, const Text& path, bool success) {
  bool isKept = false;
  for (auto& [appId, background] : mSharedVBOffers) {
    if (!success || background.offer.downloadUrl != offer.downloadUrl || IsOnDisk(background.path)) continue;
    background.path = path;
    isKept = true;
  }
  if (const auto served = mSharedVBDownloads.extract(offer.downloadUrl))
    for (const SharedVBWaiter& waiter : served.mapped()) AnswerSharedVBWaiter(waiter, offer.senderId, path, success);
  if (!isKept) RemoveFile(path);
  DownloadDueOffers();
}

void VexaServiceHelperConf::AnswerSharedVBWaiter(const SharedVBWaiter& waiter, uint32_t senderId, const Text& path,
                                                 bool success) {
  switch (waiter.purpose) {
    case kVBForHost:
      Sink().Call(&IVexaServiceUISink::OnSharedBackgroundDownloaded, senderId, waiter.appId, path);
      if (success) TriggerJsEventOnSharedBackground(waiter.appId);
      return;
    case kVBOffered:
      if (success) TriggerJsEventOnSharedBackground(waiter.appId);
      Sink().Call(&IVexaServiceUISink::OnSharedBackgroundReceived, senderId, waiter.appId, path);
      return;
    case kVBForCall:
      if (!success) return DeliverJsSdkCallResult(waiter.requestId, JsError::SharedBackgroundDownloadFailed);
      const Text answer = ComposeSharedBackgroundJson(path, senderId);
      DeliverJsSdkCallResult(waiter.requestId, answer.IsEmpty() ? JsError::Failed : JsError::Ok, answer);
  }
}

// The event has no data: the page asks for the picture.
void VexaServiceHelperConf::TriggerJsEventOnSharedBackground(const Text& appId) {
  VexaAppInstanceInfo page;
  if (IsApiListedByRunningApp(appId, "onSharedBackground") && FindAppInstance(Sink().Get(), appId, page))
    TriggerJsEventToApp(page, "onSharedBackground", "{}");
}

// The meeting is over: no download will end any more, and other people's pictures don't stay on the disk.
void VexaServiceHelperConf::DropSharedBackgrounds() {
  for (const auto& [url, waiters] : std::exchange(mSharedVBDownloads, {}))
    for (const SharedVBWaiter& waiter : waiters)
      if (waiter.purpose == kVBForCall) DeliverJsSdkCallResult(waiter.requestId, JsError::SharedBackgroundDownloadFailed);
  for (const auto& [appId, background] : std::exchange(mSharedVBOffers, {})) RemoveFile(background.path);
  for (const auto& [key, path] : std::exchange(mDownloadedVBFiles, {})) RemoveFile(path);
  for (const Text& path : std::exchange(mUnfinishedVBFiles, {})) RemoveFile(path);
}

Text VexaServiceHelperConf::ComposeSharedBackgroundJson(const Text& path, uint32_t senderId) {
  Text picture;
  if (!Meeting() || !VexaUtil::Base64EncodeByFile(path, picture)) return {};
  Json::Value json;
  json["imageData"] = ToJson(picture);
  json["senderName"] = ToJson(Meeting() ? Meeting()->GetUserScreenName(senderId) : Text());
  return VexaUtil::JsonToString(json);
}

bool VexaServiceHelperConf::DownloadSharedVirtualBackground(const Text& appId) {
  ModuleLock::Hold hold;
  return DownloadSharedVBInternal(appId, kVBForHost, {});
}

bool VexaServiceHelperConf::GetSharedVirtualBackgroundFiles(std::map<Text, Text>& files) {
  ModuleLock::Hold hold;
  for (const auto& [appId, background] : mSharedVBOffers) files[appId] = background.path;
  return !files.empty();
}

// --- Backgrounds that the client itself wants

bool VexaServiceHelperConf::DownloadVirtualBackground(const Text& name, const SharedVBOffer& offer) {
  ModuleLock::Hold hold;
  const Text key = name;
  if (key.IsEmpty()) return false;
  const Text known = GetDownloadedVirtualBackgroundPath(key);
  if (IsOnDisk(known) && Sink()) {
    Sink().Call(&IVexaServiceUISink::OnVirtualBackgroundDownloaded, key, known);
    return true;
  }
  mDownloadedVBFiles.erase(key);
  if (!mVBDownloadKeys.insert(key).second) return true;
  const Text path = NewPicturePath();
  const bool isStarted = StartVBDownload(offer, path, [this, key, path](bool success) {
    mVBDownloadKeys.erase(key);
    if (success) mDownloadedVBFiles[key] = path;
    Sink().Call(&IVexaServiceUISink::OnVirtualBackgroundDownloaded, key, path);
  });
  if (!isStarted) mVBDownloadKeys.erase(key);
  return isStarted;
}

Text VexaServiceHelperConf::GetDownloadedVirtualBackgroundPath(const Text& key) {
  ModuleLock::Hold hold;
  const auto found = mDownloadedVBFiles.find(key);
  return found == mDownloadedVBFiles.end() ? Text() : found->second;
}

// The client is told the path after a failure too, and must find no half of a picture there.
bool VexaServiceHelperConf::StartVBDownload(const SharedVBOffer& offer, const Text& path,
                                            std::function<void(bool success)> done) {
  if (path.IsEmpty()) return false;
  mUnfinishedVBFiles.insert(path);
  const bool isStarted = mVBDownloadCallbacks.Start(
      [&](Text& downloadId) {
        return Meeting() &&
               Meeting()->RequestVirtualBackgroundDownload(offer.downloadUrl, path, offer.alg, offer.generateKey,
                                                           offer.senderId, GetMyUserId(), downloadId);
      },
      [this, path, done = std::move(done)](bool success) {
        mUnfinishedVBFiles.erase(path);
        if (!success) RemoveFile(path);
        done(success);
      });
  if (!isStarted) mUnfinishedVBFiles.erase(path);
  return isStarted;
}

// Backgrounds and photos share the meeting's downloads.
uint32_t VexaServiceHelperConf::RunDownloadCallback(const Text& id, uint32_t result) {
  ModuleLock::Hold hold;
  const Text downloadId = id;
  if (mVBDownloadCallbacks.Finish(downloadId, result != 0)) return 1;
  mPhotos.OnDownloaded(downloadId, result != 0);
  return result;
}

// --- What pages read

Text VexaServiceHelperConf::ComposeVirtualBackgroundListJson() {
  if (!Meeting()) return {};
  std::vector<VirtualBackgroundItem> items;
  VirtualBackgroundItem current;
  Meeting()->GetVirtualBackgroundItems(items);
  Json::Value json;
  json["backgrounds"] = Json::arrayValue;
  for (const VirtualBackgroundItem& item : items) json["backgrounds"].append(DescribeBackground(item));
  if (Meeting() && Meeting()->GetCurrentVirtualBackground(current)) {
    json["currentBackgroundSetting"] = current.isNone ? "none" : current.isBlur ? "blur" : "background";
    if (!current.isNone && !current.isBlur) json["currentBackgroundId"] = ToJson(current.id);
  }
  return VexaUtil::JsonToString(json);
}

Text VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(const VirtualBackgroundItem& item, bool added) {
  return ComposeMember(added ? "addedBackground" : "deletedBackground", DescribeBackground(item));
}

}  // namespace quol_apps
