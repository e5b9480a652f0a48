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
inline IConfAppDelegate* Meeting() { return VexaInterfaceImpl::GetConfAppDelegate(); }  // null in the main client
inline IPtAppDelegate* MainClient() { return VexaInterfaceImpl::GetPtAppDelegate(); }   // null in a meeting's process

}  // namespace quol_apps
