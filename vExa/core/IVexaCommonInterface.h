// The app-host core as the host and the facade see it.
//
// A `requestId` is the caller's: a new id under which it waits already, because the answer may come before the call returns.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "vExa/core/CoreRecords.h"

namespace quol_apps {

class IAppMessageHandler;
class IVexaCommonUISink;
struct OpenAppParam;
struct VexaContext;
struct VexaLabAppInfo;

enum class LauncherContextAnswer { None, AtHand, Follows };

class IVexaCommonInterface {
 public:
  virtual ~IVexaCommonInterface() = default;

  virtual void SignOff() = 0;
  // The host's own sink, for answers whose web view the module does not know.
  // Takes the one before back, by the rules in IVexaServiceUISink.h.
  virtual void SetServiceGlobalSink(IVexaCommonUISink* sink) = 0;

  // A page's message. True when an answer for the request id will come, false when the message was dropped.
  virtual bool JsSdkCall(const JsSdkCallParam& param, const Text& requestId) = 0;
  // Sets a VerifyUrlState; the verdict of a pending one comes to the UI sink under the request id.
  virtual void VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, const Text& requestId) = 0;

  // The context of an environment's launcher. With `refresh` a new one follows under the request id.
  virtual LauncherContextAnswer GetLauncherContextForEnv(VExaRunningEnv env, VexaContext& context, const Text& requestId,
                                                         bool refresh) = 0;
  // Opens an app: its context follows under the request id. False when it cannot be opened.
  virtual bool UpdateLobbyContext(const OpenAppParam& param, const Text& requestId) = 0;

  // A text of the host that takes the place of each open's own, until ClearAppStateForEnv or the user's sign-off.
  virtual bool SetDataCacheText(const Text& appId, VExaRunningEnv env, const Text& text) = 0;
  // The size that a page declared, width in the low half.
  virtual void GetRunningAppSize(const Text& appId, const Text& webviewId, VExaRunningEnv env, uint64_t& size) = 0;

  virtual Text GetPauseMediaScript() = 0;
  virtual void GetAllowedDomainList(const Text& appId, std::vector<Text>& domains) = 0;
  virtual void ClearAppStateForEnv(const Text& appId, const Text& webviewId, VExaRunningEnv env) = 0;
  virtual int GetWebViewContextMenuSetting() = 0;
  virtual bool IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv env, const Text& url) = 0;
  virtual Text GetWebSocketAllowListScript(const Text& domainList, const Text& appId, const Text& webviewId,
                                           VExaRunningEnv env) = 0;
  virtual bool GetCheckHasSoundScript(Text& script, Text& functionName) = 0;
  virtual bool GetUnregisterServiceWorkersScript(const Text& appId, Text& script) = 0;
  virtual bool IsUrlAllowedForApp(const Text& appId, const Text& url) = 0;
  virtual bool IsDomainVerificationNeeded(const Text& appId, const Text& webviewId, VExaRunningEnv env) = 0;
  virtual bool IsUrlInDomainList(const std::vector<Text>& domains, const Text& url) = 0;

  // Takes the parameters of a deep link into an app. 0 when nobody could take them yet, so that they are offered again.
  virtual int ExtractVexaMtgParam(const std::map<Text, Text>& params, int kind) = 0;
  // The meeting answers a request for the user's meeting token. A result of 0 means that it failed.
  virtual void OnGetMyMeetingUserToken(const Text& token, int result, uint32_t requestNumber) = 0;

  // The first handler of an action stays.
  virtual bool RegisterAppMessageHandler(int actionId, IAppMessageHandler* handler) = 0;
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void UnRegisterAppMessageHandler(IAppMessageHandler* handler) = 0;
  virtual void SendAppBridgeEvent(int eventId, const Text& payload) = 0;

  virtual void OnFileSelected(const Text& callId, const std::vector<SelectedFileInfo>& files) = 0;
  virtual void GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) = 0;
  virtual bool GetAppInLabByIndex(uint32_t index, VexaLabAppInfo& app, VExaRunningEnv env) = 0;
};

}  // namespace quol_apps
