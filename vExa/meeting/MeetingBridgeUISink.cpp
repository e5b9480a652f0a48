// The meeting's window tells of people, roles, the waiting room, switches and backgrounds.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/MeetingBridgeAccess.h"
#include "vExa/meeting/MeetingBridgeSinks.h"
#include "vExa/services/JsEvents.h"

namespace quol_apps {
namespace {

constexpr uint32_t kAppChannel = 8;  // of the data between participants

void Trigger(const char* event, const Json::Value& data) {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->TriggerJsEvent(event, VexaUtil::JsonToString(data));
}

void TellMyRole(const Text& role, bool roleChanged) {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->TriggerJsEventOnMyUserContextChange(role, roleChanged);
}

void TellHostOrCoHostChange() {
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnHostCohostChange();
}

void TellControlRights(IConfAppDelegate& meeting) {
  Json::Value rights;
  rights["canControlMeetingSummary"] = meeting.CanControlMeetingSummary();
  rights["canControlMeetingQuestion"] = meeting.CanControlMeetingQuestion();
  Trigger("qxOnCanControlAuthorizedChanged", rights);
}

void TellQueryPrivilege(int32_t id) {
  Json::Value setting;
  setting["id"] = static_cast<uint32_t>(id);
  setting["description"] = ToJson(Meeting() ? Meeting()->GetQueryPrivilegeDescription(id) : Text());
  Trigger("qxOnMeetingQueryPrivilegeSettingChange", setting);
}

}  // namespace

void VexaMeetingBridgeUISinkHandle::OnUserEvent(uint32_t command, uint32_t userId) {
  // Most are of no concern here, and a large meeting has thousands of them.
  static constexpr uint32_t kHeard[] = {kHostChanged, kNameChanged,   kAvatarChanged,      kFeedbackChanged,
                                        kRoleChanged, kCoHostChanged, kBotRelationChanged, kControlRightsChanged};
  if (std::ranges::find(kHeard, command) == std::end(kHeard)) return;
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper() || !meeting || meeting->GetConfStatus() != ConfStatus::kInMeeting) return;
  const bool isMe = meeting->IsMyselfInMainMeeting(userId);
  // Pages read both spellings of a co-host, each with its event.
  auto myRole = [&](const char* coHost) {
    if (meeting->IsUserCoHost(userId)) return coHost;
    return meeting->IsWebinar() ? "panelist" : "attendee";
  };

  switch (command) {
    case kFeedbackChanged: {
      const uint32_t feedback = meeting->GetUserFeedback(userId);
      if (VexaServiceHelperConf* helper = GetConfServiceHelper())
        helper->TriggerJsEventOnFeedbackReaction(userId, feedback, false);
      break;
    }
    case kRoleChanged:
      if (isMe) TellMyRole(meeting->IsMyselfHost() ? "host" : myRole("cohost"), false);
      break;
    case kCoHostChanged:
      TellHostOrCoHostChange();
      if (isMe && !meeting->IsMyselfHost()) TellMyRole(myRole("coHost"), true);
      break;
    case kNameChanged:
    case kAvatarChanged:
      if (VexaServiceHelperConf* helper = GetConfServiceHelper(); helper && isMe) helper->TriggerJsEventOnUserInfoUpdated();
      break;
    case kControlRightsChanged:
      if (isMe) TellControlRights(*meeting);
      break;
    case kBotRelationChanged:
      if (GetMeetingUI()) GetConfServiceHelper()->AppsWithContent().OnBotRelationChange();
      break;
    case kHostChanged:
      if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnHostChangeForLvsx();
      TellHostOrCoHostChange();
      break;
    default:
      break;
  }
}

void VexaMeetingBridgeUISinkHandle::OnUserListChange(uint32_t listType, const std::vector<ConfUserListChange>& changes) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (listType != kWaitingRoomList || !GetConfServiceHelper() || !meeting) return;
  if (!meeting->IsWaitingRoomSupported() || !meeting->HasHostPrivilege()) return;
  for (const ConfUserListChange& change : changes) {
    Text name;
    if (change.action == ConfUserListChange::kLeft) {
      if (!meeting->GetWaitingRoomUserName(change.userId, name)) continue;
      if (VexaServiceHelperConf* helper = GetConfServiceHelper())
        helper->OnWaitingRoomParticipantLeave(change.participantUUID, name);
    } else if (change.action == ConfUserListChange::kJoined || change.action == ConfUserListChange::kPutBack) {
      const bool joined = change.action == ConfUserListChange::kJoined;
      if (!meeting->GetWaitingRoomUserNameEx(change.userId, name, joined)) continue;
      if (VexaServiceHelperConf* helper = GetConfServiceHelper())
        helper->OnWaitingRoomParticipantJoin(change.participantUUID, name, !joined);
    }
  }
}

