// An app view of the client's user interface: it makes its web view, opens an app in it, and takes it all away again.
#include "tests/support/AppViews.h"

#include <fstream>
#include <map>
#include <optional>
#include <tuple>

#include "tests/support/HostTest.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;
using namespace tests;
using platform::ToString;
using platform::ToText;

struct AppViews : HostTest {
  OpenAppParam OpenOf(QXVExa* opened) {
    OpenAppParam open;
    EXPECT_TRUE(VexaInterfaceImplV2::GetInstance().GetOpenAppParam(ToText([opened webViewId]), open));
    return open;
  }
  Page PageOf(QXVExa* opened) { return Page(platform::WebView::Find(ToText([opened webViewId]))); }

  const platform::AutoreleasePool pool;
  RecordingDelegate* delegate = NewObject(@"RecordingDelegate");
  QXVExaConfiguration* configuration = NewConfiguration(@"app-1");
  QXVExa* view = NewView(configuration, delegate);
};

// No method may do anything, or crash.
void ExpectNothingOf(QXVExa* view) {
  NSView* window = NewObject(@"NSView");
  [view openApp:nil];
  [view openAppLauncher:nil];
  [view refreshApp:1];
  [view addCustomButtonInDownloadView:window];
  [view configDelegate:nil];
  EXPECT_FALSE([view onCustomButtonInDownloadViewClicked:nil]);
  EXPECT_FALSE([view webViewId]);
  EXPECT_TRUE(NSEqualPoints([view convertWebViewPointToScreen:NSMakePoint(1, 2)], NSZeroPoint));
  [view cleanUp];
  [view setParentView:window];
  EXPECT_EQ([[window subviews] count], 0u);
}

TEST_F(AppViews, OpenTheirAppInOneWebView) {
  platform::AnswerWhen(platform::Answers::Later);
  [view refreshApp:1];  // nothing is open
  EXPECT_FALSE([view webViewId]);
  [view openApp:nil];
  host.Run();
  const Page page = PageOf(view);
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  EXPECT_TRUE(OpenOf(view).extras.empty());
  [view openApp:nil];
  host.Run();
  EXPECT_EQ(ToText([view webViewId]), page.id());
  EXPECT_EQ([delegate->heard count], 2u);
  const size_t loads = page.recorded().Loads().size();
  [view refreshApp:1];
  EXPECT_EQ(page.recorded().Loads().size(), loads + 1);

  [delegate->heard removeAllObjects];
  [view openApp:nil];
  [view cleanUp];
  host.Run();
  EXPECT_EQ([delegate->heard count], 0u) << "nobody is told any more";
  EXPECT_EQ(platform::WebView::Find(page.id()), nullptr);
  ExpectNothingOf(view);
  ExpectNothingOf(NewView(nil));
}

TEST_F(AppViews, FillTheirParentWithTheirWebView) {
  NSView *window = NewObject(@"NSView"), *former = NewObject(@"NSView");
  [view setParentView:former];
  [view setParentView:window];
  [view setParentView:nil];
  EXPECT_EQ([[view appContainerView] superview], window);
  EXPECT_EQ([[view appContainerView] pinnedEdges], kEdgeLeft | kEdgeRight | kEdgeTop | kEdgeBottom);
  EXPECT_EQ([[former subviews] count], 0u);

  [view createTolvaWebView:NO];
  QXTolvaWebView* webview = static_cast<id>([view tolvaWebview]);
  EXPECT_EQ([webview superview], [view appContainerView]);
  [webview setOrigin:NSMakePoint(10, 20)];
  EXPECT_TRUE(NSEqualPoints([view convertWebViewPointToScreen:NSMakePoint(1, 2)], NSMakePoint(11, 22)));
  NSView* button = NewObject(@"NSView");
  [view addCustomButtonInDownloadView:button];
  EXPECT_TRUE([webview clickCustomButton:button]);
  [view configDelegate:NewObject(@"SilentDelegate")];
  EXPECT_FALSE([webview clickCustomButton:button]);
}

