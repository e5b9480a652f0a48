// The page APIs that work before a meeting, in the main client.
#pragma once

#include <utility>

#include "vExa/core/TimeOut.h"
#include "vExa/jssdk/ApiCall.h"

namespace quol_apps {

class PreMeetingJsSdkHandler {
 public:
  Body j2cLaunchAppInMeeting, j2cQxGetLabAppList, j2cAddTab;

  Body FinishLaunchAppInMeeting;  // once the user has agreed

  // The app that opens once the meeting which it started or joined is in progress; empty for none.
  Text TakePendingLaunchAppId();
  // Joins a meeting, or starts one when there is no URL, so that the app opens in it. False when the client refuses.
  bool JoinMeetingFor(const Text& appId, const Text& joinUrl);
  void OnMeetingStatus(uint32_t status);
  void OnSignOff() { mPendingLaunch = {}; }

 private:
  // Ends with the meeting that it is for.
  struct PendingLaunch {
    Text appId;
    bool leavesAnother = false;  // whose end comes first
    TimeOut unlessItBegins;      // the user may stay where they are
    Text onlyIn;                 // the meeting that the page named; the user may come to others sooner
  };
  PendingLaunch mPendingLaunch;
};

}  // namespace quol_apps
