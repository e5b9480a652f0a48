// Questions about apps and their web views, hover links, and the system browser.
#include "platform/HostContext.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {

// --- web views

AppSinkPtr VexaInterfaceImplV2::GetAppSink(const Text& webviewId) const {
  auto instance = GetAppCommonInst(webviewId);
  return instance ? instance->Sink() : nullptr;
}

// Three stages decide: an app's own page answers for itself, a web view that doesn't show the
// client's own page is refused, and only then is the client's own page weighed.
bool VexaInterfaceImplV2::IsAtOwnAddress(const Text& appId, const Text& webviewId, const Text& url) const {
  const auto instance = GetAppCommonInst(webviewId);
  const auto page = instance ? instance->ShownPage() : nullptr;
  // The result is final here: a page of another app, or the right app at a foreign address, gives
  // false without the client's own page being considered.
  if (page && !page->IsNobodys()) return page->AppId() == appId && page->IsOwnAddress(url);
  if (!ShowsClientsOwnPage(webviewId)) return false;
  // The client's own page is at home everywhere. An app may stand in a frame of it, and that can lead elsewhere.
  const auto own = mClientsPages.find(webviewId);
  // Each of these suffices: no app is named, nothing is recorded for this web view, or `url` has
  // the same origin as the place where the client's page last spoke. Only a named app at a
  // different origin goes on to the home address checks.
  if (appId.IsEmpty() || own == mClientsPages.end() || VexaUtil::SameOrigin(url, own->second)) return true;
  VexaAppListItem app;
  QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, app);
  const auto isLabAppsHome = [&](VExaRunningEnv env) {
    // A fresh record for each environment, so that nothing found for one is compared under the
    // next.
    VexaLabAppInfo lab;
    return Cache()->FindLabApp(appId, lab, env) && VexaUtil::SameHttpsHost(url, lab.homeUrl);
  };
  // Only the host has to agree, so other paths on the app's home host pass too. The lab entries
  // are consulted only when the listed home does not match, and the first environment that fits
  // ends the search.
  return VexaUtil::SameHttpsHost(url, app.homeUrl) || std::ranges::any_of(kOwnLauncherTokenEnvs, isLabAppsHome);
}

// True says only that the web view has an instance. Without one `param` keeps what the caller put
// in, so the result must be checked before it is used.
bool VexaInterfaceImplV2::GetOpenAppParam(const Text& webviewId, OpenAppParam& param) const {
  auto instance = GetAppCommonInst(webviewId);
  if (instance) param = instance->OpenParam();
  return instance != nullptr;
}

bool VexaInterfaceImplV2::GetOpenLauncherParam(const Text& webviewId, OpenLauncherParam& param) const {
  auto instance = GetAppCommonInst(webviewId);
  if (instance) param = instance->LauncherParam();
  return instance != nullptr;
}

bool VexaInterfaceImplV2::GetAppOpenPurpose(const Text& webviewId, OpenPurposeInfo& info) const {
  auto instance = GetAppCommonInst(webviewId);
  if (instance) info = instance->FirstOpen();
  return instance != nullptr;
}

bool VexaInterfaceImplV2::IsAppOfPurpose24(const Text& webviewId) const {
  auto instance = GetAppCommonInst(webviewId);
  // The client's own page may still be there, for good when the sidecar does not come.
  return instance && instance->FirstOpen().openPurpose == kOpenSidecar && !IsClientsOwn(*instance->ShownPage(), webviewId);
}

void VexaInterfaceImplV2::ListAppInstancesOfPurpose24(std::vector<VexaAppInstanceInfo>& instances) const {
  // Found instances are appended and the caller's list is not cleared. Unlike IsAppOfPurpose24,
  // this also lists an instance whose web view still shows the client's own page.
  for (const auto& instance : GetAppCommonInsts())
    if (instance->FirstOpen().openPurpose == kOpenSidecar) instances.push_back(instance->Target());
}

void VexaInterfaceImplV2::NotifyOpenAppResult(const Text& webviewId, const OpenAppParam& param,
                                              const OpenAppResult& result) {
  // The sink is told with a page built from `param` alone, not with the page that the instance
  // holds now. Without an instance the result is dropped.
  if (const auto instance = GetAppCommonInst(webviewId))
    instance->TellSink(std::make_shared<AppPage>(AppOpen{.param = param}), &IVexaSink::OnAppOpen, result);
}

bool VexaInterfaceImplV2::IsInternalAppInst(const Text& webviewId) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "IsInternalAppInst") << ", webviewGuid:" << webviewId;
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return false;
  const auto page = instance->OpenedPage();
  if (page->IsNobodys()) return false;
  // A launcher counts as internal without its rights being looked up.
  if (page->IsLauncherApp()) return true;
  const bool isInternal = QuolAppWebService::GetInstance()->GetPageRights(page->AppId(), &page->Context()).isInternalApp;
  Log(kLogInfo, "IsInternalApp") << ", ret:" << isInternal << ", appId:" << page->AppId();
  return isInternal;
}

