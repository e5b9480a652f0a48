#include "vExa/hosting/AppBridgeEventHandler.h"

#include "platform/Tasks.h"
#include "platform/WebView.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/Unbuilt.h"

namespace quol_apps {
namespace {

enum EventGroup : uint32_t { kMainClientEvents = 1, kPhoneEvents = 3 };

// What the event hub knows: it may deliver an event while the service helper is being released.
class EventDoor : public TolvaWebView::IEventHandler {
 public:
  void OnEventReceived(const WebViewEventRecord& event) override {
    ModuleLock::Hold lock;
    if (target) target->OnEventReceived(event);
  }

  AppBridgeEventHandler* target = nullptr;
};

EventDoor& DoorOf(bool isConf) {
  static EventDoor* doors = new EventDoor[2];
  return doors[isConf];
}

HostPtr<IWebViewEventHub> EventHub() {
  return HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::GetWebViewEventHub);
}

}  // namespace

AppBridgeEventHandler::AppBridgeEventHandler(bool isConf) : mIsConf(isConf) {}

void AppBridgeEventHandler::Unsubscribe() {
  OnSignOff();
  EventDoor& door = DoorOf(mIsConf);
  if (door.target != this) return;
  door.target = nullptr;
  const HostPtr<IWebViewEventHub> hub = EventHub();
  hub.Call(&IWebViewEventHub::UnregisterEventHandler, kMainClientEvents, &door);
  hub.Call(&IWebViewEventHub::UnregisterEventHandler, kPhoneEvents, &door);
}

void AppBridgeEventHandler::Subscribe() {
  struct {
    EventGroup group;
    const char* name;
    bool mainClientOnly;
  } static constexpr kEvents[] = {
      {kMainClientEvents, "DLEv_GetChannelMembersEmailList", false},
      {kMainClientEvents, "DLEv_Ntf_GetChannelMembersEmailList", false},
      {kPhoneEvents, "DLEv_InviteByPhone", false},
      {kMainClientEvents, "DLEv_Ntf_ProfileCardInfoUpdatedWithJIDs", true},
      {kMainClientEvents, "DLEv_MessageSend", true},
  };
  EventDoor& door = DoorOf(mIsConf);
  door.target = this;
  const HostPtr<IWebViewEventHub> hub = EventHub();
  for (const auto& event : kEvents)
    if (!event.mainClientOnly || !mIsConf)
      hub.Call(&IWebViewEventHub::RegisterEventHandler, event.group, event.name, &door);
}

void AppBridgeEventHandler::AddPendingEmailLookup(const Text& requestId, PendingEmailLookup lookup) {
  mPendingEmailLookups[requestId] = std::move(lookup);
}

void AppBridgeEventHandler::HandleGetEmails(uint32_t messageType, const Text& request, bool isFirstAttempt) {
  UNBUILT(void());
}

void AppBridgeEventHandler::OnEventReceived(const WebViewEventRecord& event) { UNBUILT(void()); }

void AppBridgeEventHandler::OnSignOff() {
  for (const PendingInviteeEmailRequest& request : std::exchange(mPendingInviteeRequests, {}))
    if (request.timeoutTask) request.timeoutTask->Stop(0);
}

}  // namespace quol_apps
