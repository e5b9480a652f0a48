// Apps draw into the meeting's picture: over my camera, which the meeting does, or a whole scene, which its window does.
#include <gmock/gmock.h>

#include "tests/support/PageTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

constexpr const char* kImage = R"({"x": 1.9, "imageData": {"width": 1, "height": 1, "bitmap": "AAAA/w=="}})";

struct DrawingPages : tests::MeetingPageTest {
  DrawingPages() {
    Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    Meeting::Lock()->answerToken = [this](uint32_t number) { host.core().OnGetMyMeetingUserToken("token", 0, number); };
    host.ui->On(&IVexaServiceUISink::PrepareCameraImage,
                [](const Rect64&, const VexaImageParas&, CameraImageDescriptor&) { return true; });
  }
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

TEST_F(DrawingPages, PutAFilterOverMyVideo) {
  TryAll({{"deleteVideoFilter", "{}", "10195"}, {"setVideoFilter", R"({"imageData": "x"})", "10002"}});
  const tests::Reply set = page.Call("setVideoFilter", tests::Parse(kImage));
  EXPECT_FALSE(set.arrived());
  EXPECT_EQ(std::get<2>(host.ui->Calls(&IVexaServiceUISink::SetVideoFilter).back()), 0u);
}

}  // namespace
