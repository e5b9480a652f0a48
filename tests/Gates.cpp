// Who is kept out: each gate refuses somebody, and lets the same call, event or address through once the reason is gone.
#include <functional>

#include "platform/Convert.h"
#include "platform/Encoding.h"
#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/meeting/MeetingRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingState;
using tests::Page;
using tests::Parse;
using UI = IVexaServiceUISink;

// The request type for which AllowUnchecked puts a verdict in place. Tests that expect SentTypes()
// to be empty cover this type along with the others.
constexpr uint32_t kCheck = 3505;

// Splices the names into the JSON array as they are, so the caller passes them quoted and
// separated by commas, such as "onX", "onY". The empty error is checked here so that a later
// silence can't come from a config call that failed.
void Configure(Page& page, const std::string& names) {
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": [)" + names + "]}")).error(), "");
}

// Compares counts before and after the trigger, since events from earlier calls stay in the page's
// list. The event has to match a configured name and the env that of the page, so tests in a
// meeting pass kMeetingEnv instead of the default.
bool Hears(tests::Host& host, const Page& page, const char* event, VExaRunningEnv env = kMainClientEnv) {
  const size_t before = page.Events(event).size();
  host.registry().TriggerJsEvent("", event, "{}", env);
  return page.Events(event).size() > before;
}

