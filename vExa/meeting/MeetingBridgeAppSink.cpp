// What the meeting does for apps: collaboration, shared apps, indicators, sharing, streams, and my moves between rooms.
#include "vExa/core/Log.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/MeetingBridgeAccess.h"
#include "vExa/meeting/MeetingBridgeSinks.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace quol_apps {
namespace {

using Share = VexaServiceHelperConf::VexaShareStatus;

void TellShare(Share status, uint32_t userId) {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnShareStatusChange(status, userId);
}

void TellCollaborationState() {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnCollaborationSpecificStateChange();
}

void CompleteIndicatorRequest(uint32_t requestNumber, bool failed, int32_t code) {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper())
    helper->CompletePendingMeetingRequest(requestNumber, failed, code);
}

// Is it me who started the collaboration? Its ids are those of the conference instance that it runs in.
bool IsMine(IConfAppDelegate& meeting, const VexaCollaborationData& data, uint32_t kind) {
  uint32_t starter = 0;
  return meeting.ConvertUserIdForConfInst(meeting.GetConfInstType(), kind, data.contentActorId, starter) &&
         meeting.IsMyself(starter);
}

}  // namespace

// --- Messages, participants, my video

void VexaMeetingBridgeVexaSinkHandle::OnMessageFromPt(int32_t type, const Text& text) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->HandleMessageFromPt(type, text);
}

void VexaMeetingBridgeVexaSinkHandle::OnParticipantChange(const std::vector<ConfParticipantChange>& changes) {
  ModuleLock::Hold hold;
  std::vector<ParticipantChangeInfo> participants;
  for (const ConfParticipantChange& change : changes)
    participants.push_back({change.userId, change.participantUUID, change.screenName, change.status, change.role});
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnParticipantChange(participants);
}

void VexaMeetingBridgeVexaSinkHandle::OnMyVideoSizeChange(uint32_t width, uint32_t height) {
  ModuleLock::Hold hold;
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  if (!helper || !helper->SetMyVideoSize(width, height) || !GetMeetingJsSdkHandler()) return;
  if (IConfAppDelegate* meeting = GetMeeting()) {
    if (meeting->IsVirtualForegroundApiDisabled()) return;
    const bool drawsOnCamera = !QuolAppDataCache::GetInstance()->GetCameraModeAppId().IsEmpty();
    if (drawsOnCamera && !meeting->IsRenderingContextRunning()) return;
  }
  helper = GetConfServiceHelper();
  const Text media = helper ? helper->ComposeMyMediaJson() : Text();
  helper = GetConfServiceHelper();
  if (helper && !media.IsEmpty()) helper->TriggerJsEvent("onMyMediaChange", media);
}

void VexaMeetingBridgeVexaSinkHandle::OnForwardedEvent(uint32_t event, const Text& arguments) {
  ModuleLock::Hold hold;
  GetMeetingUI().Call(&IVexaServiceUISink::OnForwardedVexasEvent, event, arguments);
}

// --- The app that everybody is shown

