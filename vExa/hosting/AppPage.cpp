#include "vExa/hosting/AppPage.h"

#include <algorithm>
#include <filesystem>

#include "platform/UrlTools.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/Site.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace quol_apps {
namespace {

std::string Unescaped(const std::string& text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool isEscape = text[i] == '%' && i + 2 < text.size() && std::isxdigit(static_cast<unsigned char>(text[i + 1])) &&
                          std::isxdigit(static_cast<unsigned char>(text[i + 2]));
    plain += isEscape ? static_cast<char>(std::stoi(text.substr(i + 1, 2), nullptr, 16)) : text[i];
    if (isEscape) i += 2;
  }
  return plain;
}

// One writing for all writings of a document's address.
std::string Canonical(const Text& url, bool withQuery) {
  UrlParser parser;
  if (!parser.SetUrl(url)) return url.Str();
  UrlStructure parts = parser.Parts();
  parts.fragment = {};
  if (!withQuery) parts.query.clear();
  // An engine also takes out dots that are escaped.
  parts.path = std::filesystem::path(parts.path.IsEmpty() ? "/" : Unescaped(parts.path.Str())).lexically_normal().string();
  return Unescaped(parts.Compose().Str());
}

// A page that comes with the client may have a scheme of the client's own. Plain http is never safe enough.
bool IsAtLocalOrigin(const Text& url, const Text& local) {
  return VexaUtil::SameOrigin(url, local) && !VexaUtil::OriginOf(url).Str().starts_with("http:");
}

}  // namespace

AppPage::AppPage(AppOpen open, VexaContext context) : mOpen(std::move(open)), mContext(std::move(context)) {
  if (!mContext.appId.IsEmpty()) mOpen.param.appId = mContext.appId;
  mContext.openData = RefreshedOpenData(mOpen.param.openData, mContext.openData);
  mOpen.param.openData = mContext.openData;  // an open that refreshes this page begins with these parameters
}

void AppPage::Renew(const AppPage& newer) {
  const bool isHybrid = std::exchange(mOpen, newer.mOpen).isHybrid;
  mOpen.isHybrid = isHybrid;
  if (!newer.mContext.headers.empty()) mContext.headers = newer.mContext.headers;
  mContext.openData = newer.mContext.openData;
  mContext.openPurpose = newer.mContext.openPurpose;
  if (IsLauncherApp()) mContext.homeUrl = newer.mContext.homeUrl;  // what it shows now
}

bool AppPage::IsLauncherApp() const { return !IsNobodys() && IsLauncherAppOfEnv(Cache(), AppId(), RunningEnv()); }

bool AppPage::IsLabApp18() const {
  VexaLabAppInfo lab;
  return !IsNobodys() && VexaInterfaceImplV2::GetInstance().GetAppInLabByIndex(kUserProfileLabApp, lab, RunningEnv()) &&
         lab.appId == AppId();
}

bool AppPage::IsSameDocument(const Text& url, const Text& other, bool withAnyQuery) {
  return Canonical(url, !withAnyQuery) == Canonical(other, !withAnyQuery);
}

bool AppPage::IsSameHostAsApp(const Text& url) const {
  const Text& home = mContext.IsErrorPage() ? mContext.errorPage : mContext.homeUrl;
  return VexaUtil::SameHttpsHost(url, home) || VexaUtil::SameHttpsHost(url, mContext.HtmlUrl) ||
         (!mOpen.isHybrid && IsAtLocalOrigin(url, mLocalUrl));
}

bool AppPage::IsOwnAddress(const Text& url) const {
  if (IsNobodys() || mContext.IsErrorPage()) return false;  // what the marketplace shows instead
  // An app's maker may choose where its installation begins. The launcher shows that page, but is not at home there.
  const bool isInstallation = IsLauncherApp() && mOpen.launcherParam.purpose == kLauncherOauth;
  if (!isInstallation && (IsSameHostAsApp(url) || IsAtLocalOrigin(url, mLocalUrl))) return true;
  if (!IsLauncherApp()) return IsAtSite(url);
  if (VexaUtil::SameHttpsHost(url, Cache()->GetEnvLauncherContext(RunningEnv()).homeUrl)) return true;
  const Text domain = VexaUtil::GetServiceDomain();
  return VexaUtil::IsUrlHostInDomainList({domain, "*." + domain}, url);
}

bool AppPage::IsAtSite(const Text& url) const {
  if (!IsInSiteOf(url, mOpen.isHybrid ? mLocalUrl : mContext.homeUrl)) return false;
  if (mOpen.isHybrid) return true;  // the client's own app, of which no context lists the hosts
  const std::vector<Text> listed = Core()->GetPageRights(AppId(), &mContext).allowedDomains;
  return std::ranges::count(listed, Text("*")) || VexaUtil::IsUrlHostInDomainList(listed, url);
}

bool AppPage::IsWindowOpenAllowed() const {
  const VexaAppFeatureInfo* features = Cache()->mAppFeatures.Find(AppId(), RunningEnv());
  return features && (features->featureOption & kMayOpenWindows);
}

std::vector<Text> AppPage::GetAllowedDomainsForApp() const {
  if (mOpen.param.isAllowWhiteList || IsLauncherApp() || mContext.IsErrorPage()) return {"*"};
  std::vector<Text> domains = Core()->GetPageRights(AppId(), &mContext).allowedDomains;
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
  if (Core()->IsDomainVerificationNeeded(AppId(), webviewId, RunningEnv())) return;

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
