// The emojis that pages can react with, and what they are called.
#pragma once

#include <json/json.h>

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

struct EmojiInfo {
  Text emoji;
  Text name;     // "thumbsup_tone3"
  Text unicode;  // "U+1F44D U+1F3FD"
};

enum class EmojiKey { CodePoints, Name, Emoji };

// Skin tones by the host's numbers. 0 is none at all; the user's own is kept as a policy.
inline constexpr const char* kSkinToneNames[] = {"", "default", "light", "medium-light", "medium", "medium-dark", "dark"};
constexpr uint32_t kDefaultSkinTone = 1, kLightestSkinTone = 2, kDarkestSkinTone = 6;
constexpr int32_t kSkinTonePolicy = 425;

// Case and blanks around the key don't matter. The skin tone is for emojis that have some, and are named without.
bool FindEmojiInfo(const Text& key, EmojiKey kind, uint32_t skinTone, EmojiInfo& emoji);
bool HasSkinTones(const Text& emoji);
// One of the six that the meeting's toolbar offers, as the emoji or as its name.
bool IsReactionEmoji(const Text& key);

Json::Value DescribeEmoji(const EmojiInfo& emoji);
Json::Value ListEmojiCategories();

}  // namespace quol_apps
