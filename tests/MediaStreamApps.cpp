// An app gets the meeting's media as a stream: its pages start it, and the host has a say.
#include <gmock/gmock.h>

#include "platform/AppBridge.h"
#include "tests/support/MainClientOfMeetingTest.h"
#include "vExa/meeting/LvsxRecordBook.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using QX_MEETING_BRIDGE::IVexasEventSink;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::Field;
using testing::FieldsAre;
using testing::Key;
using testing::Not;

// Plays a meeting in which apps take its media as streams: pages start, pause and stop them, the
// meeting raises events, and the window speaks for its user. The fixture's helpers take these
// parts. Try calls as the page, Raise and the helpers built on it speak as the meeting, and Heard,
// Shown and Told read what the page, the window and the meeting got. Raise runs the host
// afterwards but Try doesn't, so a test that needs the later effects of a page's call has to run
// it. Told empties what it reads, while Heard, Shown and Opened give everything since the test
// began.
enum HostSetting : uint32_t { kOff = 0, kOn = 1, kAsk = 2 };
enum MeetingEvent : uint32_t { kHostChanged = 1, kOwnerStatesChanged = 96, kBotRelationChanged = 127 };
// The "16" that the fixture's marketplace answers therefore turns up as the 2 in
// "RequestLvsxApproval app-1 2".
constexpr uint32_t kInfoRequest = 3525, kFeatures = 2;  // the meeting's bit for the marketplace's option 16

struct MediaStreamApps : tests::MainClientOfMeetingTest {
  MediaStreamApps() {
    // With this answer app-1 is known to the marketplace as an app with the feature. Tests that
    // need a slow or failing answer hold or replace it.
    host.marketplace.On(kInfoRequest, tests::Parse(R"([{"id": "app-1", "displayName": "One", "appFeatureOptions": "16"}])"));
    tests::AnswerTokensAtOnce(host);
    // Heard reads this event, so the page has to list it before anything happens.
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onLVSXStatusChange"]})"));
  }
  void Raise(std::function<void(IVexasEventSink&)> event) {
    Meeting::RaiseApp(std::move(event));
    host.Run();
  }
  void UserEvent(MeetingEvent event, int person) {
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(event, Meeting::UserId(person)); });
    host.Run();
  }
  void Set(HostSetting setting) {
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxHostSetting(setting); });
  }
  // Speaks as the host's answer to my request for app-1. After 2 the page hears nothing and after
  // 1 the stream starts, as WaitForTheHost shows.
  void Answered(uint32_t answer, uint32_t instType = 1) {
    const KorLVSXRequestInfo request{3, mine, kFeatures, "app-1", answer};
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionResult(request, instType); });
  }
  // Gives just the error of the call itself, "" when there is none. What the call sets off later
  // shows in Heard and Shown.
  std::string Try(const char* api) { return page.Call(api).error(); }
  std::vector<std::string> Heard() {
    std::vector<std::string> words;
    for (const Json::Value& event : page.Events("onLVSXStatusChange")) words.push_back(event["status"].asString());
    return words;
  }
  std::vector<uint32_t> Shown() {
    std::vector<uint32_t> statuses;
    for (const auto& [owner, appId, status] : host.ui->Calls(&IVexaServiceUISink::OnLvsxAppStatusChanged))
      statuses.push_back(status);
    return statuses;
  }
  void Reported(const LvsxAppStatusInfo& report) {
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppStatusChange(report); });
  }
  void RequestedInMyName() {
    const KorLVSXRequestInfo request{3, mine, kFeatures, "app-1", kNoAnswer};
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest(request, 1); });
  }
  // Leaves the host's setting at kAsk and my request for app-1 with the host, sent the way the
  // window sends it.
  void AskHost() {
    Set(kAsk);
    EXPECT_TRUE(host.service().RequestLvsxAppsInfo({"app-1"}));
    host.Run();
  }
  // Takes the host's role out of my status. A test about the handover itself raises kHostChanged
  // afterwards.
  static void GiveUpHosting() {
    Change([](platform::MeetingRoom& room) { room.status = {}; });
  }
  // What the meeting was asked for, or told, since the last look.
  std::vector<Text> Told() {
    host.Run();
    // The calls are swapped for an empty list, so a bare Told() throws away what came before and
    // the next look shows just the step under test.
    return std::exchange(Meeting::Lock()->Here().calls, {});
  }
  std::vector<LvsxAANAppInfo> Listed() {
    std::vector<LvsxAANAppInfo> apps;
    EXPECT_TRUE(host.service().GetLvsxAANListInfo(apps));
    return apps;
  }
  // The apps that were opened automatically so far.
  std::vector<Text> Opened() {
    host.Run();
    std::vector<Text> appIds;
    // Counts what was asked of the marketplace, not the windows: an app that the marketplace turns
    // away is in the list too.
    for (const auto& request : host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>())
      if (request->mOpenPurpose == kOpenAutomatically) appIds.push_back(request->mAppId);
    return appIds;
  }

  const uint32_t mine = Meeting::NodeId(1);
};

