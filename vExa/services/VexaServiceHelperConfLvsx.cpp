// The apps that stream the meeting's media, as pages and the meeting's window see them.
#include <algorithm>
#include <utility>

#include "platform/Guid.h"
#include "platform/Time.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

enum HostMode : uint32_t { kForbidden = 1, kAllowed = 2, kByApproval = 3 };
enum StartMode : uint32_t { kAuthorized = 2, kBlocked = 3 };
enum StartFailure : uint32_t { kHostAbsent = 1, kHostTooOld = 2, kNoZone = 5, kSettingOff = 6, kConnectFailed = 7 };

constexpr int64_t kMicrosecondsPerSecond = 1000000;

const std::set<uint32_t> kRunning = {kLvsxRunning, kLvsxRunningMine, kLvsxRunningByItself};

IConfAppDelegate* Meeting() { return VexaInterfaceImpl::GetConfAppDelegate(); }

int64_t Now() { return Kor::Time::Now().ToMicroseconds(); }

bool IsInGreenRoom() { return Meeting() && Meeting()->IsInGreenRoom(); }

// Why the host can't be asked for approval, or 0.
uint32_t WhyHostCantBeAsked() {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !meeting->GetLvsxMeetingOption() || meeting->GetMyLvsxUserValue()) return kHostAbsent;
  return meeting->GetLvsxMeetingFlag() ? 0 : uint32_t{kHostTooOld};
}

// Null for a stream that pages don't hear of.
Json::Value ComposeLvsxStatusJson(const LvsxAppStatusInfo& info, uint32_t status, bool resumed) {
  const char* word = status == kLvsxStarting     ? "connecting"
                     : resumed                   ? "resumed"
                     : kRunning.contains(status) ? "started"
                     : status == kLvsxStopped    ? "stopped"
                     : status == kLvsxPaused     ? "paused"
                                                 : nullptr;
  if (!Meeting() || !word || (status != kLvsxStarting && info.sessionId.IsEmpty())) return {};
  const uint32_t userId = LvsxRecordBook::UserOf(info.ownerIndex);
  Json::Value data;
  if (status != kLvsxStarting) data["lvsxSessionId"] = ToJson(info.sessionId);
  data["displayName"] = ToJson(userId && Meeting() ? Meeting()->GetUserScreenName(userId) : info.ownerName);
  data["status"] = word;
  data["timestamp"] = static_cast<Json::Int64>(Now() / kMicrosecondsPerSecond);
  return data;
}

}  // namespace

// --- What the meeting's window asks. It works on the same rules as its own service, with the records kept here.

ILvsxService* VexaServiceHelperConf::GetLvsxService() { return &mLvsxService; }

CollaborateEntry VexaServiceHelperConf::GetMeetingRecordByKind(uint32_t userId) {
  ModuleLock::Hold hold;
  if (!Meeting()) return {};
  const uint32_t source = Meeting()->GetFirstShareSourceOfUser(userId);
  const std::map<uint32_t, CollaborateEntry> documents = GetMeetingRecordMap();
  const auto found = documents.find(source);
  return found == documents.end() ? CollaborateEntry() : found->second;
}

std::map<uint32_t, CollaborateEntry> VexaServiceHelperConf::GetMeetingRecordMap() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetMeetingAppOwnerMap() : std::map<uint32_t, CollaborateEntry>();
}

uint32_t VexaServiceHelperConf::QueryMeetingIntValue(uint32_t userId) {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->NotifyMeetingAppUser(userId) : 0;
}

bool VexaServiceHelperConf::GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return false;
  std::vector<LvsxAppRecord> others;
  const bool inGreenRoom = meeting->IsInGreenRoom();
  if (!inGreenRoom && meeting->IsAANSummaryAvailable()) others = mLvsxAANRecords;
  const bool inMainMeeting = !inGreenRoom && !meeting->IsInBreakoutRoom() && !meeting->IsMultiConfStateThree() &&
                             !meeting->IsMeetingKindThree() && !meeting->IsInNewBreakoutRoom();
  if (inMainMeeting) others.insert(others.end(), mLvsxUserAppRecords.begin(), mLvsxUserAppRecords.end());
  mLvsxAppRecords.List(std::move(others), apps);
  return true;
}

void VexaServiceHelperConf::UpdateLvsxAANInfoForOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  if (Meeting() && Meeting()->IsLvsxFeatureEnabled()) mLvsxAppRecords.ListOwner(owner, apps);
}

uint32_t VexaServiceHelperConf::UpdateLvsxAppState(uint32_t owner, const Text& appId, uint32_t action) {
  ModuleLock::Hold hold;
  return mLvsxAppRecords.UpdateLvsxAppState(owner, Text(appId), action);
}

void VexaServiceHelperConf::RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t owner, bool allow) {
  ModuleLock::Hold hold;
  mLvsxAppRecords.RespondLvsxPermissionRequests(std::vector<Text>(appIds), owner, allow);
}

