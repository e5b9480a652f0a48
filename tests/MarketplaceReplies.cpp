// Whatever becomes of a request to the marketplace, whoever waits for its answer hears exactly one.
#include <gtest/gtest.h>

#include "platform/Guid.h"
#include "platform/PtApp.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace {

using namespace quol_apps;
using KX_webservice::VexaMarketplaceBaseRequest;
using tests::Host;
using tests::Page;

// Puts each kind of question to the marketplace and lets the answer come quickly, late, twice,
// never, broken or with a refused token. A row of kKinds names a request type and a function that
// asks and returns a Heard, a counter that looks at the records anew each time it is called.
// ExpectOneAnswer adds a new app, asks, lets the host work and wants that counter to stand at 1. A
// last test checks that questions whose ids pass through one variable still get their own answers.
constexpr int64_t kMinute = 60000;

// How often the waiter has heard something.
using Heard = std::function<size_t()>;

// The calls of a sink's operation that have `value` as their argument of that number.
template <size_t kArgument, class Sink, class Operation>
Heard Calls(const std::shared_ptr<Sink>& sink, Operation operation, const Text& value) {
  // The counter outlives the caller's variables, so it keeps copies of the sink's pointer and of
  // the value. It counts when it is called, not when it is made.
  return [=] {
    size_t count = 0;
    for (const auto& call : sink->Calls(operation)) count += std::get<kArgument>(call) == value;
    return count;
  };
}

// A page's call of an API, after the page has configured itself.
Heard Call(Host& host, const Text& appId, const std::string& api, const Json::Value& data = Json::objectValue,
           const char* module = "") {
  Page page = host.OpenApp(appId);
  Json::Value names;
  // A page has to name an API in its config before it calls it.
  names["js_api_lists"].append(api);
  const tests::Reply config = page.Call("config", names);
  // Here the config is itself the question, so its own reply is counted and no second call is
  // made.
  if (api == "config") return [config] { return config.count(); };
  // If the config failed, the count below would say nothing about the API.
  EXPECT_EQ(config.error(), "");
  const tests::Reply reply = page.Call(api, data, module);
  return [reply] { return reply.count(); };
}

Json::Value Url(const char* url) {
  Json::Value data;
  data["url"] = url;
  return data;
}

// A page's call that a request of this type answers.
template <class Request>
Heard CallFor(Host& host, const Text& appId) {
  // The app's id serves as the name of the API, so each new app registers one of its own.
  host.RegisterApi("m", appId, [](const Text& requestId, const JsApiCallInfo& call) {
    const ModuleLock::Hold hold;
    const Text guid = Kor::KorGUID().ToText();
    // The waiter is entered before the request goes out, so that the answer finds the page's call
    // under this guid.
    VexaInterfaceImpl::GetInstance()->AddPendingWebRequest(guid, requestId, J2CAPIInfo(call));
    auto request = VexaWebApiAccessor::NewRequest<Request>(call.appId, call.runningEnv, kTokenOfApp);
    EXPECT_TRUE(QuolAppWebService::GetInstance()->GetAccessor()->SendMarketplaceRequest(std::move(request), guid));
  });
  return Call(host, appId, appId.Str(), Json::objectValue, "m");
}

Heard ComposeCard(Host& host, const Text& appId) {
  // The handler keeps a reference to the host, which therefore has to outlive the page's call.
  host.RegisterApi("m", "composeCard", [&](const Text& requestId, const JsApiCallInfo&) { host.Answer(requestId, 0); });
  Json::Value card;
  // Each part holds its own name as its text, which is enough for a card with all its fields
  // filled.
  for (const char* part : {"message", "signature", "timestamp", "type", "previewCard"}) card[part] = part;
  return Call(host, appId, "composeCard", card, "m");
}

// A page wants to go to another port of its host; it gets there, or its console says why not.
Heard Navigate(Host& host, const Text& appId) {
  const Page page = host.OpenApp(appId);
  // The path ends in the app's id, so the loads of earlier cases don't match.
  const Text url = "https://app.example.com:8443/" + appId;
  page.view().OnNavigate(url);
  return [=] {
    size_t count = 0;
    // Arrival and refusal go into one sum. A page that gets there and is also told 403 would make
    // 2, and one that hears nothing makes 0.
    for (const platform::PageLoad& load : page.recorded().Loads()) count += load.url == url;
    for (const Text& script : page.Scripts()) count += script.Str().starts_with("console.error(\"quol 403");
    return count;
  };
}

