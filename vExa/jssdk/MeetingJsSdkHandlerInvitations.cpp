// An app shares itself or the screen, invites others to open it, and talks to its pages on their clients.
#include <algorithm>

#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/VexaHead.h"

namespace quol_apps {
namespace {

using Right = AppActionMask;  // whom an app may invite

// Accepts null, so that callers can test meeting and permission in one step and use the pointer
// afterwards.
bool CanShareScreen(IConfAppDelegate* meeting) { return meeting && meeting->IsScreenShareAllowed(false); }

bool IsAttendee(IConfAppDelegate& meeting) { return meeting.IsWebinar() && meeting.IsWebinarAttendee(); }

// In a webinar only an app that can be pushed invites at all.
uint32_t InvitationRights(IConfAppDelegate& meeting, const Text& appId) {
  const bool inWebinar = !appId.IsEmpty() && meeting.IsWebinar();
  // Whether the app can be pushed is looked up only in a webinar and for a known app id; otherwise
  // the mask is asked for with false.
  return meeting.GetMyAppActionMask(inWebinar && Cache()->IsPushAppEnabled(appId, kMeetingEnv));
}

// Both members are optional: without failures there is no fail_user_list, and without an id no
// invitationUUID. Failed ids 7 and 9 give ["7", "9"], as strings.
Json::Value BuildInvitationResultJson(const Text& invitationUUID, const std::vector<uint32_t>& failed) {
  Json::Value answer;
  for (const uint32_t userId : failed) answer["fail_user_list"].append(std::to_string(userId));
  if (!invitationUUID.IsEmpty()) answer["invitationUUID"] = ToJson(invitationUUID);
  return answer;
}

// Fills in what all invitations share and gives each a fresh id. The deep link and the dialog
// texts are left to the caller. It fails if the app's head isn't in the cache, since the display
// name comes from there.
bool MakeInvitation(const ApiCall& call, VexaServiceHelperConf& services, VexaShareInfo& invitation) {
  VexaHead head;
  if (!services.GetCachedVexaHead(call.appId, head)) {
    Log(kLogFailure, "SendAppInvitationByJs") << "can't get head info from appId: " << call.appId;
    return false;
  }
  invitation.appId = call.appId;
  invitation.appDisplayName = head.displayName;
  invitation.number = 1;
  invitation.invitationUUID = services.GenerateUuid();
  return true;
}

}  // namespace

// Returns the mask itself, not a yes or no: some callers test a single bit, others take any value
// but 0 as permission. Outside a meeting it is 0.
uint32_t MeetingJsSdkHandler::CanSendAppInvitation(const Text& appId) const {
  IConfAppDelegate* meeting = Meeting();
  return meeting ? InvitationRights(*meeting, appId) : 0;
}

// --- Sharing

static bool ParseJ2CShareAppParas(const ApiCall& call, bool& start, bool& withSound) {
  Text action;
  if (!call.args.Read("action", action)) return false;
  action.Trim();
  call.args.Read("withSound", withSound);
  // The result is false for any word other than the two, and the callers refuse or ignore the
  // request then.
  return IsEither(action, "start", "stop", start);
}

// The computer's sound is never shared unasked.
Answered MeetingJsSdkHandler::j2cShareApp(ApiCall& call) {
  bool start = false, withSound = false;
  // CanShareScreen covers a null meeting, which is why the pointer is used below without another
  // check.
  IConfAppDelegate* meeting = call.Meeting();
  if (!CanShareScreen(meeting)) return call.Fail(JsError::ScreenShareDisabled);
  if (!ParseJ2CShareAppParas(call, start, withSound)) return call.Fail(JsError::BadArguments);
  // Only stopping needs a share that is already running.
  if (!start && !meeting->IsScreenShareRunning()) return call.Fail(JsError::ScreenShareNotStarted);
  // The request is sent with its own consent item for start and stop. Consent is needed for a
  // start with sound or when call.popup is set: a silent start with popup 0 goes ahead without a
  // question, and so does a stop, even if the page sent withSound.
  return AskConsent(call, start ? ConsentItem::ShareApp : ConsentItem::StopSharingApp, [&](JsCallConsentRequest& request) {
    request.withSound = withSound;
    request.needsConsent = (start && withSound) || call.popup != 0;
    request.hostPerforms = true;
  });
}

Answered MeetingJsSdkHandler::FinishShareApp(ApiCall& call) {
  bool start = false, withSound = false;
  // The arguments are parsed again, as a continuation receives nothing but the call.
  const bool wantsSound = ParseJ2CShareAppParas(call, start, withSound) && start && withSound;
  if (!wantsSound || !call.Meeting() || call.Meeting()->CanShareApp()) return call.Ok();
  return call.Ok(ComposeMember("message", "Screen sharing has started without computer audio."));
}

Answered MeetingJsSdkHandler::j2cPromptShareScreen(ApiCall& call) {
  ShareScreenPromptOptions options;
  IConfAppDelegate* meeting = call.Meeting();
  if (!CanShareScreen(meeting)) return call.Fail(JsError::ScreenShareDisabled);
  // Without parameters the defaults of the options stand. Parameters that are given must form an
  // object.
  if (!call.params.IsEmpty()) {
    if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
    call.args.Read("shareToBreakoutRooms", options.shareToBreakoutRooms);
    call.args.Read("shareSound", options.shareSound);
    call.args.Read("optimizeForVideoClip", options.optimizeForVideoClip);
    call.args.Read("shareWithApp", options.shareWithApp);
  }
  const RenderingMode mode = Cache()->GetRenderingContext(call.appId).mode;
  // Sharing together with the app depends on how the app is being rendered now, so the mode is
  // looked up on each call.
  if (options.shareWithApp && mode != RenderingMode::Camera) return call.Fail(JsError::ScreenshareOnlyInCameraMode);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  if (options.shareToBreakoutRooms) {
    // The state of the rooms is tested before the role, so a participant who is not a host hears
    // ShareToRoomsFailed while the rooms aren't open, and OnlyHostSharesToRooms afterwards.
    if (meeting->IsBreakoutRoomsNotOpen()) return call.Fail(JsError::ShareToRoomsFailed);
    if (!IsHostOrCoHost()) return call.Fail(JsError::OnlyHostSharesToRooms);
  }
  if (!sink) return call.Fail(JsError::Failed);
  int32_t code = JsError::Ok;
  sink.Call(&IVexaServiceUISink::PromptShareScreen, code, options);
  return call.Answer(code);
}

Answered MeetingJsSdkHandler::j2cStopShareScreen(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  // The host receives the request id, and the page's call stays open until the answer comes.
  sink.Call(&IVexaServiceUISink::StopShareScreen, call.requestId);
  return call.Later();
}

// --- Invitations

Answered MeetingJsSdkHandler::j2cShowMeetingInvitationDialog(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  IConfAppDelegate* meeting = call.Meeting();
  if (!sink || !meeting) return call.Fail(JsError::Failed);
  // These are the cases in which there is no link to hand out, or the user is not in a position to
  // hand it out.
  if (meeting->IsInBreakoutRoom() || meeting->IsWebinarAttendee() || !meeting->IsMeetingJoinUrlAvailable())
    return call.Fail(JsError::InviteParticipantsFailed);
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::ShowMeetingInvitationDialog, call.requestId);
  return call.Later();
}

