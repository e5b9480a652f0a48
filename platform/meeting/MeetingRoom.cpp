// One conference instance: it answers for its room in the meeting's state, under all the interfaces that a room has.
#include <filesystem>
#include <sstream>

#include "platform/meeting/MeetingObjects.h"

namespace platform::meeting {
namespace {

using Event = QX_MEETING_BRIDGE::IVexasEventSink;

// Keeps hardly any data of its own. Nearly every call goes through Lock(), which holds the shared
// MeetingState and finds the MeetingRoom stored for mPlace, and then reads or changes that.
// Getters that return another interface hand back this same object, or null where IsMissing says
// so. A change passes a refusal check first, then alters the state, and in many cases then raises
// an event to the UI or app sinks. Calls that have nothing to change are written as text lines
// into the room's calls. Media pipe sinks are the exception: they live in the object under a
// separate mutex.
class Room final : public IConfInst,
                   public IConfUserList,
                   public IMeetingItem,
                   public IMeetingDetails,
                   public IFeatureOptions,
                   public IConfLocalStatus,
                   public IConfQA,
                   public IConfFeedback,
                   public IConfAppComponent,
                   public IConfVideo,
                   public IVideoSettings,
                   public IBackgroundList,
                   public IBackgroundComponent,
                   public IVideoFilters,
                   public IMediaPipe,
                   public IRendering,
                   public IConfAudio,
                   public IAudioDevices,
                   public IInterpretation,
                   public ISpeakingLanguage,
                   public ILinkValidator,
                   public IConfSelection,
                   public IConfCollaboration,
                   public IConfShareTest,
                   public IMeeting,
                   public IMeetingInfo,
                   public IMeetingIdentity,
                   public IMeetingUsers,
                   public IMeetingParticipants,
                   public IMeetingFeedback,
                   public IMeetingChat,
                   public IMeetingWaitingRoom,
                   public IMeetingRecording,
                   public IMeetingShare,
                   public IMeetingRender,
                   public IMeetingVideoControl,
                   public IMeetingAudio,
                   public IMeetingApp {
 public:
  explicit Room(MeetingPlace place) : mPlace(place) {}

  // IConfInst
  IConfUserList* Users() override { return Given<IConfUserList>(MeetingObject::Users, this); }
  IMeetingItem* Item() override { return Given<IMeetingItem>(MeetingObject::Item, this); }
  IConfLocalStatus* Status() override { return Given<IConfLocalStatus>(MeetingObject::Status, this); }
  IConfQA* QA() override { return Given<IConfQA>(MeetingObject::QA, this); }
  IConfFeedback* Feedback() override { return Given<IConfFeedback>(MeetingObject::Feedback, this); }
  IConfAppComponent* App() override { return Given<IConfAppComponent>(MeetingObject::AppComponent, this); }
  IConfVideo* Video() override { return Given<IConfVideo>(MeetingObject::Video, this); }
  IConfAudio* Audio() override { return Given<IConfAudio>(MeetingObject::Audio, this); }
  IInterpretation* Interpretation() override { return Given<IInterpretation>(MeetingObject::Interpretation, this); }
  ISpeakingLanguage* Language() override { return Given<ISpeakingLanguage>(MeetingObject::Language, this); }
  ILinkValidator* Links() override { return Given<ILinkValidator>(MeetingObject::Links, this); }
  IConfSelection* Selection() override { return Given<IConfSelection>(MeetingObject::Selection, this); }
  IConfCollaboration* Collaboration() override { return Given<IConfCollaboration>(MeetingObject::Collaboration, this); }
  IConfShareTest* Share() override { return Given<IConfShareTest>(MeetingObject::ShareTest, this); }

  ConfInstInfo ReadInst() override {
    // The counts are added to a copy of the stored record, so repeated reads do not pile up.
    // People in the waiting room are in users but do not count as participants: with stored counts
    // of 0 and three users, one of them waiting and one of the other two sending video, the result
    // is 2 participants and 1 with video.
    auto room = Lock();
    ConfInstInfo info = room->inst;
    for (const ConfUser& user : room->users) {
      if (user.inWaitingRoom) continue;
      ++info.participantCount;
      if (user.video.IsOn()) ++info.videoParticipantCount;
    }
    return info;
  }
  bool SendCommand(ConfCommand command, uint32_t argument) override;
  bool Request(ConfRequest request) override;
  bool RemoveUser(uint32_t userId) override {
    // ById gives an empty user for 0 or an unknown id, and that tests false, so only somebody
    // present in this room can be removed. The removal itself goes by person number and not by
    // this room's user id.
    if (IsRefused(userId) || !ById(userId)) return false;
    Meeting::RemovePerson(PersonOfUser(userId));
    return true;
  }
  bool RemoveAttendee(const Text& identity) override {
    // The order of the conditions matters: refusedIds is looked up with attendee->nodeId, which
    // may be read only once the iterator is known not to be the end. Search, check and erase share
    // one lock, so the iterator stays valid throughout.
    auto room = Lock();
    auto attendee = std::ranges::find(room->attendees, identity, &ConfWebinarAttendee::identity);
    if (room.state->refuses || attendee == room->attendees.end() || room.state->refusedIds.count(attendee->nodeId))
      return false;
    room->attendees.erase(attendee);
    return true;
  }
  bool SendReaction(const Text& emoji) override { return Keep("SendReaction " + emoji); }
  bool IsMediaExcluded(uint32_t userId) override { return Lock()->mediaExcluded.count(userId) != 0; }
  void WriteLvsxDiag(const Text& tag, const Text& line) override { Keep("WriteLvsxDiag " + tag + " " + line); }

  // IConfUserList
  std::vector<ConfUser> All() override { return Lock()->users; }
  ConfUser ById(uint32_t userId) override { return Find(&ConfUser::userId, userId); }
  ConfUser ByIdOrLeft(uint32_t userId) override {
    {
      // The list of those who left is searched first, so a record there wins over a current user
      // with the same id. The inner block ends the lock before ById takes it again.
      auto room = Lock();
      auto left = std::ranges::find(room->left, userId, &ConfUser::userId);
      if (left != room->left.end()) return *left;
    }
    return ById(userId);
  }
  ConfUser ByNodeId(uint32_t nodeId) override { return Find(&ConfUser::nodeId, nodeId); }
  ConfUser ByUUID(const Text& participantUUID) override { return Find(&ConfUser::participantUUID, participantUUID); }
  ConfUser Me() override {
    // The id is read in a statement of its own, so the lock is released before ById takes it. If
    // my id is no longer among the users, the result is an empty user.
    const uint32_t me = Lock()->myUserId;
    return ById(me);
  }
  uint32_t MyLvsxValue() override { return 0; }

  // IMeetingItem, IMeetingDetails, IFeatureOptions
  MeetingItemInfo ReadItem() override { return Lock()->item; }
  IMeetingDetails* Details() override { return Given<IMeetingDetails>(MeetingObject::Details, this); }
  IFeatureOptions* FeatureOptions() override { return Given<IFeatureOptions>(MeetingObject::FeatureOptions, this); }
  std::vector<ConfQueryPrivilege> QueryPrivileges() override { return Lock()->queryPrivileges; }
  bool LvsxStartModes(quol_apps::LvsxAppStartModes& modes) override {
    modes = Lock()->lvsxStartModes;
    return true;
  }
  MeetingDetailsInfo ReadDetails() override { return Lock()->details; }
  quol_apps::VexaUserRecordPtr UserRecord() override { return Lock()->userRecord; }
  void SetInternalApps(const quol_apps::VexaInternalAppsConf& apps) override {
    // Only these two fields are replaced. The rest of the record, the lab apps among them, is
    // carried over from the copy that ChangeUserRecord makes.
    ChangeUserRecord([&](quol_apps::VexaUserRecord& record) {
      record.globalDomainAllowList = apps.globalDomainAllowList;
      record.appRecords = apps.apps;
    });
  }
  void SetLabClients(const std::map<int32_t, quol_apps::VexaLabAppInfo>& clients) override {
    ChangeUserRecord([&](quol_apps::VexaUserRecord& record) { record.labApps = clients; });
  }
  std::vector<int64_t> Numbers() override { return Lock()->featureOptions; }
  void KeepInternalApps(const quol_apps::VexaInternalAppsConf& apps) override { Lock()->internalApps = apps; }
  void KeepLabClients(const std::map<int32_t, quol_apps::VexaLabAppInfo>& clients) override { Lock()->labClients = clients; }

  // IConfLocalStatus
  ConfLocalStatus ReadStatus() override { return Lock()->status; }
  bool IsHostUser(uint32_t userId) override { return userId ? ById(userId).isHost : Me().isHost; }
  bool SetQuery(uint32_t state) override {
    if (IsRefused()) return false;
    constexpr uint32_t kOn = 1;
    // Only 1 starts the query. Any other value, 0 or 2 for example, is stored as kNotStarted, and
    // the event carries this mapped value and not the argument.
    const uint32_t now = state == kOn ? ConfLocalStatus::kStarted : ConfLocalStatus::kNotStarted;
    Lock()->status.queryState = now;
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnConfEvent(IKorConfUIAPI::kQueryStateChanged, now); });
    return true;
  }
  bool SetQueryPrivilege(uint8_t setting) override {
    if (IsRefused()) return false;
    Lock()->status.queryPrivilege = setting;
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnConfEvent(IKorConfUIAPI::kQueryPrivilegeChanged, setting); });
    return true;
  }
  bool SendKeypad(int32_t code, uint32_t userId) override { return Keep(Line("SendKeypad", code, userId), userId); }
  bool RequestUserInfoToken(const Text& callKey) override {
    // The return value says only that the request was taken. The token comes through the app
    // event, which repeats callKey so that the receiver can tell which request it answers.
    if (IsRefused()) return false;
    Lock().state->tokenCallKeys.push_back(callKey);
    Meeting::RaiseApp([=](Event& sink) { sink.OnUserInfoMeetingTokenResult(true, callKey, "user-info-token"); });
    return true;
  }

  // IConfQA, IConfFeedback
  std::vector<ConfWebinarAttendee> Attendees(const Text&) override { return Lock()->attendees; }
  ConfWebinarAttendee AttendeeByUUID(const Text& participantUUID) override {
    return FindAttendee(&ConfWebinarAttendee::participantUUID, participantUUID);
  }
  ConfWebinarAttendee AttendeeByNodeId(uint32_t nodeId) override {
    return FindAttendee(&ConfWebinarAttendee::nodeId, nodeId);
  }
  bool SetFeedback(uint32_t value) override {
    if (IsRefused()) return false;
    const uint32_t me = Lock()->myUserId;
    ChangeUser(me, [=](ConfUser& user) { user.feedback = value; });
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(IKorConfUIAPI::kFeedbackChanged, me); });
    return true;
  }

  // IConfAppComponent
  bool SendInvitation(const MeetingAppInvitation& invitation) override {
    // The refusal flag is read under the same lock as the append, so it cannot change between the
    // check and the write.
    auto room = Lock();
    if (room.state->refuses) return false;
    room.state->invitations.push_back(invitation);
    return true;
  }
  uint32_t Upload(const Text& path, uint32_t receiverId, uint32_t target, Text& uploadId) override {
    // The first field is the transfer's id, left empty here because StartTransfer fills it in. The
    // result is a code: 0 when the transfer was recorded, 1 when it was refused.
    return StartTransfer({{}, true, path, {}, receiverId, target}, uploadId);
  }
  uint32_t Download(const Text& url, const Text& path, uint32_t, uint32_t, uint32_t senderId, uint32_t,
                    Text& downloadId) override {
    return StartTransfer({{}, false, path, url, senderId, 0}, downloadId);
  }

  // IConfVideo and what belongs to it
  bool IsSending() override { return Me().video.IsOn(); }
  bool SelectedCamera(Text& deviceId) override {
    // deviceId is overwritten even when no camera has been selected; it is then empty and the call
    // returns false.
    deviceId = Lock()->media.cameraId;
    return !deviceId.IsEmpty();
  }
  void SelectCamera(const Text& deviceId, const Text&, uint32_t) override { Lock()->media.cameraId = deviceId; }
  bool SetMirror(uint32_t mode) override { return Set(&MeetingMedia::mirrored, mode == 0); }
  IVideoSettings* Settings() override { return Given<IVideoSettings>(MeetingObject::VideoSettings, this); }
  bool IsHD(uint64_t) override { return Lock()->media.hd; }
  bool SetHD(bool on) override { return Set(&MeetingMedia::hd, on); }
  bool IsOriginalRatio() override { return Lock()->media.originalRatio; }
  bool SetOriginalRatio(bool on) override { return Set(&MeetingMedia::originalRatio, on); }
  bool IsMirrored(uint32_t) override { return Lock()->media.mirrored; }

  IBackgroundList* Backgrounds() override { return Given<IBackgroundList>(MeetingObject::Backgrounds, this); }
  std::vector<quol_apps::HostBackgroundItem> Items() override { return Lock()->media.backgrounds; }
  bool AddItem(const Text& path, const Text& name, bool) override;
  bool RemoveItem(const Text& path) override;
  VirtualBackgroundSettings ReadBackground() override { return Lock()->media.background; }
  bool ApplyBackground(const VirtualBackgroundSettings& settings) override {
    // Set does the refusal check, so a refused change leaves the old background in place and
    // raises no event. The event carries only the kind and the image path of the settings.
    if (!Set(&MeetingMedia::background, settings)) return false;
    ConfBackgroundChange change{settings.kind, settings.imagePath};
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnVirtualBackgroundChange(change); });
    return true;
  }
  IBackgroundComponent* BackgroundComponent() override {
    return Given<IBackgroundComponent>(MeetingObject::BackgroundComponent, this);
  }
  bool InImmersiveScene() override { return Lock()->media.inImmersiveScene; }
  bool InImmersiveSceneToo() override { return false; }
  bool SwitchScene(uint32_t) override { return !IsRefused(); }
  bool SwitchBackground(uint32_t, uint32_t) override { return !IsRefused(); }
  bool IsReady() override { return true; }
  bool RemoveForeground() override { return Keep("RemoveForeground"); }
  bool SceneValue(uint32_t& value) override {
    value = 1;
    return true;
  }
  bool CanShowVideo(bool) override { return Lock()->media.canShowVideo; }
  bool CanShowImage() override { return Lock()->media.canShowImage; }
  bool GreenScreenState(uint32_t& value1, uint32_t& value2, uint32_t& usable) override {
    value1 = value2 = 0;
    usable = Lock()->media.greenScreenUsable;
    return true;
  }
  bool IsAvatarOn() override { return Lock()->media.avatarOn; }

  IVideoFilters* Filters() override { return Given<IVideoFilters>(MeetingObject::Filters, this); }
  bool CurrentFilter(ConfVideoFilter& filter) override {
    // The first entry of the list counts as the current filter. With an empty list the caller's
    // filter is left as it was.
    auto room = Lock();
    if (room->media.filters.empty()) return false;
    filter = room->media.filters.front();
    return true;
  }
  bool RemoveFilter(const ConfVideoFilter& filter) override {
    auto room = Lock();
    // The erase runs only if the meeting does not refuse, since || stops at the first true
    // operand. It returns how many entries went, so 0 means that the filter was not in the list,
    // and hasVideoFilter then stays as it is.
    if (room.state->refuses || std::erase(room->media.filters, filter) == 0) return false;
    room->app.hasVideoFilter = false;
    return true;
  }
  std::vector<ConfVideoFilter> RecentFilters() override { return Lock()->media.recentFilters; }
  void UpdateRecentFilters(const std::vector<ConfVideoFilter>&, uint32_t, const ConfVideoFilter& removed) override {
    // Only the removed filter has an effect here; the list and the number passed along with it are
    // not read.
    std::erase(Lock()->media.recentFilters, removed);
  }

  IMediaPipe* MediaPipe() override { return Given<IMediaPipe>(MeetingObject::MediaPipe, this); }
  uint32_t RegisterSink(uint32_t pipeType, tqv_media_pipe_it* sink) override;
  uint32_t ControlPipe(uint32_t pipeType, uint32_t close, uint32_t, uint32_t) override {
    // Turns the answer of Keep into a code: 0 for taken, 1 for refused, as RegisterSink does.
    return Keep(Line("ControlPipe", pipeType, close)) ? 0 : 1;
  }
  uint32_t SendCommand(uint32_t command, const void* data, uint32_t length) override;

  IRendering* Rendering() override { return Given<IRendering>(MeetingObject::Rendering, this); }
  bool Prepare(uint32_t mode) override { return Set(&MeetingMedia::renderingMode, mode); }
  void StartRendering() override { Set(&MeetingMedia::rendering, true); }
  void StopRendering() override { Set(&MeetingMedia::rendering, false); }
  bool IsRendering() override { return Lock()->media.rendering; }
  bool DrawWebView(int32_t zIndex, const quol_apps::Rect64& place) override {
    // Draw keeps the line only while rendering is on, so the drawing calls return false before
    // StartRendering and after StopRendering. A view at zIndex 2 with left 0, top 0, right 640 and
    // bottom 480 is kept as "DrawWebView 2 0 0 640 480".
    return Draw(Line("DrawWebView", zIndex, place));
  }
  bool ClearWebView() override { return Draw("ClearWebView"); }
  bool DrawImage(const quol_apps::CameraImageDescriptor&, uint32_t size, int32_t zIndex, const Text& id) override {
    // The image descriptor is not recorded; only its size, the zIndex and the id end up in the
    // line.
    return Draw(Line("DrawImage", size, zIndex, id));
  }
  bool ClearImage(const Text& id) override { return Draw(Line("ClearImage", id)); }
  bool DrawParticipant(uint32_t userId, int32_t zIndex, int32_t mirroring, const quol_apps::Rect64& place) override {
    return Draw(Line("DrawParticipant", userId, zIndex, mirroring, place));
  }
  bool ClearParticipant(uint32_t userId) override { return Draw(Line("ClearParticipant", userId)); }
  bool DrawScreen(uint32_t userId, int32_t zIndex, bool fill, const quol_apps::Rect64& place) override {
    // The flag fill is printed as 1 or 0, because the stream in Line is not set to write words for
    // booleans.
    return Draw(Line("DrawScreen", userId, zIndex, fill, place));
  }
  bool ClearScreen(uint32_t userId) override { return Draw(Line("ClearScreen", userId)); }

  // IConfAudio, IAudioDevices
  uint32_t GetProfile(uint64_t) override { return Lock()->media.profile; }
  bool SetProfile(uint32_t profile) override {
    // The change is both written into the calls and stored, so that GetProfile returns it. If Keep
    // is refused, && skips Set and the old profile stays.
    return Keep(Line("SetProfile", profile)) && Set(&MeetingMedia::profile, profile);
  }
  bool IsLivePerformance(uint32_t) override { return Lock()->media.livePerformance; }
  bool SetLivePerformance(bool on) override {
    return Keep(Line("SetLivePerformance", on)) && Set(&MeetingMedia::livePerformance, on);
  }
  bool HasEchoCancellation(uint32_t) override { return Lock()->media.echoCancellation; }
  bool SetEchoCancellation(bool on) override { return Set(&MeetingMedia::echoCancellation, on); }
  bool IsStereo() override { return Lock()->media.stereo; }
  bool SetStereo(bool on) override { return Set(&MeetingMedia::stereo, on); }
  bool IsHighFidelity(uint32_t) override { return Lock()->media.highFidelity; }
  bool SetHighFidelity(bool on) override { return Set(&MeetingMedia::highFidelity, on); }
  uint32_t GetNoiseSuppression(uint64_t) override { return Lock()->media.noiseSuppression; }
  bool SetNoiseSuppression(uint32_t level) override { return Set(&MeetingMedia::noiseSuppression, level); }
  bool SetUserVolume(uint32_t userId, uint32_t, float volume) override {
    // Both checks come before the lock below, because each of them looks into the state for
    // itself.
    if (IsRefused(userId) || !ById(userId)) return false;
    auto room = Lock();
    // The volume is also stored as the user's audio level, so after setting 0.5 for somebody
    // AudioLevel returns 0.5 for the same id.
    room->media.userVolumes[userId] = room->audioLevels[userId] = volume;
    return true;
  }
  IAudioDevices* Devices() override { return Given<IAudioDevices>(MeetingObject::AudioDevices, this); }
  std::vector<ConfAudioDevice> Microphones() override { return Lock()->media.microphones; }
  std::vector<ConfAudioDevice> Speakers() override { return Lock()->media.speakers; }
  bool SelectMicrophone(const Text& id, const Text&) override { return SelectDevice(&MeetingMedia::microphones, id); }
  bool SelectMicrophoneToo(const Text& id, const Text&) override { return SelectDevice(&MeetingMedia::microphones, id); }
  bool SelectSpeaker(const Text& id, const Text&) override { return SelectDevice(&MeetingMedia::speakers, id); }
  bool SelectSpeakerToo(const Text& id, const Text&) override { return SelectDevice(&MeetingMedia::speakers, id); }
  bool SetVolume(float volume, uint32_t kind) override {
    if (IsRefused()) return false;
    Lock()->media.volumes[kind] = volume;
    return true;
  }
  bool GetVolume(float& volume, uint32_t kind) override {
    auto room = Lock();
    // find is used and not the index operator, so asking about a kind that was never set does not
    // create an entry. The caller's volume is left untouched in that case.
    auto found = room->media.volumes.find(kind);
    if (found == room->media.volumes.end()) return false;
    volume = found->second;
    return true;
  }
  bool SelectedDevice(uint32_t kind, Text& id, Text& name) override {
    auto room = Lock();
    // Kind 0 means the speakers and any other value the microphones. Both branches are lists
    // inside the held state, so the loop runs over the original and no list is copied. If nothing
    // is selected, id and name keep their old values.
    for (const ConfAudioDevice& device : kind == 0 ? room->media.speakers : room->media.microphones) {
      if (!device.isSelected) continue;
      id = device.id;
      name = device.name;
      return true;
    }
    return false;
  }
  bool MicrophoneName(const Text& id, Text& name) override { return DeviceName(&MeetingMedia::microphones, id, name); }
  bool SpeakerName(const Text& id, Text& name) override { return DeviceName(&MeetingMedia::speakers, id, name); }

  // IInterpretation, ISpeakingLanguage, ILinkValidator, IConfSelection, IConfCollaboration, IConfShareTest
  bool IsInterpreting() override { return !Lock().state->languages.empty(); }
  bool LanguageIds(std::vector<uint32_t>& ids) override {
    auto room = Lock();
    // The ids are appended: whatever the caller already had in the list stays there. A meeting
    // without languages adds nothing and still gives true.
    for (const auto& [id, name] : room.state->languages) ids.push_back(id);
    return true;
  }
  bool LanguageById(uint32_t id, Text& name) override {
    auto room = Lock();
    auto found = room.state->languages.find(id);
    if (found == room.state->languages.end()) return false;
    name = found->second;
    return true;
  }
  uint32_t MySpeakingLanguage() override { return Lock().state->mySpeakingLanguage; }
  Text SpeakingLanguageName(uint32_t id) override {
    // The result of LanguageById can be ignored because it writes name only on success; an unknown
    // id therefore gives an empty name.
    Text name;
    LanguageById(id, name);
    return name;
  }
  bool IsMeetingLink(const Text& url) override { return Lock().state->meetingLinks.count(url) != 0; }
  bool IsPersonalLink(const Text&) override { return false; }
  int32_t SelectedIndex() override { return static_cast<int32_t>(Lock().state->selection.size()) - 1; }
  Text NameAt(int32_t index) override { return Lock().state->selection.at(static_cast<size_t>(index)); }
  quol_apps::MeetingCollaborationRecord ReadCollaboration() override { return Lock()->collaboration[0]; }
  bool IsSharedWithApps() override { return Lock()->share.withApps; }

  // IMeeting
  uint32_t InstType() override { return InstTypeOf(mPlace); }
  IMeetingInfo* Info() override { return Given<IMeetingInfo>(MeetingObject::Info, this); }
  IMeetingIdentity* Identity() override { return Given<IMeetingIdentity>(MeetingObject::Identity, this); }
  IMeetingUsers* MeetingUsers() override { return Given<IMeetingUsers>(MeetingObject::MeetingUsers, this); }
  IMeetingParticipants* Participants() override { return Given<IMeetingParticipants>(MeetingObject::Participants, this); }
  IMeetingFeedback* MeetingFeedback() override { return Given<IMeetingFeedback>(MeetingObject::MeetingFeedback, this); }
  IMeetingChat* Chat() override { return Given<IMeetingChat>(MeetingObject::Chat, this); }
  IMeetingWaitingRoom* WaitingRoom() override { return Given<IMeetingWaitingRoom>(MeetingObject::MeetingWaitingRoom, this); }
  IMeetingRecording* Recording() override { return Given<IMeetingRecording>(MeetingObject::Recording, this); }
  IMeetingShare* MeetingShare() override { return Given<IMeetingShare>(MeetingObject::Share, this); }
  IMeetingRender* Render() override { return Given<IMeetingRender>(MeetingObject::Render, this); }
  IMeetingVideoControl* VideoControl() override { return Given<IMeetingVideoControl>(MeetingObject::VideoControl, this); }
  IMeetingAudio* MeetingAudio() override { return Given<IMeetingAudio>(MeetingObject::MeetingAudio, this); }
  IMeetingApp* AppService() override { return Given<IMeetingApp>(MeetingObject::AppService, this); }

  // IMeetingInfo
  MeetingInfo ReadInfo() override { return Lock()->info; }
  uint32_t ConvertUserId(uint32_t userId) override;
  uint32_t NodeIdOf(uint32_t userId) override { return ById(userId).nodeId; }
  std::vector<uint32_t> NodeIdsByEncEmail(const Text& encryptedEmail) override {
    std::vector<uint32_t> nodeIds;
    // All returns a copy, so no lock is held during the loop while EncEmailOf takes it again for
    // each user. Each lookup goes from the user id through the conference user id to the meeting's
    // table of encrypted addresses.
    for (const ConfUser& user : All())
      if (EncEmailOf(user.userId) == encryptedEmail) nodeIds.push_back(user.nodeId);
    return nodeIds;
  }
  Text EncEmailOf(uint32_t userId) override { return EncEmailOfConfUser(ConfUserIdOf(userId)); }
  Text ConfUserIdOf(uint32_t userId) override { return ById(userId) ? Meeting::ConfUserId(PersonOfUser(userId)) : Text(); }
  Text EncEmailOfConfUser(const Text& confUserId) override {
    auto room = Lock();
    // The table belongs to the meeting and not to one room, so every room gives the same answer
    // for the same conference user id. One that is not in the table gives an empty text.
    auto found = room.state->encryptedEmails.find(confUserId);
    return found == room.state->encryptedEmails.end() ? Text() : found->second;
  }
  std::vector<MeetingInvitee> Invitees() override { return Lock().state->invitees; }
  std::vector<Text> People(uint32_t kind) override { return Lock().state->people[kind ? 1 : 0]; }
  bool SubmitTelemetry(const quol_apps::VBTelemetryEvent& event) override {
    auto room = Lock();
    if (room.state->refuses) return false;
    room.state->telemetry.push_back(event);
    return true;
  }

  // IMeetingIdentity, IMeetingUsers, IMeetingParticipants, IMeetingFeedback
  MeetingIdentity ReadIdentity() override {
    // Me takes the lock itself, so it is called before the identity is read. The five fields below
    // come from the user list, which is why a rename or a move into the waiting room shows here
    // although the stored identity has not changed; the other fields are as stored.
    const ConfUser me = Me();
    MeetingIdentity identity = Lock()->identity;
    identity.userId = me.userId;
    identity.nodeId = me.nodeId;
    identity.screenName = me.screenName;
    identity.email = me.email;
    identity.inWaitingRoom = me.inWaitingRoom;
    return identity;
  }
  bool IsUserMe(uint32_t userId, uint32_t myId) override { return userId != 0 && userId == myId; }
  Text UserName(uint32_t userId) override { return ById(userId).screenName; }
  bool IsAttendee(uint32_t userId) override {
    // A person counts as an attendee through the flag that Demote sets, or through the webinar
    // list, where the same number is looked up as a node id. There kind 0 means attendee, so
    // somebody whom Promote has set to 1 no longer matches the second half.
    return ById(userId).isAttendee || (AttendeeByNodeId(userId) && AttendeeByNodeId(userId).kind == 0);
  }
  bool IsInOtherRoom(uint32_t userId) override { return ById(userId).inNewBreakoutRoom; }
  bool IsUnavailable(uint32_t userId) override { return ById(userId).isHidden; }
  ConfAudioStatus UserAudio(uint32_t userId) override { return ById(userId).audio; }
  bool Rename(uint32_t userId, const Text& name) override;
  bool Promote(uint32_t attendeeNodeId) override { return SetAttendeeKind(attendeeNodeId, 1); }
  bool Demote(uint32_t userId) override;
  bool ResetAllFeedback() override {
    // Clears the feedback of the users in this room only, and unlike SetFeedback it raises no
    // event.
    if (IsRefused()) return false;
    auto room = Lock();
    for (ConfUser& user : room->users) user.feedback = 0;
    return true;
  }
  uint32_t FeedbackOf(uint32_t userId) override { return ById(userId).feedback; }

  // IMeetingChat, IMeetingWaitingRoom, IMeetingRecording
  MeetingChatInfo ReadChat() override { return Lock()->chat; }
  bool Send(MeetingChatMessage& message) override {
    auto room = Lock();
    // Messages are accepted only while the chat state is 1; in any other state the call fails and
    // the caller's message is not changed.
    if (room.state->refuses || room->chat.state != 1) return false;
    // The ids are written into the caller's message before the copy is stored, so both carry the
    // same ones. The number comes from the list of the whole meeting, not of this room: with two
    // messages kept so far the next id is "message 3". chatChannelIds must hold at least one entry
    // for the line after this.
    message.messageId = Line("message", room.state->chatMessages.size() + 1);
    message.channelId = room->details.chatChannelIds[0];
    room.state->chatMessages.push_back(message);
    return true;
  }
  MeetingWaitingRoomInfo ReadWaitingRoom() override { return Lock()->waitingRoom; }
  bool SetWaitingRoom(bool on) override {
    // Changes only the setting. People who are already marked as waiting keep that mark until
    // SendCommand admits them.
    if (IsRefused()) return false;
    Lock()->waitingRoom.isOn = on;
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnConfEvent(IKorConfUIAPI::kWaitingRoomChanged, on); });
    return true;
  }
  MeetingRecordingInfo ReadRecording() override { return Lock()->recording; }

  // IMeetingShare
  MeetingShareInfo ReadShare() override {
    auto room = Lock();
    // A copy, so the sources added below do not gather in the stored record. They come from
    // shareSources, the same table that UserOfSource and SourcesOf read.
    MeetingShareInfo info = room->share;
    for (const auto& [source, userId] : room->shareSources) info.sources.push_back(source);
    return info;
  }
  bool HasUserSound(uint32_t userId) override { return userId && Lock()->share.soundSharerId == userId; }
  uint32_t UserOfSource(uint32_t shareSourceId) override {
    auto room = Lock();
    // The lookup does not add an entry for an unknown source; the answer is then 0, the id that
    // stands for nobody.
    auto found = room->shareSources.find(shareSourceId);
    return found == room->shareSources.end() ? 0 : found->second;
  }
  uint32_t ShareIdOf(uint32_t source) override { return source ^ 0x08000000; }
  std::vector<uint32_t> SourcesOf(uint32_t userId) override {
    // The reverse of UserOfSource. The table is keyed by source, so it has to be gone through in
    // full, and one user may own several entries.
    std::vector<uint32_t> sources;
    auto room = Lock();
    for (const auto& [source, owner] : room->shareSources)
      if (owner == userId) sources.push_back(source);
    return sources;
  }
  bool SetMono(bool mono) override {
    if (IsRefused()) return false;
    Lock()->share.mono = mono;
    return true;
  }

  // IMeetingRender, IMeetingVideoControl, IMeetingAudio
  MeetingRenderInfo ReadRender() override { return Lock()->render; }
  std::vector<ConfCamera> Cameras() override { return Lock()->cameras; }
  bool SetHideNonVideo(uint32_t value) override {
    if (IsRefused()) return false;
    Lock()->render.hidesNonVideo = value != 0;
    return true;
  }
  void ApplyViewOptions() override { Keep("ApplyViewOptions"); }
  bool SetViewOption(uint32_t value) override { return Keep(Line("SetViewOption", value)); }
  uint32_t VideoControlState() override { return Lock()->videoControlState; }
  float AudioLevel(uint32_t userId) override {
    auto room = Lock();
    // Somebody without a recorded level is silent, 0.0, and asking does not create an entry.
    // Levels can get here through SetUserVolume.
    auto found = room->audioLevels.find(userId);
    return found == room->audioLevels.end() ? 0.0f : found->second;
  }

  // IMeetingApp
  MeetingAppInfo ReadApp() override {
    MeetingAppInfo app = Lock()->app;
    // The stored serverTime is replaced at each read with the current time in milliseconds;
    // 1500999 microseconds become 1500. The stored record keeps its old value.
    app.serverTime = static_cast<uint64_t>(Kor::Time::Now().ToMicroseconds() / 1000);
    return app;
  }
  uint32_t Query(uint32_t value) override { return value == 1; }
  quol_apps::VexaUserRecordPtr AppUserRecord() override { return Lock()->userRecord; }
  bool RequestUserMeetingToken(uint32_t& requestNumber) override {
    // The answer function is copied out under the lock and handed on after the block has ended, so
    // the state is not locked by this method when it runs.
    std::function<void(uint32_t)> answer;
    {
      auto room = Lock();
      if (room.state->refuses) return false;
      // Transfers, backgrounds, indicators and app instances draw from this same counter, so a
      // number is not given out twice among them.
      requestNumber = room.state->nextRequest++;
      room.state->tokenRequests.push_back(requestNumber);
      answer = room.state->answerToken;
    }
    // The number is copied into the lambda because requestNumber refers to a variable of the
    // caller. If no answer function is set, the request stays listed in tokenRequests and the call
    // still returns true.
    if (answer) Answer([answer, number = requestNumber] { answer(number); });
    return true;
  }

  std::map<Text, tqv::timer_update_data_t> Indicators() override { return Lock()->indicators; }
  bool SetIndicator(uint32_t& requestNumber, const quol_apps::DynamicIndicatorSetRequest& indicator) override {
    const tqv::timer_update_data_t record{indicator.id,  0, indicator.type, 1, indicator.senderTime, indicator.time,
                                          indicator.data};
    // Setting passes false for mustExist, so it creates the indicator or replaces the one with the
    // same id. Updating and removing pass true and need an existing one.
    return ChangeIndicator(requestNumber, record, false, &Event::OnSetDynamicIndicatorResult);
  }
  bool UpdateIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) override {
    return ChangeIndicator(requestNumber, indicator, true, &Event::OnUpdateDynamicIndicatorResult);
  }
  bool RemoveIndicator(uint32_t& requestNumber, const Text& appId) override {
    // Only the id and the action are filled in. The action makes ChangeIndicator erase the entry,
    // and the event still shows what was removed because the old record is passed next to this
    // one.
    tqv::timer_update_data_t record;
    record.id = appId;
    record.action = kRemoved;
    return ChangeIndicator(requestNumber, record, true, &Event::OnRemoveDynamicIndicatorResult);
  }

  quol_apps::MeetingCollaborationRecord CollaborationData(uint32_t kind) override {
    return Lock()->collaboration[kind ? 1 : 0];
  }
  bool SetCollaboration(const Text& record) override {
    // The record is put under the node id of person 1 in both id fields. Clearing takes the same
    // path with an empty record, so the sinks hear of it through the same event.
    return ChangeCollaboration({record, Meeting::NodeId(1), Meeting::NodeId(1), {}});
  }
  bool ClearCollaboration() override { return ChangeCollaboration({}); }
  bool SetShareInfoAttr(const Text& attribute) override {
    if (IsRefused()) return false;
    // The old value is taken and the new one stored under a single lock, which lasts to the end of
    // this statement. Two simultaneous calls therefore cannot both report the same old value by
    // accident.
    const Text old = std::exchange(Lock()->app.shareInfoAttr, attribute);
    Meeting::RaiseApp([=](Event& sink) { sink.OnShareInfoAttrChange(old, attribute); });
    return true;
  }
  bool SendCommandTo(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) override {
    // The message is only recorded, not delivered to anyone. The receiver is checked for refusal
    // but does not have to be a known user.
    if (IsRefused(receiverId)) return false;
    Lock().state->peerMessages.push_back({receiverId, channel, message});
    return true;
  }

  std::map<uint32_t, quol_apps::CollaborateEntry> Documents() override { return Lock()->documents; }
  uint32_t NotifyDocumentUser(uint32_t shareSourceId) override { return Keep(Line("NotifyDocumentUser", shareSourceId)); }
  bool RequestDocumentCredentials(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds) override {
    Text line = Line("RequestDocumentCredentials", shareSourceId);
    // The node ids are added to the same line, so one request is one entry in the calls however
    // many people it names, and an empty list is allowed.
    for (uint32_t nodeId : nodeIds) line += Line("", nodeId);
    return Keep(line);
  }
  bool SendDocumentGrant(uint32_t shareSourceId, const std::vector<uint32_t>& nodeIds, const Text& url, bool granted,
                         const Text& reason) override {
    Text line = Line("SendDocumentGrant", shareSourceId, url, granted, reason);
    for (uint32_t nodeId : nodeIds) line += Line("", nodeId);
    return Keep(line);
  }

  std::vector<quol_apps::LvsxAppInstanceEntry> LvsxInstances() override { return Lock()->lvsxInstances; }
  std::vector<quol_apps::LvsxAppListEntry> LvsxApps() override { return Lock()->lvsxApps; }
  std::vector<quol_apps::LvsxAppStatusInfo> LvsxReports() override { return Lock()->lvsxReports; }
  std::vector<Text> LvsxAutoOpenAppIds() override { return Lock()->lvsxAutoOpen; }
  std::vector<MeetingContentApp> ContentApps() override { return Lock()->contentApps; }
  void SetLvsxMode(uint32_t mode) override {
    // There is no return value, so a refusal shows only in that neither the mode changes nor an
    // event comes.
    if (IsRefused()) return;
    Lock()->app.lvsxMode = mode;
    Meeting::RaiseApp([=](Event& sink) { sink.OnLvsxHostSetting(mode); });
  }
  bool AnswerLvsxRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions, uint32_t answer) override {
    return Keep(Line("AnswerLvsxRequest", ownerIndex, appId, appFeatureOptions, answer));
  }
  uint32_t RequestLvsxApproval(const Text& appId, uint32_t appFeatureOptions) override {
    // Here 1 means taken and 0 refused, as Keep's answer is converted directly. That is the
    // reverse of the codes that ControlPipe returns.
    return Keep(Line("RequestLvsxApproval", appId, appFeatureOptions));
  }
  bool SetLvsxState(const Text& appId, uint32_t appInstId, uint32_t state) override;

 private:
  static constexpr uint32_t kRemoved = 5;

  // The room's state, held for as long as this lives.
  struct Held {
    // The room pointer leads into the data that this access guards, so it is valid only as long as
    // the Held object is. Through room.state a method reaches what the whole meeting shares, and
    // through room-> what belongs to this room.
    Locked<MeetingState>::Access state;
    MeetingRoom* room;
    MeetingRoom* operator->() const { return room; }
  };
  Held Lock() {
    auto state = State().Lock();
    // The pointer must be taken before state is moved into the result, since the access is not to
    // be used after that. Moving hands over only the access; the room's data stays where it is.
    MeetingRoom* room = &(*state)[mPlace];
    return {std::move(state), room};
  }

  template <class... Parts>
  static Text Line(const Text& name, const Parts&... parts) {
    // Builds one entry of the calls: the name, then each part in order with a space before it.
    // Code 5 for user 12 gives "SendKeypad 5 12". A uint8_t passed here would be printed as a
    // character and not as a number.
    std::ostringstream line;
    line << name;
    (Append(line, parts), ...);
    return line.str();
  }
  template <class Part>
  static void Append(std::ostream& line, const Part& part) {
    line << ' ' << part;
  }
  static void Append(std::ostream& line, const quol_apps::Rect64& place) {
    // A rectangle has no output operator of its own in use here, so it is written as its four
    // edges. This overload is preferred to the template above for a Rect64.
    line << ' ' << place.left << ' ' << place.top << ' ' << place.right << ' ' << place.bottom;
  }

  bool Keep(const Text& call, uint32_t id = 0) {
    // A refused call leaves no trace: the check comes before the line is stored. Passing an id
    // also lets the refusal of that one user or node take effect; the default 0 asks about the
    // meeting as a whole.
    if (IsRefused(id)) return false;
    Lock()->calls.push_back(call);
    return true;
  }
  bool Draw(const Text& call) { return IsRendering() && Keep(call); }

  template <class Value>
  bool Set(Value MeetingMedia::*member, const Value& value) {
    // Stores one field of the media settings, chosen by a member pointer. Value is deduced from
    // both arguments, so the value must have exactly the field's type. No event is raised and
    // nothing is added to the calls; a caller that wants either does it separately.
    if (IsRefused()) return false;
    Lock()->media.*member = value;
    return true;
  }

  template <class Value>
  ConfUser Find(Value ConfUser::*member, const Value& value) {
    auto room = Lock();
    auto found = std::ranges::find(room->users, value, member);
    // Zero or empty is never a match. Without that test, asking for node id 0 would return the
    // first user whose node id is not set. The result is a copy, so changing it has no effect on
    // the room; ChangeUser is there for that.
    return found == room->users.end() || value == Value() ? ConfUser() : *found;
  }
  template <class Value>
  ConfWebinarAttendee FindAttendee(Value ConfWebinarAttendee::*member, const Value& value) {
    // Returns a copy, so code that wants to change an attendee, such as SetAttendeeKind, has to
    // search the list itself and keep the lock while it writes.
    auto room = Lock();
    auto found = std::ranges::find(room->attendees, value, member);
    return found == room->attendees.end() ? ConfWebinarAttendee() : *found;
  }
  bool ChangeUser(uint32_t userId, const std::function<void(ConfUser&)>& change) {
    auto room = Lock();
    auto found = std::ranges::find(room->users, userId, &ConfUser::userId);
    if (found == room->users.end()) return false;
    // The function runs on the stored user itself while the lock is held. Callers raise their
    // events outside of it, so that sinks are not called from within the change.
    change(*found);
    return true;
  }
  static Text UUIDOf(uint32_t userId) {
    // Person 0 is nobody and gives an empty text. Find turns that into an empty user, so
    // ConvertUserId ends with id 0 for an unknown number.
    const int person = PersonOfUser(userId);
    return person ? Meeting::ParticipantUUID(person) : Text();
  }

  uint32_t StartTransfer(MeetingState::Transfer transfer, Text& id) {
    auto room = Lock();
    if (room.state->refuses) return 1;
    // The same id goes to the caller and into the record, for example "transfer 7" if the counter
    // stands at 7. On a refusal the method has already returned, and the caller's id is unchanged.
    id = transfer.id = Line("transfer", room.state->nextRequest++);
    room.state->transfers.push_back(std::move(transfer));
    return 0;
  }

  bool SelectDevice(std::vector<ConfAudioDevice> MeetingMedia::*list, const Text& id) {
    auto room = Lock();
    auto& devices = room->media.*list;
    // An unknown id fails before anything is written, so the present selection survives. An empty
    // id is let through on purpose: it asks for the default device.
    if (room.state->refuses || (!id.IsEmpty() && std::ranges::find(devices, id, &ConfAudioDevice::id) == devices.end()))
      return false;
    // Each flag is set anew, so the previous choice is cleared in the same pass. With devices a, b
    // and c, the id b leaves only b selected and an empty id only a. On an empty list the loop
    // does not run, so front() is not called on it.
    for (ConfAudioDevice& device : devices) device.isSelected = id.IsEmpty() ? &device == &devices.front() : device.id == id;
    return true;
  }
  bool DeviceName(std::vector<ConfAudioDevice> MeetingMedia::*list, const Text& id, Text& name) {
    auto room = Lock();
    auto& devices = room->media.*list;
    auto found = std::ranges::find(devices, id, &ConfAudioDevice::id);
    if (found == devices.end()) return false;
    name = found->name;
    return true;
  }

  void ChangeUserRecord(const std::function<void(quol_apps::VexaUserRecord&)>& change) {
    auto room = Lock();
    // The record is copied, changed and only then put in place of the old one. UserRecord hands
    // out the shared pointer itself, so whoever still holds it keeps a record that does not change
    // under their hands. userRecord must not be null, as it is dereferenced for the copy.
    auto record = std::make_shared<quol_apps::VexaUserRecord>(*room->userRecord);
    change(*record);
    room->userRecord = record;
  }

  bool SetAttendeeKind(uint32_t nodeId, uint32_t kind) {
    // Called before the lock is taken, like the other uses of IsRefused. The node id serves both
    // for the refusal and for the search.
    if (IsRefused(nodeId)) return false;
    auto room = Lock();
    auto found = std::ranges::find(room->attendees, nodeId, &ConfWebinarAttendee::nodeId);
    if (found == room->attendees.end()) return false;
    found->kind = kind;
    return true;
  }

  bool ChangeIndicator(uint32_t& requestNumber, tqv::timer_update_data_t record, bool mustExist,
                       void (Event::*result)(uint32_t, bool, uint32_t));
  bool ChangeCollaboration(const quol_apps::MeetingCollaborationRecord& record) {
    if (IsRefused()) return false;
    // Only the first record changes, the one that ReadCollaboration returns; CollaborationData can
    // also read the second. Exchanging under one lock gives the event an old and a new record that
    // belong together.
    const auto old = std::exchange(Lock()->collaboration[0], record);
    Meeting::RaiseApp([=](Event& sink) { sink.OnCollaborationDataChange(old, record, 0); });
    return true;
  }

  const MeetingPlace mPlace;
  std::map<uint32_t, tqv_media_pipe_it*> mPipes;
  std::mutex mPipesMutex;
};

