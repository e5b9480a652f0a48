#include "platform/MessageQueue.h"

#include <map>

#include "platform/Control.h"
#include "platform/Locked.h"

namespace {

platform::Locked<std::map<Text, Kor::IKorMessageQueueClient*>>& Modules() {
  static auto* modules = new platform::Locked<std::map<Text, Kor::IKorMessageQueueClient*>>;
  return *modules;
}

}  // namespace

Kor::IKorMessageQueueClient* KorMQService::GetModule(const Text& name) {
  platform::Enter("MessageQueue");
  const auto modules = Modules().Lock();
  const auto found = modules->find(name);
  return found == modules->end() ? nullptr : found->second;
}

void KorMQService::AddModule(Kor::IKorMessageQueueClient* module) {
  const Text name = module->GetModuleName();
  (*Modules().Lock())[name] = module;
}

void KorMQService::RemoveModule(const Text& name) { Modules().Lock()->erase(name); }

KorMQService* KorMQ_GetService() {
  static KorMQService service;
  return platform::IsAvailable(platform::Service::MessageQueue) ? &service : nullptr;
}
