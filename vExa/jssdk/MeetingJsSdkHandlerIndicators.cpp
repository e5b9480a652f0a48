// The label or the timer that an app shows to the whole meeting.
#include <algorithm>
#include <limits>

#include "platform/Convert.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/DynamicIndicator.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr size_t kLongestText = 20, kMostIndicators = 5;

// The documents' app is shown in web views of other apps as well; its timer is one and the same there.
Text IndicatorAppOf(const ApiCall& call) {
  enum DocumentPage : int32_t { kDocument = 9, kDocumentBeside = 15 };
  const HostPtr<ITolvaWebView> page = GetTolvaWebViewById(call.webviewId);
  const int32_t type = page ? page.Call(&ITolvaWebView::GetWebViewType) : 0;
  VexaLabAppInfo documents;
  if ((type != kDocument && type != kDocumentBeside) ||
      !QuolAppDataCache::GetInstance()->GetLabAppByIndex(kDocumentsLabApp, true, documents))
    return call.appId;
  if (VexaServiceHelperConf* services = call.MeetingServices()) services->AddIndicatorWebView(call.webviewId);
  return documents.appId;
}

// Indicators that are switched off can still be removed.
bool MayUseIndicators(const ApiCall& call, bool toRemove = false) {
  IConfAppDelegate* meeting = call.Meeting();
  return meeting && (toRemove || meeting->IsDynamicIndicatorEnabled()) &&
         (meeting->HasHostPrivilege() || meeting->HasMyCoHostPrivilege() || meeting->CanSetDynamicIndicator()) &&
         QuolAppDataCache::GetInstance()->GetUserRecord(1)->Has(VexaUserRecord::kDynamicIndicators);
}

bool IsAttendee(const ApiCall& call) { return call.Meeting()->IsWebinar() && call.Meeting()->IsWebinarAttendee(); }

template <size_t N>
uint32_t NumberOf(const char* const (&words)[N], const Text& word) {
  const auto found = std::find(std::begin(words), std::end(words), word);
  return found == std::end(words) ? 0 : static_cast<uint32_t>(found - std::begin(words)) + 1;
}

// What isn't given becomes plain.
void ReadStyle(const CallArgs& args, DynamicIndicatorInfo& indicator) {
  static constexpr const char* kStyles[] = {"bold", "italic"};
  Text style;
  indicator.textColor = indicator.borderColor = indicator.backgroundColor = {};
  args.Read("textColor", indicator.textColor);
  args.Read("borderColor", indicator.borderColor);
  args.Read("backgroundColor", indicator.backgroundColor);
  args.Read("textStyle", style);
  indicator.textStyle = static_cast<int32_t>(NumberOf(kStyles, style));
}

// A label or a timer: the text decides.
int32_t ReadIndicatorRequest(const CallArgs& args, DynamicIndicatorInfo& indicator) {
  static constexpr const char* kActions[] = {"start", "pause", "resume", "end"};
  static constexpr const char* kDirections[] = {"up", "down"};
  constexpr uint64_t kLastSong = 10;
  if (!args.IsObject()) return JsError::BadArguments;
  ReadStyle(args, indicator);
  args.Read("text", indicator.text);
  indicator.text.Replace("\n", "");
  indicator.text.Replace("\r", "");
  if (indicator.text.GetLength() > kLongestText) return JsError::TooManyCharacters;
  if (!indicator.text.IsEmpty()) return JsError::Ok;

  const Json::Value* timer = FindMember(args.Json(), "timer");
  Text action, direction;
  if (!timer || !Read(*timer, "action", action)) return JsError::BadArguments;
  Read(*timer, "direction", direction);
  indicator.action = NumberOf(kActions, action);
  indicator.type = NumberOf(kDirections, direction);
  Read(*timer, "start", indicator.time);
  Read(*timer, "withSound", indicator.withSound);
  if (uint64_t song = 0; Read(*timer, "songChoice", song) && song <= kLastSong) indicator.songChoice = song;
  Read(*timer, "countNegativeAfterAlarm", indicator.countPastZero);
  Read(*timer, "showNotification", indicator.showNotification);
  Read(*timer, "docBlockId", indicator.docBlockId);
  const bool isComplete = indicator.action && (indicator.action != kIndicatorStarts || indicator.type);
  return isComplete ? JsError::Ok : JsError::BadArguments;
}

