/*
 * Turns texts into numbers and booleans and back, with readers that write their result only once
 * the whole text has proved valid.
 */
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
  // Without the test of the end, "12a" would pass as 12. An empty text, a leading blank or plus
  // sign, a minus sign for an unsigned type and a number out of range all report an error.
  if (error != std::errc() || end != digits.data() + digits.size()) return false;
  out = value;
  return true;
}

}  // namespace

namespace Kor {

bool StringToInt(const Text& text, int32_t& out) { return ToNumber(text, out); }
bool StringToInt64(const Text& text, int64_t& out) { return ToNumber(text, out); }
bool StringToUInt(const Text& text, uint32_t& out) { return ToNumber(text, out); }
bool StringToUInt64(const Text& text, uint64_t& out) { return ToNumber(text, out); }

bool StringToBool(const Text& text, bool& out) {
  const auto is = [&](const char* word) { return text.CompareNoCase(word) == 0; };
  const bool isTrue = is("true") || is("1");
  if (!isTrue && !is("false") && !is("0")) return false;
  out = isTrue;
  return true;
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
    // The byte has to be unsigned: 0xAB gives 10 and 11, so "ab", where a negative char would
    // index in front of the digits.
    hex += kDigits[byte >> 4];
    hex += kDigits[byte & 15];
  }
  return hex;
}

}  // namespace Kor

int kor_str_convert(int, char* out, int outSize, int, const char* in, int length) {
  // A negative size or length counts as zero, and no terminator is written.
  const int count = std::max(0, std::min(outSize, length));
  if (count > 0) std::memcpy(out, in, count);
  return count;
}
