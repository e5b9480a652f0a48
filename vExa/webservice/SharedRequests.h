// Callers that wait for the same answer share one request, as long as it is young.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "platform/KorString.h"
#include "platform/Time.h"

namespace quol_apps {

class SharedRequests {
 public:
  // True: the caller has to send the request, under its own id. False: one is on its way and answers this caller too. `lost`
  // are those whose request took too long; the caller tells them.
  bool Begin(const Text& key, const Text& requestId, std::vector<Text>& lost) {
    Request& request = mRequests[key];
    const Kor::Time now = Kor::Time::MM_Now();
    if (!request.reqIds.empty() && (now - request.startTime).InSeconds() < kYoungSeconds) {
      request.reqIds.push_back(requestId);
      return false;
    }
    lost = std::exchange(request.reqIds, {requestId});
    request.startTime = now;
    return true;
  }

  // Everybody who waits for the answer to the request with this id, its sender first.
  std::vector<Text> End(const Text& key, const Text& requestId) {
    const auto request = mRequests.find(key);
    if (request == mRequests.end() || !(request->second.reqIds.front() == requestId)) return {};
    std::vector<Text> ids = std::move(request->second.reqIds);
    mRequests.erase(request);
    return ids;
  }

  // The request could not be sent: those who have joined it meanwhile.
  std::vector<Text> Cancel(const Text& key, const Text& requestId) {
    std::vector<Text> ids = End(key, requestId);
    if (!ids.empty()) ids.erase(ids.begin());
    return ids;
  }

  size_t Size() const { return mRequests.size(); }

 private:
  static constexpr int64_t kYoungSeconds = 61;
  struct Request {
    Kor::Time startTime;  // monotonic
    std::vector<Text> reqIds;
  };
  std::map<Text, Request> mRequests;
};

}  // namespace quol_apps
