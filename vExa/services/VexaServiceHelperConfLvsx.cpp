// Live media streams to apps.
#include <algorithm>

#include "vExa/core/Unbuilt.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

void VexaServiceHelperConf::AutoOpenForLvsxApp() { (void)UNBUILT(0); }
CollaborateEntry VexaServiceHelperConf::GetMeetingRecordByKind(uint32_t userId) { return UNBUILT(CollaborateEntry()); }
std::map<uint32_t, CollaborateEntry> VexaServiceHelperConf::GetMeetingRecordMap() {
  return UNBUILT(std::map<uint32_t, CollaborateEntry>());
}
uint32_t VexaServiceHelperConf::QueryMeetingIntValue(uint32_t userId) { return UNBUILT(0); }
ILvsxService* VexaServiceHelperConf::GetLvsxService() { return UNBUILT(nullptr); }
bool VexaServiceHelperConf::GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) { return UNBUILT(false); }
uint32_t VexaServiceHelperConf::UpdateLvsxAppState(uint32_t owner, const Text& appId, uint32_t action) { return UNBUILT(0); }
void VexaServiceHelperConf::GetLvsxAppList(std::vector<Text>& appIds) { (void)UNBUILT(0); }
uint32_t VexaServiceHelperConf::GetLvsxMode() { return UNBUILT(0); }
void VexaServiceHelperConf::SetLvsxMode(uint32_t mode) { (void)UNBUILT(0); }
void VexaServiceHelperConf::RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t owner, bool allow) {
  (void)UNBUILT(0);
}
bool VexaServiceHelperConf::RequestLvsxAppsInfo(const std::vector<Text>& appIds) { return UNBUILT(false); }
uint32_t VexaServiceHelperConf::GetMyCollaborationRole() { return UNBUILT(0); }
uint32_t VexaServiceHelperConf::GetLvsxAppAccessState() { return UNBUILT(0); }
bool VexaServiceHelperConf::IsLvsxFeatureEnabled() { return UNBUILT(false); }
void VexaServiceHelperConf::UpdateLvsxAANInfoForOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) {
  (void)UNBUILT(0);
}
uint32_t VexaServiceHelperConf::GetAANState() { return UNBUILT(0); }
uint32_t VexaServiceHelperConf::SetAANState(uint32_t value) { return UNBUILT(0); }
Text VexaServiceHelperConf::GetLvsxUserText() { return UNBUILT(Text()); }
bool VexaServiceHelperConf::QueryLvsxFlag() { return UNBUILT(false); }
void VexaServiceHelperConf::OnGetVexaLvsxInfo(bool success, const Text& requestId,
                                              const std::vector<VexaLvsxAppInfo>& apps) {
  (void)UNBUILT(0);
}
bool VexaServiceHelperConf::StartLvsx(const Text& appId) { return UNBUILT(false); }
bool VexaServiceHelperConf::StopLvsx(const Text& appId) { return UNBUILT(false); }
void VexaServiceHelperConf::PauseLvsx(const Text& appId, int32_t& code) { (void)UNBUILT(0); }
void VexaServiceHelperConf::ResumeLvsx(const Text& appId, int32_t& code) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnTimer(uint64_t, uint64_t, void* timer, uint64_t) { (void)UNBUILT(0); }
void VexaServiceHelperConf::SyncLvsxAppInstances() { (void)UNBUILT(0); }
void VexaServiceHelperConf::RefreshLvsxAppStatus(const Text& appId, uint32_t owner) { (void)UNBUILT(0); }
void VexaServiceHelperConf::NotifyLvsxAppStatusToUI(const Text& appId, uint32_t status) { (void)UNBUILT(0); }

// The apps whose name the meeting's window waited for.
void VexaServiceHelperConf::ReplayPendingLvsxStatus(const VexaHead& head) {
  if (!Sink()) return;
  std::vector<PendingLvsxStatus>& waiting = QuolAppDataCache::GetInstance()->mLvsxAppStatusList;
  const auto others = std::stable_partition(waiting.begin(), waiting.end(),
                                            [&](const PendingLvsxStatus& status) { return status.appId != head.appId; });
  const std::vector<PendingLvsxStatus> arrived(others, waiting.end());
  waiting.erase(others, waiting.end());
  for (const PendingLvsxStatus& status : arrived)
    Sink().Call(&IVexaServiceUISink::OnLvsxStatusNotice, status.status, head.displayName);
}

void VexaServiceHelperConf::OnLeavedGreenRoomForLvsx() { (void)UNBUILT(0); }
void VexaServiceHelperConf::RunDeferredLvsxResults() { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxAppStatusChange(const LvsxAppStatusInfo& info) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLVSXAppInstanceOwnerIndexUpdated(const LvsxAppStatusInfo& info) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLVSXAppPermissionRequestReceived(const KorLVSXRequestInfo& request, uint32_t confInstType) {
  (void)UNBUILT(0);
}
void VexaServiceHelperConf::OnLVSXAppPermissionResultReceived(const KorLVSXRequestInfo& request, uint32_t confInstType) {
  (void)UNBUILT(0);
}
void VexaServiceHelperConf::OnLVSXAppDataDeleted(uint32_t id, bool isAppInstId) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLVSXAppInstanceEnded(const LvsxAppStatusInfo& info) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxHostSettingChanged(uint32_t setting) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnCreateLVSXSessionFailed(int64_t errorCode, const Text& appId) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxAANListChanged() { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxAANIconPathChanged(const Text& appId, const Text& path) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxAANExtraTextChanged(const Text& appId, const Text& text) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxAANStateChanged() { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnLvsxOwnerStatesChanged() { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnUserPSDKAppListChanged(const std::set<Text>& appIds, uint32_t owner) { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnBotRelationChange() { (void)UNBUILT(0); }
void VexaServiceHelperConf::OnHostChangeForLvsx() { (void)UNBUILT(0); }

uint32_t GetLvsxOwnerStatusCode(uint32_t owner) {
  constexpr uint32_t kOwnerPresent = 6, kOwnerAway = 17;
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  if (!meeting) return 0;
  return meeting->GetUserLvsxOwnerState(owner) == 1 ? kOwnerPresent : kOwnerAway;
}

}  // namespace quol_apps
