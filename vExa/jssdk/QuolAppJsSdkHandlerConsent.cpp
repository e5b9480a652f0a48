// The user's consent to a page's call, and the calls that the host or the client's other process carries out.
#include <json/json.h>

#include <algorithm>
#include <initializer_list>

#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

constexpr VExaRunningEnv kLabEnv = 14;  // lives in the main client's window
constexpr int32_t kMeetingEnding = 9;   // the main client's state in which the meeting takes no more messages

bool IsOneOf(const Text& name, std::initializer_list<const char*> names) {
  return std::any_of(names.begin(), names.end(), [&](const char* other) { return name == other; });
}

}  // namespace

JsCallConsentRequest::JsCallConsentRequest(const JsApiCallInfo& call, ConsentItem item, ConsentDecision remembered)
    : appId(call.appId),
      appName(call.appDisplayName),
      webviewId(call.webviewId),
      consentItem(item),
      rememberedDecision(remembered) {}

HostPtr<IVexaServiceUISink> QuolAppJsSdkHandler::GetVexaServiceUISink(VExaRunningEnv env) const {
  VexaServiceHelper* services = QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(env == kLabEnv ? 0 : env);
  if (services) return services->GetVexaUISink();
  Log(kLogInfo, "GetVexaServiceUISink") << ", cannot find vexa UI sink ";
  return nullptr;
}

ConsentDecision QuolAppJsSdkHandler::FindRememberedConsent(VExaRunningEnv env, const Text& appId, ConsentItem item) const {
  auto found = rememberedConsents_.find({env, appId, item});
  return found == rememberedConsents_.end() ? ConsentDecision::None : found->second;
}

void QuolAppJsSdkHandler::ForgetConsents(VExaRunningEnv env, const Text& appId) {
  std::erase_if(rememberedConsents_, [&](const auto& entry) {
    return std::get<VExaRunningEnv>(entry.first) == env && std::get<Text>(entry.first) == appId;
  });
}

void QuolAppJsSdkHandler::ForgetMeetingConsents() {
  std::erase_if(rememberedConsents_,
                [](const auto& entry) { return IsMeetingEnv(std::get<VExaRunningEnv>(entry.first)); });
}

int QuolAppJsSdkHandler::BeginJsCallConsent(ApiCall& call, JsCallConsentRequest& request) {
  if (request.rememberedDecision != ConsentDecision::None || !request.needsConsent)
    return ContinueJsCallAfterConsent(call, request, JsError::Ok);

  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return Refuse(call, JsError::Failed);
  // First, because the host may have the answer before the prompt's call returns.
  BeginExtendedProcessing(call.requestId);
  sink.Call(&IVexaServiceUISink::ShowJsCallConsent, call.requestId, request);
  return call.Later();
}

int QuolAppJsSdkHandler::ContinueJsCallAfterConsent(ApiCall& call, const JsCallConsentRequest& request, int32_t error) {
  if (error != JsError::Ok) return Refuse(call, error);
  if (request.rememberedDecision == ConsentDecision::Declined) return Refuse(call, JsError::DeniedByUser);

  if (request.hostPerforms) {
    if (call.funcName == "openUrl") {
      const bool opened = VexaInterfaceImplV2::GetInstance().OpenUrlInSystemBrowser(request.url, call.runningEnv);
      return opened ? call.Ok() : call.Fail(JsError::OpenUrlFailed);
    }
    HostPtr<IVexaServiceUISink> sink = call.Sink();
    if (!sink) return Refuse(call, JsError::Failed);
    sink.Call(&IVexaServiceUISink::RunJsCallInUI, call.requestId, call.runningEnv, request);
    return call.Later();
  }
  if (request.forMeetingProcess) return ContinueInMeetingProcess(call, request);

  call.Ok();
  return RunContinuations(call, request.consentItem, {});
}

int QuolAppJsSdkHandler::Refuse(ApiCall& call, int32_t code) {
  ForgetCall(call.requestId, code);
  return call.Fail(code);
}

