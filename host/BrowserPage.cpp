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

// The text of a page that lies on this machine.
bool ReadFile(const Text& path, std::string& text) {
  std::ifstream file(path.c_str(), std::ios::binary);
  if (path.Str().find("..") != std::string::npos || !file) return false;
  std::ostringstream all;
  all << file.rdbuf();
  text = all.str();
  return !text.empty();
}

Text WithoutFragment(const Text& url) { return Text(url.Str().substr(0, url.Str().find('#'))); }

Text OriginOf(const Text& url) {
  UrlParser parser;
  return parser.SetUrl(url) ? parser.GetScheme() + "://" + parser.GetHostAndPort() : Text();
}

// The engine gives its message handlers to every frame, and does not tell which one has posted. So the main frame's handlers
// put a key before each message. A frame of another origin has handlers of its own, and cannot reach these.
// The key passes through nothing that the page could replace: the site may come back as a frame of another.
Text ScriptThatSigns(const Text& key) {
  return "(key => {"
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

BrowserPage::BrowserPage(platform::PageHost& host, const TolvaWebViewCreateParam& param, Text sites)
    : mHost(host), mSites(std::move(sites)), mContent(webkit_user_content_manager_new()) {
  const Text bridge = param.scriptBridgeName.IsEmpty() ? Text("jsOCHelper") : param.scriptBridgeName;
  g_signal_connect(mContent, ("script-message-received::" + bridge).c_str(), G_CALLBACK(OnMessage), this);
  webkit_user_content_manager_register_script_message_handler(mContent, bridge.c_str());
  // What a message and a script cost by themselves, for pages that measure.
  g_signal_connect(mContent, "script-message-received::echo", G_CALLBACK(OnEcho), this);
  webkit_user_content_manager_register_script_message_handler(mContent, "echo");
  mView = WEBKIT_WEB_VIEW(g_object_ref_sink(webkit_web_view_new_with_user_content_manager(mContent)));
  g_signal_connect(mView, "decide-policy", G_CALLBACK(OnDecide), this);
  g_signal_connect(mView, "load-changed", G_CALLBACK(OnLoadChanged), this);
  g_signal_connect(mView, "load-failed", G_CALLBACK(OnLoadFailed), this);
  g_signal_connect(mView, "create", G_CALLBACK(OnCreate), this);
  g_signal_connect(mView, "close", G_CALLBACK(OnClose), this);
}

BrowserPage::~BrowserPage() {
  g_signal_handlers_disconnect_by_data(mView, this);
  g_signal_handlers_disconnect_by_data(mContent, this);
  webkit_web_view_terminate_web_process(mView);  // one that hangs would go on for a while
  gtk_widget_destroy(Widget());
  g_object_unref(mView);
  g_object_unref(mContent);
}

void BrowserPage::AddScript(const Text& source, WebKitUserContentInjectedFrames frames) {
  WebKitUserScript* script =
      webkit_user_script_new(source.c_str(), frames, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
  webkit_user_content_manager_add_script(mContent, script);
  webkit_user_script_unref(script);
}

void BrowserPage::Load(const platform::PageLoad& load) {
  webkit_user_content_manager_remove_all_scripts(mContent);
  AddScript(ScriptThatSigns(mKey), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME);
  AddScript(load.documentScript, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES);

  // Local packages may share their origin.
  if (OriginOf(load.url) != OriginOf(mExpected) || load.localFolder != mLocalFolder) mShowsFormerSite = true;
  mExpected = load.url;
  mLocalFolder = load.localFolder;
  mLoaded = false;
  UrlParser url;
  std::string text;
  const bool parsed = url.SetUrl(load.url);
  const Text folder = load.localFolder.IsEmpty() ? mSites + "/" + url.Parts().host : load.localFolder;
  if (parsed && ReadFile(folder + url.Parts().path, text)) {
    webkit_web_view_load_alternate_html(mView, text.c_str(), load.url.c_str(), load.url.c_str());
    return;
  }
  WebKitURIRequest* request = webkit_uri_request_new(load.url.c_str());
  if (SoupMessageHeaders* headers = webkit_uri_request_get_http_headers(request))
    for (const auto& [name, value] : load.headers) soup_message_headers_replace(headers, name.c_str(), value.c_str());
  webkit_web_view_load_request(mView, request);
  g_object_unref(request);
}

void BrowserPage::Reload() {
  mLoaded = false;
  webkit_web_view_reload(mView);
}

void BrowserPage::Run(const Text& script) {
  // The page may be gone when its turn comes; the engine's own object answers then.
  platform::Post([view = std::shared_ptr<void>(g_object_ref(mView), g_object_unref), script] {
    Evaluate(WEBKIT_WEB_VIEW(view.get()), script);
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

void BrowserPage::DeleteCookie(const platform::PageCookie& cookie) {
  SoupCookie* made = MakeCookie(cookie);
  webkit_cookie_manager_delete_cookie(Cookies(), made, nullptr, nullptr, nullptr);
  soup_cookie_free(made);
}

void BrowserPage::BringToFront(int32_t width, int32_t height) {
  GtkWidget* window = gtk_widget_get_toplevel(Widget());
  if (!GTK_IS_WINDOW(window)) return;
  if (width > 0 && height > 0) gtk_window_resize(GTK_WINDOW(window), width, height);
  gtk_window_present(GTK_WINDOW(window));
}

std::optional<Text> BrowserPage::TextFromMainFrame(WebKitJavascriptResult* message) const {
  g_autofree char* text = jsc_value_to_string(webkit_javascript_result_get_js_value(message));
  if (text && g_str_has_prefix(text, mKey.c_str())) return Text(text + mKey.GetLength());
  logging::LogMessage(__FILE__, __LINE__, kLogWarning).stream() << "BrowserPage: dropped the message of a frame";
  return std::nullopt;
}

// The module takes the page for the next site from Load on, but the former document runs until the engine has replaced it.
bool BrowserPage::IsFromFormerSite(const char* what) const {
  if (mShowsFormerSite)
    logging::LogMessage(__FILE__, __LINE__, kLogWarning).stream() << "BrowserPage: dropped the former site's " << what;
  return mShowsFormerSite;
}

void BrowserPage::OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page) {
  if (page->IsFromFormerSite("message")) return;
  if (const std::optional<Text> text = page->TextFromMainFrame(message))
    RunWithItsWork([&] { page->mHost.OnMessage(*text); });  // the page may be gone afterwards
}

void BrowserPage::OnEcho(WebKitUserContentManager*, WebKitJavascriptResult* message, BrowserPage* page) {
  if (const std::optional<Text> text = page->TextFromMainFrame(message))
    Evaluate(page->mView, Text("echoed(" + Json::valueToQuotedString(text->c_str()) + ")"));
}

// The module decides where a page goes: the engine's own moves are stopped and told, and come back through Load.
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

bool BrowserPage::MayStart(WebKitNavigationAction* action) {
  const Text url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  const WebKitNavigationType cause = webkit_navigation_action_get_navigation_type(action);
  if (IsExpected(url)) {
    if (cause != WEBKIT_NAVIGATION_TYPE_RELOAD) return true;
    mHost.OnReload();
    return false;
  }
  if (!webkit_navigation_action_is_redirect(action) && IsFromFormerSite("navigation")) return false;
  // The engine does not tell a frame from a script that moves the page before the answer has come, or failed to.
  if (cause == WEBKIT_NAVIGATION_TYPE_OTHER) return mHost.OnIframe(url);
  mHost.OnNavigate(url);
  return false;
}

bool BrowserPage::MayShow(WebKitResponsePolicyDecision* response) {
  const Text url = webkit_uri_response_get_uri(webkit_response_policy_decision_get_response(response));
  if (!webkit_response_policy_decision_is_main_frame_main_resource(response) || IsExpected(url)) return true;
  mHost.OnNavigate(url);
  return false;
}

bool BrowserPage::IsExpected(const Text& url) const { return WithoutFragment(url) == WithoutFragment(mExpected); }

void BrowserPage::OnLoadChanged(WebKitWebView* view, WebKitLoadEvent event, BrowserPage* page) {
  if (event == WEBKIT_LOAD_COMMITTED && OriginOf(webkit_web_view_get_uri(view)) == OriginOf(page->mExpected))
    page->mShowsFormerSite = false;
  if (event != WEBKIT_LOAD_FINISHED || std::exchange(page->mFailed, false)) return;
  page->mLoaded = !page->mExpected.IsEmpty();
  page->mHost.OnFinish(webkit_web_view_get_uri(view), 0, 200);
}

// False: the engine shows its page for errors.
gboolean BrowserPage::OnLoadFailed(WebKitWebView*, WebKitLoadEvent, const char* url, GError* error, BrowserPage* page) {
  page->mFailed = true;
  if (g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) || error->domain == WEBKIT_POLICY_ERROR)
    return TRUE;  // it was stopped here, or another load has taken its place
  if (!page->IsExpected(url)) {
    page->mHost.OnNavigate(url);
    return TRUE;
  }
  page->mHost.OnFinish(url, error->code != 0 ? error->code : -1, 0);
  return FALSE;
}

GtkWidget* BrowserPage::OnCreate(WebKitWebView*, WebKitNavigationAction* action, BrowserPage* page) {
  if (page->IsFromFormerSite("window")) return nullptr;
  page->mHost.OnWindowOpen(
      {.url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)), .newTab = true});
  return nullptr;
}

void BrowserPage::OnClose(WebKitWebView*, BrowserPage* page) { page->mHost.OnClose(); }

}  // namespace host
