// Pages act on other people in the meeting: on those whom they name, and on nobody else.
#include <gmock/gmock.h>

#include "tests/support/MainClientOfMeetingTest.h"
#include "vExa/meeting/MeetingRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingPlace;
using testing::ElementsAre;

// Ada is participant 2, Ben 3.
struct PagesAndPeople : tests::MainClientOfMeetingTest {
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
  EXPECT_THAT(heard("{}"), ElementsAre(false, true, false));  // I am the last of everybody, and the first by my id
  EXPECT_THAT(heard(R"({"participantUUIDs": ["{participant-3}", "{participant-1}"]})"), ElementsAre(false, true));

  Change([this](platform::MeetingRoom& room) { room.audioLevels[Meeting::UserId(ada)] = 1; });
  Meeting::Lock()->refusedIds = {Meeting::UserId(ben)};
  EXPECT_EQ(Try("setIncomingParticipantAudioState", R"({"audio": false})"), "10120");
  const std::vector<Json::Value> events = page.Events("onIncomingParticipantAudioChange");
  ASSERT_EQ(events.size(), 1u);  // of the one call that succeeded and changed something
  EXPECT_EQ(events[0]["participants"], tests::Parse(R"([{"participantUUID": "{participant-2}", "audio": false}])"));
}

// The page has named Ben, too, who is away while the user reads the prompt.
TEST_F(PagesAndPeople, ActOnThoseWhomThePromptNames) {
  Change([this](platform::MeetingRoom& room) { room.audioLevels = {{Meeting::UserId(ada), 1}, {Meeting::UserId(ben), 1}}; });
  const Json::Value args = tests::Parse(R"({"audio": false, "video": false,
      "user_UUID_list": ["{participant-2}", "{participant-3}"], "participantUUIDs": ["{participant-2}", "{participant-3}"]})");
  const std::pair<const char*, std::string> kCalls[] = {{"toggleParticipantMediaAudio", "10106"},
                                                        {"setIncomingParticipantAudioState", "10120"},
                                                        {"toggleParticipantMediaVideo", "10051"}};
  const std::vector<ConfUser> everybody = Meeting::Lock()->Here().users;
  for (const bool adaStays : {true, false})
    for (const auto& [api, error] : kCalls) {
      SCOPED_TRACE(api);
      Meeting::RemovePerson(ben);
      const tests::Reply reply = page.Call(api, args);
      EXPECT_THAT(Asked(), ElementsAre("Ada"));
      Meeting::Lock()->Here().users = everybody;
      if (!adaStays) Meeting::RemovePerson(ada);
      Decide(0);
      host.Run();
      EXPECT_EQ(reply.error(), adaStays ? "" : error);
      Meeting::Lock()->Here().users = everybody;
    }
  for (const platform::SentCommand& command : Sent()) EXPECT_EQ(command.argument, Meeting::UserId(ada));
  EXPECT_EQ(Sent().size(), 2u);
  EXPECT_EQ(Meeting::Lock()->Here().audioLevels[Meeting::UserId(ben)], 1);
}

// A client may leave out whom it has asked about, or let the user take some of them away.
TEST_F(PagesAndPeople, ActOnWhomTheClientReturns) {
  const Json::Value args = tests::Parse(R"({"audio": false, "video": false,
      "user_UUID_list": ["{participant-2}", "{participant-3}"], "participantUUIDs": ["{participant-2}", "{participant-3}"]})");
  const std::vector<ConfUser> everybody = Meeting::Lock()->Here().users;
  for (const char* api : {"toggleParticipantMediaAudio", "toggleParticipantMediaVideo"})
    for (const size_t returned : {0, 1}) {
      SCOPED_TRACE(api);
      Meeting::Lock()->Here().users = everybody;
      Meeting::Lock()->Here().commands.clear();
      const tests::Reply reply = page.Call(api, args);
      auto [requestId, request] = Prompts().back();
      request.targetParticipants.resize(returned);
      host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
      host.Run();
      EXPECT_EQ(reply.error(), "");
      EXPECT_EQ(Sent().size(), returned ? 1u : 2u);
    }
}

