// What a page reads of its meeting, and what it does with the user's own audio, video and cameras.
#include <functional>
#include <semaphore>
#include <thread>

#include "tests/support/PageTest.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingPlace;
using platform::MeetingRoom;
using tests::Parse;

struct PageInMeeting : tests::MeetingPageTest {
  // Gives the error code alone, which is empty when the call succeeds. For calls that are answered
  // at once.
  std::string Error(const char* api, const char* arguments = "{}") { return page.Call(api, Parse(arguments)).error(); }
};

TEST_F(PageInMeeting, ReadsWhereItRuns) {
  // Asked before the block below sets a language, which is why it stands first.
  EXPECT_EQ(Error("qxGetMyMeetingSpeakingLanguage"), "10001") << "I have chosen none";
  {
    // The lock lasts to the end of this block, so it is released before the page makes its calls.
    const auto meeting = Meeting::Lock();
    // The page gets a thousandth of this as startedTime: 1700000000123.
    meeting->startTime = 1700000000123000;
    // Two entries share "en". The page is told of it once, and before "fr", though "fr" stands
    // first here.
    meeting->languages = {{4, "fr"}, {5, "en"}, {6, "en"}};
    meeting->mySpeakingLanguage = 4;
    meeting->Here().inst.canControlQuestion = false;
    meeting->Here().details.optionSwitches |= MeetingDetailsInfo::kFirstChannel;
  }
  const struct {
    const char *api, *result;
  } cases[] = {
      {"getMeetingContext", R"({"meetingID": "1234567890", "meetingTopic": "Topic of main"})"},
      {"getMeetingJoinUrl", R"({"joinUrl": "https://meet.example.com/j/main"})"},
      {"getRecordingContext", R"({"cloudRecordingStatus": "stopped"})"},
      {"qxHasGuestUserInMeeting", R"({"hasGuestUserInMeeting": false})"},
      {"getMeetingLanguages", R"({"languages": ["en", "fr"]})"},
      {"getMeetingChatContext", R"({"chatChannelUUID": "channel-main"})"},
      {"qxGetMeetingContext", R"({"meetingID": "1234567890", "meetingTopic": "Topic of main", "startedTime": 1700000000123,
                                  "isExternal": false, "isLoggedIn": true})"},
      {"qxGetCanControlAuthorized", R"({"canControlMeetingSummary": true, "canControlMeetingQuestion": false})"},
      {"qxGetMyMeetingSpeakingLanguage", R"({"language": "fr", "languageId": 4})"},
      {"qxGetUserInfoMeetingToken", R"({"token": "user-info-token"})"},
  };
  // Whole answers are compared, so a field too many fails as surely as a missing one.
  for (const auto& c : cases) EXPECT_EQ(page.Call(c.api).result(), Parse(c.result)) << c.api;

  // This answer is checked field by field, so it may hold more than is named here.
  const Json::Value me = page.Call("getUserContext").result();
  EXPECT_EQ(me["role"], "host");
  EXPECT_EQ(me["screenName"], "Me");
  EXPECT_EQ(me["participantId"], std::to_string(Meeting::UserId(1)));
}

TEST_F(PageInMeeting, ListsWhoIsThere) {
  Meeting::AddPerson("Ada");
  const Json::Value answer = page.Call("getMeetingParticipants").result();
  // The user counts as a participant too, and here comes after Ada, who joined later.
  ASSERT_EQ(answer["participants"].size(), 2u);
  EXPECT_EQ(answer["participants"][0]["screenName"], "Ada");
  EXPECT_EQ(answer["participants"][0]["participantUUID"], Meeting::ParticipantUUID(2).Str());
  EXPECT_EQ(answer["participants"][1]["role"], "host");
  // The field is left out, rather than sent empty.
  EXPECT_FALSE(answer["participants"][1].isMember("avatarUrl"));
}

