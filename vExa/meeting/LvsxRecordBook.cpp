/*
 * Keeps one record for each pair of owner and app that streams the meeting's media, and works out
 * the status shown for it. Reports from the meeting come in through the Take methods and
 * SyncLvsxAppInstances; users' actions go out through UpdateLvsxAppState and
 * RespondLvsxPermissionRequests. Both ways change the same records, start timers and report
 * counts. The meeting may report while a call to it is still running, so records are copied before
 * such a call or looked up again after it. List and ListOwner turn the records into entries for
 * the window.
 */
#include "vExa/meeting/LvsxRecordBook.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "platform/Time.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// Two minutes for an app of mine to leave kLvsxStarting before OnTimer marks it as timed out.
constexpr unsigned kStartTimeout = 120000;  // ms

constexpr uint32_t kStartFlag = 1u << 0, kAccessFlag = 1u << 4;  // of a report's flags

// What the meeting is sent for a user's action: an answer to the app that waits, and the state that it shall have.
struct Step {
  // UpdateLvsxAppState skips an answer of 0 but sends the state in any case, even kNoState.
  uint32_t action, answer, state;
};
// These numbers go to the meeting as they are, so they must not be renumbered.
enum WantedState : uint32_t { kNoState = 0, kStart = 1, kStartAgain = 2, kPause = 3, kStop = 4, kResume = 5, kDismiss = 6 };
constexpr Step kSteps[] = {
    {kActionDismiss, kAnswerDropped, kDismiss},
    {kActionWithdraw, kAnswerTaken, kNoState},
    {kActionStop, kNoAnswer, kStop},
    {kActionPause, kNoAnswer, kPause},
    {kActionResume, kNoAnswer, kResume},
    {kActionStart, kNoAnswer, kStart},
    {kActionStartAgain, kNoAnswer, kStartAgain},
};

// Withdrawing from a refused or blocked app also has to stop it: with kLvsxBlocked the state sent
// is kStop (4), with kLvsxAsksHost it is kNoState (0). An action that the table does not have
// gives no answer and kNoState.
Step StepFor(uint32_t action, uint32_t status) {
  if (action == kActionWithdraw && (status == kLvsxRefused || status == kLvsxBlocked)) return {action, kAnswerTaken, kStop};
  const auto step = std::ranges::find(kSteps, action, &Step::action);
  return step == std::end(kSteps) ? Step{action, kNoAnswer, kNoState} : *step;
}

int64_t Now() { return Kor::Time::Now().ToMicroseconds(); }

bool StartedByItself(const LvsxAppStatusInfo& report) { return (report.flags & kStartFlag) != 0; }

// Who waits for the host comes first, then the records of the owners in `mine`, then the latest.
bool CompareLvsxAppRecords(const LvsxAppRecord& a, const LvsxAppRecord& b, const std::set<uint32_t>& mine) {
  // Tuples compare from left to right and false comes before true, hence the negated tests. The
  // negated time puts the latest first: of 100 and 200, -200 is the smaller.
  const auto rank = [&](const LvsxAppRecord& record) {
    return std::tuple(record.status != kLvsxAsksHost, !mine.contains(record.ownerIndex), -record.updateTime);
  };
  return rank(a) < rank(b);
}

// Who was answered may ask again, whether or not the meeting reports the answer back to whoever gave it.
void EndRequest(LvsxAppRecord* request, uint32_t answer) {
  // Only a request that still waits is changed. A report that came during the meeting's call may
  // already have set a newer status, which must stay.
  if (request && request->status == kLvsxAsksHost) LvsxRecordBook::MapLvsxStateToStatus(answer, request->status);
}

}  // namespace

// Gives 0 without a meeting or when the owner has no user there; IsMine relies on that.
uint32_t LvsxRecordBook::UserOf(uint32_t owner) {
  uint32_t userId = 0;
  if (IConfAppDelegate* meeting = Meeting()) meeting->ConvertUserIdForConfInst(kConfInstMain, 0, owner, userId);
  return userId;
}

bool LvsxRecordBook::IsMine(uint32_t owner) {
  const uint32_t userId = UserOf(owner);
  return userId && Meeting() && Meeting()->IsMyselfInMainMeeting(userId);
}

// --- Records

