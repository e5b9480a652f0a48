// Breakout rooms of both kinds.
#include <json/json.h>

#include "tests/support/MeetingTest.h"
#include "vExa/core/VexaUtil.h"

namespace {

using namespace quol_apps;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingObject;
using tests::MeetingPlace;
using Action = platform::MeetingState::RoomAction;

// The classic kind is in use unless a test says otherwise.
struct BreakoutRooms : tests::MeetingTest {
  const Text ada = Meeting::ParticipantUUID(kAda), ben = Meeting::ParticipantUUID(kBen);

  static void UseNewKind() {
    Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  }
  Json::Value List() {
    Text json;
    Json::Value rooms;
    EXPECT_TRUE(meeting.GetBreakoutRoomsJson(meeting.GetBreakoutRoomCount(), json));
    VexaUtil::ParseJsonData(json, rooms, true);
    return rooms;
  }
  std::vector<std::vector<Text>> People() {
    std::vector<std::vector<Text>> people;
    for (const ClassicBreakoutRoom& room : Meeting::Lock()->classicRooms) {
      people.emplace_back();
      for (const ClassicBreakoutUser& user : room.users) people.back().push_back(user.participantUUID);
    }
    return people;
  }
  std::vector<Action> Actions() { return std::exchange(Meeting::Lock()->roomActions, {}); }
};

TEST_F(BreakoutRooms, ParticipantsAreDealtOutEvenly) {
  for (const char* name : {"Cyd", "Dee", "Eve", "Fay", "Gil"}) Meeting::AddPerson(name);
  auto id = [](int person) { return Meeting::ParticipantUUID(person); };
  EXPECT_EQ(meeting.CreateClassicBreakoutRooms(3, "automatically", {}), 0);
  EXPECT_THAT(People(), ElementsAre(ElementsAre(id(2), id(3), id(4)), ElementsAre(id(5), id(6)), ElementsAre(id(7), id(8))));
  EXPECT_EQ(List()["rooms"][1]["name"], "Room 2");
  EXPECT_THAT(Actions(), ElementsAre(Action{1, "", "", 1}));

  EXPECT_EQ(meeting.CreateClassicBreakoutRooms(0, "participantsChoose", {"Left", "Right"}), 0);
  EXPECT_THAT(People(), ElementsAre(ElementsAre(), ElementsAre()));
  EXPECT_EQ(Meeting::Lock()->classicOptions.words[6], 1u);
}

TEST_F(BreakoutRooms, RefusesRoomsThatCannotBe) {
  for (bool isNew : {false, true}) {
    if (isNew) UseNewKind();
    auto create = [&](uint32_t count, const char* assignment, std::vector<Text> names) {
      return isNew ? meeting.CreateBreakoutRooms("request", count, assignment, names)
                   : meeting.CreateClassicBreakoutRooms(count, assignment, names);
    };
    EXPECT_EQ(create(51, "manually", {}), 10095);
    EXPECT_EQ(create(2, "manually", {"one", "two", "three"}), 10122);
    EXPECT_EQ(create(2, "Manually", {}), 10096);
    Meeting::Lock()->breakoutState = 2;
    EXPECT_EQ(create(2, "manually", {}), 10091);
    Meeting::Lock()->breakoutState = 1;
  }
}

TEST_F(BreakoutRooms, MovesAParticipantFromRoomToRoom) {
  meeting.CreateClassicBreakoutRooms(2, "manually", {});
  const Text first = "{room-1}", second = "{room-2}";
  Actions();
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom(first, ada), 0);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom(second, ada), 0);
  EXPECT_THAT(People(), ElementsAre(ElementsAre(), ElementsAre(ada)));
  EXPECT_THAT(Actions(), ElementsAre(Action{6, first, ada, 0}, Action{7, first, ada, 0}, Action{6, second, ada, 0}));

  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom("", ada), 0);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom("", ada), 10078);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom("{room-9}", ada), 10093);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom(first, Meeting::ParticipantUUID(kMe)), 10047);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom(first, "nobody"), 10047);
}

