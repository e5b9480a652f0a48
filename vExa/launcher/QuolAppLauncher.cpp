// How an app opens: with a context that is composed here for an app of the client's own, and with the marketplace's for all
// others. The road through a local package is in QuolAppLauncherPackages.cpp.
#include "vExa/launcher/QuolAppLauncher.h"

#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/webservice/GetAppContextParam.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

bool IsTrue(const Text& text) { return text.CompareNoCase("true") == 0; }

// The kind of conversation, as pages know it.
const char* ChatTypeWord(VExaRunningEnv env) {
  switch (env) {
    case kChatEnv:
      return "chat";
    case kChannelEnv:
      return "channel";
    case kSmsDirectEnv:
      return "phone_sms_dm";
    case kSmsChannelEnv:
      return "phone_sms_channel";
    case kMeetingChatEnv:
      return "meeting_chat";
    case kMeetingDirectChatEnv:
      return "meeting_chat_dm";
    default:
      return "";
  }
}

VexaChatContext BuildChatContext(const OpenAppParam& param) {
  VexaChatContext chat;
  chat.session_id = param.Extra(OpenExtra::SessionId);
  chat.message_id = param.Extra(OpenExtra::MessageId);
  chat.thread_id = param.Extra(OpenExtra::ThreadId);
  chat.of = param.Extra(OpenExtra::OpenSrc);
  chat.action_id = param.Extra(OpenExtra::ActionId);
  chat.trigger_id = param.Extra(OpenExtra::TriggerId);
  chat.passThroughText7 = param.Extra(OpenExtra::ChatText7);
  chat.passThroughText8 = param.Extra(OpenExtra::ChatText8);
  chat.typ = ChatTypeWord(param.runningEnv);
  chat.allowedDomains = VexaUtil::SplitDomains(param.Extra(OpenExtra::AllowedDomainList));
  chat.phone_sms_extension = param.Extra(OpenExtra::SmsSessionInfo);
  chat.link = param.Extra(OpenExtra::HoverLink);
  Kor::StringToUInt(param.Extra(OpenExtra::MeetingUserNodeId), chat.meetingUserNodeId);
  chat.isE2EChat = IsTrue(param.Extra(OpenExtra::IsE2EChat));
  chat.customPayload = param.Extra(OpenExtra::ChatCustomPayload);
  return chat;
}

// Who opened the app, for the marketplace.
Text LaunchSourceWord(const OpenAppParam& param) {
  if (!param.auxText3.IsEmpty()) return param.auxText3;
  if (param.openPurpose == kOpenByPage || param.openPurpose == kOpenToInstall) return "WEB";
  return param.openPurpose == kOpenWithoutQuickLaunch ? "QUICK_LAUNCH_OFF_WEB_PAGE" : "NATIVE";
}

// What an app's context is asked with: the open's own words, and what is known of the app, its user and its conversation.
GetAppContextParam ComposeContextRequest(const OpenAppParam& param) {
  const Text& appId = param.appId;
  const VExaRunningEnv env = param.runningEnv;
  GetAppContextParam request;
  request.appId = appId;
  request.runningEnv = env;
  request.openPurpose = param.openPurpose;
  request.type = param.type;
  request.isTransferredApp = param.auxFlag;
  request.passThroughText1 = param.auxText2;
  request.passThroughText2 = param.auxText4;
  request.passThroughText3 = param.auxText5;
  request.unfurlingExt = param.unfurlingExt;
  request.routingUrl = param.routingUrl;
  request.launchSourceWord = LaunchSourceWord(param);
  request.meetingNumber = param.Extra(OpenExtra::MeetingNumber);
  request.openData = param.openData;
  // A token's renewal opens no page. It speaks for the app, as that was opened last.
  const OpenDataPtr data = param.openData ? param.openData : Cache()->GetLatestOpen(appId, env);
  request.chatContext = data->chat ? *data->chat : BuildChatContext(param);
  request.invitationUUID = param.openData ? data->launch.invitationId : param.invitationId;
  request.isInternalApp = IsTrue(param.Extra(OpenExtra::IsInternalApp));
  if (const Text* check = param.FindExtra(OpenExtra::IsCheckWuxState)) request.isCheckWuxState = IsTrue(*check);
  if (const Text* queue = param.FindExtra(OpenExtra::CcQueueId)) request.passThroughText1 = *queue;

  request.context = Cache()->GetUserRecord(env)->contextText;
  request.envAttribute = Cache()->IsMeetingGuestUser(env);
  request.themeMode = GetThemeModeFromUISink(Core()->GetUISink(), env);
  request.hostAppText = param.openParamJson;
  request.targetURL = param.targetURL;
  VexaLabAppInfo labApp;
  if (request.targetURL.IsEmpty() && Cache()->FindLabApp(appId, labApp, env) &&
      (labApp.options & VexaLabAppInfo::kHasOwnUrl) != 0)
    request.targetURL = labApp.homeUrl;
  // Such an app's page gets the user's access key, and a page may have named the address.
  if (env == kLabEnv && Cache()->FindLabApp(appId, labApp, kMainClientEnv) && labApp.enable &&
      (labApp.options & VexaLabAppInfo::kInternal) != 0 &&
      (param.targetURL.IsEmpty() || VexaUtil::SameHttpsHost(param.targetURL, labApp.homeUrl)))
    request.isInternalApp = 1;
  if (env == kContactCenterEnv) request.passThroughText1 = data->contactCenterText;
  if (param.openPurpose == kOpenToRefreshToken) request.launchTrackingId = Cache()->GetLaunchTrackingId(appId, env);
  return request;
}

