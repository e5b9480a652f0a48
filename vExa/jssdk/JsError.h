// The codes with which a page's call ends, and their texts.
#pragma once

#include <cstdint>

namespace quol_apps::JsError {

enum Code : int32_t {
  Ok = 0,
#define JS_ERROR(code, name, text) name = code,
#include "vExa/jssdk/JsErrorList.inc"
#undef JS_ERROR
};

// Empty for a code without a text of its own: the answer then consists of what the handler adds. The texts of
// TooManySpotlights and TooFewPanelists hold a "%d" for the limit.
const char* TextOf(int32_t code);

inline constexpr int32_t kFirstWarning = 40001;
constexpr bool IsWarning(int32_t code) { return code >= kFirstWarning; }

}  // namespace quol_apps::JsError
