// A page's message and what becomes of it.
#include <gtest/gtest.h>

#include "tests/support/BusyWorker.h"

using namespace quol_apps;
using tests::Host;
using tests::Page;
using tests::Reply;

namespace {

class PageCalls : public testing::Test {
 protected:
  Host host;
};

// Builds a message of exactly size bytes by filling up the text in its data. For getAppContext the
// frame takes 80 bytes, so 524288 leaves 524208 times x. A size below the frame would wrap around
// in the unsigned subtraction. The call id is big in all of these messages, so their answers are
// counted together.
Text Message(const std::string& api, size_t size) {
  const std::string begin = R"({"jsCallId":"big","apiName":")" + api + R"(","moduleName":"m","data":{"text":")";
  const std::string end = R"("}})";
  return Text(begin + std::string(size - begin.size() - end.size(), 'x') + end);
}

// Whatever a page posts, its next call works.
TEST_F(PageCalls, BadMessagesAreDropped) {
  host.RegisterApi("m", "echo", [&](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0); });
  Page page = host.OpenPage();
  const std::string deep(100000, '[');
  // They are broken in different ways: no JSON, no object, a call id that is missing, empty or an
  // object, an API name in an array, nesting 100000 deep, and bytes that are no UTF-8. The last
  // one needs its length given, since it begins with a zero byte.
  const std::string messages[] = {
      "",
      "{",
      "no JSON",
      "[1]",
      "42",
      R"({"apiName":"echo","moduleName":"m"})",
      R"({"jsCallId":"","apiName":"echo","moduleName":"m"})",
      R"({"jsCallId":{"a":1},"apiName":"echo","moduleName":"m"})",
      R"({"jsCallId":"a","apiName":["echo"],"moduleName":"m"})",
      deep,
      R"({"jsCallId":"a","apiName":"echo","moduleName":"m","data":)" + deep,
      std::string("\0\xff\xfe", 3),
  };
  for (const std::string& message : messages) {
    page.Post(Text(message));
    EXPECT_EQ(page.Call("echo", {}, "m").error(), "") << message.substr(0, 60);
  }
}

TEST_F(PageCalls, SizeLimits) {
  const size_t ordinary = 512 * 1024, large = 20 * 1024 * 1024;
  // Both sides of each limit: 524288 bytes pass for getAppContext and 524289 do not, while
  // setVirtualBackground takes those and goes on to 20971520. The last column is how often the
  // handler must run.
  const struct {
    const char* api;
    size_t size;
    int calls;
  } cases[] = {{"getAppContext", ordinary, 1},
               {"getAppContext", ordinary + 1, 0},
               {"setVirtualBackground", ordinary + 1, 1},
               {"setVirtualBackground", large, 1},
               {"setVirtualBackground", large + 1, 0}};
  Page page = host.OpenPage();
  int calls = 0;
  for (const char* api : {"getAppContext", "setVirtualBackground"})
    host.RegisterApi("m", api, [&](const Text&, const JsApiCallInfo&) { ++calls; });
  for (const auto& [api, size, expected] : cases) {
    calls = 0;
    page.Post(Message(api, size));
    host.Run();
    EXPECT_EQ(calls, expected) << api << " " << size;
  }
}

TEST_F(PageCalls, TheThousandAndFirstWaitingCallIsRefused) {
  Page page = host.OpenPage();
  Text first;
  host.RegisterApi("m", "hold", [&](const Text& id, const JsApiCallInfo&) {
    if (first.IsEmpty()) first = id;
  });
  for (int i = 0; i < 1000; ++i) page.Call("hold", {}, "m");
  // A thousand calls wait unanswered, so this one is over the limit. The limit counts per app: the
  // page of app-2 is still served.
  EXPECT_EQ(page.Call("hold", {}, "m").error(), "10016");
  EXPECT_EQ(host.OpenPage({.appId = "app-2"}).Call("getRunningContext").error(), "") << "another app's call";
  host.Answer(first, 0);
  host.Run();
  // No answer means that the call was taken and now waits, in the place that the first one left.
  EXPECT_FALSE(page.Call("hold", {}, "m").arrived());
}