// Others' indicators are replaced by hosts only.
int32_t CheckChange(IConfAppDelegate& meeting, const std::map<Text, DynamicIndicatorInfo>& indicators,
                    const DynamicIndicatorInfo& wanted) {
  const bool isNew = !wanted.text.IsEmpty() || wanted.action == kIndicatorStarts;
  const auto known = indicators.find(wanted.appId);
  if (known == indicators.end()) {
    if (!isNew) return JsError::IndicatorNotSet;
    return indicators.size() < kMostIndicators ? JsError::Ok : JsError::TooManyIndicators;
  }
  if (!isNew && (!known->second.text.IsEmpty() || !known->second.type)) return JsError::IndicatorNotSet;
  if (meeting.IsMyself(known->second.userId)) return JsError::Ok;
  return isNew && (meeting.HasHostPrivilege() || meeting.HasMyCoHostPrivilege()) ? JsError::Ok : JsError::IndicatorNotSet;
}

bool FindRecord(IConfAppDelegate* meeting, const Text& appId, tqv::timer_update_data_t& record) {
  std::map<Text, tqv::timer_update_data_t> records;
  if (meeting) meeting->GetDynamicIndicatorList(records);
  const auto found = records.find(appId);
  return found != records.end() && (record = found->second, true);
}

Text Decimal(uint64_t number) { return std::to_string(number); }

int SendUpdate(ApiCall& call, VexaServiceHelperConf& services, const tqv::timer_update_data_t& record) {
  const bool isSent = services.SendIndicatorRequest(call.requestId, [&](IConfAppDelegate& meeting, uint32_t& number) {
    return meeting.UpdateDynamicIndicator(number, record);
  });
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

// The meeting has one for the app already. A timer goes on from where the old one stands.
int Replace(ApiCall& call, VexaServiceHelperConf& services, const DynamicIndicatorInfo& old, DynamicIndicatorInfo wanted) {
  const bool isText = !wanted.text.IsEmpty(), starts = wanted.action == kIndicatorStarts;
  const bool goesOn = wanted.action == kIndicatorGoesOn, wasPaused = old.action == kIndicatorPauses;
  const bool runs = old.action == kIndicatorStarts || old.action == kIndicatorGoesOn;
  const bool isSame = isText ? wanted.text == old.text : !starts && (wanted.action == old.action || (goesOn && runs));
  if (isSame && IsSameDynamicIndicatorStyle(old, wanted)) return call.Ok();
  if (!isText && !starts && old.action == kIndicatorEnds) return call.Fail(JsError::Failed);
  if (!isText && !starts) {
    wanted.type = old.type;
    wanted.time = old.time;
  }
  const uint64_t now = call.Meeting() ? call.Meeting()->GetMeetingServerTime() : 0;
  tqv::timer_update_data_t record;
  record.id = wanted.appId;
  record.type = wanted.type;
  record.action = wanted.action;
  record.senderTime = Decimal(goesOn && !wasPaused ? old.senderTime : now);
  if (!isText) record.time = Decimal(wanted.time);
  record.data =
      services.ComposeDynamicIndicatorStr(wanted, static_cast<int32_t>(old.action), old.pauseTime, 0, old.isOvertime);
  return SendUpdate(call, services, record);
}

}  // namespace

