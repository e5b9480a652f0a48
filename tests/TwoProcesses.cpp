// The main client and the meeting, each a process of its own with its own module.
#include <gmock/gmock.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "platform/FileName.h"
#include "platform/Policy.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/webservice/VexaContext.h"
#include "vExa/webservice/VexaHead.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;
using testing::ElementsAre;
using testing::FieldsAre;
using UI = IVexaServiceUISink;

namespace {

// Runs the client until it is so.
template <class Test>
testing::AssertionResult Until(Test&& test) {
  // The limit is in real time, since the other process runs by the real clock. The condition is
  // checked before the time, so one that holds already succeeds at once. RunOne keeps this process
  // handling messages between the checks; merely sleeping would leave the other side without
  // answers.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!test()) {
    if (std::chrono::steady_clock::now() > end) return testing::AssertionFailure() << "it did not happen";
    platform::RunOne(std::chrono::milliseconds(20));
  }
  return testing::AssertionSuccess();
}

// The process that a test starts in becomes the main client. Fork first: a process with threads cannot be copied.
class TwoProcesses : public testing::Test {
 protected:
  // `body` runs in the meeting's process, which then lives on until EndMeeting.
  template <class Body>
  void StartMeeting(Body&& body) {
    // The socket pair carries the messages between the two. Nothing is ever written to the pipe:
    // the meeting lives for as long as the main client keeps its writing end open.
    int ends[2], life[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    ASSERT_EQ(pipe(life), 0);
    // Worked out before the fork, so that both processes are given the same path.
    const Text settings = Kor::CFileName::GetSpecialDirectory(5, 1) + "/settings.json";
    mMeeting = fork();
    if (mMeeting == 0) {
      close(ends[0]);
      // The child must give up its own copy of the writing end. While any copy is open the pipe
      // does not hang up, and the meeting would not notice that the main client has closed its
      // end.
      close(life[1]);
      {
        // The host has a block of its own because _exit runs no destructors; it has to be gone
        // before that call.
        Host host({.process = Kor::kMeetingProcess});
        platform::SetSettingsFile(settings);
        platform::Meeting::ConnectToMainClient(platform::ProcessChannel::OverSocket(ends[1]));
        body(host);
        // Closing the pipe makes poll return 1, as a hang-up is reported whether asked for or not.
        // The timeout of 0 keeps poll from blocking, so the meeting goes on serving the main
        // client while it waits. Until gives up after 60 seconds, which is the time the main
        // client has for its part once body has returned.
        pollfd isOver = {life[0], POLLIN, 0};
        EXPECT_TRUE(Until([&] { return poll(&isOver, 1, 0) > 0; }));
      }
      // The child is a copy of the test program, so it must leave here and not return into the
      // test runner. Failed expectations are recorded in this process only; the exit code, 0 or 1,
      // is how EndMeeting learns of them.
      _exit(HasFailure());
    }
    close(ends[1]);
    close(life[0]);
    mLife = life[1];
    host.emplace();
    platform::SetSettingsFile(settings);
    mToMeeting = platform::ProcessChannel::OverSocket(ends[0]);
    // What the meeting sends comes in here. The other direction is toConf below, which is the same
    // channel.
    mToMeeting->SetReceiver([this](int32_t type, const Text& text) { host->service().OnConfMessageReceived(type, text); });
    const auto client = platform::MainClient::Lock();
    client->toConf = mToMeeting;
    client->meetingState = 2;
  }

  // True when all went well there.
  bool EndMeeting() {
    // Hangs up the pipe, which ends the wait at the end of the meeting's process.
    close(mLife);
    // Stays -1 when the meeting does not end in time and has to be killed, so that this counts as
    // a failure.
    int status = -1;
    // WNOHANG, so that the client keeps running meanwhile: the meeting may still be in its body
    // and need answers before it can finish.
    if (!Until([&] { return waitpid(mMeeting, &status, WNOHANG) == mMeeting; })) kill(mMeeting, SIGKILL);
    // Tells TearDown that the meeting has been ended already.
    mMeeting = 0;
    platform::MainClient::Lock()->meetingState = 0;
    host->service().OnMeetingStatusChanged(0);
    // Zero means a normal exit with code 0. A failed expectation over there or a death by signal
    // gives another value.
    return status == 0;
  }

  void TearDown() override {
    // A test that does not end the meeting itself still has the meeting's expectations checked
    // here.
    if (mMeeting > 0) {
      EXPECT_TRUE(EndMeeting());
    }
    platform::MainClient::Lock()->toConf = nullptr;  // so that the channel ends, and joins its threads
  }

  // Empty until StartMeeting has forked, because a host must not exist before that. Tests may use
  // it only afterwards.
  std::optional<Host> host;

 private:
  std::shared_ptr<platform::ProcessChannel> mToMeeting;
  pid_t mMeeting = 0;
  int mLife = -1;
};

// The client's user interface, as far as it knows its pages.
void ShowPages(Host& host, const std::vector<VexaAppInstanceInfo>& pages) {
  // The handler keeps a copy of the pages, so a list written in place at the call is enough.
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [pages](std::vector<VexaAppInstanceInfo>& instances) {
    instances.insert(instances.end(), pages.begin(), pages.end());
  });
}

