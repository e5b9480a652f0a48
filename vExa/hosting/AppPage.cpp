#include "vExa/hosting/AppPage.h"

#include <algorithm>

#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {

AppPage::AppPage(AppOpen open, VexaContext context) : mOpen(std::move(open)), mContext(std::move(context)) {
  if (!mContext.appId.IsEmpty()) mOpen.param.appId = mContext.appId;
}

bool AppPage::IsLauncherApp() const {
  return !IsNobodys() && IsLauncherAppOfEnv(QuolAppDataCache::GetInstance(), AppId(), RunningEnv());
}

bool AppPage::IsLabApp18() const {
  VexaLabAppInfo lab;
  return !IsNobodys() && VexaInterfaceImplV2::GetInstance().GetAppInLabByIndex(kUserProfileLabApp, lab, RunningEnv()) &&
         lab.appId == AppId();
}

bool AppPage::IsSameHostAsApp(const Text& url) const {
  return VexaUtil::SameHttpsHost(url, mContext.homeUrl) || VexaUtil::SameHttpsHost(url, mContext.HtmlUrl);
}

bool AppPage::IsOwnAddress(const Text& url) const {
  if (IsNobodys()) return false;
  if (IsSameHostAsApp(url)) return true;
  const Text domain = VexaUtil::GetServiceDomain();
  return IsLauncherApp() && VexaUtil::IsUrlHostInDomainList({domain, "*." + domain}, url);
}

bool AppPage::IsWindowOpenAllowed() const {
  const VexaAppFeatureInfo* features = QuolAppDataCache::GetInstance()->mAppFeatures.Find(AppId(), RunningEnv());
  return features && (features->featureOption & kMayOpenWindows);
}

std::vector<Text> AppPage::GetAllowedDomainsForApp() const {
  if (mOpen.param.isAllowWhiteList || IsLauncherApp() || mContext.launchMode == kLaunchModeErrorPage) return {"*"};
  std::vector<Text> domains = VexaInterfaceImpl::GetInstance()->GetPageRights(AppId(), &mContext).allowedDomains;
  if (std::ranges::count(domains, Text("*"))) return {"*"};
  return domains;
}

void AppPage::ComposeNavigationDomainList(const Text& webviewId, std::vector<Text>& domains, bool& isAllowList) const {
  isAllowList = true;
  domains = GetAllowedDomainsForApp();
  if (domains == std::vector<Text>{"*"}) {
    domains.clear();
    isAllowList = false;
    return;
  }
  if (VexaInterfaceImpl::GetInstance()->IsDomainVerificationNeeded(AppId(), webviewId, RunningEnv())) return;

  // An app that needs no verification may show every host but the service's own, unless these are on its list.
  const Text own = VexaUtil::GetServiceDomain();
  std::vector<Text> blocked;
  if (!std::ranges::count(domains, own)) blocked.push_back(own);
  if (std::ranges::none_of(domains, [&](const Text& domain) { return VexaUtil::EndsWith(domain, "." + own); }))
    blocked.push_back("*." + own);
  domains = std::move(blocked);
  isAllowList = false;
}

}  // namespace quol_apps
