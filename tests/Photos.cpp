// Apps take photos: of me, and of others through their clients. Whoever is on them has agreed.
#include <gmock/gmock.h>

#include <fstream>
#include <semaphore>
#include <thread>

#include "platform/FileName.h"
#include "tests/support/PageTest.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

// The tests play three parts here: the page that asks, the user who answers prompts, and Ada,
// whose client sends and gets peer messages. Saving a bitmap is played by writing a small file,
// and each path is kept in files, so its size tells how many pictures have been saved.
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
  // Runs the host first, so that prompts still on their way count. The list grows over the whole
  // test; it is not emptied by reading.
  auto Asked() {
    host.Run();
    return host.ui->Calls(&IVexaServiceUISink::RequestPhotoConsent);
  }
  void Work() { host.Advance(1000); }
  // Answers the latest prompt, with the ids it carried. There must have been one, for back() has
  // no meaning on an empty list.
  void Agree(bool allowed = true) {
    const auto [userId, appId, appName] = Asked().back();
    host.service().SetPhotoRequestAllowed(userId, appId, allowed);
  }
  void Decide(bool allowed) {
    Agree(allowed);
    Work();
  }
  // The timestamp is dropped so that whole events can be compared. Null means that the page has
  // heard of no photo.
  Json::Value Latest() {
    std::vector<Json::Value> photos = page.Events("onPhoto");
    if (photos.empty()) return {};
    photos.back().removeMember("timestamp");
    return photos.back();
  }
  // What the page hears of a photo without an image.
  static Json::Value NoImage(int person, bool optedOut, bool videoOff) {
    Json::Value photo = tests::Parse(R"({"imageData": null})");
    photo["participantUUID"] = Meeting::ParticipantUUID(person).Str();
    photo["optedOut"] = optedOut;
    photo["videoOff"] = videoOff;
    return photo;
  }
  void BeginNextMeeting() {
    Meeting::Lock()->Here().info.stateFlag = false;
    host.service().ReloadEnvData();
    Meeting::Lock()->Here().info.stateFlag = true;
  }
  static std::vector<Text> PipeCalls() { return Meeting::Lock()->Here().calls; }
  static auto Transfers() { return Meeting::Lock()->transfers; }
  // Takes the messages away, so each call gives the receivers since the last one. SentToAda leaves
  // them there and must be asked before this.
  static std::vector<uint32_t> Receivers() {
    std::vector<uint32_t> receivers;
    for (const auto& message : std::exchange(Meeting::Lock()->peerMessages, {})) receivers.push_back(message.receiverId);
    return receivers;
  }
  // The host offers each upload's end to the others who upload first, and names it there alone.
  bool IsPhotoSentAt(const Text& uploadId) {
    const Text url = "https://files.example.com/" + uploadId;
    Text json;
    uint32_t receiver = 0;
    // The first call returns false for an upload that it leaves to others; the second then says
    // whether a photo has ended. Both are needed, as only the first gets the upload's id.
    return !host.service().HandleVexaMeetingRequest(true, uploadId, 0, url, 1, 2) &&
           host.service().ComposeNextPhotoRequest(true, url, {}, 1, 2, json, receiver);
  }
  // Whose photo the host sends when it reports the end of an upload by its address alone.
  std::string PhotoSentAt(const Text& url) {
    Text json;
    uint32_t receiver = 0;
    const bool isPhoto = host.service().ComposeNextPhotoRequest(true, url, {}, 1, 2, json, receiver);
    return isPhoto ? tests::Parse(json.Str())["appUid"].asString() : "";
  }
  // Gives their ids. A client that has named one may have several under way.
  std::vector<Text> UploadSideBySide() {
    // The first round has one transfer, so its end is reported with its id. From then on the
    // service lets uploads overlap: the second and third rounds have more than one transfer, the
    // check stops there, and those two stay under way.
    for (const char* requestId : {"before", "first", "second"}) {
      AskByAda(requestId);
      Decide(true);
      EXPECT_TRUE(Transfers().size() > 1 || IsPhotoSentAt(Transfers().at(0).id));
    }
    const auto transfers = Transfers();
    EXPECT_EQ(transfers.size(), 3u);
    return {transfers.at(1).id, transfers.at(2).id};
  }
  Json::Value SentToAda() {
    const auto sent = Meeting::Lock()->peerMessages;
    return sent.empty() ? Json::Value() : tests::Parse(sent.back().data.at("").Str());
  }
  void FromAda(const Json::Value& message) {
    host.service().HandleVexaPhotoCmd(Meeting::UserId(ada), Json::FastWriter().write(message));
    Work();
  }
  // Ada runs the meeting too, and a page of hers asks for my photo.
  void AskByAda(const std::string& requestId, const std::string& appId = "nine") {
    Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
    Json::Value message = request;
    message["appUid"] = requestId;
    message["appId"] = appId;
    FromAda(message);
  }
  // Asks Ada's client for a photo; gives the answer with which it says where the photo is.
  Json::Value AskAda() {
    host.OpenAppInMeeting("app-1");  // from then on the app's name is known
    EXPECT_EQ(Try("takeParticipantPhoto", R"({"participantUUIDs": ["{participant-2}"]})"), "");
    Json::Value answer = tests::Parse(R"({"type": 3, "allow": true, "url": "https://files.example.com/1", "width": 640})");
    // An answer counts only with the appUid of the request that went out, so it is copied from
    // there.
    answer["appUid"] = SentToAda()["appUid"];
    return answer;
  }

  std::vector<Text> files;
  const int ada = Meeting::AddPerson("Ada");
  const Json::Value request = tests::Parse(R"({"type": 1, "appId": "nine", "appUid": "r", "displayName": "Nine"})");
  // The last number is 0 for opening the camera and 1 for closing it.
  const std::vector<Text> openedAndClosed = {"ControlPipe 27 0", "ControlPipe 27 1"};
};

