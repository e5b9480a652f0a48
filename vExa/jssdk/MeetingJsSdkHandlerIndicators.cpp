// The label or the timer that an app shows to the whole meeting.
#include <algorithm>
#include <limits>
#include <map>
#include <string>

#include "platform/Convert.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/DynamicIndicator.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// The second limit counts the records of all apps in the meeting. An app that replaces its own
// indicator is not held up by it.
constexpr size_t kLongestText = 20, kMostIndicators = 5;

// The documents' app is shown in web views of other apps as well; its timer is one and the same there.
Text ResolveDynamicIndicatorAppId(const ApiCall& call) {
  enum DocumentPage : int32_t { kDocument = 9, kDocumentBeside = 15 };
  // A page that can't be found gets type 0, which is neither document type, so the calling app's
  // own id is used.
  const HostPtr<ITolvaWebView> page = GetTolvaWebViewById(call.webviewId);
  const int32_t type = page ? page.Call(&ITolvaWebView::GetWebViewType) : 0;
  VexaLabAppInfo documents;
  // The documents' app is looked up only for the two document types. If the lookup fails, the
  // calling app's id stands in.
  if ((type != kDocument && type != kDocumentBeside) || !Cache()->GetLabAppByIndex(kDocumentsLabApp, true, documents))
    return call.appId;
  // Resolving the id has this side effect: the page is registered with the services, even if the
  // call is refused afterwards.
  if (VexaServiceHelperConf* services = call.MeetingServices()) services->AddIndicatorPage(call.Page());
  return documents.appId;
}

// Indicators that are switched off can still be removed.
bool CanUseDynamicIndicator(const ApiCall& call, bool toRemove = false) {
  // Every condition must hold: a meeting, the feature switched on unless removing, a host's role
  // or the meeting's own permission, and the flag in the user's record.
  IConfAppDelegate* meeting = call.Meeting();
  return meeting && (toRemove || meeting->IsDynamicIndicatorEnabled()) &&
         (IsHostOrCoHost() || meeting->CanSetDynamicIndicator()) &&
         Cache()->GetUserRecord(kMeetingEnv)->Has(VexaUserRecord::kDynamicIndicators);
}

// The attendees of a webinar only watch.
bool CanChangeDynamicIndicator(const ApiCall& call, bool toRemove = false) {
  // Reading an indicator uses CanUseDynamicIndicator directly, so attendees aren't shut out of it
  // by this extra test.
  return CanUseDynamicIndicator(call, toRemove) && !Cache()->IsWebinarAttendee();
}

// The index of a word in a table, with 0 for a word that isn't there. Entry 0 of a table therefore
// can't be told from an unknown word, and callers treat 0 as "none given".
template <size_t N>
uint32_t NumberOf(const char* const (&words)[N], const Text& word) {
  const auto found = std::find(std::begin(words), std::end(words), word);
  return found == std::end(words) ? 0 : static_cast<uint32_t>(found - std::begin(words));
}

// What isn't given becomes plain.
void ParseDynamicIndicatorStyle(const CallArgs& args, DynamicIndicatorInfo& indicator) {
  Text style;
  // The reset matters when only the style is changed: the indicator then arrives with its old
  // colours, and a colour missing from the request would otherwise survive.
  indicator.textColor = indicator.borderColor = indicator.backgroundColor = {};
  args.Read("textColor", indicator.textColor);
  args.Read("borderColor", indicator.borderColor);
  args.Read("backgroundColor", indicator.backgroundColor);
  args.Read("textStyle", style);
  // A missing or unknown style word becomes style 0.
  indicator.textStyle = static_cast<int32_t>(NumberOf(kIndicatorTextStyles, style));
}

// Removes the breaks without putting spaces in their place: "a\nb" becomes "ab".
Text WithoutLineBreaks(const Text& text) {
  std::string line = text.Str();
  std::erase_if(line, [](char letter) { return letter == '\n' || letter == '\r'; });
  return line;
}

