// Pages send what they like.
#include "platform/PtApp.h"
#include "platform/WebServer.h"
#include "tests/support/PageTest.h"
#include "vExa/jssdk/JsApiTable.h"

namespace {

using namespace quol_apps;

// A call that needs `name` to be of the type of `valid`.
struct Argument {
  const char* api;
  const char* name;
  Json::ValueType type;
  // JSON object with the other arguments the call needs, so that the tested one alone is at fault:
  // joinMeeting gets an empty newHost while its joinURL is being spoilt.
  const char* others = "{}";
};

// Spoils the call in two ways. The first loop puts a value of the wrong type under the argument's
// name, beside the valid others; the second sends the bare value as the whole of the call's data.
// Both must end in 10002, so a wrong type counts as a missing argument.
void RefuseOtherTypes(tests::Page& page, const Argument& argument) {
  // The numbers also probe ranges: 4294967296 is 2 to the 32nd, one more than 32 bits hold, and
  // 1e300 fits no integer type.
  const Json::Value values =
      tests::Parse(R"([null, true, -1, 4294967296, 1e300, "text", [], ["text", [1]], {}, {"url": 1}])");
  for (const Json::Value& value : values) {
    // The right type is no error. For openUrl the string "text" is skipped, which leaves nine of
    // the ten values to be refused.
    if (value.type() == argument.type) continue;
    Json::Value arguments = tests::Parse(argument.others);
    arguments[argument.name] = value;
    EXPECT_EQ(page.Call(argument.api, arguments).error(), "10002") << argument.api << value;
  }
  // Nothing is skipped here, since none of the values is an object that holds the argument with
  // its proper type; {"url": 1} has the name that openUrl looks for, but a number under it.
  for (const Json::Value& value : values)
    EXPECT_EQ(page.Call(argument.api, value).error(), "10002") << argument.api << value;
}

struct PageArguments : tests::PageTest {};

TEST_F(PageArguments, OfAnotherTypeAreMissing) {
  platform::MainClient::Lock()->meetingState = 2;
  tests::Page page = OpenPage();
  for (const Argument& argument :
       std::initializer_list<Argument>{{"openUrl", "url", Json::stringValue},
                                       {"openUrlSession", "url", Json::stringValue},
                                       {"showNotification", "title", Json::stringValue, R"({"message": "m"})"},
                                       {"setAuthResult", "clientId", Json::stringValue},
                                       {"setAuthCancel", "clientId", Json::stringValue},
                                       {"leaveMeeting", "newHost", Json::stringValue},
                                       {"joinMeeting", "joinURL", Json::stringValue, R"({"newHost": ""})"},
                                       {"setAutoOpenState", "autoOpen", Json::booleanValue}})
    RefuseOtherTypes(page, argument);
}

struct PageArgumentsInMeeting : tests::MeetingPageTest {};

TEST_F(PageArgumentsInMeeting, OfAnotherTypeAreMissing) {
  for (const Argument& argument : std::initializer_list<Argument>{{"setVideoState", "video", Json::booleanValue},
                                                                  {"setAudioState", "audio", Json::booleanValue},
                                                                  {"setCamera", "id", Json::stringValue},
                                                                  {"cloudRecording", "action", Json::stringValue},
                                                                  {"shareComputerAudio", "action", Json::stringValue},
                                                                  {"setVideoSettings", "hdVideo", Json::booleanValue},
                                                                  {"setAudioSettings", "stereo", Json::booleanValue},
                                                                  {"expandApp", "action", Json::stringValue}})
    RefuseOtherTypes(page, argument);
}

// A page asks for everything thirty times in a second, and the user for peace.
TEST_F(PageArgumentsInMeeting, AreAnsweredOnceHoweverManyCome) {
  // What the client's window has begun, it also ends.
  const auto answer = [this](const Text& requestId) { host.service().OnJsSdkCallReturnFromUI(requestId, 0, {}, {}); };
  host.ui->On(&IVexaServiceUISink::StopShareScreen, answer);
  host.ui->On(&IVexaServiceUISink::ShowMeetingInvitationDialog, answer);
  // This call passes several texts, and the request id is the last of them, so it needs a lambda
  // of its own to pick it out.
  host.ui->On(&IVexaServiceUISink::StartFileCollaboration,
              [=](const Text&, const J2CAPIInfo&, const Text&, const Text&, const Text&, const Text& id) { answer(id); });
  std::vector<std::pair<const char*, tests::Reply>> calls;
  // Thirty rounds of 33 ms make 990 ms, so the whole flood falls within one second.
  for (int round = 0; round < 30; ++round) {
    for (const JsApi& api : AllJsApis()) calls.emplace_back(api.name, page.Call(api.name));
    host.Advance(33);
  }
  for (const auto& [requestId, request] : Prompts())
    host.service().OnJsSdkCallConsentResultFromUI(requestId, 10017, request);
  for (const auto& [requestId, audioTab] : host.ui->Calls(&IVexaServiceUISink::OpenSettings))
    host.service().OnJsSdkCallReturnFromUI(requestId, 0, {}, {});
  platform::WebServer::AnswerImages([](auto&) {});
  host.service().OnRefreshWUX(0);
  host.Advance(150000);  // nobody else answers
  // Exactly one: a forgotten call counts 0 and one that is answered twice counts 2. Refusals are
  // answers too, so no particular result is asked for.
  for (const auto& [api, reply] : calls) EXPECT_EQ(reply.count(), 1u) << api;
}

}  // namespace