TEST_F(MediaStreamApps, AreControlledByTheirOwnPages) {
  // The meeting's answers now come when the host runs, so each call below ends before its effect
  // arrives.
  platform::AnswerWhen(platform::Answers::Later);
  // The calls form one story, and each error follows from the state that the calls before have
  // left. Pausing works only while the stream runs, hence 10306 before the start and on the second
  // pause in a row. A start while it runs gives 10308, but a start while it is paused is accepted
  // and resumes it, which is the second "resumed" below.
  const std::pair<const char*, std::string> kCalls[] = {
      {"pauseLVSX", "10306"},  {"stopLVSX", "10001"}, {"startLVSX", ""},      {"startLVSX", "10308"},
      {"resumeLVSX", "10306"}, {"pauseLVSX", ""},     {"pauseLVSX", "10306"}, {"resumeLVSX", ""},
      {"pauseLVSX", ""},       {"startLVSX", ""},     {"stopLVSX", ""},       {"stopLVSX", "10001"}};
  for (const auto& [api, error] : kCalls) {
    SCOPED_TRACE(api);
    EXPECT_EQ(Try(api), error);
    host.Run();
  }
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started", "paused", "resumed", "paused", "resumed", "stopped"));
  EXPECT_THAT(Shown(),
              ElementsAre(kLvsxStarting, kLvsxRunning, kLvsxPaused, kLvsxRunning, kLvsxPaused, kLvsxRunning, kLvsxStopped));
  // A stopped stream stays in the list that the page gets, with its last status.
  const Json::Value streams = page.Call("getLVSXStatus").result()["lvsxStatus"];
  ASSERT_EQ(streams.size(), 1u);
  EXPECT_EQ(streams[0]["status"], "stopped");
  EXPECT_EQ(streams[0]["displayName"], "Me");
}

TEST_F(MediaStreamApps, BlockedOrOutsideOfAMeetingDontStart) {
  EXPECT_EQ(OpenPage().Call("startLVSX").error(), "10007");
  // Mode 3 blocks the app, while mode 2 in later tests authorizes it.
  Change([](platform::MeetingRoom& room) { room.lvsxStartModes = {0, {{"app-1", 3}}}; });
  EXPECT_EQ(Try("startLVSX"), "10320");
  host.Run();  // the window hears of it once the app's name is known
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnAppHeadArrived), ElementsAre(FieldsAre(kLvsxRefused, Not(""))));
  Change([](platform::MeetingRoom& room) { room.app.lvsx = false; });
  // The block is still in place, so 10307 instead of 10320 shows that the room's own switch is
  // looked at first.
  EXPECT_EQ(Try("startLVSX"), "10307");
}

// A name that is at hand comes with no later answer that the notice could wait for.
TEST_F(MediaStreamApps, ANoticeDoesNotWaitForANameThatIsAtHand) {
  Change([](platform::MeetingRoom& room) { room.lvsxStartModes = {0, {{"app-1", 3}}}; });
  ASSERT_EQ(Try("startLVSX"), "10320");
  // The first refusal fetches the app's name here; the second one then has it at hand.
  host.Run();
  Change([](platform::MeetingRoom& room) { room.app.state = 5; });  // apps aren't served for now
  EXPECT_EQ(Try("startLVSX"), "10320");
  host.Run();
  const auto notice = FieldsAre(kLvsxRefused, Not(""));
  // One notice for each refusal, and the second came although no answer could arrive any more.
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnAppHeadArrived), ElementsAre(notice, notice));
}

// The name may come when the window shows another meeting already.
TEST_F(MediaStreamApps, ANoticeEndsWithItsMeeting) {
  constexpr uint32_t kHead = 3503;
  // Holding the head back keeps the name away until the meeting has changed.
  host.marketplace.Hold(kHead);
  Change([](platform::MeetingRoom& room) { room.lvsxStartModes = {0, {{"app-1", 3}}}; });
  ASSERT_EQ(Try("startLVSX"), "10320");
  host.Run();
  host.module().ReleaseConfService();
  // The new service gets the same window, so a notice that outlived the old one would show up
  // there.
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  host.marketplace.LetGo(kHead);
  host.Run();
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnAppHeadArrived), ElementsAre());
}

