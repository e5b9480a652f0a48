#pragma once

#include <source_location>
#include <sstream>

#include "vExa/core/Log.h"

namespace quol_apps {

// A line of the log that also goes to the client's memory log, under a label of its own.
class LabelledLog {
 public:
  LabelledLog(const char* label, LogLevel level, const char* method,
              std::source_location from = std::source_location::current())
      : label_(label), level_(level), method_(method), from_(from) {}
  LabelledLog(const LabelledLog&) = delete;
  ~LabelledLog() {
    Log(level_, method_, from_) << text_.str();
    tqv::MEMORY_LOG(label_, text_.str());
  }

  template <class T>
  LabelledLog& operator<<(const T& value) {
    text_ << value;
    return *this;
  }

 private:
  const char* label_;
  LogLevel level_;
  const char* method_;
  std::source_location from_;
  std::ostringstream text_;
};

}  // namespace quol_apps