// The meaning of argument depends on the command: a user id for most, an attendee's node id for
// the two talk commands, and unused by those for everyone or for me. The command is recorded as
// soon as it is not refused, so it is in the list even when its target is not found and the result
// is false.
bool Room::SendCommand(ConfCommand command, uint32_t argument) {
  if (IsRefused(argument)) return false;
  Lock()->commands.push_back({command, argument});
  // Read once up front, so the steps below that hold the lock can compare against it without
  // asking for the state again.
  const uint32_t me = Lock()->myUserId;

  auto waiting = [&](bool in) {
    // Waiting is recorded in the main room, so a command given in another room is carried out
    // there. The cast back is valid because InstOf returns nothing but Room objects.
    Room* main = mPlace == MeetingPlace::Main ? this : static_cast<Room*>(InstOf(MeetingPlace::Main));
    // This copy is taken before the change. It still supplies the participant's UUID for the event
    // and is what goes into the list of those who left.
    ConfUser user = main->ById(argument);
    if (!user) return false;
    main->ChangeUser(argument, [=](ConfUser& changed) {
      changed.inWaitingRoom = in;
      // Only the kPutBack bit is set or cleared; the other bits of the word stay. It has to move
      // together with inWaitingRoom, so both are written in one change.
      changed.stateWord = in ? changed.stateWord | ConfUser::kPutBack : changed.stateWord & ~ConfUser::kPutBack;
    });
    if (!in) main->Lock()->left.push_back(user);
    // The change is told from the side of the waiting list: kPutBack for somebody who enters it
    // and kLeft for somebody who is admitted. The person remains in users in both cases. The
    // lambda copies the list, so it does not depend on this frame.
    const std::vector<ConfUserListChange> changes{
        {argument, in ? ConfUserListChange::kPutBack : ConfUserListChange::kLeft, user.participantUUID}};
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserListChange(IKorConfUIAPI::kWaitingRoomList, changes); });
    return true;
  };
  auto talk = [&](bool can) {
    // Permission to talk belongs to the webinar attendees, so their list is searched by node id,
    // and not the room's users.
    auto room = Lock();
    auto found = std::ranges::find(room->attendees, argument, &ConfWebinarAttendee::nodeId);
    if (found == room->attendees.end()) return false;
    found->canTalk = can;
    return true;
  };
  auto muteAll = [&](uint32_t muted) {
    auto room = Lock();
    for (ConfUser& user : room->users)
      if (user.userId != me) user.audio.muted = muted;
    return true;
  };
  // A raised hand is feedback 1 and a lowered one 0. That is the same field that SetFeedback
  // writes, so lowering the hand also clears any other feedback.
  auto raiseHand = [&](uint32_t value) {
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(IKorConfUIAPI::kFeedbackChanged, me); });
    return ChangeUser(me, [=](ConfUser& user) { user.feedback = value; });
  };

  switch (command) {
    case ConfCommand::AllowToTalk:
      return talk(true);
    case ConfCommand::DisallowToTalk:
      return talk(false);
    case ConfCommand::MakeHost: {
      // This check must come first: with an unknown id the loop below would take the role from
      // everyone and give it to nobody.
      if (!ById(argument)) return false;
      {
        auto room = Lock();
        // One pass both gives and takes the role, so afterwards only the users with this id are
        // host. My own status follows from whether the new host is me, and the block ends the lock
        // before the event is raised.
        for (ConfUser& user : room->users) user.isHost = user.userId == argument;
        room->status.isHost = room->status.hasHostPrivilege = argument == me;
      }
      Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(1, argument); });
      return true;
    }
    case ConfCommand::AllowLocalRecording:
    case ConfCommand::RevokeLocalRecording: {
      // The comparison becomes a number: 1 allows local recording and 0 revokes it.
      const uint32_t state = command == ConfCommand::AllowLocalRecording;
      return ChangeUser(argument, [=](ConfUser& user) { user.localRecordingState = state; });
    }
    case ConfCommand::RaiseMyHand:
      return raiseHand(1);
    case ConfCommand::LowerMyHand:
      return raiseHand(0);
    case ConfCommand::PutIntoWaitingRoom:
      return waiting(true);
    case ConfCommand::AdmitFromWaitingRoom:
    case ConfCommand::AdmitFromBreakoutRoom:
      return waiting(false);
    case ConfCommand::Mute:
      return ChangeUser(argument, [](ConfUser& user) { user.audio.muted = 1; });
    case ConfCommand::Unmute:
      return ChangeUser(argument, [](ConfUser& user) { user.audio.muted = 0; });
    case ConfCommand::MuteAll:
      return muteAll(1);
    case ConfCommand::UnmuteAll:
      return muteAll(0);
    case ConfCommand::StopVideo:
      return ChangeUser(argument, [](ConfUser& user) { user.video.isSending = 0; });
    case ConfCommand::AskToStartVideo:
      // Asking changes nothing: the call succeeds if the user exists, and the video stays as it
      // was.
      return static_cast<bool>(ById(argument));
  }
  // Reached by a command without a case above. It has been recorded but has no other effect.
  return false;
}

