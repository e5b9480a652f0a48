#include "vExa/services/MeetingDownloads.h"

#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps {
namespace {

constexpr size_t kMostOfOneSender = 10;
constexpr size_t kManyAtOnce = 20;  // from then on each sender has one at a time

}  // namespace

bool MeetingDownloads::HasPlaceFor(uint32_t senderId) const {
  const size_t own = mSenders.count(senderId);
  return own == 0 || (own < kMostOfOneSender && mSenders.size() < kManyAtOnce);
}

bool MeetingDownloads::Start(SharedVBOffer source, TempFilePtr file, std::function<void(bool isThere)> done) {
  if (!file) return false;
  const uint32_t senderId = source.senderId;
  mSenders.insert(senderId);
  const auto leave = [this, senderId] { mSenders.erase(mSenders.find(senderId)); };
  const auto ask = [&](Text& downloadId) {
    const uint32_t myId = Meeting() ? Meeting()->GetMyUserId() : 0;
    return Meeting() && Meeting()->RequestVirtualBackgroundDownload(source.downloadUrl, file->path, source.alg,
                                                                    source.generateKey, senderId, myId, downloadId);
  };
  const bool isStarted = mRequests.Start(ask, [this, file, leave, done = std::move(done)](End end) {
    leave();
    if (end != End::kArrived) RemoveFile(file->path);  // nobody finds half a picture there
    if (end == End::kLost) mLost.push_back(file);
    done(end == End::kArrived);
  });
  if (!isStarted) leave();
  return isStarted;
}

bool MeetingDownloads::Finish(const Text& downloadId, bool success) {
  return mRequests.Finish(downloadId, success ? End::kArrived : End::kFailed);
}

void MeetingDownloads::Close() {
  mLost.clear();
  mRequests.FinishAll(End::kLost);
  // For as long as the meeting may still write them.
  if (!mLost.empty())
    PostNamedTask("LateDownloadsOnce", kAnswerIsLostAfterMs, kOnce, 0, [late = std::exchange(mLost, {})] {});
}

}  // namespace quol_apps