TEST_F(Photos, OfMeComeOneAfterTheOther) {
  // Two requests stand at once, and each answer settles one of them: the agreement gives the first
  // event, the refusal the second.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(page.Call("takeMyPhoto").error(), "");
  Decide(true);
  EXPECT_EQ(page.Events("onPhoto").size(), 1u);
  // The data is the word "picture", which Write puts into the file, in Base64.
  EXPECT_EQ(Latest()["imageData"], tests::Parse(R"({"data": "cGljdHVyZQ==", "width": 2, "height": 2})"));
  EXPECT_EQ(PipeCalls(), openedAndClosed);
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
  Decide(false);
  EXPECT_EQ(page.Events("onPhoto").size(), 2u);
  EXPECT_EQ(Latest(), NoImage(1, true, false));

  SetMyVideo(false);
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_EQ(Latest(), NoImage(1, false, true));
  EXPECT_EQ(files.size(), 1u);
}

TEST_F(Photos, OfMeAreHeldBackWhenIStopMyVideoMeanwhile) {
  // Video goes off after the consent and after the frame, while the picture is being saved. So the
  // video has to be looked at once more before the photo is handed to a page or uploaded for Ada.
  host.ui->On(&IVexaServiceUISink::SavePhotoBitmap, [](const VexaPhotoBitmap&, Text& path) {
    Write(path);
    SetMyVideo(false);
  });
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_EQ(Latest(), NoImage(1, false, true));

  SetMyVideo(true);
  AskByAda("r");
  Decide(true);
  EXPECT_TRUE(Transfers().empty());
  EXPECT_EQ(SentToAda()["videoOff"], true);
}

