// The module's one lock, and the pointer through which it calls the host.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

class ITolvaWebView;

namespace quol_apps {

class IAppMessageHandler;
class IConfAppDelegate;
class IPtAppDelegate;
class IVexaCommonUISink;
class IVexaJSHandler;
class IVexaServiceGlobalSink;
class IVexaServiceUISink;
class IVexaSink;
class IVexaWebviewDelegate;
class IWPXAppsListCallback;
struct ILvsxUISink;

// Taken at every door of the module: a call from the host, a web reply, a web-view or meeting event, a timer, each task of
// the worker loop. Given up whole for the length of every call to the host.
class ModuleLock {
 public:
  // Holds the lock for a scope; nests. The outermost one ends with the wait that a sink's removal has asked for.
  class Hold {
   public:
    Hold();
    ~Hold();
    Hold(const Hold&) = delete;
  };

  // Gives the lock up, however often it is held, and takes it back at the end of the scope. After that anything may have
  // changed: keep no iterator, reference or pointer into the module's state across it.
  class Release {
   public:
    explicit Release(bool isWanted = true);  // else it does nothing
    ~Release();
    Release(const Release&) = delete;

   private:
    const bool mIsWanted;
    int mHolds = 0;
    uint64_t mEntry = 0;
  };

  static bool IsHeld();
  // For what is used with the lock alone. `tell` hears of whoever comes without it: in the tests, which fail then.
  static void Expect() {
    if (sTellMissing && !IsHeld()) sTellMissing();
  }
  static void OnMissing(void (*tell)()) { sTellMissing = tell; }

  // A thread's visit lasts from its first door until it has left the module again; visits are numbered as they begin.
  static uint64_t NewestVisit();         // with the lock
  static bool CameInBy(uint64_t visit);  // this thread is in the module, with that visit or an older one

  // A serial is the number of one user, or of one meeting. What a thread has in hand may be as old as its last way in:
  // AtDoor answers the serial itself, or an older number when it is new since then, from one of the thread's calls out.
  static uint64_t NewSerial();
  static uint64_t AtDoor(uint64_t serial);

  // Runs `work`, with the lock, once all threads that are in the module now have left it, this one included. The last one to
  // leave runs it, and nobody waits: one of them may be in a long call to the host.
  static void OnceAllHaveLeft(std::function<void()> work);

  // Gives the lock up until the other threads that are in the module now have left it, those in a call to the host included.
  // Newcomers do not count. False when one does not leave: it may wait for this very thread. All waits of one call from the
  // host share two seconds.
  static bool WaitForOthers();
  // So do all waits in this scope, however often the thread comes in: the host waits once for one end.
  class OneEnd {
   public:
    OneEnd();
    ~OneEnd();
    OneEnd(const OneEnd&) = delete;
  };
  static bool IsInside();  // this thread is in the module, if only in a call to the host

 private:
  static inline void (*sTellMissing)() = nullptr;
};

template <class T, class... Kinds>
concept OneOf = (std::same_as<T, Kinds> || ...);

// What the host gives to the module and may take back, and delete, at any time. Only a SinkSlot can keep one. A web view is
// taken back by the report of its end, and comes from GetTolvaWebViewById (hosting/WebViews.h) alone.
template <class T>
concept HostSink =
    OneOf<T, IAppMessageHandler, IConfAppDelegate, ILvsxUISink, IPtAppDelegate, ITolvaWebView, IVexaCommonUISink,
          IVexaJSHandler, IVexaServiceGlobalSink, IVexaServiceUISink, IVexaSink, IVexaWebviewDelegate, IWPXAppsListCallback>;

// The sinks that the host has given and not taken back, and the calls to them that are under way. For HostPtr and SinkSlot.
class GivenSinks {
 public:
  // The kind counts too: the address of a deleted sink may come back as that of any other.
  struct Key {
    template <HostSink T>
    Key(const T* sink) : kind(&kKind<T>), address(sink) {}
    bool operator==(const Key&) const = default;
    const void* kind;
    const void* address;
  };

  // A sink may be given several times; it is gone when it was taken back as often.
  static void Add(Key sink);
  static bool Has(Key sink);
  // As it leaves the module, this thread waits for the calls that others are making to sinks of this kind that are gone. So
  // does a removal that finds nothing to remove, because another thread, or the sink itself, was quicker.
  static void Remove(Key sink);

  // Notes a call for the length of a scope, which begins and ends with the lock.
  class Call {
   public:
    explicit Call(Key sink);
    ~Call();
    Call(const Call&) = delete;

    const Key sink;
    const uint64_t visit;
    bool isOverdue = false;  // it has outlasted one wait, and holds up no other
  };

 private:
  template <class T>
  static inline char kKind;  // only its address counts
};

// A pointer to an object of the host. Call runs an operation unlocked; what the operation takes by const reference is
// handed over as a copy, so that our state may change meanwhile. Without an object, Call answers the empty value.
//
// A pointer to a HostSink has no object from the moment at which the host takes the sink back. Whoever makes an answer of
// what a sink said, or of having told it something, tests the pointer again after the last call out before that.
template <class T>
class HostPtr {
 public:
  HostPtr(T* target = nullptr) : mTarget(target) {}
  explicit operator bool() const {
    if constexpr (HostSink<T>) return mTarget && GivenSinks::Has(mTarget);
    return mTarget != nullptr;
  }
  T* Get() const { return mTarget; }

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
  static constexpr bool kCopied = (std::same_as<P, const Bare&> && std::copy_constructible<Bare> &&
                                   !std::is_abstract_v<Bare>);
  template <class P>
  using Kept = std::conditional_t<kCopied<P>, std::remove_cvref_t<P>, P>;

  static bool WasEverOwned(const std::weak_ptr<T>& owner) {
    const std::weak_ptr<T> nobody;
    return nobody.owner_before(owner) || owner.owner_before(nobody);
  }

  template <class R, class Operation, class... P>
  R Run(Operation operation, Kept<P>... arguments) const {
    T* const target = mTarget;  // this pointer may itself be part of the state that changes
    if (!target) return R();
    if constexpr (HostSink<T>) {
      ModuleLock::Hold hold;
      if (!GivenSinks::Has(target)) return R();
      if constexpr (requires { target->weak_from_this(); }) {
        // A sink that a shared pointer owns is kept, so its removal has nothing to wait for.
        if (const std::weak_ptr<T> owner = target->weak_from_this(); WasEverOwned(owner)) {
          std::shared_ptr<T> kept = owner.lock();  // null while its destructor is on the way to take it back
          ModuleLock::Release away;
          const std::shared_ptr<T> alive = std::move(kept);  // the last owner runs the host's destructor: unlocked
          return alive ? (target->*operation)(static_cast<P>(arguments)...) : R();
        }
      }
      const GivenSinks::Call call(target);
      ModuleLock::Release away;
      return (target->*operation)(static_cast<P>(arguments)...);
    } else {
      ModuleLock::Release away;
      return (target->*operation)(static_cast<P>(arguments)...);
    }
  }

  T* mTarget;
};

}  // namespace quol_apps
