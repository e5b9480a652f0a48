// Where the core keeps a delegate that the client may replace or take away at any time.
#pragma once

#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "vExa/core/SinkSlot.h"

namespace quol_apps {

// A delegate that was there does not turn null for a thread that is in the module, however often that calls out: until it
// has left, it gets the module's own one. So one test for null holds for a whole body.
//
// The client's delegate is never handed out. A relay stands for it (DelegateRelay.h), and may be kept across calls out.
template <class Delegate>
class DelegateSlot {
 public:
  // `own` has to outlive the visits during which the slot is emptied, as with DeleteWhenUnused.
  void SetOwn(Delegate* own) {
    mCurrent = mOwn = own;
    mRelay = MakeRelay(*this);
  }
  void Set(Delegate* delegate) {
    if (mCurrent && !delegate) mEmptiedAt = ModuleLock::NewestVisit();
    mClients = delegate;
    mCurrent = delegate ? mRelay.get() : nullptr;
  }

  Delegate* Get() const { return mCurrent || !ModuleLock::CameInBy(mEmptiedAt) ? mCurrent : mOwn; }
  Delegate* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }

  // For the relay: calls the delegate that the client has set at this moment, unlocked, or else the module's own.
  template <class R, class... P>
  R Pass(R (Delegate::*operation)(P...), std::type_identity_t<P>... arguments) const {
    ModuleLock::Hold hold;
    if (mClients) return mClients.Call(operation, std::forward<P>(arguments)...);
    return (mOwn->*operation)(std::forward<P>(arguments)...);
  }

 private:
  Delegate* mCurrent = nullptr;
  Delegate* mOwn = nullptr;
  SinkSlot<Delegate> mClients;
  std::unique_ptr<Delegate> mRelay;
  uint64_t mEmptiedAt = 0;
};

std::unique_ptr<IConfAppDelegate> MakeRelay(const DelegateSlot<IConfAppDelegate>& slot);
std::unique_ptr<IPtAppDelegate> MakeRelay(const DelegateSlot<IPtAppDelegate>& slot);

}  // namespace quol_apps
