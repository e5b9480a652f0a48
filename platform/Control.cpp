/*
 * Keeps one process-wide queue of work for a main thread and hands it out a piece at a time to a
 * thread that asks and is allowed to run it. Immediate work stands in a ready line; timed work
 * stays sorted by due time until TakeDue moves it there. One mutex guards the queue, and one
 * condition variable tells waiting threads of changes. Work and the hook run with that mutex
 * released, so they may post or run more work. Answer modes, clock stepping and resetting are
 * built on top.
 */
#include "platform/Control.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <future>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/Log.h"
#include "platform/LogOutput.h"

namespace {

using Work = std::function<void()>;
using SteadyClock = std::chrono::steady_clock;

// How many pieces of work this thread is inside. Work may run further work, so a flag would be
// cleared too early by the inner piece.
thread_local int t_working = 0;

// The main thread's work. Timed work joins the line when its time has come.
class MainQueue {
 public:
  // Never destroyed: threads may outlive the static objects.
  static MainQueue& Get() {
    static MainQueue* queue = new MainQueue;
    return *queue;
  }

  void Post(Work work) {
    std::function<void(Kor::Time)> hook;
    {
      std::lock_guard guard(mMutex);
      // Timed work that is due already goes first, so the new piece can't overtake it.
      TakeDue();
      mReady.push_back(std::move(work));
      hook = mHook;
    }
    mChanged.notify_all();
    // Called on a copy and without the lock, so that the hook may post or run work itself.
    if (hook) hook(Kor::Time::MM_Now());
  }

  void PostAt(Kor::Time due, Work work) {
    std::function<void(Kor::Time)> hook;
    {
      std::lock_guard guard(mMutex);
      mTimed.emplace(due, std::move(work));
      hook = mHook;
    }
    mChanged.notify_all();
    if (hook) hook(due);
  }

  bool RunOne(std::chrono::milliseconds wait) {
    const auto deadline = SteadyClock::now() + wait;
    std::unique_lock lock(mMutex);
    ++mTurns;
    for (;;) {
      TakeDue();
      if (!mReady.empty() && MayRun()) {
        RunFront(lock);
        return true;
      }
      // Ready work wins over a wake-up, and a wake-up sent while nobody waits ends the next wait.
      // With a wait of zero the queue is looked at once, without sleeping.
      if (std::exchange(mWoken, false) || SteadyClock::now() >= deadline) return false;
      WaitForChange(lock, deadline);
    }
  }

  void Wake() {
    std::lock_guard guard(mMutex);
    mWoken = true;
    mChanged.notify_all();
  }

  bool WaitUntilIdle(std::chrono::milliseconds atMost) {
    const auto deadline = SteadyClock::now() + atMost;
    std::unique_lock lock(mMutex);
    ++mTurns;
    for (;;) {
      TakeDue();
      if (!mReady.empty() && MayRun()) {
        RunFront(lock);
      } else if (mReady.empty() && mBusy == 0 && (mRunner == std::thread::id() || t_working > 0)) {
        // Work that calls this is itself the runner, so it must not wait for the runner to finish.
        // Timed work that isn't due yet doesn't count.
        return true;
      } else if (SteadyClock::now() >= deadline) {
        return false;
      } else {
        WaitForChange(lock, deadline);
      }
    }
  }

  // The time of the next piece of work, no later than `end`.
  Kor::Time NextDue(Kor::Time end) {
    std::lock_guard guard(mMutex);
    return mTimed.empty() ? end : std::min(end, mTimed.begin()->first);
  }

  void SetHook(std::function<void(Kor::Time)> hook) {
    std::lock_guard guard(mMutex);
    mHook = std::move(hook);
  }

  void SetOwner(std::thread::id owner) {
    std::lock_guard guard(mMutex);
    mOwner = owner;
    mChanged.notify_all();
  }

  void AddBusy(int change) {
    std::lock_guard guard(mMutex);
    mBusy += change;
    if (mBusy == 0) mChanged.notify_all();
  }

