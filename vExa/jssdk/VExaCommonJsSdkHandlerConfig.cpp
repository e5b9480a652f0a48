// How a page declares itself, and what it may ask about its surroundings.
#include <optional>
#include <utility>

#include "vExa/core/ConstantTables.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// A verified configuration that is at hand already: it came for this very call, or along with the context of the page, which
// has to be at home for it. Used once.
std::optional<VexaJsConfigResult> TakePreparedConfig(const ApiCall& call) {
  if (auto ofCall = Cache()->mLocalAppJsConfigs.extract(call.requestId)) return ofCall.mapped();
  if (!VexaInterfaceImplV2::GetInstance().IsAtOwnAddress(call.appId, call.webviewId, call.curUrl)) return std::nullopt;
  return std::exchange(call.OpenedWith()->config, std::nullopt);
}

}  // namespace

Answered VExaCommonJsSdkHandler::j2cConfig(ApiCall& call) {
  UrlStructure page;
  if (!VexaUtil::GetUrlStructure(call.curUrl, page)) return call.Fail(JsError::BadPageUrl);
  std::vector<Text> names;
  if (!call.args.Read("js_api_lists", names)) return call.Fail(JsError::BadArguments);

  VerifyJsConfigInfo info;
  info.appId = call.appId;
  info.curUrl = call.curUrl;
  info.apiList.insert(names.begin(), names.end());
  if (const Json::Value* size = FindMember(call.args.Json(), "size")) {
    Read(*size, "width", info.width);
    Read(*size, "height", info.height);
  }
  info.webviewId = call.webviewId;
  info.appRunningEnv = call.runningEnv;
  call.args.Read("sdkVersion", info.sdkVersion);
  info.jsCallId = call.jsCallId;

  VexaInterfaceImpl* core = Core();
  if (const auto config = TakePreparedConfig(call)) {
    core->AddPendingWebRequest(call.requestId, call.requestId, call);
    core->PumpMsg_OnVerifyVexaJsConfig(call.requestId, info, *config);
    return call.Later();
  }

  return AskMarketplace(call, [&](VexaWebApiAccessor& accessor, const Text& webRequestId) {
    return accessor.VerifyVexaJsConfig(info, webRequestId);
  });
}

Answered VExaCommonJsSdkHandler::j2cGetSupportedJsApis(ApiCall& call) {
  if (call.appId.IsEmpty() || call.curUrl.IsEmpty()) return call.Fail(JsError::Failed);
  const Text context = Cache()->GetRunningContextName(call.runningEnv, call.appId, call.webviewId);
  if (context == "inCollaborateSidecar") return call.Ok(ComposeSupportedApisJson(BasicJsApiList()));
  return AskMarketplace(call, [&](VexaWebApiAccessor& accessor, const Text& webRequestId) {
    return accessor.JsGetSupportedApisRequest({call.appId, call.curUrl, call.runningEnv, call.jsCallId}, webRequestId);
  });
}

Answered VExaCommonJsSdkHandler::j2cGetRunningContext(ApiCall& call) {
  return call.Ok(ToJson(Cache()->GetRunningContextName(call.runningEnv, call.appId, call.webviewId)));
}

}  // namespace quol_apps
