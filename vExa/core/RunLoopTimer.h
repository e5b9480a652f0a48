// A repeating timer of the client's main run loop.
#pragma once

#include <memory>

#include "platform/RunLoop.h"

namespace quol_apps {

// Calls Kor::CTimerProc::OnTimer with its Id, under the module lock. Stops when it is destroyed, also from within OnTimer.
class RunLoopTimer {
 public:
  RunLoopTimer();
  ~RunLoopTimer();
  RunLoopTimer(const RunLoopTimer&) = delete;

  // Fires every `milliseconds`, first after one such span. A running timer is replaced.
  void Start(unsigned milliseconds, Kor::CTimerProc* owner);
  void Stop();
  void* Id() const;  // null while it is stopped

 private:
  struct Timer;
  std::shared_ptr<Timer> mTimer;
};

}  // namespace quol_apps
