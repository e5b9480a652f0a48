// The sample client's page in the real engine, with a server of its own and a web view that allows everything.
#include "host/BrowserPage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <libsoup/soup.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "host/MainLoop.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Turns the main loop while it waits, so the engine, the server and the page get their callbacks
// here. A plain sleep would stop them all.
void RunFor(int milliseconds) {
  bool isOver = false;
  g_timeout_add(
      milliseconds,
      [](gpointer isOver) -> gboolean {
        *static_cast<bool*>(isOver) = true;
        // Ends the timer after one turn. If it stayed, it would later write to isOver, which is
        // gone once the function returns.
        return G_SOURCE_REMOVE;
      },
      &isOver);
  while (!isOver) g_main_context_iteration(nullptr, TRUE);
}

// Asks about every 20 milliseconds and stops at the first yes, so a long limit costs time just
// when something fails. What is given may be called many times, and may act each time, as the
// cookie test does.
bool RunUntil(const std::function<bool()>& holds) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);  // a build machine may have much else to do
  while (!holds() && std::chrono::steady_clock::now() < end) RunFor(20);
  // Asked once more, so that what came true in the last wait still counts.
  return holds();
}

// Answers each path with a page of the same title, and keeps what it was asked: "POST /login x-app=key user=me". As the
// engine's proxy it is every host outside this machine, too.
class Server {
 public:
  Server() : mServer(soup_server_new(nullptr, nullptr)) {
    soup_server_add_handler(mServer, nullptr, Answer, this, nullptr);
    // Port 0 lets the system choose a free one, so that tests can run side by side. The number is
    // read back below, and Url() is of no use before that.
    soup_server_listen_local(mServer, 0, SOUP_SERVER_LISTEN_IPV4_ONLY, nullptr);
    GSList* addresses = soup_server_get_uris(mServer);
    mPort = std::to_string(g_uri_get_port(static_cast<GUri*>(addresses->data)));
    g_slist_free_full(addresses, reinterpret_cast<GDestroyNotify>(g_uri_unref));
    // These two are reached directly. A request for any other host, such as far.example, goes to
    // the proxy, which is this same server.
    const char* const ownHosts[] = {"127.0.0.1", "localhost", nullptr};
    WebKitNetworkProxySettings* proxy = webkit_network_proxy_settings_new(Url("").c_str(), ownHosts);
    // The setting belongs to the default context, which outlives this server. The server of the
    // next test puts its own port there, so it has to be made before that test loads a page.
    webkit_website_data_manager_set_network_proxy_settings(
        webkit_web_context_get_website_data_manager(webkit_web_context_get_default()), WEBKIT_NETWORK_PROXY_MODE_CUSTOM,
        proxy);
    webkit_network_proxy_settings_free(proxy);
  }
  ~Server() { g_object_unref(mServer); }

  Text Url(const std::string& path, const std::string& host = "127.0.0.1") const {
    return Text("http://" + host + ":" + mPort + path);
  }
  std::vector<std::string> asked;

 private:
  static void Answer(SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, gpointer data) {
    auto& self = *static_cast<Server*>(data);
    const char* key = soup_message_headers_get_one(soup_server_message_get_request_headers(message), "x-app");
    const SoupMessageBody* body = soup_server_message_get_request_body(message);
    // Noted before anything is decided, so requests that get no answer or a redirect are in the
    // list too. Without a header and a body the entry still ends in a space: "GET /frame x-app= ".
    self.asked.push_back(std::string(soup_server_message_get_method(message)) + " " + path + " x-app=" + (key ? key : "") +
                         " " + std::string(body->data, body->length));
    const std::string name = path;
    // The message stays paused and nothing resumes it, so the load hangs for as long as a test
    // needs it to.
    if (name == "/never") return soup_server_message_pause(message);
    if (name.starts_with("/to-")) {
      // The host follows the four letters of "/to-": "/to-localhost" leads to /elsewhere on
      // localhost.
      soup_server_message_set_redirect(message, SOUP_STATUS_FOUND, self.Url("/elsewhere", name.substr(4)).c_str());
      return;
    }
    // The title is the path, by which a test knows which document is there. The image of /album
    // gets no answer, so that page has a title but is not finished.
    const std::string page = "<title>" + name + "</title><form method=post action=/login><input name=user value=me></form>" +
                             (name == "/album" ? "<img src=/never>" : "");
    // /attached is HTML that asks to be saved, while /file is of a type that the engine does not
    // show. Both bring no document.
    if (name == "/attached")
      soup_message_headers_append(soup_server_message_get_response_headers(message), "Content-Disposition", "attachment");
    soup_server_message_set_status(message, SOUP_STATUS_OK, nullptr);
    // The text is a local variable, so the server has to take a copy.
    soup_server_message_set_response(message, name == "/file" ? "application/octet-stream" : "text/html", SOUP_MEMORY_COPY,
                                     page.data(), page.size());
  }

