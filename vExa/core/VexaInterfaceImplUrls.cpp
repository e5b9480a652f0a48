// Which addresses an app may reach, and the scripts that hold its page to that.
#include <string>
#include <utility>

#include "platform/HostContext.h"
#include "vExa/core/InjectedScripts.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// The hosts of a list that came as text, as an array for a script. What is no host never gets there.
Text HostArray(const Text& list) {
  Text array = "[";
  for (const Text& entry : VexaUtil::SplitString(list, ",")) {
    const std::string& text = entry.Str();
    const size_t begin = text.find_first_not_of(" '\"[]");
    if (begin == std::string::npos) continue;
    const std::string host = text.substr(begin, text.find_last_not_of(" '\"[]") + 1 - begin);
    if (!VexaUtil::IsHostPattern(host)) continue;
    if (array.GetLength() > 1) array += ",";
    array += Text("'" + host + "'");
  }
  return array + "]";
}

}  // namespace

void VexaInterfaceImpl::VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, const Text& requestId) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "VerifyUrl") << ",appId:" << info.appId << ",redirectUrl:" << kMasked;
  state = kUrlRefused;
  if (!mWebServiceFacade) return;
  Text host;
  VexaUtil::GetHttpsHostAndPort(info.redirectUrl, host);
  host.MakeLower();
  const VexaRunningAppKey app{info.appId, info.runningEnv, info.webviewId};
  // The check counts its use on a copy: the verdict may be replaced or dropped meanwhile.
  const JsApiControl* known = mRunningApps.FindUrlVerdict(app, host);
  const JsApiControl before = known ? *known : JsApiControl();
  JsApiControl control = before;
  mWebServiceFacade->VerifyUrl(info, state, control, requestId);
  if (JsApiControl* kept = mRunningApps.FindUrlVerdict(app, host)) kept->AddUses(before, control);
  Log(kLogInfo, "VerifyUrl") << ", verify url begin, reqId: " << requestId << ", state:" << state;
}

Text VexaInterfaceImpl::GetPauseMediaScript() { return kPauseMediaScript; }

void VexaInterfaceImpl::GetAllowedDomainList(const Text& appId, std::vector<Text>& domains) {
  ModuleLock::Hold hold;
  if (VexaAppListItem app; FindAppRecord(appId, app)) domains = GetPageRights(appId, nullptr).allowedDomains;
}

PageRights VexaInterfaceImpl::GetPageRights(const Text& appId, const VexaContext* page) const {
  return mWebServiceFacade ? mWebServiceFacade->GetPageRights(appId, page) : PageRights();
}

bool VexaInterfaceImpl::FindAppRecord(const Text& appId, VexaAppListItem& app) const {
  return mWebServiceFacade && !appId.IsEmpty() && mWebServiceFacade->GetCachedAppListItem(appId, app) && !app.isStale;
}

void VexaInterfaceImpl::ClearAppStateForEnv(const Text& appId, const Text& webviewId, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  if (mDataCache) {
    mDataCache->mHostAppTexts.Erase(appId, env);
    mDataCache->ClearOpenData(appId, env, webviewId);
  }
  RemoveRunningAppInfo(appId, webviewId, env);
}

int VexaInterfaceImpl::GetWebViewContextMenuSetting() {
  HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  int32_t setting = 0;
  return context.Call(&Kor::AppContext::ReadInt, "webview.context.menu", "QuolSDKChat", setting) ? setting : 0;
}

bool VexaInterfaceImpl::IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv, const Text& url) {
  ModuleLock::Hold hold;
  VexaAppListItem app;
  if (!FindAppRecord(appId, app)) return false;
  return VexaUtil::IsUrlHostInDomainList({app.globalWhitelistDomains.begin(), app.globalWhitelistDomains.end()}, url);
}

Text VexaInterfaceImpl::GetWebSocketAllowListScript(const Text& domainList, const Text& appId, const Text& webviewId,
                                                    VExaRunningEnv env) {
  Text script = kWebSocketAllowListScript;
  script.Replace("@SKIP@", IsDomainVerificationNeeded(appId, webviewId, env) ? "false" : "true");
  script.Replace("@DOMAIN@", VexaUtil::GetServiceDomain().c_str());
  script.Replace("@LIST@", HostArray(domainList).c_str());
  return script;
}

bool VexaInterfaceImpl::GetCheckHasSoundScript(Text& script, Text& functionName) {
  script = kCheckHasSoundScript;
  functionName = "checkHasSound";
  return true;
}

bool VexaInterfaceImpl::GetUnregisterServiceWorkersScript(const Text& appId, Text& script) {
  ModuleLock::Hold hold;
  return GetUnregisterServiceWorkersScript(appId, nullptr, script);
}

// The client's own apps may keep their service workers, and so may those that the marketplace says it of.
bool VexaInterfaceImpl::GetUnregisterServiceWorkersScript(const Text& appId, const VexaContext* page, Text& script) {
  if (GetPageRights(appId, page).isInternalApp) return true;
  if (!appId.IsEmpty() && mDataCache) {
    for (const auto& [key, features] : mDataCache->mAppFeatures)
      if (key.appId == appId && (features.featureOption & kKeepServiceWorkers)) return true;
  }
  script = kUnregisterServiceWorkersScript;
  return true;
}

bool VexaInterfaceImpl::IsUrlAllowedForApp(const Text& appId, const Text& url) {
  ModuleLock::Hold hold;
  if (IsLauncherAppOfEnv(mDataCache, appId, kMainClientEnv)) return true;
  return VexaUtil::IsUrlHostInDomainList(GetPageRights(appId, nullptr).allowedDomains, url);
}

bool VexaInterfaceImpl::IsDomainVerificationNeeded(const Text& appId, const Text& webviewId, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  if (!mDataCache) return true;
  const VexaRunningAppInfo* running = mRunningApps.Find({appId, env, webviewId});
  if (running && (running->featureOptions & kSkipDomainCheck)) return false;
  const VexaAppFeatureInfo* features = mDataCache->mAppFeatures.Find(appId, env);
  return !features || !(features->featureOption & kSkipDomainCheck);
}

bool VexaInterfaceImpl::IsUrlInDomainList(const std::vector<Text>& domains, const Text& url) {
  return VexaUtil::IsUrlHostInDomainList(domains, url);
}

}  // namespace quol_apps