Answered MeetingJsSdkHandler::j2cSendAppInvitationToAllParticipants(ApiCall& call) {
  // Inviting everybody needs its own bit; the right to invite single users is not enough. The
  // sending itself is left to FinishInviteEverybody, after consent.
  if (!(CanSendAppInvitation(call.appId) & Right::kOpenForEverybody)) return call.Fail(JsError::MayNotInvite);
  return AskConsent(call, ConsentItem::InviteEverybody);
}

Answered MeetingJsSdkHandler::FinishInviteEverybody(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  VexaShareInfo invitation;
  // The link is the page's current address, whereas j2cSendAppInvitation takes it from the
  // arguments.
  invitation.deepLink = call.curUrl;
  // The rights are asked for again, because they may have changed while the user was deciding. The
  // order matters: services must be known to exist before MakeInvitation uses them, and the
  // invitation must be filled before it is sent.
  const bool isSent = services && CanSendAppInvitation(call.appId) && MakeInvitation(call, *services, invitation) &&
                      services->SendAppInvitationToAll(invitation, services->GetAppInvitationSentNotice(), kChatEveryone);
  return isSent ? call.Ok(BuildInvitationResultJson(invitation.invitationUUID, {})) : call.Fail(JsError::InvitationNotSent);
}

// `owner` stays 0 for an app that needs no look at him.
static bool MayInviteOwner(IConfAppDelegate& meeting, uint32_t rights, uint32_t& owner) {
  // In a webinar any right will do; the caller has already turned away a mask of 0.
  if (meeting.IsWebinar() || (rights & Right::kInviteAnybody)) return true;
  // Both bits are needed here, not either of them.
  if ((rights & Right::kOpenForEverybody) && (rights & Right::kNobodyElseHere)) return true;
  // The one path that can set owner: a right limited to hosts counts only if the meeting's owner
  // is one.
  return (rights & Right::kInviteHosts) && meeting.GetMeetingOwnerIfHost(owner);
}

