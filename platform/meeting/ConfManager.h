// The meeting's framework, as modules of the meeting process reach it through the message queue: module
// "com.quolus.module.ConfApp", interface "quolus.class.IKorConfMgrAPI".
//
// Every object may be missing (null). One that was handed out stays usable for as long as the process lives; it answers for
// the room that its conference instance is at that moment. What a call changes, an event reports later, never within it.
#pragma once

#include "platform/UserRecord.h"
#include "platform/meeting/ConfRecords.h"

// The numbered commands of a conference instance. The argument is a user id where nothing else is said.
enum class ConfCommand : uint32_t {
  AllowToTalk = 33,     // a webinar attendee's node id
  DisallowToTalk = 34,  // the same
  MakeHost = 37,
  AllowLocalRecording = 38,
  RevokeLocalRecording = 39,
  RaiseMyHand = 44,  // 0
  LowerMyHand = 45,  // 0
  PutIntoWaitingRoom = 51,
  AdmitFromWaitingRoom = 52,
  AdmitFromBreakoutRoom = 53,  // the same, while I am in a breakout room
  Mute = 57,
  Unmute = 58,
  MuteAll = 59,    // 0
  UnmuteAll = 60,  // 0
  StopVideo = 75,
  AskToStartVideo = 76,
};

enum class ConfRequest : uint32_t { Leave = 0, StartSummary = 276, StopSummary = 277 };

// The users of a room. Nobody has user id 0.
struct IConfUserList {
  virtual std::vector<ConfUser> All() = 0;
  virtual ConfUser ById(uint32_t userId) = 0;
  virtual ConfUser ByIdOrLeft(uint32_t userId) = 0;  // knows those who have just left as well
  virtual ConfUser ByNodeId(uint32_t nodeId) = 0;
  virtual ConfUser ByUUID(const Text& participantUUID) = 0;
  virtual ConfUser Me() = 0;
  virtual uint32_t MyLvsxValue() = 0;

 protected:
  ~IConfUserList() = default;
};

// What the marketplace knows of the meeting's owner.
struct IMeetingDetails {
  virtual MeetingDetailsInfo ReadDetails() = 0;
  virtual quol_apps::VexaUserRecordPtr UserRecord() = 0;
  virtual void SetInternalApps(const quol_apps::VexaInternalAppsConf& apps) = 0;
  virtual void SetLabClients(const std::map<int32_t, quol_apps::VexaLabAppInfo>& clients) = 0;

 protected:
  ~IMeetingDetails() = default;
};

struct IFeatureOptions {
  virtual std::vector<int64_t> Numbers() = 0;
  virtual void KeepInternalApps(const quol_apps::VexaInternalAppsConf& apps) = 0;
  virtual void KeepLabClients(const std::map<int32_t, quol_apps::VexaLabAppInfo>& clients) = 0;

 protected:
  ~IFeatureOptions() = default;
};

struct IMeetingItem {
  virtual MeetingItemInfo ReadItem() = 0;
  virtual IMeetingDetails* Details() = 0;
  virtual IFeatureOptions* FeatureOptions() = 0;
  virtual std::vector<ConfQueryPrivilege> QueryPrivileges() = 0;
  virtual bool LvsxStartModes(quol_apps::LvsxAppStartModes& modes) = 0;

 protected:
  ~IMeetingItem() = default;
};

struct IConfLocalStatus {
  virtual ConfLocalStatus ReadStatus() = 0;
  virtual bool IsHostUser(uint32_t userId) = 0;  // 0: am I
  virtual bool SetQuery(uint32_t state) = 0;     // 1 start, 3 stop
  virtual bool SetQueryPrivilege(uint8_t setting) = 0;
  virtual bool SendKeypad(int32_t code, uint32_t userId) = 0;
  virtual bool RequestUserInfoToken(const Text& callKey) = 0;  // the key comes back with the token

 protected:
  ~IConfLocalStatus() = default;
};

