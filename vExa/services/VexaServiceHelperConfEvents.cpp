// What happens in the meeting, as events for the pages of its apps.
#include <algorithm>

#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/EmojiCatalogue.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/DynamicIndicator.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/MediaPolicies.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// What the window reports besides the views themselves.
enum ViewSwitch : int32_t { kFullScreenOn = 4, kFullScreenOff = 5, kHostsOrderOn = 21, kHostsOrderOff = 22 };

// To all apps of the meeting.
void Send(const char* eventName, const Json::Value& data) {
  // Turns the data into text here, so callers build a Json::Value and leave its printing to this
  // one place. It does not ask whether any app lists the event; callers that want to save the work
  // test that first.
  TriggerJsEventByEnv(eventName, VexaUtil::JsonToString(data), kMeetingEnv);
}

// Makes the wrapper that several events need, such as {"participant": {...}}. The value starts as
// null and becomes an object with the first assignment.
Json::Value OneMember(const char* name, const Json::Value& value) {
  Json::Value json;
  json[name] = value;
  return json;
}

// The words that pages know our numbers by, in the order of the numbers; null where there is none.
template <size_t N>
const char* WordOf(const char* const (&words)[N], uint32_t number) {
  // N comes from the table itself, so a number past its end gives null instead of a read beyond
  // the array. kReactions has 7 entries: 6 gives "tada", 7 gives null. A gap inside a table gives
  // null as well, so callers need only one test.
  return number < N ? words[number] : nullptr;
}
// The place in the table is the number, so a new word goes to its own index and gaps must stay
// filled with nullptr. A word put in the middle would shift the meaning of all numbers after it.
constexpr const char* kReactions[] = {nullptr, "clap", "thumbsup", "heart", "joy", "openmouth", "tada"};
// The gap at 6 to 8 is deliberate: "away" must stay at index 9.
constexpr const char* kFeedbacks[] = {nullptr,    "raiseHand", "yes",   "no",    "speedUp",
                                      "slowDown", nullptr,     nullptr, nullptr, "away"};
// Zero has a word here, "stopped", and "connecting" sits at index 10 after seven empty places.
constexpr const char* kRecordings[] = {"stopped", "started", "paused", nullptr, nullptr,     nullptr,
                                       nullptr,   nullptr,   nullptr,  nullptr, "connecting"};
// Here "stopped" is 1 and "started" is 2, one higher than in the recording table, so the two
// tables can't stand in for each other.
constexpr const char* kStatuses[] = {nullptr, "stopped", "started", "paused"};
constexpr const char* kRoomChanges[] = {nullptr, "added", "deleted", "renamed"};

// True also means that there is a meeting, and some callers rely on that: they use Meeting()
// without another test once this has succeeded.
bool FindParticipantUUID(uint32_t userId, Text& participantUUID) {
  return Meeting() && Meeting()->GetParticipantUUIDByUserId(userId, participantUUID);
}

// Who shares may be in another room.
bool FindSharerUUID(uint32_t userId, Text& participantUUID) {
  // The lookups run in order and stop at the first that succeeds, so the wider searches are only
  // made for users whom the usual one doesn't know.
  return FindParticipantUUID(userId, participantUUID) ||
         (Meeting() && Meeting()->FindParticipantUUID(userId, participantUUID)) ||
         (Meeting() && Meeting()->GetSharerParticipantUUID(userId, participantUUID));
}

// Starting as arrayValue makes an empty list print as [] and not as null.
Json::Value ToJsonArray(const std::vector<Text>& texts) {
  Json::Value array(Json::arrayValue);
  for (const Text& text : texts) array.append(ToJson(text));
  return array;
}

// Pages get a type for each number: 3 gives "heart", while 0 and 7 have no word and give "other".
const char* FindReactionTypeName(uint32_t reactionType) {
  const char* word = WordOf(kReactions, reactionType);
  return word ? word : "other";
}

// Returns finished text, not a Json::Value, because it goes straight to single app instances and
// not through Send.
Text ComposeMyActiveSpeakerJson(bool started) { return ComposeMember("status", started ? "started" : "stopped"); }

Json::Value ComposeBreakoutRoomChangeJson(const char* action, const Text& breakoutRoomUUID) {
  Json::Value data;
  data["action"] = action;
  data["breakoutRoomUUID"] = ToJson(breakoutRoomUUID);
  return data;
}

}  // namespace

// --- Apps

