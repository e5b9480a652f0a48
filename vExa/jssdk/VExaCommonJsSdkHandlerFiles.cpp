#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cQxNotifyStaticResourceUpdate(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxDownloadFile(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cPromptUpgradeRequest(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxSelectFile(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cMakePhoneCall(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
