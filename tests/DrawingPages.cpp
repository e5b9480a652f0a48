// Apps draw into the meeting's picture: over my camera, which the meeting does, or a whole scene, which its window does.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/RenderingRecords.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

constexpr const char* kImage = R"({"x": 1.9, "imageData": {"width": 1, "height": 1, "bitmap": "AAAA/w=="}})";

struct DrawingPages : tests::MeetingPageTest {
  DrawingPages() {
    Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    tests::AnswerTokensAtOnce(host);
    host.ui->On(&IVexaServiceUISink::PrepareCameraImage,
                [](const Rect64&, const VexaImageParas&, CameraImageDescriptor&) { return true; });
  }
  // What the meeting has drawn since this was last asked.
  static std::vector<Text> Drawn() { return std::exchange(Meeting::Lock()->Here().calls, {}); }
  static Json::Value ByOldId(int person) {
    Json::Value args;
    args["participantId"] = std::to_string(Meeting::UserId(person));
    return args;
  }
  // The window has done what the latest call of this kind asked for.
  template <class Operation>
  void WindowIsDone(Operation operation) {
    host.Run();
    const auto calls = host.ui->Calls(operation);
    ASSERT_FALSE(calls.empty());
    host.service().OnJsSdkCallReturnFromUI(std::get<0>(calls.back()), 0, {}, {});
  }

  static constexpr uint32_t kPerson = 1, kCircle = 3;
  const int ada = Meeting::AddPerson("Ada");
};

TEST_F(DrawingPages, PutThingsOverMyCamera) {
  TryAll({{"drawImage", kImage, "10001"},
          {"drawParticipant", "{}", "10062"},
          {"closeRenderingContext", "{}", "10062"},
          {"clearScreen", "{}", "10255"},
          {"runRenderingContext", R"({"view": "wall"})", "10002"},
          {"runRenderingContext", R"({"view": "camera", "defaultCutout": "star"})", "10002"},
          {"runRenderingContext", R"({"view": "camera", "defaultCutout": " CIRCLE "})", ""},
          {"runRenderingContext", R"({"view": "immersive"})", "10063"},
          {"drawParticipant", R"({"participantUUID": "{participant-2}"})", "10002"},
          {"drawParticipant", R"({"width": 1e12})", ""},
          {"drawImage", R"({"persistence": "ever", "imageData": {"width": 1, "height": 1, "bitmap": "AAAA/w=="}})", "10002"},
          {"drawWebView", R"({"webviewId": "x"})", ""},
          {"drawScreen", "{}", "10001"}});
  const std::string image = page.Call("drawImage", tests::Parse(kImage)).result()["imageId"].asString();
  EXPECT_FALSE(image.empty());
  EXPECT_EQ(Try("clearImage", R"({"imageId": ")" + image + "\"}"), "");
  TryAll({{"closeRenderingContext", "{}", ""}, {"drawWebView", "{}", "10062"}});
}

TEST_F(DrawingPages, DoTheSameForTheAppsOtherPages) {
  tests::Page other = OpenPage({.env = 1});
  ASSERT_EQ(Try("runRenderingContext", R"({"view": "camera"})"), "");
  EXPECT_EQ(other.Call("drawWebView").error(), "");
  EXPECT_EQ(other.Call("closeRenderingContext").error(), "");
  EXPECT_EQ(Try("closeRenderingContext"), "10062");
  EXPECT_EQ(other.Call("runRenderingContext", tests::Parse(R"({"view": "camera"})")).error(), "");
}

