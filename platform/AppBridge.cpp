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
    const auto guard = Lock();
    mHandlers[type] = handler;
  }

  void SendAppBridgeMessage(const AppBridgeMessage& message) override {
    AnswerOnMainThread([this, message] {
      std::function<void(const AppBridgeMessage&)> listener;
      std::set<Text> webviews;
      {
        const auto guard = Lock();
        listener = mListener;
        webviews = mSubscribed;
      }
      if (listener) listener(message);
      // At once: a message that was queued again could fall behind the load of another page.
      for (const Text& webviewId : webviews)
        if (WebView* view = WebView::Find(webviewId))
          if (const std::shared_ptr<Page> page = view->GetPage()) page->Receive({message.name, message.payload.Str()});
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
    const auto guard = Lock();
    if (handler && std::find(mEvents.begin(), mEvents.end(), subscription) == mEvents.end()) mEvents.push_back(subscription);
  }

  void UnregisterEventHandler(uint32_t type, TolvaWebView::IEventHandler* handler) override {
    const auto guard = Lock();
    std::erase_if(mEvents, [&](const Subscription& kept) { return kept.type == type && kept.handler == handler; });
  }

  void Act(const AppBridgeActionRecord& action, const Text& callId, const std::function<void(int32_t)>& done) {
    TolvaWebView::IActionHandler* handler = nullptr;
    {
      const auto guard = Lock();
      if (const auto found = mHandlers.find(action.kind); found != mHandlers.end()) handler = found->second;
    }
    const int32_t answer = handler ? handler->OnActionReceived(action, callId) : 0;
    if (done) done(answer);
  }

  void Tell(const WebViewEventRecord& event) {
    std::vector<Subscription> events;
    {
      const auto guard = Lock();
      events = mEvents;
    }
    for (const Subscription& subscription : events) {
      if (subscription.type != event.type || subscription.name != event.name) continue;
      {
        const auto guard = Lock();
        if (std::find(mEvents.begin(), mEvents.end(), subscription) == mEvents.end()) continue;
      }
      subscription.handler->OnEventReceived(event);
    }
  }

  void Set(BridgePeer peer) {
    const auto guard = Lock();
    mPeer = std::move(peer);
  }
  void Set(std::function<void(const AppBridgeMessage&)> listener) {
    const auto guard = Lock();
    mListener = std::move(listener);
  }
  void Subscribe(const Text& webviewId) {
    const auto guard = Lock();
    mSubscribed.insert(webviewId);
  }
  void Unsubscribe(const Text& webviewId) {
    const auto guard = Lock();
    mSubscribed.erase(webviewId);
  }
  void Clear() {
    const auto guard = Lock();
    mHandlers.clear();
    mEvents.clear();
    mSubscribed.clear();
    mPeer = nullptr;
    mListener = nullptr;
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
      const auto guard = Lock();
      peer = mPeer;
    }
    return peer && peer(request, callId, result);
  }

  std::unique_lock<std::mutex> Lock() {
    Enter("AppBridge");
    return std::unique_lock(mMutex);
  }

  std::mutex mMutex;  // never held during a call to a handler
  std::map<int32_t, TolvaWebView::IActionHandler*> mHandlers;
  std::vector<Subscription> mEvents;
  std::set<Text> mSubscribed;
  BridgePeer mPeer;
  std::function<void(const AppBridgeMessage&)> mListener;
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
  Answer([action, callId, done = std::move(done)] { TheBridge().Act(action, callId, done); });
}

void SendEvent(const WebViewEventRecord& event) {
  Answer([event] { TheBridge().Tell(event); });
}

void SubscribeWebView(const Text& webviewId) { TheBridge().Subscribe(webviewId); }
void UnsubscribeWebView(const Text& webviewId) { TheBridge().Unsubscribe(webviewId); }

IWebViewEventHub* GetEventHub() { return IsAvailable(Service::EventHub) ? &TheBridge() : nullptr; }

}  // namespace platform

IAppBridge* Kor::GetAppBridge() {
  return platform::IsAvailable(platform::Service::AppBridge) ? &platform::TheBridge() : nullptr;
}
