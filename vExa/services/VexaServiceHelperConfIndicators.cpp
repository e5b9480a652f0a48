// Dynamic indicators.
#include "vExa/core/Unbuilt.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

bool VexaServiceHelperConf::GetTimerSecs(const Text& appId, uint64_t& seconds, Text& text, bool& overtime) {
  return UNBUILT(false);
}
bool VexaServiceHelperConf::GetDynamicIndicatorList(std::map<Text, DynamicIndicatorInfo>& indicators) {
  return UNBUILT(false);
}
bool VexaServiceHelperConf::RemoveAndSendDynamicIndicator(const Text& appId) { return UNBUILT(false); }
bool VexaServiceHelperConf::CanRemoveDynamicIndicator(const Text& appId) { return UNBUILT(false); }
void VexaServiceHelperConf::CompletePendingMeetingRequest(uint32_t number, bool failed, int32_t errorCode) {
  (void)UNBUILT(0);
}
bool VexaServiceHelperConf::SendDynamicIndicatorRequest(const Text& appId, const Text& requestId) { return UNBUILT(false); }
bool VexaServiceHelperConf::RemoveDynamicIndicatorOfApp(const Text& appId, int32_t& code) { return UNBUILT(false); }
bool VexaServiceHelperConf::CanUpdateTimerSetting(const Text& appId, int32_t& code) { return UNBUILT(false); }
Text VexaServiceHelperConf::ComposeDynamicIndicatorStr(const DynamicIndicatorInfo& info, int32_t previousAction,
                                                       uint64_t value, uint64_t extendTime, bool overtime) {
  return UNBUILT(Text());
}
Text VexaServiceHelperConf::ComposeDynamicIndicatorJson(const Text& appId) { return UNBUILT(Text()); }
void VexaServiceHelperConf::OnVexasTimerUpdateIndication(const tqv::timer_update_data_t& previous,
                                                         const tqv::timer_update_data_t& current, uint32_t confInstType) {
  (void)UNBUILT(0);
}
void VexaServiceHelperConf::RunDeferredTimerUpdates() { (void)UNBUILT(0); }

}  // namespace quol_apps