// What a body has put aside for the time after the consent.
void QuolAppJsSdkHandler::ForgetCall(const Text& requestId, int32_t code) {
  meeting_->ForgetCall(requestId);
  common_->ForgetCall(requestId, code);
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper()) meeting->DropSettingsRequest(requestId);
}

// Each family knows its own APIs and leaves the others alone.
int QuolAppJsSdkHandler::RunContinuations(ApiCall& call, ConsentItem item, const Text& hostText) {
  return preMeeting_->ContinueJsCallAfterConsent(call, item, hostText) &&
         meeting_->ContinueJsCallAfterConsent(call, item, hostText) && common_->ContinueJsCallAfterConsent(call, item);
}

// The page is the main client's, what it asked for happens in the meeting's process, and that answers.
int QuolAppJsSdkHandler::ContinueInMeetingProcess(ApiCall& call, const JsCallConsentRequest& request) {
  if (IsOneOf(call.funcName, {"setVirtualBackground", "removeVirtualBackground"})) {
    const int32_t action = call.funcName == "removeVirtualBackground"            ? VexaServiceHelperPt::kRemoveVB
                           : request.consentItem == ConsentItem::SetBackground ? VexaServiceHelperPt::kSetVB
                                                                                 : VexaServiceHelperPt::kSetBlur;
    VexaServiceHelperPt* services = call.MainClientServices();
    if (services && services->SendIpcToConfToSetVB(call.requestId, action, request)) return call.Later();
    return Refuse(call, JsError::Failed);
  }
  if (IsOneOf(call.funcName, {"joinMeeting", "leaveMeeting"})) return SwitchMeetingFromMainClient(call);
  if (IsOneOf(call.funcName, {"getVirtualBackgroundData", "deleteVirtualBackground", "addVirtualBackground"}))
    return common_->HandleVBInPt(call);
  return call.Fail(JsError::Failed);
}

int QuolAppJsSdkHandler::SwitchMeetingFromMainClient(ApiCall& call) {
  JoinLeaveMeetingInfo info;
  if (!common_->TakeMeetingSwitch(call.requestId, info)) return call.Fail(JsError::Failed);

  if (call.runningEnv == 0 && info.consentKind == JoinLeaveMeetingInfo::JoinFromMainClient) {
    if (!RequestJoinMeetingFromPt(info.joinURL, call.appId)) return call.Fail(JsError::BadJoinUrl);
    return info.newHost.IsEmpty() ? call.Ok() : call.Fail(JsError::NewHostIgnored);
  }

  IPtAppDelegate* client = call.MainClient();
  if (!client || client->GetPtAppState() == kMeetingEnding) return call.Fail(JsError::Failed);
  Json::Value message;
  message["funcName"] = ToJson(call.funcName);
  message["reqId"] = ToJson(call.requestId);
  message["appId"] = ToJson(call.appId);
  message["appName"] = ToJson(call.appDisplayName.IsEmpty() ? call.appId : call.appDisplayName);  // never empty
  message["payload"] = ToJson(call.params);
  message["joinURL"] = ToJson(info.joinURL);
  message["leaveMeetingType"] = info.consentKind;
  message["guid"] = ToJson(info.newHost);
  return AskConf(call.requestId, ProcessMessage::LeaveOrJoinMeeting, message) ? call.Later() : call.Fail(JsError::Failed);
}

void QuolAppJsSdkHandler::OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t error,
                                                         const JsCallConsentRequest& request) {
  Log(kLogInfo, "OnJsSdkCallConsentResultFromUI")
      << " ,JsCallErrorType = " << error << " , action = " << static_cast<uint32_t>(request.consentItem)
      << ", bRememberConsentState = " << request.rememberDecision << " ";
  J2CAPIInfo waiting;
  if (!VexaInterfaceImpl::GetInstance()->GetPendingJsCall(requestId, waiting)) return;

  // Who may read the user's pictures or add one is never asked again.
  const bool always = IsOneOf(waiting.funcName, {"getVirtualBackgroundData", "addVirtualBackground"});
  const ConsentKey key{waiting.runningEnv, waiting.appId, request.consentItem};
  if (error == JsError::Ok && (request.rememberDecision || always)) rememberedConsents_[key] = ConsentDecision::Allowed;
  if (error == JsError::DeniedByUser && request.rememberDecision) rememberedConsents_[key] = ConsentDecision::Declined;

  ApiCall call(*this, requestId, waiting);
  call.Finish(ContinueJsCallAfterConsent(call, request, error));
}

