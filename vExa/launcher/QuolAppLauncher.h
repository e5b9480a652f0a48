// The launcher: the roads on which an app or the launcher's page opens, the meeting user's token, and the access key.
//
// A `requestId` is the caller's: an id under which it waits already. What is promised comes under that id, exactly once.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "platform/Time.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/core/TimeOut.h"
#include "vExa/launcher/CachedRecords.h"
#include "vExa/launcher/OpenData.h"
#include "vExa/services/ServiceRecords.h"
#include "vExa/webservice/VexaContext.h"

namespace quol_apps {

struct GetAppContextParam;
struct JsApiCallInfo;
struct OpenAppParam;
struct OpenLauncherParam;
struct StaticResourceConf;

// What the meeting user's token is wanted for.
enum GetMeetingTokenPurpose {
  kTokenForJsCall = 0,
  kTokenForOpen = 1,
  kTokenForLauncherToken = 2,
  kTokenForPushedApp = 3,
  kTokenForCollaboration = 4,
  kTokenForRefresh = 5,
  kTokenForPushAttr = 6,  // this one to 8 only tell the host which meeting attribute was not sent for want of a token
  kTokenForClosedAttr = 7,
  kTokenForCollaborateAttr = 8,
  kTokenForLauncherContext = 9,
  kTokenForAppDetail = 10,  // and for meeting attributes
  kTokenForInstallState = 11,
};

// What a launch in the meeting wants the token for, by its type (a VexaMeetingAttrType).
constexpr GetMeetingTokenPurpose TokenPurposeOfLaunch(int type) {
  return type == 0 ? kTokenForJsCall : type <= int{kAttrEndCollaborate} ? kTokenForCollaboration : kTokenForPushedApp;
}

// Gets the token, empty when none came in time, and the number of the meeting's request.
using MeetingTokenCallback = std::function<void(const Text& token, uint32_t requestNumber)>;

// What waits for the user's tokens, key and packages: the next user's must not open what the former one asked for.
struct LauncherDataOfUser {
  struct GetMeetingTokenInfo {
    GetMeetingTokenPurpose purpose;
    std::vector<MeetingTokenCallback> waiters;
    TimeOut timeOut;
    uint64_t ticket = 0;  // tells this request from an earlier one of the same number
  };
  struct RefreshWuxInfo {
    std::function<void(uint32_t result)> answer;
    TimeOut timeOut;
  };
  struct ParkedOpen {
    VExaRunningEnv env;
    VexaContext context;
    TimeOut timeOut;
  };

  std::map<Text, std::shared_ptr<const OpenAppParam>> mPendingResourceOpens;  // by request id
  std::map<uint32_t, GetMeetingTokenInfo> mPendingMeetingTokenInfos;          // by the meeting's request number
  std::map<uint32_t, Text> mEarlyTokens;                    // answers that came before their number was known here
  std::map<uint64_t, RefreshWuxInfo> mPendingWuxRefreshes;  // by ticket
  std::map<Text, ParkedOpen> mPendingWuxOpens;              // by request id
  std::map<Text, TimeOut> mWuxWaitingJsCalls;               // by request id
  bool mWUXReady = true;                                    // false from the start of a refresh until one succeeds
  Kor::Time mWuxRefreshDeadline;  // of the refresh that is under way; one that takes longer is not counted on
};

class QuolAppLauncher : private LauncherDataOfUser {
 public:
  QuolAppLauncher();
  virtual ~QuolAppLauncher();

  // --- Opening an app
  // True: VexaInterfaceImpl::OnGetAppContextDone follows under the request id (a failed open brings a context without
  // a page). False: nothing will follow.
  bool OpenApp(const OpenAppParam& param, const Text& requestId);
  // What the page of an open has come with it. An open that refreshes a page adds to what that one had.
  static OpenDataPtr ComposeOpenData(const OpenAppParam& param);
  // An open that waited for the app's package goes on; without a package from the app's own address.
  bool HandleResourceAppContext(const Text& requestId, const Text& appId, const Text& hashRoute, const Text& resourceText,
                                bool success, VExaRunningEnv env);
  // Tells the cached head of a local app which APIs and domains it may use.
  void UpdateLocalAppVexaInfo(const Text& appId, VExaRunningEnv env);

  // --- Opening the launcher
  // True: it opens from its local package, and IVexaCommonUISink::OnGetVexaLauncherContext follows under the request id.
  bool CheckLauncherSupportStaticResource(const OpenLauncherParam& param, const Text& requestId);
  bool DeliverLocalLauncherContext(const Text& requestId, const Text& launcherId, const Text& hashRoute,
                                   const Text& resourceText, bool success, VExaRunningEnv env);
  // The launcher's context. True: it follows as above. False: `context` is complete.
  bool RequestLauncherContext(VExaRunningEnv env, const Text& requestId, VexaContext& context);
  // The context of an app's page in the launcher. With `refresh` the answer may be Follows: one with fresh tokens comes
  // under the request id to IVexaServiceUISink::OnOpenAppContextReady.
  LauncherContextAnswer PrepareLauncherContext(VExaRunningEnv env, const Text& appId, VexaContext& context,
                                               const Text& requestId, bool refresh);

