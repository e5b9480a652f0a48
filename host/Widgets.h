// The few pieces that both windows of the client are made of.
#pragma once

#include <gtk/gtk.h>

#include <functional>

namespace host {

// `pressed` lives as long as the button.
void OnPress(GtkWidget* button, std::function<void()> pressed);
void OnDestroy(GtkWidget* widget, std::function<void()> destroyed);
void AddButton(GtkBox* box, const char* label, std::function<void()> pressed);

// A question beside the window, which stays usable. A dialog that is closed counts as declined.
void Ask(GtkWidget* window, const char* question, std::function<void(bool allowed)> answered);

// Something of the client's at the left, its apps at the right, a line of news below. Closing it ends the main loop; the
// widgets stay, because work that is already due may still touch them.
void ShowWindow(const char* title, GtkBox* left, GtkNotebook* apps, GtkLabel* status);

}  // namespace host
