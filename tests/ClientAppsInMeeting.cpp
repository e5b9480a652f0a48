// The main client tells the meeting about the user's apps, the client's own and its lab apps.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/webservice/VexaHead.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using testing::ElementsAre;
using testing::Key;

struct ClientAppsInMeeting : tests::MeetingPageTest {
  // Hands the message over as the client would, lets the queued work finish and returns a copy of
  // the room, so the checks need no lock. The user record in it is held by pointer and not copied
  // along.
  platform::MeetingRoom After(ProcessMessage message, const char* text) {
    host.service().HandleMessageFromPt(static_cast<int32_t>(message), text);
    host.Run();
    return Meeting::Lock()->Here();
  }
};

TEST_F(ClientAppsInMeeting, AnAppThatIsNoLongerListedHearsOfIt) {
  constexpr auto kPush = ProcessMessage::StaticResourceUpdated;
  page.Call("config", tests::Parse(R"({"js_api_lists": ["qxOnAppUpdated"]})"));
  const char* apps = R"({"globalDomainAllowList": "example.com", "internalAppsConfs": [7,
      {"clientId": "app-1", "ext": "first", "staticResourceConf": {"fileSHA256": "ab", "forceUpgrade": true}},
      {"clientId": "app-1", "ext": "second"}]})";
  After(kPush, apps);
  // The same list a second time changes nothing, so the page must not hear of it.
  const platform::MeetingRoom room = After(kPush, apps);
  EXPECT_EQ(room.userRecord->globalDomainAllowList, "example.com");
  // The bare 7 is skipped, and of the two entries for app-1 the first one wins, as its ext shows.
  ASSERT_THAT(room.internalApps.apps, ElementsAre(Key("app-1")));
  const VexaInternalAppConf& app = room.internalApps.apps.at("app-1");
  EXPECT_EQ(app.ext, "first");
  EXPECT_EQ(app.staticResourceConf.fileSHA256, "ab");
  EXPECT_TRUE(app.staticResourceConf.forceUpgrade);

  // Text that does not parse leaves the earlier list in place instead of emptying it.
  EXPECT_EQ(After(kPush, "{broken").internalApps.apps.size(), 1u);
  EXPECT_TRUE(page.Events("qxOnAppUpdated").empty());
  // An object where an array belongs counts as an empty list, so app-1 is gone and the page gets
  // its one event.
  EXPECT_TRUE(After(kPush, R"({"internalAppsConfs": {}})").userRecord->appRecords.empty());
  EXPECT_EQ(page.Events("qxOnAppUpdated").size(), 1u);
}

// The user's record takes them only when the meeting knows the user's account.
TEST_F(ClientAppsInMeeting, LabAppsAreKeptByTheirIndex) {
  constexpr auto kPush = ProcessMessage::LabClientsUpdated;
  platform::MeetingRoom room = After(kPush, R"({"labClients": [{"index": "4", "appId": "a"},
      {"index": 2, "appId": "b", "options": 4294967296}, {"index": 2, "appId": "c"}]})");
  // The index "4" is a string, not a number, and is read as 0. Index 2 comes twice, and the
  // options of the first entry are kept; 4294967296 is 2 to the power of 32, so they need more
  // than 32 bits.
  ASSERT_THAT(room.userRecord->labApps, ElementsAre(Key(0), Key(2)));
  EXPECT_EQ(room.userRecord->labApps.at(2).options, int64_t{1} << 32);

  Change([](platform::MeetingRoom& main) { main.info.hasAuthFlag = false; });
  room = After(kPush, R"({"labClients": [{"index": 5}]})");
  // The room takes the new list, with 5 alone, while the user's record still has 0 and 2.
  EXPECT_THAT(room.labClients, ElementsAre(Key(5)));
  EXPECT_EQ(room.userRecord->labApps.size(), 2u);
}

TEST_F(ClientAppsInMeeting, AnAppIsRemovedOrChangedInTheMarketplace) {
  constexpr uint32_t kToRefresh = 12;
  tests::AnswerTokensAtOnce(host);
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onMyAppListChanged"]})")).count();
  const auto refreshes = [&] {
    return std::ranges::count_if(host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>(),
                                 [](const auto& request) { return request->mOpenPurpose == kToRefresh; });
  };
  // What follows from the code, in words.
  const auto effectsOf = [&](int32_t code) {
    VexaHead head;
    Text requestId;
    std::vector<AutoOpenAppEntry> opening;
    // An earlier code may have dropped the head, so it is fetched anew for each one.
    host.service().GetVexaHead("app-1", head, requestId);
    After(ProcessMessage::GetUserDataResult, R"({"type": "getAutoOpenAppsInfo", "settingValue": "{}"})");
    const size_t told = host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent).size();
    const size_t heard = page.Events("onMyAppListChanged").size();
    const auto refreshed = refreshes();
    After(ProcessMessage::AppEventCode,
          (R"({"appID": "app-1", "appName": "One", "eventCode": )" + std::to_string(code) + "}").c_str());

    std::string effects;
    // The calls pile up over all codes, so only a growing count shows a new one, and the newest is
    // the last.
    if (const auto calls = host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent); calls.size() > told) {
      EXPECT_THAT(calls.back(), testing::FieldsAre("app-1", "One", code));
      effects += "window ";
    }
    if (const auto events = page.Events("onMyAppListChanged"); events.size() > heard) {
      EXPECT_EQ(events.back()["clientId"], "app-1");
      EXPECT_EQ(events.back()["eventCode"], code);
      effects += "page ";
    }
    if (!host.service().GetCachedVexaHead("app-1", head)) effects += "forgotten ";
    if (refreshes() > refreshed) effects += "reopened ";
    // A request id shows that the list is being asked for again, not taken from what was stored
    // above.
    if (host.service().GetAutoOpenAppsInfo(opening, requestId) && !requestId.IsEmpty()) effects += "list";
    return effects;
  };
  const std::pair<std::vector<int32_t>, const char*> cases[] = {
      {{4034, 4037, 4038, 4039, 4041}, "window page forgotten list"},
      {{4042, 4043}, "window page list"},
      {{4044}, "window list"},
      {{4045, 4046}, "reopened list"},
      {{4035, 4040, 4047}, ""},
  };
  for (const auto& [codes, effects] : cases)
    for (const int32_t code : codes) EXPECT_EQ(effectsOf(code), effects) << code;

  // Code 4034 told the window in the first case. For a webinar attendee it must not, whatever its
  // other effects are.
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.info.imWebinarAttendee = true; });
  EXPECT_THAT(effectsOf(4034), testing::Not(testing::HasSubstr("window"))) << "an attendee has no apps of their own";
}

}  // namespace