void VexaServiceHelperConf::GetLvsxAppList(std::vector<Text>& appIds) { mLvsxService.GetLvsxAppList(appIds); }
uint32_t VexaServiceHelperConf::GetLvsxMode() { return mLvsxService.GetLvsxMode(); }
void VexaServiceHelperConf::SetLvsxMode(uint32_t mode) { mLvsxService.SetLvsxMode(mode); }
uint32_t VexaServiceHelperConf::GetLvsxAppAccessState() { return mLvsxService.GetLvsxAppAccessState(); }
bool VexaServiceHelperConf::IsLvsxFeatureEnabled() { return mLvsxService.IsLvsxFeatureEnabled(); }
uint32_t VexaServiceHelperConf::SetAANState(uint32_t value) { return mLvsxService.SetAANState(value); }

uint32_t VexaServiceHelperConf::GetAANState() {
  ModuleLock::Hold hold;
  return IsInGreenRoom() ? 0 : mLvsxService.GetAANState();
}

Text VexaServiceHelperConf::GetLvsxUserText() {
  ModuleLock::Hold hold;
  return QuolAppDataCache::GetInstance()->GetUserRecord(Env())->userText;
}

bool VexaServiceHelperConf::QueryLvsxFlag() {
  ModuleLock::Hold hold;
  return Meeting() && !Meeting()->GetMeetingModeFlag();
}

uint32_t VexaServiceHelperConf::GetMyCollaborationRole() {
  ModuleLock::Hold hold;
  enum Role : uint32_t { kNone = 0, kStarter = 1, kStarterWithOption = 2 };
  VexaCollaborationData data;
  uint32_t starter = 0;
  if (!GetCollaborationData(kCollaborationHere, data) || !data.hasContent) return kNone;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !GetConfInstUserAttr(meeting->GetConfInstType(), kCollaborationHere, data.contentActorId, starter) ||
      !meeting->IsMyself(starter))
    return kNone;
  return data.feature & kCollaborationAppOption ? kStarterWithOption : kStarter;
}

// --- Apps that open by themselves

void VexaServiceHelperConf::OpenLvsxApp(const Text& appId) {
  OpenAppUnasked(OpenAppParam(appId, kOpenAutomatically, Env()));
}

void VexaServiceHelperConf::OpenLvsxApps(const std::vector<AutoOpenAppEntry>& apps) {
  const int32_t now = Meeting() && Meeting()->IsLvsxAutoOpenAllowed() ? kAutoOpenWhenAllowed : kAutoOpenWhenNotAllowed;
  for (const AutoOpenAppEntry& app : apps)
    if (app.isFromWeb && (app.openType == kAutoOpenAlways || app.openType == now)) OpenLvsxApp(app.appId);
}

void VexaServiceHelperConf::AutoOpenForLvsxApp() {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return;
  const bool opens = meeting->IsUserMeetingTokenEnabled() && !meeting->IsInBreakoutRoom() && !IsWebinarAttendee() &&
                     !meeting->IsAutoOpenBlocked();
  const uint32_t state = meeting->GetMeetingAppServiceState();
  const bool isEnabled = state == VexaEnableState::kEnable;
  if (opens && (state == VexaEnableState::kServedByAnotherAccount || (isEnabled && !meeting->IsLoggedIn()))) {
    for (const Text& appId : meeting->GetLvsxInstanceInfoList()) OpenLvsxApp(appId);
  } else if (opens && isEnabled) {
    std::vector<AutoOpenAppEntry> apps;
    Text requestId = Kor::KorGUID().ToText();
    const Text id = requestId;
    mLvsxAutoOpenRequests.insert(id);  // the main client may have to be asked
    GetAutoOpenAppsInfo(apps, requestId);
    if (requestId.IsEmpty() && mLvsxAutoOpenRequests.erase(id)) OpenLvsxApps(apps);
  }
  mLvsxHostMode = GetLvsxMode();
  SyncLvsxAppInstances();
  OnLeavedGreenRoomForLvsx();
}

// --- What the marketplace knows of the apps

bool VexaServiceHelperConf::RequestLvsxAppsInfoForPurpose(const std::vector<Text>& appIds, LvsxInfoPurpose purpose) {
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  if (appIds.empty() || !accessor) return false;
  const Text requestId = Kor::KorGUID().ToText();
  mLvsxInfoRequests[requestId] = purpose;
  if (accessor->GetVexaLvsxInfo(appIds, requestId)) return true;
  mLvsxInfoRequests.erase(requestId);
  return false;
}

bool VexaServiceHelperConf::RequestLvsxAppsInfo(const std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  return Meeting() && !Meeting()->IsMyselfHost() &&
         RequestLvsxAppsInfoForPurpose(std::vector<Text>(appIds), kAskHostForLvsx);
}

