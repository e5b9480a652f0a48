// The numbers by which the marketplace names page APIs and events.
#pragma once

#include <cstdint>
#include <span>

namespace quol_apps {

struct JsApiId {
  int32_t id;
  const char* name;
};

// In ascending order of the ids. Two names have two ids.
std::span<const JsApiId> GetJsApiIds();
const char* FindJsApiName(int32_t id);  // null for a number that isn't used

}  // namespace quol_apps