Heard AskForQueueApps(Host& host, const Text& queue) {
  struct Waiter : IWPXAppsListCallback {
    void OnGetWPXAppsList(const Text&, const Text& queue, const std::vector<VexaNavAppItem>&) override { ++heard[queue]; }
    std::map<Text, size_t> heard;
  };
  // The service gets the waiter's address, and the answer comes after this function has returned,
  // so the waiter must not be a local that dies with it. Being shared by all cases, it counts by
  // queue.
  static Waiter waiter;
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  platform::MainClient::SetUserRecord(kContactCenterEnv, user);
  EXPECT_TRUE(host.service().GetWPXAppsListInfoInQueue("reference", queue, &waiter));
  return [queue] { return waiter.heard[queue]; };
}

// Either the meeting has the app that everybody uses, or the user is told why not.
Heard StartCollaboration(Host& host, const Text& appId) {
  MeetingAttrToServerStruct attr;
  attr.appId = appId;
  attr.kind = kAttrCollaborate;
  attr.entry = appId + " 0;";
  tests::WithLock([&] { VexaInterfaceImpl::GetInstance()->SendMeetingAttrToServer("meeting token", attr); });
  const Heard refused = Calls<0>(host.ui, &IVexaServiceUISink::OnMeetingAttrRefused, appId);
  // Two outcomes share one count: the window's refusals of this app, plus 1 if the meeting's entry
  // now reads, say, "app-of-quick 0;". The meeting is looked at anew on each call.
  return [=] { return refused() + (platform::Meeting::Lock()->Here().collaboration[0].text == attr.entry); };
}

Heard AskForToast(Host& host, const Text& appId) {
  // The guid is made from the app's id, so the window's call can be told from those of other
  // cases.
  const Text guid = "toast of " + appId;
  const ModuleLock::Hold hold;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaToast>(appId, kMeetingEnv, kTokenOfLauncher);
  EXPECT_TRUE(QuolAppWebService::GetInstance()->GetAccessor()->SendMarketplaceRequest(std::move(request), guid));
  return Calls<0>(host.ui, &IVexaServiceUISink::OnGetToastInfo, guid);
}

Heard AskForInstallState(Host& host, const Text& appId) {
  Text requestId;
  EXPECT_TRUE(host.service().CheckAppInstallState(appId, requestId));
  // This answer is matched by its second argument, the app's id, and not by the request id.
  return Calls<1>(host.ui, &IVexaServiceUISink::OnAppInstallState, appId);
}

// One way to put a question. The type is that of the request whose answer the test tampers with,
// which may be a step on the way: HeadWithoutToken also asks for a head, but has 3510 where Head
// has 3503. The process says which part the host plays.
struct Kind {
  const char* name;
  uint32_t type;
  std::function<Heard(Host&, const Text& appId)> ask;
  int process = Kor::kMainClientProcess;

  // GoogleTest finds this by argument-dependent lookup and prints the name of the kind instead of
  // its bytes.
  friend void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }
};

Heard AskForHead(Host& host, const Text& appId) {
  VexaHead head;
  Text requestId;
  EXPECT_TRUE(host.service().GetVexaHead(appId, head, requestId));
  return Calls<0>(host.ui, &IVexaServiceUISink::OnGetVexaHeadDone, requestId);
}

Heard AskForAuthorisation(Host& host, const Text& appId) {
  VexaStartAuthParam param;
  param.appId = appId;
  param.currentUrl = "https://app.example.com/";
  Text requestId;
  EXPECT_TRUE(host.service().GetVexaAuthInfo(param, requestId));
  return Calls<0>(host.ui, &IVexaServiceUISink::OnVexaAuthInfo, requestId);
}