// An app that a room system hands over opens for the room system's user. False when too little is known of that one.
bool ComposeParamForTransferApp(GetAppContextParam& request) {
  QHAccessInfo room = Cache()->mQHAccessInfo;
  if (room.userId.IsEmpty() || room.headers.empty()) {
    Log(kLogFailure, "ComposeParamForTransferApp")
        << ", userId IsEmpty:" << room.userId.IsEmpty() << ", headers size:" << room.headers.size();
    return false;
  }
  Log(kLogInfo, "ComposeParamForTransferApp") << ", transferred app, isInMeeting:" << room.isInMeeting;
  const auto take = [&](const char* name) {
    const auto header = room.headers.extract(name);
    return header ? header.mapped() : Text();
  };
  request.context = take("context");
  request.themeMode = take("themeMode");
  const Text trackingId = take("launchTrackingId");
  if (request.openPurpose == kOpenToRefreshToken) request.launchTrackingId = trackingId;
  if (room.isInMeeting && request.runningEnv == kMainClientEnv) {
    Log(kLogInfo, "ComposeParamForTransferApp") << ", meeting token:" << kMasked;
    if (room.meetingToken.IsEmpty()) {
      Log(kLogFailure, "ComposeParamForTransferApp") << ", meeting token is empty";
      return false;
    }
    request.meetingToken = room.meetingToken;
  }
  request.qhAccessInfo = std::move(room);
  return true;
}

}  // namespace

QuolAppLauncher::QuolAppLauncher() = default;
QuolAppLauncher::~QuolAppLauncher() = default;

OpenDataPtr QuolAppLauncher::ComposeOpenData(const OpenAppParam& param) {
  const VExaRunningEnv env = param.runningEnv;
  auto data = std::make_shared<OpenData>();
  if (IsMeetingEnv(env))
    data->meetingSerial = ModuleLock::AtDoor(Cache()->MeetingSerial());
  else
    data->userSerial = ModuleLock::AtDoor(VexaInterfaceImpl::UserSerial());
  data->launch = {param.openParamJson, param.invitationId};
  if (IsChatEnv(env)) {
    data->chat = BuildChatContext(param);
    data->openParamText = param.openParamJson;
  }
  if (env == kContactCenterEnv) {
    const Text* queue = param.FindExtra(OpenExtra::CcQueueId);
    data->contactCenterText = queue ? *queue : param.auxText2;
  }
  data = RefreshedOpenData(param.openData, data);
  if (data->contactCenterText.IsEmpty())
    data->contactCenterText = Cache()->GetLatestOpen(param.appId, env)->contactCenterText;
  return data;
}

bool QuolAppLauncher::OpenApp(const OpenAppParam& param, const Text& requestId) {
  if (param.appId.IsEmpty()) return false;
  OpenAppParam open = param;
  open.openData = param.openPurpose == kOpenToRefreshToken ? nullptr : ComposeOpenData(param);
  // The client's own text for the app takes the place of each open's, until the client clears it.
  if (const Text* text = Cache()->mHostAppTexts.Find(param.appId, param.runningEnv)) {
    open.openParamJson = *text;
    if (open.openData) open.openData->launch.action = *text;
  }
  if (OpenStaticResourceApp(open, requestId)) return true;
  Log(kLogInfo, "OpenApp") << "appId:" << param.appId << ", purpose:" << param.openPurpose << ", env:" << param.runningEnv;
  return OpenAppInPt(open, requestId);
}