  // --- The meeting user's token
  // True: `answer` runs once, under the module lock, never inside this call. False: the meeting can't be asked, and it
  // doesn't run. A sign-off drops it.
  bool GetMyMeetingUserToken(VExaRunningEnv env, GetMeetingTokenPurpose purpose, MeetingTokenCallback answer);
  // The meeting's answer, for all that wait under its number.
  void OnMeetingToken(const Text& token, uint32_t requestNumber);

  // The meeting is over: whoever waits for a token of its user hears that none comes, and the next meeting is asked anew.
  void EndMeetingTokenRequests();

  // What is done with it. No room system's access token is at hand here, so that environment's launcher gets no token.
  bool RequestLauncherToken(const Text& token, VExaRunningEnv env, const Text& lobbyToken);
  // Ends as OpenApp does, for better or worse; without a request id nobody waits for a failure.
  void LaunchCollaborateOrPushApp(const Text& token, const Text& requestId, const Text& appId, int type, int flag,
                                  const Text& action);
  void SendMeetingAttrToServer(const Text& token, const MeetingAttrToServerStruct& attr);
  void CheckAppInstallState(const Text& token, const Text& requestId, const Text& appId, VExaRunningEnv env);
  void OnJsCallMeetingTokenDone(const Text& token, const Text& requestId);  // of "qxGetVexaRequestInfo"

  // --- The access key
  // Starts a refresh, or joins one. True: what the purpose asks for follows under the request id, with or without a key.
  // False: the key is valid, or there can't be one.
  bool RefreshWux(VExaRunningEnv env, const Text& appId, const Text& requestId, GetMeetingTokenPurpose purpose);
  // False: it can't be answered. Else `valid` is set with the key, or the call `requestId` is answered after the refresh.
  bool GetValidWUX(const Text& requestId, bool& valid, Kor::Time& expiry, Text& key);
  // What the page that asked is given: the key itself, or to "qxGetMarketplaceConfiguration" the headers with it.
  static Json::Value ComposeWuxAnswer(const JsApiCallInfo& call, const Text& key, Kor::Time expiry);
  // The web service refreshes the key, and has done so: result 0 is success.
  void OnRefreshingWUX();
  void OnRefreshWUX(uint32_t result);

  bool GetInstallAppsMetadata(VExaRunningEnv env);

  // The launcher's part of a sign-off: nobody who waits here is answered any more.
  void SignOff();

 private:
  enum PackageAnswer { kOpenFromRemote, kOpenFromPackage, kWaitForPackage };
  PackageAnswer PrepareStaticResource(const Text& appId, VExaRunningEnv env, const StaticResourceConf& conf,
                                      const Text& requestId);
  bool OpenStaticResourceApp(const OpenAppParam& param, const Text& requestId);
  bool OpenAppInPt(const OpenAppParam& param, const Text& requestId);  // without the app's local package
  void DeliverLocalAppContext(const Text& requestId, VExaRunningEnv env, VexaContext context);
  bool OpenInternalApp(const GetAppContextParam& param, const Text& requestId);
  void DeliverFailedOpen(const Text& requestId, const Text& appId, int32_t openPurpose, VExaRunningEnv env,
                         const Text& passThroughText2 = {});

  // Writes a waiter down under the meeting's number, and starts its time-out.
  void UpdateGetMeetingTokenInfo(uint32_t number, GetMeetingTokenPurpose purpose, MeetingTokenCallback answer,
                                 const Text* earlyToken);
  void ClearOutdatedGetMeetingToken(uint32_t number, uint64_t ticket);
  void AnswerTokenRequest(uint32_t requestNumber, const Text& token);
  void DeliverLauncherContext(const Text& token, const Text& requestId, VExaRunningEnv env);
  bool AttachLauncherToken(VExaRunningEnv env, const Text& requestId, const Text& appId, VexaContext& context);
  void DeliverAppDetailContext(const Text& token, const Text& appId, const Text& requestId, VExaRunningEnv env);

  void AskForFreshWux(VExaRunningEnv env);
  void AnswerWuxCalls();

  int mTokenRequestsUnderWay = 0;
  uint64_t mTokenRequestsEnded = 0;  // counts up with each sign-off and each meeting's end
  uint64_t mLastTicket = 0;
};

}  // namespace quol_apps
