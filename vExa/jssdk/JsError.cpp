/*
 * Expands the shared error list into switch cases, so two entries with equal codes cannot compile.
 */
#include "vExa/jssdk/JsError.h"

namespace quol_apps::JsError {

const char* TextOf(int32_t code) {
  switch (code) {
#define JS_ERROR(code, name, text) \
  case code:                       \
    return text;
#include "vExa/jssdk/JsErrorList.inc"
#undef JS_ERROR
    default:
      return "";
  }
}

}  // namespace quol_apps::JsError
