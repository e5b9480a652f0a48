// What the client's user interface hands to an app view, and the results that it gets back. Objective-C++.
// In a new object numbers and flags are 0 and objects nil; strings are empty, but for those of a configuration.
#pragma once

#include <cstdint>

#include "platform/AppView.h"

// The web view of one app view.
@interface QXVExaConfiguration : QXTolvaWebViewConfiguration {
 @private
  int32_t appRunningEnv, appLocation;
  NSString* appId;
  BOOL sharedStorage, isLauncherApp, usedForAuthorize;
}
@property(nonatomic) int32_t appRunningEnv;
@property(nonatomic, copy) NSString* appId;
@property(nonatomic) BOOL sharedStorage;  // these three are for the client's own use
@property(nonatomic) BOOL isLauncherApp;
@property(nonatomic) BOOL usedForAuthorize;
@property(nonatomic) int32_t appLocation;  // where in the client the app shows
@end

// How the client wants an app opened.
@interface QXVExaOpenParam : NSObject {
 @private
  NSString *targetURL, *meetingNumber, *openSrc, *type, *sessionId, *messageId, *threadId, *actionId, *action,
      *allowedDomainListStr, *smsSessionInfo, *appResourceHashRoute, *ccQueueId, *hoverLink, *invitationUUID,
      *meetingUserNodeID, *unfurlingExt, *routingUrl, *chatCustomPayload;
  int32_t openPurpose;
  BOOL isInternalApp, isE2EChat, isCheckWuxState;
  int64_t featureOptions;
}
@property(nonatomic, copy) NSString* targetURL;
@property(nonatomic, copy) NSString* meetingNumber;
@property(nonatomic) int32_t openPurpose;
@property(nonatomic, copy) NSString* openSrc;
@property(nonatomic, copy) NSString* type;
@property(nonatomic, copy) NSString* sessionId;
@property(nonatomic, copy) NSString* messageId;
@property(nonatomic, copy) NSString* threadId;
@property(nonatomic, copy) NSString* actionId;
@property(nonatomic, copy) NSString* action;  // for the client's own use
@property(nonatomic) BOOL isInternalApp;
@property(nonatomic, copy) NSString* allowedDomainListStr;
@property(nonatomic) int64_t featureOptions;  // below 0: none
@property(nonatomic, copy) NSString* smsSessionInfo;
@property(nonatomic, copy) NSString* appResourceHashRoute;
@property(nonatomic, copy) NSString* ccQueueId;
@property(nonatomic, copy) NSString* hoverLink;
@property(nonatomic, copy) NSString* invitationUUID;  // for the client's own use
@property(nonatomic, copy) NSString* meetingUserNodeID;
@property(nonatomic) BOOL isE2EChat;
@property(nonatomic, copy) NSString* unfurlingExt;
@property(nonatomic) BOOL isCheckWuxState;
@property(nonatomic, copy) NSString* routingUrl;
@property(nonatomic, copy) NSString* chatCustomPayload;
@end

// How the client wants the launcher opened.
@interface QXVExaOpenLauncherParam : NSObject {
 @private
  BOOL isNeedNavigate;
  NSString *appID, *inClientOauthUrl, *channelId;
  int32_t purpose;
}
@property(nonatomic) BOOL isNeedNavigate;  // true at first
@property(nonatomic, copy) NSString* appID;
@property(nonatomic, copy) NSString* inClientOauthUrl;
@property(nonatomic, copy) NSString* channelId;
@property(nonatomic) int32_t purpose;
@end

@interface QXVExaOpenAppResultExtraInfo : NSObject {
 @private
  NSString *installUrl, *invitationUUID, *launchTrackingId;
  BOOL isDraftApp, isDisabled, isBetaApp;
  int32_t openPurpose, launchMode, approvalState, state;
}
@property(nonatomic, copy) NSString* installUrl;
@property(nonatomic, copy) NSString* invitationUUID;
@property(nonatomic, copy) NSString* launchTrackingId;
@property(nonatomic) BOOL isDraftApp;
@property(nonatomic) BOOL isDisabled;
@property(nonatomic) BOOL isBetaApp;
@property(nonatomic) int32_t openPurpose;
@property(nonatomic) int32_t launchMode;
@property(nonatomic) int32_t approvalState;
@property(nonatomic) int32_t state;
@end

@interface QXVExaOpenAppResult : NSObject {
 @private
  NSString *appID, *appName, *trackingID, *marketplaceErrorMsg;
  BOOL bSuccess, localLoadFailed, canOpenApp;
  int64_t vExaErrorCode, httpRetCode;
  QXVExaOpenAppResultExtraInfo* extraInfo;
}
@property(nonatomic, copy) NSString* appID;
@property(nonatomic, copy) NSString* appName;
@property(nonatomic, copy) NSString* trackingID;
@property(nonatomic) BOOL bSuccess;
@property(nonatomic) int64_t vExaErrorCode;  // the marketplace's
@property(nonatomic) int64_t httpRetCode;
@property(nonatomic, retain) QXVExaOpenAppResultExtraInfo* extraInfo;
@property(nonatomic) BOOL localLoadFailed;
@property(nonatomic) BOOL canOpenApp;
@property(nonatomic, copy) NSString* marketplaceErrorMsg;
@end

@interface QXVExaOpenLauncherResult : NSObject {
 @private
  BOOL bSuccess, localLoadFailed;
  QXVExaOpenLauncherParam* launcerParam;
}
@property(nonatomic) BOOL bSuccess;
@property(nonatomic) BOOL localLoadFailed;
@property(nonatomic, retain) QXVExaOpenLauncherParam* launcerParam;
@end
