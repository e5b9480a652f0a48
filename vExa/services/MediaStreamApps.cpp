/*
 * Starts, pauses, resumes and stops the apps' streams of realtime meeting content, and carries
 * requests and answers between participants and host. A start is judged by the host's mode and the
 * app's own start mode; then it acts on the record book, or first asks the marketplace, whose
 * answer continues in OnGetVexaLvsxInfo by the purpose stored under the request id. What the
 * meeting reports is written into two books through TellBooks, and then told to pages and window.
 * Decisions mostly read mLvsxAppRecords. OnArrival must set the host's mode before apps are
 * started by it.
 */
#include "vExa/services/MediaStreamApps.h"

#include <algorithm>
#include <utility>

#include "platform/Guid.h"
#include "platform/Time.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/services/IVexaService.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

enum StartMode : uint32_t { kAuthorized = 2, kBlocked = 3 };
// The window gets these numbers through OnLvsxStartFailed. Zero is left free, as
// WhyHostCantBeAsked uses it for "no failure".
enum StartFailure : uint32_t { kHostAbsent = 1, kHostTooOld = 2, kNoZone = 5, kSettingOff = 6, kConnectFailed = 7 };

constexpr int64_t kMicrosecondsPerSecond = 1000000;

// Whatever is in this set needs no further start. StopLvsx and PauseLvsx name their own, narrower
// sets, without kLvsxRunningByItself.
const std::set<uint32_t> kRunning = {kLvsxRunning, kLvsxRunningMine, kLvsxRunningByItself};

// Also false without a meeting, so whoever acts on "not the host" has to test Meeting()
// separately.
bool AmHost() { return Meeting() && Meeting()->IsMyselfHost(); }

// An app's own entry beats the default: with a default of 2 and an entry of 3 for the app, the app
// is blocked. Entries without an id are passed over, so an empty appId gets the default.
uint32_t GetLvsxAppStartMode(const Text& appId) {
  LvsxAppStartModes modes;
  if (Meeting()) Meeting()->GetMeetingItemAppState(modes);
  for (const LvsxAppStartModes::Entry& entry : modes.apps)
    if (!entry.appId.IsEmpty() && entry.appId == appId) return entry.mode;
  return modes.defaultMode;
}

// It starts without the host's approval, unless streaming is switched off.
bool IsLvsxAppAuthorized(const Text& appId) { return GetLvsxAppStartMode(appId) == kAuthorized; }

// Why the host can't be asked for approval, or 0.
uint32_t WhyHostCantBeAsked() {
  IConfAppDelegate* meeting = Meeting();
  // Tested before the host's version, so when both reasons hold the answer is kHostAbsent.
  if (!meeting || !meeting->GetLvsxMeetingOption() || meeting->GetMyLvsxUserValue()) return kHostAbsent;
  return meeting->GetLvsxMeetingFlag() ? 0 : uint32_t{kHostTooOld};
}

// Null for a stream that pages don't hear of.
Json::Value ComposeLvsxStatusJson(const LvsxAppStatusInfo& info, uint32_t status, bool resumed) {
  // The order matters. Starting comes first, and `resumed` goes before the running states, so a
  // running status reads "resumed" after a pause and "started" otherwise.
  const char* word = status == kLvsxStarting     ? "connecting"
                     : resumed                   ? "resumed"
                     : kRunning.contains(status) ? "started"
                     : status == kLvsxStopped    ? "stopped"
                     : status == kLvsxPaused     ? "paused"
                                                 : nullptr;
  // Each word but "connecting" needs a session id, as pages get it as lvsxSessionId. The null
  // answered here makes the callers send or list nothing.
  if (!Meeting() || !word || (status != kLvsxStarting && info.sessionId.IsEmpty())) return {};
  const uint32_t userId = LvsxRecordBook::UserOf(info.ownerIndex);
  Json::Value data;
  if (status != kLvsxStarting) data["lvsxSessionId"] = ToJson(info.sessionId);
  // An owner index that leads to no user falls back on the name in the report.
  data["displayName"] = ToJson(userId ? Meeting()->GetUserScreenName(userId) : info.ownerName);
  data["status"] = word;
  // Whole seconds; the integer division cuts the rest off, so 5999999 microseconds become 5.
  data["timestamp"] = static_cast<Json::Int64>(Kor::Time::Now().ToMicroseconds() / kMicrosecondsPerSecond);
  return data;
}

void UpdateVideoTile(uint32_t owner) {
  Json::Value tile;
  tile["ownerIndex"] = owner;
  Core()->SendAppBridgeEvent(kEvUpdateVideoTile, VexaUtil::JsonToString(tile));
}

}  // namespace

