#include "host/BrowserPage.h"

#include <json/json.h>
#include <libsoup/soup.h>

#include <fstream>
#include <sstream>
#include <utility>

#include "host/MainLoop.h"
#include "platform/Control.h"
#include "platform/Log.h"
#include "platform/UrlTools.h"

namespace host {
namespace {

constexpr int kLogWarning = 3;

std::optional<std::string> ReadFile(const Text& path) {
  std::ifstream file(path.c_str(), std::ios::binary);
  if (path.Str().find("..") != std::string::npos || !file) return std::nullopt;
  std::ostringstream all;
  all << file.rdbuf();
  return all.str().empty() ? std::nullopt : std::optional(all.str());
}

Text HostOf(const Text& url) {
  UrlParser parser;
  return parser.SetUrl(url) ? parser.Parts().host : Text();
}

// The engine takes each byte of a letter outside ASCII for a letter of its own, so such letters are escaped. In the host's
// name the parser has written them in ASCII already.
Text AsTheEngineWrites(const Text& url) {
  constexpr const char* kStays = " !\"#$%&'()*+,/:;<=>?@[\\]^`{|}";
  UrlParser parser;
  g_autofree char* ascii = g_uri_escape_string((parser.SetUrl(url) ? parser.GetUrl() : url).c_str(), kStays, FALSE);
  g_autoptr(WebKitURIRequest) request = webkit_uri_request_new(ascii);
  return webkit_uri_request_get_uri(request);
}

// The engine gives its message handlers to every frame, and does not tell which one has posted. So the main frame's handlers
// put a key before each message. A frame of another origin has handlers of its own, and cannot reach these.
// The key passes through nothing that the page could replace: the site may come back as a frame of another. A page that
// writes itself anew gets its scripts again, when it may have replaced everything but a constant of its window.
Text ScriptThatSigns(const Text& key) {
  return "(key => {"
         "  if (window.vexa_signs) return;"
         "  Object.defineProperty(window, 'vexa_signs', {value: true});"
         "  const handlers = Object.getPrototypeOf(webkit.messageHandlers.echo);"
         "  const post = Function.prototype.call.bind(handlers.postMessage);"
         "  handlers.postMessage = function(message) { return post(this, `${key}${message}`); };"
         "})('" +
         key + "');";
}

void Evaluate(WebKitWebView* view, const Text& script) {
  webkit_web_view_evaluate_javascript(view, script.c_str(), static_cast<gssize>(script.GetLength()), nullptr, nullptr,
                                      nullptr, nullptr, nullptr);
}

SoupCookie* MakeCookie(const platform::PageCookie& from) {
  SoupCookie* cookie = soup_cookie_new(from.name.c_str(), from.value.c_str(), from.domain.c_str(), from.path.c_str(), -1);
  soup_cookie_set_http_only(cookie, from.httpOnly);
  soup_cookie_set_same_site_policy(cookie, from.strictSameSite ? SOUP_SAME_SITE_POLICY_STRICT : SOUP_SAME_SITE_POLICY_LAX);
  return cookie;
}

}  // namespace

BrowserPage::BrowserPage(platform::PageHost& host, const TolvaWebViewCreateParam& param, Text sites,
                         std::function<void(const Text&)> say)
    : mHost(host),
      mBridge(param.scriptBridgeName.IsEmpty() ? Text("jsOCHelper") : param.scriptBridgeName),
      mSites(std::move(sites)),
      mSay(std::move(say)),
      mPlace(GTK_WIDGET(g_object_ref_sink(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0)))),
      mTitle(GTK_WIDGET(g_object_ref_sink(gtk_label_new(nullptr)))) {
  Begin();
}

BrowserPage::~BrowserPage() {
  End();
  gtk_widget_destroy(mPlace);
  g_object_unref(mPlace);
  g_object_unref(mTitle);
  if (!mWhyItEnds.IsEmpty()) mSay(mWhyItEnds);  // after what the client says of a page that closes
}

