// An app that draws over the camera runs in an off-screen web view, whose frames the meeting reads from shared memory.
#include "platform/VideoTransfer.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace {

using namespace quol_apps;

struct RenderedApps : testing::Test {
  tests::Host host{{.process = Kor::kMeetingProcess}};
  tests::Page page = host.OpenApp("app-1", 1);
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  int32_t code = -1;

  J2CAPIInfo Call() const {
    J2CAPIInfo call;
    call.appId = "app-1";
    call.webviewId = page.id();
    call.runningEnv = 1;
    return call;
  }
  // Lets the meeting give every token that apps wait for.
  void Run() { tests::AnswerTokenRequests(host); }
  // True when the answer is final.
  bool Start(const Text& view) {
    ModuleLock::Hold hold;
    return facade.OnJ2cRunRenderingContextForControllerMode("request", Call(), view, 1, page.id(), 1, true, false, 30, code);
  }
  bool End(const Text& view) {
    ModuleLock::Hold hold;
    return facade.OnJ2cClearRenderingContext("request", Call(), view, page.id(), 1, code);
  }
  platform::WebView* OffScreen() {
    Text id;
    {
      ModuleLock::Hold hold;
      id = facade.GetLayersCefWebviewId(page.id());
    }
    return platform::WebView::Find(id);
  }
};

TEST_F(RenderedApps, DrawOverTheCameraUntilTheyAreClosed) {
  Run();  // only a page that has loaded can ask
  EXPECT_TRUE(Start("camera"));
  EXPECT_EQ(code, 0);
  Run();
  platform::WebView* offScreen = OffScreen();
  ASSERT_TRUE(offScreen);
  EXPECT_EQ(offScreen->GetUrl(), "https://app-1.example.com/index.html");
  const std::string pixels(2 * 1 * 4, 'p');
  offScreen->Paint(pixels.data(), {2, 1});
  EXPECT_EQ(platform::GetVideoBuffer("video_buffer_shmem").pixels, pixels);

  EXPECT_TRUE(Start("camera"));
  EXPECT_EQ(OffScreen(), offScreen) << "a second start draws in the same web view";
  EXPECT_TRUE(End("camera"));
  EXPECT_EQ(code, 0);
  host.Run();
  EXPECT_TRUE(offScreen->IsClosed());
  EXPECT_FALSE(platform::GetVideoBuffer("video_buffer_shmem").isOpen);
}

TEST_F(RenderedApps, PlaceImagesAndPeopleInThePicture) {
  ParticipantDrawRecord person{.participant = "16778240", .x = 10, .y = 20, .width = 100, .height = 50, .zIndex = 3};
  ModuleLock::Hold hold;
  EXPECT_TRUE(facade.OnJ2cDrawParticipant("request", Call(), person, "camera", code));
  EXPECT_EQ(code, 10001) << "there is no picture yet";
  EXPECT_TRUE(Start("camera"));
  EXPECT_TRUE(facade.OnJ2cDrawParticipant("request", Call(), person, "camera", code));
  EXPECT_EQ(code, 0);

  Text first, second;
  EXPECT_TRUE(facade.OnJ2cDrawImage("request", Call(), {}, 1, {}, "camera", first, code));
  EXPECT_EQ(code, 10001) << "the client cannot read the image";
  host.ui->On(&IVexaServiceUISink::PrepareCameraImage,
              [](const Rect64&, const VexaImageParas&, CameraImageDescriptor&) { return true; });
  for (Text* id : {&first, &second}) {
    EXPECT_TRUE(facade.OnJ2cDrawImage("request", Call(), {}, 1, {}, "camera", *id, code));
    EXPECT_EQ(code, 0);
  }
  EXPECT_NE(first, second);
  EXPECT_TRUE(facade.OnJ2cClearImage("request", Call(), first, "camera", code));
  EXPECT_EQ(code, 0);
  const std::vector<Text> drawn = {"DrawParticipant 16778240 3 0 10 20 110 70", "DrawImage 32 1 " + first,
                                   "DrawImage 32 1 " + second, "ClearImage " + first};
  const ModuleLock::Release away;
  EXPECT_EQ(platform::Meeting::Lock()->Here().calls, drawn);
}

// The off-screen web view reports its creation on the main thread: before anybody listens, or long after the start.
TEST_F(RenderedApps, AreAnnouncedOnceWheneverTheirWebViewIsCreated) {
  const Json::Value names = tests::Parse(R"({"js_api_lists": ["onRenderedAppOpened"]})");
  Run();
  ASSERT_EQ(page.Call("config", names).error(), "");
  size_t starts = 0;
  for (const bool reportsLate : {false, true}) {
    ASSERT_TRUE(Start("camera"));
    Run();
    if (reportsLate) facade.OnTolvaWebViewInstCreated(OffScreen(), true);
    EXPECT_EQ(page.Events("onRenderedAppOpened").size(), ++starts);
    EXPECT_EQ(tests::Page(OffScreen()).Call("config", names).result()["runningContext"], "inCamera");
    ASSERT_TRUE(End("camera"));
  }
}

TEST_F(RenderedApps, EndWithTheirPage) {
  EXPECT_TRUE(Start("camera"));
  host.Run();
  platform::WebView* offScreen = OffScreen();
  page.view().Close();
  host.Run();
  EXPECT_TRUE(offScreen->IsClosed());
}

// The client draws everything else, and takes over where it has no off-screen web views.
TEST_F(RenderedApps, AreLeftToTheClientOtherwise) {
  EXPECT_FALSE(Start("immersive"));
  platform::WebViewSettings settings = platform::GetWebViewSettings();
  settings.childError = 30;
  platform::SetWebViewSettings(settings);
  EXPECT_FALSE(Start("camera"));
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::RunRenderingContext).size(), 2u);
  EXPECT_FALSE(End("camera")) << "there is no web view of ours to close";
  settings.childError = 7;
  platform::SetWebViewSettings(settings);
  EXPECT_TRUE(Start("camera"));
  EXPECT_EQ(code, 10001);
}

}  // namespace
