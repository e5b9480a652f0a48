// Where the core keeps a delegate that the client may replace or take away at any time.
#pragma once

#include <cstdint>

#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// A delegate that was there does not turn null for a thread that is in the module, however often that calls out: until it
// has left, it gets the module's own one. So one test for null holds for a whole body.
template <class Delegate>
class DelegateSlot {
 public:
  // `own` has to outlive the visits during which the slot is emptied, as with DeleteWhenUnused.
  void SetOwn(Delegate* own) { current_ = own_ = own; }
  void Set(Delegate* delegate) {
    if (current_ && !delegate) emptiedAt_ = ModuleLock::NewestVisit();
    current_ = delegate;
  }

  Delegate* Get() const { return current_ || !ModuleLock::CameInBy(emptiedAt_) ? current_ : own_; }
  Delegate* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }

 private:
  Delegate* current_ = nullptr;
  Delegate* own_ = nullptr;
  uint64_t emptiedAt_ = 0;
};

}  // namespace quol_apps
