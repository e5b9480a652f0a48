#include "vExa/meeting/LvsxServiceHelper.h"

#include "vExa/core/Unbuilt.h"

namespace quol_apps {

struct LvsxServiceHelper::State {};

LvsxServiceHelper::LvsxServiceHelper() = default;
LvsxServiceHelper::~LvsxServiceHelper() = default;

void LvsxServiceHelper::LoadMeetingState() { UNBUILT((void)0); }
bool LvsxServiceHelper::GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) { return UNBUILT(false); }
uint32_t LvsxServiceHelper::UpdateLvsxAppState(uint32_t ownerIndex, const Text& appId, uint32_t action) {
  return UNBUILT(0);
}
void LvsxServiceHelper::GetLvsxAppList(std::vector<Text>& appIds) { UNBUILT((void)0); }
uint32_t LvsxServiceHelper::GetLvsxMode() { return UNBUILT(0); }
void LvsxServiceHelper::SetLvsxMode(uint32_t mode) { UNBUILT((void)0); }
bool LvsxServiceHelper::RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t ownerIndex, bool allow) {
  return UNBUILT(false);
}
bool LvsxServiceHelper::RequestLvsxAppsInfo(const std::vector<Text>& appIds) { return UNBUILT(false); }
uint32_t LvsxServiceHelper::GetLvsxAppAccessState() { return UNBUILT(0); }
bool LvsxServiceHelper::IsLvsxFeatureEnabled() { return UNBUILT(false); }
void LvsxServiceHelper::SetLvsxUISink(ILvsxUISink* sink) { UNBUILT((void)0); }
void LvsxServiceHelper::RemoveLvsxUISink() { UNBUILT((void)0); }
void LvsxServiceHelper::UpdateLvsxAANInfoForOwner(uint32_t ownerIndex, std::vector<LvsxAANAppInfo>& apps) {
  UNBUILT((void)0);
}
uint32_t LvsxServiceHelper::GetAANState() { return UNBUILT(0); }
uint32_t LvsxServiceHelper::SetAANState(uint32_t value) { return UNBUILT(0); }
void LvsxServiceHelper::WriteLvsxDiagLog(int32_t code, const Text& appId, const Text& reason) { UNBUILT((void)0); }

}  // namespace quol_apps