bool Room::Request(ConfRequest request) {
  if (IsRefused()) return false;
  // Leaving hands the end of the meeting to Answer and returns, without touching the summary state
  // below.
  if (request == ConfRequest::Leave) {
    Answer(Meeting::End);
    return true;
  }
  // Anything that is neither Leave nor StartSummary counts as stopping the summary.
  const uint32_t state = request == ConfRequest::StartSummary ? ConfLocalStatus::kStarted : ConfLocalStatus::kNotStarted;
  Lock()->status.summaryState = state;
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnConfEvent(IKorConfUIAPI::kSummaryStateChanged, state); });
  return true;
}

bool Room::Rename(uint32_t userId, const Text& name) {
  if (IsRefused(userId) || !ById(userId)) return false;
  // The change goes by person and not by the user id of this room, which names somebody only here.
  // The lambda refers to the caller's name, so it relies on being run before this method returns;
  // the event below copies what it needs.
  Meeting::ChangePerson(PersonOfUser(userId), [&](ConfUser& user) { user.screenName = name; });
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(IKorConfUIAPI::kNameChanged, userId); });
  return true;
}

bool Room::Demote(uint32_t userId) {
  // ChangeUser runs only if the call is not refused, and its false for an unknown user also ends
  // the method, so the event is raised only after a real change. The flag is set on the user; the
  // webinar list stays as it is.
  if (IsRefused(userId) || !ChangeUser(userId, [](ConfUser& user) { user.isAttendee = true; })) return false;
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(IKorConfUIAPI::kRoleChanged, userId); });
  return true;
}

