// Pictures behind me and in front of me, and backgrounds that participants give each other.
#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/FileName.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
// --- The foreground

uint32_t VexaServiceHelperConf::GetPersistentVirtualForeground() {
  ModuleLock::Hold hold;
  // Stays 0, and 0 is returned, when the read leaves it untouched.
  int32_t value = 0;
  const HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  context.Call(&Kor::AppContext::ReadInt, "persistent_virtual_foreground", "QuolSDKChat", value);
  // A negative setting wraps around in the cast: -1 would come back as 4294967295.
  return static_cast<uint32_t>(value);
}

int32_t VexaServiceHelperConf::RemoveVirtualForeground() {
  ModuleLock::Hold hold;
  // No meeting gives Failed, while a meeting that declines the removal gives ImageNotChanged, so a
  // caller can tell the two apart.
  const int32_t code = !Meeting()                             ? JsError::Failed
                       : Meeting()->RemoveVirtualForeground() ? JsError::Ok
                                                              : JsError::ImageNotChanged;
  if (code) Log(kLogFailure, "RemoveVirtualForeground") << ", errType = " << code;
  return code;
}

// --- A background goes to other participants

bool VexaServiceHelperConf::ShareVirtualBackground(const Text& file, const Text& app, uint32_t target,
                                                   const std::vector<uint32_t>& receivers) {
  ModuleLock::Hold hold;
  // The temporaries give the callee strings that don't depend on the caller's own for the length
  // of the call; the receivers still go by reference.
  return mBackgrounds.Share(Text(file), Text(app), target, receivers);
}

bool VexaServiceHelperConf::IsVirtualBackgroundSharingApp(const Text& appId) {
  ModuleLock::Hold hold;
  return mBackgrounds.IsShared(appId);
}

bool VexaServiceHelperConf::HandleVexaMeetingRequest(bool success, const Text& id, uint32_t, const Text& downloadUrl,
                                                     uint32_t alg, uint32_t generateKey) {
  ModuleLock::Hold hold;
  const Text uploadId = id;
  // After a failure the address is empty, though the other two values are passed on as they came.
  // UploadInvitationPicture relies on the empty address to see that it has no picture.
  const UploadedFile uploaded{success ? downloadUrl : Text(), alg, generateKey};
  // One answer serves three kinds of upload. Backgrounds are asked first, then pending chat file
  // shares, and whichever knows the id ends the search.
  if (mBackgrounds.OnUploaded(uploadId, success, uploaded)) return true;
  if (mPendingChatFileShares.Finish(uploadId, uploaded)) return true;
  // Photos come last and don't report whether the id was theirs, so the result is false even if it
  // was.
  mPhotos.OnUploadOffered(uploadId, uploaded.url);
  return false;
}

// --- Backgrounds come from other participants

bool VexaServiceHelperConf::DownloadSharedVirtualBackground(const Text& appId) {
  ModuleLock::Hold hold;
  return mBackgrounds.GiveToClient(Text(appId));
}

bool VexaServiceHelperConf::GetSharedVirtualBackgroundFiles(std::map<Text, Text>& files) {
  ModuleLock::Hold hold;
  // The map isn't cleared first: an entry for the same app is overwritten, others stay. A map that
  // arrives with entries therefore gives true even if no background was shared.
  for (const auto& [appId, path] : mBackgrounds.GetPaths()) files[appId] = path;
  return !files.empty();
}

bool VexaServiceHelperConf::DownloadVirtualBackground(const Text& key, const SharedVBOffer& offer) {
  ModuleLock::Hold hold;
  return mBackgrounds.Fetch(Text(key), SharedVBOffer(offer));
}

Text VexaServiceHelperConf::GetDownloadedVirtualBackgroundPath(const Text& key) {
  ModuleLock::Hold hold;
  return mBackgrounds.GetFetchedPath(key);
}

// Backgrounds and photos share the meeting's downloads.
uint32_t VexaServiceHelperConf::RunDownloadCallback(const Text& id, uint32_t result) {
  ModuleLock::Hold hold;
  const Text downloadId = id;
  // 1 means that the id belonged to a background, even if its download failed. For other ids the
  // photos are told and the result goes back unchanged.
  if (mBackgrounds.OnDownloaded(downloadId, result != 0)) return 1;
  mPhotos.OnDownloaded(downloadId, result != 0);
  return result;
}

// --- What pages read

Text VexaServiceHelperConf::ComposeVirtualBackgroundListJson() {
  // Without a meeting the text is empty, not an empty JSON object.
  if (!Meeting()) return {};
  std::vector<VirtualBackgroundItem> items;
  VirtualBackgroundItem current;
  Meeting()->GetVirtualBackgroundItems(items);
  Json::Value json;
  // Set beforehand so that a meeting without backgrounds gives [] and not a missing member.
  json["backgrounds"] = Json::arrayValue;
  for (const VirtualBackgroundItem& item : items) json["backgrounds"].append(DescribeBackground(item));
  if (Meeting()->GetCurrentVirtualBackground(current)) {
    // None wins over blur if both are set. The id follows only for a real picture, and both
    // members are left out when the meeting names no current background.
    json["currentBackgroundSetting"] = current.isNone ? "none" : current.isBlur ? "blur" : "background";
    if (!current.isNone && !current.isBlur) json["currentBackgroundId"] = ToJson(current.id);
  }
  return VexaUtil::JsonToString(json);
}

Text VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(const VirtualBackgroundItem& item, bool added) {
  // The member's name tells the page what happened, as in {"addedBackground": ...}.
  return ComposeMember(added ? "addedBackground" : "deletedBackground", DescribeBackground(item));
}

}  // namespace quol_apps