void BrowserPage::Begin() {
  mContent = webkit_user_content_manager_new();
  g_signal_connect(mContent, ("script-message-received::" + mBridge).c_str(), G_CALLBACK(OnMessage), this);
  webkit_user_content_manager_register_script_message_handler(mContent, mBridge.c_str());
  // What a message and a script cost by themselves, for pages that measure.
  g_signal_connect(mContent, "script-message-received::echo", G_CALLBACK(OnEcho), this);
  webkit_user_content_manager_register_script_message_handler(mContent, "echo");
  mView = WEBKIT_WEB_VIEW(g_object_ref_sink(webkit_web_view_new_with_user_content_manager(mContent)));
  g_signal_connect(mView, "decide-policy", G_CALLBACK(OnDecide), this);
  g_signal_connect(mView, "load-changed", G_CALLBACK(OnLoadChanged), this);
  g_signal_connect(mView, "notify::uri", G_CALLBACK(OnUrlChanged), this);
  g_signal_connect(mView, "notify::title", G_CALLBACK(OnTitleChanged), this);
  g_signal_connect(mView, "load-failed", G_CALLBACK(OnLoadFailed), this);
  g_signal_connect(mView, "create", G_CALLBACK(OnCreate), this);
  g_signal_connect(mView, "print", G_CALLBACK(OnPrint), this);
  g_signal_connect(mView, "close", G_CALLBACK(OnClose), this);
  g_signal_connect(mView, "web-process-terminated", G_CALLBACK(OnProcessEnded), this);
  g_signal_connect(webkit_web_view_get_context(mView), "download-started", G_CALLBACK(OnDownload), this);
  HandleRequestsOf(webkit_web_view_get_page_id(mView), [this](auto request, const Text& url, bool isRedirect) {
    OnRequest(std::move(request), url, isRedirect);
  });
  gtk_box_pack_start(GTK_BOX(mPlace), GTK_WIDGET(mView), TRUE, TRUE, 0);
  gtk_widget_show(GTK_WIDGET(mView));
}

void BrowserPage::End() {
  mViewForScripts.Lock()->reset();  // until the next document is there, whatever comes was meant for this one
  IgnoreRequestsOf(webkit_web_view_get_page_id(mView));
  mRequest.reset();
  mNext.reset();
  mLoading = mArrived = {};
  mGivenHeaders.clear();
  mHasDocument = mLoaded = false;
  g_signal_handlers_disconnect_by_data(mView, this);
  g_signal_handlers_disconnect_by_data(mContent, this);
  g_signal_handlers_disconnect_by_data(webkit_web_view_get_context(mView), this);
  webkit_web_view_terminate_web_process(mView);  // one that hangs would go on for a while
  gtk_widget_destroy(GTK_WIDGET(mView));
  g_object_unref(mView);
  g_object_unref(mContent);
}

void BrowserPage::SetScripts(const Text& documentScript) {
  webkit_user_content_manager_remove_all_scripts(mContent);
  AddScript(ScriptThatSigns(mKey), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME);
  AddScript(documentScript, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES);
}

