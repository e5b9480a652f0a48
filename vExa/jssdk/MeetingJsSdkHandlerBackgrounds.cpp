#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetVirtualBackgrounds(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetVirtualBackgroundData(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetCurrentVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDeleteVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAddVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cShareVirtualBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetSharedBackground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxLogVirtualBackgroundTelemetry(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetVirtualForeground(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveVirtualForeground(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
