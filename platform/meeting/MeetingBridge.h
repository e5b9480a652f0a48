// The meeting bridge: a library that the meeting process loads when a module asks for it. It exports
//
//   int InitMeetingBridgeEx(int, int);   int TermMeetingBridgeEx(int, int);
//   IMeeting* GetActiveMeeting();        IMeeting* GetMeetingByConfInstType(uint32_t type);
//   IBusinessHelper* GetGlobalBusinessHelper();
//
// and brings module "com.quolus.module.qxmeeting.bridge" with the interface "QXMeetingBridgeExportInterface_Class_ID".
#pragma once

#include "platform/Telemetry.h"
#include "platform/UserRecord.h"
#include "platform/meeting/BridgeSinks.h"
#include "platform/meeting/ConfRecords.h"

namespace Kor {

void* LoadQXMeetingBridgeModule();  // a handle for dlsym, or null
void UnLoadQXMeetingBridgeModule();

}  // namespace Kor

struct IMeetingInfo {
  virtual MeetingInfo ReadInfo() = 0;
  virtual uint32_t ConvertUserId(uint32_t userId) = 0;  // from the main meeting; 0 when the user isn't here
  virtual uint32_t NodeIdOf(uint32_t userId) = 0;
  virtual std::vector<uint32_t> NodeIdsByEncEmail(const Text& encryptedEmail) = 0;
  virtual Text EncEmailOf(uint32_t userId) = 0;
  virtual Text ConfUserIdOf(uint32_t userId) = 0;
  virtual Text EncEmailOfConfUser(const Text& confUserId) = 0;
  virtual std::vector<MeetingInvitee> Invitees() = 0;
  enum PeopleKind : uint32_t { kEmails = 0, kConfUserIds = 1 };
  virtual std::vector<Text> People(uint32_t kind) = 0;
  virtual bool SubmitTelemetry(const quol_apps::VBTelemetryEvent& event) = 0;

 protected:
  ~IMeetingInfo() = default;
};

struct IMeetingIdentity {
  virtual MeetingIdentity ReadIdentity() = 0;

 protected:
  ~IMeetingIdentity() = default;
};

struct IMeetingUsers {
  virtual bool IsUserMe(uint32_t userId, uint32_t myId) = 0;
  virtual Text UserName(uint32_t userId) = 0;
  virtual bool IsAttendee(uint32_t userId) = 0;
  virtual bool IsInOtherRoom(uint32_t userId) = 0;
  virtual bool IsUnavailable(uint32_t userId) = 0;
  virtual ConfAudioStatus UserAudio(uint32_t userId) = 0;

 protected:
  ~IMeetingUsers() = default;
};

struct IMeetingParticipants {
  virtual bool Rename(uint32_t userId, const Text& name) = 0;
  virtual bool Promote(uint32_t attendeeNodeId) = 0;
  virtual bool Demote(uint32_t userId) = 0;

 protected:
  ~IMeetingParticipants() = default;
};

struct IMeetingFeedback {
  virtual bool ResetAllFeedback() = 0;
  virtual uint32_t FeedbackOf(uint32_t userId) = 0;

 protected:
  ~IMeetingFeedback() = default;
};

struct IMeetingChat {
  virtual MeetingChatInfo ReadChat() = 0;
  virtual bool Send(MeetingChatMessage& message) = 0;

 protected:
  ~IMeetingChat() = default;
};

struct IMeetingWaitingRoom {
  virtual MeetingWaitingRoomInfo ReadWaitingRoom() = 0;
  virtual bool SetWaitingRoom(bool on) = 0;

 protected:
  ~IMeetingWaitingRoom() = default;
};

struct IMeetingRecording {
  virtual MeetingRecordingInfo ReadRecording() = 0;

 protected:
  ~IMeetingRecording() = default;
};

struct IMeetingShare {
  virtual MeetingShareInfo ReadShare() = 0;
  virtual bool HasUserSound(uint32_t userId) = 0;
  virtual uint32_t UserOfSource(uint32_t shareSourceId) = 0;
  virtual uint32_t ShareIdOf(uint32_t source) = 0;
  virtual std::vector<uint32_t> SourcesOf(uint32_t userId) = 0;
  virtual bool SetMono(bool mono) = 0;

 protected:
  ~IMeetingShare() = default;
};

