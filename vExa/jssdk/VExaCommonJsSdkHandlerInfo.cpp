#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cQxGetAuthToken(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetLanguage(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetChatInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetUserInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetClientInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetPAAPLogServiceInfo(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cGetHoverContext(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetQuolApiDomain(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
