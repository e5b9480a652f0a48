// Calls that need the user's consent: who asks, who carries them out, and how they end.
#include "platform/PtApp.h"
#include "tests/support/PageTest.h"

namespace {

using namespace quol_apps;

constexpr const char* kLaunch = "launchAppInMeeting";  // the main client starts a meeting for it

struct PageConsent : tests::PageTest {
  tests::Page page = OpenPage();
};

TEST_F(PageConsent, EndsInOneAnswerAndOneEndEvent) {
  for (const auto& [decision, error] : {std::pair(0, ""), std::pair(10017, "10017"), std::pair(10060, "10060")}) {
    tests::Reply reply = page.Call(kLaunch);
    EXPECT_FALSE(reply.arrived());
    EXPECT_EQ(Progress(page, reply), "begin ");
    Decide(decision);
    Decide(0);  // too late
    EXPECT_EQ(reply.count(), 1u) << decision;
    EXPECT_EQ(reply.error(), error);
    EXPECT_EQ(Progress(page, reply), "begin end ") << decision;
  }
  EXPECT_EQ(platform::MainClient::Lock()->joined.size(), 1u);
}

TEST_F(PageConsent, IsToldToThePageThatAsked) {
  tests::Page other = OpenPage();  // of the same app
  const tests::Reply reply = other.Call(kLaunch);
  EXPECT_EQ(Progress(other, reply), "begin ");
  EXPECT_EQ(Progress(page, reply), "");
}

TEST_F(PageConsent, DoesNotBuryTheUserInPrompts) {
  for (int i = 0; i < 100; ++i) page.Call(kLaunch);
  EXPECT_EQ(page.Call(kLaunch).error(), "10016");
  EXPECT_EQ(Prompts().size(), 100u);
  EXPECT_FALSE(OpenPage({.appId = "app-2"}).Call(kLaunch).arrived());
}

// For an app, until the sign-off.
TEST_F(PageConsent, RemembersWhatTheUserDecided) {
  tests::Page other = OpenPage({.appId = "app-2"});
  for (const auto& [asking, decision, error] : {std::tuple(&page, 10017, "10017"), std::tuple(&other, 0, "")}) {
    asking->Call(kLaunch);
    Decide(decision, true);
    const size_t prompts = Prompts().size();
    tests::Reply reply = asking->Call(kLaunch);
    EXPECT_EQ(reply.count(), 1u);
    EXPECT_EQ(reply.error(), error);
    EXPECT_EQ(Progress(*asking, reply), "");
    EXPECT_EQ(Prompts().size(), prompts);
  }
  host.core().SignOff();
  page.Call(kLaunch);
  EXPECT_EQ(Prompts().size(), 3u);
}

TEST_F(PageConsent, FailsWhereNobodyCanBeAsked) {
  host.service().RemoveVexaUISink();
  EXPECT_EQ(page.Call(kLaunch).error(), "10001");
}

// The main client is in no meeting: it joins by itself.
TEST_F(PageConsent, JoinsAMeeting) {
  const struct {
    bool joins;
    const char *newHost, *error;
  } cases[] = {{true, "", ""}, {true, "somebody", "10209"}, {false, "", "10210"}};
  for (const auto& c : cases) {
    platform::MainClient::Lock()->joinsMeetings = c.joins;
    Json::Value arguments;
    arguments["joinURL"] = "https://meet.example.com/j/2";
    arguments["newHost"] = c.newHost;
    tests::Reply reply = page.Call("joinMeeting", arguments);
    Decide(0);
    EXPECT_EQ(reply.error(), c.error);
    EXPECT_EQ(Progress(page, reply), "begin end ");
  }
}

// The app opens in the meeting that it asked for, unless its user is gone.
TEST_F(PageConsent, OpensTheAppOnceTheMeetingIsThere) {
  constexpr int32_t kMeetingIsThere = 12;
  const auto opened = [&] {
    host.service().OnConfMessageReceived(kMeetingIsThere, {});
    return host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size();
  };
  for (const bool signsOff : {false, true}) {
    page.Call(kLaunch);
    Decide(0);
    host.Run();
    if (signsOff) host.core().SignOff();
    EXPECT_EQ(opened(), 1u);
    EXPECT_EQ(opened(), 1u);
  }
}

// In the meeting that runs the app simply opens; any other one is joined for it.
TEST_F(PageConsent, LaunchesTheAppInTheMeetingThatItNames) {
  platform::MainClient::Lock()->meetingState = 2;
  platform::MainClient::Lock()->currentMeeting = "here";
  using enum ConsentItem;
  const struct {
    const char* url;
    bool joins;
    ConsentItem item;
    const char* error;
    size_t openedSoFar;
  } cases[] = {
      {"", true, LaunchInCurrentMeeting, "", 1},
      {"here", true, LaunchInCurrentMeeting, "", 2},
      {"elsewhere", true, LaunchInNewMeeting, "", 2},
      {"nowhere", false, LaunchInNewMeeting, "10058", 2},
  };
  for (const auto& c : cases) {
    platform::MainClient::Lock()->joinsMeetings = c.joins;
    Json::Value arguments;
    arguments["joinURL"] = c.url;
    tests::Reply reply = page.Call(kLaunch, arguments);
    EXPECT_EQ(std::get<1>(Prompts().back()).consentItem, c.item) << c.url;
    Decide(0);
    EXPECT_EQ(reply.error(), c.error) << c.url;
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size(), c.openedSoFar) << c.url;
  }
  EXPECT_EQ(platform::MainClient::Lock()->joined.at(0), "elsewhere");
}

