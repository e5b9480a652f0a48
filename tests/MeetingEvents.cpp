// What the pages of a meeting hear of it.
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/core/RunningApps.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/VexaServiceHelperConf.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;

namespace {

struct MeetingEvents : testing::Test {
  // A page that has asked for all of these.
  Page Open(const Text& appId, const char* names) {
    Page page = host.OpenApp(appId, 1);
    while (page.url().IsEmpty()) {
      const std::vector<uint32_t> tokens = std::exchange(Meeting::Lock()->tokenRequests, {});
      if (tokens.empty()) break;
      for (const uint32_t number : tokens) host.core().OnGetMyMeetingUserToken("meeting-token", 0, number);
    }
    EXPECT_EQ(page.Call("config", Parse(std::string("{\"js_api_lists\": [") + names + "]}")).error(), "");
    return page;
  }
  VexaServiceHelperConf& meeting() { return static_cast<VexaServiceHelperConf&>(host.service()); }

  Host host{{.process = Kor::kMeetingProcess}};
  const int ada = Meeting::AddPerson("Ada");
  const uint32_t adaId = Meeting::UserId(ada);
  const Text adaUUID = Meeting::ParticipantUUID(ada);
};

TEST_F(MeetingEvents, TellWhatHappenedInThePagesWords) {
  using Service = VexaServiceHelperConf;
  const auto id = std::to_string(adaId);
  const std::string uuid = adaUUID.Str();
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
      {"onMeetingViewChange", [](Service& meeting) { meeting.TriggerJsEventOnMeetingViewChange(4); }, R"({"fullScreen": true})"},
      {"onMeetingViewChange", [](Service& meeting) { meeting.TriggerJsEventOnMeetingViewChange(22); },
       R"({"followHostsVideoOrder": false})"},
      {"onGalleryPageChange", [](Service& meeting) { meeting.TriggerJsEventOnGalleryPageChange(2, 5); },
       R"({"newPage": 2, "totalPages": 5})"},
      {"onMeetingConfigChanged",
       [](Service& meeting) { meeting.TriggerJsEventOnMeetingConfigChanged({3, 7, {}, {"room-1"}, {}}); },
       R"({"change": "breakoutRoomsUpdated", "breakoutRoomUUIDs": ["room-1"]})"},
      {"onHighlightedUserChange", [&](Service& meeting) { meeting.TriggerJsEventOnHighlightedUserChange(adaId); },
       R"({"participantId": )" + id + R"(, "participantUUID": ")" + uuid + R"("})"},
      {"onParticipantChange",
       [&](Service& meeting) { meeting.OnParticipantChange({{adaId, adaUUID, "Ada", 0, "attendee"}}); },
       R"({"participants": [{"participantId": )" + id + R"(, "participantUUID": ")" + uuid +
           R"(", "screenName": "Ada", "status": "leave", "role": "attendee"}]})"},
      {"onWaitingRoomParticipantJoin", [](Service& meeting) { meeting.OnWaitingRoomParticipantJoin("uuid-9", "Cy", true); },
       R"({"participant": {"action": "putFromMainMeeting", "participantUUID": "uuid-9", "screenName": "Cy"}})"},
      {"qxOnSummarySwithChange", [](Service& meeting) { meeting.OnQuerySummarySwitchChange(true, true); }, R"({"enable": true})"},
  };
  std::string names;
  for (const auto& event : kEvents) names += std::string(names.empty() ? "\"" : ", \"") + event.name + "\"";
  Page page = Open("app-1", names.c_str());
  Page deaf = Open("app-2", "\"onMyReaction\"");
  for (const auto& event : kEvents) {
    SCOPED_TRACE(event.name + event.data);
    const size_t before = page.Events(event.name).size();
    event.happens(meeting());
    ASSERT_EQ(page.Events(event.name).size(), before + 1);
    Json::Value data = page.Events(event.name).back();
    data.removeMember("timestamp");
    EXPECT_EQ(data, Parse(event.data));
  }
  EXPECT_TRUE(deaf.Events("onReaction").empty());
  meeting().TriggerJsEventOnFeedbackReaction(adaId, 7, false);  // no word for it
  meeting().TriggerJsEventOnReaction(12345, 1, "+1");           // nobody
  EXPECT_EQ(page.Events("onFeedbackReaction").size(), 1u);
  EXPECT_EQ(page.Events("onReaction").size(), 2u);
}

// "stopped" is only for who has heard "started".
TEST_F(MeetingEvents, IAmTheSpeakerOrNoLonger) {
  Page page = Open("app-1", "\"onMyActiveSpeakerChange\"");
  const auto speaks = [&](int person) {
    meeting().TriggerJsEventOnActiveSpeakerChange({{"someone", Meeting::ParticipantUUID(person), Meeting::UserId(person), 1}});
    std::string heard;
    for (const Json::Value& event : page.Events("onMyActiveSpeakerChange")) heard += event["status"].asString() + " ";
    return heard;
  };
  EXPECT_EQ(speaks(ada), "");
  EXPECT_EQ(speaks(1), "started ");
  EXPECT_EQ(speaks(1), "started ");
  EXPECT_EQ(speaks(ada), "started stopped ");
  EXPECT_EQ(speaks(ada), "started stopped ");
}

}  // namespace
