// What pages call and hear waits here until the marketplace has allowed it.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>

#include "platform/KorString.h"
#include "platform/Time.h"
#include "vExa/core/JsApiControl.h"
#include "vExa/core/TimeOut.h"

namespace quol_apps {

class MarketplaceRequest;

// The marketplace's word on a call or an event.
struct CallVerdict {
  bool isAllowed = false;
  JsApiControl control;
  Text message;
  int32_t code = 0;       // of a refusal
  bool isOutage = false;  // nobody is there to judge, or too busy: who waits need not ask
};

// Calls of one key go on in the order in which they came: "off, then on" must not end as "off". The first one is asked about
// alone, because the word on it often frees those behind it. If it does not, all are asked about at once. What the
// marketplace would judge alike shares a question.
class CallChecks {
 public:
  // VexaInterfaceImpl::OnVerifyJsCall gets the answer. `params` is what the marketplace sees of the arguments.
  void Ask(const Text& key, const Text& requestId, const Text& params, std::unique_ptr<MarketplaceRequest> request);
  // For a call that needs no check. False: it has to wait for none of its key, and may go on now.
  bool StandBehind(const Text& key, const Text& requestId);
  void OnAnswer(const Text& key, const Text& requestId, const CallVerdict& verdict);

 private:
  struct Question {
    Text params;
    std::unique_ptr<MarketplaceRequest> request;  // until it is sent
    Kor::Time sentAt;                             // monotonic
    std::optional<CallVerdict> verdict;
    TimeOut patience;

    bool IsUnderWay() const { return !request && !verdict; }
  };
  struct Call {
    Text requestId;
    std::shared_ptr<Question> question;  // null: allowed already

    bool HoldsOthers() const;
  };
  struct Queue {
    std::deque<Call> calls;
    bool asksAboutAll = false;
  };

  void Send(const Text& key);
  void PostGoOn(const Text& key);
  void GoOn(const Text& key);
  std::optional<Call> FindNext(const Text& key);
  void Remove(const Text& key, const Text& requestId);

  std::map<Text, Queue> mQueues;
};

}  // namespace quol_apps
