// What the meeting reports for another of its rooms: it is taken up once I am there.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <utility>

namespace quol_apps {

// A room is a conference instance of the meeting. Its reports go with my visit, and the latest count: participants send as
// many as they like.
template <class Report>
class DeferredReports {
 public:
  static constexpr size_t kMost = 100;

  void Add(Report report, uint32_t confInstType) {
    if (mReports.size() >= kMost) mReports.pop_front();
    mReports.emplace_back(std::move(report), confInstType);
  }
  // Whoever takes them may put any of them off once more.
  std::deque<std::pair<Report, uint32_t>> TakeAll() { return std::exchange(mReports, {}); }
  void Forget(uint32_t confInstType) {
    std::erase_if(mReports, [=](const auto& entry) { return entry.second == confInstType; });
  }

 private:
  std::deque<std::pair<Report, uint32_t>> mReports;
};

}  // namespace quol_apps
