// The next user, the next meeting and an app's next run are checked and asked anew.
#include <algorithm>
#include <fstream>
#include <functional>
#include <ostream>

#include "platform/Convert.h"
#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/services/VexaPtAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

// Request types at the marketplace double. Use reads from their counts whether the module had to
// fetch a context or a check again.
constexpr uint32_t kAppContext = 3502, kCheck = 3505;
constexpr int kMainClient = Kor::kMainClientProcess, kMeeting = Kor::kMeetingProcess;
constexpr int32_t kHome = 1;  // a refresh that loads the app's home page

// What the module holds for an app that runs.
enum Kept : unsigned { kNothing = 0, kToken = 1, kEvents = 2, kVerdict = 4, kConsent = 8, kEverything = 15 };

// One way for something to end, and what must be true afterwards. Bits named in neither forgotten
// nor kept are left open: AppIsRemoved demands that the token is gone and the events stay, and
// says nothing of verdict and consent.
struct End {
  const char* name;
  int process;
  void (*comes)(tests::Host&, const tests::Page&);
  unsigned forgotten, kept;
  VExaRunningEnv env = 0;  // of the app's page; 0 for the main one of the process
};
// GoogleTest finds this by argument-dependent lookup and prints the row's name where a failure
// would otherwise show the raw bytes of the struct.
void PrintTo(const End& end, std::ostream* out) { *out << end.name; }

struct WhatIsForgotten : tests::PageTest, testing::WithParamInterface<End> {
  // The base is built before env gets its value, so the process has to come from GetParam() here.
  WhatIsForgotten() : PageTest({.process = GetParam().process}) {
    if (env == kMeetingEnv) host.service().InitVexaService();
    tests::AnswerTokensAtOnce(host);
    // The verdict is good for 100 uses and one minute, far more than a test takes. A second check
    // therefore means that the verdict was forgotten, not that it was used up or ran out.
    Json::Value verdict = Parse(R"({"result": true, "cache_control": {"valid_count": 100}})");
    // The end is a point in time in milliseconds: at 5,000,000 microseconds it is 5000 + 60000 =
    // 65000.
    verdict["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
    host.marketplace.On(kCheck, verdict);
  }
  // Runs the host first, so that requests still under way are counted too. The number covers the
  // host's whole life, which is why callers compare one count with an earlier one.
  size_t Sent(uint32_t type) {
    host.Run();
    return std::ranges::count(host.marketplace.SentTypes(), type);
  }

  // The app does a bit of everything, and afterwards has it all. Answers what it did not have to get for that.
  unsigned Use(tests::Page& page) {
    // The counts from before. They must be taken ahead of the first step, as what matters is the
    // difference that this one round makes.
    const size_t contexts = Sent(kAppContext), events = page.Events("onX").size(), prompts = Prompts().size();
    // Fired before this round's config call, so the page hears it only if the registration of an
    // earlier round is still there.
    host.registry().TriggerJsEvent("", "onX", "{}", env);
    const bool hears = page.Events("onX").size() > events;

    // Counted anew right before the call, so that a check sent for anything earlier is not put
    // down to the dialog.
    const size_t checks = Sent(kCheck);
    const tests::Reply reply =
        page.Call("qxShowConsentDialog", Parse(R"({"title": "t", "message": "m", "btnYes": "y", "btnNo": "n"})"));
    const bool isAsked = Prompts().size() > prompts, isChecked = Sent(kCheck) > checks;
    // A prompt left open would keep the call from finishing. The consent given here is what the
    // next round is expected to find.
    if (isAsked) Decide(0, true);
    EXPECT_EQ(reply.error(), "");

    // Registers the event and the method for the next round. It has to come last, or the event
    // above would be heard in every round.
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onX", "qxShowConsentDialog"]})")).error(), "");
    // A bit is set when nothing had to be got. With the event heard and no new context request,
    // check or prompt, the sum is 1 + 2 + 4 + 8 = 15, kEverything; a page that is asked for
    // consent again gives 7.
    return (Sent(kAppContext) > contexts ? kNothing : kToken) | (hears ? kEvents : kNothing) |
           (isChecked ? kNothing : kVerdict) | (isAsked ? kNothing : kConsent);
  }

  // The row's own environment wins, otherwise the process decides: NextMeetingInAChat runs in the
  // meeting process but with kMeetingDirectChatEnv. Being a member initializer it is ready when
  // the constructor's body reads it.
  const VExaRunningEnv env = GetParam().env ? GetParam().env : GetParam().process == kMeeting ? kMeetingEnv : kMainClientEnv;
};

// Sets what the meeting reports and lets the service read it again. In the table, false with 0
// means the next meeting, and so does true with 7 or 8; true with 0 is the same meeting, and so is
// false with 0 once newBreakoutRooms is set. Each lock is a temporary that ends with its
// statement, before the service is called.
void Reload(tests::Host& host, bool stateFlag, uint32_t stateCode, bool newBreakoutRooms = false) {
  Meeting::Lock()->Here().info.stateFlag = stateFlag;
  Meeting::Lock()->Here().info.stateCode = stateCode;
  Meeting::Lock()->Here().item.newBreakoutRooms = newBreakoutRooms;
  host.service().ReloadEnvData();
}

// Plays the main client's message about a removed app. For app-1 the text becomes {"eventCode":
// 4034, "appID": "app-1"}.
void TellRemoved(tests::Host& host, const Text& appId) {
  constexpr int32_t kAppEventCode = 2;
  host.service().HandleMessageFromPt(kAppEventCode, R"({"eventCode": 4034, "appID": ")" + appId + "\"}");
}