// Questions and answers: the part of a webinar that knows its attendees.
struct IConfQA {
  virtual std::vector<ConfWebinarAttendee> Attendees(const Text& filter) = 0;
  virtual ConfWebinarAttendee AttendeeByUUID(const Text& participantUUID) = 0;
  virtual ConfWebinarAttendee AttendeeByNodeId(uint32_t nodeId) = 0;

 protected:
  ~IConfQA() = default;
};

struct IConfFeedback {
  virtual bool SetFeedback(uint32_t value) = 0;  // 0 withdraws it

 protected:
  ~IConfFeedback() = default;
};

// Files and invitations between participants. An upload or a download that was started ends with an event.
struct IConfAppComponent {
  virtual bool SendInvitation(const MeetingAppInvitation& invitation) = 0;
  virtual uint32_t Upload(const Text& path, uint32_t receiverId, uint32_t target, Text& uploadId) = 0;  // 0: started
  virtual uint32_t Download(const Text& url, const Text& path, uint32_t algorithm, uint32_t generateKey, uint32_t senderId,
                            uint32_t myUserId, Text& downloadId) = 0;

 protected:
  ~IConfAppComponent() = default;
};

struct IVideoSettings {
  virtual bool IsHD(uint64_t) = 0;
  virtual bool SetHD(bool on) = 0;
  virtual bool IsOriginalRatio() = 0;
  virtual bool SetOriginalRatio(bool on) = 0;
  virtual bool IsMirrored(uint32_t) = 0;

 protected:
  ~IVideoSettings() = default;
};

struct IBackgroundList {
  virtual std::vector<quol_apps::HostBackgroundItem> Items() = 0;
  virtual bool AddItem(const Text& path, const Text& name, bool aiGenerated) = 0;
  virtual bool RemoveItem(const Text& path) = 0;

 protected:
  ~IBackgroundList() = default;
};

struct IBackgroundComponent {
  virtual bool InImmersiveScene() = 0;
  virtual bool InImmersiveSceneToo() = 0;
  virtual bool SwitchScene(uint32_t value) = 0;
  virtual bool SwitchBackground(uint32_t on, uint32_t scene) = 0;
  virtual bool IsReady() = 0;
  virtual bool RemoveForeground() = 0;

 protected:
  ~IBackgroundComponent() = default;
};

struct IVideoFilters {
  virtual bool CurrentFilter(ConfVideoFilter& filter) = 0;
  virtual bool RemoveFilter(const ConfVideoFilter& filter) = 0;

 protected:
  ~IVideoFilters() = default;
};

// What is drawn over my camera's picture.
struct IRendering {
  virtual bool Prepare(uint32_t mode) = 0;  // 2 in high resolution, else 1
  virtual void StartRendering() = 0;
  virtual void StopRendering() = 0;
  virtual bool IsRendering() = 0;
  virtual bool DrawWebView(int32_t zIndex, const quol_apps::Rect64& place) = 0;
  virtual bool ClearWebView() = 0;
  virtual bool DrawImage(const quol_apps::CameraImageDescriptor& image, uint32_t size, int32_t zIndex, const Text& id) = 0;
  virtual bool ClearImage(const Text& id) = 0;
  virtual bool DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const quol_apps::Rect64& place) = 0;
  virtual bool ClearParticipant(uint32_t userId) = 0;
  virtual bool DrawScreen(uint32_t userId, int32_t zIndex, bool fill, const quol_apps::Rect64& place) = 0;
  virtual bool ClearScreen(uint32_t userId) = 0;

 protected:
  ~IRendering() = default;
};

struct IConfVideo {
  virtual bool IsSending() = 0;
  virtual bool SelectedCamera(Text& deviceId) = 0;
  virtual void SelectCamera(const Text& deviceId, const Text& name, uint32_t save) = 0;
  enum MirrorMode : uint32_t { kMirrored = 0, kNotMirrored = 3 };
  virtual bool SetMirror(uint32_t mode) = 0;
  virtual IVideoSettings* Settings() = 0;