// The meeting has begun for me.
void VexaServiceHelperConf::AutoOpenAppsInMeeting() {
  // Each test that fails logs its reason and ends the method, so the log shows why no app was
  // opened.
  Log(kLogInfo, "AutoOpenAppsInMeeting") << "Begin";
  const auto stop = [](const char* reason) { Log(kLogInfo, "AutoOpenAppsInMeeting") << reason; };
  // Must come first, since the tests below use Meeting() without asking again.
  if (!Meeting()) return stop("nullptr == pConfMgr");
  if (Meeting()->IsWebinar()) return stop("pConfMgr->IsWebinar");
  if (IsConfInBreakoutRoom()) return stop("IsInBoMeeting");
  if (Meeting()->GetMeetingAppServiceState() != VexaEnableState::kEnable) return stop("not VexaEnableState_Enable");
  // The set is copied out of the user's record, so the list handed to the sink stays whole even if
  // the record changes while apps open.
  const std::set<Text> appIds = Cache()->GetUserRecord(kMeetingEnv)->autoOpenAppIds;
  Log(kLogInfo, "AutoOpenAppsInMeeting") << "appIds size = " << appIds.size();
  if (!appIds.empty()) Sink().Call(&IVexaServiceUISink::AutoOpenApps, appIds);
}

void VexaServiceHelperConf::TriggerJsEventOnRenderedAppOpened(const Text& appId, const Text& webviewId, bool byInvitation) {
  // Keeps the webview of an app that is already in mRenderedApps, then tells the apps. An app that
  // isn't there gets neither a record nor an event.
  ModuleLock::Hold hold;
  const auto record = Cache()->mRenderedApps.find(appId);
  if (record == Cache()->mRenderedApps.end()) return;
  // Stored before the test for listeners: the id is needed whether or not an app wants the event.
  record->second.renderingWebviewId = webviewId;
  if (!IsApiListedByAnyRunningApp("onRenderedAppOpened")) return;
  Json::Value data;
  // Other modes add no "view", so pages must cope without that member. The same goes for
  // "defaultCutout" when the cutout has no word.
  if (record->second.mode == RenderingMode::Camera) data["view"] = "camera";
  if (record->second.mode == RenderingMode::Immersive) data["view"] = "immersive";
  if (const char* cutout = CutoutWord(record->second.cutout)) data["defaultCutout"] = cutout;
  data["byInvitation"] = byInvitation ? "true" : "false";  // a text, as pages know it
  Send("onRenderedAppOpened", data);
}

void VexaServiceHelperConf::TriggerJsEventOnDocTimerClicked() {
  ModuleLock::Hold hold;
  std::map<Text, DynamicIndicatorInfo> indicators;
  VexaLabAppInfo documents;
  // The result needn't be tested: if the list can't be had, the map stays empty and the search
  // below ends the method.
  GetDynamicIndicatorList(indicators);
  if (!VexaInterfaceImplV2::GetInstance().GetAppInLabByIndex(kDocumentsLabApp, documents, kMeetingEnv)) return;
  const auto indicator = indicators.find(documents.appId);
  if (indicator == indicators.end()) return;
  const Text data = ComposeMember("blockId", ToJson(indicator->second.docBlockId));
  // Goes over a copy, because a page that is told may cause pages to be added to or erased from
  // mIndicatorWebViews, which would break a loop over the set itself.
  for (const PageRef& page : std::set<PageRef>(mIndicatorWebViews))
    Core()->TriggerJsEventToPage(page, "onDocTimerClicked", data);
}

// --- The user

void VexaServiceHelperConf::TriggerJsEventOnPtStatusChange(uint32_t status, const Text& signedOutUserId,
                                                           const Text& signedInUserId) {
  ModuleLock::Hold hold;
  enum Status : uint32_t { kLogin = 0, kLogout = 1 };
  const bool isLogin = status == kLogin;
  // The event is composed before anything is forgotten, so the user id is already in it when
  // ForgetUser runs. Login carries the id of who came, logout the id of who went.
  Json::Value data;
  data["status"] = isLogin ? "login" : "logout";
  data["userId"] = ToJson(isLogin ? signedInUserId : signedOutUserId);
  // A status other than 0 or 1 drops the tokens only: the user is kept and pages hear nothing.
  if (!isLogin && status != kLogout) return ForgetTokens();
  // A refresh that was owed to the launcher for the user who leaves must not be made up for the
  // next one.
  if (!isLogin) mLauncherRefreshPending = false;
  // Runs before the event goes out, so a page that calls back at once doesn't meet what was kept
  // for the previous user.
  ForgetUser();
  Send("qxOnPtStatusChange", data);
}

void VexaServiceHelperConf::TriggerJsEventOnMyUserContextChange(const Text& role, bool roleChanged) {
  ModuleLock::Hold hold;
  // A copy, so that the role stays as it was passed even if the caller's text belongs to state
  // that the calls below change.
  const Text newRole = role;
  if (!Meeting()) return;
  Json::Value data;
  data["role"] = ToJson(newRole);
  data["screenName"] = ToJson(Meeting()->GetMyScreenName());
  // Only a new role clears the state, a new screen name doesn't. It happens before the event, so
  // that pages that answer it start from cleared state.
  if (roleChanged) Cache()->ClearMeetingEnvState(true);
  Send("onMyUserContextChange", data);
}

