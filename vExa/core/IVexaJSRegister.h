// The door for everybody who answers a page's calls or has events for pages.
#pragma once

#include "platform/JsSdkApiResult.h"
#include "platform/KorString.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

class IVexaJSHandler;

class IVexaJSRegister {
 public:
  virtual ~IVexaJSRegister() = default;

  // The client's own APIs have an empty module name.
  virtual void RegisterJSApiHandler(const Text& moduleName, const Text& apiName, IVexaJSHandler* handler) = 0;
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void UnRegisterJSApiHandler(IVexaJSHandler* handler) = 0;
  // Does a running app of the environment want to hear of this name?
  virtual bool IsApiConfiguredByRunningApp(const Text& moduleName, const Text& name, VExaRunningEnv env) = 0;

  // Ends the call that waits under the id its handler was given. Only the first result counts.
  virtual void SetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) = 0;

  // The data of an event is JSON text. This one goes to every app that listed it on the environment's side, the meeting's or
  // the main client's; TriggerJsEventByWebviewId to one page.
  virtual void TriggerJsEvent(const Text& unused, const Text& eventName, const Text& eventData, VExaRunningEnv env) = 0;
  virtual void TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData,
                                         const Text& unused) = 0;
  // To every app, in the client's other process too.
  virtual void TriggerJsEventBroadcast(const Text& unused, const Text& eventName, const Text& eventData) = 0;
};

}  // namespace quol_apps
