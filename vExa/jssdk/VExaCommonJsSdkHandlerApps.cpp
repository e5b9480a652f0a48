// What an app sees of the other apps, and says to them.
#include <algorithm>
#include <iterator>

#include "platform/Guid.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr int32_t kStatusOfLabApp = 3;  // in the list of opened apps; the others have their instance's kind

struct Word {
  const char* word;
  int32_t value;
};
constexpr Word kActions[] = {{"open", J2COpenAppParam::Open},
                             {"close", J2COpenAppParam::Close},
                             {"closeAll", J2COpenAppParam::CloseAll},
                             {"add", J2COpenAppParam::Add},
                             {"openDetailPage", J2COpenAppParam::Details}};
constexpr Word kSources[] = {{"dock", J2COpenAppParam::Dock}, {"marketPlace", J2COpenAppParam::Marketplace}};

// 0 for none of the words.
template <size_t count>
int32_t ReadWord(const CallArgs& args, const char* key, const Word (&words)[count]) {
  Text text;
  args.Read(key, text);
  text.Trim();
  const size_t found = VexaUtil::IndexOfWord(text, words, &Word::word);
  return found == count ? 0 : words[found].value;
}

// Instances of the second kind are listed in a meeting only, and only in some states of its app service.
bool IsListed(const VexaAppInstanceInfo& instance, VExaRunningEnv env) {
  constexpr int32_t kSecondKind = 2;
  if (instance.flag != kSecondKind) return true;
  IConfAppDelegate* meeting = IsMeetingEnv(env) ? Meeting() : nullptr;
  return meeting && VexaEnableState::IsServedInPart(meeting->GetMeetingAppServiceState());
}

// The app is added by being opened; the host then does its part.
void OpenAddedApp(const ApiCall& call, const J2COpenAppParam& app) {
  const bool fromMarketplace = app.source == J2COpenAppParam::Marketplace;
  const OpenAppParam param(app.appId, fromMarketplace ? kOpenToInstall : kOpenByPage, call.runningEnv);
  Text requestId;
  if (!fromMarketplace && !VexaInterfaceImplV2::GetInstance().HasAppCommonInst(call.webviewId)) {
    Core()->OpenApp(param, Kor::KorGUID().ToText());
  } else if (VexaServiceHelper* services = call.Services()) {
    services->OpenApp(param, requestId);
  }
}

// Where an environment's connections are kept: a meeting has one for all its pages of an app.
VExaRunningEnv EnvOfConnections(VExaRunningEnv env) { return IsMeetingEnv(env) ? kMeetingEnv : env; }

// The main client has the connection of its own page, which may be one in a chat, and once the meeting is over, that of the
// meeting's page.
VExaRunningEnv EnvOfOwnConnection(const ApiCall& call) {
  const bool afterMeeting = call.isAppConnectedAfterMeeting && call.runningEnv == kMeetingEnv;
  const VexaConnectStatus connection = Cache()->mConnectStatus.Get(call.appId, kMainClientEnv);
  return afterMeeting || connection.targetId == call.webviewId ? kMainClientEnv : EnvOfConnections(call.runningEnv);
}

bool SendToConnectedInstance(const ApiCall& call) {
  QuolAppDataCache* cache = Cache();
  const VExaRunningEnv env = EnvOfOwnConnection(call);
  VexaServiceHelper* services = cache->GetServiceHelperByEnv(env);
  return services && cache->GetConnectedAppState(env, call.appId) == VexaConnectStatus::kConnected &&
         services->TriggerJsEventOnMessage(call);
}

// To the app's other page in the meeting.
bool SendInMeeting(const ApiCall& call) {
  VexaServiceHelperConf* meeting = call.runningEnv == kMeetingEnv ? call.MeetingServices() : nullptr;
  if (!meeting) return false;
  if (meeting->DeliverMessageToConnectedApp(call.appId, ToJson(call.params), call.webviewId)) return true;
  meeting = call.MeetingServices();
  if (!meeting || !meeting->IsLauncherApp(call.appId)) return false;

  VexaInterfaceImpl* core = Core();
  std::vector<VexaAppInstanceInfo> pages;
  core->GetMeetingAppTargets(pages);
  const auto other = std::find_if(pages.begin(), pages.end(), [&](const VexaAppInstanceInfo& page) {
    return page.appId == call.appId && page.webviewId != call.webviewId;
  });
  if (other == pages.end()) return false;
  Json::Value message;
  message["payload"] = ToJson(call.params);
  core->TriggerJsEventToAnApp(*other, "onMessage", VexaUtil::JsonToString(message));
  return true;
}

}  // namespace

