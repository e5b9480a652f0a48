#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cQxSetMeetingSummaryStatus(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxGetMeetingSummaryStatus(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxSetMeetingQueryStatus(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxGetMeetingQueryStatus(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxSetMeetingQueryPrivilegeSetting(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxGetMeetingQueryPrivilegeSetting(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxMyMeetingQueryPrivileges(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
