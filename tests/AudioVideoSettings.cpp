// A page reads and changes my audio, my video and my camera.
#include "platform/Policy.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/jssdk/ConsentRequest.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;

namespace {

// Runs a page's calls that read and change audio and video settings, and compares the error the
// page gets with the meeting's state and the calls made to the client's window. A change with
// something usable in it goes to the consent handler set in the constructor, which answers with
// userSays, and it takes effect after a zero. Plug swaps the cameras that the meeting knows, which
// lets a test take one away before or during a call. The meeting's state is shared behind
// Meeting::Lock, so the tests take it for single statements and let it go before the next call.
struct AudioVideoSettings : testing::Test {
  AudioVideoSettings() {
    host.ui->On(&IVexaServiceUISink::ShowJsCallConsent, [this](const Text& requestId, const JsCallConsentRequest& request) {
      // The answer is posted, so it comes after ShowJsCallConsent has returned. The request and
      // its id are copied because the references end with the call, while userSays is read only
      // when the task runs.
      platform::Post([=, this] { host.service().OnJsSdkCallConsentResultFromUI(requestId, userSays, request); });
      ++prompts;
    });
    Plug({"front", "back"});
  }
  // The list must not be empty, since its first camera becomes the chosen one. "front" gets the id
  // "front" and the name "front camera".
  static void Plug(const std::vector<Text>& cameras) {
    const auto state = Meeting::Lock();
    state->Here().cameras.clear();
    for (const Text& camera : cameras) state->Here().cameras.push_back({camera, camera + " camera"});
    state->Here().media.cameraId = cameras.front();
  }
  Text Set(const char* api, const char* settings) { return page.Call(api, Parse(settings)).error(); }
  // Looks the camera up by name and returns the id the page is given for it, or an empty string
  // when the page isn't shown such a camera.
  std::string CameraId(const char* name) {
    const Json::Value settings = page.Call("getVideoSettings").result();
    for (const Json::Value& camera : settings["cameraDevices"])
      if (camera["cameraDeviceName"] == name) return camera["cameraDeviceId"].asString();
    return "";
  }

  Host host{{.process = Kor::kMeetingProcess}};
  Page page = host.OpenPage({.env = 1});
  int32_t userSays = 0;
  int prompts = 0;
};

TEST_F(AudioVideoSettings, AsksOnlyForWhatMakesSense) {
  for (const char* nothing : {"{}", R"({"hdVideo": "true"})", R"({"cameraDeviceId": ""})", R"({"other": true})"})
    EXPECT_EQ(Set("setVideoSettings", nothing), "10002") << nothing;
  for (const char* nothing :
       {"{}", R"({"outputVolume": 100.5})", R"({"audioProfile": "loud"})", R"({"speakerDeviceId": "x"})"})
    EXPECT_EQ(Set("setAudioSettings", nothing), "10002") << nothing;
  // Plug has put a camera with exactly this id into the meeting, and still the page gets 10019.
  EXPECT_EQ(Set("setVideoSettings", R"({"cameraDeviceId": "front"})"), "10019");  // the client's own id is no page's
  // The nine refused calls above ended before the user was asked.
  EXPECT_EQ(prompts, 0);

  // A refusal by the user reaches the page as its error, and the setting keeps its value.
  userSays = 10017;
  EXPECT_EQ(Set("setVideoSettings", R"({"mirrorMyVideo": true})"), "10017");
  EXPECT_FALSE(Meeting::Lock()->Here().media.mirrored);
  userSays = 0;
  // One usable setting is enough: the "yes", which isn't a boolean, neither fails the call nor
  // stops mirroring.
  EXPECT_EQ(Set("setVideoSettings", R"({"mirrorMyVideo": true, "hdVideo": "yes"})"), "");
  EXPECT_TRUE(Meeting::Lock()->Here().media.mirrored);
  EXPECT_EQ(prompts, 2);
}

// A page knows a camera by an id of ours for as long as the camera is there.
TEST_F(AudioVideoSettings, ACameraKeepsItsIdUntilItIsGone) {
  const std::string back = CameraId("back camera");
  // "front" goes and "back" stays, and Plug makes "side" the chosen camera, so that choosing
  // "back" below is a visible change.
  Plug({"side", "back"});
  EXPECT_EQ(CameraId("back camera"), back);
  EXPECT_EQ(CameraId("front camera"), "");
  Json::Value choice;
  choice["cameraDeviceId"] = back;
  EXPECT_EQ(page.Call("setVideoSettings", choice).error(), "");
  EXPECT_EQ(Meeting::Lock()->Here().media.cameraId, "back");

  // The camera is there when the call starts and gone when the user agrees, so the id has to be
  // looked up again after the consent.
  host.ui->On(&IVexaServiceUISink::ShowJsCallConsent, [&](const Text& requestId, const JsCallConsentRequest& request) {
    Plug({"side"});  // while the user thinks
    platform::Post([=, this] { host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request); });
  });
  EXPECT_EQ(page.Call("setVideoSettings", choice).error(), "10019");
}