// The list keeps a copy: the file that it is given is the caller's.
bool Room::AddItem(const Text& path, const Text& name, bool) {
  const Text copy = path + ".kept";
  std::error_code error;
  // The refusal is tested first, so a refused call leaves no file behind. For a.png the copy is
  // a.png.kept. copy_file without options does not overwrite, so it fails while such a copy
  // exists, and with the error code it returns false and does not throw. The copying is done
  // before the lock, which keeps file work out of it.
  if (IsRefused() || !std::filesystem::copy_file(path.Str(), copy.Str(), error)) return false;
  quol_apps::HostBackgroundItem item;
  {
    auto room = Lock();
    item.id = Line("background", room.state->nextRequest++);
    item.name = name;
    // The item is known by the path of the copy from here on, and RemoveItem must be given that
    // path and not the original one.
    item.imagePath = item.thumbnailPath = copy;
    item.kind = quol_apps::HostBackgroundItem::kImage;
    // Taken before the item is added, so the first one in an empty list gets 0 and the next one 1.
    item.orderKey = static_cast<int64_t>(room->media.backgrounds.size());
    room->media.backgrounds.push_back(item);
  }
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnVirtualBackgroundAdded(item.id); });
  return true;
}

bool Room::RemoveItem(const Text& path) {
  if (IsRefused()) return false;
  quol_apps::HostBackgroundItem item;
  {
    auto room = Lock();
    auto found = std::ranges::find(room->media.backgrounds, path, &quol_apps::HostBackgroundItem::imagePath);
    if (found == room->media.backgrounds.end()) return false;
    // Copied before the erase, which destroys the entry, because the event after the block still
    // needs the whole item.
    item = *found;
    room->media.backgrounds.erase(found);
  }
  Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnVirtualBackgroundDeleted(item); });
  return true;
}

