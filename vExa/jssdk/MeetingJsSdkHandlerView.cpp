#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetMeetingView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetMeetingView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetGalleryPage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetGalleryPage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetGalleryOrderList(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
