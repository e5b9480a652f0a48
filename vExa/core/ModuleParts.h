// The module's parts under the short names by which its .cpp files call them. Ask anew after each call out: a service ends
// with its meeting.
#pragma once

#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"

namespace quol_apps {

inline VexaInterfaceImpl* Core() { return VexaInterfaceImpl::GetInstance(); }
inline QuolAppDataCache* Cache() { return QuolAppDataCache::GetInstance(); }
// Both are there in each process, where one of them finds nothing to ask, and null once the module has ended.
inline IConfAppDelegate* Meeting() { return VexaInterfaceImpl::GetConfAppDelegate(); }
inline IPtAppDelegate* MainClient() { return VexaInterfaceImpl::GetPtAppDelegate(); }

}  // namespace quol_apps
