// Events for pages: who hears of them, and what the page is told.
#include "platform/PtApp.h"
#include "tests/support/BusyWorker.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/webservice/MarketplaceRequests.h"

using namespace quol_apps;
using tests::Page;

namespace {

// Opens pages on the fixture's host, has each name its events through "config", triggers events
// and counts what the pages were told. Most tests go through the registry, and the others call the
// core's own triggers. The usual order is open, configure, trigger, then read Events() or the
// recorded scripts, and the launcher's test triggers first to show what is kept until a page
// configures. Where an event also needs the marketplace's word, the stubbed marketplace holds back
// or changes its answer to request 3505.
class PageEvents : public tests::HostTest {
 protected:
  // A page that has configured the names. The web view's own record admits them.
  Page OpenListener(const Text& appId, VExaRunningEnv env, const std::vector<const char*>& names) {
    Page page = host.OpenPage({.appId = appId, .env = env});
    Json::Value data;
    for (const char* name : names) data["js_api_lists"].append(name);
    EXPECT_EQ(page.Call("config", data).error(), "");
    return page;
  }
};

TEST_F(PageEvents, ReachWhoListedThem) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  platform::MainClient::SetUserRecord(30, user);
  const struct {
    const char* appId;
    VExaRunningEnv env;
    const char* lists;
  } apps[] = {
      {"app-1", 0, "onX"}, {"app-1", 30, "onX"}, {"launcher", 0, "onX"}, {"launcher", 30, "onX"}, {"app-2", 0, "onY"}};
  std::vector<Page> pages;
  for (const auto& [appId, env, lists] : apps) {
    pages.push_back(host.OpenApp(appId, env));
    Json::Value data;
    data["js_api_lists"].append(lists);
    EXPECT_EQ(pages.back().Call("config", data).error(), "");
  }
  pages.push_back(OpenListener("own", 1, {"onX"}));  // what the client itself has configured hears of both sides

  IVexaJSRegister& events = host.registry();
  // The numbers in heard follow the order of pages: app-1 in 0 and 30, the launcher in 0 and 30,
  // app-2, then the client's own page. App-1 hears 0 and 30 alike, the launcher only its own
  // environment, and app-2 nothing, as it listed onY. An event from 36 reaches the own page alone.
  const struct {
    const char* way;
    std::function<void()> send;
    std::vector<size_t> heard;  // by each of the pages
  } cases[] = {
      {"main client", [&] { events.TriggerJsEvent("", "onX", "{}", 0); }, {1, 1, 1, 0, 0, 1}},
      {"contact centre", [&] { events.TriggerJsEvent("", "onX", "{}", 30); }, {1, 1, 0, 1, 0, 1}},
      {"meeting", [&] { events.TriggerJsEvent("", "onX", "{}", 36); }, {0, 0, 0, 0, 0, 1}},
      {"everybody", [&] { events.TriggerJsEventBroadcast("", "onX", "{}"); }, {1, 1, 1, 1, 0, 1}},
      {"a web view", [&] { events.TriggerJsEventByWebviewId(pages[1].id(), "onX", "{}", ""); }, {0, 1, 0, 0, 0, 0}},
      {"an app",
       [&] { tests::WithLock([] { VexaInterfaceImpl::GetInstance()->TriggerJsEventByAppId("app-1", "onX", "{}"); }); },
       {1, 1, 0, 0, 0, 0}},
  };
  std::vector<size_t> before(pages.size());
  for (const auto& [way, send, heard] : cases) {
    send();
    for (size_t i = 0; i < pages.size(); ++i) {
      const size_t now = pages[i].Events("onX").size();
      // Events() keeps growing over the cases, so the exchange stores the new count and hands back
      // the old one. Page 2 has heard 1 after the first case and still 1 after the second, which
      // gives 1 - 0 = 1 and then 1 - 1 = 0.
      EXPECT_EQ(now - std::exchange(before[i], now), heard[i]) << way << ", page " << i;
    }
  }
}