LvsxAppRecord* LvsxRecordBook::Find(uint32_t owner, const Text& appId) {
  // The pointer leads into a vector: adding or erasing any record can make it invalid, so look it
  // up again after such a step.
  auto found = std::ranges::find_if(
      mAppRecords, [&](const LvsxAppRecord& record) { return record.ownerIndex == owner && record.appId == appId; });
  return found == mAppRecords.end() ? nullptr : &*found;
}

LvsxAppRecord LvsxRecordBook::FindLvsxAppRecord(uint32_t owner, const Text& appId) const {
  // The cast only lets a const method share the search; nothing is changed. The caller gets a
  // copy, or a default record if there is none, and so never has to test for null.
  const LvsxAppRecord* found = const_cast<LvsxRecordBook*>(this)->Find(owner, appId);
  return found ? *found : LvsxAppRecord();
}

// The time-out belongs to the start and ends with it.
void LvsxRecordBook::SetStatus(LvsxAppRecord& record, uint32_t status) {
  if (record.status == kLvsxStarting && status != kLvsxStarting) mStartTimers.erase({record.appId, record.ownerIndex});
  record.status = status;
}

void LvsxRecordBook::UpdateLvsxAppInstance(uint32_t owner, const Text& appId, uint32_t status, uint32_t appInstId,
                                           uint32_t instId, uint32_t appFeatureOptions) {
  LvsxAppRecord* record = Find(owner, appId);
  if (!record) {
    record = &mAppRecords.emplace_back();
    record->appId = appId;
    record->ownerIndex = owner;
    record->infoKind = kKindStream;
  }
  record->updateTime = Now();
  // A 0 means "not told", so it must not wipe out what is already known.
  if (appFeatureOptions) record->appFeatureOptions = appFeatureOptions;
  if (instId) record->instId = instId;
  // Example: a record with instance 7 gets an update with 0. Its time, options and instId are
  // refreshed, but its status stays; an update that brings 7 again does set the status.
  if (!appInstId && record->appInstId) return;  // it runs: only what comes with its instance id changes how
  if (appInstId) record->appInstId = appInstId;
  SetStatus(*record, status);
}

void LvsxRecordBook::TakeOver(const LvsxAppStatusInfo& report, uint32_t status) {
  UpdateLvsxAppInstance(report.ownerIndex, report.appId, status, report.appInstId, 0, report.appFeatureOptions);
  // UpdateLvsxAppState reads this count to learn whether a report came during its own call.
  ++mReportCounts[{report.appId, report.ownerIndex}];
  // Cannot be null: the update above has found or made the record.
  LvsxAppRecord* record = Find(report.ownerIndex, report.appId);
  record->startFlag = StartedByItself(report);
  if (!report.ownerIndex) record->ownerName = report.ownerName;  // no participant's name stands for it
}

void LvsxRecordBook::SetInfo(uint32_t owner, const Text& appId, const Text& displayName, uint32_t appFeatureOptions) {
  LvsxAppRecord* record = Find(owner, appId);
  if (!record) return;
  record->displayName = displayName;
  // Unlike in UpdateLvsxAppInstance, a 0 replaces the old options here.
  record->appFeatureOptions = appFeatureOptions;
}

// A time-out that stayed would cut the next start short.
void LvsxRecordBook::Erase(uint32_t owner, const Text& appId) {
  mStartTimers.erase({appId, owner});
  std::erase_if(mAppRecords,
                [&](const LvsxAppRecord& record) { return record.ownerIndex == owner && record.appId == appId; });
}

// --- What the meeting reports

void LvsxRecordBook::SyncLvsxAppInstances() {
  std::vector<LvsxAppInstanceEntry> instances;
  std::vector<LvsxAppStatusInfo> reports;
  if (!Meeting() || !Meeting()->GetLvsxAppInstanceList(instances)) return;
  for (const LvsxAppInstanceEntry& entry : instances) {
    // Starts from the known status, because MapLvsxStateToStatus leaves it alone for an answer
    // that it does not know.
    uint32_t status = GetLvsxAppStatus(entry.ownerIndex, entry.appId);
    MapLvsxStateToStatus(entry.state, status);
    // A record with an instance id takes its status from reports, so the list only fills in its
    // ids and options.
    if (LvsxAppRecord* known = Find(entry.ownerIndex, entry.appId); known && known->appInstId) {
      if (entry.instId) known->instId = entry.instId;
      if (entry.appFeatureOptions) known->appFeatureOptions = entry.appFeatureOptions;
      continue;
    }
    UpdateLvsxAppInstance(entry.ownerIndex, entry.appId, status, 0, entry.instId, entry.appFeatureOptions);
  }
  // The reports come after the instances, so that they have the last word on the status.
  Meeting()->GetLvsxAANList(reports);
  for (const LvsxAppStatusInfo& report : reports) {
    if (!ShouldReportLvsxStatus(report)) continue;
    const uint32_t status = ResolveLvsxAppStatus(report);
    TakeOver(report, status != kLvsxNone ? status : GetLvsxAppStatus(report.ownerIndex, report.appId));
    Find(report.ownerIndex, report.appId)->ownerName = report.ownerName;
  }
}

