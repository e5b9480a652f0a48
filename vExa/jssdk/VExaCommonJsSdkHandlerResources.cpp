// What an app was opened with, what it is made of, and what the client makes or asks for it.
#include <algorithm>
#include <optional>

#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/MarketplaceRecords.h"

namespace quol_apps {

Answered VExaCommonJsSdkHandler::j2cQxGetStaticResourceConfiguration(ApiCall& call) {
  if (call.appId.IsEmpty()) return call.Fail(JsError::Failed);
  QuolAppDataCache* cache = Cache();
  const VexaUserRecordPtr user = cache->GetUserRecord(call.runningEnv);
  const auto own = user->appRecords.find(call.appId);
  const VexaInternalAppConf app = own == user->appRecords.end() ? VexaInternalAppConf() : own->second;
  const auto home = std::ranges::find(user->appHomeUrls, call.appId, &VexaAppHomeUrl::appId);

  const StaticResourceConf& resource = app.staticResourceConf;
  Json::Value answer;
  answer["domain"] = ToJson(cache->GetAppDomain(call.appId, call.runningEnv));
  answer["ext"] = ToJson(app.ext);
  answer["home_url_domain"] = ToJson(home == user->appHomeUrls.end() ? Text() : GetHttpsOrigin(home->homeUrl));
  answer["download_url_domain"] = ToJson(GetHttpsOrigin(resource.downloadUrl));
  answer["download_url_backup_domain"] = ToJson(GetHttpsOrigin(resource.backupDownloadUrl));
  answer["cdn_html_url_domain"] = ToJson(GetHttpsOrigin(resource.htmlUrl));
  answer["cdn_html_url_backup_domain"] = ToJson(GetHttpsOrigin(resource.backupHtmlUrl));
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cQxGetOpenAppParam(ApiCall& call) {
  const std::optional<Text> action = call.OpenedWith()->openParamText;
  if (!action) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["action"] = ToJson(*action);
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cQxTextToImage(ApiCall& call) {
  IWebServiceDelegate* web = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!web) return call.Fail(JsError::Failed);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  GenerateAIImageParam param;
  param.requestId = call.requestId;
  call.args.Read("query", param.query);
  call.args.Read("orientation", param.orientation);
  call.args.Read("size", param.size);
  call.args.Read("color", param.color);
  call.args.Read("locale", param.locale);
  const bool sent = web->RequestGenerateVBImage(call.appId, call.runningEnv == kMeetingEnv, param);
  return sent ? call.Later() : call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cQxShowConsentDialog(ApiCall& call) {
  JsCallConsentRequest::Question question;
  const bool isRead = call.args.Read("title", question.title) && call.args.Read("message", question.message) &&
                      call.args.Read("btnYes", question.yesButton) && call.args.Read("btnNo", question.noButton);
  if (!isRead) return call.Fail(JsError::BadArguments);
  call.args.Read("showRemember", question.showRemember);
  return AskConsent(call, ConsentItem::QuestionOfApp, [&](JsCallConsentRequest& request) { request.question = question; });
}

}  // namespace quol_apps
