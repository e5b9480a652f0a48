// What the client knows of an app besides its page: its head, as callers get it, and its record in the head cache.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

struct VexaHead {
  Text appId;
  Text displayName;
  Text iconDownloadPath;  // the icon's file, once it is there
  int32_t isBetaApp = 0;
  Text companyName;
  int32_t supportTouchDevice = 1;
  Text icon;  // this one and the next two are URLs
  Text darkModeIcon;
  Text blackWhiteIcon;
};

// What the client's configuration grants the pages of an app that it loads itself.
struct LocalAppRights {
  std::vector<Text> allowedDomains;
  std::set<Text> allowedNames;  // of APIs and events
};

// What one page of an app may do, be it the local or the remote one.
struct PageRights {
  std::vector<Text> allowedDomains;  // in lower case
  bool isInternalApp = false;
};

// An app may be open in its local and its remote form at once. `local` is for the former; `allowedDomains` and
// `isInternalApp` are for the latter. QuolAppWebService::GetPageRights chooses.
struct VexaAppListItem : VexaHead {
  static constexpr int32_t kInternalByClient = 1;

  // Whether there is anything to show of the app.
  bool HasHeadInfo() const {
    return !displayName.IsEmpty() || !companyName.IsEmpty() || !icon.IsEmpty() || !darkModeIcon.IsEmpty() ||
           !blackWhiteIcon.IsEmpty();
  }

  std::vector<Text> locations;
  std::vector<Text> allowedDomains;
  std::set<Text> globalWhitelistDomains;
  int32_t isInternalApp = 0;  // kInternalByClient; or 0x200, as the marketplace's capacity word has it; or 0
  Text homeUrl;
  Text authStatus;
  int32_t isStale = 0;  // known from a list only: the app's own answer has not come yet
  int32_t isInstalled = 0;
  int32_t iconRequested = 0;    // the icon waits for its turn to be downloaded
  int32_t isLocalResource = 0;  // the form that opened last
  std::optional<LocalAppRights> local;
  int32_t launchMode = -1;  // see VexaContext; of meeting apps only
};

}  // namespace quol_apps
