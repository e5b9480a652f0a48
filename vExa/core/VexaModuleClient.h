// The module as the client's message queue knows it.
#pragma once

#include "platform/MessageQueue.h"
#include "vExa/core/VexaModuleMgr.h"

namespace quol_apps {

inline constexpr const char* kModuleName = "com.quolus.module.vexa";
inline constexpr const char* kModuleInterface = "quolus.class.IVexaModuleAPI";

}  // namespace quol_apps
