// Which app a web view's page is. Rights, headers and domains belong to a page; an open that is still under way has none.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/KorString.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/webservice/VexaContext.h"

namespace quol_apps {

// What the host asked a web view to show.
struct AppOpen {
  OpenAppParam param;
  OpenLauncherParam launcherParam;
  OpenPurposeInfo firstOpen;  // how the app came into the web view; later opens of the same app leave it as it was
  int32_t labIndex = -1;
};

// An open together with the context that answered it. A page never becomes another app's.
class AppPage {
 public:
  AppPage() = default;  // nobody's: what a web view shows before its first app
  AppPage(AppOpen open, VexaContext context);

  bool IsNobodys() const { return AppId().IsEmpty(); }
  const Text& AppId() const { return mOpen.param.appId; }
  VExaRunningEnv RunningEnv() const { return mOpen.param.runningEnv; }
  const AppOpen& Open() const { return mOpen; }
  const VexaContext& Context() const { return mContext; }
  void SetRunningEnv(VExaRunningEnv env) { mOpen.param.runningEnv = env; }
  void SetHeaders(std::map<Text, Text> headers) { mContext.headers = std::move(headers); }

  bool IsLauncherApp() const;
  bool IsLabApp18() const;
  bool IsSameHostAsApp(const Text& url) const;
  // The page has its app's rights and headers at its app's own address only: at the host that its open loaded, and for the
  // launcher's pages in the whole domain of the service.
  bool IsOwnAddress(const Text& url) const;
  bool IsWindowOpenAllowed() const;
  std::vector<Text> GetAllowedDomainsForApp() const;
  // The iframe rule: with the allow-list flag only hosts in the list may load, without it all others.
  void ComposeNavigationDomainList(const Text& webviewId, std::vector<Text>& domains, bool& isAllowList) const;

 private:
  AppOpen mOpen;
  VexaContext mContext;
};

}  // namespace quol_apps
