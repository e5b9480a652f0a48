#undef NDEBUG  // it hides the counting of objects in Foundation's headers
#include "tests/support/AppViews.h"

#include <dlfcn.h>

#include <stdexcept>

@implementation RecordingDelegate

- (id)init {
  if ((self = [super init])) heard = [NSMutableArray new];
  return self;
}

- (void)dealloc {
  [heard release];
  [super dealloc];
}

- (void)onAppOpen:(QXVExaOpenAppResult*)result {
  if (onOpen) onOpen();
  [heard addObject:result];
}

- (void)onLauncherOpen:(QXVExaOpenLauncherResult*)result {
  [heard addObject:result];
}
- (NSDictionary*)getExtraRequestHeader {
  return headers;
}
- (void)onJ2cSendAppToBackground {
  [heard addObject:@"background"];
}
- (void)onProductTokenExpired:(int32_t)type {
  [heard addObject:[NSString stringWithFormat:@"token %d", type]];
}

- (void)onChatAppStatusChange:(NSString*)appId action:(int32_t)action {
  [heard addObject:[NSString stringWithFormat:@"chat '%@' %d", appId, action]];
}

- (BOOL)onCustomButtonInDownloadViewClicked {
  return YES;
}

@end

@implementation SilentDelegate
@end

namespace tests {

Class DoorClass(NSString* name) {
  static void* const bundle = dlopen(VEXA_BUNDLE, RTLD_NOW | RTLD_LOCAL);
  if (!bundle) throw std::runtime_error("the bundle cannot be loaded");
  GSDebugAllocationActive(YES);
  Class found = NSClassFromString(name);
  if (!found) throw std::runtime_error("there is no class " + platform::ToText(name).Str());
  return found;
}

QXVExaAPIAdapter* Adapter() { return [DoorClass(@"QXVExaAPIAdapter") sharedInstance]; }

id NewObject(NSString* className) { return [[DoorClass(className) new] autorelease]; }

QXVExaConfiguration* NewConfiguration(NSString* appId, int32_t env) {
  QXVExaConfiguration* configuration = NewObject(@"QXVExaConfiguration");
  [configuration setAppId:appId];
  [configuration setAppRunningEnv:env];
  return configuration;
}

QXVExa* NewView(QXVExaConfiguration* configuration, id<QXVExaDelegate> delegate) {
  QXVExa* view = [DoorClass(@"QXVExa") alloc];
  view = [[view initWithConfiguration:configuration] autorelease];
  [view configDelegate:delegate];
  return view;
}

int Alive(NSString* className) { return GSDebugAllocationCount(DoorClass(className)); }

}  // namespace tests