// A breakout room is a meeting of its own, with the main one as its parent.
TEST_F(PageInMeeting, KnowsTheRoomItIsIn) {
  const Json::Value main = page.Call("getMeetingUUID").result();
  // Outside a breakout room there is a single field, so neither a parent nor a room id.
  EXPECT_EQ(main.size(), 1u);
  Meeting::MoveMe(MeetingPlace::ClassicRoom);
  const Json::Value room = page.Call("getMeetingUUID").result();
  EXPECT_EQ(room["parentUUID"], main["meetingUUID"]);
  EXPECT_NE(room["meetingUUID"], main["meetingUUID"]);
  EXPECT_TRUE(room.isMember("breakoutRoomId"));
  // The same place in other words: here meetingID holds the UUID of the main meeting, and
  // meetingUUID that of the room.
  EXPECT_EQ(page.Call("qxGetMeetingUUID").result(),
            Parse(R"({"meetingID": "uuid-of-main", "meetingUUID": "uuid-of-classic"})"));
}

TEST_F(PageInMeeting, APageBesideACollaborationHasTheBasicApisOnly) {
  // Set before the sidecar opens, so that the page finds the collaboration already under way.
  host.ui->On(&IVexaServiceUISink::IsAppInCollaborateMode, [](const auto&...) { return true; });
  tests::Page sidecar = host.OpenApp({"app-1", kOpenSidecar, 1});
  // The meeting gives the user's token for each of the requests that lead to the page.
  tests::AnswerTokenRequests(host);
  const Json::Value apis = sidecar.Call("getSupportedJsApis").result()["supportedApis"];
  EXPECT_EQ(apis.size(), 12u);
  EXPECT_EQ(apis[0], "config");
  // The short list was made without asking the marketplace.
  EXPECT_TRUE(host.marketplace.Sent<MyMarketplaceVexaJsSdkGetSupportedApis>().empty());
  // An API outside the short list is refused, though the same call works for an ordinary page in
  // the tests above.
  EXPECT_EQ(sidecar.Call("getMeetingUUID").error(), "10283");
}

TEST_F(PageInMeeting, RecordsOnlyAsTheStateAllows) {
  // Start needs state 0, pause needs 1, resume needs 2, and stop works from 1 and 2. State 10
  // refuses both start and stop. Spaces and capitals in an action do not matter, but a word that
  // is no action gives 10002 rather than 10025.
  const struct {
    uint32_t state;
    const char *action, *error;
  } cases[] = {
      {0, "start", ""},      {0, "stop", "10025"},   {0, "pause", "10025"},  {1, " Pause ", ""},
      {1, "stop", ""},       {1, "resume", "10025"}, {2, "resume", ""},      {2, "stop", ""},
      {2, "pause", "10025"}, {10, "stop", "10025"},  {10, "start", "10025"}, {1, "record", "10002"},
  };
  std::vector<uint32_t> asked;
  for (const auto& c : cases) {
    Change([&](MeetingRoom& room) { room.recording.cloudState = c.state; });
    Json::Value arguments;
    arguments["action"] = c.action;
    EXPECT_EQ(page.Call("cloudRecording", arguments).error(), c.error) << c.state << c.action;
  }
  for (const auto& [call, action] : host.ui->Calls(&IVexaServiceUISink::ControlCloudRecording)) asked.push_back(action);
  // The five accepted rows in their order: start is 0, pause 2, stop 1, resume 3, stop 1. A
  // refused row leaves nothing here.
  EXPECT_EQ(asked, (std::vector<uint32_t>{0, 2, 1, 3, 1}));
  // The cloud state is still 1 from the last row, where a start could not succeed anyway. The
  // local recording is what gets reported.
  Change([](MeetingRoom& room) { room.recording.localRunning = true; });
  EXPECT_EQ(Error("cloudRecording", R"({"action": "start"})"), "10040");
  // The local recording still runs and no action is given, yet the missing right is what the page
  // hears of: it is checked first.
  Change([](MeetingRoom& room) { room.recording.canControlCloud = false; });
  EXPECT_EQ(Error("cloudRecording"), "10021");
}