// The user agrees to everything, after a while. A prompt that then reports a refusal as well, on closing, changes nothing.
void AllowAll(Host& host) {
  host.ui->On(&IVexaServiceUISink::ShowJsCallConsent, [&host](const Text& requestId, const JsCallConsentRequest& request) {
    // Posted, so that the answer comes only after ShowJsCallConsent has returned. The id and the
    // request are copied, since the references may be gone by then; the host is not, and has to
    // outlive the task.
    platform::Post([&host, requestId, request] {
      host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
      host.service().OnJsSdkCallConsentResultFromUI(requestId, 10017, request);
    });
  });
}

Reply Configure(Page& page) {
  return page.Call("config", Parse(R"({"js_api_lists": ["connect", "onConnect", "onMessage", "onAutoOpenStateChange",
                                                        "setAutoOpenState", "getAutoOpenState", "setVideoSettings"]})"));
}

// This is what the process knows at the moment, without waiting for the other one. Tests that
// expect a change from the other side therefore repeat it through Until.
std::set<Text> AppsThatOpen(Host& host) {
  std::vector<AutoOpenAppEntry> apps;
  Text requestId;
  host.service().GetAutoOpenAppsInfo(apps, requestId);
  std::set<Text> opening;
  for (const AutoOpenAppEntry& app : apps)
    if (app.openType == kAutoOpenAlways) opening.insert(app.appId);
  return opening;
}

void SetOpens(Host& host, const Text& appId, bool opens) {
  Text requestId;
  host.service().SetAutoOpenAppInfo(appId, opens ? kAutoOpenAlways : kAutoOpenOff, requestId);
}

// The main client keeps the user's settings. Each side sees the other's changes, and none is undone by the next.
TEST_F(TwoProcesses, TheUsersSettingsAreTheSameInBoth) {
  using Apps = std::set<Text>;
  // The two sides take turns by waiting for each other's changes. The main client turns app-1 on;
  // the meeting sees it and adds app-2 and app-3; the main client sees all three and turns app-1
  // off, which the meeting waits for. If one side wrote back an outdated list, an expected set
  // would never come about and Until would fail.
  StartMeeting([](Host& host) {
    Page page = OpenInMeeting(host, "app-1");
    EXPECT_EQ(Configure(page).error(), "");
    EXPECT_TRUE(Until([&] { return AppsThatOpen(host) == Apps{"app-1"}; }));
    EXPECT_EQ(page.Call("getAutoOpenState").result()["autoOpen"], true);
    // Two changes in a row, without waiting in between: the second must not be based on a list
    // that lacks the first.
    SetOpens(host, "app-2", true);
    SetOpens(host, "app-3", true);
    EXPECT_TRUE(Until([&] { return AppsThatOpen(host) == (Apps{"app-2", "app-3"}); }));
    Text requestId;
    host.service().SetKeepAppsOpen(true, requestId);
    // In the meeting the setting is confirmed later, through the window. The id tells that the
    // confirmation belongs to this call.
    const Text asked = requestId;
    EXPECT_TRUE(Until([&] { return !host.ui->Calls(&IVexaServiceUISink::OnUserSettingResult).empty(); }));
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnUserSettingResult).front(),
              std::tuple(asked, Text("true"), uint32_t(kSettingKeepAppsOpen)));
  });
  AllowAll(*host);
  Page page = host->OpenApp("app-1");
  EXPECT_EQ(Configure(page).error(), "");
  EXPECT_EQ(page.Call("setAutoOpenState", Parse(R"({"autoOpen": true})")).error(), "");
  // app-1 has to be among them still, which shows that the meeting's two changes were added to the
  // main client's own.
  EXPECT_TRUE(Until([&] { return AppsThatOpen(*host) == (Apps{"app-1", "app-2", "app-3"}); }));
  EXPECT_EQ(page.Call("setAutoOpenState", Parse(R"({"autoOpen": false})")).error(), "");
  // The meeting is gone before the settings are read again, so the values below are those the main
  // client has kept itself.
  EXPECT_TRUE(EndMeeting());
  Text requestId;
  EXPECT_TRUE(host->service().GetKeepAppsOpen(requestId));
  EXPECT_EQ(AppsThatOpen(*host), (Apps{"app-2", "app-3"}));
}

