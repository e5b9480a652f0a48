// My camera, microphone and speaker, and the sound and pictures of the others.
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// How pages call the sound profiles. The live performance is a switch beside them, and wins while it is on.
constexpr const char* kLivePerformance = "livePerformanceAudio";
// Pairs a profile's number with its name for pages, so that one table serves both directions.
struct ProfileName {
  uint32_t profile;
  const char* name;
};
// SetAudioProfile looks up the number by name and GetAudioProfile the name by number. A profile
// added here is known to both at once.
constexpr ProfileName kProfiles[] = {{IConfAudio::kOptimized, "quolOptimizedAudio"},
                                     {IConfAudio::kOriginalSound, "originalSound"},
                                     {IConfAudio::kIsolation, "audioIsolation"}};

constexpr uint32_t kHighestNoiseLevel = 3;
// Levels 0 to 3 pass unchanged, and anything higher becomes 0: 3 stays 3, 4 gives 0.
constexpr uint32_t KnownNoiseLevel(uint32_t level) { return level <= kHighestNoiseLevel ? level : 0; }

// Adds to the end and never clears, so a caller who passes the same list twice gets the devices
// twice.
void Append(const std::vector<ConfAudioDevice>& from, std::vector<AudioDeviceRecord>& to) {
  for (const ConfAudioDevice& device : from)
    to.push_back({device.id, device.name, device.text3, device.isSelected, device.value});
}

}  // namespace

// --- My video, and the video of others

bool VexaConfAppDelegate::IsMyVideoOn() { return SelectedItem().myVideoOn; }
bool VexaConfAppDelegate::IsInImmersiveMode() { return GetCurrentConfInst().Call(&IConfInst::ReadInst).sceneCount > 0; }
bool VexaConfAppDelegate::CanToggleMyVideo() { return SelectedItem().canToggleMyVideo; }
bool VexaConfAppDelegate::IsMyVideoSending() { return GetSelectedVideoObject().Call(&IConfVideo::IsSending); }

bool VexaConfAppDelegate::IsParticipantsStartVideoDisallowed() {
  HostPtr render = Next(GetActiveMeeting(), &IMeeting::Render);
  // Any setting other than kMayStartVideo counts as disallowed. Without a render object the answer
  // is false, that is, not disallowed.
  return render && render.Call(&IMeetingRender::ReadRender).startVideoSetting != MeetingRenderInfo::kMayStartVideo;
}

// Everybody is tried; one refusal makes the whole answer false.
bool VexaConfAppDelegate::ToggleParticipantsVideo(const std::vector<uint32_t>& userIds, bool start) {
  HostPtr meeting = GetCurrentConfInst();
  // An empty list is refused here, whereas ToggleParticipantsAudio takes it to mean everybody.
  if (!meeting || userIds.empty()) return false;
  const ConfCommand command = start ? ConfCommand::AskToStartVideo : ConfCommand::StopVideo;
  bool done = true;
  for (uint32_t userId : userIds) {
    // Each user is looked for in the new breakout room first. Whoever is found there gets the
    // command through the room's conference and under the id from the room's record; the others
    // get it through the current conference with the id as given.
    const ConfUser inRoom = FindUserInNewBO(userId);
    HostPtr inst = inRoom ? GetNewBOConfInst() : meeting;
    // The call stands to the left of && on purpose. With done first, one refusal would
    // short-circuit the expression and the remaining users would get no command.
    done = inst.Call(&IConfInst::SendCommand, command, inRoom ? inRoom.userId : userId) && done;
  }
  return done;
}

bool VexaConfAppDelegate::ToggleParticipantsAudio(const std::set<uint32_t>& userIds, bool mute) {
  HostPtr meeting = GetCurrentConfInst();
  if (!meeting) return false;
  HostPtr room = IsInNewBreakoutRoom() ? GetNewBOConfInst() : nullptr;
  HostPtr inst = room ? room : meeting;
  // No ids means everybody in the chosen conference, done with one command for all and user id 0.
  if (userIds.empty()) return inst.Call(&IConfInst::SendCommand, mute ? ConfCommand::MuteAll : ConfCommand::UnmuteAll, 0);

  const ConfCommand command = mute ? ConfCommand::Mute : ConfCommand::Unmute;
  bool done = true;
  for (uint32_t userId : userIds) {
    const ConfUser user = room ? FindUserInNewBO(userId) : GetCurrentUserById(userId);
    // Outside a room, an unknown or excluded user ends the loop at once, and users before that one
    // have already had their command. Inside a room an unknown user only makes the answer false,
    // and the others are still tried.
    if (!room && (!user || meeting.Call(&IConfInst::IsMediaExcluded, userId))) return false;
    // The id is taken from the record found, since the room's own id for a user can differ from
    // the one passed in.
    done = user && inst.Call(&IConfInst::SendCommand, command, user.userId) && done;
  }
  return done;
}

