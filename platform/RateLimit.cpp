#include "platform/RateLimit.h"

#include "platform/Time.h"

namespace RateLimitFramework {

void CounterRateLimit::AddStrategy(const RateLimitStrategy& strategy, std::shared_ptr<DataCollector> collector) {
  std::lock_guard guard(mMutex);
  mStrategies[strategy.type] = {strategy, std::move(collector), {}};
}

void CounterRateLimit::AddDelegates(const std::vector<Text>& names) {
  std::lock_guard guard(mMutex);
  mDelegates.insert(mDelegates.end(), names.begin(), names.end());
}

bool CounterRateLimit::Check(const Text& key, int32_t type) {
  std::lock_guard guard(mMutex);
  const auto found = mStrategies.find(type);
  if (found == mStrategies.end()) return true;
  auto& [strategy, collector, passed] = found->second;
  const int64_t now = Kor::Time::MM_Now().ToMicroseconds() / 1000;
  const auto isOver = [&](int64_t time) { return time <= now - strategy.windowMs; };

  if (!passed.contains(key) && collector && passed.size() >= collector->capacity)
    std::erase_if(passed, [&](const auto& entry) { return isOver(entry.second.back()); });
  if (!passed.contains(key) && collector && passed.size() >= collector->capacity) return true;

  std::deque<int64_t>& times = passed[key];
  while (!times.empty() && isOver(times.front())) times.pop_front();
  if (times.size() >= static_cast<size_t>(strategy.count)) return false;
  times.push_back(now);
  return true;
}

}  // namespace RateLimitFramework