void VexaServiceHelperConf::NotifyLauncherAppRefreshOnMyUserContextChange(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  // The ids are copied first, because the refresh may change the place that the references point
  // to. False asks for the permission check.
  NotifyLauncherAppRefreshOnMyUserContextChange(Text(appId), Text(webviewId), false);
}

void VexaServiceHelperConf::NotifyLauncherAppRefreshOnMyUserContextChange(const Text& appId, const Text& webviewId,
                                                                          bool fromConfigCheck) {
  // Cleared on entry and set again only when the permission check fails. The flag therefore tells
  // how the latest call ended, also when that call returned early because the app isn't the
  // launcher.
  mLauncherRefreshPending = false;
  if (appId.IsEmpty() || appId != Cache()->GetLauncherAppId(Env())) return;
  if (webviewId.IsEmpty()) {
    Log(kLogTrace, "NotifyLauncherAppRefreshOnMyUserContextChange") << " webviewId is empty";
    return;
  }
  if (!Sink()) return;
  // Without the permission the refresh isn't made but remembered as pending. A call that comes
  // from the config check passes true and skips this test, otherwise it could be held up by the
  // check it follows.
  if (!fromConfigCheck && Core()->CheckApiPermission(appId, webviewId, Env(), "onMyUserContextChange") != JsError::Ok) {
    mLauncherRefreshPending = true;
    Log(kLogTrace, "NotifyLauncherAppRefreshOnMyUserContextChange") << " CheckJsConfigResultInLocalForEvent failed";
    return;
  }
  // Counted before the sink is called, so whatever runs during the refresh sees the new number.
  ++Cache()->mAuthFeatureOptionCount;
  Sink().Call(&IVexaServiceUISink::RefreshLauncherApp, appId);
  NotifyMyUserContextChangeToAppInstances(appId);
}

void VexaServiceHelperConf::OnPolicyUpdated(const std::set<int32_t>& policyIds) {
  // Sorts the changed policies into groups and sends at most one event for each group. Two audio
  // policies and one video policy give one audio event with both ids and one video event. Ids that
  // fit no group are passed over.
  ModuleLock::Hold hold;
  if (!Meeting()) return;
  std::vector<int32_t> audio, video;
  // The loop runs over its own copy of the set, since the camera branch calls out while the loop
  // is still going.
  for (const int32_t id : std::set<int32_t>(policyIds)) {
    if (IsAudioSettingsPolicy(id))
      audio.push_back(id);
    else if (IsVideoSettingsPolicy(id))
      video.push_back(id);
    else if (id == kCameraPolicy)
      Core()->PumpMsg_OnCameraSelectChangeInConf();
  }
  if (!audio.empty() && IsApiListedByAnyRunningApp("onAudioSettingsChange"))
    TriggerJsEventByEnv("onAudioSettingsChange", ComposeAudioSettingsJson(audio), kMeetingEnv);
  if (!video.empty() && IsApiListedByAnyRunningApp("onVideoSettingsChange"))
    TriggerJsEventByEnv("onVideoSettingsChange", ComposeVideoSettingsJson(video), kMeetingEnv);
}

void VexaServiceHelperConf::TriggerJsEventOnMyVideoChange() {
  ModuleLock::Hold hold;
  // An empty text stands for nothing to tell: either there is no meeting or the media state could
  // not be composed.
  const Text data = Meeting() ? ComposeMyMediaJson() : Text();
  if (!data.IsEmpty()) TriggerJsEventByEnv("onMyMediaChange", data, kMeetingEnv);
}

// Sound and picture share the onMyMediaChange event, so either change sends the whole media state
// again.
void VexaServiceHelperConf::TriggerJsEventOnMyAudioChange() { TriggerJsEventOnMyVideoChange(); }

// --- Rooms

