// Pages pin people in my window, and put them into everybody's spotlight. The meeting's window does it.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using testing::ElementsAre;

// The handlers set on host.ui play the meeting's window, and their whole state is in shown,
// hasPins and asked, so a test steers the window by changing these members. With hasPins false a
// spotlight takes effect at once. With it true the request only leaves its id in asked, and the
// test must answer it through OnJsSdkCallReturnFromUI.
struct Spotlight : tests::MeetingPageTest {
  Spotlight() {
    for (const char* name : {"Ada", "Ben", "Cyd"}) Meeting::AddPerson(name);
    // Three people are added, yet the loop runs to 4, because person 1 is there already: Ada is 2,
    // Ben 3 and Cyd 4.
    for (int person = 1; person <= 4; ++person)
      Meeting::ChangePerson(person, [](ConfUser& user) { user.video = {1, 1, 0, 0, 0}; });
    host.ui->On(&IVexaServiceUISink::GetSpotlightedUsers, [this](std::vector<uint32_t>& users) { users = shown; });
    host.ui->On(&IVexaServiceUISink::HasPinnedParticipants, [this] { return hasPins; });
    host.ui->On(&IVexaServiceUISink::CanPinMultipleParticipants, [] { return true; });
    host.ui->On(&IVexaServiceUISink::SpotlightParticipant,
                [this](const PendingSpotlightRequest& request, const Text&, uint32_t userId) {
                  asked = request.requestId;
                  if (!hasPins) shown.push_back(userId);
                });
  }
  tests::Reply Show(int person) {
    return page.Call("addParticipantSpotlight",
                     tests::Parse(R"({"participantUUID": ")" + Meeting::ParticipantUUID(person).Str() + "\"}"));
  }
  // The room changes before the event is raised, so that whoever hears the event and looks at the
  // room finds the new state. Run then lets the requests that waited for it go on.
  void SwitchLeadershipOn() {
    Change([](platform::MeetingRoom& room) { room.render.leadership = 1; });
    Meeting::RaiseUI([](IKorConfUIAPI& sink) { sink.OnConfEvent(22, 1); });
    host.Run();
  }

  std::vector<uint32_t> shown;
  bool hasPins = false;
  Text asked;
};

// The first spotlight switches the meeting over to the host's order of videos; the others wait for that.
TEST_F(Spotlight, TheSecondWaitsForTheFirst) {
  EXPECT_EQ(Show(2).error(), "");
  // Person 3 has to wait because leadership is still off. Person 2 is in shown already, so that
  // repeated request is answered without waiting.
  const tests::Reply second = Show(3), third = Show(2);
  EXPECT_FALSE(second.arrived());
  EXPECT_EQ(third.error(), "");  // she is in it
  SwitchLeadershipOn();
  EXPECT_EQ(second.error(), "");
  EXPECT_THAT(shown, ElementsAre(Meeting::UserId(2), Meeting::UserId(3)));
  EXPECT_EQ(page.Call("getParticipantSpotlights").result()["participantUUIDs"].size(), 2u);
}

TEST_F(Spotlight, NobodyWaitsForEver) {
  EXPECT_EQ(Show(2).error(), "");
  const tests::Reply second = Show(3);
  // Leadership is never switched on here. The waiting request ends with 10001, and it leaves
  // nothing behind that would hold up the request for person 4.
  host.Advance(500);
  EXPECT_EQ(second.error(), "10001");
  EXPECT_EQ(Show(4).error(), "");
}

// With pins in the way the window asks the user, and the next request waits for the answer.
TEST_F(Spotlight, TheWindowMayHaveToAsk) {
  hasPins = true;
  const tests::Reply first = Show(2), second = Show(3);
  EXPECT_FALSE(first.arrived() || second.arrived());
  host.service().OnJsSdkCallReturnFromUI(asked, 10060, {}, {});
  EXPECT_EQ(first.error(), "10060");
  // The refusal ends the first request only. The second then reaches the window while hasPins is
  // still true, so asked takes its id and the next answer goes to the second request.
  EXPECT_FALSE(second.arrived());
  hasPins = false;
  host.service().OnJsSdkCallReturnFromUI(asked, 0, {}, {});
  EXPECT_EQ(second.error(), "");
}

// The user kept the pins: there is no first spotlight to wait for.
TEST_F(Spotlight, TheNextHasItsTurnWhenTheWindowShowedNobody) {
  hasPins = true;
  const tests::Reply first = Show(2), second = Show(3);
  host.Run();
  // Cleared before the answer, so that the second request goes straight into shown once it has its
  // turn. The first never got there, as the handler adds nobody while there are pins.
  hasPins = false;
  host.service().OnJsSdkCallReturnFromUI(asked, 0, {}, {});
  EXPECT_EQ(first.error(), "");
  EXPECT_EQ(second.error(), "");
}

