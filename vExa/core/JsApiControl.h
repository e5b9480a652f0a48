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

  enum class Answer { Allowed, Refused, AskAgain };
  // Of navigations a limit lets through as many as it says; of calls and events one more.
  enum Uses : uint32_t { kNavigations = 0, kCalls = 1 };
  // Whether one more use needs no new verdict. It counts from now on.
  bool IsFree(Kor::Time now) { return cacheControl.IsOpen(now) && cacheControl.Use() < cacheControl.validCount; }
  // What the marketplace's last word says of one more use, which counts from now on.
  Answer Use(Kor::Time now, Uses uses) {
    if (IsFree(now)) return Answer::Allowed;
    if (cacheControl.IsOpen(now) && cacheControl.onValidCountExceeded == Window::ClientRateLimitType_Throttle)
      return Answer::Refused;
    if (!rateLimit.IsOpen(now) || rateLimit.validCount == kUnlimited) return Answer::AskAgain;
    return rateLimit.Use() >= uint64_t{rateLimit.validCount} + uses ? Answer::Refused : Answer::AskAgain;
  }
  // Those that were counted on a copy meanwhile.
  void AddUses(const JsApiControl& before, const JsApiControl& after) {
    cacheControl.used += after.cacheControl.used - before.cacheControl.used;
    rateLimit.used += after.rateLimit.used - before.rateLimit.used;
  }
  // Its next word. A limit that still holds is neither shortened nor counted anew.
  void Renew(const JsApiControl& next, Kor::Time now) {
    popup = next.popup;
    if (!next.cacheControl.validFor.IsZero()) cacheControl = next.cacheControl;
    if (!next.rateLimit.validFor.IsZero() && !rateLimit.IsOpen(now)) rateLimit = next.rateLimit;
  }
};

}  // namespace quol_apps