bool QuolAppLauncher::OpenAppInPt(const OpenAppParam& param, const Text& requestId) {
  GetAppContextParam request = ComposeContextRequest(param);
  if (param.auxFlag && !ComposeParamForTransferApp(request)) return false;

  const VExaRunningEnv env = param.runningEnv;
  const bool isRefresh = param.openPurpose == kOpenToRefreshToken;
  if (IsMeetingEnv(env)) {
    const auto askWithToken = [this, request, requestId](const Text& token, uint32_t) mutable {
      request.tokenRequestId = requestId;
      if (!token.IsEmpty()) request.meetingToken = token;
      const bool isSent = QuolAppWebService::GetInstance()->GetOpenAppContext(request, requestId);
      // Whoever waits for a refreshed token hears of its failure from the web service.
      if (!isSent && request.openPurpose != kOpenToRefreshToken)
        DeliverFailedOpen(requestId, request.appId, request.openPurpose, request.runningEnv, request.passThroughText2);
    };
    return GetMyMeetingUserToken(env, isRefresh ? kTokenForRefresh : kTokenForOpen, askWithToken) ||
           QuolAppWebService::GetInstance()->GetOpenAppContext(request, requestId);
  }
  if (!VexaInterfaceImpl::GetWebServiceDelegate()) return false;
  if (request.isInternalApp && !isRefresh) return OpenInternalApp(request, requestId);
  return QuolAppWebService::GetInstance()->GetOpenAppContext(request, requestId);
}

// The client's own apps need nothing but the access key, and wait for it where they say so.
bool QuolAppLauncher::OpenInternalApp(const GetAppContextParam& param, const Text& requestId) {
  VexaInterfaceImpl* core = Core();
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  VexaContext context;
  if (IPtAppDelegate* client = MainClient()) {
    context.appId = param.appId;
    context.openPurpose = param.openPurpose;
    context.passThroughText2 = param.passThroughText2;
    context.openData = param.openData;
    context.openData->rights = PageRights{param.chatContext.allowedDomains, true};
    context.homeUrl = client->ResolvePtUrl(param.targetURL);
    context.headers["x-quol-app-device-type"] = QuolAppDataCache::GetDeviceType();
    context.headers["wux"] = web->GetSessionIDText();
    if (IsChatEnv(param.runningEnv)) {
      const VexaChatContext& chat = param.chatContext;
      context.headers["action_id"] = chat.action_id;
      context.headers["message_id"] = chat.message_id;
      context.headers["thread_id"] = chat.thread_id;
      context.headers["session_id"] = chat.session_id;
      context.headers["trigger_id"] = chat.trigger_id;
      context.headers["of"] = chat.of;
      context.headers["typ"] = chat.typ;
      context.headers["phone_sms_extension"] = chat.phone_sms_extension;
    }
  }
  VexaAppListItem head;
  head.appId = param.appId;
  head.allowedDomains = param.chatContext.allowedDomains;
  head.homeUrl = context.homeUrl;
  head.isInternalApp = VexaAppListItem::kInternalByClient;
  web->UpdateCachedAppHead(head, param.runningEnv, /*opensPage=*/true);

  // Parked before the key is looked at: the refresh may end meanwhile. One that fails leaves the open to the next.
  TimeOut timeOut(kAnswerIsLostAfterMs, [this, requestId] {
    if (const auto parked = mPendingWuxOpens.extract(requestId))
      DeliverFailedOpen(requestId, parked.mapped().context.appId, parked.mapped().context.openPurpose, parked.mapped().env,
                        parked.mapped().context.passThroughText2);
  });
  mPendingWuxOpens[requestId] = {param.runningEnv, context, std::move(timeOut)};
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  const int32_t state = webService ? webService->GetWuxState(IWebServiceDelegate::kWuxKind) : 0;
  Log(kLogInfo, "OpenAppInPt") << "wux state:" << state << ", mWUXReady:" << mWUXReady;
  if (param.isCheckWuxState && (state != IWebServiceDelegate::kWuxIsValid || !mWUXReady)) {
    AskForFreshWux(param.runningEnv);
  } else if (const auto parked = mPendingWuxOpens.extract(requestId)) {
    core->PumpMsgOnGetAppContextDone(requestId, parked.mapped().env, parked.mapped().context);
  }
  return true;
}

void QuolAppLauncher::DeliverFailedOpen(const Text& requestId, const Text& appId, int32_t openPurpose, VExaRunningEnv env,
                                        const Text& passThroughText2) {
  VexaContext context;
  context.appId = appId;
  context.openPurpose = openPurpose;
  context.passThroughText2 = passThroughText2;
  Core()->PumpMsgOnGetAppContextDone(requestId, env, context);
}

}  // namespace quol_apps
