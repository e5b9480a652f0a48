// Using an app together, sharing it, and inviting to it. All participants learn of it through attributes of the meeting,
// which the marketplace has to accept first.
#include <algorithm>
#include <sstream>

#include "platform/Convert.h"
#include "platform/FileName.h"
#include "platform/MessageQueue.h"
#include "platform/meeting/ConfManager.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// Whom a push, or its end, is meant for.
enum Audience : uint32_t { kNotTold = 0, kAttendees = 1, kAll = 15 };

constexpr int32_t kRefusedByMeeting = -1;  // in place of the marketplace's code, which has accepted the attribute

// "app-id flags;"
void ParseCollaborationAttrEntry(const Text& text, Text& appId, uint32_t& flags) {
  // Reads back what FormatMeetingAttrEntry writes. A part that is missing leaves its output as the
  // caller set it, so callers initialize both beforehand.
  std::istringstream words(text.Str());
  std::string app, number;
  if (!(words >> app)) return;
  appId = app;
  if (!(words >> number)) return;
  // Cuts the closing semicolon and whatever follows the digits: "5;" has its first other character
  // at 1 and becomes "5". If there are only digits, find_first_not_of gives npos and the minimum
  // keeps the whole length.
  number.resize(std::min(number.find_first_not_of("0123456789"), number.size()));
  Kor::StringToUInt(number, flags);
}

uint32_t GetInvitedUserCount(uint32_t target) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return 0;
  size_t count = meeting->GetParticipantList(kEverybodyButMe, {}).size();
  if (target == kChatEveryone && meeting->IsWebinar() && !meeting->IsWebinarAttendee())
    count += meeting->GetMeetingOptionValue();
  return static_cast<uint32_t>(count);
}

// The invited learn how the app draws into the meeting's picture, but not where a file lies on this computer.
VexaShareInfo BuildInvitationMessage(VexaShareInfo invitation) {
  // The parameter is a copy, so the caller's invitation keeps its path and can still have the
  // picture deleted.
  invitation.dialog.thumbnailPath = {};
  // Both drawing fields are overwritten from the cache, whatever the invitation carried before.
  const RenderedAppRecord drawing = Cache()->GetRenderingContext(invitation.appId);
  invitation.isImmersive = drawing.mode == RenderingMode::Immersive;
  invitation.renderingNumber = drawing.cutout;
  return invitation;
}

}  // namespace

// App "abc" with flags 5 gives "abc 5;". The space and the semicolon are what
// ParseCollaborationAttrEntry splits at, so the two must change together.
Text FormatMeetingAttrEntry(const Text& appId, uint32_t flags) { return appId + " " + Kor::UInt64ToString(flags) + ";"; }

// A suppressed record becomes an empty entry. Otherwise the order is fixed: kind 4, app "abc",
// pusher 7, closer 0 and last number 0 give "4 abc 7 0 0;".
Text FormatShareInfoAttrEntry(const VexaShareInfoAttr& attr) {
  if (attr.suppressed) return {};
  Text entry;
  entry.Format("%u %s %u %u %u;", attr.kind, attr.appId.c_str(), attr.pusherId, attr.closerId, attr.lastNumber);
  return entry;
}

// --- What the meeting says of itself

VexaCollaborationData VexaServiceHelperConf::ParseCollaborationData(const MeetingCollaborationRecord& record) {
  // The app and its flags come out of the record's text, the rest from its fields. With an empty
  // text, appId and feature keep their defaults, which GetCollaborationData then treats as no
  // collaboration.
  VexaCollaborationData data;
  data.actorId = record.actorId;
  data.contentActorId = record.contentActorId;
  data.hasContent = record.numbers[1];
  data.number2 = record.numbers[2];
  data.number3 = record.numbers[3];
  ParseCollaborationAttrEntry(record.text, data.appId, data.feature);
  // The actors' ids are masked in the log; only the app and its flags are written out.
  Log(kLogTrace, "ParseCollaborationData") << ", actorId:" << kMasked << ", contentActorId:" << kMasked
                                           << ", appId:" << data.appId << ", feature:" << data.feature;
  return data;
}

