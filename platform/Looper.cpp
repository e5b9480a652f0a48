#include "platform/Looper.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/Control.h"

namespace {

std::atomic<bool> g_onMainThread = false;
const platform::OnReset g_reset([] { g_onMainThread = false; });

}  // namespace

struct ml_async_t : std::enable_shared_from_this<ml_async_t> {
  ml_loop_t* loop;
  void (*callback)(ml_async_t*);
  std::atomic<void*> data = nullptr;
  std::optional<platform::Busy> posted;  // set while a call is due or running
  std::shared_ptr<ml_async_t> self;      // until it is freed
};

struct ml_loop_t {
  std::mutex mutex;
  std::condition_variable changed;
  std::deque<std::shared_ptr<ml_async_t>> due;
  std::shared_ptr<ml_async_t> running;
  std::thread::id runner;  // of `running`
  bool ended = false;
  std::thread thread;               // none: the main thread
  std::shared_ptr<ml_loop_t> self;  // until it is released

  void RunOwnThread() {
    std::unique_lock lock(mutex);
    while (!ended) {
      changed.wait(lock, [this] { return ended || !due.empty(); });
      RunDue(lock);
    }
  }

  // Calls never overlap, not even when one of them runs the main thread's work.
  void RunDue(std::unique_lock<std::mutex>& lock) {
    while (!running && !due.empty()) {
      running = std::move(due.front());
      runner = std::this_thread::get_id();
      due.pop_front();
      lock.unlock();
      running->callback(running.get());
      lock.lock();
      // A post that came during the call has queued it again.
      if (std::ranges::find(due, running) == due.end()) running->posted.reset();
      running.reset();
      changed.notify_all();
    }
  }

  bool RunsElsewhere() const { return running && runner != std::this_thread::get_id(); }
};

void platform::RunLoopsOnMainThread(bool onMainThread) { g_onMainThread = onMainThread; }

ml_loop_t* ml_loop_create(int) {
  auto loop = std::make_shared<ml_loop_t>();
  loop->self = loop;
  if (!g_onMainThread) loop->thread = std::thread(&ml_loop_t::RunOwnThread, loop.get());
  return loop.get();
}

void ml_loop_release(ml_loop_t* loop) {
  if (!loop) return;
  std::shared_ptr<ml_loop_t> last;
  {
    std::unique_lock lock(loop->mutex);
    last.swap(loop->self);
    loop->ended = true;
    loop->due.clear();
    loop->changed.notify_all();
    loop->changed.wait(lock, [&] { return !loop->RunsElsewhere(); });
  }
  if (loop->thread.joinable()) loop->thread.join();
}

ml_async_t* ml_async_create(ml_loop_t* loop, void (*callback)(ml_async_t*)) {
  auto async = std::make_shared<ml_async_t>();
  async->loop = loop;
  async->callback = callback;
  async->self = async;
  return async.get();
}

void ml_async_set_data(ml_async_t* async, void* data) { async->data = data; }
void* ml_async_get_data(ml_async_t* async) { return async->data; }

void ml_async_post(ml_async_t* async) {
  ml_loop_t& loop = *async->loop;
  std::lock_guard guard(loop.mutex);
  if (loop.ended || std::ranges::find(loop.due, async->self) != loop.due.end()) return;
  if (!async->posted) async->posted.emplace();
  loop.due.push_back(async->self);
  if (loop.thread.joinable()) return loop.changed.notify_all();
  platform::Post([loop = loop.self] {
    std::unique_lock lock(loop->mutex);
    loop->RunDue(lock);
  });
}

void ml_async_free(ml_async_t* async) {
  if (!async) return;
  std::shared_ptr<ml_async_t> last;
  ml_loop_t& loop = *async->loop;
  std::unique_lock lock(loop.mutex);
  last.swap(async->self);
  std::erase(loop.due, last);
  loop.changed.wait(lock, [&] { return loop.running != last || !loop.RunsElsewhere(); });
  last->posted.reset();
}
