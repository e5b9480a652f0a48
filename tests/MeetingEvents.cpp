// What the pages of a meeting hear of it.
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/VexaServiceHelperConf.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;

namespace {

// Raises events on the conference service and checks what each open page receives. Open takes the
// app and a quoted list of the events and calls the page asks for, and an event reaches only pages
// that asked for it. Events come from direct calls to the service or from HandleMessageFromPt,
// whose number selects the kind of message. Page::Events returns all that a page has heard so far,
// so the tests compare counts or whole histories instead of single deliveries.
struct MeetingEvents : MeetingPages {
  VexaServiceHelperConf& meeting() { return static_cast<VexaServiceHelperConf&>(host.service()); }
};

TEST_F(MeetingEvents, TellWhatHappenedInThePagesWords) {
  using Service = VexaServiceHelperConf;
  const auto id = std::to_string(adaId);
  const std::string uuid = adaUUID.Str();
  // Each row is one call and the one event it must cause. Codes turn into words on the way:
  // reaction 1 becomes "clap", while 99 has no word of its own and becomes "other" with its
  // character kept.
  const struct {
    const char* name;
    std::function<void(Service&)> happens;
    std::string data;
  } kEvents[] = {
      {"onReaction", [&](Service& meeting) { meeting.TriggerJsEventOnReaction(adaId, 1, "+1"); },
       R"({"participantId": )" + id + R"(, "participantUUID": ")" + uuid +
           R"(", "screenName": "Ada", "type": "clap", "unicode": "+1"})"},
      {"onReaction", [&](Service& meeting) { meeting.TriggerJsEventOnReaction(adaId, 99, "?"); },
       R"({"participantId": )" + id + R"(, "participantUUID": ")" + uuid +
           R"(", "screenName": "Ada", "type": "other", "unicode": "?"})"},
      {"onFeedbackReaction", [&](Service& meeting) { meeting.TriggerJsEventOnFeedbackReaction(adaId, 9, false); },
       R"({"participantUUID": ")" + uuid + R"(", "feedback": "away"})"},
      {"onRemoveFeedbackReaction", [&](Service& meeting) { meeting.TriggerJsEventOnFeedbackReaction(adaId, 0, false); },
       R"({"participantUUID": ")" + uuid + R"("})"},
      {"onCloudRecording", [](Service& meeting) { meeting.TriggerJsEventOnCloudRecording(10); },
       R"({"action": "connecting"})"},
      {"onMeetingViewChange", [](Service& meeting) { meeting.TriggerJsEventOnMeetingViewChange(4); },
       R"({"fullScreen": true})"},
      {"onMeetingViewChange", [](Service& meeting) { meeting.TriggerJsEventOnMeetingViewChange(22); },
       R"({"followHostsVideoOrder": false})"},
      {"onGalleryPageChange", [](Service& meeting) { meeting.TriggerJsEventOnGalleryPageChange(2, 5); },
       R"({"newPage": 2, "totalPages": 5})"},
      {"onMeetingConfigChanged",
       [](Service& meeting) {
         // Neither number reaches the page as such, and the empty lists leave no key behind.
         meeting.TriggerJsEventOnMeetingConfigChanged({3, 7, {}, {"room-1"}, {}});
       },
       R"({"change": "breakoutRoomsUpdated", "breakoutRoomUUIDs": ["room-1"]})"},
      {"onHighlightedUserChange", [&](Service& meeting) { meeting.TriggerJsEventOnHighlightedUserChange(adaId); },
       R"({"participantId": )" + id + R"(, "participantUUID": ")" + uuid + R"("})"},
      {"onParticipantChange",
       [&](Service& meeting) {
         // Status 0 comes out as "leave".
         meeting.OnParticipantChange({{adaId, adaUUID, "Ada", 0, "attendee"}});
       },
       R"({"participants": [{"participantId": )" + id + R"(, "participantUUID": ")" + uuid +
           R"(", "screenName": "Ada", "status": "leave", "role": "attendee"}]})"},
      {"onWaitingRoomParticipantJoin", [](Service& meeting) { meeting.OnWaitingRoomParticipantJoin("uuid-9", "Cy", true); },
       R"({"participant": {"action": "putFromMainMeeting", "participantUUID": "uuid-9", "screenName": "Cy"}})"},
      {"qxOnSummarySwithChange", [](Service& meeting) { meeting.OnQuerySummarySwitchChange(true, true); },
       R"({"enable": true})"},
  };
  std::string names;
  // Builds the quoted, comma-separated list that Open expects. Events with two rows, such as
  // onReaction, are named twice in it and must still arrive once.
  for (const auto& event : kEvents) names += std::string(names.empty() ? "\"" : ", \"") + event.name + "\"";
  Page page = Open("app-1", names);
  // Asks for an event that never happens here, to show that the others don't reach it.
  Page deaf = Open("app-2", "\"onMyReaction\"");
  for (const auto& event : kEvents) {
    SCOPED_TRACE(event.name + event.data);
    const size_t before = page.Events(event.name).size();
    event.happens(meeting());
    // Stops the test here if nothing came, because back() on an empty list is undefined.
    ASSERT_EQ(page.Events(event.name).size(), before + 1);
    Json::Value data = page.Events(event.name).back();
    // The time of the event can't be known beforehand, so it is left out of the comparison.
    data.removeMember("timestamp");
    EXPECT_EQ(data, Parse(event.data));
  }
  EXPECT_TRUE(deaf.Events("onReaction").empty());
  meeting().TriggerJsEventOnFeedbackReaction(adaId, 7, false);  // no word for it
  meeting().TriggerJsEventOnReaction(12345, 1, "+1");           // nobody
  // Feedback without a word is dropped, unlike reaction 99, and so is a reaction from an unknown
  // participant. The counts stay at the one and two rows of the table.
  EXPECT_EQ(page.Events("onFeedbackReaction").size(), 1u);
  EXPECT_EQ(page.Events("onReaction").size(), 2u);
}

