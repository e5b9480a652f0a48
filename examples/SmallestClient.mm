// The smallest client, as docs/embedding.md describes it: it opens an app through the facade and through the door classes,
// and fails unless the page's calls are answered, one of them with the user's consent, and an event reaches it.
//
//   smallest_client path/to/vExa.bundle
#include <dlfcn.h>
#include <json/json.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <sstream>
#include <string>

#include "host/HostInterfaces.h"
#include "host/Mainboard.h"
#include "platform/Control.h"
#include "platform/HostContext.h"
#include "platform/Objects.h"
#include "platform/PtApp.h"
#include "platform/WebServer.h"
#include "platform/WebViews.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/QXVExa.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/services/IVexaService.h"

using namespace quol_apps;
using namespace std::chrono_literals;

namespace {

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
  enum { kAppContext = 3502, kLauncherToken = 3510 };
  const char* body = R"({"result": true, "status": "authorized"})";
  if (request.Type() == kLauncherToken) body = R"({"launcher_app_token": "e30.eyJleHAiOjQxMDI0NDQ4MDB9.x"})";
  if (request.Type() == kAppContext)
    body = R"({"launch_mode": "launch", "auth_status": "authorized", "home_url": "https://notes.example.com/",
               "allowed_domain_list": ["notes.example.com"], "context": "signed",
               "app_token": "e30.eyJleHAiOjQxMDI0NDQ4MDB9.x"})";
  request.Reply({.body = body});
}

// There is no browser engine here: a web view then has a page that records its scripts, and the client speaks for it.
std::shared_ptr<platform::RecordingPage> PageOf(platform::WebView& view) {
  return std::static_pointer_cast<platform::RecordingPage>(view.GetPage());
}

// Waits for the reply or the event that `isWanted` picks, and gives its "data".
Json::Value Await(platform::WebView& view, const std::function<bool(const Json::Value&)>& isWanted, const char* what) {
  Json::Value data;
  const auto hasCome = [&] {
    const std::string prefix = "window.quolSdk.native2js(";
    for (const Text& script : PageOf(view)->TakeScripts()) {
      if (!script.Str().starts_with(prefix)) continue;
      Json::Value message;
      std::istringstream(script.Str().substr(prefix.size())) >> message;
      if (isWanted(message["data"])) data = message["data"]["data"];
    }
    return !data.isNull();
  };
  RunUntil(hasCome, what);
  std::printf("%s", data.toStyledString().c_str());
  return data;
}

Json::Value Call(platform::WebView& view, const std::string& api, const std::string& data) {
  view.OnMessage(Text(R"({"jsCallId": ")" + api + R"(", "apiName": ")" + api + R"(", "data": )" + data + "}"));
  const auto isReply = [&](const Json::Value& message) { return message["data"]["jsCallId"] == api; };
  const Json::Value reply = Await(view, isReply, "the call is answered");
  Require(!reply.isMember("errorCode"), "the call succeeds");
  return reply["result"];
}

void PlayThePage(IVexaService& service, const Text& webviewId) {
  platform::WebView& view = *platform::WebView::Find(webviewId);
  RunUntil([&] { return PageOf(view) && !PageOf(view)->Loads().empty(); }, "the page loads");
  Call(view, "config",
       R"({"js_api_lists": ["getRunningContext", "showNotification", "qxShowConsentDialog", "onThemeModeChange"]})");
  Require(Call(view, "getRunningContext", "{}") == "inMainClient", "the page runs in the main client");
  Call(view, "showNotification", R"({"type": "info", "title": "Notes", "message": "Hello"})");
  Call(view, "qxShowConsentDialog", R"({"title": "Notes", "message": "Save?", "btnYes": "Yes", "btnNo": "No"})");

  service.TriggerJsEventOnThemeModeChange();
  const auto isEvent = [](const Json::Value& message) { return message["name"] == "onThemeModeChange"; };
  Require(Await(view, isEvent, "the event arrives")["themeMode"] == "light", "the event tells the theme");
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

int main(int argc, char** argv) {
  Require(argc == 2, "the argument is the bundle's path");
  platform::SetProcessType(Kor::kMainClientProcess);
  platform::MainClient::SetUserRecord(kMainClientEnv, {.launcherAppId = "launcher"});
  platform::WebServer::Lock()->answer = AnswerAsMarketplace;

  void* bundle = dlopen(argv[1], RTLD_NOW | RTLD_LOCAL);
  Require(bundle, bundle ? "" : dlerror());
  Kor::IKorMessageQueueClient* module = reinterpret_cast<decltype(&InitModule)>(dlsym(bundle, "InitModule"))();
  KorMQ_GetService()->AddModule(module);
  auto* api = static_cast<IVexaModuleAPI*>(module->QueryInterface(kModuleInterface));
  Require(api && host::SendMainboardMessage(*module, host::kNotifyAfterInit) == 0, "the module starts");

  IVexaService& service = *api->GetPtService(true);
  std::atomic<int> notifications = 0, consents = 0;
  const std::shared_ptr<host::ServiceUISink> ui = host::MakeServiceUISink();
  ui->On(&IVexaServiceUISink::ShowNotification, [&](const VexaNotificationInfo& news) {
    if (news.message == "Hello") ++notifications;
  });
  ui->On(&IVexaServiceUISink::ShowJsCallConsent, [&](const Text& requestId, const JsCallConsentRequest& request) {
    ++consents;
    platform::Post([=, &service] { service.OnJsSdkCallConsentResultFromUI(requestId, JsError::Ok, request); });
  });
  service.SetVexaUISink(ui.get());

  OpenThroughTheFacade(*api->GetVexaCommon(), service);
  OpenThroughTheDoor(service);
  Require(g_opened == 2 && notifications == 2 && consents == 2, "the client hears of each open, notification and consent");

  Require(host::SendMainboardMessage(*module, host::kNotifyBeforeTerm) == 0, "the module ends");
  KorMQ_GetService()->RemoveModule(module->GetModuleName());
  return reinterpret_cast<decltype(&TermModule)>(dlsym(bundle, "TermModule"))(module);
}