bool VexaConfAppDelegate::IsScreenShareAllowed(bool withComputerSound) {
  if (!GetCurrentMeetingItem()) return false;
  const MeetingItemInfo item = CurrentItem();
  if (item.sharingRefused) return false;
  // A webinar has a second switch in the conference itself, and either of the two can refuse
  // sharing.
  if (item.isWebinar && GetCurrentConfInst().Call(&IConfInst::ReadInst).sharingRefused) return false;
  // The computer's sound matters only when it is asked for; sharing without it is already allowed
  // at this point.
  return !withComputerSound || item.computerSound;
}

// --- Video settings

bool VexaConfAppDelegate::IsHDVideoEnabled(uint64_t reserved) {
  return Next(GetSelectedVideoObject(), &IConfVideo::Settings).Call(&IVideoSettings::IsHD, reserved);
}

bool VexaConfAppDelegate::SetHDVideo(bool on) {
  return Next(GetSelectedVideoObject(), &IConfVideo::Settings).Call(&IVideoSettings::SetHD, on);
}

bool VexaConfAppDelegate::SetOriginalRatio(bool on) {
  return Next(GetSelectedVideoObject(), &IConfVideo::Settings).Call(&IVideoSettings::SetOriginalRatio, on);
}

bool VexaConfAppDelegate::IsOriginalRatioEnabled() {
  return Next(GetSelectedVideoObject(), &IConfVideo::Settings).Call(&IVideoSettings::IsOriginalRatio);
}

bool VexaConfAppDelegate::IsMirrorMyVideoEnabled() {
  return Next(GetSelectedVideoObject(), &IConfVideo::Settings).Call(&IVideoSettings::IsMirrored, 0);
}

bool VexaConfAppDelegate::SetMirrorMyVideo(bool on) {
  HostPtr video = GetSelectedVideoObject();
  // Tested before the comparison below, or a missing video object could pass for one that is
  // already not mirrored.
  if (!video) return false;
  // Nothing is sent when the setting already has the wanted value, and that counts as success.
  if (IsMirrorMyVideoEnabled() == on) return true;
  return video.Call(&IConfVideo::SetMirror, on ? IConfVideo::kMirrored : IConfVideo::kNotMirrored);
}

bool VexaConfAppDelegate::IsHideNonVideoParticipants() {
  return Next(GetActiveMeeting(), &IMeeting::Render).Call(&IMeetingRender::ReadRender).hidesNonVideo;
}

bool VexaConfAppDelegate::SetHideNonVideoParticipants(uint32_t value) {
  return Next(GetActiveMeeting(), &IMeeting::Render).Call(&IMeetingRender::SetHideNonVideo, value);
}

// The result is 0 whatever happens, so it can't be used to find out whether the options took
// effect.
uint32_t VexaConfAppDelegate::ApplyVideoViewOptions() {
  Next(GetActiveMeeting(), &IMeeting::Render).Call(&IMeetingRender::ApplyViewOptions);
  return 0;
}

bool VexaConfAppDelegate::SetVideoViewOption(uint32_t value) {
  return Next(GetActiveMeeting(), &IMeeting::Render).Call(&IMeetingRender::SetViewOption, value);
}

// --- Cameras

