// The app-host core: one object per process, through which every call of a page and every event for a page goes.
//
// A `requestId` is the core's id of a waiting call; `call.jsCallId` is the page's own text.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <unordered_map>

#include "vExa/core/DelegateSlot.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/WaitingCalls.h"
#include "vExa/launcher/QuolAppLauncher.h"

class QuolTask;

namespace quol_apps {

class AppMessageHandler;
class IConfAppDelegate;
class IPtAppDelegate;
class IVexaCommonUISink;
class IVexaJSRegister;
class IWebServiceDelegate;
class JsSdkHandlerRegister;
class QuolAppDataCache;
class QuolAppJsSdkHandler;
class QuolAppWebService;
class TaskLoop;
class VexaServiceHelperConf;
class VexaConfAppDelegate;
class VexaPtAppDelegate;
class VexaWebServiceDelegate;
struct JsOpenUrlInfo;
struct VerifyJsConfigInfo;
struct VexaAppListItem;
struct VexaAuthInfo;
struct VexaHead;
struct VexaJsConfigResult;
struct VexaResourceDownloadInfo;

// What the core keeps for the user's pages.
struct CoreDataOfUser {
  struct PendingWebRequest {
    Text jsReqId;
    J2CAPIInfo call;
    uint64_t number = 0;       // in the order in which they were made
    bool isOvertaken = false;  // a "config" after which the page sent another one, whose answer was quicker
  };
  // Long messages that the worker loop has yet to read.
  struct UnreadMessages {
    size_t count = 0;
    size_t bytes = 0;
  };
  struct PendingWebviewEvent {
    Text eventName;
    Text eventData;
  };
  // Events for the page of one app, which has not configured itself yet. An empty id: whatever page of the client's is
  // there.
  struct AwaitedPage {
    Text appId;
    std::deque<PendingWebviewEvent> events;
  };
  struct TokenRetry {
    int32_t retries = 0;
    bool underWay = false;
  };

  std::deque<std::function<void()>> mPostedCalls;  // the first one runs, or is about to
  WaitingCalls mPendingCalls;
  WaitingCalls mPendingEvents;  // each holds its message as `eventData`
  std::unordered_map<Text, PendingWebRequest> mPendingWebRequests;
  std::unordered_map<Text, UnreadMessages> mUnreadMessages;  // by web view
  std::map<Text, AwaitedPage> mPendingWebviewEvents;         // by web view
  std::map<Text, SelectedFileInfo> mSelectedFiles;
  std::map<VexaAppEnvKey, TokenRetry> mPendingTokenRetries;
};

class VexaInterfaceImpl : public IVexaCommonInterface, public QuolAppLauncher, private CoreDataOfUser {
 public:
  // Never null. From the module's shut-down to its next start it answers the closed core, which does nothing.
  static VexaInterfaceImpl* GetInstance();
  ~VexaInterfaceImpl() override;

  // Any of these may be null. The first two are the module's own objects or the host's.
  static IConfAppDelegate* GetConfAppDelegate();
  static IPtAppDelegate* GetPtAppDelegate();
  static IWebServiceDelegate* GetWebServiceDelegate();
  IVexaJSRegister* GetJSRegister() const;
  QuolAppJsSdkHandler* GetJsSdkHandler() const { return mParts.jsSdkHandler.get(); }
  AppMessageHandler* GetAppMessageHandler() const { return mParts.appMessageHandler.get(); }
  QuolAppDataCache* GetDataCache() const { return mDataCache; }
  QuolAppWebService* GetWebService() const { return mWebServiceFacade; }
  IVexaCommonUISink* GetUISink() const { return mUISink; }
  // The helper of the running meeting, as its own class.
  static VexaServiceHelperConf* GetMeetingHelper();
  // Null takes the delegate away. The module never deletes what it is given.
  void SetConfAppDelegate(IConfAppDelegate* delegate);
  void SetPtAppDelegate(IPtAppDelegate* delegate);

