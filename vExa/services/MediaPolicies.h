// The host's policies behind the user's audio and video settings. Both processes hear when one of them changes.
#pragma once

#include <cstdint>

namespace quol_apps {

enum MediaPolicy : int32_t {
  kHDVideoPolicy = 211,
  kHideNonVideoPolicy = 221,
  kMirrorVideoPolicy = 241,
  kAudioProfilePolicy = 279,
  kParticipantNamesPolicy = 346,
  kStereoPolicy = 355,
  kOriginalRatioPolicy = 378,
  kHighFidelityMusicPolicy = 390,
  kEchoCancellationPolicy = 391,
  kNoiseSuppressionPolicy = 419,
  kSecondAudioProfilePolicy = 422,
  kSystemMicrophonePolicy = 445,  // the system's own choice of a device counts as selected
  kSystemSpeakerPolicy = 446,
  kSpeakerPolicy = 453,
  kMicrophonePolicy = 457,
  kCameraPolicy = 461,
};

}  // namespace quol_apps
