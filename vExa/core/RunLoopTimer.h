// A repeating timer of the client's main run loop.
#pragma once

#include <memory>

namespace Kor {

class CTimerProc {
 public:
  virtual ~CTimerProc() = default;
  // The third value is the timer that fired: RunLoopTimer::Id of one of the owner's timers.
  virtual void OnTimer(unsigned, unsigned, const void* timer, unsigned) = 0;
};

}  // namespace Kor

namespace quol_apps {

// Stops when it is destroyed, also from within OnTimer. OnTimer runs under the module lock.
class RunLoopTimer {
 public:
  RunLoopTimer();
  ~RunLoopTimer();
  RunLoopTimer(const RunLoopTimer&) = delete;

  // Fires every `milliseconds`, first after one such span. A running timer is replaced.
  void Start(unsigned milliseconds, Kor::CTimerProc* owner);
  void Stop();
  const void* Id() const { return timer_.get(); }  // null while it is stopped

 private:
  struct Timer;
  std::shared_ptr<Timer> timer_;
};

}  // namespace quol_apps