void VexaMeetingBridgeUISinkHandle::OnConfEvent(uint32_t command, uint64_t value) {
  ModuleLock::Hold hold;
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  if (!helper) return;
  switch (command) {
    case kMeetingJoined:
      helper->ClearMeetingEnvTokens();
      if (VexaServiceHelperConf* same = GetConfServiceHelper()) same->AutoOpenAppsInMeeting();
      break;
    case kMeetingRejoined:
      helper->ClearMeetingEnvTokens();
      break;
    case kLeadershipModeChanged:
      if (MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler(); handler && value) {
        Log(kLogInfo, "OnLeaderShipModeChanged") << ", value:" << value;
        handler->HandlePendingSpotlightReq();
      }
      break;
    case kOwnerStatesChanged:
      helper->AppsWithContent().OnLvsxOwnerStatesChanged();
      break;
    case kWaitingRoomChanged:
      if (IsApiListedByAnyRunningApp("onWaitingRoomStateChange") && Meeting() && Meeting()->HasHostPrivilege()) {
        const Text state = VexaServiceHelperConf::ComposeWaitingRoomStateJson();
        if (VexaServiceHelperConf* same = GetConfServiceHelper()) same->TriggerJsEvent("onWaitingRoomStateChange", state);
      }
      break;
    case kSummaryStateChanged:
    case kQueryStateChanged:
      helper->OnMeetingQueryStatusChange(static_cast<uint32_t>(value), command == kSummaryStateChanged);
      break;
    case kQueryPrivilegeChanged:
      if (GetMeetingJsSdkHandler()) TellQueryPrivilege(static_cast<int32_t>(value));
      break;
    case kLayoutReset:
      VexaInterfaceImplV2::GetInstance().ClearAllRenderingContexts();
      break;
    default:
      break;
  }
}

void VexaMeetingBridgeUISinkHandle::OnVirtualBackgroundChange(const ConfBackgroundChange& change) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper() || !GetMeetingJsSdkHandler() || !Meeting()) return;
  if (change.type == VirtualBackgroundSettings::kNone) return TriggerJsEventBroadcastToAll("onRemoveVirtualBackground", {});

  Json::Value setting;
  if (change.type == VirtualBackgroundSettings::kBlur) {
    setting["backgroundSetting"] = "blur";
  } else {
    VirtualBackgroundItem item;
    Meeting()->GetVirtualBackgroundItemByPath(change.imagePath, item);
    setting["backgroundSetting"] = "background";
    setting["background"] = DescribeBackground(item);
  }
  TriggerJsEventBroadcastToAll("onSetVirtualBackground", VexaUtil::JsonToString(setting));
}

void VexaMeetingBridgeUISinkHandle::OnVirtualBackgroundAdded(const Text& itemId) {
  ModuleLock::Hold hold;
  VirtualBackgroundItem item;
  if (!GetConfServiceHelper() || !GetMeetingJsSdkHandler() || !Meeting()) return;
  if (!Meeting()->GetVirtualBackgroundItem(itemId, item)) return;
  TriggerJsEventBroadcastToAll("onAddVirtualBackground",
                               VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(item, true));
}

void VexaMeetingBridgeUISinkHandle::OnVirtualBackgroundDeleted(const HostBackgroundItem& deleted) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper() || !Meeting()) return;
  VirtualBackgroundItem item;
  Meeting()->ConvertVirtualBackgroundItem(deleted, item);
  TriggerJsEventBroadcastToAll("onDeleteVirtualBackground",
                               VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(item, false));
}

void VexaMeetingBridgeUISinkHandle::OnP2PDataReceived(uint32_t senderId, uint32_t channel,
                                                      const std::map<Text, Text>& data) {
  ModuleLock::Hold hold;
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  if (helper && channel == kAppChannel) helper->OnVexaCmdDataReceived(senderId, data);
}

void VexaMeetingBridgeUISinkHandle::OnQuerySwitchChange(bool enabled) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnQuerySummarySwitchChange(false, enabled);
}

void VexaMeetingBridgeUISinkHandle::OnSummarySwitchChange(bool enabled) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->OnQuerySummarySwitchChange(true, enabled);
}

void VexaMeetingBridgeUISinkHandle::OnAttendeeRaiseHand(uint32_t attendeeNodeId) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper())
    helper->TriggerJsEventOnFeedbackReaction(attendeeNodeId, kRaisedHand, true);
}

void VexaMeetingBridgeUISinkHandle::OnAttendeeLowerHand(uint32_t attendeeNodeId) {
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper())
    helper->TriggerJsEventOnFeedbackReaction(attendeeNodeId, kNoFeedback, true);
}

void VexaMeetingBridgeIntepretationSinkHandle::OnMeetingLanguagesChange() {
  ModuleLock::Hold hold;
  MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler();
  Text languages;
  if (!GetConfServiceHelper() || !handler || handler->GetMeetingLanguages(languages) != 0) return;
  if (VexaServiceHelperConf* helper = GetConfServiceHelper()) helper->TriggerJsEvent("onMeetingLanguagesChange", languages);
}

}  // namespace quol_apps
