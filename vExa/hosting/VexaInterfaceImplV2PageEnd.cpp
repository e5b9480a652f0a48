// The end of a page: nothing that was kept for it reaches the next app in its web view.
#include <algorithm>
#include <set>
#include <vector>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

// What is kept under a PageRef is not removed here: whoever keeps it asks, before using it, whether that page is gone.
void VexaInterfaceImplV2::EndPage(const Text& webviewId, const AppPage& page) {
  Log(kLogInfo, "EndPage") << ", webviewId:" << webviewId << ", appId:" << page.AppId();
  VexaInterfaceImpl* core = Core();
  // A page of the client's own may have held several apps.
  std::set<std::pair<Text, VExaRunningEnv>> apps = {{page.AppId(), page.RunningEnv()}};
  for (const auto& [key, record] : core->GetRunningApps().Records())
    if (key.webviewId == webviewId) apps.emplace(key.appId, key.runningEnv);
  mClientsPages.erase(webviewId);
  core->RemoveRunningAppsByWebviewId(webviewId);
  ForgetJsCalls(webviewId);
  std::vector<Text> bridgeCalls;
  for (const auto& [requestId, asker] : mRequests[RequestType::BridgeJsCall])
    if (asker == webviewId) bridgeCalls.push_back(requestId);
  for (const Text& requestId : bridgeCalls) ForgetJsCall(requestId);
  for (const auto& [appId, env] : apps) {
    VexaServiceHelper::EndConnectionOf(webviewId, appId);
    EndAppWithoutPage(appId, env);
  }

  Cache()->RemoveAppsRenderedFrom(webviewId);

  // The camera's context needs both of its pages. Last, because it calls out.
  EndRenderingContextOfRenderingWebView(webviewId);
}

void VexaInterfaceImplV2::EndAppWithoutPage(const Text& appId, VExaRunningEnv env) {
  if (appId.IsEmpty() || HasOtherPage(appId, env, {})) return;
  if (VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env)) helper->EndApp(appId, env);
}

void VexaInterfaceImplV2::MovePage(const Text& webviewId, const Text& appId, VExaRunningEnv from, VExaRunningEnv to) {
  if (from == to || appId.IsEmpty()) return;
  RunningApps& apps = Core()->GetRunningApps();
  const VexaRunningAppKey former{appId, from, webviewId};
  if (const VexaRunningAppInfo* record = apps.Find(former)) apps.Update({appId, to, webviewId}, VexaRunningAppInfo(*record));
  apps.Remove(former);
  EndAppWithoutPage(appId, from);
}

// A page in one of the client's own web views is known by what it has configured.
bool VexaInterfaceImplV2::HasOtherPage(const Text& appId, VExaRunningEnv env, const Text& webviewId) const {
  // A meeting keeps what it has of an app once for all its environments.
  const auto isHere = [&](VExaRunningEnv other) { return other == env || (IsMeetingEnv(other) && IsMeetingEnv(env)); };
  const auto hasPage = [&](const auto& entry) {
    return entry.first != webviewId && std::ranges::any_of(entry.second->Pages(), [&](const auto& page) {
             return page->AppId() == appId && isHere(page->RunningEnv()) && !page->IsReportedClosed();
           });
  };
  const auto isItsRecord = [&](const auto& entry) {
    const VexaRunningAppKey& key = entry.first;
    return key.webviewId != webviewId && key.appId == appId && isHere(key.runningEnv);
  };
  return std::ranges::any_of(mAppInsts, hasPage) || std::ranges::any_of(Core()->GetRunningApps().Records(), isItsRecord);
}

}  // namespace quol_apps
