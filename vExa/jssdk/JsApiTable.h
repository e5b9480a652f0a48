// Every API that a page can call, and the function that serves it.
#pragma once

#include <span>

#include "platform/KorString.h"

namespace quol_apps {

class ApiCall;

// Apps may call the meeting's APIs in a meeting only.
enum class JsApiFamily { kCommon, kPreMeeting, kMeeting };

// A call that acts on its web view, shows the user something to answer, or starts what only the page's end would stop,
// is refused once its page is gone. Every other one is carried out: a page may well ask for something and close.
enum class JsApiNeed { kNothing, kNeedsPage };

struct JsApi {
  const char* name;
  JsApiFamily family;
  int (*body)(ApiCall&);
  JsApiNeed need = JsApiNeed::kNothing;
};

std::span<const JsApi> AllJsApis();
// Null for a name that there is not; case counts.
const JsApi* FindJsApi(const Text& name);
// For a call whose arguments are no JSON object.
void LogUnreadableArguments(const Text& api);

}  // namespace quol_apps
