// The page APIs that work before a meeting, in the main client.
#pragma once

#include <utility>

#include "vExa/jssdk/ApiCall.h"

namespace quol_apps {

class PreMeetingJsSdkHandler {
 public:
  using Body = int(ApiCall&);

  Body j2cLaunchAppInMeeting, j2cQxGetLabAppList, j2cAddTab;

  // Finishes the calls of this family that the user allowed, or that the host carried out; `hostText` is what it returned.
  int ContinueJsCallAfterConsent(ApiCall& call, ConsentItem item, const Text& hostText);

  // The app that opens once the meeting which it started or joined is in progress; empty for none.
  void SetPendingLaunchAppId(const Text& appId) { pendingLaunchAppId_ = appId; }
  Text TakePendingLaunchAppId() { return std::exchange(pendingLaunchAppId_, {}); }

 private:
  int LaunchAppInMeeting(ApiCall& call);

  Text pendingLaunchAppId_;
};

}  // namespace quol_apps
