// Which app a web view's page is. Rights, headers and domains belong to a page; an open that is still under way has none.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/LivePages.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/webservice/VexaContext.h"

namespace quol_apps {

// What the host asked a web view to show.
struct AppOpen {
  OpenAppParam param;
  OpenLauncherParam launcherParam;
  OpenPurposeInfo firstOpen;  // how the app came into the web view; later opens of the same app leave it as it was
  int32_t labIndex = -1;
  bool isHybrid = false;  // the web view opens it by itself, by its lab index
  PageRef requester;      // the page that asked for the install or authorisation that is shown here
};

// An open together with the context that answered it. A page never becomes another app's.
class AppPage {
 public:
  AppPage() = default;  // nobody's: what a web view shows before its first app
  explicit AppPage(AppOpen open, VexaContext context = {});

  bool IsNobodys() const { return AppId().IsEmpty(); }
  const Text& AppId() const { return mOpen.param.appId; }
  VExaRunningEnv RunningEnv() const { return mOpen.param.runningEnv; }
  const AppOpen& Open() const { return mOpen; }
  const VexaContext& Context() const { return mContext; }
  void SetRunningEnv(VExaRunningEnv env) { mOpen.param.runningEnv = env; }
  void SetRequester(PageRef page) { mOpen.requester = std::move(page); }
  void SetHeaders(std::map<Text, Text> headers) { mContext.headers = std::move(headers); }
  // Its document stays, and goes on with what a newer open has brought. Only a load changes where it comes from.
  void Renew(const AppPage& newer);
  // Of a page that does not come from its home URL: one from a local package, or that the web view has opened by itself.
  const Text& LocalUrl() const { return mLocalUrl; }
  void SetLocalUrl(Text url) { mLocalUrl = std::move(url); }
  // The client has told that it closed the page, though its web view is still there.
  bool IsReportedClosed() const { return mIsReportedClosed; }
  void SetReportedClosed(bool isClosed) { mIsReportedClosed = isClosed; }

  bool IsLauncherApp() const;
  bool IsLabApp18() const;
  // Whether two URLs name one document, however they are written: an engine escapes, lowers and completes them, and leaves
  // out the fragment.
  static bool IsSameDocument(const Text& url, const Text& other, bool withAnyQuery = false);
  // The host that its open loaded: there it may go unasked.
  bool IsSameHostAsApp(const Text& url) const;
  // The page has its app's rights and headers at its app's own address only: at the host that its open loaded, and at those
  // of the same registered domain that the app's maker has listed; the launcher's pages in the whole domain of the service,
  // and an app that the web view has opened by itself in that where it loaded.
  bool IsOwnAddress(const Text& url) const;
  bool IsWindowOpenAllowed() const;
  std::vector<Text> GetAllowedDomainsForApp() const;
  // The iframe rule: with the allow-list flag only hosts in the list may load, without it all others.
  void ComposeNavigationDomainList(const Text& webviewId, std::vector<Text>& domains, bool& isAllowList) const;

 private:
  bool IsAtSite(const Text& url) const;

  AppOpen mOpen;
  VexaContext mContext;
  Text mLocalUrl;
  bool mIsReportedClosed = false;
};

}  // namespace quol_apps
