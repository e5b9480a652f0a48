// How the app instance loads pages, and what a page may reach.
#include <algorithm>

#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {

bool AppCommonInst::LoadAppPage(Text targetRemoteUrl) {
  Log(kLogInfo, "LoadAppPage") << ":, targetRemoteUrl:" << LengthForLog(targetRemoteUrl);
  if (!mWebview) return false;
  // An app that the web view has opened itself would go on deciding what the page may call and where it may go.
  mWebview.Call(&ITolvaWebView::CloseHybridApp);
  if (mContext.IsLocalResource()) return mWebview.Call(&ITolvaWebView::LoadLocalApp, ComposeLocalLoadParam()) != 0;
  if (mContext.launchMode == kLaunchModeErrorPage) targetRemoteUrl = mContext.errorPage;
  mWebview.Call(&ITolvaWebView::Navigate, ComposeRemoteUrlNavigateParam(std::move(targetRemoteUrl)));
  return true;
}

void AppCommonInst::ReloadPage() {
  if (mContext.IsLocalResource()) return mWebview.Call(&ITolvaWebView::Reload);
  if (!mWebview) return;
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  mWebview.Call(&ITolvaWebView::Navigate, ComposeRemoteUrlNavigateParam(url));
}

TolvaLocalLoadParam AppCommonInst::ComposeLocalLoadParam() const {
  const QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  TolvaLocalLoadParam param;
  param.isResource = mContext.localFlag != 0;
  param.resourcePath = mContext.appResourcePath;
  param.baseUrl = cache->GetLocalBaseUrl(mContext.appId, RunningEnv());
  if (const Text* history = mOpenParam.FindExtra(OpenExtra::HistoryRoute)) param.startPath = *history + "/";
  param.startPath += cache->GetLocalIndexFileName(mContext.appId, RunningEnv());
  param.startPath += mOpenParam.Extra(OpenExtra::HashRoute);
  param.resourceText = mContext.resourceText;
  param.pageUrl = mContext.HtmlUrl;
  ComposeNavigationDomainList(param.iframeDomains, param.isAllowList);
  return param;
}

TolvaNavigateParam AppCommonInst::ComposeRemoteUrlNavigateParam(Text url) const {
  if (url == "about:blank") Log(kLogInfo, "ComposeRemoteUrlNavigateParam") << ": current url is about:blank";
  if (url.IsEmpty() || url == "about:blank") url = mContext.homeUrl;
  if (url == mContext.homeUrl) url += mOpenParam.Extra(OpenExtra::HashRoute);

  TolvaNavigateParam param;
  param.url = std::move(url);
  ComposeNavigationDomainList(param.iframeDomains, param.isAllowList);
  ComposeHttpRequestHeaderMap(param.headers);
  return param;
}

void AppCommonInst::ComposeHttpRequestHeaderMap(std::map<Text, Text>& headers) const {
  Log(kLogInfo, "ComposeHttpRequestHeaderMap") << ":, headers size:" << mContext.headers.size();
  headers = mContext.headers;
  std::map<Text, Text> extra;
  Sink().Call(&IVexaSink::GetExtraRequestHeader, mWebviewId, extra);
  headers.merge(extra);  // one of the app's own keeps its value
}

// --- domains and hosts

std::vector<Text> AppCommonInst::GetAllowedDomainsForApp() const {
  if (mOpenParam.isAllowWhiteList || IsLauncherApp() || mContext.launchMode == kLaunchModeErrorPage) return {"*"};
  std::vector<Text> domains;
  if (!AppId().IsEmpty()) VexaInterfaceImpl::GetInstance()->GetAllowedDomainList(AppId(), domains);
  if (std::ranges::count(domains, Text("*"))) return {"*"};
  return domains;
}

void AppCommonInst::ComposeNavigationDomainList(std::vector<Text>& domains, bool& isAllowList) const {
  isAllowList = true;
  domains = GetAllowedDomainsForApp();
  if (domains == std::vector<Text>{"*"}) {
    domains.clear();
    isAllowList = false;
    return;
  }
  if (!mWebview || VexaInterfaceImpl::GetInstance()->IsDomainVerificationNeeded(AppId(), mWebviewId, RunningEnv())) return;

  // An app that needs no verification may show every host but the service's own, unless these are on its list.
  const Text own = VexaUtil::GetServiceDomain();
  std::vector<Text> blocked;
  if (!std::ranges::count(domains, own)) blocked.push_back(own);
  if (std::ranges::none_of(domains, [&](const Text& domain) { return VexaUtil::EndsWith(domain, "." + own); }))
    blocked.push_back("*." + own);
  domains = std::move(blocked);
  isAllowList = false;
}

bool AppCommonInst::IsSameHostAsApp(const Text& url) const {
  return VexaUtil::SameHttpsHost(url, mContext.homeUrl) || VexaUtil::SameHttpsHost(url, mContext.HtmlUrl);
}

bool AppCommonInst::IsWindowOpenAllowed() const {
  const VexaAppFeatureInfo* features = QuolAppDataCache::GetInstance()->mAppFeatures.Find(AppId(), RunningEnv());
  return features && (features->featureOption & kMayOpenWindows);
}

void AppCommonInst::ApplyAllowWindowOpen() {
  if (IsWindowOpenAllowed()) mWebview.Call(&ITolvaWebView::SetAllowWindowOpen, 1);
}

bool AppCommonInst::IsLabApp18() const {
  VexaLabAppInfo lab;
  return VexaInterfaceImplV2::GetInstance().GetAppInLabByIndex(18, lab, RunningEnv()) && lab.appId == AppId();
}

// --- what a page is told

void AppCommonInst::TriggerOpenLinkEvent(const Text& url, const Text& type) {
  if (url.IsEmpty() || !mWebview) return;
  Json::Value data;
  data["url"] = ToJson(url);
  if (!type.IsEmpty()) data["type"] = ToJson(type);
  VexaInterfaceImpl::GetInstance()->TriggerJsEventToAnApp(Target(), "qxOnOpenLink", VexaUtil::JsonToString(data));
}

void AppCommonInst::Log403ErrorToDevToolsConsole(const Text& url) {
  Log(kLogInfo, "Log403ErrorToDevToolsConsole") << "url: " << kMasked;
  mWebview.Call(&ITolvaWebView::ExecuteScript,
                "console.error(\"quol 403 Forbidden, domain or scheme is not allowed:\\n\", " +
                    VexaUtil::JsonToString(ToJson(url)) + ");");
}

}  // namespace quol_apps
