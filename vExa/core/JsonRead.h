// Typed reads from JSON that somebody else wrote. A missing member or one of another type leaves the target alone and
// answers false; nothing here throws.
#pragma once

#include <json/json.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <type_traits>
#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

// The member, or null when `object` is no object or has none of that name.
inline const Json::Value* FindMember(const Json::Value& object, const char* key) {
  return object.isObject() ? object.find(key, key + std::char_traits<char>::length(key)) : nullptr;
}

inline bool ReadValue(const Json::Value& value, Text& out) {
  const char *begin, *end;
  if (!value.isString() || !value.getString(&begin, &end)) return false;
  out = Text(begin, end);
  return true;
}
// A truth value or a number that fits the target's type.
template <class T>
requires std::is_arithmetic_v<T>
bool ReadValue(const Json::Value& value, T& out) {
  if (!value.is<T>()) return false;
  out = value.as<T>();
  return true;
}
// Elements of another type are passed over.
template <class T>
bool ReadValue(const Json::Value& value, std::vector<T>& out) {
  if (!value.isArray()) return false;
  out.clear();
  for (const Json::Value& element : value)
    if (T read{}; ReadValue(element, read)) out.push_back(std::move(read));
  return true;
}

template <class T>
bool Read(const Json::Value& object, const char* key, T& out) {
  const Json::Value* member = FindMember(object, key);
  return member && ReadValue(*member, out);
}

// A place or a size on the screen. Fractions are cut off, and what is too large for it is as large as can be.
inline bool ReadPixels(const Json::Value& object, const char* key, int32_t& out) {
  using Limits = std::numeric_limits<int32_t>;
  double number = 0;
  if (!Read(object, key, number)) return false;
  out = static_cast<int32_t>(std::clamp<double>(number, Limits::min(), Limits::max()));
  return true;
}

// jsoncpp takes no texts of ours.
inline Json::Value ToJson(const Text& text) { return Json::Value(text.Str()); }

}  // namespace quol_apps
