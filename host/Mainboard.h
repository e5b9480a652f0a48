// The two messages by which the client tells its modules that it has started, and that it is about to end.
#pragma once

#include "platform/MessageQueue.h"

namespace host {

struct MainboardMessage {
  const char* name;
  uint32_t id;
};
inline constexpr MainboardMessage kNotifyAfterInit = {"com.Quol.app.mainboard.notifyAfterInit", 20005};
inline constexpr MainboardMessage kNotifyBeforeTerm = {"com.Quol.app.mainboard.notifyBeforeTerm", 20006};

int SendMainboardMessage(Kor::IKorMessageQueueClient& module, const MainboardMessage& message);  // 0: the module took it

}  // namespace host
