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
  bool ended = false;
  std::thread thread;

  void Run() {
    std::unique_lock lock(mutex);
    for (;;) {
      changed.wait(lock, [this] { return ended || !due.empty(); });
      if (ended) return;
      running = std::move(due.front());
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
  bool IsOwnThread() const { return thread.get_id() == std::this_thread::get_id(); }
};

ml_loop_t* ml_loop_create(int) {
  auto* loop = new ml_loop_t;
  loop->thread = std::thread([loop] { loop->Run(); });
  return loop;
}

void ml_loop_release(ml_loop_t* loop) {
  if (!loop) return;
  {
    std::lock_guard guard(loop->mutex);
    loop->ended = true;
    loop->due.clear();
    loop->changed.notify_all();
  }
  loop->thread.join();
  delete loop;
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
  loop.changed.notify_all();
}

void ml_async_free(ml_async_t* async) {
  if (!async) return;
  std::shared_ptr<ml_async_t> last;
  ml_loop_t& loop = *async->loop;
  std::unique_lock lock(loop.mutex);
  last.swap(async->self);
  std::erase(loop.due, last);
  if (!loop.IsOwnThread()) loop.changed.wait(lock, [&] { return loop.running != last; });
  last->posted.reset();
}