// Five of the largest pictures may wait.
TEST_F(PageCalls, WaitingPicturesTakeLimitedRoom) {
  Page page = host.OpenPage();
  host.RegisterSilentApi("m", "setVirtualBackground");
  // Five messages of 19 MiB make 95 MiB and are kept; the sixth would bring the sum to 114 MiB. As
  // the six share one call id, a single answer, 10016, shows that one was refused and five still
  // wait.
  for (int i = 0; i < 6; ++i) page.Post(Message("setVirtualBackground", 19 * 1024 * 1024));
  EXPECT_EQ(page.Answer("big").count(), 1u);
  EXPECT_EQ(page.Answer("big").error(), "10016");
}

// A thousand calls may wait, and their long answers would pile up.
TEST_F(PageCalls, ALongAnswerLeavesBeforeTheNextCallRuns) {
  Page page = host.OpenPage();
  platform::RecordingPage& recorded = page.recorded();
  std::vector<size_t> told;  // how many answers had come since the call before
  host.RegisterApi("m", "read", [&](const Text& id, const JsApiCallInfo&) {
    told.push_back(recorded.TakeScripts().size());
    host.Answer(id, 0, Text('"' + std::string(100'000, 'x') + '"'));
  });
  {
    // The calls have to pile up first, so they are made while the worker is busy. If their answers
    // piled up as well, told would be 0, 0, 0.
    const tests::BusyWorker busy(host);
    for (int i = 0; i < 3; ++i) page.Call("read", {}, "m");
  }
  host.Run();
  EXPECT_EQ(told, (std::vector<size_t>{0, 1, 1}));
}

// Who answers a call may give more than the module reads.
TEST_F(PageCalls, AnAnswerOfTooManyValuesIsAFailure) {
  // One 0 and a million more make 1000001 values. The handler reports success with valid JSON, and
  // the page still gets an error.
  std::string values = "[0";
  for (int i = 0; i < 1'000'000; ++i) values += ",0";
  host.RegisterApi("m", "list", [&](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0, Text(values + "]")); });
  EXPECT_EQ(host.OpenPage().Call("list", {}, "m").error(), "10001");
}

// A long message is read elsewhere, and what the page sends next does not overtake it.
TEST_F(PageCalls, KeepTheirOrderWhateverTheirSize) {
  Page page = host.OpenPage();
  std::string order;
  for (const char* api : {"drawImage", "clearImage"})
    host.RegisterApi("m", api, [&, api](const Text&, const JsApiCallInfo&) { order += api[0]; });
  platform::MainThread mainThread;
  for (int i = 0; i < 3; ++i) {
    page.Post(Message("drawImage", 2 * 1024 * 1024));
    page.Call("clearImage", {}, "m");
  }
  host.Run();
  // The long d of a round is posted before its short c; had the short ones overtaken, the c's
  // would stand first.
  EXPECT_EQ(order, "dcdcdc");
}

TEST_F(PageCalls, TheHandlerLearnsWhoCalls) {
  JsApiCallInfo seen;
  host.RegisterApi("m", "look", [&](const Text&, const JsApiCallInfo& call) { seen = call; });
  Page page = host.OpenPage({.appId = "app-9", .env = 30, .url = "https://a.example.com/p"});
  Json::Value data;
  data["n"] = 7;
  const Reply reply = page.Call("look", data, "m");
  host.Run();
  EXPECT_EQ(seen.appId, "app-9");
  EXPECT_EQ(seen.curUrl, "https://a.example.com/p");
  EXPECT_EQ(seen.webviewId, page.id());
  EXPECT_EQ(seen.runningEnv, 30u);
  EXPECT_EQ(seen.jsCallId.Str(), reply.id());
  EXPECT_EQ(tests::Parse(seen.params.Str()), data);

  // An array is no object of arguments, so the handler gets empty params. The check also proves
  // that it ran again: otherwise seen would still hold the {"n": 7} of the first call.
  page.Call("look", Json::Value(Json::arrayValue), "m");
  host.Run();
  EXPECT_TRUE(seen.params.IsEmpty());
}

TEST_F(PageCalls, WhereACallMayCome) {
  // The star in apis stands for everything. The first two cases fail for their environment though
  // all is allowed, the third because its list lacks the API, the last because no such API exists.
  const struct {
    const char* api;
    VExaRunningEnv env;
    std::set<Text> apis;
    const char* error;
  } cases[] = {{"getMeetingParticipants", 0, {"*"}, "10007"},
               {"getMeetingParticipants", 45, {"*"}, "10007"},
               {"getMeetingParticipants", 40, {"getAppContext"}, "10297"},
               {"noSuchApi", 0, {"*"}, "10001"}};
  for (const auto& [api, env, apis, error] : cases)
    EXPECT_EQ(host.OpenPage({.env = env, .apis = apis}).Call(api).error(), error) << api << " " << env;
}

TEST_F(PageCalls, RepliesByOutcome) {
  // One answer of the handler and what the page must get from it. With code 0 an empty result
  // turns into "Success", while abc is no JSON and turns into 10001. A detail is appended to the
  // message of its code. 40010 is a warning, so it comes as a result without an error; -5 leaves
  // the message empty.
  struct Outcome {
    int32_t code;
    const char* result;
    const char* detail;
    const char* error;
    const char* message;
    const char* reply;  // JSON; null for no reply at all
  } cases[] = {
      {0, "", "", "", "", R"("Success")"},
      {0, "[1,2]", "", "", "", "[1,2]"},
      {0, "null", "", "", "", "null"},
      {0, "abc", "", "10001", "The Quol client encountered an error while processing the request! [api:say]", "null"},
      {10033, "", " Soon.", "10033", "The API request has exceeded the client rate limit, please wait a moment. Soon.",
       "null"},
      {10001, "", "", "10001", "The Quol client encountered an error while processing the request! [api:say]", "null"},
      {10230, "", "", "10230", "Too many users spotlighted (maximum: 9).", "null"},
      {40010, "", "", "", "", R"({"warning":{"code":"40010","message":"App is already undocked"}})"},
      {-5, "", "", "-5", "", "null"},
  };
  Page page = host.OpenPage();
  Outcome now;
  host.RegisterApi("m", "say", [&](const Text& id, const JsApiCallInfo&) {
    host.Answer(id, now.code, now.result, now.detail);
    host.Answer(id, 0);  // comes too late
  });
  for (const Outcome& outcome : cases) {
    now = outcome;
    const Reply reply = page.Call("say", {}, "m");
    ASSERT_EQ(reply.count(), outcome.reply ? 1u : 0u) << outcome.result;
    if (!outcome.reply) continue;
    EXPECT_EQ(reply.error(), outcome.error);
    EXPECT_EQ(reply.message(), outcome.message);
    EXPECT_EQ(reply.result(), tests::Parse(outcome.reply));
  }
}

// Pages choose the ids of their calls, so two of them may choose the same.
TEST_F(PageCalls, EachPageHearsItsOwnAnswer) {
  Page first = host.OpenPage({.appId = "app-1"}), second = host.OpenPage({.appId = "app-2"});
  std::vector<Text> waiting;
  host.RegisterApi("m", "later", [&](const Text& requestId, const JsApiCallInfo&) { waiting.push_back(requestId); });
  const Text message = R"({"jsCallId":"same","apiName":"later","moduleName":"m"})";
  first.Post(message);
  second.Post(message);
  host.Run();
  ASSERT_EQ(waiting.size(), 2u);
  // Answered in reverse order: if answers were matched by the pages' own id, or by turn, the first
  // page could get 2.
  host.Answer(waiting[1], 0, "2");
  host.Answer(waiting[0], 0, "1");
  EXPECT_EQ(first.Answer("same").result(), 1);
  EXPECT_EQ(second.Answer("same").result(), 2);
}

}  // namespace