// The user answers when and in which order they like.
TEST_F(Photos, WaitForNoOthersQuestion) {
  tests::Page other = OpenPage({.appId = "app-2", .env = 1});
  other.Call("config", tests::Parse(R"({"js_api_lists": ["onPhoto"]})"));
  page.Call("takeMyPhoto");
  AskByAda("r");
  EXPECT_EQ(Asked().size(), 2u);
  other.Call("takeMyPhoto");
  // Answers the last of three prompts, the one of app-2. The two before it stay open and must not
  // hold it up.
  Decide(true);
  EXPECT_EQ(other.Events("onPhoto").size(), 1u);
  EXPECT_TRUE(Latest().isNull());
}

TEST_F(Photos, WhoseFrameNeverComesEndWithMyVideoOrSoon) {
  // Takes each call about the camera but drops the sink, so no frame will arrive through it.
  // Control 0 opens, anything else closes.
  struct DarkCamera : VexaConfAppDelegate, IMediaPipe {
    HostPtr<IMediaPipe> GetMediaPipe() override { return this; }
    uint32_t RegisterSink(uint32_t, tqv_media_pipe_it*) override { return 0; }
    uint32_t ControlPipe(uint32_t, uint32_t control, uint32_t, uint32_t) override {
      isOpen = control == 0;
      return 0;
    }
    uint32_t SendCommand(uint32_t, const void*, uint32_t) override { return 0; }
    bool isOpen = false;
  } camera;
  host.module().SetConfAppDelegate(&camera);
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_TRUE(camera.isOpen);
  // The stop of my video ends the wait within the second that Work lets pass, and closes the
  // camera.
  SetMyVideo(false);
  Work();
  EXPECT_FALSE(camera.isOpen);
  EXPECT_EQ(Latest(), NoImage(1, false, true));

  SetMyVideo(true);  // and another program has the camera
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_TRUE(camera.isOpen);
  host.Advance(60000);
  EXPECT_FALSE(camera.isOpen);
  EXPECT_EQ(page.Events("onPhoto").size(), 2u);
  // The delegate lives on this test's stack, so the module must let go of it before the test
  // returns.
  host.module().SetConfAppDelegate(nullptr);
}

TEST_F(Photos, HaveTheColoursOfTheFrame) {
  platform::AnswerWhen(platform::Answers::Later);
  // Four by two pixels take 12 bytes: eight of brightness, row by row, then one red and one blue
  // value for each block of two by two. The left block has no colour (128), the right one is full
  // of red (255).
  const uint8_t planes[] = {128, 0, 250, 10, 255, 1, 250, 10, /* red */ 128, 255, /* blue */ 128, 128};
  const VexaCameraFrame frame{planes, 4, 2};
  EXPECT_FALSE(host.service().OnTakeMyPhotoData(&frame)) << "nobody has agreed";
  page.Call("takeMyPhoto");
  Agree();
  // Right behind the pass that opens the camera, ahead of the meeting's own frame.
  platform::PostAt(Kor::Time::MM_Now() + Kor::TimeDelta::FromMilliseconds(50),
                   [&] { EXPECT_TRUE(host.service().OnTakeMyPhotoData(&frame)); });
  Work();
  const auto saved = host.ui->Calls(&IVexaServiceUISink::SavePhotoBitmap);
  ASSERT_EQ(saved.size(), 1u);
  // Each pixel is blue, green, red and an opaque 255. For brightness 10 with red at 255, red is 10
  // + 1.402 * 127 = 188, and green would fall below 0 and stays at 0. For brightness 250 red would
  // pass 255 and stays there.
  EXPECT_THAT(std::get<0>(saved[0]).pixels,
              testing::ElementsAreArray({128, 128, 128, 255, 0, 0, 0, 255, 250, 158, 255, 255, 10, 0, 188, 255,
                                         255, 255, 255, 255, 1, 1, 1, 255, 250, 158, 255, 255, 10, 0, 188, 255}));
}

TEST_F(Photos, ThatTheCameraRefusesHoldUpNoOther) {
  Meeting::SetAvailable(platform::MeetingObject::MediaPipe, false);
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_TRUE(Latest().isNull());
  Meeting::SetAvailable(platform::MeetingObject::MediaPipe, true);
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_TRUE(Latest()["imageData"].isObject());
}

