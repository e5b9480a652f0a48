// Photos of participants.
#include "vExa/core/Unbuilt.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

void VexaServiceHelperConf::SetPhotoRequestAllowed(uint32_t userId, const Text& appId, bool allowed) { (void)UNBUILT(0); }
void VexaServiceHelperConf::HandleVexaPhotoCmd(uint32_t senderId, const Text& json) { (void)UNBUILT(0); }
bool VexaServiceHelperConf::OnTakeMyPhotoData(const VexaCameraFrame* frame) { return UNBUILT(false); }
bool VexaServiceHelperConf::ComposeNextPhotoRequest(bool withImage, const Text& url, const Text& text, uint32_t alg,
                                                    uint32_t generateKey, Text& json, uint32_t& receiverId) {
  return UNBUILT(false);
}
void VexaServiceHelperConf::TakeMyPhoto(const J2CAPIInfo& call) { (void)UNBUILT(0); }
int32_t VexaServiceHelperConf::TakeParticipantPhotos(const J2CAPIInfo& call, const std::vector<uint32_t>& userIds) {
  return UNBUILT(0);
}

}  // namespace quol_apps