void QuolAppJsSdkHandler::OnJsSdkCallReturnFromUI(const Text& requestId, int32_t error, const Text& text,
                                                  const JsCallUIResult& result) {
  Log(kLogInfo, "OnJsSdkCallReturnFromUI")
      << " ,JsCallErrorType = " << error << " , action = " << result.action << " ";
  J2CAPIInfo waiting;
  if (!VexaInterfaceImpl::GetInstance()->GetPendingJsCall(requestId, waiting)) return;
  ApiCall call(*this, requestId, waiting);
  call.Fail(error);
  const int returned = RunContinuations(call, static_cast<ConsentItem>(result.action), text);
  call.result.extraErrMsg = text;
  call.Finish(returned);
}

void QuolAppJsSdkHandler::BeginExtendedProcessing(const Text& requestId) {
  if (SendExtendedProcessingEvent(requestId, "extended_processing_begin")) inExtendedProcessing_.insert(requestId);
}

void QuolAppJsSdkHandler::EndExtendedProcessing(const Text& requestId) {
  if (inExtendedProcessing_.erase(requestId)) SendExtendedProcessingEvent(requestId, "extended_processing_end");
}

bool QuolAppJsSdkHandler::SendExtendedProcessingEvent(const Text& requestId, const char* action) {
  VexaInterfaceImpl* core = VexaInterfaceImpl::GetInstance();
  J2CAPIInfo call;
  if (!core->GetPendingJsCall(requestId, call)) return false;

  Text data;
  if (!call.jsCallId.IsEmpty()) {
    Json::Value json;
    json["jsCallId"] = ToJson(call.jsCallId);
    json["action"] = action;
    data = VexaUtil::JsonToString(json);
  }
  VexaAppInstanceInfo page;
  if (FindAppInstance(GetVexaServiceUISink(call.runningEnv).Get(), call.appId, page))
    core->TriggerJsEventToAnApp(page, "onExtendedProcessing", data);
  return true;
}

bool RequestJoinMeetingFromPt(const Text& joinUrl, const Text& appId) {
  IPtAppDelegate* client = VexaInterfaceImpl::GetPtAppDelegate();
  if (!client || client->GetMeetingState() != 0) return false;
  const bool joins = client->JoinMeeting(joinUrl);
  if (QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler())
    sdk->PreMeetingHandler().SetPendingLaunchAppId(joins ? appId : Text());
  return joins;
}

void SendJsCallUIResultToPt(const Text& requestId, const Text& jsonData, int32_t action, int32_t error) {
  Json::Value message;
  message["reqId"] = ToJson(requestId);
  message["action"] = action;
  message["jsonData"] = ToJson(jsonData);
  message["error"] = error;
  SendToPt(ProcessMessage::HandleVB, message);
}

int ComposeGetEmailsRequestJson(ApiCall& call) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);

  Json::Value message;
  message["jids"] = Json::arrayValue;
  for (const MeetingInviteeInfo& invitee : meeting->GetMeetingInviteesList()) {
    Json::Value& entry = message["jids"].append(Json::objectValue);
    entry["jid"] = ToJson(invitee.confUserId);
    entry["encryptedEmail"] = ToJson(invitee.encryptedEmail);
    entry["isScheduledUser"] = invitee.isScheduledUser != 0;
  }
  message["APIName"] = ToJson(call.funcName);
  message["reqId"] = ToJson(call.requestId);
  return AskPt(call.requestId, ProcessMessage::GetEmails, message) ? call.Later() : call.Fail(JsError::Failed);
}

RenderingMode ParseRenderingContextMode(const Text& view) {
  if (view == "immersive") return RenderingMode::Immersive;
  if (view == "camera") return RenderingMode::Camera;
  return RenderingMode::None;
}

}  // namespace quol_apps
