#include "host/Session.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "host/MainLoop.h"

namespace host {
namespace {

constexpr int kAttemptMs = 50;
constexpr int kAttempts = 60000 / kAttemptMs;  // a build machine may have much else to do

// What the scripts of a session may use beside what the page has.
constexpr const char* kHelpers = R"(
  const same = (a, b) => JSON.stringify(a) === JSON.stringify(b);
  const expect = (actual, expected, what = "") => {
    if (!same(actual, expected)) throw new Error(`${what} is ${JSON.stringify(actual)}, not ${JSON.stringify(expected)}`);
  };
  const until = async (test) => {
    for (let i = 0; i < 1200; ++i) {
      const value = test();
      if (value) return value;
      await new Promise(done => setTimeout(done, 50));
    }
    throw new Error("waited in vain for " + test);
  };
)";

struct Search {
  const std::string& label;
  GtkButton* found = nullptr;
};

void FindButton(GtkWidget* widget, gpointer data) {
  auto* search = static_cast<Search*>(data);
  if (search->found) return;
  if (GTK_IS_BUTTON(widget)) {
    const char* label = gtk_button_get_label(GTK_BUTTON(widget));
    if (label && search->label == label && gtk_widget_is_sensitive(widget)) search->found = GTK_BUTTON(widget);
  }
  if (GTK_IS_CONTAINER(widget)) gtk_container_forall(GTK_CONTAINER(widget), FindButton, data);
}

}  // namespace

Session::Session(Client& client, const std::string& file, std::function<bool()> mayEnd)
    : client_(client), mayEnd_(std::move(mayEnd)) {
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);) {
    if (!line.empty() && line[0] == '@') {
      const size_t blank = line.find(' ');
      steps_.push_back({line.substr(1, blank - 1), blank == std::string::npos ? "" : line.substr(blank + 1), ""});
    } else if (!steps_.empty()) {
      steps_.back().script += line + "\n";
    }
  }
  if (steps_.empty()) Fail("no steps in " + file);
}

void Session::Play() {
  g_timeout_add(
      kAttemptMs,
      +[](gpointer data) -> gboolean {
        auto* session = static_cast<Session*>(data);
        if (session->failed_) return QuitMainLoop(), G_SOURCE_REMOVE;
        if (session->step_ == session->steps_.size()) {
          if (session->mayEnd_ && !session->mayEnd_()) return G_SOURCE_CONTINUE;
          return QuitMainLoop(), G_SOURCE_REMOVE;
        }
        const Step& step = session->steps_[session->step_];
        if (session->Try(step)) return G_SOURCE_REMOVE;
        if (++session->attempts_ > kAttempts) session->Fail("nothing to " + step.action + ": " + step.argument);
        return G_SOURCE_CONTINUE;
      },
      this);
}

bool Session::Try(const Step& step) {
  if (step.action == "press") {
    Search search{step.argument};
    GList* windows = gtk_window_list_toplevels();
    for (GList* window = windows; window; window = window->next) FindButton(GTK_WIDGET(window->data), &search);
    g_list_free(windows);
    if (!search.found) return false;
    gtk_button_clicked(search.found);
    Next();
    return true;
  }
  if (step.action == "run") {
    if (std::system(step.argument.c_str()) != 0) Fail("failed: " + step.argument);
    Next();
    return true;
  }
  if (step.action == "close") {
    gtk_widget_destroy(gtk_widget_get_toplevel(GTK_WIDGET(client_.Tabs())));
    step_ = steps_.size();
    return true;
  }
  if (step.action == "page") {
    const std::shared_ptr<BrowserPage> page = client_.FindPage(step.argument);
    if (!page || !page->IsLoaded()) return false;
    webkit_web_view_call_async_javascript_function(page->View(), (kHelpers + step.script).c_str(), -1, nullptr, nullptr,
                                                   nullptr, nullptr, OnScriptDone, this);
    return true;
  }
  Fail("no such step: @" + step.action);
  return false;
}

void Session::OnScriptDone(GObject* view, GAsyncResult* result, gpointer data) {
  auto* session = static_cast<Session*>(data);
  GError* error = nullptr;
  JSCValue* value = webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error);
  if (error) session->Fail(error->message);
  g_clear_error(&error);
  g_clear_object(&value);
  session->Next();
}

void Session::Next() {
  const Step& step = steps_[step_];
  std::printf("%s %s %s\n", failed_ ? "FAILED" : "ok    ", step.action.c_str(), step.argument.c_str());
  std::fflush(stdout);
  ++step_;
  attempts_ = 0;
  Play();
}

void Session::Fail(const std::string& why) {
  std::fprintf(stderr, "session: %s\n", why.c_str());
  failed_ = true;
}

}  // namespace host