void VexaServiceHelperConf::TriggerJsEventOnLeaveBoMeeting() {
  // Despite the name this handles entering a room as well as leaving one. It compares the room
  // that pages were last told of with the room of now, and sends "leave", "join", both or neither.
  ModuleLock::Hold hold;
  if (!Meeting()) return;
  // Without the new breakout rooms the meeting must have a state and must not be between rooms.
  // Returning here leaves the remembered rooms untouched, so a later call can still report the
  // move.
  if (!Meeting()->IsNewBreakoutRoomEnabled()) {
    const uint32_t state = Meeting()->GetMeetingStateCode();
    if (!Meeting()->HasMeetingStateFlag() || MeetingStateCode::IsChangingRooms(state)) return;
  }
  // An empty room is never sent. Going from a room back to the main meeting thus gives a "leave"
  // only, although the comparison for "join" holds too.
  const auto send = [](const char* action, const Text& room) {
    if (!room.IsEmpty() && IsApiListedByAnyRunningApp("onBreakoutRoomChange"))
      Send("onBreakoutRoomChange", ComposeBreakoutRoomChangeJson(action, room));
  };
  const Text room = Meeting()->IsInBreakoutRoom() ? Meeting()->GetMainMeetingUUID() : Text();
  // Both memories are replaced before anything is sent, so a repeated call finds no difference.
  // Told A and now in B sends leave A and join B; a second call in B sends nothing. The memory
  // moves on even if no app listens.
  const Text left = std::exchange(Cache()->mBoMeetingConfId, {}), told = std::exchange(mToldBreakoutRoom, room);
  Log(kLogInfo, "[TriggerJsEventOnLeaveBoMeeting]") << " boMeetingConfId : " << left;
  // Pages leave the room that they know. Those that were never told of one were opened in the room that the meeting names.
  if (const Text known = told.IsEmpty() ? left : told; known != room) send("leave", known);
  if (told != room) send("join", room);
}

void VexaServiceHelperConf::TriggerJsEventOnMeetingConfigChanged(const BreakoutRoomChangeRecord& record) {
  ModuleLock::Hold hold;
  using Change = BreakoutRoomChangeRecord;
  // Works on a copy, so that the record can't change under the calls below.
  const Change change = record;
  if (!IsApiListedByAnyRunningApp("onMeetingConfigChanged")) return;
  static constexpr const char* kChanges[] = {nullptr,
                                             "breakoutRoomsCreated",
                                             "breakoutRoomsConfigured",
                                             "breakoutRoomsUpdated",
                                             "breakoutRoomParticipantsAssigned",
                                             "breakoutRoomParticipantsJoined",
                                             "breakoutRoomParticipantsLeft",
                                             "breakoutRoomOpened",
                                             "breakoutRoomClosed"};
  Json::Value data;
  if (const char* word = WordOf(kChanges, change.changeType)) data["change"] = word;
  // Created and updated rooms come as a list under "breakoutRoomUUIDs"; the changes about
  // participants concern one room, which goes under "breakoutRoomUUID".
  if (change.changeType == Change::kCreated || change.changeType == Change::kUpdated)
    data["breakoutRoomUUIDs"] = ToJsonArray(change.roomIds);
  if (change.changeType == Change::kUpdated)
    if (const char* word = WordOf(kRoomChanges, change.subType)) data["changeType"] = word;
  // A range test: it takes whatever is numbered from kAssigned to kLeft, so those kinds must stay
  // next to each other in BreakoutRoomChangeRecord.
  if (change.changeType >= Change::kAssigned && change.changeType <= Change::kLeft) {
    data["breakoutRoomUUID"] = ToJson(change.roomId);
    // Who was moved goes out only if the user may see the participants of rooms. Otherwise the
    // event is still sent, without that member.
    if (Meeting() && Meeting()->CanViewBreakoutRoomParticipants())
      data["participantUUIDs"] = ToJsonArray(change.participantUUIDs);
  }
  Send("onMeetingConfigChanged", data);
}

void VexaServiceHelperConf::OnWaitingRoomParticipantJoin(const Text& participantUUID, const Text& screenName,
                                                         bool putFromMainMeeting) {
  // Both the id and the name are needed; with either one empty nothing is sent at all.
  if (participantUUID.IsEmpty() || screenName.IsEmpty()) return;
  Json::Value participant;
  participant["action"] = putFromMainMeeting ? "putFromMainMeeting" : "joinMeeting";
  participant["participantUUID"] = ToJson(participantUUID);
  participant["screenName"] = ToJson(screenName);
  Send("onWaitingRoomParticipantJoin", OneMember("participant", participant));
}

void VexaServiceHelperConf::OnWaitingRoomParticipantLeave(const Text& participantUUID, const Text& screenName) {
  // The same rule as for joining, but the event has no "action", since it doesn't tell why
  // somebody left.
  if (participantUUID.IsEmpty() || screenName.IsEmpty()) return;
  Json::Value participant;
  participant["participantUUID"] = ToJson(participantUUID);
  participant["screenName"] = ToJson(screenName);
  Send("onWaitingRoomParticipantLeave", OneMember("participant", participant));
}

Text VexaServiceHelperConf::ComposeWaitingRoomStateJson() {
  // The empty text means that there is no meeting, which callers must keep apart from a waiting
  // room that is off.
  return Meeting() ? ComposeMember("waitingRoom", Meeting()->IsWaitingRoomEnabled()) : Text();
}

