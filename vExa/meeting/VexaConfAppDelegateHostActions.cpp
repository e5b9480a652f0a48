// What a host may do to others: the waiting room, a webinar's attendees, recording, spotlight. The codes go to the page.
#include "vExa/core/Log.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// An empty UUID is nobody's, although some attendees have none.
ConfWebinarAttendee FindAttendee(HostPtr<IConfQA> qa, const Text& participantUUID) {
  // The callers test the returned record itself to tell a miss from a hit, and turn a miss into
  // BadUser or false.
  return participantUUID.IsEmpty() ? ConfWebinarAttendee() : qa.Call(&IConfQA::AttendeeByUUID, participantUUID);
}

// Stands in for the list when a page names nobody. Only attendees of kind 0 are left in it, the
// same kind that GetWebinarAttendeeId accepts, so the two bulk actions below touch nobody of
// another kind unless a page lists that UUID itself.
std::vector<ConfWebinarAttendee> AllAttendees(HostPtr<IConfQA> qa) {
  std::vector<ConfWebinarAttendee> attendees = qa.Call(&IConfQA::Attendees, Text());
  std::erase_if(attendees, [](const ConfWebinarAttendee& attendee) { return attendee.kind != 0; });
  return attendees;
}

}  // namespace

// --- The waiting room

int32_t VexaConfAppDelegate::CheckWaitingRoomSupported() {
  // The order of the tests decides which code the page sees when several reasons apply. Somebody
  // in a breakout room without host rights gets NotInsideBreakoutRoom, not OnlyHost.
  if (IsInBreakoutRoom()) return JsError::NotInsideBreakoutRoom;
  if (!HasHostPrivilege()) return JsError::OnlyHost;
  HostPtr meeting = GetActiveMeeting();
  if (!meeting) return JsError::Failed;
  HostPtr waitingRoom = Next(meeting, &IMeeting::WaitingRoom);
  return waitingRoom.Call(&IMeetingWaitingRoom::ReadWaitingRoom).isSupported ? JsError::Ok : JsError::NotInThisMeeting;
}

// Lock and switch are separate flags of the same reading, taken anew from the active meeting on
// each call, so nothing here has to be refreshed after SetWaitingRoomState.
bool VexaConfAppDelegate::IsWaitingRoomEnabled() {
  return Next(GetActiveMeeting(), &IMeeting::WaitingRoom).Call(&IMeetingWaitingRoom::ReadWaitingRoom).isOn;
}

bool VexaConfAppDelegate::IsWaitingRoomLocked() {
  return Next(GetActiveMeeting(), &IMeeting::WaitingRoom).Call(&IMeetingWaitingRoom::ReadWaitingRoom).isLocked;
}

int32_t VexaConfAppDelegate::SetWaitingRoomState(bool on) {
  // Any code other than zero counts as a refusal and goes to the page as it is. This short form
  // works only while JsError::Ok is 0.
  if (const int32_t code = CheckWaitingRoomSupported()) return code;
  HostPtr waitingRoom = Next(GetActiveMeeting(), &IMeeting::WaitingRoom);
  return waitingRoom.Call(&IMeetingWaitingRoom::SetWaitingRoom, on) ? JsError::Ok : JsError::Failed;
}

// Reads the flag of the selected meeting item, whereas CheckWaitingRoomSupported asks the active
// meeting's waiting room and tests the caller's rights too. One can't stand in for the other.
bool VexaConfAppDelegate::IsWaitingRoomSupported() { return SelectedItem().hasWaitingRoom; }

bool VexaConfAppDelegate::GetWaitingRoomParticipants(std::vector<WaitingRoomParticipant>& participants) {
  // Cleared before the first test, so that a false answer never leaves names from an earlier call.
  participants.clear();
  if (!GetCurrentConfInst()) return false;
  // From inside a breakout room the people are looked for in the main list of users, because it is
  // the main meeting's waiting room that is wanted; otherwise the current list serves.
  HostPtr users = IsInBreakoutRoom() ? Next(GetConfMgrAPI(), &IKorConfMgrAPI::MainUsers) : GetCurrentUsers();
  if (!users) return false;
  for (const ConfUser& user : users.Call(&IConfUserList::All))
    if (user.inWaitingRoom) participants.push_back({user.participantUUID, user.screenName});
  // True with an empty list means that nobody is waiting. False means that there was no conference
  // or no list of users to look through.
  return true;
}

