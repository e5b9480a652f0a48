// My audio, video and cameras.
#include <algorithm>

#include "platform/Guid.h"
#include "platform/Policy.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/MediaPolicies.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Serves twice: as a device id that pages may pass in place of a real one, and as the key of the
// flag that ComposeDevices puts on each device.
constexpr const char* kSameAsSystem = "sameAsSystem";
constexpr const char* kOriginalSound = "originalSound";
constexpr const char* kAudioIsolation = "audioIsolation";
constexpr uint32_t kOutput = 1;  // the volume of what I hear
constexpr uint32_t kSaveChoice = 1;
// The meeting's volume runs up to this number, so 40 per cent is 102. GetAudioSettings divides by
// it and ApplyAudioSettings multiplies, and both must use the same scale.
constexpr double kFullVolume = 255.0;  // pages count in per cent

// The numbers that the prompt knows the requested changes by. Turning a switch off is the number after turning it on.
enum VideoChange : uint32_t {
  // AddChange works out the number for off as on + 1, so each switch takes up two numbers: high
  // definition has 1 and 2, the original ratio 10 and 11. The camera is a choice and not a switch,
  // and takes one. A new entry must leave those gaps free.
  kHDVideoOn = 1,
  kHideNonVideoOn = 3,
  kParticipantNamesOn = 5,
  kMirrorOn = 7,
  kOtherCamera = 9,
  kOriginalRatioOn = 10,
};
enum AudioChange : uint32_t {
  kOtherSpeaker = 1,
  kOtherVolume = 2,
  kOtherMicrophone = 3,
  // This and the next number, like 18 and 19, stand for a change of profile. kOriginalSoundOn is
  // the separate switch, with 7 for off.
  kToOptimizedAudio = 4,
  kToOriginalSound = 5,
  kOriginalSoundOn = 6,
  // SetAudioSettings adds the level's index to this number, which gives 8 for "auto" up to 11 for
  // "high". A fifth level would run into the number of high fidelity music.
  kToFirstNoiseSuppression = 8,  // the other levels follow
  kHighFidelityMusicOn = 12,
  kEchoCancellationOn = 14,
  kStereoOn = 16,
  kToLivePerformance = 18,
  kToAudioIsolation = 19,
};

struct AudioProfile {
  const char* word;  // of pages and of the meeting
  AudioChange change;
  const char* nameInLog;
};
// Words, numbers for the prompt and names for the log are kept together here, so a new profile
// needs one more row. AudioProfileWords and ProfileOf both read this table.
constexpr AudioProfile kAudioProfiles[] = {{"quolOptimizedAudio", kToOptimizedAudio, "quol optimized audio"},
                                           {kOriginalSound, kToOriginalSound, "original sound"},
                                           {"livePerformanceAudio", kToLivePerformance, "live performance audio"},
                                           {kAudioIsolation, kToAudioIsolation, "audio isolation"}};
// The position is the level that the meeting works with: 0 is "auto" and 3 is "high". Changing the
// order would change what a page's word sets, as well as the number shown in the prompt.
const std::vector<Text> kNoiseSuppressions = {"auto", "low", "medium", "high"};

// Holds what differs between speakers and microphones, so that listing, composing and checking ids
// can share one code path. The name also becomes the start of the JSON keys.
struct DeviceKind {
  const char* name;
  uint32_t selection;  // as GetSelectedAudioDevice takes it
  MediaPolicy usesSystemDevice;
  bool (IConfAppDelegate::*list)(std::vector<AudioDeviceRecord>&);
};
constexpr DeviceKind kSpeakers = {"speaker", 0, kSystemSpeakerPolicy, &IConfAppDelegate::GetSpeakerDevices};
constexpr DeviceKind kMicrophones = {"microphone", 1, kSystemMicrophonePolicy, &IConfAppDelegate::GetMicrophoneDevices};

std::vector<AudioDeviceRecord> ListDevices(const DeviceKind& kind) {
  std::vector<AudioDeviceRecord> handedOut;
  if (!Meeting()) return {};
  (Meeting()->*kind.list)(handedOut);
  // The devices are copied before the list goes back to the meeting, and ReleaseDeviceList gets
  // the same vector that the meeting filled. Callers work on the copy and have nothing to release.
  std::vector<AudioDeviceRecord> devices = handedOut;
  Meeting()->ReleaseDeviceList(handedOut);
  return devices;
}

// Unlocked, as every call to the host: the policy store may be telling us of a change.
bool UsesSystemDevice(const DeviceKind& kind) {
  ModuleLock::Release away;
  return Kor::QueryBooleanPolicyValueFromMemory(kind.usesSystemDevice);
}

