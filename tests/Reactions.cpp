// Emojis and feedback that pages send for me.
#include <gmock/gmock.h>

#include "platform/Policy.h"
#include "tests/support/PageTest.h"
#include "vExa/jssdk/EmojiCatalogue.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

struct Reactions : tests::MeetingPageTest {
  static uint32_t FeedbackOf(int person) {
    const uint32_t userId = Meeting::UserId(person);
    for (const auto& user : Meeting::Lock()->Here().users)
      if (user.userId == userId) return user.feedback;
    return 0;
  }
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
    ASSERT_TRUE(FindEmojiInfo(sought.key, sought.kind, sought.tone, found)) << sought.key;
    EXPECT_EQ(found.emoji, sought.emoji);
    EXPECT_EQ(found.name, sought.name);
    EXPECT_EQ(found.unicode, sought.unicode);
  }
  EmojiInfo found;
  EXPECT_FALSE(FindEmojiInfo("U+2B50", EmojiKey::CodePoints, 0, found));

  Text json;
  host.service().GetEmojiCategoryList(json);
  const Json::Value categories = tests::Parse(json.Str())["categories"];
  std::vector<size_t> sizes;
  for (const Json::Value& category : categories) sizes.push_back(category["categoryEmojis"].size());
  EXPECT_THAT(sizes, testing::ElementsAre(143, 123, 60, 86, 32, 117, 245, 13));
  EXPECT_EQ(categories[7]["categoryEmoji"]["name"], "white_flag");
}

TEST_F(Reactions, OfTheToolbarAreKnownByEmojiAndName) {
  for (const char* known : {"👏", "❤️", " Open_Mouth\n", "tada"})
    EXPECT_TRUE(host.service().IsKnownEmoji(known)) << known;
  for (const char* other : {"🐻", "bear", "👍🏿", ""}) EXPECT_FALSE(host.service().IsKnownEmoji(other)) << other;
}

TEST_F(Reactions, SayWhatTheyMeanOnce) {
  Change([](platform::MeetingRoom& room) { room.item.anyReaction = true; });
  TryAll({
      {"setEmojiReaction", R"({"skinTone": "light"})", "10002"},
      {"setEmojiReaction", R"({"name": "nothing"})", "10155"},
      {"setEmojiReaction", R"({"name": "clap", "emoji": ""})", "10155"},
      {"setEmojiReaction", R"({"name": "clap", "emoji": "👍"})", "10156"},
      {"setEmojiReaction", R"({"name": "clap", "emoji": "👏"})", ""},
      {"setEmojiReaction", R"({"name": "thumbsup", "skinTone": " DARK "})", ""},
      {"setEmojiReaction", R"({"name": "thumbsup", "skinTone": "green"})", ""},
  });
  EXPECT_THAT((*Meeting::Lock())[platform::MeetingPlace::Main].calls,
              testing::ElementsAre("SendReaction 👏", "SendReaction 👍🏿", "SendReaction 👍🏿"));  // the tone is kept
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::NotifyVirtualBackgroundChange),
              testing::Contains(testing::FieldsAre(kStateEmojiReaction)).Times(3));
}

// The meeting takes the thumb, and not the bear.
TEST_F(Reactions, FollowTheSwitchesOfTheMeeting) {
  const struct {
    const char* meeting;
    void (*set)(MeetingItemInfo&);
    const char *thumb, *bear, *configuration, *yes;
  } kCases[] = {
      {"usual", [](MeetingItemInfo&) {}, "", "10155", "", ""},
      {"any emoji", [](MeetingItemInfo& item) { item.anyReaction = true; }, "", "", "", ""},
      {"no reactions", [](MeetingItemInfo& item) { item.meetingReactions = false; }, "10153", "10153", "10153", ""},
      {"no feedback", [](MeetingItemInfo& item) { item.feedback = false; }, "", "10155", "", "10127"},
      {"webinar", [](MeetingItemInfo& item) { item.isWebinar = item.anyReaction = true; }, "", "10155", "", "10128"},
      {"webinar without reactions", [](MeetingItemInfo& item) { item.isWebinar = true, item.webinarReactions = false; },
       "10154", "10154", "10154", "10128"},
  };
  const MeetingItemInfo usual = Meeting::Lock()->Here().item;
  for (const auto& row : kCases) {
    SCOPED_TRACE(row.meeting);
    Change([&](platform::MeetingRoom& room) { row.set(room.item = usual); });
    TryAll({
        {"setEmojiReaction", R"({"name": "thumbsup"})", row.thumb},
        {"setEmojiReaction", R"({"name": "bear"})", row.bear},
        {"getEmojiConfiguration", "{}", row.configuration},
        {"setFeedbackReaction", R"({"feedback": "yes"})", row.yes},
        {"setFeedbackReaction", R"({"feedback": "raiseHand"})", ""},
    });
  }
}

TEST_F(Reactions, AreConfiguredByTheMeetingAlone) {
  EXPECT_EQ(page.Call("getEmojiConfiguration").result(), tests::Parse(R"({"skinTone": 1})"));
  Meeting::SetAvailable(platform::MeetingObject::Reactions, false);
  EXPECT_EQ(Try("getEmojiConfiguration"), "10001");
}

TEST_F(Reactions, FeedbackStaysUntilItIsRemoved) {
  EXPECT_EQ(Try("setFeedbackReaction", R"({"feedback": "NONE"})"), "10002");
  for (const auto& [word, value] : {std::pair{" raiseHand ", 1u}, {"speedUp", 4u}, {"AWAY", 9u}}) {
    EXPECT_EQ(Try("setFeedbackReaction", std::string(R"({"feedback": ")") + word + "\"}"), "");
    EXPECT_EQ(FeedbackOf(1), value);
    EXPECT_EQ(Try("removeFeedbackReaction"), "");
    EXPECT_EQ(FeedbackOf(1), 0u) << word;
  }
  const int ada = Meeting::AddPerson("Ada");
  Meeting::ChangePerson(ada, [](auto& user) { user.feedback = 2; });
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(Try("removeAllFeedbackReactions"), "10047");
  EXPECT_EQ(FeedbackOf(ada), 2u);
  Change([](platform::MeetingRoom& room) { room.status.hasHostPrivilege = true; });
  EXPECT_EQ(Try("removeAllFeedbackReactions"), "");
  EXPECT_EQ(FeedbackOf(ada), 0u);
}

}  // namespace
