// What the meeting process sends to the main client.
#include <algorithm>
#include <functional>
#include <map>

#include "platform/Convert.h"
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// Whose question the meeting answers. Null when that page doesn't wait any more.
WaitingCalls::Call TakeWaitingCall(ProcessMessage question, const Json::Value& answer, Text& requestId) {
  const bool isAwaited = ReadNonEmpty(answer, "reqId", requestId) && OnAnswerOfOtherProcess(requestId, question);
  return isAwaited ? Core()->FindPendingJsCall(requestId) : nullptr;
}

// The meeting has taken the picture's file or will not, also for a call that waits no more.
void LetPictureGo(const Json::Value& answer, int32_t code) {
  Text requestId;
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (dispatcher && Read(answer, "reqId", requestId))
    dispatcher->CommonHandler().FinishSetVirtualBackground(requestId, code);
}

// The meeting names the user whose wish it passes on, unless it doesn't know him yet.
bool IsPresentUser(const Text& userId) { return userId.IsEmpty() || userId == GetCurrentUserIdFromPt(); }

// Goes on with a page's call, now that the meeting allows it.
void GoOn(const Text& requestId, const std::function<Answered(VExaCommonJsSdkHandler&, ApiCall&)>& step) {
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  dispatcher->GoOn(requestId, [=](ApiCall& call) { return step(call.sdk.CommonHandler(), call); });
}

}  // namespace

struct VexaServiceHelperPt::MessageHandler {
  ProcessMessage type;
  void (VexaServiceHelperPt::*handle)(const Text& text);
  bool needsReady;  // not for an answer, an end or what is only kept: both sides have to know the same
};

const VexaServiceHelperPt::MessageHandler* VexaServiceHelperPt::FindHandler(int32_t type) {
  using Self = VexaServiceHelperPt;
  using enum ProcessMessage;
  static constexpr MessageHandler kHandlers[] = {
      {SetUserData, &Self::HandleSetUserData, false},
      {GetUserData, &Self::HandleGetUserData, false},
      {ProcessMessage::PostMessageToConnectApp, &Self::HandleMessageToConnectApp, false},
      {ConnectAppInPt, &Self::HandleConnectAppFromConf, false},
      {ClearConnectProp, &Self::HandleVexaClearConnectProp, false},
      {ProcessMessage::ContinueLaunchAppInMeeting, &Self::HandleContinueLaunchAppInMeeting, true},
      {ProcessMessage::SetSyncedAppIdList, &Self::HandleSetSyncedAppIdList, false},
      {ProcessMessage::GetSyncedAppIdList, &Self::HandleGetSyncedAppIdList, true},
      {JsCallResultToPt, &Self::HandleVexaJsonMessageFromConf, false},
      {CheckVB, &Self::HandleSendIpcToCheckVB, false},
      {SetVB, &Self::HandleSendIpcToSetVB, false},
      {HandleVB, &Self::HandleSendIpcToHandleVB, false},
      {CheckLeaveOrJoinMeetingInfo, &Self::HandleSendIpcToCheckLeaveOrJoinMeetingInfo, false},
      {ClearJoinMeetingInfo, &Self::HandleClearJoinMeetingInfo, false},
      {ProcessMessage::TriggerJsEvent, &Self::HandleIpcTriggerJsEvent, false},
      {ConfigTransInfo, &Self::HandleConfigTransInfo, true},
      {ProcessMessage::JoinMeetingAndOpenApp, &Self::HandleJoinMeetingAndOpenApp, false},
      {TransferredAppContext, &Self::HandleOnGetTransferredAppContextFromConf, true},
      {VideoSettingsChanged, &Self::HandleVideoSettingsChanged, true},
      {AudioSettingsChanged, &Self::HandleAudioSettingsChanged, true},
      {GetEmails, &Self::HandleGetEmails, false},
      {GetDateFormat, &Self::HandleGetDateFormat, false},
      {VBTelemetry, &Self::HandleVBTelemetry, false},
      {GetStaticResource, &Self::HandleGetStaticResource, false},
      {GetMetadataConfToPt, &Self::HandleGetVexaMetadataFromConf, false},
  };
  const auto found = std::find_if(std::begin(kHandlers), std::end(kHandlers),
                                  [&](const MessageHandler& handler) { return static_cast<int32_t>(handler.type) == type; });
  return found == std::end(kHandlers) ? nullptr : found;
}