// Everything but the consent: 1 + 2 + 4 = 7. A sign-off in a running meeting takes the consent,
// which is the user's, and leaves these.
constexpr unsigned kOfTheMeeting = kToken | kEvents | kVerdict;
// The fourth and fifth values of a row are forgotten and kept. AppIsCleared, for one, must lose
// events and verdict (2 + 4 = 6) and keep the token (1), with the consent left open. Rows that
// differ in one detail stand in pairs, such as app-1 against app-2, to show that the module does
// not forget too much either.
const End kEnds[] = {
    {"SignOff", kMainClient, [](auto& host, auto&) { host.core().SignOff(); }, kEverything, kNothing},
    {"AppEnds", kMainClient, [](auto& host, auto& page) { host.service().RemoveRunningAppRecord("app-1", page.id()); },
     kEverything, kNothing},
    {"AppEndsInMeeting", kMeeting, [](auto& host, auto& page) { host.service().RemoveRunningAppRecord("app-1", page.id()); },
     kEverything, kNothing},
    {"AnotherPageOfTheAppEnds", kMeeting,
     [](auto& host, auto&) {
       // A second page of the same app in the same meeting. Its end is reported with its own id,
       // so what the first page uses has to survive.
       tests::Page other = host.OpenApp("app-1", kMeetingEnv);
       host.service().TriggerJsEventOpenCloseApp("app-1", other.id(), false);
     },
     kNothing, kEverything},
    {"AnotherAppEnds", kMainClient, [](auto& host, auto&) { host.service().RemoveRunningAppRecord("app-2", "its view"); },
     kNothing, kEverything},
    {"AppIsCleared", kMainClient, [](auto& host, auto& page) { host.core().ClearAppStateForEnv("app-1", page.id(), 0); },
     kEvents | kVerdict, kToken},
    {"NextMeeting", kMeeting, [](auto& host, auto&) { Reload(host, false, 0); }, kEverything, kNothing},
    {"NextMeetingInAChat", kMeeting, [](auto& host, auto&) { Reload(host, false, 0); }, kEverything, kNothing,
     kMeetingDirectChatEnv},
    {"NextMeetingByState7", kMeeting, [](auto& host, auto&) { Reload(host, true, 7); }, kEverything, kNothing},
    {"NextMeetingByState8", kMeeting, [](auto& host, auto&) { Reload(host, true, 8); }, kEverything, kNothing},
    {"SameMeeting", kMeeting, [](auto& host, auto&) { Reload(host, true, 0); }, kNothing, kEverything},
    {"RoomOfTheSameMeeting", kMeeting, [](auto& host, auto&) { Reload(host, false, 0, true); }, kNothing, kEverything},
    {"MeetingIsOver", kMeeting, [](auto& host, auto&) { host.module().GetPtService(true)->ClearMeetingEnvAppStates(); },
     kConsent, kNothing},
    {"MeetingIsOverElsewhere", kMainClient, [](auto& host, auto&) { host.service().ClearMeetingEnvAppStates(); }, kNothing,
     kEverything},
    {"AppIsRemoved", kMeeting, [](auto& host, auto&) { TellRemoved(host, "app-1"); }, kToken, kEvents},
    {"AppIsRemovedFromAChat", kMeeting, [](auto& host, auto&) { TellRemoved(host, "app-1"); }, kToken, kEvents,
     kMeetingDirectChatEnv},
    {"AnotherAppIsRemoved", kMeeting, [](auto& host, auto&) { TellRemoved(host, "app-2"); }, kNothing, kEverything},
    {"NextUser", kMeeting, [](auto& host, auto&) { host.service().TriggerJsEventOnPtStatusChange(0, "ada", "ben"); },
     kToken | kConsent, kEvents},
    {"TheMainClientsUserSignsOff", kMeeting,
     [](auto& host, auto&) { host.service().HandleMessageFromPt(6, R"({"type": "signedOff"})"); }, kToken | kConsent,
     kEvents},
    {"SignOffDuringTheMeeting", kMeeting, [](auto& host, auto&) { host.module().SignOff(); }, kConsent, kOfTheMeeting},
};

TEST_P(WhatIsForgotten, HasToBeGotAgain) {
  const End& end = GetParam();
  tests::Page page = host.OpenApp("app-1", env);
  // The first round starts with nothing, so its answer is of no interest; it fills what the second
  // must find.
  Use(page);
  // Asserted, because a bit that was missing before the end would make the checks below pass or
  // fail for the wrong reason.
  ASSERT_EQ(Use(page), kEverything);
  end.comes(host, page);
  const unsigned left = Use(page);
  // For AppIsCleared a good answer is 1, or 9 with the consent: 1 & 6 is 0 here, and 1 & 1 is 1
  // below.
  EXPECT_EQ(left & end.forgotten, kNothing);
  // Compared with the whole mask, not just with zero, so that each kept bit is demanded. A row
  // with kNothing passes here whatever is left.
  EXPECT_EQ(left & end.kept, end.kept);
}

INSTANTIATE_TEST_SUITE_P(Ends, WhatIsForgotten, testing::ValuesIn(kEnds));