Json::Value ComposeDevices(const DeviceKind& kind) {
  Text systemId, systemName;
  if (Meeting()) Meeting()->GetSelectedAudioDevice(kind.selection, systemId, systemName);
  // The system's device is recognised by its name, not its id. Both names are trimmed and compared
  // without regard to case, so "Headset " and "headset" are the same device. Two devices of the
  // same name would both be marked.
  systemName.Trim();
  // Asked once, before the loop, because the module lock is given up during the question. A caller
  // must not count on a meeting pointer it fetched before calling ComposeDevices.
  const bool usesSystem = UsesSystemDevice(kind);
  const std::string prefix = kind.name;
  Json::Value array(Json::arrayValue);
  for (const AudioDeviceRecord& device : ListDevices(kind)) {
    Text name = device.deviceName;
    name.Trim();
    const bool isSystem = name.CompareNoCase(systemName) == 0;
    Json::Value& entry = array.append(Json::objectValue);
    entry[prefix + "DeviceId"] = ToJson(device.deviceId);
    entry[prefix + "DeviceName"] = ToJson(device.deviceName);
    // When the policy says to follow the system, the system's device counts as selected even if
    // its own record does not say so.
    entry["isSelected"] = device.isSelected || (usesSystem && isSystem);
    entry[kSameAsSystem] = isSystem;
  }
  return array;
}

Json::Value NoiseSuppressionToJson(uint32_t level) {
  // The level is unsigned, so the upper bound is the one check needed: 2 gives "medium", while 4
  // or more gives an empty string instead of reading past the list.
  return level < kNoiseSuppressions.size() ? ToJson(kNoiseSuppressions[level]) : Json::Value("");
}

// What a page may ask for, in our spelling.
bool ReadChoice(const Json::Value& json, const char* key, const std::vector<Text>& allowed, size_t& choice) {
  Text text;
  if (!Read(json, key, text)) return false;
  text.Trim();
  // `choice` is written even when the word is not allowed, in which case it is not a valid index.
  // Callers must look at the result first.
  choice = VexaUtil::IndexOfWord(text, allowed);
  return choice < allowed.size();
}

// A missing or unknown word leaves `out` as it was, so it is ignored and does not make the call
// fail. The stored text comes from `allowed`, not from the page.
void ReadChoice(const Json::Value& json, const char* key, const std::vector<Text>& allowed, std::optional<Text>& out) {
  if (size_t choice; ReadChoice(json, key, allowed, choice)) out = allowed[choice];
}

// Keeps "not mentioned" apart from false: an absent key leaves the optional empty, and the setting
// is then neither shown in the prompt nor touched.
void ReadOptional(const Json::Value& json, const char* key, std::optional<bool>& out) {
  if (bool value; Read(json, key, value)) out = value;
}

std::vector<Text> DeviceIds(const DeviceKind& kind) {
  std::vector<Text> ids;
  for (const AudioDeviceRecord& device : ListDevices(kind)) ids.push_back(device.deviceId);
  // The reserved word passes the same check as real ids, so a page can name it even when no device
  // is listed.
  ids.push_back(kSameAsSystem);
  return ids;
}

std::vector<Text> AudioProfileWords() {
  std::vector<Text> words;
  for (const AudioProfile& profile : kAudioProfiles) words.push_back(profile.word);
  return words;
}

// `word` is one of AudioProfileWords.
const AudioProfile& ProfileOf(const Text& word) {
  // The result is not compared with the end of the table, so the word must have gone through
  // ReadChoice before it gets here.
  return *std::ranges::find_if(kAudioProfiles, [&](const AudioProfile& profile) { return word == profile.word; });
}

void AddChange(std::vector<uint32_t>& changes, const std::optional<bool>& value, uint32_t on) {
  // With kMirrorOn, true adds 7 and false adds 8; an empty optional adds nothing.
  if (value) changes.push_back(*value ? on : on + 1);
}

// A switch that exists with the original sound only.
struct SoundSwitch {
  const char* nameInLog;
  bool (IConfAppDelegate::*write)(bool);
  bool (IConfAppDelegate::*read)();
};
// Writer and reader must belong to the same setting, since ApplySwitch compares what it wrote with
// what it reads back.
constexpr SoundSwitch kHighFidelityMusic = {"high fidelity music", &IConfAppDelegate::SetHighFidelityMusic,
                                            &IConfAppDelegate::IsHighFidelityMusicEnabled};
