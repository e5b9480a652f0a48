// The others' audio and video: what the host does to everybody's, and what I do to mine of theirs.
#include <algorithm>
#include <string_view>

#include "platform/Convert.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr size_t kMostParticipants = 10;
constexpr const char* kOldIdList = "user_list";

// Whom a call names. Nobody stands for everybody.
struct NamedUsers {
  std::set<uint32_t> userIds;
  bool byOldId = false;
};

// A list that is spoilt, or names only people who aren't here, is refused: it must not come to mean everybody.
bool ParseCommonUserIdListParas(const CallArgs& args, const char* key, NamedUsers& named) {
  const Json::Value* list = FindMember(args.Json(), key);
  if (!list || list->isNull()) return true;
  IConfAppDelegate* meeting = Meeting();
  std::vector<Text> ids;
  if (!ReadValue(*list, ids) || !meeting) return false;
  if (list->empty()) return true;
  named.byOldId = std::string_view(key) == kOldIdList;
  for (const Text& id : ids) {
    uint32_t userId = 0;
    const bool isKnown = named.byOldId ? meeting->IsValidUserIdText(id) && Kor::StringToUInt(id, userId)
                                       : meeting->GetUserIdByParticipantUUIDInRoom(id, userId);
    if (isKnown) named.userIds.insert(userId);
  }
  return !named.userIds.empty();
}

bool ParseJ2CToggleParticipantMediaAudioParas(const CallArgs& args, NamedUsers& named, bool& on) {
  if (!ParseCommonUserIdListParas(args, "user_UUID_list", named)) return false;
  if (named.userIds.empty() && !ParseCommonUserIdListParas(args, kOldIdList, named)) return false;
  return args.Read("audio", on);
}

bool ParseJ2CSetIncomingParticipantAudioParas(const CallArgs& args, NamedUsers& named, bool& on) {
  return ParseCommonUserIdListParas(args, "participantUUIDs", named) && args.Read("audio", on);
}

// The people whom the prompt names.
int32_t CollectParticipantAudioTargets(IConfAppDelegate* meeting, const NamedUsers& named, bool forMyEarsOnly,
                                       std::vector<ConsentTargetParticipant>& targets) {
  if (!meeting) return JsError::Failed;
  if (!forMyEarsOnly && !IsHostOrCoHost()) return JsError::OnlyHost;
  if (named.userIds.size() > kMostParticipants)
    return forMyEarsOnly ? JsError::TooManySpeakersToMute : JsError::TooManyToMute;
  bool isConnected = true;
  for (const uint32_t userId : named.userIds) {
    if (meeting->IsMyself(userId)) return JsError::SelfNotAllowed;
    if (meeting->IsUserUnavailable(userId) || (!meeting->IsInBreakoutRoom() && meeting->IsUserInOtherRoom(userId))) continue;
    const Text screenName = meeting->GetUserScreenName(userId);
    if (screenName.IsEmpty()) continue;
    isConnected = meeting->IsUserAudioConnected(userId);
    targets.push_back({screenName, userId});
  }
  if (!named.userIds.empty() && targets.empty()) return JsError::BadUser;
  if (targets.size() == 1 && !isConnected) return JsError::ParticipantWithoutAudio;
  std::sort(targets.begin(), targets.end());
  return JsError::Ok;
}

// The client returns the prompt with the user's answer. One that leaves the people out has asked about all of them.
bool WasPrompted(const ApiCall& call, uint32_t userId) {
  const std::vector<ConsentTargetParticipant>& prompted = call.consent.targetParticipants;
  return prompted.empty() || std::ranges::count(prompted, userId, &ConsentTargetParticipant::userId) > 0;
}

// The user has agreed to those whom the prompt named; the page may have named others, who come only now. False when nobody
// is left: that must not come to mean everybody.
bool KeepPrompted(const ApiCall& call, NamedUsers& named) {
  if (named.userIds.empty()) return true;
  std::erase_if(named.userIds, [&](uint32_t userId) { return !WasPrompted(call, userId); });
  return !named.userIds.empty();
}

