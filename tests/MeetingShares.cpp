// What the meeting's delegate says of the chat, of what is shared, and of the apps with access to the meeting's content.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using tests::Meeting;
using tests::MeetingPlace;

struct MeetingShares : tests::MeetingTest {};

TEST_F(MeetingShares, AMeetingWithoutChatSaysSo) {
  Text messageId, channelId;
  Meeting::Lock()->refuses = true;
  Meeting::Lock()->businessState = IBusinessHelper::kNoChat;
  EXPECT_EQ(meeting.SendMeetingChatMessage("hello", {}, {}, 0, messageId, channelId), 10286);
  Meeting::Lock()->refuses = false;
  EXPECT_EQ(meeting.SendMeetingChatMessage("psst", {}, {}, Meeting::NodeId(kAda), messageId, channelId), 0);
  EXPECT_FALSE(messageId.IsEmpty());
  EXPECT_EQ(Meeting::Lock()->chatMessages.back().delivery, 3u) << "to her alone";
}

TEST_F(MeetingShares, TheSharerIsKnownInEveryRoom) {
  EXPECT_FALSE(meeting.IsActiveSharer(0));
  Change([](platform::MeetingRoom& room) { room.share.soundSharerId = Meeting::UserId(kAda); });
  EXPECT_TRUE(meeting.IsActiveSharer(Meeting::UserId(kAda, MeetingPlace::NewRoom)));
  EXPECT_FALSE(meeting.IsActiveSharer(Meeting::UserId(kBen)));
}

TEST_F(MeetingShares, AnAppIsListedForEachWhoLetItIn) {
  Meeting::ChangePerson(kBen, [](ConfUser& bot) {
    bot.isBot = true;
    bot.botRelatedUserId = Meeting::UserId(kAda);
  });
  Change([](platform::MeetingRoom& room) {
    room.contentApps = {{.kind = 1,
                         .appId = "notes",
                         .participantUUIDs = {Meeting::ParticipantUUID(kBen), Meeting::ParticipantUUID(kAda), "{gone}"}}};
  });
  std::vector<LvsxAANAppInfo> apps;
  meeting.UpdateUserAuthorizerUserName(0, apps);
  meeting.UpdateUserAuthorizerUserName(1, apps);  // there is no such app
  std::vector<Text> listed;
  for (const LvsxAANAppInfo& app : apps) listed.push_back(app.appId + ":" + app.ownerName + ":" + app.extraText2);
  EXPECT_THAT(listed, testing::ElementsAre("notes:Ben:Ada", "notes:Ada:", "notes::"));
}

}  // namespace
