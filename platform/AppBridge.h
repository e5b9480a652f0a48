// Named messages between the client's components: the app bridge and the web-view event hub.
//
// Handlers are called on the main thread, and never inside the call that caused it.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/JsSdkApiResult.h"
#include "platform/KorString.h"

inline constexpr int32_t kDesktopLinkMessage = 6;

// A request to another component: {"action", "params"} as JSON text.
struct AppBridgeActionRecord {
  enum Kind : int32_t { ToMainClient = 1, ToPhone = 3, FromMeetingToMainClient = 8 };

  int32_t kind = 0;
  Text webviewId;
  Text json;
};

struct AppBridgeMessage {
  int32_t type = kDesktopLinkMessage;
  Text payload;
  Text name;
};

struct WebViewEventRecord {
  uint32_t type = 0;  // the group under which the handler registered
  Text data;
  Text name;
};

namespace TolvaWebView {

class IActionHandler {
 public:
  virtual ~IActionHandler() = default;
  virtual int32_t OnActionReceived(const AppBridgeActionRecord& action, const Text& callId) = 0;
};

class IEventHandler {
 public:
  virtual ~IEventHandler() = default;
  virtual void OnEventReceived(const WebViewEventRecord& event) = 0;
};

}  // namespace TolvaWebView

class IAppBridge {
 public:
  virtual ~IAppBridge() = default;
  virtual void RegisterActionHandler(int32_t type, TolvaWebView::IActionHandler* handler) = 0;  // null takes it away
  virtual void SendAppBridgeMessage(const AppBridgeMessage& message) = 0;
  // Non-zero with code 0 in `result`: the request was taken.
  virtual int32_t SendAppBridgeRequest(const AppBridgeActionRecord& request, const Text& callId,
                                       quol_apps::JsSdkApiResult& result) = 0;
};

class IWebViewEventHub {
 public:
  virtual ~IWebViewEventHub() = default;
  virtual void RegisterEventHandler(uint32_t type, const Text& eventName, TolvaWebView::IEventHandler* handler) = 0;
  virtual void UnregisterEventHandler(uint32_t type, TolvaWebView::IEventHandler* handler) = 0;
  // As SendAppBridgeRequest; the answer comes as an event.
  virtual bool SendActionMessage(const AppBridgeActionRecord& action, const Text& callId,
                                 quol_apps::JsSdkApiResult& result) = 0;
};

namespace Kor {

IAppBridge* GetAppBridge();  // may be null

}  // namespace Kor

namespace platform {

// The other component, which answers what the module asks; called inside the call. None, or false: nobody took the request.
using BridgePeer =
    std::function<bool(const AppBridgeActionRecord& request, const Text& callId, quol_apps::JsSdkApiResult& result)>;
void SetBridgePeer(BridgePeer peer);
// Hears every message that is sent over the bridge.
void SetBridgeListener(std::function<void(const AppBridgeMessage& message)> listener);

// An action for the handler of its kind; `done` gets the handler's answer, 0 without one.
void SendAction(const AppBridgeActionRecord& action, const Text& callId, std::function<void(int32_t)> done = nullptr);
void SendEvent(const WebViewEventRecord& event);
// Its page receives every message of the bridge from now on, until the web view loads another one and unsubscribes.
void SubscribeWebView(const Text& webviewId);
void UnsubscribeWebView(const Text& webviewId);

IWebViewEventHub* GetEventHub();  // null while it is taken away

}  // namespace platform
