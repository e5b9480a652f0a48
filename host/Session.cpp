/*
 * Plays a list of steps against the running client, driven by a timer in the main loop. Each Tick
 * tries the current step again until Take reports Done, so waiting for a button or a page does not
 * block the client. A page script is started once and stays Begun until OnScriptDone moves on to
 * the next step. A failure only sets a flag, which the next Tick reads to stop the loop.
 */
#include "host/Session.h"

#include <csignal>
#include <cstdio>
#include <fstream>

#include "host/MainLoop.h"

namespace host {
namespace {

constexpr int kTickMs = 50;
// 90000 / 50 = 1800 ticks, about 90 seconds for a step. The helper `until` gives up after 1200
// waits of 50 ms, about 60 seconds, so its own error normally comes first.
constexpr int kMostTicks = 90000 / kTickMs;  // a build machine may have much else to do

// What the scripts of a session may use beside what the page has.
constexpr const char* kHelpers = R"(
  const expect = (actual, expected, what) => {
    const [is, shouldBe] = [JSON.stringify(actual), JSON.stringify(expected)];
    if (is !== shouldBe) throw new Error(`${what} is ${is}, not ${shouldBe}`);
  };
  const until = async (test) => {
    for (let i = 0; i < 1200; ++i) {
      const value = test();
      if (value) return value;
      await new Promise(done => setTimeout(done, 50));
    }
    throw new Error("waited in vain for " + test);
  };
  const hear = async (name, test = () => true) =>
      (await until(() => heard.find(event => event.name === name && test(event.data)))).data;
  // Done when the next page has begun to load.
  const leaveFor = (href) => new Promise(done => {
    onpagehide = () => { done(); };
    Object.assign(document.createElement("a"), {href}).click();
  });
)";

// Searches depth first for an exact label and returns the first match, or null. It frees the list
// it is given, at each level, so callers must pass one they own.
GtkButton* FindButton(GList* widgets, const std::string& label) {
  GtkButton* found = nullptr;
  for (GList* each = widgets; each && !found; each = each->next) {
    if (GTK_IS_BUTTON(each->data) && g_strcmp0(gtk_button_get_label(GTK_BUTTON(each->data)), label.c_str()) == 0)
      found = GTK_BUTTON(each->data);
    else if (GTK_IS_CONTAINER(each->data))
      found = FindButton(gtk_container_get_children(GTK_CONTAINER(each->data)), label);
  }
  g_list_free(widgets);
  return found;
}

}  // namespace

Session::Session(Client& client, const std::string& file, Facts facts) : mClient(client), mFacts(std::move(facts)) {
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);) {
    if (line.starts_with('@')) {
      // "@press Mute me" has its blank at 6, which gives "press" and "Mute me". "@close" has none,
      // so the rest of the line is the action and the argument stays empty.
      const size_t blank = line.find(' ');
      mSteps.push_back({line.substr(1, blank - 1), blank == std::string::npos ? "" : line.substr(blank + 1), ""});
    } else if (!mSteps.empty()) {
      // Lines before the first step belong to none and are dropped.
      mSteps.back().script += line + "\n";
    }
  }
  // A file that cannot be opened ends here too. The timer still starts, and its first tick stops
  // the main loop.
  if (mSteps.empty()) Fail("no steps in " + file);
  // The timer holds a bare pointer, so the session must live until Tick has returned false.
  g_timeout_add(
      kTickMs, [](gpointer session) -> gboolean { return static_cast<Session*>(session)->Tick(); }, this);
}