void VexaServiceHelperPt::OnConfMessageReceived(int32_t type, const Text& text) {
  ModuleLock::Hold hold;
  const MessageHandler* handler = FindHandler(type);
  if (!handler) return;
  HandleInTurn(this, Env(), text, [=, this, text = text] {
    if (!handler->needsReady || IsRunningEnvReady()) (this->*handler->handle)(text);
  });
}

// --- The user's settings

void VexaServiceHelperPt::TellConfOfNoService(const UserDataMessage& question) {
  SendUserData(ProcessMessage::GetUserDataResult, question.reqId, UserData::kNotServed, {});
}

void VexaServiceHelperPt::HandleSetUserData(const Text& text) {
  UserDataMessage request;
  ParseVexaUserDataJson(text, request);
  Log(kLogInfo, "HandleSetUserData") << "Key:CUSTOM_IPC_TYPE_VEXA_SET_USER_DATA, Value:" << LengthForLog(text)
                                     << ", type:" << request.type;
  if (!IsRunningEnvReady()) return TellConfOfNoService(request);
  const auto answer = [&](const char* type, const Text& value) {
    SendUserData(ProcessMessage::SetUserDataResult, request.reqId, type, value);
  };
  Text requestId;
  const bool isOfPresentUser = IsPresentUser(request.userId);
  if (request.type == UserData::kSetClearCacheTime) {
    int64_t seconds = 0;
    if (!isOfPresentUser || !StoreClearCacheTimeNow(seconds)) seconds = GetClearCacheTime(requestId);
    answer(UserData::kGetClearCacheTime, Kor::Int64ToString(seconds));
  } else if (request.type == UserData::kSetKeepAppsOpen) {
    bool keep = false;
    if (!Kor::StringToBool(request.settingValue, keep)) return;
    if (isOfPresentUser) SetKeepAppsOpen(keep, requestId);
    answer(UserData::kSetKeepAppsOpen, Kor::BoolToString(GetKeepAppsOpen(requestId)));
  } else if (request.type == UserData::kSetAutoOpenedInMeeting) {
    const std::vector<Text> words = VexaUtil::SplitString(request.settingValue, " ");
    bool opens = false;
    if (words.size() < 2 || !Kor::StringToBool(words[1], opens)) return;
    const bool isSet = isOfPresentUser && SetAutoOpenedInMeeting(words[0], opens, requestId);
    answer(UserData::kSetAutoOpenedInMeeting, words[0] + " " + Kor::BoolToString(isSet) + " " + words[1]);
  } else if (request.type == UserData::kSetAutoOpenAppInfo) {
    Json::Value json;
    if (!ParseMessage(request.settingValue, "HandleSetAutoOpenAppInfo", json)) return;
    Text appId;
    int32_t openType = 0;
    Read(json, "appId", appId);
    Read(json, "targetType", openType);
    if (!isOfPresentUser) return TellConfOfAutoOpen(request.reqId, appId, openType, false);
    requestId = request.reqId;
    SetAutoOpenAppInfo(appId, openType, requestId);  // answers itself
  }
}

