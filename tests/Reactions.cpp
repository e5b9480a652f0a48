// Emojis and feedback that pages send for me.
#include <gmock/gmock.h>

#include "platform/Policy.h"
#include "tests/support/PageTest.h"
#include "vExa/jssdk/EmojiCatalogue.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

struct Reactions : tests::MeetingPageTest {
  std::string React(const std::string& reaction) { return Try("setEmojiReaction", reaction); }
};

TEST_F(Reactions, AreFoundByAnyName) {
  struct Case {
    const char* key;
    EmojiKey kind;
    uint32_t tone;
    const char *emoji, *name, *unicode;
  };
  for (const Case& sought : std::initializer_list<Case>{
           {" ThumbsUp\n", EmojiKey::Name, 4, "👍🏽", "thumbsup_tone3", "U+1F44D U+1F3FD"},
           {"u+1f600", EmojiKey::CodePoints, 2, "😀", "grinning", "U+1F600"},
           {"⭐", EmojiKey::Emoji, 0, "⭐", "star", "U+2B50 U+FE0F"},
           {"heart", EmojiKey::Name, 7, "❤️", "heart", "U+2764 U+FE0F"},
           {"zero", EmojiKey::Name, 0, "0️⃣", "zero", "U+0030 U+FE0F U+20E3"},
           {"U+1F44D U+1F3FB", EmojiKey::CodePoints, 6, "👍🏻", "thumbsup_tone1", "U+1F44D U+1F3FB"},
       }) {
    EmojiInfo found;
    ASSERT_TRUE(FindEmoji(sought.key, sought.kind, sought.tone, found)) << sought.key;
    EXPECT_EQ(found.emoji, sought.emoji);
    EXPECT_EQ(found.name, sought.name);
    EXPECT_EQ(found.unicode, sought.unicode);
  }
  EmojiInfo found;
  EXPECT_FALSE(FindEmoji("U+2B50", EmojiKey::CodePoints, 0, found));

  Text json;
  host.service().GetEmojiCategoryList(json);
  const Json::Value categories = tests::Parse(json.Str())["categories"];
  std::vector<size_t> sizes;
  for (const Json::Value& category : categories) sizes.push_back(category["categoryEmojis"].size());
  EXPECT_THAT(sizes, testing::ElementsAre(143, 123, 60, 86, 32, 117, 245, 13));
  EXPECT_EQ(categories[7]["categoryEmoji"]["name"], "white_flag");
}

TEST_F(Reactions, SayWhatTheyMeanOnce) {
  Change([](platform::MeetingRoom& room) { room.item.anyReaction = true; });
  TryAll({
      {"setEmojiReaction", R"({"skinTone": "light"})", "10002"},
      {"setEmojiReaction", R"({"name": "nothing"})", "10155"},
      {"setEmojiReaction", R"({"name": "clap", "emoji": "👍"})", "10156"},
      {"setEmojiReaction", R"({"name": "clap", "emoji": "👏"})", ""},
      {"setEmojiReaction", R"({"name": "thumbsup", "skinTone": "DARK"})", ""},
      {"setEmojiReaction", R"({"name": "thumbsup", "skinTone": "green"})", ""},
      {"setFeedbackReaction", R"({"feedback": "NONE"})", "10002"},
      {"setFeedbackReaction", R"({"feedback": " raiseHand "})", ""},
      {"removeFeedbackReaction", "{}", ""},
      {"removeAllFeedbackReactions", "{}", ""},
  });
  EXPECT_THAT((*Meeting::Lock())[platform::MeetingPlace::Main].calls,
              testing::ElementsAre("SendReaction 👏", "SendReaction 👍🏿", "SendReaction 👍🏿"));  // the tone is kept
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(Try("removeAllFeedbackReactions"), "10047");
}

}  // namespace