bool VexaServiceHelperConf::GetCollaborationData(uint32_t kind, VexaCollaborationData& data) {
  ModuleLock::Hold hold;
  // Cleared first so that a failure doesn't leave the caller with an earlier answer.
  data = {};
  MeetingCollaborationRecord record;
  if (!Meeting() || !Meeting()->GetCollaborationData(kind, record)) return false;
  data = ParseCollaborationData(record);
  Log(kLogInfo, "GetCollaborationData") << ", collaborationFeature " << data.feature;
  // A record without an app id counts as no collaboration, although its other fields are already
  // in data by then.
  return !data.appId.IsEmpty();
}

bool VexaServiceHelperConf::GetAnyCollaborationData(uint32_t& kind, VexaCollaborationData& data) {
  kind = kCollaborationHere;
  if (GetCollaborationData(kCollaborationHere, data)) return true;
  if (!GetCollaborationData(kCollaborationOfMainMeeting, data)) return false;
  kind = kCollaborationOfMainMeeting;
  return true;
}

// Reads the text held in the cache and doesn't ask the meeting.
bool VexaServiceHelperConf::GetShareInfoMeetingAttr(VexaShareInfoAttr& attr) {
  ModuleLock::Hold hold;
  return ParseVexaShareInfoAttr(Cache()->GetShareInfoMeetingAttr(), attr);
}

bool VexaServiceHelperConf::IsAppInCollaborationList(const Text& appId) {
  return Cache()->mAppFeatures.Get(appId, Env()).startCollaborateV2 != 0;
}

// Asks about the meeting, its app service and the user, not about an app. CanCollaborate is the
// check for one app, and it doesn't look at the service state, the token or the user's record, so
// neither can stand in for the other.
bool VexaServiceHelperConf::IsCollaborateSupported() {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  return meeting && !meeting->IsWebinar() && meeting->IsCollaborationEnabled() &&
         meeting->GetMeetingAppServiceState() == VexaEnableState::kEnable && meeting->IsUserMeetingTokenEnabled() &&
         Cache()->GetUserRecord(Env())->Has(VexaUserRecord::kCollaboration);
}

bool VexaServiceHelperConf::CanCollaborate(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  IConfAppDelegate* meeting = Meeting();
  return meeting && IsRunningEnvReady() && IsAppInCollaborationList(app) && !meeting->IsWebinar() &&
         meeting->IsCollaborationEnabled();
}

uint32_t VexaServiceHelperConf::GetMyCollaborationRole() {
  ModuleLock::Hold hold;
  enum Role : uint32_t { kNone = 0, kStarter = 1, kStarterWithOption = 2 };
  VexaCollaborationData data;
  uint32_t starter = 0;
  // There is no role without content, even when an app is named in the record.
  if (!GetCollaborationData(kCollaborationHere, data) || !data.hasContent) return kNone;
  IConfAppDelegate* meeting = Meeting();
  // The content's actor id isn't compared with mine directly: the starter is first looked up among
  // the user attributes under that id, then checked against myself.
  if (!meeting || !GetConfInstUserAttr(meeting->GetConfInstType(), kCollaborationHere, data.contentActorId, starter) ||
      !meeting->IsMyself(starter))
    return kNone;
  // StartCollaboration sets this bit in the entry's flags when the app has its second option; it
  // comes back here as part of the feature.
  return data.feature & kCollaborationAppOption ? kStarterWithOption : kStarter;
}

bool VexaServiceHelperConf::GetCollaborativeAppsListInfo(std::vector<VexaHead>& known) {
  ModuleLock::Hold hold;
  return QuolAppWebService::GetInstance()->GetCollaborativeAppsListInfo(Env(), known);
}

