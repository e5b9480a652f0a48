// The meeting's APIs once the user has agreed, or the host has carried them out.
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

// Reached through the table in ContinueJsCallAfterConsent. The service helper is looked up here
// and may be null, in which case the page gets Failed and no setting is applied; otherwise the
// helper reads the call and gives the answer.
int MeetingJsSdkHandler::FinishVideoSettings(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  return services ? services->ApplyVideoSettings(call) : call.Fail(JsError::Failed);
}

// Same path as the video settings, with the audio counterpart of the helper's method.
int MeetingJsSdkHandler::FinishAudioSettings(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  return services ? services->ApplyAudioSettings(call) : call.Fail(JsError::Failed);
}

// Picks the second half of an API by the call's name and, where one name stands for several
// requests, by the item that consent was given for. A continuation's own return value is passed
// on; where none applies, kResultStands leaves call.result as it is.
int MeetingJsSdkHandler::ContinueJsCallAfterConsent(ApiCall& call, ConsentItem item, const Text& hostText) {
  constexpr int kResultStands = 1;  // the page gets what call.result holds
  // A refusal or an earlier error ends the call here, so no continuation can act on it or
  // overwrite its code.
  if (call.result.errCode != JsError::Ok) return kResultStands;
  // Handled ahead of the table because its answer is hostText, which the continuations don't
  // receive.
  if (call.funcName == "drawImage") return call.Ok(hostText);
  // An API that is not listed has no second half. A name may stand twice if onlyFor tells the rows
  // apart, as for setWaitingRoomState: with item WaitingRoomOff the first row is passed over and
  // the second runs FinishWaitingRoomOff.
  static constexpr struct {
    const char* api;
    Body MeetingJsSdkHandler::*finish;
    ConsentItem onlyFor = ConsentItem::None;  // None: whatever the host names
  } kContinuations[] = {
      {"setCamera", &MeetingJsSdkHandler::FinishSetCamera},
      {"listCameras", &MeetingJsSdkHandler::FinishListCameras},
      {"setVideoMirrorEffect", &MeetingJsSdkHandler::FinishMirrorMyVideo},
      {"setVideoSettings", &MeetingJsSdkHandler::FinishVideoSettings},
      {"setAudioSettings", &MeetingJsSdkHandler::FinishAudioSettings},
      {"shareApp", &MeetingJsSdkHandler::FinishShareApp},
      {"sendAppInvitationToAllParticipants", &MeetingJsSdkHandler::FinishInviteEverybody},
      {"removeVirtualForeground", &MeetingJsSdkHandler::FinishClearImage},
      {"clearImage", &MeetingJsSdkHandler::FinishClearImage},
      {"drawParticipant", &MeetingJsSdkHandler::FinishDrawParticipant},
      {"clearParticipant", &MeetingJsSdkHandler::FinishDrawParticipant},
      {"deleteVideoFilter", &MeetingJsSdkHandler::FinishDeleteVideoFilter},
      {"addParticipantSpotlight", &MeetingJsSdkHandler::FinishAddParticipantSpotlight},
      {"setScreenName", &MeetingJsSdkHandler::FinishScreenName},
      {"setParticipantScreenName", &MeetingJsSdkHandler::FinishScreenName},
      {"allowParticipantToRecord", &MeetingJsSdkHandler::FinishAllowParticipantToRecord},
      {"getMeetingParticipantsEmail", &MeetingJsSdkHandler::FinishParticipantsEmail, ConsentItem::ParticipantsEmail},
      {"setWaitingRoomState", &MeetingJsSdkHandler::FinishWaitingRoomOn, ConsentItem::WaitingRoomOn},
      {"setWaitingRoomState", &MeetingJsSdkHandler::FinishWaitingRoomOff, ConsentItem::WaitingRoomOff},
      {"putParticipantToWaitingRoom", &MeetingJsSdkHandler::FinishWaitingRoomMove, ConsentItem::PutInWaitingRoom},
      {"admitParticipantFromWaitingRoom", &MeetingJsSdkHandler::FinishWaitingRoomMove, ConsentItem::AdmitFromWaitingRoom},
      {"toggleParticipantMediaAudio", &MeetingJsSdkHandler::FinishParticipantMediaAudio},
      {"toggleParticipantMediaVideo", &MeetingJsSdkHandler::FinishParticipantMediaVideo},
      {"setIncomingParticipantAudioState", &MeetingJsSdkHandler::FinishIncomingParticipantAudioState},
  };
  // The first row that fits wins, so a row with None would hide later rows of the same name.
  for (const auto& [api, finish, onlyFor] : kContinuations)
    if (call.funcName == api && (onlyFor == ConsentItem::None || onlyFor == item)) return (this->*finish)(call);
  // Also reached when the name is listed but the item isn't the one its row asks for.
  return kResultStands;
}

}  // namespace quol_apps
