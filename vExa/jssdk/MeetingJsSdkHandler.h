// The page APIs that act on the meeting. A file is named by its ending here: "View.cpp" is MeetingJsSdkHandlerView.cpp.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <source_location>
#include <vector>

#include "vExa/core/RunLoopTimer.h"
#include "vExa/core/TempFile.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/BOAdapter.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

struct MeetingParticipantInfo;
struct VexaImageParas;

class MeetingJsSdkHandler final : public Kor::CTimerProc {
 public:
  MeetingJsSdkHandler() = default;
  ~MeetingJsSdkHandler();

  // Context.cpp; what a page only reads stands there as a table.
  Body j2cReadMeeting, j2cCloudRecording, j2cQxGetUserInfoMeetingToken;
  // Summary.cpp
  Body j2cQxSetMeetingSummaryStatus, j2cQxGetMeetingSummaryStatus, j2cQxSetMeetingQueryStatus, j2cQxGetMeetingQueryStatus,
      j2cQxSetMeetingQueryPrivilegeSetting, j2cQxGetMeetingQueryPrivilegeSetting, j2cQxMyMeetingQueryPrivileges;
  // Participants.cpp
  Body j2cGetMeetingParticipants, j2cSetScreenName, j2cSetParticipantScreenName, j2cAllowParticipantToRecord,
      j2cGetMeetingParticipantsEmail, j2cRemoveParticipant, j2cSendKeypadControls, j2cQxGetMeetingInviteesDetails;
  // WaitingRoom.cpp
  Body j2cGetWaitingRoomState, j2cSetWaitingRoomState, j2cPutParticipantToWaitingRoom, j2cAdmitParticipantFromWaitingRoom,
      j2cGetWaitingRoomParticipants, j2cRemoveWebinarAttendees, j2cAllowAttendeesToSpeak, j2cDisallowAttendeesToSpeak,
      j2cQxPromoteToPanelist, j2cQxChangeToAttendee;
  // ParticipantMedia.cpp
  Body j2cToggleParticipantMediaAudio, j2cToggleParticipantMediaVideo, j2cSetIncomingParticipantAudioState,
      j2cGetIncomingParticipantAudioState, j2cTakeMyPhoto, j2cTakeParticipantPhoto;
  // MyMedia.cpp
  Body j2cGetVideoState, j2cSetVideoState, j2cGetAudioState, j2cSetAudioState, j2cSetVideoMirrorEffect, j2cListCameras,
      j2cSetCamera, j2cShareComputerAudio, j2cGetVideoSettings, j2cSetVideoSettings, j2cGetAudioSettings,
      j2cSetAudioSettings, j2cBroadcastVoiceToBreakoutRooms, j2cSetVideoFilter, j2cDeleteVideoFilter;
  // Backgrounds.cpp
  Body j2cSetVirtualBackground, j2cRemoveVirtualBackground, j2cGetVirtualBackgrounds, j2cGetVirtualBackgroundData,
      j2cGetCurrentVirtualBackground, j2cDeleteVirtualBackground, j2cAddVirtualBackground, j2cShareVirtualBackground,
      j2cGetSharedBackground, j2cQxLogVirtualBackgroundTelemetry, j2cSetVirtualForeground, j2cRemoveVirtualForeground;
  // Lvsx.cpp
  Body j2cStartLVSX, j2cStopLVSX, j2cPauseLVSX, j2cResumeLVSX, j2cGetLVSXStatus;
  // Layers.cpp
  Body j2cRunRenderingContext, j2cCloseRenderingContext, j2cDrawImage, j2cClearImage, j2cDrawParticipant,
      j2cClearParticipant, j2cDrawWebView, j2cClearWebView, j2cDrawScreen, j2cClearScreen;
  // View.cpp
  Body j2cSetMeetingView, j2cGetMeetingView, j2cGetGalleryPage, j2cSetGalleryPage, j2cGetGalleryOrderList;
  // Reactions.cpp
  Body j2cSetFeedbackReaction, j2cSetEmojiReaction, j2cRemoveFeedbackReaction, j2cRemoveAllFeedbackReactions,
      j2cGetEmojiConfiguration;
  // Indicators.cpp
  Body j2cSetDynamicIndicator, j2cExtendDynamicIndicator, j2cGetDynamicIndicator, j2cRemoveDynamicIndicator,
      j2cSetDynamicIndicatorStyle;
  // Collaboration.cpp
  Body j2cStartCollaborate, j2cEndCollaborate, j2cJoinCollaborate, j2cLeaveCollaborate, j2cStartCollaborateSidecar,
      j2cEndCollaborateSidecar, j2cQxConfirmCollaborate, j2cQxSystemBrowserCollaboration, j2cQxGetCollaborateButtonState,
      j2cQxSetCollaborateButtonState, j2cGetCollaborateContext, j2cQxStartFileScreenShare, j2cQxStartFileCollaboration,
      j2cQxAddParticipantToCollaboration;
  // Invitations.cpp
  Body j2cShareApp, j2cSendAppInvitationToMeetingOwner, j2cSendAppInvitation, j2cSendAppInvitationToAllParticipants,
      j2cPromptShareScreen, j2cStopShareScreen, j2cShowMeetingInvitationDialog, j2cSendMessage;
  // Spotlight.cpp
  Body j2cAddParticipantPins, j2cRemoveParticipantPins, j2cAddParticipantSpotlight, j2cRemoveParticipantSpotlights,
      j2cGetParticipantSpotlights;
  // Window.cpp
  Body j2cExpandApp, j2cConnect, j2cQxHideWebview, j2cQxDiscoverApps, j2cQxPromptLogin;

