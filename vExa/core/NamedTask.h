// Timed work on the client's main runner.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <source_location>

#include "platform/Tasks.h"

namespace quol_apps {

inline constexpr int64_t kOnce = 0;
inline constexpr int64_t kForever = -1;

// Runs `body` under the module lock after `delayMs`, then as often as `repeat` says. Null when the host takes no tasks.
// Keep the handle, and Stop(0) it before what `body` uses ends.
std::shared_ptr<QuolTask> PostNamedTask(const char* baseName, uint64_t delayMs, int64_t repeat, uint64_t intervalMs,
                                        std::function<void()> body,
                                        std::source_location from = std::source_location::current());

}  // namespace quol_apps
