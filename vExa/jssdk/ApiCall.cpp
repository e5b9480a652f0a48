/*
 * Carries a page's call from its arguments to its answer. Arguments are parsed on first use and
 * kept, and long ones are copied and parsed with the module lock released. A body that is done
 * leaves its answer in `result` for Finish to deliver. One that waits for the marketplace returns
 * Later, and its answer comes under the call's requestId.
 */
#include "vExa/jssdk/ApiCall.h"

#include "platform/Guid.h"
#include "vExa/core/IVexaJSRegister.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsApiTable.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {

const Json::Value& CallArgs::Json() const {
  if (mJson) return *mJson;
  const bool isLong = mCall.params.GetLength() >= VexaUtil::kLongText;
  const ModuleLock::Release away(isLong);
  Json::Value json;
  if (!VexaUtil::ParseJsonData(mCall.params, json, true)) {
    // A failed parse is kept as null too, so later reads find nothing and the text is neither
    // parsed nor logged again.
    json = Json::nullValue;
    LogUnreadableArguments(mCall.funcName);
  }
  mJson = VexaUtil::KeepJson(std::move(json), isLong);
  return *mJson;
}

// The returned copy is built before `away` ends, so a long text is copied entirely with the lock
// released.
J2CAPIInfo ApiCall::CopyOf(const JsApiCallInfo& call) {
  const ModuleLock::Release away(call.params.GetLength() >= VexaUtil::kLongText);
  return J2CAPIInfo(call);
}

Answered ApiCall::Ok(const Json::Value& value) { return Ok(VexaUtil::JsonToString(value)); }

// After Later, `result` may still hold its preset Failed, which must not go out as the answer.
void ApiCall::Finish(Answered answered) {
  if (answered.IsNow()) DeliverJsSdkCallResult(requestId, result);
}

bool ApiCall::IsPageGone() const {
  if (!Core()->IsGone(Page())) return false;
  Log(kLogInfo, "IsPageGone") << ", appId:" << appId << ", funcName:" << funcName << ", reqId:" << requestId;
  return true;
}

OpenDataPtr ApiCall::OpenedWith() const { return openData ? openData : Cache()->GetOpenData(appId, runningEnv, webviewId); }

IConfAppDelegate* ApiCall::Meeting() const { return quol_apps::Meeting(); }

IPtAppDelegate* ApiCall::MainClient() const { return quol_apps::MainClient(); }

VexaServiceHelper* ApiCall::Services() const { return Cache()->GetServiceHelperByEnv(runningEnv); }

VexaServiceHelperConf* ApiCall::MeetingServices() const { return VexaInterfaceImpl::GetMeetingHelper(); }

// Null also when the helper of that environment is of another class.
VexaServiceHelperPt* ApiCall::MainClientServices() const {
  return dynamic_cast<VexaServiceHelperPt*>(Cache()->GetServiceHelperByEnv(kMainClientEnv));
}

HostPtr<IVexaServiceUISink> ApiCall::Sink() const { return sdk.GetVexaServiceUISink(runningEnv); }

// Without a registry the result is dropped.
void DeliverJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result) {
  if (IVexaJSRegister* registry = Core()->GetJSRegister()) registry->SetJsSdkCallResult(requestId, result);
}

Answered AskMarketplace(ApiCall& call, const std::function<bool(VexaWebApiAccessor&, const Text& webRequestId)>& send) {
  VexaInterfaceImpl* core = Core();
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  // Entered first: the reply may be quicker than the return.
  Text webRequestId = Kor::KorGUID().ToText();
  core->AddPendingWebRequest(webRequestId, call.requestId, call);
  if (accessor && send(*accessor, webRequestId)) return call.Later();

  // Nothing went out, so no reply will come to remove the entry: it is taken back, and the call is
  // answered here.
  J2CAPIInfo unsent;
  Text requestId;
  core->TakePendingWebRequest(webRequestId, requestId, unsent);
  return call.Fail(JsError::RequestNotSent);
}

JsCallConsentRequest NewConsentRequest(const ApiCall& call, ConsentItem item) {
  return {call, item, call.sdk.FindRememberedConsent(call.runningEnv, call.appId, item)};
}

Answered AskConsent(ApiCall& call, JsCallConsentRequest& request) { return call.sdk.BeginJsCallConsent(call, request); }

}  // namespace quol_apps
