// The labels and timers that apps show to the whole meeting.
#include <utility>

#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/services/DynamicIndicator.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Leaves the member out when the text is empty, so pages can tell something that isn't set from a
// value.
void AddText(Json::Value& object, const char* name, const Text& text) {
  if (!text.IsEmpty()) object[name] = ToJson(text);
}

// Gives an empty text, never null, for a number past the end of the table, so the result can go
// straight into JSON or to AddText.
template <size_t N>
const char* WordOf(const char* const (&words)[N], uint32_t number) {
  return number < N ? words[number] : "";
}

// Adds what is known: the name is asked for even when the UUID isn't found, and without a meeting
// nothing is added.
void AddOwner(Json::Value& json, uint32_t userId) {
  if (!Meeting()) return;
  Text participantUUID;
  if (Meeting()->GetParticipantUUIDByUserId(userId, participantUUID)) json["participantUUID"] = ToJson(participantUUID);
  AddText(json, "screenName", Meeting()->GetUserScreenName(userId));
}

// Used for the whole indicator and for a change of style, so both events name the same things
// alike. Colours that aren't set are left out, while "textStyle" is written each time.
void FillDynamicIndicatorStyleJson(const DynamicIndicatorInfo& indicator, Json::Value& json) {
  AddOwner(json, indicator.userId);
  AddText(json, "textColor", indicator.textColor);
  AddText(json, "borderColor", indicator.borderColor);
  AddText(json, "backgroundColor", indicator.backgroundColor);
  json["textStyle"] = WordOf(kIndicatorTextStyles, static_cast<uint32_t>(indicator.textStyle));
}

Text ComposeDynamicIndicatorOwnerJson(uint32_t userId) {
  // Starts as an object, so that it prints as {} and not as null when nothing is known about the
  // owner.
  Json::Value json(Json::objectValue);
  AddOwner(json, userId);
  return VexaUtil::JsonToString(json);
}

Text ComposeDynamicIndicatorStyleJson(const DynamicIndicatorInfo& indicator) {
  Json::Value json;
  FillDynamicIndicatorStyleJson(indicator, json);
  return VexaUtil::JsonToString(json);
}

Text ComposeExtendDynamicIndicatorJson(uint64_t extendTime) {
  return ComposeMember("extendDuration", static_cast<Json::UInt64>(extendTime));
}

// What the meeting keeps, by app id. Participants add as many as they like, so whoever needs one parses that one.
bool GetShownRecords(std::map<Text, tqv::timer_update_data_t>& records) {
  // True also means that Meeting() exists, and the callers below use it on that ground. For the
  // kind of meeting excluded here it is false, as if no indicator were shown.
  IConfAppDelegate* meeting = Meeting();
  return meeting && !meeting->IsMeetingKindThree() && meeting->GetDynamicIndicatorList(records);
}

// False without a meeting, whose clock counts.
bool ReadTimer(const DynamicIndicatorInfo& timer, uint64_t& seconds, bool& overtime) {
  // Zero is the answer for a timer that has ended. In that case overtime isn't written, so callers
  // must set it beforehand.
  seconds = 0;
  if (timer.action == kIndicatorEnds) return true;
  // A paused timer stands still: its stored time is enough and the clock isn't needed.
  if (timer.action == kIndicatorPauses) {
    seconds = timer.pauseTime / kIndicatorSecond;
    overtime = timer.bOverTime;
    return true;
  }
  if (!Meeting()) return false;
  const uint64_t now = Meeting()->GetMeetingServerTime();
  if (now < timer.senderTime) Log(kLogFailure, "GetTimerSecs") << "timer meet error";
  // The difference is unsigned and would wrap to a huge number if the meeting's clock were behind
  // the sender's time, so that case counts as no time passed. Otherwise it is cut to whole
  // seconds: 2.9 seconds after the sender's time the gap is 2.
  const uint64_t gap = now < timer.senderTime ? 0 : (now - timer.senderTime) / kIndicatorSecond;
  seconds = SecondsOfRunningTimer(timer, gap, overtime);
  // Only the length of the label goes to the log, not what the participant wrote.
  Log(kLogInfo, "GetTimerSecs") << ", action: " << timer.action << ", info.pauseTime: " << timer.pauseTime
                                << ", info.bOverTime: " << timer.bOverTime << ", gap: " << gap
                                << ", currentServerTime: " << now << ", info.senderTime: " << timer.senderTime
                                << ", timeSync: " << timer.timeSync << ", info.type: " << timer.type
                                << ", info.text: " << LengthForLog(timer.text) << ", secs: " << seconds;
  return true;
}

}  // namespace

// --- What the meeting keeps

