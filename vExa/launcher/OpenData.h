// All that came with one open of an app, for the page that it loads.
#pragma once

#include <cstdint>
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
  // With whom it ends: the user, or the meeting, which outlasts a sign-off. The other one is 0.
  uint64_t userSerial = 0;     // VexaInterfaceImpl::UserSerial
  uint64_t meetingSerial = 0;  // QuolAppDataCache::MeetingSerial

  VexaLaunchAction launch;
  std::optional<VexaChatContext> chat;       // this one and the next in the environments of conversations only
  std::optional<Text> openParamText;         // what "qxGetOpenAppParam" answers
  Text contactCenterText;                    // environment 30
  std::optional<VexaJsConfigResult> config;  // came unasked with the context; the page's first "config" takes it
  std::optional<PageRights> rights;          // of the remote page

  bool IsOver() const;  // its user has signed off, or its meeting has ended
};
using OpenDataPtr = std::shared_ptr<OpenData>;

// What a page has once it is refreshed: what the new open brought, and of all that it said nothing of, what the page had.
// Either may be null.
OpenDataPtr RefreshedOpenData(const OpenDataPtr& former, const OpenDataPtr& brought);

}  // namespace quol_apps
