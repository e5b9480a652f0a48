// How events reach the pages of running apps. The data of an event is JSON text.
#pragma once

#include <json/json.h>

#include <vector>

#include "platform/KorString.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

class IVexaServiceUISink;
struct VirtualBackgroundItem;

// Non-zero when the app takes the event.
int32_t TriggerJsEventToApp(const VexaAppInstanceInfo& instance, const Text& eventName, const Text& eventData);
// To every app of the environment that lists the event, or to every app of this process.
void TriggerJsEventByEnv(const Text& eventName, const Text& eventData, VExaRunningEnv runningEnv);
void TriggerJsEventBroadcastToAll(const Text& eventName, const Text& eventData);
// To one page of the app: the one in the `preferred` web view, else the first that the client shows, if they take the event.
// Answers the page's web view; nothing when none takes it.
Text TriggerJsEventToListener(IVexaServiceUISink* sink, Text appId, Text eventName, Text eventData, Text preferred = {});
void TriggerJsEventSendAppInvitation(IVexaServiceUISink* sink, const Text& appId, const Text& eventData);

// Has a running app configured the API or event?
bool IsApiListedByRunningApp(const Text& appId, const Text& name);
bool IsApiListedByAnyRunningApp(const Text& name);

// The instances that the client shows, and with them those beside a collaboration.
void GetRunningAppInstances(IVexaServiceUISink* sink, std::vector<VexaAppInstanceInfo>& instances);
// The instances that the client shows; none without a sink.
std::vector<VexaAppInstanceInfo> ListAppInstances(IVexaServiceUISink* sink);

// An app of the client's own lab, and listed there.
bool IsLabSourceApp(const Text& appId);

// The words of a VexaUserAction; null for any other number.
const char* FindUserActionCode(int32_t action);

// Data of events. Members without a value are left out; nothing at all is the JSON null.
Text ComposeMember(const char* name, const Json::Value& value);  // alone in its object
Text ComposeAppInvitationJson(const Text& invitationUUID, uint32_t invitedUserCount, const Text& mode);
Json::Value DescribeBackground(const VirtualBackgroundItem& item);
Text ComposeClientEventJson(const Text& clientId, int32_t eventCode);

}  // namespace quol_apps
