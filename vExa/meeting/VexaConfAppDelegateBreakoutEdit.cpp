// Making, changing, opening and closing breakout rooms, and their options.
#include <array>
#include <bit>
#include <utility>

#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// Creates, adds, renames, deletes, opens and closes breakout rooms for calls from a page, and
// reads and writes their options, for a new and a classic kind of room. Classic rooms are made and
// answered within the call. New ones are only requested there: the call is kept in mPendingRooms
// or mPendingAdditions, and OnBreakoutRoomsCreated later matches the meeting's reports to it. Each
// waiting call ends with a result, a replacement by a later creation, or its timer. A waiting call
// must be recorded before the meeting is asked, and taken out of the shared state before its
// answer is delivered.
constexpr unsigned kRoomsTimeout = 30000;  // ms
constexpr int kSecondsPerMinute = 60;

// The numbers leave this code, in NewBreakoutCreation and in NotifyAction, so they must not be
// renumbered. kUnknown stands for a word that ParseAssignment does not recognise, which CountRooms
// turns into BadAssignmentType.
enum Assignment : uint32_t { kUnknown = 0, kAutomatically = 1, kManually = 2, kParticipantsChoose = 3 };

Assignment ParseAssignment(const Text& word) {
  return word == "automatically"        ? kAutomatically
         : word == "manually"           ? kManually
         : word == "participantsChoose" ? kParticipantsChoose
                                        : kUnknown;
}

// How many rooms are asked for; the names count when no number is given.
int32_t CountRooms(uint32_t count, uint32_t max, const Text& assignment, const std::vector<Text>& names, uint32_t& rooms) {
  // With count 0 and three names, three rooms are asked for. Count 5 with no names gives five
  // rooms with default names, while count 5 with three names is a mismatch. The limit is checked
  // first, so it also holds for a count taken from the names.
  rooms = count ? count : static_cast<uint32_t>(names.size());
  if (rooms > max) return JsError::TooMany;
  if (count && !names.empty() && names.size() != count) return JsError::BreakoutRoomNamesMismatch;
  return ParseAssignment(assignment) == kUnknown ? JsError::BadAssignmentType : JsError::Ok;
}

// The classic rooms' options begin with the words of ours.
BreakoutRoomConfig ConfigOf(const ClassicBreakoutOptions& options) {
  // bit_cast compiles only if BreakoutRoomConfig is exactly as large as the words array, so a
  // field added to one side alone breaks the build instead of shifting the values.
  return std::bit_cast<BreakoutRoomConfig>(std::to_array(options.words));
}

// Overwrites only the words, so whatever else the options hold keeps its value. A caller that has
// read the options first can therefore write them back whole.
void SetConfig(ClassicBreakoutOptions& options, const BreakoutRoomConfig& config) {
  std::ranges::copy(std::bit_cast<decltype(std::to_array(options.words))>(config), options.words);
}

JsSdkApiResult Result(int32_t code, const Text& json = {}) { return {code, json, {}}; }

}  // namespace

// --- Rooms of the new kind: the meeting makes them later, and a page waits

void VexaConfAppDelegate::AnswerPendingRooms(const JsSdkApiResult& result) {
  // The state is emptied before the page is told, so a call that starts during the delivery finds
  // nothing waiting and its own record is not wiped afterwards. Names, counts and the timer go
  // with it.
  const Text requestId = std::exchange(mPendingRooms, {}).requestId;
  if (!requestId.IsEmpty()) DeliverJsSdkCallResult(requestId, result);
}

void VexaConfAppDelegate::GiveUpWaitingForRooms() {
  const JsSdkApiResult failure = Result(JsError::CreateBreakoutRoomFailed);
  AnswerPendingRooms(failure);
  // The list is detached first, so the loop is not disturbed if an addition is recorded or removed
  // while an answer is being delivered.
  for (const PendingAddition& addition : std::exchange(mPendingAdditions, {}))
    DeliverJsSdkCallResult(addition.requestId, failure);
}