uint32_t LvsxRecordBook::TakeReport(const LvsxAppStatusInfo& report) {
  LvsxAppRecord* connecting = report.state == kReportConnects ? Find(report.ownerIndex, report.appId) : nullptr;
  if (connecting) connecting->appInstId = report.appInstId;
  // Has to be worked out before TakeOver: for an app that ended, the result depends on the status
  // still in the record.
  const uint32_t status = ShouldReportLvsxStatus(report) ? ResolveLvsxAppStatus(report) : uint32_t{kLvsxNone};
  if (status != kLvsxNone) TakeOver(report, status);
  return status;
}

uint32_t LvsxRecordBook::TakeNewOwner(const LvsxAppStatusInfo& report) {
  const uint32_t status = ResolveLvsxAppStatus(report);
  const auto found = std::ranges::find(mAppRecords, report.appInstId, &LvsxAppRecord::appInstId);
  // Records without an instance share the id 0, so a search for 0 would hit an unrelated one.
  if (!report.appInstId || found == mAppRecords.end()) {
    TakeOver(report, status);
    return status;
  }
  // Copies, because Erase moves the vector's elements and leaves found invalid; for the same
  // reason the record is looked up again below.
  const Text appId = found->appId;
  const uint32_t former = found->ownerIndex;
  if (former != report.ownerIndex) Erase(report.ownerIndex, appId);  // what the new owner had asked for is this stream now
  // Moves the running timer to the new owner's key without restarting it. Erase has already freed
  // that key, so the insert cannot collide.
  if (auto timer = mStartTimers.extract({appId, former})) {
    timer.key().second = report.ownerIndex;
    mStartTimers.insert(std::move(timer));
  }
  LvsxAppRecord* known = Find(former, appId);
  known->ownerIndex = report.ownerIndex;
  known->ownerName = report.ownerName;
  return status;
}

LvsxAppRecord LvsxRecordBook::TakeDeletion(uint32_t id, bool isAppInstId) {
  const auto found = std::ranges::find(mAppRecords, id, isAppInstId ? &LvsxAppRecord::appInstId : &LvsxAppRecord::instId);
  if (!id || found == mAppRecords.end()) return {};
  // A copy, since Erase would otherwise compare against a text inside the vector that it is
  // rearranging.
  const LvsxAppRecord deleted = *found;
  // The end of an instId alone does not remove an app whose stream has an appInstId; the record is
  // still returned.
  if (isAppInstId || !deleted.appInstId) Erase(deleted.ownerIndex, deleted.appId);
  return deleted;
}

// --- What the meeting's numbers mean

// A start that timed out concerns who asked for it, and the host.
bool LvsxRecordBook::ShouldReportLvsxStatus(const LvsxAppStatusInfo& report) {
  if (!Meeting() || report.state == kReportNothing || report.state == kReportConnects) return false;
  if (report.state != kReportEnded || report.reason != kReasonTimedOut) return true;
  return IsMine(report.ownerIndex) || Meeting()->IsMyselfHost();
}

void LvsxRecordBook::MapLvsxStateToStatus(uint32_t answer, uint32_t& status) {
  // The host's own view of an allowed request is "not started", as the start is up to the
  // participant; for anybody else the app is now starting.
  if (answer == kAnswerAllowed) status = Meeting() && Meeting()->IsMyselfHost() ? kLvsxNotStarted : kLvsxStarting;
  if (answer == kAnswerDenied) status = kLvsxRefused;
  if (answer == kAnswerTaken) status = kLvsxNotStarted;
  if (answer == kAnswerDropped) status = kLvsxBlocked;
}

