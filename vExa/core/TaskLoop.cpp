#include "vExa/core/TaskLoop.h"

#include <utility>

#include "vExa/core/ModuleLock.h"

namespace quol_apps {
namespace {

constexpr int kWorkerLoop = 4;

}  // namespace

TaskLoop::TaskLoop() : mLoop(ml_loop_create(kWorkerLoop)), mWakeUp(ml_async_create(mLoop, &TaskLoop::OnLooperWakeUp)) {
  ml_async_set_data(mWakeUp, this);
}

void TaskLoop::EnqueueTask(std::function<void()> task) {
  std::lock_guard guard(mMutex);
  if (mClosed) return;
  mTasks.push_back(std::move(task));
  if (!std::exchange(mAwake, true)) ml_async_post(mWakeUp);
}

void TaskLoop::Clear() {
  std::deque<std::function<void()>> dropped;  // ends after the guard: what tasks hold may post again
  std::lock_guard guard(mMutex);
  dropped.swap(mTasks);
}

void TaskLoop::Close() {
  {
    std::lock_guard guard(mMutex);
    mClosed = true;
  }
  Clear();
}

void TaskLoop::Stop() {
  Close();
  if (!mWakeUp) return;
  ml_async_free(std::exchange(mWakeUp, nullptr));
  ml_loop_release(mLoop);
}

void TaskLoop::OnLooperWakeUp(ml_async_t* wakeUp) {
  if (auto* self = static_cast<TaskLoop*>(ml_async_get_data(wakeUp))) self->DrainTasks();
}

void TaskLoop::DrainTasks() {
  for (;;) {
    // A task is taken under the module lock, so that whoever holds that lock can drop all that is still to run.
    ModuleLock::Hold hold;
    std::function<void()> task;
    {
      std::lock_guard guard(mMutex);
      if (mTasks.empty()) {
        mAwake = false;
        return;
      }
      task = std::move(mTasks.front());
      mTasks.pop_front();
    }
    task();
  }
}

}  // namespace quol_apps
