// The outcome of one call of a page.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

struct JsSdkApiResult {
  JsSdkApiResult() : errCode(10001) {}  // of a call that nobody served
  JsSdkApiResult(int32_t code, Text result, Text extraErrMsg)
      : errCode(code), result(std::move(result)), extraErrMsg(std::move(extraErrMsg)) {}

  int32_t errCode;   // 0 for success, else one of the page API's codes
  Text result;       // JSON text for the page, may be empty
  Text extraErrMsg;  // follows the code's own message in the reply
};

}  // namespace quol_apps
