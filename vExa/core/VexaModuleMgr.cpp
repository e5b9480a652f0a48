#include "vExa/core/VexaModuleMgr.h"

#include <utility>

#include "platform/HostContext.h"
#include "platform/Tasks.h"
#include "vExa/core/DeleteWhenUnused.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/IWebServiceDelegate.h"

namespace quol_apps {
namespace {

// The helper is stored before it calls the host, so that a thread that asks meanwhile gets the same one.
template <class Helper, class... Arguments>
IVexaService* Get(IVexaService*& service, bool create, Arguments... arguments) {
  ModuleLock::Hold hold;
  if (service || !create) return service;
  auto* helper = new Helper(arguments...);
  service = helper;
  helper->Start();
  return service;
}

void Release(IVexaService*& service) {
  ModuleLock::Hold hold;
  std::unique_ptr<VexaServiceHelper> helper(static_cast<VexaServiceHelper*>(std::exchange(service, nullptr)));
  if (!helper) return;
  helper->Retire();
  DeleteWhenUnused(std::move(helper));
}

void StopTimedTasks() {
  HostPtr<TaskManager>(GetQXTManager()).Call(&TaskManager::StopModuleTasks, TaskAttr::kModuleGroup, 0);
}

}  // namespace

VexaModuleMgr::VexaModuleMgr() {
  Log(kLogTrace, "VexaModuleMgr");
  VexaInterfaceImpl::Start();
}
VexaModuleMgr::~VexaModuleMgr() { Log(kLogTrace, "~VexaModuleMgr"); }

IVexaService* VexaModuleMgr::GetPtService(bool create) {
  return Get<VexaServiceHelperPt>(mPtService, create, kMainClientService);
}
IVexaService* VexaModuleMgr::GetPhoneService(bool create) {
  return Get<VexaServiceHelperPt>(mPhoneService, create, kPhoneService);
}
IVexaService* VexaModuleMgr::GetContactCenterService(bool create) {
  return Get<VexaServiceHelperPt>(mContactCenterService, create, kContactCenterService);
}

IVexaService* VexaModuleMgr::GetConfService(bool create) { return Get<VexaServiceHelperConf>(mConfService, create); }

void VexaModuleMgr::ReleasePtService() { Release(mPtService); }
void VexaModuleMgr::ReleaseConfService() { Release(mConfService); }
void VexaModuleMgr::ReleasePhoneService() { Release(mPhoneService); }
void VexaModuleMgr::ReleaseContactCenterService() { Release(mContactCenterService); }

IVexaCommonInterface* VexaModuleMgr::GetVexaCommonApi(bool create) {
  ModuleLock::Hold hold;
  if (!mCommonApi && create) mCommonApi = Core();
  return mCommonApi;
}

IVexaCommon* VexaModuleMgr::GetVexaCommon() {
  GetVexaCommonApi(true);
  return &VexaInterfaceImplV2::GetInstance();
}

IVexaJSRegister* VexaModuleMgr::GetJsSdkHandlerRegister() {
  ModuleLock::Hold hold;
  return Core()->GetJSRegister();
}

void VexaModuleMgr::SetConfAppDelegate(IConfAppDelegate* delegate) {
  ModuleLock::Hold hold;
  Core()->SetConfAppDelegate(delegate);
}

void VexaModuleMgr::SetPtAppDelegate(IPtAppDelegate* delegate) {
  ModuleLock::Hold hold;
  Core()->SetPtAppDelegate(delegate);
}

void VexaModuleMgr::SetVexaWebviewDelegate(IVexaWebviewDelegate* delegate) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SetVexaWebviewDelegate") << ", pWebviewDelegate:" << delegate;
  VexaInterfaceImplV2::GetInstance().SetVexaWebviewDelegate(delegate);
}

void VexaModuleMgr::SignOff() {
  ModuleLock::Hold hold;
  for (IVexaService* VexaModuleMgr::*service :
       {&VexaModuleMgr::mPtService, &VexaModuleMgr::mPhoneService, &VexaModuleMgr::mContactCenterService})
    if (this->*service) (this->*service)->SignOff();
  if (mConfService)
    Core()->ForgetUserOfMeeting();
  else if (!mPtService && !mPhoneService && !mContactCenterService)  // the client has released them first
    Core()->SignOff();
}

void VexaModuleMgr::ShutDown() {
  const ModuleLock::OneEnd patience;
  ReleasePtService();
  ReleaseContactCenterService();
  ReleasePhoneService();
  ReleaseConfService();
  {
    ModuleLock::Hold hold;
    OnOtherProcessGone();  // whoever waits for it hears so
    if (IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate()) webService->Uninit();
  }
  StopTimedTasks();
  VexaInterfaceImpl::ShutDown();
  StopTimedTasks();  // threads that were still in the module may have begun more
  if (Kor::GetProcessType() != Kor::kEmbeddedProcess) return;
  ModuleLock::Hold hold;
  mCommonApi = nullptr;
}

}  // namespace quol_apps
