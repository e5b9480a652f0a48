// Which calls the marketplace is asked about, and what its verdicts do to the calls that follow.
#include <utility>

#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/webservice/MarketplaceRequests.h"

using namespace quol_apps;
using tests::Page;
using tests::Reply;

namespace {

constexpr uint32_t kConfig = 3504;
constexpr uint32_t kCheck = 3505;

class CallVerification : public tests::HostTest {
 protected:
  CallVerification() {
    VexaUserRecord user;
    user.launcherAppId = "launcher";
    platform::MainClient::SetUserRecord(0, user);
    platform::MainClient::Lock()->joinsMeetings = false;
    for (const char* name : {"alpha", "beta", "gamma"})
      host.RegisterApi("m", name, [this](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0); });
  }

  Page OpenConfigured(const std::vector<const char*>& names) {
    Page page = host.OpenApp("app-1");
    Json::Value data;
    for (const char* name : names) data["js_api_lists"].append(name);
    EXPECT_EQ(page.Call("config", data).error(), "");
    return page;
  }
  size_t Checks() const {
    const std::vector<uint32_t> types = host.marketplace.SentTypes();
    return std::count(types.begin(), types.end(), kCheck);
  }
};

TEST_F(CallVerification, VerdictsHoldForTheCallsThatFollow) {
  const struct {
    const char* name;
    const char* windows;  // "valid_for" is added
    size_t checks;
    std::vector<std::string> errors;
  } cases[] = {
      {"asks each time", "{}", 5, {"", "", "", "", ""}},
      {"three free calls, then asks", R"({"cache_control":{"valid_count":3}})", 2, {"", "", "", "", ""}},
      {"three free calls, then none",
       R"({"cache_control":{"valid_count":3,"on_valid_count_exceeded":1}})",
       1,
       {"", "", "", "", "10033"}},
      {"a limit of two", R"({"ratelimit":{"valid_count":2}})", 4, {"", "", "", "", "10033"}},
      {"no limit", R"({"ratelimit":{"valid_count":-1}})", 5, {"", "", "", "", ""}},
  };
  Page page = OpenConfigured({"alpha"});
  for (const auto& verdict : cases) {
    host.Advance(120000);  // the verdict before has ended
    Json::Value body = tests::Parse(verdict.windows);
    for (const std::string& window : body.getMemberNames())
      body[window]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
    body["result"] = true;
    host.marketplace.On(kCheck, body);
    const size_t before = Checks();
    std::vector<std::string> errors;
    for (size_t i = 0; i < verdict.errors.size(); ++i) errors.push_back(page.Call("alpha", {}, "m").error());
    EXPECT_EQ(errors, verdict.errors) << verdict.name;
    EXPECT_EQ(Checks() - before, verdict.checks) << verdict.name;
  }
}

