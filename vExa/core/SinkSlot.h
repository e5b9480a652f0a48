// Where the module keeps a sink, handler or delegate of the host. One that is kept in any other way is never called.
#pragma once

#include <map>
#include <utility>

#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// Replacing or emptying the slot removes the sink that it held: no new call to that sink begins, unless another slot holds
// it too. The removing thread waits for other threads' calls only as it leaves the module, so it keeps the lock here.
template <HostSink T>
class SinkSlot {
 public:
  SinkSlot() = default;
  explicit SinkSlot(T* sink) : mSink(sink) {
    if (sink) GivenSinks::Add(sink);
  }
  ~SinkSlot() {
    if (mSink) GivenSinks::Remove(mSink);
  }
  SinkSlot(const SinkSlot&) = delete;

  SinkSlot& operator=(T* sink) {
    if (sink) GivenSinks::Add(sink);
    if (T* const before = std::exchange(mSink, sink); before || !sink) GivenSinks::Remove(before);
    return *this;
  }

  // For a removal whose slot is gone already: this thread still waits, as it leaves, for calls that are under way.
  static void AwaitRemoved() { GivenSinks::Remove(static_cast<T*>(nullptr)); }

  T* Get() const { return mSink; }
  explicit operator bool() const { return mSink != nullptr; }
  operator HostPtr<T>() const { return mSink; }

  template <class... A>
  auto Call(A&&... operationAndArguments) const {
    return HostPtr<T>(mSink).Call(std::forward<A>(operationAndArguments)...);
  }

 private:
  T* mSink = nullptr;
};

template <class T>
HostPtr(const SinkSlot<T>&) -> HostPtr<T>;

// Any number of sinks, each of which the host takes back by naming it.
template <HostSink T>
class SinkSet {
 public:
  void Add(T* sink) { mSlots.try_emplace(sink, sink); }
  void Remove(T* sink) {
    if (!mSlots.erase(sink)) SinkSlot<T>::AwaitRemoved();
  }

 private:
  std::map<T*, SinkSlot<T>> mSlots;
};

}  // namespace quol_apps
