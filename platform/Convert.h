// Texts to numbers and back, and code pages.
#pragma once

#include <cstdint>
#include <string>

#include "platform/KorString.h"

namespace Kor {

// False, with `out` untouched, unless the whole text is a decimal number that fits.
bool StringToInt(const Text& text, int32_t& out);
bool StringToInt64(const Text& text, int64_t& out);
bool StringToUInt(const Text& text, uint32_t& out);
bool StringToUInt64(const Text& text, uint64_t& out);
bool StringToBool(const Text& text, bool& out);  // "true", "false", "1" or "0", in any case

Text IntToString(int32_t value);
Text Int64ToString(int64_t value);
Text UIntToString(uint32_t value);
Text UInt64ToString(uint64_t value);
Text BoolToString(bool value);
Text StringToHex(const Text& text);  // two lower-case digits a byte

}  // namespace Kor

// Writes at most `outSize` bytes and answers how many. 65001 is UTF-8, and so is 0, this system's own code page.
int kor_str_convert(int toCodePage, char* out, int outSize, int fromCodePage, const char* in, int length);

namespace Kor {

// A text in another code page.
template <int kFrom, int kTo>
class A2Kor : public Text {
 public:
  explicit A2Kor(const std::string& text) : A2Kor(text.data(), text.size()) {}
  explicit A2Kor(const Text& text) : A2Kor(text.c_str(), text.GetLength()) {}

 private:
  A2Kor(const char* text, size_t length) {
    if (length == 0) return;
    const int room = static_cast<int>(4 * length);
    char* out = GetBufferSetLength(room + 1);
    GetBufferSetLength(kor_str_convert(kTo, out, room, kFrom, text, static_cast<int>(length)));
  }
};

}  // namespace Kor
