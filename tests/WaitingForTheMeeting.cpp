// A page of the main client asks for something that only the meeting's process can do. Whatever that process does, the page
// is answered once.
#include "platform/ProcessChannel.h"
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/jssdk/ConsentRequest.h"

using namespace quol_apps;
using namespace tests;

namespace {

constexpr int32_t kCallToMeeting = 22, kResult = 23, kLeaveMeeting = 27, kCheckLeaving = 28, kStayInMeeting = 29,
                  kJoinNext = 32;

struct WaitingForTheMeeting : HostTest {
  WaitingForTheMeeting() {
    auto [mine, other] = platform::ProcessChannel::MakePair();
    meeting = std::move(other);
    meeting->SetReceiver([this](int32_t type, const Text& text) {
      if (type == kCallToMeeting || type == kLeaveMeeting || type == kCheckLeaving) asked.push_back(Parse(text.c_str()));
    });
    mine->SetReceiver([this](int32_t type, const Text& text) { host.service().OnConfMessageReceived(type, text); });
    const auto client = platform::MainClient::Lock();
    client->toConf = mine;
    client->meetingState = 2;
  }

  // What the meeting sends when all is well.
  Text Result(const char* code = "0") const {
    Json::Value answer = asked.back();
    answer.removeMember("action");
    answer["errorType"] = code;
    answer["result"] = "{\"hdVideo\":true}";
    return Write(answer);
  }
  static Text Write(const Json::Value& json) { return Json::writeString(Json::StreamWriterBuilder(), json); }
  void Send(int32_t type, const Text& text) {
    meeting->Send(type, text);
    host.Run();
  }

  std::shared_ptr<platform::ProcessChannel> meeting;
  std::vector<Json::Value> asked;
  Page page = host.OpenPage();
};

TEST_F(WaitingForTheMeeting, AnsweredOnceWhateverComes) {
  using Test = WaitingForTheMeeting;
  const struct {
    const char* name;
    std::function<void(Test&)> meeting;
    const char* error;
  } kCases[] = {
      {"answers", [](Test& test) { test.Send(kResult, test.Result()); }, ""},
      {"answers while the client serves no apps",
       [](Test& test) {
         platform::MainClient::Lock()->state = 1;
         test.Send(kResult, test.Result());
         platform::MainClient::Lock()->state = 0;
       },
       ""},
      {"refuses", [](Test& test) { test.Send(kResult, test.Result("10019")); }, "10019"},
      {"has a code that is no number", [](Test& test) { test.Send(kResult, test.Result("many")); }, "10001"},
      {"answers twice", [](Test& test) { test.Send(kResult, test.Result()), test.Send(kResult, test.Result("10019")); }, ""},
      {"is silent", [](Test& test) { test.host.Advance(30000); }, "10001"},
      {"answers too late", [](Test& test) { test.host.Advance(30000), test.Send(kResult, test.Result()); }, "10001"},
      {"sends half an answer, then the whole",
       [](Test& test) {
         const std::string whole = test.Result().Str();
         test.Send(kResult, whole.substr(0, whole.size() / 2));
         test.Send(kResult, whole);
       },
       ""},
      {"sends what nobody knows first",
       [](Test& test) {
         for (int32_t type = -1; type < 60; ++type) test.Send(type, type % 2 ? "[1]" : "{\"reqId\":7,\"action\":[]}");
         test.Send(kResult, test.Result());
       },
       ""},
      {"ends", [](Test& test) { test.host.service().OnMeetingStatusChanged(0); }, "10001"},
      {"ends, and its answer comes after all",
       [](Test& test) { test.host.service().OnMeetingStatusChanged(0), test.Send(kResult, test.Result()); }, "10001"},
  };
  for (const auto& now : kCases) {
    SCOPED_TRACE(now.name);
    const Reply reply = page.Call("getVideoSettings");
    EXPECT_FALSE(reply.arrived());
    ASSERT_FALSE(asked.empty());
    now.meeting(*this);
    EXPECT_EQ(reply.count(), 1u);
    EXPECT_EQ(reply.error(), now.error);
    host.Advance(60000);
    EXPECT_EQ(reply.count(), 1u);
  }
}

TEST_F(WaitingForTheMeeting, AnsweredAtOnceWhenThereIsNoMeeting) {
  meeting.reset();
  host.Run();
  EXPECT_EQ(page.Call("getVideoSettings").error(), "10001");
}

// The user may take an hour. Only then does the meeting's time begin again.
TEST_F(WaitingForTheMeeting, AConsentTakesAsLongAsTheUserDoes) {
  const auto prompts = [&] { return host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent); };
  const auto ask = [&](bool resultFollows) {
    const Reply reply = page.Call("setVideoSettings");
    host.Run();
    Json::Value question = asked.back();
    question["action"] = 30;
    question["videoSettingsConsentTypes"].append(1);
    if (resultFollows) question["resultFollows"] = true;
    for (int repeated = 0; repeated < 2; ++repeated) Send(kResult, Write(question));
    host.Advance(3600000);
    EXPECT_FALSE(reply.arrived());
    return reply;
  };
  const Reply allowed = ask(true);
  ASSERT_EQ(prompts().size(), 1u);
  const auto [requestId, request] = prompts().back();
  host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
  host.Run();
  EXPECT_EQ(asked.back()["action"], 30);
  EXPECT_FALSE(asked.back().isMember("jsError"));
  EXPECT_FALSE(allowed.arrived());
  Send(kResult, Result("10001"));
  EXPECT_EQ(allowed.error(), "10001");