uint32_t Room::RegisterSink(uint32_t pipeType, tqv_media_pipe_it* sink) {
  if (IsRefused()) return 1;
  // The pipes have a mutex of their own and do not use the meeting's lock. There is one sink for
  // each pipe type: a later one replaces the earlier, and a null one stops delivery, since the
  // sender tests for null. The sink is not owned here.
  std::lock_guard hold(mPipesMutex);
  mPipes[pipeType] = sink;
  return 0;
}

// A frame of my camera is 2 x 2 grey points here.
uint32_t Room::SendCommand(uint32_t command, const void* data, uint32_t length) {
  constexpr uint32_t kAskForFrame = 117;
  static constexpr uint32_t kCameraPipe = 27;
  // The data must be present and exactly four bytes long, though its content is not read. A failed
  // check gives 1.
  if (IsRefused() || !data || length != sizeof(uint32_t)) return 1;
  // Other commands are accepted with 0 and do nothing.
  if (command != kAskForFrame) return 0;
  // Capturing this is possible because the rooms are created once in RoomAt and never destroyed.
  Answer([this] {
    struct Frame {
      const uint8_t* pixels;
      uint16_t width, height;
    };
    static const uint8_t kGrey[6] = {100, 100, 100, 100, 128, 128};
    // Static, as are the pixels, so the pointers in the payload stay valid after the answer has
    // run. The payload itself lives only as long as the call to OnData, which receives it as a
    // bare address and size; the order of the fields is therefore part of what the sink relies on.
    static const Frame frame{kGrey, 2, 2};
    struct {
      uint64_t reserved;
      const Frame* frame;
    } payload{0, &frame};
    tqv_media_pipe_it* sink = nullptr;
    {
      std::lock_guard hold(mPipesMutex);
      // The sink is looked up when the answer runs, not when the frame is asked for. It is copied
      // out under the mutex and called after its release, so it can call RegisterSink from OnData
      // without blocking on itself.
      if (auto found = mPipes.find(kCameraPipe); found != mPipes.end()) sink = found->second;
    }
    if (sink) sink->OnData(kCameraPipe, 0, &payload, sizeof payload);
  });
  return 0;
}

