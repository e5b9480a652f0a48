// The marketplace gives its lists of apps page by page.
#include "platform/PtApp.h"
#include "tests/support/MeetingPages.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;

// Three pages with an app each. `fourth`: they are not all.
template <class Request>
void AnswerInPages(tests::Host& host, const std::optional<platform::WebReply>& fourth = {}) {
  // The lambda copies fourth, since it is called after this function has returned and the default
  // argument is gone. The token decides the reply: none gives page 1, which names "2"; that gives
  // page 2, which names "3".
  host.marketplace.On(Request::kType, [fourth](const MarketplaceRequest& request) {
    const Text& token = static_cast<const Request&>(request).mPageToken;
    const char page = token.IsEmpty() ? '1' : token.c_str()[0];
    // Page 3 names "4" just when fourth has a value, so following the tokens does not lead to an
    // empty optional here.
    if (page > '3') return *fourth;
    // The second item has an empty id and has to be skipped, so a page adds one app to the counts
    // in the tests below, not two.
    Json::Value body = tests::Parse(R"({"items": [{"displayName": "an app"}, {"id": ""}]})");
    body["items"][0]["id"] = std::string("app-") + page;
    if (page < '3' || fourth) body["nextPageToken"] = std::string(1, page + 1);
    return platform::WebReply{.body = body.toStyledString()};
  });
}

class AppLists : public tests::HostTest {
 protected:
  // Sets the record before each test of the fixture. A test that needs a further flag copies this
  // record first, as a new one would drop the launcher and the flags set here.
  AppLists() {
    VexaUserRecord user;
    user.launcherAppId = "launcher";
    user.flags = VexaUserRecord::kAutoOpenApps | VexaUserRecord::kGlobalNavigation;
    platform::MainClient::SetUserRecord(0, user);
  }
};

// So nothing of what has come is lost with the next page.
TEST_F(AppLists, GrowWithEachPage) {
  // With the answers put off, the second question comes while the first is still running. It
  // returns true as well but must not bring a second round of updates, or more than 1, 2, 3 would
  // be told. The failing fourth page adds no update and takes nothing back.
  platform::AnswerWhen(platform::Answers::Later);
  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>(host, platform::WebReply{.status = 500});
  std::vector<VexaHead> known;
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  std::vector<size_t> sizes;
  for (const auto& [apps] : host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated)) sizes.push_back(apps.size());
  EXPECT_EQ(sizes, (std::vector<size_t>{1, 2, 3}));
}

// The marketplace gives the same three pages, but this list is told once, with all three apps in
// it. An update after each page, as the installed list has, would be wrong here.
TEST_F(AppLists, OfTheNavigationComeWhole) {
  AnswerInPages<KX_webservice::MarketplaceVexaGetGlobalNavAppsListInfo>(host);
  EXPECT_TRUE(host.service().FetchGlobalNavAppsList());
  host.Run();
  const auto lists = host.ui->Calls(&IVexaServiceUISink::OnGlobalNavAppsListUpdated);
  ASSERT_EQ(lists.size(), 1u);
  EXPECT_EQ(std::get<0>(lists[0]).size(), 3u);
}

TEST_F(AppLists, CanBeAskedForAgainAfterAFailure) {
  std::vector<VexaHead> known;
  // Two kinds of failure. A reply of 500 comes after the call has returned true; a request that
  // cannot be sent makes the call return false. Neither may leave the list marked as being
  // fetched, or the last question would wait for nothing.
  host.marketplace.On(3516, 500);
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  platform::WebServer::Lock()->refusesRequests = true;
  EXPECT_FALSE(host.service().GetInstallAppsListInfo(known));
  platform::WebServer::Lock()->refusesRequests = false;
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated).empty());

  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>(host);
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated).size(), 3u);
}

// Until the last page has come, an app that is missing may still be installed. A reply without a list may be an empty one.
TEST_F(AppLists, EndTheOpeningOfAppsThatAreGone) {
  // app-3 comes with the last page on purpose: if missing apps were dropped after page 1, its
  // automatic opening would be lost together with that of "gone".
  Text requestId;
  for (const char* appId : {"app-1", "app-3", "gone"})
    ASSERT_TRUE(host.service().SetAutoOpenAppInfo(appId, kAutoOpenAlways, requestId));
  std::vector<VexaHead> known;
  std::vector<AutoOpenAppEntry> entries;
  // A valid reply without items. It is passed on as an update, hence the one call, but it is no
  // proof that the apps are gone, hence the three entries.
  host.marketplace.On(3516, tests::Parse(R"({"error": "maintenance"})"));
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  EXPECT_TRUE(host.service().GetAutoOpenAppsInfo(entries, requestId));
  EXPECT_EQ(entries.size(), 3u) << "no list says nothing";
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated).size(), 1u);

  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>(host);
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  // The vector still holds the three entries from before. The call has to replace them, or "gone"
  // would turn up in the set.
  EXPECT_TRUE(host.service().GetAutoOpenAppsInfo(entries, requestId));
  std::set<Text> opening;
  for (const AutoOpenAppEntry& entry : entries) opening.insert(entry.appId);
  EXPECT_EQ(opening, (std::set<Text>{"app-1", "app-3"}));
}