constexpr const char* kFirst = "https://meet.example.com/j/1";
constexpr const char* kNamed = "https://meet.example.com/j/2";

// The user agrees to one meeting; when that is over, the app opens in no other.
TEST_F(PageConsent, IsForOneMeeting) {
  constexpr int32_t kMeetingIsThere = 12;
  const auto goTo = [&](int32_t state, const char* meeting = kNamed) {
    platform::MainClient::Lock()->meetingState = state;
    platform::MainClient::Lock()->currentMeeting = meeting;
    host.service().OnMeetingStatusChanged(state);
    if (state == PtMeetingState::kInMeeting) host.service().OnConfMessageReceived(kMeetingIsThere, {});
  };
  using State = PtMeetingState;
  const struct {
    int32_t before;  // where the user is when the app asks
    std::vector<int32_t> states;
    bool opens;
    const char* meeting = kNamed;  // where they lead
  } cases[] = {
      {State::kNoMeeting, {State::kOnTheWay, State::kInMeeting}, true},
      {State::kNoMeeting, {State::kOnTheWay, State::kNoMeeting, State::kOnTheWay, State::kInMeeting}, false},
      {State::kInMeeting, {State::kNoMeeting, State::kOnTheWay, State::kInMeeting}, true},  // leaves that one first
      {State::kInMeeting, {State::kNoMeeting, State::kOnTheWay, State::kNoMeeting, State::kInMeeting}, false},
      {State::kInMeeting, {State::kNoMeeting, State::kOnTheWay, State::kInMeeting}, false, kFirst},  // had not left for it
      {State::kInMeeting, {State::kInMeeting}, false, kFirst},                                       // stays for now
  };
  size_t opened = 0;
  for (const auto& c : cases) {
    goTo(c.before, kFirst);
    page.Call(kLaunch, tests::Parse(R"({"joinURL": "https://meet.example.com/j/2"})"));
    Decide(0);
    host.Run();
    for (const int32_t state : c.states) goTo(state, c.meeting);
    opened += c.opens;
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size(), opened) << &c - cases;
  }

  host.Advance(24 * 3600 * 1000);
  for (const int32_t state : {State::kNoMeeting, State::kOnTheWay, State::kInMeeting}) goTo(state);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size(), opened) << "has stayed there";

  for (const char* const meeting : {kFirst, kNamed}) {
    goTo(State::kOnTheWay, meeting);
    page.Call(kLaunch, tests::Parse(R"({"joinURL": "https://meet.example.com/j/2"})"));
    Decide(0);
    host.Run();
    goTo(State::kInMeeting, meeting);
    opened += meeting == kNamed;
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size(), opened) << "on the way to " << meeting;
  }

  const size_t joined = platform::MainClient::Lock()->joined.size();
  for (const int32_t next : {State::kNoMeeting, State::kOnTheWay, State::kInMeeting}) {
    goTo(State::kInMeeting, kFirst);
    const tests::Reply reply = page.Call(kLaunch);
    host.Run();
    goTo(State::kNoMeeting);
    goTo(next);
    Decide(0);
    EXPECT_EQ(reply.error(), "10058");
    goTo(State::kInMeeting);
  }
  EXPECT_EQ(platform::MainClient::Lock()->joined.size(), joined);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).size(), opened) << "asked about the former one";
}

// The main client's page asks, the meeting's process says who it is about, and later that it is done.
struct PageConsentForTheOtherProcess : PageConsent {
  PageConsentForTheOtherProcess() { platform::MainClient::Lock()->meetingState = 2; }

  // The latest message of a kind that the meeting's process got.
  Json::Value Sent(int32_t type) {
    host.Run();
    Json::Value last;
    for (const auto& [sentType, text] : platform::MainClient::Lock()->messagesToConf)
      if (sentType == type) last = tests::Parse(text.Str());
    return last;
  }
  void Answer(int32_t type, Json::Value message, const char* more) {
    const Json::Value added = tests::Parse(more);
    for (const std::string& name : added.getMemberNames()) message[name] = added[name];
    host.service().OnConfMessageReceived(type, message.toStyledString());
  }
};

