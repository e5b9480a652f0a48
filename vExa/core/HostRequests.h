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
    ++underWay_;
    const bool isSent = send(id);
    const auto early = early_.extract(id);
    if (--underWay_ == 0) early_.clear();
    if (!isSent) return false;
    if (early)
      waiter(early.mapped());
    else
      waiting_[id] = std::move(waiter);
    return true;
  }

  // False when nobody waits for it.
  bool Finish(const Id& id, const Answer& answer) {
    const auto waiting = waiting_.extract(id);
    if (!waiting && underWay_) early_[id] = answer;
    if (waiting) waiting.mapped()(answer);
    return !waiting.empty();
  }

  // The host will not answer any more.
  void FinishAll(const Answer& answer) {
    for (const auto& [id, waiter] : std::exchange(waiting_, {})) waiter(answer);
  }

  bool IsWaiting(const Id& id) const { return waiting_.contains(id); }
  void Forget() { waiting_.clear(); }
  size_t size() const { return waiting_.size(); }

 private:
  int underWay_ = 0;
  std::map<Id, Answer> early_;
  std::map<Id, Waiter> waiting_;
};

}  // namespace quol_apps
