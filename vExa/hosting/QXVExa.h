// One app view of the client's user interface, with the web view that shows the app. Objective-C++; used on the main thread.
//
// The bundle exports no class. Once it is loaded, a client finds each by its name: NSClassFromString(@"QXVExa").
#pragma once

#include <cstdint>

#include "platform/AppView.h"
#include "vExa/hosting/QXVExaValues.h"

namespace quol_apps {
class QXVExaSink;
}

@interface QXVExa : NSObject <QXTolvaWebViewDelegate> {
 @private
  id<QXVExaDelegate> mDelegate;
  quol_apps::QXVExaSink* mSink;
  id<QXTolvaWebViewProtocol> mWebview;
  QXVExaConfiguration* mConfiguration;
  NSView* mContainer;
}
@property(nonatomic, retain) id<QXVExaDelegate> appViewDelegate;
@property(nonatomic, assign) quol_apps::QXVExaSink* appSink;
@property(nonatomic, retain) id<QXTolvaWebViewProtocol> tolvaWebview;
@property(nonatomic, retain) QXVExaConfiguration* appConfig;
@property(nonatomic, retain) NSView* appContainerView;

- (id)initWithConfiguration:(QXVExaConfiguration*)configuration;
- (void)configDelegate:(id<QXVExaDelegate>)delegate;
- (void)setParentView:(NSView*)parent;

// The first open makes the web view, which stays. Results come to the delegate.
- (void)createTolvaWebView:(BOOL)isLauncher;
- (void)openApp:(QXVExaOpenParam*)param;
- (void)openAppLauncher:(QXVExaOpenLauncherParam*)param;
- (void)refreshApp:(int32_t)type;

- (NSString*)webViewId;
- (NSString*)getWebViewCacheAndCookieIdentify:(QXVExaConfiguration*)configuration isLauncher:(BOOL)isLauncher;
- (NSPoint)convertWebViewPointToScreen:(NSPoint)point;
- (void)addCustomButtonInDownloadView:(id)button;

// Ends the app's page; the view opens nothing again. No further message sets out for the delegate, and one that another
// thread is delivering keeps the delegate until it has returned.
- (void)cleanUp;
@end