bool VexaServiceHelperConf::GetDynamicIndicatorList(std::map<Text, DynamicIndicatorInfo>& indicators) {
  ModuleLock::Hold hold;
  std::map<Text, tqv::timer_update_data_t> records;
  if (!GetShownRecords(records)) return false;
  const uint32_t confInstType = Meeting()->GetConfInstType();
  // Adds to the caller's map or replaces entries with the same app id. The map isn't cleared
  // first, so start with an empty one to get exactly what is shown.
  for (const auto& [appId, record] : records) indicators[appId] = ParseDynamicIndicatorStr(record, confInstType);
  return true;
}

// Takes the id by value, so a caller may pass the id that is held in the very indicator being
// overwritten.
bool VexaServiceHelperConf::FindDynamicIndicator(Text appId, DynamicIndicatorInfo& indicator) {
  std::map<Text, tqv::timer_update_data_t> records;
  // contains must be asked first: operator[] would add an empty record for an unknown app, and
  // that would then be parsed as if it existed.
  if (!GetShownRecords(records) || !records.contains(appId)) return false;
  indicator = ParseDynamicIndicatorStr(records[appId], Meeting()->GetConfInstType());
  return true;
}

bool VexaServiceHelperConf::GetTimerSecs(const Text& appId, uint64_t& seconds, Text& text, bool& overtime) {
  ModuleLock::Hold hold;
  seconds = 0;
  DynamicIndicatorInfo indicator;
  if (!FindDynamicIndicator(appId, indicator)) return false;
  // An indicator is either a label or a timer, and a text makes it a label. For a label the
  // seconds stay 0 and overtime isn't touched.
  if (indicator.text.IsEmpty()) return ReadTimer(indicator, seconds, overtime);
  text = indicator.text;
  return true;
}

// --- Who may change it

bool VexaServiceHelperConf::CanRemoveDynamicIndicator(const Text& appId) {
  // For callers that only need yes or no; the reason is dropped.
  ModuleLock::Hold hold;
  int32_t code = 0;
  return RemoveDynamicIndicatorOfApp(appId, code);
}

// Removes nothing: it decides whether the user may, and gives the reason in code if not. The
// owner, the host and a co-host may. The code is set only on refusal, so callers should start with
// a value of their own.
bool VexaServiceHelperConf::RemoveDynamicIndicatorOfApp(const Text& appId, int32_t& code) {
  DynamicIndicatorInfo indicator;
  if (!FindDynamicIndicator(appId, indicator)) {
    code = JsError::NoIndicatorToRemove;
    return false;
  }
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return false;
  if (meeting->IsMyself(indicator.userId) || meeting->HasHostPrivilege() || meeting->HasMyCoHostPrivilege()) return true;
  code = JsError::IndicatorOfSomebodyElse;
  return false;
}

bool VexaServiceHelperConf::CanUpdateTimerSetting(const Text& appId, int32_t& code) {
  // Set first, so that a missing meeting is already reported as a failure.
  code = JsError::Failed;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return false;
  DynamicIndicatorInfo indicator;
  if (!FindDynamicIndicator(appId, indicator)) {
    Log(kLogInfo, "CanUpdateTimerSetting") << ", currentTimer is not init, appId: " << appId;
    code = JsError::NoIndicator;
    return false;
  }
  // Stricter than removing: only the owner may change the timer, and a host gets the refusal too.
  code = meeting->IsMyself(indicator.userId) ? JsError::Ok : JsError::IndicatorHeldBySomebodyElse;
  return code == JsError::Ok;
}

// --- Requests

bool VexaServiceHelperConf::RemoveAndSendDynamicIndicator(const Text& appId) {
  // The lock is held over both the check and the request, so the answer of the check still counts
  // when the request goes out. The empty request id means that no page waits for the result.
  ModuleLock::Hold hold;
  const Text id = appId;
  return CanRemoveDynamicIndicator(id) && SendDynamicIndicatorRequest(id, {});
}

bool VexaServiceHelperConf::SendDynamicIndicatorRequest(const Text& appId, const Text& requestId) {
  // Keeps its own copy of the id, which stays whole while the meeting is asked. The number that
  // the meeting fills in is what later ties its answer to this request.
  return SendIndicatorRequest(requestId, [id = appId](IConfAppDelegate& meeting, uint32_t& number) {
    return meeting.SendDynamicIndicatorRequest(number, id);
  });
}

bool VexaServiceHelperConf::SendIndicatorRequest(
    const Text& requestId, const std::function<bool(IConfAppDelegate& meeting, uint32_t& number)>& send) {
  // The meeting may end while it is asked, and answers nothing then.
  const auto ask = [&](uint32_t& number) { return Meeting() && send(*Meeting(), number) && !mIsRetired; };
  // The callback runs when the request is finished and passes the code to the page that asked. An
  // empty id has nobody to answer.
  return mPendingMeetingRequests.Start(ask, [id = requestId](int32_t code) {
    if (!id.IsEmpty()) DeliverJsSdkCallResult(id, code);
  });
}

