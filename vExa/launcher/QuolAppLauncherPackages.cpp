// How apps and the launcher open from a package on the disk, and what happens while the package is still to come.
#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/launcher/JsApiIds.h"
#include "vExa/launcher/QuolAppLauncher.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr uint64_t kPackageWaitMs = 60000;  // then the app opens without it

// The configured ids of page APIs: decimal words of 63 bits each, the last word first.
std::set<Text> DecodeApiNames(const Text& sdkBitArray) {
  std::set<Text> names;
  const std::vector<Text> words = VexaUtil::SplitString(sdkBitArray, ",");
  for (size_t i = 0; i < words.size(); ++i) {
    uint64_t bits = 0;
    Kor::StringToUInt64(words[words.size() - 1 - i], bits);
    for (int b = 0; b < kJsApiIdsPerWord; ++b)
      if (const char* name =
              (bits >> b & 1) != 0 ? FindJsApiName(static_cast<int32_t>(i * kJsApiIdsPerWord + b + 1)) : nullptr)
        names.insert(name);
  }
  return names;
}

// What the answer to an open carries back of its request.
VexaContext ContextOf(const OpenAppParam& param) {
  VexaContext context;
  context.appId = param.appId;
  context.openPurpose = param.openPurpose;
  context.passThroughText2 = param.auxText4;
  context.hashRoute = param.Extra(OpenExtra::HashRoute);
  context.resourceText = param.Extra(OpenExtra::UrlHomePath);
  context.openData = param.openData;
  return context;
}

}  // namespace

bool QuolAppLauncher::OpenStaticResourceApp(const OpenAppParam& param, const Text& requestId) {
  const auto refuse = [](const char* reason) {
    Log(kLogInfo, "CheckSupportStaticResource") << reason;
    return false;
  };
  if (param.forceRemote) return refuse(" force remote");
  if (param.openPurpose == kOpenToRefreshToken) return refuse(" purpose error");
  if (uint32_t isOn = 0; Cache()->GetLocalResourceAppSwitch(param.appId, param.runningEnv, isOn)) {
    Log(kLogInfo, "CheckSupportStaticResource") << ", check switch on" << isOn;
    if (isOn == 0) return false;
  } else if (const Text* options = param.FindExtra(OpenExtra::FeatureOptions)) {
    uint64_t flags = 0;
    Kor::StringToUInt64(*options, flags);
    Log(kLogInfo, "CheckStaticResourceFeatureOption") << ", featureOptions:" << flags;
    IPtAppDelegate* client = MainClient();
    if (client && !client->IsStaticResourceFeatureOn(flags)) return refuse(", check featureOptions failed");
  }
  VexaInternalAppConf app;
  if (!Cache()->GetAppRecordOfEnv(param.appId, param.runningEnv, app)) {
    Log(kLogInfo, "OpenStaticResourceApp") << " resource error, appid:" << param.appId << "env:" << param.runningEnv;
    return false;
  }
  Log(kLogInfo, "OpenStaticResourceApp") << " start appid:" << param.appId << "env:" << param.runningEnv;

  mPendingResourceOpens[requestId] = std::make_shared<const OpenAppParam>(param);
  const PackageAnswer answer = PrepareStaticResource(param.appId, param.runningEnv, app.staticResourceConf, requestId);
  if (answer == kWaitForPackage) return true;
  mPendingResourceOpens.erase(requestId);
  if (answer == kOpenFromRemote) return false;
  UpdateLocalAppVexaInfo(param.appId, param.runningEnv);
  DeliverLocalAppContext(requestId, param.runningEnv, ContextOf(param));
  return true;
}

QuolAppLauncher::PackageAnswer QuolAppLauncher::PrepareStaticResource(const Text& appId, VExaRunningEnv env,
                                                                      const StaticResourceConf& conf,
                                                                      const Text& requestId) {
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  VexaResourceDownloadInfo download;
  download.appId = appId;
  Kor::StringToUInt64(conf.latestVersion, download.version);
  download.sha256 = conf.fileSHA256;
  download.waiters = {{requestId, 0, env}};

  switch (Cache()->CheckLocalVexaResource(appId, env)) {
    case QuolAppDataCache::kPackageIsLatest:
      return kOpenFromPackage;
    case QuolAppDataCache::kPackageIsOlder:
      web->DownloadVexaResource(download);
      return kOpenFromPackage;
    case QuolAppDataCache::kPackageIsTooLarge:
    case QuolAppDataCache::kPackageIsUnreadable:
      return kOpenFromRemote;
    case QuolAppDataCache::kNoPackage:
    case QuolAppDataCache::kPackageIsInvalid:
      break;
  }
  const bool waits = conf.needResourceDownloaded && !web->IsPackageOverdue(appId);
  download.waiters[0].isWaiting = waits;
  if (!web->DownloadVexaResource(download) || !waits) return kOpenFromRemote;
  PostNamedTask("PackageTimeoutOnce", kPackageWaitMs, kOnce, 0,
                [requestId] { QuolAppWebService::GetInstance()->EndWaitForPackage(requestId); });
  return kWaitForPackage;
}

