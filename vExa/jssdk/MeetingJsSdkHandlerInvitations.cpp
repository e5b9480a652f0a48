#include "vExa/core/Unbuilt.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cShareApp(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitationToMeetingOwner(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitation(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendAppInvitationToAllParticipants(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cPromptShareScreen(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cStopShareScreen(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cShowMeetingInvitationDialog(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendMessage(ApiCall&) { return UNBUILT(1); }

uint32_t MeetingJsSdkHandler::CanSendAppInvitation(const Text& appId) const {
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  if (!meeting) return 0;
  const bool inWebinar = !appId.IsEmpty() && meeting->IsWebinar();
  return meeting->GetMyAppActionMask(inWebinar && QuolAppDataCache::GetInstance()->IsPushAppEnabled(appId, 1));
}

}  // namespace quol_apps