// --- What the pages and the window hear

HostPtr<IVexaServiceUISink> MediaStreamApps::Sink() const { return mServices.GetVexaUISink(); }

// What the meeting says goes into both books, whether the window listens or not.
void MediaStreamApps::TellBooks(const std::function<void(LvsxRecordBook& book)>& tell) {
  // The order counts: `tell` runs once per book, mLvsxAppRecords last. A callback that assigns its
  // result to an outer variable, as those for `status` and `deleted` do, leaves the answer of
  // mLvsxAppRecords there.
  tell(mLvsxService.Records());
  tell(mLvsxAppRecords);
}

void MediaStreamApps::TellWindow(uint32_t owner, const Text& appId, uint32_t status) {
  Sink().Call(&IVexaServiceUISink::OnLvsxAppStatusChanged, owner, appId, status);
}

void MediaStreamApps::TriggerJsEventOnLVSXStatusChange(const LvsxAppStatusInfo& info, uint32_t status, bool resumed) {
  const Json::Value data = ComposeLvsxStatusJson(info, status, resumed);
  if (!data.isNull()) Core()->TriggerJsEventByAppId(info.appId, "onLVSXStatusChange", VexaUtil::JsonToString(data));
}

// Reads the meeting's current reports and not the books, and lists the app's streams of all
// owners. A stream that runs again after a pause is "started" here, since `resumed` is passed as
// false. Without a match the answer is an empty array, not null.
Json::Value MediaStreamApps::GetLvsxStatus(Text appId) {
  std::vector<LvsxAppStatusInfo> reports;
  if (Meeting()) Meeting()->GetLvsxAANList(reports);
  Json::Value list = Json::arrayValue;
  for (const LvsxAppStatusInfo& report : reports) {
    if (report.appId != appId) continue;
    const uint32_t status =
        report.state == kReportConnects ? uint32_t{kLvsxStarting} : mLvsxAppRecords.ResolveLvsxAppStatus(report);
    if (const Json::Value data = ComposeLvsxStatusJson(report, status, false); !data.isNull()) list.append(data);
  }
  return list;
}

// The window shows the status with the app's name. If the name isn't cached, the status waits in
// the cache's list until ReplayPendingLvsxStatus gets the head.
void MediaStreamApps::NotifyLvsxAppStatusToUI(Text appId, uint32_t status) {
  VexaHead head;
  if (!Sink()) return;
  if (mServices.GetCachedVexaHead(appId, head) && !head.displayName.IsEmpty()) {
    Sink().Call(&IVexaServiceUISink::OnAppHeadArrived, status, head.displayName);
    return;
  }
  std::vector<PendingLvsxStatus>& waiting = Cache()->mLvsxAppStatusList;
  // The same status of the same app waits only once: a second refusal before the name arrives
  // replaces the first, and the window hears of one.
  std::erase_if(waiting, [&](const PendingLvsxStatus& other) { return other.appId == appId && other.status == status; });
  // Queued before the head is requested, so that the replay below, or an early answer, finds it.
  waiting.push_back({appId, status});
  Text requestId;
  if (mServices.GetVexaHead(appId, head, requestId) && requestId.IsEmpty())
    ReplayPendingLvsxStatus(head);  // no answer follows
}

// The apps whose name the meeting's window waited for.
void MediaStreamApps::ReplayPendingLvsxStatus(const VexaHead& head) {
  // Without a window the entries stay in the list and are not lost.
  if (!Sink()) return;
  std::vector<PendingLvsxStatus>& waiting = Cache()->mLvsxAppStatusList;
  const auto others = std::stable_partition(waiting.begin(), waiting.end(),
                                            [&](const PendingLvsxStatus& status) { return status.appId != head.appId; });
  // Copied out and removed before the window is called, so a call that queues another status can't
  // disturb this loop.
  const std::vector<PendingLvsxStatus> arrived(others, waiting.end());
  waiting.erase(others, waiting.end());
  for (const PendingLvsxStatus& status : arrived)
    Sink().Call(&IVexaServiceUISink::OnAppHeadArrived, status.status, head.displayName);
}

// --- What the marketplace knows of the apps

bool MediaStreamApps::RequestLvsxAppsInfoForPurpose(const std::vector<Text>& appIds, InfoPurpose purpose) {
  // True means only that the request went out. The result comes later through OnGetVexaLvsxInfo
  // with the same request id.
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  if (appIds.empty() || !accessor) return false;
  const Text requestId = Kor::KorGUID().ToText();
  // Stored before the call, so that even an answer that comes during it finds its purpose. If the
  // call fails the entry is taken out again, as no answer would ever remove it.
  mLvsxInfoRequests[requestId] = purpose;
  if (accessor->GetVexaLvsxInfo(appIds, requestId)) return true;
  mLvsxInfoRequests.erase(requestId);
  return false;
}

