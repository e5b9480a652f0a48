// The instances of one app talk through the meeting. The meeting carries a command unchanged, and says who sent it.
#include <algorithm>

#include "platform/Convert.h"
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaContext.h"

namespace quol_apps {
namespace {

constexpr uint32_t kAppChannel = 8;

// How a participant answers the question for their e-mail address. Old clients send the same numbers.
enum EmailAnswer : uint32_t {
  kEmailShared = 0,
  kEmailDeclined = 1,
  kNoApps = 2,
  kBusyWithOtherApp = 3,
  kBusyWithOtherInstance = 4,
  kAccountsDiffer = 5,
  kNotLoggedIn = 6,
  kEmailUnverified = 7,
};
// Indexed by EmailAnswer, so the order and number of texts must follow the enum. The first entry
// is null because a shared address has no error text; ComposeParticipantEmailResult reads the
// table only for the other codes.
constexpr const char* kEmailAnswerTexts[] = {
    nullptr,
    "User declined consent.",
    "User cannot use Quol Apps.",
    "API unavailable because it's in use by another app. Try again later.",
    "Cannot execute. App has requested getMeetingParticipantsEmail in another instance of the app in this meeting. "
    "Try again later.",
    "User's client account and meeting account mismatched. ",
    "User not logged in.",
    "User's email is unverified and will not be shared.",
};

// A participant's questions for my address, each of another app. A prompt that is closed without an answer is not reported,
// so the question may be put again after a while; an answer still counts then.
constexpr std::ptrdiff_t kMostEmailPromptsOfOne = 10;
constexpr Kor::TimeDelta kEmailPromptLife = Kor::TimeDelta::FromSeconds(300);

// A missing key gives an empty text, so callers cannot tell it from a key with an empty value. The
// map is const, which rules out operator[] and its habit of inserting what it does not find.
Text ValueOf(const std::map<Text, Text>& command, const char* key) {
  const auto found = command.find(key);
  return found == command.end() ? Text() : found->second;
}

// In a webinar the sender may be an attendee, who is no participant.
Text FindSenderUUID(uint32_t senderId) {
  Text participantUUID;
  // Each question is a pointer to a member of IConfAppDelegate, so all three lookups share one
  // check for the meeting and write to the same participantUUID.
  const auto ask = [&](bool (IConfAppDelegate::*question)(uint32_t, Text&)) {
    return Meeting() && (Meeting()->*question)(senderId, participantUUID);
  };
  // The order counts. The lookup by user id comes first; only if it fails, and only in a webinar,
  // is the sharer tried, and the attendee last. Without a meeting nothing is asked and the result
  // stays empty.
  if (!ask(&IConfAppDelegate::GetParticipantUUIDByUserId) && Meeting() && Meeting()->IsWebinar() &&
      !ask(&IConfAppDelegate::GetSharerParticipantUUID))
    ask(&IConfAppDelegate::GetWebinarAttendeeParticipantUUID);
  return participantUUID;
}

bool IsPrivileged(uint32_t userId) {
  IConfAppDelegate* meeting = Meeting();
  return meeting &&
         (meeting->IsUserHost(userId) || meeting->HasUserCoHostPrivilege(userId) || meeting->IsUserCoHost(userId));
}

// What every handler of a command asks first. False, with the reason in the log, when the command is dropped.
bool CanHandle(const char* handler, const Text& appId, bool hasHost, const char* withoutHost = ", null pointer") {
  if (!appId.IsEmpty() && hasHost) return true;
  // When both the app id and the host are missing, only the empty app id is logged.
  Log(kLogFailure, handler) << (appId.IsEmpty() ? ", appId is empty" : withoutHost);
  return false;
}

}  // namespace

// The name from the request was supplied by the other participant's client, so the cached display
// name is preferred, even a stale one. Theirs is used only when the cache yields no name.
Text NameForPrompt(const Text& appId, const Text& theirName) {
  VexaHead head;
  QuolAppWebService::GetInstance()->GetCachedVexaHead(appId, head, /*allowStale=*/true);
  return head.displayName.IsEmpty() ? theirName : head.displayName;
}

// Commands come in two shapes. App data travels under "data" and carries no type; everything else
// travels under "payload" with its type as a decimal number. OnVexaCmdDataReceived relies on this
// same split, so both must change together.
bool VexaServiceHelperConf::SendVexaCmdMessage(uint32_t receiverId, const Text& appId, uint32_t type, const Text& payload) {
  Log(kLogInfo, "SendVexaCmdMessage") << ", receiver:" << kMasked << ", appId:" << appId << ", type:" << type;
  if (!Meeting()) {
    Log(kLogFailure, "SendVexaCmdMessage") << ", pConfMgr is null";
    return false;
  }
  std::map<Text, Text> command;
  // An empty appId is left out of the command. The receiving side reads that back as an empty
  // text, and CanHandle then drops the command.
  if (!appId.IsEmpty()) command["appId"] = appId;
  command[type == kAppData ? "data" : "payload"] = payload;
  if (type != kAppData) command["type"] = Kor::UInt64ToString(type);
  return Meeting()->SendVexaCmdMessage(receiverId, kAppChannel, command);
}

void VexaServiceHelperConf::OnVexaCmdDataReceived(uint32_t senderId, const std::map<Text, Text>& command) {
  const Text appId = ValueOf(command, "appId");
  int32_t type = 0;
  Kor::StringToInt(ValueOf(command, "type"), type);
  // Zero stands for a command without a type, which is how SendVexaCmdMessage marks app data. The
  // payload key below depends on this, so the type has to be settled first.
  if (type == 0) type = kAppData;
  Log(kLogInfo, "OnVexaCmdDataReceived") << ", sender:" << kMasked << ", appId:" << appId << ", payload:" << kMasked
                                         << ", type:" << type;
  const Text payload = ValueOf(command, type == kAppData ? "data" : "payload");
  switch (type) {
    case kAppData:
      return HandleP2PAppDataReceived(senderId, appId, payload);
    case kEmailRequest:
      return HandleGetEmailRequestReceived(senderId, appId, payload);
    case kEmailResult:
      return HandleGetEmailRequestResultReceived(senderId, appId, payload);
    case kSharedBackground:
      return HandleGetShareVirtualBackgroundRequestReceived(senderId, appId, payload);
    default:
      return;  // a later client's command is no failure
  }
}

// --- Backgrounds

void VexaServiceHelperConf::HandleGetShareVirtualBackgroundRequestReceived(uint32_t senderId, const Text& appId,
                                                                           const Text& payload) {
  constexpr const char* kHandler = "HandleGetShareVirtualBackgroundRequestReceived";
  IConfAppDelegate* meeting = Meeting();
  Json::Value json;
  if (!CanHandle(kHandler, appId, meeting && Sink()) || !ParseMessage(payload, kHandler, json)) return;
  SharedVBOffer offer;
  offer.senderId = senderId;
  Read(json, "downloadUrl", offer.downloadUrl);
  Read(json, "alg", offer.alg);
  Read(json, "generateKey", offer.generateKey);
  const Text senderName = meeting->GetUserScreenName(senderId);
  // Once the helper is retired an offer is still parsed, but it no longer reaches mBackgrounds.
  if (!mIsRetired) mBackgrounds.OnOffer(appId, offer, senderName);
}

// --- Messages of an app

void VexaServiceHelperConf::HandleP2PAppDataReceived(uint32_t senderId, const Text& appId, const Text& payload) {
  constexpr const char* kHandler = "HandleP2PAppDataReceived";
  Json::Value json;
  if (!CanHandle(kHandler, appId, Meeting(), ", pConfMgr is NULL") || !ParseMessage(payload, kHandler, json)) return;
  const Text sender = FindSenderUUID(senderId);
  // Pages learn who wrote to them from participantUUID, so a message whose sender has none is
  // dropped altogether. The connected app does not get it either.
  if (sender.IsEmpty()) {
    Log(kLogFailure, kHandler) << ", cannot get user Guid";
    return;
  }
  std::vector<VexaAppInstanceInfo> pages;  // with those beside a collaboration, which the host does not list
  GetRunningAppInstances(Sink().Get(), pages);
  // The list holds the running pages of every app; a message may only reach those of the app it
  // was sent for.
  std::erase_if(pages, [&](const VexaAppInstanceInfo& page) { return page.appId != appId; });
  if (!pages.empty()) {
    Json::Value data;
    data["participantUUID"] = ToJson(sender);
    // The parsed value goes in, not the text, so the page receives the payload as nested JSON and
    // not as a quoted string.
    data["payload"] = json;
    const Text event = VexaUtil::JsonToString(data);
    for (const VexaAppInstanceInfo& page : pages) TriggerJsEventToApp(page, "onMessage", event);
  }
  // This happens even when no page of the app runs here. The connected app gets the payload as it
  // came, without the wrapper that names the sender.
  ForwardMessageToConnectApp(appId, payload);
}

void VexaServiceHelperConf::ForwardMessageToConnectApp(const Text& appId, const Text& payload) {
  if (GetConnectedAppState(appId) == VexaConnectStatus::kConnected) PostMessageToConnectApp(appId, payload);
}

// From one page of an app to the other: the app's own, and the one that draws into the meeting's picture.
bool VexaServiceHelperConf::DeliverMessageToConnectedApp(const Text& appId, const Json::Value& payload,
                                                         const Text& senderWebviewId) {
  // Both pages must be on record. If either webview id is empty there is no other side to deliver
  // to, and the caller gets false.
  RenderedAppRecord pages;
  if (!Cache()->GetRenderedAppRecord(appId, pages) || pages.webviewId.IsEmpty() || pages.renderingWebviewId.IsEmpty())
    return false;
  // With the app's own page A and the rendering page B, a message from A goes to B. One from B
  // goes to A, and so does one from any other id.
  const Text otherWebviewId = senderWebviewId == pages.webviewId ? pages.renderingWebviewId : pages.webviewId;
  VexaAppInstanceInfo target{appId, {}, kMeetingEnv, otherWebviewId};
  target.currentUrl = Sink().Call(&IVexaServiceUISink::GetAppInstanceUrl, appId, senderWebviewId);
  if (target.currentUrl.IsEmpty()) {
    target.currentUrl = GetTolvaWebViewById(target.webviewId).Call(&ITolvaWebView::GetUrl);
  }
  TriggerJsEventToApp(target, "onMessage", ComposeMember("payload", payload));
  return true;
}

// --- My e-mail address, for other participants

void VexaServiceHelperConf::HandleGetEmailRequestReceived(uint32_t requesterId, const Text& appId, const Text& payload) {
  constexpr const char* kHandler = "HandleGetEmailRequestReceived";
  IConfAppDelegate* meeting = Meeting();
  if (!CanHandle(kHandler, appId, meeting && Sink())) return;
  // In the waiting room the question is dropped in silence; not even a refusal goes back.
  if (meeting->IsInWaitingRoom()) return;
  // Sends a refusal straight back to the requester alone, without showing the user anything. The
  // user's own answer takes the other way, through HandleJ2cShareMyEmailRequestResult.
  const auto answer = [&](EmailAnswer code) {
    SendVexaCmdMessage(requesterId, appId, kEmailResult, ComposeMember("result", code));
  };
  // The order of these checks decides which reason the requester sees. A user who is not logged in
  // hears kNotLoggedIn even if the accounts differ as well.
  if (!meeting->IsMeetingEnvReady() || !IsRunningEnvReady()) return answer(kNoApps);
  if (!meeting->IsLoggedIn()) return answer(kNotLoggedIn);
  if (IsUnauthenticatedUser()) return answer(kAccountsDiffer);

  ShareMyEmailRequestInfo request;
  request.myEmail = meeting->GetMeetingAccountText();
  if (request.myEmail.IsEmpty()) return answer(kEmailUnverified);
  // Where the app runs with the user's own authorisation it has the address already.
  VexaAppListItem item;
  QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, item);
  // No prompt and no answer follow in this case, but it needs an instance with a webview. An app
  // with such a launch mode that is not open here goes on to the prompt.
  if (item.launchMode == kLaunchModeLaunch || item.launchMode == kLaunchModeCode)
    for (const VexaAppInstanceInfo& instance : ListAppInstances(Sink().Get()))
      if (instance.appId == appId && !instance.webviewId.IsEmpty()) return;