// Still knows who has just left the waiting room.
bool VexaConfAppDelegate::GetWaitingRoomUserName(uint32_t userId, Text& screenName) {
  const ConfUser user = GetCurrentUsers().Call(&IConfUserList::ByIdOrLeft, userId);
  // On false the caller's screenName keeps its old value.
  if (!user.inWaitingRoom) return false;
  screenName = user.screenName;
  return true;
}

// The name is filled in as soon as the user is found waiting, even if the answer is then false.
// With joined false and the kPutBack bit clear, for example, screenName is set and false is
// returned, so callers must go by the answer and not by the name.
bool VexaConfAppDelegate::GetWaitingRoomUserNameEx(uint32_t userId, Text& screenName, bool joined) {
  const ConfUser user = GetCurrentUserById(userId);
  if (!user.inWaitingRoom) return false;
  screenName = user.screenName;
  return joined || (user.stateWord & ConfUser::kPutBack) != 0;
}

// Shared test for both directions: put true sends somebody into the waiting room, put false lets
// somebody in. The result is the code for the page, and userId is what the command needs
// afterwards. Putting has to pass more tests than admitting, because it acts on somebody who is
// already in the meeting.
int32_t VexaConfAppDelegate::CheckWaitingRoomParticipantAction(const Text& participantUUID, bool put, uint32_t& userId,
                                                               Text& screenName) {
  if (!GetSelectedMeetingItem()) return JsError::Failed;
  // Only putting is refused from a breakout room. Admitting from there goes on, and has a command
  // of its own in AdmitOrPutParticipantToWaitingRoom.
  if (put && IsInBreakoutRoom()) return JsError::NotInsideBreakoutRoom;
  if (!HasHostPrivilege() && !HasMyCoHostPrivilege()) return JsError::OnlyHost;
  if (!IsWaitingRoomSupported()) return JsError::NoWaitingRoom;
  const ConfUser user = FindUserForWaitingRoom(participantUUID);
  if (!user) return JsError::BadUser;
  // The user must be on the other side of the door. With put true, somebody who already waits
  // gives InWaitingRoomAlready; with put false, somebody who is in the meeting gives
  // NotInWaitingRoom.
  if (user.inWaitingRoom == put) return put ? JsError::InWaitingRoomAlready : JsError::NotInWaitingRoom;
  // Both outputs are set before the last tests, so they are also filled when
  // HostsStayOutOfWaitingRoom or the final BadUser comes back. Only Ok says that the action may go
  // ahead.
  userId = user.userId;
  screenName = user.screenName;
  if (!put) return JsError::Ok;
  if (user.HasHostRole()) return JsError::HostsStayOutOfWaitingRoom;
  // These three flags matter for putting only; an admission has already returned Ok above.
  return user.isHidden || user.isExcluded || !user.isMovable ? JsError::BadUser : JsError::Ok;
}

// Runs the check first and sends a command only on Ok, so the codes a page gets here are those of
// CheckWaitingRoomParticipantAction, plus Failed when there is no conference or the command is
// refused.
int32_t VexaConfAppDelegate::AdmitOrPutParticipantToWaitingRoom(const Text& participantUUID, bool put) {
  HostPtr inst = GetCurrentConfInst();
  if (!inst) return JsError::Failed;
  uint32_t userId = 0;
  Text screenName;
  if (const int32_t code = CheckWaitingRoomParticipantAction(participantUUID, put, userId, screenName)) return code;
  // The breakout case concerns admitting alone, since the check has already turned down a put from
  // a breakout room.
  const ConfCommand command = put                  ? ConfCommand::PutIntoWaitingRoom
                              : IsInBreakoutRoom() ? ConfCommand::AdmitFromBreakoutRoom
                                                   : ConfCommand::AdmitFromWaitingRoom;
  return inst.Call(&IConfInst::SendCommand, command, userId) ? JsError::Ok : JsError::Failed;
}