// What cannot be done is refused before the user is asked.
TEST_F(PageInMeeting, AsksForMyMediaOnlyWhereSomethingWouldChange) {
  // The first row has neither a camera nor connected audio, the second has both already on, and in
  // the third both can be switched on. An empty error means that the call waits for the user.
  const struct {
    bool hasCamera, isOn, isConnected, isMuted;
    const char *video, *audio;
  } cases[] = {
      {false, false, false, true, "10076", "10077"},
      {true, true, true, false, "10079", "10081"},
      {true, false, true, true, "", ""},
  };
  for (const auto& c : cases) {
    Meeting::ChangePerson(1, [&](ConfUser& me) {
      me.video.hasSource = c.hasCamera;
      me.video.isSending = c.isOn;
      // Type 0 stands for a connection here. Muting is set apart from it, so the first row is
      // muted and not connected at once.
      me.audio.type = c.isConnected ? 0 : ConfAudioStatus::kNotConnected;
      me.audio.muted = c.isMuted;
    });
    EXPECT_EQ(page.Call("getVideoState").result()["video"], c.isOn);
    EXPECT_EQ(page.Call("getAudioState").result()["audio"], !c.isMuted);
    // Prompts add up over the rows, so what counts is the difference.
    const size_t prompts = Prompts().size();
    tests::Reply video = page.Call("setVideoState", Parse(R"({"video": true})"));
    tests::Reply audio = page.Call("setAudioState", Parse(R"({"audio": true})"));
    // A call that waits for the user has no error to read yet. It is taken as an empty one, to fit
    // the table.
    EXPECT_EQ(video.arrived() ? video.error() : "", c.video);
    EXPECT_EQ(audio.arrived() ? audio.error() : "", c.audio);
    // One prompt for the video and one for the audio. The video column can decide for both, since
    // in each row the two calls are refused or accepted together.
    EXPECT_EQ(Prompts().size() - prompts, *c.video ? 0u : 2u);
  }
}

// The user has two minutes, however often they are invited.
TEST_F(PageInMeeting, AnInvitationToCollaborateCloses) {
  // The handler is called under the module's lock, which is released on return, before the clock
  // moves on.
  const auto invite = [] {
    ModuleLock::Hold hold;
    GetMeetingJsSdkHandler()->AddCollaborateInvitationTimer("app-1");
  };
  const auto closed = [&] { return host.ui->Calls(&IVexaServiceUISink::OnCollaborateRequestTimeout).size(); };
  invite();
  host.Advance(60000);
  // This second invitation, one minute in, does not start the two minutes again: at 119000 ms the
  // request is still open, and at 120000 ms it closes.
  invite();
  host.Advance(59000);
  EXPECT_EQ(closed(), 0u);
  host.Advance(1000);
  EXPECT_EQ(closed(), 1u);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::CloseCollaborateRequest).size(), 1u);
  // Had the second invitation kept a timer of its own, it would run out in this time and close the
  // request twice.
  host.Advance(120000);
  EXPECT_EQ(closed(), 1u);
}

// Starts each test with the list of cameras in hand. Listing them asks the user first, so the
// answer can be read after Decide(0) has agreed. The ids are kept by camera name, since pages get
// ids that differ from the meeting's.
struct MyCameras : PageInMeeting {
  MyCameras() {
    tests::Reply list = page.Call("listCameras");
    Decide(0);
    const Json::Value answer = list.result();
    for (const Json::Value& camera : answer["cameras"]) ids[camera["name"].asString()] = camera["id"];
  }
  tests::Reply Select(const Json::Value& id) {
    Json::Value arguments;
    arguments["id"] = id;
    return page.Call("setCamera", arguments);
  }
  // The meeting's own id of the camera in use, such as "camera-2", and not the id that a page
  // knows.
  static Text Selected() { return (*Meeting::Lock())[MeetingPlace::Main].media.cameraId; }

  std::map<std::string, Json::Value> ids;
};

