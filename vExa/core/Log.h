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
  Log(LogLevel level, const char* method, MemoryLabel memory,
      std::source_location from = std::source_location::current())
      : memory_(memory) {
    if (level >= logging::GetMinLogLevel()) line_.emplace(from.file_name(), from.line(), level);
    if (memory.label) memoryLine_.emplace();
    *this << method << ":";
  }
  ~Log() {
    if (memoryLine_) tqv::MEMORY_LOG(memory_.label, memoryLine_->str());
  }

  template <class T>
  Log& operator<<(const T& value) {
    if (line_) line_->stream() << value;
    if (memoryLine_) *memoryLine_ << value;
    return *this;
  }

 private:
  std::optional<logging::LogMessage> line_;
  MemoryLabel memory_;
  std::optional<std::ostringstream> memoryLine_;
};

// What stands in a log for a text that must not be read there.
struct LengthForLog {
  explicit LengthForLog(const Text& text) : length(text.GetLength()) {}
  size_t length;
  friend std::ostream& operator<<(std::ostream& out, LengthForLog text) { return out << " length:" << text.length; }
};

}  // namespace quol_apps