// --- The meeting and its people

bool VexaConfAppDelegate::LeaveConference() { return GetCurrentConfInst().Call(&IConfInst::Request, ConfRequest::Leave); }

// Where there is a breakout controller, its answer is final: a refusal from it is returned, and
// the plain MakeHost command is not tried as a second way.
bool VexaConfAppDelegate::MakeHost(uint32_t userId) {
  if (HostPtr rooms = GetBreakoutController()) return rooms.Call(&IBreakoutController::MakeUserHost, userId);
  return GetCurrentConfInst().Call(&IConfInst::SendCommand, ConfCommand::MakeHost, userId);
}

// The arguments change places on the way: the name comes first here, but Rename takes the user id
// first.
bool VexaConfAppDelegate::ChangeParticipantScreenName(const Text& screenName, uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::Participants).Call(&IMeetingParticipants::Rename, userId, screenName);
}

// --- A webinar's attendees

bool VexaConfAppDelegate::PromoteToPanelist(uint32_t attendeeNodeId) {
  return Next(GetActiveMeeting(), &IMeeting::Participants).Call(&IMeetingParticipants::Promote, attendeeNodeId);
}

// Takes a user id, whereas PromoteToPanelist takes an attendee's node id. The two kinds of id must
// not be mixed up, although both are plain 32-bit numbers and the compiler will not notice.
bool VexaConfAppDelegate::ChangeToAttendee(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::Participants).Call(&IMeetingParticipants::Demote, userId);
}

bool VexaConfAppDelegate::GetWebinarAttendeeId(const Text& participantUUID, uint32_t& nodeId) {
  const ConfWebinarAttendee attendee = FindAttendee(Next(GetCurrentConfInst(), &IConfInst::QA), participantUUID);
  // An attendee of another kind counts as not found, and nodeId is then left as it was.
  if (!attendee || attendee.kind != 0) return false;
  nodeId = attendee.nodeId;
  return true;
}

// The way back from node id to UUID. The kind is not tested here, and since some attendees have no
// UUID, true can come with an empty text.
bool VexaConfAppDelegate::GetWebinarAttendeeParticipantUUID(uint32_t nodeId, Text& participantUUID) {
  const ConfWebinarAttendee attendee = Next(GetCurrentConfInst(), &IConfInst::QA).Call(&IConfQA::AttendeeByNodeId, nodeId);
  if (!attendee) return false;
  participantUUID = attendee.participantUUID;
  return true;
}

// Works in two passes: first the set of node ids is built, from the listed UUIDs or from
// everybody, then one command is sent for each id. An unknown UUID therefore stops the action
// while nobody has been touched.
int32_t VexaConfAppDelegate::HandleAttendeesToSpeak(bool allow, const std::set<Text>& participantUUIDs) {
  auto fail = [](int32_t code, const char* why) {
    Log(kLogFailure, "HandleAttendeesToSpeak") << why;
    return code;
  };
  // Failures of the action itself have a code for each direction; wrong input and missing rights
  // use the general codes.
  const int32_t failed = allow ? JsError::AllowToSpeakFailed : JsError::DisallowToSpeakFailed;
  HostPtr inst = GetCurrentConfInst();
  if (!GetCurrentMeetingItem()) return JsError::Failed;
  if (!CurrentItem().isWebinar) return fail(JsError::OnlyInWebinar, " Not in a webinar event");
  HostPtr qa = Next(inst, &IConfInst::QA);
  if (!qa) return JsError::Failed;
  if (!MeetingRole::IsHostOrCoHost(GetUserRole(kMyRole))) return JsError::OnlyHost;

  // All who are listed are looked up before anybody's state changes.
  std::set<uint32_t> nodeIds;
  for (const Text& uuid : participantUUIDs) {
    const ConfWebinarAttendee attendee = FindAttendee(qa, uuid);
    if (!attendee) return fail(JsError::BadUser, " One or more invalid participantUUIDs");
    // A listed attendee without a node id fails the whole request, since the command is addressed
    // by node id. In the pass over everybody such attendees are just left out.
    if (!attendee.nodeId) return fail(failed, " GetNodeID() returned invalid ID");
    nodeIds.insert(attendee.nodeId);
  }
  // No UUIDs means everybody, but only those whose state differs from the wanted one. With allow
  // true and canTalk being true, false and false for three attendees with node ids, two commands
  // are sent. Listed attendees get their command whatever their state.
  if (participantUUIDs.empty())
    for (const ConfWebinarAttendee& attendee : AllAttendees(qa))
      if (attendee.canTalk != allow && attendee.nodeId) nodeIds.insert(attendee.nodeId);

  const ConfCommand command = allow ? ConfCommand::AllowToTalk : ConfCommand::DisallowToTalk;
  // The first refusal ends the loop. Commands sent before it are not taken back, so a failure code
  // can mean that some attendees have been handled.
  for (uint32_t nodeId : nodeIds)
    if (!inst.Call(&IConfInst::SendCommand, command, nodeId))
      return fail(failed, " Error trying to change attendees' ability to speak");
  return JsError::Ok;
}

