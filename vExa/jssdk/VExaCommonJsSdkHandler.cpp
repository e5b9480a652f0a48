#include "vExa/jssdk/VExaCommonJsSdkHandler.h"

#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {

Answered VExaCommonJsSdkHandler::HandleAVSettingsByEnv(ApiCall& call) {
  VexaServiceHelperPt* services = call.MainClientServices();
  return services && services->SendMessageToConf(call.requestId, call) ? call.Later() : call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cLeaveMeeting(ApiCall& call, const Text& newHostName, JoinLeaveMeetingInfo info) {
  info.consentKind = !info.isHost            ? JoinLeaveMeetingInfo::Leave
                     : newHostName.IsEmpty() ? JoinLeaveMeetingInfo::LeaveAsHost
                                             : JoinLeaveMeetingInfo::LeaveToNewHost;
  return AskMeetingSwitch(call, ConsentItem::LeaveMeeting, newHostName, info);
}

Answered VExaCommonJsSdkHandler::j2cJoinMeeting(ApiCall& call, const Text& newHostName, JoinLeaveMeetingInfo info) {
  IPtAppDelegate* client = call.runningEnv == kMainClientEnv ? call.MainClient() : nullptr;
  if (client && !client->IsInMeeting())
    info.consentKind = JoinLeaveMeetingInfo::JoinFromMainClient;
  else if (client || call.runningEnv == kMeetingEnv)
    info.consentKind = !info.isHost            ? JoinLeaveMeetingInfo::Join
                       : newHostName.IsEmpty() ? JoinLeaveMeetingInfo::JoinLeavingAsHost
                                               : JoinLeaveMeetingInfo::JoinLeavingToNewHost;
  return AskMeetingSwitch(call, ConsentItem::JoinMeeting, newHostName, info);
}

Answered VExaCommonJsSdkHandler::AskMeetingSwitch(ApiCall& call, ConsentItem item, const Text& newHostName,
                                                  const JoinLeaveMeetingInfo& info) {
  mMeetingSwitchInfos.emplace(call.requestId, info);
  return AskConsent(call, item, [&](JsCallConsentRequest& request) {
    request.newHostName = newHostName;
    request.meetingSwitch = info.consentKind;
    request.forMeetingProcess = call.runningEnv == kMainClientEnv;
  });
}

bool VExaCommonJsSdkHandler::TakeMeetingSwitch(const Text& requestId, JoinLeaveMeetingInfo& info) {
  auto waiting = mMeetingSwitchInfos.extract(requestId);
  if (!waiting) return false;
  info = std::move(waiting.mapped());
  return true;
}

void VExaCommonJsSdkHandler::AddUrlSession(const Text& webRequestId, const UrlSessionInfo& session) {
  mUrlSessions.emplace(webRequestId, session);
}

bool VExaCommonJsSdkHandler::TakeUrlSession(const Text& webRequestId, UrlSessionInfo& session) {
  auto waiting = mUrlSessions.extract(webRequestId);
  if (!waiting) return false;
  session = std::move(waiting.mapped());
  return true;
}

void VExaCommonJsSdkHandler::ForgetCall(const Text& requestId, int32_t code) {
  mMeetingSwitchInfos.erase(requestId);
  FinishSetVirtualBackground(requestId, code);
}

// The client's pictures stay: the meeting goes on, and may be setting one.
void VExaCommonJsSdkHandler::OnSignOff() {
  mMeetingSwitchInfos.clear();
  mUrlSessions.clear();
}

void FlushPendingLauncherJsEvents(const VexaAppEnvKey& launcher) {
  QuolAppDataCache* cache = Cache();
  for (const auto& [name, data] : cache->GetPendingJsEvents(launcher.appId, launcher.runningEnv))
    Core()->PumpMsg_OnTriggerJsEventToLauncherApp({}, name, data, launcher.runningEnv);
  cache->mPendingJsEvents.Erase(launcher.appId, launcher.runningEnv);
}

Text GetHttpsOrigin(const Text& url) {
  UrlStructure parts;
  if (!VexaUtil::GetUrlStructure(url, parts) || parts.scheme.CompareNoCase("https") != 0 || parts.host.IsEmpty()) return {};
  return "https://" + parts.host;
}

bool IsLoggedInForEnv(VExaRunningEnv env) {
  IConfAppDelegate* meeting = Meeting();
  IPtAppDelegate* client = MainClient();
  if (!meeting || !client) return false;
  return IsMeetingEnv(env) ? meeting->IsLoggedIn() : client->IsLoggedIn();
}

}  // namespace quol_apps
