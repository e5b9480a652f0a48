// The module's singletons live as long as the process, so a second test would fail on what the first has left.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <utility>

namespace {

class OneTestPerProcess : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    if (!std::exchange(mHasBegun, true)) return;
    std::fputs("Each test needs a process of its own: run ./check -R Name, or name one test with --gtest_filter.\n", stderr);
    std::_Exit(EXIT_FAILURE);
  }

  bool mHasBegun = false;
};

const bool g_listens = (testing::UnitTest::GetInstance()->listeners().Append(new OneTestPerProcess), true);

}  // namespace
