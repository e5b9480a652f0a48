#include "platform/ProcessChannel.h"

#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/Control.h"

namespace {

using platform::ProcessChannel;
using Message = std::pair<int32_t, Text>;

// What came in, until the main thread hands it to the receiver.
class Inbox : public std::enable_shared_from_this<Inbox> {
 public:
  void Add(Message message) {
    std::lock_guard guard(mutex_);
    messages_.push_back(std::move(message));
    platform::Post([inbox = shared_from_this()] { inbox->Deliver(); });
  }

  void SetReceiver(ProcessChannel::Receiver receiver) {
    std::lock_guard guard(mutex_);
    receiver_ = std::move(receiver);
    platform::Post([inbox = shared_from_this()] { inbox->Deliver(); });
  }

 private:
  void Deliver() {
    std::unique_lock lock(mutex_);
    while (receiver_ && !messages_.empty()) {
      const Message message = std::move(messages_.front());
      messages_.pop_front();
      const auto receiver = receiver_;
      lock.unlock();
      receiver(message.first, message.second);
      lock.lock();
    }
  }

  std::mutex mutex_;
  std::deque<Message> messages_;
  ProcessChannel::Receiver receiver_;
};

class LocalEnd final : public ProcessChannel {
 public:
  bool Send(int32_t type, const Text& text) override {
    const auto peer = peer_.lock();
    if (peer) peer->Add({type, text});
    return peer != nullptr;
  }
  void SetReceiver(Receiver receiver) override { inbox_->SetReceiver(std::move(receiver)); }

  static void Join(LocalEnd& a, LocalEnd& b) {
    a.peer_ = b.inbox_;
    b.peer_ = a.inbox_;
  }

 private:
  std::shared_ptr<Inbox> inbox_ = std::make_shared<Inbox>();
  std::weak_ptr<Inbox> peer_;
};

// On the wire: the type, the length, the text.
struct Head {
  int32_t type;
  uint32_t length;
};
constexpr uint32_t kMaxLength = 1u << 30;

class SocketEnd final : public ProcessChannel {
 public:
  explicit SocketEnd(int socket) : socket_(socket), writer_([this] { Write(); }), reader_([this] { Read(); }) {}

  // What was sent before still goes out.
  ~SocketEnd() override {
    {
      std::lock_guard guard(mutex_);
      ending_ = true;
      changed_.notify_all();
    }
    writer_.join();
    shutdown(socket_, SHUT_RDWR);
    reader_.join();
    close(socket_);
  }

  bool Send(int32_t type, const Text& text) override {
    if (text.GetLength() > kMaxLength) return false;
    std::lock_guard guard(mutex_);
    if (broken_) return false;
    outgoing_.emplace_back(type, text);
    changed_.notify_all();
    return true;
  }
  void SetReceiver(Receiver receiver) override { inbox_->SetReceiver(std::move(receiver)); }

 private:
  void Write() {
    std::unique_lock lock(mutex_);
    for (;;) {
      changed_.wait(lock, [this] { return ending_ || broken_ || !outgoing_.empty(); });
      if (broken_ || outgoing_.empty()) return;
      const Message message = std::move(outgoing_.front());
      outgoing_.pop_front();
      lock.unlock();
      const Head head{message.first, static_cast<uint32_t>(message.second.GetLength())};
      const bool sent = SendAll(&head, sizeof head) && SendAll(message.second.c_str(), head.length);
      lock.lock();
      if (!sent) broken_ = true;
    }
  }

  void Read() {
    Head head;
    while (ReceiveAll(&head, sizeof head) && head.length <= kMaxLength) {
      std::string text(head.length, '\0');
      if (!ReceiveAll(text.data(), text.size())) break;
      inbox_->Add({head.type, std::move(text)});
    }
    std::lock_guard guard(mutex_);
    broken_ = true;
    changed_.notify_all();
  }

  bool SendAll(const void* bytes, size_t length) {
    for (auto* at = static_cast<const char*>(bytes); length > 0;) {
      const ssize_t count = send(socket_, at, length, MSG_NOSIGNAL);
      if (count < 0 && errno == EINTR) continue;
      if (count <= 0) return false;
      at += count;
      length -= static_cast<size_t>(count);
    }
    return true;
  }

  bool ReceiveAll(void* bytes, size_t length) {
    for (auto* at = static_cast<char*>(bytes); length > 0;) {
      const ssize_t count = recv(socket_, at, length, 0);
      if (count < 0 && errno == EINTR) continue;
      if (count <= 0) return false;
      at += count;
      length -= static_cast<size_t>(count);
    }
    return true;
  }

  const int socket_;
  std::shared_ptr<Inbox> inbox_ = std::make_shared<Inbox>();
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Message> outgoing_;
  bool ending_ = false;
  bool broken_ = false;
  std::thread writer_, reader_;
};

}  // namespace

std::pair<std::shared_ptr<ProcessChannel>, std::shared_ptr<ProcessChannel>> ProcessChannel::MakePair() {
  auto a = std::make_shared<LocalEnd>(), b = std::make_shared<LocalEnd>();
  LocalEnd::Join(*a, *b);
  return {a, b};
}

std::shared_ptr<ProcessChannel> ProcessChannel::OverSocket(int socket) { return std::make_shared<SocketEnd>(socket); }