// --- What the user sees

void VexaServiceHelperConf::TriggerJsEventOnMeetingViewChange(int32_t viewCode) {
  ModuleLock::Hold hold;
  if (!IsApiListedByAnyRunningApp("onMeetingViewChange")) return;
  Json::Value data;
  // The on and off codes of one switch share a branch and become a boolean: 5 gives {"fullScreen":
  // false} and 21 gives {"followHostsVideoOrder": true}. All other codes are looked up as names of
  // views.
  switch (viewCode) {
    case kFullScreenOn:
    case kFullScreenOff:
      data["fullScreen"] = viewCode == kFullScreenOn;
      break;
    case kHostsOrderOn:
    case kHostsOrderOff:
      data["followHostsVideoOrder"] = viewCode == kHostsOrderOn;
      break;
    default:
      // A code without a name still sends the event, only without "view".
      const Text view = MeetingJsSdkHandler::GetMeetingViewName(static_cast<uint32_t>(viewCode));
      if (!view.IsEmpty()) data["view"] = ToJson(view);
  }
  Send("onMeetingViewChange", data);
}

void VexaServiceHelperConf::TriggerJsEventOnGalleryPageChange(uint32_t newPage, uint32_t totalPages) {
  ModuleLock::Hold hold;
  if (!IsApiListedByAnyRunningApp("onGalleryPageChange")) return;
  Json::Value data;
  data["newPage"] = newPage;
  data["totalPages"] = totalPages;
  Send("onGalleryPageChange", data);
}

void VexaServiceHelperConf::TriggerJsEventOnGalleryOrder() {
  ModuleLock::Hold hold;
  std::vector<VexaAppInstanceInfo> targets;
  // Asks who would hear it before anything else, so the order isn't fetched from the window for
  // nobody.
  Core()->GetJsEventTargets("onGalleryOrder", Env(), targets);
  if (targets.empty() || !CanGetGalleryOrder()) return;
  std::vector<uint32_t> order;
  Sink().Call(&IVexaServiceUISink::GetGalleryOrder, order);
  // By the names that pages know: the next room gives the numbers to others.
  const Text data = ComposeVideoOrderListJson(order);
  // The same order is sent only once. A, B followed by A, B gives one event, and B, A then gives
  // another. The comparison is made on the finished text, so a change among users who have no UUID
  // isn't a change here.
  if (data.IsEmpty() || data == mLastGalleryOrder) return;
  mLastGalleryOrder = data;
  TriggerJsEventByEnv("onGalleryOrder", data, kMeetingEnv);
}

bool VexaServiceHelperConf::CanGetGalleryOrder() {
  // The window is asked last, and only when the meeting's own conditions hold.
  return Meeting() && !Meeting()->IsInGreenRoom() && !IsWebinarAttendee() &&
         Sink().Call(&IVexaServiceUISink::IsGalleryOrderAvailable);
}

// Users whose UUID isn't known are left out and the others keep their order: for 5, 9, 7 with 9
// unknown the list holds the UUIDs of 5 and 7.
Text VexaServiceHelperConf::ComposeVideoOrderListJson(const std::vector<uint32_t>& userIds) {
  if (userIds.empty() || !Meeting()) return {};
  std::vector<Text> participants;
  for (const uint32_t userId : userIds)
    if (Text participantUUID; FindParticipantUUID(userId, participantUUID)) participants.push_back(participantUUID);
  // Gives an empty text and not an empty array, so that the caller takes it as nothing to tell.
  if (participants.empty()) {
    Log(kLogInfo, "ComposeVideoOrderListJson") << " participantUUIDs is empty";
    return {};
  }
  return ComposeMember("participantUUIDs", ToJsonArray(participants));
}

// --- Participants

void VexaServiceHelperConf::OnParticipantChange(const std::vector<ParticipantChangeInfo>& list) {
  ModuleLock::Hold hold;
  // Copied, because the list belongs to the caller and is read again after calls to other parts.
  const std::vector<ParticipantChangeInfo> changes = list;
  std::vector<VexaAppInstanceInfo> targets;
  Core()->GetJsEventTargets("onParticipantChange", Env(), targets);
  // Webinar attendees get no news of other participants. The test for a meeting must stand before
  // this question.
  if (changes.empty() || targets.empty() || !Meeting() || Meeting()->IsWebinarAttendee()) return;
  Json::Value participants(Json::arrayValue);
  for (const ParticipantChangeInfo& change : changes) {
    // append returns a reference to the new element, which is then filled in place. It is used
    // only within this round, because the next append may move the elements.
    Json::Value& participant = participants.append(Json::objectValue);
    participant["participantId"] = change.participantId;
    participant["participantUUID"] = ToJson(change.participantUUID);
    participant["screenName"] = ToJson(change.screenName);
    participant["status"] = change.status ? "join" : "leave";
    participant["role"] = ToJson(change.role);
  }
  Log(kLogInfo, "[VexaServiceHelperConf::OnParticipantChange]") << " value is:" << changes.size();
  Send("onParticipantChange", OneMember("participants", participants));
}

