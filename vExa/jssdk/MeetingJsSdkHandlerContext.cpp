// What a page may know about the meeting it runs in.
#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <string_view>
#include <utility>

#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// Starts from an object value, so an empty list gives {} and not null. A name given twice keeps
// its last value.
Json::Value Object(std::initializer_list<std::pair<const char*, Json::Value>> members) {
  Json::Value object(Json::objectValue);
  for (const auto& [name, value] : members) object[name] = value;
  return object;
}

// These words are both what pages read as the status and what j2cCloudRecording compares with its
// table, so changing one changes both.
constexpr const char *kStopped = "stopped", *kStarted = "started", *kPaused = "paused", *kConnecting = "connecting";

// Turns the host's recording state into the page's word. Every state without a case of its own
// counts as stopped.
const char* GetCloudRecordingStatusText(IConfAppDelegate& meeting) {
  switch (meeting.GetCloudRecordingStatus()) {
    case IConfAppDelegate::kRecordingStarted:
      return kStarted;
    case IConfAppDelegate::kRecordingPaused:
      return kPaused;
    case IConfAppDelegate::kRecordingConnecting:
      return kConnecting;
    default:
      return kStopped;
  }
}

// One row for each reading API, searched by name in j2cReadMeeting. A row says what to answer
// outside a meeting and how to answer inside one; the reader takes the meeting by reference
// because the null case is settled before it is called.
constexpr struct {
  const char* api;
  // Where it is set, the text is complete JSON with the same member names as the usual answer, so
  // a page can parse both alike.
  const char* withoutMeeting;  // null: the call fails
  Answered (*read)(ApiCall& call, IConfAppDelegate& meeting);
} kReaders[] = {
    {"getMeetingContext", R"({"meetingID": "", "meetingTopic": ""})",
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(
           Object({{"meetingID", ToJson(meeting.GetMeetingNumber())}, {"meetingTopic", ToJson(meeting.GetMeetingTopic())}}));
     }},
    {"qxGetMeetingContext", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       // The start time is divided from microseconds down to milliseconds: 2,500,000 becomes 2500.
       return call.Ok(Object({{"meetingID", ToJson(meeting.GetMeetingNumber())},
                              {"meetingTopic", ToJson(meeting.GetMeetingTopic())},
                              {"startedTime", Json::Int64(meeting.GetMeetingStartTime().ToMicroseconds() / 1000)},
                              {"isExternal", meeting.IsExternalUser()},
                              {"isLoggedIn", meeting.IsLoggedIn()}}));
     }},
    {"getUserContext", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       // The numeric user id goes out as a string, unlike languageId below, which stays a number.
       Json::Value me = Object({{"role", GetRoleWord(meeting.GetUserRole(IConfAppDelegate::kMyRole))},
                                {"screenName", ToJson(meeting.GetMyScreenName())},
                                {"participantUUID", ToJson(meeting.GetMyParticipantUUID())},
                                {"participantId", std::to_string(meeting.GetMyUserId())}});
       VexaServiceHelperConf* services = call.MeetingServices();
       // Without the service helper the status is empty, and the page then gets an answer that
       // lacks the member instead of an error.
       const Text status = services ? services->GetAuthStatus(call.appId) : Text();
       if (!status.IsEmpty()) me["status"] = ToJson(status);
       return call.Ok(me);
     }},
    {"getRecordingContext", R"({"cloudRecordingStatus": "stopped"})",
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(Object({{"cloudRecordingStatus", GetCloudRecordingStatusText(meeting)}}));
     }},
    {"getMeetingJoinUrl", R"({"joinUrl": ""})",
     [](ApiCall& call, IConfAppDelegate& meeting) {
       // The link is withheld from webinar attendees and when the meeting says there is none to
       // give. The page can't tell the two apart: both give an empty joinUrl with success.
       const bool hidden = (meeting.IsWebinar() && meeting.IsWebinarAttendee()) || !meeting.IsMeetingJoinUrlAvailable();
       return call.Ok(Object({{"joinUrl", hidden ? Json::Value("") : ToJson(meeting.GetMeetingJoinUrl())}}));
     }},
    {"getMeetingUUID", R"({"meetingUUID": ""})",
     [](ApiCall& call, IConfAppDelegate& meeting) {
       if (!meeting.IsInBreakoutRoom()) return call.Ok(Object({{"meetingUUID", ToJson(meeting.GetMeetingUUID())}}));
       return call.Ok(Object({{"meetingUUID", ToJson(meeting.GetMainMeetingUUID())},
                              {"parentUUID", ToJson(meeting.GetMeetingUUID())},
                              {"breakoutRoomId", ToJson(meeting.GetBreakoutRoomId())}}));
     }},
    {"qxGetMeetingUUID", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(
           Object({{"meetingID", ToJson(meeting.GetMeetingUUID())}, {"meetingUUID", ToJson(meeting.GetMainMeetingUUID())}}));
     }},
    {"getMeetingChatContext", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(Object({{"chatChannelUUID", ToJson(meeting.GetMeetingChatChannelId())}}));
     }},
    {"qxGetMyMeetingSpeakingLanguage", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       Text language;
       uint32_t id = 0xFFFFFFFF;  // unknown
       if (!meeting.GetMyMeetingSpeakingLanguage(language, id)) return call.Fail(JsError::Failed);
       return call.Ok(Object({{"language", ToJson(language)}, {"languageId", id}}));
     }},
    {"qxHasGuestUserInMeeting", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(Object({{"hasGuestUserInMeeting", meeting.HasGuestUserInMeeting()}}));
     }},
    {"qxGetCanControlAuthorized", nullptr,
     [](ApiCall& call, IConfAppDelegate& meeting) {
       return call.Ok(Object({{"canControlMeetingSummary", meeting.CanControlMeetingSummary()},
                              {"canControlMeetingQuestion", meeting.CanControlMeetingQuestion()}}));
     }},
    {"getMeetingLanguages", nullptr,
     [](ApiCall& call, IConfAppDelegate&) {
       Text languages;
       // Goes through the handler's public method, which looks up the meeting itself and returns
       // finished JSON, so the text is passed on as it is.
       const int32_t code = call.sdk.MeetingHandler().GetMeetingLanguages(languages);
       return code ? call.Fail(code) : call.Ok(languages);
     }},
};

}  // namespace