TEST_F(MediaStreamApps, HearThatTheMeetingRefusedTheirStart) {
  ASSERT_EQ(Try("startLVSX"), "");
  ASSERT_EQ(Try("stopLVSX"), "");
  Meeting::Lock()->refuses = true;
  // This start reaches the meeting within the call, so the refusal is the call's own error. Where
  // the app's data is held back, as in ADeletedStartTakesItsTimeOutAlong, Try returns "" before
  // the meeting refuses.
  EXPECT_EQ(Try("startLVSX"), "10308");
}

// Some ran before I was let in; and a stream may come to a participant who has asked for one.
TEST_F(MediaStreamApps, AreListedOnceAndByTheWindowsOwnServiceToo) {
  LvsxAppStatusInfo stream{.appInstId = 7, .ownerIndex = 4242, .state = kReportRuns, .appId = "app-1", .sessionId = "s"};
  // The room holds the stream already, and the service finds it there when AutoOpenForLvsxApp
  // looks on arrival.
  Change([=](platform::MeetingRoom& room) { room.lvsxReports = {stream}; });
  host.service().AutoOpenForLvsxApp();
  std::vector<LvsxAANAppInfo> seen;
  EXPECT_TRUE(host.service().GetLvsxService()->GetLvsxAANListInfo(seen));
  EXPECT_EQ(seen.size(), 1u);

  const uint32_t adas = Meeting::NodeId(Meeting::AddPerson("Ada"));
  Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest({3, adas, kFeatures, "app-1", 0}, 1); });
  // The old stream of owner 4242 and Ada's request are two entries so far.
  EXPECT_EQ(Listed().size(), 2u);
  stream.ownerIndex = adas;
  // The stream with instance 7 passes from owner 4242 to Ada, who has an entry for app-1 from her
  // request. Both must become one entry that keeps the running state, not two for the same owner
  // and app.
  Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppOwnerIndexUpdated(stream); });
  ASSERT_EQ(Listed().size(), 1u);
  EXPECT_EQ(Listed()[0].status, kLvsxRunning);
}

// The services may start when the meeting streams already.
TEST_F(MediaStreamApps, ControlAStreamThatIsOlderThanTheServices) {
  Change([this](platform::MeetingRoom& room) {
    room.lvsxReports = {{.appInstId = 7, .ownerIndex = mine, .state = kReportRuns, .appId = "app-1", .sessionId = "s"}};
  });
  host.module().ReleaseConfService();
  // The test raises no event for this stream, so the new service has to pick it up from the room's
  // reports.
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  EXPECT_EQ(Try("stopLVSX"), "");
  // The page was never told of a start, so "stopped" is the first word it hears.
  EXPECT_THAT(Heard(), ElementsAre("stopped"));
}

TEST_F(MediaStreamApps, HearOfAStreamThatTheMeetingRunsByItself) {
  std::vector<Text> tiles;
  // The listener writes to a local of this test, so it is taken off again before the test ends.
  platform::SetBridgeListener([&](const AppBridgeMessage& message) {
    if (message.name == "DLEv_UpdateVideoTile") tiles.push_back(message.payload);
  });
  // The flag makes the window show this stream as kLvsxRunningByItself and not as one that a page
  // started.
  LvsxAppStatusInfo report{.appInstId = 7, .ownerIndex = mine, .flags = 1, .state = kReportRuns, .appId = "app-1"};
  Reported(report);  // without a session there is nothing to tell a page
  report.sessionId = "s";
  Reported(report);
  // The window hears of both reports, with and without a session; the page hears "started" once.
  EXPECT_THAT(Shown(), ElementsAre(kLvsxRunningByItself, kLvsxRunningByItself));
  report.state = kReportPaused;
  Reported(report);
  // The app's page has no hold on such a stream: resume and stop fail with the errors of an app
  // that has none.
  EXPECT_EQ(Try("resumeLVSX"), "10306");
  EXPECT_EQ(Try("stopLVSX"), "10001");

  Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppInstanceEnded(report); });
  platform::SetBridgeListener(nullptr);
  EXPECT_THAT(Heard(), ElementsAre("started", "paused", "stopped"));
  EXPECT_EQ(page.Events("onLVSXStatusChange")[0]["lvsxSessionId"], "s");
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnLvsxAppDataDeleted), ElementsAre(FieldsAre("app-1", mine)));
  EXPECT_TRUE(Listed().empty());
  // Three reports and the end of the stream make four updates of the tile.
  ASSERT_EQ(tiles.size(), 4u);
  EXPECT_EQ(tests::Parse(tiles.back().Str())["ownerIndex"].asUInt(), mine);
}

