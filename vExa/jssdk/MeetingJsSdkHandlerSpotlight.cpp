// Whom I have pinned in my window, and whom everybody sees in the spotlight. The meeting's window does both.
#include <algorithm>

#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {
namespace {

constexpr size_t kMostSpotlights = 9;
constexpr unsigned kLeadershipTimeout = 500;  // ms

// Nobody for a page that names nobody. False when it names somebody who isn't here.
bool ReadUsers(const CallArgs& args, std::vector<uint32_t>& userIds) {
  const Json::Value* list = FindMember(args.Json(), "participantUUIDs");
  if (!list || list->isNull()) return true;
  if (!list->isArray()) return false;
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  for (const Json::Value& element : *list) {
    Text uuid;
    uint32_t userId = 0;
    if (!ReadValue(element, uuid) || !meeting || !meeting->GetVisibleUserIdByParticipantUUID(uuid, userId)) return false;
    userIds.push_back(userId);
  }
  return true;
}

std::vector<uint32_t> GetSpotlighted(HostPtr<IVexaServiceUISink> sink) {
  std::vector<uint32_t> userIds;
  sink.Call(&IVexaServiceUISink::GetSpotlightedUsers, userIds);
  return userIds;
}

HostPtr<IVexaServiceUISink> SinkOf(VExaRunningEnv env) {
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  return sdk ? sdk->GetVexaServiceUISink(env) : nullptr;
}

int32_t CheckSpotlight(const PendingSpotlightRequest& request, bool& isSpotlighted) {
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  const HostPtr<IVexaServiceUISink> sink = SinkOf(request.runningEnv);
  if (!sink || !meeting) return JsError::Failed;
  if (const int32_t code = meeting->CheckCanSpotlightParticipant(request.userId)) return code;
  const std::vector<uint32_t> spotlighted = GetSpotlighted(sink);
  isSpotlighted = std::ranges::count(spotlighted, request.userId) > 0;
  return isSpotlighted || spotlighted.size() < kMostSpotlights ? JsError::Ok : JsError::TooManySpotlights;
}

bool FindUser(IConfAppDelegate& meeting, const Text& participantUUID, uint32_t& userId) {
  if (meeting.GetVisibleUserIdByParticipantUUID(participantUUID, userId) && userId) return true;
  if (!meeting.IsWebinar()) return false;
  for (const MeetingParticipantInfo& attendee : meeting.GetWebinarAttendeeList())
    if (attendee.participantUUID == participantUUID) return userId = attendee.userId, userId != 0;
  return false;
}

}  // namespace

// --- Pins

int MeetingJsSdkHandler::j2cAddParticipantPins(ApiCall& call) {
  std::vector<uint32_t> userIds;
  bool onSecondScreen = false;
  call.args.Read("secondaryDisplay", onSecondScreen);
  if (!ReadUsers(call.args, userIds) || userIds.empty()) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  const bool areSeveral = userIds.size() > 1;
  if (IConfAppDelegate* meeting = call.Meeting()) {
    if (!areSeveral && meeting->IsPinningUnavailable()) return call.Fail(JsError::PinningUnavailable);
    if ((areSeveral || sink.Call(&IVexaServiceUISink::HasPinnedParticipants)) && meeting->CheckPinState())
      return call.Fail(JsError::MultiPinningUnavailable);
  }
  if (areSeveral && onSecondScreen) return call.Fail(JsError::NoMultiPinOnSecondScreen);
  if (areSeveral && !sink.Call(&IVexaServiceUISink::CanPinMultipleParticipants)) return call.Fail(JsError::MayNotPinSeveral);
  sink.Call(&IVexaServiceUISink::PinParticipants, call.requestId, call, userIds, onSecondScreen, call.webviewId);
  return call.Ok();
}

int MeetingJsSdkHandler::j2cRemoveParticipantPins(ApiCall& call) {
  std::vector<uint32_t> userIds;
  bool onSecondScreen = false;
  call.args.Read("secondaryDisplay", onSecondScreen);
  if (!ReadUsers(call.args, userIds)) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::UnpinParticipants, call.requestId, call, userIds, onSecondScreen, call.webviewId);
  return call.Ok();
}