// Serves all APIs in kReaders: the name selects the row, then the presence of a meeting selects
// between the reader and the row's fixed answer.
Answered MeetingJsSdkHandler::j2cReadMeeting(ApiCall& call) {
  auto reader =
      std::find_if(std::begin(kReaders), std::end(kReaders), [&](const auto& entry) { return call.funcName == entry.api; });
  // Must come before the row is used, since the end of the table is not an entry.
  if (reader == std::end(kReaders)) return call.Fail(JsError::NoSuchApi);
  if (IConfAppDelegate* meeting = call.Meeting()) return reader->read(call, *meeting);
  return reader->withoutMeeting ? call.Ok(Text(reader->withoutMeeting)) : call.Fail(JsError::Failed);
}

// Fills json only on success; on any other code the caller's text is left untouched. The languages
// come from a set, so each appears once and in the set's order.
int32_t MeetingJsSdkHandler::GetMeetingLanguages(Text& json) const {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return JsError::Failed;
  std::set<Text> languages;
  // Any code but zero is the meeting's own error and is handed up unchanged.
  if (const int32_t code = meeting->GetMeetingLanguages(languages)) return code;
  Json::Value list(Json::arrayValue);
  for (const Text& language : languages) list.append(ToJson(language));
  json = VexaUtil::JsonToString(Object({{"languages", list}}));
  return JsError::Ok;
}

// Checks the right first, then the state, and passes the action to the host only if it fits the
// present state. Being outside a meeting is answered like a missing right.
Answered MeetingJsSdkHandler::j2cCloudRecording(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting || !meeting->CanControlCloudRecording()) return call.Fail(JsError::MayNotRecordInCloud);
  if (meeting->IsLocalRecording()) return call.Fail(JsError::LocalRecordingRuns);

  // In the order in which the host numbers them.
  struct Action {
    const char* word;
    // The states from which the action may be taken. An action with one such state repeats it, so
    // that both slots can be compared without a null check.
    const char* from[2];
  };
  // The index is what the host receives: start 0, stop 1, pause 2, resume 3. Moving a row would
  // make the host do something else.
  constexpr Action kActions[] = {
      {"start", {kStopped, kStopped}},
      {"stop", {kStarted, kPaused}},
      {"pause", {kStarted, kStarted}},
      {"resume", {kPaused, kPaused}},
  };
  Text word;
  call.args.Read("action", word);
  word.Trim();
  const size_t action = VexaUtil::IndexOfWord(word, kActions, &Action::word);
  // An index equal to the table's size means that the word is unknown. A missing action ends here
  // too, as its word stays empty.
  if (action == std::size(kActions)) return call.Fail(JsError::BadArguments);
  // A string_view makes the comparisons below go by characters, not by pointer. While the
  // recording is "connecting" no row fits, so every action is refused; "pause" on "paused" is
  // refused as well, because pause starts from "started" alone.
  const std::string_view now = GetCloudRecordingStatusText(*meeting);
  if (now != kActions[action].from[0] && now != kActions[action].from[1]) return call.Fail(JsError::BadRecordingAction);

  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::ControlCloudRecording, call, static_cast<uint32_t>(action));
  return call.Ok();
}

// The token comes later: the meeting is given the request id, and the call stays open only if the
// meeting accepted the request.
Answered MeetingJsSdkHandler::j2cQxGetUserInfoMeetingToken(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  return meeting->GetUserInfoMeetingToken(call.requestId) ? call.Later() : call.Fail(JsError::UserInfoTokenFailed);
}

}  // namespace quol_apps
