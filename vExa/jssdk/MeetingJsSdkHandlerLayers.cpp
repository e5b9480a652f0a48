#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/launcher/CachedRecords.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cRunRenderingContext(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cCloseRenderingContext(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDrawImage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cClearImage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDrawParticipant(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cClearParticipant(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDrawWebView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cClearWebView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cDrawScreen(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cClearScreen(ApiCall&) { return UNBUILT(1); }

RenderingMode ParseRenderingContextMode(const Text& view) {
  if (view == "immersive") return RenderingMode::Immersive;
  if (view == "camera") return RenderingMode::Camera;
  return RenderingMode::None;
}

}  // namespace quol_apps
