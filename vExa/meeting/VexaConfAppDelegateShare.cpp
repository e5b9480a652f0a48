#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::NotifyTextToImageDone() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::SendMeetingChatMessage(const Text& message, const Text& sessionId, const Text& threadId,
                                                    uint32_t receiverNodeId, Text& messageId, Text& channelId) {
  return UNBUILT(10001);
}

uint32_t VexaConfAppDelegate::GetMeetingChatOption() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsMeetingEmailQueryEnabled() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMeetingChatSessionId() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsAnyoneSharing() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMeetingChatBlocked() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasVideoFilter() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsCollaborationEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UpdateMeetingAttr(const Text& shareInfoAttr) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetOrClearMeetingAppRecord(const Text& collaborationAttr, bool clear) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsAskToStartVideoDisallowed() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SendIpcToPt(int32_t messageType, const Text& json) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetRenderSize(uint32_t& width, uint32_t& height) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsImmersiveViewOn() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMeetingAppOption() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetCollaborationData(uint32_t kind, MeetingCollaborationRecord& record) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UploadMeetingFile(const Text& filePath, uint32_t receiverId, uint32_t target, Text& uploadId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RequestVirtualBackgroundDownload(const Text& url, const Text& filePath, uint32_t algorithm,
                                                           uint32_t generateKey, uint32_t senderId, uint32_t myUserId,
                                                           Text& downloadId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::TakeParticipantPhoto(const Text& photoMessage, uint32_t receiverId) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetImmersiveViewCutout() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::SendAppInvitationToUser(const VexaShareInfo& invitation, const Text& notice, uint32_t chatMsgType,
                                                  uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMeetingAppSetting(uint32_t selector) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsSharingComputerAudio() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsScreenShareRunning() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetUserAudioValue(uint32_t userId, uint32_t reserved, float volume) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsUserSharing(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsActiveSharer(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetShareAudioMono(bool mono) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetShareAudioMono(bool& mono) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSharerParticipantUUID(uint32_t userId, Text& participantUUID) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetMeetingChatChannelId() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::GetShareCount() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::CanShareApp() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSelectedItemName(Text& name) {
  return UNBUILT(false);
}

HostPtr<IMediaPipe> VexaConfAppDelegate::GetMediaPipe() {
  return UNBUILT(HostPtr<IMediaPipe>());
}

bool VexaConfAppDelegate::SendVexaCmdMessage(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsLeaderShipModeOn() {
  return UNBUILT(false);
}

std::map<uint32_t, CollaborateEntry> VexaConfAppDelegate::GetMeetingAppOwnerMap() {
  return UNBUILT(std::map<uint32_t, CollaborateEntry>());
}

CollaborateEntry VexaConfAppDelegate::GetMyMeetingAppOwnerEntry(uint32_t& shareSourceId) {
  return UNBUILT(CollaborateEntry());
}

bool VexaConfAppDelegate::RequestThirdPartyDocCollaborationCredentials(uint32_t shareSourceId,
                                                                       const std::vector<uint32_t>& nodeIds) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::NotifyMeetingAppUser(uint32_t userId) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::NotifyThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId,
                                                                      const std::vector<uint32_t>& nodeIds,
                                                                      const Text& documentUrl, bool granted,
                                                                      const Text& reason) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SendTelemetryEvent(const VBTelemetryEvent& event) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetSharerUserId(uint32_t shareSourceId) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetSharerUserIdBySource(uint32_t source) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetFirstShareSourceOfUser(uint32_t userId) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetShareIdBySource(uint32_t source) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::DrawWebView(int32_t zIndex, const Rect64& place) {
  return UNBUILT(false);
}

void VexaConfAppDelegate::UpdateUserAuthorizerUserName(uint32_t instanceIndex, std::vector<LvsxAANAppInfo>& apps) {
  UNBUILT((void)0);
}

void VexaConfAppDelegate::WriteLvsxDiagLogToMeeting(const Text& tag, const Text& line) {
  UNBUILT((void)0);
}

}  // namespace quol_apps
