#include "platform/Time.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <limits>

namespace {

constexpr int64_t kRuns = std::numeric_limits<int64_t>::min();
std::atomic<int64_t> g_heldAt = kRuns;
std::atomic<int64_t> g_setBy = 0;  // the time of day, against the steady hand

Kor::Time Steady() {
  const int64_t held = g_heldAt;
  if (held != kRuns) return Kor::Time::FromMicroseconds(held);
  using namespace std::chrono;
  return Kor::Time::FromMicroseconds(duration_cast<microseconds>(system_clock::now().time_since_epoch()).count());
}

}  // namespace

Kor::Time Kor::Time::Now() { return Steady() + TimeDelta::FromMicroseconds(g_setBy); }
Kor::Time Kor::Time::MM_Now() { return Steady(); }

Kor::Time Kor::Time::FromTimeTInMS(int64_t millisecondsSince1970) {
  int64_t microseconds;
  if (!__builtin_mul_overflow(millisecondsSince1970, int64_t{1000}, &microseconds)) return Time(microseconds);
  return Time(millisecondsSince1970 < 0 ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max());
}

Kor::Time::Exploded Kor::Time::Explode(bool local) const {
  int64_t seconds = mMicroseconds / 1000000, rest = mMicroseconds % 1000000;
  if (rest < 0) --seconds, rest += 1000000;
  const std::time_t time = seconds;
  std::tm parts{};
  if (!(local ? localtime_r(&time, &parts) : gmtime_r(&time, &parts))) return {};
  return {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_wday, parts.tm_mday,
          parts.tm_hour,        parts.tm_min,     parts.tm_sec,  static_cast<int>(rest / 1000)};
}

void platform::Clock::Hold(Kor::Time at) {
  g_heldAt = at.ToMicroseconds();
  g_setBy = 0;
}
void platform::Clock::Run() { g_heldAt = kRuns; }
bool platform::Clock::IsHeld() { return g_heldAt != kRuns; }
void platform::Clock::Move(Kor::TimeDelta by) {
  if (IsHeld()) g_heldAt += by.InMicroseconds();
}
void platform::Clock::Set(Kor::TimeDelta by) { g_setBy += by.InMicroseconds(); }
