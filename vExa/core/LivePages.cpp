#include "vExa/core/LivePages.h"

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

bool LivePages::IsGone(const PageRef& page) const {
  if (page.serial == kAnyStay) return false;
  const auto apps = mSerials.find(page.webviewId);
  if (apps == mSerials.end()) return true;
  const auto app = apps->second.find(page.appId);
  return app == apps->second.end() || app->second != page.serial;
}

}  // namespace quol_apps