void VexaServiceHelperConf::TriggerJsEventOnActiveSpeakerChange(const std::vector<ActiveSpeakerInfo>& list) {
  // Serves two events: the list of speakers for all apps, and for each page a "started" or
  // "stopped" about the user, sent only when that changed.
  ModuleLock::Hold hold;
  const std::vector<ActiveSpeakerInfo> speakers = list;
  // An empty list changes nothing, so a user who was told "started" isn't told "stopped" by it.
  if (speakers.empty()) return;
  if (IsApiListedByAnyRunningApp("onActiveSpeakerChange")) {
    Json::Value users(Json::arrayValue);
    for (const ActiveSpeakerInfo& speaker : speakers) {
      // Speakers without a name are left out of the list, but still count below when looking for
      // the user.
      if (speaker.screenName.IsEmpty()) continue;
      Json::Value& user = users.append(Json::objectValue);
      user["screenName"] = ToJson(speaker.screenName);
      // The id and the timestamp go out as texts. A JavaScript number holds whole numbers exactly
      // only up to 2^53, so a 64-bit value could lose digits.
      user["participantId"] = ToJson(Kor::UInt64ToString(speaker.userId));
      user["participantUUID"] = ToJson(speaker.participantUUID);
      user["timestamp"] = ToJson(Kor::UInt64ToString(speaker.timestamp));
    }
    Send("onActiveSpeakerChange", OneMember("users", users));
  }
  // The search below calls Meeting() for each speaker without a test of its own.
  if (!Meeting()) return;

  const bool isMe = std::any_of(speakers.begin(), speakers.end(),
                                [](const ActiveSpeakerInfo& speaker) { return Meeting()->IsMyself(speaker.userId); });
  std::vector<VexaAppInstanceInfo> targets;
  Core()->GetMeetingAppTargets(targets);
  const Text data = ComposeMyActiveSpeakerJson(isMe);
  // Pages that are gone are dropped first, otherwise the map would keep growing with each page
  // opened during a long meeting.
  std::erase_if(mMyActiveSpeakerStates, [](const auto& told) { return Core()->IsGone(told.first); });
  for (const VexaAppInstanceInfo& target : targets) {
    const PageRef page = Core()->PageOf(target.appId, target.webviewId);
    // A page seen for the first time gets false from the map, so it hears nothing until the user
    // speaks. The new state is kept only after the event was delivered; a failed one is tried
    // again next time. For true, true, false a page gets "started", nothing, "stopped".
    if (mMyActiveSpeakerStates[page] != isMe && TriggerJsEventToApp(target, "onMyActiveSpeakerChange", data))
      mMyActiveSpeakerStates[page] = isMe;
  }
}

void VexaServiceHelperConf::TriggerJsEventOnHighlightedUserChange(uint32_t userId) {
  ModuleLock::Hold hold;
  Text participantUUID;
  uint32_t participantId = 0;
  // The order matters: FindParticipantUUID succeeds only with a meeting, so ResolveUserId can be
  // called without asking again.
  if (!IsApiListedByAnyRunningApp("onHighlightedUserChange") || !FindParticipantUUID(userId, participantUUID) ||
      !Meeting()->ResolveUserId(userId, participantId))
    return;
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  data["participantId"] = participantId;
  Send("onHighlightedUserChange", data);
}

// Carries no data: it tells that something changed, not who holds which role.
void VexaServiceHelperConf::OnHostCohostChange() { TriggerJsEventByEnv("qxOnHostCohostChange", {}, kMeetingEnv); }

void VexaServiceHelperConf::OnParticipantDetails(const Text& email) {
  // Goes to one page only, the webview that the sink names for the participant's details, and not
  // to the whole meeting.
  if (!Sink()) return;
  const Json::Value participant = OneMember("email", ToJson(email));
  const Text webviewId = Sink().Call(&IVexaServiceUISink::GetParticipantDetailsWebviewId);
  Core()->TriggerJsEventByWebviewId(webviewId, "qxOnParticipantDetails", ComposeMember("participant", participant));
}