constexpr SoundSwitch kEchoCancellation = {"echo cancellation", &IConfAppDelegate::SetEchoCancellation,
                                           &IConfAppDelegate::IsEchoCancellationEnabled};
constexpr SoundSwitch kStereo = {"stereo", &IConfAppDelegate::SetStereo, &IConfAppDelegate::IsStereoEnabled};

// Sets, and looks whether the meeting has taken it. In the log two blanks tell that failure from a wrong profile.
bool ApplySwitch(const SoundSwitch& option, bool value) {
  // Nothing is written under another profile. The caller must have made sure that there is a
  // meeting, and must have applied a requested profile before, as this looks at the profile in
  // force now.
  if (Meeting()->GetAudioProfile() != kOriginalSound) {
    Log(kLogFailure, "ApplyAudioSettings") << "Failed to set " << option.nameInLog << " to " << value;
    return false;
  }
  (Meeting()->*option.write)(value);
  if ((Meeting()->*option.read)() == value) return true;
  Log(kLogFailure, "ApplyAudioSettings") << "Failed to set " << option.nameInLog << "  to " << value;
  return false;
}

// The page is the main client's: the user is asked there.
bool SendAVSettingsConsentToPt(const ApiCall& call, const JsCallConsentRequest& request) {
  Json::Value json;
  json["reqId"] = ToJson(call.requestId);
  json["funcName"] = ToJson(call.funcName);
  json["appId"] = ToJson(call.appId);
  // An app without a display name appears in the prompt under its id.
  json["appName"] = ToJson(call.appDisplayName.IsEmpty() ? call.appId : call.appDisplayName);
  json["action"] = static_cast<int32_t>(request.consentItem);
  json["resultFollows"] = true;
  const bool isAudio = request.consentItem == ConsentItem::AudioSettings;
  Json::Value& changes = json[isAudio ? "audioSettingsConsentTypes" : "videoSettingsConsentTypes"];
  // The numbers decide what is being asked. The device fields below go out with each audio
  // request, also those that the page did not set, so the values there mean something only
  // together with their number in this list.
  for (const uint32_t change : isAudio ? request.audioSettings : request.videoSettings) changes.append(change);
  if (isAudio) {
    json["outputVolume"] = request.audioDevices.outputVolume;
    json["speakerDeviceId"] = ToJson(request.audioDevices.speakerId);
    json["speakerDeviceName"] = ToJson(request.audioDevices.speakerName);
    json["microphoneDeviceId"] = ToJson(request.audioDevices.microphoneId);
    json["microphoneDeviceName"] = ToJson(request.audioDevices.microphoneName);
  } else {
    json["camName"] = ToJson(request.cameraName);
  }
  return SendToPt(ProcessMessage::JsCallResultToPt, json);
}

}  // namespace

// --- Cameras

void VexaServiceHelperConf::UpdateCameraMap(const std::vector<CameraDeviceRecord>& cameras) {
  // Identity is the device id alone. A camera that is still there keeps its entry, and with it the
  // id that pages may already hold.
  const auto isSame = [](const CameraDeviceRecord& a, const CameraDeviceRecord& b) { return a.deviceId == b.deviceId; };
  std::erase_if(mCameraDeviceMap, [&](const auto& known) {
    return std::none_of(cameras.begin(), cameras.end(), [&](const auto& camera) { return isSame(camera, known.second); });
  });
  // New cameras get a fresh random id, so pages work with that and do not see the real device id
  // here. One that was unplugged and comes back gets another id, as its entry was erased above. A
  // device listed twice is entered once, because the second finds the first already in the map.
  for (const CameraDeviceRecord& camera : cameras)
    if (std::none_of(mCameraDeviceMap.begin(), mCameraDeviceMap.end(),
                     [&](const auto& known) { return isSame(camera, known.second); }))
      mCameraDeviceMap[Kor::KorGUID().ToText()] = camera;
}

// This knows the map only, which may be older than the hardware. Whoever wants to use the camera
// goes on to FindLiveCamera with the result.
bool VexaServiceHelperConf::FindCameraDeviceId(const Text& appCameraId, Text& deviceId) const {
  const auto known = mCameraDeviceMap.find(appCameraId);
  if (known == mCameraDeviceMap.end()) return false;
  deviceId = known->second.deviceId;
  return true;
}

