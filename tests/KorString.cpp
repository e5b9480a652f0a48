/*
 * Pins down how Text compares, replaces and trims, at the edges where null, empty or embedded zero
 * characters matter.
 */
#include "platform/KorString.h"

#include <gtest/gtest.h>

namespace {

// The rules on which every map keyed by text stands.
TEST(KorString, ComparesAsTheMapsNeedIt) {
  const char* none = nullptr;
  EXPECT_EQ(Text().Compare(none), 0);
  EXPECT_EQ(Text().Compare("a"), -1);
  EXPECT_EQ(Text("a").Compare(none), 1);
  EXPECT_GT(Text("a").Compare(""), 0);
  EXPECT_LT(Text("B").Compare("a"), 0);
  EXPECT_EQ(Text("QuoL").CompareNoCase("qUOl"), 0);
  // The zero character does not end the comparison; the third one decides.
  EXPECT_NE(Text("a\0b", 3), Text("a\0c", 3));
}

// Inserted text is not searched again, an empty pattern changes nothing, and a null replacement
// deletes.
TEST(KorString, ReplacesEachOccurrenceOnce) {
  struct {
    const char *text, *pattern, *replacement, *expected;
  } cases[] = {
      {"aaa", "a", "aa", "aaaaaa"}, {"aaa", "", "b", "aaa"}, {"a-b-c", "-", nullptr, "abc"}, {"abab", "ab", "b", "bb"}};
  for (const auto& c : cases) {
    Text text = c.text;
    text.Replace(c.pattern, c.replacement);
    EXPECT_EQ(text, c.expected) << c.text << " / " << c.pattern;
  }
}

// A vertical tab is no blank and also shields the space behind it.
TEST(KorString, TrimsFourKindsOfBlanksOnly) {
  struct {
    const char *text, *expected;
  } cases[] = {{" \t\r\nx y \n", "x y"}, {"\v x", "\v x"}, {" \t ", ""}, {"", ""}};
  for (const auto& c : cases) {
    Text text = c.text;
    text.Trim();
    EXPECT_EQ(text, c.expected);
  }
}

}  // namespace
