// The module's one lock, and the pointer through which it calls the host.
#pragma once

#include <chrono>
#include <concepts>
#include <cstdint>
#include <type_traits>
#include <utility>

namespace quol_apps {

// Taken at every door of the module: a call from the host, a web reply, a web-view or meeting event, a timer, each task of
// the worker loop. Given up whole for the length of every call to the host.
class ModuleLock {
 public:
  // Holds the lock for a scope; nests.
  class Hold {
   public:
    Hold();
    ~Hold();
    Hold(const Hold&) = delete;
  };

  // Gives the lock up, however deep it is held, and takes it back at the end of the scope. After that anything may have
  // changed: keep no iterator, reference or pointer into the module's state across it.
  class Release {
   public:
    Release();
    ~Release();
    Release(const Release&) = delete;

   private:
    int depth_;
  };

  static bool IsHeld();

  // A thread's visit lasts from its first door until it has left the module again; visits are numbered as they begin.
  static uint64_t NewestVisit();  // with the lock
  static bool CameInBy(uint64_t visit);  // this thread is in the module, with that visit or an older one

  // Without the lock: waits until all threads that are in the module now have left it, those in a call to the host included.
  // Newcomers do not count. False when one does not leave: it may wait for this very thread, or be it.
  static bool WaitForOthers(std::chrono::milliseconds atMost);
};

// A pointer to an object of the host. Call runs an operation unlocked; what the operation takes by const reference is
// handed over as a copy, so that our state may change meanwhile. Without an object, Call answers the empty value.
template <class T>
class HostPtr {
 public:
  HostPtr(T* target = nullptr) : target_(target) {}
  explicit operator bool() const { return target_ != nullptr; }
  T* Get() const { return target_; }

  template <class R, class C, class... P, class... A>
  R Call(R (C::*operation)(P...), A&&... arguments) const {
    return Run<R, R (C::*)(P...), P...>(operation, std::forward<A>(arguments)...);
  }
  template <class R, class C, class... P, class... A>
  R Call(R (C::*operation)(P...) const, A&&... arguments) const {
    return Run<R, R (C::*)(P...) const, P...>(operation, std::forward<A>(arguments)...);
  }

 private:
  template <class P, class Bare = std::remove_cvref_t<P>>
  static constexpr bool kCopied = std::is_lvalue_reference_v<P> && std::is_const_v<std::remove_reference_t<P>> &&
                                  std::copy_constructible<Bare> && !std::is_abstract_v<Bare>;
  template <class P>
  using Kept = std::conditional_t<kCopied<P>, std::remove_cvref_t<P>, P>;

  template <class R, class Operation, class... P>
  R Run(Operation operation, Kept<P>... arguments) const {
    T* const target = target_;  // this pointer may itself be part of the state that changes
    if (!target) return R();
    ModuleLock::Release away;
    return (target->*operation)(static_cast<P>(arguments)...);
  }

  T* target_;
};

}  // namespace quol_apps