struct IMeetingRender {
  virtual MeetingRenderInfo ReadRender() = 0;
  virtual std::vector<ConfCamera> Cameras() = 0;
  virtual bool SetHideNonVideo(uint32_t value) = 0;
  virtual void ApplyViewOptions() = 0;
  virtual bool SetViewOption(uint32_t value) = 0;

 protected:
  ~IMeetingRender() = default;
};

struct IMeetingVideoControl {
  virtual uint32_t VideoControlState() = 0;  // 0: nobody may be asked to start the video

 protected:
  ~IMeetingVideoControl() = default;
};

struct IMeetingAudio {
  virtual float AudioLevel(uint32_t userId) = 0;

 protected:
  ~IMeetingAudio() = default;
};

// What the meeting does for apps. Requests that write a number are answered by an event with that number.
struct IMeetingApp {
  virtual MeetingAppInfo ReadApp() = 0;
  virtual uint32_t Query(uint32_t value) = 0;
  virtual quol_apps::VexaUserRecordPtr AppUserRecord() = 0;
  virtual bool RequestUserMeetingToken(uint32_t& requestNumber) = 0;

  virtual std::map<Text, tqv::timer_update_data_t> Indicators() = 0;
  virtual bool SetIndicator(uint32_t& requestNumber, const quol_apps::DynamicIndicatorSetRequest& indicator) = 0;
  virtual bool UpdateIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) = 0;
  virtual bool RemoveIndicator(uint32_t& requestNumber, const Text& appId) = 0;

  virtual quol_apps::MeetingCollaborationRecord CollaborationData(uint32_t kind) = 0;
  virtual bool SetCollaboration(const Text& record) = 0;
  virtual bool ClearCollaboration() = 0;
  virtual bool SetShareInfoAttr(const Text& attribute) = 0;
  virtual bool SendCommandTo(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) = 0;

  virtual std::map<uint32_t, quol_apps::CollaborateEntry> Documents() = 0;
  virtual uint32_t NotifyDocumentUser(uint32_t shareSourceId) = 0;
  virtual bool RequestDocumentCredentials(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds) = 0;
  virtual bool SendDocumentGrant(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds, const Text& url, bool granted,
                                 const Text& reason) = 0;

  virtual std::vector<quol_apps::LvsxAppInstanceEntry> LvsxInstances() = 0;
  virtual std::vector<quol_apps::LvsxAppListEntry> LvsxApps() = 0;
  virtual std::vector<quol_apps::LvsxAppStatusInfo> LvsxReports() = 0;
  virtual std::vector<Text> LvsxAutoOpenAppIds() = 0;
  virtual std::vector<MeetingContentApp> ContentApps() = 0;
  virtual void SetLvsxMode(uint32_t mode) = 0;  // 0 to 2
  virtual bool AnswerLvsxRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions, uint32_t answer) = 0;
  virtual uint32_t RequestLvsxApproval(const Text& appId, uint32_t appFeatureOptions) = 0;
  virtual bool SetLvsxState(const Text& appId, uint32_t appInstId, uint32_t state) = 0;

 protected:
  ~IMeetingApp() = default;
};

// One conference instance, as the meeting's window sees it.
struct IMeeting {
  virtual uint32_t InstType() = 0;
  virtual IMeetingInfo* Info() = 0;
  virtual IMeetingIdentity* Identity() = 0;
  virtual IMeetingUsers* MeetingUsers() = 0;
  virtual IMeetingParticipants* Participants() = 0;
  virtual IMeetingFeedback* MeetingFeedback() = 0;
  virtual IMeetingChat* Chat() = 0;
  virtual IMeetingWaitingRoom* WaitingRoom() = 0;
  virtual IMeetingRecording* Recording() = 0;
  virtual IMeetingShare* MeetingShare() = 0;
  virtual IMeetingRender* Render() = 0;
  virtual IMeetingVideoControl* VideoControl() = 0;
  virtual IMeetingAudio* MeetingAudio() = 0;
  virtual IMeetingApp* AppService() = 0;

 protected:
  ~IMeeting() = default;
};

// Changes to the breakout rooms, of either kind where nothing else is said.
struct IBreakoutEditor {
  virtual uint32_t MaxRoomCount() = 0;
  virtual uint32_t RoomCapacity() = 0;
  virtual bool AddNewRoom(const Text& name) = 0;
  virtual bool AddClassicRoom(const Text& name, Text& roomId) = 0;
  virtual bool DeleteRoom(const Text& id) = 0;
  virtual bool RenameRoom(const Text& id, const Text& name) = 0;
  virtual bool ReadNewOptions(NewBreakoutOptions& options) = 0;
  virtual bool WriteNewOptions(const NewBreakoutOptions& options) = 0;
  virtual bool ReadClassicOptions(ClassicBreakoutOptions& options) = 0;

