// The core's worker: a queue of tasks and the thread that runs them, one at a time and first in first out.
#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "platform/Looper.h"

namespace quol_apps {

class TaskLoop {
 public:
  TaskLoop();
  ~TaskLoop() { Stop(); }
  TaskLoop(const TaskLoop&) = delete;

  // From any thread; never waits for a task.
  void EnqueueTask(std::function<void()> task);
  // Drops what has not begun.
  void Clear();
  // Drops that, and all that is posted from now on.
  void Close();
  // Closes, and waits for the task that runs: call it without the module lock.
  void Stop();

 private:
  static void OnLooperWakeUp(ml_async_t* wakeUp);
  void DrainTasks();

  std::mutex mMutex;  // for the queue alone
  std::deque<std::function<void()>> mTasks;
  bool mAwake = false;  // the loop is on its way to the queue, or at it
  bool mClosed = false;
  ml_loop_t* mLoop;
  ml_async_t* mWakeUp;  // null once the loop has stopped
};

}  // namespace quol_apps