// A report may get lost, and while a call waits no page hears of a room's new name.
std::shared_ptr<RunLoopTimer> VexaConfAppDelegate::StartRoomsTimeout() {
  // Each waiting call has its own timer, by whose id OnTimer finds the call. It is shared because
  // CompleteRooms copies the pending record, and both copies must mean the same timer.
  const auto timeout = std::make_shared<RunLoopTimer>();
  timeout->Start(kRoomsTimeout, this);
  return timeout;
}

// Many rooms take long, so the time counts from the last report.
void VexaConfAppDelegate::RestartRoomsTimeouts() {
  // A report after 20 seconds moves the end from 30 to 50 seconds after the start. There is no
  // timer here when only additions wait, hence the check; additions get theirs when they are
  // recorded.
  if (mPendingRooms.timeout) mPendingRooms.timeout->Start(kRoomsTimeout, this);
  for (const PendingAddition& addition : mPendingAdditions) addition.timeout->Start(kRoomsTimeout, this);
}

void VexaConfAppDelegate::OnTimer(uint64_t, uint64_t, void* timer, uint64_t) {
  // A timer that belongs to no waiting call matches nothing, which leaves requestId empty, and
  // nothing is delivered.
  const auto isOver = [timer](const auto& pending) { return pending.timeout && pending.timeout->Id() == timer; };
  Text requestId;
  if (isOver(mPendingRooms)) {
    requestId = std::exchange(mPendingRooms, {}).requestId;
  } else if (const auto addition = std::ranges::find_if(mPendingAdditions, isOver); addition != mPendingAdditions.end()) {
    requestId = addition->requestId;
    mPendingAdditions.erase(addition);
  }
  if (requestId.IsEmpty()) return;
  Log(kLogFailure, "OnTimer") << ", the meeting did not report the breakout rooms, reqId:" << requestId;
  DeliverJsSdkCallResult(requestId, Result(JsError::CreateBreakoutRoomFailed));
}

// New rooms replace all others, so who comes later takes the place, and the former page is told. The former's reports are
// still to come. If it has heard one, the rest count as lost: one lost report must not hold up every call after it.
void VexaConfAppDelegate::WaitForRooms(const Text& requestId, const std::vector<Text>& names) {
  // Must be read before AnswerPendingRooms empties the record. If A waits unheard with one report
  // due and B replaces it, B starts with two: A's report brings it to one and is skipped, B's own
  // brings it to zero and counts.
  const uint32_t ahead = mPendingRooms.hasHeard ? 0 : mPendingRooms.reportsDue;
  AnswerPendingRooms(Result(JsError::CreateBreakoutRoomFailed));
  mPendingRooms = {.requestId = requestId, .names = names, .reportsDue = ahead + 1, .timeout = StartRoomsTimeout()};
}

int32_t VexaConfAppDelegate::CreateBreakoutRooms(const Text& requestId, uint32_t count, const Text& assignment,
                                                 const std::vector<Text>& names) {
  uint32_t roomCount = 0;
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotEditable;
  if (const int32_t code = CountRooms(count, GetMaxBreakoutRoomCount(), assignment, names, roomCount)) return code;
  HostPtr rooms = GetNewBreakoutRooms();
  if (!rooms) return JsError::Failed;

  const Assignment mode = ParseAssignment(assignment);
  NewBreakoutCreation creation;
  // The meeting gets participants' choice as manual assignment plus a separate flag, not as a mode
  // of its own.
  creation.assignmentMode = mode == kAutomatically ? kAutomatically : kManually;
  creation.participantsChoose = mode == kParticipantsChoose;
  creation.count = static_cast<uint16_t>(roomCount);
  creation.namePattern = kDefaultRoomName;
  // Recorded before the meeting is asked, so that a report arriving during CreateRooms already
  // finds its call.
  WaitForRooms(requestId, names);
  if (!rooms.Call(&INewBreakoutRooms::CreateRooms, creation)) {
    // The returned code tells of the failure, so the record is dropped without an answer. The id
    // is compared because another call may have taken the place in the meantime, and its record
    // must stay.
    if (mPendingRooms.requestId == requestId) mPendingRooms = {};
    return JsError::CreateBreakoutRoomFailed;
  }

  BreakoutRoomConfig config;
  config.allowReturn = 1;
  // Reads the options first so that only allowChoose changes. The rooms are already requested by
  // now, so a failure here does not fail the call.
  if (GetBreakoutRoomConfig(config)) {
    config.allowChoose = creation.participantsChoose;
    SetBreakoutRoomConfig(config);
  }
  return JsError::Ok;
}

