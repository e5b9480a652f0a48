// What the meeting does for apps: collaboration, shared apps, indicators, sharing, streams, and my moves between rooms.
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/MeetingBridgeAccess.h"
#include "vExa/meeting/MeetingBridgeSinks.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace quol_apps {
namespace {

using Share = Helper::VexaShareStatus;
using enum QX_MEETING_BRIDGE::IQXBConfFlowEventSink::Status;

// Handlers that already hold the module lock come through here, and CallHelper takes it again, so
// the lock has to let one thread in more than once.
void TellShare(Share status, uint32_t userId) { CallHelper(&Helper::OnShareStatusChange, status, userId); }

// Passes no data. The collaboration handlers below call it last, after the window has heard of the
// change.
void TellCollaborationState() { CallHelper(&Helper::OnCollaborationSpecificStateChange); }

// The error code is passed for a success too, so only `failed` tells how the request ended.
void CompleteIndicatorRequest(uint32_t requestNumber, bool failed, int32_t code) {
  CallHelper(&Helper::CompletePendingMeetingRequest, requestNumber, failed, code);
}

// Is it me who started the collaboration? Its ids are those of the conference instance that it runs in.
bool IsMine(IConfAppDelegate& meeting, const VexaCollaborationData& data, uint32_t kind) {
  // A starter whose id can't be converted counts as somebody else, so nothing is ended or cleared
  // on my behalf.
  uint32_t starter = 0;
  return meeting.ConvertUserIdForConfInst(meeting.GetConfInstType(), kind, data.contentActorId, starter) &&
         meeting.IsMyself(starter);
}

}  // namespace

// --- Messages, participants, my video

void VexaMeetingBridgeVexaSinkHandle::OnMessageFromPt(int32_t type, const Text& text) {
  CallHelper(&Helper::HandleMessageFromPt, type, text);
}

void VexaMeetingBridgeVexaSinkHandle::OnParticipantChange(const std::vector<ConfParticipantChange>& changes) {
  ModuleLock::Hold hold;
  std::vector<ParticipantChangeInfo> participants;
  for (const ConfParticipantChange& change : changes)
    participants.push_back({change.userId, change.participantUUID, change.screenName, change.status, change.role});
  CallHelper(&Helper::OnParticipantChange, participants);
}

void VexaMeetingBridgeVexaSinkHandle::OnMyVideoSizeChange(uint32_t width, uint32_t height) {
  ModuleLock::Hold hold;
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  // The size is handed over before the check for the script handler, so the helper gets it even
  // when no app can be told. A false from SetMyVideoSize ends the event here.
  if (!helper || !helper->SetMyVideoSize(width, height) || !GetMeetingJsSdkHandler()) return;
  // Without a meeting these two conditions are skipped, and the event can still go out.
  if (IConfAppDelegate* meeting = Meeting()) {
    if (meeting->IsVirtualForegroundApiDisabled()) return;
    const bool drawsOnCamera = !Cache()->GetCameraModeAppId().IsEmpty();
    // While an app is in camera mode, the event waits for nothing: it is dropped unless the
    // rendering context runs.
    if (drawsOnCamera && !meeting->IsRenderingContextRunning()) return;
  }
  // The questions to the meeting may have left the module, so the helper is fetched anew instead
  // of using the pointer from above.
  helper = GetConfServiceHelper();
  const Text media = helper ? helper->ComposeMyMediaJson() : Text();
  if (!media.IsEmpty()) CallHelper(&Helper::TriggerJsEvent, "onMyMediaChange", media);
}

void VexaMeetingBridgeVexaSinkHandle::OnForwardedEvent(uint32_t event, const Text& arguments) {
  ModuleLock::Hold hold;
  GetMeetingUI().Call(&IVexaServiceUISink::OnForwardedVexasEvent, event, arguments);
}

// --- The app that everybody is shown

