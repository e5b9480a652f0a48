#include "vExa/core/LivePages.h"

#include <algorithm>

namespace quol_apps {

PageSerial LivePages::SerialOf(const Text& appId, const Text& webviewId) {
  PageSerial& serial = mSerials[webviewId][appId];
  if (serial == kAnyStay) serial = ++mLast;
  return serial;
}

void LivePages::End(const Text& appId, const Text& webviewId) {
  const auto apps = mSerials.find(webviewId);
  if (apps == mSerials.end()) return;
  apps->second.erase(appId);
  if (apps->second.empty()) mSerials.erase(apps);
}

// Not by the app's id: a hybrid page learns its own only after its call has come in.
bool LivePages::IsGone(const PageRef& page) const {
  if (page.serial == kAnyStay) return false;
  const auto apps = mSerials.find(page.webviewId);
  return apps == mSerials.end() ||
         std::ranges::none_of(apps->second, [&](const auto& app) { return app.second == page.serial; });
}

}  // namespace quol_apps
