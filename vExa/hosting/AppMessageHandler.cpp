#include "vExa/hosting/AppMessageHandler.h"

#include "vExa/core/ModuleLock.h"
#include "vExa/core/Unbuilt.h"

namespace quol_apps {
namespace {

// What the app bridge knows: it may deliver an action while the core is being taken down.
class ActionDoor : public TolvaWebView::IActionHandler {
 public:
  int32_t OnActionReceived(const AppBridgeActionRecord& action, const Text& callId) override {
    ModuleLock::Hold lock;
    return target ? target->OnActionReceived(action, callId) : 0;
  }

  AppMessageHandler* target = nullptr;
};

ActionDoor& Door() {
  static ActionDoor* door = new ActionDoor;
  return *door;
}

}  // namespace

AppMessageHandler::AppMessageHandler(VexaInterfaceImpl* core) : mCore(core) {}

AppMessageHandler::~AppMessageHandler() {
  if (Door().target != this) return;
  Door().target = nullptr;
  HostPtr(Kor::GetAppBridge()).Call(&IAppBridge::RegisterActionHandler, kDesktopLinkMessage, nullptr);
}

void AppMessageHandler::Register() {
  Door().target = this;
  HostPtr(Kor::GetAppBridge()).Call(&IAppBridge::RegisterActionHandler, kDesktopLinkMessage, &Door());
}

bool AppMessageHandler::RegisterHandler(int32_t actionId, IAppMessageHandler* handler) {
  return mHandlers.emplace(actionId, handler).second;
}

void AppMessageHandler::UnregisterHandler(IAppMessageHandler* handler) {
  std::erase_if(mHandlers, [&](const auto& entry) { return entry.second == handler; });
}

int32_t AppMessageHandler::OnActionReceived(const AppBridgeActionRecord& action, const Text& callId) { return UNBUILT(0); }

}  // namespace quol_apps
