// The people in the meeting.
#include "platform/Convert.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

const char* GetRoleWord(uint32_t role) {
  switch (role) {
    case MeetingRole::kHost:
      return "host";
    case MeetingRole::kCoHost:
      return "coHost";
    case MeetingRole::kPanelist:
      return "panelist";
  }
  return "attendee";
}

// Attendees of a webinar first, then the others, and I am the last.
bool MeetingJsSdkHandler::GetParticipantList(std::vector<MeetingParticipantInfo>& participants) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return false;
  const bool isWebinar = meeting->IsWebinar();
  if (isWebinar && !meeting->IsWebinarAttendee()) {
    for (MeetingParticipantInfo& attendee : meeting->GetWebinarAttendeeList()) {
      attendee.role = GetRoleWord(MeetingRole::kOther);
      participants.push_back(std::move(attendee));
    }
  }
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
    me.role = GetRoleWord(meeting->GetUserRole(IConfAppDelegate::kMyRole));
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
  const ModuleLock::Release away;  // a webinar has ten thousand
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

Answered MeetingJsSdkHandler::j2cGetMeetingParticipants(ApiCall& call) {
  std::vector<MeetingParticipantInfo> participants;
  if (!GetParticipantList(participants)) return call.Fail(JsError::Failed);
  return call.Ok(BuildParticipantListJson(participants, call.funcName == "qxGetMeetingParticipants"));
}

Answered MeetingJsSdkHandler::j2cQxGetMeetingInviteesDetails(ApiCall& call) { return ComposeGetEmailsRequestJson(call); }

// --- Whom a page names

bool ReadParticipant(const CallArgs& args, NamedParticipant& participant) {
  IConfAppDelegate* meeting = Meeting();
  Text id;
  if (args.ReadNonEmpty("participantUUID", id))
    return meeting && meeting->GetVisibleUserIdByParticipantUUID(id, participant.userId);
  if (!args.ReadNonEmpty("participantId", id)) return false;
  participant.byOldId = true;
  return meeting && meeting->IsValidUserIdText(id) && Kor::StringToUInt(id, participant.userId);
}

Answered WarnOfOldId(ApiCall& call, bool byOldId, Answered answered) {
  if (!byOldId || !answered.IsNow()) return answered;
  const bool isOk = call.result.errCode == JsError::Ok;
  Text& text = isOk ? call.result.result : call.result.extraErrMsg;
  Json::Value answer;
  if (!VexaUtil::ParseJsonData(text, answer, true)) answer = Json::objectValue;
  answer["warning"] = ToJson("parameter participantId  is deprecated for method " + call.funcName);
  text = VexaUtil::JsonToString(answer);
  return answered;
}

bool IsHostOrCoHost() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && (meeting->HasHostPrivilege() || meeting->HasMyCoHostPrivilege());
}

// --- Names

namespace {

// `userId` stays 0 when the name is for me.
bool ReadNewName(const ApiCall& call, Text& name, uint32_t& userId) {
  if (!call.args.ReadNonEmpty("screenName", name)) return false;
  if (call.funcName == "setScreenName") return true;
  IConfAppDelegate* meeting = call.Meeting();
  Text uuid;
  if (!meeting || !call.args.ReadNonEmpty("participantUUID", uuid)) return false;
  return meeting->GetUserIdByParticipantUUIDInRoom(uuid, userId);
}

Answered AskForName(ApiCall& call, ConsentItem item) {
  Text name;
  uint32_t userId = 0;
  if (!ReadNewName(call, name, userId)) return call.Fail(JsError::BadArguments);
  return AskConsent(call, item, [&](JsCallConsentRequest& request) {
    request.screenName = name;
    request.userId = userId;
  });
}

}  // namespace

Answered MeetingJsSdkHandler::j2cSetScreenName(ApiCall& call) { return AskForName(call, ConsentItem::ScreenName); }

Answered MeetingJsSdkHandler::j2cSetParticipantScreenName(ApiCall& call) {
  return AskForName(call, ConsentItem::ParticipantScreenName);
}

Answered MeetingJsSdkHandler::FinishScreenName(ApiCall& call) {
  Text name;
  uint32_t userId = 0;
  if (!ReadNewName(call, name, userId)) return call.Fail(JsError::BadArguments);
  IConfAppDelegate* meeting = call.Meeting();
  const bool isChanged = meeting && meeting->ChangeParticipantScreenName(name, userId ? userId : meeting->GetMyUserId());
  return isChanged ? call.Ok() : call.Fail(JsError::Failed);
}

// --- Local recording

