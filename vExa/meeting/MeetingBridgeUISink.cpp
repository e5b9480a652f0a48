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
  CallHelper(&Helper::TriggerJsEvent, event, VexaUtil::JsonToString(data));
}

// The flag is true when a co-host change is the cause and false when it is a role change.
void TellMyRole(const Text& role, bool roleChanged) {
  CallHelper(&Helper::TriggerJsEventOnMyUserContextChange, role, roleChanged);
}

// The id is signed for the lookup and unsigned in the JSON: -1 would reach the page as 4294967295.
void TellQueryPrivilege(int32_t id) {
  Json::Value setting;
  setting["id"] = static_cast<uint32_t>(id);
  // Without a meeting the description is empty, but the event still goes out with its id.
  setting["description"] = ToJson(Meeting() ? Meeting()->GetQueryPrivilegeDescription(id) : Text());
  Trigger("qxOnMeetingQueryPrivilegeSettingChange", setting);
}

// Pages read both spellings of a co-host, each with its event.
Text MyRole(IConfAppDelegate& meeting, uint32_t myId, const char* coHost) {
  // Knows no host, so callers must rule that out first. Being co-host comes before the kind of
  // meeting: a co-host in a webinar is not called a panelist.
  if (meeting.IsUserCoHost(myId)) return coHost;
  return meeting.IsWebinar() ? "panelist" : "attendee";
}

// All these functions share one signature so that they fit the table below; what one does not need
// stays unnamed.
void TellHostChange(IConfAppDelegate&, uint32_t, bool) {
  CallHelper(&Helper::OnHostChangeForLvsx);
  CallHelper(&Helper::OnHostCohostChange);
}
void TellCoHostChange(IConfAppDelegate& meeting, uint32_t userId, bool isMe) {
  CallHelper(&Helper::OnHostCohostChange);
  if (isMe && !meeting.IsMyselfHost()) TellMyRole(MyRole(meeting, userId, "coHost"), true);
}
// The host is checked before MyRole is asked, for the same reason.
void TellRoleChange(IConfAppDelegate& meeting, uint32_t userId, bool isMe) {
  if (isMe) TellMyRole(meeting.IsMyselfHost() ? "host" : MyRole(meeting, userId, "cohost"), false);
}
// The last argument is false here and true for the hands that attendees raise or lower below.
void TellFeedback(IConfAppDelegate& meeting, uint32_t userId, bool) {
  CallHelper(&Helper::TriggerJsEventOnFeedbackReaction, userId, meeting.GetUserFeedback(userId), false);
}
// Serves a changed name and a changed picture alike; the page gets one event for both.
void TellMyInfo(IConfAppDelegate&, uint32_t, bool isMe) {
  if (isMe) CallHelper(&Helper::TriggerJsEventOnUserInfoUpdated);
}
// Sends both rights each time, whichever of them changed.
void TellMyControlRights(IConfAppDelegate& meeting, uint32_t, bool isMe) {
  if (!isMe) return;
  Json::Value rights;
  rights["canControlMeetingSummary"] = meeting.CanControlMeetingSummary();
  rights["canControlMeetingQuestion"] = meeting.CanControlMeetingQuestion();
  Trigger("qxOnCanControlAuthorizedChanged", rights);
}
void TellBotRelation(IConfAppDelegate&, uint32_t, bool) { CallContentApps(&ContentApps::OnBotRelationChange); }

// The others are of no concern here, and a large meeting has thousands of them.
struct UserEvent {
  // The search stops at the first row with this command, so a second row for the same one would
  // never be reached.
  uint32_t command;
  void (*tell)(IConfAppDelegate& meeting, uint32_t userId, bool isMe);
};
using enum IKorConfUIAPI::UserCommand;
// A new event needs a row here and a function of the shared signature; OnUserEvent itself stays as
// it is.
constexpr UserEvent kUserEvents[] = {{kHostChanged, TellHostChange},
                                     {kCoHostChanged, TellCoHostChange},
                                     {kRoleChanged, TellRoleChange},
                                     {kFeedbackChanged, TellFeedback},
                                     {kNameChanged, TellMyInfo},
                                     {kAvatarChanged, TellMyInfo},
                                     {kControlRightsChanged, TellMyControlRights},
                                     {kBotRelationChanged, TellBotRelation}};

}  // namespace

void VexaMeetingBridgeUISinkHandle::OnUserEvent(uint32_t command, uint32_t userId) {
  // Looked up before the lock is taken, so the many events without a row cost no locking. The
  // table is constant and needs no lock.
  const auto event = std::ranges::find(kUserEvents, command, &UserEvent::command);
  if (event == std::end(kUserEvents)) return;
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  // The functions in the table take the meeting by reference and do not check it, so that is done
  // here. Before the meeting is joined, or after it is left, events are dropped.
  if (!GetConfServiceHelper() || !meeting || meeting->GetConfStatus() != ConfStatus::kInMeeting) return;
  event->tell(*meeting, userId, meeting->IsMyselfInMainMeeting(userId));
}