// Asks the meeting for its present list and does not rely on the map. No meeting gives Failed, a
// camera that is gone gives NoSuchCamera, and `camera` is written on Ok alone.
int32_t VexaServiceHelperConf::FindLiveCamera(const Text& deviceId, CameraDeviceRecord& camera) const {
  if (!Meeting()) return JsError::Failed;
  std::vector<CameraDeviceRecord> cameras;
  Meeting()->GetCameraDeviceList(cameras);
  const auto found = std::ranges::find(cameras, deviceId, &CameraDeviceRecord::deviceId);
  if (found == cameras.end()) return JsError::NoSuchCamera;
  camera = *found;
  return JsError::Ok;
}

Json::Value VexaServiceHelperConf::ComposeCameras() {
  Json::Value array(Json::arrayValue);
  Text selectedId;
  std::vector<CameraDeviceRecord> cameras;
  if (!Meeting() || !Meeting()->GetSelectedCameraId(selectedId) || !Meeting()->GetCameraDeviceList(cameras)) return array;
  // The map must be brought up to date first, since the entries are made from it. The ids sent
  // here are the ones that SetVideoSettings accepts as cameraDeviceId. The order of entries is
  // that of the map, not of the meeting.
  UpdateCameraMap(cameras);
  for (const auto& [id, camera] : mCameraDeviceMap) {
    Json::Value& entry = array.append(Json::objectValue);
    entry["cameraDeviceId"] = ToJson(id);
    entry["cameraDeviceName"] = ToJson(camera.deviceName);
    entry["isSelected"] = camera.deviceId == selectedId;
  }
  return array;
}

Text VexaServiceHelperConf::ComposeCameraListJson() {
  // No meeting gives an empty text, while a meeting whose cameras can't be read gives a document
  // with an empty array.
  if (!Meeting()) return {};
  Json::Value json;
  json["cameraDevices"] = ComposeCameras();
  return VexaUtil::JsonToString(json);
}

// --- What pages are told

Text VexaServiceHelperConf::ComposeVideoSettingsJson(const std::vector<int32_t>& policyIds) {
  // Starting as an object makes a list without known policies come out as an empty object and not
  // as null.
  Json::Value json(Json::objectValue);
  // Goes over a copy, because calls to the host give up the lock and the caller's list could
  // change meanwhile. For the same reason the meeting and the sink are fetched anew in each round.
  // If either is gone, what was gathered is dropped and the text is empty.
  for (const int32_t policy : std::vector(policyIds)) {
    IConfAppDelegate* meeting = Meeting();
    if (!meeting || !Sink()) return {};
    switch (policy) {
      case kHDVideoPolicy:
        json["hdVideo"] = meeting->IsHDVideoEnabled(0);
        break;
      case kHideNonVideoPolicy:
        json["hideNonVideoParticipants"] = meeting->IsHideNonVideoParticipants();
        break;
      case kMirrorVideoPolicy:
        json["mirrorMyVideo"] = meeting->IsMirrorMyVideoEnabled();
        break;
      case kParticipantNamesPolicy:
        json["displayParticipantNames"] = Sink().Call(&IVexaServiceUISink::IsDisplayParticipantNames);
        break;
      case kOriginalRatioPolicy:
        json["originalRatio"] = meeting->IsOriginalRatioEnabled();
        break;
    }
  }
  return VexaUtil::JsonToString(json);
}

Text VexaServiceHelperConf::ComposeAudioSettingsJson(const std::vector<int32_t>& policyIds) {
  Json::Value json(Json::objectValue);
  // Copied and checked anew in each round as in ComposeVideoSettingsJson; here it is
  // ComposeDevices that gives up the lock, when it asks for the policy.
  for (const int32_t policy : std::vector(policyIds)) {
    IConfAppDelegate* meeting = Meeting();
    if (!meeting || !Sink()) return {};
    switch (policy) {
      case kAudioProfilePolicy:
      // Either policy leads to the same key, so when both are in the list the profile is written
      // twice and appears once.
      case kSecondAudioProfilePolicy:
        json["audioProfile"] = ToJson(meeting->GetAudioProfile());
        break;
      case kStereoPolicy:
        json["stereo"] = meeting->IsStereoEnabled();
        break;
      case kHighFidelityMusicPolicy:
        json["highFidelityMusic"] = meeting->IsHighFidelityMusicEnabled();
        break;
      case kEchoCancellationPolicy:
        json["echoCancellation"] = meeting->IsEchoCancellationEnabled();
        break;
      case kNoiseSuppressionPolicy:
        json["backgroundNoiseSuppression"] = NoiseSuppressionToJson(meeting->GetBackgroundNoiseSuppression(0));
        break;
      case kSpeakerPolicy:
        json["speakerDevices"] = ComposeDevices(kSpeakers);
        break;
      case kMicrophonePolicy:
        json["microphoneDevices"] = ComposeDevices(kMicrophones);
        break;
    }
  }
  return VexaUtil::JsonToString(json);
}

