// What leaves the meeting through the module: chat, messages to the main client and to other participants, collaboration.
// And what is shared here.
#include "vExa/core/Log.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

// --- Chat, and messages to the main client

int32_t VexaConfAppDelegate::SendMeetingChatMessage(const Text& message, const Text& sessionId, const Text& threadId,
                                                    uint32_t receiverNodeId, Text& messageId, Text& channelId) {
  constexpr uint32_t kToOne = 3;
  constexpr uint32_t kToAll = 0;
  HostPtr meeting = GetActiveMeeting();
  if (!meeting) return JsError::Failed;
  MeetingChatMessage record;
  record.receiverNodeId = receiverNodeId;
  record.text = message;
  record.threadId = threadId;
  record.delivery = receiverNodeId ? kToOne : kToAll;
  record.sessionId = sessionId;
  if (!Next(meeting, &IMeeting::Chat).Call(&IMeetingChat::Send, record)) {
    const bool hasNoChat = GetGlobalBusinessHelper().Call(&IBusinessHelper::BusinessState) == IBusinessHelper::kNoChat;
    return hasNoChat ? JsError::ChatNotSupported : JsError::Failed;
  }
  messageId = record.messageId;
  channelId = record.channelId;
  return JsError::Ok;
}

Text VexaConfAppDelegate::GetMeetingChatSessionId() {
  return Next(GetActiveMeeting(), &IMeeting::Chat).Call(&IMeetingChat::ReadChat).sessionId;
}

uint32_t VexaConfAppDelegate::GetMeetingChatOption() {
  return Next(GetActiveMeeting(), &IMeeting::Chat).Call(&IMeetingChat::ReadChat).option;
}

bool VexaConfAppDelegate::IsMeetingChatBlocked() {
  constexpr uint32_t kOpen = 1;
  HostPtr chat = Next(GetActiveMeeting(), &IMeeting::Chat);
  return chat && chat.Call(&IMeetingChat::ReadChat).state != kOpen;
}

bool VexaConfAppDelegate::IsMeetingEmailQueryEnabled() { return Info().emailQueryEnabled; }

Text VexaConfAppDelegate::GetMeetingChatChannelId() {
  if (!SelectedItem().chat) return {};
  const MeetingDetailsInfo details =
      Next(GetSelectedMeetingItem(), &IMeetingItem::Details).Call(&IMeetingDetails::ReadDetails);
  return details.chatChannelIds[details.optionSwitches & MeetingDetailsInfo::kFirstChannel ? 0 : 1];
}

bool VexaConfAppDelegate::SendIpcToPt(int32_t messageType, const Text& json) {
  return GetConfMgrAPI().Call(&IKorConfMgrAPI::SendIpcToPt, messageType, json);
}

// --- To other participants

bool VexaConfAppDelegate::SendVexaCmdMessage(uint32_t receiverId, uint32_t channel, const std::map<Text, Text>& message) {
  return GetMeetingApp().Call(&IMeetingApp::SendCommandTo, receiverId, channel, message);
}

bool VexaConfAppDelegate::SendAppInvitationToUser(const VexaShareInfo& invitation, const Text& notice, uint32_t chatMsgType,
                                                  uint32_t userId) {
  const InvitationDialogInfo& dialog = invitation.dialog;
  const ConfUser inRoom = FindUserInNewBO(userId);
  MeetingAppInvitation record;
  record.chatMsgType = chatMsgType;
  record.userId = inRoom ? inRoom.userId : userId;
  record.appId = invitation.appId;
  record.deepLink = invitation.deepLink;
  record.appDisplayName = invitation.appDisplayName;
  record.number = invitation.number;
  record.invitationUUID = invitation.invitationUUID;
  record.isImmersive = invitation.isImmersive;
  record.renderingNumber = invitation.renderingNumber;
  record.hasCustomContent = dialog.custom;
  record.texts = {dialog.messageText,      dialog.primaryButtonText, dialog.secondaryButtonText,
                  dialog.htmlPageTitle,    dialog.deeplinkURL,       dialog.dialogHeading,
                  dialog.dialogButtonText, dialog.thumbnailPath,     invitation.lastText};
  record.alg = invitation.alg;
  record.downloadUrl = invitation.downloadUrl;
  record.generateKey = invitation.generateKey;
  record.notice = notice;
  return GetSelectedAppComponent().Call(&IConfAppComponent::SendInvitation, record);
}

