#include "vExa/core/ModuleLock.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <limits>
#include <mutex>
#include <set>
#include <unordered_set>
#include <vector>

#include "vExa/core/Log.h"

namespace quol_apps {
namespace {

using Clock = std::chrono::steady_clock;

// A call that is waited for may itself wait for the thread that waits.
constexpr std::chrono::seconds kPatience{2};

struct AwaitedCall {
  uint64_t remover;  // the visit that waits
  GivenSinks::Call* call;
};

struct Postponed {
  uint64_t newest;  // no visit up to this one may be left
  std::function<void()> work;
};

struct ByAddress {
  size_t operator()(const GivenSinks::Key& sink) const { return std::hash<const void*>()(sink.address); }
};

struct Lock {
  std::mutex mutex;
  std::mutex turn;  // of those that wait for the mutex
  // Who lets the mutex go and takes it again at once, as the worker loop does, is quicker than a thread that has to wake up
  // first. In a line nobody waits longer than for the others' turns.
  void Enter() {
    const std::lock_guard next(turn);
    mutex.lock();
  }
  // The visits of the threads that are inside, in the order in which they began.
  std::set<uint64_t> visits;
  uint64_t newest = 0;
  std::condition_variable left;                               // a visit or an awaited call has ended
  std::unordered_multiset<GivenSinks::Key, ByAddress> sinks;  // one for each page at least, and each call asks for some
  // Both are short, and keep their memory: a call out allocates nothing.
  std::vector<GivenSinks::Call*> calls;
  std::vector<AwaitedCall> awaited;
  std::deque<Postponed> postponed;
};

Lock& TheLock() {
  static Lock* lock = new Lock;  // outlives every static object that may still hold it at exit
  return *lock;
}
// Initial-exec: read at every door, and with it the bundle's thread-local data lies where leak checkers look for it.
__attribute__((tls_model("initial-exec"))) thread_local int t_holds = 0;  // nested ones; none while the lock is given up
// The host may call the module from within a call of the module's, so that one visit has several entries.
thread_local int t_entries = 0;                 // those that this thread has not left yet
thread_local uint64_t t_visit = 0;              // the number of the first of them
thread_local uint64_t t_latestEntry = 0;        // and of the last
thread_local Clock::time_point t_patienceEnds;  // set by the first wait since the latest entry
thread_local bool t_isOneEnd = false;

// With the mutex, which it gives up meanwhile.
template <class Condition>
bool WaitUntil(Condition isMet) {
  if (t_patienceEnds == Clock::time_point()) t_patienceEnds = Clock::now() + kPatience;
  std::unique_lock guard(TheLock().mutex, std::adopt_lock);
  const bool wasMet = TheLock().left.wait_until(guard, t_patienceEnds, isMet);
  guard.release();
  return wasMet;
}

void WaitForRemovedSinks() {
  std::vector<AwaitedCall>& awaited = TheLock().awaited;
  const auto isMine = [](const AwaitedCall& entry) { return entry.remover == t_visit; };
  if (WaitUntil([&] { return std::ranges::none_of(awaited, isMine); })) return;
  for (const AwaitedCall& entry : awaited) entry.call->isOverdue |= isMine(entry);
  std::erase_if(awaited, isMine);
  Log(kLogFailure, "WaitForRemovedSinks") << " a sink that was taken back is still in a call of the module";
}

std::vector<std::function<void()>> TakeDue(Lock& lock) {
  std::vector<std::function<void()>> due;
  const uint64_t oldest = lock.visits.empty() ? std::numeric_limits<uint64_t>::max() : *lock.visits.begin();
  for (; !lock.postponed.empty() && lock.postponed.front().newest < oldest; lock.postponed.pop_front())
    due.push_back(std::move(lock.postponed.front().work));
  return due;
}

}  // namespace

ModuleLock::Hold::Hold() {
  if (t_holds++ > 0) return;
  Lock& lock = TheLock();
  lock.Enter();
  if (!t_isOneEnd) t_patienceEnds = {};
  t_latestEntry = ++lock.newest;
  if (t_entries++ == 0) lock.visits.insert(lock.visits.end(), t_visit = t_latestEntry);
}

ModuleLock::Hold::~Hold() {
  if (t_holds > 1) {
    --t_holds;
    return;
  }
  Lock& lock = TheLock();
  std::vector<std::function<void()>> due;
  if (t_entries == 1) {
    // Others need not wait for a thread that only waits itself before it is gone.
    lock.visits.erase(t_visit);
    lock.left.notify_all();
    if (!lock.postponed.empty()) due = TakeDue(lock);
  }
  if (!lock.awaited.empty()) WaitForRemovedSinks();
  t_holds = 0;
  --t_entries;
  lock.mutex.unlock();
  for (std::function<void()>& work : due) {
    Hold hold;
    std::exchange(work, nullptr)();
  }
}

ModuleLock::Release::Release(bool isWanted) : mIsWanted(isWanted) {
  if (!mIsWanted) return;
  mHolds = std::exchange(t_holds, 0);
  mEntry = t_latestEntry;
  if (mHolds > 0) TheLock().mutex.unlock();
}

ModuleLock::Release::~Release() {
  if (!mIsWanted) return;
  if (mHolds > 0) TheLock().Enter();
  t_holds = mHolds;
  t_latestEntry = mEntry;
}

bool ModuleLock::IsHeld() { return t_holds > 0; }

uint64_t ModuleLock::NewestVisit() { return TheLock().newest; }
bool ModuleLock::CameInBy(uint64_t visit) { return t_entries > 0 && t_visit <= visit; }

uint64_t ModuleLock::NewSerial() { return t_latestEntry = ++TheLock().newest; }
uint64_t ModuleLock::AtDoor(uint64_t serial) { return std::min(t_latestEntry, serial); }

bool ModuleLock::IsInside() { return t_entries > 0; }

void ModuleLock::OnceAllHaveLeft(std::function<void()> work) {
  Hold hold;
  TheLock().postponed.push_back({TheLock().newest, std::move(work)});
}

ModuleLock::OneEnd::OneEnd() {
  t_patienceEnds = {};
  t_isOneEnd = true;
}
ModuleLock::OneEnd::~OneEnd() { t_isOneEnd = false; }

bool ModuleLock::WaitForOthers() {
  Lock& lock = TheLock();
  std::unique_lock guard(lock.mutex, std::defer_lock);
  if (!IsHeld()) guard.lock();
  const uint64_t newest = lock.newest;
  const auto isAwaited = [&](uint64_t visit) { return visit <= newest && visit != t_visit; };
  return WaitUntil([&] { return std::ranges::none_of(lock.visits, isAwaited); });
}

void GivenSinks::Add(Key sink) {
  ModuleLock::Hold hold;
  TheLock().sinks.insert(sink);
}

bool GivenSinks::Has(Key sink) {
  ModuleLock::Hold hold;
  return TheLock().sinks.contains(sink);
}

void GivenSinks::Remove(Key sink) {
  ModuleLock::Hold hold;
  Lock& lock = TheLock();
  if (const auto given = lock.sinks.find(sink); given != lock.sinks.end()) lock.sinks.erase(given);
  for (Call* call : lock.calls)
    if (call->sink.kind == sink.kind && call->visit != t_visit && !call->isOverdue && !Has(call->sink))
      lock.awaited.push_back({t_visit, call});
}

GivenSinks::Call::Call(Key sink) : sink(sink), visit(t_visit) { TheLock().calls.push_back(this); }

GivenSinks::Call::~Call() {
  Lock& lock = TheLock();
  std::erase(lock.calls, this);
  if (std::erase_if(lock.awaited, [this](const AwaitedCall& entry) { return entry.call == this; })) lock.left.notify_all();
}

}  // namespace quol_apps
