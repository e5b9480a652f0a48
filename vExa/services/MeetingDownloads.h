// Files that other participants have uploaded, on their way through the meeting.
#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/HostRequests.h"
#include "vExa/core/TempFile.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

// Participants choose the addresses. So each of them has a share of the places only, the others find one however many are
// taken, and a download that the meeting never reports gives its place back.
class MeetingDownloads {
 public:
  bool HasPlaceFor(uint32_t senderId) const;

  // Asks for no place: whoever can wait looks for one first. `done` hears once whether the file is there; not at all when
  // this answers false.
  bool Start(SharedVBOffer source, TempFilePtr file, std::function<void(bool isThere)> done);
  bool Finish(const Text& downloadId, bool success);  // false when it is none of these
  void Close();                                       // the meeting is over: everybody hears that nothing came

 private:
  enum class End { kFailed, kArrived, kLost };

  HostRequests<Text, End> mRequests{kAnswerIsLostAfterMs, End::kLost};
  std::multiset<uint32_t> mSenders;  // of the downloads under way
  std::vector<TempFilePtr> mLost;    // the meeting may still write them
};

}  // namespace quol_apps
