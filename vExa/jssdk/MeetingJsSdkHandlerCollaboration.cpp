// Participants use an app, or a document, together.
#include <algorithm>
#include <iterator>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Lets pages start, end, join and leave the shared use of an app, run a second page beside it, and
// share documents by email address. Most calls first go through FindCollaboration, which tells
// whose collaboration runs and who started it, and then check the app, the permission or the page.
// What needs the user's agreement goes to Ask. What the UI must carry out goes to the sink with
// the request id. Wishes, the invitation's UUID and the document's lists are kept between calls,
// since later calls and answers rely on them.
constexpr const char* kTogether = "inCollaborate";
// ContextOf is compared with these two names to tell the page that takes part from the one beside
// it.
constexpr const char* kBeside = "inCollaborateSidecar";

// How the meeting stands to the app that it uses together.
struct Collaboration {
  uint32_t kind = kCollaborationHere;
  VexaCollaborationData data;
  uint32_t starter = 0;  // a user id here
  bool IsActive() const { return !data.appId.IsEmpty(); }
  // IsActive comes first so that an empty app id in the call can't match empty data.
  bool IsOf(const ApiCall& call) const { return IsActive() && data.appId == call.appId; }
  bool IsMine(const ApiCall& call) const {
    // Just a collaboration of this meeting can be the user's own, because starter is compared with
    // the user's id here. A starter of 0 is nobody.
    return kind == kCollaborationHere && starter && call.Meeting() && call.Meeting()->IsMyself(starter);
  }
};

// Turns the actor id in the data into a user id. With nothing running there is nobody to find,
// which is a success, so false means that a running collaboration's starter couldn't be found.
bool FindStarter(const ApiCall& call, Collaboration& collaboration) {
  if (!collaboration.IsActive()) return true;
  const uint32_t instType = call.Meeting() ? call.Meeting()->GetConfInstType() : 0;
  return GetConfInstUserAttr(instType, collaboration.kind, collaboration.data.contentActorId, collaboration.starter);
}

// The main meeting's collaboration can be joined and left from a breakout room, not more.
enum class Look { Here, AlsoInMainMeeting };

// Ok means that the state could be found out, not that something runs. The results of the two
// reads are passed over, so callers must look at IsActive or IsOf afterwards.
int32_t FindCollaboration(const ApiCall& call, Collaboration& collaboration, Look look) {
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services || !call.Meeting()) return JsError::Failed;
  if (call.Meeting()->IsWebinar()) return JsError::NoCollaborationInWebinar;
  if (look == Look::AlsoInMainMeeting)
    services->GetAnyCollaborationData(collaboration.kind, collaboration.data);
  else
    services->GetCollaborationData(kCollaborationHere, collaboration.data);
  return FindStarter(call, collaboration) ? JsError::Ok : JsError::Failed;
}

// To end, join or leave a collaboration, it must be the calling app's.
int32_t CheckCollaborateState(const ApiCall& call, Collaboration& collaboration, Look look) {
  if (const int32_t code = FindCollaboration(call, collaboration, look)) return code;
  return collaboration.IsOf(call) ? JsError::Ok : JsError::AppNotCollaborating;
}

// The values are handed to GetMeetingAppSetting as they are, so they can't be renumbered freely.
enum Permission : uint32_t { kMayStart = 0, kMayEnd = 1 };
bool IsPermitted(const ApiCall& call, Permission permission) {
  return call.Meeting() && call.Meeting()->GetMeetingAppSetting(permission);
}

// The conditions for a start, used by the page's own start, by the confirmed one and by the one
// for the system browser. Another app's running collaboration doesn't refuse the start here; the
// calling app's own does.
int32_t CheckStart(const ApiCall& call) {
  Collaboration current;
  if (const int32_t code = FindCollaboration(call, current, Look::Here)) return code;
  if (current.IsOf(call)) return JsError::CollaboratesAlready;
  if (!IsPermitted(call, kMayStart)) return JsError::NotPermitted;
  VexaServiceHelperConf* services = call.MeetingServices();
  return services && services->IsAppInCollaborationList(call.appId) ? JsError::Ok : JsError::CollaborationNotSupported;
}

// Asks the UI about this very page, whereas IsMine asks about the user.
bool IsPageInIt(const ApiCall& call) {
  return call.Sink().Call(&IVexaServiceUISink::IsAppInCollaborateMode, call.appId, call.webviewId);
}