void BrowserPage::AddScript(const Text& source, WebKitUserContentInjectedFrames frames) {
  WebKitUserScript* script =
      webkit_user_script_new(source.c_str(), frames, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
  webkit_user_content_manager_add_script(mContent, script);
  webkit_user_script_unref(script);
}

// --- loading

void BrowserPage::Load(const platform::PageLoad& load) {
  End();
  Begin();
  SetScripts(load.documentScript);
  if (const auto text = ReadFromFolder(load)) return Show(load.url, *text);
  mLoading = load.url;
  mStarted = {AsTheEngineWrites(load.url), load.headers};
  webkit_web_view_load_uri(mView, mStarted->first.c_str());
}

// The page's text if it comes with the client.
std::optional<std::string> BrowserPage::ReadFromFolder(const platform::PageLoad& load) const {
  UrlParser url;
  if (!url.SetUrl(load.url)) return std::nullopt;
  const Text folder = load.localFolder.IsEmpty() ? mSites + "/" + url.Parts().host : load.localFolder;
  g_autofree char* path = g_uri_unescape_string(url.Parts().path.c_str(), nullptr);
  return path ? ReadFile(folder + path) : std::nullopt;
}

void BrowserPage::Show(const Text& url, const std::string& text) {
  mLoading = url;
  mStarted = {AsTheEngineWrites(url), {}};
  webkit_web_view_load_alternate_html(mView, text.c_str(), url.c_str(), url.c_str());
}

// The main frame is about to send a request: for the load that began here, or because the page or a redirect wants it to.
void BrowserPage::OnRequest(std::unique_ptr<PageRequest> request, const Text& url, bool isRedirect) {
  const auto started = std::exchange(mStarted, std::nullopt);
  if (started && started->first == url) return Answer(*request, started->second);
  mRequest = std::move(request);
  RunWithItsWork([&] { mHost.OnNavigate(url, isRedirect); });  // the page may be gone afterwards
}

void BrowserPage::Answer(PageRequest& request, const std::map<Text, Text>& headers) {
  request.Go(headers, mGivenHeaders);
  for (const auto& [name, value] : headers) mGivenHeaders.insert(name);
}

void BrowserPage::GoOn(const platform::PageLoad& load) {
  const std::unique_ptr<PageRequest> request = std::exchange(mRequest, nullptr);
  if (!request) return Load(load);  // the page's process has ended
  SetScripts(load.documentScript);
  // A file takes no form: that goes to the host's server.
  if (const auto text = request->method == "GET" ? ReadFromFolder(load) : std::nullopt) {
    mNext = {load.url, *text};  // once this request has come to nothing
    return;
  }
  mLoading = load.url;
  Answer(*request, load.headers);
}

void BrowserPage::Stay(const Text& url) {
  mRequest.reset();
  SayUntilNextPage(HostOf(url) + " was not opened");
}

void BrowserPage::Run(const Text& script) {
  // Another page may have come when its turn comes; the former one's engine view answers then.
  platform::Post([view = mViewForScripts.Copy(), script] {
    if (view) Evaluate(WEBKIT_WEB_VIEW(view.get()), script);
  });
}

WebKitCookieManager* BrowserPage::Cookies() const {
  return webkit_web_context_get_cookie_manager(webkit_web_view_get_context(mView));
}

void BrowserPage::SetCookie(const platform::PageCookie& cookie) {
  SoupCookie* made = MakeCookie(cookie);
  webkit_cookie_manager_add_cookie(Cookies(), made, nullptr, nullptr, nullptr);
  soup_cookie_free(made);
}

// By one that has expired: the engine's own deletion wants to know the value, too.
void BrowserPage::DeleteCookie(const platform::PageCookie& cookie) {
  SoupCookie* made = MakeCookie(cookie);
  soup_cookie_set_max_age(made, 0);
  webkit_cookie_manager_add_cookie(Cookies(), made, nullptr, nullptr, nullptr);
  soup_cookie_free(made);
}

void BrowserPage::BringToFront(int32_t width, int32_t height) {
  GtkWidget* window = gtk_widget_get_toplevel(Widget());
  if (!GTK_IS_WINDOW(window)) return;
  if (width > 0 && height > 0) gtk_window_resize(GTK_WINDOW(window), width, height);
  if (GtkWidget* tabs = gtk_widget_get_ancestor(Widget(), GTK_TYPE_NOTEBOOK))
    gtk_notebook_set_current_page(GTK_NOTEBOOK(tabs), gtk_notebook_page_num(GTK_NOTEBOOK(tabs), Widget()));
  gtk_window_present(GTK_WINDOW(window));
}

std::optional<Text> BrowserPage::TextFromMainFrame(WebKitJavascriptResult* message) const {
  g_autofree char* text = jsc_value_to_string(webkit_javascript_result_get_js_value(message));
  if (text && g_str_has_prefix(text, mKey.c_str())) return Text(text + mKey.GetLength());
  logging::LogMessage(__FILE__, __LINE__, kLogWarning).stream() << "BrowserPage: dropped the message of a frame";
  return std::nullopt;
}

void BrowserPage::OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page) {
  if (const std::optional<Text> text = page->TextFromMainFrame(message))
    RunWithItsWork([&] { page->mHost.OnMessage(*text); });  // the page may be gone afterwards
}

void BrowserPage::OnEcho(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page) {
  if (const std::optional<Text> text = page->TextFromMainFrame(message))
    Evaluate(page->mView, Text("echoed(" + Json::valueToQuotedString(text->c_str()) + ")"));
}

// Where the main frame goes is decided when it sends its request, since the engine does not tell a frame's navigation from
// the page's before that. Here remain frames, and documents that nobody is asked for.
gboolean BrowserPage::OnDecide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                               BrowserPage* page) {
  bool goesOn = true;
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION)
    goesOn =
        page->MayStart(webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision)));
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) goesOn = page->MayShow(WEBKIT_RESPONSE_POLICY_DECISION(decision));
  if (!goesOn) webkit_policy_decision_ignore(decision);
  return !goesOn;
}

// A page that is written out in its own address sends no request.
bool BrowserPage::MayStart(WebKitNavigationAction* action) {
  const Text url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  return url.Str().starts_with("http") || mHost.OnIframe(url);
}

bool BrowserPage::MayShow(WebKitResponsePolicyDecision* response) {
  const Text url = webkit_uri_response_get_uri(webkit_response_policy_decision_get_response(response));
  if (!webkit_response_policy_decision_is_main_frame_main_resource(response)) return mHost.OnIframe(url);
  if (webkit_response_policy_decision_is_mime_type_supported(response)) return true;
  SayNoFile(url);
  return false;
}

// The engine would put it among the user's files, under a name that the page chose.
void BrowserPage::OnDownload(WebKitWebContext*, WebKitDownload* download, BrowserPage* page) {
  if (webkit_download_get_web_view(download) != page->mView) return;
  webkit_download_cancel(download);
  page->SayNoFile(webkit_uri_request_get_uri(webkit_download_get_request(download)));
}

