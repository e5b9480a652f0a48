// Names that the road of a call and the road of an event share.
#pragma once

#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

// The "type" of a message to a page.
inline constexpr const char* kApiResponse = "apiResponse";
inline constexpr const char* kEvent = "event";

// An app that may send "shareApp" has configured "onShareApp": the name under which an event or a verdict is looked up.
const Text& ConfiguredNameOf(const Text& name);

// All that a page in the collaboration sidecar may use, in the order in which it is told so.
const std::vector<Text>& BasicJsApiList();
bool IsBasicJsApi(const Text& name);

}  // namespace quol_apps