TEST_F(Photos, OfMeAreForHosts) {
  FromAda(request);
  EXPECT_TRUE(Asked().empty());
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
  Json::Value odd = request;
  odd["videoOff"] = true;  // not for who asks to say
  FromAda(odd);
  FromAda(request);
  EXPECT_THAT(Asked(), testing::ElementsAre(std::tuple(Meeting::UserId(ada), Text("nine"), Text("Nine"))));
  Text json;
  uint32_t receiver = 0;
  const auto uploaded = [&] {
    return host.service().ComposeNextPhotoRequest(true, "https://files.example.com/1", {}, 3, 4, json, receiver);
  };
  EXPECT_FALSE(uploaded()) << "I have not agreed yet";
  Decide(true);
  ASSERT_EQ(Transfers().size(), 1u);
  ASSERT_TRUE(uploaded());
  EXPECT_EQ(receiver, Meeting::UserId(ada));
  EXPECT_EQ(tests::Parse(json.Str()), tests::Parse(R"({"type": 3, "appId": "nine", "appUid": "r", "allow": true,
      "videoOff": false, "url": "https://files.example.com/1", "alg": 3, "generateKey": 4, "width": 2, "height": 2})"));
  FromAda(request);
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
  Decide(false);
  EXPECT_EQ(SentToAda(), tests::Parse(R"({"type": 2, "appId": "", "appUid": "r", "allow": false, "videoOff": false,
      "alg": 0, "generateKey": 0, "width": 0, "height": 0})"));

  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.info.imWebinarAttendee = true; });
  FromAda(request);
  EXPECT_EQ(Asked().size(), 2u) << "a webinar's attendees are not asked";
}

TEST_F(Photos, OfMeAreAskedForOnceByAllPagesOfOneApp) {
  AskByAda("first");
  AskByAda("second");
  EXPECT_EQ(Asked().size(), 1u);
  Decide(false);
  EXPECT_THAT(Receivers(), testing::ElementsAre(Meeting::UserId(ada), Meeting::UserId(ada)));
}

// The client does not tell when a prompt is closed without an answer.
TEST_F(Photos, AreAskedForAgainAfterAWhileWithoutAnAnswer) {
  // She asks at 0, 4 and 6 minutes. At 4 the first prompt still stands and takes the request in;
  // at 6 it is given up and a second one appears.
  for (const int minutes : {0, 4, 2}) {
    host.Advance(minutes * 60000);
    AskByAda("r");
  }
  EXPECT_EQ(Asked().size(), 2u);
  Decide(true);
  EXPECT_EQ(files.size(), 1u) << "one photo, however often she has asked";

  // Ten of my own requests are as many as may wait; AreAskedForWithinBounds shows the eleventh
  // refused. Five minutes later their prompts have run out and there is room.
  for (int i = 0; i < 10; ++i) EXPECT_EQ(page.Call("takeMyPhoto").error(), "");
  host.Advance(300000);
  EXPECT_EQ(page.Call("takeMyPhoto").error(), "");
}

// Ada's client may call it what it likes.
TEST_F(Photos, AreAskedForByTheAppsRealName) {
  host.OpenAppInMeeting("app-1");
  AskByAda("r", "app-1");
  EXPECT_EQ(std::get<2>(Asked().at(0)), "app-1");
}

TEST_F(Photos, AreAskedForWithinBounds) {
  // Each request names another app, as those of one app would share a prompt. Ten prompts come of
  // a hundred requests, and my own page has ten more to itself, which makes 20.
  for (int i = 0; i < 100; ++i) AskByAda("r", "app-" + std::to_string(i));
  EXPECT_EQ(Asked().size(), 10u);
  std::string last;
  for (int i = 0; i < 11; ++i) last = page.Call("takeMyPhoto").error();
  EXPECT_EQ(last, "10016");
  EXPECT_EQ(Asked().size(), 20u);

  Meeting::RemovePerson(ada);
  host.service().SetPhotoRequestAllowed(Meeting::UserId(ada), "app-1", true);
  Work();
  EXPECT_TRUE(PipeCalls().empty()) << "she has left";
}

