// How the client's user interface reaches the module. Without the module, or with an empty id, nothing happens and the
// answer is empty.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

class IVexaCommon;
class IVexaCommonInterface;
class IVexaModuleAPI;
class IVexaServiceGlobalSink;
class IVexaSink;
struct QXVExaOpenLauncherParam;

// How the client wants an app opened.
struct QXVExaOpenParam {
  Text targetURL;
  Text meetingNumber;
  int32_t openPurpose = 0;
  Text openSrc;
  Text type;
  Text sessionId;
  Text messageId;
  Text threadId;
  Text actionId;
  Text action;  // the client's own, as invitationUUID
  bool isInternalApp = false;
  Text allowedDomainListStr;
  int64_t featureOptions = 0;
  Text smsSessionInfo;
  Text appResourceHashRoute;
  Text ccQueueId;
  Text hoverLink;
  Text invitationUUID;
  Text meetingUserNodeID;
  bool isE2EChat = false;
  Text unfurlingExt;
  bool isCheckWuxState = false;
  Text routingUrl;
  Text chatCustomPayload;
};

class QXVExaAPIAdapter {
 public:
  static QXVExaAPIAdapter& sharedInstance();

  IVexaModuleAPI* getVExaModuleAPI() const;
  IVexaCommon* getVexaCommon() const;
  IVexaCommonInterface* getVexaCommonApi() const;

  // Results come to the sink. Without `param` the app opens as it is.
  void openApp(const Text& appId, VExaRunningEnv env, const Text& webviewId, int32_t appLocation,
               const QXVExaOpenParam* param, IVexaSink* sink) const;
  void openAppLauncher(const QXVExaOpenLauncherParam& param, VExaRunningEnv env, const Text& webviewId,
                       IVexaSink* sink) const;
  void refreshApp(int32_t type, const Text& webviewId) const;
  void updateAppSink(IVexaSink* sink, const Text& webviewId) const;

  Text GetLauncherAppId(VExaRunningEnv env) const;
  bool canLoadAppFromLocal(const Text& appId, VExaRunningEnv env) const;
  void removeVexaGlobalSink(IVexaServiceGlobalSink* sink) const;
  void onFileSelected(const Text& requestId, const std::vector<Text>& paths) const;
  bool isUrlAllowedWithoutOWASP(const Text& appId, const Text& url, VExaRunningEnv env) const;
  bool checkUrlByAllowedDomains(const Text& appId, const Text& url) const;

 private:
  QXVExaAPIAdapter() = default;
};

}  // namespace quol_apps