// The meeting goes on. The next user's pages could guess the files' ids.
TEST(WhatAUserPickedInAMeeting, IsNotTheNextOnes) {
  tests::Host host({.process = kMeeting});
  // Two ways for the user to change while the host, and with it the meeting, stays the same.
  const std::function<void()> ends[] = {[&] { host.module().SignOff(); },
                                        [&] { host.service().TriggerJsEventOnPtStatusChange(0, "ada", "ben"); }};
  for (const auto& end : ends) {
    std::map<Text, SelectedFileInfo> files;
    // Both rounds pick a file under the same call and ask for the same id, so an answer left from
    // the round before would be found here as well.
    host.core().OnFileSelected("call", {{"/tmp/a", "a", 1}});
    host.core().GetSelectedFilesByIds({"call-1"}, files);
    EXPECT_EQ(files.size(), 1u);
    end();
    // The map still holds the file from the first question. That it is empty afterwards also shows
    // that the call replaces what was in it.
    host.core().GetSelectedFilesByIds({"call-1"}, files);
    EXPECT_TRUE(files.empty());
  }
}

// An app is open in two conversations, by two invitations and for two links.
struct WhatAnOpenBrought : tests::HostTest {
  // The answer to a context request sends the request's own link back as unfurling_url, so each
  // page can be told by its link. Status and token are read when a request comes, which lets a
  // test make a single open fail by changing status around it.
  WhatAnOpenBrought() {
    for (const VExaRunningEnv env : {kChatEnv, kChannelEnv})
      platform::MainClient::SetUserRecord(env, {.launcherAppId = "launcher"});
    host.marketplace.On(kAppContext, [this](const MarketplaceRequest& request) {
      const Text& link = static_cast<const KX_webservice::MarketplaceVexaGetAppContext&>(request).mRoutingUrl;
      return platform::WebReply{.status = status,
                                .body = R"({"home_url": "https://app-1.example.com/", "context": "signed",
          "config": {"launch_origin": "Team Chat", "unfurling_url": ")" +
                                        link + R"("}, "app_token": ")" + token + "\"}"};
    });
  }
  tests::Page Open(const Text& whom) {
    OpenAppParam param("app-1", kOpenByInvitation, kChatEnv, "invited by " + whom, "write to " + whom);
    param.SetExtra(OpenExtra::SessionId, whom);
    param.SetExtra(OpenExtra::ActionId, "open_picker");
    param.routingUrl = "https://" + whom + ".example.com/";
    return host.OpenApp(param);
  }
  // The link comes with the context, and only once.
  static std::string Known(tests::Page& page, bool withLink = false) {
    // Joins what the page can learn of its open into one text, such as "write to Ada, invited by
    // Ada, Ada". Missing values read as empty strings, so a page that knows nothing gives ", , ",
    // or ", , , " when the link is asked for too.
    const Json::Value config = page.Call("config", Parse(R"({"js_api_lists": ["qxGetChatInfo"]})")).result();
    // Holds for cleared pages as well: they lose what the open brought, not the place where they
    // run.
    EXPECT_EQ(config["runningContext"], "inChat");
    return config["action"].asString() + ", " + config["invitationId"].asString() + ", " +
           page.Call("qxGetChatInfo").result()["session_id"].asString() +
           (withLink ? ", " + config["launchContext"]["query"].asString() : "");
  }
  const Text token = host::MakeAppToken();
  int32_t status = 200;
};

TEST_F(WhatAnOpenBrought, StaysWithItsPageWhateverBecomesOfTheAppsOther) {
  // Each case does something to Ben's page or to the app as a whole, never to Ada's page. The
  // failing third open sets the status to 500 for itself and back to 200, so the refreshes further
  // down are answered again.
  const std::pair<const char*, std::function<void(const tests::Page&)>> cases[] = {
      {"it is there", [](const tests::Page&) {}},
      {"it closes", [](const tests::Page& other) { other.view().Close(); }},
      {"it is cleared", [&](const tests::Page& other) { host.core().ClearAppStateForEnv("app-1", other.id(), kChatEnv); }},
      {"it is refreshed", [&](const tests::Page& other) { host.apps().RefreshApp(other.id(), kHome, {}); }},
      {"a third one fails", [&](const tests::Page&) { status = 500, Open("Cat"), status = 200; }},
      {"the app has been authorised",
       [&](const tests::Page&) {
         host.core().UpdateLobbyContext({"app-1", kOpenAgain, kChatEnv}, "request");
       }},
  };
  for (const auto& [what, happens] : cases) {
    SCOPED_TRACE(what);
    // Ada's page is opened first, so Ben's later open has the chance to overwrite what she
    // brought.
    tests::Page page = Open("Ada"), other = Open("Ben");
    happens(other);
    host.Run();
    EXPECT_EQ(Known(page, true), "write to Ada, invited by Ada, Ada, https://Ada.example.com/");
    // A refresh gets a new context, and for that the module must still know which open belongs to
    // this page. The link is not compared again, since the question above has used it up.
    host.apps().RefreshApp(page.id(), kHome, {});
    EXPECT_EQ(Known(page), "write to Ada, invited by Ada, Ada");
    // A closed page cannot answer, and a cleared one has rightly lost its values. The comparison
    // goes through std::string to compare the text and not two pointers.
    if (other.view().IsClosed() || what == std::string("it is cleared")) continue;
    EXPECT_EQ(Known(other), "write to Ben, invited by Ben, Ben");
  }
}

