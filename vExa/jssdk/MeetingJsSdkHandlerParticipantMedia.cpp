#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cToggleParticipantMediaAudio(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cToggleParticipantMediaVideo(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetIncomingParticipantAudioState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetIncomingParticipantAudioState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cTakeMyPhoto(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cTakeParticipantPhoto(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