  SoupServer* mServer;
  std::string mPort;
};

// "/log in" and /login are also pages that come with the client. A form goes to the server all the same.
Text MakeSites() {
  // The process id keeps test programs that run at the same time apart. Below the folder each host
  // has a folder of its own.
  const std::filesystem::path folder = testing::TempDir() + "sites-" + std::to_string(getpid());
  std::filesystem::create_directories(folder / "127.0.0.1");
  // Both have the title "a file". The server would have answered with the path, so the title tells
  // where a page came from.
  for (const char* name : {"log in", "login"}) std::ofstream(folder / "127.0.0.1" / name) << "<title>a file</title>";
  return folder.string();
}

// The test is the page's host itself: it notes what the page reports and decides on navigations as
// the web view of a client would.
class PageInEngine : public testing::Test, protected platform::PageHost {
 protected:
  void OnMessage(const Text& message) override { messages.push_back(message.Str()); }
  // Hears of the moves that the page makes, redirects included, but not of those that a test
  // starts with page.Load. Each one is answered with Stay or GoOn.
  void OnNavigate(const Text& url, bool) override {
    // Noted before the decision, so a refused move counts as well.
    navigations.push_back(url.Str());
    if (!mayNavigate) return page.Stay(url);
    // The key is for the app's own address alone.
    const bool isOwn = url.Str().find("127.0.0.1") != std::string::npos;
    page.GoOn({.url = url, .headers = isOwn ? kKey : std::map<Text, Text>()});
  }
  void OnReload() override {}
  void OnRename(const Text& url) override { address = url; }
  bool OnIframe(const Text&) override { return true; }
  TolvaWindowOpenResult OnWindowOpen(const TolvaWindowOpenRequest&) override { return {}; }
  void OnCommit(const Text& url) override { address = url; }
  void OnDocumentGone() override {}
  void OnFinish(const Text&, int32_t errorCode, int32_t) override { finished.push_back(errorCode); }
  void OnClose() override {}

  // Returns when the title is there, which may be before the load has finished. It suits paths
  // that the server answers with a page, not /never or the redirects. A failure here ends Open
  // alone, and the test goes on.
  void Open(const std::string& path) {
    page.Load({.url = server.Url(path), .headers = kKey});
    ASSERT_TRUE(RunUntil([&] { return Title() == path; }));
  }
  std::string Title() const {
    const char* title = webkit_web_view_get_title(page.View());
    return title ? title : "";
  }
  void Run(const std::string& script) { page.Run(Text(script)); }

  void TearDown() override { std::filesystem::remove_all(mSites.c_str()); }

  const Text mSites = MakeSites();
  const std::map<Text, Text> kKey{{"x-app", "key"}};
  Server server;
  std::vector<std::string> messages, navigations;
  Text address;  // where the page stands
  bool mayNavigate = true;
  // One code for each load that ended; 0 means that it succeeded.
  std::vector<int32_t> finished;
  std::vector<std::string> said;
  // Has to stay last. It uses the folder, the server and the lists above, so it is made after them
  // and destroyed before them.
  host::BrowserPage page{*this, {}, mSites, [this](const Text& text) { said.push_back(text.Str()); }};
};

TEST_F(PageInEngine, ALoadEndsTheFormerDocumentWhateverThatDoes) {
  Open("/old");
  // The random part makes each address a new one, so the old page keeps trying to leave during the
  // load.
  Run("setInterval(() => { webkit.messageHandlers.jsOCHelper.postMessage('old'); location.href = '/old?' + Math.random(); "
      "})");
  ASSERT_TRUE(RunUntil([&] { return messages.size() > 3; }));
  page.Load({.url = server.Url("/new"), .headers = kKey});
  // From here on every message would come from the old document, because /new sends none.
  messages.clear();
  ASSERT_TRUE(RunUntil([&] { return Title() == "/new"; }));
  // Leaves time for a late move or message of the old page to do its harm.
  RunFor(100);
  EXPECT_EQ(Title(), "/new");
  EXPECT_THAT(messages, IsEmpty());
}

TEST_F(PageInEngine, AFrameMovesItselfAndNotThePage) {
  Open("/page");
  // The handler is taken away before the form is sent. The answer loads the frame again, and would
  // otherwise send the form again without end.
  Run("const frame = document.createElement('iframe'); frame.src = '/frame'; document.body.append(frame);"
      "frame.onload = () => { frame.onload = null; frame.contentDocument.forms[0].submit(); }");
  ASSERT_TRUE(RunUntil([&] { return server.asked.size() == 3; }));
  // The key goes with the page alone. What the frame asks for, on the same host, comes without it.
  EXPECT_THAT(server.asked, ElementsAre("GET /page x-app=key ", "GET /frame x-app= ", "POST /login x-app= user=me"));
  EXPECT_EQ(Title(), "/page");
  EXPECT_THAT(navigations, IsEmpty());
}

