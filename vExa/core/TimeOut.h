// How a wait ends when nobody answers.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <source_location>
#include <utility>

#include "vExa/core/NamedTask.h"

namespace quol_apps {

// The client answers what it was asked within minutes, refusals included. What takes longer is lost.
inline constexpr uint64_t kAnswerIsLostAfterMs = 15 * 60 * 1000;

// Runs `end` once, under the module lock, unless it is destroyed first: it stands in the record of what waits, and goes with
// that. Making one is a call out.
class TimeOut {
 public:
  TimeOut() = default;  // never
  TimeOut(uint64_t milliseconds, std::function<void()> end, const char* taskName = "TimeoutOnce",
          std::source_location from = std::source_location::current())
      : mTask(PostNamedTask(taskName, milliseconds, kOnce, 0, std::move(end), from)) {}
  TimeOut(TimeOut&& other) noexcept = default;
  TimeOut& operator=(TimeOut other) noexcept {
    mTask.swap(other.mTask);
    return *this;
  }
  ~TimeOut() {
    if (mTask) mTask->Stop(0);
  }

 private:
  std::shared_ptr<QuolTask> mTask;
};

}  // namespace quol_apps