void VexaServiceHelperPt::HandleGetUserData(const Text& text) {
  UserDataMessage request;
  ParseVexaUserDataJson(text, request);
  Log(kLogInfo, "HandleGetUserData") << "Key:CUSTOM_IPC_TYPE_VEXA_GET_USER_DATA, Value:" << LengthForLog(text)
                                     << ", type:" << request.type;
  if (!IsRunningEnvReady()) return TellConfOfNoService(request);
  const Text type = request.type;
  Text value, requestId;
  if (type == UserData::kGetClearCacheTime) {
    value = Kor::Int64ToString(GetClearCacheTime(requestId));
  } else if (type == UserData::kGetKeepAppsOpen) {
    value = Kor::BoolToString(GetKeepAppsOpen(requestId));
  } else if (type == UserData::kGetManageUrl) {
    GetManageUrl(value, requestId);
  } else if (type == UserData::kGetAutoOpenedInMeeting) {
    std::vector<Text> appIds;
    GetAutoOpenedInMeeting(appIds, requestId);
    value = JoinStringList(appIds);
  } else if (type == UserData::kGetAutoOpenAppsInfo) {
    std::vector<AutoOpenAppInfo> records;
    GetAutoOpenRecords(records);
    value = ComposeAutoOpenAppsJson(records);
  } else if (type == UserData::kGetAutoOpenAppsFeature) {
    value = Kor::BoolToString(GetAutoOpenAppsFeature(requestId));
  } else if (type == UserData::kGetInstallList) {
    std::vector<VexaHead> known;  // the answer follows with the marketplace's
    GetInstallAppsListInfo(known);
    return;
  } else if (type == UserData::kGetHead) {
    return HandleGetHead(request);
  } else {
    return;
  }
  SendUserData(ProcessMessage::GetUserDataResult, request.reqId, type.c_str(), value);
}

void VexaServiceHelperPt::HandleGetHead(const UserDataMessage& request) {
  VexaHead head;
  // Known before it is asked, because the marketplace may answer while the question is being sent.
  const Text webRequestId = Kor::KorGUID().ToText();
  mPendingHeadRequests[webRequestId] = request.reqId;
  const auto answer = QuolAppWebService::GetInstance()->GetVexaHead(request.settingValue, Env(), head, webRequestId);
  if (answer == QuolAppWebService::kHeadComesLater || !mPendingHeadRequests.erase(webRequestId)) return;
  const bool needsUrl = answer == QuolAppWebService::kHeadAtHand && head.iconDownloadPath.IsEmpty();
  const Text iconUrl = needsUrl ? QuolAppWebService::GetInstance()->GetCachedIconUrl(request.settingValue) : Text();
  SendUserData(ProcessMessage::GetUserDataResult, request.reqId, UserData::kGetHead, ComposeVexaHeadJson(head, iconUrl));
}

void VexaServiceHelperPt::HandleSetSyncedAppIdList(const Text& text) { Cache()->mSyncedAppIdList = SplitStringList(text); }

void VexaServiceHelperPt::HandleGetSyncedAppIdList(const Text&) {
  SendToConf(ProcessMessage::SyncedAppIdList, JoinStringList(Cache()->mSyncedAppIdList));
}

// --- Apps that are open in both processes

void VexaServiceHelperPt::HandleMessageToConnectApp(const Text& text) {
  Log(kLogInfo, "OnConfMessageReceived") << "Key:CUSTOM_IPC_TYPE_VEXA_POST_MESSAGE_TO_CONNECT_APP, Value:"
                                         << LengthForLog(text);
  Text appId, webviewId;
  Json::Value payload;
  if (ParseReceivedMessageFromConnectApp(text, appId, payload) &&
      GetConnectedAppState(appId) == VexaConnectStatus::kConnected)
    TriggerJsEventOnMessageToInstance(appId, payload, webviewId);
}

