// In the green room and in a breakout room of the new kind everybody has a second user id. A UUID means the same person.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/ServiceRecords.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingPlace;

// Puts me, person 1, and Ada into the side room of the parameter before each test, so that every
// test here runs once in a green room and once in a new breakout room. The initializer of ada runs
// before the constructor's body, which is why the body can already move her.
struct PagesInSideRooms : tests::MeetingPageTest, testing::WithParamInterface<MeetingPlace> {
  PagesInSideRooms() {
    tests::AnswerTokensAtOnce(host);
    Text requestId;
    VexaHead head;
    host.service().GetVexaHead("app-1", head, requestId);  // so that the app's name is known
    host.Run();
    const VexaUserRecordPtr user = Meeting::Lock()->Here().userRecord;
    for (platform::MeetingRoom& room : Meeting::Lock()->rooms) {
      room.item.newBreakoutRooms = true;
      room.userRecord = user;
    }
    for (const int person : {1, ada}) {
      Meeting::ChangePerson(person, [](ConfUser& user) { user.video = {1, 1, 0, 0, 0}; });
      Meeting::MovePerson(person, GetParam());
    }
    host.Run();
  }
  static platform::MeetingRoom Room() { return Meeting::Lock()->Here(); }

  const int ada = Meeting::AddPerson("Ada");
};
INSTANTIATE_TEST_SUITE_P(BothKinds, PagesInSideRooms, testing::Values(MeetingPlace::GreenRoom, MeetingPlace::NewRoom),
                         [](const auto& place) { return place.param == MeetingPlace::GreenRoom ? "Green" : "Breakout"; });

TEST_P(PagesInSideRooms, DrawAndClearMeUnderEveryName) {
  // Empties the room's list of calls first, so the result holds just what this one pair of drawing
  // and clearing caused. Equal lists then mean that the same person was drawn.
  const auto drawn = [this](const char* args) {
    Meeting::Lock()->Here().calls.clear();
    TryAll({{"drawParticipant", args, ""}, {"clearParticipant", args, ""}});
    return Room().calls;
  };
  ASSERT_EQ(Try("runRenderingContext", R"({"view": "camera"})"), "");
  // No name at all means me. The two calls are one for drawing and one for clearing, and this list
  // is what the other names are held against.
  const std::vector<Text> unnamed = drawn("{}");
  EXPECT_EQ(unnamed.size(), 2u);
  EXPECT_EQ(drawn(R"({"participantUUID": "{participant-1}"})"), unnamed);
  // The text stops inside the quoted id; the next line closes the quote and the brace.
  const std::string byOldId = R"({"participantId": ")" + page.Call("getUserContext").result()["participantId"].asString();
  EXPECT_EQ(drawn((byOldId + "\"}").c_str()), unnamed);
  EXPECT_EQ(Try("drawParticipant", R"({"participantUUID": "{participant-2}"})"), "10002");
}

TEST_P(PagesInSideRooms, SendNothingToMyself) {
  const char* const kBoth = R"({"participantUUIDs": ["{participant-1}", "{participant-2}"]})";
  TryAll({{"takeParticipantPhoto", kBoth, ""}, {"sendAppInvitation", kBoth, ""}});
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent).size(), 1u);
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 1u);
  EXPECT_EQ(Meeting::Lock()->invitations.size(), 1u);
}

TEST_P(PagesInSideRooms, HearMyDecisionAboutAPhotoAfterIHaveLeft) {
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onPhoto"]})")).count();
  EXPECT_EQ(Try("takeMyPhoto"), "");
  const auto [userId, appId, appName] = host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent).at(0);
  Meeting::MoveMe(MeetingPlace::Main);
  host.service().SetPhotoRequestAllowed(userId, appId, false);
  host.Advance(1000);
  EXPECT_EQ(page.Events("onPhoto").size(), 1u);
}

// The meeting tells of people by the room's ids or by the main meeting's; pages hear the latter.
TEST_P(PagesInSideRooms, KnowPeopleByEitherId) {
  host.service().SetBoReady();
  Meeting::Lock()->Here().info.accountText = "me@example.com";
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onHighlightedUserChange"]})")).count();
  size_t times = 0;
  // The same person is reported twice, first under her id in the main meeting and then under her
  // id in the side room. Both rounds must add one event and one report, and the id and UUID that
  // the page hears stay the same.
  for (const MeetingPlace place : {MeetingPlace::Main, GetParam()}) {
    const uint32_t userId = Meeting::UserId(ada, place);
    host.service().TriggerJsEventOnHighlightedUserChange(userId);
    tests::WithLock([&] {
      static_cast<VexaServiceHelperConf&>(host.service())
          .OnVexaCmdDataReceived(userId, {{"appId", "app-2"}, {"type", "2"}, {"payload", R"({"name": "Two"})"}});
    });
    host.service().HandleJ2cShareMyEmailRequestResult(userId, "app-2", 0);
    ++times;
    ASSERT_EQ(page.Events("onHighlightedUserChange").size(), times);
    const Json::Value highlighted = page.Events("onHighlightedUserChange").back();
    EXPECT_EQ(highlighted["participantId"].asUInt(), Meeting::UserId(ada));
    EXPECT_EQ(highlighted["participantUUID"], "{participant-2}");
    EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaReportShareMyEmailResult>().size(), times);
  }
}