void VexaServiceHelperConf::OnGetCollaborativeAppsListInfo(const std::vector<VexaHead>& apps) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnGetCollaborativeAppsListInfo") << ", OnGetCollaborativeAppsListInfo, infos.size: " << apps.size();
  Sink().Call(&IVexaServiceUISink::OnCollaborativeAppsListInfo, apps);
}

// Gives 1 when the launch has been requested, otherwise 0. The early refusals leave requestId as
// it was; a request that isn't accepted empties it, even if the caller supplied the id.
int32_t VexaServiceHelperConf::LaunchAppInMeeting(const OpenAppParam& param, uint32_t kind, Text& requestId) {
  ModuleLock::Hold hold;
  const Text appId = param.appId;
  VexaCollaborationData data;
  // Only a breakout room without a collaboration of its own falls back to the main meeting's.
  // Outside a room the first condition is false and the second isn't evaluated.
  const bool isRoomWithoutOwn = IsConfInBreakoutRoom() && !GetCollaborationData(kCollaborationHere, data);
  const uint32_t collaborationKind = isRoomWithoutOwn ? kCollaborationOfMainMeeting : kCollaborationHere;
  if (kind == kAttrCollaborate) {
    // Only another app's collaboration stands in the way. Where there is none at all, the launch
    // goes on.
    if (GetCollaborationData(collaborationKind, data) && data.appId != appId) return 0;
  } else if (kind == kAttrPushed || kind == kAttrClosedForAttendees) {
    VexaShareInfoAttr share;
    // A pushed app can be opened only while the meeting's share info still names it.
    if (!GetShareInfoMeetingAttr(share) || share.appId != appId) return 0;
    // The app may still be open to the others in the webinar, but attendees have had it closed.
    if (share.kind == kAttrClosedForAttendees && IsWebinarAttendee()) return 0;
  } else {
    return 0;
  }
  if (requestId.IsEmpty()) requestId = GenerateUuid();
  // A copy, as requestId is the caller's variable and is changed again below.
  const Text id = requestId;
  const bool isAsked =
      Core()->RequestLaunchCollaborateOrPushApp(appId, static_cast<int>(kind), static_cast<int>(collaborationKind), {}, id);
  if (!isAsked) requestId = {};
  return isAsked;
}

// --- Starting and ending

// HandleMeetingAttr hears how it went; without the meeting's token it is refused at once.
bool VexaServiceHelperConf::SendMeetingAttrToServer(const MeetingAttrToServerStruct& attr) {
  // Captures the attribute by value because the token may arrive after the caller's struct is
  // gone.
  const auto send = [attr](const Text& token, uint32_t) { Core()->SendMeetingAttrToServer(token, attr); };
  if (Core()->GetMyMeetingUserToken(kMeetingEnv, kTokenForAppDetail, send)) return true;
  // The empty token sends the request down the usual path, so a refusal is heard there as well.
  // The false that follows therefore doesn't mean that nothing more will come.
  send({}, 0);
  return false;
}

// 1 also for a request that the app's page has to confirm first.
int32_t VexaServiceHelperConf::InviteCollaboration(const Text& appId, bool end, bool confirmed) {
  ModuleLock::Hold hold;
  const Text app = appId;
  // Ending comes before the checks below, since those would turn away the very app that is
  // running.
  if (end) return EndCollaboration(app);
  VexaCollaborationData current;
  // Only the same app is turned away; a collaboration with a different app doesn't prevent the
  // request.
  if (!IsAppInCollaborationList(app) || (GetCollaborationData(kCollaborationHere, current) && current.appId == app))
    return 0;
  MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler();
  // The page's wishes are taken only after it has confirmed. An app that needs no confirmation
  // starts with a default CollaborateRequest.
  if (confirmed || !MustPageConfirm(app))
    return StartCollaboration(app, confirmed && handler ? handler->TakeCollaborateRequest(app) : CollaborateRequest());
  // First, because the page may answer before the event's call returns.
  if (handler && !app.IsEmpty()) handler->AddCollaborateInvitationTimer(app);
  // Nothing has been sent to the marketplace yet. It takes another call with confirmed set to get
  // past the check above.
  TriggerJsEventToListener(Sink().Get(), app, "qxOnCollaborateRequest", "{}");
  return 1;
}

