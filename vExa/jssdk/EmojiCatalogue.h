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

// Case and blanks around the key don't matter. The skin tones 2 to 6 are for emojis that have some, and are named without.
bool FindEmoji(const Text& key, EmojiKey kind, uint32_t skinTone, EmojiInfo& emoji);
bool HasSkinTones(const Text& emoji);

Json::Value DescribeEmoji(const EmojiInfo& emoji);
Json::Value ListEmojiCategories();

}  // namespace quol_apps
