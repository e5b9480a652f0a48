// One process of the client: the module that it loads, the pages that it shows, and the user's answers.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <map>
#include <memory>

#include "host/AppTab.h"
#include "host/BrowserPage.h"
#include "host/HostInterfaces.h"
#include "host/Marketplace.h"
#include "platform/Locked.h"
#include "platform/MessageQueue.h"
#include "platform/UserRecord.h"
#include "platform/WebViews.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/services/IVexaService.h"

namespace host {

class Client final : private AppTab::Listener {
 public:
  // The one app that comes with the client and not from the marketplace.
  static constexpr const char* kBuiltInApp = "about";
  // What the user's account says of the apps; both processes need it before they load the module.
  static quol_apps::VexaUserRecord UserRecord();

  // `folder` holds marketplace/ and sites/. The module lies beside the program.
  Client(int process, const Text& folder);
  ~Client();  // tells the module that the client ends, then unloads it
  Client(const Client&) = delete;

  // The window, with the apps' tabs beside `left`, and `hint` in their place while there is none.
  void Show(const char* title, GtkBox* left, const char* hint);
  GtkWidget* Window() const { return gtk_widget_get_toplevel(GTK_WIDGET(mTabs)); }

  std::vector<MarketplaceApp> Apps() const;  // that a user can open
  void OpenLauncher(GtkBox* place);
  // In a tab of its own; one that is open comes to the front.
  bool OpenApp(const Text& appId, int32_t purpose = quol_apps::kOpenByHost);
  void AnswerMeetingToken(uint32_t requestNumber);

  // Carries out what the user has allowed an app; false when this process of the client cannot.
  std::function<bool(const quol_apps::JsCallConsentRequest&)> perform;

  void Say(const Text& text);  // in the status line, from any thread
  Text Status() const { return gtk_label_get_text(mStatus); }
  quol_apps::IVexaService& Service() { return *mService; }
  // The page of an app, if it is open; "browser" is the one that the module opened for an app's address.
  std::shared_ptr<BrowserPage> FindPage(const Text& name);

 private:
  struct Shown {
    Text name;                    // as FindPage takes it
    GtkBox* place = nullptr;      // none: a tab
    GtkWidget* widget = nullptr;  // only to be compared
    bool visible = false;
  };

  void LoadModule();
  void ServeModule();
  void ServeWindows();
  Text ScriptWithApps() const;
  void RenewAccessKey();
  Text TitleOf(const Text& name) const;  // for the user
  AppTab& NewAppTab(const Text& appId);
  void OnAppOpen(const Text& appId, bool success) override;
  bool Close(const Text& webviewId);
  Text FindWebView(const Text& name);
  std::unique_ptr<platform::Page> MakePage(platform::PageHost& host, const TolvaWebViewCreateParam& param);
  void AddTab(const BrowserPage& page, const Text& name, const Text& webviewId);
  void OnPageGone(const Text& webviewId);
  void OfferLauncher(GtkBox* place);
  static void OnSwitch(GtkNotebook*, GtkWidget* widget, guint, Client* client);

  const quol_apps::VExaRunningEnv mEnv;
  const Text mFolder;
  Marketplace mMarketplace;
  const std::shared_ptr<ServiceUISink> mUi = MakeServiceUISink();
  const std::shared_ptr<AppSink> mLauncherSink = MakeAppSink();
  platform::Locked<std::map<Text, Shown>> mShown;    // by web view
  std::map<Text, std::unique_ptr<AppTab>> mAppTabs;  // by web view
  GtkNotebook* mTabs;
  GtkLabel* mStatus;

  Kor::IKorMessageQueueClient* mModule = nullptr;
  int (*mTerm)(Kor::IKorMessageQueueClient*) = nullptr;
  quol_apps::IVexaModuleAPI* mApi = nullptr;
  quol_apps::IVexaService* mService = nullptr;
};

}  // namespace host