  Json::Value json;
  if (!ParseMessage(payload, kHandler, json)) return;
  request.appId = appId;
  Read(json, "name", request.appName);
  request.appName = NameForPrompt(appId, request.appName);
  Read(json, "reason", request.reason);
  // Only the reason is discarded; the question itself still goes on.
  if (request.reason.GetLength() > kLongestReasonForAsking) request.reason = {};  // no app's page could give it
  request.requesterId = requesterId;
  request.requesterName = meeting->GetUserScreenName(requesterId);
  request.requesterIsPrivileged = IsPrivileged(requesterId);
  // A prompt that could not name the asker or the app would leave the user nothing to decide by,
  // so it is not shown.
  if (request.requesterName.IsEmpty() || request.appName.IsEmpty()) return;

  const Kor::Time now = Kor::Time::MM_Now();
  const auto isTheirs = [&](const EmailPrompt& prompt) {
    // A prompt shown at second 0 still counts at second 300 and no longer after it. The expired
    // entry stays in mEmailPrompts, because a late answer must still find it.
    return prompt.requesterId == requesterId && now - prompt.shown <= kEmailPromptLife;
  };
  const auto isSame = [&](const EmailPrompt& prompt) { return isTheirs(prompt) && prompt.appId == appId; };
  if (std::ranges::any_of(mEmailPrompts, isSame)) return;  // the one answer serves both questions
  // Ten live prompts of one requester are the most, so a question for an eleventh app is refused
  // as busy. Prompts of other requesters do not count towards this.
  if (std::ranges::count_if(mEmailPrompts, isTheirs) >= kMostEmailPromptsOfOne) return answer(kBusyWithOtherApp);
  // Recorded before the prompt is shown: HandleJ2cShareMyEmailRequestResult accepts an answer only
  // if it finds this entry.
  mEmailPrompts.push_back({requesterId, appId, now});
  Sink().Call(&IVexaServiceUISink::ShowShareMyEmailRequest, request);
}

