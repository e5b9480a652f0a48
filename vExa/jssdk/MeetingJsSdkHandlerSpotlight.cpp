// Whom I have pinned in my window, and whom everybody sees in the spotlight. The meeting's window does both.
#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {
namespace {

// CheckSpotlightUser compares this with the number already there: with eight in the spotlight a
// ninth may join, with nine a tenth is refused.
constexpr size_t kMostSpotlights = 9;
// How long mSpotlightTimer is set for after the first spotlight. While it runs, TrySpotlightUser
// keeps further requests waiting.
constexpr unsigned kLeadershipTimeout = 500;  // ms

// Nobody for a page that names nobody. False when it names somebody who isn't here.
bool ParseParticipantUUIDList(const CallArgs& args, std::vector<uint32_t>& userIds) {
  const Json::Value* list = FindMember(args.Json(), "participantUUIDs");
  if (!list || list->isNull()) return true;
  if (!list->isArray()) return false;
  IConfAppDelegate* meeting = Meeting();
  // An empty array ends like a missing one: true, with no ids. Callers have to decide what that
  // means. On false the ids found so far are still in userIds, so the result must not be used
  // then.
  for (const Json::Value& element : *list) {
    Text uuid;
    uint32_t userId = 0;
    // The meeting is tested here and not before the loop, so its absence matters just when there
    // is a name to look up.
    if (!ReadValue(element, uuid) || !meeting || !meeting->GetVisibleUserIdByParticipantUUID(uuid, userId)) return false;
    userIds.push_back(userId);
  }
  return true;
}

// Empty when the sink fills in nothing, so an empty result alone doesn't prove that the spotlight
// is empty.
std::vector<uint32_t> GetSpotlighted(HostPtr<IVexaServiceUISink> sink) {
  std::vector<uint32_t> userIds;
  sink.Call(&IVexaServiceUISink::GetSpotlightedUsers, userIds);
  return userIds;
}

HostPtr<IVexaServiceUISink> SinkOf(VExaRunningEnv env) {
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  return sdk ? sdk->GetVexaServiceUISink(env) : nullptr;
}

// Run when a call comes in and again when its turn comes, as the meeting may have changed in
// between. The early returns leave isSpotlighted alone, so callers set it to false first.
int32_t CheckSpotlightUser(const PendingSpotlightRequest& request, bool& isSpotlighted) {
  IConfAppDelegate* meeting = Meeting();
  const HostPtr<IVexaServiceUISink> sink = SinkOf(request.runningEnv);
  if (!sink || !meeting) return JsError::Failed;
  if (const int32_t code = meeting->CheckCanSpotlightParticipant(request.userId)) return code;
  // The sink is tested a second time because it can go away during the call into the meeting.
  if (!sink) return JsError::Failed;
  const std::vector<uint32_t> spotlighted = GetSpotlighted(sink);
  isSpotlighted = std::ranges::count(spotlighted, request.userId) > 0;
  // Somebody who is in the spotlight already passes even when it is full, since nothing would be
  // added.
  return isSpotlighted || spotlighted.size() < kMostSpotlights ? JsError::Ok : JsError::TooManySpotlights;
}

// Looks among the visible users first and, in a webinar, then among the attendees. Id 0 stands for
// nobody, so a lookup that succeeds with 0 doesn't count as found.
bool FindUser(IConfAppDelegate& meeting, const Text& participantUUID, uint32_t& userId) {
  if (meeting.GetVisibleUserIdByParticipantUUID(participantUUID, userId) && userId) return true;
  if (!meeting.IsWebinar()) return false;
  const std::vector<MeetingParticipantInfo> attendees = meeting.GetWebinarAttendeeList();
  const auto found = std::ranges::find(attendees, participantUUID, &MeetingParticipantInfo::participantUUID);
  userId = found == attendees.end() ? 0 : found->userId;
  return userId != 0;
}

bool IsLeaderShipModeOn() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->IsLeaderShipModeOn();
}

}  // namespace

// --- Pins

Answered MeetingJsSdkHandler::j2cAddParticipantPins(ApiCall& call) {
  std::vector<uint32_t> userIds;
  bool onSecondScreen = false;
  // Stays false when the page doesn't say.
  call.args.Read("secondaryDisplay", onSecondScreen);
  // To pin nobody makes no sense, so here an empty list is refused, unlike in
  // j2cRemoveParticipantPins.
  if (!ParseParticipantUUIDList(call.args, userIds) || userIds.empty()) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  const bool areSeveral = userIds.size() > 1;
  if (IConfAppDelegate* meeting = call.Meeting()) {
    if (!areSeveral && meeting->IsPinningUnavailable()) return call.Fail(JsError::PinningUnavailable);
    // One more pin beside an existing one is judged like several at once: a single name meets
    // CheckPinState when somebody is pinned already, and two names meet it in either case.
    if ((areSeveral || sink.Call(&IVexaServiceUISink::HasPinnedParticipants)) && meeting->CheckPinState())
      return call.Fail(JsError::MultiPinningUnavailable);
  }
  if (areSeveral && onSecondScreen) return call.Fail(JsError::NoMultiPinOnSecondScreen);
  if (areSeveral && !sink.Call(&IVexaServiceUISink::CanPinMultipleParticipants)) return call.Fail(JsError::MayNotPinSeveral);
  // The questions above may have lost the sink. Without this test the page would hear Ok for a pin
  // that was not passed on.
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::PinParticipants, call.requestId, call, userIds, onSecondScreen, call.webviewId);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cRemoveParticipantPins(ApiCall& call) {
  std::vector<uint32_t> userIds;
  bool onSecondScreen = false;
  call.args.Read("secondaryDisplay", onSecondScreen);
  // No names is fine here: the empty list goes to the window as it is.
  if (!ParseParticipantUUIDList(call.args, userIds)) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::UnpinParticipants, call.requestId, call, userIds, onSecondScreen, call.webviewId);
  return call.Ok();
}