TEST_F(DrawingPages, SayWhereThingsGoOverMyCamera) {
  const std::string me = std::to_string(Meeting::UserId(1)), her = std::to_string(Meeting::UserId(ada));
  Change([](platform::MeetingRoom& room) { room.share.withApps = true; });
  TryAll({{"drawScreen", "{}", "10255"},
          {"runRenderingContext", R"({"view": "camera", "hiRes": true})", ""},
          {"drawScreen", R"({"width": -1})", "10002"},
          {"drawScreen", R"({"x": -10, "y": 5, "width": 100, "height": 50.9, "scaling": "FILL"})", ""},
          {"clearScreen", "{}", ""},
          {"drawParticipant", R"({"x": 1, "width": 2, "zIndex": 7, "cameraModeMirroring": true})", ""},
          {"clearParticipant", R"({"participantUUID": "{participant-2}"})", ""},
          {"drawWebView", R"({"webviewId": "x", "y": 3, "height": 4})", ""},
          {"drawWebView", R"({"y": 3, "height": 4})", ""},
          {"clearWebView", "{}", ""}});
  EXPECT_EQ(Meeting::Lock()->Here().media.renderingMode, 2u);
  EXPECT_EQ(Drawn(), (std::vector<Text>{"DrawScreen " + me + " 1 1 -10 5 90 55", "ClearScreen " + me,
                                        "DrawParticipant " + me + " 7 1 1 0 3 0", "ClearParticipant " + her,
                                        "DrawWebView 1 0 3 0 7", "DrawWebView 1 0 0 0 0", "ClearWebView"}));

  EXPECT_THAT(page.Call("drawParticipant", ByOldId(ada)).message(), testing::HasSubstr("deprecated"));
  EXPECT_EQ(page.Call("drawParticipant", ByOldId(1)).result(), page.Call("drawParticipant").result());
}

TEST_F(DrawingPages, NeedMyVideoAndAMeetingThatAllowsIt) {
  Meeting::ChangePerson(1, [](ConfUser& me) { me.video.isSending = 0; });
  EXPECT_EQ(Try("runRenderingContext", R"({"view": "camera"})"), "10276");
  Change([](platform::MeetingRoom& room) { room.details.apiSwitches = 0; });
  for (const char* api : {"runRenderingContext", "closeRenderingContext", "drawImage", "clearImage", "drawParticipant",
                          "clearParticipant", "drawWebView", "clearWebView", "drawScreen", "clearScreen"})
    EXPECT_EQ(Try(api), "10070") << api;
}

// There is one scene and one camera, and a scene of cut-out people takes the camera too.
TEST_F(DrawingPages, ShareThePictureWithAnotherApp) {
  struct Case {
    const char* othersView;
    uint32_t othersCutout;
    const char *wish, *answer;
    bool otherStays;
  };
  for (const Case& meet : std::initializer_list<Case>{
           {"immersive", kCircle, R"({"view": "immersive"})", "10063", true},
           {"immersive", kPerson, R"({"view": "camera"})", "10063", true},
           {"immersive", kCircle, R"({"view": "camera"})", "", true},
           {"camera", kPerson, R"({"view": "camera"})", "", false},
           {"camera", kPerson, R"({"view": "immersive"})", "later", false},
           {"camera", kPerson, R"({"view": "immersive", "defaultCutout": "circle"})", "later", true},
       }) {
    SCOPED_TRACE(std::string(meet.othersView) + meet.wish);
    host.service().SetRenderedAppState("app-2", meet.othersView, "its web view", meet.othersCutout);
    const size_t closes = host.ui->Calls(&IVexaServiceUISink::CloseRenderingContext).size();
    const tests::Reply reply = page.Call("runRenderingContext", tests::Parse(meet.wish));
    EXPECT_EQ(reply.arrived() ? reply.error() : "later", meet.answer);
    EXPECT_EQ(host.service().GetRenderedAppView("app-2"), meet.otherStays ? meet.othersView : "");
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::CloseRenderingContext).size(), closes + !meet.otherStays);
    Try("closeRenderingContext");
  }
  Change([](platform::MeetingRoom& room) { room.app.immersiveView = true; });
  Meeting::Lock()->immersiveCutout = kCircle;
  EXPECT_EQ(Try("runRenderingContext", R"({"view": "immersive"})"), "10063") << "the client's own scene cuts otherwise";
}

