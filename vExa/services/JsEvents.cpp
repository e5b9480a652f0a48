/*
 * Delivers named events with JSON text to the pages of running apps, and builds the text for some
 * of them. Delivery goes through the core, straight to one instance or through its JS register to
 * many. The queries read the core's running-app records or ask the client's sink for its
 * instances, so they answer for the moment of the call. Nothing is kept here between calls.
 */
#include "vExa/services/JsEvents.h"

#include <algorithm>

#include "vExa/core/IVexaJSRegister.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {

int32_t TriggerJsEventToApp(const VexaAppInstanceInfo& instance, const Text& eventName, const Text& eventData) {
  return Core()->TriggerJsEventToAnApp(instance, eventName, eventData);
}

void TriggerJsEventByEnv(const Text& eventName, const Text& eventData, VExaRunningEnv runningEnv) {
  // Without a register the event is dropped, and the caller isn't told.
  if (IVexaJSRegister* registry = Core()->GetJSRegister()) registry->TriggerJsEvent({}, eventName, eventData, runningEnv);
}

void TriggerJsEventBroadcastToAll(const Text& eventName, const Text& eventData) {
  if (IVexaJSRegister* registry = Core()->GetJSRegister()) registry->TriggerJsEventBroadcast({}, eventName, eventData);
}

// At most one page gets to keep the event: the loop ends at the first page of the app that answers
// non-zero. A page that answers 0 only passes the turn to the next.
Text TriggerJsEventToListener(IVexaServiceUISink* sink, Text appId, Text eventName, Text eventData, Text preferred) {
  std::vector<VexaAppInstanceInfo> pages = ListAppInstances(sink);
  // Stable, so the other pages keep the client's order: A, B, C with C preferred are tried as C,
  // A, B. A preferred page of another app comes first too, but the appId test below skips it.
  std::ranges::stable_partition(pages, [&](const VexaAppInstanceInfo& page) { return page.webviewId == preferred; });
  for (const VexaAppInstanceInfo& page : pages)
    if (page.appId == appId && TriggerJsEventToApp(page, eventName, eventData)) return page.webviewId;
  return {};
}

void TriggerJsEventSendAppInvitation(IVexaServiceUISink* sink, const Text& appId, const Text& eventData) {
  TriggerJsEventToListener(sink, appId, "sendAppInvitation", eventData);
}

bool IsApiListedByRunningApp(const Text& appId, const Text& name) {
  // An empty id or name is refused up front, so it can't match an empty entry in a record.
  if (appId.IsEmpty() || name.IsEmpty()) return false;
  for (const auto& [key, record] : Core()->GetRunningApps().Records())
    if (key.appId == appId && IsNameInApiList(name, record.apiList)) return true;
  return false;
}

bool IsApiListedByAnyRunningApp(const Text& name) {
  if (name.IsEmpty()) return false;
  for (const auto& [key, record] : Core()->GetRunningApps().Records())
    if (IsNameInApiList(name, record.apiList)) return true;
  return false;
}

std::vector<VexaAppInstanceInfo> ListAppInstances(IVexaServiceUISink* sink) {
  std::vector<VexaAppInstanceInfo> instances;
  HostPtr<IVexaServiceUISink>(sink).Call(&IVexaServiceUISink::GetAppInstanceList, instances);
  return instances;
}

// Appends to `instances` without clearing it. Duplicates are recognised by web view between the
// two sources only, not against what the caller already had in the vector. Where both name a page,
// the client's entry is kept.
void GetRunningAppInstances(IVexaServiceUISink* sink, std::vector<VexaAppInstanceInfo>& instances) {
  std::vector<VexaAppInstanceInfo> listed = ListAppInstances(sink), beside;
  VexaInterfaceImplV2::GetInstance().ListAppInstancesOfPurpose24(beside);
  for (VexaAppInstanceInfo& page : beside)  // the client may have named them, too
    if (!std::ranges::count(listed, page.webviewId, &VexaAppInstanceInfo::webviewId)) listed.push_back(std::move(page));
  std::ranges::move(listed, std::back_inserter(instances));
}

bool IsLabSourceApp(const Text& appId) {
  VexaLabAppInfo app;
  // The options are read only after the lookup has succeeded; until then `app` holds nothing of
  // this app.
  return Cache()->FindLabApp(appId, app, kLabEnv) && (app.options & VexaLabAppInfo::kListed);
}

// Answers string literals, which the caller must not free, and must test for null before making
// text of them.
const char* FindUserActionCode(int32_t action) {
  switch (action) {
    case kBackToMyApps:
      return "backToMyApps";
    case kBackToDiscover:
      return "backToDiscover";
    case kGoToAppDetail:
      return "goToAppDetail";
  }
  return nullptr;
}

// A null value is not left out here: the member is still written, with a JSON null.
Text ComposeMember(const char* name, const Json::Value& value) {
  Json::Value json;
  json[name] = value;
  return VexaUtil::JsonToString(json);
}

Text ComposeAppInvitationJson(const Text& invitationUUID, uint32_t invitedUserCount, const Text& mode) {
  // Stays a JSON null until the first member is set, so a count of 0 with empty texts yields null
  // and not an empty object. A count of 3 alone yields an object with just invitedUserCount.
  Json::Value json;
  if (!invitationUUID.IsEmpty()) json["invitationUUID"] = ToJson(invitationUUID);
  if (invitedUserCount) json["invitedUserCount"] = invitedUserCount;
  if (!mode.IsEmpty()) json["mode"] = ToJson(mode);
  return VexaUtil::JsonToString(json);
}

// Every member is written, even when its text is empty, so pages can rely on all five.
Json::Value DescribeBackground(const VirtualBackgroundItem& item) {
  Json::Value json;
  json["id"] = ToJson(item.id);
  json["name"] = ToJson(item.name);
  json["type"] = ToJson(item.type);
  json["uploadedByAdmin"] = item.uploadedByAdmin != 0;
  // The cast selects jsoncpp's 64-bit integer, whatever integer type the field has.
  json["lastSet"] = static_cast<Json::Int64>(item.lastSet);
  return json;
}

Text ComposeClientEventJson(const Text& clientId, int32_t eventCode) {
  Json::Value json;
  json["clientId"] = ToJson(clientId);
  json["eventCode"] = eventCode;
  return VexaUtil::JsonToString(json);
}

}  // namespace quol_apps
