// An app that a room system hands over is asked for as the room system's user. It does not open here: the reply goes back.
#include <gmock/gmock.h>

#include "tests/support/MainClientOfMeetingTest.h"
#include "vExa/services/VexaPtAppDelegate.h"
#include "vExa/services/VexaServiceHelper.h"

namespace {

using namespace quol_apps;
using ContextRequest = KX_webservice::MarketplaceVexaGetAppContext;
using platform::Meeting;
using testing::ElementsAre;
using testing::Pair;
using tests::Parse;

struct RoomSystemApps : tests::HostTest {
  RoomSystemApps() { host.module().SetPtAppDelegate(&client); }
  ~RoomSystemApps() override { host.module().SetPtAppDelegate(nullptr); }
  void HandOver(const QHAccessInfo& room, int32_t purpose = kOpenById) {
    host.service().OpenTransferredAppForQH({"app-1", purpose, kMainClientEnv, "https://app-1.example.com/room", room});
    host.Run();
  }

  struct Client : VexaPtAppDelegate {
    void OnTransferredAppContext(const Text& reply) override { contexts.push_back(Parse(reply.Str())); }
    void OnTransferredAppContextForApp(const Text& appId, const Text&) override { tokensOf.push_back(appId); }
    std::vector<Json::Value> contexts;
    std::vector<Text> tokensOf;
  } client;
  const std::map<Text, Text> headers = {
      {"context", "of the room"}, {"themeMode", "dark"}, {"launchTrackingId", "7"}, {"x-room", "1"}};
};

TEST_F(RoomSystemApps, AreAskedForAsItsUser) {
  HandOver({"room", "its token", 1, headers});
  HandOver({"room", "its token", 0, headers}, kOpenToRefreshToken);
  const auto sent = host.marketplace.Sent<ContextRequest>();
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0]->mRoomUserId, "room");
  EXPECT_EQ(sent[0]->mContext, "of the room");
  EXPECT_EQ(sent[0]->mThemeMode, "dark");
  EXPECT_EQ(sent[0]->mTargetURL, "https://app-1.example.com/room");
  EXPECT_THAT(sent[0]->mRoomHeaders, ElementsAre(Pair("x-room", "1")));
  EXPECT_EQ(sent[0]->mMeetingToken, "its token");
  EXPECT_EQ(sent[0]->mLaunchTrackingId, "");
  EXPECT_EQ(sent[1]->mMeetingToken, "");
  EXPECT_EQ(sent[1]->mLaunchTrackingId, "7");

  ASSERT_EQ(client.contexts.size(), 1u);
  EXPECT_EQ(Parse(client.contexts[0]["responseBody"].asString())["context"], "context of app-1");
  EXPECT_EQ(client.contexts[0]["baseInfo"]["reqResult"], true);
  EXPECT_THAT(client.tokensOf, ElementsAre("app-1"));
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::PrepareOpenInWebview).empty());
  EXPECT_FALSE(host.Logged("its token") || host.Logged("of the room"));
}

TEST_F(RoomSystemApps, NeedItsUserItsHeadersAndItsMeetingsToken) {
  HandOver({"", "its token", 0, headers});
  HandOver({"room", "its token", 0, {}});
  HandOver({"room", "", 1, headers});
  EXPECT_TRUE(host.marketplace.SentTypes().empty());
}

TEST_F(RoomSystemApps, GetTheMeetingsReply) {
  constexpr auto kReply = static_cast<int32_t>(ProcessMessage::TransferredAppContext);
  host.service().OnConfMessageReceived(kReply, R"({"appId": "app-1", "purpose": 5, "respData": "[1]"})");
  host.service().OnConfMessageReceived(kReply, R"({"appId": "app-2", "purpose": 7, "respData": "[2]"})");
  host.Run();
  EXPECT_THAT(client.contexts, ElementsAre(Parse("[1]")));
  EXPECT_THAT(client.tokensOf, ElementsAre("app-2"));
}

using RoomSystemAppsInMeeting = tests::MainClientOfMeetingTest;

TEST_F(RoomSystemAppsInMeeting, AreAnsweredToTheMainClient) {
  tests::AnswerTokensAtOnce(host);
  host.marketplace.On(ContextRequest::kType, [](const MarketplaceRequest&) {
    return platform::WebReply{.status = 403, .trackingId = "t", .webErrorCode = 4038, .appStatusError = true};
  });
  Json::Value app = Parse(R"({"appId": "app-2", "openPurpose": 5, "qxcEnv": 1, "targetUrl": "", "accessInfo": {
      "userId": "room", "requestHeaders": [{"key": "a", "value": "1"}, {"key": "a", "value": "2"}, {"key": "b"}]}})");
  for (const Json::Value& isInMeeting : {Json::Value(0), Json::Value(true), Json::Value(1)}) {
    EXPECT_TRUE(LastToMainClient(ProcessMessage::TransferredAppContext).isNull()) << "before " << isInMeeting;
    app["accessInfo"]["isInMeeting"] = isInMeeting;
    FromMainClient(ProcessMessage::OpenTransferredApp, app);
  }

  const Json::Value reply = LastToMainClient(ProcessMessage::TransferredAppContext);
  EXPECT_EQ(reply["appId"], "app-2");
  EXPECT_EQ(reply["purpose"], 5);
  EXPECT_EQ(Parse(reply["respData"].asString())["baseInfo"], Parse(R"({"appId": "app-2", "marketplaceErrorCode": 4038,
      "isDisabled": true, "openPurpose": 5, "type": "", "invitationUUID": "", "reqResult": false, "trackingId": "t",
      "httpRetCode": 403, "curlError": 0, "runningEnv": 1})"));
  EXPECT_THAT(host.marketplace.Sent<ContextRequest>().at(0)->mRoomHeaders, ElementsAre(Pair("a", "2")));
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::OnMarketplaceAppEvent).empty()) << "the app is not this user's";
}

}  // namespace