Text VexaServiceHelperConf::ComposeMyMediaJson() {
  if (!GetMeetingJsSdkHandler()) return {};
  Json::Value json;
  Json::Value& video = json["media"]["video"];
  // Made an object right away, so that "audio" is there even if the state can't be read. "state"
  // is then left out, which tells a page "unknown" rather than "off".
  Json::Value& audio = json["media"]["audio"] = Json::objectValue;
  video["width"] = mMyVideoWidth;
  video["height"] = mMyVideoHeight;
  bool isOn = false, hasCamera = false, isMuted = true, isConnected = false;
  if (GetMyVideoState(isOn, hasCamera)) video["state"] = isOn;
  // Pages are told whether the microphone is on, so the muted flag is turned round.
  if (GetMyAudioState(isMuted, isConnected)) audio["state"] = !isMuted;
  return VexaUtil::JsonToString(json);
}

// True means that the size is new and has been stored; the same size again gives false, which lets
// a caller skip telling pages.
bool VexaServiceHelperConf::SetMyVideoSize(uint32_t width, uint32_t height) {
  if (width == mMyVideoWidth && height == mMyVideoHeight) return false;
  mMyVideoWidth = width;
  mMyVideoHeight = height;
  return true;
}

Answered VexaServiceHelperConf::GetVideoSettings(ApiCall& call) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !Sink()) return call.Fail(JsError::Failed);
  Json::Value json;
  json["hideNonVideoParticipants"] = meeting->IsHideNonVideoParticipants();
  json["hdVideo"] = meeting->IsHDVideoEnabled(0);
  json["mirrorMyVideo"] = meeting->IsMirrorMyVideoEnabled();
  json["originalRatio"] = meeting->IsOriginalRatioEnabled();
  // The sink is looked at again just before its use. Reading the meeting's settings comes first,
  // because the call to the sink leaves the lock and `meeting` is not used after it.
  if (!Sink()) return call.Fail(JsError::Failed);
  json["displayParticipantNames"] = Sink().Call(&IVexaServiceUISink::IsDisplayParticipantNames);
  json["cameraDevices"] = ComposeCameras();
  return call.Ok(json);
}

Answered VexaServiceHelperConf::GetAudioSettings(ApiCall& call) {
  IConfAppDelegate* meeting = Meeting();
  float volume = 0;
  if (!meeting || !meeting->GetAudioDeviceVolume(volume, kOutput)) {
    Log(kLogFailure, "GetAudioSettings") << (meeting ? "Failed to get speaker volume."
                                                     : "Failed to get the config manager.");
    return call.Fail(JsError::Failed);
  }
  Json::Value json;
  constexpr double kFloatError = 1e-3;  // the float of a whole per cent may lie just below it
  // The cast cuts off decimals, hence the small addition. 29 per cent is set as 73.95, which as a
  // float is slightly less and gives 28.999999; without the addition the page would read 28.
  json["outputVolume"] = static_cast<int32_t>(volume / kFullVolume * 100.0 + kFloatError);
  json["originalSound"] = meeting->IsOriginalSoundEnabled(0);
  json["audioProfile"] = ToJson(meeting->GetAudioProfile());
  json["backgroundNoiseSuppression"] = NoiseSuppressionToJson(meeting->GetBackgroundNoiseSuppression(0));
  json["highFidelityMusic"] = meeting->IsHighFidelityMusicEnabled();
  json["echoCancellation"] = meeting->IsEchoCancellationEnabled();
  json["stereo"] = meeting->IsStereoEnabled();
  // The device lists come last because composing them gives up the lock for a moment. `meeting` is
  // not used from here on.
  json["microphoneDevices"] = ComposeDevices(kMicrophones);
  json["speakerDevices"] = ComposeDevices(kSpeakers);
  return call.Ok(json);
}

// --- What a page sets. Nothing changes before the user has agreed.

