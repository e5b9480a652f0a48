#include "platform/KorString.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace Kor {
namespace {

constexpr const char* kBlanks = " \t\n\r";

// Whatever language the client speaks: in a Turkish one, the C library's small "I" is no "i".
char ToLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c; }

}  // namespace

int CStringT<char>::Compare(const char* other) const {
  if (mText.empty()) return !other || !*other ? 0 : -1;
  return other ? std::strcmp(mText.c_str(), other) : 1;
}

int CStringT<char>::CompareNoCase(const char* other) const {
  if (mText.empty()) return !other || !*other ? 0 : -1;
  if (!other) return 1;
  const char* own = mText.c_str();
  for (; *own && ToLower(*own) == ToLower(*other); ++own) ++other;
  return static_cast<unsigned char>(ToLower(*own)) - static_cast<unsigned char>(ToLower(*other));
}

void CStringT<char>::Replace(const char* pattern, const char* replacement) {
  if (!pattern || !*pattern) return;
  const std::string_view from(pattern), to(replacement ? replacement : "");
  for (size_t at = mText.find(from); at != std::string::npos; at = mText.find(from, at + to.size()))
    mText.replace(at, from.size(), to);
}

void CStringT<char>::MakeLower() {
  for (char& c : mText) c = ToLower(c);
}

void CStringT<char>::MakeUpper() {
  for (char& c : mText)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
}

void CStringT<char>::Trim() {
  const size_t first = mText.find_first_not_of(kBlanks);
  if (first == std::string::npos) return mText.clear();
  mText = mText.substr(first, mText.find_last_not_of(kBlanks) - first + 1);
}

void CStringT<char>::Format(const char* format, ...) {
  va_list arguments, again;
  va_start(arguments, format);
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  std::string formatted(length > 0 ? length : 0, '\0');
  if (length > 0) std::vsnprintf(formatted.data(), formatted.size() + 1, format, again);
  va_end(again);
  va_end(arguments);
  mText = std::move(formatted);
}

}  // namespace Kor