void VexaServiceHelperConf::HandleJ2cShareMyEmailRequestResult(uint32_t requesterId, const Text& appId, int32_t result) {
  ModuleLock::Hold hold;
  // The reference may point into an entry that the erase below destroys, so the rest of the method
  // works on a copy.
  const Text app = appId;
  Log(kLogTrace, "HandleJ2cShareMyEmailRequestResult")
      << ", userId:" << kMasked << ", appId:" << app << ", result:" << result;
  // Removes expired entries for the same requester and app too. The answer thus counts once; a
  // second result finds nothing and is dropped.
  const size_t answered = std::erase_if(
      mEmailPrompts, [&](const EmailPrompt& prompt) { return prompt.requesterId == requesterId && prompt.appId == app; });
  if (answered == 0) {  // it was the former meeting's, where somebody else had that number
    Log(kLogFailure, "HandleJ2cShareMyEmailRequestResult") << ", nobody asks, appId:" << app;
    return;
  }
  if (!Meeting() || Meeting()->IsInWaitingRoom()) return;
  if (result != kEmailShared) {
    // A refusal needs no marketplace: the number goes unchanged to the requester, whose client
    // turns it into a text.
    SendVexaCmdMessage(requesterId, app, kEmailResult, ComposeMember("result", result));
    return;
  }
  // The marketplace passes the address on; it wants to know from the meeting that I am in it.
  Text identity;
  if (!Meeting()->GetUserEmailText(requesterId, identity) || identity.IsEmpty()) return;
  // Runs when the token arrives, which may be after this method has returned or the meeting has
  // ended. That is why it captures by value and asks for Meeting() again.
  const auto report = [requesterId, app, identity](const Text& token) {
    if (token.IsEmpty() || !Meeting()) return;
    Log(kLogInfo, "ReportShareMyEmailRequestResult") << ", start";
    auto request =
        VexaWebApiAccessor::NewRequest<MyMarketplaceVexaReportShareMyEmailResult>(app, kMeetingEnv, kTokenOfMeetingUser);
    request->mRequestorId = requesterId;
    request->mAnswerText = Kor::StringToHex(identity);
    request->mMeetingToken = token;
    request->mUserMeetingToken = Meeting()->GetUserMeetingToken();
    VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
    if (accessor) accessor->SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText());
  };
  // The first function asks the meeting for a token and yields the number of that request.
  // OnMeetingUserToken later brings the token under the same number, and report then sends the
  // request.
  mEmailShareRequests.Start([](uint32_t& number) { return Meeting() && Meeting()->GetMyMeetingUserToken(number); }, report);
}