TEST_F(PageConsentForTheOtherProcess, LeavesTheMeeting) {
  tests::Reply reply = page.Call("leaveMeeting", tests::Parse(R"({"newHost": ""})"));
  Answer(28, Sent(28), R"({"result": 0, "isHost": 1})");
  ASSERT_EQ(Prompts().size(), 1u);
  EXPECT_EQ(std::get<1>(Prompts()[0]).meetingSwitch, 3u);  // a host who names nobody
  Decide(0);
  EXPECT_FALSE(reply.arrived());
  EXPECT_EQ(Sent(27)["leaveMeetingType"], 3);
  Answer(23, Sent(27), R"({"errorType": "10207"})");
  EXPECT_EQ(reply.error(), "10207");
  EXPECT_EQ(reply.count(), 1u);
  EXPECT_EQ(Progress(page, reply), "begin end ");
}

// The user overlooks the prompt, and answers it in the next meeting.
TEST_F(PageConsentForTheOtherProcess, LeavesNoLaterMeeting) {
  tests::Reply reply = page.Call("leaveMeeting", tests::Parse(R"({"newHost": ""})"));
  Answer(28, Sent(28), R"({"result": 0, "isHost": 1})");
  ASSERT_EQ(Prompts().size(), 1u);
  for (const int32_t state : {PtMeetingState::kNoMeeting, PtMeetingState::kInMeeting}) {
    platform::MainClient::Lock()->meetingState = state;
    host.service().OnMeetingStatusChanged(state);
    host.Run();
  }
  Decide(0);
  EXPECT_EQ(reply.error(), "10001");
  EXPECT_TRUE(Sent(27).isNull());
}

// The meeting may have to ask its user, who may take any time.
TEST_F(PageConsentForTheOtherProcess, ChangesThePicture) {
  tests::Reply reply = page.Call("setVirtualBackground", tests::Parse(R"({"blur": true})"));
  Answer(24, Sent(24), R"({"result": 0})");
  Decide(0);
  const Json::Value question = Sent(25);
  host.Advance(10 * 60000);
  EXPECT_FALSE(reply.arrived());
  Answer(25, question, R"({"result": 0})");
  EXPECT_EQ(reply.error(), "");
}

// The page hears of it when the client is in the other meeting, after this one has ended.
TEST_F(PageConsentForTheOtherProcess, JoinsAnotherMeeting) {
  tests::Reply reply =
      page.Call("joinMeeting", tests::Parse(R"({"newHost": "", "joinURL": "https://meet.example.com/j/2"})"));
  Answer(28, Sent(28), R"({"result": 0, "isHost": 0})");
  Decide(0);
  Answer(32, Sent(27), R"({"runningEnv": 0, "jsError": 0})");
  Answer(23, Sent(27), R"({"errorType": "0"})");
  EXPECT_FALSE(reply.arrived());
  platform::MainClient::Lock()->meetingState = 0;
  host.service().JoinMeetingAndOpenApp();
  EXPECT_EQ(reply.count(), 1u);
  EXPECT_EQ(reply.error(), "");
  EXPECT_EQ(Progress(page, reply), "begin end ");
}

using PageConsentInMeeting = tests::MeetingPageTest;

// What the host carries out it ends too, with its own code and text.
TEST_F(PageConsentInMeeting, HandsOverWhatTheHostCarriesOut) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video.hasSource = true; });
  size_t runsSoFar = 0;
  for (const auto& [code, error] : {std::pair(0, ""), std::pair(10074, "10074")}) {
    tests::Reply reply = page.Call("setVideoState", tests::Parse(R"({"video": true})"));
    Decide(0);
    Decide(0);      // a second click
    Decide(10017);  // the prompt closes
    EXPECT_FALSE(reply.arrived());
    const auto runs = host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI);
    ASSERT_EQ(runs.size(), ++runsSoFar) << reply.error();
    EXPECT_EQ(std::get<2>(runs.back()).consentItem, ConsentItem::StartMyVideo);
    host.service().OnJsSdkCallReturnFromUI(std::get<0>(runs.back()), code, "!", {0, 17});
    EXPECT_EQ(reply.error(), error);
    EXPECT_EQ(reply.count(), 1u);
    EXPECT_EQ(Progress(page, reply), "begin end ");
  }
}

// The client answers that nobody needs to carry it out, and the API has no second body.
TEST_F(PageConsentInMeeting, FailsWhenNothingFollowsIt) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video.hasSource = true; });
  const tests::Reply reply = page.Call("setVideoState", tests::Parse(R"({"video": true})"));
  auto [requestId, request] = Prompts().back();
  request.hostPerforms = false;
  host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
  EXPECT_EQ(reply.error(), "10001");
}

// A client that says so too early has mixed it up with another call.
TEST_F(PageConsentInMeeting, NothingIsDoneBeforeTheUserAgrees) {
  const tests::Reply reply = page.Call("setScreenName", tests::Parse(R"({"screenName": "Eve"})"));
  host.service().OnJsSdkCallReturnFromUI(std::get<0>(Prompts().back()), 0, {}, {});
  EXPECT_FALSE(reply.arrived());
  Decide(10017);
  EXPECT_EQ(reply.error(), "10017");
}

}  // namespace
