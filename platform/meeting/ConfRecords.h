// The meeting's own data, as its framework hands it out: copies, so that nobody holds on to a user who has left. A record
// that answers for a missing object is empty, and every switch of it is off.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/MeetingStates.h"
#include "platform/Rect64.h"
#include "platform/meeting/HostRecords.h"

struct ConfVideoStatus {
  uint32_t hasSource = 0;
  uint32_t isSending = 0;
  uint32_t word3 = 0;
  uint32_t word4 = 0;
  uint32_t isSuspended = 0;

  bool IsOn() const { return hasSource && isSending && !isSuspended; }
};

struct ConfAudioStatus {
  static constexpr uint32_t kNotConnected = 2;
  uint32_t type = kNotConnected;  // how the user listens and speaks
  uint32_t muted = 0;

  bool IsConnected() const { return type != kNotConnected; }
};

// A user, as one conference instance knows it.
struct ConfUser {
  explicit operator bool() const { return userId != 0; }  // user id 0 is nobody

  uint32_t userId = 0;
  uint32_t nodeId = 0;
  Text participantUUID;
  Text screenName;
  Text accountUserId;  // empty for a guest
  Text jid;
  Text avatarPath;
  Text avatarUrl;
  Text email;

  bool isHost = false;
  bool isCoHost = false;
  bool hasCoHostPrivilege = false;
  bool isAttendee = false;
  bool HasHostRole() const { return isHost || isCoHost; }

  static constexpr uint32_t kPutBack = 8;  // bit of stateWord: came into the waiting room from the meeting
  bool inWaitingRoom = false;
  uint32_t stateWord = 0;
  bool inNewBreakoutRoom = false;

  ConfVideoStatus video;
  ConfAudioStatus audio;
  uint32_t feedback = 0;
  uint32_t localRecordingState = 0;

  bool isExternal = false;
  bool hasBreakoutPrivilege = false;
  uint32_t queryRight = 0;
  uint32_t lvsxOwnerState = 0;
  bool isBot = false;
  uint32_t botRelatedUserId = 0;

  bool isHidden = false;  // one of the two kinds of users that the others don't see
  bool isHiddenToo = false;
  bool isExcluded = false;
  bool isMovable = true;     // may be put into the waiting room
  bool isRecordable = true;  // may be given the right to record
  bool noSpotlight = false;
  bool isRestricted = false;
  bool isRestrictionLifted = false;
  bool isSkipped = false;  // the three count for the question whether somebody else is here
  bool isCounted = true;
  static constexpr uint32_t kListedKind = 3;
  uint32_t kind = kListedKind;
};

struct ConfWebinarAttendee {
  explicit operator bool() const { return !identity.IsEmpty(); }

  uint32_t nodeId = 0;
  Text identity;  // by which it is removed
  Text participantUUID;
  Text name;
  enum Kind : uint32_t { kAttendee = 0, kPanelist = 1 };
  uint32_t kind = kAttendee;
  bool canTalk = false;
  bool isUnlisted = false;
};

// The options of a meeting, or of the room in it.
struct MeetingItemInfo {
  bool isWebinar = false;
  bool isBreakoutRoom = false;
  Text breakoutRoomId;
  bool showsJoinUrl = false;
  bool blocksApps = false;
  bool invitesPanelistsOnly = false;
  bool blocksAutoOpen = false;
  bool option = false;
  bool mode = false;
  bool allowsLvsxAutoOpen = false;
  bool countsListedUsersOnly = false;

  bool hasWaitingRoom = false;
  bool localRecordingRestricted[3] = {};

  bool webinarReactions = false;
  bool meetingReactions = false;
  bool anyReaction = false;
  bool feedback = false;
  bool chat = false;

  bool myVideoOn = false;
  bool canToggleMyVideo = false;
  bool sharingRefused = false;
  bool computerSound = false;

  bool virtualBackground = false;
  bool alwaysVirtualBackground = false;
  bool imageBackground = false;
  bool videoBackground = false;
  bool addBackground = false;
  bool deleteBackground = false;
  bool hasDefaultBackgrounds = false;
  bool videoFilter = false;

  bool newBreakoutRooms = false;
  bool breakoutJsApi = false;
  bool meetingQuery = false;
};

struct MeetingDetailsInfo {
  static constexpr uint64_t kNoForegroundApis = 1ull << 62;  // bits of apiSwitches
  static constexpr uint64_t kLayersApis = 1ull << 63;
  static constexpr uint64_t kViewParticipants = 1ull << 39;  // bit of breakoutSwitches
  static constexpr uint64_t kFirstChannel = 1ull << 36;      // bit of optionSwitches

  Text joinUrl;
  uint64_t apiSwitches = 0;
  uint64_t breakoutSwitches = 0;
  uint64_t optionSwitches = 0;
  Text chatChannelIds[2];
  Text apiDomain;
};

