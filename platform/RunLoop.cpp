#include "platform/RunLoop.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <memory>

#include "platform/Control.h"

namespace {

constexpr int64_t kSecondsFrom1970To2001 = 978307200;

}  // namespace

struct __CFRunLoop {
  char unused;  // so that each has an address of its own
};

// Lives as long as its owner's reference or a run of it lasts.
struct __CFRunLoopTimer : std::enable_shared_from_this<__CFRunLoopTimer> {
  CFRunLoopTimerCallBack callback;
  void* info;
  void (*release)(const void*);
  Kor::Time due;
  Kor::TimeDelta interval;
  std::atomic<bool> valid = true;
  std::shared_ptr<__CFRunLoopTimer> self;

  ~__CFRunLoopTimer() {
    if (release) release(info);
  }

  static void Schedule(const std::shared_ptr<__CFRunLoopTimer>& timer) {
    platform::PostAt(timer->due, [timer] {
      if (!timer->valid) return;
      timer->callback(timer.get(), timer->info);
      if (!timer->valid || timer->interval <= Kor::TimeDelta()) return;
      timer->due = std::max(timer->due, Kor::Time::MM_Now() - timer->interval) + timer->interval;
      Schedule(timer);
    });
  }
};

CFAbsoluteTime CFAbsoluteTimeGetCurrent() {
  return static_cast<double>(Kor::Time::Now().ToMicroseconds()) / 1e6 - kSecondsFrom1970To2001;
}

CFRunLoopRef CFRunLoopGetMain() {
  static __CFRunLoop loop;
  return &loop;
}

// The thread that began the process runs the main thread's work whenever it likes.
CFRunLoopRef CFRunLoopGetCurrent() {
  static thread_local __CFRunLoop own;
  return platform::IsMainThread() || gettid() == getpid() ? CFRunLoopGetMain() : &own;
}

CFRunLoopTimerRef CFRunLoopTimerCreate(const void*, CFAbsoluteTime fireDate, CFTimeInterval interval, unsigned long, CFIndex,
                                       CFRunLoopTimerCallBack callback, CFRunLoopTimerContext* context) {
  auto timer = std::make_shared<__CFRunLoopTimer>();
  timer->callback = callback;
  timer->info = context ? context->info : nullptr;
  if (context && context->retain) timer->info = const_cast<void*>(context->retain(context->info));
  timer->release = context ? context->release : nullptr;
  // A whole number of microseconds: a time of this size as a double is a fraction of one off.
  const auto date = Kor::Time::FromMicroseconds(static_cast<int64_t>((fireDate + kSecondsFrom1970To2001) * 1e6 + 0.5));
  timer->due = Kor::Time::MM_Now() + (date - Kor::Time::Now());
  timer->interval = Kor::TimeDelta::FromMicroseconds(static_cast<int64_t>(interval * 1e6 + 0.5));
  timer->self = timer;
  return timer.get();
}

void CFRunLoopAddTimer(CFRunLoopRef loop, CFRunLoopTimerRef timer, CFRunLoopMode) {
  if (loop == CFRunLoopGetMain()) __CFRunLoopTimer::Schedule(timer->shared_from_this());  // nobody runs another loop
}

void CFRunLoopTimerInvalidate(CFRunLoopTimerRef timer) { timer->valid = false; }

void CFRelease(CFTypeRef timer) {
  auto last = std::move(const_cast<__CFRunLoopTimer*>(static_cast<const __CFRunLoopTimer*>(timer))->self);
}
