#include "platform/AppView.h"

#include <utility>

#include "platform/Objects.h"
#include "platform/WebViews.h"

@implementation QXConstraintMaker

- (id)initWithView:(NSView*)view {
  if ((self = [super init])) mView = view;
  return self;
}

- (QXConstraintMaker*)name:(QXEdge)edge {
  mNamedEdges |= edge;
  return self;
}

- (QXConstraintMaker*)left {
  return [self name:kEdgeLeft];
}
- (QXConstraintMaker*)right {
  return [self name:kEdgeRight];
}
- (QXConstraintMaker*)top {
  return [self name:kEdgeTop];
}
- (QXConstraintMaker*)bottom {
  return [self name:kEdgeBottom];
}

- (void)equalTo:(NSView*)view {
  if (view && view == [mView superview]) mEqualEdges |= mNamedEdges;
  mNamedEdges = 0;
}

- (uint32_t)takeEqualEdges {
  return std::exchange(mEqualEdges, 0);
}

@end

@implementation NSView

@synthesize superview = mSuperview, pinnedEdges = mPinnedEdges;

- (id)init {
  if (!(self = [super init])) return nil;
  mSubviews = [NSMutableArray new];
  mMaker = [[QXConstraintMaker alloc] initWithView:self];
  return self;
}

- (void)dealloc {
  while ([mSubviews count] > 0) [[mSubviews lastObject] removeFromSuperview];
  [mSubviews release];
  [mMaker release];
  [super dealloc];
}

- (NSArray*)subviews {
  return [[mSubviews copy] autorelease];
}

- (void)addSubview:(NSView*)view {
  if (!view || view == self) return;
  const auto kept = platform::Strong<NSView*>::Retain(view);
  [view removeFromSuperview];
  [mSubviews addObject:view];
  view->mSuperview = self;
}

- (void)removeFromSuperview {
  mPinnedEdges = 0;
  if (NSView* former = std::exchange(mSuperview, nullptr)) [former->mSubviews removeObjectIdenticalTo:self];
}

- (QXConstraintMaker*)make {
  return mMaker;
}
- (void)qx_makeConstraints {
  mPinnedEdges |= [mMaker takeEqualEdges];
}

@end

@implementation QXTolvaWebViewConfiguration

@synthesize asyncClipboardEnabled, mediaDevicesEnabled, moduleType, cacheAndCookieIdentify;

- (void)dealloc {
  [cacheAndCookieIdentify release];
  [super dealloc];
}

@end

@implementation QXTolvaWebView

@synthesize origin = mOrigin;

- (id)initWithGuid:(NSString*)guid {
  if (!(self = [super init])) return nil;
  mGuid = [guid copy];
  mButtons = [NSMutableArray new];
  return self;
}

- (void)dealloc {
  [mGuid release];
  [mButtons release];
  [super dealloc];
}

- (void)setDelegate:(id<QXTolvaWebViewDelegate>)delegate {
  mDelegate = delegate;
}

- (void)setParentView:(NSView*)view {
  if (view) {
    [view addSubview:self];
  } else {
    [self removeFromSuperview];
  }
}

- (NSString*)getGuid {
  return [[mGuid retain] autorelease];
}
- (NSPoint)convertWebViewPointToScreen:(NSPoint)point {
  return NSMakePoint(mOrigin.x + point.x, mOrigin.y + point.y);
}

- (void)addCustomButtonInDownloadView:(id)button {
  if (button) [mButtons addObject:button];
}

- (BOOL)clickCustomButton:(id)button {
  return [mButtons containsObject:button] && [mDelegate onCustomButtonInDownloadViewClicked:button];
}

@end

@implementation QXTolvaWebViewService

+ (QXTolvaWebViewService*)shareInstance {
  static QXTolvaWebViewService* const service = [QXTolvaWebViewService new];
  return service;
}

- (id<QXTolvaWebViewProtocol>)createTolvaWebView:(QXTolvaWebViewConfiguration*)configuration {
  ITolvaWebViewService* webviews = Kor::GetTolvaWebViewService();
  if (!webviews || !configuration) return nil;
  return [[[QXTolvaWebView alloc] initWithGuid:platform::ToString(webviews->CreateTolvaWebView({}))] autorelease];
}

- (void)destroyTolvaWebView:(id<QXTolvaWebViewProtocol>)webview {
  if (platform::WebView* view = platform::WebView::Find(platform::ToText([webview getGuid]))) view->Close();
  [webview setDelegate:nil];
  [webview setParentView:nil];
}

@end
