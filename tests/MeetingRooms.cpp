// I go through the rooms of a meeting, and each question is answered by the room that it is about.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using tests::Meeting;
using tests::MeetingPlace;

struct MeetingRooms : tests::MeetingTest {
  MeetingRooms() {
    Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  }
};

struct Visit {
  MeetingPlace place;
  MeetingPlace active;       // whose meeting it is for the user
  MeetingPlace item;         // whose options count
  MeetingPlace appMessages;  // through which files and invitations go
  MeetingPlace main;         // what the main meeting's instance is at that time
  uint32_t instType;
  bool inBreakout, inGreen, inNew, inWaiting;
};

class EachRoom : public MeetingRooms, public testing::WithParamInterface<Visit> {};

TEST_P(EachRoom, AnswersForItself) {
  const Visit& visit = GetParam();
  if (visit.place == MeetingPlace::ClassicRoom)
    Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = false; });
  Meeting::MoveMe(visit.place);

  EXPECT_EQ(meeting.IsInBreakoutRoom(), visit.inBreakout);
  EXPECT_EQ(meeting.IsInGreenRoom(), visit.inGreen);
  EXPECT_EQ(meeting.IsInNewBreakoutRoom(), visit.inNew);
  EXPECT_EQ(meeting.IsInWaitingRoom(), visit.inWaiting);
  EXPECT_EQ(meeting.GetConfInstType(), visit.instType);
  EXPECT_EQ(meeting.GetMeetingTopic(), Room(visit.active).info.topic);
  EXPECT_EQ(meeting.GetMeetingChatSessionId(), Room(visit.active).chat.sessionId);
  EXPECT_EQ(meeting.GetMeetingChatChannelId(), Room(visit.item).details.chatChannelIds[1]);
  EXPECT_EQ(meeting.GetMyUserId(), Meeting::UserId(kMe, visit.active));
  EXPECT_EQ(meeting.GetMyNodeIdInActiveMeeting(), Meeting::NodeId(kMe, visit.active));
  EXPECT_EQ(meeting.GetMyUserNodeId(), visit.inBreakout && !visit.inNew ? 0 : Meeting::NodeId(kMe));
  EXPECT_EQ(meeting.GetMyParticipantUUID(), Meeting::ParticipantUUID(kMe));
  EXPECT_TRUE(meeting.IsMyself(Meeting::UserId(kMe, visit.active)));
  EXPECT_FALSE(meeting.IsMyself(Meeting::UserId(kAda, visit.active)));

  // A setting of my camera belongs to the room, a setting of the microphone list to the main meeting.
  meeting.SetHDVideo(true);
  meeting.SetOriginalSound(true);
  Text id;
  meeting.UploadMeetingFile("/tmp/photo.bmp", 0, 0, id);
  for (MeetingPlace place :
       {MeetingPlace::Main, MeetingPlace::GreenRoom, MeetingPlace::ClassicRoom, MeetingPlace::NewRoom}) {
    EXPECT_EQ(Room(place).media.hd, place == visit.active);
    EXPECT_EQ(Room(place).media.profile == IConfAudio::kOriginalSound, place == visit.main);
  }
}

constexpr auto kMain = MeetingPlace::Main, kGreen = MeetingPlace::GreenRoom, kClassic = MeetingPlace::ClassicRoom,
               kNew = MeetingPlace::NewRoom;
INSTANTIATE_TEST_SUITE_P(
    Meeting, EachRoom,
    testing::Values(Visit{kMain, kMain, kMain, kMain, kMain, 1, false, false, false, false},
                    Visit{MeetingPlace::WaitingRoom, kMain, kMain, kMain, kMain, 1, false, false, false, true},
                    Visit{kGreen, kGreen, kGreen, kMain, kMain, 4, false, true, false, false},
                    Visit{kClassic, kClassic, kClassic, kClassic, kClassic, 1, true, false, false, false},
                    Visit{kNew, kNew, kNew, kNew, kMain, 5, true, false, true, false}));

