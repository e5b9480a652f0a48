// The marketplace gives its lists of apps page by page.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;

class AppLists : public tests::HostTest {
 protected:
  AppLists() {
    VexaUserRecord user;
    user.launcherAppId = "launcher";
    user.flags = VexaUserRecord::kAutoOpenApps | VexaUserRecord::kGlobalNavigation;
    platform::MainClient::SetUserRecord(0, user);
  }
  // Three pages with an app each.
  template <class Request>
  void AnswerInPages() {
    host.marketplace.On(Request::kType, [](const MarketplaceRequest& request) {
      const Text& token = static_cast<const Request&>(request).pageToken_;
      const char page = token.IsEmpty() ? '1' : token.c_str()[0];
      Json::Value body = tests::Parse(R"({"items": [{"displayName": "an app"}, {"id": ""}]})");
      body["items"][0]["id"] = std::string("app-") + page;
      if (page < '3') body["nextPageToken"] = std::string(1, page + 1);
      return platform::WebReply{.body = body.toStyledString()};
    });
  }
};

TEST_F(AppLists, GrowWithEachPage) {
  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>();
  std::vector<VexaHead> known;
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  std::vector<size_t> sizes;
  for (const auto& [apps] : host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated)) sizes.push_back(apps.size());
  EXPECT_EQ(sizes, (std::vector<size_t>{1, 2, 3}));
}

TEST_F(AppLists, OfTheNavigationComeWhole) {
  AnswerInPages<KX_webservice::MarketplaceVexaGetGlobalNavAppsListInfo>();
  EXPECT_TRUE(host.service().FetchGlobalNavAppsList());
  host.Run();
  const auto lists = host.ui->Calls(&IVexaServiceUISink::OnGlobalNavAppsListUpdated);
  ASSERT_EQ(lists.size(), 1u);
  EXPECT_EQ(std::get<0>(lists[0]).size(), 3u);
}

TEST_F(AppLists, CanBeAskedForAgainAfterAFailure) {
  std::vector<VexaHead> known;
  host.marketplace.On(3516, 500);
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  platform::WebServer::Lock()->refusesRequests = true;
  EXPECT_FALSE(host.service().GetInstallAppsListInfo(known));
  platform::WebServer::Lock()->refusesRequests = false;
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated).empty());

  AnswerInPages<KX_webservice::MarketplaceVexaGetInstallAppsListInfo>();
  EXPECT_TRUE(host.service().GetInstallAppsListInfo(known));
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnInstallAppsListUpdated).size(), 3u);
}

}  // namespace
