#include "vExa/webservice/CallChecks.h"

#include <algorithm>
#include <utility>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr Kor::TimeDelta kLateAfter = Kor::TimeDelta::FromSeconds(5);

}  // namespace

// Nobody waits behind a late answer, which may never come.
bool CallChecks::Call::HoldsOthers() const {
  return !question || !question->IsUnderWay() || Kor::Time::MM_Now() - question->sentAt < kLateAfter;
}

void CallChecks::Ask(const Text& key, const Text& requestId, const Text& params,
                     std::unique_ptr<MarketplaceRequest> request) {
  Queue& queue = mQueues[key];
  const Call last = queue.calls.empty() ? Call() : queue.calls.back();
  const bool isAlike = last.question && last.HoldsOthers() && !last.question->verdict && last.question->params == params;
  if (isAlike) Log(kLogInfo, "VerifyJsCall") << ", coalesced (in-flight dedup), reqId:" << requestId;
  queue.calls.push_back({requestId, isAlike ? last.question : std::make_shared<Question>(params, std::move(request))});
  if (queue.calls.size() == 1 || queue.asksAboutAll || !queue.calls.front().HoldsOthers()) Send(key);
}

bool CallChecks::StandBehind(const Text& key, const Text& requestId) {
  const auto queue = mQueues.find(key);
  if (queue == mQueues.end()) return false;
  queue->second.calls.push_back({requestId, nullptr});
  PostGoOn(key);  // nothing else may wake it: late answers hold nobody up, and may never come
  return true;
}

void CallChecks::Send(const Text& key) {
  // Sending calls out, and the queue may change or go meanwhile.
  for (auto queue = mQueues.find(key); queue != mQueues.end(); queue = mQueues.find(key)) {
    const auto next =
        std::ranges::find_if(queue->second.calls, [](const Call& call) { return call.question && call.question->request; });
    if (next == queue->second.calls.end()) return;
    const auto [requestId, question] = *next;
    Log(kLogInfo, "VerifyJsCall") << ", start in-flight jssdk check, reqId:" << requestId << ", map size:" << mQueues.size();
    question->sentAt = Kor::Time::MM_Now();
    auto request = std::exchange(question->request, nullptr);
    if (!QuolAppWebService::GetInstance()->GetAccessor()->SendMarketplaceRequest(std::move(request), requestId))
      OnAnswer(key, requestId, {.code = JsError::RequestNotSent});
    question->patience = TimeOut(kLateAfter.InMilliseconds(), [=, this] { PostGoOn(key); });
  }
}

// On the worker loop, behind what was posted before.
void CallChecks::OnAnswer(const Text& key, const Text& requestId, const CallVerdict& verdict) {
  Core()->PostTask([=, this] {
    const auto queue = mQueues.find(key);
    if (queue == mQueues.end()) return;
    const auto call = std::ranges::find(queue->second.calls, requestId, &Call::requestId);
    if (call == queue->second.calls.end() || !call->question || call->question->verdict) return;
    const Text params = call->question->params;
    call->question->verdict = verdict;
    for (const Call& other : queue->second.calls) {
      const bool isLateAndAlike = !other.HoldsOthers() && other.question->params == params;
      const bool needNotAsk = verdict.isOutage && other.question && other.question->request;
      if (!isLateAndAlike && !needNotAsk) continue;
      other.question->request = nullptr;
      other.question->verdict = verdict;
    }
    PostGoOn(key);
  });
}

// Behind the calls that needed no check and came before.
void CallChecks::PostGoOn(const Text& key) {
  Core()->PostCall([this, key] { GoOn(key); });
}

void CallChecks::GoOn(const Text& key) {
  while (const std::optional<Call> call = FindNext(key)) {
    const bool hasAnswer = Core()->FindPendingJsCall(call->requestId) != nullptr;  // an event has none
    if (call->question && call->question->verdict) {
      const CallVerdict& verdict = *call->question->verdict;
      Core()->OnVerifyJsCall(call->requestId, verdict.isAllowed, verdict.control, verdict.message, verdict.code);
    } else if (!call->question || Core()->IsAllowedMeanwhile(call->requestId)) {
      Core()->HandleOnVerifyJsCall(call->requestId, true, {}, JsError::Ok);
    } else {
      if (const auto queue = mQueues.find(key); queue != mQueues.end()) queue->second.asksAboutAll = true;
      return Send(key);
    }
    Remove(key, call->requestId);         // last, so that who comes meanwhile stands behind it
    if (hasAnswer) return PostGoOn(key);  // behind the answer: a thousand may wait, and long ones would pile up
  }
}

// Whose turn it is. Nobody's while the answer to the first one may still come soon.
std::optional<CallChecks::Call> CallChecks::FindNext(const Text& key) {
  const auto queue = mQueues.find(key);
  if (queue == mQueues.end()) return std::nullopt;
  const auto next = std::ranges::find_if(queue->second.calls, &Call::HoldsOthers);
  if (next == queue->second.calls.end() || (next->question && next->question->IsUnderWay())) return std::nullopt;
  return *next;
}

void CallChecks::Remove(const Text& key, const Text& requestId) {
  const auto queue = mQueues.find(key);
  if (queue == mQueues.end()) return;
  std::deque<Call>& calls = queue->second.calls;
  const auto done = std::ranges::find(calls, requestId, &Call::requestId);
  if (done == calls.end()) return;
  // Those before it are late. If they went on now, they would undo what has just been done.
  for (auto call = calls.begin(); call != done; ++call)
    call->question->verdict = CallVerdict{.code = JsError::RequestNotSent};
  calls.erase(done);
  if (calls.empty()) mQueues.erase(queue);
}

}  // namespace quol_apps