namespace {

bool ParseJ2CAllowParticipantToRecord(const ApiCall& call, NamedParticipant& participant, bool& grant) {
  Text action;
  if (!ReadParticipant(call.args, participant) || !call.args.Read("action", action)) return false;
  return IsEither(action, "grant", "revoke", grant);
}

int32_t CheckRecordingRight(IConfAppDelegate* meeting, uint32_t userId, bool grant, Text& screenName) {
  uint32_t mayRecord = 0;
  if (!meeting) return JsError::Failed;
  if (const int32_t code = meeting->CheckCanAllowParticipantToRecord(userId, mayRecord, screenName)) return code;
  if (grant) return mayRecord ? JsError::MayRecordAlready : JsError::Ok;
  return mayRecord ? JsError::Ok : JsError::MayNotRecordAnyway;
}

}  // namespace

Answered MeetingJsSdkHandler::j2cAllowParticipantToRecord(ApiCall& call) {
  NamedParticipant participant;
  bool grant = false;
  Text screenName;
  const int32_t code = ParseJ2CAllowParticipantToRecord(call, participant, grant)
                           ? CheckRecordingRight(call.Meeting(), participant.userId, grant, screenName)
                           : JsError::BadArguments;
  if (code) return WarnOfOldId(call, participant.byOldId, call.Fail(code));
  return AskConsent(call, grant ? ConsentItem::GrantRecording : ConsentItem::RevokeRecording,
                    [&](JsCallConsentRequest& request) { request.screenName = screenName; });
}

Answered MeetingJsSdkHandler::FinishAllowParticipantToRecord(ApiCall& call) {
  NamedParticipant participant;
  bool grant = false;
  // The participant may have left meanwhile.
  if (!ParseJ2CAllowParticipantToRecord(call, participant, grant)) return call.Fail(JsError::BadUser);
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  const bool isDone = call.Meeting()->AllowParticipantToRecord(participant.userId, grant);
  return WarnOfOldId(call, participant.byOldId, isDone ? call.Ok() : call.Fail(JsError::RecordPermissionNotChanged));
}

// --- E-mail addresses, which every participant may give or not

namespace {

int32_t ParseReasonForAsking(const ApiCall& call, Text& reason) {
  constexpr uint32_t kMostParticipants = 300;
  if (!call.Meeting()) return JsError::Failed;
  if (call.Meeting()->GetParticipantCount() > kMostParticipants) return JsError::TooManyUsers;
  if (call.params.IsEmpty()) return call.hasUnreadableData ? JsError::BadArguments : JsError::Ok;
  if (!call.args.IsObject()) return JsError::BadArguments;
  call.args.Read("reasonForAsking", reason);
  return reason.GetLength() > VexaServiceHelperConf::kLongestReasonForAsking ? JsError::TooManyCharacters : JsError::Ok;
}

}  // namespace

Answered MeetingJsSdkHandler::j2cGetMeetingParticipantsEmail(ApiCall& call) {
  Text reason;
  if (const int32_t code = ParseReasonForAsking(call, reason)) return call.Fail(code);
  return AskConsent(call, ConsentItem::ParticipantsEmail,
                    [&](JsCallConsentRequest& request) { request.reasonForAsking = reason; });
}

Answered MeetingJsSdkHandler::FinishParticipantsEmail(ApiCall& call) {
  if (call.consent.consentItem != ConsentItem::ParticipantsEmail) return call.Ok();  // no consent to this
  Text reason;
  if (const int32_t code = ParseReasonForAsking(call, reason)) return call.Fail(code);
  Json::Value question;
  question["reason"] = ToJson(reason);
  question["name"] = ToJson(call.appDisplayName);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  return services->AskForEmails(call.Page(), VexaUtil::JsonToString(question)) ? call.Ok() : call.Fail(JsError::Failed);
}

// --- Who leaves, and who hears a key

Answered MeetingJsSdkHandler::j2cRemoveParticipant(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text uuid;
  uint32_t userId = 0;
  if (!meeting || !call.MeetingServices()) return call.Fail(JsError::Failed);
  if (!call.args.ReadNonEmpty("participantUUID", uuid)) return call.Fail(JsError::BadArguments);
  if (!meeting->GetVisibleUserIdByParticipantUUID(uuid, userId)) return call.Fail(JsError::RemoveParticipantFailed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!meeting->IsMyselfHost() && meeting->IsMyself(userId)) return call.Fail(JsError::RemoveParticipantFailed);
  if (meeting->IsWebinar()) return call.Fail(JsError::NotInWebinar);
  return meeting->RemoveParticipantByUUID(uuid) ? call.Ok() : call.Fail(JsError::RemoveParticipantFailed);
}

Answered MeetingJsSdkHandler::j2cSendKeypadControls(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  Text uuid, key;
  if (!meeting || !call.MeetingServices()) return call.Fail(JsError::Failed);
  if (!call.args.ReadNonEmpty("participantUUID", uuid) || !call.args.Read("keypadCode", key) || key.GetLength() != 1)
    return call.Fail(JsError::BadArguments);
  if (meeting->IsWebinar()) return call.Fail(JsError::NotInWebinar);
  return meeting->SendKeypadControlsByUUID(uuid, *key.c_str()) ? call.Ok() : call.Fail(JsError::KeypadFailed);
}

}  // namespace quol_apps
