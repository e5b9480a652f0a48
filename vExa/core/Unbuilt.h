// Marks an operation that is declared and not built yet.
#pragma once

namespace quol_apps {

void ReportUnbuilt(const char* operation);

}  // namespace quol_apps

// Answers the failed or neutral result that callers understand, and says so once in the log.
#define UNBUILT(...)                                                                     \
  ([](const char* operation) {                                                           \
    static const bool once = (::quol_apps::ReportUnbuilt(operation), true);              \
    (void)once;                                                                          \
  }(__func__),                                                                           \
   __VA_ARGS__)