void VexaServiceHelperPt::HandleConnectAppFromConf(const Text& text) {
  Json::Value json;
  Text appId, sourceId, userId;
  if (!ParseMessage(text, "ParseConnectAppMsgFromConf", json) || !ReadNonEmpty(json, "appId", appId)) return;
  Read(json, "srcWebviewId", sourceId);
  Read(json, "userId", userId);
  Log(kLogInfo, "JSAPI:connect") << "HandleConnectAppFromConf, appId:" << appId;
  const bool isReady = IsRunningEnvReady() && IsPresentUser(userId);
  // A connection lasts as long as its page here, so the next page of the meeting joins in.
  VexaConnectStatus connection = Cache()->mConnectStatus.Get(appId, Env());
  const VExaRunningEnv pageEnv = EnvOfPage(appId, connection.targetId, Env());
  const bool joins = connection.state == VexaConnectStatus::kConnected &&
                     Core()->GetRunningApps().Find({appId, pageEnv, connection.targetId});
  if (!isReady || (!joins && Cache()->GetUserRecord(kMainClientEnv)->launcherHomeUrl.IsEmpty())) {
    Log(kLogFailure, "HandleConnectAppFromConf")
        << (isReady ? ", vexa index url is empty!" : ", not ready, or for a former user");
    SendConnectStateToConf(appId, sourceId, false);
    if (!IsPresentUser(userId)) TellConfOfUser();  // the client may have said late who he is
    return;
  }

  if (!joins) {
    const std::vector<VexaAppInstanceInfo> pages = ListAppInstances(Sink().Get());
    const auto ready = std::ranges::find_if(pages, [&](const VexaAppInstanceInfo& page) {
      return page.appId == appId && !page.webviewId.IsEmpty() && !page.currentUrl.IsEmpty() &&
             Core()->GetRunningApps().Find({appId, page.runningEnv, page.webviewId});
    });
    connection.state = VexaConnectStatus::kPending;
    if (ready != pages.end()) connection = {appId, {}, ready->webviewId, ready->currentUrl, VexaConnectStatus::kConnected};
  }
  UpdateConnectedAppStatus(appId, sourceId, connection.targetId, connection.currentUrl, connection.state);
  Cache()->mConnectStatus.At(appId, Env()).sources[{appId, sourceId}] = true;
  if (connection.state == VexaConnectStatus::kConnected) {
    Log(kLogInfo, "HandleConnectAppFromConf") << ", already open and mark connected!";
    SendConnectStateToConf(appId, connection.targetId, true);
    Sink().Call(&IVexaServiceUISink::OnConnectAppOpened, appId);
    return;
  }

  Log(kLogInfo, "HandleConnectAppFromConf") << ", not open and GetOpenAppContext";
  // HandleConnectJsApi tells the meeting when the app's page is ready.
  Text requestId;
  if (!OpenApp(OpenAppParam(appId, kOpenByConnect, Env()), requestId)) ResetConnectedAppStatus(appId);
}

void VexaServiceHelperPt::HandleVexaClearConnectProp(const Text& text) {
  Json::Value json;
  Text appId;
  if (!ParseMessage(text, "HandleVexaClearConnectProp", json) || !Read(json, "appId", appId)) return;
  Sink().Call(&IVexaServiceUISink::OnConnectAppCleared, appId);
  UpdateConnectedAppStatus(appId, {}, {}, {}, VexaConnectStatus::kNotConnected);
}

void VexaServiceHelperPt::HandleContinueLaunchAppInMeeting(const Text&) {
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher || !Sink()) return;
  const Text appId = dispatcher->PreMeetingHandler().TakePendingLaunchAppId();
  if (!appId.IsEmpty()) Sink().Call(&IVexaServiceUISink::OpenAppInCurrentMeeting, appId, true);
}

// --- Answers to calls of the main client's pages

