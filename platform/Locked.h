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
    explicit Access(Locked& owner) : guard_(owner.mutex_), value_(&owner.value_) {}
    T* operator->() const { return value_; }
    T& operator*() const { return *value_; }

   private:
    std::unique_lock<std::mutex> guard_;
    T* value_;
  };

  Access Lock() { return Access(*this); }
  T Copy() { return *Lock(); }

 private:
  std::mutex mutex_;
  T value_;
};

}  // namespace platform