// True when the list can be relied on; it is filled in any case.
bool VexaConfAppDelegate::GetCameraDeviceList(std::vector<CameraDeviceRecord>& cameras) {
  HostPtr meeting = GetActiveMeeting();
  HostPtr business = GetGlobalBusinessHelper();
  // Without a meeting or the business helper the list is left as it came. Past this point the
  // cameras are added to it before their state is asked.
  if (!meeting || !business) return false;
  for (const ConfCamera& camera : Next(meeting, &IMeeting::Render).Call(&IMeetingRender::Cameras))
    cameras.push_back({camera.id, camera.name});
  HostPtr status = Next(business, &IBusinessHelper::Cameras);
  // Only state 0 makes the answer true, so false can come together with a list full of cameras.
  return status && status.Call(&ICameraStatus::CameraState) == 0;
}

bool VexaConfAppDelegate::GetSelectedCameraId(Text& deviceId) {
  return GetSelectedVideoObject().Call(&IConfVideo::SelectedCamera, deviceId);
}

void VexaConfAppDelegate::SelectCamera(const Text& deviceId, const Text& name, uint32_t save) {
  GetSelectedVideoObject().Call(&IConfVideo::SelectCamera, deviceId, name, save);
}

// --- Sound settings

void VexaConfAppDelegate::SetAudioProfile(const Text& profile) {
  HostPtr audio = GetSelectedAudioObject();
  // GetAudioProfile returns the live name exactly while the switch is on, so this comparison reads
  // the switch.
  const bool isLive = GetAudioProfile() == kLivePerformance;
  if (profile == kLivePerformance) {
    if (!isLive) audio.Call(&IConfAudio::SetLivePerformance, true);
    return;
  }
  // A name that is not in the table matches nothing, so neither the profile nor the live switch
  // changes.
  for (const ProfileName& known : kProfiles) {
    if (profile != known.name) continue;
    // The live switch has to go off as well, because it hides the profile. Asking for
    // originalSound during a live performance first clears the switch and then sets the profile;
    // without the first step GetAudioProfile would go on answering livePerformanceAudio.
    if (isLive) audio.Call(&IConfAudio::SetLivePerformance, false);
    audio.Call(&IConfAudio::SetProfile, known.profile);
  }
}

Text VexaConfAppDelegate::GetAudioProfile() {
  HostPtr audio = GetSelectedAudioObject();
  // Asked before the profile, since the profile's number stays readable underneath while the live
  // switch is on.
  if (audio.Call(&IConfAudio::IsLivePerformance, 0)) return kLivePerformance;
  const uint32_t profile = audio.Call(&IConfAudio::GetProfile, 0);
  for (const ProfileName& known : kProfiles)
    if (profile == known.profile) return known.name;
  // A profile number outside the table gives an empty text.
  return {};
}

bool VexaConfAppDelegate::IsOriginalSoundProfile(uint64_t reserved) { return IsOriginalSoundEnabled(reserved); }

// Looks at the profile only, not at the live switch, and asks the current conference instead of
// the selected audio object. It can therefore be true while GetAudioProfile names the live
// performance.
bool VexaConfAppDelegate::IsOriginalSoundEnabled(uint64_t reserved) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  return audio.Call(&IConfAudio::GetProfile, reserved) == IConfAudio::kOriginalSound;
}

bool VexaConfAppDelegate::SetOriginalSound(bool on) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  // Switching off goes to the optimized profile, not back to the one before. From audioIsolation,
  // on and then off ends at quolOptimizedAudio.
  return audio.Call(&IConfAudio::SetProfile, on ? IConfAudio::kOriginalSound : IConfAudio::kOptimized);
}

void VexaConfAppDelegate::ReservedAudioSlot() {}

bool VexaConfAppDelegate::IsEchoCancellationEnabled() {
  return GetSelectedAudioObject().Call(&IConfAudio::HasEchoCancellation, 0);
}
bool VexaConfAppDelegate::SetEchoCancellation(bool on) {
  return GetSelectedAudioObject().Call(&IConfAudio::SetEchoCancellation, on);
}
bool VexaConfAppDelegate::SetStereo(bool on) { return GetSelectedAudioObject().Call(&IConfAudio::SetStereo, on); }
bool VexaConfAppDelegate::IsStereoEnabled() { return GetSelectedAudioObject().Call(&IConfAudio::IsStereo); }
bool VexaConfAppDelegate::SetHighFidelityMusic(bool on) {
  return GetSelectedAudioObject().Call(&IConfAudio::SetHighFidelity, on);
}
bool VexaConfAppDelegate::IsHighFidelityMusicEnabled() {
  return GetSelectedAudioObject().Call(&IConfAudio::IsHighFidelity, 0);
}

