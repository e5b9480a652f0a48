// The launcher in an app instance: where its page is, and how it opens and loads again.
#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

// --- headers

bool AppCommonInst::GetVexaLauncherHeaderForUrlNavigate(const OpeningPtr& opening, const Text& url) {
  const PagePtr page = opening->page;
  opening->url = url;
  VexaContext context;
  auto answer = LauncherContextAnswer::None;
  const bool follows = mWebview && Ask(opening, RequestType::LauncherOpen, [&](const Text& requestId) {
                         answer = Core()->GetLauncherContextForEnv(page->RunningEnv(), context, requestId, true);
                         return answer == LauncherContextAnswer::Follows;
                       });
  Log(kLogInfo, "GetVexaLauncherHeaderForUrlNavigate") << ", launcherReqId:" << (follows ? opening->requestId : Text());
  if (answer == LauncherContextAnswer::AtHand) SetLauncherHeaders(context.headers, page->RunningEnv());
  return follows;
}

bool AppCommonInst::ReplaceLauncherNavigation(const Text& url, const Text& newUrl) {
  OpeningPtr opening = FindAt(url);
  const Text before = opening ? opening->url : Text();
  if (!opening) opening = Add(NavigationTo(url).page);
  if (GetVexaLauncherHeaderForUrlNavigate(opening, newUrl)) {
    // The user goes where he went last.
    std::erase_if(mOpenings,
                  [&](const auto& other) { return other != opening && other->IsAsked() && other->page == opening->page; });
    return true;
  }
  // Without headers to be had the same URL would come back here for ever.
  if (url == newUrl && opening->page->Context().headers.empty()) {
    opening->url = before;
    if (before.IsEmpty()) std::erase(mOpenings, opening);
    return false;
  }
  opening->loadedBy = LoadedBy::Client;
  Core()->PumpMsg_NavigateLauncherUrl(mWebviewId, newUrl);
  return true;
}

void AppCommonInst::LoadLauncherUrl(const Text& url) {
  if (const OpeningPtr left = FindAt(url); left && left->loadedBy == LoadedBy::Client) LoadAppPage(left, url);
}

// They hold for each of its pages here: two that are to load may have one address.
void AppCommonInst::SetLauncherHeaders(const std::map<Text, Text>& headers, std::optional<VExaRunningEnv> env) {
  for (const PagePtr& page : AllPages())
    if (page->IsLauncherApp() && page->RunningEnv() == env.value_or(page->RunningEnv())) page->SetHeaders(headers);
}

// --- opening

bool AppCommonInst::OpenLauncher(const OpenLauncherParam& param) {
  Log(kLogInfo, "OpenLauncher") << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  const Text launcherId = Cache()->GetLauncherAppId(param.runningEnv);
  // How another app was opened, its route among it, is not for the launcher.
  AppOpen open = launcherId == AppId() ? Occupant()->Open() : AppOpen{.firstOpen = FirstOpen()};
  open.param.appId = launcherId;
  open.param.runningEnv = param.runningEnv;
  open.launcherParam = param;
  return Begin(std::move(open), {}, [&](const OpeningPtr& opening) {
    if (!AskForLocalLauncher(opening)) return OpenLauncherRemote(opening);
    Log(kLogInfo, "OpenLauncher") << ", open launcher with local resource";
    return true;
  });
}

bool AppCommonInst::AskForLocalLauncher(const OpeningPtr& opening) {
  const OpenLauncherParam param = opening->page->Open().launcherParam;
  return Ask(opening, RequestType::LauncherOpen,
             [&](const Text& requestId) { return Core()->CheckLauncherSupportStaticResource(param, requestId); });
}

namespace {

// Where the launcher's page is; `context` is the launcher's own.
Text LauncherTargetUrl(const OpenLauncherParam& param, const VexaContext& context) {
  QuolAppDataCache* cache = Cache();
  const VExaRunningEnv env = param.runningEnv;
  switch (param.purpose) {
    case kLauncherAppPage: {
      // Only the address is the app's: the page stays the launcher's, and speaks for it.
      VexaContext page;
      if (!param.appId.IsEmpty()) Core()->PrepareLauncherContext(env, param.appId, page, Text(), false);
      return page.homeUrl;
    }
    case kLauncherDiscover:
      return cache->GetDiscoverUrl(env);
    case kLauncherMeetingSource:
      return cache->IsMeetingLauncherSource(env) ? cache->GetUserRecord(env)->launcherSourceUrl : Text();
    case kLauncherOauth:
      return param.inClientOauthUrl;
    case kLauncherChannel:
      return param.channelId.IsEmpty() ? Text() : cache->GetChannelUrl(env, param.channelId);
    case kLauncherMeetingChat:
      return cache->GetUserRecord(env)->launcherPurpose7Url;
    default:
      return context.homeUrl;
  }
}

}  // namespace

bool AppCommonInst::OpenLauncherRemote(const OpeningPtr& opening) {
  const AppOpen open = opening->page->Open();
  const OpenLauncherParam& param = open.launcherParam;
  VexaContext context;
  if (Core()->GetLauncherContextForEnv(param.runningEnv, context, Text(), false) == LauncherContextAnswer::None) {
    Log(kLogInfo, "OpenLauncherRemote") << ", cannot get launcher context";
    return false;
  }
  const Text targetUrl = LauncherTargetUrl(param, context);
  if (targetUrl.IsEmpty()) {
    Log(kLogFailure, "OpenLauncherRemote") << ", targetUrl is empty";
    return false;
  }
  context.homeUrl = targetUrl;
  opening->page = std::make_shared<AppPage>(open, std::move(context));
  if (!mWebview || !IsListed(opening)) return true;
  if (!param.isNeedNavigate) {
    TakeWithoutLoading(opening);
    return true;
  }

  if (param.purpose == kLauncherAppPage && SendUserActionToLauncher(opening)) {
    Log(kLogInfo, "OpenLauncherRemote") << ", switch page via Js event.";
    return true;
  }
  if (!GetVexaLauncherHeaderForUrlNavigate(opening, targetUrl) && LoadAppPage(opening)) NotifyLauncherOpenResult(open, 1, 0);
  return true;
}