TEST_F(PagesAndPeople, ReachTenAtATime) {
  std::string list = R"("{participant-2}", "{participant-3}")";
  const auto add = [&] { list += ", \"" + Meeting::ParticipantUUID(Meeting::AddPerson("Guest")).Str() + "\""; };
  const auto errors = [&] {
    const std::string args =
        R"({"audio": false, "video": false, "participantUUIDs": [)" + list + R"(], "user_UUID_list": [)" + list + "]}";
    return std::vector{Try("toggleParticipantMediaAudio", args), Try("setIncomingParticipantAudioState", args),
                       Try("toggleParticipantMediaVideo", args)};
  };
  for (int i = 0; i < 8; ++i) add();
  EXPECT_THAT(errors(), ElementsAre("", "", ""));
  add();
  EXPECT_THAT(errors(), ElementsAre("10107", "10119", "10217"));
}

TEST_F(PagesAndPeople, HearWhyTheirMediaStayAsTheyAre) {
  Meeting::ChangePerson(Meeting::AddPerson("Cyd"), [](ConfUser& user) { user.audio = {}, user.video = {}; });
  Meeting::AddAttendee("Dee");
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  Meeting::Lock()->refuses = true;
  TryAll({
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": ["{participant-4}"]})", "10109"},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": ["{participant-2}"]})", "10106"},
      {"toggleParticipantMediaAudio", R"({"audio": false, "user_UUID_list": []})", "10105"},
      {"toggleParticipantMediaVideo", R"({"video": true, "participantUUIDs": ["{participant-4}"]})", "10219"},
      {"toggleParticipantMediaVideo", R"({"video": true, "participantUUIDs": ["{participant-5}"]})", "10214"},
      {"toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["{participant-2}"]})", "10215"},
  });
}

// A report of the window about something else is no consent.
TEST_F(PagesAndPeople, DoOnlyWhatTheUserAgreedTo) {
  const Json::Value args = tests::Parse(R"({"participantUUID": "{participant-2}", "waitingRoom": true})");
  for (const char* api : {"putParticipantToWaitingRoom", "setWaitingRoomState", "getMeetingParticipantsEmail"}) {
    const tests::Reply reply = page.Call(api, args);
    const JsCallUIResult other{.action = static_cast<uint32_t>(ConsentItem::AdmitFromWaitingRoom)};
    host.service().OnJsSdkCallReturnFromUI(std::get<0>(Prompts().back()), 0, {}, other);
    EXPECT_FALSE(reply.arrived()) << api;
  }
  EXPECT_TRUE(Sent().empty());
  EXPECT_TRUE(Meeting::Lock()->peerMessages.empty());
  EXPECT_EQ(page.Call("getWaitingRoomState").result()["waitingRoom"], false);
}

TEST_F(PagesAndPeople, AskNoMoreThanThreeHundredForTheirAddresses) {
  const auto ask = [this](size_t length) {
    return Try("getMeetingParticipantsEmail", R"({"reasonForAsking": ")" + std::string(length, 'x') + "\"}");
  };
  for (int present = 3; present < 300; ++present) Meeting::AddPerson("Guest");
  EXPECT_EQ(ask(281), "10149");
  EXPECT_EQ(ask(280), "");
  Meeting::AddPerson("One more");
  EXPECT_EQ(ask(281), "10142");
}

TEST_F(PagesAndPeople, LearnWhoIsInvitedFromTheMainClient) {
  Meeting::Lock()->people[1] = {"cyd"};
  Meeting::Lock()->encryptedEmails["cyd"] = "sealed";
  const tests::Reply invited = page.Call("qxGetMeetingInviteesDetails");
  EXPECT_FALSE(invited.arrived());
  Json::Value message = LastToMainClient(ProcessMessage::GetEmails);
  EXPECT_EQ(message["jids"], tests::Parse(R"([{"jid": "cyd", "encryptedEmail": "sealed", "isScheduledUser": false}])"));

  message["inviteesList"] = tests::Parse(R"([{"jid": "cyd", "email": "cyd@example.com"}])");
  FromMainClient(ProcessMessage::GetEmails, message);
  EXPECT_EQ(invited.result(), tests::Parse(R"({"participants": [{"email": "cyd@example.com"}]})"));
}

