// A page's message: what it says, whether it may go on, and who answers.
#include <algorithm>
#include <array>
#include <string_view>

#include "platform/Guid.h"
#include "vExa/core/ConstantTables.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/JsApiTraits.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr size_t kLargestMessage = 20 * 1024 * 1024;
constexpr size_t kLargestOrdinaryMessage = 512 * 1024;
// No ordinary message can hold more. To read a million would take the worker loop a third of a second.
constexpr size_t kMostValuesOfMessage = kLargestOrdinaryMessage / 2;
constexpr size_t kMostUnreadBytes = 200 * 1024 * 1024;  // of one web view

bool MaySendLargeMessages(const Text& apiName) {
  // Served by the client's own handlers, so that the table does not have them.
  static constexpr std::array<std::string_view, 4> kOfTheClient = {"callbackToMail", "insertContentToMailActiveEditor",
                                                                   "qxSetBackground", "setMailActiveEditorData"};
  return HasTrait(apiName, JsApiTrait::kCarriesPictures) || std::ranges::count(kOfTheClient, apiName.Str()) > 0;
}

bool IsTooLargeForApi(const Text& message, const Text& apiName) {
  return message.GetLength() > kLargestOrdinaryMessage && !MaySendLargeMessages(apiName);
}

// False for anything but an object that names a call and its API. The arguments of a message that is too large are left out.
bool JsSdkMessageToNativeFuncInfo(const Text& message, J2CAPIInfo& call, Json::Value& args) {
  const ModuleLock::Release away(message.GetLength() >= VexaUtil::kLongText);
  Json::Value root;
  if (!VexaUtil::ParseJsonData(message, root, true, kMostValuesOfMessage)) {
    Log(kLogFailure, "JsSdkMessageToNativeFuncInfo") << "fail to parse json data";
    return false;
  }
  Read(root, "jsCallId", call.jsCallId);
  Read(root, "apiName", call.funcName);
  Read(root, "moduleName", call.moduleName);
  // The verdicts are kept by names that end at a zero byte: the marketplace must be asked about that very name.
  if (call.funcName.Str().find('\0') != std::string::npos) call.funcName = Text(call.funcName.c_str());
  if (call.funcName == "openUrlInSysBrowser") call.funcName = "openUrl";
  if (call.jsCallId.IsEmpty() || call.funcName.IsEmpty()) {
    Log(kLogFailure, "JsSdkMessageToNativeFuncInfo") << "no text as jsCallId or apiName";
    return false;
  }
  if (IsTooLargeForApi(message, call.funcName)) return true;
  if (Json::Value& data = root["data"]; data.isObject()) {
    call.params = VexaUtil::JsonToString(data);
    args = std::move(data);
  } else {
    call.hasUnreadableData = !data.isNull();
  }
  return true;
}

// How the log puts it; the code alone stands for the others.
const char* ReasonOfRefusal(int32_t code) {
  switch (code) {
    case JsError::TooManyWaitingCalls:
      return ", exceed JsApiMaxPendingNum";
    case JsError::OnlyInMeeting:
      return ", not in a meeting";
    case JsError::NotInSidecar:
      return ", Sidecar mode not support";
    case JsError::NotInLocalMetadata:
      return ", not configured in Metadata";
    default:
      return ", refused";
  }
}

void LogCallBegin(const char* how, const J2CAPIInfo& call, const Text& requestId) {
  Log(kLogInfo, "JsSdkCall") << how << call.appId << ", Name:" << call.funcName << ", reqId: " << requestId
                             << ", env:" << call.runningEnv;
}

}  // namespace

bool VexaInterfaceImpl::JsSdkCall(const JsSdkCallParam& param, const Text& requestId) {
  ModuleLock::Hold hold;
  if (mClosed) return false;
  const size_t size = param.js2cppMessage.GetLength();
  if (param.curUrl.IsEmpty() || size == 0) {
    Log(kLogFailure, "JsSdkCall") << ", curUrl IsEmpty:" << param.curUrl.IsEmpty()
                                  << ", js2cppMessage IsEmpty:" << (size == 0);
    return false;
  }
  if (size > kLargestMessage) {
    Log(kLogFailure, "JsSdkCall", MemoryLabel{"2D5xEY7QJ1R"}) << "JS message size too big. size=" << size;
    return false;
  }

  // Whose message it is stands fast before the lock is first let go.
  const auto record = std::make_shared<J2CAPIInfo>();
  record->pageSerial = mLivePages.SerialOf(param.appId, param.webviewId, param.runningEnv);
  if (mDataCache && !param.appId.IsEmpty())
    record->openData = mDataCache->GetOpenData(param.appId, param.runningEnv, param.webviewId);
  // What a page sends after a long message stays behind it.
  if (size < VexaUtil::kLongText && !mUnreadMessages.contains(param.webviewId)) return TakeMessage(param, record, requestId);
  return ReadLater(param, record, requestId);
}