// --- The spotlight

Answered MeetingJsSdkHandler::j2cGetParticipantSpotlights(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  Json::Value answer;
  // Set before the loop, so that an empty spotlight is answered with an empty array and not with a
  // missing key.
  answer["participantUUIDs"] = Json::arrayValue;
  // Users for whom the meeting has no UUID are left out, so the answer can be shorter than the
  // spotlight.
  for (const uint32_t userId : GetSpotlighted(sink))
    if (Text uuid; call.Meeting() && call.Meeting()->GetParticipantUUIDByUserId(userId, uuid) && !uuid.IsEmpty())
      answer["participantUUIDs"].append(ToJson(uuid));
  return call.Ok(answer);
}

Answered MeetingJsSdkHandler::j2cRemoveParticipantSpotlights(ApiCall& call) {
  std::vector<uint32_t> userIds;
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  // Comes before the arguments are read, so a user without the role hears of the role even if the
  // names are wrong too.
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  // Without names it is everybody, and for everybody: a list that stands in place of the object doesn't mean that.
  if (call.hasUnreadableData || !ParseParticipantUUIDList(call.args, userIds)) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::RemoveSpotlights, call.requestId, call, userIds);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cAddParticipantSpotlight(ApiCall& call) {
  Text uuid;
  // The user id starts as 0 and is filled in by FindUser below. The request is copied into the
  // queue after that, so what stands there has its id.
  PendingSpotlightRequest request{call.requestId, call.appId, 0, call.runningEnv};
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHost);
  if (!call.args.ReadNonEmpty("participantUUID", uuid) || !FindUser(*meeting, uuid, request.userId))
    return call.Fail(JsError::BadArguments);
  bool isSpotlighted = false;
  // Checked before queuing, so that a hopeless request is refused at once, and one for a user
  // already in the spotlight succeeds without waiting behind others.
  if (const int32_t code = CheckSpotlightUser(request, isSpotlighted)) return call.Fail(code);
  if (isSpotlighted) return call.Ok();

  // It stands in the queue before the host is asked, which may answer the call at once.
  const size_t ahead = mSpotlightRequests.size();
  mSpotlightRequests.push_back(request);
  int32_t code = JsError::Ok;
  const bool waits = ahead > 0 || TrySpotlightUser(request, code);
  Log(kLogInfo, "j2cAddParticipantSpotlight") << " bPendingReq:" << waits << ", pending req size:" << ahead;
  if (waits) return call.Later();
  // An answer given now must not leave the request in the queue, or HandlePendingSpotlightReq
  // would try it again.
  TakeSpotlightRequest(call.requestId);
  return call.Answer(code);
}

// True when the request has to wait: for the host's answer, or until the meeting follows the host's video order, which the
// first spotlight switches on.
bool MeetingJsSdkHandler::TrySpotlightUser(const PendingSpotlightRequest& request, int32_t& code) {
  const auto trace = [] { return Log(kLogInfo, "TrySpotlightUser"); };
  bool isSpotlighted = false;
  code = CheckSpotlightUser(request, isSpotlighted);
  // Code Ok with false means done: somebody else may have put this user in the spotlight while the
  // request waited, and the page hears of success.
  if (code || isSpotlighted) return false;
  const HostPtr<IVexaServiceUISink> sink = SinkOf(kMeetingEnv);
  if (!sink) {
    code = JsError::Failed;
    return false;
  }
  // This has to come before the window is asked. While the first spotlight settles no second one
  // is sent, and the request is tried again after HandlePendingSpotlightReq has stopped the timer.
  if (mSpotlightTimer.Id()) {
    trace() << ", timer != 0";
    return true;
  }
  sink.Call(&IVexaServiceUISink::SpotlightParticipant, request, request.appId, request.userId);
  const size_t spotlights = GetSpotlighted(sink).size();
  trace() << ", size:" << spotlights;
  // With pins in the window the host has to be asked, so the request stays in the queue until
  // FinishAddParticipantSpotlight and the end of its call.
  if (sink.Call(&IVexaServiceUISink::HasPinnedParticipants)) {
    trace() << ", pinned Users Count > 0";
    return true;
  }
  if (!sink) {  // nobody knows whether the window has done it
    code = JsError::Failed;
    return false;
  }
  // This request is answered at once, and the timer holds back those after it. If A makes the
  // first spotlight, A gets its Ok, and B, coming while the timer runs, is queued.
  if (spotlights <= 1 && !IsLeaderShipModeOn()) {
    trace() << ", waiting for lead ship mode";
    mSpotlightTimer.Start(kLeadershipTimeout, this);
  }
  return false;
}