TEST_F(TwoProcesses, AConsentAskedInOneIsCarriedOutInTheOther) {
  // The meeting only waits for the effect. The page, the prompt and the answer are all in the main
  // client, so mirroring can be switched on here only by a request that crossed over.
  StartMeeting([](Host& host) {
    EXPECT_TRUE(Until([] { return (*platform::Meeting::Lock())[platform::MeetingPlace::Main].media.mirrored; }));
  });
  AllowAll(*host);
  Page page = host->OpenPage(), other = host->OpenPage({.appId = "app-2"});
  const Reply reply = page.Call("setVideoSettings", Parse(R"({"mirrorMyVideo": true})"));
  EXPECT_TRUE(Until([&] { return reply.arrived(); }));
  EXPECT_EQ(reply.error(), "");
  const auto prompts = host->ui->Calls(&IVexaServiceUISink::ShowJsCallConsent);
  ASSERT_EQ(prompts.size(), 1u);
  EXPECT_EQ(std::get<1>(prompts[0]).videoSettings, std::vector<uint32_t>{7});
  // The reply goes to the page that called; the other app's page must see nothing under that id.
  EXPECT_EQ(other.Answer(reply.id()).count(), 0u);
}

// A call that only the other process can answer.
Reply Ask(Page& page, const char* api, const std::string& arguments = "{}") {
  // The call leaves this process, so the loop has to run before a reply can come. If none does,
  // the failure names the call.
  const Reply reply = page.Call(api, Parse(arguments));
  EXPECT_TRUE(Until([&] { return reply.arrived(); })) << api;
  return reply;
}

JsCallConsentRequest LastPrompt(Host& host) {
  // Without a prompt the result is an empty request, so the caller's comparison fails instead of
  // the test reading from an empty list.
  const auto prompts = host.ui->Calls(&UI::ShowJsCallConsent);
  return prompts.empty() ? JsCallConsentRequest() : std::get<1>(prompts.back());
}