  virtual IBackgroundList* Backgrounds() = 0;
  virtual VirtualBackgroundSettings ReadBackground() = 0;
  virtual bool ApplyBackground(const VirtualBackgroundSettings& settings) = 0;
  virtual IBackgroundComponent* BackgroundComponent() = 0;
  virtual bool SceneValue(uint32_t& value) = 0;
  virtual bool CanShowVideo(bool greenScreen) = 0;
  virtual bool CanShowImage() = 0;
  virtual bool GreenScreenState(uint32_t& value1, uint32_t& value2, uint32_t& usable) = 0;
  virtual bool IsAvatarOn() = 0;

  virtual IVideoFilters* Filters() = 0;
  virtual std::vector<ConfVideoFilter> RecentFilters() = 0;
  virtual void UpdateRecentFilters(const std::vector<ConfVideoFilter>& filters, uint32_t id,
                                   const ConfVideoFilter& removed) = 0;

  virtual IMediaPipe* MediaPipe() = 0;
  virtual IRendering* Rendering() = 0;

 protected:
  ~IConfVideo() = default;
};

struct IAudioDevices {
  virtual std::vector<ConfAudioDevice> Microphones() = 0;
  virtual std::vector<ConfAudioDevice> Speakers() = 0;
  virtual bool SelectMicrophone(const Text& id, const Text& name) = 0;
  virtual bool SelectMicrophoneToo(const Text& id, const Text& name) = 0;
  virtual bool SelectSpeaker(const Text& id, const Text& name) = 0;
  virtual bool SelectSpeakerToo(const Text& id, const Text& name) = 0;
  virtual bool SetVolume(float volume, uint32_t kind) = 0;
  virtual bool GetVolume(float& volume, uint32_t kind) = 0;
  virtual bool SelectedDevice(uint32_t kind, Text& id, Text& name) = 0;  // kind 0 speaker, 1 microphone
  virtual bool MicrophoneName(const Text& id, Text& name) = 0;
  virtual bool SpeakerName(const Text& id, Text& name) = 0;

 protected:
  ~IAudioDevices() = default;
};

struct IConfAudio {
  enum Profile : uint32_t { kOptimized = 1, kOriginalSound = 2, kIsolation = 4 };

  virtual uint32_t GetProfile(uint64_t) = 0;
  virtual bool SetProfile(uint32_t profile) = 0;
  virtual bool IsLivePerformance(uint32_t) = 0;
  virtual bool SetLivePerformance(bool on) = 0;
  virtual bool HasEchoCancellation(uint32_t) = 0;
  virtual bool SetEchoCancellation(bool on) = 0;
  virtual bool IsStereo() = 0;
  virtual bool SetStereo(bool on) = 0;
  virtual bool IsHighFidelity(uint32_t) = 0;
  virtual bool SetHighFidelity(bool on) = 0;
  virtual uint32_t GetNoiseSuppression(uint64_t) = 0;
  virtual bool SetNoiseSuppression(uint32_t level) = 0;
  virtual bool SetUserVolume(uint32_t userId, uint32_t, float volume) = 0;
  virtual IAudioDevices* Devices() = 0;

 protected:
  ~IConfAudio() = default;
};

struct IInterpretation {
  virtual bool IsInterpreting() = 0;
  virtual bool LanguageIds(std::vector<uint32_t>& ids) = 0;
  virtual bool LanguageById(uint32_t id, Text& name) = 0;

 protected:
  ~IInterpretation() = default;
};

struct ISpeakingLanguage {
  static constexpr uint32_t kNone = 0xFFFFFFFF;
  virtual uint32_t MySpeakingLanguage() = 0;
  virtual Text SpeakingLanguageName(uint32_t id) = 0;

 protected:
  ~ISpeakingLanguage() = default;
};

// Two kinds of links lead into a meeting.
struct ILinkValidator {
  virtual bool IsMeetingLink(const Text& url) = 0;
  virtual bool IsPersonalLink(const Text& url) = 0;

