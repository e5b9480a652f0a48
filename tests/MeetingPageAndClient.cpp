// What a page in a meeting asks of the client around it: of the meeting's window, and of the main client.
#include "tests/support/MainClientOfMeetingTest.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingRoom;
using tests::Page;
using tests::Parse;
using tests::Reply;

using MeetingPageAndClient = tests::MainClientOfMeetingTest;

// These tests let a page call the JavaScript API and watch where the request ends up: at the
// window's sink in host.ui, in the scripted meeting, or as a message to the main client.
// FromMainClient plays the main client's messages, LastToMainClient reads what was sent to it, and
// Decide answers a consent prompt. Some replies stay open until such an answer comes, so a test
// keeps the Reply, feeds the message and then checks the error. Messages and calls pile up during
// a test, which is why many checks look at the last one or count.
TEST_F(MeetingPageAndClient, TheWindowDoesWhatThePageAsks) {
  // The capital letter in Collapse does no harm, but an unknown action is refused with 10002.
  TryAll({{"expandApp", R"({"action": "Collapse"})", ""},
          {"expandApp", R"({"action": "expand"})", ""},
          {"expandApp", R"({"action": "toggle"})", "10002"},
          {"qxHideWebview", "{}", ""},
          {"qxDiscoverApps", "{}", ""},
          {"promptAuthorize", "{}", ""},
          {"launchAppInMeeting", "{}", "10054"}});
  // There are two calls for three requests, since the refused toggle never reached the window.
  // Collapse arrives as false and expand as true.
  const auto expanded = host.ui->Calls(&IVexaServiceUISink::ExpandApp);
  ASSERT_EQ(expanded.size(), 2u);
  EXPECT_FALSE(std::get<bool>(expanded[0]));
  EXPECT_TRUE(std::get<bool>(expanded[1]));
  EXPECT_EQ(std::get<Text>(host.ui->Calls(&IVexaServiceUISink::HideWebview).at(0)), page.id());
  EXPECT_EQ(std::get<2>(host.ui->Calls(&IVexaServiceUISink::PromptAuthorize).at(0)), page.id());
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::DiscoverApps).size(), 1u);
  // Without a sink nobody can carry out the request, and the page has to hear that as an error.
  host.service().RemoveVexaUISink();
  TryAll({{"expandApp", R"({"action": "expand"})", "10001"},
          {"qxHideWebview", "{}", "10001"},
          {"qxDiscoverApps", "{}", "10001"}});
}

TEST_F(MeetingPageAndClient, OnlyAGuestIsAskedToSignIn) {
  Change([](MeetingRoom& room) { room.info.loginAccountId = "account"; });
  EXPECT_EQ(Try("qxPromptLogin"), "10314");
  Change([](MeetingRoom& room) { room.info.loginAccountId = {}; });
  EXPECT_EQ(Try("qxPromptLogin"), "");
  // The call by the signed-in user was turned down before it reached the meeting, so there is just
  // one.
  EXPECT_EQ(std::ranges::count(Meeting::Lock()->Here().calls, Text("PromptLogin")), 1);
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try("qxPromptLogin"), "10001");
}

// The meeting has one connection for an app, whichever of its pages asked.
TEST_F(MeetingPageAndClient, AnAppConnectsFromAnywhereInTheMeeting) {
  Page inChat = OpenPage({.appId = "app-2", .env = 36});
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(inChat.Call("connect").error(), "10039");
  // A connection that the meeting refused must not leave the app marked as connected.
  EXPECT_FALSE(host.service().IsAppConnected("app-2"));
  Meeting::Lock()->refuses = false;
  // The user id has to be known before the connection is made, because the message to the main
  // client carries it.
  FromMainClient(ProcessMessage::GetUserDataResult, Parse(R"({"userId": "ada"})"));
  EXPECT_EQ(inChat.Call("connect").error(), "");
  EXPECT_EQ(LastToMainClient(ProcessMessage::ConnectAppInPt)["srcWebviewId"], inChat.id().Str());
  EXPECT_EQ(LastToMainClient(ProcessMessage::ConnectAppInPt)["userId"], "ada") << "who may sign off meanwhile";
  EXPECT_TRUE(host.service().IsAppConnected("app-2"));
  const Json::Value apps = inChat.Call("getMyOpenedAppList").result()["openedAppList"];
  ASSERT_EQ(apps.size(), 2u);
  // The list holds app-1 and app-2, and the mark belongs to the app, so it must be true for app-2
  // and false for app-1.
  for (const Json::Value& app : apps) EXPECT_EQ(app["isConnectedApp"], app["appId"] == "app-2") << app;

  EXPECT_EQ(inChat.Call("postMessage").error(), "10038") << "the other half is not there yet";
  // Connecting here is one half. Posting works after the main client has reported its own half,
  // and until then it gives 10038.
  FromMainClient(ProcessMessage::ConnectState, Parse(R"({"appId": "app-2", "connected": true, "targetWebviewId": "t"})"));
  EXPECT_EQ(inChat.Call("postMessage").error(), "");
  EXPECT_EQ(LastToMainClient(ProcessMessage::PostMessageToConnectApp)["appId"], "app-2");
}

