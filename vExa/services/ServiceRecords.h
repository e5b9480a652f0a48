// The records that the host and the service helpers hand to each other.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

// Names one running instance of an app, for the host or as the target of an event.
struct VexaAppInstanceInfo {
  Text appId;
  Text currentUrl;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text webviewId;
  int32_t flag = 1;
};

// An image that a page gave: its pixels, or an encoded image in their place.
struct VexaImageParas {
  static constexpr int32_t kRgba = 2;
  // How long an image is shown. A saved one stays until it is removed.
  enum Lifetime : uint32_t { kForMeeting = 0, kForApp = 1, kSaved = 2, kNone = 3, kInvalid = 4 };

  int32_t width = 0;
  int32_t height = 0;
  int32_t colorModel = kRgba;
  int32_t stride = 0;  // pixels in a source row, padding included
  int32_t bitsPerPixel = 32;
  uint32_t lifetime = kForMeeting;
  Text bitmap;
  Text imageData;
};

enum VexaUserAction : int32_t { kBackToMyApps = 0, kBackToDiscover = 1, kGoToAppDetail = 2 };

struct VexaUserActionInfo {
  Text appId;
  int32_t action = 0;  // a VexaUserAction
};

struct VexaPopoutInfo {
  bool undocked = false;
  int32_t height = 0;
  int32_t width = 0;
};

// How far an app opens by itself in a meeting. The user knows off and always; the two between are the marketplace's, and
// depend on whether the meeting allows streaming apps to open by themselves.
enum AutoOpenType : int32_t { kAutoOpenOff = 0, kAutoOpenWhenAllowed = 1, kAutoOpenWhenNotAllowed = 2, kAutoOpenAlways = 3 };

// What is stored of an app that may open by itself.
struct AutoOpenAppInfo {
  Text appId;
  int32_t webType = 0;    // as the marketplace set it
  uint32_t isLocked = 0;  // the user may only widen webType
  int32_t localType = 0;  // as the user set it
  uint32_t isFromWeb = 0;
  uint32_t hasOperated = 0;  // the user has touched it here

  bool operator==(const AutoOpenAppInfo&) const = default;
};

// The same for those who ask: openType is what holds.
struct AutoOpenAppEntry {
  Text appId;
  int32_t webType = 0;
  uint32_t isLocked = 0;
  int32_t openType = 0;
  uint32_t isFromWeb = 0;

  bool operator==(const AutoOpenAppEntry&) const = default;
};

// One app of the marketplace's own auto-open list.
struct WebAutoOpenInfo {
  Text appId;
  uint32_t firstFlag = 0;
  uint32_t secondFlag = 0;
  uint32_t isLocked = 0;
};

struct VexaChatSessionInfo {
  Text sessionId;
  Text threadId;
  Text messageId;
};

// What an app asks the client's window to do with it.
struct VexaAppActionRequest {
  Text appId;
  uint32_t action = 0;
  uint32_t source = 0;
  uint32_t number = 0;
  Text curUrl;
  Text webviewId;
};

struct ShareScreenPromptOptions {
  bool shareToBreakoutRooms = false;
  bool shareSound = false;
  bool optimizeForVideoClip = false;
  bool shareWithApp = false;
};

// A page's call that waits until the participant can be spotlighted.
struct PendingSpotlightRequest {
  Text requestId;
  Text appId;
  uint32_t userId = 0;
  VExaRunningEnv runningEnv = kMainClientEnv;
};

// What came of the pictures that a page had generated from words.
struct AIGenerateVBResult {
  struct Image {
    Text id;
    Text original;  // this one and the next two are links
    Text small;
    Text big;
  };

  Text uniqueId;  // of the generation
  Text query;
  int32_t totalResults = 0;
  std::vector<Image> images;
  int32_t errorCode = 0;
  Text errorMessage;
};

// A lab app as the meeting's window shows it.
struct MeetingLabAppInfo {
  Text displayName;
  Text appId;
  Text iconPath;
};

struct ActiveSpeakerInfo {
  Text screenName;
  Text participantUUID;
  uint32_t userId = 0;
  uint64_t timestamp = 0;
};

