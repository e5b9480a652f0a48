/*
 * Writes one failure line to the log for each call.
 */
#include "vExa/core/Unbuilt.h"

#include "vExa/core/Log.h"

namespace quol_apps {

void ReportUnbuilt(const char* operation) { Log(kLogFailure, operation) << " is not built yet"; }

}  // namespace quol_apps
