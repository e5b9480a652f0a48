// Something happens in the meeting or in the client, and the page that has listed its event gets it, with these data.
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using platform::MeetingRoom;
using tests::Page;
using tests::Parse;
using Share = QX_MEETING_BRIDGE::IQXBMultiShareEventSink;

struct Cause {
  std::function<void()> happens;
  std::map<std::string, std::string> events;  // by name, with their data; none of the table's other events comes
};

// Subscribes the page to the union of the event names in the table, then runs the causes in order
// on that one page. State left by one cause is still there for the next, so the order of the rows
// is part of each test.
void Play(Page& page, const std::vector<Cause>& causes) {
  std::map<std::string, size_t> heard;
  for (const Cause& cause : causes)
    for (const auto& [name, data] : cause.events) heard[name] = 0;
  Json::Value config;
  for (const auto& [name, count] : heard) config["js_api_lists"].append(name);
  // A failed ASSERT returns from this function only, not from the test that called it.
  ASSERT_EQ(page.Call("config", config).error(), "");

  for (const Cause& cause : causes) {
    cause.happens();
    // Checks every name of the table after each cause, not just the expected ones, so an event
    // that comes uninvited fails at the cause that raised it.
    for (auto& [name, count] : heard) {
      SCOPED_TRACE("cause " + std::to_string(&cause - causes.data()) + ", " + name);
      std::vector<Json::Value> events = page.Events(name), expected;
      // Drops the events that earlier causes have accounted for. With a count of 2 and 3 events
      // now, exchange stores 3 and returns 2, the first two are erased, and the one new event is
      // left to compare.
      events.erase(events.begin(), events.begin() + std::exchange(count, events.size()));
      // Only the outermost timestamp goes; one nested deeper, as in the users of
      // onActiveSpeakerChange, is still compared.
      for (Json::Value& data : events) data.removeMember("timestamp");
      // A cause can expect a name at most once, so the same event sent twice by one cause fails.
      if (cause.events.contains(name)) expected.push_back(Parse(cause.events.at(name)));
      EXPECT_EQ(events, expected);
    }
  }
}

struct CausesOfEventsInMeeting : tests::MeetingPageTest {
  CausesOfEventsInMeeting() { tests::AnswerTokensAtOnce(host); }
  // Changes a copy and puts it in the room under a new pointer, so whoever still holds the old
  // record sees no change. The room must already have a record, since it is dereferenced first.
  static void ChangeAccount(const std::function<void(VexaUserRecord&)>& change) {
    Change([&](MeetingRoom& room) {
      VexaUserRecord user = *room.userRecord;
      change(user);
      room.userRecord = std::make_shared<VexaUserRecord>(user);
    });
  }

  IVexaService& service = host.service();
  // Ada is added for each test and is person 2 in the tables below, as in "{participant-2}"; the
  // user is person 1.
  const uint32_t me = Meeting::UserId(1), ada = Meeting::UserId(Meeting::AddPerson("Ada"));
};

