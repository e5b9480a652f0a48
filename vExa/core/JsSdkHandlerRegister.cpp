/*
 * Keeps the table of handlers that answer pages' APIs, and is the way by which answers and events
 * reach the core. Handlers are filed under module name and API name together. Changes to the table
 * are made under the module's lock; the two const lookups take no lock themselves. Answers and
 * events are not kept here but passed straight on.
 */
#include "vExa/core/JsSdkHandlerRegister.h"

#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"

namespace quol_apps {

void JsSdkHandlerRegister::RegisterJSApiHandler(const Text& moduleName, const Text& apiName, IVexaJSHandler* handler) {
  ModuleLock::Hold hold;
  Log(kLogTrace, "RegisterJSApiHandler", MemoryLabel{"2D5xEY7QJ1M"}) << ", apiName:" << apiName << ", handler:" << handler;
  // Several handlers may share one API; the same one registered twice for it stands there once.
  mHandlers[{moduleName, apiName}].insert(handler);
  mGiven.Add(handler);
}

void JsSdkHandlerRegister::UnRegisterJSApiHandler(IVexaJSHandler* handler) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "UnRegisterJSApiHandler", MemoryLabel{"2D5xEY7QJ1N"}) << ", handler:" << handler;
  mGiven.Remove(handler);
  // A handler may stand under many names, so the whole table is walked. Names left without a
  // handler go too, so that FindJSApiHandlers answers false for them instead of true with an empty
  // set.
  for (auto api = mHandlers.begin(); api != mHandlers.end();) {
    api->second.erase(handler);
    api = api->second.empty() ? mHandlers.erase(api) : std::next(api);
  }
}

bool JsSdkHandlerRegister::FindJSApiHandlers(const Text& moduleName, const Text& apiName,
                                             std::set<IVexaJSHandler*>& handlers) const {
  auto found = mHandlers.find({moduleName, apiName});
  if (found == mHandlers.end()) return false;
  // The caller gets a copy, which later changes to the table do not touch; IsRegistered tells
  // whether a handler from it still stands there.
  handlers = found->second;
  return true;
}

bool JsSdkHandlerRegister::IsRegistered(const Text& moduleName, const Text& apiName, IVexaJSHandler* handler) const {
  auto found = mHandlers.find({moduleName, apiName});
  return found != mHandlers.end() && found->second.contains(handler);
}

bool JsSdkHandlerRegister::IsApiConfiguredByRunningApp(const Text&, const Text& name, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  for (const auto& [key, record] : Core()->GetRunningApps().Records())
    if (key.runningEnv == env && IsNameInApiList(name, record.apiList)) return true;
  return false;
}

// Every answer comes through here, the client's own as well.
void JsSdkHandlerRegister::SetJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) {
  ModuleLock::Hold hold;
  VexaInterfaceImpl* core = Core();
  // This comes before the result is passed on, and while the lock is still held. Without an SDK
  // handler the result goes on all the same.
  if (QuolAppJsSdkHandler* sdk = core->GetJsSdkHandler()) sdk->OnCallAnswered(requestId, result.errCode);
  const ModuleLock::Release away(result.result.GetLength() >= VexaUtil::kLongText);  // others go on while it is copied
  core->PumpMsg_OnSetJsSdkCallResult(requestId, result);
}

void JsSdkHandlerRegister::TriggerJsEvent(const Text& appId, const Text& eventName, const Text& eventData,
                                          VExaRunningEnv env) {
  Core()->PumpMsg_OnTriggerJsEvent(appId, eventName, eventData, env);
}

void JsSdkHandlerRegister::TriggerJsEventByWebviewId(const Text& webviewId, const Text& eventName, const Text& eventData,
                                                     const Text& unused) {
  // The unused text moves from last place to second. All four are of one type, so a mix-up here
  // would still compile.
  Core()->PumpMsg_OnTriggerJsEventByWebviewId(webviewId, unused, eventName, eventData);
}

void JsSdkHandlerRegister::TriggerJsEventBroadcast(const Text& appId, const Text& eventName, const Text& eventData) {
  Core()->PumpMsg_OnTriggerJsEventBroadcast(appId, eventName, eventData, 1);
}

}  // namespace quol_apps
