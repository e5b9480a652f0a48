// The marketplace's requests: who sends them, and what their replies lead to. Owned by QuolAppWebService.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/JsSdkApiResult.h"
#include "platform/RateLimit.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/WebRequestCollector.h"

namespace KX_webservice {
struct MarketplaceVexaGetAppContext;
struct MarketplaceVexaGetVexaInfo;
struct MarketplaceVexaJsSdkConfig;
struct MarketplaceVexaJsSdkCheck;
struct MarketplaceVexaJsSdkOpenExternal;
struct MarketplaceVexaJsSdkGetSupportedApis;
struct MarketplaceVexaCheckDomain;
struct MarketplaceVexaStartAuth;
struct MarketplaceVexaLauncherToken;
struct MarketplaceVexaLaunchCollaborateOrPushApp;
struct MarketplaceVexaMeetingAttr;
struct MarketplaceVexaCheckInstalled;
struct MarketplaceVexaStartContextCheck;
struct MarketplaceVexaJsSdkComposeCard;
struct MarketplaceVexaGetInstallAppsListInfo;
struct MarketplaceVexaGetCollaborativeAppsListInfo;
struct MarketplaceVexaGetWPXAppsListInfoInQueue;
struct MarketplaceVexaReportShareMyEmailResult;
struct MarketplaceVexaGetParticipantSharedEmail;
struct MarketplaceVexaGetInstalledAppsMetadata;
struct MarketplaceVexaGetToast;
struct MarketplaceVexaUpgradeRequestMeta;
struct MarketplaceVexaUpgradeRequest;
struct MarketplaceVexaGetVexaLvsxInfo;
struct MarketplaceVexaGetGlobalNavAppsListInfo;
}  // namespace KX_webservice

namespace quol_apps {

// The ids of all page APIs that this client knows: decimal words of 63 bits each, joined by ",".
Text EncodeIdSet();

struct JsComposeCardInfo;
struct JsApiControl;
struct VerifyJsConfigInfo;
struct VerifyUrlInfo;
struct VexaAppListItem;
struct VexaContext;
struct VexaNavAppItem;

class VexaWebApiAccessor : public WebRequestCollector {
 public:
  VexaWebApiAccessor();
  ~VexaWebApiAccessor() override;

  // A request with what every sender fills in alike. MarketplaceRequests.h has the types.
  template <class Request>
  static std::unique_ptr<Request> NewRequest(const Text& appId, VExaRunningEnv env, int32_t tokenKinds) {
    auto request = std::make_unique<Request>();
    request->mAppId = appId;
    request->mRunningEnv = env;
    request->mTokenKinds = tokenKinds;
    request->mWebviewVersion = GetWebviewVersionInUse({}, env);
    return request;
  }

  // True for the launcher app of the environment, and for ids that begin with its id.
  static bool IsLauncherApp(const Text& appId, VExaRunningEnv env);
  // The launcher's own token for the launcher app, the app's token for every other.
  static int32_t TokenKindOf(const Text& appId, VExaRunningEnv env);
  static Text GetWebviewVersionInUse(const Text& webviewId, VExaRunningEnv env);

  const Text& GetIdSet() const { return mIdSet; }
  // Called when the core is built and when a service helper starts.
  void InitCheckJsApiRateLimiter();

  // Asks the marketplace whether a page's call or event may go on. 0: the answer comes to VexaInterfaceImpl::OnVerifyJsCall
  // under `requestId`. 10001: an input is missing.
  int32_t VerifyJsCall(const Text& appId, VExaRunningEnv env, const Text& currentUrl, const Text& apiName, const Text& data,
                       const Text& jsCallId, const Text& requestId);
  // It needs no check, but those of its API that came before may still wait for theirs. False: none does.
  bool StandBehindChecks(const Text& appId, VExaRunningEnv env, const Text& currentUrl, const Text& apiName,
                         const Text& requestId);

  // These answer the JS call that was recorded under `guid` with VexaInterfaceImpl::AddPendingWebRequest. False: not sent.
  bool VerifyVexaJsConfig(const VerifyJsConfigInfo& info, const Text& guid);
  bool JsOpenUrlRequest(const JsOpenUrlInfo& info, const Text& guid);
  bool JsGetSupportedApisRequest(const JsReqBaseInfo& info, const Text& guid);
  bool JsComposeCardRequest(const JsComposeCardInfo& info, const Text& guid);

  // The state of an app goes to the environment's service UI sink under callerKey, or under guid when that is empty.
  bool CheckAppInstallState(const Text& meetingToken, const Text& callerKey, const Text& appId, VExaRunningEnv env,
                            const Text& guid);
  static void TellInstallState(VExaRunningEnv env, const VexaInstallStateInfo& state, const Text& appId, const Text& key);
  // The lists come page by page. True also when one is on its way already.
  bool GetInstallAppsListInfo(VExaRunningEnv env, const Text& pageToken);
  bool GetCollaborativeAppsListInfo(VExaRunningEnv env, const Text& pageToken);
  bool FetchGlobalNavAppsList(VExaRunningEnv env, const Text& pageToken, std::shared_ptr<std::vector<VexaNavAppItem>> items);
  // The answer goes to VexaServiceHelperConf::OnGetVexaLvsxInfo under `guid`.
  bool GetVexaLvsxInfo(const std::vector<Text>& appIds, const Text& guid);

