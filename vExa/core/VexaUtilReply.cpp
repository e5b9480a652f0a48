// How a page hears what became of its call.
#include "platform/Convert.h"
#include "vExa/core/ConstantTables.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/IConfAppDelegate.h"

namespace quol_apps {
namespace {

constexpr int kMostSpotlights = 9;
constexpr int kFewestPanelists = 3;
constexpr int kFewestWebinarPanelists = 2;

// The number goes in before extraErrMsg is appended, so a "%d" in the caller's own words stays as
// it is. For TooFewPanelists the text says 2 in a webinar and 3 otherwise, also when there is no
// meeting to ask.
Text MessageOf(int32_t code, const Text& extraErrMsg, const Text& apiName) {
  Text message = JsError::TextOf(code);
  if (code == JsError::TooManySpotlights) {
    message.Replace("%d", Kor::IntToString(kMostSpotlights).c_str());
  } else if (code == JsError::TooFewPanelists) {
    IConfAppDelegate* meeting = Meeting();
    const int fewest = meeting && meeting->IsWebinar() ? kFewestWebinarPanelists : kFewestPanelists;
    message.Replace("%d", Kor::IntToString(fewest).c_str());
  }
  message += extraErrMsg;
  if (code == JsError::Failed && !apiName.IsEmpty()) message += " [api:" + apiName + "]";
  return message;
}

}  // namespace

Text VexaUtil::ComposeJsApiRespJson(const Text& jsCallId, int32_t code, const Text& result, const Text& extraErrMsg,
                                    const Text& apiName) {
  if (jsCallId.IsEmpty()) return {};
  Log(kLogInfo, "ComposeJsApiRespJson") << ", jsCallId: " << jsCallId << ", errCode: " << code << ", result: " << kMasked
                                        << ", extraErrMsg: " << LengthForLog(extraErrMsg);
  if (code != JsError::Ok && !JsError::IsWarning(code))
    Log(kLogInfo, "Refused") << ", jsCallId: " << jsCallId << ", code: " << code << ", why: " << JsError::TextOf(code);
  // The release lasts until the function returns, so a long successful result is parsed under it.
  // The branches reachable from there do not ask for the meeting: MessageOf does that only for
  // TooFewPanelists, and the fallback below uses Failed.
  const ModuleLock::Release away(code == JsError::Ok && result.GetLength() >= kLongText);
  Json::Value reply;
  reply["type"] = kApiResponse;
  Json::Value& data = reply["data"];
  data["jsCallId"] = ToJson(jsCallId);
  // Warnings are tested first because they are not Ok either and would otherwise go out as errors.
  // The page finds them inside "result"; the call's own result and extraErrMsg are left out.
  if (JsError::IsWarning(code)) {
    Json::Value& warning = data["result"]["warning"];
    warning["code"] = ToJson(Kor::IntToString(code));
    warning["message"] = JsError::TextOf(code);
  } else if (code != JsError::Ok) {
    data["errorCode"] = ToJson(Kor::IntToString(code));
    data["errorMessage"] = ToJson(MessageOf(code, extraErrMsg, apiName));
  } else if (result.IsEmpty()) {
    data["result"] = "Success";
  } else if (!ParseJsonData(result, data["result"], false)) {
    Log(kLogFailure, "ComposeJsApiRespJson") << "fail to parse json data";
    // The reply is composed afresh, so nothing half parsed stays in it. This goes one level deep
    // at most, because a code other than Ok does not reach the parsing branch.
    return ComposeJsApiRespJson(jsCallId, JsError::Failed, {}, extraErrMsg, apiName);
  }
  return JsonToString(reply);
}

Text ComposeSupportedApisJson(const std::vector<Text>& names) {
  Json::Value root;
  // The explicit array type makes an empty list of names come out as [] and not as null.
  Json::Value& apis = root["supportedApis"] = Json::Value(Json::arrayValue);
  for (const Text& name : names) apis.append(ToJson(name));
  return VexaUtil::JsonToString(root);
}

}  // namespace quol_apps