// The JSON reader lets comments pass. In a script a line separator ends one, and what follows would run in the page.
TEST_F(PageEvents, BringNoCommentIntoTheScript) {
  Page page = OpenListener("a", 0, {"onX"});
  // For the JSON reader the comment runs to the newline, so the data is just the text "hi". The
  // event has to be written anew from the parsed value, since passing on the raw text would bring
  // the separator and the call behind it into the script.
  host.registry().TriggerJsEvent("", "onX", "{\"text\": \"hi\" //\u2028, x: steal()\n}", 0);
  host.Run();
  const std::vector<Text> scripts = page.recorded().TakeScripts();
  ASSERT_EQ(scripts.size(), 1u);
  EXPECT_EQ(scripts[0].Str().find("steal"), std::string::npos) << scripts[0];
}

TEST_F(PageEvents, CarryTheirTime) {
  Page page = OpenListener("a", 0, {"onX"});
  const Json::Int64 now = Kor::Time::Now().ToMicroseconds() / 1000000;
  // Builds the expected event: the given object plus a timestamp in whole seconds. A time that the
  // sender has set stays, so 5 comes back as 5, and an array such as [1] has no place for one and
  // arrives unchanged.
  const auto with = [&](const char* json, Json::Int64 time) {
    Json::Value data = tests::Parse(json);
    data["timestamp"] = time;
    return data;
  };
  const std::pair<const char*, Json::Value> cases[] = {{"{}", with("{}", now)},
                                                       {R"({"a":1})", with(R"({"a":1})", now)},
                                                       {R"({"timestamp":5})", with("{}", 5)},
                                                       {"[1]", tests::Parse("[1]")},
                                                       {"", Json::Value()}};
  for (const auto& [data, expected] : cases) host.registry().TriggerJsEvent("", "onX", data, 0);
  // Text that cannot be parsed is dropped without an event. That is why six triggers must give
  // exactly five events, and the size is asserted before the loop uses one index for both lists.
  host.registry().TriggerJsEvent("", "onX", "no JSON", 0);
  const std::vector<Json::Value> heard = page.Events("onX");
  ASSERT_EQ(heard.size(), std::size(cases));
  for (size_t i = 0; i < heard.size(); ++i) EXPECT_EQ(heard[i], cases[i].second) << cases[i].first;
}

// The event of an API is allowed under a name of its own.
TEST_F(PageEvents, OfAnApiGoToWhoListedItsEvent) {
  // The permission is looked up as "onShareApp", but the page still receives the event as
  // "shareApp". Listing the plain API name, as the second page does, is not enough.
  Page allowed = OpenListener("a", 0, {"onShareApp"});
  Page refused = OpenListener("b", 0, {"shareApp"});
  for (const Page& page : {allowed, refused})
    VexaInterfaceImpl::GetInstance()->TriggerJsEventToAnApp(
        {page.id() == allowed.id() ? "a" : "b", "https://app.example.com/", 0, page.id()}, "shareApp", "{}");
  EXPECT_EQ(allowed.Events("shareApp").size(), 1u);
  EXPECT_TRUE(refused.Events("shareApp").empty());
}

TEST_F(PageEvents, WaitForTheMarketplacesWord) {
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists":["onX"]})")).error(), "");
  // While the answer is held, the event neither reaches the page nor is lost: it arrives on LetGo.
  // The second event gets a refusal, so the count stays at 1.
  host.marketplace.Hold(3505);
  host.registry().TriggerJsEvent("", "onX", R"({"n":1})", 0);
  EXPECT_TRUE(page.Events("onX").empty());
  host.marketplace.LetGo(3505);
  EXPECT_EQ(page.Events("onX").size(), 1u);
  host.marketplace.On(3505, tests::Parse(R"({"result":false})"));
  host.registry().TriggerJsEvent("", "onX", R"({"n":2})", 0);
  EXPECT_EQ(page.Events("onX").size(), 1u);
}

