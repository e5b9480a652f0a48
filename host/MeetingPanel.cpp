/*
 * Builds a column of widgets through which a person plays a simulated meeting. Muting, joining,
 * leaving and changing the view first change the state, then tell the module, redraw the list of
 * people, or do both. A page's consent request to mute or unmute takes the same path as the
 * buttons, by way of client.perform.
 */
#include "host/MeetingPanel.h"

#include "host/Widgets.h"
#include "platform/meeting/Meeting.h"

namespace host {
namespace {

using platform::Meeting;
using quol_apps::ConsentItem;

constexpr int kMe = 1;  // the meeting's first person
constexpr int kPeopleHeight = 120;
constexpr int32_t kSpeakerView = 1, kGalleryView = 2;

}  // namespace

MeetingPanel::MeetingPanel(Client& client) : mService(client.Service()) {
  GtkWidget* list = gtk_scrolled_window_new(nullptr, nullptr);
  gtk_container_add(GTK_CONTAINER(list), mPeople);
  gtk_scrolled_window_set_min_content_height(GTK_SCROLLED_WINDOW(list), kPeopleHeight);  // however many apps there are
  gtk_label_set_xalign(GTK_LABEL(mPeople), 0);
  gtk_widget_set_valign(mPeople, GTK_ALIGN_START);
  gtk_widget_set_margin_top(mPeople, 6);
  gtk_box_pack_start(mBox, list, TRUE, TRUE, 0);
  AddButton(mBox, "Mute me", [this] { MuteMe(true); });
  AddButton(mBox, "Unmute me", [this] { MuteMe(false); });
  AddButton(mBox, "Somebody joins", [this] { Join(); });
  AddButton(mBox, "Somebody leaves", [this] { Leave(); });
  AddButton(mBox, "Change the view", [this] { ChangeView(); });
  for (const MarketplaceApp& app : client.Apps())
    AddButton(mBox, ("Open " + app.name).c_str(), [&client, id = app.id] { client.OpenApp(id); });
  // This handler and the buttons keep `this`, so the panel has to outlive their last use.
  client.perform = [this](const quol_apps::JsCallConsentRequest& request) { return Perform(request.consentItem); };
  ShowPeople();
}

bool MeetingPanel::Perform(ConsentItem item) {
  if (item != ConsentItem::MuteMyAudio && item != ConsentItem::UnmuteMyAudio) return false;
  MuteMe(item == ConsentItem::MuteMyAudio);
  return true;
}

void MeetingPanel::MuteMe(bool mute) {
  // The state changes before the event goes out, so whoever reads the meeting on hearing it finds
  // the new value.
  Meeting::ChangePerson(kMe, [mute](ConfUser& me) { me.audio.muted = mute; });
  mService.TriggerJsEventOnMyAudioChange();
  ShowPeople();
}

void MeetingPanel::Join() {
  // The number counts the guests present: after two comes Guest 3, and once that one has left, the
  // next is Guest 3 again.
  mGuests.push_back(Meeting::AddPerson("Guest " + std::to_string(mGuests.size() + 1)));
  ShowPeople();
}

void MeetingPanel::Leave() {
  if (mGuests.empty()) return;
  Meeting::RemovePerson(mGuests.back());
  mGuests.pop_back();
  ShowPeople();
}

void MeetingPanel::ChangeView() {
  mShowsGallery = !mShowsGallery;
  // The flag is already turned, so the first press sends 2 and the second sends 1.
  mService.TriggerJsEventOnMeetingViewChange(mShowsGallery ? kGalleryView : kSpeakerView);
}

void MeetingPanel::ShowPeople() {
  std::string names = "In this meeting:\n";
  const auto state = Meeting::Lock();
  for (const ConfUser& user : state->Here().users)
    names += "\n" + user.screenName.Str() + (user.audio.muted ? " (muted)" : "");
  gtk_label_set_text(GTK_LABEL(mPeople), names.c_str());
}

}  // namespace host
