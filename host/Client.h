// One process of the client: the module that it loads, the pages that it shows, and the user's answers.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <map>

#include "host/BrowserPage.h"
#include "host/HostInterfaces.h"
#include "host/Marketplace.h"
#include "platform/Locked.h"
#include "platform/MessageQueue.h"
#include "platform/WebViews.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/core/RunningApps.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/services/IVexaService.h"

namespace host {

class Client {
 public:
  // `folder` holds marketplace/ and sites/. The module lies beside the program.
  Client(int process, const Text& folder);
  ~Client();  // tells the module that the client ends, then unloads it
  Client(const Client&) = delete;

  void OpenLauncher(GtkBox* place);
  void OpenApp(const quol_apps::OpenAppParam& param);  // in a tab of its own
  void CloseApp(const Text& webviewId);
  void AnswerMeetingToken(uint32_t requestNumber);

  // Carries out what the user has allowed an app; false when this process of the client cannot.
  std::function<bool(const quol_apps::JsCallConsentRequest&)> perform;

  GtkNotebook* Tabs() const { return tabs_; }
  GtkLabel* Status() const { return status_; }
  quol_apps::IVexaService& Service() { return *service_; }
  // The page of an app, if it is open.
  std::shared_ptr<BrowserPage> FindPage(const Text& appId);

 private:
  struct Shown {
    quol_apps::VexaAppInstanceInfo app;
    GtkBox* place = nullptr;  // none: a tab
    GtkWidget* widget = nullptr;  // only to be compared
    bool visible = false;
  };

  static std::shared_ptr<BrowserPage> PageOf(const Text& webviewId);
  void Load();
  void ServeModule();
  void RenewAccessKey();
  platform::WebView* NewWebView(const Text& appId, quol_apps::VExaRunningEnv env, GtkBox* place);
  std::unique_ptr<platform::Page> MakePage(platform::PageHost& host, const TolvaWebViewCreateParam& param);
  static void OnSwitch(GtkNotebook*, GtkWidget* widget, guint, Client* client);
  void AskUser(const Text& requestId, const quol_apps::JsCallConsentRequest& request);
  void Say(const Text& text);

  const quol_apps::VExaRunningEnv env_;
  const Text folder_;
  Marketplace marketplace_;
  const std::shared_ptr<ServiceUISink> ui_ = MakeServiceUISink();
  const std::shared_ptr<AppSink> sink_ = MakeAppSink();
  platform::Locked<std::map<Text, Shown>> shown_;  // by web view
  GtkNotebook* tabs_;
  GtkLabel* status_;

  Kor::IKorMessageQueueClient* module_ = nullptr;
  int (*term_)(Kor::IKorMessageQueueClient*) = nullptr;
  quol_apps::IVexaModuleAPI* api_ = nullptr;
  quol_apps::IVexaService* service_ = nullptr;
};

}  // namespace host
