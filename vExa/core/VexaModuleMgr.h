// Hands out the module's services to the host.
#pragma once

#include "vExa/core/IVexaModuleAPI.h"

namespace quol_apps {

class VexaModuleMgr : public IVexaModuleAPI {
 public:
  VexaModuleMgr();
  ~VexaModuleMgr() override;

  IVexaService* GetPtService(bool create) override;
  void ReleasePtService() override;
  IVexaService* GetConfService(bool create) override;
  void ReleaseConfService() override;
  IVexaService* GetPhoneService(bool create) override;
  void ReleasePhoneService() override;
  IVexaService* GetContactCenterService(bool create) override;
  void ReleaseContactCenterService() override;
  IVexaCommonInterface* GetVexaCommonApi(bool create) override;
  IVexaCommon* GetVexaCommon() override;
  IVexaJSRegister* GetJsSdkHandlerRegister() override;
  void SetConfAppDelegate(IConfAppDelegate* delegate) override;
  void SetPtAppDelegate(IPtAppDelegate* delegate) override;
  void SetVexaWebviewDelegate(IVexaWebviewDelegate* delegate) override;
  void SignOff() override;

 protected:
  // The host is about to end.
  void ShutDown();

 private:
  // Owned from the first get to the release. One that is never released stays until the process ends.
  IVexaService* mPtService = nullptr;
  IVexaService* mConfService = nullptr;
  IVexaService* mPhoneService = nullptr;
  IVexaService* mContactCenterService = nullptr;
  IVexaCommonInterface* mCommonApi = nullptr;
};

}  // namespace quol_apps
