// The record that travels with one call of a page, and with one event to a page.
#pragma once

#include <json/forwards.h>

#include <cstdint>
#include <memory>

#include "platform/JsSdkApiResult.h"
#include "platform/KorString.h"
#include "platform/Time.h"
#include "vExa/core/LivePages.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

struct OpenData;

// Who called, what, and with which arguments: what a registered handler receives.
struct JsApiCallInfo {
  Text appId;  // empty for a page that is no app
  Text appDisplayName;
  Text curUrl;
  Text webviewId;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text jsCallId;  // the page's own text for this call: only for what the page or a peer reads, never a key or a path of ours
  Text moduleName;
  Text funcName;
  Text params;                              // the arguments, as JSON text
  std::weak_ptr<const Json::Value> read;    // the same as they were read, for a call that runs right after that
  uint32_t isAppConnectedAfterMeeting = 0;  // 1: a meeting app that the main client serves once the meeting is over
  uint32_t popup = 0;                       // the marketplace wants the user asked
  bool hasUnreadableData = false;           // the page sent "data" that is no object, so `params` is empty
  PageSerial pageSerial = kAnyStay;
  std::shared_ptr<OpenData> openData;  // what the page was opened with; bodies read it through ApiCall::OpenedWith

  PageRef Page() const { return {appId, webviewId, pageSerial, curUrl}; }
};

// The same for a call that waits, or for an event on its way to a page.
struct J2CAPIInfo : JsApiCallInfo {
  J2CAPIInfo() = default;
  explicit J2CAPIInfo(const JsApiCallInfo& call) : JsApiCallInfo(call) {}

  Text eventName;  // events only; an event has no funcName
  Text eventData;  // the whole message, as the page gets it
  Kor::Time callTime = Kor::Time::MM_Now();
};

}  // namespace quol_apps