// The answer to a refresh that only takes the context comes when another open has brought the next page.
TEST_F(WhatAnOpenBrought, DoesNotComeBackWithALateRefresh) {
  constexpr int32_t kContextOnly = 2;
  tests::Page page = Open("Ada");
  // Answers are held from here on, so the refresh stays without its context while Ben's invitation
  // is opened on the same page.
  host.marketplace.Hold(kAppContext);
  host.apps().RefreshApp(page.id(), kContextOnly, {});
  host.Run();
  OpenAppParam param("app-1", kOpenByInvitation, kChatEnv, "invited by Ben", "write to Ben");
  param.SetExtra(OpenExtra::SessionId, "Ben");
  host.apps().OpenApp(page.id(), param, host.sink.get());
  host.Run();
  // The request waiting last, Ben's, is answered first. LetGo then brings the answer to the older
  // refresh, which must not put Ada's values back.
  host.marketplace.Waiting(kAppContext)
      .back()
      .Reply({.body = R"({"home_url": "https://app-1.example.com/", "context": "signed", "app_token": ")" + token + "\"}"});
  host.Run();
  host.marketplace.LetGo(kAppContext);
  host.Run();
  EXPECT_EQ(Known(page), "write to Ben, invited by Ben, Ben");
}

TEST_F(WhatAnOpenBrought, IsClearedForItsPageInItsEnvironment) {
  tests::Page page = Open("Ada");
  // First the wrong app, then the wrong environment. Neither may take anything; the values go when
  // app, page and environment match.
  host.core().ClearAppStateForEnv("app-2", page.id(), kChatEnv);
  host.core().ClearAppStateForEnv("app-1", page.id(), kChannelEnv);
  EXPECT_EQ(Known(page), "write to Ada, invited by Ada, Ada");
  host.core().ClearAppStateForEnv("app-1", page.id(), kChatEnv);
  EXPECT_EQ(Known(page), ", , ");
}

// A page that stayed after the sign-off does not write to the former user's people.
TEST_F(WhatAnOpenBrought, EndsWithItsUser) {
  tests::Page page = Open("Ada");
  // The client's text would stand in for the open's own, so the checks below show that this is
  // forgotten along with the invitation.
  host.core().SetDataCacheText("app-1", kChatEnv, "of the former user");
  host.core().SignOff();
  EXPECT_EQ(Known(page), ", , ");
  EXPECT_EQ(page.Call("addTab", Parse(R"({"url": "https://app-1.example.com/"})")).error(), "10277");
  // Plays the next user's authorisation on the page that stayed. The module's lock has to be held
  // because this goes straight to the implementation.
  tests::WithLock([&] { VexaInterfaceImpl::GetInstance()->PumpMsg_RefreshAppAfterAuthDone("app-1", page.id(), {}); });
  EXPECT_EQ(Known(page), ", , ") << "after the next user has authorised it";
  host.apps().RefreshApp(page.id(), kHome, {});
  EXPECT_EQ(Known(page, true), ", , , ") << "after the next user has refreshed it";
  // A fresh open without an invitation must not pick up the former user's values or text from what
  // is kept for the app.
  tests::Page next = host.OpenApp({"app-1", kOpenByHost, kChatEnv});
  EXPECT_EQ(Known(next), ", , ");
}

// The client keeps the web view, and the next user follows a link there.
TEST_F(WhatAnOpenBrought, SignsNobodyElseIn) {
  const tests::Page page = host.OpenApp("app-1");
  // Makes sure that the header is sent while the user is signed in; without this its absence below
  // would prove nothing.
  ASSERT_EQ(page.recorded().Loads().back().headers.count("x-quol-app-context"), 1u);
  host.module().SignOff();
  page.view().OnNavigate("https://app-1.example.com/inbox");
  // Shows that the link was really followed, so the last load looked at next is the new one and
  // not the first.
  EXPECT_EQ(page.url(), "https://app-1.example.com/inbox");
  EXPECT_EQ(page.recorded().Loads().back().headers.count("x-quol-app-context"), 0u);
}

// The client's own text for an app takes the place of each open's own.
TEST_F(WhatAnOpenBrought, HasTheClientsTextUntilThatIsCleared) {
  // The text replaces just the first of the three parts that Known gives. Invitation and session
  // still come from each open, also after a refresh.
  host.core().SetDataCacheText("app-1", kChatEnv, "of the client");
  for (const char* whom : {"Ada", "Ben"}) {
    tests::Page page = Open(whom);
    const std::string known = std::string("of the client, invited by ") + whom + ", " + whom;
    EXPECT_EQ(Known(page), known);
    host.apps().RefreshApp(page.id(), kHome, {});
    EXPECT_EQ(Known(page), known);
    page.view().Close();
  }
  // No page is named here. The text is kept for the app and its environment, so clearing must work
  // after the pages are closed.
  host.core().ClearAppStateForEnv("app-1", {}, kChatEnv);
  tests::Page page = Open("Cat");
  EXPECT_EQ(Known(page), "write to Cat, invited by Cat, Cat");
}

// A page may stay when its meeting ends. Its invitation was to that one, and its receiver has another number in the next.
TEST(WhatAnOpenBroughtToAMeeting, EndsWithIt) {
  tests::Host host({.process = kMeeting});
  host.service().InitVexaService();
  tests::AnswerTokensAtOnce(host);
  const auto invitation = [](tests::Page& page) {
    return page.Call("config", Parse(R"({"js_api_lists": ["onX"]})")).result()["invitationId"].asString();
  };
  // In both cases the page itself stays open, so it can be asked again. The meeting ends once by a
  // reload within the same service and once by the release of the service.
  const std::pair<const char*, std::function<void()>> ends[] = {
      {"the next one begins", [&] { Reload(host, false, 0); }},
      {"its service is released", [&] {
         // The service that is created next starts without a sink, so the host's has to be set
         // again.
         host.module().ReleaseConfService();
         host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
       }}};
  for (const auto& [what, end] : ends) {
    tests::Page page = host.OpenApp({"app-1", kOpenByInvitation, kMeetingEnv, "invited"});
    EXPECT_EQ(invitation(page), "invited");
    end();
    EXPECT_EQ(invitation(page), "") << what;
  }
}

// The next page of an app may be the next user's.
TEST(WhatWaitsForAPageInAMeeting, EndsWithItsUser) {
  constexpr int32_t kDeepLink = 0, kUserData = 6;
  tests::Host host({.process = kMeeting});
  tests::AnswerTokensAtOnce(host);
  const auto follow = [&](const char* link) {
    host.service().HandleMessageFromPt(kDeepLink, link);
    host.Run();
  };
  // Leaves three things waiting for the app's or the launcher's next page: an invitation, a text
  // and an event.
  const auto prepare = [&] {
    follow(R"({"clientId": "app-1", "type": 2, "invitationId": "to Ada"})");  // leads to its page in the launcher
    host.core().SetDataCacheText("app-1", kMeetingEnv, "of Ada");
    host.service().TriggerJsEventToLauncherApp({}, "onUserAction", "{}", kMeetingEnv);
    host.Run();
  };
  // Opens the app by a plain link and reads from the last context request what came along. The
  // events are read straight from the cache, which needs the lock.
  const auto brought = [&] {
    follow(R"({"clientId": "app-1", "type": 1, "deeplink": 1})");
    const auto sent = host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>();
    ModuleLock::Hold hold;
    const size_t events = QuolAppDataCache::GetInstance()->GetPendingJsEvents("launcher", kMeetingEnv).size();
    return std::tuple(sent.back()->mInvitationUUID, sent.back()->mHostAppText, events);
  };
  // The first round has no sign-off and shows that all three do arrive. Otherwise the empty result
  // of the second could come from a mistake in prepare.
  prepare();
  EXPECT_EQ(brought(), std::tuple("to Ada", "of Ada", 1u));
  prepare();
  host.service().HandleMessageFromPt(kUserData, R"({"type": "signedOff"})");
  EXPECT_EQ(brought(), std::tuple("", "", 0u));
}

using WhatAMeetingHas = tests::MeetingPageTest;
// The counterpart of EndsWithItsUser: a chat page in the main client loses its invitation at the
// sign-off, a meeting page keeps it, as the invitation belongs to the meeting.
TEST_F(WhatAMeetingHas, OutlastsASignOff) {
  tests::AnswerTokensAtOnce(host);
  tests::Page invited = host.OpenApp(OpenAppParam("app-1", kOpenByInvitation, kMeetingEnv, "invited by Ada"));
  const auto invitation = [&] {
    return invited.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).result()["invitationId"].asString();
  };
  EXPECT_EQ(invitation(), "invited by Ada");
  host.core().SignOff();
  EXPECT_EQ(invitation(), "invited by Ada");
}

// The events that wait for the launcher, and the app that draws into my picture.
TEST_F(WhatAMeetingHas, EndsWithIt) {
  // With a name it saves an event for the launcher before counting; with null it just counts, so
  // the question after the release adds nothing of its own.
  const auto waiting = [](const char* event) {
    ModuleLock::Hold hold;
    QuolAppDataCache& cache = *QuolAppDataCache::GetInstance();
    if (event) cache.SavePendingJsEvent("launcher", kMeetingEnv, event, {});
    return cache.GetPendingJsEvents("launcher", kMeetingEnv).size();
  };
  EXPECT_EQ(waiting("onUserAction"), 1u);
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), 0);
  EXPECT_EQ(host.service().GetRenderedAppView("app-1"), "immersive");
  host.module().ReleaseConfService();
  EXPECT_EQ(waiting(nullptr), 0u);
  // The old service is gone, so its successor is asked. It must not have taken over the view.
  EXPECT_EQ(host.module().GetConfService(true)->GetRenderedAppView("app-1"), "");
}

TEST_F(WhatAMeetingHas, DoesNotOpenInTheNextOne) {
  tests::AnswerTokensAtOnce(host);
  // Keeps the open unfinished until its meeting is over.
  host.marketplace.Hold(kAppContext);
  Text requestId;
  host.service().OpenAppById("app-1", "invitation", requestId, "");
  host.Run();
  host.module().ReleaseConfService();
  // The new service gets the same sink, so a late open through either service would be recorded
  // there and fail the test.
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  host.marketplace.LetGo(kAppContext);
  host.Run();
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::PrepareOpenInWebview).empty());
}

