/*
 * Receives events from the web view event hub, finds the handler for each in a table, and turns
 * its data into the result of a waiting page call. Member e-mails take two events: the first ties
 * the client's query id to the call's request id, the second brings the addresses under that query
 * id. Separately, it answers the meeting process's question for invitee e-mails, at once or after
 * missing contact cards have come or 8 seconds have passed. The hub holds one of two permanent
 * doors and not the handler itself, so a handler may go away while the hub still has events.
 */
#include "vExa/hosting/AppBridgeEventHandler.h"

#include <algorithm>

#include "platform/WebView.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"

namespace quol_apps {
namespace {

enum EventGroup : uint32_t { kMainClientEvents = 1, kPhoneEvents = 3 };

constexpr uint64_t kContactCardsTimeout = 8000;  // ms

// What the event hub knows: it may deliver an event while the service helper is being released.
class EventDoor : public TolvaWebView::IEventHandler {
 public:
  void OnEventReceived(const WebViewEventRecord& event) override {
    // The lock is held before the target is read and until the handler has returned. Once a
    // handler has withdrawn, the target is null and the event is dropped.
    ModuleLock::Hold hold;
    if (target) target->OnEventReceived(event);
  }

  AppBridgeEventHandler* target = nullptr;
};

EventDoor& DoorOf(bool isConf) {
  // The doors are never deleted, so the pointer that the hub holds stays valid whatever becomes of
  // the handlers. Index 0 is the main client's, index 1 the meeting's.
  static EventDoor* doors = new EventDoor[2];
  return doors[isConf];
}

HostPtr<IWebViewEventHub> EventHub() {
  return HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::GetWebViewEventHub);
}

bool IsZero(const Json::Value& object, const char* key) {
  // A missing or unreadable number does not count as zero, so an event without its result code is
  // taken as a failure.
  int64_t number = -1;
  return Read(object, key, number) && number == 0;
}

Text OwnEmail(const Text& requestId) {
  J2CAPIInfo call;
  // The environment comes from the waiting call, so this has to be asked before the call gets its
  // answer.
  Core()->GetPendingJsCall(requestId, call);
  if (!IsMeetingEnv(call.runningEnv)) {
    IPtAppDelegate* client = MainClient();
    return client ? client->GetMyEmail() : Text();
  }
  IConfAppDelegate* meeting = Meeting();
  return meeting ? meeting->GetMyUserInfoText() : Text();
}

// A page of a channel's members, as the calling page gets it. The token leads to the next one.
Json::Value ComposeMemberEmails(const Json::Value& members, PendingEmailLookup lookup, const Text& ownEmail) {
  Json::Value answer;
  Json::Value& participants = answer["participants"] = Json::arrayValue;
  // Entries without an address and the user's own are left out, so a page may hold fewer
  // participants than pageSize, while totalRecords stays the number that the client gave.
  if (const Json::Value* list = FindMember(members, "data"); list && list->isArray())
    for (const Json::Value& member : *list)
      if (Text email; Read(member, "email", email) && !email.IsEmpty() && email != ownEmail)
        participants.append(Json::objectValue)["email"] = ToJson(email);

  bool haveMore = false;
  Read(members, "haveMore", haveMore);
  if (haveMore) {
    Text lastValue, token;
    Read(members, "lastValue", lastValue);
    Json::Value next;
    next["lastValue"] = ToJson(lastValue);
    next["sessionId"] = ToJson(lookup.sessionId);
    next["pageSize"] = lookup.pageSize;
    // Widened before the addition, so that the largest 32-bit page number does not overflow. A
    // lookup of page 0 yields a token that names page 1.
    next["page"] = Json::Int64{lookup.page} + 1;
    const Text text = VexaUtil::JsonToString(next);
    if (VexaUtil::Base64Encode(text.c_str(), static_cast<uint32_t>(text.GetLength()), token))
      answer["nextPageToken"] = ToJson(token);
  }
  int32_t total = 0;
  Read(members, "total", total);
  answer["pageSize"] = lookup.pageSize;
  answer["totalRecords"] = total;
  return answer;
}

// The client knows its contacts by lower-case ids with the chat server's domain.
Text NormalizeJid(Text jid, const Text& domain) {
  jid.MakeLower();
  if (!jid.IsEmpty() && !domain.IsEmpty() && jid.Str().find(domain.Str()) == std::string::npos) jid += "@" + domain;
  return jid;
}

// The invitees with their addresses. `missing` gets those whose contact card has to be fetched first.
Json::Value ComposeInvitees(const Json::Value& request, IPtAppDelegate& client, std::set<Text>& missing) {
  Json::Value invitees = Json::arrayValue;
  const Json::Value* list = FindMember(request, "jids");
  if (!list || !list->isArray()) return invitees;
  const Text domain = client.GetCurrentUserText();
  for (const Json::Value& entry : *list) {
    if (!entry.isObject()) continue;
    Text jid, email, encryptedEmail;
    bool isScheduledUser = false;
    Read(entry, "jid", jid);
    Read(entry, "encryptedEmail", encryptedEmail);
    Read(entry, "isScheduledUser", isScheduledUser);
    // An invitee without a jid is not looked up but still gets an entry below, with an empty
    // e-mail and whatever encrypted address came with it.
    if (const Text known = NormalizeJid(jid, domain); !known.IsEmpty()) {
      bool needsRefresh = false;
      email = client.GetEmailByJID(known, needsRefresh);
      if (email.IsEmpty() && needsRefresh) missing.insert(known);
    }
    Json::Value& invitee = invitees.append(Json::objectValue);
    // The jid goes back as it was asked, not in its normalized form, so that the asker can match
    // it to its own list.
    invitee["jid"] = ToJson(jid);
    invitee["email"] = ToJson(email);
    invitee["encryptedEmail"] = ToJson(encryptedEmail);
    invitee["isScheduledUser"] = isScheduledUser;
  }
  return invitees;
}

}  // namespace

