/*
 * Runs one process of the client around the loaded module: it starts and ends the module, answers
 * what the module asks through two sinks, and keeps the GTK pages in step with the web views
 * behind them. A page starts as an entry in mShown under its web view's id; MakePage then builds
 * the widget and puts it in a tab or in the entry's place, and OnPageGone clears up once the
 * widget is destroyed. mAppTabs holds the objects that open apps, under the same ids. Requests
 * that touch a window are posted to the main thread, and their results go back through mService.
 */
#include "host/Client.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "host/Mainboard.h"
#include "host/Widgets.h"
#include "platform/Control.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "platform/Log.h"
#include "vExa/core/IVexaCommonInterface.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/webservice/VexaContext.h"

namespace host {
namespace {

using namespace quol_apps;

constexpr const char* kLauncher = "launcher";
constexpr const char* kBrowser = "browser";
// The key of the built-in app both in the user record's labApps and in the web view settings'
// hybridApps, so the two must agree.
constexpr int32_t kBuiltInAppNumber = 7;
constexpr int kTitleWidth = 14;  // of a tab, in letters: a page may call itself anything

// What the user is asked about an app.
std::string QuestionOf(const std::string& app, const JsCallConsentRequest& request) {
  // An app's own question is shown in the app's words alone. ServeModule passes the app's title
  // separately in the Question, so the user still learns who asks.
  switch (request.consentItem) {
    case ConsentItem::MuteMyAudio:
      return app + " wants to mute you.";
    case ConsentItem::UnmuteMyAudio:
      return app + " wants to unmute you.";
    case ConsentItem::StartMyVideo:
      return app + " wants to start your video.";
    case ConsentItem::StopMyVideo:
      return app + " wants to stop your video.";
    case ConsentItem::SetMeetingView:
      return app + " wants to change your view of the meeting.";
    case ConsentItem::ScreenName:
      return app + " wants to call you " + request.screenName.Str() + ".";
    case ConsentItem::OpenUrl:
      return app + " wants to open " + request.url.Str();
    case ConsentItem::QuestionOfApp:
      return request.question.title.Str() + "\n\n" + request.question.message.Str();
    default:
      return app + " asks for your consent to action " + std::to_string(static_cast<uint32_t>(request.consentItem)) + ".";
  }
}

// Its page hears 10001.
void LogUndone(const char* kind, int64_t number) {
  constexpr int kLogWarning = 3;
  logging::LogMessage(__FILE__, __LINE__, kLogWarning).stream() << "nobody carries out " << kind << " " << number;
}

// The client is there to show the module, so it ends with a failure when the module does not start or end as it should.
void Require(bool holds, const char* what) {
  // std::exit does not unwind the stack, so a check that fails in the constructor does not lead on
  // into ~Client.
  if (holds) return;
  std::fprintf(stderr, "%s\n", what);
  std::exit(EXIT_FAILURE);
}

void* Symbol(void* bundle, const char* name) {
  // With a null bundle dlsym is not tried, so dlerror below still tells why dlopen failed.
  void* found = bundle ? dlsym(bundle, name) : nullptr;
  Require(found, found ? name : dlerror());
  return found;
}

// The cast holds because the constructor makes MakePage the maker of pages, and that builds a
// BrowserPage. The result is null when the web view is gone or has no page yet.
std::shared_ptr<BrowserPage> PageOf(const Text& webviewId) {
  platform::WebView* view = platform::WebView::Find(webviewId);
  return view ? std::static_pointer_cast<BrowserPage>(view->GetPage()) : nullptr;
}

}  // namespace

VexaUserRecord Client::UserRecord() {
  VexaUserRecord user;
  user.launcherAppId = kLauncher;
  user.launcherHomeUrl = "https://launcher.example.com/index.html";
  user.labApps[kBuiltInAppNumber] = {.appId = kBuiltInApp, .index = kBuiltInAppNumber, .enable = true};
  return user;
}

// The order matters. Process type and web view settings are in place before the module is loaded;
// LoadModule sets mApi and mService, which the handlers use; and the handlers are registered
// before SetVexaUISink hands the sink over, so that the first call from the module already finds
// them.
Client::Client(int process, const Text& folder)
    : mEnv(process == Kor::kMeetingProcess ? kMeetingEnv : kMainClientEnv),
      mFolder(folder),
      mTabs(GTK_NOTEBOOK(gtk_notebook_new())),
      mStatus(GTK_LABEL(gtk_label_new("Ready"))) {
  platform::SetProcessType(process);
  platform::SetMultiProcess(true);
  // GTK also emits this when a first tab is added, and OnSwitch then uses mApi. No page may
  // therefore be added before LoadModule has run.
  g_signal_connect(mTabs, "switch-page", G_CALLBACK(OnSwitch), this);
  platform::WebViewSettings settings;
  settings.makePage = std::bind_front(&Client::MakePage, this);
  settings.hybridApps[kBuiltInAppNumber] = {.appId = kBuiltInApp, .url = "https://apps.localhost/about.html"};
  platform::SetWebViewSettings(settings);
  mMarketplace.AddFolder(folder + "/marketplace");
  LoadModule();
  ServeModule();
  ServeWindows();
  mService->SetVexaUISink(mUi.get());
  RenewAccessKey();
}

Client::~Client() {
  // The app tabs go while the module has not yet been told of the end. After that the steps of
  // LoadModule are undone: notice, removal from the message queue, then mTerm.
  mAppTabs.clear();
  Require(SendMainboardMessage(*mModule, kNotifyBeforeTerm) == 0, "The module refused to end.");
  // LoadModule passes true to these getters. Here false is passed, and both must give null, or the
  // client exits with a failure.
  Require(!mApi->GetPtService(false) && !mApi->GetConfService(false), "The module kept a service.");
  KorMQ_GetService()->RemoveModule(mModule->GetModuleName());
  Require(mTerm(mModule) == 0, "The module could not be unloaded.");
  // A page that hangs would outlive the client for a while.
  for (const auto& [webviewId, entry] : mShown.Copy())
    if (const std::shared_ptr<BrowserPage> page = PageOf(webviewId)) webkit_web_view_terminate_web_process(page->View());
}

void Client::LoadModule() {
  // The link leads to the program itself, so the bundle is found whatever the working directory
  // is.
  const std::string bundle = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vExa.bundle";
  // RTLD_NOW makes a missing function symbol fail here, with a message, and not in the middle of a
  // later call.
  void* loaded = dlopen(bundle.c_str(), RTLD_NOW | RTLD_LOCAL);
  // decltype borrows only the type of the declared function. Its address comes from the bundle, so
  // the program need not be linked against it.
  mModule = reinterpret_cast<decltype(&InitModule)>(Symbol(loaded, "InitModule"))();
  mTerm = reinterpret_cast<decltype(&TermModule)>(Symbol(loaded, "TermModule"));
  KorMQ_GetService()->AddModule(mModule);
  mApi = static_cast<IVexaModuleAPI*>(mModule->QueryInterface(kModuleInterface));
  // The interface is checked first: without it the start message is not even sent.
  Require(mApi && SendMainboardMessage(*mModule, kNotifyAfterInit) == 0, "The module refused to start.");
  // One service per process: the meeting process works with the conference service, any other with
  // the Pt service.
  mService = mEnv == kMeetingEnv ? mApi->GetConfService(true) : mApi->GetPtService(true);
}

// The key with which the user's own pages sign in; it lasts for an hour.
void Client::RenewAccessKey() {
  // Held to the end of the function, so that whoever reads under the same lock finds key and
  // expiry from the same renewal.
  const auto server = platform::WebServer::Lock();
  server->accessKey = Kor::KorGUID().ToText();
  server->accessKeyExpiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(3600);
  server->refreshAccessKey = [this](bool) {
    mService->OnRefreshingWUX();
    RenewAccessKey();
    mService->OnRefreshWUX(0);
  };
}

// The token is a new GUID at each call. The request number goes back with it, so that the answer
// can be matched to its question.
void Client::AnswerMeetingToken(uint32_t requestNumber) {
  mApi->GetVexaCommonApi(true)->OnGetMyMeetingUserToken(Kor::KorGUID().ToText(), 1, requestNumber);
}

// --- What the module asks of the client. It may call on any thread; whatever touches a window is posted to the main one.

void Client::ServeModule() {
  mUi->On(&IVexaServiceUISink::ShowJsCallConsent, [this](const Text& requestId, const JsCallConsentRequest& request) {
    // The references may be gone when the posted work runs, so [=] copies the id and the whole
    // request into it. The other handlers that post do the same.
    platform::Post([=, this] {
      const std::string app = TitleOf(request.appId).Str();
      // The web view's id travels with the question, because OnPageGone withdraws questions by
      // that id when their page goes.
      Question question{request.webviewId.Str(), app, QuestionOf(app, request), [=, this](bool allowed) {
                          mService->OnJsSdkCallConsentResultFromUI(requestId, allowed ? JsError::Ok : JsError::DeniedByUser,
                                                                   request);
                        }};
      // Only an app's own question brings its own words for the buttons; the others keep those
      // that Question starts with.
      if (request.consentItem == ConsentItem::QuestionOfApp) {
        question.yes = request.question.yesButton.Str();
        question.no = request.question.noButton.Str();
      }
      Ask(Window(), std::move(question));
    });
  });
  mUi->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& requestId, uint32_t, const JsCallConsentRequest& request) {
    platform::Post([=, this] {
      // An unset `perform` counts as an action that could not be done. The module still gets its
      // answer under the same request id, with Failed, so the call does not stay open.
      const bool done = perform && perform(request);
      if (!done) LogUndone("action", static_cast<uint32_t>(request.consentItem));
      mService->OnJsSdkCallReturnFromUI(requestId, done ? JsError::Ok : JsError::Failed, {},
                                        {.action = static_cast<uint32_t>(request.consentItem)});
    });
  });
  // Nothing is posted here, as Say does that itself.
  mUi->On(&IVexaServiceUISink::ShowNotification,
          [this](const VexaNotificationInfo& news) { Say(news.title + ": " + news.message); });
}