// Has the same two passes as HandleAttendeesToSpeak, but collects identities instead of node ids,
// because RemoveAttendee works by identity.
int32_t VexaConfAppDelegate::ExpelWebinarAttendees(const std::set<Text>& participantUUIDs) {
  auto fail = [](int32_t code, const char* why) {
    Log(kLogFailure, "ExpelWebinarAttendees") << why;
    return code;
  };
  HostPtr inst = GetCurrentConfInst();
  if (!inst) return JsError::Failed;
  HostPtr qa = Next(inst, &IConfInst::QA);
  if (!qa) return fail(JsError::Failed, " GetQAComponent returned NULL");

  // All who are listed are looked up before anybody is removed.
  std::set<Text> identities;
  const Text me = GetMyParticipantUUID();
  for (const Text& uuid : participantUUIDs) {
    const ConfWebinarAttendee attendee = FindAttendee(qa, uuid);
    if (!attendee) return fail(JsError::BadUser, " GetBuddyByGuid() returned NULL");
    // The node id serves only as a test here; it is not used for the removal.
    if (!attendee.nodeId) return fail(JsError::RemoveAttendeesFailed, " Retrieved invalid attendee NodeID");
    // My own UUID spoils the whole request, not just its own entry, and nobody is removed.
    if (uuid == me) return fail(JsError::BadUser, " Cannot remove yourself from a webinar");
    // As this is a set, two attendees with the same identity lead to one removal call, not to a
    // second one for somebody already gone.
    identities.insert(attendee.identity);
  }
  // No UUIDs means all attendees of kind 0. Unlike listed ones, they are taken without a look at
  // their node ids.
  if (participantUUIDs.empty())
    for (const ConfWebinarAttendee& attendee : AllAttendees(qa)) identities.insert(attendee.identity);

  // Stops at the first refusal; those removed before it stay removed.
  for (const Text& identity : identities)
    if (!inst.Call(&IConfInst::RemoveAttendee, identity))
      return fail(JsError::RemoveAttendeesFailed, " Error while removing attendees");
  return JsError::Ok;
}

// --- Recording, spotlight, pins