// Two sides decide: the user's record must ask for confirmation, and the app must not carry the
// option that exempts it.
bool VexaServiceHelperConf::MustPageConfirm(const Text& appId) {
  return Cache()->GetUserRecord(Env())->Has(VexaUserRecord::kConfirmCollaboration) &&
         !(Cache()->mAppFeatures.Get(appId, Env()).collaborateFeatureOption & kNeedsNoConfirmation);
}

bool VexaServiceHelperConf::EndCollaboration(const Text& appId) {
  // The order matters: the app must be allowed to end it, then the meeting's record is cleared,
  // and only if that works is the marketplace told.
  if (!Cache()->mAppFeatures.Get(appId, Env()).endCollaborateV2 || !Meeting() ||
      !Meeting()->SetOrClearMeetingAppRecord({}, true))
    return false;
  MeetingAttrToServerStruct attr;
  attr.appId = appId;
  attr.kind = kAttrEndCollaborate;
  attr.entry = FormatMeetingAttrEntry(appId, 0);
  attr.mainMeetingUUID = GetMyBreakoutRoomUUID();
  return SendMeetingAttrToServer(attr);
}

bool VexaServiceHelperConf::StartCollaboration(const Text& appId, const CollaborateRequest& wishes) {
  const int64_t options = Cache()->mAppFeatures.Get(appId, Env()).collaborateFeatureOption;
  // The app must be allowed to share the screen and the page must have asked for it; either one
  // missing sets the flag below.
  const bool canShareScreen = (options & kMayShareScreen) && wishes.shareScreen;
  Log(kLogInfo, "InviteCollaboration") << " Can share screen " << canShareScreen;
  uint32_t flags = 0;
  // This flag is a denial, so leaving it out is what permits screen sharing.
  if (!canShareScreen) flags |= kCollaborationNoScreenShare;
  if (Cache()->HasCollaborateFeatureOption2(appId, Env())) flags |= kCollaborationAppOption;
  // The flag only announces a message; the text itself travels in messageText.
  if (!wishes.messageText.IsEmpty()) flags |= kCollaborationHasMessage;
  MeetingAttrToServerStruct attr;
  attr.appId = appId;
  // The same id is kept in the cache and sent out, so that this invitation can be matched later.
  attr.uuid = Cache()->mCollaborationInvitationUUID = GenerateUuid();
  attr.kind = kAttrCollaborate;
  attr.entry = FormatMeetingAttrEntry(appId, flags);
  attr.mainMeetingUUID = GetMyBreakoutRoomUUID();
  attr.messageText = wishes.messageText;
  return SendMeetingAttrToServer(attr);
}

bool VexaServiceHelperConf::UpdateOpenedAppMeetingAttr(const Text& appId) {
  ModuleLock::Hold hold;
  MeetingAttrToServerStruct attr;
  attr.appId = appId;
  MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler();
  // Only the message is used from the page's request; its wish to share the screen has no effect
  // here.
  if (handler) attr.messageText = handler->TakeCollaborateRequest(attr.appId).messageText;
  attr.uuid = GenerateUuid();
  // The same kind as a start, so the answer is handled by HandleCollaborationAttr too. Unlike
  // StartCollaboration, the id above isn't stored in the cache.
  attr.kind = kAttrCollaborate;
  // These two flags are set in any case; a message adds a third.
  const uint32_t flags = kCollaborationUnconfirmed | kCollaborationOpened;
  attr.entry = FormatMeetingAttrEntry(attr.appId, attr.messageText.IsEmpty() ? flags : flags | kCollaborationHasMessage);
  attr.mainMeetingUUID = GetMyBreakoutRoomUUID();
  return SendMeetingAttrToServer(attr);
}