uint32_t LvsxRecordBook::ResolveLvsxAppStatus(const LvsxAppStatusInfo& report) const {
  if (!Meeting()) return kLvsxNone;
  if (report.state == kReportPaused) return kLvsxPaused;
  if (report.state == kReportWaits) return kLvsxBlocked;
  if (report.state == kReportRuns) {
    if (StartedByItself(report)) return kLvsxRunningByItself;
    if (IsMine(report.ownerIndex))
      for (const LvsxAppListEntry& entry : Meeting()->GetLvsxAppList())
        if (entry.appId == report.appId && entry.secondActive) return kLvsxRunningMine;
    return kLvsxRunning;
  }
  if (report.state != kReportEnded) return kLvsxNone;
  // For the host, another participant's time-out only means that the app did not start; whoever
  // asked for the start sees the time-out itself.
  if (report.reason == kReasonTimedOut)
    return Meeting()->IsMyselfHost() && !IsMine(report.ownerIndex) ? kLvsxNotStarted : kLvsxTimedOut;
  const uint32_t before = GetLvsxAppStatus(report.ownerIndex, report.appId);
  // An app that ended counts as stopped only if it had run: from kLvsxRunning it becomes
  // kLvsxStopped, from kLvsxStarting kLvsxNotStarted.
  const bool ran = before == kLvsxRunning || before == kLvsxRunningMine || before == kLvsxStopped || before == kLvsxPaused;
  return ran ? kLvsxStopped : kLvsxNotStarted;
}

// --- What users do

bool LvsxRecordBook::RespondLvsxPermissionRequests(std::vector<Text> appIds, uint32_t owner, bool allow) {
  const uint32_t answer = allow ? kAnswerAllowed : kAnswerDenied;
  bool done = false;
  for (const Text& appId : appIds) {
    done = Meeting() && Meeting()->RespondLvsxAppRequest(owner, appId, GetLvsxAppFeatureOptions(owner, appId), answer);
    if (done) EndRequest(Find(owner, appId), answer);
  }
  return done;
}

uint32_t LvsxRecordBook::UpdateLvsxAppState(uint32_t owner, Text appId, uint32_t action) {
  if (!Meeting()) return 0;
  const bool isMine = IsMine(owner);
  // Only the owner or the host may act on an app; for anybody else nothing is sent.
  if (!isMine && !Meeting()->IsMyselfHost()) return 0;

  const LvsxAppRecord record = FindLvsxAppRecord(owner, appId);
  const Step step = StepFor(action, record.status);
  // Owner 0 is no participant, so nobody is there to take an answer.
  if (step.answer && owner) {
    if (!Meeting()->RespondLvsxAppRequest(owner, appId, record.appFeatureOptions, step.answer)) return 0;
    EndRequest(Find(owner, appId), step.answer);
  }
  const uint32_t reportsBefore = mReportCounts[{appId, owner}];
  if (!Meeting()->UpdateLvsxAppStatus(appId, record.appInstId, step.state)) return 0;
  const bool isStart = step.state == kStart || step.state == kStartAgain;
  // Example: the count was 3 and a report during the call made it 4. OnStartSent is then left out,
  // or it would put "starting" over the newer status.
  const bool isReported = mReportCounts[{appId, owner}] != reportsBefore;  // quicker than the meeting's return
  if (isStart && !isReported && mListener.listens()) OnStartSent(owner, appId, isMine);
  return 1;
}

// What the host starts for somebody else, that participant's own client will tell how it goes.
void LvsxRecordBook::OnStartSent(uint32_t owner, const Text& appId, bool isMine) {
  const uint32_t status = isMine ? kLvsxStarting : kLvsxNotStarted;
  // Passes the known instance id along: with 0, a record that has one would keep its old status.
  UpdateLvsxAppInstance(owner, appId, status, GetLvsxAppInstanceId(owner, appId), 0, 0);
  if (isMine) StartLvsxStartTimer(appId, owner);
  mListener.tell(owner, appId, status);
}

void LvsxRecordBook::StartLvsxStartTimer(const Text& appId, uint32_t owner) {
  if (appId.IsEmpty() || !owner) return;
  std::unique_ptr<RunLoopTimer>& timer = mStartTimers[{appId, owner}];
  // A second start does not extend the time: asked again after 90 seconds, the app still times out
  // at 120.
  if (timer) return;
  timer = std::make_unique<RunLoopTimer>();
  timer->Start(kStartTimeout, this);
}

