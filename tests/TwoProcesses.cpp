// The main client and the meeting, each a process of its own with its own module.
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/FileName.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/webservice/VexaContext.h"

using namespace quol_apps;
using namespace tests;

namespace {

// Runs the client until it is so.
template <class Test>
testing::AssertionResult Until(Test&& test) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  while (!test()) {
    if (std::chrono::steady_clock::now() > end) return testing::AssertionFailure() << "it did not happen";
    platform::RunOne(std::chrono::milliseconds(20));
  }
  return testing::AssertionSuccess();
}

// The process that a test starts in becomes the main client. Fork first: a process with threads cannot be copied.
class TwoProcesses : public testing::Test {
 protected:
  // `body` runs in the meeting's process, which then lives on until EndMeeting.
  template <class Body>
  void StartMeeting(Body&& body) {
    int ends[2], life[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    ASSERT_EQ(pipe(life), 0);
    const Text settings = Kor::CFileName::GetSpecialDirectory(5, 1) + "/settings.json";
    meeting_ = fork();
    if (meeting_ == 0) {
      close(ends[0]);
      close(life[1]);
      {
        Host host({.process = Kor::kMeetingProcess});
        platform::SetSettingsFile(settings);
        platform::Meeting::ConnectToMainClient(platform::ProcessChannel::OverSocket(ends[1]));
        body(host);
        pollfd isOver = {life[0], POLLIN, 0};
        EXPECT_TRUE(Until([&] { return poll(&isOver, 1, 0) > 0; }));
      }
      _exit(HasFailure());
    }
    close(ends[1]);
    close(life[0]);
    life_ = life[1];
    host.emplace();
    platform::SetSettingsFile(settings);
    toMeeting_ = platform::ProcessChannel::OverSocket(ends[0]);
    toMeeting_->SetReceiver([this](int32_t type, const Text& text) { host->service().OnConfMessageReceived(type, text); });
    const auto client = platform::MainClient::Lock();
    client->toConf = toMeeting_;
    client->meetingState = 2;
  }

  // True when all went well there.
  bool EndMeeting() {
    close(life_);
    int status = -1;
    if (!Until([&] { return waitpid(meeting_, &status, WNOHANG) == meeting_; })) kill(meeting_, SIGKILL);
    meeting_ = 0;
    platform::MainClient::Lock()->meetingState = 0;
    host->service().OnMeetingStatusChanged(0);
    return status == 0;
  }

  void TearDown() override {
    if (meeting_ > 0) { EXPECT_TRUE(EndMeeting()); }
  }

  std::optional<Host> host;

 private:
  std::shared_ptr<platform::ProcessChannel> toMeeting_;
  pid_t meeting_ = 0;
  int life_ = -1;
};

// The client's user interface, as far as it knows its pages.
void ShowPages(Host& host, const std::vector<VexaAppInstanceInfo>& pages) {
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [pages](std::vector<VexaAppInstanceInfo>& instances) {
    instances.insert(instances.end(), pages.begin(), pages.end());
  });
}

// The user agrees to everything, after a while. A prompt that then reports a refusal as well, on closing, changes nothing.
void AllowAll(Host& host) {
  host.ui->On(&IVexaServiceUISink::ShowJsCallConsent, [&host](const Text& requestId, const JsCallConsentRequest& request) {
    platform::Post([&host, requestId, request] {
      host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
      host.service().OnJsSdkCallConsentResultFromUI(requestId, 10017, request);
    });
  });
}

Reply Configure(Page& page) {
  return page.Call("config", Parse(R"({"js_api_lists": ["connect", "onConnect", "onMessage", "onAutoOpenStateChange",
                                                        "setAutoOpenState", "getAutoOpenState", "setVideoSettings"]})"));
}

std::set<Text> AppsThatOpen(Host& host) {
  std::vector<AutoOpenAppEntry> apps;
  Text requestId;
  host.service().GetAutoOpenAppsInfo(apps, requestId);
  std::set<Text> opening;
  for (const AutoOpenAppEntry& app : apps)
    if (app.openType == kAutoOpenAlways) opening.insert(app.appId);
  return opening;
}

void SetOpens(Host& host, const Text& appId, bool opens) {
  Text requestId;
  host.service().SetAutoOpenAppInfo(appId, opens ? kAutoOpenAlways : kAutoOpenOff, requestId);
}