bool Session::Tick() {
  if (mFailed || mNext == mSteps.size()) {
    // mFailed is tested first because a session without steps has no last one. After "stay" or
    // "close" the loop is left for something else to end.
    const bool endsOtherwise = !mFailed && (mSteps.back().action == "stay" || mSteps.back().action == "close");
    if (!endsOtherwise) QuitMainLoop();
    return false;
  }
  const Step& step = mSteps[mNext];
  // While a script runs the step is not taken again, but its ticks still count towards the limit.
  const Progress progress = mScriptRuns ? Progress::Begun : Take(step);
  mScriptRuns = progress == Progress::Begun;
  if (progress == Progress::Done)
    Next();
  else if (++mTicks > kMostTicks)
    Fail("waited in vain at @" + step.action + " " + step.argument);
  return true;
}

Session::Progress Session::Take(const Step& step) {
  if (step.action == "page" || step.action == "reload" || step.action.starts_with("kill")) return TakeInPage(step);
  if (step.action == "press" || step.action == "see") {
    GtkButton* button = FindButton(gtk_window_list_toplevels(), step.argument);
    if (!button) return Progress::NotYet;
    if (step.action == "press") gtk_button_clicked(button);
  } else if (step.action == "status") {
    if (mClient.Status().Str() != step.argument) return Progress::NotYet;
  } else if (step.action == "until" && mFacts.contains(step.argument)) {
    // An unknown fact does not get here: it falls through to the last branch and fails as no such
    // step.
    if (!mFacts.at(step.argument)()) return Progress::NotYet;
  } else if (step.action == "close") {
    gtk_window_close(GTK_WINDOW(mClient.Window()));
  } else if (step.action == "crash") {
    // Nothing is cleaned up or flushed after this; the lines of earlier steps are out because Next
    // flushes each one.
    std::raise(SIGKILL);
  } else if (step.action != "stay") {
    // Done is still returned, so that Next prints this step as FAILED.
    Fail("no such step: @" + step.action + " " + step.argument);
  }
  return Progress::Done;
}

Session::Progress Session::TakeInPage(const Step& step) {
  const std::shared_ptr<BrowserPage> page = mClient.FindPage(step.argument);
  if (!page || !page->IsLoaded()) return Progress::NotYet;
  if (step.action == "reload") {
    page->Reload();
    return Progress::Done;
  }
  if (step.action.starts_with("kill")) {
    g_autoptr(GObject) first = G_OBJECT(g_object_ref(page->View()));  // kept, or the next view could have its address
    // For "kill-twice" the loop below waits until the page has another view. GLib does not
    // dispatch a timer within itself, so Tick is not entered again meanwhile.
    webkit_web_view_terminate_web_process(page->View());
    if (step.action == "kill") return Progress::Done;
    while (G_OBJECT(page->View()) == first) g_main_context_iteration(nullptr, TRUE);
    webkit_web_view_terminate_web_process(page->View());
    return Progress::Done;
  }
  // Helpers and script become the body of one async function, so a step may use await and return.
  webkit_web_view_call_async_javascript_function(page->View(), (kHelpers + step.script).c_str(), -1, nullptr, nullptr,
                                                 nullptr, nullptr, OnScriptDone, this);
  return Progress::Begun;
}

// What a script returns is shown.
void Session::OnScriptDone(GObject* view, GAsyncResult* result, gpointer data) {
  auto* session = static_cast<Session*>(data);
  g_autoptr(GError) error = nullptr;
  g_autoptr(JSCValue) value = webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error);
  if (error) {
    session->Fail(error->message);
  } else if (jsc_value_is_string(value)) {
    g_autofree char* text = jsc_value_to_string(value);
    std::printf("%s\n", text);
  }
  // Next comes after Fail because it prints the outcome from mFailed.
  session->mScriptRuns = false;
  session->Next();
}

void Session::Next() {
  const Step& step = mSteps[mNext++];
  std::printf("%s %s %s\n", mFailed ? "FAILED" : "ok    ", step.action.c_str(), step.argument.c_str());
  std::fflush(stdout);
  // Each step gets the full time anew.
  mTicks = 0;
}

void Session::Fail(const std::string& why) {
  std::fprintf(stderr, "session: %s\n", why.c_str());
  mFailed = true;
}

}  // namespace host
