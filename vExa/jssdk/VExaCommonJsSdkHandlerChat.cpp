#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cSendMessageToChat(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxCloseWebview(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetUserEmails(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxSetCookie(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxDeleteCookie(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetVexaRequestInfo(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
