// Apps take photos: of me, and of others through their clients. Whoever is on them has agreed.
#include <gmock/gmock.h>

#include <fstream>

#include "platform/FileName.h"
#include "tests/support/PageTest.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

struct Photos : tests::MeetingPageTest {
  Photos() {
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onPhoto"]})"));
    SetMyVideo(true);
    host.ui->On(&IVexaServiceUISink::SavePhotoBitmap, [this](const VexaPhotoBitmap& bitmap, Text& path) {
      files.push_back(path);
      Write(path);
    });
  }
  static void Write(const Text& path) { std::ofstream(path.Str()) << "picture"; }
  static void SetMyVideo(bool on) {
    Meeting::ChangePerson(1, [=](ConfUser& me) { me.video = {1, on, 0, 0, 0}; });
  }
  auto Asked() {
    host.Run();
    return host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent);
  }
  void Decide(bool allowed) {
    const auto [userId, appId, appName] = Asked().back();
    host.service().SetPhotoRequestAllowed(userId, appId, allowed);
    host.Run();
  }
  Json::Value Latest() {
    const std::vector<Json::Value> photos = page.Events("onPhoto");
    return photos.empty() ? Json::Value() : photos.back();
  }
  Json::Value SentToAda() {
    const auto sent = Meeting::Lock()->peerMessages;
    return sent.empty() ? Json::Value() : tests::Parse(sent.back().data.at("").Str());
  }
  void FromAda(const Json::Value& message) {
    host.service().HandleVexaPhotoCmd(Meeting::UserId(ada), Json::FastWriter().write(message));
    host.Run();
  }

  std::vector<Text> files;
  const int ada = Meeting::AddPerson("Ada");
};

TEST_F(Photos, OfMeComeOneAfterTheOther) {
  for (int i = 0; i < 2; ++i) EXPECT_EQ(page.Call("takeMyPhoto").error(), "");
  Decide(true);
  EXPECT_EQ(page.Events("onPhoto").size(), 1u);
  EXPECT_EQ(Latest()["imageData"]["data"], "cGljdHVyZQ==");
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
  Decide(false);
  EXPECT_EQ(page.Events("onPhoto").size(), 2u);
  EXPECT_EQ(Latest()["optedOut"], true);
  EXPECT_TRUE(Latest()["imageData"].isNull());

  SetMyVideo(false);
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_EQ(Latest()["videoOff"], true);
  EXPECT_EQ(files.size(), 1u);
}

TEST_F(Photos, OfMeAreForHosts) {
  const Json::Value request = tests::Parse(R"({"type": 1, "appId": "nine", "appUid": "r", "displayName": "Nine"})");
  FromAda(request);
  EXPECT_TRUE(Asked().empty());
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
  FromAda(request);
  FromAda(request);
  EXPECT_EQ(Asked().size(), 1u);
  Decide(true);
  ASSERT_EQ(Meeting::Lock()->transfers.size(), 1u);
  Text json;
  uint32_t receiver = 0;
  ASSERT_TRUE(host.service().ComposeNextPhotoRequest(true, "https://files.example.com/1", {}, 3, 4, json, receiver));
  EXPECT_EQ(receiver, Meeting::UserId(ada));
  EXPECT_EQ(tests::Parse(json.Str())["appUid"], "r");
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
  FromAda(request);
  Decide(false);
  EXPECT_EQ(SentToAda()["allow"], false);
}

TEST_F(Photos, OfOthersComeFromTheirClients) {
  TryAll({{"takeParticipantPhoto", R"({"participantUUIDs": ["{participant-2}", 5]})", "10051"},
          {"takeParticipantPhoto", R"({"participantUUIDs": "{participant-2}"})", "10002"}});
  EXPECT_TRUE(SentToAda().isNull());
  EXPECT_EQ(Try("takeParticipantPhoto", R"({"participantUUIDs": ["{participant-2}"]})"), "");
  Json::Value answer = SentToAda();
  EXPECT_EQ(answer["type"], 1);
  answer["type"] = 3;
  answer["url"] = "https://files.example.com/1";
  answer["width"] = 640;
  FromAda(answer);
  const auto transfers = Meeting::Lock()->transfers;
  ASSERT_EQ(transfers.size(), 1u);
  Write(transfers[0].path);
  host.service().RunDownloadCallback(transfers[0].id, 1);
  EXPECT_EQ(Latest()["participantUUID"], Meeting::ParticipantUUID(ada).Str());
  EXPECT_EQ(Latest()["imageData"]["width"], 640);
  EXPECT_FALSE(Kor::CFileName(transfers[0].path).IsExists());

  answer["appUid"] = "somebody else's";
  FromAda(answer);
  EXPECT_EQ(Meeting::Lock()->transfers.size(), 1u);
}

}  // namespace
