#pragma once

#include <memory>

#include "vExa/core/ModuleLock.h"
#include "vExa/hosting/IVexaSink.h"

namespace quol_apps {

// A host's sink on its way into a call. The host may drop the sink from another thread while it is being called; one that a
// shared pointer owns then lives until the call has returned.
class AppSinkPtr : public HostPtr<IVexaSink> {
 public:
  AppSinkPtr(IVexaSink* sink = nullptr)
      : HostPtr<IVexaSink>(sink), alive_(sink ? sink->weak_from_this().lock() : nullptr) {}

 private:
  std::shared_ptr<IVexaSink> alive_;
};

}  // namespace quol_apps
