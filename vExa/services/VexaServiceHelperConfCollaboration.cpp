// Using an app together, sharing it, and inviting to it.
#include "vExa/core/Unbuilt.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

bool VexaServiceHelperConf::UpdateOpenedAppMeetingAttr(const Text& appId) { return UNBUILT(false); }
int32_t VexaServiceHelperConf::InviteCollaboration(const Text& appId, bool end, bool confirmed) { return UNBUILT(0); }
bool VexaServiceHelperConf::CanCollaborate(const Text& appId) { return UNBUILT(false); }
int32_t VexaServiceHelperConf::LaunchAppInMeeting(const OpenAppParam& param, uint32_t kind, Text& requestId) {
  return UNBUILT(0);
}
bool VexaServiceHelperConf::GetShareInfoMeetingAttr(VexaShareInfoAttr& attr) { return UNBUILT(false); }
bool VexaServiceHelperConf::UpdateShareInfoMeetingAttr(const Text& appId, uint32_t kind) { return UNBUILT(false); }
bool VexaServiceHelperConf::IsCollaborateSupported() { return UNBUILT(false); }
bool VexaServiceHelperConf::GetCollaborativeAppsListInfo(std::vector<VexaHead>& known) { return UNBUILT(false); }
bool VexaServiceHelperConf::GetCollaborationData(uint32_t kind, VexaCollaborationData& data) { return UNBUILT(false); }
bool VexaServiceHelperConf::SendAppInvitationToAll(const VexaShareInfo& info, const Text& notice, uint32_t target) {
  return UNBUILT(false);
}
bool VexaServiceHelperConf::SendAppInvitationToIndividuals(uint32_t target, const VexaShareInfo& info, const Text& notice,
                                                           const std::vector<uint32_t>& userIds, std::vector<uint32_t>& failed) {
  return UNBUILT(false);
}
Text VexaServiceHelperConf::GetAppInvitationSentNotice() { return UNBUILT(Text()); }
void VexaServiceHelperConf::OnGetCollaborativeAppsListInfo(const std::vector<VexaHead>& apps) { (void)UNBUILT(0); }
void VexaServiceHelperConf::HandleMeetingAttr(const Text& appId, const Text& attr, const Text& collaborateUUID,
                                              bool success, int32_t code, uint32_t kind) {
  (void)UNBUILT(0);
}
VexaCollaborationData VexaServiceHelperConf::ParseCollaborationData(const MeetingCollaborationRecord& record) {
  return UNBUILT(VexaCollaborationData());
}
bool VexaServiceHelperConf::GetAnyCollaborationData(uint32_t& kind, VexaCollaborationData& data) { return UNBUILT(false); }
bool VexaServiceHelperConf::IsAppInCollaborationList(const Text& appId) { return UNBUILT(false); }
void VexaServiceHelperConf::SendCollaborateChangeEvent(const Text& appId, uint32_t action, const Text& collaborateUUID) {
  (void)UNBUILT(0);
}
void VexaServiceHelperConf::TriggerJsEventOnCollaborateChange(const Text& appId, uint32_t action) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnCollaborationSpecificStateChange() { (void)UNBUILT(0); }
bool VexaServiceHelperConf::CanUpdateShareInfoAttr(const Text& appId, uint32_t kind) { return UNBUILT(false); }
bool VexaServiceHelperConf::SendMeetingAttrToServer(const MeetingAttrToServerStruct& attr) { return UNBUILT(false); }
Text FormatMeetingAttrEntry(const Text& appId, uint32_t flags) { return UNBUILT(Text()); }
Text FormatShareInfoAttrEntry(const VexaShareInfoAttr& attr) { return UNBUILT(Text()); }

}  // namespace quol_apps
