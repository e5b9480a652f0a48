// What apps draw over my camera's picture; two actions on a participant who is known by UUID, and two on media streams.
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

// One bit in a word of switches; the others have no influence on the answer.
bool VexaConfAppDelegate::IsLayersApiV1Enabled() {
  return (CurrentDetails().apiSwitches & MeetingDetailsInfo::kLayersApis) != 0;
}

// Only prepares the rendering, at level 1 or 2. Starting it is a call of its own,
// StartControllerModeRendering.
bool VexaConfAppDelegate::RunRenderingContextForControllerMode(bool hiRes) {
  constexpr uint32_t kStandard = 1, kHighResolution = 2;
  return GetRenderingObject().Call(&IRendering::Prepare, hiRes ? kHighResolution : kStandard);
}

// True says only that the call was made. Whether rendering is really going on must be asked with
// IsRenderingContextRunning; the same holds for the stop below.
bool VexaConfAppDelegate::StartControllerModeRendering() {
  GetRenderingObject().Call(&IRendering::StartRendering);
  return true;
}

bool VexaConfAppDelegate::StopRenderingContextForControllerMode() {
  GetRenderingObject().Call(&IRendering::StopRendering);
  return true;
}

bool VexaConfAppDelegate::IsRenderingContextRunning() { return GetRenderingObject().Call(&IRendering::IsRendering); }

bool VexaConfAppDelegate::DrawWebView(int32_t zIndex, const Rect64& place) {
  return GetRenderingObject().Call(&IRendering::DrawWebView, zIndex, place);
}
bool VexaConfAppDelegate::ClearWebViewRendering() { return GetRenderingObject().Call(&IRendering::ClearWebView); }

bool VexaConfAppDelegate::DrawImage(const CameraImageDescriptor& image, uint32_t descriptorSize, int32_t zIndex,
                                    const Text& imageId) {
  return GetRenderingObject().Call(&IRendering::DrawImage, image, descriptorSize, zIndex, imageId);
}
// Takes the imageId that was given to DrawImage, so a page must keep it to be able to remove that
// picture again.
bool VexaConfAppDelegate::ClearImage(const Text& imageId) {
  return GetRenderingObject().Call(&IRendering::ClearImage, imageId);
}

bool VexaConfAppDelegate::DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const Rect64& place) {
  return GetRenderingObject().Call(&IRendering::DrawParticipant, userId, zIndex, mirroring, place);
}
bool VexaConfAppDelegate::ClearParticipant(uint32_t userId) {
  return GetRenderingObject().Call(&IRendering::ClearParticipant, userId);
}

bool VexaConfAppDelegate::DrawScreen(uint32_t userId, const ScreenDrawRecord& screen) {
  // Rect64 takes the right and bottom edges, not a size: x 100 and width 640 give a right edge of
  // 740. The coordinates are widened before the addition, so that a large x plus a large width is
  // summed in 64 bits and can't overflow a narrower type.
  const Rect64 place{screen.x, screen.y, int64_t{screen.x} + screen.width, int64_t{screen.y} + screen.height};
  return GetRenderingObject().Call(&IRendering::DrawScreen, userId, screen.zIndex, screen.fill, place);
}
bool VexaConfAppDelegate::ClearScreen(uint32_t userId) {
  return GetRenderingObject().Call(&IRendering::ClearScreen, userId);
}

bool VexaConfAppDelegate::RemoveParticipantByUUID(const Text& participantUUID) {
  uint32_t userId = 0;
  // The host can't be removed this way. The id has to be looked up first, because the host test
  // and the command both work by user id; false does not tell which of the two conditions failed.
  if (!GetVisibleUserIdByParticipantUUID(participantUUID, userId) || IsUserHost(userId)) return false;
  return GetCurrentConfInst().Call(&IConfInst::RemoveUser, userId);
}

bool VexaConfAppDelegate::SendKeypadControlsByUUID(const Text& participantUUID, int32_t keypadCode) {
  uint32_t userId = 0;
  if (!GetVisibleUserIdByParticipantUUID(participantUUID, userId)) return false;
  // The keypad code comes before the user id here, the reverse of this method's own order.
  return GetMyConfStatus().Call(&IConfLocalStatus::SendKeypad, keypadCode, userId);
}

bool VexaConfAppDelegate::UpdateLvsxAppStatus(const Text& appId, uint32_t appInstId, uint32_t state) {
  return GetMeetingApp().Call(&IMeetingApp::SetLvsxState, appId, appInstId, state);
}

bool VexaConfAppDelegate::GetLvsxAANList(std::vector<LvsxAppStatusInfo>& reports) {
  HostPtr app = GetMeetingApp();
  // The caller's list is replaced, not added to. The answer says whether there was a meeting app
  // to ask, so true with an empty list means that there are no reports.
  reports = app.Call(&IMeetingApp::LvsxReports);
  return static_cast<bool>(app);
}

}  // namespace quol_apps