void VexaMeetingBridgeVexaSinkHandle::OnShareInfoAttrChange(const Text& oldAttr, const Text& newAttr) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = GetMeeting();
  if (!meeting || !GetMeetingUI()) return;
  VexaShareInfoAttr before, now, event;
  ParseVexaShareInfoAttr(oldAttr, before);
  ParseVexaShareInfoAttr(newAttr, now);
  if (!before.kind && !now.kind) return;

  const bool seesAttendeesView = meeting->IsWebinarAttendee();
  const bool isSameApp = before.appId == now.appId;
  switch (now.kind) {
    case 0:
      event.appId = before.appId;
      event.pusherId = before.pusherId;
      event.kind = before.kind == kAttrCollaborate ? kAttrEndCollaborate : kAttrClosedForAll;
      if (before.kind == kAttrCollaborate) event.lastNumber = before.lastNumber;
      break;
    case kAttrPushed:
      // It was closed for the attendees only: for everybody else nothing changes.
      if (!seesAttendeesView && before.kind == kAttrClosedForAttendees && isSameApp) return;
      event = now;
      break;
    case kAttrClosedForAttendees:
      if (!seesAttendeesView || !before.kind) return;
      event = now;
      break;
    case kAttrCollaborate:
    case kAttrEndCollaborate:
    case kAttrClosedForAll:
    case kAttrClosedForOthers:
      event = now;
      break;
    default:
      break;
  }

  const bool replaces = now.kind == kAttrPushed &&
                        (before.kind == kAttrPushed || (before.kind == kAttrClosedForAttendees && !seesAttendeesView));
  if (replaces) {
    const bool tellsStop = isSameApp ? !meeting->IsMyself(now.pusherId) && before.pusherId != now.pusherId
                                     : !meeting->IsMyself(before.pusherId);
    if (tellsStop)
      GetMeetingUI().Call(&IVexaServiceUISink::OnShareAppInfoChanged, before.appId, kAttrClosedForAll, now.pusherId, 0);
  }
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
  IConfAppDelegate* meeting = GetMeeting();
  if (!GetConfServiceHelper() || !meeting) return;
  const VexaCollaborationData before = VexaServiceHelperConf::ParseCollaborationData(oldData);
  const VexaCollaborationData now = VexaServiceHelperConf::ParseCollaborationData(newData);
  constexpr uint32_t kEnd = 1;
  const bool endedMine = !before.appId.IsEmpty() && before.appId != now.appId && IsMine(*meeting, before, kind);
  if (VexaServiceHelperConf* helper = GetConfServiceHelper(); helper && endedMine)
    helper->SendCollaborateChangeEvent(before.appId, kEnd, {});
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->ForgetToastInfo(now.appId);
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
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper())
    helper->OnVexasTimerUpdateIndication(previous, current, instType);
}

void VexaMeetingBridgeVexaSinkHandle::OnUserInfoMeetingTokenResult(bool success, const Text& callKey, const Text& token) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper()) return;
  const Text result = VexaInterfaceImpl::GetInstance()->OnJsCallMeetingToken(callKey, token);
  DeliverJsSdkCallResult(callKey, {success ? JsError::Ok : JsError::Failed, result, {}});
}

// --- Sharing

void VexaMeetingBridgeVexaSinkHandle::OnShareSoundChanged(uint32_t shareSourceId) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting())
    TellShare(Share::kShareSoundChanged, meeting->GetSharerUserId(shareSourceId));
}
void VexaMeetingBridgeVexaSinkHandle::OnShareStarted(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kShareStarted, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareStopped(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kOwnShareStopped, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareSourceStarted(uint32_t shareSourceId) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting()) TellShare(Share::kShareStarted, meeting->GetSharerUserId(shareSourceId));
}
void VexaMeetingBridgeVexaSinkHandle::OnShareSourceStopped(uint32_t userId) {
  ModuleLock::Hold hold;
  TellShare(Share::kShareStopped, userId);
}
void VexaMeetingBridgeVexaSinkHandle::OnShareResized(uint32_t source) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting()) TellShare(Share::kShareResized, meeting->GetSharerUserIdBySource(source));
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
  if (IConfAppDelegate* meeting = GetMeeting()) TellShare(Share::kOwnSoundStarted, meeting->GetMyUserId());
}
void VexaMeetingBridgeVexaSinkHandle::OnMySoundShareStopped() {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting()) TellShare(Share::kOwnSoundStopped, meeting->GetMyUserId());
}
void VexaMeetingBridgeVexaSinkHandle::OnMyShareStarted(uint32_t source) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting())
    TellShare(Share::kLocalShareStarted, meeting->GetSharerUserIdBySource(source));
}
void VexaMeetingBridgeVexaSinkHandle::OnMyShareStopped(uint32_t source) {
  ModuleLock::Hold hold;
  if (IConfAppDelegate* meeting = GetMeeting())
    TellShare(Share::kLocalShareStopped, meeting->GetSharerUserIdBySource(source));
}

// --- I go from room to room

namespace {

// The room is left behind: what I showed to it goes as well. Once I am back in the main meeting, what is here is not the
// room's.
void ClearMyThingsInRoom(uint32_t instType) {
  IConfAppDelegate* meeting = GetMeeting();
  if (!meeting || meeting->GetConfInstType() != instType) return;
  std::map<Text, DynamicIndicatorInfo> indicators;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->GetDynamicIndicatorList(indicators);
  for (const auto& [appId, indicator] : indicators) {
    if (!meeting->IsMyself(indicator.userId)) continue;
    if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->RemoveAndSendDynamicIndicator(appId);
  }
  VexaCollaborationData collaboration;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->GetCollaborationData(0, collaboration);
  if (!collaboration.appId.IsEmpty() && IsMine(*meeting, collaboration, 0)) meeting->SetOrClearMeetingAppRecord({}, true);
}

}  // namespace