void VexaServiceHelperConf::CompletePendingMeetingRequest(uint32_t number, bool failed, int32_t errorCode) {
  // Without a failure the error code is ignored and the page gets Ok.
  mPendingMeetingRequests.Finish(number, failed ? errorCode : int32_t{JsError::Ok});
}

// A timer that doesn't run from its start says where it stands: "ti", or "nti" past its end. Zero is a value like any
// other: a count-down that has run out must not begin again because its colour changes.
Text VexaServiceHelperConf::ComposeDynamicIndicatorStr(const DynamicIndicatorInfo& info, int32_t previousAction,
                                                       uint64_t value, uint64_t extendTime, bool overtime) {
  Json::Value data;
  data["docid"] = ToJson(info.docBlockId);
  data["s"] = info.withSound;
  data["sc"] = static_cast<Json::UInt64>(info.songChoice);
  data["cn"] = info.bCountPastZero;
  data["sn"] = info.showNotification;
  AddText(data, "t", info.text);
  data["oa"] = previousAction;
  data["isUp"] = info.isStyleChange;
  // Zero means no extension and is left out, so a reader can take the presence of the member as
  // the sign of one.
  if (extendTime) data["extendTime"] = static_cast<Json::UInt64>(extendTime);
  data["ts"] = info.textStyle;
  AddText(data, "tc", info.textColor);
  AddText(data, "bc", info.borderColor);
  AddText(data, "bgc", info.backgroundColor);

  const bool hasValue = previousAction == kIndicatorPauses || previousAction == kIndicatorGoesOn;
  // Going on straight after a start has no stored position yet, so the timer's own timeSync is
  // written as "ti", without "nti".
  if (info.action == kIndicatorGoesOn && previousAction == kIndicatorStarts) {
    data["ti"] = static_cast<Json::UInt64>(info.timeSync);
  } else if (info.action == kIndicatorPauses || (info.action == kIndicatorGoesOn && hasValue)) {
    if (info.action == kIndicatorPauses && !extendTime) {
      Text text;  // a pause keeps what the timer shows now
      // Reset because GetTimerSecs doesn't write it in all cases, and the caller's value would
      // otherwise pass for the present state.
      overtime = false;
      GetTimerSecs(info.appId, value, text, overtime);
      // GetTimerSecs counts in seconds, while the record holds units of kIndicatorSecond, which
      // ReadTimer divides by again.
      value *= kIndicatorSecond;
    }
    // One of the two carries the value and the other is 0: a value of 5000 gives ti 5000 and nti
    // 0, or in overtime ti 0 and nti 5000.
    data["ti"] = static_cast<Json::UInt64>(overtime ? 0 : value);
    data["nti"] = static_cast<Json::UInt64>(overtime ? value : 0);
  }
  return VexaUtil::JsonToString(data);
}

// --- What pages hear

Text VexaServiceHelperConf::ComposeDynamicIndicatorJson(const Text& appId) {
  DynamicIndicatorInfo indicator;
  // An empty text tells the caller that there is no such indicator any more.
  if (!FindDynamicIndicator(appId, indicator)) return {};
  Json::Value json;
  FillDynamicIndicatorStyleJson(indicator, json);
  // A label ends here and has no "timer" member, so pages can tell the two kinds apart by that.
  if (!indicator.text.IsEmpty()) {
    json["text"] = ToJson(indicator.text);
    return VexaUtil::JsonToString(json);
  }
  Json::Value& timer = json["timer"];
  AddText(timer, "direction", WordOf(kIndicatorDirections, indicator.type));
  timer["start"] = static_cast<Json::UInt64>(indicator.timeSync);
  uint64_t seconds = 0;
  bool overtime = false;
  // If the timer can't be read, "current" is left out. Past its end it is negative: 5 seconds over
  // gives minus 5 times kIndicatorSecond. The cast comes before the minus, because negating the
  // unsigned number would wrap.
  if (ReadTimer(indicator, seconds, overtime)) {
    if (overtime)
      timer["current"] = -static_cast<Json::Int64>(seconds * kIndicatorSecond);
    else
      timer["current"] = static_cast<Json::UInt64>(seconds * kIndicatorSecond);
  }
  timer["action"] = WordOf(kIndicatorActions, indicator.action);
  timer["withSound"] = indicator.withSound;
  timer["songChoice"] = static_cast<Json::UInt64>(indicator.songChoice);
  timer["countNegativeAfterAlarm"] = indicator.bCountPastZero;
  timer["showNotification"] = indicator.showNotification;
  AddText(timer, "docBlockId", indicator.docBlockId);
  return VexaUtil::JsonToString(json);
}

