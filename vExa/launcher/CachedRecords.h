// The records that the data cache keeps for an app in a running environment, and what the launcher hands around.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/KorString.h"
#include "platform/Time.h"
#include "vExa/core/LivePages.h"
#include "vExa/meeting/MeetingRecords.h"

namespace quol_apps {

// An app's token. Only the marketplace's own reply sets `expiry`; the other times come from the token itself.
struct VexaAppTokenInfo {
  Text token;
  Kor::Time expireTime;
  int64_t expireTimeFromServer = 0;  // seconds since 1970
  Kor::Time expiry;
};
// More than 180 seconds of its life remain.
bool IsAppTokenValid(const VexaAppTokenInfo& info);

// The lab app at this index hears of changes to the user, and its links to other hosts open in the system's browser.
inline constexpr int32_t kUserProfileLabApp = 18;

// Bits of the marketplace's "collaborate_feature_option".
enum CollaborateFeatureOption : int64_t {
  kMayShareScreen = 1,
  kCollaborateOption2 = 2,  // a collaboration carries it as kCollaborationAppOption
  kNeedsNoConfirmation = 4,
  kCountsAsConfirmed = 8,
};

// The "features" of an app's context.
struct VexaAppFeatureInfo {
  int32_t enablePushApp = 0;
  int32_t webinar = 0;
  int32_t startCollaborateV2 = 0;
  int32_t endCollaborateV2 = 0;
  int64_t collaborateFeatureOption = 0;  // CollaborateFeatureOption
  int64_t featureOption = 0;             // AppFeatureOption
};

// An app of the meeting that is connected with its instance in the main client.
struct VexaConnectStatus {
  enum State : int32_t { kNotConnected = 0, kConnected = 1, kPending = 2 };

  Text appId;
  Text sourceId;  // the web view of one of `sources`, which hears a message first
  Text targetId;  // the web view of the page in the main client
  Text currentUrl;
  int32_t state = kNotConnected;
  int32_t closed = 0;  // its page is gone, the connection stays
  // The pages of the meeting that have asked to connect. In the meeting: whether each has heard that it is connected. In the
  // main client always true, and the pages are known by their web views alone.
  std::map<PageRef, bool> sources;
  void KeepWaitingSources() {
    std::erase_if(sources, [](const auto& source) { return source.second; });
  }
};

// How the app came to be opened, as its page may ask.
struct VexaLaunchAction {
  Text action;
  Text invitationId;
};

// The chat or phone conversation from which an app was opened.
struct VexaChatContext {
  Text session_id;
  Text message_id;
  Text thread_id;
  Text of;  // what opened the app
  Text action_id;
  Text trigger_id;
  Text passThroughText7;  // open parameters 7 and 8, carried along
  Text passThroughText8;
  Text typ;  // the kind of conversation, as pages know it
  std::vector<Text> allowedDomains;
  Text phone_sms_extension;
  Text link;  // the hovered link
  uint32_t meetingUserNodeId = 0;
  bool isE2EChat = false;
  Text customPayload;
};

// Where a rendering context draws.
enum class RenderingMode : uint32_t { None = 0, Immersive = 1, Camera = 2 };

// The shape in which a scene shows people. kPerson: without their surroundings.
struct CutoutCode {
  enum : uint32_t { kNone, kPerson, kRectangle, kCircle, kSquare, kVerticalRectangle, kStandard };
};

// The word that pages know a cutout by; null for none.
constexpr const char* CutoutWord(uint32_t cutout) {
  constexpr const char* kWords[] = {nullptr, "person", "rectangle", "circle", "square", "verticalRectangle", "standard"};
  return cutout <= CutoutCode::kStandard ? kWords[cutout] : nullptr;
}

// An app whose page draws into the meeting's picture.
struct RenderedAppRecord {
  Text webviewId;           // of the app's page
  Text renderingWebviewId;  // of the page that draws, once it is open
  RenderingMode mode = RenderingMode::None;
  uint32_t cutout = CutoutCode::kNone;
};

// The user of a room system, for whom apps open in this client.
struct QHAccessInfo {
  Text userId;
  Text meetingToken;
  uint32_t isInMeeting = 0;
  std::map<Text, Text> headers;
};

// The status of a live-stream app that waits for the app's name.
struct PendingLvsxStatus {
  Text appId;
  uint32_t status = 0;
};

// The file on which the meeting collaborates.
struct FileCollaborationInfo {
  Text fileUrl;
  Text fileName;
  Text appName;
  std::map<Text, Text> granted;  // e-mail address to the document's address
  std::map<Text, Text> denied;   // e-mail address to the reason
  std::vector<MeetingInviteeInfo> invitees;

  // For a new collaboration; the invitees stay.
  void Clear() {
    fileUrl = fileName = appName = {};
    granted.clear();
    denied.clear();
  }
};

// The package of an app as it lies on the disk.
struct LocalResourceVersionInfo {
  uint64_t version = 0;
  Text sha256;
  Text indexFileName;
};

// An attribute of an app in the meeting, on its way to the marketplace.
struct MeetingAttrToServerStruct {
  Text appId;
  Text uuid;          // of the collaboration or the invitation that it announces
  uint32_t kind = 0;  // a VexaMeetingAttrType
  uint32_t number = 0;
  Text entry;            // what the participants' clients read
  Text mainMeetingUUID;  // from a breakout room: the room's own UUID; else empty
  Text messageText;
};

}  // namespace quol_apps
