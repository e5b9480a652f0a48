// The apps that stream the meeting's media: what their pages and the meeting's window do with them, and what both hear. The
// host decides which of them may start.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <vector>

#include "vExa/core/ModuleLock.h"
#include "vExa/meeting/LvsxServiceHelper.h"
#include "vExa/services/DeferredReports.h"

namespace quol_apps {

class IVexaService;
class IVexaServiceUISink;
struct VexaLvsxAppInfo;

class MediaStreamApps {
 public:
  explicit MediaStreamApps(IVexaService& services) : mServices(services) {}
  MediaStreamApps(const MediaStreamApps&) = delete;

  LvsxRecordBook& Records() { return mLvsxAppRecords; }
  LvsxServiceHelper& WindowService() { return mLvsxService; }  // the window has a book of its own, with this
  void WriteLvsxDiagLog(int32_t code, const Text& appId, const Text& reason) {
    mLvsxService.WriteLvsxDiagLog(code, appId, reason);
  }

  // What pages and the window do. Pausing and resuming answer a code.
  bool IsLvsxAppBlocked(const Text& appId) const;
  bool StartLvsx(Text appId);
  bool StopLvsx(Text appId);
  int32_t PauseLvsx(Text appId);
  int32_t ResumeLvsx(Text appId);
  Json::Value GetLvsxStatus(Text appId);  // for the app's pages: one object for each of its streams
  bool RequestLvsxAppsInfo(std::vector<Text> appIds);
  void OnGetVexaLvsxInfo(bool success, const Text& requestId, std::vector<VexaLvsxAppInfo> apps);

  // With the app's name, for which the window may have to wait.
  void NotifyLvsxAppStatusToUI(Text appId, uint32_t status);
  void ReplayPendingLvsxStatus(const VexaHead& head);

  // My way through the meeting and its rooms.
  void SyncLvsxAppInstances() {  // takes over what the meeting lists now
    TellBooks([](LvsxRecordBook& book) { book.SyncLvsxAppInstances(); });
  }
  void OnArrival();
  void OnLeavedGreenRoomForLvsx();
  void OnRoomLeft(uint32_t confInstType) { mDeferredLvsxPermissionResults.Forget(confInstType); }
  void RunDeferredLvsxResults();

  // What the meeting reports.
  void OnLvsxAppStatusChange(LvsxAppStatusInfo info);
  void OnLVSXAppInstanceOwnerIndexUpdated(LvsxAppStatusInfo info);
  void OnLVSXAppInstanceEnded(LvsxAppStatusInfo info);
  void OnLVSXAppDataDeleted(uint32_t id, bool isAppInstId);
  void OnCreateLVSXSessionFailed(int64_t errorCode, Text appId);
  void OnNewWindow();
  void OnLVSXAppPermissionRequestReceived(KorLVSXRequestInfo request, uint32_t confInstType);
  void OnLVSXAppPermissionResultReceived(KorLVSXRequestInfo request, uint32_t confInstType);
  void OnLvsxHostSettingChanged(uint32_t setting);
  void OnHostChangeForLvsx();

 private:
  enum HostMode : uint32_t { kUnknown = 0, kForbidden = 1, kAllowed = 2, kByApproval = 3 };
  enum class InfoPurpose { Show, AskHost, Start };  // why the marketplace is asked about apps

  HostPtr<IVexaServiceUISink> Sink() const;
  void TellBooks(const std::function<void(LvsxRecordBook& book)>& tell);
  void TellWindow(uint32_t owner, const Text& appId, uint32_t status);
  void TriggerJsEventOnLVSXStatusChange(const LvsxAppStatusInfo& info, uint32_t status, bool resumed);

  bool RequestLvsxAppsInfoForPurpose(const std::vector<Text>& appIds, InfoPurpose purpose);
  void AskHost(const std::vector<VexaLvsxAppInfo>& apps);
  bool RefreshLvsxAppStatus(const Text& appId, uint32_t owner);  // false when no start is under way
  bool StartByApproval(const Text& appId, uint32_t me);
  bool IsPromptOpen(uint32_t owner, const Text& appId);
  bool Control(const Text& appId, uint32_t action, const std::set<uint32_t>& from);
  std::vector<LvsxAppListEntry> ListAppsToStart();
  void TakeHostMode(HostMode mode);
  void LetOthersAppsGo();
  void DecideOnMyApps();

  IVexaService& mServices;
  std::map<Text, InfoPurpose> mLvsxInfoRequests;
  uint32_t mLvsxHostMode = kUnknown;
  DeferredReports<KorLVSXRequestInfo> mDeferredLvsxPermissionResults;
  LvsxRecordBook mLvsxAppRecords{
      {[this] { return static_cast<bool>(Sink()); },
       [this](uint32_t owner, const Text& appId, uint32_t status) { TellWindow(owner, appId, status); }}};
  LvsxServiceHelper mLvsxService;
};

}  // namespace quol_apps