Answered MeetingJsSdkHandler::j2cSendAppInvitationToMeetingOwner(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!meeting || !services || meeting->IsOriginalHost()) return call.Fail(JsError::InvitationNotSent);
  // A webinar attendee is given no rights, whatever the mask for the app says.
  const uint32_t rights = IsAttendee(*meeting) ? 0 : CanSendAppInvitation(call.appId);
  if (!rights) return call.Fail(JsError::MayNotInvite);
  uint32_t owner = 0;
  if (!MayInviteOwner(*meeting, rights, owner)) return call.Fail(JsError::MayNotInvite);
  // Needed after the paths of MayInviteOwner that grant the right without looking up the owner.
  if (!owner) owner = meeting->GetMeetingOwnerUserId();
  VexaShareInfo invitation;
  // Straight to the meeting: unlike the others, this invitation does not ask into the scene that the app draws.
  if (!owner || !MakeInvitation(call, *services, invitation) ||
      !meeting->SendAppInvitationToUser(invitation, services->GetAppInvitationSentNotice(), kChatParticipants, owner))
    return call.Fail(JsError::InvitationNotSent);
  // The event is raised after the invitation has gone out, so a failed one causes none. It carries
  // the same invitationUUID as the answer.
  const Text event = ComposeAppInvitationJson(invitation.invitationUUID, 1, meeting->IsWebinar() ? "individual" : "");
  TriggerJsEventSendAppInvitation(call.Sink().Get(), call.appId, event);
  return call.Ok(BuildInvitationResultJson(invitation.invitationUUID, {}));
}

namespace {

// The first list that names anybody counts; the second names them by their old ids.
std::set<uint32_t> ReadInvited(const ApiCall& call, bool& byOldId) {
  std::set<uint32_t> userIds;
  IConfAppDelegate* meeting = call.Meeting();
  for (const char* key : {"user_UUID_list", "user_list", "participantUUIDs"}) {
    std::vector<Text> ids;
    const Json::Value* list = FindMember(call.args.Json(), key);
    // A list that is missing, empty or unreadable lets the next key have its turn.
    if (!meeting || !list || !ReadValue(*list, ids) || list->empty()) continue;
    // Made into a string so that characters are compared and not pointers.
    byOldId = key == std::string("user_list");
    for (const Text& id : ids) {
      uint32_t userId = 0;
      if (byOldId ? meeting->IsValidUserIdText(id) && Kor::StringToUInt(id, userId)
                  : meeting->GetVisibleUserIdByParticipantUUID(id, userId))
        userIds.insert(userId);
    }
    // Ends the search even if none of the list's ids could be resolved. The result is then empty,
    // and j2cSendAppInvitation answers BadArguments.
    break;
  }
  return userIds;
}

int32_t ReadInvitationTexts(const CallArgs& args, InvitationDialogInfo& dialog) {
  constexpr size_t kLongestMessage = 90;
  Text accept, decline;
  args.Read("messageText", dialog.messageText);
  args.Read("primaryButtonText", accept);
  args.Read("secondaryButtonText", decline);
  args.Read("htmlPageTitle", dialog.htmlPageTitle);
  args.Read("deeplinkURL", dialog.deeplinkURL);
  // A message of 90 is accepted, one of 91 is refused before the buttons are filled in.
  if (dialog.messageText.GetLength() > kLongestMessage) return JsError::MessageTextTooLong;
  // Looks at the button texts as the page gave them, before they are normalized below, so the
  // dialog counts as custom only if the page itself supplied something.
  for (const Text* text : {&dialog.messageText, &accept, &decline, &dialog.htmlPageTitle, &dialog.deeplinkURL})
    if (!text->IsEmpty()) dialog.custom = 1;
  dialog.primaryButtonText = NormalizeAcceptButtonText(accept);
  dialog.secondaryButtonText = NormalizeDeclineButtonText(decline);
  return JsError::Ok;
}

// Any of the three broad rights covers everybody. The narrow one covers the host, co-hosts and
// users with a co-host's privilege.
bool MayInvite(IConfAppDelegate& meeting, uint32_t rights, uint32_t userId) {
  if (rights & (Right::kInviteAnybody | Right::kInviteAnybodyInWebinar | Right::kAlsoInviteAnybodyInWebinar)) return true;
  return (rights & Right::kInviteHosts) &&
         (meeting.IsUserHost(userId) || meeting.IsUserCoHost(userId) || meeting.HasUserCoHostPrivilege(userId));
}

// Answers those who were not reached.
std::vector<uint32_t> Invite(IConfAppDelegate& meeting, VexaServiceHelperConf& services, const VexaShareInfo& invitation,
                             const std::set<uint32_t>& wanted) {
  // An attendee invites nobody, so all that were asked for come back as failed.
  if (IsAttendee(meeting)) return {wanted.begin(), wanted.end()};
  const uint32_t rights = InvitationRights(meeting, invitation.appId);
  std::vector<uint32_t> failed;
  std::map<uint32_t, std::vector<uint32_t>> byTarget;
  for (const uint32_t userId : wanted) {
    // The user himself is skipped: he is neither invited nor reported as failed.
    if (meeting.IsMyself(userId)) continue;
    if (MayInvite(meeting, rights, userId))
      byTarget[meeting.IsUserWebinarAttendee(userId) ? kChatAttendees : kChatParticipants].push_back(userId);
    else
      failed.push_back(userId);
  }
  const Text notice = services.GetAppInvitationSentNotice();
  for (const auto& [target, userIds] : byTarget)
    if (!services.SendAppInvitationToIndividuals(target, invitation, notice, userIds, failed))
      failed.insert(failed.end(), userIds.begin(), userIds.end());
  return failed;
}

}  // namespace

