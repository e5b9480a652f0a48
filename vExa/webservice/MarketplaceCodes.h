// The codes with which the marketplace says how an app stands, in a push or in a failed reply.
#pragma once

#include <cstdint>

namespace quol_apps {

// The main client gets the push, and passes its code on to the meeting.
enum class PushEffect {
  None,
  Removal,     // the user no longer has the app
  Notice,      // the user's list of apps has changed
  HostNotice,  // pages don't hear of it
  Change,      // of the app itself
  StaticResource,
  Detail,
};

constexpr PushEffect EffectOfCode(int32_t code) {
  switch (code) {
    case 4034:
    case 4037:
    case 4038:
    case 4039:
    case 4041:
      return PushEffect::Removal;
    case 4042:
    case 4043:
      return PushEffect::Notice;
    case 4044:
      return PushEffect::HostNotice;
    case 4045:
    case 4046:
      return PushEffect::Change;
    case 4047:
      return PushEffect::StaticResource;
    case 4048:
      return PushEffect::Detail;
  }
  return PushEffect::None;
}

// The client has words for what became of an app, but not for a push that only asks for something to be done.
constexpr bool IsAppStatusCode(int32_t code) {
  const PushEffect effect = EffectOfCode(code);
  return effect != PushEffect::None && effect != PushEffect::StaticResource && effect != PushEffect::Detail;
}

inline constexpr int32_t kCodesThatEndAnOpen[] = {4037, 4038, 4039, 40326};  // in an app's context

}  // namespace quol_apps