// A new row goes through every fate in ReachTheirWaiterOnce without further code.
const Kind kKinds[] = {
    {"AppContext", 3502,
     [](Host& host, const Text& appId) -> Heard {
       const Text webviewId = host.OpenApp(appId).id();
       return Calls<0>(host.sink, &IVexaSink::OnAppOpen, webviewId);
     }},
    {"Head", 3503, AskForHead},
    // These two wait for a token that another request brings.
    {"HeadWithoutToken", 3510,
     [](Host& host, const Text& appId) -> Heard {
       tests::WithLock([] { QuolAppDataCache::GetInstance()->RemoveCachedVexaToken("launcher", 0); });
       return AskForHead(host, appId);
     }},
    {"AuthorisationWithoutToken", 3502, AskForAuthorisation},
    // For the launcher, and for a page whose id begins with the launcher's, the app's token is the launcher's.
    {"LaunchersUpgradeWithoutToken", 3510,
     [](Host& host, const Text& appId) -> Heard {
       tests::WithLock([] { QuolAppDataCache::GetInstance()->RemoveCachedVexaToken("launcher", 0); });
       const auto heard = Calls<0>(host.ui, &IVexaServiceUISink::OnUpgradeRequestResult, "launcher");
       // All cases of this kind are answered under the id "launcher", so what was heard earlier
       // has to be subtracted. The same number picks the asker: at 0 the launcher asks, at 1 a
       // page such as "launcherapp-of-otherThread", at 2 the launcher again.
       const size_t before = heard();
       host.service().TriggerJsEventOnUpgradeRequest(before % 2 ? "launcher" + appId : Text("launcher"), "please", false);
       return [=] { return heard() - before; };
     }},
    {"Config", 3504, [](Host& host, const Text& appId) { return Call(host, appId, "config"); }},
    {"CallCheck", 3505, [](Host& host, const Text& appId) { return Call(host, appId, "getRunningContext"); }},
    {"OpenUrl", 3506,
     [](Host& host, const Text& appId) { return Call(host, appId, "openUrl", Url("https://other.example.com/")); }},
    {"UrlSession", 3506,
     [](Host& host, const Text& appId) { return Call(host, appId, "openUrlSession", Url("https://other.example.com/")); }},
    {"SupportedApis", 3507, [](Host& host, const Text& appId) { return Call(host, appId, "getSupportedJsApis"); }},
    {"Navigation", 3508, Navigate},
    {"Authorisation", 3509, AskForAuthorisation},
    {"PushedApp", 3511,
     [](Host& host, const Text& appId) -> Heard {
       // The caller picks the request id here, so it can be made from the app's id and matched
       // later.
       const Text requestId = "launch of " + appId;
       tests::WithLock([&] {
         VexaInterfaceImpl::GetInstance()->LaunchCollaborateOrPushApp("meeting token", requestId, appId, kAttrPushed, 0, {});
       });
       return Calls<0>(host.ui, &IVexaServiceUISink::PrepareOpenInWebview, requestId);
     },
     Kor::kMeetingProcess},
    {"MeetingAttribute", 3512, StartCollaboration, Kor::kMeetingProcess},
    {"InstallState", 3513, AskForInstallState},
    {"InstallStateInMeeting", 3513, AskForInstallState, Kor::kMeetingProcess},
    {"ContextCheck", 3514, CallFor<MyMarketplaceVexaStartContextCheck>},
    {"ComposedCard", 3515, ComposeCard},
    {"QueueApps", 3518, AskForQueueApps},
    {"Toast", 3522, AskForToast, Kor::kMeetingProcess},
    {"UpgradePrompt", 3523, CallFor<MyMarketplaceVexaUpgradeRequestMeta>},
    {"Upgrade", 3524,
     [](Host& host, const Text& appId) -> Heard {
       host.service().TriggerJsEventOnUpgradeRequest(appId, "please", false);
       return Calls<0>(host.ui, &IVexaServiceUISink::OnUpgradeRequestResult, appId);
     }},
};

class MarketplaceReplies : public testing::TestWithParam<Kind> {
 protected:
  // Asks for a new app, lets the client do all that is due, and expects one answer in the end.
  void ExpectOneAnswer(
      const char* fate, const std::function<void()>& goOn = [] {}) {
    // A new id for each fate, such as "app-of-late", keeps earlier answers out of the count and
    // out of reach of a cache that goes by app.
    const Text appId = "app-of-" + Text(fate);
    host.marketplace.Add({.id = appId, .name = fate, .homeUrl = "https://app.example.com/", .domains = {"app.example.com"}});
    const Heard heard = GetParam().ask(host, appId);
    // This brings the question to the point where it waits for the request under test. Then goOn
    // decides that request's fate, and the second round finishes what it set off.
    tests::AnswerTokenRequests(host);
    goOn();
    tests::AnswerTokenRequests(host);
    EXPECT_EQ(heard(), 1u) << fate;
  }
  // The reply stays in force for this type until another one replaces it.
  void AnswerWith(const platform::WebReply& reply) {
    host.marketplace.On(GetParam().type, [reply](const MarketplaceRequest&) { return reply; });
  }

