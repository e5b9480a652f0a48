// An app view of the client's user interface: it makes its web view, opens an app in it, and takes it all away again.
#include <fstream>

#include "tests/support/HostTest.h"
#include "vExa/hosting/QXVExa.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;

// Uses an app view as the client does: it is put into a parent window, given a delegate, told to
// open its app, and cleaned up. The configuration is shared with the view, which writes the
// storage name into it, so tests read it there afterwards. Opening is finished by host.Run(), and
// results are checked after it.
struct AppViews : tests::HostTest {
  std::shared_ptr<QXVExaConfiguration> configuration = std::make_shared<QXVExaConfiguration>("app-1", 0, 7);
  QXVExa view{configuration};
};

TEST_F(AppViews, OpenTheirAppInOneWebView) {
  const auto window = std::make_shared<NSView>(), former = std::make_shared<NSView>();
  const auto delegate = std::make_shared<QXVExaDelegate>();
  int opened = 0;
  delegate->onAppOpen = [&](const QXVExaOpenAppResult& result) { opened += result.bSuccess; };
  // Each new parent takes the view from the one before, while a null parent changes nothing: the
  // last window still has its one subview.
  view.setParentView(former);
  view.setParentView(window);
  view.setParentView(nullptr);
  ASSERT_EQ(window->subviews().size(), 1u);
  EXPECT_TRUE(window->subviews()[0]->fillsSuperview);
  EXPECT_TRUE(former->subviews().empty());
  view.configDelegate(delegate);
  view.refreshApp(1);  // nothing is open

  QXVExaOpenParam param;
  param.openPurpose = 5;
  param.targetURL = "https://app-1.example.com/x";
  param.isE2EChat = true;
  view.openApp(&param);
  host.Run();
  const Text webviewId = view.webViewId();
  OpenAppParam open;
  ASSERT_TRUE(VexaInterfaceImplV2::GetInstance().GetOpenAppParam(webviewId, open));
  EXPECT_EQ(open.appLocation, 7);
  EXPECT_EQ(open.targetURL, param.targetURL);
  EXPECT_EQ(open.Extra(OpenExtra::IsE2EChat), "true");
  // Options that were not set are still passed on, as "0", whereas the hover link is left out
  // altogether.
  EXPECT_EQ(open.Extra(OpenExtra::FeatureOptions), "0");
  EXPECT_NE(open.FindExtra(OpenExtra::SessionId), nullptr);
  EXPECT_EQ(open.FindExtra(OpenExtra::HoverLink), nullptr);
  EXPECT_EQ(opened, 1);
  // A second open without parameters keeps the web view and is told to the delegate again.
  view.openApp(nullptr);
  host.Run();
  EXPECT_EQ(view.webViewId(), webviewId);
  EXPECT_EQ(opened, 2);

  // This open is still under way when the view is cleaned up, so its result must not raise the
  // count above 2.
  view.openApp(nullptr);
  view.cleanUp();
  host.Run();
  EXPECT_EQ(opened, 2) << "nobody is told any more";
  EXPECT_EQ(platform::WebView::Find(webviewId), nullptr);
  // After the clean-up an open makes no new web view.
  view.openApp(nullptr);
  EXPECT_EQ(view.webViewId(), "");
}

TEST_F(AppViews, KeepTheirStorageApart) {
  view.openApp(nullptr);
  EXPECT_EQ(configuration->cacheAndCookieIdentify, Text("app-1"));
  const auto ofLauncher = std::make_shared<QXVExaConfiguration>("launcher", 7);
  const auto nameless = std::make_shared<QXVExaConfiguration>();
  QXVExa launcher(ofLauncher), other(nameless);
  launcher.openAppLauncher({});
  other.openApp(nullptr);
  // The launcher's storage name also carries the second argument of its configuration, here 7,
  // while an ordinary app is named by its id alone.
  EXPECT_EQ(ofLauncher->cacheAndCookieIdentify, Text("launcher-7"));
  EXPECT_EQ(nameless->cacheAndCookieIdentify, std::nullopt);
  host.Run();
}

TEST_F(AppViews, HandOverPickedFiles) {
  const Text path = testing::TempDir() + "picked.txt";
  std::ofstream(path.c_str()) << "12345";
  // Ids are the call's id and the place in the list, counted from 0. The first entry gives no
  // file, so "call-3" is absent too and two remain.
  QXVExaAPIAdapter::sharedInstance().onFileSelected("call", {"", path, "/no/such/package/"});
  std::map<Text, SelectedFileInfo> files;
  host.core().GetSelectedFilesByIds({"call-1", "call-2", "call-3"}, files);
  ASSERT_EQ(files.size(), 2u);
  EXPECT_EQ(files["call-1"].fileName, "picked.txt");
  EXPECT_EQ(files["call-1"].size, 5u);
  // The slash at the end is dropped before the name is taken, and a path that cannot be measured
  // counts as 0 bytes.
  EXPECT_EQ(files["call-2"].fileName, "package");
  EXPECT_EQ(files["call-2"].size, 0u);
}

}  // namespace
