// Many threads in the module at once, while the user signs off and while the client ends.
#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/NamedTask.h"

using namespace quol_apps;
using namespace std::chrono_literals;

namespace {

constexpr int kThreads = 10;

Text Message(const std::string& id, const char* api) {
  return Text(R"({"jsCallId":")" + id + R"(","apiName":")" + api + R"(","moduleName":"m","data":{}})");
}

// Ten threads, each of which posts calls of a page until it is told to stop.
class Callers {
 public:
  Callers(IVexaCommon& apps, const Text& webviewId, const char* api) {
    for (int i = 0; i < kThreads; ++i) {
      mThreads.emplace_back([&apps, webviewId, api, i, this] {
        for (int n = 0; !mStop; ++n)
          apps.HandleNonAppWebMessage(webviewId, Message(std::to_string(i) + "-" + std::to_string(n), api), 0);
      });
    }
  }
  ~Callers() { Stop(); }
  void Stop() {
    mStop = true;
    mThreads.clear();
  }

 private:
  std::atomic<bool> mStop = false;
  std::vector<std::jthread> mThreads;
};

TEST(CoreThreads, EveryCallAfterASignOffIsAnsweredOnce) {
  tests::Host host;
  host.RegisterApi("m", "echo", [&](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0); });
  tests::Page page = host.OpenPage();
  {
    Callers callers(host.apps(), page.id(), "echo");
    for (int i = 0; i < 50; ++i) {
      host.core().SignOff();
      platform::RunOne(std::chrono::milliseconds(1));
    }
  }
  host.core().SignOff();
  std::vector<std::jthread> threads;
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&, i] {
      for (int n = 0; n < 50; ++n)
        host.apps().HandleNonAppWebMessage(page.id(), Message("last-" + std::to_string(i * 50 + n), "echo"), 0);
    });
  }
  threads.clear();
  tests::Inbox inbox(&page.view());
  inbox.Collect();
  for (const auto& [id, replies] : inbox.replies) EXPECT_EQ(replies.size(), 1u) << id;
  for (int n = 0; n < kThreads * 50; ++n) ASSERT_EQ(inbox.replies["last-" + std::to_string(n)].size(), 1u) << n;
}

TEST(CoreThreads, TheClientMayEndAtAnyTime) {
  tests::Host host({.process = Kor::kEmbeddedProcess});
  host.RegisterApi("m", "hop", [&host](const Text& id, const JsApiCallInfo&) {  // waits for the main thread
    auto done = std::make_shared<std::promise<void>>();
    platform::Post([done] { done->set_value(); });
    done->get_future().wait_for(std::chrono::milliseconds(200));
    host.Answer(id, 0);
  });
  tests::Page page = host.OpenPage();
  Callers callers(host.apps(), page.id(), "hop");
  for (int i = 0; i < 20; ++i) platform::RunOne(std::chrono::milliseconds(1));
  EXPECT_EQ(host.AnnounceEnd(), 0);
  EXPECT_FALSE(host.apps().HandleNonAppWebMessage(page.id(), Message("late", "hop"), 0));
  callers.Stop();
  EXPECT_FALSE(page.Call("hop", {}, "m").arrived());
}

// The call waits for the very thread that ends the client. More than one thing has to end, and none may go under the call.
TEST(CoreThreads, TheClientEndsThoughACallWaitsForIt) {
  std::promise<void> begun, ended;
  tests::Host host({.process = Kor::kEmbeddedProcess});
  host.RegisterApi("m", "wait", [&](const Text&, const JsApiCallInfo&) {
    begun.set_value();
    ended.get_future().wait();
  });
  tests::Page page = host.OpenPage();
  host.apps().HandleNonAppWebMessage(page.id(), Message("1", "wait"), 0);
  begun.get_future().wait();
  const auto start = std::chrono::steady_clock::now();
  host.module().ReleasePtService();  // by itself it waits for nobody
  EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
  EXPECT_EQ(host.AnnounceEnd(), 0);
  EXPECT_LT(std::chrono::steady_clock::now() - start, 4s) << "all that ends shares one patience";
  ended.set_value();
}

TEST(CoreThreads, AStoppedTaskDoesNotRunLate) {
  tests::Host host;
  host.Run();
  bool ran = false;
  const std::shared_ptr<QuolTask> task = PostNamedTask("Late", 1, kOnce, 0, [&] { ran = true; });
  std::jthread mainThread;
  {
    ModuleLock::Hold hold;
    mainThread = std::jthread([] { platform::Advance(Kor::TimeDelta::FromMilliseconds(1)); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // the task has begun, and waits at the door
    task->Stop(0);
  }
  mainThread.join();
  EXPECT_FALSE(ran);
}

// The worker loop takes the lock again at once, and the user interface has to wake up first.
TEST(CoreThreads, WhoWaitsForTheModuleIsNext) {
  int first = 0;
  for (int i = 0; i < 20; ++i) {
    std::atomic<bool> hasCome = false, isInside = false;
    std::jthread waiting;
    {
      const ModuleLock::Hold hold;
      waiting = std::jthread([&] {
        hasCome = true;
        hasCome.notify_all();
        const ModuleLock::Hold hold;
        isInside = true;
      });
      hasCome.wait(false);
      std::this_thread::sleep_for(10ms);  // it now waits at the door
    }
    const ModuleLock::Hold hold;
    first += isInside;
  }
  EXPECT_GT(first, 10);
}

}  // namespace
