#include "platform/AppBridge.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <vector>

#include "platform/Control.h"
#include "platform/WebViews.h"

namespace platform {
namespace {

class Bridge final : public IAppBridge, public IWebViewEventHub {
 public:
  void RegisterActionHandler(int32_t type, TolvaWebView::IActionHandler* handler) override {
    std::lock_guard guard(mutex_);
    handlers_[type] = handler;
  }

  void SendAppBridgeMessage(const AppBridgeMessage& message) override {
    Post([this, message] {
      std::function<void(const AppBridgeMessage&)> listener;
      std::set<Text> webviews;
      {
        std::lock_guard guard(mutex_);
        listener = listener_;
        webviews = subscribed_;
      }
      if (listener) listener(message);
      for (const Text& webviewId : webviews)
        if (WebView* view = WebView::Find(webviewId)) view->PostBridgeMessage({message.name, message.payload.Str()});
    });
  }

  int32_t SendAppBridgeRequest(const AppBridgeActionRecord& request, const Text& callId,
                               quol_apps::JsSdkApiResult& result) override {
    return Ask(request, callId, result);
  }

  bool SendActionMessage(const AppBridgeActionRecord& action, const Text& callId,
                         quol_apps::JsSdkApiResult& result) override {
    return Ask(action, callId, result);
  }

  void RegisterEventHandler(uint32_t type, const Text& eventName, TolvaWebView::IEventHandler* handler) override {
    const Subscription subscription{type, eventName, handler};
    std::lock_guard guard(mutex_);
    if (handler && std::find(events_.begin(), events_.end(), subscription) == events_.end()) events_.push_back(subscription);
  }

  void UnregisterEventHandler(uint32_t type, TolvaWebView::IEventHandler* handler) override {
    std::lock_guard guard(mutex_);
    std::erase_if(events_, [&](const Subscription& kept) { return kept.type == type && kept.handler == handler; });
  }

  void Act(const AppBridgeActionRecord& action, const Text& callId, const std::function<void(int32_t)>& done) {
    TolvaWebView::IActionHandler* handler = nullptr;
    {
      std::lock_guard guard(mutex_);
      if (const auto found = handlers_.find(action.kind); found != handlers_.end()) handler = found->second;
    }
    const int32_t answer = handler ? handler->OnActionReceived(action, callId) : 0;
    if (done) done(answer);
  }

  void Tell(const WebViewEventRecord& event) {
    std::vector<Subscription> events;
    {
      std::lock_guard guard(mutex_);
      events = events_;
    }
    for (const Subscription& subscription : events) {
      if (subscription.type != event.type || subscription.name != event.name) continue;
      {
        std::lock_guard guard(mutex_);
        if (std::find(events_.begin(), events_.end(), subscription) == events_.end()) continue;
      }
      subscription.handler->OnEventReceived(event);
    }
  }

  void Set(BridgePeer peer) {
    std::lock_guard guard(mutex_);
    peer_ = std::move(peer);
  }
  void Set(std::function<void(const AppBridgeMessage&)> listener) {
    std::lock_guard guard(mutex_);
    listener_ = std::move(listener);
  }
  void Subscribe(const Text& webviewId) {
    std::lock_guard guard(mutex_);
    subscribed_.insert(webviewId);
  }
  void Unsubscribe(const Text& webviewId) {
    std::lock_guard guard(mutex_);
    subscribed_.erase(webviewId);
  }
  void Clear() {
    std::lock_guard guard(mutex_);
    handlers_.clear();
    events_.clear();
    subscribed_.clear();
    peer_ = nullptr;
    listener_ = nullptr;
  }

 private:
  struct Subscription {
    uint32_t type;
    Text name;
    TolvaWebView::IEventHandler* handler;
    bool operator==(const Subscription&) const = default;
  };

  bool Ask(const AppBridgeActionRecord& request, const Text& callId, quol_apps::JsSdkApiResult& result) {
    BridgePeer peer;
    {
      std::lock_guard guard(mutex_);
      peer = peer_;
    }
    return peer && peer(request, callId, result);
  }

  std::mutex mutex_;  // never held during a call to a handler
  std::map<int32_t, TolvaWebView::IActionHandler*> handlers_;
  std::vector<Subscription> events_;
  std::set<Text> subscribed_;
  BridgePeer peer_;
  std::function<void(const AppBridgeMessage&)> listener_;
};

Bridge& TheBridge() {
  static Bridge* bridge = new Bridge;  // outlives whatever still calls at exit
  return *bridge;
}

const OnReset g_reset([] { TheBridge().Clear(); });

}  // namespace

void SetBridgePeer(BridgePeer peer) { TheBridge().Set(std::move(peer)); }
void SetBridgeListener(std::function<void(const AppBridgeMessage&)> listener) { TheBridge().Set(std::move(listener)); }

void SendAction(const AppBridgeActionRecord& action, const Text& callId, std::function<void(int32_t)> done) {
  Post([action, callId, done = std::move(done)] { TheBridge().Act(action, callId, done); });
}

void SendEvent(const WebViewEventRecord& event) {
  Post([event] { TheBridge().Tell(event); });
}

void SubscribeWebView(const Text& webviewId) { TheBridge().Subscribe(webviewId); }
void UnsubscribeWebView(const Text& webviewId) { TheBridge().Unsubscribe(webviewId); }

IWebViewEventHub* GetEventHub() { return IsAvailable(Service::EventHub) ? &TheBridge() : nullptr; }

}  // namespace platform

IAppBridge* Kor::GetAppBridge() {
  return platform::IsAvailable(platform::Service::AppBridge) ? &platform::TheBridge() : nullptr;
}
