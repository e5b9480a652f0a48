// The message queue, through which the modules of a process find and call each other by name.
#pragma once

#include <cstdint>
#include <string>

#include "platform/KorString.h"

namespace Kor {

class KorMQ_Msg {
 public:
  KorMQ_Msg(uint32_t id, std::string bytes) : mId(id), mBytes(std::move(bytes)) {}

  uint32_t id() const { return mId; }
  const void* data() const { return mBytes.data(); }
  uint32_t length() const { return static_cast<uint32_t>(mBytes.size()); }

 private:
  uint32_t mId;
  std::string mBytes;
};

// A module, as the others see it.
class IKorMessageQueueClient {
 public:
  virtual ~IKorMessageQueueClient() = default;
  virtual void AsyncMessageReceived(const char* id, KorMQ_Msg* message) = 0;
  virtual int SyncMessageReceived(const char* id, KorMQ_Msg* message) = 0;  // 0 when handled
  virtual const char* GetModuleName() = 0;
  virtual int Reserved1() { return 0; }
  virtual int Reserved2() { return 0; }
  virtual void* QueryInterface(const char* name) = 0;  // null when it has none of that name
  virtual int Reserved3() { return 0; }
};

}  // namespace Kor

class KorMQService {
 public:
  Kor::IKorMessageQueueClient* GetModule(const Text& name);  // null when it isn't there

  // The host's part: modules come and go, under the name that they give.
  void AddModule(Kor::IKorMessageQueueClient* module);
  void RemoveModule(const Text& name);
};

KorMQService* KorMQ_GetService();  // may be null

// An interface of a module, or null when any of the three is missing.
template <class Interface>
Interface* FindHostInterface(const char* module, const char* name) {
  KorMQService* service = KorMQ_GetService();
  Kor::IKorMessageQueueClient* client = service ? service->GetModule(module) : nullptr;
  return client ? static_cast<Interface*>(client->QueryInterface(name)) : nullptr;
}

namespace platform {

// A module of the in-process host that has one interface. It can be taken away and put back.
template <class Interface>
class HostModule final : public Kor::IKorMessageQueueClient {
 public:
  HostModule(const char* name, const char* interfaceName, Interface* api)
      : mName(name), mInterfaceName(interfaceName), mApi(api) {}

  void SetAvailable(bool available) {
    KorMQService service;
    available ? service.AddModule(this) : service.RemoveModule(mName);
  }

  void AsyncMessageReceived(const char*, Kor::KorMQ_Msg*) override {}
  int SyncMessageReceived(const char*, Kor::KorMQ_Msg*) override { return 0; }
  const char* GetModuleName() override { return mName; }
  void* QueryInterface(const char* name) override { return name && Text(mInterfaceName) == name ? mApi : nullptr; }

 private:
  const char* mName;
  const char* mInterfaceName;
  Interface* mApi;
};

}  // namespace platform
