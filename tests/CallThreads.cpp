// Pages that call from many threads while the client signs off and ends.
#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

#include "tests/support/Host.h"

namespace {

using tests::Host;
using tests::HostOptions;
using tests::Page;
using tests::Reply;

constexpr int kThreads = 10;
constexpr int kCalls = 40;  // by each thread before the sign-off, during it, and after it

// Runs `work` on ten threads at once, and `meanwhile` on this one.
template <class Work, class Meanwhile>
void AtOnce(const Work& work, const Meanwhile& meanwhile) {
  std::atomic<int> ready = 0;
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < kThreads; ++thread) {
    threads.emplace_back([&, thread] {
      ++ready;
      while (ready < kThreads) std::this_thread::yield();
      work(thread);
    });
  }
  while (ready < kThreads) std::this_thread::yield();
  meanwhile();
}

class CallThreads : public testing::TestWithParam<int> {};

// A sign-off forgets the calls that wait. It may answer none twice, and lose none that came after it.
TEST_P(CallThreads, AnswerOnceAcrossASignOff) {
  Host host({.process = GetParam()});
  std::vector<Page> pages;
  for (int i = 0; i < kThreads; ++i) pages.push_back(host.OpenPage({.appId = "app-" + std::to_string(i)}));
  host.RegisterApi("m", "echo", [&](const Text& requestId, const quol_apps::JsApiCallInfo& call) {
    host.Answer(requestId, 0, call.params);
  });

  std::vector<std::vector<Reply>> replies(kThreads);
  const auto call = [&](int thread) {
    for (int i = 0; i < kCalls; ++i) replies[thread].push_back(pages[thread].Call("echo", Json::objectValue, "m"));
  };
  {
    platform::MainThread mainThread;
    AtOnce(call, [&] { host.module().SignOff(); });
    AtOnce(call, [] {});
  }
  for (const auto& ofThread : replies) {
    for (size_t i = 0; i < ofThread.size(); ++i) {
      EXPECT_LE(ofThread[i].count(), 1u);
      EXPECT_TRUE(i < kCalls || ofThread[i].arrived()) << "a call after the sign-off";
    }
  }
}

TEST_P(CallThreads, SurviveTheEnd) {
  Host host({.process = GetParam()});
  std::vector<Page> pages;
  for (int i = 0; i < kThreads; ++i) pages.push_back(host.OpenPage());
  platform::MainThread mainThread;
  AtOnce(
      [&](int thread) {
        for (int i = 0; i < kCalls; ++i) pages[thread].Call("getRunningContext");
      },
      [&] { EXPECT_EQ(host.AnnounceEnd(), 0); });
}

// Runs scripts the way many clients do: on the main thread, while the caller waits for it.
class WaitingPage : public platform::RecordingPage {
 public:
  using RecordingPage::RecordingPage;
  void Run(const Text& script) override {
    if (platform::IsMainThread()) return RecordingPage::Run(script);
    std::promise<void> ran;
    platform::Post([&] {
      RecordingPage::Run(script);
      ran.set_value();
    });
    ran.get_future().wait();
  }
};

TEST_P(CallThreads, DoNotHangWhenTheClientWaitsForItsMainThread) {
  Host host({.process = GetParam()});
  platform::SetWebViewSettings({.makePage = [](platform::PageHost& page, const TolvaWebViewCreateParam&) {
    return std::make_unique<WaitingPage>(page);
  }});
  Page page = host.OpenPage();
  std::vector<Reply> replies;
  {
    platform::MainThread mainThread;
    for (int i = 0; i < kCalls; ++i) {
      std::promise<Reply> called;
      platform::Post([&] { called.set_value(page.Call("noSuchApi")); });
      replies.push_back(called.get_future().get());
    }
    platform::WaitUntilIdle();
  }
  for (const Reply& reply : replies) EXPECT_EQ(reply.count(), 1u);
}

INSTANTIATE_TEST_SUITE_P(Processes, CallThreads, testing::Values(Kor::kMainClientProcess, Kor::kEmbeddedProcess));

}  // namespace