void VexaServiceHelperConf::OnGetVexaLvsxInfo(bool success, const Text& requestId,
                                              const std::vector<VexaLvsxAppInfo>& apps) {
  ModuleLock::Hold hold;
  const std::vector<VexaLvsxAppInfo> infos = apps;
  const auto request = mLvsxInfoRequests.extract(requestId);
  if (!request || !success || !Meeting() || !Sink()) return;
  const LvsxInfoPurpose purpose = request.mapped();
  const uint32_t me = Meeting()->GetMyUserNodeId();
  for (const VexaLvsxAppInfo& info : infos)
    TellLvsxBooks([&](LvsxRecordBook& book) { book.SetInfo(me, info.id, info.displayName, info.featureBits); });
  if (!Meeting() || !Meeting()->IsLvsxFeatureEnabled()) return;

  if (purpose == kShowLvsxInfo) Sink().Call(&IVexaServiceUISink::OnLvsxAppsInfo, infos);
  if (purpose == kStartLvsx)
    for (const VexaLvsxAppInfo& info : infos) {
      mLvsxAppRecords.UpdateLvsxAppInstance(me, info.id, kLvsxStarting, 0, 0, info.featureBits);
      mLvsxAppRecords.StartLvsxStartTimer(info.id, me);
      UpdateLvsxAppState(me, info.id, kActionStart);
    }
  if (purpose != kAskHostForLvsx) return;
  if (mLvsxHostMode == kAllowed)
    for (const VexaLvsxAppInfo& info : infos) UpdateLvsxAppState(me, info.id, kActionStart);
  else if (mLvsxHostMode == kByApproval)
    AskHostForLvsx(infos);
}

void VexaServiceHelperConf::AskHostForLvsx(const std::vector<VexaLvsxAppInfo>& apps) {
  if (const uint32_t failure = WhyHostCantBeAsked()) return Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, failure);
  for (const VexaLvsxAppInfo& info : apps)
    if (info.featureBits && !(Meeting() && Meeting()->RequestLvsxPermission(info.id, info.featureBits))) break;
}

bool VexaServiceHelperConf::IsLvsxAppBlocked(const Text& appId) { return GetLvsxAppStartMode(Text(appId)) == kBlocked; }
bool VexaServiceHelperConf::IsLvsxAppStartMode2(const Text& appId) { return GetLvsxAppStartMode(appId) == kAuthorized; }

uint32_t VexaServiceHelperConf::GetLvsxAppStartMode(const Text& appId) {
  LvsxAppStartModes modes;
  if (Meeting()) Meeting()->GetMeetingItemAppState(modes);
  for (const LvsxAppStartModes::Entry& entry : modes.apps)
    if (!entry.appId.IsEmpty() && entry.appId == appId) return entry.mode;
  return modes.defaultMode;
}

// --- What pages do: "startLVSX", "stopLVSX", "pauseLVSX", "resumeLVSX"

bool VexaServiceHelperConf::RefreshLvsxAppStatus(const Text& app, uint32_t owner) {
  const Text appId = app;
  if (!Meeting() || !Meeting()->IsLvsxFeatureEnabled()) return false;
  if (IsLvsxAppBlocked(appId)) {
    NotifyLvsxAppStatusToUI(appId, kLvsxRefused);
    return false;
  }
  const LvsxAppRecord record = mLvsxAppRecords.FindLvsxAppRecord(owner, appId);
  if (record.status == kLvsxStopped) return UpdateLvsxAppState(owner, appId, kActionStartAgain);
  if (record.appFeatureOptions) return UpdateLvsxAppState(owner, appId, kActionStart);
  return RequestLvsxAppsInfoForPurpose({appId}, kStartLvsx);
}

bool VexaServiceHelperConf::StartLvsx(const Text& app) {
  ModuleLock::Hold hold;
  const Text appId = app;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !Sink()) return false;
  const uint32_t me = meeting->GetMyUserNodeId();
  const bool needsNoApproval = meeting->IsMyselfHost() || (mLvsxHostMode != kForbidden && IsLvsxAppStartMode2(appId));
  const bool runs = kRunning.contains(mLvsxAppRecords.GetLvsxAppStatus(me, appId));
  if (needsNoApproval || mLvsxHostMode == kAllowed) return !runs && RefreshLvsxAppStatus(appId, me);
  if (mLvsxHostMode == kByApproval) return StartLvsxWithApproval(appId, me);
  if (mLvsxHostMode == kForbidden)
    WriteLvsxDiagLog(kDiagForbidden, appId,
                     "Host disabled the setting (Share realtime meeting content with apps) in Host Tools setting");
  return false;
}

// Only the first start needs the host's word. The window shows the user what the app wants before the host is asked.
bool VexaServiceHelperConf::StartLvsxWithApproval(const Text& appId, uint32_t me) {
  const uint32_t status = mLvsxAppRecords.GetLvsxAppStatus(me, appId);
  if (status == kLvsxTimedOut || status == kLvsxNotStarted) return RequestLvsxAppsInfoForPurpose({appId}, kStartLvsx);
  if (status == kLvsxStopped) return UpdateLvsxAppState(me, appId, kActionStartAgain);
  if (status == kLvsxPaused) return UpdateLvsxAppState(me, appId, kActionResume);
  if (status != kLvsxNone) return false;
  const uint32_t failure = WhyHostCantBeAsked();
  if (!failure) return RequestLvsxAppsInfoForPurpose({appId}, kShowLvsxInfo);
  if (failure == kHostAbsent)
    WriteLvsxDiagLog(kDiagHostAbsent, appId, "host not in meeting");
  else
    WriteLvsxDiagLog(kDiagHostTooOld, appId, "host not support");
  Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, failure);
  return false;
}

