// Opens, answers, closes and a sign-off, all at once and on threads of their own.
#include <atomic>
#include <thread>

#include "tests/support/HostTest.h"

namespace {

using quol_apps::IVexaSink;
using quol_apps::OpenAppParam;

struct OpenThreads : tests::HostTest {
  OpenThreads() {
    // Answers come on the server's thread, as soon as a request is out.
    platform::WebServer::Lock()->answersOnOwnThread = true;
    host.sink->On(&IVexaSink::OnAppOpen, [this](const Text&, const quol_apps::OpenAppResult&) { ++results; });
  }
  std::atomic<int> results = 0;
};

// While the client gives the launcher's headers on the worker loop, the web view begins to load it.
TEST_F(OpenThreads, KnowTheLauncherThatLoadsAlready) {
  platform::WebServer::Lock()->accessKey = "key";
  tests::Page page = host.OpenApp("app-1");
  platform::RecordingPage& engine = page.recorded();
  const Text launcher = "https://launcher.example.com/index.html";
  std::atomic<int> asked = 0;
  host.sink->On(&IVexaSink::GetExtraRequestHeader, [&](const Text&, std::map<Text, Text>&) {
    if (platform::IsMainThread() || asked++ < 1) return;
    for (int i = 0; i < 200 && engine.Loads().back().url != launcher; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
  });
  engine.HoldLoads();
  page.PressReload();
  page.view().OnReload();
  host.apps().OpenAppLauncher(page.id(), {}, nullptr);
  host.Run();
  engine.EndLoad();
  EXPECT_EQ(page.url(), launcher);
  EXPECT_TRUE(host.apps().IsInternalAppInst(page.id()));
}

// An answer that overtakes the open finds its web view all the same.
TEST_F(OpenThreads, LoseNoAnswerAndDoubleNone) {
  constexpr int kThreads = 4, kOpens = 25;
  std::vector<std::jthread> threads;
  std::atomic<int> taken = 0;
  for (int i = 0; i < kThreads; ++i)
    threads.emplace_back([&] {
      for (int j = 0; j < kOpens; ++j)
        taken += host.apps().OpenApp(platform::WebView::Create()->GetWebviewId(), {"app-1", 0, 0}, host.sink.get());
    });
  threads.clear();
  host.Run();
  EXPECT_EQ(taken, kThreads * kOpens);
  EXPECT_EQ(results, kThreads * kOpens);
}

TEST_F(OpenThreads, SurviveClosedWebViewsAndASignOff) {
  std::atomic<bool> stop = false;
  std::vector<std::jthread> threads;
  for (int i = 0; i < 3; ++i)
    threads.emplace_back([&] {
      while (!stop) {
        platform::WebView* view = platform::WebView::Create();
        const Text id = view->GetWebviewId();
        host.apps().OpenApp(id, {"app-1", 0, 0}, host.sink.get());
        platform::Post([view] {
          view->OnMessage(R"({"jsCallId":"1","apiName":"getRunningContext"})");
          view->OnNavigate("https://elsewhere.example/");
        });
        host.apps().RefreshApp(id, 1, {});
        if (id.Str()[0] % 2) host.apps().ClearAppCommonInst(id);
        view->Close();
      }
    });
  for (int i = 0; i < 100; ++i) {
    platform::RunOne(std::chrono::milliseconds(5));
    if (i % 20 == 10) host.module().SignOff();
  }
  stop = true;
  threads.clear();
  host.Run();
  // The next user starts afresh.
  host.service().SetVexaUISink(host.ui.get());
  EXPECT_EQ(host.OpenApp("app-2").url(), "https://app-2.example.com/index.html");
}

}  // namespace
