#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace quol_apps {

bool VexaConfAppDelegate::LoadMeetingBridgeModule() { return VexaMeetingBridgeMgr::GetInstance().LoadMeetingBridgeModule(); }

// The rooms that a page may still wait for will not come, and the next meeting's are not its own.
bool VexaConfAppDelegate::UnloadMeetingBridgeModule() {
  ModuleLock::Hold hold;
  GiveUpWaitingForRooms();
  return VexaMeetingBridgeMgr::GetInstance().UnloadMeetingBridgeModule();
}

void VexaConfAppDelegate::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  VexaMeetingBridgeMgr::GetInstance().AddMeetingBridgeEventSink(sink);
}

void VexaConfAppDelegate::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  VexaMeetingBridgeMgr::GetInstance().RemoveMeetingBridgeEventSink(sink);
}

}  // namespace quol_apps
