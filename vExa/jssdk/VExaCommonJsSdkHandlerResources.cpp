#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cQxGetStaticResourceConfiguration(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetOpenAppParam(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxTextToImage(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxShowConsentDialog(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
