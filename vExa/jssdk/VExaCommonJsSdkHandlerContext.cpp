#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

int VExaCommonJsSdkHandler::j2cGetAppContext(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cGetQuolRoomContext(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