Answered VexaServiceHelperConf::SetVideoSettings(ApiCall& call) {
  VideoSettingsRequest wanted;
  const Json::Value& args = call.args.Json();
  ReadOptional(args, "hideNonVideoParticipants", wanted.hideNonVideoParticipants);
  ReadOptional(args, "hdVideo", wanted.hdVideo);
  ReadOptional(args, "displayParticipantNames", wanted.displayParticipantNames);
  ReadOptional(args, "mirrorMyVideo", wanted.mirrorMyVideo);
  ReadOptional(args, "originalRatio", wanted.originalRatio);
  Text cameraId;
  if (call.args.ReadNonEmpty("cameraDeviceId", cameraId)) {
    Text deviceId;
    // An id that is not in the map fails the whole call, unlike an unknown word in
    // SetAudioSettings, which is ignored. The camera must also be present now, so that the user is
    // not asked about one that is gone.
    if (!FindCameraDeviceId(cameraId, deviceId)) return call.Fail(JsError::NoSuchCamera);
    wanted.camera.emplace();
    if (const int32_t code = FindLiveCamera(deviceId, *wanted.camera); code != JsError::Ok) return call.Fail(code);
  }

  JsCallConsentRequest request = NewConsentRequest(call, ConsentItem::VideoSettings);
  // The list for the prompt is built from what was read: high definition off together with
  // mirroring on gives 2 and 7.
  AddChange(request.videoSettings, wanted.hdVideo, kHDVideoOn);
  AddChange(request.videoSettings, wanted.hideNonVideoParticipants, kHideNonVideoOn);
  AddChange(request.videoSettings, wanted.displayParticipantNames, kParticipantNamesOn);
  AddChange(request.videoSettings, wanted.mirrorMyVideo, kMirrorOn);
  if (wanted.camera) {
    request.videoSettings.push_back(kOtherCamera);
    request.cameraName = wanted.camera->deviceName;
  }
  AddChange(request.videoSettings, wanted.originalRatio, kOriginalRatioOn);
  if (request.videoSettings.empty()) return call.Fail(JsError::BadArguments);
  // Kept under the request's id before the user is asked, because ApplyVideoSettings picks it up
  // by that id. A call that failed above leaves nothing behind. If the id is already there, the
  // earlier request stays.
  mPendingVideoSettings.try_emplace(call.requestId, std::move(wanted));
  return AskSettingsConsent(call, request);
}

Answered VexaServiceHelperConf::SetAudioSettings(ApiCall& call) {
  if (!Meeting()) {
    Log(kLogFailure, "SetAudioSettings") << "Failed to get the config manager.";
    return call.Fail(JsError::Failed);
  }
  AudioSettingsRequest wanted;
  const Json::Value& args = call.args.Json();
  // Device ids are checked against the devices present now, plus the reserved word. One that
  // matches none is dropped, and the rest of the request goes on.
  ReadChoice(args, "speakerDeviceId", DeviceIds(kSpeakers), wanted.speakerDeviceId);
  ReadChoice(args, "microphoneDeviceId", DeviceIds(kMicrophones), wanted.microphoneDeviceId);
  ReadChoice(args, "audioProfile", AudioProfileWords(), wanted.audioProfile);
  if (size_t level; ReadChoice(args, "backgroundNoiseSuppression", kNoiseSuppressions, level))
    wanted.backgroundNoiseSuppression = static_cast<int32_t>(level);
  // A volume outside 0 to 100 is ignored, not cut to the nearest limit. A request with nothing but
  // a volume of 150 therefore ends below as BadArguments, since no change is left.
  if (double volume; Read(args, "outputVolume", volume) && volume >= 0 && volume <= 100) wanted.outputVolume = volume;
  ReadOptional(args, kOriginalSound, wanted.originalSound);
  ReadOptional(args, "highFidelityMusic", wanted.highFidelityMusic);
  ReadOptional(args, "echoCancellation", wanted.echoCancellation);
  ReadOptional(args, "stereo", wanted.stereo);

  JsCallConsentRequest request = NewConsentRequest(call, ConsentItem::AudioSettings);
  std::vector<uint32_t>& changes = request.audioSettings;
  JsCallConsentRequest::AudioDevices& devices = request.audioDevices;
  if (wanted.speakerDeviceId) {
    changes.push_back(kOtherSpeaker);
    devices.speakerId = *wanted.speakerDeviceId;
    Meeting()->GetSpeakerNameById(devices.speakerId, devices.speakerName);
  }
  if (wanted.outputVolume) {
    changes.push_back(kOtherVolume);
    devices.outputVolume = *wanted.outputVolume;
  }
  if (wanted.microphoneDeviceId) {
    changes.push_back(kOtherMicrophone);
    devices.microphoneId = *wanted.microphoneDeviceId;
    Meeting()->GetMicrophoneNameById(devices.microphoneId, devices.microphoneName);
  }
  if (wanted.audioProfile) changes.push_back(ProfileOf(*wanted.audioProfile).change);
  AddChange(changes, wanted.originalSound, kOriginalSoundOn);
  // "high" is level 3 and gives 11.
  if (wanted.backgroundNoiseSuppression) changes.push_back(kToFirstNoiseSuppression + *wanted.backgroundNoiseSuppression);
  AddChange(changes, wanted.highFidelityMusic, kHighFidelityMusicOn);
  AddChange(changes, wanted.echoCancellation, kEchoCancellationOn);
  AddChange(changes, wanted.stereo, kStereoOn);
  if (changes.empty()) {
    Log(kLogFailure, "SetAudioSettings") << "Invalid set audio request";
    return call.Fail(JsError::BadArguments);
  }
  // The prompt's data was copied into `request` above, so `wanted` can be moved away here.
  // ApplyAudioSettings later takes it out by the same id.
  mPendingAudioSettings.try_emplace(call.requestId, std::move(wanted));
  return AskSettingsConsent(call, request);
}

