#include <gtest/gtest.h>

#include "platform/Time.h"

namespace {

TEST(Clock, StandsStillWhileHeldAndMovesWhenTold) {
  platform::Clock::Hold(Kor::Time::FromTimeTInMS(1700000000123));
  const Kor::Time day = Kor::Time::Now(), before = Kor::Time::MM_Now();
  EXPECT_EQ(day.ToMicroseconds(), 1700000000123000);
  platform::Clock::Move(Kor::TimeDelta::FromSeconds(61));
  platform::Clock::Set(Kor::TimeDelta::FromSeconds(-3600));  // a user sets it; no span changes
  EXPECT_EQ((Kor::Time::MM_Now() - before).InSeconds(), 61);
  EXPECT_EQ((Kor::Time::Now() - day).InSeconds(), 61 - 3600);
  platform::Clock::Run();
  EXPECT_GT(Kor::Time::Now(), day);
}

// Expiries come from outside: no number may wrap into a time that is long past, or long to come.
TEST(Clock, ExplodesAndSaturates) {
  const auto parts = Kor::Time::FromTimeTInMS(951827696789).Explode(false);  // 29 February
  EXPECT_EQ(parts.year * 10000 + parts.month * 100 + parts.dayOfMonth, 20000229);
  EXPECT_EQ(parts.hour * 10000 + parts.minute * 100 + parts.second, 123456);
  EXPECT_EQ(parts.millisecond, 789);
  EXPECT_EQ(parts.dayOfWeek, 2);
  EXPECT_GT(Kor::Time::FromTimeTInMS(INT64_MAX), Kor::Time::Now());
  EXPECT_LT(Kor::Time::FromTimeTInMS(INT64_MIN), Kor::Time());
}

}  // namespace
