// The smallest client, as docs/embedding.md describes it. It opens the launcher, and an app through the facade and, for the
// next user, through the door classes; in a meeting, a process of its own, the app's page talks to the one in the main
// client. It fails unless the pages' calls are answered, one of them with the user's consent, and an event reaches them.
//
//   smallest_client path/to/vExa.bundle
#include <dlfcn.h>
#include <json/json.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "host/HostInterfaces.h"
#include "host/Mainboard.h"
#include "platform/Control.h"
#include "platform/HostContext.h"
#include "platform/Objects.h"
#include "platform/PtApp.h"
#include "platform/WebServer.h"
#include "platform/WebViews.h"
#include "platform/meeting/Meeting.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/QXVExa.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/services/IVexaService.h"
#include "vExa/webservice/VexaContext.h"

using namespace quol_apps;
using namespace std::chrono_literals;

namespace {

const VexaUserRecord kUser{.launcherAppId = "launcher", .launcherHomeUrl = "https://launcher.example.com/"};

constexpr uint32_t kAppContext = 3502, kLauncherToken = 3510;  // requests to the marketplace

std::atomic<int> g_opened = 0;  // sinks and delegates are called on any thread

void Require(bool holds, const char* what) {
  if (holds) return;
  std::fprintf(stderr, "Not so: %s\n", what);
  std::_Exit(EXIT_FAILURE);
}

// Whoever calls RunOne is the platform's main thread.
void RunUntil(const std::function<bool()>& holds, const char* what) {
  const auto end = std::chrono::steady_clock::now() + 30s;
  while (!holds()) {
    Require(std::chrono::steady_clock::now() < end, what);
    platform::RunOne(10ms);
  }
}

// A marketplace that knows one app and allows it everything. Its token is a JSON web token that ends in the year 2100.
void AnswerAsMarketplace(const platform::WebRequest& request) {
  const char* body = R"({"result": true, "status": "authorized"})";
  if (request.Type() == kLauncherToken) body = R"({"launcher_app_token": "e30.eyJleHAiOjQxMDI0NDQ4MDB9.x"})";
  if (request.Type() == kAppContext)
    body = R"({"launch_mode": "launch", "auth_status": "authorized", "home_url": "https://notes.example.com/",
               "allowed_domain_list": ["notes.example.com"], "context": "signed",
               "app_token": "e30.eyJleHAiOjQxMDI0NDQ4MDB9.x"})";
  request.Reply({.body = body});
}

// The module in this process, from its start to its end.
class Module {
 public:
  explicit Module(const char* path) : mBundle(dlopen(path, RTLD_NOW | RTLD_LOCAL)) {
    Require(mBundle, mBundle ? "" : dlerror());
    mClient = reinterpret_cast<decltype(&InitModule)>(dlsym(mBundle, "InitModule"))();
    KorMQ_GetService()->AddModule(mClient);
    api = static_cast<IVexaModuleAPI*>(mClient->QueryInterface(kModuleInterface));
    Require(api && host::SendMainboardMessage(*mClient, host::kNotifyAfterInit) == 0, "the module starts");
  }
  ~Module() {
    Require(host::SendMainboardMessage(*mClient, host::kNotifyBeforeTerm) == 0, "the module ends");
    KorMQ_GetService()->RemoveModule(mClient->GetModuleName());
    Require(reinterpret_cast<decltype(&TermModule)>(dlsym(mBundle, "TermModule"))(mClient) == 0, "the module is gone");
  }
  Module(const Module&) = delete;

  IVexaModuleAPI* api;

 private:
  void* const mBundle;
  Kor::IKorMessageQueueClient* mClient;
};

// There is no browser engine here: a web view then has a page that records its scripts, and the client speaks for it.
class Page {
 public:
  explicit Page(const Text& webviewId) : mView(*platform::WebView::Find(webviewId)) {
    RunUntil([&] { return Recorded() && !Recorded()->Loads().empty(); }, "the page loads");
  }

