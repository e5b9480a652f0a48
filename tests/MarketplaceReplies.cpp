// Whatever becomes of a request to the marketplace, whoever waits for its answer hears exactly one.
#include <gtest/gtest.h>

#include "platform/Guid.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/Host.h"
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

constexpr int64_t kMinute = 60000;

// How often the waiter has heard something.
using Heard = std::function<size_t()>;

// The calls of a sink's operation that have `value` as their argument of that number.
template <size_t kArgument, class Sink, class Operation>
Heard Calls(const std::shared_ptr<Sink>& sink, Operation operation, const Text& value) {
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
  names["js_api_lists"].append(api);
  const tests::Reply config = page.Call("config", names);
  if (api == "config") return [config] { return config.count(); };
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
  host.RegisterApi("m", appId, [](const Text& requestId, const JsApiCallInfo& call) {
    const Text guid = Kor::KorGUID().ToText();
    VexaInterfaceImpl::GetInstance()->AddPendingWebRequest(guid, requestId, J2CAPIInfo(call));
    auto request = VexaWebApiAccessor::NewRequest<Request>(call.appId, call.runningEnv, kTokenOfApp);
    EXPECT_TRUE(QuolAppWebService::GetInstance()->GetAccessor()->SendMarketplaceRequest(std::move(request), guid));
  });
  return Call(host, appId, appId.Str(), Json::objectValue, "m");
}

struct Kind {
  const char* name;
  uint32_t type;
  std::function<Heard(Host&, const Text& appId)> ask;
  int process = Kor::kMainClientProcess;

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
       QuolAppDataCache::GetInstance()->RemoveCachedVexaToken("launcher", 0);
       return AskForHead(host, appId);
     }},
    {"AuthorisationWithoutToken", 3502, AskForAuthorisation},
    {"Config", 3504, [](Host& host, const Text& appId) { return Call(host, appId, "config"); }},
    {"CallCheck", 3505, [](Host& host, const Text& appId) { return Call(host, appId, "getRunningContext"); }},
    {"OpenUrl", 3506,
     [](Host& host, const Text& appId) { return Call(host, appId, "openUrl", Url("https://other.example.com/")); }},
    {"UrlSession", 3506,
     [](Host& host, const Text& appId) { return Call(host, appId, "openUrlSession", Url("https://other.example.com/")); }},
    {"SupportedApis", 3507, [](Host& host, const Text& appId) { return Call(host, appId, "getSupportedJsApis"); }},
    {"Authorisation", 3509, AskForAuthorisation},
    {"PushedApp", 3511,
     [](Host& host, const Text& appId) -> Heard {
       const Text requestId = "launch of " + appId;
       VexaInterfaceImpl::GetInstance()->LaunchCollaborateOrPushApp("meeting token", requestId, appId, kAttrPushed, 0, {});
       return Calls<0>(host.ui, &IVexaServiceUISink::PrepareOpenInWebview, requestId);
     },
     Kor::kMeetingProcess},
    {"InstallState", 3513,
     [](Host& host, const Text& appId) -> Heard {
       Text requestId;
       EXPECT_TRUE(host.service().CheckAppInstallState(appId, requestId));
       return Calls<1>(host.ui, &IVexaServiceUISink::OnAppInstallState, appId);
     }},
    {"ContextCheck", 3514, CallFor<MyMarketplaceVexaStartContextCheck>},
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
    const Text appId = "app-of-" + Text(fate);
    host.marketplace.Add({.id = appId, .name = fate, .homeUrl = "https://app.example.com/", .domains = {"app.example.com"}});
    const Heard heard = GetParam().ask(host, appId);
    host.Run();
    for (const uint32_t number : std::exchange(platform::Meeting::Lock()->tokenRequests, {}))
      host.core().OnGetMyMeetingUserToken("meeting token", 0, number);
    host.Run();
    goOn();
    host.Run();
    EXPECT_EQ(heard(), 1u) << fate;
  }
  void AnswerWith(const platform::WebReply& reply) {
    host.marketplace.On(GetParam().type, [reply](const MarketplaceRequest&) { return reply; });
  }

  Host host{{.process = GetParam().process}};
};

TEST_P(MarketplaceReplies, ReachTheirWaiterOnce) {
  const uint32_t type = GetParam().type;
  ExpectOneAnswer("quick");

  platform::WebServer::Lock()->answersOnOwnThread = true;
  ExpectOneAnswer("otherThread");
  platform::WebServer::Lock()->answersOnOwnThread = false;

  host.marketplace.Hold(type);
  ExpectOneAnswer("late", [&] {
    host.Advance(10 * kMinute);
    host.marketplace.LetGo(type);
  });

  host.marketplace.Hold(type);
  ExpectOneAnswer("twice", [&] {
    ASSERT_EQ(host.marketplace.Waiting(type).size(), 1u);
    std::unique_ptr<MarketplaceRequest> again = host.marketplace.Waiting(type).front().As<MarketplaceRequest>().Clone();
    host.marketplace.LetGo(type);
    again->success_ = 1;
    again.release()->OnResponse();
  });

  host.marketplace.Hold(type);
  ExpectOneAnswer("never", [&] { host.Advance(16 * kMinute); });
  host.marketplace.LetGo(type);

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
  EXPECT_GT(sent(), before);
  EXPECT_LE(sent(), before + 2) << "a new token is tried once";
}

INSTANTIATE_TEST_SUITE_P(Kinds, MarketplaceReplies, testing::ValuesIn(kKinds),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
