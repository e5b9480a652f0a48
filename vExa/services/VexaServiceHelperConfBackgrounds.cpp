// Virtual backgrounds and foregrounds.
#include "vExa/core/Unbuilt.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

uint32_t VexaServiceHelperConf::GetPersistentVirtualForeground() { return UNBUILT(0); }
bool VexaServiceHelperConf::ShareVirtualBackground(const Text& path, const Text& appId, uint32_t target,
                                                   const std::vector<uint32_t>& userIds) {
  return UNBUILT(false);
}
uint32_t VexaServiceHelperConf::RunDownloadCallback(const Text& downloadId, uint32_t result) { return UNBUILT(0); }
bool VexaServiceHelperConf::HandleVexaMeetingRequest(bool success, const Text& uploadId, uint32_t number,
                                                     const Text& downloadUrl, uint32_t alg, uint32_t generateKey) {
  return UNBUILT(false);
}
int32_t VexaServiceHelperConf::RemoveVirtualForeground() { return UNBUILT(0); }
bool VexaServiceHelperConf::DownloadVirtualBackground(const Text& key, const SharedVBOffer& offer) { return UNBUILT(false); }
Text VexaServiceHelperConf::GetDownloadedVirtualBackgroundPath(const Text& key) { return UNBUILT(Text()); }
bool VexaServiceHelperConf::DownloadSharedVirtualBackground(const Text& appId) { return UNBUILT(false); }
bool VexaServiceHelperConf::GetSharedVirtualBackgroundFiles(std::map<Text, Text>& files) { return UNBUILT(false); }
bool VexaServiceHelperConf::IsVirtualBackgroundSharingApp(const Text& appId) { return UNBUILT(false); }
bool VexaServiceHelperConf::DownloadSharedVBInternal(const Text& appId, DownloadVBPurpose purpose, const Text& requestId) {
  return UNBUILT(false);
}
Text VexaServiceHelperConf::ComposeVirtualBackgroundListJson() { return UNBUILT(Text()); }
Text VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(const VirtualBackgroundItem& item, bool added) {
  return UNBUILT(Text());
}
void VexaServiceHelperConf::OnSharedVBOffer(const Text& appId, const SharedVBOffer& offer) { (void)UNBUILT(0); }

}  // namespace quol_apps