// Decides which step may follow the present state. A push needs an enabled app that isn't already
// fully pushed, so it may replace another app or reopen one closed for attendees. Closing for all
// or for others needs this app pushed or closed for attendees, while closing for attendees needs
// the full push. Other kinds are refused.
bool VexaServiceHelperConf::CanUpdateShareInfoAttr(const Text& appId, uint32_t kind) {
  VexaShareInfoAttr current;
  GetShareInfoMeetingAttr(current);
  const bool isSame = current.appId == appId;
  switch (kind) {
    case kAttrPushed:
      return Cache()->IsPushAppEnabled(appId, Env()) && !(isSame && current.kind == kAttrPushed);
    case kAttrClosedForAll:
    case kAttrClosedForOthers:
      return isSame && (current.kind == kAttrPushed || current.kind == kAttrClosedForAttendees);
    case kAttrClosedForAttendees:
      return isSame && current.kind == kAttrPushed;
  }
  return false;
}

bool VexaServiceHelperConf::UpdateShareInfoMeetingAttr(const Text& appId, uint32_t kind) {
  ModuleLock::Hold hold;
  MeetingAttrToServerStruct attr;
  attr.appId = appId;
  if (!Meeting() || !Meeting()->IsWebinar() || !CanUpdateShareInfoAttr(attr.appId, kind)) return false;
  const uint32_t me = GetMyUserId();
  VexaShareInfoAttr share;
  GetShareInfoMeetingAttr(share);
  // A push starts a fresh record and drops the old closer and last number. The other kinds edit
  // the present one, which is why it is read first.
  if (kind == kAttrPushed) share = {.appId = attr.appId};
  share.kind = kind;
  if (kind == kAttrClosedForAttendees)
    share.closerId = me;
  else if (kind == kAttrClosedForAll && Meeting()->IsMyself(share.pusherId))
    share.suppressed = 1;
  else
    share.pusherId = me;
  attr.kind = kind;
  // Who is to be told: 0 for a push, 1 when closed for attendees, otherwise 15. A push from
  // SendAppInvitationToAll doesn't pass here and uses 15.
  attr.number = kind == kAttrPushed ? kNotTold : kind == kAttrClosedForAttendees ? kAttendees : kAll;
  attr.entry = FormatShareInfoAttrEntry(share);
  return SendMeetingAttrToServer(attr);
}

// The marketplace has accepted an attribute, or refused it.
void VexaServiceHelperConf::HandleMeetingAttr(const Text& appId, const Text& attr, const Text& collaborateUUID, bool success,
                                              int32_t code, uint32_t kind) {
  ModuleLock::Hold hold;
  // Copies, because the events sent further down call into the client and the caller's texts might
  // not last that long.
  const Text app = appId, text = attr, uuid = collaborateUUID;
  Log(kLogTrace, "HandleMeetingAttr") << ", appId:" << app << ", meetingAttr: " << kMasked << ", success: " << success
                                      << ", type: " << kind;
  if (kind == kAttrCollaborate) return HandleCollaborationAttr(app, text, uuid, success, code);
  // Of the kinds below kAttrPushed only a collaboration needs anything done, and it has just been
  // handled.
  if (kind < kAttrPushed) return;
  // Acceptance without a meeting to apply it to falls through and is reported like a refusal, with
  // the code as it came.
  if (success && Meeting()) return HandleShareInfoAttr(app, text, uuid, kind);
  VexaShareInfoAttr refused, current;
  // Parsed only for its last number, which goes to the client along with the refusal.
  ParseVexaShareInfoAttr(text, refused);
  if (GetShareInfoMeetingAttr(current) && current.kind == kind && current.appId == app) return;  // it is so anyway
  Sink().Call(&IVexaServiceUISink::OnMeetingAttrRefused, app, code, kind, refused.lastNumber);
}

