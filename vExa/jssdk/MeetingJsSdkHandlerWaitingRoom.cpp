#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cGetWaitingRoomState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetWaitingRoomState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cPutParticipantToWaitingRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAdmitParticipantFromWaitingRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetWaitingRoomParticipants(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveWebinarAttendees(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAllowAttendeesToSpeak(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDisallowAttendeesToSpeak(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxPromoteToPanelist(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxChangeToAttendee(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