void Client::ServeWindows() {
  // Whatever the action, one result goes back: Ok if OpenApp or Close returned true, otherwise
  // Failed. An action that is neither of the two is logged as well.
  mUi->On(&IVexaServiceUISink::DoOpenAppAction, [this](const Text& requestId, const J2COpenAppParam& param) {
    platform::Post([=, this] {
      bool done = false;
      if (param.action == J2COpenAppParam::Open)
        done = OpenApp(param.appId, param.openPurpose);
      else if (param.action == J2COpenAppParam::Close)
        done = Close(FindWebView(param.appId));
      else
        LogUndone("app action", param.action);
      mService->OnJsSdkCallReturnFromUI(requestId, done ? JsError::Ok : JsError::Failed, {}, {});
    });
  });
  // The module opens an app by itself when the app's page in the meeting connects to it. That cannot be posted, and
  // need not: in this client the worker loop and all replies run on the main thread.
  mUi->On(&IVexaServiceUISink::PrepareOpenInWebview, [this](const Text&, const VexaContext& app, Text& webviewId, Text&) {
    // An open web view is used again. Otherwise an app with something to show gets a new tab, and
    // one without leaves the id empty. Unlike OpenApp, this does not call Open on the tab, since
    // the module is already opening the app.
    webviewId = FindWebView(app.appId);
    if (webviewId.IsEmpty() && app.HasSomethingToShow()) webviewId = NewAppTab(app.appId).WebviewId();
  });
  // Works on a copy of mShown, so the lock is not held while web views are asked for their
  // addresses. Plain web pages are left out because they belong to no app id, and entries whose
  // web view is gone are skipped.
  mUi->On(&IVexaServiceUISink::GetAppInstanceList, [this](std::vector<VexaAppInstanceInfo>& instances) {
    for (const auto& [webviewId, entry] : mShown.Copy())
      if (platform::WebView* view = platform::WebView::Find(webviewId); view && entry.name != kBrowser)
        instances.push_back({entry.name, view->GetUrl(), mEnv, webviewId});
  });
  mUi->On(&IVexaServiceUISink::GetAppLaunchMode, [](const Text&, int32_t& mode) { mode = kLaunchModeUnknown; });
  mUi->On(&IVexaServiceUISink::CloseWebview,
          [this](const Text& webviewId, const J2CAPIInfo&, uint32_t) { platform::Post([=, this] { Close(webviewId); }); });
  mUi->On(&IVexaServiceUISink::DoAppWindowAction,
          [this](const Text&, const Text& webviewId, const J2CAPIInfo&, const AppWindowActionInfo& info) {
            // The result has to be returned at once while the closing is only posted. Ok therefore
            // means that the close is under way, not that a web view was found.
            const bool closes = info.action == AppWindowActionInfo::Close;
            if (closes)
              platform::Post([=, this] { Close(webviewId); });
            else
              LogUndone("window action", info.action);
            return JsSdkApiResult(closes ? JsError::Ok : JsError::Failed, {}, {});
          });
  // The script is built at each request, so it lists the apps that the marketplace holds at that
  // moment.
  mLauncherSink->On(&IVexaSink::GetDocumentCreatedScript, [this](const Text&, Text& script) { script = ScriptWithApps(); });
}

