// Apps invite participants to open them, share the screen, and talk to their pages on other clients.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

struct Invitations : tests::MeetingPageTest {
  Invitations() {
    for (const char* name : {"Ada", "Ben"}) Meeting::AddPerson(name);
    Meeting::Lock()->answerToken = [this](uint32_t number) { host.core().OnGetMyMeetingUserToken("token", 0, number); };
    Text requestId;
    VexaHead head;
    host.service().GetVexaHead("app-1", head, requestId);  // so that the app's name is known
    host.Run();
  }
  static size_t Sent() { return Meeting::Lock()->invitations.size(); }
};

TEST_F(Invitations, GoToThoseWhomThePageNames) {
  const std::string eleven = [] {
    std::string ids;
    for (int person = 2; person < 13; ++person) {
      if (person > 3) Meeting::AddPerson("Somebody");
      ids += (ids.empty() ? "\"" : ", \"") + Meeting::ParticipantUUID(person).Str() + "\"";
    }
    return R"({"participantUUIDs": [)" + ids + "]}";
  }();
  TryAll({{"sendAppInvitation", "{}", "10002"},
          {"sendAppInvitation", R"({"participantUUIDs": ["nobody", 5]})", "10002"},
          {"sendAppInvitation", eleven.c_str(), "10028"},
          {"sendAppInvitationToMeetingOwner", "{}", "10026"}});  // I am the owner
  EXPECT_EQ(Sent(), 0u);
  const Json::Value answer =
      page.Call("sendAppInvitation",
                tests::Parse(R"({"participantUUIDs": ["{participant-1}", "{participant-2}", "{participant-3}"]})"))
          .result();
  EXPECT_FALSE(answer["invitationUUID"].asString().empty());
  EXPECT_FALSE(answer.isMember("fail_user_list"));
  EXPECT_EQ(Sent(), 2u);
  EXPECT_EQ(Try("sendAppInvitationToAllParticipants"), "");
  EXPECT_EQ(Sent(), 3u);
}

TEST_F(Invitations, AreNoneOfThePagesBusinessWithoutRights) {
  Change([](platform::MeetingRoom& room) { room.item.blocksApps = true; });
  EXPECT_EQ(Try("sendAppInvitationToAllParticipants"), "10027");
  const Json::Value answer =
      page.Call("sendAppInvitation", tests::Parse(R"({"participantUUIDs": ["{participant-2}"]})")).result();
  EXPECT_EQ(answer["fail_user_list"][0], std::to_string(Meeting::UserId(2)));
  EXPECT_EQ(Sent(), 0u);
}

TEST_F(Invitations, AndMessagesAndShares) {
  const std::string large = R"({"payload": {"a": ")" + std::string(1024, 'x') + R"("}})";
  TryAll({{"sendMessage", R"({"payload": "hello"})", "10002"},
          {"sendMessage", large.c_str(), "10229"},
          {"sendMessage", R"({"payload": {"a": 1}})", ""},
          {"shareApp", R"({"action": "dance"})", "10002"},
          {"shareApp", R"({"action": "stop"})", "10024"},
          {"promptShareScreen", R"({"shareWithApp": true})", "10255"},
          {"promptShareScreen", R"({"shareToBreakoutRooms": true})", "10187"},
          {"promptShareScreen", "{}", ""}});
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 1u);
}

}  // namespace
