// The door classes as a client has them: from the loaded bundle, by name. They serve whichever module the host has loaded.
// Objective-C++.
#pragma once

#include <cstdint>

#include "platform/Objects.h"
#include "vExa/hosting/QXVExa.h"
#include "vExa/hosting/QXVExaAPIAdapter.h"

// Has every method of the protocol but onJ2cSendAppToForeground, and keeps what it hears.
@interface RecordingDelegate : NSObject <QXVExaDelegate> {
 @public
  NSMutableArray* heard;  // the results themselves, and a string for each other message
  id headers;             // its answer to getExtraRequestHeader; not retained
  void (*onOpen)();       // runs in onAppOpen:, before the result is kept
}
@end

// Has no method at all.
@interface SilentDelegate : NSObject <QXVExaDelegate>
@end

namespace tests {

Class DoorClass(NSString* name);  // loads the bundle
QXVExaAPIAdapter* Adapter();

// These are autoreleased.
id NewObject(NSString* className);
QXVExaConfiguration* NewConfiguration(NSString* appId, int32_t env = 0);
QXVExa* NewView(QXVExaConfiguration* configuration, id<QXVExaDelegate> delegate = nil);

// How many objects of the class there are, of those that were made since the bundle was loaded.
int Alive(NSString* className);

}  // namespace tests
