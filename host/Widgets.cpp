/*
 * Connects GTK signals to std::function handlers, puts questions to the user one at a time, and
 * lays out the window. Questions queue in g_questions, and the front one is on screen in g_dialog.
 * Its response takes it off the queue, shows the next and only then reports the answer. The queue
 * has no lock, so all of this belongs to GTK's thread.
 */
#include "host/Widgets.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "host/MainLoop.h"

namespace host {
namespace {

// Of a question and of a button: a page may put a long address or name into it.
constexpr glong kMostLetters = 500, kMostButtonLetters = 40;

// The handler is moved to the heap and deleted with the signal's closure, so it lives as long as
// the connection. Arguments must match what the signal passes between the widget and the user
// data, such as an int for "response".
template <class... Arguments>
void Connect(GtkWidget* widget, const char* signal, std::function<void(Arguments...)> handler) {
  using Handler = std::function<void(Arguments...)>;
  // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast.
  const auto call = +[](GtkWidget*, Arguments... arguments, Handler* kept) { (*kept)(arguments...); };
  g_signal_connect_data(
      widget, signal, G_CALLBACK(call), new Handler(std::move(handler)),
      [](gpointer kept, GClosure*) { delete static_cast<Handler*>(kept); }, GConnectFlags(0));
}

std::deque<Question> g_questions;  // the first one is shown
GtkWidget* g_dialog = nullptr;     // in this

// Counts characters, not bytes, so a UTF-8 letter is never cut in two. The minimum keeps the end
// inside the text: with a limit of 40, "Allow" stays whole.
std::string Shorten(const std::string& text, glong letters) {
  g_autofree char* start = g_utf8_substring(text.c_str(), 0, std::min(g_utf8_strlen(text.c_str(), -1), letters));
  return start;
}

// The queue must not be empty here.
void ShowQuestion(GtkWidget* window) {
  const Question& question = g_questions.front();
  // The text goes through "%s", so a percent sign in it is not read as a format.
  GtkWidget* dialog = g_dialog =
      gtk_message_dialog_new(GTK_WINDOW(window), GtkDialogFlags(0), GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "%s",
                             Shorten(question.text, kMostLetters).c_str());
  gtk_window_set_title(GTK_WINDOW(dialog), question.title.c_str());
  GtkWidget* area = gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(dialog));
  g_autoptr(GList) labels = gtk_container_get_children(GTK_CONTAINER(area));
  gtk_label_set_line_wrap_mode(GTK_LABEL(labels->data), PANGO_WRAP_WORD_CHAR);  // an address is one word
  gtk_dialog_add_buttons(GTK_DIALOG(dialog), Shorten(question.no, kMostButtonLetters).c_str(), GTK_RESPONSE_REJECT,
                         Shorten(question.yes, kMostButtonLetters).c_str(), GTK_RESPONSE_ACCEPT, nullptr);
  // Destroying the dialog drops this very connection, but GLib keeps the closure and its captures
  // until the call returns.
  Connect(dialog, "response", std::function([dialog, window](int response) {
            gtk_widget_destroy(dialog);
            const Question answered = std::move(g_questions.front());
            g_questions.pop_front();
            if (!g_questions.empty()) ShowQuestion(window);
            // Closing the dialog by other means gives another response and counts as no. The
            // answer comes last, so a handler that calls Ask finds the queue already in order.
            answered.answered(response == GTK_RESPONSE_ACCEPT);
          }));
  gtk_widget_show_all(dialog);
}

}  // namespace

void OnPress(GtkWidget* button, std::function<void()> pressed) { Connect(button, "clicked", std::move(pressed)); }

void OnDestroy(GtkWidget* widget, std::function<void()> destroyed) { Connect(widget, "destroy", std::move(destroyed)); }

void AddButton(GtkBox* box, const char* label, std::function<void()> pressed) {
  GtkWidget* button = gtk_button_new_with_label(label);
  OnPress(button, std::move(pressed));
  gtk_box_pack_start(box, button, FALSE, FALSE, 0);
}

void Ask(GtkWidget* window, Question question) {
  g_questions.push_back(std::move(question));
  // With more than one in the queue a dialog is already open, and its response will bring this
  // question up in turn.
  if (g_questions.size() == 1) ShowQuestion(window);
}

void WithdrawQuestions(const std::string& asker) {
  if (g_questions.empty()) return;
  const Question& shown = g_questions.front();
  // Waiting questions go without an answer, and they go first, or the response below could show
  // one of them. With A shown and B and A waiting, the second A is erased, the first is answered
  // no, and B appears. The front one is kept, so `shown` stays valid.
  std::erase_if(g_questions, [&](const Question& question) { return &question != &shown && question.asker == asker; });
  if (shown.asker == asker) gtk_dialog_response(GTK_DIALOG(g_dialog), GTK_RESPONSE_REJECT);
}

void ShowWindow(const char* title, GtkBox* left, GtkNotebook* apps, const char* hint, GtkLabel* status) {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_title(GTK_WINDOW(window), title);
  gtk_window_set_default_size(GTK_WINDOW(window), 1000, 640);
  GtkWidget* all = gtk_box_new(GTK_ORIENTATION_VERTICAL, 6);
  GtkWidget* panes = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
  gtk_widget_set_size_request(GTK_WIDGET(left), 280, -1);
  gtk_box_pack_start(GTK_BOX(panes), GTK_WIDGET(left), FALSE, FALSE, 6);
  GtkWidget* hintLabel = gtk_label_new(nullptr);
  // The hint is read as Pango markup, so a literal "<" or "&" in it must be escaped.
  gtk_label_set_markup(GTK_LABEL(hintLabel), hint);
  gtk_label_set_justify(GTK_LABEL(hintLabel), GTK_JUSTIFY_CENTER);
  gtk_box_pack_start(GTK_BOX(panes), hintLabel, TRUE, TRUE, 0);
  gtk_box_pack_start(GTK_BOX(panes), GTK_WIDGET(apps), TRUE, TRUE, 0);
  gtk_box_pack_start(GTK_BOX(all), panes, TRUE, TRUE, 0);
  // However many tabs there are, and however long a page's news, the window stays as wide as it is.
  gtk_notebook_set_scrollable(apps, TRUE);
  gtk_label_set_ellipsize(status, PANGO_ELLIPSIZE_END);
  gtk_box_pack_start(GTK_BOX(all), GTK_WIDGET(status), FALSE, FALSE, 6);
  gtk_container_add(GTK_CONTAINER(window), all);
  // TRUE stops GTK from destroying the window; closing it only ends the main loop.
  const auto onClose = +[]() -> gboolean {
    QuitMainLoop();
    return TRUE;
  };
  g_signal_connect(window, "delete-event", G_CALLBACK(onClose), nullptr);
  gtk_widget_show_all(window);
  const auto showEither = +[](GtkNotebook* apps, GtkWidget*, guint, GtkWidget* hint) {
    const bool hasApps = gtk_notebook_get_n_pages(apps) > 0;
    gtk_widget_set_visible(GTK_WIDGET(apps), hasApps);
    gtk_widget_set_visible(hint, !hasApps);
  };
  g_signal_connect(apps, "page-added", G_CALLBACK(showEither), hintLabel);
  g_signal_connect(apps, "page-removed", G_CALLBACK(showEither), hintLabel);
  // No page signal has come yet, so the first choice is made by hand. It has to follow
  // gtk_widget_show_all, which would show both the hint and the notebook.
  showEither(apps, nullptr, 0, hintLabel);
}

}  // namespace host
