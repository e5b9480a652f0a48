// The way into the module: the two functions that the bundle exports, and what the host asks the module for.
#pragma once

#include "platform/MessageQueue.h"

// A host that loads the bundle finds them by name; `decltype(&InitModule)` is the type of what it finds.
extern "C" {
// The host owns the client until it hands it back.
__attribute__((visibility("default"))) Kor::IKorMessageQueueClient* InitModule();
__attribute__((visibility("default"))) int TermModule(Kor::IKorMessageQueueClient* client);
}

namespace quol_apps {

inline constexpr const char* kModuleName = "com.quolus.module.vexa";
// The client's QueryInterface answers this name with the IVexaModuleAPI.
inline constexpr const char* kModuleInterface = "quolus.class.IVexaModuleAPI";

class IConfAppDelegate;
class IPtAppDelegate;
class IVexaCommon;
class IVexaCommonInterface;
class IVexaJSRegister;
class IVexaService;
class IVexaWebviewDelegate;

class IVexaModuleAPI {
 public:
  virtual ~IVexaModuleAPI() = default;

  // The service helper of the main client, the meeting, the phone and the contact centre. Without `create` only one that
  // exists already, else null.
  virtual IVexaService* GetPtService(bool create) = 0;
  virtual void ReleasePtService() = 0;
  virtual IVexaService* GetConfService(bool create) = 0;
  virtual void ReleaseConfService() = 0;
  virtual IVexaService* GetPhoneService(bool create) = 0;
  virtual void ReleasePhoneService() = 0;
  virtual IVexaService* GetContactCenterService(bool create) = 0;
  virtual void ReleaseContactCenterService() = 0;

  virtual IVexaCommonInterface* GetVexaCommonApi(bool create) = 0;
  virtual IVexaCommon* GetVexaCommon() = 0;
  virtual IVexaJSRegister* GetJsSdkHandlerRegister() = 0;

  // The module does not own what it is given; null takes the delegate away. A delegate is called unlocked, on any thread.
  // The one before is taken back by the rules in IVexaServiceUISink.h: its calls are waited for, and none begins afterwards.
  virtual void SetConfAppDelegate(IConfAppDelegate* delegate) = 0;
  virtual void SetPtAppDelegate(IPtAppDelegate* delegate) = 0;
  virtual void SetVexaWebviewDelegate(IVexaWebviewDelegate* delegate) = 0;

  // The user signed off from the main client, whose services give their sinks back: the next user needs them set anew.
  virtual void SignOff() = 0;
};

}  // namespace quol_apps