// An app's page and the one beside its collaboration run the same script, and both connect.
TEST_F(MeetingPageAndClient, AnAppStaysConnectedWhileAPageIsThereThatHasConnected) {
  // This page stays open through all the rounds and never connects. The app still ends up
  // disconnected each time, so a page that has not connected does not hold the connection.
  const Page other = host.OpenAppInMeeting("app-2");
  // A page can go in two ways: its view closes, or the service is told that the app was closed in
  // it.
  const std::function<void(const Page&)> roads[] = {
      [](const Page& page) { page.view().Close(); },
      [&](const Page& page) { host.service().TriggerJsEventOpenCloseApp("app-2", page.id(), false); }};
  // Two ways to leave and two orders make four rounds. With first at 1, pages[1] leaves first and
  // pages[0] has to keep the connection.
  for (const auto& leave : roads)
    for (const size_t first : {0, 1}) {
      Page pages[] = {host.OpenAppInMeeting("app-2"), host.OpenAppInMeeting("app-2")};
      for (Page& each : pages) {
        instances.push_back({"app-2", each.url(), kMeetingEnv, each.id(), 1});
        each.Call("config", Parse(R"({"js_api_lists": ["connect", "onConnect", "postMessage"]})"));
        EXPECT_EQ(each.Call("connect").error(), "");
      }
      FromMainClient(ProcessMessage::ConnectState, Parse(R"({"appId": "app-2", "connected": true})"));
      // One message from the main client answers both pages, and each hears it once.
      for (Page& each : pages) EXPECT_EQ(each.Events("onConnect").size(), 1u);
      EXPECT_EQ(pages[first].Call("connect").error(), "");
      EXPECT_EQ(pages[1 - first].Call("postMessage").error(), "") << "while the other one connects anew";
      // The page that remains has connected itself, so it can go on posting until it leaves too.
      leave(pages[first]);
      EXPECT_EQ(pages[1 - first].Call("postMessage").error(), "");
      leave(pages[1 - first]);
      host.Run();
      EXPECT_FALSE(host.service().IsAppConnected("app-2"));
    }
}

// It may stand in a frame there. The page that comes next fails first.
TEST_F(MeetingPageAndClient, AnAppInTheClientsPageIsConnectedUntilAnotherPageComes) {
  Page inChat = OpenPage({.appId = "app-2", .env = 36});
  EXPECT_EQ(inChat.Call("connect").error(), "");
  // Loads are held so that the test decides when and how they end.
  inChat.recorded().HoldLoads();
  // The first load fails with -1 and the connection survives, as the check at the start of the
  // second round shows. The second load ends with 0, and that breaks the connection.
  for (const int error : {-1, 0}) {
    EXPECT_TRUE(host.service().IsAppConnected("app-2"));
    EXPECT_TRUE(host.apps().OpenApp(inChat.id(), {"app-1", 0, 1}, nullptr));
    AnswerTokenRequests(host);
    // The old document goes in both rounds, so its going alone must not end the connection.
    inChat.view().OnDocumentGone();
    inChat.recorded().EndLoad(error);
    host.Run();
  }
  EXPECT_FALSE(host.service().IsAppConnected("app-2"));
}

