// The apps that stream the meeting's media, one record for each app and each participant who runs it: what the meeting
// reports of them, what users may do to them, and the time-out of a start.
//
// An owner is a participant's node id in the main meeting; 0 is nobody.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "vExa/core/RunLoopTimer.h"
#include "vExa/meeting/MeetingRecords.h"

namespace quol_apps {

class IConfAppDelegate;
struct VexaHead;

enum LvsxStatus : uint32_t {
  kLvsxNone = 0,
  kLvsxAsksHost = 1,
  kLvsxStarting = 2,  // for two minutes at most
  kLvsxTimedOut = 3,
  kLvsxRunning = 4,
  kLvsxRunningMine = 5,
  kLvsxHasAccess = 6,
  kLvsxUsesContent = 7,
  kLvsxRefused = 8,
  kLvsxBlocked = 9,
  kLvsxStatus10 = 10,  // no rule here leads to it
  kLvsxNotStarted = 11,
  kLvsxStopped = 12,
  kLvsxPaused = 13,
  kLvsxRunningByItself = 16,
  kLvsxOwnerAway = 17,
  kLvsxListed = 19,
};

// The state in a report of the meeting, and the one reason that matters.
enum LvsxReportState : uint32_t {
  kReportNothing = 0,
  kReportRuns = 1,
  kReportPaused = 2,
  kReportEnded = 3,
  kReportWaits = 4,
  kReportConnects = 5,
};
constexpr uint32_t kReasonTimedOut = 1;

// How a request to the host stands, and what it is answered with.
enum LvsxAnswer : uint32_t { kNoAnswer = 0, kAnswerAllowed = 1, kAnswerDenied = 2, kAnswerTaken = 3, kAnswerDropped = 4 };

// What a user asks for. The first two concern an app that waits for the host.
enum LvsxAction : uint32_t {
  kActionDismiss = 1,
  kActionWithdraw = 2,
  kActionStop = 3,
  kActionPause = 4,
  kActionResume = 5,
  kActionStart = 6,
  kActionStartAgain = 8,
};

enum LvsxInfoKind : uint32_t { kKindStream = 1, kKindPerParticipant = 3, kKindOfUser = 4 };

class LvsxRecordBook : public Kor::CTimerProc {
 public:
  // Hears of what the book does by itself. While `listens` answers false, nothing is started and no start times out.
  struct Listener {
    std::function<bool()> listens;
    std::function<void(uint32_t owner, const Text& appId, uint32_t status)> tell;
  };
  explicit LvsxRecordBook(Listener listener) : mListener(std::move(listener)) {}
  virtual ~LvsxRecordBook() = default;
  LvsxRecordBook(const LvsxRecordBook&) = delete;

  // What the meeting reports. The status that a report leads to is kLvsxNone when it leaves the record alone.
  void SyncLvsxAppInstances();  // takes over what it lists now; records that it doesn't list stay
  uint32_t TakeReport(const LvsxAppStatusInfo& report);
  uint32_t TakeNewOwner(const LvsxAppStatusInfo& report);  // the owner of a stream has another number now
  // `id` is that of the running instance or, for an app that does not run, of its request. Answers the record, or an empty
  // one.
  LvsxAppRecord TakeDeletion(uint32_t id, bool isAppInstId);

  // Carries out an LvsxAction. Only the host and the owner may. 0 when it was refused.
  uint32_t UpdateLvsxAppState(uint32_t owner, Text appId, uint32_t action);
  bool RespondLvsxPermissionRequests(std::vector<Text> appIds, uint32_t owner, bool allow);

  // Writes a record, or makes it. An instance id or options of 0 are not known and change nothing.
  void UpdateLvsxAppInstance(uint32_t owner, const Text& appId, uint32_t status, uint32_t appInstId, uint32_t instId,
                             uint32_t appFeatureOptions);
  void SetInfo(uint32_t owner, const Text& appId, const Text& displayName, uint32_t appFeatureOptions);  // of a known app
  void Erase(uint32_t owner, const Text& appId);
  void StartLvsxStartTimer(const Text& appId, uint32_t owner);  // a running one goes on

  std::vector<LvsxAppRecord> Records() const { return mAppRecords; }
  LvsxAppRecord FindLvsxAppRecord(uint32_t owner, const Text& appId) const;  // an empty record when there is none
  uint32_t GetLvsxAppStatus(uint32_t owner, const Text& appId) const { return FindLvsxAppRecord(owner, appId).status; }
  uint32_t GetLvsxAppFeatureOptions(uint32_t owner, const Text& appId) const {
    return FindLvsxAppRecord(owner, appId).appFeatureOptions;
  }
  uint32_t GetLvsxAppInstanceId(uint32_t owner, const Text& appId) const {
    return FindLvsxAppRecord(owner, appId).appInstId;
  }

  // The list for the meeting's window, of the streams and `others`: who waits for the host first, then mine, then the
  // latest.
  void List(std::vector<LvsxAppRecord> others, std::vector<LvsxAANAppInfo>& apps);
  void ListOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps);

  // Rules that need no record.
  static bool FindHead(const Text& appId, VexaHead& head);  // what is known of the app's name and icon
  static uint32_t UserOf(uint32_t owner);                   // the owner's user id in the main meeting, or 0
  static bool IsMine(uint32_t owner);
  static bool ShouldReportLvsxStatus(const LvsxAppStatusInfo& report);
  static void MapLvsxStateToStatus(uint32_t answer, uint32_t& status);  // without an answer `status` stays
  // The status that a report leads to, from that of its record. kLvsxNone for a state without a rule.
  uint32_t ResolveLvsxAppStatus(const LvsxAppStatusInfo& report) const;

  void OnTimer(uint64_t, uint64_t, void* timer, uint64_t) override;

 private:
  LvsxAppRecord* Find(uint32_t owner, const Text& appId);  // good until the next call to the host
  void TakeOver(const LvsxAppStatusInfo& report, uint32_t status);
  void SetStatus(LvsxAppRecord& record, uint32_t status);
  void OnStartSent(uint32_t owner, const Text& appId, bool isMine);
  void FillNames(std::vector<LvsxAppRecord>& from);
  static void Describe(const std::vector<LvsxAppRecord>& from, bool withExtras, std::vector<LvsxAANAppInfo>& apps);

  Listener mListener;
  std::vector<LvsxAppRecord> mAppRecords;
  std::map<std::pair<Text, uint32_t>, std::unique_ptr<RunLoopTimer>> mStartTimers;
  std::map<std::pair<Text, uint32_t>, uint32_t> mReportCounts;  // a report may repeat the status that its record has
};

}  // namespace quol_apps
