// What I show to the others: reactions, feedback, and the indicators of apps.
#include <algorithm>

#include "platform/Policy.h"
#include "vExa/core/Log.h"
#include "vExa/jssdk/EmojiCatalogue.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// By the meeting's own numbers. A raised hand is none of its feedback values but a command.
struct FeedbackName {
  uint32_t value;
  const char* accepted;
  const char* reported;
};
constexpr FeedbackName kFeedback[] = {{kNoFeedback, "NONE", "None"},
                                      {kRaisedHand, "RAISEHAND", "RaiseHand"},
                                      {2, "YES", "Yes"},
                                      {3, "NO", "No"},
                                      {4, "SPEEDUP", "SpeedUp"},
                                      {5, "SLOWDOWN", "SlowDown"},
                                      {9, "AWAY", "Away"}};

bool Succeed(const char* method, const Text& what) {
  if (logging::IsClientLogEnabled()) Log(kLogInfo, method) << what;
  return true;
}

}  // namespace

Text VexaConfAppDelegate::GetSkinTone(uint32_t skinTone) {
  return skinTone <= kDarkestSkinTone ? kSkinToneNames[skinTone] : "";
}

bool VexaConfAppDelegate::SetEmojiReaction(const Text& emoji, uint32_t skinTone, int32_t& code) {
  code = JsError::Failed;
  HostPtr inst = GetCurrentConfInst();
  HostPtr reactions = Next(GetConfMgrAPI(), &IKorConfMgrAPI::Reactions);
  if (!inst || !GetCurrentMeetingItem() || !reactions) return false;
  const MeetingItemInfo item = CurrentItem();
  const bool hasSwitches = item.isWebinar || item.isBreakoutRoom || HasMeetingDetails();
  if (hasSwitches && !(item.isWebinar ? item.webinarReactions : item.meetingReactions)) {
    code = item.isWebinar ? JsError::WebinarReactionsDisabled : JsError::MeetingReactionsDisabled;
    return false;
  }
  const bool takesAny = !hasSwitches || (!item.isWebinar && item.anyReaction);
  if (!takesAny && !reactions.Call(&IReactions::AcceptsEmoji, emoji)) {
    code = JsError::BadReaction;
    return false;
  }

  if (skinTone) {
    const uint32_t tone = skinTone <= kDarkestSkinTone ? skinTone : kDefaultSkinTone;
    ModuleLock::Release away;
    Kor::UpdateUserSettingAsInt32(kSkinTonePolicy, static_cast<int32_t>(tone), 1, nullptr);
  }
  if (!inst.Call(&IConfInst::SendReaction, emoji)) return false;
  code = JsError::Ok;
  return true;
}

bool VexaConfAppDelegate::GetEmojiConfiguration(Text& configuration, int32_t& code) {
  configuration = {};
  auto fail = [&](int32_t why, const char* text) {
    code = why;
    Log(kLogFailure, "GetEmojiConfiguration") << text;
    return false;
  };
  HostPtr manager = GetConfMgrAPI();
  if (!manager) return fail(JsError::Failed, "Failed to get the configuration manager.");
  if (!GetCurrentConfInst()) return fail(JsError::Failed, "Failed to get the main conf inst.");
  if (!GetCurrentMeetingItem()) return fail(JsError::Failed, "Failed to get the configuration context.");
  HostPtr reactions = Next(manager, &IKorConfMgrAPI::Reactions);
  if (!reactions) return fail(JsError::Failed, "Failed to get the reactions API.");
  const MeetingItemInfo item = CurrentItem();
  if (item.isWebinar && !item.webinarReactions)
    return fail(JsError::WebinarReactionsDisabled,
                "Can not process the reaction request. The webinar reactions feature is disabled.");
  if ((item.isBreakoutRoom || HasMeetingDetails()) && !item.meetingReactions)
    return fail(JsError::MeetingReactionsDisabled,
                "Can not process the reaction request. The meeting reactions feature is disabled.");
  configuration = reactions.Call(&IReactions::EmojiConfiguration);
  return !configuration.IsEmpty() || fail(JsError::Failed, "Failed to get emojis.");
}

