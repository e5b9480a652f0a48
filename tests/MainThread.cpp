#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <future>

#include "platform/Control.h"
#include "platform/Log.h"
#include "platform/Looper.h"
#include "platform/Tasks.h"

namespace {

using Kor::TimeDelta;

struct MainThread : testing::Test {
  std::shared_ptr<QuolTask> Post(uint64_t delay, int64_t repeat, uint64_t interval, std::function<void()> body) {
    auto task = CreateQuolTask(TaskAttr("test", delay, repeat, interval), std::move(body));
    GetQXTManager()->PostTask("main.thread.runner", task);
    return task;
  }
  int64_t Elapsed() const { return (Kor::Time::Now() - start).InMilliseconds(); }

  const Kor::Time start = (platform::Reset(), Kor::Time::Now());
  std::vector<std::string> log;
  void Note(const char* what) { log.push_back(what + std::to_string(Elapsed())); }
};

// Time-outs are told apart by the task that runs, so its identity and its moment have to be right.
TEST_F(MainThread, RunsEachTaskAtItsTime) {
  std::shared_ptr<QuolTask> current;
  auto once = Post(30, 0, 0, [&] { Note("once"), current = GetCurrentRunningTask(); });
  auto repeating = Post(10, -1, 15, [&] { Note("again"); });
  Post(20, 0, 0, [&] { Note("stop"), once->IsRunning() ? repeating->Stop() : void(); });
  platform::Post([&] { Note("posted"); });
  EXPECT_TRUE(log.empty()) << "nothing runs inside the call that posted it";
  platform::Advance(TimeDelta::FromMilliseconds(1000));
  EXPECT_EQ(log, (std::vector<std::string>{"posted0", "again10", "stop20", "once30"}));
  EXPECT_EQ(current, once);
  EXPECT_FALSE(once->IsRunning());
  EXPECT_EQ(GetCurrentRunningTask(), nullptr);
  EXPECT_EQ(Elapsed(), 1000);
}

// The module's objects go right after this call.
TEST_F(MainThread, StopsAGroupOnlyWhenItsRunningTaskHasEnded) {
  platform::MainThread mainThread;
  std::promise<void> started;
  std::atomic<bool> ended = false;
  auto task = Post(0, -1, 1, [&] {
    started.set_value();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    ended = true;
  });
  started.get_future().wait();
  GetQXTManager()->StopModuleTasks(TaskAttr::kModuleGroup);
  EXPECT_TRUE(ended);
  EXPECT_FALSE(task->IsRunning());
}

TEST_F(MainThread, LoopsLoseNoWakeUpThreads) {
  struct Counter {
    std::atomic<int> wanted = 0;
    std::atomic<int> seen = 0;
  } counter;
  ml_loop_t* loop = ml_loop_create(4);
  ml_async_t* async = ml_async_create(loop, [](ml_async_t* handle) {
    auto* counter = static_cast<Counter*>(ml_async_get_data(handle));
    counter->seen = counter->wanted.load();
  });
  ml_async_set_data(async, &counter);
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&] {
        for (int k = 0; k < 2000; ++k) ++counter.wanted, ml_async_post(async);
      });
  }
  EXPECT_TRUE(platform::WaitUntilIdle());
  EXPECT_EQ(counter.seen, 8000);
  ml_async_post(async);
  ml_async_free(async);
  ml_loop_release(loop);
}

TEST_F(MainThread, RunsALoopThatHasNoThreadUntilItIsReleased) {
  platform::RunLoopsOnMainThread(true);
  std::vector<bool> calls;  // whether each was on the main thread
  ml_loop_t* loop = ml_loop_create(4);
  ml_async_t* wakeUp = ml_async_create(loop, [](ml_async_t* self) {
    auto& calls = *static_cast<std::vector<bool>*>(ml_async_get_data(self));
    calls.push_back(platform::IsMainThread());
    if (calls.size() > 1) return;
    ml_async_post(self);
    while (platform::RunOne()) {
    }
    EXPECT_EQ(calls.size(), 1u) << "calls never overlap";
  });
  ml_async_set_data(wakeUp, &calls);
  ml_async_post(wakeUp);
  EXPECT_TRUE(calls.empty());
  EXPECT_TRUE(platform::WaitUntilIdle());
  ml_async_post(wakeUp);
  ml_async_free(wakeUp);
  ml_loop_release(loop);
  EXPECT_TRUE(platform::WaitUntilIdle());
  EXPECT_EQ(calls, (std::vector{true, true}));
}

// VEXA_LOG is read with the first line that a process writes.
std::string ShownWith(const char* wish, const std::function<void()>& act) {
  setenv("VEXA_LOG", wish, true);
  testing::internal::CaptureStderr();
  act();
  return testing::internal::GetCapturedStderr();
}

TEST(ShownLog, TellsOfAMainThreadThatNobodyRuns) {
  const std::string shown = ShownWith("1", [] {
    platform::Post([] {});
    for (int i = 0; i < 6000 && platform::Logs::Lines().empty(); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
  });
  EXPECT_THAT(shown, testing::MatchesRegex("[0-9:]{8}\\.[0-9]{3} client [0-9]+ \\[4\\] [^\n]*nobody has run it[^\n]*\n"));
}

TEST(ShownLog, IsOffAtZero) {
  EXPECT_EQ(ShownWith("0", [] { logging::LogMessage("file", 1, 4).stream() << "line"; }), "");
}

}  // namespace
