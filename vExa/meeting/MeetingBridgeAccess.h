// What every event of the bridge needs. Ask for each anew after a call that may have left the module: the meeting's helper
// can be gone by then.
#pragma once

#include <functional>
#include <utility>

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

// Call the meeting's helper, or its apps with access to content, if there is one at this moment.
using Helper = VexaServiceHelperConf;
template <class Operation, class... A>
void CallHelper(Operation operation, A&&... arguments) {
  ModuleLock::Hold hold;
  if (Helper* helper = GetConfServiceHelper()) std::invoke(operation, *helper, std::forward<A>(arguments)...);
}
template <class Operation, class... A>
void CallContentApps(Operation operation, A&&... arguments) {
  ModuleLock::Hold hold;
  if (Helper* helper = GetConfServiceHelper())
    std::invoke(operation, helper->AppsWithContent(), std::forward<A>(arguments)...);
}

}  // namespace quol_apps