// An app has several pages, and the first in the window's list need not be the one that listens.
TEST_F(MeetingEvents, ReachThePageThatListens) {
  Page deaf = Open("app-1", "\"getRunningContext\""),
       page = Open("app-1", R"("onCollaborateChange", "onSendAppInvitation", "onConnect", "connect")"),
       late = Open("app-1", R"("onCollaborateChange", "onConnect")");
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& instances) {
    // The window lists the deaf page first and the wanted one last. The collaboration event goes
    // to the first page in this order that listens, which is late.
    for (const Page* shown : {&deaf, &late, &page}) instances.push_back({"app-1", shown->url(), 1, shown->id(), 1});
  });
  meeting().TriggerJsEventOnCollaborateChange("app-1", kCollaborateJoin);
  EXPECT_EQ(late.Events("onCollaborateChange").size(), 1u);
  EXPECT_EQ(page.Events("onCollaborateChange").size(), 0u) << "one hears it";
  tests::WithLock([&] { TriggerJsEventSendAppInvitation(host.ui.get(), "app-1", "{}"); });
  // Asked for as "onSendAppInvitation", it arrives as "sendAppInvitation". It finds the only page
  // that wants it although that one is last in the list.
  EXPECT_EQ(page.Events("sendAppInvitation").size(), 1u);

  // An answer is for the page that asked, and for nobody once that has closed.
  const char* connected = R"({"appId": "app-1", "connected": true, "targetWebviewId": "there"})";
  // The service must know who asked before the answer comes, or there is nobody to give it to.
  ASSERT_EQ(page.Call("connect").error(), "");
  host.service().HandleMessageFromPt(9, connected);
  // The later page listens for onConnect too, but it did not ask.
  EXPECT_EQ(page.Events("onConnect").size(), 1u);
  // Forgets who asked, as if the page had closed. The same answer then connects nothing and
  // reaches neither page.
  host.service().ClearVexaConnectProp("app-1");
  host.service().HandleMessageFromPt(9, connected);
  EXPECT_FALSE(host.service().IsAppConnected("app-1"));
  EXPECT_EQ(page.Events("onConnect").size() + late.Events("onConnect").size(), 1u);
}