bool MediaStreamApps::RequestLvsxAppsInfo(std::vector<Text> appIds) {
  // For participants only. Whether the host is really asked is decided when the answer arrives, by
  // the mode that holds then.
  return Meeting() && !AmHost() && RequestLvsxAppsInfoForPurpose(appIds, InfoPurpose::AskHost);
}

void MediaStreamApps::OnGetVexaLvsxInfo(bool success, const Text& requestId, std::vector<VexaLvsxAppInfo> apps) {
  // Takes the entry out whatever the outcome, so a request is used up by its first answer, even a
  // failed one. A second answer, or one with an unknown id, ends on the next line.
  const auto request = mLvsxInfoRequests.extract(requestId);
  if (!request || !success || !Meeting() || !Sink()) return;
  const InfoPurpose purpose = request.mapped();
  const uint32_t me = Meeting()->GetMyUserNodeId();
  // The books learn names and features even when streaming turns out to be off below.
  for (const VexaLvsxAppInfo& info : apps)
    TellBooks([&](LvsxRecordBook& book) { book.SetInfo(me, info.id, info.displayName, info.featureBits); });
  if (!Meeting()->IsLvsxFeatureEnabled()) return;

  switch (purpose) {
    case InfoPurpose::Show:
      Sink().Call(&IVexaServiceUISink::OnLvsxAppsInfo, apps);
      break;
    case InfoPurpose::Start:
      for (const VexaLvsxAppInfo& info : apps) {
        if (kRunning.contains(mLvsxAppRecords.GetLvsxAppStatus(me, info.id))) continue;  // an earlier start was quicker
        // The record says "starting" and the timer runs before the start action is given, so a
        // start that never gets a report is already being timed.
        mLvsxAppRecords.UpdateLvsxAppInstance(me, info.id, kLvsxStarting, 0, 0, info.featureBits);
        mLvsxAppRecords.StartLvsxStartTimer(info.id, me);
        mLvsxAppRecords.UpdateLvsxAppState(me, info.id, kActionStart);
      }
      break;
    case InfoPurpose::AskHost:
      // The mode is read now, not when the request was made. If the host has meanwhile allowed
      // streaming, the apps start without a question; if the host has forbidden it, nothing
      // happens.
      if (mLvsxHostMode == kByApproval) return AskHost(apps);
      if (mLvsxHostMode != kAllowed) return;
      for (const VexaLvsxAppInfo& info : apps) mLvsxAppRecords.UpdateLvsxAppState(me, info.id, kActionStart);
      break;
  }
}

void MediaStreamApps::AskHost(const std::vector<VexaLvsxAppInfo>& apps) {
  // Checked anew, since the host may have left while the marketplace was answering.
  if (const uint32_t failure = WhyHostCantBeAsked()) return Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, failure);
  for (const VexaLvsxAppInfo& info : apps) {
    // Without feature bits there is nothing to ask permission for.
    if (!info.featureBits) continue;
    Cache()->mLvsxAppsAskedFor.insert(info.id);  // first: the answer may be quicker than the return
    if (!Meeting()->RequestLvsxPermission(info.id, info.featureBits)) break;
  }
}

// --- What pages do: "startLVSX", "stopLVSX", "pauseLVSX", "resumeLVSX"

bool MediaStreamApps::IsLvsxAppBlocked(const Text& appId) const { return GetLvsxAppStartMode(Text(appId)) == kBlocked; }

// True means that a start or a request is under way, not that the stream runs; the reports tell
// that later. A stream that runs already answers false.
bool MediaStreamApps::StartLvsx(Text appId) {
  if (!Meeting() || !Sink()) return false;
  const uint32_t me = Meeting()->GetMyUserNodeId();
  // The host may start in every mode. A participant's authorized app skips the approval but not
  // the ban: with app mode 2 it starts under kByApproval, and is turned down under kForbidden.
  const bool needsNoApproval = AmHost() || (mLvsxHostMode != kForbidden && IsLvsxAppAuthorized(appId));
  const bool runs = kRunning.contains(mLvsxAppRecords.GetLvsxAppStatus(me, appId));
  if (needsNoApproval || mLvsxHostMode == kAllowed) return !runs && RefreshLvsxAppStatus(appId, me);
  if (mLvsxHostMode == kByApproval) return StartByApproval(appId, me);
  if (mLvsxHostMode == kForbidden)
    WriteLvsxDiagLog(kDiagForbidden, appId,
                     "Host disabled the setting (Share realtime meeting content with apps) in Host Tools setting");
  return false;
}

