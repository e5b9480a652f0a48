// A value that several threads share: reached through Lock(), which holds it until the end of the statement or scope.
#pragma once

#include <mutex>
#include <utility>

namespace platform {

template <class T>
class Locked {
 public:
  class Access {
   public:
    explicit Access(Locked& owner) : mGuard(owner.mMutex), mValue(&owner.mValue) {}
    T* operator->() const { return mValue; }
    T& operator*() const { return *mValue; }

   private:
    std::unique_lock<std::mutex> mGuard;
    T* mValue;
  };

  Access Lock() { return Access(*this); }
  T Copy() { return *Lock(); }

 private:
  std::mutex mMutex;
  T mValue;
};

}  // namespace platform
