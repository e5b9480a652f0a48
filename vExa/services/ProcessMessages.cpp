/*
 * Carries numbered messages between the main client's process and the meeting's, and keeps account
 * of the page calls that wait for a reply. Asking enters the call in one map under its request id
 * and then sends; the entry leaves with the answer, the timeout, a failed send, or when the whole
 * map is emptied. Whoever takes the entry out decides what becomes of the call, so an answer and a
 * timeout can't both claim it. Below that, long incoming messages are queued without losing their
 * order, and pairs of functions write and read the texts, which must agree on their keys.
 */
#include "vExa/services/ProcessMessages.h"

#include <map>
#include <memory>

#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/TimeOut.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/webservice/VexaHead.h"

namespace quol_apps {
namespace {

constexpr uint64_t kAnswerTimeoutMs = 30000;

// The question tells apart the several that one call may ask in turn. For a question left to the
// user, `end` stays as default-constructed, without a callback.
struct AwaitedAnswer {
  ProcessMessage question;
  TimeOut end;
};

// The calls of pages that wait for the other process.
std::map<Text, AwaitedAnswer>& AwaitedAnswers() {
  // Allocated once and never deleted, so no destructor runs at exit while something may still look
  // in here.
  static auto* awaited = new std::map<Text, AwaitedAnswer>;
  return *awaited;
}

// True once for each entry: extract() unlinks it, and a second taker gets an empty node.
bool TakeAwaitedAnswer(const Text& requestId) { return !AwaitedAnswers().extract(requestId).empty(); }

// Before the meeting changes the picture it asks its user, who may take any time; its end answers the call at the latest.
bool IsLeftToTheUser(ProcessMessage message) { return message == ProcessMessage::SetVB; }

void AwaitAnswer(const Text& requestId, ProcessMessage question) {
  // An entry left from an earlier question of the same call goes first, along with its TimeOut,
  // because the callback below looks for the id alone and couldn't tell the two questions apart.
  TakeAwaitedAnswer(requestId);
  TimeOut end;
  if (!IsLeftToTheUser(question))
    end = TimeOut(kAnswerTimeoutMs, [requestId] {
      if (TakeAwaitedAnswer(requestId)) DeliverJsSdkCallResult(requestId, JsError::Failed);
    });
  AwaitedAnswers().insert_or_assign(requestId, AwaitedAnswer{question, std::move(end)});
}

template <class Send>
bool Ask(const Text& requestId, ProcessMessage question, Send&& send) {
  // Entered before sending, so that even an answer which arrives during the send finds its entry.
  AwaitAnswer(requestId, question);
  if (send()) return true;
  // No result is delivered here: with false the call goes back to the caller, still unanswered.
  TakeAwaitedAnswer(requestId);
  return false;
}

}  // namespace

bool SendToConf(ProcessMessage message, const Text& text) {
  IPtAppDelegate* mainClient = MainClient();
  return mainClient && mainClient->SendMessageToConf(static_cast<int32_t>(message), text);
}

bool SendToPt(ProcessMessage message, const Text& text) {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->SendIpcToPt(static_cast<int32_t>(message), text);
}

bool SendToConf(ProcessMessage message, const Json::Value& json) {
  return SendToConf(message, VexaUtil::JsonToString(json));
}
bool SendToPt(ProcessMessage message, const Json::Value& json) { return SendToPt(message, VexaUtil::JsonToString(json)); }

bool AskConf(const Text& requestId, ProcessMessage message, const Json::Value& json) {
  return Ask(requestId, message, [&] { return SendToConf(message, json); });
}

bool AskPt(const Text& requestId, ProcessMessage message, const Text& text) {
  return Ask(requestId, message, [&] { return SendToPt(message, text); });
}

bool AskPt(const Text& requestId, ProcessMessage message, const Json::Value& json) {
  return AskPt(requestId, message, VexaUtil::JsonToString(json));
}

bool OnAnswerOfOtherProcess(const Text& requestId) { return TakeAwaitedAnswer(requestId); }

bool OnAnswerOfOtherProcess(const Text& requestId, ProcessMessage question) {
  const auto awaited = AwaitedAnswers().find(requestId);
  // The question is compared before anything is taken. A late answer to CheckVB, say, leaves the
  // entry of a call that has since gone on to SetVB.
  return awaited != AwaitedAnswers().end() && awaited->second.question == question && TakeAwaitedAnswer(requestId);
}

void OnOtherProcessGone() {
  // The map is emptied before the first result goes out, so a call entered during the delivery
  // lands in the fresh map and doesn't disturb this loop.
  for (const auto& [requestId, awaited] : std::exchange(AwaitedAnswers(), {})) {
    J2CAPIInfo call;
    Core()->GetPendingJsCall(requestId, call);
    // Who wanted the meeting to end for them has got that.
    DeliverJsSdkCallResult(requestId, call.funcName == "leaveMeeting" ? JsError::Ok : JsError::Failed);
  }
  if (QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler()) sdk->CommonHandler().OnMeetingEnded();
}

void ForgetAwaitedAnswers() { const auto forgotten = std::exchange(AwaitedAnswers(), {}); }

// Unlike when the other process is gone, "leaveMeeting" fails here too, and the pages aren't told
// that a meeting has ended.
void FailAwaitedAnswers() {
  for (const auto& [requestId, awaited] : std::exchange(AwaitedAnswers(), {}))
    DeliverJsSdkCallResult(requestId, JsError::Failed);
}

void HandleInTurn(const VexaServiceHelper* receiver, VExaRunningEnv env, const Text& text, std::function<void()> handle) {
  static auto* latest = new std::weak_ptr<int>;  // ends with its task, which may be dropped
  // A short message is handled at once only when no posted one is left. After a long one, two
  // short ones that follow are posted as well; the next to come once all have run is handled
  // directly. The turn is shared by all receivers.
  if (text.GetLength() < VexaUtil::kLongText && latest->expired()) return handle();
  const auto turn = std::make_shared<int>();
  *latest = turn;
  Core()->PostTask([turn, receiver, env, handle = std::move(handle)] {
    // By now another helper may serve `env`, or none; the pointer is only compared, not followed,
    // and the message is then dropped.
    if (Cache()->GetServiceHelperByEnv(env) == receiver) handle();
  });
}

bool ParseMessage(const Text& text, const char* reader, Json::Value& json) {
  if (VexaUtil::ParseJsonData(text, json, true)) return true;
  Log(kLogFailure, reader) << ", fail to parse json data";
  return false;
}

Text ComposeVexaUserDataJson(const UserDataMessage& message) {
  Json::Value json;
  json["reqId"] = ToJson(message.reqId);
  json["type"] = ToJson(message.type);
  json["settingValue"] = ToJson(message.settingValue);
  if (!message.userId.IsEmpty()) json["userId"] = ToJson(message.userId);
  return VexaUtil::JsonToString(json);
}

void ParseVexaUserDataJson(const Text& text, UserDataMessage& message) {
  Json::Value json;
  if (!ParseMessage(text, "ParseVexaUserDataJson", json)) return;
  Read(json, "reqId", message.reqId);
  Read(json, "type", message.type);
  Read(json, "settingValue", message.settingValue);
  Read(json, "userId", message.userId);
}

Text ComposeVexaHeadJson(const VexaHead& head, const Text& iconUrl) {
  Json::Value json;
  json["appId"] = ToJson(head.appId);
  json["appDisplayName"] = ToJson(head.displayName);
  json["iconDownloadPath"] = ToJson(head.iconDownloadPath);
  json["iconUrl"] = ToJson(iconUrl);
  json["darkModeIcon"] = ToJson(head.darkModeIcon);
  json["blackWhiteIcon"] = ToJson(head.blackWhiteIcon);
  return VexaUtil::JsonToString(json);
}

bool ParseVexaHeadJson(const Text& text, VexaHead& head) {
  Json::Value json;
  if (!ParseMessage(text, "ParseGetHeadStr", json)) return false;
  Read(json, "appId", head.appId);
  Read(json, "appDisplayName", head.displayName);
  Read(json, "iconDownloadPath", head.iconDownloadPath);
  // The URL that was given apart when composing ends up in the head's own icon.
  Read(json, "iconUrl", head.icon);
  Read(json, "darkModeIcon", head.darkModeIcon);
  Read(json, "blackWhiteIcon", head.blackWhiteIcon);
  return true;
}

Text ComposeConnectAppMessage(const Text& appId, const Text& payloadJson) {
  const ModuleLock::Release away(payloadJson.GetLength() >= VexaUtil::kLongText);
  Json::Value json, payload;
  json["appId"] = ToJson(appId);
  // A payload that can't be parsed leaves a message with the app's id alone, which the reader
  // below turns down.
  if (VexaUtil::ParseJsonData(payloadJson, payload, true)) json["payload"] = std::move(payload);
  return VexaUtil::JsonToString(json);
}

// `payload` is written only on success, but `appId` may already be filled when this returns false.
bool ParseReceivedMessageFromConnectApp(const Text& text, Text& appId, Json::Value& payload) {
  const ModuleLock::Release away(text.GetLength() >= VexaUtil::kLongText);
  Json::Value json;
  if (!ParseMessage(text, "ParseReceivedMessageFromConnectApp", json)) return false;
  if (!Read(json, "appId", appId) || appId.IsEmpty()) return false;
  const Json::Value* member = FindMember(json, "payload");
  if (!member || !member->isObject()) return false;
  payload = *member;
  return true;
}

std::vector<Text> SplitStringList(const Text& text) {
  std::vector<Text> list;
  const std::string& all = text.Str();
  for (size_t begin = 0, end; begin < all.size(); begin = end + 1) {
    // Without a further ";" the piece runs to the end of the text, and empty pieces are skipped:
    // "a;;b" gives "a" and "b".
    end = std::min(all.find(';', begin), all.size());
    if (end > begin) list.emplace_back(all.substr(begin, end - begin));
  }
  return list;
}

// An id must not contain ";", or it comes back from SplitStringList as two.
Text JoinStringList(const std::vector<Text>& list) {
  Text text;
  for (const Text& item : list) text += item + ";";
  return text;
}

}  // namespace quol_apps
