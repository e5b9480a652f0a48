#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cStartLVSX(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cStopLVSX(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cPauseLVSX(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cResumeLVSX(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetLVSXStatus(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