// Picks the action by the owner's record: a stopped stream starts again, a paused one resumes, one
// with known features starts. Otherwise the features are fetched first, and OnGetVexaLvsxInfo does
// the start.
bool MediaStreamApps::RefreshLvsxAppStatus(const Text& appId, uint32_t owner) {
  if (!Meeting() || !Meeting()->IsLvsxFeatureEnabled()) return false;
  // Comes before everything else, so a blocked app doesn't start for the host either.
  if (IsLvsxAppBlocked(appId)) {
    NotifyLvsxAppStatusToUI(appId, kLvsxRefused);
    return false;
  }
  const LvsxAppRecord record = mLvsxAppRecords.FindLvsxAppRecord(owner, appId);
  if (record.status == kLvsxStopped) return mLvsxAppRecords.UpdateLvsxAppState(owner, appId, kActionStartAgain);
  if (record.status == kLvsxPaused) return mLvsxAppRecords.UpdateLvsxAppState(owner, appId, kActionResume);
  if (record.appFeatureOptions) return mLvsxAppRecords.UpdateLvsxAppState(owner, appId, kActionStart);
  return RequestLvsxAppsInfoForPurpose({appId}, InfoPurpose::Start);
}

// Only the first start needs the host's word. The window shows the user what the app wants before the host is asked.
bool MediaStreamApps::StartByApproval(const Text& appId, uint32_t me) {
  // A start that timed out or never happened goes straight to the start, without asking the host
  // again.
  const uint32_t status = mLvsxAppRecords.GetLvsxAppStatus(me, appId);
  if (status == kLvsxTimedOut || status == kLvsxNotStarted)
    return RequestLvsxAppsInfoForPurpose({appId}, InfoPurpose::Start);
  if (status == kLvsxStopped) return mLvsxAppRecords.UpdateLvsxAppState(me, appId, kActionStartAgain);
  if (status == kLvsxPaused) return mLvsxAppRecords.UpdateLvsxAppState(me, appId, kActionResume);
  // Only an app without any status gets to the host. One that waits for the answer, was refused or
  // runs already ends here, so repeated calls don't produce repeated questions.
  if (status != kLvsxNone) return false;
  const uint32_t failure = WhyHostCantBeAsked();
  // Purpose Show only hands the app's details to the window; nothing is sent to the host by this
  // call.
  if (!failure) return RequestLvsxAppsInfoForPurpose({appId}, InfoPurpose::Show);
  if (failure == kHostAbsent)
    WriteLvsxDiagLog(kDiagHostAbsent, appId, "host not in meeting");
  else
    WriteLvsxDiagLog(kDiagHostTooOld, appId, "host not support");
  Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, failure);
  return false;
}

// An app that the meeting started by itself isn't the user's to control.
bool MediaStreamApps::Control(const Text& appId, uint32_t action, const std::set<uint32_t>& from) {
  if (!Meeting()) return false;
  const uint32_t me = Meeting()->GetMyUserNodeId();
  // Looked up under my own index, so pages can't control another participant's stream.
  const LvsxAppRecord record = mLvsxAppRecords.FindLvsxAppRecord(me, appId);
  // The action stands last and runs only if all tests pass, so a refused call leaves the book as
  // it was. Pausing a paused stream, for example, fails at `from`.
  return !record.startFlag && from.contains(record.status) && mLvsxService.GetLvsxAppAccessState() &&
         mLvsxAppRecords.UpdateLvsxAppState(me, appId, action);
}

bool MediaStreamApps::StopLvsx(Text appId) {
  return Control(appId, kActionStop, {kLvsxRunning, kLvsxRunningMine, kLvsxPaused});
}

int32_t MediaStreamApps::PauseLvsx(Text appId) {
  // Every refusal, also that for want of a meeting, reaches the page as the same error.
  return Control(appId, kActionPause, {kLvsxRunning, kLvsxRunningMine}) ? JsError::Ok : JsError::LvsxWrongState;
}

int32_t MediaStreamApps::ResumeLvsx(Text appId) {
  return Control(appId, kActionResume, {kLvsxPaused}) ? JsError::Ok : JsError::LvsxWrongState;
}

// --- What the meeting reports of streams