  BOAdapter& BreakoutRooms() { return mBOAdapter; }

  // What runs afterwards, once the user has agreed or the host has carried the call out. Each stands with its API's body.
  Body FinishSetCamera, FinishListCameras, FinishMirrorMyVideo, FinishVideoSettings, FinishAudioSettings,
      FinishDeleteVideoFilter, FinishShareApp, FinishInviteEverybody, FinishClearImage, FinishDrawParticipant,
      FinishAddParticipantSpotlight, FinishScreenName, FinishAllowParticipantToRecord, FinishParticipantsEmail,
      FinishWaitingRoomState, FinishWaitingRoomMove, FinishParticipantMediaAudio, FinishParticipantMediaVideo,
      FinishIncomingParticipantAudioState;

  // The meeting is over for the module: everything that waited for it goes, unanswered where the page is gone too.
  void Cleanup();
  // The call has ended: whatever was put aside for it goes.
  void ForgetCall(const Text& requestId, int32_t code);
  void OnSignOff() {
    mCameraRequests.clear();
    mCollaborateWishes.clear();
    mSpotlightRequests.clear();
    mSpotlightTimer.Stop();
  }

  // Spotlights that wait until the meeting follows the host's video order. A call that is taken out of the queue fails.
  void HandlePendingSpotlightReq();
  void ClearPendingSpotlightRequests();
  void RemovePendingSpotlightRequests(const Text& appId, const Text& webviewId);

  // The app's collaboration starts: with what the page asked for in the call that the user allowed, else with the defaults.
  CollaborateRequest TakeCollaborateRequest(const Text& appId);
  // An invitation to collaborate closes after two minutes, unless the collaboration has started by then.
  void AddCollaborateInvitationTimer(const Text& appId);
  void RemoveCollaborateInvitationTimer(const Text& appId);
  bool HasCollaborateInvitationTimer(const Text& appId) const;

  // The user may never send the invitation that the picture is for. Then it goes with the meeting, or makes room for later
  // ones of the app.
  void AddInvitationThumbnail(const Text& appId, TempFilePtr picture);

  // Whom the app may invite, as bits; 0 for nobody.
  uint32_t CanSendAppInvitation(const Text& appId) const;
  // Asks the main client to open the calling app and connect it with this page. False when the message was not sent.
  bool ConnectWithAppInPT(const J2CAPIInfo& call);
  // {"languages": [...]}; a page API's code when there are none to tell.
  int32_t GetMeetingLanguages(Text& json) const;
  // The word that pages know a view by; empty for a view that they don't.
  static Text GetMeetingViewName(uint32_t view);

  // 0 when my video can be started or stopped now.
  static int32_t CheckToggleMyVideo(ConsentItem startOrStop);
  static bool GetParticipantList(std::vector<MeetingParticipantInfo>& participants);
  static Text BuildParticipantListJson(const std::vector<MeetingParticipantInfo>& participants, bool withAvatar);

 private:
  struct PendingCameraRequest {
    Text deviceId;
    bool save = true;
    bool mirror = false;
  };
  void OnTimer(uint64_t, uint64_t, void* timer, uint64_t) override;
  bool TrySpotlightUser(const PendingSpotlightRequest& request, int32_t& code);
  bool TakeSpotlightRequest(const Text& requestId);
  void DropSpotlightRequests(const std::vector<Text>& requestIds);

  std::map<Text, PendingCameraRequest> mCameraRequests;  // by request id, until the user has answered
  std::vector<PendingSpotlightRequest> mSpotlightRequests;
  RunLoopTimer mSpotlightTimer;  // runs until the meeting follows the host's video order
  struct CollaborateWishes {
    Text requestId;  // of the page's call
    Text appId;
    CollaborateRequest request;
  };
  std::vector<CollaborateWishes> mCollaborateWishes;  // a client may answer the call before it starts the collaboration
  std::map<Text, RunLoopTimer> mInvitationTimers;     // by app id
  std::map<Text, std::deque<TempFilePtr>> mInvitationThumbnails;  // by app id
  BOAdapter mBOAdapter;
};

// The meeting's JS handler; null while there is no core.
MeetingJsSdkHandler* GetMeetingJsSdkHandler();

// The participant whom a page names by "participantUUID", or by the old "participantId". False when it names nobody.
struct NamedParticipant {
  uint32_t userId = 0;
  bool byOldId = false;
};
bool ReadParticipant(const CallArgs& args, NamedParticipant& participant);
// A page that still uses the old id is told so with its answer. Takes and gives what the body returns.
Answered WarnOfOldId(ApiCall& call, bool byOldId, Answered answered);

// Fails the call, and says why in the log.
Answered RefuseCall(ApiCall& call, const char* method, int32_t code, const char* reason,
                    std::source_location from = std::source_location::current());

bool IsHostOrCoHost();

// The image that a page shows, and for how long.
bool ParseJ2CDrawImageParas(const ApiCall& call, VexaImageParas& image);

// The word that pages know a participant's role by; `role` is the meeting's number.
const char* GetRoleWord(uint32_t role);

// My own media, as the meeting has them. False without a meeting.
bool GetMyVideoState(bool& isOn, bool& hasCamera);
bool GetMyAudioState(bool& isMuted, bool& isConnected);  // without connected audio I count as muted
bool IsVirtualForegroundApiDisabled();

}  // namespace quol_apps