TEST_F(AppViews, PassOnHowTheAppIsToOpen) {
  using enum OpenExtra;
  QXVExaOpenParam* param = NewObject(@"QXVExaOpenParam");
  [view openApp:param];
  OpenAppParam expected;
  for (const OpenExtra key : {MeetingNumber, SessionId, MessageId, ThreadId, ActionId, AllowedDomainList, HashRoute})
    expected.SetExtra(key, "");
  for (const OpenExtra key : {IsE2EChat, IsCheckWuxState, IsInternalApp}) expected.SetExtra(key, "false");
  expected.SetExtra(FeatureOptions, "0");
  EXPECT_EQ(OpenOf(view).extras, expected.extras);

  // Each string holds the name of its property.
  const std::map<int32_t, Text> strings = {{0, "meetingNumber"},
                                           {1, "openSrc"},
                                           {2, "sessionId"},
                                           {3, "messageId"},
                                           {4, "threadId"},
                                           {5, "actionId"},
                                           {10, "allowedDomainListStr"},
                                           {12, "ccQueueId"},
                                           {13, "smsSessionInfo"},
                                           {15, "appResourceHashRoute"},
                                           {16, "hoverLink"},
                                           {19, "meetingUserNodeID"},
                                           {21, "chatCustomPayload"}};
  for (const auto& [key, name] : strings) {
    [param setValue:ToString(name) forKey:ToString(name)];
    expected.extras[key] = name;
  }
  for (NSString* name : {@"targetURL", @"type", @"routingUrl", @"unfurlingExt"}) [param setValue:name forKey:name];
  NSMutableString* changing = [NSMutableString stringWithString:@"type"];
  [param setType:changing];
  [changing appendString:@" of another open"];
  [param setOpenPurpose:5];
  [param setIsE2EChat:YES];
  [param setFeatureOptions:-1];
  [configuration setAppLocation:7];
  expected.SetExtra(IsE2EChat, "true");
  expected.extras.erase(static_cast<int32_t>(FeatureOptions));
  [view openApp:param];
  const OpenAppParam open = OpenOf(view);
  EXPECT_EQ(open.extras, expected.extras);
  EXPECT_EQ(std::tie(open.targetURL, open.type, open.routingUrl, open.unfurlingExt, open.openPurpose, open.appLocation),
            std::make_tuple("targetURL", "type", "routingUrl", "unfurlingExt", 5, 7));
}

TEST_F(AppViews, KeepTheirStorageApart) {
  EXPECT_TRUE([configuration asyncClipboardEnabled] && [configuration mediaDevicesEnabled]);
  EXPECT_EQ([configuration moduleType], 8);
  [view openApp:nil];
  [view openAppLauncher:nil];  // in the web view that is there
  EXPECT_EQ(ToText([configuration cacheAndCookieIdentify]), "app-1");
  QXVExaConfiguration *ofLauncher = NewConfiguration(@"launcher", 7), *nameless = NewConfiguration(@"");
  [NewView(ofLauncher) openAppLauncher:NewObject(@"QXVExaOpenLauncherParam")];
  [NewView(nameless) openApp:nil];
  EXPECT_EQ(ToText([ofLauncher cacheAndCookieIdentify]), "launcher-7");
  EXPECT_FALSE([nameless cacheAndCookieIdentify]);
}

TEST_F(AppViews, HandOverPickedFiles) {
  const Text path = testing::TempDir() + "選んだ\\1.txt";
  std::ofstream(path.c_str()) << "12345";
  NSArray* paths = [NSArray arrayWithObjects:@"", [NSNull null], ToString(path), @"/no/such/package/", nil];
  [Adapter() onFileSelected:@"call" FilePath:paths];
  [Adapter() onFileSelected:@"other" FilePath:nil];
  std::map<Text, SelectedFileInfo> files;
  host.core().GetSelectedFilesByIds({"call-1", "call-2", "call-3"}, files);
  ASSERT_EQ(files.size(), 2u);
  EXPECT_EQ(files["call-1"].fileName, "選んだ\\1.txt");
  EXPECT_EQ(files["call-1"].size, 5u);
  EXPECT_EQ(files["call-2"].fileName, "package");
  EXPECT_EQ(files["call-2"].size, 0u);
}