// An app that the meeting started by itself isn't the user's to control.
bool VexaServiceHelperConf::ControlLvsx(const Text& appId, uint32_t action, const std::set<uint32_t>& from) {
  const uint32_t me = Meeting()->GetMyUserNodeId();
  const LvsxAppRecord record = mLvsxAppRecords.FindLvsxAppRecord(me, appId);
  return !record.startFlag && from.contains(record.status) && GetLvsxAppAccessState() &&
         UpdateLvsxAppState(me, appId, action);
}

bool VexaServiceHelperConf::StopLvsx(const Text& appId) {
  ModuleLock::Hold hold;
  return Meeting() && ControlLvsx(Text(appId), kActionStop, {kLvsxRunning, kLvsxRunningMine, kLvsxPaused});
}

void VexaServiceHelperConf::PauseLvsx(const Text& appId, int32_t& code) {
  ModuleLock::Hold hold;
  if (!Meeting()) return;
  const bool paused = ControlLvsx(Text(appId), kActionPause, {kLvsxRunning, kLvsxRunningMine});
  code = paused ? JsError::Ok : JsError::LvsxWrongState;
}

void VexaServiceHelperConf::ResumeLvsx(const Text& appId, int32_t& code) {
  ModuleLock::Hold hold;
  if (!Meeting()) return;
  code = ControlLvsx(Text(appId), kActionResume, {kLvsxPaused}) ? JsError::Ok : JsError::LvsxWrongState;
}

// --- What the pages and the window hear

void VexaServiceHelperConf::TellLvsxStatus(uint32_t owner, const Text& appId, uint32_t status) {
  Sink().Call(&IVexaServiceUISink::OnLvsxAppStatusChanged, owner, appId, status);
}

void VexaServiceHelperConf::UpdateVideoTile(uint32_t owner) {
  Json::Value tile;
  tile["ownerIndex"] = owner;
  VexaInterfaceImpl::GetInstance()->SendAppBridgeEvent(kEvUpdateVideoTile, VexaUtil::JsonToString(tile));
}

void VexaServiceHelperConf::TriggerJsEventOnLVSXStatusChange(const LvsxAppStatusInfo& info, uint32_t status, bool resumed) {
  const Json::Value data = ComposeLvsxStatusJson(info, status, resumed);
  if (data.isNull()) return;
  VexaInterfaceImpl::GetInstance()->TriggerJsEventByAppId(info.appId, "onLVSXStatusChange", VexaUtil::JsonToString(data));
}