// The thread that brings the message is the user interface's, which must not wait for a picture to be read.
bool VexaInterfaceImpl::ReadLater(const JsSdkCallParam& param, const std::shared_ptr<J2CAPIInfo>& record,
                                  const Text& requestId) {
  UnreadMessages& unread = mUnreadMessages[param.webviewId];
  const size_t size = param.js2cppMessage.GetLength();
  if (unread.bytes + size > kMostUnreadBytes) {
    Log(kLogFailure, "JsSdkCall") << "too many unread JS messages. size=" << unread.bytes;
    return false;
  }
  ++unread.count;
  unread.bytes += size;
  PostCall([=, this, user = UserSerial(), param = std::make_shared<const JsSdkCallParam>(param)] {  // copied only once
    const PageRef page{param->appId, param->webviewId, record->pageSerial};
    const bool isTaken = !IsGone(page) && TakeMessage(*param, record, requestId, true);
    if (user != UserSerial()) return;  // the sign-off has forgotten all that waited
    if (!isTaken) VexaInterfaceImplV2::GetInstance().ForgetJsCall(requestId);
    const auto unread = mUnreadMessages.find(page.webviewId);
    unread->second.bytes -= size;
    if (--unread->second.count == 0) mUnreadMessages.erase(unread);
  });
  return true;
}

bool VexaInterfaceImpl::TakeMessage(const JsSdkCallParam& param, const std::shared_ptr<J2CAPIInfo>& record,
                                    const Text& requestId, bool isOnLoop) {
  J2CAPIInfo& call = *record;
  const uint64_t user = UserSerial();
  Json::Value args;
  if (!JsSdkMessageToNativeFuncInfo(param.js2cppMessage, call, args) || user != UserSerial()) return false;
  // To read them again would take as long as all the rest. A call that has to wait keeps the text alone.
  const auto read = isOnLoop ? VexaUtil::KeepJson(std::move(args), call.params.GetLength() >= VexaUtil::kLongText) : nullptr;
  call.read = read;
  call.appId = param.appId;
  call.curUrl = param.curUrl;
  call.webviewId = param.webviewId;
  call.runningEnv = param.runningEnv;
  Log(kLogInfo, "JsSdkCall") << call.appId << ", runningenv:" << call.runningEnv << ", webviewId:" << call.webviewId
                             << ", apiName:" << call.funcName << ", jsCallId:" << call.jsCallId << ", reqId:" << requestId;
  if (IsTooLargeForApi(param.js2cppMessage, call.funcName)) {
    Log(kLogFailure, "JsSdkCall", MemoryLabel{"2D5xEY7QJ1S"})
        << "JS message size too big. api=" << call.funcName << ", size=" << param.js2cppMessage.GetLength();
    return false;
  }

  // The answer, or who gives it. Nothing of this waits: pages hear of every end through the worker loop.
  if (!IsMeetingEnv(call.runningEnv) && !call.appId.IsEmpty() && mParts.jsSdkHandler &&
      mParts.jsSdkHandler->IsMeetingApi(call.funcName))
    return Refuse(requestId, call, JsError::OnlyInMeeting);
  if (!IsBasicJsApi(call.funcName) && VexaInterfaceImplV2::GetInstance().IsAppOfPurpose24(call.webviewId))
    return Refuse(requestId, call, JsError::NotInSidecar);

  const PageRef page = call.Page();
  const HybridAnswer hybrid = HandleHybridAppJsSdkCall(call);
  // What a page may do was read off the page: if that has gone meanwhile, its message has no rights.
  if (isOnLoop && (IsGone(page) || !GetTolvaWebViewById(call.webviewId))) return false;
  // Only now does a hybrid page have its app's id, and it ends with that app.
  if (call.appId != page.appId && !IsGone(page))
    call.pageSerial = mLivePages.SerialOf(call.appId, call.webviewId, call.runningEnv);
  if (mWebServiceFacade) call.appDisplayName = mWebServiceFacade->GetCachedVexaDisplayName(call.appId);
  if (!mPendingCalls.HasRoomFor(call)) return Refuse(requestId, call, JsError::TooManyWaitingCalls);
  const CheckScope scope = ScopeOf(call.appId, call.runningEnv, call.webviewId);
  call.isAppConnectedAfterMeeting = scope.connected;
  switch (hybrid) {
    case HybridAnswer::NotHybrid:
      break;
    case HybridAnswer::Refused:
      return Refuse(requestId, call, JsError::NotInLocalMetadata, "[jsAPI:" + call.funcName + "]");
    case HybridAnswer::Allowed:
      return call.funcName == "config" ? AnswerLocalConfig(requestId, call) : Dispatch(requestId, record);
  }

  int32_t kind = 0;
  if (!IsJsCallVerifyNeeded(call, false, kind) && kind == VexaJsApiEntry::kUsable) return RunUnverified(requestId, record);
  if (mDataCache && mDataCache->IsLocalResourceApp(call.appId, call.webviewId) && IsAtOwnAddress(call))
    return Refuse(requestId, call, JsError::NotInLocalMetadata, "[api_name:" + call.funcName + "]");
  return RunVerified(requestId, record, scope);
}

