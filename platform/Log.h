// The client's log. Lines are kept in memory, where a test can read them, and go to the error output when asked for.
#pragma once

#include <sstream>
#include <string>
#include <vector>

namespace logging {

// One line; written when the object ends.
class LogMessage {
 public:
  LogMessage(const char* file, int line, int level) : mFile(file), mLine(line), mLevel(level) {}
  ~LogMessage();
  LogMessage(const LogMessage&) = delete;
  std::ostream& stream() { return mText; }

 private:
  const char* mFile;
  int mLine;
  int mLevel;
  std::ostringstream mText;
};

int GetMinLogLevel();
bool IsTraceLogEnabled();
bool IsClientLogEnabled();

}  // namespace logging

namespace tqv {

// Selected failures go here too, under a fixed label of eleven characters.
void MEMORY_LOG(const char* label, const std::string& text);

}  // namespace tqv

namespace platform {

struct Logs {
  static void SetMinLevel(int level);
  static std::vector<std::string> Lines();        // the newest 20,000
  static std::vector<std::string> MemoryLines();  // "label: text"
  static void Clear();
};

}  // namespace platform