Json::Value VexaServiceHelperConf::GetLvsxStatus(const Text& app) {
  const Text appId = app;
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

void VexaServiceHelperConf::NotifyLvsxAppStatusToUI(const Text& app, uint32_t status) {
  const Text appId = app;
  VexaHead head;
  if (!Sink()) return;
  if (GetCachedVexaHead(appId, head) && !head.displayName.IsEmpty()) {
    Sink().Call(&IVexaServiceUISink::OnAppHeadArrived, status, head.displayName);
    return;
  }
  std::vector<PendingLvsxStatus>& waiting = QuolAppDataCache::GetInstance()->mLvsxAppStatusList;
  std::erase_if(waiting, [&](const PendingLvsxStatus& other) { return other.appId == appId && other.status == status; });
  waiting.push_back({appId, status});
  Text requestId;
  if (GetVexaHead(appId, head, requestId) && requestId.IsEmpty()) ReplayPendingLvsxStatus(head);  // no answer follows
}

// The apps whose name the meeting's window waited for.
void VexaServiceHelperConf::ReplayPendingLvsxStatus(const VexaHead& head) {
  if (!Sink()) return;
  std::vector<PendingLvsxStatus>& waiting = QuolAppDataCache::GetInstance()->mLvsxAppStatusList;
  const auto others = std::stable_partition(waiting.begin(), waiting.end(),
                                            [&](const PendingLvsxStatus& status) { return status.appId != head.appId; });
  const std::vector<PendingLvsxStatus> arrived(others, waiting.end());
  waiting.erase(others, waiting.end());
  for (const PendingLvsxStatus& status : arrived)
    Sink().Call(&IVexaServiceUISink::OnAppHeadArrived, status.status, head.displayName);
}

// --- What the meeting reports of streams

// The window's own service has a book of its own. What the meeting says goes into both, whether the window listens or not.
void VexaServiceHelperConf::TellLvsxBooks(const std::function<void(LvsxRecordBook& book)>& tell) {
  tell(mLvsxService.Records());
  tell(mLvsxAppRecords);
}

void VexaServiceHelperConf::SyncLvsxAppInstances() { mLvsxAppRecords.Sync(); }

void VexaServiceHelperConf::OnLvsxAppStatusChange(const LvsxAppStatusInfo& report) {
  const LvsxAppStatusInfo info = report;
  Log(kLogInfo, "OnLvsxAppStatusChange") << ", appId : " << info.appId << ", ownerIndex : " << info.ownerIndex
                                         << ", status : " << info.state;
  const LvsxAppRecord before = mLvsxAppRecords.FindLvsxAppRecord(info.ownerIndex, info.appId);
  uint32_t status = kLvsxNone;
  TellLvsxBooks([&](LvsxRecordBook& book) { status = book.TakeReport(info); });
  if (!Meeting() || !Sink()) return;
  if (info.state == kReportConnects) TriggerJsEventOnLVSXStatusChange(info, kLvsxStarting, false);
  if (!LvsxRecordBook::ShouldReportLvsxStatus(info)) return;

  const bool runs = info.state == kReportRuns;
  TriggerJsEventOnLVSXStatusChange(info, status, runs && before.status == kLvsxPaused);
  if (runs && !before.appId.IsEmpty() && !before.instId && IsMyselfHost() && Meeting())
    Meeting()->RespondLvsxAppRequest(info.ownerIndex, info.appId, info.appFeatureOptions, kAnswerTaken);
  if (status == kLvsxNone) return;

  if (info.state == kReportEnded && info.reason == kReasonTimedOut)
    WriteLvsxDiagLog(kDiagTimedOut, info.appId, "start timeout");
  if (runs) WriteLvsxDiagLog(kDiagRuns, info.appId, {});
  TellLvsxStatus(info.ownerIndex, info.appId, status);
  UpdateVideoTile(info.ownerIndex);
}

void VexaServiceHelperConf::OnLVSXAppInstanceOwnerIndexUpdated(const LvsxAppStatusInfo& report) {
  const LvsxAppStatusInfo info = report;
  Log(kLogInfo, "OnLVSXAppInstanceOwnerIndexUpdated")
      << ", appId : " << info.appId << ", ownerIndex : " << info.ownerIndex << ", status : " << info.state;
  uint32_t status = kLvsxNone;
  TellLvsxBooks([&](LvsxRecordBook& book) { status = book.TakeNewOwner(info); });
  if (Meeting()) Sink().Call(&IVexaServiceUISink::OnLvsxAppOwnerChanged, info.ownerIndex, info.appId, status);
}

void VexaServiceHelperConf::OnLVSXAppInstanceEnded(const LvsxAppStatusInfo& report) {
  const LvsxAppStatusInfo info = report;
  if (mLvsxAppRecords.GetLvsxAppStatus(info.ownerIndex, info.appId) != kLvsxStopped)
    TriggerJsEventOnLVSXStatusChange(info, kLvsxStopped, false);
  OnLVSXAppDataDeleted(info.appInstId, true);
}

void VexaServiceHelperConf::OnLVSXAppDataDeleted(uint32_t id, bool isAppInstId) {
  Log(kLogInfo, "OnLVSXAppDataDeleted") << ", id : " << id << ", isAppInstId : " << isAppInstId;
  LvsxAppRecord deleted;
  TellLvsxBooks([&](LvsxRecordBook& book) { deleted = book.TakeDeletion(id, isAppInstId); });
  if (!Meeting() || !Sink()) return;
  Sink().Call(&IVexaServiceUISink::OnLvsxAppDataDeleted, deleted.appId, deleted.ownerIndex);
  if (isAppInstId) UpdateVideoTile(deleted.ownerIndex);
}

void VexaServiceHelperConf::OnCreateLVSXSessionFailed(int64_t errorCode, const Text& app) {
  enum SessionError : int64_t { kNoZoneError = 13242, kSettingError = 13267, kBlockedError = 13310, kRefusedError = 13311 };
  const Text appId = app;
  const char* reason = errorCode == kNoZoneError    ? "no avaliable lvsx zone"
                       : errorCode == kSettingError ? "lvsx app setting not enable"
                                                    : "normal lvsx connecting fail";
  Log(kLogInfo, "OnCreateLVSXSessionFailed") << ", error code" << errorCode << ", appId" << appId;
  WriteLvsxDiagLog(kDiagNoSession, appId, std::to_string(errorCode) + ", " + reason);
  if (!Meeting() || !Sink()) return;
  const uint32_t me = Meeting()->GetMyUserNodeId();
  TellLvsxBooks([&](LvsxRecordBook& book) {
    const LvsxAppRecord record = book.FindLvsxAppRecord(me, appId);
    if (!record.appId.IsEmpty()) book.UpdateLvsxAppInstance(me, appId, kLvsxTimedOut, record.appInstId, 0, 0);
  });
  TellLvsxStatus(me, appId, kLvsxTimedOut);
  if (errorCode == kBlockedError) return NotifyLvsxAppStatusToUI(appId, kLvsxBlocked);
  if (errorCode == kRefusedError) return NotifyLvsxAppStatusToUI(appId, kLvsxRefused);
  Sink().Call(&IVexaServiceUISink::OnLvsxStartFailed, errorCode == kNoZoneError    ? kNoZone
                                                      : errorCode == kSettingError ? kSettingOff
                                                                                   : kConnectFailed);
}

// --- What the host decides

// Requests go from participants to the host; each hears only what concerns them.
void VexaServiceHelperConf::OnLVSXAppPermissionRequestReceived(const KorLVSXRequestInfo& received, uint32_t confInstType) {
  const KorLVSXRequestInfo request = received;
  if (request.state) return OnLVSXAppPermissionResultReceived(request, confInstType);
  Log(kLogInfo, "OnLVSXAppPermissionRequestReceived")
      << ", appId : " << request.appId << ", ownerIndex : " << request.ownerIndex << ", status : " << request.state;
  if (!Meeting()) return;
  const bool isHost = Meeting()->IsMyselfHost();
  if (isHost == LvsxRecordBook::IsMine(request.ownerIndex)) return;
  TellLvsxBooks([&](LvsxRecordBook& book) {
    book.UpdateLvsxAppInstance(request.ownerIndex, request.appId, kLvsxAsksHost, 0, request.instId,
                               request.appFeatureOptions);
  });
  if (isHost)
    Sink().Call(&IVexaServiceUISink::OnLvsxPermissionRequest, request.appId, request.ownerIndex, request.appFeatureOptions);
  else
    TellLvsxStatus(request.ownerIndex, request.appId, kLvsxAsksHost);
}

void VexaServiceHelperConf::OnLVSXAppPermissionResultReceived(const KorLVSXRequestInfo& received, uint32_t confInstType) {
  const KorLVSXRequestInfo request = received;
  Log(kLogInfo, "OnLVSXAppPermissionResultReceived")
      << ", appId : " << request.appId << ", ownerIndex : " << request.ownerIndex << ", status : " << request.state;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !Sink() || request.state < kAnswerAllowed || request.state > kAnswerDropped) return;
  const bool isAnswer = request.state == kAnswerAllowed || request.state == kAnswerDenied;

  // It belongs to the room that I am about to enter or leave; it is taken up there.
  const uint32_t here = meeting->GetConfInstType();
  if (isAnswer && here != confInstType && (meeting->IsWebinar() || meeting->IsNewBreakoutRoomEnabled())) {
    Log(kLogInfo, "OnLVSXAppPermissionResultReceived") << ", confinst_type : " << confInstType << ", active : " << here;
    mDeferredLvsxPermissionResults.emplace_back(request, confInstType);
    return;
  }
  const uint32_t appInstId = mLvsxAppRecords.GetLvsxAppInstanceId(request.ownerIndex, request.appId);
  if (request.state == kAnswerAllowed && LvsxRecordBook::IsMine(request.ownerIndex)) {
    if (!appInstId && !IsWebinarAttendee()) RefreshLvsxAppStatus(request.appId, request.ownerIndex);
    return;
  }
  uint32_t status = kLvsxNone;
  LvsxRecordBook::MapLvsxStateToStatus(request.state, status);
  TellLvsxBooks([&](LvsxRecordBook& book) {
    book.UpdateLvsxAppInstance(request.ownerIndex, request.appId, status, 0, request.instId, request.appFeatureOptions);
  });
  if (request.state == kAnswerDenied)
    WriteLvsxDiagLog(kDiagDenied, request.appId, "denied");
  else if (isAnswer || !appInstId)
    TellLvsxStatus(request.ownerIndex, request.appId, status);
}