// The form passes through OnNavigate and GoOn, and must keep its method and body on the way. It
// also has to reach the server although the client has a file named login.
TEST_F(PageInEngine, AFormArrivesAsItWasSentAndLeavesAWayBack) {
  Open("/form");
  Run("document.forms[0].submit()");
  ASSERT_TRUE(RunUntil([&] { return Title() == "/login"; }));
  EXPECT_THAT(server.asked, Contains("POST /login x-app=key user=me"));
  EXPECT_TRUE(webkit_web_view_can_go_back(page.View()));
}

// The engine does not say what a request is for when others could overhear it, as on the way to the second host.
TEST_F(PageInEngine, HeadersDoNotFollowARedirectToAnotherHost) {
  for (const std::string host : {"localhost", "far.example"}) {
    Open("/page");
    // Drops the request for /page, so that just the redirect and its target are compared.
    server.asked.clear();
    Run("location.href = '/to-" + host + "'");
    ASSERT_TRUE(RunUntil([&] { return Title() == "/elsewhere"; }));
    EXPECT_THAT(server.asked, ElementsAre("GET /to-" + host + " x-app=key ", "GET /elsewhere x-app= "));
    EXPECT_EQ(navigations.back(), server.Url("/elsewhere", host).Str());
    EXPECT_EQ(address, server.Url("/elsewhere", host));
  }
}

TEST_F(PageInEngine, AnAddressKeepsItsLetters) {
  page.Load({.url = server.Url("/café")});
  ASSERT_TRUE(RunUntil([&] { return !server.asked.empty(); }));
  EXPECT_EQ(server.asked[0], "GET /café x-app= ");
}

TEST_F(PageInEngine, NoOtherRequestGetsTheHeadersOfALoad) {
  page.Load({.url = server.Url("/page"), .headers = kKey});
  const Text leave = "location.href = '" + server.Url("/elsewhere", "localhost") + "'";
  // Goes to the engine directly, as page.Run would not run a script before the document is there.
  // The page has to leave while the load with the key is still on its way.
  webkit_web_view_evaluate_javascript(page.View(), leave.c_str(), -1, nullptr, nullptr, nullptr, nullptr, nullptr);
  ASSERT_TRUE(RunUntil([&] { return Title() == "/elsewhere"; }));
  // Whether /page was asked for by then depends on timing, so the list is searched and not
  // compared as a whole.
  EXPECT_THAT(server.asked, Contains("GET /elsewhere x-app= "));
}

TEST_F(PageInEngine, ThePageThatOneLeftComesBackOnlyIfTheWebViewAllowsIt) {
  Open("/first");
  Run("location.href = '/second'");
  ASSERT_TRUE(RunUntil([&] { return Title() == "/second" && page.IsLoaded(); }));
  mayNavigate = false;
  Run("history.back()");
  // The first navigation was to /second, the second is the way back. It is refused, and the wait
  // after it would show a page that came back all the same.
  ASSERT_TRUE(RunUntil([&] { return navigations.size() == 2; }));
  RunFor(200);
  EXPECT_EQ(Title(), "/second");
}

// It may do so while it waits for a file, too.
TEST_F(PageInEngine, APageMayGiveItselfAnotherAddress) {
  Open("/page");
  Run("history.pushState({}, '', '/inbox')");
  EXPECT_TRUE(RunUntil([&] { return address == server.Url("/inbox"); }));
  Run("location.href = '/never'");
  // pushState asks the server for nothing, so the two requests are /page and /never.
  ASSERT_TRUE(RunUntil([&] { return server.asked.size() == 2; }));
  Run("history.pushState({}, '', '/outbox'); stop()");
  EXPECT_TRUE(RunUntil([&] { return address == server.Url("/outbox"); }));
}

// What comes before the next document was meant for the former one.
TEST_F(PageInEngine, AScriptRunsInADocumentThatIsThere) {
  Open("/page");
  page.Load({.url = server.Url("/next")});
  // Called when /next has not arrived. In either document the script would lead to /elsewhere, so
  // the title /next shows that it ran in neither.
  Run("location.href = '" + server.Url("/elsewhere").Str() + "'");
  ASSERT_TRUE(RunUntil([&] { return page.IsLoaded() && !Title().empty(); }));
  EXPECT_EQ(Title(), "/next");
}

// What the engine then gives up is the rest of the former document, and not the next one.
TEST_F(PageInEngine, APageMayLeaveBeforeAllOfItIsThere) {
  Open("/album");
  Run("location.href = '/next'");
  ASSERT_TRUE(RunUntil([&] { return Title() == "/next" && page.IsLoaded(); }));
  // One end for each document and no error, although the image of /album was given up.
  EXPECT_THAT(finished, ElementsAre(0, 0));
}