int32_t VexaConfAppDelegate::AddBreakoutRoom(const Text& requestId, const Text& name) {
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotEditable;
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  if (!editor) return JsError::Failed;
  // Recorded before the editor is asked, for the same reason as a creation. Ok then only means
  // that the request was taken; the room's id comes with OnRoomAdded.
  mPendingAdditions.push_back({requestId, name, StartRoomsTimeout()});
  if (editor.Call(&IBreakoutEditor::AddNewRoom, name)) return JsError::Ok;
  // Removes by id and not by position, since the list may have changed during the call. If the
  // entry is already gone, nothing happens.
  std::erase_if(mPendingAdditions, [&](const PendingAddition& addition) { return addition.requestId == requestId; });
  return JsError::CreateBreakoutRoomFailed;
}

// New rooms carry default names. Those that the page asked for are given to them first; each comes back as one more report,
// and the last of them ends the call.
void VexaConfAppDelegate::OnBreakoutRoomsCreated(BreakoutRoomsReport report, uint32_t& handled) {
  using enum BreakoutRoomsReport;
  // With nobody waiting, handled stays as the caller set it, so the report is not claimed.
  if (mPendingRooms.requestId.IsEmpty() && mPendingAdditions.empty()) return;
  handled = 1;
  RestartRoomsTimeouts();
  if (report == Added || report == NotAdded) return OnRoomAdded(report == Added);
  if (mPendingRooms.requestId.IsEmpty()) return;
  // Whatever is neither an addition, a renaming nor Created counts as a failed creation.
  if (report != Renamed) return OnRoomsMade(report == Created);
  // Renamings are counted only once reportsDue is zero, that is, once this call's own rooms exist;
  // earlier ones concern former rooms. With three names, the third such report completes the call.
  if (!mPendingRooms.reportsDue && ++mPendingRooms.renamed == mPendingRooms.names.size()) CompleteRooms(/*areNamed=*/true);
}

// The last room is the new one. It is for the call that asked for its name, else for the one that has waited longest.
void VexaConfAppDelegate::OnRoomAdded(bool done) {
  const std::vector<NewBreakoutRoom> rooms = GetNewBreakoutRooms().Call(&INewBreakoutRooms::NewRooms);
  // An addition can be reported while only a creation waits. Then there is no entry to answer, and
  // begin() below must not be used.
  if (mPendingAdditions.empty()) return;
  JsSdkApiResult result = Result(done ? JsError::NoBreakoutRoom : JsError::CreateBreakoutRoomFailed);
  auto addition = mPendingAdditions.begin();
  if (done && !rooms.empty()) {
    // If "A" and "B" wait and the last room is called "B", the second call is answered first. Of
    // two calls with the same name the older wins, as additions are appended in order.
    const auto named = std::ranges::find(mPendingAdditions, rooms.back().name, &PendingAddition::name);
    if (named != mPendingAdditions.end()) addition = named;
    Json::Value added;
    added["uuid"] = ToJson(Kor::UIntToString(rooms.back().id));  // a text, as the other APIs take it
    result = Result(JsError::Ok, VexaUtil::JsonToString(added));
  }
  const Text requestId = addition->requestId;
  mPendingAdditions.erase(addition);
  DeliverJsSdkCallResult(requestId, result);
}