// The host carries it out once the user agrees.
Answered Ask(ApiCall& call, ConsentItem item) {
  return AskConsent(call, item, [](JsCallConsentRequest& request) { request.hostPerforms = true; });
}

// The webview is a parameter because j2cEndCollaborateSidecar also asks with an empty id.
Text ContextOf(const ApiCall& call, const Text& webviewId) {
  return Cache()->GetRunningContextName(call.runningEnv, call.appId, webviewId);
}

}  // namespace

// --- Taking part

Answered MeetingJsSdkHandler::j2cStartCollaborate(ApiCall& call) {
  if (const int32_t code = CheckStart(call)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  CollaborateRequest request;
  call.args.Read("shareScreen", request.shareScreen);
  call.args.Read("messageText", request.messageText);
  // Consent comes later, when the arguments are no longer at hand, so they are kept under the
  // request id. This happens before asking, so that the wish is there when the answer comes. Both
  // arguments are optional.
  mCollaborateWishes.push_back({call.requestId, call.appId, request});
  return Ask(call, ConsentItem::StartCollaborate);
}

Answered MeetingJsSdkHandler::j2cEndCollaborate(ApiCall& call) {
  Collaboration current;
  // Looks at this meeting alone: from a breakout room the main meeting's collaboration can't be
  // ended.
  if (const int32_t code = CheckCollaborateState(call, current, Look::Here)) return call.Fail(code);
  if (!IsPermitted(call, kMayEnd)) return call.Fail(JsError::NotPermitted);
  return Ask(call, ConsentItem::EndCollaborate);
}

Answered MeetingJsSdkHandler::j2cJoinCollaborate(ApiCall& call) {
  Collaboration current;
  if (const int32_t code = CheckCollaborateState(call, current, Look::AlsoInMainMeeting)) return call.Fail(code);
  // Refused for the user who started it and for a page that already takes part.
  if (current.IsMine(call) || IsPageInIt(call)) return call.Fail(JsError::UserCollaboratesAlready);
  return Ask(call, ConsentItem::JoinCollaborate);
}

Answered MeetingJsSdkHandler::j2cLeaveCollaborate(ApiCall& call) {
  Collaboration current;
  if (const int32_t code = CheckCollaborateState(call, current, Look::AlsoInMainMeeting)) return call.Fail(code);
  // The starter can't step out and leave the others behind, but has to end the collaboration.
  if (current.IsMine(call)) return call.Fail(JsError::MayOnlyEndCollaboration);
  // Without a sink nobody can say whether the page takes part, and the request goes on to the
  // user.
  if (call.Sink() && !IsPageInIt(call)) return call.Fail(JsError::UserNotCollaborating);
  return Ask(call, ConsentItem::LeaveCollaborate);
}

Answered MeetingJsSdkHandler::j2cGetCollaborateContext(ApiCall& call) {
  Collaboration current;
  if (!call.Sink()) return call.Fail(JsError::Failed);
  // With nothing running this is Ok, and the page gets an answer with "isActiveCollaboration"
  // false and an empty starter.
  if (const int32_t code = FindCollaboration(call, current, Look::AlsoInMainMeeting)) return call.Fail(code);
  Text starter;
  bool isAnothers = false;
  const bool inRoom = IsConfInBreakoutRoom();
  if (IConfAppDelegate* meeting = call.Meeting(); meeting && current.IsActive()) {
    isAnothers = !meeting->IsMyself(current.starter);
    if (inRoom)
      meeting->FindParticipantUUID(current.starter, starter);
    else
      meeting->GetParticipantUUIDByUserId(current.starter, starter);
  }
  Json::Value answer;
  answer["isActiveCollaboration"] = current.IsActive();
  answer["collaborationInitiator"]["participantUUID"] = ToJson(starter);
  const Text context = ContextOf(call, call.webviewId);
  // A page in neither context gets no "collaborateUUID" at all. One in a collaboration that
  // somebody else started gets it empty.
  if (context == kTogether || context == kBeside)  // only who starts one knows its id
    answer["collaborateUUID"] = ToJson(isAnothers ? Text() : Cache()->mCollaborationInvitationUUID);
  return call.Ok(answer);
}

// --- The user's own request, which the page confirms or declines

namespace {

uint32_t ComposeFlags(const Text& appId, const Text& messageText) {
  uint32_t flags = 0;
  if (!messageText.IsEmpty()) flags |= kCollaborationHasMessage;
  if (Cache()->HasCollaborateFeatureOption2(appId, kMeetingEnv)) flags |= kCollaborationAppOption;
  // The unconfirmed flag needs both: the user's record has kConfirmCollaboration, and the app's
  // option doesn't count as confirmed. If the app has kCountsAsConfirmed, the flag stays off
  // whatever the record says.
  if (Cache()->GetUserRecord(kMeetingEnv)->Has(VexaUserRecord::kConfirmCollaboration) &&
      !(Cache()->mAppFeatures.Get(appId, kMeetingEnv).collaborateFeatureOption & kCountsAsConfirmed))
    flags |= kCollaborationUnconfirmed;
  return flags;
}

int32_t StartConfirmedCollaboration(const ApiCall& call) {
  // Checked anew, because the meeting may have changed while the prompt was waiting.
  if (const int32_t code = CheckStart(call)) return code;
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return JsError::Failed;
  MeetingAttrToServerStruct attr;
  attr.appId = call.appId;
  attr.kind = kAttrCollaborate;
  call.args.Read("messageText", attr.messageText);
  // Must follow the reading of the message, because ComposeFlags sets kCollaborationHasMessage by
  // whether that text is empty.
  attr.entry = FormatMeetingAttrEntry(call.appId, ComposeFlags(call.appId, attr.messageText));
  // From a breakout room the main meeting's UUID is sent along; elsewhere it is left unset.
  if (IsConfInBreakoutRoom() && call.Meeting()) attr.mainMeetingUUID = call.Meeting()->GetMainMeetingUUID();
  attr.uuid = services->GenerateUuid();
  Cache()->mCollaborationInvitationUUID = attr.uuid;  // what pages are told is what the others get
  if (services->SendMeetingAttrToServer(attr)) return JsError::Ok;
  Log(kLogInfo, "j2cQxConfirmCollaborate") << "j2cQxConfirmCollaborate error";
  return JsError::Failed;
}

}  // namespace

// A request takes one answer. Unless that starts the collaboration, the prompt is closed here: no timer will do it any more.
Answered MeetingJsSdkHandler::j2cQxConfirmCollaborate(ApiCall& call) {
  // The timer shows that a request is waiting for this app. Without one there is nothing to
  // answer.
  if (!HasCollaborateInvitationTimer(call.appId)) return call.Fail(JsError::CollaborationNotStarted);
  // Removed before the arguments are looked at, so a malformed answer uses up the request as well,
  // and a second one gets CollaborationNotStarted.
  RemoveCollaborateInvitationTimer(call.appId);
  if (!call.Sink()) return call.Fail(JsError::Failed);
  // Closes the prompt and answers with the code. It uses the sink, so it may be called just after
  // the test above.
  const auto closePrompt = [&](int32_t code) {
    call.Sink().Call(&IVexaServiceUISink::CloseCollaborateRequest, call.webviewId, call.appId, 0u);
    return call.Answer(code);
  };
  bool starts = false;
  if (!call.args.IsObject()) return closePrompt(JsError::Failed);
  if (!call.args.Read("startCollaborate", starts)) return closePrompt(JsError::BadArguments);
  // To decline is a valid answer, so the page gets Ok.
  if (!starts) return closePrompt(JsError::Ok);
  const int32_t code = StartConfirmedCollaboration(call);
  return code ? closePrompt(code) : call.Ok();
}

Answered MeetingJsSdkHandler::j2cQxSystemBrowserCollaboration(ApiCall& call) {
  if (const int32_t code = CheckStart(call)) return call.Fail(code);
  CollaborateRequest request;
  Text fileUrl;
  if (!call.args.IsObject()) return call.Fail(JsError::Failed);
  call.args.Read("fileUrl", fileUrl);
  call.args.Read("messageText", request.messageText);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (fileUrl.IsEmpty() || !sink) return call.Fail(JsError::Failed);
  // Stored after the last check, so that a refused call leaves no wish behind. The user isn't
  // asked through Ask here: the sink starts it and gets the request id for the later answer.
  mCollaborateWishes.push_back({call.requestId, call.appId, request});
  sink.Call(&IVexaServiceUISink::StartSystemBrowserCollaboration, call.requestId, call.webviewId, call, fileUrl);
  return call.Later();
}

namespace {

constexpr const char* kButtonStates[] = {"hidden", "enabled", "disabled"};  // from 1

// Gives the button's number as the UI has it. The caller's 0 stays if the UI sets nothing; 0 is no
// state.
int32_t ReadButton(const ApiCall& call, uint32_t& state) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!sink || !services) return JsError::Failed;
  if (!services->IsAppInCollaborationList(call.appId)) return JsError::CollaborationNotSupported;
  sink.Call(&IVexaServiceUISink::GetCollaborateButtonState, call.webviewId, call, state);
  return JsError::Ok;
}

}  // namespace

