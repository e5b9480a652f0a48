#include "vExa/meeting/VexaMeetingBridgeMgr.h"

#include "vExa/core/Unbuilt.h"

namespace quol_apps {

struct VexaMeetingBridgeMgr::Bridge {};

VexaMeetingBridgeMgr::VexaMeetingBridgeMgr() = default;

VexaMeetingBridgeMgr& VexaMeetingBridgeMgr::GetInstance() {
  static VexaMeetingBridgeMgr* instance = new VexaMeetingBridgeMgr;
  return *instance;
}

bool VexaMeetingBridgeMgr::LoadMeetingBridgeModule() { return UNBUILT(false); }
bool VexaMeetingBridgeMgr::UnloadMeetingBridgeModule() { return UNBUILT(true); }
void VexaMeetingBridgeMgr::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) { UNBUILT((void)0); }
void VexaMeetingBridgeMgr::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) { UNBUILT((void)0); }
void VexaMeetingBridgeMgr::AddMultiConfInsSinkHandler(uint32_t instType) { UNBUILT((void)0); }
void VexaMeetingBridgeMgr::RemoveMultiConfInsSinkHandler(uint32_t instType) { UNBUILT((void)0); }
HostPtr<IMeeting> VexaMeetingBridgeMgr::GetActiveMeeting() const { return UNBUILT(nullptr); }
HostPtr<IMeeting> VexaMeetingBridgeMgr::GetMeetingByConfInstType(uint32_t instType) const { return UNBUILT(nullptr); }
HostPtr<IBusinessHelper> VexaMeetingBridgeMgr::GetGlobalBusinessHelper() const { return UNBUILT(nullptr); }

}  // namespace quol_apps
