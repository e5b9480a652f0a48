// The marketplace tells the main client what has become of the user's apps, and a link or a notification opens one.
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/services/VexaPtAppDelegate.h"
#include "vExa/webservice/VexaContext.h"

using namespace quol_apps;
using namespace tests;

namespace {

// Feeds the service with marketplace pushes, deep links, an invitation and user records, then
// checks what reaches the pages, the meeting and the window. Push wraps a name, a code and an app
// id in the marketplace's JSON, hands it over and runs the host, so its effects can be checked as
// soon as it returns. Recorded calls and messages pile up during a test, so the tests compare with
// a count taken before or expect running totals.
struct MarketplaceNews : HostTest {
  void Push(const char* name, int code, const char* appId = "app-2") {
    Json::Value push;
    push["name"] = name;
    push["event"]["clientId"] = appId;
    push["event"]["name"] = "Two";
    push["event"]["code"] = code;
    host.service().OnVexaNotifyMarketplaceSettings(Json::writeString(Json::StreamWriterBuilder(), push));
    host.Run();
  }
  static size_t ToldMeeting(int32_t type) {
    size_t count = 0;
    for (const auto& message : platform::MainClient::Lock()->messagesToConf) count += message.first == type;
    return count;
  }
};

TEST_F(MarketplaceNews, ReachesEverybodyWhomItConcerns) {
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMyAppListChanged"]})")).error(), "");
  // Name and code decide together. "/quolapps/enable" tells everybody with 4042 but nobody with
  // 4035 or 9999, and 4038 does nothing under an unknown name.
  const struct {
    const char* name;
    int code;
    bool toMeeting, toPages;
  } kNews[] = {
      {"/quolapps/disable", 4038, true, true},      {"/quolapps/enable", 4042, true, true},
      {"/quolapps/preapproval", 4045, true, false}, {"/quolapps/enable", 4035, false, false},
      {"/quolapps/enable", 9999, false, false},     {"/quolapps/unknown", 4038, false, false},
  };
  for (const auto& news : kNews) {
    SCOPED_TRACE(std::string(news.name) + std::to_string(news.code));
    const size_t events = page.Events("onMyAppListChanged").size(), messages = ToldMeeting(2);
    const size_t shown = host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent).size();
    Push(news.name, news.code);
    // A page may hear more than one event, so growth is enough here. The meeting and the window
    // get exactly one more: the bool adds 1 or 0 to the count taken before the push.
    EXPECT_EQ(page.Events("onMyAppListChanged").size() > events, news.toPages);
    EXPECT_EQ(ToldMeeting(2), messages + news.toMeeting);
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent).size(), shown + news.toMeeting);
  }
  // No text, an array in place of the object, a name that is a number and an event that is a
  // string. The service has to come back from each without throwing.
  for (const char* text : {"", "[]", R"({"name": 1})", R"({"name": "/quolapps/disable", "event": "x"})"})
    host.service().OnVexaNotifyMarketplaceSettings(text);
}

TEST_F(MarketplaceNews, AnAppThatIsGoneOpensNoMore) {
  Text requestId;
  EXPECT_TRUE(host.service().SetAutoOpenAppInfo("app-2", kAutoOpenAlways, requestId));
  Push("/quolapps/disable", 4037);
  std::vector<AutoOpenAppEntry> apps;
  // The question itself succeeds; it is the entry set above that the push has removed.
  EXPECT_TRUE(host.service().GetAutoOpenAppsInfo(apps, requestId));
  EXPECT_TRUE(apps.empty());
}

