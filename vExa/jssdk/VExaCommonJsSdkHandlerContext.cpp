// What the marketplace knows of the context in which the app runs.
#include "vExa/core/Log.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace quol_apps {

Answered VExaCommonJsSdkHandler::j2cGetAppContext(ApiCall& call) {
  return AskMarketplace(call, [&](VexaWebApiAccessor& accessor, const Text& webRequestId) {
    Log(kLogInfo, "GetVexaContextCheckInfo") << ", start";
    auto request =
        VexaWebApiAccessor::NewRequest<MyMarketplaceVexaStartContextCheck>(call.appId, call.runningEnv, kTokenOfApp);
    request->mWebviewVersion = {};
    request->mIdSet = accessor.GetIdSet();
    request->mRefText = call.jsCallId;
    return accessor.SendMarketplaceRequest(std::move(request), webRequestId);
  });
}

// Room systems answer it; this client is none.
Answered VExaCommonJsSdkHandler::j2cGetQuolRoomContext(ApiCall& call) { return call.Fail(JsError::Failed); }

}  // namespace quol_apps