Answered MeetingJsSdkHandler::j2cQxGetCollaborateButtonState(ApiCall& call) {
  uint32_t state = 0;
  if (const int32_t code = ReadButton(call, state)) return call.Fail(code);
  // Guards the index below: 2 gives kButtonStates[1], "enabled", while 0 or 4 would reach outside
  // the table.
  if (state < 1 || state > std::size(kButtonStates)) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["currentState"] = kButtonStates[state - 1];
  return call.Ok(answer);
}

Answered MeetingJsSdkHandler::j2cQxSetCollaborateButtonState(ApiCall& call) {
  // Must stay in step with the place of "enabled" in kButtonStates, counted from 1.
  enum State : uint32_t { kEnabled = 2 };
  uint32_t current = 0;
  Text word;
  if (const int32_t code = ReadButton(call, current)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::Failed);
  call.args.Read("setState", word);
  const auto known = std::find(std::begin(kButtonStates), std::end(kButtonStates), word);
  if (known == std::end(kButtonStates)) return call.Fail(JsError::BadArguments);
  // The reverse of the getter: "disabled" is at index 2 and becomes 3.
  const uint32_t state = static_cast<uint32_t>(known - kButtonStates) + 1;
  // Setting the state that the button already has is an error for the page, not a silent success.
  if (state == current) return call.Fail(JsError::StateUnchanged);
  VexaCollaborationData running;
  VexaServiceHelperConf* services = call.MeetingServices();
  // The button can't be enabled while this app's own collaboration runs here. Hiding or disabling
  // it is still allowed then.
  if (state == kEnabled && services && services->GetCollaborationData(kCollaborationHere, running) &&
      running.appId == call.appId)
    return call.Fail(JsError::CollaboratesAlready);
  if (!call.Sink()) return call.Fail(JsError::Failed);
  int32_t code = JsError::Ok;
  // The UI reports through code, which stays Ok if it writes nothing.
  call.Sink().Call(&IVexaServiceUISink::SetCollaborateButtonState, call.webviewId, call, state, code);
  return call.Answer(code);
}

