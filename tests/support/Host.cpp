/*
 * Puts the module into a simulated client and drives it from the test's thread. The constructor
 * fills the marketplace and the user's records, starts the module, joins it to the message queue
 * and gives its service a user interface. Pages then reach the module through one Router each, and
 * the test's own APIs through handlers that wrap functions. Operations that need the module to
 * react run the client until it is idle. The destructor lets pending work finish before it takes
 * the module down.
 */
#include "tests/support/Host.h"

#include <dlfcn.h>

#include <stdexcept>

#include "platform/PtApp.h"
#include "platform/meeting/Meeting.h"

namespace tests {
namespace {

// Lets a plain function serve as an API handler. The registry gets a bare pointer, so Host keeps
// the object in mHandlers.
class FunctionHandler final : public quol_apps::IVexaJSHandler {
 public:
  explicit FunctionHandler(Host::Api api) : mApi(std::move(api)) {}
  void OnCallJsSdkApi(const Text& requestId, const quol_apps::JsApiCallInfo& call) override {
    // An empty function comes from RegisterSilentApi. Calling it would throw
    // std::bad_function_call; skipping it leaves the request unanswered.
    if (mApi) mApi(requestId, call);
  }

 private:
  Host::Api mApi;
};

// Function is a function type, not a pointer: int(Kor::IKorMessageQueueClient*) yields a pointer
// to TermModule.
template <class Function>
Function* Find(void* bundle, const char* name) {
  void* found = dlsym(bundle, name);
  if (!found) throw std::runtime_error(std::string("the bundle has no ") + name);
  return reinterpret_cast<Function*>(found);
}

}  // namespace

// Hands the messages of a web view of the client's own to the module.
class Host::Router final : public ITolvaWebViewInstSink {
 public:
  // A message brings no environment with it, so each page has a router that remembers the one it
  // was opened with.
  Router(Host& host, quol_apps::VExaRunningEnv env) : mHost(host), mEnv(env) {}
  void OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) override {
    handled = mHost.apps().HandleNonAppWebMessage(webview->GetWebviewId(), message, mEnv);
  }

 private:
  Host& mHost;
  const quol_apps::VExaRunningEnv mEnv;
};

Host::Host(HostOptions options) {
  for (const Text id : {"app-1", "app-2", "launcher"}) {
    // "app-1" gives the host app-1.example.com, which is both the home page's host and the app's
    // one allowed domain.
    const Text host = id + ".example.com";
    marketplace.Add({.id = id, .name = id, .homeUrl = "https://" + host + "/index.html", .domains = {host}});
  }
  quol_apps::VexaUserRecord user;
  user.launcherAppId = "launcher";
  user.launcherHomeUrl = "https://launcher.example.com/index.html";
  // Pages run in environment 0 by default and in 1 when opened for a meeting, so both need the
  // record.
  for (const int env : {0, 1}) platform::MainClient::SetUserRecord(env, user);
  if (options.process == Kor::kMeetingProcess) {
    platform::Meeting::Start();
    (*platform::Meeting::Lock())[platform::MeetingPlace::Main].userRecord =
        std::make_shared<quol_apps::VexaUserRecord>(user);
  }
  platform::SetProcessType(options.process);
  if (options.bundle) {
    // RTLD_NOW makes an unresolved function fail here and not at its first call; RTLD_LOCAL keeps
    // the bundle's symbols from serving libraries loaded later.
    mBundle = dlopen(VEXA_BUNDLE, RTLD_NOW | RTLD_LOCAL);
    if (!mBundle) throw std::runtime_error(dlerror());
    mClient = Find<Kor::IKorMessageQueueClient*()>(mBundle, "InitModule")();
    mTerm = Find<int(Kor::IKorMessageQueueClient*)>(mBundle, "TermModule");
  } else {
    mClient = InitModule();
    mTerm = TermModule;
  }
  mApi = static_cast<quol_apps::IVexaModuleAPI*>(mClient->QueryInterface(quol_apps::kModuleInterface));
  KorMQ_GetService()->AddModule(mClient);
  mService = options.process == Kor::kMeetingProcess ? mApi->GetConfService(true) : mApi->GetPtService(true);
  mService->SetVexaUISink(ui.get());
}

// The queue asks the client for its name, so removal has to come before mTerm. Sinks, routers and
// handlers are members and outlive this body.
Host::~Host() {
  Run();
  AnnounceEnd();
  Run();  // whoever still waited hears that it is over
  KorMQ_GetService()->RemoveModule(mClient->GetModuleName());
  mTerm(mClient);
}

Page Host::OpenPage(const PageOptions& options) {
  platform::WebView* view = platform::WebView::Create({.url = options.url, .type = options.type});
  view->SetHybridApp(0, {.appId = options.appId, .loadKind = 2, .configuredNames = options.apis});
  mRouters.push_back(std::make_unique<Router>(*this, options.env));
  view->AddWebViewInstSink(mRouters.back().get());
  Run();
  return Page(view);
}

Page Host::OpenApp(const quol_apps::OpenAppParam& param) {
  platform::WebView* view = platform::WebView::Create();
  Run();
  apps().OpenApp(view->GetWebviewId(), param, sink.get());
  Run();
  return Page(view);
}

Page Host::OpenAppInMeeting(const Text& appId, quol_apps::VExaRunningEnv env) {
  const Page page = OpenApp(appId, env);
  AnswerTokenRequests(*this);
  return page;
}

// An answer can lead to new requests, so this repeats until a run leaves none. With requests 7 and
// 8, both are answered, and the next empty list ends the loop. The list is swapped out in one
// statement, so the lock is released before the module is called.
void AnswerTokenRequests(Host& host) {
  for (;;) {
    host.Run();
    const std::vector<uint32_t> requests = std::exchange(platform::Meeting::Lock()->tokenRequests, {});
    if (requests.empty()) return;
    for (const uint32_t number : requests) host.core().OnGetMyMeetingUserToken("meeting-token", 1, number);
  }
}

// The stored function refers to the host, which must therefore outlive any request that can still
// reach it.
void AnswerTokensAtOnce(Host& host) {
  platform::Meeting::Lock()->answerToken = [&host](uint32_t number) {
    host.core().OnGetMyMeetingUserToken("token", 1, number);
  };
}

void Host::RegisterApi(const Text& module, const Text& name, Api api) {
  mHandlers.push_back(std::make_unique<FunctionHandler>(std::move(api)));
  registry().RegisterJSApiHandler(module, name, mHandlers.back().get());
}

void Host::RegisterSilentApi(const Text& module, const Text& name) { RegisterApi(module, name, nullptr); }

void Host::Answer(const Text& requestId, int32_t code, const Text& result, const Text& extraErrMsg) {
  registry().SetJsSdkCallResult(requestId, {code, result, extraErrMsg});
}

// The first run lets queued work act at the old time, before the clock moves; the second handles
// what has become due.
void Host::Advance(int64_t milliseconds) {
  Run();
  platform::Advance(Kor::TimeDelta::FromMilliseconds(milliseconds));
  Run();
}

// Does not run the client first, so call Run() when the line may still be on its way.
bool Host::Logged(const std::string& text) const {
  for (const std::string& line : platform::Logs::Lines())
    if (line.find(text) != std::string::npos) return true;
  return false;
}

}  // namespace tests
