// The main client tells the meeting about the client's own apps and its lab apps.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/services/ProcessMessages.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using testing::ElementsAre;
using testing::Key;

struct ClientAppsInMeeting : tests::MeetingPageTest {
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
  const platform::MeetingRoom room = After(kPush, apps);
  EXPECT_EQ(room.userRecord->globalDomainAllowList, "example.com");
  ASSERT_THAT(room.internalApps.apps, ElementsAre(Key("app-1")));
  const VexaInternalAppConf& app = room.internalApps.apps.at("app-1");
  EXPECT_EQ(app.ext, "first");
  EXPECT_EQ(app.staticResourceConf.fileSHA256, "ab");
  EXPECT_TRUE(app.staticResourceConf.forceUpgrade);

  EXPECT_EQ(After(kPush, "{broken").internalApps.apps.size(), 1u);
  EXPECT_TRUE(page.Events("qxOnAppUpdated").empty());
  EXPECT_TRUE(After(kPush, R"({"internalAppsConfs": {}})").userRecord->appRecords.empty());
  EXPECT_EQ(page.Events("qxOnAppUpdated").size(), 1u);
}

// The user's record takes them only when the meeting knows the user's account.
TEST_F(ClientAppsInMeeting, LabAppsAreKeptByTheirIndex) {
  constexpr auto kPush = ProcessMessage::LabClientsUpdated;
  platform::MeetingRoom room = After(kPush, R"({"labClients": [{"index": "4", "appId": "a"},
      {"index": 2, "appId": "b", "options": 4294967296}, {"index": 2, "appId": "c"}]})");
  ASSERT_THAT(room.userRecord->labApps, ElementsAre(Key(0), Key(2)));
  EXPECT_EQ(room.userRecord->labApps.at(2).options, int64_t{1} << 32);

  Change([](platform::MeetingRoom& main) { main.info.hasAuthFlag = false; });
  room = After(kPush, R"({"labClients": [{"index": 5}]})");
  EXPECT_THAT(room.labClients, ElementsAre(Key(5)));
  EXPECT_EQ(room.userRecord->labApps.size(), 2u);
}

}  // namespace