  Json::Value Call(const std::string& api, const std::string& data = "{}") {
    mView.OnMessage(Text(R"({"jsCallId": ")" + api + R"(", "apiName": ")" + api + R"(", "data": )" + data + "}"));
    const Json::Value reply = Await([&](const Json::Value& message) { return message["data"]["jsCallId"] == api; }, api);
    Require(!reply.isMember("errorCode"), "the call succeeds");
    return reply["result"];
  }

  Json::Value Hear(const std::string& event) {
    return Await([&](const Json::Value& message) { return message["name"] == event; }, event);
  }

 private:
  std::shared_ptr<platform::RecordingPage> Recorded() const {
    return std::static_pointer_cast<platform::RecordingPage>(mView.GetPage());
  }

  // Waits for the reply or the event that `isWanted` picks, and gives its "data".
  Json::Value Await(const std::function<bool(const Json::Value&)>& isWanted, const std::string& what) {
    const std::string prefix = "window.quolSdk.native2js(";
    Json::Value data;
    const auto hasCome = [&] {
      for (const Text& script : Recorded()->TakeScripts()) {
        if (!script.Str().starts_with(prefix)) continue;
        std::istringstream(script.Str().substr(prefix.size())) >> mHeard.emplace_back();
      }
      const auto found = std::ranges::find_if(mHeard, [&](const Json::Value& each) { return isWanted(each["data"]); });
      if (found == mHeard.end()) return false;
      data = (*found)["data"]["data"];
      mHeard.erase(found);
      return true;
    };
    RunUntil(hasCome, what.c_str());
    std::printf("%s: %s", what.c_str(), data.toStyledString().c_str());
    return data;
  }

  platform::WebView& mView;
  std::vector<Json::Value> mHeard;  // and not asked for yet
};

void OpenTheLauncher(IVexaCommon& facade) {
  std::atomic<bool> isOpen = false;
  const std::shared_ptr<host::AppSink> sink = host::MakeAppSink();
  sink->On(&IVexaSink::OnLauncherOpen, [&](const Text&, const OpenLauncherResult& result) { isOpen = result.bSuccess; });
  platform::WebView* view = platform::WebView::Create();
  const Text webviewId = view->GetWebviewId();
  Require(facade.OpenAppLauncher(webviewId, {.purpose = kLauncherHome}, sink.get()), "the facade takes the launcher");
  RunUntil([&] { return isOpen.load(); }, "the launcher opens");
  facade.UpdateAppSink(webviewId, nullptr);
  view->Close();
}

void PlayThePage(IVexaService& service, const Text& webviewId) {
  Page page(webviewId);
  page.Call("config", R"({"js_api_lists": ["onThemeModeChange"]})");
  Require(page.Call("getRunningContext") == "inMainClient", "the page runs in the main client");
  page.Call("showNotification", R"({"type": "info", "title": "Notes", "message": "Hello"})");
  page.Call("qxShowConsentDialog", R"({"title": "Notes", "message": "Save?", "btnYes": "Yes", "btnNo": "No"})");

  service.TriggerJsEventOnThemeModeChange();
  Require(page.Hear("onThemeModeChange")["themeMode"] == "light", "the event tells the theme");
}

void OpenThroughTheFacade(IVexaCommon& facade, IVexaService& service) {
  const std::shared_ptr<host::AppSink> sink = host::MakeAppSink();
  sink->On(&IVexaSink::OnAppOpen, [](const Text&, const OpenAppResult& result) { g_opened += result.bSuccess; });
  platform::WebView* view = platform::WebView::Create();
  const Text webviewId = view->GetWebviewId();
  Require(facade.OpenApp(webviewId, {"notes", kOpenByHost, kMainClientEnv}, sink.get()), "the facade takes the open");
  PlayThePage(service, webviewId);
  facade.UpdateAppSink(webviewId, nullptr);
  view->Close();
}