TEST_F(MyCameras, AreChosenByTheIdsThatPagesKnow) {
  EXPECT_EQ(ids.size(), 2u);
  // The meeting's own id means nothing when it comes from a page.
  EXPECT_EQ(Select("camera-1").error(), "10019");
  tests::Reply reply = Select(ids["Camera Two"]);
  // The question names the camera, so the user sees which one is meant.
  EXPECT_EQ(std::get<1>(Prompts().back()).cameraName, "Camera Two");
  Decide(0);
  EXPECT_EQ(reply.error(), "");
  EXPECT_EQ(Selected(), "camera-2");
}

// The user may refuse, or pull the plug while the question is open.
TEST_F(MyCameras, StayAsTheyAreUnlessTheUserAgrees) {
  const Text before = Selected();
  tests::Reply refused = Select(ids["Camera Two"]);
  Decide(10017);
  EXPECT_EQ(refused.error(), "10017");

  tests::Reply unplugged = Select(ids["Camera Two"]);
  // The camera in question goes away after its id was accepted. The user's consent then finds
  // nothing to select, so the camera has to be looked up again after the answer.
  Change([](MeetingRoom& room) { room.cameras.pop_back(); });
  Decide(0);
  EXPECT_EQ(unplugged.error(), "10019");
  // Covers both attempts, the refused one and the unplugged one.
  EXPECT_EQ(Selected(), before);
}

TEST_F(PageInMeeting, SharesTheComputersSound) {
  EXPECT_EQ(Error("shareComputerAudio", R"({"action": "play"})"), "10002");
  // Nothing is shared yet, so there is nothing to stop.
  EXPECT_EQ(Error("shareComputerAudio", R"({"action": "stop"})"), "10130");
  // Action and mode are read without regard to capitals, and the action without the spaces around
  // it.
  page.Call("shareComputerAudio", Parse(R"({"action": " Start ", "mode": "MONO"})"));
  ASSERT_EQ(Prompts().size(), 1u);
  EXPECT_TRUE(std::get<1>(Prompts()[0]).shareMono);

  Change([](MeetingRoom& room) { room.share.mySoundAlone = true; });
  EXPECT_EQ(Error("shareComputerAudio", R"({"action": "start"})"), "10132");
  page.Call("shareComputerAudio", Parse(R"({"action": "stop"})"));  // nobody is asked to stop
  EXPECT_EQ(Prompts().size(), 1u);
  // The stop went straight to the client's interface. The start above is still waiting at its
  // prompt, so it adds no call here.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI).size(), 1u);

  // With the feature off, the page hears of that first, although it gave no action either.
  Change([](MeetingRoom& room) { room.item.computerSound = false; });
  EXPECT_EQ(Error("shareComputerAudio"), "10129");
}

using PageInMeetingThreads = tests::MeetingPageTest;

// The client's user interface is still at what the call wants when the meeting ends.
TEST_F(PageInMeetingThreads, ACallOutlivesTheMeetingItChanges) {
  const Json::Value wanted = Parse(R"({"hideNonVideoParticipants": true})");
  tests::Reply allowed = page.Call("setVideoSettings", wanted);
  // Consent to this first call covers the next one too, which reaches the interface without
  // another prompt.
  Decide(0, true);
  EXPECT_EQ(allowed.error(), "");
  // One tells that the call has reached the interface, the other keeps it there until the test
  // lets go.
  std::binary_semaphore begun{0}, ended{0};
  // Installed after the first call has finished, which would otherwise hang in it.
  host.ui->On(&IVexaServiceUISink::SetHideNonVideoParticipants, [&](const auto&...) { begun.release(), ended.acquire(); });
  tests::Reply reply = page.Call("setVideoSettings", wanted);
  begun.acquire();
  // On a thread of its own, because the release may wait for the call, and the call waits for this
  // thread to let it go.
  std::jthread client([&] { host.module().ReleaseConfService(); });
  // Gives the release time to begin while the call is still held. Without the pause the call could
  // be over first, and the two would not meet.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  ended.release();
  client.join();
  // Exactly one answer: the end of the meeting neither swallows it nor adds a second.
  EXPECT_EQ(reply.count(), 1u);
}

}  // namespace
