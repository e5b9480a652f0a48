// The client's user interface, as far as an app's view needs it: views within views, web views that show in one of them,
// and the delegate that hears of an app. Objective-C++; used on the main thread.
#pragma once

#import <Foundation/Foundation.h>

#include <cstdint>

@class NSView;
@class QXVExaOpenAppResult;
@class QXVExaOpenLauncherResult;

enum QXEdge : uint32_t { kEdgeLeft = 1, kEdgeRight = 2, kEdgeTop = 4, kEdgeBottom = 8 };

// Gathers the constraints of one view: [[[maker left] top] equalTo:parent].
@interface QXConstraintMaker : NSObject {
 @private
  NSView* mView;  // owns the maker
  uint32_t mNamedEdges;
  uint32_t mEqualEdges;
}
- (QXConstraintMaker*)left;
- (QXConstraintMaker*)right;
- (QXConstraintMaker*)top;
- (QXConstraintMaker*)bottom;
- (void)equalTo:(NSView*)view;  // only the view's superview can hold its edges
@end

@interface NSView : NSObject {
 @private
  NSMutableArray* mSubviews;
  NSView* mSuperview;
  QXConstraintMaker* mMaker;
  uint32_t mPinnedEdges;
}
@property(nonatomic, readonly) NSArray* subviews;
@property(nonatomic, readonly) NSView* superview;
@property(nonatomic, readonly) uint32_t pinnedEdges;  // the QXEdges that stay at those of the superview
- (void)addSubview:(NSView*)view;                     // takes it from the view that it was in
- (void)removeFromSuperview;
- (QXConstraintMaker*)make;
- (void)qx_makeConstraints;  // installs what the maker has gathered
@end

@interface QXTolvaWebViewConfiguration : NSObject {
 @private
  BOOL asyncClipboardEnabled;
  BOOL mediaDevicesEnabled;
  int32_t moduleType;
  NSString* cacheAndCookieIdentify;
}
@property(nonatomic) BOOL asyncClipboardEnabled;
@property(nonatomic) BOOL mediaDevicesEnabled;
@property(nonatomic) int32_t moduleType;
@property(nonatomic, copy) NSString* cacheAndCookieIdentify;  // names the web view's cache and cookies
@end

@protocol QXTolvaWebViewDelegate <NSObject>
- (BOOL)onCustomButtonInDownloadViewClicked:(id)button;
@end

@protocol QXTolvaWebViewProtocol <NSObject>
- (void)setDelegate:(id<QXTolvaWebViewDelegate>)delegate;  // not retained
- (void)setParentView:(NSView*)view;
- (NSString*)getGuid;
- (NSPoint)convertWebViewPointToScreen:(NSPoint)point;
- (void)addCustomButtonInDownloadView:(id)button;
@end

@interface QXTolvaWebViewService : NSObject
+ (QXTolvaWebViewService*)shareInstance;
// Nil without a configuration, and in a client that runs without web views.
- (id<QXTolvaWebViewProtocol>)createTolvaWebView:(QXTolvaWebViewConfiguration*)configuration;
- (void)destroyTolvaWebView:(id<QXTolvaWebViewProtocol>)webview;
@end

// What the service makes here: the place of a platform::WebView among the client's views.
@interface QXTolvaWebView : NSView <QXTolvaWebViewProtocol> {
 @private
  NSString* mGuid;
  id<QXTolvaWebViewDelegate> mDelegate;
  NSMutableArray* mButtons;
  NSPoint mOrigin;
}
@property(nonatomic) NSPoint origin;   // on the screen
- (BOOL)clickCustomButton:(id)button;  // as the user does; false when it is not there, or nobody took the click
@end

// What the client hears of an app view. But for the click, a message may come on any thread.
@protocol QXVExaDelegate <NSObject>
@optional
- (void)onAppOpen:(QXVExaOpenAppResult*)result;
- (void)onLauncherOpen:(QXVExaOpenLauncherResult*)result;
- (NSDictionary*)getExtraRequestHeader;  // strings by strings
- (void)onJ2cSendAppToBackground;
- (void)onJ2cSendAppToForeground;
- (void)onProductTokenExpired:(int32_t)type;
- (void)onChatAppStatusChange:(NSString*)appId action:(int32_t)action;
- (BOOL)onCustomButtonInDownloadViewClicked;
@end
