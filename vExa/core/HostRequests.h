// Requests that the host numbers and answers later.
#pragma once

#include <functional>
#include <map>
#include <utility>

namespace quol_apps {

template <class Id, class Answer>
class HostRequests {
 public:
  using Waiter = std::function<void(const Answer& answer)>;

  // `send` asks the host, which gives the request its id; it answers false when the host refuses. The module's lock is away
  // meanwhile, so the answer may come before the id.
  template <class Send>
  bool Start(Send&& send, Waiter waiter) {
    Id id{};
    ++mUnderWay;
    const bool isSent = send(id);
    const auto early = mEarly.extract(id);
    if (--mUnderWay == 0) mEarly.clear();
    if (!isSent) return false;
    if (early)
      waiter(early.mapped());
    else
      mWaiting[id] = std::move(waiter);
    return true;
  }

  // False when nobody waits for it.
  bool Finish(const Id& id, const Answer& answer) {
    const auto waiting = mWaiting.extract(id);
    if (!waiting && mUnderWay) mEarly[id] = answer;
    if (waiting) waiting.mapped()(answer);
    return !waiting.empty();
  }

  // The host will not answer any more.
  void FinishAll(const Answer& answer) {
    for (const auto& [id, waiter] : std::exchange(mWaiting, {})) waiter(answer);
  }

  bool IsWaiting(const Id& id) const { return mWaiting.contains(id); }
  void Forget() { mWaiting.clear(); }
  size_t size() const { return mWaiting.size(); }

 private:
  int mUnderWay = 0;
  std::map<Id, Answer> mEarly;
  std::map<Id, Waiter> mWaiting;
};

}  // namespace quol_apps
