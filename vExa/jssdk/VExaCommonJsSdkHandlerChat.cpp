// What a page does in the conversation that it was opened from, and with its own web view.
#include <optional>

#include "platform/AppBridge.h"
#include "platform/Settings.h"
#include "platform/WebView.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/TimeOut.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppBridgeEventHandler.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr int32_t kLargestEmailPage = 500;

// A conversation with this in its id has more than two members.
Text GroupChannelHost() {
  Text host;
  const HostPtr<Kor::PropDataApi> settings = Kor::GetQuolAppPropDataApi();
  settings.Call(&Kor::PropDataApi::ReadText, "com.quol.client.vexa.chat.group.host", host, "QuolApps", 0, 0);
  return host.IsEmpty() ? Text("@conference.") : host;
}

HostPtr<IWebViewEventHub> EventHub() {
  return HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::GetWebViewEventHub);
}

// False: nobody took it. `code` is the client's answer, and 10001 where it leaves that alone. The outcome of an action that
// was taken comes as an event to AppBridgeEventHandler; none follows a refusal.
bool SendAction(const ApiCall& call, const char* name, const Json::Value& params, int32_t& code) {
  Json::Value action;
  action["action"] = name;
  action["params"] = params;
  const int32_t kind =
      IsMeetingEnv(call.runningEnv) ? AppBridgeActionRecord::FromMeetingToMainClient : AppBridgeActionRecord::ToMainClient;
  const AppBridgeActionRecord record{kind, call.webviewId, VexaUtil::JsonToString(action)};
  JsSdkApiResult answer(JsError::Failed, {}, {});
  const bool isTaken = EventHub().Call(&IWebViewEventHub::SendActionMessage, record, call.requestId, answer);
  code = answer.errCode;
  return isTaken;
}

Answered SendToMeetingChat(ApiCall& call, const Text& message, const VexaChatContext& chat) {
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  // Without a receiver the meeting sends it to everybody.
  if (call.runningEnv == kMeetingDirectChatEnv && chat.meetingUserNodeId == 0) return call.Fail(JsError::Failed);
  Text messageId, channelId;
  const int32_t code = meeting->SendMeetingChatMessage(message, chat.session_id, chat.thread_id, chat.meetingUserNodeId,
                                                       messageId, channelId);
  if (code) return call.Fail(code);
  return messageId.IsEmpty() && channelId.IsEmpty() ? call.Ok() : call.Ok(ComposeSentMessageJson(channelId, messageId));
}

Answered SendToChat(ApiCall& call, const Text& message, const VexaChatContext& chat) {
  IPtAppDelegate* client = call.MainClient();
  if (!client) return call.Fail(JsError::Failed);
  Json::Value params;
  params["sessionId"] = ToJson(chat.session_id);
  params["body"] = ToJson(message);
  params["replyMsgId"] = ToJson(chat.thread_id);
  params["msgType"] = 0;
  params["isE2EMsg"] = chat.isE2EChat;
  params["isMyNote"] = chat.session_id == client->GetCurrentUserJid();
  int32_t code = JsError::Ok;
  if (!SendAction(call, "DLAct_MessageSend", params, code)) return call.Fail(JsError::Failed);
  if (code != JsError::Ok && code != JsError::Failed) return call.Fail(code);
  // A page that hears of a failure sends its message again, so the client's event has to say it, or stay away for long.
  PostNamedTask("MessageTimeoutOnce", kAnswerIsLostAfterMs, kOnce, 0,
                [requestId = call.requestId] { DeliverJsSdkCallResult(requestId, JsError::Failed); });
  return call.Later();
}

// Where the page's last answer ended. A token that is no JSON starts anew.
bool ReadPageToken(const Text& token, PendingEmailLookup& lookup) {
  Text text, sessionId;
  Json::Value page;
  if (!VexaUtil::Base64Decode(token, text, false)) {
    Log(kLogFailure, "ParseJ2CQxGetUserEmails") << "base64 decode fail";
    return false;
  }
  if (!VexaUtil::ParseJsonData(text, page, true)) return true;
  Read(page, "sessionId", sessionId);
  Read(page, "lastValue", lookup.lastValue);
  Read(page, "page", lookup.page);
  return sessionId == lookup.sessionId;
}

Answered AskForMemberEmails(ApiCall& call, const Text& sessionId) {
  PendingEmailLookup lookup;
  lookup.sessionId = sessionId;
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  call.args.Read("pageSize", lookup.pageSize);
  if (lookup.pageSize > kLargestEmailPage) return call.Fail(JsError::BadArguments);
  if (Text token; call.args.ReadNonEmpty("nextPageToken", token) && !ReadPageToken(token, lookup))
    return call.Fail(JsError::BadArguments);

  VexaServiceHelper* services = call.Services();
  if (!services) return call.Fail(JsError::Failed);
  services->BridgeEvents().AddPendingEmailLookup(call.requestId, lookup);
  Json::Value params;
  params["sessionId"] = ToJson(sessionId);
  params["page"] = lookup.page;
  params["size"] = lookup.pageSize;
  params["lastValue"] = ToJson(lookup.lastValue);
  int32_t code = JsError::Ok;
  if (!SendAction(call, "DLAct_GetChannelMembersEmailList", params, code)) return call.Fail(JsError::BadArguments);
  return code == JsError::Ok ? call.Later() : call.Fail(code);
}

}  // namespace

