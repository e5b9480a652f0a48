// What the host is told when a page's call needs the user's consent, or the host's own hands.
#pragma once

#include <cstdint>
#include <tuple>
#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

struct JsApiCallInfo;

// What the user is asked about. The host chooses its prompt by the number, and a remembered decision is kept under it.
enum class ConsentItem : uint32_t {
  None = 0,
  GrantRecording = 1,
  RevokeRecording = 2,
  InviteEverybody = 3,
  LaunchInNewMeeting = 4,
  LaunchInCurrentMeeting = 5,
  SetCamera = 6,
  ListCameras = 7,
  MirrorMyVideo = 8,
  RemoveBackground = 9,
  BlurBackground = 10,
  SetBackground = 11,
  ShareApp = 12,
  StopSharingApp = 13,
  OpenUrl = 14,
  MuteMyAudio = 15,
  UnmuteMyAudio = 16,
  StartMyVideo = 17,
  StopMyVideo = 18,
  StartCollaborate = 19,
  EndCollaborate = 20,
  JoinCollaborate = 21,
  LeaveCollaborate = 22,
  MuteParticipants = 23,
  UnmuteParticipants = 24,
  SilenceParticipants = 25,  // for my ears only
  HearParticipants = 26,
  SetMeetingView = 27,
  ShareComputerAudio = 28,
  StopSharingComputerAudio = 29,
  VideoSettings = 30,
  AudioSettings = 31,
  BroadcastVoice = 32,
  StopBroadcastingVoice = 33,
  DeleteVideoFilter = 35,
  LeaveMeeting = 36,
  JoinMeeting = 37,
  StopParticipantsVideo = 38,
  StartParticipantsVideo = 39,
  ScreenName = 40,
  ParticipantScreenName = 41,
  WaitingRoomOn = 42,
  WaitingRoomOff = 43,
  PutInWaitingRoom = 44,
  AdmitFromWaitingRoom = 45,
  AddBackground = 46,
  DeleteBackground = 47,
  ReadBackground = 48,
  ParticipantsEmail = 49,
  QuestionOfApp = 51,
  AutoOpen = 52,
};

enum class ConsentDecision : uint32_t { None = 0, Declined = 1, Allowed = 2 };

// A participant whom the prompt names.
struct ConsentTargetParticipant {
  Text screenName;
  uint32_t userId = 0;

  friend bool operator<(const ConsentTargetParticipant& a, const ConsentTargetParticipant& b) {
    return std::tie(a.screenName, a.userId) < std::tie(b.screenName, b.userId);
  }
};

// Travels by value: from the API's body to the host, back with the user's answer, and to what finishes the call.
struct JsCallConsentRequest {
  JsCallConsentRequest() = default;
  JsCallConsentRequest(const JsApiCallInfo& call, ConsentItem item, ConsentDecision remembered);

  Text appId;
  Text appName;
  Text webviewId;
  ConsentItem consentItem = ConsentItem::None;
  ConsentDecision rememberedDecision = ConsentDecision::None;

  bool needsConsent = true;        // cleared for what needs no prompt
  bool rememberDecision = false;   // set by the host with the user's answer
  bool hostPerforms = false;       // once allowed, the host carries the call out and reports back
  bool forMeetingProcess = false;  // called in the main client, carried out by the meeting process
  bool resultFollows = false;      // the meeting process will say how it went; an older one doesn't

  // What the prompt shows, and what the host needs to carry the call out.
  Text screenName;                                           // whom the call is about, or the new name
  std::vector<ConsentTargetParticipant> targetParticipants;  // in ascending order
  uint32_t userId = 0;
  Text reasonForAsking;
  Text cameraName;
  Text url;
  bool withSound = false;
  bool shareMono = false;
  bool autoOpen = false;

  struct MeetingView {
    uint32_t view = 0;
    uint32_t fullScreen = 0;
    uint32_t followHost = 0;
  } meetingView;

  uint32_t meetingSwitch = 0;  // JoinLeaveMeetingInfo::Kind
  Text newHostName;

  struct Background {
    Text filePath;
    Text id;  // of an item of the user's list, in place of a file
    Text name;
    bool isGenerated = false;  // the picture comes from the text-to-image service
  } background;

  std::vector<uint32_t> videoSettings;  // one number for each requested change
  std::vector<uint32_t> audioSettings;
  struct AudioDevices {
    Text speakerId;
    Text speakerName;
    Text microphoneId;
    Text microphoneName;
    double outputVolume = 0;
  } audioDevices;

  // The texts of a question that an app words itself.
  struct Question {
    Text title;
    Text message;
    Text yesButton;
    Text noButton;
    bool showRemember = false;
  } question;
};

// How the host ended a call that it carried out.
struct JsCallUIResult {
  uint32_t source = 0;
  uint32_t action = 0;  // what it did; the numbers of ConsentItem where one fits
};

}  // namespace quol_apps
