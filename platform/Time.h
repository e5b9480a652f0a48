// The client's two clocks, in microseconds.
#pragma once

#include <compare>
#include <cstdint>

namespace Kor {

class TimeDelta {
 public:
  constexpr TimeDelta() = default;
  static constexpr TimeDelta FromSeconds(int64_t seconds) { return TimeDelta(seconds * 1000000); }
  static constexpr TimeDelta FromMilliseconds(int64_t milliseconds) { return TimeDelta(milliseconds * 1000); }
  static constexpr TimeDelta FromMicroseconds(int64_t microseconds) { return TimeDelta(microseconds); }

  constexpr int64_t InSeconds() const { return mMicroseconds / 1000000; }  // whole ones
  constexpr int64_t InMilliseconds() const { return mMicroseconds / 1000; }
  constexpr int64_t InMicroseconds() const { return mMicroseconds; }

  friend constexpr auto operator<=>(TimeDelta, TimeDelta) = default;
  friend constexpr TimeDelta operator+(TimeDelta a, TimeDelta b) { return TimeDelta(a.mMicroseconds + b.mMicroseconds); }
  friend constexpr TimeDelta operator-(TimeDelta a, TimeDelta b) { return TimeDelta(a.mMicroseconds - b.mMicroseconds); }

 private:
  explicit constexpr TimeDelta(int64_t microseconds) : mMicroseconds(microseconds) {}
  int64_t mMicroseconds = 0;
};

class Time {
 public:
  struct Exploded {
    int year = 0;
    int month = 0;      // 1 to 12
    int dayOfWeek = 0;  // 0 is Sunday
    int dayOfMonth = 0;
    int hour = 0;
    int minute = 0;
    int second = 0;
    int millisecond = 0;
  };

  constexpr Time() = default;  // zero: "not set"
  static Time Now();           // since 1970, as far as the user or the network has set it right
  // For spans that we measure: it never jumps, and its zero is its own. Times from elsewhere mean nothing to it.
  static Time MM_Now();
  // Saturates: a time too far away to be held is the last one that can be.
  static Time FromTimeTInMS(int64_t millisecondsSince1970);
  static constexpr Time FromMicroseconds(int64_t microsecondsSince1970) { return Time(microsecondsSince1970); }

  constexpr int64_t ToMicroseconds() const { return mMicroseconds; }
  constexpr bool IsZero() const { return mMicroseconds == 0; }
  Exploded Explode(bool local) const;

  friend constexpr auto operator<=>(Time, Time) = default;
  friend constexpr TimeDelta operator-(Time a, Time b) {
    return TimeDelta::FromMicroseconds(a.mMicroseconds - b.mMicroseconds);
  }
  friend constexpr Time operator+(Time a, TimeDelta b) { return Time(a.mMicroseconds + b.InMicroseconds()); }
  friend constexpr Time operator-(Time a, TimeDelta b) { return Time(a.mMicroseconds - b.InMicroseconds()); }

 private:
  explicit constexpr Time(int64_t microseconds) : mMicroseconds(microseconds) {}
  int64_t mMicroseconds = 0;
};

}  // namespace Kor

namespace platform {

// The clocks' hands. They run by themselves until they are held; held clocks move only when they are told to.
struct Clock {
  static void Hold(Kor::Time at);
  static void Run();
  static bool IsHeld();
  // Moves held clocks forward. Timers and tasks come due through platform::Advance, which calls this.
  static void Move(Kor::TimeDelta by);
  // Sets the time of day forward, or back, as a user does. No span changes.
  static void Set(Kor::TimeDelta by);
};

}  // namespace platform
