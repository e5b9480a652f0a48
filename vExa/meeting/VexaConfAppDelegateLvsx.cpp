#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::GetLvsxAppInstanceList(std::vector<LvsxAppInstanceEntry>& instances) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetLvsxMeetingOption() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetMyLvsxUserValue() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::RequestLvsxPermission(const Text& appId, uint32_t appFeatureOptions) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::RespondLvsxAppRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions,
                                                uint32_t answer) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetLvsxPermissionMode() {
  return UNBUILT(0);
}

void VexaConfAppDelegate::SetLvsxPermissionMode(uint32_t mode) {
  UNBUILT((void)0);
}

uint32_t VexaConfAppDelegate::GetUserNodeIdInActiveMeeting(uint32_t userId) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetLvsxMeetingFlag() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::IsLvsxFeatureEnabled() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetMyNodeIdInActiveMeeting() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetLvsxAppAccessState() {
  return UNBUILT(0);
}

std::vector<LvsxAppListEntry> VexaConfAppDelegate::GetLvsxAppList() {
  return UNBUILT(std::vector<LvsxAppListEntry>());
}

bool VexaConfAppDelegate::GetLvsxAppStartModes(LvsxAppStartModes& modes) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetUserLvsxOwnerState(uint32_t nodeId) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetLvsxInstanceCount() {
  return UNBUILT(0);
}

std::vector<Text> VexaConfAppDelegate::GetLvsxAutoOpenAppIds() {
  return UNBUILT(std::vector<Text>());
}

bool VexaConfAppDelegate::IsAANSummaryAvailable() {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetAANState() {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::SetAANState(uint32_t value) {
  return UNBUILT(0);
}

uint32_t VexaConfAppDelegate::GetMainMeetingNodeIdByUserId(uint32_t userId) {
  return UNBUILT(0);
}

}  // namespace quol_apps
