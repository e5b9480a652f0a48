// Pages change the picture behind the user, and participants give each other theirs.
#include <gmock/gmock.h>

#include <fstream>

#include "platform/FileName.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using QX_MEETING_BRIDGE::IVexasEventSink;

constexpr const char* kPixel = R"("width": 1, "height": 1, "bitmap": "AAAA/w==")";

struct Backgrounds : tests::MeetingPageTest {
  Backgrounds() {
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onSharedBackground"]})"));
    Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest& request) {
      host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {0, static_cast<uint32_t>(request.consentItem)});
    });
  }
  std::vector<platform::MeetingState::Transfer> Transfers() {
    host.Run();
    return Meeting::Lock()->transfers;
  }
  void Offer(const char* url) {
    const std::map<Text, Text> command = {
        {"appId", "app-1"},
        {"type", "4"},
        {"payload", Text(R"({"downloadUrl": ")") + url + R"(", "alg": 1, "generateKey": 2})"}};
    Meeting::RaiseUI([=, this](IKorConfUIAPI& sink) { sink.OnP2PDataReceived(Meeting::UserId(ada), 8, command); });
    host.Run();
  }

  const int ada = Meeting::AddPerson("Ada");
};

// One download answers everybody who waits for it, and the picture is kept until another one comes.
TEST_F(Backgrounds, ComeFromOtherParticipants) {
  EXPECT_EQ(Try("getSharedBackground"), "10259");
  Offer("https://files.example.com/1");
  const tests::Reply first = page.Call("getSharedBackground"), second = page.Call("getSharedBackground");
  ASSERT_EQ(Transfers().size(), 1u);
  const Text path = Transfers()[0].path;
  std::ofstream(path.Str()) << "picture";
  host.service().RunDownloadCallback(Transfers()[0].id, 1);
  for (const tests::Reply& reply : {first, second}) {
    EXPECT_EQ(reply.result()["imageData"], "cGljdHVyZQ==");
    EXPECT_EQ(reply.result()["senderName"], "Ada");
  }
  EXPECT_EQ(page.Events("onSharedBackground").size(), 1u);
  EXPECT_EQ(Try("getSharedBackground"), "");
  EXPECT_EQ(Transfers().size(), 1u);

  Offer("https://files.example.com/2");
  EXPECT_FALSE(Kor::CFileName(path).IsExists());
  const tests::Reply third = page.Call("getSharedBackground");
  host.service().RunDownloadCallback(Transfers()[1].id, 0);
  EXPECT_EQ(third.error(), "10260");

  Offer("https://files.example.com/3");
  const Text last = Transfers()[2].path;
  std::ofstream(last.Str()) << "picture";
  host.service().RunDownloadCallback(Transfers()[2].id, 1);
  host.module().ReleaseConfService();
  EXPECT_FALSE(Kor::CFileName(last).IsExists());
}

TEST_F(Backgrounds, GoToThoseWhomTheUserChooses) {
  const Text path = VexaUtil::GetTempBmpPath("mine");
  std::ofstream(path.Str()) << "picture";
  EXPECT_FALSE(host.service().ShareVirtualBackground(path, "app-1", 3, {}));
  EXPECT_TRUE(host.service().ShareVirtualBackground(path, "app-1", 3, {7, 8}));
  ASSERT_EQ(Transfers().size(), 1u);
  EXPECT_TRUE(host.service().HandleVexaMeetingRequest(true, Transfers()[0].id, 0, "https://files.example.com/1", 1, 2));
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 2u);
  Meeting::Lock()->refuses = true;
  host.service().ShareVirtualBackground(path, "app-1", 0, {});
  EXPECT_TRUE(Kor::CFileName(path).IsExists()) << "it is the user's own picture";
}

TEST_F(Backgrounds, AreTheUsersToDecide) {
  const std::string add = std::string(R"({"type": "image", "name": "Beach", )") + kPixel + "}";
  TryAll({{"setVirtualBackground", R"({"blur": false})", "10002"},
          {"setVirtualBackground", R"({"blur": true})", ""},
          {"deleteVirtualBackground", R"({"backgroundId": "none"})", "10002"},
          {"removeVirtualBackground", "{}", ""}});
  EXPECT_EQ(Try("addVirtualBackground", add), "");
  const Json::Value list = page.Call("getVirtualBackgrounds").result();
  ASSERT_EQ(list["backgrounds"].size(), 1u);
  EXPECT_EQ(list["backgrounds"][0]["name"], "Beach");
  const std::string beach = R"({"backgroundId": ")" + list["backgrounds"][0]["id"].asString() + R"("})";
  EXPECT_EQ(Try("shareVirtualBackground", beach), "");
  EXPECT_EQ(Try("deleteVirtualBackground", beach), "");
  EXPECT_EQ(page.Call("getCurrentVirtualBackground").result()["currentBackgroundSetting"], "none");
}

// A picture that is meant to stay replaces the saved one only when it can be shown.
TEST_F(Backgrounds, HaveAForegroundToo) {
  const std::string picture = std::string(R"({"persistence": "meeting", "imageData": {)") + kPixel + "}}";
  TryAll({{"setVirtualForeground", "{}", "10002"}, {"removeVirtualForeground", "{}", ""}});
  EXPECT_EQ(Try("setVirtualForeground", picture), "10020");
  Change([](platform::MeetingRoom& room) { room.item.myVideoOn = true; });
  const tests::Reply set = page.Call("setVirtualForeground", tests::Parse(picture));
  host.Run();
  EXPECT_EQ(set.error(), "no reply");
  ASSERT_EQ(host.ui->Calls(&IVexaServiceUISink::SetVirtualForeground).size(), 1u);
}

}  // namespace