void VexaConfAppDelegate::OnRoomsMade(bool done) {
  mPendingRooms.hasHeard = true;
  // The first test keeps the count from going below zero when a further report comes after this
  // call's own.
  if (mPendingRooms.reportsDue && --mPendingRooms.reportsDue) return;  // a former call's
  if (!done) return AnswerPendingRooms(Result(JsError::CreateBreakoutRoomFailed));
  CompleteRooms(/*areNamed=*/false);
}

// While the meeting is asked, another call may take this one's place. These rooms are not its answer.
void VexaConfAppDelegate::CompleteRooms(bool areNamed) {
  const PendingRooms pending = mPendingRooms;
  // Once the rooms are named, an empty list of names is passed, which makes NameOrListRooms return
  // the list. Passing the names again would start another round of renaming.
  const std::optional<JsSdkApiResult> result = NameOrListRooms(areNamed ? std::vector<Text>() : pending.names);
  if (result && mPendingRooms.requestId == pending.requestId) AnswerPendingRooms(*result);
}

// The list when there are no names to give. No answer yet while the rooms get them.
std::optional<JsSdkApiResult> VexaConfAppDelegate::NameOrListRooms(const std::vector<Text>& names) {
  const uint32_t count = GetBreakoutRoomCount();
  if (!count) return Result(JsError::NoBreakoutRoom);
  if (names.empty()) {
    Text list;
    return GetBreakoutRoomsJson(count, list) ? Result(JsError::Ok, list) : Result(JsError::Failed);
  }
  const std::vector<NewBreakoutRoom> rooms = GetNewBreakoutRooms().Call(&INewBreakoutRooms::NewRooms);
  // Names are given by position, so both lists must be equally long.
  if (rooms.size() != names.size()) return Result(JsError::CreateBreakoutRoomFailed);
  HostPtr data = GetNewBreakoutData();
  for (size_t i = 0; i < rooms.size(); ++i)
    if (!data.Call(&INewBreakoutData::RenameNewRoom, rooms[i].id, names[i]))
      return Result(JsError::UpdateBreakoutRoomFailed);
  // Every renaming was accepted, so the answer waits until OnBreakoutRoomsCreated has counted as
  // many reports as there are names. After a refusal above, renamings already requested are not
  // undone.
  return std::nullopt;
}

// --- Classic rooms

// "Automatically" deals the participants out in the order of their list, the first rooms getting one more.
int32_t VexaConfAppDelegate::CreateClassicBreakoutRooms(uint32_t count, const Text& assignment,
                                                        const std::vector<Text>& names) {
  HostPtr controller = GetBreakoutController();
  uint32_t roomCount = 0;
  if (!controller) return JsError::Failed;
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotEditable;
  const uint32_t max = controller.Call(&IBreakoutController::MaxRooms);
  if (const int32_t code = CountRooms(count, max, assignment, names, roomCount)) return code;

  // The old rooms are cleared only after all checks, so a call with bad arguments leaves them as
  // they were.
  controller.Call(&IBreakoutController::ClearRooms);
  controller.Call(&IBreakoutController::ClearPendingChanges);
  const Assignment mode = ParseAssignment(assignment);
  std::vector<MeetingParticipantInfo> people;
  if (mode == kAutomatically) people = GetParticipantList(kEverybodyButMe, {});
  size_t next = 0;
  for (uint32_t room = 0; room < roomCount; ++room) {
    ClassicBreakoutRoomUpdate update{names.empty() ? GetDefaultBreakoutRoomName() : names[room], {}};
    // Ten people in three rooms give shares of 4, 3 and 3: three each, and the remainder of one
    // goes to room 0. The shares add up to the number of people, so next stays within the list. In
    // the other modes people is empty and every share is 0. With no rooms the loop is not entered,
    // so there is no division by zero.
    const size_t share = people.size() / roomCount + (room < people.size() % roomCount ? 1 : 0);
    for (size_t i = 0; i < share; ++i) update.participantUUIDs.push_back(people[next++].participantUUID);
    // Stops at the first refusal; rooms added before it are not taken back here.
    if (!controller.Call(&IBreakoutController::AddRoom, update)) return JsError::CreateBreakoutRoomFailed;
  }

  ClassicBreakoutOptions options;
  // The options are read before they are written so that only allowChoose changes. If they can't
  // be read, the rooms still count as created.
  if (controller.Call(&IBreakoutController::ReadOptions, options)) {
    BreakoutRoomConfig config = ConfigOf(options);
    config.allowChoose = mode == kParticipantsChoose;
    SetConfig(options, config);
    controller.Call(&IBreakoutController::WriteOptions, options);
  }
  controller.Call(&IBreakoutController::NotifyAction, kRoomsCreated, Text(), Text(), mode);
  return JsError::Ok;
}

