// Every API that asks the user: what the prompt is about, and that only a yes lets it happen.
#include <algorithm>
#include <fstream>
#include <optional>
#include <ostream>

#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaUtil.h"

namespace {

using namespace quol_apps;
using platform::MainClient;
using platform::Meeting;
using platform::MeetingRoom;
using tests::Parse;

// The arguments below name Ada as "{participant-2}", so kAda has to stay 2 and she has to be the
// first person the scene adds.
constexpr int kMe = 1, kAda = 2;
constexpr int kMainClient = Kor::kMainClientProcess;
// Keys under which the scenes put the marketplace's answers: kCheck in FromTheMarketplace,
// kOpenUrl in TheAddressNeedsAYes.
constexpr uint32_t kCheck = 3505, kOpenUrl = 3506;

// Declared ahead because each needs the other: a Wish holds functions that take the scene, and the
// scene takes a Wish as its parameter.
struct WhatNeedsConsent;
using Scene = WhatNeedsConsent;

// One row of the table. Its functions are plain pointers, so a lambda given here can capture
// nothing: what it needs comes from the scene or from the simulated meeting and client.
struct Wish {
  uint32_t item;  // the host chooses its prompt by this number
  const char *api, *args;
  // Asked twice in each round, before and after the decision. It has to be false once the scene is
  // prepared, or the test fails before anybody has agreed.
  bool (*isDone)(Scene&);
  // Runs in the test itself, when the scene is complete. With null, what the constructor set up is
  // enough.
  void (*prepare)(Scene&) = nullptr;
  int process = Kor::kMeetingProcess;
};
// GoogleTest finds this by its name and shows the row as, say, setAudioState_15 instead of as raw
// bytes.
void PrintTo(const Wish& wish, std::ostream* out) { *out << wish.api << '_' << wish.item; }

// A copy, for reading: what one writes to it does not reach the meeting. Change is for that.
MeetingRoom Room() { return Meeting::Lock()->Here(); }
// What Lock() returns lives until the end of the whole expression, so the change is over before
// the meeting is let go.
void Change(void (*change)(MeetingRoom&)) { change(Meeting::Lock()->Here()); }
// Somebody who is not in the room comes back as a default ConfUser. IHaveLeft counts on that one
// being false.
ConfUser Person(int person) {
  const MeetingRoom room = Room();
  const auto found = std::ranges::find(room.users, Meeting::UserId(person), &ConfUser::userId);
  return found == room.users.end() ? ConfUser() : *found;
}

// In a meeting I am the host and Ada is there, both seen and heard. The client does at once what it is given to do.
struct WhatNeedsConsent : tests::PageTest, testing::WithParamInterface<Wish> {
  WhatNeedsConsent() : PageTest({.process = GetParam().process}) {
    // The answer is given within the call, with the id and the consent item of the request. That
    // is why the test can look at the reply as soon as Decide returns.
    host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest& request) {
      host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {0, static_cast<uint32_t>(request.consentItem)});
    });
    // The rows of the main client start without a meeting, so nobody is added and no room is
    // changed for them.
    if (GetParam().process == kMainClient) return;
    host.service().InitVexaService();
    Meeting::AddPerson("Ada");
    // Both have to be seen at first: row 38 takes Ada's video being off as proof that it was
    // switched off. Rows that need the opposite use IsUnseen.
    for (const int person : {kMe, kAda}) Meeting::ChangePerson(person, [](ConfUser& user) { user.video = {1, 1, 0, 0, 0}; });
    Change([](MeetingRoom& room) { room.item.myVideoOn = true; });
    tests::AnswerTokensAtOnce(host);
  }

  // Opened before the constructor's body runs, so before Ada is there. FromTheMarketplace puts the
  // page of another app in its place.
  tests::Page page = OpenPage({.env = GetParam().process == kMainClient ? kMainClientEnv : kMeetingEnv});
  // The scene's own copy, which a preparation may complete before the first call, as
  // TheSecondCameraIsMeant does with the id.
  Json::Value args = Parse(GetParam().args);
  // Empty until the first call. Some rows read it in isDone, so isDone must not be asked before
  // that.
  std::optional<tests::Reply> reply;
};

