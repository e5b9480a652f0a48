#include "vExa/hosting/QXVExa.h"

#include <utility>

#include "platform/Objects.h"
#include "vExa/hosting/QXVExaAPIAdapter.h"
#include "vExa/hosting/QXVExaSink.h"

using platform::AutoreleasePool;
using quol_apps::QXVExaSink;

@implementation QXVExa

@synthesize appViewDelegate = mDelegate, appSink = mSink, tolvaWebview = mWebview, appConfig = mConfiguration,
            appContainerView = mContainer;

- (id)initWithConfiguration:(QXVExaConfiguration*)configuration {
  if (!(self = [super init])) return nil;
  mConfiguration = [configuration retain];
  mContainer = [NSView new];
  mSink = QXVExaSink::Create();
  return self;
}

- (void)dealloc {
  [self cleanUp];
  [mDelegate release];
  [super dealloc];
}

- (void)configDelegate:(id<QXVExaDelegate>)delegate {
  [self setAppViewDelegate:delegate];
  if (mSink) mSink->SetDelegate(delegate);
}

// The web view that is let go may outlive this view, so it keeps neither the view nor its sink.
- (void)setTolvaWebview:(id<QXTolvaWebViewProtocol>)webview {
  if (webview == mWebview) return;
  if (mSink) [[QXVExaAPIAdapter sharedInstance] updateAppSink:nullptr webViewID:[self webViewId]];
  [mWebview setDelegate:nil];
  [std::exchange(mWebview, [static_cast<id>(webview) retain]) release];
}

- (void)setParentView:(NSView*)parent {
  if (!parent || !mContainer) return;
  [parent addSubview:mContainer];
  [[[[[[mContainer make] left] right] top] bottom] equalTo:parent];
  [mContainer qx_makeConstraints];
}

// An app has one storage wherever it shows; the launcher has one for each running environment.
- (NSString*)getWebViewCacheAndCookieIdentify:(QXVExaConfiguration*)configuration isLauncher:(BOOL)isLauncher {
  NSString* appId = [configuration appId];
  if (platform::ToText(appId).IsEmpty()) return nil;
  return isLauncher ? [NSString stringWithFormat:@"%@-%d", appId, [configuration appRunningEnv]] : appId;
}

- (void)createTolvaWebView:(BOOL)isLauncher {
  if (mWebview || !mConfiguration) return;
  [mConfiguration setCacheAndCookieIdentify:[self getWebViewCacheAndCookieIdentify:mConfiguration isLauncher:isLauncher]];
  [self setTolvaWebview:[[QXTolvaWebViewService shareInstance] createTolvaWebView:mConfiguration]];
  [mWebview setDelegate:self];
  [mWebview setParentView:mContainer];
}

- (void)openApp:(QXVExaOpenParam*)param {
  [self createTolvaWebView:NO];
  [[QXVExaAPIAdapter sharedInstance] openAppWithAppId:[mConfiguration appId]
                                           runningEnv:[mConfiguration appRunningEnv]
                                            webViewID:[self webViewId]
                                          appLocation:[mConfiguration appLocation]
                                          extraParams:param
                                                 sink:mSink];
}

- (void)openAppLauncher:(QXVExaOpenLauncherParam*)param {
  [self createTolvaWebView:YES];
  [[QXVExaAPIAdapter sharedInstance] openAppLauncher:param
                                          runningEnv:[mConfiguration appRunningEnv]
                                           webViewID:[self webViewId]
                                                sink:mSink];
}

- (void)refreshApp:(int32_t)type {
  [[QXVExaAPIAdapter sharedInstance] refreshApp:type webViewID:[self webViewId]];
}

- (NSString*)webViewId {
  return [mWebview getGuid];
}

- (NSPoint)convertWebViewPointToScreen:(NSPoint)point {
  return mWebview ? [mWebview convertWebViewPointToScreen:point] : NSZeroPoint;
}

- (void)addCustomButtonInDownloadView:(id)button {
  [mWebview addCustomButtonInDownloadView:button];
}

- (BOOL)onCustomButtonInDownloadViewClicked:(id)button {
  const auto delegate = platform::Strong<id>::Retain(mDelegate);  // it may let go of this view
  return [delegate.Get() respondsToSelector:@selector(onCustomButtonInDownloadViewClicked)] &&
         [delegate.Get() onCustomButtonInDownloadViewClicked];
}

- (void)cleanUp {
  const AutoreleasePool pool;  // the last release may come where there is none
  if (QXVExaSink* sink = std::exchange(mSink, nullptr)) {
    [[QXVExaAPIAdapter sharedInstance] updateAppSink:nullptr webViewID:[self webViewId]];
    sink->Release();
  }
  [self setAppContainerView:nil];
  if (mWebview) [[QXTolvaWebViewService shareInstance] destroyTolvaWebView:mWebview];
  [self setTolvaWebview:nil];
  [self setAppConfig:nil];
}

@end
