#include "platform/Convert.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

template <class Number>
bool ToNumber(const Text& text, Number& out) {
  const std::string& digits = text.Str();
  Number value;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  if (error != std::errc() || end != digits.data() + digits.size()) return false;
  return out = value, true;
}

}  // namespace

namespace Kor {

bool StringToInt(const Text& text, int32_t& out) { return ToNumber(text, out); }
bool StringToInt64(const Text& text, int64_t& out) { return ToNumber(text, out); }
bool StringToUInt(const Text& text, uint32_t& out) { return ToNumber(text, out); }
bool StringToUInt64(const Text& text, uint64_t& out) { return ToNumber(text, out); }

bool StringToBool(const Text& text, bool& out) {
  for (const char* word : {"true", "1"})
    if (text.CompareNoCase(word) == 0) return out = true;
  for (const char* word : {"false", "0"})
    if (text.CompareNoCase(word) == 0) return out = false, true;
  return false;
}

Text IntToString(int32_t value) { return std::to_string(value); }
Text Int64ToString(int64_t value) { return std::to_string(value); }
Text UIntToString(uint32_t value) { return std::to_string(value); }
Text UInt64ToString(uint64_t value) { return std::to_string(value); }
Text BoolToString(bool value) { return value ? "true" : "false"; }

Text StringToHex(const Text& text) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string hex;
  hex.reserve(2 * text.GetLength());
  for (const unsigned char byte : text.Str()) {
    hex += kDigits[byte >> 4];
    hex += kDigits[byte & 15];
  }
  return hex;
}

}  // namespace Kor

int kor_str_convert(int, char* out, int outSize, int, const char* in, int length) {
  const int count = std::max(0, std::min(outSize, length));
  if (count > 0) std::memcpy(out, in, count);
  return count;
}