bool VexaInterfaceImplV2::IsOldLayersCefWebview(const Text& webviewId) const {
  // An empty id would otherwise match a rendering record that has no web view id yet.
  if (webviewId.IsEmpty()) return false;
  const auto& rendered = Cache()->mRenderedApps;
  const bool isLayersView = std::ranges::any_of(rendered, [&](const auto& entry) {
    return entry.second.mode == RenderingMode::Camera && entry.second.webviewId == webviewId;
  });
  // Old means that the camera record still names the web view while no web view can be found under
  // that id.
  if (!isLayersView || GetTolvaWebViewById(webviewId)) return false;
  Log(kLogInfo, "IsOldLayersCefWebview") << " old layers cef webview:" << webviewId;
  return true;
}

// --- lab apps and local loading

Text VexaInterfaceImplV2::GetLauncherAppId(VExaRunningEnv env) {
  ModuleLock::Hold hold;
  return Cache()->GetLauncherAppId(env);
}

int32_t VexaInterfaceImplV2::GetAppLabIndexByAppId(const Text& appId, VExaRunningEnv env) const {
  // Keeps an empty id from matching a lab entry whose own appId is empty.
  if (appId.IsEmpty()) return -1;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(env);
  // The key of the map is the lab index, and the first entry with this app wins. Index 0 is a
  // valid answer, so callers test for `>= 0`.
  for (const auto& [index, lab] : record->labApps) {
    if (lab.appId != appId) continue;
    Log(kLogInfo, "GetAppLabIndexByAppId") << "GetAppLabIndexByAppId found appId:" << appId << ", appIndex:" << index;
    return index;
  }
  Log(kLogInfo, "GetAppLabIndexByAppId") << "GetAppLabIndexByAppId not found appId:" << appId << ", appRunningEnv:" << env;
  return -1;
}

bool VexaInterfaceImplV2::GetAppInLabByIndex(int32_t labIndex, VexaLabAppInfo& app, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  return Core()->GetAppInLabByIndex(labIndex, app, env);
}

bool VexaInterfaceImplV2::GetAppInLabByAppId(const Text& appId, VexaLabAppInfo& app, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  const int32_t index = GetAppLabIndexByAppId(appId, env);
  // The index comes from the record of `env` itself, but the entry is then fetched under one of
  // two environments: meeting, or main client for everything else. GetAppInLabByIndex takes the
  // module lock again, so a thread must be able to hold it twice.
  return index >= 0 && GetAppInLabByIndex(index, app, IsMeetingEnv(env) ? kMeetingEnv : kMainClientEnv);
}

bool VexaInterfaceImplV2::CanLoadAppInLabFromLocal(int32_t labIndex, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(env);
  const auto lab = record->labApps.find(labIndex);
  // The end check must stay first, since the other two read through the iterator. An enabled lab
  // entry is not enough: the same user record must also hold the app's own record.
  return lab != record->labApps.end() && lab->second.enableWebView && record->appRecords.contains(lab->second.appId);
}

bool VexaInterfaceImplV2::CanLoadAppFromLocal(const Text& appId, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  const int32_t index = GetAppLabIndexByAppId(appId, env);
  return index >= 0 && CanLoadAppInLabFromLocal(index, env);
}

void VexaInterfaceImplV2::GetLocalResourceAppIds(std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  std::list<Text> ids;
  Cache()->GetLocalResourceAppIds(kMainClientEnv, ids);
  // The meeting's list is a fallback and is never merged with the main client's. The caller's
  // vector is replaced in either case, so it ends up empty when both are.
  if (ids.empty()) Cache()->GetLocalResourceAppIds(kMeetingEnv, ids);
  appIds.assign(ids.begin(), ids.end());
}

void VexaInterfaceImplV2::GetLabAppInstances(std::vector<LabAppInstance>& instances, int32_t labIndex) {
  ModuleLock::Hold hold;
  VexaLabAppInfo lab;
  // The meeting is asked only when the main client has no such lab app. The environment found
  // supplies just the app id: instances from both are listed below, each with a flag that tells
  // which.
  if (!GetAppInLabByIndex(labIndex, lab, kMainClientEnv) && !GetAppInLabByIndex(labIndex, lab, kMeetingEnv)) return;
  for (const auto& [webviewId, instance] : mAppInsts)
    if (instance->AppId() == lab.appId) instances.push_back({IsMeetingEnv(instance->RunningEnv()), webviewId});
}

// --- hover links

void VexaInterfaceImplV2::RequestHoverApps(VExaRunningEnv env) {
  // The reply may come first, and says then how it is.
  mHoverAppState = HoverAppState::Requested;
  if (!Core()->GetInstallAppsMetadata(env)) mHoverAppState = HoverAppState::Failed;
}

void VexaInterfaceImplV2::SetHoverApps(std::vector<HoverLinkAppInfo> apps) {
  // An empty list also counts as received, so GetHoverLinkAppInfo does not ask again until the
  // state is reset or fails.
  mHoverApps = std::move(apps);
  mHoverAppState = HoverAppState::Received;
}