// --- A second page of the app, beside the one that takes part

Answered MeetingJsSdkHandler::j2cStartCollaborateSidecar(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  // Just the page that takes part may open the second one; a sidecar can't open another.
  if (ContextOf(call, call.webviewId) != kTogether) return call.Fail(JsError::AppNotCollaborating);
  Collaboration current;
  // A collaboration with the kCollaborationOpened feature is refused, be it in this meeting or the
  // main one. With none found the call goes on.
  if (services->GetAnyCollaborationData(current.kind, current.data) && (current.data.feature & kCollaborationOpened))
    return call.Fail(JsError::NotInBrowserCollaboration);
  OpenAppParam param(call.appId, kOpenSidecar, kMeetingEnv);
  param.auxText4 = call.requestId;  // the open answers it
  Text openId;
  return services->OpenApp(param, openId) ? call.Later() : call.Fail(JsError::Failed);
}

Answered MeetingJsSdkHandler::j2cEndCollaborateSidecar(ApiCall& call) {
  constexpr uint32_t kCloseSidecar = 8, kByPage = 13;
  // Either is enough: the caller is the sidecar itself, or the context found with an empty webview
  // id is the one that takes part.
  if (ContextOf(call, call.webviewId) != kBeside && ContextOf(call, {}) != kTogether)
    return call.Fail(JsError::NotInCollaborateContext);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  const VexaAppActionRequest action{call.appId, kCloseSidecar, kByPage, 0, call.curUrl, {}};
  sink.Call(&IVexaServiceUISink::PerformAppAction, call.requestId, action);
  // Answered at once, without a result from the UI.
  return call.Ok();
}

// --- Documents

Answered MeetingJsSdkHandler::j2cQxStartFileScreenShare(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  Text fileUrl;
  if (!sink) return call.Fail(JsError::Failed);
  if (!call.args.ReadNonEmpty("fileUrl", fileUrl)) return call.Fail(JsError::BadArguments);
  // The sink gets the request id, under which the page is answered later.
  sink.Call(&IVexaServiceUISink::StartFileScreenShare, call.webviewId, call, fileUrl, call.requestId);
  return call.Later();
}

