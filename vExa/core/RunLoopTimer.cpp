#include "vExa/core/RunLoopTimer.h"

#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// What the run loop holds. It outlives the owner, which is forgotten when the timer stops.
struct RunLoopTimer::Timer {
  Kor::CTimerProc* owner = nullptr;
  CFRunLoopTimerRef timer = nullptr;
};

namespace {

using Shared = std::shared_ptr<void>;
const void* Retain(const void* info) { return new Shared(*static_cast<const Shared*>(info)); }
void Release(const void* info) { delete static_cast<const Shared*>(info); }

}  // namespace

RunLoopTimer::RunLoopTimer() = default;
RunLoopTimer::~RunLoopTimer() { Stop(); }

void* RunLoopTimer::Id() const { return mTimer ? mTimer->timer : nullptr; }

void RunLoopTimer::Start(unsigned milliseconds, Kor::CTimerProc* owner) {
  Stop();
  mTimer = std::make_shared<Timer>(Timer{owner});
  Shared info = mTimer;
  CFRunLoopTimerContext context{.info = &info, .retain = Retain, .release = Release};
  const CFTimeInterval interval = milliseconds * 0.001;
  const auto fire = [](CFRunLoopTimerRef timer, void* info) {
    ModuleLock::Hold hold;
    auto* self = static_cast<Timer*>(static_cast<Shared*>(info)->get());
    if (self->owner) self->owner->OnTimer(0, 0, timer, 0);
  };
  mTimer->timer = CFRunLoopTimerCreate(nullptr, CFAbsoluteTimeGetCurrent() + interval, interval, 0, 0, fire, &context);
  // Of the client's threads only the main one is sure to run its loop.
  CFRunLoopAddTimer(CFRunLoopGetMain(), mTimer->timer, kCFRunLoopCommonModes);
}

void RunLoopTimer::Stop() {
  std::shared_ptr<Timer> timer = std::move(mTimer);
  if (!timer) return;
  timer->owner = nullptr;
  CFRunLoopTimerInvalidate(timer->timer);
  CFRelease(timer->timer);
}

}  // namespace quol_apps