bool VexaServiceHelperConf::GetMeetingInviteesNodeIds(const Text& confUserId, const Text& encryptedEmail,
                                                      std::vector<uint32_t>& nodeIds) {
  if (!Meeting()) return false;
  // A copy that can be written to: if no address was given, the lookup by user id fills it in. A
  // given address wins and confUserId is then not looked at. With both empty the method returns
  // false.
  Text email = encryptedEmail;
  if (email.IsEmpty() && (confUserId.IsEmpty() || !Meeting()->GetEncEmailByConfUserID(confUserId, email))) return false;
  return Meeting()->GetUserByUserEncEmail(email, nodeIds);
}

// --- Reactions

void VexaServiceHelperConf::TriggerJsEventOnReaction(uint32_t userId, uint32_t reactionType, const Text& unicode) {
  ModuleLock::Hold hold;
  // The part that both events share. onReaction takes a copy and adds who reacted; onMyReaction
  // sends it as it is, since the page knows its own user.
  Json::Value mine;
  mine["type"] = FindReactionTypeName(reactionType);
  mine["unicode"] = ToJson(unicode);
  Text participantUUID;
  // An unknown participant stops both events, also the one about the user. Success also proves
  // that there is a meeting for the calls below.
  if (!FindParticipantUUID(userId, participantUUID)) return;
  if (IsApiListedByAnyRunningApp("onReaction")) {
    Json::Value data = mine;
    data["participantId"] = userId;
    data["screenName"] = ToJson(Meeting()->GetUserScreenName(userId));
    data["participantUUID"] = ToJson(participantUUID);
    Send("onReaction", data);
  }
  if (IsApiListedByAnyRunningApp("onMyReaction") && Meeting()->IsMyself(userId)) Send("onMyReaction", mine);
}

void VexaServiceHelperConf::TriggerJsEventOnFeedbackReaction(uint32_t userId, uint32_t feedback, bool isAttendee) {
  ModuleLock::Hold hold;
  const char* word = WordOf(kFeedbacks, feedback);
  // A number without a word is dropped, for example 6, unless it is kNoFeedback. From here on a
  // missing word therefore means that the feedback was taken back.
  if ((feedback != kNoFeedback && !word) || !Meeting()) return;
  Text participantUUID;
  // Webinar attendees are found through a lookup of their own, so isAttendee must match the kind
  // of the id.
  const bool isFound = isAttendee ? Meeting()->GetWebinarAttendeeParticipantUUID(userId, participantUUID)
                                  : Meeting()->GetParticipantUUIDByUserId(userId, participantUUID);
  if (!isFound || participantUUID.IsEmpty()) return;
  Json::Value data = OneMember("participantUUID", ToJson(participantUUID));
  if (word) data["feedback"] = word;
  Send(word ? "onFeedbackReaction" : "onRemoveFeedbackReaction", data);
}

void VexaServiceHelperConf::TriggerJsEventOnEmojiReaction(uint32_t userId, const Text& emoji, uint32_t skinTone) {
  ModuleLock::Hold hold;
  Text shown = emoji, participantUUID;
  // Trimmed before the lookup, which would otherwise compare the emoji together with the spaces
  // around it.
  shown.Trim();
  if (!IsApiListedByAnyRunningApp("onEmojiReaction") || !FindParticipantUUID(userId, participantUUID)) return;
  EmojiInfo known;
  Json::Value reaction;
  // An emoji that the catalogue doesn't know still sends the event, but without its description.
  if (FindEmojiInfo(shown, EmojiKey::Emoji, skinTone, known)) reaction = DescribeEmoji(known);
  // With the default tone the meeting is asked for the tone to show, but only for an emoji that
  // comes in several tones.
  if (skinTone == kDefaultSkinTone && HasSkinTones(shown) && Meeting())
    reaction["skinTone"] = ToJson(Meeting()->GetSkinTone(skinTone));
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  data["reaction"] = reaction;
  Send("onEmojiReaction", data);
}

// --- Recording, sharing, and the meeting's assistant

void VexaServiceHelperConf::TriggerJsEventOnCloudRecording(uint32_t code) {
  ModuleLock::Hold hold;
  const char* word = WordOf(kRecordings, code);
  // A code without a word still sends the event, with null as its data: 10 gives {"action":
  // "connecting"}, 5 gives no action.
  if (IsApiListedByAnyRunningApp("onCloudRecording"))
    Send("onCloudRecording", word ? OneMember("action", word) : Json::Value());
}

void VexaServiceHelperConf::OnMeetingQueryStatusChange(uint32_t status, bool isSummary) {
  // Summary and query share the numbers and differ only in the name of the event. Status 2 gives
  // {"status": "started"}; an unknown one is sent with null as data.
  const char* word = WordOf(kStatuses, status);
  Send(isSummary ? "qxOnMeetingSummaryStatusChange" : "qxOnMeetingQueryStatusChange",
       word ? OneMember("status", word) : Json::Value());
}