bool VexaConfAppDelegate::UploadMeetingFile(const Text& filePath, uint32_t receiverId, uint32_t target, Text& uploadId) {
  HostPtr component = GetSelectedAppComponent();
  return component && component.Call(&IConfAppComponent::Upload, filePath, receiverId, target, uploadId) == 0;
}

bool VexaConfAppDelegate::RequestVirtualBackgroundDownload(const Text& url, const Text& filePath, uint32_t algorithm,
                                                           uint32_t generateKey, uint32_t senderId, uint32_t myUserId,
                                                           Text& downloadId) {
  HostPtr component = GetSelectedAppComponent();
  return component && component.Call(&IConfAppComponent::Download, url, filePath, algorithm, generateKey, senderId, myUserId,
                                     downloadId) == 0;
}

bool VexaConfAppDelegate::TakeParticipantPhoto(const Text& photoMessage, uint32_t receiverId) {
  return GetConfMgrAPI().Call(&IKorConfMgrAPI::SendPhotoMessage, photoMessage, receiverId);
}

bool VexaConfAppDelegate::NotifyTextToImageDone() {
  HostPtr manager = GetConfMgrAPI();
  manager.Call(&IKorConfMgrAPI::NotifyImageDownloaded);
  return manager.Call(&IKorConfMgrAPI::NotifyImageReady);
}

// --- Collaboration

bool VexaConfAppDelegate::IsCollaborationEnabled() { return App().collaboration; }

// A guest in a breakout room has no app service of the room's own: the rooms themselves answer.
bool VexaConfAppDelegate::GetCollaborationData(uint32_t kind, MeetingCollaborationRecord& record) {
  if (IsInNewBreakoutRoom() && !HasMyAuthFlag()) {
    HostPtr inst = kind ? GetCurrentConfInst() : GetNewBOConfInst();
    if (HostPtr collaboration = Next(inst, &IConfInst::Collaboration)) {
      record = collaboration.Call(&IConfCollaboration::ReadCollaboration);
      return true;
    }
  }
  HostPtr app = GetMeetingApp();
  if (!app) return false;
  record = app.Call(&IMeetingApp::CollaborationData, kind);
  return true;
}

bool VexaConfAppDelegate::UpdateMeetingAttr(const Text& shareInfoAttr) {
  return GetMeetingApp().Call(&IMeetingApp::SetShareInfoAttr, shareInfoAttr);
}

bool VexaConfAppDelegate::SetOrClearMeetingAppRecord(const Text& collaborationAttr, bool clear) {
  HostPtr app = GetMeetingApp();
  return clear ? app.Call(&IMeetingApp::ClearCollaboration) : app.Call(&IMeetingApp::SetCollaboration, collaborationAttr);
}

bool VexaConfAppDelegate::GetMeetingAppSetting(uint32_t selector) {
  const MeetingAppInfo app = App();
  return selector ? app.mayEndCollaboration : app.mayStartCollaboration;
}

bool VexaConfAppDelegate::GetMeetingAppOption() { return App().option; }

// --- Documents of outside services

std::map<uint32_t, CollaborateEntry> VexaConfAppDelegate::GetMeetingAppOwnerMap() {
  return GetMeetingApp().Call(&IMeetingApp::Documents);
}

CollaborateEntry VexaConfAppDelegate::GetMyMeetingAppOwnerEntry(uint32_t& shareSourceId) {
  for (const auto& [source, document] : GetMeetingAppOwnerMap()) {
    if (!IsMyself(GetSharerUserId(source))) continue;
    shareSourceId = source;
    return document;
  }
  return {};
}

uint32_t VexaConfAppDelegate::NotifyMeetingAppUser(uint32_t userId) {
  return GetMeetingApp().Call(&IMeetingApp::NotifyDocumentUser, GetFirstShareSourceOfUser(userId));
}

bool VexaConfAppDelegate::RequestThirdPartyDocCollaborationCredentials(uint32_t shareSourceId,
                                                                       const std::vector<uint32_t>& nodeIds) {
  return GetMeetingApp().Call(&IMeetingApp::RequestDocumentCredentials, shareSourceId, nodeIds);
}

