#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::IsMultiConfStateThree() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMeetingKindOne() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMeetingKindThree() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasMeetingDetails() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsInGreenRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsInNewBreakoutRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsIdInMeetingList(uint32_t instType, uint32_t id) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMeetingManageable() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasMyAuthFlag() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsLoggedIn() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::PromptLogin() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetLoginAccountId() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMeetingAccountText() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::HasMeetingAuthFlag() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMyScreenName() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMyParticipantUUID() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMyAccountUserId() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::ReservedText40() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMyJid() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsMyselfHost() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsInWaitingRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasHostPrivilege() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasMyCoHostPrivilege() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::Reserved47() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetMyUserId() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::GetMyVideoStatus(uint32_t& videoOn, uint32_t& hasVideoSource) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMyAudioStatus(uint32_t& muted, uint32_t& audioConnected) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMainMeetingUUID() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsFollowHostsVideoOrder() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMeetingInfoText() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::GetMeetingStateCode() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::HasMeetingStateFlag() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetConfInstType() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::HasConfInstFlags() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMeetingInfoFlag() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsOriginalHostCurrentHost() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMyselfInMainMeeting(uint32_t userId) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMyUserInfoText() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMyAvatarPath() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetUserMeetingToken() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::GetMeetingOptionValue() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetMyAppActionMask(bool inWebinar) {
  return UNBUILT(0);
}

VexaUserRecordPtr VexaConfAppDelegate::GetMeetingUserRecord() {
  return UNBUILT(VexaUserRecordPtr());
}

uint32_t VexaConfAppDelegate::GetMeetingAppServiceState() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsMeetingEnvReady() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetConfMgrText() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::QueryMeetingAppFlag(uint32_t value) {
  return UNBUILT(0);
}

Text VexaConfAppDelegate::GetMeetingNumber() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMeetingTopic() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetMeetingUUID() {
  return UNBUILT(Text());
}

Text VexaConfAppDelegate::GetBreakoutRoomId() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsMeetingJoinUrlAvailable() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMeetingJoinUrl() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::GetMeetingOwnerUserId() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsWebinar() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsAutoOpenBlocked() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsWebinarAttendee() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetShareInfoAttr() {
  return UNBUILT(Text());
}

VexaUserRecordPtr VexaConfAppDelegate::GetMeetingAppRecord() {
  return UNBUILT(VexaUserRecordPtr());
}

bool VexaConfAppDelegate::IsUserMeetingTokenEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMeetingOptionEnabled() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetConfStatus() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::GetMyMeetingUserToken(uint32_t& requestNumber) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetMyUserStateCode() {
  return UNBUILT(0);
}

int32_t VexaConfAppDelegate::GetMeetingLanguages(std::set<Text>& languages) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::HasGuestUserInMeeting() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsExternalUser() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsValidJoinMeetingLink(const Text& url) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsOriginalHost() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetMyUserNodeId() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::GetMeetingModeFlag() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMyAvatarUrl() {
  return UNBUILT(Text());
}

Kor::Time VexaConfAppDelegate::GetMeetingStartTime() {
  return UNBUILT(Kor::Time());
}

bool VexaConfAppDelegate::IsLvsxAutoOpenAllowed() {
  return UNBUILT(false);
}

std::vector<int64_t> VexaConfAppDelegate::GetAppFeatureOptions() {
  return UNBUILT(std::vector<int64_t>());
}

}  // namespace quol_apps
