// Every API that a page can call, and the function that serves it.
#pragma once

#include <span>

#include "platform/KorString.h"
#include "vExa/jssdk/JsApiTraits.h"

namespace quol_apps {

class Answered;
class ApiCall;

// Apps may call the meeting's APIs in a meeting only.
enum class JsApiFamily { kCommon, kPreMeeting, kMeeting };

struct JsApi {
  const char* name;
  JsApiFamily family;
  Answered (*body)(ApiCall&);
  JsApiTrait traits = JsApiTrait::kPlain;
  // Runs once the user has agreed, or the host has carried the call out. A consent without it fails the call.
  Answered (*afterwards)(ApiCall&) = nullptr;
};

std::span<const JsApi> AllJsApis();
// Null for a name that there is not; case counts.
const JsApi* FindJsApi(const Text& name);
// For a call whose arguments are no JSON object.
void LogUnreadableArguments(const Text& api);

}  // namespace quol_apps