// The list is the main meeting's also while I am in the green room, which plays its own people by their ids there.
bool ListHeardParticipants(std::vector<MeetingParticipantInfo>& participants) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !MeetingJsSdkHandler::GetParticipantList(participants)) return false;
  if (!meeting->IsInGreenRoom()) return true;
  for (MeetingParticipantInfo& participant : participants)
    if (meeting->GetUserIdByParticipantUUIDInRoom(participant.participantUUID, participant.userId))
      participant.audioLevel = meeting->GetUserAudioLevel(participant.userId);
  return true;
}

Text BuildIncomingParticipantAudioJson(const std::vector<MeetingParticipantInfo>& participants) {
  if (participants.empty()) return {};
  Json::Value list;
  list["participants"] = Json::arrayValue;
  for (const MeetingParticipantInfo& participant : participants) {
    if (participant.participantUUID.IsEmpty()) continue;
    Json::Value& entry = list["participants"].append(Json::objectValue);
    entry["participantUUID"] = ToJson(participant.participantUUID);
    entry["audio"] = participant.audioLevel > 0;
  }
  return VexaUtil::JsonToString(list);
}

}  // namespace

// --- Audio

Answered MeetingJsSdkHandler::j2cToggleParticipantMediaAudio(ApiCall& call) {
  NamedUsers named;
  bool on = false;
  std::vector<ConsentTargetParticipant> targets;
  int32_t code = ParseJ2CToggleParticipantMediaAudioParas(call.args, named, on) ? JsError::Ok : JsError::BadArguments;
  if (!code && call.Meeting() && call.Meeting()->IsInGreenRoom()) code = JsError::NotInGreenRoom;
  if (!code) code = CollectParticipantAudioTargets(call.Meeting(), named, /*forMyEarsOnly=*/false, targets);
  if (code) return WarnOfOldId(call, named.byOldId, call.Fail(code));
  return AskConsent(call, on ? ConsentItem::UnmuteParticipants : ConsentItem::MuteParticipants,
                    [&](JsCallConsentRequest& request) { request.targetParticipants = targets; });
}

Answered MeetingJsSdkHandler::FinishParticipantMediaAudio(ApiCall& call) {
  NamedUsers named;
  bool on = false;
  const bool isRead = ParseJ2CToggleParticipantMediaAudioParas(call.args, named, on);
  if (!isRead || !KeepPrompted(call, named)) return call.Fail(JsError::MuteSomeFailed);  // they have left meanwhile
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  const bool isDone = call.Meeting()->ToggleParticipantsAudio(named.userIds, !on);
  const int32_t code = named.userIds.empty() ? JsError::MuteAllFailed : JsError::MuteSomeFailed;
  return WarnOfOldId(call, named.byOldId, isDone ? call.Ok() : call.Fail(code));
}

Answered MeetingJsSdkHandler::j2cSetIncomingParticipantAudioState(ApiCall& call) {
  NamedUsers named;
  bool on = false;
  std::vector<ConsentTargetParticipant> targets;
  if (!ParseJ2CSetIncomingParticipantAudioParas(call.args, named, on)) return call.Fail(JsError::BadArguments);
  if (const int32_t code = CollectParticipantAudioTargets(call.Meeting(), named, /*forMyEarsOnly=*/true, targets))
    return call.Fail(code);
  return AskConsent(call, on ? ConsentItem::HearParticipants : ConsentItem::SilenceParticipants,
                    [&](JsCallConsentRequest& request) { request.targetParticipants = targets; });
}