void VexaServiceHelperConf::HandleCollaborationAttr(const Text& appId, const Text& attr, const Text& collaborateUUID,
                                                    bool success, int32_t code) {
  // Acceptance by the marketplace isn't enough: the meeting must store the record too, and only
  // then does the app hear of a start.
  if (success && Meeting() && Meeting()->SetOrClearMeetingAppRecord(attr, false)) {
    // Without an id the invitation event is skipped, but the change event is still sent.
    if (!collaborateUUID.IsEmpty())
      TriggerJsEventToListener(Sink().Get(), appId, "onInviteCollaboration",
                               ComposeMember("collaborateUUID", ToJson(collaborateUUID)));
    return SendCollaborateChangeEvent(appId, kCollaborateStart, collaborateUUID);
  }
  Text refused;
  uint32_t flags = 0;
  ParseCollaborationAttrEntry(attr, refused, flags);
  // When success is true here, it was the meeting that didn't take the record, so -1 replaces the
  // marketplace's code.
  const int32_t reason = success ? kRefusedByMeeting : code;
  // Without an app id in the entry there is no prompt to close and no app to name.
  if (refused.IsEmpty()) return;
  Sink().Call(&IVexaServiceUISink::CloseCollaborateRequest, Text(), refused, 0u);  // the prompt that led to it
  Sink().Call(&IVexaServiceUISink::OnMeetingAttrRefused, refused, reason, kAttrCollaborate, flags);
}

void VexaServiceHelperConf::HandleShareInfoAttr(const Text& appId, const Text& attr, const Text& invitationUUID,
                                                uint32_t kind) {
  // Uses the meeting without a check because HandleMeetingAttr has just made one. If the meeting
  // doesn't take the attribute, no event is sent.
  if (!Meeting()->UpdateMeetingAttr(attr)) return;
  // A push counts as an invitation to everyone, so the app gets the same event as for an
  // invitation through the chat.
  if (kind == kAttrPushed)
    return TriggerJsEventSendAppInvitation(
        Sink().Get(), appId, ComposeAppInvitationJson(invitationUUID, GetInvitedUserCount(kChatEveryone), "everyone"));
  const char* mode = kind == kAttrClosedForAll         ? "everyone"
                     : kind == kAttrClosedForAttendees ? "attendees"
                     : kind == kAttrClosedForOthers    ? "everyoneButMe"
                                                       : nullptr;
  // Kinds without a mode send nothing. The event carries no app id, only the mode, and goes out
  // only if a running app lists it.
  if (mode && IsApiListedByAnyRunningApp("onCloseAppForParticipants"))
    VexaServiceHelper::TriggerJsEvent("onCloseAppForParticipants", ComposeMember("mode", mode));
}

// --- Telling the app and the client's window

void VexaServiceHelperConf::TriggerJsEventOnCollaborateChange(const Text& appId, uint32_t action) {
  ModuleLock::Hold hold;
  // The start and the end come from the meeting.
  if (action >= kCollaborateJoin) SendCollaborateChangeEvent(Text(appId), action, {});
}

void VexaServiceHelperConf::SendCollaborateChangeEvent(const Text& appId, uint32_t action, const Text& collaborateUUID) {
  // Indexed by the action, so the order must follow the kCollaborate values: 2 gives "join", 4
  // gives "endCollaborateSidecar".
  static constexpr const char* kActions[] = {"start", "end", "join", "leave", "endCollaborateSidecar"};
  Json::Value data;
  // An action beyond the table gets no name. The event is still sent, but with an empty text
  // instead of JSON.
  if (action < std::size(kActions)) data["action"] = kActions[action];
  if (action == kCollaborateStart && !collaborateUUID.IsEmpty()) data["collaborateUUID"] = ToJson(collaborateUUID);
  TriggerJsEventToListener(Sink().Get(), appId, "onCollaborateChange",
                           data.isNull() ? Text() : VexaUtil::JsonToString(data));
}