int32_t VexaConfAppDelegate::AddClassicBreakoutRoom(const Text& name, Text& roomId) {
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotEditable;
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  if (!editor) return JsError::Failed;
  return editor.Call(&IBreakoutEditor::AddClassicRoom, name, roomId) ? JsError::Ok : JsError::CreateBreakoutRoomFailed;
}

// --- Rooms of both kinds

int32_t VexaConfAppDelegate::DeleteBreakoutRoom(const Text& roomId) {
  // Only rooms of the new kind are looked up beforehand, where an id of 0 means that there is no
  // such room. Otherwise the result of DeleteRoom decides.
  if (HostPtr rooms = GetNewBreakoutRooms(); rooms && !FindNewRoom(rooms, roomId).id)
    return JsError::DeleteBreakoutRoomFailed;
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  if (!editor) return JsError::Failed;
  return editor.Call(&IBreakoutEditor::DeleteRoom, roomId) ? JsError::Ok : JsError::DeleteBreakoutRoomFailed;
}

int32_t VexaConfAppDelegate::RenameBreakoutRoom(const Text& roomId, const Text& name) {
  HostPtr controller = GetBreakoutController();
  if (!controller) return JsError::Failed;
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotEditable;
  ClassicBreakoutRoomUpdate update{name, {}};
  // Serves both kinds of room as the check of roomId. For a classic room it also fills the update,
  // which carries the present participants along with the new name.
  if (!GetBreakoutRoomUserList(roomId, update.participantUUIDs)) return JsError::BadBreakoutRoomId;
  if (IsNewBreakoutRoomEnabled()) {  // the meeting reports it by itself
    HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
    return editor.Call(&IBreakoutEditor::RenameRoom, roomId, name) ? JsError::Ok : JsError::UpdateBreakoutRoomFailed;
  }
  if (!controller.Call(&IBreakoutController::UpdateRoom, roomId, update)) return JsError::UpdateBreakoutRoomFailed;
  controller.Call(&IBreakoutController::NotifyAction, kRoomRenamed, roomId, Text(), 0);
  return JsError::Ok;
}

