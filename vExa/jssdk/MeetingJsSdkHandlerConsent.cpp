// The meeting's APIs once the user has agreed, or the host has carried them out.
#include <algorithm>
#include <iterator>

#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

int MeetingJsSdkHandler::FinishVideoSettings(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  return services ? services->ApplyVideoSettings(call) : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::FinishAudioSettings(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  return services ? services->ApplyAudioSettings(call) : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::ContinueJsCallAfterConsent(ApiCall& call, ConsentItem item, const Text& hostText) {
  if (call.result.errCode != JsError::Ok) return 1;
  if (call.funcName == "drawImage") return call.Ok(hostText);
  static constexpr struct {
    const char* api;
    Body MeetingJsSdkHandler::*finish;
  } kContinuations[] = {
      {"setCamera", &MeetingJsSdkHandler::FinishSetCamera},
      {"listCameras", &MeetingJsSdkHandler::FinishListCameras},
      {"setVideoMirrorEffect", &MeetingJsSdkHandler::FinishMirrorMyVideo},
      {"setVideoSettings", &MeetingJsSdkHandler::FinishVideoSettings},
      {"setAudioSettings", &MeetingJsSdkHandler::FinishAudioSettings},
      {"shareApp", &MeetingJsSdkHandler::FinishShareApp},
      {"sendAppInvitationToAllParticipants", &MeetingJsSdkHandler::FinishInviteEverybody},
      {"clearImage", &MeetingJsSdkHandler::FinishClearImage},
      {"drawParticipant", &MeetingJsSdkHandler::FinishDrawParticipant},
      {"clearParticipant", &MeetingJsSdkHandler::FinishDrawParticipant},
      {"deleteVideoFilter", &MeetingJsSdkHandler::FinishDeleteVideoFilter},
      {"addParticipantSpotlight", &MeetingJsSdkHandler::FinishAddParticipantSpotlight},
      {"setScreenName", &MeetingJsSdkHandler::FinishScreenName},
      {"setParticipantScreenName", &MeetingJsSdkHandler::FinishScreenName},
      {"allowParticipantToRecord", &MeetingJsSdkHandler::FinishAllowParticipantToRecord},
      {"getMeetingParticipantsEmail", &MeetingJsSdkHandler::FinishParticipantsEmail},
      {"setWaitingRoomState", &MeetingJsSdkHandler::FinishWaitingRoomState},
      {"putParticipantToWaitingRoom", &MeetingJsSdkHandler::FinishWaitingRoomMove},
      {"admitParticipantFromWaitingRoom", &MeetingJsSdkHandler::FinishWaitingRoomMove},
      {"toggleParticipantMediaAudio", &MeetingJsSdkHandler::FinishParticipantMediaAudio},
      {"toggleParticipantMediaVideo", &MeetingJsSdkHandler::FinishParticipantMediaVideo},
      {"setIncomingParticipantAudioState", &MeetingJsSdkHandler::FinishIncomingParticipantAudioState},
  };
  auto found = std::find_if(std::begin(kContinuations), std::end(kContinuations),
                            [&](const auto& continuation) { return call.funcName == continuation.api; });
  return found == std::end(kContinuations) ? 1 : (this->*found->finish)(call);
}

}  // namespace quol_apps