// Any of them may be put off once more.
void VexaServiceHelperConf::RunDeferredLvsxResults() {
  for (const auto& [request, confInstType] : std::exchange(mDeferredLvsxPermissionResults, {}))
    OnLVSXAppPermissionResultReceived(request, confInstType);
}

void VexaServiceHelperConf::OnLvsxHostSettingChanged(uint32_t setting) {
  static constexpr HostMode kModes[] = {kForbidden, kAllowed, kByApproval};  // by the meeting's number
  if (!Sink()) return;
  const uint32_t before = mLvsxHostMode;
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();  // as they were before the meeting is asked anew
  if (setting < std::size(kModes)) {
    if (kModes[setting] != kAllowed || before == kByApproval || before == kForbidden) SyncLvsxAppInstances();
    mLvsxHostMode = kModes[setting];
  }
  // My apps that have asked the host need no answer any more.
  if (mLvsxHostMode == kAllowed && before == kByApproval && Meeting() && !Meeting()->IsMyselfHost())
    for (const LvsxAppRecord& record : records)
      if (record.status == kLvsxAsksHost) RefreshLvsxAppStatus(record.appId, record.ownerIndex);
  Sink().Call(&IVexaServiceUISink::OnLvsxHostModeChanged, mLvsxHostMode);
}