// The second start has its own two minutes.
TEST_F(MediaStreamApps, ADeletedStartTakesItsTimeOutAlong) {
  // The app's data is held back, so the call ends without an error and the meeting refuses
  // afterwards. That leaves a start that waits for its time-out.
  const auto startInVain = [this] {
    host.marketplace.Hold(kInfoRequest);
    EXPECT_EQ(Try("startLVSX"), "");
    Meeting::Lock()->refuses = true;
    host.marketplace.LetGo(kInfoRequest);
    host.Run();
    Meeting::Lock()->refuses = false;
  };
  startInVain();
  // The room lists the failed start under the number 3, which the deletion further down uses.
  Change([this](platform::MeetingRoom& room) { room.lvsxInstances = {{3, mine, 0, "app-1", 0}}; });
  Set(kOff);  // the record learns its id
  // 100 of the first start's 120 seconds are over when it is deleted.
  host.Advance(100000);
  Raise([](IVexasEventSink& sink) { sink.OnLvsxAppInstanceEnded({.appId = "app-2"}); });  // has no id, and is not this one
  EXPECT_EQ(Listed().size(), 1u);
  Raise([](IVexasEventSink& sink) { sink.OnLvsxAppDataDeleted(3); });
  EXPECT_TRUE(Listed().empty());

  startInVain();
  // 219 seconds after the first start and 119 after the second. A time-out left over from the
  // first would have fired by now.
  host.Advance(119000);
  EXPECT_THAT(Shown(), ElementsAre());
  // With this last second the second start has had its full 120, and it times out once.
  host.Advance(1000);
  EXPECT_THAT(Shown(), ElementsAre(kLvsxTimedOut));
}

// I am no host, and the host wants to be asked.
TEST_F(MediaStreamApps, WaitForTheHost) {
  GiveUpHosting();
  Set(kOff);
  // With the setting off, a participant's start fails at once and nobody is asked.
  EXPECT_EQ(Try("startLVSX"), "10308");
  Set(kAsk);
  // No error, but no start either: the call is accepted and waits for an answer.
  EXPECT_EQ(Try("startLVSX"), "");
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnLvsxAppsInfo).size(), 1u);  // the window asks the user, then the host
  Told();
  // The page's call alone hasn't reached the host. It takes the window's request for that.
  AskHost();
  EXPECT_THAT(Told(), ElementsAre("RequestLvsxApproval app-1 2"));
  Answered(2);
  EXPECT_THAT(Heard(), ElementsAre());
  Answered(1);
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
}

// Any client can say that I ask, and that the host allows it.
TEST_F(MediaStreamApps, StartForNobodyElsesRequest) {
  const ConfLocalStatus asHost = Meeting::Lock()->Here().status;
  GiveUpHosting();
  // An approval and a request in my name arrive under either setting, though neither my page nor
  // my window has asked for anything.
  for (const HostSetting setting : {kOff, kAsk}) {
    Set(setting);
    Answered(kAnswerAllowed);
    RequestedInMyName();
  }
  // A switch to kOn lets waiting requests go, so it must find none that is mine.
  Set(kOn);
  Set(kAsk);
  RequestedInMyName();
  Change([&](platform::MeetingRoom& room) { room.status = asHost; });
  UserEvent(kHostChanged, 1);
  EXPECT_THAT(Heard(), ElementsAre());
}

// I am the host, and Ada's apps ask.
TEST_F(MediaStreamApps, AreAnsweredByTheHost) {
  const uint32_t ada = Meeting::NodeId(Meeting::AddPerson("Ada"));
  // Gives the line that the meeting records for an answer to Ada. The rest names the app, its
  // features and the answer: " app-2 2 1" allows feature 2 to app-2, and a last number of 2
  // refuses it.
  const auto answer = [=](const char* rest) { return Text("AnswerLvsxRequest " + std::to_string(ada) + rest); };
  host.service().SetLvsxMode(3);
  // The window's mode 3 is the room's 2, so the numbers of the two sides can't be used for each
  // other.
  EXPECT_EQ(Meeting::Lock()->Here().app.lvsxMode, kAsk);
  // The same request twice, then one with all bits set. Just the first brings a prompt, and the
  // answers below carry its 2 and not the wider bits.
  for (const uint32_t features : {kFeatures, kFeatures, ~0u})  // I allow what my prompt shows
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest({3, ada, features, "app-2", kNoAnswer}, 1); });
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnLvsxPermissionRequest), ElementsAre(FieldsAre("app-2", ada, kFeatures)));
  Told();
  host.service().RespondLvsxPermissionRequests({"app-2"}, ada, false);
  host.service().RespondLvsxPermissionRequests({"app-2"}, ada, true);
  EXPECT_THAT(Told(), ElementsAre(answer(" app-2 2 2"), answer(" app-2 2 1")));

  // One that runs without having asked is taken note of; one that asked is not.
  EXPECT_TRUE(host.service().UpdateLvsxAppState(ada, "app-3", kActionStart));
  Told();
  // Both streams report that they run. For app-3, started above without a request, the note goes
  // out with features 4 and answer 3; app-2 has asked before and gets none.
  for (const auto& [appId, appInstId] : {std::pair("app-2", 7u), std::pair("app-3", 8u)})
    Reported({.appInstId = appInstId, .ownerIndex = ada, .appFeatureOptions = 4, .state = kReportRuns, .appId = appId});
  EXPECT_THAT(Told(), testing::AllOf(Contains(answer(" app-3 4 3")), Not(Contains(answer(" app-2 4 3")))));
}

