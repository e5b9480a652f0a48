// What the module hears from the meeting bridge. Each event takes the module's lock and looks up the meeting's helper anew:
// without a meeting there is none, and the event is dropped.
#pragma once

#include <vector>

#include "platform/meeting/BridgeSinks.h"

namespace quol_apps {

// Turns results about breakout rooms into records for the pages. The results carry just a success
// flag, so the room ids come from the announcement before them: OnBreakoutRoomListChanging fills
// the two lists, and the created, added and deleted results take them out. Users, status and names
// bring their own data and do not touch the lists.
class VexaMeetingBridgeBOEventSinkHandle : public qx::new_bo::IBOControlSink {
 public:
  // On success this one also drops deletions that were still pending, which OnBreakoutRoomsAdded
  // does not do.
  void OnBreakoutRoomsCreated(bool done) override;
  void OnBreakoutRoomsAdded(bool done) override;
  void OnBreakoutRoomsDeleted(bool done) override;
  void OnBreakoutRoomsConfigured(bool done) override;
  // A record goes out for a changed name alone, and only if no waiting page took it as its answer.
  void OnBreakoutRoomInfoChanged(const NewBreakoutRoom& room, const std::vector<uint32_t>& changes) override;
  // Has to come before the result it belongs to; a result without it still sends its record, with
  // an empty list of rooms.
  void OnBreakoutRoomListChanging(const std::vector<NewBreakoutRoom>& created,
                                  const std::vector<NewBreakoutRoom>& deleted) override;
  // Within one entry the people gone are told first, then those who came, then those whose state
  // changed.
  void OnBreakoutRoomUsersChanged(const std::vector<qx::new_bo::UserChanges>& changes) override;
  void OnBreakoutRoomsReady() override;
  void OnBreakoutRoomsStatusChanged(uint32_t oldStatus, uint32_t newStatus) override;

  void Clear();  // another meeting begins