const AppBridgeEventHandler::Event AppBridgeEventHandler::kEvents[] = {
    {kMainClientEvents, "DLEv_GetChannelMembersEmailList", &AppBridgeEventHandler::OnEmailQueryStarted, false},
    {kMainClientEvents, "DLEv_Ntf_GetChannelMembersEmailList", &AppBridgeEventHandler::OnMemberEmails, false},
    {kPhoneEvents, "DLEv_InviteByPhone", &AppBridgeEventHandler::OnPhoneInvited, false},
    {kMainClientEvents, "DLEv_Ntf_ProfileCardInfoUpdatedWithJIDs", &AppBridgeEventHandler::OnContactCardsUpdated, true},
    {kMainClientEvents, "DLEv_MessageSend", &AppBridgeEventHandler::OnMessageSent, true},
};

AppBridgeEventHandler::AppBridgeEventHandler(bool isConf) : mIsConf(isConf) {}

void AppBridgeEventHandler::Unsubscribe() {
  // This comes before the test of the door: the time-outs of this object have to stop even when
  // another handler has taken its place there.
  OnSignOff();
  EventDoor& door = DoorOf(mIsConf);
  // Subscribe simply overwrites the target, so a newer handler may own the door by now.
  // Unregistering then would cut off its events.
  if (door.target != this) return;
  door.target = nullptr;
  const HostPtr<IWebViewEventHub> hub = EventHub();
  hub.Call(&IWebViewEventHub::UnregisterEventHandler, kMainClientEvents, &door);
  hub.Call(&IWebViewEventHub::UnregisterEventHandler, kPhoneEvents, &door);
}

void AppBridgeEventHandler::Subscribe() {
  EventDoor& door = DoorOf(mIsConf);
  // The target is set before the hub learns of the door, so an event that arrives during
  // registration already finds its handler.
  door.target = this;
  const HostPtr<IWebViewEventHub> hub = EventHub();
  for (const Event& event : kEvents)
    if (!event.mainClientOnly || !mIsConf) hub.Call(&IWebViewEventHub::RegisterEventHandler, event.group, event.name, &door);
}

void AppBridgeEventHandler::OnEventReceived(const WebViewEventRecord& event) {
  const Event* known = std::find_if(std::begin(kEvents), std::end(kEvents), [&](const Event& candidate) {
    // The group has to match as well as the name. Events not in the table, and those whose data
    // does not parse, are dropped without an answer.
    return candidate.group == event.type && event.name == candidate.name;
  });
  Json::Value data;
  if (known != std::end(kEvents) && VexaUtil::ParseJsonData(event.data, data, true)) (this->*known->handle)(data);
}