struct ConfQueryPrivilege {
  int32_t id = 0;
  Text description;
  Text notice;
};

// What I am and may do in a conference instance.
struct ConfLocalStatus {
  bool isHost = false;
  bool hasHostPrivilege = false;
  bool hasSecondPrivilege = false;
  bool followsHostsVideoOrder = false;
  enum AppSharingLevel : uint32_t { kShareFreely = 1, kInviteHostsOnly = 3, kOpenAndInviteHosts = 5 };
  uint32_t appSharingLevel = 0;
  static constexpr uint32_t kNotStarted = 1, kStarted = 2;  // of the summary's state and of the questions'
  uint32_t summaryState = 0;
  uint32_t queryState = 0;
  uint32_t queryRight = 0;
  uint8_t queryPrivilege = 0;
  uint32_t queryPrivilegeLocked = 0;
};

struct ConfInstInfo {
  bool specialModeA = false;
  bool specialModeB = false;
  int32_t sceneCount = 0;
  bool imWebinarAttendee = false;
  bool sharingRefused = false;
  uint32_t participantCount = 0;
  uint32_t videoParticipantCount = 0;
  bool canControlSummary = false;
  bool canControlQuestion = false;
};

struct VirtualBackgroundSettings {
  enum Kind : uint32_t { kNone = 0, kImage = 1, kVideo = 2, kBlur = 3 };

  uint32_t mode = 0;  // 0: in front of a green screen
  uint32_t kind = kNone;
  uint32_t word3 = 0;
  uint64_t word4 = 0;
  Text imagePath;
  Text text2;
};

struct ConfVideoFilter {
  uint32_t type = 0;
  uint32_t id = 0;

  bool operator==(const ConfVideoFilter&) const = default;
};

struct ConfCamera {
  Text id;
  Text name;
};

struct ConfAudioDevice {
  Text id;
  Text name;
  Text text3;
  uint64_t isSelected = 0;
  uint64_t value = 0;
};

// How the breakout rooms stand, and how somebody stands to one. Both kinds of rooms use the same numbers.
struct BreakoutRoomsState {
  enum : uint32_t { kNotOpen = 1, kOpen = 2, kClosed = 3 };
};
struct BreakoutUserState {
  enum : uint32_t { kOut = 0, kEntering = 1, kIn = 2, kLeaving = 3 };
};

struct ClassicBreakoutUser {
  Text participantUUID;
  uint32_t state = 0;  // 2: is in the room
};

struct ClassicBreakoutRoom {
  explicit operator bool() const { return !id.IsEmpty(); }

  Text id;
  Text name;
  std::vector<ClassicBreakoutUser> users;
};

// What changes a classic room, or makes one.
struct ClassicBreakoutRoomUpdate {
  Text name;
  std::vector<Text> participantUUIDs;
};

struct ClassicBreakoutOptions {
  uint32_t words[9] = {0, 1, 60, 0, 0, 1800, 0, 0, 0};  // those of the module's BreakoutRoomConfig
  uint32_t word36 = 1;
  uint32_t word40 = 0;
  uint32_t word44 = 0;
  Text text1;
  Text text2;
};

struct NewBreakoutOptions {
  bool hostFlag0 = true;
  uint32_t hostValue4 = 1;
  bool allowChoose = false;
  uint32_t hostValue12 = 1;
  bool hostFlag16 = false;
  bool allowReturn = true;
  bool moveIntoRooms = false;
  uint16_t hostValue19 = 0;
  bool moveBackIntoMain = false;
  bool closes = false;
  uint32_t closeAfterMinutes = 30;
  bool hostFlag28 = false;
  bool countsDown = false;
  uint32_t countDownSeconds = 0;
  bool hostFlag36 = false;
  uint32_t hostValue40 = 20;
  uint8_t hostFields44[4] = {0, 1, 0, 0};
  bool hostFlags48[3] = {true, true, true};

  bool operator==(const NewBreakoutOptions&) const = default;
};

struct NewBreakoutUser {
  uint32_t userId = 0;  // in the main meeting
  uint32_t state = 0;   // 2: is in the room
  uint16_t roomId = 0;
  bool flag = false;
};

struct NewBreakoutRoom {
  uint16_t id = 0;
  Text name;
  bool hasDefaultName = false;
  Text namePattern;  // "%d" stands for the number
  uint32_t number = 0;
  uint32_t limit = 0;  // 0: none
  std::vector<NewBreakoutUser> users;
};

struct NewBreakoutRights {
  bool attendeesList = false;
  bool list = false;
};

struct NewBreakoutCreation {
  uint32_t assignmentMode = 2;  // 1 automatic, 2 by hand
  bool participantsChoose = false;
  uint16_t count = 0;
  Text namePattern;
};