  // Another number for each user: it counts up at every sign-off, start and end of the module. Who kept it across a call out
  // and finds another one drops what was for the former user.
  static uint64_t UserSerial();
  // Since this thread came in, during one of its calls out. What it has in hand is the former user's.
  static bool HasUserLeft() { return ModuleLock::AtDoor(UserSerial()) != UserSerial(); }
  // The user signs off, and the meeting goes on: what he has picked and decided there is not the next one's.
  void ForgetUserOfMeeting();

  // --- IVexaCommonInterface
  void SignOff() override;
  void SetServiceGlobalSink(IVexaCommonUISink* sink) override;
  bool JsSdkCall(const JsSdkCallParam& param, const Text& requestId) override;
  void VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, const Text& requestId) override;
  LauncherContextAnswer GetLauncherContextForEnv(VExaRunningEnv env, VexaContext& context, const Text& requestId,
                                                 bool refresh) override;
  bool UpdateLobbyContext(const OpenAppParam& param, const Text& requestId) override;
  bool SetDataCacheText(const Text& appId, VExaRunningEnv env, const Text& text) override;
  void GetRunningAppSize(const Text& appId, const Text& webviewId, VExaRunningEnv env, uint64_t& size) override;
  Text GetPauseMediaScript() override;
  void GetAllowedDomainList(const Text& appId, std::vector<Text>& domains) override;
  void ClearAppStateForEnv(const Text& appId, const Text& webviewId, VExaRunningEnv env) override;
  int GetWebViewContextMenuSetting() override;
  bool IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv env, const Text& url) override;
  Text GetWebSocketAllowListScript(const Text& domainList, const Text& appId, const Text& webviewId,
                                   VExaRunningEnv env) override;
  bool GetCheckHasSoundScript(Text& script, Text& functionName) override;
  bool GetUnregisterServiceWorkersScript(const Text& appId, Text& script) override;
  bool IsUrlAllowedForApp(const Text& appId, const Text& url) override;
  bool IsDomainVerificationNeeded(const Text& appId, const Text& webviewId, VExaRunningEnv env) override;
  bool IsUrlInDomainList(const std::vector<Text>& domains, const Text& url) override;
  int ExtractVexaMtgParam(const std::map<Text, Text>& params, int kind) override;
  void OnGetMyMeetingUserToken(const Text& token, int result, uint32_t requestNumber) override;
  bool RegisterAppMessageHandler(int actionId, IAppMessageHandler* handler) override;
  void UnRegisterAppMessageHandler(IAppMessageHandler* handler) override;
  void SendAppBridgeEvent(int eventId, const Text& payload) override;
  void OnFileSelected(const Text& callId, const std::vector<SelectedFileInfo>& files) override;
  void GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) override;
  void RemoveSelectedFiles(const std::set<Text>& fileIds);
  bool GetAppInLabByIndex(uint32_t index, VexaLabAppInfo& app, VExaRunningEnv env) override;

  // --- The worker loop: tasks run one at a time, first in first out, under the module lock. From any thread.
  void PostTask(std::function<void()> task);

  // --- A call's road
  // A page's call, or what has to stay behind the calls that were posted before. Each begins behind the answer to the one
  // before: a thousand may wait, and long answers would pile up.
  void PostCall(std::function<void()> call);
  // Hands the call to the handlers of its API. It has to wait among the pending calls already.
  void PumpMsg_OnCallJsAPiHandler(const J2CAPIInfo& call, const Text& requestId);
  void PumpMsg_OnSetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result);
  // Delivers a finished reply; the caller removes the pending call.
  void PumpMsg_OnJsCallDone(const Text& requestId, const Text& reply);
  // The marketplace's answer to a check. `errorCode` is what a refused call is answered.
  void OnVerifyJsCall(const Text& requestId, bool success, const JsApiControl& verdict, const Text& extraErrMsg,
                      int32_t errorCode);
  void HandleOnVerifyJsCall(const Text& requestId, bool success, const Text& extraErrMsg, int32_t errorCode);
  // Whether what the marketplace has said since the call or event came allows it, too. That counts as one of its uses.
  bool IsAllowedMeanwhile(const Text& requestId);
  // For the calls that follow from the same address.
  void KeepVerdict(const J2CAPIInfo& call, const JsApiControl& verdict);

  // Null when it does not wait. Its arguments may be a whole picture, which the second form copies.
  WaitingCalls::Call FindPendingJsCall(const Text& requestId) const { return mPendingCalls.Find(requestId); }
  bool GetPendingJsCall(const Text& requestId, J2CAPIInfo& call) const;
  // By the page's own id, for what comes back from a peer that knows no other. The newest one; empty when there is none.
  J2CAPIInfo FindPendingCallOfPage(const Text& jsCallId) const;
  WaitingCalls::Call SetPendingJsCallState(const Text& requestId, uint32_t popup);  // null when it does not wait
  // A marketplace request that a call waits for. Write it before the request is sent.
  void AddPendingWebRequest(const Text& webRequestId, const Text& requestId, const J2CAPIInfo& call);
  bool TakePendingWebRequest(const Text& webRequestId, Text& requestId, J2CAPIInfo& call);

  // --- Checks
  int32_t CheckApiPermission(const Text& appId, const Text& webviewId, VExaRunningEnv env, const Text& name) const;
  JsApiControl::Answer CheckJsCallVerifyCache(const Text& appId, const Text& webviewId, VExaRunningEnv env,
                                              const Text& name);
  bool IsJsCallVerifyNeeded(const J2CAPIInfo& record, bool isEvent, int32_t& kind) const;
  // Once its meeting is over, a page of an app that stays connected is checked as the connected one in the main client:
  // `webviewId` becomes that one's, unless the page has a configuration of its own there.
  bool IsAppConnectedAfterMeeting(const Text& appId, VExaRunningEnv env, Text& webviewId) const;

  // --- Running apps
  VexaRunningAppInfo GetRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) const;
  void UpdateRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env, const VexaRunningAppInfo& record);
  void RemoveRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env);
  void RemoveRunningAppsByWebviewId(const Text& webviewId);
  // The two above end the page too. What comes back for it later asks here first.
  bool IsGone(const PageRef& page) const { return mLivePages.IsGone(page); }
  PageRef PageOf(const Text& appId, const Text& webviewId) {
    return {appId, webviewId, mLivePages.SerialOf(appId, webviewId)};
  }
  void ClearMeetingRunningApps();
  RunningApps& GetRunningApps() { return mRunningApps; }

  // --- Events. Data is JSON text.
  void PumpMsg_OnTriggerJsEvent(const Text& appId, const Text& eventName, const Text& eventData, VExaRunningEnv env);
  void PumpMsg_OnTriggerJsEventByWebviewId(const Text& webviewId, const Text& unused, const Text& eventName,
                                           const Text& eventData);
  // `relay` sends it to the client's other process too.
  void PumpMsg_OnTriggerJsEventBroadcast(const Text& appId, const Text& eventName, const Text& eventData, int relay);
  // Waits for the launcher when none is running.
  void PumpMsg_OnTriggerJsEventToLauncherApp(const Text& appId, const Text& eventName, const Text& eventData,
                                             VExaRunningEnv env);
  int TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData);
  // For one page: no other app in its web view hears it, nor another site to which it has led since it stood at `page.url`.
  void TriggerJsEventToPage(const PageRef& page, const Text& eventName, const Text& eventData);
  void TriggerJsEventByAppId(const Text& appId, const Text& eventName, const Text& eventData);
  int TriggerJsEventToAnApp(const VexaAppInstanceInfo& target, const Text& eventName, const Text& eventData);
  // Goes to the page in that web view, which may still be on its way: then it waits until that page has configured itself.
  void TriggerJsEventOnceConfigured(const Text& webviewId, const Text& eventName, const Text& eventData);
  void GetJsEventTargets(const Text& eventName, VExaRunningEnv env, std::vector<VexaAppInstanceInfo>& targets) const;
  void GetMeetingAppTargets(std::vector<VexaAppInstanceInfo>& targets) const;  // adds to the list
  void NotifyChatAppStatusChange(const Text& appId, const Text& action);
  void SetBoReady(bool ready) { mBoReady = ready; }

  // --- One page of an app, by the context that it was loaded with; null stands for the one that opened last
  PageRights GetPageRights(const Text& appId, const VexaContext* page) const;
  bool GetUnregisterServiceWorkersScript(const Text& appId, const VexaContext* page, Text& script);

  // --- App tokens
  bool RefreshAppToken(const VexaAppEnvKey& key, VExaRunningEnv env);
  // `erase` ends the series of attempts; without it the next heartbeat tries again.
  void ResetTokenRefreshRetry(const Text& appId, bool erase, VExaRunningEnv env);

  // --- Opens
  void PumpMsgOnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context);
  void OnGetAppContextDone(const Text& requestId, VExaRunningEnv env, const VexaContext& context, int32_t disabled,
                           const Text& meetingToken);
  void PumpMsgOnGetLauncherContextDone(const Text& requestId, const VexaContext& context);
  void OnVexaResourceDownloaded(const VexaResourceDownloadInfo& info, bool success);
  // The app that a meeting was opened for. Its running instances survive a sign-off and the meeting's end.
  void SetKeptAppId(const Text& appId) { mKeptAppId = appId; }

  // --- "config"
  void OnVerifyJsConfig(const Text& webRequestId, VerifyJsConfigInfo request, const VexaJsConfigResult& reply,
                        const Text& message, int32_t failureCode);
  void PumpMsg_OnVerifyVexaJsConfig(const Text& webRequestId, const VerifyJsConfigInfo& request,
                                    const VexaJsConfigResult& reply);

  // --- Work that others want done on the worker loop
  void PumpMsg_OnLeavedGreenRoomForLvsx();
  void PumpMsg_OnJoinLeaveGreenRoomOrNewBoForLvsx();
  void PumpMsg_OnCameraSelectChangeInConf();
  void PumpMsg_OnCameraSelectChangeInPt();
  void PumpMsg_HandlePendingSpotlightReq();
  void PumpMsgJoinMeetingAndOpenApp(const VexaJoinNewMeetingInfo& info);
  void PumpMsg_NavigateLauncherUrl(const Text& webviewId, const Text& url);
  void PumpMsg_InstallApp(const VexaAuthInfo& info);
  void PumpMsg_RefreshAppAfterAuthDone(const Text& appId, const Text& webviewId, const Text& url);
  void PumpMsg_DelThumbnailPath(const Text& path);
  void PumpMsg_NotifyOnGetVexaHead(const std::set<Text>& requestIds, const VexaHead& head);
  void NotifyOnGetVexaHead(const std::set<Text>& requestIds, const VexaHead& head);

  // Asks the marketplace about a URL that a page wants opened; its answer finds the call under `webRequestId`.
  bool SendJsOpenUrlRequest(const Text& requestId, const J2CAPIInfo& call, const JsOpenUrlInfo& info,
                            const Text& webRequestId);
  bool RequestLaunchCollaborateOrPushApp(const Text& appId, int kind, int collaborateKind, const Text& action,
                                         const Text& requestId);
  // The result of a call that waited for the meeting token; empty when no such call waits.
  Text OnJsCallMeetingToken(const Text& requestId, const Text& token);

  // The host starts the module, perhaps once more in this process, and ends it. No user's state outlasts either.
  static void Start();
  static void ShutDown();

 private:
  class JsEvent;
  using PendingCall = WaitingCalls::Call;

  // What the core owns, in an order in which the later may use the earlier until its end.
  struct Parts {
    std::unique_ptr<VexaConfAppDelegate> confAppDelegate;
    std::unique_ptr<VexaPtAppDelegate> ptAppDelegate;
    std::unique_ptr<VexaWebServiceDelegate> webServiceDelegate;
    std::unique_ptr<AppMessageHandler> appMessageHandler;
    std::unique_ptr<QuolAppJsSdkHandler> jsSdkHandler;
    std::shared_ptr<QuolTask> heartBeat;
  };

  // Where the checks of an app look: at itself, or at its connected instance in the main client.
  struct CheckScope {
    VExaRunningEnv env;
    Text webviewId;
    bool connected;
  };
  enum class HybridAnswer { NotHybrid, Allowed, Refused };

  VexaInterfaceImpl();
  void Build();
  void Begin();
  void PumpMsg_AppInit();
  void InitHeartBeatTask();
  void RequestMetadataFromPt();
  std::unique_ptr<Parts> TakeParts();
  void EndSession();

  void HeartBeat();
  void DropStaleCalls();
  void AutoRefreshAppToken();
  void DropWhatWaitsForGonePages();

  // A message is read on the thread that brings it, or on the worker loop when that would take long.
  bool ReadLater(const JsSdkCallParam& param, const std::shared_ptr<J2CAPIInfo>& record, const Text& requestId);
  bool TakeMessage(const JsSdkCallParam& param, const std::shared_ptr<J2CAPIInfo>& record, const Text& requestId,
                   bool isOnLoop = false);

  // The ends of JsSdkCall. Each answers the call, or leaves it to somebody who will.
  bool Refuse(const Text& requestId, const J2CAPIInfo& call, int32_t code, const Text& extraErrMsg = {});
  bool Dispatch(const Text& requestId, PendingCall call);
  bool RunUnverified(const Text& requestId, PendingCall call);
  bool RunVerified(const Text& requestId, std::shared_ptr<J2CAPIInfo> call, const CheckScope& scope);
  bool j2cComposeCard(const Text& requestId, PendingCall call);
  bool AnswerLocalConfig(const Text& requestId, const J2CAPIInfo& call);
  void ConfigForLocalJs(const J2CAPIInfo& call);

  void RunNextCall();
  void HandleCallJsApiHandler(const Text& requestId, const JsApiCallInfo& call);
  void OnSetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result);
  void FinishJsCall(const Text& requestId, const JsSdkApiResult& result, const Text& apiName);

  CheckScope ScopeOf(const Text& appId, VExaRunningEnv env, const Text& webviewId) const;
  CheckScope VerdictScopeOf(const J2CAPIInfo& call) const;
  // Whether the page that calls, or that is to have the event, has its app's rights where it stands.
  static bool IsAtOwnAddress(const JsApiCallInfo& call);
  // Under which the marketplace's verdict on the call or event is kept: it has judged the page's address, too.
  static Text VerdictNameOf(const J2CAPIInfo& call);
  static Text VerdictPlaceOf(const Text& appId, const Text& webviewId, const Text& url);  // empty at the app's own address
  void UpdateJsCallVerifyCache(const Text& appId, const Text& webviewId, VExaRunningEnv env, const Text& name,
                               const JsApiControl& verdict);
  // A hybrid app has its own list of names, which holds for its own page. Fills an empty app id.
  HybridAnswer HandleHybridAppJsSdkCall(J2CAPIInfo& call);
  // 0: the answer comes to OnVerifyJsCall.
  int32_t VerifyWithMarketplace(const J2CAPIInfo& record, const CheckScope& scope, const Text& name, const Text& requestId);

  void HandleTriggerJsEvent(const Text& eventName, const Text& eventData, VExaRunningEnv env);
  int SendJsEvent(const VexaAppInstanceInfo& target, JsEvent& event);
  int SendJsEventIn(const Text& webviewId, JsEvent& event);
  // Whether the page may have the event. AskAgain: the marketplace has to say so.
  JsApiControl::Answer JudgeJsEvent(J2CAPIInfo& event, const CheckScope& scope);
  int SendJsEventOnceAllowed(PendingCall event, const CheckScope& scope);
  void PostJsEvent(const J2CAPIInfo& event);
  void AddPendingWebviewEvent(const Text& webviewId, const Text& eventName, const Text& eventData);
  void SendAwaitedEvents(const Text& appId, const Text& webviewId);
  void DropAwaitedEvents(const Text& webviewId);
  void TriggerJsEventToLauncherApp(const Text& eventName, const Text& eventData, VExaRunningEnv env);

  void PrepareLobby(const Text& appId);
  void TrackLabAppOpen(const OpenAppParam& param);
  void TellInstallRequired(VExaRunningEnv env, const VexaContext& context);
  static bool ChecksLaunchMode(const VexaContext& context);
  void OpenAgainInOtherMode(VExaRunningEnv env, const VexaContext& context);
  void ReopenApp(const Text& appId, VExaRunningEnv env);

  void OvertakeFormerConfigs(const PendingWebRequest& answered);
  void StoreJsConfig(const VerifyJsConfigInfo& request, const VexaJsConfigResult& reply,
                     const std::set<Text>& notOnThisDevice);
  JsSdkApiResult AcceptJsConfig(const VerifyJsConfigInfo& request, const VexaJsConfigResult& reply);
  void TellOfConfiguredPage(const VerifyJsConfigInfo& request);
  void OnAppConfiguredItself(const Text& appId, VExaRunningEnv env, const Text& status);
  bool OnLauncherAppVerifyJsConfigDone();
  void OpenAgainForStatus(const Text& appId, bool disagrees);

  // False when the app's head is unknown, or known from a list only.
  bool FindAppRecord(const Text& appId, VexaAppListItem& app) const;

  Parts mParts;
  std::unique_ptr<JsSdkHandlerRegister> mRegister;  // stays: the host may answer a call at any time
  QuolAppWebService* mWebServiceFacade = nullptr;
  QuolAppDataCache* mDataCache = nullptr;
  IVexaCommonUISink* mUISink = nullptr;
  RunningApps mRunningApps;
  LivePages mLivePages;
  uint64_t mWebRequestCount = 0;
  bool mBoReady = false;
  Text mKeptAppId;
  DelegateSlot<IConfAppDelegate> mConfAppDelegate;
  DelegateSlot<IPtAppDelegate> mPtAppDelegate;
  std::unique_ptr<TaskLoop> mLoop;
  bool mClosed = false;  // shut down: nothing begins any more
};

// False without a meeting delegate.
bool IsConfInBreakoutRoom();
Text GetMyBreakoutRoomUUID();  // empty in the main meeting
// A room beside the main meeting, with apps of its own.
bool IsInRoomOfItsOwn(IConfAppDelegate& meeting);
// The main client's user; empty without its delegate.
Text GetCurrentUserIdFromPt();
// The lab app of an environment's user. Index 24 is never reported as enabled.
Text GetLabAppIdByIndex(QuolAppDataCache* dataCache, VExaRunningEnv env, uint32_t index, uint32_t& enabled);
// 0 when the meeting's helper did not take the code, so that the caller reports it itself.
int CheckConfOpenAppResultCode(const Text& openKey, const VexaContext& reply);
Text GetWebviewVersionFromUISink(IVexaCommonUISink* sink, const Text& webviewId, VExaRunningEnv env);
Text GetThemeModeFromUISink(IVexaCommonUISink* sink, VExaRunningEnv env);
Text GetMeetingLauncherUrl(QuolAppDataCache* dataCache, VExaRunningEnv env);
Text ComposeSupportedApisJson(const std::vector<Text>& names);

}  // namespace quol_apps