// The page stays, and so does the service. Other people have the same numbers now.
TEST_F(WhatAMeetingHas, IsNotTheNextOnesInTheSameService) {
  const int ada = Meeting::AddPerson("Ada");
  const uint32_t adaId = Meeting::UserId(ada);
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
  Meeting::Lock()->Here().info.accountText = "me@example.com";
  // OnVexaCmdDataReceived is called on the class itself, hence the cast. It holds because this
  // host runs the meeting process.
  auto& meeting = static_cast<VexaServiceHelperConf&>(host.service());
  // Lets Ada ask for my photo and my address, and answers how often the client was asked about
  // each since the start of the test.
  const auto asksForMyPhotoAndAddress = [&] {
    host.service().HandleVexaPhotoCmd(adaId, R"({"type": 1, "appId": "nine", "appUid": "r"})");
    tests::WithLock([&] {
      meeting.OnVexaCmdDataReceived(adaId, {{"appId", "nine"}, {"type", "2"}, {"payload", R"({"name": "Nine"})"}});
    });
    host.Run();
    return std::pair(host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent).size(),
                     host.ui->Calls(&IVexaServiceUISink::ShowShareMyEmailRequest).size());
  };
  page.Call("config", Parse(R"({"js_api_lists": ["onBreakoutRoomChange"]})"));
  // Entering and leaving a room gives the page its one event. The check at the end relies on that
  // number.
  host.service().SetBoReady();
  Meeting::MoveMe(platform::MeetingPlace::ClassicRoom);
  host.service().TriggerJsEventOnLeaveBoMeeting();
  Meeting::MoveMe(platform::MeetingPlace::Main);
  // While a question is open, the same one from the same person and app is not shown again, so
  // both rounds give 1 and 1.
  for (int twice = 0; twice < 2; ++twice) EXPECT_EQ(asksForMyPhotoAndAddress(), std::pair(size_t{1}, size_t{1}));
  // Left undecided on purpose: the prompt is open when the next meeting begins, and the call must
  // then end with an error and not hang.
  const tests::Reply undecided = page.Call("setScreenName", Parse(R"({"screenName": "Eve"})"));
  EXPECT_EQ(Prompts().size(), 1u);

  Reload(host, false, 0);
  EXPECT_EQ(undecided.error(), "10001");
  Meeting::Lock()->Here().info.stateFlag = true;
  host.service().SetPhotoRequestAllowed(adaId, "nine", true);  // the former meeting's questions
  // Tries both answers, so that neither sends anything for a question of the former meeting.
  for (const int32_t answer : {0, 1}) host.service().HandleJ2cShareMyEmailRequestResult(adaId, "nine", answer);
  // Gives anything sent with a delay the time to go out before the lists are expected to be empty.
  host.Advance(1000);
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 0u);
  EXPECT_EQ(Meeting::Lock()->tokenRequests.size(), 0u) << "my address is on its way";
  // The counts rise from 1 to 2: the open questions were forgotten, so the same number and app may
  // ask again in the new meeting.
  EXPECT_EQ(asksForMyPhotoAndAddress(), std::pair(size_t{2}, size_t{2}));
  host.service().TriggerJsEventOnLeaveBoMeeting();
  EXPECT_EQ(page.Events("onBreakoutRoomChange").size(), 1u) << "leaves a room of the former meeting";
}