TEST_F(CausesOfEventsInMeeting, PeopleAndTheirRoom) {
  constexpr int32_t kUserProfileApp = 18;
  constexpr uint32_t kRenamed = 17, kWaitingRoomChanged = 170;
  ChangeAccount([&](VexaUserRecord& user) { user.labApps[kUserProfileApp] = {.appId = "app-1", .enable = true}; });
  // The name is changed before the event is raised, so that whoever handles the event finds the
  // new one. The person is captured by value because the sink's callback is a separate function
  // object.
  const auto rename = [](int person) {
    Meeting::ChangePerson(person, [](ConfUser& user) { user.screenName = "Eve"; });
    Meeting::RaiseUI([=](IKorConfUIAPI& sink) { sink.OnUserEvent(kRenamed, Meeting::UserId(person)); });
  };
  // The event carries no state of its own, only a 0, so the room has to be set first. The table
  // switches on with the host privilege and expects an event, then off without it and expects
  // none.
  const auto switchWaitingRoom = [](bool on, bool asHost) {
    Change([=](MeetingRoom& room) { room.waitingRoom.isOn = on, room.status.hasHostPrivilege = asHost; });
    Meeting::RaiseUI([](IKorConfUIAPI& sink) { sink.OnConfEvent(kWaitingRoomChanged, 0); });
  };
  // Several rows show what is held back. Text that is no emoji still gives an event, with a null
  // reaction, but a reaction from user 9 gives none. Renaming Ada is silent while renaming the
  // user is not. Status 1 is a logout and names the first id, "ada"; status 0 is a login and names
  // the second, "ben"; status 2 gives nothing.
  Play(page,
       {
           {[&] {
              // The speaker with an empty screen name is left out of the event, and the numbers 7
              // and 99 arrive as strings.
              service.TriggerJsEventOnActiveSpeakerChange({{"Ada", "{participant-2}", 7, 99}, {"", "nameless", 8, 99}});
            },
            {{"onActiveSpeakerChange", R"({"users": [{"screenName": "Ada", "participantId": "7",
                                                 "participantUUID": "{participant-2}", "timestamp": "99"}]})"}}},
           {[&] { service.TriggerJsEventOnEmojiReaction(ada, "👍", 1); },
            {{"onEmojiReaction", R"({"participantUUID": "{participant-2}", "reaction":
                                {"unicode": "U+1F44D", "name": "thumbsup", "emoji": "👍", "skinTone": "default"}})"}}},
           {[&] { service.TriggerJsEventOnEmojiReaction(ada, "no emoji", 1); },
            {{"onEmojiReaction", R"({"participantUUID": "{participant-2}", "reaction": null})"}}},
           {[&] { service.TriggerJsEventOnEmojiReaction(Meeting::UserId(9), "👍", 1); }, {}},
           {[&] { rename(2); }, {}},
           {[&] { rename(1); },
            {{"qxOnUserInfoUpdated", R"({"userName": "Eve", "userId": ")" + Meeting::AccountId(1).Str() + R"(", "jid": ")" +
                                         Meeting::AccountId(1).Str() + R"(@chat.example.com", "avatar": null,
                                    "isExternal": false, "originalHost": true, "isOriginalHostCurrentHost": true})"}}},
           {[&] { switchWaitingRoom(true, true); }, {{"onWaitingRoomStateChange", R"({"waitingRoom": true})"}}},
           {[&] { switchWaitingRoom(false, false); }, {}},
           {[&] { service.TriggerJsEventOnPtStatusChange(1, "ada", "ben"); },
            {{"qxOnPtStatusChange", R"({"status": "logout", "userId": "ada"})"}}},
           {[&] { service.TriggerJsEventOnPtStatusChange(0, "ada", "ben"); },
            {{"qxOnPtStatusChange", R"({"status": "login", "userId": "ben"})"}}},
           {[&] { service.TriggerJsEventOnPtStatusChange(2, "ada", "ben"); }, {}},
       });
}

