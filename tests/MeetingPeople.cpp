// Who is who in a meeting.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingPlace;

struct MeetingPeople : tests::MeetingTest {
  std::vector<Text> Listed(uint32_t mode, const std::vector<uint32_t>& ids = {}) {
    std::vector<Text> names;
    for (const MeetingParticipantInfo& info : meeting.GetParticipantList(mode, ids)) names.push_back(info.screenName);
    return names;
  }
};

TEST_F(MeetingPeople, TheListLeavesOutWhoIsNotToBeSeen) {
  EXPECT_THAT(Listed(1), ElementsAre("Ada", "Ben"));
  EXPECT_THAT(Listed(0, {Meeting::UserId(kBen), Meeting::NodeId(kAda), 0}), ElementsAre("Ben"));
  Meeting::ChangePerson(kAda, [](ConfUser& user) { user.isHiddenToo = true; });
  Meeting::MovePerson(kBen, MeetingPlace::WaitingRoom);
  EXPECT_THAT(Listed(1), ElementsAre());
  Change([](platform::MeetingRoom& room) { room.item.isBreakoutRoom = true; });
  EXPECT_THAT(Listed(1), ElementsAre("Ada"));
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.inst.imWebinarAttendee = true; });
  EXPECT_THAT(Listed(1), ElementsAre());
}

// Two guests have no account, which does not make them one person, nor an owner of a meeting without one.
TEST_F(MeetingPeople, GuestsAreNobodysDouble) {
  EXPECT_EQ(meeting.GetMeetingOwnerUserId(), Meeting::UserId(kMe));
  for (int guest : {kAda, kBen}) Meeting::ChangePerson(guest, [](ConfUser& user) { user.accountUserId = {}; });
  EXPECT_FALSE(meeting.IsSameUser(Meeting::NodeId(kAda), Meeting::NodeId(kBen)));
  Meeting::ChangePerson(kMe, [](ConfUser& user) { user.accountUserId = {}; });
  Meeting::Lock()->ownerAccountId = {};
  uint32_t owner = 0;
  EXPECT_EQ(meeting.GetMeetingOwnerUserId(), 0u);
  EXPECT_FALSE(meeting.GetMeetingOwnerIfHost(owner));
  EXPECT_FALSE(meeting.CanViewBreakoutRoomParticipants());
}

TEST_F(MeetingPeople, OneAccountIsOnePerson) {
  Meeting::ChangePerson(kAda, [](ConfUser& user) { user.accountUserId = Meeting::AccountId(kBen); });
  EXPECT_TRUE(meeting.IsSameUser(Meeting::NodeId(kAda), Meeting::NodeId(kBen)));
  EXPECT_FALSE(meeting.IsSameUser(Meeting::NodeId(kAda), Meeting::NodeId(kMe)));
}

TEST_F(MeetingPeople, RolesFollowRights) {
  const uint32_t ada = Meeting::UserId(kAda);
  EXPECT_EQ(meeting.GetUserRole(0), 1u);
  EXPECT_EQ(meeting.GetUserRole(ada), 0u);
  Change([](platform::MeetingRoom& room) {
    room.item.isWebinar = true;
    room.attendees.push_back({Meeting::NodeId(kAda), "ada", Meeting::ParticipantUUID(kAda), "Ada", 1, true, false});
  });
  EXPECT_EQ(meeting.GetUserRole(ada), 3u);
  EXPECT_EQ(meeting.GetUserRole(Meeting::UserId(kBen)), 0u);
  Meeting::ChangePerson(kAda, [](ConfUser& user) { user.hasCoHostPrivilege = true; });
  EXPECT_EQ(meeting.GetUserRole(ada), 2u);
  Meeting::ChangePerson(kMe, [](ConfUser& me) { me.isHost = false; });
  EXPECT_EQ(meeting.GetUserRole(0), 3u);
  Change([](platform::MeetingRoom& room) { room.inst.imWebinarAttendee = true; });
  EXPECT_EQ(meeting.GetUserRole(0), 0u);
}

// What I may offer to others, as bits.
TEST_F(MeetingPeople, WhatIMayOfferDependsOnTheCompany) {
  EXPECT_EQ(meeting.GetMyAppActionMask(false), 3u);
  Meeting::MovePerson(kBen, MeetingPlace::WaitingRoom);
  Meeting::RemovePerson(kAda);
  EXPECT_TRUE(meeting.IsAloneInMeeting());
  EXPECT_EQ(meeting.GetMyAppActionMask(false), 65u);
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  for (auto [level, mask] : std::map<uint32_t, uint32_t>{{0, 0}, {3, 4}, {5, 5}}) {
    Change([=](platform::MeetingRoom& room) { room.status.appSharingLevel = level; });
    EXPECT_EQ(meeting.GetMyAppActionMask(false), mask);
  }
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.status.hasHostPrivilege = true; });
  EXPECT_EQ(meeting.GetMyAppActionMask(false), 0u);
  EXPECT_EQ(meeting.GetMyAppActionMask(true), 25u);
  Change([](platform::MeetingRoom& room) { room.item.invitesPanelistsOnly = true; });
  EXPECT_EQ(meeting.GetMyAppActionMask(true), 9u);
  Change([](platform::MeetingRoom& room) { room.item.blocksApps = true; });
  EXPECT_EQ(meeting.GetMyAppActionMask(true), 0u);
}

// One person may be in both lists, under ids that differ in letter case; what is known of them stays known.
TEST_F(MeetingPeople, InviteesAreMerged) {
  {
    auto state = Meeting::Lock();
    state->encryptedEmails = {{"ada", "enc-ada"}, {"ben", "enc-ben"}};
    state->invitees = {{"old", "ada"}, {"enc-cyd", "cyd"}};
    state->people[1] = {"ADA", "cyd", "ben"};
  }
  EXPECT_THAT(meeting.GetMeetingInviteesList(),
              ElementsAre(MeetingInviteeInfo{"enc-ada", "", "ADA", 1}, MeetingInviteeInfo{"enc-cyd", "", "cyd", 1},
                          MeetingInviteeInfo{"enc-ben", "", "ben", 0}));
}

TEST_F(MeetingPeople, EMailsLeadToTheirUsersAndBack) {
  Text email, confUser;
  std::vector<uint32_t> nodeIds;
  EXPECT_TRUE(meeting.GetEncEmailByUserId(Meeting::UserId(kAda), email));
  EXPECT_TRUE(meeting.GetConfUserIdByUserId(Meeting::UserId(kAda), confUser));
  EXPECT_TRUE(meeting.GetUserByUserEncEmail(email, nodeIds));
  EXPECT_THAT(nodeIds, ElementsAre(Meeting::NodeId(kAda)));
  EXPECT_FALSE(meeting.GetEncEmailByConfUserID("", email));
  EXPECT_EQ(email, Meeting::EncryptedEmail(kAda));
  for (const std::string& line : platform::Logs::Lines()) EXPECT_EQ(line.find(email.Str()), std::string::npos);
}

// A bot speaks for somebody, whom it names by user id.
TEST_F(MeetingPeople, ABotHasAPersonBehindIt) {
  Meeting::ChangePerson(kBen, [](ConfUser& bot) {
    bot.isBot = true;
    bot.botRelatedUserId = Meeting::UserId(kAda);
  });
  EXPECT_EQ(meeting.GetBotRelatedUserName(Meeting::NodeId(kBen)), "Ada");
  EXPECT_EQ(meeting.GetBotRelatedUserName(Meeting::NodeId(kAda)), "");
}

}  // namespace