// The next meeting begins while the client answers one of the module's questions.
TEST_F(WhatAMeetingHas, BringsTheNextOneNoToken) {
  // Takes the answer first and begins the next meeting before handing it over, so the module goes
  // on with a record from a meeting that has ended.
  struct Client : VexaConfAppDelegate {
    VexaUserRecordPtr GetMeetingUserRecord() override {
      const VexaUserRecordPtr record = VexaConfAppDelegate::GetMeetingUserRecord();
      // Counts down to the chosen question: with 2, the first passes and the second begins the
      // next meeting. At zero the countdown stops, so questions asked during the reload do not
      // begin another.
      if (questionsLeft > 0 && --questionsLeft == 0) beginNext();
      return record;
    }
    int questionsLeft = 0;
    std::function<void()> beginNext;
  } client;
  Text meeting;
  // Each meeting gets a longer name, "I", "II" and so on, so a token can be traced to the meeting
  // in which it was given.
  client.beginNext = [&] {
    meeting += "I";
    Reload(host, false, 0);
  };
  Meeting::Lock()->answerToken = [&](uint32_t number) { host.core().OnGetMyMeetingUserToken(Text(meeting), 1, number); };
  host.module().SetConfAppDelegate(&client);
  // Opens the app again and again, with the interruption one question later each time, until an
  // open asks fewer questions than that. This covers each point without knowing how many there
  // are.
  for (int question = 1;; ++question) {
    client.beginNext();
    client.questionsLeft = question;
    host.OpenApp("app-1", kMeetingEnv);
    host.Run();
    // Also sets the counter to zero, so the cleanup after the loop cannot set off another meeting.
    if (std::exchange(client.questionsLeft, 0) > 0) break;  // that was all that it asks
    const bool hasToken = tests::WithLock([] {
      Text token;
      return QuolAppDataCache::GetInstance()->GetCachedVexaToken("launcher", kMeetingEnv, token);
    });
    const auto requests = host.marketplace.Sent<KX_webservice::MarketplaceVexaLauncherToken>();
    // Having no token is fine. If there is one, the last request for it must have carried the
    // present meeting's token; the list is not touched otherwise.
    EXPECT_TRUE(!hasToken || requests.back()->mMeetingToken == meeting) << "question " << question;
  }
  // The client and the captured variables live in this test, so the host has to let go of them
  // before it returns.
  host.module().SetConfAppDelegate(nullptr);
  Meeting::Lock()->answerToken = nullptr;
}