void VexaServiceHelperConf::OnCollaborationSpecificStateChange() {
  // Lets go of the module lock until the method returns, since the calls below lead into another
  // module. Nothing here may count on this module's state staying the same.
  ModuleLock::Release away;
  KorMQService* service = KorMQ_GetService();
  Kor::IKorMessageQueueClient* module = service ? service->GetModule("com.quolus.module.QxConfUniversalUi") : nullptr;
  void* window = module ? module->QueryInterface("quolus.class.IQxConfUniversalUi") : nullptr;
  if (!window) {
    // Names the first step that failed, as each later pointer is null once an earlier one is.
    Log(kLogFailure, "OnCollaborationSpecificStateChange") << (!service  ? " fail mq"
                                                               : !module ? " fail mq_client"
                                                                         : " pConfUniversalUI");
    return;
  }
  // QueryInterface gives an untyped pointer, so the interface name asked for above and the type in
  // this cast must stay in step.
  HostPtr(static_cast<IQxConfUniversalUi*>(window)).Call(&IQxConfUniversalUi::NotifyCollaborationState);
}

// --- Invitations through the meeting's chat

Text VexaServiceHelperConf::GetAppInvitationSentNotice() {
  ModuleLock::Hold hold;
  // The client's own wording wins, then a sentence with my screen name, and the nameless one is
  // left for when there is no meeting or no name.
  const Text notice = Sink().Call(&IVexaServiceUISink::GetInvitationNoticeText);
  if (!notice.IsEmpty()) return notice;
  const Text name = Meeting() ? Meeting()->GetMyScreenName() : Text();
  return name.IsEmpty() ? Text("App invitation was sent by an attendee.") : "App invitation was sent by " + name + ".";
}

bool VexaServiceHelperConf::SendFileToMeetingChat(const Text& path, uint32_t target, Text& uploadId) {
  // The conditions run from left to right, so an empty path or a missing file never reaches the
  // upload, and uploadId then stays as it was.
  return !path.IsEmpty() && Kor::CFileName(path).IsExists() && Meeting() &&
         Meeting()->UploadMeetingFile(path, kToEverybody, target, uploadId);
}

// True: `send` follows, once, with where the picture is; or without a picture, when the upload fails.
bool VexaServiceHelperConf::UploadInvitationPicture(const VexaShareInfo& invitation, uint32_t target,
                                                    ChatFileShareCompletion send) {
  const Text path = invitation.dialog.thumbnailPath;
  // Runs when HandleVexaMeetingRequest reports the upload, after this method has returned, so it
  // holds its own copies of the invitation and of `send`.
  const auto finish = [invitation, send = std::move(send)](const UploadedFile& picture) {
    VexaShareInfo ready = invitation;
    // Emptying the path also ends the loop: `send` calls the inviting method again, which finds no
    // picture to upload and goes on to the actual sending.
    Core()->PumpMsg_DelThumbnailPath(std::exchange(ready.dialog.thumbnailPath, {}));
    // After a failed upload the three fields stay as the caller gave them, and the invitation
    // still goes out.
    if (!picture.url.IsEmpty()) {
      ready.downloadUrl = picture.url;
      ready.alg = picture.alg;
      ready.generateKey = picture.generateKey;
    }
    send(ready);
  };
  if (mPendingChatFileShares.Start([&](Text& uploadId) { return SendFileToMeetingChat(path, target, uploadId); }, finish))
    return true;
  // No upload has begun, so the picture is of no more use and is deleted here. The caller goes on
  // to send without it.
  if (!path.IsEmpty()) Core()->PumpMsg_DelThumbnailPath(path);
  return false;
}

bool VexaServiceHelperConf::SendInvitation(const VexaShareInfo& invitation, const Text& notice, uint32_t target,
                                           uint32_t userId) {
  // The path is taken out here as well, which matters when no upload could be started and the
  // invitation still has it.
  const VexaShareInfo message = BuildInvitationMessage(invitation);
  const Text shown = notice.IsEmpty() ? GetAppInvitationSentNotice() : notice;
  return Meeting() && Meeting()->SendAppInvitationToUser(message, shown, target, userId);
}