TEST_F(DrawingPages, PutPeopleIntoTheirScene) {
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onRunningContextChange"]})"));
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), kCircle);
  const tests::Reply draw = page.Call("drawParticipant", ByOldId(ada));
  WindowIsDone(&IVexaServiceUISink::DrawParticipant);
  EXPECT_EQ(draw.result()["warning"], "parameter participantId  is deprecated for method drawParticipant");
  const ParticipantDrawRecord record = std::get<2>(host.ui->Calls(&IVexaServiceUISink::DrawParticipant).back());
  EXPECT_EQ(record.participant, ByOldId(ada)["participantId"].asString());
  EXPECT_EQ(record.cutout, 3);
  TryAll({{"drawWebView", "{}", "10001"}, {"clearScreen", "{}", "10255"}});

  const tests::Reply close = page.Call("closeRenderingContext");
  EXPECT_FALSE(close.arrived());
  EXPECT_EQ(page.Events("onRunningContextChange").size(), 1u);
  EXPECT_EQ(Try("runRenderingContext", R"({"view": "camera"})"), "") << "the window need not be done for that";
  WindowIsDone(&IVexaServiceUISink::CloseRenderingContext);
  EXPECT_EQ(close.error(), "");
}

TEST_F(DrawingPages, MakeTheWindowShowAScene) {
  const tests::Reply run = page.Call("runRenderingContext", tests::Parse(R"({"view": "immersive"})"));
  host.Run();
  const Text request = std::get<0>(host.ui->Calls(&IVexaServiceUISink::RunRenderingContext).back());
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), 1);
  host.service().OnJsSdkCallReturnFromUI(request, 0, {}, {});
  EXPECT_EQ(run.error(), "");

  const tests::Reply draw = page.Call("drawImage", tests::Parse(kImage));
  EXPECT_FALSE(draw.arrived());
  const Text drawing = std::get<0>(host.ui->Calls(&IVexaServiceUISink::DrawImage).back());
  host.service().OnJsSdkCallReturnFromUI(drawing, 0, R"({"imageId": "7"})", {});
  EXPECT_EQ(draw.result()["imageId"], "7");
}

// The app's other page stays.
TEST_F(DrawingPages, EndTheirSceneWhenTheyClose) {
  const tests::Page other = OpenPage({.env = 1});
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), 1);
  page.view().Close();
  host.Run();
  EXPECT_EQ(host.module().GetConfService(true)->GetRenderedAppView("app-1"), "");
}

TEST_F(DrawingPages, RunInTheViewThatTheyDraw) {
  tests::Page drawing = OpenPage({.env = 1});
  const auto contextOf = [](tests::Page& asking) { return asking.Call("getRunningContext").result(); };
  for (const auto& [view, context] : {std::pair{"camera", "inCamera"}, {"immersive", "inImmersive"}}) {
    host.service().SetRenderedAppState("app-1", view, page.id(), kPerson);
    host.service().TriggerJsEventOnRenderedAppOpened("app-1", drawing.id(), false);
    EXPECT_EQ(contextOf(drawing), context);
    EXPECT_EQ(contextOf(page), "inMeeting") << "the page that started it";
    host.service().RemoveRenderedAppState("app-1");
    EXPECT_EQ(contextOf(drawing), "inMeeting");
  }
}

TEST_F(DrawingPages, PutAFilterOverMyVideo) {
  TryAll({{"deleteVideoFilter", "{}", "10195"}, {"setVideoFilter", R"({"imageData": "x"})", "10002"}});
  const tests::Reply set = page.Call("setVideoFilter", tests::Parse(kImage));
  EXPECT_FALSE(set.arrived());
  EXPECT_EQ(std::get<2>(host.ui->Calls(&IVexaServiceUISink::SetVideoFilter).back()), 0u);
}

}  // namespace