// Both wait for the upload of their picture.
TEST_F(WhatAMeetingHas, IsSentToNobodyInTheNextOne) {
  VexaShareInfo invitation;
  invitation.appId = "app-1";
  invitation.dialog.thumbnailPath = VexaUtil::GetTempBmpPath("picture");
  // Writes a real file, since both calls below send a picture from this path.
  std::ofstream(invitation.dialog.thumbnailPath.Str()) << "pixels";
  EXPECT_TRUE(host.service().SendAppInvitationToAll(invitation, {}, kChatEveryone));
  const uint32_t adaId = Meeting::UserId(Meeting::AddPerson("Ada"));
  EXPECT_TRUE(host.service().ShareVirtualBackground(invitation.dialog.thumbnailPath, "app-1", kChatParticipants, {adaId}));
  Reload(host, false, 0);
  // A copy, so the lock is not held and the list cannot change under the loop while the service
  // handles the results.
  const auto uploads = Meeting::Lock()->transfers;
  EXPECT_EQ(uploads.size(), 2u);
  // Reports both uploads as done, though their meeting is over. Neither result may lead to a
  // message in the new one.
  for (const auto& upload : uploads) host.service().HandleVexaMeetingRequest(true, upload.id, 0, "https://f/1", 1, 2);
  // Waits past the time limit too, so that giving up on an answer does not send anything either.
  host.Advance(kAnswerIsLostAfterMs);
  EXPECT_TRUE(Meeting::Lock()->invitations.empty());
  EXPECT_TRUE(Meeting::Lock()->peerMessages.empty());
}

// The client reads its settings, and meanwhile the next user signs in and chooses.
TEST(InstalledApps, OfTheFormerUserTurnNothingOffForTheNext) {
  tests::Host host;
  // Reads the setting, lets the next user sign in, and then returns the former user's value. The
  // exchange empties meanwhile before it runs, so settings read by the body itself do not start it
  // again.
  struct Client : VexaPtAppDelegate {
    bool GetVexaStringSetting(const Text& name, Text& value) override {
      const bool isThere = VexaPtAppDelegate::GetVexaStringSetting(name, value);
      if (auto body = std::exchange(meanwhile, nullptr)) body();
      return isThere;
    }
    std::function<void()> meanwhile;
  } client;
  host.module().SetPtAppDelegate(&client);
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  user.flags |= VexaUserRecord::kAutoOpenApps;
  platform::MainClient::SetUserRecord(0, user);
  // The former user's list has app-1 and not app-2. Measured against it, the next user's choice of
  // app-2 would look like an app that is no longer installed.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetInstallAppsListInfo::kType,
                      Parse(R"({"items": [{"id": "app-1", "displayName": "One"}]})"));
  Text requestId;
  client.meanwhile = [&] {
    host.module().SignOff();
    // Switches the stored settings to the next user's before the choice is made, so app-2 is saved
    // there.
    platform::MainClient::Lock()->settingsKey = "next";
    EXPECT_TRUE(host.service().SetAutoOpenAppInfo("app-2", kAutoOpenAlways, requestId));
  };
  std::vector<VexaHead> known;
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  // If the setting was never read, nobody signed in meanwhile and the count below would say
  // nothing.
  ASSERT_FALSE(client.meanwhile);
  std::vector<AutoOpenAppEntry> apps;
  host.service().GetAutoOpenAppsInfo(apps, requestId);
  EXPECT_EQ(apps.size(), 1u);
  host.module().SetPtAppDelegate(nullptr);
}

// The user signs off while this client answers one of the module's questions.
struct ClientThatSignsOff : VexaPtAppDelegate {
  VexaUserRecordPtr GetUserRecord(VExaRunningEnv env) override { return Then(VexaPtAppDelegate::GetUserRecord(env)); }
  Text GetCurrentUserId() override { return Then(VexaPtAppDelegate::GetCurrentUserId()); }
  int32_t GetPtAppState() override { return Then(VexaPtAppDelegate::GetPtAppState()); }
  int32_t GetMeetingState() override { return Then(VexaPtAppDelegate::GetMeetingState()); }
  template <class T>
  T Then(T answer) {
    if (questionsLeft > 0 && --questionsLeft == 0) signOff();
    return answer;
  }
  int questionsLeft = 0;
  std::function<void()> signOff;
};