TEST_F(CausesOfEventsInMeeting, SharesBeginChangeAndEnd) {
  const uint32_t hers = Meeting::ShareSourceId(2), mine = Meeting::ShareSourceId(1);
  constexpr uint32_t kAsPicture = 0x08000000;  // a source has another number where it is drawn
  Change([&](MeetingRoom& room) { room.shareSources = {{hers, ada}, {mine, me}}; });
  // Makes a cause from a member function of the sink and its arguments. Both are captured by
  // value, because the cause runs long after this call has returned. Some reports take a source id
  // and others a user id, so the rows pass hers or mine in one case and ada or me in the other.
  const auto share = [](auto report, auto... id) {
    return [=] { Meeting::RaiseShare([=](Share& sink) { (sink.*report)(id...); }, platform::MeetingPlace::Main); };
  };
  // Sets the sound flag of the user's screen just before the report, which does not carry it.
  const auto withMySound = [](bool has, auto then) {
    return [=] {
      Change([=](MeetingRoom& room) { room.share.myScreenHasSound = has; });
      then();
    };
  };
  // The last argument is pasted in as raw JSON after the action, so it must be empty or begin with
  // a comma.
  const auto by = [](int person, const std::string& action, const std::string& more) {
    const std::string uuid = Meeting::ParticipantUUID(person).Str();
    return R"({"participantUUID": ")" + uuid + R"(", "action": ")" + action + '"' + more + "}";
  };
  const auto sound = [&](int person, const char* action) {
    return std::pair("onShareComputerAudio", by(person, action, ""));
  };
  // withSound is raw JSON text too, which lets the resize row append height, width and
  // shareWithApp after its value.
  const auto screen = [&](int person, const char* action, const std::string& withSound) {
    return std::pair("onShareScreen", by(person, action, R"(, "withSound": )" + withSound));
  };
  // The later rows follow one share of the user's screen. It starts with sound, so both events say
  // start. The flag then goes off and on, and only the sound stops and starts. At the end the flag
  // is already off, yet the stop still says withSound true, as it was while sharing, and the sound
  // stops as well. A second stop finds nothing left and says false.
  Play(page, {
                 {share(&Share::OnShareSourceStarted, hers), {screen(2, "start", "false")}},
                 {share(&Share::OnShareResized, hers ^ kAsPicture),
                  {screen(2, "resize", R"(false, "height": 0, "width": 0, "shareWithApp": false)")}},
                 {share(&Share::OnShareSourceStopped, ada), {screen(2, "stop", "false")}},
                 {share(&Share::OnSoundShareStarted, ada), {sound(2, "start")}},
                 {share(&Share::OnSoundShareStopped, ada), {sound(2, "stop")}},
                 {share(&Share::OnMySoundShareStarted), {sound(1, "start")}},
                 {share(&Share::OnMySoundShareStopped), {sound(1, "stop")}},
                 {share(&Share::OnMyShareStarted, mine ^ kAsPicture), {screen(1, "startLocalShare", "false")}},
                 {share(&Share::OnMyShareStopped, mine ^ kAsPicture), {screen(1, "stopLocalShare", "false")}},
                 {withMySound(true, share(&Share::OnShareStarted, me)), {sound(1, "start"), screen(1, "start", "true")}},
                 {share(&Share::OnMySoundShareStopped), {}},  // the screen's sound goes on
                 {withMySound(false, share(&Share::OnShareSoundChanged, mine)), {sound(1, "stop")}},
                 {withMySound(true, share(&Share::OnShareSoundChanged, mine)), {sound(1, "start")}},
                 {withMySound(false, share(&Share::OnShareStopped, me)), {sound(1, "stop"), screen(1, "stop", "true")}},
                 {share(&Share::OnShareStopped, me), {screen(1, "stop", "false")}},
             });
}

TEST_F(CausesOfEventsInMeeting, AnAppIsDrawnOrClosedForAWebinar) {
  host.marketplace.Add({.id = "pushed",
                        .homeUrl = "https://pushed.example.com/",
                        .domains = {"pushed.example.com"},
                        .context = Parse(R"({"features": {"enable_push_app": true}})")});
  Page app = host.OpenApp("pushed", kMeetingEnv);
  Change([](MeetingRoom& room) { room.item.isWebinar = true; });
  // The kind is captured by value since the cause runs later, and this is captured for the
  // service. The update itself has to succeed even where no event is expected.
  const auto update = [&](uint32_t kind) {
    return [=, this] { EXPECT_TRUE(service.UpdateShareInfoMeetingAttr("pushed", kind)) << kind; };
  };
  // Pushing the app is silent; each way of closing it has its own mode.
  Play(app, {
                {update(kAttrPushed), {}},
                {update(kAttrClosedForAttendees), {{"onCloseAppForParticipants", R"({"mode": "attendees"})"}}},
                {update(kAttrClosedForOthers), {{"onCloseAppForParticipants", R"({"mode": "everyoneButMe"})"}}},
                {update(kAttrPushed), {}},
                {update(kAttrClosedForAll), {{"onCloseAppForParticipants", R"({"mode": "everyone"})"}}},
                {[&] { service.TriggerJsEventOnRenderedAppOpened("pushed", "scene", true); }, {}},
                {[&] {
                   constexpr uint32_t kCircle = 3;
                   // Without this state the same trigger gave no event in the row above. The view
                   // in the event is the state's "immersive", not the "scene" passed to the
                   // trigger, 3 comes out as "circle", and the flag becomes the string "true".
                   service.SetRenderedAppState("pushed", "immersive", app.id(), kCircle);
                   service.TriggerJsEventOnRenderedAppOpened("pushed", "scene", true);
                 },
                 {{"onRenderedAppOpened", R"({"view": "immersive", "defaultCutout": "circle", "byInvitation": "true"})"}}},
            });
}

