// The running environments: where in the client an app runs.
#pragma once

#include <cstdint>
#include <tuple>

#include "platform/KorString.h"

namespace quol_apps {

using VExaRunningEnv = uint32_t;
inline constexpr VExaRunningEnv kMainClientEnv = 0;
inline constexpr VExaRunningEnv kMeetingEnv = 1;
inline constexpr VExaRunningEnv kLobbyEnv = 3;
inline constexpr VExaRunningEnv kWaitingRoomEnv = 10;  // of the meeting's process, before there is a meeting
inline constexpr VExaRunningEnv kLabEnv = 14;  // shows in the main client's window, and has a launcher of its own

// True for the environments that belong to a meeting: its windows, its chat, its green room and its breakout rooms.
constexpr bool IsMeetingEnv(VExaRunningEnv env) { return env <= 44 && (0x119000000002ull >> env & 1); }

// An app in an environment: the key of what is kept per app. Meeting entries sort after all others.
struct VexaAppEnvKey {
  VexaAppEnvKey(Text appId, VExaRunningEnv env)
      : appId(std::move(appId)), runningEnv(env), isMeetingEnv(IsMeetingEnv(env)) {}

  Text appId;
  VExaRunningEnv runningEnv;
  bool isMeetingEnv;

  friend bool operator<(const VexaAppEnvKey& a, const VexaAppEnvKey& b) {
    return std::tie(a.isMeetingEnv, a.appId, a.runningEnv) < std::tie(b.isMeetingEnv, b.appId, b.runningEnv);
  }
};

}  // namespace quol_apps