// --- The window and its pages

void Client::Show(const char* title, GtkBox* left, const char* hint) { ShowWindow(title, left, mTabs, hint, mStatus); }

void Client::Say(const Text& text) {
  // GTK may be used only on the main thread, hence the post; the text is copied into it, so the
  // caller's own may go at once.
  platform::Post([this, text] { gtk_label_set_text(mStatus, text.c_str()); });
}

std::vector<MarketplaceApp> Client::Apps() const {
  std::vector<MarketplaceApp> apps = mMarketplace.Apps();
  // The launcher is the list itself. If the marketplace holds an entry for it, that entry must not
  // be offered as an app.
  std::erase_if(apps, [](const MarketplaceApp& app) { return app.id == kLauncher; });
  return apps;
}

// The launcher's page is a file, so the list that a server would write into it comes with the client's own script.
Text Client::ScriptWithApps() const {
  // Starting as an object makes an empty marketplace give {} and not null, so the page can go
  // through it either way. The JSON writer also quotes and escapes the names, which makes the text
  // a valid script value.
  Json::Value names = Json::objectValue;
  for (const MarketplaceApp& app : Apps()) names[app.id.Str()] = app.name.Str();
  return Text("window.apps = " + names.toStyledString());
}

// The fixed names come first; the launcher needs its line here because Apps() leaves it out. A
// name that is found nowhere is shown as it is.
Text Client::TitleOf(const Text& name) const {
  if (name == kBuiltInApp) return "The page about this client";
  if (name == kBrowser) return "The web page";
  if (name == kLauncher) return "The list of apps";
  for (const MarketplaceApp& app : Apps())
    if (app.id == name) return app.name;
  return name;
}

