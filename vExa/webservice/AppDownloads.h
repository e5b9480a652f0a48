// The records of downloads: app packages, and the pictures of a generation. The work is done by QuolAppWebService.
#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/LivePages.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/core/TempFile.h"
#include "vExa/core/TimeOut.h"

namespace quol_apps {

struct VexaResourceDownloadWaiter {
  Text requestId;
  int32_t isWaiting = 0;  // 1: an open waits for the package; 0: the package is renewed while the app runs
  VExaRunningEnv runningEnv = kMainClientEnv;
};

struct VexaResourceDownloadInfo {
  std::vector<VexaResourceDownloadWaiter> waiters;  // in the order in which they came
  Text appId;
  uint64_t version = 0;
  Text sha256;
  Text hashRoute;  // this one and the next go on to the launcher
  Text resourceText;
  int32_t retried = 0;  // 1: the second attempt, from the backup URL
};

// One generation of pictures, from the web service's word that it makes them until the pages have them. The data cache keeps
// it under the generation's id.
struct GenerateImageRequestInfo {
  std::shared_ptr<TimeOut> timeOut;  // until the pictures are announced; a download ends by itself
  std::set<Text> pendingDownloads;   // ids as given to DownloadFileWithParams
  std::vector<TempFilePtr> pictures;
  std::set<PageRef> pages;  // that asked
};

}  // namespace quol_apps
