// The outcome of an app's authorisation, and the marketplace's word on how one goes on.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

struct AuthResultInfo {
  bool result = true;  // false: cancelled
  Text clientId;       // the authorised app
  Text reason;
  Text code;
  Text state;
  Text redirectUri;
  Text targetUrl;
  Text authWebviewId;  // where the authorisation ran
};

struct VexaAuthInfo {
  Text appId;
  int32_t launchMode = -1;
  Text installUrl;
  Text code;
  Text state;
  Text redirectUrl;
  Text webviewId;  // the page that asked
  Text curUrl;     // where it stood then; empty when the user opened the app
};

}  // namespace quol_apps