  void Clear() {
    std::deque<Work> ready;
    std::multimap<Kor::Time, Work> timed;
    // Declared after the two locals, so it is released before they are destroyed. Dropped work may
    // hold a Busy, whose destructor locks this same mutex.
    std::lock_guard guard(mMutex);
    ready.swap(mReady);
    timed.swap(mTimed);
    mWoken = false;
  }

 private:
  MainQueue() {
    if (platform::IsLogShown()) std::thread([this] { Watch(); }).detach();
  }

  // A client that forgets its main thread gets no answer to anything, and nothing else would tell it why.
  void Watch() {
    uint64_t before = 0;
    bool hasWaited = false;  // a main loop of the client's own asks for work only when some comes
    for (;;) {
      std::this_thread::sleep_for(std::chrono::seconds(5));
      std::unique_lock lock(mMutex);
      const bool waits = !mReady.empty() && mRunner == std::thread::id();
      // Two checks in a row have to find work waiting with no turn taken between them: work posted
      // at second 3 is seen at 5 and reported at 10.
      const bool isForgotten = waits && hasWaited && mTurns == before;
      hasWaited = waits;
      before = mTurns;
      lock.unlock();
      if (isForgotten)
        logging::LogMessage(__FILE__, __LINE__, 4).stream()
            << "MainThread: work waits, and nobody has run it for five seconds: call platform::RunOne in a loop";
    }
  }

  void TakeDue() {
    const auto end = mTimed.upper_bound(Kor::Time::MM_Now());
    for (auto entry = mTimed.begin(); entry != end; entry = mTimed.erase(entry)) mReady.push_back(std::move(entry->second));
  }

  // One thread works at a time, and while there is a MainThread, it is that one. Work may run further work itself.
  bool MayRun() const {
    const auto self = std::this_thread::get_id();
    return (mOwner == std::thread::id() || mOwner == self) && (mRunner == std::thread::id() || mRunner == self);
  }

  void RunFront(std::unique_lock<std::mutex>& lock) {
    Work work = std::move(mReady.front());
    mReady.pop_front();
    // For nested work the former runner is this same thread. Putting it back keeps other threads
    // out until the outermost piece ends.
    const auto outer = std::exchange(mRunner, std::this_thread::get_id());
    lock.unlock();
    ++t_working;
    work();
    work = nullptr;  // what it holds may call in here when it goes
    --t_working;
    lock.lock();
    mRunner = outer;
    mChanged.notify_all();
  }

  void WaitForChange(std::unique_lock<std::mutex>& lock, SteadyClock::time_point deadline) {
    // A held clock doesn't follow real time, so sleeping can't bring timed work due. Otherwise the
    // sleep is cut short: with the deadline 1000 ms away and work due in 200 ms it lasts 200 ms,
    // and the caller's loop then takes the work.
    if (!platform::Clock::IsHeld() && !mTimed.empty()) {
      const auto untilDue = std::chrono::microseconds((mTimed.begin()->first - Kor::Time::MM_Now()).InMicroseconds());
      if (untilDue < deadline - SteadyClock::now()) deadline = SteadyClock::now() + untilDue;
    }
    mChanged.wait_until(lock, deadline);
  }

  std::mutex mMutex;
  std::condition_variable mChanged;
  std::deque<Work> mReady;
  std::multimap<Kor::Time, Work> mTimed;
  std::thread::id mOwner, mRunner;
  std::function<void(Kor::Time)> mHook;
  bool mWoken = false;
  int mBusy = 0;
  uint64_t mTurns = 0;  // how often somebody has asked for work
};

std::atomic<platform::Answers> g_answers = platform::Answers::Later;
std::atomic<void (*)(const char*)> g_entryHook = nullptr;

using Services = std::array<std::atomic<bool>, static_cast<size_t>(platform::Service::Count)>;
Services& TakenAway() {
  static Services services{};
  return services;
}

// A static inside a function exists by its first use, whichever source file's OnReset object is
// constructed first.
std::vector<std::function<void()>>& Resets() {
  static std::vector<std::function<void()>> resets;
  return resets;
}

}  // namespace