TEST_F(CallVerification, AVerdictIsForWhatWasJudged) {
  host.marketplace.On(3508, tests::Parse(R"({"result": true, "redirect_url": "https://partner.example/"})"));
  host.marketplace.On(kCheck, [](const MarketplaceRequest& request) {
    const auto& check = static_cast<const KX_webservice::MarketplaceVexaJsSdkCheck&>(request);
    const bool isGood =
        check.mCurrentUrl.Str().starts_with("https://app-1.") && check.mParams.Str().find("bad") == std::string::npos;
    return platform::WebReply{.body = isGood ? R"({"result": true})" : R"({"result": false})"};
  });
  Page home = OpenConfigured({"alpha"}), away = OpenConfigured({"alpha"});
  away.view().OnNavigate("https://partner.example/");
  host.Run();
  EXPECT_EQ(away.Call("config", tests::Parse(R"({"js_api_lists": ["alpha"]})")).error(), "");

  host.marketplace.Hold(kCheck);
  const size_t before = Checks();
  const auto data = [](const std::string& text) {
    Json::Value json;
    json["text"] = text;
    return json;
  };
  const std::string large(5000, 'x');
  const std::pair<Reply, const char*> calls[] = {
      {home.Call("alpha", data("good"), "m"), ""}, {home.Call("alpha", data("bad"), "m"), "10009"},
      {home.Call("alpha", data("good"), "m"), ""}, {away.Call("alpha", data("good"), "m"), "10009"},
      {home.Call("alpha", data(large), "m"), ""},  {home.Call("alpha", data(large + "bad"), "m"), "10009"}};
  host.Run();
  EXPECT_EQ(Checks() - before, 2u) << "one for each address";
  host.marketplace.LetGo(kCheck);
  for (const auto& [reply, error] : calls) EXPECT_EQ(reply.error(), error) << &error - &calls[0].second;
}

// "Off, then on" must not end as "off", whichever answer comes first. A verdict that holds for more saves the others'
// checks.
TEST_F(CallVerification, QuickCallsOfOneApiRunInTheirOrder) {
  std::string order;
  host.RegisterApi("m", "turn", [&](const Text& id, const JsApiCallInfo& call) {
    order += tests::Parse(call.params.Str())["to"].asString() + " ";
    host.Answer(id, 0);
  });
  Page page = OpenConfigured({"turn"});
  const auto call = [&](const char* to) {
    Json::Value data;
    data["to"] = to;
    return page.Call("turn", data, "m");
  };
  Json::Value asksEachTime = tests::Parse(R"({"result": true})"), free = asksEachTime;
  free["cache_control"]["valid_count"] = 9;
  free["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  for (const auto& [verdict, checks] : {std::pair(asksEachTime, 5u), std::pair(free, 1u)}) {
    host.marketplace.On(kCheck, verdict);
    host.marketplace.Hold(kCheck);
    const size_t before = Checks();
    for (const char* to : {"off", "off", "on", "dim", "off"}) call(to);
    host.Run();
    EXPECT_EQ(Checks() - before, 1u);
    host.marketplace.Waiting(kCheck).front().Reply({.body = verdict.toStyledString()});
    host.Run();
    call("last");
    host.Run();
    std::vector<platform::WebRequest> waiting = host.marketplace.Waiting(kCheck);
    for (auto request = waiting.rbegin(); request != waiting.rend(); ++request) {
      request->Reply({.body = verdict.toStyledString()});
      host.Run();
    }
    EXPECT_EQ(Checks() - before, checks);
    EXPECT_EQ(std::exchange(order, {}), "off off on dim off last ");
  }
}

TEST_F(CallVerification, ALostCheckHoldsTheOthersForFiveSeconds) {
  Page page = OpenConfigured({"alpha"});
  host.marketplace.Hold(kCheck);
  const auto call = [&](int number) {
    Json::Value data;
    data["number"] = number;
    return page.Call("alpha", data, "m");
  };
  const Reply lost = call(1), next = call(2);
  host.Advance(5000);
  ASSERT_EQ(host.marketplace.Waiting(kCheck).size(), 2u);
  host.marketplace.Waiting(kCheck).back().Reply({.body = R"({"result": true})"});
  EXPECT_EQ(next.error(), "");
  EXPECT_EQ(lost.error(), "10006") << "it would undo the next one";
}

// It needs no check of its own by then.
TEST_F(CallVerification, ALateCallDoesNotUndoOneThatWasFree) {
  Page page = OpenConfigured({"alpha"});
  host.marketplace.Hold(kCheck);
  page.Call("alpha", tests::Parse(R"({"to": "on"})"), "m");
  host.Advance(5000);
  const Reply late = page.Call("alpha", tests::Parse(R"({"to": "off"})"), "m");
  host.Advance(5000);
  Json::Value free = tests::Parse(R"({"result": true, "cache_control": {"valid_count": 9}})");
  free["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.Waiting(kCheck).front().Reply({.body = free.toStyledString()});
  host.Run();
  EXPECT_EQ(page.Call("alpha", tests::Parse(R"({"to": "on"})"), "m").error(), "");
  for (platform::WebRequest& request : host.marketplace.Waiting(kCheck)) request.Reply({.body = R"({"result": true})"});
  EXPECT_EQ(late.error(), "10006");
}

TEST_F(CallVerification, RefusalsReachThePage) {
  Page page = OpenConfigured({"alpha"});
  host.marketplace.On(kCheck, tests::Parse(R"({"result":false,"message":" Ask the admin."})"));
  const Reply refused = page.Call("alpha", {}, "m");
  EXPECT_EQ(refused.error(), "10009");
  EXPECT_EQ(refused.message(), "API hasn't passed marketplace verification.[error from web: ' Ask the admin.']");
  host.marketplace.On(kCheck, 429);
  EXPECT_EQ(page.Call("alpha", {}, "m").error(), "10035");
  platform::WebServer::Lock()->refusesRequests = true;
  EXPECT_EQ(page.Call("alpha", {}, "m").error(), "10006");
}

TEST_F(CallVerification, TheConfigurationDecidesWithoutACheck) {
  host.marketplace.Add({.id = "app-1",
                        .name = "App",
                        .homeUrl = "https://app-1.example.com/",
                        .domains = {"app-1.example.com"},
                        .config = tests::Parse(R"({
                          "not_support": [{"method": "alpha", "code": 7, "reason": "too old"}],
                          "skip_sdk_api_check": ["beta"]})")});
  host.ui->On(&IVexaServiceUISink::GetUnsupportedJsApis, [](std::set<Text>& names) { names.insert("gamma"); });
  Page page = OpenConfigured({"alpha", "beta", "gamma"});
  const Reply unsupported = page.Call("alpha", {}, "m");
  EXPECT_EQ(unsupported.error(), "10047");
  EXPECT_EQ(unsupported.message(), "No Permission for this API. [code:7, reason:too old]");
  EXPECT_EQ(page.Call("beta", {}, "m").error(), "");
  EXPECT_EQ(page.Call("gamma", {}, "m").message(),
            "No Permission for this API. [code:1, reason:low-end device do not support this api]");
  EXPECT_EQ(Checks(), 0u);
}

// What needs no check at the app's own address needs one at any other. The marketplace judges by the address.
TEST_F(CallVerification, NothingGoesUncheckedOnAForeignPage) {
  host.marketplace.Add({.id = "app-1",
                        .name = "App",
                        .homeUrl = "https://app-1.example.com/",
                        .domains = {"app-1.example.com", "partner.example"},
                        .config = tests::Parse(R"({"skip_sdk_api_check": ["alpha"]})")});
  Json::Value verdict = tests::Parse(R"({"result": true, "cache_control": {"valid_count": 100}})");
  verdict["cache_control"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(kCheck, verdict);
  const std::pair<const char*, std::function<void(Page&, const char*)>> ways[] = {
      {"a call", [](Page& page, const char* name) { EXPECT_EQ(page.Call(name, {}, "m").error(), ""); }},
      {"an event", [&](Page& page, const char* name) {
         const size_t before = page.Events(name).size();
         host.registry().TriggerJsEventByWebviewId(page.id(), name, "{}", "");
         EXPECT_EQ(page.Events(name).size(), before + 1);
       }}};
  for (const auto& [what, goes] : ways) {
    SCOPED_TRACE(what);
    Page page = OpenConfigured({"alpha", "beta"});
    const auto checked = [&, &goes = goes](const char* name) {
      const size_t before = Checks();
      goes(page, name);
      return Checks() > before;
    };
    EXPECT_FALSE(checked("alpha"));
    EXPECT_TRUE(checked("beta"));
    EXPECT_FALSE(checked("beta"));
    page.view().OnNavigate("https://partner.example/");
    ASSERT_EQ(page.url(), "https://partner.example/");
    EXPECT_TRUE(checked("alpha"));
    EXPECT_TRUE(checked("beta"));
    EXPECT_FALSE(checked("beta"));
  }
}

// An API's first cache control counts, and a rate limit joins it.
TEST_F(CallVerification, TheConfigurationBringsVerdictsForSingleApis) {
  Json::Value config = tests::Parse(R"({"result": true, "cache_info": {
      "cache_controls": [
        {"cache_control": {"valid_count": 2, "on_valid_count_exceeded": 7}, "apis": [{"api": "alpha"}]},
        {"cache_control": {"valid_count": 1}, "apis": [{"api": "alpha"}, {"api": "beta"}]}],
      "rate_limits": [{"rate_limit": {"valid_count": 1}, "apis": [{"api": "beta"}, {"api": "gamma"}]}]}})");
  for (Json::Value& list : config["cache_info"])
    for (Json::Value& entry : list)
      entry[entry.isMember("rate_limit") ? "rate_limit" : "cache_control"]["valid_for"] =
          Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(kConfig, config);
  Page page = OpenConfigured({"alpha", "beta", "gamma"});
  const std::pair<const char*, const char*> cases[] = {{"alpha", "free free 10033 10033 "},
                                                       {"beta", "free checked checked 10033 "},
                                                       {"gamma", "checked checked 10033 10033 "}};
  for (const auto& [api, expected] : cases) {
    std::string fates;
    for (int i = 0; i < 4; ++i) {
      const size_t before = Checks();
      const std::string error = page.Call(api, {}, "m").error();
      fates += (!error.empty() ? error : Checks() > before ? "checked" : "free") + " ";
    }
    EXPECT_EQ(fates, expected) << api;
  }
}

// Whether it came with the configuration, or with the answer to a request of the API's own.
TEST_F(CallVerification, ALimitHoldsAtTheAddressThatItWasGivenFor) {
  host.marketplace.Add({.id = "app-1",
                        .name = "App",
                        .homeUrl = "https://app-1.example.com/",
                        .domains = {"app-1.example.com", "partner.example"}});
  Page page = OpenConfigured({"alpha", "getSupportedJsApis"});
  Json::Value limit = tests::Parse(R"({"valid_count": 1})");
  limit["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  Json::Value config = tests::Parse(R"({"result": true, "cache_info": {"rate_limits": [{"apis": [{"api": "alpha"}]}]}})");
  config["cache_info"]["rate_limits"][0]["rate_limit"] = limit;
  host.marketplace.On(kConfig, config);
  Json::Value supported = tests::Parse(R"({"apis": []})");
  supported["ratelimit"] = limit;
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis::kType, supported);

  page.view().OnNavigate("https://partner.example/");
  host.Run();
  ASSERT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["alpha", "getSupportedJsApis"]})")).error(), "");
  const std::pair<const char*, const char*> apis[] = {{"alpha", "m"}, {"getSupportedJsApis", ""}};
  for (const auto& [name, module] : apis) {
    std::vector<std::string> errors;
    for (int i = 0; i < 4; ++i) errors.push_back(page.Call(name, {}, module).error());
    EXPECT_EQ(errors.front(), "") << name;
    EXPECT_EQ(errors.back(), "10033") << name;
  }
  page.view().OnNavigate("https://app-1.example.com/");
  host.Run();
  for (const auto& [name, module] : apis) EXPECT_EQ(page.Call(name, {}, module).error(), "") << name;
}

TEST_F(CallVerification, TheMarketplaceListsTheSupportedApis) {
  constexpr uint32_t kSupportedApis = 3507;
  Page page = OpenConfigured({"getSupportedJsApis"});
  host.marketplace.On(kSupportedApis,
                      tests::Parse(R"({"apis": [{"method": "b"}, {"method": "a"}, "c", {"name": "d"}, {"method": "a"}]})"));
  EXPECT_EQ(page.Call("getSupportedJsApis").result(), tests::Parse(R"({"supportedApis": ["b", "a", "a"]})"));
  host.marketplace.On(kSupportedApis, tests::Parse(R"({"apis": {}})"));
  EXPECT_EQ(page.Call("getSupportedJsApis").error(), "10013");
  host.marketplace.On(kSupportedApis, 429);
  EXPECT_EQ(page.Call("getSupportedJsApis").error(), "10035");
}

TEST_F(CallVerification, AFailedCheckLeavesTheVerdictThatIsKept) {
  bool asksTheUser = false;
  host.RegisterApi("m", "delta", [&](const Text&, const JsApiCallInfo& call) { asksTheUser = call.popup; });
  Json::Value config = tests::Parse(R"({"result": true, "cache_info": {"cache_controls": [
      {"cache_control": {"valid_count": 9}, "apis": [{"api": "delta", "popup": true}]}]}})");
  config["cache_info"]["cache_controls"][0]["cache_control"]["valid_for"] =
      Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(kConfig, config);
  host.marketplace.On(kCheck, 429);
  host.marketplace.Hold(kCheck);
  Page page = host.OpenApp("app-1");
  const Reply early = page.Call("delta", {}, "m");
  ASSERT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists":["delta"]})")).error(), "");
  host.marketplace.LetGo(kCheck);
  ASSERT_EQ(early.error(), "10035");
  page.Call("delta", {}, "m");
  host.Run();
  EXPECT_TRUE(asksTheUser);
}