// I refuse, in either way that the window has, and Ada asks once more.
TEST_F(MediaStreamApps, MayAskAgainOnceTheyWereAnswered) {
  const uint32_t ada = Meeting::NodeId(Meeting::AddPerson("Ada"));
  // Raises Ada's request once more and returns the prompts of the whole test. The number grows
  // only if the request before it was settled.
  const auto prompts = [&] {
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest({3, ada, kFeatures, "app-2", kNoAnswer}, 1); });
    return host.ui->Calls(&IVexaServiceUISink::OnLvsxPermissionRequest).size();
  };
  EXPECT_EQ(prompts(), 1u);
  host.service().RespondLvsxPermissionRequests({"app-2"}, ada, false);
  EXPECT_EQ(prompts(), 2u);
  host.service().GetLvsxService()->RespondLvsxPermissionRequests({"app-2"}, ada, false);
  EXPECT_EQ(prompts(), 3u);
  // Dismissing the prompt settles the request as well, so the next one is shown.
  host.service().UpdateLvsxAppState(ada, "app-2", kActionDismiss);
  EXPECT_EQ(prompts(), 4u);
  // Nobody has answered since the last prompt, so the same request brings no second one.
  EXPECT_EQ(prompts(), 4u);
  const auto openNewWindow = [&] {
    host.service().RemoveVexaUISink();
    host.service().SetVexaUISink(host.ui.get());
  };
  openNewWindow();  // which shows no prompt yet
  // The old window took its unanswered prompt along, so the repeated request has to be shown in
  // the new one.
  EXPECT_EQ(prompts(), 5u);
  host.service().GetLvsxService()->RespondLvsxPermissionRequests({"app-2"}, ada, false);
  // This time the request was refused before the window changed, so nothing is left to show.
  openNewWindow();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnLvsxPermissionRequest).size(), 5u) << "I have refused";
}

// The next host answers what Ada waits for. What runs already stays in my list.
TEST_F(MediaStreamApps, ThatWaitAreNoLongerMineWhenIHandOver) {
  const uint32_t ada = Meeting::NodeId(Meeting::AddPerson("Ada"));
  Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest({3, ada, kFeatures, "waits", kNoAnswer}, 1); });
  // A stream that runs already, beside the request that still waits for me.
  Reported({.appInstId = 7, .ownerIndex = ada, .state = kReportRuns, .appId = "runs"});
  ASSERT_EQ(Listed().size(), 2u);
  GiveUpHosting();
  UserEvent(kHostChanged, 2);
  // The window is told about the dropped request by name and owner, so it can take down what it
  // shows for it.
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnLvsxAppRemoved),
              ElementsAre(FieldsAre(Field(&LvsxAppRecord::appId, "waits"), ada)));
  EXPECT_THAT(Listed(), ElementsAre(Field(&LvsxAANAppInfo::appId, "runs")));
}

// One that the former host refused starts only if the meeting lists it as mine to run.
TEST_F(MediaStreamApps, ThatWaitStartWhenIBecomeTheHost) {
  const ConfLocalStatus asHost = Meeting::Lock()->Here().status;
  GiveUpHosting();
  AskHost();
  RequestedInMyName();
  Change([](platform::MeetingRoom& room) { room.lvsxApps = {{"listed", 1, 0, 0}}; });
  // Both are refused already and differ only in whether the room lists them.
  for (const KorLVSXRequestInfo& request : {KorLVSXRequestInfo{4, mine, kFeatures, "listed", kAnswerDenied},
                                            KorLVSXRequestInfo{5, mine, kFeatures, "unlisted", kAnswerDenied}})
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionRequest(request, 1); });
  EXPECT_THAT(Heard(), ElementsAre());

  Change([&](platform::MeetingRoom& room) { room.status = asHost; });
  UserEvent(kHostChanged, 1);
  EXPECT_THAT(Told(), Contains(Text("AnswerLvsxRequest " + std::to_string(mine) + " app-1 2 3")));
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
  std::set<Text> running;
  // The lock is held by a variable of the loop, so the reports can't change or vanish while they
  // are read.
  for (const auto meeting = Meeting::Lock(); const LvsxAppStatusInfo& report : meeting->Here().lvsxReports)
    if (report.state == kReportRuns) running.insert(report.appId);
  EXPECT_THAT(running, ElementsAre("app-1", "listed"));
}