TEST_F(TwoProcesses, APageOfTheMainClientManagesTheMeetingsBackgrounds) {
  StartMeeting([](Host& host) {
    // Real files, since the page is to get their contents: "large" and "small" come back below as
    // Base64.
    const Text image = VexaUtil::GetTempBmpPath("beach"), thumbnail = VexaUtil::GetTempBmpPath("small-beach");
    std::ofstream(image.Str()) << "large";
    std::ofstream(thumbnail.Str()) << "small";
    Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    Meeting::Lock()->Here().media.backgrounds = {{"beach", "Beach", image, thumbnail, HostBackgroundItem::kImage}};
    // The current background is given by the path of its image and not by its id. The page still
    // expects the id "beach", which the list above supplies for that path.
    Meeting::Lock()->Here().media.background = {1, VirtualBackgroundSettings::kImage, 0, 0, image, {}};
    // The meeting's window reports success for whatever it is told to run, and does so before the
    // handler returns.
    host.ui->On(&UI::RunJsCallInUI, [&host](const Text& requestId, uint32_t, const JsCallConsentRequest&) {
      host.service().OnJsSdkCallReturnFromUI(requestId, 0, {}, {});
    });
  });
  AllowAll(*host);
  Page page = host->OpenPage();
  // Asks the meeting anew each time. A multiset sorts the names but keeps duplicates, so a
  // background added twice would show.
  const auto names = [&] {
    std::multiset<std::string> listed;
    // The result is held in a variable of the loop. Iterating over a member of the temporary reply
    // would leave the loop with a destroyed value.
    for (const Json::Value list = Ask(page, "getVirtualBackgrounds").result(); const Json::Value& item : list["backgrounds"])
      listed.insert(item["name"].asString());
    return listed;
  };
  const auto current = [&] { return Ask(page, "getCurrentVirtualBackground").result(); };
  const char *beach = R"({"backgroundId": "beach"})", *unknown = R"({"backgroundId": "unknown"})";

  EXPECT_EQ(current()["currentBackground"]["id"], "beach");
  EXPECT_EQ(Ask(page, "getVirtualBackgroundData", beach).result(),
            Parse(R"({"imageData": {"data": "bGFyZ2U="}, "thumbnailImageData": {"data": "c21hbGw="}})"));
  EXPECT_EQ(Ask(page, "getVirtualBackgroundData", unknown).error(), "10002");

  EXPECT_EQ(Ask(page, "setVirtualBackground", R"({"blur": true})").error(), "");
  // The whole answer is compared, so with blur there must be no currentBackground entry left over
  // from the image.
  EXPECT_EQ(current(), Parse(R"({"currentBackgroundSetting": "blur"})"));
  EXPECT_EQ(Ask(page, "removeVirtualBackground").error(), "");
  EXPECT_EQ(current(), Parse(R"({"currentBackgroundSetting": "none"})"));

  const char* hills = R"({"type": "image", "name": "Hills", "width": 1, "height": 1, "bitmap": "AAAA/w=="})";
  EXPECT_EQ(Ask(page, "addVirtualBackground", hills).error(), "");
  EXPECT_THAT(names(), ElementsAre("Beach", "Hills"));
  EXPECT_EQ(Ask(page, "deleteVirtualBackground", unknown).error(), "10002");
  EXPECT_EQ(Ask(page, "deleteVirtualBackground", beach).error(), "");
  // The page passed only an id. The prompt is shown by the main client, yet it has the name, which
  // only the meeting's list contains.
  EXPECT_EQ(LastPrompt(*host).background.name, "Beach");
  EXPECT_THAT(names(), ElementsAre("Hills"));
}

// The question names the devices, which only the meeting knows.
TEST_F(TwoProcesses, APageOfTheMainClientChangesTheMeetingsAudio) {
  // The meeting has nothing to do of its own. It stays alive until TearDown and answers from the
  // devices it has by default.
  StartMeeting([](Host&) {});
  AllowAll(*host);
  Page page = host->OpenPage();
  EXPECT_EQ(Ask(page, "setAudioSettings", R"({"speakerDeviceId": "unknown"})").error(), "10002");
  EXPECT_EQ(Ask(page, "setAudioSettings", R"({"speakerDeviceId": "speaker-2", "microphoneDeviceId": "mic-2",
                                              "outputVolume": 20, "backgroundNoiseSuppression": "high"})")
                .error(),
            "");
  // One entry for each of the four settings in the call.
  EXPECT_THAT(LastPrompt(*host).audioSettings, ElementsAre(1, 2, 3, 11));
  // The page sent ids alone; the two names have been added from the meeting's devices before the
  // user was asked.
  EXPECT_THAT(LastPrompt(*host).audioDevices, FieldsAre("speaker-2", "Speaker Two", "mic-2", "Microphone Two", 20));
  // Reading the settings back shows that the change took effect in the meeting, and was not just
  // agreed to in the main client.
  const Json::Value settings = Ask(page, "getAudioSettings").result();
  EXPECT_EQ(settings["speakerDevices"][1]["isSelected"], true);
  EXPECT_EQ(settings["microphoneDevices"][1]["isSelected"], true);
  EXPECT_EQ(settings["outputVolume"], 20);
  EXPECT_EQ(settings["backgroundNoiseSuppression"], "high");
}

