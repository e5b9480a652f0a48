// A limiter that counts per key and tells when there are too many. It only observes.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/KorString.h"

namespace RateLimitFramework {

struct RateLimitStrategy {
  int32_t type;
  int32_t count;     // so many pass
  int64_t windowMs;  // in any span of this length
  int64_t reportEveryMs;
};

class DataCollector {
 public:
  explicit DataCollector(size_t capacity = 500) : capacity(capacity) {}
  size_t capacity;  // how many keys are watched at a time
};

class CounterRateLimit {
 public:
  void AddStrategy(const RateLimitStrategy& strategy, std::shared_ptr<DataCollector> collector);
  void AddDelegates(const std::vector<Text>& names);
  bool Check(const Text& key, int32_t type);  // counts; false when it is one too many

 private:
  struct Watch {
    RateLimitStrategy strategy;
    std::shared_ptr<DataCollector> collector;
    std::map<Text, std::deque<int64_t>> passed;
  };
  std::mutex mMutex;
  std::map<int32_t, Watch> mStrategies;
  std::vector<Text> mDelegates;
};

}  // namespace RateLimitFramework
