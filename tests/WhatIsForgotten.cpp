// The next user, the next meeting and an app's next run are checked and asked anew.
#include <algorithm>
#include <ostream>

#include "platform/PtApp.h"
#include "tests/support/PageTest.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

constexpr uint32_t kAppContext = 3502, kCheck = 3505;
constexpr int kMainClient = Kor::kMainClientProcess, kMeeting = Kor::kMeetingProcess;

// What the module holds for an app that runs.
enum Kept : unsigned { kNothing = 0, kToken = 1, kEvents = 2, kVerdict = 4, kConsent = 8, kEverything = 15 };

struct End {
  const char* name;
  int process;
  void (*comes)(tests::Host&, const tests::Page&);
  unsigned forgotten, kept;
};
void PrintTo(const End& end, std::ostream* out) { *out << end.name; }

struct WhatIsForgotten : tests::PageTest, testing::WithParamInterface<End> {
  WhatIsForgotten() : PageTest({.process = GetParam().process}) {
    if (env == kMeetingEnv) host.service().InitVexaService();
    Meeting::Lock()->answerToken = [this](uint32_t number) { host.core().OnGetMyMeetingUserToken("token", 0, number); };
    Json::Value verdict = Parse(R"({"result": true, "cache_control": {"valid_count": 100}})");
    verdict["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
    host.marketplace.On(kCheck, verdict);
  }
  size_t Sent(uint32_t type) {
    host.Run();
    return std::ranges::count(host.marketplace.SentTypes(), type);
  }

  // The app does a bit of everything, and afterwards has it all. Answers what it did not have to get for that.
  unsigned Use(tests::Page& page) {
    const size_t contexts = Sent(kAppContext), events = page.Events("onX").size(), prompts = Prompts().size();
    host.registry().TriggerJsEvent("", "onX", "{}", env);
    const bool hears = page.Events("onX").size() > events;

    const size_t checks = Sent(kCheck);
    const tests::Reply reply =
        page.Call("qxShowConsentDialog", Parse(R"({"title": "t", "message": "m", "btnYes": "y", "btnNo": "n"})"));
    const bool isAsked = Prompts().size() > prompts, isChecked = Sent(kCheck) > checks;
    if (isAsked) Decide(0, true);
    EXPECT_EQ(reply.error(), "");

    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onX", "qxShowConsentDialog"]})")).error(), "");
    return (Sent(kAppContext) > contexts ? kNothing : kToken) | (hears ? kEvents : kNothing) |
           (isChecked ? kNothing : kVerdict) | (isAsked ? kNothing : kConsent);
  }

  const VExaRunningEnv env = GetParam().process == kMeeting ? kMeetingEnv : kMainClientEnv;
};

void Reload(tests::Host& host, bool stateFlag, uint32_t stateCode, bool newBreakoutRooms = false) {
  Meeting::Lock()->Here().info.stateFlag = stateFlag;
  Meeting::Lock()->Here().info.stateCode = stateCode;
  Meeting::Lock()->Here().item.newBreakoutRooms = newBreakoutRooms;
  host.service().ReloadEnvData();
}

void TellRemoved(tests::Host& host, const Text& appId) {
  constexpr int32_t kAppEventCode = 2;
  host.service().HandleMessageFromPt(kAppEventCode, R"({"eventCode": 4034, "appID": ")" + appId + "\"}");
}

constexpr unsigned kOfTheMeeting = kToken | kEvents | kVerdict;
const End kEnds[] = {
    {"SignOff", kMainClient, [](auto& host, auto&) { host.core().SignOff(); }, kEverything, kNothing},
    {"AppEnds", kMainClient, [](auto& host, auto& page) { host.service().RemoveRunningAppRecord("app-1", page.id()); },
     kEverything, kNothing},
    {"AppEndsInMeeting", kMeeting, [](auto& host, auto& page) { host.service().RemoveRunningAppRecord("app-1", page.id()); },
     kEverything, kNothing},
    {"AnotherAppEnds", kMainClient, [](auto& host, auto&) { host.service().RemoveRunningAppRecord("app-2", "its view"); },
     kNothing, kEverything},
    {"AppIsCleared", kMainClient, [](auto& host, auto& page) { host.core().ClearAppStateForEnv("app-1", page.id(), 0); },
     kEvents | kVerdict, kToken},
    {"NextMeeting", kMeeting, [](auto& host, auto&) { Reload(host, false, 0); }, kOfTheMeeting, kNothing},
    {"NextMeetingByState7", kMeeting, [](auto& host, auto&) { Reload(host, true, 7); }, kOfTheMeeting, kNothing},
    {"NextMeetingByState8", kMeeting, [](auto& host, auto&) { Reload(host, true, 8); }, kOfTheMeeting, kNothing},
    {"SameMeeting", kMeeting, [](auto& host, auto&) { Reload(host, true, 0); }, kNothing, kEverything},
    {"RoomOfTheSameMeeting", kMeeting, [](auto& host, auto&) { Reload(host, false, 0, true); }, kNothing, kEverything},
    {"MeetingIsOver", kMeeting, [](auto& host, auto&) { host.module().GetPtService(true)->ClearMeetingEnvAppStates(); },
     kConsent, kNothing},
    {"MeetingIsOverElsewhere", kMainClient, [](auto& host, auto&) { host.service().ClearMeetingEnvAppStates(); }, kNothing,
     kEverything},
    {"AppIsRemoved", kMeeting, [](auto& host, auto&) { TellRemoved(host, "app-1"); }, kToken, kEvents},
    {"AnotherAppIsRemoved", kMeeting, [](auto& host, auto&) { TellRemoved(host, "app-2"); }, kNothing, kEverything},
    {"NextUser", kMeeting, [](auto& host, auto&) { host.service().TriggerJsEventOnPtStatusChange(0, "ada", "ben"); }, kToken,
     kEvents},
};

TEST_P(WhatIsForgotten, HasToBeGotAgain) {
  const End& end = GetParam();
  tests::Page page = host.OpenApp("app-1", env);
  Use(page);
  ASSERT_EQ(Use(page), kEverything);
  end.comes(host, page);
  const unsigned left = Use(page);
  EXPECT_EQ(left & end.forgotten, kNothing);
  EXPECT_EQ(left & end.kept, end.kept);
}

INSTANTIATE_TEST_SUITE_P(Ends, WhatIsForgotten, testing::ValuesIn(kEnds));

using WhatAnOpenBrought = tests::HostTest;

TEST_F(WhatAnOpenBrought, IsClearedForItsAppInItsEnvironment) {
  constexpr VExaRunningEnv kChat = 11, kChannel = 12;
  platform::MainClient::SetUserRecord(kChat, {.launcherAppId = "launcher"});
  OpenAppParam param("app-1", kOpenByHost, kChat, "invitation", "action");
  param.SetExtra(OpenExtra::SessionId, "session");
  tests::Page page = host.OpenApp(param);
  const auto known = [&] {
    const Json::Value config = page.Call("config", Parse(R"({"js_api_lists": ["qxGetChatInfo"]})")).result();
    EXPECT_EQ(config["runningContext"], "inChat");
    return config["action"].asString() + "," + config["invitationId"].asString() + "," +
           page.Call("qxGetChatInfo").result()["session_id"].asString();
  };
  host.core().ClearAppStateForEnv("app-2", page.id(), kChat);
  host.core().ClearAppStateForEnv("app-1", page.id(), kChannel);
  EXPECT_EQ(known(), "action,invitation,session");
  host.core().ClearAppStateForEnv("app-1", page.id(), kChat);
  EXPECT_EQ(known(), ",,");
}

}  // namespace
