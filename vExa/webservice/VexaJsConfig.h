// What the marketplace lets a page do that configured itself.
#pragma once

#include <cstdint>
#include <map>

#include "platform/KorString.h"
#include "vExa/core/JsApiControl.h"
#include "vExa/core/RunningApps.h"

namespace quol_apps {

struct VexaJsConfigResult {
  bool result = false;  // false: refused, with the reason in errorMsg and nothing else
  Text errorMsg;
  Text status;  // the app's authorisation status
  bool upgradable = false;
  VexaJsApiList notSupportApis;
  VexaJsApiList skipSdkApiCheckApis;
  JsApiControl defaultControl;
  Text product;
  int64_t featureOption = 0;
  std::map<Text, JsApiControl> apiControls;
  Text launchOrigin;
  Text unfurlingUrl;
  int32_t fromAppContext = 0;  // came along with an app context, unasked
  Text routingUrl;
};

}  // namespace quol_apps
