#include "vExa/core/ModuleLock.h"

#include <condition_variable>
#include <mutex>

namespace quol_apps {
namespace {

struct Lock {
  std::mutex mutex;
  int threadsInside = 0;  // also those that gave the lock up for a call to the host
  std::condition_variable left;
};

Lock& TheLock() {
  static Lock* lock = new Lock;  // outlives every static object that may still hold it at exit
  return *lock;
}
// Initial-exec: read at every door, and with it the bundle's thread-local data lies where leak checkers look for it.
__attribute__((tls_model("initial-exec"))) thread_local int t_depth = 0;
thread_local int t_doors = 0;  // how often this thread came in, from within its own calls to the host too

}  // namespace

ModuleLock::Hold::Hold() {
  if (t_depth++ > 0) return;
  Lock& lock = TheLock();
  lock.mutex.lock();
  if (t_doors++ == 0) ++lock.threadsInside;
}

ModuleLock::Hold::~Hold() {
  if (--t_depth > 0) return;
  Lock& lock = TheLock();
  if (--t_doors == 0 && --lock.threadsInside <= 1) lock.left.notify_all();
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

bool ModuleLock::WaitUntilAlone(std::chrono::milliseconds atMost) {
  Release away;
  Lock& lock = TheLock();
  std::unique_lock guard(lock.mutex);
  const int self = t_doors > 0 ? 1 : 0;
  return lock.left.wait_for(guard, atMost, [&] { return lock.threadsInside <= self; });
}

}  // namespace quol_apps
