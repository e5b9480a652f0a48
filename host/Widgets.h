// The few pieces that both windows of the client are made of.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

namespace host {

// `pressed` lives as long as the button.
void OnPress(GtkWidget* button, std::function<void()> pressed);
void OnDestroy(GtkWidget* widget, std::function<void()> destroyed);
void AddButton(GtkBox* box, const char* label, std::function<void()> pressed);

// A question beside the window, which stays usable; the next one comes when it is answered. A dialog that is closed counts
// as declined.
struct Question {
  std::string asker;
  std::string title;
  std::string text;
  std::function<void(bool allowed)> answered;
  std::string yes = "Allow";
  std::string no = "Decline";
};
void Ask(GtkWidget* window, Question question);
// Those of a page that has closed.
void WithdrawQuestions(const std::string& asker);

// Something of the client's at the left, its apps at the right, or `hint` while there is none, and a line of news below.
// Closing it ends the main loop; the widgets stay, because work that is already due may still touch them.
void ShowWindow(const char* title, GtkBox* left, GtkNotebook* apps, const char* hint, GtkLabel* status);

}  // namespace host