// The app that a notification invited to takes the invitation along, once.
TEST_F(MarketplaceNews, ALinkOpensItsAppForItsUser) {
  std::vector<Text> invitations;
  // Each window about to open leaves its invitation here, so the size of the vector is also the
  // number of opens.
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const VexaContext& context, Text&, Text&) { invitations.push_back(context.invitationUUID); });
  // Returns the opens of the whole test so far, not those of this link alone.
  const auto follow = [&](const char* user, const char* target) {
    DeepLinkInfo link;
    link.clientId = "app-1";
    link.userId = user;
    link.target = target;
    host.service().OnDeepLinkVexas(link);
    host.Run();
    return invitations.size();
  };
  // The links below say "ada" and still open the app, so the comparison of users ignores case.
  platform::MainClient::Lock()->userId = "Ada";
  Text requestId;
  // An invitation of 101 characters is turned down with 0 and opens nothing: after both calls
  // there is one open.
  EXPECT_EQ(host.service().OpenDrumelonAppNotification("app-1", Text(std::string(101, 'i')), requestId), 0);
  EXPECT_EQ(host.service().OpenDrumelonAppNotification("app-1", "invitation", requestId), 1);
  host.Run();
  EXPECT_EQ(invitations.size(), 1u);
  // Ben is not the user here, so the total stays at 1, and his link doesn't use up the invitation
  // either.
  EXPECT_EQ(follow("ben", "panel"), 1u);
  EXPECT_EQ(follow("ada", "panel"), 2u);
  EXPECT_EQ(follow("ada", "panel"), 3u);
  // The notification's own open and Ada's first link carry the invitation; her second link finds
  // it spent.
  EXPECT_EQ(invitations, (std::vector<Text>{"invitation", "invitation", ""}));

  platform::MainClient::Lock()->meetingState = 2;  // then the meeting opens it
  // Still 3, because no window opens here; the meeting gets one message of type 0 instead.
  EXPECT_EQ(follow("ada", "Meeting"), 3u);
  EXPECT_EQ(ToldMeeting(0), 1u);
}

// A client may make the record anew whenever it is asked for it.
TEST_F(MarketplaceNews, OfUpdatesKeepsTheUserRecordThatItReads) {
  struct FreshRecords : VexaPtAppDelegate {
    // Nobody else owns the record, so it dies with the pointer that the caller gets. A handler has
    // to hold that pointer for as long as it reads from the record.
    VexaUserRecordPtr GetUserRecord(VExaRunningEnv) override {
      VexaUserRecord record;
      record.appRecords["one-app"].clientId = record.labApps[7].appId = "one-app";
      return std::make_shared<VexaUserRecord>(record);
    }
  } client;
  host.module().SetPtAppDelegate(&client);
  host.service().HandleVexaStaticResourceUpdated({}, {});
  host.service().HandleVexaLabClientsUpdated({});
  // The delegate is a local of this test, so the module must let go of it before the test returns.
  host.module().SetPtAppDelegate(nullptr);
  // "one-app" is logged as "one", and the lab's app has its key 7 in front.
  EXPECT_TRUE(host.Logged("appids:one|"));
  EXPECT_TRUE(host.Logged("appids:7:one|"));
}

// A link to an app's page in the launcher. The user's access key may have to be fetched first.
TEST_F(MarketplaceNews, ALinkIntoTheLauncherWaitsForTheAccessKey) {
  VexaUserRecord record;
  record.launcherUrlTemplate = "https://launcher.example.com/{clientId}";
  record.contextText = "context";
  platform::MainClient::SetUserRecord(0, record);
  DeepLinkInfo link;
  link.clientId = "app-1";
  link.type = 2;
  const auto offered = [&] { return host.ui->Calls(&IVexaServiceUISink::OnOpenAppContextReady); };
  host.service().OnDeepLinkVexas(link);
  host.Run();
  EXPECT_TRUE(offered().empty());
  // The key comes after the first link was followed, so that link has found none and is waiting.
  platform::WebServer::Lock()->accessKey = "key";
  host.service().OnRefreshWUX(0);
  host.Run();
  // No Run follows: with the key at hand the offer is made within the call. Together with the link
  // that waited, that makes two.
  host.service().OnDeepLinkVexas(link);
  ASSERT_EQ(offered().size(), 2u);
  for (const auto& [appId, context, requestId] : offered()) {
    EXPECT_EQ(appId, "app-1");
    EXPECT_EQ(context.openPurpose, kOpenByDeepLink);
  }
}

}  // namespace
