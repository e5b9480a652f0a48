/*
 * Entry points for the photo exchange: each holds the module lock for the whole call and leaves
 * the work and the state to mPhotos.
 */
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

void VexaServiceHelperConf::SetPhotoRequestAllowed(uint32_t userId, const Text& appId, bool allowed) {
  ModuleLock::Hold hold;
  // The copy keeps the id valid should mPhotos drop the record that the caller's reference points
  // into.
  mPhotos.OnConsent(userId, Text(appId), allowed);
}

void VexaServiceHelperConf::HandleVexaPhotoCmd(uint32_t senderId, const Text& json) {
  ModuleLock::Hold hold;
  mPhotos.OnMessage(senderId, Text(json));
}

bool VexaServiceHelperConf::OnTakeMyPhotoData(const VexaCameraFrame* frame) {
  ModuleLock::Hold hold;
  return mPhotos.OnFrame(frame);
}

bool VexaServiceHelperConf::ComposeNextPhotoRequest(bool withImage, const Text& url, const Text&, uint32_t alg,
                                                    uint32_t generateKey, Text& json, uint32_t& receiverId) {
  ModuleLock::Hold hold;
  return mPhotos.OnUploaded(withImage, url, alg, generateKey, json, receiverId);
}

}  // namespace quol_apps