void VexaServiceHelperConf::OnMeetingUserToken(uint32_t tokenRequestNumber, const Text& token) {
  mEmailShareRequests.Finish(tokenRequestNumber, token);
}

// --- The others' addresses, for pages

bool VexaServiceHelperConf::AskForEmails(const PageRef& page, const Text& question) {
  // The caller's reference may belong to a question that is erased next, so the page is copied
  // first.
  const PageRef asker = page;
  // A page has one open question at most. Asking again replaces it and starts with an empty set of
  // answers, so participants who answered before are heard again. Questions of pages that are gone
  // are cleared out on the same occasion.
  std::erase_if(mEmailQuestions,
                [&](const EmailQuestion& former) { return former.page == asker || Core()->IsGone(former.page); });
  mEmailQuestions.push_back({asker, {}});  // first: the answers may be quicker than the return
  return SendVexaCmdMessage(kToEverybody, asker.appId, kEmailRequest, question);
}

void VexaServiceHelperConf::HandleGetEmailRequestResultReceived(uint32_t senderId, const Text& appId, const Text& payload) {
  constexpr const char* kHandler = "HandleGetEmailRequestResultReceived";
  Json::Value json;
  if (!CanHandle(kHandler, appId, Meeting() && Sink()) || !ParseMessage(payload, kHandler, json)) return;
  int32_t result = 0;
  if (!Read(json, "result", result)) return;
  const Text sender = FindSenderUUID(senderId);
  std::vector<PageRef> askers;
  // The insert succeeds only for a sender's first answer to that question. If two pages of the app
  // are asking, one answer reaches both, and a repeat from the same sender reaches neither.
  for (EmailQuestion& question : mEmailQuestions)
    if (question.page.appId == appId && question.answered.insert(sender).second) askers.push_back(question.page);
  if (askers.empty()) {
    Log(kLogInfo, kHandler) << ", no page waits for it, appId:" << appId;
    return;
  }
  // The cast makes a negative number huge: -1 becomes 4294967295, which
  // ComposeParticipantEmailResult rejects as unknown, so the pages hear nothing.
  if (result != kEmailShared) return TellParticipantEmail(askers, senderId, static_cast<uint32_t>(result), {});
  Text identity;
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  // A consent message does not carry the address. It has to be fetched from the marketplace, with
  // the sender's identity from the meeting as the key.
  if (!accessor || !Meeting()->GetUserEmailText(senderId, identity) || identity.IsEmpty()) return;
  auto request =
      VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetParticipantSharedEmail>(appId, kMainClientEnv, kTokenNone);
  request->mUserId = senderId;
  request->mIdentity = Kor::StringToHex(identity);
  const Text requestId = Kor::KorGUID().ToText();
  // Stored before sending, so that a reply finds its askers however soon it comes. If the request
  // cannot be sent, the entry is taken out again, since no reply would ever do it.
  mEmailLookups[requestId] = std::move(askers);
  if (!accessor->SendMarketplaceRequest(std::move(request), requestId)) mEmailLookups.erase(requestId);
}