TEST_F(CausesOfEventsInMeeting, ADocumentsTimerIsClicked) {
  constexpr int32_t kDocumentsApp = 48, kDocumentView = 9;
  ChangeAccount([&](VexaUserRecord& user) {
    user.flags |= VexaUserRecord::kDynamicIndicators;
    user.labApps[kDocumentsApp] = {.appId = "documents", .enable = true};
  });
  Page document = OpenPage({.appId = "app-2", .env = kMeetingEnv, .type = kDocumentView});
  const Json::Value timer = Parse(R"({"timer": {"action": "start", "direction": "up", "start": 0, "docBlockId": "b-7"}})");
  // The first click comes before there is a timer and is not reported. Once the page has set one,
  // the click returns the docBlockId it gave, as blockId.
  Play(document, {
                     {[&] { service.TriggerJsEventOnDocTimerClicked(); }, {}},
                     {[&] { EXPECT_EQ(document.Call("setDynamicIndicator", timer).error(), ""); }, {}},
                     {[&] { service.TriggerJsEventOnDocTimerClicked(); }, {{"onDocTimerClicked", R"({"blockId": "b-7"})"}}},
                 });
}

TEST_F(CausesOfEventsInMeeting, TheChatsLauncherLearnsItsConversation) {
  ChangeAccount([](VexaUserRecord& user) {
    user.contextText = "signed-context";
    user.launcherPurpose7Url = "https://launcher.example.com/chat";
  });
  platform::WebServer::Lock()->accessKey = "key";
  platform::WebView* view = platform::WebView::Create();
  host.Run();
  host.apps().OpenAppLauncher(view->GetWebviewId(), {.runningEnv = kMeetingEnv, .purpose = kLauncherMeetingChat},
                              host.sink.get());
  host.Run();
  Page launcher(view);
  Play(launcher, {{[&] {
                     service.TriggerJsEventOnMeetingChatSessionInfo({"s", "t", ""});
                   },
                   {{"qxOnMeetingChatSessionInfo", R"({"sessionId": "s", "threadId": "t", "messageId": ""})"}}}});
}

using CausesOfEvents = tests::PageTest;

TEST_F(CausesOfEvents, TheClientOrTheMarketplaceHasNews) {
  IVexaService& service = host.service();
  Page page = OpenPage();
  // The settings are changed first because the trigger passes no mode. An empty mode yields no
  // event.
  const auto theme = [&](const char* mode) {
    platform::SetWebViewSettings({.themeMode = mode});
    service.TriggerJsEventOnThemeModeChange();
  };
  // Both answers of the window are replaced on each call. The id is this page's either way, so the
  // mode alone decides whether the page hears of the change.
  const auto enable = [&](bool pageIsTheMarketplace) {
    host.ui->On(&IVexaServiceUISink::IsMarketplaceWebviewMode, [=] { return pageIsTheMarketplace; });
    host.ui->On(&IVexaServiceUISink::GetMarketplaceWebviewId, [id = page.id()] { return id; });
    service.OnVexaNotifyMarketplaceSettings(R"({"name": "/quolapps/enable", "event": {"clientId": "app-2", "code": 4042}})");
  };
  Play(page, {
                 {[&] { theme("dark"); }, {{"onThemeModeChange", R"({"themeMode": "dark"})"}}},
                 {[&] { theme(""); }, {}},
                 {[&] { service.TriggerJsEventOnKvtuKWE(R"({"any": [1]})"); }, {{"qxOnKvtuKWE", R"({"any": [1]})"}}},
                 {[&] { enable(true); }, {{"qxOnMyAppChanged", R"({"clientId": "app-2", "eventCode": 4042})"}}},
                 {[&] { enable(false); }, {}},
             });
}

}  // namespace
