// The module as the client's message queue knows it, and the two functions that the bundle exports.
#pragma once

#include "platform/MessageQueue.h"
#include "vExa/core/VexaModuleMgr.h"

namespace quol_apps {

inline constexpr const char* kModuleName = "com.quolus.module.vexa";
inline constexpr const char* kModuleInterface = "quolus.class.IVexaModuleAPI";

class VexaModuleClient : public Kor::IKorMessageQueueClient, public VexaModuleMgr {
 public:
  VexaModuleClient();
  ~VexaModuleClient() override;

  enum MessageResult { kHandled = 0, kNoId = 4, kUnreadable = 7 };

  void AsyncMessageReceived(const char* id, Kor::KorMQ_Msg* message) override;
  int SyncMessageReceived(const char* id, Kor::KorMQ_Msg* message) override;
  const char* GetModuleName() override { return kModuleName; }
  void* QueryInterface(const char* name) override;
};

}  // namespace quol_apps

extern "C" {
// The host owns the client until it hands it back.
__attribute__((visibility("default"))) Kor::IKorMessageQueueClient* InitModule();
__attribute__((visibility("default"))) int TermModule(Kor::IKorMessageQueueClient* client);
}