int32_t VexaConfAppDelegate::CheckCanAllowParticipantToRecord(uint32_t userId, uint32_t& recordingState, Text& screenName) {
  if (!GetCurrentMeetingItem()) return JsError::Failed;
  // One restriction that is set is enough to refuse, whichever of the entries it is.
  for (bool restricted : CurrentItem().localRecordingRestricted)
    if (restricted) return JsError::LocalRecordingDisabled;
  if (!MeetingRole::IsHostOrCoHost(GetUserRole(kMyRole))) return JsError::OnlyHost;
  if (userId == GetMyUserId()) return JsError::BadUser;

  const ConfUser user = GetCurrentUserById(userId);
  // A user who isn't found, is a host or co-host, still waits, is hidden or excluded, can't be
  // recorded by or is an attendee gets the same BadUser, so the page can't tell these cases apart.
  if (!user || MeetingRole::IsHostOrCoHost(GetUserRole(userId)) || user.inWaitingRoom || user.isHidden || user.isExcluded ||
      !user.isRecordable || user.isAttendee)
    return JsError::BadUser;
  // Set only when all tests have passed, so on any other code the caller's values stay untouched,
  // unlike in the waiting room check above.
  recordingState = user.localRecordingState;
  screenName = user.screenName;
  return JsError::Ok;
}

bool VexaConfAppDelegate::AllowParticipantToRecord(uint32_t userId, bool allow) {
  const ConfCommand command = allow ? ConfCommand::AllowLocalRecording : ConfCommand::RevokeLocalRecording;
  return GetCurrentConfInst().Call(&IConfInst::SendCommand, command, userId);
}

bool VexaConfAppDelegate::CanControlCloudRecording() {
  // In the green room the answer is no, whatever the meeting's recording object would say.
  if (IsInGreenRoom()) return false;
  return Next(GetActiveMeeting(), &IMeeting::Recording).Call(&IMeetingRecording::ReadRecording).canControlCloud;
}

uint32_t VexaConfAppDelegate::GetCloudRecordingStatus() {
  return Next(GetActiveMeeting(), &IMeeting::Recording).Call(&IMeetingRecording::ReadRecording).cloudState;
}

bool VexaConfAppDelegate::IsLocalRecording() {
  return Next(GetActiveMeeting(), &IMeeting::Recording).Call(&IMeetingRecording::ReadRecording).localRunning;
}

// Tests rights first, then the place, then the user, then the video, and last the number of
// people. The page learns only the first reason that applies.
int32_t VexaConfAppDelegate::CheckCanSpotlightParticipant(uint32_t userId) {
  HostPtr inst = GetCurrentConfInst();
  if (!inst) return JsError::Failed;
  if (!HasHostPrivilege() && !HasMyCoHostPrivilege()) return JsError::OnlyHost;
  if (IsInGreenRoom() || IsInBreakoutRoom()) return JsError::SpotlightUnavailable;
  if (IsUserWebinarAttendee(userId)) return JsError::NoSpotlightForAttendees;

  const ConfUser user = GetCurrentUserById(userId);
  // A restriction holds somebody back only if that person has no host role and the restriction
  // hasn't been lifted. A restricted host, for instance, can still be put in the spotlight.
  const bool isKeptBack = user.isRestricted && !user.HasHostRole() && !user.isRestrictionLifted;
  if (!user || user.inWaitingRoom || user.noSpotlight || isKeptBack) return JsError::BadUser;
  // Having a camera is not enough, its picture must be going out as well.
  if (!user.video.hasSource || !user.video.isSending) return JsError::SpotlightWithoutVideo;
  constexpr uint32_t kFewestInWebinar = 2, kFewestInMeeting = 3;  // with video
  const uint32_t needed = CurrentItem().isWebinar ? kFewestInWebinar : kFewestInMeeting;
  // With 2 people on video a webinar passes, as 2 is not below 2, but a meeting is refused, as 2
  // is below 3. The code TooFewPanelists is used for both.
  return inst.Call(&IConfInst::ReadInst).videoParticipantCount < needed ? JsError::TooFewPanelists : JsError::Ok;
}

bool VexaConfAppDelegate::IsPinningUnavailable() {
  return GetConfUniversalUi().Call(&IPinning::IsPinningUnavailable, GetConfInstType());
}

// True means that pinning several people is unavailable, not that something is pinned. Like
// IsPinningUnavailable, it has the sense of a refusal.
bool VexaConfAppDelegate::CheckPinState() {
  return GetConfUniversalUi().Call(&IPinning::IsMultiPinningUnavailable, GetConfInstType());
}

}  // namespace quol_apps