// Room numbers of the new kind have 16 bits; a longer one is no room.
TEST_F(BreakoutRooms, OfTheNewKindHaveNumbersAndLimits) {
  UseNewKind();
  Meeting::Lock()->newRooms = {{1, {}, true, "%d. %s room", 7, 1, {}}, {2, "Quiet", false, {}, 0, 0, {}}};
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom("1", ada), 0);
  EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom("1", ben), 10103);  // it is full
  for (const char* id : {"65537", "x", "3", "-1"}) EXPECT_EQ(meeting.AssignParticipantToBreakoutRoom(id, ben), 10093);

  const Json::Value list = List();
  EXPECT_EQ(list["rooms"][0]["name"], "7. %s room");
  EXPECT_EQ(list["rooms"][0]["breakoutRoomId"], "1");
  EXPECT_EQ(list["rooms"][0]["participants"][0]["participantUUID"], ada.Str());
  EXPECT_EQ(list["rooms"][0]["participants"][0]["participantStatus"], "assigned");
  EXPECT_EQ(list["unassigned"].size(), 2u);  // Ben and I
  EXPECT_EQ(list["state"], "closed");
}

// Who may not see the others sees rooms without people.
TEST_F(BreakoutRooms, PeopleAreShownToWhomTheyMayBe) {
  meeting.CreateClassicBreakoutRooms(1, "automatically", {});
  Meeting::Lock()->ownerAccountId = Meeting::AccountId(kAda);
  EXPECT_TRUE(List()["rooms"][0]["participants"].empty());
  EXPECT_TRUE(List()["unassigned"].empty());
  Change([](platform::MeetingRoom& room) { room.details.breakoutSwitches = MeetingDetailsInfo::kViewParticipants; });
  Meeting::ChangePerson(kMe, [](ConfUser& me) { me.hasCoHostPrivilege = true; });
  EXPECT_EQ(List()["rooms"][0]["participants"].size(), 2u);
}

TEST_F(BreakoutRooms, OpenOnceAndCloseOnce) {
  EXPECT_EQ(meeting.OpenBreakoutRooms(), 10065);
  meeting.CreateClassicBreakoutRooms(1, "manually", {});
  EXPECT_EQ(meeting.CloseBreakoutRooms(), 10092);
  Meeting::Lock()->roomsReady = false;
  EXPECT_EQ(meeting.OpenBreakoutRooms(), 10289);
  Meeting::Lock()->roomsReady = true;
  EXPECT_EQ(meeting.OpenBreakoutRooms(), 0);
  EXPECT_EQ(meeting.OpenBreakoutRooms(), 10121);
  EXPECT_EQ(meeting.RenameBreakoutRoom("{room-1}", "Other"), 10091);

  EXPECT_TRUE(meeting.JoinBreakoutRoom("{room-1}"));
  EXPECT_TRUE(meeting.IsInBreakoutRoom());
  EXPECT_TRUE(meeting.LeaveBreakoutRoom());
  EXPECT_FALSE(meeting.IsInBreakoutRoom());
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(meeting.CloseBreakoutRooms(), 10001);
  Meeting::Lock()->refuses = false;
  EXPECT_EQ(meeting.CloseBreakoutRooms(), 0);
}

TEST_F(BreakoutRooms, OptionsAreWrittenWhenTheyChange) {
  UseNewKind();
  BreakoutRoomConfig config;
  EXPECT_TRUE(meeting.GetBreakoutRoomConfig(config));
  EXPECT_EQ(config.closeAfter, 1800u);
  EXPECT_EQ(meeting.SetBreakoutRoomConfig(config), 0);
  EXPECT_TRUE(Room().calls.empty());
  config.closeAfter = 90;
  config.countDown = 10;
  EXPECT_EQ(meeting.SetBreakoutRoomConfig(config), 0);
  EXPECT_EQ(Meeting::Lock()->newOptions.closeAfterMinutes, 1u);
  EXPECT_TRUE(Meeting::Lock()->newOptions.countsDown);
  Meeting::SetAvailable(MeetingObject::BreakoutEditor, false);
  EXPECT_EQ(meeting.SetBreakoutRoomConfig(config), 10099);
}

// Without the editor nothing can be renamed, and nobody is told that something was.
TEST_F(BreakoutRooms, ARenameThatCannotBeIsNoSuccess) {
  UseNewKind();
  Meeting::Lock()->newRooms = {{1, "Old", false, {}, 0, 0, {}}};
  EXPECT_EQ(meeting.RenameBreakoutRoom("2", "New"), 10093);
  Meeting::SetAvailable(MeetingObject::BreakoutEditor, false);
  EXPECT_EQ(meeting.RenameBreakoutRoom("1", "New"), 10098);
  EXPECT_TRUE(Actions().empty());
  Meeting::SetAvailable(MeetingObject::BreakoutEditor, true);
  EXPECT_EQ(meeting.RenameBreakoutRoom("1", "New"), 0);
  EXPECT_EQ(List()["rooms"][0]["name"], "New");
  EXPECT_TRUE(Actions().empty());  // they are the classic rooms'
}

}  // namespace
