#include "vExa/core/Unbuilt.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

namespace quol_apps {

void VExaCommonJsSdkHandler::FinishSetVirtualBackground(const Text& requestId, int32_t code) {
  if (code == JsError::NoSmartBackgroundPackage) return;  // the host sets the picture once it has fetched the package
  if (const auto file = setBackgroundFiles_.extract(requestId)) RemoveFile(file.mapped());
}

int VExaCommonJsSdkHandler::ShowConsentForSetVB(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::HandleAddVBBeforeShowConsent(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cRemoveVirtualBackground(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cDeleteVirtualBackground(ApiCall&, const Text&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cGetVirtualBackgroundData(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::ContinueAddVirtualBackground(ApiCall& call) { return UNBUILT(call.Fail(JsError::Failed)); }
bool VExaCommonJsSdkHandler::AddVirtualBackground(const Text&, const Text&, uint32_t) { return UNBUILT(false); }
int32_t VExaCommonJsSdkHandler::DeleteVirtualBackground(const Text&) { return UNBUILT(JsError::Failed); }
int VExaCommonJsSdkHandler::HandleVBInPt(ApiCall& call) { return UNBUILT(call.Fail(JsError::Failed)); }
bool VExaCommonJsSdkHandler::ComposeCurrentVirtualBackgroundJson(Text&) { return UNBUILT(false); }

bool ParseSetVBParam(const Text&, bool&) { return UNBUILT(false); }
bool ParseJ2CVirtualBackgroundId(const Text&, Text&) { return UNBUILT(false); }
int32_t CheckCanSetVirtualBackground() { return UNBUILT(JsError::Failed); }
void ComposeVirtualBackgroundDataJson(const Text&, const Text&, Text&) { (void)UNBUILT(0); }

}  // namespace quol_apps