// What the module has for the former user ends, its sinks included. His apps are closed already.
void ChangeUser(IVexaModuleAPI& api, host::ServiceUISink& ui) {
  api.SignOff();
  platform::MainClient::SetUserRecord(kMainClientEnv, kUser);
  platform::MainClient::Lock()->userId = "user-2";
  platform::MainClient::Lock()->userJid = "user-2@chat.example.com";
  platform::MainClient::Lock()->userName = "User Two";
  platform::MainClient::Lock()->userEmail = "user.two@example.com";
  platform::MainClient::Lock()->userAvatarPath = "";
  platform::MainClient::Lock()->settingsKey = "user-2";
  platform::WebServer::Lock()->accessKey = "key of user-2";
  api.GetPtService(true)->SetVexaUISink(&ui);
}

// Many events and calls find an app's page by the client's answer to this.
void ListPage(host::ServiceUISink& ui, platform::WebView* view, VExaRunningEnv env) {
  ui.On(&IVexaServiceUISink::GetAppInstanceList, [=](std::vector<VexaAppInstanceInfo>& apps) {
    apps.push_back({"notes", view->GetUrl(), env, view->GetWebviewId()});
  });
}

// The main client's half of a meeting, whose page asks for the app's page here.
void TalkToTheMeeting(IVexaService& service, host::ServiceUISink& ui, int socket) {
  platform::WebView* view = platform::WebView::Create();
  std::atomic<bool> isAskedFor = false;
  ui.On(&IVexaServiceUISink::PrepareOpenInWebview, [&](const Text&, const VexaContext&, Text& webviewId, Text&) {
    webviewId = view->GetWebviewId();
    isAskedFor = true;
  });
  ListPage(ui, view, kMainClientEnv);
  const auto line = platform::ProcessChannel::OverSocket(socket);
  line->SetReceiver([&](int32_t type, const Text& text) { service.OnConfMessageReceived(type, text); });
  platform::MainClient::Lock()->toConf = line;
  platform::MainClient::Lock()->meetingState = PtMeetingState::kInMeeting;
  service.OnMeetingStatusChanged(PtMeetingState::kInMeeting);

  RunUntil([&] { return isAskedFor.load(); }, "the meeting's page connects");
  Page page(view->GetWebviewId());
  page.Call("config", R"({"js_api_lists": ["onMessage"]})");
  Require(page.Hear("onMessage")["payload"]["text"] == "Hello", "the meeting's page says hello");
  page.Call("postMessage", R"({"text": "Hello to you"})");
  int status;
  Require(wait(&status) > 0 && status == EXIT_SUCCESS, "the meeting ends well");

  platform::MainClient::Lock()->meetingState = PtMeetingState::kNoMeeting;
  service.OnMeetingStatusChanged(PtMeetingState::kNoMeeting);
  service.ClearMeetingEnvAppStates();
  view->Close();
}

int RunMeeting(const char* bundle, int socket) {
  platform::SetProcessType(Kor::kMeetingProcess);
  platform::Meeting::Start();
  platform::Meeting::Lock()->Here().userRecord = std::make_shared<VexaUserRecord>(kUser);
  platform::Meeting::ConnectToMainClient(platform::ProcessChannel::OverSocket(socket));
  platform::WebServer::Lock()->answer = AnswerAsMarketplace;

  const std::shared_ptr<host::ServiceUISink> ui = host::MakeServiceUISink();
  const std::shared_ptr<host::AppSink> sink = host::MakeAppSink();
  const Module module(bundle);
  module.api->GetConfService(true)->SetVexaUISink(ui.get());
  platform::Meeting::Lock()->answerToken = [&](uint32_t requestNumber) {
    module.api->GetVexaCommonApi(true)->OnGetMyMeetingUserToken("token", 1, requestNumber);
  };

  platform::WebView* view = platform::WebView::Create();
  ListPage(*ui, view, kMeetingEnv);
  const OpenAppParam notes{"notes", kOpenByHost, kMeetingEnv};
  Require(module.api->GetVexaCommon()->OpenApp(view->GetWebviewId(), notes, sink.get()), "the meeting takes the open");
  Page page(view->GetWebviewId());
  page.Call("config", R"({"js_api_lists": ["onConnect", "onMessage"]})");
  page.Call("connect");
  Require(page.Hear("onConnect")["action"] == "success", "the pages are connected");
  page.Call("postMessage", R"({"text": "Hello"})");
  Require(page.Hear("onMessage")["payload"]["text"] == "Hello to you", "the main client's page answers");
  view->Close();
  return EXIT_SUCCESS;
}

}  // namespace