// "stopped" is only for who has heard "started".
TEST_F(MeetingEvents, IAmTheSpeakerOrNoLonger) {
  Page page = Open("app-1", "\"onMyActiveSpeakerChange\"");
  // Returns everything heard since the page opened, not just the effect of this call, so an
  // unchanged string means that nothing new came.
  const auto speaks = [&](int person) {
    meeting().TriggerJsEventOnActiveSpeakerChange(
        {{"someone", Meeting::ParticipantUUID(person), Meeting::UserId(person), 1}});
    std::string heard;
    for (const Json::Value& event : page.Events("onMyActiveSpeakerChange")) heard += event["status"].asString() + " ";
    return heard;
  };
  EXPECT_EQ(speaks(ada), "");
  EXPECT_EQ(speaks(1), "started ");
  // Speaking on is no change and isn't told again.
  EXPECT_EQ(speaks(1), "started ");
  EXPECT_EQ(speaks(ada), "started stopped ");
  EXPECT_EQ(speaks(ada), "started stopped ");
}

// The end of a share tells what the share carried, although the meeting no longer knows.
TEST_F(MeetingEvents, AShareEndsAsItBegan) {
  Page page = Open("app-1", "\"onShareScreen\", \"onShareComputerAudio\"");
  // Puts all audio events before all screen events, so the string shows the order within each kind
  // but not between them.
  const auto heard = [&] {
    std::string all;
    for (const Json::Value& event : page.Events("onShareComputerAudio")) all += event["action"].asString() + " ";
    for (const Json::Value& event : page.Events("onShareScreen"))
      all += event["action"].asString() + (event["withSound"].asBool() ? "+sound " : " ");
    return all;
  };
  const uint32_t me = Meeting::UserId(1);
  // Changes what the meeting says about my share now. The service has to remember what it was at
  // the start.
  const auto hasSound = [](bool value) { Meeting::Lock()->Here().share.myScreenHasSound = value; };
  hasSound(true);
  meeting().OnShareStatusChange(VexaServiceHelperConf::kShareStarted, me);
  // The sound is gone from the meeting before the share ends, yet the stop must still say "+sound"
  // and end the audio too.
  hasSound(false);
  meeting().OnShareStatusChange(VexaServiceHelperConf::kShareStopped, me);
  EXPECT_EQ(heard(), "start stop start+sound stop+sound ");
  // What the share carried was used up by the first stop, so this one adds a bare "stop" and no
  // audio event.
  meeting().OnShareStatusChange(VexaServiceHelperConf::kShareStopped, me);
  EXPECT_EQ(heard(), "start stop start+sound stop+sound stop ");

  meeting().OnShareStatusChange(VexaServiceHelperConf::kShareStarted, adaId);
  // She leaves before her share ends. The stop must still be told, without looking her up.
  Meeting::RemovePerson(ada);
  meeting().OnShareStatusChange(VexaServiceHelperConf::kShareStopped, adaId);
  EXPECT_EQ(heard(), "start stop start+sound stop+sound stop start stop ");
}

// A page hears of each room once, by the name that it knows, although the meeting tells late what I have left.
TEST_F(MeetingEvents, FollowMeFromRoomToRoom) {
  using Place = platform::MeetingPlace;
  Page page = Open("app-1", "\"onBreakoutRoomChange\"");
  (*Meeting::Lock())[Place::Main].item.newBreakoutRooms = true;
  // Each step starts where the last one ended. Going from the classic room straight to a new one
  // gives a leave and then a join. The waiting room already gave the leave, so coming back to the
  // main meeting says nothing.
  const std::pair<Place, std::string> kWay[] = {
      {Place::NewRoom, "join uuid-of-new "},         {Place::GreenRoom, "leave uuid-of-new "},
      {Place::ClassicRoom, "join uuid-of-classic "}, {Place::NewRoom, "leave uuid-of-classic join uuid-of-new "},
      {Place::WaitingRoom, "leave uuid-of-new "},    {Place::Main, ""}};
  for (const auto& [place, expected] : kWay) {
    const size_t before = page.Events("onBreakoutRoomChange").size();
    Meeting::MoveMe(place);
    host.Run();
    // These are the late messages about leaving. Whatever the move itself has told must not be
    // told again, so they add nothing to the expected words.
    for (int twice = 0; twice < 2; ++twice) meeting().TriggerJsEventOnLeaveBoMeeting();
    std::string heard;
    const auto events = page.Events("onBreakoutRoomChange");
    for (size_t i = before; i < events.size(); ++i)
      heard += events[i]["action"].asString() + " " + events[i]["breakoutRoomUUID"].asString() + " ";
    EXPECT_EQ(heard, expected);
  }
}

