/*
 * Fills 16 bytes from the system's random source, falling back to random_device if that comes up
 * short, and prints them as upper-case hex.
 */
#include "platform/Guid.h"

#include <sys/random.h>

#include <random>

Kor::KorGUID::KorGUID() {
  if (getrandom(mBytes.data(), mBytes.size(), 0) != static_cast<ssize_t>(mBytes.size())) {
    std::random_device device;
    for (uint8_t& byte : mBytes) byte = static_cast<uint8_t>(device());
  }
  mBytes[6] = (mBytes[6] & 0x0F) | 0x40;  // a random id, as the common form of such ids marks it
  mBytes[8] = (mBytes[8] & 0x3F) | 0x80;
}

Text Kor::KorGUID::ToText() const {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  text.reserve(36);
  for (size_t i = 0; i < mBytes.size(); ++i) {
    // Dashes in front of these bytes give groups of 8, 4, 4, 4 and 12 digits.
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += kDigits[mBytes[i] >> 4];
    text += kDigits[mBytes[i] & 15];
  }
  return text;
}
