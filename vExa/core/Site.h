#pragma once

#include "platform/KorString.h"

namespace quol_apps {

// Whether both are https addresses in one registered domain, such as "example.co.uk". An IP address has none.
bool IsSameSite(const Text& url, const Text& other);

}  // namespace quol_apps
