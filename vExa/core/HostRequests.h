// Requests that the host numbers and answers later.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <utility>

#include "vExa/core/TimeOut.h"

namespace quol_apps {

template <class Id, class Answer>
class HostRequests {
 public:
  using Waiter = std::function<void(const Answer& answer)>;

  // After that time the answer is lost, and the waiter gets `lost`.
  HostRequests(uint64_t patienceMs, Answer lost) : mPatienceMs(patienceMs), mLost(std::move(lost)) {}

  // `send` asks the host, which gives the request its id; it answers false when the host refuses. The module's lock is away
  // meanwhile, so the answer may come before the id.
  template <class Send>
  bool Start(Send&& send, Waiter waiter) {
    Id id{};
    ++mUnderWay;
    const bool isSent = send(id);
    TimeOut timeOut;
    if (isSent) timeOut = TimeOut(mPatienceMs, [this, id] { Finish(id, mLost); });
    const auto early = mEarly.extract(id);
    if (--mUnderWay == 0) mEarly.clear();
    if (!isSent) return false;
    if (early)
      waiter(early.mapped());
    else
      mWaiting[id] = {std::move(waiter), std::move(timeOut)};
    return true;
  }

  // False when nobody waits for it.
  bool Finish(const Id& id, const Answer& answer) {
    const auto waiting = mWaiting.extract(id);
    if (!waiting && mUnderWay) mEarly[id] = answer;
    if (waiting) waiting.mapped().waiter(answer);
    return !waiting.empty();
  }

  // The host will not answer any more.
  void FinishAll(const Answer& answer) {
    for (const auto& [id, request] : std::exchange(mWaiting, {})) request.waiter(answer);
  }

  bool IsWaiting(const Id& id) const { return mWaiting.contains(id); }
  void Forget() { mWaiting.clear(); }
  size_t size() const { return mWaiting.size(); }

 private:
  struct Request {
    Waiter waiter;
    TimeOut timeOut;
  };

  const uint64_t mPatienceMs;
  const Answer mLost{};
  int mUnderWay = 0;
  std::map<Id, Answer> mEarly;
  std::map<Id, Request> mWaiting;
};

}  // namespace quol_apps
