#include "host/Client.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "host/Mainboard.h"
#include "platform/Control.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/core/VexaModuleClient.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/jssdk/ConsentRequest.h"

namespace host {
namespace {

using namespace quol_apps;

constexpr int32_t kFailed = 10001;
constexpr int32_t kDeclined = 10017;

// What the user is asked about an app.
std::string Question(const JsCallConsentRequest& request) {
  const std::string app = request.appName.IsEmpty() ? request.appId.Str() : request.appName.Str();
  switch (request.consentItem) {
    case ConsentItem::MuteMyAudio: return app + " wants to mute you.";
    case ConsentItem::UnmuteMyAudio: return app + " wants to unmute you.";
    case ConsentItem::StartMyVideo: return app + " wants to start your video.";
    case ConsentItem::StopMyVideo: return app + " wants to stop your video.";
    case ConsentItem::SetMeetingView: return app + " wants to change your view of the meeting.";
    case ConsentItem::ScreenName: return app + " wants to call you " + request.screenName.Str() + ".";
    case ConsentItem::OpenUrl: return app + " wants to open " + request.url.Str();
    default:
      return app + " asks for your consent to action " + std::to_string(static_cast<uint32_t>(request.consentItem)) + ".";
  }
}

void* Symbol(void* bundle, const char* name) {
  void* found = bundle ? dlsym(bundle, name) : nullptr;
  if (!found) std::fprintf(stderr, "%s\n", dlerror()), std::exit(1);
  return found;
}

}  // namespace

Client::Client(int process, const Text& folder)
    : env_(process == Kor::kMeetingProcess ? 1 : 0),
      folder_(folder),
      tabs_(GTK_NOTEBOOK(gtk_notebook_new())),
      status_(GTK_LABEL(gtk_label_new("Ready"))) {
  platform::SetProcessType(process);
  platform::SetMultiProcess(true);
  platform::WebViewSettings settings;
  g_signal_connect(tabs_, "switch-page", G_CALLBACK(OnSwitch), this);
  settings.makePage = [this](platform::PageHost& host, const TolvaWebViewCreateParam& param) {
    return MakePage(host, param);
  };
  platform::SetWebViewSettings(settings);
  marketplace_.AddFolder(folder + "/marketplace");
  Load();
  ServeModule();
  RenewAccessKey();
}

Client::~Client() {
  SendMainboardMessage(*module_, kNotifyBeforeTerm);
  KorMQ_GetService()->RemoveModule(module_->GetModuleName());
  term_(module_);
  // A page that hangs would outlive the client for a while.
  for (const auto& [webviewId, entry] : shown_.Copy())
    if (const std::shared_ptr<BrowserPage> page = PageOf(webviewId)) webkit_web_view_terminate_web_process(page->View());
}

void Client::Load() {
  const std::string bundle = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vExa.bundle";
  void* loaded = dlopen(bundle.c_str(), RTLD_NOW | RTLD_LOCAL);
  module_ = reinterpret_cast<Kor::IKorMessageQueueClient* (*)()>(Symbol(loaded, "InitModule"))();
  term_ = reinterpret_cast<int (*)(Kor::IKorMessageQueueClient*)>(Symbol(loaded, "TermModule"));
  KorMQ_GetService()->AddModule(module_);
  api_ = static_cast<IVexaModuleAPI*>(module_->QueryInterface(kModuleInterface));
  SendMainboardMessage(*module_, kNotifyAfterInit);
  service_ = env_ == 1 ? api_->GetConfService(true) : api_->GetPtService(true);
}

// The key with which the user's own pages sign in; it lasts for an hour.
void Client::RenewAccessKey() {
  const auto server = platform::WebServer::Lock();
  server->accessKey = Kor::KorGUID().ToText();
  server->accessKeyExpiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(3600);
  server->refreshAccessKey = [this](bool) {
    service_->OnRefreshingWUX();
    RenewAccessKey();
    service_->OnRefreshWUX(0);
  };
}

// The module calls on any thread; whatever touches a window is done on the main one.
void Client::ServeModule() {
  ui_->On(&IVexaServiceUISink::ShowJsCallConsent, [this](const Text& requestId, const JsCallConsentRequest& request) {
    platform::Post([=, this] { AskUser(requestId, request); });
  });
  ui_->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& requestId, uint32_t, const JsCallConsentRequest& request) {
    platform::Post([=, this] {
      const bool done = perform && perform(request);
      service_->OnJsSdkCallReturnFromUI(requestId, done ? 0 : kFailed, {},
                                        {.action = static_cast<uint32_t>(request.consentItem)});
    });
  });
  ui_->On(&IVexaServiceUISink::DoOpenAppAction, [this](const Text& requestId, const J2COpenAppParam& param) {
    platform::Post([=, this] {
      if (param.action == 1) OpenApp({param.appId, param.openPurpose, env_});
      service_->OnJsSdkCallReturnFromUI(requestId, 0, {}, {});
    });
  });
  ui_->On(&IVexaServiceUISink::GetAppInstanceList, [this](std::vector<VexaAppInstanceInfo>& instances) {
    const auto shown = shown_.Lock();
    for (const auto& [webviewId, entry] : *shown)
      if (platform::WebView::Find(webviewId)) instances.push_back(entry.app);
  });
  ui_->On(&IVexaServiceUISink::GetAppLaunchMode, [](const Text&, int32_t& mode) { mode = -1; });
  ui_->On(&IVexaServiceUISink::CloseWebview,
          [this](const Text& webviewId, const J2CAPIInfo&, uint32_t) { CloseApp(webviewId); });
  sink_->On(&IVexaSink::OnJ2cCloseApp, [this](const Text& webviewId, bool& handled) {
    handled = true;
    CloseApp(webviewId);
    return 0;
  });
  sink_->On(&IVexaSink::OnAppOpen, [this](const Text&, const OpenAppResult& result) {
    platform::Post([=, this] { Say(result.appName + (result.bSuccess == 1 ? " is open" : " could not be opened")); });
  });
  service_->SetVexaUISink(ui_.get());
}

