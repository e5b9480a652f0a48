// The simulated meeting, in the meeting's window: who is in it, and buttons for what happens there.
#pragma once

#include <vector>

#include "host/Client.h"
#include "vExa/jssdk/ConsentRequest.h"

namespace host {

class MeetingPanel {
 public:
  explicit MeetingPanel(Client& client);
  MeetingPanel(const MeetingPanel&) = delete;

  GtkBox* Box() const { return box_; }

 private:
  bool Perform(quol_apps::ConsentItem item);
  void MuteMe(bool mute);
  void Join();
  void Leave();
  void ChangeView();
  void ShowPeople();

  quol_apps::IVexaService& service_;
  GtkBox* const box_ = GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 6));
  GtkWidget* const people_ = gtk_label_new("");
  std::vector<int> guests_;
  bool showsGallery_ = false;
};

}  // namespace host