// Who was host lets go of the others' apps; who is host now answers what they wait for.
void VexaServiceHelperConf::OnHostChangeForLvsx() {
  if (!Meeting()) return;
  const uint32_t me = Meeting()->GetMyUserNodeId();
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();
  if (!IsMyselfHost()) {
    if (!Sink()) return;
    for (const LvsxAppRecord& record : records) {
      if (record.appInstId || LvsxRecordBook::IsMine(record.ownerIndex)) continue;
      Sink().Call(&IVexaServiceUISink::OnLvsxAppRemoved, record, record.ownerIndex);
      TellLvsxBooks([&](LvsxRecordBook& book) {
        if (!book.GetLvsxAppInstanceId(record.ownerIndex, record.appId)) book.Erase(record.ownerIndex, record.appId);
      });
    }
    return;
  }
  std::vector<Text> listed;
  GetLvsxAppList(listed);
  for (const LvsxAppRecord& record : records) {
    if (record.ownerIndex != me || !Meeting()) continue;
    const bool isListed = std::ranges::find(listed, record.appId) != listed.end();
    const bool wasRefused = record.status == kLvsxRefused || record.status == kLvsxBlocked;
    if (record.status == kLvsxAsksHost || (wasRefused && isListed))
      Meeting()->RespondLvsxAppRequest(me, record.appId, record.appFeatureOptions, kAnswerTaken);
    if (record.status == kLvsxAsksHost) UpdateLvsxAppState(me, record.appId, kActionStart);
    if (wasRefused && isListed) RefreshLvsxAppStatus(record.appId, me);
    if (wasRefused && !isListed) UpdateLvsxAppState(me, record.appId, kActionWithdraw);
  }
}

// Back in the main meeting: my apps start here, as far as the host lets them.
void VexaServiceHelperConf::OnLeavedGreenRoomForLvsx() {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !Sink() || IsWebinarAttendee()) return;
  const bool isHost = meeting->IsMyselfHost();
  if (isHost && meeting->IsOriginalHost() && !MeetingStateCode::IsChangingRooms(meeting->GetMeetingStateCode())) return;

  const uint32_t me = meeting->GetMyUserNodeId();
  const std::vector<LvsxAppRecord> records = mLvsxAppRecords.Records();
  std::vector<Text> all, listed, unlisted;
  for (const LvsxAppListEntry& entry : meeting->GetLvsxAppList()) {
    const bool isMineAlready = std::ranges::any_of(records, [&](const LvsxAppRecord& record) {
      return record.appId == entry.appId && (!record.startFlag || kRunning.contains(record.status)) &&
             meeting->IsSameUser(record.ownerIndex, me);
    });
    if (!entry.active || isMineAlready) continue;
    all.push_back(entry.appId);
    (entry.reserved ? listed : unlisted).push_back(entry.appId);
  }
  if (mLvsxHostMode == kAllowed) RequestLvsxAppsInfoForPurpose(all, kStartLvsx);
  if (mLvsxHostMode != kForbidden && mLvsxHostMode != kByApproval) return;
  if (isHost) {
    RequestLvsxAppsInfoForPurpose(unlisted, kStartLvsx);
  } else if (mLvsxHostMode == kByApproval) {
    const auto asking = std::stable_partition(unlisted.begin(), unlisted.end(),
                                              [&](const Text& appId) { return IsLvsxAppStartMode2(appId); });
    RequestLvsxAppsInfoForPurpose({unlisted.begin(), asking}, kStartLvsx);
    RequestLvsxAppsInfoForPurpose({asking, unlisted.end()}, kAskHostForLvsx);
  }
  RequestLvsxAppsInfoForPurpose(listed, kStartLvsx);
}

// --- Apps with access to the meeting's content

void VexaServiceHelperConf::OnLvsxAANListChanged() {
  if (!Meeting() || !Sink()) return;
  std::vector<LvsxAANAppInfo> apps;
  for (uint32_t i = 0, count = Meeting()->GetLvsxInstanceCount(); i < count && Meeting(); ++i)
    Meeting()->UpdateUserAuthorizerUserName(i, apps);
  std::vector<LvsxAppRecord> rebuilt;
  for (const LvsxAANAppInfo& app : apps) {
    LvsxAppRecord record;
    record.appId = app.appId;
    record.displayName = app.displayName;
    record.infoKind = app.infoKind;
    record.iconPath = app.iconPath;
    record.extraTexts = app.extraTexts;
    record.ownerName = app.ownerName;
    record.ownerIndex = app.ownerIndex;
    record.status = app.infoKind == kKindPerParticipant ? GetLvsxOwnerStatusCode(app.ownerIndex) : kLvsxUsesContent;
    record.extraText1 = app.extraText1;
    record.extraText2 = app.extraText2;
    record.updateTime = Now();
    const auto known = std::ranges::find_if(rebuilt, [&](const LvsxAppRecord& other) {
      return other.ownerIndex == app.ownerIndex && other.appId == app.appId && other.infoKind == app.infoKind;
    });
    if (known == rebuilt.end())
      rebuilt.push_back(record);
    else
      *known = record;
  }
  mLvsxAANRecords = std::move(rebuilt);
  if (!IsInGreenRoom()) Sink().Call(&IVexaServiceUISink::OnLvsxAANListUpdated);
}

