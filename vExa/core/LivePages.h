// Which pages are still there. A web view outlives its pages, so its id alone never says whom something is for.
#pragma once

#include <cstdint>
#include <map>
#include <tuple>
#include <unordered_map>

#include "platform/KorString.h"

namespace quol_apps {

// Counts the stays of apps in web views; none is used twice.
using PageSerial = uint64_t;
inline constexpr PageSerial kAnyStay = 0;  // a reference with this serial is never gone

// The page of one app in one web view: what is kept for a page is kept under this.
struct PageRef {
  Text appId;
  Text webviewId;
  PageSerial serial = kAnyStay;

  friend bool operator==(const PageRef&, const PageRef&) = default;
  friend bool operator<(const PageRef& a, const PageRef& b) {
    return std::tie(a.serial, a.webviewId, a.appId) < std::tie(b.serial, b.webviewId, b.appId);
  }
};

class LivePages {
 public:
  // The app's present stay in the web view, which begins when it is first asked for.
  PageSerial SerialOf(const Text& appId, const Text& webviewId);
  void End(const Text& appId, const Text& webviewId);
  void EndAllIn(const Text& webviewId) { mSerials.erase(webviewId); }
  bool IsGone(const PageRef& page) const;

 private:
  // By web view, then by app: one of the client's own web views may hold several.
  std::unordered_map<Text, std::map<Text, PageSerial>> mSerials;
  PageSerial mLast = kAnyStay;
};

}  // namespace quol_apps
