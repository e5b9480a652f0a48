#pragma once

#include <json/json.h>

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>

#include "platform/AppBridge.h"
#include "platform/KorString.h"

class QuolTask;

namespace quol_apps {

// A "qxGetUserEmails" call that waits for a page of a channel's member e-mails.
struct PendingEmailLookup {
  int32_t pageSize = 30;
  int32_t page = 0;
  Text lastValue;
  Text sessionId;  // the chat channel
  Text reqId;      // the main client's own id for the query, once it has told it
};

// Turns the answers of other components into answers of waiting calls, and looks up e-mails for the meeting process. The
// service helpers of the main client and of the meeting own one each.
class AppBridgeEventHandler {
 public:
  explicit AppBridgeEventHandler(bool isConf);
  ~AppBridgeEventHandler() { Unsubscribe(); }
  AppBridgeEventHandler(const AppBridgeEventHandler&) = delete;

  // Has the event hub deliver the events that this helper serves.
  void Subscribe();
  // Withdraws from it, and forgets who waits. No event reaches this object any more.
  void Unsubscribe();

  // Keeps the lookup that a call started, under the call's request id.
  void AddPendingEmailLookup(const Text& requestId, PendingEmailLookup lookup);

  // The meeting process asks for its invitees' e-mails with message 41; other messages are passed over. A first attempt may
  // wait for contact cards that the client has to fetch; the next one answers with what is known.
  void HandleGetEmails(uint32_t messageType, const Text& request, bool isFirstAttempt);

  void OnEventReceived(const WebViewEventRecord& event);

  // Forgets who waits; no time-out fires any more.
  void OnSignOff();

 private:
  struct Event {
    uint32_t group;
    const char* name;
    void (AppBridgeEventHandler::*handle)(const Json::Value& data);
    bool mainClientOnly;
  };
  static const Event kEvents[];
  struct PendingInviteeEmailRequest {
    std::set<Text> missingJids;
    Text requestText;
    std::shared_ptr<QuolTask> timeoutTask;
  };

  void OnPhoneInvited(const Json::Value& data);
  void OnMessageSent(const Json::Value& data);
  void OnEmailQueryStarted(const Json::Value& data);
  void OnMemberEmails(const Json::Value& data);
  void OnContactCardsUpdated(const Json::Value& data);

  bool WaitForContactCards(const Text& inviteeRequestId, const Text& request, const std::set<Text>& missingJids);
  bool TakeInviteeRequest(const Text& inviteeRequestId, Text& request);

  const bool mIsConf;
  std::unordered_map<Text, PendingEmailLookup> mPendingEmailLookups;   // by request id
  std::map<Text, PendingInviteeEmailRequest> mPendingInviteeRequests;  // by the meeting's id; main client only
};

}  // namespace quol_apps