// Through the facade: an app view has no way to give its page a script.
void Client::OpenLauncher(GtkBox* place) {
  const Text webviewId = platform::WebView::Create()->GetWebviewId();
  (*mShown.Lock())[webviewId] = {kLauncher, place};
  // The entry must be in mShown before MakePage runs for this web view. Without it the page would
  // count as a plain web page and land in a tab instead of in `place`.
  mApi->GetVexaCommon()->OpenAppLauncher(webviewId, {.runningEnv = mEnv, .purpose = kLauncherHome}, mLauncherSink.get());
}

bool Client::OpenApp(const Text& appId, int32_t purpose) {
  // An app has one tab at most by this way: if it has a web view already, that one comes to the
  // front and the call succeeds without a second tab.
  if (const Text open = FindWebView(appId); !open.IsEmpty()) {
    const std::shared_ptr<BrowserPage> page = PageOf(open);
    if (page) gtk_notebook_set_current_page(mTabs, gtk_notebook_page_num(mTabs, page->Widget()));
    // Not each entry has an AppTab: the launcher and plain web pages are in mShown alone.
    const auto tab = mAppTabs.find(open);
    const bool isEmpty = platform::WebView::Find(open)->GetCurrentUrl().IsEmpty();  // the app had yet to be installed
    if (isEmpty && tab != mAppTabs.end()) tab->second->Open(purpose);
    return true;
  }
  AppTab& tab = NewAppTab(appId);
  // A copy, because OnPageGone may destroy the tab, and Close below still needs the id.
  const Text webviewId = tab.WebviewId();
  tab.Open(purpose);
  const bool opens = mApi->GetVexaCommon()->HasAppCommonInst(webviewId);  // of a refusal the view says nothing
  if (!opens) Close(webviewId);
  return opens;
}

