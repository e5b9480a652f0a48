#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cStartCollaborate(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cEndCollaborate(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cJoinCollaborate(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cLeaveCollaborate(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cStartCollaborateSidecar(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cEndCollaborateSidecar(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxConfirmCollaborate(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxSystemBrowserCollaboration(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxGetCollaborateButtonState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxSetCollaborateButtonState(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetCollaborateContext(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxStartFileScreenShare(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxStartFileCollaboration(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cQxAddParticipantToCollaboration(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
