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
    std::lock_guard guard(mMutex);
    mMessages.push_back(std::move(message));
    platform::Post([inbox = shared_from_this()] { inbox->Deliver(); });
  }

  void SetReceiver(ProcessChannel::Receiver receiver) {
    std::lock_guard guard(mMutex);
    mReceiver = std::move(receiver);
    platform::Post([inbox = shared_from_this()] { inbox->Deliver(); });
  }

 private:
  void Deliver() {
    std::unique_lock lock(mMutex);
    while (mReceiver && !mMessages.empty()) {
      const Message message = std::move(mMessages.front());
      mMessages.pop_front();
      const auto receiver = mReceiver;
      lock.unlock();
      receiver(message.first, message.second);
      lock.lock();
    }
  }

  std::mutex mMutex;
  std::deque<Message> mMessages;
  ProcessChannel::Receiver mReceiver;
};

class LocalEnd final : public ProcessChannel {
 public:
  bool Send(int32_t type, const Text& text) override {
    const auto peer = mPeer.lock();
    if (peer) peer->Add({type, text});
    return peer != nullptr;
  }
  void SetReceiver(Receiver receiver) override { mInbox->SetReceiver(std::move(receiver)); }

  static void Join(LocalEnd& a, LocalEnd& b) {
    a.mPeer = b.mInbox;
    b.mPeer = a.mInbox;
  }

 private:
  std::shared_ptr<Inbox> mInbox = std::make_shared<Inbox>();
  std::weak_ptr<Inbox> mPeer;
};

// On the wire: the type, the length, the text.
struct Head {
  int32_t type;
  uint32_t length;
};
constexpr uint32_t kMaxLength = 1u << 30;

class SocketEnd final : public ProcessChannel {
 public:
  explicit SocketEnd(int socket) : mSocket(socket), mWriter([this] { Write(); }), mReader([this] { Read(); }) {}

  // What was sent before still goes out.
  ~SocketEnd() override {
    {
      std::lock_guard guard(mMutex);
      mEnding = true;
      mChanged.notify_all();
    }
    mWriter.join();
    shutdown(mSocket, SHUT_RDWR);
    mReader.join();
    close(mSocket);
  }

  bool Send(int32_t type, const Text& text) override {
    if (text.GetLength() > kMaxLength) return false;
    std::lock_guard guard(mMutex);
    if (mBroken) return false;
    mOutgoing.emplace_back(type, text);
    mChanged.notify_all();
    return true;
  }
  void SetReceiver(Receiver receiver) override { mInbox->SetReceiver(std::move(receiver)); }

 private:
  void Write() {
    std::unique_lock lock(mMutex);
    for (;;) {
      mChanged.wait(lock, [this] { return mEnding || mBroken || !mOutgoing.empty(); });
      if (mBroken || mOutgoing.empty()) return;
      const Message message = std::move(mOutgoing.front());
      mOutgoing.pop_front();
      lock.unlock();
      const Head head{message.first, static_cast<uint32_t>(message.second.GetLength())};
      const bool sent = SendAll(&head, sizeof head) && SendAll(message.second.c_str(), head.length);
      lock.lock();
      if (!sent) mBroken = true;
    }
  }

  void Read() {
    Head head;
    while (ReceiveAll(&head, sizeof head) && head.length <= kMaxLength) {
      std::string text(head.length, '\0');
      if (!ReceiveAll(text.data(), text.size())) break;
      mInbox->Add({head.type, std::move(text)});
    }
    std::lock_guard guard(mMutex);
    mBroken = true;
    mChanged.notify_all();
  }

  bool SendAll(const void* bytes, size_t length) {
    for (auto* at = static_cast<const char*>(bytes); length > 0;) {
      const ssize_t count = send(mSocket, at, length, MSG_NOSIGNAL);
      if (count < 0 && errno == EINTR) continue;
      if (count <= 0) return false;
      at += count;
      length -= static_cast<size_t>(count);
    }
    return true;
  }

  bool ReceiveAll(void* bytes, size_t length) {
    for (auto* at = static_cast<char*>(bytes); length > 0;) {
      const ssize_t count = recv(mSocket, at, length, 0);
      if (count < 0 && errno == EINTR) continue;
      if (count <= 0) return false;
      at += count;
      length -= static_cast<size_t>(count);
    }
    return true;
  }

  const int mSocket;
  std::shared_ptr<Inbox> mInbox = std::make_shared<Inbox>();
  std::mutex mMutex;
  std::condition_variable mChanged;
  std::deque<Message> mOutgoing;
  bool mEnding = false;
  bool mBroken = false;
  std::thread mWriter, mReader;
};

}  // namespace

std::pair<std::shared_ptr<ProcessChannel>, std::shared_ptr<ProcessChannel>> ProcessChannel::MakePair() {
  auto a = std::make_shared<LocalEnd>(), b = std::make_shared<LocalEnd>();
  LocalEnd::Join(*a, *b);
  return {a, b};
}

std::shared_ptr<ProcessChannel> ProcessChannel::OverSocket(int socket) { return std::make_shared<SocketEnd>(socket); }