void AppCommonInst::NotifyLauncherOpenResult(int32_t success, int32_t localLoadFailed) {
  NotifyLauncherOpenResult(mOpenings.empty() ? mShown->Open() : mOpenings.back()->page->Open(), success, localLoadFailed);
}

void AppCommonInst::NotifyLauncherOpenResult(const AppOpen& open, int32_t success, int32_t localLoadFailed) {
  if (mWebview)
    TellSink(std::make_shared<AppPage>(open), &IVexaSink::OnLauncherOpen,
             OpenLauncherResult{success, localLoadFailed, open.launcherParam});
}

// Tells a launcher page that is there already what to show, instead of loading another.
bool AppCommonInst::SendUserActionToLauncher(const OpeningPtr& opening) {
  const PagePtr page = opening->page;
  const OpenLauncherParam& param = page->Open().launcherParam;
  VexaUserActionInfo action;
  if (param.purpose == kLauncherAppPage && !param.appId.IsEmpty())
    action = {param.appId, kGoToAppDetail};
  else if (param.purpose == kLauncherDiscover)
    action = {Text(), kBackToDiscover};
  else
    return false;
  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(page->RunningEnv());
  if (!helper) return false;

  // Its web view may show a page for an installation, or another site, that would not know what to do.
  const bool isThere = !opening->refreshType && Stays(page->AppId()) && Pages().size() == 1 &&
                       mShown->Open().launcherParam.purpose != kLauncherOauth &&
                       mShown->IsOwnAddress(mWebview.Call(&ITolvaWebView::GetUrl));
  if (isThere) RenewShownPage(page);
  bool isTold = false;
  if (!page->Context().IsLocalResource()) {
    isTold = isThere && helper->TriggerJsEventOnUserAction(action, Target()) != 0;
  } else {
    const Text data = helper->ComposeUserActionJson(action.appId, FindUserActionCode(action.action));
    isTold = isThere && TriggerJsEventToApp(Target(), "onUserAction", data);
    if (!isTold) Cache()->SavePendingJsEvent(page->AppId(), page->RunningEnv(), "onUserAction", data);
  }
  if (isTold) {
    EndOlder(opening);
    std::erase(mOpenings, opening);
  }
  return isTold;
}

void AppCommonInst::OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) {
  Log(kLogInfo, "OnGetVexaLauncherContext") << ", reqId:" << requestId;
  const OpeningPtr opening = FindAsked(requestId);
  if (!opening) return;  // an app has been opened here since
  opening->requestId = {};
  if (opening->url.IsEmpty()) return OnGetVexaResourceLauncherContext(opening, context);
  SetLauncherHeaders(context.headers, opening->page->RunningEnv());
  if (LoadAppPage(opening, opening->url)) NotifyLauncherOpenResult(opening->page->Open(), 1, 0);
}

void AppCommonInst::OnGetVexaResourceLauncherContext(const OpeningPtr& opening, const VexaContext& context) {
  const AppOpen open = opening->page->Open();
  const OpenLauncherParam& param = open.launcherParam;
  Log(kLogInfo, "OnGetVexaResourceLauncherContext")
      << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  if (!context.IsLocalResource()) {
    if (OpenLauncherRemote(opening)) return;
    End(opening);
    return NotifyLauncherOpenResult(open, 0, 0);
  }
  opening->page = std::make_shared<AppPage>(open, context);
  if (!param.isNeedNavigate) return TakeWithoutLoading(opening);
  if (SendUserActionToLauncher(opening)) {
    Log(kLogInfo, "OnGetVexaResourceLauncherContext") << ", switch page via Js event.";
    return;
  }
  // The host knows a local launcher by the second value.
  NotifyLauncherOpenResult(open, LoadAppPage(opening), 1);
}

bool AppCommonInst::RefreshLauncher(AppOpen open, int32_t type) {
  open.launcherParam.isNeedNavigate = true;
  open.launcherParam.runningEnv = open.param.runningEnv;
  if (IsTolvaWebViewLocalLoadConfigured(mWebview) &&
      Begin(open, type, [&](const OpeningPtr& opening) { return AskForLocalLauncher(opening); })) {
    Log(kLogInfo, "RefreshApp") << ", open launcher with local resource";
    return true;
  }
  const Text shownUrl = mWebview.Call(&ITolvaWebView::GetUrl);
  ForgetLauncherHeaders();
  if (type != kRefreshHome && type != kRefreshReload) return true;
  if (!Stays(open.param.appId)) {  // the URL that is shown is not the launcher's
    Begin(open, type, [&](const OpeningPtr& opening) { return OpenLauncherRemote(opening); });
    return true;
  }
  const Text homeUrl = Context().homeUrl;
  const bool isAtHome = type == kRefreshHome || shownUrl.IsEmpty();
  if (isAtHome && homeUrl.IsEmpty()) return true;
  const OpeningPtr opening = Add(mShown, type);
  if (GetVexaLauncherHeaderForUrlNavigate(opening, isAtHome ? homeUrl : shownUrl)) return true;
  if (isAtHome)
    LoadAppPage(opening);
  else
    ReloadPage(opening);
  return true;
}

}  // namespace quol_apps