bool Room::ChangeIndicator(uint32_t& requestNumber, tqv::timer_update_data_t record, bool mustExist,
                           void (Event::*result)(uint32_t, bool, uint32_t)) {
  if (IsRefused()) return false;
  tqv::timer_update_data_t previous;
  uint32_t number;
  bool done;
  {
    auto room = Lock();
    // The number is given out even if the change turns out not to be allowed, because the result
    // event needs it. The method's true means only that the request was taken.
    number = requestNumber = room.state->nextRequest++;
    auto found = room->indicators.find(record.id);
    const bool exists = found != room->indicators.end();
    // Decides the outcome. With permission, an update of an unknown id still fails, since
    // mustExist is true and exists is false, while a set of the same id succeeds. Without
    // permission every change fails.
    done = room->app.maySetIndicators && (exists || !mustExist);
    // Saved before the entry is erased or overwritten. For a new indicator it stays an empty
    // record.
    if (exists) previous = found->second;
    record.userId = Meeting::NodeId(1);
    // Erasing needs a valid iterator. RemoveIndicator asks for an existing entry, so done is true
    // only if one was found.
    if (done && record.action == kRemoved)
      room->indicators.erase(found);
    else if (done)
      room->indicators[record.id] = record;
  }
  const uint32_t type = InstType();
  // The sinks get the answer to the request first and then, if it succeeded, the change itself.
  // The flag in the result is true on failure: a refused update with number 9 is reported as 9,
  // true, 0.
  Meeting::RaiseApp([=](Event& sink) {
    (sink.*result)(number, !done, 0);
    if (done) sink.OnTimerUpdateIndication(previous, record, type);
  });
  return true;
}