bool VexaConfAppDelegate::NotifyThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId,
                                                                      const std::vector<uint32_t>& nodeIds,
                                                                      const Text& documentUrl, bool granted,
                                                                      const Text& reason) {
  return GetMeetingApp().Call(&IMeetingApp::SendDocumentGrant, shareSourceId, nodeIds, documentUrl, granted, reason);
}

// --- Sharing

bool VexaConfAppDelegate::CanShareApp() {
  constexpr uint32_t kNoApps = 3;
  if (!IsWebinar()) return true;
  HostPtr share = Next(GetActiveMeeting(), &IMeeting::MeetingShare);
  return share && share.Call(&IMeetingShare::ReadShare).state != kNoApps;
}

bool VexaConfAppDelegate::IsAnyoneSharing() { return !Share().sources.empty(); }
bool VexaConfAppDelegate::IsSharingComputerAudio() { return Share().mySoundAlone; }
bool VexaConfAppDelegate::IsScreenShareRunning() { return Share().myScreen; }

bool VexaConfAppDelegate::IsUserSharing(uint32_t userId) {
  if (IsMyself(userId)) return Share().myScreenHasSound;
  return Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::HasUserSound, userId);
}

// A user's ids in the rooms of a meeting differ in the low ten bits only.
bool VexaConfAppDelegate::IsActiveSharer(uint32_t userId) {
  constexpr int kRoomBits = 10;
  const uint32_t sharer = Share().soundSharerId;
  return sharer && (sharer ^ userId) >> kRoomBits == 0;
}

uint32_t VexaConfAppDelegate::GetShareCount() {
  const MeetingShareInfo share = Share();
  return share.count + (share.myScreen && !share.mySoundAlone ? 1 : 0);
}

bool VexaConfAppDelegate::SetShareAudioMono(bool mono) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::SetMono, mono);
}

bool VexaConfAppDelegate::GetShareAudioMono(bool& mono) {
  HostPtr share = Next(GetActiveMeeting(), &IMeeting::MeetingShare);
  if (!share) return false;
  mono = share.Call(&IMeetingShare::ReadShare).mono;
  return true;
}

// While an outsider is in a breakout room, the room itself knows; else the meeting.
bool VexaConfAppDelegate::IsShareWithApp() {
  if (IsInNewBreakoutRoom() && !HasMyAuthFlag())
    if (HostPtr share = Next(GetNewBOConfInst(), &IConfInst::Share)) return share.Call(&IConfShareTest::IsSharedWithApps);
  return Share().withApps;
}

bool VexaConfAppDelegate::GetSharerParticipantUUID(uint32_t userId, Text& participantUUID) {
  ConfUser user = GetCurrentUserById(userId);
  if (!user) user = FindUserInList(Next(GetGreenRoomConfInst(), &IConfInst::Users), {.userId = userId});
  if (!user) return false;
  participantUUID = user.participantUUID;
  return true;
}

uint32_t VexaConfAppDelegate::GetSharerUserId(uint32_t shareSourceId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::UserOfSource, shareSourceId);
}

uint32_t VexaConfAppDelegate::GetShareIdBySource(uint32_t source) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::ShareIdOf, source);
}

uint32_t VexaConfAppDelegate::GetSharerUserIdBySource(uint32_t source) {
  return GetSharerUserId(GetShareIdBySource(source));
}

uint32_t VexaConfAppDelegate::GetFirstShareSourceOfUser(uint32_t userId) {
  const std::vector<uint32_t> sources =
      Next(GetActiveMeeting(), &IMeeting::MeetingShare).Call(&IMeetingShare::SourcesOf, userId);
  return sources.empty() ? 0 : sources.front();
}

// --- The picture of the meeting

bool VexaConfAppDelegate::HasVideoFilter() { return App().hasVideoFilter; }
bool VexaConfAppDelegate::IsImmersiveViewOn() { return App().immersiveView; }
uint32_t VexaConfAppDelegate::GetImmersiveViewCutout() { return GetConfMgrAPI().Call(&IKorConfMgrAPI::ImmersiveCutout); }

bool VexaConfAppDelegate::GetRenderSize(uint32_t& width, uint32_t& height) {
  HostPtr render = Next(GetActiveMeeting(), &IMeeting::Render);
  if (!render) return false;
  const MeetingRenderInfo info = render.Call(&IMeetingRender::ReadRender);
  width = info.width;
  height = info.height;
  return true;
}