void VexaServiceHelperPt::HandleVexaJsonMessageFromConf(const Text& text) {
  Log(kLogInfo, "HandleVexaJsonMessageFromConf") << ", data: " << LengthForLog(text);
  Json::Value json;
  Text funcName, requestId, appId, appName;
  if (!ParseMessage(text, "ParseMessageReceivedFromConf", json)) return;
  if (!ReadNonEmpty(json, "funcName", funcName) || !ReadNonEmpty(json, "reqId", requestId) ||
      !ReadNonEmpty(json, "appId", appId) || !ReadNonEmpty(json, "appName", appName))
    return;
  const bool isAwaited = OnAnswerOfOtherProcess(requestId);

  Text code;
  JsSdkApiResult result(JsError::Failed, {}, {});
  if (Read(json, "errorType", code)) Kor::StringToInt(code, result.errCode);
  Read(json, "result", result.result);
  Read(json, "errorMsg", result.extraErrMsg);
  int32_t action = 0;
  Read(json, "action", action);
  Log(kLogInfo, "ParseMessageReceivedFromConf") << ", funcName:" << funcName << ",action:" << action << ", appId:" << appId;

  if (action != 0) {
    if (isAwaited) AskSettingsConsent(requestId, json, static_cast<ConsentItem>(action));
    return;
  }
  // A join that succeeded ends with the new meeting.
  if (funcName != "joinMeeting" || result.errCode != JsError::Ok) DeliverJsSdkCallResult(requestId, result);
}

void VexaServiceHelperPt::AskSettingsConsent(const Text& requestId, const Json::Value& json, ConsentItem item) {
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  J2CAPIInfo record;
  if (!dispatcher || !Core()->GetPendingJsCall(requestId, record)) {
    Log(kLogFailure, "ParseMessageReceivedFromConf") << " Could not find js sdk handler";
    return;
  }
  ApiCall call(*dispatcher, requestId, record);
  JsCallConsentRequest request = NewConsentRequest(call, item);
  Read(json, "resultFollows", request.resultFollows);
  if (item == ConsentItem::AudioSettings) {
    Read(json, "audioSettingsConsentTypes", request.audioSettings);
    Read(json, "outputVolume", request.audioDevices.outputVolume);
    Read(json, "speakerDeviceId", request.audioDevices.speakerId);
    Read(json, "speakerDeviceName", request.audioDevices.speakerName);
    Read(json, "microphoneDeviceId", request.audioDevices.microphoneId);
    Read(json, "microphoneDeviceName", request.audioDevices.microphoneName);
  } else if (item == ConsentItem::VideoSettings) {
    Read(json, "camName", request.cameraName);
    Read(json, "videoSettingsConsentTypes", request.videoSettings);
  }
  const Answered answered = dispatcher->BeginJsCallConsent(call, request);
  if (answered.IsNow() && call.result.errCode != JsError::Ok)
    TellConfOfRefusal(requestId, record, request, call.result.errCode);
  call.Finish(answered);
}

void VexaServiceHelperPt::HandleSendIpcToCheckVB(const Text& text) {
  using Common = VExaCommonJsSdkHandler;
  static const std::map<int32_t, Answered (Common::*)(ApiCall&)> kNextSteps = {
      {kRemoveVB, &Common::j2cRemoveVirtualBackground}, {kSetBlur, &Common::ShowConsentForSetVB},
      {kSetVB, &Common::ShowConsentForSetVB},           {kGetVBData, &Common::j2cGetVirtualBackgroundData},
      {kAddVB, &Common::HandleAddVBBeforeShowConsent},
  };
  Json::Value json;
  Text requestId;
  int32_t result = JsError::Failed, action = 0;
  if (!ParseMessage(text, "HandleSendIpcToCheckVB", json)) return;
  Read(json, "result", result);
  Read(json, "action", action);
  const auto next = kNextSteps.find(action);
  if (result == JsError::Ok && next == kNextSteps.end()) return;  // no answer to a question of ours
  if (!TakeWaitingCall(ProcessMessage::CheckVB, json, requestId)) return;
  if (result != JsError::Ok) return DeliverJsSdkCallResult(requestId, result);
  GoOn(requestId, [=](Common& common, ApiCall& call) { return (common.*next->second)(call); });
}