@interface AppDelegate : NSObject <QXVExaDelegate>
@end

@implementation AppDelegate
- (void)onAppOpen:(QXVExaOpenAppResult*)result {
  if ([result bSuccess]) ++g_opened;
}
@end

static void OpenThroughTheDoor(IVexaService& service) {
  const platform::AutoreleasePool pool;
  QXVExaConfiguration* configuration = [[NSClassFromString(@"QXVExaConfiguration") new] autorelease];
  [configuration setAppId:@"notes"];
  [configuration setAppRunningEnv:kMainClientEnv];
  QXVExa* app = [NSClassFromString(@"QXVExa") alloc];
  app = [[app initWithConfiguration:configuration] autorelease];
  [app configDelegate:[[AppDelegate new] autorelease]];
  [app openApp:nil];
  PlayThePage(service, platform::ToText([app webViewId]));
  [app cleanUp];
}

static int RunMainClient(const char* bundle, int socket) {
  platform::SetProcessType(Kor::kMainClientProcess);
  platform::MainClient::SetUserRecord(kMainClientEnv, kUser);
  // No meeting yet: what is sent there fails at once.
  platform::MainClient::Lock()->toConf = platform::ProcessChannel::MakePair().first;
  platform::WebServer::Lock()->answer = AnswerAsMarketplace;
  platform::WebServer::Lock()->accessKey = "key";  // with which the launcher signs in
  platform::WebServer::Lock()->accessKeyExpiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(3600);

  const std::shared_ptr<host::ServiceUISink> ui = host::MakeServiceUISink();
  std::atomic<int> notifications = 0, consents = 0;
  const Module module(bundle);
  IVexaService& service = *module.api->GetPtService(true);
  ui->On(&IVexaServiceUISink::ShowNotification, [&](const VexaNotificationInfo& news) {
    if (news.message == "Hello") ++notifications;
  });
  ui->On(&IVexaServiceUISink::ShowJsCallConsent, [&](const Text& requestId, const JsCallConsentRequest& request) {
    ++consents;
    platform::Post([=, &service] { service.OnJsSdkCallConsentResultFromUI(requestId, JsError::Ok, request); });
  });
  service.SetVexaUISink(ui.get());

  OpenTheLauncher(*module.api->GetVexaCommon());
  OpenThroughTheFacade(*module.api->GetVexaCommon(), service);
  ChangeUser(*module.api, *ui);
  OpenThroughTheDoor(service);
  const auto tokens = std::ranges::count(platform::WebServer::Lock()->requests, kLauncherToken, &platform::WebRequest::Type);
  Require(tokens == 2, "each user has a token of his own");
  Require(g_opened == 2 && notifications == 2 && consents == 2, "the client hears of each open, notification and consent");
  TalkToTheMeeting(service, *ui, socket);
  return EXIT_SUCCESS;
}

int main(int argc, char** argv) {
  Require(argc == 2, "the argument is the bundle's path");
  int ends[2];
  Require(socketpair(AF_UNIX, SOCK_STREAM, 0, ends) == 0, "the processes have a line");
  const bool isMeeting = fork() == 0;  // before there are threads
  close(ends[isMeeting]);
  return isMeeting ? RunMeeting(argv[1], ends[1 - isMeeting]) : RunMainClient(argv[1], ends[1 - isMeeting]);
}