void VexaServiceHelperConf::OnQuerySummarySwitchChange(bool isSummary, bool enabled) {
  Send(isSummary ? "qxOnSummarySwithChange" : "qxOnQuerySwithChange", OneMember("enable", enabled));
}

// Asks the meeting how the share stands now and replaces what was kept for this participant. The
// user id is kept too, so that OnShareStatusChange can find the sharer when the lookups no longer
// know the user.
auto VexaServiceHelperConf::RecordShareSoundState(const Text& participantUUID, uint32_t userId) -> ShareSoundState {
  ShareSoundState state;
  state.userId = userId;
  state.withSound = Meeting() && Meeting()->IsUserSharing(userId);
  state.audioSender = Meeting() && Meeting()->IsActiveSharer(userId);
  mShareSoundStates[participantUUID] = state;
  return state;
}

void VexaServiceHelperConf::OnShareStatusChange(uint32_t status, uint32_t userId) {
  Text sharer;
  // Searches the records by user id, as they are keyed by participant. Without a record nothing
  // can be said about who shared, and the event is dropped.
  if (!FindSharerUUID(userId, sharer)) {  // gone, or I have left the room: who it was is known from the share's beginning
    const auto known = std::find_if(mShareSoundStates.begin(), mShareSoundStates.end(),
                                    [&](const auto& share) { return share.second.userId == userId; });
    if (known == mShareSoundStates.end()) return;
    sharer = known->first;
  }
  if (status == kShareStopped || status == kOwnShareStopped) {
    // What the share carried is only known from its beginning.
    const auto known = mShareSoundStates.extract(sharer);
    // extract takes the record out, so the participant's next share starts afresh. Without a
    // record the state is a default one.
    const ShareSoundState state = known ? known.mapped() : ShareSoundState();
    // Sound is reported before the screen, as at the start, and under the same condition, so a
    // "start" for sound is matched by a "stop".
    if (state.withSound && !state.audioSender) TriggerJsEventOnShareComputerAudio(sharer, false);
    TriggerJsEventOnShareScreen(sharer, "stop", state.withSound);
    return;
  }
  // Done for each status that isn't a stop, before the switch, so the record holds the latest
  // sound state when the share ends, even after a status that sends no event.
  const ShareSoundState state = RecordShareSoundState(sharer, userId);
  switch (status) {
    case kShareStarted:
    case kOwnShareStarted:
      if (state.withSound && !state.audioSender) TriggerJsEventOnShareComputerAudio(sharer, true);
      return TriggerJsEventOnShareScreen(sharer, "start", state.withSound);
    case kOwnSoundStarted:
    case kSoundStarted:
      return TriggerJsEventOnShareComputerAudio(sharer, true);
    case kOwnSoundStopped:
    case kSoundStopped:
      // The meeting is believed over the status: if the share still counts as carrying sound,
      // pages aren't told that it stopped.
      if (!state.withSound) TriggerJsEventOnShareComputerAudio(sharer, false);
      return;
    case kShareSoundChanged:
      // This status only says that the sound changed; which way it went comes from the state just
      // read.
      return TriggerJsEventOnShareComputerAudio(sharer, state.withSound);
    case kShareResized:
      return TriggerJsEventOnShareScreen(sharer, "resize", state.withSound);
    case kLocalShareStarted:
      return TriggerJsEventOnShareScreen(sharer, "startLocalShare", false);
    case kLocalShareStopped:
      return TriggerJsEventOnShareScreen(sharer, "stopLocalShare", false);
  }
}

void VexaServiceHelperConf::TriggerJsEventOnShareScreen(const Text& participantUUID, const char* action, bool withSound) {
  if (!IsApiListedByAnyRunningApp("onShareScreen")) return;
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  data["action"] = action;
  data["withSound"] = withSound;
  // Compares through the Json::Value, and so by content. Comparing the bare pointer with a literal
  // would compare addresses.
  if (data["action"] == "resize") {
    data["height"] = 0;
    data["width"] = 0;
    data["shareWithApp"] = Meeting() && Meeting()->IsShareWithApp();
  }
  Send("onShareScreen", data);
}

void VexaServiceHelperConf::TriggerJsEventOnShareComputerAudio(const Text& participantUUID, bool start) {
  // Says who and whether it starts or stops. Deciding when the sound counts is left to
  // OnShareStatusChange.
  if (!IsApiListedByAnyRunningApp("onShareComputerAudio")) return;
  Json::Value data;
  data["participantUUID"] = ToJson(participantUUID);
  data["action"] = start ? "start" : "stop";
  Send("onShareComputerAudio", data);
}

}  // namespace quol_apps