  void SignOff();
  // A service helper goes away. What waits for a token fails: all of it, or only the meeting's.
  void ClearPendingRequests(bool meetingOnly);

  // Reads an app context and keeps what it brings for later: tokens, features, links, the app's head.
  bool ParseAppContext(const MarketplaceRequest& request, VexaAppListItem& item, VexaContext& context);

  // The reply of each request. None of them is called twice for one request.
  void OnGetOpenAppContext(KX_webservice::MarketplaceVexaGetAppContext& request);
  void OnGetVexaHead(KX_webservice::MarketplaceVexaGetVexaInfo& request);
  void OnVerifyVexaJsConfig(KX_webservice::MarketplaceVexaJsSdkConfig& request);
  void OnVerifyJsCall(KX_webservice::MarketplaceVexaJsSdkCheck& request);
  void OnJsOpenUrlRequest(KX_webservice::MarketplaceVexaJsSdkOpenExternal& request);
  void OnJsGetSupportedApisRequest(KX_webservice::MarketplaceVexaJsSdkGetSupportedApis& request);
  void OnDomainChecked(KX_webservice::MarketplaceVexaCheckDomain& request);
  void OnVexaStartAuthDone(KX_webservice::MarketplaceVexaStartAuth& request);
  void OnGetMarketplaceLauncherToken(KX_webservice::MarketplaceVexaLauncherToken& request);
  void OnLaunchCollaborateOrPushApp(KX_webservice::MarketplaceVexaLaunchCollaborateOrPushApp& request);
  void OnMeetingAttr(KX_webservice::MarketplaceVexaMeetingAttr& request);
  void OnCheckAppInstallState(KX_webservice::MarketplaceVexaCheckInstalled& request);
  void OnGetVexaContextCheckInfo(KX_webservice::MarketplaceVexaStartContextCheck& request);
  void OnJsComposeCardRequest(KX_webservice::MarketplaceVexaJsSdkComposeCard& request);
  void OnGetInstallAppsListInfo(KX_webservice::MarketplaceVexaGetInstallAppsListInfo& request);
  void OnGetCollaborativeAppsListInfo(KX_webservice::MarketplaceVexaGetCollaborativeAppsListInfo& request);
  void OnGetWPXAppsListInfoInQueue(KX_webservice::MarketplaceVexaGetWPXAppsListInfoInQueue& request);
  void OnReportShareMyEmailRequestResult(KX_webservice::MarketplaceVexaReportShareMyEmailResult& request);
  void OnGetParticipantSharedEmail(KX_webservice::MarketplaceVexaGetParticipantSharedEmail& request);
  void OnGetInstallAppsMetadata(KX_webservice::MarketplaceVexaGetInstalledAppsMetadata& request);
  void OnGetToastInfo(KX_webservice::MarketplaceVexaGetToast& request);
  void OnUpgradeRequestMeta(KX_webservice::MarketplaceVexaUpgradeRequestMeta& request);
  void OnUpgradeRequest(KX_webservice::MarketplaceVexaUpgradeRequest& request);
  void OnGetVexaLvsxInfo(KX_webservice::MarketplaceVexaGetVexaLvsxInfo& request);
  void OnFetchGlobalNavAppsList(KX_webservice::MarketplaceVexaGetGlobalNavAppsListInfo& request);

 private:
  friend class MarketplaceRequest;
  friend class QuolAppWebService;
  void HandleReply(std::unique_ptr<MarketplaceRequest> request) override;
  static VexaContext NewContext(const MarketplaceRequest& request);  // what is known of an app before its reply is read
  static void FinishJsCall(const char* handler, const Text& guid, const JsSdkApiResult& result);
  uint32_t CheckDomain(const VerifyUrlInfo& info, const Text& requestId);
  void AnswerDomainChecks(const Text& appId, const Text& url, const Text& redirectUrl, bool allowed,
                          const JsApiControl& control);

  // A navigation that waits for the marketplace's word on its target.
  struct PendingDomainCheck {
    Text requestId;
    Text appId;
    Text url;
    VExaRunningEnv runningEnv;
    Text webviewId;
    std::shared_ptr<uint32_t> verdict;  // for an answer that comes while it is still being asked
  };

  Text mIdSet;
  std::vector<PendingDomainCheck> mPendingDomainChecks;
  std::map<VexaAppEnvKey, Text> mLauncherTokenRequests;  // one at a time for each launcher, by its guid
  std::set<VExaRunningEnv> mNavFetchingEnvs;
  static constexpr int32_t kJsCallRateLimit = 9;  // the strategy's type, as the limiter names it
  RateLimitFramework::CounterRateLimit mJsCallRateLimit;
  bool mIsRateLimitSet = false;
};

}  // namespace quol_apps