struct ParticipantChangeInfo {
  uint32_t participantId = 0;
  Text participantUUID;
  Text screenName;
  uint32_t status = 0;  // 0 left
  Text role;
};

// What the one who starts a collaboration says about it in its attribute.
enum CollaborationFlag : uint32_t {
  kCollaborationNoScreenShare = 1,
  kCollaborationAppOption = 2,
  kCollaborationUnconfirmed = 4,
  kCollaborationOpened = 8,  // outside the meeting's window, in the system's browser
  kCollaborationHasMessage = 16,
};

// What "onCollaborateChange" tells a page.
enum CollaborateAction : uint32_t {
  kCollaborateStart = 0,
  kCollaborateEnd = 1,
  kCollaborateJoin = 2,
  kCollaborateLeave = 3,
  kCollaborateEndSidecar = 4,
};

// The meeting keeps two collaborations apart. Whoever is in a breakout room may also join that of the main meeting.
enum CollaborationKind : uint32_t { kCollaborationHere = 0, kCollaborationOfMainMeeting = 1 };

// The app that the meeting uses together. Its ids are those of the meeting's conference instance.
struct VexaCollaborationData {
  Text appId;  // empty: none
  uint32_t actorId = 0;
  uint32_t contentActorId = 0;  // who started it
  uint32_t hasContent = 0;
  uint32_t number2 = 0;
  uint32_t number3 = 0;
  uint32_t feature = 0;  // CollaborationFlag
};

// The state of an app that is shared with all participants, and the kinds of a meeting attribute.
enum VexaMeetingAttrType : uint32_t {
  kAttrCollaborate = 1,
  kAttrEndCollaborate = 2,
  kAttrPushed = 3,
  kAttrClosedForAll = 4,
  kAttrClosedForAttendees = 5,
  kAttrClosedForOthers = 6,
};

struct VexaShareInfoAttr {
  uint32_t kind = 0;  // a VexaMeetingAttrType
  Text appId;
  uint32_t pusherId = 0;
  uint32_t closerId = 0;
  uint32_t suppressed = 0;  // never written; set, the whole entry is written as an empty text
  uint32_t lastNumber = 0;
};

// Another participant's app asks for the local user's e-mail address.
struct ShareMyEmailRequestInfo {
  Text appId;
  Text appName;
  uint32_t requesterId = 0;
  Text requesterName;
  Text reason;
  Text myEmail;
  bool requesterIsPrivileged = false;  // host, co-host or of equal rank
};

// A background image that a participant offers; algorithm and key are the meeting's, carried unchanged.
struct SharedVBOffer {
  uint32_t senderId = 0;
  Text downloadUrl;
  uint32_t alg = 0;
  uint32_t generateKey = 0;
};

// One frame of the local camera: planar 4:2:0, the red-difference plane before the blue-difference one.
struct VexaCameraFrame {
  const uint8_t* pixels = nullptr;
  uint16_t width = 0;
  uint16_t height = 0;
};

// A photo for the host to write to a file. Four bytes a pixel: blue, green, red, alpha; rows from top to bottom.
struct VexaPhotoBitmap {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t kind = 2;
  uint32_t reserved = 0;
  uint32_t bitsPerPixel = 32;
  std::vector<uint8_t> pixels;
};

// The label or the timer that an app shows to the whole meeting. Times are milliseconds.
struct DynamicIndicatorInfo {
  Text text;            // a label; empty for a timer
  uint32_t type = 0;    // 1 counts up, 2 counts down
  uint32_t action = 0;  // 1 start, 2 pause, 3 resume, 4 end, 5 removed
  int32_t previousAction = 0;
  bool isStyleChange = false;
  Text textColor;
  Text borderColor;
  Text backgroundColor;
  uint64_t timeSync = 0;    // where it starts
  uint64_t senderTime = 0;  // the meeting's clock at the last change
  uint64_t extendTime = 0;
  Text appId;
  uint32_t userId = 0;  // who set it
  uint64_t pauseTime = 0;
  bool bOverTime = false;  // pauseTime counts past the alarm
  bool withSound = false;
  bool bCountPastZero = false;
  bool showNotification = false;
  int32_t textStyle = 0;  // 1 bold, 2 italic
  uint64_t songChoice = 0;
  Text docBlockId;
};

}  // namespace quol_apps
