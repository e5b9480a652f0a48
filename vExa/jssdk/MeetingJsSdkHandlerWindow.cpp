#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cExpandApp(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cConnect(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxHideWebview(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxDiscoverApps(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxPromptLogin(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