// None waits for another, whose end may be lost.
TEST_F(Photos, AreNotMistakenForAnotherUpload) {
  const std::vector<Text> ids = UploadSideBySide();
  EXPECT_FALSE(IsPhotoSentAt("the-users-own"));
  // The second upload ends first, so the id decides and not the order. The second round reports
  // the same ends again and finds nothing: each photo is sent once.
  for (const bool isSent : {true, false}) {
    EXPECT_EQ(IsPhotoSentAt(ids[1]), isSent);
    EXPECT_EQ(IsPhotoSentAt(ids[0]), isSent);
  }
}

// The client may tell both ends first, or none of them by its id.
TEST_F(Photos, GoToWhomTheyAreForInWhateverOrderTheyEnd) {
  const std::vector<Text> ids = UploadSideBySide();
  EXPECT_EQ(PhotoSentAt("somebody's"), "");
  // Both ends are named before either message is composed, so the service has to keep which
  // address belongs to which id. The addresses are then asked for in the opposite order.
  for (const size_t i : {0, 1})
    EXPECT_FALSE(host.service().HandleVexaMeetingRequest(true, ids[i], 0, i ? "second's" : "first's", 1, 2));
  EXPECT_EQ(PhotoSentAt("second's"), "second");
  EXPECT_EQ(PhotoSentAt("first's"), "first");
}

// A client may never say which upload has ended.
TEST_F(Photos, AreUploadedOneAtATimeWhereTheirEndsHaveNoNames) {
  for (const char* requestId : {"first", "second"}) {
    AskByAda(requestId);
    Decide(true);
  }
  // No id has been named here, so the second upload waits for the first to end, and the same
  // address serves for both: the end belongs to the one under way. Work then lets the next begin.
  for (const char* requestId : {"first", "second"}) {
    EXPECT_EQ(PhotoSentAt("https://files.example.com/1"), requestId);
    Work();
  }
}

// Nobody may ever tell how an upload has ended, least of all one for somebody who has left.
TEST_F(Photos, WaitForALostUploadForAMinute) {
  for (const char* requestId : {"lost", "second"}) {
    AskByAda(requestId);
    Decide(true);
  }
  // The second photo is agreed to but waits, as the first upload has not ended. After a minute it
  // goes ahead.
  EXPECT_EQ(Transfers().size(), 1u);
  host.Advance(60000);
  EXPECT_EQ(Transfers().size(), 2u);
  Meeting::RemovePerson(ada);
  const int ben = Meeting::AddPerson("Ben");
  Meeting::ChangePerson(ben, [](ConfUser& user) { user.isCoHost = true; });
  host.service().HandleVexaPhotoCmd(Meeting::UserId(ben), Json::FastWriter().write(request));
  Decide(true);
  host.Advance(60000);
  EXPECT_EQ(Transfers().size(), 3u);
  Text json;
  uint32_t receiver = 0;
  EXPECT_FALSE(host.service().ComposeNextPhotoRequest(false, {}, {}, 0, 0, json, receiver)) << "it may be any of them";
  EXPECT_EQ(PhotoSentAt("https://files.example.com/3"), "r");
}

// Uploads end while the meeting still takes the photo's, and before anybody knows which of them that is.
TEST_F(Photos, AreFoundAmongUploadsThatEndTooSoon) {
  struct QuickMeeting : VexaConfAppDelegate {
    bool UploadMeetingFile(const Text&, uint32_t, uint32_t, Text& uploadId) override {
      // Neither end can be matched yet, as the photo's id is given back only below. Both have to
      // be kept until then, so that the message can go out without a further report.
      for (const char* id : {"the-users-own", "photo"}) EXPECT_FALSE(test->IsPhotoSentAt(id));
      uploadId = "photo";
      return true;
    }
    Photos* test;
  } meeting;
  meeting.test = this;
  host.module().SetConfAppDelegate(&meeting);
  AskByAda("r");
  Decide(true);
  EXPECT_EQ(SentToAda()["url"], "https://files.example.com/photo");
  EXPECT_THAT(Receivers(), testing::ElementsAre(Meeting::UserId(ada)));
  host.module().SetConfAppDelegate(nullptr);
}