TEST_F(MediaStreamApps, NeedAHostWhoCanBeAskedUnlessTheyAreAuthorized) {
  GiveUpHosting();
  Set(kAsk);
  Change([](platform::MeetingRoom& room) { room.info.hostAcceptsApproval = 0; });
  EXPECT_EQ(Try("startLVSX"), "10308");
  // The host still takes no requests, yet the reason changes from 2 to 1: a missing host is
  // noticed first.
  Change([](platform::MeetingRoom& room) { room.info.hostPresence = 0; });
  EXPECT_EQ(Try("startLVSX"), "10308");
  EXPECT_THAT(host.ui->Calls(&IVexaServiceUISink::OnLvsxStartFailed), ElementsAre(FieldsAre(2u), FieldsAre(1u)));

  // Mode 2 authorizes the app, which doesn't help while the setting is off.
  Change([](platform::MeetingRoom& room) { room.lvsxStartModes = {0, {{"app-1", 2}}}; });
  Set(kOff);
  EXPECT_EQ(Try("startLVSX"), "10308");
  std::vector<std::string> lines;
  for (const Text& line : Told()) lines.push_back(line.Str());
  EXPECT_THAT(lines, ElementsAre("WriteLvsxDiag LVSX_APP 4,AppId:app-1,Name:,Reason:host not support",
                                 "WriteLvsxDiag LVSX_APP 3,AppId:app-1,Name:,Reason:host not in meeting",
                                 EndsWith("in Host Tools setting")));
  Set(kAsk);
  // The host is still away, but an authorized app needs nobody's answer under kAsk.
  EXPECT_EQ(Try("startLVSX"), "");
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
}

// Those that the meeting names open for a guest; a user's own list comes from the main client.
TEST_F(MediaStreamApps, OpenByThemselves) {
  const auto autoOpenIn = [this](uint32_t state) {
    // State 5 opens nothing and 11 opens the room's list. With 0 the service asks the main client
    // for the user's list.
    Change([=](platform::MeetingRoom& room) { room.app.state = state, room.lvsxAutoOpen = {"app-2"}; });
    host.service().AutoOpenForLvsxApp();
  };
  autoOpenIn(5);
  EXPECT_THAT(Opened(), ElementsAre());
  autoOpenIn(11);
  EXPECT_THAT(Opened(), ElementsAre("app-2"));

  autoOpenIn(0);
  // The answer is built on the question itself, so whatever identifies the question comes back
  // unchanged.
  Json::Value answer = LastToMainClient(ProcessMessage::GetUserData);
  // Of the entries from the web, 3 and 2 open here while 1 does not. "own" carries only a local
  // type and stays closed too.
  answer["settingValue"] = R"({"autoOpenApps": [{"appId": "own", "localType": 3},
                                                {"appId": "always", "webType": 3, "isFromWeb": true},
                                                {"appId": "if-allowed", "webType": 1, "isFromWeb": true},
                                                {"appId": "if-not", "webType": 2, "isFromWeb": true}]})";
  host.service().HandleMessageFromPt(6, answer.toStyledString());
  // "app-2" is left from the guest's round above, since Opened covers the whole test; it isn't
  // opened a second time.
  EXPECT_THAT(Opened(), testing::UnorderedElementsAre("app-2", "always", "if-not"));
}

TEST_F(MediaStreamApps, DoNotOpenInARoomOrForTheNextUserWhenTheListIsLate) {
  size_t before = 0;
  const std::pair<std::function<void()>, size_t> cases[] = {
      {[] {}, 1},
      {[] { Change([](platform::MeetingRoom& room) { room.info.kind = MeetingInfo::kNewBreakoutRoom; }); }, 0},
      {[this] { host.service().SignOff(), host.service().SetVexaUISink(host.ui.get()); }, 0},
  };
  for (const auto& [happens, opened] : cases) {
    // Each round starts signed off and in an ordinary room, so the list has to be asked for anew.
    host.service().HandleMessageFromPt(6, ComposeVexaUserDataJson({{}, UserData::kSignedOff, {}}));
    Change([](platform::MeetingRoom& room) { room.app.state = 0, room.info.kind = {}; });
    host.service().AutoOpenForLvsxApp();
    Json::Value answer = LastToMainClient(ProcessMessage::GetUserData);
    answer["settingValue"] = R"({"autoOpenApps": [{"appId": "app-2", "webType": 3, "isFromWeb": true}]})";
    // The question was taken down before this, so its answer belongs to the situation that just
    // ended.
    happens();
    host.service().HandleMessageFromPt(6, answer.toStyledString());
    // Compares with the total of the round before and leaves the new total for the next one.
    EXPECT_EQ(Opened().size() - std::exchange(before, Opened().size()), opened);
  }
}

