#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cAddParticipantPins(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveParticipantPins(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAddParticipantSpotlight(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveParticipantSpotlights(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetParticipantSpotlights(ApiCall&) { return UNBUILT(1); }

void MeetingJsSdkHandler::HandlePendingSpotlightReq() { (void)UNBUILT(0); }

}  // namespace quol_apps
