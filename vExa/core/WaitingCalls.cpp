/*
 * Keeps calls by request id and, beside them, a running total of calls and bytes for each owner.
 * HasRoomFor reads the totals but reserves nothing, and Add does not check them, so a caller has
 * to ask before it adds. Add and Take change both maps together, which keeps the totals equal to
 * the sum of the calls that wait.
 */
#include "vExa/core/WaitingCalls.h"

#include <utility>

namespace quol_apps {
namespace {

const Text& OwnerOf(const J2CAPIInfo& call) { return call.appId.IsEmpty() ? call.webviewId : call.appId; }
// The page chooses each of these texts.
size_t BytesOf(const J2CAPIInfo& call) {
  return call.params.GetLength() + call.eventData.GetLength() + call.jsCallId.GetLength() + call.funcName.GetLength() +
         call.moduleName.GetLength() + call.curUrl.GetLength();
}

}  // namespace

WaitingCalls::Room WaitingCalls::RoomOf(const J2CAPIInfo& call) const {
  const auto room = mRooms.find(OwnerOf(call));
  return room == mRooms.end() ? Room() : room->second;
}

bool WaitingCalls::HasRoomFor(const J2CAPIInfo& call) const {
  const Room taken = RoomOf(call);
  // With 999 calls waiting one more fits, with 1000 none does; the bytes may reach their limit
  // exactly.
  return taken.calls < JsApiMaxPendingNum && taken.bytes + BytesOf(call) <= kMostBytesOfAnApp;
}

size_t WaitingCalls::CountOfApp(const J2CAPIInfo& call) const { return RoomOf(call).calls; }

void WaitingCalls::Add(const Text& requestId, Call call) {
  const auto [entry, isNew] = mCalls.try_emplace(requestId, std::move(call));
  // A request id that already waits keeps its first call, and nothing is counted twice.
  if (!isNew) return;
  Room& room = mRooms[OwnerOf(*entry->second)];
  ++room.calls;
  room.bytes += BytesOf(*entry->second);
}

WaitingCalls::Call WaitingCalls::Find(const Text& requestId) const {
  const auto waiting = mCalls.find(requestId);
  return waiting == mCalls.end() ? nullptr : waiting->second;
}

WaitingCalls::Call WaitingCalls::Take(const Text& requestId) {
  auto waiting = mCalls.extract(requestId);
  if (waiting.empty()) return nullptr;
  const J2CAPIInfo& call = *waiting.mapped();
  const auto room = mRooms.find(OwnerOf(call));
  // Add made this room, so it is there. The same fields are counted as in Add, so they must not
  // change while the call waits.
  room->second.bytes -= BytesOf(call);
  if (--room->second.calls == 0) mRooms.erase(room);
  return std::move(waiting.mapped());
}

void WaitingCalls::Clear() {
  mCalls.clear();
  mRooms.clear();
}

}  // namespace quol_apps
