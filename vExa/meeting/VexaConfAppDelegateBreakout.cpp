#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::IsInBreakoutRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsNewBreakoutRoomEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMyselfHostOrHasPrivilege() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanViewBreakoutRoomParticipants() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsBOJsApiEnabled() {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetDefaultBreakoutRoomName() {
  return UNBUILT(Text());
}

uint32_t VexaConfAppDelegate::GetMaxBreakoutRoomCount() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetBreakoutRoomCount() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetBreakoutRoomCapacity() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetBreakoutParticipantState(const Text& participantUUID) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::CanListBreakoutRooms() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsBreakoutRoomsNotOpen() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::AddUserToClassicBreakoutRoom(const Text& roomId, const Text& participantUUID) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetBreakoutRoomUserList(const Text& roomId, std::vector<Text>& participantUUIDs) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UpdateClassicBreakoutRoom(const Text& roomId, const Text& name,
                                                    const std::vector<Text>& participantUUIDs) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RemoveUserFromClassicBreakoutRoom(const Text& participantUUID, const Text& roomId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::FindClassicBreakoutRoomOfUser(const Text& participantUUID, Text& roomId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanAssignClassicBreakoutUser(const Text& participantUUID) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::JoinBreakoutRoom(const Text& roomId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::LeaveBreakoutRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanBroadcastVoiceToBreakoutRooms() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::JoinAssignedBreakoutRoom() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetBreakoutRoomsJson(uint32_t roomCount, Text& json) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::AssignParticipantToBreakoutRoom(const Text& roomId, const Text& participantUUID) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::CanManageBreakoutRooms() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsDynamicIndicatorEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanSetDynamicIndicator() {
  return UNBUILT(false);
}

}  // namespace quol_apps
