// What happens in a meeting reaches the pages that want to know, and the meeting's window.
#include "tests/support/MeetingTest.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

using namespace quol_apps;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingPlace;
using tests::Parse;
using UI = IVexaServiceUISink;

struct MeetingEvents : tests::MeetingPageTest {
  MeetingEvents() {
    page.Call("config", Parse(R"({"js_api_lists": ["onWaitingRoomParticipantJoin", "onWaitingRoomParticipantLeave",
                                                   "onMeetingConfigChanged", "onMyUserContextChange"]})"));
    host.RegisterApi("m", "wait", [this](const Text& requestId, const JsApiCallInfo&) { waiting = requestId; });
  }
  IConfAppDelegate& meeting() { return *VexaInterfaceImpl::GetConfAppDelegate(); }

  // A call of the page that the client's own handler leaves open, and its request id.
  std::pair<tests::Reply, Text> OpenCall() {
    tests::Reply reply = page.Call("wait", {}, "m");
    host.Run();
    return {reply, waiting};
  }
  std::vector<std::string> RoomChanges() {
    std::vector<std::string> changes;
    for (const Json::Value& change : page.Events("onMeetingConfigChanged")) changes.push_back(change.toStyledString());
    return changes;
  }

  Text waiting;
  const int ada = Meeting::AddPerson("Ada");
};

TEST_F(MeetingEvents, TellWhoWaitsAndWhoIsAdmitted) {
  Meeting::MovePerson(ada, MeetingPlace::WaitingRoom);
  ASSERT_EQ(page.Events("onWaitingRoomParticipantJoin").size(), 1u);
  EXPECT_EQ(page.Events("onWaitingRoomParticipantJoin")[0]["participant"]["screenName"], "Ada");
  EXPECT_EQ(meeting().AdmitOrPutParticipantToWaitingRoom(Meeting::ParticipantUUID(ada), false), 0);
  EXPECT_EQ(page.Events("onWaitingRoomParticipantLeave").size(), 1u);
}

// The rooms come later, get their names one by one, and only then the page hears of them: once, as its answer.
TEST_F(MeetingEvents, AnswerThePageThatMadeTheRooms) {
  (*Meeting::Lock())[MeetingPlace::Main].item.newBreakoutRooms = true;
  auto [call, requestId] = OpenCall();
  EXPECT_EQ(meeting().CreateBreakoutRooms(requestId, 0, "manually", {"Red", "Blue"}), 0);
  EXPECT_EQ(meeting().GetBreakoutRoomCount(), 0u);
  ASSERT_EQ(call.count(), 1u);
  EXPECT_EQ(call.result()["rooms"][1]["name"], "Blue");
  const size_t told = RoomChanges().size();

  meeting().RenameBreakoutRoom("1", "Green");  // now it is news
  EXPECT_EQ(RoomChanges().size(), told + 1);
  EXPECT_EQ(call.count(), 1u);
}

// One call waits at a time: who is replaced is told, and whoever adds a room gets its id.
TEST_F(MeetingEvents, AnswerEveryPageThatWaitsForRooms) {
  (*Meeting::Lock())[MeetingPlace::Main].item.newBreakoutRooms = true;
  auto [first, firstId] = OpenCall();
  auto [second, secondId] = OpenCall();
  EXPECT_EQ(meeting().CreateBreakoutRooms(firstId, 2, "manually", {}), 0);
  EXPECT_EQ(meeting().AddBreakoutRoom(secondId, "More"), 0);
  EXPECT_EQ(first.error(), "10097");
  EXPECT_EQ(second.result()["uuid"], "3");

  auto [refused, refusedId] = OpenCall();
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(meeting().AddBreakoutRoom(refusedId, "None"), 10097);
  EXPECT_FALSE(refused.arrived());  // the code is the answer
}

TEST_F(MeetingEvents, TellMeMyRole) {
  Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = false, me.isCoHost = true; });
  (*Meeting::Lock())[MeetingPlace::Main].status = {};
  for (uint32_t command : {50, 54})
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(command, Meeting::UserId(1)); });
  Meeting::RaiseUI([&](IKorConfUIAPI& sink) { sink.OnUserEvent(50, Meeting::UserId(ada)); });
  std::vector<std::string> roles;
  for (const Json::Value& event : page.Events("onMyUserContextChange")) roles.push_back(event["role"].asString());
  EXPECT_THAT(roles, ElementsAre("cohost", "coHost"));
}

