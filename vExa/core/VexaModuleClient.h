// The module as the client's message queue knows it.
#pragma once

#include "platform/MessageQueue.h"
#include "vExa/core/VexaModuleMgr.h"

namespace quol_apps {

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