// The main client tells a change twice when it began here.
TEST_F(MeetingEvents, AnAppOpensByItselfOrNoLonger) {
  Page page = Open("app-1", "\"onAutoOpenStateChange\"");
  // The second value decides here, not the first alone: "true true" opens, its repeat is silent,
  // "false false" closes, and "true false" after it changes nothing. Four messages make two
  // events.
  for (const char* change : {"app-1 true true", "app-1 true true", "app-1 false false", "app-1 true false"})
    host.service().HandleMessageFromPt(
        4, std::string(R"({"reqId": "", "type": "setAutoOpenedInMeeting", "settingValue": ")") + change + "\"}");
  const auto events = page.Events("onAutoOpenStateChange");
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0]["autoOpen"], true);
  EXPECT_EQ(events[1]["autoOpen"], false);
}

// An app's half in the main client speaks to all who have connected here, and to the page that draws for one of them.
TEST_F(MeetingEvents, EachPageOfAnAppHearsItsOtherHalfOnce) {
  // The fourth page listens for onMessage but never connects, and it comes first in the window's
  // list.
  Page page = Open("app-1", R"("onMessage", "connect")"), drawing = Open("app-1", R"("onMessage", "connect")"),
       beside = Open("app-1", R"("onMessage", "connect")"), other = Open("app-1", "\"onMessage\"");
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& instances) {
    for (const Page* shown : {&other, &page, &drawing, &beside})
      instances.push_back({"app-1", shown->url(), 1, shown->id(), 1});
  });
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), 0);
  // From here on one page draws for the other, so it hears that page's messages before it has
  // connected itself.
  host.service().TriggerJsEventOnRenderedAppOpened("app-1", drawing.id(), false);
  size_t heard = 0;
  // After the first round the counts are 1 for page, 1 for drawing and 0 for beside; then 2, 2, 1;
  // then 3, 3, 2. In the last round drawing has two reasons to hear the message and must still get
  // it once.
  for (Page* connecting : {&page, &beside, &drawing}) {
    ASSERT_EQ(connecting->Call("connect").error(), "");
    // The answer to the connect has to come first, since the message after it goes to connected
    // pages.
    host.service().HandleMessageFromPt(9, R"({"appId": "app-1", "connected": true, "targetWebviewId": "there"})");
    host.service().HandleMessageFromPt(7, R"({"appId": "app-1", "payload": {"move": "e4"}})");
    ++heard;
    EXPECT_EQ(page.Events("onMessage").size(), heard);
    EXPECT_EQ(drawing.Events("onMessage").size(), heard);
    // One behind, because it connected only in the second round.
    EXPECT_EQ(beside.Events("onMessage").size(), heard - 1);
  }
  EXPECT_TRUE(other.Events("onMessage").empty());
}

TEST_F(MeetingEvents, KnowMyPicturesSizeBeforeItChanges) {
  // The service must be created anew after the width is set, so that it can learn the size only
  // from the meeting's present state and not from a change.
  host.module().ReleaseConfService();
  Meeting::Lock()->Here().render.width = 1280;
  IVexaService* service = host.module().GetConfService(true);
  // The new service doesn't have the sink that was given to the old one.
  service->SetVexaUISink(host.ui.get());
  const Page page = Open("app-1", R"("onMyMediaChange")");
  // An audio event carries the picture's size as well. No video change was ever reported, so 1280
  // must have been read when the service began or when the event was made.
  service->TriggerJsEventOnMyAudioChange();
  EXPECT_EQ(page.Events("onMyMediaChange").at(0)["media"]["video"]["width"], 1280);
}

}  // namespace
