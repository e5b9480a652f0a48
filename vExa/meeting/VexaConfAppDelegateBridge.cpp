#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::LoadMeetingBridgeModule() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UnloadMeetingBridgeModule() {
  return UNBUILT(false);
}

void VexaConfAppDelegate::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  UNBUILT((void)0);
}

void VexaConfAppDelegate::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  UNBUILT((void)0);
}

}  // namespace quol_apps