bool VexaConfAppDelegate::SetBackgroundNoiseSuppression(int32_t level) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  // A negative level turns into a very large number in the cast, so -1 becomes 4294967295 and is
  // then brought to 0 like any other unknown level.
  return audio.Call(&IConfAudio::SetNoiseSuppression, KnownNoiseLevel(static_cast<uint32_t>(level)));
}

uint32_t VexaConfAppDelegate::GetBackgroundNoiseSuppression(uint64_t reserved) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  // The same limit applies on reading, so a page never sees a level above 3.
  return KnownNoiseLevel(audio.Call(&IConfAudio::GetNoiseSuppression, reserved));
}

// --- Microphones and speakers

bool VexaConfAppDelegate::GetMicrophoneDevices(std::vector<AudioDeviceRecord>& devices) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  Append(Next(audio, &IConfAudio::Devices).Call(&IAudioDevices::Microphones), devices);
  // Tells whether there was an audio object, not whether a microphone was found. The devices are
  // added to what the list already holds, so ReleaseDeviceList should come before it is used
  // again.
  return static_cast<bool>(audio);
}

bool VexaConfAppDelegate::GetSpeakerDevices(std::vector<AudioDeviceRecord>& devices) {
  HostPtr audio = Next(GetCurrentConfInst(), &IConfInst::Audio);
  Append(Next(audio, &IConfAudio::Devices).Call(&IAudioDevices::Speakers), devices);
  return static_cast<bool>(audio);
}

void VexaConfAppDelegate::ReleaseDeviceList(std::vector<AudioDeviceRecord>& devices) { devices.clear(); }

// The one way from the current conference to its devices, used by the selecting, volume and name
// methods below. It is followed anew on each call, so they always work on the conference of that
// moment.
HostPtr<IAudioDevices> VexaConfAppDelegate::GetAudioDevices() {
  return Next(Next(GetCurrentConfInst(), &IConfInst::Audio), &IConfAudio::Devices);
}

bool VexaConfAppDelegate::SelectSpeakerDevice(const Text& deviceId, const Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::SelectSpeaker, deviceId, name);
}
bool VexaConfAppDelegate::SelectSpeakerDeviceEx(const Text& deviceId, const Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::SelectSpeakerToo, deviceId, name);
}
bool VexaConfAppDelegate::SelectMicrophoneDevice(const Text& deviceId, const Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::SelectMicrophone, deviceId, name);
}
bool VexaConfAppDelegate::SelectMicrophoneDeviceEx(const Text& deviceId, const Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::SelectMicrophoneToo, deviceId, name);
}

// The kind is passed on without a range test here, unlike in GetSelectedAudioDevice.
bool VexaConfAppDelegate::SetAudioDeviceVolume(float volume, uint32_t kind) {
  return GetAudioDevices().Call(&IAudioDevices::SetVolume, volume, kind);
}
bool VexaConfAppDelegate::GetAudioDeviceVolume(float& volume, uint32_t kind) {
  return GetAudioDevices().Call(&IAudioDevices::GetVolume, volume, kind);
}

bool VexaConfAppDelegate::GetSelectedAudioDevice(uint32_t kind, Text& deviceId, Text& name) {
  constexpr uint32_t kKinds = 5;
  // Kinds 0 to 4 are passed on; 5 and above give false before the devices are asked, and both
  // texts stay as they were.
  return kind < kKinds && GetAudioDevices().Call(&IAudioDevices::SelectedDevice, kind, deviceId, name);
}

bool VexaConfAppDelegate::GetMicrophoneNameById(const Text& deviceId, Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::MicrophoneName, deviceId, name);
}
bool VexaConfAppDelegate::GetSpeakerNameById(const Text& deviceId, Text& name) {
  return GetAudioDevices().Call(&IAudioDevices::SpeakerName, deviceId, name);
}

bool VexaConfAppDelegate::IsMyAudioConnectTypeTwo(uint32_t& isTypeTwo) {
  const ConfUser me = GetMyUserInSelectedConfInst();
  if (!me) return false;
  isTypeTwo = !me.audio.IsConnected();
  return true;
}

}  // namespace quol_apps