void AppBridgeEventHandler::OnPhoneInvited(const Json::Value& data) {
  Text requestId;
  if (Read(data, "jsCallId", requestId) && !requestId.IsEmpty())
    DeliverJsSdkCallResult(requestId, IsZero(data, "returnCode") ? JsError::Ok : JsError::RequestNotSent);
}

void AppBridgeEventHandler::OnMessageSent(const Json::Value& data) {
  Text requestId, channelId, messageId;
  Read(data, "jsCallId", requestId);
  const Json::Value* sent = FindMember(data, "result");
  // Without a result object the call ends as Failed. With one, an xmppError that is missing or not
  // 0 ends it as RequestNotSent.
  if (!sent || !sent->isObject()) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  if (!IsZero(*sent, "xmppError")) return DeliverJsSdkCallResult(requestId, JsError::RequestNotSent);
  Read(*sent, "sessionId", channelId);
  Read(*sent, "msgId", messageId);
  DeliverJsSdkCallResult(requestId, JsError::Ok, ComposeSentMessageJson(channelId, messageId));
}

// --- The e-mail addresses of a channel's members

void AppBridgeEventHandler::AddPendingEmailLookup(const Text& requestId, PendingEmailLookup lookup) {
  // Calls may end without an answer from the main client.
  std::erase_if(mPendingEmailLookups, [](const auto& pending) {
    J2CAPIInfo call;
    return !Core()->GetPendingJsCall(pending.first, call);
  });
  // The sweep has run before this line, so the new lookup is not tested by it. A second lookup
  // under the same request id replaces the first.
  mPendingEmailLookups[requestId] = std::move(lookup);
}

void AppBridgeEventHandler::OnEmailQueryStarted(const Json::Value& data) {
  Text requestId, queryId;
  J2CAPIInfo call;
  Read(data, "jsCallId", requestId);
  if (!Core()->GetPendingJsCall(requestId, call)) return;
  // Both helpers subscribe to this event, so each has to leave the other's calls alone; otherwise
  // the one without the lookup would refuse the call below.
  if (IsMeetingEnv(call.runningEnv) != mIsConf) return;  // the other helper's
  if (const Json::Value* query = FindMember(data, "result")) Read(*query, "reqId", queryId);

  const auto lookup = mPendingEmailLookups.find(requestId);
  if (lookup != mPendingEmailLookups.end() && !queryId.IsEmpty()) {
    lookup->second.reqId = queryId;
    return;
  }
  // Without a lookup or a query id, the later event with the addresses could not be matched to
  // this call, so it is refused now.
  mPendingEmailLookups.erase(requestId);
  DeliverJsSdkCallResult(requestId, JsError::RequestNotSent);
}

void AppBridgeEventHandler::OnMemberEmails(const Json::Value& data) {
  Text queryId, response;
  Read(data, "reqId", queryId);
  const auto found = std::find_if(mPendingEmailLookups.begin(), mPendingEmailLookups.end(),
                                  [&](const auto& pending) { return pending.second.reqId == queryId; });
  if (found == mPendingEmailLookups.end()) return;
  // Both values are copied, because the erase that follows destroys the entry they come from.
  const auto [requestId, lookup] = *found;
  mPendingEmailLookups.erase(found);

  int32_t error = 0;
  // Unlike the return codes above, a missing errorCode counts as success here; only a number other
  // than 0 refuses the call.
  if (Read(data, "errorCode", error) && error != 0) return DeliverJsSdkCallResult(requestId, JsError::RequestNotSent);
  Json::Value members;
  Read(data, "resp", response);
  // The member list arrives as JSON text within the event's JSON, hence the second parsing.
  if (!VexaUtil::ParseJsonData(response, members, true)) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  const Json::Value answer = ComposeMemberEmails(members, lookup, OwnEmail(requestId));
  DeliverJsSdkCallResult(requestId, JsError::Ok, VexaUtil::JsonToString(answer));
}