bool VexaInterfaceImpl::Refuse(const Text& requestId, const J2CAPIInfo& call, int32_t code, const Text& extraErrMsg) {
  Log(kLogInfo, "JsSdkCall") << ReasonOfRefusal(code) << ", appid:" << call.appId << ",funcName:" << call.funcName
                             << ", code:" << code;
  PumpMsg_OnJsCallDone(requestId, VexaUtil::ComposeJsApiRespJson(call.jsCallId, code, {}, extraErrMsg, {}));
  return true;
}

bool VexaInterfaceImpl::Dispatch(const Text& requestId, PendingCall call) {
  mPendingCalls.Add(requestId, call);
  if (!call->read.expired()) {  // on the worker loop already
    HandleCallJsApiHandler(requestId, *call);
    return true;
  }
  PostCall([this, requestId, call = std::move(call)] {
    if (mPendingCalls.Find(requestId)) HandleCallJsApiHandler(requestId, *call);  // else it was dropped meanwhile
  });
  return true;
}

// An app that the marketplace does not check: the client's own, or one without an id.
bool VexaInterfaceImpl::RunUnverified(const Text& requestId, PendingCall call) {
  if (call->funcName == "config" && mDataCache) {
    const bool isAllowed = mDataCache->IsLocalResourceAppAllowedJsApi(*call, false);
    if (isAllowed && IsLauncherAppOfEnv(mDataCache, call->appId, call->runningEnv)) {
      VexaJsConfigResult allowed;
      allowed.result = true;
      mDataCache->mLocalAppJsConfigs[requestId] = allowed;
    } else if (call->appId.IsEmpty() || isAllowed || mDataCache->IsLabAppEnabled(call->appId, call->runningEnv)) {
      return AnswerLocalConfig(requestId, *call);
    }
  }
  return Dispatch(requestId, std::move(call));
}

// An app that the marketplace answers for, as far as it has not said yet that the call may go on.
bool VexaInterfaceImpl::RunVerified(const Text& requestId, std::shared_ptr<J2CAPIInfo> record, const CheckScope& scope) {
  J2CAPIInfo& call = *record;
  const Text verdictName = VerdictNameOf(call);
  const JsApiControl* verdict = mRunningApps.FindCallVerdict({call.appId, scope.env, scope.webviewId}, verdictName);
  call.popup = verdict && verdict->popup;

  if (call.funcName != "config") {
    const VexaRunningAppInfo* app = mRunningApps.Find({call.appId, scope.env, scope.webviewId});
    const auto entry = app ? app->apiList.find(call.funcName) : VexaJsApiList::const_iterator();
    if (app && entry != app->apiList.end() && entry->second.kind != VexaJsApiEntry::kUsable) {
      Text why;
      why.Format(" [code:%d, reason:%s]", entry->second.code, entry->second.reason.c_str());
      return Refuse(requestId, call, JsError::NotPermitted, why);
    }
  }

  const JsApiControl::Answer answer = CheckJsCallVerifyCache(call.appId, scope.webviewId, scope.env, verdictName);
  if (answer == JsApiControl::Answer::Refused) {
    Log(kLogInfo, "JsSdkCall", MemoryLabel{"2D5xEY7hu9Q"})
        << "Js Api Call exceeds rate limit, appId: " << call.appId << ", Name:" << call.funcName << ", reqId: " << requestId;
    return Refuse(requestId, call, JsError::ClientRateLimit);
  }
  if (call.funcName == "composeCard") return j2cComposeCard(requestId, record);
  const bool asksItself = HasTrait(call.funcName, JsApiTrait::kAsksMarketplace);
  const bool isAllowed = answer == JsApiControl::Answer::Allowed;
  const bool isLocal = isAllowed && !asksItself;
  LogCallBegin(isLocal ? "Js Api Call begin in local execute, appId: " : ", Js Api Call begin, appId: ", call, requestId);
  if (asksItself) return Dispatch(requestId, record);

  mPendingCalls.Add(requestId, record);
  if (isAllowed) {
    VexaWebApiAccessor* accessor = mWebServiceFacade ? mWebServiceFacade->GetAccessor() : nullptr;
    const bool hasToWait =
        accessor && accessor->StandBehindChecks(call.appId, scope.env, call.curUrl, call.funcName, requestId);
    return hasToWait || Dispatch(requestId, record);
  }
  const int32_t code = VerifyWithMarketplace(*record, scope, call.funcName, requestId);
  if (code == JsError::Ok) return true;
  mPendingCalls.Take(requestId);
  return Refuse(requestId, call, code);
}