TEST_F(Photos, AreAskedOfThoseWhomThePageNames) {
  TryAll({{"takeParticipantPhoto", R"({"participantUUIDs": ["{participant-2}", 5]})", "10051"},
          {"takeParticipantPhoto", R"({"participantUUIDs": "{participant-2}"})", "10002"},
          {"takeParticipantPhoto", "{}", "10001"}});  // nobody could be told which app asks
  Json::Value crowd;
  for (int i = 0; i < 51; ++i) crowd["participantUUIDs"].append("{participant-2}");
  EXPECT_EQ(page.Call("takeParticipantPhoto", crowd).error(), "10142");
  EXPECT_TRUE(Receivers().empty() && Asked().empty());

  host.OpenAppInMeeting("app-1");
  EXPECT_EQ(Try("takeParticipantPhoto", R"({"participantUUIDs": ["{participant-1}", "{participant-2}"]})"), "");
  EXPECT_EQ(SentToAda()["type"], 1);
  EXPECT_EQ(SentToAda()["displayName"], "app-1");
  EXPECT_THAT(Receivers(), testing::ElementsAre(Meeting::UserId(ada)));
  EXPECT_EQ(Try("takeParticipantPhoto"), "");
  EXPECT_THAT(Receivers(), testing::ElementsAre(0u));
  EXPECT_EQ(Asked().size(), 2u);

  Change([](platform::MeetingRoom& room) { room.inst.sceneCount = 1; });
  TryAll({{"takeMyPhoto", "{}", "10138"}, {"takeParticipantPhoto", "{}", "10138"}});
}

TEST_F(Photos, OfOthersComeFromTheirClients) {
  Json::Value answer = AskAda();
  FromAda(answer);
  const auto transfers = Transfers();
  ASSERT_EQ(transfers.size(), 1u);
  Write(transfers[0].path);
  // The download's file must be there before its end is reported; 1 is success. The width is taken
  // from Ada's answer and not from the file.
  host.service().RunDownloadCallback(transfers[0].id, 1);
  EXPECT_EQ(Latest()["participantUUID"], Meeting::ParticipantUUID(ada).Str());
  EXPECT_EQ(Latest()["imageData"]["width"], 640);
  EXPECT_FALSE(Kor::CFileName(transfers[0].path).IsExists());

  Json::Value refusal = answer;
  refusal["type"] = 2;
  refusal["allow"] = false;
  FromAda(refusal);
  EXPECT_EQ(Latest(), NoImage(ada, true, false));

  answer["appUid"] = "somebody else's";
  FromAda(answer);
  EXPECT_EQ(Transfers().size(), 1u);
}

TEST_F(Photos, BearTheNameOfWhoHasLeftMeanwhile) {
  FromAda(AskAda());
  const auto photo = Transfers().at(0);
  Write(photo.path);
  // She is gone before the download ends, so her UUID has to be kept from the time of her answer.
  Meeting::RemovePerson(ada);
  host.service().RunDownloadCallback(photo.id, 1);
  EXPECT_EQ(Latest()["participantUUID"], Meeting::ParticipantUUID(ada).Str());
}