  // The braces take the process from the row, so each kind runs in a client of the right sort from
  // the start.
  Host host{{.process = GetParam().process}};
};

TEST_P(MarketplaceReplies, ReachTheirWaiterOnce) {
  const uint32_t type = GetParam().type;
  ExpectOneAnswer("quick");

  platform::WebServer::Lock()->answersOnOwnThread = true;
  ExpectOneAnswer("otherThread");
  // Later cases hold and release requests step by step, so answers must come on the test's own
  // thread again.
  platform::WebServer::Lock()->answersOnOwnThread = false;

  host.marketplace.Hold(type);
  ExpectOneAnswer("late", [&] {
    // Ten minutes pass before the answer arrives. Whether the waiter has given up by then or not,
    // the count must end at 1.
    host.Advance(10 * kMinute);
    host.marketplace.LetGo(type);
  });

  host.marketplace.Hold(type);
  ExpectOneAnswer("twice", [&] {
    // A failed ASSERT leaves just this lambda; ExpectOneAnswer still goes on to its own check.
    ASSERT_EQ(host.marketplace.Waiting(type).size(), 1u);
    // The copy has to be made while the request is still held, for LetGo hands the original on.
    std::unique_ptr<MarketplaceRequest> again = host.marketplace.Waiting(type).front().As<MarketplaceRequest>().Clone();
    host.marketplace.LetGo(type);
    again->mSuccess = 1;
    // release gives up the pointer, so nothing here deletes the copy after its OnResponse.
    again.release()->OnResponse();
  });

  host.marketplace.Hold(type);
  // Nothing comes from the marketplace for 16 minutes, so the client itself must end the wait with
  // an answer.
  ExpectOneAnswer("never", [&] { host.Advance(16 * kMinute); });
  // Let go only after the count was checked, so the answer counted above is the client's own.
  host.marketplace.LetGo(type);

  // From here on the normal answers for this type are replaced and not put back. A fate that needs
  // a good answer belongs above this line.
  AnswerWith({.status = 429});
  ExpectOneAnswer("tooMany");
  AnswerWith({.body = "{no json"});
  ExpectOneAnswer("noJson");

  const auto sent = [&] {
    const std::vector<uint32_t> types = host.marketplace.SentTypes();
    return std::count(types.begin(), types.end(), type);
  };
  const auto before = sent();
  AnswerWith({.status = 401, .tokenRefused = true});
  ExpectOneAnswer("refusedToken");
  // At least one request went out. With one repeat under a new token there are two, and a third
  // would mean that the client keeps trying.
  EXPECT_GT(sent(), before);
  EXPECT_LE(sent(), before + 2) << "a new token is tried once";
}

// A client may take the ids of all its questions through one variable.
TEST(MarketplaceQuestions, EachHaveAnIdOfTheirOwn) {
  Host host;
  VexaHead head;
  Text requestId;
  std::vector<Heard> waiters;
  for (const char* appId : {"app-1", "app-2"}) {
    EXPECT_TRUE(host.service().GetVexaHead(appId, head, requestId));
    // The counter copies the id, so the next question may overwrite the variable.
    waiters.push_back(Calls<0>(host.ui, &IVexaServiceUISink::OnGetVexaHeadDone, requestId));
    EXPECT_TRUE(host.service().OpenApp({appId, 0, 0}, requestId));
    waiters.push_back(Calls<0>(host.ui, &IVexaServiceUISink::PrepareOpenInWebview, requestId));
  }
  host.Run();
  for (const Heard& heard : waiters) EXPECT_EQ(heard(), 1u);
  // Two questions about a head make two calls in all, so none came under some other id.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnGetVexaHeadDone).size(), 2u);
}

// GoogleTest makes the test names from these, so they must be unique and consist of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Kinds, MarketplaceReplies, testing::ValuesIn(kKinds),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
