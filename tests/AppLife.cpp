// The main road of an app's life: it opens, configures itself, asks, and hears what it asked to hear.
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"

namespace {

using AppLife = tests::HostTest;
using tests::Page;
using tests::Parse;

// Follows one app step by step: two marketplace requests, the page load, one OnAppOpen at the
// host, then config, a call and an event. The steps build on each other; before config the page
// has listed no event to hear.
TEST_F(AppLife, LeadsFromTheMarketplaceToAnEvent) {
  Page page = host.OpenApp("app-1");
  // Nothing is cached yet: the context request needs the launcher's token first.
  EXPECT_EQ(host.marketplace.SentTypes(), (std::vector<uint32_t>{3510, 3502}));
  EXPECT_EQ(page.url(), "https://app-1.example.com/index.html");
  const auto opened = host.sink->Calls(&quol_apps::IVexaSink::OnAppOpen);
  ASSERT_EQ(opened.size(), 1u);
  EXPECT_EQ(std::get<quol_apps::OpenAppResult>(opened[0]).bSuccess, 1);

  const Json::Value names = Parse(R"({"js_api_lists": ["getRunningContext", "onRunningContextChange"]})");
  EXPECT_EQ(page.Call("config", names).result()["runningContext"], "inMainClient");
  EXPECT_EQ(page.Call("getRunningContext").error(), "");

  host.registry().TriggerJsEvent("app-1", "onRunningContextChange", R"({"runningContext": "inChat"})", 0);
  // Triggered in the same way as the event above, but its name is not in config's list, so the
  // page must not get it.
  host.registry().TriggerJsEvent("app-1", "onMyMediaChange", "{}", 0);
  ASSERT_EQ(page.Events("onRunningContextChange").size(), 1u);
  EXPECT_EQ(page.Events("onRunningContextChange")[0]["runningContext"], "inChat");
  EXPECT_TRUE(page.Events("onMyMediaChange").empty());
}

TEST(AppLifeInMeeting, HearsOfTheMeeting) {
  // This test builds its own host, because it has to start as the meeting process.
  tests::Host host({.process = Kor::kMeetingProcess});
  Page page = host.OpenAppInMeeting("app-1");
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onParticipantChange"]})")).error(), "");
  platform::Meeting::AddPerson("Ada");
  ASSERT_EQ(page.Events("onParticipantChange").size(), 1u);
  EXPECT_EQ(page.Events("onParticipantChange")[0]["participants"][0]["screenName"], "Ada");
}

TEST_F(AppLife, TellsTheHostWhenTheMarketplaceIsAway) {
  // Fails the context request alone, not the token request 3510 before it. The host hears of the
  // failure once, through the same OnAppOpen that reports a success, and no page is loaded.
  host.marketplace.On(3502, 503);
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.url(), "");
  const auto opened = host.sink->Calls(&quol_apps::IVexaSink::OnAppOpen);
  ASSERT_EQ(opened.size(), 1u);
  EXPECT_EQ(std::get<quol_apps::OpenAppResult>(opened[0]).bSuccess, 0);
}

}  // namespace