void VexaServiceHelperPt::HandleSendIpcToSetVB(const Text& text) {
  Json::Value json;
  Text requestId;
  int32_t result = JsError::Failed;
  if (!ParseMessage(text, "HandleSendIpcToSetVB", json)) return;
  Read(json, "result", result);
  LetPictureGo(json, result);
  if (TakeWaitingCall(ProcessMessage::SetVB, json, requestId)) DeliverJsSdkCallResult(requestId, result);
}

void VexaServiceHelperPt::HandleSendIpcToHandleVB(const Text& text) {
  Json::Value json, data;
  Text requestId, dataText;
  int32_t error = JsError::Failed, action = 0;
  if (!ParseMessage(text, "HandleSendIpcToHandleVB", json)) return;
  Read(json, "action", action);
  Read(json, "error", error);
  if (action == kAddVB) LetPictureGo(json, error);
  if (action < kListVB || action > kCheckDeleteVB || !TakeWaitingCall(ProcessMessage::HandleVB, json, requestId)) return;
  Read(json, "jsonData", dataText);
  if (action != kGetVBData && action != kCheckDeleteVB) return DeliverJsSdkCallResult(requestId, error, dataText);
  if (error != JsError::Ok) return DeliverJsSdkCallResult(requestId, error);

  const bool isParsed = VexaUtil::ParseJsonData(dataText, data, true);
  if (action == kCheckDeleteVB) {
    Text name;
    if (!isParsed) return DeliverJsSdkCallResult(requestId, JsError::BadArguments);
    if (!Read(data, "vbName", name)) return DeliverJsSdkCallResult(requestId, JsError::Failed);
    return GoOn(requestId, [=](auto& common, ApiCall& call) { return common.j2cDeleteVirtualBackground(call, name); });
  }
  Text thumbnail, image;
  if (!Read(data, "thumbnailFilePath", thumbnail) || !Read(data, "imageFilePath", image))
    return DeliverJsSdkCallResult(requestId, JsError::BadArguments);
  GoOn(requestId, [=](auto&, ApiCall& call) {
    Text result;
    const int32_t code = ComposeVirtualBackgroundDataJson(thumbnail, image, result);
    return code ? call.Fail(code) : call.Ok(result);
  });
}

void VexaServiceHelperPt::HandleSendIpcToCheckLeaveOrJoinMeetingInfo(const Text& text) {
  Json::Value json;
  Text requestId, screenName;
  int32_t result = JsError::Ok, isHost = 0;
  if (!ParseMessage(text, "HandleSendIpcToCheckLeaveOrJoinMeetingInfo", json)) return;
  const WaitingCalls::Call waiting = TakeWaitingCall(ProcessMessage::CheckLeaveOrJoinMeetingInfo, json, requestId);
  if (!waiting) return;
  Read(json, "result", result);
  if (result != JsError::Ok) return DeliverJsSdkCallResult(requestId, result);
  JoinLeaveMeetingInfo info;
  Read(json, "guid", info.newHost);
  Read(json, "screenName", screenName);
  if (Read(json, "isHost", isHost)) info.isHost = isHost != 0;
  const bool joins = waiting->funcName == "joinMeeting";
  if (joins) Read(json, "joinURL", info.joinURL);
  GoOn(requestId, [=](auto& common, ApiCall& call) {
    return joins ? common.j2cJoinMeeting(call, screenName, info) : common.j2cLeaveMeeting(call, screenName, info);
  });
}

// --- Joining another meeting

// The user stays in this meeting after all, so the call that wanted another one ends here.
void VexaServiceHelperPt::HandleClearJoinMeetingInfo(const Text&) {
  const Text requestId = Cache()->mJoinNewMeetingInfo.reqId;
  Cache()->ClearJoinMeetingInfo();
  if (!requestId.IsEmpty()) DeliverJsSdkCallResult(requestId, JsError::JoinMeetingFailed);
}

