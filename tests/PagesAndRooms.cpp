// Pages manage breakout rooms of both kinds in the same way.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"

namespace {

using platform::Meeting;
using platform::MeetingPlace;

struct PagesAndRooms : tests::MeetingPageTest, testing::WithParamInterface<bool> {
  PagesAndRooms() {
    Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = GetParam(); });
  }
  Json::Value Rooms() { return page.Call("getBreakoutRoomList").result(); }
  std::string Id(int room) { return Rooms()["rooms"][room]["breakoutRoomId"].asString(); }
  std::string Assign(const std::string& person, int room) {
    return Try("assignParticipantToBreakoutRoom", R"({"uuid": ")" + Id(room) + R"(", )" + person + "}");
  }

  const int ada = Meeting::AddPerson("Ada");
};
INSTANTIATE_TEST_SUITE_P(BothKinds, PagesAndRooms, testing::Bool(),
                         [](const auto& kind) { return kind.param ? "New" : "Classic"; });

TEST_P(PagesAndRooms, FromTheFirstToTheLast) {
  TryAll({
      {"getBreakoutRoomList", "{}", "10065"},
      {"createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 0})", "10002"},
      {"createBreakoutRooms", R"({"assign": "manually", "names": ["One", 2]})", "10002"},
      {"createBreakoutRooms", R"({"assign": "somehow", "numberOfRooms": 2})", "10096"},
      {"createBreakoutRooms", R"({"assign": "manually", "names": ["Left", "Right"]})", ""},
      {"addBreakoutRoom", R"({"name": "Third"})", ""},
      {"renameBreakoutRoom", R"({"name": "x"})", "10002"},
      {"changeBreakoutRoom", R"({"action": "leave"})", "10092"},
  });
  EXPECT_EQ(Try("renameBreakoutRoom", R"({"name": "Middle", "uuid": ")" + Id(1) + R"("})"), "");
  EXPECT_EQ(Try("deleteBreakoutRoom", R"({"uuid": ")" + Id(2) + R"("})"), "");
  ASSERT_EQ(Rooms()["rooms"].size(), 2u);
  EXPECT_EQ(Rooms()["rooms"][1]["name"], "Middle");

  EXPECT_EQ(Assign(R"("participantUUID": "nobody")", 0), "10002");
  EXPECT_EQ(Assign(R"("participantUUID": "{participant-2}")", 0), "");
  EXPECT_EQ(Rooms()["rooms"][0]["participants"][0]["displayName"], "Ada");
  EXPECT_EQ(Assign(R"("participantId": ")" + std::to_string(Meeting::UserId(ada)) + R"(")", 1), "");
  EXPECT_EQ(Rooms()["rooms"][1]["participants"].size(), 1u);

  TryAll({{"openBreakoutRooms", "{}", ""}, {"configureBreakoutRooms", "{}", "10091"}, {"openBreakoutRooms", "{}", "10121"}});
  EXPECT_EQ(Rooms()["state"], "open");
  TryAll(
      {{"changeBreakoutRoom", R"({"action": "join"})", "10002"}, {"changeBreakoutRoom", R"({"action": "jump"})", "10002"}});
  EXPECT_EQ(Try("closeBreakoutRooms"), "");
}

// Minutes go in, seconds come out. What can't be is left alone.
TEST_P(PagesAndRooms, TakeOptions) {
  EXPECT_EQ(Try("configureBreakoutRooms"), "10065");
  EXPECT_EQ(Try("createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})"), "");
  const auto set = [this](const char* options) {
    return page.Call("configureBreakoutRooms", tests::Parse(options)).result();
  };
  EXPECT_EQ(set(R"({"closeAfter": 5, "countDown": 30, "allowParticipantsChooseRoom": true})")["closeAfter"], 300);
  const Json::Value kept = set(R"({"closeAfter": -1, "countDown": 20, "allowParticipantsChooseRoom": 0})");
  EXPECT_EQ(kept["closeAfter"], 300);
  EXPECT_EQ(kept["countDown"], 30);
  EXPECT_EQ(kept["allowParticipantsChooseRoom"], 1);
  EXPECT_FALSE(set(R"({"closeAfter": 0})").isMember("closeAfter"));
}

TEST_P(PagesAndRooms, BelongToWhoeverMayManageThem) {
  Meeting::Lock()->canManage = false;
  EXPECT_EQ(Try("createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})"), "10047");
}

}  // namespace
