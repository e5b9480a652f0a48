// Small helpers for texts, times and tokens.
#include "host/Marketplace.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/CachedRecords.h"

using namespace quol_apps;

namespace {

using UtilityTexts = tests::HostTest;

TEST_F(UtilityTexts, SplitKeepsEmptyPieces) {
  EXPECT_EQ(VexaUtil::SplitString("a,b,", ","), (std::vector<Text>{"a", "b", ""}));
  EXPECT_EQ(VexaUtil::SplitString("", ","), (std::vector<Text>{""}));
}

TEST_F(UtilityTexts, Base64KeepsZeroBytesUnlessCut) {
  Text encoded, bytes;
  ASSERT_TRUE(VexaUtil::Base64Encode("ab\0c", 4, encoded));
  ASSERT_TRUE(VexaUtil::Base64Decode(encoded, bytes, false));
  EXPECT_EQ(bytes.Str(), std::string("ab\0c", 4));
  ASSERT_TRUE(VexaUtil::Base64Decode(encoded, bytes, true));
  EXPECT_EQ(bytes, "ab");
  EXPECT_FALSE(VexaUtil::Base64Decode("", bytes, false));
}

// JSON.stringify writes what a page has left of an emoji as an escape of its own.
TEST_F(UtilityTexts, HalfAnEmojiCostsOneLetter) {
  const std::pair<const char*, const char*> cases[] = {{R"(cut \ud83d)", "cut \xef\xbf\xbd"},
                                                       {R"(\ud83d!\ud83d\ude00)", "\xef\xbf\xbd!\xf0\x9f\x98\x80"},
                                                       {R"(\\ud83d \ud83d)", "\\ud83d \xef\xbf\xbd"},
                                                       {R"(\ud83d\n)", "\xef\xbf\xbd\n"}};
  for (const auto& [json, text] : cases) {
    Json::Value value;
    EXPECT_TRUE(VexaUtil::ParseJsonData("[\"" + Text(json) + "\"]", value, false)) << json;
    EXPECT_EQ(value[0].asString(), text) << json;
  }
}

TEST_F(UtilityTexts, TimesAreUtc) {
  EXPECT_EQ(VexaUtil::FormatDateTime(Kor::Time::FromTimeTInMS(1709622489000)), "2024-03-05T07:08:09Z");
}

TEST_F(UtilityTexts, TokensTellTheirExpiry) {
  VexaAppTokenInfo info;
  const Text token = host::MakeAppToken(60);
  VexaUtil::DecodeAppToken(token, info);
  EXPECT_EQ(info.token, token);
  EXPECT_EQ((info.expireTime - Kor::Time::Now()).InSeconds(), 60);
  for (const char* bad : {"", "a.b", "a.b.c", "e30.e30xx.s", "e30.e30=.s"}) {
    VexaAppTokenInfo none;
    VexaUtil::DecodeAppToken(bad, none);
    EXPECT_TRUE(none.token.IsEmpty()) << bad;
  }
}

TEST_F(UtilityTexts, TelemetryTakesKnownValuesOnly) {
  const std::pair<const char*, bool> cases[] = {
      {R"({"properties":{"productType":1,"eventName":2,"errorReason":"r"}})", true},
      {R"({"properties":{"productType":2,"eventName":2}})", false},
      {R"({"properties":{"productType":1,"eventName":6}})", false},
      {R"({"properties":[]})", false},
      {"[]", false}};
  for (const auto& [params, ok] : cases) {
    VBTelemetryEvent event;
    EXPECT_EQ(VexaUtil::ParseJ2CQxLogVirtualBackgroundTelemetry(params, event), ok) << params;
    EXPECT_EQ(event.eventName, ok ? 442 : 0);
  }
}

}  // namespace