 protected:
  ~ILinkValidator() = default;
};

struct IConfSelection {
  virtual int32_t SelectedIndex() = 0;  // -1: none
  virtual Text NameAt(int32_t index) = 0;

 protected:
  ~IConfSelection() = default;
};

struct IConfCollaboration {
  virtual quol_apps::MeetingCollaborationRecord ReadCollaboration() = 0;

 protected:
  ~IConfCollaboration() = default;
};

struct IConfShareTest {
  virtual bool IsSharedWithApps() = 0;

 protected:
  ~IConfShareTest() = default;
};

// The main meeting, the green room or a breakout room, with all that is in it.
struct IConfInst {
  virtual ConfInstInfo ReadInst() = 0;
  virtual IConfUserList* Users() = 0;
  virtual IMeetingItem* Item() = 0;
  virtual IConfLocalStatus* Status() = 0;
  virtual IConfQA* QA() = 0;
  virtual IConfFeedback* Feedback() = 0;
  virtual IConfAppComponent* App() = 0;
  virtual IConfVideo* Video() = 0;
  virtual IConfAudio* Audio() = 0;
  virtual IInterpretation* Interpretation() = 0;
  virtual ISpeakingLanguage* Language() = 0;
  virtual ILinkValidator* Links() = 0;
  virtual IConfSelection* Selection() = 0;
  virtual IConfCollaboration* Collaboration() = 0;
  virtual IConfShareTest* Share() = 0;

  virtual bool SendCommand(ConfCommand command, uint32_t argument) = 0;
  virtual bool Request(ConfRequest request) = 0;
  virtual bool RemoveUser(uint32_t userId) = 0;
  virtual bool RemoveAttendee(const Text& identity) = 0;
  virtual bool SendReaction(const Text& emoji) = 0;
  virtual bool IsMediaExcluded(uint32_t userId) = 0;
  virtual void WriteLvsxDiag(const Text& tag, const Text& line) = 0;

 protected:
  ~IConfInst() = default;
};

// The rooms of the classic kind. Its user list holds everybody, whichever room they are in.
struct IBreakoutController {
  virtual std::vector<ClassicBreakoutRoom> Rooms() = 0;
  virtual ClassicBreakoutRoom RoomById(const Text& id) = 0;
  virtual IConfUserList* AllUsers() = 0;
  virtual uint32_t InRoomValue(const Text& participantUUID) = 0;
  virtual uint32_t NextNumber() = 0;
  virtual uint32_t MaxRooms() = 0;
  virtual uint32_t RoomsState() = 0;  // 2: open
  virtual bool AreRoomsReady() = 0;
  virtual bool UsesFlow() = 0;  // which of two ways to start, move and go back is in use
  virtual bool CanListRooms() = 0;
  virtual bool CanManageRooms() = 0;

  virtual bool MakeUserHost(uint32_t userId) = 0;
  virtual bool AddRoom(const ClassicBreakoutRoomUpdate& room) = 0;
  virtual bool UpdateRoom(const Text& id, const ClassicBreakoutRoomUpdate& room) = 0;
  virtual void ClearRooms() = 0;
  virtual void ClearPendingChanges() = 0;
  virtual bool ReadOptions(ClassicBreakoutOptions& options) = 0;
  virtual bool WriteOptions(const ClassicBreakoutOptions& options) = 0;
  virtual bool StartRooms() = 0;
  virtual bool StartRoomsByFlow() = 0;
  virtual Text MyAssignedRoom() = 0;
  virtual bool JoinRoom(const Text& id) = 0;
  virtual bool MoveBack(const Text& participantUUID) = 0;
  virtual bool MoveBackByFlow(const Text& participantUUID) = 0;
  virtual bool MoveByFlow(const Text& participantUUID, const Text& roomId) = 0;
  virtual bool AssignByFlow(const std::vector<Text>& participantUUIDs, const Text& roomId) = 0;
  virtual bool AssignToRoom(const Text& participantUUID, const Text& roomId) = 0;
  virtual void NotifyAction(uint32_t action, const Text& text1, const Text& text2, uint32_t value) = 0;