void VexaServiceHelperPt::HandleJoinMeetingAndOpenApp(const Text& text) {
  Json::Value json;
  VexaJoinNewMeetingInfo info;
  if (!ParseMessage(text, "HandleJoinMeetingAndOpenApp", json) || !ReadNonEmpty(json, "appId", info.appId) ||
      !ReadNonEmpty(json, "reqId", info.reqId))
    return;
  Read(json, "joinURL", info.joinURL);
  int32_t env = 0;
  if (Read(json, "runningEnv", env)) info.runningEnv = static_cast<VExaRunningEnv>(env);
  Read(json, "jsError", info.jsError);
  OnAnswerOfOtherProcess(info.reqId);  // the meeting ends now, the call goes on
  if (Cache()->mJoinNewMeetingInfo.reqId != info.reqId) HandleClearJoinMeetingInfo({});  // the last one wins
  Cache()->mJoinNewMeetingInfo = info;
}

// --- The rest

void VexaServiceHelperPt::HandleVideoSettingsChanged(const Text& text) {
  TriggerJsEventByEnv("onVideoSettingsChange", text, kMainClientEnv);
}
void VexaServiceHelperPt::HandleAudioSettingsChanged(const Text& text) {
  TriggerJsEventByEnv("onAudioSettingsChange", text, kMainClientEnv);
}

void VexaServiceHelperPt::HandleGetEmails(const Text& text) {
  mAppBridgeEventHandler.HandleGetEmails(static_cast<uint32_t>(ProcessMessage::GetEmails), text, true);
}

void VexaServiceHelperPt::HandleOnGetTransferredAppContextFromConf(const Text& text) {
  Log(kLogInfo, "HandleOnGetTransferredAppContextFromConf") << kMasked;
  Json::Value json;
  int32_t purpose = 0;
  Text appId, response;
  if (!ParseMessage(text, "HandleOnGetTransferredAppContextFromConf", json) || !Read(json, "purpose", purpose) ||
      !Read(json, "appId", appId) || !Read(json, "respData", response))
    return;
  IPtAppDelegate* mainClient = MainClient();
  if (!mainClient) {
    Log(kLogFailure, "HandleOnGetTransferredAppContextFromConf") << " Could not find pt app delegate";
  } else if (purpose == kOpenToRefreshToken) {
    mainClient->OnTransferredAppContextForApp(appId, response);
  } else {
    mainClient->OnTransferredAppContext(response);
  }
}

void VexaServiceHelperPt::HandleGetDateFormat(const Text& text) {
  Json::Value json;
  IPtAppDelegate* mainClient = MainClient();
  if (!mainClient || !VexaUtil::ParseJsonData(text, json, true)) return;
  Text settings;
  mainClient->GetDateFormat(settings);
  json["dateFormat"] = ToJson(settings);
  SendToConf(ProcessMessage::GetDateFormat, json);
}

void VexaServiceHelperPt::HandleVBTelemetry(const Text& text) {
  VBTelemetryEvent event;
  IPtAppDelegate* mainClient = MainClient();
  if (mainClient && VexaUtil::ParseJ2CQxLogVirtualBackgroundTelemetry(text, event))
    mainClient->LogVirtualBackgroundTelemetry(event);
}

void VexaServiceHelperPt::HandleGetStaticResource(const Text& text) {
  Json::Value json;
  Text appId;
  if (VexaUtil::ParseJsonData(text, json, true) && Read(json, "appId", appId)) GetVexaStaticResource(appId, kAskedByMeeting);
}

void VexaServiceHelperPt::HandleGetVexaMetadataFromConf(const Text&) {
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  Log(kLogInfo, "HandleGetVexaMetadataFromConf") << ", state:" << static_cast<int32_t>(facade.GetHoverAppState());
  if (facade.GetHoverAppState() == HoverAppState::Received) facade.SendInternalHoverApps();
}

}  // namespace quol_apps
