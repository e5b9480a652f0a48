#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::IsLayersApiV1Enabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ClearWebViewRendering() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::StartControllerModeRendering() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RunRenderingContextForControllerMode(bool hiRes) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::StopRenderingContextForControllerMode() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::DrawImage(const CameraImageDescriptor& image, uint32_t descriptorSize, int32_t zIndex,
                                    const Text& imageId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ClearImage(const Text& imageId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const Rect64& place) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ClearParticipant(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::DrawScreen(uint32_t userId, const ScreenDrawRecord& screen) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ClearScreen(uint32_t userId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsRenderingContextRunning() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RemoveParticipantByUUID(const Text& participantUUID) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SendKeypadControlsByUUID(const Text& participantUUID, int32_t keypadCode) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UpdateLvsxAppStatus(const Text& appId, uint32_t appInstId, uint32_t state) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetLvsxAANList(std::vector<LvsxAppStatusInfo>& reports) {
  return UNBUILT(false);
}

}  // namespace quol_apps