// The host has answered for pinned participants. If it made the first spotlight the others wait on, else it is their turn.
Answered MeetingJsSdkHandler::FinishAddParticipantSpotlight(ApiCall& call) {
  const auto queued = std::ranges::find(mSpotlightRequests, call.requestId, &PendingSpotlightRequest::requestId);
  // The request may have been dropped while the host was asking. Then there is nothing left to
  // wait for.
  if (queued == mSpotlightRequests.end()) return call.Ok();
  // A copy, because the checks below call out of this class, and a change to the queue would leave
  // the iterator dangling.
  const PendingSpotlightRequest request = *queued;
  bool isSpotlighted = false;
  // The request isn't taken from the queue here. ForgetCall does that by its id, and if the timer
  // was started here, DropSpotlightRequests then doesn't wake the next one early.
  if (CheckSpotlightUser(request, isSpotlighted) == JsError::Ok && GetSpotlighted(SinkOf(kMeetingEnv)).size() == 1 &&
      !IsLeaderShipModeOn())
    mSpotlightTimer.Start(kLeadershipTimeout, this);
  return call.Ok();
}

// The result tells whether the request was still queued, and so whether it is still owed an
// answer.
bool MeetingJsSdkHandler::TakeSpotlightRequest(const Text& requestId) {
  return std::erase_if(mSpotlightRequests,
                       [&](const PendingSpotlightRequest& request) { return request.requestId == requestId; }) > 0;
}

// Unless the timer runs, the queue waits for its first request alone, and has to go on without it.
void MeetingJsSdkHandler::DropSpotlightRequests(const std::vector<Text>& requestIds) {
  const auto goes = [&](const PendingSpotlightRequest& one) { return std::ranges::count(requestIds, one.requestId) > 0; };
  // Has to be found out before the erasing, which puts another request in front.
  const bool firstGoes = !mSpotlightRequests.empty() && goes(mSpotlightRequests.front());
  std::erase_if(mSpotlightRequests, goes);
  // With A, B and C queued and no timer, dropping A sends the message that gets B tried. Dropping
  // C sends none, since A is still being waited for.
  if (firstGoes && !mSpotlightTimer.Id() && !mSpotlightRequests.empty()) Core()->PumpMsg_HandlePendingSpotlightReq();
}

// The app's other pages still wait for theirs.
void MeetingJsSdkHandler::RemovePendingSpotlightRequests(const Text& appId, const Text& webviewId) {
  std::vector<Text> requestIds;
  for (const PendingSpotlightRequest& request : mSpotlightRequests) {
    J2CAPIInfo call;
    const bool waits = Core()->GetPendingJsCall(request.requestId, call);
    // A request whose call is no longer pending has no page to compare, so the app alone decides.
    if (request.appId == appId && (!waits || call.webviewId == webviewId)) requestIds.push_back(request.requestId);
  }
  DropSpotlightRequests(requestIds);
  // The answers go out after the queue has let go of these requests, so nothing that an answer
  // sets off finds them there.
  for (const Text& requestId : requestIds) DeliverJsSdkCallResult(requestId, JsError::Failed);
}

void MeetingJsSdkHandler::ForgetCall(const Text& requestId, int32_t code) {
  mCameraRequests.erase(requestId);
  // After a success the wishes are kept, after a failure they go with the call.
  if (code != JsError::Ok)
    std::erase_if(mCollaborateWishes, [&](const CollaborateWishes& wishes) { return wishes.requestId == requestId; });
  if (!mSpotlightRequests.empty()) DropSpotlightRequests({requestId});
}

void MeetingJsSdkHandler::HandlePendingSpotlightReq() {
  // Stopped first, or TrySpotlightUser would see a running timer and send the front request back
  // to waiting.
  mSpotlightTimer.Stop();
  while (!mSpotlightRequests.empty()) {
    // A copy, since the front may leave the queue while it is being tried.
    const PendingSpotlightRequest request = mSpotlightRequests.front();
    int32_t code = JsError::Ok;
    // The request keeps its place in front. With A, B and C queued, A may make the first
    // spotlight, start the timer and be answered. B then meets the timer and the loop ends, with B
    // and C still waiting.
    if (TrySpotlightUser(request, code)) return;
    // If the request has gone from the queue meanwhile, no result is delivered for it here, which
    // would otherwise be a second one.
    if (TakeSpotlightRequest(request.requestId)) DeliverJsSdkCallResult(request.requestId, code);
  }
}

}  // namespace quol_apps
