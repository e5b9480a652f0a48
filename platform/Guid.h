// Unique ids.
#pragma once

#include <array>
#include <cstdint>

#include "platform/KorString.h"

namespace Kor {

// A new random id each time one is made.
class KorGUID {
 public:
  KorGUID();
  Text ToText() const;  // "8D2A4A0C-7C5B-4F0E-9E1B-0A5B2C3D4E5F"
  const std::array<uint8_t, 16>& Bytes() const { return mBytes; }

 private:
  std::array<uint8_t, 16> mBytes;
};

}  // namespace Kor