Answered MeetingJsSdkHandler::FinishIncomingParticipantAudioState(ApiCall& call) {
  NamedUsers named;
  bool on = false;
  std::vector<MeetingParticipantInfo> participants, changed;
  const bool isRead = ParseJ2CSetIncomingParticipantAudioParas(call.args, named, on);
  if (!isRead || !KeepPrompted(call, named)) return call.Fail(JsError::IncomingAudioNotChanged);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting || !ListHeardParticipants(participants)) return call.Fail(JsError::Failed);
  std::erase_if(participants, [&](const MeetingParticipantInfo& other) {
    return named.userIds.empty() ? meeting->IsMyself(other.userId) : !named.userIds.contains(other.userId);
  });
  if (!named.userIds.empty() && participants.empty()) return call.Fail(JsError::IncomingAudioNotChanged);
  const float volume = on ? 1.0f : 0.0f;
  bool isDone = true;
  for (MeetingParticipantInfo& participant : participants) {
    if ((participant.audioLevel > 0) == on) continue;
    if (meeting->SetUserAudioValue(participant.userId, /*reserved=*/0, volume)) {
      participant.audioLevel = volume;
      changed.push_back(participant);
    } else {
      isDone = false;
    }
  }
  if (!isDone) return call.Fail(JsError::IncomingAudioNotChanged);
  if (!changed.empty())
    TriggerJsEventByEnv("onIncomingParticipantAudioChange", BuildIncomingParticipantAudioJson(changed), call.runningEnv);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cGetIncomingParticipantAudioState(ApiCall& call) {
  NamedUsers named;
  std::vector<MeetingParticipantInfo> participants;
  const bool isRead =
      call.params.IsEmpty() || (call.args.IsObject() && ParseCommonUserIdListParas(call.args, "participantUUIDs", named));
  if (!isRead) return call.Fail(JsError::BadArguments);
  if (!ListHeardParticipants(participants)) return call.Fail(JsError::Failed);
  if (named.userIds.empty()) return call.Ok(BuildIncomingParticipantAudioJson(participants));
  std::erase_if(participants, [&](const MeetingParticipantInfo& other) { return !named.userIds.contains(other.userId); });
  std::ranges::sort(participants, {}, &MeetingParticipantInfo::userId);
  return participants.empty() ? call.Fail(JsError::Failed) : call.Ok(BuildIncomingParticipantAudioJson(participants));
}

// --- Video

namespace {

// Each of them once. Who isn't here is passed over.
int32_t CollectVideoTargets(IConfAppDelegate& meeting, const std::vector<Text>& uuids,
                            std::vector<MeetingParticipantInfo>& targets) {
  const Text mine = meeting.GetMyParticipantUUID();
  if (!mine.IsEmpty() && std::ranges::find(uuids, mine) != uuids.end()) return JsError::UserNotSupported;
  std::vector<MeetingParticipantInfo> participants;
  if (!MeetingJsSdkHandler::GetParticipantList(participants)) return JsError::Failed;
  std::map<Text, MeetingParticipantInfo> others;  // whom the list has not come to yet
  for (const MeetingParticipantInfo& participant : participants)
    others.try_emplace(participant.participantUUID, participant);
  for (const Text& uuid : uuids) {
    const auto found = others.extract(uuid);
    if (uuid.IsEmpty() || !found) continue;
    if (meeting.IsUserWebinarAttendee(found.mapped().userId)) return JsError::AttendeeMayNotStartVideo;
    if (!found.mapped().screenName.IsEmpty()) targets.push_back(found.mapped());
  }
  if (targets.empty()) return JsError::BadUser;
  if (targets.size() > kMostParticipants) return JsError::TooManyVideos;
  return targets.size() == 1 && !targets[0].hasVideoSource ? JsError::ParticipantWithoutCamera : JsError::Ok;
}

int32_t CheckJ2CToggleParticipantMediaVideoPermissionAndParas(const ApiCall& call,
                                                              std::vector<MeetingParticipantInfo>& targets, bool& start) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return JsError::Failed;
  if (!IsHostOrCoHost()) return JsError::OnlyHost;
  if (meeting->IsParticipantsStartVideoDisallowed()) return JsError::ParticipantsMayNotStartVideo;
  if (!call.args.Read("video", start)) return JsError::BadArguments;
  if (start && meeting->IsAskToStartVideoDisallowed()) return JsError::ParticipantsMayNotStartVideo;
  const Json::Value* list = FindMember(call.args.Json(), "participantUUIDs");
  std::vector<Text> uuids;
  if (!list || !ReadValue(*list, uuids) || list->empty()) return JsError::BadArguments;
  return CollectVideoTargets(*meeting, uuids, targets);
}

}  // namespace

