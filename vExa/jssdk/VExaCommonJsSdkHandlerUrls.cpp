// What a page shows outside its web view: an address in the browser, a notification.
#include "platform/Guid.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/webservice/MarketplaceRecords.h"

namespace quol_apps {

// Pages of the waiting room open links in the system's browser, whatever their domain.
Answered VExaCommonJsSdkHandler::j2cOpenUrl(ApiCall& call) {
  if (call.runningEnv == kWaitingRoomEnv) return j2cQxOpenUrl(call);
  if (call.appId.IsEmpty() || call.curUrl.IsEmpty()) return call.Fail(JsError::Failed);
  Text url;
  if (!call.args.ReadNonEmpty("url", url)) return call.Fail(JsError::BadArguments);

  // The marketplace knows which domains an app may open.
  const JsOpenUrlInfo info{call.appId, call.curUrl, url, call.runningEnv, call.jsCallId};
  const bool sent = Core()->SendJsOpenUrlRequest(call.requestId, call, info, Kor::KorGUID().ToText());
  return sent ? call.Later() : call.Fail(JsError::RequestNotSent);
}

Answered VExaCommonJsSdkHandler::j2cShowNotification(ApiCall& call) {
  VexaNotificationInfo notification{call.appId, {}, {}, call.webviewId};
  if (!call.args.ReadNonEmpty("title", notification.title) || !call.args.ReadNonEmpty("message", notification.message))
    return call.Fail(JsError::BadArguments);
  IPtAppDelegate* client = call.runningEnv == kMainClientEnv ? call.MainClient() : nullptr;
  if (client && client->IsNotificationSuppressed()) return call.Fail(JsError::DoNotDisturb);
  call.Sink().Call(&IVexaServiceUISink::ShowNotification, notification);
  return call.Ok();
}

}  // namespace quol_apps