// Lists the web view under the app's id before the caller can open it, so that MakePage finds the
// entry and names the tab after the app. The reference holds until Close or OnPageGone erases the
// tab.
AppTab& Client::NewAppTab(const Text& appId) {
  auto tab = std::make_unique<AppTab>(appId, mEnv, static_cast<Listener&>(*this));
  const Text webviewId = tab->WebviewId();
  (*mShown.Lock())[webviewId] = {appId};
  return *(mAppTabs[webviewId] = std::move(tab));
}

void Client::OnAppOpen(const Text& appId, bool success) {
  if (success) return Say(TitleOf(appId) + " is open");
  // Posted also because Close destroys an AppTab, which may be the very one that is calling.
  platform::Post([=, this] {  // an empty tab would pass for the app at the next try
    const Text webviewId = FindWebView(appId);
    platform::WebView* view = platform::WebView::Find(webviewId);
    // A page that already has an address stays open, even though this attempt failed.
    if (view && view->GetUrl().IsEmpty()) Close(webviewId);
    Say(TitleOf(appId) + " could not be opened");
  });
}

// Erases the AppTab if there is one, else closes the web view directly; false means that neither
// exists. mShown is left alone, as OnPageGone removes the entry when the widget goes.
bool Client::Close(const Text& webviewId) {
  if (mAppTabs.erase(webviewId) > 0) return true;
  platform::WebView* view = platform::WebView::Find(webviewId);
  if (view) view->Close();
  return view != nullptr;
}

// Gives the first match in the order of web view ids, which matters for "browser", a name that
// several pages can share. Entries whose web view no longer exists are passed over; no match gives
// an empty id.
Text Client::FindWebView(const Text& name) {
  for (const auto& [webviewId, entry] : mShown.Copy())
    if (entry.name == name && platform::WebView::Find(webviewId)) return webviewId;
  return {};
}

std::shared_ptr<BrowserPage> Client::FindPage(const Text& name) { return PageOf(FindWebView(name)); }

std::unique_ptr<platform::Page> Client::MakePage(platform::PageHost& host, const TolvaWebViewCreateParam& param) {
  auto page = std::make_unique<BrowserPage>(host, param, mFolder + "/sites", std::bind_front(&Client::Say, this));
  const Text webviewId = static_cast<platform::WebView&>(host).GetWebviewId();
  Shown entry;
  {
    const auto shown = mShown.Lock();
    // try_emplace keeps an entry that OpenLauncher or NewAppTab has prepared. Only a web view that
    // neither announced gets a new one, as a "browser" page.
    Shown& kept = shown->try_emplace(webviewId, Shown{kBrowser}).first->second;
    kept.widget = page->Widget();
    // Copied so that the lock can end with this block: AddTab switches tabs, which runs OnSwitch,
    // and that locks mShown again.
    entry = kept;
  }
  // Must come before AddTab, since a GTK notebook does not switch to a page whose widget is
  // hidden.
  gtk_widget_show_all(page->Widget());
  // Tied to the widget and not to Close, so the clearing up happens whichever side ends the page.
  OnDestroy(page->Widget(), [this, webviewId] { OnPageGone(webviewId); });
  if (entry.place)
    gtk_box_pack_start(entry.place, page->Widget(), TRUE, TRUE, 0);
  else
    AddTab(*page, entry.name, webviewId);
  return page;
}

