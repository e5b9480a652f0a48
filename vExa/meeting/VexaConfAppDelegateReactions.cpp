#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

uint32_t VexaConfAppDelegate::GetUserFeedback(uint32_t userId) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::SetDynamicIndicator(uint32_t& requestNumber, const DynamicIndicatorSetRequest& indicator) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SendDynamicIndicatorRequest(uint32_t& requestNumber, const Text& appId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::UpdateDynamicIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) {
  return UNBUILT(false);
}

uint64_t VexaConfAppDelegate::GetMeetingServerTime() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::GetDynamicIndicatorList(std::map<Text, tqv::timer_update_data_t>& indicators) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetSkinTone(uint32_t skinTone) {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::SetEmojiReaction(const Text& emoji, uint32_t skinTone, int32_t& code) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetEmojiConfiguration(Text& configuration, int32_t& code) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RemoveAllFeedbackReactions() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::RemoveFeedbackReaction(Text& removed) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetFeedbackReaction(const Text& feedback, int32_t& code) {
  return UNBUILT(false);
}

}  // namespace quol_apps
