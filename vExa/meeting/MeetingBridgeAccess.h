// What every event of the bridge needs. Ask for each anew after a call that may have left the module: the meeting's helper
// can be gone by then.
#pragma once

#include "platform/meeting/ConfManager.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

inline VexaServiceHelperConf* GetConfServiceHelper() { return VexaInterfaceImpl::GetMeetingHelper(); }
inline HostPtr<IVexaServiceUISink> GetMeetingUI() {
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  return helper ? helper->GetVexaUISink() : nullptr;
}

}  // namespace quol_apps