// --- What has to be so beforehand

// An app that can be used together, and about whose calls the marketplace wants the user asked.
void FromTheMarketplace(Scene& scene) {
  scene.host.marketplace.Add({.id = "shared",
                              .homeUrl = "https://shared.example.com/",
                              .domains = {"shared.example.com"},
                              .context = Parse(R"({"features": {"startCollaborateV2": true, "endCollaborateV2": true}})")});
  // The app and this answer are in place before the app is opened and makes its first call.
  scene.host.marketplace.On(kCheck, Parse(R"({"result": true, "popup": true})"));
  scene.page = scene.host.OpenApp("shared", kMeetingEnv);
  Json::Value names;
  // The app names just the call under test. For row 12 the list is ["shareApp"].
  names["js_api_lists"].append(Scene::GetParam().api);
  EXPECT_EQ(scene.page.Call("config", names).error(), "");
}

void AdaCollaborates(Scene& scene) {
  FromTheMarketplace(scene);
  Change([](MeetingRoom& room) {
    room.collaboration[0].text = "shared 0;";
    room.collaboration[0].contentActorId = Meeting::NodeId(kAda);
  });
}

void ICollaborateWithAda(Scene& scene) {
  AdaCollaborates(scene);
  scene.host.ui->On(&IVexaServiceUISink::IsAppInCollaborateMode, [](const Text&, const Text&) { return true; });
}

void IShareMyScreen(Scene& scene) {
  FromTheMarketplace(scene);
  Change([](MeetingRoom& room) { room.share.myScreen = true; });
}

void IHaveABackground(Scene&) {
  Change([](MeetingRoom& room) {
    const Text path = VexaUtil::GetTempBmpPath("beach");
    // The temporary stream is closed at the end of this line, so the picture is on the disk before
    // the room points to it.
    std::ofstream(path.Str()) << "picture";
    room.media.backgrounds = {{"beach", "Beach", path, path, HostBackgroundItem::kImage}};
    // The picture is both listed and in use. Rows 47 and 48 need it in the list; rows 9 and 10
    // need a background in use that is neither none nor blur.
    room.media.background = {1, VirtualBackgroundSettings::kImage, 0, 0, path, {}};
  });
}

void IHaveAFilter(Scene&) {
  Change([](MeetingRoom& room) {
    room.app.hasVideoFilter = true;
    room.media.filters = room.media.recentFilters = {{1, 2}};
  });
}

// The page is given its own ids for cameras, so the id is looked up by the camera's name, while
// row 6 checks the client's "camera-2".
void TheSecondCameraIsMeant(Scene& scene) {
  const Json::Value settings = scene.page.Call("getVideoSettings").result();
  for (const Json::Value& camera : settings["cameraDevices"])
    if (camera["cameraDeviceName"] == "Camera Two") scene.args["id"] = camera["cameraDeviceId"];
}

