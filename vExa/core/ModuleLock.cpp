#include "vExa/core/ModuleLock.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <set>

namespace quol_apps {
namespace {

struct Lock {
  std::mutex mutex;
  // The visits of the threads that are inside, in the order in which they began.
  std::set<uint64_t> visits;
  uint64_t newest = 0;
  std::condition_variable left;
};

Lock& TheLock() {
  static Lock* lock = new Lock;  // outlives every static object that may still hold it at exit
  return *lock;
}
// Initial-exec: read at every door, and with it the bundle's thread-local data lies where leak checkers look for it.
__attribute__((tls_model("initial-exec"))) thread_local int t_depth = 0;
thread_local int t_doors = 0;  // how often this thread came in, from within its own calls to the host too
thread_local uint64_t t_visit = 0;

}  // namespace

ModuleLock::Hold::Hold() {
  if (t_depth++ > 0) return;
  Lock& lock = TheLock();
  lock.mutex.lock();
  if (t_doors++ == 0) lock.visits.insert(lock.visits.end(), t_visit = ++lock.newest);
}

ModuleLock::Hold::~Hold() {
  if (--t_depth > 0) return;
  Lock& lock = TheLock();
  if (--t_doors == 0) {
    lock.visits.erase(t_visit);
    lock.left.notify_all();
  }
  lock.mutex.unlock();
}

ModuleLock::Release::Release() : depth_(std::exchange(t_depth, 0)) {
  if (depth_ > 0) TheLock().mutex.unlock();
}

ModuleLock::Release::~Release() {
  if (depth_ > 0) TheLock().mutex.lock();
  t_depth = depth_;
}

bool ModuleLock::IsHeld() { return t_depth > 0; }

uint64_t ModuleLock::NewestVisit() { return TheLock().newest; }
bool ModuleLock::CameInBy(uint64_t visit) { return t_doors > 0 && t_visit <= visit; }

bool ModuleLock::WaitForOthers(std::chrono::milliseconds atMost) {
  if (t_doors > 0) return false;  // this thread will go on in the module itself
  Lock& lock = TheLock();
  std::unique_lock guard(lock.mutex);
  const uint64_t newest = lock.newest;
  return lock.left.wait_for(guard, atMost, [&] { return lock.visits.empty() || *lock.visits.begin() > newest; });
}

}  // namespace quol_apps
