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

  GtkBox* Box() const { return mBox; }

 private:
  bool Perform(quol_apps::ConsentItem item);
  void MuteMe(bool mute);
  void Join();
  void Leave();
  void ChangeView();
  void ShowPeople();

  quol_apps::IVexaService& mService;
  GtkBox* const mBox = GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 6));
  GtkWidget* const mPeople = gtk_label_new("");
  std::vector<int> mGuests;
  bool mShowsGallery = false;
};

}  // namespace host