// --- The spotlight

int MeetingJsSdkHandler::j2cGetParticipantSpotlights(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["participantUUIDs"] = Json::arrayValue;
  for (const uint32_t userId : GetSpotlighted(sink))
    if (Text uuid; call.Meeting() && call.Meeting()->GetParticipantUUIDByUserId(userId, uuid))
      answer["participantUUIDs"].append(ToJson(uuid));
  return call.Ok(answer);
}

int MeetingJsSdkHandler::j2cRemoveParticipantSpotlights(ApiCall& call) {
  std::vector<uint32_t> userIds;
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!ReadUsers(call.args, userIds)) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::RemoveSpotlights, call.requestId, call, userIds);
  return call.Ok();
}

int MeetingJsSdkHandler::j2cAddParticipantSpotlight(ApiCall& call) {
  Text uuid;
  PendingSpotlightRequest request{call.requestId, call.appId, 0, call.runningEnv};
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!call.args.ReadNonEmpty("participantUUID", uuid) || !FindUser(*call.Meeting(), uuid, request.userId))
    return call.Fail(JsError::BadArguments);
  bool isSpotlighted = false;
  if (const int32_t code = CheckSpotlight(request, isSpotlighted)) return call.Fail(code);
  if (isSpotlighted) return call.Ok();

  // It stands in the queue before the host is asked, which may answer the call at once.
  const bool isFirst = spotlightRequests_.empty();
  spotlightRequests_.push_back(request);
  int32_t code = JsError::Ok;
  if (!isFirst || TrySpotlight(request, code)) return call.Later();
  TakeSpotlightRequest(call.requestId);
  return code ? call.Fail(code) : call.Ok();
}

// True when the request has to wait: for the host's answer, or until the meeting follows the host's video order, which the
// first spotlight switches on.
bool MeetingJsSdkHandler::TrySpotlight(const PendingSpotlightRequest& request, int32_t& code) {
  bool isSpotlighted = false;
  code = CheckSpotlight(request, isSpotlighted);
  if (code || isSpotlighted) return false;
  const HostPtr<IVexaServiceUISink> sink = SinkOf(kMeetingEnv);
  if (!sink) return code = JsError::Failed, false;
  if (spotlightTimer_.Id()) return true;
  sink.Call(&IVexaServiceUISink::SpotlightParticipant, request, request.appId, request.userId);
  if (sink.Call(&IVexaServiceUISink::HasPinnedParticipants)) return true;
  WaitForLeadership();
  return false;
}

void MeetingJsSdkHandler::WaitForLeadership() {
  IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
  if (meeting && !meeting->IsLeaderShipModeOn() && GetSpotlighted(SinkOf(kMeetingEnv)).size() <= 1)
    spotlightTimer_.Start(kLeadershipTimeout, this);
}

// The host has answered for pinned participants.
int MeetingJsSdkHandler::FinishAddParticipantSpotlight(ApiCall& call) {
  WaitForLeadership();
  return call.Ok();
}

bool MeetingJsSdkHandler::TakeSpotlightRequest(const Text& requestId) {
  return std::erase_if(spotlightRequests_,
                       [&](const PendingSpotlightRequest& request) { return request.requestId == requestId; }) > 0;
}

void MeetingJsSdkHandler::ForgetCall(const Text& requestId) {
  cameraRequests_.erase(requestId);
  if (TakeSpotlightRequest(requestId) && !spotlightTimer_.Id())
    VexaInterfaceImpl::GetInstance()->PumpMsg_HandlePendingSpotlightReq();  // it was in the others' way
}

void MeetingJsSdkHandler::HandlePendingSpotlightReq() {
  spotlightTimer_.Stop();
  while (!spotlightRequests_.empty()) {
    const PendingSpotlightRequest request = spotlightRequests_.front();
    int32_t code = JsError::Ok;
    if (TrySpotlight(request, code)) return;
    if (TakeSpotlightRequest(request.requestId)) DeliverJsSdkCallResult(request.requestId, code);
  }
}

}  // namespace quol_apps
