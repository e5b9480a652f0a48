// Shows what is left to the module's worker loop: none of it happens while this keeps the loop busy.
#pragma once

#include <future>

#include "tests/support/Host.h"

namespace tests {

class BusyWorker {
 public:
  explicit BusyWorker(Host& host) {
    host.RegisterApi("busy", "wait", [end = mEnd.get_future().share()](auto&...) { end.wait(); });
    host.OpenPage({.appId = "busy"}).Call("wait", {}, "busy");
  }
  ~BusyWorker() { mEnd.set_value(); }

 private:
  std::promise<void> mEnd;
};

}  // namespace tests
