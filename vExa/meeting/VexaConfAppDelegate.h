// The delegate that the module builds: it keeps nothing of the meeting and asks the host anew for every answer.
#pragma once

#include <json/json.h>

#include <memory>
#include <optional>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/meeting/ConfManager.h"
#include "platform/meeting/MeetingBridge.h"
#include "vExa/core/RunLoopTimer.h"
#include "vExa/meeting/IConfAppDelegate.h"

namespace quol_apps {

// Answers the module's questions about the meeting and passes its requests on. The public methods
// are overrides of IConfAppDelegate; the private part holds the ways to the host's objects, the
// readers that copy what those objects say into records, and the lookups that find a user. What
// the class does store concerns pages' calls that wait for breakout rooms: one slot for creating
// rooms and a list for adding them, with a timeout for each waiting call. The timer base is
// private, so its callback is no part of what the delegate offers. Next, below the class, joins
// the steps from one host object to another.
class VexaConfAppDelegate : public IConfAppDelegate, private Kor::CTimerProc {
 public:
  bool NotifyTextToImageDone() override;
  bool IsMultiConfStateThree() override;
  int32_t SendMeetingChatMessage(const Text& message, const Text& sessionId, const Text& threadId, uint32_t receiverNodeId,
                                 Text& messageId, Text& channelId) override;
  uint32_t GetMeetingChatOption() override;
  bool IsMeetingEmailQueryEnabled() override;
  Text GetMeetingChatSessionId() override;
  int32_t CheckWaitingRoomSupported() override;
  bool IsWaitingRoomEnabled() override;
  int32_t SetWaitingRoomState(bool on) override;
  bool IsWaitingRoomLocked() override;
  bool LeaveConference() override;
  bool MakeHost(uint32_t userId) override;
  bool GetUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) override;
  uint32_t GetUserCount() override;
  bool LoadMeetingBridgeModule() override;
  bool UnloadMeetingBridgeModule() override;
  void AddMeetingBridgeEventSink(IKorConfUIAPI* sink) override;
  void RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) override;
  bool IsAnyoneSharing() override;
  // FindUserForWaitingRoom relies on this: while it is true, a UUID unknown in the current list is
  // looked up in the main meeting.
  bool IsInBreakoutRoom() override;
  bool IsMeetingKindOne() override;
  bool IsMeetingKindThree() override;
  bool HasMeetingDetails() override;
  // Together with IsInNewBreakoutRoom this steers GetSelectedConfInst, and so decides whose video,
  // audio and meeting item are used. A change to either answer moves all of those at once.
  bool IsInGreenRoom() override;
  // Besides choosing the selected instance, it decides whose app component sends, a choice in
  // which the green room has no part.
  bool IsInNewBreakoutRoom() override;
  bool IsIdInMeetingList(uint32_t instType, uint32_t id) override;
  bool IsMeetingManageable() override;
  bool HasMyAuthFlag() override;
  bool IsLoggedIn() override;
  bool PromptLogin() override;
  Text GetLoginAccountId() override;
  Text GetMeetingAccountText() override;
  bool HasMeetingAuthFlag() override;
  bool IsMeetingChatBlocked() override;
  Text GetMyScreenName() override;
  Text GetMyParticipantUUID() override;
  Text GetMyAccountUserId() override;
  // kNoFeedback (0) and kRaisedHand (1) are two of the values to compare the result with; others
  // are possible, so a result other than 0 does not by itself mean a raised hand.
  uint32_t GetUserFeedback(uint32_t userId) override;
  Text ReservedText40() override;
  Text GetMyJid() override;
  bool GetUserInfoByParticipantUUID(const Text& participantUUID, MeetingUserInfo& info) override;
  bool IsMyselfHost() override;
  bool IsInWaitingRoom() override;
  bool HasHostPrivilege() override;
  bool HasMyCoHostPrivilege() override;
  bool Reserved47() override;
  uint32_t GetMyUserId() override;
  bool IsMyVideoOn() override;
  bool IsInImmersiveMode() override;
  bool IsVirtualForegroundApiDisabled() override;
  bool IsLayersApiV1Enabled() override;
  bool GetMyVideoStatus(uint32_t& videoOn, uint32_t& hasVideoSource) override;
  bool GetMyAudioStatus(uint32_t& muted, uint32_t& audioConnected) override;
  Text GetMainMeetingUUID() override;
  bool HasVideoFilter() override;
  bool DeleteVideoFilter() override;
  int32_t CheckVideoFilterSupported() override;
  bool IsFollowHostsVideoOrder() override;
  // `mode` takes kEverybodyButMe, for one. The role text of the records is for whoever composes
  // the list to fill in, so do not count on it being set in a record fresh from the meeting.
  std::vector<MeetingParticipantInfo> GetParticipantList(uint32_t mode, const std::vector<uint32_t>& userIds) override;
  // The userId of these records is the attendee's node id. It belongs in calls that take a node
  // id, such as PromoteToPanelist, and not in those that look up a user id.
  std::vector<MeetingParticipantInfo> GetWebinarAttendeeList() override;
  Text GetMeetingInfoText() override;
  uint32_t GetMeetingStateCode() override;
  bool HasMeetingStateFlag() override;
  bool IsCollaborationEnabled() override;
  bool RemoveVirtualForeground() override;
  bool UpdateMeetingAttr(const Text& shareInfoAttr) override;
  bool SetOrClearMeetingAppRecord(const Text& collaborationAttr, bool clear) override;
  // The same person can have one id in the main meeting and another in a room beside it, so an id
  // has meaning only together with its instance. `converted` receives the id for the other side.
  bool ConvertUserIdForConfInst(uint32_t instType, uint32_t inMainMeeting, uint32_t userId, uint32_t& converted) override;
  uint32_t GetConfInstType() override;
  bool HasConfInstFlags() override;
  bool GetMeetingInfoFlag() override;
  bool IsAskToStartVideoDisallowed() override;
  bool IsParticipantsStartVideoDisallowed() override;
  // Here true turns something on, while in ToggleParticipantsAudio true mutes. The ids come as a
  // vector, which keeps their order and duplicates; the audio call takes a set, which sorts them
  // and drops repeats.
  bool ToggleParticipantsVideo(const std::vector<uint32_t>& userIds, bool start) override;
  bool SetDynamicIndicator(uint32_t& requestNumber, const DynamicIndicatorSetRequest& indicator) override;
  bool SendDynamicIndicatorRequest(uint32_t& requestNumber, const Text& appId) override;
  bool UpdateDynamicIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) override;
  uint64_t GetMeetingServerTime() override;
  bool GetDynamicIndicatorList(std::map<Text, tqv::timer_update_data_t>& indicators) override;
  bool IsOriginalHostCurrentHost() override;
  bool IsMyself(uint32_t userId) override;
  bool IsMyselfInMainMeeting(uint32_t userId) override;
  bool GetParticipantUUIDByUserId(uint32_t userId, Text& participantUUID) override;
  bool ResolveUserId(uint32_t userId, uint32_t& resolved) override;
  bool GetUserByParticipantUUID(const Text& participantUUID, Text& screenName, uint32_t& userId) override;
  Text GetUserScreenName(uint32_t userId) override;
  bool GetUserEmailText(uint32_t userId, Text& email) override;
  uint32_t GetParticipantCount() override;
  Text GetMyUserInfoText() override;
  bool ChangeParticipantScreenName(const Text& screenName, uint32_t userId) override;
  bool IsUserAudioConnected(uint32_t userId) override;
  bool IsUserHost(uint32_t userId) override;
  bool IsUserCoHost(uint32_t userId) override;
  bool HasUserCoHostPrivilege(uint32_t userId) override;
  bool IsUserAttendeeByConf(uint32_t userId) override;
  bool IsUserAttendeeByMeeting(uint32_t userId) override;
  uint32_t GetUserRole(uint32_t userId) override;
  bool IsUserWebinarAttendee(uint32_t userId) override;
  Text GetParticipantUUIDOrMine(uint32_t userId) override;
  bool GetMeetingOwnerIfHost(uint32_t& userId) override;
  bool IsUserInOtherRoom(uint32_t userId) override;
  bool IsUserUnavailable(uint32_t userId) override;
  bool GetWaitingRoomUserName(uint32_t userId, Text& screenName) override;
  bool GetWaitingRoomUserNameEx(uint32_t userId, Text& screenName, bool joined) override;
  Text GetMyAvatarPath() override;
  Text GetUserMeetingToken() override;
  uint32_t GetMeetingOptionValue() override;
  // The result combines bits of AppActionMask and is to be tested with &, not compared as a whole.
  // For example, 5 is kOpenForEverybody (1) with kInviteHosts (4), and kInviteAnybody (2) is not
  // in it.
  uint32_t GetMyAppActionMask(bool inWebinar) override;
  bool SendIpcToPt(int32_t messageType, const Text& json) override;
  VexaUserRecordPtr GetMeetingUserRecord() override;
  uint32_t GetMeetingAppServiceState() override;
  bool IsMeetingEnvReady() override;
  bool GetRenderSize(uint32_t& width, uint32_t& height) override;
  Text GetConfMgrText() override;
  uint32_t QueryMeetingAppFlag(uint32_t value) override;
  Text GetSkinTone(uint32_t skinTone) override;
  bool SetEmojiReaction(const Text& emoji, uint32_t skinTone, int32_t& code) override;
  bool GetEmojiConfiguration(Text& configuration, int32_t& code) override;
  bool GetCameraDeviceList(std::vector<CameraDeviceRecord>& cameras) override;
  Text GetMeetingNumber() override;
  Text GetMeetingTopic() override;
  Text GetMeetingUUID() override;
  Text GetBreakoutRoomId() override;
  bool IsMeetingJoinUrlAvailable() override;
  Text GetMeetingJoinUrl() override;
  uint32_t GetMeetingOwnerUserId() override;
  bool IsImmersiveViewOn() override;
  bool GetMeetingAppOption() override;
  bool IsWebinar() override;
  bool IsAutoOpenBlocked() override;
  bool IsWebinarAttendee() override;
  Text GetShareInfoAttr() override;
  bool RemoveAllFeedbackReactions() override;
  bool RemoveFeedbackReaction(Text& removed) override;
  bool SetFeedbackReaction(const Text& feedback, int32_t& code) override;
  bool GetCollaborationData(uint32_t kind, MeetingCollaborationRecord& record) override;
  int32_t SetBlurBackground() override;
  int32_t CheckCanRemoveVirtualBackground(bool removing) override;
  int32_t CheckMyVideoOn() override;
  int32_t CanSupportSetVirtualBackgroundResource(bool isVideo) override;
  // The set holds a UUID once, however often the page named it.
  int32_t HandleAttendeesToSpeak(bool allow, const std::set<Text>& participantUUIDs) override;
  bool SetMirrorMyVideo(bool on) override;
  VexaUserRecordPtr GetMeetingAppRecord() override;
  bool UploadMeetingFile(const Text& filePath, uint32_t receiverId, uint32_t target, Text& uploadId) override;
  bool RequestVirtualBackgroundDownload(const Text& url, const Text& filePath, uint32_t algorithm, uint32_t generateKey,
                                        uint32_t senderId, uint32_t myUserId, Text& downloadId) override;
  bool TakeParticipantPhoto(const Text& photoMessage, uint32_t receiverId) override;
  uint32_t GetImmersiveViewCutout() override;
  bool IsUserMeetingTokenEnabled() override;
  bool IsMeetingOptionEnabled() override;
  // Hands out the host's own list rather than a copy, and the pointer may be empty.
  HostPtr<IConfUserList> GetUserList() override;
  int32_t ExpelWebinarAttendees(const std::set<Text>& participantUUIDs) override;
  bool HasOtherPanelist() override;
  bool IsAloneInMeeting() override;
  bool IsParticipantUUIDInMeeting(const Text& participantUUID) override;
  bool IsValidUserIdText(const Text& text) override;
  bool GetVisibleUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) override;
  bool GetUserIdByParticipantUUIDInRoom(const Text& participantUUID, uint32_t& userId) override;
  bool CanToggleMyVideo() override;
  bool IsMyVideoSending() override;
  // `chatMsgType` is one of the ChatMsgType values, 0 to 3. The invitation is const here, so the
  // place of an uploaded thumbnail (alg, downloadUrl, generateKey) has to be in the record before
  // this call if the receiver is to find it there.
  bool SendAppInvitationToUser(const VexaShareInfo& invitation, const Text& notice, uint32_t chatMsgType,
                               uint32_t userId) override;
  uint32_t GetConfStatus() override;
  bool GetMyMeetingUserToken(uint32_t& requestNumber) override;
  uint32_t GetMyUserStateCode() override;
  bool CanControlCloudRecording() override;
  bool GetMeetingAppSetting(uint32_t selector) override;
  float GetUserAudioLevel(uint32_t userId) override;
  bool IsSharingComputerAudio() override;
  bool IsScreenShareRunning() override;
  bool RemoveVirtualBackground() override;
  uint32_t GetCloudRecordingStatus() override;
  bool IsLocalRecording() override;
  bool AllowParticipantToRecord(uint32_t userId, bool allow) override;
  bool ToggleParticipantsAudio(const std::set<uint32_t>& userIds, bool mute) override;
  bool SetUserAudioValue(uint32_t userId, uint32_t reserved, float volume) override;
  bool IsUserSharing(uint32_t userId) override;
  bool IsActiveSharer(uint32_t userId) override;
  bool SetShareAudioMono(bool mono) override;
  bool GetShareAudioMono(bool& mono) override;
  bool GetSharerParticipantUUID(uint32_t userId, Text& participantUUID) override;
  // Takes a node id, which is what GetWebinarAttendeeList puts into userId.
  bool GetWebinarAttendeeParticipantUUID(uint32_t nodeId, Text& participantUUID) override;
  Text GetMeetingChatChannelId() override;
  uint32_t GetShareCount() override;
  bool IsHDVideoEnabled(uint64_t reserved) override;
  bool SetHDVideo(bool on) override;
  bool SetOriginalRatio(bool on) override;
  bool IsOriginalRatioEnabled() override;
  bool IsMirrorMyVideoEnabled() override;
  bool GetSelectedCameraId(Text& deviceId) override;
  bool IsHideNonVideoParticipants() override;
  bool SetHideNonVideoParticipants(uint32_t value) override;
  uint32_t ApplyVideoViewOptions() override;
  bool SetVideoViewOption(uint32_t value) override;
  void SetAudioProfile(const Text& profile) override;
  Text GetAudioProfile() override;
  bool IsOriginalSoundProfile(uint64_t reserved) override;
  void ReservedAudioSlot() override;
  bool SetOriginalSound(bool on) override;
  bool IsOriginalSoundEnabled(uint64_t reserved) override;
  bool IsEchoCancellationEnabled() override;
  bool SetEchoCancellation(bool on) override;
  bool SetStereo(bool on) override;
  bool IsStereoEnabled() override;
  bool SetHighFidelityMusic(bool on) override;
  bool IsHighFidelityMusicEnabled() override;
  bool SetBackgroundNoiseSuppression(int32_t level) override;
  uint32_t GetBackgroundNoiseSuppression(uint64_t reserved) override;
  bool SelectSpeakerDevice(const Text& deviceId, const Text& name) override;
  bool SelectSpeakerDeviceEx(const Text& deviceId, const Text& name) override;
  bool SelectMicrophoneDevice(const Text& deviceId, const Text& name) override;
  bool SelectMicrophoneDeviceEx(const Text& deviceId, const Text& name) override;
  bool GetMicrophoneDevices(std::vector<AudioDeviceRecord>& devices) override;
  bool GetSpeakerDevices(std::vector<AudioDeviceRecord>& devices) override;
  void ReleaseDeviceList(std::vector<AudioDeviceRecord>& devices) override;
  bool SetAudioDeviceVolume(float volume, uint32_t kind) override;
  bool GetAudioDeviceVolume(float& volume, uint32_t kind) override;
  bool GetSelectedAudioDevice(uint32_t kind, Text& deviceId, Text& name) override;
  bool GetMicrophoneNameById(const Text& deviceId, Text& name) override;
  bool GetSpeakerNameById(const Text& deviceId, Text& name) override;
  bool IsMyAudioConnectTypeTwo(uint32_t& isTypeTwo) override;
  // While this is false, GetNewBreakoutData and GetNewBreakoutRooms give none, so whatever is
  // built on them finds no rooms of the new kind.
  bool IsNewBreakoutRoomEnabled() override;
  // Told of more than creation: the report can also say that a room was added, was not added, or
  // that rooms were renamed. These are the reports that the waiting calls in mPendingRooms and
  // mPendingAdditions depend on.
  void OnBreakoutRoomsCreated(BreakoutRoomsReport report, uint32_t& handled) override;
  // Rooms of the new kind are made by the meeting later, so the request id is taken along to
  // answer the page when the report comes. CreateClassicBreakoutRooms has no such id.
  int32_t CreateBreakoutRooms(const Text& requestId, uint32_t count, const Text& assignment,
                              const std::vector<Text>& names) override;
  // The new room is reported later, under the request id. AddClassicBreakoutRoom differs: it hands
  // the room's id back through a reference.
  int32_t AddBreakoutRoom(const Text& requestId, const Text& name) override;
  bool FindParticipantUUID(uint32_t userId, Text& participantUUID) override;
  bool IsMyselfHostOrHasPrivilege() override;
  bool CanViewBreakoutRoomParticipants() override;
  bool IsBOJsApiEnabled() override;
  Text GetDefaultBreakoutRoomName() override;
  uint32_t GetMaxBreakoutRoomCount() override;
  uint32_t GetBreakoutRoomCount() override;
  uint32_t GetBreakoutRoomCapacity() override;
  uint32_t GetBreakoutParticipantState(const Text& participantUUID) override;
  bool CanListBreakoutRooms() override;
  void SelectCamera(const Text& deviceId, const Text& name, uint32_t save) override;
  bool IsScreenShareAllowed(bool withComputerSound) override;
  int32_t CheckCanAllowParticipantToRecord(uint32_t userId, uint32_t& recordingState, Text& screenName) override;
  bool IsBreakoutRoomsNotOpen() override;
  bool AddUserToClassicBreakoutRoom(const Text& roomId, const Text& participantUUID) override;
  bool GetBreakoutRoomUserList(const Text& roomId, std::vector<Text>& participantUUIDs) override;
  bool UpdateClassicBreakoutRoom(const Text& roomId, const Text& name, const std::vector<Text>& participantUUIDs) override;
  bool RemoveUserFromClassicBreakoutRoom(const Text& participantUUID, const Text& roomId) override;
  bool FindClassicBreakoutRoomOfUser(const Text& participantUUID, Text& roomId) override;
  bool CanAssignClassicBreakoutUser(const Text& participantUUID) override;
  bool JoinBreakoutRoom(const Text& roomId) override;
  bool LeaveBreakoutRoom() override;
  bool CanBroadcastVoiceToBreakoutRooms() override;
  bool JoinAssignedBreakoutRoom() override;
  bool GetBreakoutRoomsJson(uint32_t roomCount, Text& json) override;
  int32_t DeleteBreakoutRoom(const Text& roomId) override;
  int32_t OpenBreakoutRooms() override;
  int32_t CloseBreakoutRooms() override;
  int32_t AddClassicBreakoutRoom(const Text& name, Text& roomId) override;
  int32_t AssignParticipantToBreakoutRoom(const Text& roomId, const Text& participantUUID) override;
  int32_t CreateClassicBreakoutRooms(uint32_t count, const Text& assignment, const std::vector<Text>& names) override;
  int32_t RenameBreakoutRoom(const Text& roomId, const Text& name) override;
  bool CanManageBreakoutRooms() override;
  bool GetBreakoutRoomConfig(BreakoutRoomConfig& config) override;
  // Start from what GetBreakoutRoomConfig gave and change the fields you mean to change. A fresh
  // record has 0 in word5 and word8, which are to go back as they came. countDown and closeAfter
  // are in seconds, so two minutes is 120.
  int32_t SetBreakoutRoomConfig(const BreakoutRoomConfig& config) override;
  bool IsDynamicIndicatorEnabled() override;
  bool CanSetDynamicIndicator() override;
  bool CanShareApp() override;
  bool GetSelectedItemName(Text& name) override;
  HostPtr<IMediaPipe> GetMediaPipe() override;
  bool SendVexaCmdMessage(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) override;
  int32_t CheckCanSpotlightParticipant(uint32_t userId) override;
  bool IsLeaderShipModeOn() override;
  bool IsPinningUnavailable() override;
  bool CheckPinState() override;
  int32_t CheckWaitingRoomParticipantAction(const Text& participantUUID, bool put, uint32_t& userId,
                                            Text& screenName) override;
  // WaitingRoomParticipant compares by both fields, so two lists also differ when nothing but a
  // screen name has changed.
  bool GetWaitingRoomParticipants(std::vector<WaitingRoomParticipant>& participants) override;
  bool IsWaitingRoomSupported() override;
  int32_t AdmitOrPutParticipantToWaitingRoom(const Text& participantUUID, bool put) override;
  // In these items isBlur and isNone carry no information, because they are set for the current
  // background alone. Ask GetCurrentVirtualBackground for those.
  bool GetVirtualBackgroundItems(std::vector<VirtualBackgroundItem>& items) override;
  // Look at isBlur and isNone before using the id: the current background may be the blur or none
  // at all, and then it is not one of the images or videos.
  bool GetCurrentVirtualBackground(VirtualBackgroundItem& item) override;
  bool GetVirtualBackgroundItemInfo(const Text& itemId, Text& thumbnailPath, Text& imagePath) override;
  int32_t DeleteVirtualBackground(const Text& itemId) override;
  bool AddVirtualBackgroundItem(const Text& imagePath, const Text& name, bool aiGenerated) override;
  bool HasVirtualBackgroundItem(const Text& itemId) override;
  bool GetVirtualBackgroundItemData(const Text& itemId, Text& name) override;
  bool GetVirtualBackgroundItem(const Text& itemId, VirtualBackgroundItem& item) override;
  bool GetVirtualBackgroundItemByPath(const Text& imagePath, VirtualBackgroundItem& item) override;
  bool GetSelectedVirtualBackgroundType(const Text& itemId) override;
  bool IsShareWithApp() override;
  int32_t GetMeetingLanguages(std::set<Text>& languages) override;
  // The records compare by every field, isUnconfirmed included, so an invitee whose address gets
  // confirmed counts as changed.
  std::vector<MeetingInviteeInfo> GetMeetingInviteesList() override;
  std::map<uint32_t, CollaborateEntry> GetMeetingAppOwnerMap() override;
  CollaborateEntry GetMyMeetingAppOwnerEntry(uint32_t& shareSourceId) override;
  bool RequestThirdPartyDocCollaborationCredentials(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds) override;
  uint32_t NotifyMeetingAppUser(uint32_t userId) override;
  bool NotifyThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds,
                                                   const Text& documentUrl, bool granted, const Text& reason) override;
  bool GetUserByUserEncEmail(const Text& encryptedEmail, std::vector<uint32_t>& nodeIds) override;
  bool GetEncEmailByUserId(uint32_t userId, Text& encryptedEmail) override;
  bool GetConfUserIdByUserId(uint32_t userId, Text& confUserId) override;
  bool GetEncEmailByConfUserID(const Text& confUserId, Text& encryptedEmail) override;
  bool SendTelemetryEvent(const VBTelemetryEvent& event) override;
  bool IsEmailInMeetingList(const Text& email) override;
  // Goes from the host's record to the one that the module works with, so a field added to
  // VirtualBackgroundItem needs its source here too.
  bool ConvertVirtualBackgroundItem(const HostBackgroundItem& hostItem, VirtualBackgroundItem& item) override;
  int32_t SetMeetingSummaryStatus(bool start) override;
  bool GetMeetingSummaryStatus(Text& status) override;
  int32_t SetMeetingQueryStatus(bool start) override;
  bool GetMeetingQueryStatus(Text& status) override;
  bool SetMeetingQueryPrivilegeSetting(uint8_t setting) override;
  bool GetMeetingQueryPrivilegeSetting(int32_t& current, uint32_t& locked,
                                       std::vector<QueryPrivilegeSetting>& settings) override;
  Text GetQueryPrivilegeDescription(int32_t id) override;
  bool GetUserInfoMeetingToken(const Text& requestId) override;
  bool GetMyMeetingSpeakingLanguage(Text& name, uint32_t& id) override;
  bool CanStartMeetingQuery(uint32_t& canStart, uint32_t& canSetPrivilege, uint32_t& isAdmitted) override;
  bool CanControlMeetingSummary() override;
  bool CanControlMeetingQuestion() override;
  void HandleVexaStaticResourceFromPT(const Text& json, std::vector<Text>& removedAppIds) override;
  void HandleVexaLabClientsFromPT(const Text& json) override;
  Text GetQuolApiDomain() override;
  bool HasGuestUserInMeeting() override;
  uint32_t GetSharerUserId(uint32_t shareSourceId) override;
  uint32_t GetSharerUserIdBySource(uint32_t source) override;
  uint32_t GetFirstShareSourceOfUser(uint32_t userId) override;
  uint32_t GetShareIdBySource(uint32_t source) override;
  bool IsExternalUser() override;
  bool IsValidJoinMeetingLink(const Text& url) override;
  bool PromoteToPanelist(uint32_t attendeeNodeId) override;
  // Takes a user id, whereas its counterpart PromoteToPanelist takes an attendee's node id. The
  // two are not interchangeable.
  bool ChangeToAttendee(uint32_t userId) override;
  bool GetWebinarAttendeeId(const Text& participantUUID, uint32_t& nodeId) override;
  bool DrawWebView(int32_t zIndex, const Rect64& place) override;
  bool ClearWebViewRendering() override;
  bool StartControllerModeRendering() override;
  bool RunRenderingContextForControllerMode(bool hiRes) override;
  bool StopRenderingContextForControllerMode() override;
  bool DrawImage(const CameraImageDescriptor& image, uint32_t descriptorSize, int32_t zIndex, const Text& imageId) override;
  bool ClearImage(const Text& imageId) override;
  bool DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const Rect64& place) override;
  bool ClearParticipant(uint32_t userId) override;
  // A default ScreenDrawRecord has zIndex 1 and radius 30 but no width or height, so a caller has
  // to give at least the size.
  bool DrawScreen(uint32_t userId, const ScreenDrawRecord& screen) override;
  bool ClearScreen(uint32_t userId) override;
  bool IsRenderingContextRunning() override;
  bool RemoveParticipantByUUID(const Text& participantUUID) override;
  bool SendKeypadControlsByUUID(const Text& participantUUID, int32_t keypadCode) override;
  bool UpdateLvsxAppStatus(const Text& appId, uint32_t appInstId, uint32_t state) override;
  bool GetLvsxAANList(std::vector<LvsxAppStatusInfo>& reports) override;
  bool GetLvsxAppInstanceList(std::vector<LvsxAppInstanceEntry>& instances) override;
  uint32_t GetLvsxMeetingOption() override;
  uint32_t GetMyLvsxUserValue() override;
  uint32_t RequestLvsxPermission(const Text& appId, uint32_t appFeatureOptions) override;
  bool RespondLvsxAppRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions, uint32_t answer) override;
  uint32_t GetLvsxPermissionMode() override;
  void SetLvsxPermissionMode(uint32_t mode) override;
  uint32_t GetUserNodeIdInActiveMeeting(uint32_t userId) override;
  uint32_t GetLvsxMeetingFlag() override;
  bool IsLvsxFeatureEnabled() override;
  bool IsOriginalHost() override;
  uint32_t GetMyNodeIdInActiveMeeting() override;
  uint32_t GetLvsxAppAccessState() override;
  std::vector<LvsxAppListEntry> GetLvsxAppList() override;
  bool GetMeetingItemAppState(LvsxAppStartModes& modes) override;
  // `apps` is changed in place: the caller passes its list and reads it again afterwards.
  void UpdateUserAuthorizerUserName(uint32_t instanceIndex, std::vector<LvsxAANAppInfo>& apps) override;
  uint32_t GetUserLvsxOwnerState(uint32_t nodeId) override;
  uint32_t GetLvsxInstanceCount() override;
  std::vector<Text> GetLvsxInstanceInfoList() override;
  bool IsAANSummaryAvailable() override;
  uint32_t GetAANState() override;
  uint32_t SetAANState(uint32_t value) override;
  uint32_t GetMainMeetingNodeIdByUserId(uint32_t userId) override;
  uint32_t GetMyUserNodeId() override;
  bool GetMeetingModeFlag() override;
  Text GetMyAvatarUrl() override;
  Kor::Time GetMeetingStartTime() override;
  Text GetBotRelatedUserName(uint32_t userId) override;
  bool IsLvsxAutoOpenAllowed() override;
  std::vector<int64_t> GetAppFeatureOptions() override;
  bool IsSameUser(uint32_t nodeId, uint32_t otherNodeId) override;
  void WriteLvsxDiagLogToMeeting(const Text& tag, const Text& line) override;

 private:
  // The host's objects. Each may be missing; then its questions answer with the neutral value.
  static HostPtr<IKorConfMgrAPI> GetConfMgrAPI();
  // Gives the pinning object and not the window itself, so pinning is all that can be reached
  // through it.
  static HostPtr<IPinning> GetConfUniversalUi();
  // Comes from the meeting bridge, not from the conference manager. The readers Info, App,
  // Identity and Share depend on it, so they can be without an answer while the current instance
  // has one, and the other way round.
  static HostPtr<IMeeting> GetActiveMeeting();
  static HostPtr<IMeeting> GetMeetingByConfInstType(uint32_t instType);
  static HostPtr<IBusinessHelper> GetGlobalBusinessHelper();

  static HostPtr<IConfInst> GetCurrentConfInst();
  static HostPtr<IConfInst> GetGreenRoomConfInst();
  static HostPtr<IConfInst> GetNewBOConfInst();
  // While I am in a room beside the main meeting, the room answers.
  enum class FirstAsked { GreenRoom, NewBreakoutRoom };
  // Not static, because it asks IsInGreenRoom and IsInNewBreakoutRoom of this object. The argument
  // settles which of them is asked first; each caller names it, as the right order depends on what
  // is wanted.
  HostPtr<IConfInst> GetSelectedConfInst(FirstAsked first);
  // Prefers the new breakout room over the green room, while the video and audio objects prefer
  // the green room.
  HostPtr<IMeetingItem> GetSelectedMeetingItem();
  // Passes over the green room: with only that room active, the component of the current instance
  // is the result.
  HostPtr<IConfAppComponent> GetSelectedAppComponent();
  HostPtr<IConfVideo> GetSelectedVideoObject();
  HostPtr<IConfAudio> GetSelectedAudioObject();
  // Reached through the selected video object, so drawing follows the same instance as my video
  // and is missing when that object is.
  HostPtr<IRendering> GetRenderingObject();
  static HostPtr<IAudioDevices> GetAudioDevices();

  static HostPtr<IMeetingItem> GetCurrentMeetingItem();
  static HostPtr<IConfUserList> GetCurrentUsers();
  static HostPtr<IConfLocalStatus> GetMyConfStatus();
  static HostPtr<IMeetingInfo> GetMeetingInfo();
  static HostPtr<IMeetingApp> GetMeetingApp();
  // The people of the classic rooms, as their controller lists them; none without the controller.
  // Rooms of the new kind have no part in it.
  static HostPtr<IConfUserList> GetBreakoutUsers();
  HostPtr<IConfUserList> GetNewBreakoutUsers();
  Json::Value DescribeBreakoutParticipant(const Text& participantUUID);

  std::vector<HostBackgroundItem> GetBackgroundItems();
  // `key` points to the Text member to compare, so one search serves lookups by different fields.
  // The return value tells whether `item` holds a match.
  bool FindBackground(Text HostBackgroundItem::*key, const Text& value, HostBackgroundItem& item);
  bool CanUseVirtualBackgroundItem(const HostBackgroundItem& item);
  std::vector<QueryPrivilegeSetting> GetQueryPrivileges();

  // What they say.
  MeetingItemInfo SelectedItem() { return GetSelectedMeetingItem().Call(&IMeetingItem::ReadItem); }
  // Counterpart of SelectedItem: the two agree outside the side rooms and can differ inside one.
  static MeetingItemInfo CurrentItem() { return GetCurrentMeetingItem().Call(&IMeetingItem::ReadItem); }
  static MeetingDetailsInfo CurrentDetails();
  // Like the other readers, it asks the host on each call and returns a copy. When several fields
  // have to fit together, read the record once into a local; two calls may see the meeting before
  // and after a change.
  static ConfLocalStatus MyStatus() { return GetMyConfStatus().Call(&IConfLocalStatus::ReadStatus); }
  static MeetingInfo Info() { return GetMeetingInfo().Call(&IMeetingInfo::ReadInfo); }
  static MeetingAppInfo App() { return GetMeetingApp().Call(&IMeetingApp::ReadApp); }
  static MeetingIdentity Identity();
  static MeetingShareInfo Share();
  // Speaks of the current instance, not of the selected one.
  static bool ImWebinarAttendee();

  // Who is meant. The first of these that is given and known decides.
  struct UserKey {
    // Tried first, as it holds across instances. The fields are filled by designated initializers,
    // which must follow the order of declaration, so moving a field can break callers.
    Text participantUUID;
    // An id as the searched list knows it; 0 counts as not given.
    uint32_t userId = 0;
    // The last resort, tried when neither the UUID nor the user id has found somebody; 0 counts as
    // not given here too.
    uint32_t nodeId = 0;
  };
  // One user, or nobody.
  ConfUser GetMyUserInSelectedConfInst();
  // Knows the ids of the current instance alone. For an id that may come from a side room use
  // FindUserInMainList.
  static ConfUser GetCurrentUserById(uint32_t userId);
  ConfUser PickConfInstByUser(const UserKey& key);  // of the conference instance that I am in, else of the others
  // Works on whichever list it is given, and with an empty list pointer or an empty key it answers
  // nobody. That lets callers pass on the result of a failed lookup unchecked.
  static ConfUser FindUserInList(HostPtr<IConfUserList> users, const UserKey& key);
  static ConfUser FindUserInOtherLists(const UserKey& key);
  // Starts with the current instance, and without one it does not ask the classic rooms either.
  static ConfUser FindUserHereOrInRooms(const UserKey& key);
  // Answers nobody for id 0 and outside a new breakout room, so callers need not check for either.
  ConfUser FindUserInNewBO(uint32_t userId);
  ConfUser FindUserBesideMain(uint32_t userId);
  // The one to use for what a user may do: whichever id comes in, the result is the entry of the
  // main list.
  ConfUser FindUserInMainList(uint32_t userId);
  // Accepts both kinds of id, with the room's own taking precedence: if 5 is somebody in the room,
  // the person with id 5 in the main meeting is not considered.
  static ConfUser FindUserInSideRoom(HostPtr<IConfInst> room, uint32_t userId);
  ConfUser FindUserForWaitingRoom(const Text& participantUUID);

  static HostPtr<IBreakoutController> GetBreakoutController();
  // None while the new kind is disabled, even if the host has the object. Not static, since it
  // puts that question to this object.
  HostPtr<INewBreakoutData> GetNewBreakoutData();
  HostPtr<INewBreakoutRooms> GetNewBreakoutRooms();
  // Comes by way of the global business helper, so it does not depend on the conference manager as
  // the controller does.
  static HostPtr<IBreakoutService> GetBreakoutService();
  // Takes the record by value and returns one, so the caller's own is unchanged until the result
  // is assigned to it.
  LvsxAANAppInfo AddAuthorizer(LvsxAANAppInfo app, const Text& participantUUID);
  int32_t TakeOutOfBreakoutRooms(const Text& participantUUID);
  int32_t MoveToNewRoom(const Text& roomId, const Text& participantUUID);
  int32_t MoveToClassicRoom(const Text& roomId, const Text& participantUUID);

  // What the controller of the classic rooms is told after a change.
  enum RoomAction : uint32_t {
    // These numbers are passed to the controller, so they are written out and have gaps: 2 and 3
    // are not used here. Do not renumber them or let them count on by themselves.
    kRoomsCreated = 1,
    kRoomRenamed = 4,
    kOptionsWritten = 5,
    kParticipantAssigned = 6,
    kParticipantTakenOut = 7,
    kRoomsOpened = 8,
  };
  // A pattern with a single integer: 3 gives "Room 3". A changed text must keep exactly one %d.
  static constexpr const char* kDefaultRoomName = "Room %d";
  // The caller brings the room manager, so several lookups can share one pointer. The room is
  // returned by value, and its id has to be checked before use.
  static NewBreakoutRoom FindNewRoom(HostPtr<INewBreakoutRooms> rooms, const Text& id);  // id 0: there is none

  // The page's call that waits until the meeting has made its rooms.
  struct PendingRooms {
    Text requestId;           // empty: none waits
    // Kept here because the rooms do not exist yet when the page names them.
    std::vector<Text> names;  // to give to the new ones
    // Suppose a call still awaits its report when a second one takes its place: two reports are
    // then due, the first of them the earlier call's and the second its own. Taking the first for
    // its own would answer the page too early.
    uint32_t reportsDue = 0;  // of the calls whose place it took, and last its own
    bool hasHeard = false;    // one of them
    uint32_t renamed = 0;
    // Shared ownership: a copy of this record keeps the same timer object alive, so resetting the
    // member alone does not destroy the timer while a copy exists.
    std::shared_ptr<RunLoopTimer> timeout;
  };
  // A call that waits for one more room.
  struct PendingAddition {
    // Identifies the page's call to answer; unlike in PendingRooms, several of these can wait side
    // by side.
    Text requestId;
    Text name;
    // A timer of its own for this call, so one addition can run out of time while the others go on
    // waiting.
    std::shared_ptr<RunLoopTimer> timeout;
  };
  // The caller has to store the returned pointer in the record that waits, as that is what links
  // the timer to its call.
  std::shared_ptr<RunLoopTimer> StartRoomsTimeout();
  void RestartRoomsTimeouts();
  // Of the arguments only `timer` has a name, so it alone can tell whose time is up: the call in
  // mPendingRooms or one of those in mPendingAdditions.
  void OnTimer(uint64_t, uint64_t, void* timer, uint64_t) override;
  void WaitForRooms(const Text& requestId, const std::vector<Text>& names);
  void OnRoomsMade(bool done);
  void OnRoomAdded(bool done);
  void CompleteRooms(bool areNamed);
  // The result is optional: without a value there is nothing to hand to AnswerPendingRooms, so
  // test it before using it.
  std::optional<JsSdkApiResult> NameOrListRooms(const std::vector<Text>& names);
  void AnswerPendingRooms(const JsSdkApiResult& result);
  void GiveUpWaitingForRooms();
  // A single slot: a new call takes the place of the one waiting, and reportsDue keeps track of
  // the reports still owed to its predecessors.
  PendingRooms mPendingRooms;
  // A report of an added room carries no request id, so the order is what ties reports to calls.
  // Append at the end, and do not sort.
  std::vector<PendingAddition> mPendingAdditions;  // the oldest first
};

// Goes on to the object that an operation of `from` gives, or to none.
template <class T, class R, class... P, class... A>
HostPtr<R> Next(HostPtr<T> from, R* (T::*operation)(P...), A&&... arguments) {
  // The operation returns a raw pointer, which the return type wraps again, so calls can be
  // nested: Next(Next(a, x), y) ends in none if either step gives none. Parameters and arguments
  // are deduced apart, so an argument need only convert to the parameter's type. `from` must
  // already be a HostPtr, because T cannot be deduced from a raw pointer.
  return from.Call(operation, std::forward<A>(arguments)...);
}

}  // namespace quol_apps
