#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cSetAutoOpenState(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cGetAutoOpenState(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cOpenUrlSession(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxGetMarketplaceConfiguration(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
