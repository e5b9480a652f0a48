#include "vExa/core/TaskLoop.h"

#include <utility>

#include "vExa/core/ModuleLock.h"

namespace quol_apps {
namespace {

constexpr int kWorkerLoop = 4;

}  // namespace

TaskLoop::TaskLoop() : loop_(ml_loop_create(kWorkerLoop)), wakeUp_(ml_async_create(loop_, &TaskLoop::OnLooperWakeUp)) {
  ml_async_set_data(wakeUp_, this);
}

void TaskLoop::EnqueueTask(std::function<void()> task) {
  std::lock_guard guard(mutex_);
  if (closed_) return;
  tasks_.push_back(std::move(task));
  if (!std::exchange(awake_, true)) ml_async_post(wakeUp_);
}

void TaskLoop::Clear() {
  std::deque<std::function<void()>> dropped;  // ends after the guard: what tasks hold may post again
  std::lock_guard guard(mutex_);
  dropped.swap(tasks_);
}

void TaskLoop::Close() {
  {
    std::lock_guard guard(mutex_);
    closed_ = true;
  }
  Clear();
}

void TaskLoop::Stop() {
  Close();
  if (!wakeUp_) return;
  ml_async_free(std::exchange(wakeUp_, nullptr));
  ml_loop_release(loop_);
}

void TaskLoop::OnLooperWakeUp(ml_async_t* wakeUp) {
  if (auto* self = static_cast<TaskLoop*>(ml_async_get_data(wakeUp))) self->DrainTasks();
}

void TaskLoop::DrainTasks() {
  for (;;) {
    // A task is taken under the module lock, so that whoever holds that lock can drop all that is still to run.
    ModuleLock::Hold door;
    std::function<void()> task;
    {
      std::lock_guard guard(mutex_);
      if (tasks_.empty()) {
        awake_ = false;
        return;
      }
      task = std::move(tasks_.front());
      tasks_.pop_front();
    }
    task();
  }
}

}  // namespace quol_apps