TEST_F(Spotlight, APageThatClosesIsInNobodysWayAndTakesNoOtherPagesRequestAlong) {
  hasPins = true;
  Show(2);
  // The new page takes the place of the old one in the fixture, so Show(3) comes from the new
  // page, while closing keeps the old id for the removal below.
  const tests::Page closing = std::exchange(page, OpenPage({.env = 1}));
  const tests::Reply behind = Show(3);
  EXPECT_FALSE(behind.arrived());
  hasPins = false;
  host.service().RemoveRunningAppRecord("app-1", closing.id());
  EXPECT_EQ(behind.error(), "");
  EXPECT_THAT(shown, ElementsAre(Meeting::UserId(3)));
}

TEST_F(Spotlight, WhoWaitsIsToldWhenTheMeetingBeginsAnewOrEnds) {
  hasPins = true;
  const tests::Reply first = Show(2), second = Show(3);
  ASSERT_FALSE(second.arrived());
  host.service().ResetMeetingEnvData();
  // The request the window already has and the one queued behind it end alike.
  EXPECT_EQ(first.error() + " " + second.error(), "10001 10001");
  page = OpenPage({.env = 1});
  const tests::Reply last = Show(4);
  ASSERT_FALSE(last.arrived());
  host.module().ReleaseConfService();
  EXPECT_EQ(last.error(), "10001");
}

TEST_F(Spotlight, WhatWaitedBeforeASignOffIsInNobodysWay) {
  hasPins = true;
  EXPECT_FALSE(Show(2).arrived());
  hasPins = false;
  // The request for person 2 never gets an answer from the window, and still the new page's
  // request does not wait for it.
  host.core().SignOff();
  page = OpenPage({.env = 1});
  EXPECT_EQ(Show(3).error(), "");
}

TEST_F(Spotlight, PinsAsFarAsTheMeetingsSizeAllows) {
  const char* const kAda = R"({"participantUUIDs": ["{participant-2}"]})";
  const char* const kBoth = R"({"participantUUIDs": ["{participant-3}", "{participant-2}"]})";
  EXPECT_EQ(Try("addParticipantPins", kBoth), "");
  EXPECT_THAT(std::get<2>(host.ui->Calls(&IVexaServiceUISink::PinParticipants).at(0)),
              ElementsAre(Meeting::UserId(3), Meeting::UserId(2)));
  host.ui->On(&IVexaServiceUISink::CanPinMultipleParticipants, [] { return false; });
  EXPECT_EQ(Try("addParticipantPins", kBoth), "10123");
  Meeting::Lock()->multiPinningUnavailable = true;
  TryAll({{"addParticipantPins", kBoth, "10310"}, {"addParticipantPins", kAda, ""}});
  // One more pin beside an existing one makes several, so a single person is now refused just as
  // two were.
  hasPins = true;
  EXPECT_EQ(Try("addParticipantPins", kAda), "10310");
  // hasPins and multiPinningUnavailable are still set, so 10309 shows that the general ban is
  // reported before the narrower one.
  Meeting::Lock()->pinningUnavailable = true;
  EXPECT_EQ(Try("addParticipantPins", kAda), "10309");
}

TEST_F(Spotlight, SaysWhyNot) {
  TryAll({
      {"addParticipantSpotlight", "{}", "10002"},
      {"addParticipantSpotlight", R"({"participantUUID": "nobody"})", "10002"},
      {"removeParticipantSpotlights", R"({"participantUUIDs": ["nobody"]})", "10002"},
      {"removeParticipantSpotlights", R"({"participantUUIDs": "{participant-2}"})", "10002"},
      {"removeParticipantSpotlights", R"(["{participant-2}"])", "10002"},  // or it would be everybody
      {"removeParticipantPins", R"(["{participant-2}"])", ""},
      {"addParticipantPins", "{}", "10002"},
      {"addParticipantPins", R"({"participantUUIDs": ["{participant-2}", 5]})", "10002"},
      {"addParticipantPins", R"({"participantUUIDs": ["{participant-2}", "{participant-3}"], "secondaryDisplay": true})",
       "10124"},
      {"addParticipantPins", R"({"participantUUIDs": ["{participant-2}", "{participant-3}"]})", ""},
      {"removeParticipantPins", "{}", ""},
  });
  // Eight are shown already. Person 2 becomes the ninth and is accepted; person 3 would be the
  // tenth and is refused.
  shown = {11, 12, 13, 14, 15, 16, 17, 18};
  EXPECT_EQ(Show(2).error(), "");
  EXPECT_EQ(Show(3).error(), "10230");
}

}  // namespace
