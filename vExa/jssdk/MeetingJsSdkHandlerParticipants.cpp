// The people in the meeting.
#include "vExa/core/Unbuilt.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"

namespace quol_apps {

const char* GetRoleWord(uint32_t role) {
  return role == 1 ? "host" : role == 2 ? "coHost" : role == 3 ? "panelist" : "attendee";
}

// Attendees of a webinar first, then the others, and I am the last.
bool MeetingJsSdkHandler::GetParticipantList(std::vector<MeetingParticipantInfo>& participants) {
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  if (!meeting) return false;
  const bool isWebinar = meeting->IsWebinar();
  if (isWebinar && !meeting->IsWebinarAttendee()) {
    for (MeetingParticipantInfo& attendee : meeting->GetWebinarAttendeeList()) {
      attendee.role = GetRoleWord(0);
      participants.push_back(std::move(attendee));
    }
  }
  constexpr uint32_t kEverybodyButMe = 1;
  for (MeetingParticipantInfo& user : meeting->GetParticipantList(kEverybodyButMe, {})) {
    if (user.screenName.IsEmpty() || (isWebinar && meeting->IsUserWebinarAttendee(user.userId))) continue;
    user.role = GetRoleWord(meeting->GetUserRole(user.userId));
    participants.push_back(std::move(user));
  }
  if (const uint32_t myId = meeting->GetMyUserId()) {
    MeetingParticipantInfo me;
    me.userId = myId;
    me.screenName = meeting->GetMyScreenName();
    me.participantUUID = meeting->GetMyParticipantUUID();
    me.role = GetRoleWord(meeting->GetUserRole(0));
    me.audioLevel = meeting->GetUserAudioLevel(myId);
    meeting->GetMyVideoStatus(me.videoOn, me.hasVideoSource);
    me.avatarUrl = meeting->GetMyAvatarUrl();
    participants.push_back(std::move(me));
  }
  return true;
}

Text MeetingJsSdkHandler::BuildParticipantListJson(const std::vector<MeetingParticipantInfo>& participants,
                                                   bool withAvatar) {
  if (participants.empty()) return {};
  Json::Value list;
  list["participants"] = Json::arrayValue;
  for (const MeetingParticipantInfo& participant : participants) {
    if (participant.screenName.IsEmpty()) continue;
    Json::Value& entry = list["participants"].append(Json::objectValue);
    entry["screenName"] = ToJson(participant.screenName);
    entry["participantId"] = std::to_string(participant.userId);
    entry["participantUUID"] = ToJson(participant.participantUUID);
    entry["role"] = ToJson(participant.role);
    if (withAvatar) entry["avatarUrl"] = ToJson(participant.avatarUrl);
  }
  return VexaUtil::JsonToString(list);
}

int MeetingJsSdkHandler::j2cGetMeetingParticipants(ApiCall& call) {
  std::vector<MeetingParticipantInfo> participants;
  if (!GetParticipantList(participants)) return call.Fail(JsError::Failed);
  return call.Ok(BuildParticipantListJson(participants, call.funcName == "qxGetMeetingParticipants"));
}

int MeetingJsSdkHandler::j2cQxGetMeetingInviteesDetails(ApiCall& call) { return ComposeGetEmailsRequestJson(call); }

int MeetingJsSdkHandler::j2cSetScreenName(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetParticipantScreenName(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cAllowParticipantToRecord(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetMeetingParticipantsEmail(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveParticipant(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSendKeypadControls(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