// The main client sees that a policy has changed; the meeting knows what the setting is now.
TEST_F(TwoProcesses, APageOfTheMainClientHearsOfChangedSettings) {
  constexpr int32_t kHD = 211, kNoiseSuppression = 419, kCamera = 461;
  StartMeeting([](Host&) {
    const auto meeting = Meeting::Lock();
    meeting->Here().media.hd = true;
    // The value 2 is what the page is told as "medium" below.
    meeting->Here().media.noiseSuppression = 2;
  });
  Page page = host->OpenPage();
  ASSERT_EQ(Ask(page, "config", R"({"js_api_lists": ["onAudioSettingsChange", "onVideoSettingsChange"]})").error(), "");
  // One policy concerns audio and two concern video, hence one audio event and two video events.
  // The order matters: kHD is set before kCamera, so video[0] is checked for hdVideo and video[1]
  // for the cameras.
  for (const int32_t policy : {kNoiseSuppression, kHD, kCamera}) platform::SetPolicy(policy, 1);
  // Only the video events are waited for. The audio policy was set first, so its event is expected
  // to be there by then.
  ASSERT_TRUE(Until([&] { return page.Events("onVideoSettingsChange").size() == 2; }));
  const auto audio = page.Events("onAudioSettingsChange"), video = page.Events("onVideoSettingsChange");
  ASSERT_EQ(audio.size(), 1u);
  EXPECT_EQ(audio[0]["backgroundNoiseSuppression"], "medium");
  EXPECT_EQ(video[0]["hdVideo"], true);
  EXPECT_EQ(video[1]["cameraDevices"].size(), 2u);
}

TEST_F(TwoProcesses, APageOfTheMainClientHandsTheMeetingOverAndLeaves) {
  // Called before StartMeeting forks, so that the meeting's process starts with it too.
  platform::AnswerWhen(platform::Answers::Later);
  StartMeeting([](Host&) {
    const uint32_t ada = Meeting::UserId(Meeting::AddPerson("Ada"));
    // The list of people becomes empty once the meeting has been left. By then the only command
    // recorded must be the one that makes Ada host, so the handover was not lost through leaving.
    EXPECT_TRUE(Until([] { return Meeting::Lock()->Here().users.empty(); }));
    EXPECT_THAT(Meeting::Lock()->Here().commands, ElementsAre(FieldsAre(ConfCommand::MakeHost, ada)));
  });
  AllowAll(*host);
  Page page = host->OpenPage();
  EXPECT_EQ(Ask(page, "leaveMeeting", R"({"newHost": "{participant-2}"})").error(), "");
  // The page named the new host by id, and the prompt shows the name that belongs to it.
  EXPECT_EQ(LastPrompt(*host).newHostName, "Ada");
}

// What the window is told next through this operation, once `ask` has asked the main client.
template <class Operation>
auto Told(Host& host, Operation operation, const std::function<void()>& ask) {
  // Counted before asking, because the answer may come while ask is still running. The result is
  // the first call after that count, so earlier answers are not mistaken for this one; a later
  // second answer does not matter either.
  const size_t before = host.ui->Calls(operation).size();
  ask();
  EXPECT_TRUE(Until([&] { return host.ui->Calls(operation).size() > before; }));
  return host.ui->Calls(operation).at(before);
}

// An account that may install and manage apps.
void GiveTheUserApps() {
  // A changed copy is set as a new record; the one in use is left as it is.
  VexaUserRecord user = *platform::MainClient::Lock()->userRecords[0];
  user.flags |= VexaUserRecord::kAutoOpenApps;
  user.contextText = "context";
  user.manageUrl = "https://manage.example.com/";
  platform::MainClient::SetUserRecord(0, user);
}

