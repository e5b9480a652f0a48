// Pages ask how the meeting's window shows the meeting, and for another view.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

struct MeetingWindow : tests::MeetingPageTest {
  MeetingWindow() {
    host.ui->On(&IVexaServiceUISink::GetMeetingViewStates, [this](std::set<int32_t>& states) { states = shown; });
    host.ui->On(&IVexaServiceUISink::IsInGalleryView, [this] { return shown.contains(2); });
    host.ui->On(&IVexaServiceUISink::IsGalleryOrderAvailable, [this] { return shown.contains(2); });
    host.ui->On(&IVexaServiceUISink::GetGalleryTotalPages,
                [](const Text&, const J2CAPIInfo&, uint32_t& pages) { pages = 3; });
    host.ui->On(&IVexaServiceUISink::GetGalleryOrder, [this](std::vector<uint32_t>& users) { users = order; });
  }
  std::string Refusal(const char* wish) {
    const tests::Reply reply = page.Call("setMeetingView", tests::Parse(wish));
    return reply.arrived() ? reply.error() : "later";
  }
  std::set<int32_t> shown = {1};
  std::vector<uint32_t> order = {9, Meeting::UserId(1)};  // nobody has the id 9
};

TEST_F(MeetingWindow, ChangesItsViewWhereItCan) {
  struct Case {
    std::set<int32_t> shown;
    const char *wish, *answer;
  };
  for (const Case& wish : std::initializer_list<Case>{
           {{1}, R"({"view": ""})", "10002"},
           {{1}, R"({"view": "Gallery", "fullScreen": true})", "10002"},
           {{1}, R"({"view": "gallery"})", "later"},
           {{2}, R"({"view": "gallery"})", "10117"},
           {{1}, R"({"view": "standard"})", "10112"},
           {{1}, R"({"fullScreen": false})", "10117"},
           {{1, 6}, R"({"fullScreen": false})", "later"},
           {{1, 18}, R"({"fullScreen": true})", "10116"},
           {{13}, R"({"fullScreen": true})", "10115"},
           {{2}, R"({"followHostsVideoOrder": true})", "later"},
       }) {
    shown = wish.shown;
    EXPECT_EQ(Refusal(wish.wish), wish.answer) << wish.wish;
  }
  shown = {2, 6, 11};
  const Json::Value view = page.Call("getMeetingView").result();
  EXPECT_EQ(view["view"], "gallery");
  EXPECT_TRUE(view["fullScreen"].asBool() && view["sharingContentHighlighted"].asBool() && !view["presenting"].asBool());
}

TEST_F(MeetingWindow, KeepsToWhatTheMeetingAllows) {
  using Room = platform::MeetingRoom;
  constexpr const char* kFollow = R"({"followHostsVideoOrder": true})";
  const struct {
    void (*change)(Room&);
    const char *wish, *answer;
  } cases[] = {
      {[](Room& room) { room.shareSources[1] = 1; }, R"({"view": "gallery"})", "10111"},
      {[](Room& room) { room.shareSources[1] = 1; }, R"({"view": "sidebysideGallery", "fullScreen": true})", "later"},
      {[](Room& room) { room.status.followsHostsVideoOrder = true; }, kFollow, "10117"},
      {[](Room& room) { room.status.isHost = room.users[0].isHost = false; }, kFollow, "10202"},
      {[](Room& room) { room.item.isWebinar = true; }, kFollow, "10115"},
      {[](Room& room) { room.item.isWebinar = room.info.imWebinarAttendee = true; }, R"({"view": "speaker"})", "10116"},
  };
  const Room before = Meeting::Lock()->Here();
  for (const auto& [change, wish, answer] : cases) {
    Change([&](Room& room) { change(room = before); });
    EXPECT_EQ(Refusal(wish), answer) << wish;
  }
  const auto asked = host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI);
  ASSERT_EQ(asked.size(), 1u);
  const JsCallConsentRequest::MeetingView wanted = std::get<2>(asked[0]).meetingView;
  EXPECT_EQ(std::tuple(wanted.view, wanted.fullScreen, wanted.followHost), std::tuple(10u, 1u, 0u));
}

TEST_F(MeetingWindow, TellsTheOrderOfItsGalleryOnce) {
  const auto listen = [&] { page.Call("config", tests::Parse(R"({"js_api_lists": ["onGalleryOrder"]})")); };
  listen();
  shown = {2};
  EXPECT_EQ(page.Call("getGalleryOrderList").result(), tests::Parse(R"({"participantUUIDs": ["{participant-1}"]})"));
  host.service().TriggerJsEventOnGalleryOrder();
  EXPECT_EQ(page.Events("onGalleryOrder").size(), 1u) << "what one page has read is still news for the others";
  order = {Meeting::UserId(Meeting::AddPerson("Ada")), Meeting::UserId(1)};
  for (int i = 0; i < 2; ++i) host.service().TriggerJsEventOnGalleryOrder();
  const std::vector<Json::Value> told = page.Events("onGalleryOrder");
  ASSERT_EQ(told.size(), 2u);
  EXPECT_EQ(told[1]["participantUUIDs"], tests::Parse(R"(["{participant-2}", "{participant-1}"])"));
  Meeting::ChangePerson(2, [](ConfUser& other) { other.participantUUID = "{participant-3}"; });
  host.service().TriggerJsEventOnGalleryOrder();
  EXPECT_EQ(page.Events("onGalleryOrder").size(), 3u) << "in the next room somebody else has that number";
  Meeting::Lock()->Here().info.stateFlag = false;
  host.service().ReloadEnvData();
  listen();
  host.service().TriggerJsEventOnGalleryOrder();
  EXPECT_EQ(page.Events("onGalleryOrder").size(), 4u) << "the next meeting has not been told";
  order = {9};
  EXPECT_EQ(Try("getGalleryOrderList"), "10001");
}

TEST_F(MeetingWindow, TurnsThePagesOfItsGallery) {
  TryAll({{"getGalleryPage", "{}", "10141"}, {"getGalleryOrderList", "{}", "10203"}});
  shown = {2};
  TryAll({{"setGalleryPage", R"({"page": 3})", "10139"},
          {"setGalleryPage", R"({"page": -1})", "10139"},
          {"setGalleryPage", R"({"page": "1"})", "10002"},
          {"setGalleryPage", R"({"page": 2})", ""}});
  EXPECT_EQ(page.Call("getGalleryPage").result()["totalPages"], 3);
  EXPECT_EQ(std::get<2>(host.ui->Calls(&IVexaServiceUISink::SetGalleryPage).at(0)), 2u);
}

}  // namespace