// Collects the first error in code and answers in one place, so that WarnOfOldId sees failures as
// well as successes.
Answered MeetingJsSdkHandler::j2cSendAppInvitation(ApiCall& call) {
  constexpr size_t kMostInvited = 10;
  bool byOldId = false;
  VexaShareInfo invitation;
  VexaServiceHelperConf* services = call.MeetingServices();
  IConfAppDelegate* meeting = call.Meeting();
  // Must come first, as it also sets byOldId, which both answers below need.
  const std::set<uint32_t> wanted = ReadInvited(call, byOldId);
  int32_t code = wanted.empty() ? int32_t{JsError::BadArguments} : ReadInvitationTexts(call.args, invitation.dialog);
  // Counts distinct users that could be resolved: twelve entries that name ten people pass, eleven
  // different people don't.
  if (!code && wanted.size() > kMostInvited) code = JsError::TooManyInvitees;
  // Comes last, so that no id is generated for a request that is refused anyway, and it guarantees
  // that both pointers are valid for Invite below.
  if (!code && !(services && meeting && MakeInvitation(call, *services, invitation))) code = JsError::InvitationNotSent;
  if (code) return WarnOfOldId(call, byOldId, call.Fail(code));
  invitation.deepLink = invitation.dialog.deeplinkURL;
  // Users who weren't reached don't make the call fail; the page finds them in fail_user_list,
  // even if nobody was reached.
  const std::vector<uint32_t> failed = Invite(*meeting, *services, invitation, wanted);
  return WarnOfOldId(call, byOldId, call.Ok(BuildInvitationResultJson(invitation.invitationUUID, failed)));
}

// --- Messages

// To the app's pages on all clients, and to its other page here: the one that collaborates, or the one beside it.
Answered MeetingJsSdkHandler::j2cSendMessage(ApiCall& call) {
  constexpr size_t kLongestMessage = 1024;
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  const Json::Value* payload = FindMember(call.args.Json(), "payload");
  if (!payload || !payload->isObject()) return call.Fail(JsError::BadArguments);
  const Text text = VexaUtil::JsonToString(*payload);
  // The limit applies to the payload as written out in JSON, braces and names included.
  if (text.GetLength() > kLongestMessage) return call.Fail(JsError::MessageTooLarge);
  // The result is kept for the end: the connected app and the local pages get the message even if
  // sending to the meeting failed.
  const bool isSent =
      services->SendVexaCmdMessage(VexaServiceHelperConf::kToEverybody, call.appId, VexaServiceHelperConf::kAppData, text);
  services->ForwardMessageToConnectApp(call.appId, text);

  // The context of the sending page decides where its partners are looked for. In any other
  // context the list stays empty and no local page is told.
  const Text context = Cache()->GetRunningContextName(kMeetingEnv, call.appId, call.webviewId);
  std::vector<VexaAppInstanceInfo> pages;
  if (context == "inCollaborateSidecar") pages = ListAppInstances(call.Sink().Get());
  if (context == "inCollaborate") VexaInterfaceImplV2::GetInstance().ListAppInstancesOfPurpose24(pages);
  // Pages on this client get the payload along with the sender's participantUUID, which is empty
  // outside a meeting. The loop leaves out pages of other apps and the page that sent the message.
  Json::Value message;
  message["participantUUID"] = ToJson(call.Meeting() ? call.Meeting()->GetMyParticipantUUID() : Text());
  message["payload"] = *payload;
  for (const VexaAppInstanceInfo& page : pages)
    if (page.appId == call.appId && page.webviewId != call.webviewId)
      TriggerJsEventToApp(page, "onMessage", VexaUtil::JsonToString(message));
  // Reports only on the message to everybody, not on the delivery to local pages.
  return isSent ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