TEST_F(TwoProcesses, TheMeetingsWindowAsksForWhatTheMainClientKeeps) {
  StartMeeting([](Host& host) {
    IVexaService& service = host.service();
    Text id, url;
    // Empties the id and passes it on, so the service writes each new request's id into the same
    // variable and none is left over from the call before.
    const auto next = [&]() -> Text& { return id = Text(); };
    // Refers to id instead of copying it, so the matcher compares with the id that is there when
    // the answer is checked. A copy would still hold the empty text from before the first request.
    const auto asked = testing::Eq(std::cref(id));
    // The time is stored as whole seconds in a text: microseconds divided by 1000000. The last
    // field tells the settings apart, here 0 for this time, 1 for keeping apps open and 2 for the
    // auto-open feature.
    const auto cleared = Told(host, &UI::OnUserSettingResult, [&] { service.SetClearCacheTime(next()); });
    EXPECT_THAT(cleared, FieldsAre(asked, std::to_string(Kor::Time::Now().ToMicroseconds() / 1000000), 0));
    EXPECT_THAT(Told(host, &UI::OnUserSettingResult, [&] { service.GetClearCacheTime(next()); }),
                FieldsAre(asked, std::get<1>(cleared), 0));
    EXPECT_THAT(Told(host, &UI::OnUserSettingResult, [&] { service.GetKeepAppsOpen(next()); }), FieldsAre(asked, "true", 1));
    EXPECT_THAT(Told(host, &UI::OnUserSettingResult, [&] { service.GetAutoOpenAppsFeature(next()); }),
                FieldsAre(asked, "true", 2));
    EXPECT_THAT(Told(host, &UI::OnManageUrlResult, [&] { service.GetManageUrl(url, next()); }),
                FieldsAre("https://manage.example.com/", asked));

    // A list is asked for once; from then on the meeting keeps its copy true.
    std::vector<Text> apps;
    // The first request can't be answered on the spot, so the list comes through the window and
    // not in apps.
    EXPECT_THAT(Told(host, &UI::OnAutoOpenedInMeetingListResult, [&] { service.GetAutoOpenedInMeeting(apps, next()); }),
                FieldsAre(ElementsAre("app-1"), asked));
    EXPECT_FALSE(service.SetAutoOpenedInMeeting("app-2", false, next())) << "it is not in the list";
    EXPECT_TRUE(service.SetAutoOpenedInMeeting("app-2", true, next()));
    EXPECT_TRUE(service.SetAutoOpenedInMeeting("app-1", false, next()));
    service.SetSyncedAppIdList({"one", "two"});
    // Waiting for this answer also gives the confirmations of the two changes above time to
    // arrive. The next line relies on that, as it reads the last confirmation without waiting.
    EXPECT_THAT(Told(host, &UI::OnSyncedAppIdListReceived, [&] { service.GetSyncedAppIdList(apps); }),
                FieldsAre(ElementsAre("one", "two")));
    // next() has not been called since app-1 was turned off, so id still belongs to that change.
    EXPECT_THAT(host.ui->Calls(&UI::OnSetAutoOpenedInMeetingResult).back(), FieldsAre(true, false, asked, "app-1"));
    // Now the call itself returns true and fills apps. Of the original app-1 and the two changes,
    // only app-2 is left.
    EXPECT_TRUE(service.GetAutoOpenedInMeeting(apps, next()));
    EXPECT_THAT(apps, ElementsAre("app-2"));
    service.GetSyncedAppIdList(apps);
    EXPECT_THAT(apps, ElementsAre("one", "two"));
  });
  GiveTheUserApps();
  platform::MainClient::Lock()->meetingState = 0;  // the meeting is not told of these
  Text id;
  host->service().SetKeepAppsOpen(true, id);
  host->service().SetAutoOpenedInMeeting("app-1", true, id);
  platform::MainClient::Lock()->meetingState = 2;
}

