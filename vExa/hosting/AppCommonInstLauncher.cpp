// The launcher in an app instance: where its page is, and how it opens and loads again.
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {

// Enters the request before it is sent: its answer may come first.
Text AppCommonInst::AwaitLauncherContext(Awaited awaited) {
  const Text requestId = Kor::KorGUID().ToText();
  VexaInterfaceImplV2::GetInstance().RecordReqId(RequestType::LauncherOpen, requestId, mWebviewId);
  mAwaited[requestId] = std::move(awaited);
  return requestId;
}

void AppCommonInst::ForgetLauncherContext(const Text& requestId) {
  VexaInterfaceImplV2::GetInstance().GetWebviewIdByReqId(RequestType::LauncherOpen, requestId, true);
  mAwaited.erase(requestId);
}

bool AppCommonInst::OpenLocalLauncher(const AppOpen& open) {
  const Text requestId = AwaitLauncherContext({.open = open});
  if (VexaInterfaceImpl::GetInstance()->CheckLauncherSupportStaticResource(open.launcherParam, requestId)) return true;
  ForgetLauncherContext(requestId);
  return false;
}

bool AppCommonInst::GetVexaLauncherHeaderForUrlNavigate(const PagePtr& page, const Text& url) {
  if (!mWebview) return false;
  const Text requestId = AwaitLauncherContext(
      {.open = page->Open(), .launcherPage = page, .launcherUrl = url, .isOfShownPage = page == mShown});
  VexaContext context;
  const LauncherContextAnswer answer =
      VexaInterfaceImpl::GetInstance()->GetLauncherContextForEnv(page->RunningEnv(), context, requestId, true);
  const bool follows = answer == LauncherContextAnswer::Follows;
  Log(kLogInfo, "GetVexaLauncherHeaderForUrlNavigate") << ", launcherReqId:" << (follows ? requestId : Text());
  if (follows) return true;
  ForgetLauncherContext(requestId);
  if (answer == LauncherContextAnswer::AtHand) page->SetHeaders(context.headers);
  return false;
}

void AppCommonInst::LoadLauncherUrl(const Text& url) {
  const PagePtr page = PageOfNavigation(url);
  OnNavigationDropped(url);
  if (!page->IsLauncherApp()) return;
  if (page == mShown ? Stays(page->AppId()) : page->AppId() == mOpen.param.appId) LoadAppPage(page, url);
}

void AppCommonInst::ForgetLauncherHeaders() {
  std::vector<PagePtr> pages = {mShown};
  for (const Coming& coming : mComing) pages.push_back(coming.page);
  for (const PagePtr& page : pages)
    if (page->IsLauncherApp()) page->SetHeaders({});
}

bool AppCommonInst::OpenLauncher(const OpenLauncherParam& param) {
  Log(kLogInfo, "OpenLauncher") << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  const Text launcherId = QuolAppDataCache::GetInstance()->GetLauncherAppId(param.runningEnv);
  // How another app was opened, its route among it, is not for the launcher.
  AppOpen open = launcherId == AppId() ? Occupant() : AppOpen{.firstOpen = FirstOpen()};
  open.param.appId = launcherId;
  open.param.runningEnv = param.runningEnv;
  open.launcherParam = param;
  return Supersede(open, [&] {
    if (!OpenLocalLauncher(open)) return OpenLauncherRemote(open);
    Log(kLogInfo, "OpenLauncher") << ", open launcher with local resource";
    return true;
  });
}

namespace {

// Where the launcher's page is; `context` is the launcher's own.
Text LauncherTargetUrl(const OpenLauncherParam& param, const VexaContext& context) {
  QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
  const VExaRunningEnv env = param.runningEnv;
  switch (param.purpose) {
    case kLauncherAppPage: {
      // Only the address is the app's: the page stays the launcher's, and speaks for it.
      VexaContext page;
      if (!param.appId.IsEmpty())
        VexaInterfaceImpl::GetInstance()->PrepareLauncherContext(env, param.appId, page, Text(), false);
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

bool AppCommonInst::OpenLauncherRemote(const AppOpen& open) {
  const OpenLauncherParam& param = open.launcherParam;
  VexaContext context;
  if (VexaInterfaceImpl::GetInstance()->GetLauncherContextForEnv(param.runningEnv, context, Text(), false) ==
      LauncherContextAnswer::None) {
    Log(kLogInfo, "OpenLauncherRemote") << ", cannot get launcher context";
    return false;
  }
  const Text targetUrl = LauncherTargetUrl(param, context);
  if (targetUrl.IsEmpty()) {
    Log(kLogFailure, "OpenLauncherRemote") << ", targetUrl is empty";
    return false;
  }
  context.homeUrl = targetUrl;
  const auto page = std::make_shared<AppPage>(open, std::move(context));
  if (!mWebview || mOpen.param.appId != open.param.appId) return true;
  if (!param.isNeedNavigate) {
    TakeWithoutLoading(page);
    return true;
  }

  if (param.purpose == kLauncherAppPage && SendUserActionToLauncher(page)) {
    Log(kLogInfo, "OpenLauncherRemote") << ", switch page via Js event.";
    return true;
  }
  if (!GetVexaLauncherHeaderForUrlNavigate(page, targetUrl)) {
    LoadAppPage(page);
    NotifyLauncherOpenResult(open, 1, 0);
  }
  return true;
}

void AppCommonInst::NotifyLauncherOpenResult(int32_t success, int32_t localLoadFailed) {
  NotifyLauncherOpenResult(mOpen, success, localLoadFailed);
}

void AppCommonInst::NotifyLauncherOpenResult(const AppOpen& open, int32_t success, int32_t localLoadFailed) {
  if (mWebview)
    Sink().Call(&IVexaSink::OnLauncherOpen, mWebviewId, OpenLauncherResult{success, localLoadFailed, open.launcherParam});
}

// Tells a launcher page that is there already what to show, instead of loading `page`.
bool AppCommonInst::SendUserActionToLauncher(const PagePtr& page) {
  const OpenLauncherParam& param = page->Open().launcherParam;
  VexaUserActionInfo action;
  if (param.purpose == kLauncherAppPage && !param.appId.IsEmpty())
    action = {param.appId, kGoToAppDetail};
  else if (param.purpose == kLauncherDiscover)
    action = {Text(), kBackToDiscover};
  else
    return false;
  VexaServiceHelper* helper = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(page->RunningEnv());
  if (!helper) return false;

  const bool isThere = Stays(page->AppId());
  if (isThere) TakeWithoutLoading(page);
  if (!page->Context().IsLocalResource()) return isThere && helper->TriggerJsEventOnUserAction(action, Target()) != 0;

  const Text data = helper->ComposeUserActionJson(action.appId, FindUserActionCode(action.action));
  if (isThere && TriggerJsEventToApp(Target(), "onUserAction", data)) return true;
  QuolAppDataCache::GetInstance()->SavePendingJsEvent(page->AppId(), page->RunningEnv(), "onUserAction", data);
  return false;
}

void AppCommonInst::OnGetVexaLauncherContext(const Text& requestId, const VexaContext& context) {
  Log(kLogInfo, "OnGetVexaLauncherContext") << ", reqId:" << requestId;
  const auto entry = mAwaited.extract(requestId);
  if (entry.empty()) return;  // an app has been opened here since
  const Awaited& awaited = entry.mapped();
  const PagePtr& page = awaited.launcherPage;
  if (!page) return OnGetVexaResourceLauncherContext(awaited.open, context);
  if (awaited.isOfShownPage && !Stays(page->AppId())) {
    Log(kLogInfo, "OnGetVexaLauncherContext") << ", the launcher has given way to an app";
    return;
  }
  page->SetHeaders(context.headers);
  LoadAppPage(page, awaited.launcherUrl);
  NotifyLauncherOpenResult(awaited.open, 1, 0);
}

void AppCommonInst::OnGetVexaResourceLauncherContext(const AppOpen& open, const VexaContext& context) {
  const OpenLauncherParam& param = open.launcherParam;
  Log(kLogInfo, "OnGetVexaResourceLauncherContext")
      << ", Start, runningEnv:" << param.runningEnv << ", purpose:" << param.purpose;
  if (!context.IsLocalResource()) {
    if (!OpenLauncherRemote(open)) NotifyLauncherOpenResult(open, 0, 0);
    return;
  }
  const auto page = std::make_shared<AppPage>(open, context);
  if (!param.isNeedNavigate) return TakeWithoutLoading(page);
  if (SendUserActionToLauncher(page)) {
    Log(kLogInfo, "OnGetVexaResourceLauncherContext") << ", switch page via Js event.";
    return;
  }
  // The host knows a local launcher by the second value.
  NotifyLauncherOpenResult(open, LoadAppPage(page), 1);
}

bool AppCommonInst::RefreshLauncher(AppOpen open, int32_t type) {
  open.launcherParam.isNeedNavigate = true;
  open.launcherParam.runningEnv = open.param.runningEnv;
  mOpen = open;
  if (IsTolvaWebViewLocalLoadConfigured(mWebview) && OpenLocalLauncher(open)) {
    Log(kLogInfo, "RefreshApp") << ", open launcher with local resource";
    return true;
  }
  const Text url = mWebview.Call(&ITolvaWebView::GetUrl);
  ForgetLauncherHeaders();
  if (type != kRefreshHome && type != kRefreshReload) return true;
  const PagePtr page = mShown;
  if (!Stays(open.param.appId)) {
    OpenLauncherRemote(open);  // the URL that is shown is not the launcher's
  } else if (type == kRefreshHome) {
    const Text homeUrl = page->Context().homeUrl;
    if (!homeUrl.IsEmpty() && !GetVexaLauncherHeaderForUrlNavigate(page, homeUrl)) LoadAppPage(page);
  } else if (!GetVexaLauncherHeaderForUrlNavigate(page, url)) {
    ReloadPage(page);
  }
  return true;
}

}  // namespace quol_apps