// The metadata is fetched for the first link that the user points at.
TEST_F(AppLists, KnowTheAppsOfTheMetadataAsInstalled) {
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
  user.flags |= VexaUserRecord::kInstalledAppsMetadata;
  platform::MainClient::SetUserRecord(0, user);
  platform::WebServer::Lock()->accessKey = "key";
  // One element of three is usable. The empty id and the bare number have to be skipped without
  // losing app-7.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetInstalledAppsMetadata::kType, tests::Parse(R"({"data": [
      {"id": "app-7", "display_name": "Seven", "darkModeIcon": "dark", "options": "1"}, {"id": ""}, 7]})"));
  Text appId;
  // Called for what it sets off: the first such question starts the fetch of the metadata. The
  // appId that it gives back is not looked at.
  host.apps().GetHoverLinkAppInfo("https://docs.example/", appId);
  host.Run();
  std::vector<VexaHead> known;
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  ASSERT_EQ(known.size(), 1u);
  EXPECT_EQ(known[0].appId + " " + known[0].displayName + " " + known[0].darkModeIcon, "app-7 Seven dark");
}

// The client's own apps have none in their context.
TEST_F(AppLists, NameTheAppsThatWereOpenedBefore) {
  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>(host);
  // Opened by its home URL as an internal app, app-1 is known without a name. The list then brings
  // an app-1 that has one, and the known entry has to take it over.
  OpenAppParam own("app-1", kOpenByHost, kMainClientEnv, {}, {}, {}, "https://app-1.example.com/");
  own.SetExtra(OpenExtra::IsInternalApp, "true");
  host.OpenApp(own);
  std::vector<VexaHead> known;
  // The first question starts the fetch; the second, after the run, reads what it has brought.
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  ASSERT_FALSE(known.empty());
  EXPECT_EQ(known[0].displayName, "an app");
}

TEST_F(AppLists, OfAQueueReachWhoeverAsked) {
  // Static, because the service is given a bare pointer and the object has to be there whenever it
  // is used. Each callback starts heard afresh, so if the second one failed to come, the text of
  // the first would remain and the check would fail.
  static struct : IWPXAppsListCallback {
    void OnGetWPXAppsList(const Text& reference, const Text& queue, const std::vector<VexaNavAppItem>& apps) override {
      heard = reference + " " + queue + ":";
      for (const VexaNavAppItem& app : apps) heard += " " + app.appId + "=" + app.displayName + (app.isBetaApp ? "*" : "");
    }
    Text heard;
  } waiter;
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  // The fixture fills the record of environment 0, so this environment needs its own.
  platform::MainClient::SetUserRecord(kContactCenterEnv, user);
  Json::Value list = tests::Parse(R"({"data": [
      {"id": "a", "display_name": "A", "beta_app": true}, {"id": ""}, 7, {"id": "b", "display_name": "B"}]})");
  for (const bool success : {true, false}) {
    // With success false the body still carries both apps. They must not be passed on, and yet the
    // waiter has to be called, with an empty list, so that it does not wait on.
    list["success"] = success;
    host.marketplace.On(KX_webservice::MarketplaceVexaGetWPXAppsListInfoInQueue::kType, list);
    EXPECT_TRUE(host.service().GetWPXAppsListInfoInQueue("mine", "sales", &waiter));
    host.Run();
    EXPECT_EQ(waiter.heard, success ? "mine sales: a=A* b=B" : "mine sales:");
  }
}

// The meeting's list is fetched once, and again when a page of it was lost.
TEST(AppListsInMeeting, AreFetchedUntilTheyAreWhole) {
  tests::Host host({.process = Kor::kMeetingProcess});
  using Request = KX_webservice::MarketplaceVexaGetCollaborativeAppsListInfo;
  // The size is that of the list as the question found it. The replies come in afterwards, when
  // the tokens are answered, and show in the next question.
  const auto ask = [&] {
    std::vector<VexaHead> known;
    EXPECT_TRUE(host.service().GetCollaborativeAppsListInfo(known));
    tests::AnswerTokenRequests(host);
    return known.size();
  };
  // Gives the sizes of all updates since the start, not just those of the latest question.
  const auto told = [&] {
    std::vector<size_t> sizes;
    for (const auto& [apps] : host.ui->Calls(&IVexaServiceUISink::OnCollaborativeAppsListInfo)) sizes.push_back(apps.size());
    return sizes;
  };
  // The failed fourth page leaves three apps known but the list unfinished, so the next question
  // starts again at page 1. Its pages bring apps that are known already, which is why the size
  // stays 3 in each of its three updates.
  AnswerInPages<Request>(host, platform::WebReply{.status = 500});
  EXPECT_EQ(ask(), 0u);
  EXPECT_EQ(told(), (std::vector<size_t>{1, 2, 3}));

  AnswerInPages<Request>(host);
  EXPECT_EQ(ask(), 3u);
  EXPECT_EQ(told(), (std::vector<size_t>{1, 2, 3, 3, 3, 3}));
  EXPECT_EQ(ask(), 3u);
  // Four requests in the first round, counting the failed page, three in the second and none for
  // the third question: 4 + 3 = 7.
  EXPECT_EQ(host.marketplace.Sent<Request>().size(), 7u);
}