TEST_F(TwoProcesses, TheMainClientAsksTheMarketplaceUntilTheMeetingHasBegun) {
  StartMeeting([](Host& host) {
    constexpr uint32_t kConnecting = 6;
    // The meeting is not under way yet. In this state its process is expected to leave the
    // marketplace to the main client.
    Meeting::Lock()->Here().info.confStatus = kConnecting;
    const auto named = [](const char* name) { return testing::Field(&VexaHead::displayName, name); };
    Text id;
    VexaHead head;
    EXPECT_THAT(Told(host, &UI::OnGetVexaHeadDone, [&] { host.service().GetVexaHead("notes", head, id); }),
                FieldsAre(testing::Eq(std::cref(id)), named("Notes")));
    // The same question again is answered directly, from what the first answer left here.
    EXPECT_TRUE(host.service().GetVexaHead("notes", head, id));
    EXPECT_THAT(head, named("Notes"));

    std::vector<VexaHead> known;
    const auto installed = testing::UnorderedElementsAre(named("app-1"), named("app-2"), named("launcher"), named("Notes"));
    EXPECT_THAT(Told(host, &UI::OnInstallAppsListUpdated, [&] { host.service().GetInstallAppsListInfo(known); }),
                FieldsAre(installed));
    // The first call found no list and left known empty; the window was told instead. The second
    // call fills it.
    EXPECT_TRUE(known.empty());
    host.service().GetInstallAppsListInfo(known);
    EXPECT_THAT(known, installed);
    // This marketplace is the one of the meeting's own host. That nothing was sent to it proves
    // that the main client did the asking.
    EXPECT_TRUE(host.marketplace.SentTypes().empty());
  });
  GiveTheUserApps();
  // Added in the main client only, after the fork, so the meeting can learn of Notes in no other
  // way.
  host->marketplace.Add({.id = "notes", .name = "Notes"});
}

// Half a megabyte.
std::string LargeMessage(char letter) { return "{\"text\":\"" + std::string(500000, letter) + "\"}"; }

// An app of the meeting finds its other half in the main client, which opens for it. Both speak at once, and at length.
TEST_F(TwoProcesses, AnAppConnectsAndOutlivesTheMeeting) {
  const auto url = "https://app-1.example.com/index.html";
  StartMeeting([=](Host& host) {
    Page page = OpenInMeeting(host, "app-1");
    ShowPages(host, {{"app-1", url, 1, page.id()}});
    EXPECT_EQ(Configure(page).error(), "");
    // An empty error says only that the call was accepted. Whether the other half was found is
    // told by the onConnect event.
    EXPECT_EQ(page.Call("connect").error(), "");
    EXPECT_TRUE(Until([&] { return page.Events("onConnect").size() == 1; }));
    EXPECT_EQ(page.Events("onConnect").front()["action"], "success");
    // Sent without waiting for the other side's message, as the main client does too. With half a
    // megabyte each way, neither may stop reading while it is still writing, or both would be
    // stuck.
    EXPECT_TRUE(host.service().PostMessageToConnectApp("app-1", LargeMessage('m')));
    EXPECT_TRUE(Until([&] { return page.Events("onMessage").size() == 1; }));
    EXPECT_EQ(page.Events("onMessage").front()["payload"], Parse(LargeMessage('c')));
  });
  platform::WebView* view = platform::WebView::Create();
  Page page(view);
  // The window's part in opening the app: it names the web view that is to show it. The handler
  // must be in place before the loop runs below, because the meeting's connect arrives there.
  host->ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
               [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
  // The test loads nothing itself, so the address can only come from the meeting's request to
  // connect.
  ASSERT_TRUE(Until([&] { return page.url() == url; }));
  // The page is listed only once it has been opened; before that the main client has no page of
  // this app to report.
  ShowPages(*host, {{"app-1", url, 0, page.id()}});
  EXPECT_EQ(Configure(page).error(), "");
  EXPECT_TRUE(host->service().IsAppConnected("app-1"));
  EXPECT_TRUE(host->service().PostMessageToConnectApp("app-1", LargeMessage('c')));
  EXPECT_TRUE(Until([&] { return page.Events("onMessage").size() == 1; }));
  EXPECT_EQ(page.Events("onMessage").front()["payload"], Parse(LargeMessage('m')));

  EXPECT_TRUE(EndMeeting());
  // The end of the meeting takes away one half of the app. The half in the main client stays
  // connected, and its page can still make calls.
  EXPECT_TRUE(host->service().IsAppConnected("app-1"));
  EXPECT_EQ(page.Call("getRunningContext").error(), "");
}

}  // namespace