// --- The e-mail addresses of the meeting's invitees

void AppBridgeEventHandler::HandleGetEmails(uint32_t messageType, const Text& request, bool isFirstAttempt) {
  IPtAppDelegate* client = MainClient();
  Json::Value question;
  if (messageType != static_cast<uint32_t>(ProcessMessage::GetEmails) || !client) return;
  if (!VexaUtil::ParseJsonData(request, question, true)) return;
  Text inviteeRequestId;
  Read(question, "reqId", inviteeRequestId);
  std::set<Text> missing;
  Json::Value answer;
  answer["inviteesList"] = ComposeInvitees(question, *client, missing);
  // Only the first attempt may wait. The second one sends what is known, with empty e-mails where
  // a card never came, so a request cannot go round for ever.
  if (isFirstAttempt && !missing.empty() && WaitForContactCards(inviteeRequestId, request, missing)) return;

  answer["reqId"] = ToJson(inviteeRequestId);
  const Json::Value* api = FindMember(question, "APIName");
  answer["APIName"] = api ? *api : Json::Value();
  SendToConf(ProcessMessage::GetEmails, answer);
}

// False when the caller has to answer now. Otherwise the cards answer, or the time that they may take.
bool AppBridgeEventHandler::WaitForContactCards(const Text& inviteeRequestId, const Text& request,
                                                const std::set<Text>& missingJids) {
  IPtAppDelegate* client = MainClient();
  std::shared_ptr<QuolTask> timeout =
      PostNamedTask("CheckGetEmailsTimeoutOnce", kContactCardsTimeout, kOnce, 0, [inviteeRequestId] {
        // The task looks up the handler when it fires and does not capture this object, which may
        // be gone by then. Only the main client's door is asked.
        AppBridgeEventHandler* handler = DoorOf(false).target;
        Text request;
        if (handler && handler->TakeInviteeRequest(inviteeRequestId, request))
          handler->HandleGetEmails(static_cast<uint32_t>(ProcessMessage::GetEmails), request, false);
      });
  if (!client || !timeout) return false;
  // Stored before the cards are requested, since their update may come in while
  // RefreshContactCards is still running and has to find the request.
  mPendingInviteeRequests[inviteeRequestId] = {missingJids, request, std::move(timeout)};
  if (client->RefreshContactCards({missingJids.begin(), missingJids.end()})) return true;
  Text ignored;
  // If the refresh was refused and the request still waits, it is taken out and false makes the
  // caller answer. If it is gone, somebody has answered already, and true prevents a second
  // answer.
  return !TakeInviteeRequest(inviteeRequestId, ignored);  // answered meanwhile
}

bool AppBridgeEventHandler::TakeInviteeRequest(const Text& inviteeRequestId, Text& request) {
  // Taking the entry out decides who answers: the cards, the time-out or the failed refresh.
  // Whoever comes later finds nothing and gets false.
  const auto pending = mPendingInviteeRequests.extract(inviteeRequestId);
  if (!pending) return false;
  pending.mapped().timeoutTask->Stop(0);
  request = pending.mapped().requestText;
  return true;
}

void AppBridgeEventHandler::OnContactCardsUpdated(const Json::Value& data) {
  std::vector<Text> jids;
  Read(data, "jids", jids);
  // As sets, the ids match whatever their order or repetition, but they have to match in full: a
  // request that misses a and b is met by b, a, a and goes on waiting after a alone.
  std::set<Text> updated(jids.begin(), jids.end());
  updated.erase(Text());
  const auto found = std::find_if(mPendingInviteeRequests.begin(), mPendingInviteeRequests.end(),
                                  [&](const auto& pending) { return pending.second.missingJids == updated; });
  Text request;
  if (found != mPendingInviteeRequests.end() && TakeInviteeRequest(Text(found->first), request))
    HandleGetEmails(static_cast<uint32_t>(ProcessMessage::GetEmails), request, false);
}

void AppBridgeEventHandler::OnSignOff() {
  // The map is emptied first, so a time-out that still runs finds no request to answer.
  for (const auto& [id, request] : std::exchange(mPendingInviteeRequests, {})) request.timeoutTask->Stop(0);
}

}  // namespace quol_apps
