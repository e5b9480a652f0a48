// The events of a meeting. The bridge calls them one at a time, never inside the call that caused them; an operation that
// nobody needs stays empty.
#pragma once

#include "platform/meeting/ConfRecords.h"

// One entry of a change of the waiting room's list.
struct ConfUserListChange {
  enum Action : uint32_t { kJoined = 1, kLeft = 3, kPutBack = 4 };
  uint32_t userId = 0;
  uint32_t action = 0;
  Text participantUUID;
};

struct ConfBackgroundChange {
  uint32_t type = 0;  // 0 none, 3 blur, else an item
  Text imagePath;
};

// One participant who came, went or changed.
struct ConfParticipantChange {
  uint32_t userId = 0;
  Text participantUUID;
  Text screenName;
  uint32_t status = 0;  // 0 left
  Text role;
};

struct IKorConfUIAPI {
  enum UserCommand : uint32_t {
    kHostChanged = 1,
    kNameChanged = 17,
    kAvatarChanged = 18,
    kFeedbackChanged = 49,
    kRoleChanged = 50,
    kCoHostChanged = 54,
    kBotRelationChanged = 127,
    kControlRightsChanged = 143,
  };
  enum ConfEvent : uint32_t {
    kLayoutReset = 0,
    kMeetingJoined = 8,
    kLeadershipModeChanged = 22,
    kMeetingRejoined = 46,
    kOwnerStatesChanged = 96,
    kWaitingRoomChanged = 170,
    kSummaryStateChanged = 278,
    kQueryStateChanged = 282,
    kQueryPrivilegeChanged = 286,
  };
  static constexpr uint32_t kWaitingRoomList = 2;  // of the lists that can change

  virtual ~IKorConfUIAPI() = default;
  virtual void OnUserEvent(uint32_t command, uint32_t userId) {}
  virtual void OnUserListChange(uint32_t listType, const std::vector<ConfUserListChange>& changes) {}
  virtual void OnConfEvent(uint32_t command, uint64_t value) {}
  virtual void OnVirtualBackgroundChange(const ConfBackgroundChange& change) {}
  virtual void OnVirtualBackgroundAdded(const Text& itemId) {}
  virtual void OnVirtualBackgroundDeleted(const quol_apps::HostBackgroundItem& item) {}
  virtual void OnP2PDataReceived(uint32_t senderId, uint32_t channel, const std::map<Text, Text>& data) {}
  virtual void OnQuerySwitchChange(bool enabled) {}
  virtual void OnSummarySwitchChange(bool enabled) {}
};

struct IQuolQAUI {
  virtual ~IQuolQAUI() = default;
  virtual void OnAttendeeRaiseHand(uint32_t attendeeNodeId) {}
  virtual void OnAttendeeLowerHand(uint32_t attendeeNodeId) {}
};

struct IKorInterpretationSink {
  virtual ~IKorInterpretationSink() = default;
  virtual void OnMeetingLanguagesChange() {}
};

namespace qx::new_bo {

struct UserChanges {
  std::vector<NewBreakoutUser> came;
  std::vector<NewBreakoutUser> changed;
  std::vector<NewBreakoutUser> gone;
};

struct IBOControlSink {
  virtual ~IBOControlSink() = default;
  virtual void OnBreakoutRoomsCreated(bool done) {}
  virtual void OnBreakoutRoomsAdded(bool done) {}
  virtual void OnBreakoutRoomsDeleted(bool done) {}
  virtual void OnBreakoutRoomsConfigured(bool done) {}
  // A change 0 is a new name.
  virtual void OnBreakoutRoomInfoChanged(const NewBreakoutRoom& room, const std::vector<uint32_t>& changes) {}
  virtual void OnBreakoutRoomListChanging(const std::vector<NewBreakoutRoom>& created,
                                          const std::vector<NewBreakoutRoom>& deleted) {}
  virtual void OnBreakoutRoomUsersChanged(const std::vector<UserChanges>& changes) {}
  virtual void OnBreakoutRoomsReady() {}
  virtual void OnBreakoutRoomsStatusChanged(uint32_t oldStatus, uint32_t newStatus) {}  // 2 open, 3 closed
};

}  // namespace qx::new_bo