namespace platform {

void Post(std::function<void()> work) { MainQueue::Get().Post(std::move(work)); }
void PostAt(Kor::Time due, std::function<void()> work) { MainQueue::Get().PostAt(due, std::move(work)); }
void AnswerWhen(Answers when) { g_answers = when; }

void Answer(std::function<void()> work) {
  if (g_answers == Answers::Inside) return work();
  if (g_answers == Answers::Later) return Post(std::move(work));
  // Over before the call returns, unless it has to wait for this very thread. However long one takes, the next one that the
  // same thread has caused comes after it, as a meeting's events do.
  thread_local std::shared_future<void> t_former;
  std::promise<void> done;
  const std::shared_future<void> isDone = done.get_future().share();
  // Busy is made before the thread starts, so WaitUntilIdle can't slip through in between. The
  // exchange makes this answer the one that the caller's next answer waits for.
  std::thread([work = std::move(work), done = std::move(done), former = std::exchange(t_former, isDone),
               busy = Busy()]() mutable {
    if (former.valid()) former.wait();
    work();
    work = nullptr;
    done.set_value();
  }).detach();
  // The limit keeps work that needs the calling thread from blocking it for good; the work then
  // goes on by itself.
  isDone.wait_for(std::chrono::milliseconds(100));
}

void AnswerOnMainThread(std::function<void()> work) {
  if (g_answers == Answers::Inside && IsMainThread()) return work();
  Post(std::move(work));
}

void OnEntry(void (*hook)(const char* service)) { g_entryHook = hook; }
void Enter(const char* service) {
  if (const auto hook = g_entryHook.load()) hook(service);
}

bool RunOne(std::chrono::milliseconds wait) { return MainQueue::Get().RunOne(wait); }
bool IsMainThread() { return t_working > 0; }
void Wake() { MainQueue::Get().Wake(); }
bool WaitUntilIdle(std::chrono::milliseconds atMost) { return MainQueue::Get().WaitUntilIdle(atMost); }
void OnWork(std::function<void(Kor::Time due)> hook) { MainQueue::Get().SetHook(std::move(hook)); }

void Advance(Kor::TimeDelta by) {
  const Kor::Time end = Kor::Time::MM_Now() + by;
  for (;;) {
    WaitUntilIdle();
    const Kor::Time next = MainQueue::Get().NextDue(end);
    // With work due after 30 and 70 ms and a step of 100, the clock moves by 30, 40 and 30. The
    // next time is asked for anew each round, so work posted on the way gets its turn.
    Clock::Move(std::max(next - Kor::Time::MM_Now(), Kor::TimeDelta()));
    if (next >= end) break;
  }
  WaitUntilIdle();
}

Busy::Busy() { MainQueue::Get().AddBusy(1); }
Busy::~Busy() { MainQueue::Get().AddBusy(-1); }

MainThread::MainThread()
    : mThread([](std::stop_token stop) {
        while (!stop.stop_requested()) RunOne(std::chrono::seconds(1));
      }) {
  MainQueue::Get().SetOwner(mThread.get_id());
}

MainThread::~MainThread() {
  // The stop comes before the wake-up, so that the loop finds the request when its wait ends.
  // Clearing the owner after the join lets other threads run what is left.
  mThread.request_stop();
  Wake();
  mThread.join();
  MainQueue::Get().SetOwner({});
}

void SetAvailable(Service service, bool available) { TakenAway()[static_cast<size_t>(service)] = !available; }
bool IsAvailable(Service service) { return !TakenAway()[static_cast<size_t>(service)]; }

OnReset::OnReset(std::function<void()> reset) { Resets().push_back(std::move(reset)); }

void Reset() {
  MainQueue::Get().Clear();
  Clock::Hold(Kor::Time::FromTimeTInMS(1750000000000));
  for (auto& takenAway : TakenAway()) takenAway = false;
  for (const auto& reset : Resets()) reset();
  // Last, so that whatever the resets have logged goes too.
  Logs::Clear();
}

}  // namespace platform
