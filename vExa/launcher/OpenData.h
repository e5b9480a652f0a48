// All that came with one open of an app, for the page that it loads.
#pragma once

#include <memory>
#include <optional>

#include "platform/KorString.h"
#include "vExa/launcher/CachedRecords.h"
#include "vExa/webservice/VexaHead.h"
#include "vExa/webservice/VexaJsConfig.h"

namespace quol_apps {

// It travels in the app's context to the page, and ends with that. An app may have several pages at once, each opened with
// something else: another conversation, another invitation.
struct OpenData {
  VexaLaunchAction launch;
  std::optional<VexaChatContext> chat;
  Text openParamText;                        // what "qxGetOpenAppParam" answers
  Text contactCenterText;                    // environment 30
  std::optional<VexaJsConfigResult> config;  // came unasked with the context; the page's first "config" takes it
  std::optional<PageRights> rights;          // of the remote page
};
using OpenDataPtr = std::shared_ptr<OpenData>;

}  // namespace quol_apps
