// Which handlers serve which API.
#pragma once

#include <map>
#include <set>
#include <utility>

#include "vExa/core/IVexaJSRegister.h"
#include "vExa/core/SinkSlot.h"

namespace quol_apps {

class JsSdkHandlerRegister : public IVexaJSRegister {
 public:
  void RegisterJSApiHandler(const Text& moduleName, const Text& apiName, IVexaJSHandler* handler) override;
  void UnRegisterJSApiHandler(IVexaJSHandler* handler) override;
  bool IsApiConfiguredByRunningApp(const Text& moduleName, const Text& name, VExaRunningEnv env) override;
  void SetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) override;
  void TriggerJsEvent(const Text& unused, const Text& eventName, const Text& eventData, VExaRunningEnv env) override;
  void TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData,
                                 const Text& unused) override;
  void TriggerJsEventBroadcast(const Text& unused, const Text& eventName, const Text& eventData) override;

  // Gives a copy, so that a handler may take itself out while the copy is walked.
  bool FindJSApiHandlers(const Text& moduleName, const Text& apiName, std::set<IVexaJSHandler*>& handlers) const;
  bool IsRegistered(const Text& moduleName, const Text& apiName, IVexaJSHandler* handler) const;

 private:
  std::map<std::pair<Text, Text>, std::set<IVexaJSHandler*>> mHandlers;
  SinkSet<IVexaJSHandler> mGiven;
};

}  // namespace quol_apps
