// What the meeting's process does for the pages of the main client, seen from there.
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/jssdk/ConsentRequest.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;

namespace {

// Messages go both ways under these types, and an answer need not have the type of its request: a
// kSwitchMeeting brings back kJoinNext and kForgetNext.
enum Message {
  kResult = 23,
  kCheckBackground = 24,
  kSetBackground = 25,
  kSwitchMeeting = 27,
  kCheckSwitch = 28,
  kForgetNext = 29,
  kJoinNext = 32,
};

struct ServingTheMainClient : testing::Test {
  // Sends a request, and answers what came back.
  std::vector<std::pair<int, Json::Value>> Ask(int type, const std::string& request) {
    // Work left from earlier steps runs first, so that its messages fall to the clear below and
    // are not taken for answers to this request.
    host.Run();
    Meeting::Lock()->messagesToPt.clear();
    host.service().HandleMessageFromPt(type, request);
    return Sent();
  }
  std::vector<std::pair<int, Json::Value>> Sent() {
    host.Run();
    std::vector<std::pair<int, Json::Value>> sent;
    for (const auto& [type, text] : Meeting::Lock()->messagesToPt)
      sent.emplace_back(type, text.IsEmpty() ? Json::Value() : Parse(text.c_str()));
    return sent;
  }

  // Members are initialised in this order: the host comes before Ada joins, and her number before
  // her UUID is looked up.
  Host host{{.process = Kor::kMeetingProcess}};
  const int ada = Meeting::AddPerson("Ada");
  const std::string adaUUID = Meeting::ParticipantUUID(ada).Str();
};

TEST_F(ServingTheMainClient, SaysWhoWouldBeTheNextHost) {
  const auto check = [&](const std::string& guid) {
    const auto sent = Ask(kCheckSwitch, R"({"reqId": "r", "funcName": "leaveMeeting", "guid": ")" + guid + "\"}");
    EXPECT_EQ(sent.size(), 1u);
    // ASSERT_EQ cannot be used in a lambda that returns a value, so a missing answer becomes null
    // here instead of an access to sent[0] of an empty vector.
    return sent.empty() ? Json::Value() : sent[0].second;
  };
  EXPECT_EQ(check(adaUUID)["screenName"], "Ada");
  EXPECT_EQ(check(adaUUID)["isHost"], 1);
  EXPECT_EQ(check(adaUUID)["result"], 0);
  EXPECT_EQ(check("nobody")["result"], 10051);
  EXPECT_EQ(check("")["result"], 0);
}

// The main client hears of the next meeting before this one is over, and how leaving went.
TEST_F(ServingTheMainClient, LeavesForAnotherMeeting) {
  // `more` begins with the number for leaveMeetingType and may add members: `6, "guid": "nobody"`
  // makes the request end in `"leaveMeetingType": 6, "guid": "nobody"}`.
  const auto join = [&](const char* more) {
    return Ask(kSwitchMeeting, std::string(R"({"reqId": "r", "funcName": "joinMeeting", "appId": "app-1", "appName": "One",
                                               "joinURL": "https://meet/2", "leaveMeetingType": )") +
                                   more + "}");
  };
  auto sent = join(R"(6, "guid": "nobody")");  // nobody to hand over to: I stay
  ASSERT_EQ(sent.size(), 3u);
  // The announcement is taken back before the error is told. The error is a text here, while
  // jsError below is a number.
  EXPECT_EQ(sent[1].first, kForgetNext);
  EXPECT_EQ(sent[2].second["errorType"], "10208");
  sent = join((R"(5, "guid": ")" + adaUUID + "\"").c_str());
  ASSERT_FALSE(sent.empty());
  EXPECT_EQ(sent[0].first, kJoinNext);
  EXPECT_EQ(sent[0].second["joinURL"], "https://meet/2");
  EXPECT_EQ(sent[0].second["jsError"], 10209);
}

// The user interface sets a background; its answer goes to the main client, once.
TEST_F(ServingTheMainClient, SetsABackgroundThroughTheUserInterface) {
  const char* request = R"({"reqId": "r", "action": 3, "filePath": "/tmp/beach.bmp", "appName": "One", "vbName": "beach"})";
  // No answer yet: it waits until the user interface returns the call with the same reqId.
  EXPECT_TRUE(Ask(kSetBackground, request).empty());
  EXPECT_TRUE(Ask(kSetBackground, request).empty());  // repeated on the way
  const auto calls = host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI);
  ASSERT_EQ(calls.size(), 1u);
  EXPECT_EQ(std::get<2>(calls[0]).background.filePath, "/tmp/beach.bmp");
  // The first return settles "r", so the second finds nothing to answer and a single message goes
  // out.
  for (int twice = 0; twice < 2; ++twice) host.service().OnJsSdkCallReturnFromUI("r", 10012, {}, {});
  const auto sent = Sent();
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].first, kSetBackground);
  EXPECT_EQ(sent[0].second["result"], 10012);
}

// Sends 61 types with 7 texts each. What comes back does not matter, as long as a proper request
// is still answered once afterwards.
TEST_F(ServingTheMainClient, IsNotDisturbedByWhatItCannotRead) {
  for (int type = -1; type < 60; ++type)
    for (const char* text : {"", "{", "[]", "null", "7", R"({"reqId": 7, "action": "x", "type": {}, "appId": ["a"]})",
                             R"({"reqId": "r", "policyIds": 1, "accessInfo": [], "data": {}, "event": 3})"})
      host.service().HandleMessageFromPt(type, text);
  host.Run();
  EXPECT_EQ(Ask(kCheckBackground, R"({"reqId": "r", "action": 1})").size(), 1u);
}

}  // namespace
