// What a page may know about the user and the client.
#include <optional>

#include "platform/HostContext.h"
#include "platform/MessageQueue.h"
#include "platform/Telemetry.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/IWebServiceDelegate.h"

namespace quol_apps {
namespace {

// Where the page that shows the launcher sits in the client; null for a page that is no launcher.
const char* LauncherPlace(const Text& webviewId, VExaRunningEnv env) {
  if (env == kLabEnv) return "LAB";
  OpenLauncherParam launcher;
  if (!VexaInterfaceImplV2::GetInstance().GetOpenLauncherParam(webviewId, launcher)) return nullptr;
  switch (launcher.purpose) {
    case kLauncherHome:
      return "DOCK";
    case kLauncherMeetingSource:
      return "POPOVER";
    case kLauncherChannel:
      return "CHANNEL";
    default:
      return "LAUNCHER";
  }
}

// Calls the host, so the caller has let the lock go.
iQuoltelemetryAPI* GetQuolTelemetryAPI() {
  KorMQService* service = KorMQ_GetService();
  if (!service) {
    Log(kLogFailure, "GetQuolTelemetryAPI") << ", KorMQ_GetService faild";
    return nullptr;
  }
  Kor::IKorMessageQueueClient* client = service->GetModule("com.Kelbrix.module.QuolTelemetry");
  if (!client) {
    Log(kLogFailure, "GetQuolTelemetryAPI") << ", query client faild";
    return nullptr;
  }
  return static_cast<iQuoltelemetryAPI*>(client->QueryInterface("quolus.class.iQuoltelemetryAPI"));
}

std::optional<TelemetryClientInfo> GetTelemetryClient() {
  ModuleLock::Release away;
  iQuoltelemetryAPI* telemetry = GetQuolTelemetryAPI();
  if (!telemetry) return std::nullopt;
  return telemetry->GetClientInfo();
}

}  // namespace

JsSdkApiResult ComposeClientInfoJson(const Text& settings, const Text& webDomain, const Text& webviewId,
                                     VExaRunningEnv env) {
  Json::Value host, info;
  if (!VexaUtil::ParseJsonData(settings, host, true)) host = {};  // the parser leaves what it had read so far
  for (const char* name : {"dateFormat", "dateFormatMMdd", "shortDateFormat"})
    if (Text format; Read(host, name, format)) info[name] = ToJson(format);
  if (bool is24; Read(host, "is24TimeFormat", is24)) info["hourUnit"] = is24 ? "24" : "12";
  if (bool logs; Read(host, "isLogEnabled", logs)) info["logClient"] = logs;

  info["webDomain"] = ToJson(webDomain);
  // Browsers don't know the short name.
  const Text zone = Kor::GetCurrentTimeZone();
  info["timeZone"] = zone.CompareNoCase("SST") == 0 ? Json::Value("Pacific/Guadalcanal") : ToJson(zone);
  info["os"] = ToJson(QuolAppDataCache::GetOsName());
  info["product"] = ToJson(QuolAppDataCache::GetProductName());
  if (const char* place = LauncherPlace(webviewId, env)) info["context"] = place;
  return {JsError::Ok, VexaUtil::JsonToString(info), {}};
}

Answered VExaCommonJsSdkHandler::j2cQxGetLanguage(ApiCall& call) {
  IWebServiceDelegate* web = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!web) return call.Fail(JsError::Failed);
  Json::Value answer;
  const Text language = web->GetLanguage();
  if (language.IsEmpty()) return call.Fail(JsError::NoLanguage);
  answer["language"] = ToJson(language);
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cQxGetUserInfo(ApiCall& call) {
  VexaServiceHelper* services = call.Services();
  return services ? call.Ok(services->ComposeUserInfoJson()) : call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cQxGetChatInfo(ApiCall& call) {
  QuolAppDataCache* cache = Cache();
  const std::optional<VexaChatContext> chat = call.OpenedWith()->chat;
  if (!chat) return call.Fail(JsError::Failed);
  Json::Value info;
  for (const auto& [name, text] : {std::pair{"action_id", &chat->action_id},
                                   {"message_id", &chat->message_id},
                                   {"thread_id", &chat->thread_id},
                                   {"session_id", &chat->session_id},
                                   {"trigger_id", &chat->trigger_id},
                                   {"typ", &chat->typ},
                                   {"of", &chat->of},
                                   {"customPayload", &chat->customPayload},
                                   {"phone_sms_extension", &chat->phone_sms_extension}})
    info[name] = ToJson(*text);
  OpenAppParam opened;
  if (VexaInterfaceImplV2::GetInstance().GetOpenAppParam(call.webviewId, opened))
    info["client_id"] = ToJson(opened.auxText1);
  if (IsMeetingEnv(call.runningEnv)) {
    if (IConfAppDelegate* meeting = call.Meeting()) info["user_id"] = ToJson(meeting->GetMyAccountUserId());
  } else if (IPtAppDelegate* client = call.MainClient()) {
    info["user_id"] = ToJson(client->GetCurrentUserId());
  }
  info["domain"] = ToJson(cache->GetAppDomain(call.appId, call.runningEnv));
  info["device_type"] = ToJson(QuolAppDataCache::GetDeviceType());
  return call.Ok(info);
}

Answered VExaCommonJsSdkHandler::j2cQxGetPAAPLogServiceInfo(ApiCall& call) {
  IWebServiceDelegate* web = VexaInterfaceImpl::GetWebServiceDelegate();
  Text url;
  int32_t toggle = 0;
  if (!web || !web->GetLogServiceInfo(IsMeetingEnv(call.runningEnv), url, toggle)) return call.Fail(JsError::Failed);
  Json::Value info;
  info["url"] = ToJson(url);
  info["toggle"] = toggle;
  if (const std::optional<TelemetryClientInfo> client = GetTelemetryClient()) {
    info["client_type"] = ToJson(client->clientType);
    info["client_version"] = ToJson(client->clientVersion);
    info["cluster_db_name"] = ToJson(client->clusterDbName);
    info["user_id"] = ToJson(client->userId);
    info["account_id"] = ToJson(client->accountId);
    info["device_id"] = ToJson(client->deviceId);
    info["device_model"] = ToJson(client->deviceModel);
    info["os_name"] = ToJson(client->osName);
    info["os_version"] = ToJson(client->osVersion);
  }
  return call.Ok(info);
}

Answered VExaCommonJsSdkHandler::j2cGetHoverContext(ApiCall& call) {
  const std::optional<VexaChatContext> chat = call.OpenedWith()->chat;
  HoverLinkAppInfo app;
  if (!chat) {
    Log(kLogFailure, "j2cGetHoverContext") << ", Get chat app info failed.";
    return call.Fail(JsError::Failed);
  }
  if (!VexaInterfaceImplV2::GetInstance().FindInternalHoverAppInfo(chat->link, app)) {
    Log(kLogFailure, "j2cGetHoverContext") << ", Get hover app info failed.";
    return call.Fail(JsError::Failed);
  }
  IPtAppDelegate* client = IsMeetingEnv(call.runningEnv) ? nullptr : call.MainClient();
  Json::Value context;
  context["link"] = ToJson(chat->link);
  context["biz_name"] = ToJson(app.name);
  context["uris"]["view_post"] = ToJson(client ? client->ResolvePtUrl(app.view_post) : app.view_post);
  return call.Ok(context);
}

Answered VExaCommonJsSdkHandler::j2cQxGetQuolApiDomain(ApiCall& call) {
  Text service, domain;
  if (!call.args.ReadNonEmpty("serviceName", service)) return call.Fail(JsError::BadArguments);
  const VexaUserRecordPtr user = Cache()->GetUserRecord(call.runningEnv);
  if (service.CompareNoCase("marketplace") == 0) domain = user->marketplaceDomain;
  if (service.CompareNoCase("connector") == 0) domain = user->connectorDomain;
  if (service.CompareNoCase("docs") == 0) {
    IConfAppDelegate* meeting = call.Meeting();
    IPtAppDelegate* client = call.MainClient();
    if (IsMeetingEnv(call.runningEnv))
      domain = meeting ? meeting->GetQuolApiDomain() : Text();
    else
      domain = client ? client->GetQuolApiDomain() : Text();
  }
  if (domain.IsEmpty()) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["domain"] = ToJson(domain);
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cQxGetClientInfo(ApiCall& call) {
  Text settings, webDomain;
  if (IsMeetingEnv(call.runningEnv)) {
    IConfAppDelegate* meeting = call.Meeting();
    if (!meeting) return call.Fail(JsError::Failed);
    if (meeting->IsLoggedIn()) {
      // The main client knows the user's formats.
      Json::Value question;
      question["reqId"] = ToJson(call.requestId);
      return AskPt(call.requestId, ProcessMessage::GetDateFormat, question) ? call.Later() : call.Fail(JsError::Failed);
    }
    webDomain = meeting->GetMeetingInfoText();
  } else {
    IPtAppDelegate* client = call.MainClient();
    if (!client) return call.Fail(JsError::Failed);
    client->GetDateFormat(settings);
    webDomain = client->ResolvePtUrl(client->GetPtClientText());
  }
  call.result = ComposeClientInfoJson(settings, webDomain, call.webviewId, call.runningEnv);
  return call.Done();
}

}  // namespace quol_apps