// What I show to the room ends with my visit. What I show to the main meeting waits for me there.
TEST_P(PagesInSideRooms, LeaveNothingOfMineBehindAndFindTheRestAgain) {
  const auto isShown = [](MeetingPlace place) {
    const platform::MeetingRoom room = (*Meeting::Lock())[place];
    return std::pair(room.indicators.contains("app-1"), room.collaboration[0].contentActorId != 0);
  };
  for (const bool isQuick : {false, true}) {  // the client moves me while the module still takes my things away
    for (const MeetingPlace place : {MeetingPlace::Main, GetParam()}) {
      auto meeting = Meeting::Lock();
      platform::MeetingRoom& room = (*meeting)[place];
      // The rooms start out sharing one record, so the flag goes into a copy that replaces it
      // here; the other rooms keep theirs.
      VexaUserRecord user = *room.userRecord;
      user.flags |= VexaUserRecord::kDynamicIndicators;
      room.userRecord = std::make_shared<VexaUserRecord>(user);
      room.indicators["app-1"] = {.id = "app-1", .userId = Meeting::NodeId(1), .data = "{}"};
      room.collaboration[0] = {"app-1", Meeting::NodeId(1), Meeting::NodeId(1), {}};
    }
    if (isQuick) {
      // The first round starts in the side room, where the fixture has put me, but ends in the
      // main meeting, so the second has to go back first.
      Meeting::MoveMe(GetParam());
      host.Run();
      // On being told of an indicator's change the client puts me into the main meeting at once,
      // so the rest of the clean-up runs with the place already changed.
      host.ui->On(&IVexaServiceUISink::OnDynamicIndicatorUpdated,
                  [](const DynamicIndicatorInfo&, uint32_t) { Meeting::Lock()->place = MeetingPlace::Main; });
    }
    platform::AnswerWhen(isQuick ? platform::Answers::Inside : platform::Answers::Later);
    Meeting::MoveMe(MeetingPlace::Main);
    host.Run();
    if (!isQuick) {
      EXPECT_EQ(isShown(GetParam()), std::pair(false, false));
    }
    EXPECT_EQ(isShown(MeetingPlace::Main), std::pair(true, true)) << isQuick;
  }
}

TEST_P(PagesInSideRooms, KnowWhoSendsAPhotoMessage) {
  host.service().SetBoReady();
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onPhoto"]})")).count();
  const uint32_t sender = Meeting::UserId(ada, GetParam());
  // Gives the number of prompts so far, not of new ones: none while Ada is a plain participant,
  // one after she has become co-host.
  const auto questionsAfterARequest = [&] {
    host.service().HandleVexaPhotoCmd(sender, R"({"type": 1, "appId": "nine", "appUid": "r"})");
    return host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent).size();
  };
  EXPECT_EQ(questionsAfterARequest(), 0u);
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
  EXPECT_EQ(questionsAfterARequest(), 1u);

  EXPECT_EQ(Try("takeParticipantPhoto", R"({"participantUUIDs": ["{participant-2}"]})"), "");
  // The refusal is made from the request that went out, so that its appUid fits; only the type is
  // changed.
  Json::Value refusal = tests::Parse(Meeting::Lock()->peerMessages.at(0).data.at("").Str());
  refusal["type"] = 2;
  host.service().HandleVexaPhotoCmd(sender, Json::FastWriter().write(refusal));
  EXPECT_EQ(page.Events("onPhoto").at(0)["participantUUID"], "{participant-2}");
}

TEST_P(PagesInSideRooms, SilenceThoseWhoAreThere) {
  const char* const kAda = R"({"audio": false, "participantUUIDs": ["{participant-2}"]})";
  const uint32_t inRoom = Meeting::UserId(ada, GetParam());
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.audio = {1, 0}; });
  const auto isHeard = [&] {
    return page.Call("getIncomingParticipantAudioState", tests::Parse(kAda)).result()["participants"][0]["audio"];
  };
  for (const char* whom : {kAda, R"({"audio": false})"}) {
    // The first round names Ada, the second nobody, which means everyone. Her level is set again
    // so that the second round too starts with her being heard. It is kept under her room id,
    // although the page names her by UUID.
    Meeting::Lock()->Here().audioLevels[inRoom] = 1;
    EXPECT_EQ(isHeard(), true);
    EXPECT_EQ(Try("setIncomingParticipantAudioState", whom), "");
    EXPECT_EQ(isHeard(), false) << whom;
  }
}

}  // namespace