// These two ask the marketplace by themselves. A handler of the client's shows what is kept under their names.
TEST_F(CallVerification, AFailedRequestOfTheApisOwnLeavesItToo) {
  Json::Value config = tests::Parse(R"({"result": true, "cache_info": {"cache_controls": [
      {"cache_control": {"valid_count": 9},
       "apis": [{"api": "openUrl", "popup": true}, {"api": "getSupportedJsApis", "popup": true}]}]}})");
  config["cache_info"]["cache_controls"][0]["cache_control"]["valid_for"] =
      Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(kConfig, config);
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkOpenExternal::kType, 429);
  host.marketplace.On(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis::kType, 429);
  Page page = OpenConfigured({"openUrl", "getSupportedJsApis"});
  bool asksTheUser = false;
  for (const char* name : {"openUrl", "getSupportedJsApis"}) {
    ASSERT_EQ(page.Call(name, tests::Parse(R"({"url": "https://e.com/"})")).error(), "10035") << name;
    host.RegisterApi("m", name, [&](const Text&, const JsApiCallInfo& call) { asksTheUser = call.popup; });
    page.Call(name, {}, "m");
    host.Run();
    EXPECT_TRUE(std::exchange(asksTheUser, false)) << name;
  }
}

TEST_F(CallVerification, TheNameThatIsCheckedIsTheOneThatRuns) {
  Page page = OpenConfigured({"alpha"});
  EXPECT_EQ(page.Call(std::string("alpha\0x", 7), {}, "m").error(), "");
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkCheck>().back()->mApiName.Str(), "alpha");
}

// The reply may overtake the rest of the call that asked for it.
TEST_F(CallVerification, AnswersOnAnotherThreadAreNotLost) {
  platform::WebServer::Lock()->answersOnOwnThread = true;
  Page page = OpenConfigured({"alpha"});
  std::vector<Reply> replies;
  for (int i = 0; i < 200; ++i) replies.push_back(page.Call("alpha", {}, "m"));
  for (const Reply& reply : replies) {
    ASSERT_EQ(reply.count(), 1u);
    ASSERT_EQ(reply.error(), "");
  }
}

// The page's last word counts, whichever answer comes last.
TEST_F(CallVerification, OfTwoConfigurationsTheLaterOneHolds) {
  Page page = host.OpenApp("app-1");
  host.marketplace.Hold(kConfig);
  const Reply first = page.Call("config", tests::Parse(R"({"js_api_lists": ["onX"]})"));
  const Reply second = page.Call("config", tests::Parse(R"({"js_api_lists": ["onX", "onY"]})"));
  host.Run();
  const std::vector<platform::WebRequest> waiting = host.marketplace.Waiting(kConfig);
  ASSERT_EQ(waiting.size(), 2u);
  for (const size_t i : {1, 0}) waiting[i].Reply({.body = R"({"result": true})"});
  EXPECT_EQ(first.error() + second.error(), "");
  host.registry().TriggerJsEvent("", "onY", "{}", 0);
  EXPECT_EQ(page.Events("onY").size(), 1u);
}

TEST_F(CallVerification, ARefusedConfigurationLeavesNothing) {
  Page page = OpenConfigured({"onMessage"});
  host.marketplace.On(kConfig, tests::Parse(R"({"result":false,"message":" No."})"));
  const Reply refused = page.Call("config", tests::Parse(R"({"js_api_lists":["onMessage"]})"));
  EXPECT_EQ(refused.error(), "10003");
  host.registry().TriggerJsEvent("", "onMessage", "{}", 0);
  EXPECT_TRUE(page.Events("onMessage").empty());
}

}  // namespace