using WhatAUserDoesLast = tests::PageTest;
TEST_F(WhatAUserDoesLast, IsNotTheNextOnes) {
  ClientThatSignsOff client;
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  user.flags |= VexaUserRecord::kAutoOpenApps | VexaUserRecord::kGlobalNavigation;
  platform::MainClient::SetUserRecord(0, user);
  host.module().SetPtAppDelegate(&client);

  size_t users = 0, opened = 0;
  const auto openedApps = [&] { return host.ui->Calls(&IVexaServiceUISink::PrepareOpenInWebview).size(); };
  // Besides signing off, gives the next user an unused settings key and an empty list of joined
  // meetings, so whatever turns up there later was written after the change.
  client.signOff = [&] {
    host.core().SignOff();
    // Opens up to this point were the former user's right. Counting starts here, and left()
    // reports just what came later.
    opened = openedApps();
    const auto state = platform::MainClient::Lock();
    state->settingsKey = Kor::UInt64ToString(++users);
    state->joined.clear();
  };
  tests::Page page = OpenPage();
  Text requestId;
  // Collects what the next user would find. An empty answer has no apps, no choice to keep them
  // open, no token for app or launcher, no late open or join, and no text.
  const auto left = [&] {
    std::vector<AutoOpenAppEntry> apps;
    std::vector<Text> older;
    host.service().GetAutoOpenAppsInfo(apps, requestId);
    host.service().GetAutoOpenedInMeeting(older, requestId);
    const bool keepsOpen = host.service().GetKeepAppsOpen(requestId);
    const bool hasToken = tests::WithLock([&] {
      Text token;
      const QuolAppDataCache& cache = *QuolAppDataCache::GetInstance();
      return cache.GetCachedVexaToken("app-1", 0, token) || cache.GetCachedVexaToken("launcher", 0, token);
    });
    // Must be counted before the open that follows, which would add one of its own.
    const size_t opens = openedApps() - opened, joins = platform::MainClient::Lock()->joined.size();
    host.OpenApp("app-1");
    const Text text = host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().back()->mHostAppText;
    return std::tuple(apps.size(), older.size(), keepsOpen, hasToken, opens, joins, text);
  };
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"opens an app", [&] { host.service().OpenAppById("app-1", "", requestId, ""); }},
      {"chooses an app", [&] { host.service().SetAutoOpenAppInfo("app-1", kAutoOpenAlways, requestId); }},
      {"chooses an app in the older list", [&] { host.service().SetAutoOpenedInMeeting("app-1", true, requestId); }},
      {"keeps apps open", [&] { host.service().SetKeepAppsOpen(true, requestId); }},
      {"has a text for an app", [&] { host.core().SetDataCacheText("app-1", kMainClientEnv, "text"); }},
      {"starts a meeting", [&] {
         // The sign-off may fall into this call and take the prompt away, so it is decided only if
         // it is there.
         page.Call("launchAppInMeeting");
         if (!Prompts().empty()) Decide(0);
       }}};
  for (const auto& [what, happens] : cases) {
    for (int question = 1;; ++question) {
      // Every round begins with a new user, so nothing from the round before can be taken for a
      // leftover of this one.
      client.signOff();
      page = OpenPage();
      // Set after the page is open: the questions asked for opening it are not the ones under
      // test.
      client.questionsLeft = question;
      happens();
      host.Run();
      if (std::exchange(client.questionsLeft, 0) > 0) break;  // that was all that it asks
      // Reached only if the sign-off did fall into the action. In the last round the action ran
      // undisturbed and rightly left its traces, so the loop ends before this.
      EXPECT_EQ(left(), std::tuple(0u, 0u, false, false, 0u, 0u, "")) << what << ", question " << question;
    }
  }
  host.module().SetPtAppDelegate(nullptr);
}

TEST_F(WhatAUserDoesLast, LeavesTheNextOneHisApps) {
  ClientThatSignsOff client;
  Text requestId;
  const auto open = [&](const Text& appId) { host.service().OpenApp({appId, kOpenByHost, kMainClientEnv}, requestId); };
  // The next user opens app-2 at once, while the former user's open of app-1 is still on the way.
  client.signOff = [&] {
    host.core().SignOff();
    open("app-2");
  };
  host.module().SetPtAppDelegate(&client);
  const auto opened = [&] { return host.ui->Calls(&IVexaServiceUISink::PrepareOpenInWebview).size(); };
  for (int question = 1;; ++question) {
    host.core().SignOff();
    const size_t before = opened();
    client.questionsLeft = question;
    open("app-1");
    host.Run();
    if (std::exchange(client.questionsLeft, 0) > 0) break;  // that was all that it asks
    // The countdown is spent, so this open by the next user runs undisturbed. It must not be taken
    // for one already under way.
    open("app-1");
    host.Run();
    // The two are app-2 and the second app-1. Three would mean that the former user's open went
    // through, one that it cost the next user an app.
    EXPECT_EQ(opened() - before, 2u) << "question " << question;
  }
  host.module().SetPtAppDelegate(nullptr);
}

// The client asks where the app is to be shown, and meanwhile the next user signs in.
TEST_F(WhatAUserDoesLast, OpensInNobodysWindow) {
  platform::WebView* view = platform::WebView::Create();
  // Names a window and signs the user off before returning, so the module gets a valid place to
  // show an app for a user who is gone.
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview, [&](const Text&, const VexaContext&, Text& webviewId, Text&) {
    webviewId = view->GetWebviewId();
    host.core().SignOff();
  });
  Text requestId;
  host.service().OpenApp({"app-1", kOpenByHost, kMainClientEnv}, requestId);
  host.Run();
  EXPECT_EQ(view->GetUrl(), "");
}

// The client hops to its main thread, where the user is just signing off.
TEST_F(WhatAnOpenBrought, IsDroppedWhenTheUserSignsOffWhileItIsRead) {
  // Signs off in the middle of resolving an address. The exchange clears core first, so this
  // happens once, and the test can tell from the null that it did happen.
  struct Client : VexaPtAppDelegate {
    Text ResolvePtUrl(const Text& url) override {
      if (core) std::exchange(core, nullptr)->SignOff();
      return url;
    }
    IVexaCommonInterface* core = nullptr;
  } client;
  client.core = &host.core();
  host.module().SetPtAppDelegate(&client);
  const tests::Page page = Open("Ada");
  // Taken back right away, since the client is a local variable and the checks below may end the
  // test early.
  host.module().SetPtAppDelegate(nullptr);
  ASSERT_FALSE(client.core);
  EXPECT_EQ(page.url(), "");
  ModuleLock::Hold hold;
  Text left;
  // The answer brought a token as well. It must not be kept, or the next user's open in the chat
  // would find it.
  EXPECT_FALSE(QuolAppDataCache::GetInstance()->GetCachedVexaToken("app-1", kChatEnv, left));
}

}  // namespace