int32_t VexaConfAppDelegate::OpenBreakoutRooms() {
  // The state is checked before the number of rooms, so a page that opens twice hears that they
  // are open already.
  if (!IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsOpenAlready;
  if (!GetBreakoutRoomCount()) return JsError::NoBreakoutRoom;
  if (IsNewBreakoutRoomEnabled()) {
    HostPtr rooms = Next(GetBreakoutService(), &IBreakoutService::Operator);
    return rooms.Call(&IBreakoutOperator::OpenRooms) ? JsError::Ok : JsError::OpenBreakoutRoomsFailed;
  }
  HostPtr controller = GetBreakoutController();
  if (!controller) return JsError::Failed;
  if (!controller.Call(&IBreakoutController::AreRoomsReady)) return JsError::BreakoutRoomsNotReady;
  // UsesFlow picks which of the two start calls is made; both report success the same way.
  const bool done = controller.Call(controller.Call(&IBreakoutController::UsesFlow) ? &IBreakoutController::StartRoomsByFlow
                                                                                    : &IBreakoutController::StartRooms);
  if (!done) return JsError::OpenBreakoutRoomsFailed;
  controller.Call(&IBreakoutController::NotifyAction, kRoomsOpened, Text(), Text(), 0);
  return JsError::Ok;
}

int32_t VexaConfAppDelegate::CloseBreakoutRooms() {
  if (IsBreakoutRoomsNotOpen()) return JsError::BreakoutRoomsNotOpen;
  ClassicBreakoutOptions options;
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  HostPtr rooms = Next(GetBreakoutService(), &IBreakoutService::Operator);
  // The options themselves are not used, but if they can't be read the call ends with Failed
  // before the rooms are asked to close.
  if (!editor.Call(&IBreakoutEditor::ReadClassicOptions, options) || !rooms) return JsError::Failed;
  return rooms.Call(&IBreakoutOperator::CloseRooms) ? JsError::Ok : JsError::CloseBreakoutRoomsFailed;
}

// --- Options

bool VexaConfAppDelegate::GetBreakoutRoomConfig(BreakoutRoomConfig& config) {
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  if (!IsNewBreakoutRoomEnabled()) {
    ClassicBreakoutOptions options;
    // On failure config is left untouched, here and for the new options below, so callers must
    // heed the returned bool.
    if (!editor.Call(&IBreakoutEditor::ReadClassicOptions, options)) return false;
    config = ConfigOf(options);
    return true;
  }
  NewBreakoutOptions options;
  if (!editor.Call(&IBreakoutEditor::ReadNewOptions, options)) return false;
  config.moveIntoRooms = options.moveIntoRooms;
  config.allowReturn = options.allowReturn;
  config.countDown = options.countDownSeconds;
  config.closes = options.closes;
  // The new rooms keep minutes where the config has seconds: 5 becomes 300.
  config.closeAfter = options.closeAfterMinutes * kSecondsPerMinute;
  config.allowChoose = options.allowChoose;
  config.moveBackIntoMain = options.moveBackIntoMain;
  return true;
}

int32_t VexaConfAppDelegate::SetBreakoutRoomConfig(const BreakoutRoomConfig& config) {
  if (!IsNewBreakoutRoomEnabled()) {
    HostPtr controller = GetBreakoutController();
    if (!controller) return JsError::Failed;
    ClassicBreakoutOptions options;
    SetConfig(options, config);
    if (!controller.Call(&IBreakoutController::WriteOptions, options)) return JsError::ConfigureBreakoutRoomFailed;
    controller.Call(&IBreakoutController::NotifyAction, kOptionsWritten, Text(), Text(), 0);
    return JsError::Ok;
  }
  HostPtr editor = Next(GetBreakoutService(), &IBreakoutService::Editor);
  NewBreakoutOptions current;
  if (!editor.Call(&IBreakoutEditor::ReadNewOptions, current)) return JsError::ConfigureBreakoutRoomFailed;
  // Starts from the current options, so those that the config does not carry are kept and the
  // comparison below sees only real changes.
  NewBreakoutOptions changed = current;
  changed.allowChoose = config.allowChoose;
  changed.allowReturn = config.allowReturn;
  changed.moveIntoRooms = config.moveIntoRooms;
  changed.moveBackIntoMain = config.moveBackIntoMain;
  changed.closes = config.closes;
  changed.countDownSeconds = config.countDown;
  // The config has no switch for the countdown: 0 seconds turns it off, any other number turns it
  // on.
  changed.countsDown = config.countDown != 0;
  // Whole minutes only, rounded down: 300 seconds give 5, 90 give 1, and less than 60 give 0.
  changed.closeAfterMinutes = config.closeAfter / kSecondsPerMinute;
  // Nothing is written when nothing differs, and the call still succeeds.
  if (changed == current) return JsError::Ok;
  return editor.Call(&IBreakoutEditor::WriteNewOptions, changed) ? JsError::Ok : JsError::ConfigureBreakoutRoomFailed;
}

}  // namespace quol_apps
