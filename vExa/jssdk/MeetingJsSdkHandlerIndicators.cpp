#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetDynamicIndicator(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cExtendDynamicIndicator(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetDynamicIndicator(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveDynamicIndicator(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetDynamicIndicatorStyle(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