TEST_F(PageInEngine, ALoadWhoseProcessEndsHasFailed) {
  page.Load({.url = server.Url("/never"), .headers = kKey});
  ASSERT_TRUE(RunUntil([&] { return !server.asked.empty(); }));
  webkit_web_view_terminate_web_process(page.View());
  ASSERT_TRUE(RunUntil([&] { return !finished.empty(); }));
  // Exactly one end, and not a success. A load whose end went unreported would leave the list
  // empty.
  EXPECT_THAT(finished, ElementsAre(testing::Ne(0)));
}

// A dialog would hold every page of the client, and keep it from ending. What the user is told ends with the page.
TEST_F(PageInEngine, APageThatPrintsHoldsNobodyUp) {
  Open("/page");
  Run("print()");
  EXPECT_TRUE(RunUntil([&] { return said.size() == 1; }));
  Run("location.href = '/next'");
  // The first text is about the print, the second comes when the page that asked for it is gone.
  EXPECT_TRUE(RunUntil([&] { return said.size() == 2; }));
  EXPECT_EQ(said.back(), "127.0.0.1 is open");
}

// What tells the main frame's messages from those of a frame stays hidden, also from a page that writes itself anew.
TEST_F(PageInEngine, APageCannotOverhearHowItsMessagesAreSigned) {
  Open("/page");
  // The spy notes each text that passes through Function.prototype.call, and uses Reflect.apply so
  // as not to call itself. The document is then written anew and sends 'mine' while the spy is in
  // place. The real call is put back before the second message reports the list. An empty list
  // joins to nothing, hence "seen: ".
  Run("const seen = [], {call} = Function.prototype;"
      "const spy = function(...texts) { seen.push(...texts.filter(text => typeof text == 'string'));"
      "                                 return Reflect.apply(call, this, texts); };"
      "Function.prototype.call = spy;"
      "document.open(); document.write('<title>written</title>'); document.close();"
      "webkit.messageHandlers.jsOCHelper.postMessage('mine');"
      "Function.prototype.call = call;"
      "webkit.messageHandlers.jsOCHelper.postMessage('seen: ' + seen)");
  ASSERT_TRUE(RunUntil([&] { return messages.size() == 2; }));
  EXPECT_THAT(messages, ElementsAre("mine", "seen: "));
}

TEST_F(PageInEngine, ACookieGoesWhateverItsValueIs) {
  // Cookies are set and deleted in the background, so the page is asked again at each turn and its
  // latest answer is compared.
  const auto waitForCookies = [&](const std::string& cookies) {
    return RunUntil([&] {
      Run("webkit.messageHandlers.jsOCHelper.postMessage(document.cookie)");
      return !messages.empty() && messages.back() == cookies;
    });
  };
  Open("/page");
  page.SetCookie({.name = "a", .value = "1", .domain = "127.0.0.1", .path = "/"});
  page.SetCookie({.name = "b", .value = "2", .domain = "127.0.0.1", .path = "/"});
  ASSERT_TRUE(waitForCookies("a=1; b=2"));
  page.DeleteCookie({.name = "a", .domain = "127.0.0.1", .path = "/"});
  EXPECT_TRUE(waitForCookies("b=2"));
}

// Of what brings no document the page is told, and lives on. No file is saved without a word.
TEST_F(PageInEngine, AFileLeavesThePageAlive) {
  Open("/page");
  // The end of /page has to be in the list before it is cleared, or it would be taken for the end
  // of the file's load.
  ASSERT_TRUE(RunUntil([&] { return finished.size() == 1; }));
  for (const char* file : {"/file", "/attached"}) {
    finished.clear();
    said.clear();
    Run(std::string("location.href = '") + file + "'");
    ASSERT_TRUE(RunUntil([&] { return finished.size() == 1; }));
    EXPECT_NE(finished[0], 0);
    EXPECT_TRUE(RunUntil([&] { return said.size() == 1; }));
    EXPECT_EQ(Title(), "/page");
  }
  // The address has %20 where the file's name has a space. The title "a file" shows that the page
  // came from the folder, and that the page was still able to move on.
  Run("location.href = '/log%20in'");
  EXPECT_TRUE(RunUntil([&] { return Title() == "a file"; }));
  Run("location.href = '/next'");
  EXPECT_TRUE(RunUntil([&] { return Title() == "/next"; }));
}

}  // namespace

// The browser engine keeps what it has to the end of the process.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() { return "detect_leaks=0"; }

// GoogleTest goes first and takes its own flags out of the arguments before the main loop gets
// them. The loop and the page requests are set up once, before the first test makes a page.
int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  host::StartMainLoop(argc, argv);
  host::ServePageRequests();
  return RUN_ALL_TESTS();
}
