// The fixture for a test that needs a client: TEST_F(PageCalls, AnswersOnce) with `using PageCalls = tests::HostTest;`
#pragma once

#include <gtest/gtest.h>

#include "tests/support/Host.h"

namespace tests {

struct HostTest : testing::Test {
  Host host;
};

}  // namespace tests
