#include "host/MeetingPanel.h"

#include "host/Widgets.h"
#include "platform/meeting/Meeting.h"

namespace host {
namespace {

using platform::Meeting;
using quol_apps::ConsentItem;

constexpr int kMe = 1;  // the meeting's first person
constexpr int32_t kSpeakerView = 1, kGalleryView = 2;

}  // namespace

MeetingPanel::MeetingPanel(Client& client) : service_(client.Service()) {
  gtk_box_pack_start(box_, people_, TRUE, TRUE, 0);
  AddButton(box_, "Mute me", [this] { MuteMe(true); });
  AddButton(box_, "Unmute me", [this] { MuteMe(false); });
  AddButton(box_, "Somebody joins", [this] { Join(); });
  AddButton(box_, "Somebody leaves", [this] { Leave(); });
  AddButton(box_, "Change the view", [this] { ChangeView(); });
  for (const MarketplaceApp& app : client.Apps())
    AddButton(box_, ("Open " + app.name).c_str(), [&client, id = app.id] { client.OpenApp(id); });
  client.perform = [this](const quol_apps::JsCallConsentRequest& request) { return Perform(request.consentItem); };
  ShowPeople();
}

bool MeetingPanel::Perform(ConsentItem item) {
  if (item != ConsentItem::MuteMyAudio && item != ConsentItem::UnmuteMyAudio) return false;
  MuteMe(item == ConsentItem::MuteMyAudio);
  return true;
}

void MeetingPanel::MuteMe(bool mute) {
  Meeting::ChangePerson(kMe, [mute](ConfUser& me) { me.audio.muted = mute; });
  service_.TriggerJsEventOnMyAudioChange();
  ShowPeople();
}

void MeetingPanel::Join() {
  guests_.push_back(Meeting::AddPerson("Guest " + std::to_string(guests_.size() + 1)));
  ShowPeople();
}

void MeetingPanel::Leave() {
  if (guests_.empty()) return;
  Meeting::RemovePerson(guests_.back());
  guests_.pop_back();
  ShowPeople();
}

void MeetingPanel::ChangeView() {
  showsGallery_ = !showsGallery_;
  service_.TriggerJsEventOnMeetingViewChange(showsGallery_ ? kGalleryView : kSpeakerView);
}

void MeetingPanel::ShowPeople() {
  std::string names = "In this meeting:\n";
  const auto state = Meeting::Lock();
  for (const ConfUser& user : state->Here().users) names += "\n" + user.screenName.Str() + (user.audio.muted ? " (muted)" : "");
  gtk_label_set_text(GTK_LABEL(people_), names.c_str());
}

}  // namespace host