namespace {

// Closing an app for the attendees alone, and its return, change only what they see.
bool IsNoNews(const VexaShareInfoAttr& before, const VexaShareInfoAttr& now, bool seesAttendeesView) {
  // App X goes from pushed to closed for attendees and back to pushed. Whoever lacks the
  // attendees' view sees no change, so both steps are no news; an attendee hears of both. For an
  // attendee the closing is no news only if nothing was there before.
  if (now.kind == kAttrClosedForAttendees) return !seesAttendeesView || !before.kind;
  if (now.kind == kAttrPushed)
    return !seesAttendeesView && before.kind == kAttrClosedForAttendees && before.appId == now.appId;
  // For the other kinds, only empty followed by empty is dropped. EventOf relies on this: when it
  // gets an empty new attribute, the former one has a kind.
  return !before.kind && !now.kind;
}

// One push takes the place of another, which somebody else had begun.
bool EndsFormerPush(IConfAppDelegate& meeting, const VexaShareInfoAttr& before, const VexaShareInfoAttr& now,
                    bool seesAttendeesView) {
  // An app closed for the attendees is still open for everybody else, so it counts as shown to
  // them. For an attendee it is closed already and needs no second end.
  const bool wasShown = before.kind == kAttrPushed || (before.kind == kAttrClosedForAttendees && !seesAttendeesView);
  if (now.kind != kAttrPushed || !wasShown) return false;
  // User 5 showed A and user 7 now shows B: this is true for everybody but user 5, who began the
  // former push.
  if (before.appId != now.appId) return !meeting.IsMyself(before.pusherId);
  // The same app with a new pusher, from 5 to 7: true for everybody but user 7, including 5. If
  // the pusher is the same as well, nothing has ended.
  return before.pusherId != now.pusherId && !meeting.IsMyself(now.pusherId);
}

// What the window hears. An empty attribute ends what the former one began.
VexaShareInfoAttr EventOf(const VexaShareInfoAttr& before, const VexaShareInfoAttr& now) {
  // The comparison takes kAttrClosedForOthers as the highest kind known here. Whoever adds a
  // higher one must move this bound, or the window gets an empty attribute in its place.
  if (now.kind > kAttrClosedForOthers) return {};  // a newer client's
  if (now.kind) return now;
  // The new attribute is empty, so the app and the pusher have to come from the former one.
  if (before.kind != kAttrCollaborate)
    return {.kind = kAttrClosedForAll, .appId = before.appId, .pusherId = before.pusherId};
  // Only the end of a collaboration carries the former lastNumber on; a closed app leaves it at
  // its default.
  return {.kind = kAttrEndCollaborate, .appId = before.appId, .pusherId = before.pusherId, .lastNumber = before.lastNumber};
}

}  // namespace

// Works from two states of one attribute, not from an event: it drops pairs that change nothing
// for this user, ends a push that was replaced, and then tells the new state. One change can
// therefore reach the window as two calls.
void VexaMeetingBridgeVexaSinkHandle::OnShareInfoAttrChange(const Text& oldAttr, const Text& newAttr) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !GetMeetingUI()) return;
  VexaShareInfoAttr before, now;
  ParseVexaShareInfoAttr(oldAttr, before);
  ParseVexaShareInfoAttr(newAttr, now);
  const bool seesAttendeesView = meeting->IsWebinarAttendee();
  if (IsNoNews(before, now, seesAttendeesView)) return;
  // Has to come before the event for the new push. When user 7 replaces A of user 5 with B, the
  // window hears that A is closed for all and then that B is pushed, both with user 7 as the one
  // who did it.
  if (EndsFormerPush(*meeting, before, now, seesAttendeesView))
    GetMeetingUI().Call(&IVexaServiceUISink::OnShareAppInfoChanged, before.appId, kAttrClosedForAll, now.pusherId, 0);
  const VexaShareInfoAttr event = EventOf(before, now);
  // The third argument changes its meaning with the kind: who closed the app when it is closed for
  // attendees, otherwise who pushed it.
  GetMeetingUI().Call(&IVexaServiceUISink::OnShareAppInfoChanged, event.appId, event.kind,
                      event.kind == kAttrClosedForAttendees ? event.closerId : event.pusherId, event.lastNumber);
}

// --- Collaboration

void VexaMeetingBridgeVexaSinkHandle::OnCollaborationSignal1() {
  ModuleLock::Hold hold;
  GetMeetingUI().Call(&IVexaServiceUISink::OnCollaborationSignal1);
  TellCollaborationState();
}

void VexaMeetingBridgeVexaSinkHandle::OnCollaborationSignal2() {
  ModuleLock::Hold hold;
  GetMeetingUI().Call(&IVexaServiceUISink::OnCollaborationSignal2);
  TellCollaborationState();
}

