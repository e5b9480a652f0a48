/*
 * Keeps two fixed tables, each built on first use and never freed, so references into them stay
 * valid until the process ends.
 */
#include "vExa/core/ConstantTables.h"

#include <algorithm>
#include <map>

namespace quol_apps {

const Text& ConfiguredNameOf(const Text& name) {
  static const auto* events =
      new std::map<Text, Text>{{"sendAppInvitation", "onSendAppInvitation"}, {"shareApp", "onShareApp"}};
  auto found = events->find(name);
  // A name without an entry comes back as the caller's own reference: for "openUrl" the result
  // lives only as long as the argument does.
  return found == events->end() ? name : found->second;
}

const std::vector<Text>& BasicJsApiList() {
  static const auto* names = new std::vector<Text>{
      "config",
      "getRunningContext",
      "getMeetingContext",
      "getAppContext",
      "endCollaborateSidecar",
      "sendMessage",
      "onMessage",
      "getSupportedJsApis",
      "getCollaborateContext",
      "getUserContext",
      "openUrl",
      "onMyUserContextChange",
  };
  return *names;
}

bool IsBasicJsApi(const Text& name) {
  const std::vector<Text>& names = BasicJsApiList();
  return std::find(names.begin(), names.end(), name) != names.end();
}

}  // namespace quol_apps