void MediaStreamApps::OnLvsxAppStatusChange(LvsxAppStatusInfo info) {
  Log(kLogInfo, "OnLvsxAppStatusChange") << ", appId : " << info.appId << ", ownerIndex : " << info.ownerIndex
                                         << ", status : " << info.state;
  // Read before the books take the report, which may overwrite the record. The old one is needed
  // to tell a resumed stream from a started one, and to see whether it already had an instId.
  const LvsxAppRecord before = mLvsxAppRecords.FindLvsxAppRecord(info.ownerIndex, info.appId);
  uint32_t status = kLvsxNone;
  TellBooks([&](LvsxRecordBook& book) { status = book.TakeReport(info); });
  if (!Meeting() || !Sink()) return;
  // Sent ahead of the filter below, so pages hear of connecting even where the rest of the report
  // is held back.
  if (info.state == kReportConnects) TriggerJsEventOnLVSXStatusChange(info, kLvsxStarting, false);
  if (!LvsxRecordBook::ShouldReportLvsxStatus(info)) return;

  const bool runs = info.state == kReportRuns;
  TriggerJsEventOnLVSXStatusChange(info, status, runs && before.status == kLvsxPaused);
  // Goes by the old record: the host answers for an app that was known but had no instId yet. One
  // that the book didn't know gets no answer.
  if (runs && !before.appId.IsEmpty() && !before.instId && AmHost())
    Meeting()->RespondLvsxAppRequest(info.ownerIndex, info.appId, info.appFeatureOptions, kAnswerTaken);
  // Pages have had their event by now; the log, the window and the video tile need a status that
  // the book could resolve.
  if (status == kLvsxNone) return;

  if (info.state == kReportEnded && info.reason == kReasonTimedOut)
    WriteLvsxDiagLog(kDiagTimedOut, info.appId, "start timeout");
  if (runs) WriteLvsxDiagLog(kDiagRuns, info.appId, {});
  TellWindow(info.ownerIndex, info.appId, status);
  UpdateVideoTile(info.ownerIndex);
}

void MediaStreamApps::OnLVSXAppInstanceOwnerIndexUpdated(LvsxAppStatusInfo info) {
  Log(kLogInfo, "OnLVSXAppInstanceOwnerIndexUpdated")
      << ", appId : " << info.appId << ", ownerIndex : " << info.ownerIndex << ", status : " << info.state;
  uint32_t status = kLvsxNone;
  // The books follow the new owner even without a meeting. Later lookups go by owner and app, and
  // would miss the record under the old index.
  TellBooks([&](LvsxRecordBook& book) { status = book.TakeNewOwner(info); });
  if (Meeting()) Sink().Call(&IVexaServiceUISink::OnLvsxAppOwnerChanged, info.ownerIndex, info.appId, status);
}

void MediaStreamApps::OnLVSXAppInstanceEnded(LvsxAppStatusInfo info) {
  // If the record already says stopped, pages aren't told a second time. This has to come before
  // the deletion, as the status is read from the record.
  if (mLvsxAppRecords.GetLvsxAppStatus(info.ownerIndex, info.appId) != kLvsxStopped)
    TriggerJsEventOnLVSXStatusChange(info, kLvsxStopped, false);
  OnLVSXAppDataDeleted(info.appInstId, true);
}

void MediaStreamApps::OnLVSXAppDataDeleted(uint32_t id, bool isAppInstId) {
  Log(kLogInfo, "OnLVSXAppDataDeleted") << ", id : " << id << ", isAppInstId : " << isAppInstId;
  LvsxAppRecord deleted;
  // The id alone says nothing to the window. The deletion hands back the record, which supplies
  // the app and the owner for the calls below.
  TellBooks([&](LvsxRecordBook& book) { deleted = book.TakeDeletion(id, isAppInstId); });
  if (!Meeting() || !Sink()) return;
  Sink().Call(&IVexaServiceUISink::OnLvsxAppDataDeleted, deleted.appId, deleted.ownerIndex);
  if (isAppInstId) UpdateVideoTile(deleted.ownerIndex);
}

