// Every API that a page can call, and the function that serves it.
#pragma once

#include <span>

#include "platform/KorString.h"

namespace quol_apps {

class ApiCall;

// Apps may call the meeting's APIs in a meeting only.
enum class JsApiFamily { kCommon, kPreMeeting, kMeeting };

struct JsApi {
  const char* name;
  JsApiFamily family;
  int (*body)(ApiCall&);
};

std::span<const JsApi> AllJsApis();
// Null for a name that there is not; case counts.
const JsApi* FindJsApi(const Text& name);

}  // namespace quol_apps