// The main client's page closes, and its news crosses the question of another page here.
TEST_F(MeetingPageAndClient, WhoAsksWhileAConnectionEndsIsAnswered) {
  // In the first round the main client's last word is that it is connected, in the second that it
  // is not.
  for (const bool connects : {true, false}) {
    Page pages[] = {host.OpenAppInMeeting("app-2"), host.OpenAppInMeeting("app-2")};
    Json::Value state = Parse(R"({"appId": "app-2", "connected": true})");
    for (Page& each : pages) {
      instances.push_back({"app-2", each.url(), kMeetingEnv, each.id(), 1});
      each.Call("config", Parse(R"({"js_api_lists": ["connect", "onConnect", "postMessage"]})"));
    }
    EXPECT_EQ(pages[0].Call("connect").error(), "");
    FromMainClient(ProcessMessage::ConnectState, state);
    // This question is under way when the news of the closed page comes in, and that news must not
    // swallow it.
    EXPECT_EQ(pages[1].Call("connect").error(), "");
    FromMainClient(ProcessMessage::ClearConnectProp, state);
    // The page that was connected before has lost its connection with that news.
    EXPECT_EQ(pages[0].Call("postMessage").error(), "10038");
    state["connected"] = connects;
    FromMainClient(ProcessMessage::ConnectState, state);
    // Each page has one event by now: the first from the state before the news, the second from
    // the state after it, even if that says not connected.
    for (Page& each : pages) EXPECT_EQ(each.Events("onConnect").size(), 1u);
    EXPECT_EQ(pages[1].Call("postMessage").error(), connects ? "" : "10038");

    // The next one is gone when the main client has no page for it, nor for anybody else.
    EXPECT_EQ(pages[0].Call("connect").error(), "");
    // The page closes while its question is still open. The answer false then ends the connection
    // for the whole app, although the other page is still there.
    pages[0].view().Close();
    state["connected"] = false;
    FromMainClient(ProcessMessage::ConnectState, state);
    EXPECT_FALSE(host.service().IsAppConnected("app-2"));
    // Both pages must be gone before the next round opens two new ones for the same app.
    pages[1].view().Close();
  }
}

// Nobody has asked for the user's list in this meeting so far.
TEST_F(MeetingPageAndClient, AnAppThatOpensByItselfCanBeTurnedOff) {
  const Reply reply = page.Call("setAutoOpenState", Parse(R"({"autoOpen": false})"));
  // The answer is built from the request itself, so that everything in it that ties the two
  // together stays the same.
  Json::Value list = LastToMainClient(ProcessMessage::GetUserData);
  list["settingValue"] = R"({"autoOpenApps": [{"appId": "app-1", "localType": 3, "hasOperated": true}]})";
  FromMainClient(ProcessMessage::GetUserDataResult, list);
  Decide(0);
  Json::Value wish = LastToMainClient(ProcessMessage::SetUserData);
  // Turning off is sent as targetType 0; turning on is sent as 3 further down.
  EXPECT_EQ(Parse(wish["settingValue"].asString()), Parse(R"({"appId": "app-1", "targetType": 0})"));
  EXPECT_FALSE(reply.arrived()) << "the main client decides";
  wish["settingValue"] = R"({"appId": "app-1", "targetType": 0, "isSuccess": true})";
  FromMainClient(ProcessMessage::SetUserDataResult, wish);
  EXPECT_EQ(reply.error(), "");

  // The list of older clients, which the main client has, may still open it; or nothing does.
  for (const auto& [isSet, error] : {std::pair(true, ""), {false, "10311"}}) {
    // The user's list is known from the first round, so this time the main client is not asked for
    // it and the test feeds no list.
    const Reply again = page.Call("setAutoOpenState", Parse(R"({"autoOpen": false})"));
    Decide(0);
    // The old message serves again as the answer, but it needs the id of the new request to reach
    // this reply.
    wish["reqId"] = LastToMainClient(ProcessMessage::SetUserData)["reqId"];
    wish["settingValue"] =
        std::string(R"({"appId": "app-1", "targetType": 0, "isSuccess": )") + (isSet ? "true}" : "false}");
    FromMainClient(ProcessMessage::SetUserDataResult, wish);
    EXPECT_EQ(again.error(), error);
  }

  const Reply refused = page.Call("setAutoOpenState", Parse(R"({"autoOpen": true})"));
  Decide(0);
  wish["reqId"] = LastToMainClient(ProcessMessage::SetUserData)["reqId"];
  wish["settingValue"] = R"({"appId": "app-1", "targetType": 3, "isSuccess": false})";
  FromMainClient(ProcessMessage::SetUserDataResult, wish);
  // A failed wish to turn on gives 10312, where a failed wish to turn off gave 10311.
  EXPECT_EQ(refused.error(), "10312");
}

