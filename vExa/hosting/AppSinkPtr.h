#pragma once

#include "vExa/core/SinkSlot.h"
#include "vExa/hosting/IVexaSink.h"

namespace quol_apps {

// A view's sink on its way into a call. One that a shared pointer owns lives until the call has returned.
using AppSinkPtr = HostPtr<IVexaSink>;

}  // namespace quol_apps
