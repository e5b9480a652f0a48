#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace quol_apps {

bool VexaConfAppDelegate::LoadMeetingBridgeModule() { return VexaMeetingBridgeMgr::GetInstance().LoadMeetingBridgeModule(); }

bool VexaConfAppDelegate::UnloadMeetingBridgeModule() {
  return VexaMeetingBridgeMgr::GetInstance().UnloadMeetingBridgeModule();
}

void VexaConfAppDelegate::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  VexaMeetingBridgeMgr::GetInstance().AddMeetingBridgeEventSink(sink);
}

void VexaConfAppDelegate::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  VexaMeetingBridgeMgr::GetInstance().RemoveMeetingBridgeEventSink(sink);
}

}  // namespace quol_apps
