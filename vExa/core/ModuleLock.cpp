#include "vExa/core/ModuleLock.h"

#include <condition_variable>
#include <mutex>

namespace quol_apps {
namespace {

struct Lock {
  std::mutex mutex;
  // How many threads are inside, by the generation in which they came. Whoever waits for them begins a new one.
  int generation = 0;
  int inside[2] = {0, 0};
  std::condition_variable left;
};

Lock& TheLock() {
  static Lock* lock = new Lock;  // outlives every static object that may still hold it at exit
  return *lock;
}
// Initial-exec: read at every door, and with it the bundle's thread-local data lies where leak checkers look for it.
__attribute__((tls_model("initial-exec"))) thread_local int t_depth = 0;
thread_local int t_doors = 0;  // how often this thread came in, from within its own calls to the host too
thread_local int t_generation = 0;

}  // namespace

ModuleLock::Hold::Hold() {
  if (t_depth++ > 0) return;
  Lock& lock = TheLock();
  lock.mutex.lock();
  if (t_doors++ == 0) ++lock.inside[t_generation = lock.generation];
}

ModuleLock::Hold::~Hold() {
  if (--t_depth > 0) return;
  Lock& lock = TheLock();
  if (--t_doors == 0 && --lock.inside[t_generation] <= 1 && t_generation != lock.generation) lock.left.notify_all();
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

bool ModuleLock::WaitForOthers(std::chrono::milliseconds atMost) {
  Release away;
  Lock& lock = TheLock();
  std::unique_lock guard(lock.mutex);
  const int now = lock.generation;
  lock.generation = 1 - now;
  const int self = t_doors > 0 && t_generation == now ? 1 : 0;
  return lock.left.wait_for(guard, atMost, [&] { return lock.inside[now] <= self; });
}

}  // namespace quol_apps
