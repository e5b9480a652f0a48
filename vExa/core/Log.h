// How the module writes its log: the method's name, then pairs of key and value.
//
//   Log(kLogInfo, "JsSdkCall") << ", appId:" << appId << ", url:" << kMasked;
//
// URLs, tokens, personal data, page messages and replies are kMasked or their length, never the text itself.
#pragma once

#include <optional>
#include <source_location>

#include "platform/KorString.h"
#include "platform/Log.h"

namespace quol_apps {

enum LogLevel { kLogTrace = 1, kLogInfo = 2, kLogFailure = 4 };

inline constexpr const char* kMasked = "*****";

class Log {
 public:
  Log(LogLevel level, const char* method, std::source_location from = std::source_location::current()) {
    if (level < logging::GetMinLogLevel()) return;
    line_.emplace(from.file_name(), from.line(), level);
    line_->stream() << method << ":";
  }

  template <class T>
  Log& operator<<(const T& value) {
    if (line_) line_->stream() << value;
    return *this;
  }

 private:
  std::optional<logging::LogMessage> line_;
};

// What stands in a log for a text that must not be read there.
struct LengthForLog {
  explicit LengthForLog(const Text& text) : length(text.GetLength()) {}
  size_t length;
  friend std::ostream& operator<<(std::ostream& out, LengthForLog text) { return out << " length:" << text.length; }
};

}  // namespace quol_apps