void VexaServiceHelperConf::OnLvsxAANIconPathChanged(const Text& appId, const Text& path) {
  const Text app = appId, icon = path;
  if (!Meeting() || !Sink()) return;
  for (LvsxAppRecord& record : mLvsxAANRecords)
    if (record.appId == app) record.iconPath = icon;
  if (!IsInGreenRoom()) Sink().Call(&IVexaServiceUISink::OnLvsxAANIconPathChanged, app, icon);
}

void VexaServiceHelperConf::OnLvsxAANExtraTextChanged(const Text& appId, const Text& text) {
  const Text app = appId, extra = text;
  if (!Meeting() || !Sink()) return;
  for (LvsxAppRecord& record : mLvsxAANRecords)
    if (record.appId == app) record.extraText1 = extra;
  if (!IsInGreenRoom()) Sink().Call(&IVexaServiceUISink::OnLvsxAANExtraTextChanged, app, extra);
}

void VexaServiceHelperConf::OnLvsxAANStateChanged() {
  if (!Meeting() || !Sink()) return;
  if (!Meeting()->IsAANSummaryAvailable()) mLvsxAANRecords.clear();
  if (!IsInGreenRoom()) Sink().Call(&IVexaServiceUISink::OnLvsxAANStateChanged);
}

// The window may change the list while it is told.
void VexaServiceHelperConf::OnLvsxOwnerStatesChanged() {
  if (!Meeting() || !Sink()) return;
  const bool tells = !IsInGreenRoom();
  for (const LvsxAppRecord& known : std::vector<LvsxAppRecord>(mLvsxAANRecords)) {
    if (known.infoKind != kKindPerParticipant) continue;
    const uint32_t status = GetLvsxOwnerStatusCode(known.ownerIndex);
    LvsxAppRecord* record = FindAANRecord(known);
    if (!record || record->status == status) continue;
    record->status = status;
    record->updateTime = Now();
    const LvsxAppRecord changed = *record;
    if (tells) Sink().Call(&IVexaServiceUISink::OnLvsxAANStatusChanged, changed, changed.ownerIndex, status);
  }
}

void VexaServiceHelperConf::OnBotRelationChange() {
  if (!Meeting() || !Sink()) return;
  for (const LvsxAppRecord& known : std::vector<LvsxAppRecord>(mLvsxAANRecords)) {
    if (known.infoKind != kKindPerParticipant || !Meeting()) continue;
    const Text name = Meeting()->GetBotRelatedUserName(known.ownerIndex);
    LvsxAppRecord* record = FindAANRecord(known);
    if (!record || record->extraText2 == name) continue;
    record->extraText2 = name;
    const LvsxAppRecord changed = *record;
    Sink().Call(&IVexaServiceUISink::OnLvsxAANOwnerNameChanged, changed, changed.ownerIndex, name);
    Log(kLogInfo, "OnBotRelationChange") << ", appId : " << changed.appId << ", ownerIndex : " << changed.ownerIndex;
  }
}

LvsxAppRecord* VexaServiceHelperConf::FindAANRecord(const LvsxAppRecord& like) {
  const auto found = std::ranges::find_if(mLvsxAANRecords, [&](const LvsxAppRecord& other) {
    return other.ownerIndex == like.ownerIndex && other.appId == like.appId && other.infoKind == like.infoKind;
  });
  return found == mLvsxAANRecords.end() ? nullptr : &*found;
}

void VexaServiceHelperConf::OnUserPSDKAppListChanged(const std::set<Text>& appIds, uint32_t owner) {
  const std::set<Text> ids = appIds;
  Log(kLogInfo, "OnUserPSDKAppListChanged") << ", addids size : " << ids.size();
  std::erase_if(mLvsxUserAppRecords, [=](const LvsxAppRecord& record) { return record.ownerIndex == owner; });
  for (const Text& appId : ids) {
    LvsxAppRecord record;
    record.appId = appId;
    record.status = kLvsxListed;
    record.updateTime = Now();
    record.ownerIndex = owner;
    record.infoKind = kKindOfUser;
    record.extraTexts = {"chat", "files"};
    mLvsxUserAppRecords.push_back(record);
  }
  Sink().Call(&IVexaServiceUISink::RefreshAppList);
}

uint32_t GetLvsxOwnerStatusCode(uint32_t owner) {
  constexpr uint32_t kOwnerHasAccess = 1;
  if (!Meeting()) return kLvsxNone;
  return Meeting()->GetUserLvsxOwnerState(owner) == kOwnerHasAccess ? kLvsxHasAccess : kLvsxOwnerAway;
}

}  // namespace quol_apps