// An app of mine connects and starts, pauses, goes on or stops; the meeting then reports how it is.
bool Room::SetLvsxState(const Text& appId, uint32_t appInstId, uint32_t state) {
  if (IsRefused()) return false;
  enum Wanted : uint32_t { kStartAgain = 2, kPause = 3, kStop = 4 };
  enum Reported : uint32_t { kRuns = 1, kPaused = 2, kEnded = 3, kConnects = 5 };
  quol_apps::LvsxAppStatusInfo report;
  // Values 0 to 2 start the app or let it go on and so report a connection first; 3 pauses and 4
  // stops without one.
  const bool connects = state <= kStartAgain;
  {
    auto room = Lock();
    auto found = std::ranges::find(room->lvsxReports, appId, &quol_apps::LvsxAppStatusInfo::appId);
    if (found == room->lvsxReports.end()) {
      report.appId = appId;
      // An instance id of 0 means that the caller has none, and a new number is drawn. If the app
      // already has a report, this block is skipped and the argument is not used: the instance
      // keeps its first id.
      report.appInstId = appInstId ? appInstId : room.state->nextRequest++;
      report.ownerIndex = Meeting::NodeId(1);
      report.sessionId = "stream-" + std::to_string(report.appInstId);
      // Inserting may move the whole list and make the old iterator invalid, so the one that
      // insert returns is needed for the line below.
      found = room->lvsxReports.insert(found, report);
    }
    // The wanted and the reported numbers differ: 3, pause, is stored as 2, and 4, stop, as 3.
    // Everything else is stored as 1, running.
    found->state = state == kPause ? kPaused : state == kStop ? kEnded : kRuns;
    report = *found;
  }
  Meeting::RaiseApp([=](Event& sink) {
    // The connecting state exists only in this copy and is never stored. A start with state 1 thus
    // sends two events, first with 5 and then with 1, while a pause sends just the one with 2.
    auto connecting = report;
    connecting.state = kConnects;
    if (connects) sink.OnLvsxAppStatusChange(connecting);
    sink.OnLvsxAppStatusChange(report);
  });
  return true;
}