// Ten at a time of one sender, so that the others have room; and fifty more may wait.
TEST_F(Photos, OfOneSenderWaitWithinBoundsAndKeepNoOtherOut) {
  const Json::Value answer = AskAda();
  for (int i = 0; i < 100; ++i) FromAda(answer);
  EXPECT_EQ(Transfers().size(), 10u);
  for (const char* name : {"Ben", "Cleo"})
    for (int i = 0, person = Meeting::AddPerson(name); i < 10; ++i)
      host.service().HandleVexaPhotoCmd(Meeting::UserId(person), Json::FastWriter().write(answer));
  Work();
  EXPECT_EQ(Transfers().size(), 21u) << "Cleo has a place, however many the others have taken";
  // Each end makes room for a waiting download, so the list grows while the loop runs and its size
  // is read anew. Of Ada's 100 answers 10 start and 50 wait, the other 40 are dropped; with 10
  // each of Ben and Cleo that makes 80.
  for (size_t i = 0; i < Transfers().size(); ++i) {
    host.service().RunDownloadCallback(Transfers()[i].id, 0);
    Work();
  }
  EXPECT_EQ(Transfers().size(), 60u + 10u + 10u);
  EXPECT_TRUE(Latest().isNull());
}

TEST_F(Photos, GiveTheirPlaceBackWhenNobodyTellsHowTheyEnded) {
  const Json::Value answer = AskAda();
  for (int i = 0; i < 11; ++i) FromAda(answer);
  const Text lost = Transfers()[0].path;
  // Ten downloads have started and the eleventh waits. After 16 minutes without word a place is
  // free again, but the file of the one given up may still appear and has to go with the meeting.
  host.Advance(16 * 60000);
  EXPECT_EQ(Transfers().size(), 11u);
  Write(lost);  // the meeting was at it all the time
  host.module().ReleaseConfService();
  EXPECT_FALSE(Kor::CFileName(lost).IsExists());
}

TEST_F(Photos, ForAPageThatIsGoneStartNoCameraAndHoldUpNoOther) {
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Try("takeMyPhoto"), "");
  host.service().RemoveRunningAppRecord("app-1", page.id());
  Decide(true);  // the second question is never answered
  EXPECT_TRUE(PipeCalls().empty());

  page = OpenPage({.appId = "app-2", .env = 1});
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onPhoto"]})"));
  page.Call("takeMyPhoto");
  Decide(true);
  EXPECT_TRUE(Latest()["imageData"].isObject());
}

TEST_F(Photos, LeaveNoFileAndNoOpenCameraBehindTheMeeting) {
  FromAda(AskAda());
  const Text download = Transfers().at(0).path;
  Write(download);
  page.Call("takeMyPhoto");
  Agree();
  host.Advance(50);
  ASSERT_EQ(files.size(), 1u);
  host.module().ReleaseConfService();
  Work();
  EXPECT_EQ(PipeCalls(), openedAndClosed);
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
  EXPECT_FALSE(Kor::CFileName(download).IsExists());
}

// Somebody else has her number there.
TEST_F(Photos, GoToNobodyInTheNextMeetingWhenTheirUploadOutlastsTheirOwn) {
  for (const bool hasNext : {false, true}) {
    AskByAda("r");
    Decide(true);
    // The flag counts as 0 or 1, so one transfer is expected in the first round and two in the
    // second. The first round shows that the same upload is sent when the meeting goes on.
    ASSERT_EQ(Transfers().size(), hasNext + 1u);
    if (hasNext) BeginNextMeeting();
    EXPECT_EQ(IsPhotoSentAt(Transfers().back().id), !hasNext);
  }
}

