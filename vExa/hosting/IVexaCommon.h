#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/UserRecord.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

class IVexaServiceGlobalSink;
class IVexaSink;
struct JsSdkCallParam;
struct OpenAppParam;
struct OpenLauncherParam;
struct SelectedFileInfo;

// A web view that shows a certain lab app.
struct LabAppInstance {
  bool isMeetingEnv = false;
  Text webviewId;
};

// The app-host facade for the host: apps and the launcher in the host's web views, each known by its web-view id.
class IVexaCommon {
 public:
  virtual ~IVexaCommon() = default;
  virtual void Init() = 0;

  // True when the open was taken; its result comes to the sink. A web view that already shows an app keeps its sink.
  virtual bool OpenApp(const Text& webviewId, const OpenAppParam& param, IVexaSink* sink) = 0;
  virtual bool OpenAppLauncher(const Text& webviewId, const OpenLauncherParam& param, IVexaSink* sink) = 0;
  virtual bool RefreshApp(const Text& webviewId, int32_t type, const Text& openParamJson) = 0;
  // Takes the sink before back; null leaves the view without one.
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void UpdateAppSink(const Text& webviewId, IVexaSink* sink) = 0;

  virtual Text GetLauncherAppId(VExaRunningEnv env) = 0;
  virtual bool GetAppInLabByIndex(int32_t labIndex, VexaLabAppInfo& app, VExaRunningEnv env) = 0;
  virtual bool GetAppInLabByAppId(const Text& appId, VexaLabAppInfo& app, VExaRunningEnv env) = 0;
  virtual bool CanLoadAppInLabFromLocal(int32_t labIndex, VExaRunningEnv env) = 0;
  virtual bool CanLoadAppFromLocal(const Text& appId, VExaRunningEnv env) = 0;

  // Prepares an app before a web view shows it; the answer comes to the global sink under `requestId`.
  virtual bool PreOpenApp(const OpenAppParam& param, IVexaServiceGlobalSink* sink, Text& requestId) = 0;
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void RemoveVexaGlobalSink(IVexaServiceGlobalSink* sink) = 0;

  // A message of the client's own page, whose calls nobody checks. False in a web view that has shown an app.
  virtual bool HandleNonAppWebMessage(const Text& webviewId, const Text& message, VExaRunningEnv env) = 0;
  // A message that the client passes on for an app, such as one in a frame of its own page.
  virtual bool JsSdkCall(const JsSdkCallParam& call, Text& requestId) = 0;

  virtual bool ExtractVexaMtgParam(const std::map<Text, Text>& params, int32_t linkKind) = 0;
  // A result of 0 means that it failed.
  virtual void OnGetMyMeetingUserToken(const Text& token, int32_t result, uint32_t tokenRequestNumber) = 0;
  virtual void OnFileSelected(const Text& jsCallId, const std::vector<SelectedFileInfo>& files) = 0;
  virtual void GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) = 0;

  virtual bool IsInternalAppInst(const Text& webviewId) = 0;
  virtual bool IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv env, const Text& url) = 0;
  virtual bool CheckUrlByAllowedDomains(const Text& appId, const Text& url) = 0;
  virtual bool GetHoverLinkAppInfo(const Text& hoverUrl, Text& appId) = 0;
  virtual void GetLocalResourceAppIds(std::vector<Text>& appIds) = 0;
  virtual void GetLabAppInstances(std::vector<LabAppInstance>& instances, int32_t labIndex) = 0;
  virtual Text GetOpenAppPayloadJson(const Text& webviewId) = 0;
  virtual bool HasAppCommonInst(const Text& webviewId) = 0;
  virtual void RemoveRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) = 0;
  virtual void ClearAppCommonInst(const Text& webviewId) = 0;
};

}  // namespace quol_apps