void VexaMeetingBridgeVexaSinkHandle::OnCollaborationSignal3() {
  ModuleLock::Hold hold;
  GetMeetingUI().Call(&IVexaServiceUISink::OnCollaborationSignal3);
  TellCollaborationState();
}

void VexaMeetingBridgeVexaSinkHandle::OnCollaborationDataChange(const MeetingCollaborationRecord& oldData,
                                                                const MeetingCollaborationRecord& newData, uint32_t kind) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper() || !meeting) return;
  const VexaCollaborationData before = VexaServiceHelperConf::ParseCollaborationData(oldData);
  const VexaCollaborationData now = VexaServiceHelperConf::ParseCollaborationData(newData);
  // Going from app X to app Y, or to none, ends X, while new data for X itself doesn't. The ids
  // are converted only after that, and with the `kind` of this event, since they belong to that
  // conference instance.
  const bool endedMine = !before.appId.IsEmpty() && before.appId != now.appId && IsMine(*meeting, before, kind);
  // Only the client of the user who started the former app sends its end, so the other
  // participants don't repeat it.
  if (endedMine) CallHelper(&Helper::SendCollaborateChangeEvent, before.appId, kCollaborateEnd, Text());
  // When no app follows, the id is empty both here and in the call to the window below.
  CallHelper(&Helper::ForgetToastInfo, now.appId);
  GetMeetingUI().Call(&IVexaServiceUISink::OnCollaborationDataUpdated, now.appId, kind);
  TellCollaborationState();
}

// --- Dynamic indicators, tokens

void VexaMeetingBridgeVexaSinkHandle::OnSetDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {
  ModuleLock::Hold hold;
  CompleteIndicatorRequest(requestNumber, failed, JsError::SetIndicatorFailed);
  GetMeetingUI().Call(&IVexaServiceUISink::OnSetDynamicIndicatorResult, requestNumber, failed, detail);
}

void VexaMeetingBridgeVexaSinkHandle::OnRemoveDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {
  ModuleLock::Hold hold;
  CompleteIndicatorRequest(requestNumber, failed, JsError::RemoveIndicatorFailed);
  GetMeetingUI().Call(&IVexaServiceUISink::OnRemoveDynamicIndicatorResult, requestNumber, failed, detail);
}

void VexaMeetingBridgeVexaSinkHandle::OnUpdateDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {
  ModuleLock::Hold hold;
  CompleteIndicatorRequest(requestNumber, failed, JsError::UpdateIndicatorFailed);
  GetMeetingUI().Call(&IVexaServiceUISink::OnUpdateDynamicIndicatorResult, requestNumber, failed, detail);
}

void VexaMeetingBridgeVexaSinkHandle::OnTimerUpdateIndication(const tqv::timer_update_data_t& previous,
                                                              const tqv::timer_update_data_t& current, uint32_t instType) {
  CallHelper(&Helper::OnVexasTimerUpdateIndication, previous, current, instType);
}

void VexaMeetingBridgeVexaSinkHandle::OnUserInfoMeetingTokenResult(bool success, const Text& callKey, const Text& token) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper()) return;
  // Runs after a failure as well, and its text is delivered with either code. The call key leads
  // the result back to the call that asked for the token.
  const Text result = Core()->OnJsCallMeetingToken(callKey, token);
  DeliverJsSdkCallResult(callKey, {success ? JsError::Ok : JsError::Failed, result, {}});
}

// --- Sharing

