// An app gets the meeting's media as a stream: its pages start it, and the host has a say.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/meeting/LvsxRecordBook.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using QX_MEETING_BRIDGE::IVexasEventSink;
using testing::ElementsAre;

enum HostSetting : uint32_t { kOff = 0, kOn = 1, kAsk = 2 };
constexpr uint32_t kInfoRequest = 3525, kFeatures = 6;

struct MediaStreamApps : tests::MeetingPageTest {
  MediaStreamApps() {
    host.marketplace.On(kInfoRequest, tests::Parse(R"([{"id": "app-1", "displayName": "One", "appFeatureOptions": "16"}])"));
    Meeting::Lock()->answerToken = [this](uint32_t number) { host.core().OnGetMyMeetingUserToken("token", 0, number); };
    page.Call("config", tests::Parse(R"({"js_api_lists": ["onLVSXStatusChange"]})"));
  }
  void Raise(std::function<void(IVexasEventSink&)> event) {
    Meeting::RaiseApp(std::move(event));
    host.Run();
  }
  void Set(HostSetting setting) {
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxHostSetting(setting); });
  }
  void Answered(uint32_t answer, uint32_t instType = 1) {
    const KorLVSXRequestInfo request{3, mine, 2, "app-1", answer};
    Raise([=](IVexasEventSink& sink) { sink.OnLvsxAppPermissionResult(request, instType); });
  }
  std::string Try(const char* api) { return page.Call(api).error(); }
  std::vector<std::string> Heard() {
    std::vector<std::string> words;
    for (const Json::Value& event : page.Events("onLVSXStatusChange")) words.push_back(event["status"].asString());
    return words;
  }
  std::vector<uint32_t> Shown() {
    std::vector<uint32_t> statuses;
    for (const auto& [owner, appId, status] : host.ui->Calls(&IVexaServiceUISink::OnLvsxAppStatusChanged))
      statuses.push_back(status);
    return statuses;
  }

  const uint32_t mine = Meeting::NodeId(1);
};

TEST_F(MediaStreamApps, AreControlledByTheirOwnPages) {
  const std::pair<const char*, std::string> kCalls[] = {
      {"pauseLVSX", "10306"}, {"stopLVSX", "10001"},  {"startLVSX", ""},  {"startLVSX", "10308"}, {"resumeLVSX", "10306"},
      {"pauseLVSX", ""},      {"pauseLVSX", "10306"}, {"resumeLVSX", ""}, {"stopLVSX", ""},       {"stopLVSX", "10001"}};
  for (const auto& [api, error] : kCalls) {
    SCOPED_TRACE(api);
    EXPECT_EQ(Try(api), error);
    host.Run();
  }
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started", "paused", "resumed", "stopped"));
  EXPECT_THAT(Shown(), ElementsAre(kLvsxStarting, kLvsxRunning, kLvsxPaused, kLvsxRunning, kLvsxStopped));
  const Json::Value streams = page.Call("getLVSXStatus").result()["lvsxStatus"];
  ASSERT_EQ(streams.size(), 1u);
  EXPECT_EQ(streams[0]["status"], "stopped");
  EXPECT_EQ(streams[0]["displayName"], "Me");
}

TEST_F(MediaStreamApps, BlockedOrOutsideOfAMeetingDontStart) {
  EXPECT_EQ(OpenPage().Call("startLVSX").error(), "10007");
  Change([](platform::MeetingRoom& room) { room.lvsxStartModes = {0, {{"app-1", 3}}}; });
  EXPECT_EQ(Try("startLVSX"), "10320");
  Change([](platform::MeetingRoom& room) { room.app.lvsx = false; });
  EXPECT_EQ(Try("startLVSX"), "10307");
}

// I am no host, and the host wants to be asked.
TEST_F(MediaStreamApps, WaitForTheHost) {
  Change([](platform::MeetingRoom& room) { room.status = {}; });
  Set(kOff);
  EXPECT_EQ(Try("startLVSX"), "10308");
  Set(kAsk);
  EXPECT_EQ(Try("startLVSX"), "");
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnLvsxAppsInfo).size(), 1u);  // the window asks the user, then the host
  Answered(2);
  EXPECT_THAT(Heard(), ElementsAre());
  Answered(1);
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
}

// An answer that is meant for another room waits until I am there.
TEST_F(MediaStreamApps, AnswersWaitForTheirRoom) {
  {
    auto meeting = Meeting::Lock();
    meeting->Here().item.isWebinar = true;
    (*meeting)[platform::MeetingPlace::GreenRoom].userRecord = meeting->Here().userRecord;
  }
  Answered(1, 4);
  EXPECT_THAT(Heard(), ElementsAre());
  Meeting::MoveMe(platform::MeetingPlace::GreenRoom);
  host.Run();
  EXPECT_THAT(Heard(), ElementsAre("connecting", "started"));
}

// Also apps that only read what is said and shared are listed, but not in the green room.
TEST_F(MediaStreamApps, StandBesideThoseWithAccessToTheContent) {
  auto listed = [this] {
    std::vector<LvsxAANAppInfo> apps;
    EXPECT_TRUE(host.service().GetLvsxAANListInfo(apps));
    std::vector<Text> ids;
    for (const LvsxAANAppInfo& app : apps) ids.push_back(app.appId);
    return ids;
  };
  Meeting::Lock()->contentSummary = true;
  Change([](platform::MeetingRoom& room) { room.contentApps = {{.kind = 2, .appId = "notes"}}; });
  Raise([](IVexasEventSink& sink) { sink.OnContentAppListChanged(true); });
  Raise([this](IVexasEventSink& sink) { sink.OnUserAppListChanged({"bot"}, mine); });
  EXPECT_EQ(Try("startLVSX"), "");
  host.Run();
  EXPECT_THAT(listed(), testing::UnorderedElementsAre("app-1", "notes", "bot"));
  Meeting::MoveMe(platform::MeetingPlace::GreenRoom);
  host.Run();
  EXPECT_THAT(listed(), ElementsAre("app-1"));
}

}  // namespace