// A label or a timer: the text decides.
int32_t ReadIndicatorRequest(const CallArgs& args, DynamicIndicatorInfo& indicator) {
  ParseDynamicIndicatorStyle(args, indicator);
  args.Read("text", indicator.text);
  // Done before the length is measured, so line breaks don't count towards the limit. A text of
  // nothing but breaks becomes empty and the request is then read as a timer.
  indicator.text = WithoutLineBreaks(indicator.text);
  // A text of 20 is accepted, one of 21 is refused.
  if (indicator.text.GetLength() > kLongestText) return JsError::TooManyCharacters;
  if (!indicator.text.IsEmpty()) return JsError::Ok;

  const Json::Value* timer = FindMember(args.Json(), "timer");
  Text action, direction;
  if (!timer || !Read(*timer, "action", action)) return JsError::BadArguments;
  Read(*timer, "direction", direction);
  // The index serves as the action's number, so the word table and the kIndicator constants must
  // stay in the same order; the same holds for the directions.
  indicator.action = NumberOf(kIndicatorActions, action);
  indicator.type = NumberOf(kIndicatorDirections, direction);
  Read(*timer, "start", indicator.timeSync);
  Read(*timer, "withSound", indicator.withSound);
  // A choice beyond the last song is ignored rather than refused, and the indicator keeps the song
  // it had by default.
  if (uint64_t song = 0; Read(*timer, "songChoice", song) && song <= kLastIndicatorSong) indicator.songChoice = song;
  Read(*timer, "countNegativeAfterAlarm", indicator.bCountPastZero);
  Read(*timer, "showNotification", indicator.showNotification);
  Read(*timer, "docBlockId", indicator.docBlockId);
  // An unknown action is 0 and fails. A start also needs a known direction; pause, resume and end
  // don't, since Replace takes the direction from the running timer.
  const bool isComplete = indicator.action && (indicator.action != kIndicatorStarts || indicator.type);
  return isComplete ? JsError::Ok : JsError::BadArguments;
}

// Pause, resume and end need a timer that is there; a label and a start need nothing.
bool BeginsAnew(const DynamicIndicatorInfo& wanted) { return !wanted.text.IsEmpty() || wanted.action == kIndicatorStarts; }

// Others' indicators are replaced by hosts, and controlled by nobody.
bool MayReplace(IConfAppDelegate& meeting, const DynamicIndicatorInfo& old, const DynamicIndicatorInfo& wanted) {
  // A label or a new start may push out another's indicator if the user is host or co-host.
  // Steering is stricter: it needs a timer, not a label, and the same user who set it.
  if (BeginsAnew(wanted)) return meeting.IsMyself(old.userId) || IsHostOrCoHost();
  const bool isTimer = old.text.IsEmpty() && old.type;
  return isTimer && meeting.IsMyself(old.userId);
}

// Why the meeting need not hear of the request; null when it must.
const char* WhyUnchanged(const DynamicIndicatorInfo& old, const DynamicIndicatorInfo& wanted) {
  // A different style or a new start has to be sent whatever else is equal, so starting the same
  // timer twice restarts it.
  if (!IsSameDynamicIndicatorStyle(old, wanted) || wanted.action == kIndicatorStarts) return nullptr;
  if (!wanted.text.IsEmpty()) return wanted.text == old.text ? ", update text,but no change " : nullptr;
  // Covers, for example, a second pause on a paused timer.
  if (wanted.action == old.action) return ", update nothing ";
  // Resuming a timer that was started and not paused changes nothing, though the two actions have
  // different numbers.
  const bool runs = old.action != kIndicatorPauses && old.action != kIndicatorEnds;
  return wanted.action == kIndicatorGoesOn && runs ? ",resume update nothing " : nullptr;
}

// Keyed by app id, so an app has at most one record. The result is a copy taken at the time of the
// call.
std::map<Text, tqv::timer_update_data_t> GetRecords(IConfAppDelegate& meeting) {
  std::map<Text, tqv::timer_update_data_t> records;
  meeting.GetDynamicIndicatorList(records);
  return records;
}

// The meeting fills in the setter.
tqv::timer_update_data_t MakeRecord(const DynamicIndicatorInfo& indicator, uint64_t senderTime, const Text& data) {
  return {indicator.appId,
          0,
          indicator.type,
          indicator.action,
          Kor::UInt64ToString(senderTime),
          Kor::UInt64ToString(indicator.timeSync),
          data};
}

