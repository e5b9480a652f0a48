#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cShareApp(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitationToMeetingOwner(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitation(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitationToAllParticipants(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cPromptShareScreen(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cStopShareScreen(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cShowMeetingInvitationDialog(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendMessage(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