// The user has not asked for this open, so an app that is no longer allowed is passed over.
TEST_F(MediaStreamApps, ThatCannotOpenByThemselvesGetNoWindowAndNoNotice) {
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType, [](const MarketplaceRequest&) {
    return platform::WebReply{.status = 403, .webErrorCode = 4038, .appStatusError = true};
  });
  // The user's list is there before the apps are opened, so no question to the main client stands
  // in between.
  host.service().HandleMessageFromPt(
      static_cast<int32_t>(ProcessMessage::GetUserDataResult),
      ComposeVexaUserDataJson(
          {{}, "getAutoOpenAppsInfo", R"({"autoOpenApps": [{"appId": "app-2", "webType": 3, "isFromWeb": true}]})"}));
  host.service().AutoOpenForLvsxApp();
  // The app was tried, which gives the two zeros below their meaning.
  ASSERT_THAT(Opened(), ElementsAre("app-2"));
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::PrepareOpenInWebview).size(), 0u);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent).size(), 0u);
}

// What a participant's apps do on arrival in the main meeting, by the host's setting.
TEST_F(MediaStreamApps, StartOnArrivalAsFarAsTheHostLetsThem) {
  GiveUpHosting();
  // Without records nothing is remembered from one setting to the next, so each round has to send
  // its queries again.
  host.marketplace.On(kInfoRequest, 500);  // no records come of it
  Change([](platform::MeetingRoom& room) {
    room.app.state = 5;
    // "listed" and "off" share the last number but differ in the second, and "off" is never asked
    // about under any setting.
    room.lvsxApps = {{"plain", 1, 0, 0}, {"authorized", 1, 0, 0}, {"listed", 1, 0, 1}, {"off", 0, 0, 1}};
    room.lvsxStartModes = {0, {{"authorized", 2}}};
  });
  // With the setting off, only "listed" is looked up. When it is on, all three go in one query,
  // and under kAsk each goes on its own.
  const std::pair<HostSetting, std::multiset<Text>> kCases[] = {
      {kOff, {"ids=listed"}}, {kOn, {"ids=plain,authorized,listed"}}, {kAsk, {"ids=authorized", "ids=plain", "ids=listed"}}};
  // Sent returns all requests since the test began; this marks where the current round starts.
  size_t seen = 0;
  for (const auto& [setting, queries] : kCases) {
    Meeting::Lock()->Here().app.lvsxMode = setting;
    host.service().AutoOpenForLvsxApp();
    host.Run();
    const auto sent = host.marketplace.Sent<KX_webservice::MarketplaceVexaGetVexaLvsxInfo>();
    std::multiset<Text> asked;
    for (; seen < sent.size(); ++seen) asked.insert(sent[seen]->mQuery);
    EXPECT_EQ(asked, queries) << setting;
  }

  // Now "plain" gets a record and the others an empty list. The room still has kAsk from the last
  // round, so "plain" must go to the host for approval.
  host.marketplace.On(kInfoRequest, [](const MarketplaceRequest& request) {
    const Text& query = static_cast<const KX_webservice::MarketplaceVexaGetVexaLvsxInfo&>(request).mQuery;
    return platform::WebReply{
        .body = query == "ids=plain" ? R"([{"id": "plain", "displayName": "Plain", "appFeatureOptions": "16"}])" : "[]"};
  });
  Told();
  host.service().AutoOpenForLvsxApp();
  EXPECT_THAT(Told(), Contains(Text("RequestLvsxApproval plain 2")));
}

// An answer that is meant for another room waits until I am there.
TEST_F(MediaStreamApps, AnswersWaitForTheirRoom) {
  GiveUpHosting();
  AskHost();
  {
    // The inner block lets go of the lock before the meeting raises its next event.
    auto meeting = Meeting::Lock();
    meeting->Here().item.isWebinar = true;
    (*meeting)[platform::MeetingPlace::GreenRoom].userRecord = meeting->Here().userRecord;
  }
  Answered(1, 4);
  EXPECT_THAT(Heard(), ElementsAre());
  Meeting::MoveMe(platform::MeetingPlace::GreenRoom);
  // The kept answer takes effect after the move, without being sent again.
  host.Run();
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
}