void LvsxRecordBook::OnTimer(uint64_t, uint64_t, void* timer, uint64_t) {
  if (!mListener.listens()) return;  // it comes again
  auto fired = std::ranges::find_if(mStartTimers, [=](const auto& entry) { return entry.second->Id() == timer; });
  if (fired == mStartTimers.end()) return;
  // Copies the key, which the erase on the next line destroys together with the timer.
  const auto [appId, owner] = fired->first;
  mStartTimers.erase(fired);
  LvsxAppRecord* record = Find(owner, appId);
  if (!record || record->status != kLvsxStarting) return;
  record->status = kLvsxTimedOut;
  mListener.tell(owner, appId, kLvsxTimedOut);
}

// --- The list for the meeting's window

bool LvsxRecordBook::FindHead(const Text& appId, VexaHead& head) {
  return Cache()->IsRunningEnvReady(kMeetingEnv) && QuolAppWebService::GetInstance()->GetCachedVexaHead(appId, head, false);
}

void LvsxRecordBook::FillNames(std::vector<LvsxAppRecord>& from) {
  for (LvsxAppRecord& record : from) {
    VexaHead head;
    if (!record.displayName.IsEmpty() && !record.iconPath.IsEmpty()) continue;
    if (!FindHead(record.appId, head)) continue;
    // If either the name or the icon is missing, both are taken from the head, so that they match.
    record.displayName = head.displayName;
    record.iconPath = head.iconDownloadPath;
    if (LvsxAppRecord* kept = Find(record.ownerIndex, record.appId)) {  // the head may be out of date before the app stops
      kept->displayName = record.displayName;
      kept->iconPath = record.iconPath;
    }
  }
}

void LvsxRecordBook::Describe(const std::vector<LvsxAppRecord>& from, bool withExtras, std::vector<LvsxAANAppInfo>& apps) {
  std::vector<LvsxAppStatusInfo> reports;
  if (!Meeting()) return;
  Meeting()->GetLvsxAANList(reports);
  const bool isHost = Meeting()->IsMyselfHost();
  const uint32_t me = Meeting()->GetMyUserNodeId();
  const Text linkTemplate = Cache()->GetUserRecord(kMeetingEnv)->launcherUrlTemplate;
  for (const LvsxAppRecord& record : from) {
    LvsxAANAppInfo info;
    info.appId = record.appId;
    info.displayName = record.displayName;
    info.appFeatureOptions = record.appFeatureOptions;
    info.ownerIndex = record.ownerIndex;
    info.status = record.status;
    info.ownerName = record.ownerName;
    info.iconPath = record.iconPath;
    if (withExtras) {
      info.infoKind = record.infoKind;
      info.extraTexts = record.extraTexts;
      info.extraText2 = record.extraText2;
    }
    for (const LvsxAppStatusInfo& report : reports)
      if (isHost && record.ownerIndex != me && report.appId == record.appId && report.ownerIndex == record.ownerIndex) {
        info.accessFlag = (report.flags & kAccessFlag) != 0;
        break;
      }
    info.link = VexaUtil::FillUrlTemplate(linkTemplate, "{clientId}", record.appId);
    apps.push_back(info);
  }
}

void LvsxRecordBook::List(std::vector<LvsxAppRecord> others, std::vector<LvsxAANAppInfo>& apps) {
  std::vector<LvsxAppRecord> from;
  if (Meeting() && Meeting()->IsLvsxFeatureEnabled()) from = mAppRecords;
  FillNames(from);
  // Added after FillNames, so the caller's records keep their own names, and they are listed even
  // when the feature is off.
  from.insert(from.end(), others.begin(), others.end());
  std::set<uint32_t> mine;
  for (const LvsxAppRecord& record : from)
    if (IsMine(record.ownerIndex)) mine.insert(record.ownerIndex);
  std::ranges::stable_sort(from, [&](const auto& a, const auto& b) { return CompareLvsxAppRecords(a, b, mine); });
  Describe(from, true, apps);
}

void LvsxRecordBook::ListOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) {
  // Statuses outside this set, such as kLvsxStarting or kLvsxRefused, are left out, and so is any
  // record without an instance id.
  static const std::set<uint32_t> shown = {kLvsxRunning,    kLvsxRunningMine, kLvsxBlocked, kLvsxStatus10,
                                           kLvsxNotStarted, kLvsxStopped,     kLvsxPaused,  kLvsxRunningByItself};
  std::vector<LvsxAppRecord> owned;
  for (const LvsxAppRecord& record : mAppRecords)
    if (record.ownerIndex == owner && record.appInstId && shown.count(record.status)) owned.push_back(record);
  FillNames(owned);
  Describe(owned, false, apps);
}

}  // namespace quol_apps
