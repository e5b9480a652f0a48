// What the module asks the meeting for, and what it hands to it.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/KorString.h"
#include "platform/meeting/HostRecords.h"

namespace quol_apps {

struct MeetingRole {
  enum : uint32_t { kOther, kHost, kCoHost, kPanelist };
  static bool IsHostOrCoHost(uint32_t role) { return role == kHost || role == kCoHost; }
};

inline constexpr uint32_t kEverybodyButMe = 1;               // whom GetParticipantList lists
inline constexpr uint32_t kNoFeedback = 0, kRaisedHand = 1;  // of a participant's feedback values

// What I may offer to others: the bits of GetMyAppActionMask.
struct AppActionMask {
  enum : uint32_t {
    kOpenForEverybody = 1,
    kInviteAnybody = 2,
    kInviteHosts = 4,
    kInviteInWebinar = 8,
    kInviteAnybodyInWebinar = 16,
    kAlsoInviteAnybodyInWebinar = 32,  // only a delegate of the client's own sets it
    kNobodyElseHere = 64,
  };
};

struct MeetingParticipantInfo {
  Text screenName;
  uint32_t userId = 0;  // a webinar attendee's node id
  Text participantUUID;
  Text role;  // the word that pages read; whoever composes the list fills it in
  uint32_t isAttendee = 0;
  float audioLevel = 0;  // 1.0 while the participant is heard, else 0.0
  uint32_t videoOn = 0;
  uint32_t hasVideoSource = 0;
  Text avatarUrl;
};

struct MeetingUserInfo {
  uint32_t userId = 0;
  Text participantUUID;
  Text screenName;
};

struct MeetingInviteeInfo {
  Text encryptedEmail;
  Text email;
  Text confUserId;
  uint32_t isScheduledUser = 0;  // invited with the meeting, not added later
  bool isUnconfirmed = false;    // the participant has named the address, and no page has let him in with it yet

  bool operator==(const MeetingInviteeInfo&) const = default;
};

struct WaitingRoomParticipant {
  Text participantUUID;
  Text screenName;

  bool operator==(const WaitingRoomParticipant&) const = default;
};

struct CameraDeviceRecord {
  Text deviceId;
  Text deviceName;
};

struct AudioDeviceRecord {
  Text deviceId;
  Text deviceName;
  Text text3;
  uint64_t isSelected = 0;
  uint64_t value = 0;
};

struct VirtualBackgroundItem {
  Text id;
  Text name;
  Text type;  // "image", "video" or empty
  uint32_t uploadedByAdmin = 0;
  uint32_t isBlur = 0;  // only of the current background: it is the blur
  uint32_t isNone = 0;  // only of the current background: there is none
  int64_t lastSet = 0;
  int64_t orderKey = 0;
};

// The options of breakout rooms. Those without a name are the classic rooms' own and are handed back as they came.
struct BreakoutRoomConfig {
  uint32_t moveIntoRooms = 0;
  uint32_t allowReturn = 0;
  uint32_t countDown = 0;  // seconds
  uint32_t closes = 0;
  uint32_t word5 = 0;
  uint32_t closeAfter = 0;  // seconds
  uint32_t allowChoose = 0;
  uint32_t word8 = 0;
  uint32_t moveBackIntoMain = 0;

  bool operator==(const BreakoutRoomConfig&) const = default;
};

// What became of rooms of the new kind that a page may be waiting for.
enum class BreakoutRoomsReport { Created, NotCreated, Added, NotAdded, Renamed };

// What happened to the breakout rooms.
struct BreakoutRoomChangeRecord {
  enum Type : uint32_t { kCreated = 1, kConfigured, kUpdated, kAssigned, kJoined, kLeft, kOpened, kClosed };
  enum SubType : uint32_t { kNone = 0, kAdded, kDeleted, kRenamed };

  uint32_t changeType = 0;
  uint32_t subType = 0;                // of kUpdated
  Text roomId;                         // of kAssigned, kJoined, kLeft
  std::vector<Text> roomIds;           // of kCreated and kUpdated
  std::vector<Text> participantUUIDs;  // of kAssigned, kJoined, kLeft
};

struct QueryPrivilegeSetting {
  int32_t id = 0;
  Text description;
  Text notice;

  bool operator==(const QueryPrivilegeSetting&) const = default;
};

struct ScreenDrawRecord {
  int32_t x = 0;
  int32_t y = 0;
  int32_t width = 0;
  int32_t height = 0;
  int32_t zIndex = 1;
  int32_t radius = 30;
  bool fill = false;
};

// What an invitation to an app shows. `custom` is set when the page gave any of the texts.
struct InvitationDialogInfo {
  uint32_t custom = 0;
  Text messageText;
  Text primaryButtonText;
  Text secondaryButtonText;
  Text htmlPageTitle;
  Text deeplinkURL;
  Text dialogHeading;
  Text dialogButtonText;
  Text thumbnailPath;  // a local file; uploaded into the chat before the invitation is sent
};

// To whom an invitation goes.
enum ChatMsgType : uint32_t { kChatEveryone = 0, kChatPanelists = 1, kChatAttendees = 2, kChatParticipants = 3 };

// An app as it is offered to others in the meeting's chat.
struct VexaShareInfo {
  Text appId;
  Text deepLink;
  Text appDisplayName;
  uint32_t number = 0;  // 1 in every invitation
  Text invitationUUID;
  uint32_t isImmersive = 0;
  uint32_t renderingNumber = 0;
  InvitationDialogInfo dialog;
  // Where the uploaded thumbnail is.
  uint32_t alg = 0;
  Text downloadUrl;
  uint64_t generateKey = 0;
  Text lastText;
};

// One app that one participant lets stream the meeting.
struct LvsxAppRecord {
  Text appId;
  Text displayName;
  uint32_t appFeatureOptions = 0;
  uint32_t status = 0;
  int64_t updateTime = 0;  // microseconds since 1970
  uint32_t appInstId = 0;  // 0: not known yet
  uint32_t instId = 0;
  uint32_t ownerIndex = 0;
  uint32_t startFlag = 0;
  Text ownerName;
  Text iconPath;
  uint32_t infoKind = 0;  // 1 streams; 2, 3 and 4 have access to content
  std::vector<Text> extraTexts;
  Text extraText1;
  Text extraText2;
};

// The same as the meeting's window lists it.
struct LvsxAANAppInfo {
  Text appId;
  Text displayName;
  uint32_t appFeatureOptions = 0;
  uint32_t ownerIndex = 0;
  uint32_t status = 0;
  Text ownerName;
  Text iconPath;
  uint32_t infoKind = 0;
  std::vector<Text> extraTexts;
  Text extraText1;
  Text extraText2;
  uint32_t accessFlag = 0;
  Text link;
};

}  // namespace quol_apps
