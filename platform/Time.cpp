/*
 * Reads the time of day and a steady clock for spans, either from the system or from held values
 * that move only on request. While held, both derive from g_heldAt, and g_day is the distance
 * between them. Move therefore shifts both, Set only the time of day.
 */
#include "platform/Time.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <limits>

namespace {

constexpr int64_t kRuns = std::numeric_limits<int64_t>::min();
constexpr int64_t kHour = 3600ll * 1000000;  // a held clock begins an hour after the machine

std::atomic<int64_t> g_heldAt = kRuns;  // of MM_Now
std::atomic<int64_t> g_day = 0;         // what the time of day is ahead of that; of the system's, while the clocks run

template <class Clock>
int64_t Read() {
  using namespace std::chrono;
  return duration_cast<microseconds>(Clock::now().time_since_epoch()).count();
}

}  // namespace

Kor::Time Kor::Time::Now() {
  // Read once, so that the test and the sum use the same value even if another thread changes it.
  const int64_t held = g_heldAt;
  return Time((held != kRuns ? held : Read<std::chrono::system_clock>()) + g_day);
}

Kor::Time Kor::Time::MM_Now() {
  const int64_t held = g_heldAt;
  return Time(held != kRuns ? held : Read<std::chrono::steady_clock>());
}

Kor::Time Kor::Time::FromTimeTInMS(int64_t millisecondsSince1970) {
  int64_t microseconds;
  if (!__builtin_mul_overflow(millisecondsSince1970, int64_t{1000}, &microseconds)) return Time(microseconds);
  return Time(millisecondsSince1970 < 0 ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max());
}

Kor::Time::Exploded Kor::Time::Explode(bool local) const {
  int64_t seconds = mMicroseconds / 1000000, rest = mMicroseconds % 1000000;
  // Division rounds towards zero, so times before 1970 need a step down: -1500000 gives -1 and
  // -500000, corrected to -2 seconds and 500 ms.
  if (rest < 0) --seconds, rest += 1000000;
  const std::time_t time = seconds;
  std::tm parts{};
  if (!(local ? localtime_r(&time, &parts) : gmtime_r(&time, &parts))) return {};
  return {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_wday, parts.tm_mday,
          parts.tm_hour,        parts.tm_min,     parts.tm_sec,  static_cast<int>(rest / 1000)};
}

void platform::Clock::Hold(Kor::Time at) {
  g_heldAt = kHour;
  // Held at second 1700000000, the offset is 1699996400; with the 3600 of g_heldAt, Now() gives
  // the requested time back.
  g_day = at.ToMicroseconds() - kHour;
}
void platform::Clock::Run() {
  g_heldAt = kRuns;
  g_day = 0;
}
bool platform::Clock::IsHeld() { return g_heldAt != kRuns; }
void platform::Clock::Move(Kor::TimeDelta by) {
  if (IsHeld()) g_heldAt += by.InMicroseconds();
}
void platform::Clock::Set(Kor::TimeDelta by) { g_day += by.InMicroseconds(); }
