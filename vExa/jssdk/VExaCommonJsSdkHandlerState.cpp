// What a page asks about its app's standing in the client.
#include <algorithm>

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceRecords.h"

namespace quol_apps {
namespace {

constexpr uint32_t kLargestWindow = 4096;

Answered AnswerWithAccessKey(ApiCall& call, const char* method) {
  if (!IsLoggedInForEnv(call.runningEnv)) {
    Log(kLogInfo, method) << " user is not login";
    return call.Ok();
  }
  bool valid = false;
  Kor::Time expiry;
  Text key;
  if (!Core()->GetValidWUX(call.requestId, valid, expiry, key)) {
    Log(kLogInfo, method) << " GetValidWUX failed";
    return call.Fail(JsError::Failed);
  }
  Log(kLogInfo, method) << " bValid: " << valid;
  if (!valid) return call.Later();  // the launcher answers when it has a new key
  return call.Ok(QuolAppLauncher::ComposeWuxAnswer(call, key, expiry));
}

}  // namespace

Answered VExaCommonJsSdkHandler::j2cSetAutoOpenState(ApiCall& call) {
  bool opens = false;
  if (!call.args.Read("autoOpen", opens)) return call.Fail(JsError::BadArguments);
  // The wish is judged by the user's list, which the meeting has only after asking. It comes while the user decides.
  if (VexaServiceHelper* services = IsMeetingEnv(call.runningEnv) ? call.Services() : nullptr) {
    std::vector<AutoOpenAppEntry> apps;
    Text listRequestId;
    services->GetAutoOpenAppsInfo(apps, listRequestId);
  }
  return AskConsent(call, ConsentItem::AutoOpen, [&](JsCallConsentRequest& request) { request.autoOpen = opens; });
}

Answered VExaCommonJsSdkHandler::FinishAutoOpenState(ApiCall& call) {
  bool opens = false;
  if (!call.args.Read("autoOpen", opens)) return call.Fail(JsError::BadArguments);
  VexaServiceHelper* services = call.Services();
  return services ? services->SetAutoOpenState(call, opens ? kAutoOpenAlways : kAutoOpenOff) : call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cGetAutoOpenState(ApiCall& call) {
  VexaServiceHelper* services = call.Services();
  if (!services) return call.Fail(JsError::Failed);
  if (IsMeetingEnv(call.runningEnv)) {
    services->QueueAutoOpenStateCall(call, call.requestId);
    return call.Later();
  }

  std::vector<AutoOpenAppEntry> apps;
  Text listRequestId;
  services->GetAutoOpenAppsInfo(apps, listRequestId);
  const auto own = std::find_if(apps.begin(), apps.end(), [&](const auto& app) { return app.appId == call.appId; });
  Json::Value answer;
  answer["autoOpen"] = own != apps.end() && own->openType == kAutoOpenAlways;
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cOpenUrlSession(ApiCall& call) {
  if (call.appId.IsEmpty() || call.curUrl.IsEmpty()) return call.Fail(JsError::Failed);
  UrlSessionInfo session;
  if (!call.args.ReadNonEmpty("url", session.url)) return call.Fail(JsError::BadArguments);
  session.webviewId = call.webviewId;
  if (const Json::Value* window = FindMember(call.args.Json(), "windowParam")) {
    uint32_t width, height;
    session.hasSize = Read(*window, "width", width) && Read(*window, "height", height) && width <= kLargestWindow &&
                      height <= kLargestWindow;
    if (session.hasSize) {
      session.width = width;
      session.height = height;
    }
  }
  const Json::Value* context = FindMember(call.args.Json(), "app_running_context");
  if (context && context->isObject()) session.appRunningContext = *context;

  const Text webRequestId = Kor::KorGUID().ToText();
  const JsOpenUrlInfo info{call.appId, call.curUrl, session.url, call.runningEnv, call.jsCallId, /*sessionFlag=*/1};
  AddUrlSession(webRequestId, session);
  if (Core()->SendJsOpenUrlRequest(call.requestId, call, info, webRequestId)) return call.Later();
  TakeUrlSession(webRequestId, session);
  return call.Fail(JsError::RequestNotSent);
}

Answered VExaCommonJsSdkHandler::j2cQxGetMarketplaceConfiguration(ApiCall& call) {
  if (IsMeetingEnv(call.runningEnv)) return call.Fail(JsError::NotInThisMeeting);
  return AnswerWithAccessKey(call, "j2cQxGetMarketplaceConfiguration");
}

Answered VExaCommonJsSdkHandler::j2cQxGetAuthToken(ApiCall& call) { return AnswerWithAccessKey(call, "j2cQxGetAuthToken"); }

}  // namespace quol_apps