// A token's renewal may bring the token alone.
TEST(AppListsInMeeting, KeepAnAppWhoseTokenIsRenewed) {
  tests::Host host({.process = Kor::kMeetingProcess});
  tests::AnswerTokensAtOnce(host);
  host.marketplace.Add(
      {.id = "app-1",
       .homeUrl = "https://app-1.example.com/",
       .context = tests::Parse(R"({"share_link": "link", "features": {"collaborateV2": true, "webinar": true}})")});
  tests::Page page = host.OpenAppInMeeting("app-1");
  const auto known = [&] {
    std::vector<VexaHead> apps;
    host.service().GetCollaborativeAppsListInfo(apps);
    return std::tuple(apps.size(), host.service().GetAppWebinarValue("app-1"), host.service().GetShareLink("app-1"));
  };
  const auto before = known();
  EXPECT_EQ(before, std::tuple(1u, 1u, "link"));
  // The renewal has no home_url, share_link or features. Taken for a full context, it would wipe
  // the very values that known() collects.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType, [](const MarketplaceRequest&) {
    return platform::WebReply{.body = "{\"app_token\": \"" + host::MakeAppToken().Str() + "\", \"expire_time\": 3600}"};
  });
  // Late enough for the page's next call to need a new token. The second context request, checked
  // below, proves that the renewal took place; without it the final comparison would say nothing.
  host.Advance(58 * 60000);
  EXPECT_EQ(page.Call("openUrl", tests::Parse(R"({"url": "https://other.example.com/"})")).count(), 1u);
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>().size(), 2u);
  EXPECT_EQ(known(), before);
}

// The meeting goes on while its users change, and so do the questions for the lists of the one who has left.
TEST(AppListsInMeeting, AreThoseOfThePresentUser) {
  tests::Host host({.process = Kor::kMeetingProcess});
  tests::AnswerTokensAtOnce(host);
  IVexaService& service = host.service();
  constexpr uint32_t kInstalled = 3516, kCollaborative = 3517;
  // Puts the user's name into the app id, as in "of ada", so that a list shows whose it is.
  const auto listOf = [](const char* user) {
    return tests::Parse(std::string(R"({"items": [{"displayName": "an app", "id": "of )") + user + "\"}]}");
  };
  const auto known = [&] {
    std::vector<VexaHead> installed, collaborative;
    service.GetInstallAppsListInfo(installed);
    service.GetCollaborativeAppsListInfo(collaborative);
    host.Run();
    installed.insert(installed.end(), collaborative.begin(), collaborative.end());
    std::vector<Text> appIds;
    for (const VexaHead& app : installed) appIds.push_back(app.appId);
    return appIds;
  };
  // The meeting can learn of the change in two ways, by a status change or by a message; both go
  // through the same steps below.
  const std::function<void()> ends[] = {[&] { service.TriggerJsEventOnPtStatusChange(1, "ada", {}); },
                                        [&] { service.HandleMessageFromPt(6, R"({"type": "signedOff"})"); }};
  for (const auto& end : ends) {
    // Held, both questions are still open when the user changes. That is the case to be tested:
    // their answers come late and belong to somebody who has left.
    for (const uint32_t list : {kInstalled, kCollaborative}) host.marketplace.Hold(list);
    known();
    end();
    for (const uint32_t list : {kInstalled, kCollaborative}) {
      host.marketplace.On(list, listOf("ben"));
      // The late answers for ada are given by hand, as the list for ben is already in place for
      // whatever is answered from now on. Neither list may keep an app of hers.
      for (const platform::WebRequest& late : host.marketplace.Waiting(list))
        late.Reply({.body = listOf("ada").toStyledString()});
      host.marketplace.LetGo(list);
    }
    host.Run();
    EXPECT_EQ(known(), (std::vector<Text>{"of ben", "of ben"}));
    // Ends ben's time as well, so the next round does not begin with his lists.
    end();
  }
}

}  // namespace
