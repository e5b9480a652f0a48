// The instances of one app talk through the meeting.
#include "vExa/core/Unbuilt.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

void VexaServiceHelperConf::HandleJ2cShareMyEmailRequestResult(uint32_t requesterId, const Text& appId, int32_t result) {
  (void)UNBUILT(0);
}
bool VexaServiceHelperConf::SendVexaCmdMessage(uint32_t receiverId, const Text& appId, uint32_t type, const Text& payload) {
  return UNBUILT(false);
}
void VexaServiceHelperConf::OnVexaCmdDataReceived(uint32_t senderId, const std::map<Text, Text>& command) {
  (void)UNBUILT(0);
}
Text VexaServiceHelperConf::ComposeParticipantEmailResult(uint32_t userId, uint32_t code, const Text& email) {
  return UNBUILT(Text());
}
void VexaServiceHelperConf::ForwardMessageToConnectApp(const Text& appId, const Text& payload) { (void)UNBUILT(0); }
bool VexaServiceHelperConf::TakeEmailShareRequest(uint32_t tokenRequestNumber, EmailShareRequest& request) {
  auto waiting = mEmailShareRequests.extract(tokenRequestNumber);
  return waiting && (request = std::move(waiting.mapped()), true);
}
bool VexaServiceHelperConf::DeliverMessageToConnectedApp(const Text& appId, const Json::Value& payload,
                                                         const Text& senderWebviewId) {
  return UNBUILT(false);
}

}  // namespace quol_apps