void Client::AddTab(const BrowserPage& page, const Text& name, const Text& webviewId) {
  GtkWidget* tab = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  GtkWidget* close = gtk_button_new_with_label("×");
  gtk_button_set_relief(GTK_BUTTON(close), GTK_RELIEF_NONE);
  OnPress(close, [this, webviewId] { Close(webviewId); });
  gtk_label_set_text(GTK_LABEL(page.Title()), TitleOf(name).c_str());
  gtk_label_set_ellipsize(GTK_LABEL(page.Title()), PANGO_ELLIPSIZE_END);
  gtk_label_set_width_chars(GTK_LABEL(page.Title()), kTitleWidth);
  gtk_widget_set_tooltip_text(tab, TitleOf(name).c_str());  // the page may call itself anything
  gtk_container_add(GTK_CONTAINER(tab), page.Title());
  gtk_container_add(GTK_CONTAINER(tab), close);
  gtk_widget_show_all(tab);
  // Appending returns the new tab's index, for example 2 when there were two, and that tab is
  // brought to the front. The switch reaches OnSwitch, which recognises the page by the widget
  // that MakePage has stored.
  gtk_notebook_set_current_page(mTabs, gtk_notebook_append_page(mTabs, page.Widget(), tab));
}

// Whoever closed it: the user, the page or the module.
void Client::OnPageGone(const Text& webviewId) {
  // Does nothing when Close has already erased the tab; it counts when the page went by another
  // way.
  mAppTabs.erase(webviewId);
  WithdrawQuestions(webviewId.Str());
  // Takes the entry out in one step and releases the lock at the end of the statement. A second
  // call for the same id gets an empty handle and stops at the next line.
  const auto entry = mShown.Lock()->extract(webviewId);
  if (!entry) return;
  Say(TitleOf(entry.mapped().name) + " was closed");
  if (GtkBox* place = entry.mapped().place) OfferLauncher(place);
}

// Nothing else brings it back.
void Client::OfferLauncher(GtkBox* place) {
  // Stands in the launcher's place until pressed, then removes itself before the new page is
  // packed there.
  GtkWidget* button = gtk_button_new_with_label("Show the apps");
  OnPress(button, [this, place, button] {
    gtk_widget_destroy(button);
    OpenLauncher(place);
  });
  gtk_widget_show(button);
  gtk_box_pack_start(place, button, FALSE, FALSE, 0);
}

// The page of the tab that is left hears of it, and falls silent.
void Client::OnSwitch(GtkNotebook*, GtkWidget* widget, guint, Client* client) {
  // Filled under the lock and worked through after it, so that SetVisible and ExecuteScript run
  // without mShown locked.
  std::vector<std::pair<platform::WebView*, bool>> changes;
  {
    const auto shown = client->mShown.Lock();
    for (auto& [webviewId, entry] : *shown) {
      const bool visible = entry.widget == widget;
      // Only real changes pass. Going from tab A to B with C in the background, A turns from true
      // to false and B from false to true, while C stays false and is skipped. Pages with a place
      // are not in the notebook, so a switch says nothing about them.
      if (entry.place || std::exchange(entry.visible, visible) == visible) continue;
      changes.emplace_back(platform::WebView::Find(webviewId), visible);
      if (visible) client->Say(client->TitleOf(entry.name) + " is shown");
    }
  }
  IVexaCommonInterface& core = *client->mApi->GetVexaCommonApi(true);
  for (const auto& [view, visible] : changes) {
    if (!view) continue;
    view->SetVisible(visible);
    Text checkForSound, function;
    // Only for the page that is left. The check is put into the page first and then called by the
    // name that came with it; the pausing script runs only if it returns true.
    if (!visible && core.GetCheckHasSoundScript(checkForSound, function))
      view->ExecuteScript(checkForSound + "\nif (" + function + "()) " + core.GetPauseMediaScript());
  }
}

}  // namespace host