// Adds to the map and doesn't empty it, so the caller clears it first. Entries without an email
// are skipped, a missing member gives an empty text, and of two entries with the same email the
// last one counts.
static void ReadByEmail(const CallArgs& args, const char* key, const char* member, std::map<Text, Text>& byEmail) {
  const Json::Value* list = FindMember(args.Json(), key);
  if (!list || !list->isArray()) return;
  for (const Json::Value& entry : *list) {
    Text email, text;
    Read(entry, member, text);
    if (Read(entry, "email", email) && !email.IsEmpty()) byEmail[email] = text;
  }
}

Answered MeetingJsSdkHandler::j2cQxStartFileCollaboration(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  // A reference to the shared record, which j2cQxAddParticipantToCollaboration goes on using after
  // this call.
  FileCollaborationInfo& document = Cache()->mFileCollaborationInfo;
  // Who has named his address, and was not let in, is asked again, so that the page hears of him for this document too.
  for (MeetingInviteeInfo& invitee : document.invitees) {
    if (!invitee.isUnconfirmed) continue;
    invitee.email = {};
    invitee.isUnconfirmed = false;
  }
  // Must come before the reads below, or values and addresses of the previous document would mix
  // with the new ones.
  document.Clear();
  call.args.Read("fileUrl", document.fileUrl);
  call.args.Read("fileName", document.fileName);
  call.args.Read("appName", document.appName);
  ReadByEmail(call.args, "collaborateList", "shareUrl", document.granted);
  ReadByEmail(call.args, "excludedFromCollaborate", "reason", document.denied);
  // The texts are copied, so the arguments don't change if the shared record does during the call.
  sink.Call(&IVexaServiceUISink::StartFileCollaboration, call.webviewId, call, Text(document.fileUrl),
            Text(document.fileName), Text(document.appName), call.requestId);
  return call.Later();
}

// For participants who asked for the document that I share.
Answered MeetingJsSdkHandler::j2cQxAddParticipantToCollaboration(ApiCall& call) {
  if (!call.Meeting() || !call.MeetingServices()) return call.Fail(JsError::Failed);
  uint32_t shareSourceId = 0;
  const CollaborateEntry shared = call.Meeting()->GetMyMeetingAppOwnerEntry(shareSourceId);
  // An invalid entry means that the user no longer shares a document, so there is nothing to let
  // anyone into.
  if (!shared.IsValid()) return call.Fail(JsError::CollaborationEnded);
  Text email, url, reason;
  bool isGranted = false;
  if (!call.args.ReadNonEmpty("email", email) || !call.args.Read("collaborate", isGranted))
    return call.Fail(JsError::BadArguments);
  call.args.Read("shareUrl", url);
  call.args.Read("reason", reason);
  // A copy, because the invitee found in it is used for the notification, and the shared list
  // might change meanwhile. The shared list is searched again below.
  const std::vector<MeetingInviteeInfo> invitees = Cache()->mFileCollaborationInfo.invitees;
  const auto invitee = std::ranges::find(invitees, email, &MeetingInviteeInfo::email);
  if (invitee == invitees.end()) return call.Fail(JsError::Failed);
  std::vector<uint32_t> nodeIds;
  bool isTold = true;  // who comes later is told from the document's lists
  // Without node ids nobody can be told now, and that isn't a failure. If the page gives no
  // address of its own for the guest, the shared document's is sent.
  if (VexaServiceHelperConf::GetMeetingInviteesNodeIds(invitee->confUserId, invitee->encryptedEmail, nodeIds))
    isTold = call.Meeting()->NotifyThirdPartyDocCollaborationGrantResult(
        shareSourceId, nodeIds, url.IsEmpty() ? shared.url : url, isGranted, reason);

  FileCollaborationInfo& document = Cache()->mFileCollaborationInfo;
  if (isGranted) {
    const auto guest = std::ranges::find(document.invitees, email, &MeetingInviteeInfo::email);
    // Just a grant clears the flag. Whoever is refused keeps it and is asked for the address again
    // at the next document.
    if (guest != document.invitees.end()) guest->isUnconfirmed = false;
    document.denied.erase(email);
    document.granted[email] = url;
  } else {
    // An email is taken out of one list before it enters the other, so a later decision replaces
    // the earlier one.
    document.granted.erase(email);
    document.denied[email] = reason;
  }
  // The decision is recorded even when the notification failed; the page then gets Failed.
  return isTold ? call.Ok() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