// Sends a changed record under the page's request id. The page's answer comes later if the request
// went out; otherwise the call fails at once.
Answered SendUpdate(ApiCall& call, VexaServiceHelperConf& services, const tqv::timer_update_data_t& record) {
  const bool isSent = services.SendIndicatorRequest(call.requestId, [&](IConfAppDelegate& meeting, uint32_t& number) {
    return meeting.UpdateDynamicIndicator(number, record);
  });
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

// For an app without a record. There is no earlier state to carry over, hence the zeros and false
// for previous action, pause time and overtime.
Answered Create(ApiCall& call, VexaServiceHelperConf& services, const DynamicIndicatorInfo& wanted, uint64_t now) {
  const DynamicIndicatorSetRequest record{wanted.appId, wanted.type, Kor::UInt64ToString(now),
                                          Kor::UInt64ToString(wanted.timeSync),
                                          services.ComposeDynamicIndicatorStr(wanted, 0, 0, 0, false)};
  const bool isSent = services.SendIndicatorRequest(call.requestId, [&](IConfAppDelegate& meeting, uint32_t& number) {
    return meeting.SetDynamicIndicator(number, record);
  });
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

// The meeting has one for the app already. A timer goes on from where the old one stands.
Answered Replace(ApiCall& call, VexaServiceHelperConf& services, const DynamicIndicatorInfo& old,
                 DynamicIndicatorInfo wanted, uint64_t now) {
  // Comes before the check for an ended timer, so ending an already ended timer in the same style
  // succeeds without any traffic, while resuming it fails below.
  if (const char* why = WhyUnchanged(old, wanted)) {
    Log(kLogInfo, "SetDynamicIndicator") << why;
    return call.Ok();
  }
  if (!BeginsAnew(wanted)) {
    // An ended timer can't be steered any more; it needs a new start.
    if (old.action == kIndicatorEnds) return call.Fail(JsError::Failed);
    // Direction and length belong to the running timer. What the page sent for them along with
    // pause, resume or end is overwritten.
    wanted.type = old.type;
    wanted.timeSync = old.timeSync;
  }
  // True for a resume on a timer that isn't paused, which gets this far only because the style
  // differs. It keeps the old sender time; with the present time the record would claim that the
  // timer was resumed just now.
  const bool runsOn = wanted.action == kIndicatorGoesOn && old.action != kIndicatorPauses;
  const Text data =
      services.ComposeDynamicIndicatorStr(wanted, static_cast<int32_t>(old.action), old.pauseTime, 0, old.bOverTime);
  tqv::timer_update_data_t record = MakeRecord(wanted, runsOn ? old.senderTime : now, data);
  // A label has no length, so the time that MakeRecord filled in is cleared again.
  if (!wanted.text.IsEmpty()) record.time = {};
  Log(kLogInfo, "SetDynamicIndicator") << ", indicatorInfo.action: " << wanted.action;
  return SendUpdate(call, services, record);
}

// A timer that was never paused counts from its length; the others from where they stood. Overtime is used up first.
void Extend(DynamicIndicatorInfo& timer, uint64_t duration) {
  timer.timeSync += duration;
  timer.isStyleChange = false;  // or pages would hear of a new style
  // The length has been raised by now, and pauseTime plays no part before the first pause.
  if (timer.action == kIndicatorStarts) return;
  if (!timer.bOverTime) {
    timer.pauseTime += duration;
  } else if (timer.pauseTime > duration) {
    timer.pauseTime -= duration;
  } else {
    timer.pauseTime = duration - timer.pauseTime;
    timer.bOverTime = false;
  }
}

}  // namespace

// Checks permission and arguments, then looks for the app's record: without one it creates an
// indicator, with one it replaces or steers it. The id is resolved first, so that pages of the
// documents' app all meet the same record.
Answered MeetingJsSdkHandler::j2cSetDynamicIndicator(ApiCall& call) {
  DynamicIndicatorInfo wanted;
  wanted.appId = ResolveDynamicIndicatorAppId(call);
  if (!CanChangeDynamicIndicator(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  if (const int32_t code = ReadIndicatorRequest(call.args, wanted)) return call.Fail(code);
  VexaServiceHelperConf* services = call.MeetingServices();
  IConfAppDelegate* meeting = call.Meeting();
  if (!services || !meeting) return call.Fail(JsError::Failed);

  const bool areShown = !meeting->IsMeetingKindThree();  // the meeting keeps their records in any case
  const auto records = GetRecords(*meeting);
  const auto record = records.find(wanted.appId);
  const bool isNew = record == records.end();
  // Pause, resume and end need an existing record that is also shown. A label or a start goes on
  // to the branches below.
  if (!BeginsAnew(wanted) && (isNew || !areShown)) return call.Fail(JsError::IndicatorNotSet);
  // With five records a sixth app is refused, while an app that already has one may still replace
  // it.
  if (isNew && areShown && records.size() >= kMostIndicators) return call.Fail(JsError::TooManyIndicators);
  if (isNew) return Create(call, *services, wanted, meeting->GetMeetingServerTime());

  const DynamicIndicatorInfo old = ParseDynamicIndicatorStr(record->second, meeting->GetConfInstType());
  // Somebody else's indicator is answered like a missing one.
  if (!MayReplace(*meeting, old, wanted)) return call.Fail(JsError::IndicatorNotSet);
  return Replace(call, *services, old, wanted, meeting->GetMeetingServerTime());
}

// Adds time to a countdown that this user set. Nothing is changed locally: a copy of the record is
// altered and sent to the meeting.
Answered MeetingJsSdkHandler::j2cExtendDynamicIndicator(ApiCall& call) {
  constexpr uint64_t kForEver = std::numeric_limits<uint64_t>::max();
  const Text appId = ResolveDynamicIndicatorAppId(call);
  uint64_t duration = 0;
  call.args.Read("extendDuration", duration);
  // Zero also stands for a missing argument, as duration starts at 0.
  if (!duration || duration == kForEver) return call.Fail(JsError::BadArguments);
  VexaServiceHelperConf* services = call.MeetingServices();
  IConfAppDelegate* meeting = call.Meeting();
  if (!services || !meeting) return call.Fail(JsError::Failed);
  const auto records = GetRecords(*meeting);
  if (!records.contains(appId)) return call.Fail(JsError::NoIndicator);
  // A copy, since the map is const. Its app, setter, type, action and sender time go back as they
  // came; only time and data are rewritten.
  tqv::timer_update_data_t record = records.at(appId);
  DynamicIndicatorInfo timer = ParseDynamicIndicatorStr(record, meeting->GetConfInstType());
  if (timer.type != kCountsDown) return call.Fail(JsError::TimerNotDown);
  // A test by number, so it depends on the order of the constants: a new action placed between
  // start and resume would become extendable.
  const bool runsOrWaits = timer.action >= kIndicatorStarts && timer.action <= kIndicatorGoesOn;
  if (!runsOrWaits || !timer.userId) return call.Fail(JsError::Failed);
  if (!meeting->IsMyself(timer.userId)) return call.Fail(JsError::IndicatorHeldBySomebodyElse);
  // Extend adds the duration to timeSync and sometimes to pauseTime. Testing the larger of the two
  // keeps both sums within 64 bits.
  if (duration > kForEver - std::max(timer.timeSync, timer.pauseTime)) return call.Fail(JsError::BadArguments);

  Extend(timer, duration);
  // Must follow Extend, so that the record's time and the length inside its data agree.
  record.time = Kor::UInt64ToString(timer.timeSync);
  record.data = services->ComposeDynamicIndicatorStr(timer, static_cast<int32_t>(timer.action), timer.pauseTime, duration,
                                                     timer.bOverTime);
  return SendUpdate(call, *services, record);
}

// Answers from what the services hold and sends nothing to the meeting. An empty text means that
// the app has no indicator.
Answered MeetingJsSdkHandler::j2cGetDynamicIndicator(ApiCall& call) {
  const Text appId = ResolveDynamicIndicatorAppId(call);
  if (!CanUseDynamicIndicator(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  const Text indicator = services->ComposeDynamicIndicatorJson(appId);
  return indicator.IsEmpty() ? call.Fail(JsError::NoIndicator) : call.Ok(indicator);
}

Answered MeetingJsSdkHandler::j2cRemoveDynamicIndicator(ApiCall& call) {
  const Text appId = ResolveDynamicIndicatorAppId(call);
  if (!CanChangeDynamicIndicator(call, /*toRemove=*/true)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  // The preset code is what the page gets if there are no services; otherwise the services may put
  // a more exact one in its place.
  int32_t code = JsError::Failed;
  if (!services || !services->RemoveDynamicIndicatorOfApp(appId, code)) return call.Fail(code);
  // Sent once the services have accepted the removal, with the request id for the later answer.
  return services->SendDynamicIndicatorRequest(appId, call.requestId) ? call.Later() : call.Fail(JsError::Failed);
}

// Changes colours and text style of a standing indicator and leaves its state alone: action, pause
// time and overtime are read from the services and written back.
Answered MeetingJsSdkHandler::j2cSetDynamicIndicatorStyle(ApiCall& call) {
  const Text appId = ResolveDynamicIndicatorAppId(call);
  if (!CanChangeDynamicIndicator(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  int32_t code = JsError::Failed;
  if (!services || !services->CanUpdateTimerSetting(appId, code)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  DynamicIndicatorInfo indicator;
  // The full indicator is loaded before the style is parsed into it; the other way round the
  // lookup would overwrite the new style.
  if (!services->FindDynamicIndicator(appId, indicator)) return call.Fail(JsError::NoIndicator);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting || !meeting->IsMyself(indicator.userId)) return call.Fail(JsError::Failed);  // taken over meanwhile
  ParseDynamicIndicatorStyle(call.args, indicator);
  indicator.isStyleChange = true;

  // A paused indicator is stamped with the present server time. Others keep their sender time, as
  // in Replace, so a change of colour doesn't look like a new start.
  const uint64_t senderTime = indicator.action == kIndicatorPauses ? meeting->GetMeetingServerTime() : indicator.senderTime;
  const Text data = services->ComposeDynamicIndicatorStr(indicator, static_cast<int32_t>(indicator.action),
                                                         indicator.pauseTime, 0, indicator.bOverTime);
  return SendUpdate(call, *services, MakeRecord(indicator, senderTime, data));
}

}  // namespace quol_apps
