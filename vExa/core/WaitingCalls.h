// What the core keeps under a request id until somebody answers: the calls of pages, and the events on which the marketplace
// has yet to decide.
#pragma once

#include <cstddef>
#include <memory>
#include <unordered_map>
#include <vector>

#include "vExa/jssdk/CallRecords.h"

namespace quol_apps {

// Each app has room of its own, so that none takes the others' places. A page that is no app counts by itself.
class WaitingCalls {
 public:
  using Call = std::shared_ptr<const J2CAPIInfo>;

  static constexpr size_t JsApiMaxPendingNum = 1000;
  static constexpr size_t kMostBytesOfAnApp = 100 * 1024 * 1024;  // of arguments and data: mostly pictures

  bool HasRoomFor(const J2CAPIInfo& call) const;
  void Add(const Text& requestId, Call call);
  // Null when it does not wait.
  Call Find(const Text& requestId) const;
  Call Take(const Text& requestId);
  // Takes out all that pass the test, and answers their ids.
  template <class Test>
  std::vector<Text> TakeIf(Test&& test) {
    std::vector<Text> taken;
    for (const auto& [requestId, call] : mCalls)
      if (test(*call)) taken.push_back(requestId);
    for (const Text& requestId : taken) Take(requestId);
    return taken;
  }
  void Clear();

  const std::unordered_map<Text, Call>& All() const { return mCalls; }
  size_t CountOfApp(const J2CAPIInfo& call) const;

 private:
  struct Room {
    size_t calls = 0;
    size_t bytes = 0;
  };
  Room RoomOf(const J2CAPIInfo& call) const;

  std::unordered_map<Text, Call> mCalls;
  std::unordered_map<Text, Room> mRooms;  // what each app has taken
};

}  // namespace quol_apps