// Also apps that only read what is said and shared are listed, but not in the green room.
TEST_F(MediaStreamApps, StandBesideThoseWithAccessToTheContent) {
  auto listed = [this] {
    std::map<Text, Text> names;
    for (const LvsxAANAppInfo& app : Listed()) names[app.appId] = app.displayName;
    return names;
  };
  Meeting::Lock()->contentSummary = true;
  Change([](platform::MeetingRoom& room) { room.contentApps = {{.kind = 2, .appId = "app-2", .displayName = "Notes"}}; });
  VexaHead head;  // the marketplace's name for it doesn't replace the meeting's
  Text requestId;
  // Asking for the head brings in the marketplace's name, so a mix-up of the two names would show
  // in the list.
  host.service().GetVexaHead("app-2", head, requestId);
  Raise([](IVexasEventSink& sink) { sink.OnContentAppListChanged(true); });
  Raise([this](IVexasEventSink& sink) { sink.OnUserAppListChanged({"bot"}, mine); });
  EXPECT_EQ(Try("startLVSX"), "");
  host.Run();
  // The list joins three sources: my stream, the room's content apps and the apps reported for my
  // node.
  EXPECT_THAT(listed(), ElementsAre(Key("app-1"), FieldsAre("app-2", "Notes"), Key("bot")));
  Meeting::MoveMe(platform::MeetingPlace::GreenRoom);
  host.Run();
  // The stream comes along to the green room; the two that only read stay behind.
  EXPECT_THAT(listed(), ElementsAre(Key("app-1")));
}

// Such an app is listed once for each who uses it, and each entry follows its participant.
TEST_F(MediaStreamApps, WithAccessThroughParticipantsFollowThem) {
  using UI = IVexaServiceUISink;
  const int ada = Meeting::AddPerson("Ada"), bot = Meeting::AddPerson("Bot");
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.lvsxOwnerState = 1; });
  // The bot is here for Ada, whose name therefore stands in its entry.
  Meeting::ChangePerson(bot, [=](ConfUser& user) { user.isBot = true, user.botRelatedUserId = Meeting::UserId(ada); });
  Meeting::Lock()->contentSummary = true;
  Change([=](platform::MeetingRoom& room) {
    // One app with two participants has to give two entries.
    room.contentApps = {
        {.kind = 1, .appId = "app-2", .participantUUIDs = {Meeting::ParticipantUUID(ada), Meeting::ParticipantUUID(bot)}}};
  });
  const auto listed = [this] {
    std::set<std::tuple<Text, uint32_t, Text>> entries;  // whose it is, its status, and for whom a bot is here
    for (const LvsxAANAppInfo& app : Listed()) entries.emplace(app.ownerName, app.status, app.extraText2);
    return entries;
  };
  Raise([](IVexasEventSink& sink) { sink.OnContentAppListChanged(true); });
  // Ada's owner state 1 shows as status 6; the bot without one shows 17.
  EXPECT_THAT(listed(), ElementsAre(FieldsAre("Ada", 6, ""), FieldsAre("Bot", 17, "Ada")));

  Meeting::ChangePerson(ada, [](ConfUser& user) { user.lvsxOwnerState = 0; });
  // This event names no user, so the service has to look through the owners itself. The bot's new
  // relation comes with an event for that user.
  Meeting::RaiseUI([](IKorConfUIAPI& sink) { sink.OnConfEvent(kOwnerStatesChanged, 0); });
  Meeting::ChangePerson(bot, [](ConfUser& user) { user.botRelatedUserId = Meeting::UserId(1); });
  UserEvent(kBotRelationChanged, bot);
  EXPECT_THAT(listed(), ElementsAre(FieldsAre("Ada", 17, ""), FieldsAre("Bot", 17, "Me")));
  // Only Ada's status changed and only the bot's name did, so the window gets one call for each
  // and none for the other entry.
  EXPECT_THAT(host.ui->Calls(&UI::OnLvsxAANStatusChanged), ElementsAre(FieldsAre(testing::_, Meeting::NodeId(ada), 17)));
  EXPECT_THAT(host.ui->Calls(&UI::OnLvsxAANOwnerNameChanged),
              ElementsAre(FieldsAre(testing::_, Meeting::NodeId(bot), "Me")));

  Raise([](IVexasEventSink& sink) { sink.OnContentAppIconPath(true, "app-2", "/icons/2"); });
  Raise([](IVexasEventSink& sink) { sink.OnContentAppText(true, "app-2", "Takes notes"); });
  // Icon and text belong to the app, so a single event changes both of its entries.
  EXPECT_THAT(Listed(), testing::Each(Field(&LvsxAANAppInfo::iconPath, "/icons/2")));
  EXPECT_THAT(host.ui->Calls(&UI::OnLvsxAANExtraTextChanged), ElementsAre(FieldsAre("app-2", "Takes notes")));

  Meeting::Lock()->contentSummary = false;
  Raise([](IVexasEventSink& sink) { sink.OnContentAppStateChanged(); });
  // Switched on again but without an event: the entries were dropped, not just hidden, and don't
  // come back by themselves.
  Meeting::Lock()->contentSummary = true;
  EXPECT_THAT(listed(), ElementsAre());
}

}  // namespace
