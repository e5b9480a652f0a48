// Pages act on other people in the meeting: on those whom they name, and on nobody else.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/meeting/MeetingRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingPlace;
using testing::ElementsAre;

// Ada is participant 2, Ben 3.
struct PagesAndPeople : tests::MeetingPageTest {
  PagesAndPeople() {
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onIncomingParticipantAudioChange"]})"));
    for (int person : {1, ada, ben})
      Meeting::ChangePerson(person, [](ConfUser& user) {
        user.video = {1, 1, 0, 0, 0};
        user.audio = {1, 0};
      });
  }
  static std::vector<platform::SentCommand> Sent() { return (*Meeting::Lock())[MeetingPlace::Main].commands; }
  std::vector<Text> Asked() {
    std::vector<Text> names;
    const JsCallConsentRequest request = std::get<1>(Prompts().back());
    for (const ConsentTargetParticipant& target : request.targetParticipants) names.push_back(target.screenName);
    return names;
  }

  const int ada = Meeting::AddPerson("Ada"), ben = Meeting::AddPerson("Ben");
};

TEST_F(PagesAndPeople, MuteThoseWhomTheyName) {
  const std::string everybody = R"({"audio": false})";
  TryAll({
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": ["{participant-3}", "{participant-2}"]})", ""},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": ["nobody", 5]})", "10002"},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": "{participant-2}"})", "10002"},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_list": ["2"]})", "10002"},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": ["{participant-1}"]})", "10108"},
      {"toggleParticipantMediaAudio", R"({"audio": 0})", "10002"},
  });
  EXPECT_THAT(Asked(), ElementsAre("Ada", "Ben"));
  EXPECT_EQ(Sent().size(), 2u);
  EXPECT_EQ(Try("toggleParticipantMediaAudio", everybody), "");
  EXPECT_EQ(Sent().size(), 3u);

  const std::string id = std::to_string(Meeting::UserId(ada));
  const tests::Reply old =
      page.Call("toggleParticipantMediaAudio", tests::Parse(R"({"audio": false, "user_list": [")" + id + R"("]})"));
  Decide(0);
  host.Run();
  EXPECT_EQ(old.result()["warning"], "parameter participantId  is deprecated for method toggleParticipantMediaAudio");
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_EQ(Try("toggleParticipantMediaAudio", everybody), "10313");
}

TEST_F(PagesAndPeople, SilenceThemForMeOnly) {
  Change([this](platform::MeetingRoom& room) { room.audioLevels = {{Meeting::UserId(ada), 1}, {Meeting::UserId(ben), 1}}; });
  TryAll({
      {"setIncomingParticipantAudioState", R"({"audio": false, "participantUUIDs": ["{participant-2}"]})", ""},
      {"setIncomingParticipantAudioState", R"({"audio": false, "participantUUIDs": {}})", "10002"},
      {"setIncomingParticipantAudioState", R"({"audio": false, "participantUUIDs": ["{participant-2}"]})", ""},
  });
  auto heard = [this](const std::string& args) {
    std::vector<bool> heard;
    const Json::Value answer = page.Call("getIncomingParticipantAudioState", tests::Parse(args)).result();
    for (const Json::Value& participant : answer["participants"]) heard.push_back(participant["audio"].asBool());
    return heard;
  };
  EXPECT_THAT(heard(R"({"participantUUIDs": ["{participant-2}"]})"), ElementsAre(false));
  EXPECT_THAT(heard(R"({"participantUUIDs": ["{participant-3}"]})"), ElementsAre(true));
  EXPECT_EQ(heard("{}").size(), 3u);
  EXPECT_EQ(page.Events("onIncomingParticipantAudioChange").size(), 1u);  // the second time nothing changed
}

TEST_F(PagesAndPeople, StopVideosThatAreOn) {
  Meeting::ChangePerson(ben, [](ConfUser& user) { user.video = {1, 0, 0, 0, 0}; });
  TryAll({
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": []})", "10002"},
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["nobody", 5]})", "10051"},
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["{participant-1}"]})", "10218"},
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["{participant-3}"]})", ""},
  });
  EXPECT_TRUE(Sent().empty());
  EXPECT_EQ(Try("toggleParticipantMediaVideo",
                R"({"video": false, "participantUUIDs": ["{participant-3}", "{participant-2}", "{participant-2}"]})"),
            "");
  EXPECT_EQ(Sent().size(), 1u);
}