void VexaMeetingBridgeUISinkHandle::OnUserListChange(uint32_t listType, const std::vector<ConfUserListChange>& changes) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (listType != kWaitingRoomList || !GetConfServiceHelper() || !meeting) return;
  if (!meeting->IsWaitingRoomSupported() || !meeting->HasHostPrivilege()) return;
  for (const ConfUserListChange& change : changes) {
    Text name;
    if (change.action == ConfUserListChange::kLeft) {
      // A person without a name to show is skipped, and the rest of the changes are still told.
      if (!meeting->GetWaitingRoomUserName(change.userId, name)) continue;
      CallHelper(&Helper::OnWaitingRoomParticipantLeave, change.participantUUID, name);
    } else if (change.action == ConfUserListChange::kJoined || change.action == ConfUserListChange::kPutBack) {
      // Someone put back into the waiting room is told by the same call as someone new: a new
      // arrival ends in false, one put back in true.
      const bool joined = change.action == ConfUserListChange::kJoined;
      if (!meeting->GetWaitingRoomUserNameEx(change.userId, name, joined)) continue;
      CallHelper(&Helper::OnWaitingRoomParticipantJoin, change.participantUUID, name, !joined);
    }
  }
}

// The meaning of the value depends on the command; several cases ignore it.
void VexaMeetingBridgeUISinkHandle::OnConfEvent(uint32_t command, uint64_t value) {
  ModuleLock::Hold hold;
  VexaServiceHelperConf* helper = GetConfServiceHelper();
  if (!helper) return;
  switch (command) {
    case kMeetingJoined:
      // Joining and joining again both clear the tokens, but apps are opened by themselves on the
      // first alone.
      helper->ClearMeetingEnvTokens();
      CallHelper(&Helper::AutoOpenAppsInMeeting);
      break;
    case kMeetingRejoined:
      helper->ClearMeetingEnvTokens();
      break;
    case kLeadershipModeChanged:
      // Acts when the value is not 0, that is when the mode is on, and a script handler exists.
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
        CallHelper(&Helper::TriggerJsEvent, "onWaitingRoomStateChange", state);
      }
      break;
    case kSummaryStateChanged:
    case kQueryStateChanged:
      // Both states take the same path; the second argument is true for the summary and false for
      // queries.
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
  // Taking the background away is an event of its own without data, not a setting with an empty
  // background.
  if (change.type == VirtualBackgroundSettings::kNone) return TriggerJsEventBroadcastToAll("onRemoveVirtualBackground", {});

  Json::Value setting;
  // Blur has no picture to describe. Whatever is neither none nor blur is treated as a picture and
  // looked up by its path.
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
  // The event brings an id alone, so an item that cannot be found is not told.
  if (!Meeting()->GetVirtualBackgroundItem(itemId, item)) return;
  TriggerJsEventBroadcastToAll("onAddVirtualBackground",
                               VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(item, true));
}

void VexaMeetingBridgeUISinkHandle::OnVirtualBackgroundDeleted(const HostBackgroundItem& deleted) {
  ModuleLock::Hold hold;
  if (!GetConfServiceHelper() || !Meeting()) return;
  VirtualBackgroundItem item;
  // The deleted item comes with the event and is converted, not looked up by id as an added one
  // is. The false below marks the change as a removal.
  Meeting()->ConvertVirtualBackgroundItem(deleted, item);
  TriggerJsEventBroadcastToAll("onDeleteVirtualBackground",
                               VexaServiceHelperConf::ComposeVirtualBackgroundChangeJson(item, false));
}

void VexaMeetingBridgeUISinkHandle::OnP2PDataReceived(uint32_t senderId, uint32_t channel,
                                                      const std::map<Text, Text>& data) {
  if (channel == kAppChannel) CallHelper(&Helper::OnVexaCmdDataReceived, senderId, data);
}

void VexaMeetingBridgeUISinkHandle::OnQuerySwitchChange(bool enabled) {
  // The first argument says which switch it was: false for queries, true for the summary.
  CallHelper(&Helper::OnQuerySummarySwitchChange, false, enabled);
}

void VexaMeetingBridgeUISinkHandle::OnSummarySwitchChange(bool enabled) {
  CallHelper(&Helper::OnQuerySummarySwitchChange, true, enabled);
}

void VexaMeetingBridgeUISinkHandle::OnAttendeeRaiseHand(uint32_t attendeeNodeId) {
  CallHelper(&Helper::TriggerJsEventOnFeedbackReaction, attendeeNodeId, kRaisedHand, true);
}

void VexaMeetingBridgeUISinkHandle::OnAttendeeLowerHand(uint32_t attendeeNodeId) {
  // A lowered hand is told as having no feedback, which takes back the raised one.
  CallHelper(&Helper::TriggerJsEventOnFeedbackReaction, attendeeNodeId, kNoFeedback, true);
}

void VexaMeetingBridgeIntepretationSinkHandle::OnMeetingLanguagesChange() {
  ModuleLock::Hold hold;
  MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler();
  Text languages;
  // Any result other than 0 counts as failure and ends the event, so pages do not get an empty
  // list in place of the languages.
  if (!GetConfServiceHelper() || !handler || handler->GetMeetingLanguages(languages) != 0) return;
  CallHelper(&Helper::TriggerJsEvent, "onMeetingLanguagesChange", languages);
}

}  // namespace quol_apps