// The facts about the meeting that I am in, or about one conference instance of it.
struct MeetingInfo {
  enum Kind : uint32_t { kKindOne = 1, kKindThree = 3, kClassicBreakoutRoom = 4, kNewBreakoutRoom = 5, kGreenRoom = 6 };

  uint64_t number = 0;
  Text topic;
  Text uuid;
  Text mainUUID;
  Text loginAccountId;
  Text userMeetingToken;
  uint32_t kind = 0;
  uint32_t confStatus = 0;
  std::vector<uint32_t> ids;
  bool flag = false;
  bool joinUrlAvailable = false;
  bool imWebinarAttendee = false;
  bool hasGuest = false;
  bool isManageable = false;
  bool hasAuthFlag = false;
  uint32_t stateCode = 0;
  bool stateFlag = false;
  bool emailQueryEnabled = false;
  Text infoText;
  Text accountText;
  uint32_t webinarAttendeeCount = 0;
  uint32_t hostPresence = 0;
  uint32_t hostAcceptsApproval = 0;
};

struct MeetingIdentity {
  uint32_t userId = 0;
  uint32_t nodeId = 0;
  Text screenName;
  Text email;
  bool isOriginalHost = false;
  bool inWaitingRoom = false;
  bool hasAuthFlag = false;
  bool hasBreakoutPrivilege = false;
  uint32_t stateCode = kUnknownUserState;
};

struct MeetingInvitee {
  Text encryptedEmail;
  Text confUserId;
};

struct MeetingChatInfo {
  Text sessionId;
  uint32_t option = 0;
  uint32_t state = 0;  // 1: messages can be sent
};

struct MeetingChatMessage {
  uint32_t receiverNodeId = 0;
  Text text;
  Text threadId;
  uint32_t delivery = 0;  // 3 to one participant, 0 to all
  std::map<Text, Text> properties;
  Text sessionId;
  Text messageId;  // the chat fills in the last two
  Text channelId;
};

struct MeetingWaitingRoomInfo {
  bool isSupported = false;
  bool isOn = false;
  bool isLocked = false;
};

struct MeetingRecordingInfo {
  bool canControlCloud = false;
  uint32_t cloudState = 0;
  bool localRunning = false;
};

struct MeetingShareInfo {
  uint32_t state = 0;  // 3: apps cannot be shared in a webinar
  uint32_t count = 0;
  std::vector<uint32_t> sources;
  bool mySoundAlone = false;  // computer sound without a screen
  bool myScreen = false;
  bool myScreenHasSound = false;
  bool withApps = false;
  uint32_t soundSharerId = 0;
  bool mono = false;
};

struct MeetingRenderInfo {
  uint32_t width = 0;
  uint32_t height = 0;
  static constexpr uint32_t kMayStartVideo = 1;  // of the participants
  uint32_t startVideoSetting = 0;
  bool hidesNonVideo = false;
  uint32_t leadership = 0;
};

struct MeetingAppInfo {
  static constexpr uint32_t kNoState = 0xFFFFFFFF;

  bool userMeetingToken = false;
  bool envReady = false;
  bool immersiveView = false;
  bool videoFilters = false;
  bool hasVideoFilter = false;
  bool option = false;
  uint32_t state = kNoState;
  bool indicators = false;
  bool maySetIndicators = false;
  uint64_t serverTime = 0;  // milliseconds
  bool collaboration = false;
  bool mayStartCollaboration = false;
  bool mayEndCollaboration = false;
  Text shareInfoAttr;
  bool lvsx = false;
  uint32_t lvsxAccessState = 0;
  uint32_t lvsxMode = 0;  // 0 to 2
};

// An app with access to the meeting's content. Kind 1: each listed participant has let it in; 2: one has, for all.
struct MeetingContentApp {
  uint32_t kind = 0;
  Text appId;
  Text displayName;
  Text iconPath;
  Text extraText1;
  uint32_t appFeatureOptions = 0;
  uint32_t ownerIndex = 0;
  std::vector<Text> extraTexts;
  std::vector<Text> participantUUIDs;
};

struct MeetingAppInvitation {
  uint32_t chatMsgType = 0;
  uint32_t kindWord = 8;
  uint32_t zeroWord = 0;
  uint32_t userId = 0;
  Text appId;
  Text deepLink;
  Text appDisplayName;
  uint32_t number = 0;
  Text invitationUUID;
  uint32_t isImmersive = 0;
  uint32_t renderingNumber = 0;
  uint32_t hasCustomContent = 0;
  std::vector<Text> texts;  // of the dialog, from its message to its picture
  uint32_t alg = 0;
  Text downloadUrl;
  uint64_t generateKey = 0;
  Text notice;
};