TEST_F(PagesAndPeople, LetThemWaitAndComeIn) {
  const char* const kAda = R"({"participantUUID": "{participant-2}"})";
  auto waiting = [this] { return page.Call("getWaitingRoomParticipants").result()["participants"].size(); };
  TryAll({
      {"setWaitingRoomState", R"({"waitingRoom": 1})", "10002"},
      {"setWaitingRoomState", R"({"waitingRoom": true})", ""},
      {"setWaitingRoomState", R"({"waitingRoom": true})", "10234"},
      {"admitParticipantFromWaitingRoom", kAda, "10238"},
      {"putParticipantToWaitingRoom", "{}", "10002"},
      {"putParticipantToWaitingRoom", R"({"participantUUID": "{participant-1}"})", "10239"},
      {"putParticipantToWaitingRoom", kAda, ""},
      {"putParticipantToWaitingRoom", kAda, "10237"},
  });
  EXPECT_EQ(waiting(), 1u);
  EXPECT_EQ(Try("admitParticipantFromWaitingRoom", kAda), "");
  EXPECT_EQ(waiting(), 0u);
  EXPECT_EQ(page.Call("getWaitingRoomState").result()["waitingRoom"], true);
}

// No list is everybody; a spoilt one is nobody.
TEST_F(PagesAndPeople, AskOnlyAttendeesWhomTheyName) {
  EXPECT_EQ(Try("removeWebinarAttendees"), "10002");
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  for (const char* name : {"Cyd", "Dee", "Eve"}) Meeting::AddAttendee(name);
  auto present = [] { return (*Meeting::Lock())[MeetingPlace::Main].attendees.size(); };
  TryAll({
      {"removeWebinarAttendees", R"({"participantUUIDs": [5]})", "10002"},
      {"removeWebinarAttendees", R"({"participantUUIDs": "{participant-4}"})", "10002"},
      {"removeWebinarAttendees", R"({"participantUUIDs": ["{participant-4}", 5]})", ""},
      {"allowAttendeesToSpeak", R"({"participantUUIDs": ["{participant-5}"]})", ""},
      {"qxPromoteToPanelist", R"({"participantUUID": "{participant-2}"})", "10051"},
      {"removeParticipant", R"({"participantUUID": "{participant-2}"})", "10303"},
  });
  EXPECT_EQ(present(), 2u);
  EXPECT_EQ(Try("removeWebinarAttendees", R"({"participantUUIDs": []})"), "");
  EXPECT_EQ(present(), 0u);
}

TEST_F(PagesAndPeople, RenameRecordAndRemove) {
  TryAll({
      {"setScreenName", R"({"screenName": ""})", "10002"},
      {"setScreenName", R"({"screenName": "I"})", ""},
      {"setParticipantScreenName", R"({"screenName": "Ada L.", "participantUUID": "{participant-9}"})", "10002"},
      {"setParticipantScreenName", R"({"screenName": "Ada L.", "participantUUID": "{participant-2}"})", ""},
      {"allowParticipantToRecord", R"({"participantUUID": "{participant-2}", "action": "GRANT"})", ""},
      {"allowParticipantToRecord", R"({"participantUUID": "{participant-2}", "action": "grant"})", "10050"},
      {"allowParticipantToRecord", R"({"participantUUID": "{participant-3}", "action": "revoke"})", "10052"},
      {"sendKeypadControls", R"({"participantUUID": "{participant-2}", "keypadCode": "##"})", "10002"},
      {"sendKeypadControls", R"({"participantUUID": "{participant-2}", "keypadCode": "#"})", ""},
      {"removeParticipant", R"({"participantUUID": "nobody"})", "10302"},
      {"removeParticipant", R"({"participantUUID": "{participant-3}"})", ""},
      {"getMeetingParticipantsEmail", R"({"reasonForAsking": "lunch"})", ""},
  });
  std::vector<std::string> names;
  const Json::Value answer = page.Call("getMeetingParticipants").result();
  for (const Json::Value& participant : answer["participants"]) names.push_back(participant["screenName"].asString());
  EXPECT_THAT(names, ElementsAre("Ada L.", "I"));
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 1u);
}

TEST_F(PagesAndPeople, LeaveThemAloneWithoutTheHostsRights) {
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = false; });
  TryAll({
      {"toggleParticipantMediaAudio", R"({"audio": false})", "10061"},
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["{participant-2}"]})", "10061"},
      {"setIncomingParticipantAudioState", R"({"audio": false})", ""},
      {"getWaitingRoomParticipants", "{}", "10061"},
      {"putParticipantToWaitingRoom", R"({"participantUUID": "{participant-2}"})", "10061"},
      {"removeParticipant", R"({"participantUUID": "{participant-2}"})", "10061"},
      {"allowParticipantToRecord", R"({"participantUUID": "{participant-2}", "action": "grant"})", "10061"},
  });
  EXPECT_TRUE(Sent().empty());
}

}  // namespace
