#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::GetUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetUserCount() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::GetUserInfoByParticipantUUID(const Text& participantUUID, MeetingUserInfo& info) {
  return UNBUILT(false);
}

std::vector<MeetingParticipantInfo> VexaConfAppDelegate::GetParticipantList(uint32_t mode,
                                                                            const std::vector<uint32_t>& userIds) {
  return UNBUILT(std::vector<MeetingParticipantInfo>());
}

std::vector<MeetingParticipantInfo> VexaConfAppDelegate::GetWebinarAttendeeList() {
  return UNBUILT(std::vector<MeetingParticipantInfo>());
}

bool VexaConfAppDelegate::ConvertUserIdForConfInst(uint32_t instType, uint32_t inMainMeeting, uint32_t userId,
                                                   uint32_t& converted) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMyself(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetParticipantUUIDByUserId(uint32_t userId, Text& participantUUID) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ResolveUserId(uint32_t userId, uint32_t& resolved) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetUserByParticipantUUID(const Text& participantUUID, Text& screenName, uint32_t& userId) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetUserScreenName(uint32_t userId) {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::GetUserEmailText(uint32_t userId, Text& email) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetParticipantCount() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsUserAudioConnected(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserHost(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserCoHost(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasUserCoHostPrivilege(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserAttendeeByConf(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserAttendeeByMeeting(uint32_t userId) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetUserRole(uint32_t userId) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsUserWebinarAttendee(uint32_t userId) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetParticipantUUIDOrMine(uint32_t userId) {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::GetMeetingOwnerIfHost(uint32_t& userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserInOtherRoom(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserUnavailable(uint32_t userId) {
  return UNBUILT(false);
}

HostPtr<IConfUserList> VexaConfAppDelegate::GetUserList() {
  return UNBUILT(HostPtr<IConfUserList>());
}

bool VexaConfAppDelegate::HasOtherPanelist() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsAloneInMeeting() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsParticipantUUIDInMeeting(const Text& participantUUID) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsValidUserIdText(const Text& text) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVisibleUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetUserIdByParticipantUUIDInRoom(const Text& participantUUID, uint32_t& userId) {
  return UNBUILT(false);
}

float VexaConfAppDelegate::GetUserAudioLevel(uint32_t userId) {
  return UNBUILT(0.0f);
}

bool VexaConfAppDelegate::FindParticipantUUID(uint32_t userId, Text& participantUUID) {
  return UNBUILT(false);
}

std::vector<MeetingInviteeInfo> VexaConfAppDelegate::GetMeetingInviteesList() {
  return UNBUILT(std::vector<MeetingInviteeInfo>());
}

bool VexaConfAppDelegate::GetUserByUserEncEmail(const Text& encryptedEmail, std::vector<uint32_t>& nodeIds) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetEncEmailByUserId(uint32_t userId, Text& encryptedEmail) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetConfUserIdByUserId(uint32_t userId, Text& confUserId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetEncEmailByConfUserID(const Text& confUserId, Text& encryptedEmail) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsEmailInMeetingList(const Text& email) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetBotRelatedUserName(uint32_t userId) {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsSameUser(uint32_t nodeId, uint32_t otherNodeId) {
  return UNBUILT(false);
}

}  // namespace quol_apps