namespace QX_MEETING_BRIDGE {

struct IVexasEventSink {
  virtual ~IVexasEventSink() = default;
  virtual void OnMessageFromPt(int32_t type, const Text& text) {}
  virtual void OnShareInfoAttrChange(const Text& oldAttr, const Text& newAttr) {}
  virtual void OnParticipantChange(const std::vector<ConfParticipantChange>& changes) {}
  virtual void OnMyVideoSizeChange(uint32_t width, uint32_t height) {}
  virtual void OnForwardedEvent(uint32_t event, const Text& arguments) {}
  virtual void OnCollaborationSignal1() {}
  virtual void OnCollaborationSignal2() {}
  virtual void OnCollaborationSignal3() {}
  virtual void OnCollaborationDataChange(const quol_apps::MeetingCollaborationRecord& oldData,
                                         const quol_apps::MeetingCollaborationRecord& newData, uint32_t kind) {}
  virtual void OnSetDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {}
  virtual void OnRemoveDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {}
  virtual void OnUpdateDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) {}
  virtual void OnTimerUpdateIndication(const tqv::timer_update_data_t& previous, const tqv::timer_update_data_t& current,
                                       uint32_t instType) {}
  virtual void OnUserInfoMeetingTokenResult(bool success, const Text& callKey, const Text& token) {}

  // The apps that stream the meeting's media.
  virtual void OnLvsxAppStatusChange(const quol_apps::LvsxAppStatusInfo& report) {}
  virtual void OnLvsxAppOwnerIndexUpdated(const quol_apps::LvsxAppStatusInfo& report) {}
  virtual void OnLvsxAppPermissionRequest(const quol_apps::KorLVSXRequestInfo& request, uint32_t instType) {}
  virtual void OnLvsxAppPermissionResult(const quol_apps::KorLVSXRequestInfo& request, uint32_t instType) {}
  virtual void OnLvsxAppDataDeleted(uint32_t instId) {}
  virtual void OnLvsxHostSetting(uint32_t value) {}
  virtual void OnLvsxAppInstanceEnded(const quol_apps::LvsxAppStatusInfo& report) {}
  virtual void OnCreateLvsxSessionFailed(int64_t code, const Text& appId) {}
  virtual void OnContentAppListChanged(bool changed) {}
  virtual void OnContentAppIconPath(bool changed, const Text& appId, const Text& iconPath) {}
  virtual void OnContentAppStateChanged() {}
  virtual void OnContentAppText(bool changed, const Text& appId, const Text& text) {}
  virtual void OnUserAppListChanged(const std::set<Text>& appIds, uint32_t ownerIndex) {}

  // Documents of outside services.
  virtual void OnDocPropertyChanged(uint32_t shareSourceId, uint32_t value, const quol_apps::CollaborateEntry& document) {}
  virtual void OnThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId, uint32_t value, bool collaborate,
                                                       const Text& reason) {}
  virtual void OnThirdPartyDocCollaborationCredentialsRequested(uint32_t shareSourceId, const Text& url) {}
  virtual void OnDocCredentialsResponded(uint32_t viewerId, const Text& url, const Text& email) {}
  virtual void HandleOnParticipantChangeForDoc(uint32_t userId) {}
};

struct IQXBMultiShareEventSink {
  virtual ~IQXBMultiShareEventSink() = default;
  virtual void OnShareSoundChanged(uint32_t shareSourceId) {}
  virtual void OnShareStarted(uint32_t userId) {}
  virtual void OnShareStopped(uint32_t userId) {}
  virtual void OnShareSourceStarted(uint32_t shareSourceId) {}
  virtual void OnShareSourceStopped(uint32_t userId) {}
  virtual void OnShareResized(uint32_t source) {}
  virtual void OnSoundShareStarted(uint32_t userId) {}
  virtual void OnSoundShareStopped(uint32_t userId) {}
  virtual void OnMySoundShareStarted() {}
  virtual void OnMySoundShareStopped() {}
  virtual void OnMyShareStarted(uint32_t source) {}
  virtual void OnMyShareStopped(uint32_t source) {}
};

struct IQXBConfFlowEventSink {
  // Joined or left: the green room or a breakout room of the new kind.
  enum Status : uint32_t { kJoinedMeeting = 3, kSwitched = 17, kLeaving = 19, kLeft = 20, kJoined = 21, kJoinedAgain = 22 };
  virtual ~IQXBConfFlowEventSink() = default;
  virtual void OnConfFlowStatusChanged(uint32_t status, uint32_t instType) {}
};

}  // namespace QX_MEETING_BRIDGE
