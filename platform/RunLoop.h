// The run-loop timers of the operating system. Each thread has a run loop, and only the main thread runs its own: a timer
// that was given to another never fires.
#pragma once

#include <cstdint>

using CFTimeInterval = double;
using CFAbsoluteTime = double;  // seconds since 2001
using CFIndex = long;
using CFTypeRef = const void*;
using CFRunLoopRef = struct __CFRunLoop*;
using CFRunLoopTimerRef = struct __CFRunLoopTimer*;
using CFRunLoopMode = const char*;

inline constexpr CFRunLoopMode kCFRunLoopCommonModes = "kCFRunLoopCommonModes";

struct CFRunLoopTimerContext {
  CFIndex version = 0;
  void* info = nullptr;
  const void* (*retain)(const void* info) =
      nullptr;  // with it, the timer holds what it gives back, until its last run ended
  void (*release)(const void* info) = nullptr;
};
using CFRunLoopTimerCallBack = void (*)(CFRunLoopTimerRef timer, void* info);

CFAbsoluteTime CFAbsoluteTimeGetCurrent();
CFRunLoopRef CFRunLoopGetMain();
CFRunLoopRef CFRunLoopGetCurrent();
CFRunLoopTimerRef CFRunLoopTimerCreate(const void* allocator, CFAbsoluteTime fireDate, CFTimeInterval interval,
                                       unsigned long flags, CFIndex order, CFRunLoopTimerCallBack callback,
                                       CFRunLoopTimerContext* context);
void CFRunLoopAddTimer(CFRunLoopRef loop, CFRunLoopTimerRef timer, CFRunLoopMode mode);
void CFRunLoopTimerInvalidate(CFRunLoopTimerRef timer);
void CFRelease(CFTypeRef timer);  // timers are all that is released here

namespace Kor {

// The owner of run-loop timers; `timer` tells them apart.
class CTimerProc {
 public:
  virtual void OnTimer(uint64_t, uint64_t, void* timer, uint64_t) = 0;

 protected:
  ~CTimerProc() = default;
};

}  // namespace Kor
