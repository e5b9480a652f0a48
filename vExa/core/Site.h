#pragma once

#include "platform/KorString.h"

namespace quol_apps {

// Whether `url` is an https address in the registered domain of `other`, such as "example.co.uk". An IP address has none.
bool IsInSiteOf(const Text& url, const Text& other);

}  // namespace quol_apps