TEST_F(PagesAndPeople, ListAWebinarsAttendeesFirstAndMeLast) {
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  Meeting::AddAttendee("Cyd");
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true, user.avatarUrl = "ada.png"; });
  Meeting::ChangePerson(ben, [](ConfUser& user) { user.screenName = {}; });
  std::vector<std::string> listed;
  const Json::Value answer = page.Call("qxGetMeetingParticipants").result();
  for (const Json::Value& one : answer["participants"])
    listed.push_back(one["screenName"].asString() + " " + one["role"].asString());
  EXPECT_THAT(listed, ElementsAre("Cyd attendee", "Ada coHost", "Me host"));
  EXPECT_EQ(answer["participants"][1]["avatarUrl"], "ada.png");
}

TEST_F(PagesAndPeople, ChangeRolesInAWebinar) {
  const char* const kAda = R"({"participantUUID": "{participant-2}"})";
  const char* const kCyd = R"({"participantUUID": "{participant-4}"})";
  EXPECT_EQ(Try("qxChangeToAttendee", kAda), "10136");
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  Meeting::AddAttendee("Cyd");
  Meeting::Lock()->refuses = true;
  TryAll({{"qxPromoteToPanelist", kCyd, "10294"}, {"qxChangeToAttendee", kAda, "10295"}});
  Meeting::Lock()->refuses = false;
  TryAll({
      {"qxChangeToAttendee", "{}", "10002"},
      {"qxChangeToAttendee", R"({"participantUUID": ""})", "10051"},
      {"qxChangeToAttendee", kAda, ""},
      {"qxPromoteToPanelist", kCyd, ""},
      {"qxPromoteToPanelist", kCyd, "10051"},
  });
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  EXPECT_EQ(Try("qxChangeToAttendee", kAda), "10296");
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
  EXPECT_EQ(Try("setWaitingRoomState", R"({"waitingRoom": false})"), "");
  EXPECT_EQ(page.Call("getWaitingRoomState").result()["waitingRoom"], false);
}

// No list is everybody; a spoilt one is nobody.
TEST_F(PagesAndPeople, AskOnlyAttendeesWhomTheyName) {
  EXPECT_EQ(Try("removeWebinarAttendees"), "10002");
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  for (const char* name : {"Cyd", "Dee", "Eve"}) Meeting::AddAttendee(name);
  auto present = [] { return (*Meeting::Lock())[MeetingPlace::Main].attendees.size(); };
  TryAll({
      {"removeWebinarAttendees", R"({"participantUUIDs": [5]})", "10002"},
      {"removeWebinarAttendees", R"(["{participant-4}"])", "10002"},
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

TEST_F(PagesAndPeople, LetAttendeesSpeakAndSilenceThem) {
  const char *disallow = "disallowAttendeesToSpeak", *cyd = R"({"participantUUIDs": ["{participant-4}"]})";
  EXPECT_EQ(Try(disallow, cyd), "10136");
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  for (const char* name : {"Cyd", "Dee"}) Meeting::AddAttendee(name);
  const auto speakers = [] {
    std::vector<Text> names;
    for (const auto meeting = Meeting::Lock(); const ConfWebinarAttendee& attendee : meeting->Here().attendees)
      if (attendee.canTalk) names.push_back(attendee.name);
    return names;
  };
  TryAll({{"allowAttendeesToSpeak", R"({"participantUUIDs": []})", ""},
          {disallow, R"({"participantUUIDs": ["{participant-4}", "{unknown}"]})", "10051"}});
  EXPECT_THAT(speakers(), ElementsAre("Cyd", "Dee"));
  EXPECT_EQ(Try(disallow, cyd), "");
  EXPECT_THAT(speakers(), ElementsAre("Dee"));
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try(disallow, R"({"participantUUIDs": []})"), "10135");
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
  const Json::Value byOldId = tests::Parse(R"({"participantId": "12a", "action": "grant"})");
  EXPECT_THAT(page.Call("allowParticipantToRecord", byOldId).message(), testing::HasSubstr("participantId  is deprecated"));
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
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  Meeting::AddAttendee("Cyd");
  EXPECT_EQ(Try("removeWebinarAttendees", R"({"participantUUIDs": []})"), "10061");
  EXPECT_EQ(Meeting::Lock()->Here().attendees.size(), 1u);
  EXPECT_TRUE(Sent().empty());
}

}  // namespace