// The main client keeps the user's settings. Each side sees the other's changes, and none is undone by the next.
TEST_F(TwoProcesses, TheUsersSettingsAreTheSameInBoth) {
  using Apps = std::set<Text>;
  StartMeeting([](Host& host) {
    Page page = OpenInMeeting(host, "app-1");
    EXPECT_EQ(Configure(page).error(), "");
    EXPECT_TRUE(Until([&] { return AppsThatOpen(host) == Apps{"app-1"}; }));
    EXPECT_EQ(page.Call("getAutoOpenState").result()["autoOpen"], true);
    SetOpens(host, "app-2", true);
    SetOpens(host, "app-3", true);
    EXPECT_TRUE(Until([&] { return AppsThatOpen(host) == (Apps{"app-2", "app-3"}); }));
    Text requestId;
    host.service().SetKeepAppsOpen(true, requestId);
    const Text asked = requestId;
    EXPECT_TRUE(Until([&] { return !host.ui->Calls(&IVexaServiceUISink::OnUserSettingResult).empty(); }));
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnUserSettingResult).front(),
              std::tuple(asked, Text("true"), uint32_t(kSettingKeepAppsOpen)));
  });
  AllowAll(*host);
  Page page = host->OpenApp("app-1");
  EXPECT_EQ(Configure(page).error(), "");
  EXPECT_EQ(page.Call("setAutoOpenState", Parse(R"({"autoOpen": true})")).error(), "");
  EXPECT_TRUE(Until([&] { return AppsThatOpen(*host) == (Apps{"app-1", "app-2", "app-3"}); }));
  EXPECT_EQ(page.Call("setAutoOpenState", Parse(R"({"autoOpen": false})")).error(), "");
  EXPECT_TRUE(EndMeeting());
  Text requestId;
  EXPECT_TRUE(host->service().GetKeepAppsOpen(requestId));
  EXPECT_EQ(AppsThatOpen(*host), (Apps{"app-2", "app-3"}));
}

TEST_F(TwoProcesses, AConsentAskedInOneIsCarriedOutInTheOther) {
  StartMeeting([](Host& host) {
    EXPECT_TRUE(Until([] { return (*platform::Meeting::Lock())[platform::MeetingPlace::Main].media.mirrored; }));
  });
  AllowAll(*host);
  Page page = host->OpenPage(), other = host->OpenPage({.appId = "app-2"});
  const Reply reply = page.Call("setVideoSettings", Parse(R"({"mirrorMyVideo": true})"));
  EXPECT_TRUE(Until([&] { return reply.arrived(); }));
  EXPECT_EQ(reply.error(), "");
  const auto prompts = host->ui->Calls(&IVexaServiceUISink::ShowJsCallConsent);
  ASSERT_EQ(prompts.size(), 1u);
  EXPECT_EQ(std::get<1>(prompts[0]).videoSettings, std::vector<uint32_t>{7});
  EXPECT_EQ(other.Answer(reply.id()).count(), 0u);
}

// Half a megabyte.
std::string LargeMessage(char letter) { return "{\"text\":\"" + std::string(500000, letter) + "\"}"; }

// An app of the meeting finds its other half in the main client, which opens for it. Both speak at once, and at length.
TEST_F(TwoProcesses, AnAppConnectsAndOutlivesTheMeeting) {
  const auto url = "https://app-1.example.com/index.html";
  StartMeeting([=](Host& host) {
    Page page = OpenInMeeting(host, "app-1");
    ShowPages(host, {{"app-1", url, 1, page.id()}});
    EXPECT_EQ(Configure(page).error(), "");
    EXPECT_EQ(page.Call("connect").error(), "");
    EXPECT_TRUE(Until([&] { return page.Events("onConnect").size() == 1; }));
    EXPECT_EQ(page.Events("onConnect").front()["action"], "success");
    EXPECT_TRUE(host.service().PostMessageToConnectApp("app-1", LargeMessage('m')));
    EXPECT_TRUE(Until([&] { return page.Events("onMessage").size() == 1; }));
    EXPECT_EQ(page.Events("onMessage").front()["payload"], Parse(LargeMessage('c')));
  });
  platform::WebView* view = platform::WebView::Create();
  Page page(view);
  host->ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
               [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
  ASSERT_TRUE(Until([&] { return page.url() == url; }));
  ShowPages(*host, {{"app-1", url, 0, page.id()}});
  EXPECT_EQ(Configure(page).error(), "");
  EXPECT_TRUE(host->service().IsAppConnected("app-1"));
  EXPECT_TRUE(host->service().PostMessageToConnectApp("app-1", LargeMessage('c')));
  EXPECT_TRUE(Until([&] { return page.Events("onMessage").size() == 1; }));
  EXPECT_EQ(page.Events("onMessage").front()["payload"], Parse(LargeMessage('m')));

  EXPECT_TRUE(EndMeeting());
  EXPECT_TRUE(host->service().IsAppConnected("app-1"));
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
}

}  // namespace