TEST_F(AudioVideoSettings, TheProfileGoesFirst) {
  EXPECT_EQ(Set("setAudioSettings", R"({"stereo": true})"), "10001");  // exists with the original sound only
  // The profile is named after stereo and written with a space and capitals. It still has to be
  // applied first, because stereo alone has just failed with 10001.
  EXPECT_EQ(Set("setAudioSettings", R"({"stereo": true, "audioProfile": " ORIGINALSOUND", "outputVolume": 50})"), "");
  const Json::Value settings = page.Call("getAudioSettings").result();
  EXPECT_EQ(settings["audioProfile"], "originalSound");
  EXPECT_EQ(settings["stereo"], true);
  EXPECT_EQ(settings["outputVolume"], 50);
}

TEST_F(AudioVideoSettings, TheVolumeReadsAsItWasSet) {
  // Both ends and some values between. 0.29 * 100 is slightly below 29 in a double, so a volume
  // kept as a fraction and cut to an integer would read 28.
  for (const int volume : {0, 1, 29, 50, 99, 100}) {
    Json::Value settings;
    settings["outputVolume"] = volume;
    EXPECT_EQ(page.Call("setAudioSettings", settings).error(), "");
    EXPECT_EQ(page.Call("getAudioSettings").result()["outputVolume"], volume);
  }
}

TEST_F(AudioVideoSettings, ReachTheMeetingAndItsWindow) {
  EXPECT_EQ(Set("setVideoSettings", R"({"hdVideo": true, "originalRatio": true, "displayParticipantNames": true,
                                        "hideNonVideoParticipants": false})"),
            "");
  EXPECT_TRUE(Meeting::Lock()->Here().media.hd);
  EXPECT_TRUE(Meeting::Lock()->Here().media.originalRatio);
  EXPECT_TRUE(std::get<bool>(host.ui->Calls(&IVexaServiceUISink::SetDisplayParticipantNames).at(0)));
  EXPECT_FALSE(std::get<bool>(host.ui->Calls(&IVexaServiceUISink::SetHideNonVideoParticipants).at(0)));
  // The whole list is compared, so a notification too many, too few or in another order fails.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::NotifyVirtualBackgroundChange),
            (std::vector<std::tuple<uint32_t>>{{14}, {5}, {6}, {10}}));

  EXPECT_EQ(Set("setAudioSettings", R"({"speakerDeviceId": "speaker-2", "backgroundNoiseSuppression": "low"})"), "");
  EXPECT_TRUE(Meeting::Lock()->Here().media.speakers[1].isSelected);
  EXPECT_EQ(Meeting::Lock()->Here().media.noiseSuppression, 1u);
  EXPECT_EQ(Set("setAudioSettings", R"({"speakerDeviceId": "SAMEASSYSTEM", "microphoneDeviceId": "mic-2"})"), "");
  EXPECT_TRUE(Meeting::Lock()->Here().media.speakers[0].isSelected);
  EXPECT_TRUE(Meeting::Lock()->Here().media.microphones[1].isSelected);
  // The refused change below must not be told to the window: the count stays at the two calls that
  // succeeded.
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Set("setAudioSettings", R"({"microphoneDeviceId": "mic-1"})"), "10001");
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnAudioSettingsApplied).size(), 2u);
}

// An event tells the one setting that its policy governs, as the page would read it.
TEST_F(AudioVideoSettings, AChangedPolicyIsAnEvent) {
  ASSERT_EQ(Set("config", R"({"js_api_lists": ["onAudioSettingsChange", "onVideoSettingsChange"]})"), "");
  // Stereo needs the original sound, so both are set before the policies change.
  ASSERT_EQ(Set("setAudioSettings", R"({"audioProfile": "originalSound", "stereo": true})"), "");
  ASSERT_EQ(Set("setVideoSettings", R"({"hdVideo": true})"), "");
  const struct {
    int32_t policy;
    std::string kind;
    const char* setting;
  } cases[] = {
      {279, "Audio", "audioProfile"},     {422, "Audio", "audioProfile"},
      {355, "Audio", "stereo"},           {390, "Audio", "highFidelityMusic"},
      {391, "Audio", "echoCancellation"}, {419, "Audio", "backgroundNoiseSuppression"},
      {453, "Audio", "speakerDevices"},   {457, "Audio", "microphoneDevices"},
      {211, "Video", "hdVideo"},          {221, "Video", "hideNonVideoParticipants"},
      {241, "Video", "mirrorMyVideo"},    {346, "Video", "displayParticipantNames"},
      {378, "Video", "originalRatio"},    {461, "Video", "cameraDevices"},
  };
  std::map<std::string, std::vector<Json::Value>> expected;
  for (const auto& [policy, kind, setting] : cases) {
    // The expected value is read after the policy has changed, as the event has to carry the new
    // reading.
    platform::SetPolicy(policy, 1);
    // Each entry is a new object with a single key: policy 211 adds {"hdVideo": ...} under
    // "Video". An event with a second setting in it would not be equal.
    expected[kind].emplace_back()[setting] = page.Call("get" + kind + "Settings").result()[setting];
  }
  for (const auto& [kind, events] : expected) {
    std::vector<Json::Value> heard = page.Events("on" + kind + "SettingsChange");
    // The time differs from run to run, so it is dropped before the comparison.
    for (Json::Value& data : heard) data.removeMember("timestamp");
    EXPECT_EQ(heard, events);
  }
}

}  // namespace
