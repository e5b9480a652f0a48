// A host interface that answers as it is told, so that the client need not write the operations it has no use for. The
// tests share it, and ask it what it was called with.
//
//   ui->On(&IVexaServiceUISink::ShowLauncher, [] { return true; });
//   auto [requestId, menu] = ui->Calls(&IVexaServiceUISink::ShowActionMenu).back();
#pragma once

#include <array>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>
#include <type_traits>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/Log.h"

namespace host {

template <class Interface>
class StandIn : public Interface {
 public:
  // How the operation answers from now on. Until then: with the empty value, leaving what it was given alone.
  template <class R, class Base, class... P>
  void On(R (Base::*operation)(P...), std::type_identity_t<std::function<R(P...)>> answer) {
    std::lock_guard guard(mMutex);
    mOperations[KeyOf(operation)].answer = std::make_shared<std::function<R(P...)>>(std::move(answer));
  }

  // The arguments of each call, as they came in.
  template <class R, class Base, class... P>
  std::vector<std::tuple<std::decay_t<P>...>> Calls(R (Base::*operation)(P...)) const {
    std::vector<std::tuple<std::decay_t<P>...>> calls;
    std::lock_guard guard(mMutex);
    if (const auto found = mOperations.find(KeyOf(operation)); found != mOperations.end())
      for (const Kept& call : found->second.calls)
        calls.push_back(*static_cast<std::tuple<std::decay_t<P>...>*>(call.get()));
    return calls;
  }

 protected:
  template <class R, class Base, class... P>
  R Do(const char* name, R (Base::*operation)(P...), std::type_identity_t<P>... arguments) {
    using Arguments = std::tuple<std::decay_t<P>...>;
    const Kept answer = Note(KeyOf(operation), Kept(static_cast<void*>(new Arguments(arguments...)), &Delete<Arguments>));
    if (answer) return (*static_cast<std::function<R(P...)>*>(answer.get()))(static_cast<P>(arguments)...);
    LogUnanswered(name);
    if constexpr (std::is_same_v<R, quol_apps::JsSdkApiResult>) {
      return R(10001, {}, {});
    } else {
      return R();
    }
  }

 private:
  using Key = std::array<char, sizeof(void (StandIn::*)())>;
  static constexpr size_t kKeptCalls = 1000;  // a client runs for days
  // Without its type, so that the hundreds of operations share all but a few lines of code.
  using Kept = std::shared_ptr<void>;
  struct Operation {
    Kept answer;
    std::deque<Kept> calls;
  };
  template <class T>
  static void Delete(void* kept) {
    delete static_cast<T*>(kept);
  }
  Kept Note(const Key& key, Kept call) {
    std::lock_guard guard(mMutex);
    Operation& operation = mOperations[key];
    if (operation.calls.size() == kKeptCalls) operation.calls.pop_front();
    operation.calls.push_back(std::move(call));
    return operation.answer;
  }
  // A page's call may fail or wait for ever because of it.
  static void LogUnanswered(const char* name) {
    constexpr int kLogInfo = 2;
    if (logging::GetMinLogLevel() > kLogInfo) return;
    logging::LogMessage(__FILE__, __LINE__, kLogInfo).stream() << "nobody answers " << name;
  }
  template <class Pointer>
  static Key KeyOf(Pointer operation) {
    Key key;
    static_assert(sizeof operation == sizeof key);
    std::memcpy(key.data(), &operation, sizeof key);
    return key;
  }

  mutable std::mutex mMutex;
  std::map<Key, Operation> mOperations;
};

}  // namespace host

// The operations of a stand-in: result, name, types of the arguments.
#define OP0(R, name) \
  R name() override { return this->Do(#name, &Interface::name); }
#define OP1(R, name, A) \
  R name(A a) override { return this->Do(#name, &Interface::name, a); }
#define OP2(R, name, A, B) \
  R name(A a, B b) override { return this->Do(#name, &Interface::name, a, b); }
#define OP3(R, name, A, B, C) \
  R name(A a, B b, C c) override { return this->Do(#name, &Interface::name, a, b, c); }
#define OP4(R, name, A, B, C, D) \
  R name(A a, B b, C c, D d) override { return this->Do(#name, &Interface::name, a, b, c, d); }
#define OP5(R, name, A, B, C, D, E) \
  R name(A a, B b, C c, D d, E e) override { return this->Do(#name, &Interface::name, a, b, c, d, e); }
#define OP6(R, name, A, B, C, D, E, F) \
  R name(A a, B b, C c, D d, E e, F f) override { return this->Do(#name, &Interface::name, a, b, c, d, e, f); }
#define OP7(R, name, A, B, C, D, E, F, G) \
  R name(A a, B b, C c, D d, E e, F f, G g) override { return this->Do(#name, &Interface::name, a, b, c, d, e, f, g); }