Answered VexaServiceHelperConf::AskSettingsConsent(ApiCall& call, JsCallConsentRequest& request) {
  if (call.runningEnv != kMainClientEnv) return AskConsent(call, request);
  // In the main client the call stays open after the message is sent, and the answer comes later.
  // If sending fails no answer can come, so the kept settings are removed and the call fails at
  // once.
  if (SendAVSettingsConsentToPt(call, request)) return call.Later();
  DropSettingsRequest(call.requestId);
  return call.Fail(JsError::Failed);
}

// Clears both maps, so the caller need not know which kind of request it was. Erasing an id that
// is not there does nothing.
void VexaServiceHelperConf::DropSettingsRequest(const Text& requestId) {
  mPendingVideoSettings.erase(requestId);
  mPendingAudioSettings.erase(requestId);
}

Answered VexaServiceHelperConf::ApplyVideoSettings(ApiCall& call) {
  // Taking the entry out of the map means that a request can be applied once. It also keeps
  // `wanted` alive for the whole method, even if the map changes during calls to the sink. An
  // unknown id gives an empty handle.
  const auto pending = mPendingVideoSettings.extract(call.requestId);
  if (!pending || !Meeting() || !Sink()) return call.Fail(JsError::Failed);
  const VideoSettingsRequest& wanted = pending.mapped();
  const auto tell = [this](VexaState state) { Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, state); };
  if (wanted.camera) {
    CameraDeviceRecord camera;
    // Looked up again because the camera may have been unplugged while the user was deciding.
    if (const int32_t code = FindLiveCamera(wanted.camera->deviceId, camera); code != JsError::Ok) return call.Fail(code);
    Meeting()->SelectCamera(camera.deviceId, camera.deviceName, kSaveChoice);
    tell(kStateCamera);
  }
  if (wanted.hideNonVideoParticipants) {
    // Telling the window of the camera may have taken the sink away, so it is checked again before
    // this setting.
    if (!Sink()) return call.Fail(JsError::Failed);
    Sink().Call(&IVexaServiceUISink::SetHideNonVideoParticipants, call.requestId, call, *wanted.hideNonVideoParticipants);
    tell(kStateHideNonVideo);
  }
  if (wanted.hdVideo) {
    Sink().Call(&IVexaServiceUISink::OnSetHDVideo, call.requestId, call);
    Meeting()->SetHDVideo(*wanted.hdVideo);
    tell(kStateHDVideo);
  }
  if (wanted.displayParticipantNames) {
    if (!Sink()) return call.Fail(JsError::Failed);
    Sink().Call(&IVexaServiceUISink::SetDisplayParticipantNames, call.requestId, call, *wanted.displayParticipantNames);
    tell(kStateParticipantNames);
  }
  if (wanted.mirrorMyVideo) {
    // If the meeting refuses, the call fails here, but the settings applied above stay and the
    // original ratio below is not tried.
    if (!Meeting()->SetMirrorMyVideo(*wanted.mirrorMyVideo)) return call.Fail(JsError::Failed);
    tell(kStateMirrorVideo);
  }
  if (wanted.originalRatio) {
    Meeting()->SetOriginalRatio(*wanted.originalRatio);
    tell(kStateOriginalRatio);
  }
  return call.Ok();
}