TEST_F(AppViews, AskTheModuleWhereAnAppMayGo) {
  host::MarketplaceApp app{.id = "app-1", .homeUrl = "https://app-1.example.com/", .domains = {"app-1.example.com"}};
  app.context["global_whitelist_domain"].append("free.example");
  host.marketplace.Add(app);
  [view openApp:nil];
  host.Run();
  NSString *home = @"https://app-1.example.com/x", *exempt = @"https://free.example/";
  EXPECT_TRUE([Adapter() checkUrlByAllowedDomains:@"app-1" srcUrl:home]);
  EXPECT_FALSE([Adapter() checkUrlByAllowedDomains:@"app-1" srcUrl:exempt]);
  EXPECT_TRUE([Adapter() isUrlAllowedWithoutOWASP:@"app-1" URL:exempt runningEnv:0]);
  EXPECT_FALSE([Adapter() isUrlAllowedWithoutOWASP:@"app-1" URL:home runningEnv:0]);
  EXPECT_EQ(ToText([Adapter() GetLauncherAppId:0]), "launcher");
  EXPECT_EQ([Adapter() getVexaCommonApi], &host.core());
}

// A string that would be cut short on its way must not pass for its beginning.
TEST_F(AppViews, TakeABrokenStringForNone) {
  [view openApp:nil];
  host.Run();
  NSString* halfAnEmoji = [ToString("app-1😀") substringToIndex:6];
  ASSERT_EQ([halfAnEmoji length], 6u);
  for (NSString* appId : {ToString(Text("app-1\0x", 7)), halfAnEmoji, static_cast<NSString*>(nil)}) {
    EXPECT_FALSE([Adapter() checkUrlByAllowedDomains:appId srcUrl:@"https://app-1.example.com/"]);
    QXVExa* other = NewView(NewConfiguration(appId));
    [other openApp:nil];
    EXPECT_EQ(PageOf(other).url(), "");
    EXPECT_FALSE([[other appConfig] cacheAndCookieIdentify]);
  }
}

TEST_F(AppViews, LeaveNothingBehind) {
  const auto census = [] {
    std::map<Text, int> counts;
    for (NSString* name : {@"QXVExa", @"RecordingDelegate", @"QXVExaConfiguration", @"QXTolvaWebView", @"NSView",
                           @"QXVExaOpenAppResult", @"QXVExaOpenAppResultExtraInfo"})
      counts[ToText(name)] = Alive(name);
    return counts;
  };
  const auto before = census();
  for (const bool cleansUp : {true, false}) {
    Text webviewId;
    {
      const platform::AutoreleasePool inner;
      QXVExa* other = NewView(NewConfiguration(@"app-2"), NewObject(@"RecordingDelegate"));
      [other openApp:nil];
      host.Run();
      webviewId = ToText([other webViewId]);
      for (const auto& [name, count] : census()) EXPECT_EQ(count, before.at(name) + 1) << name;
      if (cleansUp) [other cleanUp];
    }
    host.Run();
    EXPECT_EQ(census(), before);
    EXPECT_EQ(platform::WebView::Find(webviewId), nullptr);
  }
}

TEST_F(AppViews, AreForgottenByAWebViewThatIsTakenFromThem) {
  [view openApp:nil];
  host.Run();
  const Page page = PageOf(view);
  QXTolvaWebView* webview = [[static_cast<id>([view tolvaWebview]) retain] autorelease];
  [view addCustomButtonInDownloadView:@"button"];
  [view setTolvaWebview:nil];
  [view cleanUp];
  page.view().Reload();  // would ask the deleted sink for headers
  host.Run();
  EXPECT_FALSE([webview clickCustomButton:@"button"]);
}

TEST(AppViewsOfTheBundle, ServeItsModuleWhileThereIsOne) {
  const platform::AutoreleasePool pool;
  std::optional<Host> host(std::in_place, HostOptions{.bundle = true});
  RecordingDelegate* delegate = NewObject(@"RecordingDelegate");
  QXVExa* view = NewView(NewConfiguration(@"app-1"), delegate);
  [view openApp:nil];
  const Page page(platform::WebView::Find(ToText([view webViewId])));
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  EXPECT_EQ([delegate->heard count], 1u);
  EXPECT_EQ([Adapter() vexaModuleAPI], &host -> module());

  host.reset();
  EXPECT_TRUE([[Adapter() GetLauncherAppId:0] isEqual:@""]);
  EXPECT_EQ([Adapter() getVexaCommonApi], nullptr);
  [view refreshApp:1];
  [view openApp:nil];
  // The facade is still the web view's sink, and would ask the view's for headers.
  page.view().Reload();
  [view cleanUp];
  platform::WaitUntilIdle();
}

}  // namespace
