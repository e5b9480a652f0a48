// One call of a page while its body runs: who calls, with which arguments, and how it is answered.
#pragma once

#include <json/json.h>

#include <functional>
#include <memory>

#include "vExa/core/JsonRead.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/jssdk/JsError.h"

namespace quol_apps {

class ApiCall;
class IConfAppDelegate;
class IPtAppDelegate;
class IVexaServiceUISink;
class QuolAppJsSdkHandler;
class VexaServiceHelper;
class VexaServiceHelperConf;
class VexaServiceHelperPt;
class VexaWebApiAccessor;
struct OpenData;

// An argument that is one of two words, whatever its case. False for any other.
inline bool IsEither(const Text& word, const char* yes, const char* no, bool& isYes) {
  isYes = word.CompareNoCase(yes) == 0;
  return isYes || word.CompareNoCase(no) == 0;
}

// The object that the page passed. It may hold anything of any type: a member of another type than asked for counts as
// missing, and nothing here throws.
class CallArgs {
 public:
  explicit CallArgs(const J2CAPIInfo& call) : mCall(call), mJson(call.read.lock()) {}
  CallArgs(const CallArgs&) = delete;

  bool IsObject() const { return Json().isObject(); }
  template <class T>
  bool Read(const char* key, T& out) const {
    return quol_apps::Read(Json(), key, out);
  }
  // For a text that must be there and must not be empty.
  bool ReadNonEmpty(const char* key, Text& out) const { return Read(key, out) && !out.IsEmpty(); }
  // Null when the page passed no object. Whoever is the first to ask for long arguments makes a call out.
  const Json::Value& Json() const;

 private:
  const J2CAPIInfo& mCall;
  mutable std::shared_ptr<const Json::Value> mJson;  // parsed when first asked for
};

// What a body returns: the answer stands in call.result, or somebody else gives it. ApiCall alone makes one, so that no code
// or bool of another function passes for it.
class [[nodiscard]] Answered {
 public:
  bool IsNow() const { return mIsNow; }

 private:
  friend class ApiCall;
  explicit Answered(bool isNow) : mIsNow(isNow) {}

  bool mIsNow;
};
using Body = Answered(ApiCall&);

// A body returns what Ok, Fail, Answer, Done or Later gives. Services may also run a body for a call that waits in the core:
//   ApiCall call(sdk, requestId, record);
//   call.Finish(sdk.CommonHandler().j2cRemoveVirtualBackground(call));
class ApiCall : public J2CAPIInfo {
 public:
  // A call out when the arguments are long: others go on while they are copied.
  ApiCall(QuolAppJsSdkHandler& sdk, const Text& requestId, const JsApiCallInfo& call)
      : J2CAPIInfo(CopyOf(call)), requestId(requestId), sdk(sdk), args(*this) {}
  ApiCall(const ApiCall&) = delete;

  const Text requestId;  // the call's key in the module; jsCallId is the page's own text
  QuolAppJsSdkHandler& sdk;
  const CallArgs args;
  JsSdkApiResult result{JsError::Failed, {}, {}};

  // For the body that runs afterwards: what the user has agreed to, or what the host says it has done (the item alone), and
  // the text that the host returned.
  JsCallConsentRequest consent;
  Text hostText;

  Answered Ok(const Text& json = {}) { return SetResult(JsError::Ok, json, {}); }
  Answered Ok(const Json::Value& value);
  Answered Fail(int32_t code, const Text& detail = {}) { return SetResult(code, {}, detail); }
  // For a code that may be success, a warning or a failure.
  Answered Answer(int32_t code) { return SetResult(code, {}, {}); }
  // The answer stands in `result` already.
  Answered Done() { return Answered(true); }
  // Somebody else answers, with DeliverJsSdkCallResult(requestId, ...).
  Answered Later() { return Answered(false); }
  // Delivers the result unless the body left the answer to somebody else.
  void Finish(Answered answered);

  // Asked before what needs the page or the user; it may turn true during any call out.
  bool IsPageGone() const;

  // The conversation, the invitation and all else that came with the open of the calling page, which may be gone already.
  // For a page in one of the client's own web views it is what the app was opened with last. Never null.
  std::shared_ptr<OpenData> OpenedWith() const;

  // What a body works with. Each is null when the process or the moment has none.
  IConfAppDelegate* Meeting() const;
  IPtAppDelegate* MainClient() const;
  VexaServiceHelper* Services() const;  // of the call's environment
  VexaServiceHelperConf* MeetingServices() const;
  VexaServiceHelperPt* MainClientServices() const;
  HostPtr<IVexaServiceUISink> Sink() const;  // the host's user interface for the call's environment

 private:
  static J2CAPIInfo CopyOf(const JsApiCallInfo& call);
  Answered SetResult(int32_t code, const Text& json, const Text& detail) {
    result = {code, json, detail};
    return Done();
  }
};

// Answers a call that waits. Does nothing when the core no longer knows it.
void DeliverJsSdkCallResult(const Text& requestId, const JsSdkApiResult& result);
inline void DeliverJsSdkCallResult(const Text& requestId, int32_t code, const Text& json = {}) {
  DeliverJsSdkCallResult(requestId, JsSdkApiResult(code, json, {}));
}

// Sends a marketplace request whose reply answers the call. `send` answers false when nothing was sent.
Answered AskMarketplace(ApiCall& call, const std::function<bool(VexaWebApiAccessor&, const Text& webRequestId)>& send);

// Asks the user, unless a decision is remembered or `fill` clears needsConsent. What follows is the second body in the API's
// row (JsApiTable.cpp); without one the call fails.
Answered AskConsent(ApiCall& call, JsCallConsentRequest& request);
JsCallConsentRequest NewConsentRequest(const ApiCall& call, ConsentItem item);
template <class Fill>
Answered AskConsent(ApiCall& call, ConsentItem item, Fill&& fill) {
  JsCallConsentRequest request = NewConsentRequest(call, item);
  fill(request);
  return AskConsent(call, request);
}
inline Answered AskConsent(ApiCall& call, ConsentItem item) {
  return AskConsent(call, item, [](JsCallConsentRequest&) {});
}

}  // namespace quol_apps
