// What the client's user interface hears of its app views, in its own words.
#pragma once

#include <cstdint>
#include <functional>
#include <map>

#include "platform/KorString.h"

namespace quol_apps {

// QXVExaSink::OnAppOpen fills this from the module's flat OpenAppResult; the flags arrive there as
// numbers and become true only for 1.
struct QXVExaOpenAppResultExtraInfo {
  Text installUrl;
  Text invitationUUID;
  Text launchTrackingId;
  bool isDraftApp = false;
  bool isDisabled = false;
  bool isBetaApp = false;
  int32_t openPurpose = 0;
  int32_t launchMode = 0;
  int32_t approvalState = 0;
  int32_t state = 0;
};

// bSuccess starts as false, so a result counts as failed until the module has reported a success.
struct QXVExaOpenAppResult {
  Text appID;
  Text appName;
  Text trackingID;
  bool bSuccess = false;
  int64_t vExaErrorCode = 0;
  int64_t httpRetCode = 0;
  QXVExaOpenAppResultExtraInfo extraInfo;
  bool localLoadFailed = false;
  bool canOpenApp = false;
  Text marketplaceErrorMsg;
};

// Serves both ways: the view takes it for an open, and QXVExaSink::OnLauncherOpen builds it again
// for the result. It is filled there by position, so the order of the fields matters.
struct QXVExaOpenLauncherParam {
  bool isNeedNavigate = true;
  Text appID;
  Text inClientOauthUrl;
  Text channelId;
  int32_t purpose = 0;
};

struct QXVExaOpenLauncherResult {
  bool bSuccess = false;
  bool localLoadFailed = false;
  QXVExaOpenLauncherParam launcerParam;
};

// An empty member is a method that this delegate does not have.
struct QXVExaDelegate {
  std::function<void()> onJ2cSendAppToBackground;
  std::function<void()> onJ2cSendAppToForeground;
  std::function<void(const QXVExaOpenAppResult&)> onAppOpen;
  std::function<void(const QXVExaOpenLauncherResult&)> onLauncherOpen;
  // Entries with an empty name are dropped; the others replace a header of the same name.
  std::function<std::map<Text, Text>()> getExtraRequestHeader;
  std::function<void(int32_t type)> onProductTokenExpired;
  std::function<void(const Text& appId, int32_t action)> onChatAppStatusChange;
  // The return value becomes the view's own answer, which is false without this method.
  std::function<bool(const Text& button)> onCustomButtonInDownloadViewClicked;
};

}  // namespace quol_apps