 private:
  // The rooms that were announced; the result that follows says whether they are there, or gone.
  std::vector<Text> mCreatedIds;
  // Emptied by the deletion result, whether it succeeded or not, by a successful creation and by
  // Clear.
  std::vector<Text> mDeletedIds;
};

// The event brings no data; the languages are read from the script handler when it arrives, and
// nothing is sent if that fails.
class VexaMeetingBridgeIntepretationSinkHandle : public IKorInterpretationSink {
 public:
  void OnMeetingLanguagesChange() override;
};

// Hears the meeting window and the switches for queries and summaries. It keeps no data of its
// own: each event is answered from its arguments and from what the meeting says at that moment.
class VexaMeetingBridgeUISinkHandle : public IKorConfUIAPI, public IQuolQAUI {
 public:
  // The command is looked up in a table of the few that matter; the rest are dropped before the
  // lock is taken.
  void OnUserEvent(uint32_t command, uint32_t userId) override;
  // Acts on the waiting room's list alone, and only for somebody with the host's rights.
  void OnUserListChange(uint32_t listType, const std::vector<ConfUserListChange>& changes) override;
  void OnConfEvent(uint32_t command, uint64_t value) override;
  void OnVirtualBackgroundChange(const ConfBackgroundChange& change) override;
  void OnVirtualBackgroundAdded(const Text& itemId) override;
  void OnVirtualBackgroundDeleted(const HostBackgroundItem& item) override;
  // Data on other channels than the one for apps is dropped.
  void OnP2PDataReceived(uint32_t senderId, uint32_t channel, const std::map<Text, Text>& data) override;
  // Ends in the same helper call as OnSummarySwitchChange; the first argument there tells the two
  // apart.
  void OnQuerySwitchChange(bool enabled) override;
  void OnSummarySwitchChange(bool enabled) override;
  // Raising and lowering a hand go out as feedback, the same event that OnUserEvent uses for a
  // changed reaction.
  void OnAttendeeRaiseHand(uint32_t attendeeNodeId) override;
  void OnAttendeeLowerHand(uint32_t attendeeNodeId) override;
};

// Gathers three interfaces of the meeting bridge in one object without data members. What the
// document events must remember between calls, the invitees with their addresses, lies in the
// module's cache instead.
class VexaMeetingBridgeVexaSinkHandle : public QX_MEETING_BRIDGE::IVexasEventSink,
                                        public QX_MEETING_BRIDGE::IQXBMultiShareEventSink,
                                        public QX_MEETING_BRIDGE::IQXBConfFlowEventSink {
 public:
  void OnMessageFromPt(int32_t type, const Text& text) override;
  void OnShareInfoAttrChange(const Text& oldAttr, const Text& newAttr) override;
  void OnParticipantChange(const std::vector<ConfParticipantChange>& changes) override;
  void OnMyVideoSizeChange(uint32_t width, uint32_t height) override;
  void OnForwardedEvent(uint32_t event, const Text& arguments) override;
  void OnCollaborationSignal1() override;
  void OnCollaborationSignal2() override;
  void OnCollaborationSignal3() override;
  void OnCollaborationDataChange(const MeetingCollaborationRecord& oldData, const MeetingCollaborationRecord& newData,
                                 uint32_t kind) override;
  // The flag in these three results is named for failure, that of OnUserInfoMeetingTokenResult for
  // success; mind the opposite sense when taking code from one to the other.
  void OnSetDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) override;
  void OnRemoveDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) override;
  void OnUpdateDynamicIndicatorResult(uint32_t requestNumber, bool failed, uint32_t detail) override;
  void OnTimerUpdateIndication(const tqv::timer_update_data_t& previous, const tqv::timer_update_data_t& current,
                               uint32_t instType) override;
  void OnUserInfoMeetingTokenResult(bool success, const Text& callKey, const Text& token) override;

  void OnLvsxAppStatusChange(const LvsxAppStatusInfo& report) override;
  void OnLvsxAppOwnerIndexUpdated(const LvsxAppStatusInfo& report) override;
  void OnLvsxAppPermissionRequest(const KorLVSXRequestInfo& request, uint32_t instType) override;
  void OnLvsxAppPermissionResult(const KorLVSXRequestInfo& request, uint32_t instType) override;
  void OnLvsxAppDataDeleted(uint32_t instId) override;
  void OnLvsxHostSetting(uint32_t value) override;
  void OnLvsxAppInstanceEnded(const LvsxAppStatusInfo& report) override;
  void OnCreateLvsxSessionFailed(int64_t code, const Text& appId) override;
  void OnContentAppListChanged(bool changed) override;
  void OnContentAppIconPath(bool changed, const Text& appId, const Text& iconPath) override;
  void OnContentAppStateChanged() override;
  void OnContentAppText(bool changed, const Text& appId, const Text& text) override;
  void OnUserAppListChanged(const std::set<Text>& appIds, uint32_t ownerIndex) override;

  // The start of the document exchange on the sharer's side: tells who is let in and asks for
  // missing addresses.
  void OnDocPropertyChanged(uint32_t shareSourceId, uint32_t value, const CollaborateEntry& document) override;
  void OnThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId, uint32_t value, bool collaborate,
                                               const Text& reason) override;
  void OnThirdPartyDocCollaborationCredentialsRequested(uint32_t shareSourceId, const Text& url) override;
  // The answer to such a request. The address is recorded as unconfirmed, and a grant listed for
  // it does not count until that mark is gone.
  void OnDocCredentialsResponded(uint32_t viewerId, const Text& url, const Text& email) override;
  // Does for one person what OnDocPropertyChanged does for all, for those who come or change after
  // the document was shared.
  void HandleOnParticipantChangeForDoc(uint32_t userId) override;

  // Some of the share events carry a share source, others a user's id; both are plain uint32_t, so
  // the compiler will not notice if they are mixed up.
  void OnShareSoundChanged(uint32_t shareSourceId) override;
  void OnShareStarted(uint32_t userId) override;
  void OnShareStopped(uint32_t userId) override;
  void OnShareSourceStarted(uint32_t shareSourceId) override;
  void OnShareSourceStopped(uint32_t userId) override;
  void OnShareResized(uint32_t source) override;
  void OnSoundShareStarted(uint32_t userId) override;
  void OnSoundShareStopped(uint32_t userId) override;
  void OnMySoundShareStarted() override;
  void OnMySoundShareStopped() override;
  void OnMyShareStarted(uint32_t source) override;
  void OnMyShareStopped(uint32_t source) override;

  void OnConfFlowStatusChanged(uint32_t status, uint32_t instType) override;
};

}  // namespace quol_apps