// The frame's thread is still in the host's hands with the picture while the worker goes on and the meeting ends.
TEST_F(Photos, WaitForTheirFileAndTakeItAlongWhenItComesTooLateThreads) {
  platform::AnswerWhen(platform::Answers::Later);
  // The first semaphore tells that the picture has reached the host; the second keeps the host
  // from writing it until the meeting is over.
  std::binary_semaphore saving{0}, ended{0};
  host.ui->On(&IVexaServiceUISink::SavePhotoBitmap, [&](const VexaPhotoBitmap&, Text& path) {
    saving.release();
    ended.acquire();
    Write(files.emplace_back(path));
  });
  page.Call("takeMyPhoto");
  Agree();
  const uint8_t planes[6] = {};
  const VexaCameraFrame frame{planes, 2, 2};
  std::jthread camera;
  platform::PostAt(Kor::Time::MM_Now() + Kor::TimeDelta::FromMilliseconds(50), [&] {
    camera = std::jthread([&] { host.service().OnTakeMyPhotoData(&frame); });
    // Returns only when the camera's thread is inside the saving, so the worker goes on with the
    // picture pending.
    saving.acquire();
  });
  Work();
  EXPECT_EQ(PipeCalls().size(), 1u);
  // Runs on a thread of its own, so that this one can wait until no meeting is active and only
  // then let the file be written.
  std::jthread end([&] { host.module().ReleaseConfService(); });
  while (VexaMeetingBridgeMgr::GetInstance().GetActiveMeeting()) std::this_thread::yield();
  ended.release();
  end.join();
  camera.join();
  Work();
  EXPECT_EQ(PipeCalls(), openedAndClosed);
  EXPECT_TRUE(Latest().isNull());
  ASSERT_EQ(files.size(), 1u);
  EXPECT_FALSE(Kor::CFileName(files[0]).IsExists());
}

// The meeting ends while the worker is in one of its calls about the camera: before that call has any effect.
struct PhotosAtTheEnd : Photos, testing::WithParamInterface<std::tuple<int, bool>> {
  // Calls Step before anything else in each call about the camera, so the meeting ends first and
  // the call takes effect after it. The flags show what the last calls left behind.
  struct Camera final : VexaConfAppDelegate, IMediaPipe {
    HostPtr<IMediaPipe> GetMediaPipe() override { return Step(), Meeting::BridgeUsers() > 0 ? this : nullptr; }
    uint32_t RegisterSink(uint32_t, tqv_media_pipe_it*) override { return Step(), 0; }
    uint32_t ControlPipe(uint32_t, uint32_t close, uint32_t, uint32_t) override { return Step(), isOpen = !close, 0; }
    uint32_t SendCommand(uint32_t command, const void*, uint32_t) override { return Step(), isSending = command == 117, 0; }
    bool UploadMeetingFile(const Text&, uint32_t, uint32_t, Text&) override { return isUploaded = true; }
    void Step() {
      // Counts before it ends the meeting, so calls made from within end() cannot set it off
      // again. With stepsLeft at 2 the third call ends the meeting and leaves -1.
      if (stepsLeft-- == 0) end();
    }
    int stepsLeft = 0;
    std::function<void()> end;
    bool isOpen = false, isSending = false, isUploaded = false;
  };
};
// Four calls to start the camera, three to stop it. The service may go on with the next meeting.
INSTANTIATE_TEST_SUITE_P(InCall, PhotosAtTheEnd, testing::Combine(testing::Range(0, 7), testing::Bool()));

TEST_P(PhotosAtTheEnd, LeaveTheCameraClosedAndGoToNobody) {
  Camera camera;
  const auto [step, hasNext] = GetParam();
  camera.stepsLeft = step;
  camera.end = [this, hasNext = hasNext] { hasNext ? BeginNextMeeting() : host.module().ReleaseConfService(); };
  host.module().SetConfAppDelegate(&camera);
  Meeting::ChangePerson(ada, [](ConfUser& user) { user.isCoHost = true; });
  FromAda(request);
  Decide(true);
  const uint8_t planes[6] = {};
  const VexaCameraFrame frame{planes, 2, 2};
  // The service is null once it has been released, and then no frame can be delivered.
  if (IVexaService* service = host.module().GetConfService(false)) service->OnTakeMyPhotoData(&frame);
  Work();
  // Below 0 means that the chosen call was really reached; otherwise the checks after it would
  // prove nothing.
  EXPECT_LT(camera.stepsLeft, 0);
  EXPECT_FALSE(camera.isOpen);
  EXPECT_FALSE(camera.isSending);
  EXPECT_FALSE(camera.isUploaded);
  host.module().SetConfAppDelegate(nullptr);
}

}  // namespace