  // A refusal is the user's own answer, and the meeting forgets what it was asked for.
  const Reply refused = ask(true);
  ASSERT_EQ(prompts().size(), 2u);
  host.service().OnJsSdkCallConsentResultFromUI(std::get<0>(prompts().back()), 10017, std::get<1>(prompts().back()));
  host.Run();
  EXPECT_EQ(refused.error(), "10017");
  EXPECT_EQ(asked.back()["jsError"], 10017);

  // An older meeting process changes the settings and says no more.
  const Reply isSilent = ask(false);
  host.service().OnJsSdkCallConsentResultFromUI(std::get<0>(prompts().back()), 0, std::get<1>(prompts().back()));
  EXPECT_EQ(isSilent.error(), "");
  EXPECT_FALSE(asked.back().isMember("jsError"));
}

// A page joins another meeting: it is answered when the client joins that one, or when the user stays after all.
TEST_F(WaitingForTheMeeting, JoiningEndsWithTheNextMeetingOrWithStaying) {
  const auto joinAnother = [&] {
    const Reply reply = page.Call("joinMeeting", Parse(R"({"newHost": "", "joinURL": "https://example.com/j/2"})"));
    host.Run();
    asked.back()["result"] = 0;
    Send(kCheckLeaving, Write(asked.back()));
    const auto [requestId, request] = host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent).back();
    host.service().OnJsSdkCallConsentResultFromUI(requestId, 0, request);
    host.Run();
    Json::Value next = asked.back();
    next["runningEnv"] = 0;
    Send(kJoinNext, Write(next));
    Send(kResult, Result());
    host.Advance(60000);
    EXPECT_FALSE(reply.arrived());
    return reply;
  };
  const Reply forgotten = joinAnother(), stays = joinAnother();
  EXPECT_EQ(forgotten.error(), "10208");
  Send(kStayInMeeting, "");
  EXPECT_EQ(stays.error(), "10208");

  const Reply joins = joinAnother();
  platform::MainClient::Lock()->meetingState = 0;
  host.service().OnMeetingStatusChanged(0);
  host.service().JoinMeetingAndOpenApp();
  host.Run();
  EXPECT_EQ(joins.error(), "");
  EXPECT_EQ(platform::MainClient::Lock()->joined, std::vector<Text>{"https://example.com/j/2"});
}

// The meeting's process may be gone before it can say that it left.
TEST_F(WaitingForTheMeeting, LeavingEndsWithTheMeeting) {
  const Reply reply = page.Call("leaveMeeting", Parse(R"({"newHost": ""})"));
  host.Run();
  ASSERT_EQ(asked.size(), 1u);
  platform::MainClient::Lock()->state = 1;  // closed to apps; the page waits all the same
  asked.back()["result"] = 0;
  Send(kCheckLeaving, Write(asked.back()));
  const auto prompts = host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent);
  ASSERT_EQ(prompts.size(), 1u);
  host.service().OnJsSdkCallConsentResultFromUI(std::get<0>(prompts[0]), 0, std::get<1>(prompts[0]));
  host.Run();
  EXPECT_EQ(asked.size(), 2u);
  EXPECT_FALSE(reply.arrived());
  host.service().OnMeetingStatusChanged(0);
  EXPECT_EQ(reply.error(), "");
}

}  // namespace
