// The running environments: where in the client an app runs.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <tuple>

#include "platform/KorString.h"

namespace quol_apps {

using VExaRunningEnv = uint32_t;
inline constexpr VExaRunningEnv kMainClientEnv = 0;
inline constexpr VExaRunningEnv kMeetingEnv = 1;
inline constexpr VExaRunningEnv kPhoneEnv = 2;
inline constexpr VExaRunningEnv kLobbyEnv = 3;
inline constexpr VExaRunningEnv kWaitingRoomEnv = 10;  // of the meeting's process, before there is a meeting
inline constexpr VExaRunningEnv kChatEnv = 11;
inline constexpr VExaRunningEnv kChannelEnv = 12;
inline constexpr VExaRunningEnv kRoomSystemEnv = 13;
inline constexpr VExaRunningEnv kLabEnv = 14;  // shows in the main client's window, and has a launcher of its own
inline constexpr VExaRunningEnv kContactCenterEnv = 30;
inline constexpr VExaRunningEnv kSmsDirectEnv = 32;
inline constexpr VExaRunningEnv kSmsChannelEnv = 33;
inline constexpr VExaRunningEnv kMeetingChatEnv = 36;
inline constexpr VExaRunningEnv kPlainMeetingEnv = 39;  // its pages are "inMeeting", whatever state the meeting is in
inline constexpr VExaRunningEnv kMeetingDirectChatEnv = 44;
inline constexpr VExaRunningEnv kFaxEnv = 45;
// Of these two the module knows only the lists that they stand in.
inline constexpr VExaRunningEnv kOtherChatEnv = 9;
inline constexpr VExaRunningEnv kOtherMeetingEnv = 40;

// The meeting's side; every other environment is the main client's.
inline constexpr std::array kMeetingEnvs{kMeetingEnv, kMeetingChatEnv, kPlainMeetingEnv, kOtherMeetingEnv,
                                         kMeetingDirectChatEnv};
// The main client's own chats.
inline constexpr std::array kMainClientChatEnvs{kOtherChatEnv, kChatEnv, kChannelEnv};
// All conversations, the phone's and the meeting's too: their apps have a chat context.
inline constexpr std::array kChatEnvs{kOtherChatEnv,  kChatEnv,        kChannelEnv,          kSmsDirectEnv,
                                      kSmsChannelEnv, kMeetingChatEnv, kMeetingDirectChatEnv};
// Here the launcher has a token for each environment; everywhere else it uses the main client's.
inline constexpr std::array kOwnLauncherTokenEnvs{
    kMainClientEnv, kMeetingEnv,       kPhoneEnv,     kLobbyEnv,      kChatEnv,        kChannelEnv,          kRoomSystemEnv,
    kLabEnv,        kContactCenterEnv, kSmsDirectEnv, kSmsChannelEnv, kMeetingChatEnv, kMeetingDirectChatEnv};

constexpr bool IsEnvIn(VExaRunningEnv env, std::span<const VExaRunningEnv> envs) {
  for (const VExaRunningEnv listed : envs) {
    if (listed == env) return true;
  }
  return false;
}
constexpr bool IsMeetingEnv(VExaRunningEnv env) { return IsEnvIn(env, kMeetingEnvs); }
constexpr bool IsMainClientChatEnv(VExaRunningEnv env) { return IsEnvIn(env, kMainClientChatEnvs); }
constexpr bool IsChatEnv(VExaRunningEnv env) { return IsEnvIn(env, kChatEnvs); }
constexpr bool HasOwnLauncherToken(VExaRunningEnv env) { return IsEnvIn(env, kOwnLauncherTokenEnvs); }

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
