// Which pages are still there. A web view outlives its pages, so its id alone never says whom something is for.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <tuple>
#include <unordered_map>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

// Counts the stays of apps in web views; none is used twice.
using PageSerial = uint64_t;
inline constexpr PageSerial kAnyStay = 0;  // a reference with this serial is never gone

// The page of one app in one web view: what is kept for a page is kept under this.
struct PageRef {
  Text appId;
  Text webviewId;
  PageSerial serial = kAnyStay;
  Text url = {};  // where it stood when it asked; it is the same page elsewhere

  auto Key() const { return std::tie(serial, webviewId, appId); }
  friend bool operator==(const PageRef& a, const PageRef& b) { return a.Key() == b.Key(); }
  friend bool operator<(const PageRef& a, const PageRef& b) { return a.Key() < b.Key(); }
};

class LivePages {
 public:
  // The app's present stay in the web view, which begins when it is first asked for. Only the page itself tells in which
  // environment it is, and may have moved there from another one.
  PageSerial SerialOf(const Text& appId, const Text& webviewId, std::optional<VExaRunningEnv> pageIsIn = {});
  // Leaves a page alone that is in another environment by now.
  void End(const Text& appId, const Text& webviewId, VExaRunningEnv env);
  void EndAllIn(const Text& webviewId) { mStays.erase(webviewId); }
  bool IsGone(const PageRef& page) const;

 private:
  struct Stay {
    PageSerial serial = kAnyStay;
    std::optional<VExaRunningEnv> env;
  };

  // By web view, then by app: one of the client's own web views may hold several.
  std::unordered_map<Text, std::map<Text, Stay>> mStays;
  PageSerial mLast = kAnyStay;
};

}  // namespace quol_apps