void MediaStreamApps::OnCreateLVSXSessionFailed(int64_t errorCode, Text appId) {
  // Each known error leads to words for the log and to a notice for the window: 13242 is logged as
  // having no zone and shown as 5, 13267 is shown as 6, and an error not listed here as 7.
  enum SessionError : int64_t { kNoZoneError = 13242, kSettingError = 13267, kBlockedError = 13310, kRefusedError = 13311 };
  const char* reason = errorCode == kNoZoneError    ? "no avaliable lvsx zone"
                       : errorCode == kSettingError ? "lvsx app setting not enable"
                                                    : "normal lvsx connecting fail";
  Log(kLogInfo, "OnCreateLVSXSessionFailed") << ", error code" << errorCode << ", appId" << appId;
  // Written before the meeting and the window are tested, so the failure is logged even if nobody
  // can be shown it.
  WriteLvsxDiagLog(kDiagNoSession, appId, std::to_string(errorCode) + ", " + reason);
  if (!Meeting() || !Sink()) return;
  const uint32_t me = Meeting()->GetMyUserNodeId();
  TellBooks([&](LvsxRecordBook& book) {
    const LvsxAppRecord record = book.FindLvsxAppRecord(me, appId);
    // Only a book that knows the app is changed, so a failure doesn't create a record. The status
    // kLvsxTimedOut lets StartByApproval try again without a new question to the host.
    if (!record.appId.IsEmpty()) book.UpdateLvsxAppInstance(me, appId, kLvsxTimedOut, record.appInstId, 0, 0);
  });
  TellWindow(me, appId, kLvsxTimedOut);
  // These two are shown with the app's name, which may have to be fetched first; the other
  // failures are shown by number alone.
  if (errorCode == kBlockedError) return NotifyLvsxAppStatusToUI(appId, kLvsxBlocked);
  if (errorCode == kRefusedError) return NotifyLvsxAppStatusToUI(appId, kLvsxRefused);
  Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, errorCode == kNoZoneError    ? kNoZone
                                                      : errorCode == kSettingError ? kSettingOff
                                                                                   : kConnectFailed);
}

// --- What the host decides

// Until it is answered in either book.
bool MediaStreamApps::IsPromptOpen(uint32_t owner, const Text& appId) {
  return mLvsxService.Records().GetLvsxAppStatus(owner, appId) == kLvsxAsksHost &&
         mLvsxAppRecords.GetLvsxAppStatus(owner, appId) == kLvsxAsksHost;
}

// Requests go from participants to the host; each hears only what concerns them. Any client can send them, also in my name,
// and as often as it likes.
void MediaStreamApps::OnLVSXAppPermissionRequestReceived(KorLVSXRequestInfo request, uint32_t confInstType) {
  // A request carries state 0. Anything else is an answer and is handled there.
  if (request.state) return OnLVSXAppPermissionResultReceived(request, confInstType);
  Log(kLogInfo, "OnLVSXAppPermissionRequestReceived")
      << ", appId : " << request.appId << ", ownerIndex : " << request.ownerIndex << ", status : " << request.state;
  if (!Meeting()) return;
  const bool isHost = AmHost();
  // Drops the host's own request and, at a participant, everybody else's. What remains is
  // another's request at the host, and my own at me.
  if (isHost == LvsxRecordBook::IsMine(request.ownerIndex)) return;
  // At the host, a repeated request is ignored while its prompt is open. At a participant, a
  // request in my name counts only if this client has really asked for that app.
  if (isHost ? IsPromptOpen(request.ownerIndex, request.appId) : !Cache()->mLvsxAppsAskedFor.contains(request.appId)) return;
  TellBooks([&](LvsxRecordBook& book) {
    book.UpdateLvsxAppInstance(request.ownerIndex, request.appId, kLvsxAsksHost, 0, request.instId,
                               request.appFeatureOptions);
  });
  if (isHost)
    Sink().Call(&IVexaServiceUISink::OnLvsxPermissionRequest, request.appId, request.ownerIndex, request.appFeatureOptions);
  else
    TellWindow(request.ownerIndex, request.appId, kLvsxAsksHost);
}

// It shows no prompt yet.
void MediaStreamApps::OnNewWindow() {
  if (!AmHost()) return;
  // The prompts are rebuilt from the records, so a new window shows each request that is still
  // unanswered.
  for (const LvsxAppRecord& record : mLvsxAppRecords.Records())
    if (IsPromptOpen(record.ownerIndex, record.appId))
      Sink().Call(&IVexaServiceUISink::OnLvsxPermissionRequest, record.appId, record.ownerIndex, record.appFeatureOptions);
}

