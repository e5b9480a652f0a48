// The module's table of questions and actions on the meeting. A missing meeting gives the neutral answer: false, 0, an
// empty text or list, or 10001 where the answer is a code for a page.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/MeetingStates.h"
#include "platform/Rect64.h"
#include "platform/Telemetry.h"
#include "platform/Time.h"
#include "platform/UserRecord.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/meeting/MeetingRecords.h"

// These two stand outside quol_apps; declared inside the namespace, they would name two different
// types. This header has no need of their definitions, since it passes them by pointer or HostPtr,
// but code that calls into them does.
struct IConfUserList;
struct IKorConfUIAPI;

namespace quol_apps {

// Every member function except the destructor is pure, so an implementation must define them all
// before it can be created. A caller cannot tell a missing meeting from a real false, 0 or empty
// answer by the value alone; where the difference matters, it has to find out separately whether
// there is a meeting. Codes for a page have to be compared with the code that is wanted and not
// used as a condition: 10001 counts as true.
class IConfAppDelegate {
 public:
  // Virtual, so that an implementation can be destroyed through a pointer to this interface.
  virtual ~IConfAppDelegate() = default;

  virtual bool NotifyTextToImageDone() = 0;
  virtual bool IsMultiConfStateThree() = 0;
  // Receiver 0: the whole chat.
  virtual int32_t SendMeetingChatMessage(const Text& message, const Text& sessionId, const Text& threadId,
                                         uint32_t receiverNodeId, Text& messageId, Text& channelId) = 0;
  virtual uint32_t GetMeetingChatOption() = 0;
  virtual bool IsMeetingEmailQueryEnabled() = 0;  // the e-mails of a meeting page are looked up through the chat channel
  virtual Text GetMeetingChatSessionId() = 0;
  // Gives a code, while IsWaitingRoomEnabled and IsWaitingRoomLocked give true or false. Used as a
  // plain condition, the 10001 of a missing meeting would pass for a yes.
  virtual int32_t CheckWaitingRoomSupported() = 0;
  virtual bool IsWaitingRoomEnabled() = 0;  // switched on now
  virtual int32_t SetWaitingRoomState(bool on) = 0;
  virtual bool IsWaitingRoomLocked() = 0;  // on, and the host cannot switch it off
  virtual bool LeaveConference() = 0;
  virtual bool MakeHost(uint32_t userId) = 0;
  // The id counts only after a true return. A caller that goes on regardless may carry a 0, and 0
  // has meanings of its own: everybody for SendVexaCmdMessage, myself for GetUserRole.
  virtual bool GetUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) = 0;
  virtual uint32_t GetUserCount() = 0;
  virtual bool LoadMeetingBridgeModule() = 0;
  virtual bool UnloadMeetingBridgeModule() = 0;
  // The sink goes in as a raw pointer, so its lifetime stays with the caller: take it back with
  // RemoveMeetingBridgeEventSink before it is destroyed.
  virtual void AddMeetingBridgeEventSink(IKorConfUIAPI* sink) = 0;
  virtual void RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) = 0;
  virtual bool IsAnyoneSharing() = 0;
  virtual bool IsInBreakoutRoom() = 0;
  virtual bool IsMeetingKindOne() = 0;
  virtual bool IsMeetingKindThree() = 0;
  virtual bool HasMeetingDetails() = 0;
  virtual bool IsInGreenRoom() = 0;
  virtual bool IsInNewBreakoutRoom() = 0;
  virtual bool IsIdInMeetingList(uint32_t instType, uint32_t id) = 0;
  virtual bool IsMeetingManageable() = 0;
  virtual bool HasMyAuthFlag() = 0;
  virtual bool IsLoggedIn() = 0;
  virtual bool PromptLogin() = 0;
  virtual Text GetLoginAccountId() = 0;  // empty for a guest
  virtual Text GetMeetingAccountText() = 0;
  virtual bool HasMeetingAuthFlag() = 0;
  // A negative question: the false of a missing meeting reads as "not blocked". Code that takes
  // false as leave to chat needs to know by other means that there is a meeting.
  virtual bool IsMeetingChatBlocked() = 0;
  virtual Text GetMyScreenName() = 0;
  virtual Text GetMyParticipantUUID() = 0;
  virtual Text GetMyAccountUserId() = 0;
  virtual uint32_t GetUserFeedback(uint32_t userId) = 0;
  // Pure like its neighbours, so an implementation still has to define it. Compiled callers reach
  // virtual functions by their position, so taking a slot out moves those after it, and everything
  // that uses this class must then be rebuilt together.
  virtual Text ReservedText40() = 0;
  virtual Text GetMyJid() = 0;
  virtual bool GetUserInfoByParticipantUUID(const Text& participantUUID, MeetingUserInfo& info) = 0;
  virtual bool IsMyselfHost() = 0;
  virtual bool IsInWaitingRoom() = 0;
  virtual bool HasHostPrivilege() = 0;
  virtual bool HasMyCoHostPrivilege() = 0;
  virtual bool Reserved47() = 0;
  virtual uint32_t GetMyUserId() = 0;
  virtual bool IsMyVideoOn() = 0;
  virtual bool IsInImmersiveMode() = 0;
  virtual bool IsVirtualForegroundApiDisabled() = 0;
  virtual bool IsLayersApiV1Enabled() = 0;
  // The return does not say whether the video is on; that is in videoOn. A true return with
  // videoOn at 0 is a valid answer, so test both. GetMyAudioStatus is built the same way, but its
  // first output has the opposite sense: there 1 means muted.
  virtual bool GetMyVideoStatus(uint32_t& videoOn, uint32_t& hasVideoSource) = 0;
  virtual bool GetMyAudioStatus(uint32_t& muted, uint32_t& audioConnected) = 0;
  // Easily confused with GetMeetingUUID. For a room R of a main meeting M, this gives R and
  // GetMeetingUUID gives M, so whoever needs the main meeting from inside a room has to ask the
  // other one.
  virtual Text GetMainMeetingUUID() = 0;  // in a breakout room: the room's own UUID
  virtual bool HasVideoFilter() = 0;
  virtual bool DeleteVideoFilter() = 0;
  virtual int32_t CheckVideoFilterSupported() = 0;
  virtual bool IsFollowHostsVideoOrder() = 0;
  // Mode 0: the given users; else everybody but me.
  virtual std::vector<MeetingParticipantInfo> GetParticipantList(uint32_t mode, const std::vector<uint32_t>& userIds) = 0;
  virtual std::vector<MeetingParticipantInfo> GetWebinarAttendeeList() = 0;
  virtual Text GetMeetingInfoText() = 0;  // the client's information, as JSON
  virtual uint32_t GetMeetingStateCode() = 0;
  virtual bool HasMeetingStateFlag() = 0;
  virtual bool IsCollaborationEnabled() = 0;
  virtual bool RemoveVirtualForeground() = 0;
  virtual bool UpdateMeetingAttr(const Text& shareInfoAttr) = 0;
  virtual bool SetOrClearMeetingAppRecord(const Text& collaborationAttr, bool clear) = 0;
  // LvsxRecordBook::UserOf uses this to turn a record's owner into a user id. It starts converted
  // at 0, ignores the return and takes 0 as "no such user", so a conversion that fails must not
  // leave some other number there.
  virtual bool ConvertUserIdForConfInst(uint32_t instType, uint32_t inMainMeeting, uint32_t userId, uint32_t& converted) = 0;
  virtual uint32_t GetConfInstType() = 0;
  virtual bool HasConfInstFlags() = 0;
  virtual bool GetMeetingInfoFlag() = 0;
  // This and IsParticipantsStartVideoDisallowed ask about a prohibition, so false means allowed,
  // or no meeting at all.
  virtual bool IsAskToStartVideoDisallowed() = 0;
  virtual bool IsParticipantsStartVideoDisallowed() = 0;
  // The flag is true to switch something on; in ToggleParticipantsAudio true switches something
  // off. Passing the same flag to both would start the video and mute the sound.
  virtual bool ToggleParticipantsVideo(const std::vector<uint32_t>& userIds, bool start) = 0;
  virtual bool SetDynamicIndicator(uint32_t& requestNumber, const DynamicIndicatorSetRequest& indicator) = 0;
  virtual bool SendDynamicIndicatorRequest(uint32_t& requestNumber, const Text& appId) = 0;  // removes the app's indicator
  virtual bool UpdateDynamicIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) = 0;
  // A missing meeting gives 0, so check for it before working out a duration. In unsigned
  // arithmetic 0 minus 5000 is no negative number but one close to 2 to the power of 64.
  virtual uint64_t GetMeetingServerTime() = 0;  // milliseconds
  virtual bool GetDynamicIndicatorList(std::map<Text, tqv::timer_update_data_t>& indicators) = 0;
  virtual bool IsOriginalHostCurrentHost() = 0;
  virtual bool IsMyself(uint32_t userId) = 0;
  // LvsxRecordBook::IsMine passes the id that ConvertUserIdForConfInst gave, not the owner number
  // of a record, and does not ask at all when that id is 0.
  virtual bool IsMyselfInMainMeeting(uint32_t userId) = 0;
  virtual bool GetParticipantUUIDByUserId(uint32_t userId, Text& participantUUID) = 0;
  virtual bool ResolveUserId(uint32_t userId, uint32_t& resolved) = 0;
  virtual bool GetUserByParticipantUUID(const Text& participantUUID, Text& screenName, uint32_t& userId) = 0;
  virtual Text GetUserScreenName(uint32_t userId) = 0;
  virtual bool GetUserEmailText(uint32_t userId, Text& email) = 0;
  virtual uint32_t GetParticipantCount() = 0;
  virtual Text GetMyUserInfoText() = 0;  // my e-mail
  virtual bool ChangeParticipantScreenName(const Text& screenName, uint32_t userId) = 0;
  virtual bool IsUserAudioConnected(uint32_t userId) = 0;
  virtual bool IsUserHost(uint32_t userId) = 0;
  virtual bool IsUserCoHost(uint32_t userId) = 0;
  virtual bool HasUserCoHostPrivilege(uint32_t userId) = 0;
  virtual bool IsUserAttendeeByConf(uint32_t userId) = 0;
  virtual bool IsUserAttendeeByMeeting(uint32_t userId) = 0;
  // Only GetUserRole is declared here to take 0 as myself. As the receiver of a message the same 0
  // means everybody, so the constant must not travel on to the sending methods.
  static constexpr uint32_t kMyRole = 0;              // in place of a user id
  virtual uint32_t GetUserRole(uint32_t userId) = 0;  // a MeetingRole
  virtual bool IsUserWebinarAttendee(uint32_t userId) = 0;
  virtual Text GetParticipantUUIDOrMine(uint32_t userId) = 0;
  virtual bool GetMeetingOwnerIfHost(uint32_t& userId) = 0;
  virtual bool IsUserInOtherRoom(uint32_t userId) = 0;
  virtual bool IsUserUnavailable(uint32_t userId) = 0;
  // The name comes through the reference and the return tells whether there is one, so a failed
  // lookup and a user with an empty name stay apart.
  virtual bool GetWaitingRoomUserName(uint32_t userId, Text& screenName) = 0;
  // Not joined: only who was put back from the meeting.
  virtual bool GetWaitingRoomUserNameEx(uint32_t userId, Text& screenName, bool joined) = 0;
  virtual Text GetMyAvatarPath() = 0;
  virtual Text GetUserMeetingToken() = 0;
  virtual uint32_t GetMeetingOptionValue() = 0;  // the number of webinar attendees
  virtual uint32_t GetMyAppActionMask(bool inWebinar) = 0;
  virtual bool SendIpcToPt(int32_t messageType, const Text& json) = 0;
  // An exception to the empty answers: the pointer can be followed at once, but for the same
  // reason testing it says nothing about whether there is a meeting.
  virtual VexaUserRecordPtr GetMeetingUserRecord() = 0;  // never null
  virtual uint32_t GetMeetingAppServiceState() = 0;      // a VexaEnableState
  virtual bool IsMeetingEnvReady() = 0;
  virtual bool GetRenderSize(uint32_t& width, uint32_t& height) = 0;
  virtual Text GetConfMgrText() = 0;
  virtual uint32_t QueryMeetingAppFlag(uint32_t value) = 0;
  virtual Text GetSkinTone(uint32_t skinTone) = 0;
  // Two answers: the return for the caller's own course, and code for the page. Passing on the
  // return alone would lose the reason. GetEmojiConfiguration and SetFeedbackReaction do the same.
  virtual bool SetEmojiReaction(const Text& emoji, uint32_t skinTone, int32_t& code) = 0;
  virtual bool GetEmojiConfiguration(Text& configuration, int32_t& code) = 0;
  virtual bool GetCameraDeviceList(std::vector<CameraDeviceRecord>& cameras) = 0;
  virtual Text GetMeetingNumber() = 0;
  virtual Text GetMeetingTopic() = 0;
  virtual Text GetMeetingUUID() = 0;  // in a breakout room: the main meeting's UUID
  virtual Text GetBreakoutRoomId() = 0;
  virtual bool IsMeetingJoinUrlAvailable() = 0;
  virtual Text GetMeetingJoinUrl() = 0;
  virtual uint32_t GetMeetingOwnerUserId() = 0;
  virtual bool IsImmersiveViewOn() = 0;
  virtual bool GetMeetingAppOption() = 0;
  virtual bool IsWebinar() = 0;
  // Here too false can mean that there is no meeting, and not only that opening is free.
  virtual bool IsAutoOpenBlocked() = 0;
  virtual bool IsWebinarAttendee() = 0;
  virtual Text GetShareInfoAttr() = 0;  // how the meeting's shared app stands, as UpdateMeetingAttr set it
  virtual bool RemoveAllFeedbackReactions() = 0;
  // Hands back the reaction that it took away; RemoveAllFeedbackReactions reports only true or
  // false.
  virtual bool RemoveFeedbackReaction(Text& removed) = 0;
  virtual bool SetFeedbackReaction(const Text& feedback, int32_t& code) = 0;
  virtual bool GetCollaborationData(uint32_t kind, MeetingCollaborationRecord& record) = 0;
  virtual int32_t SetBlurBackground() = 0;
  virtual int32_t CheckCanRemoveVirtualBackground(bool removing) = 0;
  virtual int32_t CheckMyVideoOn() = 0;
  virtual int32_t CanSupportSetVirtualBackgroundResource(bool isVideo) = 0;
  // An empty set is every attendee.
  virtual int32_t HandleAttendeesToSpeak(bool allow, const std::set<Text>& participantUUIDs) = 0;
  virtual bool SetMirrorMyVideo(bool on) = 0;
  virtual VexaUserRecordPtr GetMeetingAppRecord() = 0;  // never null
  virtual bool UploadMeetingFile(const Text& filePath, uint32_t receiverId, uint32_t target, Text& uploadId) = 0;
  virtual bool RequestVirtualBackgroundDownload(const Text& url, const Text& filePath, uint32_t algorithm,
                                                uint32_t generateKey, uint32_t senderId, uint32_t myUserId,
                                                Text& downloadId) = 0;
  virtual bool TakeParticipantPhoto(const Text& photoMessage, uint32_t receiverId) = 0;  // receiver 0: everybody
  virtual uint32_t GetImmersiveViewCutout() = 0;
  virtual bool IsUserMeetingTokenEnabled() = 0;
  virtual bool IsMeetingOptionEnabled() = 0;
  virtual HostPtr<IConfUserList> GetUserList() = 0;
  // A selection that happens to leave nobody looks just like a request for all: {A} expels A, {}
  // expels every attendee. Check that the set is not empty before calling for chosen people.
  // HandleAttendeesToSpeak has the same rule.
  virtual int32_t ExpelWebinarAttendees(const std::set<Text>& participantUUIDs) = 0;  // an empty set is every attendee
  virtual bool HasOtherPanelist() = 0;
  virtual bool IsAloneInMeeting() = 0;
  virtual bool IsParticipantUUIDInMeeting(const Text& participantUUID) = 0;
  virtual bool IsValidUserIdText(const Text& text) = 0;
  virtual bool GetVisibleUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) = 0;
  virtual bool GetUserIdByParticipantUUIDInRoom(const Text& participantUUID, uint32_t& userId) = 0;
  virtual bool CanToggleMyVideo() = 0;
  virtual bool IsMyVideoSending() = 0;
  virtual bool SendAppInvitationToUser(const VexaShareInfo& invitation, const Text& notice, uint32_t chatMsgType,
                                       uint32_t userId) = 0;
  virtual uint32_t GetConfStatus() = 0;                             // a ConfStatus
  // A true return brings no token yet. Until the token arrives, requestNumber is all that the
  // caller has in hand.
  virtual bool GetMyMeetingUserToken(uint32_t& requestNumber) = 0;  // the token comes to the core's OnGetMyMeetingUserToken
  virtual uint32_t GetMyUserStateCode() = 0;
  virtual bool CanControlCloudRecording() = 0;
  // The two selectors are separate rights, so an answer for one cannot stand in for the other: ask
  // with 1 before ending a collaboration, even if 0 gave true.
  virtual bool GetMeetingAppSetting(uint32_t selector) = 0;  // 0: I may start a collaboration; 1: I may end one
  virtual float GetUserAudioLevel(uint32_t userId) = 0;
  virtual bool IsSharingComputerAudio() = 0;  // sound alone, without a screen
  virtual bool IsScreenShareRunning() = 0;    // mine
  virtual bool RemoveVirtualBackground() = 0;
  // The values leave gaps, so compare for equality and not by range: 3 to 9 lie between paused and
  // connecting, yet each of them means stopped. The enum is unscoped, so outside the class the
  // names are written as IConfAppDelegate::kRecordingStarted and so on.
  enum CloudRecordingStatus : uint32_t { kRecordingStarted = 1, kRecordingPaused = 2, kRecordingConnecting = 10 };
  // The 0 of a missing meeting falls under the other values and so reads as stopped.
  virtual uint32_t GetCloudRecordingStatus() = 0;  // any other value: stopped
  virtual bool IsLocalRecording() = 0;
  virtual bool AllowParticipantToRecord(uint32_t userId, bool allow) = 0;
  // A list of chosen users that has become empty would mute or unmute the whole meeting, so leave
  // the call out in that case. As the ids are a set, a repeated id counts once.
  virtual bool ToggleParticipantsAudio(const std::set<uint32_t>& userIds, bool mute) = 0;  // an empty set is everybody
  // What I hear of the user: 0.0 nothing, 1.0 all.
  virtual bool SetUserAudioValue(uint32_t userId, uint32_t reserved, float volume) = 0;
  // Narrower than its name: for a user who shares a screen without sound the answer is false, so
  // false does not prove that the user shares nothing.
  virtual bool IsUserSharing(uint32_t userId) = 0;  // a share of the user carries computer sound
  virtual bool IsActiveSharer(uint32_t userId) = 0;
  virtual bool SetShareAudioMono(bool mono) = 0;
  virtual bool GetShareAudioMono(bool& mono) = 0;
  virtual bool GetSharerParticipantUUID(uint32_t userId, Text& participantUUID) = 0;
  virtual bool GetWebinarAttendeeParticipantUUID(uint32_t nodeId, Text& participantUUID) = 0;
  virtual Text GetMeetingChatChannelId() = 0;
  virtual uint32_t GetShareCount() = 0;
  // The argument has no default, so each caller has to pass something although it is only
  // reserved. IsOriginalSoundProfile, IsOriginalSoundEnabled and GetBackgroundNoiseSuppression
  // have the same parameter.
  virtual bool IsHDVideoEnabled(uint64_t reserved) = 0;
  virtual bool SetHDVideo(bool on) = 0;
  virtual bool SetOriginalRatio(bool on) = 0;
  virtual bool IsOriginalRatioEnabled() = 0;
  virtual bool IsMirrorMyVideoEnabled() = 0;
  virtual bool GetSelectedCameraId(Text& deviceId) = 0;
  virtual bool IsHideNonVideoParticipants() = 0;
  virtual bool SetHideNonVideoParticipants(uint32_t value) = 0;
  virtual uint32_t ApplyVideoViewOptions() = 0;
  virtual bool SetVideoViewOption(uint32_t value) = 0;
  // Returns nothing, so a failure does not show here; a caller that depends on the change has to
  // read it back with GetAudioProfile.
  virtual void SetAudioProfile(const Text& profile) = 0;
  virtual Text GetAudioProfile() = 0;
  virtual bool IsOriginalSoundProfile(uint64_t reserved) = 0;
  virtual void ReservedAudioSlot() = 0;
  virtual bool SetOriginalSound(bool on) = 0;
  virtual bool IsOriginalSoundEnabled(uint64_t reserved) = 0;
  virtual bool IsEchoCancellationEnabled() = 0;
  virtual bool SetEchoCancellation(bool on) = 0;
  virtual bool SetStereo(bool on) = 0;
  virtual bool IsStereoEnabled() = 0;
  virtual bool SetHighFidelityMusic(bool on) = 0;
  virtual bool IsHighFidelityMusicEnabled() = 0;
  virtual bool SetBackgroundNoiseSuppression(int32_t level) = 0;
  // The 0 of a missing meeting is also the number for auto, so auto alone does not prove that
  // there is a meeting with this setting.
  virtual uint32_t GetBackgroundNoiseSuppression(uint64_t reserved) = 0;         // 0 auto, 1 low, 2 medium, 3 high
  // The id comes first and the name second; both are Text, so the compiler does not notice a swap.
  // Since two empty texts are a valid choice, a lookup that failed and left both empty would move
  // the sound to the default device instead of failing.
  virtual bool SelectSpeakerDevice(const Text& deviceId, const Text& name) = 0;  // two empty texts: the system's default
  virtual bool SelectSpeakerDeviceEx(const Text& deviceId, const Text& name) = 0;
  virtual bool SelectMicrophoneDevice(const Text& deviceId, const Text& name) = 0;
  virtual bool SelectMicrophoneDeviceEx(const Text& deviceId, const Text& name) = 0;
  virtual bool GetMicrophoneDevices(std::vector<AudioDeviceRecord>& devices) = 0;
  virtual bool GetSpeakerDevices(std::vector<AudioDeviceRecord>& devices) = 0;
  // Takes the list by a reference that it may change, so copy what is needed out of the records
  // before handing back a list from GetMicrophoneDevices or GetSpeakerDevices.
  virtual void ReleaseDeviceList(std::vector<AudioDeviceRecord>& devices) = 0;
  // The kinds are not numbered as in GetSelectedAudioDevice: 1 is the hearing side here and the
  // microphone there. The scale is not that of SetUserAudioValue either: half is 127.5 here and
  // 0.5 there.
  virtual bool SetAudioDeviceVolume(float volume, uint32_t kind) = 0;  // 0 to 255; kind 1 is what I hear
  virtual bool GetAudioDeviceVolume(float& volume, uint32_t kind) = 0;
  virtual bool GetSelectedAudioDevice(uint32_t kind, Text& deviceId, Text& name) = 0;  // kind 0 speaker, 1 microphone
  virtual bool GetMicrophoneNameById(const Text& deviceId, Text& name) = 0;
  virtual bool GetSpeakerNameById(const Text& deviceId, Text& name) = 0;
  // The question is answered in isTypeTwo, not by the return; treating a true return as "type two"
  // would be wrong whenever the output is 0.
  virtual bool IsMyAudioConnectTypeTwo(uint32_t& isTypeTwo) = 0;
  virtual bool IsNewBreakoutRoomEnabled() = 0;
  // Runs the other way from its neighbours: the report is brought in, and the implementation
  // answers through handled. The report is passed by value, so the receiver has a copy of its own
  // to keep or change.
  virtual void OnBreakoutRoomsCreated(BreakoutRoomsReport report, uint32_t& handled) = 0;  // handled: a page waits for it
  // Carries a request id, as AddBreakoutRoom does, because a page may be waiting for the report
  // that OnBreakoutRoomsCreated brings. CreateClassicBreakoutRooms takes no such id.
  virtual int32_t CreateBreakoutRooms(const Text& requestId, uint32_t count, const Text& assignment,
                                      const std::vector<Text>& names) = 0;
  virtual int32_t AddBreakoutRoom(const Text& requestId, const Text& name) = 0;
  virtual bool FindParticipantUUID(uint32_t userId, Text& participantUUID) = 0;
  virtual bool IsMyselfHostOrHasPrivilege() = 0;
  virtual bool CanViewBreakoutRoomParticipants() = 0;
  virtual bool IsBOJsApiEnabled() = 0;
  virtual Text GetDefaultBreakoutRoomName() = 0;
  virtual uint32_t GetMaxBreakoutRoomCount() = 0;
  virtual uint32_t GetBreakoutRoomCount() = 0;
  virtual uint32_t GetBreakoutRoomCapacity() = 0;
  virtual uint32_t GetBreakoutParticipantState(const Text& participantUUID) = 0;
  virtual bool CanListBreakoutRooms() = 0;
  virtual void SelectCamera(const Text& deviceId, const Text& name, uint32_t save) = 0;
  virtual bool IsScreenShareAllowed(bool withComputerSound) = 0;
  virtual int32_t CheckCanAllowParticipantToRecord(uint32_t userId, uint32_t& recordingState, Text& screenName) = 0;
  // The negative form errs on the careful side: a missing meeting gives false, and so nothing is
  // edited.
  virtual bool IsBreakoutRoomsNotOpen() = 0;  // so that the rooms can be edited
  // The room comes first here, but in RemoveUserFromClassicBreakoutRoom the participant does.
  virtual bool AddUserToClassicBreakoutRoom(const Text& roomId, const Text& participantUUID) = 0;
  virtual bool GetBreakoutRoomUserList(const Text& roomId, std::vector<Text>& participantUUIDs) = 0;
  virtual bool UpdateClassicBreakoutRoom(const Text& roomId, const Text& name,
                                         const std::vector<Text>& participantUUIDs) = 0;
  // The order is reversed against AddUserToClassicBreakoutRoom. Both arguments are Text, so a call
  // copied from there compiles and looks for a room under a participant's UUID.
  virtual bool RemoveUserFromClassicBreakoutRoom(const Text& participantUUID, const Text& roomId) = 0;
  virtual bool FindClassicBreakoutRoomOfUser(const Text& participantUUID, Text& roomId) = 0;
  virtual bool CanAssignClassicBreakoutUser(const Text& participantUUID) = 0;
  // Needs the room to be named; JoinAssignedBreakoutRoom takes no room, as there the assignment
  // decides.
  virtual bool JoinBreakoutRoom(const Text& roomId) = 0;
  virtual bool LeaveBreakoutRoom() = 0;
  virtual bool CanBroadcastVoiceToBreakoutRooms() = 0;
  virtual bool JoinAssignedBreakoutRoom() = 0;
  virtual bool GetBreakoutRoomsJson(uint32_t roomCount, Text& json) = 0;
  virtual int32_t DeleteBreakoutRoom(const Text& roomId) = 0;
  virtual int32_t OpenBreakoutRooms() = 0;
  virtual int32_t CloseBreakoutRooms() = 0;
  // Hands the new room's id back through roomId, whereas AddBreakoutRoom takes a request id and
  // gives only a code.
  virtual int32_t AddClassicBreakoutRoom(const Text& name, Text& roomId) = 0;
  // An empty room id takes the participant out of the rooms.
  virtual int32_t AssignParticipantToBreakoutRoom(const Text& roomId, const Text& participantUUID) = 0;
  virtual int32_t CreateClassicBreakoutRooms(uint32_t count, const Text& assignment, const std::vector<Text>& names) = 0;
  virtual int32_t RenameBreakoutRoom(const Text& roomId, const Text& name) = 0;
  virtual bool CanManageBreakoutRooms() = 0;
  virtual bool GetBreakoutRoomConfig(BreakoutRoomConfig& config) = 0;
  virtual int32_t SetBreakoutRoomConfig(const BreakoutRoomConfig& config) = 0;
  virtual bool IsDynamicIndicatorEnabled() = 0;
  virtual bool CanSetDynamicIndicator() = 0;
  virtual bool CanShareApp() = 0;
  virtual bool GetSelectedItemName(Text& name) = 0;
  virtual HostPtr<IMediaPipe> GetMediaPipe() = 0;
  // Receiver 0: everybody.
  virtual bool SendVexaCmdMessage(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) = 0;
  virtual int32_t CheckCanSpotlightParticipant(uint32_t userId) = 0;
  virtual bool IsLeaderShipModeOn() = 0;
  virtual bool IsPinningUnavailable() = 0;
  // True is the refusal here, despite a name that sounds neutral. A false means that several can
  // be pinned, or that there is no meeting.
  virtual bool CheckPinState() = 0;  // pinning several participants is unavailable
  // put chooses which action is examined: true for sending somebody to the waiting room, false for
  // admitting. Ask with the same value that AdmitOrPutParticipantToWaitingRoom will get, or the
  // check covers the other action. userId and screenName are filled in for the caller.
  virtual int32_t CheckWaitingRoomParticipantAction(const Text& participantUUID, bool put, uint32_t& userId,
                                                    Text& screenName) = 0;
  virtual bool GetWaitingRoomParticipants(std::vector<WaitingRoomParticipant>& participants) = 0;
  virtual bool IsWaitingRoomSupported() = 0;
  virtual int32_t AdmitOrPutParticipantToWaitingRoom(const Text& participantUUID, bool put) = 0;
  virtual bool GetVirtualBackgroundItems(std::vector<VirtualBackgroundItem>& items) = 0;
  virtual bool GetCurrentVirtualBackground(VirtualBackgroundItem& item) = 0;
  virtual bool GetVirtualBackgroundItemInfo(const Text& itemId, Text& thumbnailPath, Text& imagePath) = 0;
  virtual int32_t DeleteVirtualBackground(const Text& itemId) = 0;
  virtual bool AddVirtualBackgroundItem(const Text& imagePath, const Text& name, bool aiGenerated) = 0;
  virtual bool HasVirtualBackgroundItem(const Text& itemId) = 0;
  // Gives the name alone. GetVirtualBackgroundItemInfo gives the two paths for the same id, and
  // GetVirtualBackgroundItem the whole record.
  virtual bool GetVirtualBackgroundItemData(const Text& itemId, Text& name) = 0;
  virtual bool GetVirtualBackgroundItem(const Text& itemId, VirtualBackgroundItem& item) = 0;
  virtual bool GetVirtualBackgroundItemByPath(const Text& imagePath, VirtualBackgroundItem& item) = 0;
  // A false covers everything that is not an image, a missing meeting included, so it does not
  // prove that the item is a video.
  virtual bool GetSelectedVirtualBackgroundType(const Text& itemId) = 0;  // true for an image
  virtual bool IsShareWithApp() = 0;                                      // the screen is shared, and with the apps' layers
  virtual int32_t GetMeetingLanguages(std::set<Text>& languages) = 0;
  virtual std::vector<MeetingInviteeInfo> GetMeetingInviteesList() = 0;
  virtual std::map<uint32_t, CollaborateEntry> GetMeetingAppOwnerMap() = 0;  // by share source id
  // The entry comes without the key that it has in GetMeetingAppOwnerMap, so the share source id
  // is handed back beside it. There is no success flag, so the caller has to judge by the two
  // values.
  virtual CollaborateEntry GetMyMeetingAppOwnerEntry(uint32_t& shareSourceId) = 0;
  virtual bool RequestThirdPartyDocCollaborationCredentials(uint32_t shareSourceId,
                                                            const std::vector<uint32_t>& nodeIds) = 0;
  virtual uint32_t NotifyMeetingAppUser(uint32_t userId) = 0;
  virtual bool NotifyThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds,
                                                           const Text& documentUrl, bool granted, const Text& reason) = 0;
  // Gives a list, since one address can belong to several nodes; taking the first entry only would
  // miss the others. GetEncEmailByUserId goes the other way and gives a single address.
  virtual bool GetUserByUserEncEmail(const Text& encryptedEmail, std::vector<uint32_t>& nodeIds) = 0;
  virtual bool GetEncEmailByUserId(uint32_t userId, Text& encryptedEmail) = 0;
  virtual bool GetConfUserIdByUserId(uint32_t userId, Text& confUserId) = 0;
  virtual bool GetEncEmailByConfUserID(const Text& confUserId, Text& encryptedEmail) = 0;
  virtual bool SendTelemetryEvent(const VBTelemetryEvent& event) = 0;
  virtual bool IsEmailInMeetingList(const Text& email) = 0;
  virtual bool ConvertVirtualBackgroundItem(const HostBackgroundItem& hostItem, VirtualBackgroundItem& item) = 0;
  virtual int32_t SetMeetingSummaryStatus(bool start) = 0;
  virtual bool GetMeetingSummaryStatus(Text& status) = 0;
  virtual int32_t SetMeetingQueryStatus(bool start) = 0;
  virtual bool GetMeetingQueryStatus(Text& status) = 0;
  // Has only eight bits, while GetMeetingQueryPrivilegeSetting reports the current one as int32_t.
  // A number carried over unchecked is cut: 256 arrives as 0 and -1 as 255.
  virtual bool SetMeetingQueryPrivilegeSetting(uint8_t setting) = 0;
  virtual bool GetMeetingQueryPrivilegeSetting(int32_t& current, uint32_t& locked,
                                               std::vector<QueryPrivilegeSetting>& settings) = 0;
  virtual Text GetQueryPrivilegeDescription(int32_t id) = 0;
  virtual bool GetUserInfoMeetingToken(const Text& requestId) = 0;  // the token answers that JS call
  virtual bool GetMyMeetingSpeakingLanguage(Text& name, uint32_t& id) = 0;
  // Three separate answers come through the references, so a true return is not yet permission:
  // canStart has to be read as well.
  virtual bool CanStartMeetingQuery(uint32_t& canStart, uint32_t& canSetPrivilege, uint32_t& isAdmitted) = 0;
  virtual bool CanControlMeetingSummary() = 0;
  virtual bool CanControlMeetingQuestion() = 0;
  virtual void HandleVexaStaticResourceFromPT(const Text& json, std::vector<Text>& removedAppIds) = 0;
  virtual void HandleVexaLabClientsFromPT(const Text& json) = 0;
  virtual Text GetQuolApiDomain() = 0;
  virtual bool HasGuestUserInMeeting() = 0;
  virtual uint32_t GetSharerUserId(uint32_t shareSourceId) = 0;
  virtual uint32_t GetSharerUserIdBySource(uint32_t source) = 0;
  virtual uint32_t GetFirstShareSourceOfUser(uint32_t userId) = 0;
  virtual uint32_t GetShareIdBySource(uint32_t source) = 0;
  virtual bool IsExternalUser() = 0;
  virtual bool IsValidJoinMeetingLink(const Text& url) = 0;
  virtual bool PromoteToPanelist(uint32_t attendeeNodeId) = 0;
  virtual bool ChangeToAttendee(uint32_t userId) = 0;
  virtual bool GetWebinarAttendeeId(const Text& participantUUID, uint32_t& nodeId) = 0;
  virtual bool DrawWebView(int32_t zIndex, const Rect64& place) = 0;
  virtual bool ClearWebViewRendering() = 0;
  virtual bool StartControllerModeRendering() = 0;
  // Prepares it in that quality; StartControllerModeRendering follows once the page is there.
  virtual bool RunRenderingContextForControllerMode(bool hiRes) = 0;
  virtual bool StopRenderingContextForControllerMode() = 0;
  // An image is known by imageId, a participant or a screen by the user id. ClearImage needs the
  // same id again, so the caller has to keep it for as long as the image is shown.
  virtual bool DrawImage(const CameraImageDescriptor& image, uint32_t descriptorSize, int32_t zIndex,
                         const Text& imageId) = 0;
  virtual bool ClearImage(const Text& imageId) = 0;
  virtual bool DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const Rect64& place) = 0;
  virtual bool ClearParticipant(uint32_t userId) = 0;
  virtual bool DrawScreen(uint32_t userId, const ScreenDrawRecord& screen) = 0;
  virtual bool ClearScreen(uint32_t userId) = 0;
  virtual bool IsRenderingContextRunning() = 0;
  virtual bool RemoveParticipantByUUID(const Text& participantUUID) = 0;
  virtual bool SendKeypadControlsByUUID(const Text& participantUUID, int32_t keypadCode) = 0;
  // The meeting may send its report before this returns. LvsxRecordBook::UpdateLvsxAppState
  // therefore compares its count of reports from before and after the call. The states that it
  // sends are the numbers 0 to 6 of WantedState.
  virtual bool UpdateLvsxAppStatus(const Text& appId, uint32_t appInstId, uint32_t state) = 0;
  // LvsxRecordBook passes an empty list, ignores the return and works with whatever the list then
  // holds, so a failure must not leave half-filled entries in it.
  virtual bool GetLvsxAANList(std::vector<LvsxAppStatusInfo>& reports) = 0;
  // A false ends LvsxRecordBook::SyncLvsxAppInstances at once, before it asks for the reports.
  virtual bool GetLvsxAppInstanceList(std::vector<LvsxAppInstanceEntry>& instances) = 0;
  virtual uint32_t GetLvsxMeetingOption() = 0;  // 0: the host is not in the meeting
  // The sense is turned round against GetLvsxMeetingOption: there 0 stands for an absent host,
  // here any number but 0 does.
  virtual uint32_t GetMyLvsxUserValue() = 0;    // not 0: as if the host were not there
  virtual uint32_t RequestLvsxPermission(const Text& appId, uint32_t appFeatureOptions) = 0;
  // ownerIndex is the number kept in a record, not the user id that ConvertUserIdForConfInst makes
  // of it. After a true return the record book ends the waiting request itself, without a report
  // from the meeting.
  virtual bool RespondLvsxAppRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions,
                                     uint32_t answer) = 0;
  virtual uint32_t GetLvsxPermissionMode() = 0;  // 1 to 3; 0 when the meeting has none
  virtual void SetLvsxPermissionMode(uint32_t mode) = 0;
  virtual uint32_t GetUserNodeIdInActiveMeeting(uint32_t userId) = 0;
  virtual uint32_t GetLvsxMeetingFlag() = 0;  // not 0: the host's client takes approval requests
  // A false keeps the book's own records out of LvsxRecordBook::List; the records that its caller
  // adds are still listed.
  virtual bool IsLvsxFeatureEnabled() = 0;
  virtual bool IsOriginalHost() = 0;
  virtual uint32_t GetMyNodeIdInActiveMeeting() = 0;
  virtual uint32_t GetLvsxAppAccessState() = 0;
  // LvsxRecordBook::ResolveLvsxAppStatus looks here for secondActive, which makes a running app of
  // mine kLvsxRunningMine instead of kLvsxRunning.
  virtual std::vector<LvsxAppListEntry> GetLvsxAppList() = 0;
  virtual bool GetMeetingItemAppState(LvsxAppStartModes& modes) = 0;
  // The list goes in and out: the entries already there are what the call works on, so fill it
  // first.
  virtual void UpdateUserAuthorizerUserName(uint32_t instanceIndex, std::vector<LvsxAANAppInfo>& apps) = 0;
  virtual uint32_t GetUserLvsxOwnerState(uint32_t nodeId) = 0;
  virtual uint32_t GetLvsxInstanceCount() = 0;
  virtual std::vector<Text> GetLvsxInstanceInfoList() = 0;  // the apps that the meeting wants opened
  virtual bool IsAANSummaryAvailable() = 0;
  virtual uint32_t GetAANState() = 0;
  virtual uint32_t SetAANState(uint32_t value) = 0;
  virtual uint32_t GetMainMeetingNodeIdByUserId(uint32_t userId) = 0;
  // LvsxRecordBook::Describe compares this with a record's ownerIndex, so it has to be a node
  // number of the same kind and not a user id.
  virtual uint32_t GetMyUserNodeId() = 0;
  virtual bool GetMeetingModeFlag() = 0;
  virtual Text GetMyAvatarUrl() = 0;
  virtual Kor::Time GetMeetingStartTime() = 0;
  virtual Text GetBotRelatedUserName(uint32_t userId) = 0;
  virtual bool IsLvsxAutoOpenAllowed() = 0;
  // Holds int64_t, while the options of a single app are uint32_t elsewhere; storing one of these
  // in such a field drops everything above bit 31.
  virtual std::vector<int64_t> GetAppFeatureOptions() = 0;
  virtual bool IsSameUser(uint32_t nodeId, uint32_t otherNodeId) = 0;
  virtual void WriteLvsxDiagLogToMeeting(const Text& tag, const Text& line) = 0;
};

}  // namespace quol_apps