void VexaMeetingBridgeVexaSinkHandle::OnConfFlowStatusChanged(uint32_t status, uint32_t instType) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper()) return;
  const bool isBeside = instType == kConfInstGreenRoom || instType == kConfInstNewBreakoutRoom;
  const bool isNewRoom = instType == kConfInstNewBreakoutRoom;
  VexaMeetingBridgeMgr& bridge = VexaMeetingBridgeMgr::GetInstance();

  if (isBeside && (status == kLeaving || status == kLeft)) {
    ClearMyThingsInRoom(instType);
    VexaInterfaceImplV2::GetInstance().ClearAllRenderingContexts();
    VexaServiceHelperConf* helper = GetConfServiceHelper();
    if (helper && isNewRoom) status == kLeaving ? helper->SetBoReady() : helper->UpdateMainMeetingUUID();
    if (status == kLeft) {
      if (VexaServiceHelperConf* same = GetConfServiceHelper()) same->ForgetDeferredTimerUpdates(instType);
      bridge.RemoveMultiConfInsSinkHandler(instType);
    }
  }
  if (isBeside && (status == kJoined || status == kJoinedAgain)) {
    if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->RunDeferredTimerUpdates();
    if (status == kJoined) bridge.AddMultiConfInsSinkHandler(instType);
  }
  if (status == kSwitched) {
    if (isBeside) VexaInterfaceImpl::GetInstance()->PumpMsg_OnJoinLeaveGreenRoomOrNewBoForLvsx();
    if (instType == kConfInstGreenRoom) VexaInterfaceImpl::GetInstance()->PumpMsg_OnLeavedGreenRoomForLvsx();
  }

  IConfAppDelegate* meeting = GetMeeting();
  if (!meeting) return;
  const bool otherApps = (status == kJoined && (meeting->IsInBreakoutRoom() || meeting->IsMultiConfStateThree() ||
                                                meeting->IsMeetingKindThree() || meeting->IsInNewBreakoutRoom())) ||
                         (status == kJoinedMeeting && meeting->IsMeetingKindOne());
  if (otherApps) GetMeetingUI().Call(&IVexaServiceUISink::RefreshAppList);
}

// --- Apps that stream the meeting, or read its content

void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppStatusChange(const LvsxAppStatusInfo& report) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLvsxAppStatusChange(report);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppOwnerIndexUpdated(const LvsxAppStatusInfo& report) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLVSXAppInstanceOwnerIndexUpdated(report);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppPermissionRequest(const KorLVSXRequestInfo& request, uint32_t instType) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLVSXAppPermissionRequestReceived(request, instType);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppPermissionResult(const KorLVSXRequestInfo& request, uint32_t instType) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLVSXAppPermissionResultReceived(request, instType);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppDataDeleted(uint32_t instId) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLVSXAppDataDeleted(instId, false);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxHostSetting(uint32_t value) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLvsxHostSettingChanged(value);
}
void VexaMeetingBridgeVexaSinkHandle::OnLvsxAppInstanceEnded(const LvsxAppStatusInfo& report) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLVSXAppInstanceEnded(report);
}
void VexaMeetingBridgeVexaSinkHandle::OnCreateLvsxSessionFailed(int64_t code, const Text& appId) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnCreateLVSXSessionFailed(code, appId);
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppListChanged(bool changed) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper(); helper && changed) helper->OnLvsxAANListChanged();
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppIconPath(bool changed, const Text& appId, const Text& iconPath) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper(); helper && changed)
    helper->OnLvsxAANIconPathChanged(appId, iconPath);
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppStateChanged() {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnLvsxAANStateChanged();
}
void VexaMeetingBridgeVexaSinkHandle::OnContentAppText(bool changed, const Text& appId, const Text& text) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper(); helper && changed)
    helper->OnLvsxAANExtraTextChanged(appId, text);
}
void VexaMeetingBridgeVexaSinkHandle::OnUserAppListChanged(const std::set<Text>& appIds, uint32_t ownerIndex) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnUserPSDKAppListChanged(appIds, ownerIndex);
}

}  // namespace quol_apps
