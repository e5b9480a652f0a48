// What the meeting's window remembers from one meeting to the next.
#include "platform/Settings.h"
#include "tests/support/MeetingPages.h"

namespace {

using quol_apps::IVexaService;

using MeetingPreferences = tests::MeetingPages;

TEST_F(MeetingPreferences, AToolTipIsShownOnce) {
  constexpr uint32_t kNotServed = 5;
  const struct {
    uint32_t (IVexaService::*wasShown)();
    void (IVexaService::*show)();
    const char* key;
  } tips[] = {
      {&IVexaService::GetCollapseToolTipPromptState, &IVexaService::SetCollapseToolTipPromptState,
       "com.quol.client.vexa.meeting.collapse.toolTipPromptState"},
      {&IVexaService::GetCollaborateToolTipPromptState, &IVexaService::SetCollaborateToolTipPromptState,
       "com.quol.client.vexa.meeting.collaborate.toolTipPromptState"},
  };
  const auto nextMeeting = [&](bool hasApps) {
    platform::Meeting::Lock()->Here().app.state = hasApps ? 0 : kNotServed;
    host.module().ReleaseConfService();
    IVexaService* service = host.module().GetConfService(true);
    service->InitVexaService();
    return service;
  };
  for (const auto& [wasShown, show, key] : tips) {
    SCOPED_TRACE(key);
    IVexaService* service = nextMeeting(false);
    EXPECT_TRUE((service->*wasShown)()) << "there is nothing to point at";
    (service->*show)();

    service = nextMeeting(true);
    EXPECT_FALSE((service->*wasShown)());
    (service->*show)();
    EXPECT_TRUE((nextMeeting(true)->*wasShown)());
    bool stored = false;
    Kor::GetQuolAppPropDataApi()->ReadBool(key, stored, "QuolApps");
    EXPECT_TRUE(stored);
  }
}

TEST_F(MeetingPreferences, TheBulletIsCheckedUntilItIsUnchecked) {
  EXPECT_FALSE(host.service().GetBulletChecked());
  for (const bool checked : {true, false}) {
    EXPECT_TRUE(host.service().SetBulletChecked(checked));
    EXPECT_EQ(host.service().GetBulletChecked(), checked);
  }
}

}  // namespace
