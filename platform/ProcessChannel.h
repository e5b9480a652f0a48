// The way between the main client and the meeting process: numbered messages, in order. Sending queues and never waits.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "platform/KorString.h"

namespace platform {

class ProcessChannel {
 public:
  using Receiver = std::function<void(int32_t type, const Text& text)>;

  virtual ~ProcessChannel() = default;
  virtual bool Send(int32_t type, const Text& text) = 0;  // false once the other end is gone
  // Called on the main thread. What came before there was a receiver is kept for it.
  virtual void SetReceiver(Receiver receiver) = 0;

  // Both ends in this process.
  static std::pair<std::shared_ptr<ProcessChannel>, std::shared_ptr<ProcessChannel>> MakePair();
  // One end of a connected stream socket, which it closes.
  static std::shared_ptr<ProcessChannel> OverSocket(int socket);
};

}  // namespace platform
