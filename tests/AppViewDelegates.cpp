// An app view of the client's user interface hears of its app through a delegate, which has the methods that it needs.
#include "tests/support/HostTest.h"
#include "vExa/hosting/QXVExaSink.h"

namespace {

using namespace quol_apps;

struct AppViewDelegates : tests::HostTest {
  const std::shared_ptr<QXVExaSink> sink = std::make_shared<QXVExaSink>();
  const std::shared_ptr<QXVExaDelegate> delegate = std::make_shared<QXVExaDelegate>();
};

TEST_F(AppViewDelegates, HearHowTheAppOpened) {
  std::vector<QXVExaOpenAppResult> results;
  delegate->onAppOpen = [&](const QXVExaOpenAppResult& result) { results.push_back(result); };
  delegate->getExtraRequestHeader = [] { return std::map<Text, Text>{{"", "nameless"}, {"x-view", ""}}; };
  sink->SetDelegate(delegate);
  platform::WebView* view = platform::WebView::Create();
  for (const Text app : {"app-1", "no-such-app"}) {
    EXPECT_TRUE(host.apps().OpenApp(view->GetWebviewId(), {app, 0, 0}, sink.get()));
    host.Run();
  }
  const auto load = tests::Page(view).recorded().Loads().at(0);
  EXPECT_EQ(load.headers, (std::map<Text, Text>{{"x-view", ""}, {"x-quol-app-context", "context of app-1"}}));
  ASSERT_EQ(results.size(), 2u);
  EXPECT_EQ(results[0].appID, "app-1");
  EXPECT_TRUE(results[0].bSuccess && results[0].canOpenApp);
  EXPECT_FALSE(results[1].bSuccess);
}

// What the delegate does not do for the window, the caller tries in another way.
TEST_F(AppViewDelegates, MayLackWhatTheyAreAskedFor) {
  bool handled = true;
  EXPECT_EQ(sink->OnJ2cSendAppToBackground({}, handled), 10001);
  EXPECT_FALSE(handled);
  int calls = 0;
  delegate->onJ2cSendAppToBackground = [&] { ++calls; };
  sink->SetDelegate(delegate);
  EXPECT_EQ(sink->OnJ2cSendAppToBackground({}, handled), 0);
  EXPECT_TRUE(handled);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(sink->OnJ2cSendAppToForeground({}, handled), 10001);
  EXPECT_FALSE(handled);
  EXPECT_EQ(sink->OnJ2cCloseApp({}, handled), 10001);
  sink->OnProductTokenExpired(1);
}

}  // namespace