void VexaMeetingBridgeVexaSinkHandle::OnShareSoundChanged(uint32_t shareSourceId) {
  ModuleLock::Hold hold;
  // The helper is told about users, not sources, so the id is looked up first, under the same
  // lock. Without a meeting there is nobody to look up, and the report is dropped.
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kShareSoundChanged, meeting->GetSharerUserId(shareSourceId));
}
void VexaMeetingBridgeVexaSinkHandle::OnShareStarted(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kShareStarted, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareStopped(uint32_t userId) {
  ModuleLock::Hold hold;
  // Reported as kOwnShareStopped, unlike the stop of a share source below, which is kShareStopped.
  // The two aren't interchangeable, although both handlers take a user id.
  TellShare(Share::kOwnShareStopped, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareSourceStarted(uint32_t shareSourceId) {
  ModuleLock::Hold hold;
  // Ends in the same status as OnShareStarted, but starts from a source id that has to be turned
  // into a user first.
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kShareStarted, meeting->GetSharerUserId(shareSourceId));
}
void VexaMeetingBridgeVexaSinkHandle::OnShareSourceStopped(uint32_t userId) {
  ModuleLock::Hold hold;
  // Gets a user id already, unlike its counterpart for the start, so it needs no meeting for a
  // look-up.
  TellShare(Share::kShareStopped, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareResized(uint32_t source) {
  ModuleLock::Hold hold;
  // `source` is looked up with GetSharerUserIdBySource, the shareSourceId of the handlers above
  // with GetSharerUserId. Don't swap the two.
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kShareResized, meeting->GetSharerUserIdBySource(source));
}
void VexaMeetingBridgeVexaSinkHandle::OnSoundShareStarted(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kSoundStarted, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnSoundShareStopped(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kSoundStopped, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnMySoundShareStarted() {
  ModuleLock::Hold hold;
  // The event names nobody, so my own id is taken from the meeting.
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kOwnSoundStarted, meeting->GetMyUserId());
}
void VexaMeetingBridgeVexaSinkHandle::OnMySoundShareStopped() {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kOwnSoundStopped, meeting->GetMyUserId());
}
void VexaMeetingBridgeVexaSinkHandle::OnMyShareStarted(uint32_t source) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kLocalShareStarted, meeting->GetSharerUserIdBySource(source));
}
void VexaMeetingBridgeVexaSinkHandle::OnMyShareStopped(uint32_t source) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = Meeting()) TellShare(Share::kLocalShareStopped, meeting->GetSharerUserIdBySource(source));
}

// --- I go from room to room

namespace {

// The room is left behind: what I showed to it goes as well. The client may move me meanwhile, and what is in the main
// meeting is not the room's.
void ClearMyThingsInRoom(uint32_t instType) {
  IConfAppDelegate* meeting = Meeting();
  // Reads the current instance at each call. It is asked again right before each removal, because
  // the calls in between may have moved me to another place.
  const auto isHere = [&] { return meeting && meeting->GetConfInstType() == instType; };
  if (!isHere()) return;
  // A list of our own, filled by the helper, so removing an indicator below doesn't disturb the
  // loop.
  std::map<Text, DynamicIndicatorInfo> indicators;
  CallHelper(&Helper::GetDynamicIndicatorList, indicators);
  for (const auto& [appId, indicator] : indicators) {
    if (!meeting->IsMyself(indicator.userId) || !isHere()) continue;
    CallHelper(&Helper::RemoveAndSendDynamicIndicator, appId);
  }
  VexaCollaborationData collaboration;
  CallHelper(&Helper::GetCollaborationData, kCollaborationHere, collaboration);
  // isHere comes last because IsMine calls the meeting first. Asked any earlier, its answer could
  // be out of date when the empty record is written, and the main meeting's collaboration would be
  // cleared.
  if (!collaboration.appId.IsEmpty() && IsMine(*meeting, collaboration, kCollaborationHere) && isHere())
    meeting->SetOrClearMeetingAppRecord({}, true);
}

// Runs on kLeaving and again on kLeft. For a new breakout room the first run clears my things and
// the rendering contexts and calls SetBoReady; the second clears again, updates the main meeting's
// UUID, reports the room as left and removes its sink handler. A green room goes the same way
// without SetBoReady and the UUID.
void OnRoomBesideLeft(uint32_t status, uint32_t instType) {
  ClearMyThingsInRoom(instType);
  VexaInterfaceImplV2::GetInstance().ClearAllRenderingContexts();
  const bool isNewRoom = instType == kConfInstNewBreakoutRoom;
  if (isNewRoom && status == kLeaving) CallHelper(&Helper::SetBoReady);
  if (status != kLeft) return;
  if (isNewRoom) CallHelper(&Helper::UpdateMainMeetingUUID);
  CallHelper(&Helper::OnRoomLeft, instType);
  // Undoes the AddMultiConfInsSinkHandler of kJoined, after the helper has heard that the room is
  // gone.
  VexaMeetingBridgeMgr::GetInstance().RemoveMultiConfInsSinkHandler(instType);
}

// A room that the client enters beside the main meeting, or comes back from. What was reported of a place while I was
// elsewhere is news once I am there.
void OnRoomBesideChanged(uint32_t status, uint32_t instType) {
  // A status without a case here does nothing.
  switch (status) {
    case kLeaving:
    case kLeft:
      return OnRoomBesideLeft(status, instType);
    case kJoined:
      CallHelper(&Helper::RunDeferredTimerUpdates);
      return VexaMeetingBridgeMgr::GetInstance().AddMultiConfInsSinkHandler(instType);
    // Only the held-back timer updates run; the sink handler is added on kJoined and not a second
    // time here.
    case kJoinedAgain:
      return CallHelper(&Helper::RunDeferredTimerUpdates);
    case kSwitched:
      // Comes before the messages to Core, as it comes before the sink handler on kJoined. Going
      // to or from a green room then sends a second message after the common one.
      CallHelper(&Helper::RunDeferredTimerUpdates);
      Core()->PumpMsg_OnJoinLeaveGreenRoomOrNewBoForLvsx();
      if (instType == kConfInstGreenRoom) Core()->PumpMsg_OnLeavedGreenRoomForLvsx();
      return;
  }
}

// Rooms of their own have apps of their own.
bool BringsOtherApps(uint32_t status) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return false;
  if (status == kJoinedMeeting) return meeting->IsMeetingKindOne();
  return status == kJoined && IsInRoomOfItsOwn(*meeting);
}

}  // namespace