TEST_F(MeetingPageAndClient, HearsAtOnceThatTheMainClientServesNoApps) {
  // Here 10312 comes even for turning off, because the list never arrived and nothing could be
  // set.
  for (const auto& [api, error] : {std::pair("getAutoOpenState", "10001"), {"setAutoOpenState", "10312"}}) {
    const Reply reply = page.Call(api, Parse(R"({"autoOpen": false})"));
    // Setting asks the user first and getting does not. The name is a plain char pointer, so it is
    // wrapped in Text to compare the letters and not the addresses.
    if (api == Text("setAutoOpenState")) Decide(0);
    Json::Value answer = LastToMainClient(ProcessMessage::GetUserData);
    answer["type"] = "notServed";
    FromMainClient(ProcessMessage::GetUserDataResult, answer);
    EXPECT_EQ(reply.error(), error) << api;
  }
}

TEST_F(MeetingPageAndClient, TheMainClientKnowsTheUsersFormats) {
  Change([](MeetingRoom& room) { room.info.loginAccountId = "account", room.info.infoText = "web.example.com"; });
  // In the first case 24-hour time is off, which gives hourUnit 12. The second text is cut off and
  // cannot be parsed, so not even its dateFormat comes through, but webDomain, which comes from
  // the meeting, does.
  const struct {
    const char *settings, *told;
  } cases[] = {
      {R"({"dateFormat": "d.M.y", "shortDateFormat": 1, "is24TimeFormat": false, "isLogEnabled": true})",
       R"({"dateFormat": "d.M.y", "hourUnit": "12", "logClient": true, "webDomain": "web.example.com"})"},
      {R"({"dateFormat": "d.M.y", )", R"({"webDomain": "web.example.com"})"},
  };
  for (const auto& c : cases) {
    const Reply reply = page.Call("qxGetClientInfo");
    Json::Value answer = LastToMainClient(ProcessMessage::GetDateFormat);
    answer["dateFormat"] = c.settings;
    FromMainClient(ProcessMessage::GetDateFormat, answer);
    Json::Value told = reply.result();
    // These depend on the machine that runs the test. What is left is compared as a whole, so an
    // unexpected field fails too.
    for (const char* ofMachine : {"timeZone", "os", "product"}) told.removeMember(ofMachine);
    EXPECT_EQ(told, Parse(c.told)) << c.settings;
  }
}

TEST_F(MeetingPageAndClient, TheMainClientHearsOfNewResources) {
  EXPECT_EQ(Try("qxNotifyStaticResourceUpdate"), "");
  EXPECT_EQ(LastToMainClient(ProcessMessage::GetStaticResource), Parse(R"({"appId": "app-1"})"));
}

TEST_F(MeetingPageAndClient, TheWaitingRoomsPagesAreServedHere) {
  EXPECT_EQ(OpenPage({.env = kWaitingRoomEnv}).Call("qxGetUserInfo").error(), "");
}