void MediaStreamApps::OnLVSXAppPermissionResultReceived(KorLVSXRequestInfo request, uint32_t confInstType) {
  Log(kLogInfo, "OnLVSXAppPermissionResultReceived")
      << ", appId : " << request.appId << ", ownerIndex : " << request.ownerIndex << ", status : " << request.state;
  IConfAppDelegate* meeting = Meeting();
  // States outside the range from kAnswerAllowed to kAnswerDropped are ignored, before any book is
  // touched.
  if (!meeting || !Sink() || request.state < kAnswerAllowed || request.state > kAnswerDropped) return;
  const bool isAnswer = request.state == kAnswerAllowed || request.state == kAnswerDenied;

  // It belongs to the room that I am about to enter or leave; it is taken up there.
  const uint32_t here = meeting->GetConfInstType();
  if (isAnswer && here != confInstType && (meeting->IsWebinar() || meeting->IsNewBreakoutRoomEnabled())) {
    Log(kLogInfo, "OnLVSXAppPermissionResultReceived") << ", confinst_type : " << confInstType << ", active : " << here;
    mDeferredLvsxPermissionResults.Add(request, confInstType);
    return;
  }
  const uint32_t appInstId = mLvsxAppRecords.GetLvsxAppInstanceId(request.ownerIndex, request.appId);
  // My own app was approved. The books aren't written here; RefreshLvsxAppStatus gives the start
  // and the records follow from it.
  if (request.state == kAnswerAllowed && LvsxRecordBook::IsMine(request.ownerIndex)) {
    const bool mayStart = !appInstId && !Cache()->IsWebinarAttendee();
    // Erasing answers 1 only the first time, so an approval that is repeated, or was never asked
    // for, starts nothing. If the app may not start now, the note stays, because the erase isn't
    // reached.
    if (mayStart && Cache()->mLvsxAppsAskedFor.erase(request.appId)) RefreshLvsxAppStatus(request.appId, request.ownerIndex);
    return;
  }
  uint32_t status = kLvsxNone;
  LvsxRecordBook::MapLvsxStateToStatus(request.state, status);
  // Written into both books, which also closes the prompt, since IsPromptOpen wants kLvsxAsksHost
  // in each.
  TellBooks([&](LvsxRecordBook& book) {
    book.UpdateLvsxAppInstance(request.ownerIndex, request.appId, status, 0, request.instId, request.appFeatureOptions);
  });
  if (request.state == kAnswerDenied)
    WriteLvsxDiagLog(kDiagDenied, request.appId, "denied");
  else if (isAnswer || !appInstId)
    TellWindow(request.ownerIndex, request.appId, status);
}

void MediaStreamApps::RunDeferredLvsxResults() {
  // Each goes through the same test again, so an answer whose room still isn't the active one is
  // put off once more.
  for (const auto& [request, confInstType] : mDeferredLvsxPermissionResults.TakeAll())
    OnLVSXAppPermissionResultReceived(request, confInstType);
}

void MediaStreamApps::OnLvsxHostSettingChanged(uint32_t setting) {
  // So 0 is kForbidden, 1 is kAllowed and 2 is kByApproval.
  static constexpr HostMode kModes[] = {kForbidden, kAllowed, kByApproval};  // by the meeting's number
  if (!Sink()) return;
  // A number beyond the table leaves the mode as it was; the window is then told the old one
  // again.
  if (setting < std::size(kModes)) TakeHostMode(kModes[setting]);
  Sink().Call(&IVexaServiceUISink::OnLvsxHostModeChanged, mLvsxHostMode);
}

void MediaStreamApps::TakeHostMode(HostMode mode) {
  const uint32_t before = mLvsxHostMode;
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();  // as they were before the meeting is asked anew
  // From kByApproval to kAllowed the instances are synced, from kAllowed to kAllowed they are not.
  const bool wasRestricted = before == kForbidden || before == kByApproval;
  // Where streaming was free and stays so, nothing has changed.
  if (wasRestricted || mode != kAllowed) SyncLvsxAppInstances();
  mLvsxHostMode = mode;
  // My apps that have asked the host need no answer any more.
  if (mode != kAllowed || before != kByApproval || !Meeting() || AmHost()) return;
  // Goes through the copy made above, where my waiting apps still read kLvsxAsksHost even if the
  // sync has changed the book.
  for (const LvsxAppRecord& record : records)
    if (record.status == kLvsxAsksHost) RefreshLvsxAppStatus(record.appId, record.ownerIndex);
}

void MediaStreamApps::OnHostChangeForLvsx() {
  if (!Meeting()) return;
  if (AmHost())
    DecideOnMyApps();
  else
    LetOthersAppsGo();
}

// I was the host. Requests are somebody else's to answer now.
void MediaStreamApps::LetOthersAppsGo() {
  if (!Sink()) return;
  for (const LvsxAppRecord& record : mLvsxAppRecords.Records()) {
    // Streams that have an instance stay, whoever owns them, and so do my own apps. Only the
    // others' entries without an instance are let go.
    if (record.appInstId || LvsxRecordBook::IsMine(record.ownerIndex)) continue;
    Sink().Call(&IVexaServiceUISink::OnLvsxAppRemoved, record, record.ownerIndex);
    TellBooks([&](LvsxRecordBook& book) {
      // Each book is asked again for itself, since one may know an instance that the other lacks,
      // and must then keep its record.
      if (!book.GetLvsxAppInstanceId(record.ownerIndex, record.appId)) book.Erase(record.ownerIndex, record.appId);
    });
  }
}