 protected:
  ~IBreakoutController() = default;
};

// The rooms of the new kind.
struct INewBreakoutRooms {
  virtual std::vector<NewBreakoutRoom> NewRooms() = 0;
  virtual uint32_t NewRoomsState() = 0;  // 2: open
  virtual NewBreakoutRights Rights() = 0;
  virtual bool MoveToRoom(uint32_t userId, uint16_t roomId) = 0;
  virtual bool MoveToMain(uint32_t userId) = 0;
  virtual bool CreateRooms(const NewBreakoutCreation& creation) = 0;  // the rooms come with an event

 protected:
  ~INewBreakoutRooms() = default;
};

struct INewBreakoutData {
  virtual INewBreakoutRooms* RoomManager() = 0;
  virtual bool RenameNewRoom(uint16_t id, const Text& name) = 0;
  virtual bool CanManageNewRooms() = 0;

 protected:
  ~INewBreakoutData() = default;
};

// My breakout room of the new kind, beside the main meeting.
struct INewBreakoutEntry {
  virtual IConfInst* RoomInst() = 0;
  virtual uint32_t RoomId() = 0;  // the low 16 bits count
  virtual INewBreakoutData* RoomData() = 0;
  virtual IConfUserList* EntryUsers() = 0;

 protected:
  ~INewBreakoutEntry() = default;
};

struct ISecondaryInstances {
  virtual IConfInst* GreenRoom() = 0;
  virtual INewBreakoutEntry* NewBreakoutEntry() = 0;
  virtual uint32_t SecondaryState() = 0;

 protected:
  ~ISecondaryInstances() = default;
};

struct IReactions {
  virtual bool AcceptsEmoji(const Text& emoji) = 0;
  virtual Text EmojiConfiguration() = 0;

 protected:
  ~IReactions() = default;
};

struct IContentAccess {
  virtual bool IsSummaryAvailable() = 0;
  virtual uint32_t ContentState() = 0;
  virtual uint32_t SetContentState(uint32_t value) = 0;

 protected:
  ~IContentAccess() = default;
};

struct IKorConfMgrAPI {
  // The main meeting; the breakout room itself while I am in one of the classic kind.
  virtual IConfInst* CurrentInst() = 0;
  virtual ISecondaryInstances* SecondaryInstances() = 0;
  virtual IBreakoutController* BreakoutController() = 0;
  virtual IConfUserList* MainUsers() = 0;  // of the main meeting, wherever I am
  virtual IReactions* Reactions() = 0;
  virtual IContentAccess* ContentAccess() = 0;

  virtual ConfUser MainUserByUUID(const Text& participantUUID) = 0;
  virtual Text OwnerAccountId() = 0;
  virtual int64_t StartTime() = 0;  // microseconds since 1970
  virtual Text ManagerText() = 0;
  virtual uint32_t ImmersiveCutout() = 0;
  virtual bool PromptLogin(uint32_t reason) = 0;
  virtual bool SendIpcToPt(int32_t type, const Text& json) = 0;
  virtual bool SendPhotoMessage(const Text& json, uint32_t receiverId) = 0;
  virtual bool NotifyImageDownloaded() = 0;
  virtual bool NotifyImageReady() = 0;

 protected:
  ~IKorConfMgrAPI() = default;
};

// Module "com.quolus.module.QxConfUniversalUi", interface "quolus.class.IQxConfUniversalUi".
struct IPinning {
  virtual bool IsPinningUnavailable(uint32_t instType) = 0;
  virtual bool IsMultiPinningUnavailable(uint32_t instType) = 0;

 protected:
  ~IPinning() = default;
};

struct IQxConfUniversalUi {
  virtual IPinning* Pinning() = 0;
  virtual void NotifyCollaborationState() = 0;  // to its app bridge

 protected:
  ~IQxConfUniversalUi() = default;
};