void TheAddressNeedsAYes(Scene& scene) {
  scene.host.marketplace.On(kOpenUrl, Parse(R"({"result": true, "redirect_url": "https://a.example.com/", "popup": true})"));
}

// Rooms have to be created before they can be opened. Both calls are checked here, so that a
// failed preparation is not taken for a failure of the broadcast.
void RoomsAreOpen(Scene& scene) {
  EXPECT_EQ(scene.page.Call("createBreakoutRooms", Parse(R"({"assign": "manually", "numberOfRooms": 1})")).error(), "");
  EXPECT_EQ(scene.page.Call("openBreakoutRooms").error(), "");
}

void IAmNoHost(Scene&) {
  Meeting::ChangePerson(kMe, [](ConfUser& me) { me.isHost = false; });
  Change([](MeetingRoom& room) { room.status = {}; });
}

void TheWaitingRoomIsOn(Scene&) {
  Change([](MeetingRoom& room) { room.waitingRoom.isOn = true; });
}
void AdaWaits(Scene& scene) {
  TheWaitingRoomIsOn(scene);
  Meeting::MovePerson(kAda, platform::MeetingPlace::WaitingRoom);
}
// Row 25 needs a level other than 0 to begin with. Row 26 goes the other way and does without
// this.
void IHearAda(Scene&) {
  Change([](MeetingRoom& room) { room.audioLevels[Meeting::UserId(kAda)] = 1; });
}
void AdaMayRecord(Scene&) {
  Meeting::ChangePerson(kAda, [](ConfUser& ada) { ada.localRecordingState = 1; });
}
// The person is a template argument because a lambda that captured it could not be stored in
// Wish::prepare.
template <int person>
void IsMuted(Scene&) {
  Meeting::ChangePerson(person, [](ConfUser& user) { user.audio.muted = 1; });
}
template <int person>
void IsUnseen(Scene&) {
  Meeting::ChangePerson(person, [](ConfUser& user) { user.video.isSending = 0; });
}

// --- How one knows that it has happened

bool ClientDidIt(Scene& scene) {
  // The calls are counted from the start of the test. Exactly one after the yes thus also shows
  // that the no caused none, and that the yes did not run it twice.
  const auto runs = scene.host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI);
  return runs.size() == 1 && static_cast<uint32_t>(std::get<2>(runs[0]).consentItem) == Scene::GetParam().item;
}
bool AdaIsAskedForVideo(Scene&) {
  // The yes sends Ada a request, and her video stays off until she follows it. So the command is
  // looked for, not her picture.
  return std::ranges::count(Room().commands, platform::SentCommand{ConfCommand::AskToStartVideo, Meeting::UserId(kAda)});
}
bool IHaveLeft(Scene&) { return !Person(kMe); }
bool ClientJoined(Scene&) { return !MainClient::Lock()->joined.empty(); }

constexpr const char* kAboutAda = R"({"participantUUID": "{participant-2}"})";
constexpr const char *kStart = R"({"action": "start"})", *kStop = R"({"action": "stop"})";
constexpr const char* kBeach = R"({"backgroundId": "beach"})";
constexpr const char* kElsewhere = R"({"joinURL": "https://meet.example.com/j/2", "newHost": ""})";

// Calls that go both ways have a row for each, as the prompts differ. Row 23 mutes Ada, who is
// heard at first: muted is not 1, stays so after the no and is 1 after the yes. Row 24 needs
// IsMuted<kAda>, or its check would hold from the start. A new row needs a check that is false in
// its prepared scene.
const Wish kWishes[] = {
    // Other people
    {1, "allowParticipantToRecord", R"({"participantUUID": "{participant-2}", "action": "grant"})",
     [](Scene&) { return Person(kAda).localRecordingState == 1; }},
    {2, "allowParticipantToRecord", R"({"participantUUID": "{participant-2}", "action": "revoke"})",
     [](Scene&) { return Person(kAda).localRecordingState == 0; }, AdaMayRecord},
    {3, "sendAppInvitationToAllParticipants", "{}", [](Scene&) { return !Meeting::Lock()->invitations.empty(); },
     FromTheMarketplace},
    {23, "toggleParticipantMediaAudio", R"({"audio": false})", [](Scene&) { return Person(kAda).audio.muted == 1; }},
    {24, "toggleParticipantMediaAudio", R"({"audio": true})", [](Scene&) { return Person(kAda).audio.muted == 0; },
     IsMuted<kAda>},
    {25, "setIncomingParticipantAudioState", R"({"audio": false})",
     [](Scene&) { return Room().audioLevels[Meeting::UserId(kAda)] == 0; }, IHearAda},
    {26, "setIncomingParticipantAudioState", R"({"audio": true})",
     [](Scene&) { return Room().audioLevels[Meeting::UserId(kAda)] == 1; }},
    {38, "toggleParticipantMediaVideo", R"({"video": false, "participantUUIDs": ["{participant-2}"]})",
     [](Scene&) { return !Person(kAda).video.IsOn(); }},
    {39, "toggleParticipantMediaVideo", R"({"video": true, "participantUUIDs": ["{participant-2}"]})", AdaIsAskedForVideo,
     IsUnseen<kAda>},
    {41, "setParticipantScreenName", R"({"participantUUID": "{participant-2}", "screenName": "Eve"})",
     [](Scene&) { return Person(kAda).screenName == "Eve"; }},
    {42, "setWaitingRoomState", R"({"waitingRoom": true})", [](Scene&) { return Room().waitingRoom.isOn; }},
    {43, "setWaitingRoomState", R"({"waitingRoom": false})", [](Scene&) { return !Room().waitingRoom.isOn; },
     TheWaitingRoomIsOn},
    {44, "putParticipantToWaitingRoom", kAboutAda, [](Scene&) { return Person(kAda).inWaitingRoom; }, TheWaitingRoomIsOn},
    {45, "admitParticipantFromWaitingRoom", kAboutAda, [](Scene&) { return !Person(kAda).inWaitingRoom; }, AdaWaits},
    {49, "getMeetingParticipantsEmail", "{}", [](Scene&) { return !Meeting::Lock()->peerMessages.empty(); }},

    // What is seen and heard of me
    {6, "setCamera", "{}", [](Scene&) { return Room().media.cameraId == "camera-2"; }, TheSecondCameraIsMeant},
    {7, "listCameras", "{}", [](Scene& scene) { return scene.reply->result()["cameras"].size() == 2; }},
    {8, "setVideoMirrorEffect", R"({"mirrorMyVideo": true})", [](Scene&) { return Room().media.mirrored; }},
    {15, "setAudioState", R"({"audio": false})", ClientDidIt},
    {16, "setAudioState", R"({"audio": true})", ClientDidIt, IsMuted<kMe>},
    {17, "setVideoState", R"({"video": true})", ClientDidIt, IsUnseen<kMe>},
    {18, "setVideoState", R"({"video": false})", ClientDidIt},
    {30, "setVideoSettings", R"({"mirrorMyVideo": true})", [](Scene&) { return Room().media.mirrored; }},
    {31, "setAudioSettings", R"({"audioProfile": "originalSound"})",
     [](Scene&) { return Room().media.profile != IConfAudio::kOptimized; }},
    {35, "deleteVideoFilter", "{}", [](Scene&) { return Room().media.recentFilters.empty(); }, IHaveAFilter},
    {40, "setScreenName", R"({"screenName": "Eve"})", [](Scene&) { return Person(kMe).screenName == "Eve"; }},

    // My backgrounds
    {9, "removeVirtualBackground", "{}",
     [](Scene&) { return Room().media.background.kind == VirtualBackgroundSettings::kNone; }, IHaveABackground},
    {10, "setVirtualBackground", R"({"blur": true})",
     [](Scene&) { return Room().media.background.kind == VirtualBackgroundSettings::kBlur; }, IHaveABackground},
    {11, "setVirtualBackground", R"({"width": 1, "height": 1, "bitmap": "AAAA/w=="})", ClientDidIt, FromTheMarketplace},
    {46, "addVirtualBackground", R"({"type": "image", "width": 1, "height": 1, "bitmap": "AAAA/w=="})",
     [](Scene&) { return !Room().media.backgrounds.empty(); }},
    {47, "deleteVirtualBackground", kBeach, [](Scene&) { return Room().media.backgrounds.empty(); }, IHaveABackground},
    {48, "getVirtualBackgroundData", kBeach, [](Scene& scene) { return scene.reply->result().isMember("imageData"); },
     IHaveABackground},

    // Sharing and working together
    {12, "shareApp", kStart, ClientDidIt, FromTheMarketplace},
    {13, "shareApp", kStop, ClientDidIt, IShareMyScreen},
    {19, "startCollaborate", "{}", ClientDidIt, FromTheMarketplace},
    {20, "endCollaborate", "{}", ClientDidIt, AdaCollaborates},
    {21, "joinCollaborate", "{}", ClientDidIt, AdaCollaborates},
    {22, "leaveCollaborate", "{}", ClientDidIt, ICollaborateWithAda},
    {28, "shareComputerAudio", kStart, ClientDidIt},
    {32, "broadcastVoiceToBreakoutRooms", kStart, ClientDidIt, RoomsAreOpen},
    {33, "broadcastVoiceToBreakoutRooms", kStop, ClientDidIt, RoomsAreOpen},

    // Coming and going
    {36, "leaveMeeting", R"({"newHost": ""})", IHaveLeft, IAmNoHost},
    {37, "joinMeeting", kElsewhere, IHaveLeft, IAmNoHost},

    // In the main client
    {4, "launchAppInMeeting", "{}", ClientJoined, nullptr, kMainClient},
    {5, "launchAppInMeeting", "{}",
     [](Scene& scene) { return !scene.host.ui->Calls(&IVexaServiceUISink::OpenAppInCurrentMeeting).empty(); },
     [](Scene&) { MainClient::Lock()->meetingState = 2; }, kMainClient},
    {14, "openUrl", R"({"url": "https://a.example.com/"})", [](Scene&) { return !MainClient::Lock()->openedUrls.empty(); },
     TheAddressNeedsAYes, kMainClient},
    {51, "qxShowConsentDialog", R"({"title": "t", "message": "m", "btnYes": "y", "btnNo": "n"})",
     [](Scene& scene) { return scene.reply->error().empty(); }, nullptr, kMainClient},
    {52, "setAutoOpenState", R"({"autoOpen": true})",
     [](Scene& scene) { return scene.page.Call("getAutoOpenState").result()["autoOpen"].asBool(); }, nullptr, kMainClient},
};

// The no comes first because it should leave the scene as it was, so the yes starts from the same
// state. The other way round, isDone would already hold when the no is tried.
TEST_P(WhatNeedsConsent, HappensOnlyWhenTheUserAgrees) {
  constexpr int32_t kNo = 10017, kYes = 0;
  const Wish& wish = GetParam();
  if (wish.prepare) wish.prepare(*this);
  for (const int32_t decision : {kNo, kYes}) {
    SCOPED_TRACE(decision == kYes ? "yes" : "no");
    // Counted anew in each round, since the prompt of the no is still in the list when the yes is
    // tried.
    const size_t asked = Prompts().size();
    reply = page.Call(wish.api, args);
    // Has to stop the test: without a new prompt, back() below would have nothing to show, or the
    // prompt of the round before.
    ASSERT_EQ(Prompts().size(), asked + 1) << reply->error();
    EXPECT_EQ(static_cast<uint32_t>(std::get<1>(Prompts().back()).consentItem), wish.item);
    EXPECT_FALSE(reply->arrived());
    // Rows 7, 48 and 51 read the reply here although it has not arrived. Row 51 therefore needs
    // error() to be non-empty until then.
    EXPECT_FALSE(wish.isDone(*this)) << "before the user has decided";
    Decide(decision);
    // The page gets the number of the refusal as its error, and an empty one after the yes.
    EXPECT_EQ(reply->error(), decision == kYes ? "" : "10017");
    EXPECT_EQ(wish.isDone(*this), decision == kYes);
  }
}

// Each row becomes a test of its own, numbered by its place in the table and not by its item: row
// 1 is number 0. A row put in the middle moves the numbers after it.
INSTANTIATE_TEST_SUITE_P(Apis, WhatNeedsConsent, testing::ValuesIn(kWishes));

}  // namespace
