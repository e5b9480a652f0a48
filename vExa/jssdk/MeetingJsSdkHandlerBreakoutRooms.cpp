#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cCreateBreakoutRooms(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cConfigureBreakoutRooms(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cOpenBreakoutRooms(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cCloseBreakoutRooms(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetBreakoutRoomList(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAddBreakoutRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDeleteBreakoutRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRenameBreakoutRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAssignParticipantToBreakoutRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cChangeBreakoutRoom(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cBroadcastVoiceToBreakoutRooms(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