bool VexaConfAppDelegate::IsLeaderShipModeOn() {
  return Next(GetActiveMeeting(), &IMeeting::Render).Call(&IMeetingRender::ReadRender).leadership != 0;
}

HostPtr<IMediaPipe> VexaConfAppDelegate::GetMediaPipe() { return Next(GetSelectedVideoObject(), &IConfVideo::MediaPipe); }

bool VexaConfAppDelegate::IsAskToStartVideoDisallowed() {
  HostPtr control = Next(GetActiveMeeting(), &IMeeting::VideoControl);
  return control && control.Call(&IMeetingVideoControl::VideoControlState) == 0;
}

bool VexaConfAppDelegate::SetUserAudioValue(uint32_t userId, uint32_t reserved, float volume) {
  return GetSelectedAudioObject().Call(&IConfAudio::SetUserVolume, userId, reserved, volume);
}

bool VexaConfAppDelegate::GetSelectedItemName(Text& name) {
  HostPtr selection = Next(GetCurrentConfInst(), &IConfInst::Selection);
  if (!selection) return false;
  const int32_t index = selection.Call(&IConfSelection::SelectedIndex);
  if (index < 0) return false;
  name = selection.Call(&IConfSelection::NameAt, index);
  return true;
}

// --- Telemetry, and the apps with access to the meeting's content

bool VexaConfAppDelegate::SendTelemetryEvent(const VBTelemetryEvent& event) {
  return GetMeetingInfo().Call(&IMeetingInfo::SubmitTelemetry, event);
}

void VexaConfAppDelegate::UpdateUserAuthorizerUserName(uint32_t instanceIndex, std::vector<LvsxAANAppInfo>& apps) {
  enum Kind : uint32_t { kPerParticipant = 1, kForAll = 2 };
  enum InfoKind : uint32_t { kInfoForAll = 2, kInfoOfParticipant = 3 };
  const std::vector<MeetingContentApp> instances = GetMeetingApp().Call(&IMeetingApp::ContentApps);
  if (instanceIndex >= instances.size()) return;
  const MeetingContentApp& app = instances[instanceIndex];
  LvsxAANAppInfo info;
  info.appId = app.appId;
  info.displayName = app.displayName;
  info.iconPath = app.iconPath;
  info.extraText1 = app.extraText1;
  info.extraTexts = app.extraTexts;
  info.appFeatureOptions = app.appFeatureOptions;
  if (app.kind == kForAll) {
    info.infoKind = kInfoForAll;
    info.ownerIndex = app.ownerIndex;
    apps.push_back(info);
  }
  if (app.kind != kPerParticipant) return;

  info.infoKind = kInfoOfParticipant;
  for (const Text& uuid : app.participantUUIDs) apps.push_back(AddAuthorizer(info, uuid));
}

// Who lets the app read the meeting: an attendee, or another participant, who may be a bot that stands for a person.
LvsxAANAppInfo VexaConfAppDelegate::AddAuthorizer(LvsxAANAppInfo app, const Text& participantUUID) {
  ConfWebinarAttendee attendee;
  if (IsWebinar()) attendee = Next(GetCurrentConfInst(), &IConfInst::QA).Call(&IConfQA::AttendeeByUUID, participantUUID);
  uint32_t userId = 0;
  if (attendee) {
    app.ownerName = attendee.name;
    app.ownerIndex = attendee.nodeId;
  } else if (GetUserByParticipantUUID(participantUUID, app.ownerName, userId)) {
    app.ownerIndex = GetMainMeetingNodeIdByUserId(userId);
  }
  const ConfUser user = PickConfInstByUser({.participantUUID = participantUUID});
  if (user.isBot) app.extraText2 = GetBotRelatedUserName(user.nodeId);
  Log(kLogInfo, "UpdateUserAuthorizerUserName")
      << ", pUser : " << static_cast<bool>(user) << ", screenName : " << LengthForLog(app.extraText2);
  return app;
}

void VexaConfAppDelegate::WriteLvsxDiagLogToMeeting(const Text& tag, const Text& line) {
  GetCurrentConfInst().Call(&IConfInst::WriteLvsxDiag, tag, line);
}

}  // namespace quol_apps