void VexaServiceHelperConf::OnVexasTimerUpdateIndication(const tqv::timer_update_data_t&,
                                                         const tqv::timer_update_data_t& current, uint32_t confInstType) {
  // A copy, since the caller's record may change during the calls below.
  const tqv::timer_update_data_t record = current;
  Log(kLogInfo, "OnVexasTimerUpdateIndication") << ", KorConfInstType: " << confInstType;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return;
  if (meeting->IsMultiConfStateThree()) {
    Log(kLogInfo, "OnVexasTimerUpdateIndication") << ", PBO";
    return;
  }
  const bool hasRooms = meeting->IsWebinar() || meeting->IsNewBreakoutRoomEnabled();
  // In a webinar or with the new breakout rooms, an update may belong to another conference
  // instance than the present one. It is put aside with its type and comes back here through
  // RunDeferredTimerUpdates.
  if (const uint32_t here = meeting->GetConfInstType(); hasRooms && here != confInstType) {
    Log(kLogInfo, "OnVexasTimerUpdateIndication") << ", confinst type:" << here << ", confinst_type:" << confInstType;
    mDeferredTimerUpdates.Add(record, confInstType);
    return;
  }
  if (meeting->IsMeetingKindThree()) return;

  const DynamicIndicatorInfo indicator = ParseDynamicIndicatorStr(record, confInstType);
  // Pages are told first, then the window.
  TriggerJsEventOnIndicatorChange(indicator);
  Sink().Call(&IVexaServiceUISink::OnDynamicIndicatorUpdated, indicator, confInstType);
}

void VexaServiceHelperConf::TriggerJsEventOnIndicatorChange(const DynamicIndicatorInfo& indicator) {
  const char* event = "onSetDynamicIndicator";
  Text data;
  // The order decides when several marks are set: removal wins over a change of style, and that
  // over an extension. A removed indicator can't be looked up any more, so its event carries only
  // the owner, taken from the update.
  if (indicator.action == kIndicatorIsRemoved) {
    event = "onRemoveDynamicIndicator";
    data = ComposeDynamicIndicatorOwnerJson(indicator.userId);
  } else if (indicator.isStyleChange) {
    event = "onDynamicIndicatorStyleChange";
    data = ComposeDynamicIndicatorStyleJson(indicator);
  } else if (indicator.extendTime) {
    event = "onExtendDynamicIndicator";
    data = ComposeExtendDynamicIndicatorJson(indicator.extendTime);
  } else {
    // Unlike the other cases this reads the indicator again from what the meeting keeps, so it can
    // come back empty.
    data = ComposeDynamicIndicatorJson(indicator.appId);
  }
  if (data.IsEmpty()) return;  // it is gone by now
  // The app that owns the indicator is told through the sink; the pages of the documents' app are
  // told besides, and only if a running app lists the event.
  TriggerJsEventToListener(Sink().Get(), indicator.appId, event, data);
  if (IsApiListedByAnyRunningApp(event)) TriggerJsEventToIndicatorWebViews(indicator.appId, event, data);
}

void VexaServiceHelperConf::AddIndicatorPage(const PageRef& page) {
  // Gone pages are cleared out whenever one is added, so the set doesn't grow without end. As a
  // set it holds a page once, however often it is added.
  std::erase_if(mIndicatorWebViews, [](const PageRef& other) { return Core()->IsGone(other); });
  mIndicatorWebViews.insert(page);
}

// The pages of the documents' app may change its timer, wherever they are shown.
void VexaServiceHelperConf::TriggerJsEventToIndicatorWebViews(const Text& appId, const char* event, const Text& data) {
  VexaLabAppInfo documents;
  // For an indicator of any other app nothing is sent here.
  if (!Cache()->GetLabAppByIndex(kDocumentsLabApp, true, documents) || documents.appId != appId) return;
  // Loops over a copy, because a page may add itself through AddIndicatorPage while it is being
  // told.
  for (const PageRef& page : std::set<PageRef>(mIndicatorWebViews)) Core()->TriggerJsEventToPage(page, event, data);
}

void VexaServiceHelperConf::RunDeferredTimerUpdates() {
  // An update whose instance still isn't the present one is put aside again by the call. The loop
  // therefore runs over what TakeAll handed out and not over the waiting updates, which can grow
  // meanwhile.
  for (const auto& [record, confInstType] : mDeferredTimerUpdates.TakeAll())
    OnVexasTimerUpdateIndication({}, record, confInstType);
}

}  // namespace quol_apps