Answered MeetingJsSdkHandler::j2cToggleParticipantMediaVideo(ApiCall& call) {
  std::vector<MeetingParticipantInfo> targets;
  bool start = false;
  if (const int32_t code = CheckJ2CToggleParticipantMediaVideoPermissionAndParas(call, targets, start))
    return call.Fail(code);
  return AskConsent(call, start ? ConsentItem::StartParticipantsVideo : ConsentItem::StopParticipantsVideo,
                    [&](JsCallConsentRequest& request) {
                      for (const MeetingParticipantInfo& target : targets)
                        request.targetParticipants.push_back({target.screenName, target.userId});
                      std::ranges::sort(request.targetParticipants, std::less());
                    });
}

Answered MeetingJsSdkHandler::FinishParticipantMediaVideo(ApiCall& call) {
  std::vector<MeetingParticipantInfo> targets;
  bool start = false;
  if (const int32_t code = CheckJ2CToggleParticipantMediaVideoPermissionAndParas(call, targets, start))
    return call.Fail(code);
  std::erase_if(targets, [&](const MeetingParticipantInfo& target) { return !WasPrompted(call, target.userId); });
  if (targets.empty()) return call.Fail(JsError::BadUser);
  std::vector<uint32_t> userIds;
  for (const MeetingParticipantInfo& target : targets)
    if ((target.videoOn != 0) != start) userIds.push_back(target.userId);
  if (userIds.empty()) return call.Ok();
  const bool isDone = call.Meeting() && call.Meeting()->ToggleParticipantsVideo(userIds, start);
  const int32_t code = start ? JsError::StartParticipantsVideoFailed : JsError::StopParticipantsVideoFailed;
  return isDone ? call.Ok() : call.Fail(code);
}

// --- Photos

Answered MeetingJsSdkHandler::j2cTakeMyPhoto(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  if (call.Meeting() && call.Meeting()->IsInImmersiveMode()) return call.Fail(JsError::NotInImmersive);
  if (!services) return call.Fail(JsError::Failed);
  return call.Answer(services->Photos().TakeMyPhoto(call));
}

// Nobody named is everybody. One unknown name, and nobody is asked.
Answered MeetingJsSdkHandler::j2cTakeParticipantPhoto(ApiCall& call) {
  constexpr uint32_t kMostPhotos = 50;
  VexaServiceHelperConf* services = call.MeetingServices();
  if (call.Meeting() && call.Meeting()->IsInImmersiveMode()) return call.Fail(JsError::NotInImmersive);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  std::vector<uint32_t> userIds;
  if (const Json::Value* list = FindMember(call.args.Json(), "participantUUIDs"); list && !list->isNull()) {
    if (!list->isArray()) return call.Fail(JsError::BadArguments);
    if (list->size() > kMostPhotos) return call.Fail(JsError::TooManyUsers);
    for (const Json::Value& element : *list) {
      Text uuid;
      uint32_t userId = 0;
      if (!ReadValue(element, uuid) || !call.Meeting() || !call.Meeting()->GetVisibleUserIdByParticipantUUID(uuid, userId))
        return call.Fail(JsError::BadUser);
      userIds.push_back(userId);
    }
  }
  VexaHead app;  // the others are told which app asks
  if (!services || !call.Meeting() || !services->GetCachedVexaHead(call.appId, app)) return call.Fail(JsError::Failed);
  return services->Photos().TakeParticipantPhotos(call, app.displayName, userIds) ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
