// A client for tests. It loads the module through InitModule, opens pages, and plays everybody that the module talks to.
//
// The test's own thread is the client's main thread; it runs whenever a test asks for something. The clock stands still
// until a test moves it. More of the client is set through platform/: MainClient, Meeting, WebServer, WebViewSettings.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "host/HostInterfaces.h"
#include "host/Mainboard.h"
#include "host/Marketplace.h"
#include "platform/Control.h"
#include "platform/HostContext.h"
#include "platform/Log.h"
#include "platform/MessageQueue.h"
#include "tests/support/Page.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/core/IVexaJSRegister.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/jssdk/IVexaJSHandler.h"
#include "vExa/services/IVexaService.h"

namespace tests {

// For tests that call what only the module itself calls.
template <class Work>
decltype(auto) WithLock(Work&& work) {
  const quol_apps::ModuleLock::Hold hold;
  return work();
}

struct HostOptions {
  int process = Kor::kMainClientProcess;  // in the meeting's process a meeting has started, with me alone in it
  bool bundle = false;                    // load the bundle, not the objects that are linked into the tests
};

struct PageOptions {
  Text appId = "app-1";
  quol_apps::VExaRunningEnv env = 0;
  Text url = "https://app.example.com/index.html";
  std::set<Text> apis = {"*"};  // what the app may use, without the marketplace being asked
  int32_t type = kWebViewApp;
};

struct FreshClient {
  FreshClient() { platform::Reset(); }
};

class Host : FreshClient {
 public:
  explicit Host(HostOptions options = {});
  ~Host();  // as a client ends: the module is told, then unloaded
  Host(const Host&) = delete;

  // A page in a web view of the client's own. The web view holds the app's record, so calls need no marketplace.
  Page OpenPage(const PageOptions& options = {});

  // A page of an app of the marketplace, opened as the client opens apps. Its result goes to `sink`.
  Page OpenApp(const quol_apps::OpenAppParam& param);
  Page OpenApp(const Text& appId, quol_apps::VExaRunningEnv env = 0) { return OpenApp({appId, 0, env}); }

  // The same, with the user's meeting token for every request that needs it.
  Page OpenAppInMeeting(const Text& appId, quol_apps::VExaRunningEnv env = 1);

  // Serves an API of a module name of the client's own.
  using Api = std::function<void(const Text& requestId, const quol_apps::JsApiCallInfo& call)>;
  void RegisterApi(const Text& module, const Text& name, Api api);
  void RegisterSilentApi(const Text& module, const Text& name);  // its calls wait for ever
  void Answer(const Text& requestId, int32_t code, const Text& result = {}, const Text& extraErrMsg = {});

  void Run() { platform::WaitUntilIdle(); }  // lets everybody do all that is due
  void Advance(int64_t milliseconds);

  quol_apps::IVexaModuleAPI& module() { return *mApi; }
  quol_apps::IVexaCommon& apps() { return *mApi->GetVexaCommon(); }
  quol_apps::IVexaCommonInterface& core() { return *mApi->GetVexaCommonApi(true); }
  quol_apps::IVexaJSRegister& registry() { return *mApi->GetJsSdkHandlerRegister(); }
  quol_apps::IVexaService& service() { return *mService; }  // the main client's or the meeting's, with `ui` behind it
  Kor::IKorMessageQueueClient& client() { return *mClient; }

  // 0 when the module took it.
  int Send(const host::MainboardMessage& message) { return host::SendMainboardMessage(*mClient, message); }
  int AnnounceEnd() { return Send(host::kNotifyBeforeTerm); }

  bool Logged(const std::string& text) const;

  // Knows "app-1", "app-2" and the "launcher", each at home on its own host: https://app-1.example.com/index.html.
  host::Marketplace marketplace;

  // The user interface behind the service helper, and the one that opens apps.
  const std::shared_ptr<host::ServiceUISink> ui = host::MakeServiceUISink();
  const std::shared_ptr<host::AppSink> sink = host::MakeAppSink();

 private:
  class Router;

  void* mBundle = nullptr;
  Kor::IKorMessageQueueClient* mClient = nullptr;
  int (*mTerm)(Kor::IKorMessageQueueClient*) = nullptr;
  quol_apps::IVexaModuleAPI* mApi = nullptr;
  quol_apps::IVexaService* mService = nullptr;
  std::vector<std::unique_ptr<Router>> mRouters;
  std::vector<std::unique_ptr<quol_apps::IVexaJSHandler>> mHandlers;
};

// The client gives the module the tokens that it asks the meeting for.
void AnswerTokenRequests(Host& host);
// From now on the meeting has each of them at hand.
void AnswerTokensAtOnce(Host& host);

}  // namespace tests