bool QuolAppLauncher::HandleResourceAppContext(const Text& requestId, const Text& appId, const Text& hashRoute,
                                               const Text& resourceText, bool success, VExaRunningEnv env) {
  const auto pending = mPendingResourceOpens.extract(requestId);
  if (!pending) return false;  // the user signed off meanwhile
  const OpenAppParam& param = *pending.mapped();
  if (success) {
    VexaContext context = ContextOf(param);
    if (!hashRoute.IsEmpty()) context.hashRoute = hashRoute;
    if (!resourceText.IsEmpty()) context.resourceText = resourceText;
    UpdateLocalAppVexaInfo(appId, env);
    DeliverLocalAppContext(requestId, env, std::move(context));
    return true;
  }
  auto& facade = VexaInterfaceImplV2::GetInstance();
  const Text webviewId = facade.GetWebviewIdByReqId(RequestType::AppOpen, requestId, false);
  if (!webviewId.IsEmpty()) {
    facade.EndOpen(requestId);
    OpenAppResult result;
    result.appId = appId;
    result.localLoadFailed = 1;
    facade.NotifyOpenAppResult(webviewId, param, result);
  } else if (OpenAppInPt(param, requestId)) {
    Log(kLogInfo, "HandleResourceAppContext") << ", reqId:" << requestId << ", appId:" << appId << " env:" << env;
  } else {
    DeliverFailedOpen(requestId, appId, param.openPurpose, env, param.auxText4);
  }
  return false;
}

void QuolAppLauncher::DeliverLocalAppContext(const Text& requestId, VExaRunningEnv env, VexaContext context) {
  VexaInternalAppConf app;
  Cache()->GetAppRecordOfEnv(context.appId, env, app);
  context.appResourcePath = VexaUtil::GetAppResourceZipPath(context.appId);
  context.homeUrl = app.staticResourceConf.htmlUrl;
  context.homeUrl.Replace("{version}", app.staticResourceConf.latestVersion.c_str());
  IPtAppDelegate* client = IsMeetingEnv(env) ? nullptr : MainClient();
  if (client) context.homeUrl = client->ResolvePtUrl(context.homeUrl);
  context.HtmlUrl = context.homeUrl;
  context.indexFileName = Cache()->GetLocalIndexFileName(context.appId, env);
  context.baseUrl = Cache()->GetLocalBaseUrl(context.appId, env);
  context.localFlag = 1;
  VexaInterfaceImpl* core = Core();
  if (Cache()->IsKnownLauncherApp(context.appId, env))
    core->PumpMsgOnGetLauncherContextDone(requestId, context);
  else
    core->PumpMsgOnGetAppContextDone(requestId, env, context);
}

void QuolAppLauncher::UpdateLocalAppVexaInfo(const Text& appId, VExaRunningEnv env) {
  VexaInternalAppConf app;
  Cache()->GetAppRecordOfEnv(appId, env, app);
  LocalAppRights rights{VexaUtil::SplitDomains(app.domainAllowList), DecodeApiNames(app.sdkBitArray)};
  Log(kLogInfo, "UpdateLocalAppVexaInfo") << "local appId:" << appId << ", config js list:" << rights.allowedNames.size();
  QuolAppWebService::GetInstance()->SetLocalAppRights(appId, std::move(rights));
}

bool QuolAppLauncher::CheckLauncherSupportStaticResource(const OpenLauncherParam& param, const Text& requestId) {
  if (param.forceRemote || param.purpose == kLauncherOauth || param.purpose == kLauncherMeetingChat) {
    Log(kLogInfo, "CheckLauncherSupportStaticResource")
        << ",load from remote, force:" << param.forceRemote << ",purpose:" << param.purpose;
    return false;
  }
  const VExaRunningEnv env = param.runningEnv;
  const Text launcherId = Cache()->GetLauncherAppId(env);
  if (uint32_t isOn = 0; Cache()->GetLocalResourceAppSwitch(launcherId, env, isOn)) {
    Log(kLogInfo, "CheckLauncherSupportStaticResource") << ", check switch on" << isOn;
    if (isOn == 0) return false;
  }
  VexaInternalAppConf launcher;
  if (launcherId.IsEmpty() || !Cache()->GetAppRecordOfEnv(launcherId, env, launcher)) {
    Log(kLogInfo, "OpenStaticResourceLauncher") << ", get launcher resource faild";
    return false;
  }
  Log(kLogInfo, "OpenStaticResourceLauncher") << ", start launcherId:" << launcherId << "env : " << env;
  switch (PrepareStaticResource(launcherId, env, launcher.staticResourceConf, requestId)) {
    case kWaitForPackage:
      return true;
    case kOpenFromPackage:
      return DeliverLocalLauncherContext(requestId, launcherId, {}, {}, true, env);
    case kOpenFromRemote:
      break;
  }
  return false;
}

bool QuolAppLauncher::DeliverLocalLauncherContext(const Text& requestId, const Text& launcherId, const Text& hashRoute,
                                                  const Text& resourceText, bool success, VExaRunningEnv env) {
  if (success) {
    UpdateLocalAppVexaInfo(launcherId, env);
    VexaContext context;
    context.appId = launcherId;
    context.hashRoute = hashRoute;
    context.resourceText = resourceText;
    DeliverLocalAppContext(requestId, env, std::move(context));
    return true;
  }
  auto& facade = VexaInterfaceImplV2::GetInstance();
  const Text webviewId = facade.GetWebviewIdByReqId(RequestType::LauncherOpen, requestId, false);
  const auto launcher = facade.GetAppCommonInst(webviewId);
  if (launcher && !IsTolvaWebViewLocalLoadEnabled(launcher->Webview())) {
    launcher->NotifyLauncherOpenResult(0, 1);
    facade.EndOpen(requestId);
  } else {
    Core()->PumpMsgOnGetLauncherContextDone(requestId, {});
  }
  return false;
}

}  // namespace quol_apps
