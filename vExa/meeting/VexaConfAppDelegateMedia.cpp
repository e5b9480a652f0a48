#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::IsMyVideoOn() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsInImmersiveMode() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsParticipantsStartVideoDisallowed() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ToggleParticipantsVideo(const std::vector<uint32_t>& userIds, bool start) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetCameraDeviceList(std::vector<CameraDeviceRecord>& cameras) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetMirrorMyVideo(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::CanToggleMyVideo() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMyVideoSending() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ToggleParticipantsAudio(const std::set<uint32_t>& userIds, bool mute) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsHDVideoEnabled(uint64_t reserved) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetHDVideo(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetOriginalRatio(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsOriginalRatioEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMirrorMyVideoEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSelectedCameraId(Text& deviceId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsHideNonVideoParticipants() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetHideNonVideoParticipants(uint32_t value) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::ApplyVideoViewOptions() {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::SetVideoViewOption(uint32_t value) {
  return UNBUILT(false);
}

void VexaConfAppDelegate::SetAudioProfile(const Text& profile) {
  UNBUILT((void)0);
}

Text VexaConfAppDelegate::GetAudioProfile() {
  return UNBUILT(Text());
}

bool VexaConfAppDelegate::IsOriginalSoundProfile(uint64_t reserved) {
  return UNBUILT(false);
}

void VexaConfAppDelegate::ReservedAudioSlot() {
  UNBUILT((void)0);
}

bool VexaConfAppDelegate::SetOriginalSound(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsOriginalSoundEnabled(uint64_t reserved) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsEchoCancellationEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetEchoCancellation(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetStereo(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsStereoEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetHighFidelityMusic(bool on) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsHighFidelityMusicEnabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SetBackgroundNoiseSuppression(int32_t level) {
  return UNBUILT(false);
}

uint32_t VexaConfAppDelegate::GetBackgroundNoiseSuppression(uint64_t reserved) {
  return UNBUILT(0);
}

bool VexaConfAppDelegate::SelectSpeakerDevice(const Text& deviceId, const Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SelectSpeakerDeviceEx(const Text& deviceId, const Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SelectMicrophoneDevice(const Text& deviceId, const Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::SelectMicrophoneDeviceEx(const Text& deviceId, const Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMicrophoneDevices(std::vector<AudioDeviceRecord>& devices) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSpeakerDevices(std::vector<AudioDeviceRecord>& devices) {
  return UNBUILT(false);
}

void VexaConfAppDelegate::ReleaseDeviceList(std::vector<AudioDeviceRecord>& devices) {
  UNBUILT((void)0);
}

bool VexaConfAppDelegate::SetAudioDeviceVolume(float volume, uint32_t kind) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetAudioDeviceVolume(float& volume, uint32_t kind) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSelectedAudioDevice(uint32_t kind, Text& deviceId, Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetMicrophoneNameById(const Text& deviceId, Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSpeakerNameById(const Text& deviceId, Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsMyAudioConnectTypeTwo(uint32_t& isTypeTwo) {
  return UNBUILT(false);
}

void VexaConfAppDelegate::SelectCamera(const Text& deviceId, const Text& name, uint32_t save) {
  UNBUILT((void)0);
}

bool VexaConfAppDelegate::IsScreenShareAllowed(bool withComputerSound) {
  return UNBUILT(false);
}

}  // namespace quol_apps
