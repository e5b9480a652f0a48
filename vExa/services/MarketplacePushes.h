// What the marketplace's push about an app means. The main client gets it, and passes its code on to the meeting.
#pragma once

#include <cstdint>

namespace quol_apps {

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
    case 4034: case 4037: case 4038: case 4039: case 4041: return PushEffect::Removal;
    case 4042: case 4043: return PushEffect::Notice;
    case 4044: return PushEffect::HostNotice;
    case 4045: case 4046: return PushEffect::Change;
    case 4047: return PushEffect::StaticResource;
    case 4048: return PushEffect::Detail;
  }
  return PushEffect::None;
}

}  // namespace quol_apps
