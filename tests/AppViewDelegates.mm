// An app view of the client's user interface hears of its app through a delegate, which has the methods that it needs.
#include <future>

#include "platform/WebServer.h"
#include "tests/support/AppViews.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/QXVExaSink.h"

namespace {

using namespace quol_apps;
using namespace tests;
using platform::ToText;

// The values of some properties, as one line.
Text Describe(id object, NSString* keyPaths) {
  NSMutableArray* values = [NSMutableArray array];
  NSEnumerator* paths = [[keyPaths componentsSeparatedByString:@" "] objectEnumerator];
  while (NSString* path = [paths nextObject]) [values addObject:[object valueForKeyPath:path]];
  return ToText([values componentsJoinedByString:@"|"]);
}

struct AppViewDelegates : HostTest {
  id Heard(NSUInteger index) { return index < [delegate->heard count] ? [delegate->heard objectAtIndex:index] : nil; }

  const platform::AutoreleasePool pool;
  RecordingDelegate* delegate = NewObject(@"RecordingDelegate");
  QXVExa* view = NewView(NewConfiguration(@"app-1"), delegate);
  IVexaSink* sink = [view appSink];
};

TEST_F(AppViewDelegates, HearHowTheAppOpened) {
  NSNumber* number = [NSNumber numberWithInt:1];
  delegate->headers = [NSDictionary dictionaryWithObjectsAndKeys:@"nameless", @"", @"no name", number, @"", @"x-view",
                                                                 number, @"x-number", @"tab", @"x-place", nil];
  [view openApp:nil];
  const auto load = Page(platform::WebView::Find(ToText([view webViewId]))).recorded().Loads().at(0);
  const std::map<Text, Text> headers = {
      {"x-view", ""}, {"x-number", ""}, {"x-place", "tab"}, {"x-quol-app-context", "context of app-1"}};
  EXPECT_EQ(load.headers, headers);
  delegate->headers = @"no dictionary";
  [NewView(NewConfiguration(@"no-such-app"), delegate) openApp:nil];
  [view refreshApp:1];
  host.Run();
  EXPECT_EQ(Describe(Heard(0), @"appID bSuccess canOpenApp"), "app-1|1|1");
  EXPECT_EQ(Describe(Heard(1), @"bSuccess"), "0");
}

TEST_F(AppViewDelegates, HearHowTheLauncherOpened) {
  platform::WebServer::Lock()->accessKey = "key";
  QXVExaOpenLauncherParam* param = NewObject(@"QXVExaOpenLauncherParam");
  [param setPurpose:kLauncherOauth];
  [param setAppID:@"app-2"];
  [param setChannelId:@"channel"];
  [param setInClientOauthUrl:@"https://app-2.example.com/oauth"];
  [NewView(NewConfiguration(@"launcher"), delegate) openAppLauncher:param];
  host.Run();
  QXVExaOpenLauncherResult* result = Heard(0);
  ASSERT_TRUE(result);
  EXPECT_EQ(Describe(result, @"bSuccess localLoadFailed"), "1|0");
  EXPECT_EQ(Describe([result launcerParam], @"isNeedNavigate purpose appID channelId inClientOauthUrl"),
            "1|5|app-2|channel|https://app-2.example.com/oauth");
}

// Only 1 is true, and a text that is no UTF-8 is none.
TEST_F(AppViewDelegates, HearResultsInTheirOwnTerms) {
  sink->OnAppOpen({}, {.appId = "app",
                       .bSuccess = 2,
                       .errorCode = -7,
                       .appName = "caf\xE9",
                       .trackingId = "é",
                       .localLoadFailed = 1,
                       .installUrl = "url",
                       .isDraftApp = 1,
                       .isDisabled = 2,
                       .isBetaApp = 1,
                       .openPurpose = 5,
                       .invitationUUID = "invitation",
                       .launchTrackingId = "launch",
                       .approvalState = 3,
                       .marketplaceErrorMsg = "why"});
  EXPECT_EQ(Describe(Heard(0), @"appID appName trackingID marketplaceErrorMsg"), "app||é|why");
  EXPECT_EQ(Describe(Heard(0), @"bSuccess vExaErrorCode httpRetCode localLoadFailed canOpenApp"), "0|-7|-1|1|1");
  id extra = [Heard(0) extraInfo];
  EXPECT_EQ(Describe(extra, @"installUrl invitationUUID launchTrackingId"), "url|invitation|launch");
  EXPECT_EQ(Describe(extra, @"isDraftApp isDisabled isBetaApp"), "1|0|1");
  EXPECT_EQ(Describe(extra, @"openPurpose launchMode approvalState state"), "5|-1|3|0");
  sink->OnProductTokenExpired(4);
  sink->OnChatAppStatusChange({"", 1});
  EXPECT_EQ(ToText(Heard(1)), "token 4");
  EXPECT_EQ(ToText(Heard(2)), "chat '' 1");
}

// What the delegate does not do for the window, the caller tries in another way.
TEST_F(AppViewDelegates, MayLackWhatTheyAreAskedFor) {
  bool handled = false;
  EXPECT_EQ(sink->OnJ2cSendAppToBackground({}, handled), 0);
  EXPECT_TRUE(handled);
  EXPECT_EQ(ToText(Heard(0)), "background");
  EXPECT_EQ(sink->OnJ2cSendAppToForeground({}, handled), 10001);
  EXPECT_FALSE(handled);
  EXPECT_EQ(sink->OnJ2cCloseApp({}, handled), 10001);
  for (id other : {NewObject(@"SilentDelegate"), static_cast<id>(nil)}) {
    [view configDelegate:other];
    handled = true;
    EXPECT_EQ(sink->OnJ2cSendAppToBackground({}, handled), 10001);
    EXPECT_FALSE(handled);
    [view openApp:nil];
    host.Run();
    sink->OnLauncherOpen({}, {});
    sink->OnProductTokenExpired(1);
    sink->OnChatAppStatusChange({});
  }
  EXPECT_EQ([delegate->heard count], 1u);
}

using AppViewThreads = HostTest;

TEST_F(AppViewThreads, AResultKeepsItsDelegateWhileTheViewIsReleased) {
  static std::promise<void> entered, released;
  const auto wait = [] {
    entered.set_value();
    released.get_future().wait();
  };
  {
    const platform::AutoreleasePool pool;
    RecordingDelegate* delegate = NewObject(@"RecordingDelegate");
    delegate->onOpen = wait;
    QXVExa* view = NewView(NewConfiguration(@"app-1"), delegate);
    [view createTolvaWebView:NO];
    // An open in such a web view fails from a task of the worker loop.
    platform::WebView::Find(ToText([view webViewId]))->SetLocalLoad(true, false);
    [view openApp:nil];
    entered.get_future().wait();
  }
  EXPECT_EQ(Alive(@"QXVExa"), 0);
  EXPECT_EQ(Alive(@"RecordingDelegate"), 1);
  released.set_value();
  host.Run();
  EXPECT_EQ(Alive(@"RecordingDelegate"), 0);
  EXPECT_EQ(Alive(@"QXVExaOpenAppResult"), 0);
}

}  // namespace