Answered VExaCommonJsSdkHandler::j2cGetMyOpenedAppList(ApiCall& call) {
  const bool isLab = call.runningEnv == kLabEnv;
  std::vector<VexaAppInstanceInfo> instances;
  call.Sink().Call(isLab ? &IVexaServiceUISink::GetOpenedAppInstanceList : &IVexaServiceUISink::GetAppInstanceList,
                   instances);

  QuolAppDataCache* cache = Cache();
  Json::Value answer;
  Json::Value& list = answer["openedAppList"] = Json::arrayValue;
  for (const VexaAppInstanceInfo& instance : instances) {
    const VExaRunningEnv env = isLab ? kLabEnv : instance.runningEnv;
    if (instance.appId.IsEmpty() || cache->IsKnownLauncherApp(instance.appId, env)) continue;
    // The client keeps a connected app's instance after the user has closed its page.
    const VexaConnectStatus connection = cache->mConnectStatus.Get(instance.appId, kMainClientEnv);
    if (connection.closed && connection.targetId == instance.webviewId) continue;
    if (!isLab && !IsListed(instance, call.runningEnv)) continue;
    VexaHead head;
    if (!isLab) QuolAppWebService::GetInstance()->GetCachedVexaHead(instance.appId, head, false);
    Json::Value& entry = list.append(Json::objectValue);
    entry["appId"] = ToJson(instance.appId);
    entry["appName"] = ToJson(head.displayName);
    entry["iconUrl"] = ToJson(head.icon);
    entry["isBetaApp"] = head.isBetaApp != 0;
    entry["isConnectedApp"] = cache->IsAppConnected(EnvOfConnections(call.runningEnv), instance.appId);
    entry["status"] = isLab ? kStatusOfLabApp : instance.flag;
  }
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cOpenApp(ApiCall& call) {
  J2COpenAppParam app;
  app.action = ReadWord(call.args, "action", kActions);
  call.args.Read("appId", app.appId);
  if (!app.action || (app.appId.IsEmpty() && app.action != J2COpenAppParam::CloseAll))
    return call.Fail(JsError::BadArguments);
  bool quickLaunch = true;
  call.args.Read("isVexaQuickLaunchEnabled", quickLaunch);
  app.openPurpose = quickLaunch ? kOpenByPage : kOpenWithoutQuickLaunch;
  app.source = ReadWord(call.args, "source", kSources);
  call.args.Read("appName", app.appName);
  call.args.Read("isSupportTransferQH", app.isSupportTransferQH);
  app.webviewId = call.webviewId;
  if (call.runningEnv == kLabEnv && app.action == J2COpenAppParam::Open) app.action = J2COpenAppParam::OpenLabApp;
  if (call.runningEnv == kLabEnv && app.action == J2COpenAppParam::Close) app.action = J2COpenAppParam::CloseLabApp;

  if (app.action == J2COpenAppParam::Add) OpenAddedApp(call, app);
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) {
    Log(kLogFailure, "j2cOpenApp") << " vexaServiceUISink is nullptr!";
    return call.Fail(JsError::Failed);
  }
  sink.Call(&IVexaServiceUISink::DoOpenAppAction, call.requestId, app);
  return call.Later();
}

Answered VExaCommonJsSdkHandler::j2cPostMessage(ApiCall& call) {
  if (call.params.IsEmpty()) return call.Fail(JsError::BadArguments);
  Log(kLogInfo, "j2cPostMessageToConnectApp") << ", appId: " << call.appId << ", env: " << call.runningEnv
                                              << ", isAppConnectedAfterMeeting: " << call.isAppConnectedAfterMeeting;
  const bool connected = SendToConnectedInstance(call);
  const bool inMeeting = SendInMeeting(call);
  return connected || inMeeting ? call.Ok() : call.Fail(JsError::MessageNotPosted);
}

Answered VExaCommonJsSdkHandler::j2cEndSyncData(ApiCall& call) {
  Log(kLogInfo, "j2cEndSyncData") << ", appId: " << call.appId << ", env: " << call.runningEnv
                                  << ", reqId: " << call.requestId;
  VexaServiceHelper* services = Cache()->GetServiceHelperByEnv(EnvOfOwnConnection(call));
  if (!services) return call.Fail(JsError::Failed);
  return services->HandleEndSyncDataApi(call.requestId, call, call.result) ? call.Done() : call.Later();
}

Answered VExaCommonJsSdkHandler::HandleAppBridgePubSub(ApiCall& call, bool publish) {
  HostPtr<ITolvaWebViewServiceEx> service = Kor::GetTolvaWebViewServiceEx();
  if (!service) return call.Fail(JsError::Failed);
  const AppBridgePubSubInfo info{call.appId, call.jsCallId, {}, {}, call.params, Kor::Time::Now(), call.webviewId};
  const int isAnswered = service.Call(&ITolvaWebViewServiceEx::HandleJsApiCall, publish, info, call.result);
  return isAnswered ? call.Done() : call.Later();
}

Answered VExaCommonJsSdkHandler::j2cQxAppBridgePub(ApiCall& call) { return HandleAppBridgePubSub(call, /*publish=*/true); }
Answered VExaCommonJsSdkHandler::j2cQxAppBridgeSub(ApiCall& call) { return HandleAppBridgePubSub(call, /*publish=*/false); }

}  // namespace quol_apps
