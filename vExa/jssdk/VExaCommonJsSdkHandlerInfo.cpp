// What a page may know about the user and the client.
#include "platform/HostContext.h"
#include "vExa/core/Unbuilt.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"

namespace quol_apps {
namespace {

// Where the page that shows the launcher sits in the client; null for a page that is no launcher.
const char* LauncherPlace(const Text& webviewId, VExaRunningEnv env) {
  if (env == kLabEnv) return "LAB";
  OpenLauncherParam launcher;
  if (!VexaInterfaceImplV2::GetInstance().GetOpenLauncherParam(webviewId, launcher)) return nullptr;
  switch (launcher.purpose) {
    case kLauncherHome: return "DOCK";
    case kLauncherMeetingSource: return "POPOVER";
    case kLauncherChannel: return "CHANNEL";
    default: return "LAUNCHER";
  }
}

}  // namespace

JsSdkApiResult ComposeClientInfoJson(const Text& settings, const Text& webDomain, const Text& webviewId,
                                     VExaRunningEnv env) {
  Json::Value host, info;
  VexaUtil::ParseJsonData(settings, host, true);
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

int VExaCommonJsSdkHandler::j2cQxGetAuthToken(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetLanguage(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetChatInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetUserInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetPAAPLogServiceInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cGetHoverContext(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetQuolApiDomain(ApiCall&) { return UNBUILT(1); }

int VExaCommonJsSdkHandler::j2cQxGetClientInfo(ApiCall& call) {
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
  return 1;
}

}  // namespace quol_apps
