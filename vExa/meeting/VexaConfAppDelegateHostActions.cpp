#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

int32_t VexaConfAppDelegate::CheckWaitingRoomSupported() {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::IsWaitingRoomEnabled() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::SetWaitingRoomState(bool on) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::IsWaitingRoomLocked() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::LeaveConference() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::MakeHost(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ChangeParticipantScreenName(const Text& screenName, uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetWaitingRoomUserName(uint32_t userId, Text& screenName) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetWaitingRoomUserNameEx(uint32_t userId, Text& screenName, bool joined) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::HandleAttendeesToSpeak(bool allow, const std::set<Text>& participantUUIDs) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::ExpelWebinarAttendees(const std::set<Text>& participantUUIDs) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::CanControlCloudRecording() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetCloudRecordingStatus() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsLocalRecording() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::AllowParticipantToRecord(uint32_t userId, bool allow) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetWebinarAttendeeParticipantUUID(uint32_t nodeId, Text& participantUUID) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::CheckCanAllowParticipantToRecord(uint32_t userId, uint32_t& recordingState, Text& screenName) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CheckCanSpotlightParticipant(uint32_t userId) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::IsPinningUnavailable() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CheckPinState() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::CheckWaitingRoomParticipantAction(const Text& participantUUID, bool put, uint32_t& userId,
                                                               Text& screenName) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::GetWaitingRoomParticipants(std::vector<WaitingRoomParticipant>& participants) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsWaitingRoomSupported() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::AdmitOrPutParticipantToWaitingRoom(const Text& participantUUID, bool put) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::PromoteToPanelist(uint32_t attendeeNodeId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ChangeToAttendee(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetWebinarAttendeeId(const Text& participantUUID, uint32_t& nodeId) {
  return UNBUILT(false);
}

}  // namespace quol_apps