void VexaServiceHelperConf::OnParticipantSharedEmail(const Text& requestId, uint32_t userId, const Text& email) {
  // Extracting takes the entry out of the map before the pages are told, so a second reply with
  // the same id reaches nobody.
  if (const auto lookup = mEmailLookups.extract(requestId))
    TellParticipantEmail(lookup.mapped(), userId, kEmailShared, email);
}

void VexaServiceHelperConf::TellParticipantEmail(const std::vector<PageRef>& pages, uint32_t userId, uint32_t code,
                                                 const Text& email) {
  const Text data = ComposeParticipantEmailResult(userId, code, email);
  // Empty means there is nothing valid to report; the pages then get no event at all.
  if (data.IsEmpty()) return;
  for (const PageRef& page : pages) Core()->TriggerJsEventToPage(page, "onParticipantEmail", data);
}

Text VexaServiceHelperConf::ComposeParticipantEmailResult(uint32_t userId, uint32_t code, const Text& email) {
  Text participantUUID;
  // The table has eight entries, so code 7 is known and code 8 is not. Code 0 counts only together
  // with an address, as a page must not be told of consent without one.
  const bool isKnown = code < std::size(kEmailAnswerTexts) && (code != kEmailShared || !email.IsEmpty());
  if (!isKnown || !Meeting() || !Meeting()->GetParticipantUUIDByUserId(userId, participantUUID)) return {};
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  if (code == kEmailShared)
    data["participantEmail"] = ToJson(email);
  else
    data["errorMessage"] = kEmailAnswerTexts[code];
  return VexaUtil::JsonToString(data);
}

}  // namespace quol_apps
