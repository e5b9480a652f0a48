// The bundle as a client loads it.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <set>

#include "tests/support/Host.h"

namespace {

using tests::Host;
using tests::Page;

// Whatever else it exported could bind to a namesake in the client.
TEST(Bundle, ExportsItsTwoEntriesOnly) {
  std::set<std::string> exported;
  FILE* symbols = popen("nm -D --defined-only --format=posix " VEXA_BUNDLE, "r");
  ASSERT_NE(symbols, nullptr);
  char name[4096];
  while (std::fscanf(symbols, "%4095s%*[^\n]", name) == 1) exported.insert(name);
  ASSERT_EQ(pclose(symbols), 0);
  EXPECT_EQ(exported, (std::set<std::string>{"InitModule", "TermModule"}));
}

// Web views and the runtime's classes point into it for as long as the process runs.
TEST(Bundle, StaysMappedWhenItIsClosed) {
  void* bundle = dlopen(VEXA_BUNDLE, RTLD_NOW | RTLD_LOCAL);
  ASSERT_NE(bundle, nullptr);
  ASSERT_EQ(dlclose(bundle), 0);
  EXPECT_NE(dlopen(VEXA_BUNDLE, RTLD_NOW | RTLD_NOLOAD), nullptr);
}

TEST(Bundle, AnswersAPage) {
  Host host({.bundle = true});
  Page page = host.OpenPage();
  host.RegisterApi("host", "add", [&](const Text& requestId, const quol_apps::JsApiCallInfo& call) {
    const Json::Value numbers = tests::Parse(call.params.Str());
    host.Answer(requestId, 0, std::to_string(numbers["a"].asInt() + numbers["b"].asInt()));
  });
  EXPECT_EQ(page.Call("add", tests::Parse(R"({"a": 40, "b": 2})"), "host").result(), 42);
  EXPECT_EQ(page.Call("noSuchApi").error(), "10001");
}

TEST(Bundle, EndsWithTheClient) {
  for (const int process : {Kor::kMainClientProcess, Kor::kMeetingProcess, Kor::kEmbeddedProcess}) {
    SCOPED_TRACE(process);
    Host host({.process = process, .bundle = true});
    EXPECT_EQ(host.Send(host::kNotifyAfterInit), 0);
    host.OpenPage().Call("getRunningContext");
    EXPECT_EQ(host.AnnounceEnd(), 0);
  }
}

}  // namespace
