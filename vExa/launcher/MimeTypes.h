// MIME types of files that a cloud store's picker offers.
#pragma once

#include "platform/KorString.h"

namespace quol_apps {

// By extension, with its dot and in lower case. Null for any other.
const char* FindMimeType(const Text& extension);

}  // namespace quol_apps
