#include "vExa/core/LivePages.h"

namespace quol_apps {

PageSerial LivePages::SerialOf(const Text& appId, const Text& webviewId, std::optional<VExaRunningEnv> pageIsIn) {
  Stay& stay = mStays[webviewId][appId];
  if (stay.serial == kAnyStay) stay.serial = ++mLast;
  if (pageIsIn) stay.env = pageIsIn;
  return stay.serial;
}

void LivePages::End(const Text& appId, const Text& webviewId, VExaRunningEnv env) {
  const auto apps = mStays.find(webviewId);
  if (apps == mStays.end()) return;
  const auto stay = apps->second.find(appId);
  if (stay == apps->second.end() || stay->second.env.value_or(env) != env) return;
  apps->second.erase(stay);
  if (apps->second.empty()) mStays.erase(apps);
}

bool LivePages::IsGone(const PageRef& page) const {
  if (page.serial == kAnyStay) return false;
  const auto apps = mStays.find(page.webviewId);
  if (apps == mStays.end()) return true;
  const auto stay = apps->second.find(page.appId);
  return stay == apps->second.end() || stay->second.serial != page.serial;
}

}  // namespace quol_apps