bool VexaInterfaceImpl::j2cComposeCard(const Text& requestId, PendingCall call) {
  if (call->appId.IsEmpty()) return Refuse(requestId, *call, JsError::Failed);
  const CallArgs args(*call);
  if (!args.IsObject()) {
    Log(kLogFailure, "j2cComposeCard") << "fail to parse json data";
    return Refuse(requestId, *call, JsError::BadArguments);
  }
  JsComposeCardInfo card;
  const std::pair<const char*, Text*> fields[] = {{"message", &card.message},
                                                  {"signature", &card.signature},
                                                  {"timestamp", &card.timestamp},
                                                  {"type", &card.type},
                                                  {"previewCard", &card.previewCard}};
  for (const auto& [key, field] : fields)
    if (!args.ReadNonEmpty(key, *field)) return Refuse(requestId, *call, JsError::BadArguments);
  card.appId = call->appId;
  card.curUrl = call->curUrl;
  card.webviewId = call->webviewId;
  card.runningEnv = call->runningEnv;
  card.jsCallId = call->jsCallId;

  const Text webRequestId = Kor::KorGUID().ToText();
  mPendingCalls.Add(requestId, call);
  AddPendingWebRequest(webRequestId, requestId, *call);
  if (mWebServiceFacade && mWebServiceFacade->GetAccessor()->JsComposeCardRequest(card, webRequestId)) return true;
  mPendingWebRequests.erase(webRequestId);
  mPendingCalls.Take(requestId);
  return Refuse(requestId, *call, JsError::RequestNotSent);
}

// "config" of an app that the client itself vouches for: what the page asks for, it gets.
bool VexaInterfaceImpl::AnswerLocalConfig(const Text& requestId, const J2CAPIInfo& call) {
  ConfigForLocalJs(call);
  const Text context =
      mDataCache ? mDataCache->ComposeRunRenderingContextJson(call.runningEnv, call.appId, call.webviewId, {}) : Text();
  PumpMsg_OnJsCallDone(requestId, VexaUtil::ComposeJsApiRespJson(call.jsCallId, JsError::Ok, context, {}, {}));
  if (IsGone(call.Page())) return true;
  // The app's page in the meeting may wait for this one.
  VexaServiceHelper* helper = mDataCache ? mDataCache->GetServiceHelperByEnv(call.runningEnv) : nullptr;
  if (helper) helper->HandleConnectJsApi(call.appId, call.webviewId, call.curUrl);
  SendAwaitedEvents(call.appId, call.webviewId);
  return true;
}

void VexaInterfaceImpl::ConfigForLocalJs(const J2CAPIInfo& call) {
  if (IsGone(call.Page())) return;
  const CallArgs args(call);
  if (!args.IsObject()) {
    Log(kLogFailure, "ConfigForLocalJs") << "fail to parse json data";
    return;
  }
  VexaRunningAppInfo app;
  app.currentUrl = call.curUrl;
  std::vector<Text> names;
  args.Read("js_api_lists", names);
  for (const Text& name : names) app.apiList[name].name = name;
  UpdateRunningAppInfo(call.appId, call.webviewId, call.runningEnv, app);
}

// The web view knows the latest hybrid app that it was to open. Its page may not have come, and may lead elsewhere.
VexaInterfaceImpl::HybridAnswer VexaInterfaceImpl::HandleHybridAppJsSdkCall(J2CAPIInfo& call) {
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(call.webviewId);
  TolvaHybridAppInfo app;
  webview.Call(&ITolvaWebView::GetHybridAppInfo, app);
  if (app.state == TolvaHybridAppInfo::kNoHybridApp) return HybridAnswer::NotHybrid;
  if ((!call.appId.IsEmpty() && call.appId != app.appId) || !IsAtOwnAddress(call)) return HybridAnswer::NotHybrid;
  const Text& name = call.funcName.IsEmpty() ? call.eventName : call.funcName;
  const bool isConfigured = webview.Call(&ITolvaWebView::HandleHybridAppJsCall, name);
  if (call.appId.IsEmpty()) call.appId = app.appId;
  Log(kLogInfo, "HandleHybridAppJsSdkCall")
      << "api call from hybrid app, appId:" << call.appId << ", apiName:" << name << ", configured:" << isConfigured;
  return isConfigured ? HybridAnswer::Allowed : HybridAnswer::Refused;
}

}  // namespace quol_apps
