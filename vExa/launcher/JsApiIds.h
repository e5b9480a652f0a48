// The numbers by which the marketplace names page APIs and events.
#pragma once

#include <cstdint>
#include <span>

namespace quol_apps {

// A set of ids travels as decimal words of so many bits each.
inline constexpr int kJsApiIdsPerWord = 63;

struct JsApiId {
  int32_t id;
  const char* name;
};

// The table is a constant, in ascending order of the ids. Two names have two ids.
std::span<const JsApiId> BuildJsApiIdTable();
const char* FindJsApiName(int32_t id);  // null for a number that isn't used

}  // namespace quol_apps
