// What all service helpers have in common: their place in the module, the apps they open, and the events for pages.
#pragma once

#include <json/json.h>

#include <functional>
#include <map>
#include <memory>
#include <set>

#include "vExa/core/SinkSlot.h"
#include "vExa/hosting/AppBridgeEventHandler.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/IVexaService.h"
#include "vExa/services/JsEvents.h"

namespace quol_apps {

class Answered;
class ApiCall;
struct AIGenerateVBResult;
struct AuthResultInfo;

// An app that a room system hands over to this client.
struct VexaTransferredAppInfo {
  Text appId;
  int32_t openPurpose = 0;
  VExaRunningEnv qxcEnv = kMainClientEnv;  // opens here, or with kMeetingEnv in the meeting
  Text targetUrl;
  QHAccessInfo accessInfo;
};

// What each service keeps for its user.
struct ServiceDataOfUser {
  // An open under way: its answer ends it, and finds here how the app was asked for.
  struct PendingOpen {
    OpenAppParam param;
    bool isUnasked = false;
  };

  std::map<Text, PendingOpen> mPendingOpens;  // by request id
  std::map<Text, Text> mInvitations;          // app id -> invitation id
};

class VexaServiceHelper : public IVexaService, protected ServiceDataOfUser {
 public:
  explicit VexaServiceHelper(uint32_t serviceType);
  ~VexaServiceHelper() override;

  // --- Its life
  // What it begins with at the host. The constructors call nobody, so that whoever makes a helper can store it first.
  virtual void Start();
  // Leaves everything through which others find this helper; once more does no harm. Whoever deletes it calls this first,
  // and waits for those who are inside. The destructor of each class begins with it all the same.
  virtual void Retire();
  VExaRunningEnv GetVExaRunningEnv() override;
  void SetVexaUISink(IVexaServiceUISink* sink) override;
  void RemoveVexaUISink() override;
  IVexaServiceUISink* GetVexaUISink() override;
  void SignOff() override;
  bool IsRunningEnvReady() override;
  void RemovePolicyObserver() override;
  bool IsAudioSettingsPolicy(int32_t policyId) override;
  bool IsVideoSettingsPolicy(int32_t policyId) override;
  uint32_t InitVexaService() override;

  // --- Apps, the launcher and the marketplace
  int32_t OpenAppById(const Text& appId, const Text& invitationId, Text& requestId, const Text& auxText) override;
  int32_t OpenApp(const OpenAppParam& param, Text& requestId) override;
  int32_t OpenAppForPurpose12(const Text& appId, Text& requestId) override;
  void SetQHAccessInfo(const QHAccessInfo& info) override;
  void OpenTransferredAppForQH(const VexaTransferredAppInfo& app) override;
  bool GetOpenLauncherParam(const Text& webviewId, OpenLauncherParam& param) override;
  bool GetLauncherContextForEnv(VExaRunningEnv runningEnv, VexaContext& context) override;
  bool RefreshWux(const Text& appId, VexaContext& context, Text& requestId, bool refresh) override;
  bool GetVexaHead(const Text& appId, VexaHead& head, Text& requestId) override;
  bool GetVexaAuthInfo(const VexaStartAuthParam& param, Text& requestId) override;
  bool GetInstallAppsListInfo(std::vector<VexaHead>& known) override;
  bool FetchGlobalNavAppsList() override;
  void DownloadVexaIcon(const VexaHead& head) override;
  bool CheckAppInstallState(const Text& appId, Text& requestId) override;
  bool GetCachedVexaHead(const Text& appId, VexaHead& head) override;
  uint32_t GetWPXAppsListInfoInQueue(const Text& reference, const Text& queue, IWPXAppsListCallback* callback) override;
  bool GetManageUrl(Text& url, Text& requestId) override;
  Text GetUrlForChannel(const Text& channelId) override;
  Text GetDiscoverUrl() override;
  bool GetMarketplacePageUrl(const Text& clientId, std::map<Text, Text>& urls) override;
  void OnGetInstallAppsListInfo(const std::vector<VexaHead>& apps, const Text& pageBody, bool lastPage) override;
  void OnUpdateGlobalNavAppsList(const std::vector<VexaNavAppItem>& apps, const Text& lastBody) override;
  void OnRefreshWUX(uint32_t result) override;
  void OnRefreshingWUX() override;
  void OnGetVexaHead(const Text& requestId, const VexaHead& head) override;
  bool OnGetAppContextDone(const Text& requestId, VExaRunningEnv runningEnv, const VexaContext& context,
                           const Text& meetingToken, int32_t code) override;