// I am the host now, and need nobody's approval.
void MediaStreamApps::DecideOnMyApps() {
  const uint32_t me = Meeting()->GetMyUserNodeId();
  // A copy, because the actions in the loop change the book.
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();
  std::vector<Text> listed;
  mLvsxService.GetLvsxAppList(listed);
  for (const LvsxAppRecord& record : records) {
    if (record.ownerIndex != me) continue;
    const bool isListed = std::ranges::count(listed, record.appId) > 0;
    // Three cases follow. A waiting app is marked as taken and started; a refused one on the list
    // is marked and tried anew, where a block still holds; a refused one off the list is
    // withdrawn.
    const bool wasRefused = record.status == kLvsxRefused || record.status == kLvsxBlocked;
    if (record.status == kLvsxAsksHost || (wasRefused && isListed))
      Meeting()->RespondLvsxAppRequest(me, record.appId, record.appFeatureOptions, kAnswerTaken);
    if (record.status == kLvsxAsksHost) mLvsxAppRecords.UpdateLvsxAppState(me, record.appId, kActionStart);
    if (wasRefused && isListed) RefreshLvsxAppStatus(record.appId, me);
    if (wasRefused && !isListed) mLvsxAppRecords.UpdateLvsxAppState(me, record.appId, kActionWithdraw);
  }
}

// --- My way through the meeting and its rooms

void MediaStreamApps::OnArrival() {
  // The order is needed: the last step chooses by the mode, and leaves out the apps that the
  // synced records show as mine.
  mLvsxHostMode = mLvsxService.GetLvsxMode();
  SyncLvsxAppInstances();
  OnLeavedGreenRoomForLvsx();
}

// In the main meeting, or back there: my apps start as far as the host lets them.
void MediaStreamApps::OnLeavedGreenRoomForLvsx() {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !Sink() || Cache()->IsWebinarAttendee()) return;
  const bool isHost = meeting->IsMyselfHost();
  // The original host goes on from here only while changing rooms; otherwise nothing is started.
  if (isHost && meeting->IsOriginalHost() && !MeetingStateCode::IsChangingRooms(meeting->GetMeetingStateCode())) return;

  // Listed once, so that the groups below are cut from the same list and no app falls between them
  // or into two.
  const std::vector<LvsxAppListEntry> apps = ListAppsToStart();
  const auto request = [&](InfoPurpose purpose, const std::function<bool(const LvsxAppListEntry& app)>& isMeant) {
    std::vector<Text> appIds;
    for (const LvsxAppListEntry& app : apps)
      if (isMeant(app)) appIds.push_back(app.appId);
    // An empty group sends nothing, as the request refuses an empty list.
    RequestLvsxAppsInfoForPurpose(appIds, purpose);
  };
  // Some start whatever the host has set.
  const auto isExempt = [](const LvsxAppListEntry& app) { return app.reserved != 0; };
  // Under kByApproval the groups exclude each other. For a participant with an exempt app A, an
  // authorized app B and another app C, A and B start and the host is asked for C. The host's own
  // apps all start, in any mode.
  switch (mLvsxHostMode) {
    case kAllowed:
      return request(InfoPurpose::Start, [](const auto&) { return true; });
    case kForbidden:
      // The host's own start too.
      if (isHost) request(InfoPurpose::Start, std::not_fn(isExempt));
      return request(InfoPurpose::Start, isExempt);
    case kByApproval:
      request(InfoPurpose::Start,
              [&](const auto& app) { return !isExempt(app) && (isHost || IsLvsxAppAuthorized(app.appId)); });
      request(InfoPurpose::AskHost,
              [&](const auto& app) { return !isExempt(app) && !isHost && !IsLvsxAppAuthorized(app.appId); });
      return request(InfoPurpose::Start, isExempt);
  }
}

// Those of the meeting's list that are not mine already. One that the meeting started by itself is, while it runs.
std::vector<LvsxAppListEntry> MediaStreamApps::ListAppsToStart() {
  // Used without a test: the caller has made sure of the meeting.
  IConfAppDelegate* meeting = Meeting();
  const uint32_t me = meeting->GetMyUserNodeId();
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();
  std::vector<LvsxAppListEntry> apps = meeting->GetLvsxAppList();
  // Inactive entries go as well. Ownership is judged by IsSameUser and not by equal indexes, so a
  // record under another index of the same user still counts as mine.
  std::erase_if(apps, [&](const LvsxAppListEntry& app) {
    const auto isThisOne = [&](const LvsxAppRecord& record) {
      return record.appId == app.appId && (!record.startFlag || kRunning.contains(record.status)) &&
             meeting->IsSameUser(record.ownerIndex, me);
    };
    return !app.active || std::ranges::any_of(records, isThisOne);
  });
  return apps;
}

}  // namespace quol_apps
