#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

int32_t VexaConfAppDelegate::SetMeetingSummaryStatus(bool start) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::GetMeetingSummaryStatus(Text& status) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::SetMeetingQueryStatus(bool start) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::GetMeetingQueryStatus(Text& status) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetMeetingQueryPrivilegeSetting(uint8_t setting) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMeetingQueryPrivilegeSetting(int32_t& current, uint32_t& locked,
                                                          std::vector<QueryPrivilegeSetting>& settings) {
  return UNBUILT(false);
}

Text VexaConfAppDelegate::GetQueryPrivilegeDescription(int32_t id) {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::GetUserInfoMeetingToken(const Text& requestId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMyMeetingSpeakingLanguage(Text& name, uint32_t& id) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanStartMeetingQuery(uint32_t& canSetPrivilege, uint32_t& myQueryRight, uint32_t& queryRight) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanControlMeetingSummary() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanControlMeetingQuestion() {
  return UNBUILT(false);
}

void VexaConfAppDelegate::HandleVexaStaticResourceFromPT(const Text& json, std::vector<Text>& removedAppIds) {
  UNBUILT((void)0);
}

void VexaConfAppDelegate::HandleVexaLabClientsFromPT(const Text& json) {
  UNBUILT((void)0);
}

Text VexaConfAppDelegate::GetQuolApiDomain() {
  return UNBUILT(Text());
}

}  // namespace quol_apps