  // --- The user's settings
  bool GetKeepAppsOpen(Text& requestId) override;
  bool SetKeepAppsOpen(bool keep, Text& requestId) override;
  bool SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) override;
  bool GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) override;
  bool SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) override;
  bool GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) override;
  bool GetAutoOpenAppsFeature(Text& requestId) override;
  // "setAutoOpenState", once the user has agreed.
  virtual Answered SetAutoOpenState(ApiCall& call, int32_t openType);

  // --- Apps that are open in both processes
  bool IsAppConnected(const Text& appId) override;
  bool GetConnectedAppIds(std::vector<Text>& appIds) override;
  void ResetConnectedAppStatus(const Text& appId) override;
  void SendConfigTransInfo(const Text& appId, const Text& webviewId) override;
  int32_t HandleEndSyncDataApi(const Text& requestId, const J2CAPIInfo& call, JsSdkApiResult& result) override;
  void RemoveRunningAppRecord(const Text& appId, const Text& webviewId) override;
  // The app's last page in `env` has closed, and what is kept for the app there ends with it. Once more does no harm. All
  // environments of a meeting are one place.
  virtual void EndApp(Text appId, VExaRunningEnv env);
  static void EndConnectionOf(Text webviewId, Text appId);  // of a page that is gone; once more does no harm
  // A service has pages in several environments. `own` for a page that is gone.
  static VExaRunningEnv EnvOfPage(const Text& appId, const Text& webviewId, VExaRunningEnv own);
  int32_t TriggerJsEventOnMessage(const J2CAPIInfo& call) override;

  // --- Events for pages
  void TriggerJsEventShareApp(const VexaAppInstanceInfo& instance, bool started) override;
  void TriggerJsEventOnAppPopout(const VexaAppInstanceInfo& instance, const VexaPopoutInfo& popout) override;
  void TriggerJsEventOnExpandApp(const VexaAppInstanceInfo& instance, bool expanded) override;
  void TriggerJsEventOpenCloseApp(const Text& appId, const Text& webviewId, bool opened) override;
  void TriggerJsEventOnUserActionToLauncher(const VexaUserActionInfo& action) override;
  int32_t TriggerJsEventOnUserAction(const VexaUserActionInfo& action, const VexaAppInstanceInfo& instance) override;
  void TriggerJsEventOnRunningContextChange(const Text& appId) override;
  void TriggerJsEventOnThemeModeChange() override;
  void TriggerJsEventOnUserInfoUpdated() override;
  void TriggerJsEventOnMeeting(uint32_t status) override;
  void TriggerJsEventToLauncherApp(const Text& text, const Text& eventName, const Text& eventData,
                                   VExaRunningEnv env) override;
  void TriggerJsEventOnUpgradeRequest(const Text& appId, const Text& text, bool cancelled) override;
  void TriggerJsEventOnMeetingChatSessionInfo(const VexaChatSessionInfo& info) override;
  void TriggerJsEventToMarketPlaceWebview(const Text& webviewId, int32_t action, const Text& appId) override;
  void TriggerJsEventOnAutoOpenStateChange(const Text& appId, bool opens) override;

  // --- Small questions and services
  uint32_t GetAppWebinarValue(const Text& appId) override;
  uint32_t HasAppFeatureOption8(const Text& appId) override;
  bool HasAppFeatureOption16(const Text& appId) override;
  Text GetLaunchTrackingId(const Text& appId) override;
  Text GetShareLink(const Text& appId) override;
  bool IsGuestAccessAvailable() override;
  Text GetEnvUserRecordText() override;
  uint32_t HasCollaborateFeatureOption2(const Text& appId) override;
  bool IsMeetingGuest(VExaRunningEnv runningEnv) override;
  bool IsGuestModeTestingEnabled() override;
  int32_t GetCachedAppFlag(const Text& appId) override;
  bool GetEnvRecordText20(Text& appId) override;
  bool IsLabAppAt24(const Text& appId) override;
  bool CanUseAppFeatureOption4(const Text& appId) override;
  bool SetPersistentVirtualForeground(bool persistent) override;
  bool DeleteVirtualForegroundCustomFile(const Text& name) override;
  uint32_t GetPersistenceLifetime(const Text& word) override;
  Text GetLifetimeName(uint32_t lifetime) override;
  uint32_t IsUserFeatureFlagSet(uint32_t kind) override;
  bool GetRunningAppNumberForWebview(const Text& webviewId, int64_t& number) override;
  bool RegisterAppMessageHandler(int32_t actionId, IAppMessageHandler* handler) override;
  bool UnRegisterAppMessageHandler(IAppMessageHandler* handler) override;
  void SendAppBridgeEvent(int32_t eventId, const Text& payload) override;
  Text GenerateUuid() override;
  void GetMeetingViewStates(std::set<int32_t>& states) override;

  // --- For the rest of the module
  AppBridgeEventHandler& BridgeEvents() { return mAppBridgeEventHandler; }
  void TriggerJsEvent(const Text& eventName, const Text& eventData);  // to the apps of this environment
  void TriggerJsEventOnMyUserContextStatus(const VexaAppInstanceInfo& instance);
  void NotifyMyUserContextChangeToAppInstances(const Text& appId);
  void TriggerJsEventOnMessageToInstance(const Text& appId, const Json::Value& payload, Text& webviewId);
  bool TriggerJsEventOnAuthorized(const AuthResultInfo& result);
  Text ComposeUserActionJson(const Text& appId, const char* action);
  Text ComposeUserInfoJson();

  void CheckUserId(const DeepLinkInfo& link);  // goes on with a deep link, when it is meant for this user
  bool CheckMtgFromCollaborateOrPushApp(const Text& appId, const Text& action);
  // True when nobody has asked for this open, and its answer means that the app stays closed. To be asked before that answer
  // is handed on, which ends the open.
  bool CheckOpenAppResultCode(const Text& requestId, const VexaContext& context) const;
  void ShowAppDetail(const VexaContext& context, VExaRunningEnv runningEnv);
  bool GoToAppDetail(const Text& appId, VExaRunningEnv runningEnv);
  bool IsLauncherApp(const Text& appId);
  // The next deep link into the app takes the invitation along.
  void KeepInvitation(const Text& appId, const Text& invitationId);
  // Keeps it before `open` runs, whose link may come at once, and no longer when that answers false.
  bool OpenWithInvitation(Text appId, Text invitationId, const std::function<bool()>& open);
  Text TakeInvitation(const Text& appId);
  // Was this open under way? It is no longer.
  bool TakePendingOpen(const Text& requestId) { return mPendingOpens.erase(requestId) > 0; }
  // An open that the user has not asked for: CheckOpenAppResultCode looks at its answer.
  void OpenAppUnasked(const OpenAppParam& param);

  void UpdateConnectedAppStatus(const Text& appId, const Text& srcId, const Text& targetId, const Text& curUrl,
                                int32_t state);
  bool GetConnectedAppStatus(const Text& appId, VexaConnectStatus& status);
  int32_t GetConnectedAppState(const Text& appId);
  // The apps that open by themselves, as they are stored. False while they are not known here.
  virtual bool GetAutoOpenRecords(std::vector<AutoOpenAppInfo>& records);
  // The marketplace's answer to GetWPXAppsListInfoInQueue.
  void OnGetWPXAppsListInfoInQueue(const Text& reference, const Text& queue, const std::vector<VexaNavAppItem>& apps);

  void PushEnvRecordToWebService();
  void HandleIpcTriggerJsEvent(const Text& text);
  void HandleConfigTransInfo(const Text& text);

  static bool ParseAIGenerateVB(const Text& json, AIGenerateVBResult& result);
  static void TriggerJsEventOnTextToImage(const AIGenerateVBResult& result);
  static void OnGetMeetingTokenFail(const Text& appId, VExaRunningEnv runningEnv, uint32_t openPurpose);
  static void OnIconDownloaded(Text appId, Text path);

 protected:
  HostPtr<IVexaServiceUISink> Sink() const { return mUISink; }
  VExaRunningEnv Env() const { return mRunningEnv; }
  bool IsBeingOpened(const Text& appId, int32_t purpose) const;  // its context has been asked for

  const uint32_t mVexaServiceEnv;
  const VExaRunningEnv mRunningEnv;
  const uint64_t mFirstMeeting;  // QuolAppDataCache::MeetingSerial: what opened before it was for another service's meeting
  bool mVexaServiceInited = false;
  bool mIsRetired = false;  // may turn true during any call out
  AppBridgeEventHandler mAppBridgeEventHandler;

 private:
  class PolicyDoor;

  bool StartOpen(const OpenAppParam& param, const Text& requestId, bool isUnasked = false);
  bool OpenInPreparedWebview(const Text& requestId, const VexaContext& context, OpenAppParam param);
  bool OfferAppContext(const Text& requestId, const VexaContext& context, const Text& meetingToken,
                       const OpenAppParam& param);

  SinkSlot<IVexaServiceUISink> mUISink;
  std::shared_ptr<PolicyDoor> mPolicyDoor;
  SinkSlot<IWPXAppsListCallback> mWPXAppsListCallback;
};

// The module's delegates, and the helper that serves an environment. Any may be null.
IVexaService* GetVexaServiceHelper(VExaRunningEnv runningEnv);
// In a meeting, or for any other environment: is the main client's meeting running?
bool IsDelegateStateReady(VExaRunningEnv runningEnv);

inline constexpr int32_t kNotifiedLabApp = 20;  // its index among the lab apps; GetEnvRecordText20 gives its id

}  // namespace quol_apps
