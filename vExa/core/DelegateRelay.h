// A delegate that passes every operation on to whichever delegate its slot holds at that moment.
#pragma once

#include <tuple>

#include "vExa/core/DelegateSlot.h"

namespace quol_apps {

template <class Operation>
struct SignatureOf;
template <class R, class C, class... P>
struct SignatureOf<R (C::*)(P...)> {
  using Result = R;
  using Parameters = std::tuple<P...>;
};

template <class Delegate>
class DelegateRelay : public Delegate {
 public:
  explicit DelegateRelay(const DelegateSlot<Delegate>& slot) : mSlot(slot) {}

 protected:
  using Interface = Delegate;
  const DelegateSlot<Delegate>& mSlot;
};

}  // namespace quol_apps

// An operation of a relay: its name and the number of its parameters. The types are the interface's, and a row that is
// missing or wrong does not compile.
#define RELAY(name, count)                                                                                   \
  SignatureOf<decltype(&Interface::name)>::Result name(RELAY_LIST_##count(RELAY_PARAMETER, name)) override { \
    return RELAY_PASS(&Interface::name, RELAY_LIST_##count(RELAY_ARGUMENT, name));                           \
  }
#define RELAY_PASS(operation, ...) mSlot.Pass(operation __VA_OPT__(, ) __VA_ARGS__)
#define RELAY_PARAMETER(name, i) std::tuple_element_t<i, SignatureOf<decltype(&Interface::name)>::Parameters> argument##i
#define RELAY_ARGUMENT(name, i) argument##i
#define RELAY_LIST_0(item, name)
#define RELAY_LIST_1(item, name) item(name, 0)
#define RELAY_LIST_2(item, name) RELAY_LIST_1(item, name), item(name, 1)
#define RELAY_LIST_3(item, name) RELAY_LIST_2(item, name), item(name, 2)
#define RELAY_LIST_4(item, name) RELAY_LIST_3(item, name), item(name, 3)
#define RELAY_LIST_5(item, name) RELAY_LIST_4(item, name), item(name, 4)
#define RELAY_LIST_6(item, name) RELAY_LIST_5(item, name), item(name, 5)
#define RELAY_LIST_7(item, name) RELAY_LIST_6(item, name), item(name, 6)
