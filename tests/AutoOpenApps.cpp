// Which apps open by themselves in meetings: what the user has chosen is neither lost nor comes back.
#include <random>

#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "tests/support/MainClientOfMeetingTest.h"

using namespace quol_apps;
using namespace tests;

namespace {

struct AutoOpenApps : HostTest {
  AutoOpenApps() {
    VexaUserRecord record;
    record.flags = VexaUserRecord::kAutoOpenApps;
    platform::MainClient::SetUserRecord(0, record);
  }

  static void SignIn(const Text& user) {
    const auto client = platform::MainClient::Lock();
    client->userId = client->settingsKey = user;
  }
  // As far as the user is concerned: the apps that open.
  std::set<Text> Opening() {
    std::vector<AutoOpenAppEntry> apps;
    Text requestId;
    std::set<Text> opening;
    if (!host.service().GetAutoOpenAppsInfo(apps, requestId)) return {"nobody knows"};
    for (const AutoOpenAppEntry& app : apps)
      if (app.openType == kAutoOpenAlways) opening.insert(app.appId);
    return opening;
  }
  bool Set(const Text& appId, bool opens) {
    Text requestId;
    return host.service().SetAutoOpenAppInfo(appId, opens ? kAutoOpenAlways : kAutoOpenOff, requestId);
  }
};

using Apps = std::set<Text>;

TEST_F(AutoOpenApps, EachUserHasTheirOwn) {
  SignIn("ada");
  EXPECT_TRUE(Set("app-1", true));
  SignIn("ben");  // without a word from the client
  EXPECT_EQ(Opening(), Apps());
  EXPECT_TRUE(Set("app-2", true));
  host.module().SignOff();
  SignIn("");
  EXPECT_FALSE(Set("app-3", true));
  SignIn("ada");
  EXPECT_EQ(Opening(), Apps{"app-1"});
  EXPECT_TRUE(Set("app-1", false));
  host.module().SignOff();
  EXPECT_EQ(Opening(), Apps());
  SignIn("ben");
  EXPECT_EQ(Opening(), Apps{"app-2"});
}

TEST_F(AutoOpenApps, ARefusedWriteChangesNothing) {
  EXPECT_TRUE(Set("app-1", true));
  platform::SetAvailable(platform::Service::Settings, false);
  EXPECT_FALSE(Set("app-2", true));
  EXPECT_FALSE(Set("app-1", false));
  EXPECT_FALSE(Set("app-1", true));  // changes nothing, and is not told
  std::vector<bool> told;
  for (const auto& change : host.ui->Calls(&IVexaServiceUISink::OnAutoOpenAppInfoChanged))
    told.push_back(std::get<3>(change));
  EXPECT_EQ(told, (std::vector{true, false, false}));
  EXPECT_EQ(Opening(), Apps{"app-1"});
  platform::SetAvailable(platform::Service::Settings, true);
  EXPECT_EQ(Opening(), Apps{"app-1"});
  EXPECT_TRUE(Set("app-2", true));
  EXPECT_EQ(Opening(), (Apps{"app-1", "app-2"}));
}

// An older client kept a plain list. Its apps move into the records, whenever the settings let them.
TEST_F(AutoOpenApps, AnOlderClientsListIsTakenOverOnce) {
  SignIn("ada");
  Kor::PropDataApi* settings = Kor::GetQuolAppPropDataApi();
  settings->WriteText("adaauto_open_in_meeting", "app-1;app-2;", "QuolApps");
  EXPECT_EQ(Opening(), (Apps{"app-1", "app-2"}));
  EXPECT_TRUE(Set("app-1", false));
  host.module().SignOff();
  EXPECT_EQ(Opening(), Apps{"app-2"});
  EXPECT_TRUE(Set("app-2", false));
  host.module().SignOff();
  EXPECT_EQ(Opening(), Apps());
}

// A window may still use that list. Neither a reading nor a refused change takes its apps away from it.
TEST_F(AutoOpenApps, TheOlderListStaysInUse) {
  Text requestId;
  for (size_t i = 1; i <= 6; ++i) {
    Opening();
    EXPECT_FALSE(Set("unknown", false));
    EXPECT_EQ(host.service().SetAutoOpenedInMeeting("app-" + std::to_string(i), true, requestId), i <= 5) << i;
  }
  EXPECT_TRUE(host.service().SetAutoOpenedInMeeting("app-1", false, requestId));
  EXPECT_TRUE(Set("app-2", false));
  host.module().SignOff();
  EXPECT_EQ(Opening(), (Apps{"app-3", "app-4", "app-5"}));
}

// An app opens exactly when the user's last choice for it was so, in whichever window, and whoever else changed what since.
TEST_F(AutoOpenApps, TheLastChoiceHoldsInBothWindows) {
  std::mt19937 random(1);
  Text requestId;
  Apps chosen;
  for (int step = 0; step < 3000; ++step) {
    const Text app = "app-" + std::to_string(random() % 7);
    const bool opens = random() % 2;
    switch (random() % 8) {
      case 0:
        host.module().SignOff();
        break;
      case 1:
        host.service().UpdateWebAutoOpenAppsInfo({});
        break;
      case 2: {
        std::vector<Text> older;
        host.service().GetAutoOpenedInMeeting(older, requestId);
        Apps shown = Opening();
        shown.insert(older.begin(), older.end());
        ASSERT_EQ(shown, chosen) << step;
        break;
      }
      default:
        const bool isSet = random() % 2 ? Set(app, opens) : host.service().SetAutoOpenedInMeeting(app, opens, requestId);
        if (isSet && opens) chosen.insert(app);
        if (!opens) {
          EXPECT_EQ(isSet, chosen.erase(app) > 0) << step;
        }
    }
  }
}

// The meeting's copies of what the main client keeps.
struct AutoOpenAppsInMeeting : MainClientOfMeetingTest {
  AutoOpenAppsInMeeting() { Tell("getAutoOpenAppsInfo", R"({"autoOpenApps": [{"appId": "app-1", "localType": 3}]})"); }
  void Tell(const char* type, const Text& value) {
    host.service().HandleMessageFromPt(static_cast<int32_t>(ProcessMessage::GetUserDataResult),
                                       ComposeVexaUserDataJson({{}, type, value}));
  }
  size_t Records() {
    std::vector<AutoOpenAppEntry> apps;
    host.service().GetAutoOpenAppsInfo(apps, requestId);
    return apps.size();
  }
  Text requestId;
};

TEST_F(AutoOpenAppsInMeeting, StayWhileTheirAppIsInstalled) {
  Tell("getInstallList", R"({"installList": "{\"items\": [{\"id\": \"app-2\"}], \"nextPageToken\": \"2\"}"})");
  Tell("getInstallList", R"({"installList": "{\"error\": \"maintenance\"}"})");
  EXPECT_EQ(Records(), 1u);
  Tell("getHead", R"({"appId": "app-1", "appDisplayName": "One"})");
  Tell("getInstallList", R"({"installList": "{\"items\": [{\"id\": \"app-1\"}]}"})");
  EXPECT_EQ(Records(), 1u);
}

TEST_F(AutoOpenAppsInMeeting, CanBeTurnedOffInTheOlderListsWindow) {
  Tell(UserData::kGetAutoOpenedInMeeting, "app-2;");
  EXPECT_TRUE(host.service().SetAutoOpenedInMeeting("app-1", false, requestId));
  EXPECT_FALSE(host.service().SetAutoOpenedInMeeting("app-3", false, requestId)) << "it is on nowhere";
}

TEST_F(AutoOpenAppsInMeeting, AreAskedForAgainAfterALogoutOrASignOff) {
  IVexaService& service = host.service();
  constexpr uint32_t kLogout = 1;
  const std::function<void()> ends[] = {[&] { service.TriggerJsEventOnPtStatusChange(kLogout, "ada", {}); },
                                        [&] { service.SignOff(); },
                                        // Their lists were on their way to the meeting.
                                        [&] { Tell(UserData::kSignedOff, {}); }};
  for (const auto& end : ends) {
    Tell(UserData::kGetAutoOpenedInMeeting, "app-1;");
    service.HandleMessageFromPt(static_cast<int32_t>(ProcessMessage::SyncedAppIdList), "app-1;");
    end();
    platform::Meeting::Lock()->messagesToPt.clear();
    std::vector<Text> older, synced;
    service.GetAutoOpenedInMeeting(older, requestId);
    service.GetSyncedAppIdList(synced);
    EXPECT_EQ(Records() + older.size() + synced.size(), 0u);
    const auto sent = platform::Meeting::Lock()->messagesToPt;
    using enum ProcessMessage;
    for (const auto& [question, times] : {std::pair(GetUserData, 2), std::pair(GetSyncedAppIdList, 1)})
      EXPECT_EQ(std::ranges::count(sent, static_cast<int32_t>(question), &std::pair<int32_t, Text>::first), times);
  }
}

TEST_F(AutoOpenAppsInMeeting, AreChosenInTheNameOfTheirUser) {
  const auto chooses = [&] {
    EXPECT_TRUE(host.service().SetAutoOpenAppInfo("app-1", kAutoOpenOff, requestId));
    return LastToMainClient(ProcessMessage::SetUserData)["userId"].asString();
  };
  EXPECT_EQ(chooses(), "") << "the main client hasn't said";
  host.service().HandleMessageFromPt(static_cast<int32_t>(ProcessMessage::GetUserDataResult),
                                     ComposeVexaUserDataJson({{}, UserData::kGetAutoOpenedInMeeting, {}, "ada"}));
  EXPECT_EQ(chooses(), "ada");
  Tell(UserData::kSignedOff, {});
  EXPECT_EQ(chooses(), "");
}

// The window may take the ids of all its questions through one variable.
TEST_F(AutoOpenAppsInMeeting, AndTheOtherSettingsAreAskedForUnderIdsOfTheirOwn) {
  EXPECT_TRUE(host.service().GetKeepAppsOpen(requestId));
  const Text first = requestId;
  EXPECT_TRUE(host.service().GetAutoOpenAppsFeature(requestId));
  EXPECT_NE(first, requestId);
}

// The meeting may have sent a list or a join of the former user before it heard that he is gone.
TEST_F(AutoOpenAppsInMeeting, AndAJoinThatHaveCrossedASignOffAreTakenBack) {
  using enum ProcessMessage;
  platform::Meeting::Lock()->messagesToPt.clear();
  Tell(UserData::kSignedOff, {});
  const std::vector<std::pair<int32_t, Text>> sent = platform::Meeting::Lock()->messagesToPt;
  EXPECT_EQ(std::ranges::count(sent, std::pair(static_cast<int32_t>(SetSyncedAppIdList), Text())), 1);
  EXPECT_EQ(std::ranges::count(sent, std::pair(static_cast<int32_t>(ClearJoinMeetingInfo), Text())), 1);
}

// The main client may have answered before it heard of the newer list, or of the sign-off.
TEST_F(AutoOpenAppsInMeeting, ThatAreOpenedTogetherAreNotThoseOfAnOlderAnswer) {
  IVexaService& service = host.service();
  const auto known = [&] {
    std::vector<Text> appIds;
    service.GetSyncedAppIdList(appIds);
    return appIds;
  };
  const auto answer = [&](const char* list) {
    service.HandleMessageFromPt(static_cast<int32_t>(ProcessMessage::SyncedAppIdList), list);
  };
  known();
  service.SetSyncedAppIdList({"chosen"});
  answer("former;");
  EXPECT_EQ(known(), std::vector<Text>());  // it is asked for again
  Tell(UserData::kSignedOff, {});
  answer("chosen;");
  EXPECT_EQ(known(), std::vector<Text>());
  answer("next;");
  EXPECT_EQ(known(), std::vector<Text>{"next"});
}

// What the account's administrator no longer sets falls back to what the user chose.
TEST_F(AutoOpenApps, TheMarketplacesListComesAndGoes) {
  EXPECT_TRUE(Set("mine", true));
  host.service().UpdateWebAutoOpenAppsInfo({{"locked", 1, 1, 1}, {"mine", 0, 0, 0}, {"offered", 1, 1, 0}});
  EXPECT_EQ(Opening(), (Apps{"locked", "mine", "offered"}));
  EXPECT_FALSE(Set("locked", false));
  EXPECT_TRUE(Set("offered", false));
  host.module().SignOff();
  EXPECT_EQ(Opening(), (Apps{"locked", "mine"}));
  host.service().UpdateWebAutoOpenAppsInfo({});
  EXPECT_EQ(Opening(), Apps{"mine"});
}

}  // namespace
