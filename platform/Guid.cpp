#include "platform/Guid.h"

#include <sys/random.h>

#include <random>

Kor::KorGUID::KorGUID() {
  if (getrandom(bytes_.data(), bytes_.size(), 0) != static_cast<ssize_t>(bytes_.size())) {
    std::random_device device;
    for (uint8_t& byte : bytes_) byte = static_cast<uint8_t>(device());
  }
  bytes_[6] = (bytes_[6] & 0x0F) | 0x40;  // a random id, as the common form of such ids marks it
  bytes_[8] = (bytes_[8] & 0x3F) | 0x80;
}

Text Kor::KorGUID::ToText() const {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  text.reserve(36);
  for (size_t i = 0; i < bytes_.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += kDigits[bytes_[i] >> 4];
    text += kDigits[bytes_[i] & 15];
  }
  return text;
}