// The client knows better than the meeting whether I am in a room of the new kind.
TEST_F(MeetingRooms, WithoutTheClientsSwitchTheMainMeetingAnswers) {
  Meeting::MoveMe(MeetingPlace::NewRoom);
  Meeting::Lock()->breakoutSwitch = false;
  EXPECT_FALSE(meeting.IsInNewBreakoutRoom());
  EXPECT_EQ(meeting.GetMyUserId(), Meeting::UserId(kMe));
}

TEST_F(MeetingRooms, ARoomHasItsOwnIdAndTheMeetingKeepsIts) {
  Meeting::Lock()->myNewRoomId = 70000;  // the low 16 bits count
  EXPECT_EQ(meeting.GetBreakoutRoomId(), "");
  Meeting::MoveMe(MeetingPlace::NewRoom);
  EXPECT_EQ(meeting.GetBreakoutRoomId(), "4464");
  EXPECT_EQ(meeting.GetMeetingUUID(), "uuid-of-main");
  EXPECT_EQ(meeting.GetMainMeetingUUID(), "uuid-of-new");
}

// Somebody who is not in my room is looked for among those of the classic rooms, then in the main meeting.
TEST_F(MeetingRooms, FindsPeopleAcrossRooms) {
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = false; });
  Meeting::MovePerson(kAda, MeetingPlace::ClassicRoom);
  uint32_t userId = 0;
  Text name;
  EXPECT_TRUE(meeting.GetUserByParticipantUUID(Meeting::ParticipantUUID(kAda), name, userId));
  EXPECT_EQ(userId, Meeting::UserId(kAda, MeetingPlace::EveryRoom));
  EXPECT_EQ(name, "Ada");
  EXPECT_FALSE(meeting.GetVisibleUserIdByParticipantUUID(Meeting::ParticipantUUID(kAda), userId));
}

// A host stays one in every room, although the ids there are others.
TEST_F(MeetingRooms, RightsComeAlong) {
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  Meeting::ChangePerson(kAda, [](ConfUser& user) { user.isCoHost = true; });
  Meeting::MovePerson(kAda, MeetingPlace::NewRoom);
  for (MeetingPlace place : {MeetingPlace::GreenRoom, MeetingPlace::NewRoom}) {
    Meeting::MoveMe(place);
    platform::WaitUntilIdle();
    EXPECT_EQ(meeting.HandleAttendeesToSpeak(true, {}), 0);
  }
  EXPECT_EQ(meeting.GetUserRole(Meeting::UserId(kAda, MeetingPlace::NewRoom)), 2u);
  EXPECT_EQ(meeting.GetUserRole(Meeting::UserId(kMe, MeetingPlace::NewRoom)), 1u);
  EXPECT_EQ(meeting.GetUserRole(Meeting::UserId(99)), 0u);
}

// In a breakout room of the new kind a person is known by the id there and by the one in the main meeting.
TEST_F(MeetingRooms, KnowsTheIdsOfBothRooms) {
  Meeting::MovePerson(kAda, MeetingPlace::NewRoom);
  Meeting::MoveMe(MeetingPlace::NewRoom);
  for (MeetingPlace known : {MeetingPlace::Main, MeetingPlace::NewRoom}) {
    Text uuid;
    EXPECT_TRUE(meeting.GetParticipantUUIDByUserId(Meeting::UserId(kAda, known), uuid));
    EXPECT_EQ(uuid, Meeting::ParticipantUUID(kAda));
    EXPECT_EQ(meeting.GetUserScreenName(Meeting::UserId(kAda, known)), "Ada");
  }
  uint32_t there = 0;
  EXPECT_TRUE(meeting.ConvertUserIdForConfInst(kConfInstNewBreakoutRoom, 0, Meeting::UserId(kAda), there));
  EXPECT_EQ(there, Meeting::UserId(kAda, MeetingPlace::NewRoom));
  EXPECT_FALSE(meeting.ConvertUserIdForConfInst(kConfInstNewBreakoutRoom, 0, Meeting::UserId(kBen), there));
  EXPECT_TRUE(meeting.ConvertUserIdForConfInst(kConfInstMain, 0, Meeting::NodeId(kBen), there));
  EXPECT_EQ(there, Meeting::UserId(kBen));
}

}  // namespace
