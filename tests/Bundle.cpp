// The bundle as a client loads it.
#include <gtest/gtest.h>

#include <cstdio>
#include <set>
#include <string>

namespace {

// Whatever else it exported could bind to a namesake in the client.
TEST(Bundle, ExportsItsTwoEntriesOnly) {
  std::set<std::string> exported;
  FILE* symbols = popen("nm -D --defined-only --format=posix " VEXA_BUNDLE, "r");
  ASSERT_NE(symbols, nullptr);
  char name[4096];
  while (std::fscanf(symbols, "%4095s%*[^\n]", name) == 1) exported.insert(name);
  ASSERT_EQ(pclose(symbols), 0);
  EXPECT_EQ(exported, (std::set<std::string>{"InitModule", "TermModule"}));
}

}  // namespace