bool VexaServiceHelperConf::SendAppInvitationToAll(const VexaShareInfo& info, const Text& notice, uint32_t target) {
  ModuleLock::Hold hold;
  const VexaShareInfo invitation = info;
  const Text text = notice;
  // The upper limit on target also keeps out the kinds of chat meant for individuals, which
  // SendAppInvitationToIndividuals checks for itself.
  if (!IsRunningEnvReady() || !Meeting() || invitation.appId.IsEmpty() || Meeting()->IsMeetingChatBlocked() ||
      target > kChatPanelists)
    return false;
  const bool isWebinar = Meeting()->IsWebinar();
  if (isWebinar && target == kChatEveryone) {  // attendees have no chat: the app is pushed to them
    // Checked before the picture is deleted, so a refused push leaves the caller's file alone.
    if (!CanUpdateShareInfoAttr(invitation.appId, kAttrPushed)) return false;
    if (!invitation.dialog.thumbnailPath.IsEmpty()) Core()->PumpMsg_DelThumbnailPath(invitation.dialog.thumbnailPath);
    MeetingAttrToServerStruct attr;
    attr.appId = invitation.appId;
    attr.uuid = invitation.invitationUUID;
    attr.kind = kAttrPushed;
    attr.number = kAll;
    attr.entry = FormatShareInfoAttrEntry({.kind = kAttrPushed, .appId = invitation.appId, .pusherId = GetMyUserId()});
    // True says only that the request is under way. The app hears of the invitation from
    // HandleShareInfoAttr, once the marketplace and the meeting have accepted it.
    return SendMeetingAttrToServer(attr);
  }
  // Comes back to this method when the upload ends, and all checks are made again since the
  // meeting may have changed. The caller already has true by then and doesn't learn how the second
  // pass went.
  if (UploadInvitationPicture(invitation, target,
                              [=, this](const VexaShareInfo& ready) { SendAppInvitationToAll(ready, text, target); }))
    return true;
  if (!SendInvitation(invitation, text, target, kToEverybody)) return false;
  // Only a webinar has a mode; in other meetings it is empty.
  const char* mode = !isWebinar ? "" : target == kChatPanelists ? "panelists" : "everyone";
  TriggerJsEventSendAppInvitation(Sink().Get(), invitation.appId,
                                  ComposeAppInvitationJson(invitation.invitationUUID, GetInvitedUserCount(target), mode));
  return true;
}

bool VexaServiceHelperConf::SendAppInvitationToIndividuals(uint32_t target, const VexaShareInfo& info, const Text& notice,
                                                           const std::vector<uint32_t>& userIds,
                                                           std::vector<uint32_t>& failed) {
  ModuleLock::Hold hold;
  const VexaShareInfo invitation = info;
  const Text text = notice;
  const std::vector<uint32_t> invited = userIds;
  if (!IsRunningEnvReady() || !Meeting() || invitation.appId.IsEmpty() ||
      (target != kChatAttendees && target != kChatParticipants))
    return false;
  if (UploadInvitationPicture(invitation, target, [=, this](const VexaShareInfo& ready) {
        // The caller's list is out of reach once the upload has ended, so ids that fail then are
        // dropped. With a picture under way, `failed` gets nothing.
        std::vector<uint32_t> unreached;
        SendAppInvitationToIndividuals(target, ready, text, invited, unreached);
      }))
    return true;
  uint32_t count = 0;
  for (const uint32_t userId : invited) {
    // An id of 0 isn't sent to but counted as failed. Of the ids 5, 0 and 8, with both sends
    // working, the count is 2 and 0 is added to `failed`, which isn't cleared first.
    if (userId && SendInvitation(invitation, text, target, userId))
      ++count;
    else
      failed.push_back(userId);
  }
  if (target == kChatAttendees) count += GetInvitedUserCount(target);
  const char* mode = Meeting()->IsWebinar() ? "individual" : "";
  TriggerJsEventSendAppInvitation(Sink().Get(), invitation.appId,
                                  ComposeAppInvitationJson(invitation.invitationUUID, count, mode));
  // True even if nobody was reached; the caller has to look at `failed` for that.
  return true;
}

}  // namespace quol_apps
