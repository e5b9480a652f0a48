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
namespace {

// 0 when the page names none that we know.
uint32_t ReadSkinTone(const CallArgs& args) {
  // A word that can't be read leaves this empty, and it then goes through the same lookup as a
  // word we don't know.
  Text word;
  args.Read("skinTone", word);
  word.Trim();
  const size_t tone = VexaUtil::IndexOfWord(word, kSkinToneNames);
  // The bound is tested while the index is still a size_t, so a large one becomes 0 and isn't cut
  // down to a wrong tone. The first name in kSkinToneNames gives 0 too, which j2cSetEmojiReaction
  // can't tell from no name at all.
  return tone <= kDarkestSkinTone ? static_cast<uint32_t>(tone) : 0;
}

// The tone to draw with when the page names none. The guard stays in scope until the policy has
// been read.
uint32_t MySkinTone() {
  ModuleLock::Release away;
  return static_cast<uint32_t>(Kor::QueryInt32PolicyValueFromMemory(kSkinTonePolicy));
}

// A page may name it in up to three ways, which must agree.
int32_t ReadEmoji(const CallArgs& args, uint32_t skinTone, Text& emoji) {
  static constexpr struct {
    const char* name;
    EmojiKey kind;
  } kKeys[] = {{"unicode", EmojiKey::CodePoints}, {"name", EmojiKey::Name}, {"emoji", EmojiKey::Emoji}};
  // A set, so that keys which lead to the same emoji count once. A page that sends a name and code
  // points for one emoji leaves one entry, and two different emojis leave two, which is a
  // mismatch.
  std::set<Text> named;
  for (const auto& [name, kind] : kKeys) {
    Text key;
    EmojiInfo found;
    // A key that can't be read is passed over, but one that is read and not found ends the whole
    // call, even if another key was good.
    if (!args.Read(name, key)) continue;
    if (!FindEmojiInfo(key, kind, skinTone, found)) return JsError::BadReaction;
    named.insert(found.emoji);
  }
  if (named.empty()) return JsError::BadArguments;
  if (named.size() > 1) return JsError::ReactionFieldsMismatch;
  emoji = *named.begin();
  return JsError::Ok;
}

constexpr const char* kNoMeeting = "Failed to get the configuration manager.";

}  // namespace

// A tone that the page names becomes the user's own.
Answered MeetingJsSdkHandler::j2cSetEmojiReaction(ApiCall& call) {
  const uint32_t tone = ReadSkinTone(call.args);
  Text emoji;
  // With tone 0 the lookup falls back on the user's own tone, while SetEmojiReaction below still
  // gets the 0, so the meeting can tell that the page named none.
  if (const int32_t code = ReadEmoji(call.args, tone ? tone : MySkinTone(), emoji)) return call.Fail(code);
  IConfAppDelegate* meeting = call.Meeting();
  // Tested before the meeting is touched, so no reaction is set when there is no sink to tell of
  // it.
  if (!meeting || !call.Sink()) return call.Fail(JsError::Failed);
  // The code starts as Failed, so a refusal that sets no code of its own still reaches the page as
  // a failure.
  if (int32_t code = JsError::Failed; !meeting->SetEmojiReaction(emoji, tone, code)) return call.Fail(code);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateEmojiReaction);
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cSetFeedbackReaction(ApiCall& call) {
  static constexpr const char* kFeedback[] = {"RAISEHAND", "YES", "NO", "SLOWDOWN", "SPEEDUP", "AWAY"};
  Text feedback;
  if (!call.args.IsObject()) return RefuseCall(call, __func__, JsError::BadArguments, "Failed to parse json data");
  if (!call.args.ReadNonEmpty("feedback", feedback))
    return RefuseCall(call, __func__, JsError::BadArguments, "Invalid set feedback request.");
  feedback.MakeUpper();
  // Case and outer blanks don't count: " yes " becomes "YES" and passes. The meeting gets this
  // cleaned word, not the page's spelling.
  feedback.Trim();
  if (std::find(std::begin(kFeedback), std::end(kFeedback), feedback) == std::end(kFeedback))
    return RefuseCall(call, __func__, JsError::BadArguments, "Invalid feedback: *****");
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return RefuseCall(call, __func__, JsError::Failed, kNoMeeting);
  int32_t code = JsError::Failed;
  return meeting->SetFeedbackReaction(feedback, code) ? call.Ok() : call.Fail(code);
}

Answered MeetingJsSdkHandler::j2cRemoveFeedbackReaction(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return RefuseCall(call, __func__, JsError::Failed, kNoMeeting);
  Text removed;
  return meeting->RemoveFeedbackReaction(removed) ? call.Ok() : call.Fail(JsError::Failed);
}

Answered MeetingJsSdkHandler::j2cRemoveAllFeedbackReactions(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return RefuseCall(call, __func__, JsError::Failed, kNoMeeting);
  // The role is tested before the meeting is asked, since this clears the feedback of other people
  // too.
  if (!IsHostOrCoHost())
    return RefuseCall(call, __func__, JsError::NotPermitted,
                      "The user doesn't have permission to remove all participants' feedback.");
  if (!meeting->RemoveAllFeedbackReactions())
    return RefuseCall(call, __func__, JsError::Failed, "Failed to remove reactions.");
  Log(kLogInfo, __func__) << "Successfully removed all the reaction.";
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cGetEmojiConfiguration(ApiCall& call) {
  Text configuration;
  int32_t code = JsError::Failed;
  // Without a meeting the getter isn't called, and the code is still the Failed it started with.
  return call.Meeting() && call.Meeting()->GetEmojiConfiguration(configuration, code) ? call.Ok(configuration)
                                                                                      : call.Fail(code);
}

}  // namespace quol_apps