 protected:
  ~IBreakoutEditor() = default;
};

struct IBreakoutOperator {
  virtual bool OpenRooms() = 0;
  virtual bool CloseRooms() = 0;
  virtual bool CanBroadcastVoice() = 0;

 protected:
  ~IBreakoutOperator() = default;
};

struct IRoomLeaver {
  virtual bool LeaveRoom() = 0;

 protected:
  ~IRoomLeaver() = default;
};

struct IRoomJoiner {
  virtual bool JoinRoomById(const Text& id) = 0;
  virtual IRoomLeaver* Leaver() = 0;

 protected:
  ~IRoomJoiner() = default;
};

struct IAssignedRoomJoiner {
  virtual bool JoinAssignedRoom() = 0;
  virtual bool LeaveAssignedRoom() = 0;

 protected:
  ~IAssignedRoomJoiner() = default;
};

struct IBreakoutService {
  enum : uint32_t { kNotStarted = 1, kStopped = 4 };  // with any other the rooms are open
  virtual uint32_t ServiceState() = 0;
  virtual IBreakoutEditor* Editor() = 0;
  virtual IBreakoutOperator* Operator() = 0;
  virtual IRoomJoiner* Joiner() = 0;
  virtual IAssignedRoomJoiner* AssignedJoiner() = 0;

 protected:
  ~IBreakoutService() = default;
};

struct ICameraStatus {
  virtual uint32_t CameraState() = 0;  // 0: the list can be relied on

 protected:
  ~ICameraStatus() = default;
};

struct IBusinessHelper {
  static constexpr uint32_t kNoChat = 19;
  virtual uint8_t InNewBreakoutRoom() = 0;
  virtual uint32_t BusinessState() = 0;
  virtual ICameraStatus* Cameras() = 0;
  virtual IBreakoutService* Breakout() = 0;

 protected:
  ~IBusinessHelper() = default;
};

// Once a remove operation has returned, the sink is called no more.
struct IBridgeInst {
  virtual void AddConfUISink(IKorConfUIAPI* sink, bool = false) = 0;
  virtual void RemoveConfUISink(IKorConfUIAPI* sink) = 0;
  virtual void AddInterpretationSink(IKorInterpretationSink* sink, bool = false) = 0;
  virtual void RemoveInterpretationSink(IKorInterpretationSink* sink) = 0;
  virtual void AddMultiShareSink(QX_MEETING_BRIDGE::IQXBMultiShareEventSink* sink, bool = false) = 0;
  virtual void RemoveMultiShareSink(QX_MEETING_BRIDGE::IQXBMultiShareEventSink* sink) = 0;
  virtual void AddQAUISink(IQuolQAUI* sink, bool = false) = 0;
  virtual void RemoveQAUISink(IQuolQAUI* sink) = 0;

 protected:
  ~IBridgeInst() = default;
};

struct IBOControlSource {
  virtual void AddBOControlSink(qx::new_bo::IBOControlSink* sink, bool = true) = 0;
  virtual void RemoveBOControlSink(qx::new_bo::IBOControlSink* sink) = 0;

 protected:
  ~IBOControlSource() = default;
};

struct IAppEventSource {
  virtual IBOControlSource* BreakoutEvents() = 0;
  virtual void AddConfFlowSink(QX_MEETING_BRIDGE::IQXBConfFlowEventSink* sink) = 0;
  virtual void RemoveConfFlowSink(QX_MEETING_BRIDGE::IQXBConfFlowEventSink* sink) = 0;
  virtual void AddAppSink(QX_MEETING_BRIDGE::IVexasEventSink* sink, bool = false) = 0;
  virtual void RemoveAppSink(QX_MEETING_BRIDGE::IVexasEventSink* sink) = 0;

 protected:
  ~IAppEventSource() = default;
};

struct IBridgeExport {
  virtual IBridgeInst* CurrentBridge() = 0;
  virtual IBridgeInst* BridgeByType(uint32_t instType) = 0;
  virtual IAppEventSource* AppEvents() = 0;

 protected:
  ~IBridgeExport() = default;
};