void Client::Say(const Text& text) { gtk_label_set_text(status_, text.c_str()); }

void Client::AskUser(const Text& requestId, const JsCallConsentRequest& request) {
  struct Asked {
    IVexaService* service;
    Text requestId;
    JsCallConsentRequest request;
  };
  GtkWidget* dialog = gtk_message_dialog_new(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(tabs_))), GTK_DIALOG_MODAL,
                                             GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "%s", Question(request).c_str());
  gtk_dialog_add_buttons(GTK_DIALOG(dialog), "Decline", GTK_RESPONSE_REJECT, "Allow", GTK_RESPONSE_ACCEPT, nullptr);
  const auto answer = +[](GtkDialog* dialog, int response, Asked* asked) {
    asked->service->OnJsSdkCallConsentResultFromUI(asked->requestId, response == GTK_RESPONSE_ACCEPT ? 0 : kDeclined,
                                                   asked->request);
    gtk_widget_destroy(GTK_WIDGET(dialog));
    delete asked;
  };
  g_signal_connect(dialog, "response", G_CALLBACK(answer), (new Asked{service_, requestId, request}));
  gtk_widget_show_all(dialog);
}

platform::WebView* Client::NewWebView(const Text& appId, VExaRunningEnv env, GtkBox* place) {
  platform::WebView* view = platform::WebView::Create({.scriptBridgeName = "jsOCHelper"});
  const Text id = view->GetWebviewId();
  (*shown_.Lock())[id] = {{.appId = appId, .runningEnv = env, .webviewId = id}, place};
  return view;
}

// The page of the tab that is left hears of it, and falls silent.
void Client::OnSwitch(GtkNotebook*, GtkWidget* widget, guint, Client* client) {
  std::vector<std::pair<platform::WebView*, bool>> changes;
  {
    const auto shown = client->shown_.Lock();
    for (auto& [webviewId, entry] : *shown) {
      const bool visible = entry.widget == widget;
      if (entry.place || std::exchange(entry.visible, visible) == visible) continue;
      changes.emplace_back(platform::WebView::Find(webviewId), visible);
    }
  }
  IVexaCommonInterface& core = *client->api_->GetVexaCommonApi(true);
  for (const auto& [view, visible] : changes) {
    if (!view) continue;
    view->SetVisible(visible);
    Text checkForSound, function;
    if (!visible && core.GetCheckHasSoundScript(checkForSound, function))
      view->ExecuteScript(checkForSound + "\nif (" + function + "()) " + core.GetPauseMediaScript());
  }
}

std::unique_ptr<platform::Page> Client::MakePage(platform::PageHost& host, const TolvaWebViewCreateParam& param) {
  auto page = std::make_unique<BrowserPage>(host, param, folder_ + "/sites");
  Text title = "Page";
  GtkBox* place = nullptr;
  {
    const auto shown = shown_.Lock();
    // The web view made itself known before its page is made.
    const auto found = shown->find(static_cast<platform::WebView&>(host).GetWebviewId());
    if (found != shown->end()) {
      title = found->second.app.appId;
      place = found->second.place;
      found->second.widget = page->Widget();
    }
  }
  gtk_widget_show_all(page->Widget());
  if (place) {
    gtk_box_pack_start(place, page->Widget(), TRUE, TRUE, 0);
  } else {
    const int tab = gtk_notebook_append_page(tabs_, page->Widget(), gtk_label_new(title.c_str()));
    gtk_notebook_set_current_page(tabs_, tab);
  }
  return page;
}

void Client::OpenLauncher(GtkBox* place) {
  const Text webviewId = NewWebView("launcher", env_, place)->GetWebviewId();
  api_->GetVexaCommon()->OpenAppLauncher(webviewId, {.runningEnv = env_, .purpose = kLauncherHome}, sink_.get());
}

void Client::OpenApp(const OpenAppParam& param) {
  const Text webviewId = NewWebView(param.appId, param.runningEnv, nullptr)->GetWebviewId();
  if (!api_->GetVexaCommon()->OpenApp(webviewId, param, sink_.get())) CloseApp(webviewId);
}

void Client::AnswerMeetingToken(uint32_t requestNumber) {
  api_->GetVexaCommonApi(true)->OnGetMyMeetingUserToken(Kor::KorGUID().ToText(), 0, requestNumber);
}

void Client::CloseApp(const Text& webviewId) {
  shown_.Lock()->erase(webviewId);
  if (platform::WebView* view = platform::WebView::Find(webviewId)) view->Close();
}

std::shared_ptr<BrowserPage> Client::PageOf(const Text& webviewId) {
  platform::WebView* view = platform::WebView::Find(webviewId);
  return view ? std::static_pointer_cast<BrowserPage>(view->GetPage()) : nullptr;
}

std::shared_ptr<BrowserPage> Client::FindPage(const Text& appId) {
  const auto shown = shown_.Lock();
  for (const auto& [webviewId, entry] : *shown)
    if (std::shared_ptr<BrowserPage> page = PageOf(webviewId); page && entry.app.appId == appId) return page;
  return nullptr;
}

}  // namespace host