void VexaInterfaceImplV2::ForgetHoverApps() {
  mHoverApps.clear();
  mHoverAppState = HoverAppState::NotRequested;
}

bool VexaInterfaceImplV2::GetHoverLinkAppInfo(const Text& hoverUrl, Text& appId) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "GetHoverLinkAppInfo") << ", hoverUrl:" << LengthForLog(hoverUrl)
                                       << ", status:" << static_cast<int32_t>(mHoverAppState);
  if (hoverUrl.IsEmpty()) return false;
  // While a request is under way no second one is sent, but after a failure the next hover tries
  // again. The lookup below does not wait: it uses the list as it is now, so the first hover
  // usually finds nothing.
  if (mHoverAppState == HoverAppState::NotRequested || mHoverAppState == HoverAppState::Failed)
    RequestHoverApps(Kor::GetProcessType() == Kor::kMainClientProcess ? kMainClientEnv : kMeetingEnv);
  HoverLinkAppInfo app;
  if (!FindInternalHoverAppInfo(hoverUrl, app)) return false;
  appId = app.id;
  return true;
}

bool VexaInterfaceImplV2::FindInternalHoverAppInfo(const Text& hoverUrl, HoverLinkAppInfo& app) const {
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  Text host;
  // The host is needed before any app is tried, so a link that yields none matches nothing, not
  // even by pattern.
  if (!webService || !VexaUtil::GetHttpsHostAndPort(hoverUrl, host)) return false;
  // Matching calls out to the delegate, and a copy keeps the candidates valid should mHoverApps be
  // replaced meanwhile.
  const std::vector<HoverLinkAppInfo> apps = mHoverApps;
  for (const HoverLinkAppInfo& candidate : apps) {
    const bool byPattern = std::ranges::any_of(
        candidate.internal_hover_patterns, [&](const Text& pattern) { return webService->IsRegexMatch(hoverUrl, pattern); });
    // Patterns see the whole link, domains only its host, and the host must be equal apart from
    // case: "apps.example.com" fits "Apps.Example.com" but not "x.apps.example.com". List order
    // decides between apps, so an earlier domain match beats a later pattern match.
    const bool byDomain = !byPattern && std::ranges::any_of(candidate.hover_domain_list, [&](const Text& domain) {
      return domain.CompareNoCase(host) == 0;
    });
    if (!byPattern && !byDomain) continue;
    Log(kLogInfo, "FindInternalHoverAppInfo")
        << (byPattern ? ", regex matched, appId:" : ", domain matched, appId:") << candidate.id;
    app = candidate;
    return true;
  }
  return false;
}

void VexaInterfaceImplV2::SendInternalHoverApps() {
  if (Kor::GetProcessType() != Kor::kMainClientProcess || mHoverAppState != HoverAppState::Received) return;
  Json::Value data(Json::arrayValue);
  const std::vector<HoverLinkAppInfo> apps = mHoverApps;  // encoding calls the host
  for (const HoverLinkAppInfo& app : apps) {
    Json::Value entry;
    entry["id"] = ToJson(app.id);
    entry["name"] = ToJson(app.name);
    entry["view_post"] = ToJson(app.view_post);
    // Set explicitly, so that an app without patterns still sends an empty array instead of
    // lacking the key.
    entry["internal_hover_patterns"] = Json::Value(Json::arrayValue);
    for (const Text& pattern : app.internal_hover_patterns) {
      Text encoded;
      // Patterns travel in Base64 while the domains below go as plain text, so the receiver has to
      // decode the former only.
      VexaUtil::Base64Encode(pattern.c_str(), pattern.GetLength(), encoded);
      entry["internal_hover_patterns"].append(ToJson(encoded));
    }
    entry["hover_domain_list"] = Json::Value(Json::arrayValue);
    for (const Text& domain : app.hover_domain_list) entry["hover_domain_list"].append(ToJson(domain));
    data.append(std::move(entry));
  }
  Json::Value message;
  message["data"] = std::move(data);
  SendToConf(ProcessMessage::InternalHoverApps, message);
}

// --- the system browser

bool VexaInterfaceImplV2::OpenUrlInSystemBrowser(const Text& url, VExaRunningEnv env) {
  if (url.IsEmpty()) return false;
  // Checked before the ways part, so the scheme rule holds for the direct call as well as for the
  // message to the other process.
  if (!VexaUtil::IsHttpOrHttps(url)) {
    Log(kLogInfo, "OpenUrlInSystemBrowser") << ", not http or https scheme";
    return false;
  }
  // From a meeting or the waiting room the link is handed over by message, and the result is that
  // of the sending, not of the browser.
  if (IsMeetingEnv(env) || env == kWaitingRoomEnv) return SendToPt(ProcessMessage::OpenUrlInSystemBrowser, url);
  IPtAppDelegate* mainClient = MainClient();
  return mainClient && mainClient->OpenUrlInSystemBrowser(url);
}

}  // namespace quol_apps
