#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cGetMeetingParticipants(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetScreenName(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetParticipantScreenName(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAllowParticipantToRecord(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetMeetingParticipantsEmail(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveParticipant(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendKeypadControls(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxGetMeetingInviteesDetails(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
