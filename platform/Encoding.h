// Base64 and SHA-256.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/KorString.h"

namespace platform {

std::string Base64Encode(std::string_view bytes);                // standard alphabet, with padding
std::optional<std::string> Base64Decode(std::string_view text);  // blanks are passed over; nothing for any other stray byte

std::array<uint8_t, 32> Sha256(std::string_view bytes);
std::optional<std::string> Sha256OfFile(const Text& path);  // 64 lower-case digits; nothing for a file that can't be read

}  // namespace platform
