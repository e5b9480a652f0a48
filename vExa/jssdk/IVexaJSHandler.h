// Who answers page calls: the module's own dispatcher, and any handler that the host registers under a module name.
// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include "platform/KorString.h"

namespace quol_apps {

struct JsApiCallInfo;

class IVexaJSHandler {
 public:
  virtual ~IVexaJSHandler() = default;
  // Answers at once or later, through IVexaJSRegister::SetJsSdkCallResult with this very request id.
  virtual void OnCallJsSdkApi(const Text& requestId, const JsApiCallInfo& call) = 0;
};

}  // namespace quol_apps