Text ComposeSentMessageJson(const Text& channelId, const Text& messageId) {
  Json::Value answer, message(Json::objectValue);
  if (!channelId.IsEmpty()) message["channelId"] = ToJson(channelId);
  if (!messageId.IsEmpty()) message["messageId"] = ToJson(messageId);
  answer["result"].append(message);
  return VexaUtil::JsonToString(answer);
}

Answered VExaCommonJsSdkHandler::j2cSendMessageToChat(ApiCall& call) {
  Text message;
  if (!call.args.ReadNonEmpty("message", message)) return call.Fail(JsError::EmptyMessage);
  const std::optional<VexaChatContext> chat = call.OpenedWith()->chat;
  if (IsMeetingEnv(call.runningEnv)) return SendToMeetingChat(call, message, chat.value_or(VexaChatContext()));
  if (chat) return SendToChat(call, message, *chat);

  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::SendMessageToChat, VexaChatMessage{message, call.requestId, call.webviewId});
  return call.Later();
}

Answered VExaCommonJsSdkHandler::j2cQxCloseWebview(ApiCall& call) {
  enum : uint32_t { kClose = 0, kBackToShareDialog = 1, kLegacyDialog = 2 };
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  Text action;
  if (!call.params.IsEmpty()) call.args.Read("action", action);
  const uint32_t kind = action.CompareNoCase("goBackToScreenShareModal") == 0 ? kBackToShareDialog
                        : action.CompareNoCase("triggerLegacy") == 0          ? kLegacyDialog
                                                                              : kClose;
  sink.Call(&IVexaServiceUISink::CloseWebview, call.webviewId, call, kind);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cQxGetUserEmails(ApiCall& call) {
  const bool inMeeting = IsMeetingEnv(call.runningEnv);
  Text sessionId;
  if (inMeeting) {
    IConfAppDelegate* meeting = call.Meeting();
    if (!meeting) return call.Fail(JsError::Failed);
    if (!meeting->IsMeetingEmailQueryEnabled()) return ComposeGetEmailsRequestJson(call);
    sessionId = meeting->GetMeetingChatSessionId();
  }
  if (const auto chat = call.OpenedWith()->chat) sessionId = chat->session_id;
  if (sessionId.IsEmpty() || !call.Services() || !EventHub()) return call.Fail(JsError::Failed);

  const bool isGroup = sessionId.Str().find(GroupChannelHost().Str()) != std::string::npos;
  IPtAppDelegate* client = inMeeting || isGroup ? nullptr : call.MainClient();
  if (!client) return AskForMemberEmails(call, sessionId);
  bool needsRefresh = false;
  const Text email = client->GetEmailByJID(sessionId, needsRefresh);
  Json::Value answer;
  answer["participants"] = Json::arrayValue;
  if (!email.IsEmpty()) answer["participants"].append(Json::objectValue)["email"] = ToJson(email);
  return call.Ok(answer);
}

Answered VExaCommonJsSdkHandler::j2cQxSetCookie(ApiCall& call) {
  Text name, value, domain, path;
  bool httpOnly = false, isStrictSameSite = false;
  const bool isRead = call.args.Read("name", name) && call.args.Read("value", value) && call.args.Read("domain", domain) &&
                      call.args.Read("path", path) && call.args.Read("httpOnly", httpOnly) &&
                      call.args.Read("isStrictSameSite", isStrictSameSite);
  if (!isRead) return call.Fail(JsError::BadArguments);
  HostPtr<ITolvaWebView> page = GetTolvaWebViewById(call.webviewId);
  if (!page) return call.Fail(JsError::Failed);
  page.Call(&ITolvaWebView::SetCookie, name, value, domain, path, httpOnly, isStrictSameSite);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cQxDeleteCookie(ApiCall& call) {
  Text name, domain, path;
  if (!call.args.Read("name", name) || !call.args.Read("domain", domain) || !call.args.Read("path", path))
    return call.Fail(JsError::BadArguments);
  HostPtr<ITolvaWebView> page = GetTolvaWebViewById(call.webviewId);
  if (!page) return call.Fail(JsError::Failed);
  page.Call(&ITolvaWebView::DeleteCookie, name, domain, path);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cQxGetVexaRequestInfo(ApiCall& call) {
  if (!IsMeetingEnv(call.runningEnv)) return call.Ok(Cache()->ComposeLauncherInfoJson(call.runningEnv, {}, call.webviewId));
  // With the meeting user's token, or with an empty one when none comes in time.
  const auto answer = [requestId = call.requestId](const Text& token, uint32_t) {
    Core()->OnJsCallMeetingTokenDone(token, requestId);
  };
  const bool asked = Core()->GetMyMeetingUserToken(kMeetingEnv, kTokenForJsCall, answer);
  return asked ? call.Later() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
