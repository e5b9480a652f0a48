// The marketplace's verdict on one API, one event or one host, as it is kept for the calls that follow.
#pragma once

#include <cstdint>

#include "platform/Time.h"

namespace quol_apps {

struct JsApiControl {
  struct Window {
    enum { kAskAgain = 1, ClientRateLimitType_Throttle = 2 };

    Kor::Time validFor;       // its end; zero for no window
    uint32_t validCount = 0;  // how many uses it allows
    uint32_t used = 0;
    uint32_t onValidCountExceeded = kAskAgain;  // what a use beyond validCount meets

    bool IsOpen(Kor::Time now) const { return now < validFor; }
    // Counts a use and answers how many came before it.
    uint32_t Use() { return used++; }
  };
  static constexpr uint32_t kUnlimited = 0xFFFFFFFF;

  Window cacheControl;  // uses that need no new verdict
  Window rateLimit;     // uses at all
  bool popup = false;   // the user is to be asked
  bool showAan = false;

  bool HasEnded(Kor::Time now) const { return !cacheControl.IsOpen(now) && !rateLimit.IsOpen(now); }
};

}  // namespace quol_apps