Room& RoomAt(MeetingPlace place) {
  // Created at the first call and never deleted, so the pointers given out stay valid until the
  // process ends. The order must match the numeric values of MeetingPlace, because the place is
  // used directly as the index. A Room holds a mutex and cannot be copied or moved; each is built
  // in its place in the array.
  static Room* const rooms =
      new Room[5]{Room(MeetingPlace::Main), Room(MeetingPlace::GreenRoom), Room(MeetingPlace::ClassicRoom),
                  Room(MeetingPlace::NewRoom), Room(MeetingPlace::EveryRoom)};
  return rooms[static_cast<int>(place)];
}

// The main meeting's own records name people by their node ids.
uint32_t Room::ConvertUserId(uint32_t userId) {
  // The number is first tried as a node id of the main room and, if nobody has it, as a user id.
  // The UUID links the rooms: if node id 40 belongs to somebody in the main room who is user 7 in
  // this one, 40 becomes 7. Somebody who is not in this room gives 0.
  const ConfUser inMain = RoomAt(MeetingPlace::Main).ByNodeId(userId);
  return ByUUID(inMain ? inMain.participantUUID : UUIDOf(userId)).userId;
}

}  // namespace

// These three do not ask IsMissing, so they return an object for every place. The pointers to one
// room may differ in address, since each points to another base of it, and should not be compared
// through void pointers.
IConfInst* InstOf(MeetingPlace place) { return &RoomAt(place); }
IConfUserList* UsersOf(MeetingPlace place) { return &RoomAt(place); }
IMeeting* MeetingOf(MeetingPlace place) { return &RoomAt(place); }

}  // namespace platform::meeting