int MeetingJsSdkHandler::j2cSetDynamicIndicator(ApiCall& call) {
  DynamicIndicatorInfo wanted;
  wanted.appId = IndicatorAppOf(call);
  if (!MayUseIndicators(call) || IsAttendee(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  if (const int32_t code = ReadIndicatorRequest(call.args, wanted)) return call.Fail(code);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  std::map<Text, DynamicIndicatorInfo> indicators;
  services->GetDynamicIndicatorList(indicators);
  if (!call.Meeting()) return call.Fail(JsError::Failed);
  if (const int32_t code = CheckChange(*call.Meeting(), indicators, wanted)) return call.Fail(code);
  if (const auto old = indicators.find(wanted.appId); old != indicators.end())
    return Replace(call, *services, old->second, wanted);

  const uint64_t now = call.Meeting()->GetMeetingServerTime();
  const DynamicIndicatorSetRequest record{wanted.appId, wanted.type, Decimal(now), Decimal(wanted.time),
                                          services->ComposeDynamicIndicatorStr(wanted, 0, 0, 0, false)};
  const bool isSent = services->SendIndicatorRequest(call.requestId, [&](IConfAppDelegate& meeting, uint32_t& number) {
    return meeting.SetDynamicIndicator(number, record);
  });
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::j2cExtendDynamicIndicator(ApiCall& call) {
  const Text appId = IndicatorAppOf(call);
  uint64_t duration = 0;
  if (!call.args.Read("extendDuration", duration) || !duration) return call.Fail(JsError::BadArguments);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services || !call.Meeting()) return call.Fail(JsError::Failed);
  tqv::timer_update_data_t record;
  if (!FindRecord(call.Meeting(), appId, record)) return call.Fail(JsError::NoIndicator);
  if (record.type != kCountsDown) return call.Fail(JsError::TimerNotDown);
  const bool runsOrWaits = record.action >= kIndicatorStarts && record.action <= kIndicatorGoesOn;
  const uint32_t confInstType = call.Meeting() ? call.Meeting()->GetConfInstType() : 0;
  DynamicIndicatorInfo old = ReadIndicator(record, confInstType);
  old.isStyleChange = false;
  if (!runsOrWaits || !old.userId || !call.Meeting()) return call.Fail(JsError::Failed);
  if (!call.Meeting()->IsMyself(old.userId)) return call.Fail(JsError::IndicatorHeldBySomebodyElse);
  if (duration > std::numeric_limits<uint64_t>::max() - std::max(old.time, old.pauseTime))
    return call.Fail(JsError::BadArguments);

  uint64_t stand = old.pauseTime;
  bool isOvertime = old.isOvertime;
  if (record.action != kIndicatorStarts) {
    isOvertime = old.isOvertime && old.pauseTime > duration;
    stand = isOvertime ? old.pauseTime - duration : old.isOvertime ? duration - old.pauseTime : old.pauseTime + duration;
  }
  record.time = Decimal(old.time + duration);
  record.data = services->ComposeDynamicIndicatorStr(old, static_cast<int32_t>(record.action), stand, duration, isOvertime);
  return SendUpdate(call, *services, record);
}

int MeetingJsSdkHandler::j2cGetDynamicIndicator(ApiCall& call) {
  const Text appId = IndicatorAppOf(call);
  if (!MayUseIndicators(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  if (!services) return call.Fail(JsError::Failed);
  const Text indicator = services->ComposeDynamicIndicatorJson(appId);
  return indicator.IsEmpty() ? call.Fail(JsError::NoIndicator) : call.Ok(indicator);
}

int MeetingJsSdkHandler::j2cRemoveDynamicIndicator(ApiCall& call) {
  const Text appId = IndicatorAppOf(call);
  if (!MayUseIndicators(call, true) || IsAttendee(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  int32_t code = JsError::Failed;
  if (!services || !services->RemoveDynamicIndicatorOfApp(appId, code)) return call.Fail(code);
  return services->SendDynamicIndicatorRequest(appId, call.requestId) ? call.Later() : call.Fail(JsError::Failed);
}

int MeetingJsSdkHandler::j2cSetDynamicIndicatorStyle(ApiCall& call) {
  const Text appId = IndicatorAppOf(call);
  if (!MayUseIndicators(call) || IsAttendee(call)) return call.Fail(JsError::MeetingDropdownDisabled);
  VexaServiceHelperConf* services = call.MeetingServices();
  int32_t code = JsError::Failed;
  if (!services || !services->CanUpdateTimerSetting(appId, code)) return call.Fail(code);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  DynamicIndicatorInfo indicator;
  if (!services->FindDynamicIndicator(appId, indicator)) return call.Fail(JsError::NoIndicator);
  ReadStyle(call.args, indicator);
  indicator.isStyleChange = true;

  const bool isPaused = indicator.action == kIndicatorPauses;
  const uint64_t now = call.Meeting() ? call.Meeting()->GetMeetingServerTime() : 0;
  tqv::timer_update_data_t record;
  record.id = appId;
  record.type = indicator.type;
  record.action = indicator.action;
  record.time = Decimal(indicator.time);
  record.senderTime = Decimal(isPaused ? now : indicator.senderTime);
  record.data = services->ComposeDynamicIndicatorStr(indicator, static_cast<int32_t>(indicator.action), indicator.pauseTime,
                                                     0, indicator.isOvertime);
  return SendUpdate(call, *services, record);
}

}  // namespace quol_apps