// The marketplace lets so many through within a minute, and no more.
void AllowUnchecked(tests::Host& host, int count) {
  Json::Value verdict = Parse(R"({"result": true, "cache_control": {"on_valid_count_exceeded": 1}})");
  verdict["cache_control"]["valid_count"] = count;
  // This is a point in time, not a duration: microseconds divided by 1000 give milliseconds, and
  // 60000 more lie one minute ahead. Advancing the clock by 60001 therefore gets past it.
  verdict["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(kCheck, verdict);
}

struct GatesInMeeting : tests::MeetingPageTest {
  // Returns a question to be asked later, once the call under test has run. It looks for any call
  // of the operation, so two rows of a table shouldn't share one: the call from the first row
  // would make the second look done.
  template <class Operation>
  std::function<bool()> ClientGets(Operation operation) {
    return [this, operation] { return !host.ui->Calls(operation).empty(); };
  }
};

// Each row runs the same call twice, first with the state spoiled by its close function and then
// with the state put back. The second success shows that the refusal came from the missing right
// and not from the arguments.
TEST_F(GatesInMeeting, WantTheRightToDoIt) {
  for (const int person : {1, Meeting::AddPerson("Ada"), Meeting::AddPerson("Ben")})
    Meeting::ChangePerson(person, [](ConfUser& user) { user.video = {1, 1, 0, 0, 0}; });
  // Plays the client's answer, result 0 under the request's own id, from inside the call. Without
  // it the spotlight request would stay unanswered.
  host.ui->On(&UI::SpotlightParticipant, [this](const PendingSpotlightRequest& request, const Text&, uint32_t) {
    host.service().OnJsSdkCallReturnFromUI(request.requestId, 0, {}, {});
  });
  // The rooms are created before they are opened, and both before the loop, whose rows include
  // calls about breakout rooms.
  TryAll({{"createBreakoutRooms", R"({"assign": "manually", "numberOfRooms": 1})", ""}, {"openBreakoutRooms", "{}", ""}});

  const auto noHost = [](MeetingState& meeting) { meeting.Here().status = {}; };
  const struct {
    const char *api, *args;
    // A plain function pointer, so only lambdas without captures fit. It gets the state that the
    // caller has locked and must not lock it again.
    void (*close)(MeetingState&);
    const char* error;
    std::function<bool()> isDone;  // none: the answer is all
  } kGates[] = {
      {"addParticipantSpotlight", R"({"participantUUID": "{participant-2}"})", noHost, "10061",
       ClientGets(&UI::SpotlightParticipant)},
      {"removeParticipantSpotlights", R"({"participantUUIDs": ["{participant-2}"]})", noHost, "10061",
       ClientGets(&UI::RemoveSpotlights)},
      {"promptShareScreen", R"({"shareToBreakoutRooms": true})", noHost, "10186", ClientGets(&UI::PromptShareScreen)},
      {"showAppInvitationDialog", "{}", noHost, "10027", ClientGets(&UI::ShowAppInvitationDialog)},
      {"getBreakoutRoomList", "{}", [](MeetingState& meeting) { meeting.canList = meeting.canManage = false; }, "10047", {}},
      {"setWaitingRoomState", R"({"waitingRoom": true})",
       [](MeetingState& meeting) { meeting.Here().waitingRoom.isLocked = true; }, "10233",
       [] { return Meeting::Lock()->Here().waitingRoom.isOn; }},
  };
  for (const auto& [api, args, close, error, isDone] : kGates) {
    SCOPED_TRACE(api);
    // A copy, not a reference, because close changes the state in place. The copy is taken anew
    // for each row, so it includes what earlier successful calls changed.
    const MeetingState usual = *Meeting::Lock();
    close(*Meeting::Lock());
    EXPECT_EQ(Try(api, args), error);
    // Without an isDone function this is false and the check after the second call is true, so
    // getBreakoutRoomList is judged by its error alone.
    EXPECT_FALSE(isDone && isDone());
    *Meeting::Lock() = usual;
    EXPECT_EQ(Try(api, args), "");
    EXPECT_TRUE(!isDone || isDone());
  }
  // The loop left the rights restored, so they are taken away again. Now the call has two faults,
  // no right and an unknown participant, and must report the first.
  noHost(*Meeting::Lock());
  EXPECT_EQ(Try("addParticipantSpotlight", R"({"participantUUID": "nobody"})"), "10061") << "the right is looked at first";
}

// Until the room is ready, only an app that has a token for it hears anything.
TEST_F(GatesInMeeting, HoldEventsBackUntilTheBreakoutRoomIsReady) {
  // Has to come before the app is opened, as the second page is the one that needs its token for
  // the room.
  tests::AnswerTokensAtOnce(host);
  Meeting::MoveMe(platform::MeetingPlace::ClassicRoom);
  (*Meeting::Lock())[platform::MeetingPlace::ClassicRoom].userRecord =
      platform::MainClient::Lock()->userRecords.at(kMeetingEnv);
  // Opened after the move and after the room got its user record, whereas the fixture's page dates
  // from before the move. Both configure the same event, which leaves the token as the difference
  // between them.
  Page withToken = host.OpenApp("app-2", kMeetingEnv);
  for (Page* listener : {&page, &withToken}) Configure(*listener, R"("onX")");
  EXPECT_FALSE(Hears(host, page, "onX", kMeetingEnv));
  EXPECT_TRUE(Hears(host, withToken, "onX", kMeetingEnv));
  // The page that heard nothing hears the next event without another config call, so its list of
  // events was kept while it was held back.
  Meeting::RaiseRooms([](qx::new_bo::IBOControlSink& sink) { sink.OnBreakoutRoomsReady(); });
  EXPECT_TRUE(Hears(host, page, "onX", kMeetingEnv));
}

TEST_F(GatesInMeeting, KeepAPageBesideACollaborationToTheBasicEvents) {
  tests::AnswerTokensAtOnce(host);
  host.ui->On(&UI::IsAppInCollaborateMode, [](const auto&...) { return true; });
  Page sidecar = host.OpenApp({"app-2", kOpenSidecar, kMeetingEnv});
  // Both pages ask for the same two events. The sidecar's silence on onX is thus a matter of how
  // it was opened, as the other page shows by hearing it.
  for (Page* listener : {&page, &sidecar}) Configure(*listener, R"("onMessage", "onX")");
  EXPECT_TRUE(Hears(host, sidecar, "onMessage", kMeetingEnv));
  EXPECT_FALSE(Hears(host, sidecar, "onX", kMeetingEnv));
  EXPECT_TRUE(Hears(host, page, "onX", kMeetingEnv));
}

using Gates = tests::HostTest;

TEST_F(Gates, DropTheEventsBeyondWhatTheVerdictAllows) {
  Page page = host.OpenApp("app-1");
  Configure(page, R"("onX")");
  AllowUnchecked(host, 1);
  // With a count of 1, the first event goes through while the verdict is fetched, the second uses
  // up the count, and the third is one too many.
  for (const bool heard : {true, true, false}) EXPECT_EQ(Hears(host, page, "onX"), heard);  // the first brings the verdict
  host.Advance(60001);
  EXPECT_TRUE(Hears(host, page, "onX"));
}

// The marketplace would allow it all, but has no say about an app from a package.
TEST_F(Gates, KeepALocalAppToWhatItsPackageLists) {
  const Text url = "https://cdn.example.com/local.zip";
  const auto sum = platform::Sha256("package");
  // The hex digest of the very bytes served under the download address below. If one of them
  // changes, the other must follow.
  const Text digest = Kor::StringToHex(Text(reinterpret_cast<const char*>(sum.data()), sum.size()));
  // Works on a copy of the record. The app reference points into this copy, so SetUserRecord has
  // to come after the fields are filled.
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  VexaInternalAppConf& app = user.appRecords["local"];
  app.clientId = "local";
  app.sdkBitArray = "32772";  // bits 2 and 15: getRunningContext and onActiveSpeakerChange
  app.staticResourceConf = {.downloadUrl = url,
                            .latestVersion = "1",
                            .supportedVersion = "1",
                            .fileSHA256 = digest,
                            .needResourceDownloaded = true,
                            .htmlUrl = "https://cdn.example.com/index.html"};
  platform::MainClient::SetUserRecord(0, user);
  platform::WebServer::Lock()->files[url] = "package";
  // This home address differs from the package's, so the check of the page's address further down
  // also tells which of the two was opened.
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  platform::WebView* view = platform::WebView::Create();
  // The module learns which web view to use through the webviewId output, so the view must exist
  // before OpenApp is called.
  host.ui->On(&UI::PrepareOpenInWebview,
              [view](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
  Text requestId;
  host.service().OpenApp({"local", 0, 0}, requestId);
  Page page(view);
  ASSERT_EQ(page.url(), "https://apps.localhost/index.html");

  // The config call accepts all four names, although the package lists two of them. The refusal
  // comes later, when an API is called or an event is delivered.
  Configure(page, R"("getRunningContext", "getAutoOpenState", "onActiveSpeakerChange", "onReaction")");
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
  EXPECT_EQ(page.Call("getAutoOpenState").error(), "10297");
  EXPECT_TRUE(Hears(host, page, "onActiveSpeakerChange"));
  EXPECT_FALSE(Hears(host, page, "onReaction"));
  EXPECT_TRUE(host.marketplace.SentTypes().empty());
}

// The same for an app whose web view holds the list.
TEST_F(Gates, KeepAnAppOfTheWebViewToTheEventsItLists) {
  // The list must contain config itself, or the page could not register for anything.
  Page page = host.OpenPage({.apis = {"config", "onX"}});
  Configure(page, R"("onX", "onY")");
  EXPECT_TRUE(Hears(host, page, "onX"));
  EXPECT_FALSE(Hears(host, page, "onY"));
  EXPECT_TRUE(host.marketplace.SentTypes().empty());
}

TEST_F(Gates, TellTheClientWhichAddressesAreAnApps) {
  host.marketplace.Add({.id = "app-1",
                        .homeUrl = "https://app-1.example.com/",
                        .domains = {"*.partner.example"},
                        .context = Parse(R"({"global_whitelist_domain": ["trusted.example"]})")});
  // Opening the app is what makes its addresses known. Without this line app-1 would fare like
  // app-2 in the table.
  host.OpenApp("app-1");
  // The two answers are independent: trusted.example is exempt without being allowed, and the
  // app's own host is allowed without being exempt. Plain http gets neither, and a host name that
  // merely appears in the path counts for nothing.
  const struct {
    const char *appId, *url;
    bool isAllowed, isExempt;
  } kAddresses[] = {
      {"app-1", "https://app-1.example.com/a", true, false},
      {"app-1", "https://cdn.partner.example/a", true, false},
      {"app-1", "https://trusted.example/a", false, true},
      {"app-1", "http://app-1.example.com/a", false, false},
      {"app-1", "http://trusted.example/a", false, false},
      {"app-1", "https://evil.example/app-1.example.com", false, false},
      {"app-2", "https://app-2.example.com/a", false, false},  // nothing is known of it yet
      {"launcher", "https://anywhere.example/", true, false},
  };
  IVexaCommon& apps = host.apps();
  for (const auto& [appId, url, isAllowed, isExempt] : kAddresses) {
    EXPECT_EQ(apps.CheckUrlByAllowedDomains(appId, url), isAllowed) << appId << " " << url;
    EXPECT_EQ(apps.IsUrlAllowedWithoutOWASP(appId, kMainClientEnv, url), isExempt) << appId << " " << url;
  }
  // The list goes in with one entry and must come back unchanged, so for an unknown app the call
  // neither clears it nor adds to it.
  std::vector<Text> domains = {"the.clients.own"};
  host.core().GetAllowedDomainList("app-2", domains);
  EXPECT_EQ(domains, std::vector<Text>{"the.clients.own"});
}

TEST_F(Gates, ShowTheLaunchersFramesOfItsOwnHostAndOfTheService) {
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  user.contextText = "signed-context";
  platform::MainClient::SetUserRecord(0, user);
  platform::WebServer::Lock()->accessKey = "key";
  // Stands for the service's say and accepts a single exact address. The launcher's own frame must
  // therefore pass by its host.
  platform::SetWebViewSettings({.allowsUrl = [](const Text& url) { return url == "https://service.example/frame"; }});
  platform::WebView* view = platform::WebView::Create();
  host.Run();
  host.apps().OpenAppLauncher(view->GetWebviewId(), {}, host.sink.get());
  ASSERT_EQ(Page(view).url(), "https://launcher.example.com/index.html");
  // The first element spells out std::pair because the type of the braced ones is deduced from it.
  // The last one has the right host but is refused for its scheme.
  for (const auto& [url, isShown] : {std::pair("https://launcher.example.com/frame", true),
                                     {"https://service.example/frame", true},
                                     {"https://evil.example/frame", false},
                                     {"http://launcher.example.com/frame", false}})
    EXPECT_EQ(view->OnIframe(url), isShown) << url;
}

}  // namespace