void VexaMeetingBridgeVexaSinkHandle::OnConfFlowStatusChanged(uint32_t status, uint32_t instType) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper()) return;
  // Statuses of other instances, such as the main meeting, skip the room handling but still reach
  // the check below.
  if (instType == kConfInstGreenRoom || instType == kConfInstNewBreakoutRoom) OnRoomBesideChanged(status, instType);
  // Follows the room handling, which may have left the module, so the meeting and its window are
  // both fetched anew here.
  if (BringsOtherApps(status)) GetMeetingUI().Call(&IVexaServiceUISink::RefreshAppList);
}

// --- Apps that stream the meeting, or read its content

void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppStatusChange(const LvsxAppStatusInfo& report) {
  // The handlers from here on make a single call and look nothing up before it, so the lock that
  // CallHelper and CallContentApps take is enough.
  CallHelper(&Helper::OnLvsxAppStatusChange, report);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppOwnerIndexUpdated(const LvsxAppStatusInfo& report) {
  CallHelper(&Helper::OnLVSXAppInstanceOwnerIndexUpdated, report);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppPermissionRequest(const KorLVSXRequestInfo& request, uint32_t instType) {
  CallHelper(&Helper::OnLVSXAppPermissionRequestReceived, request, instType);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppPermissionResult(const KorLVSXRequestInfo& request, uint32_t instType) {
  CallHelper(&Helper::OnLVSXAppPermissionResultReceived, request, instType);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppDataDeleted(uint32_t instId) {
  CallHelper(&Helper::OnLVSXAppDataDeleted, instId, false);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxHostSetting(uint32_t value) {
  CallHelper(&Helper::OnLvsxHostSettingChanged, value);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppInstanceEnded(const LvsxAppStatusInfo& report) {
  CallHelper(&Helper::OnLVSXAppInstanceEnded, report);
}
void VexaMeetingBridgeVexaSinkHandle::OnCreateLvsxSessionFailed(int64_t code, const Text& appId) {
  CallHelper(&Helper::OnCreateLVSXSessionFailed, code, appId);
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppListChanged(bool changed) {
  // A report without a change stops here, as it does for the icon path and the text below.
  if (changed) CallContentApps(&ContentApps::OnLvsxAANListChanged);
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppIconPath(bool changed, const Text& appId, const Text& iconPath) {
  if (changed) CallContentApps(&ContentApps::OnLvsxAANIconPathChanged, appId, iconPath);
}
// Has no flag for a change, so each report is passed on.
void VexaMeetingBridgeVexaSinkHandle::OnContentAppStateChanged() { CallContentApps(&ContentApps::OnLvsxAANStateChanged); }
void VexaMeetingBridgeVexaSinkHandle::OnContentAppText(bool changed, const Text& appId, const Text& text) {
  if (changed) CallContentApps(&ContentApps::OnLvsxAANExtraTextChanged, appId, text);
}
void VexaMeetingBridgeVexaSinkHandle::OnUserAppListChanged(const std::set<Text>& appIds, uint32_t ownerIndex) {
  // An empty set is passed on too, so the receiver also hears when an owner has no such apps left.
  CallContentApps(&ContentApps::OnUserPSDKAppListChanged, appIds, ownerIndex);
}

}  // namespace quol_apps