// The question names who will be the host.
TEST_F(MeetingPageAndClient, TheHostIsAskedBeforeThePageLeavesOrJoins) {
  const Text ada = Meeting::ParticipantUUID(Meeting::AddPerson("Ada"));
  // The meeting's own address has to be known, so that a page that wants to join the same meeting
  // can be recognised.
  Change([](MeetingRoom& room) { room.item.showsJoinUrl = true, room.details.joinUrl = "https://meet/1"; });
  TryAll({{"leaveMeeting", R"({"newHost": "nobody"})", "10051"},
          {"joinMeeting", R"({"newHost": "nobody", "joinURL": "https://meet/2"})", "10051"},
          {"joinMeeting", R"({"newHost": "", "joinURL": ""})", "10210"},  // it would stand for a new meeting
          {"joinMeeting", R"({"newHost": "", "joinURL": "https://meet/1"})", ""}});
  // Neither the three errors nor the join into the present meeting, which succeeds, puts a
  // question to the user.
  EXPECT_TRUE(Prompts().empty());

  // The question's number depends on both the call and the name: 2 and 6 when a new host is named,
  // 3 and 7 when nobody is.
  const struct {
    const char* api;
    Text newHost;
    uint32_t question;
    const char* name;
  } cases[] = {{"leaveMeeting", ada, 2, "Ada"},
               {"leaveMeeting", "", 3, ""},
               {"joinMeeting", ada, 6, "Ada"},
               {"joinMeeting", "", 7, ""}};
  Json::Value arguments = Parse(R"({"joinURL": "https://meet/2"})");
  for (const auto& c : cases) {
    arguments["newHost"] = c.newHost.Str();
    page.Call(c.api, arguments);
    // The prompts pile up undecided, so the newest is the one for this case.
    const JsCallConsentRequest prompt = std::get<1>(Prompts().back());
    EXPECT_EQ(prompt.meetingSwitch, c.question);
    EXPECT_EQ(prompt.newHostName, c.name);
  }
  Decide(0);
  EXPECT_EQ(LastToMainClient(ProcessMessage::JoinMeetingAndOpenApp)["joinURL"], "https://meet/2");
  // The last case names no new host while Ada is there, so after the consent the window still has
  // to ask who follows.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::ShowHostLeavePrompt).size(), 1u);
}

// Each case has a meeting of its own. A host who names nobody is asked by the window, unless nobody else is there.
TEST_F(MeetingPageAndClient, ThePageLeavesAsTheUsersRoleAllows) {
  enum Scene { kHostAlone, kHostWithAda, kGuest, kMeetingRefuses };
  enum Outcome { kStays, kWindowAsks, kLeaves, kHandsOver };
  // Ada is the second person of each meeting that has her, which makes her participant-2 here and
  // UserId(2) below.
  const char *nobody = R"({"newHost": ""})", *ada = R"({"newHost": "{participant-2}"})";
  // A guest who names a new host gets the error 10209 and leaves all the same. When the meeting
  // refuses, the error is 10207 and the page's user stays.
  const struct {
    Scene scene;
    const char *args, *error;
    Outcome outcome;
  } cases[] = {
      {kHostAlone, nobody, "", kLeaves}, {kHostWithAda, nobody, "", kWindowAsks}, {kHostWithAda, ada, "", kHandsOver},
      {kGuest, ada, "10209", kLeaves},   {kMeetingRefuses, ada, "10207", kStays},
  };
  // Meeting::Start replaces the meeting, so the user's record is kept here and put back in every
  // round.
  const VexaUserRecordPtr user = Meeting::Lock()->Here().userRecord;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Meeting::Start();
    Change([&](MeetingRoom& room) { room.userRecord = user; });
    if (c.scene != kHostAlone) Meeting::AddPerson("Ada");
    if (c.scene == kGuest) {
      Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = false; });
      Change([](MeetingRoom& room) { room.status = {}; });
    }
    // This comes after the scene is set, and it also takes back the refusal of an earlier case.
    Meeting::Lock()->refuses = c.scene == kMeetingRefuses;
    // The sink's calls are not reset between cases, so the count before the call is needed to see
    // a new one.
    const size_t asked = host.ui->Calls(&IVexaServiceUISink::ShowHostLeavePrompt).size();

    EXPECT_EQ(Try("leaveMeeting", c.args), c.error);
    const MeetingRoom room = Meeting::Lock()->Here();
    // Leaving empties the room's users. Handing over does so as well, after making Ada the host.
    EXPECT_EQ(room.users.empty(), c.outcome == kLeaves || c.outcome == kHandsOver);
    // The whole list is compared: one MakeHost for Ada when handing over, and anything else in the
    // other cases.
    EXPECT_EQ(room.commands == (std::vector<platform::SentCommand>{{ConfCommand::MakeHost, Meeting::UserId(2)}}),
              c.outcome == kHandsOver);
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::ShowHostLeavePrompt).size() > asked, c.outcome == kWindowAsks);
  }
}

}  // namespace
