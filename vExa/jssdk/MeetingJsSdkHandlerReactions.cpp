// What I show to the others: an emoji for a moment, or feedback that stays.
#include <algorithm>
#include <iterator>
#include <set>

#include "platform/Policy.h"
#include "vExa/core/Log.h"
#include "vExa/jssdk/EmojiCatalogue.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetEmojiReaction(ApiCall& call) {
  static constexpr const char* kTones[] = {"default", "light", "medium-light", "medium", "medium-dark", "dark"};
  static constexpr struct {
    const char* name;
    EmojiKey kind;
  } kKeys[] = {{"unicode", EmojiKey::CodePoints}, {"name", EmojiKey::Name}, {"emoji", EmojiKey::Emoji}};
  constexpr int32_t kSkinTonePolicy = 425;

  // A tone that the page names becomes the user's own.
  Text word;
  uint32_t tone = 0;
  if (call.args.Read("skinTone", word)) {
    const auto known = std::find_if(std::begin(kTones), std::end(kTones),
                                    [&](const char* name) { return word.CompareNoCase(name) == 0; });
    if (known != std::end(kTones)) tone = static_cast<uint32_t>(known - kTones) + 1;
  }
  const uint32_t shownTone = tone ? tone : static_cast<uint32_t>(Kor::QueryInt32PolicyValueFromMemory(kSkinTonePolicy));

  std::set<Text> emojis;
  for (const auto& [name, kind] : kKeys) {
    Text key;
    EmojiInfo emoji;
    if (!call.args.ReadNonEmpty(name, key)) continue;
    if (!FindEmoji(key, kind, shownTone, emoji)) return call.Fail(JsError::BadReaction);
    emojis.insert(emoji.emoji);
  }
  if (emojis.empty()) return call.Fail(JsError::BadArguments);
  if (emojis.size() > 1) return call.Fail(JsError::ReactionFieldsMismatch);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  int32_t code = JsError::Failed;
  if (!call.Meeting() || !sink || !call.Meeting()->SetEmojiReaction(*emojis.begin(), tone, code)) return call.Fail(code);
  sink.Call(&IVexaServiceUISink::OnVexaStateChanged, kStateEmojiReaction);
  return call.Ok();
}

int MeetingJsSdkHandler::j2cSetFeedbackReaction(ApiCall& call) {
  static constexpr const char* kFeedback[] = {"RAISEHAND", "YES", "NO", "SLOWDOWN", "SPEEDUP", "AWAY"};
  Text feedback;
  call.args.Read("feedback", feedback);
  feedback.MakeUpper();
  feedback.Trim();
  if (std::find(std::begin(kFeedback), std::end(kFeedback), feedback) == std::end(kFeedback))
    return call.Fail(JsError::BadArguments);
  int32_t code = JsError::Failed;
  return call.Meeting() && call.Meeting()->SetFeedbackReaction(feedback, code) ? call.Ok() : call.Fail(code);
}

int MeetingJsSdkHandler::j2cRemoveFeedbackReaction(ApiCall& call) {
  Text removed;
  return call.Meeting() && call.Meeting()->RemoveFeedbackReaction(removed) ? call.Ok() : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::j2cRemoveAllFeedbackReactions(ApiCall& call) {
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (!IsHostOrCoHost()) return call.Fail(JsError::NotPermitted);
  return call.Meeting()->RemoveAllFeedbackReactions() ? call.Ok() : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::j2cGetEmojiConfiguration(ApiCall& call) {
  Text configuration;
  int32_t code = JsError::Failed;
  return call.Meeting() && call.Meeting()->GetEmojiConfiguration(configuration, code) ? call.Ok(configuration)
                                                                                      : call.Fail(code);
}

}  // namespace quol_apps
