// The meeting's assistant: its summary, and questions about the meeting.
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"

namespace quol_apps {
namespace {

// Serves the summary and the queries alike: the caller passes the member function that sets the
// one or the other. Arguments are judged before the meeting, so a bad status is reported as such
// even without one.
Answered SetStatus(ApiCall& call, int32_t (IConfAppDelegate::*set)(bool start)) {
  Text status;
  call.args.Read("status", status);
  // The words must match exactly. A missing status stays empty and is refused here as well.
  if (status != "start" && status != "stop") return call.Fail(JsError::BadArguments);
  // The meeting's own code becomes the answer. The braces make the other branch an int32_t too.
  const int32_t code = call.Meeting() ? (call.Meeting()->*set)(status == "start") : int32_t{JsError::Failed};
  return call.Answer(code);
}

Answered GetStatus(ApiCall& call, bool (IConfAppDelegate::*get)(Text& status)) {
  Text status;
  // The order matters: the member pointer may be called just when there is a meeting.
  if (!call.Meeting() || !(call.Meeting()->*get)(status)) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["status"] = ToJson(status);
  return call.Ok(answer);
}

}  // namespace

Answered MeetingJsSdkHandler::j2cQxSetMeetingSummaryStatus(ApiCall& call) {
  if (!call.Meeting()) return call.Fail(JsError::Failed);  // here it counts for more than bad arguments
  return SetStatus(call, &IConfAppDelegate::SetMeetingSummaryStatus);
}
Answered MeetingJsSdkHandler::j2cQxGetMeetingSummaryStatus(ApiCall& call) {
  return GetStatus(call, &IConfAppDelegate::GetMeetingSummaryStatus);
}
Answered MeetingJsSdkHandler::j2cQxSetMeetingQueryStatus(ApiCall& call) {
  return SetStatus(call, &IConfAppDelegate::SetMeetingQueryStatus);
}
Answered MeetingJsSdkHandler::j2cQxGetMeetingQueryStatus(ApiCall& call) {
  return GetStatus(call, &IConfAppDelegate::GetMeetingQueryStatus);
}

// --- Who may ask

// The meeting numbers its settings with one byte.
Answered MeetingJsSdkHandler::j2cQxSetMeetingQueryPrivilegeSetting(ApiCall& call) {
  uint32_t setting = 0;
  // Read with 32 bits and tested before it is narrowed. 255 passes and 256 is refused, where a
  // bare cast would have turned 256 into setting 0.
  if (!call.args.Read("setting", setting) || setting > UINT8_MAX) return call.Fail(JsError::BadArguments);
  const bool isSet = call.Meeting() && call.Meeting()->SetMeetingQueryPrivilegeSetting(static_cast<uint8_t>(setting));
  return isSet ? call.Ok() : call.Fail(JsError::Failed);
}

Answered MeetingJsSdkHandler::j2cQxGetMeetingQueryPrivilegeSetting(ApiCall& call) {
  int32_t current = 0;
  uint32_t isLocked = 0;
  std::vector<QueryPrivilegeSetting> settings;
  if (!call.Meeting() || !call.Meeting()->GetMeetingQueryPrivilegeSetting(current, isLocked, settings))
    return call.Fail(JsError::Failed);
  Json::Value answer;
  // Made an array first, so that a meeting without settings answers with an empty list.
  answer["settings"] = Json::arrayValue;
  for (const QueryPrivilegeSetting& setting : settings) {
    // The entry is added empty and then filled in place through the reference.
    Json::Value& entry = answer["settings"].append(Json::objectValue);
    entry["id"] = setting.id;
    entry["description"] = ToJson(setting.description);
    entry["notice"] = ToJson(setting.notice);
  }
  answer["currentSetting"] = current;
  // The meeting gives a number, and the comparison makes it a true or false in the answer.
  answer["locked"] = isLocked != 0;
  return call.Ok(answer);
}

Answered MeetingJsSdkHandler::j2cQxMyMeetingQueryPrivileges(ApiCall& call) {
  // The meeting fills in numbers for these. Whatever isn't 0 becomes true below, so the page gets
  // booleans.
  uint32_t canStart = 0, canSet = 0, isAdmitted = 0;
  if (!call.Meeting() || !call.Meeting()->CanStartMeetingQuery(canStart, canSet, isAdmitted))
    return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["canStartQuery"] = canStart != 0;
  answer["canSetPrivilege"] = canSet != 0;
  answer["bAdmitted"] = isAdmitted != 0;
  return call.Ok(answer);
}

}  // namespace quol_apps
