// Pages of apps that run in a meeting. I am its host, and Ada is there too.
#pragma once

#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"

namespace tests {

inline Page OpenInMeeting(Host& host, const Text& appId) { return host.OpenAppInMeeting(appId, 1); }

struct MeetingPages : testing::Test {
  // A page that has asked for these APIs and events: "\"connect\", \"onConnect\"".
  Page Open(const Text& appId, const std::string& names) {
    Page page = OpenInMeeting(host, appId);
    EXPECT_EQ(page.Call("config", Parse("{\"js_api_lists\": [" + names + "]}")).error(), "");
    return page;
  }
  // Two participants' clients exchange a map of texts.
  std::map<Text, Text> LastSent() {
    host.Run();
    const auto meeting = platform::Meeting::Lock();
    return meeting->peerMessages.empty() ? std::map<Text, Text>() : meeting->peerMessages.back().data;
  }

  Host host{{.process = Kor::kMeetingProcess}};
  const int ada = platform::Meeting::AddPerson("Ada");
  const uint32_t adaId = platform::Meeting::UserId(ada);
  const Text adaUUID = platform::Meeting::ParticipantUUID(ada);
};

}  // namespace tests
