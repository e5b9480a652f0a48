#include "vExa/core/VexaModuleClient.h"

#include <cstring>

#include "vExa/core/Log.h"
#include "vExa/core/MainboardMessage.h"

namespace quol_apps {
namespace {

const char* NameForLog(const char* id) { return id ? id : "NULL"; }

}  // namespace

VexaModuleClient::VexaModuleClient() { Log(kLogInfo, "[VexaModuleClient::VexaModuleClient]"); }
VexaModuleClient::~VexaModuleClient() { Log(kLogInfo, "[VexaModuleClient::~VexaModuleClient]"); }

void VexaModuleClient::AsyncMessageReceived(const char* id, Kor::KorMQ_Msg*) {
  Log(kLogInfo, "[VexaModuleClient::AsyncMessageReceived]") << " id: " << NameForLog(id);
}

int VexaModuleClient::SyncMessageReceived(const char* id, Kor::KorMQ_Msg* message) {
  Log(kLogInfo, "[VexaModuleClient::SyncMessageReceived]") << " id: " << NameForLog(id);
  if (!id) return kNoId;
  const bool isBeforeTerm = std::strcmp(id, MainboardMessage::kBeforeTerm) == 0;
  if (!isBeforeTerm && std::strcmp(id, MainboardMessage::kAfterInit) != 0) return kHandled;

  MainboardMessage notice(isBeforeTerm ? MainboardMessage::kBeforeTermId : MainboardMessage::kAfterInitId, id);
  if (!notice.Parse(message)) {
    Log(kLogFailure, "[VexaModuleClient::SyncMessageReceived]")
        << " Error! fail to parse " << (isBeforeTerm ? "module before-term message" : "notify module after init message");
    return kUnreadable;
  }
  Log(kLogInfo, "[VexaModuleClient::SyncMessageReceived]")
      << " Received module " << (isBeforeTerm ? "before-term" : "after-init") << " message for app: " << notice.appName
      << (isBeforeTerm ? " Term" : " Init");
  if (isBeforeTerm) ShutDown();
  return kHandled;
}

void* VexaModuleClient::QueryInterface(const char* name) {
  return name && std::strcmp(name, kModuleInterface) == 0 ? static_cast<IVexaModuleAPI*>(this) : nullptr;
}

}  // namespace quol_apps

Kor::IKorMessageQueueClient* InitModule() { return new quol_apps::VexaModuleClient; }

int TermModule(Kor::IKorMessageQueueClient* client) {
  if (!client) return -1;
  delete client;
  return 0;
}