bool VexaConfAppDelegate::SetFeedbackReaction(const Text& feedback, int32_t& code) {
  code = JsError::Ok;
  auto fail = [&](int32_t why, const char* text) {
    code = why;
    Log(kLogFailure, "SetFeedbackReaction") << text;
    return false;
  };
  HostPtr inst = GetCurrentConfInst();
  if (!inst) return fail(JsError::Failed, "Failed to get the main conf inst.");
  Text name = feedback;
  name.MakeUpper();
  name.Trim();
  const auto known = std::ranges::find_if(kFeedback, [&](const FeedbackName& known) { return name == known.accepted; });
  if (known == std::end(kFeedback)) return fail(JsError::Failed, "Failed to get feedback enum.");
  if (known->value == kRaisedHand) {
    if (!inst.Call(&IConfInst::SendCommand, ConfCommand::RaiseMyHand, 0))
      return fail(JsError::Failed, "Failed to raise hand.");
    return Succeed("SetFeedbackReaction", "Successfully raised hand.");
  }

  if (!GetCurrentMeetingItem()) return fail(JsError::Failed, "Failed to get the configuration context.");
  const MeetingItemInfo item = CurrentItem();
  if (item.isWebinar) return fail(JsError::NoFeedbackInWebinar, "Feedback is not supported in a webinar.");
  if (!item.feedback)
    return fail(JsError::FeedbackDisabled, "Can not process the feedback request. The feedback feature is disabled.");
  HostPtr component = Next(inst, &IConfInst::Feedback);
  if (!component) return fail(JsError::Failed, "Failed to get the feedback API.");
  if (!component.Call(&IConfFeedback::SetFeedback, known->value))
    return fail(JsError::Failed, ("Failed to set feedback reaction: " + feedback).c_str());
  return Succeed("SetFeedbackReaction", "Successfully set feedback to: " + feedback);
}

bool VexaConfAppDelegate::RemoveFeedbackReaction(Text& removed) {
  HostPtr inst = GetCurrentConfInst();
  const ConfUser me = GetMyUserInSelectedConfInst();
  if (!inst || !me) return false;
  auto fail = [](const char* text) {
    Log(kLogFailure, "RemoveFeedbackReaction") << text;
    return false;
  };
  const auto known = std::ranges::find(kFeedback, me.feedback, &FeedbackName::value);
  if (known == std::end(kFeedback)) {
    Log(kLogFailure, "RemoveFeedbackReaction") << "Failed to get feedback string from enum: " << me.feedback;
    return false;
  }
  removed = known->reported;
  if (known->value == kRaisedHand) {
    if (!inst.Call(&IConfInst::SendCommand, ConfCommand::LowerMyHand, 0)) return fail("Failed to remove raise hand.");
    return Succeed("RemoveFeedbackReaction", "Successfully removed raise hand.");
  }
  HostPtr component = Next(inst, &IConfInst::Feedback);
  if (!component) return fail("Failed to get the feedback API.");
  return component.Call(&IConfFeedback::SetFeedback, kNoFeedback) || fail("Failed to remove reaction.");
}

bool VexaConfAppDelegate::RemoveAllFeedbackReactions() {
  return Next(GetActiveMeeting(), &IMeeting::MeetingFeedback).Call(&IMeetingFeedback::ResetAllFeedback);
}

uint32_t VexaConfAppDelegate::GetUserFeedback(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingFeedback).Call(&IMeetingFeedback::FeedbackOf, userId);
}

// --- Indicators

bool VexaConfAppDelegate::SetDynamicIndicator(uint32_t& requestNumber, const DynamicIndicatorSetRequest& indicator) {
  return GetMeetingApp().Call(&IMeetingApp::SetIndicator, requestNumber, indicator);
}

bool VexaConfAppDelegate::SendDynamicIndicatorRequest(uint32_t& requestNumber, const Text& appId) {
  return GetMeetingApp().Call(&IMeetingApp::RemoveIndicator, requestNumber, appId);
}

bool VexaConfAppDelegate::UpdateDynamicIndicator(uint32_t& requestNumber, const tqv::timer_update_data_t& indicator) {
  return GetMeetingApp().Call(&IMeetingApp::UpdateIndicator, requestNumber, indicator);
}

uint64_t VexaConfAppDelegate::GetMeetingServerTime() { return App().serverTime; }

bool VexaConfAppDelegate::GetDynamicIndicatorList(std::map<Text, tqv::timer_update_data_t>& indicators) {
  HostPtr app = GetMeetingApp();
  if (!app || IsMultiConfStateThree()) return false;
  indicators = app.Call(&IMeetingApp::Indicators);
  return !indicators.empty();
}

}  // namespace quol_apps
