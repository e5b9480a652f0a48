// The dispatcher of the page APIs: it finds a call's body, keeps the user's consents, and brings calls to their end that the
// user or the host had a hand in.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <tuple>

#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/jssdk/IVexaJSHandler.h"

namespace quol_apps {

class MeetingJsSdkHandler;
class PreMeetingJsSdkHandler;
class VExaCommonJsSdkHandler;
struct JoinLeaveMeetingInfo;

// What the user is asked, and has decided.
struct ConsentsOfUser {
  using ConsentKey = std::tuple<VExaRunningEnv, Text, ConsentItem>;  // the app's id in the middle

  std::map<ConsentKey, ConsentDecision> mRememberedConsents;
  std::set<Text> mInExtendedProcessing;  // request ids of the calls whose page was told that they wait for the user
  std::map<Text, PageRef> mUndecided;    // those whose prompt has no answer yet; a prompt's second answer counts for nothing
  std::set<Text> mCallsInMeeting;        // for this meeting alone, until their answer: all of its pages', and launches in it
};

class QuolAppJsSdkHandler : public IVexaJSHandler, private ConsentsOfUser {
 public:
  QuolAppJsSdkHandler();
  ~QuolAppJsSdkHandler() override;

  // Enters every API name in the core's registry. The core calls it once, when that is there.
  void RegisterJsAPI();
  void OnCallJsSdkApi(const Text& requestId, const JsApiCallInfo& call) override;
  // True for the APIs that an app may call in a meeting only.
  bool IsMeetingApi(const Text& name) const;

  MeetingJsSdkHandler& MeetingHandler() { return *mMeetingHandler; }
  PreMeetingJsSdkHandler& PreMeetingHandler() { return *mPreMeetingHandler; }
  VExaCommonJsSdkHandler& CommonHandler() { return *mCommonHandler; }

  HostPtr<IVexaServiceUISink> GetVexaServiceUISink(VExaRunningEnv env) const;

  ConsentDecision FindRememberedConsent(VExaRunningEnv env, const Text& appId, ConsentItem item) const;
  // An app's page closes; the meeting's apps all do.
  void ForgetConsents(VExaRunningEnv env, const Text& appId);
  void ForgetMeetingConsents();
  Answered BeginJsCallConsent(ApiCall& call, JsCallConsentRequest& request);
  // Runs the rest of a call that waits on the worker loop.
  void GoOn(const Text& requestId, std::function<Answered(ApiCall&)> body);

  // The host's answers, which reach us through the service helpers: to a prompt, and for a call that it carried out.
  void OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t error, const JsCallConsentRequest& request);
  void OnJsSdkCallReturnFromUI(Text requestId, int32_t error, Text text, JsCallUIResult result);

  // The user is being asked about the call.
  bool IsUndecided(const Text& requestId) const { return mUndecided.contains(requestId); }

  // A call ends, or the core drops it without an answer: whatever waits here for the user's decision on it goes.
  // DeliverJsSdkCallResult does the first for every answer.
  void OnCallAnswered(const Text& requestId, int32_t code);
  void OnCallDropped(const Text& requestId);
  // Their calls fail, so that a late answer to such a prompt does nothing.
  void EndPromptsOfGonePages();
  // The meeting is over, and with it every road on which its pages' calls would be answered. They fail.
  void EndCallsInMeeting();
  void OnSignOff();

 private:
  Answered ContinueJsCallAfterConsent(ApiCall& call, const JsCallConsentRequest& request, int32_t error);
  void ForgetCall(const Text& requestId, int32_t code);
  void SendExtendedProcessingEvent(const J2CAPIInfo& call, const char* action);

  std::unique_ptr<MeetingJsSdkHandler> mMeetingHandler;
  std::unique_ptr<PreMeetingJsSdkHandler> mPreMeetingHandler;
  std::unique_ptr<VExaCommonJsSdkHandler> mCommonHandler;
};

// The core's dispatcher; null while there is no core.
QuolAppJsSdkHandler* GetQuolAppJsSdkHandler();

// Halves of calls that run in both processes (QuolAppJsSdkHandlerOtherProcess.cpp).
// Main client: joins a meeting for an app that wants to be opened in it. False when the client is in one, or refuses.
bool RequestJoinMeetingFromPt(const Text& joinUrl, const Text& appId);
// Main client: the user agreed that the meeting ends, or gives way to another.
Answered SwitchMeetingFromMainClient(ApiCall& call, const JoinLeaveMeetingInfo& info);
// Meeting process: tells the main client how a step of the user interface ended.
void SendJsCallUIResultToPt(const Text& requestId, const Text& jsonData, int32_t action, int32_t error);
// Meeting process: asks the main client for the e-mail addresses of the meeting's invitees.
Answered ComposeGetEmailsRequestJson(ApiCall& call);

}  // namespace quol_apps