void BrowserPage::SayNoFile(const Text& url) {
  SayUntilNextPage(HostOf(url) + " offers a file, which this client does not save");
}

void BrowserPage::SayUntilNextPage(const Text& news) {
  mHasNews = true;
  mSay(news);
}

void BrowserPage::OnLoadChanged(WebKitWebView* view, WebKitLoadEvent event, BrowserPage* page) {
  if (event == WEBKIT_LOAD_COMMITTED) {
    page->mStarted.reset();
    page->mHasDocument = true;
    *page->mViewForScripts.Lock() = std::shared_ptr<void>(g_object_ref(view), g_object_unref);
    page->mArrived = std::exchange(page->mLoading, {});
    if (!page->mArrived.IsEmpty() && std::exchange(page->mHasNews, false)) page->mSay(HostOf(page->mArrived) + " is open");
    page->mHost.OnCommit(webkit_web_view_get_uri(view));  // a request of the page may have passed for its navigation
  }
  if (event != WEBKIT_LOAD_FINISHED || page->mArrived.IsEmpty()) return;  // the engine tells of a failure twice
  page->mLoaded = true;
  page->mHost.OnFinish(std::exchange(page->mArrived, {}), 0, 200);
}

void BrowserPage::OnUrlChanged(WebKitWebView* view, GParamSpec*, BrowserPage* page) {
  const char* url = webkit_web_view_get_uri(view);
  if (url && page->mHasDocument && page->mLoading.IsEmpty()) page->mHost.OnRename(url);
}

// A page without a title keeps the name that its tab has.
void BrowserPage::OnTitleChanged(WebKitWebView* view, GParamSpec*, BrowserPage* page) {
  const char* title = webkit_web_view_get_title(view);
  if (title && *title) gtk_label_set_text(GTK_LABEL(page->mTitle), title);
}

// False: the engine shows its page for errors. A page that was only on its way elsewhere stays.
gboolean BrowserPage::OnLoadFailed(WebKitWebView* view, WebKitLoadEvent event, const char* failed, GError* error,
                                   BrowserPage* page) {
  if (event == WEBKIT_LOAD_COMMITTED) return TRUE;  // the document is there, but not all of it: its page may have moved on
  page->mStarted.reset();
  if (const auto next = std::exchange(page->mNext, std::nullopt)) {
    page->Show(next->first, next->second);
    return TRUE;
  }
  if (page->mLoading.IsEmpty()) return TRUE;  // it was not to begin
  const Text url = std::exchange(page->mLoading, {});
  const bool isCancelled = g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
  const bool isRefused = error->domain == WEBKIT_POLICY_ERROR || g_str_has_prefix(failed, "refused:");  // by AskForHeaders
  if (!isCancelled && !isRefused) page->SayUntilNextPage(HostOf(url) + " could not be reached");
  const bool stays = page->mHasDocument;
  if (!stays) page->mHost.OnDocumentGone();
  page->mHost.OnFinish(url, error->code != 0 ? error->code : -1, 0);
  OnUrlChanged(view, nullptr, page);  // the page may have given itself another address while it waited
  return stays;
}

void BrowserPage::OnProcessEnded(WebKitWebView*, WebKitWebProcessTerminationReason, BrowserPage* page) {
  const Text news = Text("The page of ") + HostOf(webkit_web_view_get_uri(page->mView)) + " ended unexpectedly";
  if (std::exchange(page->mLoaded, false)) {
    page->mSay(news + ", and is loaded again");
    return page->mHost.OnReload();
  }
  // One that ends while it loads would do so again.
  page->mWhyItEnds = news;
  if (const Text url = std::exchange(page->mLoading, {}); !url.IsEmpty()) page->mHost.OnFinish(url, -1, 0);
  page->mHost.OnClose();
}

GtkWidget* BrowserPage::OnCreate(WebKitWebView*, WebKitNavigationAction* action, BrowserPage* page) {
  page->SayUntilNextPage(HostOf(webkit_web_view_get_uri(page->mView)) +
                         " wants another window, which this client does not give");
  page->mHost.OnWindowOpen(
      {.url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)), .newTab = true});
  return nullptr;
}

// The engine would hold the whole client until the user has answered its dialog, as often as the page likes.
gboolean BrowserPage::OnPrint(WebKitWebView* view, WebKitPrintOperation*, BrowserPage* page) {
  page->SayUntilNextPage(HostOf(webkit_web_view_get_uri(view)) + " wants to print, which this client does not do");
  return TRUE;
}

void BrowserPage::OnClose(WebKitWebView*, BrowserPage* page) { page->mHost.OnClose(); }

}  // namespace host