bool VexaServiceHelperConf::ApplyAudioProfile(const Text& profile) {
  // Gives false after logging, so that it can end a condition as well as a return. It looks up the
  // profile's name, which needs one of the known words.
  const auto fail = [&](const char* reason) {
    Log(kLogFailure, "ApplyAudioSettings") << "Failed to set audio profile to " << ProfileOf(profile).nameInLog << reason;
    return false;
  };
  // Audio isolation has two needs of its own, a login and a package that is ready. Both are
  // checked before the profile is touched, so a refusal leaves the old one in force.
  if (profile == kAudioIsolation) {
    if (!Meeting()->IsLoggedIn()) return fail(" as PT is not login");
    if (!Sink().Call(&IVexaServiceUISink::IsAudioIsolationPackageReady)) return fail(" as AI denoise pkg not download");
  }
  Meeting()->SetAudioProfile(profile);
  Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateAudioSettings);
  // The setter's success is judged by reading the profile back. The window has been told by then,
  // also when the meeting kept another profile.
  return Meeting()->GetAudioProfile() == profile || fail("");
}

// The profile goes first: some settings exist with the original sound only. What was set before a step fails stays.
Answered VexaServiceHelperConf::ApplyAudioSettings(ApiCall& call) {
  const auto pending = mPendingAudioSettings.extract(call.requestId);
  if (!pending) return call.Fail(JsError::Failed);
  if (!Meeting() || !Sink()) {
    Log(kLogFailure, "ApplyAudioSettings")
        << (Meeting() ? "Failed to get UI sink service" : "Failed to get configuration manager");
    return call.Fail(JsError::Failed);
  }
  const AudioSettingsRequest& wanted = pending.mapped();
  const auto fail = [&](const char* setting, const auto& value) {
    Log(kLogFailure, "ApplyAudioSettings") << "Failed to set " << setting << " to " << value;
    return call.Fail(JsError::Failed);
  };

  if (wanted.audioProfile && !ApplyAudioProfile(*wanted.audioProfile)) return call.Fail(JsError::Failed);
  if (wanted.originalSound) {
    // The switch is written under an original sound profile alone, but compared in either case.
    // Asking for off under another profile thus succeeds if it already reads as off, while asking
    // for on fails if it does.
    if (Meeting()->IsOriginalSoundProfile(0)) Meeting()->SetOriginalSound(*wanted.originalSound);
    if (Meeting()->IsOriginalSoundEnabled(0) != *wanted.originalSound) return fail("original sound", *wanted.originalSound);
  }
  if (wanted.backgroundNoiseSuppression) {
    const int32_t level = *wanted.backgroundNoiseSuppression;
    // Noise suppression is the reverse of the switches below: it is refused under an original
    // sound profile. A request for the original sound together with "low" passes SetAudioSettings,
    // but fails here with the profile already changed.
    if (Meeting()->IsOriginalSoundProfile(0)) return fail("background noise suppression", level);
    Meeting()->SetBackgroundNoiseSuppression(level);
    if (Meeting()->GetBackgroundNoiseSuppression(0) != static_cast<uint32_t>(level))
      return fail("background noise suppression", level);
  }
  // The reserved word is no real id, so the meeting gets an empty one in its place. The log still
  // shows what the page asked for.
  const auto deviceOf = [](const Text& id) { return id == kSameAsSystem ? Text() : id; };
  if (wanted.speakerDeviceId && !Meeting()->SelectSpeakerDevice(deviceOf(*wanted.speakerDeviceId), {}))
    return fail("speaker", *wanted.speakerDeviceId);
  if (wanted.microphoneDeviceId && !Meeting()->SelectMicrophoneDevice(deviceOf(*wanted.microphoneDeviceId), {}))
    return fail("microphone", *wanted.microphoneDeviceId);
  if (wanted.outputVolume) {
    // The reverse of GetAudioSettings: 40 per cent becomes 102.
    const float volume = static_cast<float>(*wanted.outputVolume * kFullVolume / 100.0);
    if (!Meeting()->SetAudioDeviceVolume(volume, kOutput)) return fail("output volume", *wanted.outputVolume);
  }
  // These three need the original sound profile at this moment, whether it was in force before or
  // set by this very request. The first that fails ends the call, and the ones after it are not
  // tried.
  if (wanted.highFidelityMusic && !ApplySwitch(kHighFidelityMusic, *wanted.highFidelityMusic))
    return call.Fail(JsError::Failed);
  if (wanted.echoCancellation && !ApplySwitch(kEchoCancellation, *wanted.echoCancellation))
    return call.Fail(JsError::Failed);
  if (wanted.stereo && !ApplySwitch(kStereo, *wanted.stereo)) return call.Fail(JsError::Failed);
  // Reached when each requested step has succeeded. A failure above returns without these two
  // calls, even if some settings have already changed.
  Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateAudioSettings);
  Sink().Call(&IVexaServiceUISink::OnAudioSettingsApplied);
  return call.Ok();
}

}  // namespace quol_apps
