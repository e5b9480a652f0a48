// How the module writes its log: the method's name, then pairs of key and value.
//
//   Log(kLogInfo, "JsSdkCall") << ", appId:" << appId << ", url:" << kMasked;
//
// URLs, tokens, personal data, page messages and replies are kMasked or their length, never the text itself.
// Only a literal is written as it stands. Any other text may have come from outside: it is cut after 512 bytes, and
// cannot begin a line of its own.
#pragma once

#include <optional>
#include <source_location>
#include <sstream>
#include <string_view>
#include <type_traits>

#include "platform/KorString.h"
#include "platform/Log.h"

namespace quol_apps {

enum LogLevel { kLogTrace = 1, kLogInfo = 2, kLogWarning = 3, kLogFailure = 4 };

inline constexpr const char* kMasked = "*****";

// Sends a line to the memory log too, under its fixed label of eleven characters:
//
//   Log(kLogFailure, "JsSdkCall", MemoryLabel{"2D5xEY7QJ1R"}) << ", size:" << size;
struct MemoryLabel {
  const char* label;
};

class Log {
 public:
  Log(LogLevel level, const char* method, std::source_location from = std::source_location::current())
      : Log(level, method, MemoryLabel{nullptr}, from) {}
  Log(LogLevel level, const char* method, MemoryLabel memory, std::source_location from = std::source_location::current())
      : mLevel(level), mIsLogged(level >= logging::GetMinLogLevel()), mMemory(memory), mFrom(from) {
    if (mIsLogged || mMemory.label) Begin(method);
  }
  ~Log() {
    if (mLine) End();
  }

  template <class T>
  Log& operator<<(const T& value) {
    if (!mLine) return *this;
    if constexpr (std::is_array_v<T> || std::is_enum_v<T> || (std::is_arithmetic_v<T> && !std::is_same_v<T, char>)) {
      *mLine << value;
    } else if constexpr (std::is_same_v<T, Text>) {
      AddText(value.Str());
    } else if constexpr (std::is_same_v<T, const char*>) {
      if (value) AddText(value);
    } else {
      std::ostringstream written;
      written << value;
      AddText(written.view());
    }
    return *this;
  }
  // A buffer is no literal.
  template <size_t kSize>
  Log& operator<<(char (&buffer)[kSize]) {
    return *this << static_cast<const char*>(buffer);
  }

 private:
  void Begin(const char* method);
  void AddText(std::string_view text);
  void End();

  LogLevel mLevel;
  bool mIsLogged;
  MemoryLabel mMemory;
  std::source_location mFrom;
  std::optional<std::ostringstream> mLine;  // none when nobody reads it
};

// What stands in a log for a text that must not be read there: its length, and nothing for an empty one.
struct LengthForLog {
  explicit LengthForLog(const Text& text) : length(text.GetLength()) {}
  size_t length;
  friend std::ostream& operator<<(std::ostream& out, LengthForLog text) {
    return text.length == 0 ? out : out << " length:" << text.length;
  }
};

}  // namespace quol_apps
