// An app's context: all that it takes to open the app's page.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "platform/KorString.h"
#include "vExa/webservice/VexaHead.h"

namespace quol_apps {

// The marketplace's "launch_mode". Any word that is not known is -1.
enum LaunchMode : int32_t {
  kLaunchModeUnknown = -1,
  kLaunchModeLaunch = 0,
  kLaunchModeBasic = 1,
  kLaunchModeInstall = 2,
  kLaunchModeInClientInstall = 3,
  kLaunchModeCode = 4,
  kLaunchModeDetail = 5,
  kLaunchModeBrowserDetail = 6,
  kLaunchModeErrorPage = 7,
  kLaunchModeSessionInstall = 8,
};

enum ApprovalState : int32_t { kApprovalUnknown = 0, kApproved = 1, kNotApproved = 2 };

struct OpenData;

struct VexaContext {
  // The page comes from the app's local package.
  bool IsLocalResource() const { return !appResourcePath.IsEmpty(); }
  bool HasPage() const { return IsLocalResource() || !homeUrl.IsEmpty(); }
  // The marketplace may name a page of its own that says why the app does not open.
  bool IsErrorPage() const { return launchMode == kLaunchModeErrorPage; }
  bool HasSomethingToShow() const { return HasPage() || IsErrorPage(); }

  Text installUrl;  // set when the app has to be installed first
  Text appId;
  Text homeUrl;
  Text displayName;
  std::map<Text, Text> headers;  // for the request that loads the page
  int32_t errorCode = 0;         // the marketplace's
  int32_t isDraft = 0;
  int32_t isDisabled = 0;
  Text type;
  int32_t openPurpose = 0;
  Text invitationUUID;
  int32_t canOpen = 1;
  Text launchTrackingId;
  Text appResourcePath;  // the local package
  int32_t launchMode = kLaunchModeUnknown;
  int32_t isAppPage = 1;  // 0 for the launcher's own pages
  int32_t isBetaApp = 0;
  int32_t approvalState = kApprovalUnknown;
  Text trackingId;
  Text indexFileName;  // this one to HtmlUrl: where to start in the local package
  Text baseUrl;
  Text hashRoute;
  Text HtmlUrl;  // the address under which the local page counts as loaded; its host is the app's own, too
  Text launcherText;
  Text resourceText;
  int32_t localFlag = 0;
  Text hostAppText;
  Text passThroughText2;  // as the open gave it; the collaboration sidecar puts the request id of its waiting call here
  int32_t httpRetCode = -1;
  Text shareLink;
  Text marketplaceErrorMsg;
  Text errorPage;  // of launch mode 7
  Text blackWhiteIcon;
  int64_t featureOption = 0;
  std::shared_ptr<OpenData> openData;  // null when the open brought nothing along
};

// An app of the global navigation or of a contact-centre queue.
struct VexaNavAppItem : VexaHead {
  int64_t options = 0;
};

}  // namespace quol_apps