// The old and the new state of the app that everybody is shown, and what the window is told.
TEST_F(MeetingEvents, TellTheWindowAboutTheSharedApp) {
  struct Case {
    const char *before, *now;
    std::vector<std::tuple<Text, uint32_t, uint32_t, uint32_t>> told;  // app, action, user, last number
  };
  const Case cases[] = {{"1 a 7 0 5;", "", {{"a", 2, 7, 5}}},
                        {"3 a 7 0 5;", "", {{"a", 4, 7, 0}}},
                        {"", "3 a 7 0 5;", {{"a", 3, 7, 5}}},
                        {"5 a 7 8 0;", "3 a 7 0 0;", {}},
                        {"3 a 7 0 0;", "3 b 9 0 0;", {{"a", 4, 9, 0}, {"b", 3, 9, 0}}},
                        {"3 a 7 0 0;", "5 a 7 8 0;", {}}};
  for (const Case& change : cases) {
    SCOPED_TRACE(std::string(change.before) + " -> " + change.now);
    const size_t before = host.ui->Calls(&UI::OnShareAppInfoChanged).size();
    Meeting::RaiseApp(
        [=](QX_MEETING_BRIDGE::IVexasEventSink& sink) { sink.OnShareInfoAttrChange(change.before, change.now); });
    host.Run();
    auto told = host.ui->Calls(&UI::OnShareAppInfoChanged);
    told.erase(told.begin(), told.begin() + static_cast<long>(before));
    EXPECT_EQ(told, change.told);
  }
}

// A shared document: the invited get in as soon as the meeting knows them, the others are refused with the reason.
TEST_F(MeetingEvents, LetTheInvitedIntoMyDocument) {
  const int ben = Meeting::AddPerson("Ben"), cyd = Meeting::AddPerson("Cyd");
  auto invitee = [](int person, const char* email) {
    return MeetingInviteeInfo{Meeting::EncryptedEmail(person), email, Meeting::ConfUserId(person), 0};
  };
  const uint32_t source = Meeting::ShareSourceId(1);
  const CollaborateEntry document{1, "https://docs.example.com/1", "text", "text"};
  FileCollaborationInfo& file = QuolAppDataCache::GetInstance()->mFileCollaborationInfo;
  file.invitees = {invitee(ada, "ada@example.com"), invitee(ben, "ben@example.com"), invitee(cyd, "")};
  file.granted = {{"ada@example.com", ""}};
  file.denied = {{"ben@example.com", "later"}};
  {
    auto state = Meeting::Lock();
    (*state)[MeetingPlace::Main].shareSources = {{source, Meeting::UserId(1)}};
    (*state)[MeetingPlace::Main].calls.clear();
  }
  Meeting::RaiseApp([=](QX_MEETING_BRIDGE::IVexasEventSink& sink) { sink.OnDocPropertyChanged(source, 0, document); });
  host.Run();
  auto line = [&](const char* name, const std::string& rest, int person) {
    return Text(name + std::string(" ") + std::to_string(source) + " " + rest + std::to_string(Meeting::NodeId(person)));
  };
  EXPECT_THAT((*Meeting::Lock())[MeetingPlace::Main].calls,
              ElementsAre(line("SendDocumentGrant", "https://docs.example.com/1 1  ", ada),
                          line("SendDocumentGrant", "https://docs.example.com/1 0 later ", ben),
                          line("RequestDocumentCredentials", "", cyd)));
  EXPECT_EQ(host.ui->Calls(&UI::OnThirdPartyDocPropertyChanged).size(), 1u);
}

// Events of sharing come from the room that I am in, and no longer once I have left it.
TEST_F(MeetingEvents, FollowMeFromRoomToRoom) {
  auto heard = [&](MeetingPlace from) {
    int count = 0;
    Meeting::RaiseShare([&](QX_MEETING_BRIDGE::IQXBMultiShareEventSink&) { ++count; }, from);
    host.Run();
    return count;
  };
  EXPECT_EQ(heard(MeetingPlace::GreenRoom), 0);
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  host.Run();
  EXPECT_EQ(heard(MeetingPlace::GreenRoom), 1);
  EXPECT_EQ(heard(MeetingPlace::Main), 1);
  Meeting::MoveMe(MeetingPlace::Main);
  host.Run();
  EXPECT_EQ(heard(MeetingPlace::GreenRoom), 0);
}

}  // namespace