// A page that has a list with Ada in it must have heard before that she came, however long the list is.
TEST_F(PageEvents, LeaveBeforeTheAnswersToLaterCalls) {
  Page page = OpenListener("a", 0, {"onX"});
  for (const bool isCalledFirst : {false, true}) {
    for (const size_t size : {10, 100'000}) {
      host.RegisterApi("m", "list", [&](const Text& id, const JsApiCallInfo&) {
        host.Answer(id, 0, Text('"' + std::string(size, 'x') + '"'));
      });
      // Takes away the scripts of the config and of earlier rounds, so that exactly two are left
      // to compare: the event and the answer.
      page.recorded().TakeScripts();
      {
        // The call and the event are both made while busy lives, and the block ends before
        // host.Run() carries on with them. The event must come out first in either order of
        // making, and with an answer of 12 characters as well as one of 100,002.
        const tests::BusyWorker busy(host);
        if (isCalledFirst) page.Call("list", {}, "m");
        host.registry().TriggerJsEvent("", "onX", "{}", 0);
        if (!isCalledFirst) page.Call("list", {}, "m");
      }
      host.Run();
      const std::vector<Text> scripts = page.recorded().TakeScripts();
      ASSERT_EQ(scripts.size(), 2u);
      EXPECT_NE(scripts[0].Str().find("onX"), std::string::npos) << isCalledFirst << size;
    }
  }
}

// The client's own page may show an app in a frame. The marketplace judges by the app's address.
TEST_F(PageEvents, ReachAnAppInAFrame) {
  host.marketplace.On(3505, [](const MarketplaceRequest& request) {
    const Text& url = static_cast<const KX_webservice::MarketplaceVexaJsSdkCheck&>(request).mCurrentUrl;
    return platform::WebReply{.body = url == "https://app-1.example.com/card" ? R"({"result": true})" : "{}"};
  });
  Page page(platform::WebView::Create({.url = "https://client.example/chat"}));
  host.Run();
  const auto heard = [&] {
    host.registry().TriggerJsEvent("", "onX", "{}", 0);
    host.Run();
    size_t events = 0;
    for (const auto& message : page.recorded().Received())
      events += message.payload["ret2JsMessage"].asString().find("onX") != std::string::npos;
    return events;
  };
  Text requestId;
  // The client makes the config call for the frame and gives the app's address with it, because
  // the web view itself is at client.example. The stubbed marketplace says yes to the card's
  // address alone, so an event judged by the web view's address would not get through.
  EXPECT_TRUE(host.apps().JsSdkCall({"app-1",
                                     "https://app-1.example.com/card",
                                     R"({"jsCallId": "1", "apiName": "config", "data": {"js_api_lists": ["onX"]}})",
                                     {},
                                     page.id(),
                                     0},
                                    requestId));
  host.Run();
  EXPECT_EQ(heard(), 1u);
  page.view().OnNavigate("https://evil.example/");
  host.Run();
  EXPECT_EQ(heard(), 1u);
}

// A chatty participant's messages are events for one app. They take no call's place, and have a limit of their own.
TEST_F(PageEvents, ThatWaitInThousandsStopNoCalls) {
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists":["onX"]})")).error(), "");
  host.marketplace.Hold(3505);
  // This is one more than the limit: of 1001 waiting events 1000 arrive. The echo call made after
  // them must still be accepted and answered, which shows that events do not use up the room for
  // calls.
  for (int i = 0; i < 1001; ++i) host.registry().TriggerJsEvent("", "onX", "{}", 0);
  host.Run();
  host.RegisterApi("m", "echo", [&](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0); });
  const tests::Reply reply = page.Call("echo", {}, "m");
  EXPECT_FALSE(reply.arrived()) << "it waits for its own check";
  host.marketplace.LetGo(3505);
  EXPECT_EQ(reply.error(), "");
  EXPECT_EQ(page.Events("onX").size(), 1000u);
}

TEST_F(PageEvents, ForTheLauncherWaitUntilItIsThere) {
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  // No launcher page exists yet, so the core keeps the event. The second one of the same name
  // replaces the first, and the page's config releases only n = 2. Once the page has configured, n
  // = 3 arrives without waiting.
  core->PumpMsg_OnTriggerJsEventToLauncherApp("", "onUserAction", R"({"n":1})", 0);
  core->PumpMsg_OnTriggerJsEventToLauncherApp("", "onUserAction", R"({"n":2})", 0);
  Page page = host.OpenApp("launcher");
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& instances) {
    instances.push_back({"launcher", "", 0, page.id()});
  });
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists":["onUserAction"]})")).error(), "");
  ASSERT_EQ(page.Events("onUserAction").size(), 1u);  // the newest of a name
  EXPECT_EQ(page.Events("onUserAction")[0]["n"], 2);
  core->PumpMsg_OnTriggerJsEventToLauncherApp("", "onUserAction", R"({"n":3})", 0);
  EXPECT_EQ(page.Events("onUserAction").size(), 2u);
}

}  // namespace
