#include "vExa/hosting/QXVExaValues.h"

#include <objc/runtime.h>

#include <cstdlib>
#include <string_view>

namespace {

constexpr int32_t kAppsModule = 8;  // whose web view it is

// The class itself is asked for the objects that it keeps, so that none can be forgotten in a list.
void ForEachVariable(id object, Class declaredBy, std::string_view type, void (*visit)(id, Ivar)) {
  unsigned count = 0;
  Ivar* variables = class_copyIvarList(declaredBy, &count);
  for (unsigned i = 0; i < count; ++i)
    if (std::string_view(ivar_getTypeEncoding(variables[i])).starts_with(type)) visit(object, variables[i]);
  std::free(variables);
}

void SetEmpty(id object, Ivar variable) { object_setIvar(object, variable, @""); }
void Release(id object, Ivar variable) { [object_getIvar(object, variable) release]; }

void EmptyStrings(id object, Class declaredBy) { ForEachVariable(object, declaredBy, "@\"NSString\"", SetEmpty); }
void ReleaseObjects(id object, Class declaredBy) { ForEachVariable(object, declaredBy, "@", Release); }

}  // namespace

@implementation QXVExaConfiguration

@synthesize appRunningEnv, appId, sharedStorage, isLauncherApp, usedForAuthorize, appLocation;

- (id)init {
  if (!(self = [super init])) return nil;
  [self setAsyncClipboardEnabled:YES];
  [self setMediaDevicesEnabled:YES];
  [self setModuleType:kAppsModule];
  return self;
}

- (void)dealloc {
  ReleaseObjects(self, [QXVExaConfiguration class]);
  [super dealloc];
}

@end

@implementation QXVExaOpenParam

@synthesize targetURL, meetingNumber, openPurpose, openSrc, type, sessionId, messageId, threadId, actionId, action,
    isInternalApp, allowedDomainListStr, featureOptions, smsSessionInfo, appResourceHashRoute, ccQueueId, hoverLink,
    invitationUUID, meetingUserNodeID, isE2EChat, unfurlingExt, isCheckWuxState, routingUrl, chatCustomPayload;

- (id)init {
  if ((self = [super init])) EmptyStrings(self, [QXVExaOpenParam class]);
  return self;
}

- (void)dealloc {
  ReleaseObjects(self, [QXVExaOpenParam class]);
  [super dealloc];
}

@end

@implementation QXVExaOpenLauncherParam

@synthesize isNeedNavigate, appID, inClientOauthUrl, channelId, purpose;

- (id)init {
  if (!(self = [super init])) return nil;
  EmptyStrings(self, [QXVExaOpenLauncherParam class]);
  isNeedNavigate = YES;
  return self;
}

- (void)dealloc {
  ReleaseObjects(self, [QXVExaOpenLauncherParam class]);
  [super dealloc];
}

@end

@implementation QXVExaOpenAppResultExtraInfo

@synthesize installUrl, invitationUUID, launchTrackingId, isDraftApp, isDisabled, isBetaApp, openPurpose, launchMode,
    approvalState, state;

- (id)init {
  if ((self = [super init])) EmptyStrings(self, [QXVExaOpenAppResultExtraInfo class]);
  return self;
}

- (void)dealloc {
  ReleaseObjects(self, [QXVExaOpenAppResultExtraInfo class]);
  [super dealloc];
}

@end

@implementation QXVExaOpenAppResult

@synthesize appID, appName, trackingID, bSuccess, vExaErrorCode, httpRetCode, extraInfo, localLoadFailed, canOpenApp,
    marketplaceErrorMsg;

- (id)init {
  if ((self = [super init])) EmptyStrings(self, [QXVExaOpenAppResult class]);
  return self;
}

- (void)dealloc {
  ReleaseObjects(self, [QXVExaOpenAppResult class]);
  [super dealloc];
}

@end

@implementation QXVExaOpenLauncherResult

@synthesize bSuccess, localLoadFailed, launcerParam;

- (void)dealloc {
  ReleaseObjects(self, [QXVExaOpenLauncherResult class]);
  [super dealloc];
}

@end
